/*
 * Saves and loads MIDI assignments through real files in a temporary folder: the defaults that a
 * new instance starts with, and mappings with a name. The tests change bindings and macro
 * controllers in memory, save, change them again and load, so that a value can only come back from
 * the file. Questions to the user arrive through storage->messages, and errors through the log of
 * the base class.
 */
#include "instance.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Key;
using testing::StartsWith;

namespace
{
struct MidiControllers : Instances
{
    std::unique_ptr<OvrinStorage> storage = start();
    // Looked up through storage at each call, so it follows when a test starts a new instance.
    SharedWord<int>& binding(int id) { return storage->get_patch().param_ptr[id]->midictrl; }
};
}

TEST_F(MidiControllers, DefaultsReachEveryNewInstance)
{
    binding(5) = 20;
    binding(200) = 21;
    storage->controllers[7] = 99;
    storage->save_midi_defaults();
    storage = start();
    EXPECT_EQ(binding(5), 20);
    EXPECT_EQ(binding(200), 21);
    // A binding in scene A is mirrored 271 parameters further on: 200 + 271 = 471.
    EXPECT_EQ(binding(471), 21); // the same in scene B
    EXPECT_EQ(binding(6), -1);
    EXPECT_EQ(storage->controllers[7], 99);
    EXPECT_EQ(storage->controllers[0], 41);
}

TEST_F(MidiControllers, TheUsersDefaultsReplaceTheFactorysSectionBySection)
{
    folder.write("data/configuration.xml", R"(<midictrl><entry p="0" ctrl="7"/></midictrl>
                                              <customctrl><entry p="0" ctrl="1"/></customctrl>)");
    // The user's file has only customctrl, so the factory's midictrl stays and parameter 0 keeps
    // 7. The factory's customctrl is dropped as a whole: controller 0 goes back to 41, not to 1.
    // An entry without ctrl leaves controller 2 at its 43.
    folder.write("user/OvrinMIDIDefaults.xml",
                 R"(<midiconfig><customctrl><entry p="1" ctrl="2"/><entry p="8" ctrl="3"/>
                                                  <entry p="2"/></customctrl></midiconfig>)");
    storage = start();
    EXPECT_EQ(binding(0), 7);
    EXPECT_EQ(storage->controllers[0], 41);
    EXPECT_EQ(storage->controllers[1], 2);
    EXPECT_EQ(storage->controllers[2], 43);
}

TEST_F(MidiControllers, NamedMappingsComeBack)
{
    binding(5) = 20;
    binding(113) = 0;
    // The ampersand and quotes must survive being written as XML.
    storage->save_midi_mapping("Drums & 'Bass'");
    storage->controllers[0] = 1;
    folder.write("user/MIDIMappings/macros.ovrmid",
                 R"(<ovrin-midi name="Macros"><customctrl><ctrl i="0" cc="12"/>
                                                       </customctrl></ovrin-midi>)");
    folder.write("user/MIDIMappings/clear.ovrmid", R"(<ovrin-midi name="Clear"><midictrl/></ovrin-midi>)");
    folder.write("user/MIDIMappings/capitals.OVRMID",
                 R"(<ovrin-midi name="Capitals"><midictrl/></ovrin-midi>)");
    folder.write("user/MIDIMappings/nameless.ovrmid", R"(<ovrin-midi><midictrl/></ovrin-midi>)");
    folder.write("user/MIDIMappings/broken.ovrmid", R"(<ovrin-midi name="Broken")");
    storage->refresh_midi_mapping_list();
    // The capitals, nameless and broken files are left out, and the names come sorted.
    EXPECT_THAT(storage->user_midi_mappings, ElementsAre(Key("Clear"), Key("Drums & 'Bass'"), Key("Macros")));

    storage->load_midi_mapping("Macros");
    EXPECT_EQ(storage->controllers[0], 12);
    // A mapping without a midictrl section leaves the bindings alone, while the empty section in
    // Clear removes them all.
    EXPECT_EQ(binding(5), 20);
    binding(655) = 3;
    storage->load_midi_mapping("Clear");
    for (const int id : {5, 113, 384, 655}) EXPECT_EQ(binding(id), -1);
    storage->load_midi_mapping("Drums & 'Bass'");
    EXPECT_EQ(binding(5), 20);
    EXPECT_EQ(binding(384), 0);
    EXPECT_EQ(storage->controllers[0], 41);
    EXPECT_THAT(take_messages(), IsEmpty());
}

TEST_F(MidiControllers, ANamedMappingIsReplacedOnlyWhenAsked)
{
    binding(5) = 20;
    storage->save_midi_mapping("Live");
    binding(5) = 21;
    // The name is taken, so this only asks. The file keeps 20 until the answer.
    storage->save_midi_mapping("Live");
    const auto question = storage->messages.take();
    storage->load_midi_mapping("Live");
    EXPECT_EQ(binding(5), 20);
    binding(5) = 22;
    // The answer writes 21, the state when saving was asked for, and not the 22 set since.
    question.value().answer(true); // what was there when it was saved
    storage->load_midi_mapping("Live");
    EXPECT_EQ(binding(5), 21);
}

TEST_F(MidiControllers, AFailedSaveIsToldAndLeavesTheFile)
{
    if (!disks_can_fail) GTEST_SKIP() << "this system has no disk that fails on demand";
    // Both files exist before the disk fills up, so there is something that a failed save could
    // spoil.
    storage->save_midi_mapping("Live");
    storage->save_midi_defaults();
    const std::string mapping = folder.read("user/MIDIMappings/Live.ovrmid");
    {
        const FullDisk disk(50);
        storage->save_midi_mapping("Live");
        // Replacing needs a yes first, and only then does the write meet the full disk.
        storage->messages.take().value().answer(true);
        storage->save_midi_defaults();
    }
    // The disk works again by now. This save fails because of its name, which would lead out of
    // the mappings folder.
    storage->save_midi_mapping("../Live");
    EXPECT_THAT(take_messages(), ElementsAre(StartsWith("Error: Unable to save MIDI settings to '"),
                                             StartsWith("Error: Unable to save MIDI settings to '"),
                                             StartsWith("Error: Unable to save MIDI settings to '")));
    EXPECT_EQ(folder.read("user/MIDIMappings/Live.ovrmid"), mapping);
    // Just the mapping and the defaults: no half-written file is left beside them.
    EXPECT_EQ(folder.files(), 2u);
}
