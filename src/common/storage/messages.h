#pragma once

#include "platform/dialogs.h"

#include <functional>
#include <mutex>
#include <optional>
#include <string>

// What one instance has to say to its user: to its own editor while one is open,
// else to where all messages go.
class Messages
{
public:
    struct Message
    {
        PlatformDialogs::Kind kind;
        std::string text, title;
        std::function<void(bool yes)> answer; // of a question: to be called on the UI thread, once or never
    };

    // Gets every message on the thread that has it, and keeps it for the user instead of waiting for an
    // answer. An empty one closes the editor's ear: once this returns, the one before isn't called any more.
    using Receiver = std::function<void(Message)>;
    void set_receiver(Receiver);

    void show_error(const std::string& text, const std::string& title) const;
    void show_info(const std::string& text, const std::string& title) const;
    void ask(const std::string& text, const std::string& title, std::function<void(bool yes)> answer) const;

    // Nobody waits for this answer: without an open editor, the next one asks,
    // unless it has become pointless.
    void ask_when_open(const std::string& text, const std::string& title,
                       std::function<void(bool yes)> answer);
    void drop_postponed_question();

private:
    bool hand_over(Message) const;

    mutable std::mutex guard; // held while the receiver is called
    Receiver receiver;
    std::optional<Message> postponed;
};
