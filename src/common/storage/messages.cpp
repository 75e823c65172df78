#include "common/storage/messages.h"

#include <utility>

void Messages::set_receiver(Receiver next)
{
    const std::lock_guard lock(guard);
    receiver = std::move(next);
    if (receiver && postponed) receiver(*std::exchange(postponed, {}));
}

bool Messages::hand_over(Message message) const
{
    const std::lock_guard lock(guard);
    if (receiver) receiver(std::move(message));
    return bool(receiver);
}

void Messages::show_error(const std::string& text, const std::string& title) const
{
    if (!hand_over({PlatformDialogs::Kind::error, text, title, {}})) PlatformDialogs::showError(text, title);
}

void Messages::show_info(const std::string& text, const std::string& title) const
{
    if (!hand_over({PlatformDialogs::Kind::info, text, title, {}})) PlatformDialogs::showInfo(text, title);
}

void Messages::ask(const std::string& text, const std::string& title,
                   std::function<void(bool yes)> answer) const
{
    if (!hand_over({PlatformDialogs::Kind::question, text, title, answer}))
        answer(PlatformDialogs::askYesNo(text, title) == 0);
}

void Messages::ask_when_open(const std::string& text, const std::string& title,
                             std::function<void(bool yes)> answer)
{
    const std::lock_guard lock(guard);
    Message question{PlatformDialogs::Kind::question, text, title, std::move(answer)};
    if (receiver)
        receiver(std::move(question));
    else
        postponed = std::move(question);
}

void Messages::drop_postponed_question()
{
    const std::lock_guard lock(guard);
    postponed.reset();
}
