/*
 * Builds the zoom menu from the editor's current zoom and the levels its skin allows. An empty
 * list of levels means free zooming, which adds steps, extremes, the stored default and resizing
 * by dragging; otherwise only the skin's levels and storing the current one are offered. The
 * entries call setZoom, write the zoom preference, or do both, and they run only when chosen.
 */
#include "engine/synthesizer.h"
#include "gui/editor/menus/menu_entries.h"
#include "gui/editor/menus/menus.h"

#include <vector>

namespace
{
std::function<void()> zooming(OvrinGUIEditor& editor, float percent)
{
    return editor.later([percent](OvrinGUIEditor& editor) { editor.setZoom(percent); });
}

void store_default(OvrinGUIEditor& editor, int percent)
{
    UserDefaults::set(editor.synth.storage, preferences::zoom, percent);
}

void ask_for_default(OvrinGUIEditor& editor)
{
    // The zoom is a float, but the default is stored as an int, so a zoom of 112.5 is offered as
    // 112.
    ask_for_number(editor, int(editor.zoomPercent()),
                   "Enter a default zoom level value:", "Set Default Zoom Level", [&editor](int percent) {
                       store_default(editor, percent);
                       editor.setZoom(float(percent));
                   });
}
}

// A skin that was drawn for certain zooms offers only these.
Menu zoom_menu(OvrinGUIEditor& editor, bool with_title)
{
    const std::vector<int>& of_skin = editor.zoomLimits().levels;
    const float now = editor.zoomPercent();
    Menu menu;
    if (with_title) {
        menu.add_title("Zoom", editor.helpUrl("zoom-menu"));
        menu.add_separator();
    }
    // The two branches have different value categories, so the skin's list is copied, and the loop
    // keeps the copy alive.
    for (int percent : of_skin.empty() ? std::vector{100, 125, 150, 175, 200, 300, 400} : of_skin)
        menu.add("Zoom to " + std::to_string(percent) + "%", zooming(editor, float(percent))).ticked =
            float(percent) == now;
    menu.add_separator();
    if (of_skin.empty()) {
        for (int step : {-25, -10, 10, 25})
            menu.add((step < 0 ? "Shrink by " : "Grow by ") + std::to_string(std::abs(step)) + "%",
                     editor.later([step](OvrinGUIEditor& editor) {
                         // Adds to the zoom at the time of the click, not to the one the menu was
                         // built with.
                         editor.setZoom(editor.zoomPercent() + float(step));
                     }));
        menu.add_separator();
        menu.add("Zoom to largest", zooming(editor, float(WindowZoom::largestZoom)));
        menu.add("Zoom to smallest", zooming(editor, float(editor.zoomLimits().minimumZoom)));
        menu.add_separator();
        // The current zoom is passed as the fallback for a default that isn't stored.
        const int usual = UserDefaults::get_int(editor.synth.storage, preferences::zoom.key, int(now));
        menu.add("Zoom to default (" + std::to_string(usual) + "%)", zooming(editor, float(usual)));
    }
    menu.add("Set current zoom level as default",
             editor.later([](OvrinGUIEditor& editor) { store_default(editor, int(editor.zoomPercent())); }));
    if (of_skin.empty()) {
        menu.add("Set default zoom level to...", editor.later(ask_for_default));
        menu.add_separator();
        add_preference(menu, editor, "Resize by dragging the bottom right corner", preferences::drag_resize);
    }
    return menu;
}
