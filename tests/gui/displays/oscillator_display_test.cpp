/*
 * Checks the oscillator's drawn wave, the bar below it that steps through wavetables, the menu of
 * wavetables and the sliders for harmonics. Most tests make a ShownOscillator, dress a display
 * with DefaultLook and move a Mouse over it; the outcome is then read from the oscillator's
 * storage and from the calls that FakeEditor has written down. Coordinates are those of a display
 * 141 wide and 99 high.
 */
#include "../../support/empty_installation.h"
#include "../../support/oscillator_player.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/menu_text.h"
#include "../support/mouse.h"
#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/installed_files.h"
#include "gui/controls/oscillator_display.h"
#include "gui/controls/oscillator_display_wave.h"
#include "gui/controls/wavetable_menu.h"
#include "on_background.h"

#include <gmock/gmock.h>

#include <memory>

using namespace testing;

namespace
{
const juce::Rectangle<int> place(4, 81, 141, 99);

// An instance whose first oscillator is of this type.
struct ShownOscillator
{
    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    // Refers into `storage`, so that what a test writes here is what the display reads. The order
    // of the members matters: the folder must be there before the storage that reads it, and goes
    // after it.
    OscillatorStorage& slot;

    explicit ShownOscillator(int type) : slot(OscillatorPlayer::choose(type, storage)) {}
    void set_int(int parameter, int value) { slot.p[parameter].value.i = value; }
};

// Counts the steps from zero or below to above zero. In 0, 1, 0, -1, 0, 1 there are two; a wave
// that starts above zero has its first rise uncounted.
int cycles(const std::vector<float>& wave)
{
    int rises = 0;
    for (std::size_t i = 1; i < wave.size(); ++i) rises += wave[i - 1] <= 0.f && wave[i] > 0.f;
    return rises;
}
}

TEST(OscillatorDisplay, LooksTheSameAtEveryRate)
{
    ShownOscillator player(ot_sine);
    const auto wave = draw_oscillator(player.storage, 0, 0, 141);
    // Four values for each pixel of the width: 4 * 141 = 564.
    ASSERT_EQ(wave.size(), 564u);
    EXPECT_NEAR(*std::ranges::max_element(wave), 1.f, 0.03f);
    EXPECT_NEAR(*std::ranges::min_element(wave), -1.f, 0.03f);
    player.storage.set_samplerate(96000.f);
    const auto finer = draw_oscillator(player.storage, 0, 0, 141);
    for (std::size_t i = 0; i < wave.size(); ++i) ASSERT_NEAR(wave[i], finer[i], 0.03f) << i;
    EXPECT_EQ(cycles(wave), cycles(finer));

    player.slot.type.value.i = ot_audio_input;
    EXPECT_THAT(draw_oscillator(player.storage, 0, 0, 141), IsEmpty());
    player.slot.type.value.i = ot_wavetable; // there are no files
    EXPECT_THAT(draw_oscillator(player.storage, 0, 0, 141), IsEmpty());
}

// Windows are drawn again whenever the mouse passes.
TEST(OscillatorDisplay, StaysTheSameWhileTheSoundDoes)
{
    // Compares without tolerance: a random phase, or state that the first drawing leaves behind,
    // would show at once.
    const auto expect_same = [](ShownOscillator& player, int choice) {
        const auto wave = draw_oscillator(player.storage, 0, 0, 141);
        EXPECT_EQ(draw_oscillator(player.storage, 0, 0, 141), wave)
            << player.slot.type.value.i << " " << choice;
    };
    for (int type = 0; type < n_osc_types; ++type) {
        ShownOscillator player(type);
        const Parameter& first = player.slot.p[0];
        if (first.value_kind == ValueKind::floating)
            expect_same(player, 0);
        else // waves, exciters, engines
            for (int choice = first.min_value.i; choice <= first.max_value.i; ++choice) {
                player.set_int(0, choice);
                expect_same(player, choice);
            }
    }
}

TEST(OscillatorDisplay, ShowsEveryType)
{
    const DefaultLook look;
    FakeEditor editor;
    OnBackground window(look, place, 4);
    // Behind pointers, because the vector moves its elements as it grows and `slot` must keep
    // pointing into its own storage.
    std::vector<std::unique_ptr<ShownOscillator>> players;
    std::vector<std::unique_ptr<COscillatorDisplay>> displays;
    for (int type = 0; type < n_osc_types; ++type) {
        players.push_back(std::make_unique<ShownOscillator>(type));
        auto& storage = players.back()->storage;
        players.back()->folder.write("wavetables/Voices/Glass Choir.wt", "");
        storage.refresh_lists();
        storage.installed_files()->finish_refresh();
        copy_text(players.back()->slot.wavetable_display_name, "Glass Choir");
        displays.push_back(std::make_unique<COscillatorDisplay>(editor, storage, 0, 0));
        look.dress(*displays.back(), "osc.display");
        window.add(*displays.back());
    }
    auto& alias = *players[ot_alias];
    alias.set_int(0, 17);
    // Falling harmonics with each third one negative: 1, 1/2, -1/3, 1/4, 1/5, -1/6.
    for (int i = 0; i < 16; ++i) alias.slot.extra.values[i] = (i % 3 == 2 ? -1.f : 1.f) / float(i + 1);
    Mouse(*displays[ot_alias]).click(10, 95);
    // Three mice, so that an arrow, a name and a button can lie under one in the same picture.
    Mouse over_arrow(*displays[ot_wavetable]), over_name(*displays[ot_window]),
        over_button(*displays[ot_alias]);
    over_arrow.move(5, 90);
    over_name.move(70, 90);
    over_button.move(10, 95);
    keep_picture(window, "oscillator display");
    keep_picture(window, "oscillator display at 100 %", 1.f);
}

TEST(OscillatorDisplay, StepsThroughWavetablesAndNamesThem)
{
    const DefaultLook look;
    FakeEditor editor;
    ShownOscillator player(ot_wavetable);
    OscillatorStorage& osc = player.slot;
    for (const char* name : {"A/First.wt", "A/Second.wt", "B/Third.wt"})
        player.folder.write(std::string("wavetables/") + name, "");
    player.storage.refresh_lists();
    player.storage.installed_files()->finish_refresh();
    COscillatorDisplay display(editor, player.storage, 0, 0);
    look.dress(display, "osc.display");
    Mouse mouse(display);

    osc.wt.file = platform::path_to_utf8(player.folder / "wavetables/A/First.wt");
    mouse.click(135, 90);
    EXPECT_EQ(editor.takeCalls(), "wavetable Second; ");
    // FakeEditor notes the choice but loads nothing, so `osc.wt.file` still says First. One back
    // from the first goes round to the last, in another folder; had Second been loaded, this would
    // give First.
    mouse.click(5, 90);
    EXPECT_EQ(editor.takeCalls(), "wavetable Third; ");
    mouse.click(5, 70); // above the bar
    EXPECT_EQ(editor.takeCalls(), "");

    OpenedMenu menu;
    mouse.click(70, 90);
    menu.choose("B > Third");
    menu.choose("Change wavetable display name...");
    EXPECT_STREQ(osc.wavetable_display_name, "typed");
    EXPECT_EQ(editor.calls, "wavetable Third; "
                            "ask  Enter a custom wavetable display name: Wavetable Display Name; changed; ");
}

// Folders of one name in different places are different folders.
TEST(WavetableMenu, ListsFoldersInFolders)
{
    FakeEditor editor;
    EmptyInstallation folder;
    for (const char* name : {"wavetables/Basses/Soft/Low.wt", "wavetables/Leads/Soft/High.wt",
                             "wavetables/Leads/Thin.wt", "mine/Own/Odd.wt"})
        folder.write(name, "");
    std::filesystem::create_directories(folder / "wavetables/Empty");
    OvrinStorage storage({folder.folders().data, folder.folders().data + "mine/"});
    OscillatorStorage& osc = storage.get_patch().scene[0].osc[1];
    copy_text(osc.wavetable_display_name, "High"); // a patch has brought it
    auto display = std::make_unique<juce::Component>();
    Menu menu = wavetable_menu(editor, storage, 0, 1, *display);
    // The display name alone marks the entry and the folders above it; the Soft in Basses gets no
    // star. The empty folder isn't listed, and the user's files come after a line.
    EXPECT_EQ(text_of(menu), R"(Basses
  Soft
    Low
* Leads
  Thin
  * Soft
    * High
-
Own
  Odd
-
Change wavetable display name...
Refresh wavetable list
-
Load wavetable from file...
Save wavetable to file...
Open exported wavetables folder...
-
[?] Wavetables
)");
    storage.get_patch().name = "Pad";
    // Something to save: a wavetable made from one function. The file's name joins the patch,
    // oscillator 1 counted from one and scene 0 as a letter.
    OscillatorPlayer::build(osc.wt, {[](double x) { return x; }});
    entry_at(menu, "Save wavetable to file...").action();
    EXPECT_TRUE(std::filesystem::exists(folder / "mine/Exported Wavetables/Pad_osc2_sceneA.wav"));

    display.reset(); // with the window, under the open menu
    // These entries were made for a component that is gone: they must do nothing, not even call
    // the editor.
    for (const char* entry : {"Own > Odd", "Load wavetable from file..."}) entry_at(menu, entry).action();
    EXPECT_EQ(editor.calls, "");
}

TEST(AdditiveEditor, SetsHarmonics)
{
    const DefaultLook look;
    FakeEditor editor;
    ShownOscillator player(ot_alias);
    player.set_int(0, 17);
    float(&values)[64] = player.slot.extra.values;
    COscillatorDisplay display(editor, player.storage, 0, 0);
    look.dress(display, "osc.display");
    Mouse mouse(display);
    // The middle of a harmonic's slider: 16 share the width, so harmonic 3 is at 141 * 3.5 / 16,
    // about 30.8.
    const auto x_of = [](int harmonic) { return 141.f * (float(harmonic) + 0.5f) / 16.f; };
    // Zero lies in the middle and 38 pixels make 1, so `upper` is (50 - 31) / 38 = 0.5.
    constexpr float middle = 50.f, upper = 31.f; // the sliders reach from 12 to 88

    mouse.click(x_of(3), upper);
    EXPECT_EQ(editor.calls, ""); // closed
    mouse.click(10, 95);
    mouse.press(x_of(3), upper);
    mouse.drag(x_of(4), middle);
    mouse.drag(x_of(5), -300.f);
    mouse.release(x_of(5), -300.f);
    EXPECT_NEAR(values[3], 0.5f, 0.01f);
    EXPECT_NEAR(values[4], 0.f, 0.01f);
    EXPECT_EQ(values[5], 1.f);
    EXPECT_EQ(player.slot.extra.count, 16); // else patches would lose them
    EXPECT_EQ(editor.takeCalls(), "changed; ");
    mouse.press(x_of(8), middle);
    // From 0 at harmonic 8 to 0.5 at harmonic 12 in one message: those between are filled in along
    // the line, harmonic 10 with 0.25.
    mouse.drag(x_of(12), upper); // in one stroke
    mouse.release(x_of(12), upper);
    EXPECT_NEAR(values[10], 0.25f, 0.01f);
    editor.takeCalls();
    mouse.double_click(x_of(5), upper);
    EXPECT_EQ(values[5], 0.f);
    mouse.turn_wheel(x_of(5), middle, -one_notch, juce::ModifierKeys::shiftModifier);
    // A notch down is worth 0.1, and Shift makes it a third of that.
    EXPECT_NEAR(values[5], -0.1f / 3.f, 0.01f);

    OpenedMenu menu;
    mouse.click(x_of(5), middle, juce::ModifierKeys::rightButtonModifier);
    const auto first = [&](std::initializer_list<const char*> choices) {
        for (const char* choice : choices) menu.choose(choice);
        return std::vector<float>(values, values + 5);
    };
    EXPECT_THAT(first({"Triangle"}), ElementsAre(1.f, 0.f, -1.f / 9.f, 0.f, 1.f / 25.f));
    EXPECT_THAT(first({"Sawtooth", "Invert"}), ElementsAre(-1.f, -0.5f, -1.f / 3.f, -0.25f, -0.2f));
    // Square has 1/n at odd n. Reversed over 16 harmonics, the first gets the 16th, which is 0,
    // the second the 15th, 1/15, and the fourth the 13th.
    EXPECT_THAT(first({"Square", "Reverse"}), ElementsAre(0.f, 1.f / 15.f, 0.f, 1.f / 13.f, 0.f));
    EXPECT_THAT(first({"Sine", "Invert", "Absolute"}), ElementsAre(1.f, 0.f, 0.f, 0.f, 0.f));

    // It stays open while the window is closed, and closes with its wave.
    auto& is_open = player.storage.get_patch().custom_editor_open[0][0];
    EXPECT_TRUE(is_open);
    player.set_int(0, 3);
    // `set_int` tells the display nothing; drawing is what finds that the wave has changed and
    // clears the flag.
    picture_of(display);
    EXPECT_FALSE(is_open);
}
