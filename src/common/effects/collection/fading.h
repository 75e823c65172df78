#pragma once

#include "common/effects/collection/member.h"

namespace collection
{
// For a member whose sound leaps somewhere on a control's way: each change fades in over the last, and one
// that comes meanwhile waits.
template <class Member> class Fading : public Member
{
public:
    void set(const Settings& settings)
    {
        next = settings;
        waits = true;
    }
    void begin_four()
    {
        if (!waits || frames_left > 0) return;
        former = *this;
        Member::set(next);
        frames_left = is_new ? 0 : length;
        waits = is_new = false;
    }
    d2 step(d2 in)
    {
        const d2 x = Member::step(in);
        return frames_left > 0 ? x + (former.step(in) - x) * (double(--frames_left) / length) : x;
    }

private:
    static constexpr int length = 256;

    Member former;
    Settings next;
    int frames_left = 0;
    bool waits = false, is_new = true;
};
}
