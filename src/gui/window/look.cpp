#include "gui/window/look.h"

#include "gui/window/fonts.h"

juce::Typeface::Ptr Look::getTypefaceForFont(const juce::Font& font)
{
    constexpr float any_size = 10; // the font's own may need this typeface to be known
    return getLatoAtSize(any_size, font.getStyleFlags()).getTypefacePtr();
}
