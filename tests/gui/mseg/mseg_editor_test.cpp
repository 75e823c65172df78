/*
 * Drives an MSEGEditor with a simulated mouse and reads the results straight from the patch's
 * envelope, which the window edits in place. The fixture opens a window on four lines; a test that
 * needs another envelope or mode calls open, which replaces window and mouse. Right clicks leave
 * their menu in the inherited OpenedMenu, where choose picks an entry by its text. A change made
 * to the envelope behind the window's back is mostly followed by forceRefresh. The last test edits
 * at random while another thread plays the same envelope.
 */
#include "gui/mseg/mseg_editor.h"

#include "../../engine/player.h"
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/kept_picture.h"
#include "../support/menu_text.h"
#include "../support/mouse.h"
#include "envelopes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
using Keys = juce::ModifierKeys;

// The envelope of a voice's LFO. Its four units are 178 pixels wide each.
struct EnvelopeEditor : Test, OpenedMenu
{
    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    FakeEditor editor;
    DefaultLook look;
    LFOStorage& lfo = storage.get_patch().scene[0].lfo[0];
    MSEGStorage& envelope = storage.get_patch().msegs[0][0];
    // Declared behind the storage, the editor and the look it refers to, so that it is destroyed
    // before them.
    std::unique_ptr<MSEGEditor> window;
    std::unique_ptr<Mouse> mouse;

    EnvelopeEditor() { open(four_lines()); }
    void open(const MSEGStorage& ms, MovementMode mode = move_single)
    {
        envelope = ms;
        window = std::make_unique<MSEGEditor>(editor, storage, 0, 0, mode, look.skin, look.bitmaps);
        // A mouse belongs to one window, so a new window needs a new mouse.
        mouse = std::make_unique<Mouse>(*window);
    }

    // Right only while the view shows 0 to 4. After zooming, these functions merely name pixels.
    static float x_of(float time) { return 28.f + 178.f * time; }
    // 1 lies at the top, y 15, and -1 at the bottom, y 312.
    static float y_of(float value) { return 15.f + 297.f * (0.5f - 0.5f * value); }

    // From one place to another, in steps as large as those of a mouse.
    void drag(float time, float value, float to_time, float to_value, int keys = 0)
    {
        mouse->press(x_of(time), y_of(value), Keys::leftButtonModifier, keys);
        for (int i = 1; i <= 8; ++i) {
            const float share = float(i) / 8.f;
            mouse->drag(x_of(time + share * (to_time - time)), y_of(value + share * (to_value - value)));
        }
        mouse->release(x_of(to_time), y_of(to_value));
    }
    void open_menu(float x, float y) { mouse->click(x, y, Keys::rightButtonModifier); }
};
}

TEST_F(EnvelopeEditor, DragsHandles)
{
    drag(2.f, 0.5f, 2.5f, 0.f);
    EXPECT_EQ(nodes_of(envelope), "0.00:0.00 1.00:1.00 2.50:0.00 3.00:-0.50 4.00:0.00");
    // Eight movements, but a single notice for the whole drag.
    EXPECT_EQ(editor.takeCalls(), "changed; ");
    mouse->press_soon_again(x_of(2.5f), y_of(0.f)); // to go on, and not to delete it
    mouse->release(x_of(2.5f), y_of(0.f));
    EXPECT_EQ(envelope.n_activeSegments, 4);
    drag(2.5f, 0.f, 2.f, 0.5f, Keys::shiftModifier); // a fifth of the way
    EXPECT_EQ(nodes_of(envelope), "0.00:0.00 1.00:1.00 2.40:0.10 3.00:-0.50 4.00:0.00");

    // The grid holds for this drag only.
    drag(2.4f, 0.1f, 2.03f, 0.45f, Keys::ctrlModifier | Keys::altModifier);
    // Ctrl and Alt together snap both ways: 2.03 goes to 2 and 0.45 to 0.5.
    EXPECT_EQ(nodes_of(envelope), "0.00:0.00 1.00:1.00 2.00:0.50 3.00:-0.50 4.00:0.00");
    EXPECT_EQ(envelope.hSnap + envelope.vSnap, 0.f);

    // The segment before it shrinks to nothing and loses its control point; the node stays held.
    window->forceRefresh();
    mouse->press(x_of(1.f), y_of(1.f));
    // Two pixels are about 0.011 units, so the segment gets narrow little by little. When its
    // control point drops out, the places in the list of handles shift; the drag must go on with
    // node 1 all the same.
    for (float x = x_of(1.f); x > x_of(0.f); x -= 2.f) mouse->drag(x, y_of(1.f));
    for (float x = x_of(0.f); x < x_of(1.5f); x += 2.f) mouse->drag(x, y_of(0.f));
    mouse->release(x_of(1.5f), y_of(0.f));
    // Steps of two pixels needn't end exactly on 1.5, so either side of it will do.
    EXPECT_THAT(nodes_of(envelope),
                AnyOf(MatchesRegex("0.00:0.00 1.4.:0.00 2.00:0.50 3.00:-0.50 4.00:0.00"),
                      MatchesRegex("0.00:0.00 1.5.:0.00 2.00:0.50 3.00:-0.50 4.00:0.00")));

    // Behind the edge the view follows.
    const float end = envelope.total_duration;
    drag(4.f, 0.f, 5.f, 0.f);
    // The view moves on under the mouse while it is held behind the edge, so the end may get
    // further than the one unit dragged.
    EXPECT_GE(envelope.total_duration, end + 1.f);
    EXPECT_NEAR(envelope.axisStart + envelope.axisWidth, envelope.total_duration, 1e-3f);
}

// Old patches don't say which time is on show; without one, grids never end.
TEST_F(EnvelopeEditor, IsUsedWhenAPatchHasJustCome)
{
    // Replaces the envelope under an open window without a refresh; the first press has to cope
    // with a view that was never set.
    envelope = four_lines();
    drag(2.f, 0.5f, 2.5f, 0.f);
    EXPECT_EQ(envelope.axisWidth, 4.f); // all of it
}

TEST_F(EnvelopeEditor, DrawsValues)
{
    open(four_lines(), move_draw);
    mouse->press(x_of(0.02f), y_of(-0.98f));
    mouse->drag(x_of(3.98f), y_of(0.98f)); // in one stroke
    mouse->release(x_of(3.98f), y_of(0.98f));
    // The single movement is filled in between its ends, rising by 0.495 per unit. Each node keeps
    // the last value drawn within its reach of about 0.2: node 1 gets -0.98 + 1.17 * 0.495 =
    // -0.40, not the -0.5 right above it.
    EXPECT_EQ(nodes_of(envelope), "0.00:-0.89 1.00:-0.40 2.00:0.10 3.00:0.59 4.00:0.98");
    open(four_lines(), move_draw);
    drag(0.5f, 0.5f, 0.5f, 0.6f); // control points are still dragged
    // Twice the 0.1 moved, divided by the line's height of 1.
    EXPECT_NEAR(envelope.segments[0].cpv, 0.2f, 1e-4f);
    drag(1.f, 1.f, 1.5f, 0.f, Keys::shiftModifier);
    // Shift takes a fifth of the movement, 1 - 0.2 = 0.8, and drawing leaves the node's time
    // alone.
    EXPECT_EQ(nodes_of(envelope), "0.00:0.00 1.00:0.80 2.00:0.50 3.00:-0.50 4.00:0.00");
}

TEST_F(EnvelopeEditor, AnswersDoubleClicksAndTheWheel)
{
    mouse->double_click(x_of(1.25f), y_of(-1.f) - 1.f);
    EXPECT_EQ(envelope.n_activeSegments, 5);
    // The first double click added a node here, so the second one hits that node and takes it away
    // again.
    mouse->double_click(x_of(1.25f), y_of(-1.f) - 1.f);
    EXPECT_EQ(nodes_of(envelope), nodes_of(four_lines()));

    mouse->turn_wheel(x_of(2.f), 100.f, one_notch);
    // A notch takes a tenth off the width. Time 2 stays in the middle: 2 - 3.6 / 2 = 0.2.
    EXPECT_FLOAT_EQ(envelope.axisWidth, 3.6f);
    EXPECT_FLOAT_EQ(envelope.axisStart, 0.2f);
    drag(1.5f, -0.9f, 1.4f, -0.9f); // an empty place
    // The mouse went 17.8 pixels to the left. At 3.6 units for 712 pixels that is 0.09, added to
    // 0.2.
    EXPECT_NEAR(envelope.axisStart, 0.29f, 0.01f);
    // Sideways an empty place is scrolled, upwards it is zoomed.
    drag(1.5f, -0.9f, 1.5f, -0.7f);
    EXPECT_LT(envelope.axisWidth, 3.f);
    // Below the curve's area, which ends at y 312, a double click shows everything again.
    mouse->double_click(300.f, 320.f);
    EXPECT_EQ(envelope.axisWidth, 4.f);
}

TEST_F(EnvelopeEditor, OffersWhatASegmentCanDo)
{
    envelope.loopMode = MSEGModel::loop_on;
    envelope.loopStart = 1;
    envelope.loopEnd = 2;
    window->forceRefresh();
    open_menu(x_of(2.5f), 100.f);
    // Segment 2 already ends the loop, and the menu offers only a new start. Choices from here on
    // use this same opened menu, though the envelope changes with each.
    EXPECT_EQ(text_of(menu, 1), "[?] MSEG Segment\n-\nSet loop start\n-\nActions\nCreate\nSettings\n-\n"
                                "Hold\n* Linear\nS-curve\nBezier\n-\nSine\nTriangle\nSawtooth\nSquare\n-\n"
                                "Bump\nStairs\nSmooth stairs\nBrownian bridge\n");
    choose("Set loop start");
    EXPECT_EQ(envelope.loopStart, 2);
    choose("Bezier");
    EXPECT_EQ(envelope.segments[2].type, MSEGModel::seg_bezier);
    choose("Settings > Invert deform value");
    EXPECT_TRUE(envelope.segments[2].invertDeform);
    choose("Settings > Link start and end nodes");
    EXPECT_EQ(envelope.endpointMode, MSEGModel::endpoint_linked);
    choose("Actions > Flip vertically");
    EXPECT_EQ(nodes_of(envelope), "0.00:0.00 1.00:-1.00 2.00:-0.50 3.00:0.50 4.00:0.00");
    choose("Actions > Quantize nodes to snap divisions");
    // The total falls from 4 to 0.5, so the nodes are set one division apart rather than moved to
    // the nearest line.
    EXPECT_EQ(envelope.total_duration, 0.5f);
    choose("Actions > Double duration");
    EXPECT_EQ(envelope.total_duration, 1.f);
    // The view has shrunk with the envelope to one unit. This pixel now stands for 3.03 / 4 =
    // 0.7575, just behind node 3 at 0.75, and the segment that ends there is number 2.
    open_menu(x_of(3.03f), 100.f);
    choose("Set loop end"); // a little behind the node: up to there
    EXPECT_EQ(envelope.loopEnd, 2);

    // The strip follows, and so does the menu.
    choose("Create > 8 lines sine");
    EXPECT_EQ(envelope.n_activeSegments, 8);
    choose("Create > Default scene MSEG");
    open_menu(x_of(2.5f), 100.f);
    EXPECT_THAT(text_of(menu), Not(HasSubstr("Set loop")));
    EXPECT_THAT(text_of(entry_at(menu, "Actions")),
                HasSubstr("(Quantize nodes to snap divisions)\n(Quantize nodes to whole units)\nDist"));
    choose("Create > Minimal MSEG");
    open_menu(x_of(2.5f), 100.f);
    // Parentheses mark an entry that is disabled. Delete is one here, as an envelope must keep at
    // least one segment.
    EXPECT_THAT(text_of(entry_at(menu, "Actions")), StartsWith("Split\n(Delete)\n-\n"));

    // The menu outlives its window here, so its actions have to notice that the editor is gone
    // before they touch it.
    window.reset();
    menu.entries.front().action();
    choose("Sine"); // nobody is there any more
}

// Beside the last node, and further on.
TEST_F(EnvelopeEditor, EndsTheLoopWithTheLastNodeWhenClickedBehindIt)
{
    for (const float width : {4.f, 8.f}) {
        envelope.loopMode = MSEGModel::loop_on;
        envelope.loopStart = envelope.loopEnd = 1;
        envelope.axisWidth = width;
        window->forceRefresh();
        // The first click lands four pixels right of the last node. In the second, 8 units share
        // the 712 pixels, so the place named 3 is really time 6, two units behind the end.
        width == 4.f ? open_menu(x_of(4.f) + 4.f, y_of(0.f)) : open_menu(x_of(3.f), y_of(0.5f));
        EXPECT_FALSE(entry_at(menu, "Actions > Split").enabled) << width; // there is nothing
        choose("Set loop end");
        // Segment 3 is the last of the four; behind it there is no other to choose.
        EXPECT_EQ(envelope.loopEnd, 3) << width;
    }
}

TEST_F(EnvelopeEditor, HasItsSettingsBelow)
{
    // Within the strip of controls, below the 330 pixels of the canvas.
    constexpr float y = 351.f;
    MovementMode chosen = move_single;
    window->onMovementMode = [&](MovementMode mode) { chosen = mode; };
    mouse->click(90.f, y);
    EXPECT_EQ(chosen, move_draw);
    mouse->click(370.f, y);
    EXPECT_EQ(envelope.loopMode, MSEGModel::loop_gated);
    mouse->click(250.f, y);
    EXPECT_EQ(envelope.editMode, MSEGModel::edit_lfo);
    // The cycle is one unit long and fills the view; switching back shows four units again.
    EXPECT_EQ(envelope.axisWidth, 1.f);
    mouse->click(200.f, y);
    EXPECT_EQ(envelope.axisWidth, 4.f);

    open_menu(470.f, y);
    choose("5"); // while it is off
    // The menu counts divisions of a unit, so 5 means a step of 1/5. While the grid is off only
    // the default changes, and the click on the switch then copies it to hSnap.
    EXPECT_EQ(envelope.hSnapDefault, 0.2f);
    EXPECT_EQ(envelope.hSnap, 0.f);
    mouse->click(420.f, y);
    EXPECT_EQ(envelope.hSnap, 0.2f);
    mouse->double_click(470.f, y);
    EXPECT_EQ(text_of(menu), "[?] Horizontal Snap Value\n-\n2\n3\n4\n* 5\n6\n7\n8\n9\n10\n12\n16\n24\n32\n");
    choose("8");
    // With the grid on, a new division takes effect at once: 1/8.
    EXPECT_EQ(envelope.hSnap, 0.125f);
    open_menu(420.f, y);
    choose("Edit value: Off");
    EXPECT_EQ(envelope.hSnap, 0.f);
    open_menu(510.f, y);
    choose("Edit value: On");
    EXPECT_EQ(envelope.vSnap, 0.25f);
}

TEST_F(EnvelopeEditor, LooksLikeTheDesign)
{
    MSEGStorage ms = envelope_of({{0.5f, -1.f, MSEGModel::seg_bezier, 0.25f, 0.5f},
                                  {0.5f, 1.f},
                                  {0.5f, 0.25f, MSEGModel::seg_s_curve, 0.5f, -0.45f},
                                  {0.25f, 0.6f, MSEGModel::seg_hold},
                                  {0.25f, -0.4f, MSEGModel::seg_hold},
                                  {1.f, -0.4f, MSEGModel::seg_bezier, 0.7f, -0.55f},
                                  {1.f, 0.8f}},
                                 -1.f);
    ms.loopMode = MSEGModel::loop_gated;
    ms.loopStart = 2;
    ms.loopEnd = 4;
    ms.hSnap = ms.hSnapDefault = 0.25f;
    open(ms);
    // On the control point of the sixth segment: it starts at 2 and is one unit long, so 0.7 of it
    // is time 2.7 at x 508, and -0.55 lies at y 245. The picture thus includes a handle under the
    // mouse.
    mouse->move(508.f, 245.f);
    keep_picture(*window, "envelope");

    // All types, bent by the LFO.
    ms = {};
    MSEGModel::create_step_sequence(ms, 13);
    for (int i = 0; i < 13; ++i) {
        ms.segments[std::size_t(i)].type = i + 1;
        // Neighbouring values differ, because a flat line would have nothing to bend.
        ms.segments[std::size_t(i)].v0 = i % 2 ? 0.8f : -0.4f;
        ms.segments[std::size_t(i)].cpv = 0.4f;
    }
    lfo.deform.value.f = 0.4f;
    open(ms);
    // Held while the picture is taken, so that it shows a press in progress.
    mouse->press(x_of(2.f), 200.f);
    keep_picture(*window, "all types");
    mouse->release(x_of(2.f), 200.f);
    lfo.unipolar.value.b = true;
    MSEGModel::create_default_lfo(ms);
    open(ms);
    keep_picture(*window, "unipolar LFO");
}

TEST(EnvelopeEditorThreads, EditsWhatIsPlayed)
{
    Player player;
    LFOStorage& lfo = player.patch.scene[0].lfo[0];
    MSEGStorage& envelope = player.patch.msegs[0][0];
    player.set(lfo.shape, ls_mseg);
    // Routes the LFO to a pitch, so that the envelope has an effect on the sound being rendered.
    player.synth.modulation.set_modulation_depth01(player.patch.scene[0].osc[0].pitch.id, ms_lfo1, 0.1f);
    FakeEditor editor;
    const DefaultLook look;
    MSEGEditor window(editor, player.synth.storage, 0, 0, move_single, look.skin, look.bitmaps);
    Mouse mouse(window);
    OpenedMenu opened;

    player.synth.play_note(0, 60, 100, 0);
    // The note is started before this thread is. Being declared after the player and the window,
    // it is also destroyed before either of them.
    const Player::Background audio(player.synth);
    // A fixed seed gives the same dice on every run, though the clock decides how many rounds are
    // played.
    MinimalStandard dice(7);
    const auto below = [&](int count) { return int(dice.next() % std::uint32_t(count)); };
    // Takes any entry, or one from its submenu if it has one, and skips what is disabled or has no
    // action.
    const auto do_something = [&](Menu& of) {
        auto entry = std::next(of.entries.begin(), below(int(of.entries.size())));
        if (!entry->entries.empty())
            entry = std::next(entry->entries.begin(), below(int(entry->entries.size())));
        if (entry->action && entry->enabled) entry->action();
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    while (std::chrono::steady_clock::now() < end) {
        const int buttons = below(8) ? Keys::leftButtonModifier : Keys::rightButtonModifier;
        // Shift, Ctrl and Alt are the three lowest bits, so a factor of 0 to 7 gives every
        // combination of them. Three presses in four go without.
        const int keys = below(4) ? 0 : below(8) * Keys::shiftModifier;
        juce::Point at(float(below(750)), float(below(365)));
        if (below(2)) {
            // Half of the gestures aim at a handle, as random places would seldom hit one. The
            // handles are placed on a canvas like the window's and with its current view.
            const auto handles = place_handles({{0, 0, 750, 330}, envelope}, envelope);
            at = handles[std::size_t(below(int(handles.size())))].place.getCentre();
        }
        if (below(10) == 0)
            mouse.double_click(at.x, at.y);
        else {
            mouse.press(at.x, at.y, buttons, keys);
            // Up to five movements, many of them outside the window, as a held mouse may leave it.
            for (int i = below(6); i > 0; --i) mouse.drag(float(below(1500) - 300), float(below(700) - 150));
            mouse.release(at.x, at.y);
        }
        if (!opened.menu.entries.empty()) do_something(opened.menu);
        // Emptied so that the next round doesn't choose from a menu opened in this one.
        opened.menu = {};

        // Must hold after every gesture, since the player goes on reading the envelope: a segment
        // to play, a view to draw, times and values within their limits. Dragging ends at 128, and
        // 129 leaves a little room. A NaN would fail these comparisons, too.
        ASSERT_GT(envelope.n_activeSegments, 0);
        ASSERT_TRUE(has_view(envelope));
        ASSERT_LE(envelope.total_duration, 129.f);
        for (const auto& segment : std::span(envelope.segments).first(std::size_t(envelope.n_activeSegments)))
            ASSERT_TRUE(segment.duration >= 0.f && std::fabs(segment.v0) <= 1.f &&
                        std::fabs(segment.nv1) <= 1.f);
    }
}
