/*
 * Rewrites stored parameter values in place, according to the revision that wrote them. The scenes
 * come first, with their filters and stereo position, then the patch-wide values. The conditions
 * are not exclusive: an old patch passes through several, and later steps see what earlier ones
 * left. Some steps shift values, so a patch must go through only once.
 */
#include "common/patch/patch_upgrades.h"

#include "common/patch/patch.h"

#include <algorithm>
#include <cmath>

namespace
{
// Older resonances were steeper: what they did at a value now happens at another.
float upgraded_resonance(int filter_type, float resonance)
{
    switch (filter_type) {
    case 1:
    case 4:
    case 6: {
        // Bends the value, scales it by 0.99 / 1.05 and undoes the bend: 0.5 gives 0.75, about
        // 0.707, then about 0.459. The clamp keeps the root's argument above 0.
        const float steep = std::clamp(1.f - (1.f - resonance) * (1.f - resonance), 0.f, 1.f);
        return 1.f - std::sqrt(1.f - 0.99f * steep / 1.05f);
    }
    case 2:
    case 5:
        return resonance * 0.9428572f;
    default:
        return resonance;
    }
}

// Revisions 15 and up give types of their own to what were subtypes.
void split_filter_type(int& type, int& subtype)
{
    struct Split
    {
        int type, first_subtype, last_subtype, new_type;
    };
    constexpr Split splits[] = {{6, 3, 5, 23}, {7, 2, 3, 24}, {8, 2, 3, 25}};
    for (const Split& split : splits)
        if (type == split.type && subtype >= split.first_subtype && subtype <= split.last_subtype) {
            type = split.new_type;
            subtype -= split.first_subtype;
            return;
        }
    if (type == 11) {
        constexpr int new_types[] = {11, 22, 20, 21};
        // The low two bits pick the type, and anything from 4 up leaves subtype 1: subtype 6
        // becomes type 20 with subtype 1.
        type = new_types[subtype & 3];
        subtype = subtype > 3 ? 1 : 0;
    }
}

void upgrade_filter(FilterStorage& filter, int revision)
{
    int type = filter.type.value.i;
    int subtype = filter.subtype.value.i;
    subtype = std::clamp(subtype, 0, 15);
    if (revision < 3) {
        if (type == 3) subtype = 3;
        if (type == 8) subtype = 1;
        // Has to follow the test for type 8, which would otherwise replace this 3 with 1.
        if (type == 9) type = 8, subtype = 3;
    }
    // Type 9 with subtype 1 becomes 8 with 3, which split_filter_type then turns into 25 with 1.
    if (revision == 3 && type == 9) type = 8, subtype += 2;
    if (revision < 6) filter.resonance.value.f = upgraded_resonance(type, filter.resonance.value.f);
    if (revision < 8) {
        if (type >= 1 && type <= 6 && type != 3) subtype = revision >= 6 ? 1 : 0;
        if (type == 7) subtype = 1;
    }
    if (revision < 15) split_filter_type(type, subtype);
    filter.type.value.i = type;
    filter.subtype.value.i = subtype;
}

// The stereo configuration had a pan for each filter, then a position and a width.
void upgrade_stereo_position(SceneStorage& scene, int revision)
{
    if (scene.fb_config.value.i != fc_stereo) return;
    float pan = scene.pan.value.f;
    float width = scene.pan2.value.f;
    if (revision <= 4) pan = -1.f, width = 1.f;
    if (revision < 8) {
        // Both are copied before pan is overwritten: -0.5 and 1 give a position of 0.25 and a
        // width of 0.75.
        const float first = pan, second = width;
        pan = (second + first) * 0.5f;
        width = (second - first) * 0.5f;
    }
    scene.pan.value.f = pan;
    scene.pan2.value.f = width;
}

void upgrade_scene(SceneStorage& scene, int revision)
{
    if (revision < 1)
        for (ADSRStorage& envelope : scene.adsr) {
            auto& shape = envelope.attack_shape.value.i;
            // Stored -1, 0 and 1 become 0, 1 and 2.
            shape = std::clamp<int>(shape, -1, 1) + 1;
        }
    if (revision < 2)
        for (LFOStorage& lfo : scene.lfo)
            lfo.sustain.value.f = lfo.decay.value.f == lfo.decay.max_value.f ? 1.f : 0.f;
    for (FilterStorage& filter : scene.filterunit) upgrade_filter(filter, revision);
    upgrade_stereo_position(scene, revision);
    if (revision < 15) scene.mono_voice_priority = 0;
}
}

void upgrade_patch(OvrinPatch& patch, int revision)
{
    for (SceneStorage& scene : patch.scene) upgrade_scene(scene, revision);
    if (revision < 10) patch.character.value.i = 0;
    if (revision <= 15 && patch.polylimit.value.i == 8) patch.polylimit.value.i = 16;
}
