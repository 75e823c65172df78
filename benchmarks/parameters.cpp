/*
 * Times single questions to a parameter, the declaration of control types, and the parsing of a
 * patch-like XML text. Two of them have a counterpart that does the bare work with library calls,
 * so the difference shows what our own layer adds. Parameters and texts are prepared before the
 * timed loops.
 */
#include "common/base/xml.h"
#include "common/parameters/parameter.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdio>
#include <vector>

// What hosts and editors ask hundreds of times for each change, and what an oscillator asks in every block.

static Parameter make(int control_type)
{
    Parameter parameter;
    parameter.assign({.name = "value", .label = "Value", .control_type = control_type});
    return parameter;
}

static void display_text(benchmark::State& state)
{
    const Parameter parameter = make(ct_frequency_audible);
    for (auto _ : state) benchmark::DoNotOptimize(parameter.get_display_text());
}
BENCHMARK(display_text);

static void display_text_yardstick(benchmark::State& state) // the C library's formatting alone
{
    // volatile forces a fresh read in each pass, so the result can't be computed once in advance.
    // 3 semitones give 440 * 2^(3/12), printed as 523.25 Hz.
    volatile float semitones = 3.f;
    for (auto _ : state) {
        char text[256];
        std::snprintf(text, sizeof text, "%.2f Hz", 440. * std::exp2(semitones / 12.));
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(display_text_yardstick);

static void extended_range(benchmark::State& state)
{
    Parameter detune = make(ct_detune_cents);
    detune.extend_range = true;
    for (auto _ : state) benchmark::DoNotOptimize(detune.apply_extended_range(0.1f));
}
BENCHMARK(extended_range);

static void declare_every_control_type(benchmark::State& state)
{
    // Each type has an element of its own and 0 is skipped, so from the second pass on a parameter
    // is given the type it already has.
    std::vector<Parameter> parameters(control_type_count);
    for (auto _ : state)
        for (int type = 1; type < control_type_count; ++type) parameters[type].set_type(type);
}
BENCHMARK(declare_every_control_type);

// 656 sibling elements with the same name, a type and values from 0 to 6.55.
static std::string document_of_a_patch()
{
    TiXmlDocument document;
    TiXmlElement& root = xml::add_child(document, "patch");
    for (int i = 0; i < 656; ++i) {
        TiXmlElement& parameter = xml::add_child(root, "a_osc1_pitch");
        xml::set_int(parameter, "type", 2);
        xml::set_fixed(parameter, "value", i * 0.01);
    }
    return xml::print(document);
}

static void parse_xml(benchmark::State& state)
{
    const std::string text = document_of_a_patch();
    for (auto _ : state) {
        // Fresh in each pass, so nodes don't pile up; making and destroying the tree is therefore
        // timed too.
        TiXmlDocument document;
        benchmark::DoNotOptimize(xml::parse(document, text));
    }
}
BENCHMARK(parse_xml);

static void parse_xml_yardstick(benchmark::State& state) // without our checks
{
    const std::string text = document_of_a_patch();
    for (auto _ : state) {
        TiXmlDocument document;
        // A tab size of 0 turns off TinyXML's tracking of rows and columns, which would otherwise
        // add to the time.
        document.SetTabSize(0);
        benchmark::DoNotOptimize(document.Parse(text.c_str()));
    }
}
BENCHMARK(parse_xml_yardstick);
