#pragma once

#include "gui/skin/skin_consuming_component.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <string>

class EditorServices;
class OvrinStorage;
struct Menu;

// Shows the name, category and author of the patch, and opens the menu of all patches; with the right button,
// that of the patch's own category.
class CPatchBrowser final : public juce::Component, public Ovrin::UI::SkinConsumingComponent
{
public:
    CPatchBrowser(EditorServices&, OvrinStorage&);

    void setPatchName(const std::string&);
    void setCategory(const std::string& path); // "Leads\Plucks"
    void setAuthor(const std::string&);

    std::function<bool(const juce::MouseEvent&)> onModifierClick; // the middle button's

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;

private:
    juce::Rectangle<int> namePlace() const;
    Menu buildMenu(bool own_category_only);
    void addCommands(Menu&);

    EditorServices& editor;
    OvrinStorage& storage;
    std::string name, category, author; // as shown
};
