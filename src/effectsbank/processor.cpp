/*
 * Runs one effect for the host and keeps three things in step: the host's parameters, the controls
 * on fx[1] and the sounding effect on fx[0]. takeChanges compares the parameters with taken and
 * hands differences to the controls, while choose sets up a whole effect and writes its values
 * back to the parameters. For each buffer, play has followControls copy the controls to fx[0], and
 * playBlock makes the sound. The patch lock guards this exchange. What the host must hear gathers
 * in untold: change tells it directly, the audio path only passes it on to news.
 */
#include "effectsbank/processor.h"

#include "common/base/xml.h"
#include "common/dsp/block_ops.h"
#include "common/storage/user_defaults.h"
#include "effectsbank/editor.h"

#include <algorithm>
#include <cmath>
#include <string_view>

using Layout = FxBankParameterLayout;

static const juce::AudioChannelSet stereo = juce::AudioChannelSet::stereo();

static constexpr float all_feature_values = 255.f;
static float position_of_features(int bits)
{
    return float(bits) / all_feature_values;
}

// JUCE's own parameter classes keep setValue private, but it can be called through the base class.
static void set_value(juce::AudioProcessorParameter& parameter, float position) // and tell nobody
{
    parameter.setValue(position);
}

OvrinfxAudioProcessor::OvrinfxAudioProcessor(const OvrinStorage::Folders& folders)
    : AudioProcessor(BusesProperties()
                         .withInput("Input", stereo)
                         .withOutput("Output", stereo)
                         .withInput("Sidechain", stereo)),
      storage(folders), controls(storage.get_patch().fx[1]),
      sounding(storage, storage.get_patch().fx[0], EffectSlot::on_a_track), builder("ovrin effects", [this] {
          const std::lock_guard looking(storage.patch_mutex);
          sounding.work();
      })
{
    storage.user_default_overrides[std::string(preferences::high_precision.key)] = {0, ""};
    storage.follow_tempo(120.);

    always.set_output(1.f);
    // Comes before the parameters are made, as their defaults are read from the controls.
    controls.choose(fxt_delay);
    // JUCE owns the parameter from here on and lists it to the host in the order of these calls,
    // which therefore has to be that of the layout.
    const auto add = [this](auto* parameter, int index) {
        addParameter(parameters[index] = parameter);
        return parameter;
    };
    // Accepts a decimal comma, so "0,5" is read as 0.5.
    const auto typed = juce::AudioParameterFloatAttributes().withValueFromStringFunction(
        [](const juce::String& text) { return text.replaceCharacter(',', '.').getFloatValue(); });
    for (int place = 0; place < n_fx_params; ++place) {
        const juce::String number(place);
        add(new juce::AudioParameterFloat(juce::ParameterID("fx_parm_" + number, 1), "FX Parameter " + number,
                                          juce::NormalisableRange(0.f, 1.f),
                                          controls[place].get_value_normalized(), typed),
            Layout::values + place);
    }
    typeParameter = add(new FxTypeParameter, Layout::type);
    for (int place = 0; place < n_fx_params; ++place) {
        const juce::String number(place);
        add(new juce::AudioParameterInt(juce::ParameterID("fx_temposync_" + number, 1),
                                        "FX Temposync " + number, 0, 255, 0),
            Layout::features + place);
    }
    // Also fills taken, so that the first takeChanges doesn't mistake the starting values for
    // changes by the host.
    choose({.type = fxt_delay});
    untold.reset();
    sounding.finish();
}

OvrinfxAudioProcessor::~OvrinfxAudioProcessor()
{
    // The builder's work uses storage and sounding, so it has to end before they are destroyed.
    builder.stop();
}

bool OvrinfxAudioProcessor::isBusesLayoutSupported(const BusesLayout& layout) const
{
    // The side chain may have any layout: play copes with none, one or more channels.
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
    ChangedParameters changed;
    {
        const std::lock_guard lock(storage.patch_mutex);
        // What the host has moved so far goes first, so that work starts from the current controls
        // and has the last word.
        takeChanges();
        work();
        changed = std::exchange(untold, {});
    }
    if (sounding.has_work()) builder.wake();
    tellHost(changed);
}

void OvrinfxAudioProcessor::idle()
{
    // While sound is playing, followControls takes the host's changes. Only if no buffer has come
    // since the last call is it done here, with no work of its own.
    if (!hasPlayed.exchange(false)) change([] {});
}

void OvrinfxAudioProcessor::resetFxType(int type)
{
    // Without positions or switches in the choice, the new effect keeps its own.
    change([&] { choose({.type = type}); });
}

void OvrinfxAudioProcessor::setUserEditingParameter(int parameter, bool editing)
{
    // While this is set, followControls counts the parameter as turned each time it copies the
    // controls. Each begin needs its end, since the host is told of both.
    held = editing ? parameter : -1;
    if (editing)
        parameters[parameter]->beginChangeGesture();
    else
        parameters[parameter]->endChangeGesture();
}

void OvrinfxAudioProcessor::moveParameter(int parameter, float position)
{
    // takeChanges sees this move as if the host had made it and wouldn't report it back, hence the
    // explicit mark in untold. If the move chooses another type or member, choose marks the other
    // parameters that change.
    change([&] {
        if (parameter < Layout::type) position = controls.offered_position(parameter, position);
        set_value(*parameters[parameter], position);
        takeChanges();
        turned.set(parameter);
        untold.set(parameter);
    });
}

void OvrinfxAudioProcessor::setFeature(int place, int bit, bool on)
{
    // With bits 5, switching off bit 4 leaves 1, stored as 1 / 255.
    const int bits = featureBits(place);
    moveParameter(Layout::features + place, position_of_features(on ? bits | bit : bits & ~bit));
}

int OvrinfxAudioProcessor::featureBits(int place) const
{
    // Rounds, as a division by 255 and back may land just beside the whole number.
    return juce::roundToInt(all_feature_values * position(Layout::features + place));
}

// Moves a parameter part of the way to a target. From 0.2 to 0.8, a way of 0.5 gives 0.5 if the
// parameter glides. One that doesn't glide stays put until the change is due or the way is
// complete, and then jumps to the target.
void OvrinfxAudioProcessor::automate(int parameter, float position, float way, bool isDue)
{
    if (way < 1.f && gliding[std::size_t(parameter)])
        position = std::lerp(this->position(parameter), position, way);
    else if (way < 1.f && !isDue)
        return;
    set_value(*parameters[parameter], position);
    // Remembered even if the position is the same as before: takeChanges needs to know that the
    // value was given.
    automated.set(parameter);
}

// From the host's parameters to the controls. A type that comes together with values gets them, and keeps its
// own for the others.
void OvrinfxAudioProcessor::takeChanges(const ChangedParameters& automated)
{
    // taken holds the positions as last seen here. Each is replaced while it is compared, so a
    // change is found once only.
    ChangedParameters changed;
    for (int i = 0; i < Layout::count; ++i) {
        const float now = position(i);
        changed[std::size_t(i)] = now != std::exchange(taken[std::size_t(i)], now);
    }
    if (changed.none()) return;

    // The first value may select a member of the effect, which is then set up anew just like
    // another type.
    const bool chooses_member = changed[Layout::values] && controls.chooses_member(taken[Layout::values]);
    if (changed[Layout::type] || chooses_member) {
        // A value sent along with the type may equal the old one and so show no difference. If 0.5
        // stays 0.5, it still has to replace the new effect's own value.
        changed |= automated;
        Choice choice{.type = typeParameter->type()};
        for (int place = 0; place < n_fx_params; ++place) {
            if (changed[Layout::values + place]) choice.positions[place] = taken[place];
            if (changed[Layout::features + place])
                choice.features[place] = {all_feature_bits, featureBits(place)};
        }
        return choose(choice);
    }
    // The switches go first because they decide what a position means; for the same reason a
    // switched control gets its position again, even if that hasn't moved.
    for (int place = 0; place < n_fx_params; ++place) {
        const bool switched = changed[Layout::features + place];
        if (switched) controls.set_features(place, featureBits(place));
        if (switched || changed[Layout::values + place]) controls.set_position(place, taken[place]);
    }
    followChange();
}

void OvrinfxAudioProcessor::followChange()
{
    // Callers hold the patch lock once the processor is in use, as followControls clears
    // soundIsBehind under it.
    effectLatency = controls.latency(storage.samplerate);
    soundIsBehind = true;
    ++controlRevision;
}

// Member, switches and positions in this order: each gives a meaning to what follows.
void OvrinfxAudioProcessor::choose(const Choice& choice)
{
    const auto& [type, positions, numbers, features] = choice;
    // Set as a number, not as a position, so that a stored type outside the list survives. For
    // such a type getValue gives the no-effect position, which setValue ignores when show passes
    // it on.
    typeParameter->setType(type);
    show(Layout::type, typeParameter->getValue());
    controls.choose(type);
    // A stored number wins over the position, which shifts when the list of members grows.
    if (positions[0]) controls.choose_member(numbers[0].value_or(controls.member_at(*positions[0])));

    for (int place = 0; place < n_fx_params; ++place) {
        const auto [known, on] = features[place];
        // Only known bits are replaced. If the control has 10, and known and on are both 1, the
        // result is 11; with known 0 it keeps its 10.
        const int bits = (controls.features(place) & ~known) | (on & known);
        controls.set_features(place, bits);
        show(Layout::features + place, position_of_features(bits));

        auto position = positions[place];
        if (position && numbers[place])
            position = controls.position_of_choice(place, *numbers[place], *position);
        if (position) controls.set_position(place, *position);
        // A place without a given position shows what the control has after the changes above.
        show(Layout::values + place, position.value_or(controls[place].get_value_normalized()));
    }
    // Comes last, as the setting it passes on has to include everything chosen above.
    sounding.request(controls.setting());
    followChange();
}

// Writes the parameter and taken together, so that takeChanges won't take this for a move by the
// host. Only a real difference is marked for telling.
void OvrinfxAudioProcessor::show(int parameter, float position)
{
    set_value(*parameters[parameter], position);
    if (std::exchange(taken[parameter], position) != position) untold.set(parameter);
}

void OvrinfxAudioProcessor::tellHost(const ChangedParameters& changed)
{
    // Only sends the message, as the parameters already hold their values. The position is read
    // now, so the host gets the latest one.
    for (int i = 0; changed.any() && i < Layout::count; ++i)
        if (changed[i]) parameters[i]->sendValueChangedMessageToListeners(position(i));
}

// ---- What the host's project keeps

static juce::String attribute(const char* stem, int place)
{
    return stem + juce::String(place);
}
static constexpr const char *value_attribute = "fxp_", *choice_attribute = "fxp_choice_",
                            *features_attribute = "fxp_param_features_",
                            *older_temposync_attribute = "fxp_temposync_";

void OvrinfxAudioProcessor::getStateInformation(juce::MemoryBlock& state)
{
    juce::XmlElement element("ovrinfx");
    element.setAttribute("streamingVersion", 1);
    const std::lock_guard looking(storage.patch_mutex);
    // Brings the controls up to date first, since the choice numbers come from them and the values
    // from taken.
    takeChanges();
    for (int place = 0; place < n_fx_params; ++place) {
        element.setAttribute(attribute(value_attribute, place), taken[Layout::values + place]);
        if (const auto number = controls.choice(place)) // positions move when there are more to choose from
            element.setAttribute(attribute(choice_attribute, place), *number);
        element.setAttribute(attribute(features_attribute, place), featureBits(place));
    }
    element.setAttribute("fxt", typeParameter->type());
    copyXmlToBinary(element, state);
}

void OvrinfxAudioProcessor::setStateInformation(const void* data, int size)
{
    // JUCE writes "VC2!", the length of the text, and the text. Its own reader can be led astray for ever.
    constexpr std::size_t at_length = 4, at_text = 8;
    // A negative size counts as empty. Data that fails one of the checks below leaves the current
    // effect as it is.
    const std::string_view state(static_cast<const char*>(data), std::size_t(std::max(size, 0)));
    if (state.size() <= at_text || !state.starts_with("VC2!")) return;
    TiXmlDocument document;
    // The length comes from the data itself; substr ends at the end of the data if it claims more.
    const std::size_t length = juce::ByteOrder::littleEndianInt(&state[at_length]);
    if (!xml::parse(document, state.substr(at_text, length))) return;
    const TiXmlElement& element = *document.RootElement();
    if (element.ValueStr() != "ovrinfx") return;

    const auto number = [&](const char* stem, int place) {
        return xml::int_attribute(element, attribute(stem, place).toRawUTF8());
    };
    Choice choice{.type = xml::int_attribute(element, "fxt").value_or(1)};
    for (int place = 0; place < n_fx_params; ++place) {
        const double position =
            xml::float_attribute(element, attribute(value_attribute, place).toRawUTF8()).value_or(0.);
        // A missing value, infinity or NaN becomes 0, and the rest is limited to 0 to 1.
        choice.positions[place] = std::isfinite(position) ? juce::jlimit(0.f, 1.f, float(position)) : 0.f;
        choice.numbers[place] = number(choice_attribute, place);
        // The older attribute knows about tempo sync alone, so the other switches stay as the
        // effect has them.
        if (const auto bits = number(features_attribute, place))
            choice.features[place] = {all_feature_bits, *bits};
        else if (const auto older = number(older_temposync_attribute, place))
            choice.features[place] = {temposync_bit, *older ? temposync_bit : 0};
    }

    // Taken only after parsing, so that the audio thread doesn't miss its turn in followControls
    // for that long.
    const std::lock_guard lock(storage.patch_mutex);
    takeChanges();
    choose(choice);
    untold.reset(); // the host asks by itself
    if (sounding.has_work()) builder.wake();
}

// ---- Sound

void OvrinfxAudioProcessor::prepareToPlay(double samplerate, int)
{
    const std::lock_guard lock(storage.patch_mutex);
    if (samplerate > 0.) storage.set_samplerate(float(samplerate));
    cutter.clear();
    sounding.finish();
    sounding.follow_samplerate();
    // The latency was worked out for the former sample rate, so it is asked for again.
    effectLatency = controls.latency(storage.samplerate);
}

void OvrinfxAudioProcessor::play(juce::AudioBuffer<float>& buffer, bool is_on)
{
    if (buffer.getNumChannels() < 2) return;
    const FlushDenormals flush;
    hasPlayed = true;
    const bool isFirst = startsAnew.exchange(false);
    if (isFirst) cutter.clear();
    readTempo();
    followControls();
    // Comes after followControls, so that the effect starts from values that have just been
    // copied.
    if (isFirst) played.refresh_effect(storage.get_patch().fx[0], false);

    const auto side_chain = getBusBuffer(buffer, true, 1);
    // A mono side chain feeds both sides: with one channel, min(1, 0) picks channel 0 again.
    // Without channels both pointers are null.
    const int sides = side_chain.getNumChannels();
    // The host's buffers may have any length; the cutter calls playBlock with blocks of the fixed
    // size that the effect needs.
    cutter.process({.left = buffer.getWritePointer(0),
                    .right = buffer.getWritePointer(1),
                    .side_left = sides > 0 ? side_chain.getReadPointer(0) : nullptr,
                    .side_right = sides > 0 ? side_chain.getReadPointer(std::min(1, sides - 1)) : nullptr},
                   buffer.getNumSamples(), storage.audio_in_non_os,
                   [&](float* left, float* right) { playBlock(left, right, is_on); });
    // Gives notice once for each new latency and not in every buffer. If 64 is known and 96 is
    // found, unknownLatency goes from 0 to 96 and sets the news; in the next buffer it is 96
    // already.
    const int late = latency(), unknown = late != knownLatency ? late : 0;
    if (std::exchange(unknownLatency, unknown) != unknown && unknown)
        news.set(Layout::type); // for the host to come by and ask
}

void OvrinfxAudioProcessor::readTempo()
{
    const auto position = getPlayHead() ? getPlayHead()->getPosition() : juce::nullopt;
    // Without a play head, a position or a tempo from the host, 120 is used.
    storage.follow_tempo(position ? position->getBpm().orFallback(120.) : 120.);
}

void OvrinfxAudioProcessor::playBlock(float* left, float* right, bool is_on)
{
    if (sounding.has_request()) followControls();
    OvrinPatch& patch = storage.get_patch();
    played.step();
    played.refresh_effect(patch.fx[0], sounding.is_heard(false)); // a new effect begins with its values
    played.modulate(patch.global_values(), patch.modulation_global, {{&always}});
    // Only exact silence in both channels counts as no input.
    const bool input_active =
        get_absmax_block(left, BLOCK_QUADS) + get_absmax_block(right, BLOCK_QUADS) != 0.f;
    sounding.process(left, right, input_active, is_on);
}

// Once for each buffer, as hosts change nothing meanwhile, and in each block while an effect
// waits for its turn.
void OvrinfxAudioProcessor::followControls()
{
    // In real time the audio thread never waits for the lock. If another holds it, the differences
    // from taken and the marks in automated stay for the next call.
    std::unique_lock lock(storage.patch_mutex, std::defer_lock);
    if (isNonRealtime())
        lock.lock(); // a bounce waits for its effects
    else if (!lock.try_lock())
        return;
    takeChanges(std::exchange(automated, {}));
    // Done here and now, so that a bounce doesn't run on with the former effect while the builder
    // gets ready.
    if (isNonRealtime()) sounding.work();
    sounding.update();
    // While a request is waiting, the controls already belong to the new effect but fx[0] to the
    // old one, so the copy has to wait as well.
    if (soundIsBehind && !sounding.has_request()) {
        // Of that, the host may repeat what it was told a moment ago.
        if (const int parameter = held; parameter >= 0) turned.set(std::size_t(parameter));
        controls.copy_to(storage.get_patch().fx[0], played, std::exchange(turned, {}));
        soundIsBehind = false;
    }
    if (sounding.has_work()) builder.wake();
    // Noted here for automate, which can then tell gliding values without touching the controls.
    for (int place = 0; place < n_fx_params; ++place)
        gliding[std::size_t(Layout::values + place)] = controls[place].value_kind == ValueKind::floating;
    // Added to what is there, as earlier news may not have been passed on yet.
    news |= std::exchange(untold, {});
}
