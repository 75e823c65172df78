/*
 * Shows a menu as a layer over the whole window content and turns mouse and keys into highlights,
 * submenus and one choice. The panels form a stack: panels[0] is the menu itself, and opened[i] is
 * the row of panels[i] that panels[i + 1] hangs from, so opened is one shorter than panels. Mouse
 * moves go through follow(), which highlights a row and starts the timer; once the mouse rests,
 * timerCallback() opens the submenu. A choice ends in choose(), which closes the layer before it
 * runs the action. The panels point into the layer's own copy of the menu, so it has to outlive
 * them.
 */
#include "gui/window/menu_panel.h"

#include "gui/window/keyboard.h"

static std::unique_ptr<MenuLayer> open_layer; // there is one menu at a time

constexpr int overlap = 2;      // of a submenu and the menu that it belongs to
constexpr int rest_time = 120;  // ms on a row before its submenu opens: the mouse may just cross it
constexpr int scroll_zone = 12; // pixels at the upper and lower end of a menu that is too long

// The window's content lies in the component that is on the desktop, at its zoom: menus get the same one.
template <class Component> static Component& window_content(Component& inside)
{
    Component* content = &inside;
    while (content->getParentComponent() && !content->getParentComponent()->isOnDesktop())
        content = content->getParentComponent();
    return *content;
}

// Follows the press that has opened the menu: it may go on into it and end on a choice.
class MenuLayer::OpeningPress final : public juce::MouseListener
{
public:
    explicit OpeningPress(MenuLayer& menu) : menu(menu)
    {
        juce::Desktop::getInstance().addGlobalMouseListener(this);
    }
    ~OpeningPress() override { juce::Desktop::getInstance().removeGlobalMouseListener(this); }

private:
    void mouseDrag(const juce::MouseEvent& event) override { menu.follow(event.getEventRelativeTo(&menu)); }
    void mouseUp(const juce::MouseEvent& event) override
    {
        constexpr juce::uint32 longest_click = 300; // ms
        // Both must hold, so a plain click leaves the menu open: a press of 500 ms that moved by 2
        // pixels chooses nothing, nor does one of 200 ms that moved by 50.
        const bool has_gone_on = event.getDistanceFromDragStart() > 4 &&
                                 juce::Time::getMillisecondCounter() - openedAt > longest_click;
        // Taken before the reset, as the member can't be read once this object is gone.
        MenuLayer& layer = menu;
        layer.openingPress.reset(); // and with it this object
        if (has_gone_on) layer.mouseUp(event.getEventRelativeTo(&layer));
    }

    MenuLayer& menu;
    const juce::uint32 openedAt = juce::Time::getMillisecondCounter();
};

void MenuLayer::open(Menu menu, juce::Component& over, juce::Rectangle<int> area)
{
    // Comes first, even for an empty menu: it gives the focus back, so the new layer remembers the
    // component that had it rather than the old layer.
    close();
    auto& window = window_content(over);
    if (menu.entries.empty()) return;
    open_layer.reset(new MenuLayer(std::move(menu), window, window.getLocalArea(&over, area)));
    take_keyboard(*open_layer);
}

bool MenuLayer::isOpenAround(const juce::Component& component)
{
    return open_layer && open_layer->getParentComponent() == &window_content(component);
}

void MenuLayer::close()
{
    // open_layer is empty before the focus moves, and the layer dies at the end of the function: a
    // close() called meanwhile finds nothing to delete twice.
    const auto closing = std::move(open_layer);
    if (closing && closing->focusedBefore) take_keyboard(*closing->focusedBefore);
}

MenuLayer::MenuLayer(Menu root, juce::Component& window, juce::Rectangle<int> area) : menu(std::move(root))
{
    // A component of another window doesn't get it back from here.
    if (auto* focused = getCurrentlyFocusedComponent(); window.isParentOf(focused)) focusedBefore = focused;
    setBounds(window.getLocalBounds());
    setWantsKeyboardFocus(true);
    panels.push_back(std::make_unique<MenuPanel>(menu, getLocalBounds()));
    auto& panel = *panels.front();
    // Below the area if it fits there, or if there is no room above either. In a layer 400 high, a
    // panel of 100 for an area from 350 to 370 would end at 470, so it goes above, at 250. One of
    // 350 for an area from 80 to 100 fits nowhere: it goes to 100 and is then pushed up to 50.
    const bool below = area.getBottom() + panel.getHeight() <= getHeight() || area.getY() < panel.getHeight();
    panel.setTopLeftPosition(area.getX(), below ? area.getBottom() : area.getY() - panel.getHeight());
    panel.setBounds(panel.getBounds().constrainedWithin(getLocalBounds()));
    addAndMakeVisible(panel);
    window.addAndMakeVisible(this);
    if (juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        openingPress = std::make_unique<OpeningPress>(*this);
}

void MenuLayer::parentHierarchyChanged()
{
    // The comparison leaves a layer alone that close() has already taken out. The reset deletes
    // this object, so nothing may follow it.
    if (!getParentComponent() && open_layer.get() == this) open_layer.reset(); // the window closes
}

void MenuLayer::openSubmenu(std::size_t level, int row)
{
    auto& panel = *panels[level];
    const bool is_open = panels.size() > level + 1 && opened[level] == row;
    // A submenu that is already open for this row stays, and just those beyond it close. With
    // opened {4, 2}, row 4 of level 0 leaves two panels and opened {4}; another row, or none,
    // leaves one panel and opened {}.
    panels.resize(level + (is_open ? 2 : 1));
    opened.resize(panels.size() - 1);
    if (is_open || !panel.canBeChosen(row) || panel.entry(row).entries.empty()) return;

    // It leaves its row free, where the next click may fall.
    const int right = panel.getX() + panel.boundsOf(row).getRight() - overlap;
    const int left_end = panel.getX() + panel.boundsOf(row).getX() + overlap;
    // The wider of the two sides limits the columns. With a layer 500 wide and a row from 300 to
    // 400, right is 398 and left_end 302, so the submenu may take 302. If it takes 150 it would
    // end at 548 on the right, and so it goes left, to 152.
    auto submenu = std::make_unique<MenuPanel>(
        panel.entry(row), getLocalBounds().withWidth(std::max(getWidth() - right, left_end)));
    const int left = left_end - submenu->getWidth();
    const bool goes_left = level > 0 && panel.getX() < panels[level - 1]->getX(); // and goes on so
    // Without room on the left it goes right even if it sticks out there; constrainedWithin() then
    // moves it back over its parent.
    const bool to_the_right = left < 0 || (!goes_left && right + submenu->getWidth() <= getWidth());
    // Less the edge, so that its first row is level with the row it belongs to.
    submenu->setTopLeftPosition(to_the_right ? right : left,
                                panel.getY() + panel.boundsOf(row).getY() - MenuPanel::edge);
    submenu->setBounds(submenu->getBounds().constrainedWithin(getLocalBounds()));
    addAndMakeVisible(*submenu);
    panels.push_back(std::move(submenu));
    opened.push_back(row);
}

void MenuLayer::choose(std::size_t level, int row)
{
    auto& panel = *panels[level];
    if (!panel.canBeChosen(row)) return;
    if (!panel.entry(row).entries.empty()) {
        openSubmenu(level, row);
        return;
    }
    // A copy, since close() destroys the menu that holds the action. It runs last, so it may open
    // another menu itself.
    const auto action = panel.entry(row).action;
    close(); // and with it this object
    if (action) action();
}

std::size_t MenuLayer::levelUnder(juce::Point<int> point) const
{
    if (point == mouse && mouseLevel < panels.size()) return mouseLevel;
    // From the last panel down, because later ones lie over earlier ones.
    std::size_t level = panels.size();
    while (level > 0)
        if (panels[--level]->getBounds().contains(point)) return level;
    return panels.size();
}

void MenuLayer::follow(const juce::MouseEvent& event)
{
    if (event.getPosition() == mouse) return;
    // Before mouse is set: with the new position already stored, levelUnder() would answer with
    // the old level.
    mouseLevel = levelUnder(event.getPosition());
    mouse = event.getPosition();
    highlightUnderMouse();
}

void MenuLayer::highlightUnderMouse()
{
    const std::size_t level = levelUnder(mouse);
    if (level == panels.size()) return;
    auto& panel = *panels[level];
    // Brings back the path to this panel, which the mouse may have changed while it crossed other
    // rows on its way.
    for (std::size_t below = 0; below < level; ++below) panels[below]->highlight(opened[below]);
    panel.highlight(panel.rowAt(mouse - panel.getPosition()));
    // Each move starts the wait anew.
    startTimer(rest_time);
}

void MenuLayer::timerCallback()
{
    const std::size_t level = levelUnder(mouse);
    if (level == panels.size()) return stopTimer();
    auto& panel = *panels[level];
    const auto point = mouse - panel.getPosition();

    // At the ends of a long menu it goes on scrolling.
    const bool scrolls = (point.y < scroll_zone && panel.scroll(-30)) ||
                         (point.y >= panel.getHeight() - scroll_zone && panel.scroll(30));
    if (!scrolls) stopTimer();
    // The scrolling may have put another row under a mouse that stands still.
    panel.highlight(panel.rowAt(point));
    openSubmenu(level, panel.highlighted());
}

void MenuLayer::mouseMove(const juce::MouseEvent& event)
{
    follow(event);
}
void MenuLayer::mouseDrag(const juce::MouseEvent& event)
{
    follow(event);
}

void MenuLayer::mouseDown(const juce::MouseEvent& event)
{
    if (levelUnder(event.getPosition()) == panels.size())
        close();
    else
        follow(event);
}

void MenuLayer::mouseUp(const juce::MouseEvent& event)
{
    const std::size_t level = levelUnder(event.getPosition());
    if (level < panels.size())
        choose(level, panels[level]->rowAt(event.getPosition() - panels[level]->getPosition()));
}

void MenuLayer::mouseWheelMove(const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    const std::size_t level = levelUnder(event.getPosition());
    if (level == panels.size()) return;
    panels[level]->scroll(juce::roundToInt(-wheel.deltaY * 256));
    follow(event);
    // follow() ignores a mouse that hasn't moved, but the rows have moved under it.
    highlightUnderMouse();
}

bool MenuLayer::keyPressed(const juce::KeyPress& key)
{
    // Otherwise a rest that began before the key would put the highlight back under the mouse.
    stopTimer();
    const std::size_t level = panels.size() - 1;
    auto& panel = *panels[level];
    const int row = panel.highlighted();
    if (key == juce::KeyPress::downKey || key == juce::KeyPress::upKey) {
        const int next = panel.nextChoice(row, key == juce::KeyPress::downKey ? 1 : -1);
        panel.highlight(next);
        // There is none if no row can be chosen, and show() needs a real row.
        if (next != MenuPanel::none) panel.show(next);
    }
    else if (key == juce::KeyPress::rightKey) {
        openSubmenu(level, row);
        auto& entered = *panels.back(); // or the one that the mouse has opened
        if (entered.highlighted() == MenuPanel::none)
            entered.highlight(entered.nextChoice(MenuPanel::none, 1));
    }
    else if (key == juce::KeyPress::leftKey) {
        // No row is none, so this closes the last panel; the highlight of the one before it stays.
        if (level > 0) openSubmenu(level - 1, MenuPanel::none);
    }
    else if (key == juce::KeyPress::returnKey) {
        // This may destroy the layer, as may close() below: from here on no member is used.
        choose(level, row);
    }
    else if (key == juce::KeyPress::escapeKey) {
        close();
    }
    return true; // the host gets none meanwhile
}
