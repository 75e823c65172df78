#pragma once

#include "common/patch/records.h"

#include <span>
#include <vector>

class OvrinStorage;
class PlayedValues;

// Which source moves which parameter, and how far. Routings live in the patch: one list for global parameters
// and two for each scene; a depth of 0 is never kept. Changes hold the storage's engine_mutex.
class ModulationMatrix
{
public:
    ModulationMatrix(OvrinStorage& storage, PlayedValues& played) : storage(storage), played(played) {}

    bool is_valid_modulation(int parameter, int source) const;
    const ModulationRouting* get_modulation_routing(int parameter, int source) const;
    bool is_modulated(int parameter, int source) const { return get_modulation_routing(parameter, source); }
    float get_modulation_depth(int parameter, int source) const;   // in the parameter's units
    float get_modulation_depth01(int parameter, int source) const; // normalised
    bool set_modulation_depth01(int parameter, int source, float normalised);
    void clear_modulation(int parameter, int source, bool force = false);
    void clear_osc_modulation(int scene, int osc); // of the parameters that belong to its type
    void clear_fx_modulation(int slot);

    bool is_param_modulated(int parameter) const;
    bool is_modsource_used(int source) const; // by the globals or the active scene
    bool is_bipolar_modsource(int source) const;

    // Tells the scenes which sources they must run. Cheap while nothing changed.
    void prepare_modsource_doprocess(int scene_mask);

private:
    std::vector<ModulationRouting>& list_for(const Parameter&, int source) const;
    void set_depth(const Parameter&, int source, float normalised);
    void clear_all(std::span<const Parameter> neighbours);

    OvrinStorage& storage;
    PlayedValues& played;
};
