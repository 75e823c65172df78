#pragma once

#include <array>

class TuningState;

// Turns cutoff, resonance, type and subtype into the coefficients of a filter unit, once per block, and
// glides them. The voice copies coeff and coeff_delta into its lane and writes the advanced coeff back.
class FilterCoefficientMaker
{
public:
    float coeff[8] = {};
    float coeff_delta[8] = {};               // per sample, for the next 64 samples
    bool correctly_tuned_comb_filter = true; // the patch's switch

    void reset(); // the next coefficients are taken without a glide

    // cutoff in semitones from A 440 Hz; retune lets it follow the tuning. An unknown type changes nothing.
    void make_coefficients(float cutoff, float resonance, int type, int subtype, const TuningState&,
                           bool retune);

private:
    using Coefficients = std::array<float, 8>;
    void apply_targets(Coefficients);

    // What was asked for last, and its answer.
    struct Request
    {
        float cutoff, resonance;
        int type, subtype;
        bool is_retuned, correctly_tuned_comb;
        bool operator==(const Request&) const = default;
    };
    Request last_request{};
    Coefficients goal{};

    Coefficients target{}; // on the way there
    bool first_run = true;
};
