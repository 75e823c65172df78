/*
 * Brings wavetables from disk to the oscillators without making the control step wait. Every
 * oscillator has a delivery whose atomic state hands it back and forth: the worker thread takes it
 * to loading and loaded, the control step to placing and placed, and the worker then empties and
 * frees it. Numbers of wishes tell whether a loaded table is still wanted. Tables are also
 * remembered by path and file version, which spares reading the same file twice.
 */
#include "common/storage/wavetable_loader.h"

#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/installed_files.h"
#include "common/storage/storage.h"
#include "common/wavetable/wavetable_file.h"
#include "platform/files.h"

#include <chrono>
#include <map>
#include <mutex>
#include <optional>

namespace fs = std::filesystem;

namespace
{
// The tables that somebody plays, so that others who want the same file needn't read it.
class KnownFiles
{
public:
    std::optional<WavetableData> find(const fs::path& path, platform::FileVersion version) const
    {
        const std::lock_guard lock(guard);
        const auto known = files.find(path);
        // A file that has changed on disk has another version, so its remembered tables no longer
        // match and it is read again.
        return known != files.end() && known->second.version == version ? known->second.tables.recall()
                                                                        : std::nullopt;
    }
    void add(const fs::path& path, platform::FileVersion version, const WavetableData& tables)
    {
        const std::lock_guard lock(guard);
        // Entries whose tables can't be recalled any more are dropped at each addition, which
        // keeps the map from growing with every file ever loaded.
        std::erase_if(files, [](const auto& known) { return !known.second.tables.recall(); });
        files.insert_or_assign(path, File{version, WavetableData::Memory(tables)});
    }

private:
    struct File
    {
        platform::FileVersion version;
        WavetableData::Memory tables;
    };
    mutable std::mutex guard;
    std::map<fs::path, File> files;
};
auto& known_files = *new KnownFiles; // loaders may ask until the very end
}

bool load_wavetable_file(const fs::path& path, Wavetable& table, Messages& messages)
{
    // Asked before reading: if the file changes meanwhile, the tables are filed under the old
    // version and the next search misses them. Without a version they are neither looked up nor
    // remembered.
    const auto version = platform::version_of(path);
    auto tables = version ? known_files.find(path, *version) : std::nullopt;
    if (!tables) {
        const WavetableFile file = read_wavetable_file(path);
        if (!file.error.empty()) messages.show_error(file.error, file.error_title);
        tables.emplace();
        if (file.samples.empty() || !tables->build_from_data(file.samples, file.header, file.append_silence))
            return false;
        if (version) known_files.add(path, *version, *tables);
    }
    // Reached only on success, so a failed load leaves the caller's table as it was. Only the base
    // part is assigned here.
    static_cast<WavetableData&>(table) = std::move(*tables);
    table.file = platform::path_to_utf8(path);
    return true;
}

WavetableLoader::WavetableLoader(OvrinStorage& storage)
    : storage(storage), worker("ovrin wavetable", [this] { work(); })
{
}

OscillatorStorage& WavetableLoader::oscillator(int n)
{
    // Counts through the scenes one after another: with three oscillators per scene, 4 would be
    // scene 1, oscillator 1.
    return storage.get_patch().scene[n / n_oscs].osc[n % n_oscs];
}

// ---- The control step's side

void WavetableLoader::control_step()
{
    bool has_work = false;
    for (int n = 0; n < count; ++n) {
        Delivery& delivery = deliveries[n];
        OscillatorStorage& osc = oscillator(n);
        const unsigned latest = osc.wt.request.latest_number();
        // Remembering the number wakes the thread once for each new wish, not at every control
        // step while it waits.
        if (osc.wt.request.is_waiting() && delivery.announced != latest) {
            delivery.announced = latest;
            has_work = true;
        }
        if (delivery.state == Delivery::loaded) {
            place(delivery, osc);
            // The thread is woken after placing too, to dispose of the table that was swapped out.
            has_work |= delivery.state == Delivery::placed;
        }
    }
    if (has_work) worker.wake();
}

void WavetableLoader::place(Delivery& delivery, OscillatorStorage& osc)
{
    const std::unique_lock lock(storage.wavetable_mutex, std::try_to_lock);
    if (!lock) return; // the editor draws: there is another control step in a moment
    auto loaded = Delivery::loaded;
    // Fails if the thread has begun to replace this table with a newer one. Once the state is
    // placing, the thread leaves the delivery alone.
    if (!delivery.state.compare_exchange_strong(loaded, Delivery::placing)) return;

    // Another wish or another patch since then makes this one void.
    if (delivery.wish.number == osc.wt.request.latest_number()) {
        // The swap leaves the old table in the delivery, so its memory is freed by the thread and
        // not in the control step.
        osc.wt.swap(delivery.table);
        osc.wt.refresh_display = true;
        copy_text(osc.wavetable_display_name, delivery.name);
        if (delivery.wish.purpose == WavetableRequest::Wish::play && !osc.plays_wavetable())
            osc.request_type(ot_wavetable);
    }
    delivery.state = Delivery::placed;
}

void WavetableLoader::tell_of_folders()
{
    // Set before waking, so that the thread finds it. Several calls before it runs lead to a
    // single report.
    tells_of_folders = true;
    worker.wake();
}

void WavetableLoader::finish()
{
    for (int n = 0; n < count; ++n)
        for (control_step(); !is_idle(n); control_step())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

bool WavetableLoader::is_idle(int n)
{
    if (oscillator(n).wt.request.is_waiting()) return false; // asked first: the thread takes it while loading
    // In the other order, free could be read just before the thread takes the wish, and a table
    // still loading would pass for idle.
    const auto state = deliveries[n].state.load();
    return state == Delivery::free || state == Delivery::placed;
}

bool WavetableLoader::has_choices()
{
    for (int n = 0; n < count; ++n)
        if (const OscillatorStorage& osc = oscillator(n);
            !is_idle(n) && (osc.wt.request.is_choice() || osc.plays_wavetable()))
            return true;
    return false;
}

// ---- The thread's side

void WavetableLoader::work()
{
    // Cleared before the work, so a refresh asked for meanwhile gets a round of its own.
    if (tells_of_folders.exchange(false)) {
        storage.installed_files()->finish_refresh();
        storage.tell_of_unreadable_folders();
    }
    for (int n = 0; n < count && !worker.is_stopping(); ++n) {
        Delivery& delivery = deliveries[n];
        if (delivery.state == Delivery::placed) {
            // The temporary takes the old table and destroys it at the end of this statement,
            // before the delivery is declared free.
            Wavetable().swap(delivery.table);
            delivery.state = Delivery::free;
        }
        WavetableRequest& request = oscillator(n).wt.request;
        if (!request.is_waiting()) continue;
        auto state = delivery.state.load(); // a table that wasn't placed yet is replaced
        // If the control step got to placing first, the wish stays waiting, and the wake-up after
        // placing brings the thread back to it.
        if (state != Delivery::placing && delivery.state.compare_exchange_strong(state, Delivery::loading))
            load(delivery, request);
    }
}

void WavetableLoader::load(Delivery& delivery, WavetableRequest& request)
{
    delivery.wish = request.take();
    fs::path path = platform::path_from_utf8(delivery.wish.file);
    // A wish to begin takes the first wavetable in the list; if the list is empty, the wish's own
    // path remains.
    if (delivery.wish.purpose == WavetableRequest::Wish::begin)
        if (const auto list = storage.wt_list(); !list->entries.empty()) path = list->entries[0].path;
    delivery.name = platform::path_to_utf8(path.stem());
    // Set last, because loaded lets the control step use the wish, name and table. After a failure
    // the delivery is free and the oscillator keeps what it has.
    delivery.state = !path.empty() && load_wavetable_file(path, delivery.table, storage.messages)
                         ? Delivery::loaded
                         : Delivery::free;
}
