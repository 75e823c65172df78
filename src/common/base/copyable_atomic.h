#pragma once

#include <atomic>

// An atomic in a record that is copied as a whole.
template <class T> class CopyableAtomic : public std::atomic<T>
{
public:
    using std::atomic<T>::atomic;
    using std::atomic<T>::operator=;
    CopyableAtomic(const CopyableAtomic& other) : std::atomic<T>(other.load()) {}
    CopyableAtomic& operator=(const CopyableAtomic& other)
    {
        this->store(other.load());
        return *this;
    }
};
