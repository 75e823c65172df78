#pragma once

#include "gui/skin/skin.h"
#include "platform/files.h"

#include <map>
#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

class OvrinStorage;

// The skins that are installed, for all windows of the process. UI thread only.
class SkinCatalog
{
public:
    enum RootType
    {
        UNSPECIFIED,
        FACTORY,
        USER
    };

    // A skin folder. Both names end with a separator.
    struct Entry
    {
        RootType rootType = UNSPECIFIED;
        std::string root, name;
        std::string displayName, category; // for menus

        bool operator==(const Entry& other) const { return root == other.root && name == other.name; }
    };

    static SkinCatalog& get();

    void rescanForSkins(const OvrinStorage&);   // among the files that it knows
    const std::vector<Entry>& availableSkins(); // by display name
    const Entry& defaultEntry() const { return factoryDefault; }

    // One object for each folder, for as long as the process runs. It may still have to be read.
    std::shared_ptr<Ovrin::UI::Skin> getSkin(const Entry&);
    std::shared_ptr<Ovrin::UI::Skin> defaultSkin(const OvrinStorage&); // the user's choice for new windows

    // Why skins couldn't be read, a line each. Whoever shows it empties it.
    static std::ostringstream errorStream;

private:
    bool isWhereExpected(const OvrinStorage&);

    std::vector<Entry> skins;
    bool areNamed = false; // and in order
    Entry factoryDefault;
    bool missingDefaultShown = false;

    using Names = std::pair<std::string, std::string>;                         // of the skin and its category
    using File = std::pair<std::string, std::optional<platform::FileVersion>>; // with its folder
    std::map<File, Names> names;
    std::map<std::pair<std::string, std::string>, std::shared_ptr<Ovrin::UI::Skin>> cache; // by root and name
};
