#pragma once

#include "vst3/processor.h"

namespace vst3
{
IPlugView* create_editor_view(OvrinVst3Processor&);
}
