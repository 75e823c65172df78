#include "common/parameters/parameter.h"
#include "vst3/parameter_ids.h"
#include "vst3/processor.h"

#include <atomic>
#include <cstdio>

namespace vst3
{
tresult OvrinVst3Processor::beginEdit(ParamID id)
{
    if (!isEditable(id)) return kResultFalse;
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
    if (echoes.isHeld(id)) echoes.letGo();
    return componentHandler ? componentHandler->endEdit(id) : kResultFalse;
}

tresult OvrinVst3Processor::sendParameterAutomation(ParamID id, float normalised)
{
    if (!componentHandler) return kResultFalse;
    const auto open = openGestureCounts.find(id);
    if (open != openGestureCounts.end() && open->second > 0)
        return componentHandler->performEdit(id, normalised);
    componentHandler->beginEdit(id);
    componentHandler->performEdit(id, normalised);
    return componentHandler->endEdit(id);
}

bool OvrinVst3Processor::pollParameterNamesChanged()
{
    namesPollCounter = (namesPollCounter + 1) % 3;
    if (namesPollCounter != 0) return false;
    if (synthesizer && synthesizer->take_patch_change() && componentHandler)
        componentHandler->restartComponent(kParamValuesChanged);
    return announceNewNames();
}

// The instances of one process share the flag: whoever sees it first counts for all.
bool OvrinVst3Processor::announceNewNames()
{
    static std::atomic<unsigned> renamings{0};
    if (parameter_names_changed.exchange(false)) ++renamings;
    if (announcedNames == renamings) return false;
    announcedNames = renamings;
    if (componentHandler) componentHandler->restartComponent(kParamTitlesChanged);
    return true;
}
}
