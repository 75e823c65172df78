#pragma once

#include <string>
#include <string_view>

// A name inside a folder, with the system's separator between them.
// An empty name leaves the folder ending in it.
std::string combine_path(const std::string& folder, const std::string& name);
std::string combine_path3(const std::string& a, const std::string& b, const std::string& c);

// Of a path or a category such as "Leads\\Mono", with whichever separator: what stands behind the last one.
std::string last_level(const std::string& path);

// As the lists of patches write a category: people also type "/Leads/Mono/" for "Leads\\Mono".
std::string category_name(std::string typed);

// Replaces every occurrence, from left to right; what was put in isn't searched. Returns the text as it was.
std::string string_replace_all(std::string& text, std::string_view from, std::string_view to);

std::string lower_case(std::string_view text); // A to Z only

bool is_valid_utf8(std::string_view text); // well-formed sequences; the code points are not judged

// The text with "?" for every byte that isn't UTF-8: what a reader makes of those would swallow
// what follows them.
std::string repaired_utf8(std::string_view text);

// Takes the character in front. Each byte that isn't UTF-8 counts as one that nobody can read.
char32_t take_character(std::string_view& utf8);
inline constexpr char32_t replacement_character = 0xFFFD;

// Into an array of fixed size: as much as there is room for, in whole characters.
void copy_text(char* to, std::size_t size, std::string_view text);
template <std::size_t size> void copy_text(char (&to)[size], std::string_view text)
{
    copy_text(to, size, text);
}

// Fit for a name: letters of any script, digits, punctuation and blanks, and not only blanks.
bool is_valid_name_text(std::string_view text);
