/*
 * Runs a fuzz target without an outside fuzzing engine. With file names as arguments it runs those
 * files; otherwise it runs the seeds and then changed copies of them until the time is up. Each
 * input is kept in a global before it runs, so that the handlers for crashes and the check for
 * slow inputs can write it to a file.
 */
#include "fuzz.h"
#include "platform/files.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <iterator>
#include <random>

// Known to programs that were built with a sanitizer.
extern "C" __attribute__((weak)) void __sanitizer_set_death_callback(void (*)());

namespace
{
using Clock = std::chrono::steady_clock;

constexpr double slow_input = 5.; // seconds of work; a musician would call it hanging

// Globals, because signal handlers and the sanitizer's callback are given no input to save.
std::string current_input;
std::string crash_file;

void keep_input()
{
    std::ofstream(crash_file, std::ios::binary) << current_input;
    std::fprintf(stderr, "The input is in %s\n", crash_file.c_str());
}

void keep_input_of_signal(int signal)
{
    // With the default action back in place, raising the signal again ends the process the way the
    // crash would have, and a second crash while saving does not come back here.
    std::signal(signal, SIG_DFL);
    keep_input();
    std::raise(signal);
}

void keep_inputs_of_crashes()
{
    // The weak symbol is null in a program built without a sanitizer.
    if (__sanitizer_set_death_callback) __sanitizer_set_death_callback(keep_input);
    for (int signal : {SIGSEGV, SIGFPE, SIGILL, SIGABRT}) std::signal(signal, keep_input_of_signal);
}

// Changes inputs the way that damage and malice do.
class Mutator
{
public:
    // Keeps a reference: the seeds must outlive the mutator, and there must be at least one. The
    // same seeds and number give the same series of inputs.
    Mutator(const std::vector<std::string>& seeds, unsigned seed) : seeds(seeds), engine(seed) {}

    std::string next()
    {
        std::string input = any_seed();
        const bool keep_structure = below(2); // most readers give up early on a broken one
        // 1, 2, 4, 8, 16 or 32 changes, so light damage is as frequent as heavy.
        for (int changes = 1 << below(6); changes > 0; --changes)
            if (keep_structure)
                change_written_number(input, below(input.size()));
            else
                change(input);
        return input;
    }

private:
    // Gives 0 for a count of 0, which lets the changes below work on an empty input.
    std::size_t below(std::size_t count) { return count ? engine() % count : 0; }
    const std::string& any_seed() { return seeds[below(seeds.size())]; }

    void change(std::string& input)
    {
        const std::size_t at = below(input.size());
        // The limit is a power of two from 1 to 2048, drawn first, so short pieces are far more
        // frequent than long ones.
        const std::size_t length = below(std::size_t(1) << below(12));
        // 6 and 7 fall to the default, which gives written numbers two chances in eight.
        switch (below(8)) {
        case 0: // one bit
            if (!input.empty()) input[at] ^= char(1 << below(8));
            break;
        case 1:
            if (!input.empty()) input[at] = char(engine());
            break;
        case 2:
            input.erase(at, length);
            break;
        case 3: // a piece twice, or another one's
            input.insert(at, any_piece(length));
            break;
        case 4:
            input.replace(at, length, any_piece(length));
            break;
        case 5:
            change_binary_number(input, at);
            break;
        default:
            change_written_number(input, at);
        }
    }

    std::string any_piece(std::size_t length)
    {
        const std::string& from = any_seed();
        return from.substr(below(from.size()), length);
    }

    void change_binary_number(std::string& input, std::size_t at)
    {
        const std::uint32_t numbers[] = {0,      1,      0x7f,       0x80,       0xff,      0x7fff,
                                         0x8000, 0xffff, 0x7fffffff, 0x80000000, 0xffffffff};
        const std::uint32_t number = numbers[below(std::size(numbers))];
        // Numbers in binary data often lie at multiples of four. One, two or four bytes are then
        // overwritten, and nothing if they would reach past the end.
        at &= ~std::size_t(3);
        const std::size_t size = std::size_t(1) << below(3);
        if (at + size <= input.size()) std::memcpy(input.data() + at, &number, size);
    }

    // Replaces the first run of digits at or after the given place, or changes nothing if there is
    // none. A place inside a number keeps the digits before it: 250 hit at the 5 can become 2128.
    // A sign before the digits stays as well.
    void change_written_number(std::string& input, std::size_t at)
    {
        static const char* const numbers[] = {"0",           "-1",         "1",   "16",       "127",
                                              "128",         "129",        "512", "65536",    "2147483647",
                                              "-2147483648", "4294967296", "1e9", "-1e38",    "1e39",
                                              "1e-40",       "inf",        "nan", "0.999999", ""};
        constexpr char digits[] = "0123456789";
        const std::size_t begin = input.find_first_of(digits, at);
        if (begin == input.npos) return;
        // A number at the very end has nothing behind it; find_first_not_of then gives npos, which
        // the minimum turns into the size.
        const std::size_t end = std::min(input.find_first_not_of(digits, begin), input.size());
        input.replace(begin, end - begin, numbers[below(std::size(numbers))]);
    }

    const std::vector<std::string>& seeds;
    std::mt19937 engine;
};

void run(const std::string& input)
{
    current_input = input;
    // std::clock counts the processor time of this program, so waiting does not make an input
    // slow.
    const std::clock_t start = std::clock(); // other programs may keep the machine busy
    LLVMFuzzerTestOneInput(reinterpret_cast<const std::uint8_t*>(input.data()), input.size());
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    if (seconds < slow_input) return;
    std::fprintf(stderr, "An input of %zu bytes took %.1f s\n", input.size(), seconds);
    keep_input();
    std::exit(1);
}

void search(double seconds, unsigned seed)
{
    // The seed is printed so that a search can be repeated with it.
    std::fprintf(stderr, "Searching for %g s with --seed %u\n", seconds, seed);
    const std::vector<std::string> seeds = fuzz_seeds();
    // Unchanged seeds go first: if one of them fails, damage to the data is not the reason.
    for (const std::string& input : seeds) run(input);

    Mutator mutator(seeds, seed);
    const auto end = Clock::now() + std::chrono::duration<double>(seconds);
    std::size_t count = 0;
    for (; Clock::now() < end; ++count) run(mutator.next());
    std::fprintf(stderr, "%zu inputs did no harm\n", count);
}
}

std::vector<std::string> factory_files(const char* extension)
{
    std::vector<std::string> files;
    // The extension is compared with its dot, as std::filesystem returns it.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(FACTORY_DATA))
        if (entry.path().extension() == extension) files.push_back(platform::read_text(entry.path()).value());
    return files;
}

int main(int argc, char** argv)
{
    const std::string program = argv[0];
    // Without a slash find_last_of gives npos, and adding 1 wraps to 0, which keeps the whole
    // name. build/bank_fuzz becomes bank_fuzz.crash in the working directory. The name must be set
    // before the handlers are, since they write to it.
    crash_file = program.substr(program.find_last_of("/\\") + 1) + ".crash";
    keep_inputs_of_crashes();
    if (!std::freopen("/dev/null", "w", stdout)) return 1; // readers grumble there about every bad input

    double seconds = 5.;
    unsigned seed = std::random_device()();
    bool given_files = false;
    for (int i = 1; i < argc; ++i) {
        const std::string argument = argv[i];
        if (argument == "--seconds" && i + 1 < argc) {
            seconds = std::atof(argv[++i]);
        }
        else if (argument == "--seed" && i + 1 < argc) {
            seed = unsigned(std::strtoul(argv[++i], nullptr, 10));
        }
        else {
            given_files = true;
            std::ifstream file(argument, std::ios::binary);
            // Files run as soon as they are read, in the order given, and a single one is enough
            // to leave out the search.
            run({std::istreambuf_iterator<char>(file), {}});
        }
    }
    if (!given_files) search(seconds, seed);
}
