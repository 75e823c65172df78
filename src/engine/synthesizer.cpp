#include "engine/synthesizer.h"

#include "common/dsp/tables.h"
#include "common/storage/user_defaults.h"
#include "engine/audio_gate.h"
#include "engine/modulation/lfo_source.h"
#include "engine/modulation/random_source.h"

// The sources that belong to the scenes. Everyone else reaches them through the patch's tables.
struct OvrinSynthesizer::SceneSources
{
    struct Scene
    {
        ControllerModulationSource controllers[n_modsources]; // where the source is one
        RandomModulationSource random_bipolar{-1.f}, random_unipolar{0.f};
        AlternateModulationSource alternate_bipolar{-1.f}, alternate_unipolar{0.f};
        LfoModulationSource lfo[n_lfos - n_lfos_voice];
    };
    Scene scene[n_scenes];
    ControllerModulationSource macro[n_macros]; // shared by both scenes

    explicit SceneSources(OvrinStorage& storage)
    {
        for (ControllerModulationSource& source : macro)
            source.assign(storage, storage.controller_smoothing_mode);
        for (int s = 0; s < n_scenes; ++s) connect(storage, s);
    }

    void connect(OvrinStorage& storage, int s)
    {
        OvrinPatch& patch = storage.get_patch();
        auto& table = patch.scene[s].modsources;
        table.assign(n_modsources, nullptr);
        for (int source = 0; source < n_modsources; ++source) {
            if (!modulation_source_info(source).is_scene_controller()) continue;
            scene[s].controllers[source].assign(storage, storage.controller_smoothing_mode);
            table[source] = &scene[s].controllers[source];
        }
        for (int n = 0; n < n_macros; ++n) table[ms_macro1 + n] = &macro[n];
        for (RandomModulationSource* random : {&scene[s].random_bipolar, &scene[s].random_unipolar})
            random->set_seed(storage.rand_u32());
        table[ms_random_bipolar] = &scene[s].random_bipolar;
        table[ms_random_unipolar] = &scene[s].random_unipolar;
        table[ms_alternate_bipolar] = &scene[s].alternate_bipolar;
        table[ms_alternate_unipolar] = &scene[s].alternate_unipolar;
        for (int i = 0; i < n_lfos - n_lfos_voice; ++i) {
            const int l = n_lfos_voice + i;
            scene[s].lfo[i].assign(storage, patch.scene[s].lfo[l], patch.scene_values(s),
                                   patch.stepsequences[s][l], patch.msegs[s][l]);
            table[ms_slfo1 + i] = &scene[s].lfo[i];
        }
    }
};

OvrinSynthesizer::OvrinSynthesizer(InstrumentOwner* owner, const OvrinStorage::Folders& folders)
    : storage(folders), modulation(storage), effects(storage, modulation, editor),
      patches(storage, editor, gate, *this), owner(owner),
      loader("ovrin patches", [this] { work_in_background(); })
{
    storage.controller_smoothing_mode = UserDefaults::get(storage, preferences::smoothing_mode);
    storage.pitch_smoothing_mode = UserDefaults::get(storage, preferences::pitch_smoothing_mode);
    storage.set_mpe_pitch_bend_range(UserDefaults::get(storage, preferences::mpe_bend_range));

    OvrinPatch& patch = storage.get_patch();
    sources = std::make_unique<SceneSources>(storage);
    for (int scene = 0; scene < n_scenes; ++scene) {
        patch.scene[scene].fb_config.value.i = fc_wide;
        patch.copy_scene_values(patch.scene_values(scene), scene);
        players[scene].reserve_voices();
    }
    patch.copy_global_values(patch.global_values());
    patch.name = patch.category = "Init";
    patch.comment.clear();
    patch.author = "Ovrin Synth Team";

    keep_first_values();
}

OvrinSynthesizer::~OvrinSynthesizer()
{
    loader.stop();
    for (ScenePlayer& player : players) player.stop();
    for (SceneStorage& scene : storage.get_patch().scene) scene.modsources.clear();
}

void OvrinSynthesizer::while_stopped(const std::function<void()>& work)
{
    if (gate.is_processing()) return;
    const AudioGate::Exclusive exclusive(gate);
    if (!gate.is_processing()) work();
}

void OvrinSynthesizer::work_in_background()
{
    if (has_stopped) while_stopped([this] { finish_stopping(); });
    if (effects.has_work()) {
        const std::lock_guard lock(storage.patch_mutex);
        effects.work();
    }
    if (effects.has_requests()) while_stopped([this] { effects.apply_requests(); }); // no block does it
    patches.load_when_silent();
}

std::unique_ptr<Instrument> create_instrument(InstrumentOwner* owner)
{
    return std::make_unique<OvrinSynthesizer>(owner);
}

void OvrinSynthesizer::set_host_name(const std::string& name)
{
    name_of_host = name;
    extra_outputs =
        UserDefaults::get_int(storage, preferences::extra_outputs.key, !name.starts_with("Fruit")) != 0;
}

void OvrinSynthesizer::set_extra_outputs(bool active)
{
    extra_outputs = active;
    UserDefaults::set(storage, preferences::extra_outputs, active);
}

void OvrinSynthesizer::set_samplerate(float rate)
{
    if (!(rate > 0.f) || rate == storage.samplerate) return; // hosts that look for plug-ins may not know one
    const AudioGate::Exclusive exclusive(gate);
    stop_all_sound();
    storage.set_samplerate(rate);
    effects.follow_samplerate();
}

// Also on the audio thread, which waits for nobody: what played is ended by the loader,
// or by what comes next.
void OvrinSynthesizer::set_processing(bool active)
{
    if (active) {
        late_messages.drop_notes(); // whose keys may never go up
        mixer.begin_anew();
    }
    else
        has_stopped = true;
    gate.set_processing(active);
    if (!active) loader.wake();
}

void OvrinSynthesizer::finish_stopping()
{
    if (!has_stopped || !has_stopped.exchange(false)) return;
    finish_playing();
    mixer.begin_anew();
}

void OvrinSynthesizer::apply_requests()
{
    if (!gate.is_processing()) finish_changes(PendingChanges::all);
}

// Blocks see to that while they come, and nobody hears it when they don't.
void OvrinSynthesizer::finish_changes(PendingChanges::Kind kind)
{
    changes.wait_for_blocks(kind);
    if (has_stopped) while_stopped([this] { finish_stopping(); });
    changes.finish(kind);
}

void OvrinSynthesizer::update_tempo()
{
    if (const AudioGate::Running running(gate); running) read_tempo();
}

void OvrinSynthesizer::read_tempo()
{
    editor.tempo.store(time_data.tempo, std::memory_order_relaxed);
    editor.song_position.store(time_data.song_position, std::memory_order_relaxed);
    editor.time_sig_numerator.store(time_data.time_sig_numerator, std::memory_order_relaxed);
    editor.time_sig_denominator.store(time_data.time_sig_denominator, std::memory_order_relaxed);
    storage.songpos = time_data.song_position;
    storage.temposyncratio = time_data.tempo > 0. ? float(time_data.tempo / 120.) : 1.f;
    storage.temposyncratio_inv = 1.f / storage.temposyncratio;
}

void OvrinSynthesizer::leave_scene(int scene)
{
    scene_release_pending[scene] = true;
}

void OvrinSynthesizer::all_notes_off()
{
    const AudioGate::Running running(gate);
    late_messages.drop_notes();
    if (running) finish_playing();
}

void OvrinSynthesizer::finish_playing()
{
    for (MidiChannelState& channel : channel_state) channel.sustain = false;
    parameter_glides.finish();
    stop_all_sound();
}

void OvrinSynthesizer::stop_all_sound()
{
    for (ScenePlayer& player : players) player.stop();
    effects.reset_all();
    parameter_glides.forget();
    mixer.reset();
}
