#include "played_bank.h"

#include "../vst3/call.h"

#include <chrono>
#include <cmath>

using namespace host;

PlayedBank::PlayedBank(unsigned seed, const OvrinStorage::Folders& folders, Watchdog& watchdog)
    : bank(std::make_shared<OvrinfxAudioProcessor>(folders)), audio_dice(seed), window_dice(seed + 1),
      plugin(new vst3::FxBankFrontEnd([this] { return bank; }), false)
{
    plugin->initialize(nullptr);
    plugin->setComponentHandler(this);
    plugin->getState(&project);
    restart(48000.);
    audio = std::thread([this, &watchdog] {
        Watchdog::Watched watched(watchdog, "The bank's audio thread");
        while (!stopping) {
            watched.begin_step();
            play();
            if (audio_dice.one_in(2000))
                std::this_thread::sleep_for(std::chrono::milliseconds(audio_dice.below(150)));
        }
    });
}

PlayedBank::~PlayedBank()
{
    stopping = true;
    audio.join();
    plugin->terminate(); // its window may still be open
}

void PlayedBank::restart(double sample_rate)
{
    const std::lock_guard lock(processing);
    ProcessSetup setup{kRealtime, kSample32, longest / 4, sample_rate};
    plugin->setProcessing(false);
    plugin->setActive(false);
    plugin->setupProcessing(setup);
    plugin->setActive(true);
}

void PlayedBank::play()
{
    Dice& dice = audio_dice;
    constexpr int sizes[] = {0, 1, 31, 32, 64, 100, 441, 512, longest};
    Call call(dice.any(sizes), 2);
    const float level = dice.one_in(100) ? 100.f : 0.5f;
    for (auto& channel : call.memory)
        for (float& sample : channel) sample = level * (2.f * dice.share() - 1.f);
    call.data.inputs = call.buses.data();
    call.data.numInputs = dice.below(3);
    call.data.numOutputs = 1;
    call.data.processMode = dice.one_in(10) ? kOffline : kRealtime;
    while (dice.one_in(5))
        call.changes.add(FxBankParameters::id(dice.below(FxBankParameters::count)), 0,
                         dice.one_in(10) ? dice.from(-1, 2) : dice.share());

    const std::lock_guard lock(processing);
    call.data.outputParameterChanges = &echoes;
    plugin->process(call.data);
    for (int channel = 0; channel < 2; ++channel)
        for (const float sample : call.memory[std::size_t(channel)])
            if (!std::isfinite(sample)) sane = false;
}

void PlayedBank::act()
{
    Dice& dice = window_dice;
    constexpr double rates[] = {8000., 44100., 48000., 96000., 192000.};
    const auto id = FxBankParameters::id(dice.below(FxBankParameters::count));
    switch (dice.below(20)) {
    case 0:
        restart(dice.any(rates));
        break;
    case 1:
        project = {};
        plugin->getState(&project);
        break;
    case 2:
    case 3: {
        MemoryStream read;
        read.data = project.data;
        if (dice.one_in(4)) // damaged somewhere
            for (int i = dice.below(20); i > 0; --i)
                read.data[std::size_t(dice.below(int(read.data.size())))] = std::byte(dice.below(256));
        plugin->setState(&read);
        break;
    }
    case 4:
        plugin->setProcessing(false);
        break;
    case 5:
        plugin->setParamNormalized(id, dice.share());
        break;
    default:
        String128 text;
        plugin->getParamStringByValue(id, dice.share(), text);
    }
    ParameterChanges changed;
    {
        const std::lock_guard lock(processing);
        std::swap(changed.queues, echoes.queues);
    }
    for (auto& queue : changed.queues)
        plugin->setParamNormalized(queue.getParameterId(), queue.points.back().second);
}
