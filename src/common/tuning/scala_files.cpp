/*
 * Turns Scala texts into Scale and KeyboardMapping records and writes a few such texts itself.
 * Both stream readers take one line at a time, keep it in raw_text, skip comments and step through
 * the expected fields in a fixed order; a text that ends too early or holds a wrong value ends in
 * a TuningError. Strings and files go through the same two readers and only add a name. The
 * built-in scale and the generated mapping are parsed from text too, so they pass the same checks.
 */
#include "common/base/numbers.h"
#include "common/tuning/tunings.h"
#include "platform/files.h"

#include <cmath>
#include <limits>
#include <sstream>

namespace Tunings
{
namespace
{
constexpr int most_notes = 100000; // far beyond every scale; a wrong file must not fill the memory

// Lines end at LF, CR or CR LF.
bool read_line(std::istream& in, std::string& line)
{
    constexpr int end = std::istream::traits_type::eof();
    line.clear();
    int character = in.get();
    // False only when nothing at all is left: a last line without a line end still counts, and an
    // empty line is a line.
    if (character == end) return false;
    for (; character != end && character != '\n' && character != '\r'; character = in.get())
        line += char(character);
    // The LF of a CR LF would otherwise be read as an empty line, which a mapping refuses and a
    // scale could take for its description.
    if (character == '\r' && in.peek() == '\n') in.get();
    return true;
}

int leading_int(const std::string& text)
{
    // A text without a number counts as 0, which the checks on note counts and ratios then refuse.
    return read_int(text).value_or(0);
}

bool is_comment(const std::string& line)
{
    return line.starts_with('!');
}

// The stream reader is passed in, so that scales and mappings share the opening, the error message
// and the naming.
template <class Record> Record read_file(const std::string& path, Record (*read)(std::istream&))
{
    const auto text = platform::read_text(platform::path_from_utf8(path));
    if (!text) throw TuningError("Unable to open file '" + path + "'");
    std::istringstream in(*text);
    Record record = read(in);
    record.name = path;
    return record;
}

[[noreturn]] void refuse_line(int number, const std::string& line, char bad)
{
    // A bad character of '\0' means that there is none to show, as for an empty line; the number
    // after the slash is the character's code, 97 for an a.
    throw TuningError("Invalid line " + std::to_string(number) + ". line='" + line + "'. Bad character is '" +
                      (bad ? std::string(1, bad) : "") + "/" + std::to_string(int(bad)) + "'");
}

// Mappings hold plain numbers only.
void check_mapping_line(int number, const std::string& line)
{
    if (line.empty()) refuse_line(number, line, '\0');
    // There is no minus sign among these, so a negative number is refused; -1 comes only from an
    // x, which doesn't get here.
    const auto bad = line.find_first_not_of(" 0123456789.");
    if (bad != line.npos) refuse_line(number, line, line[bad]);
    // Too large for the int that the line is read into, such as 3000000000.
    if (read_float(line).value_or(0.) > std::numeric_limits<int>::max()) refuse_line(number, line, line[0]);
}
}

double text_to_double(const std::string& text)
{
    const double number = read_float(text).value_or(0.);
    return std::isfinite(number) ? number : 0.;
}

Tone tone_from_string(const std::string& line, int line_number)
{
    const auto refuse = [&] {
        throw TuningError("Invalid tone in SCL file." +
                          (line_number >= 0 ? "Line " + std::to_string(line_number) + "." : "") +
                          " Line is '" + line + "'.");
    };
    Tone tone;
    tone.text = line;
    if (line.find('.') != line.npos) {
        tone.kind = 0;
        tone.cents = text_to_double(line);
        if (std::abs(tone.cents) > 1e6) refuse(); // hundreds of octaves
    }
    else {
        const auto slash = line.find('/');
        tone.ratio_numerator = leading_int(line.substr(0, slash));
        // A number alone is a ratio to 1: 2 means 2/1, an octave.
        tone.ratio_denominator = slash == line.npos ? 1 : leading_int(line.substr(slash + 1));
        // Zeros must end here, before the division and the logarithm.
        if (tone.ratio_numerator <= 0 || tone.ratio_denominator <= 0) refuse();
        tone.cents = 1200. * std::log2(double(tone.ratio_numerator) / tone.ratio_denominator);
    }
    tone.value = tone.cents / 1200. + 1.;
    return tone;
}

Scale read_scl_stream(std::istream& in)
{
    // The order matters: the check after the loop compares with it.
    enum
    {
        description,
        count,
        notes,
        done
    } expected = description;
    Scale scale;
    std::string line;
    for (int number = 1; read_line(in, line); ++number) {
        // Comments are kept as well, and every line end becomes LF.
        scale.raw_text += line + "\n";
        if (is_comment(line)) continue;
        switch (expected) {
        case description:
            scale.description = line;
            expected = count;
            break;
        case count:
            scale.note_count = leading_int(line);
            if (scale.note_count <= 0 || scale.note_count > most_notes)
                throw TuningError("Invalid SCL note count.");
            expected = notes;
            break;
        case notes:
            // Blank lines between notes don't count as notes; a blank line in place of the count
            // is refused.
            if (line.empty()) break;
            scale.tones.push_back(tone_from_string(line, number));
            if (int(scale.tones.size()) == scale.note_count) expected = done;
            break;
        // What follows the last note is kept in raw_text but never interpreted.
        case done:
            break;
        }
    }
    if (expected < notes) throw TuningError("Incomplete SCL file. Found no notes section in the file.");
    if (expected != done)
        throw TuningError("Read fewer notes than count in file. Count = " + std::to_string(scale.note_count) +
                          " notes. Array size = " + std::to_string(scale.tones.size()));
    return scale;
}

KeyboardMapping read_kbm_stream(std::istream& in)
{
    enum
    {
        size,
        first,
        last,
        middle,
        reference,
        frequency,
        octave,
        keys,
        done
    };
    // An int rather than the enum, so that the switch can increment it.
    int expected = size;
    KeyboardMapping mapping;
    // The constructor has put the text of the default mapping in here.
    mapping.raw_text.clear();
    std::string line;
    for (int number = 1; read_line(in, line); ++number) {
        mapping.raw_text += line + "\n";
        if (is_comment(line) || expected == done) continue;
        const bool unmapped = line == "x";
        if (!unmapped) check_mapping_line(number, line);
        const int value = unmapped ? -1 : leading_int(line);

        // Moves on to the next field before the case runs; the last two cases correct it where the
        // order isn't simply the next one.
        switch (expected++) {
        case size:
            mapping.map_size = value;
            break;
        case first:
            mapping.first_midi_note = value;
            break;
        case last:
            mapping.last_midi_note = value;
            break;
        case middle:
            mapping.middle_note = value;
            break;
        case reference:
            mapping.reference_note = value;
            break;
        case frequency:
            mapping.reference_frequency = text_to_double(line);
            // Tuning takes the logarithm of the reference pitch, so it must be above zero.
            if (mapping.reference_frequency <= 0.) refuse_line(number, line, line[0]);
            mapping.reference_pitch = mapping.reference_frequency / midi_0_frequency;
            break;
        case octave:
            mapping.formal_octave_degree = value;
            // A map of size 0 lists no keys, so the rest is not read.
            if (mapping.map_size == 0) expected = done;
            break;
        case keys:
            mapping.keys.push_back(value);
            // Stays with the keys until all are there. With a map size of 3, the first two keys
            // set this back and the third leaves it at done.
            if (int(mapping.keys.size()) != mapping.map_size) expected = keys;
            break;
        }
    }
    // Below keys, a header field is still outstanding; a short list of keys is caught by the next
    // check.
    if (expected < keys) throw TuningError("Incomplete KBM file. Unable to get to keys section of file.");
    if (int(mapping.keys.size()) != mapping.map_size)
        throw TuningError("Different number of keys than mapping file indicates. Count is " +
                          std::to_string(mapping.map_size) + " and we parsed " +
                          std::to_string(mapping.keys.size()) + " keys.");
    return mapping;
}

Scale parse_scl_text(const std::string& text)
{
    std::istringstream in(text);
    Scale scale = read_scl_stream(in);
    scale.name = "Scale from patch";
    return scale;
}

KeyboardMapping parse_kbm_text(const std::string& text)
{
    std::istringstream in(text);
    KeyboardMapping mapping = read_kbm_stream(in);
    mapping.name = "Mapping from patch";
    return mapping;
}

Scale read_scl_file(const std::string& path)
{
    return read_file(path, read_scl_stream);
}

KeyboardMapping read_kbm_file(const std::string& path)
{
    return read_file(path, read_kbm_stream);
}

Scale even_temperament_12_scale()
{
    // The text must begin on the line of the opening quote: a line break before it would be read
    // as an empty description. The last tone, 2/1, is the period.
    return parse_scl_text(R"(! 12 Tone Equal Temperament.scl
!
12 Tone Equal Temperament | ED2-12 - Equal division of harmonic 2 into 12 parts
 12
!
 100.00000
 200.00000
 300.00000
 400.00000
 500.00000
 600.00000
 700.00000
 800.00000
 900.00000
 1000.00000
 1100.00000
 2/1
)");
}

// Writes the default member values as a mapping text, so that raw_text agrees with them. The order
// is the one that read_kbm_stream expects, and no keys follow because map_size is 0.
KeyboardMapping::KeyboardMapping()
{
    raw_text = "! Default KBM file\n";
    for (int value : {map_size, first_midi_note, last_midi_note, middle_note, reference_note})
        raw_text += std::to_string(value) + "\n";
    raw_text += general_text(reference_frequency) + "\n" + std::to_string(formal_octave_degree) + "\n";
}

// Goes through the parser, so that raw_text and reference_pitch are filled as for a file. Its
// checks apply too: a negative note or a frequency of zero throws a TuningError.
KeyboardMapping mapping_for_note_frequency(int middle_note, int reference_note, double frequency)
{
    const std::string middle = std::to_string(middle_note), reference = std::to_string(reference_note);
    const std::string hertz = general_text(frequency);
    return parse_kbm_text("! Automatically generated mapping, tuning note " + reference + " to " + hertz +
                          " Hz\n" +
                          "!\n"
                          "! Size of map\n"
                          "0\n"
                          "! First and last MIDI notes to map - map the entire keyboard\n"
                          "0\n"
                          "127\n"
                          "! Middle note where the first entry in the scale is mapped.\n" +
                          middle + "\n" + "! Reference note where frequency is fixed\n" + reference + "\n" +
                          "! Frequency for MIDI note " + reference + "\n" + hertz + "\n" +
                          "! Scale degree for formal octave. This is am empty mapping, so:\n"
                          "0\n"
                          "! Mapping. This is an empty mapping so list no keys\n");
}

std::string describe_keyboard_mapping(const KeyboardMapping& mapping)
{
    return "Root " + std::to_string(mapping.middle_note) + " with note " +
           std::to_string(mapping.reference_note) + " @ " + fixed_text(mapping.reference_frequency, 6) + "Hz";
}
}
