#pragma once

#include <array>

// Patterns of 33 early repeats that colour a saturated sound. Tap 1 is the previous frame.

namespace collection
{
// A tap's weight moves with a level: fixed + leaning * level.
struct Tap
{
    double fixed, leaning;
};
using Kernel = std::array<Tap, 33>;

// The first taps and the last one say it all. From the first ones on the weights swing around 0 and fall by
// the same factor each time, until they are as small as the last one; from there on all equal it. How they
// lean goes evenly from the third tap to the last.
template <int count> constexpr Kernel kernel(const Tap (&first)[count], Tap last, double fall = 0.8)
{
    Kernel taps = {};
    for (int i = 0; i < count; ++i) taps[i] = first[i];

    const auto size = [](double x) { return x < 0 ? -x : x; };
    double swing = first[count - 1].fixed;
    for (int i = count; i < 32; ++i) {
        swing *= -fall;
        taps[i].fixed = size(swing) > size(last.fixed) ? swing : last.fixed;
    }
    for (int i = 3; i < 32; ++i)
        taps[i].leaning = first[2].leaning + (last.leaning - first[2].leaning) * (i - 2) / 30;
    taps[32] = last;
    return taps;
}

constexpr Kernel upside_down(Kernel taps)
{
    for (Tap& tap : taps) tap = {-tap.fixed, -tap.leaning};
    return taps;
}

constexpr Kernel dark_kernel = kernel({{0.6128328894220132, 0.00024011410669522},
                                       {-0.24036380659761222, 0.00020789518206241},
                                       {0.09104669761717916, 0.00012829642741548}},
                                      {-0.00475700712413634, 0.00018099144598088});

constexpr Kernel rock_kernel = kernel({{0.6788791618527406, 0.00068787552301086},
                                       {-0.25671050678827934, -0.0001769174945449},
                                       {0.1513583989661528, 7.481480365043e-5}},
                                      {-0.01138050011044332, -9.46908207442e-6}, 0.93);

constexpr Kernel lush_kernel = kernel({{0.2064160269316795, -0.00078952185394898},
                                       {-0.07601816702459827, -0.00022786334179951},
                                       {0.03929765560019285, -0.00054517993246352}},
                                      {0.00555223929714115, -0.00030319367948553});

constexpr Kernel vibe_kernel = kernel({{-0.258679353586565, 0.00045755657070112},
                                       {0.11509367290253694, -0.00017494270657228},
                                       {-0.06709853575891785, 0.00058913102597723}},
                                      {-0.00532121562846656, 0.00018643189636216});

constexpr Kernel holo_kernel = kernel({{0.5918844027455189, -8.361469668405e-5},
                                       {-0.24439750948076133, -2.651678396848e-5},
                                       {0.1410987610320562, -8.40487181372e-6}},
                                      {-0.00425146888772076, 8.2346016542e-7});

constexpr Kernel punch_kernel = kernel({{0.09299870608542582, -9.582362368873e-5},
                                        {-0.1194784771074101, 4.50089160277e-5},
                                        {0.09071606264761795, 5.639498984741e-5},
                                        {-0.086, 0}}, // leans as the later ones do
                                       {-0.00350435348467321, 5.525463935338e-5});

constexpr Kernel steel_kernel = kernel({{-0.23505923670562212, 0.00028312859289245},
                                        {0.08188436704577637, -8.817721351341e-5},
                                        {-0.05075798481700617, 0.00018817166632483}},
                                       {-0.01014533525058528, 5.963567932887e-5});

constexpr Kernel tube_kernel = upside_down(lush_kernel);
}
