#pragma once

// The filters of the granular effect and the macro engines. A cutoff is set as the tangent of pi f, with f as
// a share of the sample rate below 0.5. Three polynomials give it, which part towards 0.5: a sound keeps the
// one that it was made with. T: float, or f4 for four filters at once.

template <class T> T tan_dirty(T f)
{
    return f * (3.1415927f + 11.583945f * f * f);
}
template <class T> T tan_fast(T f)
{
    const T f2 = f * f;
    return f * (3.1415927f + f2 * (10.108047f + 55.787388f * f2));
}
template <class T> T tan_accurate(T f)
{
    const T f2 = f * f;
    return f *
           (3.1415927f +
            f2 * (10.335365f + f2 * (40.820702f + f2 * (161.20531f + f2 * (86.462036f + 2799.8835f * f2)))));
}

// Two integrators in a loop: low-pass, band-pass and high-pass at once.
template <class T> struct TwoIntegrators
{
    struct Outputs
    {
        T low, band, high;
    };

    T g = 0.03142751f; // tangent of the cutoff
    T r = 0.01f;       // damping, 1 / Q
    T h = 0.9986998f;  // 1 / (1 + r g + g^2)
    T state_1 = 0.f, state_2 = 0.f;

    void set(T tangent, T q) { set_damping(tangent, 1.f / q); }
    void set_damping(T tangent, T damping)
    {
        g = tangent;
        r = damping;
        h = 1.f / (1.f + r * g + g * g);
    }
    Outputs process(T x)
    {
        const T high = (x - (r + g) * state_1 - state_2) * h;
        const T band = g * high + state_1, low = g * band + state_2;
        state_1 = g * high + band;
        state_2 = g * band + low;
        return {low, band, high};
    }
};
using Svf = TwoIntegrators<float>;

// 6 dB for each octave.
struct OnePole
{
    float g = 0.0314275f;  // tangent of the cutoff
    float gi = 0.9695301f; // 1 / (1 + g)
    float state = 0.f;

    void set(float tangent)
    {
        g = tangent;
        gi = 1.f / (1.f + g);
    }
    float low_pass(float x)
    {
        const float low = (g * x + state) * gi;
        state = g * (x - low) + low;
        return low;
    }
    float high_pass(float x) { return x - low_pass(x); }
};
