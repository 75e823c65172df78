#pragma once

#include "common/effects/collection/member.h"

#include <span>

namespace collection
{
// clang-format off
extern const DataSheet
    vorrel, ravik, glenmor, hexley, quistor, tessik, umbrith, jasterel, brennow, solvanne, ekrandi, ovrin,
    drennic, splenn, lomtrin, fennic, ombrix, marrowin, nattrel, zimbrel, amberlune, elvastra, distra,
    fiorla, aldrevan, ylvanor, zonterra, korvath, parnel, kalvor, gorvast, lindqar, veskel, pelloran, hovvel,
    ruvanth, tavrin, fostrel, tzarmo, no_op, maravelle, sulvane, belmarch, nebrin, tiraval, yuldor, dunvask,
    clendor, clendor2, quorveth, welkran, caldwyr, ismarde, corvessa;
// clang-format on
}

// One member of the collection as menus and patches know it.
struct StrandelRegistration
{
    const char* display_name;
    const char* group;
    int display_order; // within its group; hidden_member: in no menu
    const DataSheet& sheet;
};
constexpr int hidden_member = -1;

// In the order of their ids, which patches store.
std::span<const StrandelRegistration> strandel_registry();

// The ids in the order of the menu, with hidden_member in the place of one that isn't shown.
std::span<const int> strandel_menu_order();
