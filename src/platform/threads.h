#pragma once

// Denormal numbers become zero while this object lives: they would slow every filter down.
// New threads set this for themselves.
class FlushDenormals
{
public:
    FlushDenormals();
    ~FlushDenormals();
    FlushDenormals(const FlushDenormals&) = delete;

private:
    unsigned previous;
};
