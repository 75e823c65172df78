#pragma once

#include <juce_graphics/juce_graphics.h>

#include <map>
#include <string>
#include <tuple>

// An image of the editor, sharp at every zoom. Most are sheets that hold the frames
// of a control side by side.
class CScalableBitmap
{
public:
    explicit CScalableBitmap(int id);           // linked in
    explicit CScalableBitmap(std::string path); // a skin's SVG or PNG file

    // Draws the part that begins at the offset, as large as its place; all in pixels at 100 %. Each part that
    // is asked for is kept: to show more or less of one, clip it. An image that can't be read
    // shows a quiet mark.
    void draw(juce::Graphics&, juce::Rectangle<float> place, juce::Point<float> offset = {},
              float alpha = 1.f);

    // A PNG file in finer pixels, for this zoom and those up to the next one.
    void addZoomLevelImage(std::string path, int percent);

    int resourceId() const { return id; }                                          // -1: from a file
    const std::string& fileName() const { return path; }                           // empty: linked in
    std::string fileFor(float percent) const { return bestLevel(percent).second; } // that is drawn at a zoom

private:
    // A part as it was drawn: offset, size, and where it begins within a device pixel.
    using Frame = std::tuple<float, float, float, float, int, int>;

    juce::Image render(const Frame&) const;
    void drawPart(juce::Graphics&, juce::Rectangle<float> place, juce::Point<float> offset) const;
    std::pair<int, std::string> bestLevel(float percent) const;

    int id = -1;
    std::string path;
    std::map<int, std::string> zoom_levels; // files, by percent
    float rendered_scale = 0.f;
    std::map<Frame, juce::Image> frames; // at that scale
};
