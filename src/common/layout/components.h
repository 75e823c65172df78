/*
 * Describes the kinds of controls in a skin through a small handle that points to one row of a
 * constant table. Get a handle from componentById, then ask it which properties it accepts and
 * what they are called in XML. Copies are cheap and share the row.
 */
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Ovrin::Skin
{
struct ComponentInfo;

// A class of controls that the editor can place, with the properties that skins may set on it.
class Component
{
public:
    // Must stay without gaps: the first and last values bound loops and checks, and the distance
    // from X picks the name.
    enum Properties
    {
        X = 1001,
        Y,
        W,
        H,
        BACKGROUND,
        HOVER_IMAGE,
        HOVER_ON_IMAGE,
        IMAGE,
        ROWS,
        COLUMNS,
        FRAMES,
        FRAME_OFFSET,
        DRAGGABLE_HSWITCH,
        NUMBERFIELD_CONTROLMODE,
        BACKGROUND_COLOR,
        FRAME_COLOR,
        SLIDER_TRAY,
        HANDLE_IMAGE,
        HANDLE_HOVER_IMAGE,
        HANDLE_TEMPOSYNC_IMAGE,
        HANDLE_TEMPOSYNC_HOVER_IMAGE,
        HIDE_SLIDER_LABEL,
        CONTROL_TEXT,
        FONT_SIZE,
        FONT_STYLE,
        TEXT,
        TEXT_ALIGN,
        TEXT_ALL_CAPS,
        TEXT_COLOR,
        TEXT_HOVER_COLOR,
        TEXT_HOFFSET,
        TEXT_VOFFSET,
        GLYPH_PLACEMENT,
        GLYPH_W,
        GLYPH_H,
        GLYPH_ACTIVE,
        GLYPH_IMAGE,
        GLYPH_HOVER_IMAGE,
    };

    // The distance from UNKNOWN is the row in the table, so a new id needs its row at the same
    // position.
    enum Id
    {
        UNKNOWN = 100000,
        CHSwitch2,
        COvrinSlider,
        CSwitchControl,
        FilterSelector,
        CLFOGui,
        COSCMenu,
        CFXMenu,
        CNumberField,
        CVuMeter,
        CUSTOM,
        GROUP,
        LABEL,
    };

    Component() = default;                  // none: accepts no property
    static Component componentById(int id); // UNKNOWN when there is none
    static std::vector<int> allComponentIds();
    static std::string propertyEnumToString(int property);

    // -1 for a default Component.
    int id() const;
    std::string_view name() const; // in skin files
    bool hasProperty(int property) const;
    std::span<const std::string_view> propertyXmlNames(int property) const; // the first one present counts
    std::string_view propertyHelpText(int property) const;
    std::vector<int> acceptedProperties() const; // ascending

    // Compares the rows' addresses; two default Components are equal.
    bool operator==(const Component& other) const { return info == other.info; }

private:
    explicit Component(const ComponentInfo* info) : info(info) {}

    // Not owned; null means no component.
    const ComponentInfo* info = nullptr;
};
}
