/*
 * Holds file_in_folder and category_folder to the rules of Windows for names: forbidden
 * characters, reserved devices, trailing dots and spaces, and letters whose case doesn't count.
 */
#include "common/storage/file_names.h"

#include "../../support/temporary_folder.h"

#include <gtest/gtest.h>

TEST(FileNames, AreThoseThatWindowsTakes)
{
    const TemporaryFolder folder;
    for (const char* name : {"Why?", "Bells: low", "AUX", "com1.5", "..."})
        EXPECT_EQ(file_in_folder(folder.path(), name, ".fxp"), std::nullopt) << name;
    // AUX is reserved only as the whole stem, and dots are no longer at the end once .fxp follows.
    EXPECT_EQ(file_in_folder(folder.path(), "Auxiliary...", ".fxp"), folder / "Auxiliary....fxp");
}

TEST(FileNames, OfCategoriesMeanTheFolderThatIsThere)
{
    const TemporaryFolder folder;
    folder.write("Leads/Größe/Saw.fxp", "");
    EXPECT_EQ(category_folder(folder.path(), "leads.\\GRÖßE "), folder / "Leads/Größe");
    EXPECT_EQ(category_folder(folder.path(), "Pads."), folder / "Pads");
}
