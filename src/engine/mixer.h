#pragma once

#include "common/dsp/ramp.h"
#include "common/dsp/resampler.h"
#include "common/patch/records.h"
#include "engine/cut_fade.h"
#include "engine/scene_low_cut.h"

#include <array>

class EffectRack;
class Instrument;
class OvrinStorage;
struct EditorSync;

// A block's way from the scenes to the host: low cuts, inserts, sends, globals and the levels between them.
// Audio thread only, or while that stands still.
class Mixer
{
public:
    Mixer(OvrinStorage&, EffectRack&, EditorSync&, Instrument& sound); // whose buffers it reads and fills

    void take_input(bool voices_listen); // to what the host sends. Effects always do
    // From the scenes at twice the rate. gain: of everything, which fades out before another patch comes.
    void process(std::array<bool, n_scenes> is_active, float gain);
    void pass_silence(); // a block of it, after a short fade

    void reset();                                // what comes has nothing to do with what was
    void begin_anew() { cut_fade.begin_anew(); } // after a pause of the host; from any thread
    bool is_heard() const { return sounds; }     // as of the last block: notes, or effects that still ring

private:
    void set_levels(float gain);
    void cut_lows(int scene, bool is_active);
    void run_inserts(std::array<bool, n_scenes>& is_active);
    void run_sends_and_globals(const std::array<bool, n_scenes>& is_active);
    void finish_output();
    void clip_scene(int scene, int quads);

    OvrinStorage& storage;
    EffectRack& effects;
    EditorSync& editor;
    Instrument& sound;

    bool sounds = false;
    HalfbandResampler halfband_input{6, true};
    bool voices_listened = false; // in the last block
    std::array<HalfbandResampler, n_scenes> halfband_scene{HalfbandResampler(6, true),
                                                           HalfbandResampler(6, true)};
    std::array<SceneLowCut, n_scenes> low_cuts;
    BlockLinearInterpolator send_level[2][n_scenes], fx_return_level[2];
    alignas(16) float send_bus[2][2][BLOCK_SIZE];
    BlockLinearInterpolator master_gain, fade_gain;
    CutFade cut_fade;
};
