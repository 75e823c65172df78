/*
 * Keeps the images of one window in two maps, by number and by lower-case text, and hands out
 * plain pointers to what the maps own. Linked-in images are entered by the constructor, a skin's
 * files as they are loaded, and entering one reads nothing from disk. At a new zoom, prepare
 * collects the files for it from both maps, so that Artwork can look at them together.
 */
#include "gui/skin/bitmaps.h"

#include "common/base/text.h"
#include "gui/skin/artwork.h"
#include "gui/skin/skin.h"

#include <memory>
#include <utility>

namespace
{
template <class Map> CScalableBitmap* find(const Map& bitmaps, const typename Map::key_type& id)
{
    const auto found = bitmaps.find(id);
    return found == bitmaps.end() ? nullptr : found->second.get();
}

template <class Pointer> CScalableBitmap* load(Pointer& bitmap, const std::string& path)
{
    // The bitmap that had this id is destroyed here, so pointers to it that were handed out
    // earlier must not be used again.
    bitmap = std::make_unique<CScalableBitmap>(path);
    return bitmap.get();
}
}

OvrinBitmaps::OvrinBitmaps()
{
    for (const auto& [name, id] : Ovrin::UI::Skin::buildImageStringToIdMap())
        by_id[id] = std::make_unique<CScalableBitmap>(id);
}

CScalableBitmap* OvrinBitmaps::getBitmap(int id) const
{
    return find(by_id, id);
}

CScalableBitmap* OvrinBitmaps::getBitmapByStringID(const std::string& id) const
{
    return find(by_string_id, lower_case(id));
}

std::vector<std::string> OvrinBitmaps::nameList() const
{
    std::vector<std::string> names;
    for (const auto& [id, bitmap] : by_string_id) names.push_back(id);
    const auto add_files = [&](const auto& bitmaps) {
        for (const auto& [id, bitmap] : bitmaps)
            if (!bitmap->fileName().empty()) names.push_back(bitmap->fileName());
    };
    add_files(by_id);
    add_files(by_string_id);
    return names;
}

CScalableBitmap* OvrinBitmaps::loadBitmapByPathForID(const std::string& path, int id)
{
    return load(by_id[id], path);
}

CScalableBitmap* OvrinBitmaps::loadBitmapByPathForStringID(const std::string& path, const std::string& id)
{
    return load(by_string_id[lower_case(id)], path);
}

void OvrinBitmaps::prepare(float percent)
{
    if (percent == std::exchange(prepared_zoom, percent)) return;
    std::vector<std::string> paths;
    // Linked-in images give an empty path and are passed over. A path is listed only the first
    // time it turns up, even if several images or zooms share it.
    const auto add_files = [&](const auto& bitmaps) {
        for (const auto& [id, bitmap] : bitmaps)
            if (const std::string path = bitmap->fileFor(percent);
                !path.empty() && prepared_files.insert(path).second)
                paths.push_back(path);
    };
    add_files(by_id);
    add_files(by_string_id);
    Artwork::lookAtFiles(paths);
}
