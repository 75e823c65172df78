/*
 * Checks the names of modulation sources and the places of their buttons. A name depends on the
 * source, the length asked for, the shape of an LFO and the label of a macro.
 */
#include "gui/controls/modulation_sources.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(ModulationSources, AreNamedAsTheUserKnowsThem)
{
    const struct
    {
        int source;
        int shape;
        const char *label, *full, *brief;
    } cases[] = {
        {18, ls_step_sequencer, "", "Voice Step Sequencer 2", "SEQ 2"},
        {23, ls_mseg, "", "Scene MSEG 1", "S-MSEG 1"},
        {28, ls_function, "", "Scene Envelope 6", "S-ENV 6"},
        {25, ls_sine, "", "Scene LFO 3", "S-LFO 3"},
        {9, ls_mseg, "Cutoff", "Cutoff (Macro 3)", "Cutoff (Macro 3)"},
        {9, 0, "-", "Macro 3", "Macro 3"},
        {3, ls_mseg, "", "Polyphonic Aftertouch", "Poly AT"},
        {n_modsources, 0, "", "", ""},
    };
    for (const auto& [source, shape, label, full, brief] : cases) {
        EXPECT_EQ(modulator_name(source, NameLength::full, shape, label), full);
        EXPECT_EQ(modulator_name(source, NameLength::brief, shape, label), brief);
    }
}

TEST(ModulationSources, HavePlacesOfTheirOwn)
{
    juce::RectangleList<int> taken;
    for (int source = 0; source < n_modsources; ++source) {
        const auto place = modulation_source_place(source);
        // Source 0 has no button, nor has a source that shares the button of another.
        const bool has_button = source && source_with_button(source) == source;
        EXPECT_EQ(!place.isEmpty(), has_button) << source;
        // Compared before it is added, or each place would meet itself.
        EXPECT_FALSE(taken.intersectsRectangle(place)) << source;
        EXPECT_TRUE(juce::Rectangle(745, 70).contains(place)) << source;
        taken.add(place);
    }
}
