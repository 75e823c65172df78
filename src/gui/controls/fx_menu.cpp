/*
 * Shows the effect in one slot and extends the snapshot menu with members, user presets, copy,
 * paste and saving. Whatever is chosen ends in request, which notes the choice in the shared
 * ChosenSnapshot and then asks the editor for the effect; the patch isn't written here. step goes
 * through the snapshots from that noted choice. Reading the slot's whole setting takes the patch
 * mutex.
 */
#include "gui/controls/fx_menu.h"

#include "common/effects/collection/registry.h"
#include "common/effects/effect_slot.h"
#include "common/layout/image_ids.h"
#include "common/parameters/value_names.h"
#include "common/storage/fx_presets.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <optional>

namespace
{
constexpr const char* slot_names[n_fx_slots] = {"A Insert FX 1", "A Insert FX 2", "B Insert FX 1",
                                                "B Insert FX 2", "Send FX 1",     "Send FX 2",
                                                "Global FX 1",   "Global FX 2"};

std::optional<EffectSetting> clipboard; // of all instances: effects go from one to another

// Empty for a type without a name, which then shows as nothing.
std::string name_of(int type)
{
    return value_name(ct_fx_type, type).value_or(std::string());
}
}

CFxMenu::CFxMenu(EditorServices& editor, OvrinStorage& storage, int slot, ChosenSnapshot& chosen)
    : CSnapshotMenu("fx", editor, storage, chosen), slot(slot), effect(storage.get_patch().fx[slot])
{
}

// ---- Its look

void CFxMenu::onSkinChanged()
{
    if (skin && bitmaps) usePicture(Ovrin::Skin::MENU_AS_SLIDER);
}

void CFxMenu::paint(juce::Graphics& g)
{
    if (!skin) return;
    drawPicture(g);
    g.setColour(skin->getColor(hovered ? "effect.menu.text.hover" : "effect.menu.text"));
    g.setFont(mainLabelFont());
    // Both texts share this area, the slot's name at its left end and the effect's at its right.
    const auto area = getLocalBounds().withTrimmedLeft(6).withTrimmedRight(14).reduced(0, 2);
    g.drawText(slot_names[slot], area, juce::Justification::centredLeft, false);
    g.drawText(drawable_text(name_of(effect.type.value.i)), area, juce::Justification::centredRight, false);
}

// ---- The menu

Menu CFxMenu::buildMenu()
{
    Menu menu = CSnapshotMenu::buildMenu();
    menu.add_separator();
    menu.add("Copy", later([](const CFxMenu& self) { self.copyToClipboard(); }));
    menu.add("Paste", later([](CFxMenu& self) { self.pasteFromClipboard(); }));
    menu.add_separator();
    // An empty slot has nothing to save.
    if (effect.type.value.i != fxt_off)
        menu.add(toSentenceCaseForMenu("Save FX Preset..."),
                 later([](CFxMenu& self) { self.promptSavePreset(); }));
    menu.add(toSentenceCaseForMenu("Refresh FX Preset List"),
             later([](CFxMenu& self) { self.storage.refresh_lists(); }));
    return menu;
}

void CFxMenu::decorateTypeSubmenu(int type, Menu& menu)
{
    if (type == fxt_strandel) addMembers(menu);
    const auto& presets = UserFxPresets::of_type(type, storage);
    // Without user presets there are no headings either, and the submenu stays a plain list.
    if (presets.empty()) return;
    // The snapshots are in the submenu already, so their heading has to go in front of them.
    Menu& title = menu.entries.emplace_front();
    title.text = "FACTORY PRESETS";
    title.enabled = false;
    menu.add("USER PRESETS").enabled = false;
    // The action holds a copy of the preset, as the list may be read anew before it runs.
    for (const UserFxPreset& preset : presets)
        menu.add(preset.name, later([preset](CFxMenu& self) { self.apply(preset.setting, preset.name); }));
}

// Each as it comes, by groups.
void CFxMenu::addMembers(Menu& menu)
{
    menu.add_separator();
    Menu* group = nullptr;
    for (const int id : strandel_menu_order()) {
        if (id == hidden_member) continue;
        const StrandelRegistration& member = strandel_registry()[std::size_t(id)];
        // A new submenu starts whenever the group's name differs from the last one. Members of a
        // group must therefore be neighbours in the order, or it would appear twice.
        if (!group || group->text != member.group) group = &menu.add_submenu(member.group);
        EffectSetting setting{.type = fxt_strandel, .controls = {}};
        // The first control's number says which member is meant; the other controls keep their
        // defaults.
        setting.controls[0].number = id;
        group->add(member.display_name,
                   later([setting, &member](CFxMenu& self) { self.apply(setting, member.display_name); }));
    }
}

// ---- What it does

void CFxMenu::applyEntry(int type, const TiXmlElement& settings)
{
    request(EffectSetting::read(type, settings));
}

// The snapshot chosen last stays the one to step from.
void CFxMenu::apply(const EffectSetting& setting, const std::string& name)
{
    chosen.name = name;
    request(setting);
}

void CFxMenu::request(const EffectSetting& setting)
{
    chosen.type = setting.type;
    // A type without members is noted as -1. Where there are members, a negative number counts as
    // the first, 0.
    chosen.member = has_members(setting.type) ? std::max(setting.member(), 0) : -1;
    editor.requestEffect(slot, setting);
}

// When the effect came from elsewhere, the first snapshot of its type comes next.
void CFxMenu::step(bool forward)
{
    const auto first = std::ranges::find(snapshots, int(effect.type.value.i), &Snapshot::type);
    if (chosen.type < 0 && first != snapshots.end()) {
        applyEntryAt(int(first - snapshots.begin()));
        return;
    }
    // Past the last snapshot it starts again at the first. Going back from index 0 asks for -1,
    // and the max keeps a step back from -1 at -1.
    if (!applyEntryAt(std::max(-1, chosen.index + (forward ? 1 : -1)))) applyEntryAt(0);
}

EffectSetting CFxMenu::presentSetting() const
{
    // Keeps the effect from changing halfway through the copy.
    const std::lock_guard looking(storage.patch_mutex);
    return EffectSetting::of(effect);
}

void CFxMenu::copyToClipboard() const
{
    clipboard = presentSetting();
}

void CFxMenu::pasteFromClipboard()
{
    // Does nothing until something has been copied.
    if (clipboard) apply(*clipboard, "Copied " + name_of(clipboard->type));
}

// As it is now: another effect may come while its name is typed.
void CFxMenu::promptSavePreset()
{
    std::unique_lock looking(storage.patch_mutex);
    const FxStorage preset = effect;
    // Unlocked before the prompt, so that nobody waits for the mutex while the user types.
    looking.unlock();
    editor.promptForText("", "Enter a name for the FX preset:", "Save FX Preset",
                         [preset, &storage = storage](const std::string& name) {
                             // Holds its own copy of the effect and the storage, but not this
                             // control, which may be gone by then.
                             UserFxPresets::save(name, preset, storage);
                         });
}
