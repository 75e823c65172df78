#pragma once

#include "common/patch/modulation_sources.h"

#include <juce_graphics/juce_graphics.h>

#include <string>
#include <string_view>

// What the editor knows of the modulation sources, by their numbers.

constexpr bool is_macro(int source)
{
    return source >= ms_macro1 && source <= ms_macro8;
}
constexpr bool is_lfo(int source)
{
    return source >= ms_lfo1 && source <= ms_slfo6;
}

// Buttons that stand for a second source, which has none of its own.
struct SharedButton
{
    int source, alternate;
};
inline constexpr SharedButton shared_buttons[] = {
    {ms_random_bipolar, ms_random_unipolar},
    {ms_alternate_bipolar, ms_alternate_unipolar},
};
constexpr int alternate_source(int source) // 0: the button has no other
{
    for (const SharedButton& button : shared_buttons)
        if (button.source == source) return button.alternate;
    return 0;
}
constexpr int source_with_button(int source)
{
    for (const SharedButton& button : shared_buttons)
        if (button.alternate == source) return button.source;
    return source;
}

// The place of its button, in the panel of all sources. Empty when it has none.
juce::Rectangle<int> modulation_source_place(int source);

const char* modulation_source_help(int source); // the key of its page

// As the user knows it now: LFOs change their names with their shapes, and macros have the user's ("-":
// none). The shape and the label matter only for these.
enum class NameLength
{
    full,
    brief
};
std::string modulator_name(int source, NameLength, int lfo_shape, std::string_view macro_label);
