/*
 * A queue behind a mutex: the show and ask calls put a message at its end, and take hands out the
 * oldest. Nothing here shows a message or calls its answer; that is left to whoever takes it.
 */
#include "common/storage/messages.h"

#include "platform/dialogs.h"

#include <utility>

void Messages::show_error(const std::string& text, const std::string& title)
{
    PlatformDialogs::log_error(text, title);
    add({text, title, {}});
}

void Messages::show_info(const std::string& text, const std::string& title)
{
    add({text, title, {}});
}

void Messages::ask(const std::string& text, const std::string& title, std::function<void(bool yes)> answer)
{
    add({text, title, std::move(answer)});
}

// What happens again while nobody looks is told once, as it was last.
void Messages::add(Message message)
{
    const std::lock_guard lock(guard);
    // Answers can't be compared, so a repeated question replaces the earlier one, whose answer is
    // then never called.
    std::erase_if(waiting, [&](const Message& before) {
        return before.title == message.title && before.text == message.text;
    });
    waiting.push_back(std::move(message));
}

void Messages::withdraw(const std::string& title)
{
    const std::lock_guard lock(guard);
    std::erase_if(waiting, [&](const Message& message) { return message.title == title; });
}

std::optional<Messages::Message> Messages::take()
{
    const std::lock_guard lock(guard);
    if (waiting.empty()) return {};
    Message next = std::move(waiting.front());
    waiting.pop_front();
    return next;
}
