#include "platform/desktop.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <climits>
#include <csignal>
#include <mutex>
#include <vector>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

extern char** environ;

namespace
{
// Starts a program without a shell, away from the host's terminal, signals and open files. Its output goes to
// the file given, its messages nowhere. Below 0 when there is no such program.
pid_t start(std::vector<std::string> arguments, int output)
{
    std::vector<char*> texts;
    for (auto& argument : arguments) texts.push_back(argument.data());
    texts.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    if (output >= 0)
        posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    else
        posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setflags(&attributes,
                             POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSID);

    pid_t process = -1;
    const int error = posix_spawnp(&process, texts[0], &files, &attributes, texts.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error == 0 ? process : -1;
}

// Programs that nobody waits for: those that have ended are collected when the next one starts.
void leave_running(pid_t process)
{
    static std::mutex guard;
    static std::vector<pid_t> running;
    const std::lock_guard lock(guard);
    std::erase_if(running, [](pid_t ended) { return ::waitpid(ended, nullptr, WNOHANG) != 0; });
    if (process > 0) running.push_back(process);
}
}

void platform::write_to_error_stream(const std::string& text)
{
    // A pipe with room takes this much at once; one that nobody reads must not hold up whoever has a message.
    const auto size = std::min<std::size_t>(text.size(), PIPE_BUF);
    pollfd stream{STDERR_FILENO, POLLOUT, 0};
    if (::poll(&stream, 1, 0) == 1 && (stream.revents & POLLOUT))
        (void)!::write(STDERR_FILENO, text.data(), size);
}

bool platform::open_with_desktop(const std::string& target)
{
    const pid_t process = start({"xdg-open", target}, -1);
    leave_running(process);
    return process >= 0;
}

struct platform::FileChooser::State
{
    pid_t process;
    int output;
    std::string path;
};

bool platform::FileChooser::open(const std::string& folder, const std::string& extension,
                                 const std::string& description, bool choose_folder)
{
    std::string pattern = "*" + extension + " *"; // files from other systems have it in capitals
    for (const char c : extension) pattern += char(std::toupper(static_cast<unsigned char>(c)));
    std::vector<std::string> zenity = {"zenity", "--file-selection"}, kdialog = {"kdialog"};
    if (!folder.empty()) zenity.push_back("--filename=" + folder + "/");
    if (choose_folder) {
        zenity.insert(zenity.end(), {"--directory", "--title=Browse for folder..."});
        kdialog.insert(kdialog.end(), {"--title", "Browse for folder...", "--getexistingdirectory", folder});
    }
    else {
        kdialog.insert(kdialog.end(), {"--getopenfilename", folder});
        if (!extension.empty()) {
            zenity.push_back("--file-filter=" + description + " | " + pattern);
            kdialog.push_back(pattern + "|" + description);
        }
    }

    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) return false;
    ::fcntl(ends[0], F_SETFL, O_NONBLOCK);
    pid_t process = start(zenity, ends[1]);
    if (process < 0) process = start(kdialog, ends[1]);
    ::close(ends[1]);
    if (process >= 0)
        state = std::make_shared<State>(process, ends[0]);
    else
        ::close(ends[0]);
    return process >= 0;
}

std::optional<std::string> platform::FileChooser::answer()
{
    char part[1024];
    ssize_t size;
    while ((size = ::read(state->output, part, sizeof part)) > 0) state->path.append(part, std::size_t(size));
    if (size < 0 && (errno == EAGAIN || errno == EINTR)) return {};
    int status = 0;
    if (::waitpid(state->process, &status, WNOHANG) == 0)
        return {}; // it has closed its output and is about to end
    ::close(state->output);
    if (state->path.ends_with('\n')) state->path.pop_back();
    return WIFEXITED(status) && WEXITSTATUS(status) == 0 ? state->path : std::string();
}
