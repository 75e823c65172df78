/*
 * Writes the input to disk twice, as a modulator preset and as an effect preset, and loads it
 * through the libraries a user's files go through. An accepted modulator preset is played and must
 * give the same text after it is saved and loaded again. Effects are looked up under every type
 * and played with a test signal. One User serves all inputs, so storage and patch carry over from
 * one to the next.
 */
#include "common/storage/fx_presets.h"
#include "common/storage/installed_files.h"
#include "common/storage/modulator_presets.h"
#include "common/storage/storage.h"
#include "engine/modulation/lfo_source.h"
#include "fuzz.h"

#include "../support/effect_player.h"
#include "../support/empty_installation.h"

#include <cstdio>
#include <cstdlib>

// What users keep of LFOs and effects, chosen and played. Each input is tried as both.

namespace
{
void require(bool condition, const char* what)
{
    if (condition) return;
    std::fprintf(stderr, "Not so: %s\n", what);
    std::abort();
}

// The order of the members matters: the storage is built from the folder's paths, and the patch is
// a reference into the storage.
struct User
{
    EmptyInstallation folder;
    OvrinStorage storage{folder.folders()};
    OvrinPatch& patch = storage.get_patch();
    EffectPlayer player{fxt_delay};

    User() { storage.set_samplerate(48000.f); }

    // The file has the same name each time, so an input replaces the one before.
    bool choose_modulator(const std::string& text)
    {
        return ModulatorPresetLibrary::loadPresetFile(folder.write("odd.modpreset", text), storage, 0, 0);
    }
    void play_modulator()
    {
        // The LFO is assigned scene_values(0) below, so these must be filled from the chosen
        // preset first.
        patch.copy_scene_values(patch.scene_values(0), 0);
        LfoModulationSource lfo;
        lfo.assign(storage, patch.scene[0].lfo[0], patch.scene_values(0), patch.stepsequences[0][0],
                   patch.msegs[0][0]);
        lfo.attack();
        for (int block = 0; block < 1000; ++block) {
            // Blocks 0 to 699 play it held, the last 300 released.
            if (block == 700) lfo.release();
            lfo.process_block();
            require(std::isfinite(lfo.get_output()), "an LFO's output is a number");
        }
    }
    void play_effects(const std::string& text)
    {
        // The file must be made known to the installed files before of_type can find it. Which
        // type the input names is unknown, so all are asked.
        storage.installed_files()->add(folder.write("FXSettings/odd.ovrfx", text));
        for (int type = 1; type < n_fx_types; ++type)
            for (const UserFxPreset& preset : UserFxPresets::of_type(type, storage)) {
                preset.setting.write_to(player.slot);
                player.start();
                // A wave of 100 samples: 50 at 0.5, then 50 at 0 for side 0 or at -1 for side 1,
                // so the sides differ.
                player.play(30, [](int side, std::size_t sample) { return sample % 100 < 50 ? 0.5 : -side; });
                // A NaN fails this comparison too, as does infinity.
                require(peak(player.left) + peak(player.right) < 1e30f, "an effect's output is a number");
            }
    }
};
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static User user;
    // They would pile up over the inputs otherwise.
    user.folder.messages.clear();
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (user.choose_modulator(text)) {
        user.play_modulator();
        const std::string saved = ModulatorPresetLibrary::text_of(user.patch, 0, 0);
        require(user.choose_modulator(saved), "what was saved can be loaded");
        require(ModulatorPresetLibrary::text_of(user.patch, 0, 0) == saved, "it is the same then");
    }
    user.play_effects(text);
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    std::vector<std::string> seeds = factory_files(".modpreset");
    const EmptyInstallation folder;
    OvrinStorage storage(folder.folders());
    // Saves a preset of each type under its number, to read the files' texts back below.
    for (int type = 1; type < n_fx_types; ++type) {
        declare_anew(storage.get_patch().fx[0], type, -1);
        UserFxPresets::save(std::to_string(type), storage.get_patch().fx[0], storage);
    }
    for (const auto& [file, text] : *storage.installed_files()->effect_presets()) seeds.push_back(text);
    return seeds;
}
