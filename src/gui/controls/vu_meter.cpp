/*
 * Draws level meters by painting the full picture of the bars and then covering the part that
 * isn't lit. setLevels keeps the amplitudes and repaints just when one of them has changed.
 */
#include "gui/controls/vu_meter.h"

#include "common/layout/image_ids.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float unity = 0.7937f; // where an amplitude of 1 lies

float share_of(float amplitude)
{
    // The cube root spreads out low levels: 0.25 gives 0.5, 1 gives about 0.794 and 2 fills the
    // bar.
    return std::cbrt(std::clamp(0.5f * amplitude, 0.f, 1.f));
}
}

COvrinVuMeter::COvrinVuMeter(int type) : type(type)
{
    setInterceptsMouseClicks(false, false);
}

void COvrinVuMeter::setLevels(float new_left, float new_right)
{
    if (new_left == left && new_right == right) return;
    left = new_left;
    right = new_right;
    repaint();
}

// The lit bars lie below, what is not lit is covered.
void COvrinVuMeter::paint(juce::Graphics& g)
{
    if (!skin || !bitmaps) return;
    const auto area = getLocalBounds().toFloat(), inside = area.reduced(1.f);
    g.setColour(skin->getColor("vumeter.border"));
    g.fillRect(area);
    g.setColour(skin->getColor("vumeter.background"));
    g.fillRoundedRectangle(inside, 1.f);
    // The picture holds a strip of 13 pixels for each type: mono at 0, stereo at 13 and gain
    // reduction at 26.
    if (auto* bars = bitmaps->getBitmap(Ovrin::Skin::VUMETER_BARS))
        bars->draw(g, area, {0.f, 13.f * float(type == gain_reduction ? 2 : type == stereo ? 1 : 0)});

    const auto cover = [&](float from, float to, float top, float bottom) {
        if (to > from) g.fillRect(juce::Rectangle<float>::leftTopRightBottom(from, top, to, bottom));
    };
    const float width = area.getWidth(), bottom = inside.getBottom();
    g.setColour(skin->getColor("vumeter.background"));
    // The lit part is on the right and an amplitude near 1 covers almost everything. At a width of
    // 123, 0.25 covers up to 122 + 61 - 97 = 86.
    if (type == gain_reduction) // from the right
        cover(1.f, width - 1.f + share_of(left) * (width - 1.f) - std::floor(width * unity), 1.f, bottom);
    else {
        cover(1.f + share_of(left) * width, width - 1.f, 1.f, type == stereo ? 7.f : bottom);
        if (type == stereo) cover(1.f + share_of(right) * width, width - 1.f, 6.f, bottom);
    }
    g.drawRoundedRectangle(inside, 1.f, 1.f);
}
