/*
 * Writes a skin.xml into a temporary folder and loads it, so that a test can state a skin in a few
 * lines. The same skin object is used for every read, so a test can see what a later read changes
 * or leaves alone.
 */
#pragma once

#include "../../support/temporary_folder.h"
#include "gui/skin/skin.h"
#include "gui/skin/skin_catalog.h"

#include <memory>
#include <string>

// A skin of a few lines.
struct SkinFolder : TemporaryFolder
{
    std::shared_ptr<OvrinBitmaps> bitmaps = std::make_shared<OvrinBitmaps>();
    std::shared_ptr<Ovrin::UI::Skin> skin =
        std::make_shared<Ovrin::UI::Skin>(platform::path_to_utf8(path() / ""), "Test.ovrin-skin/");

    SkinFolder() { SkinCatalog::errorStream.str({}); }

    // Why the skin.xml can't be used; empty when it can.
    std::string read(const std::string& skin_xml)
    {
        write("Test.ovrin-skin/skin.xml", skin_xml);
        // Emptied each time, so that the reason returned belongs to this read alone.
        SkinCatalog::errorStream.str({});
        return skin->reloadSkin(bitmaps) ? "" : SkinCatalog::errorStream.str();
    }
    std::string read(int version, const std::string& globals, const std::string& classes = {},
                     const std::string& controls = {})
    {
        return read("<ovrin-skin name='Test' version='" + std::to_string(version) + "'><globals>" + globals +
                    "</globals><component-classes>" + classes + "</component-classes><controls>" + controls +
                    "</controls></ovrin-skin>");
    }
};
