#pragma once

#include "gui/window/menu.h"

class EditorServices;
class OvrinStorage;

// All wavetables in their folders, with the one that the oscillator plays ticked, and what can be done with
// it. A choice is loaded by the engine. The display belongs to the oscillator.
Menu wavetable_menu(EditorServices&, OvrinStorage&, int scene, int oscillator, juce::Component& display);
