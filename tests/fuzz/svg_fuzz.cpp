/*
 * Writes the input to an SVG file, loads it as a skin's bitmap and draws it twice into an image in
 * memory. Nothing is compared: a crash or a sanitizer's finding is the result. The bitmap is made
 * anew for each input, while JUCE, the look and the folder stay.
 */
#include "fuzz.h"
#include "gui/skin/linked_images.h"
#include "gui/skin/scalable_bitmap.h"
#include "gui/window/look.h"

#include "../support/temporary_folder.h"

// Images of skins, read and drawn.

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // JUCE stands first so that it runs before the look is made.
    static const struct
    {
        juce::ScopedJuceInitialiser_GUI juce_lives;
        Look look;
    } window;
    static const TemporaryFolder folder;
    const auto path = folder.write("image.svg", {reinterpret_cast<const char*>(data), size});
    CScalableBitmap bitmap(path.string());
    // A software image, so drawing doesn't depend on the system's graphics.
    juce::Image image(juce::Image::ARGB, 300, 200, true, juce::SoftwareImageType());
    juce::Graphics g(image);
    // The two areas lie side by side and fill the 300 by 200 pixels; the second also gives an
    // offset and a further factor.
    bitmap.draw(g, {0, 0, 100, 100});
    bitmap.draw(g, {100, 0, 200, 200}, {0, 20}, 0.5f);
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    std::vector<std::string> seeds = {
        R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10" viewBox="0 0 100 100">
           <defs><linearGradient id="g" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#FF0000"/>
           <stop offset="1" stop-color="blue" stop-opacity="0.5"/></linearGradient>
           <clipPath id="c"><circle cx="50" cy="50" r="30"/></clipPath></defs>
           <g transform="rotate(30 50 50) scale(2)" clip-path="url(#c)"><rect width="90" height="50" rx="5"
           fill="url(#g)" stroke="#000" stroke-width="3"/><path d="M10 10 C 20 20, 40 20, 50 10 S 80 0 90 10
           Q 3 4 5 6 T 7 8 A 30 50 0 0 1 162 162 H 10 V 20 Z"/></g><use xlink:href="#g" x="5"/>
           <text x="5" y="20" font-size="12">Text</text><polygon points="1,1 2,9 30,4"/></svg>)svg"};
    for (int id = 101; id < 200; ++id) {
        const auto image = linked_image(editor_images, image_file_name("bmp", id));
        // Numbers without an image come back empty. Large images are left out because they would
        // slow the fuzzer down.
        if (!image.empty() && image.size() < 20000) seeds.emplace_back(image);
    }
    return seeds;
}
