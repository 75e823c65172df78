#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>

// What one instance has to say to its user. All of it waits here until a window of the instance shows it, as
// whoever speaks may be the host's call, or a thread that plays. Callable from any thread.
class Messages
{
public:
    struct Message
    {
        std::string text, title;
        std::function<void(bool yes)> answer; // of a question: to be called on the UI thread, once or never
    };

    void show_error(const std::string& text, const std::string& title); // also in the host's log
    void show_info(const std::string& text, const std::string& title);
    void ask(const std::string& text, const std::string& title, std::function<void(bool yes)> answer);
    void withdraw(const std::string& title); // what waits under it has become pointless

    std::optional<Message> take(); // the next one, by a window

private:
    void add(Message);

    std::mutex guard;
    std::deque<Message> waiting;
};
