#pragma once

#include <filesystem>
#include <string>

// A shared library that may be installed on the system, bound at run time by the names of its functions.
namespace platform
{
class Library
{
public:
    // Looks for the name with the system's own prefix and ending in its usual library folders.
    explicit Library(const char* name);
    explicit Library(const std::filesystem::path& file, std::string* why_not = nullptr);
    ~Library();
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    explicit operator bool() const { return handle != nullptr; }

    // Sets the pointer to the function of that name, null when there is none.
    template <class Function> void bind(Function*& function, const char* name) const
    {
        function = reinterpret_cast<Function*>(find(name));
    }

private:
    using AnyFunction = void (*)();
    AnyFunction find(const char* name) const;

    void* handle = nullptr;
};
}
