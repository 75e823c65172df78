/*
 * Loads the default skin from the factory data and checks that its images and their hover variants
 * can be read. It goes through the map of image names, which also tells which name lacks its image
 * when the test fails.
 */
#include "gui/skin/artwork.h"
#include "skin_folder.h"

#include <gmock/gmock.h>

using namespace testing;
using Ovrin::UI::Skin;

// Every image is there, and so are those for the mouse over it.
TEST(DefaultSkin, IsWhole)
{
    // The stream is shared by all skins, so leftovers of earlier tests must go first.
    SkinCatalog::errorStream.str({});
    const auto bitmaps = std::make_shared<OvrinBitmaps>();
    Skin skin(FACTORY_DATA, "default.ovrin-skin/");
    ASSERT_TRUE(skin.reloadSkin(bitmaps));
    EXPECT_EQ(SkinCatalog::errorStream.str(), "");
    EXPECT_EQ(skin.version, 2);
    EXPECT_FALSE(skin.hasColor("lfo.waveform.background"));

    int sheets = 0;
    for (const auto& [name, id] : Skin::buildImageStringToIdMap()) {
        SCOPED_TRACE(name);
        const Artwork& image = Artwork::linked_in(id);
        ASSERT_TRUE(image.is_readable());
        for (auto type : {Skin::HOVER, Skin::HOVER_OVER_ON})
            if (const auto* hover =
                    skin.hoverBitmapOverlayForBackgroundBitmap(bitmaps->getBitmap(id), bitmaps, type)) {
                EXPECT_TRUE(Artwork::from_file(hover->fileName()).is_readable());
                ++sheets;
            }
    }
    // A missing hover image is simply skipped above, so only this count reveals that one was lost.
    EXPECT_EQ(sheets, 64);
    for (const char* overlay : {"TEMPOSYNC_HORIZONTAL_OVERLAY", "TEMPOSYNC_VERTICAL_OVERLAY"})
        EXPECT_TRUE(Artwork::from_file(bitmaps->getBitmapByStringID(overlay)->fileName()).is_readable());
}
