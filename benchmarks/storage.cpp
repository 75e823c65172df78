// What it costs to start an instance for a musician with 5,000 patches and 500 wavetables.

#include "common/storage/storage.h"
#include "common/storage/file_list.h"
#include "platform/dialogs.h"

#include <benchmark/benchmark.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include <malloc.h>

namespace fs = std::filesystem;

namespace
{
// A musician's folders on disk for as long as the object lives: 500 wavetables in 20 groups and
// 5,000 empty patch files in 100 categories.
class Library
{
public:
    Library() : root(fs::temp_directory_path() / "ovrin-benchmark")
    {
        // A run that was aborted never reached the destructor, so its leftovers go first.
        fs::remove_all(root);
        PlatformDialogs::set_log([](auto&&...) {});
        // 131072 samples of 2 bytes make 256 KiB a file, about 125 MiB for all 500.
        const std::vector<std::int16_t> table(2048 * 64, 1000);
        const WavetableHeader header{{'m', 'o', 'w', 't'}, 2048, 64, WavetableHeader::samples_are_int16};
        for (int n = 0; n < 500; ++n) {
            auto file = create("data/wavetables/Group " + std::to_string(n % 20) + "/Table " +
                               std::to_string(n) + ".wt");
            file.write(reinterpret_cast<const char*>(&header), sizeof header);
            file.write(reinterpret_cast<const char*>(table.data()), std::streamsize(table.size() * 2));
        }
        for (int n = 0; n < 5000; ++n) {
            // Odd numbers go to the factory folder, even ones to the user's. As n % 100 keeps the
            // parity of n, each side gets 50 categories of 50 patches.
            const std::string place = n % 2 ? "data/patches_factory/" : "user/Patches/";
            // 7919 shares no factor with 5000, so each number from 0 to 4999 comes up once but out
            // of order: 1 gives 2919, 2 gives 838. The returned stream closes at once and leaves
            // an empty file.
            create(place + "Category " + std::to_string(n % 100) + "/Patch " +
                   std::to_string(n * 7919 % 5000) + ".fxp");
        }
    }
    ~Library() { fs::remove_all(root); }

    OvrinStorage::Folders folders() const { return {(root / "data").string(), (root / "user").string()}; }
    const fs::path root;

private:
    std::ofstream create(const std::string& name) const
    {
        fs::create_directories((root / name).parent_path());
        return std::ofstream(root / name, std::ios::binary);
    }
};

const Library& library()
{
    // Built at the first call, shared by the benchmarks and deleted from disk when the process
    // ends.
    static const Library instance;
    return instance;
}
}

static std::size_t heap_in_use()
{
#ifdef __GLIBC__
    // glibc counts large blocks that it maps directly apart from the rest, so both figures are
    // needed.
    return mallinfo2().uordblks + mallinfo2().hblkhd;
#else
    return 0; // other C libraries don't tell
#endif
}

static void start_further_instance(benchmark::State& state)
{
    const auto folders = library().folders();
    // Stays alive during the loop, so what is timed is an instance that joins a running one.
    OvrinStorage first(folders);
    first.finish_wavetable_loads();
    double bytes = 0.;
    for (auto _ : state) {
        const std::size_t before = heap_in_use();
        const auto storage = std::make_unique<OvrinStorage>(folders);
        // Waits, so that time and memory include the wavetables and no load is still running at
        // the measurement.
        storage->finish_wavetable_loads();
        // Taken while the instance still exists; the counter reports the last pass.
        bytes = double(heap_in_use() - before);
    }
    state.counters["MB"] = bytes / (1 << 20);
}
BENCHMARK(start_further_instance)->Unit(benchmark::kMillisecond);

static void start_empty_instance(benchmark::State& state)
{
    // Called for its side effect: its constructor replaces the log before the instances start.
    library();
    for (auto _ : state)
        benchmark::DoNotOptimize(std::make_unique<OvrinStorage>(OvrinStorage::Folders{"/", "/nowhere"}));
}
BENCHMARK(start_empty_instance)->Unit(benchmark::kMillisecond);

static void refresh_lists(benchmark::State& state)
{
    OvrinStorage storage(library().folders());
    for (auto _ : state) storage.refresh_lists();
}
BENCHMARK(refresh_lists)->Unit(benchmark::kMillisecond);

// The yardstick: the system lists the same folders and nothing is done with it.
static void walk_folders(benchmark::State& state)
{
    for (auto _ : state) {
        int files = 0;
        // Descends into subfolders. Counting the files gives the walk a result that the compiler
        // has to keep.
        for (const auto& entry : fs::recursive_directory_iterator(library().root))
            files += !entry.is_directory();
        benchmark::DoNotOptimize(files);
    }
}
BENCHMARK(walk_folders)->Unit(benchmark::kMillisecond);
