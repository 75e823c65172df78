/*
 * Encodes banks of spoken words as streams of bits and prints them as C++ source, together with
 * the glottal pulse. Each sound starts as a stretch with a throat of its own. Neighbours that are
 * alike are then joined until the bank fits into its bytes, and the stretches are written bit by
 * bit. What is left over is filled by sending some silences in a longer form, until the size is
 * exact. If no number of them gives that size, the run ends with an error.
 */
#include "throat.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <exception>
#include <fstream>
#include <stdexcept>

// Writes the words that the synthesizer speaks, as source code.

using namespace quenna::speech_codes;

namespace
{
struct Sound
{
    Moment moment;
    Spectrum wanted; // from the throat
};

// Sounds that share a throat: only their loudness differs.
struct Stretch
{
    std::vector<Sound> sounds;
    Throat throat = straight_throat;
    float misfit = 0.f;  // of all sounds together
    float joining = 0.f; // how much worse it gets when the next one shares its throat

    // Needs at least one sound, as the first one tells the kind of all. Silence keeps the straight
    // throat and a misfit of 0. Others are fitted from the straight throat, whatever comes before
    // them, so that misfits can be compared.
    explicit Stretch(std::vector<Sound> all) : sounds(std::move(all))
    {
        if (is_silent()) return;
        fit_throat(straight_throat);
        for (const Sound& sound : sounds) misfit += ::misfit(sound.wanted, throat);
    }
    bool is_silent() const { return sounds[0].moment.source == Source::silence; }
    bool is_voice() const { return sounds[0].moment.source == Source::voice; }
    int reflections_sent() const { return is_voice() ? reflections : whispered_reflections; }
    // Fits one throat to the mean of what the sounds want, each counting the same.
    void fit_throat(const Throat& before)
    {
        Spectrum average = {};
        for (const Sound& sound : sounds)
            for (int i = 0; i < steps; ++i) average[i] += sound.wanted[i] / float(sounds.size());
        throat = fit(average, reflections_sent(), before);
    }
};
// The joined sounds get a throat fitted anew, so every trial costs a fit. Both sides must have the
// same source.
Stretch operator+(Stretch a, const Stretch& b)
{
    a.sounds.insert(a.sounds.end(), b.sounds.begin(), b.sounds.end());
    return Stretch(std::move(a.sounds));
}
using CodedWord = std::vector<Stretch>;

class BitWriter
{
public:
    // Takes the highest of the count bits first, but fills each byte from its lowest bit up: 0b110
    // in three bits leaves 0b011 in a new byte.
    void write(int value, int count)
    {
        while (count-- > 0) {
            if (place % 8 == 0) bytes.push_back(0);
            bytes.back() |= std::uint8_t((value >> count & 1) << place++ % 8);
        }
    }
    // Bytes are added with their first bit, so this skips what is left of the last one and does
    // nothing if that is full.
    void next_byte() { place = int(8 * bytes.size()); }

    std::vector<std::uint8_t> bytes;

private:
    int place = 0;
};

// quiet_frames: so many silences are sent as a voice that nobody hears, which takes more bits.
std::vector<std::uint8_t> write(std::vector<CodedWord> words, int quiet_frames)
{
    // The words are a copy, because whispered stretches are fitted again below and the caller
    // tries several numbers of quiet frames with the same words.
    BitWriter out;
    for (CodedWord& word : words) {
        Throat throat = straight_throat;
        for (Stretch& stretch : word) {
            if (stretch.is_silent()) {
                // A silence at the end of a word stays short and, as the count is tested second,
                // uses up none of the quiet frames.
                const bool is_sent = &stretch != &word.back() && quiet_frames-- > 0;
                out.write(is_sent ? 1 : 0, loudness_bits);
                // The leading 1 is the bit for a repeated throat, so no reflections follow and the
                // throat stays as it was.
                if (is_sent) out.write(0b1'000001, 1 + voice_bits);
                continue;
            }
            if (!stretch.is_voice()) stretch.fit_throat(throat); // a part of it is still there
            throat = stretch.throat;
            for (const Sound& sound : stretch.sounds) {
                const bool is_first = &sound == &stretch.sounds.front();
                // Depends on the throat, so it can be worked out only after the fit above.
                out.write(loudness_code(sound.moment, throat), loudness_bits);
                out.write(is_first ? 0 : 1, 1);
                out.write(stretch.is_voice() ? 1 : 0, voice_bits);
                // Only the first sound of a stretch brings reflections; the 0 written before its
                // voice code tells so, and later sounds have a 1 there.
                for (int i = 0; is_first && i < stretch.reflections_sent(); ++i)
                    out.write(throat[i], reflection[i].bits);
            }
        }
        out.write(end_of_word, loudness_bits);
        out.next_byte();
    }
    return out.bytes;
}

int bytes_of(const CodedWord& word)
{
    // Counts what write puts out without quiet frames, so the two must change together. It begins
    // with the end mark and rounds up to whole bytes: 17 bits take 3.
    int bits = loudness_bits;
    for (const Stretch& stretch : word) {
        if (stretch.is_silent()) {
            bits += loudness_bits;
            continue;
        }
        bits += int(stretch.sounds.size()) * (loudness_bits + 1 + voice_bits);
        for (int i = 0; i < stretch.reflections_sent(); ++i) bits += reflection[i].bits;
    }
    return (bits + 7) / 8;
}

// Works out how much the misfit grows if this stretch and the next share a throat. The last
// stretch, silences and neighbours with different sources get a value so high that any real pair
// is chosen before them.
void look_at_next(CodedWord& word, std::size_t place)
{
    constexpr float never = 1e9f;
    Stretch& stretch = word[place];
    stretch.joining = never;
    if (place + 1 == word.size() || stretch.is_silent()) return;
    const Stretch& next = word[place + 1];
    if (next.sounds[0].moment.source == stretch.sounds[0].moment.source)
        stretch.joining = (stretch + next).misfit - stretch.misfit - next.misfit;
}

// Lets the neighbours that are most alike share a throat, until a bank fits into its bytes.
void join_neighbours(std::vector<CodedWord>& words, int bytes)
{
    int size = 0;
    for (CodedWord& word : words) {
        size += bytes_of(word);
        for (std::size_t i = 0; i < word.size(); ++i) look_at_next(word, i);
    }
    while (size > bytes) {
        const auto cheapest = [](CodedWord& word) {
            return std::ranges::min_element(word, {}, &Stretch::joining);
        };
        // Finds the word with the cheapest pair of the whole bank, so each turn gives up as little
        // likeness as possible.
        CodedWord& word =
            *std::ranges::min_element(words, {}, [&](CodedWord& w) { return cheapest(w)->joining; });
        const auto stretch = cheapest(word);
        const auto place = std::size_t(stretch - word.begin());
        // The word's bytes are taken off before the change and added again after it, which keeps
        // the sum right without counting the whole bank.
        size -= bytes_of(word);
        *stretch = *stretch + stretch[1];
        word.erase(stretch + 1);
        size += bytes_of(word);
        // Only the joined stretch and the one before it have a new neighbour, so the other values
        // still hold.
        look_at_next(word, place);
        if (place > 0) look_at_next(word, place - 1);
    }
}

std::vector<std::uint8_t> encode(const WordBank& bank)
{
    std::vector<CodedWord> words;
    for (const auto& moments : pronounce(bank)) {
        CodedWord& word = words.emplace_back();
        for (const Moment& moment : moments) word.push_back(Stretch({{moment, wanted_from_throat(moment)}}));
    }
    join_neighbours(words, bank.bytes);
    // Each quiet frame adds 1 + voice_bits bits, so the size grows in small steps until it meets
    // the bank's bytes.
    for (int quiet_frames = 0; quiet_frames < bank.frames; ++quiet_frames) {
        const auto bytes = write(words, quiet_frames);
        if (bytes.size() == std::size_t(bank.bytes)) return bytes;
    }
    throw std::runtime_error("the bank of \"" + bank.words[0].name + "\" is too short for its bytes");
}

template <class Values> void print(std::ofstream& out, const char* declaration, const Values& values)
{
    out << declaration << " = {";
    // Converted to int, since the stream would write values of eight bits as characters.
    for (std::size_t i = 0; i < values.size(); ++i)
        out << (i % 24 == 0 ? "\n    " : " ") << int(values[i]) << ',';
    out << "\n};\n";
}
}

int main(int count, char** arguments)
try {
    if (count != 2) return std::fprintf(stderr, "usage: make_speech SOURCE-FILE\n"), 2;
    std::ofstream out(arguments[1], std::ios::binary);
    out << "#include \"common/oscillators/engines/speech_data.h\"\n\nnamespace quenna\n{\n";
    print(out, "const std::int8_t glottal_pulse[pulse_length]", glottal_pulse());
    std::string banks;
    for (const WordBank& bank : word_banks()) {
        // Numbers the bank by its place, which needs word_banks() to give the same array at each
        // call.
        const std::string name = "bank_" + std::to_string(&bank - word_banks().data());
        print(out, ("static constexpr std::uint8_t " + name + "[]").c_str(), encode(bank));
        banks += (banks.empty() ? "" : ", ") + name;
    }
    out << "constinit const std::span<const std::uint8_t> coded_words[word_banks] = {" << banks << "};\n}\n";
    // Flushed here, so that a failed write ends in an error and not in a cut file that passes for
    // whole.
    if (!out.flush()) throw std::runtime_error(std::string("can't write ") + arguments[1]);
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_speech: %s\n", error.what());
    return 1;
}
