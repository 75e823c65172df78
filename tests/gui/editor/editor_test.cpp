/*
 * Drives the whole editor window on a real synthesizer with the factory's files. The fixture finds
 * a control's place, clicks or drags there with a simulated mouse, and reads the outcome from the
 * patch, from `heard`, where the host writes down its calls, or by comparing areas of pictures. A
 * window takes up changes of the engine in `runIdleCycle`; types of oscillators and effects are
 * requests that `apply_requests` or `process` must carry out first. Later tests open a second
 * window on the same synthesizer, or close one in the middle of a drag.
 */
#include "../../support/processor_time.h"
#include "../support/kept_picture.h"
#include "../support/messages.h"
#include "../support/mouse.h"
#include "../support/place_of.h"
#include "common/oscillators/alias_waves.h"
#include "engine/synthesizer.h"
#include "gui/controls/parameter_tooltip.h"
#include "gui/editor/editor.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

using namespace testing;

namespace
{
// A host that writes down what it hears: "begin 7; end 7; ".
class NotingHost final : public EditorHost
{
public:
    // Belongs to the fixture, not to the host, so that a test can still read it when the editor
    // and its host are gone.
    std::string& heard;
    explicit NotingHost(std::string& heard) : heard(heard) {}

    void beginEdit(int id) override { hear("begin " + std::to_string(id)); }
    void endEdit(int id) override { hear("end " + std::to_string(id)); }
    void projectChanged() override { hear("changed"); }
    void parameterMoved(int id) override { hear("move " + std::to_string(id)); }

private:
    void hear(const std::string& what) { heard += what + "; "; }
};

// Compares the pixels of `area` alone; its right and bottom edges lie outside. {755, 25, 140, 25},
// the volume's slider, means x 755 to 894 and y 25 to 49.
bool is_same(const juce::Image& a, const juce::Image& b, juce::Rectangle<int> area)
{
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            if (a.getPixelAt(x, y) != b.getPixelAt(x, y)) return false;
    return true;
}

// Notes what is to be drawn anew.
struct Redrawn final : juce::CachedComponentImage
{
    // Grows to the rectangle around the parts reported so far. The component that gets a Redrawn
    // owns it and deletes it when another, or null, is set, so this must refer to something that
    // lives longer.
    juce::Rectangle<int>& area;
    explicit Redrawn(juce::Rectangle<int>& area) : area(area) {}

    void paint(juce::Graphics&) override {}
    // A repaint of the component itself as a whole comes here and isn't noted; one of a child
    // arrives as a part. True lets the repaint go on.
    bool invalidateAll() override { return true; }
    bool invalidate(const juce::Rectangle<int>& part) override
    {
        area = area.getUnion(part);
        return true;
    }
    void releaseResources() override {}
};

struct Editor : Test
{
    std::string heard;
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = {}}};
    OvrinPatch& patch = synth.storage.get_patch();
    // Made by `open`, which needs `heard` and `synth`: they stand above it, so that they are there
    // first and go last.
    std::unique_ptr<OvrinGUIEditor> editor = open();
    // Stays with the first window. A test that opens another and wants to click in it needs its
    // own Mouse.
    Mouse mouse{*editor};

    std::unique_ptr<OvrinGUIEditor> open()
    {
        return std::make_unique<OvrinGUIEditor>(synth, std::make_unique<NotingHost>(heard));
    }
    std::string click(juce::Point<float> at, int buttons = juce::ModifierKeys::leftButtonModifier,
                      int keys = 0)
    {
        // What came before is dropped, so the result is what this click and the cycle after it
        // have caused.
        heard.clear();
        mouse.click(at, buttons, keys);
        editor->runIdleCycle();
        return heard;
    }
    // Of a parameter's control, a source's button or what skins call by this name.
    template <class Control> juce::Point<float> at(const Control& control, float x = 0.5f, float y = 0.5f)
    {
        // `x` and `y` are shares of the control's width and height. Ask again after a rebuild: the
        // control may be another one, in another place.
        return place_of(*editor, control, x, y);
    }
};
}

TEST_F(Editor, HandsEditsToEngineAndHost)
{
    const Parameter& solo = patch.scene[0].mixer[0].solo;
    const std::string id = std::to_string(solo.id);
    EXPECT_EQ(click(at(solo)), "begin " + id + "; move " + id + "; end " + id + "; ");
    EXPECT_TRUE(solo.value.b);

    // The switch lists both splits before "Dual".
    click(at(patch.scenemode, 0.5f, 0.6f));
    EXPECT_EQ(patch.scenemode.value.i, sm_channel_split);
    click(at(patch.scenemode, 0.5f, 0.9f));
    EXPECT_EQ(patch.scenemode.value.i, sm_dual);
    keep_picture(*editor, "editor");
}

// Or it would close without asking whether to save it.
TEST_F(Editor, TellsTheHostWhenThePatchIsAnother)
{
    const auto project = synth.save_state();
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"chosen", [&] { synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp"); }},
        {"learned",
         [&] {
             // The volume waits for a controller; the first message that comes, from controller
             // 20, is assigned to it.
             synth.editor.learn_param = patch.volume.id;
             synth.channel_controller(0, 20, 64);
         }},
        {"loaded by the host", [&] { synth.load_state(project); }}};
    for (const auto& [way, change] : changes) {
        heard.clear();
        change();
        editor->runIdleCycle();
        // The host knows of the project that it loads itself, so nothing is said; the other two
        // ways are reported, once.
        EXPECT_EQ(heard, way == std::string("loaded by the host") ? "" : "changed; ") << way;
    }
}

TEST_F(Editor, KeysGiveClicksAnotherMeaning)
{
    using Keys = juce::ModifierKeys;
    SceneStorage& scene = patch.scene[0];
    // One letter for each channel, x where the switch is on. The member pointer lets the same
    // check serve mute and solo.
    const auto switches = [&](Parameter SceneStorage::MixerChannel::*which) {
        std::string on;
        for (const auto& channel : scene.mixer) on += (channel.*which).value.b ? 'x' : '-';
        return on;
    };
    for (const auto which : {&SceneStorage::MixerChannel::mute, &SceneStorage::MixerChannel::solo}) {
        click(at(scene.mixer[1].*which), Keys::leftButtonModifier, Keys::ctrlModifier); // only this one
        EXPECT_EQ(switches(which), "-x----");
    }

    Parameter& cutoff = scene.filterunit[0].cutoff;
    scene.ktrkroot.value.i = 57;
    // With Alt a double click takes the key tracking's root. Cutoffs count semitones from note 69,
    // so 57 gives 57 - 69 = -12.
    mouse.double_click(at(cutoff), Keys::altModifier);
    EXPECT_FLOAT_EQ(cutoff.value.f, -12.f) << "the key that filters follow from";
    mouse.double_click(at(cutoff));
    EXPECT_EQ(cutoff.value.f, cutoff.default_value.f);
}

// Their defaults are for double clicks, and can be left at once.
TEST_F(Editor, DragsTwiceInARow)
{
    const Parameter &filter = patch.scene[0].filterunit[0].type, &pan = patch.scene[0].pan;
    const std::tuple<int, juce::Point<float>> controls[] = {
        {pan.id, at(pan)},
        {patch.polylimit.id, at(patch.polylimit, 0.3f)},
        {filter.id, at(filter, 0.1f)}, // its icon
        {Instrument::first_macro_id, at(*editor->buttonOf(ms_macro1), 0.1f, 0.9f)}};
    for (const auto& [id, place] : controls) {
        const auto now = [&, id = id] { return synth.parameters.get_parameter01(id); };
        const auto drag_on = [&, place = place] {
            for (int x = 10; x <= 30; x += 10) mouse.drag(place.x + float(x), place.y);
            mouse.release(place.x + 30.f, place.y);
        };
        const float before = now();
        mouse.press(place);
        drag_on();
        const float dragged = now();
        EXPECT_NE(dragged, before) << id;
        // Quick enough for a double click, but after a drag it must not bring the default back:
        // the value stays as dragged.
        mouse.press_soon_again(place.x, place.y);
        mouse.release(place);
        EXPECT_EQ(now(), dragged) << id;

        mouse.double_click(place);
        EXPECT_EQ(now(), before) << id;
        // Pressed again right after the double click and dragged the same way, the control starts
        // from the default and must come to the same value as the first time.
        mouse.press_soon_again(place.x, place.y, 0, 3);
        drag_on();
        EXPECT_EQ(now(), dragged) << id;
    }
}

TEST_F(Editor, EndsTheNotesOfTheSceneThatIsLeft)
{
    synth.set_processing(true);
    synth.play_note(0, 60, 100, 0.f);
    synth.process();
    EXPECT_EQ(synth.editor.voice_count, 1);
    click(at(patch.scene_active, 0.5f, 0.75f)); // B
    // The note may take some blocks to fade, but no more than ten.
    for (int block = 0; block < 10; ++block) synth.process();
    EXPECT_EQ(synth.editor.voice_count, 0);
}

TEST_F(Editor, ShowsTheTabsThatAreChosen)
{
    click(at("osc.select", 0.9f));
    EXPECT_EQ(editor->view.oscillator(), 2);
    const auto scene_b = at(patch.scene_active, 0.5f, 0.75f);
    mouse.press(scene_b);                           // which follows
    for (const auto* child : editor->getChildren()) // "1" would tell nobody anything
        EXPECT_FALSE(dynamic_cast<const CParameterTooltip*>(child) && child->isVisible());
    mouse.release(scene_b);
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.scene(), 1);
    EXPECT_EQ(patch.scene_active.value.i, 1);
    EXPECT_EQ(editor->view.oscillator(), 2);
    // The controls on show must now stand for scene B's third oscillator: its key tracking goes
    // off, and the first one's stays.
    click(at(patch.scene[1].osc[2].keytrack));
    EXPECT_FALSE(patch.scene[1].osc[2].keytrack.value.b);
    EXPECT_TRUE(patch.scene[1].osc[0].keytrack.value.b);
}

TEST_F(Editor, IsAsLargeOnEveryScreen)
{
    editor->screenScaled(2.f);
    EXPECT_EQ(editor->zoomPercent(), 100.f);
    EXPECT_EQ(editor->zoom(), 2.f);
    // The window is 904 by 569 at zoom 1, so 1356 is 1.5 times its width. On a screen of scale 2
    // that is 1.5 / 2, or 75 %.
    editor->windowResized(1356, 853); // by the user
    EXPECT_EQ(editor->zoomPercent(), 75.f);
}

// Ranges are kept whatever a project says.
TEST_F(Editor, ComesBackAsItWas)
{
    click(at("osc.select", 0.9f));
    editor->setZoom(137.f);
    editor->writeViewState();
    editor = open();
    EXPECT_EQ(editor->view.oscillator(), 2);
    EXPECT_EQ(editor->zoomPercent(), 137.f);

    const auto project = synth.save_state();
    editor->selectOscillator(0);
    editor->setZoom(100.f);
    editor->writeViewState(); // as every idle cycle of an open window does
    synth.load_state(project);
    // Until an idle cycle has taken up the project, the window's own view is out of date. Were it
    // written now, oscillator 0 and 100 % would cover the 2 and 137 % that the project has
    // brought.
    editor->writeViewState(); // which doesn't show the project yet
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.oscillator(), 2);
    EXPECT_EQ(editor->zoomPercent(), 137.f);

    // The project says 137. So small a difference must not change the size that the user has
    // dragged.
    editor->setZoom(137.6f, false); // by dragging the window
    synth.load_state(project);      // a step back in the host
    editor->runIdleCycle();
    EXPECT_EQ(editor->zoomPercent(), 137.6f);

    auto& saved = synth.daw_extra_state().editor;
    // Too large here and negative below. They aren't all treated alike: the effect goes to the
    // last slot, the source back to the first LFO and the edit mode to 0.
    saved.current_fx = saved.current_osc[0] = saved.modsource = saved.modsource_editor[1] = 1 << 30;
    saved.mseg_time_edit_mode[1][11] = -7;
    editor = open();
    EXPECT_EQ(editor->view.effect(), n_fx_slots - 1);
    EXPECT_EQ(editor->view.modsource(), ms_lfo1);
    EXPECT_EQ(editor->view.time_edit_mode(1, 11), 0);

    // Older projects don't know how nodes move.
    editor->view.time_edit_mode(0, 0) = 2;
    // These two lines stand for the load of a project without such data. The cycle then leaves the
    // mode that the window has.
    saved.mseg_state_populated = false;
    synth.editor.raw_load_applied = true;
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.time_edit_mode(0, 0), 2);
}

// Every type asks for other controls: they wait until the mouse lets go.
TEST_F(Editor, DragsFromOneFilterToTheNext)
{
    std::set<int> types;
    const auto icon = at(patch.scene[0].filterunit[0].type, 0.1f);
    mouse.press(icon);
    // Three moves, to 7, 14 and 21, each far enough for another type. Were the controls rebuilt in
    // the cycle between them, the drag would lose its control after the first.
    for (float x = 7; x < 26; x += 7) {
        mouse.drag(icon.x + x, icon.y);
        editor->runIdleCycle();
        types.insert(patch.scene[0].filterunit[0].type.value.i);
    }
    mouse.release(icon.x + 21, icon.y);
    EXPECT_EQ(types.size(), 3u);
}

// Hosts, controllers and other windows ask for new ones at any time.
TEST_F(Editor, KeepsTheControlsThatTheMouseHolds)
{
    struct Press
    {
        bool edits, is_kept; // switches and menus don't edit for as long as they are pressed
    };
    const auto press = [&](juce::Point<float> place) {
        // Turns null when its component is deleted, which is how the test sees whether the rebuild
        // has replaced the control.
        const juce::Component::SafePointer pressed(editor->getComponentAt(place));
        mouse.press(place);
        const auto* control = dynamic_cast<const ValueControl*>(pressed.getComponent());
        const bool edits = control && control->isBeingEdited();
        editor->requestRebuild();
        editor->runIdleCycle();
        const Press result{edits, pressed != nullptr};
        mouse.release(place);
        // The press may have opened a menu, and an open menu holds up its window.
        close_menus();
        editor->runIdleCycle();
        EXPECT_EQ(pressed, nullptr) << "not for ever";
        return result;
    };
    for (const Parameter* parameter : patch.param_ptr) {
        if (!editor->controlOf(parameter->id)) continue;
        // Looked up again each time, because a press ends in a rebuild.
        const auto [edits, is_kept] = press(at(*parameter, 0.1f));
        EXPECT_TRUE(is_kept || !edits) << parameter->get_full_name();
    }
    EXPECT_TRUE(press(at("fx.selector", 0.23f, 0.13f)).is_kept);
    for (const float y : {0.2f, 0.9f}) // its name can be carried, its bar dragged
        EXPECT_TRUE(press(at(*editor->buttonOf(ms_macro1), 0.1f, y)).is_kept);

    const Parameter& shape = editor->view.lfo_storage(editor->view.modulator()).shape;
    editor->edit(shape.id, shape.value_to_normalized(ls_step_sequencer));
    editor->runIdleCycle();
    EXPECT_TRUE(press(at(shape, 0.6f)).is_kept);

    OscillatorStorage& osc = editor->view.oscillator_storage();
    editor->edit(osc.type.id, osc.type.value_to_normalized(ot_alias));
    // The engine must change the type first: until then `p[0]` isn't yet the choice of Alias's
    // waves.
    synth.apply_requests();
    editor->edit(osc.p[0].id, 1.f); // a sum of harmonics
    patch.custom_editor_open[editor->view.scene()][editor->view.oscillator()] = true;
    editor->runIdleCycle();
    EXPECT_TRUE(press(at("osc.display")).is_kept);
}

TEST_F(Editor, RoutesASourceWithItsDepth)
{
    const Parameter& cutoff = patch.scene[0].filterunit[0].cutoff;
    const auto lfo_2 = at(*editor->buttonOf(ms_lfo1 + 1));
    click(lfo_2);
    EXPECT_EQ(editor->view.modsource(), ms_lfo1 + 1);
    EXPECT_EQ(editor->view.modulator(), ms_lfo1 + 1);
    click(lfo_2); // and again: its depths
    ASSERT_TRUE(editor->isEditingModulation());

    heard.clear();
    mouse.press(at(cutoff));
    mouse.drag(at(cutoff, 0.9f));
    keep_picture(*editor, "depth");
    mouse.release(at(cutoff, 0.9f));
    EXPECT_TRUE(synth.modulation.is_modulated(cutoff.id, ms_lfo1 + 1));
    EXPECT_EQ(cutoff.get_value_normalized(), cutoff.get_default_value_normalized());
    // Takes what was heard and leaves it empty for the next check. A depth is no parameter of the
    // host, so it hears no begin, move or end.
    EXPECT_EQ(std::exchange(heard, {}), "changed; ");

    // The wheel's turns end when it rests. The window may close before.
    mouse.turn_wheel(at(cutoff).x, at(cutoff).y, one_notch);
    // The turn is still open here; closing the window has to end it, or the host would not hear of
    // the change.
    editor.reset();
    EXPECT_EQ(heard, "changed; ");
}

// Also where the selected source, a voice's own, can't reach.
TEST_F(Editor, MarksWhatAnySourceMoves)
{
    const auto plain = picture_of(*editor);
    synth.modulation.set_modulation_depth01(patch.volume.id, ms_macro1, 0.1f);
    editor->runIdleCycle();
    EXPECT_FALSE(is_same(plain, picture_of(*editor), {755, 25, 140, 25}));
}

TEST_F(Editor, RoutesNothingWithADragThereAndBack)
{
    const Parameter &attack = patch.scene[0].adsr[0].attack, &cutoff = patch.scene[0].filterunit[0].cutoff;
    const auto macro = at(*editor->buttonOf(ms_macro1), 0.5f, 0.2f);
    click(macro);
    click(macro);
    ASSERT_TRUE(editor->isEditingModulation());
    const auto start = at(attack);
    for (int distance = 0; distance < 20; ++distance) {
        mouse.press(start);
        for (int x = 1; x <= distance; ++x) mouse.drag(start.x + float(x), start.y - float(x));
        // Back over the same points: `x-- > 0` ends at 0, so for distance 3 the offsets go 1, 2,
        // 3, 2, 1, 0. What counts is the depth on release.
        for (int x = distance; x-- > 0;) mouse.drag(start.x + float(x), start.y - float(x));
        mouse.release(start);
        EXPECT_FALSE(synth.modulation.is_modulated(attack.id, ms_macro1)) << distance;
    }

    // A label of "-" is no name yet. The click that moves nothing must not give it one; the drag
    // on the cutoff then does.
    patch.custom_controller_label[0][0] = '-', patch.custom_controller_label[0][1] = '\0';
    click(start);
    mouse.press(at(cutoff));
    mouse.drag(at(cutoff, 0.8f));
    mouse.release(at(cutoff, 0.8f));
    EXPECT_EQ(editor->view.macro_name(ms_macro1), cutoff.get_label()) << "the first that it moves";
}

TEST_F(Editor, EditsDepthsWhereverTheMiddleButtonIsPressed)
{
    std::vector places = {juce::Point(500.f, 60.f), // the background
                          at(patch.scene[0].filterunit[0].cutoff), at(*editor->buttonOf(ms_lfo1)),
                          at(patch.scene[0].lfo[0].shape)};
    for (const char* name : {"controls.vu_meter", "controls.patch_browser", "controls.patch.store",
                             "fx.preset.prevnext", "osc.display"})
        places.push_back(at(name));
    for (const auto place : places) {
        // Each press turns the mode over, and the next place starts from what this one leaves, so
        // the state before is the measure.
        const bool before = editor->isEditingModulation();
        click(place, juce::ModifierKeys::middleButtonModifier);
        EXPECT_NE(editor->isEditingModulation(), before) << place.toString();
    }
}

// Whatever moves them: a controller, the host, or the user's macro.
TEST_F(Editor, FollowsTheEngine)
{
    const Parameter& volume = patch.volume;
    const auto before = picture_of(*editor);
    synth.parameters.set_parameter01(volume.id, 0.2f);
    editor->runIdleCycle();
    EXPECT_FALSE(is_same(before, picture_of(*editor), {755, 25, 140, 25}));
    EXPECT_TRUE(is_same(before, picture_of(*editor), {0, 0, 755, 569}));

    const auto plain = picture_of(*editor);
    synth.parameters.set_parameter01(patch.scene[0].mixer[0].solo.id, 1.f);
    editor->runIdleCycle();
    EXPECT_FALSE(is_same(plain, picture_of(*editor), {155, 276, 18, 9}));

    const auto without_mpe = picture_of(*editor);
    // Controllers 101 and 100 select registered parameter 6, the MPE configuration, and controller
    // 6 as data entry sets it to 15 member channels.
    for (const auto& [controller, value] : {std::pair{101, 0}, {100, 6}, {6, 15}})
        synth.channel_controller(0, controller, value);
    editor->runIdleCycle();
    EXPECT_FALSE(is_same(without_mpe, picture_of(*editor), {562, 12, 31, 12}));

    LFOStorage& lfo = patch.scene[0].lfo[0];
    synth.parameters.set_parameter01(lfo.shape.id, lfo.shape.value_to_normalized(ls_mseg));
    editor->runIdleCycle();
    editor->showMsegEditor();
    const auto bipolar = picture_of(*editor);
    synth.parameters.set_parameter01(lfo.unipolar.id, 1.f);
    editor->runIdleCycle();
    EXPECT_FALSE(is_same(bipolar, picture_of(*editor), {60, 290, 20, 20})); // filled from below now
    // 0 is the first shape, which has no envelope to edit, so the editor of envelopes must close
    // by itself.
    synth.parameters.set_parameter01(lfo.shape.id, 0.f);
    editor->runIdleCycle();
    EXPECT_FALSE(editor->isMsegEditorOpen());

    synth.parameters.set_parameter01(patch.scene_active.id, 1.f);
    editor->runIdleCycle();
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.scene(), 1);

    const auto& macro = *editor->buttonOf(ms_macro1);
    // The start is in the bar at the button's foot; a drag as long as the button is wide brings
    // the macro to a quarter.
    const auto bar = at(macro, 0.05f, 0.9f), beyond = bar.translated(float(macro.getWidth()), 0.f);
    click(bar);
    mouse.press(bar);
    mouse.drag(beyond);
    mouse.release(beyond);
    EXPECT_NEAR(synth.parameters.get_parameter01(Instrument::first_macro_id), 0.25f, 0.01f);
    EXPECT_THAT(heard, HasSubstr("move 20480; end 20480; "));
}

// Whoever chooses a patch. A project comes back with the slot that was on show.
TEST_F(Editor, ShowsAnEffectThatIsHeard)
{
    const auto shows_effect = [&] { return patch.fx[editor->view.effect()].type.value.i != fxt_off; };
    synth.patches.request_file(FACTORY_DATA "patches_factory/Leads/Pocket Hero.fxp");
    editor->runIdleCycle();
    EXPECT_TRUE(shows_effect());

    // An empty slot in this patch. A patch just chosen turns the view to an effect that is on, but
    // a project brings back its slot, even an empty one.
    editor->selectFxSlot(0);
    editor->writeViewState();
    const auto project = synth.save_state();
    editor->selectFxSlot(1);
    editor->writeViewState();
    synth.load_state(project);
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.effect(), 0);
    EXPECT_FALSE(shows_effect());
}

// As many as move at once: what stands for others follows, too.
TEST_F(Editor, FollowsMoreThanItCanKeepInMind)
{
    // Twelve levels and routes move first, then two parameters that change much of what the window
    // shows. Even if there are too many to follow one by one, the last ones must not be lost.
    for (const auto& channel : patch.scene[0].mixer)
        for (const Parameter* level : {&channel.level, &channel.route})
            synth.parameters.set_parameter01(level->id, 0.3f);
    synth.parameters.set_parameter01(patch.scene_active.id, 1.f);
    synth.parameters.set_parameter01(patch.fx_bypass.id, 1.f);
    editor->runIdleCycle();
    editor->runIdleCycle();
    EXPECT_EQ(editor->view.scene(), 1);
    // A window opened now reads the patch afresh, so it shows what the old one has to look like.
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*open()), {0, 0, 904, 569}));
}

// A patch that uses much, at the zooms that people choose.
TEST_F(Editor, DrawsAWholePatch)
{
    // Turned on so that the patch has something to turn off: after a load, the controls show
    // values and not depths.
    editor->toggleModulationEditing();
    synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    synth.apply_requests();
    synth.process();
    editor->runIdleCycle();
    EXPECT_EQ(patch.name, "Glass Choir");
    EXPECT_FALSE(editor->isEditingModulation()); // its values come first
    EXPECT_TRUE(patch.scene[0].osc[0].plays_wavetable());
    for (int percent : {100, 150, 200})
        keep_picture(*editor, "patch " + std::to_string(percent), float(percent) / 100.f);
}

// Also while the host has stopped the audio.
TEST_F(Editor, LoadsTheNextWavetable)
{
    OscillatorStorage& osc = patch.scene[0].osc[0];
    const auto classic = synth.save_state();
    const auto begin = [&] {
        editor->edit(osc.type.id, osc.type.value_to_normalized(ot_wavetable));
        synth.apply_requests();
        editor->runIdleCycle();
        // The name is an array, so this returns a pointer into the patch: it is to be read before
        // the next change.
        return osc.wavetable_display_name;
    };
    EXPECT_STREQ(begin(), "Classic Shapes");
    click(at("osc.display", 0.95f, 0.9f));
    EXPECT_STRNE(osc.wavetable_display_name, "Classic Shapes");
    keep_picture(*editor, "wavetable");
    synth.load_state(classic);
    EXPECT_STREQ(begin(), "Classic Shapes") << "not one of the patch before";
}

TEST_F(Editor, TellsWhatTheInstanceHasToSay)
{
    synth.storage.messages.show_info("The scale has no notes.", "Tuning");
    bool is_answered = false;
    synth.storage.messages.ask("Replace it?", "Store", [&](bool yes) { is_answered = yes; });
    editor->runIdleCycle();
    EXPECT_TRUE(editor->overlays().isQuestionOpen());
    // One question at a time: the first message has to be closed before the next cycle brings the
    // second.
    editor->overlays().closeQuestion();
    editor->runIdleCycle();
    keep_picture(*editor, "question");
    ASSERT_TRUE(editor->overlays().isQuestionOpen());
    EXPECT_FALSE(is_answered);

    // An unanswered question stays with the instance, so the next window asks it again; the answer
    // still reaches the function given at the start.
    editor.reset(); // the host shows another track
    editor = open();
    editor->setVisible(true);
    editor->runIdleCycle();
    ASSERT_TRUE(editor->overlays().isQuestionOpen());
    // The question lies over the window, so the corner finds the component that takes the key.
    // Return means yes.
    editor->getComponentAt(0, 0)->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
    EXPECT_TRUE(is_answered);
    editor.reset();
    EXPECT_FALSE(synth.storage.messages.take());
}

// Nobody plays: the patch can't come.
TEST_F(Editor, WarnsOfAPatchThatDoesNotLoad)
{
    synth.set_processing(true);
    editor->requestPatch(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    // No block is processed, so the request waits. After 200 cycles the window is still patient;
    // the next one is the first to warn.
    for (int cycle = 0; cycle < 200; ++cycle) editor->runIdleCycle();
    EXPECT_FALSE(editor->overlays().isQuestionOpen());
    editor->runIdleCycle();
    EXPECT_TRUE(editor->overlays().isQuestionOpen());
}

TEST_F(Editor, KeepsADamagedSkinAway)
{
    SkinCatalog::Entry lost;
    lost.root = "/nowhere/", lost.name = "lost.ovrin-skin/";
    editor->setupSkinFromEntry(lost);
    EXPECT_TRUE(editor->overlays().isQuestionOpen());
    EXPECT_EQ(editor->skin()->displayName, "Ovrin Classic");
    keep_picture(*editor, "no skin");
}

// Clicks, drags, wheels and keys anywhere, while notes play and patches change.
TEST_F(Editor, StandsAnything)
{
    // A fixed seed and a generator that the standard defines exactly: the same clicks come in the
    // same order in each run.
    std::minstd_rand random(20);
    const auto any = [&](int count) { return int(random() % unsigned(count)); };
    using Keys = juce::ModifierKeys;
    // Repeated entries are weights: about three presses in five are with the left button, and half
    // are without a key.
    constexpr int buttons[] = {Keys::leftButtonModifier, Keys::leftButtonModifier, Keys::leftButtonModifier,
                               Keys::rightButtonModifier, Keys::middleButtonModifier};
    constexpr int keys[] = {0, 0, 0, Keys::shiftModifier, Keys::ctrlModifier, Keys::altModifier};
    for (int step = 0; step < 3000; ++step) {
        const float x = float(any(904)), y = float(any(569));
        mouse.press(x, y, buttons[any(5)], keys[any(6)]);
        if (any(2)) mouse.drag(float(any(904)), float(any(569)));
        if (any(4) == 0) editor->runIdleCycle();
        mouse.release(x, y);
        if (any(4) == 0) mouse.turn_wheel(x, y, any(2) ? 0.2f : -0.2f, keys[any(6)]);
        if (any(9) == 0) editor->keyPressed(juce::KeyPress(juce::KeyPress::tabKey));
        if (any(50) == 0) synth.patches.jog_patch(true, false);
        if (any(9) == 0) synth.play_note(0, 40 + any(40), 100, 0.f);
        synth.process();
        if (any(3) == 0) editor->runIdleCycle();
        // Left open, a menu or question would catch the clicks that follow, and the controls below
        // would go untested.
        close_menus();
        editor->overlays().closeQuestion();
    }
    keep_picture(*editor, "after all");
}

TEST_F(Editor, ChoosesAndSwitchesEffects)
{
    const auto second_insert = at("fx.selector", 0.44f, 0.13f), next_preset = at("fx.preset.prevnext", 0.75f);
    click(second_insert);
    EXPECT_EQ(editor->view.effect(), 1);
    click(next_preset); // the first of all, and with it its type
    // Both are needed in this order: the engine sets the effect up, then the window takes it over.
    synth.process();
    editor->runIdleCycle();
    EXPECT_NE(patch.fx[1].type.value.i, fxt_off);
    EXPECT_NE(editor->chosenEffect().name, "");

    synth.effects[1].request_type(fxt_vocoder); // by the host
    synth.apply_requests();
    synth.process();
    editor->runIdleCycle();
    EXPECT_EQ(editor->chosenEffect().name, "");
    click(next_preset);
    synth.process();
    EXPECT_EQ(patch.fx[1].type.value.i, fxt_vocoder) << "the first of its presets comes next";
    EXPECT_NE(editor->chosenEffect().name, "");

    const int id = patch.fx_disable.id;
    click(second_insert, juce::ModifierKeys::rightButtonModifier);
    // One bit for each slot, counted from 0: slot 1 is 1 << 1 = 2.
    EXPECT_EQ(patch.fx_disable.value.i, 2);
    EXPECT_THAT(heard, HasSubstr("begin " + std::to_string(id)));
    click(next_preset);
    EXPECT_EQ(patch.fx_disable.value.i, 2);
    // Bits 1 and 6, so 66. The move clears the bit of the slot that gets the effect and leaves the
    // other: 2. The swap brings the effect back to slot 1 and clears that bit, too: 0.
    patch.fx_disable.value.i = 2 | 1 << 6; // this one is empty
    editor->moveFxSlot(1, 6, FxMove::move);
    EXPECT_EQ(patch.fx_disable.value.i, 2) << "what comes into an empty slot is heard";
    synth.process();
    editor->runIdleCycle();
    EXPECT_EQ(editor->chosenEffect().name, "");
    editor->moveFxSlot(1, 6, FxMove::swap); // back, by the empty one
    EXPECT_EQ(patch.fx_disable.value.i, 0);
}

TEST_F(Editor, OpensTheEnvelopeOfTheModulatorOnShow)
{
    // The scene's LFOs begin at index 6, so 7 is the second of them, `ms_slfo1 + 1` below. Values
    // written like this tell nobody: the rebuild has to be asked for.
    patch.scene[0].lfo[0].shape.value.i = patch.scene[0].lfo[7].shape.value.i = ls_mseg;
    editor->requestRebuild();
    editor->runIdleCycle();
    click(at("lfo.mseg_editor"));
    ASSERT_TRUE(editor->isMsegEditorOpen());
    keep_picture(*editor, "envelope");
    const auto* first = editor->overlays().contentOf(msegEditorOverlay);
    editor->selectModulator(ms_slfo1 + 1); // has another one
    editor->runIdleCycle();
    EXPECT_NE(editor->overlays().contentOf(msegEditorOverlay), first);
    EXPECT_TRUE(editor->isMsegEditorOpen());
    editor->writeViewState();
    editor->selectModulator(ms_lfo1 + 3); // has none
    editor->runIdleCycle();
    EXPECT_FALSE(editor->isMsegEditorOpen());
    EXPECT_TRUE(open()->isMsegEditorOpen()); // as it was saved
}

TEST_F(Editor, ShowsEveryTypeOfOscillatorAndEffect)
{
    // The oscillator's types go round while the effect's are gone through, so one loop draws both.
    for (int type = 0; type < n_fx_types; ++type) {
        synth.effects[0].request_type(type);
        synth.parameters.set_parameter01(
            patch.scene[0].osc[0].type.id,
            patch.scene[0].osc[0].type.value_to_normalized(float(type % n_osc_types)));
        synth.apply_requests();
        editor->runIdleCycle();
        EXPECT_EQ(patch.fx[0].type.value.i, type);
        EXPECT_EQ(patch.scene[0].osc[0].type.value.i, type % n_osc_types);
        picture_of(*editor);
        if (type == fxt_strandel) keep_picture(*editor, "collection");
    }
}

// Values beyond their range are kept: another version may know them.
TEST_F(Editor, DrawsDamagedPatchesInAMoment)
{
    std::minstd_rand random(7);
    constexpr float wild[] = {1e30f, -1e30f, 1e6f, -1e6f, 19.f};
    for (int round = 0; round < 2 * n_osc_types; ++round) {
        Parameter &osc = patch.scene[0].osc[0].type, &shape = patch.scene[0].lfo[0].shape;
        synth.parameters.set_parameter01(osc.id, osc.value_to_normalized(float(round % n_osc_types)));
        synth.apply_requests();
        shape.value.i = round % (ls_function + 1);
        // Written past `set_parameter01`, so that nothing keeps the values in range. About a
        // quarter of the floating ones become wild.
        for (Parameter* parameter : patch.param_ptr)
            if (parameter->value_kind == ValueKind::floating && random() % 4 == 0)
                parameter->value.f = wild[random() % std::size(wild)];
        editor->requestRebuild();
        const double start = processor_time();
        editor->runIdleCycle();
        picture_of(*editor);
        EXPECT_LT(processor_time() - start, 2.) << round;
    }
}

// The engine of a Twist names the sliders below it.
TEST_F(Editor, DrawsOtherNamesAtOnce)
{
    OscillatorStorage& osc = patch.scene[0].osc[0];
    editor->edit(osc.type.id, osc.type.value_to_normalized(ot_twist));
    synth.apply_requests();
    editor->runIdleCycle();
    juce::Rectangle<int> redrawn;
    // The component takes the Redrawn over and deletes it when null is set below. No idle cycle
    // runs between: the edit itself must ask for the drawing.
    editor->setCachedComponentImage(new Redrawn(redrawn));
    editor->edit(osc.p[0].id, 0.5f);
    editor->setCachedComponentImage(nullptr);
    EXPECT_TRUE(redrawn.contains({5, 240, 140, 150})) << redrawn.toString();
}

TEST_F(Editor, MayBeOpenTwice)
{
    const auto other = open();
    synth.parameters.set_parameter01(patch.volume.id, 0.2f);
    editor->runIdleCycle(); // takes the news
    const juce::Rectangle<int> slider(755, 25, 140, 25);
    // The first window has used up the news of the change; the second must show it nonetheless,
    // here even without a cycle of its own.
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*other), slider));
    mouse.press(at(patch.volume, 0.2f));
    mouse.drag(at(patch.volume, 0.7f));
    mouse.release(at(patch.volume, 0.7f));
    mouse.move(400, 10);
    other->runIdleCycle();
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*other), slider));

    // What no parameter stands for comes to both, too.
    const auto lfo = at(*editor->buttonOf(ms_lfo1)), macro = at(*editor->buttonOf(ms_macro1));
    const Parameter& cutoff = patch.scene[0].filterunit[0].cutoff;
    // Two clicks to edit the source's depths, a drag to route it, and a third click to leave the
    // depths again, so that both windows show values.
    for (const auto source : {macro, lfo}) {
        click(source);
        click(source);
        mouse.press(at(cutoff));
        mouse.drag(at(cutoff, 0.8f));
        mouse.release(at(cutoff, 0.8f));
        click(source);
    }
    mouse.move(400, 10);
    for (int cycle = 0; cycle < 50; ++cycle) editor->runIdleCycle(); // the value beside the mouse goes
    other->runIdleCycle();
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*other), editor->getLocalBounds()));

    juce::Rectangle<int> redrawn;
    // An invisible component ignores repaints, and the Redrawn would hear of none.
    other->setVisible(true);
    other->setCachedComponentImage(new Redrawn(redrawn));
    editor->projectChanged(); // steps have been drawn, or an envelope
    other->setCachedComponentImage(nullptr);
    EXPECT_FALSE(redrawn.isEmpty());

    // A menu holds up its own window only.
    Menu menu;
    menu.add("Choice");
    // While its menu is open, the second window has to wait with the new patch and keeps the old
    // name; the first must not wait for it.
    show_menu(std::move(menu), *other, {});
    synth.patches.request_file(FACTORY_DATA "patches_factory/Pads/Glass Choir.fxp");
    editor->runIdleCycle();
    const juce::Rectangle<int> name(160, 10, 390, 30);
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*open()), name));
    EXPECT_FALSE(is_same(picture_of(*editor), picture_of(*other), name));
    close_menus();
    other->runIdleCycle();
    EXPECT_TRUE(is_same(picture_of(*editor), picture_of(*other), name));

    editor.reset();
    synth.storage.messages.show_info("Here.", "Message");
    other->runIdleCycle();
    EXPECT_TRUE(other->overlays().isQuestionOpen());
}

// Other windows show what was chosen in one.
TEST_F(Editor, NamesAnEffectByItsPresetInEachWindow)
{
    const juce::Rectangle<int> name(756, 205, 100, 20);
    const auto other = open();
    const auto is_same_name = [&] {
        // `click` has run the first window's cycle already; this is the second's.
        other->runIdleCycle();
        return is_same(picture_of(*editor), picture_of(*other), name);
    };
    const auto unnamed = picture_of(*editor);
    for (int preset = 0; preset < 3; ++preset) {
        click(at("fx.preset.prevnext", 0.75f));
        EXPECT_TRUE(is_same_name()) << preset;
    }
    // Two windows that both show nothing new would be the same as well: the name must have
    // changed.
    EXPECT_FALSE(is_same(picture_of(*editor), unnamed, name));
}

// Nobody hears of the mouse's release any more.
TEST_F(Editor, TellsTheHostWhatADragHasChangedWhenItsControlGoes)
{
    OscillatorStorage& osc = patch.scene[0].osc[0];
    const LFOStorage& lfo = patch.scene[0].lfo[0];
    // Shares of the envelope's panel. It asks for `editor` when called, so it fits the window that
    // the loop has just opened.
    const auto in_envelope = [&](float x, float y) {
        return at(*editor->overlays().contentOf(msegEditorOverlay), x, y);
    };
    const auto close_window = [&] { editor.reset(); };
    // Drags that change something besides a parameter: what to call them, the LFO's shape that
    // they need, where they run and what takes the control away.
    const struct
    {
        const char* what;
        int shape;
        std::function<juce::Point<float>(float)> place; // from 0 to 1 upwards
        std::function<void()> close;
    } drags[] = {
        {"steps", ls_step_sequencer, [&](float y) { return at(lfo.shape, 0.5f, 0.8f - 0.5f * y); },
         close_window},
        {"harmonics", ls_sine, [&](float y) { return at("osc.display", 0.5f, 0.6f - 0.4f * y); },
         close_window},
        {"a node", ls_mseg, [&](float y) { return in_envelope(0.04f, 0.44f - 0.2f * y); }, close_window},
        {"the grid", ls_mseg, [&](float y) { return in_envelope(0.63f, 0.96f - 0.3f * y); }, close_window},
        {"a node in a panel that closes", ls_mseg,
         [&](float y) { return in_envelope(0.04f, 0.44f - 0.2f * y); }, [&] { editor->closeMsegEditor(); }},
    };
    synth.parameters.set_parameter01(osc.type.id, osc.type.value_to_normalized(ot_alias));
    synth.apply_requests();
    osc.p[0].value.i = aw_additive;
    patch.custom_editor_open[0][0] = true;
    for (const auto& [what, shape, place, close] : drags) {
        synth.parameters.set_parameter01(lfo.shape.id, lfo.shape.value_to_normalized(float(shape)));
        // The shares in the table aim at parts of a fresh envelope, and the case before may have
        // moved them.
        patch.msegs[0][0] = {}; // as the first time
        editor = open();
        editor->runIdleCycle();
        editor->showMsegEditor(); // where there is one
        const auto before = synth.save_state();
        Mouse hand(*editor);
        hand.press(place(0.f));
        hand.drag(place(1.f));
        // The drag is in the state already, but the host is to hear of it as one change, when it
        // ends.
        EXPECT_FALSE(synth.save_state() == before) << what;
        EXPECT_THAT(heard, Not(HasSubstr("changed"))) << what << " is still held";
        close();
        EXPECT_THAT(heard, HasSubstr("changed")) << what;
        // In the last case the panel has closed but the window is still open; elsewhere it is gone
        // already.
        editor.reset();
        heard.clear();
    }
}

TEST_F(Editor, ShowsAnEnvelopeInBothWindowsAsItIsDrawn)
{
    patch.scene[0].lfo[0].shape.value.i = ls_mseg;
    const auto other = open();
    other->setVisible(true);
    // Both need their panel open: the content of the second window's is what is watched below.
    for (OvrinGUIEditor* window : {editor.get(), other.get()}) window->showMsegEditor();
    juce::Component& drawing = *other->overlays().contentOf(msegEditorOverlay);
    juce::Rectangle<int> redrawn;
    drawing.setCachedComponentImage(new Redrawn(redrawn));
    editor->projectChanged(); // a node was moved
    drawing.setCachedComponentImage(nullptr);
    EXPECT_FALSE(redrawn.isEmpty());
}
