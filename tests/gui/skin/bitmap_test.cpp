/*
 * Draws images from SVG and PNG files, whole, damaged or missing, into a small component and
 * checks single pixels of the result. A test writes its files into a temporary folder, opens them
 * as a CScalableBitmap and passes a drawing callback to drawn(), which returns the picture at the
 * zoom asked for. The tests of memory read Artwork::memory_kept(), a total that bitmaps share and
 * that outlasts a test, so they compare it with a bound or with its value before.
 */
#include "../support/picture.h"
#include "gui/skin/artwork.h"
#include "skin_folder.h"

#include <gmock/gmock.h>

#include <functional>

using namespace testing;

namespace
{
// Positions in the result are those of the component times the zoom: what is drawn at 6 is found
// at pixel 9 when the zoom is 1.5.
juce::Image drawn(float zoom, std::function<void(juce::Graphics&)> draw)
{
    struct Canvas : juce::Component
    {
        // A local class can't use the parameters of the function around it, so the callback is
        // handed over through this member.
        std::function<void(juce::Graphics&)> draw;
        void paint(juce::Graphics& g) override { draw(g); }
    } canvas;
    canvas.draw = std::move(draw);
    canvas.setSize(20, 20);
    return picture_of(canvas, zoom);
}

// Two frames of 10 by 5, one above the other. An offset of {0, 5} into the sheet picks the blue
// one.
constexpr const char* red_above_blue = R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10">
    <rect width="10" height="5" fill="#FF0000"/><rect y="5" width="10" height="5" fill="#0000FF"/></svg>)svg";
}

TEST(Bitmap, DrawsOneFrameSharplyAtEveryZoom)
{
    TemporaryFolder folder;
    CScalableBitmap sheet(platform::path_to_utf8(folder.write("sheet.svg", red_above_blue)));
    // The blue frame fills x 1 to 11 and y 1 to 6, which leaves a free row above it and room below
    // it to see whether anything spills over.
    const auto draw = [&](juce::Graphics& g) { sheet.draw(g, {1, 1, 10, 5}, {0, 5}); };
    // Zoom 1 comes again at the end, so that nothing kept from the finer zooms may show up in it.
    for (float zoom : {1.f, 1.5f, 2.f, 1.f}) {
        const auto image = drawn(zoom, draw);
        const int middle = int(6 * zoom);
        EXPECT_EQ(image.getPixelAt(middle, int(3 * zoom)), juce::Colours::blue) << zoom;
        // At zoom 1.5 the frame starts at 1.5, so it covers half of pixel row 1: 2 - 1.5 = 0.5. At
        // 1 and 2 it starts on a pixel border and this is 0, which stands for a fully covered row
        // below.
        const float top = std::ceil(zoom) - zoom; // how much of the pixel row of its edge it covers
        // The first row the frame touches and the first one below it. At zoom 1.5 they are 1 and
        // 9, as the frame ends at 6 * 1.5 = 9.
        const int edge = int(zoom), bottom = int(std::ceil(6 * zoom));
        EXPECT_NEAR(image.getPixelAt(middle, edge).getFloatAlpha(), top > 0 ? top : 1.f, 0.02) << zoom;
        EXPECT_EQ(image.getPixelAt(middle, edge).getRed(), 0) << zoom; // nothing of the frame above
        EXPECT_EQ(image.getPixelAt(middle, edge - 1).getAlpha(), 0) << zoom;
        EXPECT_EQ(image.getPixelAt(middle, bottom).getAlpha(), 0) << zoom;
    }
}

// As vector editors save them.
TEST(Bitmap, AreAsLargeAsTheySay)
{
    TemporaryFolder folder;
    // Each of these comes to about 18.9 by 13.3 pixels: 5mm is 5 / 25.4 * 96 and 10pt is 10 / 72 *
    // 96. Without a usable width the viewBox gives the size. The last one has to stretch a square
    // unevenly; scaled evenly and centred, it would end near x 16.
    for (const std::string size : {"width='5mm' height='10pt' viewBox='0 0 5 3.53'",
                                   "width='100%' viewBox='0 0 18.9 13.3'", "viewBox='0 0 18.9 13.3'",
                                   "width='18.9' height='13.3' viewBox='0 0 1 1' preserveAspectRatio='none'"})
    {
        SCOPED_TRACE(size);
        // The length of the text makes the file name, so the sizes must differ in length, or one
        // file would replace another.
        const auto file = folder.write("sized " + std::to_string(size.size()) + ".svg",
                                       "<svg xmlns='http://www.w3.org/2000/svg' " + size +
                                           "><rect width='100%' height='100%' fill='red'/></svg>");
        CScalableBitmap bitmap(platform::path_to_utf8(file));
        const auto image = drawn(1.f, [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 20, 20}); });
        // This is the last pixel that lies wholly within 18.9 by 13.3.
        EXPECT_EQ(image.getPixelAt(17, 12), juce::Colours::red);
    }
}

TEST(Bitmap, LeavesOutWhatTheirMakerHasHidden)
{
    TemporaryFolder folder;
    const auto file =
        folder.write("hidden.svg", R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">
        <rect width="9" height="9" fill="red" style="display:none"/></svg>)svg");
    CScalableBitmap bitmap(platform::path_to_utf8(file));
    const auto image = drawn(1.f, [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 9, 9}); });
    // The image has its full size of 9 by 9, so its middle would be red if the style were passed
    // over.
    EXPECT_EQ(image.getPixelAt(4, 4).getAlpha(), 0);
}

TEST(Bitmap, TakesThePngThatIsFineEnough)
{
    TemporaryFolder folder;
    const auto png = [&](const char* name, int size, juce::Colour color) {
        juce::Image image(juce::Image::ARGB, size, size, true, juce::SoftwareImageType());
        image.clear(image.getBounds(), color);
        const auto path = platform::path_to_utf8(folder / name);
        EXPECT_TRUE(write_png(image, path));
        return path;
    };
    // The extension is in capitals here and must be recognised all the same.
    CScalableBitmap bitmap(png("1.PNG", 20, juce::Colours::red));
    bitmap.addZoomLevelImage(png("2.png", 40, juce::Colours::blue), 200);
    const auto draw = [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 20, 20}); };
    EXPECT_EQ(drawn(1.f, draw).getPixelAt(19, 19), juce::Colours::red);
    // Zoom 1.5 needs 30 pixels. The 20 of the first file are too few, so the 40 of the second are
    // scaled down.
    EXPECT_EQ(drawn(1.5f, draw).getPixelAt(28, 28), juce::Colours::blue);
    EXPECT_EQ(drawn(2.f, draw).getPixelAt(39, 39), juce::Colours::blue);
    // Nothing has the 60 pixels wanted here, so the finest image is enlarged. The pixel near the
    // far corner shows that it still fills the whole area.
    EXPECT_EQ(drawn(3.f, draw).getPixelAt(58, 58), juce::Colours::blue);
}

// There is nothing to expect of the pictures: the test passes when each file has been opened and
// drawn and the program is still running.
TEST(Bitmap, OutlivesWhatStrangersDraw)
{
    TemporaryFolder folder;
    std::string deep;
    // Groups that are never closed, so a reader that calls itself for each level would go 200000
    // calls deep.
    for (int i = 0; i < 200000; ++i) deep += "<g>";
    const juce::Image image(juce::Image::ARGB, 50, 50, true, juce::SoftwareImageType());
    write_png(image, platform::path_to_utf8(folder / "whole.png"));
    // Read back so that cut.png can start like a proper file and break off halfway.
    const std::string whole_png = folder.read("whole.png");
    // Among them are references and entities that lead back to themselves, a line of 1e9 units
    // that dashes of 1 would split into 500 million pieces, and coordinates far beyond the range
    // of an int. The content of huge.png is given with its length because it contains null bytes,
    // where a string made from a plain literal would end.
    const struct
    {
        const char* name;
        std::string content;
    } cases[] = {
        {"deep.svg", deep},
        {"use.svg", R"svg(<svg><use id="a" xlink:href="#b"/><use id="b" xlink:href="#a"/></svg>)svg"},
        {"clip.svg",
         R"svg(<svg><clipPath id="a"><g clip-path="url(#a)"><g clip-path="url(#a)"><rect width="9" height="9"/></g></g></clipPath>
                        <rect clip-path="url(#a)" width="9" height="9"/></svg>)svg"},
        {"double use.svg",
         R"svg(<svg><use id="a" xlink:href="#b"/><use id="a" xlink:href="#a"/><use id="b" xlink:href="#c"/></svg>)svg"},
        {"instruction.svg", "<svg><?x ?>text</svg>"},
        {"second type.svg", R"svg(<!DOCTYPE a><!DOCTYPE svg [<!ENTITY a "&a;&a;">]><svg id="&a;"/>)svg"},
        {"entity.svg", R"svg(<!DOCTYPE svg [<!ENTITY a "&a;&a;">]><svg id="&a;"><text>&a;</text></svg>)svg"},
        {"dashes.svg", R"svg(<svg><path d="M0 0H1e9" stroke="red" style="stroke-dasharray:1"/></svg>)svg"},
        {"far.svg", R"svg(<svg><path d="M0 0C1e20 1e20 -1e20 1e20 9 9" fill="red" stroke="blue"/></svg>)svg"},
        {"far frame.svg",
         R"svg(<svg><svg width="9" height="9"><g><path d="M0 0Q1e20 1e20 9 9" stroke="red"/></g></svg></svg>)svg"},
        {"image.svg",
         R"svg(<svg><image width="9" height="9" xlink:href="data:image/png;base64,iVBORw0KGgo="/></svg>)svg"},
        {"short.png", "\x89PNG\r\n\x1a\n"},
        {"huge.png",
         std::string("\x89PNG\r\n\x1a\n\0\0\0\rIHDR\x7F\xFF\xFF\xFF\x7F\xFF\xFF\xFF\x08\6\0\0\0", 29)},
        {"cut.png", whole_png.substr(0, whole_png.size() / 2)},
        {"text.jpg", "no picture"},
    };
    for (const auto& [name, content] : cases) {
        SCOPED_TRACE(name);
        CScalableBitmap bitmap(platform::path_to_utf8(folder.write(name, content)));
        // Drawn as well as opened, so that work which is put off until painting is done here too.
        drawn(1.f, [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 20, 20}); });
    }
}

// Large ones make small files.
TEST(Bitmap, TakeLimitedMemoryTogether)
{
    TemporaryFolder folder;
    const juce::Image image(juce::Image::RGB, 5800, 5800, true, juce::SoftwareImageType());
    write_png(image, platform::path_to_utf8(folder / "a.png"));
    // The same content under a second name counts as another image.
    std::filesystem::copy_file(folder / "a.png", folder / "b.png");
    for (const char* name : {"a.png", "b.png"}) {
        CScalableBitmap bitmap(platform::path_to_utf8(folder / name));
        drawn(1.f, [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 20, 20}); });
        // Four bytes for each pixel make 134,560,000, although the file was written without alpha.
        // The total may contain images of other tests, hence no exact number.
        EXPECT_GE(Artwork::memory_kept(), 4u * 5800u * 5800u);
    }
    // Both images would need 269,120,000 bytes, a little more than the 268,435,456 allowed, so
    // they can't both still be held.
    EXPECT_LE(Artwork::memory_kept(), 256u << 20);
}

// And only what the zoom asks for: skins have finer images for others.
TEST(Bitmap, AreReadAnewWithTheirSkin)
{
    SkinFolder folder;
    // Returns the size of the file on disk, which is the measure for memory further down.
    const auto write = [&](const char* name, int size, juce::Colour color) {
        juce::Image image(juce::Image::ARGB, size, size, true, juce::SoftwareImageType());
        image.clear(image.getBounds(), color);
        const auto path = folder / "Test.ovrin-skin" / name;
        EXPECT_TRUE(write_png(image, platform::path_to_utf8(path)));
        return std::filesystem::file_size(path);
    };
    // Puts a file into the skin's folder first, so that the folder is there when the images are
    // written by path.
    folder.write("Test.ovrin-skin/unused", "");
    write("fine.png", 40, juce::Colours::green);
    // The second round writes another colour to the same path. An image remembered by its name
    // alone would still be red.
    for (const auto color : {juce::Colours::red, juce::Colours::blue}) {
        const auto before = Artwork::memory_kept();
        const auto size = write("plain.png", 20, color);
        // Replaced before reading, because read() loads the skin into whichever bitmaps the folder
        // holds.
        folder.bitmaps = std::make_shared<OvrinBitmaps>();
        ASSERT_EQ(folder.read(2, R"(<multi-image id="picture"><image zoom-level="100" resource="plain.png"/>
                                    <image zoom-level="200" resource="fine.png"/></multi-image>)"),
                  "");
        folder.bitmaps->prepare(100.f);
        // Preparing for 100 percent may add no more than the bytes of plain.png. Had fine.png been
        // read too, the total would be higher.
        EXPECT_LE(Artwork::memory_kept(), before + size);
        const auto draw = [&](juce::Graphics& g) {
            folder.bitmaps->getBitmapByStringID("picture")->draw(g, {0, 0, 20, 20});
        };
        EXPECT_EQ(drawn(1.f, draw).getPixelAt(10, 10), color);
    }
}

TEST(Bitmap, MissingOnesShowAQuietMark)
{
    CScalableBitmap bitmap("nowhere.svg");
    const auto image = drawn(1.f, [&](juce::Graphics& g) { bitmap.draw(g, {0, 0, 20, 20}); });
    // The mark shows near the top edge and leaves (5, 5) clear, so it doesn't fill the area.
    EXPECT_GT(image.getPixelAt(10, 1).getAlpha(), 50);
    EXPECT_EQ(image.getPixelAt(5, 5).getAlpha(), 0);
}
