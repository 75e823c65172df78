/*
 * Builds one HTML page, as a string, that describes the tuning an instance has chosen.
 * tuningToHtml takes a single Selection from the storage and passes it, or the scale in it, to
 * helpers that each return a piece of markup, then wraps the joined pieces in a page. Nothing here
 * changes the storage or keeps state between calls. The links in the first box work only while
 * their anchor names match those given to the boxes below, and the link and the box for the raw
 * keyboard mapping hang on the same condition.
 */
#include "common/base/numbers.h"
#include "common/storage/storage.h"
#include "common/storage/user_defaults.h"
#include "gui/editor/menus/html_page.h"
#include "gui/editor/menus/reports.h"

#include <vector>

using html::centred;

namespace
{
std::string mapping_text(const TuningState::Selection& now)
{
    if (now.standard_mapping) return "Tuning uses standard keyboard mapping.";
    const auto& mapping = now.tuning->mapping;
    return "Scale position 0 maps to MIDI note " + std::to_string(mapping.middle_note) + "<br>MIDI note " +
           std::to_string(mapping.reference_note) + " is set to a frequency of " +
           general_text(mapping.reference_frequency) + " Hz.";
}

std::string tones_table(const Tunings::Scale& scale)
{
    std::string table = "<table>\n" + html::headings({"#", "Datum", "Float", "Cents", "Cents Interval"}) +
                        "<tr>" + centred("0") + centred("1") + centred("1") + centred("0") + centred("-") +
                        "</tr>\n";
    // The scale's own tones start above the root, so row 0 is written by hand and the differences
    // start from 0 cents. Tones at 200 and 350 cents give intervals of 200 and 150.
    double before = 0.;
    for (int i = 0; i < scale.note_count; ++i) {
        const Tunings::Tone& tone = scale.tones[std::size_t(i)];
        // A ratio is shown as its fraction, such as 3 / 2, and any other tone by its cents.
        const bool is_ratio = tone.kind == 1;
        table += "<tr>" + centred(std::to_string(i + 1)) +
                 centred(is_ratio ? std::to_string(tone.ratio_numerator) + " / " +
                                        std::to_string(tone.ratio_denominator)
                                  : general_text(tone.cents)) +
                 centred(general_text(tone.value)) + centred(general_text(tone.cents)) +
                 centred(general_text(tone.cents - before)) + "</tr>\n";
        before = tone.cents;
    }
    return table + "</table>\n";
}

std::string keys_table(const OvrinStorage& storage, const TuningState::Selection& now)
{
    const Tunings::Tuning& tuning = *now.tuning;
    const int octave_offset = UserDefaults::get(storage, preferences::middle_c);
    const bool plays_keys = storage.tuning_application_mode == TuningState::at_midi_input;
    // The key that begins the scale in the table. A custom mapping names it; with standard mapping
    // it is 60 when the tuning is applied at MIDI input and the mapping's reference note
    // otherwise.
    const int root = !now.standard_mapping ? tuning.mapping.middle_note
                     : plays_keys          ? 60
                                           : tuning.mapping.reference_note;
    const int count = tuning.scale.note_count;
    std::string table =
        "<table>\n<tr><th colspan=\"2\">MIDI Note</th><th>Scale Position</th><th>Frequency</th></tr>\n";
    for (int key = 0; key < 128; ++key) {
        const std::string name = std::to_string(key) + " (" + note_name(key, octave_offset) + ")";
        const bool is_black = note_name(key, 0).find('#') != std::string::npos;
        table += is_black ? "<tr style=\"background: #dddddd\">" +
                                html::cell("&nbsp;", " style=\"background: #ffffff\"") + html::cell(name)
                          : "<tr>" + html::cell(name, " colspan=\"2\"");
        // The remainder of a negative number is negative in C++, so count is added and the
        // remainder taken again. With root 60 and 12 tones, key 59 gives -1, then 11, which is
        // shown as 12. A scale without tones stays at 0 instead of dividing by zero.
        const int position = count > 0 ? ((key - root) % count + count) % count : 0;
        // The pitch table holds factors of midi_0_frequency and has key 0 at entry 256, which
        // leaves room for keys below 0.
        table +=
            centred(std::to_string(position + 1)) +
            centred(general_text(tuning.pitch_table[std::size_t(key + 256)] * midi_0_frequency) + " Hz") +
            "</tr>\n";
    }
    return table + "</table>\n";
}

std::string raw_file(const char* title, const std::string& name, const std::string& text, const char* anchor)
{
    return html::box("<h3>" + std::string(title) + ": " + html::text(name) + "</h3>\n<pre>" +
                         html::text(text) + "</pre>\n",
                     anchor);
}

// Each row is the scale as it sounds from another of its tones.
std::string matrix(const char* title, const std::vector<double>& cents, int count, bool in_steps)
{
    std::string rows =
        "<tr><th colspan=\"" + std::to_string(count + 1) + "\">" + std::string(title) + "</th></tr>\n";
    for (int i = 0; i < count; ++i) {
        rows += "<tr><th>" + std::to_string(i) + "</th>";
        // Measures from tone i, or with in_steps from the tone just before. For cents 0, 200, 350,
        // 1200, 1400, row 1 reads 150, 1000, 1200 as degrees and 150, 850, 200 as steps. The
        // highest index is 2 * count - 1, so cents must hold the scale twice.
        for (int j = 0; j < count; ++j)
            rows += centred(
                general_text(cents[std::size_t(i + j + 1)] - cents[std::size_t(in_steps ? i + j : i)], 5));
        rows += "</tr>\n";
    }
    return rows;
}

std::string matrices(const Tunings::Scale& scale)
{
    const int count = scale.note_count;
    std::string content = "<h3>Interval Matrices: " + html::text(scale.name) + "</h3>\n";
    // The tables grow with the square of the count. A scale of exactly 48 tones is still drawn.
    if (count > 48)
        return content + "Ovrin only displays inverval matrices for scales lower than 48 in length\n";
    std::vector<double> cents = {0.};
    for (const auto& tone : scale.tones) cents.push_back(tone.cents);
    // The scale again, raised by its last tone, which is the interval at which it repeats.
    // Rotations that run past the end read from here.
    for (const auto& tone : scale.tones) cents.push_back(scale.tones.back().cents + tone.cents);

    content += "<table>\n<tr>";
    for (int i = 0; i <= count; ++i) content += "<th>" + std::to_string(i) + "</th>";
    return content + "</tr>\n" + matrix("Degrees under Rotation", cents, count, false) +
           matrix("Intervals under Rotation", cents, count, true) + "</table>\n";
}
}

std::string tuningToHtml(const OvrinStorage& storage)
{
    const auto now = storage.chosen_tuning();
    // Both names refer into the tuning that now points to, so now has to stay alive as long as
    // they are used.
    const auto& [scale, mapping] = std::tie(now.tuning->scale, now.tuning->mapping);
    std::string boxes =
        html::box("<ul>\n" + html::link("rawscl", "Raw Scala Tuning (.SCL)") +
                  (now.standard_mapping ? "" : html::link("rawkbm", "Raw Keyboard Mapping (.KBM)")) +
                  html::link("matrices", "Interval Matrices") + "</ul>\n");
    boxes += html::box(mapping_text(now) + "\n<p>" + std::to_string(scale.note_count) + " tones</p>\n" +
                       tones_table(scale) + "<p></p>\n" + keys_table(storage, now));
    boxes += raw_file("Tuning Raw File", scale.name, scale.raw_text, "rawscl");
    if (!now.standard_mapping)
        boxes += raw_file("Keyboard Mapping Raw File", mapping.name, mapping.raw_text, "rawkbm");
    boxes += html::box(matrices(scale), "matrices");
    return html::page("Ovrin Tuning Information", scale.description,
                      {.cell_border = "#123463", .cell_padding = "4pt 2pt", .heading_padding = "5pt"}, boxes);
}
