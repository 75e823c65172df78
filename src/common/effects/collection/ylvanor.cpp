#include "common/effects/collection/delay_lines.h"
#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Up to 163 echoes of both sides together, spread over the stereo field. They are counted in whole numbers,
// so that soft sounds leave none.
class Ylvanor : public ReplacingFill, public RandDither
{
public:
    Ylvanor()
    {
        past.push(0.); // the sound begins with a new round
        for (int i = 0; i < most_echoes; ++i) {
            const int prime = primes[std::size_t(i + first_prime)], digit = prime % 10;
            const double left = digit == 1 ? 0 : digit == 3 ? 0.25 : digit == 7 ? 0.75 : 1;
            weights[i] = d2(left, 1 - left) * double(prime);
        }
    }

    void set(const Settings& s)
    {
        Echoes next;
        next.count = int(s[grain] * s[grain] * 156. + 7);
        next.spacing = float(s[sustain] * s[sustain] * (3280. / next.count) + 2);
        next.level = 1 / (std::sqrt(double(next.count)) * 4 * next.count);
        for (int i = 0; i < most_echoes; ++i)
            next.frames[i] = int(float(primes[std::size_t(i + first_prime)]) * next.spacing);
        echoes.set(next);
        changes.set_length((1. - s[grain]) * 9 + 1);
        wet = s[mix];
    }

    void begin_four()
    {
        while (moves > 0) --echoes.now.frames[moved[--moves]];
        echoes.begin_four();
    }

    d2 step(d2 in)
    {
        past.push(in + swapped(in));
        if (float(++since_move) > echoes.now.spacing) move_next_echo();

        d2 sum = sum_of(echoes.now);
        if (echoes.is_fading()) sum = blend(sum, sum_of(echoes.before), echoes.next_share_of_before());

        const d2 change = sum - last;
        last = sum;
        return blend(in, sum + change + changes.step(change), wet);
    }

    enum
    {
        sustain,
        grain,
        mix
    };

private:
    static constexpr int most_echoes = 164, first_prime = 4; // 11

    struct Echoes
    {
        int count = 0;
        float spacing = 2; // frames for each 1 of a prime, and between moves
        double level = 0;
        int frames[most_echoes] = {};
    };

    d2 sum_of(const Echoes& echoes) const
    {
        d2 sum = 0.;
        for (int i = 0; i < echoes.count; ++i) sum += truncated(past[echoes.frames[i] - 1] * weights[i]);
        return clamp(sum, -2147483648., 2147483647.) * echoes.level;
    }

    // One after the other comes a frame late, until the next four frames begin.
    void move_next_echo()
    {
        since_move = 1;
        ++echoes.now.frames[next];
        moved[moves++] = next;
        next = next + 1 < echoes.now.count ? next + 1 : 0;
    }

    History<22051, 22050> past;
    d2 weights[most_echoes];
    FadingChange<Echoes> echoes;
    d2 wet = 0.;
    int next = 1, since_move = 1;
    int moved[2] = {}, moves = 0; // spacing leaves no room for more
    d2 last = 0.;
    RunningBox<10> changes;
};

constinit const DataSheet collection::ylvanor{
    "Ylvanor",
    {
        {"Sustain", 1, percent},
        {"Grain", 0.7f, percent},
        {"Mix", 0.2f, percent},
    },
    member<Ylvanor>,
};
