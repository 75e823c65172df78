/*
 * Reads and writes TinyXML documents. xml::parse checks size, numeric references and nesting on
 * the raw text before TinyXML sees it, and leaves the document empty when it refuses. The nesting
 * check walks the markup once, with take_tag for opening tags. Attributes with numbers go through
 * the readers and writers of numbers.h, so the locale doesn't matter.
 */
#include "common/base/xml.h"

#include "common/base/numbers.h"
#include "common/base/text.h"

#include <algorithm>

namespace
{
std::string_view after(std::string_view text, std::string_view end)
{
    // When the end is missing, nothing is left, which ends the loops of the callers.
    const auto found = text.find(end);
    return text.substr(found == text.npos ? text.size() : found + end.size());
}

bool starts_name(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || (c & 0x80);
}

// Takes an opening tag, in its strict form: "<name attribute='value'>". Returns what closes it, ">" or "/>",
// or nothing for another form and for too many attributes.
std::string_view take_tag(std::string_view& text)
{
    constexpr std::string_view blanks = " \t\r\n", delimiters = " \t\r\n<>/='\"";
    const auto skip_blanks = [&] {
        text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    };
    const auto take_name = [&] {
        const auto length = std::min(text.find_first_of(delimiters), text.size());
        text.remove_prefix(length);
        skip_blanks();
        return length > 0;
    };

    // The caller has found "<" in front, which is dropped here.
    text.remove_prefix(1);
    if (text.empty() || !starts_name(text[0]) || !take_name()) return {};
    // One turn more than there may be attributes, so that a tag with exactly the maximum still
    // finds its end.
    for (int attributes = 0; attributes <= xml::max_attributes; ++attributes) {
        for (std::string_view end : {">", "/>"})
            if (text.starts_with(end)) return text.remove_prefix(end.size()), end;
        if (!take_name() || !text.starts_with('=')) return {};
        text.remove_prefix(1);
        skip_blanks();
        if (!text.starts_with('"') && !text.starts_with('\'')) return {};
        // Skips the value up to the same kind of quote, so a ">" inside it doesn't end the tag. If
        // that quote is missing, the text is empty and the next turn refuses.
        text = after(text.substr(1), text.substr(0, 1));
        skip_blanks();
    }
    return {};
}

// "&#65;" and "&#x41;": the parser takes all up to the semicolon for the number, whatever stands there.
bool references_are_numbers(std::string_view text)
{
    while (text = after(text, "&#"), !text.empty()) {
        const bool hex = text.starts_with('x');
        // Only a small x starts a hexadecimal number, and the search begins behind it. "&#X41;" is
        // refused.
        const auto end = text.find_first_not_of(hex ? "0123456789abcdefABCDEF" : "0123456789", hex ? 1 : 0);
        if (end == text.npos || text[end] != ';') return false;
    }
    return true;
}
}

bool xml::is_bounded(std::string_view text)
{
    int depth = 0;
    while (text = text.substr(std::min(text.find('<'), text.size())), !text.empty()) {
        if (text.starts_with("<!--")) {
            // The four characters are dropped first, so that the dashes of "<!-->" don't count as
            // its end.
            text = after(text.substr(4), "-->");
        }
        else if (text.starts_with("<![CDATA[")) {
            text = after(text, "]]>");
        }
        else if (text.starts_with("<!") || text.starts_with("<?")) {
            // Inside an element the parser takes this for a declaration, whose values may hide what ends
            // elements.
            if (depth > 0 && lower_case(text.substr(0, 5)) == "<?xml") return false;
            const auto declaration = text.substr(0, text.find('>'));
            for (char quote : {'"', '\''})
                if (std::ranges::count(declaration, quote) % 2 != 0) return false; // a quoted ">"
            text = after(text, ">");
        }
        else if (text.starts_with("</")) {
            // Stops at 0, since a negative count would let later elements nest deeper than
            // max_depth.
            if (depth > 0) --depth;
            text = after(text, ">");
        }
        else {
            const auto end = take_tag(text);
            // Only ">" opens a level; an element that ends in "/>" has no content.
            if (end.empty() || (end == ">" && ++depth > max_depth)) return false;
        }
    }
    return true;
}

bool xml::parse(TiXmlDocument& document, std::string_view text, int tab_width)
{
    document.Clear();
    document.ClearError();
    // The parser gets a C string and would stop at this zero, so the checks must cover the same
    // text.
    text = text.substr(0, text.find('\0'));
    if (text.size() > max_size || !references_are_numbers(text) || !is_bounded(text)) return false;
    // Must come before parsing, which uses the width to work out columns.
    document.SetTabSize(tab_width);
    document.Parse(repaired_utf8(text).c_str(), nullptr, TIXML_ENCODING_UTF8);
    // Text without any root element, such as a lone comment, counts as a failure too.
    if (!document.Error() && document.RootElement()) return true;
    document.Clear();
    return false;
}

std::string xml::print(const TiXmlDocument& document)
{
    TiXmlPrinter printer;
    printer.SetIndent("    ");
    // A document that begins with its own declaration keeps it, and others get this one, so there
    // are never two in front.
    if (!document.FirstChild() || !document.FirstChild()->ToDeclaration())
        TiXmlDeclaration("1.0", "UTF-8", "yes").Accept(&printer);
    document.Accept(&printer);
    return printer.Str();
}

const TiXmlElement* xml::child(const TiXmlNode& parent, const char* name)
{
    // An empty name stands for any element.
    return *name ? parent.FirstChildElement(name) : parent.FirstChildElement();
}

const TiXmlElement* xml::next(const TiXmlElement& element, const char* name)
{
    return *name ? element.NextSiblingElement(name) : element.NextSiblingElement();
}

TiXmlElement& xml::add_child(TiXmlNode& parent, const char* name)
{
    // The parent owns the new element from here on, so callers must not delete it.
    return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}

std::optional<int> xml::int_attribute(const TiXmlElement& element, const char* name)
{
    const char* text = element.Attribute(name);
    // A missing attribute and one that holds no number both give nothing.
    return text ? read_int(text) : std::nullopt;
}

std::optional<double> xml::float_attribute(const TiXmlElement& element, const char* name)
{
    const char* text = element.Attribute(name);
    return text ? read_float(text) : std::nullopt;
}

std::string xml::text_attribute(const TiXmlElement& element, const char* name, std::string_view otherwise)
{
    const char* text = element.Attribute(name);
    return text ? std::string(text) : std::string(otherwise);
}

void xml::set_int(TiXmlElement& element, const char* name, int value)
{
    element.SetAttribute(name, value);
}

void xml::set_float(TiXmlElement& element, const char* name, float value)
{
    set_text(element, name, stored_text(value));
}

void xml::set_fixed(TiXmlElement& element, const char* name, float value)
{
    set_text(element, name, stored_fixed_text(value));
}

void xml::set_text(TiXmlElement& element, const char* name, std::string_view text)
{
    // The view needn't end in a zero, so strings are passed. Bytes that aren't UTF-8 become "?"
    // before they enter the document.
    element.SetAttribute(std::string(name), repaired_utf8(text));
}
