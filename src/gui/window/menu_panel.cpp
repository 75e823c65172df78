/*
 * Lays out, draws and scrolls the rows of one menu, and tells which row lies at a point or can be
 * chosen. The constructor picks the rows to show and tries column lengths with arrange() until the
 * width fits; what is too high is left to scroll(). Row numbers count the kept rows, not the
 * menu's entries. The rows' bounds are stored unscrolled, and boundsOf() turns them into the
 * panel's coordinates for drawing, hit tests and repaints alike. Rows hold pointers to the
 * entries, so the menu must outlive the panel and its entries must stay where they are.
 */
#include "gui/window/menu_panel.h"

#include "gui/window/device_pixels.h"
#include "gui/window/fonts.h"

#include <algorithm>

namespace
{
constexpr int row_height = 17, separator_height = 7;
constexpr int text_left = 21, room_beside_text = 33, room_for_triangle = 16;
constexpr int column_gap = 1;

const juce::Colour ground(0xffe3e3e3), frame(0xff979797), line(0xffb0b2bc), text_colour(0xff000000);
const juce::Colour disabled_text(0xff62646e), under_mouse(0xfff1bb72), text_under_mouse(0xff3c1400);
const juce::Colour tick_ground(0xff151515), tick_colour(0xffff9a10);

constexpr std::string_view help_mark = "[?] "; // names what the menu is about

bool is_help(const Menu& entry)
{
    return entry.text.starts_with(help_mark);
}
bool is_mere_title(const Menu& entry) // there is no page to open
{
    // A help entry without an action is a heading: it is drawn bold but can't be chosen.
    return is_help(entry) && !entry.action;
}
juce::String text_of(const Menu& entry)
{
    return drawable_text(is_help(entry) ? std::string_view(entry.text).substr(help_mark.size()) : entry.text);
}
juce::Font font_of(const Menu& entry)
{
    return getLatoAtSize(10, is_help(entry) ? juce::Font::bold : juce::Font::plain);
}

int height_of(const Menu& entry)
{
    return entry.separator ? separator_height : row_height;
}
int width_of(const Menu& entry)
{
    // It adds nothing to the width of its column and is stretched to it in arrange().
    if (entry.separator) return 0;
    // Of the 33 pixels, 21 lie left of the text. A text of 60 makes a row of 93, or 109 with a
    // submenu.
    return juce::roundToInt(font_of(entry).getStringWidthFloat(text_of(entry))) + room_beside_text +
           (entry.entries.empty() ? 0 : room_for_triangle);
}

void draw_tick(juce::Graphics& graphics, juce::Rectangle<float> row, bool enabled)
{
    graphics.setColour(enabled ? tick_ground : disabled_text);
    graphics.fillRoundedRectangle(row.getX() + 6, row.getY() + 3, 11, 11, 2);
    juce::Path tick;
    tick.startNewSubPath(row.getX() + 8.75f, row.getY() + 8.75f);
    tick.lineTo(row.getX() + 10.75f, row.getY() + 11.f);
    tick.lineTo(row.getX() + 14.5f, row.getY() + 6.f);
    graphics.setColour(enabled ? tick_colour : ground);
    graphics.strokePath(tick, {1.5f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded});
}

void draw_row(juce::Graphics& graphics, const Menu& entry, juce::Rectangle<int> row, bool highlighted)
{
    if (entry.separator) {
        graphics.setColour(line);
        // The fourth of the row's seven pixels: three stay free above and three below.
        graphics.fillRect(
            on_whole_pixels(graphics, row.reduced(6, 0).withHeight(1).translated(0, 3).toFloat()));
        return;
    }
    const auto area = row.toFloat();
    if (highlighted) {
        graphics.setColour(under_mouse);
        graphics.fillRoundedRectangle(area.reduced(2, 0), 2);
    }
    if (entry.ticked) draw_tick(graphics, area, entry.enabled);

    graphics.setColour(highlighted ? text_under_mouse : entry.enabled ? text_colour : disabled_text);
    graphics.setFont(font_of(entry));
    // The mark was cut from the text; its question mark comes back in the tick's column where
    // there is a page to open.
    if (is_help(entry) && !is_mere_title(entry))
        graphics.drawText("?", area.withTrimmedLeft(6).withWidth(11), juce::Justification::centred, false);
    graphics.drawText(text_of(entry), area.withTrimmedLeft(text_left), juce::Justification::centredLeft,
                      false);
    if (!entry.entries.empty()) {
        const float x = area.getRight() - 10, y = area.getY() + 5.5f;
        juce::Path triangle;
        triangle.addTriangle(x, y, x, y + 6, x + 3.5f, y + 3);
        graphics.fillPath(triangle);
    }
}

// Where a menu that has more rows than room goes on.
void draw_scroll_mark(juce::Graphics& graphics, juce::Rectangle<int> area, bool up)
{
    // Covers the row beneath, so that the triangle isn't drawn over its text.
    graphics.setColour(ground);
    graphics.fillRect(area);
    const auto centre = area.getCentre().toFloat();
    const float tip = up ? -1.75f : 1.75f;
    juce::Path triangle;
    triangle.addTriangle(centre.x - 3, centre.y - tip, centre.x + 3, centre.y - tip, centre.x,
                         centre.y + tip);
    graphics.setColour(text_colour);
    graphics.fillPath(triangle);
}
}

MenuPanel::MenuPanel(const Menu& menu, juce::Rectangle<int> room)
{
    for (const auto& entry : menu.entries) {
        // No separator comes first or follows another: separator, A, separator, separator, B,
        // separator becomes A, separator, B, once the last one is dropped below.
        const bool separates = !rows.empty() && !rows.back().entry->separator;
        if (!entry.separator || separates) rows.push_back({&entry, {}});
    }
    if (!rows.empty() && rows.back().entry->separator) rows.pop_back(); // what followed isn't offered now
    int height = 0;
    for (const Row& row : rows) height += height_of(*row.entry);

    // At least one, because arrange() steps by this number and would never end with zero.
    const int rows_with_room = std::max(1, (room.getHeight() - 2 * edge) / row_height);
    int rows_per_column = menu.rows_per_column > 0 ? menu.rows_per_column : rows_with_room;
    // Separators are lower than rows, so the count alone would split too early. A room of 400 has
    // space for 23 rows, yet 20 rows with 6 separators take 20 * 17 + 6 * 7 + 6 = 388 and stay in
    // one column.
    if (menu.rows_per_column <= 0 && height + 2 * edge <= room.getHeight())
        rows_per_column = int(rows.size());
    int width = arrange(rows_per_column);
    while (width > room.getWidth() && columnEdges.size() > 1) // too many: longer columns, which scroll
        width = arrange(rows_per_column += std::max(1, rows_per_column / 8));
    setSize(width, std::min(contentHeight + 2 * edge, room.getHeight()));
    setInterceptsMouseClicks(false, false); // the layer takes them
}

int MenuPanel::arrange(int rows_per_column)
{
    // The constructor calls this repeatedly, so what the last try left must go.
    columnEdges.clear();
    contentHeight = 0;
    int x = 0;
    for (std::size_t first = 0; first < rows.size(); first += std::size_t(rows_per_column)) {
        const std::size_t end = std::min(rows.size(), first + std::size_t(rows_per_column));
        int width = 0, y = 0;
        for (std::size_t i = first; i < end; ++i) width = std::max(width, width_of(*rows[i].entry));
        for (std::size_t i = first; i < end; ++i) {
            const int height = height_of(*rows[i].entry);
            rows[i].bounds = {x, y, width, height};
            y += height;
        }
        contentHeight = std::max(contentHeight, y);
        x += width;
        // Each entry is where a column ends and its gap begins; paint() draws the dividing line
        // there. Widths of 80 and 95 give the edges 80 and 176.
        columnEdges.push_back(x);
        x += column_gap;
    }
    // Takes back the gap after the last column; without rows that would be -1.
    return std::max(x - column_gap, 0);
}

juce::Rectangle<int> MenuPanel::boundsOf(int row) const
{
    return rows[std::size_t(row)].bounds.translated(0, edge - scrolled);
}

int MenuPanel::rowAt(juce::Point<int> point) const
{
    for (int row = 0; row < int(rows.size()); ++row)
        if (boundsOf(row).contains(point)) return row;
    return none;
}

bool MenuPanel::canBeChosen(int row) const
{
    // none has to be ruled out first, as entry() would index with it.
    return row != none && entry(row).enabled && !entry(row).separator && !is_mere_title(entry(row));
}

int MenuPanel::nextChoice(int row, int direction) const
{
    const int count = int(rows.size());
    // Starts one step outside, so that the first step lands on the first or the last row.
    if (row == none) row = direction > 0 ? -1 : count;
    for (int tries = 0; tries < count; ++tries) {
        // Adding count keeps the remainder from being negative: up from row 0 of 5 gives (0 - 1 +
        // 5) % 5 = 4. After count steps it is back at the start, so a lone choice is found again.
        row = (row + direction + count) % count;
        if (canBeChosen(row)) return row;
    }
    return none;
}

void MenuPanel::highlight(int row)
{
    // A separator, a disabled row or a heading clears the highlight.
    if (!canBeChosen(row)) row = none;
    if (row == highlightedRow) return;
    for (const int changed : {highlightedRow, row})
        if (changed != none) repaint(boundsOf(changed));
    highlightedRow = row;
}

bool MenuPanel::scroll(int distance)
{
    // Content of 500 in a panel of 400 can move by 500 + 6 - 400 = 106. From 90 a step of 30 stops
    // at 106, and the next one returns false.
    const int furthest = std::max(0, contentHeight + 2 * edge - getHeight());
    const int to = std::clamp(scrolled + distance, 0, furthest);
    if (to == scrolled) return false;
    scrolled = to;
    repaint();
    return true;
}

void MenuPanel::show(int row)
{
    const auto bounds = boundsOf(row);
    // Leaves one more row visible beside it, which also keeps it clear of the scroll mark. A row
    // at -14 gives -14 - 3 - 17 = -34 and comes to lie at 20. A row that is far enough inside
    // gives 0 in both calls, which moves nothing.
    scroll(std::min(0, bounds.getY() - edge - row_height));
    scroll(std::max(0, bounds.getBottom() + edge + row_height - getHeight()));
}

void MenuPanel::paint(juce::Graphics& graphics)
{
    graphics.fillAll(ground);
    for (int row = 0; row < int(rows.size()); ++row)
        if (const auto bounds = boundsOf(row); graphics.getClipBounds().intersects(bounds))
            draw_row(graphics, entry(row), bounds, row == highlightedRow);
    graphics.setColour(line);
    // Compared as column + 1, since size() - 1 would wrap round for a panel without columns. The
    // last column gets no line.
    for (std::size_t column = 0; column + 1 < columnEdges.size(); ++column)
        graphics.fillRect(on_whole_pixels(
            graphics,
            juce::Rectangle(columnEdges[column], edge, column_gap, getHeight() - 2 * edge).toFloat()));

    const auto inside = getLocalBounds().reduced(1);
    // After the rows, which it has to cover; the frame comes last and stays whole.
    if (scrolled > 0) draw_scroll_mark(graphics, inside.withHeight(edge + 8), true);
    if (contentHeight + 2 * edge - scrolled > getHeight())
        draw_scroll_mark(graphics, inside.withTrimmedTop(inside.getHeight() - edge - 8), false);
    graphics.setColour(frame);
    graphics.drawRect(getLocalBounds());
}
