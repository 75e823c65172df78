#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>

// Large zeroed memory as the system hands it out: pages cost nothing before they are touched, so an effect
// with megabytes of delay is there at once. Use it in place of arrays from some 64 kB on.
template <class T> class ZeroedArray
{
public:
    explicit ZeroedArray(std::size_t count = 0)
        : items(count ? static_cast<T*>(std::calloc(count, sizeof(T))) : nullptr), count(count)
    {
        if (count && !items) throw std::bad_alloc();
    }
    std::size_t size() const { return count; }
    T* data() { return items.get(); }
    const T* data() const { return items.get(); }
    T& operator[](std::size_t i) { return items.get()[i]; }
    const T& operator[](std::size_t i) const { return items.get()[i]; }

private:
    struct Free
    {
        void operator()(T* p) const { std::free(p); }
    };
    std::unique_ptr<T[], Free> items;
    std::size_t count;
};
