#include "gui/window/event_source.h"

void outlive_parent_windows() {} // Windows closes those inside with them
