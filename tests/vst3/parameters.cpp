// Parameters as the host lists them, and the editor's changes on their way to it.
#include "call.h"
#include "front_end_fixture.h"

#include "vst3/text.h"

using namespace host;

// Projects keep automation by the ids. What is new may move places in the list.
TEST_F(FrontEnd, ParametersKeepTheirIds)
{
    // The list has four stretches: ids 20480 to 20487, then places that equal their ids from 8 on,
    // then ids 0 to 7, then 130 controllers for 16 channels each. The last id is 664 + 130 * 16 -
    // 1 = 2743.
    constexpr int last_8 = n_total_params, midi = last_8 + 8, end = midi + 130 * 16;
    ASSERT_EQ(processor.getParameterCount(), end);
    const struct
    {
        int32 index;
        ParamID id;
        const char* title;
        // 1 is kCanAutomate. The MIDI entries carry 0, so they are not offered for automation.
        int32 flags;
    } cases[] = {
        {0, 20480, "Name 20480", 1},
        {7, 20487, "Name 20487", 1},
        {8, 8, "Name 8", 1},
        {655, 655, "Name 655", 1},
        {last_8, 0, "Name 0", 1},
        {last_8 + 7, 7, "Name 7", 1},
        {midi, 664, "MIDI CC 0, Channel 1", 0},
        {end - 1, 2743, "MIDI CC 129, Channel 16", 0},
    };
    for (const auto& c : cases) {
        ParameterInfo info;
        ASSERT_EQ(processor.getParameterInfo(c.index, info), kResultOk);
        EXPECT_EQ(info.id, c.id);
        EXPECT_EQ(vst3::read_text(info.title), c.title);
        EXPECT_EQ(info.flags, c.flags);
        EXPECT_EQ(info.stepCount, 0);
    }
    ParameterInfo info;
    EXPECT_EQ(processor.getParameterInfo(end, info), kInvalidArgument);
    EXPECT_EQ(processor.getParameterInfo(-1, info), kInvalidArgument);
}

TEST_F(FrontEnd, TextsTravelBothWays)
{
    String128 text;
    // The degree sign is two bytes in UTF-8 and one unit in TChar, so both directions need a real
    // conversion.
    ASSERT_EQ(processor.getParamStringByValue(20480, 0.25, text), kResultOk);
    EXPECT_STREQ(vst3::read_text(text).c_str(), "25 °");
    ASSERT_EQ(processor.getParamStringByValue(664 + 16 * 129, 1., text), kResultOk);
    EXPECT_STREQ(vst3::read_text(text).c_str(), "8191");
    // 2744 is the first id after the MIDI ones.
    EXPECT_EQ(processor.getParamStringByValue(2744, 0., text), kInvalidArgument);

    ParamValue value = 0.;
    vst3::write_text("three °", text);
    EXPECT_EQ(processor.getParamValueByString(3, text, value), kResultOk);
    EXPECT_EQ(value, 0.75);
    // An id that takes no text is an invalid argument; a text that parameter 3 does not know gives
    // kResultFalse.
    EXPECT_EQ(processor.getParamValueByString(20480, text, value), kInvalidArgument);
    vst3::write_text("four", text);
    EXPECT_EQ(processor.getParamValueByString(3, text, value), kResultFalse);
}

TEST(HostText, KeepsEveryCharacterThatFits)
{
    String128 field;
    const auto written = [&field] {
        // The view ends at the terminator, so whatever lies behind it does not count.
        const std::basic_string_view<TChar> text(field);
        return std::u16string(text.begin(), text.end());
    };
    vst3::write_text("a é € 𝄞 \xFF", field);
    EXPECT_EQ(written(), u"a é € 𝄞 \xFFFD");
    EXPECT_EQ(vst3::read_text(field), "a é € 𝄞 \xEF\xBF\xBD");
    // String128 has room for 127 units and the terminator. The clef would take units 127 and 128,
    // so only its first half fits, and both are dropped.
    vst3::write_text(std::string(126, 'x') + "𝄞", field); // its two halves stay together
    EXPECT_EQ(written(), std::u16string(126, u'x'));
}

TEST_F(FrontEnd, MidiControllersAreMappedToParameters)
{
    ParamID id = 0;
    EXPECT_EQ(processor.getMidiControllerAssignment(0, 15, 129, id), kResultOk);
    EXPECT_EQ(id, 2743u);
    EXPECT_EQ(processor.getParamNormalized(id), 0.5) << "no bend";
    // Each pair is one step outside controllers 0 to 129 or channels 0 to 15.
    for (const auto& [channel, controller] : {std::pair{0, 130}, {0, -1}, {16, 1}, {-1, 1}})
        EXPECT_EQ(processor.getMidiControllerAssignment(0, int16(channel), CtrlNumber(controller), id),
                  kResultFalse);
}

TEST_F(FrontEnd, AGestureReachesTheHostAsOneMovement)
{
    EXPECT_EQ(processor.beginEdit(0), kResultFalse) << "nobody to tell";
    EXPECT_EQ(processor.endEdit(0), kResultFalse);
    processor.setComponentHandler(&handler);

    // Begins are counted: the first end leaves the gesture open, so 0.25 still belongs to it, and
    // the second one closes it.
    processor.beginEdit(3); // by two controls
    processor.beginEdit(3);
    processor.sendParameterAutomation(3, 0.5f);
    processor.endEdit(3);
    processor.sendParameterAutomation(3, 0.25f);
    processor.endEdit(3);
    EXPECT_EQ(handler.take(), "begin 3; perform 3 50; perform 3 25; end 3");

    processor.sendParameterAutomation(3, 1.f); // a menu's choice, no button held
    EXPECT_EQ(handler.take(), "begin 3; perform 3 100; end 3");

    // Were the count to fall below zero here, the next beginEdit would send no begin.
    EXPECT_EQ(processor.endEdit(3), kResultFalse); // one too many harms nothing
    processor.beginEdit(3);
    processor.endEdit(3);
    EXPECT_EQ(handler.take(), "begin 3; end 3");

    processor.beginEdit(20487); // the last macro
    EXPECT_EQ(handler.take(), "begin 20487");
    // These ids lie just below the MIDI ones and on either side of the macros.
    for (const ParamID id : {663, 20479, 20488}) EXPECT_EQ(processor.beginEdit(id), kResultFalse);
    EXPECT_EQ(handler.take(), "");
}

TEST_F(FrontEnd, TellsTheHostOfNewNamesAndValues)
{
    processor.setComponentHandler(&handler);
    ++engine->signature;
    int told = 0;
    // Whichever of the six polls brings the news, just one may report it.
    for (int i = 0; i < 6; ++i) told += processor.pollParameterNamesChanged();
    EXPECT_EQ(told, 1);
    EXPECT_EQ(handler.take(), "restart " + std::to_string(kParamTitlesChanged));
    engine->patch_changed = true;
    for (int i = 0; i < 6; ++i) processor.pollParameterNamesChanged();
    EXPECT_EQ(handler.take(), "restart " + std::to_string(kParamValuesChanged));
    ++engine->signature;
    processor.setParamNormalized(0, 0.5); // works without an editor too
    EXPECT_EQ(handler.take(), "restart " + std::to_string(kParamTitlesChanged));

    // Also where the host's window only hears what automation did to a type. It hears of most others all the
    // time, and that must cost nothing.
    constexpr int type = 7, cutoff = 0;
    Call call(0);
    // The sound now has 0.25 for both, so the same values from the window are not passed on to the
    // engine. The patch change stays pending through the cutoff's call and is told with the
    // type's.
    for (const int id : {type, cutoff}) call.changes.add(id, 0, 0.25);
    processor.process(call.data);
    engine->take_notes();
    engine->patch_changed = true;
    processor.setParamNormalized(cutoff, 0.25);
    EXPECT_EQ(handler.take(), "");
    processor.setParamNormalized(type, 0.25);
    EXPECT_EQ(engine->take_notes(), "");
    EXPECT_EQ(handler.take(), "restart " + std::to_string(kParamValuesChanged));
}
