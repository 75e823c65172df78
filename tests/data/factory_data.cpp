/*
 * Tests the factory data: grain windows, wavetables, tunings, the wavetable a new oscillator
 * starts with, and the menus of the configuration. The files are read through the program's own
 * loaders and the results are checked for levels, offsets, names and numbers, so a failure can
 * come from a file or from its loader.
 */
#include "../support/temporary_folder.h"
#include "common/base/xml.h"
#include "common/storage/factory_configuration.h"
#include "common/storage/storage.h"
#include "common/tuning/tunings.h"
#include "common/wavetable/wavetable_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

namespace fs = std::filesystem;

namespace
{
const fs::path data = FACTORY_DATA;

// Fills an argument instead of returning a wavetable because ASSERT_TRUE needs a void function. A
// failure leaves only load; the calling test runs on.
void load(const fs::path& path, Wavetable& wavetable)
{
    const WavetableFile file = read_wavetable_file(path);
    ASSERT_TRUE(wavetable.build_from_data(file.samples, file.header, file.append_silence))
        << path << file.error;
}

std::vector<fs::path> files_in(const char* folder)
{
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(data / folder))
        if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
}
}

TEST(FactoryData, GrainsBeginAndEndInSilence)
{
    Wavetable windows;
    load(data / "windows.wt", windows);
    ASSERT_EQ(windows.n_tables, 9);
    for (int window = 0; window < 9; ++window) {
        const std::int16_t* const samples = windows.table_i16(0, window) + Wavetable::padding;
        const int peak = *std::max_element(samples, samples + windows.size);
        EXPECT_NEAR(peak, 16384, 16) << window;
        // Its peak is checked above, but a rectangle neither begins nor ends in silence.
        if (window == 8) continue; // the rectangle
        EXPECT_EQ(samples[0], 0) << window;
        EXPECT_LT(samples[windows.size - 1], 16384 / 256) << window;
    }
}

TEST(FactoryData, WavetablesAreCyclesOfLikeLevelWithoutOffset)
{
    const auto files = files_in("wavetables");
    // Keeps the loop below from passing merely because the folder is empty.
    EXPECT_GE(files.size(), 12u);
    for (const fs::path& path : files) {
        Wavetable wavetable;
        load(path, wavetable);
        for (int table = 0; table < wavetable.n_tables; ++table) {
            const float* const samples = wavetable.table_f32(0, table);
            double sum = 0., power = 0., peak = 0.;
            for (int i = 0; i < wavetable.size; ++i) {
                // The mean of the samples is the offset. The mean of their squares gives the
                // level, whose root has to exceed 0.15, about 16 dB below full scale.
                sum += samples[i] / wavetable.size;
                power += samples[i] * samples[i] / wavetable.size;
                peak = std::max<double>(peak, std::abs(samples[i]));
            }
            EXPECT_NEAR(sum, 0., 1e-3) << path << table;
            EXPECT_GT(std::sqrt(power), 0.15) << path << table;
            EXPECT_LE(peak, 1.) << path << table;
        }
    }
}

TEST(FactoryData, ScalesAndMappingsCanBePlayed)
{
    // Reading and building both happen inside the check, so an exception from either is reported
    // with the path and the loop goes on.
    for (const fs::path& path : files_in("tuning-library/SCL"))
        EXPECT_NO_THROW(Tunings::Tuning(Tunings::read_scl_file(path.string()), {})) << path;
    for (const fs::path& path : files_in("tuning-library/KBM Concert Pitch"))
        EXPECT_NO_THROW(
            Tunings::Tuning(Tunings::even_temperament_12_scale(), Tunings::read_kbm_file(path.string())))
            << path;
}

TEST(FactoryData, ANewOscillatorPlaysTheFirstWavetableOfTheMenu)
{
    // Declared before storage, so the folder outlives it.
    const TemporaryFolder user;
    OvrinStorage storage({FACTORY_DATA, user.path().string()});
    OscillatorStorage& osc = storage.get_patch().scene[0].osc[0];
    osc.request_type(ot_wavetable);
    // The name below is read only after the requested load is finished.
    storage.finish_wavetable_loads();
    EXPECT_FALSE(storage.messages.take());
    EXPECT_STREQ(osc.wavetable_display_name, "Classic Shapes");
}

TEST(FactoryData, MenusNameEveryTypeOnce)
{
    FactoryConfiguration configuration;
    Messages messages;
    configuration.load(FACTORY_DATA, messages);
    configuration.load_documentation(FACTORY_DATA, messages);
    EXPECT_FALSE(messages.take());

    for (const auto& [name, last] : {std::pair("osc", 11), std::pair("fx", 24)}) {
        std::set<int> types;
        for (const TiXmlElement& type : xml::children(*configuration.get_snapshot_section(name), "type")) {
            const int number = xml::int_attribute(type, "i").value();
            EXPECT_TRUE(types.insert(number).second) << name << number;
            EXPECT_NE(xml::text_attribute(type, "name"), "");
            const bool is_off = std::string(name) == "fx" && number == 0;
            // Compares both ways: effect type 0, which is off, must have no snapshot, and the
            // other types need at least one.
            EXPECT_EQ(xml::child(type, "snapshot") == nullptr, is_off) << name << number; // to step through
        }
        // Twelve different numbers whose greatest is 11 can only be 0 to 11, as long as none is
        // negative, so this and the next check rule out gaps.
        EXPECT_EQ(int(types.size()), last + 1);
        EXPECT_EQ(*types.rbegin(), last);
    }
    EXPECT_EQ(configuration.help_url_for_special_key["tun-menu"], "#tuning");
    // The extra parentheses keep the macro from splitting its arguments at the comma inside the
    // braces.
    EXPECT_EQ((configuration.help_url_for_parameter_and_type[{"fx.param_12", 24}]), "#fx-treemonster");
}
