#include "sounds.h"

#include <cstdio>
#include <exception>
#include <fstream>

// Writes the factory data that is computed: make_factory_data FOLDER
int main(int count, char** arguments)
try {
    if (count != 2) return std::fprintf(stderr, "usage: make_factory_data FOLDER\n"), 2;
    const std::filesystem::path folder = arguments[1];
    write_wavetable(folder / "windows.wt", windows());
    for (const FactoryWavetable& wavetable : factory_wavetables()) {
        std::vector<Wave> tables;
        for (int table = 0; table < wavetable.tables; ++table) {
            tables.push_back(wavetable.wave(double(table) / (wavetable.tables - 1)));
            even_out(tables.back());
        }
        write_wavetable(folder / "wavetables" / wavetable.category / (wavetable.name + ".wt"), tables);
    }
    std::ofstream file(folder / "paramdocumentation.xml", std::ios::binary);
    if (!(file << parameter_documentation() << std::flush))
        throw std::runtime_error("can't write the documentation");
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_factory_data: %s\n", error.what());
    return 1;
}
