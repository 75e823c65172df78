/*
 * Plays the synthesizer by mouse and keyboard: a processor makes the instrument and its editor, a
 * host window shows it, and the tests send X events to that window. A place starts as a fraction
 * of a control, becomes a point of the editor at 100 % and is scaled by the zoom just before it is
 * sent. Results are read from the program's own state, not from pixels. The long test is one
 * story, whose later steps need the sound, zoom and skin that earlier ones left.
 */
#include "../gui/support/picture.h"
#include "../gui/support/place_of.h"
#include "../support/temporary_folder.h"
#include "common/storage/installed_files.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "gui/window/menu_panel.h"
#include "real_window.h"
#include "screen_requests.h"
#include "vst3/editor_view.h"

#include <cstdlib>
#include <regex>
#include <span>
#include <string>

namespace
{
// The lambda that makes the instrument captures nothing, so it finds the folder here; the
// constructor fills this before it builds the processor.
std::string user_folder; // of the next instance

// Somebody makes a sound of their own, with nothing but the mouse and the keys.
class Tour : public RealWindows
{
protected:
    Tour()
    {
        user_folder = folder.path().string();
        folder.write(
            "Skins/Mine.ovrin-skin/skin.xml",
            "<ovrin-skin name='Mine' version='2'><globals/><component-classes/><controls/></ovrin-skin>");
        const auto make = []() -> std::unique_ptr<Instrument> {
            return std::make_unique<OvrinSynthesizer>(OvrinStorage::Folders{FACTORY_DATA, user_folder});
        };
        processor = owned(new vst3::OvrinVst3Processor(make, vst3::create_editor_view));
        processor->initialize(nullptr);
        processor->setComponentHandler(&edits);
        // The view comes from a processor that is already initialized, and the editor can be
        // looked up on the desktop only once the window has been built around that view.
        window = std::make_unique<HostWindow>(display, loop, processor->createView(Vst::ViewType::kEditor));
        editor = find<OvrinGUIEditor>(*juce::Desktop::getInstance().getComponent(0));
    }
    ~Tour() override
    {
        // The body of a destructor runs before the members go, so the window has to be closed by
        // hand to be gone before terminate().
        window.reset();
        processor->terminate();
    }

    // ---- The hand. Places are those of the window at 100 %.
    using Place = juce::Point<float>;
    template <class Control> Place at(const Control& control, float x = 0.5f, float y = 0.5f) const
    {
        return place_of(*editor, control, x, y);
    }
    void press(Place place, unsigned which = Button1)
    {
        const auto [x, y] = on_screen(place);
        move(*window, x, y);
        button(*window, x, y, true, which);
    }
    void release(Place place, unsigned which = Button1)
    {
        const auto [x, y] = on_screen(place);
        button(*window, x, y, false, which);
    }
    void click(Place place, unsigned which = Button1)
    {
        press(place, which);
        release(place, which);
    }
    void drag(Place from, Place to)
    {
        press(from);
        // By way of the middle, so that the control sees the pointer travel: from 0.5 to 0.3 it
        // gets moves to 0.4 and 0.3 between press and release.
        for (const Place place : {(from + to) / 2.f, to})
            move(*window, on_screen(place).x, on_screen(place).y);
        release(to);
    }
    juce::Point<int> on_screen(Place place) const { return (place * editor->zoom()).roundToInt(); }

    // Clicks on entries of the menus that are open, by how their texts begin. The last one counts.
    void choose(std::initializer_list<std::string_view> path)
    {
        // A click on an entry with a submenu adds a panel as the last child of the layer, so the
        // lookup is repeated for each text. A failed ASSERT leaves only this method; the test
        // itself goes on.
        for (const auto text : path) {
            auto* layer = find<MenuLayer>(*editor->getTopLevelComponent());
            ASSERT_TRUE(layer) << text;
            const auto* panel = dynamic_cast<MenuPanel*>(layer->getChildren().getLast());
            int found = MenuPanel::none;
            // A later match overwrites an earlier one, and the empty text fits each row, so it
            // picks the last.
            for (int row = 0; row < panel->count(); ++row)
                if (juce::String(panel->entry(row).text).trim().toStdString().starts_with(text)) found = row;
            ASSERT_NE(found, MenuPanel::none) << text;
            click(editor->getLocalArea(panel, panel->boundsOf(found)).toFloat().getCentre());
        }
    }
    void type(std::string_view text)
    {
        // For printable ASCII the X keysym equals the character code; Return and its like need
        // their XK_ names.
        for (const char letter : text) press_key(*window, KeySym(letter));
    }

    void look(const std::string& name)
    {
        if (const char* pictures = std::getenv("OVRIN_PICTURES"))
            write_png(picture_of(*editor), std::string(pictures) + "/tour " + name + ".png");
    }

    // Members go in reverse order, so the folder and the listener outlive the processor that uses
    // them.
    const TemporaryFolder folder;
    EditListener edits;
    IPtr<vst3::OvrinVst3Processor> processor;
    std::unique_ptr<HostWindow> window;
    OvrinGUIEditor* editor = nullptr;
    OvrinSynthesizer& synth() const { return editor->synth; }
    OvrinPatch& patch() const { return synth().storage.get_patch(); }
};
}

// Each request may take its time, on a screen elsewhere above all.
TEST_F(Tour, AsksTheScreenLittleForATab)
{
    click(at("osc.select", 0.5f));
    const auto before = requests_to_screen();
    click(at("osc.select", 0.9f));
    EXPECT_EQ(editor->view.oscillator(), 2);
    EXPECT_LT(requests_to_screen() - before, 40u);
}

TEST_F(Tour, MovesATextThroughTheClipboard)
{
    click(at("controls.patch.store"));
    auto* name = find<DialogTextField>(*editor->overlays().contentOf(storePatchOverlay));
    ASSERT_EQ(name->text(), "Init"); // and selected
    click(at(*name), Button3);
    choose({"Cut"});
    EXPECT_EQ(name->text(), "");
    click(at(*name), Button3);
    choose({"Paste"});
    EXPECT_EQ(name->text(), "Init");
}

TEST_F(Tour, ThroughASoundOfOnesOwn)
{
    click(at("controls.patch_browser"));
    choose({"Pads", "Glass Choir"});
    ASSERT_EQ(patch().name, "Glass Choir");

    // These references, and the span over the steps further down, are kept while other sounds are
    // loaded, so they rely on a load filling the same patch object.
    Parameter& cutoff = patch().scene[0].filterunit[0].cutoff;
    const Parameter& resonance = patch().scene[0].filterunit[0].resonance;
    const float before = cutoff.value.f;
    drag(at(cutoff), at(cutoff, 0.3f));
    EXPECT_LT(cutoff.value.f, before);
    // The pattern has to fit all that was heard: one begin, at least one set and one end, with \1
    // demanding the same parameter number throughout, as in "begin 5; set 5; end 5; ".
    EXPECT_TRUE(std::regex_match(edits.heard, std::regex("begin (\\d+); (set \\1; )+end \\1; ")))
        << edits.heard;

    const auto lfo = at(*editor->buttonOf(ms_lfo1 + 2));
    click(lfo);
    click(lfo); // and again for its depths
    drag(at(resonance, 0.2f), at(resonance, 0.7f));
    click(lfo);
    EXPECT_TRUE(synth().modulation.is_modulated(resonance.id, ms_lfo1 + 2));
    look("depth");

    const Parameter& shape = patch().scene[0].lfo[2].shape;
    click(at(shape, 0.12f, 0.63f)); // it becomes a sequence of steps
    drag(at(shape, 0.22f, 0.18f), at(shape, 0.99f, 0.83f));
    const std::span steps(patch().stepsequences[0][2].steps);
    EXPECT_GT(steps.front(), 0.5f);
    EXPECT_TRUE(std::ranges::is_sorted(steps, std::greater()));
    look("steps");

    const auto first_insert = at("fx.selector", 0.23f, 0.13f),
               second_insert = at("fx.selector", 0.45f, 0.13f);
    click(first_insert);
    click(at("fx.type"));
    choose({"Delay", "Slapback"});
    // Read before the drag, which swaps the two slots: the first must then hold this type and the
    // second the delay.
    const int second = patch().fx[1].type.value.i;
    drag(first_insert, second_insert);
    EXPECT_EQ(patch().fx[0].type.value.i, second);
    EXPECT_EQ(patch().fx[1].type.value.i, fxt_delay);

    click(at(cutoff), Button3);
    choose({"Edit value"});
    type("440");
    look("typein");
    press_key(*window, XK_Return);
    EXPECT_NEAR(cutoff.value.f, 0.f, 0.001f);

    click(at("controls.patch.store"));
    type("tour");
    click(at(button_called("OK", *editor->overlays().contentOf(storePatchOverlay))));
    ASSERT_EQ(patch().name, "tour");
    EXPECT_TRUE(std::filesystem::exists(folder / "Pads/tour.fxp"));

    // Another sound has to be loaded in between, or the checks after the reload would pass on what
    // was still in memory.
    click(at("controls.patch_browser"));
    choose({"Keys", ""}); // any
    ASSERT_NE(patch().name, "tour");
    click(at("controls.patch_browser"));
    choose({"Pads", "tour"});
    ASSERT_EQ(patch().name, "tour");
    EXPECT_TRUE(synth().modulation.is_modulated(resonance.id, ms_lfo1 + 2));
    EXPECT_TRUE(std::ranges::is_sorted(steps, std::greater()));
    EXPECT_EQ(patch().fx[1].type.value.i, fxt_delay);

    click(at(cutoff), Button3);
    choose({"MIDI learn"});
    look("learning");
    for (const int value : {10, 127}) {
        synth().channel_controller(0, 21, value);
        for (int block = 0; block < 1000; ++block) synth().process();
    }
    EXPECT_EQ(cutoff.midictrl, 21);
    EXPECT_GT(cutoff.get_value_normalized(), 0.9f);

    click(at("controls.status.zoom"));
    choose({"Zoom to 150%"});
    EXPECT_TRUE(loop.runUntil([&] { return window->size() == juce::Point(1356, 853); }));

    click(at("controls.status.zoom"));
    choose({"Zoom to 400%"}); // the way back stays on the screen
    // 1356 at 150 % means a width of 904 at 100 %, so 400 % would need 3616; the window stops at
    // 1536, about 170 %.
    EXPECT_TRUE(loop.runUntil([&] { return window->size() == juce::Point(1536, 967); }));
    click(at("controls.status.zoom"));
    choose({"Zoom to 150%"});
    loop.runUntil([&] { return window->size().x == 1356; });

    click(at("controls.ovrin_menu"));
    choose({"Skins", "Rescan"});
    editor->synth.storage.installed_files()->finish_refresh();
    click(at("controls.ovrin_menu"));
    choose({"Skins", "Mine"});
    EXPECT_EQ(editor->skin()->displayName, "Mine");
    EXPECT_EQ(window->size(), juce::Point(1356, 853));

    juce::ComponentPeer::DragInfo dropped;
    dropped.files = {FACTORY_DATA "tuning-library/SCL/Equal 05.scl"};
    dropped.position = {300, 300};
    // Handed straight to JUCE's peer, without the X protocol for dragging. The tuning may change
    // only after these calls have returned, hence the wait.
    editor->getPeer()->handleDragMove(dropped);
    editor->getPeer()->handleDragDrop(dropped);
    EXPECT_TRUE(loop.runUntil([&] { return !synth().storage.is_standard_tuning; }));
    loop.runFor(50);
    look("end");
}
