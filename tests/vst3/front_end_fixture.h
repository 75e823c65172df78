/*
 * Stands in for both neighbours of the VST3 front end, so that tests can read what passes through
 * it. NotingInstrument writes calls from the front end down as text, and NotingHandler does the
 * same for calls to the host. FrontEnd joins them: initialize has make build the instrument, which
 * leaves its address in latest for the fixture to keep as engine. Tests then drive the processor
 * and compare the notes.
 */
#pragma once

#include "common/patch/records.h"
#include "engine/instrument.h"
#include "host_objects.h"
#include "vst3/processor.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>
#include <vector>

// An instrument that writes down what it is told and whose samples count themselves: 1, 2, 3, ... on the
// left, the same below zero on the right, a hundred thousand more for each scene. What comes in on the side
// chain is kept.
class NotingInstrument final : public Instrument, public HostParameters
{
public:
    std::vector<std::string> notes;
    std::vector<float> heard; // left side chain, block by block
    std::map<int, float> values;
    std::vector<std::byte> state;
    std::string host_name;
    bool scenes_have_outputs = false, patch_changed = false;
    std::uint64_t signature = 1; // of its parameters
    // Runs on from block to block, so a lost or repeated block shows in the output.
    int samples = 0;

    // Joins the notes with "; " and clears them, so each call returns just what happened since the
    // last one.
    std::string take_notes()
    {
        std::string all;
        for (const std::string& line : notes) all += (all.empty() ? "" : "; ") + line;
        notes.clear();
        return all;
    }

    void process() override
    {
        note("block");
        heard.insert(heard.end(), input[0], input[0] + BLOCK_SIZE);
        for (int i = 0; i < BLOCK_SIZE; ++i) {
            // The fifth sample is 5 on the left, -5 on the right, 100005 in the first scene and
            // 200005 in the second. A float holds such whole numbers exactly up to 16777216.
            const auto count = float(++samples);
            output[0][i] = count;
            output[1][i] = -count;
            for (int scene = 0; scene < 2; ++scene)
                for (int channel = 0; channel < 2; ++channel)
                    sceneout[scene][channel][i] = count + 100000.f * float(scene + 1);
        }
    }
    void set_host_name(const std::string& name) override { host_name = name; }
    bool extra_outputs_active() const override { return scenes_have_outputs; }
    void set_samplerate(float rate) override { note("rate", rate); }
    void set_processing(bool active) override { note("processing", active); }
    void update_tempo() override {}
    void play_note(int channel, int key, int velocity, float detune) override
    {
        note("play", channel, key, velocity, detune);
    }
    void release_note(int channel, int key, int velocity) override
    {
        note("release", channel, key, velocity);
    }
    void poly_aftertouch(int channel, int key, int value) override { note("touch", channel, key, value); }
    void channel_aftertouch(int channel, int value) override { note("pressure", channel, value); }
    void channel_controller(int channel, int controller, int value) override
    {
        note("cc", channel, controller, value);
    }
    void pitch_bend(int channel, int value) override { note("bend", channel, value); }
    void all_notes_off() override { note("all off"); }

    HostParameters& host_parameters() override { return *this; }
    // An id that was never set reads as 0.
    float get_parameter01(int id) const override { return values.contains(id) ? values.at(id) : 0.f; }
    void set_parameter01(int id, float value) override
    {
        values[id] = value;
        note("set", id, value);
    }
    void finish_type_changes() override {}
    void automate_parameter(int id, float value, float way, bool is_due) override
    {
        // A way below 1 is only noted and leaves the value as it was: id 7, value 0.5 and way 0.25
        // give "move 7 0.5 0.25". From 1 on the value is stored and noted as "set 7 0.5", whether
        // due or not.
        if (way < 1.f)
            note(is_due ? "move late" : "move", id, value, way);
        else
            set_parameter01(id, value);
    }
    // Ids 7 and 8 get the first two turns, and other ids share the third.
    int turn_of(int id) const override { return id == 7 ? 0 : id == 8 ? 1 : 2; }
    ParameterMeta get_parameter_meta(int) const override { return {0.5f}; }
    std::uint64_t parameter_signature() const override { return signature; }
    std::string get_parameter_name(int id) const override { return "Name " + std::to_string(id); }
    std::string get_parameter_short_name(int id) const override { return std::to_string(id); }
    std::string get_parameter_string(int, float value) const override
    {
        // Cuts off to whole hundredths, so 0.5 gives "50 °". The degree sign is not ASCII, so a
        // faulty text conversion on the way to the host would show.
        return std::to_string(int(value * 100.f)) + " °";
    }
    bool string_to_normalized(int, const std::string& text, float& normalised) const override
    {
        // Written even when the text is refused, so a caller that ignores the result ends up with
        // 0.75.
        normalised = 0.75f;
        return text == "three °";
    }
    // Plain values run from 0 to 10, and the next method undoes this one: 0.5 becomes 5 and then
    // 0.5 again.
    float normalized_to_plain(int, float value) const override { return value * 10.f; }
    float plain_to_normalized(int, float value) const override { return value / 10.f; }
    std::vector<std::byte> save_state() override { return state; }
    void load_state(std::vector<std::byte> loaded) override { state = std::move(loaded); }
    DawExtraState& daw_extra_state() override { return extra; }
    // Reports a change once: the exchange clears the flag as it is read.
    bool take_patch_change() override { return std::exchange(patch_changed, false); }

private:
    // Writes the name and then each value after a space, so a bool appears as 0 or 1, as in
    // "processing 1".
    template <class... Values> void note(const char* what, Values... values)
    {
        std::ostringstream line;
        line << what;
        ((line << ' ' << values), ...);
        notes.push_back(line.str());
    }
    DawExtraState extra;
};

// A host that writes down the edits it is told of.
class NotingHandler final : public host::HostObject<Steinberg::Vst::IComponentHandler>
{
public:
    std::string notes;
    std::string take() { return std::exchange(notes, {}); }

    host::tresult PLUGIN_API beginEdit(host::ParamID id) override
    {
        return note("begin " + std::to_string(id));
    }
    host::tresult PLUGIN_API performEdit(host::ParamID id, host::ParamValue value) override
    {
        // The value is noted in whole hundredths, cut off: 0.5 becomes 50.
        return note("perform " + std::to_string(id) + " " + std::to_string(int(value * 100.)));
    }
    host::tresult PLUGIN_API endEdit(host::ParamID id) override { return note("end " + std::to_string(id)); }
    host::tresult PLUGIN_API restartComponent(host::int32 flags) override
    {
        return note("restart " + std::to_string(flags));
    }

private:
    host::tresult note(const std::string& what)
    {
        notes += (notes.empty() ? "" : "; ") + what;
        return host::kResultOk;
    }
};

// The front end, started by a host, on such an instrument.
class FrontEnd : public testing::Test
{
protected:
    FrontEnd()
    {
        processor.initialize(&application);
        // Copied at once because make overwrites latest for every instrument, also for other
        // processors in a test. It is not renewed when a test terminates and initializes the
        // processor again, so engine must not be used after that.
        engine = latest;
    }
    ~FrontEnd() override { processor.terminate(); }

    static std::unique_ptr<Instrument> make()
    {
        auto made = std::make_unique<NotingInstrument>();
        latest = made.get();
        return made;
    }

    // The application and the handler come before the processor, so they are destroyed after it
    // and outlive any use it makes of them.
    host::Application application{u"Höst"};
    NotingHandler handler; // not set yet
    vst3::OvrinVst3Processor processor{make};
    NotingInstrument* engine;

private:
    // make is static and has no fixture to write to, so the address is passed on through this.
    static inline NotingInstrument* latest = nullptr;
};
