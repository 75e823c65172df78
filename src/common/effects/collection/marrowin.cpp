#include "common/effects/collection/registry.h"

#include <cmath>

using namespace collection;

// Crackle: a sample whose bits miss a mask is dropped, and what it lacks rings in a filter. The bits are
// those of single precision, so the filters work in it, too.
class Marrowin : public ReplacingFill, public NoDither
{
public:
    void set(const Settings& s)
    {
        const int n = int(std::pow(1.255 - s[amount], 5) * 1000);
        mask = n * n;
    }

    d2 step(d2 in)
    {
        const f4 x = to_float(in);
        const f4 smooth = ((oldest - older) * 0.041421358f + (old + x)) * 0.5f;
        oldest = older;
        older = old;
        old = x;

        const f4 smooth_loss = loss(smooth), plain_loss = loss(x);
        constexpr float decay = 0.91596562f;
        ring2 = ring2 * decay + smooth_loss;
        ring1 = ring1 * decay - smooth_loss;
        const f4 first = ring2 * decay;
        ring1 = ring1 * decay + plain_loss;
        ring2 = ring2 * decay - plain_loss;
        const f4 second = ring1 * decay;

        const f4 crackle = first + second + half_previous;
        half_previous = second * 0.5f;
        return in + to_double(crackle) / 2.5;
    }

    enum
    {
        amount
    };

private:
    f4 loss(f4 x) const
    {
        const f4 is_dropped = to_float(bits_of(x) & mask) == f4(0.f);
        return -x & is_dropped;
    }

    i4 mask = -1;
    f4 oldest = 0.f, older = 0.f, old = 0.f; // at the input
    f4 ring1 = 0.f, ring2 = 0.f, half_previous = 0.f;
};

constinit const DataSheet collection::marrowin{"Marrowin", {{"Amount", 0, percent}}, member<Marrowin>};
