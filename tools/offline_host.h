#pragma once

#include "host_objects.h"

#include "pluginterfaces/base/smartpointer.h"
#include "pluginterfaces/vst/ivstaudioprocessor.h"
#include "pluginterfaces/vst/ivstcomponent.h"
#include "pluginterfaces/vst/ivsteditcontroller.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>
#include <vector>

// A VST 3 host without window or sound card: loads a module and plays what is scheduled into memory, exact to
// the sample. Failures are thrown as std::runtime_error.
namespace host
{
class Module;

using Audio = std::vector<std::vector<float>>; // by channel

struct Settings
{
    double sample_rate = 48000.;
    int block_size = 512;
    int output_buses = 1;
    double tempo = 120.;
};

class OfflineHost
{
public:
    // Takes the first class of a bundle (NAME.vst3) or of a bare shared library.
    explicit OfflineHost(const std::filesystem::path& module, const Settings& = {});
    ~OfflineHost();

    // ---- To happen at a sample counted from the start of the next render. Channels count from 0.
    void midi(std::int64_t sample, int status, int data1, int data2); // a message as in a MIDI file
    void note(std::int64_t sample, int key, int velocity, std::int64_t length, int channel = 0);
    void parameter(std::int64_t sample, ParamID, ParamValue normalised);
    Audio input; // for the first input bus, silent after its end; without channels there is no input

    // All channels of the output buses. Progress gets the share that is done.
    Audio render(std::int64_t samples, const std::function<void(double)>& progress = {});

    std::vector<std::byte> state() const;
    void load_state(std::span<const std::byte>);

    Settings settings; // block size, tempo and buses may change between renders
    IEditController& controller() { return *edit_controller; }
    IComponent& instance() { return *component; } // for calls of one's own

private:
    struct Change
    {
        std::int64_t sample;
        Event event; // or, without a type of event:
        ParamID parameter;
        ParamValue value;
    };
    void start_separate_controller();
    void connect(bool); // component and controller, which are objects of their own
    void add(std::int64_t sample, const Event&);
    void process(std::int64_t start, int samples, Audio& output);

    std::unique_ptr<Module> module; // last to go
    Application application{u"Ovrin offline host"};
    IPtr<IComponent> component;
    IPtr<IAudioProcessor> processor;
    IPtr<IEditController> edit_controller;
    bool is_controller_separate = false;
    IPtr<IMidiMapping> midi_mapping; // may be missing
    std::vector<Change> schedule;
    std::size_t next_change = 0;
    std::int64_t song_position = 0; // samples
};
}
