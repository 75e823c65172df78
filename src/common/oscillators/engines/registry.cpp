/*
 * Lists the engines with their loudness and habits, and builds one in memory that the caller
 * provides. engine_type finds the entry for a number, and its create function constructs the
 * engine in place. Nothing is allocated here, so the memory must stay for as long as the engine is
 * used.
 */
#include "common/oscillators/engines/registry.h"

#include "common/oscillators/engines/additive_engine.h"
#include "common/oscillators/engines/bass_drum_engine.h"
#include "common/oscillators/engines/chord_engine.h"
#include "common/oscillators/engines/fm_engine.h"
#include "common/oscillators/engines/grain_engine.h"
#include "common/oscillators/engines/hi_hat_engine.h"
#include "common/oscillators/engines/modal_engine.h"
#include "common/oscillators/engines/noise_engine.h"
#include "common/oscillators/engines/particle_engine.h"
#include "common/oscillators/engines/snare_drum_engine.h"
#include "common/oscillators/engines/speech_engine.h"
#include "common/oscillators/engines/string_engine.h"
#include "common/oscillators/engines/swarm_engine.h"
#include "common/oscillators/engines/virtual_analog_engine.h"
#include "common/oscillators/engines/waveshaping_engine.h"
#include "common/oscillators/engines/wavetable_engine.h"
#include "common/parameters/control_types.h"
#include "common/parameters/highest_choice.h"

#include <algorithm>
#include <iterator>
#include <new>
#include <type_traits>

namespace quenna
{
namespace
{
template <class Class> Engine* create(void* memory, SharedRandom& random)
{
    // The memory has to have engine_size bytes and begin at a multiple of 16. An engine that
    // outgrows either stops the build here.
    static_assert(sizeof(Class) <= engine_size && alignof(Class) <= 16);
    // With nothing to destroy, the next engine may simply be built over the last one.
    static_assert(std::is_trivially_destructible_v<Class>, "engines are never taken down");
    return new (memory) Class(random);
}

template <class Class> constexpr EngineType tone(float out_gain, float aux_gain)
{
    return {create<Class>, out_gain, aux_gain, false, true};
}

// The place in this table is the number that patches store. Inserting or moving an entry would
// make existing patches play another engine.
constexpr EngineType engine_types[] = {
    // Tones
    tone<VirtualAnalogEngine>(0.8f, 0.8f),
    tone<WaveshapingEngine>(0.7f, 0.6f),
    tone<FMEngine>(0.6f, 0.6f),
    tone<GrainEngine>(0.7f, 0.6f),
    tone<AdditiveEngine>(0.8f, 0.8f),
    tone<WavetableEngine>(0.6f, 0.6f),
    tone<ChordEngine>(0.8f, 0.8f),

    // Speech
    {create<SpeechEngine>, -0.7f, 0.8f},

    // Noise
    {create<SwarmEngine>, -3.f, 1.f},
    {create<NoiseEngine>, -1.f, -1.f},
    {create<ParticleEngine>, -2.f, 1.f},

    // Strings and bodies
    {create<StringEngine>, -1.f, 0.8f, true},
    {create<ModalEngine>, -1.f, 0.8f, true},

    // Drums
    {create<BassDrumEngine>, 0.8f, 0.8f, true},
    {create<SnareDrumEngine>, 0.8f, 0.8f, true},
    {create<HiHatEngine>, 0.8f, 0.8f, true},
};
constexpr int last_engine = std::size(engine_types) - 1;
// An engine added here without a wider range of the control, or the other way round, doesn't
// compile.
static_assert(last_engine == highest_choice(ct_twist_engine), "control_type_list.h has the range");
}

const EngineType& engine_type(int number)
{
    // With 16 entries, -1 gives the first one and 20 gives number 15.
    return engine_types[std::clamp(number, 0, last_engine)];
}
}
