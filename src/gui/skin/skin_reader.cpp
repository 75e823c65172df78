/*
 * Turns a folder's skin.xml into the fields of a Skin and hands its images to the window's
 * OvrinBitmaps. reloadSkin reads into a new object and takes it over only on success, so a bad
 * file leaves the old skin in use. The order in read counts: the version from the head steers how
 * controls and classes are understood, controls are collected before classes are applied to them,
 * and images follow the last step that can refuse the skin. Reasons for refusal go to
 * SkinCatalog::errorStream through failed, and so do several complaints that the skin survives.
 */
#include "common/base/numbers.h"
#include "common/base/text.h"
#include "common/base/xml.h"
#include "gui/skin/skin.h"
#include "gui/skin/skin_catalog.h"
#include "gui/window/fonts.h"
#include "platform/files.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <utility>

using Ovrin::Skin::Component;
using Ovrin::Skin::Connector;

namespace Ovrin::UI
{
namespace
{
// A skin must state a version from 1 to this one. Below 2, places in groups and the choice between
// images follow other rules.
constexpr int newest_version = 2;
constexpr int smallest_zoom = 50, largest_zoom = 800; // percent

// Writes one entry to the error stream. The result is false so that a reader can refuse the skin
// in one statement; callers that ignore it only leave a message and go on.
template <class... Texts> bool failed(const Texts&... texts)
{
    (SkinCatalog::errorStream << ... << texts) << "\n";
    return false;
}

// Only a missing attribute gives the fallback. One that is there but can't be read counts as 0, so
// a bad "w" makes a control 0 wide instead of leaving its built-in width. Huge values are cut to
// largest_side either way.
int number(const TiXmlElement& element, const char* name, int otherwise = 0)
{
    if (!element.Attribute(name)) return otherwise;
    return std::clamp(xml::int_attribute(element, name).value_or(0), -Skin::largest_side, Skin::largest_side);
}

Skin::Attributes attributes_of(const TiXmlElement& element)
{
    Skin::Attributes attributes;
    for (auto* attribute = element.FirstAttribute(); attribute; attribute = attribute->Next())
        attributes[attribute->Name()] = attribute->Value();
    return attributes;
}

bool is_web_address(const std::string& text)
{
    const auto address = lower_case(text);
    return address.starts_with("http://") || address.starts_with("https://");
}

// Skins name a built-in image to replace it, or give theirs an id of its own.
CScalableBitmap* load(OvrinBitmaps& bitmaps, const std::string& path, const std::string& id)
{
    // Built at the first call and kept, since load runs for image after image.
    static const auto built_in = Skin::buildImageStringToIdMap();
    const auto known = built_in.find(id);
    return known == built_in.end() ? bitmaps.loadBitmapByPathForStringID(path, id)
                                   : bitmaps.loadBitmapByPathForID(path, known->second);
}
}

bool Skin::reloadSkin(const std::shared_ptr<OvrinBitmaps>& bitmaps)
{
    Skin next(root, name);
    // Besides root and name, this is what the new object takes from the old one. Without it, a
    // skin with a colour loop would report the loop again at each reload.
    next.colorLoopTold = colorLoopTold;
    if (!next.read(*bitmaps)) return false;
    *this = std::move(next);
    return true;
}

bool Skin::read(OvrinBitmaps& bitmaps)
{
    const auto path = resourceName("skin.xml");
    // A skin without a name opens no file and ends in the same message as one whose file can't be
    // opened.
    const auto text = name.empty() ? std::nullopt : platform::read_text(platform::path_from_utf8(path));
    TiXmlDocument document;
    if (!text || !xml::parse(document, *text, 4))
        return failed("Unable to load skin.xml resource '", path, "'\nUnable to parse skin.xml\nError is:\n",
                      text ? document.ErrorDesc() : "Failed to open file", " at row ", document.ErrorRow(),
                      ", column ", document.ErrorCol());
    const auto* skin = xml::child(document, "ovrin-skin");
    if (!skin) return failed("There is no top level ovrin-skin node in skin.xml");
    if (!readHead(*skin)) return false;
    // Checked before anything is read from them, because the steps below dereference the three
    // sections without asking again.
    for (const char* section : {"globals", "component-classes", "controls"})
        if (!xml::child(*skin, section)) return failed("ovrin-skin contains no ", section, " element");

    controls.clear();
    if (!readControls(*xml::child(*skin, "controls"), nullptr)) return failed("Recursive Group Parse failed");
    addBaseParents();
    for (const auto& control : controls) resolveBaseParentOffsets(control);
    // applyClasses looks up parents by name, so the whole table must be there before the first
    // control is resolved. A class may therefore stand before or after its parent in the file.
    if (!readClasses(*xml::child(*skin, "component-classes"))) return false;
    for (const auto& control : controls)
        if (!applyClasses(*control)) return false;

    // With an error code, a skin that has no fonts folder is simply passed over; the other form of
    // is_directory could throw.
    std::error_code missing;
    if (const auto fonts = resourceName("fonts");
        std::filesystem::is_directory(platform::path_from_utf8(fonts), missing))
        refuseFontSearchPath(fonts);

    const auto& globals = *xml::child(*skin, "globals");
    readSettings(globals);
    readColors(globals);
    readImages(globals, bitmaps); // last: whatever fails leaves the window's images alone
    return true;
}

bool Skin::readHead(const TiXmlElement& skin)
{
    displayName = xml::text_attribute(skin, "name", name);
    author = xml::text_attribute(skin, "author");
    category = xml::text_attribute(skin, "category");
    authorURL = xml::text_attribute(skin, "authorURL");
    if (!is_web_address(authorURL)) authorURL.clear();

    const auto stated = xml::int_attribute(skin, "version");
    if (!stated)
        return failed("Skin file does not contain a 'version' attribute. You must contain a version at most ",
                      newest_version);
    version = *stated;
    if (version > newest_version)
        return failed("Skin version '", version, "' is greater than the max version '", newest_version,
                      "' supported by this binary");
    if (version < 1) return failed("Skin version '", version, "' is lower than 1. Why?");
    return true;
}

// ---- Controls

bool Skin::readControls(const TiXmlElement& group, const Place* user_group)
{
    // Places add up through nested groups: a group at x 10 inside one at x 20 starts at 30, and a
    // control in it with x 5 lands at 35. A negative group offset counts as 0. An unknown element
    // at any depth refuses the whole skin.
    const Place origin = user_group ? *user_group : Place();
    for (const TiXmlElement& element : xml::children(group)) {
        if (element.ValueStr() == "group") {
            const Place place = {origin.x + std::max(0, number(element, "x")),
                                 origin.y + std::max(0, number(element, "y"))};
            if (!readControls(element, &place)) return false;
        }
        else if (element.ValueStr() == "control" || element.ValueStr() == "label") {
            // Passes the pointer rather than the origin, since null means "in no group", which
            // readControl must tell apart from a group at 0, 0.
            controls.push_back(readControl(element, user_group));
        }
        else {
            return failed("INVALID CONTROL");
        }
    }
    return true;
}

std::shared_ptr<Skin::Control> Skin::readControl(const TiXmlElement& element, const Place* user_group) const
{
    auto control = std::make_shared<Control>();
    if (element.ValueStr() == "label") {
        control->type = Control::LABEL;
        control->defaultComponent = Component::componentById(Component::LABEL);
    }
    else {
        const auto id = lower_case(xml::text_attribute(element, "ui_identifier"));
        const auto connector = Connector::connectorByID(id);
        // An unknown identifier is only reported. The control stays in the list with the values it
        // was made with, plus whatever its element says.
        if (connector && connector.payload->defaultComponent.id() != Component::UNKNOWN)
            control->copyFromConnector(connector, version);
        else
            failed("Got a default component of NONE for uiid '", id, "'");
    }

    // In a group of the second version, a missing place is the window's corner, not the group's.
    const bool forgets_place = user_group && version >= 2;
    const Place origin = user_group ? *user_group : Place();
    // Only a place that the skin states is moved by the group. In a group at x 100, x="5" gives
    // 105; without x, version 1 keeps the connector's x unshifted and version 2 gives 0. Outside
    // groups a missing place is the connector's in both versions.
    const auto place = [&](const char* side, int built_in, int offset) {
        return element.Attribute(side) ? number(element, side) + offset : forgets_place ? 0 : built_in;
    };
    control->x = place("x", control->x, origin.x);
    control->y = place("y", control->y, origin.y);
    control->w = number(element, "w", control->w);
    control->h = number(element, "h", control->h);

    if (const auto own_class = xml::text_attribute(element, "class"); !own_class.empty())
        control->classname = own_class;
    // Comes after copyFromConnector, so the skin's words replace the built-in ones of the same
    // name. Position, size and class are kept here as text too.
    for (auto& [name, value] : attributes_of(element)) control->allprops[name] = value;
    // In version 1 a control's own bg_resource puts out bg_id, even one given in the same element.
    if (version == 1 && element.Attribute("bg_resource")) control->allprops.erase("bg_id");
    return control;
}

// ---- Classes

bool Skin::readClasses(const TiXmlElement& classes)
{
    // A stray element is reported and skipped, but a class without a name, or with one already
    // taken, refuses the skin.
    for (const TiXmlElement& element : xml::children(classes)) {
        if (element.ValueStr() != "class") {
            failed("INVALID CLASS");
            continue;
        }
        const auto class_name = xml::text_attribute(element, "name");
        if (class_name.empty()) return failed("INVALID NAME");
        if (!componentClasses.try_emplace(class_name, attributes_of(element)).second)
            return failed("Double Definition");
    }
    return true;
}

// A control has what its classes say, in the words that built-in controls ask for. The farthest class wins.
bool Skin::applyClasses(Control& control) const
{
    auto& properties = control.allprops;
    // A reference into the control: as the loop climbs, it leaves the first name that isn't a
    // class of the table in ultimateparentclassname. If A has parent B and B has parent CHSwitch2,
    // that is CHSwitch2.
    std::string& ancestor = control.ultimateparentclassname = control.classname;
    // A chain without a loop visits each class at most once, so still being inside the table after
    // as many steps as it has classes means going round. With A and B as each other's parents,
    // steps 0 and 1 visit both and step 2 fails.
    for (std::size_t steps = 0; componentClasses.contains(ancestor); ++steps) {
        const auto& attributes = componentClasses.at(ancestor);
        if (!attributes.contains("parent") || steps == componentClasses.size()) // without one, or going round
            return failed("PARENT CLASS DOESN'T RESOLVE FOR ", ancestor);
        // Overwrites what is there, including attributes from the control's own element.
        for (const auto& [name, value] : attributes)
            if (name != "parent") properties[name] = value;
        ancestor = attributes.at("parent");
    }

    // Taken before anything below changes the properties.
    const bool has_image = properties.contains("image"), has_resource = properties.contains("bg_resource");
    if (version < 2) {
        if (ancestor == "CHSwitch2" && has_image && !has_resource)
            properties["bg_resource"] = properties["image"];
        // Asks the map again instead of has_resource, because the line above may just have added
        // bg_resource from image.
        if (properties.contains("bg_resource")) properties.erase("bg_id");
    }
    else if (control.defaultComponent.hasProperty(Component::BACKGROUND) && has_resource) {
        // Here image wins over bg_resource. If the result is the same text as bg_id, both are
        // removed and bg_id alone names the background.
        if (has_image) properties["bg_resource"] = properties["image"];
        if (properties.contains("bg_id") && properties["bg_id"] == properties["bg_resource"]) {
            properties.erase("bg_resource");
            properties.erase("image");
        }
    }
    return true;
}

// ---- Settings of the whole window

void Skin::readSettings(const TiXmlElement& globals)
{
    for (const TiXmlElement& background : xml::children(globals, "background"))
        bgimg = xml::text_attribute(background, "image", bgimg);

    // A missing side leaves the size as it was. One that is unreadable, below 1 or above
    // largest_side sets the default, even if an earlier window-size gave a good one.
    const auto read_side = [](const TiXmlElement& size, const char* name, int& side, int built_in) {
        if (!size.Attribute(name)) return;
        const int pixels = xml::int_attribute(size, name).value_or(0);
        side = pixels < 1 || pixels > largest_side ? built_in : pixels;
    };
    for (const TiXmlElement& size : xml::children(globals, "window-size")) {
        read_side(size, "x", szx, default_width);
        read_side(size, "y", szy, default_height);
    }

    for (const TiXmlElement& levels : xml::children(globals, "zoom-levels"))
        for (const TiXmlElement& level : xml::children(levels)) {
            // An unreadable level becomes 0 and falls out with the others below 50 or above 800.
            // Equal levels are all kept.
            const int percent = xml::int_attribute(level, "zoom").value_or(0);
            if (percent >= smallest_zoom && percent <= largest_zoom) zoomLevels.push_back(percent);
        }
    std::ranges::sort(zoomLevels);
}

// A colour may have another one's id for its value, and that one too.
void Skin::readColors(const TiXmlElement& globals)
{
    std::unordered_map<std::string, std::string> values;
    for (const TiXmlElement& color : xml::children(globals, "color"))
        values[xml::text_attribute(color, "id")] = xml::text_attribute(color, "value");

    std::set<std::string> endless; // they go round, and stay as they are built in
    for (const auto& [first, unused] : values) {
        std::set<std::string> visited;
        std::string id = first;
        std::optional<juce::Colour> color;
        // Follows one id from value to value until a colour turns up or the path closes. With
        // a="$b" and b="#102030", starting at a visits a and b and gives both that colour. The
        // path goes on only with ids that values contains, so at() can't throw. A name that values
        // lacks ends it in red.
        while (!color && !endless.contains(id) && visited.insert(id).second) {
            const std::string& value = values.at(id);
            id = value.starts_with('$') ? value.substr(1) : value;
            if (value.starts_with('#'))
                color = colorFromHexString(value);
            else if (!values.contains(id))
                color = juce::Colours::red;
            else if (colors.contains(id))
                color = colors.at(id);
        }
        if (color)
            for (const auto& alias : visited) colors[alias] = *color;
        else if (endless.empty())
            tellOfColorLoop(first, visited);
        if (!color) endless.merge(visited);
    }
}

void Skin::tellOfColorLoop(const std::string& id, const std::set<std::string>& visited)
{
    if (std::exchange(colorLoopTold, true)) return;
    colorLoop = "Resoving color '" + id +
                "' resulted in a loop. Please check the skin definition XML file. "
                "Colors which were visited during traversal are: ";
    for (const auto& color : visited) colorLoop += "'" + color + "' ";
}

// ---- Images. They are opened when something draws them.

void Skin::readImages(const TiXmlElement& globals, OvrinBitmaps& bitmaps) const
{
    // Folders come first, so an image with an id of its own is loaded after a folder's file for
    // the same id.
    for (const TiXmlElement& folder : xml::children(globals, "defaultimage"))
        readImageFolder(resourceName(xml::text_attribute(folder, "directory")), bitmaps);

    for (const TiXmlElement& image : xml::children(globals)) {
        const auto id = xml::text_attribute(image, "id");
        const auto resource = xml::text_attribute(image, "resource");
        if (image.ValueStr() == "image" && !id.empty() && !resource.empty())
            load(bitmaps, resourceName(resource), id);
        if (image.ValueStr() == "multi-image") readMultiImage(image, id, bitmaps);
    }
}

// bmp00102.svg takes the place of image 102; other files are for hoverBitmapOverlayForBackgroundBitmap.
void Skin::readImageFolder(const std::string& folder, OvrinBitmaps& bitmaps) const
{
    static const auto built_in = buildImageStringToIdMap();
    std::error_code error;
    // Errors land in the code instead of being thrown. A folder that can't be opened skips the
    // loop and is reported below, like one that fails midway.
    std::filesystem::directory_iterator entry(platform::path_from_utf8(folder), error);
    for (const std::filesystem::directory_iterator end; !error && entry != end; entry.increment(error)) {
        const auto path = platform::path_to_utf8(entry->path());
        const auto file = platform::path_to_utf8(entry->path().filename());
        const auto found = file.find("bmp");
        if (found == file.npos) {
            bitmaps.loadBitmapByPathForStringID(path, std::string(defaultImageIDPrefix) + file);
            continue;
        }
        const int id = read_int(file.substr(found + 3)).value_or(0);
        // Three letters and five digits come before the type. The min keeps substr from throwing
        // on short names: "bmp7" has 4 characters, so its type is empty and the file is ignored.
        const auto type = file.substr(std::min(found + 8, file.size()));
        const bool exists =
            std::ranges::any_of(built_in, [=](const auto& image) { return image.second == id; });
        if (exists && (type == ".svg" || type == ".png")) bitmaps.loadBitmapByPathForID(path, id);
    }
    if (error) failed("Unable to load image directory: ", error.message());
}

// One file at 100 %, and finer ones for higher zoom levels.
void Skin::readMultiImage(const TiXmlElement& image, const std::string& id, OvrinBitmaps& bitmaps) const
{
    if (id.empty()) {
        failed("multi-image must contain an id");
        return;
    }
    std::map<int, std::string> files;
    for (const TiXmlElement& level : xml::children(image)) {
        const auto resource = xml::text_attribute(level, "resource");
        // One bad level discards the whole image: clearing the map makes the check for 100 fail as
        // well, so two messages appear.
        if (!level.Attribute("zoom-level") || resource.empty()) {
            failed("Each subchild of a multi-image must ontain a zoom-level and resource");
            files.clear();
            break;
        }
        // The last of two files for the same zoom level wins.
        files[number(level, "zoom-level")] = resourceName(resource);
    }
    if (!files.contains(100)) {
        failed("invalid multi-image for some reason");
        return;
    }
    // The file for 100 makes the bitmap and the rest attach to it: with 100, 200 and 400, the last
    // two are added. Levels of 0 or less, which include unreadable ones, are dropped.
    auto* bitmap = load(bitmaps, files[100], id);
    for (const auto& [percent, file] : files)
        if (percent > 0 && percent != 100) bitmap->addZoomLevelImage(file, percent);
}
}
