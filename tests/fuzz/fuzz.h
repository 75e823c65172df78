#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// What a target defines. The first is libFuzzer's own function, so that a clang build can use that instead.

// Reads the input as the program would; a fault is a crash, a finding of a sanitizer or an abort.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

// Good inputs to start from, the more different the better.
std::vector<std::string> fuzz_seeds();

// For it: what the factory's files of this kind hold, like ".scl".
std::vector<std::string> factory_files(const char* extension);
