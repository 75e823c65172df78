#pragma once

#include "wave.h"

#include <string>
#include <vector>

struct FactoryWavetable
{
    std::string category, name;
    int tables;
    std::function<Wave(double position)> wave; // from the first table, 0, to the last, 1
};
const std::vector<FactoryWavetable>& factory_wavetables();

std::vector<Wave> windows();

// The help address of everything that has one, as paramdocumentation.xml.
std::string parameter_documentation();
