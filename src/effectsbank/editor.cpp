/*
 * Lays out a grid of effect buttons above two columns of controls, with a title at the foot, and
 * keeps them in step with the bank. What the user does is queued for the host by tell or
 * tellGesture, and an asynchronous refresh then shows the outcome. Changes from elsewhere are
 * noticed by a timer that compares the bank's revision with the one last shown. Both ways end in
 * refreshAllSlots, which sets the components without notification, so that showing a value doesn't
 * come back as an edit.
 */
#include "effectsbank/editor.h"

#include "gui/window/event_source.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <set>
#include <span>
#include <utility>

namespace
{
struct GridEntry
{
    const char* name;
    int type;
    int group; // of colours
};
constexpr int columns = 8;
// The buttons are made and later updated by walking this table row by row, so its order is also
// the order in fxButtons.
constexpr GridEntry fxGrid[][columns] = {
    {{"EQ", fxt_eq, 0},
     {"Graphic EQ", fxt_graphic_eq, 0},
     {"Resonator", fxt_resonator, 0},
     {"Exciter", fxt_exciter, 0},
     {"TARN", fxt_tarn, 1},
     {"Distortion", fxt_distortion, 1},
     {"Neuron", fxt_neuron, 1},
     {"Tape", fxt_tape, 1}},
    {{"Chorus", fxt_chorus, 2},
     {"Ensemble", fxt_ensemble, 2},
     {"Flanger", fxt_flanger, 2},
     {"Phaser", fxt_phaser, 2},
     {"Rotary", fxt_rotary, 2},
     {"Delay", fxt_delay, 3},
     {"Reverb 1", fxt_reverb1, 3},
     {"Reverb 2", fxt_reverb2, 3}},
    {{"Combulator", fxt_combulator, 4},
     {"Freq Shifter", fxt_freqshift, 4},
     {"Nimbus", fxt_nimbus, 4},
     {"Ring Modulator", fxt_ring_modulator, 4},
     {"Treemonster", fxt_treemonster, 4},
     {"Vocoder", fxt_vocoder, 4},
     {"Strandel", fxt_strandel, 5},
     {"Conditioner", fxt_conditioner, 5}},
};
constexpr int rows = int(std::size(fxGrid));

constexpr std::span<const GridEntry> buttons_of(int row) // it may have room at its end
{
    // In a full row the search finds no fxt_off and stops at the end, so all eight entries count.
    const auto& entries = fxGrid[row];
    return {entries, std::ranges::find(entries, int(fxt_off), &GridEntry::type)};
}
static_assert(
    [] {
        // Entry 0 starts at one because it gets no button. A type left out stays at 0 and one
        // listed twice reaches 2; either lowers the number of ones and stops the build. So the
        // grid also fills fxButtons exactly.
        int count[n_fx_types] = {1};
        for (int row = 0; row < rows; ++row)
            for (const GridEntry& entry : buttons_of(row)) ++count[entry.type];
        return std::ranges::count(count, 1) == n_fx_types;
    }(),
    "each type has a button");

// Indexed by GridEntry::group: a new group in the grid needs a colour here.
const juce::Colour fxGroupColours[] = {{16, 96, 96}, {224, 52, 0}, {16, 75, 96},
                                       {240, 96, 0}, {16, 53, 96}, {255, 144, 0}};

struct Switch
{
    int bit; // FxFeatureBits
    const char* images;
    int x, y; // from the knob
    bool (Parameter::*is_there)() const;
};
// Slot::switches uses the same index, so both must keep the same length and order. The offsets
// make two columns of two, 20 pixels apart, for buttons of 19.
constexpr Switch feature_switches[] = {
    {temposync_bit, "TS", 52, 8, &Parameter::can_temposync},
    {deactivated_bit, "DE", 52, 28, &Parameter::can_deactivate},
    {extend_range_bit, "EX", 72, 8, &Parameter::can_extend_range},
    {absolute_bit, "AB", 72, 28, &Parameter::can_be_absolute},
};

constexpr int width = 650, height = 410 + 50 * rows;

// Counted from 0, which stands for a control without choices.
int last_choice_of(const Parameter& control)
{
    // Counts as two choices, whatever its value kind.
    if (control.control_type == ct_float_toggle) return 1;
    const bool has_choices = control.control_type != ct_none && control.value_kind != ValueKind::floating;
    // A range from 1 to 4 gives 3: the choices are then 0 to 3.
    return has_choices ? control.max_value.i - control.min_value.i : 0;
}
}

OvrinfxAudioProcessorEditor::OvrinfxAudioProcessorEditor(OvrinfxAudioProcessor& bank)
    : AudioProcessorEditor(bank), bank(bank)
{
    outlive_parent_windows();
    find_lost_releases();
    setLookAndFeel(&lookAndFeel);
    setSize(width, height);
    setResizable(false, false);

    fxNameLabel.setFont(getLatoAtSize(1).withHeight(28.f));
    fxNameLabel.setColour(juce::Label::textColourId,
                          lookAndFeel.findColour(OvrinLookAndFeel::titleTextColourId));
    fxNameLabel.setBounds(40, height - 40, 350, 38);
    fxNameLabel.setJustificationType(juce::Justification::centredLeft);
    addAndMakeVisible(fxNameLabel);

    for (int place = 0; place < n_fx_params; ++place) addSlot(place);
    addEffectButtons();

    // The host keeps its keys. JUCE would give them to the first button, and Return would choose its effect.
    for (auto* child : getChildren()) child->setWantsKeyboardFocus(false);

    // Fills everything in at once; the timer doesn't run before the window has a peer.
    refreshAllSlots();
}

OvrinfxAudioProcessorEditor::~OvrinfxAudioProcessorEditor()
{
    // lookAndFeel is a member and is destroyed before the component base class, which must no
    // longer point to it by then.
    setLookAndFeel(nullptr);
    forget_mouse_buttons();
}

// Until it stands in the host's window, JUCE's timers may run on a thread of its own.
void OvrinfxAudioProcessorEditor::parentHierarchyChanged()
{
    AudioProcessorEditor::parentHierarchyChanged();
    if (getPeer())
        startTimerHz(30);
    else
        stopTimer();
}

void OvrinfxAudioProcessorEditor::addSlot(int place)
{
    constexpr int slots_in_a_column = n_fx_params / 2;
    // With twelve places a column holds six. Place 7 is the second in the right column: x = 1 *
    // 325 + 5 = 330, y = 145 + 60 * 1 = 205.
    const int x = place / slots_in_a_column * (width / 2) + 5;
    const int y = 50 * rows - 5 + 60 * (place % slots_in_a_column);
    Slot& slot = slots[place];

    OvrinKnob& knob = slot.knob;
    knob.setRange(0., 1., 0.0001);
    knob.setSliderStyle(juce::Slider::RotaryHorizontalVerticalDrag);
    knob.setTextBoxStyle(juce::Slider::NoTextBox, true, 0, 0);
    knob.setBounds(x, y, 55, 55);
    using Bank = OvrinfxAudioProcessor;
    // Start and end of a drag enclose its value changes, so that the host can take them as one
    // gesture.
    knob.onDragStart = [this, place] { tell(&Bank::setUserEditingParameter, place, true); };
    knob.onDragEnd = [this, place] { tell(&Bank::setUserEditingParameter, place, false); };
    // The reference to the knob stays good because the slots are an array within the editor and
    // don't move.
    knob.onValueChange = [this, place, &knob] { tell(&Bank::moveParameter, place, float(knob.getValue())); };
    addAndMakeVisible(knob);

    for (std::size_t i = 0; i < slot.switches.size(); ++i) {
        const Switch& feature = feature_switches[i];
        OvrinTempoSyncSwitch& button = slot.switches[i];
        button.setImages(feature.images);
        button.setBounds(x + feature.x, y + feature.y, 19, 19);
        // The button has already toggled when this runs, so its state is the one wanted. A click
        // has no drag around it, so tellGesture opens and closes the edit itself.
        button.onClick = [this, place, &button, bit = feature.bit] {
            tellGesture(FxBankParameterLayout::features + place, &Bank::setFeature, place, bit,
                        button.getToggleState());
        };
        addAndMakeVisible(button);
    }
    // The switches end at x + 91, so the panel begins just right of them.
    slot.display.setBounds(x + 94, y, width / 2 - 108, 55);
    addAndMakeVisible(slot.display);
}

void OvrinfxAudioProcessorEditor::addEffectButtons()
{
    constexpr int button_width = (width - 40) / columns, button_height = 38, radio_group = 1776;
    auto button = fxButtons.begin();
    for (int row = 0; row < rows; ++row) {
        std::set<int> groups;
        for (const GridEntry& entry : buttons_of(row)) groups.insert(entry.group);
        // No row of the present grid has more than two groups, so they all start at 10. Three
        // groups would start at 7.
        int x = groups.size() < 3 ? 10 : 16 - 3 * int(groups.size());
        // Starting with the group of the first entry avoids a gap before the first button.
        int group = fxGrid[row][0].group;

        for (const GridEntry& entry : buttons_of(row)) {
            // A gap of 76 / 3 = 25 pixels parts two groups: the fifth button of the first row
            // stands at 10 + 4 * 76 + 25 = 339.
            if (entry.group != std::exchange(group, entry.group)) x += button_width / 3;
            // The four extra pixels don't move x. After Rotary the gap between groups takes them
            // up; Vocoder, which follows Treemonster within its group, is shifted by as much
            // instead.
            const bool is_wider = entry.type == fxt_treemonster || entry.type == fxt_rotary;
            const int shift = entry.type == fxt_vocoder ? 4 : 0;
            button->setButtonText(entry.name);
            button->setColour(OvrinLookAndFeel::buttonFillColourId, fxGroupColours[entry.group]);
            button->setBounds(x + shift, 10 + button_height * row, button_width + (is_wider ? 4 : 0),
                              button_height);
            button->setRadioGroupId(radio_group);
            button->setClickingTogglesState(true);
            // The type is captured by value, and the button by reference to its array element,
            // since the iterator moves on. Storing shownType at once keeps a second click from
            // choosing the effect again before the refresh.
            button->onClick = [this, &button = *button, type = entry.type] {
                // Another one was clicked, or this one again, whose controls stay as they are.
                if (button.getToggleState() && std::exchange(shownType, type) != type)
                    tellGesture(FxBankParameterLayout::type, &OvrinfxAudioProcessor::resetFxType, type);
            };
            addAndMakeVisible(*button++);
            x += button_width;
        }
    }
}

void OvrinfxAudioProcessorEditor::paint(juce::Graphics& graphics)
{
    lookAndFeel.paintEditorBackground(graphics, getWidth(), getHeight());
}

// ---- What is shown

void OvrinfxAudioProcessorEditor::timerCallback()
{
    handle_late_events();
    end_hidden_drags();
    if (bank.revision() != shownRevision) refreshAllSlots();
    host.add([&bank = bank] { bank.idle(); });
}

void OvrinfxAudioProcessorEditor::refreshAllSlots()
{
    const std::lock_guard looking(bank.storage.patch_mutex);
    // Read under the lock together with the controls: a later change gives another revision, and
    // the next timer call shows it.
    shownRevision = bank.revision();
    shownType = bank.controls.type();
    for (int place = 0; place < n_fx_params; ++place) refresh(place);

    // Stays the title when no button matches, as with fxt_off.
    juce::String title = "Ovrin FX Bank";
    auto button = fxButtons.begin();
    for (int row = 0; row < rows; ++row)
        for (const GridEntry& entry : buttons_of(row)) {
            const bool is_chosen = entry.type == shownType;
            if (is_chosen) title = juce::String("Ovrin FX: ") + entry.name;
            (button++)->setToggleState(is_chosen, juce::dontSendNotification);
        }
    fxNameLabel.setText(title, juce::dontSendNotification);
}

void OvrinfxAudioProcessorEditor::refresh(int place)
{
    const Parameter& control = bank.controls[place];
    const bool is_there = control.control_type != ct_none, is_off = is_there && control.is_deactivated();
    Slot& slot = slots[place];

    // During a drag the value on its way back from the bank may be older than the hand.
    if (!slot.knob.isMouseButtonDown()) // otherwise as the user has it
        slot.knob.setValue(bank.position(place), juce::dontSendNotification);
    // A deactivated control can't be turned, but its panel stays enabled below and is told
    // separately that it is off.
    slot.knob.setEnabled(is_there && !is_off);
    slot.knob.lastChoice = last_choice_of(control);
    // Double click leads back to the value that the effect came with, as a position in the
    // control's present range.
    slot.knob.setDoubleClickReturnValue(is_there, bank.controls.usual_position(place));

    slot.display.setEnabled(is_there);
    if (is_there)
        slot.display.show({drawable_text(bank.controls.group(place)), drawable_text(control.get_label()),
                           drawable_text(control.get_display_text())},
                          is_off);

    const int features = bank.controls.features(place);
    for (std::size_t i = 0; i < slot.switches.size(); ++i) {
        slot.switches[i].setEnabled((control.*feature_switches[i].is_there)());
        slot.switches[i].setToggleState(features & feature_switches[i].bit, juce::dontSendNotification);
    }
}
