#include "vst3/processor.h"

#include "pluginterfaces/base/ibstream.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>

namespace vst3
{
// ---- The state is the synthesizer's patch container, whole.

tresult PLUGIN_API OvrinVst3Processor::getState(IBStream* stream)
{
    if (!synthesizer) return kNotInitialized;
    for (auto* editor : attachedEditors) editor->writeViewState();
    std::vector<std::byte> state = synthesizer->save_state();
    if (!stream || state.size() > std::size_t(std::numeric_limits<int32>::max())) return kInternalError;
    const auto size = int32(state.size());
    int32 written = size; // not every host reports it
    const tresult result = stream->write(state.data(), size, &written);
    return result == kResultOk && written == size ? kResultOk : kInternalError;
}

tresult PLUGIN_API OvrinVst3Processor::setState(IBStream* stream)
{
    if (!synthesizer) return kNotInitialized;
    if (!stream) return kInvalidArgument;
    std::vector<std::byte> state;
    for (;;) {
        constexpr int32 step = 1 << 20;
        const std::size_t end = state.size();
        state.resize(end + step);
        int32 count = 0;
        const tresult result = stream->read(state.data() + end, step, &count);
        state.resize(end + std::size_t(std::clamp(count, 0, step)));
        if (result != kResultOk && state.empty()) return kInternalError;
        if (result != kResultOk || count <= 0) break; // hosts report the end of the stream in either way
    }
    if (state.size() < 4 || std::memcmp(state.data(), "kvp3", 4) != 0)
        return kResultOk; // not ours: nothing changes
    synthesizer->load_state(std::move(state));
    rememberedZoom = -1.f; // the project has its own
    announceNewNames();    // but no kParamValuesChanged from here: Ardour would wait for its own lock
    return kResultOk;
}

IPlugView* PLUGIN_API OvrinVst3Processor::createView(FIDString name)
{
    const bool isEditor = name && std::strcmp(name, ViewType::kEditor) == 0;
    return isEditor && makeView && synthesizer ? makeView(*this) : nullptr;
}
}
