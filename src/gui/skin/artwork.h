#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

// What an image file holds. It is read once, however many windows show it. UI thread only.
class Artwork
{
public:
    static const Artwork& linked_in(int id);
    static const Artwork& from_file(const std::string& path); // SVG or PNG

    bool is_readable() const { return drawing || image.isValid(); }

    // Only what lies in the part, but that as a whole: of a sheet, one frame and nothing of those beside it.
    void draw(juce::Graphics&, const juce::AffineTransform&, juce::Rectangle<float> part) const;

    Artwork() = default;

private:
    static Artwork parse(std::string_view svg);
    static Artwork read(const std::string& path);

    struct Shape
    {
        const juce::Drawable* drawable;
        juce::Rectangle<float> bounds;
    };
    std::unique_ptr<juce::Drawable> drawing; // of an SVG
    std::vector<Shape> shapes;               // it is made of, or groups of them
    juce::Image image;                       // of a PNG
};
