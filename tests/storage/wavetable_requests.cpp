#include "../support/memory_calls.h"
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
    std::unique_ptr<OvrinStorage> start_with_wavetables()
    {
        for (const int n : {1, 2, 3})
            write_wavetable("data/wavetables/Basic/" + std::to_string(n) + ".wt", n * 1000);
        write_wavetable("dropped/Größe 1.5.wt", 9000);
        auto instance = start();
        instance->finish_wavetable_loads();
        return instance;
    }

    static int sound(const OscillatorStorage& osc) { return int(osc.wt.table_f32(0, 0)[5] * 16384.f + 0.5f); }
    int id_of(const std::string& name) const
    {
        const auto list = storage->wt_list();
        for (int id = 0; id < int(list->entries.size()); ++id)
            if (list->entries[id].name == name) return id;
        return -1;
    }

    std::unique_ptr<OvrinStorage> storage = start_with_wavetables();
    OscillatorStorage& osc = storage->get_patch().scene[1].osc[1];
};
}

TEST_F(WavetableRequests, ANewInstanceHasTheFirstTableEverywhere)
{
    for (const auto& scene : storage->get_patch().scene)
        for (const auto& each : scene.osc) EXPECT_EQ(sound(each), 1000);
}

TEST_F(WavetableRequests, ListedTablesArriveWithTheirNameAndIndex)
{
    osc.wt.refresh_display = false;
    osc.wt.request.load(id_of("3"));
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 3000);
    EXPECT_EQ(osc.wt.current_id, id_of("3"));
    EXPECT_STREQ(osc.wavetable_display_name, "3");
    EXPECT_TRUE(osc.wt.refresh_display);
    EXPECT_EQ(osc.pending_type, -1);

    // Another one comes before it in the list.
    const int before = osc.wt.current_id;
    write_wavetable("data/wavetables/Basic/0.wt", 500);
    storage->refresh_wavetable_list();
    EXPECT_EQ(osc.wt.current_id, before + 1);
    EXPECT_EQ(osc.wt.current_id, id_of("3"));
}

TEST_F(WavetableRequests, AFileMakesItsOscillatorPlayIt)
{
    osc.wt.request.load(platform::path_to_utf8(folder / "dropped/Größe 1.5.wt"));
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 9000);
    EXPECT_EQ(osc.wt.current_id, -1);
    EXPECT_STREQ(osc.wavetable_display_name, "Größe 1.5");
    EXPECT_EQ(osc.pending_type, ot_wavetable);

    osc.type.value.i = ot_window;
    osc.pending_type = -1;
    osc.wt.request.load((folder / "data/wavetables/Basic/2.wt").string());
    storage->finish_wavetable_loads();
    EXPECT_EQ(osc.wt.current_id, id_of("2"));
    EXPECT_EQ(osc.pending_type, -1);
}

TEST_F(WavetableRequests, ARefusedFileChangesNothing)
{
    osc.wt.request.load(id_of("2"));
    storage->finish_wavetable_loads();
    for (const char* name : {"dropped/song.mp3", "dropped/missing.wt"}) {
        osc.wt.request.load((folder / name).string());
        storage->finish_wavetable_loads();
        osc.wt.request.load(99);
        storage->finish_wavetable_loads();
        EXPECT_EQ(sound(osc), 2000);
        EXPECT_EQ(osc.wt.current_id, id_of("2"));
        EXPECT_STREQ(osc.wavetable_display_name, "2");
        EXPECT_EQ(osc.pending_type, -1);
    }
    EXPECT_THAT(take_messages(), ElementsAre(StartsWith("Error: Unable to load file with extension .mp3!")));
}

TEST_F(WavetableRequests, ATableThatComesTooLateIsDropped)
{
    osc.wt.request.load(id_of("2"));
    while (osc.wt.request.is_waiting()) storage->perform_queued_wavetable_loads();
    osc.wt.request.cancel(); // another patch has come
    osc.wt.current_id = -1;
    storage->finish_wavetable_loads();
    EXPECT_EQ(osc.wt.current_id, -1);
}

TEST_F(WavetableRequests, ExportsNeverReplaceAFile)
{
    storage->export_wavetable_wav("Saw", osc.wt);
    storage->export_wavetable_wav("Saw", osc.wt);
    const std::string exported = folder.read("user/Exported Wavetables/Saw_1.wav");
    EXPECT_EQ(exported, folder.read("user/Exported Wavetables/Saw.wav"));
    EXPECT_GE(id_of("Saw_1"), 0);
    EXPECT_THAT(take_messages(), ElementsAre(EndsWith("Saw.wav"), EndsWith("Saw_1.wav")));
    if (!disks_can_fail) GTEST_SKIP() << "this system has no disk that fails on demand";
    {
        const FullDisk disk(50);
        storage->export_wavetable_wav("Full", osc.wt);
    }
    storage->export_wavetable_wav("../../Saw", osc.wt);
    EXPECT_THAT(take_messages(),
                ElementsAre(EndsWith("Full.wav!File too large"), EndsWith("Saw.wav!Invalid argument")));
    EXPECT_EQ(id_of("Full"), -1);
}

using WavetableRequestsThreads = WavetableRequests;

TEST_F(WavetableRequestsThreads, TheAudioThreadOnlyPutsTablesInPlace)
{
    std::atomic<bool> playing{true};
    std::thread audio([&] {
        memory_calls = 0;
        while (playing) {
            storage->perform_queued_wavetable_loads();
            const int heard = sound(osc);
            if (heard % 1000 != 0 || heard == 0) std::abort(); // half a table
        }
        EXPECT_EQ(memory_calls, 0);
    });
    for (int i = 0; i < 300; ++i) {
        osc.wt.request.load(id_of(std::to_string(i % 3 + 1)));
        if (i % 10 == 0) storage->refresh_wavetable_list();
        const std::lock_guard drawing(storage->wavetable_mutex);
        EXPECT_NE(sound(osc), 0);
    }
    osc.wt.request.load(id_of("2"));
    playing = false;
    audio.join();
    storage->finish_wavetable_loads();
    EXPECT_EQ(sound(osc), 2000);
    EXPECT_THAT(take_messages(), IsEmpty());
}
