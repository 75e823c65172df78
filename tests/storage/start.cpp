/*
 * Starts storages on temporary folders and checks what they find there, what they report and which
 * folders they choose. Most tests fill the folders first and then call start(), which leaves its
 * messages in messages_at_start. Later tests run several instances on the same folders: these
 * share file lists and samples, and a refresh replaces a list with a new one while holders of the
 * old one keep it unchanged.
 */
#include "common/storage/factory_configuration.h"
#include "common/storage/installed_files.h"
#include "common/storage/user_defaults.h"
#include "platform/files.h"

#include "instance.h"

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

using Start = Instances;

TEST_F(Start, EmptyFoldersGiveAnInstanceThatTellsWhatIsMissing)
{
    const auto storage = start();
    // Each kind of trouble gives its own message, and the instance is still usable afterwards,
    // with empty lists and no table ready.
    EXPECT_THAT(messages_at_start, ElementsAre(StartsWith("Ovrin is not properly installed.: "),
                                               StartsWith("Ovrin Installation Error: "),
                                               StartsWith("Ovrin Resources Loading Error: ")));
    EXPECT_EQ(storage->window_wavetable.size, 0);
    EXPECT_TRUE(storage->wt_list()->entries.empty());
    for (const auto& scene : storage->get_patch().scene)
        for (const auto& osc : scene.osc) EXPECT_FALSE(osc.wt.ready);
    EXPECT_THAT(take_messages(), IsEmpty());
}

TEST_F(Start, ReadsWhatTheFactoryShips)
{
    // The sections stand side by side without a common root element. The entry ties parameter 0 to
    // controller 7, which is checked on the patch below.
    folder.write("data/configuration.xml",
                 R"(<osc><type i="0" name="Classic"/></osc><midictrl><entry p="0" ctrl="7"/></midictrl>)");
    // Entries that lack their group, id or address are skipped. Of two entries for the same
    // parameter the last one counts, and one with a type goes into a separate map, so "#window"
    // doesn't replace "#one".
    folder.write("data/paramdocumentation.xml", R"(<param-doc>
        <ctrl_group group="2" help_url="#osc"/> <ctrl_group help_url="#lost"/>
        <param id="osc.param_1" help_url="#old"/> <param id="osc.param_1" help_url="#one"/>
        <param id="osc.param_1" type="7" help_url="#window"/> <param help_url="#lost"/> <param id="empty"/>
        <special id="mseg-editor" help_url="#mseg"/></param-doc>)");
    write_wavetable("data/windows.wt", 16384, 1024, 9);
    write_wavetable("data/wavetables/Basic/Saw 2.wt", 100);
    const auto storage = start();
    EXPECT_THAT(messages_at_start, IsEmpty());

    FactoryConfiguration& configuration = *storage->configuration;
    EXPECT_STREQ(configuration.get_snapshot_section("osc")->FirstChildElement()->Attribute("name"),
                 "Classic");
    // The file has no such section, and asking twice must give the same answer.
    EXPECT_EQ(configuration.get_snapshot_section("fx"), configuration.get_snapshot_section("fx"));
    EXPECT_EQ(configuration.help_url_for_control_group.at(2), "#osc");
    EXPECT_THAT(configuration.help_url_for_parameter, ElementsAre(testing::Pair("osc.param_1", "#one")));
    EXPECT_EQ(configuration.help_url_for_parameter_and_type.at({"osc.param_1", 7}), "#window");
    EXPECT_EQ(configuration.help_url_for_special_key.at("mseg-editor"), "#mseg");

    EXPECT_EQ(storage->window_wavetable.n_tables, 9);
    EXPECT_EQ(storage->get_patch().param_ptr[0]->midictrl, 7);
    OscillatorStorage& osc = storage->get_patch().scene[0].osc[0];
    // No table is loaded until the oscillator gets a type that plays one; the request below sets
    // that off.
    EXPECT_FALSE(osc.wt.ready);
    osc.request_type(ot_window);
    storage->finish_wavetable_loads();
    EXPECT_EQ(storage->find_wavetable(*storage->wt_list(), osc), 0);
    EXPECT_STREQ(osc.wavetable_display_name, "Saw 2");
}

TEST_F(Start, ThePreferenceMovesTheUserFolderButNotItself)
{
    {
        // This instance is gone when the block ends, so the next one learns of the other folder
        // only through the preference.
        const auto storage = start();
        EXPECT_EQ(storage->user_fx_path, folder / "user/FXSettings");
        folder.write("elsewhere/Mine/Lead.fxp", "");
        storage->set_user_folder((folder / "elsewhere").string());
        // The list belongs to the new folder as soon as the call returns, with the one patch
        // written there before.
        EXPECT_EQ(storage->patch_list()->entries.size(), 1u);
        storage->save_midi_mapping("Knobs");
        EXPECT_NE(folder.read("elsewhere/MIDIMappings/Knobs.ovrmid"), "");
    }
    const auto storage = start();
    EXPECT_EQ(storage->user_fx_path, folder / "elsewhere/FXSettings");
    EXPECT_EQ(storage->patch_list()->entries.size(), 1u);
    // The preferences stay in the first folder, because a start has to read them there to learn
    // where the user folder is.
    EXPECT_EQ(UserDefaults::file_path(*storage), folder / "user/OvrinUserDefaults.xml");
}

TEST_F(Start, FoldersBesideTheModuleComeFirst)
{
    // The choice depends on where the running program lies, so the test copies its own program
    // into the temporary folder and runs it. The copy enters this same test, knows itself by its
    // name, writes the two paths to the file "told" beside it and returns.
    const auto program = platform::module_file();
    if (program.stem() == "copy") { // which the test runs below
        const OvrinStorage storage;
        std::ofstream(program.parent_path() / "told", std::ios::binary) << storage.data_path << "\n"
                                                                        << storage.user_data_path;
        return;
    }
    const auto copy = (folder / "copy").replace_extension(program.extension());
    const auto folders = [&] {
        // The filter keeps the copy to this one test. Its exit code must be 0, or what it told
        // means nothing.
        EXPECT_EQ(std::system((copy.string() + " --gtest_filter=*FoldersBesideTheModule*").c_str()), 0);
        return folder.read("told");
    };
    // Joining with an empty path adds a separator at the end, which the data path has and the user
    // path doesn't.
    const auto expected = [](const fs::path& data, const fs::path& user) {
        return platform::path_to_utf8(data / "") + "\n" + platform::path_to_utf8(user);
    };
    fs::copy_file(program, copy);
    // A plain file under that name must not be chosen, so the usual folders of the system are
    // expected.
    folder.write("OvrinData", "a file of that name is no folder");
    EXPECT_EQ(folders(),
              expected(platform::local_data_folder() / "Ovrin", platform::documents_folder() / "Ovrin"));
    // The file has to go first, since a folder of the same name can't be made beside it.
    fs::remove(folder / "OvrinData");
    fs::create_directory(folder / "OvrinData");
    fs::create_directory(folder / "OvrinUserData");
    EXPECT_EQ(folders(), expected(folder / "OvrinData", folder / "OvrinUserData"));
}

using StartThreads = Start;

// Disks may be slow, and wavetables are large.
TEST_F(StartThreads, InstancesShareWhatWasReadOnce)
{
    write_wavetable("data/wavetables/Basic/Saw.wt", 100);
    folder.write("user/Mine/Lead.fxp", "");
    const auto first = start(), second = start();
    const auto list = first->patch_list();
    // Compares the pointers and not the contents: both instances hold the very same list.
    EXPECT_EQ(second->patch_list(), list);
    // Returns the address of the samples, so equal results mean that two oscillators share one
    // copy in memory.
    const auto samples = [](OvrinStorage& storage, int scene, int number) {
        OscillatorStorage& osc = storage.get_patch().scene[scene].osc[number];
        osc.request_type(ot_wavetable);
        storage.finish_wavetable_loads();
        return osc.wt.table_f32(0, 0);
    };
    EXPECT_NE(samples(*first, 0, 0), nullptr);
    EXPECT_EQ(samples(*first, 1, 2), samples(*second, 0, 0));

    // What one of them writes is there at once; what comes from elsewhere, soon after somebody looks again.
    const auto has = [&](std::string_view name) {
        // Holds on to the list while it is searched, as a refresh may put another in its place.
        // Exactly one match is asked for, so a file listed twice fails as well.
        const auto now = second->patch_list();
        return std::ranges::count(now->entries, name, &PatchListEntry::name) == 1;
    };
    // The file is announced through the first instance and looked for through the second, without
    // any waiting.
    first->installed_files()->add(folder.write("user/New/Mine/Bass.fxp", ""));
    EXPECT_TRUE(has("Bass"));
    folder.write("user/Mine/Pad.fxp", "");
    // Pad.fxp was written without telling anybody, and this start is what makes the folders be
    // read again.
    const auto third = start();
    // Waits up to 500 times 10 ms, about five seconds, and goes on as soon as the file is listed.
    for (int tries = 0; !has("Pad") && tries < 500; ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(has("Pad") && has("Bass") && has("Lead"));
    EXPECT_EQ(list->entries.size(), 1u) << "a list never changes";
}

// Somebody edits presets by hand, and refreshes the lists while they are still read.
TEST_F(StartThreads, ARefreshBringsTheFilesAsTheyAreNow)
{
    // Enough files that the first reading may still be going on when the refresh comes.
    for (int i = 0; i < 500; ++i) folder.write("user/FXSettings/" + std::to_string(i) + ".ovrfx", "old");
    const auto files = InstalledFiles::of((folder / "data").string(), (folder / "user").string());
    const fs::path first = files->contents()->user.files_below(folder / "user", ".ovrfx").front();
    folder.write(first.string(), "new");
    files->refresh();
    // Must be the result of the refresh. What the earlier reading found may still say "old" and
    // must not be taken for it.
    EXPECT_EQ(files->effect_presets()->at(first), "new");
}
