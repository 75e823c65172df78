#pragma once

#include "common/storage/storage.h"
#include "platform/dialogs.h"
#include "temporary_folder.h"

#include <string>
#include <vector>

// A folder for an instance that finds no files. What it has to say about that is kept.
struct EmptyInstallation : TemporaryFolder
{
    EmptyInstallation()
    {
        write("paramdocumentation.xml", "<param-doc/>");
        PlatformDialogs::set_log([this](auto& message, auto&) { messages.push_back(message); });
    }
    ~EmptyInstallation() { PlatformDialogs::set_log({}); }

    OvrinStorage::Folders folders() const { return {path().string() + "/", path().string() + "/"}; }

    std::vector<std::string> messages;
};
