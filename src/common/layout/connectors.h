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
        float x = 0, y = 0, w = -1, h = -1; // unzoomed pixels, relative to the parent
        int styleFlags = 0;
        Component defaultComponent;
        std::string parentId;
        std::unordered_map<int, std::string> properties; // by Component::Properties
    };

    static Connector connectorByID(const std::string& id);
    static Connector connectorByNonParameterConnection(int number);
    static std::vector<std::string> allConnectorIDs();

    std::shared_ptr<Payload> payload;
    explicit operator bool() const { return payload != nullptr; }
};
} // namespace Ovrin::Skin
