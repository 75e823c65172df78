#include "vst3/processor.h"
#include "vst3/stream.h"

#include <cstring>
#include <utility>

namespace vst3
{
// ---- The state is the synthesizer's patch container, whole.

tresult PLUGIN_API OvrinVst3Processor::getState(IBStream* stream)
{
    if (!synthesizer) return kNotInitialized;
    if (editorThread == std::this_thread::get_id()) // others save what was on show a moment ago
        for (auto* editor : attachedEditors) editor->writeViewState();
    return stream && write_all(*stream, synthesizer->save_state()) ? kResultOk : kInternalError;
}

tresult PLUGIN_API OvrinVst3Processor::setState(IBStream* stream)
{
    if (!synthesizer) return kNotInitialized;
    if (!stream) return kInvalidArgument;
    auto state = read_all(*stream);
    if (!state) return kInternalError;
    if (state->size() < 4 || std::memcmp(state->data(), "kvp3", 4) != 0)
        return kResultOk; // not ours: nothing changes
    synthesizer->load_state(std::move(*state));
    rememberedZoom = -1.f; // the project has its own
    announceNewNames();    // but no kParamValuesChanged from here: Ardour would wait for its own lock
    return kResultOk;
}

IPlugView* PLUGIN_API OvrinVst3Processor::createView(FIDString name)
{
    const bool is_editor = name && std::strcmp(name, ViewType::kEditor) == 0;
    return is_editor && makeView && synthesizer ? makeView(*this) : nullptr;
}
}
