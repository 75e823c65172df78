#pragma once

#include <string>
#include <vector>

enum class Source
{
    silence,
    voice,
    breath, // noise that passes the whole mouth, as in an h
    hiss    // noise that begins at teeth or lips
};

// What a mouth does for 25 ms.
struct Moment
{
    Source source = Source::silence;
    double loudness = 0.;           // dB; 0 is a vowel
    double formants[3] = {};        // Hz
    double cover = 0.;              // Hz above which lips, tongue or nose muffle a voice; 0 for an open mouth
    double centre = 0., width = 0.; // Hz, of a hiss
};

struct WordBank
{
    int bytes, frames; // what the words must take, to the last one
    struct Word
    {
        std::string name, phonemes;
    };
    std::vector<Word> words;
};
const std::vector<WordBank>& word_banks();

// The moments of each word, spoken as fast as the bank's frames ask for.
std::vector<std::vector<Moment>> pronounce(const WordBank&);
