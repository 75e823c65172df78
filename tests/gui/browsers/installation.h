/*
 * Gives a test a temporary data and user folder, starts a storage in them and gathers logged
 * messages in a list. The folder and the list belong to this object, so it must outlive each
 * storage it starts.
 */
#pragma once

#include "../../support/temporary_folder.h"
#include "../support/menu_text.h"
#include "common/storage/storage.h"
#include "platform/dialogs.h"

#include <string>
#include <vector>

// An instance with folders of its own, whose menus and errors are read instead of shown.
struct Installation : OpenedMenu
{
    TemporaryFolder folder;
    std::vector<std::string> messages;

    Installation()
    {
        folder.write("data/paramdocumentation.xml", "<param-doc/>");
        // The log is shared by the process and now refers to this object, so the destructor has to
        // take it back.
        PlatformDialogs::set_log([this](auto& message, auto&) { messages.push_back(message); });
    }
    ~Installation() { PlatformDialogs::set_log({}); }

    std::unique_ptr<OvrinStorage> start() const
    {
        return std::make_unique<OvrinStorage>(
            OvrinStorage::Folders{(folder / "data/").string(), (folder / "user").string()});
    }
    std::vector<std::string> take_messages() { return std::exchange(messages, {}); }
};
