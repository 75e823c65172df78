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
    int rowAt(juce::Point<int>) const;
    juce::Rectangle<int> boundsOf(int row) const; // as it is scrolled
    const Menu& entry(int row) const { return *rows[std::size_t(row)].entry; }
    bool canBeChosen(int row) const;
    int nextChoice(int row, int direction) const; // goes round; from none: the first or last one

    int highlighted() const { return highlightedRow; }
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
    std::vector<int> columnEdges;
    int highlightedRow = none;
    int contentHeight = 0, scrolled = 0;
};

// Lies over a window while a menu is open in it: holds its panels and takes the mouse and the keys.
class MenuLayer final : public juce::Component, private juce::Timer
{
public:
    static void open(Menu, juce::Component& over, juce::Rectangle<int> area);
    static bool isOpenAround(const juce::Component&);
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
    void openSubmenu(std::size_t level, int row); // closes what else was open above the level
    void choose(std::size_t level, int row);
    void follow(const juce::MouseEvent&);
    void highlightUnderMouse();
    std::size_t levelUnder(juce::Point<int>) const; // or the number of panels
    void timerCallback() override;                  // the mouse has rested on a row

    Menu menu;
    std::vector<std::unique_ptr<MenuPanel>> panels;
    std::vector<int> opened; // which row of each panel the next one belongs to
    juce::Component::SafePointer<juce::Component> focusedBefore;
    juce::Point<int> mouse{-1, -1};
    std::size_t mouseLevel = 0; // stays until the mouse moves: a submenu may open over it
    std::unique_ptr<juce::MouseListener> openingPress;
};
