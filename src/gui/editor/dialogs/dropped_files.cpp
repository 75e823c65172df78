#include "common/base/text.h"
#include "engine/synthesizer.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "platform/files.h"

#include <fstream>

// ---- Tunings

template <class Change> static void retune(OvrinGUIEditor& editor, const char* error_title, Change&& change)
{
    OvrinSynthesizer& synth = editor.synth;
    try {
        change(synth.storage);
    } catch (const Tunings::TuningError& error) {
        synth.storage.messages.show_error(error.what(), error_title);
        return;
    }
    editor.requestRebuild(); // texts change
    editor.projectChanged();
}

void loadScaleFile(OvrinGUIEditor& editor, const std::string& path, const char* error_title)
{
    retune(editor, error_title,
           [&](TuningState& tuning) { tuning.apply_scale(Tunings::read_scl_file(path)); });
}

void loadKeyboardMappingFile(OvrinGUIEditor& editor, const std::string& path, const char* error_title)
{
    retune(editor, error_title,
           [&](TuningState& tuning) { tuning.apply_keyboard_mapping(Tunings::read_kbm_file(path)); });
}

// ---- Drops

void dropFile(OvrinGUIEditor& editor, const std::string& path)
{
    const auto file = platform::path_from_utf8(path);
    const std::string name = platform::path_to_utf8(file.filename());
    const std::string extension = lower_case(platform::path_to_utf8(file.extension()));
    const auto refuse = [&](const std::string& why) {
        editor.synth.storage.messages.show_error(why, "Error");
    };
    std::error_code unknown;
    if (!std::filesystem::is_regular_file(file, unknown) || !std::ifstream(file))
        refuse("Unable to read " + name + ".");
    else if (extension == ".wav" || extension == ".wt") {
        editor.oscillatorStorage().wt.request.load(path); // which makes it an oscillator for wavetables
        editor.synth.apply_requests();
        editor.projectChanged();
    }
    else if (extension == ".scl")
        loadScaleFile(editor, path, "SCL Error");
    else if (extension == ".kbm")
        loadKeyboardMappingFile(editor, path, "KBM Error");
    else if (extension == ".fxp")
        editor.synth.request_patch_file(path);
    else
        refuse("Ovrin can't use " + name +
               ". It takes patches (.fxp), wavetables (.wav, .wt), scales (.scl) and keyboard mappings "
               "(.kbm).");
}
