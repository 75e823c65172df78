// Menus that have nothing to offer yet.
#include "gui/editor/menus/menus.h"

// The arguments are unnamed because nothing reads them. The result has no entries, so callers have
// to cope with an empty menu.
Menu parameterMenu(OvrinGUIEditor&, int)
{
    return {};
}
Menu modulationSourceMenu(OvrinGUIEditor&, int)
{
    return {};
}
Menu oscillatorMenu(OvrinGUIEditor&, int)
{
    return {};
}
// Not to be confused with scene_menu, which has entries and opens on a right click.
Menu sceneMenu(OvrinGUIEditor&, int)
{
    return {};
}
Menu settingsMenu(OvrinGUIEditor&, bool)
{
    return {};
}
Menu mpeMenu(OvrinGUIEditor&, bool)
{
    return {};
}
Menu tuningMenu(OvrinGUIEditor&, bool)
{
    return {};
}
Menu zoomMenu(OvrinGUIEditor&, bool)
{
    return {};
}
Menu skinsMenu(OvrinGUIEditor&, bool)
{
    return {};
}
Menu userSettingsMenu(OvrinGUIEditor&)
{
    return {};
}
Menu midiSettingsMenu(OvrinGUIEditor&)
{
    return {};
}
Menu effectSettingsMenu(OvrinGUIEditor&, int)
{
    return {};
}
