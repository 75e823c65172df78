/*
 * Saves patches under `Leads`, `leads` and `LEADS.`, one folder to Windows, which ignores case and
 * trailing dots in names.
 */
#include "../player.h"

#include "common/storage/file_list.h"

#include <gtest/gtest.h>

TEST(Patches, GoIntoTheCategoryThatWindowsTakesForTheSame)
{
    Player player;
    for (const auto& [name, category] : {std::pair("Saw", "Leads"), {"Square", "leads"}, {"Sine", "LEADS."}})
    {
        player.save(name, category);
        EXPECT_EQ(player.patch.category, "Leads");
    }
    EXPECT_EQ(player.synth.storage.patch_list()->category.size(), 1u);
}
