/*
 * Builds one HTML page that shows what a skin can set and what the present skin sets: colours,
 * image numbers, component classes, connectors and loaded images. Each part is made by its own
 * function, which returns a finished table or list as a string, and skinInspectorHtml puts them
 * into boxes below a list of links. The image names are used twice, for their own table and to
 * explain background numbers among the properties of connectors. Making the page can add controls
 * to the skin, since connectors looks them up with findOrAddControl, so the skin is passed as
 * mutable.
 */
#include "common/base/numbers.h"
#include "gui/editor/menus/html_page.h"
#include "gui/editor/menus/reports.h"
#include "gui/skin/skin.h"

#include <map>

using Ovrin::Skin::Component;
using Ovrin::Skin::Connector;

namespace
{
// The anchor must be the same word as in the list of links in skinInspectorHtml, or the link leads
// nowhere.
std::string section(const char* anchor, const char* title, const std::string& content)
{
    return html::box("<h2>" + html::text(title) + "</h2>\n" + content, anchor);
}

std::string colour_cells(juce::Colour colour)
{
    // JUCE writes the alpha first, while CSS wants it last and lets it be left out. Half
    // transparent red, "80ff0000", becomes "#ff000080"; opaque red, "ffff0000", becomes "#ff0000".
    const auto argb = colour.toDisplayString(true).toLowerCase().toStdString();
    const std::string name = "#" + argb.substr(2) + (colour.isOpaque() ? "" : argb.substr(0, 2));
    return html::cell(name) + "<td style=\"width: 10px; background: " + name + "\">&nbsp;</td>";
}

std::string colours(const Ovrin::UI::Skin& skin)
{
    // The colour headings span two columns because colour_cells returns two cells, the name and a
    // sample.
    std::string table = "<table>\n<tr><th>Color Name</th><th colspan=\"2\">Default Color</th>"
                        "<th colspan=\"2\">Current Color</th></tr>\n";
    for (const auto& colour : Ovrin::Skin::Color::getAllColors())
        table += "<tr>" + html::cell(html::text(colour.name)) +
                 colour_cells(juce::Colour(juce::uint8(colour.r), juce::uint8(colour.g),
                                           juce::uint8(colour.b), juce::uint8(colour.a))) +
                 colour_cells(skin.getColor(colour)) + "</tr>\n";
    return table + "</table>\n";
}

std::map<int, std::string> image_names()
{
    std::map<int, std::string> names;
    // Turns the map round, from name to number into number to name, which also sorts the table by
    // number. If names share a number, the last one visited stays.
    for (const auto& [name, id] : Ovrin::UI::Skin::buildImageStringToIdMap()) names[id] = name;
    return names;
}

std::string images()
{
    std::string table = "<table>\n" + html::headings({"Resource Number", "Resource ID"});
    for (const auto& [id, name] : image_names())
        table += "<tr>" + html::cell(std::to_string(id)) + html::cell(name) + "</tr>\n";
    return table + "</table>\n";
}

std::string classes()
{
    std::string content;
    for (int id : Component::allComponentIds()) {
        const Component component = Component::componentById(id);
        content += "<p><b>" + std::string(component.name()) + " / " + std::to_string(id) +
                   "</b></p>\n<table>\n" + html::headings({"Property", "Skin Property XML", "Doc"});
        for (int property : component.acceptedProperties()) {
            std::string names;
            // Puts a slash between names that mean the same property: "a" and "b" become "a / b ",
            // and a single name stands without one.
            for (const auto name : component.propertyXmlNames(property))
                names += (names.empty() ? "" : "/ ") + std::string(name) + " ";
            content += "<tr>" + html::cell(Component::propertyEnumToString(property)) + html::cell(names) +
                       html::cell(html::text(component.propertyHelpText(property))) + "</tr>\n";
        }
        content += "</table>\n";
    }
    return content;
}

std::string properties_of(const Ovrin::UI::Skin::Control& control)
{
    const auto names = image_names();
    std::string text;
    // Copied into an ordered map, so that the properties are listed by key. Position and size are
    // passed over, as the geometry column shows them.
    for (const auto& [key, value] : std::map(control.allprops.begin(), control.allprops.end())) {
        if (key == "x" || key == "y" || key == "w" || key == "h") continue;
        text += html::text(key + ": " + value);
        // A background given by number gets the name of its image in brackets. Text that isn't a
        // number is looked up as -1, and a number without a name adds nothing.
        if (key == "bg_id")
            if (const auto image = names.find(read_int(value).value_or(-1)); image != names.end())
                text += " (" + image->second + ")";
        text += "<br>\n";
    }
    return text;
}

std::string connectors(Ovrin::UI::Skin& skin)
{
    std::string table = "<table>\n" + html::headings({"Name", "Geometry (XxY+WxH)", "Class", "Properties"});
    for (const auto& id : Connector::allConnectorIDs()) {
        const auto control = skin.findOrAddControl(Connector::connectorByID(id));
        // A control at 10, 20 with a size of 30 by 40 reads "10x20+30x40". The size is left out
        // only if neither width nor height is above 0.
        std::string place = std::to_string(control->x) + "x" + std::to_string(control->y);
        if (control->w > 0 || control->h > 0)
            place += "+" + std::to_string(control->w) + "x" + std::to_string(control->h);
        std::string kind = control->classname;
        // The base class is named only where it differs, so a built-in class isn't shown as its
        // own parent.
        if (kind != control->ultimateparentclassname) kind += " : " + control->ultimateparentclassname;
        table += "<tr>" + html::cell(html::text(id)) + html::cell(place) + html::cell(html::text(kind)) +
                 html::cell(properties_of(*control)) + "</tr>\n";
    }
    return table + "</table>\n";
}

std::string loaded_images(const OvrinBitmaps& bitmaps)
{
    std::string list = "<ul>\n";
    for (const auto& name : bitmaps.nameList()) list += "<li>" + html::text(name) + "</li>\n";
    return list + "</ul>\n";
}
}

std::string skinInspectorHtml(Ovrin::UI::Skin& skin, const OvrinBitmaps& bitmaps)
{
    // The words given to html::link and to section are pairs: rename both or neither.
    const std::string boxes =
        html::box("<ul>\n" + html::link("colors", "Color Database") + html::link("imageid", "Image IDs") +
                  html::link("classes", "Built-in Classes and their Properties") +
                  html::link("skinConnectors", "Skin Component Connectors") +
                  html::link("loadedImages", "Runtime Loaded Images") + "</ul>\n") +
        section("colors", "Color Database", colours(skin)) + section("imageid", "Image IDs", images()) +
        section("classes", "Built-in classes and their properties", classes()) +
        section("skinConnectors", "Skin Component Connectors", connectors(skin)) +
        section("loadedImages", "Runtime Loaded Images", loaded_images(bitmaps));
    return html::page("Ovrin Skin Inspector", "",
                      {.cell_border = "#CDCED4", .cell_padding = "2pt 4px", .heading_padding = "4pt"}, boxes);
}
