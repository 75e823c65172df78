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

// Instances with a data and a user folder of their own, and the errors that they tell.
struct Instances : testing::Test
{
    Instances()
    {
        PlatformDialogs::set_log([this](auto& message, auto& title) {
            const std::lock_guard lock(guard);
            told.push_back(title + ": " + message);
        });
    }
    ~Instances() override { PlatformDialogs::set_log({}); }

    std::unique_ptr<OvrinStorage> start()
    {
        auto storage = std::make_unique<OvrinStorage>(
            OvrinStorage::Folders{.data = (folder / "data").string(), .user = (folder / "user").string()});
        storage->finish_wavetable_loads(); // and of all else that comes a little later
        messages_at_start = take_messages();
        while (storage->messages.take()) {
        }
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
