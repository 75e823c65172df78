#pragma once

#include "common/dsp/block_size.h"
#include "engine/host_parameters.h"

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

struct DawExtraState;

// Where the host is in its song. Positions are quarter notes.
struct TimeData
{
    double song_position = 0.;
    double tempo = 120.; // not above 0: unknown
    int time_sig_numerator = 4;
    int time_sig_denominator = 4;
};

// The engine as the host's side of the plug-in sees it. Synthesizer ids are parameter ids 0 to 655, and
// first_macro_id + n for macro n.
class Instrument
{
public:
    static constexpr int first_macro_id = 20480;

    virtual ~Instrument() = default;

    // ---- One block. The owner writes the input side, calls process and reads the output side.
    alignas(16) float output[2][BLOCK_SIZE] = {};
    alignas(16) float sceneout[2][2][BLOCK_SIZE_OVERSAMPLED] = {}; // scene, channel; 32 samples of result
    alignas(16) float input[2][BLOCK_SIZE] = {};
    bool input_connected = false;
    bool renders_offline = false; // the host doesn't play the block, so that it may take its time
    TimeData time_data;
    virtual void process() = 0;

    // ---- Set-up
    virtual void set_host_name(const std::string&) = 0; // some hosts get no outputs for the scenes
    virtual bool extra_outputs_active() const = 0;
    virtual void set_samplerate(float) = 0;
    virtual void set_processing(bool active) = 0; // stopping ends all notes
    virtual void update_tempo() = 0;              // after time_data changed

    // ---- Notes, controllers and automation, on the audio thread between blocks. Values as in MIDI.
    virtual void play_note(int channel, int key, int velocity, float detune_cents) = 0;
    virtual void release_note(int channel, int key, int velocity) = 0;
    virtual void poly_aftertouch(int channel, int key, int value) = 0;
    virtual void channel_aftertouch(int channel, int value) = 0;
    virtual void channel_controller(int channel, int controller, int value) = 0;
    virtual void pitch_bend(int channel, int value) = 0; // -8192..8191
    virtual void all_notes_off() = 0;
    // way: the part of the way to this value that is gone by the end of the next block. What can't glide
    // changes at its end, or at once if the value is due already.
    virtual void automate_parameter(int synth_id, float normalised, float way = 1.f, bool is_due = false) = 0;

    // ---- Parameters, from any other thread of the host
    virtual HostParameters& host_parameters() = 0;
    // Another type of effect comes with a block. This waits for it: then its parameters have their names.
    virtual void finish_type_changes() = 0;

    // ---- State: the patch container with what the project adds
    virtual std::vector<std::byte> save_state() = 0;
    virtual void load_state(std::vector<std::byte>) = 0; // at once, also while audio runs
    virtual DawExtraState& daw_extra_state() = 0;
};

// The synthesizer of this program.
std::unique_ptr<Instrument> create_instrument();
