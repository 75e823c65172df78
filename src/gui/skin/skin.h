#pragma once

#include "common/layout/colors.h"
#include "common/layout/components.h"
#include "common/layout/connectors.h"
#include "gui/skin/bitmaps.h"

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class TiXmlElement;

namespace Ovrin::UI
{
inline constexpr const char* NoneClassName = "none"; // the class of controls that a skin hides

// How the editor looks: a folder with a skin.xml and images, read into colours, classes and placed controls.
// What the folder doesn't say is as built in. UI thread only.
class Skin
{
public:
    using Attributes = std::unordered_map<std::string, std::string>;

    // A control or label, as the skin places it. The controls of the window hold on to theirs.
    struct Control
    {
        enum Type
        {
            CONTROL,
            LABEL
        };

        int x = 0, y = 0, w = 0, h = 0; // in the window, in pixels at 100 %; -1: the control's own size
        Ovrin::Skin::Component defaultComponent;
        std::string ui_identifier; // of the connector whose place it takes
        Type type = CONTROL;
        std::string classname;
        std::string ultimateparentclassname; // the built-in class at the end of its classes: what to build
        Attributes allprops;
        bool parentResolved = false; // its place is in the window, no longer in its parent

        void copyFromConnector(const Ovrin::Skin::Connector&, int skin_version);
    };

    static constexpr int largest_side = 8192; // of a window, in pixels at 100 %

    // The folder's name ends with a separator, and so does that of the folder that it lies in.
    Skin(std::string root, std::string name);

    // Reads the folder again. Its images go into the store. False when it can't be used: the catalog's error
    // stream says why, and the skin stays as it was.
    bool reloadSkin(const std::shared_ptr<OvrinBitmaps>&);

    // ---- Colours, by id ("osc.waveform") or as text ("#FF9000"). What the skin doesn't set is as built in,
    // or the other colour where one is given.
    juce::Colour getColor(const std::string& id) const;
    juce::Colour getColor(const std::string& id, juce::Colour otherwise) const;
    juce::Colour getColor(const Ovrin::Skin::Color&) const;
    bool hasColor(const std::string& id) const;
    static juce::Colour colorFromHexString(const std::string& text);

    // ---- Properties and images of a control
    using Property = Ovrin::Skin::Component::Properties;
    std::optional<std::string> propertyValue(const std::shared_ptr<Control>&, Property) const;
    std::string propertyValue(const std::shared_ptr<Control>&, Property, const std::string& otherwise) const;

    CScalableBitmap* backgroundBitmapForControl(const std::shared_ptr<Control>&,
                                                const std::shared_ptr<OvrinBitmaps>&) const;

    // The sheet to draw over the background, in the same frames, while the mouse is over the control or over
    // its chosen value; none for most.
    enum HoverType
    {
        HOVER,
        HOVER_OVER_ON
    };
    CScalableBitmap* hoverBitmapOverlayForBackgroundBitmap(const CScalableBitmap* background,
                                                           const std::shared_ptr<OvrinBitmaps>&,
                                                           HoverType) const;

    // ---- Placed controls. An added one stands where it is built in, until its offsets are resolved.
    std::shared_ptr<Control> controlForUIID(const std::string& id) const;
    std::shared_ptr<Control> findOrAddControl(const Ovrin::Skin::Connector&);
    void resolveBaseParentOffsets(const std::shared_ptr<Control>&);

    std::string resourceName(const std::string& file) const;               // in the skin's folder
    static std::unordered_map<std::string, int> buildImageStringToIdMap(); // of the images linked in
    static constexpr std::string_view defaultImageIDPrefix = "DEFAULT/";   // of hover sheets in the store

    int version = 2;
    std::string root, name;
    std::string displayName, category, author;
    std::string authorURL; // only addresses of the web
    std::string bgimg;     // the window's background in the store; empty: MAIN_BG
    int szx = default_width, szy = default_height;
    std::vector<int> zoomLevels; // percent, ascending; empty: any
    std::vector<std::shared_ptr<Control>> controls;
    std::string colorLoop; // what is wrong with its colours, when that is new. Whoever shows it empties it

private:
    static constexpr int default_width = 904, default_height = 569;

    struct Place
    {
        int x = 0, y = 0;
    };
    bool read(OvrinBitmaps&);
    bool readHead(const TiXmlElement& skin);
    bool readControls(const TiXmlElement& group, const Place* user_group);
    std::shared_ptr<Control> readControl(const TiXmlElement&, const Place* user_group) const;
    void addBaseParents();
    bool readClasses(const TiXmlElement&);
    bool applyClasses(Control&) const;
    void readSettings(const TiXmlElement& globals);
    void readColors(const TiXmlElement& globals);
    void tellOfColorLoop(const std::string& id, const std::set<std::string>& visited);
    void readImages(const TiXmlElement& globals, OvrinBitmaps&) const;
    void readImageFolder(const std::string& folder, OvrinBitmaps&) const;
    void readMultiImage(const TiXmlElement&, const std::string& id, OvrinBitmaps&) const;

    std::unordered_map<std::string, Attributes> componentClasses;
    std::unordered_map<std::string, juce::Colour> colors;
    bool colorLoopTold = false; // nobody has to read it twice
};

// Texts of skins as settings; letter case doesn't matter.
bool parseSkinBool(const std::string&);
int parseSkinNumber(const std::string&, int otherwise = 0); // no further than the largest window reaches
int parseSkinFontStyle(const std::string&);                 // for getLatoAtSize
juce::Justification parseSkinTextAlign(const std::string&); // left unless it says otherwise
}
