#pragma once

#include <functional>
#include <string>

// How the shared code talks to the desktop. Texts are UTF-8.
namespace PlatformDialogs
{
// A line for the host's log, which is its standard error: for trouble before there is an instance, and for
// hosts without windows. What a user should see goes through the instance's Messages. Never waits.
void log_error(const std::string& message, const std::string& title);

// Takes the log's place, in tests; an empty one gives it back. A call may still be under way then.
using Log = std::function<void(const std::string& message, const std::string& title)>;
void set_log(Log);

// Hands an address, a file or a folder to the program that the user has for it. False: this desktop has none
// that we know.
bool openUrl(const std::string& target);
std::string keepHtmlPage(const std::string& html); // in a file, to be opened

// Lets the user choose a file that ends in the extension, or a folder, and returns at once. The callback gets
// the choice on the thread that calls deliver_choices, as the editor's idle cycle does; a cancelled chooser
// calls nothing. False: this desktop has no chooser that we know.
bool promptFileOpen(std::string initial_folder, std::string extension, std::string description,
                    std::function<void(const std::string& path)> callback, bool choose_folder);
void deliver_choices();
}
