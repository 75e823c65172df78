/*
 * Checks how number fields write their values and how mouse and wheel change them. The mode
 * decides the text, the range and the size of a step, so it is set before a number is. Some tests
 * read the number back, others the edits that a recorder gathers.
 */
#include "../support/mouse.h"
#include "gui/controls/number_field.h"
#include "recorded.h"

#include <gmock/gmock.h>

using namespace testing;
using Keys = juce::ModifierKeys;

TEST(NumberField, ShowsEachModeAsText)
{
    // Some modes write the integer and others the value: mode 2 makes "C4" of 60, mode 4 makes
    // "50.0%" of 0.5. Zero in mode 7 is "-inf", and modes without a text, such as -1, give an
    // empty one.
    const struct
    {
        int mode;
        float value;
        int integer;
        const char* text;
    } cases[] = {
        {0, 0.5f, 60, "-"},     {1, 0, 60, "60"},        {2, 0, 60, "C4"},       {2, 0, 0, "C-1"},
        {3, 0.5f, 0, "0.50"},   {4, 0.5f, 0, "50.0%"},   {5, 0.5f, 0, "+50.0%"}, {7, 0, 0, "-inf"},
        {7, 1, 0, "0.0dB"},     {8, 0.1f, 0, "30ms"},    {8, 0.5f, 0, "3.75s"},  {9, 1, 0, "31.247 Hz"},
        {10, 0, 15, "16"},      {10, 0, 16, "omni"},     {10, 0, 17, "-"},       {11, 0, 7, "Ch 1"},
        {11, 0, 127, "Ch 16"},  {12, 0, 0, "off"},       {13, -10, 0, "sum"},    {13, -1, 0, "500.0 ms"},
        {13, 0, 0, "1.000 s"},  {15, 1, 0, "20.00 kHz"}, {16, 0, 0, "50.0 Hz"},  {18, 0.5f, 0, "1000.0 Hz"},
        {21, 0, 0, "1.000 Hz"}, {23, 0, 0, "440.0 Hz"},  {29, 0, 0, "mono"},     {31, -2.5f, 0, "-2.5st"},
        {35, 0, 16, "3 / 16"},  {37, 99, 0, "16"},       {38, 0, 0, "1"},        {39, 0, 1, "yes"},
        {40, 1, 1, ""},         {43, 0, 4, "4"},         {44, 1, 1, ""},         {-1, 1, 1, ""},
    };
    for (const auto& [mode, value, integer, text] : cases)
        EXPECT_EQ(NumberFieldMode::of(mode).text({value, integer, 3}), text) << mode;
}

TEST(NumberField, IsDragged)
{
    CNumberField field;
    field.setSize(40, 14);
    field.setControlMode(NumberFieldMode::horizontal_snap);
    Mouse mouse(field);
    // Starts from 40 each time. The click without a move comes first and must leave the number
    // alone; up counts as positive, hence 7 - up.
    const auto after = [&](float right, float up, int buttons, int keys = 0) {
        field.setIntValue(40);
        mouse.press(20, 7);
        mouse.release(20, 7);
        mouse.press(20, 7, buttons, keys);
        mouse.drag(20 + right, 7 - up);
        mouse.release(20 + right, 7 - up);
        return field.getIntValue();
    };
    const int left = Keys::leftButtonModifier;
    EXPECT_EQ(after(0, 0, left), 40);
    EXPECT_EQ(after(30, 0, left), 70);
    EXPECT_EQ(after(0, 30, left), 70);
    // Shift makes the way count a tenth: 30 pixels are 3 steps.
    EXPECT_EQ(after(30, 0, left, Keys::shiftModifier), 43);
    // Far beyond either end the number stops at the limits, 1 and 100.
    EXPECT_EQ(after(-500, 0, left), 1);
    EXPECT_EQ(after(0, 500, left), 100);
}

// Every step of the way can be reached, and each is told once.
TEST(NumberField, GoesStepByStep)
{
    CNumberField field;
    field.setSize(40, 14);
    Mouse mouse(field);
    for (int mode : {1, 2, 14, 35, 42}) {
        field.setControlMode(mode);
        const auto [least, most] = NumberFieldMode::of(mode).range;
        field.setIntValue(least);
        for (int number = least; number < most; ++number) {
            // Stops at the first number that was skipped or repeated, since the rest would only
            // follow from it.
            ASSERT_EQ(field.getIntValue(), number) << mode;
            mouse.turn_wheel(5, 5, one_notch);
        }
        // One notch more than the range has must neither pass the end nor go round.
        mouse.turn_wheel(5, 5, one_notch);
        EXPECT_EQ(field.getIntValue(), most) << mode;
    }
    field.setControlMode(NumberFieldMode::midi_channel);
    field.setIntValue(0);
    // Here one notch is a whole channel, from the first to the second.
    mouse.turn_wheel(5, 5, one_notch);
    EXPECT_EQ(field.text(), "Ch 2");

    field.setControlMode(NumberFieldMode::pitch_bend);
    field.setIntValue(2);
    Recorded recorded(field);
    mouse.press(5, 13);
    // Ten moves of one pixel make just two steps in this mode, both within one edit.
    for (float y = 13; y >= 3; --y) mouse.drag(5, y);
    mouse.release(5, 3);
    EXPECT_EQ(recorded.take(), "[ 0.13 0.17 ] ");
}

TEST(NumberField, AsksForItsDefaultWithADoubleClick)
{
    CNumberField field;
    field.setSize(40, 14);
    Recorded recorded(field);
    Mouse mouse(field);
    mouse.double_click(5, 5);
    // The field doesn't reset itself: the second click goes to onModifierClick, as a click for the
    // menu does.
    EXPECT_EQ(recorded.take(), "[ ] menu ");
    field.setControlMode(NumberFieldMode::yes_or_no);
    field.setIntValue(0);
    mouse.click(5, 5);
    EXPECT_EQ(field.text(), "yes");
    field.setControlMode(NumberFieldMode::off);
    recorded.take();
    // A field that is off doesn't even begin an edit.
    mouse.click(5, 5);
    EXPECT_EQ(recorded.take(), "");
}
