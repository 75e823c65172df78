#pragma once

#include "common/patch/patch.h"
#include "common/patch/sound_context.h"
#include "common/storage/messages.h"
#include "common/storage/midi_mapping.h"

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

// What one instance knows: all that sounds, and besides its folders, lists, clipboard and preferences. Engine
// and editor keep a pointer to it; nobody but the instance owns it.
class OvrinStorage final : public SoundContext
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

    mutable Messages messages; // to the user of this instance

    // ---- What the player does; written by the engine
    float pitch_bend = 0.f; // -1..1
    float poly_aftertouch[n_scenes][128] = {};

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
    // The one that an oscillator plays; -1: it isn't there.
    int find_wavetable(const FileList&, const OscillatorStorage&) const;

    // ---- Wavetables. Oscillators get theirs through Wavetable::request: a thread of the storage reads the
    // file, and the control step puts the tables in place.
    void perform_queued_wavetable_loads(); // by the control step; never waits
    bool awaits_wavetables() const;        // that somebody chose or plays
    // Waits until every wish is fulfilled, while nobody else does control steps.
    void finish_wavetable_loads();
    void export_wavetable_wav(const std::string& name, const Wavetable&);

    // ---- MIDI controllers
    std::atomic<int> controllers[n_macros] = {41, 42, 43, 44, 45, 46, 47, 48};
    std::map<std::string, MidiMapping> user_midi_mappings; // by the name that they give themselves
    MidiMapping current_midi_mapping() const;
    void apply_midi_mapping(const MidiMapping&); // parameters that it doesn't name have no controller then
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

private:
    void find_folders(const Folders&);
    void use_user_folder(const std::string&);
    void load_window_wavetable();
    void tell_of_missing_wavetables() const;

    mutable std::mutex files_mutex; // held to take or to replace the pointer
    std::shared_ptr<InstalledFiles> files;
    std::unique_ptr<WavetableLoader> wavetable_loader; // ends before what it uses
};
