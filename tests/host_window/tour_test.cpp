#include "../support/temporary_folder.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "gui/window/menu_panel.h"
#include "gui/window/picture.h"
#include "real_window.h"
#include "screen_requests.h"
#include "vst3/editor_view.h"

#include <cstdlib>
#include <regex>
#include <span>
#include <string>

namespace
{
std::string user_folder; // of the next instance

template <class Wanted> Wanted* find(juce::Component& inside)
{
    if (auto* found = dynamic_cast<Wanted*>(&inside)) return found;
    for (auto* child : inside.getChildren())
        if (auto* found = find<Wanted>(*child)) return found;
    return nullptr;
}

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
        const auto make = [](InstrumentOwner* owner) -> std::unique_ptr<Instrument> {
            return std::make_unique<OvrinSynthesizer>(owner,
                                                      OvrinStorage::Folders{FACTORY_DATA, user_folder});
        };
        processor = owned(new vst3::OvrinVst3Processor(make, vst3::create_editor_view));
        processor->initialize(nullptr);
        processor->setComponentHandler(&edits);
        window = std::make_unique<HostWindow>(display, loop, processor->createView(Vst::ViewType::kEditor));
        editor = find<OvrinGUIEditor>(*juce::Desktop::getInstance().getComponent(0));
    }
    ~Tour() override
    {
        window.reset();
        processor->terminate();
    }

    // ---- The hand. Places are those of the window at 100 %.
    void press(float x, float y, unsigned which = Button1)
    {
        move(*window, on_screen(x), on_screen(y));
        button(*window, on_screen(x), on_screen(y), true, which);
    }
    void release(float x, float y, unsigned which = Button1)
    {
        button(*window, on_screen(x), on_screen(y), false, which);
    }
    void click(float x, float y, unsigned which = Button1)
    {
        press(x, y, which);
        release(x, y, which);
    }
    void drag(float x, float y, float to_x, float to_y)
    {
        press(x, y);
        move(*window, on_screen((x + to_x) / 2), on_screen((y + to_y) / 2));
        move(*window, on_screen(to_x), on_screen(to_y));
        release(to_x, to_y);
    }
    int on_screen(float place) const { return juce::roundToInt(place * editor->zoom()); }

    // Clicks on entries of the menus that are open, by how their texts begin. The last one counts.
    void choose(std::initializer_list<std::string_view> path)
    {
        for (const auto text : path) {
            auto* layer = find<MenuLayer>(*editor->getTopLevelComponent());
            ASSERT_TRUE(layer) << text;
            const auto* panel = dynamic_cast<MenuPanel*>(layer->getChildren().getLast());
            int found = MenuPanel::none;
            for (int row = 0; row < panel->count(); ++row)
                if (juce::String(panel->entry(row).text).trim().toStdString().starts_with(text)) found = row;
            ASSERT_NE(found, MenuPanel::none) << text;
            const auto place = editor->getLocalArea(panel, panel->bounds_of(found)).toFloat().getCentre();
            click(place.x, place.y);
        }
    }
    void type(std::string_view text)
    {
        for (const char letter : text) press_key(*window, KeySym(letter));
    }

    void look(const std::string& name)
    {
        if (const char* pictures = std::getenv("OVRIN_PICTURES"))
            write_png(picture_of(*editor), std::string(pictures) + "/tour " + name + ".png");
    }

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
    click(100, 75);
    const auto before = requests_to_screen();
    click(128, 75);
    EXPECT_EQ(editor->oscillator(), 2);
    EXPECT_LT(requests_to_screen() - before, 40u);
}

TEST_F(Tour, ThroughASoundOfOnesOwn)
{
    click(350, 25);
    choose({"Pads", "Glass Choir"});
    ASSERT_EQ(patch().name, "Glass Choir");

    Parameter& cutoff = patch().scene[0].filterunit[0].cutoff;
    const Parameter& resonance = patch().scene[0].filterunit[0].resonance;
    const float before = cutoff.value.f;
    drag(370, 223, 340, 223);
    EXPECT_LT(cutoff.value.f, before);
    EXPECT_TRUE(std::regex_match(edits.heard, std::regex("begin (\\d+); (set \\1; )+end \\1; ")))
        << edits.heard;

    click(180, 449); // LFO 3, and again for its depths
    click(180, 449);
    drag(330, 245, 400, 245);
    click(180, 449);
    EXPECT_TRUE(synth().modulation.is_modulated(resonance.id, ms_lfo1 + 2));
    look("depth");

    click(277, 533); // it becomes a sequence of steps
    drag(314, 495, 590, 550);
    const std::span steps(patch().stepsequences[0][2].steps);
    EXPECT_GT(steps.front(), 0.5f);
    EXPECT_TRUE(std::ranges::is_sorted(steps, std::greater()));
    look("steps");

    click(793, 85);
    click(825, 202);
    choose({"Delay", "Slapback"});
    const int second = patch().fx[1].type.value.i;
    drag(793, 85, 820, 85);
    EXPECT_EQ(patch().fx[0].type.value.i, second);
    EXPECT_EQ(patch().fx[1].type.value.i, fxt_delay);

    click(380, 223, Button3);
    choose({"Edit value"});
    type("440");
    look("typein");
    press_key(*window, XK_Return);
    EXPECT_NEAR(cutoff.value.f, 0.f, 0.001f);

    click(528, 48);
    type("tour");
    click(507, 195);
    ASSERT_EQ(patch().name, "tour");
    EXPECT_TRUE(std::filesystem::exists(folder / "Pads/tour.fxp"));

    click(350, 25);
    choose({"Keys", ""}); // any
    ASSERT_NE(patch().name, "tour");
    click(350, 25);
    choose({"Pads", "tour"});
    ASSERT_EQ(patch().name, "tour");
    EXPECT_TRUE(synth().modulation.is_modulated(resonance.id, ms_lfo1 + 2));
    EXPECT_TRUE(std::ranges::is_sorted(steps, std::greater()));
    EXPECT_EQ(patch().fx[1].type.value.i, fxt_delay);

    click(380, 223, Button3);
    choose({"MIDI learn"});
    look("learning");
    for (const int value : {10, 127}) {
        synth().channel_controller(0, 21, value);
        for (int block = 0; block < 1000; ++block) synth().process();
    }
    EXPECT_EQ(cutoff.midictrl, 21);
    EXPECT_GT(cutoff.get_value_normalized(), 0.9f);

    click(577, 48);
    choose({"Zoom to 150%"});
    EXPECT_TRUE(loop.run_until([&] { return window->size() == juce::Point(1356, 853); }));

    click(577, 48);
    choose({"Zoom to 400%"}); // the way back stays on the screen
    EXPECT_TRUE(loop.run_until([&] { return window->size() == juce::Point(1536, 967); }));
    click(577, 48);
    choose({"Zoom to 150%"});
    loop.run_until([&] { return window->size().x == 1356; });

    click(868, 557);
    choose({"Skins", "Rescan"});
    click(868, 557);
    choose({"Skins", "Mine"});
    EXPECT_EQ(editor->skin()->displayName, "Mine");
    EXPECT_EQ(window->size(), juce::Point(1356, 853));

    juce::ComponentPeer::DragInfo dropped;
    dropped.files = {FACTORY_DATA "tuning-library/SCL/Equal 05.scl"};
    dropped.position = {300, 300};
    editor->getPeer()->handleDragMove(dropped);
    editor->getPeer()->handleDragDrop(dropped);
    EXPECT_TRUE(loop.run_until([&] { return !synth().storage.is_standard_tuning; }));
    loop.run_for(50);
    look("end");
}
