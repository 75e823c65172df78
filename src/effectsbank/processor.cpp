#include "effectsbank/processor.h"

#include "common/base/xml.h"
#include "common/dsp/block_ops.h"
#include "effectsbank/editor.h"

#include <cmath>

using Layout = FxBankParameterLayout;

static const juce::AudioChannelSet stereo = juce::AudioChannelSet::stereo();

OvrinfxAudioProcessor::OvrinfxAudioProcessor(const OvrinStorage::Folders& folders)
    : AudioProcessor(BusesProperties()
                         .withInput("Input", stereo)
                         .withOutput("Output", stereo)
                         .withInput("Sidechain", stereo)),
      storage(folders), controls(storage.get_patch().fx[1]), sounding(storage, storage.get_patch().fx[0]),
      builder("ovrin effects", [this] {
          const std::lock_guard looking(storage.patch_mutex);
          sounding.work();
          if (untold.any()) triggerAsyncUpdate(); // whose message takes memory: not for the audio thread
      })
{
    storage.user_default_overrides["highPrecisionReadouts"] = {0, ""};
    storage.temposyncratio_inv = 1.f;

    controls.choose(fxt_delay);
    const auto add = [this](auto* parameter, int index) {
        addParameter(parameters[index] = parameter);
        return parameter;
    };
    for (int place = 0; place < n_fx_params; ++place) {
        const juce::String number(place);
        add(new juce::AudioParameterFloat(juce::ParameterID("fx_parm_" + number, 1), "FX Parameter " + number,
                                          juce::NormalisableRange(0.f, 1.f),
                                          controls[place].get_value_normalized()),
            Layout::values + place);
    }
    type_parameter = add(new FxTypeParameter, Layout::type);
    for (int place = 0; place < n_fx_params; ++place) {
        const juce::String number(place);
        add(new juce::AudioParameterInt(juce::ParameterID("fx_temposync_" + number, 1),
                                        "FX Temposync " + number, 0, 255, 0),
            Layout::features + place);
    }
    choose({.type = fxt_delay});
    untold.reset();
    sounding.finish();
}

OvrinfxAudioProcessor::~OvrinfxAudioProcessor()
{
    builder.stop();
    cancelPendingUpdate();
}

bool OvrinfxAudioProcessor::isBusesLayoutSupported(const BusesLayout& layout) const
{
    return layout.getMainInputChannelSet() == stereo && layout.getMainOutputChannelSet() == stereo;
}

juce::AudioProcessorEditor* OvrinfxAudioProcessor::createEditor()
{
    return new OvrinfxAudioProcessorEditor(*this);
}

// ---- Changes

// The host is told after the lock is left: it may wait for its audio thread.
template <class Work> void OvrinfxAudioProcessor::change(Work&& work)
{
    Parameters changed;
    {
        const std::lock_guard lock(storage.patch_mutex);
        take_changes();
        work();
        changed = std::exchange(untold, {});
    }
    tell_host(changed);
    if (sounding.has_work()) builder.wake();
}

void OvrinfxAudioProcessor::follow_parameters()
{
    change([] {});
}

void OvrinfxAudioProcessor::resetFxType(int type)
{
    setUserEditingParameter(Layout::type, true);
    change([&] { choose({.type = type}); });
    setUserEditingParameter(Layout::type, false);
}

void OvrinfxAudioProcessor::setUserEditingParameter(int parameter, bool editing)
{
    if (editing)
        parameters[parameter]->beginChangeGesture();
    else
        parameters[parameter]->endChangeGesture();
}

void OvrinfxAudioProcessor::set_parameter(int parameter, float position)
{
    parameters[parameter]->setValueNotifyingHost(position);
    follow_parameters();
}

void OvrinfxAudioProcessor::set_feature(int place, int bit, bool on)
{
    const int parameter = Layout::features + place;
    const auto& features = *parameters[parameter];
    const int bits = juce::roundToInt(features.convertFrom0to1(features.getValue()));
    setUserEditingParameter(parameter, true);
    set_parameter(parameter, features.convertTo0to1(float(on ? bits | bit : bits & ~bit)));
    setUserEditingParameter(parameter, false);
}

// From the host's parameters to the controls. A type that comes together with values gets them, and keeps its
// own for the others.
void OvrinfxAudioProcessor::take_changes()
{
    Parameters changed;
    for (std::size_t i = 0; i < parameters.size(); ++i) {
        const float position = parameters[i]->getValue();
        if (position == taken[i] || std::isnan(position)) continue;
        taken[i] = position;
        changed.set(i);
    }
    if (changed.none()) return;

    const auto bits = [this](int place) { return juce::roundToInt(255.f * taken[Layout::features + place]); };
    const bool chooses_member = changed[Layout::values] && controls.chooses_member(taken[Layout::values]);
    if (changed[Layout::type] || chooses_member) {
        Choice choice{.type = type_parameter->type()};
        for (int place = 0; place < n_fx_params; ++place) {
            if (changed[Layout::values + place]) choice.positions[place] = taken[place];
            if (changed[Layout::features + place]) choice.features[place] = {all_feature_bits, bits(place)};
        }
        return choose(choice);
    }
    for (int place = 0; place < n_fx_params; ++place) {
        const bool switched = changed[Layout::features + place];
        if (switched) controls.set_features(place, bits(place));
        if (switched || changed[place]) controls.set_position(place, taken[place]);
    }
    sound_is_behind = true;
    ++control_revision;
}

// Member, switches and positions in this order: each gives a meaning to what follows.
void OvrinfxAudioProcessor::choose(const Choice& choice)
{
    type_parameter->set_type(choice.type);
    show(Layout::type, type_parameter->getValue());
    controls.choose(choice.type);
    if (choice.positions[0]) controls.choose_member(*choice.positions[0]);

    for (int place = 0; place < n_fx_params; ++place) {
        const auto [known, on] = choice.features[place];
        const int bits = (controls.features(place) & ~known) | (on & known);
        controls.set_features(place, bits);
        if (choice.positions[place]) controls.set_position(place, *choice.positions[place]);
        show(Layout::values + place,
             choice.positions[place].value_or(controls[place].get_value_normalized()));
        show(Layout::features + place, float(bits) / 255.f);
    }
    sounding.request(controls.setting());
    sound_is_behind = true;
    ++control_revision;
}

void OvrinfxAudioProcessor::show(int parameter, float position)
{
    static_cast<juce::AudioProcessorParameter*>(parameters[parameter])->setValue(position);
    taken[parameter] = position;
    untold.set(parameter);
}

void OvrinfxAudioProcessor::tell_host(const Parameters& changed)
{
    for (int i = 0; changed.any() && i < Layout::count; ++i)
        if (changed[i]) parameters[i]->sendValueChangedMessageToListeners(parameters[i]->getValue());
}

// ---- What the host's project keeps

static juce::String attribute(const char* stem, int place)
{
    return stem + juce::String(place);
}
static constexpr const char *value_attribute = "fxp_", *features_attribute = "fxp_param_features_",
                            *older_temposync_attribute = "fxp_temposync_";

void OvrinfxAudioProcessor::getStateInformation(juce::MemoryBlock& state)
{
    follow_parameters();
    juce::XmlElement element("ovrinfx");
    element.setAttribute("streamingVersion", 1);
    const std::lock_guard looking(storage.patch_mutex);
    for (int place = 0; place < n_fx_params; ++place) {
        element.setAttribute(attribute(value_attribute, place), taken[Layout::values + place]);
        element.setAttribute(attribute(features_attribute, place),
                             juce::roundToInt(255.f * taken[Layout::features + place]));
    }
    element.setAttribute("fxt", type_parameter->type());
    copyXmlToBinary(element, state);
}

void OvrinfxAudioProcessor::setStateInformation(const void* data, int size)
{
    constexpr int head = 8; // bytes before the text
    if (size <= head ||
        !xml::nesting_is_bounded({static_cast<const char*>(data) + head, std::size_t(size - head)}))
        return;
    const auto element = getXmlFromBinary(data, size);
    if (!element || !element->hasTagName("ovrinfx")) return;

    Choice choice{.type = element->getIntAttribute("fxt", 1)};
    for (int place = 0; place < n_fx_params; ++place) {
        const double position = element->getDoubleAttribute(attribute(value_attribute, place));
        choice.positions[place] = std::isfinite(position) ? juce::jlimit(0.f, 1.f, float(position)) : 0.f;
        if (const auto name = attribute(features_attribute, place); element->hasAttribute(name))
            choice.features[place] = {all_feature_bits, element->getIntAttribute(name)};
        else if (const auto older = attribute(older_temposync_attribute, place); element->hasAttribute(older))
            choice.features[place] = {temposync_bit, element->getBoolAttribute(older) ? temposync_bit : 0};
    }
    change([&] { choose(choice); });
}

// ---- Sound

void OvrinfxAudioProcessor::prepareToPlay(double samplerate, int)
{
    const std::lock_guard lock(storage.patch_mutex);
    if (samplerate > 0.) storage.set_samplerate(float(samplerate));
    cutter.clear();
    sounding.finish();
    sounding.follow_samplerate();
}

void OvrinfxAudioProcessor::play(juce::AudioBuffer<float>& buffer, bool is_on)
{
    if (buffer.getNumChannels() < 2) return;
    const FlushDenormals flush;
    if (starts_anew.exchange(false)) cutter.clear();
    read_tempo();
    follow_controls();

    const auto side_chain = getBusBuffer(buffer, true, 1);
    const int sides = side_chain.getNumChannels();
    cutter.process({.left = buffer.getWritePointer(0),
                    .right = buffer.getWritePointer(1),
                    .side_left = sides > 0 ? side_chain.getReadPointer(0) : nullptr,
                    .side_right = sides > 0 ? side_chain.getReadPointer(std::min(1, sides - 1)) : nullptr},
                   buffer.getNumSamples(), storage.audio_in_non_os,
                   [&](float* left, float* right) { play_block(left, right, is_on); });
    if (cutter.latency() != getLatencySamples()) setLatencySamples(cutter.latency()); // once in its life
}

void OvrinfxAudioProcessor::read_tempo()
{
    const auto position = getPlayHead() ? getPlayHead()->getPosition() : juce::nullopt;
    const float ratio = position ? float(position->getBpm().orFallback(0.) / 120.) : 0.f;
    storage.temposyncratio = ratio > 0.f && std::isfinite(ratio) ? ratio : 1.f;
    storage.temposyncratio_inv = 1.f / storage.temposyncratio;
}

void OvrinfxAudioProcessor::play_block(float* left, float* right, bool is_on)
{
    if (sounding.has_request()) follow_controls();
    const bool input_active =
        get_absmax_block(left, BLOCK_QUADS) + get_absmax_block(right, BLOCK_QUADS) != 0.f;
    sounding.process(left, right, input_active, is_on);
}

// Once for each buffer, as hosts change nothing meanwhile, and in each block while an effect waits for its
// turn.
void OvrinfxAudioProcessor::follow_controls()
{
    std::unique_lock lock(storage.patch_mutex, std::defer_lock);
    if (isNonRealtime())
        lock.lock(); // a bounce waits for its effects
    else if (!lock.try_lock())
        return;
    take_changes();
    if (isNonRealtime()) sounding.work();
    sounding.update();
    if (sound_is_behind && !sounding.has_request()) {
        controls.copy_to(storage.get_patch().fx[0], storage.get_patch().global_values());
        sound_is_behind = false;
    }
    if (sounding.has_work() || untold.any()) builder.wake();
}
