// What hosts do with an instance before, between and after playing.
#include "front_end_fixture.h"
#include "platform/dialogs.h"

#include <system_error>

using namespace host;

TEST_F(FrontEnd, StartsWithItsBusesAndTheHostsName)
{
    EXPECT_EQ(engine->host_name, "Höst");
    std::string buses;
    // Audio comes before events and inputs before outputs, which gives the order in the expected
    // text. There is no event output, so the last pair adds nothing.
    for (const auto& [media, direction] :
         {std::pair{kAudio, kInput}, {kAudio, kOutput}, {kEvent, kInput}, {kEvent, kOutput}})
        for (int32 i = 0; i < processor.getBusCount(media, direction); ++i) {
            BusInfo info;
            ASSERT_EQ(processor.getBusInfo(media, direction, i, info), kResultOk);
            for (const TChar* c = info.name; *c; ++c) buses += char(*c);
            buses += " " + std::to_string(info.channelCount) + (info.busType == kAux ? " aux; " : "; ");
        }
    EXPECT_EQ(buses, "SideChain In 2 aux; Stereo Out 2; Scene A Out 2; Scene B Out 2; MIDI In 16; ");
}

TEST_F(FrontEnd, TakesStereoInAndOut)
{
    // The side chain may be left out, but the stereo output may not. Mono is refused on either
    // side, and so are a second input and a request for three outputs at once.
    const struct
    {
        std::vector<SpeakerArrangement> in, out;
        tresult expected;
    } cases[] = {
        {{}, {SpeakerArr::kStereo}, kResultOk},
        {{SpeakerArr::kStereo}, {SpeakerArr::kStereo}, kResultOk},
        {{}, {SpeakerArr::kMono}, kResultFalse},
        {{SpeakerArr::kMono}, {SpeakerArr::kStereo}, kResultFalse},
        {{SpeakerArr::kStereo, SpeakerArr::kStereo}, {SpeakerArr::kStereo}, kResultFalse},
        {{SpeakerArr::kStereo},
         {SpeakerArr::kStereo, SpeakerArr::kStereo, SpeakerArr::kStereo},
         kResultFalse},
        {{}, {}, kResultFalse},
    };
    // Copied, because setBusArrangements takes pointers to arrangements that are not const.
    for (auto c : cases)
        EXPECT_EQ(
            processor.setBusArrangements(c.in.data(), int32(c.in.size()), c.out.data(), int32(c.out.size())),
            c.expected);
}

TEST_F(FrontEnd, AnswersWithoutAnInstrument)
{
    // This ends the instrument, so engine is not used from here on.
    processor.terminate();
    ProcessData data;
    MemoryStream stream;
    EXPECT_EQ(processor.setActive(true), kNotInitialized);
    EXPECT_EQ(processor.setProcessing(true), kNotInitialized);
    EXPECT_EQ(processor.process(data), kNotInitialized);
    EXPECT_EQ(processor.getState(&stream), kNotInitialized);
    EXPECT_EQ(processor.setState(&stream), kNotInitialized);
    EXPECT_EQ(processor.setParamNormalized(0, 1.), kNotInitialized);
    // This method returns a value and no result code, so 0 is all it can answer.
    EXPECT_EQ(processor.getParamNormalized(0), 0.);
    // No host context is given, and a new instrument has to start all the same.
    EXPECT_EQ(processor.initialize(nullptr), kResultOk);
    EXPECT_EQ(processor.setActive(true), kResultOk);
    EXPECT_EQ(processor.getBusCount(kAudio, kOutput), 3);
}

TEST(FrontEndAlone, TellsAHostThatHasNoThreadLeftForIt)
{
    int messages = 0;
    PlatformDialogs::set_log([&](auto&&...) { ++messages; });
    // Throws what std::thread throws when the system cannot start another thread. The exception
    // must not leave initialize, which answers with a result code and a single message.
    vst3::OvrinVst3Processor processor([]() -> std::unique_ptr<Instrument> {
        throw std::system_error(std::make_error_code(std::errc::resource_unavailable_try_again));
    });
    EXPECT_EQ(processor.initialize(nullptr), kOutOfMemory);
    // The log refers to the local messages, so it has to be taken out before the test ends.
    PlatformDialogs::set_log({});
    EXPECT_EQ(messages, 1);
}

// Streams of hosts differ in what they say at their end, and disks get full.
class HostStream final : public HostObject<IBStream>
{
public:
    MemoryStream memory;
    // Limits for a single call, by default too large to matter. space is not used up by writing.
    int32 readAtOnce = 1 << 30, space = 1 << 30;
    bool endIsFailure = false, reportsWrites = true;

    tresult PLUGIN_API read(void* buffer, int32 size, int32* count) override
    {
        int32 got = 0;
        memory.read(buffer, std::min(size, readAtOnce), &got);
        if (count) *count = got;
        // With endIsFailure a short read reports failure although it may have delivered bytes, so
        // a reader has to take the count into account before the result.
        return endIsFailure && got < size ? kResultFalse : kResultOk;
    }
    tresult PLUGIN_API write(void* buffer, int32 size, int32* count) override
    {
        // Without a count to fill in, the caller's variable stays as it was, as with hosts that do
        // not report how much they wrote.
        return memory.write(buffer, std::min(size, space), reportsWrites ? count : nullptr);
    }
    // Neither seek nor tell works, so the length of a state is found only by reading to the end.
    tresult PLUGIN_API seek(int64, int32, int64*) override { return kNotImplemented; }
    tresult PLUGIN_API tell(int64*) override { return kNotImplemented; }
};

static std::vector<std::byte> state_of(std::size_t size, const char* tag = "kvp3")
{
    std::vector<std::byte> state(size);
    // After the four bytes of the tag comes a pattern that repeats only every 2048 bytes (byte 8
    // is 8 * 31 >> 3 = 31), so a lost or swapped piece of 1000 bytes shows.
    for (std::size_t i = 0; i < size; ++i) state[i] = std::byte(i < 4 ? tag[i] : i * 31 >> 3);
    return state;
}

TEST_F(FrontEnd, StatesAreReadToTheirEndFromEveryHost)
{
    for (const std::size_t size : {std::size_t(10), std::size_t(1) << 20, std::size_t(9'000'001)})
        for (const bool end_is_failure : {false, true}) {
            HostStream stream;
            stream.endIsFailure = end_is_failure;
            stream.memory.data = state_of(size);
            // Emptied so that the state of the round before cannot pass for this one.
            engine->state.clear();
            EXPECT_EQ(processor.setState(&stream), kResultOk);
            // A plain comparison keeps a failure from printing both vectors, which can hold
            // millions of bytes.
            EXPECT_TRUE(engine->state == stream.memory.data)
                << size << " bytes, " << engine->state.size() << " read";
        }

    HostStream in_pieces;
    // 5500 bytes arrive as five reads of 1000 and one of 500, so a short read that succeeds must
    // not be taken for the end.
    in_pieces.readAtOnce = 1000;
    in_pieces.memory.data = state_of(5500);
    EXPECT_EQ(processor.setState(&in_pieces), kResultOk);
    EXPECT_TRUE(engine->state == in_pieces.memory.data);
}

// Ardour holds a lock while it loads a preset, and takes it again when it is told of changed values.
TEST_F(FrontEnd, AHostIsNotCalledBackWhileItLoadsAState)
{
    // The fixture leaves the handler unset, so it is set here; otherwise the empty notes would
    // prove nothing.
    processor.setComponentHandler(&handler);
    HostStream stream;
    stream.memory.data = state_of(100);
    processor.setState(&stream);
    EXPECT_EQ(handler.take(), "");
}

TEST_F(FrontEnd, OtherDataLeavesTheStateAlone)
{
    const auto before = engine->state = state_of(100);
    // Nothing at all, less than a whole tag, and a wrong tag: each is accepted without an error
    // but must not reach the instrument.
    for (const auto& data : {state_of(0), state_of(3), state_of(50, "<?xm")}) {
        HostStream stream;
        stream.memory.data = data;
        EXPECT_EQ(processor.setState(&stream), kResultOk);
    }
    HostStream broken;
    // The first read fails without a single byte, which counts as an error, unlike an empty stream
    // that reads successfully.
    broken.endIsFailure = true;
    EXPECT_EQ(processor.setState(&broken), kInternalError);
    EXPECT_TRUE(engine->state == before);
}

TEST_F(FrontEnd, AStateThatIsNotWrittenWholeIsAFailure)
{
    engine->state = state_of(5000);
    HostStream good, silent, full;
    EXPECT_EQ(processor.getState(&good), kResultOk);
    EXPECT_TRUE(good.memory.data == engine->state);
    silent.reportsWrites = false;
    // The count stays unset here, so the successful result has to be enough.
    EXPECT_EQ(processor.getState(&silent), kResultOk);
    // One byte short of 5000, and this stream reports its count, so the loss can be noticed.
    full.space = 4999;
    EXPECT_EQ(processor.getState(&full), kInternalError);
}

TEST_F(FrontEnd, OffersItsEditorAndKeepsWhatItShows)
{
    // Serves only as an address to compare and is never used as a view. Being static, it can be
    // named in the lambda without a capture.
    static IPlugView* const view = reinterpret_cast<IPlugView*>(&handler);
    vst3::OvrinVst3Processor with_editor(make, [](vst3::OvrinVst3Processor&) { return view; });
    EXPECT_EQ(with_editor.createView("editor"), nullptr); // there is nothing to show yet
    with_editor.initialize(&application);
    EXPECT_EQ(with_editor.createView("editor"), view);
    // The name has to match exactly, including its case.
    EXPECT_EQ(with_editor.createView("Editor"), nullptr);
    EXPECT_EQ(with_editor.createView(nullptr), nullptr);
    with_editor.terminate();
    // This processor was made without a function for an editor, so it has none to offer.
    EXPECT_EQ(processor.createView("editor"), nullptr);

    struct Editor final : vst3::AttachedEditor
    {
        explicit Editor(std::vector<std::byte>& state) : state(state) {}
        // Adds one byte per call, which makes the calls countable in the saved state.
        void writeViewState() override { state.push_back(std::byte('z')); }
        std::vector<std::byte>& state;
    } editor(engine->state);
    HostStream with, without;
    processor.editorAttached(editor);
    processor.getState(&with);
    processor.editorRemoved(editor);
    // The editor is gone, but what it wrote is still in the instrument. Asking it again would have
    // made two bytes of the one.
    processor.getState(&without);
    EXPECT_EQ(with.memory.data, std::vector{std::byte('z')});
    EXPECT_EQ(without.memory.data, with.memory.data);
}
