/*
 * Puts together a whole HTML page as one string. Titles, links and headings are escaped here,
 * whereas the contents of boxes and cells go in as finished markup, so callers have to escape raw
 * text before they pass it. The finished boxes are joined by the caller and wrapped last, with the
 * head and the styles.
 */
#include "gui/editor/menus/html_page.h"

#include "common/base/text.h"

#include <utility>

std::string html::text(std::string_view raw)
{
    std::string text = repaired_utf8(raw);
    constexpr std::pair<std::string_view, std::string_view> marks[] = {
        {"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}, {"'", "&#39;"}};
    // The ampersand has to be first in the list: after the others, the &lt; made from < would turn
    // into &amp;lt;.
    for (const auto& [mark, escaped] : marks) string_replace_all(text, mark, escaped);
    return text;
}

std::string html::box(const std::string& content, const std::string& anchor)
{
    return "<div class=\"box\"" + (anchor.empty() ? "" : " id=\"" + anchor + "\"") + ">\n" + content +
           "</div>\n";
}

// The anchor has to equal the one given to box, and goes in unescaped.
std::string html::link(const std::string& anchor, std::string_view title)
{
    return "<li><a href=\"#" + anchor + "\">" + text(title) + "</a></li>\n";
}

std::string html::headings(std::initializer_list<const char*> titles)
{
    std::string row = "<tr>";
    for (const char* title : titles) row += "<th>" + text(title) + "</th>";
    return row + "</tr>\n";
}

std::string html::cell(const std::string& content, const char* attributes)
{
    // Attributes follow the tag name directly, so they have to begin with a space, as in centred.
    return std::string("<td") + attributes + ">" + content + "</td>";
}

std::string html::centred(const std::string& content)
{
    return cell(content, " class=\"center\"");
}

std::string html::page(std::string_view title, std::string_view subtitle, const Look& look,
                       const std::string& boxes)
{
    // The values of the look go into the styles as they are. An empty subtitle leaves out its div
    // altogether.
    return "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n<title>" + text(title) +
           "</title>\n<style>\n"
           "body { margin: 0; background: #CDCED4; font-family: Lato, sans-serif; color: #123463 }\n"
           "table { border-collapse: collapse }\n"
           "td { border: 1px solid " +
           look.cell_border + "; padding: " + look.cell_padding +
           " }\n"
           "th { padding: " +
           look.heading_padding +
           "; color: #123463; background: #CDCED4; border: 1px solid #123463 }\n"
           ".center { text-align: center }\n"
           ".band { background: #ff9000; border-bottom: 1px solid #123463; padding: 2pt; font-size: 20pt }\n"
           ".band div { font-size: 12pt }\n"
           ".box { margin: 10pt; padding: 5pt; border: 1px solid #123463; background: #fafbff; font-size: "
           "12pt }\n"
           "</style>\n</head>\n<body>\n<div class=\"band\">" +
           text(title) + (subtitle.empty() ? "" : "<div>" + text(subtitle) + "</div>") + "</div>\n" + boxes +
           "</body>\n</html>\n";
}
