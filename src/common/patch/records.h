#pragma once

#include "common/parameters/parameter.h"
#include "common/wavetable/wavetable.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

// The records that a patch is made of. They live inside the patch and never move,
// so pointers into them stay good.

class ModulationSource;
class TiXmlElement;

inline constexpr int n_scenes = 2;
inline constexpr int n_oscs = 3;
inline constexpr int n_osc_params = 7;
inline constexpr int n_filters = 2;
inline constexpr int n_envelopes = 2;
inline constexpr int n_lfos_voice = 6;
inline constexpr int n_lfos = 12; // six for each voice, then six for the scene
inline constexpr int n_fx_slots = 8;
inline constexpr int n_fx_params = 12;
inline constexpr int n_macros = 8;
inline constexpr int n_modsources = 41;
inline constexpr int n_scene_params = 271;
inline constexpr int n_global_params = 113; // those with a per-block copy; "character" has none
inline constexpr int n_total_params = 656;
inline constexpr int first_lfo_source = 17;

// The names of the stored numbers.
// clang-format off
enum OscillatorType { ot_classic, ot_sine, ot_wavetable, ot_sample_hold, ot_audio_input, ot_fm3, ot_fm2, ot_window,
                      ot_modern, ot_string, ot_twist, ot_alias, n_osc_types };
enum EffectType { fxt_off, fxt_delay, fxt_reverb1, fxt_phaser, fxt_rotary, fxt_distortion, fxt_eq, fxt_freqshift,
                  fxt_conditioner, fxt_chorus, fxt_vocoder, fxt_reverb2, fxt_flanger, fxt_ring_modulator, fxt_strandel,
                  fxt_neuron, fxt_graphic_eq, fxt_resonator, fxt_tarn, fxt_exciter, fxt_ensemble, fxt_combulator,
                  fxt_nimbus, fxt_tape, fxt_treemonster, n_fx_types };
enum LfoShape { ls_sine, ls_triangle, ls_square, ls_saw, ls_noise, ls_sample_hold, ls_envelope, ls_step_sequencer,
                ls_mseg, ls_function };
enum LfoTrigger { lt_free_running, lt_note, lt_random_phase };
enum SceneMode { sm_single, sm_split, sm_dual, sm_channel_split };
enum PlayMode { pm_poly, pm_mono, pm_mono_single_trigger, pm_mono_fingered, pm_mono_single_trigger_fingered, pm_latch };
enum FilterConfiguration { fc_serial1, fc_serial2, fc_serial3, fc_dual1, fc_dual2, fc_stereo, fc_ring, fc_wide };
// clang-format on

struct ModulationRouting
{
    int source_id;
    int destination_id; // a global parameter's id, or the index among its scene's parameters
    float depth;
};

// Extra settings of an oscillator that are no parameters.
struct OscillatorExtraData
{
    int count = 0;
    float values[64] = {};
    // Feedback went one way only up to revision 12, and what hosts have automated since
    // then still means that.
    bool has_unipolar_feedback = false;
};

struct OscillatorStorage : CountedSetUserData
{
    Parameter type, octave, pitch;
    Parameter p[n_osc_params];
    Parameter keytrack, retrigger;
    Wavetable wt;
    char wavetable_display_name[256] = "";
    // For the next control step: another type, with settings of the factory configuration.
    std::atomic<int> pending_type{-1};
    std::atomic<const TiXmlElement*> pending_settings{nullptr};
    // Of controls that were moved since, whose meaning comes with the type; negative for the others.
    std::array<SharedWord<float>, n_osc_params> pending_positions = {-1.f, -1.f, -1.f, -1.f,
                                                                     -1.f, -1.f, -1.f};
    OscillatorExtraData extra;

    // Of its wavetable: what the user called it, else its file's. Empty: a patch brought it without one.
    std::string wavetable_name() const;

    int count() const override { return wt.n_tables; }
    static bool plays_wavetable(int type) { return type == ot_wavetable || type == ot_window; }
    bool plays_wavetable() const { return plays_wavetable(type.value.i); }

    void request_type(int next) // -1 for the present one
    {
        if (pending_type.exchange(next) == next) return;
        pending_positions.fill(-1.f);
        if (plays_wavetable(next)) request_first_wavetable();
    }
    void request_first_wavetable() // where there is none
    {
        if (!wt.ready) wt.request.load_first();
    }

    // Before it gets new contents, which nothing that was chosen for the old ones may change any more.
    void drop_requests()
    {
        pending_settings = nullptr;
        request_type(-1);
        wt.request.cancel();
    }
};

struct FxStorage
{
    Parameter type;
    Parameter return_level; // used by the two send slots
    Parameter p[n_fx_params];
};

struct FilterStorage
{
    Parameter type, subtype, cutoff, resonance, envmod, keytrack;
};

struct WaveshaperStorage
{
    Parameter type, drive;
};

struct ADSRStorage
{
    Parameter attack, decay, sustain, release, attack_shape, decay_shape, release_shape, mode;
};

struct LFOStorage
{
    Parameter rate, shape, start_phase, magnitude, deform, trigmode, unipolar, delay, hold, attack, decay,
        sustain, release;
};

struct StepSequencerStorage
{
    float steps[16] = {};
    int loop_start = 0;
    int loop_end = 15;
    float shuffle = 0.f;
    std::uint64_t trigmask = 0; // three parts of 16 bits: both envelopes, filter envelope, amplitude envelope

    bool operator==(const StepSequencerStorage&) const = default;
};

struct MSEGStorage
{
    static constexpr int max_segments = 128;

    struct Segment
    {
        float duration = 0.f;
        float v0 = 0.f;
        float nv1 = 0.f;                                          // the next segment's v0
        float drag_duration = 0.f, drag_v0 = 0.f, drag_nv1 = 0.f; // the same while dragged, before any snap
        float cpduration = 0.f;
        float cpv = 0.f;
        float control_point_ratio = 0.5f;
        bool useDeform = true;
        bool invertDeform = false;
        int type = 0;

        bool operator==(const Segment&) const = default;
    };

    int endpointMode = 2; // 1: ends where it began
    int editMode = 0;     // 0 envelope, 1 LFO of length 1
    int loopMode = 2;
    int loopStart = -1, loopEnd = -1;
    int n_activeSegments = 0;
    std::array<Segment, max_segments> segments;

    // Derived by rebuild_cache
    float total_duration = 0.f;
    std::array<float, max_segments> segment_start_time{}, segment_end_time{};
    float envelope_loop_end_time = 0.f;
    float loop_duration = 0.f;

    float saved_envelope_duration = -1.f, saved_envelope_end_value = -2.f;
    float vSnapDefault = 0.25f, hSnapDefault = 0.125f;
    float vSnap = 0.f, hSnap = 0.f;
    float axisWidth = -1.f, axisStart = -1.f;

    bool operator==(const MSEGStorage&) const = default;
};

struct SceneStorage
{
    OscillatorStorage osc[n_oscs];
    Parameter pitch, octave, fm_depth, fm_switch, drift, noisecol, ktrkroot;

    struct MixerChannel
    {
        Parameter level, mute, solo, route;
    };
    enum MixerSource
    {
        mix_o1,
        mix_o2,
        mix_o3,
        mix_ring12,
        mix_ring23,
        mix_noise,
        n_mixer_sources
    };
    MixerChannel mixer[n_mixer_sources];
    Parameter level_pfg; // pre-filter gain

    Parameter vca_level, pbrange_dn, pbrange_up, vca_velsense, polymode, portamento, volume, pan, pan2;
    Parameter send_fx[2];
    FilterStorage filterunit[n_filters];
    Parameter f2_cf_is_offset, f2_link_resonance;
    WaveshaperStorage wsunit;
    ADSRStorage adsr[n_envelopes]; // amplitude, filter
    LFOStorage lfo[n_lfos];
    Parameter feedback, fb_config, f_balance, lowcut;

    std::vector<ModulationRouting> modulation_scene;   // sources evaluated once for the scene
    std::vector<ModulationRouting> modulation_voice;   // sources evaluated for every voice
    std::vector<ModulationSource*> modsources;         // by source id; the engine's
    std::array<bool, n_modsources> modsource_used{};   // runs this block
    std::array<bool, n_modsources> modsource_routed{}; // has a routing
    SharedWord<int> mono_voice_priority = 1;
};

struct PatchTuning
{
    bool tuning_stored = false;
    std::string tuning_contents;  // text of a Scala scale
    std::string mapping_contents; // text of a keyboard mapping
    std::string mapping_name;
};

// What a patch says of itself, beside its sound.
struct PatchDescription
{
    std::string name, category, author, comment;
    PatchTuning patch_tuning; // that it was made in
};

// What the engine plays with while a patch only carries it: filled in before a save, taken over after a load.
struct PerformanceState
{
    struct Macro
    {
        float value = 0.f; // -1 to 1 when bipolar, else 0 to 1
        bool bipolar = false;
    };

    Macro macros[n_macros];
    std::optional<float> modwheel[n_scenes]; // none: the wheel stays where it is
    int tuning_application_mode = 1;         // 0 after modulation, 1 at the MIDI input
};

// What a host's project keeps beside the patch.
struct DawExtraState
{
    struct EditorState
    {
        int instanceZoomFactor = -1; // percent
        int current_scene = 0, current_fx = 0;
        int current_osc[n_scenes] = {0, 0};
        int modsource = first_lfo_source;
        int modsource_editor[n_scenes] = {first_lfo_source, first_lfo_source};
        bool isMSEGOpen = false;
        bool mseg_state_populated = false;
        int mseg_time_edit_mode[n_scenes][n_lfos] = {};
    };

    bool populated = false;
    EditorState editor;                 // as of the last save
    std::optional<EditorState> on_show; // in a window since then: becomes the one above with the next save
    bool mpeEnabled = false;
    int mpePitchBendRange = -1;
    bool hasTuning = false;
    std::string tuningContents;
    bool hasMapping = false;
    std::string mappingContents, mappingName;
    bool tuningBypassed = false;
    std::map<int, int> midictrl_map;      // parameter -> controller
    std::map<int, int> customcontrol_map; // macro -> controller
    int monoPedalMode = 0;
    int oddsoundRetuneMode = 0;
};
