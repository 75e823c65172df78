/*
 * Turns each host parameter into an id, a name, a text and a position from 0 to 1, and back. The
 * static helpers hold the scale of the type, so that text, set and operator[] agree on it.
 * Positions lie in an array, except that the type is kept as its number; automate also marks what
 * it moved.
 */
#include "effectsbank/host_parameters.h"

#include "common/base/numbers.h"

#include <algorithm>
#include <cmath>

using Layout = FxBankParameterLayout;

static constexpr float no_effect = 1e-6f;
static constexpr int last_type = n_fx_types - 1, all_bits = 255;

// Types 1 to last_type spread evenly over 0 to 1. With 24 of them, type 13 stands at 12 / 23 =
// 0.5217; type_at rounds 0.5217 * 23 to 12 and adds 1.
static float position_of_type(int number)
{
    return float(number - 1) / float(last_type - 1);
}
static int type_at(float position)
{
    return 1 + int(std::lround(position * float(last_type - 1)));
}

// ---- The same for all instances

static std::string key(int parameter)
{
    if (parameter == Layout::type) return "fxtype";
    return parameter < Layout::type ? numbered("fx_parm_", parameter)
                                    : numbered("fx_temposync_", parameter - Layout::features);
}

// Made from its key, but for the one that hosts treat in their own way.
std::uint32_t FxBankParameters::id(int parameter)
{
    if (parameter == bypass) return 0x62797073;
    std::uint32_t hash = 0;
    for (const char letter : key(parameter)) hash = 31 * hash + std::uint32_t(letter);
    // Without the top bit, ids made here stay below 0x80000000.
    return hash & 0x7fffffff;
}

int FxBankParameters::find(std::uint32_t wanted)
{
    static const auto ids = [] {
        std::array<std::uint32_t, count> all;
        for (int i = 0; i < count; ++i) all[std::size_t(i)] = id(i);
        return all;
    }();
    const auto found = std::ranges::find(ids, wanted);
    return found == ids.end() ? -1 : int(found - ids.begin());
}

std::string FxBankParameters::name(int parameter)
{
    if (parameter == bypass) return "Bypass";
    if (parameter == type) return "FX Type";
    return parameter < type ? numbered("FX Parameter ", parameter)
                            : numbered("FX Temposync ", parameter - features);
}

std::string FxBankParameters::text(int parameter, float position)
{
    if (parameter == bypass) return position >= 0.5f ? "On" : "Off";
    if (parameter == type) return std::to_string(type_at(position));
    if (parameter > type) return std::to_string(std::lround(position * all_bits));
    return fixed_text(position, 7);
}

std::optional<float> FxBankParameters::read_text(int parameter, std::string_view text)
{
    if (parameter == bypass && (text == "On" || text == "Off")) return text == "On" ? 1.f : 0.f;
    const auto number = read_float(text);
    if (!number) return {};
    // The reverse of text: "13" as a type gives 12 / 23, "51" as switches gives 51 / 255 = 0.2.
    // The clamp turns a type beyond the last into the last.
    const float position = parameter == type ? float((*number - 1.) / (last_type - 1))
                           : parameter >= features && parameter < bypass ? float(*number / all_bits)
                                                                         : float(*number);
    return std::clamp(position, 0.f, 1.f);
}

// ----

float FxBankParameters::operator[](int parameter) const
{
    if (parameter != type) return positions[std::size_t(parameter)];
    // One read, so that the test and the conversion see the same number.
    const int number = type_number;
    return number > fxt_off && number <= last_type ? position_of_type(number) : no_effect;
}

// NaN is dropped because the clamp would let it through. A type position of exactly no_effect,
// which operator[] gives when there is no effect, leaves the number alone; rounding it would
// choose type 1.
void FxBankParameters::set(int parameter, float position)
{
    if (std::isnan(position)) return;
    position = std::clamp(position, 0.f, 1.f);
    if (parameter != type)
        positions[std::size_t(parameter)] = position;
    else if (position != no_effect)
        type_number = type_at(position);
}

void FxBankParameters::automate(int parameter, float position)
{
    set(parameter, position);
    // One bit for each parameter, so the index must stay below 32.
    automated |= std::uint32_t(1) << parameter;
}

int FxBankParameters::feature_bits(int place) const
{
    return int(std::lround(positions[std::size_t(features + place)] * all_bits));
}
