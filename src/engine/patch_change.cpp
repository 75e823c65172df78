#include "engine/patch_change.h"

#include <utility>

void PatchChange::request(Wish next)
{
    const std::lock_guard lock(guard);
    wish = std::move(next);
    if (state == playing) state = fading;
}

bool PatchChange::is_waiting() const
{
    const std::lock_guard lock(guard);
    return wish.has_value();
}

int PatchChange::waiting_index() const
{
    const std::lock_guard lock(guard);
    return wish ? wish->index : -1;
}

std::optional<PatchChange::Wish> PatchChange::take()
{
    const std::lock_guard lock(guard);
    state = wish ? silent : playing;
    return std::exchange(wish, {});
}

float PatchChange::next_gain()
{
    State now = state;
    if (now == silent) return 0.f;
    level = now == playing ? 1.f : level - 0.05f;
    if (level > 0.0001f) return level * level;
    state.compare_exchange_strong(now, silent); // unless the patch was loaded just now
    return 0.f;
}
