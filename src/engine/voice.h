#pragma once

#include "common/dsp/block_size.h"
#include "common/dsp/ramp.h"
#include "common/filters/coefficient_maker.h"
#include "common/filters/quad_filter.h"
#include "common/oscillators/oscillator.h"
#include "common/patch/records.h"
#include "engine/midi_state.h"
#include "engine/modulation/adsr_envelope.h"
#include "engine/modulation/controller_source.h"
#include "engine/modulation/lfo_source.h"
#include "engine/modulation/modulation_source.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

class OvrinStorage;
class PlayedValues;

// One sounding note of one scene: three oscillators, their mixer, two envelopes and six LFOs. It renders into
// one lane of a group of four voices, which go through the filters together, and takes its filters' state
// back afterwards.
class OvrinVoice
{
public:
    struct Note
    {
        int key, velocity, channel;
        float detune;                   // semitones
        std::optional<int> glides_from; // a key
        const MidiChannelState* main_channel;
        const MidiChannelState* voice_channel;
        bool mpe;
    };

    enum FmRouting
    {
        fm_off,
        fm_2_to_1,
        fm_3_to_2_to_1,
        fm_both_to_1
    };
    // What the scene's switches choose for all its notes, from block to block.
    struct Setup
    {
        FilterStage filters{};
        int osc_type[n_oscs]{}, fm_routing = fm_off;
        // Which filters hear a source: by mute, solo and route.
        std::array<std::array<bool, n_filters>, SceneStorage::n_mixer_sources> opens{};
        bool operator==(const Setup&) const = default;
    };

    // Most of a voice, at its end, is for combs only.
    using DelayLine = float[largest_comb_line + comb_line_tail];
    static constexpr std::size_t comb_memory = 4 * sizeof(DelayLine);

    OvrinVoice(OvrinStorage&, const PlayedValues&, int scene, const Setup&, const Note&);
    OvrinVoice(const OvrinVoice&) = delete;

    // One block. Each voice renders what its filters get; then up to four of them become a group, which the
    // filter stage takes on, and at last they take back what belongs to them.
    void process_block();
    static void fill_group(QuadFilterState&, std::span<OvrinVoice* const>);
    static void take_from_group(const QuadFilterState&, std::span<OvrinVoice* const>);

    void follow_setup(bool other_filters); // which has changed under the note

    void let_go(int velocity); // the key is up, but a pedal may hold the note
    void release();
    void fast_release();                                          // makes room for another voice
    void slide_to(int key, int channel, const MidiChannelState&); // legato

    bool plays(int channel, int key) const { return note.channel == channel && note.key == key; }
    bool is_gated() const { return gate; }
    bool is_fast_released() const { return fast_released; }
    bool has_ended() const { return ended; }
    int age() const { return blocks; } // since the start
    int release_age() const { return released_blocks; }

private:
    alignas(16) static constexpr float silence[BLOCK_SIZE_OVERSAMPLED] = {};

    struct FilterUnit
    {
        alignas(16) float reg[QuadFilterUnitState::registers];
        std::int32_t position;
    };
    struct FilterSetup
    {
        int type = 0, subtype = 0;
        float joined = 1.f; // 0 to 1: a comb on its way into a sound that goes on already
        FilterCoefficientMaker maker;
    };

    float local(const Parameter& parameter) const { return local_values[parameter.scene_index].f; }
    int local_int(const Parameter& parameter) const { return local_values[parameter.scene_index].i; }
    bool local_on(const Parameter& parameter) const { return is_on(local_values[parameter.scene_index]); }

    bool plays_main_channel() const { return note.voice_channel == note.main_channel; }

    // voice.cpp: the control rate
    void connect_sources();
    void apply_own_sources();
    void update_control_data();
    void run_modulators();
    void modulate_local_values();
    void follow_channel();
    void update_levels();
    void fade_sources();
    void choose_oscillators();
    void update_output_gains();
    void update_stage();
    void let_combs_join();

    // voice_pitch.cpp
    float tuned(int key, float offset);
    float note_pitch();
    void update_pitch();
    void start_glide(float way);
    float glide_rest() const;
    void advance_portamento();
    float oscillator_pitch(int osc) const;

    // voice_render.cpp
    void render_oscillators();
    void render_oscillator(int osc, const float* modulator);
    void mix(SceneStorage::MixerSource, float* left, float* right);
    void mix_ring(SceneStorage::MixerSource, int osc_a, int osc_b);
    void mix_noise();
    const float* heard_input(int i) const { return input_is_heard[i] ? input[i] : silence; }
    void prepare_filters();
    void start_filter(int unit);
    void copy_filter(int from, int to);
    void make_coefficients();
    int used_units() const { return is_wide ? 4 : 2; }

    alignas(16) float input[2][BLOCK_SIZE_OVERSAMPLED]; // to filter A and B; left and right in "Wide"
    bool input_is_heard[2];                             // else nothing was written there
    BlockLinearInterpolator levels[SceneStorage::n_mixer_sources][n_filters]; // of a source in each filter
    ParameterValue local_values[n_scene_params]; // the scene's, with this voice's modulation

    OvrinStorage& storage;
    const PlayedValues& played;
    SceneStorage& scene;
    const ParameterValue* scene_values;
    const Setup& setup;
    const int scene_index;
    Note note;

    // The note
    bool gate = true, fast_released = false, ended = false;
    int blocks = 0, released_blocks = 0;
    int release_velocity = 0;
    bool is_touched = true;      // the key is down
    MidiChannelState last_touch; // of the finger that has left

    // Pitch, in semitones
    float pitch = 0.f;        // with the gliding key
    float pitch_offset = 0.f; // without it
    float octave_size = 12.f;
    float glide_key = 0.f;
    float glide_way = 0.f;   // from the note to where its glide began
    float glide_phase = 1.f; // 1 and above: arrived
    float last_whole_step = 0.f;
    bool glide_retriggers = false;
    float mts_retuning = 0.f; // cached
    int mts_retuned_key = -1;

    // Sources of this voice
    std::array<ModulationSource*, n_modsources> modsources{};
    ModulationSource velocity_source, release_velocity_source, keytrack_source;
    ModulationSource frozen[4]; // random and alternate values, as they were when the note began
    ControllerModulationSource poly_aftertouch, pressure, timbre, mpe_bend;
    AdsrEnvelope amp_envelope, filter_envelope;
    LfoModulationSource lfos[n_lfos_voice];

    // Oscillators and mixer
    std::unique_ptr<Oscillator> osc[n_oscs];
    int osc_type[n_oscs] = {-1, -1, -1};
    std::array<bool, n_oscs> osc_runs{}; // heard, or needed by one that is
    bool audible[SceneStorage::n_mixer_sources] = {};
    int fade_blocks = 1; // to go, since the note began or something was switched
    float open[SceneStorage::n_mixer_sources][n_filters] = {}; // 0 to 1: on its way from or to each filter
    int fm_routing = fm_off;
    float noise_state[2][2] = {};

    // Filters
    float presence = 1.f; // 0 to 1: on its way through new ones
    bool has_new_filters = true, is_wide = false;
    FilterStageWords<float> stage{};
    FilterSetup filters[n_filters];
    FilterUnit units[4] = {};             // A, B, and their right channels in "Wide"
    alignas(16) DelayLine delay_lines[4]; // cleared when a comb is chosen
};
