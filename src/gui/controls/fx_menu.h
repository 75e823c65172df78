#pragma once

#include "gui/controls/snapshot_menu.h"

struct EffectSetting;
struct FxStorage;

// Shows an effect slot and its effect, and opens the menu of all effects:
// with the user's presets, copy and paste.
class CFxMenu final : public CSnapshotMenu
{
public:
    CFxMenu(EditorServices&, OvrinStorage&, int slot, ChosenSnapshot&);

    void step(bool forward); // to the next snapshot, or to the one before

    void paint(juce::Graphics&) override;

private:
    void onSkinChanged() override;
    Menu buildMenu() override;
    void decorateTypeSubmenu(int type, Menu&) override;
    void addMembers(Menu&);
    void applyEntry(int type, const TiXmlElement& settings) override;
    void apply(const EffectSetting&, const std::string& name);
    void request(const EffectSetting&);

    EffectSetting presentSetting() const;
    void copyToClipboard() const;
    void pasteFromClipboard();
    void promptSavePreset();

    // An action of the menu. Nothing happens when the control has gone meanwhile.
    template <class Action> std::function<void()> later(Action&& action)
    {
        return [self = SafePointer(this), action = std::forward<Action>(action)] {
            if (self) action(*self);
        };
    }

    const int slot;
    const FxStorage& effect;
};
