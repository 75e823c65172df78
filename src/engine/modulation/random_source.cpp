/*
 * Gives each new random source a seed from std::random_device.
 */
#include "engine/modulation/random_source.h"

#include <random>

RandomModulationSource::RandomModulationSource(float low) : low(low), random(std::random_device()()) {}
