#pragma once

#include "vst3/processor.h"

#include <memory>

class WindowContent;

namespace vst3
{
IPlugView* create_editor_view(OvrinVst3Processor&);

// The content of that view, which the host asks to be told when it adds to a menu. Hosts may end the
// processor before it opens: by then only the view has the instrument.
std::unique_ptr<WindowContent> create_editor(OvrinVst3Processor&, std::shared_ptr<Instrument>,
                                             std::shared_ptr<IPlugView*> view);
}
