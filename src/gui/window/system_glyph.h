#pragma once

#include <juce_graphics/juce_graphics.h>

// A character that our own font lacks, as some font of the system draws it. Its size is that of the letters:
// an em is 1.
struct SystemGlyph
{
    juce::Path outline;
    float width = 0.f; // 0: no font has it
};
SystemGlyph find_system_glyph(juce::juce_wchar);
