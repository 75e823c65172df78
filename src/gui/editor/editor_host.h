#pragma once

struct Menu;
class OvrinGUIEditor;

// What the editor asks of the plug-in around it; by itself it does nothing. Ids are those that the host knows
// parameters by: their place in the patch, or Instrument::first_macro_id and the macro's number.
class EditorHost
{
public:
    virtual ~EditorHost() = default;

    virtual void editorOpened(OvrinGUIEditor&) {} // until it closes, projects are saved with what it shows
    virtual void editorClosed(OvrinGUIEditor&) {}

    virtual void beginEdit(int /*id*/) {} // the values in between go through the synthesizer
    virtual void endEdit(int /*id*/) {}
    virtual void projectChanged() {}                  // in what no parameter stands for
    virtual void addHostEntries(Menu&, int /*id*/) {} // what the host offers for the parameter
    virtual void idle() {}                            // 20 times a second
};
