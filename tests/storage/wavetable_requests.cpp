/*
 * Follows a wavetable from the request on an oscillator to the samples it plays. A test hands a
 * path to the request, perform_queued_wavetable_loads wakes the loading thread and puts finished
 * tables in place, and finish_wavetable_loads sees the work through before the checks. Each file
 * holds a number of its own, by which sound() tells the tables apart. A request made with exchange
 * leaves the type of the oscillator alone, while one made with load also asks for a type that can
 * play the table.
 */
#include "../support/memory_calls.h"
#include "common/storage/installed_files.h"
#include "instance.h"

#include <cstdlib>
#include <thread>

using testing::ElementsAre;
using testing::EndsWith;
using testing::IsEmpty;
using testing::StartsWith;

namespace
{
struct WavetableRequests : Instances
{
    // Runs while the fixture is being built: the base with its folder is complete, but storage is
    // not set yet, so the work goes through the local instance.
    std::unique_ptr<OvrinStorage> start_with_wavetables()
    {
        for (const int n : {1, 2, 3})
            write_wavetable("data/wavetables/Basic/" + std::to_string(n) + ".wt", n * 1000);
        // Lies outside the wavetable folders and so can be loaded by path but is not in the list.
        write_wavetable("dropped/Größe 1.5.wt", 9000);
        auto instance = start();
        for (auto& scene : instance->get_patch().scene)
            for (auto& each : scene.osc) each.request_first_wavetable();
        instance->finish_wavetable_loads();
        return instance;
    }

    // Undoes the scaling of the samples: 1000 is stored as 1000 / 16384, and the added half makes
    // the cut to an integer round to 1000 again.
    static int sound(const OscillatorStorage& osc) { return int(osc.wt.table_f32(0, 0)[5] * 16384.f + 0.5f); }
    std::string file(int n) const
    {
        return platform::path_to_utf8(folder / ("data/wavetables/Basic/" + std::to_string(n) + ".wt"));
    }
    // Empty if the table that plays is not in the list.
    std::string listed_as(const OscillatorStorage& osc) const
    {
        const auto list = storage->wt_list();
        const int place = storage->find_wavetable(*list, osc);
        return place < 0 ? "" : list->entries[place].name;
    }

    std::unique_ptr<OvrinStorage> storage = start_with_wavetables();
    OscillatorStorage& osc = storage->get_patch().scene[1].osc[1];
};
}

TEST_F(WavetableRequests, OscillatorsBeginWithTheFirstTable)
{
    for (const auto& scene : storage->get_patch().scene)
        for (const auto& each : scene.osc) EXPECT_EQ(sound(each), 1000);
}

TEST_F(WavetableRequests, ListedTablesArriveWithTheirNameAndPlace)
{
    // Cleared by hand, so that only the arriving table can have set it again.
    osc.wt.refresh_display = false;
    osc.wt.request.exchange(file(3));
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 3000);
    EXPECT_EQ(listed_as(osc), "3");
    EXPECT_STREQ(osc.wavetable_display_name, "3");
    EXPECT_TRUE(osc.wt.refresh_display);
    EXPECT_EQ(osc.pending_type, -1);

    // Another one comes before it in the list.
    write_wavetable("data/wavetables/Basic/0.wt", 500);
    storage->refresh_lists();
    storage->installed_files()->finish_refresh();
    EXPECT_EQ(listed_as(osc), "3");
}

TEST_F(WavetableRequests, AFileMakesItsOscillatorPlayIt)
{
    osc.wt.request.load(platform::path_to_utf8(folder / "dropped/Größe 1.5.wt"));
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 9000);
    EXPECT_EQ(listed_as(osc), "");
    EXPECT_STREQ(osc.wavetable_display_name, "Größe 1.5");
    // The oscillator had a type that plays no wavetable, so a change of type is left waiting for
    // it.
    EXPECT_EQ(osc.pending_type, ot_wavetable);

    // The window type plays wavetables too, so this load must not ask for a change.
    osc.type.value.i = ot_window;
    osc.pending_type = -1;
    osc.wt.request.load(file(2));
    storage->finish_wavetable_loads();
    EXPECT_EQ(listed_as(osc), "2");
    EXPECT_EQ(osc.pending_type, -1);
}

TEST_F(WavetableRequests, ARefusedFileChangesNothing)
{
    // Table 2 instead of the first one, so that falling back to the start would be noticed.
    osc.wt.request.exchange(file(2));
    storage->finish_wavetable_loads();
    for (const char* name : {"dropped/song.mp3", "dropped/missing.wt"}) {
        osc.wt.request.load((folder / name).string());
        storage->finish_wavetable_loads();
        EXPECT_EQ(sound(osc), 2000);
        EXPECT_EQ(listed_as(osc), "2");
        EXPECT_STREQ(osc.wavetable_display_name, "2");
        EXPECT_EQ(osc.pending_type, -1);
    }
    // Two files were refused, but only the extension gives a message; the file that isn't there
    // gives none.
    EXPECT_THAT(take_messages(), ElementsAre(StartsWith("Error: Unable to load file with extension .mp3!")));
}

TEST_F(WavetableRequests, ATableThatComesTooLateIsDropped)
{
    osc.wt.request.exchange(file(2));
    storage->perform_queued_wavetable_loads(); // wakes the thread
    while (osc.wt.request.is_waiting()) std::this_thread::yield();
    // The thread has taken the path by now, so cancelling must also reach a table already on its
    // way and not just a waiting request.
    osc.wt.request.cancel(); // another patch has come
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 1000);
}

TEST_F(WavetableRequests, ExportsNeverReplaceAFile)
{
    storage->export_wavetable_wav("Saw", osc.wt);
    storage->export_wavetable_wav("Saw", osc.wt);
    // The second export took another name, and both files have the same content.
    const std::string exported = folder.read("user/Exported Wavetables/Saw_1.wav");
    EXPECT_EQ(exported, folder.read("user/Exported Wavetables/Saw.wav"));
    const auto is_listed = [&](const char* name) {
        const auto list = storage->wt_list();
        return std::ranges::count(list->entries, name, &PatchListEntry::name) == 1;
    };
    // Exports are in the list without a refresh.
    EXPECT_TRUE(is_listed("Saw_1"));
    for (const char* name : {"Saw.wav", "Saw_1.wav"})
        EXPECT_THAT(storage->messages.take().value().text, EndsWith(name));
    // Skips only the rest; the checks above have run on any system.
    if (!disks_can_fail) GTEST_SKIP() << "this system has no disk that fails on demand";
    {
        const FullDisk disk(50);
        storage->export_wavetable_wav("Full", osc.wt);
    }
    // A name that leads out of the folder is refused like a failed write, with a message of its
    // own.
    storage->export_wavetable_wav("../../Saw", osc.wt);
    EXPECT_THAT(take_messages(),
                ElementsAre(EndsWith("Full.wav!File too large"), EndsWith("Saw.wav!Invalid argument")));
    EXPECT_FALSE(is_listed("Full"));
}

using WavetableRequestsThreads = WavetableRequests;

TEST_F(WavetableRequestsThreads, TheAudioThreadOnlyPutsTablesInPlace)
{
    std::atomic<bool> playing{true};
    std::thread audio([&] {
        // Counted from here on: putting tables in place must not allocate or free memory on this
        // thread.
        memory_calls = 0;
        while (playing) {
            storage->perform_queued_wavetable_loads();
            const int heard = sound(osc);
            // The files hold 1000, 2000 and 3000, so anything that is not a multiple of 1000 is a
            // mix, and 0 is no table.
            if (heard % 1000 != 0 || heard == 0) std::abort(); // half a table
        }
        EXPECT_EQ(memory_calls, 0);
    });
    for (int i = 0; i < 300; ++i) {
        osc.wt.request.exchange(file(i % 3 + 1));
        if (i % 10 == 0) storage->refresh_lists();
        // Keeps the audio thread from exchanging the table while this one reads it. The request
        // above is made without the lock.
        const std::lock_guard drawing(storage->wavetable_mutex);
        EXPECT_NE(sound(osc), 0);
    }
    // The last request has to win over those still under way, whatever the audio thread has put in
    // place by then.
    osc.wt.request.exchange(file(2));
    playing = false;
    audio.join();
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 2000);
    EXPECT_THAT(take_messages(), IsEmpty());
}
