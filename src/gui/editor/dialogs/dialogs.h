#pragma once

#include <string>

namespace juce
{
class Component;
}
class OvrinGUIEditor;

// What opens over the editor, beside the questions that its overlays have.

// With what the patch says of itself, or what was typed last if that couldn't be stored.
void openStoreDialog(OvrinGUIEditor&);
void renewStoreDialog(OvrinGUIEditor&); // if it is open: in another skin, with what was typed so far

// Beside a control, for its value: the parameter's; with a source, how far that moves it; without a parameter
// (-1), the source's own value, which must be a macro.
void openValueTypein(OvrinGUIEditor&, juce::Component& control, int parameter, int source = 0);

// Patches, wavetables, scales and mappings. Says why when it can't use one.
void dropFile(OvrinGUIEditor&, const std::string& path);
