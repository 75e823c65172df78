/*
 * A chosen patch waits here as the latest wish while the audio thread fades the sound out block by
 * block; ending the wish lets the sound return.
 */
#include "engine/patch_change.h"

#include <utility>

void PatchChange::request(PatchFile file)
{
    const std::lock_guard lock(guard);
    wish = {std::move(file), ++wishes};
    if (state == playing) state = fading;
}

std::optional<PatchChange::Wish> PatchChange::waiting() const
{
    const std::lock_guard lock(guard);
    return wish;
}

bool PatchChange::end(const Wish& served)
{
    const std::lock_guard lock(guard);
    // Once wish 2 has replaced wish 1, a loader that still holds 1 gets false.
    if (!wish || wish->number != served.number) return false;
    wish.reset();
    state = playing;
    return true;
}

void PatchChange::end_all()
{
    const std::lock_guard lock(guard);
    wish.reset();
    state = playing;
}

float PatchChange::next_gain()
{
    State now = state;
    if (now == silent) return 0.f;
    // Twenty steps lead from 1 to silence.
    level = now == playing ? 1.f : level - 0.05f;
    if (level > 0.0001f) return level * level;
    state.compare_exchange_strong(now, silent); // unless the patch was loaded just now
    return 0.f;
}
