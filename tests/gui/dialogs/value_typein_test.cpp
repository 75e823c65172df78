#include "gui/editor/dialogs/dialogs.h"
#include "open_editor.h"

using namespace testing;

namespace
{
struct ValueTypein : OpenEditor
{
    Parameter& cutoff = patch.scene[0].filterunit[0].cutoff;
    juce::Component& slider = *editor.controlOf(cutoff.id);
    const juce::Point<int> place = editor.getLocalPoint(&slider, juce::Point<int>());
    DialogTextField& field() { return field_at(place.x + 60, place.y - 12); } // above the slider
};
}

TEST_F(ValueTypein, SetsAParameter)
{
    openValueTypein(editor, slider, cutoff.id);
    keep_picture(editor, "value");
    EXPECT_EQ(field().text(), cutoff.get_display_text());

    // What is no value stays to be corrected.
    const float before = cutoff.value.f;
    type(field(), "loud");
    keep_picture(editor, "invalid");
    ASSERT_TRUE(editor.isTypeinOpen());
    EXPECT_EQ(field().text(), "loud");
    EXPECT_EQ(cutoff.value.f, before);

    type(field(), "880 Hz");
    EXPECT_FALSE(editor.isTypeinOpen());
    EXPECT_NEAR(cutoff.value.f, 12.f, 1e-2f);
    EXPECT_EQ(automated, cutoff.id);

    // A text that nobody has changed changes nothing: the value may be finer.
    const float finer = cutoff.value.f = 3.33337f;
    openValueTypein(editor, slider, cutoff.id);
    type(field(), field().text().c_str());
    EXPECT_FALSE(editor.isTypeinOpen());
    EXPECT_EQ(cutoff.value.f, finer);
}

TEST_F(ValueTypein, SetsADepth)
{
    openValueTypein(editor, slider, cutoff.id, ms_lfo1);
    type(field(), "523.25 Hz"); // an octave
    EXPECT_NEAR(synth.modulation.get_modulation_depth(cutoff.id, ms_lfo1), 12.f, 1e-2f);
    EXPECT_FALSE(editor.isTypeinOpen());
    openValueTypein(editor, slider, cutoff.id, ms_lfo1);
    keep_picture(editor, "depth");
    type(field(), "deep");
    EXPECT_TRUE(editor.isTypeinOpen());
    type(field(), "-99999");
    EXPECT_TRUE(editor.isTypeinOpen());
    EXPECT_NEAR(synth.modulation.get_modulation_depth(cutoff.id, ms_lfo1), 12.f, 1e-2f);

    openValueTypein(editor, slider, cutoff.id, ms_macro1);
    type(field(), "100 Hz");
    EXPECT_EQ(editor.view.macro_name(ms_macro1), cutoff.get_label()) << "the first that it moves";
}

TEST_F(ValueTypein, SetsAMacro)
{
    const struct
    {
        bool is_bipolar;
        const char* text;
        float position; // below 0: refused
    } cases[] = {
        {false, "12,5 %", 0.125f}, {false, "150", -1.f}, {false, "-50", -1.f},
        {true, "-50", 0.25f},      {true, "-150", -1.f}, {true, "half", -1.f},
    };
    for (const auto& c : cases) {
        patch.scene[0].modsources[ms_macro1]->set_bipolar(c.is_bipolar);
        synth.parameters.set_parameter01(Instrument::first_macro_id, 0.5f);
        openValueTypein(editor, slider, -1, ms_macro1);
        EXPECT_EQ(field().text(), c.is_bipolar ? "0.00 %" : "50.00 %");
        type(field(), c.text);
        EXPECT_EQ(editor.isTypeinOpen(), c.position < 0.f) << c.text;
        EXPECT_EQ(synth.parameters.get_parameter01(Instrument::first_macro_id),
                  c.position < 0.f ? 0.5f : c.position)
            << c.text;
    }
}

// Keys and channels lie at the ends of ranges, where a position without a margin is the next one.
TEST_F(ValueTypein, TakesIntegersAsTheyAre)
{
    const struct
    {
        int scene_mode;
        const char *typed, *shown;
    } cases[] = {{sm_split, "C#-1", "C#-1"},
                 {sm_split, "F9", "F9"},
                 {sm_channel_split, "2", "Channel 2"},
                 {sm_channel_split, "15", "Channel 15"}};
    for (const auto& [mode, typed, shown] : cases) {
        patch.scenemode.value.i = mode;
        openValueTypein(editor, slider, patch.splitkey.id);
        type(field(), typed);
        EXPECT_EQ(patch.splitkey.get_display_text(), shown);
    }
}

TEST_F(ValueTypein, EndsARoutingAtNoDepth)
{
    for (const Parameter* parameter : {&cutoff, &patch.scene[0].volume, &patch.scene[0].lfo[0].rate}) {
        synth.modulation.set_modulation_depth01(parameter->id, ms_modwheel, 0.3f);
        openValueTypein(editor, slider, parameter->id, ms_modwheel);
        type(field(), "0");
        EXPECT_FALSE(synth.modulation.is_modulated(parameter->id, ms_modwheel)) << parameter->name;
    }
}

// And no other control has to wait for it.
TEST_F(ValueTypein, GoesWhenAnotherControlIsUsed)
{
    const juce::Point<float> controls[] = {
        place_of(editor, "osc.select", 0.9f), place_of(editor, *editor.buttonOf(ms_lfo1 + 1)),
        place_of(editor, cutoff), place_of(editor, patch.scene[0].mixer[0].solo)};
    for (const auto place : controls) {
        openValueTypein(editor, *editor.getComponentAt(5, 5), patch.volume.id); // no room above
        EXPECT_EQ(editor.getComponentAt(50, 5), editor.getComponentAt(5, 5));
        click(place);
        EXPECT_FALSE(editor.isTypeinOpen()) << place.toString();
    }
    EXPECT_EQ(editor.view.oscillator(), 2);
}

// What isn't used goes on to the host.
TEST_F(ValueTypein, HasItsKeys)
{
    using juce::KeyPress;
    const auto is_used = [&](int key) { return editor.keyPressed(KeyPress(key)); };
    const auto open = [&] { openValueTypein(editor, slider, cutoff.id); };
    open();
    EXPECT_FALSE(is_used(KeyPress::tabKey));
    EXPECT_TRUE(is_used(KeyPress::escapeKey));
    EXPECT_FALSE(editor.isTypeinOpen());
    EXPECT_FALSE(is_used(KeyPress::escapeKey));
    open();
    EXPECT_FALSE(is_used(KeyPress::returnKey));
    EXPECT_FALSE(editor.isTypeinOpen());

    openStoreDialog(editor);
    EXPECT_FALSE(is_used(KeyPress::tabKey));
    EXPECT_FALSE(editor.isEditingModulation());
    editor.overlays().dismissOverlays(storePatchOverlay);
    EXPECT_TRUE(is_used(KeyPress::tabKey));
    EXPECT_TRUE(editor.isEditingModulation());
    mouse.click(896, 3, juce::ModifierKeys::middleButtonModifier); // the background
    EXPECT_FALSE(editor.isEditingModulation());
}
