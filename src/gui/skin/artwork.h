#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// What an image file holds. It is read once, however many windows show it. UI thread only.
class Artwork
{
public:
    static const Artwork& linked_in(int id);
    static const Artwork& from_file(const std::string& path); // SVG or PNG, as they were when last looked at

    // Reads what is new or has changed. Slow disks answer for many files at once.
    static void lookAtFiles(const std::vector<std::string>& paths);

    bool is_readable() const { return document || image.isValid(); }

    std::uint64_t memory() const;       // of its pixels, in bytes
    static std::uint64_t memory_kept(); // by all files

    // Only what lies in the part, but that as a whole: of a sheet, one frame and nothing of those beside it.
    void draw(juce::Graphics&, const juce::AffineTransform&, juce::Rectangle<float> part) const;

    Artwork() = default;

private:
    static Artwork parse(std::string svg);
    static Artwork read(const std::string& path, const std::vector<std::byte>& file);

    // What an SVG is made of. A frame that is a document in itself is read when it is first drawn.
    struct Shape
    {
        juce::Rectangle<float> bounds;
        const juce::Drawable* drawable = nullptr;
        const juce::XmlElement* frame = nullptr;
    };
    void read_frames();
    void read_whole();

    std::unique_ptr<juce::XmlElement> document;
    mutable std::vector<Shape> shapes;
    mutable std::vector<std::unique_ptr<juce::Drawable>> drawings; // whose parts the shapes are
    juce::Image image;                                             // of a PNG
};
