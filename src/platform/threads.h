#pragma once

// Denormal numbers become zero while this object lives: they would slow every filter down. Results are rounded
// to the nearest and nothing traps, whatever the host has set. New threads set this for themselves.
class FlushDenormals
{
public:
    FlushDenormals();
    ~FlushDenormals();
    FlushDenormals(const FlushDenormals&) = delete;

private:
    unsigned long long previous;
};

namespace platform
{
// Called first by a thread that reads files or builds tables: it must never compete with the audio thread,
// whose priority it inherits when that thread started it. The name (at most 15 characters) is for debuggers.
void begin_background_thread(const char* name);
} // namespace platform
