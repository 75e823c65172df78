#pragma once

#include <span>
#include <vector>

// A short piece for several factory patches.
namespace piece
{
inline constexpr double tempo = 116.;

// Notes from a bar on, so many times. Each has its length in sixteenths, "D2:3", and may be a chord,
// "D4+A4:2". "-" is a rest; behind a length ! is an accent and ? a soft note.
struct Phrase
{
    int bar; // from 1
    int times;
    const char* notes;
};

// The modulation wheel on its way from one bar to another.
struct Swell
{
    double from_bar, to_bar;
    int from, to;
};

struct Part
{
    const char* patch;    // of the factory, as "Category/Name"
    double decibels, pan; // -1 left to 1 right
    std::vector<Phrase> phrases;
    std::vector<Swell> wheel = {};
};
std::span<const Part> parts();
const Part& trial(); // two bars for a patch that someone wants to hear

struct Note
{
    double start, length; // sixteenths from the beginning
    int key, velocity;
};
std::vector<Note> notes_of(const Phrase&);
}
