/*
 * Transforms real samples as a complex signal of half the length, even samples as real and odd
 * ones as imaginary parts. forward() packs them, runs transform() and lets split() turn the mixed
 * spectrum into that of the real signal; inverse() takes these steps backwards. The passes go to
 * and fro between the caller's Spectrum and the member work, so one object can serve only one call
 * at a time, and the number of passes decides where the result lies.
 */
#pragma once

#include "common/dsp/lanes.h"

#include <cmath>
#include <numbers>
#include <utility>

// Fourier transform of real blocks. The size is a power of two from 32 on; the factors are prepared when the
// module is loaded.
template <int size> class RealFft
{
public:
    static constexpr int bins = size / 2;
    struct Spectrum // of bins 0 to size / 2 - 1; im[0] holds the real bin size / 2
    {
        alignas(16) float re[bins];
        alignas(16) float im[bins];
    };

    // re + i im = sum of x[n] e^(-2 pi i k n / size)
    void forward(const float* samples, Spectrum& to)
    {
        // An odd number of passes ends in the buffer it didn't start from, so starting in work
        // makes the result land in to. Size 32 takes two passes and starts in to, size 64 takes
        // three and starts in work.
        Spectrum& start = passes % 2 ? work : to;
        for (int i = 0; i < bins; i += 4) { // even samples are real, odd ones imaginary
            const f4 a = f4::load_unaligned(samples + 2 * i), b = f4::load_unaligned(samples + 2 * i + 4);
            even_lanes(a, b).store(start.re + i);
            odd_lanes(a, b).store(start.im + i);
        }
        Spectrum& other = passes % 2 ? to : work;
        transform({start.re, start.im}, {other.re, other.im});
        split(to, to, 0.5f, 1.f);
    }

    // Gives back size times the samples. The spectrum is lost.
    void inverse(Spectrum& from, float* samples)
    {
        // Without the half that forward() applies, this gives twice the packed spectrum. The
        // unscaled transform multiplies by bins on top, which makes size in all.
        split(from, from, 1.f, -1.f);
        transform({from.im, from.re}, {work.im, work.re}); // backwards: with both parts swapped
        // Both buffers were passed with their parts swapped, so re holds the even samples again,
        // whichever buffer the last pass wrote.
        const Spectrum& result = passes % 2 ? work : from;
        for (int i = 0; i < bins; i += 4) {
            const f4 even = f4::load(result.re + i), odd = f4::load(result.im + i);
            alternate_low(even, odd).store_unaligned(samples + 2 * i);
            alternate_high(even, odd).store_unaligned(samples + 2 * i + 4);
        }
    }

private:
    struct Parts
    {
        float* re;
        float* im;
    };

    // One table serves all passes: those over a shorter length take every stride-th entry. sine
    // and cosine begin with the angle of bin 1, so that split(), which starts there, can load them
    // from aligned places.
    struct Factors
    {
        alignas(16) float re[3][bins / 4], im[3][bins / 4]; // e^(-2 pi i k n / bins) for k = 1 to 3
        alignas(16) float sine[bins / 2], cosine[bins / 2]; // of 2 pi (n + 1) / size

        Factors()
        {
            const double turn = 2. * std::numbers::pi;
            for (int n = 0; n < bins / 4; ++n)
                for (int k = 0; k < 3; ++k) {
                    re[k][n] = float(std::cos(turn * n * (k + 1) / bins));
                    im[k][n] = float(-std::sin(turn * n * (k + 1) / bins));
                }
            for (int n = 0; n < bins / 2; ++n) {
                sine[n] = float(std::sin(turn * (n + 1) / size));
                cosine[n] = float(std::cos(turn * (n + 1) / size));
            }
        }
    };
    inline static const Factors factors;

    // A final pass of two counts like one of four: 16 bins go 16, 4 in two passes, 32 bins go 32,
    // 8, 2 in three. This must agree with the loops in transform(), as the callers find the result
    // by it.
    static constexpr int count_passes()
    {
        int count = 0;
        for (int length = bins; length > 1; length /= 4) ++count;
        return count;
    }
    static constexpr int passes = count_passes();

    // Four inputs that lie a quarter of the way apart, to four neighbouring outputs.
    struct Butterfly
    {
        f4 re[4], im[4];

        Butterfly(Parts from, int place, int quarter)
        {
            f4 x[4], y[4];
            for (int k = 0; k < 4; ++k) {
                x[k] = f4::load(from.re + place + k * quarter);
                y[k] = f4::load(from.im + place + k * quarter);
            }
            const f4 sum_re = x[0] + x[2], sum_im = y[0] + y[2], odd_sum_re = x[1] + x[3],
                     odd_sum_im = y[1] + y[3];
            const f4 difference_re = x[0] - x[2], difference_im = y[0] - y[2],
                     odd_difference_re = x[1] - x[3], odd_difference_im = y[1] - y[3];
            re[0] = sum_re + odd_sum_re;
            im[0] = sum_im + odd_sum_im;
            // Output 1 is x0 - i x1 - x2 + i x3. A factor of -i only swaps the parts and flips a
            // sign, so no multiplication is needed; output 3 has the opposite signs.
            re[1] = difference_re + odd_difference_im;
            im[1] = difference_im - odd_difference_re;
            re[2] = sum_re - odd_sum_re;
            im[2] = sum_im - odd_sum_im;
            re[3] = difference_re - odd_difference_im;
            im[3] = difference_im + odd_difference_re;
        }
        void turn(int output, f4 factor_re, f4 factor_im)
        {
            const f4 x = re[output], y = im[output];
            re[output] = x * factor_re - y * factor_im;
            im[output] = x * factor_im + y * factor_re;
        }
    };

    // Passes that leave their results in order. The last one lies in the first place after an even number.
    static void transform(Parts from, Parts to)
    {
        for (int i = 0; i < bins / 4; i += 4) {
            Butterfly b(from, i, bins / 4);
            // Output 0 is left out because its factor is 1.
            for (int k = 1; k < 4; ++k)
                b.turn(k, f4::load(factors.re[k - 1] + i), f4::load(factors.im[k - 1] + i));
            // Here the lanes belong to four neighbouring places, whose outputs must lie side by
            // side. Transposing turns one output of four places into the four outputs of one
            // place.
            transpose(b.re[0], b.re[1], b.re[2], b.re[3]);
            transpose(b.im[0], b.im[1], b.im[2], b.im[3]);
            for (int k = 0; k < 4; ++k) {
                b.re[k].store(to.re + 4 * (i + k));
                b.im[k].store(to.im + 4 * (i + k));
            }
        }

        // length * stride stays equal to bins. From here on a whole vector shares one factor, so
        // nothing is transposed, and stride * n stays below bins / 4, the length of the factor
        // table.
        int length = bins / 4, stride = 4;
        for (; length >= 4; length /= 4, stride *= 4) {
            std::swap(from, to);
            for (int n = 0; n < length / 4; ++n)
                for (int i = 0; i < stride; i += 4) {
                    Butterfly b(from, stride * n + i, bins / 4);
                    for (int k = 1; k < 4; ++k)
                        b.turn(k, factors.re[k - 1][stride * n], factors.im[k - 1][stride * n]);
                    for (int k = 0; k < 4; ++k) {
                        b.re[k].store(to.re + stride * (4 * n + k) + i);
                        b.im[k].store(to.im + stride * (4 * n + k) + i);
                    }
                }
        }
        // Left over when bins is twice a power of four, such as 32, where stride is 16 by now. The
        // pass needs no factors. It reads to and writes from without a swap, but still counts as a
        // change of buffer.
        if (length == 2) {
            for (const auto& [source, target] : {std::pair{to.re, from.re}, std::pair{to.im, from.im}})
                for (int i = 0; i < stride; i += 4) {
                    const f4 a = f4::load(source + i), b = f4::load(source + stride + i);
                    (a + b).store(target + i);
                    (a - b).store(target + stride + i);
                }
        }
    }

    // Between the transform of even and odd samples as one complex signal and that of the real signal.
    static void split(const Spectrum& from, Spectrum& to, float scale, float direction)
    {
        // Kept aside because from and to may be the same: writing re[0] below would spoil the
        // value that im[0] still needs.
        const float first = from.re[0], last = from.im[0];
        // Bins k to k + 3 meet their mirror images, bins - k downwards. With 16 bins, 1 to 4 pair
        // with 15 to 12, then 5 to 8 with 11 to 8. Bin 8 is its own image and gets the same value
        // from both stores, but for rounding. Each round loads everything before it stores, which
        // allows working in place.
        for (int k = 1; k <= bins / 2; k += 4) {
            const int mirrored = bins - k - 3;
            const f4 re = f4::load_unaligned(from.re + k), im = f4::load_unaligned(from.im + k);
            const f4 other_re = reverse(f4::load_unaligned(from.re + mirrored)),
                     other_im = reverse(f4::load_unaligned(from.im + mirrored));
            const f4 even_re = scale * (re + other_re), even_im = scale * (im - other_im);
            const f4 odd_re = scale * (re - other_re), odd_im = scale * (im + other_im);
            // Flipping the cosine alone turns the factor -i e^(-i angle) into i e^(i angle), which
            // the way back needs.
            const f4 sine = f4::load(factors.sine + k - 1),
                     cosine = direction * f4::load(factors.cosine + k - 1);
            const f4 turned_re = cosine * odd_im - sine * odd_re,
                     turned_im = -sine * odd_im - cosine * odd_re;
            (even_re + turned_re).store_unaligned(to.re + k);
            (even_im + turned_im).store_unaligned(to.im + k);
            // The mirrored bin is the conjugate of the difference, hence the opposite order in the
            // imaginary part.
            reverse(even_re - turned_re).store_unaligned(to.re + mirrored);
            reverse(turned_im - even_im).store_unaligned(to.im + mirrored);
        }
        // Going forward, first is the sum of the even samples and last that of the odd ones. Bin 0
        // is their sum and bin size / 2 their difference, both real, so they share one place.
        to.re[0] = first + last;
        to.im[0] = first - last;
    }

    static f4 reverse(f4 x) { return pick<3, 2, 1, 0>(x, x); }

    Spectrum work;
};
