#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// How a control of the collection reads: its value goes from 0 to 1, its law makes a text of it and back.
struct Law
{
    enum Kind
    {
        number,   // from low to high, evenly or as a power of the value
        decibels, // a gain from low to high
        choice
    };

    Kind kind = number;
    float low = 0, high = 1;
    const char* unit = ""; // with the blank before it, if there is one
    int power = 1;
    bool is_whole = false; // without decimals
    float most_shown = 0;  // of a gain
    std::span<const char* const> choices = {};
    bool is_bipolar = false;
    bool is_typed = true;

    constexpr Law bipolar() const
    {
        Law law = *this;
        law.is_bipolar = true;
        return law;
    }
    constexpr Law not_typed() const
    {
        Law law = *this;
        law.is_typed = false;
        return law;
    }
    constexpr Law whole() const
    {
        Law law = *this;
        law.is_whole = true;
        return law;
    }
};

constexpr Law range(float low, float high, const char* unit, int power = 1)
{
    return {.low = low, .high = high, .unit = unit, .power = power};
}
constexpr Law percent = range(0, 100, " %");

// A linear gain that is shown in decibels. Some stop just short of their upper end.
constexpr Law gain(float low, float high, float most_shown)
{
    return {.kind = Law::decibels, .low = low, .high = high, .unit = " dB", .most_shown = most_shown};
}
constexpr Law gain(float high = 1)
{
    return gain(0, high, high);
}

// names: a constant list of the member's.
template <std::size_t count> constexpr Law choice(const char* const (&names)[count])
{
    return {.kind = Law::choice, .choices = names};
}

struct Control
{
    const char* name = nullptr;
    float initial = 0;
    Law law = {};

    std::string text(float value, int decimals) const;  // "-6.00 dB"
    std::optional<float> parse(std::string_view) const; // nothing when the control refuses it
    bool is_choice() const { return law.kind == Law::choice; }
    int last_choice() const { return int(law.choices.size()) - 1; }
};

// Choices in a control's value: the middle half of each is safe from rounding.
constexpr int choice_of(float value, int count)
{
    return int(value * (count - 0.001));
}
constexpr float value_of_choice(int choice, int count)
{
    return count > 1 ? 0.005f + 0.99f * float(choice) / float(count - 1) : 0.f;
}
