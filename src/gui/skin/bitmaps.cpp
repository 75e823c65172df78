#include "gui/skin/bitmaps.h"

#include "common/base/text.h"
#include "gui/skin/skin.h"

#include <memory>

namespace
{
template <class Map> CScalableBitmap* find(const Map& bitmaps, const typename Map::key_type& id)
{
    const auto found = bitmaps.find(id);
    return found == bitmaps.end() ? nullptr : found->second.get();
}

template <class Pointer> CScalableBitmap* load(Pointer& bitmap, const std::string& path)
{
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

CScalableBitmap* OvrinBitmaps::loadBitmapByPathForID(const std::string& path, int id)
{
    return load(by_id[id], path);
}

CScalableBitmap* OvrinBitmaps::loadBitmapByPathForStringID(const std::string& path, const std::string& id)
{
    return load(by_string_id[lower_case(id)], path);
}
