/*
 * Draws the window's background, buttons and knobs from one table of colours. The constructor
 * fills that table, and the drawing methods look colours up by id. Buttons are asked for theirs,
 * so that a single button can differ, while knobs and background take the table's own. JUCE calls
 * the button and slider methods with the state to show, and nothing is kept between calls but the
 * logo.
 */
#include "effectsbank/look_and_feel.h"

#include "common/base/version.h"
#include "gui/skin/linked_images.h"
#include "gui/window/fonts.h"

// Gives null when JUCE can't read the data as an image, so callers have to test the result.
std::unique_ptr<juce::Drawable> linked_drawable(const char* name)
{
    const auto image = linked_image(effects_bank_images, name);
    return juce::Drawable::createFromImageData(image.data(), image.size());
}

OvrinLookAndFeel::OvrinLookAndFeel() : logo(linked_drawable("logo.svg"))
{
    const juce::Colour paper(205, 206, 212), amber(255, 144, 0), navy(18, 52, 99), brown(101, 50, 3),
        orange(227, 112, 8), grey(150, 150, 150), white = juce::Colours::white, black = juce::Colours::black;
    // Disabled parts lie two thirds of the way from their normal colour to the paper, which makes
    // them sink into the background.
    constexpr float faded = 0.666f;

    // buttonFillColourId is left out on purpose of this table's default: fill_of falls back to
    // buttonDefaultFillColourId for buttons without a fill of their own.
    const std::pair<int, juce::Colour> colours[] = {
        {backgroundTopColourId, paper.interpolatedWith(orange, 0.1f)},
        {backgroundBottomColourId, paper},
        {footerColourId, amber},
        {buttonDefaultFillColourId, brown},
        {titleTextColourId, navy},
        {buttonEdgeColourId, black},
        {buttonHoverEdgeColourId, white},
        {knobEdgeColourId, navy},
        {knobFillColourId, amber},
        {knobTickColourId, white},
        {knobDisabledEdgeColourId, navy},
        {knobDisabledFillColourId, amber.interpolatedWith(paper, faded)},
        {knobDisabledTickColourId, navy.interpolatedWith(paper, faded)},
        {displayFillColourId, black},
        {displayEdgeColourId, amber},
        {displayDisabledFillColourId, black.interpolatedWith(paper, faded)},
        {displayDisabledEdgeColourId, grey},
        {displayTextColourId, white},
        {buttonTextColourId, white},
        {buttonTextOnColourId, black},
    };
    for (const auto& [id, colour] : colours) setColour(id, colour);
}

// The footer takes the lowest 40 pixels and the gradient ends where it begins. At a height of 300
// it starts at 260, and the logo covers 264 to 296, with 4 pixels free above and below.
void OvrinLookAndFeel::paintEditorBackground(juce::Graphics& graphics, int width, int height)
{
    constexpr int footer_height = 40;
    const int footer = height - footer_height;
    const auto top = findColour(backgroundTopColourId), bottom = findColour(backgroundBottomColourId);
    graphics.setGradientFill({top, 0.f, 0.f, bottom, 0.f, float(footer), false});
    graphics.fillRect(0, 0, width, footer);

    graphics.setColour(findColour(footerColourId));
    graphics.fillRect(0, footer, width, footer_height);
    if (logo)
        logo->drawWithin(graphics, juce::Rectangle<float>(3.f, float(height - 36), 32.f, 32.f),
                         juce::RectanglePlacement::centred, 1.f);
    graphics.setColour(findColour(titleTextColourId));
    graphics.drawLine(0.f, float(footer), float(width), float(footer));

    graphics.setFont(getLatoAtSize(12));
    // Keeps what stands before the first space, or the whole text if there is none.
    const juce::String date = juce::String(program_build_date).upToFirstOccurrenceOf(" ", false, false);
    // With right justification, x is where the text ends and y is its baseline.
    graphics.drawSingleLineText(program_version, width - 3, height - 26, juce::Justification::right);
    graphics.drawSingleLineText(date, width - 3, height - 6, juce::Justification::right);
}

static juce::Colour fill_of(const juce::Button& button)
{
    // Black at any alpha counts as no colour of its own, since JUCE also answers black for an id
    // that nobody has set. A button therefore can't ask for a black fill this way.
    const auto own = button.findColour(OvrinLookAndFeel::buttonFillColourId);
    return own.withAlpha(0.f) == juce::Colour()
               ? button.findColour(OvrinLookAndFeel::buttonDefaultFillColourId)
               : own;
}

void OvrinLookAndFeel::drawButtonBackground(juce::Graphics& graphics, juce::Button& button,
                                            const juce::Colour&, bool is_over, bool is_down)
{
    // Half of the edge's thickness falls outside the shape, up to 1 pixel when hovered; the margin
    // keeps it from being cut off.
    const auto shape = button.getLocalBounds().toFloat().reduced(2.f);
    constexpr float corner = 3.f;

    const auto fill = fill_of(button);
    graphics.setColour(button.getToggleState() ? fill.brighter(0.5f) : fill);
    graphics.fillRoundedRectangle(shape, corner);

    const auto edge = button.findColour(is_over ? buttonHoverEdgeColourId : buttonEdgeColourId);
    graphics.setColour(is_down ? edge.darker(0.4f) : edge);
    graphics.drawRoundedRectangle(shape, corner, is_over ? 2.f : 1.5f);
}

void OvrinLookAndFeel::drawButtonText(juce::Graphics& graphics, juce::TextButton& button, bool, bool)
{
    graphics.setFont(getLatoAtSize(11, juce::Font::bold));
    // A button that is on counts as light whatever its fill, as its background is drawn brighter.
    // The default brown has a brightness of about 0.25 and gets the light text when off.
    const bool is_light = button.getToggleState() || fill_of(button).getPerceivedBrightness() > 0.5f;
    graphics.setColour(button.findColour(is_light ? buttonTextOnColourId : buttonTextColourId));
    graphics.drawFittedText(button.getButtonText(), button.getLocalBounds().reduced(4),
                            juce::Justification::centred, 2, 1.f);
}

void OvrinLookAndFeel::drawRotarySlider(juce::Graphics& graphics, int x, int y, int width, int height,
                                        float position, float start_angle, float end_angle,
                                        juce::Slider& slider)
{
    const bool on = slider.isEnabled();
    const auto edge = findColour(on ? knobEdgeColourId : knobDisabledEdgeColourId);
    const auto tick = findColour(on ? knobTickColourId : knobDisabledTickColourId);

    // The margin leaves room for the dot on the rim, which reaches 2.5 pixels beyond the body.
    const auto body = juce::Rectangle(x, y, width, height).toFloat().reduced(10.f);
    graphics.setColour(findColour(on ? knobFillColourId : knobDisabledFillColourId));
    graphics.fillEllipse(body);
    graphics.setColour(edge);
    graphics.drawEllipse(body, 1.f);

    // JUCE measures angles clockwise from the top. From 1.2 pi to 2.8 pi, position 0.5 gives 2 pi,
    // which points straight up.
    const float angle = start_angle + position * (end_angle - start_angle);
    const auto centre = body.getCentre();
    const auto tip = centre.getPointOnCircumference(std::min(body.getWidth(), body.getHeight()) / 2.f, angle);
    constexpr float thickness = 5.f;
    const auto dot = juce::Rectangle(thickness, thickness);
    graphics.setColour(tick);
    graphics.fillEllipse(dot.withCentre(tip));
    graphics.setColour(edge);
    graphics.drawEllipse(dot.withCentre(tip), 1.f);
    // Drawn after the tip's outline, so that the line covers its inner half and runs into the dot.
    // The dot at the centre rounds the line's other end.
    graphics.setColour(tick);
    graphics.fillEllipse(dot.withCentre(centre));
    graphics.drawLine({tip, centre}, thickness);
}
