/*
 * Makes input that is mostly well formed but extreme: tuning files as text, and saved projects
 * with altered values or bytes. Each choice comes from the Dice passed in, so the same seed gives
 * the same input again.
 */
#include "odd_things.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

std::string odd_scale(Dice& dice)
{
    static const char* const favourites[] = {
        "two tones, the higher one first\n 2\n 3/1\n 2/1\n",
        "five wide steps\n 5\n 240.\n 480.\n 720.\n 960.\n 2/1\n",
        "seven steps\n 7\n 171.4\n 342.9\n 514.3\n 685.7\n 857.1\n 1028.6\n 2/1\n",
        "tiny\n 1\n 0.001\n",
        "no step at all\n 1\n 1/1\n",
        "an octave for each key\n 1\n 2/1\n",
        "far beyond hearing\n 2\n 100000.\n -50000.\n",
    };
    if (dice.one_in(2)) return dice.any(favourites);
    const int tones = dice.from(1, 60);
    std::string text = "random\n " + std::to_string(tones) + "\n";
    // The tones divide 1200 cents evenly in whole numbers: of 7 tones the first is 171 and the
    // last 1200. About one in ten is anything up to 5000 cents either way. The dot marks cents;
    // without it a .scl file would mean the ratio 1200/1.
    for (int tone = 1; tone <= tones; ++tone)
        text += " " + std::to_string(dice.one_in(10) ? dice.from(-5000, 5000) : 1200 * tone / tones) + ".\n";
    return text;
}

std::string odd_keyboard_mapping(Dice& dice)
{
    constexpr const char* frequencies[] = {"440.0", "440.0", "261.62", "0.01", "20000.0"};
    const int size = dice.below(20);
    // A .kbm file goes by position: size, first and last key, middle key, reference key, then its
    // frequency and the degree of the octave. After these come exactly size entries, where x is a
    // key without a tone.
    const int numbers[] = {size, dice.one_in(3) ? dice.below(128) : 0, 127, dice.below(128), dice.below(128)};
    std::string text;
    for (const int number : numbers) text += std::to_string(number) + "\n";
    text += std::string(dice.any(frequencies)) + "\n" + std::to_string(dice.below(13)) + "\n";
    for (int i = 0; i < size; ++i) text += dice.one_in(3) ? "x\n" : std::to_string(dice.below(13)) + "\n";
    return text;
}

std::vector<std::byte> with_odd_numbers(const std::vector<std::byte>& project, Dice& dice)
{
    // The header tells how long the text behind it is.
    constexpr std::size_t header_size = 32, place_of_size = 4;
    std::string all(reinterpret_cast<const char*>(project.data()), project.size());
    std::uint32_t size;
    std::memcpy(&size, &all[place_of_size], sizeof size);
    std::string text = all.substr(header_size, size);

    constexpr const char* numbers[] = {"0",    "1",    "-1",    "0.5",  "3",     "16",  "19",        "100",
                                       "-100", "1000", "1e4",   "1e6",  "-1e6",  "1e9", "1e38",      "-1e38",
                                       "1e39", "nan",  "1e-40", "-0.0", "65536", "inf", "2147483647"};
    // One to 32 attempts; those that start behind the last value find nothing and are skipped.
    for (int changes = 1 << dice.below(6); changes > 0; --changes) {
        const std::size_t begin = text.find("=\"", std::size_t(dice.below(int(text.size()))));
        if (begin == text.npos) continue;
        const std::size_t number = begin + 2, end = std::min(text.find('"', number), text.size());
        // Values without a digit, such as plain words, stay. In a="12" the number begins at 3 and
        // ends at 5.
        if (text.find_first_of("0123456789", number) < end)
            text.replace(number, end - number, dice.any(numbers));
    }

    // Needs the old size to cut out the old text, so size changes only afterwards. What follows
    // the text just moves along.
    all.replace(header_size, size, text);
    size = std::uint32_t(text.size());
    std::memcpy(&all[place_of_size], &size, sizeof size);
    const auto* bytes = reinterpret_cast<const std::byte*>(all.data());
    return {bytes, bytes + all.size()};
}

void damage(std::span<std::byte> file, Dice& dice)
{
    for (int i = file.empty() ? 0 : dice.below(20); i > 0; --i)
        file[std::size_t(dice.below(int(file.size())))] = std::byte(dice.below(256));
}
