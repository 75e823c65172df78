/*
 * Copies the items of a host's context menu into a menu of the program, turning the flat list into
 * nested submenus, and runs the host's target when an entry is chosen.
 */
#include "vst3/host_menu.h"

#include "vst3/text.h"

#include <vector>

using namespace Steinberg;
using Item = Vst::IContextMenuItem;

// Groups come as flat items, from a start to an end. Not every host minds that they match.
void vst3::add_entries(Menu& menu, const IPtr<Vst::IContextMenu>& offered)
{
    const int32 count = offered->getItemCount();
    if (count <= 0) return;
    menu.add_separator();
    std::vector<Menu*> groups = {&menu};
    for (int32 i = 0; i < count; ++i) {
        Item item{};
        Vst::IContextMenuTarget* target = nullptr;
        if (offered->getItem(i, item, &target) != kResultOk) continue;
        std::string name = read_text(item.name);
        // A leading dash goes, with the spaces after it: "- Copy" becomes "Copy", and a lone dash
        // leaves no name.
        if (name.starts_with('-')) name.erase(0, name.find_first_not_of(' ', 1));

        // All bits must match. The SDK's group end contains the separator's bit, so it has to be
        // tested before the separator.
        const auto is = [&](int32 flags) { return (item.flags & flags) == flags; };
        if (is(Item::kIsGroupStart))
            groups.push_back(&groups.back()->add_submenu(name));
        else if (is(Item::kIsGroupEnd)) {
            if (groups.size() > 1) groups.pop_back();
        }
        else if (is(Item::kIsSeparator))
            groups.back()->add_separator();
        else {
            // The entry holds references to offered and target, as it is chosen after this
            // function has returned.
            Menu& entry = groups.back()->add(
                name, [offered, target = IPtr<Vst::IContextMenuTarget>(target), tag = item.tag] {
                    if (target) target->executeMenuItem(tag);
                });
            entry.enabled = !is(Item::kIsDisabled);
            entry.ticked = is(Item::kIsChecked);
        }
    }
}
