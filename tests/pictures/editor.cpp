/*
 * Loads a named factory patch, holds a chord while the synthesizer computes 2000 blocks, and
 * writes a picture of the editor to a file. It exits with 2 for too few arguments and with 1 for
 * an unknown patch or an unwritten picture. The patch is applied before the editor is built.
 */
#include "gui/editor/editor.h"
#include "../gui/support/picture.h"
#include "common/storage/file_list.h"
#include "engine/synthesizer.h"
#include "gui/window/look.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// Draws the synthesizer's window with a factory patch, which plays a chord.
// The slot is that of the effect on show.
int main(int argc, char** argv)
{
    if (argc < 4) {
        std::fputs("draw_editor PATCH PERCENT FILE.png [EFFECT SLOT 1-8]\n", stderr);
        return 2;
    }
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    const Look look;
    OvrinSynthesizer synth({.data = FACTORY_DATA, .user = {}});
    synth.set_samplerate(48000);
    const auto patches = synth.storage.patch_list();
    const auto patch = std::ranges::find(patches->entries, argv[1], &PatchListEntry::name);
    if (patch == patches->entries.end()) return 1;
    synth.patches.request(int(patch - patches->entries.begin()));
    synth.apply_requests();
    OvrinGUIEditor editor(synth);
    // Slots count from 1 on the command line and from 0 in the editor.
    if (argc > 4) editor.selectFxSlot(std::atoi(argv[4]) - 1);
    for (int key : {45, 57, 64, 72}) synth.play_note(0, key, 100, 0.f);
    for (int block = 0; block < 2000; ++block) {
        synth.process();
        // Blocks 0, 75 and so on to 1950 give the editor 27 idle cycles, so what it shows follows
        // the sound.
        if (block % 75 == 0) editor.runIdleCycle();
    }
    // 150 percent becomes a scale of 1.5.
    const bool is_written = write_png(picture_of(editor, float(std::atof(argv[2])) / 100.f), argv[3]);
    return is_written ? 0 : 1;
}
