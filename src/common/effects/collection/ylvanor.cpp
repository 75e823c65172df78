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
            echoes[i].weights = d2(left, 1 - left) * double(prime);
        }
    }

    void set(const Settings& s)
    {
        count = int(s[grain] * s[grain] * 156. + 7);
        spacing = float(s[sustain] * s[sustain] * (3280. / count) + 2);
        for (int i = 0; i < most_echoes; ++i)
            echoes[i].frames = int(float(primes[std::size_t(i + first_prime)]) * spacing);
        moves = 0;
        changes.set_length((1. - s[grain]) * 9 + 1);
        gain = s[mix] / (std::sqrt(double(count)) * 4 * count);
        dry = 1. - s[mix];
    }

    void begin_four()
    {
        while (moves > 0) --echoes[moved[--moves]].frames;
    }

    d2 step(d2 in)
    {
        past.push(in + swapped(in));
        if (float(++since_move) > spacing) move_next_echo();

        d2 sum = 0.;
        for (int i = 0; i < count; ++i) sum += truncated(past[echoes[i].frames - 1] * echoes[i].weights);
        sum = clamp(sum, -2147483648., 2147483647.);

        const d2 change = sum - last;
        last = sum;
        return (sum + change + changes.step(change)) * gain + in * dry;
    }

    enum
    {
        sustain,
        grain,
        mix
    };

private:
    static constexpr int most_echoes = 164, first_prime = 4; // 11

    struct Echo
    {
        d2 weights = 0.;
        int frames = 1;
    };

    // One after the other comes a frame late, until the next four frames begin.
    void move_next_echo()
    {
        since_move = 1;
        ++echoes[next].frames;
        moved[moves++] = next;
        next = next + 1 < count ? next + 1 : 0;
    }

    int count = 0;
    float spacing = 2; // frames for each 1 of a prime, and between moves
    d2 gain = 0., dry = 1.;

    History<22051, 22050> past;
    Echo echoes[most_echoes];
    int next = 1, since_move = 1;
    int moved[2] = {}, moves = 0; // spacing leaves no room for more
    d2 last = 0.;
    RunningBox<10> changes;
};

const DataSheet collection::ylvanor{
    "Ylvanor",
    {
        {"Sustain", 1, percent},
        {"Grain", 0.7f, percent},
        {"Mix", 0.2f, percent},
    },
    member<Ylvanor>,
};
