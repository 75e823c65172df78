#include "gui/window/event_source.h"

// Windows takes the mouse from a window that it hides, and JUCE hears of it.
void find_lost_releases() {}
void end_hidden_drags() {}
void handle_late_events() {}
