#include "vst3/parameter_ids.h"
#include "vst3/processor.h"

#include <cstdio>

namespace vst3
{
tresult OvrinVst3Processor::beginEdit(ParamID id)
{
    if (!is_editable(id)) return kResultFalse;
    if (++openGestureCounts[id] > 1) return kResultOk;
    echoes.hold(id);
    return componentHandler ? componentHandler->beginEdit(id) : kResultFalse;
}

tresult OvrinVst3Processor::endEdit(ParamID id)
{
    const auto open = openGestureCounts.find(id);
    if (open == openGestureCounts.end() || open->second == 0) {
        std::fputs("End called with no matchign begin\n", stderr);
        return kResultFalse;
    }
    if (--open->second > 0) return kResultOk;
    if (echoes.is_held(id)) echoes.let_go();
    return componentHandler ? componentHandler->endEdit(id) : kResultFalse;
}

tresult OvrinVst3Processor::sendParameterAutomation(ParamID id, float normalised)
{
    const bool is_gesture = openGestureCounts[id] > 0;
    if (!is_gesture) beginEdit(id);
    const tresult result = componentHandler ? componentHandler->performEdit(id, normalised) : kResultFalse;
    if (!is_gesture) endEdit(id);
    return result;
}

void OvrinVst3Processor::announceChange()
{
    if (const FUnknownPtr<IComponentHandler2> handler(componentHandler); handler) handler->setDirty(true);
}

bool OvrinVst3Processor::pollParameterNamesChanged()
{
    namesPollCounter = (namesPollCounter + 1) % 3;
    return namesPollCounter == 0 && announceNews();
}

bool OvrinVst3Processor::announceNews()
{
    if (synthesizer && synthesizer->host_parameters().take_patch_change() && componentHandler)
        componentHandler->restartComponent(kParamValuesChanged);
    return announceNewNames();
}

bool OvrinVst3Processor::announceNewNames()
{
    if (!synthesizer) return false;
    const std::uint64_t present = synthesizer->host_parameters().parameter_signature();
    if (announcedNames.exchange(present) == present) return false;
    if (componentHandler) componentHandler->restartComponent(kParamTitlesChanged);
    return true;
}
}
