/*
 * Makes fonts from the linked Lato outlines and shortens text to a width measured with them.
 * Typefaces sit in one shared table that fills on demand, while each call returns a juce::Font of
 * its own. The table has no lock, so fonts must be asked for on one thread.
 */
#include "gui/window/fonts.h"

#include "common/base/text.h"
#include "gui/window/typeface.h"
#include "platform/desktop.h"

#include <array>

extern "C" const OutlineFont lato_regular, lato_bold; // linked in by resources/fonts/CMakeLists.txt

namespace
{
// Regular, bold, and both in italics: each is made when it is first used, and goes with JUCE.
struct Typefaces final : juce::DeletedAtShutdown
{
    // Clears the singleton's pointer, so that a later getInstance() makes a new table instead of
    // using a deleted one.
    ~Typefaces() override { clearSingletonInstance(); }
    std::array<juce::Typeface::Ptr, 4> made;
    JUCE_DECLARE_SINGLETON_SINGLETHREADED_MINIMAL(Typefaces)
};
JUCE_IMPLEMENT_SINGLETON(Typefaces)
}

juce::Font getLatoAtSize(float size, int style)
{
    const bool bold = style & juce::Font::bold, italic = style & juce::Font::italic;
    // Bold adds 1 and italic 2, so bold italic takes slot 3.
    auto& typeface = Typefaces::getInstance()->made[std::size_t(bold + 2 * italic)];
    if (!typeface) typeface = new OutlineTypeface(bold ? lato_bold : lato_regular, "Lato", bold, italic);
    auto font = juce::Font(typeface).withPointHeight(size);
    font.setUnderline(style & juce::Font::underlined);
    return font;
}

juce::String drawable_text(std::string_view utf8)
{
    const auto text = repaired_utf8(utf8);
    return juce::String::fromUTF8(text.data(), int(text.size()));
}

std::string text_that_fits(std::string_view utf8, const juce::Font& font, float width)
{
    const auto text = drawable_text(utf8);
    if (font.getStringWidthFloat(text) <= width) return text.toStdString();
    // Drops one more character from the end each time and measures again with the dots. If even
    // one character with them is too wide, the result is empty.
    for (int length = text.length() - 1; length > 0; --length) {
        const auto shorter = text.substring(0, length).trimEnd() + "...";
        if (font.getStringWidthFloat(shorter) <= width) return shorter.toStdString();
    }
    return "";
}

void refuseFontSearchPath(const std::string&)
{
    platform::write_to_error_stream("Unsupported font search path addition\n");
}
