#pragma once

#include "common/base/random.h"
#include "common/dsp/block_size.h"
#include "common/parameters/parameter.h"
#include "common/patch/patch.h"
#include "common/storage/messages.h"
#include "common/storage/midi_mapping.h"
#include "common/tuning/tuning_state.h"
#include "common/wavetable/wavetable.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

class Clipboard;
class FactoryConfiguration;
class InstalledFiles;
class WavetableLoader;
struct FileList;

// The context of one instance: its folders, patch, lists, tables, tuning and preferences.
// Nearly everything keeps a pointer to it; nobody but the instance owns it.
class OvrinStorage final : public TuningState, public ParameterContext
{
public:
    // Empty folders are looked for; tests and tools name theirs. Whatever is missing in them is reported and
    // left out: the instrument plays without.
    struct Folders
    {
        std::string data, user;
    };
    OvrinStorage() : OvrinStorage(Folders{}) {}
    explicit OvrinStorage(const Folders&);
    ~OvrinStorage();

    Messages messages; // to the user of this instance

    OvrinPatch& get_patch() override { return *patch; }
    const OvrinPatch& get_patch() const { return *patch; }

    // ---- Sound shared by the objects that render. Written by the engine before each block.
    alignas(16) float audio_in[2][BLOCK_SIZE_OVERSAMPLED] = {}; // side chain at twice the rate
    alignas(16) float audio_in_non_os[2][BLOCK_SIZE] = {};
    alignas(16) float audio_other_scene[2][BLOCK_SIZE_OVERSAMPLED] = {}; // scene A, as scene B's input
    std::atomic<int> active_audio_input_oscillators{0};
    SharedWord<float> temposyncratio = 1.f; // tempo / 120; displays follow it
    float temposyncratio_inv = 0.f;         // 0 until the host reports a tempo
    double songpos = 0.;
    float pitch_bend = 0.f; // -1..1
    float vu_falloff = 0.997f;
    float poly_aftertouch[n_scenes][128] = {};

    // ---- Random numbers of the audio thread
    MinimalStandard rand_engine;
    float rand_01() { return rand_engine.next_01(); }
    float rand_pm1() { return rand_engine.next_pm1(); }
    int rand_int() { return int(rand_engine.next() & 32767); }
    std::uint32_t rand_u32() { return rand_engine.next() << 16 ^ rand_engine.next(); }
    SharedRandom engine_random; // of all macro engines: with one each, voices would play the same noise

    // ---- Locks, to be taken in this order.
    // Whoever looks at more of the patch than values holds the first: types, texts, routings and effects stay
    // as they are meanwhile. The audio thread never waits for it; changes wait for the next block instead.
    mutable std::recursive_mutex patch_mutex;
    // The audio thread waits for this one: it is for changes of what sounds, never held for long.
    std::recursive_mutex engine_mutex;  // routings, step sequences, envelopes; control step, voices
    mutable std::mutex wavetable_mutex; // held while a wavetable is replaced or drawn

    // ---- Folders, with the system's separators; data_path ends with one. Changed by the UI thread only.
    std::string data_path, user_data_path, user_default_file_path, user_fx_path, user_midi_mappings_path;
    std::string installed_path;               // of the plug-in's module
    void set_user_folder(const std::string&); // for good: kept as a preference, and the lists are read anew

    // ---- Patches and wavetables on disk. A list never changes for whoever holds it; its indices are good
    // for it alone, as another one may take its place at any time.
    std::shared_ptr<const FileList> patch_list() const;
    std::shared_ptr<const FileList> wt_list() const;
    std::shared_ptr<InstalledFiles> installed_files() const; // which the lists are made of
    void refresh_lists();                                    // reads the folders again
    void tell_of_unreadable_folders() const;                 // among them
    int find_wavetable(const FileList&,
                       const OscillatorStorage&) const; // its present one; -1: it isn't there

    // ---- Wavetables. Oscillators get theirs through Wavetable::request: a thread of the storage reads the
    // file, and the control step puts the tables in place.
    Wavetable window_wavetable;            // size 0 when it is missing
    void perform_queued_wavetable_loads(); // by the control step; never waits
    bool awaits_wavetables() const;        // that somebody chose or plays
    // Waits until every wish is fulfilled, while nobody else does control steps.
    void finish_wavetable_loads();
    void export_wavetable_wav(const std::string& name, const Wavetable&);

    // ---- MIDI controllers
    std::atomic<int> controllers[n_macros] = {41, 42, 43, 44, 45, 46, 47, 48};
    std::map<std::string, MidiMapping> user_midi_mappings; // by the name that they give themselves
    void load_midi_defaults();
    void save_midi_defaults();
    void refresh_midi_mapping_list();
    void load_midi_mapping(const std::string& name);
    void save_midi_mapping(const std::string& name);

    // ---- Settings that the engine reads
    SharedWord<int> controller_smoothing_mode = -1;
    SharedWord<int> pitch_smoothing_mode = -1;
    std::atomic<bool> mpe_enabled{false};
    SharedWord<float> mpe_pitch_bend_range = 48.f; // semitones
    bool set_mpe_pitch_bend_range(int semitones);  // false, and nothing changes, unless it is a range
    SharedWord<int> mono_pedal_mode = 0;
    // Preferences of this instance, asked before the file.
    std::map<std::string, std::pair<int, std::string>, std::less<>> user_default_overrides;

    std::unique_ptr<FactoryConfiguration> configuration;
    std::unique_ptr<Clipboard> clipboard;

    // ---- What parameters ask
    bool high_precision_readouts() const override;
    int middle_c_octave() const override;
    bool semitones_are_keys() const override;
    bool is_channel_split() const override;
    int filter_type_beside(const Parameter& subtype) const override;

private:
    void find_folders(const Folders&);
    void use_user_folder(const std::string&);
    void load_window_wavetable();
    void tell_of_missing_wavetables() const;
    MidiMapping current_midi_mapping() const;
    void apply_midi_mapping(const MidiMapping&);

    std::unique_ptr<OvrinPatch> patch;
    mutable std::mutex files_mutex; // held to take or to replace the pointer
    std::shared_ptr<InstalledFiles> files;
    std::unique_ptr<WavetableLoader> wavetable_loader; // ends before what it uses
};
