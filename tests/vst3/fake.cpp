/*
 * Defines the flag weakly, so that a regular definition wins.
 */
#include "common/parameters/parameter.h"
__attribute__((weak)) std::atomic<bool> parameter_names_changed{false};
