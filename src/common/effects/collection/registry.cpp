/*
 * Holds the list of all members and derives the order of the menu from it. A member's id is its
 * position in the list, and nothing else records it, so moving or removing a row would make stored
 * patches name another member. The first call of strandel_menu_order sorts the ids by group and
 * display order and keeps the result; later calls return the same array. Both functions hand out
 * views of static data, which callers may keep until the program ends.
 */
#include "common/effects/collection/registry.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <string_view>
#include <tuple>

// clang-format off
static constexpr StrandelRegistration members[] = {
    // Patches store the position in this list: what is new comes last.
    {"Vorrel",               "Clipping",             10, collection::vorrel}, // 0
    {"Ravik",                "Dynamics",             20, collection::ravik},
    {"Glenmor",              "Dynamics",             30, collection::glenmor},
    {"Hexley",               "Dynamics",             40, collection::hexley},
    {"Quistor",              "Dynamics",             50, collection::quistor},
    {"Tessik",               "Saturation And More", 355, collection::tessik},
    {"Umbrith",              "Clipping",             70, collection::umbrith},
    {"Jasterel",             "Dynamics",             80, collection::jasterel},
    {"Brennow",              "Dynamics",             90, collection::brennow},
    {"Solvanne",             "Dynamics",            100, collection::solvanne},
    {"Ekrandi",              "Dynamics",            110, collection::ekrandi}, // 10
    {"Ovrin",                "Dynamics",            120, collection::ovrin},
    {"Drennic",              "Dynamics",            130, collection::drennic},
    {"Splenn",               "Lo-Fi",               140, collection::splenn},
    {"Lomtrin",              "Lo-Fi",               150, collection::lomtrin},
    {"Fennic",               "Lo-Fi",               160, collection::fennic},
    {"Ombrix",               "Lo-Fi",               170, collection::ombrix},
    {"Marrowin",             "Noise",               180, collection::marrowin},
    {"Nattrel",              "Lo-Fi",               190, collection::nattrel},
    {"Zimbrel",              "Noise",               200, collection::zimbrel},
    {"Amberlune",            "Noise",               210, collection::amberlune}, // 20
    {"Elvastra",             "Ambience",            220, collection::elvastra},
    {"Distra",               "Filter",              425, collection::distra},
    {"Fiorla",               "Ambience",            240, collection::fiorla},
    {"Aldrevan",             "Ambience",            250, collection::aldrevan},
    {"Ylvanor",              "Ambience",            260, collection::ylvanor},
    {"Zonterra",             "Saturation And More", 270, collection::zonterra},
    {"Korvath",              "Saturation And More", 280, collection::korvath},
    {"Parnel",               "Saturation And More", 290, collection::parnel},
    {"Kalvor",               "Saturation And More", 300, collection::kalvor},
    {"Gorvast",              "Saturation And More", 310, collection::gorvast}, // 30
    {"Lindqar",              "Saturation And More", 320, collection::lindqar},
    {"Veskel",               "Saturation And More", 330, collection::veskel},
    {"Pelloran",             "Saturation And More", 340, collection::pelloran},
    {"Hovvel",               "Saturation And More", 350, collection::hovvel},
    {"Ruvanth",              "Saturation And More", 360, collection::ruvanth},
    {"Tavrin",               "Saturation And More", 390, collection::tavrin},
    {"Fostrel",              "Saturation And More", 400, collection::fostrel},
    {"Tzarmo",               "Filter",              420, collection::tzarmo},
    {"NoOp (Was: Sorrance)", "Filter",              hidden_member, collection::no_op},
    {"Maravelle",            "Saturation And More", 380, collection::maravelle}, // 40
    {"Sulvane",              "Tape",                450, collection::sulvane},
    {"Belmarch",             "Tape",                460, collection::belmarch},
    {"Nebrin",               "Filter",              400, collection::nebrin},
    {"Tiraval",              "Saturation And More", 285, collection::tiraval},
    {"Yuldor",               "Dynamics",             46, collection::yuldor},
    {"Dunvask",              "Filter",              415, collection::dunvask},
    {"Clendor 1",            "Clipping",            113, collection::clendor},
    {"Clendor 2",            "Clipping",            114, collection::clendor2},
    {"Quorveth",             "Ambience",            227, collection::quorveth},
    {"Welkran",              "Ambience",            230, collection::welkran}, // 50
    {"Caldwyr",              "Ambience",            235, collection::caldwyr},
    {"Ismarde",              "Ambience",            265, collection::ismarde},
    {"Corvessa",             "Stereo",              440, collection::corvessa},
};
// clang-format on

std::span<const StrandelRegistration> strandel_registry()
{
    // The index into this span is the id, so it must not be sorted or filtered here; the menu has
    // its own order below.
    return members;
}

std::span<const int> strandel_menu_order()
{
    // Worked out once, at the first call, which C++ guards against threads that arrive together.
    // Being static, the array outlives the span that is returned.
    static const auto order = [] {
        const auto place = [](int id) {
            const StrandelRegistration& member = members[id];
            const bool hidden = member.display_order == hidden_member; // after the others of its group
            // As a string_view the group is compared by its text; a plain pointer would be
            // compared by address. Groups therefore come in alphabetical order, and a group
            // spelled differently becomes one of its own. The flag comes before the number because
            // -1 would otherwise put a hidden member first.
            return std::tuple(std::string_view(member.group), hidden, member.display_order);
        };
        std::array<int, std::size(members)> ids;
        std::iota(ids.begin(), ids.end(), 0);
        // The sort isn't stable, so members of one group need different display orders to have a
        // fixed place. The group "Filter" comes out as 43, 46, 38, 22, 39, for the orders 400,
        // 415, 420, 425 and hidden.
        std::ranges::sort(ids, {}, place);
        // Has to follow the sort, as place uses the ids as indices and -1 would read outside the
        // list. In "Filter" the 39 at the end becomes -1. The array keeps its full length, so
        // whoever walks it has to test for hidden_member before looking up an id.
        for (int& id : ids)
            if (members[id].display_order == hidden_member) id = hidden_member;
        return ids;
    }();
    return order;
}
