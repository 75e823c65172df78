#pragma once

#include "common/storage/messages.h"

#include <deque>
#include <mutex>
#include <optional>

// Keeps what the instance has to say until its editor shows it.
class MessageInbox
{
public:
    explicit MessageInbox(Messages& messages) : messages(messages)
    {
        messages.set_receiver([this](Messages::Message message) { // on any thread
            const std::lock_guard lock(guard);
            waiting.push_back(std::move(message));
        });
    }
    ~MessageInbox()
    {
        messages.set_receiver({});
        for (const auto& message : waiting) // elsewhere then, but not lost
            if (message.kind == PlatformDialogs::Kind::error)
                messages.show_error(message.text, message.title);
    }

    std::optional<Messages::Message> take()
    {
        const std::lock_guard lock(guard);
        if (waiting.empty()) return {};
        auto message = std::move(waiting.front());
        waiting.pop_front();
        return message;
    }

private:
    Messages& messages;
    std::mutex guard;
    std::deque<Messages::Message> waiting;
};
