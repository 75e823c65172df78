/*
 * Compares a real Fourier transform with the plain sum that defines it, at a choice of bins and
 * for several sizes, then checks that the inverse brings the signal back.
 */
#include "common/dsp/real_fft.h"

#include <gtest/gtest.h>

#include <complex>
#include <memory>

namespace
{
template <class Fft> class RealFftTest : public testing::Test
{
};
// An odd and an even number of passes, with a last one of two and of four points.
using Sizes = testing::Types<RealFft<32>, RealFft<64>, RealFft<128>, RealFft<512>, RealFft<4096>>;
TYPED_TEST_SUITE(RealFftTest, Sizes);

TYPED_TEST(RealFftTest, TakesASignalApartAndPutsItTogether)
{
    constexpr int bins = TypeParam::bins, size = 2 * bins;
    const auto fft = std::make_unique<TypeParam>();
    const auto spectrum = std::make_unique<typename TypeParam::Spectrum>();
    std::vector<float> signal(size), back(size);
    std::uint32_t noise = 1;
    // The 32 bits wrap around by design; read as signed and divided by 2^31, they give noise from
    // -1 to 1.
    for (float& x : signal) x = float(std::int32_t(noise = noise * 1664525u + 1013904223u)) / 2147483648.f;

    fft->forward(signal.data(), *spectrum);
    for (const int k : {0, 1, 2, 3, 7, bins / 2 - 1, bins / 2, bins / 2 + 1, bins - 2, bins - 1, bins}) {
        std::complex<double> expected = 0.;
        for (int n = 0; n < size; ++n)
            expected += double(signal[n]) * std::polar(1., -2. * std::numbers::pi * k * n / size);
        // The bin at half the rate is real and so is bin 0, so its value is stored in the unused
        // im[0].
        EXPECT_NEAR(k == bins ? spectrum->im[0] : spectrum->re[k], expected.real(), 3e-5) << k;
        if (k > 0 && k < bins) {
            EXPECT_NEAR(spectrum->im[k], expected.imag(), 3e-5) << k;
        }
    }

    fft->inverse(*spectrum, back.data());
    // The inverse doesn't scale, so its output is size times the signal.
    for (int n = 0; n < size; ++n) ASSERT_NEAR(back[n] / float(size), signal[n], 1e-6) << n;
}
}
