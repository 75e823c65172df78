/*
 * Checks that steps added in groups through DenseSteps leave the same sound in a StepBuffer as
 * steps added one by one. Both buffers are compared by their Fourier components at a few
 * frequencies, not sample by sample, so small differences in shape are allowed where they cannot
 * be heard. The buffers must be zeroed before steps are added, and finish has to be called before
 * the result is read.
 */
#include "common/oscillators/dense_steps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>
#include <numbers>

namespace
{
// At a frequency in cycles per sample.
std::complex<double> component(const float (&samples)[StepBuffer::length], double frequency)
{
    std::complex<double> sum = 0.;
    for (int i = 0; i < StepBuffer::length; ++i)
        sum += double(samples[i]) * std::polar(1., -2. * std::numbers::pi * frequency * i);
    return sum;
}
}

TEST(DenseSteps, SoundLikeSingleOnes)
{
    const StepGains gains{0.5f, -0.25f};
    for (const bool stereo : {false, true})
        for (const float place : {0.f, 0.001f, 0.499f, 17.3f, 18.75f, 31.92f, 62.6f, 63.999f}) {
            SCOPED_TRACE(place);
            StepBuffer single(stereo), dense(stereo);
            for (StepBuffer* buffer : {&single, &dense}) {
                std::fill_n(buffer->left, StepBuffer::length, 0.f);
                std::fill_n(buffer->right, StepBuffer::length, 0.f);
            }
            single.add(place, 1.f, gains);
            single.add(place / 2.f, -3.f, gains);

            DenseSteps steps(dense);
            steps.set_gains(gains);
            // Four steps are passed but the count is 2, so the last two, with their height of 5,
            // must leave no trace. The places need not rise: the second lies at half the first.
            steps.add(f4(place, place / 2.f, 1.f, 2.f), f4(1.f, -3.f, 5.f, 5.f), 2);
            steps.finish();

            for (const double frequency : {0.01, 0.05, 0.1, 0.15, 0.2}) {
                // At 0.1 cycles per sample this allows 4e-4.
                const double most = 2e-4 + 2e-3 * frequency; // an edge has little treble
                EXPECT_LT(std::abs(component(dense.left, frequency) - component(single.left, frequency)),
                          most);
                EXPECT_LT(std::abs(component(dense.right, frequency) - component(single.right, frequency)),
                          most);
            }
        }
}

// Or the sum of many would wander, which is a rumble below the note.
TEST(DenseSteps, AreEquallyHighWhereverTheyBegin)
{
    for (int i = 0; i < 640; ++i) {
        StepBuffer buffer(false);
        std::fill_n(buffer.left, StepBuffer::length, 0.f);
        DenseSteps steps(buffer);
        steps.set_gains({1.f, 1.f});
        steps.add(float(i) / 10.f, 1.f, 1);
        steps.finish();
        // At frequency 0 the component is the plain sum of the samples, which is the height
        // reached after the step. It must be the same for places a tenth of a sample apart.
        EXPECT_NEAR(component(buffer.left, 0.).real(), 0.9995275, 1e-6) << i;
    }
}
