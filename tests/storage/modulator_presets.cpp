/*
 * Sends LFO settings through preset files and checks what arrives in another LFO, how presets are
 * listed, and which files and names are refused. A preset is saved from a scene and an LFO index,
 * and the shape of that LFO decides its category. Messages pile up in the storage until they are
 * taken, so a test empties them before it looks for the next one.
 */
#include "instance.h"

#include "common/patch/mseg_model.h"
#include "common/storage/installed_files.h"
#include "common/storage/modulator_presets.h"

using namespace testing;
namespace Library = ModulatorPresetLibrary;

namespace
{
struct ModulatorPresets : Instances
{
    // Stands before the two references, which are initialized after it and point into its patch.
    std::unique_ptr<OvrinStorage> storage = start();
    OvrinPatch& patch = storage->get_patch();
    LFOStorage& lfo = patch.scene[0].lfo[1];

    // Gives one line per category, such as "Slow|Wide: Saw 9 Saw 10", so a single comparison
    // covers grouping, order and names.
    std::string listed()
    {
        std::string text;
        for (const auto& category : Library::scanPresetFolders(*storage)) {
            text += category.parent() + "|" + category.name() + ":";
            for (const auto& preset : category.presets) text += " " + preset.name;
            text += "\n";
        }
        return text;
    }
};
}

TEST_F(ModulatorPresets, GoFromOneLfoToAnother)
{
    lfo.shape.value.i = ls_mseg;
    lfo.rate.value.f = 2.5f;
    lfo.rate.temposync = true;
    lfo.rate.deactivated = true;
    lfo.magnitude.extend_range = true;
    lfo.deform.deform_type = 2;
    lfo.trigmode.value.i = 2;
    lfo.unipolar.value.b = true;
    MSEGModel::create_sine_shape(patch.msegs[0][1], 3);
    // The dot belongs to the name: cut off like an extension, 1.5 and 1.6 would both become
    // "Wobble 1".
    Library::savePresetFile("Wobble 1.5", *storage, 0, 1);
    lfo.shape.value.i = ls_step_sequencer;
    patch.stepsequences[0][1].steps[3] = -0.5f;
    // Sets bits 2, 17 and 32, the last of which would be lost if the mask passed through 32 bits.
    patch.stepsequences[0][1].trigmask = 0x0001'0002'0004;
    Library::savePresetFile("Wobble 1.6", *storage, 0, 1);
    EXPECT_EQ(listed(), "|MSEG: Wobble 1.5\n|Step Seq: Wobble 1.6\n");

    LFOStorage& other = patch.scene[1].lfo[7];
    const auto& files = Library::scanPresetFolders(*storage);
    ASSERT_TRUE(Library::loadPresetFile(files[0].presets[0].path, *storage, 1, 7));
    EXPECT_EQ(other.shape.value.i, ls_mseg);
    EXPECT_EQ(other.rate.value.f, 2.5f);
    EXPECT_TRUE(other.rate.temposync && other.rate.deactivated && other.magnitude.extend_range);
    EXPECT_EQ(other.deform.deform_type, 2);
    EXPECT_EQ(other.trigmode.value.i, 2);
    EXPECT_TRUE(other.unipolar.value.b);
    EXPECT_EQ(patch.msegs[1][7].n_activeSegments, patch.msegs[0][1].n_activeSegments);
    ASSERT_TRUE(Library::loadPresetFile(files[1].presets[0].path, *storage, 1, 7));
    EXPECT_EQ(patch.stepsequences[1][7], patch.stepsequences[0][1]);
    EXPECT_THAT(take_messages(), IsEmpty());
}

TEST_F(ModulatorPresets, AreSavedInTheirFolderAndReplacedOnlyWhenAsked)
{
    for (const char* name : {"", "..", "../Init", "a\\b"}) Library::savePresetFile(name, *storage, 0, 1);
    EXPECT_THAT(take_messages(), SizeIs(4));
    EXPECT_EQ(listed(), "");

    Library::savePresetFile("Slow", *storage, 0, 1);
    const std::string name = "user/Modulator Presets/LFO/Slow.modpreset", before = folder.read(name);
    EXPECT_THAT(before, HasSubstr("<lfo shape=\"0\">"));
    lfo.rate.value.f = 5.f;
    // The next message taken has to be the question, so whatever the first save left is emptied
    // here.
    while (storage->messages.take()) {
    }
    Library::savePresetFile("Slow", *storage, 0, 1);
    const auto question = storage->messages.take();
    EXPECT_THAT(question.value().text, HasSubstr("'Slow' already exists"));
    // Asking alone must not touch the file; the new rate gets there with the answer.
    EXPECT_EQ(folder.read(name), before);
    question->answer(true);
    EXPECT_THAT(folder.read(name), HasSubstr("<rate v=\"5\""));
}

TEST_F(ModulatorPresets, OfFactoryAndUserShareTheirFolders)
{
    // Both roots have Slow/Wide, which becomes one category where 9 sorts before 10 as a number.
    // Slow holds no preset of its own but is still listed, and the txt file is skipped.
    for (const char* file :
         {"data/modulator_presets/Slow/Wide/Saw 10.modpreset", "data/modulator_presets/Top.modpreset",
          "user/Modulator Presets/Slow/Wide/Saw 9.modpreset", "user/Modulator Presets/Slow/Wide/no.txt"})
        folder.write(file, "");
    storage->refresh_lists();
    storage->installed_files()->finish_refresh();
    EXPECT_EQ(listed(), "|: Top\n|Slow:\nSlow|Wide: Saw 9 Saw 10\n");
}

TEST_F(ModulatorPresets, ThatAreDamagedHarmNothing)
{
    lfo.shape.value.i = ls_saw;
    lfo.rate.value.f = 1.f;
    // Empty, cut off, wrong root, no shape, a shape out of range, no params: each gives one
    // message and leaves the shape alone.
    for (const char* text :
         {"", "<lfo", "<patch/>", "<lfo/>", "<lfo shape='10'><params/></lfo>", "<lfo shape='3'/>"})
    {
        EXPECT_FALSE(Library::loadPresetFile(folder.write("a.modpreset", text), *storage, 0, 1)) << text;
        EXPECT_THAT(take_messages(), SizeIs(1));
        EXPECT_EQ(lfo.shape.value.i, ls_saw);
    }
    lfo.rate.temposync = true;
    lfo.attack.value.f = -1.f;
    // The delay of 1e30 is cut to its maximum and the trigger mode of -7 rises to 0, while attack,
    // which the file leaves out, stays at -1.
    EXPECT_TRUE(Library::loadPresetFile(
        folder.write("a.modpreset", "<lfo shape='0'><params><rate/><phase v='nan'/><delay v='1e30'/>"
                                    "<trigmode i='-7'/><sustain i='1' temposync='1'/></params></lfo>"),
        *storage, 0, 1));
    EXPECT_EQ(lfo.rate.value.f, 1.f); // kept, without the options that the file doesn't give it
    EXPECT_FALSE(lfo.rate.temposync);
    EXPECT_EQ(lfo.start_phase.value.f, 0.f);
    EXPECT_EQ(lfo.delay.value.f, lfo.delay.max_value.f);
    EXPECT_EQ(lfo.trigmode.value.i, 0);
    EXPECT_FALSE(lfo.sustain.temposync);
    EXPECT_EQ(lfo.attack.value.f, -1.f);
}
