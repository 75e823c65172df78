/*
 * Builds an XML text that leads from parameters, control groups and special menus to anchors in
 * the manual. Constant tables hold the pairs, and one function walks through them in turn and
 * appends a self-closing element for each. The numbered parameters of oscillators and effects get
 * an element for each type and number, since their meaning depends on the type. Nothing is escaped
 * on the way, so ids and anchors must do without quotes, ampersands and angle brackets.
 */
#include "sounds.h"

#include <utility>

// Where the manual speaks of what: anchors that the editor's help entries put behind the manual's address.

namespace
{
// The number goes into the group attribute as it stands. Group 1 has no entry, so no element is
// written for it.
constexpr std::pair<int, const char*> groups[] = {
    {0, "#scenes"},    {2, "#oscillators"}, {3, "#mixer"},   {4, "#filters"},
    {5, "#envelopes"}, {6, "#lfos"},        {7, "#effects"},
};

constexpr std::pair<const char*, const char*> parameters[] = {
    {"filter.config", "#filter-configurations"},
    {"filter.feedback", "#filter-configurations"},
    {"filter.waveshaper_drive", "#waveshaper"},
    {"filter.waveshaper_type", "#waveshaper"},
    {"fx.type", "#effects"},
    {"global.character", "#character"},
    {"global.fx_bypass", "#effect-slots"},
    {"global.fx1_return", "#effect-slots"},
    {"global.fx2_return", "#effect-slots"},
    {"global.scene_mode", "#scene-modes"},
    {"osc.type", "#oscillators"},
    {"scene.drift", "#drift"},
    {"scene.fmdepth", "#fm-routing"},
    {"scene.fmrouting", "#fm-routing"},
    {"scene.playmode", "#play-modes"},
    {"scene.polylimit", "#polyphony"},
    {"scene.portamento", "#portamento"},
    {"scene.splitpoint", "#scene-modes"},
};

// By type number; their parameters have other meanings in every type.
constexpr const char* oscillators[] = {
    "#osc-classic", "#osc-sine",   "#osc-wavetable", "#osc-sample-and-hold", "#osc-audio-in", "#osc-fm3",
    "#osc-fm2",     "#osc-window", "#osc-modern",    "#osc-string",          "#osc-twist",    "#osc-alias"};
// Here too the position gives the type, but counted from 1: "#fx-delay" is type 1 and
// "#fx-treemonster" type 24. An entry put in between would shift the types of those after it.
constexpr const char* effects[] = {"#fx-delay",
                                   "#fx-reverb-1",
                                   "#fx-phaser",
                                   "#fx-rotary",
                                   "#fx-distortion",
                                   "#fx-eq",
                                   "#fx-frequency-shifter",
                                   "#fx-conditioner",
                                   "#fx-chorus",
                                   "#fx-vocoder",
                                   "#fx-reverb-2",
                                   "#fx-flanger",
                                   "#fx-ring-modulator",
                                   "#fx-strandel",
                                   "#fx-neuron",
                                   "#fx-graphic-eq",
                                   "#fx-resonator",
                                   "#fx-tarn",
                                   "#fx-exciter",
                                   "#fx-ensemble",
                                   "#fx-combulator",
                                   "#fx-nimbus",
                                   "#fx-tape",
                                   "#fx-treemonster"};

constexpr std::pair<const char*, const char*> menus[] = {
    {"fx-selector", "#effect-slots"},   {"internalmod-modbutton", "#internal-modulators"},
    {"lfo-modbutton", "#lfos"},         {"lfo-presets", "#lfo-presets"},
    {"macro-modbutton", "#macros"},     {"mpe-menu", "#mpe"},
    {"mseg-editor", "#mseg-editor"},    {"osc-select", "#oscillators"},
    {"other-modbutton", "#modulation"}, {"patch-browser", "#patch-browser"},
    {"scene-select", "#scenes"},        {"tun-menu", "#tuning"},
    {"wavetables", "#wavetables"},      {"zoom-menu", "#zoom"},
};
}

std::string parameter_documentation()
{
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<param-doc>\n";
    // The element comes with its attributes already in it; only help_url is added behind them.
    const auto add = [&](const std::string& element, const char* address) {
        text += "    <" + element + " help_url=\"" + address + "\" />\n";
    };
    // Writes count elements for each address, with ids numbered from 1, then goes on to the next
    // type. For the oscillators that makes 12 times 7 elements, from osc.param_1 of type 0 to
    // osc.param_7 of type 11.
    const auto add_types = [&](const std::string& id, int count, const auto& addresses, int first_type) {
        for (const char* address : addresses) {
            for (int n = 1; n <= count; ++n)
                add("param id=\"" + id + std::to_string(n) + "\" type=\"" + std::to_string(first_type) + "\"",
                    address);
            ++first_type;
        }
    };
    for (const auto& [group, address] : groups)
        add("ctrl_group group=\"" + std::to_string(group) + "\"", address);
    for (const auto& [id, address] : parameters) add(std::string("param id=\"") + id + "\"", address);
    add_types("osc.param_", 7, oscillators, 0);
    // Starts at 1, as the table of effects has no entry for type 0.
    add_types("fx.param_", 12, effects, 1);
    for (const auto& [id, address] : menus) add(std::string("special id=\"") + id + "\"", address);
    return text + "</param-doc>\n";
}
