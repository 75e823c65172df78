/*
 * Draws the eight effect slots as a small map and turns mouse gestures on it into requests to the
 * editor. Types and switches are read from the patch at each paint; kept here are the slot on
 * show, the one under the mouse and the drag in progress. A press grabs a slot, moving far enough
 * makes that a drag, and the release decides between toggling, moving and selecting. Cells are
 * drawn from a picture sheet or as boxes with letters, which hasPictures settles.
 */
#include "gui/controls/effect_settings.h"

#include "common/layout/image_ids.h"
#include "common/patch/fx_slots.h"
#include "common/patch/patch.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

namespace
{
// Where things are drawn on the background: inserts of scene A, of scene B, sends, globals.
constexpr juce::Point<int> corners[n_fx_slots] = {{18, 1},  {44, 1},  {18, 41}, {44, 41},
                                                  {18, 21}, {44, 21}, {89, 11}, {89, 31}};
constexpr juce::Point<int> scene_corners[n_scenes] = {{1, 1}, {1, 41}};
constexpr int slot_width = 19, height = 11, scene_width = 11;

// Indexed by effect type, so the order must follow the numbers of the types.
constexpr const char* labels[] = {"OFF", "DLY", "RV1", "PH",  "ROT", "DIST", "EQ",  "FRQ", "DYN",
                                  "CH",  "VOC", "RV2", "FL",  "RM",  "SD",   "NEU", "GEQ", "RES",
                                  "TRN", "XCT", "ENS", "CMB", "NIM", "TAPE", "TM"};
static_assert(std::size(labels) == n_fx_types, "each type has letters");

juce::Rectangle<int> cell_of(int slot)
{
    return {corners[slot].x, corners[slot].y, slot_width, height};
}

// Cells leave gaps between them, and the scene letters lie outside them too, so callers must
// expect -1.
int slot_at(juce::Point<int> place) // -1: none
{
    for (int slot = 0; slot < n_fx_slots; ++slot)
        if (cell_of(slot).contains(place)) return slot;
    return -1;
}
}

CEffectSettings::CEffectSettings(EditorServices& editor, const OvrinPatch& patch, int slot_on_show)
    : editor(editor), patch(patch), current(slot_on_show)
{
}

// A bit for each slot, slot 0 lowest: with a value of 5, slots 0 and 2 are off.
bool CEffectSettings::isOff(int slot) const
{
    return patch.fx_disable.value.i >> slot & 1;
}

// The parameter holds a mode, not a mask. bypassed_slots turns it into one with a bit for each
// slot.
bool CEffectSettings::isBypassed(int slot) const
{
    return bypassed_slots(patch.fx_bypass.value.i) >> slot & 1;
}

// ---- Its look

void CEffectSettings::paint(juce::Graphics& g)
{
    if (!skin || !bitmaps) return;
    if (auto* background = bitmaps->getBitmap(Ovrin::Skin::FX_GRID))
        background->draw(g, getLocalBounds().toFloat());

    g.setFont(getLatoAtSize(7, juce::Font::bold));
    for (int scene = 0; !hasPictures() && scene < n_scenes; ++scene) {
        const juce::Rectangle cell(scene_corners[scene].x, scene_corners[scene].y, scene_width, height);
        g.setColour(skin->getColor("effect.grid.scene.background"));
        g.fillRect(cell);
        g.setColour(skin->getColor("effect.grid.scene.border"));
        g.drawRect(cell);
        g.setColour(skin->getColor("effect.grid.scene.text"));
        g.drawText(scene ? "B" : "A", cell, juce::Justification::centred, false);
    }
    for (int slot = 0; slot < n_fx_slots; ++slot) drawSlot(g, cell_of(slot), slot);
    // Drawn last, so that it lies above the other cells, and kept within the map even when the
    // mouse leaves it. The grabbed slot is still drawn in its own place as well.
    if (isDragging)
        drawSlot(g, cell_of(grabbed).withPosition(draggedTo).constrainedWithin(getLocalBounds()), grabbed,
                 true);
}

void CEffectSettings::drawSlot(juce::Graphics& g, juce::Rectangle<int> cell, int slot, bool is_dragged) const
{
    if (hasPictures()) return drawPicture(g, cell, slot, is_dragged);

    const bool selected = slot == current, silent = isOff(slot) || isBypassed(slot);
    // Builds the middle of the colour's name. A silent slot on show gives "bypassed.selected.", a
    // playing one "selected.", a playing one not on show "unselected.", and a silent one not on
    // show just "bypassed.".
    const std::string state = std::string(silent     ? "bypassed."
                                          : selected ? ""
                                                     : "unselected.") +
                              (selected ? "selected." : "");
    const auto colour = [&](const char* part) {
        return skin->getColor("effect.grid." + state + part + (slot == pointed ? ".hover" : ""));
    };
    g.setColour(colour("background"));
    g.fillRect(cell);
    g.setColour(colour("border"));
    g.drawRect(cell);
    g.setColour(colour("text"));
    const int type = patch.fx[slot].type.value.i;
    // An empty slot gets a small bar instead of letters. A type outside the table gets neither,
    // which keeps the index into labels in range.
    if (type == fxt_off)
        g.drawRect(cell.withSizeKeepingCentre(7, 3));
    else if (type > fxt_off && type < n_fx_types)
        g.drawText(labels[type], cell, juce::Justification::centred, false);
}

// Old skins have one for each type and state, and letters on the background. Those that change neither look
// like new ones.
bool CEffectSettings::hasPictures() const
{
    const auto is_of_skin = [&](int image) {
        const auto* bitmap = bitmaps->getBitmap(image);
        return bitmap && bitmap->resourceId() < 0;
    };
    return skin->version < 2 && (is_of_skin(Ovrin::Skin::FX_GRID) || is_of_skin(Ovrin::Skin::FX_TYPE_ICONS));
}

void CEffectSettings::drawPicture(juce::Graphics& g, juce::Rectangle<int> cell, int slot,
                                  bool is_dragged) const
{
    auto* pictures = bitmaps->getBitmap(Ovrin::Skin::FX_TYPE_ICONS);
    const auto picture = cell.withSize(slot_width - 2, height - 2);
    // Columns go in pairs, the second of each for the slot on show. Bypassing wins over being off:
    // a slot that is both, and on show, takes column 2 + 1 = 3.
    int column = (isBypassed(slot) ? 2 : isOff(slot) ? 4 : 0) + (slot == current);
    if (is_dragged) {
        // A dragged cell looks like a playing one on show, whatever its slot's state, and gets a
        // ground of its own as it passes over others.
        column = 1;
        g.setColour(skin->getColor("effect.grid.border"));
        g.fillRect(cell);
    }
    // Types are rows of the sheet. A picture is 17 by 9 pixels, so column 3 of type 2 starts at
    // 51, 18.
    if (pictures)
        pictures->draw(
            g, (is_dragged ? picture.translated(1, 1) : picture).toFloat(),
            juce::Point(column * picture.getWidth(), patch.fx[slot].type.value.i * picture.getHeight())
                .toFloat());
}

// ---- The mouse

void CEffectSettings::pointAt(int slot)
{
    // Repaints only when the slot changes, since this is called for each move of the mouse.
    if (slot != std::exchange(pointed, slot)) repaint();
}

void CEffectSettings::mouseMove(const juce::MouseEvent& event)
{
    pointAt(slot_at(event.getPosition()));
}

void CEffectSettings::mouseExit(const juce::MouseEvent&)
{
    pointAt(-1);
}

// The middle button leaves grabbed at -1, so neither mouseDrag nor mouseUp goes on with that
// press.
void CEffectSettings::mouseDown(const juce::MouseEvent& event)
{
    isDragging = false;
    grabbed = -1;
    if (event.mods.isMiddleButtonDown()) {
        if (onModifierClick) onModifierClick(event);
        return;
    }
    grabbed = slot_at(event.getPosition());
    // Held from here until mouseUp lets go, which relies on grabbed to know that there is
    // something to release.
    if (grabbed >= 0) editor.holdControl(true);
    if (!event.mods.isRightButtonDown()) return;
    for (int scene = 0; scene < n_scenes; ++scene)
        if (juce::Rectangle(scene_corners[scene].x, scene_corners[scene].y, scene_width, height)
                .contains(event.getPosition()))
            editor.showFxSettingsMenu(scene);
}

void CEffectSettings::mouseDrag(const juce::MouseEvent& event)
{
    pointAt(slot_at(event.getPosition()));
    // Up to three pixels still count as a click. Once the drag has begun, coming back near the
    // start doesn't end it.
    if (grabbed < 0 || (!isDragging && event.getDistanceFromDragStart() <= 3)) return;
    isDragging = true;
    draggedTo = corners[grabbed] + event.getOffsetFromDragStart();
    repaint();
}

// What counts is where the button is released.
void CEffectSettings::mouseUp(const juce::MouseEvent& event)
{
    const int source = std::exchange(grabbed, -1), target = slot_at(event.getPosition());
    const bool was_dragged = std::exchange(isDragging, false);
    // Comes before the early returns below: a release outside the slots must let go of the control
    // too.
    if (source >= 0) editor.holdControl(false);
    repaint();
    if (target < 0 || event.mods.isMiddleButtonDown()) return;
    // A right press that became a drag isn't a toggle, but goes on below like one with the left
    // button.
    if (!was_dragged && event.mods.isRightButtonDown()) return toggle(target);

    current = target;
    // Dropping a slot on itself just selects it. Shift wins over Ctrl when both are down.
    if (was_dragged && source != target)
        editor.moveFxSlot(source, target,
                          event.mods.isShiftDown()  ? FxMove::move
                          : event.mods.isCtrlDown() ? FxMove::copy
                                                    : FxMove::swap);
    editor.selectFxSlot(target);
}

void CEffectSettings::toggle(int slot)
{
    const Parameter& disabled = patch.fx_disable;
    const int id = disabled.id;
    editor.beginEdit(id);
    // Flips the slot's bit and leaves the others: 5 with slot 2 becomes 5 ^ 4 = 1. setParameter
    // takes values from 0 to 1, hence normalized.
    editor.setParameter(id, disabled.normalized({.i = disabled.value.i ^ 1 << slot}));
    editor.endEdit(id);
}
