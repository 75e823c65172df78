#pragma once

#include "engine/midi_state.h"

class InstrumentParameters;
class OvrinStorage;
class SceneSources;
struct EditorSync;

// What MIDI controllers, bends and pressure move: modulation sources, the channels of MPE, and the parameters
// and macros that learned a controller. Audio thread only, or while that stands still.
class Controllers
{
public:
    Controllers(OvrinStorage&, SceneSources&, InstrumentParameters&, EditorSync&);

    void move(int channel, int controller, int value);
    void press(int channel, int value);
    void bend(int channel, int value);

    const MidiChannels& channels() const { return channel_state; }
    void release_pedals();
    void centre_channels();   // forgets their bends
    void follow_mpe_switch(); // which the user or a project may have turned

private:
    struct Zones // of MPE: which of them have members
    {
        bool lower = false, upper = false;
        bool any() const { return lower || upper; }
    };
    void set_zones(Zones);
    void configure(int channel, int value);
    void apply_learned(int controller_id, float value);
    void learn(int controller_id);

    OvrinStorage& storage;
    SceneSources& sources;
    InstrumentParameters& parameters;
    EditorSync& editor;
    MidiChannels channel_state;
    Zones zones; // as audio last saw them
};
