#pragma once

#include "common/patch/modulation_sources.h"
#include "common/patch/patch.h"
#include "engine/instrument.h"

#include <string>

constexpr int id_of_macro(int source)
{
    return Instrument::first_macro_id + source - ms_macro1;
}

// A parameter, or a macro, as what it is at one moment. While a menu is open, a text is typed or a slider is
// held, the host may bring another effect or patch: what was meant for the old one must not
// reach the new one.
struct Subject
{
    int id;

    Subject(const OvrinPatch&, unsigned patch_number, int id); // under the patch_mutex

    bool operator==(const Subject&) const = default;

private:
    unsigned patch_number;
    int control_type;
    int owner_type = 0; // of the effect, the oscillator or the filter that it belongs to
    int member = 0;     // of an effect that stands for many
    std::string label = {};
};
