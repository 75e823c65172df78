// The user begins something, and the host changes what it is about before it is done.
#include "../support/menu_text.h"
#include "../support/messages.h"
#include "../support/mouse.h"
#include "../support/place_of.h"
#include "engine/synthesizer.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/menus.h"
#include "gui/window/dialog_parts.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// Fixture for edits that outlive what they were aimed at. Each late-edit test starts a gesture,
// menu or text field in the editor, changes the synth underneath, then finishes the edit and
// compares values or saved state. runIdleCycle() is where the editor catches up with the synth, so
// whether it stands before or after the finishing step decides which case is tested.
struct LateEdits : Test
{
    // Order matters here: the editor is built on the synth and the mouse on the editor, and they
    // are destroyed in reverse.
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = {}}};
    OvrinPatch& patch = synth.storage.get_patch();
    OvrinGUIEditor editor{synth};
    Mouse mouse{editor};

    // The body runs before any member is destroyed, so messages are handled while the editor and
    // synth still exist.
    ~LateEdits() override { handle_messages(); }

    // Searches depth first and returns the first match, or null when there is none. A hidden child
    // is skipped with everything under it.
    DialogTextField* open_field(juce::Component& inside)
    {
        if (auto* field = dynamic_cast<DialogTextField*>(&inside)) return field;
        for (auto* child : inside.getChildren())
            if (auto* field = child->isVisible() ? open_field(*child) : nullptr) return field;
        return nullptr;
    }
    // Does nothing when no field is open, so a caller that needs one has to check for it first.
    void type(const char* text)
    {
        if (auto* field = open_field(editor)) {
            field->setText(text);
            field->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
            handle_messages();
        }
    }
};
}

// A chorus and a phaser have the same "Mix" in the same place.
TEST_F(LateEdits, ReachNoOtherEffect)
{
    const Parameter& mix = patch.fx[0].p[6];
    // The first call only presses; the second drags to the new place and releases there, so the
    // effect can change in between.
    const auto press_slider = [&](bool down, float x) {
        const auto at = place_of(editor, mix, x);
        down ? mouse.press(at) : (mouse.drag(at), mouse.release(at));
    };
    // Outlives both lambdas: one row's begin fills it and its finish picks from it.
    Menu menu;
    const struct
    {
        const char* way;
        std::function<void()> begin, finish;
    } edits[] = {
        {"chosen", [&] { menu = parameter_menu(editor, mix.id); },
         [&] { entry_at(menu, "Clear Modwheel -> FX A1 Mix").action(); }},
        {"typed", [&] { openValueTypein(editor, *editor.controlOf(mix.id), mix.id); }, [&] { type("10"); }},
        {"typed depth", [&] { openValueTypein(editor, *editor.controlOf(mix.id), mix.id, ms_modwheel); },
         [&] { type("10"); }},
        {"dragged", [&] { press_slider(true, 0.4f); }, [&] { press_slider(false, 0.8f); }},
    };
    for (const auto& [way, begin, finish] : edits) {
        // Chorus has to come first. Its pass begins the edit; the phaser pass then replaces the
        // effect and leaves before the idle cycle, so finish() runs on an editor that has not
        // caught up.
        for (const int type : {fxt_chorus, fxt_phaser}) {
            synth.effects[0].request_type(type);
            synth.apply_requests();
            synth.modulation.set_modulation_depth01(mix.id, ms_modwheel, 0.5f);
            if (type == fxt_phaser) continue;
            editor.runIdleCycle();
            begin();
        }
        // Read after the switch, so this is the phaser's own value and not the one the edit began
        // with.
        const float before = mix.value.f;
        finish();
        EXPECT_EQ(mix.value.f, before) << way;
        // The depth was set again for the phaser, so a late "Clear" or a typed 10 would show as
        // something other than 0.5.
        EXPECT_EQ(synth.modulation.get_modulation_depth01(mix.id, ms_modwheel), 0.5f) << way;
        editor.runIdleCycle();
        EXPECT_FALSE(editor.isTypeinOpen()) << way;
    }
}

// A field that is open would keep the old controls under the names of the new ones.
TEST_F(LateEdits, EndWithTheNextChoice)
{
    Parameter& cutoff = patch.scene[0].filterunit[0].cutoff;
    // The field is opened on the cutoff, which is no part of the effect, so it must close
    // whichever parameter it edits.
    for (const int type : {fxt_reverb1, fxt_delay}) {
        openValueTypein(editor, *editor.controlOf(cutoff.id), cutoff.id);
        editor.requestEffect(0, {.type = type, .controls = {}});
        // Checked before the idle cycle: the request itself has to close the field.
        EXPECT_FALSE(editor.isTypeinOpen());
        editor.runIdleCycle();
        EXPECT_EQ(static_cast<ValueControl*>(editor.controlOf(patch.fx[0].p[0].id))->getValue(),
                  patch.fx[0].p[0].get_value_normalized());
    }
}

// And no other patch, whether the window has seen it come or not.
TEST_F(LateEdits, EndWithTheirPatch)
{
    const Parameter& cutoff = patch.scene[0].filterunit[0].cutoff;
    const auto load = [&](const std::string& name) {
        synth.patches.request_file(FACTORY_DATA "patches_factory/" + name + ".fxp");
    };
    for (const bool is_seen : {true, false}) {
        Menu menu = parameter_menu(editor, cutoff.id);
        mouse.press(place_of(editor, cutoff));
        load("Pads/Glass Choir");
        if (is_seen) editor.runIdleCycle();
        // The baseline is taken after the request, since the new patch brings its own cutoff.
        const float before = cutoff.value.f;
        mouse.drag(place_of(editor, cutoff, 0.8f));
        mouse.release(place_of(editor, cutoff, 0.8f));
        entry_at(menu, "Reset filter cutoff to keytrack root").action();
        EXPECT_EQ(cutoff.value.f, before) << is_seen;
        editor.runIdleCycle();
    }

    for (const bool is_seen : {true, false}) {
        // The menu is a temporary that is gone after this statement, so the question has to stand
        // without it.
        entry_at(*std::make_unique<Menu>(modulation_source_menu(editor, ms_macro1)), "Rename macro...")
            .action();
        // Without an open question type() would do nothing, and the checks below would pass
        // without testing anything.
        ASSERT_TRUE(editor.overlays().isQuestionOpen());
        load("Pads/Glass Choir");
        if (is_seen) editor.runIdleCycle();
        type("Old");
        EXPECT_FALSE(editor.overlays().isQuestionOpen()) << is_seen;
        EXPECT_STRNE(patch.custom_controller_label[0], "Old") << is_seen;
    }
}

// For a moment the window still shows the patch before.
TEST_F(LateEdits, LeaveAPatchAloneThatIsNotOnShow)
{
    const LFOStorage& lfo = patch.scene[0].lfo[0];
    const auto drag = [&](juce::Point<float> from, juce::Point<float> to) {
        mouse.press(from);
        mouse.drag(to);
        mouse.release(to);
    };
    const auto macro = [&](int n, float y) {
        return place_of(editor, *editor.buttonOf(ms_macro1 + n), 0.4f, y);
    };
    const struct
    {
        const char* what;
        // The LFO shape the gesture needs, set before the patch is loaded.
        int shape;
        std::function<void()> edit;
    } edits[] = {
        {"a macro", ls_sine, [&] { drag(macro(0, 0.8f), macro(0, 0.8f).translated(20.f, 0.f)); }},
        {"two macros", ls_sine, [&] { drag(macro(0, 0.2f), macro(1, 0.2f)); }},
        {"two effects", ls_sine,
         [&] {
             drag(place_of(editor, "fx.selector", 0.23f, 0.13f),
                  place_of(editor, "fx.selector", 0.44f, 0.13f));
         }},
        {"steps", ls_step_sequencer,
         [&] { drag(place_of(editor, lfo.shape, 0.5f, 0.3f), place_of(editor, lfo.shape, 0.6f, 0.6f)); }},
        {"an envelope", ls_mseg,
         [&] {
             mouse.double_click(
                 place_of(editor, *editor.overlays().contentOf(msegEditorOverlay), 0.6f, 0.2f));
         }},
        {"a dropped wavetable", ls_sine, [&] { dropFile(editor, FACTORY_DATA "windows.wt"); }},
    };
    for (const auto& [what, shape, edit] : edits) {
        editor.edit(lfo.shape.id, lfo.shape.value_to_normalized(float(shape)));
        editor.runIdleCycle();
        editor.showMsegEditor(); // where there is one
        // No idle cycle follows until the edit is over, so the gesture lands on controls drawn for
        // the previous patch.
        synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
        patch.fx_disable.value.i = patch.fx_disable.max_value.i; // what comes into an empty slot is heard
        // Taken after the line above, so that change belongs to the baseline. Comparing the whole
        // state catches a stray edit to any saved value, not just the one aimed at.
        const auto loaded = synth.save_state();
        edit();
        EXPECT_TRUE(synth.save_state() == loaded) << what;
        editor.runIdleCycle();
    }

    editor.edit(lfo.shape.id, lfo.shape.value_to_normalized(float(ls_mseg)));
    editor.runIdleCycle();
    OpenedMenu opened;
    // Here the menu is opened before the load and its entry is chosen after it.
    mouse.click(place_of(editor, lfo.shape, 0.6f, 0.3f), juce::ModifierKeys::rightButtonModifier);
    synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    const auto loaded = synth.save_state();
    entry_at(opened.menu, "No looping").action();
    EXPECT_TRUE(synth.save_state() == loaded) << "the loop of an envelope";
}

// While an effect is being replaced, its controls mean nothing.
TEST_F(LateEdits, FindNoMenuOfWhatHasNoMeaning)
{
    // The premise of the next check: in a fresh synth this slot's first parameter has no type.
    EXPECT_EQ(patch.fx[0].p[0].control_type, ct_none);
    EXPECT_TRUE(parameter_menu(editor, patch.fx[0].p[0].id).entries.empty());
}

// Steps have a "Shuffle" where other shapes have a phase.
TEST_F(LateEdits, ReachAControlThatIsOnlyCalledOtherwise)
{
    const LFOStorage& lfo = patch.scene[0].lfo[0];
    // Taken while the control still has its old name. The parameter stays the same when the shape
    // changes, so unlike an edit to a replaced effect, this one must arrive.
    const Subject phase = editor.subjectAt(lfo.start_phase.id);
    editor.edit(lfo.shape.id, lfo.shape.value_to_normalized(float(ls_step_sequencer)));
    editor.edit(phase, 0.75f);
    EXPECT_FLOAT_EQ(lfo.start_phase.get_value_normalized(), 0.75f);
}
