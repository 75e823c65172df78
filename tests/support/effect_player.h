#pragma once

#include "chance.h"
#include "common/effects/effect_slot.h"
#include "common/effects/effect_types.h"
#include "common/patch/slot_types.h"
#include "oscillator_player.h"

// The first effect slot of a patch, which can be set and played on its own.
struct EffectPlayer
{
    SoundContext context;
    FxStorage& slot = context.get_patch().fx[0];
    EffectSlot place{context, slot};
    Effect* effect = nullptr;       // that runs there
    std::vector<float> left, right; // what came out
    std::size_t played = 0;         // samples since the start

    explicit EffectPlayer(int type, const std::vector<Sound::Setting>& settings = {}, float rate = 48000.f)
    {
        context.set_samplerate(rate);
        context.temposyncratio = context.temposyncratio_inv = 1.f; // 120 beats a minute
        seed_everything(context);
        slot.type.value.i = type;
        declare_effect(slot, {.set_defaults = true});
        for (const auto& setting : settings) set(setting.parameter, setting.value);
        start();
    }

    void start()
    {
        copy_values();
        place.reload();
        effect = place.running_effect();
        played = 0;
    }

    // Holds from the next block on.
    void set(int parameter, float value)
    {
        if (slot.p[parameter].value_kind == ValueKind::floating)
            slot.p[parameter].value.f = value;
        else
            slot.p[parameter].value.i = int(value);
    }

    // Plays so many blocks of signal (side, sample) and keeps only what came out this time.
    template <class Signal> void play(int blocks, Signal&& signal) { play(blocks, signal, signal); }
    template <class Signal, class SideChain> void play(int blocks, Signal&& signal, SideChain&& side_chain)
    {
        copy_values();
        left.clear();
        right.clear();
        for (int block = 0; block < blocks; ++block, played += BLOCK_SIZE) {
            alignas(16) float sides[2][BLOCK_SIZE];
            for (int side = 0; side < 2; ++side)
                for (int i = 0; i < BLOCK_SIZE; ++i) {
                    sides[side][i] = float(signal(side, played + i));
                    context.audio_in_non_os[side][i] = float(side_chain(side, played + i));
                }
            effect->process(sides[0], sides[1]);
            left.insert(left.end(), sides[0], sides[0] + BLOCK_SIZE);
            right.insert(right.end(), sides[1], sides[1] + BLOCK_SIZE);
        }
    }
    void play_silence(int blocks)
    {
        play(blocks, [](int, std::size_t) { return 0.; });
    }

private:
    void copy_values() { context.get_patch().copy_global_values(context.get_patch().global_values()); }
};

inline float peak(const std::vector<float>& samples)
{
    float largest = 0.f;
    for (const float x : samples) largest = std::max(largest, std::isfinite(x) ? std::abs(x) : INFINITY);
    return largest;
}
