#include "common/base/xml.h"

#include "common/base/numbers.h"
#include "common/base/text.h"

namespace
{
// Follows the tags without building anything: the parser calls itself for each level, so a text must not
// choose how deep that goes.
bool nesting_is_bounded(std::string_view text)
{
    int depth = 0;
    std::size_t at = 0;
    const auto skip_past = [&](std::string_view end) {
        const auto found = text.find(end, at);
        at = found == text.npos ? text.size() : found + end.size();
    };
    while ((at = text.find('<', at)) != text.npos) {
        const auto rest = text.substr(at);
        if (rest.starts_with("<!--")) {
            skip_past("-->");
        }
        else if (rest.starts_with("<![CDATA[")) {
            skip_past("]]>");
        }
        else if (rest.starts_with("</")) {
            if (depth > 0) --depth;
            skip_past(">");
        }
        else if (rest.starts_with("<!") || rest.starts_with("<?")) {
            skip_past(">");
        }
        else {
            char quote = 0;
            while (++at < text.size() && (quote || text[at] != '>')) {
                if (quote ? text[at] == quote : text[at] == '"' || text[at] == '\'')
                    quote = quote ? 0 : text[at];
            }
            if (at < text.size() && text[at - 1] != '/' && ++depth > xml::max_depth) return false;
        }
    }
    return true;
}
}

bool xml::parse(TiXmlDocument& document, std::string_view text)
{
    document.Clear();
    document.ClearError();
    text = text.substr(0, text.find('\0'));
    if (text.size() > max_size || !nesting_is_bounded(text)) return false;
    document.SetTabSize(0);
    const std::string padded =
        std::string(text) + std::string(4, '\0'); // a cut character at the end is read whole
    document.Parse(padded.c_str());
    if (!document.Error() && document.RootElement()) return true;
    document.Clear();
    return false;
}

std::string xml::print(const TiXmlDocument& document)
{
    TiXmlPrinter printer;
    printer.SetIndent("    ");
    if (!document.FirstChild() || !document.FirstChild()->ToDeclaration())
        TiXmlDeclaration("1.0", "UTF-8", "yes").Accept(&printer);
    document.Accept(&printer);
    return printer.Str();
}

const TiXmlElement* xml::child(const TiXmlNode& parent, const char* name)
{
    return *name ? parent.FirstChildElement(name) : parent.FirstChildElement();
}

const TiXmlElement* xml::next(const TiXmlElement& element, const char* name)
{
    return *name ? element.NextSiblingElement(name) : element.NextSiblingElement();
}

TiXmlElement& xml::add_child(TiXmlNode& parent, const char* name)
{
    return *parent.LinkEndChild(new TiXmlElement(name))->ToElement();
}

std::optional<int> xml::int_attribute(const TiXmlElement& element, const char* name)
{
    const char* text = element.Attribute(name);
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

void xml::set_float(TiXmlElement& element, const char* name, double value)
{
    set_text(element, name, general_text(value));
}

void xml::set_fixed(TiXmlElement& element, const char* name, double value)
{
    set_text(element, name, fixed_text(value, 6));
}

void xml::set_text(TiXmlElement& element, const char* name, std::string_view text)
{
    element.SetAttribute(std::string(name), repaired_utf8(text));
}
