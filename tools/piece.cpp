/*
 * Holds the music as tables of text and turns that text into timed notes. parts() gives the whole
 * arrangement and trial() a two-bar phrase set to be played with a patch chosen elsewhere. Both
 * hand out only text, which notes_of() reads phrase by phrase, using read_key() for each key.
 * Times count in sixteenths from the start of bar 1, with 16 to a bar, and know nothing of tempo
 * or samples.
 */
#include "piece.h"

#include <sstream>
#include <string>

namespace piece
{
std::span<const Part> parts()
{
    // Built at the first call and kept until the program ends, so the returned span stays valid.
    // Phrases of a part may overlap and then sound together: in "Sequences/Clockwork Garden" the
    // repeat from bar 5 still runs when the F4 of bar 7 enters.
    static const std::vector<Part> parts = {
        {"Effects/Four Bars Up", -0.5, 0., {{1, 1, "D2:64"}}},
        {"Effects/Moor Wind", -15., -0.2, {{1, 1, "A4:56"}}},
        {"Plucks/Nylon Moon",
         -1.,
         -0.2,
         {{1, 1, "D3:2 A3:2 E4:2 F4:2 A4:2? F4:2? E4:2 A3:2"},
          {2, 1, "D3:2 A3:2 E4:2 F4:2 C5:4! A4:4?"},
          {3, 1, "A#2:2 F3:2 C4:2 D4:2 A4:2? D4:2? C4:2 F3:2"},
          {4, 1, "C3:2 G3:2 D4:2 E4:2 G4:4! E4:4?"},
          {13, 1, "D3:1 A3:1 E4:1 F4:1 A4:1 C5:1 E5:10!"}}},
        {"Keys/Frozen Celesta",
         -3.,
         0.35,
         {{2, 1, "-:10 A5:2? E5:4?"}, {4, 1, "-:8 G5:2? D5:2? B5:4"}, {8, 1, "-:8 G5:2 E5:2 D5:4"}}},
        {"Pads/Slow North",
         -8.5,
         0.,
         {{3, 1, "A#2+F3+C4+D4:16 C3+G3+D4+E4:16"},
          {5, 1, "D3+A3+C4+F4:16 A#2+A3+D4+F4:16 F3+A3+C4+G4:16 C3+G3+D4+E4:16"},
          {9, 1, "D3+A3+C4+F4:16 A#2+A3+D4+F4:16 G2+A#3+D4+F4:16 A2+A3+D4+E4:8 A2+A3+C#4+E4:8"},
          {13, 1, "D2+A3+E4+F4:12"}},
         {{3., 5., 0, 60}, {9., 13., 20, 127}}},
        {"Sequences/Clockwork Garden",
         -4.,
         0.25,
         {{5, 2, "D4:16 A#3:16"}, {7, 1, "F4:16 C4:16"}, {9, 1, "D4:16 A#3:16 G3:16 A3:16"}},
         {{5., 12.9, 0, 110}}},
        {"Plucks/Kitchen Kalimba",
         -4.,
         -0.35,
         {{5, 1, "-:4 A5:2? F5:2 D5:4 C5:4"},
          {6, 1, "-:4 A5:2? F5:2 D5:4 A#4:4"},
          {7, 1, "-:4 G5:2? F5:2 C5:4 A4:4"},
          {8, 1, "-:4 G5:2? E5:2 C5:8"}}},
        {"Basses/Velvet Ladder",
         2.5,
         0.,
         {{5, 1, "D2:3! D2:1 -:2 D2:2 C2:1 D2:3 -:2 A1:2"},
          {6, 1, "A#1:3! A#1:1 -:2 A#1:2 A1:1 A#1:3 -:2 C2:2"},
          {7, 1, "F1:3! F1:1 -:2 F2:2 E2:1 F2:3 -:2 F1:2"},
          {8, 1, "C2:3! C2:1 -:2 C2:2 G1:1 C2:3 B1:2 C2:2"},
          {9, 1, "D2:3! D2:1 -:2 D3:2! C2:1 D2:3 -:2 A1:2"},
          {10, 1, "A#1:3! A#1:1 -:2 A#2:2! A1:1 A#1:3 -:2 F1:2"},
          {11, 1, "G1:3! G1:1 -:2 G2:2! F1:1 G1:3 -:2 G1:2"},
          {12, 1, "A1:3! A1:1 -:2 A2:2! G1:1 A1:3 C#2:2 E2:2"},
          {13, 1, "D1:8!"}},
         {{9., 13., 0, 70}}},
        {"Plucks/Neon Pluck",
         -4.,
         -0.3,
         {{7, 1, "-:3 C4+F4+A4:2 -:1 C4+F4+A4:1 -:5 C4+F4+G4:2 -:2"},
          {8, 1, "-:3 C4+E4+G4:2 -:1 C4+E4+G4:1 -:5 D4+E4+G4:2! -:2"},
          {9, 1, "-:3 D4+F4+A4:2 -:1 D4+F4+A4:1 -:5 C4+F4+A4:2 -:2"},
          {10, 1, "-:3 D4+F4+A4:2 -:1 D4+F4+A4:1 -:5 C4+F4+A4:2 -:2"},
          {11, 1, "-:3 D4+F4+A#4:2 -:1 D4+F4+A#4:1 -:5 D4+G4+A#4:2 -:2"},
          {12, 1, "-:3 D4+E4+A4:2 -:1 D4+E4+A4:1 -:1 C#4+E4+A4:2! -:2 E4+A4+C#5:4!"}}},
        {"Leads/Glass Comet",
         -1.,
         0.1,
         {{9, 1, "A4:6! G4:2 F4:4 E4:2 D4:2"},
          {10, 1, "F4:6! E4:2 D4:6 C4:2"},
          {11, 1, "D4:4 F4:4! A#4:6! A4:2"},
          {12, 1, "G4:4 A4:4 C#5:4! E5:4!"},
          {13, 1, "D5:12!"}},
         {{9.2, 9.4, 0, 50}, {13., 13.3, 30, 90}}},
        {"Leads/Rooftop Saws",
         -5.,
         0.,
         {{11, 1, "A#3+D4+G4:14 -:2"}, {12, 1, "A3+E4+A4:14! -:2"}, {13, 1, "D4+A4+D5:12!"}}},
        {"Percussion/Pocket Kit",
         3.5,
         0.,
         {{4, 1, "-:12 C4:1? C4:1 C4:1 C4:1!"},
          {5, 7, "A1:4! C4:3! A1:1? -:2 A1:2 C4:4!"},
          {12, 1, "A1:4! C4:3! A1:1? C4:1 A2:1 A2:1 F2:1 C4:1! C4:1 D2:1! D2:1!"},
          {13, 1, "A1:8!"}}},
        {"Percussion/Tin Weather",
         -8.,
         -0.25,
         {{5, 8, "C6:1! C6:1? G5:1 C6:1? C6:1! C6:1? C5:2 C6:1! C6:1? G5:1 C6:1? C6:1! C6:1? C5:2"},
          {13, 1, "C3:8!"}}},
        {"Percussion/Mountain Drum", -1., 0., {{5, 1, "D2:8!"}, {9, 1, "D2:8!"}, {13, 1, "D2:8!"}}},
        {"Effects/Vault Door", -2., 0., {{13, 1, "D2:16!"}}},
    };
    return parts;
}

const Part& trial()
{
    // The first phrase fills both bars with bass (4 times 8 sixteenths), while the other two take
    // one bar each above it.
    static const Part part = {"",
                              0.,
                              0.,
                              {{1, 1, "A2:8 F2:8 C2:8 G2:8"},
                               {1, 1, "A3:2 E4:2! A4:2 C5:2! A3:2 F4:2! A4:2 C5:2!"},
                               {2, 1, "G3:2 E4:2! G4:2 E5:2! G3:2 D4:2! G4:2 D5:2!"}}};
    return part;
}

// "C#4", with middle C as C4.
static int read_key(const std::string& name)
{
    // Semitones above C, indexed by letter from A to G.
    static constexpr int classes[] = {9, 11, 0, 2, 4, 5, 7};
    // "C#4" gives 0 + 1 + 12 * 5 = 61 and "A#2" gives 9 + 1 + 12 * 3 = 46. Only sharps are known,
    // and the octave must be one digit at the end.
    return classes[name.at(0) - 'A'] + (name[1] == '#') + 12 * (name.back() - '0' + 1);
}

std::vector<Note> notes_of(const Phrase& phrase)
{
    std::vector<Note> notes;
    // Bar 5 starts at sixteenth 64.
    double time = (phrase.bar - 1) * 16.;
    // The time runs on through the repeats instead of being set anew, so a repeated phrase has to
    // fill whole bars or its repeats drift off the bar lines.
    for (int n = 0; n < phrase.times; ++n) {
        std::istringstream rest(phrase.notes);
        // From "C4+F4+A4:2! -:2" the first round takes "C4+F4+A4" as keys and "2!" as length.
        // Skipping blanks first keeps them out of the key names; at the end of the text the read
        // fails and ends the loop.
        for (std::string keys, length; std::getline(rest >> std::ws, keys, ':') && rest >> length;) {
            const int velocity = length.back() == '!' ? 118 : length.back() == '?' ? 62 : 90;
            // A rest becomes an empty chord: no note is added, but the time still moves on below.
            std::istringstream chord(keys == "-" ? "" : keys);
            // Keys of a chord share start, length and velocity. std::stod stops at the mark, so
            // "4!" is 4.
            for (std::string key; std::getline(chord, key, '+');)
                notes.push_back({time, std::stod(length), read_key(key), velocity});
            time += std::stod(length);
        }
    }
    return notes;
}
}
