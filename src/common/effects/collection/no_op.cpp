#include "common/effects/collection/registry.h"

// Keeps the place of a member that is gone: silence.
class StrandelNoOp : public collection::NoFill, public collection::NoDither
{
public:
    void set(const Settings&) {}
    d2 step(d2) { return 0.; }
};

constinit const DataSheet collection::no_op{"NoOp", {}, member<StrandelNoOp>};
