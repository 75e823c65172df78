#pragma once

#include "gui/window/menu.h"

#include <functional>

class OvrinGUIEditor;

// What the editor tells the plug-in around it; by itself it does nothing. Ids are those that the host knows
// parameters by: their place in the patch, or Instrument::first_macro_id and the macro's number.
//
// None of this may reach the host before the event at hand has been dealt with (see HostCalls).
class EditorHost
{
public:
    virtual ~EditorHost() = default;

    virtual void editorOpened(OvrinGUIEditor&) {} // until it closes, projects are saved with what it shows
    virtual void editorClosed(OvrinGUIEditor&) {}

    virtual void beginEdit(int /*id*/) {}
    virtual void parameterMoved(int /*id*/) {} // between the other two
    virtual void endEdit(int /*id*/) {}
    virtual void projectChanged() {} // in what no parameter stands for
    virtual void idle() {}           // 20 times a second

    // Opens the menu with what the host offers for the parameter.
    using MenuOpener = std::function<void(Menu)>;
    virtual void openMenu(Menu menu, int /*id*/, MenuOpener open) { open(std::move(menu)); }
};
