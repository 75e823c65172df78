/*
 * Answers what a skin says about colours, properties, images and places, and falls back on what is
 * built in. Controls start as copies of connectors, which give them their place, class and
 * properties. The constructor adds the built-in groups and the parents that controls name, and
 * resolveBaseParentOffsets later turns places inside parents into places in the window. Properties
 * are looked up in the control first and then along its classes. Images belong to the store that
 * the caller passes in, not to the skin.
 */
#include "gui/skin/skin.h"

#include "common/base/numbers.h"
#include "common/base/text.h"
#include "gui/skin/linked_images.h"

#include <algorithm>
#include <charconv>
#include <utility>

using Ovrin::Skin::Component;
using Ovrin::Skin::Connector;

namespace Ovrin::UI
{
namespace
{
constexpr int largest_place = 1 << 20; // sums of any number of places stay numbers

// How skins of the first version see the built-in controls: few properties, under one name each.
struct FirstVersionClass
{
    Component::Id component;
    const char* name;
    std::vector<std::pair<int, const char*>> properties;
};

// A component that has no row here gets no class name in a skin of the first version, and of its
// properties only the parent is kept.
const FirstVersionClass first_version_classes[] = {
    {Component::COvrinSlider, "COvrinSlider", {}},
    {Component::CHSwitch2,
     "CHSwitch2",
     {{Component::BACKGROUND, "bg_id"},
      {Component::ROWS, "rows"},
      {Component::COLUMNS, "columns"},
      {Component::FRAMES, "frames"},
      {Component::FRAME_OFFSET, "frame_offset"},
      {Component::DRAGGABLE_HSWITCH, "draggable"}}},
    {Component::CSwitchControl, "CSwitchControl", {{Component::BACKGROUND, "bg_id"}}},
    {Component::CNumberField,
     "CNumberField",
     {{Component::NUMBERFIELD_CONTROLMODE, "numberfield_controlmode"},
      {Component::BACKGROUND, "bg_id"},
      {Component::TEXT_COLOR, "text_color"},
      {Component::TEXT_HOVER_COLOR, "text_color.hover"}}},
    {Component::CLFOGui, "CLFOGui", {}},
    {Component::COSCMenu, "COSCMenu", {}},
    {Component::CFXMenu, "CFXMenu", {}},
    {Component::CVuMeter, "CVUMeter", {}}, // in capitals, unlike the component's name
    {Component::GROUP, "--GROUP--", {}},
    {Component::CUSTOM, "--CUSTOM--", {}},
    {Component::FilterSelector, "FilterSelector", {}},
};

// Points into the map, so the result holds only as long as the entry does. Null means there is
// none, which is not the same as an empty value.
template <class Map> const typename Map::mapped_type* find(const Map& map, const typename Map::key_type& key)
{
    const auto found = map.find(key);
    return found == map.end() ? nullptr : &found->second;
}

std::string without_dollar(const std::string& id)
{
    return id.starts_with('$') ? id.substr(1) : id;
}
}

void Skin::Control::copyFromConnector(const Connector& connector, int skin_version)
{
    const Connector::Payload& place = *connector.payload;
    x = int(place.x), y = int(place.y), w = int(place.w), h = int(place.h);
    ui_identifier = place.id;
    type = CONTROL;
    defaultComponent = place.defaultComponent;
    // Set before the versions part ways, because addBaseParents and resolveBaseParentOffsets need
    // it in both.
    if (!place.parentId.empty()) allprops["base_parent"] = place.parentId;

    if (skin_version != 1) {
        classname = ultimateparentclassname = defaultComponent.name();
        // A property may have several names in XML. The value goes under each of them, so that a
        // lookup by any name finds it.
        for (const auto& [property, value] : place.properties)
            for (std::string_view name : defaultComponent.propertyXmlNames(property))
                allprops[std::string(name)] = value;
        return;
    }
    const auto known = std::ranges::find(first_version_classes, defaultComponent.id(),
                                         [](const auto& row) { return int(row.component); });
    if (known == std::end(first_version_classes)) return;
    classname = ultimateparentclassname = known->name;
    for (const auto& [property, name] : known->properties)
        if (const auto* value = find(place.properties, property)) allprops[name] = *value;
}

Skin::Skin(std::string root, std::string name) : root(std::move(root)), name(std::move(name))
{
    // The parameter of the same name has been moved from by now, so the member has to be read.
    displayName = this->name;
    // Needs the version, which is still the default of 2 here, so these controls get their
    // properties the way of the second version.
    addBaseParents();
}

std::string Skin::resourceName(const std::string& file) const
{
    // Both parts end with a separator already: "skins/", "my.ovrin-skin/" and "a.svg" simply join.
    return root + name + file;
}

std::unordered_map<std::string, int> Skin::buildImageStringToIdMap()
{
    // The list is included with LINKED_IMAGE defined as a row of this table, so an entry with
    // number 102 and name X becomes the text "X" with 102.
    return {
#define LINKED_IMAGE(number, name) {#name, number},
#include "common/layout/image_list.h"
#undef LINKED_IMAGE
    };
}

// ---- Colours

juce::Colour Skin::getColor(const std::string& id) const
{
    // Red only fills the parameter: the id is either set or begins with #, and then the text
    // decides.
    if (hasColor(id) || id.starts_with('#')) return getColor(id, juce::Colours::red);
    return getColor(Ovrin::Skin::Color::colorByName(without_dollar(id)));
}

juce::Colour Skin::getColor(const std::string& id, juce::Colour otherwise) const
{
    // What the skin sets comes before the text itself, so even an id that begins with # can be
    // given another colour.
    if (const auto* color = find(colors, without_dollar(id))) return *color;
    return id.starts_with('#') ? colorFromHexString(id) : otherwise;
}

juce::Colour Skin::getColor(const Ovrin::Skin::Color& color) const
{
    return getColor(color.name, juce::Colour(std::uint8_t(color.r), std::uint8_t(color.g),
                                             std::uint8_t(color.b), std::uint8_t(color.a)));
}

bool Skin::hasColor(const std::string& id) const
{
    return find(colors, without_dollar(id));
}

juce::Colour Skin::colorFromHexString(const std::string& text)
{
    std::uint32_t number = 0;
    const char* end = text.data() + text.size();
    // The first character is skipped unseen, and the minimum keeps the start within an empty text.
    // No digits, or more than 32 bits, give red.
    if (std::from_chars(std::min(text.data() + 1, end), end, number, 16).ec != std::errc())
        return juce::Colours::red;
    // JUCE wants the opacity in front, the text has it at the end. "#FF900080" is read as FF900080
    // and turned into 80FF9000. "#FF9000" has none and becomes the opaque FFFF9000.
    return text.size() > 7 ? juce::Colour(number >> 8 | number << 24) : juce::Colour(number | 0xFF000000);
}

// ---- Properties and images of a control

std::optional<std::string> Skin::propertyValue(const std::shared_ptr<Control>& control,
                                               Property property) const
{
    // A property that the component doesn't have is never looked up, even if the control or a
    // class has an attribute of that name.
    if (!control || !control->defaultComponent.hasProperty(property)) return {};
    const auto names = control->defaultComponent.propertyXmlNames(property);
    const auto value_in = [&](const Attributes& attributes) -> const std::string* {
        for (std::string_view name : names)
            if (const auto* value = find(attributes, std::string(name))) return value;
        return nullptr;
    };
    if (const auto* value = value_in(control->allprops)) return *value;

    const Attributes* attributes = find(componentClasses, control->classname);
    // Classes may go round.
    for (std::size_t steps = 0; attributes && steps < componentClasses.size(); ++steps) {
        // The nearest class wins. The count of steps ends a circle of parents, as no chain without
        // one is longer than the number of classes.
        if (const auto* value = value_in(*attributes)) return *value;
        const auto* parent = find(*attributes, "parent");
        attributes = parent ? find(componentClasses, *parent) : nullptr;
    }
    return {};
}

std::string Skin::propertyValue(const std::shared_ptr<Control>& control, Property property,
                                const std::string& otherwise) const
{
    return propertyValue(control, property).value_or(otherwise);
}

CScalableBitmap* Skin::backgroundBitmapForControl(const std::shared_ptr<Control>& control,
                                                  const std::shared_ptr<OvrinBitmaps>& bitmaps) const
{
    const auto value = propertyValue(control, Component::BACKGROUND);
    if (!value || !bitmaps) return nullptr;
    // Text that isn't a number asks for image 0 here, and goes on to the ids if there is none.
    if (auto* linked_in = bitmaps->getBitmap(read_int(*value).value_or(0))) return linked_in;
    if (auto* loaded = bitmaps->getBitmapByStringID(*value)) return loaded;
    // The file is entered under its own name as id, so the next call finds it one step earlier and
    // shares the bitmap.
    return bitmaps->loadBitmapByPathForStringID(resourceName(*value), *value);
}

CScalableBitmap* Skin::hoverBitmapOverlayForBackgroundBitmap(const CScalableBitmap* background,
                                                             const std::shared_ptr<OvrinBitmaps>& bitmaps,
                                                             HoverType type) const
{
    if (!background || !bitmaps) return nullptr;
    const std::string word = type == HOVER ? "hover" : "hoverOn";
    std::string sheet = image_file_name(word, background->resourceId());
    // An image from a file has no number, so the name of the hover sheet comes from its own: in
    // "bmp00102.svg" the "bmp" gives way to "hover", which makes "hover00102.svg". Files named
    // otherwise have no hover sheet.
    if (background->resourceId() < 0) {
        const auto file = last_level(background->fileName());
        const auto found = file.find("bmp00");
        if (found == file.npos) return nullptr;
        sheet = word + file.substr(found + 3);
    }
    return bitmaps->getBitmapByStringID(std::string(defaultImageIDPrefix) + sheet);
}

// ---- Placed controls

std::shared_ptr<Skin::Control> Skin::controlForUIID(const std::string& id) const
{
    // Labels are passed over, even one with the same id, so they can't become parents.
    const auto found = std::ranges::find_if(controls, [&](const auto& control) {
        return control->type == Control::CONTROL && control->ui_identifier == id;
    });
    return found == controls.end() ? nullptr : *found;
}

std::shared_ptr<Skin::Control> Skin::findOrAddControl(const Connector& connector)
{
    if (auto control = controlForUIID(connector.payload->id)) return control;
    controls.push_back(std::make_shared<Control>());
    controls.back()->copyFromConnector(connector, version);
    return controls.back();
}

// What controls stand in, as it is built in, wherever the skin doesn't place it itself.
void Skin::addBaseParents()
{
    for (const Connector& group :
         Connector::connectorsOfComponent(Component::componentById(Component::GROUP)))
        findOrAddControl(group);
    // Goes by index because findOrAddControl may append to the same vector, which would invalidate
    // iterators. It ends because a connector whose control is there already adds nothing.
    for (std::size_t i = 0; i < controls.size(); ++i) // those added have parents too
        if (const auto* parent = find(controls[i]->allprops, "base_parent"))
            if (const auto connector = Connector::connectorByID(*parent)) findOrAddControl(connector);
}

void Skin::resolveBaseParentOffsets(const std::shared_ptr<Control>& control)
{
    // Set before the walk, so that a second call can't add the offsets of the parents twice.
    if (std::exchange(control->parentResolved, true)) return;
    std::vector<std::shared_ptr<Control>> parents; // they may go round
    for (auto child = control;; child = parents.back()) {
        const auto* id = find(child->allprops, "base_parent");
        const auto parent = id ? controlForUIID(*id) : nullptr;
        // The walk ends at a control without a parent, at a parent that isn't placed, or where the
        // chain comes back to one it has passed.
        if (!parent || parent == control || std::ranges::count(parents, parent)) return;
        // A hidden parent hides what stands in it, however many levels further down.
        if (parent->classname == NoneClassName)
            control->classname = control->ultimateparentclassname = NoneClassName;
        control->x = std::clamp(control->x + parent->x, -largest_place, largest_place);
        control->y = std::clamp(control->y + parent->y, -largest_place, largest_place);
        parents.push_back(parent);
    }
}

// ---- Settings

bool parseSkinBool(const std::string& text)
{
    // Only "true" counts: "1" and "yes" are false.
    return lower_case(text) == "true";
}

int parseSkinNumber(const std::string& text, int otherwise)
{
    // The other number is held to the limits too: 9000 becomes 8192, whether it was read or passed
    // in.
    return std::clamp(read_int(text).value_or(otherwise), -Skin::largest_side, Skin::largest_side);
}

int parseSkinFontStyle(const std::string& text)
{
    // One style at a time: "bold italic" matches none of these and is plain.
    const auto style = lower_case(text);
    return style == "bold"        ? juce::Font::bold
           : style == "italic"    ? juce::Font::italic
           : style == "underline" ? juce::Font::underlined
                                  : juce::Font::plain;
}

juce::Justification parseSkinTextAlign(const std::string& text)
{
    const auto align = lower_case(text);
    return align == "center"  ? juce::Justification::centred
           : align == "right" ? juce::Justification::centredRight
                              : juce::Justification::centredLeft;
}
}
