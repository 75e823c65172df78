#include "platform/dialogs.h"

#include "platform/desktop.h"
#include "platform/files.h"

#include <list>
#include <memory>
#include <mutex>
#include <utility>

namespace
{
// Most of it comes up in the host's calls, which no box may hold up.
int print(PlatformDialogs::Kind kind, const std::string& message, const std::string& title)
{
    const char* heading = kind == PlatformDialogs::Kind::error ? "Ovrin Error\n" : "Ovrin\n";
    platform::write_to_error_stream(heading + title + "\n" + message + "\n");
    return 1;
}

struct Prompt
{
    platform::FileChooser chooser;
    std::function<void(const std::string&)> callback;
};

std::mutex guard; // of the two below; never held while the user or a callback is asked
std::shared_ptr<const PlatformDialogs::Sink> current_sink;
std::list<Prompt> prompts;

int tell(PlatformDialogs::Kind kind, const std::string& message, const std::string& title)
{
    std::unique_lock lock(guard);
    const auto sink = current_sink;
    lock.unlock();
    return sink ? (*sink)(kind, message, title) : print(kind, message, title);
}
}

void PlatformDialogs::set_sink(Sink sink)
{
    auto next = sink ? std::make_shared<const Sink>(std::move(sink)) : nullptr;
    const std::lock_guard lock(guard);
    current_sink.swap(next);
}

void PlatformDialogs::showError(const std::string& message, const std::string& title)
{
    tell(Kind::error, message, title);
}

void PlatformDialogs::showInfo(const std::string& message, const std::string& title)
{
    tell(Kind::info, message, title);
}

int PlatformDialogs::askYesNo(const std::string& message, const std::string& title)
{
    return tell(Kind::question, message, title) == 0 ? 0 : 1;
}

void PlatformDialogs::openUrl(const std::string& target)
{
    if (!target.empty() && target[0] != '-') platform::open_with_desktop(target); // "-" would be an option
}

void PlatformDialogs::showHtmlPage(const std::string& html)
{
    const auto page = platform::write_private_text("ovrin-data", ".html", html);
    if (!page.empty()) openUrl(platform::path_to_utf8(page));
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
    std::list<std::pair<std::string, Prompt>> answered;
    {
        const std::lock_guard lock(guard);
        for (auto prompt = prompts.begin(); prompt != prompts.end();) {
            const auto path = prompt->chooser.answer();
            if (path && !path->empty()) answered.emplace_back(*path, std::move(*prompt));
            prompt = path ? prompts.erase(prompt) : std::next(prompt);
        }
    }
    for (const auto& [path, prompt] : answered) prompt.callback(path);
}
