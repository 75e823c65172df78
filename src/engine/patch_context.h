#pragma once

class OvrinStorage;

// What patches and projects bring beside the sound. Each function moves it between the patch's records and
// the storage, which plays with it; the patch's are under the patch_mutex.

// Where macros and modulation wheels stand. Applied while no audio runs.
void store_performance_state(OvrinStorage&);
void apply_performance_state(OvrinStorage&);

// The tuning of a patch. False when the user has to be asked, whose own it would change.
bool restore_patch_tuning(OvrinStorage&);
void apply_patch_tuning(OvrinStorage&, const char* error_title);

// What a project keeps of the instrument: MPE, learned controllers and the tuning.
void store_project_settings(OvrinStorage&);
void apply_project_settings(OvrinStorage&);
void restore_project_tuning(OvrinStorage&);
