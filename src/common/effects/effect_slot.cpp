/*
 * Replaces the effect of a slot without a click while sound goes on. A request moves `stage` from
 * settled to asked; work() builds the effect without holding the lock and sets ready. From then on
 * process() fades out what plays and finally clears `has_played`, which lets update() swap the
 * effect and write its parameters in one step. The old effect waits in `replaced` until work()
 * deletes it.
 */
#include "common/effects/effect_slot.h"

#include "common/base/xml.h"
#include "common/dsp/block_ops.h"
#include "common/dsp/lanes.h"
#include "common/effects/effect_types.h"
#include "common/effects/shared/fades.h"
#include "common/patch/patch.h"
#include "common/patch/slot_types.h"

#include <algorithm>
#include <cmath>

namespace
{
// Expects a declared parameter with its switches set, since both decide the range. Integers are
// clamped as doubles: 1e12 becomes the maximum, where converting it first would be undefined.
void set_number(Parameter& parameter, double number)
{
    if (!std::isfinite(number)) return;
    parameter.apply_extended_range(0.f); // some have a range for each position of that switch
    if (parameter.value_kind == ValueKind::floating)
        parameter.value.f = std::clamp(float(number), parameter.min_value.f, parameter.max_value.f);
    else
        parameter.value.i =
            int(std::clamp(number, double(parameter.min_value.i), double(parameter.max_value.i)));
}

// Silences what is no number or beyond all levels. Returns whether there was any.
bool remove_invalid(float* block)
{
    const f4 everywhere = f4::zero() == f4::zero();
    f4 found = f4::zero();
    for (int i = 0; i < BLOCK_SIZE; i += 4) {
        // NaN fails this comparison as infinity does, so one test finds both. The mask then zeroes
        // these samples and leaves the others bit for bit.
        const f4 x = f4::load_unaligned(block + i), valid = abs(x) < 1e8f;
        (x & valid).store_unaligned(block + i);
        found = found | (valid ^ everywhere);
    }
    return any(found);
}
}

// ---- Whole settings

bool has_members(int type)
{
    const EffectDescription* description = effect_description(type);
    return description && description->declare_member;
}

// Clears each parameter first, as those that the new type doesn't declare would keep labels,
// values and flags of the former effect. For fxt_off, which has no description, this clearing is
// all that happens.
void declare_anew(FxStorage& slot, int type, int member)
{
    slot.type.value.i = type;
    for (Parameter& parameter : slot.p) {
        parameter.set_type(ct_none);
        parameter.set_label(parameter.first_label);
        parameter.value.i = 0;
        parameter.reset_option_flags();
    }
    declare_effect(slot, {.set_defaults = true, .member = member});
}

EffectSetting EffectSetting::of(const FxStorage& slot)
{
    EffectSetting setting{.type = slot.type.value.i, .controls = {}};
    for (int k = 0; k < n_fx_params; ++k) {
        const Parameter& parameter = slot.p[k];
        const ParameterValue value = parameter.value;
        // What has no control type yet, or no more, keeps its word: whatever it means, it finds it again.
        setting.controls[k] = {.number = parameter.value_kind == ValueKind::floating ? double(value.f)
                                                                                     : double(value.i),
                               .switches = parameter.switches()};
    }
    return setting;
}

EffectSetting EffectSetting::read(int type, const TiXmlElement& element)
{
    EffectSetting setting{.type = type, .controls = {}};
    for (int k = 0; k < n_fx_params; ++k) {
        const std::string name = "p" + std::to_string(k);
        const auto is_on = [&](const char* key) {
            return xml::int_attribute(element, (name + key).c_str()) == 1;
        };
        setting.controls[k] = {.number = xml::float_attribute(element, name.c_str()),
                               .switches = {.temposync = is_on("_temposync"),
                                            .extend_range = is_on("_extend_range"),
                                            .absolute = is_on("_absolute"),
                                            .deactivated = is_on("_deactivated")}};
    }
    return setting;
}

int EffectSetting::member() const
{
    // Missing, negative and NaN numbers and those from 1e9 up give -1; what is left fits an int,
    // and 2.7 becomes 2.
    const double number = controls[0].number.value_or(-1.);
    return number >= 0. && number < 1e9 ? int(number) : -1;
}

void EffectSetting::write_to(FxStorage& slot) const
{
    // Declaring comes first, since it clears switches and values; the switches come before the
    // number, whose range may depend on them. A control without a number keeps what the
    // declaration gave it.
    declare_anew(slot, type, member());
    for (int k = 0; k < n_fx_params; ++k) {
        const Control& control = controls[k];
        slot.p[k].set_switches(control.switches);
        if (type != fxt_off && control.number) set_number(slot.p[k], *control.number);
    }
}

// ---- Requests

EffectSlot::EffectSlot(SoundContext& storage, FxStorage& slot, Place place)
    : storage(storage), slot(slot), place(place)
{
    if (place == on_a_track) input.restart();
}

int EffectSlot::request(const EffectSetting& setting)
{
    const std::lock_guard lock(requests);
    return ask({.type = setting.type, .setting = setting});
}

// Compares with the type that is on its way, if there is one. With a chorus playing and a reverb
// waiting, asking for the reverb changes nothing, while asking for the chorus is a new request.
void EffectSlot::request_type(int type)
{
    const std::lock_guard lock(requests);
    if (type != (waits_for_parameters() ? wanted.type : int(slot.type.value.i))) ask({.type = type});
}

// The caller holds `requests`. The number grows with each call, which is how work() notices that
// its build is out of date. An effect already built for the former request stays in `next` until
// work() discards it.
int EffectSlot::ask(const Request& request)
{
    const int number = wanted.number + 1;
    wanted = request;
    wanted.number = number;
    stage = Stage::asked;
    return number;
}

bool EffectSlot::take_position(int control, float position)
{
    const std::lock_guard lock(requests);
    const bool waits = waits_for_parameters();
    const int type = waits ? wanted.type : int(slot.type.value.i);
    if (control != 0 || !has_members(type)) {
        if (waits) wanted.positions[control] = position;
        return waits;
    }
    if (!waits) {
        const int member = slot.p[0].value_at(position).i;
        if (member != present_member()) ask({.type = type, .member = member});
        return true;
    }
    // A host may ramp over the members: if each of them began the wait anew, none would ever come.
    if (wanted.setting || wanted.member >= 0 || wanted.positions[0] >= 0.f) {
        // Each position overwrites the one before: of a ramp 0.1, 0.2, 0.3 over three members, the
        // first starts a build, and if that outlasts the ramp, 0.3 alone gets a turn after it.
        wanted.next_member = position;
        return true;
    }
    // So far a type was asked for without a choice of member. The new number makes work() drop a
    // build that is under way without that choice; the other positions carry over.
    Request request{.type = type, .positions = wanted.positions};
    request.positions[0] = position; // whose meaning comes with the type
    ask(request);
    return true;
}

// ---- Work that takes time

int EffectSlot::member_of(const Request& request) const
{
    // A setting decides before a chosen member, and that before a position. To translate a
    // position, the type's first parameter must be declared; the slot still describes the effect
    // that plays, so a spare FxStorage serves for it.
    if (!has_members(request.type)) return -1;
    if (request.setting) return request.setting->member();
    if (request.member >= 0) return request.member;
    if (request.positions[0] < 0.f) return -1;
    const auto declared = std::make_unique<FxStorage>();
    declare_anew(*declared, request.type, -1);
    return declared->p[0].value_at(request.positions[0]).i;
}

int EffectSlot::present_member() const
{
    return has_members(slot.type.value.i) ? int(slot.p[0].value.i) : -1;
}

void EffectSlot::work()
{
    for (;;) {
        // Outside the lock's scope, so that the destructors run after its release; freeing
        // megabytes under the lock could hold up the audio thread.
        std::unique_ptr<Effect> deleted, unused;
        Request request;
        {
            const std::lock_guard lock(requests);
            deleted = std::move(replaced);
            has_replaced = false;
            if (stage != Stage::asked) return;
            unused = std::move(next);
            request = wanted;
        }
        if (!request.is_reset) request.member = member_of(request);
        // The running effect can serve again if type and member stay and it resets quickly, since
        // carry_out() may call its init() on the audio thread. One that resets slowly is replaced
        // even by its own kind.
        const bool fits = !request.is_reset && effect && !effect->resets_slowly() &&
                          request.type == slot.type.value.i && request.member == present_member();
        std::unique_ptr<Effect> built = fits ? nullptr : build(request.type, request.member);

        const std::lock_guard lock(requests);
        if (wanted.number != request.number) continue; // somebody wants something else by now
        // Just the member goes back: `wanted` may have gathered positions during the build, which
        // copying the whole request would lose.
        wanted.member = request.member;
        effect_stays = fits;
        next = std::move(built);
        stage = Stage::ready;
        return;
    }
}

std::unique_ptr<Effect> EffectSlot::create(int type, int member) const
{
    return create_effect(type, &storage, &slot, storage.get_patch().global_values(), std::max(member, 0));
}

std::unique_ptr<Effect> EffectSlot::build(int type, int member) const
{
    auto built = create(type, member);
    if (built) built->init();
    return built;
}

// ---- Taking over

EffectSlot::Change EffectSlot::update()
{
    // The plain read spares the usual block an exchange. reset() may lock `requests` itself, so it
    // has to run before the lock below is taken.
    if (wants_reset.load(std::memory_order_relaxed) && wants_reset.exchange(false)) reset();
    if (stage != Stage::ready || (*this && has_played)) return {}; // what plays fades out first
    // The audio thread doesn't wait for the lock: if it is held, a later block tries again. A
    // `replaced` that work() hasn't fetched yet also postpones the change, as overwriting it would
    // delete an effect here.
    const std::unique_lock lock(requests, std::try_to_lock);
    return lock && !replaced ? carry_out() : Change{};
}

EffectSlot::Change EffectSlot::finish()
{
    {
        const std::lock_guard lock(requests);
        // Otherwise carry_out() would ask for this member at its end, and finish() would return
        // with a request still open.
        if (stage != Stage::settled && wanted.next_member >= 0.f) { // at once
            Request last{.type = wanted.type, .positions = wanted.positions};
            last.positions[0] = wanted.next_member;
            ask(last);
        }
    }
    work();
    Change change;
    {
        const std::lock_guard lock(requests);
        change = carry_out();
    }
    presence.restart();
    work();
    return change;
}

EffectSlot::Change EffectSlot::carry_out()
{
    if (stage != Stage::ready) return {};
    Change change{.request = wanted.number};
    if (!wanted.is_reset) {
        // Compared before write_parameters() changes the slot.
        const bool same_type = wanted.type == slot.type.value.i,
                   same_member = wanted.member == present_member();
        change.what = !same_type ? Change::type : !same_member ? Change::member : Change::settings;
        write_parameters();
    }
    if (effect_stays)
        effect->init();
    else {
        replaced = std::exchange(effect, std::move(next));
        has_replaced = replaced != nullptr;
    }
    begin_silent();
    stage = Stage::settled;
    ask_for_next_member();
    return change;
}

void EffectSlot::ask_for_next_member()
{
    if (wanted.next_member < 0.f) return;
    const int member = slot.p[0].value_at(wanted.next_member).i;
    if (member != present_member())
        ask({.type = slot.type.value.i, .member = member, .positions = wanted.positions});
}

void EffectSlot::write_parameters()
{
    if (wanted.setting)
        wanted.setting->write_to(slot);
    else
        declare_anew(slot, wanted.type, wanted.member);
    // Starts at 1 for a type with members, whose position 0 has done its work in choosing one.
    // Positions came after the request, so they win over the numbers of its setting.
    for (int k = has_members(wanted.type); k < n_fx_params; ++k)
        if (wanted.positions[k] >= 0.f) slot.p[k].set_value_normalized(wanted.positions[k]);
    copy_values();
}

// The effect's first block may come before the patch's next copy.
void EffectSlot::copy_values()
{
    ParameterValue* values = storage.get_patch().global_values();
    for (const Parameter& parameter : slot.p) values[parameter.id] = parameter.value;
}

void EffectSlot::begin_silent()
{
    tail = 0.;
    quiet_blocks = 0;
    settings_before_rest.reset();
    awaits_new = has_played = false;
}

void EffectSlot::reload()
{
    {
        const std::lock_guard lock(requests);
        stage = Stage::settled;
        next.reset();
        replaced.reset();
        has_replaced = false;
    }
    EffectSetting::of(slot).write_to(slot);
    copy_values();
    effect = nullptr; // before the next one takes its memory
    effect = build(slot.type.value.i, present_member());
    begin_silent();
    presence.restart();
}

void EffectSlot::follow_samplerate()
{
    const std::lock_guard lock(requests);
    if (next) next->init();
    if (effect) effect->init();
    if (place == on_a_track) input.restart();
    begin_silent();
    presence.restart();
}

// ---- Playing

void EffectSlot::reset()
{
    if (!effect) return;
    tail = 0.;
    if (!effect->resets_slowly()) return effect->reset();

    // From here on the slot counts as empty and passes the sound on. A request that already waits
    // brings a new effect anyway, since work() doesn't keep one that resets slowly; so this asks
    // just when none waits.
    awaits_new = true;
    presence.restart_at(0.f); // the new one fades in where a sound is under way
    const std::lock_guard lock(requests);
    if (stage == Stage::settled)
        ask({.type = slot.type.value.i, .member = present_member(), .is_reset = true});
}

// A share this near either end, 60 dB down, counts as the end of a fade.
static constexpr float inaudible = 0.001f;

bool EffectSlot::process(float* left, float* right, bool input_active, bool is_on)
{
    if (place == on_a_track) input.write(left, right);
    if (!*this) {
        presence.restart_at(0.f);
        return pass(left, right, input_active);
    }
    const bool goes_on = is_on && stage != Stage::ready;
    presence.set_target_smoothed(goes_on ? 1.f : 0.f);
    if (goes_on && presence.current > 1.f - inaudible) return run(left, right, input_active);
    if (!goes_on && presence.current < inaudible) {
        // The reset happens once per fade-out, and clearing `has_played` is what lets update()
        // take over the next effect.
        if (std::exchange(has_played, false)) reset();
        return pass(left, right, input_active);
    }
    alignas(16) float wet_left[BLOCK_SIZE], wet_right[BLOCK_SIZE];
    copy_block(left, wet_left, BLOCK_QUADS);
    copy_block(right, wet_right, BLOCK_QUADS);
    if (!has_played) fade_in(wet_left, wet_right); // or the step at its start would echo
    const bool may_sound = run(wet_left, wet_right, input_active);
    pass(left, right, input_active);
    presence.fade_2_blocks_to(left, wet_left, right, wet_right, left, right, BLOCK_QUADS);
    return may_sound || input_active;
}

bool EffectSlot::pass(float* left, float* right, bool input_active)
{
    if (place == on_a_track) input.read(effect ? effect->latency() : 0, left, right);
    if (place != on_a_side) return input_active;
    clear_block(left, BLOCK_QUADS);
    clear_block(right, BLOCK_QUADS);
    return false;
}

bool EffectSlot::has_fallen_silent() const
{
    constexpr float longest_pause = 10.f; // seconds, within what an effect plays of the past
    // At 48 kHz that is more than 480000 samples, or 15000 blocks of 32.
    return float(quiet_blocks * BLOCK_SIZE) > longest_pause * storage.samplerate;
}

EffectSlot::PlayedSettings EffectSlot::present_settings() const
{
    PlayedSettings settings;
    const ParameterValue* values = storage.get_patch().global_values();
    for (int k = 0; k < n_fx_params; ++k) {
        settings.words[k] = values[slot.p[k].id].i;
        settings.switches[k] = slot.p[k].switches();
    }
    return settings;
}

// What was turned while the effect rested would glide under the next note. Here nobody hears it.
void EffectSlot::catch_up()
{
    constexpr int longest_glide = 24; // blocks, until a twentieth of the way is left or much less
    for (int block = 0; block < longest_glide; ++block) {
        alignas(16) float left[BLOCK_SIZE] = {}, right[BLOCK_SIZE] = {};
        effect->process(left, right);
    }
}

// Skips the audio once the input has been silent for as long as the effect rings, and keeps invalid numbers
// out of the effect and of what follows it.
bool EffectSlot::run(float* left, float* right, bool input_active)
{
    has_played = true;
    const int ringout = effect->ringout_blocks();
    const bool fades = !input_active && ringout != Effect::never;
    // With a ringout of 100 blocks each silent one takes 0.01. If it is turned to 50 halfway, the
    // 0.5 left means 25 blocks. A ringout of 0 gives an infinite step, which the maximum turns
    // into 0.
    tail = fades ? std::max(tail - 1. / ringout, 0.) : 1.; // as a share: its decay may be turned meanwhile
    // Ringout 4 with fading 2 gives 3, 2, 1, 0: the second block fades from 1 to 0.5, the third
    // from 0.5 to 0, and then the effect rests.
    const int remaining = int(std::lround(tail * ringout));
    if (input_active || effect->sounds_by_itself()) quiet_blocks = 0;

    if (fades ? remaining == 0 : has_fallen_silent()) {
        if (!settings_before_rest) settings_before_rest = present_settings();
        effect->process_controls_only();
        return false;
    }
    if (settings_before_rest && *std::exchange(settings_before_rest, {}) != present_settings()) catch_up();
    remove_invalid(left);
    remove_invalid(right);
    effect->process(left, right);
    // Two variables, because `||` on the calls would skip the right side once the left had failed.
    const bool left_failed = remove_invalid(left), right_failed = remove_invalid(right);
    if (left_failed || right_failed) reset();
    // What sounds for longer than that, as some do with full feedback, doesn't just stop.
    if (const int fading = effect->fading_blocks(); fades && remaining <= fading)
        fade(left, right, float(remaining) / float(fading), float(remaining - 1) / float(fading));
    if (!input_active) {
        const float level =
            std::max(get_absmax_block(left, BLOCK_QUADS), get_absmax_block(right, BLOCK_QUADS));
        quiet_blocks = level < 1e-6f ? quiet_blocks + 1 : 0;
    }
    return true;
}
