// Somebody plays whatever comes to mind and turns switches meanwhile. What sounds is what is held, at the
// pitch that was asked for; and whatever happened before, it ends, and the next note sounds as the first one
// did.
#include "player.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <random>
#include <sstream>

namespace
{
// The order counts: choose_play_mode() gives the synth a number from 0 to 3 and keeps the same
// number here, so these names have to stand where the synth's own priorities do.
enum Priority
{
    legacy,
    last,
    high,
    low
};

struct Key
{
    int channel, number;
    int strikes = 1;
    bool is_down = true; // else a pedal holds it
    float pitch = 0.f;   // as its finger has left it
    bool operator==(const Key& other) const { return channel == other.channel && number == other.number; }
};

// What a scene should play.
struct Expected
{
    bool is_mono = false;
    int priority = legacy;
    std::vector<Key> keys = {};
    std::optional<Key> heard = {}; // the one of a monophonic scene

    // The list runs from the oldest strike to the latest, which end_notes() relies on. A key that
    // a pedal still holds is therefore taken out and put back at the end, with its strikes added
    // up: struck, released and struck again under the pedal, it counts as 2 voices in a polyphonic
    // scene.
    void press(Key key)
    {
        if (const auto before = std::ranges::find(keys, key); before != keys.end()) {
            key.strikes += before->strikes;
            keys.erase(before);
        }
        // With high priority, 60 held down keeps the scene when 55 is struck; held by a pedal, 60
        // does so only while it is the one heard. Under last and legacy a new key takes over at
        // once.
        const bool loses = std::ranges::any_of(keys, [&](const Key& other) {
            const bool is_first = (priority == high && other.number > key.number) ||
                                  (priority == low && other.number < key.number);
            return is_first && (other.is_down || other == heard);
        });
        keys.push_back(key);
        if (!loses) heard = key;
    }
    void release(const Key& key, float pitch)
    {
        const auto found = std::ranges::find(keys, key);
        if (found == keys.end()) return;
        found->is_down = false;
        found->pitch = pitch;
    }
    // First go the keys that neither finger nor pedal holds. If the heard one is still there,
    // nothing changes, even when just a pedal holds it; otherwise the keys that are down compete.
    template <class Pedals> void end_notes(const Pedals& hold)
    {
        std::erase_if(keys, [&](const Key& key) { return !key.is_down && !hold(key.channel); });
        if (heard && std::ranges::count(keys, *heard)) return;
        heard.reset();
        // With 64, 55 and 60 down, struck in this order, last ends at 60, low at 55 and high at
        // 64. Legacy falls back like high, although in press() it lets a new key win.
        for (const Key& key : keys)
            if (key.is_down &&
                (!heard || priority == last || (priority == low) == (key.number < heard->number)))
                heard = key;
    }
    void forget()
    {
        keys.clear();
        heard.reset();
    }
    int voices() const
    {
        if (is_mono) return heard.has_value();
        int count = 0;
        for (const Key& key : keys) count += key.strikes;
        return count;
    }
};

class Somebody
{
public:
    explicit Somebody(unsigned seed) : random(seed)
    {
        story << "Seed " << seed;
        for (SceneStorage& scene : player.patch.scene)
            player.synth.modulation.set_modulation_depth01(scene.pitch.id, ms_polyaftertouch, 0.25f);
        // Read back because the depth was given as a share of its range, while pitch_of() needs
        // semitones. One scene is enough, as both got the same.
        touch_depth =
            player.synth.modulation.get_modulation_depth(player.patch.scene[0].pitch.id, ms_polyaftertouch);
        let_go_of_everything();
    }

    void play(int events)
    {
        for (int event = 0; event < events && !testing::Test::HasFailure(); ++event) {
            const int what = below(20);
            // Keys run from 52 to 76, on both sides of the split. A finger's bend stays within
            // 1024 of 8192, which at 48 semitones is 6 at most.
            if (what < 6)
                press({has_mpe() ? 1 + below(8) : 0, 52 + below(25)});
            else if (what < 10)
                release_any();
            else if (what < 13)
                player.play(0.001f * float(below(30)));
            else if (what < 15)
                listen();
            else if (what < 17)
                step_on(has_mpe() ? below(3) : 0, below(2));
            else if (what == 17)
                has_mpe() && below(4) ? bend(1 + below(8), below(2048) - 1024) : bend(0, below(16384) - 8192);
            else if (what == 18)
                touch_any();
            else
                turn_something();
        }
        let_go_of_everything();
    }

private:
    // Gives 0 to n - 1, for n above 0. The standard fixes what this generator yields but not what
    // its distributions do, so a plain remainder keeps a seed's numbers the same with another
    // library.
    int below(int n) { return int(random() % unsigned(n)); }
    bool has_mpe() const { return zones[0] || zones[1]; }
    bool plays(int scene, const Key& key) const
    {
        // When split, the comparison itself is the scene: key 63 gives 0 and key 64 gives 1.
        return mode == sm_dual || scene == (mode == sm_split ? key.number >= split : active);
    }

    // ---- Fingers and feet

    void press(const Key& key)
    {
        if (fingers.size() > 6 || std::ranges::count(fingers, key)) return;
        story << ", " << key.channel << ":" << key.number << "+";
        fingers.push_back(key);
        player.synth.play_note(key.channel, key.number, 100, 0.f);
        for (int s = 0; s < n_scenes; ++s)
            if (plays(s, key)) scenes[s].press(key);
        // While the model is sure, listen() checks voices and pitch. After a switch under held
        // notes it can't tell which of them remain, but a new note must still be heard in its
        // scenes.
        if (is_sure) return;
        player.play(0.05f);
        for (int s = 0; s < n_scenes; ++s) {
            if (!plays(s, key)) continue;
            EXPECT_GT(Player::level(player.scene_heard[s]), 1e-3f) << story.str();
        }
    }
    void release_any()
    {
        if (fingers.empty()) return;
        const auto finger = fingers.begin() + below(int(fingers.size()));
        const Key key = *finger;
        story << ", " << key.channel << ":" << key.number << "-";
        // Read before the touch is cleared: a note that a pedal holds goes on at the pitch its
        // finger left.
        const float pitch = pitch_of(key);
        fingers.erase(finger);
        touches[std::size_t(key.number)] = 0;
        player.synth.release_note(key.channel, key.number, 0);
        for (Expected& scene : scenes) scene.release(key, pitch);
        end_notes();
    }
    void step_on(int channel, bool down)
    {
        story << ", pedal " << channel << (down ? "+" : "-");
        pedals[std::size_t(channel)] = down;
        player.synth.channel_controller(channel, 64, down ? 127 : 0);
        end_notes();
    }
    void end_notes()
    {
        // With MPE, the pedal of channel 0 holds the notes of the other channels too.
        const auto hold = [this](int channel) {
            return pedals[std::size_t(channel)] || (has_mpe() && pedals[0]);
        };
        for (Expected& scene : scenes) scene.end_notes(hold);
    }
    void bend(int channel, int value)
    {
        story << ", bend " << channel << ":" << value;
        bends[std::size_t(channel)] = value;
        player.synth.pitch_bend(channel, value);
    }
    void touch_any()
    {
        if (fingers.empty()) return;
        const Key key = fingers[std::size_t(below(int(fingers.size())))];
        const int value = below(128);
        story << ", " << key.number << " pressed " << value;
        touches[std::size_t(key.number)] = value;
        player.synth.poly_aftertouch(key.channel, key.number, value);
    }

    // ---- Switches

    void turn_something()
    {
        switch (below(5)) {
        // The fingers stay down though their notes are gone; lifting one later finds nothing in
        // the scenes. What should sound is still known exactly, so is_sure stays as it is.
        case 0:
            story << ", all notes off";
            player.synth.all_notes_off();
            pedals.fill(false);
            touches.fill(0);
            for (Expected& scene : scenes) scene.forget();
            break;
        case 1:
            // With 2 to 7 voices some notes may have to make room for others, which Expected
            // doesn't follow.
            player.set(player.patch.polylimit, 2 + below(6));
            is_sure = false;
            break;
        case 2:
            choose_play_mode(below(2));
            is_sure = false;
            break;
        case 3:
            choose_scenes();
            is_sure = false;
            break;
        default:
            let_go_of_everything();
        }
    }
    void choose_play_mode(int s)
    {
        SceneStorage& scene = player.patch.scene[s];
        const int play_mode = below(pm_latch);
        scene.mono_voice_priority = below(4);
        player.set(scene.polymode, play_mode);
        scenes[s].is_mono = play_mode != pm_poly;
        scenes[s].priority = scene.mono_voice_priority;
        story << ", scene " << s << " in mode " << play_mode << " with priority " << scenes[s].priority;
    }
    void choose_scenes()
    {
        mode = below(sm_channel_split);
        active = below(2);
        player.set(player.patch.scenemode, mode);
        player.set(player.patch.scene_active, active);
        player.set(player.patch.splitkey, split);
        story << ", scene mode " << mode << " with " << active;
    }
    void choose_zones()
    {
        for (const int upper : {0, 1}) {
            zones[upper] = below(3) == 0;
            story << ", zone " << upper << (zones[upper] ? "+" : "-");
            player.set_zone(upper ? 15 : 0, zones[upper] ? 7 : 0);
            // Asked after each zone, since both may be off in between. The bends of the fingers
            // are gone then, even if the upper zone is turned on next. The bend of channel 0
            // stays.
            if (!has_mpe()) std::fill(bends.begin() + 1, bends.end(), 0);
        }
    }

    // ---- What is heard

    void let_go_of_everything()
    {
        while (!fingers.empty()) release_any();
        for (int channel = 0; channel < 3; ++channel) step_on(channel, false);
        // Silence is checked before anything is switched. The new settings then meet no held note,
        // so the model can be sure again.
        listen();
        is_sure = true;
        for (Expected& scene : scenes) scene.forget();
        player.set(player.patch.polylimit, 64);
        choose_zones();
        choose_scenes();
        for (int s = 0; s < n_scenes; ++s) choose_play_mode(s);
    }
    float pitch_of(const Key& key) const
    {
        // A full bend on a finger's channel is 48 semitones, so 512 gives 3. The bend of channel 0
        // is left to listen(), as it moves released notes as well.
        const float finger = key.channel ? 48.f / 8192.f * float(bends[std::size_t(key.channel)]) : 0.f;
        return float(key.number) + finger + touch_depth / 127.f * float(touches[std::size_t(key.number)]);
    }
    void listen()
    {
        // The first stretch lets ended notes fade and pitches settle; the second is measured.
        player.play(0.12f);
        player.play(0.05f);
        // When unsure, just the end can be judged: with no finger and no pedal down, no voice may
        // be left.
        if (!is_sure && (!fingers.empty() || std::ranges::count(pedals, true))) return;
        int voices = 0;
        for (int s = 0; s < n_scenes; ++s) {
            const auto& [is_mono, priority, keys, heard] = scenes[s];
            const int count = scenes[s].voices();
            voices += count;
            if (count != 1) continue; // a chord has no pitch
            // heard is a copy from when the key took over and doesn't learn of its release, so the
            // listed key is looked up for is_down and pitch.
            const Key& key = is_mono ? *std::ranges::find(keys, *heard) : keys.front();
            const float pitch = key.is_down ? pitch_of(key) : key.pitch;
            EXPECT_NEAR(Player::key(player.scene_heard[s]), pitch + 2.f / 8192.f * float(bends[0]), 0.1f)
                << story.str();
        }
        EXPECT_EQ(player.synth.editor.voice_count, voices) << story.str();
    }

    static constexpr int split = 64;

    Player player;
    std::mt19937 random;
    std::ostringstream story;
    bool zones[2] = {}; // of MPE: lower, upper
    int mode = sm_single, active = 0;
    float touch_depth = 0.f; // semitones
    Expected scenes[n_scenes];
    bool is_sure = true; // what should sound: until a switch is turned under held notes
    std::vector<Key> fingers;
    std::array<bool, 16> pedals{};
    std::array<int, 16> bends{};
    std::array<int, 128> touches{};
};
}

TEST(AnyPlayer, HearsWhatIsHeld)
{
    for (unsigned seed = 1; seed <= 60 && !HasFailure(); ++seed) Somebody(seed).play(100);
}
