#pragma once

#include <tinyxml.h>

#include <optional>
#include <string>
#include <string_view>

// How this program reads and writes XML: TinyXML's documents and elements, with numbers that don't follow the
// locale, and limits on what a foreign file may do.
namespace xml
{
inline constexpr int max_depth = 64;
inline constexpr int max_attributes = 500; // of an element: each is compared with all before it
inline constexpr std::size_t max_size = std::size_t(16) << 20; // of text: elements take 60 times as much

// False, with an empty document, for a text that is no XML or breaks these limits. With the width of a tab,
// the document's error tells where it is; following that takes time.
bool parse(TiXmlDocument&, std::string_view text, int tab_width = 0);

// Whether any parser may have this text: they call themselves for each level, and some take the longer for
// each attribute, the more an element has.
bool is_bounded(std::string_view text);

// With the declaration (version 1.0, UTF-8, standalone) in front of a document.
std::string print(const TiXmlDocument&);

// ---- Elements. An empty name stands for any.
const TiXmlElement* child(const TiXmlNode& parent, const char* name = "");
const TiXmlElement* next(const TiXmlElement&, const char* name = "");
TiXmlElement& add_child(TiXmlNode& parent, const char* name);

// for (const TiXmlElement& entry : xml::children(list, "entry"))
class children
{
public:
    struct iterator
    {
        const TiXmlElement* element;
        const char* name;
        const TiXmlElement& operator*() const { return *element; }
        iterator& operator++() { return element = next(*element, name), *this; }
        bool operator!=(const iterator& other) const { return element != other.element; }
    };

    explicit children(const TiXmlNode& parent, const char* name = "") : first{child(parent, name), name} {}
    iterator begin() const { return first; }
    iterator end() const { return {nullptr, first.name}; }

private:
    iterator first;
};

// ---- Attributes. Numbers are read leniently; nothing comes back when they are missing or hold no number.
std::optional<int> int_attribute(const TiXmlElement&, const char* name);
std::optional<double> float_attribute(const TiXmlElement&, const char* name);
std::string text_attribute(const TiXmlElement&, const char* name, std::string_view otherwise = {});

void set_int(TiXmlElement&, const char* name, int value);
void set_float(TiXmlElement&, const char* name, float value); // in the shorter of both notations
void set_fixed(TiXmlElement&, const char* name, float value); // with 6 decimals at least
void set_text(TiXmlElement&, const char* name, std::string_view text);
}
