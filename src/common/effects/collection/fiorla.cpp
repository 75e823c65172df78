#include "common/effects/collection/delay_lines.h"
#include "common/effects/collection/registry.h"

#include <cstdlib>

using namespace collection;

// Smears a sound: a running sum takes in what fifteen windows of the past gain and lose, while their edges
// wander. The sum leaks, the more the louder it is.
class Fiorla : public ReplacingFill, public RandDither
{
public:
    void set(const Settings& s)
    {
        rest = int(1 / (s[depth] * s[depth] + 0.001));
        furthest = s[range] * 139.5 + 2;
        nearest = (1. - s[depth]) * furthest;
        gain = s[output] * 0.05;
        wet = s[mix];
    }

    d2 step(d2 in)
    {
        past.push(to_float(in));
        if (since_move++ > rest) move_next_edge();
        if (walks) walk();

        // In single precision: its rounding keeps the sum leaking when it is small.
        const f4 kept = to_float(to_double(leak) * 0.9999);
        leak = max(to_float((100. - to_double(abs(sum))) * 1e-6 + to_double(kept)), 0.f);
        for (int i = edge_count - 1; i > 0; i -= 2)
            sum = sum * leak - past[edges[i].heard] + past[edges[i - 1].heard];
        return blend(in, to_double(sum) * gain, wet);
    }

    enum
    {
        depth,
        range,
        output,
        mix
    };

private:
    static constexpr int edge_count = 30;

    struct Edge
    {
        int frames = 1, direction = 1;
        int heard = 1;          // follows frame by frame where they leap, for the range has changed
        bool is_placed = false; // its first leap is no change
    };

    void move_next_edge()
    {
        since_move = 1;
        moving = moving + 1 < edge_count ? moving + 1 : 0;
        Edge& edge = edges[moving];
        const int before = edge.frames;
        const int low = int(nearest * primes[std::size_t(moving)]);
        const int high = int(furthest * primes[std::size_t(moving)]);
        edge.frames += edge.direction;
        if (edge.frames < low) {
            edge.frames = low;
            edge.direction = 1;
        }
        if (edge.frames > high) {
            edge.frames = high;
            edge.direction = -1;
        }

        const bool leaps = edge.is_placed && std::abs(edge.frames - before) > 1;
        if (edge.heard == before && !leaps) edge.heard = edge.frames;
        walks |= edge.heard != edge.frames;
        edge.is_placed = true;
    }

    void walk()
    {
        walks = false;
        for (Edge& edge : edges) {
            edge.heard += (edge.heard < edge.frames) - (edge.heard > edge.frames);
            walks |= edge.heard != edge.frames;
        }
    }

    int rest = 0; // frames between moves
    double nearest = 0, furthest = 0;
    d2 gain = 0., wet = 1.;

    History<16001, 16000, f4> past;
    Edge edges[edge_count];
    int moving = 0, since_move = 0;
    bool walks = false; // some edge is still on its way
    f4 sum = 0.f, leak = 0.999f;
};

constinit const DataSheet collection::fiorla{
    "Fiorla",
    {
        {"Depth", 0.25f, percent},
        {"Range", 0.75f, percent},
        {"Output", 1, gain()},
        {"Mix", 1, percent},
    },
    member<Fiorla>,
};
