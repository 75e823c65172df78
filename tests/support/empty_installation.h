#pragma once

#include "common/storage/storage.h"
#include "platform/dialogs.h"
#include "temporary_folder.h"

#include <string>
#include <vector>

// A folder for an instance that finds no files. What it has to say about that is kept, and nobody is asked.
struct EmptyInstallation : TemporaryFolder
{
    EmptyInstallation()
    {
        write("paramdocumentation.xml", "<param-doc/>");
        PlatformDialogs::set_sink([this](auto, const std::string& message, const std::string&) {
            messages.push_back(message);
            return 1;
        });
    }
    ~EmptyInstallation() { PlatformDialogs::set_sink({}); }

    OvrinStorage::Folders folders() const { return {path().string() + "/", path().string() + "/"}; }

    std::vector<std::string> messages;
};
