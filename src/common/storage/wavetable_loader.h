#pragma once

#include "common/patch/records.h"
#include "platform/worker.h"

#include <array>
#include <atomic>
#include <filesystem>
#include <string>

class Messages;
class OvrinStorage;

// Gives the oscillators the wavetables that they are asked to play. Its thread reads the files and builds the
// tables; the control step only puts them in place, and nothing is allocated, freed or waited for there.
class WavetableLoader
{
public:
    explicit WavetableLoader(OvrinStorage&);

    void control_step();
    bool has_choices(); // the user waits for tables, or somebody who plays them
    void finish();      // runs control steps until every wish is fulfilled or refused; while nobody else does
    void tell_of_folders(); // what can't be used in them, as soon as they have been read

private:
    // The way of one oscillator's next table. The thread owns everything in it while it is free or loading,
    // the control step while it is placing.
    struct Delivery
    {
        enum State
        {
            free,
            loading,
            loaded,
            placing,
            placed // the old tables are in here now
        };
        std::atomic<State> state{free};
        Wavetable table;
        WavetableRequest::Wish wish;
        std::string name;
        unsigned announced = 0; // the last wish that the control step woke the thread for
    };

    static constexpr int count = n_scenes * n_oscs;
    OscillatorStorage& oscillator(int n);
    bool is_idle(int n);
    void place(Delivery&, OscillatorStorage&);
    void work();
    void load(Delivery&, WavetableRequest&);

    OvrinStorage& storage;
    std::atomic<bool> tells_of_folders{true};
    std::array<Delivery, count> deliveries;
    platform::Worker worker; // woken by the control step. Ends before what it uses
};

// Reads a file into a table that nobody plays, or shares the tables of somebody who has read it. False, with
// the table as it was, after telling the user why.
bool load_wavetable_file(const std::filesystem::path&, Wavetable&, Messages&);
