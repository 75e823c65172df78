/*
 * Draws parts of an image so that they land on whole device pixels. For an upright, evenly scaled
 * window, draw looks for the part among the kept frames, has render make it if it is new, and
 * copies it to the screen. In other cases it draws straight from the artwork. Both ways end in
 * drawPart, which picks the file for the zoom. The kept frames hold for one scale only.
 */
#include "gui/skin/scalable_bitmap.h"

#include "gui/skin/artwork.h"
#include "gui/window/device_pixels.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// Has to be a power of two, since draw takes remainders with steps - 1 as a bit mask.
constexpr int steps = 8;            // that a frame can stand at within a device pixel
constexpr int largest_frame = 8192; // device pixels; what is larger isn't kept
constexpr std::size_t most_frames = 256;

void draw_quiet_mark(juce::Graphics& g, juce::Rectangle<float> place)
{
    g.setColour(juce::Colours::grey.withAlpha(0.5f));
    g.drawRect(place.reduced(1.f), 1.f);
    const auto middle = place.withSizeKeepingCentre(4.f, 4.f);
    g.drawLine({middle.getTopLeft(), middle.getBottomRight()}, 1.f);
    g.drawLine({middle.getBottomLeft(), middle.getTopRight()}, 1.f);
}
}

CScalableBitmap::CScalableBitmap(int id) : id(id) {}
// The path is declared before zoom_levels and so is copied before the text is moved.
CScalableBitmap::CScalableBitmap(std::string file) : path(file), zoom_levels{{100, std::move(file)}} {}

void CScalableBitmap::addZoomLevelImage(std::string file, int percent)
{
    zoom_levels[percent] = std::move(file);
}

// Frames are rendered once for each zoom and copied from then on: pixel for pixel, or they would blur.
void CScalableBitmap::draw(juce::Graphics& g, juce::Rectangle<float> place, juce::Point<float> offset,
                           float alpha)
{
    const juce::Graphics::ScopedSaveState restore_afterwards(g);
    g.setOpacity(alpha); // before anything else: the state is saved when something changes it
    auto* device = device_state(g.getInternalContext());
    const auto transform = device ? device->transform.getTransform() : juce::AffineTransform();
    const float scale = transform.mat00;
    const bool is_upright = transform.mat01 == 0.f && transform.mat10 == 0.f && transform.mat11 == scale;
    const float longer_side = std::max(place.getWidth(), place.getHeight());
    // Frames are kept only for a plain, even, positive scale. A place 1000 wide at scale 10 would
    // need 10000 device pixels, more than 8192, and is drawn directly too.
    if (!device || !is_upright || scale <= 0.f || longer_side * scale > largest_frame) {
        g.reduceClipRegion(place.getSmallestIntegerContainer());
        g.beginTransparencyLayer(alpha);
        drawPart(g, place, offset);
        g.endTransparencyLayer();
        return;
    }
    // The exchange stands first so that it runs even when the frames are full; otherwise render
    // could work with an old scale.
    if (scale != std::exchange(rendered_scale, scale) || frames.size() >= most_frames) frames.clear();

    const auto corner = place.getPosition().transformedBy(transform);
    // Positions count in eighths of a device pixel. At 10.3 x is 82, of which 2 goes into the
    // frame and 10 is the whole pixel. At -0.25 x is -2: the mask gives 6 and the pixel is -1, so
    // negative places work alike.
    const int x = int(std::lround(corner.x * steps)), y = int(std::lround(corner.y * steps));
    const Frame frame(offset.x, offset.y, place.getWidth(), place.getHeight(), x & (steps - 1),
                      y & (steps - 1));
    auto& image = frames[frame];
    if (!image.isValid()) image = render(frame);
    // The image is already in device pixels, so it mustn't be scaled again. The saved state brings
    // the transform back.
    device->transform = {};
    g.drawImageAt(image, (x - std::get<4>(frame)) / steps, (y - std::get<5>(frame)) / steps);
}

juce::Image CScalableBitmap::render(const Frame& frame) const
{
    const auto [offset_x, offset_y, width, height, x, y] = frame;
    const juce::Point<float> corner(float(x) / steps, float(y) / steps);
    const auto pixels = [&](float begin, float length) {
        // The 0.01 keeps a rounding error from adding an empty pixel: 33.000001 stays 33, while
        // 30.25 becomes 31. An empty place still gets one pixel, as an image needs a size.
        return std::max(1, int(std::ceil(begin + length * rendered_scale - 0.01f)));
    };
    juce::Image image(juce::Image::ARGB, pixels(corner.x, width), pixels(corner.y, height), true,
                      juce::SoftwareImageType());
    juce::Graphics g(image);
    g.addTransform(juce::AffineTransform::scale(rendered_scale).translated(corner));
    drawPart(g, {width, height}, {offset_x, offset_y});
    return image;
}

void CScalableBitmap::drawPart(juce::Graphics& g, juce::Rectangle<float> place,
                               juce::Point<float> offset) const
{
    const auto [level, file] = bestLevel(100.f * g.getInternalContext().getPhysicalPixelScaleFactor());
    const Artwork& artwork = id >= 0 ? Artwork::linked_in(id) : Artwork::from_file(file);
    // A file for 200 % is drawn at half size, and its part is looked up at twice the offset and
    // size: 10 wide at offset 20 is 20 wide at 40 in the file.
    const float size = 100.f / float(level);
    if (artwork.is_readable())
        artwork.draw(g, juce::AffineTransform::scale(size).translated(place.getPosition() - offset),
                     place.withPosition(offset) / size);
    else
        draw_quiet_mark(g, place);
}

// The first that is fine enough, or else the finest.
std::pair<int, std::string> CScalableBitmap::bestLevel(float percent) const
{
    if (zoom_levels.empty()) return {100, {}}; // linked in
    // The map ascends by percent, and half a percent is forgiven. With files for 100 and 200, a
    // zoom of 100.4 takes 100, 150 takes 200, and so does 300.
    const auto level =
        std::ranges::find_if(zoom_levels, [=](const auto& entry) { return entry.first >= percent - 0.5f; });
    return level == zoom_levels.end() ? *zoom_levels.rbegin() : *level;
}
