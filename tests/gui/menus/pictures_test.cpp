/*
 * Opens four menus by right clicks in the window, walks them with the keyboard and keeps a picture
 * of each. The patch is set up first, so that the parameter menu has a learned controller, tuning
 * and two routings to show, and the window is rebuilt to match.
 */
#include "../support/kept_picture.h"
#include "../support/mouse.h"
#include "menu_fixture.h"

// As they open over the window.
TEST_F(Menus, Open)
{
    scene.filterunit[0].type.value.i = 10;
    storage.set_tuning_application_mode(TuningState::after_modulation);
    scene.filterunit[0].cutoff.extend_range = true;
    scene.filterunit[0].cutoff.midictrl = 74;
    for (int source : {ms_velocity, ms_lfo1})
        synth.modulation.set_modulation_depth01(scene.filterunit[0].cutoff.id, source, 0.1f);
    editor.requestRebuild();
    editor.runIdleCycle();
    Mouse mouse(editor);
    const auto press = [&](std::initializer_list<int> keys) {
        // The menu is taken to be the last child, the one JUCE draws on top; it is looked up again
        // for each key.
        for (int key : keys)
            editor.getChildComponent(editor.getNumChildComponents() - 1)->keyPressed(juce::KeyPress(key));
    };
    const int up = juce::KeyPress::upKey, right = juce::KeyPress::rightKey, down = juce::KeyPress::downKey;
    const auto open = [&](float x, float y, std::initializer_list<int> keys, const char* name) {
        mouse.click(x, y, juce::ModifierKeys::rightButtonModifier);
        ASSERT_TRUE(is_menu_open(editor)) << name;
        press(keys);
        keep_picture(editor, name);
        close_menus();
    };
    open(380, 223, {down, down, down, down, down, down, down, right, down, down, down, right},
         "parameter menu");
    open(860, 555, {down, down, down, down, down, right, right}, "settings menu");
    open(30, 449, {up}, "source menu");
    open(250, 500, {down}, "LFO shapes");
}
