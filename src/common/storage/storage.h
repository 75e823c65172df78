#pragma once

#include "common/base/random.h"
#include "common/dsp/block_size.h"
#include "common/parameters/parameter.h"
#include "common/patch/patch.h"
#include "common/storage/file_list.h"
#include "common/tuning/tuning_state.h"
#include "common/wavetable/wavetable.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

class Clipboard;
class FactoryConfiguration;
class WavetableLoader;

// The context of one instance: its folders, patch, lists, tables, tuning and preferences.
// Nearly everything keeps a pointer to it; nobody but the instance owns it.
class OvrinStorage final : public TuningState, public ParameterContext
{
public:
    // Empty folders are looked for; tests and tools name theirs.
    struct Folders
    {
        std::string data, user;
    };
    OvrinStorage() : OvrinStorage(Folders{}) {}
    explicit OvrinStorage(const Folders&);
    ~OvrinStorage();

    OvrinPatch& get_patch() override { return *patch; }
    const OvrinPatch& get_patch() const { return *patch; }

    // ---- Sound shared by the objects that render. Written by the engine before each block.
    alignas(16) float audio_in[2][BLOCK_SIZE_OVERSAMPLED] = {}; // side chain at twice the rate
    alignas(16) float audio_in_non_os[2][BLOCK_SIZE] = {};
    alignas(16) float audio_other_scene[2][BLOCK_SIZE_OVERSAMPLED] = {}; // scene A, for scene B's audio inputs
    std::atomic<int> active_audio_input_oscillators{0};
    float temposyncratio = 1.f;     // tempo / 120
    float temposyncratio_inv = 0.f; // 0 until the host reports a tempo
    double songpos = 0.;
    float pitch_bend = 0.f; // -1..1
    float vu_falloff = 0.997f;
    int last_key[n_scenes] = {60, 60};
    float poly_aftertouch[n_scenes][128] = {};

    // ---- Random numbers of the audio thread
    MinimalStandard rand_engine;
    float rand_01() { return rand_engine.next_01(); }
    float rand_pm1() { return rand_engine.next_pm1(); }
    int rand_int() { return int(rand_engine.next() & 32767); }
    std::uint32_t rand_u32() { return rand_engine.next() << 16 ^ rand_engine.next(); }

    // ---- Locks: engine before wavetable
    std::recursive_mutex engine_mutex; // routings, control step, voices
    std::mutex wavetable_mutex;        // held while a wavetable is replaced or drawn

    // ---- Folders and files. On disk "/" or "\" as the system has it; data_path ends with a separator.
    std::string data_path, user_data_path, user_default_file_path, user_fx_path, user_midi_mappings_path;
    std::string installed_path;
    FileList patch_list, wt_list;
    void refresh_patch_list();
    void refresh_wavetable_list();
    int get_adjacent_wavetable(int id, bool next) const;

    // ---- Wavetables
    Wavetable window_wavetable; // size 0 when it is missing
    void load_wavetable(int id, Wavetable&, OscillatorStorage*);
    bool load_wavetable_file(const std::string& path, Wavetable&, OscillatorStorage*);
    std::string export_wavetable(const std::string& name, const Wavetable&);
    void perform_queued_wavetable_loads(); // in the control step: asks the worker, takes what it has finished

    // ---- MIDI controllers
    int controllers[n_macros] = {41, 42, 43, 44, 45, 46, 47, 48};
    void load_midi_defaults();
    void save_midi_defaults();
    void refresh_midi_mapping_list();
    void load_midi_mapping(const std::string& name);
    void save_midi_mapping(const std::string& name);

    // ---- Settings that the engine reads
    int controller_smoothing_mode = -1;
    int pitch_smoothing_mode = -1;
    std::atomic<bool> mpe_enabled{false};
    float mpe_pitch_bend_range = -1.f;
    int mono_pedal_mode = 0;
    std::unordered_map<std::string, std::pair<int, std::string>> user_default_overrides;

    std::unique_ptr<FactoryConfiguration> configuration;
    std::unique_ptr<Clipboard> clipboard;

    // ---- What parameters ask
    bool high_precision_readouts() const override;
    int middle_c_octave() const override;
    bool semitones_are_keys() const override;
    bool is_channel_split() const override;
    int filter_type_beside(const Parameter& subtype) const override;

private:
    std::unique_ptr<OvrinPatch> patch;
    std::unique_ptr<WavetableLoader> wavetable_loader;
};
