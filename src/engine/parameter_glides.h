#pragma once

#include "common/patch/records.h"
#include "engine/modulation/controller_source.h"

#include <array>

class OvrinStorage;
struct EditorSync;

// Parameters that follow a MIDI controller glide to its values. One that somebody else has moved meanwhile is
// left where it is. Audio thread only, or while that stands still.
class ParameterGlides
{
public:
    ParameterGlides(OvrinStorage&, EditorSync&);

    void start(int id, float normalised); // or go on, to this value
    void step();                          // one block
    void finish(); // nobody hears the rest of their way, but projects keep where it leads
    void forget(); // the parameters are another patch's

private:
    struct Glide
    {
        ControllerModulationSource source;
        int id = -1; // free below 0
        ParameterValue last_value{};
    };

    Parameter* parameter_of(const Glide&) const;

    OvrinStorage& storage;
    EditorSync& editor;
    std::array<Glide, 128> glides;
    bool any = false;
};
