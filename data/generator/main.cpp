/*
 * Fills the folder given first with the factory data: computed wavetables, the XML of help
 * addresses, then patches and modulator presets made from the folder of texts given second. The
 * wavetables have to be written before the patches, whose texts load them from there.
 */
#include "patches.h"
#include "sounds.h"

#include <cstdio>
#include <exception>
#include <fstream>

// Writes the factory data that is computed, and what is kept as texts in the folders patches and modulators.
int main(int count, char** arguments)
try {
    if (count != 3) return std::fprintf(stderr, "usage: make_factory_data FOLDER TEXTS\n"), 2;
    const std::filesystem::path folder = std::filesystem::absolute(arguments[1]), texts = arguments[2];
    write_wavetable(folder / "windows.wt", windows());
    for (const FactoryWavetable& wavetable : factory_wavetables()) {
        std::vector<Wave> tables;
        for (int table = 0; table < wavetable.tables; ++table) {
            // Positions are spread evenly with both ends included: five tables get 0, 0.25, 0.5,
            // 0.75 and 1.
            tables.push_back(wavetable.wave(double(table) / (wavetable.tables - 1)));
            even_out(tables.back());
        }
        write_wavetable(folder / "wavetables" / wavetable.category / (wavetable.name + ".wt"), tables);
    }
    std::ofstream file(folder / "paramdocumentation.xml", std::ios::binary);
    // Flushes within the condition, so that an error that shows only when the buffer is emptied is
    // noticed too.
    if (!(file << parameter_documentation() << std::flush))
        throw std::runtime_error("can't write the documentation");
    write_patches(texts / "patches", folder);
    write_modulators(texts / "modulators", folder);
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_factory_data: %s\n", error.what());
    return 1;
}
