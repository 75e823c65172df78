/*
 * Feeds small hand-made XML documents to the patch loader and checks what becomes of them. A
 * document names its revision, and the loader uses that to translate old values and settings so
 * that the patch sounds as before; the same text under a newer revision has to come through
 * untranslated. Documents newer than the loader knows still load, with a warning. The last test
 * mixes indices, sizes and numbers out of range and expects each one it checks to be clamped,
 * replaced or dropped while the load succeeds.
 */
#include "common/parameters/filter_types.h"
#include "support.h"

#include <algorithm>

// Documents as older versions, other programs and accidents leave them.

namespace
{
// Joins the pieces without escaping anything, so the caller must pass well-formed XML.
std::string document(int revision, const std::string& parameters, const std::string& rest = "")
{
    return "<patch revision=\"" + std::to_string(revision) + "\"><parameters>" + parameters +
           "</parameters>" + rest + "</patch>";
}

// Type "0" marks an integer and "2" a float. For a float parameter an integer is taken as the bits
// of the float, as one of the cases below shows.
std::string element(const std::string& name, const std::string& value, const char* type = "0")
{
    return "<" + name + " type=\"" + type + "\" value=\"" + value + "\"/>";
}

float number(const Parameter& parameter)
{
    return parameter.value_kind == ValueKind::floating ? parameter.value.f : float(parameter.value.i);
}
}

TEST(OldPatches, SoundAsTheyDid)
{
    const auto filter = [](int type, int subtype) {
        return element("a_filter1_type", std::to_string(type)) +
               element("a_filter1_subtype", std::to_string(subtype)) +
               element("a_filter1_resonance", "0.5", "2");
    };
    // With -0.5 and 1, revision 7 turns the two pans into their middle, (-0.5 + 1) / 2 = 0.25, and
    // half their distance, (1 + 0.5) / 2 = 0.75. At revision 4 the result is 0 and 1, which is
    // what -1 and 1 would give. Revision 8 keeps the numbers as written.
    const std::string stereo =
        element("a_fb_config", "5") + element("a_pan", "-0.5", "2") + element("a_pan2", "1", "2");
    const std::string type = "a_filter1_type", subtype = "a_filter1_subtype";

    struct Case
    {
        int revision;
        std::string parameters, name;
        float upgraded;
    };
    // Where the same settings appear under neighbouring revisions, the pair pins down the revision
    // at which a translation stops: polylimit 8 becomes 16 at revision 15 but stays 8 at 16.
    // Translations also add up, so filter 1 with subtype 2 ends at subtype 0 from revision 5, at 1
    // from 7 and at 2 from 8. A new translation needs a case on both sides of its limit.
    const Case cases[] = {
        {0, element("a_env2_attack_shape", "1"), "a_env2_attack_shape", 2},
        {1, element("b_lfo3_decay", "5", "2"), "b_lfo3_sustain", 1},
        {1, element("b_lfo3_decay", "4", "2"), "b_lfo3_sustain", 0},
        {2, filter(9, 0), type, 25},
        {2, filter(9, 0), subtype, 1},
        {2, filter(3, 0), subtype, 3},
        {3, filter(9, 0), type, 25},
        {3, filter(9, 0), subtype, 0},
        {4, stereo, "a_pan", 0},
        {4, stereo, "a_pan2", 1},
        {7, stereo, "a_pan", 0.25},
        {7, stereo, "a_pan2", 0.75},
        {8, stereo, "a_pan", -0.5},
        {5, filter(1, 2), "a_filter1_resonance", 0.458837f},
        {5, filter(2, 2), "a_filter1_resonance", 0.471429f},
        {5, filter(1, 2), subtype, 0},
        {7, filter(1, 2), subtype, 1},
        {7, filter(7, 0), subtype, 1},
        {8, filter(1, 2), subtype, 2},
        {9, element("character", "2"), "character", 0},
        {10, element("character", "2"), "character", 2},
        {14, filter(6, 4), type, 23},
        {14, filter(6, 4), subtype, 1},
        {14, filter(7, 1), type, 7},
        {14, filter(11, 6), type, 20},
        {14, filter(11, 6), subtype, 1},
        {15, filter(11, 3), type, 11},
        {15, element("polylimit", "8"), "polylimit", 16},
        {16, element("polylimit", "8"), "polylimit", 8},
        {12, element("a_pbrange_up", "12.000000", "2"), "a_pbrange_up", 12},
        {12, element("a_pbrange_up", "1094713344"), "a_pbrange_up", 12}, // the bits of that float
        {12, element("a_osc1_param0", "4") + element("a_osc1_type", "1"), "a_osc1_param0",
         1}, // once, or it is 8
    };
    // One patch takes all the documents in turn, so a load must not let values of the case before
    // it show through.
    const auto patch = new_patch();
    for (const Case& old : cases) {
        SCOPED_TRACE("revision " + std::to_string(old.revision) + " " + old.name + " in " + old.parameters);
        ASSERT_TRUE(patch->load_xml(document(old.revision, old.parameters), {}));
        EXPECT_NEAR(number(parameter(*patch, old.name)), old.upgraded, 1e-5);
    }
}

TEST(OldPatches, KeepTheirSettingsBesideTheParameters)
{
    const auto patch = new_patch();
    // Source 13 occurs twice on the same parameter; the two depths are added, 1 + 0.5 = 1.5, and
    // leave one routing. Source 14 is renumbered to 15 at revision 8, which moves it from the
    // scene list to the voice list. At revision 16 it keeps its number, and the scene list has two
    // entries.
    const std::string parameters = "<a_filter1_cutoff type=\"2\" value=\"3\">"
                                   "<modrouting source=\"13\" depth=\"1\"/>"
                                   "<modrouting source=\"14\" depth=\"2\"/>"
                                   "<modrouting source=\"13\" depth=\"0.5\"/></a_filter1_cutoff>"
                                   "<a_drift type=\"2\" value=\"0\"/><a_lfo1_rate type=\"2\" value=\"1\"/>";
    // The segment starts at 0.5 and ends at -1. At revision 8 the end is replaced by the start, at
    // revision 16 it stays.
    const std::string mseg = "<msegs><mseg scene=\"1\" i=\"8\" editMode=\"1\" activeSegments=\"1\">"
                             "<segments><segment duration=\"1\" v0=\"0.5\" nv1=\"-1\"/></segments>"
                             "</mseg></msegs>";

    ASSERT_TRUE(patch->load_xml(document(8, parameters, mseg), {}));
    ASSERT_EQ(patch->scene[0].modulation_scene.size(), 1u);
    EXPECT_EQ(patch->scene[0].modulation_scene[0].source_id, 13);
    EXPECT_EQ(patch->scene[0].modulation_scene[0].depth, 1.5f) << "a second paste used to double it";
    ASSERT_EQ(patch->scene[0].modulation_voice.size(), 1u);
    EXPECT_EQ(patch->scene[0].modulation_voice[0].source_id, 15)
        << "there were seven macros, now there are eight";
    EXPECT_FALSE(patch->scene[0].drift.extend_range);
    EXPECT_FALSE(patch->scene[0].lfo[1].rate.deactivated) << "LFOs could not stand still";
    EXPECT_EQ(patch->scene[0].mono_voice_priority, 0);
    EXPECT_FALSE(patch->correctly_tuned_comb_filter);
    EXPECT_FALSE(patch->sines_have_character);
    EXPECT_EQ(patch->performance.tuning_application_mode, 0);
    EXPECT_EQ(patch->msegs[1][8].segments[0].nv1, 0.5f) << "cycles used to end where they began";
    // The two flags have to be in the saved document themselves. If they were derived from its
    // revision again, a patch saved anew would get them as true, like the document of revision 16
    // below, and sound different.
    EXPECT_TRUE(patch->load_xml(patch->save_xml(), {}));
    EXPECT_FALSE(patch->correctly_tuned_comb_filter) << "saved anew it sounds as it did";
    EXPECT_FALSE(patch->sines_have_character);

    ASSERT_TRUE(patch->load_xml(document(16, parameters, mseg), {}));
    EXPECT_EQ(patch->scene[0].modulation_scene.size(), 2u);
    EXPECT_TRUE(patch->scene[0].drift.extend_range);
    EXPECT_TRUE(patch->correctly_tuned_comb_filter);
    EXPECT_TRUE(patch->sines_have_character);
    EXPECT_EQ(patch->performance.tuning_application_mode, 1);
    EXPECT_EQ(patch->msegs[1][8].segments[0].nv1, -1.f);
}

TEST(OldPatches, KeepWhatAutomationOfTheirFeedbackMeans)
{
    // The first pair fixes the element type of the list, which lets the others be bare braces. The
    // number is the index of the feedback parameter within the oscillator.
    for (const auto& [type, feedback] : {std::pair(ot_sine, 1), {ot_fm2, 6}, {ot_fm3, 6}}) {
        const auto patch = new_patch(), reopened = new_patch();
        // The old range has to survive two things: being saved and read into another patch, and a
        // refresh of an oscillator in the other scene.
        ASSERT_TRUE(patch->load_xml(document(12, element("b_osc2_type", std::to_string(type))), {}));
        ASSERT_TRUE(reopened->load_xml(patch->save_xml(), {}));
        reopened->refresh_control_types(&reopened->scene[0].osc[0]); // somebody changes another oscillator
        OscillatorStorage& osc = reopened->scene[1].osc[1];
        // The middle of 0 to 1 is 0.5. Had the range already become -1 to 1, the same position
        // would give 0, and recorded automation would change its meaning.
        osc.p[feedback].set_value_normalized(0.5f);
        EXPECT_EQ(osc.p[feedback].value.f, 0.5f) << "0 to 1, as it was";
        reopened->refresh_control_types(&osc);
        EXPECT_EQ(osc.p[feedback].min_value.f, -1.f) << "a new oscillator";
    }
}

TEST(NewerPatches, LoadWithAWarning)
{
    const auto patch = new_patch();
    EXPECT_TRUE(patch->load_xml(document(16, element("a_pan", "0.5", "2")), {}));
    EXPECT_EQ(patch->warning_of_newer_revision(), "");
    // Revision 16 is the newest one that loads without a warning. The pan differs from the one
    // before, so the last check proves that this document was applied and not merely accepted.
    EXPECT_TRUE(patch->load_xml(document(17, element("a_pan", "0.25", "2")), {}));
    EXPECT_NE(patch->warning_of_newer_revision(), "");
    EXPECT_EQ(patch->scene[0].pan.value.f, 0.25f);
}

TEST(HostileDocuments, CannotLeadPastATable)
{
    // An index or a choice out of range goes to a limit or a default, a float that is infinite or
    // too large for its type becomes 0. The muted mixer channel gets 512, whose lowest byte is 0,
    // so storing the integer unchanged could read back as false. The routings on the cutoff all
    // fail: a source past the table, source 0, a depth that is no number and a missing depth. The
    // octave cannot be modulated, which leaves the two on the resonance.
    const std::string parameters =
        element("a_filter1_type", "99") + element("a_filter1_subtype", "99") + element("a_fb_config", "-3") +
        element("scene_active", "7") + element("fx1_type", "500") + element("a_osc1_type", "-1") +
        element("a_pan", "inf", "2") + element("a_pan2", "1e99", "2") + element("a_ws_drive", "-1") +
        element("a_mute_o1", "512") + "<a_cutoff/>" +
        "<a_filter1_cutoff type=\"2\" value=\"1\"><modrouting source=\"" + std::to_string(n_modsources) +
        "\" depth=\"1\"/>"
        "<modrouting source=\"0\" depth=\"1\"/><modrouting source=\"7\" depth=\"nan\"/>"
        "<modrouting source=\"7\"/></a_filter1_cutoff>"
        "<a_filter1_resonance type=\"2\" value=\"0\"><modrouting source=\"7\" depth=\"0.25\"/>"
        "<modrouting source=\"7\" depth=\"0.5\"/></a_filter1_resonance>"
        "<a_octave type=\"2\" value=\"1\"><modrouting source=\"7\" depth=\"1\"/></a_octave>";
    // Entries with a bad scene, oscillator or index must be skipped before they are used to
    // address an array. Counts are treated differently: 65 extra values give none at all, while
    // 129 segments are cut to 128. The ü takes bytes 15 and 16 of its label in UTF-8 and is
    // dropped whole.
    const std::string rest =
        "<extraoscdata><x scene=\"0\" osc=\"3\" extra_n=\"1\"/><x scene=\"0\" osc=\"1\" extra_n=\"65\"/>"
        "</extraoscdata><stepsequences><sequence scene=\"1\" i=\"2\" loop_start=\"-4\" loop_end=\"900\"/>"
        "<sequence scene=\"2\" i=\"2\"/></stepsequences><msegs><mseg scene=\"0\" i=\"-1\"/>"
        "<mseg scene=\"0\" i=\"0\" activeSegments=\"129\" axisWidth=\"-inf\"/></msegs>"
        "<customcontroller><entry i=\"8\" label=\"x\"/><entry i=\"0\" label=\"ABCDEFGHIJKLMNü\"/>"
        "</customcontroller>";
    const auto patch = new_patch();
    ASSERT_TRUE(patch->load_xml(document(16, parameters, rest), {}));

    const SceneStorage& scene = patch->scene[0];
    const int last_type = filter_type_count - 1, subtypes = filter_type_info(last_type).subtype_count;
    EXPECT_EQ(scene.filterunit[0].type.value.i, last_type);
    // The max covers a type without subtypes, where the count minus one would be -1.
    EXPECT_EQ(scene.filterunit[0].subtype.value.i, std::max(0, subtypes - 1)) << "its last one";
    EXPECT_EQ(scene.fb_config.value.i, 0);
    EXPECT_EQ(patch->scene_active.value.i, 1);
    EXPECT_EQ(patch->fx[0].type.value.i, 0);
    EXPECT_EQ(scene.osc[0].type.value.i, ot_sine);
    EXPECT_EQ(scene.pan.value.f, 0.f);
    EXPECT_EQ(scene.pan2.value.f, 0.f);
    EXPECT_EQ(scene.wsunit.drive.value.f, 0.f) << "the bits of -1 are no number";
    EXPECT_TRUE(scene.mixer[SceneStorage::mix_o1].mute.value.b);
    ASSERT_EQ(scene.modulation_scene.size(), 1u) << "a source moves a parameter once";
    EXPECT_EQ(scene.modulation_scene[0].depth, 0.75f);
    EXPECT_TRUE(scene.modulation_voice.empty());
    EXPECT_EQ(scene.osc[1].extra.count, 0);
    EXPECT_EQ(patch->stepsequences[1][2].loop_start, 0);
    EXPECT_EQ(patch->stepsequences[1][2].loop_end, 15);
    EXPECT_EQ(patch->msegs[0][0].n_activeSegments, 128);
    EXPECT_EQ(patch->msegs[0][0].axisWidth, -1.f);
    EXPECT_STREQ(patch->custom_controller_label[0], "ABCDEFGHIJKLMN") << "no half characters";
}
