/*
 * Sends mouse events straight to the components' handlers, so that tests need neither a window nor
 * a display. Moves, presses and wheel turns look up which component lies at the place and remember
 * it as the target. Drags and releases go to that same target, wherever they happen, as with a
 * real mouse. The held buttons, the place of the press and the click count carry over from one
 * call to the next, so a press has to come before its drag and release.
 */
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// What JUCE makes of one notch of a wheel.
#if JUCE_WINDOWS
constexpr float one_notch = 120.f * 0.5f / 256.f;
#else
constexpr float one_notch = 50.f / 256.f;
#endif

// A mouse for components that no window shows. Its places are in the coordinates of the component that it was
// made for; the events go where a window would send them.
class Mouse
{
public:
    // getComponentAt finds nothing in an invisible component, and a new component is invisible
    // until it is told otherwise.
    explicit Mouse(juce::Component& top) : top(top) { top.setVisible(true); }

    void move(float x, float y)
    {
        // Looked up once, before any handler runs. Exit goes to the old target before enter goes
        // to the new one.
        auto* now = top.getComponentAt(juce::Point(x, y));
        if (now != target) {
            if (target) target->mouseExit(event({x, y}, {}));
            target = now;
            if (target) target->mouseEnter(event({x, y}, {}));
        }
        if (target) target->mouseMove(event({x, y}, {}));
    }
    void press(float x, float y, int buttons = juce::ModifierKeys::leftButtonModifier, int keys = 0)
    {
        // Kept for the drag and the release, which report the same buttons and keys.
        down = {buttons | keys};
        pressed_at = {x, y};
        target = top.getComponentAt(pressed_at);
        if (target) target->mouseDown(event(pressed_at, down));
    }
    void drag(float x, float y)
    {
        if (target) target->mouseDrag(event({x, y}, down));
    }
    void release(float x, float y)
    {
        if (target) target->mouseUp(event({x, y}, down));
        clicks = 1;
    }
    void click(float x, float y, int buttons = juce::ModifierKeys::leftButtonModifier, int keys = 0)
    {
        press(x, y, buttons, keys);
        release(x, y);
    }
    void double_click(float x, float y, int keys = 0)
    {
        click(x, y, juce::ModifierKeys::leftButtonModifier, keys);
        press_soon_again(x, y, keys);
        end_double_click(x, y);
    }
    void end_double_click(float x, float y)
    {
        if (target) target->mouseUp(event({x, y}, down));
        if (target) target->mouseDoubleClick(event({x, y}, down));
        clicks = 1;
    }
    void press_soon_again(float x, float y, int keys = 0, int presses = 2)
    {
        // Set before the press, whose event already carries the count; 3 makes it a triple click.
        clicks = presses;
        press(x, y, juce::ModifierKeys::leftButtonModifier, keys);
    }
    void turn_wheel(float x, float y, float distance, int keys = 0)
    {
        target = top.getComponentAt(juce::Point(x, y));
        if (target) target->mouseWheelMove(event({x, y}, {keys}), {0.f, distance, false, false, false});
    }

    // The same at a point.
    void drag(juce::Point<float> at) { drag(at.x, at.y); }
    void release(juce::Point<float> at) { release(at.x, at.y); }
    template <class... Keys> void press(juce::Point<float> at, Keys... keys) { press(at.x, at.y, keys...); }
    template <class... Keys> void click(juce::Point<float> at, Keys... keys) { click(at.x, at.y, keys...); }
    template <class... Keys> void double_click(juce::Point<float> at, Keys... keys)
    {
        double_click(at.x, at.y, keys...);
    }

private:
    // Needs a target, which callers check first. Both times are the same, so a press never seems
    // to last. Any distance from the last press counts as dragged: pressed at (10, 10) and
    // released at (12, 10) is no plain click.
    juce::MouseEvent event(juce::Point<float> at, juce::ModifierKeys keys)
    {
        const auto now = juce::Time::getCurrentTime();
        return {juce::Desktop::getInstance().getMainMouseSource(),
                target->getLocalPoint(&top, at),
                keys,
                juce::MouseInputSource::defaultPressure,
                juce::MouseInputSource::defaultOrientation,
                juce::MouseInputSource::defaultRotation,
                juce::MouseInputSource::defaultTiltX,
                juce::MouseInputSource::defaultTiltY,
                target.getComponent(),
                target.getComponent(),
                now,
                target->getLocalPoint(&top, pressed_at),
                now,
                clicks,
                at != pressed_at};
    }

    juce::Component& top;
    // Becomes null when a handler deletes the component, as a button that closes its dialog may
    // do; hence the checks before each event.
    juce::Component::SafePointer<juce::Component> target;
    juce::Point<float> pressed_at;
    juce::ModifierKeys down;
    int clicks = 1;
};
