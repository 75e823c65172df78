#pragma once

#include "../support/host_handler.h"
#include "dice.h"
#include "watchdog.h"

#include "engine/synthesizer.h"
#include "vst3/processor.h"

#include <atomic>
#include <bitset>
#include <functional>
#include <mutex>
#include <thread>

// An instance in a host that never rests: its audio thread sends notes, controllers and automation of all
// kinds, in buffers of all sizes. At times it stops for a moment, with or without a word.
class PlayedInstance
{
public:
    PlayedInstance(unsigned seed, const OvrinStorage::Folders&, Watchdog&);
    ~PlayedInstance();

    OvrinSynthesizer& synth() { return *engine; }
    vst3::OvrinVst3Processor& controller() { return processor; }

    void restart(double sample_rate); // as hosts do when the sound card changes
    void end();                       // the window may still be open

    // What the host does when it is called on its window thread, before it answers.
    std::function<void()> on_call;

    // From now on the host lets go of everything and sends nothing more.
    void be_quiet() { quiet = true; }
    void go_on() { quiet = false; }
    double quiet_seconds() const { return quiet_time; }

    bool is_sane() const { return sane; } // no sample was invalid

private:
    class Call;
    struct Handler final : HostHandler
    {
        explicit Handler(PlayedInstance& instance) : instance(instance) {}
        tresult hear(const char*, ParamID) override;

        PlayedInstance& instance;
        const std::thread::id window_thread = std::this_thread::get_id();
        bool is_answering = false;
    };

    void play();
    void pause();
    void add_messages(Call&);
    void let_go(Call&);

    Dice dice;
    host::Application application{u"Stress"};
    Handler handler{*this};
    vst3::OvrinVst3Processor processor;
    OvrinSynthesizer* engine;

    std::recursive_mutex processing; // held during each call of process
    double sample_rate = 48000.;
    double song_position = 0.;
    std::bitset<16 * 128> held;
    bool has_let_go = false;

    std::atomic<bool> quiet{false}, stopping{false}, sane{true};
    std::atomic<double> quiet_time{0.};
    std::thread audio;
};
