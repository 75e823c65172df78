#pragma once

#include <atomic>

// A word that threads share without waiting for each other, in a record that is copied as a whole. It costs
// what a plain word does, and tells nothing about the words around it.
template <class T> class SharedWord
{
public:
    SharedWord() = default;
    SharedWord(T value) : word(value) {}
    SharedWord(const SharedWord& other) : word(T(other)) {}
    SharedWord& operator=(const SharedWord& other) { return *this = T(other); }
    SharedWord& operator=(T value)
    {
        word.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const { return word.load(std::memory_order_relaxed); }

private:
    std::atomic<T> word{};
};
