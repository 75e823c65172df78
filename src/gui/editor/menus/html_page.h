#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

// Pages of information for the user's browser. Text goes through `text`:
// much of it is from other people's files.
namespace html
{
std::string text(std::string_view);

std::string box(const std::string& content, const std::string& anchor = "");
std::string link(const std::string& anchor, std::string_view title);
std::string headings(std::initializer_list<const char*>); // a row of a table
std::string cell(const std::string& content, const char* attributes = "");
std::string centred(const std::string& content); // a cell

struct Look
{
    const char* cell_border; // its colour
    const char* cell_padding;
    const char* heading_padding;
};
std::string page(std::string_view title, std::string_view subtitle, const Look&, const std::string& boxes);
}
