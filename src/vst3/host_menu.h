#pragma once

#include "gui/window/menu.h"

#include "pluginterfaces/base/smartpointer.h"
#include "pluginterfaces/vst/ivstcontextmenu.h"

namespace vst3
{
// Adds what a host offers for a parameter to a menu of ours, behind a separator.
void add_entries(Menu&, const Steinberg::IPtr<Steinberg::Vst::IContextMenu>& offered);
}
