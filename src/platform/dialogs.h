#pragma once

#include <functional>
#include <string>

// How the shared code talks to the user. Texts are UTF-8. Callable from any thread, and never waits on the
// audio thread: messages go to one sink, which an editor replaces and which writes
// to standard error until then.
namespace PlatformDialogs
{
enum class Kind
{
    error,
    info,
    question
};

// Gets every message, on the thread that has it: errors and informations are kept for later, only a question
// may wait for the user. Answers 0 for yes to a question and 1 otherwise. An empty sink brings the first one
// back. A call may still be under way when another sink is set.
using Sink = std::function<int(Kind, const std::string& message, const std::string& title)>;
void set_sink(Sink);

void showError(const std::string& message, const std::string& title);
void showInfo(const std::string& message, const std::string& title);
int askYesNo(const std::string& message, const std::string& title); // 0 for yes

// Hands an address, a file or a folder to the program that the user has for it.
void openUrl(const std::string& target);
void showHtmlPage(const std::string& html);

// Lets the user choose a file that ends in the extension, or a folder. The callback gets the choice on the
// thread that calls deliver_choices, as the editor's idle cycle does; a cancelled chooser calls nothing.
// False: this desktop has no chooser that we know.
bool promptFileOpen(std::string initial_folder, std::string extension, std::string description,
                    std::function<void(const std::string& path)> callback, bool choose_folder);
void deliver_choices();
}
