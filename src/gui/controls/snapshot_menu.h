#pragma once

#include "gui/controls/value_control.h"
#include "gui/window/menu.h"

#include <string>
#include <vector>

class EditorServices;
class OvrinStorage;
class TiXmlElement;

// What was chosen last for an oscillator or an effect slot. The editor keeps it: menus come and go.
struct ChosenSnapshot
{
    int index = -1;             // among the snapshots of all types; -1: none yet
    std::string name;           // also of what is no snapshot: a preset, a copy
    int type = -1, member = -1; // of the effect that it made. Another one is there when the host chose it
};

// The menu of the types of oscillators or effects. Each type has snapshots: settings to begin with.
class CSnapshotMenu : public ValueControl
{
public:
    // -1 stands for the last snapshot. False when there is none at the index.
    bool applyEntryAt(int index);

    void mouseDown(const juce::MouseEvent&) override;

protected:
    CSnapshotMenu(const char* section, EditorServices&, OvrinStorage&, ChosenSnapshot&);

    virtual Menu buildMenu();
    virtual void decorateTypeSubmenu(int /*type*/, Menu&) {}
    virtual void applyEntry(int type, const TiXmlElement& settings) = 0;

    void usePicture(int image_id); // linked in, with the skin's look for when the mouse is over it
    void drawPicture(juce::Graphics&, juce::Point<float> offset = {}) const;
    bool hasPictureOfSkin() const { return picture && picture->resourceId() < 0; }

    struct Snapshot
    {
        int type;
        const TiXmlElement* settings; // of the storage's configuration, which stays
    };
    std::vector<Snapshot> snapshots; // in the menu's order

    EditorServices& editor;
    OvrinStorage& storage;
    ChosenSnapshot& chosen;

private:
    void collectSnapshots(const TiXmlElement& type);
    void addType(Menu&, const TiXmlElement& type, int& next_index);

    const TiXmlElement& section;
    CScalableBitmap *picture = nullptr, *pictureHover = nullptr;
};
