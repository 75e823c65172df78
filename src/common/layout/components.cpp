/*
 * Holds the constant tables that say which kinds of controls a skin can use, which properties each
 * kind accepts, under which XML names and with what help text, and answers questions about them. A
 * Component is only a pointer to one row of the components table, and its id is worked out from
 * the position of that row. Property queries go through find, which looks at the shared geometry
 * first and then at the row's own list. The tables never change, so the views and spans handed out
 * stay valid for the whole run and no setup call is needed.
 */
#include "common/layout/components.h"

#include <algorithm>
#include <array>

namespace Ovrin::Skin
{
namespace
{
// One property as one kind of control sees it. The same id may stand in several tables with
// different XML names or help.
struct Property
{
    int id;
    // In order of preference. Unused places stay empty, and propertyXmlNames stops at the first
    // empty one, so leave no gap between names.
    std::array<std::string_view, 3> xml_names;
    std::string_view help;
};

// Indexed by property id minus X, so the order must match Component::Properties: X is 1001 and
// ROWS is 1009, so entry 8 is "ROWS". An enumerator added in the middle needs its name at the same
// place here.
constexpr std::string_view property_names[] = {
    "X",
    "Y",
    "W",
    "H",
    "BACKGROUND",
    "HOVER_IMAGE",
    "HOVER_ON_IMAGE",
    "IMAGE",
    "ROWS",
    "COLUMNS",
    "FRAMES",
    "FRAME_OFFSET",
    "DRAGGABLE_HSWITCH",
    "NUMBERFIELD_CONTROLMODE",
    "BACKGROUND_COLOR",
    "FRAME_COLOR",
    "SLIDER_TRAY",
    "HANDLE_IMAGE",
    "HANDLE_HOVER_IMAGE",
    "HANDLE_TEMPOSYNC_IMAGE",
    "HANDLE_TEMPOSYNC_HOVER_IMAGE",
    "HIDE_SLIDER_LABEL",
    "CONTROL_TEXT",
    "FONT_SIZE",
    "FONT_STYLE",
    "TEXT",
    "TEXT_ALIGN",
    "TEXT_ALL_CAPS",
    "TEXT_COLOR",
    "TEXT_HOVER_COLOR",
    "TEXT_HOFFSET",
    "TEXT_VOFFSET",
    "GLYPH_PLACEMENT",
    "GLYPH_W",
    "GLYPH_H",
    "GLPYH_ACTIVE", // as it has always been listed
    "GLYPH_IMAGE",
    "GLYPH_HOVER_IMAGE",
};

// Accepted by each row of components, even UNKNOWN and those without a list of their own, because
// find searches this table first.
constexpr Property geometry[] = {
    {Component::X, {"x"}, "X position of the widget"},
    {Component::Y, {"y"}, "Y position of the widget"},
    {Component::W, {"w"}, "Width of the widget"},
    {Component::H, {"h"}, "Height of the widget"},
};

constexpr Property switch_properties[] = {
    {Component::BACKGROUND, {"image", "bg_resource", "bg_id"}, "Base image of the switch"},
    {Component::HOVER_IMAGE,
     {"hover_image"},
     "Hover image of the switch - required if you set the base image and want feedback on mouse hover"},
    {Component::HOVER_ON_IMAGE,
     {"hover_on_image"},
     "Hover image of the switch used when mouse hovers over the currently selected value on the switch"},
    {Component::ROWS, {"rows"}, "Number of rows in the switch"},
    {Component::COLUMNS, {"cols", "columns"}, "Number of columns in the switch"},
    {Component::FRAMES,
     {"frames"},
     "Number of frames in the graphical asset for the switch (based on rows and columns)"},
    {Component::FRAME_OFFSET,
     {"frame_offset"},
     "Used in case when a graphical asset for the switch has multiple variations to reach to, valid values "
     "are from 0 to 'frames'"},
    {Component::DRAGGABLE_HSWITCH,
     {"draggable"},
     "Is the switch draggable as a slider via mouse/touch or not. Valid values: true, false"},
};

// A slider takes its background through SLIDER_TRAY and not BACKGROUND, so "image" is not among
// its XML names.
constexpr Property slider_properties[] = {
    {Component::SLIDER_TRAY,
     {"slider_tray", "handle_tray"},
     "Background image of the slider, contains the slider tray/groove only"},
    {Component::HANDLE_IMAGE, {"handle_image"}, "Slider handle image"},
    {Component::HANDLE_HOVER_IMAGE,
     {"handle_hover_image"},
     "Hovered slider handle image - required if you want feedback on mouse hover"},
    {Component::HANDLE_TEMPOSYNC_IMAGE,
     {"handle_temposync_image"},
     "Slider handle image when parameter is tempo-synced"},
    {Component::HANDLE_TEMPOSYNC_HOVER_IMAGE,
     {"handle_temposync_hover_image"},
     "Hovered slider handle image when parameter is tempo-synced - required if you want feedback on mouse "
     "hover"},
    {Component::HIDE_SLIDER_LABEL, {"hide_slider_label"}, "Hides the parameter name label"},
    {Component::FONT_SIZE, {"font_size"}, "Font size in points, integer only"},
    {Component::FONT_STYLE, {"font_style"}, "Valid values: normal, bold, italic, underline, strikethrough"},
    {Component::TEXT_ALIGN, {"text_align"}, "Valid values: left, center, right"},
    {Component::TEXT_HOFFSET, {"text_hoffset"}, "Horizontal offset of parameter name label, integer only"},
    {Component::TEXT_VOFFSET, {"text_voffset"}, "Vertical offset of parameter name label, integer only"},
};

// There are no frame or grid properties here, so hasProperty(ROWS) is false for a CSwitchControl
// though true for a CHSwitch2.
constexpr Property button_properties[] = {
    {Component::BACKGROUND, {"image", "bg_resource", "bg_id"}, "Base image of the switch"},
};

// BACKGROUND goes by "image" alone here; "bg_resource" and "bg_id" are further names for it on the
// switch, button and number field.
constexpr Property filter_selector_properties[] = {
    {Component::BACKGROUND,
     {"image"},
     "Base image of the filter type menu itself; it is offset by the glyph if glyph is active"},
    {Component::HOVER_IMAGE,
     {"hover_image"},
     "Hover image of the filter type menu - required if you set the base image and want feedback on mouse "
     "hover"},
    {Component::GLYPH_PLACEMENT, {"glyph_placement"}, "Valid values: above, below, left, right"},
    {Component::GLYPH_W, {"glyph_w"}, "Width of one glyph frame in pixels"},
    {Component::GLYPH_H, {"glyph_h"}, "Height of one glyph frame in pixels"},
    {Component::GLYPH_ACTIVE,
     {"glyph_active"},
     "Show or hide the filter type icons glyph. Valid values: true, false"},
    {Component::GLYPH_IMAGE, {"glyph_image"}, "Resource name of the glyph (filter type icons) image"},
    {Component::GLYPH_HOVER_IMAGE,
     {"glyph_hover_image"},
     "Resource name of the glyph (filter type icons) image that shows on mouse hover"},
};

constexpr Property osc_menu_properties[] = {
    {Component::FONT_SIZE, {"font_size"}, "Font size in points, integer only"},
    {Component::FONT_STYLE, {"font_style"}, "Valid values: normal, bold, italic, underline, strikethrough"},
    {Component::TEXT_ALIGN, {"text_align"}, "Valid values: left, center, right"},
    {Component::TEXT_ALL_CAPS,
     {"text_allcaps"},
     "Makes the oscillator menu text all caps. Valid values: true, false"},
    {Component::TEXT_HOFFSET,
     {"text_hoffset"},
     "Horizontal offset of oscillator menu text label, integer only"},
    {Component::TEXT_VOFFSET,
     {"text_voffset"},
     "Vertical offset of oscillator menu text label, integer only"},
};

constexpr Property number_field_properties[] = {
    {Component::BACKGROUND, {"image", "bg_resource", "bg_id"}, "Base image of the numberfield"},
    {Component::NUMBERFIELD_CONTROLMODE,
     {"numberfield_controlmode"},
     "Control mode of the numberfield. Refer to the list of ctrl_mode constants in OvrinParamConfig"},
    {Component::TEXT_COLOR, {"text_color"}, "Valid color formats are #RRGGBB, #RRGGBBAA, and named colors"},
    {Component::TEXT_HOVER_COLOR,
     {"text_color.hover"},
     "Valid color formats are #RRGGBB, #RRGGBBAA, and named colors"},
};

// For a label "image" means IMAGE, while for the switch, button, filter selector and number field
// it means BACKGROUND. An XML name can therefore be turned into a property only once the component
// is known.
constexpr Property label_properties[] = {
    {Component::IMAGE,
     {"image"},
     "Resource name of the image to be displayed by the label. Overrides background and frame/border colors"},
    {Component::BACKGROUND_COLOR,
     {"bg_color"},
     "Background color of the label. Valid color formats are #RRGGBB, #RRGGBBAA, or named colors"},
    {Component::FRAME_COLOR,
     {"frame_color"},
     "Color of the label frame/border. Valid color formats are #RRGGBB, #RRGGBBAA, and named colors"},
    {Component::CONTROL_TEXT,
     {"control_text"},
     "Text tied to a particular Ovrin parameter. Use skin component connector name as a value. Overrules "
     "arbitrary text set with 'text' property"},
    {Component::FONT_SIZE, {"font_size"}, "Font size in points, integer only"},
    {Component::FONT_STYLE, {"font_style"}, "Valid values: normal, bold, italic, underline, strikethrough"},
    {Component::TEXT, {"text"}, "Arbitrary text to be displayed on the label."},
    {Component::TEXT_ALIGN, {"text_align"}, "Valid values: left, center, right"},
    {Component::TEXT_COLOR,
     {"color", "text_color"},
     "Valid color formats are #RRGGBB, #RRGGBBAA, and named colors"},
};
}

// The row behind a Component. Rows are compared and numbered by address, so a Component must point
// into the one components array and not to a copy of a row.
struct ComponentInfo
{
    std::string_view name;
    std::span<const Property> properties; // beside the geometry
};

namespace
{
// In the order of their ids.
constexpr ComponentInfo components[] = {
    {"UNKNOWN", {}},
    {"CHSwitch2", switch_properties},
    {"COvrinSlider", slider_properties},
    {"CSwitchControl", button_properties},
    {"FilterSelector", filter_selector_properties},
    {"CLFOGui", {}},
    {"COSCMenu", osc_menu_properties},
    {"CFXMenu", {}},
    {"CNumberField", number_field_properties},
    {"CVuMeter", {}},
    {"--CUSTOM--", {}},
    {"--GROUP--", {}},
    {"Internal Label", label_properties},
};
// Catches a missing or extra row, as there are 13 ids, but not two rows in the wrong order.
static_assert(std::size(components) == Component::LABEL - Component::UNKNOWN + 1, "each id has a row");

// Returns the entry for a property, or null when there is no component or it does not list the
// property. The pointer leads into a constant table and is not owned by the caller.
const Property* find(const ComponentInfo* info, int property)
{
    if (!info) return nullptr;
    // The geometry comes first, so an X, Y, W or H put in a component's own list would be hidden
    // by it.
    for (std::span<const Property> properties : {std::span<const Property>(geometry), info->properties}) {
        const auto found = std::ranges::find(properties, property, &Property::id);
        if (found != properties.end()) return &*found;
    }
    return nullptr;
}
}

// Ids outside the range share row 0, so the result reports UNKNOWN and not the id asked for:
// componentById(5).id() is 100000. Such a component still accepts the geometry, unlike a default
// one.
Component Component::componentById(int id)
{
    // LABEL has to stay the last id, or this bound must move with it; an id added after it would
    // be taken for unknown.
    const bool exists = id >= UNKNOWN && id <= LABEL;
    return Component(&components[exists ? id - UNKNOWN : 0]);
}

// Runs through the whole range of the enum, 100000 to 100012, so UNKNOWN, CUSTOM and GROUP are in
// the list too.
std::vector<int> Component::allComponentIds()
{
    std::vector<int> ids;
    for (int id = UNKNOWN; id <= LABEL; ++id) ids.push_back(id);
    return ids;
}

// Gives the listed name of the property, not its XML name: 1009 gives "ROWS". A number outside the
// range gives "error" and its digits, as in "error7", and the table is not read.
std::string Component::propertyEnumToString(int property)
{
    if (property < X || property > GLYPH_HOVER_IMAGE) return "error" + std::to_string(property);
    return std::string(property_names[property - X]);
}

// The row's distance from the start of the table is added to UNKNOWN: CNumberField is row 8, so
// its id is 100008. The subtraction is valid because a non-null info points into components. No
// component gives -1.
int Component::id() const
{
    return info ? UNKNOWN + int(info - components) : -1;
}
std::string_view Component::name() const
{
    // Empty for no component, while row 0 has the name "UNKNOWN", so the two can be told apart.
    return info ? info->name : "";
}
bool Component::hasProperty(int property) const
{
    return find(info, property);
}

// Views the used part of the entry's names without copying them. COLUMNS of a CHSwitch2 holds
// "cols", "columns" and an empty place, so the span has 2 names; when all three places are used,
// the search runs to the end of the array and the span has 3. It is empty if the property is not
// accepted.
std::span<const std::string_view> Component::propertyXmlNames(int property) const
{
    const Property* found = find(info, property);
    if (!found) return {};
    const auto end = std::ranges::find(found->xml_names, std::string_view());
    return {found->xml_names.begin(), end};
}

std::string_view Component::propertyHelpText(int property) const
{
    const Property* found = find(info, property);
    return found ? found->help : "";
}

std::vector<int> Component::acceptedProperties() const
{
    std::vector<int> accepted;
    // Asks in the order of the ids, so the result ascends however the tables are sorted. A
    // CSwitchControl gives 1001 to 1005.
    for (int property = X; property <= GLYPH_HOVER_IMAGE; ++property)
        if (hasProperty(property)) accepted.push_back(property);
    return accepted;
}
}
