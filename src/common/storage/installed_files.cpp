/*
 * Keeps a picture of two folder trees and of the effect preset texts, read by a worker thread and
 * handed out as shared snapshots that are replaced, not changed. look_again and refresh raise the
 * counter asked and wake the worker. work() reads the folders, then the texts, and notes the
 * number of its reading in folders_read and texts_read, which the waiting calls compare with
 * needed. A file that the program writes enters the snapshots at once through add, which also
 * remembers it for a reading under way. The guard covers this state, but is free while the disk is
 * read.
 */
#include "common/storage/installed_files.h"

#include "platform/files.h"
#include "platform/threads.h"

#include <utility>

namespace fs = std::filesystem;

namespace
{
// A path such as "/data/" has an empty file name, and its parent is "/data".
fs::path folder_of(const std::string& text)
{
    fs::path path = platform::path_from_utf8(text);
    return path.has_filename() ? path : path.parent_path(); // no separator at its end: paths are compared
}

// The order of the three calls gives the categories their numbers: with 5 of its own and 3 of
// others, the third-party ones begin at 5 and the user's at 8. The user's tree must have its root
// as folder 0.
FileList make_list(const FolderTree& factory, const FolderTree& user, const fs::path& own,
                   const fs::path& others, std::initializer_list<std::string_view> types)
{
    FileList list;
    list.add_folder(factory, own, types);
    list.first_thirdparty_category = int(list.category.size());
    list.add_folder(factory, others, types);
    list.first_user_category = int(list.category.size());
    list.add_folder(user, user.folders[0].path, types);
    return list;
}
}

// The map holds weak pointers, so the files go when the last owner does, and the next call
// replaces the expired entry. The lock makes two callers with the same folders share one object.
std::shared_ptr<InstalledFiles> InstalledFiles::of(const std::string& data_path, const std::string& user_path)
{
    static std::mutex guard;
    static std::map<std::pair<std::string, std::string>, std::weak_ptr<InstalledFiles>> known;
    const std::lock_guard lock(guard);
    auto& files = known[{data_path, user_path}];
    auto present = files.lock();
    if (present)
        present->look_again();
    else
        files = present = std::make_shared<InstalledFiles>(data_path, user_path);
    return present;
}

InstalledFiles::InstalledFiles(const std::string& data_path, const std::string& user_path)
    : data_path(folder_of(data_path)), user_path(folder_of(user_path)),
      worker("ovrin folders", [this] { work(); })
{
    look_again();
}

// ---- For everybody

std::shared_ptr<const InstalledFiles::Contents> InstalledFiles::contents()
{
    std::unique_lock lock(guard);
    // Waits for the first publish only; later readings swap the pointer without holding anybody
    // up.
    news.wait(lock, [this] { return present != nullptr; });
    return present;
}

std::shared_ptr<const InstalledFiles::Texts> InstalledFiles::effect_presets()
{
    std::unique_lock lock(guard);
    // With needed at 1 the first reading is enough. If a refresh was request 4, reading 3 won't do
    // and the wait goes on until 4 has its texts.
    news.wait(lock, [this] { return texts_read >= needed; });
    return present_texts;
}

// Leaves needed as it is, so callers go on with the present snapshots in the meantime.
void InstalledFiles::look_again()
{
    const std::lock_guard lock(guard);
    ++asked;
    worker.wake();
}

void InstalledFiles::refresh()
{
    const std::lock_guard lock(guard);
    // Known texts are reused by a reading, so they are dropped here to have each file read from
    // the disk again.
    present_texts = std::make_shared<const Texts>();
    needed = ++asked;
    worker.wake();
}

bool InstalledFiles::is_refreshing()
{
    const std::lock_guard lock(guard);
    return folders_read < needed;
}

void InstalledFiles::finish_refresh()
{
    std::unique_lock lock(guard);
    news.wait(lock, [this] { return folders_read >= needed; });
}

void InstalledFiles::add(const fs::path& file)
{
    // Waits for the first reading, as the trees are copied from present below.
    contents();
    const bool is_effect_preset = file.extension() == effect_preset;
    const auto text = is_effect_preset ? platform::read_text(file) : std::nullopt;
    const std::lock_guard lock(guard);
    added.push_back(file);
    FolderTree factory = present->factory, user = present->user;
    factory.add_file(file);
    user.add_file(file);
    publish(std::move(factory), std::move(user));
    if (!is_effect_preset) return;
    Texts texts = *present_texts;
    texts.insert_or_assign(file, text.value_or(""));
    present_texts = std::make_shared<const Texts>(std::move(texts));
}

// ---- The thread

void InstalledFiles::work()
{
    std::unique_lock lock(guard);
    const unsigned reading = asked;
    if (reading == texts_read) return; // one for several who asked
    // What was added before now is already on the disk for this reading to find. What comes later
    // is merged in below.
    added.clear();
    lock.unlock();

    const auto is_cancelled = [this] { return worker.is_stopping(); };
    FolderTree factory; // without a place of its own, it would be the whole disk
    if (data_path.has_relative_path()) factory = read_folder_tree(data_path, is_cancelled);
    FolderTree user = read_folder_tree(user_path, is_cancelled);
    // A cancelled reading may have only a part of the tree, which mustn't be published.
    if (is_cancelled()) return;

    lock.lock();
    for (const fs::path& file : added) {
        factory.add_file(file);
        user.add_file(file);
    }
    // The pointer stays the same while the trees do, so that lists kept by whoever compares it
    // stay in use.
    if (!present || present->factory != factory || present->user != user)
        publish(std::move(factory), std::move(user));
    folders_read = reading;
    const auto now = present;
    const auto known = present_texts;
    lock.unlock();
    // Told before the texts are read, so that whoever needs only the folders can go on.
    news.notify_all();

    Texts texts = read_effect_presets(now->user, *known);
    lock.lock();
    // A text that add has stored during this reading is newer than what was read, and replaces it.
    for (const fs::path& file : added)
        if (const auto newer = present_texts->find(file); newer != present_texts->end())
            texts.insert_or_assign(file, newer->second);
    const bool is_wanted = reading >= needed; // else somebody has refreshed them since
    if (is_wanted && *present_texts != texts) present_texts = std::make_shared<const Texts>(std::move(texts));
    // Noted even if the texts were dropped: reading 3 after refresh 4 stays below needed, so
    // effect_presets waits on for the next one.
    texts_read = reading;
    lock.unlock();
    news.notify_all();
}

// With the guard locked.
void InstalledFiles::publish(FolderTree factory, FolderTree user)
{
    auto next = std::make_shared<Contents>();
    next->patches =
        make_list(factory, user, data_path / "patches_factory", data_path / "patches_3rdparty", {".fxp"});
    next->patches.sort_as_patches();
    next->wavetables = make_list(factory, user, data_path / "wavetables", data_path / "wavetables_3rdparty",
                                 {".wt", ".wav"});
    next->wavetables.sort_as_wavetables();
    // The trees are moved last, as the lists above are made from them.
    next->factory = std::move(factory);
    next->user = std::move(user);
    present = std::move(next);
}

// Only files without a known text are read, so one changed from outside shows its new text after a
// refresh.
InstalledFiles::Texts InstalledFiles::read_effect_presets(const FolderTree& tree, const Texts& known) const
{
    const auto files = tree.files_below(user_path / effect_preset_folder, effect_preset);
    std::vector<std::string> contents(files.size());
    // Each turn writes just its own string, so the threads need no lock; the map is filled
    // afterwards by one thread.
    platform::share_work(files.size(), [&](std::size_t i) {
        const auto present = known.find(files[i]);
        if (present != known.end())
            contents[i] = present->second;
        else if (!worker.is_stopping())
            contents[i] = platform::read_text(files[i]).value_or("");
    });
    Texts texts;
    for (std::size_t i = 0; i < files.size(); ++i) texts.emplace(files[i], std::move(contents[i]));
    return texts;
}
