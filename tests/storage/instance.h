#pragma once

#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "platform/dialogs.h"

#include "../support/disk_trouble.h"
#include "../support/temporary_folder.h"
#include "../support/wavetable_text.h"

#include <gmock/gmock.h>

#include <cstdint>
#include <memory>
#include <mutex>

// Instances with a data and a user folder of their own, and what they tell the user.
struct Instances : testing::Test
{
    Instances()
    {
        PlatformDialogs::set_sink(
            [this](PlatformDialogs::Kind, const std::string& message, const std::string& title) {
                const std::lock_guard lock(guard);
                told.push_back(title + ": " + message);
                return 1;
            });
    }
    ~Instances() override { PlatformDialogs::set_sink({}); }

    std::unique_ptr<OvrinStorage> start()
    {
        auto storage = std::make_unique<OvrinStorage>(
            OvrinStorage::Folders{.data = (folder / "data").string(), .user = (folder / "user").string()});
        storage->finish_wavetable_loads(); // and of all else that comes a little later
        messages_at_start = take_messages();
        return storage;
    }
    std::vector<std::string> take_messages()
    {
        const std::lock_guard lock(guard);
        return std::exchange(told, {});
    }

    void write_wavetable(const std::string& name, std::int16_t sample, int size = 64, int count = 2) const
    {
        folder.write(name, wavetable_text(sample, size, count));
    }

    TemporaryFolder folder;
    std::vector<std::string> messages_at_start;

private:
    std::mutex guard; // the wavetable loader speaks from its own thread
    std::vector<std::string> told;
};
