#pragma once

#include "../support/chance.h"
#include "../support/empty_installation.h"
#include "engine/synthesizer.h"
#include "platform/threads.h"

#include <atomic>
#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <thread>
#include <utility>
#include <vector>

// A synthesizer without files that plays a plain sine: what it does can be heard by its pitch and its level.
struct Player
{
    static constexpr float rate = 48000.f;

    EmptyInstallation folder;
    std::unique_ptr<OvrinSynthesizer> owned = std::make_unique<OvrinSynthesizer>(folder.folders());
    OvrinSynthesizer& synth = *owned;
    OvrinPatch& patch = synth.storage.get_patch();
    std::vector<float> heard, scene_heard[n_scenes]; // of the last call of play

    Player()
    {
        folder.messages.clear();
        seed_everything(synth.storage);
        synth.set_samplerate(rate);
        for (SceneStorage& scene : patch.scene) {
            set(scene.osc[0].type, ot_sine);
            set(scene.osc[0].retrigger, 1); // or two notes of one key may cancel each other, now and then
            scene.fb_config.value.i = fc_serial1;
            scene.adsr[0].release.value.f = -6.f; // 16 ms
        }
        synth.set_processing(true);
    }

    void set(const Parameter& parameter, int value)
    {
        const float range = float(parameter.max_value.i - parameter.min_value.i);
        synth.parameters.set_parameter01(parameter.id,
                                         0.005f + 0.99f * float(value - parameter.min_value.i) / range);
    }

    // With members, it plays MPE.
    void set_zone(int main_channel, int members)
    {
        for (const auto& [controller, value] : {std::pair{101, 0}, {100, 6}, {6, members}})
            synth.channel_controller(main_channel, controller, value);
    }

    void save(const std::string& name, const std::string& category, const PatchTuning& tuning = {})
    {
        synth.patches.save({name, category, "Player", "", tuning}, synth.patches.patch_number());
    }

    void play(float seconds)
    {
        heard.clear();
        for (auto& scene : scene_heard) scene.clear();
        for (int blocks = int(seconds * rate / BLOCK_SIZE); blocks > 0; --blocks) {
            synth.process();
            heard.insert(heard.end(), synth.output[0], synth.output[0] + BLOCK_SIZE);
            for (int s = 0; s < n_scenes; ++s)
                scene_heard[s].insert(scene_heard[s].end(), synth.sceneout[s][0],
                                      synth.sceneout[s][0] + BLOCK_SIZE);
        }
    }

    static float level(const std::vector<float>& samples)
    {
        double sum = 0.;
        for (const float x : samples) sum += double(x) * x;
        return samples.empty() ? 0.f : float(std::sqrt(sum / double(samples.size())));
    }
    float level() const { return level(heard); }

    // Plays on a thread of its own while that lives.
    struct Background
    {
        explicit Background(OvrinSynthesizer& synth)
            : thread([this, &synth] {
                  while (!stopping) {
                      synth.process();
                      std::this_thread::sleep_for(std::chrono::microseconds(100));
                  }
              })
        {
        }
        ~Background()
        {
            stopping = true;
            thread.join();
        }
        std::atomic<bool> stopping{false};
        std::thread thread;
    };

    // The key of a single steady tone, from its zero crossings; -1 when nothing sounds.
    static float key(const std::vector<float>& samples)
    {
        if (level(samples) < 1e-4f) return -1.f;
        double first = -1., last = -1.;
        int cycles = -1;
        for (std::size_t i = 1; i < samples.size(); ++i) {
            if (samples[i - 1] >= 0.f || samples[i] < 0.f) continue;
            last = double(i) - samples[i] / (samples[i] - samples[i - 1]);
            if (first < 0.) first = last;
            ++cycles;
        }
        return cycles > 0 ? float(69. + 12. * std::log2(cycles * double(rate) / (last - first) / 440.))
                          : -1.f;
    }
    // The key that is heard now, after what went before has died away.
    float key_now()
    {
        play(0.15f);
        play(0.1f);
        return key(heard);
    }
};
