/*
 * Draws and drives the controls of an effect panel: a knob, a display for a parameter's texts and
 * a switch with two images. The knob leaves most of its work to JUCE's Slider and steps in for
 * double clicks, bad mouse positions and wheel steps between choices. The display keeps a copy of
 * what it shows and is painted again only when that changes. Display and switch look up their
 * colours by the ids of OvrinLookAndFeel.
 */
#include "effectsbank/components.h"

#include "common/parameters/integer_range.h"
#include "effectsbank/look_and_feel.h"
#include "gui/window/fonts.h"

#include <utility>

static constexpr float corner = 5.f;

OvrinKnob::OvrinKnob()
{
    using Keys = juce::ModifierKeys;
    constexpr double sensitivity = 0.5, slowest = 0.03; // a tenth of the usual movement
    // The last two arguments let Shift, Ctrl, Alt or Command swap between the plain and the
    // speed-dependent drag, which the first three shape.
    setVelocityModeParameters(sensitivity, 1, slowest, true,
                              Keys::Flags(Keys::shiftModifier | Keys::ctrlAltCommandModifiers));
}

void OvrinKnob::mouseDown(const juce::MouseEvent& event)
{
    // Keeps what the previous press was, since mouseUp overwrites wasDragged. A drag quickly
    // followed by a click would otherwise count as a double click and reset the value.
    followsDrag = std::exchange(wasDragged, false);
    Slider::mouseDown(event);
}

// Now and then JUCE doesn't know where the mouse is. A value that is no number would keep it busy for ever.
void OvrinKnob::mouseDrag(const juce::MouseEvent& event)
{
    if (event.position.isFinite()) Slider::mouseDrag(event);
}

void OvrinKnob::mouseUp(const juce::MouseEvent& event)
{
    wasDragged = event.mouseWasDraggedSinceMouseDown();
    Slider::mouseUp(event);
}

void OvrinKnob::mouseDoubleClick(const juce::MouseEvent& event)
{
    if (!followsDrag) Slider::mouseDoubleClick(event);
}

void OvrinKnob::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& details)
{
    if (lastChoice == 0 || !isEnabled()) return Slider::mouseWheelMove(event, details);
    const int notches = isMouseButtonDown() ? 0 : wheel.collect(details);
    // Leaves before the gesture begins, so listeners get no empty one while a notch is still
    // incomplete.
    if (notches == 0) return;
    const IntegerRange choices{0, lastChoice};
    const ScopedDragNotification gesture(*this);
    // The slider holds a normalized value, so the step is made among whole choices: from choice 3
    // of 0 to 4, two notches up end at 4.
    setValue(choices.normalized(std::clamp(choices.at(getValue()) + notches, 0, lastChoice)),
             juce::sendNotificationSync);
}

void OvrinFXParamDisplay::show(const Texts& new_texts, bool is_switched_off)
{
    if (texts == new_texts && isOff == is_switched_off) return;
    texts = new_texts;
    isOff = is_switched_off;
    repaint();
}

void OvrinFXParamDisplay::paint(juce::Graphics& graphics)
{
    using Look = OvrinLookAndFeel;
    const auto shape = getLocalBounds().toFloat().reduced(2.f);
    // Being off only dims the box and keeps the texts; a disabled display shows the box alone.
    const bool is_lit = isEnabled() && !isOff;
    graphics.setColour(findColour(is_lit ? Look::displayFillColourId : Look::displayDisabledFillColourId));
    graphics.fillRoundedRectangle(shape, corner);
    graphics.setColour(findColour(is_lit ? Look::displayEdgeColourId : Look::displayDisabledEdgeColourId));
    graphics.drawRoundedRectangle(shape, corner, 1.f);
    if (!isEnabled()) return;

    graphics.setColour(findColour(Look::displayTextColourId));
    const auto write = [&](const juce::String& text, const juce::Font& font, float baseline) {
        graphics.setFont(font);
        graphics.drawSingleLineText(text, int(shape.getX() + 5.f), int(baseline));
    };
    write(texts.group, getLatoAtSize(10), shape.getY() + 12.f);
    write(texts.name, getLatoAtSize(12, juce::Font::bold), shape.getY() + 26.f);
    write(texts.value, getLatoAtSize(20), shape.getBottom() - 5.f);
}

void OvrinTempoSyncSwitch::setImages(const juce::String& stem)
{
    onImage = linked_drawable((stem + "_Act.svg").toRawUTF8());
    offImage = linked_drawable((stem + "_Deact.svg").toRawUTF8());
}

void OvrinTempoSyncSwitch::paintButton(juce::Graphics& graphics, bool, bool)
{
    const auto& image = getToggleState() ? onImage : offImage;
    // A missing image ends in the same empty outline as a disabled switch.
    if (isEnabled() && image) return image->drawAt(graphics, 0.f, 0.f, 1.f);
    graphics.setColour(findColour(OvrinLookAndFeel::displayDisabledEdgeColourId));
    graphics.drawRoundedRectangle(getLocalBounds().toFloat().reduced(1.f), corner, 1.f);
}
