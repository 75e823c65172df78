#pragma once

#include <vector>

class OvrinStorage;

// The wave of an oscillator without modulation, with as many points as its picture has room for: four for
// each pixel at 100 %. It is what the oscillator renders. Nothing when there is nothing to see.
std::vector<float> draw_oscillator(OvrinStorage&, int scene, int oscillator, int width);
