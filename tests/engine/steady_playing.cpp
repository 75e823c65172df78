// What the audio thread promises: no allocation while it plays, and all that was chosen in a render.
#include "../support/memory_calls.h"
#include "player.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(SteadyPlaying, AllocatesNothing)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.set(player.patch.scenemode, sm_dual);
    for (int osc = 0; osc < n_oscs; ++osc) player.set(scene.mixer[osc].mute, 0);
    scene.filterunit[0].type.value.i = 2;
    scene.wsunit.type.value.i = 1;
    // The first pair fixes the element type as pointer and int, because `ms_lfo1 + 1` is an int;
    // the bare sources in the later braces convert to it.
    for (const auto& [parameter, source] : {std::pair{&scene.filterunit[0].cutoff, ms_lfo1 + 1},
                                            {&scene.osc[0].pitch, ms_slfo1},
                                            {&scene.volume, ms_modwheel},
                                            {&scene.pan, ms_velocity},
                                            {&player.patch.volume, ms_macro1}})
        player.synth.modulation.set_modulation_depth01(parameter->id, source, 0.3f);
    scene.filterunit[0].resonance.midictrl = 21;

    player.synth.process(); // takes over what was set
    // Setup and the first block may allocate, so the count starts after them and covers the loop
    // alone.
    memory_calls = 0;
    for (int i = 0; i < 400; ++i) {
        // Steps of 7 modulo 40 visit all keys from 40 to 79 before one returns: i = 5 gives 75, i
        // = 6 gives 42.
        const int key = 40 + i * 7 % 40;
        player.synth.play_note(0, key, 100, 0.f);
        player.synth.channel_controller(0, i % 3 == 0 ? 1 : i % 3 == 1 ? 21 : 64, i % 128);
        player.synth.pitch_bend(0, i * 37 % 8000);
        player.synth.parameters.set_parameter01(scene.filterunit[1].cutoff.id, float(i) / 400.f);
        for (int block = 0; block < 5; ++block) player.synth.process();
        // An odd i gives an odd key, so even keys are never released: they are struck again 40
        // rounds later while still held.
        if (i % 2) player.synth.release_note(0, key, 0);
    }
    EXPECT_EQ(memory_calls, 0);
}

TEST(SteadyPlaying, AllocatesNothingForMoreVoices)
{
    Player player;
    player.set(player.patch.scene[0].osc[0].type, ot_string);
    player.play(0.01f);
    // The limit rises only after the synthesizer has run, and no block comes before the count is
    // reset, so work done for the new limit falls into the counted blocks.
    player.set(player.patch.polylimit, 64);
    memory_calls = 0;
    for (int key = 30; key < 94; ++key) {
        player.synth.play_note(0, key, 100, 0.f);
        // Called directly because `play` grows the player's own vectors, which would allocate too.
        player.synth.process();
    }
    EXPECT_EQ(memory_calls, 0);
}

// Nobody hears the blocks as they come, so the first one has to be right.
TEST(OfflineRenders, WaitForEffectsAndWavetables)
{
    Player player;
    const WavetableHeader header{{'m', 'o', 'w', 't'}, 64, 2, WavetableHeader::samples_are_int16};
    // The string has its full size from the start, filled with bytes of 1; the header then
    // overwrites the front and leaves `data_bytes()` of them as samples.
    std::string file(sizeof header + header.data_bytes(), 1);
    std::memcpy(file.data(), &header, sizeof header);

    player.synth.renders_offline = true;
    player.synth.effects[0].request_type(fxt_reverb2);
    player.patch.scene[0].osc[0].wt.request.load(player.folder.write("new.wt", file).string());
    player.synth.process();
    EXPECT_EQ(player.patch.fx[0].type.value.i, fxt_reverb2);
    EXPECT_STREQ(player.patch.scene[0].osc[0].wavetable_display_name, "new");
}
