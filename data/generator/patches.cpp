/*
 * Goes through a folder of texts, builds a patch from each and writes it as a patch file or as a
 * modulator preset. The search is shared, and the function handed to it makes the file. Each text
 * gets a new PatchContext, so nothing carries over from one to the next. The first failure ends
 * the run, with the path of the text before the message.
 */
#include "patches.h"

#include "common/storage/modulator_presets.h"
#include "engine/fxp_file.h"
#include "patch_text.h"
#include "platform/files.h"

#include <memory>
#include <stdexcept>

namespace fs = std::filesystem;

static void write_patch(const fs::path& text, const fs::path& data)
{
    const auto context = std::make_unique<PatchContext>();
    OvrinPatch& patch = context->patch;
    patch.name = platform::path_to_utf8(text.stem());
    patch.category = platform::path_to_utf8(text.parent_path().filename());
    if (patch.category != "Init") patch.author = "Ovrin"; // what begins there is the user's
    // Without a text, value() throws, and write_all adds the path.
    read_patch_text(patch, platform::read_text(text).value(), data / "wavetables");

    const fs::path folder = data / "patches_factory" / text.parent_path().filename();
    // A true result means failure here, the other way round from platform::write_text below.
    if (fxp::write(folder / text.stem().concat(".fxp"), patch.name, patch.save_patch_data()))
        throw std::runtime_error("can't write the patch");
}

static void write_modulator(const fs::path& text, const fs::path& data)
{
    const auto context = std::make_unique<PatchContext>();
    read_patch_text(context->patch, platform::read_text(text).value(), data / "wavetables");
    const fs::path folder = data / "modulator_presets" / text.parent_path().filename();
    if (!platform::write_text(folder / text.stem().concat(".modpreset"),
                              ModulatorPresetLibrary::text_of(context->patch, 0, 0)))
        throw std::runtime_error("can't write the preset");
}

static void write_all(const fs::path& texts, const fs::path& data,
                      void (*write)(const fs::path&, const fs::path&))
{
    for (const auto& entry : fs::recursive_directory_iterator(texts)) {
        if (entry.path().extension() != ".txt") continue;
        try {
            write(entry.path(), data);
        } catch (const std::exception& error) {
            throw std::runtime_error(platform::path_to_utf8(entry.path()) + ", " + error.what());
        }
    }
}

void write_patches(const fs::path& texts, const fs::path& data)
{
    write_all(texts, data, write_patch);
}

void write_modulators(const fs::path& texts, const fs::path& data)
{
    write_all(texts, data, write_modulator);
}
