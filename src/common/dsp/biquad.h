#pragma once

// Two-pole filter in double precision whose coefficients glide to new targets sample by sample.
// omega is 2 pi f / rate of the samples that it filters.
class BiquadFilter
{
public:
    void coeff_lowpass(double omega, double q);
    void coeff_highpass(double omega, double q);
    void coeff_allpass(double omega, double q);
    void coeff_lowpass_corrected(double omega, double q); // matches the analog response up to half the rate
    void coeff_parametric_eq(double omega, double bandwidth_octaves, double gain, double edge_gain, double base_gain);
    void coeff_peak_eq(double omega, double bandwidth_octaves, double gain_db);
    void set_coefficients(double a0, double a1, double a2, double b0, double b1, double b2);
    void coeff_instantize(); // no glide to the present targets

    void process_block(float* left, float* right); // 32 samples, in place
    void process_block_mono(float* block);
    float process_sample(float x); // left channel
    void process_sample(float& left, float& right);

    void reset(); // as constructed: no coefficients, no state
    void flush(); // state only

private:
    struct Gliding
    {
        double value = 0., target = 0.;
        void glide() { value = 0.996 * value + 0.004 * target; }
    };
    Gliding a1, a2, b0, b1, b2;
    double z1[2] = {}, z2[2] = {};
    bool first_run = true;
};
