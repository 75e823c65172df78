#pragma once

#include <csignal>
#include <filesystem>

// Disks that refuse to be written. Only POSIX systems let a program make them for itself: tests that need one
// are skipped on others.
#if __has_include(<sys/resource.h>)

#include <sys/resource.h>
#include <unistd.h>

constexpr bool disks_can_fail = true;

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

#else

constexpr bool disks_can_fail = false;

struct ReadOnly
{
    explicit ReadOnly(const std::filesystem::path&) {}
};

struct FullDisk
{
    explicit FullDisk(int) {}
};

#endif
