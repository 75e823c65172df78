#include "gui/skin/artwork.h"

#include "common/base/text.h"
#include "common/base/xml.h"
#include "gui/skin/linked_images.h"
#include "platform/desktop.h"
#include "platform/files.h"
#include "platform/threads.h"

#include <png.h>

#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace
{
constexpr std::uint64_t most_memory = 256 << 20; // in bytes, for all files together
constexpr float farthest = 1e6f;                 // from the corner, in pixels

using Bytes = std::vector<std::byte>;

// Everything that was read, until JUCE ends: drawables are components.
struct Shelf : juce::DeletedAtShutdown
{
    static inline Shelf* shelf = nullptr;
    static Shelf& get() { return shelf ? *shelf : *new Shelf; }

    Shelf() { shelf = this; }
    ~Shelf() override { shelf = nullptr; }

    std::map<int, Artwork> linkedIn;

    struct File
    {
        std::optional<platform::FileVersion> version;
        std::optional<Bytes> unseen; // until somebody wants to see the artwork
        Artwork artwork;

        std::uint64_t memory() const { return unseen ? unseen->size() : artwork.memory(); }
    };
    std::map<std::string, File> files; // by path

    // What has been drawn is kept elsewhere, so files may go that will hardly be asked for again.
    void makeRoom(std::uint64_t more_memory)
    {
        if (memory() + more_memory > most_memory) files.clear();
    }
    std::uint64_t memory() const
    {
        std::uint64_t sum = 0;
        for (const auto& [path, file] : files) sum += file.memory();
        return sum;
    }
};

// Without its document type: all that it could hold are texts to put in elsewhere, any number of times.
std::string without_doctype(std::string_view text)
{
    const auto begin = text.find("<!DOCTYPE"), subset = text.find('[', begin);
    if (begin == text.npos) return std::string(text);
    auto end = text.find('>', begin);
    if (subset < end) end = text.find('>', text.find(']', subset));
    return std::string(text.substr(0, begin)) + std::string(end == text.npos ? "" : text.substr(end + 1));
}

// JUCE's reader can be led astray by comments and instructions, also for ever. It gets what ours has read:
// elements, attributes and texts, written anew.
void keep_elements_and_texts(TiXmlNode& parent)
{
    for (TiXmlNode *node = parent.FirstChild(), *next; node; node = next) {
        next = node->NextSibling();
        if (node->ToElement())
            keep_elements_and_texts(*node);
        else if (!node->ToText())
            parent.RemoveChild(node);
    }
}
std::string written_anew(std::string_view svg)
{
    TiXmlDocument document;
    if (!xml::parse(document, without_doctype(svg))) return {};
    keep_elements_and_texts(document);
    return xml::print(document);
}

bool is(const juce::XmlElement& element, const char* tag)
{
    return element.hasTagNameIgnoringNamespace(tag);
}

// What JUCE can't be given. Files inside a file go through its own readers, which a damaged one brings down.
// A clip is made of single shapes: a group in one could be clipped by it itself.
void remove_dangers(juce::XmlElement& element)
{
    for (int i = element.getNumChildElements(); --i >= 0;) {
        auto* child = element.getChildElement(i);
        if (is(*child, "image") || (is(element, "clipPath") && child->getNumChildElements() > 0))
            element.removeChildElement(child, true);
        else
            remove_dangers(*child);
    }
}

// A document's size may be in other units than its drawing. JUCE makes them fit only where it is told how.
void fit_view_boxes(juce::XmlElement& element)
{
    if (element.hasAttribute("viewBox") && element.getStringAttribute("preserveAspectRatio").isEmpty())
        element.setAttribute("preserveAspectRatio", "xMidYMid");
    for (auto* child : element.getChildIterator()) fit_view_boxes(*child);
}

// Without a size of its own, or with one that depends on a page around it,
// an image is as large as its drawing.
void complete_size(juce::XmlElement& svg)
{
    auto box = juce::StringArray::fromTokens(svg.getStringAttribute("viewBox"), " ,\t\r\n", "");
    box.removeEmptyStrings();
    if (box.size() != 4) return;
    for (const auto& [side, own] : {std::pair("width", box[2]), std::pair("height", box[3])}) {
        const auto length = svg.getStringAttribute(side).trim();
        if (length.isEmpty() || length.endsWithChar('%')) svg.setAttribute(side, own);
        if (length.endsWith("pt")) svg.setAttribute(side, length.getDoubleValue() * 96. / 72.);
    }
}

// Curves that lead far away would be followed there, pixel by pixel.
void remove_far_shapes(juce::Component& drawing)
{
    const juce::Rectangle<float> reach(-farthest, -farthest, 2 * farthest, 2 * farthest);
    for (int i = drawing.getNumChildComponents(); --i >= 0;) {
        auto* const part = dynamic_cast<juce::Drawable*>(drawing.getChildComponent(i));
        if (!part) continue;
        remove_far_shapes(*part);
        if (!reach.contains(part->getDrawableBounds())) delete part;
    }
}

std::unique_ptr<juce::Drawable> make_drawing(const juce::XmlElement& svg)
{
    auto drawing = juce::Drawable::createFromSVG(svg);
    if (drawing) remove_far_shapes(*drawing);
    return drawing;
}

// It follows references for ever where they lead back to where they stand.
bool references_end(const juce::XmlElement& element, std::map<juce::String, juce::String>& uses)
{
    const auto id = element.getStringAttribute("id");
    if (is(element, "use") && id.isNotEmpty()) {
        if (uses.contains(id)) return false; // JUCE may take either for it
        auto target = uses[id] = element.getStringAttribute("xlink:href").substring(1);
        for (; uses.contains(target); target = uses[target])
            if (target == id) return false;
    }
    for (const auto* child : element.getChildIterator())
        if (!references_end(*child, uses)) return false;
    return true;
}

// JUCE's own reader ends the host when a file is damaged.
juce::Image read_png(const Bytes& file)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return {};
    png.format = PNG_FORMAT_BGRA;
    const auto free_png = std::unique_ptr<png_image, decltype(&png_image_free)>(&png, png_image_free);
    const auto memory = std::uint64_t(png.width) * png.height * sizeof(juce::PixelARGB);
    if (memory > most_memory) return {};
    Shelf::get().makeRoom(memory);

    juce::Image image(juce::Image::ARGB, int(png.width), int(png.height), false, juce::SoftwareImageType());
    juce::Image::BitmapData pixels(image, juce::Image::BitmapData::readWrite);
    if (!png_image_finish_read(&png, nullptr, pixels.data, pixels.lineStride, nullptr)) return {};
    for (int y = 0; y < pixels.height; ++y)
        for (int x = 0; x < pixels.width; ++x)
            reinterpret_cast<juce::PixelARGB*>(pixels.getPixelPointer(x, y))->premultiply();
    return image;
}
}

const Artwork& Artwork::linked_in(int id)
{
    const auto [entry, is_new] = Shelf::get().linkedIn.try_emplace(id);
    if (is_new) entry->second = parse(std::string(linked_image(editor_images, image_file_name("bmp", id))));
    return entry->second;
}

void Artwork::lookAtFiles(const std::vector<std::string>& paths)
{
    auto& files = Shelf::get().files;
    std::vector<Shelf::File> found(paths.size());
    platform::share_work(paths.size(), [&](std::size_t i) {
        const auto path = platform::path_from_utf8(paths[i]);
        found[i].version = platform::version_of(path);
        const auto known = files.find(paths[i]);
        if (known == files.end() || known->second.version != found[i].version)
            found[i].unseen = platform::read_file(path).value_or(Bytes());
    });
    std::uint64_t memory = 0;
    for (const auto& file : found) memory += file.memory();
    Shelf::get().makeRoom(memory);
    for (std::size_t i = 0; i < paths.size(); ++i)
        if (found[i].unseen) files.insert_or_assign(paths[i], std::move(found[i]));
}

const Artwork& Artwork::from_file(const std::string& path)
{
    auto& files = Shelf::get().files;
    if (!files.contains(path)) lookAtFiles({path});
    if (files.at(path).unseen) {
        auto file = files.extract(path); // the others may have to make room
        file.mapped().artwork = read(path, *std::exchange(file.mapped().unseen, {}));
        files.insert(std::move(file));
    }
    return files.at(path).artwork;
}

std::uint64_t Artwork::memory_kept()
{
    return Shelf::get().memory();
}

std::uint64_t Artwork::memory() const
{
    return std::uint64_t(image.getWidth()) * std::uint64_t(image.getHeight()) * sizeof(juce::PixelARGB);
}

Artwork Artwork::read(const std::string& path, const std::vector<std::byte>& file)
{
    Artwork artwork;
    const auto type = juce::String::fromUTF8(path.c_str()).toLowerCase();
    if (type.endsWith("png")) artwork.image = read_png(file);
    if (type.endsWith("svg"))
        artwork = parse(written_anew({reinterpret_cast<const char*>(file.data()), file.size()}));
    if (!artwork.is_readable()) platform::write_to_error_stream("Unable to load SVG Image " + path + "\n");
    return artwork;
}

Artwork Artwork::parse(std::string svg)
{
    Artwork artwork;
    string_replace_all(svg, "stroke-dasharray", "no-dashes"); // a long line has too many of them
    juce::XmlDocument document(juce::String::fromUTF8(svg.data(), int(svg.size())));
    auto root = document.getDocumentElement();
    std::map<juce::String, juce::String> uses;
    if (!root || !is(*root, "svg") || !references_end(*root, uses)) return artwork;
    remove_dangers(*root);
    complete_size(*root);
    fit_view_boxes(*root);
    artwork.document = std::move(root);
    artwork.read_frames();
    if (artwork.shapes.empty()) artwork.read_whole();
    return artwork;
}

// Of a sheet whose frames lie side by side as documents in the document, with nothing that they share.
void Artwork::read_frames()
{
    if (document->hasAttribute("viewBox")) return;
    for (const auto* child : document->getChildIterator()) {
        const auto side = [&](const char* name) { return float(child->getDoubleAttribute(name)); };
        if (!is(*child, "svg") || side("width") <= 0.f || side("height") <= 0.f) return shapes.clear();
        shapes.push_back({{side("x"), side("y"), side("width"), side("height")}, nullptr, child});
    }
}

void Artwork::read_whole()
{
    drawings.push_back(make_drawing(*document));
    for (const auto* child : drawings[0]->getChildren())
        if (const auto* shape = dynamic_cast<const juce::Drawable*>(child); shape && shape->isVisible())
            shapes.push_back({shape->getDrawableBounds(), shape, nullptr});
}

void Artwork::draw(juce::Graphics& g, const juce::AffineTransform& transform,
                   juce::Rectangle<float> part) const
{
    const auto inside = part.reduced(0.25f); // outlines of neighbours may touch it
    for (auto& [bounds, drawable, frame] : shapes) {
        if (!inside.intersects(bounds)) continue;
        if (!drawable) drawable = drawings.emplace_back(make_drawing(*frame)).get();
        const auto origin = frame ? bounds.getPosition() : juce::Point<float>();
        drawable->draw(g, 1.f, juce::AffineTransform::translation(origin).followedBy(transform));
    }
    if (image.isValid()) g.drawImageTransformed(image, transform);
}
