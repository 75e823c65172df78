/*
 * Feeds the input to a patch that lives as long as the process, then uses what was loaded as an
 * engine and an editor would. An input the patch refuses ends the run early. One it accepts has
 * its MSEGs evaluated and its parameters checked and turned into text, and then it must survive
 * being saved and loaded again. The seeds come from a second patch, filled step by step and saved
 * at several stages, and from factory files.
 */
#include "common/patch/mseg_model.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"
#include "fuzz.h"
#include "platform/dialogs.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>

// Patch files and host states.

namespace
{
OvrinPatch& playing_patch()
{
    // Built on the first call and kept, so an input is loaded over whatever the one before it
    // left.
    static const auto patch = [] {
        PlatformDialogs::set_log([](auto&&...) {});
        return std::make_unique<OvrinPatch>(nullptr);
    }();
    return *patch;
}

void require(bool condition, const char* what)
{
    if (condition) return;
    std::fprintf(stderr, "Not so: %s\n", what);
    std::abort();
}

// What the engine and the editor do with a patch as it is.
void use(const OvrinPatch& patch)
{
    // The state is new for an MSEG but shared by its eight evaluations, so later positions meet
    // what earlier ones left in it.
    for (const auto& scene : patch.msegs)
        for (const MSEGStorage& mseg : scene) {
            MSEGEvaluatorState state;
            for (int i = 0; i < 8; ++i) MSEGModel::value_at(mseg, state, i, 0.3f, 0.f, false);
        }
    for (const Parameter* parameter : patch.param_ptr) {
        // The other kinds have no infinity or NaN to look for.
        if (parameter->value_kind == ValueKind::floating)
            require(std::isfinite(parameter->value.f), "every value is a number");
        // The text is thrown away; making it is the test.
        parameter->get_display_text();
    }
}
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    OvrinPatch& patch = playing_patch();
    // The parity of the length picks the flag, so the fuzzer reaches both ways of loading without
    // spending a byte of the input on it.
    if (!patch.load_patch_data(std::as_bytes(std::span(data, size)), {.is_preset = size % 2 == 0})) return 0;
    use(patch);
    require(patch.load_patch_data(patch.save_patch_data(), {}), "what was saved can be loaded");
    return 0;
}

std::vector<std::string> fuzz_seeds()
{
    std::vector<std::string> seeds;
    const auto patch = std::make_unique<OvrinPatch>(nullptr);
    const auto add = [&] {
        const auto container = patch->save_patch_data();
        seeds.emplace_back(reinterpret_cast<const char*>(container.data()), container.size());
        seeds.push_back(patch->save_xml()); // has no sizes that a change makes wrong
    };
    add();

    // Alternates the scenes and walks through the slots by remainder. Saving after 5, 11, 17 and
    // 23 gives four stages, each with more filled in than the last.
    for (int type = 0; type < 24; ++type) {
        OscillatorStorage& osc = patch->scene[type & 1].osc[type % n_oscs];
        osc.type.value.i = type % n_osc_types;
        patch->refresh_control_types(&osc);
        FxStorage& slot = patch->fx[type % n_fx_slots];
        slot.type.value.i = type + 1;
        declare_effect(slot, {.set_defaults = true});
        patch->scene[type & 1].lfo[type % n_lfos].shape.value.i = type % 10;
        MSEGModel::create_sine_shape(patch->msegs[type & 1][type % n_lfos], type + 1);
        if (type % 6 == 5) add();
    }

    // 64 samples make the two tables of 32 that the header announces.
    const std::vector<std::int16_t> samples(64, 1234);
    const WavetableHeader header{{}, 32, 2, WavetableHeader::samples_are_int16};
    for (SceneStorage& scene : patch->scene)
        for (OscillatorStorage& osc : scene.osc) {
            osc.type.value.i = ot_wavetable;
            osc.wt.build_from_data(std::as_bytes(std::span(samples)), header, false);
        }
    patch->scene[0].modulation_voice = {{17, patch->scene[0].pitch.scene_index, 1.f}};
    patch->patch_tuning = {true, "scale", "mapping", "name"};
    patch->daw_extra_state.populated = true;
    patch->daw_extra_state.editor.mseg_state_populated = true;
    patch->daw_extra_state.midictrl_map = {{0, 1}, {655, 74}};
    add();

    // A file must be at least 60 bytes long, or substr throws.
    for (const std::string& file : factory_files(".fxp"))
        seeds.push_back(file.substr(60)); // behind its header

    // Documents of old revisions go through the upgrades.
    for (const char* revision : {"0", "3", "7", "12"}) {
        // The sum skips the ten characters of revision=" and so points at the 16, whose two digits
        // are replaced. When the revision that save_xml writes changes, this search must change
        // with it.
        std::string text = patch->save_xml();
        const std::size_t number = text.find("revision=\"16\"") + 10;
        seeds.push_back(text.replace(number, 2, revision));
    }
    return seeds;
}
