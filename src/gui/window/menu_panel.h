#pragma once

#include "gui/window/menu.h"

#include <memory>
#include <vector>

// An opened menu, or one of its submenus: a plate with rows, in columns when one has no room for all.
class MenuPanel : public juce::Component
{
public:
    static constexpr int none = -1;
    static constexpr int edge = 3; // above the first row and below the last one, frame included

    // Where the room is too narrow, its columns get longer and scroll. A single one takes what it needs.
    MenuPanel(const Menu&, juce::Rectangle<int> room);

    int count() const { return int(rows.size()); }
    int row_at(juce::Point<int>) const;
    juce::Rectangle<int> bounds_of(int row) const; // as it is scrolled
    const Menu& entry(int row) const { return *rows[std::size_t(row)].entry; }
    bool can_be_chosen(int row) const;
    int next_choice(int row, int direction) const; // goes round; from none: the first or last one

    int highlighted() const { return highlighted_row; }
    void highlight(int row);
    void show(int row);        // scrolls to it
    bool scroll(int distance); // false at the end

    void paint(juce::Graphics&) override;

private:
    struct Row
    {
        const Menu* entry;
        juce::Rectangle<int> bounds; // as if nothing were scrolled
    };
    int arrange(int rows_per_column); // the width that it takes

    std::vector<Row> rows;
    std::vector<int> column_edges;
    int highlighted_row = none;
    int content_height = 0, scrolled = 0;
};

// Lies over a window while a menu is open in it: holds its panels and takes the mouse and the keys.
class MenuLayer final : public juce::Component, private juce::Timer
{
public:
    static void open(Menu, juce::Component& over, juce::Rectangle<int> area);
    static bool is_open_around(const juce::Component&);
    static void close();

    bool keyPressed(const juce::KeyPress&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void parentHierarchyChanged() override;

private:
    class OpeningPress;

    MenuLayer(Menu, juce::Component& window, juce::Rectangle<int> area);
    void open_submenu(std::size_t level, int row); // closes what else was open above the level
    void choose(std::size_t level, int row);
    void follow(const juce::MouseEvent&);
    void highlight_under_mouse();
    std::size_t level_under(juce::Point<int>) const; // or the number of panels
    void timerCallback() override;                   // the mouse has rested on a row

    Menu menu;
    std::vector<std::unique_ptr<MenuPanel>> panels;
    std::vector<int> opened; // which row of each panel the next one belongs to
    juce::Component::SafePointer<juce::Component> focused_before;
    juce::Point<int> mouse{-1, -1};
    std::size_t mouse_level = 0; // stays until the mouse moves: a submenu may open over it
    std::unique_ptr<juce::MouseListener> opening_press;
};
