// Dialogs that don't open yet.
#include "gui/editor/dialogs/dialogs.h"

void openStoreDialog(OvrinGUIEditor&) {}
void openValueTypein(OvrinGUIEditor&, juce::Component&, int, int) {}
void dropFile(OvrinGUIEditor&, const std::string&) {}
