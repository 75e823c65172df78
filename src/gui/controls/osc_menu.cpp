/*
 * Shows the oscillator's type and chooses another by menu or wheel. Choices end in applyEntry(),
 * which asks the editor for the new type with its settings and doesn't write to the oscillator
 * itself. Until a request is carried out it counts as pending, and presentType() puts it before
 * the type in use, so that quick turns of the wheel go on from the latest choice. The look is read
 * from the skin in onSkinChanged() and kept for paint().
 */
#include "gui/controls/osc_menu.h"

#include "common/layout/image_ids.h"
#include "common/parameters/value_names.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

#include <algorithm>

using Property = Ovrin::Skin::Component;

COscMenu::COscMenu(EditorServices& editor, OvrinStorage& storage, const OscillatorStorage& oscillator,
                   ChosenSnapshot& chosen)
    : CSnapshotMenu("osc", editor, storage, chosen), oscillator(oscillator)
{
}

void COscMenu::onSkinChanged()
{
    // Everything below reads from these two; without them the earlier look stays.
    if (!skin || !bitmaps) return;
    const auto text = [&](Property::Properties property, const char* otherwise) {
        return skin->propertyValue(skinControl, property, otherwise);
    };
    const auto number = [&](Property::Properties property, const char* otherwise) {
        return Ovrin::UI::parseSkinNumber(text(property, otherwise));
    };
    usePicture(Ovrin::Skin::OSC_MENU);
    hasCapitals = Ovrin::UI::parseSkinBool(text(Property::TEXT_ALL_CAPS, "false"));
    // A size of zero or less in the skin becomes 1.
    font = getLatoAtSize(float(std::max(1, number(Property::FONT_SIZE, "8"))),
                         Ovrin::UI::parseSkinFontStyle(text(Property::FONT_STYLE, "normal")));
    alignment = Ovrin::UI::parseSkinTextAlign(text(Property::TEXT_ALIGN, "center"));
    textOffset = {number(Property::TEXT_HOFFSET, "0"), number(Property::TEXT_VOFFSET, "0")};
}

void COscMenu::paint(juce::Graphics& g)
{
    if (!skin) return;
    const int type = oscillator.type.value.i;
    // The frames lie below each other in the order of the types: with a height of 20, type 3
    // starts at 60.
    if (skin->version < 2 && hasPictureOfSkin()) // old ones have a frame for each type, with its name
        return drawPicture(g, {0.f, float(type * getHeight())});
    drawPicture(g);

    // A type without a known name is drawn as empty text.
    const auto name = drawable_text(
        type == ot_wavetable ? "WT" : value_name(ct_oscillator_type, type).value_or(std::string()));
    g.setColour(skin->getColor(hovered ? "osc.type.text.hover" : "osc.type.text"));
    const auto text = hasCapitals ? name.toUpperCase() : name;
    constexpr float arrow_and_edge = 11.f;
    const float room = float(getWidth()) - arrow_and_edge;
    // Names too long are squeezed, not cut: with a room of 89, a text 120 wide is drawn at about
    // 0.74 of its width. The limit of 1 keeps short names from being stretched.
    g.setFont(font.withHorizontalScale(std::min(1.f, room / font.getStringWidthFloat(text))));
    g.drawText(text, getLocalBounds() + textOffset, alignment, false);
}

void COscMenu::applyEntry(int type, const TiXmlElement& settings)
{
    editor.requestOscillator(type, settings);
}

int COscMenu::presentType() const
{
    // A negative pending type means that none is waited for.
    const int pending = oscillator.pending_type;
    return pending >= 0 ? pending : int(oscillator.type.value.i);
}

// Round and round, from the one chosen last. When the type came from elsewhere, its first one comes next.
int COscMenu::snapshotAfter(int step) const
{
    const int count = int(snapshots.size()), type = presentType();
    // The index may be unset, beyond the present list or of a type since replaced, so all three
    // are tested before it is used.
    if (chosen.index >= 0 && chosen.index < count && snapshots[std::size_t(chosen.index)].type == type)
        return (chosen.index + step + count) % count;
    // The direction of the step doesn't matter here, and a type that no entry has leads to the
    // first entry of all.
    const auto first = std::ranges::find(snapshots, type, &Snapshot::type);
    return first != snapshots.end() ? int(first - snapshots.begin()) : 0;
}

void COscMenu::mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails& details)
{
    // Turning up goes to the entry before, by one entry however many notches arrive together. The
    // list must not be empty, as snapshotAfter() would still answer 0.
    if (const int notches = wheel.collect(details); notches && !snapshots.empty())
        applyEntryAt(snapshotAfter(notches > 0 ? -1 : 1));
}
