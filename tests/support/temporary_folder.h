#pragma once

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include <stdlib.h>
#include <sys/resource.h>
#include <unistd.h>

// A folder of its own for one test, gone afterwards.
class TemporaryFolder
{
public:
    TemporaryFolder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "ovrin-test.XXXXXX").string();
        root = ::mkdtemp(name.data());
        std::filesystem::permissions(root, std::filesystem::perms(0777));
    }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(root, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;

    std::filesystem::path operator/(const std::filesystem::path& name) const { return root / name; }
    const std::filesystem::path& path() const { return root; }

    // Makes the folders that it needs.
    std::filesystem::path write(const std::filesystem::path& name, const std::string& text) const
    {
        std::filesystem::create_directories((root / name).parent_path());
        std::ofstream(root / name, std::ios::binary) << text;
        return root / name;
    }
    std::string read(const std::filesystem::path& name) const
    {
        std::ostringstream text;
        text << std::ifstream(root / name, std::ios::binary).rdbuf();
        return text.str();
    }
    std::size_t files() const
    {
        std::size_t count = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root))
            count += !entry.is_directory();
        return count;
    }

private:
    std::filesystem::path root;
};

// While it lives, this file or what lies in this folder can't be changed: not by root either.
class ReadOnly
{
public:
    explicit ReadOnly(const std::filesystem::path& path)
        : path(path), before(std::filesystem::status(path).permissions())
    {
        std::filesystem::permissions(path, std::filesystem::perms(0555));
        if (user == 0) (void)!::seteuid(65534);
    }
    ~ReadOnly()
    {
        if (user == 0) (void)!::seteuid(0);
        std::filesystem::permissions(path, before);
    }

private:
    std::filesystem::path path;
    std::filesystem::perms before;
    uid_t user = ::geteuid();
};

// While it lives, no file can grow beyond so many bytes, as on a disk that is full.
class FullDisk
{
public:
    explicit FullDisk(rlim_t bytes)
    {
        handler = std::signal(SIGXFSZ, SIG_IGN);
        ::getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small{bytes, before.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk()
    {
        ::setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handler);
    }

private:
    rlimit before;
    void (*handler)(int);
};
