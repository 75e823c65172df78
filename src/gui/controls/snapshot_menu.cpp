/*
 * Builds a menu of types and their snapshots from a section of the configuration and applies what
 * is chosen. The constructor flattens the snapshots into a list, and the menu numbers its entries
 * by walking the same tree. Both walks must keep the same order, or an entry would apply another
 * snapshot than the one it names.
 */
#include "gui/controls/snapshot_menu.h"

#include "common/base/xml.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/storage.h"

static int type_of(const TiXmlElement& element, int otherwise = 0)
{
    return xml::int_attribute(element, "i").value_or(otherwise);
}

// The section must exist in the configuration, as it is bound to a reference here.
CSnapshotMenu::CSnapshotMenu(const char* section_name, EditorServices& editor, OvrinStorage& storage,
                             ChosenSnapshot& chosen)
    : editor(editor), storage(storage), chosen(chosen),
      section(*storage.configuration->get_snapshot_section(section_name))
{
    for (const TiXmlElement& type : xml::children(section, "type")) collectSnapshots(type);
}

// Groups of types lie in types, after their own snapshots.
void CSnapshotMenu::collectSnapshots(const TiXmlElement& type)
{
    // A snapshot without a type number of its own takes that of the type around it.
    for (const TiXmlElement& snapshot : xml::children(type, "snapshot"))
        snapshots.push_back({type_of(snapshot, type_of(type)), &snapshot});
    for (const TiXmlElement& inner : xml::children(type, "type")) collectSnapshots(inner);
}

bool CSnapshotMenu::applyEntryAt(int index)
{
    // With 10 snapshots, -1 becomes 9. With none it stays -1 and is refused below.
    if (index < 0) index += int(snapshots.size());
    if (index < 0 || index >= int(snapshots.size())) return false;
    const auto& [type, settings] = snapshots[std::size_t(index)];
    // Set before applyEntry(), which can thus read the choice. The members not given here, type
    // and member, fall back to -1.
    chosen = {index, xml::text_attribute(*settings, "name")};
    applyEntry(type, *settings);
    return true;
}

// Needs both the skin and the bitmaps to be present.
void CSnapshotMenu::usePicture(int image_id)
{
    picture = bitmaps->getBitmap(image_id);
    pictureHover = skin->hoverBitmapOverlayForBackgroundBitmap(picture, bitmaps, Ovrin::UI::Skin::HOVER);
    repaint();
}

void CSnapshotMenu::drawPicture(juce::Graphics& g, juce::Point<float> offset) const
{
    for (auto* bitmap : {picture, hovered ? pictureHover : nullptr})
        if (bitmap) bitmap->draw(g, getLocalBounds().toFloat(), offset);
}

void CSnapshotMenu::mouseDown(const juce::MouseEvent& event)
{
    if (!event.mods.isMiddleButtonDown())
        show_menu(buildMenu(), *this, getLocalBounds());
    else if (onModifierClick)
        onModifierClick(event);
}

Menu CSnapshotMenu::buildMenu()
{
    Menu menu;
    // Runs on through all types, as the index counts the snapshots of the whole section.
    int next_index = 0;
    for (const TiXmlElement& entry : xml::children(section)) {
        if (entry.ValueStr() == "type") addType(menu, entry, next_index);
        if (entry.ValueStr() == "separator") menu.add_separator();
    }
    return menu;
}

void CSnapshotMenu::addType(Menu& menu, const TiXmlElement& type, int& next_index)
{
    const auto name = xml::text_attribute(type, "name");
    // A type with nothing inside is an entry itself. It takes no index and is recorded as -1 with
    // its name.
    if (!xml::child(type, "snapshot") && !xml::child(type, "type")) {
        menu.add(name, [self = SafePointer(this), &type] {
            if (!self) return;
            self->chosen = {-1, xml::text_attribute(type, "name")};
            self->applyEntry(type_of(type), type);
        });
        return;
    }
    Menu& submenu = menu.add_submenu(name);
    // Each entry keeps its index by value; the count moves on as the entry is made.
    for (const TiXmlElement& snapshot : xml::children(type, "snapshot"))
        submenu.add(xml::text_attribute(snapshot, "name"), [self = SafePointer(this), index = next_index++] {
            if (self) self->applyEntryAt(index);
        });
    for (const TiXmlElement& inner : xml::children(type, "type")) addType(submenu, inner, next_index);
    // Comes last, so that an override finds the submenu filled.
    decorateTypeSubmenu(type_of(type), submenu);
}
