#pragma once

#include <memory>
#include <optional>
#include <string>

// The system's side of PlatformDialogs.
namespace platform
{
void write_to_error_stream(const std::string& text); // leaves the text out where it would have to wait
bool open_with_desktop(const std::string& target);   // false: this desktop has no program for that

// A file or folder chooser that the user has in front of them, while the host goes on. Destroying it leaves
// them alone with it.
class FileChooser
{
public:
    // False when this desktop has none.
    bool open(const std::string& folder, const std::string& extension, const std::string& description,
              bool choose_folder);
    std::optional<std::string> answer(); // nothing yet, then the path, or an empty text when it was cancelled

private:
    struct State;
    std::shared_ptr<State> state;
};
}
