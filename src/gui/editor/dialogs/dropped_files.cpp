/*
 * Hands a file, given by its UTF-8 path, to the loader for its kind, chosen by extension alone;
 * one that can't be read or has another extension ends in an error message that names it.
 */
#include "common/base/text.h"
#include "engine/synthesizer.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/editor/menus/tuning_files.h"
#include "platform/files.h"

#include <fstream>

void dropFile(OvrinGUIEditor& editor, const std::string& path)
{
    const auto file = platform::path_from_utf8(path);
    const std::string name = platform::path_to_utf8(file.filename());
    // In lower case, so that "Pad.FXP" is taken like "pad.fxp".
    const std::string extension = lower_case(platform::path_to_utf8(file.extension()));
    const auto refuse = [&](const std::string& why) {
        editor.synth.storage.messages.show_error(why, "Error");
    };
    // With an error code the check answers false for a missing path instead of throwing; a trial
    // opening follows.
    std::error_code unknown;
    if (!std::filesystem::is_regular_file(file, unknown) || !std::ifstream(file))
        refuse("Unable to read " + name + ".");
    else if (extension == ".wav" || extension == ".wt")
        editor.loadWavetable(editor.view.oscillator_storage(), path);
    else if (extension == ".scl")
        loadScaleFile(editor, path);
    else if (extension == ".kbm")
        loadKeyboardMappingFile(editor, path);
    else if (extension == ".fxp")
        editor.synth.patches.request_file(path);
    else
        refuse("Ovrin can't use " + name +
               ". It takes patches (.fxp), wavetables (.wav, .wt), scales (.scl) and keyboard mappings "
               "(.kbm).");
}
