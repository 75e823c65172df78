#include "common/patch/parameter_list.h"

#include "common/base/numbers.h"
#include "common/layout/connectors.h"
#include "common/parameters/control_style.h"
#include "common/parameters/highest_choice.h"
#include "common/patch/patch.h"

#include <cassert>

namespace
{
static_assert(highest_choice(ct_oscillator_type) == n_osc_types - 1, "control_type_list.h has the range");
static_assert(highest_choice(ct_fx_type) == n_fx_types - 1, "control_type_list.h has the range");

using enum control_style::Bits;

constexpr bool modulated = true;
constexpr bool fixed = false;

struct Description
{
    const char* name;
    const char* label;
    int control_type;
    const char* connector; // place in the built-in layout
    bool modulatable = fixed;
    int style = plain;
    bool active = false; // not switched off in a new patch
};

// One parameter of a record. The record's place in the patch adds to its name and connector.
template <class Record> struct Row
{
    Parameter Record::*parameter;
    Description description;
};

// clang-format off

constexpr Description send_returns[] = {
    {"volume_FX1", "Send FX 1 Return", ct_amplitude, "global.fx1_return", modulated, horizontal},
    {"volume_FX2", "Send FX 2 Return", ct_amplitude, "global.fx2_return", modulated, horizontal},
};

constexpr Row<OvrinPatch> global_rows[] = {
    {&OvrinPatch::volume, "volume", "Global Volume", ct_decibel_attenuation_volume, "global.volume", modulated, horizontal | primary},
    {&OvrinPatch::scene_active, "scene_active", "Active Scene", ct_scene_select, "global.active_scene", fixed, horizontal},
    {&OvrinPatch::scenemode, "scenemode", "Scene Mode", ct_scene_mode, "global.scene_mode", fixed, horizontal | menu},
    {&OvrinPatch::splitkey, "splitkey", "Split Point", ct_split_point, "scene.splitpoint", fixed, horizontal | menu},
    {&OvrinPatch::fx_disable, "fx_disable", "FX Disable", ct_none, "global.fx_disable"},
    {&OvrinPatch::polylimit, "polylimit", "Polyphony Limit", ct_polyphony_limit, "scene.polylimit", fixed, horizontal | menu},
    {&OvrinPatch::fx_bypass, "fx_bypass", "FX Bypass", ct_fx_bypass, "global.fx_bypass", fixed, horizontal | menu},
};

constexpr Description character = {"character", "Character", ct_character, "global.character", fixed, menu};

constexpr Description fx_type = {"type", "FX Type", ct_fx_type, "fx.type", fixed, horizontal};
constexpr const char* fx_param_labels[n_fx_params] = {
    "Param 1", "Param 2", "Param 3", "Param 4", "Param 5", "Param 6",
    "Param 7", "Param 8", "Param 9", "Param 10", "Param 11", "Param 12"};

constexpr Row<SceneStorage> scene_pitch_rows[] = {
    {&SceneStorage::octave, "octave", "Octave", ct_octave, "scene.octave", fixed, horizontal | menu},
    {&SceneStorage::pitch, "pitch", "Pitch", ct_pitch_semitones, "scene.pitch", modulated, primary | semitones},
    {&SceneStorage::portamento, "portamento", "Portamento", ct_portamento_time, "scene.portamento", modulated, primary},
};

constexpr Row<OscillatorStorage> osc_rows[] = {
    {&OscillatorStorage::type, "type", "Type", ct_oscillator_type, "osc.type"},
    {&OscillatorStorage::octave, "octave", "Octave", ct_octave, "osc.octave", fixed, menu},
    {&OscillatorStorage::pitch, "pitch", "Pitch", ct_pitch_semitones_absolute, "osc.pitch", modulated, primary | semitones},
};

constexpr Row<OscillatorStorage> osc_switch_rows[] = {
    {&OscillatorStorage::keytrack, "keytrack", "Keytrack", ct_toggle_keytrack, "osc.keytrack"},
    {&OscillatorStorage::retrigger, "retrigger", "Retrigger", ct_toggle_retrigger, "osc.retrigger"},
};

constexpr Row<SceneStorage> scene_rows[] = {
    {&SceneStorage::polymode, "polymode", "Play Mode", ct_play_mode, "scene.playmode", fixed, menu},
    {&SceneStorage::fm_switch, "fm_switch", "FM Routing", ct_fm_routing, "scene.fmrouting"},
    {&SceneStorage::fm_depth, "fm_depth", "FM Depth", ct_decibel_fm_depth, "scene.fmdepth", modulated, primary},
    {&SceneStorage::drift, "drift", "Osc Drift", ct_percent_extendable, "scene.drift", modulated},
    {&SceneStorage::noisecol, "noisecol", "Noise Color", ct_percent_bipolar, "scene.noise_color", modulated, primary},
    {&SceneStorage::ktrkroot, "ktrkroot", "Keytrack Root Key", ct_midi_key, "scene.keytrack_root"},
    {&SceneStorage::volume, "volume", "Volume", ct_amplitude_volume, "scene.volume", modulated, primary},
    {&SceneStorage::pan, "pan", "Pan", ct_percent_bipolar, "scene.pan", modulated, primary},
    {&SceneStorage::pan2, "pan2", "Width", ct_percent_bipolar, "scene.width", modulated, primary},
};

constexpr Description sends[] = {
    {"send_fx_1", "Send FX 1 Level", ct_send_level, "scene.send_fx_1", modulated, primary},
    {"send_fx_2", "Send FX 2 Level", ct_send_level, "scene.send_fx_2", modulated, primary},
};

struct MixerSourceRow
{
    const char* name;
    const char *level, *mute, *solo, *route; // labels
};
constexpr MixerSourceRow mixer_sources[SceneStorage::n_mixer_sources] = {
    {"o1", "Osc 1 Level", "Osc 1 Mute", "Osc 1 Solo", "Osc 1 Route"},
    {"o2", "Osc 2 Level", "Osc 2 Mute", "Osc 2 Solo", "Osc 2 Route"},
    {"o3", "Osc 3 Level", "Osc 3 Mute", "Osc 3 Solo", "Osc 3 Route"},
    {"ring12", "Ring Modulation 1x2 Level", "Ring Modulation 1x2 Mute", "Ring Modulation 1x2 Solo", "Ring Modulation 1x2 Route"},
    {"ring23", "Ring Modulation 2x3 Level", "Ring Modulation 2x3 Mute", "Ring Modulation 2x3 Solo", "Ring Modulation 2x3 Route"},
    {"noise", "Noise Level", "Noise Mute", "Noise Solo", "Noise Route"},
};

constexpr Description pre_filter_gain = {"level_pfg", "Pre-Filter Gain", ct_decibel, "mixer.level_prefiltergain", modulated, primary};

constexpr Row<SceneStorage> scene_output_rows[] = {
    {&SceneStorage::pbrange_up, "pbrange_up", "Pitch Bend Up Range", ct_pitch_bend_range, "scene.pbrange_up", modulated, menu},
    {&SceneStorage::pbrange_dn, "pbrange_dn", "Pitch Bend Down Range", ct_pitch_bend_range, "scene.pbrange_dn", modulated, menu},
    {&SceneStorage::vca_level, "vca_level", "VCA Gain", ct_decibel, "scene.gain", modulated, primary},
    {&SceneStorage::vca_velsense, "vca_velsense", "Velocity > VCA Gain", ct_decibel_attenuation, "scene.velocity_sensitivity"},
    {&SceneStorage::feedback, "feedback", "Feedback", ct_percent_bipolar, "filter.feedback", modulated, primary},
    {&SceneStorage::fb_config, "fb_config", "Filter Configuration", ct_filter_configuration, "filter.config"},
    {&SceneStorage::f_balance, "f_balance", "Filter Balance", ct_percent_bipolar, "filter.balance", modulated, primary},
    {&SceneStorage::lowcut, "lowcut", "Highpass", ct_frequency_lowcut, "filter.highpass", modulated, primary},
};

constexpr Row<WaveshaperStorage> waveshaper_rows[] = {
    {&WaveshaperStorage::type, "ws_type", "Waveshaper Type", ct_waveshaper_type, "filter.waveshaper_type", fixed, menu},
    {&WaveshaperStorage::drive, "ws_drive", "Waveshaper Drive", ct_decibel_narrow_extend_two, "filter.waveshaper_drive", modulated, primary},
};

constexpr Row<FilterStorage> filter_rows[] = {
    {&FilterStorage::type, "type", "Type", ct_filter_type, "filter.type_"},
    {&FilterStorage::subtype, "subtype", "Subtype", ct_filter_subtype, "filter.subtype_"},
    {&FilterStorage::cutoff, "cutoff", "Cutoff", ct_frequency_audible_extendable, "filter.cutoff_", modulated, primary},
    {&FilterStorage::resonance, "resonance", "Resonance", ct_percent, "filter.resonance_", modulated, primary | horizontal},
    {&FilterStorage::envmod, "envmod", "FEG Mod Amount", ct_frequency_modulation, "filter.envmod_", modulated, primary},
    {&FilterStorage::keytrack, "keytrack", "Keytrack", ct_percent_bipolar, "filter.keytrack_", modulated},
};

// Filter 2 has these after its cutoff and after its resonance.
constexpr Description filter2_offset = {"f2_cf_is_offset", "Filter 2 Offset Mode", ct_toggle_filter2_offset, "filter.f2_offset_mode", fixed, linked};
constexpr Description filter2_link = {"f2_link_resonance", "Link Resonance", ct_toggle_link_resonance, "filter.f2_link_resonance", fixed, linked};

constexpr int envelope_slider = primary | light | vertical;
constexpr Row<ADSRStorage> envelope_rows[] = {
    {&ADSRStorage::attack, "attack", "Attack", ct_envelope_time, "attack", modulated, envelope_slider},
    {&ADSRStorage::attack_shape, "attack_shape", "Attack Shape", ct_attack_curve_shape, "attack_shape", fixed, menu},
    {&ADSRStorage::decay, "decay", "Decay", ct_envelope_time, "decay", modulated, envelope_slider},
    {&ADSRStorage::decay_shape, "decay_shape", "Decay Shape", ct_envelope_curve_shape, "decay_shape", fixed, menu},
    {&ADSRStorage::sustain, "sustain", "Sustain", ct_percent, "sustain", modulated, envelope_slider},
    {&ADSRStorage::release, "release", "Release", ct_envelope_time, "release", modulated, envelope_slider},
    {&ADSRStorage::release_shape, "release_shape", "Release Shape", ct_envelope_curve_shape, "release_shape", fixed, menu},
    {&ADSRStorage::mode, "mode", "Envelope Mode", ct_envelope_mode, "mode", fixed, menu},
};

constexpr Row<LFOStorage> lfo_rows[] = {
    {&LFOStorage::shape, "shape", "Type", ct_lfo_shape, "lfo.shape", modulated},
    {&LFOStorage::rate, "rate", "Rate", ct_lfo_rate_deactivatable, "lfo.rate", modulated, primary, true},
    {&LFOStorage::start_phase, "phase", "Phase / Shuffle", ct_percent, "lfo.phase", modulated},
    {&LFOStorage::magnitude, "magnitude", "Amplitude", ct_percent_unipolar_or_bipolar, "lfo.amplitude", modulated, primary},
    {&LFOStorage::deform, "deform", "Deform", ct_lfo_deform, "lfo.deform", modulated},
    {&LFOStorage::trigmode, "trigmode", "Trigger Mode", ct_lfo_trigger_mode, "lfo.trigger_mode", fixed, menu},
    {&LFOStorage::unipolar, "unipolar", "Unipolar", ct_toggle_generic, "lfo.unipolar"},
    {&LFOStorage::delay, "delay", "Delay", ct_envelope_time, "lfo.delay", modulated, short_travel},
    {&LFOStorage::attack, "attack", "Attack", ct_envelope_time, "lfo.attack", modulated, short_travel},
    {&LFOStorage::hold, "hold", "Hold", ct_envelope_time, "lfo.hold", modulated, short_travel},
    {&LFOStorage::decay, "decay", "Decay", ct_envelope_time, "lfo.decay", modulated, short_travel},
    {&LFOStorage::sustain, "sustain", "Sustain", ct_percent, "lfo.sustain", modulated, short_travel},
    {&LFOStorage::release, "release", "Release", ct_envelope_time_forever, "lfo.release", modulated, short_travel},
};
// clang-format on

class ParameterListBuilder
{
public:
    ParameterListBuilder(OvrinPatch& patch, ParameterContext* storage) : patch(patch), storage(storage) {}

    void build()
    {
        add(patch.fx[4].return_level, send_returns[0]);
        add(patch.fx[5].return_level, send_returns[1]);
        add_rows(patch, global_rows);
        for (int slot = 0; slot < n_fx_slots; ++slot) add_effect(slot);
        for (int s = 0; s < n_scenes; ++s) add_scene(s);
        at = {};
        add(patch.character, character);
        assert(patch.param_ptr.size() == n_total_params);
    }

private:
    // Where the next parameters belong, and what that adds to their names.
    struct Place
    {
        int scene = 0;
        ControlGroup group = ControlGroup::global;
        int entry = 0;
        std::string name_prefix = "", connector_prefix = "", connector_suffix = "";
    };

    void add(Parameter& parameter, const Description& is)
    {
        const std::string name = at.name_prefix + is.name;
        const std::string connector_id = at.connector_prefix + is.connector + at.connector_suffix;
        const auto connector = Ovrin::Skin::Connector::connectorByID(connector_id);
        const bool is_primary = at.scene < 2 && (at.group != ControlGroup::effect || at.entry == 0);

        ParameterIdentity identity;
        identity.id = int(patch.param_ptr.size());
        identity.scene_index = at.scene ? identity.id - OvrinPatch::scene_start[at.scene - 1] : 0;
        identity.name = name.c_str();
        identity.label = is.label;
        identity.control_type = is.control_type;
        identity.ui_identifier = connector_id;
        identity.pos_x = connector ? int(connector.payload->x) : 0;
        identity.pos_y = connector ? int(connector.payload->y) : 0;
        identity.scene = at.scene;
        identity.group = at.group;
        identity.group_entry = at.entry;
        identity.modulatable = is.modulatable;
        identity.control_style = is_primary ? is.style : is.style & ~primary;
        identity.deactivated = !is.active;
        parameter.assign(identity);
        parameter.storage = storage;
        patch.param_ptr.push_back(&parameter);
    }

    template <class Record, std::size_t n> void add_rows(Record& record, const Row<Record> (&rows)[n])
    {
        for (const auto& row : rows) add(record.*row.parameter, row.description);
    }

    // The parameters that an oscillator or effect describes itself.
    void add_numbered(Parameter& parameter, int number, const char* name, const char* label,
                      const char* connector, int style)
    {
        const std::string numbered_name = numbered(name, number);
        const std::string numbered_connector = numbered(connector, number + 1);
        add(parameter, {numbered_name.c_str(), label, ct_none, numbered_connector.c_str(), modulated, style});
    }

    void add_effect(int slot)
    {
        at = {.group = ControlGroup::effect, .entry = slot};
        add(patch.fx[slot].type, fx_type);
        for (int i = 0; i < n_fx_params; ++i)
            add_numbered(patch.fx[slot].p[i], i, "p", fx_param_labels[i], "fx.param_",
                         effect | primary | horizontal);
    }

    void add_scene(int s)
    {
        SceneStorage& scene = patch.scene[s];
        at = {.scene = s + 1};
        add_rows(scene, scene_pitch_rows);
        for (int o = 0; o < n_oscs; ++o) add_oscillator(scene.osc[o], s, o);

        at = {.scene = s + 1};
        add_rows(scene, scene_rows);
        for (int i = 0; i < 2; ++i) add(scene.send_fx[i], sends[i]);
        add_mixer(scene, s);

        at = {.scene = s + 1};
        add_rows(scene, scene_output_rows);
        add_rows(scene.wsunit, waveshaper_rows);
        for (int f = 0; f < n_filters; ++f) add_filter(scene, s, f);
        for (int e = 0; e < n_envelopes; ++e) {
            at = {.scene = s + 1, .group = ControlGroup::envelope, .entry = e};
            at.connector_prefix = e == 0 ? "aeg." : "feg.";
            add_rows(scene.adsr[e], envelope_rows);
        }
        for (int l = 0; l < n_lfos; ++l) {
            at = {.scene = s + 1, .group = ControlGroup::lfo, .entry = first_lfo_source + l};
            at.name_prefix = numbered("lfo", l) + "_";
            add_rows(scene.lfo[l], lfo_rows);
        }
    }

    void add_oscillator(OscillatorStorage& osc, int s, int o)
    {
        at = {.scene = s + 1, .group = ControlGroup::oscillator, .entry = o};
        add_rows(osc, osc_rows);
        for (int i = 0; i < n_osc_params; ++i)
            add_numbered(osc.p[i], i, "param", "-", "osc.param_", i < n_osc_params - 1 ? primary : plain);
        add_rows(osc, osc_switch_rows);
    }

    void add_mixer(SceneStorage& scene, int s)
    {
        at = {.scene = s + 1, .group = ControlGroup::mixer};
        for (int m = 0; m < SceneStorage::n_mixer_sources; ++m) {
            const auto& source = mixer_sources[m];
            auto& channel = scene.mixer[m];
            const auto add_control = [&](Parameter& parameter, const char* what, const char* label,
                                         int control_type, bool modulatable, int style) {
                const std::string name = std::string(what) + "_" + source.name;
                const std::string connector = "mixer." + name;
                add(parameter, {name.c_str(), label, control_type, connector.c_str(), modulatable, style});
            };
            add_control(channel.level, "level", source.level, ct_amplitude, modulated, primary);
            add_control(channel.mute, "mute", source.mute, ct_toggle_mute, fixed, plain);
            add_control(channel.solo, "solo", source.solo, ct_toggle_solo, fixed, linked);
            add_control(channel.route, "route", source.route, ct_filter_route, fixed, plain);
        }
        add(scene.level_pfg, pre_filter_gain);
    }

    void add_filter(SceneStorage& scene, int s, int f)
    {
        const Place of_filter = {.scene = s + 1,
                                 .group = ControlGroup::filter,
                                 .entry = f,
                                 .connector_suffix = std::to_string(f + 1)};
        const Place of_scene = {.scene = s + 1};
        FilterStorage& filter = scene.filterunit[f];
        for (const auto& row : filter_rows) {
            at = of_filter;
            add(filter.*row.parameter, row.description);
            at = of_scene;
            if (f == 1 && row.parameter == &FilterStorage::cutoff) add(scene.f2_cf_is_offset, filter2_offset);
            if (f == 1 && row.parameter == &FilterStorage::resonance)
                add(scene.f2_link_resonance, filter2_link);
        }
    }

    OvrinPatch& patch;
    ParameterContext* storage;
    Place at;
};
}

void build_parameter_list(OvrinPatch& patch, ParameterContext* storage)
{
    ParameterListBuilder(patch, storage).build();
}
