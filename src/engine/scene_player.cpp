// The blocks of a scene: its modulation sources, its voices, and their way through the filters.

#include "engine/scene_player.h"

#include "common/storage/storage.h"
#include "engine/modulation/lfo_source.h"
#include "engine/played_values.h"
#include "engine/voice.h"

#include <algorithm>
#include <utility>

ScenePlayer::ScenePlayer(OvrinStorage& storage, int scene, const MidiChannels& channels, PlayedValues& played)
    : storage(storage), settings(storage.get_patch().scene[scene]), scene(scene), channels(channels),
      played(played), filter_groups(std::make_unique<QuadFilterState[]>(VoicePool::size / 4))
{
    // Voices are filtered in groups of four, so a quarter of the pool's size is enough.
    for (int i = 0; i < VoicePool::size / 4; ++i) reset_quad_filter_state(filter_groups[i]);
    voices.reserve(VoicePool::size);
    // Room for 128 keys on each of 16 channels; press() removes a key before adding it again, so
    // none is listed twice.
    keys.reserve(16 * 128);
}

ScenePlayer::~ScenePlayer() = default;

// ---- What the block plays with

void ScenePlayer::run_sources()
{
    // Controllers and macros move first, so that refresh_values() routes what they give in this
    // block.
    const auto& sources = settings.modsources;
    for (int source = 0; source < n_modsources; ++source) {
        const bool is_heard = settings.modsource_used[source] || source == ms_pitchbend; // by every note
        if (is_heard && modulation_source_info(source).is_scene_controller())
            sources[source]->process_block();
    }
    for (int source = ms_macro1; source <= ms_macro8; ++source) sources[source]->process_block();
    refresh_values();

    // After the routings: they follow the LFOs one block later, while the LFOs see this block's settings.
    // Those that move nothing begin anew with the next note.
    for (int source = ms_slfo1; source <= ms_slfo6; ++source)
        if (settings.modsource_used[source] || !voices.empty()) run_lfo(source);
}

// Only for ms_slfo1 to ms_slfo6, or the cast would be wrong. An LFO that no routing uses gets
// pass_block() instead of process_block().
void ScenePlayer::run_lfo(int source)
{
    auto* lfo = static_cast<LfoModulationSource*>(settings.modsources[source]);
    settings.modsource_used[source] ? lfo->process_block() : lfo->pass_block();
}

// May run several times in a block, as when a note starts: each time the values are copied from
// the patch anew, so modulation is not added twice. The switches are read in between, before
// modulation touches the copy.
void ScenePlayer::refresh_values()
{
    const bool were_set = played.refresh_scene(scene, !voices.empty()); // a note begins with them
    if (were_set) follow_switches();
    played.modulate(storage.get_patch().scene_values(scene), settings.modulation_scene, settings.modsources);
}

// What the switches choose, as the voices see it: somebody may be turning them right now.
void ScenePlayer::follow_switches()
{
    // Read from the copy, so that everything below sees one state even if a parameter changes
    // meanwhile.
    const ParameterValue* const values = storage.get_patch().scene_values(scene);
    const auto chosen = [=](const Parameter& parameter) { return values[parameter.scene_index].i; };
    const auto is_on = [=](const Parameter& parameter) { return ::is_on(values[parameter.scene_index]); };

    OvrinVoice::Setup now{.filters = {.configuration = chosen(settings.fb_config),
                                      .type_a = chosen(settings.filterunit[0].type),
                                      .subtype_a = chosen(settings.filterunit[0].subtype),
                                      .type_b = chosen(settings.filterunit[1].type),
                                      .subtype_b = chosen(settings.filterunit[1].subtype),
                                      .waveshaper = chosen(settings.wsunit.type)},
                          .fm_routing = chosen(settings.fm_switch)};
    for (int i = 0; i < n_oscs; ++i) now.osc_type[i] = chosen(settings.osc[i].type);
    const auto& mixer = settings.mixer;
    const bool any_solo = std::ranges::any_of(mixer, is_on, &SceneStorage::MixerChannel::solo);
    for (int i = 0; i < SceneStorage::n_mixer_sources; ++i) {
        // Once any channel is solo, mute no longer counts: a channel that is both solo and muted
        // sounds.
        const bool sounds = any_solo ? is_on(mixer[i].solo) : !is_on(mixer[i].mute);
        const int route = chosen(mixer[i].route); // 0 filter A, 1 both, 2 filter B
        const bool is_serial = now.filters.configuration <= fc_serial3;
        // The pair opens filter A and filter B. Route 1 gives {true, false} in a serial
        // configuration and {true, true} in the others; route 2 gives {false, true} in both.
        now.opens[i] = {sounds && route != 2, sounds && (route == 2 || (route == 1 && !is_serial))};
    }
    // With a solo, FM remains only if oscillator 1 is among the solo channels, and then always as
    // 2 to 1, whatever routing was chosen.
    if (any_solo && now.fm_routing != OvrinVoice::fm_off)
        now.fm_routing = is_on(mixer[SceneStorage::mix_o1].solo) ? OvrinVoice::fm_2_to_1 : OvrinVoice::fm_off;

    // Stored even while no voice sounds, because start_voice() hands it to the next one.
    const OvrinVoice::Setup before = std::exchange(setup, now);
    if (voices.empty() || before == now) return;
    const bool other_filters = before.filters != now.filters;
    if (other_filters) steps.expect_end(); // of what came through the old ones
    for (OvrinVoice* voice : voices) voice->follow_setup(other_filters);
}

// ---- Voices

int ScenePlayer::most_voices(const OvrinPatch& patch)
{
    // steal_voices() leaves at most limit + fading voices before one more starts: a limit of 16
    // gives 16 + 3 + 1 = 20, unless the pool is smaller.
    return std::min(patch.polylimit.value.i + fading + 1, VoicePool::size);
}

void ScenePlayer::reserve_voices()
{
    pool.prepare(most_voices(storage.get_patch()));
}

// The count includes voices that end in this block, since they are freed only after the filters
// have run.
int ScenePlayer::render_voices()
{
    for (OvrinVoice* voice : voices) voice->process_block();
    return int(voices.size());
}

void ScenePlayer::run_filters(float* left, float* right)
{
    if (!voices.empty()) filter_voices(left, right);
    // Also without voices: a fade has to run out after the last one broke off, and is_silent()
    // waits for it.
    steps.process(left, right, BLOCK_SIZE_OVERSAMPLED);
}

// Four voices at a time.
void ScenePlayer::filter_voices(float* left, float* right)
{
    // Rounded up: 5 voices make 2 groups, the second with a single member.
    const int count = (int(voices.size()) + 3) / 4;
    const auto members = [this](int group) {
        const std::size_t first = std::size_t(4 * group);
        return std::span<OvrinVoice* const>(voices).subspan(first,
                                                            std::min<std::size_t>(4, voices.size() - first));
    };
    for (int g = 0; g < count; ++g) OvrinVoice::fill_group(filter_groups[g], members(g));
    render_filter_groups(filter_groups.get(), count, setup.filters, left, right);
    // Groups go by position in the list, which shifts when a voice is freed. What a voice needs
    // for the next block must therefore return to it.
    for (int g = 0; g < count; ++g) OvrinVoice::take_from_group(filter_groups[g], members(g));
}

void ScenePlayer::free_ended_voices()
{
    // These have ended by themselves, so free_if() announces no break to the fade.
    free_if([](const OvrinVoice& voice) { return voice.has_ended(); });
}

void ScenePlayer::free_voices()
{
    keys.clear(); // or the next ones would give way to what nobody hears
    // Voices still sounding are cut here, and free_if() has the fade cover the break.
    free_if([](const OvrinVoice&) { return true; });
}
