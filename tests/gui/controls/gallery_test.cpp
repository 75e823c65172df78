/*
 * Lays out controls in their various states on one component, keeps pictures of the whole and
 * checks that the states can be told apart. The tests add controls through add(), which owns them
 * in order, and give them bounds and skin through hang() or by hand. expectAllToDiffer() then
 * paints them one by one and compares their pixels. Two tests count pixels of a single colour
 * instead, to see that ticks and lines stay sharp at broken zooms.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "common/layout/image_ids.h"
#include "gui/controls/effect_label.h"
#include "gui/controls/hswitch.h"
#include "gui/controls/menu_as_slider.h"
#include "gui/controls/midi_learn_overlay.h"
#include "gui/controls/modulation_source_button.h"
#include "gui/controls/modulation_sources.h"
#include "gui/controls/number_field.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/controls/parameter_tooltip.h"
#include "gui/controls/switch_control.h"
#include "gui/controls/vu_meter.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// Every control in every state, on the grounds that it stands on.
struct Gallery : Test, juce::Component
{
    // The look and the editor are declared before the controls, which refer to them, and so are
    // destroyed after them.
    const DefaultLook look;
    FakeEditor editor;
    std::vector<std::unique_ptr<juce::Component>> controls;

    Gallery() { setSize(760, 826); }

    void paint(juce::Graphics& g) override
    {
        // The first dark ground lies under the second column of lying sliders, which starts at x =
        // 228. The other, from 444 to 752, takes the modulation sources.
        g.fillAll(juce::Colour(0xFFC1C3CB));
        g.setColour(juce::Colour(0xFF393B45));
        g.fillRect(226, 144, 210, 312);
        g.setColour(juce::Colour(0xFF0A1C38));
        g.fillRect(444, 286, 308, 170);
    }

    // The control is shown as a child but owned by the vector. The reference stays good when the
    // vector grows, since only the pointers move.
    template <class Control, class... Arguments> Control& add(Arguments&&... arguments)
    {
        auto control = std::make_unique<Control>(std::forward<Arguments>(arguments)...);
        auto& added = *control;
        addAndMakeVisible(added);
        controls.push_back(std::move(control));
        return added;
    }
    template <class Control> Control& hang(Control& control, int x, int y, int w, int h)
    {
        control.setBounds(x, y, w, h);
        control.setSkin(look.skin, look.bitmaps);
        return control;
    }
    static void pointAt(juce::Component& control, float x = 1, float y = 1) { Mouse(control).move(x, y); }

    // Looks at the controls from the given index on. The colours of all pixels, written as one
    // text, are the key of a map; a picture that is already there isn't put in again, so the
    // message can name the earlier control it equals. Both numbers are counted from the given
    // index.
    void expectAllToDiffer(std::size_t from)
    {
        std::map<std::string, std::size_t> seen;
        for (std::size_t i = from; i < controls.size(); ++i) {
            const auto image = picture_of(*controls[i]);
            std::string pixels;
            for (int y = 0; y < image.getHeight(); ++y)
                for (int x = 0; x < image.getWidth(); ++x)
                    pixels += std::to_string(image.getPixelAt(x, y).getARGB()) + " ";
            const auto [other, is_new] = seen.emplace(pixels, i);
            EXPECT_TRUE(is_new) << i - from << " looks like " << other->second - from;
        }
    }
};
}

TEST_F(Gallery, SlidersShowEachOfTheirStates)
{
    // With these defaults each row below names only what sets its state apart.
    struct State
    {
        float value = 0.f;
        bool is_bipolar = false;
        int style = 0;
        COvrinSlider::Modulation modulation = {};
        bool is_pointed_at = false, is_synced = false, is_disabled = false;
    };
    // The eighth state adds a depth of 0.5 to a value of 0.7, which makes 1.2, to show a
    // modulation that goes past the end.
    const State lying[] = {
        {.value = 0.3f},
        {.value = 0.62f, .is_bipolar = true},
        {.value = 0.5f, .style = COvrinSlider::semitones},
        {.value = 0.45f, .modulation = {.is_present = true}},
        {.value = 0.45f, .modulation = {.is_selected = true}},
        {.value = 0.3f, .modulation = {.depth = 0.35f, .is_selected = true, .is_edited = true}},
        {.value = 0.5f,
         .modulation = {.depth = 0.25f, .is_selected = true, .is_two_sided = true, .is_edited = true}},
        {.value = 0.7f, .modulation = {.depth = 0.5f, .is_selected = true, .is_edited = true}},
        {.value = 0.3f, .is_pointed_at = true},
        {.value = 0.5f, .is_synced = true},
        {.value = 0.3f, .is_disabled = true},
    };
    const State standing[] = {
        {.value = 0.6f},
        {.value = 0.7f, .is_bipolar = true},
        {.value = 0.4f, .modulation = {.is_present = true}},
        {.value = 0.4f, .modulation = {.is_selected = true}},
        {.value = 0.3f, .modulation = {.depth = 0.4f, .is_selected = true, .is_edited = true}},
        {.value = 0.5f,
         .modulation = {.depth = 0.3f, .is_selected = true, .is_two_sided = true, .is_edited = true}},
        {.value = 0.6f, .is_pointed_at = true},
        {.value = 0.6f, .is_synced = true},
        {.value = 0.6f, .is_disabled = true},
        {.value = 0.6f, .style = COvrinSlider::short_travel},
    };
    // The slider keeps a reference to the state in isBipolar and may ask for it whenever it is
    // painted. The states must therefore be elements of arrays that last until the pictures are
    // taken; a temporary would leave the reference dangling.
    const auto hang_up = [&](const State& state, int style, int x, int y) {
        auto& slider = add<COvrinSlider>(state.style | style, editor);
        slider.placeAt({x, y});
        slider.setSkin(look.skin, look.bitmaps);
        slider.label = [] { return "Cutoff"; };
        slider.isBipolar = [&state] { return state.is_bipolar; };
        slider.setValue(state.value);
        slider.setModulation(state.modulation);
        slider.setTempoSync(state.is_synced);
        slider.setDisabled(state.is_disabled);
        if (state.is_pointed_at) pointAt(slider);
    };
    // std::exchange hands over the present y and moves it on for the next slider, so the 11 states
    // stand at 162, 188 and so on to 422. y starts anew for the second column.
    for (int light : {0, int(COvrinSlider::light)})
        for (int y = 162; const auto& state : lying)
            hang_up(state, COvrinSlider::horizontal | light, light ? 228 : 10, std::exchange(y, y + 26));
    for (int x = 450; const auto& state : standing)
        hang_up(state, state.style ? 0 : int(COvrinSlider::light), std::exchange(x, x + 30), 166);
    keep_picture(*this, "sliders", 2.5f);
    keep_picture(*this, "sliders 100", 1.f);
    keep_picture(*this, "sliders 150", 1.5f);
    // All 32 sliders have to differ, 11 lying ones in two styles and 10 standing ones, so the
    // light style must be visible in every state too.
    expectAllToDiffer(0);
}

TEST_F(Gallery, SlidersAreSharpWhereverTheyStand)
{
    // At x = 11 and a zoom of 1.5 the left edge falls on 16.5, between two pixels, so a slider
    // that only scaled its drawing would be blurred.
    auto& slider = hang(add<COvrinSlider>(COvrinSlider::horizontal, editor), 11, 10, 140, 26);
    const juce::Colour tick(0xFFFF9000);
    for (const float zoom : {1.f, 1.5f})
        for (const float value : {0.f, 0.123f, 0.337f, 0.5f}) {
            slider.setValue(value);
            const auto picture = picture_of(*this, zoom);
            int width = 0;
            // Only pixels of exactly this colour count. A tick that covers a pixel in part would
            // blend with what is behind it and come out too narrow; 2 pixels are due at a zoom of
            // 1 and 3 at 1.5.
            for (int x = 0; x < picture.getWidth(); ++x)
                width += picture.getPixelAt(x, int(20 * zoom)) == tick;
            EXPECT_EQ(float(width), 2.f * zoom) << value;
        }
}

TEST_F(Gallery, LinesUnderEffectGroupsAreEquallyThick)
{
    auto& label = hang(add<CEffectLabel>("Delay"), 10, 10, 128, 12);
    const auto line = look.skin->getColor("effect.label.separator");
    // Two pixels become 2.5 at a zoom of 1.25 and 3.5 at 1.75, and the line must then have 3 and 4
    // full ones. At these two zooms the four values of y put the label's top at four different
    // fractions of a pixel, for instance 12.5, 13.75, 15 and 16.25, and none may change the
    // thickness.
    for (const auto& [zoom, thickness] : {std::pair{1.f, 2}, {1.25f, 3}, {1.5f, 3}, {1.75f, 4}})
        for (const int y : {10, 11, 12, 13}) {
            label.setTopLeftPosition(10, y);
            const auto picture = picture_of(*this, zoom);
            int height = 0;
            // The column at 120 crosses the label, which reaches from 10 to 138, and 40 rows are
            // enough for its lowest position, where it ends at 25.
            for (int row = 0; row < int(40 * zoom); ++row)
                height += picture.getPixelAt(int(120 * zoom), row) == line;
            EXPECT_EQ(height, thickness) << zoom << " " << y;
        }
}

TEST_F(Gallery, ModulationSourcesShowEachOfTheirStates)
{
    using Button = CModulationSourceButton;
    const auto hang_up = [&](int source, int x, int y, int w, const char* label, Button::State state,
                             float value = 0.f) -> Button& {
        auto& button = add<Button>(source, editor);
        hang(button, x, y, w, is_macro(source) ? 22 : 14);
        button.setLabels(label);
        button.setState(state);
        button.setValue(value);
        return button;
    };
    const Button::State states[] = {
        {},
        {.is_used = true},
        {.selection = Button::selected, .is_on_show = true},
        {.selection = Button::selected, .is_used = true, .is_on_show = true},
        {.selection = Button::armed, .is_used = true, .is_on_show = true},
    };
    // Each state stands twice in a row, left alone and under the mouse. Rows are 18 apart for
    // buttons 14 high, the last at 388, which leaves room for the macros at 412.
    for (int y = 316; const auto& state : states) {
        hang_up(ms_lfo1 + 1, 452, y, 73, "LFO 2", state);
        pointAt(hang_up(ms_lfo1 + 1, 529, y, 73, "LFO 2", state));
        y += 18;
    }
    hang_up(ms_macro1, 452, 412, 92, "Brightness", {.is_used = true}, 0.62f);
    hang_up(ms_macro1, 548, 412, 92, "Motion", {.is_used = true, .is_bipolar = true}, 0.3f);
    // Here being pointed at is part of the state that is set from outside, whereas pointAt() above
    // moves a mouse over the button.
    hang_up(ms_macro1, 644, 412, 92, "Air", {.is_used = true, .is_pointed_at = true}, 0.5f);
    keep_picture(*this, "sources", 2.5f);
    expectAllToDiffer(0);
}

TEST_F(Gallery, SwitchesFieldsAndMenusShowEachOfTheirStates)
{
    using namespace Ovrin::Skin;
    const auto image = [&](int id) { return look.bitmaps->getBitmap(id); };
    const auto choice = [&](int id, int x, int y, int w, int h, int rows, int columns,
                            int chosen) -> CHSwitch2& {
        auto& control = hang(add<CHSwitch2>(rows, columns, image(id)), x, y, w, h);
        control.setValue(value_of_cell(chosen, rows * columns));
        return control;
    };
    choice(LFO_TRIGGER_MODE, 18, 32, 51, 39, 3, 1, 0);
    choice(LFO_TRIGGER_MODE, 80, 32, 51, 39, 3, 1, 1);
    // The rows are 39 / 3 = 13 high. So y = 35 points at the last row, which isn't chosen, and y =
    // 5 in the next line at the first, which is.
    pointAt(choice(LFO_TRIGGER_MODE, 142, 32, 51, 39, 3, 1, 0), 20, 35);
    pointAt(choice(LFO_TRIGGER_MODE, 204, 32, 51, 39, 3, 1, 0), 20, 5);
    // The four buttons are off, on, off and on, and the last two are pointed at.
    for (int i = 0; i < 4; ++i) {
        auto& button = hang(add<CSwitchControl>(image(LFO_UNIPOLAR)), 378 + 68 * i, 32, 51, 14);
        button.setValue(float(i % 2));
        if (i > 1) pointAt(button);
    }
    const auto field = [&](const char* connector, int x, int y, int number) -> CNumberField& {
        auto& control = add<CNumberField>();
        look.dress(control, connector);
        // Nothing else gives the field a size, so dress() has to; the position comes after it to
        // have the last word.
        control.setTopLeftPosition(x, y);
        control.setIntValue(number);
        return control;
    };
    field("scene.keytrack_root", 560, 91, 60);
    pointAt(field("scene.keytrack_root", 608, 91, 60));
    field("scene.pbrange_up", 662, 91, 12);
    pointAt(field("scene.pbrange_up", 702, 91, 12));

    // Marks where the second group begins, for the comparisons at the end.
    const std::size_t menus = controls.size();
    editor.valueText = "Digital Delay";
    for (int i = 0; i < 3; ++i) {
        // The plates are 22 high but stand 21 apart, so each covers the last pixel row of the one
        // before.
        auto& menu = hang(add<CMenuAsSlider>(CMenuAsSlider::plate, editor), 16, 482 + 21 * i, 133, 22);
        menu.label = "Mode";
        menu.setDeactivated(i == 2);
        if (i == 1) pointAt(menu);
    }
    for (int i = 0; i < 2; ++i) {
        auto& menu = add<CMenuAsSlider>(CMenuAsSlider::filter, editor);
        look.dress(menu, "filter.type_1");
        menu.setTopLeftPosition(206, 481 + 21 * i);
        menu.range = {0, 32};
        // The range has to be set first, as it turns the number 2 into the control's value.
        menu.setValue(menu.range.normalized(2));
        if (i) pointAt(menu);
    }
    auto& tooltip = hang(add<CParameterTooltip>(), 570, 488, 172, 48);
    tooltip.show(
        {.label = "LFO 1 -> Filter 1 Cutoff",
         .modulation = ModulationDisplayInfo{"440.00 Hz", "622.25 Hz", "311.13 Hz", "+6.00", "-6.00"},
         .shows_modulated_values = true});
    // Types 1, 2 and 3 go to y = 564, 548 and 580, all below the tooltip, which ends at 536.
    for (int type = 1; type < 4; ++type)
        hang(add<COvrinVuMeter>(type), 570,
             532 + 16 * (type == 2   ? 1
                         : type == 1 ? 2
                                     : 3),
             123, 13)
            .setLevels(type == COvrinVuMeter::gain_reduction ? 0.3f : 0.9f, 1.35f);
    hang(add<CEffectLabel>("Delay Time"), 570, 600, 128, 12);
    hang(add<CMidiLearnOverlay>(), 570, 620, 92, 22);
    keep_picture(*this, "switches", 2.5f);
    keep_picture(*this, "switches 100", 1.f);
    // The two groups are compared each within itself: first the menus and what follows them, then,
    // once resize() has destroyed these, the 12 controls before them.
    expectAllToDiffer(menus);
    controls.resize(menus);
    expectAllToDiffer(0);
}
