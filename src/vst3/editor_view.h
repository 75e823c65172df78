#pragma once

#include "vst3/processor.h"

#include <memory>

class WindowContent;

namespace vst3
{
IPlugView* create_editor_view(OvrinVst3Processor&);

// What it shows. The host's menus want to know the view.
std::unique_ptr<WindowContent> create_editor(OvrinVst3Processor&, std::shared_ptr<IPlugView*> view);
}
