#include "common/effects/collection/aldrevan_chains.h"
#include "common/effects/collection/registry.h"

#include <utility>

using namespace collection;

namespace
{
constexpr const char* type_names[] = {"Chamber", "Spring", "Tiled", "Room", "Stretch", "Quillmere"};

constexpr Chain chains[] = {
    Chain(3, {1, 1, 1}).restarted(), // Chamber
    Chain(3, {0, 1, 1}).mirrored(),  // Spring
    Chain(2, {1, 1, 0}).restarted(), // Tiled
    Chain(2, {0, 0, 0}),             // Room, which is no chain
    Chain(2, {0.5, 0.5, 0}),         // Stretch
    Chain(3, {1, 1, 1}).looped(),    // Quillmere
};

constexpr int room = 3;

// Frames, in both halves of a chain.
constexpr int half = allpass_count / 2;
constexpr int longest[half] = {7573, 7307, 7177, 6907, 6779, 6521, 5981, 5563, 5297, 4903, 4759, 4489, 4391,
                               4229, 4153, 3989, 3659, 3407, 3251, 2999, 2917, 2749, 2503, 2423, 2146, 2088};
}

// Six reverbs from the same 52 allpasses. The gate closes on what fades.
class Aldrevan : public OneState
{
public:
    void set(const Settings& s)
    {
        if (const int wanted = s.choice(type, std::size(type_names)); wanted != chosen) begin_anew(wanted);
        scale = 0.1 + 1.9 * (s[size] * s[size]);
        gate_fall = s[gate] > 0 ? s[gate] * s[gate] * s[gate] * 8e-5 : -1. / 256; // off, it opens
        wet = s[mix];
        drive = 0.5 + 0.5 * wet;
    }

    void begin_four()
    {
        if (next_length == 0 && scale != used_scale) {
            const bool is_first = used_scale == 0;
            used_scale = scale;
            next_length = half;
            while (is_first && next_length > 0) change_length(--next_length);
        }
        if (next_length > 0) change_length(--next_length);
    }

    void steps(d2 (&frames)[4])
    {
        d2 shares[4], reverb[4];
        for (int i = 0; i < 4; ++i) {
            opening = min(max(opening - gate_fall, abs(frames[i] * 2.)), 1.);
            shares[i] = opening * wet;
            reverb[i] = sine(frames[i] * drive) * entry;
            entry = std::min(entry + 0.002, 1.);
        }
        if (chosen == room) {
            double weight = wet; // follows a frame late
            for (int i = 0; i < 4; ++i) {
                reverb[i] = run_room(frames[i], reverb[i], weight);
                weight = shares[i].second();
            }
        }
        else {
            run(chains[chosen], reverb[0], reverb[1]);
            run(chains[chosen], reverb[2], reverb[3]);
        }
        for (int i = 0; i < 4; ++i) {
            const d2 bend = 1. - cosine(reverb[i]);
            frames[i] = blend(frames[i], (reverb[i] - with_sign_of(bend, reverb[i])) / drive, shares[i]);
        }
    }

    enum
    {
        type,
        size,
        gate,
        mix
    };

private:
    // Another type hears nothing of what the one before has left in the allpasses.
    void begin_anew(int wanted)
    {
        chosen = wanted;
        if (used_scale == 0) return; // nothing was played yet
        entry = 0.;
        std::fill(std::begin(results), std::end(results), 0.);
        for (Allpass& allpass : allpasses) allpass.written = 0;
    }

    struct Allpass
    {
        int length = 0, position = 0;      // what is written goes down
        int written = 0;                   // frames since the start
        int old_length = 0, fades_for = 0; // frames in which what the length before would give fades out
    };

    d2 pass(int number, d2 x)
    {
        constexpr double golden = 0.6180339887498949; // its square is 1 - golden
        Allpass& allpass = allpasses[number];
        const int start = starts[std::size_t(number)], room = starts[std::size_t(number + 1)] - start;
        d2* line = cells + start;
        const auto written = [&](int frames_ago) {
            const int cell = allpass.position + frames_ago;
            return frames_ago <= allpass.written ? line[cell < room ? cell : cell - room] : d2(0.);
        };
        d2 old = written(allpass.length);
        if (allpass.fades_for > 0)
            old += (written(allpass.old_length) - old) * (allpass.fades_for-- * (1. / frames_of_change));
        line[allpass.position] = x - old * golden;
        allpass.position = allpass.position > 0 ? allpass.position - 1 : room - 1;
        allpass.written = std::min(allpass.written + 1, room);
        return (x + old) * golden;
    }

    // Two frames at once, for each has to wait for its own result at every step. What is looped comes back
    // after three.
    void run(const Chain& chain, d2& first, d2& second)
    {
        for (int i = 0; i < allpass_count; ++i) {
            d2* own = results + result_of(i, 0);
            const d2 *newest = results + chain.newest[i], *oldest = results + chain.oldest[i];
            own[0] = pass(i, first);
            own[1] = pass(i, second);
            first = (newest[0] + (own[-1] + oldest[0])) * chain.share;
            second = (newest[1] + (own[0] + oldest[1])) * chain.share;
        }
        const d2* last = results + result_of(allpass_count - 1, 0);
        const auto [now, before, long_before] = chain.outputs;
        first = last[0] * now + last[-1] * before + last[-2] * long_before;
        second = last[1] * now + last[0] * before + last[-1] * long_before;
        age_results(2);
    }

    // Two layers: every allpass of the second hears a neighbour in the first, and these the input.
    d2 run_room(d2 in, d2 shaped, double weight)
    {
        for (int i = 0; i < half; ++i) results[result_of(i, 0)] = pass(i, i == 0 ? shaped : in);

        d2 sum = 0.;
        for (int i = 0; i < half; ++i) {
            const d2 heard = i == 0 ? in : mean_of_last_two(i - 1);
            results[result_of(half + i, 0)] = pass(half + i, heard);
            const double share = i == 0 ? 0 : i <= 2 ? 1 - wet : i < half - 1 ? 1 : weight;
            sum += mean_of_last_two(half + i) * share;
        }
        age_results(1);
        return sum * (2 / (weight * 4 + 26));
    }
    d2 mean_of_last_two(int i) const { return (results[result_of(i, 0)] + results[result_of(i, 1)]) * 0.5; }

    void age_results(int frames)
    {
        for (int i = 0; i < allpass_count; ++i) {
            d2* oldest = results + result_of(i, 3);
            for (int k = 0; k < 3; ++k) oldest[k] = oldest[k + frames];
        }
    }

    // One length changes every four frames, while sound goes on: what the old one gave fades out.
    static constexpr int frames_of_change = 32;

    void change_length(int number)
    {
        const int most = longest[number], wanted = int(most * used_scale);
        const int length = wanted < most ? std::min(most, next_indivisible(wanted)) : most;
        for (int i : {number, half + number}) {
            Allpass& allpass = allpasses[i];
            allpass.old_length = std::exchange(allpass.length, length);
            allpass.fades_for = allpass.old_length == 0 ? 0 : frames_of_change;
        }
    }

    // From n on the first number without a divisor up to 70.
    static int next_indivisible(int n)
    {
        const auto divides = [&](int prime) { return n % prime == 0; };
        while (std::any_of(primes.begin(), primes.begin() + 19, divides)) ++n;
        return n;
    }

    static constexpr auto starts = [] {
        std::array<int, allpass_count + 1> starts = {};
        for (int i = 0; i < allpass_count; ++i) starts[i + 1] = starts[i] + longest[i % half] + 1;
        return starts;
    }();

    int chosen = 0;
    double scale = 1, gate_fall = 0, wet = 1, drive = 1;

    d2 opening = 1.;
    double entry = 1; // of the sound into the reverb, after another type was chosen
    double used_scale = 0;
    int next_length = 0; // the number of lengths that wait for their change
    Allpass allpasses[allpass_count];
    d2 results[(allpass_count + 1) * frames_kept] = {};
    d2 cells[starts[allpass_count]] = {};
};

constinit const DataSheet collection::aldrevan{
    "Aldrevan",
    {
        {"Type", 0, choice(type_names)},
        {"Size", 0.5f, percent},
        {"Gate", 0, percent},
        {"Mix", 0.5f, percent},
    },
    member<Aldrevan>,
};
