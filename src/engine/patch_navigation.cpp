// Previous, next and random patches: these only choose an index of the list and ask for it.

#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "engine/patch_keeper.h"

#include <algorithm>

namespace
{
int step_around(int position, int count, bool next)
{
    if (next) return position + 1 < count ? position + 1 : 0;
    return position > 0 ? position - 1 : count - 1;
}

// The next category that has patches of its own. Without a present one (-1), the first.
int neighbour_category(const FileList& list, int present, bool next)
{
    const int count = int(list.category.size());
    const int start = present < 0 ? count - 1 : list.category[present].order;
    int position = start;
    do position = step_around(position, count, next || present < 0);
    while (list.category[list.category_ordering[position]].number_of_patches_in_category == 0 &&
           position != start);
    return list.category_ordering[position];
}

// -1: it has none.
int first_patch(const FileList& list, int category)
{
    const auto first = std::find_if(list.ordering.begin(), list.ordering.end(),
                                    [&](int id) { return list.entries[id].category == category; });
    return first == list.ordering.end() ? -1 : *first;
}
}

// From the patch that waits, if there is one: whoever presses twice gets two categories on.
void PatchKeeper::jog_category(bool next)
{
    const auto list = storage.patch_list();
    if (list->category.empty()) return;
    const auto waiting = change.waiting();
    const int present = list->category_of(waiting ? waiting->file.path : browsed_file());
    const int patch = first_patch(*list, neighbour_category(*list, present, next));
    if (patch >= 0) request(*list, patch);
}

void PatchKeeper::jog_patch(bool next, bool stay_in_category)
{
    const auto patches = storage.patch_list();
    const FileList& list = *patches;
    const int count = int(list.entries.size());
    if (waiting_patch() >= 0 || count == 0) return;

    const int present = list.find(browsed_file());
    if (present < 0) {
        request(list, first_patch(list, neighbour_category(list, -1, true)));
        return;
    }

    // The display order is by name over all categories, so the walk passes entries of others.
    int category = list.entries[present].category;
    int position = list.entries[present].order;
    // Alone there, it would only come again, without what was changed since.
    if (list.category[category].number_of_patches_in_category == 1) stay_in_category = false;
    do {
        const bool at_end = next ? position >= count - 1 : position <= 0;
        if (at_end && !stay_in_category) category = neighbour_category(list, category, next);
        position = step_around(position, count, next);
    } while (list.entries[list.ordering[position]].category != category);
    request(list, list.ordering[position]);
}

void PatchKeeper::select_random_patch()
{
    const int count = int(storage.patch_list()->entries.size());
    if (waiting_patch() >= 0 || count == 0) return;
    request(int(rand15() * 32768u + unsigned(rand15())) % count);
}
