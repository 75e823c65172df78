/*
 * Keeps the error log and the file choosers that are still open. An error goes to the log that was
 * set, or else to the error stream. promptFileOpen puts an open chooser with its callback into a
 * list, and nothing more happens until deliver_choices is called, which asks each chooser and
 * calls back for those with a choice.
 */
#include "platform/dialogs.h"

#include "platform/desktop.h"
#include "platform/files.h"

#include <list>
#include <memory>
#include <mutex>
#include <utility>

namespace
{
struct Prompt
{
    platform::FileChooser chooser;
    std::function<void(const std::string&)> callback;
};

std::mutex guard; // of the two below; never held while the user or a callback is asked
std::shared_ptr<const PlatformDialogs::Log> other_log;
std::list<Prompt> prompts;
}

void PlatformDialogs::set_log(Log log)
{
    auto next = log ? std::make_shared<const Log>(std::move(log)) : nullptr;
    // Declared after next, so it unlocks first: the old log is destroyed outside the lock.
    const std::lock_guard lock(guard);
    other_log.swap(next);
}

void PlatformDialogs::log_error(const std::string& message, const std::string& title)
{
    std::unique_lock lock(guard);
    // This copy keeps the log alive during the call, even if set_log replaces it meanwhile.
    const auto other = other_log;
    lock.unlock();
    if (other)
        (*other)(message, title);
    else
        platform::write_to_error_stream("Ovrin Error\n" + title + "\n" + message + "\n");
}

bool PlatformDialogs::openUrl(const std::string& target)
{
    // "-" would be an option
    return target.empty() || target[0] == '-' || platform::open_with_desktop(target);
}

std::string PlatformDialogs::keepHtmlPage(const std::string& html)
{
    return platform::path_to_utf8(platform::write_private_text("ovrin-data", ".html", html));
}

bool PlatformDialogs::promptFileOpen(std::string initial_folder, std::string extension,
                                     std::string description,
                                     std::function<void(const std::string& path)> callback,
                                     bool choose_folder)
{
    Prompt prompt{{}, std::move(callback)};
    if (!prompt.chooser.open(initial_folder, extension, description, choose_folder)) return false;
    const std::lock_guard lock(guard);
    prompts.push_back(std::move(prompt));
    return true;
}

void PlatformDialogs::deliver_choices()
{
    // Collected first and called after unlocking, since a callback may open another chooser, which
    // takes the same lock.
    std::list<std::pair<std::string, Prompt>> answered;
    {
        const std::lock_guard lock(guard);
        for (auto prompt = prompts.begin(); prompt != prompts.end();) {
            const auto path = prompt->chooser.answer();
            if (path && !path->empty()) answered.emplace_back(*path, std::move(*prompt));
            // No answer keeps the prompt; a path or a cancellation removes it at once. On Linux a
            // chooser closes its pipe with the answer, so it must not be asked again.
            prompt = path ? prompts.erase(prompt) : std::next(prompt);
        }
    }
    for (const auto& [path, prompt] : answered) prompt.callback(path);
}
