// Previous, next and random patches: these only choose an index of the list and ask for it.

#include "common/storage/file_list.h"
#include "engine/synthesizer.h"

#include <algorithm>

namespace
{
int step_around(int position, int count, bool next)
{
    if (next) return position + 1 < count ? position + 1 : 0;
    return position > 0 ? position - 1 : count - 1;
}
}

void OvrinSynthesizer::jog_category(bool next)
{
    const auto patches = storage.patch_list();
    const FileList& list = *patches;
    const int count = int(list.category.size());
    if (count == 0) return;

    int category = current_category_id;
    if (category < 0 || category >= count)
        category = list.category_ordering[0];
    else {
        const int start = list.category[category].order;
        int position = start;
        do {
            position = step_around(position, count, next);
            category = list.category_ordering[position];
        } while (list.category[category].number_of_patches_in_category == 0 && position != start);
    }
    current_category_id = category;

    const auto first = std::find_if(list.ordering.begin(), list.ordering.end(),
                                    [&](int id) { return list.entries[id].category == category; });
    if (first != list.ordering.end()) request_patch(*first);
}

void OvrinSynthesizer::jog_patch(bool next, bool stay_in_category)
{
    const auto patches = storage.patch_list();
    const FileList& list = *patches;
    const int count = int(list.entries.size());
    if (patch_id_queue >= 0 || count == 0) return;

    const int present = patch_id;
    if (present < 0 || present >= count) {
        const int category = list.category_ordering[0];
        const auto first = std::find_if(list.ordering.begin(), list.ordering.end(),
                                        [&](int id) { return list.entries[id].category == category; });
        current_category_id = category;
        if (first != list.ordering.end()) request_patch(*first);
        return;
    }

    // The display order is by name over all categories, so the walk passes entries of others.
    int category = list.entries[present].category;
    int position = list.entries[present].order;
    do {
        const bool at_end = next ? position >= count - 1 : position <= 0;
        if (at_end && !stay_in_category) {
            jog_category(next);
            category = current_category_id;
        }
        position = step_around(position, count, next);
    } while (list.entries[list.ordering[position]].category != category);
    request_patch(list.ordering[position]);
}

void OvrinSynthesizer::select_random_patch()
{
    const int count = int(storage.patch_list()->entries.size());
    if (patch_id_queue >= 0 || count == 0) return;
    request_patch(int(rand15() * 32768u + unsigned(rand15())) % count);
}
