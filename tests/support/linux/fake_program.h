#pragma once

#include "../temporary_folder.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>

// Puts a program of this name in front of the system's.
class FakeProgram
{
public:
    FakeProgram(const std::string& name, const std::string& script) : path(::getenv("PATH"))
    {
        std::filesystem::permissions(folder.write(name, "#!/bin/sh\n" + script),
                                     std::filesystem::perms(0755));
        ::setenv("PATH", (folder.path().string() + ":" + path).c_str(), 1);
    }
    ~FakeProgram() { ::setenv("PATH", path.c_str(), 1); }

    // What it left in a file beside itself.
    std::string wait_for(const std::string& name) const
    {
        for (int tries = 0; tries < 500 && !std::filesystem::exists(folder / name); ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return folder.read(name);
    }

private:
    TemporaryFolder folder;
    std::string path;
};
