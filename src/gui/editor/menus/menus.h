#pragma once

#include "gui/window/menu.h"

class OvrinGUIEditor;

// The menus of the editor, one function each. They read what they show when they open. Where a menu has
// nothing to offer it is empty, and the editor opens none.
//
// An action holds the editor weakly: menu.add("Mute", editor.later([](OvrinGUIEditor& editor) { ... })).

// ---- From a click on a control with another button, at the mouse
Menu parameterMenu(OvrinGUIEditor&, int parameter);
Menu modulationSourceMenu(OvrinGUIEditor&, int source);
Menu oscillatorMenu(OvrinGUIEditor&, int oscillator); // copy and paste
Menu sceneMenu(OvrinGUIEditor&, int scene);

// ---- From the buttons of the window. With a title, they begin with the way to their help.
Menu settingsMenu(OvrinGUIEditor&, bool for_developers); // the others below are in it
Menu mpeMenu(OvrinGUIEditor&, bool with_title);
Menu tuningMenu(OvrinGUIEditor&, bool with_title);
Menu zoomMenu(OvrinGUIEditor&, bool with_title);
Menu skinsMenu(OvrinGUIEditor&, bool for_developers);
Menu userSettingsMenu(OvrinGUIEditor&);
Menu midiSettingsMenu(OvrinGUIEditor&);
Menu lfoPresetsMenu(OvrinGUIEditor&);
Menu effectSettingsMenu(OvrinGUIEditor&, int scene);
