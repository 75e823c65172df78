/*
 * Reads and writes step sequences and multi-segment envelopes as XML attributes. Small tables pair
 * attribute names with members or bit positions, and reading and writing go through the same
 * tables, so the names can't drift apart. Missing attributes fall back to a fixed default or to
 * what the object already holds, depending on the attribute. Indices and counts that address
 * arrays are clamped as they are read. An envelope's cache is rebuilt at the end of reading, once
 * all its data is in place.
 */
#include "common/base/numbers.h"
#include "common/base/xml.h"
#include "common/patch/mseg_model.h"
#include "common/patch/patch.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

// Step sequences and multi-segment envelopes as attributes of an element: the same in patches and in presets.

namespace
{
// What can't be played counts as missing.
float read_number(const TiXmlElement& element, const char* name, float otherwise)
{
    const float number = float(xml::float_attribute(element, name).value_or(otherwise));
    return std::isfinite(number) ? number : otherwise;
}

struct TriggerPart
{
    const char* name;
    // Position of the lowest of the 16 bits that the attribute holds.
    int shift;
};
constexpr TriggerPart trigger_parts[] = {
    {"trigmask_0to15", 0}, {"trigmask_16to31", 16}, {"trigmask_32to47", 32}};

struct MSEGInteger
{
    const char* name;
    int MSEGStorage::*field;
    // Used when reading a file without the attribute; writing ignores it.
    int otherwise;
};
constexpr MSEGInteger mseg_integers[] = {
    {"endpointMode", &MSEGStorage::endpointMode, MSEGModel::endpoint_free},
    {"editMode", &MSEGStorage::editMode, MSEGModel::edit_envelope},
    {"loopMode", &MSEGStorage::loopMode, MSEGModel::loop_on},
    {"loopStart", &MSEGStorage::loopStart, -1},
    {"loopEnd", &MSEGStorage::loopEnd, -1},
};

struct SegmentNumber
{
    const char* name;
    float MSEGStorage::Segment::*field;
};
constexpr SegmentNumber segment_numbers[] = {
    {"duration", &MSEGStorage::Segment::duration}, {"v0", &MSEGStorage::Segment::v0},
    {"nv1", &MSEGStorage::Segment::nv1},           {"cpduration", &MSEGStorage::Segment::cpduration},
    {"cpv", &MSEGStorage::Segment::cpv},
};

void read_segment(MSEGStorage::Segment& segment, const TiXmlElement& element)
{
    // A missing number keeps what the segment held before, while the type and the two flags below
    // go back to fixed defaults.
    for (const auto& [name, field] : segment_numbers)
        segment.*field = read_number(element, name, segment.*field);
    segment.type = xml::int_attribute(element, "type").value_or(0);
    // Deforming is on unless the file turns it off, so files without the attribute get it.
    segment.useDeform = xml::int_attribute(element, "useDeform").value_or(1) != 0;
    segment.invertDeform = xml::int_attribute(element, "invertDeform").value_or(0) != 0;
}

void write_segment(const MSEGStorage::Segment& segment, TiXmlElement& element)
{
    for (const auto& [name, field] : segment_numbers) xml::set_float(element, name, segment.*field);
    xml::set_int(element, "type", segment.type);
    xml::set_int(element, "useDeform", segment.useDeform);
    xml::set_int(element, "invertDeform", segment.invertDeform);
}
}

void OvrinPatch::step_sequence_from_xml(StepSequencerStorage& sequence, const TiXmlElement& element)
{
    sequence.shuffle = read_number(element, "shuffle", sequence.shuffle);
    const auto read_step_index = [&](int& index, const char* name) {
        // There are 16 steps, so a loop point from the file is held to 0..15. A missing one keeps
        // its current value.
        index = std::clamp(xml::int_attribute(element, name).value_or(index), 0, 15);
    };
    read_step_index(sequence.loop_start, "loop_start");
    read_step_index(sequence.loop_end, "loop_end");

    // Older files have one mask for everything.
    if (const auto mask = xml::int_attribute(element, "trigmask"))
        sequence.trigmask = std::uint64_t(std::int64_t(*mask));
    // Comes after the single mask, so that the parts win where both are present. A part that is
    // missing leaves its 16 bits as they are.
    for (const auto& [name, shift] : trigger_parts)
        if (const auto part = xml::int_attribute(element, name)) {
            // The old bits have to be cleared first, as the next line can just add bits. For a
            // shift of 16 these are bits 16 to 31.
            sequence.trigmask &= ~(std::uint64_t(0xffff) << shift);
            sequence.trigmask |= std::uint64_t(*part & 0xffff) << shift;
        }

    // Missing steps are 0 and don't keep their old value, because step_sequence_to_xml leaves out
    // steps that are zero.
    for (int i = 0; i < 16; ++i) sequence.steps[i] = read_number(element, numbered("s", i).c_str(), 0.f);
}

void OvrinPatch::step_sequence_to_xml(const StepSequencerStorage& sequence, TiXmlElement& element,
                                      bool write_trigmask)
{
    for (int i = 0; i < 16; ++i)
        if (sequence.steps[i] != 0.f) xml::set_fixed(element, numbered("s", i).c_str(), sequence.steps[i]);
    xml::set_int(element, "loop_start", sequence.loop_start);
    xml::set_int(element, "loop_end", sequence.loop_end);
    xml::set_fixed(element, "shuffle", sequence.shuffle);
    if (!write_trigmask) return;

    const auto part = [&](int shift) { return int(sequence.trigmask >> shift & 0xffff); };
    // The single mask has room for one bit per step, so a step is set if any of the three parts
    // has it: bits 0 and 17 together give 1 | 2 = 3. The separate parts that follow keep the full
    // detail.
    xml::set_int(element, "trigmask", part(0) | part(16) | part(32));
    for (const auto& [name, shift] : trigger_parts) xml::set_int(element, name, part(shift));
}

void OvrinPatch::mseg_from_xml(MSEGStorage& mseg, const TiXmlElement& element, bool restore_snap)
{
    // Held to the size of the segments array, as loops such as the one in mseg_to_xml run up to
    // this count.
    mseg.n_activeSegments =
        std::clamp(xml::int_attribute(element, "activeSegments").value_or(0), 0, MSEGStorage::max_segments);
    for (const auto& [name, field, otherwise] : mseg_integers)
        mseg.*field = xml::int_attribute(element, name).value_or(otherwise);
    mseg.hSnapDefault = read_number(element, "hSnapDefault", 0.125f);
    mseg.vSnapDefault = read_number(element, "vSnapDefault", 0.25f);
    // Without restore_snap the current snap stays untouched, although mseg_to_xml writes it each
    // time.
    if (restore_snap) {
        mseg.hSnap = read_number(element, "hSnap", 0.f);
        mseg.vSnap = read_number(element, "vSnap", 0.f);
    }
    mseg.axisStart = read_number(element, "axisStart", -1.f);
    mseg.axisWidth = read_number(element, "axisWidth", -1.f);
    // Zero and negative widths all become -1, the same value a missing attribute gives.
    if (mseg.axisWidth <= 0.f) mseg.axisWidth = -1.f;

    int count = 0;
    if (const TiXmlElement* segments = xml::child(element, "segments"))
        for (const TiXmlElement& segment : xml::children(*segments, "segment")) {
            // Segments beyond the array's size are ignored.
            if (count == MSEGStorage::max_segments) break;
            read_segment(mseg.segments[count++], segment);
        }
    if (count != mseg.n_activeSegments)
        std::printf("BAD RESTORE  idx=%d ms->n_activeSegments=%d\n", count, mseg.n_activeSegments);
    // Has to stay last, after the count, the loop settings and the segments have been read.
    MSEGModel::rebuild_cache(mseg);
}

void OvrinPatch::mseg_to_xml(const MSEGStorage& mseg, TiXmlElement& element)
{
    xml::set_int(element, "activeSegments", mseg.n_activeSegments);
    for (const auto& [name, field, otherwise] : mseg_integers) xml::set_int(element, name, mseg.*field);
    xml::set_float(element, "hSnapDefault", mseg.hSnapDefault);
    xml::set_float(element, "vSnapDefault", mseg.vSnapDefault);
    xml::set_float(element, "hSnap", mseg.hSnap);
    xml::set_float(element, "vSnap", mseg.vSnap);
    xml::set_float(element, "axisWidth", mseg.axisWidth);
    xml::set_float(element, "axisStart", mseg.axisStart);

    TiXmlElement& segments = xml::add_child(element, "segments");
    // Inactive segments aren't written, so the number of children equals activeSegments, which
    // mseg_from_xml compares. Their order is the order of the segments.
    for (int i = 0; i < mseg.n_activeSegments; ++i)
        write_segment(mseg.segments[i], xml::add_child(segments, "segment"));
}
