#pragma once

#include "gui/window/menu.h"

class OvrinGUIEditor;

// The menus of the editor, one function each. They read what they show when they open. Where a menu has
// nothing to offer it is empty, and the editor opens none.
//
// An action holds the editor weakly: menu.add("Mute", editor.later([](OvrinGUIEditor& editor) { ... })).

// ---- From a click on a control with another button, at the mouse
Menu parameter_menu(OvrinGUIEditor&, int parameter);
Menu modulation_source_menu(OvrinGUIEditor&, int source);
Menu oscillator_menu(OvrinGUIEditor&, int oscillator); // copy and paste
Menu scene_menu(OvrinGUIEditor&, int scene);

// ---- From the buttons of the window. With a title, they begin with the way to their help.
Menu settings_menu(OvrinGUIEditor&, bool for_developers); // the others below are in it
Menu mpe_menu(OvrinGUIEditor&, bool with_title);
Menu tuning_menu(OvrinGUIEditor&, bool with_title);
Menu zoom_menu(OvrinGUIEditor&, bool with_title);
Menu skins_menu(OvrinGUIEditor&, bool for_developers);
Menu user_settings_menu(OvrinGUIEditor&);
Menu midi_settings_menu(OvrinGUIEditor&);
Menu lfo_presets_menu(OvrinGUIEditor&);
Menu effect_settings_menu(OvrinGUIEditor&, int scene);
