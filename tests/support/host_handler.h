/*
 * Turns the calls that a plug-in makes on its host's edit handler into one stream of events. Three
 * interfaces meet in one object, and queryInterface leads from any of them to the others. Edits,
 * restarts, changes of the dirty state and menu requests end in the private virtual hear, which a
 * derived class must supply, and its result goes back to the plug-in.
 */
#pragma once

#include "host_objects.h"

#include "pluginterfaces/vst/ivstcontextmenu.h"
#include "pluginterfaces/vst/ivsteditcontroller.h"

// What plug-ins call when they have something to tell their host: all of it comes to one function.
class HostHandler : public host::HostObject<host::IComponentHandler>,
                    public host::HostObject<host::IComponentHandler2>,
                    public host::HostObject<host::IComponentHandler3>
{
public:
    using tresult = host::tresult;
    using ParamID = host::ParamID;

    tresult PLUGIN_API queryInterface(const host::TUID iid, void** object) override
    {
        // The bases are asked in turn. When neither of the first two says kResultOk, the third
        // one's answer stands, be it a success or a refusal.
        if (HostObject<host::IComponentHandler>::queryInterface(iid, object) == host::kResultOk ||
            HostObject<host::IComponentHandler2>::queryInterface(iid, object) == host::kResultOk)
            return host::kResultOk;
        return HostObject<host::IComponentHandler3>::queryInterface(iid, object);
    }
    // The count is a constant, so release never deletes: whoever made the object must keep it
    // alive for as long as a plug-in holds a pointer to it.
    host::uint32 PLUGIN_API addRef() override { return 1; }
    host::uint32 PLUGIN_API release() override { return 1; }

    tresult PLUGIN_API beginEdit(ParamID id) override { return hear("begin", id); }
    // The new value is dropped here, so hear learns which parameter moved but not where to.
    tresult PLUGIN_API performEdit(ParamID id, host::ParamValue) override { return hear("set", id); }
    tresult PLUGIN_API endEdit(ParamID id) override { return hear("end", id); }
    tresult PLUGIN_API restartComponent(host::int32) override { return hear("restart"); }
    tresult PLUGIN_API setDirty(host::TBool) override { return hear("dirty"); }
    host::IContextMenu* PLUGIN_API createContextMenu(host::IPlugView*, const ParamID*) override
    {
        hear("menu");
        return nullptr;
    }
    tresult PLUGIN_API requestOpenEditor(host::FIDString) override { return host::kNotImplemented; }
    tresult PLUGIN_API startGroupEdit() override { return host::kNotImplemented; }
    tresult PLUGIN_API finishGroupEdit() override { return host::kNotImplemented; }

protected:
    ~HostHandler() = default;

private:
    // Restart, dirty and menu concern no single parameter and arrive with kNoParamId.
    virtual tresult hear(const char* call, ParamID = host::kNoParamId) = 0;
};
