#pragma once

#include "common/dsp/ramp.h"
#include "common/effects/effect.h"
#include "common/effects/shared/late_mix.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <optional>

class TiXmlElement;

// The parameters as they are after the user has chosen this type, or another member of it (-1: none yet).
void declare_anew(FxStorage&, int type, int member);
bool has_members(int type); // a type with many effects behind its first control

// All that the user sets in a slot, as one value: for snapshots, presets, copy and paste.
struct EffectSetting
{
    struct Control
    {
        std::optional<double> number = {}; // whatever the control's kind; none: its default
        ParameterSwitches switches = {};
    };

    int type = fxt_off;
    std::array<Control, n_fx_params> controls;

    static EffectSetting of(const FxStorage&);
    static EffectSetting read(int type, const TiXmlElement&); // of a snapshot or preset

    // In the order that a slot needs: type, member, switches, numbers. They end up within their ranges.
    void write_to(FxStorage&) const;

    int member() const; // that its first number chooses, in a type that has members
};

// A place for one effect: its parameters in the patch, and what sounds there. The instrument has eight of
// them, the effects bank has one.
//
// What the user or the host wants is left as a request. A thread with time builds the effect for it, which
// may take megabytes, and the audio thread takes it over at a block's start,
// together with the new parameters.
class EffectSlot
{
public:
    enum Place
    {
        in_the_way, // without an effect, the sound goes on as it came
        on_a_track, // likewise, but as late as with the effect: the host makes up for it
        on_a_side   // without an effect there is silence
    };
    EffectSlot(SoundContext&, FxStorage&, Place = in_the_way);
    EffectSlot(const EffectSlot&) = delete;
    virtual ~EffectSlot() = default;

    // ---- From any thread, also from the audio thread. The last request counts.
    int request(const EffectSetting&); // its number: see Change
    void request_type(int type);       // with the type's own settings
    void request_reset() { wants_reset = true; }

    // For each position (0 to 1) that a control is set to. True: the slot has taken it. It does so when the
    // control chooses a member, which is a request, and while a request waits: the new effect gets the
    // position then. Otherwise the parameter takes it.
    bool take_position(int control, float position);

    bool has_request() const { return stage != Stage::settled; }

    // ---- On a thread with time, under the patch_mutex
    bool has_work() const { return stage == Stage::asked || has_replaced; }
    void work(); // builds what was asked for, deletes what was replaced

    // ---- At a block's start, or while no audio runs; under the patch_mutex
    struct Change
    {
        enum What
        {
            nothing,
            settings,
            member, // and with it names and kinds of the controls
            type
        };
        What what = nothing;
        int request = 0; // that was carried out
    };
    Change update(); // carries out what is ready

    // ---- While no audio runs
    Change finish();          // carries out a request at once
    void reload();            // the parameters were replaced: they get a new effect
    void follow_samplerate(); // after it has changed

    // ---- On the audio thread
    void reset();
    explicit operator bool() const { return effect && !awaits_new; } // has something to play

    // One block in place; returns whether there may be output. Nothing clicks: what is switched off, or makes
    // room for another effect, fades out first. It ends its tails then, and begins silent when it comes back.
    bool process(float* left, float* right, bool input_active, bool is_on = true);
    bool is_heard(bool is_on) const { return *this && (is_on || has_played); } // otherwise process can wait

    // For the editor's meters, and for tests. It stays while the patch_mutex is held.
    Effect* running_effect() const { return effect.get(); }

protected:
    virtual std::unique_ptr<Effect> create(int type, int member) const; // tests have effects of their own

private:
    enum class Stage
    {
        settled,
        asked,
        ready
    };
    struct Request
    {
        int number = 0;
        int type = fxt_off;
        int member = -1;                           // -1: none was chosen
        std::optional<EffectSetting> setting = {}; // none: as new
        bool is_reset = false;                     // the parameters stay as they are
        std::array<float, n_fx_params> positions = {-1.f, -1.f, -1.f, -1.f, -1.f, -1.f,
                                                    -1.f, -1.f, -1.f, -1.f, -1.f, -1.f}; // since; -1: none
        float next_member = -1.f; // the latest position that chooses a member: its turn comes after this
    };

    int ask(const Request&);
    bool waits_for_parameters() const { return stage != Stage::settled && !wanted.is_reset; }
    int member_of(const Request&) const;
    int present_member() const;
    std::unique_ptr<Effect> build(int type, int member) const;
    Change carry_out();
    void ask_for_next_member();
    void write_parameters();
    void copy_values();
    void begin_silent();
    bool run(float* left, float* right, bool input_active);
    bool has_fallen_silent() const;
    struct PlayedSettings
    {
        std::array<std::int32_t, n_fx_params> words; // of the values, with their modulation
        std::array<ParameterSwitches, n_fx_params> switches;
        bool operator==(const PlayedSettings&) const = default;
    };
    PlayedSettings present_settings() const;
    void catch_up(); // with them
    bool pass(float* left, float* right, bool input_active);

    SoundContext& storage;
    FxStorage& slot;
    const Place place;
    std::unique_ptr<Effect> effect;
    BlockLinearInterpolator presence; // of the effect in the sound
    LateSound input;                  // on a track
    bool has_played = false;          // since its last reset
    double tail = 0.;                 // the share that is still to come, once the input is silent
    int quiet_blocks = 0;             // at both ends, up to now: for effects that ring without end
    std::optional<PlayedSettings> settings_before_rest;
    bool awaits_new = false; // the effect is to be heard no more
    std::atomic<bool> wants_reset{false};

    std::mutex requests; // held for moments. Guards what follows
    Request wanted;
    bool effect_stays = false; // the one that runs is right for the request, too
    std::unique_ptr<Effect> next, replaced;
    std::atomic<Stage> stage{Stage::settled};
    std::atomic<bool> has_replaced{false};
};
