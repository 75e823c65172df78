#include "effectsbank/processor.h"

#include "common/base/numbers.h"
#include "common/base/xml.h"
#include "common/dsp/block_ops.h"

#include <algorithm>
#include <cmath>
#include <utility>

using Layout = FxBankParameterLayout;

OvrinfxAudioProcessor::OvrinfxAudioProcessor(const OvrinStorage::Folders& folders)
    : storage(folders), controls(storage.get_patch().fx[1]), sounding(storage, storage.get_patch().fx[0]),
      builder("ovrin effects", [this] {
          const std::lock_guard looking(storage.patch_mutex);
          sounding.work();
      })
{
    storage.user_default_overrides["highPrecisionReadouts"] = {0, ""};
    storage.temposyncratio_inv = 1.f;
    choose({.type = fxt_delay});
    untold.reset();
    sounding.finish();
}

OvrinfxAudioProcessor::~OvrinfxAudioProcessor()
{
    builder.stop();
}

// ---- Changes

template <class Work> void OvrinfxAudioProcessor::change(Work&& work)
{
    ChangedParameters changed;
    {
        const std::lock_guard lock(storage.patch_mutex);
        take_changes();
        work();
        changed = std::exchange(untold, {});
    }
    if (sounding.has_work()) builder.wake();
    if (host && changed.any()) host->values_changed();
}

void OvrinfxAudioProcessor::idle()
{
    if (!has_played.exchange(false)) change([] {});
    if (host) host->idle();
}

void OvrinfxAudioProcessor::resetFxType(int type)
{
    setUserEditingParameter(Layout::type, true);
    change([&] { choose({.type = type}); });
    if (host) host->edit(Layout::type, parameters[Layout::type]);
    setUserEditingParameter(Layout::type, false);
}

void OvrinfxAudioProcessor::setUserEditingParameter(int parameter, bool editing)
{
    if (host) editing ? host->begin_edit(parameter) : host->end_edit(parameter);
}

void OvrinfxAudioProcessor::set_parameter(int parameter, float position)
{
    change([&] {
        if (parameter < Layout::type) position = controls.offered_position(parameter, position);
        parameters.set(parameter, position);
        take_changes();
    });
    if (host) host->edit(parameter, position);
}

void OvrinfxAudioProcessor::set_feature(int place, int bit, bool on)
{
    const int bits = parameters.feature_bits(place), parameter = Layout::features + place;
    setUserEditingParameter(parameter, true);
    set_parameter(parameter, FxBankParameters::position_of_features(on ? bits | bit : bits & ~bit));
    setUserEditingParameter(parameter, false);
}

// From the host's parameters to the controls. A type that comes together with values gets them, and keeps its
// own for the others.
void OvrinfxAudioProcessor::take_changes()
{
    const ChangedParameters automated = parameters.take_automated(); // before the positions
    ChangedParameters changed;
    for (int i = 0; i < Layout::count; ++i) {
        const float position = parameters[i];
        changed[std::size_t(i)] = position != std::exchange(taken[std::size_t(i)], position);
    }
    if (changed.none()) return;

    const bool chooses_member = changed[Layout::values] && controls.chooses_member(taken[Layout::values]);
    if (changed[Layout::type] || chooses_member) {
        changed |= automated;
        Choice choice{.type = parameters.effect_type()};
        for (int place = 0; place < n_fx_params; ++place) {
            if (changed[Layout::values + place]) choice.positions[place] = taken[place];
            if (changed[Layout::features + place])
                choice.features[place] = {all_feature_bits, parameters.feature_bits(place)};
        }
        return choose(choice);
    }
    for (int place = 0; place < n_fx_params; ++place) {
        const bool switched = changed[Layout::features + place];
        if (switched) controls.set_features(place, parameters.feature_bits(place));
        if (switched || changed[Layout::values + place]) controls.set_position(place, taken[place]);
    }
    sound_is_behind = true;
    ++control_revision;
}

// Member, switches and positions in this order: each gives a meaning to what follows.
void OvrinfxAudioProcessor::choose(const Choice& choice)
{
    const auto& [type, positions, numbers, features] = choice;
    parameters.set_effect_type(type);
    show(Layout::type, parameters[Layout::type]);
    controls.choose(type);
    if (positions[0]) controls.choose_member(numbers[0].value_or(controls.member_at(*positions[0])));

    for (int place = 0; place < n_fx_params; ++place) {
        const auto [known, on] = features[place];
        const int bits = (controls.features(place) & ~known) | (on & known);
        controls.set_features(place, bits);
        show(Layout::features + place, FxBankParameters::position_of_features(bits));

        auto position = positions[place];
        if (position && numbers[place])
            position = controls.position_of_choice(place, *numbers[place], *position);
        if (position) controls.set_position(place, *position);
        show(Layout::values + place, position.value_or(controls[place].get_value_normalized()));
    }
    sounding.request(controls.setting());
    sound_is_behind = true;
    ++control_revision;
}

void OvrinfxAudioProcessor::show(int parameter, float position)
{
    parameters.set(parameter, position);
    if (std::exchange(taken[parameter], position) != position) untold.set(parameter);
}

// ---- What the host's project keeps: one XML element in a frame of eight bytes and a final zero

static constexpr std::string_view frame_begin = "VC2!";
static constexpr std::size_t frame_head = 8;
static constexpr const char *value_attribute = "fxp_", *choice_attribute = "fxp_choice_",
                            *features_attribute = "fxp_param_features_",
                            *older_temposync_attribute = "fxp_temposync_";

static std::string frame(const std::string& text)
{
    std::string framed(frame_begin);
    for (int byte = 0; byte < 4; ++byte) framed += char(text.size() >> 8 * byte);
    return framed + text + '\0';
}

std::string OvrinfxAudioProcessor::getStateInformation()
{
    TiXmlDocument document;
    TiXmlElement& element = xml::add_child(document, "ovrinfx");
    xml::set_int(element, "streamingVersion", 1);
    const std::lock_guard looking(storage.patch_mutex);
    take_changes();
    for (int place = 0; place < n_fx_params; ++place) {
        xml::set_float(element, numbered(value_attribute, place).c_str(), taken[Layout::values + place]);
        if (const auto number = controls.choice(place)) // positions move when there are more to choose from
            xml::set_int(element, numbered(choice_attribute, place).c_str(), *number);
        xml::set_int(element, numbered(features_attribute, place).c_str(), parameters.feature_bits(place));
    }
    xml::set_int(element, "fxt", parameters.effect_type());
    if (parameters.is_bypassed()) xml::set_int(element, "bypassed", 1);
    return frame(xml::print(document));
}

void OvrinfxAudioProcessor::setStateInformation(std::string_view state)
{
    TiXmlDocument document;
    if (!state.starts_with(frame_begin) || state.size() <= frame_head ||
        !xml::parse(document, state.substr(frame_head)) || document.RootElement()->ValueStr() != "ovrinfx")
        return;
    const TiXmlElement& element = *document.RootElement();

    Choice choice{.type = xml::int_attribute(element, "fxt").value_or(fxt_delay)};
    for (int place = 0; place < n_fx_params; ++place) {
        const auto position = xml::float_attribute(element, numbered(value_attribute, place).c_str());
        choice.positions[place] =
            position && std::isfinite(*position) ? float(std::clamp(*position, 0., 1.)) : 0.f;
        choice.numbers[place] = xml::int_attribute(element, numbered(choice_attribute, place).c_str());
        if (const auto bits = xml::int_attribute(element, numbered(features_attribute, place).c_str()))
            choice.features[place] = {all_feature_bits, *bits};
        else if (const auto on =
                     xml::int_attribute(element, numbered(older_temposync_attribute, place).c_str()))
            choice.features[place] = {temposync_bit, *on ? temposync_bit : 0};
    }
    // Older projects have it behind the element.
    constexpr std::string_view older_bypass("Bypass\0\1\1\2", 10);
    const bool is_bypassed =
        xml::int_attribute(element, "bypassed") == 1 || state.find(older_bypass) != state.npos;

    const std::lock_guard lock(storage.patch_mutex);
    take_changes();
    parameters.set(Layout::bypass, is_bypassed);
    choose(choice);
    untold.reset(); // the host asks by itself
    if (sounding.has_work()) builder.wake();
}

// ---- Sound

void OvrinfxAudioProcessor::prepareToPlay(double samplerate)
{
    const std::lock_guard lock(storage.patch_mutex);
    if (samplerate > 0.) storage.set_samplerate(float(samplerate));
    cutter.clear();
    sounding.finish();
    sounding.follow_samplerate();
}

void OvrinfxAudioProcessor::reset()
{
    sounding.request_reset();
    starts_anew = true;
}

void OvrinfxAudioProcessor::set_tempo(double beats_per_minute)
{
    const float ratio = float(beats_per_minute / 120.);
    storage.temposyncratio = ratio > 0.f && std::isfinite(ratio) ? ratio : 1.f;
    storage.temposyncratio_inv = 1.f / storage.temposyncratio;
}

auto OvrinfxAudioProcessor::processBlock(const BlockCutter::Channels& sound, int samples) -> ChangedParameters
{
    const FlushDenormals flush;
    has_played = true;
    if (starts_anew.exchange(false)) cutter.clear();
    ChangedParameters changed = follow_controls();
    const bool is_on = !parameters.is_bypassed();
    cutter.process(sound, samples, storage.audio_in_non_os, [&](float* left, float* right) {
        if (sounding.has_request()) changed |= follow_controls();
        const bool input_active =
            get_absmax_block(left, BLOCK_QUADS) + get_absmax_block(right, BLOCK_QUADS) != 0.f;
        sounding.process(left, right, input_active, is_on);
    });
    return changed;
}

// Once for each call, as hosts change nothing meanwhile, and in each block while an effect waits for its
// turn.
auto OvrinfxAudioProcessor::follow_controls() -> ChangedParameters
{
    std::unique_lock lock(storage.patch_mutex, std::defer_lock);
    if (renders_offline)
        lock.lock(); // a bounce waits for its effects
    else if (!lock.try_lock())
        return {};
    take_changes();
    if (renders_offline) sounding.work();
    sounding.update();
    if (sound_is_behind && !sounding.has_request()) {
        controls.copy_to(storage.get_patch().fx[0], storage.get_patch().global_values());
        sound_is_behind = false;
    }
    if (sounding.has_work()) builder.wake();
    return std::exchange(untold, {});
}
