/*
 * Puts a host's flat context menu, in which flags mark where groups begin and end, through
 * vst3::add_entries and checks the nested Menu that comes out. The fake menu is also the target of
 * its own items, so an entry's action ends in executeMenuItem, which keeps the tag in chosen. The
 * nested result is compared as one line of text.
 */
#include "host_objects.h"
#include "vst3/host_menu.h"
#include "vst3/text.h"

#include <gtest/gtest.h>

#include <vector>

using namespace Steinberg;
using host::HostObject;
using Item = Vst::IContextMenuItem;

namespace
{
class HostMenu final : public HostObject<Vst::IContextMenu>, public HostObject<Vst::IContextMenuTarget>
{
public:
    std::vector<std::pair<const char*, int32>> items; // name and flags; the tag is the index
    int32 chosen = -1;

    int32 PLUGIN_API getItemCount() override { return int32(items.size()); }
    tresult PLUGIN_API getItem(int32 index, Item& item, Vst::IContextMenuTarget** target) override
    {
        const auto& [name, flags] = items[std::size_t(index)];
        vst3::write_text(name, item.name);
        item.flags = flags;
        item.tag = index;
        *target = this;
        return kResultOk;
    }
    tresult PLUGIN_API addItem(const Item&, Vst::IContextMenuTarget*) override { return kResultFalse; }
    tresult PLUGIN_API removeItem(const Item&, Vst::IContextMenuTarget*) override { return kResultFalse; }
    tresult PLUGIN_API popup(UCoord, UCoord) override { return kResultFalse; }
    tresult PLUGIN_API executeMenuItem(int32 tag) override
    {
        chosen = tag;
        return kResultOk;
    }
};

std::string as_text(const Menu& menu)
{
    std::string text;
    // A dash is a separator, ! a ticked entry, ? a disabled one, and brackets hold a submenu.
    for (const Menu& entry : menu.entries) {
        text += entry.separator ? "-" : entry.text;
        if (entry.ticked) text += "!";
        if (!entry.enabled) text += "?";
        if (!entry.entries.empty()) text += "(" + as_text(entry) + ")";
        text += " ";
    }
    return text;
}
}

TEST(HostMenu, ComesIntoOurs)
{
    HostMenu host;
    host.items = {{"End", Item::kIsGroupEnd}, // of nothing
                  {"-  Show", 0},
                  {"Link", Item::kIsGroupStart},
                  {"Knob", Item::kIsChecked},
                  {"More", Item::kIsGroupStart},
                  {"Deep", Item::kIsDisabled},
                  {"", Item::kIsGroupEnd},
                  {"", Item::kIsSeparator},
                  {"", Item::kIsGroupEnd},
                  {"Last", 0}};
    Menu menu;
    vst3::add_entries(menu, IPtr<Vst::IContextMenu>(&host));
    // Link and More show no ?, though kIsGroupStart includes the disabled bit; the ends of both
    // groups leave no dash, though kIsGroupEnd includes the separator bit.
    EXPECT_EQ(as_text(menu), "- Show Link(Knob! More(Deep? ) - ) Last ");
    menu.entries.back().action();
    // Last sits at index 9 of the flat list, and that tag has to survive the nesting.
    EXPECT_EQ(host.chosen, 9);
}
