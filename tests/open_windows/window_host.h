/*
 * Ties an editor window to one played instance by passing the window's calls on to that instance's
 * controller or host. Opening stores the editor and attaches this object to the controller, which
 * can then ask for the view state through the private base, and closing removes it again.
 */
#pragma once

#include "../stress/played_instance.h"
#include "gui/editor/editor.h"

// Connects a window with the instance that it belongs to, as the plug-in does.
class WindowHost final : public EditorHost, private vst3::AttachedEditor
{
public:
    explicit WindowHost(PlayedInstance& instance) : instance(instance) {}

    void editorOpened(OvrinGUIEditor& opened) override
    {
        // The editor is stored before attaching, because writeViewState follows this pointer
        // without a check and it is null until a window has opened.
        editor = &opened;
        instance.controller().editorAttached(*this);
    }
    void editorClosed(OvrinGUIEditor&) override { instance.controller().editorRemoved(*this); }
    void beginEdit(int id) override { instance.controller().beginEdit(vst3::ParamID(id)); }
    void endEdit(int id) override { instance.controller().endEdit(vst3::ParamID(id)); }
    void projectChanged() override { instance.call_host(); }
    void addHostEntries(Menu&, int) override { instance.call_host(); }
    void idle() override { instance.controller().pollParameterNamesChanged(); }

private:
    void writeViewState() override { editor->writeViewState(); }

    PlayedInstance& instance;
    OvrinGUIEditor* editor = nullptr;
};
