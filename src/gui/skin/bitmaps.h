#pragma once

#include "gui/skin/scalable_bitmap.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

// All images of one window: those linked in, by number (common/layout/image_list.h), and those of its skin,
// by the ids that it gives them. Making a store costs next to nothing: files are read when they are to be
// drawn.
class OvrinBitmaps
{
public:
    OvrinBitmaps();

    // Null when there is none. The store owns them.
    CScalableBitmap* getBitmap(int id) const;
    CScalableBitmap* getBitmapByStringID(const std::string& id) const; // letter case doesn't matter
    std::vector<std::string> nameList() const; // of the skin's images: their ids, then their files

    // Files of a skin. They replace what had the id.
    CScalableBitmap* loadBitmapByPathForID(const std::string& path, int id);
    CScalableBitmap* loadBitmapByPathForStringID(const std::string& path, const std::string& id);

    // Before they are drawn one by one, at a zoom in percent: looks at their files all at once.
    void prepare(float percent);

private:
    std::map<int, std::unique_ptr<CScalableBitmap>> by_id;
    std::map<std::string, std::unique_ptr<CScalableBitmap>> by_string_id;
    float prepared_zoom = 0.f;
    std::set<std::string> prepared_files;
};
