/*
 * Turns a text into settings of an OvrinPatch. All lines are gone through twice, each time with a
 * new reader: the first pass sets parameters, names, step sequences and envelopes, the second adds
 * the modulation routings. Section lines count in both, as they hold the scene and the subject for
 * the lines after them. Within the first pass a type has to come before the parameters that depend
 * on it, since setting it declares those anew. An Error from a line ends the reading and is passed
 * on with the line's number.
 */
#include "patch_text.h"

#include "common/base/numbers.h"
#include "common/effects/effect_types.h"
#include "common/patch/mseg_model.h"
#include "common/patch/slot_types.h"
#include "common/wavetable/wavetable_file.h"
#include "engine/modulation/modulation_source.h"
#include "platform/files.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

namespace
{
// Carriage returns go too, so texts with Windows line ends read like the others. Text of nothing
// but blanks gives an empty string.
std::string trimmed(std::string_view text)
{
    const auto first = text.find_first_not_of(" \t\r");
    if (first == text.npos) return {};
    return std::string(text.substr(first, text.find_last_not_of(" \t\r") - first + 1));
}

// Gives one part more than there are separators, each trimmed and perhaps empty: "a,,b" becomes
// "a", "" and "b". Empty text gives a single empty part, so callers can count on at least one. Two
// spaces in a row make an empty word between them.
std::vector<std::string> split(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    while (true) {
        const auto end = text.find(separator);
        parts.push_back(trimmed(text.substr(0, end)));
        if (end == text.npos) return parts;
        text.remove_prefix(end + 1);
    }
}

struct Error : std::runtime_error
{
    using runtime_error::runtime_error;
};

// "0.5" or "7/12"
float number(const std::string& text)
{
    const auto slash = text.find('/');
    const auto value = read_float(text);
    // Without a slash the divisor is 1. One that can't be read counts as 0 and is refused like a
    // written 0. "7/12" gives about 0.583.
    const auto divisor = slash == text.npos ? 1. : read_float(text.substr(slash + 1)).value_or(0.);
    if (!value || divisor == 0.) throw Error("'" + text + "' is no number");
    return float(*value / divisor);
}

// The size includes the closing zero, so an array of 16 takes 15 bytes at most. Longer text throws
// instead of being cut.
template <std::size_t size> void copy_text(char (&out)[size], const std::string& text)
{
    if (text.size() >= size) throw Error("'" + text + "' is too long");
    std::memcpy(out, text.c_str(), text.size() + 1);
}

int source_of(const std::string& name)
{
    // Starts at 1, so no name leads to source 0. If names were shared, the lowest number would
    // win.
    for (int source = 1; source < n_modsources; ++source)
        if (name == modulation_source_info(source).long_name ||
            name == modulation_source_info(source).short_name)
            return source;
    throw Error("no modulation source '" + name + "'");
}

// ---- Values

// "1/8 triplet", as the instrument shows it
bool read_note_length(Parameter& parameter, const std::string& text)
{
    if (!parameter.can_temposync()) return false;
    // Works backwards by trying: each length from 2^-10 to 2^10, plain, times 4/3 and times 1.5,
    // is written out and compared with the text. Lengths are logarithms to base 2, so an eighth is
    // -3, and 1.5 times as long is about -2.415.
    for (int octave = -10; octave <= 10; ++octave)
        for (const double kind : {1., 4. / 3., 1.5}) {
            const float length = float(octave + std::log2(kind));
            if (Parameter::tempo_sync_notation(length) != text) continue;
            // The notation is of the length after the multiplier, so the stored value has it
            // divided out.
            parameter.value.f = length / parameter.display.temposync_multiplier;
            return parameter.temposync = true;
        }
    return false;
}

// The display text is made from the parameter's present value, so each value is set in turn until
// its text matches. If none does, the former value is put back and a failed try leaves no trace.
bool read_choice(Parameter& parameter, const std::string& text)
{
    const ParameterValue before = parameter.value;
    for (int value = parameter.min_value.i; value <= parameter.max_value.i; ++value) {
        parameter.value.i = value;
        if (parameter.get_display_text() == text) return true;
    }
    parameter.value = before;
    return false;
}

// Goes from the special readings to the general ones: the suffix for extended range, On and Off,
// choices by name, the names of the limits, note lengths, and last whatever the parameter itself
// can read. Whatever an earlier reading accepts never gets to a later one.
bool read_value(Parameter& parameter, std::string text)
{
    // The suffix is cut off and the rest read as usual: "2, extended" sets the flag and goes on
    // with "2".
    if (const auto option = text.find(", extended"); option != text.npos) {
        if (!parameter.can_extend_range()) return false;
        parameter.extend_range = true;
        text.erase(option);
    }
    if (parameter.can_deactivate()) {
        // Any other text clears the flag as well, so giving a value also switches the parameter
        // on.
        parameter.deactivated = text == "Off";
        if (parameter.deactivated || text == "On") return true;
    }
    if (parameter.value_kind != ValueKind::floating) return read_choice(parameter, text);
    for (const ParameterValue limit : {parameter.min_value, parameter.max_value}) // may have names
        if (parameter.get_display_text_at(parameter.value_to_normalized(limit.f)) == text) {
            parameter.value = limit;
            return true;
        }
    return read_note_length(parameter, text) || parameter.set_value_from_text(text);
}

// ---- Step sequences and multi-segment envelopes

void read_steps(StepSequencerStorage& sequence, const std::string& text)
{
    const auto steps = split(text, ' ');
    if (steps.size() > std::size(sequence.steps)) throw Error("more than 16 steps");
    std::transform(steps.begin(), steps.end(), sequence.steps, number);
    // The index of the last step given: four steps make it 3. Steps after that keep what they had.
    sequence.loop_end = int(steps.size()) - 1;
}

// "x . x": the envelopes begin anew with the first and the third step.
void read_triggers(StepSequencerStorage& sequence, const std::string& text)
{
    const auto steps = split(text, ' ');
    if (steps.size() > std::size(sequence.steps)) throw Error("more than 16 triggers");
    // "x . x" sets bits 0 and 2, which adds 5 to an empty mask. Bits are only set here, so other
    // marks don't clear what is there already.
    for (std::size_t step = 0; step < steps.size(); ++step)
        if (steps[step] == "x") sequence.trigmask |= 1u << step;
}

// "0, linear 0.5 to 1, s-curve 2 to 0.3": a value, then for each segment its type, how many cycles of the LFO
// it takes, and the value that it leads to, by a bend if wished.
void read_segments(MSEGStorage& mseg, const std::string& text, bool repeats)
{
    // The place in this table is the type number that the segment stores: "linear" is 1 and "hold"
    // 9. The empty entries keep the places of numbers without a word, so they can't be dropped.
    static constexpr const char* types[] = {"",       "linear", "",       "s-curve",  "sine",
                                            "stairs", "",       "square", "triangle", "hold"};
    const auto parts = split(text, ',');
    MSEGModel::reset_segments(mseg);
    mseg.n_activeSegments = 0;
    float value = number(parts.at(0));
    for (std::size_t i = 1; i < parts.size(); ++i) {
        const auto words = split(parts[i], ' '); // type, duration, "to", value, "bend", amount
        // "s-curve 2 to 0.3" has four words, and "bend" with its amount makes six. Only the words
        // at 0, 1, 3 and 5 are read; the others are there for the eye.
        if (words.size() != 4 && words.size() != 6) throw Error("'" + parts[i] + "' is no segment");
        MSEGStorage::Segment& segment = mseg.segments[mseg.n_activeSegments++];
        const auto type = std::find(std::begin(types), std::end(types), words[0]);
        if (type == std::end(types)) throw Error("no type of segment '" + words[0] + "'");
        segment.type = int(type - types);
        segment.duration = number(words[1]);
        segment.v0 = value;
        // The end of one segment is the start of the next, so the curve has no jumps between them:
        // "0, linear 0.5 to 1, s-curve 2 to 0.3" runs from 0 to 1, then from 1 to 0.3.
        segment.nv1 = value = number(words[3]);
        if (words.size() == 6) segment.cpv = number(words[5]);
    }
    mseg.editMode = MSEGModel::edit_envelope;
    mseg.endpointMode = MSEGModel::endpoint_free;
    mseg.loopMode = repeats ? MSEGModel::loop_on : MSEGModel::loop_off;
    mseg.loopStart = mseg.loopEnd = -1;
    // Comes last, because the cache has to follow the segments and modes set above.
    MSEGModel::rebuild_cache(mseg);
}

// ---- The text, line by line

class PatchTextReader
{
public:
    // Keeps references only, so the patch and the path must outlive the reader.
    PatchTextReader(OvrinPatch& patch, const std::filesystem::path& wavetables)
        : patch(patch), wavetables(wavetables)
    {
    }

    // Depths depend on the values that they start from, so the routings come in a second pass.
    enum Pass
    {
        settings,
        routings
    };

    // Expects a trimmed line, so that one of nothing but spaces is empty here. Sections are taken
    // in either pass, while a setting or routing acts in its own pass alone and is skipped in the
    // other.
    void read(const std::string& line, Pass pass)
    {
        if (line.empty() || line[0] == '#') return;
        if (line.front() == '[' && line.back() == ']') {
            section = line.substr(1, line.size() - 2);
            // Other sections leave the scene as it is: what follows [Scene B] belongs to scene B
            // until [Scene A] comes.
            if (section == "Scene A" || section == "Scene B") scene = section == "Scene B";
            return;
        }
        const auto equals = line.find('=');
        if (equals == line.npos) throw Error("neither [Section] nor Name = Value nor > Target = Depth");
        // Split at the first equals sign, so a value may contain more of them.
        const std::string name = trimmed(line.substr(0, equals)), value = trimmed(line.substr(equals + 1));
        const bool is_routing = name[0] == '>';
        if (is_routing != (pass == routings)) return;
        if (is_routing)
            route(parameter(trimmed(name.substr(1))), value);
        else if (!read_setting(name, value))
            set(parameter(name), value);
    }

private:
    // What a patch has besides parameters.
    bool read_setting(const std::string& name, const std::string& value)
    {
        // False sends the caller on to the parameters, so these names come before any parameter's.
        // The section gives the index: for a macro or LFO through its source, for an oscillator
        // through the entry of the section's own Type parameter.
        if (name == "Comment")
            patch.comment = value;
        else if (name == "Wavetable")
            load_wavetable(patch.scene[scene].osc[parameter("Type").control_group_entry], value);
        else if (name == "Name")
            copy_text(patch.custom_controller_label[number_among(ms_macro1, n_macros)], value);
        else if (name == "Steps")
            read_steps(patch.stepsequences[scene][number_among(ms_lfo1, n_lfos)], value);
        else if (name == "Triggers")
            read_triggers(patch.stepsequences[scene][number_among(ms_lfo1, n_lfos)], value);
        else if (name == "Envelope" || name == "Cycle")
            read_segments(patch.msegs[scene][number_among(ms_lfo1, n_lfos)], value, name == "Cycle");
        else
            return false;
        return true;
    }

    // Which macro or LFO the section is about.
    int number_among(int first_source, int count) const
    {
        // Sources of one kind have numbers in a row, so the difference is the index from 0: the
        // third macro gives 2. A section about a source of another kind falls outside the range
        // and is refused.
        const int number = source_of(section) - first_source;
        if (number < 0 || number >= count) throw Error(section + " has no such setting");
        return number;
    }

    // "Voices/Vowels"
    void load_wavetable(OscillatorStorage& osc, const std::string& name)
    {
        // A slash in the name leads into a folder: "Voices/Vowels" is read from Voices/Vowels.wt,
        // and the oscillator shows "Vowels".
        const auto path = wavetables / platform::path_from_utf8(name + ".wt");
        const WavetableFile file = read_wavetable_file(path);
        if (!osc.wt.build_from_data(file.samples, file.header, file.append_silence))
            throw Error("no wavetable '" + name + "'");
        copy_text(osc.wavetable_display_name, platform::path_to_utf8(path.stem()));
    }

    // By the name that hosts show. The section may stand for its beginning.
    Parameter& parameter(const std::string& name) const
    {
        // The name with the section in front is looked for among all parameters before the bare
        // name, so a short name means the section's own parameter if there is one.
        for (const std::string& full_name : {section + " " + name, name})
            for (Parameter* parameter : patch.param_ptr) {
                // Parameters have scene 0 if global, 1 for A and 2 for B, while the reader counts
                // A as 0 and B as 1. So 2 - scene is the other scene: in A it skips 2, in B it
                // skips 1.
                if (parameter->scene == 2 - scene || parameter->control_type == ct_none) continue;
                if (parameter->get_full_name() == full_name || name_with_heading(*parameter) == full_name)
                    return *parameter;
            }
        throw Error("no parameter '" + name + "'");
    }

    // Some effects have several parameters of one name, under different headings: "FX A1 Output Gain".
    std::string name_with_heading(const Parameter& parameter) const
    {
        if (parameter.control_group != ControlGroup::effect) return {};
        FxStorage& slot = patch.fx[parameter.control_group_entry];
        const EffectDescription* effect = effect_description(slot.type.value.i);
        // Parameters that lie before the array p in the slot have no row, and so no heading.
        if (!effect || &parameter < slot.p) return {};
        // A parameter takes two rows, moved by its offset: index 3 with offset 1 is in row 7.
        const int row = 2 * int(&parameter - slot.p) + parameter.pos_y_offset;
        std::string heading;
        // The last heading at or above the row wins, which needs the headings in order of their
        // rows. Those that stand for the member's name are passed over.
        for (const EffectHeading& above : effect->headings)
            if (above.row <= row && above.text != EffectHeading::name_of_member) heading = above.text;
        return Parameter::create_full_name(heading + " " + parameter.get_label(), parameter.control_group,
                                           parameter.control_group_entry);
    }

    void set(Parameter& parameter, const std::string& value)
    {
        if (!read_value(parameter, value)) throw Error(parameter.get_full_name() + " can't be " + value);
        // The other parameters of an oscillator or effect depend on its type.
        if (parameter.control_type == ct_oscillator_type)
            patch.refresh_control_types(&patch.scene[scene].osc[parameter.control_group_entry]);
        // A new effect type loads its defaults, so its line must come before those of the slot's
        // other parameters. With effects that have declare_member, the first parameter chooses the
        // member, and the slot is declared again to suit it.
        if (parameter.control_group != ControlGroup::effect) return;
        FxStorage& slot = patch.fx[parameter.control_group_entry];
        const EffectDescription* effect = effect_description(slot.type.value.i);
        if (parameter.control_type == ct_fx_type)
            declare_effect(slot, {.set_defaults = true});
        else if (&parameter == slot.p && effect->declare_member)
            declare_effect(slot, {.member = parameter.value.i});
    }

    void route(Parameter& target, const std::string& amount)
    {
        const int source = source_of(section);
        bool valid = false;
        const float depth =
            target.normalized_to_modulation_depth(target.text_to_modulation_depth(amount, valid));
        // A depth of 0 is refused too, since such a routing would move nothing.
        if (!valid || !target.modulatable || depth == 0.f)
            throw Error(section + " can't move " + target.get_full_name() + " by " + amount);
        // Global targets are listed in the patch by their id. Those of a scene are listed in that
        // scene by scene_index, in one of two lists depending on whether the source works for the
        // whole scene.
        if (target.scene == 0) {
            patch.modulation_global.push_back({source, target.id, depth});
            return;
        }
        SceneStorage& of = patch.scene[scene];
        (is_scene_level_source(source) ? of.modulation_scene : of.modulation_voice)
            .push_back({source, target.scene_index, depth});
    }

    OvrinPatch& patch;
    const std::filesystem::path& wavetables;
    std::string section;
    int scene = 0;
};
}

void read_patch_text(OvrinPatch& patch, std::string_view text, const std::filesystem::path& wavetables)
{
    for (const auto pass : {PatchTextReader::settings, PatchTextReader::routings}) {
        // A new reader makes each pass begin in scene A and without a section, not where the last
        // one ended.
        PatchTextReader reader(patch, wavetables);
        int line_number = 0;
        for (const std::string& line : split(text, '\n')) {
            // Counted before reading, and for empty lines and remarks as well, so the number is
            // the one that an editor shows.
            ++line_number;
            try {
                reader.read(line, pass);
            } catch (const Error& error) {
                throw std::runtime_error("line " + std::to_string(line_number) + ": " + error.what());
            }
        }
    }
}
