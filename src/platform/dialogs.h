#pragma once

#include <functional>
#include <string>

// How the shared code talks to the user. Texts are UTF-8. Callable from any thread, and never waits on the audio
// thread: messages go to one sink, which an editor replaces and which writes to standard error until then.
namespace PlatformDialogs
{
enum class Kind { error, info, question };

// Gets every message; answers 0 for yes to a question and 1 otherwise.
using Sink = std::function<int(Kind, const std::string& message, const std::string& title)>;
void set_sink(Sink);

void showError(const std::string& message, const std::string& title);
void showInfo(const std::string& message, const std::string& title);
int askYesNo(const std::string& message, const std::string& title); // 0 for yes

void openUrl(const std::string& target);
void showHtmlPage(const std::string& html);
void promptFileOpen(std::string initial_folder, std::string extension, std::string description,
                    std::function<void(const std::string& path)> callback, bool choose_folder);
} // namespace PlatformDialogs
