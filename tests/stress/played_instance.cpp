/*
 * Plays one plug-in instance as a host would, on an audio thread that runs from the constructor
 * until end. Each round of play builds a Call with random buffers, tempo and messages, hands it to
 * process and then looks for samples that are infinite or no number. After be_quiet the same loop
 * releases everything once and then counts the music that passes. The mutex processing keeps
 * restart from meeting a running process call, and the Handler takes it too, so what the plug-in
 * tells its host waits for the audio thread.
 */
#include "played_instance.h"

#include "vst3/parameter_ids.h"

#include "pluginterfaces/vst/ivstprocesscontext.h"

#include <array>
#include <chrono>
#include <cmath>
#include <limits>

using namespace host;

namespace
{
// The factory given to the processor takes no arguments, so the folders reach it through this
// pointer and the new synthesizer comes back through latest. Both belong to one thread, so
// instances made on different threads don't mix.
thread_local const OvrinStorage::Folders* folders_for_next;
thread_local OvrinSynthesizer* latest;

std::unique_ptr<Instrument> make_synthesizer()
{
    auto made = std::make_unique<OvrinSynthesizer>(*folders_for_next);
    latest = made.get();
    return made;
}

constexpr float infinity = std::numeric_limits<float>::infinity();
constexpr float no_number = std::numeric_limits<float>::quiet_NaN();

// Each controller has a block with one number for each channel: with 16 channels, controller 64 on
// channel 3 is 64 * 16 + 3 = 1027 places after the first.
ParamID controller_id(int channel, int controller)
{
    return ParamID(vst3::firstMidiParamId + controller * vst3::midiChannels + channel);
}
}

// One call of process with everything that it points to.
class PlayedInstance::Call
{
public:
    // Also the largest block that restart announces and the length of each channel in memory, so
    // none of the sizes may exceed it.
    static constexpr int longest = 1024;

    EventList events;
    ParameterChanges changes;
    ProcessData data;

    Call(Dice& dice, double sample_rate, double song_position) : context()
    {
        constexpr int sizes[] = {0, 1, 7, 31, 32, 64, 64, 100, 128, 256, 441, 512, longest};
        constexpr int output_buses[] = {0, 1, 1, 3, 3, 3};
        data.processMode = dice.one_in(100) ? kOffline : kRealtime;
        data.symbolicSampleSize = kSample32;
        data.numSamples = dice.any(sizes);
        data.numOutputs = dice.any(output_buses);
        data.outputs = buses.data();
        // Four stereo buses share the eight channels of memory. There are at most three outputs,
        // which leaves bus 3 with channels 6 and 7 for the input. Now and then a channel, the list
        // of channels or their count is withheld.
        for (int bus = 0; bus < 4; ++bus) {
            for (int side = 0; side < 2; ++side)
                pointers[bus][side] = dice.one_in(20) ? nullptr : memory[bus * 2 + side].data();
            buses[bus].numChannels = dice.one_in(20) ? 0 : 2;
            buses[bus].channelBuffers32 = dice.one_in(50) ? nullptr : pointers[bus].data();
        }
        if (dice.one_in(2)) {
            data.numInputs = 1;
            data.inputs = &buses[3];
            // Half of the choices are an ordinary level. At 1e38 a single square overflows a
            // float, and the last two aren't finite to begin with.
            constexpr float levels[] = {0.5f, 0.5f, 0.5f, 0.5f, 100.f, 1e38f, infinity, no_number};
            const float level = dice.any(levels);
            for (int side = 0; side < 2; ++side)
                for (float& sample : memory[6 + side]) sample = level * (2.f * dice.share() - 1.f);
        }
        data.inputEvents = &events;
        data.inputParameterChanges = &changes;

        constexpr double tempos[] = {120., 120.,  60.,    173.3, 999.,     0.001,
                                     0.,   -120., 1e-300, 1e300, infinity, no_number};
        constexpr double positions[] = {-1., -1e9, 1e300, infinity, no_number};
        constexpr int signatures[] = {4, 4, 3, 7, 0, -1, 1000000};
        context.state = ProcessContext::kPlaying | ProcessContext::kProjectTimeMusicValid |
                        ProcessContext::kTempoValid | ProcessContext::kTimeSigValid;
        context.sampleRate = sample_rate;
        context.projectTimeMusic = dice.one_in(50) ? dice.any(positions) : song_position;
        context.tempo = dice.any(tempos);
        context.timeSigNumerator = dice.any(signatures);
        context.timeSigDenominator = dice.any(signatures);
        if (!dice.one_in(10)) data.processContext = &context;
    }
    // The data points into the object itself, so a copy would still refer to the buffers of the
    // first one.
    Call(const Call&) = delete;

    void note(bool on, int channel, int key, float velocity, float tuning, int offset)
    {
        Event event{};
        event.sampleOffset = offset;
        event.type = on ? Event::kNoteOnEvent : Event::kNoteOffEvent;
        // The two events order their fields differently: tuning comes before velocity in noteOn
        // and last in noteOff. The id -1 says that the note has none, so channel and key must
        // identify it.
        if (on)
            event.noteOn = {int16(channel), int16(key), tuning, velocity, 0, -1};
        else
            event.noteOff = {int16(channel), int16(key), velocity, -1, tuning};
        events.addEvent(event);
    }
    void touch(int channel, int key, float pressure, int offset)
    {
        Event event{};
        event.sampleOffset = offset;
        event.type = Event::kPolyPressureEvent;
        event.polyPressure = {int16(channel), int16(key), pressure, -1};
        events.addEvent(event);
    }
    // Reads memory itself and not the pointers handed out. It starts as zeros, so a channel that
    // was withheld or left unwritten counts as finite.
    bool is_finite() const
    {
        for (int bus = 0; bus < data.numOutputs; ++bus)
            for (int side = 0; side < 2; ++side)
                for (int i = 0; i < data.numSamples; ++i)
                    if (!std::isfinite(memory[bus * 2 + side][i])) return false;
        return true;
    }

private:
    std::array<std::array<float, longest>, 8> memory{};
    std::array<std::array<float*, 2>, 4> pointers;
    std::array<AudioBusBuffers, 4> buses;
    ProcessContext context;
};

// Many hosts have one lock for their audio thread and for what plug-ins tell them.
tresult PlayedInstance::Handler::hear(const char*, ParamID)
{
    {
        // Waits for a running process call and lets go again before anything is answered. A thread
        // that already holds the lock gets through, as the mutex is recursive.
        const std::lock_guard lock(instance.processing);
    }
    // The thread is compared first, so is_answering is touched by the window thread alone and
    // needs no lock. It keeps an answer that makes the plug-in speak again from being answered in
    // turn.
    if (std::this_thread::get_id() != window_thread || is_answering || !instance.on_call) return kResultOk;
    is_answering = true;
    instance.on_call();
    is_answering = false;
    return kResultOk;
}

// The comma expression sets folders_for_next before the processor receives the factory. The audio
// thread starts last, when processing has been set up, and from then on it alone throws these
// dice.
PlayedInstance::PlayedInstance(unsigned seed, const OvrinStorage::Folders& folders, Watchdog& watchdog)
    : dice(seed), processor((folders_for_next = &folders, make_synthesizer))
{
    processor.initialize(&application);
    processor.setComponentHandler(&handler);
    // To be read before another instance made on this thread overwrites it.
    engine = latest;
    restart(sample_rate);
    audio = std::thread([this, &watchdog] {
        Watchdog::Watched watched(watchdog, "The instrument's audio thread");
        while (!stopping) {
            watched.begin_step();
            play();
            std::this_thread::sleep_for(std::chrono::microseconds(50)); // others want the lock, too
            if (!quiet && dice.one_in(2000)) pause();
        }
    });
}

PlayedInstance::~PlayedInstance()
{
    end();
}

void PlayedInstance::end()
{
    // The first call does the work, so the destructor may follow an explicit end. The thread is
    // joined before the processor is terminated, or process could still be running then.
    if (stopping.exchange(true)) return;
    audio.join();
    processor.setProcessing(false);
    processor.terminate();
}

void PlayedInstance::restart(double rate)
{
    // The window thread calls this while audio runs. The lock keeps process out between stop and
    // start, so no block sees half of the change.
    const std::lock_guard lock(processing);
    sample_rate = rate;
    processor.setProcessing(false);
    ProcessSetup setup{kRealtime, kSample32, Call::longest, rate};
    processor.setupProcessing(setup);
    processor.setProcessing(true);
}

void PlayedInstance::play()
{
    const std::lock_guard lock(processing);
    Call call(dice, sample_rate, song_position);
    const double seconds = call.data.numSamples / sample_rate;
    // A quiet time has two stages: one block releases everything, and later ones add up their
    // length unless the engine is halted. Going on resets both, so the next quiet time starts from
    // zero.
    if (!quiet) {
        has_let_go = false;
        quiet_time = 0.;
        add_messages(call);
    }
    else if (!has_let_go)
        let_go(call);
    else if (!engine->is_halted())
        quiet_time = quiet_time + seconds;

    processor.process(call.data);
    if (!call.is_finite()) sane = false;
    // Moves at two quarter notes a second, whatever tempo the call named: 480 samples at 48000 Hz
    // last 0.01 s and add 0.02. About once in 200 blocks it jumps.
    song_position = dice.one_in(200) ? dice.below(1000) : song_position + 2. * seconds;
}

void PlayedInstance::pause()
{
    // Held while sleeping, for up to 149 ms, so whoever needs the lock has to wait as well.
    const std::lock_guard lock(processing);
    const bool tells = dice.one_in(2);
    if (tells) processor.setProcessing(false);
    std::this_thread::sleep_for(std::chrono::milliseconds(dice.below(150)));
    if (tells) processor.setProcessing(true);
}

void PlayedInstance::add_messages(Call& call)
{
    // Reaches up to nine samples past the end of the block. The 10 also keeps below from dividing
    // by zero when the block is empty.
    const auto offset = [&] { return dice.below(call.data.numSamples + 10); };
    const int channel = dice.one_in(3) ? dice.below(16) : 0;
    for (int count = dice.one_in(3) ? dice.below(4) : 0; count > 0; --count) {
        const int key = dice.from(20, 100);
        constexpr float tunings[] = {200.f, -200.f, infinity, no_number};
        call.note(true, channel, key, dice.share(), dice.one_in(10) ? dice.any(tunings) * dice.share() : 0.f,
                  offset());
        // One bit for each channel and key: channel 2, key 60 is place 316, from which 316 / 128
        // and 316 % 128 give both back. A key struck twice is still one bit and gets one release.
        held.set(std::size_t(channel * 128 + key));
    }
    for (std::size_t place = 0; place < held.size(); ++place)
        if (held[place] && dice.one_in(30)) {
            // The offset is drawn anew, so a note begun in this very block may be released before
            // the sample at which it starts.
            call.note(false, int(place) / 128, int(place) % 128, dice.share(), 0.f, offset());
            held.reset(place);
        }
    if (dice.one_in(10)) call.touch(channel, dice.from(20, 100), dice.share(), offset());
    if (dice.one_in(4)) {
        // Repeated entries come up more often. In MIDI 98 to 101 select a parameter and 6 and 38
        // set its value; VST 3 adds aftertouch as 128 and pitch bend as 129.
        constexpr int favourites[] = {1,  2,  6,  6,  10,  11,  21,  38,  64,
                                      64, 74, 98, 99, 100, 101, 128, 129, 129};
        constexpr double values[] = {0., 0., 6. / 127., 15. / 127., 1.};
        call.changes.add(controller_id(channel, dice.one_in(5) ? dice.below(130) : dice.any(favourites)),
                         offset(), dice.one_in(2) ? dice.any(values) : double(dice.share()));
    }
    if (dice.one_in(3)) {
        const ParamID id = dice.one_in(5) ? ParamID(Instrument::first_macro_id + dice.below(n_macros))
                                          : ParamID(dice.below(n_total_params));
        // Normalized values belong between 0 and 1; three of these don't.
        constexpr double odd[] = {0., 1., -1., 7., no_number};
        call.changes.add(id, offset(), dice.one_in(10) ? dice.any(odd) : double(dice.share()));
    }
}

void PlayedInstance::let_go(Call& call)
{
    // A pedal that is still down would hold notes beyond their release. The bits of held tell
    // nothing about pedals, so all 16 channels get the zero.
    constexpr int sustain = 64;
    for (std::size_t place = 0; place < held.size(); ++place)
        if (held[place]) call.note(false, int(place) / 128, int(place) % 128, 0.f, 0.f, 0);
    held.reset();
    for (int channel = 0; channel < 16; ++channel) call.changes.add(controller_id(channel, sustain), 0, 0.);
    has_let_go = true;
}
