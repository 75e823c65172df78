#pragma once

// Two-pole filter in double precision whose coefficients glide to new targets sample by sample: 0.4 % of the
// way for each. The first coefficients after construction or reset hold at once.
// omega is 2 pi f / rate of the samples that it filters.
class BiquadFilter
{
public:
    struct Coefficients
    {
        double a1 = 0., a2 = 0., b0 = 0., b1 = 0., b2 = 0.;
        bool operator==(const Coefficients&) const = default;
    };

    void coeff_lowpass(double omega, double q);
    void coeff_highpass(double omega, double q);          // silent above half the rate, where the others pass
    void coeff_lowpass_corrected(double omega, double q); // falls like an analog one up to half the rate
    static double treble_kept(double omega, double q);    // by it: a gain at half the rate
    void coeff_parametric_eq(double omega, double bandwidth_octaves, double gain, double edge_gain,
                             double base_gain);
    void coeff_peak_eq(double omega, double bandwidth_octaves, double gain_db);
    void set_coefficients(double a0, double a1, double a2, double b0, double b1, double b2);

    void process(float* left, float* right, int count); // in place
    void process_block(float* left, float* right);      // 32 samples
    void process_block_mono(float* block);              // from here both channels go on
    void process_sample(float& left, float& right);

    void reset(); // as constructed: no coefficients, no state
    void flush(); // state only

    const Coefficients& coefficients() const { return target; } // for loops that filter by themselves

private:
    struct State
    {
        double first = 0., second = 0.;
        bool operator==(const State&) const = default;
        void flush_denormals();
    };

    void pass_through() { set_coefficients(1., 0., 0., 1., 0., 0.); }
    void settle();
    bool changes_nothing() const;
    template <bool stereo> void run_gliding(float* left, float* right, int count);
    template <bool stereo> void run_at_rest(float* left, float* right, int count);
    template <bool stereo> void run(float* left, float* right, int count);
    void glide();
    float filter(double x, State&) const;

    Coefficients current, target;
    State left_state, right_state;
    bool first_run = true;
};
