/*
 * Owns one run of pages and frees it with the object; it can be moved but not copied. No
 * constructor or destructor of T is run, so zero bytes have to be a valid T.
 */
#pragma once

#include "platform/memory.h"

#include <cstddef>
#include <new>
#include <utility>

// Large zeroed memory for delay lines and the like of effects. It takes a while to get.
template <class T> class ZeroedArray
{
public:
    explicit ZeroedArray(std::size_t count = 0) : count(count)
    {
        if (count == 0) return;
        items = static_cast<T*>(platform::allocate_pages(count * sizeof(T)));
        if (!items) throw std::bad_alloc();
    }
    ZeroedArray(ZeroedArray&& other) noexcept
        : items(std::exchange(other.items, nullptr)), count(std::exchange(other.count, 0))
    {
    }
    ZeroedArray& operator=(ZeroedArray&& other) noexcept
    {
        // The old memory goes to other and is freed along with it.
        std::swap(items, other.items);
        std::swap(count, other.count);
        return *this;
    }
    // An empty array passes null and 0.
    ~ZeroedArray() { platform::free_pages(items, count * sizeof(T)); }

    std::size_t size() const { return count; }
    T* data() { return items; }
    const T* data() const { return items; }
    T& operator[](std::size_t i) { return items[i]; }
    const T& operator[](std::size_t i) const { return items[i]; }

private:
    T* items = nullptr;
    std::size_t count;
};
