// From the host's buffers and events to the engine's blocks and back.
#include "call.h"
#include "front_end_fixture.h"

#include "pluginterfaces/vst/ivstprocesscontext.h"

#include <cmath>
#include <limits>
#include <numeric>

using namespace host;

// The 16 channels of a controller lie side by side: midi_id(64) is 1688, midi_id(129, 15) is 2743.
static constexpr ParamID midi_id(int controller, int channel = 0)
{
    return ParamID(664 + 16 * controller + channel);
}

TEST_F(FrontEnd, SamplesFollowEachOtherInCallsOfAnySize)
{
    // The engine counts its samples, upward on the left and downward on the right, so a lost or
    // doubled one shows at once. Many calls end inside a block, whose rest has to open the next
    // call.
    int expected = 0;
    for (const int size : {1, 100, 31, 7, 64, 512, 3}) {
        Call call(size);
        ASSERT_EQ(processor.process(call.data), kResultOk);
        for (int i = 0; i < size; ++i) {
            ++expected;
            ASSERT_EQ(call.memory[0][std::size_t(i)], float(expected)) << "sample " << i << " of " << size;
            ASSERT_EQ(call.memory[1][std::size_t(i)], float(-expected));
        }
        EXPECT_EQ(call.buses[0].silenceFlags, 0u);
    }
    processor.setProcessing(true); // starts with a fresh block
    Call call(1);
    processor.process(call.data);
    // 718 samples were played, 14 of them from the 23rd block. Its other 18 are dropped; were they
    // still played, this would be 719 % 32 = 15.
    EXPECT_EQ(int(call.memory[0][0]) % BLOCK_SIZE, 1);
}

TEST_F(FrontEnd, OnlyARenderToAFileMayTakeItsTime)
{
    for (const auto& [mode, may_wait] : {std::pair{kOffline, true}, {kRealtime, false}, {kPrefetch, false}}) {
        Call call(32);
        call.data.processMode = mode;
        processor.process(call.data);
        EXPECT_EQ(engine->renders_offline, may_wait);
    }
}

TEST_F(FrontEnd, EventsWaitForTheFirstBlockAfterThem)
{
    // Blocks start at 0, 32, 64 and 96. An event reaches the engine before the first block that
    // starts after it: those at 0 and 31 before block 32, the one at 32 only before block 64. The
    // one at 99 is handed over after the last block.
    Call first(100);
    first.changes.add(midi_id(64), 10, 1.);
    first.changes.add(midi_id(64), 70, 0.);
    first.note_on(0, 0, 60, 1.f);
    first.note_on(31, 0, 61, 1.f);
    first.note_on(32, 0, 62, 1.f);
    first.note_on(99, 0, 63, 1.f);
    processor.process(first.data);
    EXPECT_EQ(engine->take_notes(),
              "block; play 0 60 127 0; cc 0 64 127; play 0 61 127 0; block; play 0 62 127 0; block; "
              "cc 0 64 0; block; play 0 63 127 0");
    // The block from 96 has 28 samples left, so the next one starts at offset 28, the last sample
    // of this call. The event lies on that start and therefore follows the block.
    Call second(29); // three blocks and four samples lie behind
    second.note_on(28, 0, 64, 1.f);
    processor.process(second.data);
    EXPECT_EQ(engine->take_notes(), "block; play 0 64 127 0");
}

TEST_F(FrontEnd, ControllersOfTheSameMomentComeBetweenTheNotesBeforeAndAfter)
{
    Call call(64);
    Event up{};
    up.type = Event::kNoteOffEvent;
    up.sampleOffset = 9;
    up.noteOff = {0, 60, 0.f, -1, 0.f};
    call.events.events.push_back(up);
    call.note_on(9, 0, 62, 1.f);
    // Sent after the new note, the first of these would silence it and the second would bend it
    // too late.
    call.changes.add(midi_id(123), 9, 1.);
    call.changes.add(midi_id(129), 9, 1.);
    processor.process(call.data);
    EXPECT_EQ(engine->take_notes(), "block; release 0 60 0; all off; bend 0 8191; play 0 62 127 0; block");
}

// Hosts list each controller apart, also where a message is made of several in one moment.
TEST_F(FrontEnd, ControllersComeInOrder)
{
    struct Value
    {
        int controller, offset, value;
    };
    // Within a moment, the controllers that choose a number (98 to 101) come first, then its value
    // in 6 and 38, and last the 127s on 100 and 101 that take the number back. In the order sent,
    // a value would go to whatever number was chosen before. Offsets still come first: 64 at 8
    // leads.
    const struct
    {
        std::vector<Value> sent;
        const char* heard;
    } cases[] = {
        // As a sequencer sends the whole set-up of MPE
        {{{38, 9, 3},
          {6, 9, 15},
          {6, 20, 7},
          {100, 9, 6},
          {100, 9, 127},
          {101, 9, 0},
          {101, 9, 127},
          {64, 8, 127}},
         "block; cc 0 64 127; cc 0 100 6; cc 0 101 0; cc 0 6 15; cc 0 38 3; cc 0 100 127; cc 0 101 127; "
         "cc 0 6 7"},
        // As a knob with a number of its own moves, and takes the number back
        {{{6, 9, 64}, {38, 9, 1}, {98, 9, 2}, {99, 9, 1}, {100, 9, 127}, {101, 9, 127}},
         "block; cc 0 98 2; cc 0 99 1; cc 0 6 64; cc 0 38 1; cc 0 100 127; cc 0 101 127"},
    };
    for (const auto& c : cases) {
        Call call(32);
        for (const Value& v : c.sent) call.changes.add(midi_id(v.controller), v.offset, v.value / 127.);
        processor.process(call.data);
        EXPECT_EQ(engine->take_notes(), c.heard);
    }
}

TEST_F(FrontEnd, CallsWithNothingToFillStillDeliverTheirEvents)
{
    // Neither call runs a block, one for want of samples, the other of outputs. Offsets outside
    // the call, 5'000'000 and -4, lose no event either.
    Call no_samples(0), no_bus(64);
    no_bus.data.numOutputs = 0;
    for (Call* call : {&no_samples, &no_bus}) {
        call->note_on(5'000'000, 0, 60, 1.f);
        call->changes.add(3, 0, 0.5);
        call->changes.add(midi_id(1), -4, 1.);
        engine->values.clear();
        EXPECT_EQ(processor.process(call->data), kResultOk);
        EXPECT_EQ(engine->take_notes(), "cc 0 1 127; play 0 60 127 0; set 3 0.5");
    }
}

TEST_F(FrontEnd, NotesBecomeMidiValues)
{
    // Velocity times 127 is cut down, so 0.5 gives 63; 0 becomes a release, as in MIDI, and 7
    // stops at 127. Tuning is cut toward zero, -12.9 to -12, and stops at 127 too. Channels
    // outside 0 to 15 and keys outside 0 to 127 give no message.
    const struct
    {
        int channel, key;
        float velocity, tuning;
        const char* expected;
    } cases[] = {
        {2, 60, 0.5f, 0.f, "play 2 60 63 0"},
        {2, 60, 0.f, 0.f, "release 2 60 0"},
        {2, 60, 7.f, 0.f, "play 2 60 127 0"},
        {0, 60, 1.f, -12.9f, "play 0 60 127 -12"},
        {0, 60, 1.f, 250.f, "play 0 60 127 127"},
        {16, 60, 1.f, 0.f, ""},
        {-1, 60, 1.f, 0.f, ""},
        {0, 128, 1.f, 0.f, ""},
        {0, -1, 1.f, 0.f, ""},
    };
    for (const auto& c : cases) {
        Call call(0);
        call.note_on(0, c.channel, c.key, c.velocity, c.tuning);
        processor.process(call.data);
        EXPECT_EQ(engine->take_notes(), c.expected)
            << c.channel << ' ' << c.key << ' ' << c.velocity << ' ' << c.tuning;
    }
    // The division rounds, and its product with 127 may end just under the whole number; the cut
    // must not lose a step there.
    for (int velocity = 1; velocity < 128; ++velocity) {
        Call call(0);
        call.note_on(0, 0, 60, float(velocity) / 127.f);
        processor.process(call.data);
        EXPECT_EQ(engine->take_notes(), "play 0 60 " + std::to_string(velocity) + " 0");
    }
}

TEST_F(FrontEnd, ControllersComeAsParameters)
{
    // Bend is the value times 16383, cut down, less 8192: 0.5 gives 8191 - 8192 = -1, and 8192 /
    // 16383 gives 0. Controllers 120 and 123 mean all off whatever their value, and a value that
    // is no number is dropped.
    const struct
    {
        ParamID id;
        double value;
        const char* expected;
    } cases[] = {
        {midi_id(7, 15), 100 / 127., "cc 15 7 100"},
        {midi_id(120), 0.5, "all off"},
        {midi_id(123, 3), 0., "all off"},
        {midi_id(128, 2), 1., "pressure 2 127"},
        {midi_id(129, 1), 0.5, "bend 1 -1"},
        {midi_id(129, 1), 0., "bend 1 -8192"},
        {midi_id(129, 1), 1., "bend 1 8191"},
        {midi_id(129, 1), 8192 / 16383., "bend 1 0"},
        {20483, 0.25, "set 20483 0.25"},
        {655, 0.25, "set 655 0.25"},
        {655, std::nan(""), ""},
    };
    for (const auto& c : cases) {
        Call call(0);
        call.changes.add(c.id, 0, c.value);
        processor.process(call.data);
        EXPECT_EQ(engine->take_notes(), c.expected);
    }
    EXPECT_EQ(processor.setParamNormalized(midi_id(7), 0.5), kResultOk);
    EXPECT_EQ(engine->take_notes(), "") << "the window has no use for them";
}

TEST_F(FrontEnd, AutomationFollowsItsLines)
{
    // A move ends with the part of the remaining way that is done by the block's last sample.
    // Parameter 5 runs from 15 to 79: 16 / 64 = 0.25 by sample 31, then 32 / 48 = 0.666667 by 63.
    // Parameter 6 has no earlier point, so its line starts with the call: 32 / 64. A point reached
    // within the block is a set.
    Call call(100);
    call.changes.add(5, 15, 0.25);
    call.changes.add(5, 79, 0.75);
    call.changes.add(6, 63, 0.5);
    processor.process(call.data);
    EXPECT_EQ(engine->take_notes(), "set 5 0.25; move 5 0.75 0.25; move 6 0.5 0.5; block; "
                                    "move 5 0.75 0.666667; set 6 0.5; block; set 5 0.75; block; block");

    // What lies behind the last block's start counts for the next one.
    Call next(20);
    // No block starts in this call, as 28 samples are left of the last one, yet the value is set
    // before it returns.
    next.changes.add(5, 19, 0.);
    processor.process(next.data);
    EXPECT_EQ(engine->take_notes(), "set 5 0");
}

// Many hosts send one value for each call.
TEST_F(FrontEnd, SingleValuesBecomeALineToo)
{
    const auto call_with = [this](std::initializer_list<std::pair<int, double>> points) {
        Call call(64);
        for (const auto& [offset, value] : points) call.changes.add(5, offset, value);
        processor.process(call.data);
        return engine->take_notes();
    };
    // A single value is set at once unless the call before sent one too. Then it is spread over
    // the call: half the way in the first of two blocks, the rest in the second.
    const std::string at_once = "set 5 0.25; block; block";
    EXPECT_EQ(call_with({{0, 0.25}}), at_once) << "the first one";
    EXPECT_EQ(call_with({{0, 0.5}}), "move late 5 0.5 0.5; block; set 5 0.5; block");
    EXPECT_EQ(call_with({{0, 0.75}}), "move late 5 0.75 0.5; block; set 5 0.75; block");
    call_with({});
    EXPECT_EQ(call_with({{0, 0.25}}), at_once) << "after a pause";
    // Two points make a line of their own: by sample 31 it has gone 31 / 63 = 0.492063 of its way.
    EXPECT_EQ(call_with({{0, 0.25}, {63, 0.5}}), "set 5 0.25; move 5 0.5 0.492063; block; set 5 0.5; block");
    EXPECT_EQ(call_with({{0, 0.25}}), at_once) << "after a line";
}

// Hosts repeat to the sound what they hear from the window, and to the window what they tell the sound.
TEST_F(FrontEnd, OldValuesDontComeBackOverNewerOnes)
{
    const auto automate = [this](ParamID id) {
        Call call(0);
        call.changes.add(id, 0, 0.25);
        processor.process(call.data);
        return engine->take_notes();
    };
    processor.setComponentHandler(&handler);
    // While the gesture is open, automation of this parameter stays away from the engine; that of
    // others goes through.
    processor.beginEdit(3);
    EXPECT_EQ(automate(3), "") << "while a control is held";
    EXPECT_EQ(automate(4), "set 4 0.25");
    processor.endEdit(3);
    EXPECT_EQ(automate(3), "set 3 0.25");

    // Automation set parameter 3 last, so the window's value for it is taken for a repeat. That
    // lasts until processing stops.
    for (const ParamID id : {3, 5}) processor.setParamNormalized(id, 0.5);
    EXPECT_EQ(engine->take_notes(), "set 5 0.5") << "the other one is automated";
    processor.setProcessing(false);
    processor.setParamNormalized(3, 0.5);
    EXPECT_EQ(engine->take_notes(), "processing 0; set 3 0.5") << "what comes now is new";
}

TEST_F(FrontEnd, WhatGivesOthersTheirMeaningIsAutomatedFirst)
{
    Call call(0);
    // 7 and 8 move to the front, 7 before 8; the others keep the order in which they were sent.
    for (const ParamID id : {5, 8, 7, 20483}) call.changes.add(id, 0, 0.25);
    processor.process(call.data);
    EXPECT_EQ(engine->take_notes(), "set 7 0.25; set 8 0.25; set 5 0.25; set 20483 0.25");
}

TEST_F(FrontEnd, TheSideChainIsHeardOneBlockLater)
{
    std::vector<float> sent(100);
    std::iota(sent.begin(), sent.end(), 1.f);
    Call call(100);
    std::copy(sent.begin(), sent.end(), call.memory[0].begin()); // hosts pass the same memory for both ways
    call.data.numInputs = 1;
    call.data.inputs = call.buses.data();
    processor.process(call.data);
    EXPECT_TRUE(engine->input_connected);
    // 100 samples start four blocks of 32. A block hears what was gathered before it started,
    // hence the shift by 32, and the last 4 samples still wait.
    ASSERT_EQ(engine->heard.size(), 128u);
    EXPECT_TRUE(std::equal(sent.begin(), sent.begin() + 96, engine->heard.begin() + 32));
    EXPECT_EQ(call.memory[0][99], 100.f);

    AudioBusBuffers without_buffers;
    call.data.inputs = &without_buffers;
    processor.process(call.data);
    EXPECT_FALSE(engine->input_connected);

    // Nothing old is heard when it comes back, nor after a new start.
    call.data.inputs = call.buses.data();
    const auto heard_next = [&] {
        engine->heard.clear();
        std::fill(call.memory[0].begin(), call.memory[0].end(), 7.f);
        processor.process(call.data);
        return std::vector<float>(engine->heard.begin(), engine->heard.begin() + 32);
    };
    std::vector<float> expected(32, 7.f);
    // 200 samples have passed, the last 8 of them in the block now being gathered and without
    // input: 8 zeros, then 24 sevens.
    std::fill_n(expected.begin(), 200 % 32, 0.f);
    EXPECT_EQ(heard_next(), expected);
    processor.setProcessing(true);
    EXPECT_EQ(heard_next(), std::vector<float>(32, 0.f));
}

TEST_F(FrontEnd, ScenesPlayOnlyWhereTheHostTakesAllOutputs)
{
    const struct
    {
        int buses;
        bool active;
        float second, third;
    } cases[] = {{3, true, 100000.f, 200000.f}, {3, false, 0.f, 0.f}, {2, true, 0.f, 0.f}};
    for (const auto& c : cases) {
        engine->scenes_have_outputs = c.active;
        Call call(32, c.buses);
        processor.process(call.data);
        const float count = call.memory[0][5];
        EXPECT_GT(count, 0.f);
        EXPECT_EQ(call.memory[3][5], c.second > 0.f ? c.second + count : 0.f);
        // Index 4 belongs to the third bus, which a call with two buses does not have.
        if (c.buses > 2) {
            EXPECT_EQ(call.memory[4][5], c.third > 0.f ? c.third + count : 0.f);
        }
    }
}

TEST_F(FrontEnd, TheSongMovesOnWithTheBlocks)
{
    ProcessContext context{};
    context.sampleRate = 48000.;
    context.tempo = 90.;
    context.projectTimeMusic = 16.;
    context.timeSigNumerator = 3;
    context.timeSigDenominator = 8;
    context.state = ProcessContext::kPlaying | ProcessContext::kProjectTimeMusicValid |
                    ProcessContext::kTempoValid | ProcessContext::kTimeSigValid;
    // Quarter notes per block: 1.5 a second * 32 / 48000 = 0.001, so a call of 64 samples moves
    // the song from 16 to 16.002.
    constexpr double block = 90. / 60. * BLOCK_SIZE / 48000.;
    const TimeData& time = engine->time_data;

    Call call(64);
    call.data.processContext = &context;
    processor.process(call.data);
    EXPECT_DOUBLE_EQ(time.song_position, 16. + 2. * block);
    EXPECT_EQ(time.tempo, 90.);
    EXPECT_EQ(time.time_sig_numerator, 3);
    EXPECT_EQ(time.time_sig_denominator, 8);

    context.state &= ~uint32(ProcessContext::kPlaying); // time goes on for what moves with the tempo
    // The context still says 16, but while stopped the position counts on from 16.002 to 16.004.
    processor.process(call.data);
    EXPECT_DOUBLE_EQ(time.song_position, 16. + 4. * block);

    context.state |= ProcessContext::kPlaying;
    // Infinite values are refused although the flags call them valid, and the tempo falls back to
    // 120.
    context.projectTimeMusic = context.tempo = std::numeric_limits<double>::infinity();
    processor.process(call.data);
    EXPECT_LT(time.song_position, 17.) << "no song is there";
    EXPECT_EQ(time.tempo, 120.);

    const double last_position = time.song_position;
    call.data.processContext = nullptr;
    processor.process(call.data);
    EXPECT_DOUBLE_EQ(time.song_position, last_position);
    EXPECT_EQ(time.tempo, 120.);
    EXPECT_EQ(time.time_sig_numerator, 4);
    EXPECT_EQ(time.time_sig_denominator, 4);
}
