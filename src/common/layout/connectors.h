#pragma once

#include "common/layout/components.h"

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace Ovrin::Skin
{
// A named place of the built-in editor layout. Empty when a lookup fails; copies share what they describe.
class Connector
{
public:
    struct Payload
    {
        std::string id;
        // Unzoomed pixels, relative to the parent; -1: the control's own size
        float x = 0, y = 0, w = -1, h = -1;
        int styleFlags = 0; // of sliders
        Component defaultComponent;
        std::string parentId;
        std::unordered_map<int, std::string> properties; // by Component::Properties
    };

    // Elements of the editor that belong to no parameter.
    enum NonParameterConnection
    {
        none,
        main_menu,
        osc_display,
        osc_selector,
        category_jog,
        patch_jog,
        fx_preset_jog,
        store_patch,
        store_patch_dialog,
        mpe_status,
        tuning_status,
        zoom_status,
        lfo_title,
        fx_preset_name,
        patch_browser,
        effect_settings,
        vu_meter,
        mseg_editor,
        mseg_editor_button,
        lfo_presets,
    };

    static Connector connectorByID(const std::string& id);
    static Connector connectorByNonParameterConnection(int number);
    static std::vector<std::string> allConnectorIDs(); // in natural order
    static std::vector<Connector> connectorsOfComponent(const Component&);

    std::shared_ptr<const Payload> payload;
    explicit operator bool() const { return payload != nullptr; }
};
}
