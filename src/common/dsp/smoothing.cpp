/*
 * Filters blocks in place with y = b0 * x + b1 * previous x + a1 * previous y. init() sets the
 * factors for a character, and the history kept between calls joins the blocks.
 */
#include "common/dsp/smoothing.h"

template <class T> void OscillatorCharacterFilter<T>::init(int character, float samplerate)
{
    const T pole = T(1. - 10000. / double(samplerate));
    const T squared = pole * pole;
    type = character;
    enabled = character == 0 || character == 2;
    b0 = 1;
    b1 = a1 = 0;
    if (character == 0) {
        a1 = squared;
        b0 = 1 - squared;
    }
    else if (character == 2) {
        // The exact inverse of character 0. At 48000 Hz squared is about 0.627, so b0 is 0.373
        // there and 2.679 here. Both leave a constant signal unchanged.
        b0 = 1 / (1 - squared);
        b1 = -squared * b0;
    }
}

template <class T>
static void run(const OscillatorCharacterFilter<T>& filter, float* block, int count, T& in, T& out)
{
    const T b0 = filter.b0, b1 = filter.b1, a1 = filter.a1;
    T last_in = in, last_out = out;
    for (int i = 0; i < count; ++i) {
        const T x = block[i];
        last_out = a1 * last_out + (b0 * x + b1 * last_in);
        last_in = x;
        block[i] = float(last_out);
    }
    in = last_in;
    out = last_out;
}

template <class T> void OscillatorCharacterFilter<T>::process_block(float* left, float* right, int count)
{
    if (!enabled) return;
    if (restart) {
        // Starts as if the first sample had been held forever, so there is no jump from zero.
        prev_in_left = prev_out_left = left[0];
        prev_in_right = prev_out_right = right[0];
        restart = false;
    }
    run(*this, left, count, prev_in_left, prev_out_left);
    run(*this, right, count, prev_in_right, prev_out_right);
}

template <class T> void OscillatorCharacterFilter<T>::process_block_mono(float* block, int count)
{
    if (!enabled) return;
    run(*this, block, count, prev_in_left, prev_out_left);
    // Keeps the right side in step, so that a later stereo block can go on from here.
    prev_in_right = prev_in_left;
    prev_out_right = prev_out_left;
}

// The members are defined in this file, so other types would not link.
template struct OscillatorCharacterFilter<float>;
template struct OscillatorCharacterFilter<double>;
