// What the audio thread promises: no allocation while it plays, and sound that stays finite.
#include "player.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

namespace
{
// Both are per thread: only allocations of the thread that sets `watched` are counted, and neither
// variable needs to be atomic.
thread_local bool watched = false;
thread_local int allocations = 0;

// `aligned_alloc` wants a size that is a multiple of the alignment, so the size is rounded up: 20
// bytes at alignment 16 become (20 + 15) / 16 * 16 = 32.
void* allocate(std::size_t size, std::size_t alignment = alignof(std::max_align_t))
{
    if (watched) ++allocations;
    void* memory = std::aligned_alloc(alignment, (size + alignment - 1) / alignment * alignment);
    if (!memory) throw std::bad_alloc();
    return memory;
}
}

// Replacing the global forms covers the whole program, standard containers included; the default
// nothrow forms end up here as well.
void* operator new(std::size_t size)
{
    return allocate(size);
}
void* operator new[](std::size_t size)
{
    return allocate(size);
}
void* operator new(std::size_t size, std::align_val_t alignment)
{
    return allocate(size, std::size_t(alignment));
}
void* operator new[](std::size_t size, std::align_val_t alignment)
{
    return allocate(size, std::size_t(alignment));
}
// Every form of delete has to end in `free`, because every form of new here takes its memory from
// `aligned_alloc`. Size and alignment are not needed for that, and releases are not counted.
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory, std::size_t) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::align_val_t) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory, std::align_val_t) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept
{
    std::free(memory);
}
void operator delete[](void* memory, std::size_t, std::align_val_t) noexcept
{
    std::free(memory);
}

TEST(SteadyPlaying, AllocatesNothing)
{
    Player player;
    SceneStorage& scene = player.patch.scene[0];
    player.set(player.patch.scenemode, sm_dual);
    for (int osc = 0; osc < n_oscs; ++osc) player.set(scene.mixer[osc].mute, 0);
    scene.filterunit[0].type.value.i = 2;
    scene.wsunit.type.value.i = 1;
    for (const auto& [parameter, source] : {std::pair{&scene.filterunit[0].cutoff, ms_lfo1 + 1},
                                            {&scene.osc[0].pitch, ms_slfo1},
                                            {&scene.volume, ms_modwheel},
                                            {&scene.pan, ms_velocity},
                                            {&player.patch.volume, ms_macro1}})
        player.synth.modulation.set_modulation_depth01(parameter->id, source, 0.3f);
    scene.filterunit[0].resonance.midictrl = 21;

    const auto phrase = [&] {
        for (int i = 0; i < 400; ++i) {
            const int key = 40 + i * 7 % 40;
            player.synth.play_note(0, key, 100, 0.f);
            player.synth.channel_controller(0, i % 3 == 0 ? 1 : i % 3 == 1 ? 21 : 64, i % 128);
            // The bend climbs by 37 a round to 7992 at i = 216, then drops to 29 and climbs again.
            player.synth.pitch_bend(0, i * 37 % 8000);
            player.synth.set_parameter01(scene.filterunit[1].cutoff.id, float(i) / 400.f, true);
            for (int block = 0; block < 5; ++block) player.synth.process();
            // Even keys stay held to the end of the phrase, so the second run starts on top of
            // notes the first one left.
            if (i % 2) player.synth.release_note(0, key, 0);
        }
    };
    phrase(); // every voice has been there once
    watched = true;
    phrase();
    // Switched off before the assertion, so that what the test framework allocates is not counted.
    watched = false;
    EXPECT_EQ(allocations, 0);
}
