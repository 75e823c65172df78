/*
 * Shows the harmonics of an additive wave as bars around a middle line, and lets the mouse, the
 * wheel and a menu change them. Each edit goes through change(), which writes under the engine's
 * lock, then tells the editor and repaints the parent. From mouseDown() on, dragged holds the
 * harmonic under the mouse, until mouseUp() sets it to -1. A drag calls projectChanged() once, at
 * its end; the wheel and the menu call it with each edit.
 */
#include "gui/controls/additive_editor.h"

#include "common/oscillators/alias_waves.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/step_edits.h"
#include "gui/window/device_pixels.h"
#include "gui/window/menu.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace
{
using Harmonics = std::span<float, AliasAdditive::harmonics>;

// Each harmonic of a wave by its number, the fundamental being 1.
template <class Amplitude> void fill(Harmonics values, Amplitude amplitude)
{
    for (int n = 1; n <= AliasAdditive::harmonics; ++n) values[n - 1] = amplitude(n);
}

// apply is a plain function pointer, which a lambda without captures turns into, so the tables can
// be constants and a menu item can keep a copy.
struct WaveEdit
{
    const char* name;
    void (*apply)(Harmonics);
};
// These overwrite all harmonics, whatever was there before.
constexpr WaveEdit waves[] = {
    {"Sine", [](Harmonics h) { fill(h, [](int n) { return n == 1 ? 1.f : 0.f; }); }},
    {"Triangle",
     [](Harmonics h) {
         // Odd harmonics with alternating signs, falling with the square: 1, 0, -1/9, 0, 1/25.
         fill(h, [](int n) { return n % 2 ? (n % 4 == 3 ? -1.f : 1.f) / float(n * n) : 0.f; });
     }},
    {"Sawtooth", [](Harmonics h) { fill(h, [](int n) { return 1.f / float(n); }); }},
    {"Square", [](Harmonics h) { fill(h, [](int n) { return n % 2 ? 1.f / float(n) : 0.f; }); }},
    {"Random", [](Harmonics h) { fill(h, [](int) { return 2.f * GlobalRandom::next_float() - 1.f; }); }},
};
// These rework the present values, so Invert or Reverse done twice gives the wave back.
constexpr WaveEdit operations[] = {
    {"Absolute",
     [](Harmonics h) { std::ranges::transform(h, h.begin(), [](float value) { return std::fabs(value); }); }},
    {"Invert", [](Harmonics h) { std::ranges::transform(h, h.begin(), std::negate()); }},
    {"Reverse", [](Harmonics h) { std::ranges::reverse(h); }},
};
}

bool plays_additive_wave(const OscillatorStorage& osc)
{
    return osc.type.value.i == ot_alias && osc.p[0].value.i == aw_additive;
}

AliasAdditive::AliasAdditive(EditorServices& editor, OvrinStorage& storage, int scene, int index)
    : editor(editor), storage(storage), scene(scene), index(index),
      osc(storage.get_patch().scene[scene].osc[index])
{
}

bool AliasAdditive::isOpen() const
{
    return plays_additive_wave(osc) && storage.get_patch().custom_editor_open[scene][index];
}

bool AliasAdditive::hitTest(int, int)
{
    // While this is closed, the mouse reaches what lies beneath it.
    return isOpen();
}

void AliasAdditive::paint(juce::Graphics& g)
{
    if (!skin || !isOpen()) return;
    const auto all = getLocalBounds().toFloat();
    const float height = all.getHeight(), middle = all.getCentreY();
    const auto left_of = [&](int harmonic) {
        // Edges are put on whole pixels, and a bar ends where the next begins, so rounding leaves
        // no gaps between them.
        return on_whole_pixel(g, {all.getWidth() * float(harmonic) / harmonics, 0.f}).x;
    };
    g.setColour(skin->getColor("osc.waveform"));
    for (int i = 0; i < harmonics; ++i) {
        // With a height of 100, a value of 0.5 ends at 50 - 25 = 25 and its bar covers 25 to 50;
        // -0.5 ends at 75 and hangs from 50 to 75.
        const float end = middle - std::clamp(osc.extra.values[i], -1.f, 1.f) * height / 2.f;
        g.fillRect(left_of(i), std::min(middle, end), left_of(i + 1) - left_of(i), std::fabs(middle - end));
    }
    g.setColour(skin->getColor("osc.line.bounds"));
    for (int i = 1; i < harmonics; ++i) g.fillRect(on_whole_pixels(g, {left_of(i), 0.f, 1.f, height}));
    g.fillRect(on_whole_pixels(g, {0.f, middle - 0.5f, all.getWidth(), 1.f}));
    g.setColour(skin->getColor("osc.line.center"));
    g.drawRect(all, 1.f);
}

int AliasAdditive::harmonicAt(float x) const
{
    // A drag can leave the component. At the right edge x would already give harmonics, one past
    // the last index.
    return std::clamp(int(x / float(getWidth()) * harmonics), 0, harmonics - 1);
}

template <class Edit> void AliasAdditive::change(Edit edit)
{
    {
        // The check and the write share one lock, so the patch can't be exchanged between them by
        // anyone who takes it too. It is released before the editor is told.
        const std::lock_guard lock(storage.engine_mutex);
        // Leaves the whole method, so an edit that wasn't made isn't announced below either.
        if (!editor.showsPresentPatch()) return;
        edit(Harmonics(osc.extra.values, harmonics));
        osc.extra.count = std::max(osc.extra.count, harmonics); // patches keep so many
    }
    editor.projectChanges();
    if (auto* display = getParentComponent()) display->repaint();
}

void AliasAdditive::mouseDown(const juce::MouseEvent& event)
{
    // dragged isn't set on this way, so the drag and the release of this button find nothing to
    // do.
    if (event.mods.isRightButtonDown()) return openMenu(event.getPosition());
    dragged = harmonicAt(event.position.x);
    editor.holdControl(true);
    cursor.press(event, Ovrin::UI::cursorKeptVisible(storage));
    setHarmonic(event);
}

void AliasAdditive::mouseDrag(const juce::MouseEvent& event)
{
    if (dragged < 0) return;
    cursor.movement(event);
    setHarmonic(event);
}

void AliasAdditive::setHarmonic(const juce::MouseEvent& event)
{
    const bool resets = event.mods.isCtrlDown() || cursor.clicks(event) == 2;
    // The top is 1, the middle 0 and the bottom -1: y = 25 of 100 gives 0.5. Positions outside are
    // held at the ends.
    const float value =
        resets ? 0.f : std::clamp(1.f - 2.f * event.position.y / float(getHeight()), -1.f, 1.f);
    // On a press both are the same harmonic, as mouseDown() has just set dragged; in a drag the
    // line starts at the one that was set last.
    const int before = std::exchange(dragged, harmonicAt(event.position.x));
    change([&](Harmonics values) {
        // A quick hand passes some of which the mouse doesn't tell.
        StepEdits::draw_line(values, before, values[std::size_t(before)], dragged, value, 0);
        // Sets the harmonic under the mouse itself, whatever draw_line() leaves at its end.
        values[std::size_t(dragged)] = value;
    });
}

void AliasAdditive::mouseUp(const juce::MouseEvent& event)
{
    // Without a drag there is no held control to let go and no change to report.
    if (std::exchange(dragged, -1) < 0) return;
    cursor.release(event, getLocalBounds().toFloat().getConstrainedPoint(event.position));
    editor.holdControl(false);
    editor.projectChanged();
}

void AliasAdditive::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // A turn of 1 moves the value by 0.1, and with Shift by a third of that.
    const float turn = WheelNotches::turned(wheel) * (event.mods.isShiftDown() ? 0.1f / 3.f : 0.1f);
    change([&](Harmonics values) {
        float& value = values[harmonicAt(event.position.x)];
        value = std::clamp(value + turn, -1.f, 1.f);
    });
    // A wheel has no release to wait for, so each turn is reported at once.
    editor.projectChanged();
}

void AliasAdditive::openMenu(juce::Point<int> at)
{
    // The component may be gone by the time an item is chosen; the pointer is null then, and the
    // item does nothing.
    const juce::Component::SafePointer<AliasAdditive> here(this);
    Menu menu;
    menu.add_title("Alias Osc Additive Options", "");
    for (const auto group : {std::span<const WaveEdit>(waves), std::span<const WaveEdit>(operations)}) {
        menu.add_separator();
        for (const WaveEdit& edit : group)
            menu.add(toSentenceCaseForMenu(edit.name), [here, apply = edit.apply] {
                if (!here) return;
                here->change(apply);
                here->editor.projectChanged();
            });
    }
    show_menu(std::move(menu), *this, {at, at});
}
