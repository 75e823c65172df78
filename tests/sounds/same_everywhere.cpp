// Plays every factory patch with the same chance, writes what was heard, and says how much of it differs from
// what this program wrote on another system: same_everywhere OUTPUT [FROM_ANOTHER_SYSTEM]
#include "common/storage/file_list.h"
#include "listener.h"

#include <cstdio>

static double difference(const std::vector<float>& heard, const std::vector<float>& elsewhere)
{
    double power = 0., other = 0.;
    for (std::size_t i = 0; i < heard.size(); ++i) {
        power += std::pow(elsewhere[i], 2.);
        other += std::pow(double(heard[i]) - elsewhere[i], 2.);
    }
    return 10. * std::log10(other / power + 1e-20);
}

int main(int argc, char** argv)
{
    if (argc < 2) return 2;
    std::ofstream file(argv[1], std::ios::binary);
    std::ifstream elsewhere(argc > 2 ? argv[2] : "", std::ios::binary);

    Listener listener(FACTORY_DATA);
    const auto patches = listener.synth->storage.patch_list();
    bool same = true;
    for (std::size_t i = 0; i < patches->entries.size(); ++i) {
        listener.choose(int(i));
        std::vector<float> heard = listener.play({{48, 100}, {55, 90}, {64, 110}}, 1.5, 0.5).left;
        const auto bytes = std::streamsize(heard.size() * sizeof(float));
        file.write(reinterpret_cast<const char*>(heard.data()), bytes);
        if (argc == 2) continue;

        std::vector<float> other(heard.size());
        elsewhere.read(reinterpret_cast<char*>(other.data()), bytes);
        const double decibels = difference(heard, other);
        std::printf("%-20s %6.0f dB\n", patches->entries[i].name.c_str(), decibels);
        same &= decibels < -100.;
    }
    return file.flush() && (argc == 2 || elsewhere) && same ? 0 : 1;
}
