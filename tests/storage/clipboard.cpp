/*
 * Checks what copying and pasting carries between the two scenes of one patch: parameters, types,
 * wavetables, modulation routings, and the step sequences and MSEGs that are kept outside the
 * scenes. The tests fill scene a, copy from it, paste mostly into b and then read the patch
 * directly. Wavetables load by request, so finish_wavetable_loads() has to come before a table or
 * its file is looked at.
 */
#include "common/storage/clipboard.h"

#include "instance.h"

using testing::IsEmpty;
using testing::SizeIs;

namespace
{
// The members depend on their order: storage is started first, with the folder of the base class,
// and the references after it point into it.
struct Clipboards : Instances
{
    std::unique_ptr<OvrinStorage> start_with_wavetables()
    {
        // The tables are on disk before the instance starts, and their different samples let a
        // test tell which one was loaded.
        write_wavetable("data/wavetables/Basic/1.wt", 1000);
        write_wavetable("data/wavetables/Basic/2.wt", 2000);
        auto instance = start();
        instance->finish_wavetable_loads();
        return instance;
    }

    std::string file(int n) const
    {
        return platform::path_to_utf8(folder / ("data/wavetables/Basic/" + std::to_string(n) + ".wt"));
    }

    std::unique_ptr<OvrinStorage> storage = start_with_wavetables();
    Clipboard& clipboard = *storage->clipboard;
    OvrinPatch& patch = storage->get_patch();
    SceneStorage& a = patch.scene[0];
    SceneStorage& b = patch.scene[1];
};
}

TEST_F(Clipboards, AnOscillatorTakesItsModulationAlong)
{
    a.osc[0].octave.value.i = 2;
    a.osc[0].pitch.value.f = 3.5f;
    a.osc[0].pitch.extend_range = a.osc[0].pitch.absolute = true;
    // Each list has one routing to the copied oscillator and one to something else, which must
    // stay behind.
    a.modulation_voice = {{17, a.osc[0].pitch.scene_index, 0.5f}, {17, a.volume.scene_index, 0.25f}};
    a.modulation_scene = {{23, a.osc[0].p[1].scene_index, 1.f}, {23, a.osc[1].p[1].scene_index, 1.f}};
    b.modulation_voice = {{18, b.osc[2].pitch.scene_index, 0.125f}};

    clipboard.copy(Clipboard::oscillator_with_modulation, 0, 0);
    EXPECT_EQ(clipboard.type(), Clipboard::oscillator);
    // Cleared here, so that only the paste can have set it again.
    patch.routings_changed = false;
    // The second paste must replace the routings of the first. Scene b keeps its own from source
    // 18 and gains one from 17, so it has two; if they piled up, it would have three.
    for (int times = 0; times < 2; ++times) clipboard.paste(Clipboard::oscillator, 1, 2);

    EXPECT_EQ(b.osc[2].octave.value.i, 2);
    EXPECT_EQ(b.osc[2].pitch.value.f, 3.5f);
    EXPECT_TRUE(b.osc[2].pitch.extend_range && b.osc[2].pitch.absolute) << "the same number of hertz";
    ASSERT_THAT(b.modulation_voice, SizeIs(2));
    // The destination has moved along, from the first oscillator of scene a to the third of b.
    EXPECT_EQ(b.modulation_voice[1].destination_id, b.osc[2].pitch.scene_index);
    EXPECT_EQ(b.modulation_voice[1].depth, 0.5f);
    ASSERT_THAT(b.modulation_scene, SizeIs(1));
    EXPECT_EQ(b.modulation_scene[0].destination_id, b.osc[2].p[1].scene_index);
    EXPECT_TRUE(patch.routings_changed);

    // The plain kind leaves routings out, so scene a still has its two.
    clipboard.copy(Clipboard::oscillator, 0, 0);
    clipboard.paste(Clipboard::oscillator, 0, 1);
    EXPECT_THAT(a.modulation_voice, SizeIs(2));
}

TEST_F(Clipboards, AnOscillatorBringsItsTypeAndTheTableThatItPlays)
{
    a.osc[0].type.value.i = ot_wavetable;
    a.osc[0].wt.request.exchange(file(2));
    storage->finish_wavetable_loads();
    clipboard.copy(Clipboard::oscillator, 0, 0);
    // This request is still open when the paste comes. If it survived, the next
    // finish_wavetable_loads() would bring file 1 instead of the pasted file 2.
    b.osc[0].wt.request.exchange(file(1)); // overtaken by the paste
    clipboard.paste(Clipboard::oscillator, 1, 0);
    storage->finish_wavetable_loads();
    EXPECT_EQ(b.osc[0].type.value.i, ot_wavetable);
    EXPECT_EQ(b.osc[0].wt.file, file(2));
    EXPECT_STREQ(b.osc[0].wavetable_display_name, a.osc[0].wavetable_display_name);
    EXPECT_EQ(b.osc[0].wt.table_f32(0, 1)[3], a.osc[0].wt.table_f32(0, 1)[3]);

    clipboard.copy(Clipboard::oscillator, 1, 1); // a classic one
    // Now both a type and a table are waiting. The paste has to drop both, or the string
    // oscillator would replace the pasted classic one later. The table already loaded, file 2,
    // stays.
    b.osc[0].request_type(ot_string);            // no block has come since
    b.osc[0].wt.request.load(file(1));
    clipboard.paste(Clipboard::oscillator, 1, 0);
    storage->finish_wavetable_loads();
    EXPECT_EQ(b.osc[0].pending_type, -1);
    EXPECT_EQ(b.osc[0].type.value.i, ot_classic);
    EXPECT_EQ(b.osc[0].wt.file, file(2));
}

TEST_F(Clipboards, AnLfoBringsTheShapeThatItUses)
{
    patch.stepsequences[0][2].steps[4] = 0.5f;
    patch.msegs[0][2].n_activeSegments = 7;
    // Kept from the target itself, to show later that a step sequencer leaves its MSEG alone.
    const int segments = patch.msegs[1][9].n_activeSegments;
    a.lfo[2].rate.value.f = 3.f;
    a.lfo[2].rate.temposync = true;
    a.lfo[2].deform.deform_type = 2;

    // A sine uses neither steps nor segments, so the rate and deform arrive but the target's steps
    // stay at 0.
    a.lfo[2].shape.value.i = ls_sine;
    clipboard.copy(Clipboard::lfo, 0, 2);
    // The clipboard holds an LFO, so pasting it as an oscillator changes nothing.
    clipboard.paste(Clipboard::oscillator, 1, 0);
    EXPECT_EQ(b.osc[0].octave.value.i, 0);
    clipboard.paste(Clipboard::lfo, 1, 9);
    EXPECT_EQ(b.lfo[9].rate.value.f, 3.f);
    EXPECT_TRUE(b.lfo[9].rate.temposync);
    EXPECT_EQ(b.lfo[9].deform.deform_type, 2);
    EXPECT_EQ(patch.stepsequences[1][9].steps[4], 0.f);

    a.lfo[2].shape.value.i = ls_step_sequencer;
    clipboard.copy(Clipboard::lfo, 0, 2);
    clipboard.paste(Clipboard::lfo, 1, 9);
    EXPECT_EQ(patch.stepsequences[1][9].steps[4], 0.5f);
    EXPECT_EQ(patch.msegs[1][9].n_activeSegments, segments);

    a.lfo[2].shape.value.i = ls_mseg;
    clipboard.copy(Clipboard::lfo, 0, 2);
    clipboard.paste(Clipboard::lfo, 1, 9);
    EXPECT_EQ(patch.msegs[1][9].n_activeSegments, 7);
}

TEST_F(Clipboards, ASceneReplacesAnother)
{
    a.osc[1].type.value.i = ot_window;
    // The window type gives p[0] another meaning, so the control types are brought up to date
    // before its value is set.
    patch.refresh_control_types(&a.osc[1]);
    a.osc[1].p[0].value.f = 0.25f;
    a.osc[2].extra = {.count = 2, .values = {0.5f, -0.5f}};
    a.osc[2].wt.request.exchange(file(2));
    storage->finish_wavetable_loads();
    a.filterunit[1].cutoff.value.f = 12.f;
    a.mono_voice_priority = 3;
    patch.hardclip_mode_scene[0] = 2;
    a.modulation_voice = {{17, 100, 0.5f}};
    // Scene a has no routing in this list, so this one must be gone afterwards: pasting a scene
    // replaces and does not merge.
    b.modulation_scene = {{23, 100, 0.5f}};
    patch.stepsequences[0][11].loop_end = 3;
    patch.msegs[0][0].n_activeSegments = 9;

    clipboard.copy(Clipboard::whole_scene, 0, -1);
    clipboard.paste(Clipboard::whole_scene, 1, -1);
    for (int p = 0; p < n_scene_params; ++p) {
        // The parameters of the scenes lie 271 apart in one array, from 113 for a and from 384 for
        // b.
        const Parameter &from = *patch.param_ptr[113 + p], &to = *patch.param_ptr[384 + p];
        EXPECT_EQ(to.value.i, from.value.i) << from.name;
        EXPECT_EQ(to.control_type, from.control_type) << from.name;
    }
    EXPECT_EQ(b.osc[2].extra.values[1], -0.5f);
    EXPECT_EQ(b.osc[2].wt.file, file(2));
    EXPECT_EQ(b.mono_voice_priority, 3);
    EXPECT_EQ(patch.hardclip_mode_scene[1], 2);
    EXPECT_THAT(b.modulation_scene, IsEmpty());
    EXPECT_THAT(b.modulation_voice, SizeIs(1));
    EXPECT_EQ(patch.stepsequences[1][11].loop_end, 3);
    EXPECT_EQ(patch.msegs[1][0].n_activeSegments, 9);
}
