#pragma once

#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "platform/dialogs.h"

#include "../support/disk_trouble.h"
#include "../support/temporary_folder.h"

#include <gmock/gmock.h>

#include <cstdint>
#include <cstring>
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
        messages_at_start = take_messages();
        return storage;
    }
    std::vector<std::string> take_messages()
    {
        const std::lock_guard lock(guard);
        return std::exchange(told, {});
    }

    // A wavetable file of 16-bit samples that are all the same.
    void write_wavetable(const std::string& name, std::int16_t sample, int size = 64, int count = 2) const
    {
        WavetableHeader header{{'m', 'o', 'w', 't'},
                               std::uint32_t(size),
                               std::uint16_t(count),
                               WavetableHeader::samples_are_int16};
        std::string text(sizeof header + header.data_bytes(), 0);
        std::memcpy(text.data(), &header, sizeof header);
        for (std::size_t at = sizeof header; at < text.size(); at += 2) std::memcpy(&text[at], &sample, 2);
        folder.write(name, text);
    }

    TemporaryFolder folder;
    std::vector<std::string> messages_at_start;

private:
    std::mutex guard; // the wavetable loader speaks from its own thread
    std::vector<std::string> told;
};
