#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

// JUCE's own parts, text fields above all, in the editor's look. In force for as long as it lives.
class Look final : public juce::LookAndFeel_V4
{
public:
    Look() { setDefaultLookAndFeel(this); }
    ~Look() override { setDefaultLookAndFeel(nullptr); }

    juce::Typeface::Ptr getTypefaceForFont(const juce::Font&) override; // never one of the system
};
