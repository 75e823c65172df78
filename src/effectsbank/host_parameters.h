#pragma once

#include "common/patch/records.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The switches of a control, as bits of one number that the host knows as "FX Temposync".
enum FxFeatureBits
{
    temposync_bit = 1,
    extend_range_bit = 2,
    absolute_bit = 4,
    deactivated_bit = 8,
    all_feature_bits = 15
};

// Where each parameter stands in the host's list, which never changes: one after the other for each of the
// window's twelve places.
struct FxBankParameterLayout
{
    static constexpr int values = 0, type = n_fx_params, features = type + 1, bypass = features + n_fx_params,
                         count = bypass + 1;
};

// What the host knows of the effects bank: positions from 0 to 1. Anyone reads and sets them at any time.
class FxBankParameters : public FxBankParameterLayout
{
public:
    // ---- The same for all instances
    static std::uint32_t id(int parameter); // as projects know it
    static int find(std::uint32_t id);      // -1: none of ours
    static std::string name(int parameter);
    static std::string text(int parameter, float position);
    static std::optional<float> read_text(int parameter, std::string_view text);
    static float position_of_features(int bits) { return float(bits) / 255.f; }

    // ----
    float operator[](int parameter) const;
    void set(int parameter, float position); // held to 0 to 1; what is no number changes nothing

    // What the host plays counts also where it is the same as before.
    void automate(int parameter, float position);
    std::uint32_t take_automated() { return automated.exchange(0); } // a bit for each parameter

    // The type of the effect, 1 to 24. Projects may store another number: there is no effect then. Until one
    // is chosen, the host sees a position beside that of the first type, so that choosing this one is a
    // change, too.
    int effect_type() const { return type_number; }
    void set_effect_type(int number) { type_number = number; }

    int feature_bits(int place) const;
    bool is_bypassed() const { return positions[bypass] >= 0.5f; }

private:
    std::array<std::atomic<float>, count> positions{};
    std::atomic<int> type_number{fxt_delay};
    std::atomic<std::uint32_t> automated{0};
};
