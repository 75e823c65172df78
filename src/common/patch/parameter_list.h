#pragma once

class OvrinPatch;
class ParameterContext;

// Describes every parameter of a new patch and fills its list: the order gives the ids.
void build_parameter_list(OvrinPatch&, ParameterContext*);
