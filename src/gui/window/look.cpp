/*
 * Answers every request for a typeface with Lato, keeping bold and italics.
 */
#include "gui/window/look.h"

#include "gui/window/fonts.h"

juce::Typeface::Ptr Look::getTypefaceForFont(const juce::Font& font)
{
    return getLatoAtSize(font.getHeight(), font.getStyleFlags()).getTypefacePtr();
}
