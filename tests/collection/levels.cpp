/*
 * Plays a fixed signal through members of the collection and compares the mean size of each side's
 * output with a stored number. Each row of the table gives a member, its control values and a
 * sample rate; the test seeds the random numbers, builds a MemberPlayer, sends 24000 frames of
 * sawtooth through it and averages the absolute samples. The stored levels hold for this signal,
 * length and seeding, so a change to one of these makes the table stale.
 */
#include "member_player.h"

#include "common/base/random.h"

#include <gtest/gtest.h>

#include <cmath>

// What comes out of a member, to six digits, for a sawtooth on each side that is loud for a while and then
// quiet. The levels were worked out apart from this code, in plain steps from each member's formulas: they
// tell when one of its constants, or how it follows the sample rate, is wrong.

namespace
{
struct Case
{
    const DataSheet& sheet;
    // Refers to an array that lives as long as the table, because the braces fill this member
    // directly. A constructor that took the list as an argument would leave it pointing at an
    // array that is gone.
    std::initializer_list<float> values;
    // The signal is laid out in frames, so at a higher rate the member gets the same samples, but
    // they stand for a higher pitch and a shorter time.
    double rate;
    // The mean of the absolute samples, not a root of squares. The input has a loud third with a
    // mean of 0.5 and two quiet thirds with 0.0625, so about 0.208 on the left and half of that on
    // the right, as a yardstick for the rows.
    double left, right; // mean size
};

// Values go to the controls in order from 0. value_of_choice takes an index that counts from 0 and
// the number of choices, so the aldrevan rows go through all six, 0 to 5. Many members come more
// than once, with other values or another rate, because a row can only test the formulas that its
// values bring into play. A new row needs levels worked out from the formulas too: numbers copied
// from a run would merely confirm what the code already does.
const Case cases[] = {
    {collection::jasterel, {0.6f, 0.8f, 0.4f}, 44100, 0.32734349, 0.16335171},
    {collection::jasterel, {0.5f, 0.1f, 0.9f}, 96000, 0.20828897, 0.10392862},
    {collection::brennow, {0.3f, 1, 1}, 44100, 0.094934722, 0.11849108},
    {collection::brennow, {0.9f, 0.5f, 0.8f}, 96000, 0.10194274, 0.062392988},
    {collection::solvanne, {0.7f, 0.2f, 1, 1}, 44100, 0.13863569, 0.071420956},
    {collection::solvanne, {0.4f, 0.6f, 0.2f, 0.8f}, 96000, 0.19769694, 0.10417063},
    {collection::ekrandi, {0.7f, 0.5f, 0.6f}, 44100, 0.063899608, 0.021632905},
    {collection::ekrandi, {0.4f, 0.9f, 0.5f}, 96000, 0.067931094, 0.029737222},
    {collection::ovrin, {0.8f, 1}, 44100, 0.090242989, 0.045089349},
    {collection::ovrin, {1, 0.7f}, 96000, 0.15926366, 0.079599388},
    {collection::drennic, {0.6f, 0.5f, 1, 1}, 44100, 0.06616819, 0.078130329},
    {collection::drennic, {0.9f, 1, 0.4f, 0.8f}, 192000, 0.094241573, 0.072127722},
    {collection::marrowin, {0.6f}, 44100, 0.19427863, 0.099734878},
    {collection::marrowin, {1}, 96000, 0.094159755, 0.058050397},
    {collection::zimbrel, {0.5f, 0.5f, 0.5f, 1, 0, 1}, 44100, 0.019256219, 0.016351569},
    {collection::zimbrel, {0.3f, 0.8f, 0.9f, 0, 0.4f, 0.99f}, 96000, 0.029177932, 0.01663301},
    {collection::amberlune, {0.5f, value_of_choice(4, 17)}, 44100, 0.01501192, 0.015277849},
    {collection::amberlune, {0.8f, value_of_choice(11, 17)}, 96000, 0.015799298, 0.012805958},
    {collection::splenn, {0.6f, 0.3f, 0.4f, 0.9f}, 44100, 0.13970094, 0.080472618},
    {collection::splenn, {0.5f, 0, 0.5f, 1}, 22050, 0.1293184, 0.067015096},
    {collection::lomtrin, {0.5f, 1}, 44100, 0.26321622, 0.18580312},
    {collection::lomtrin, {0.8f, 0.4f}, 96000, 0.22806722, 0.11886075},
    {collection::nattrel, {0.5f, 0.9f}, 44100, 0.2226669, 0.11987155},
    {collection::ombrix, {0.8f}, 44100, 0.32346123, 0.15055677},
    {collection::ombrix, {1}, 96000, 0.5245688, 0.27405285},
    {collection::fennic, {0.8f, 0.6f, 0.3f, 0.9f}, 44100, 0.22266218, 0.13510179},
    {collection::fennic, {1, 1, 1, 1}, 22050, 0.20593012, 0.10203626},
    {collection::tiraval, {0, 0.5f, 0.5f, 1}, 44100, 0.17387914, 0.090508979},
    {collection::tiraval, {0.2f, 0.6f, 0.4f, 1}, 88200, 0.15064619, 0.084618728},
    {collection::tiraval, {0.3f, 0.7f, 0.5f, 0.8f}, 48000, 0.32604676, 0.22158816},
    {collection::tiraval, {0.45f, 0.6f, 0.5f, 1}, 44100, 0.2754481, 0.16274447},
    {collection::tiraval, {0.6f, 0.6f, 0.5f, 1}, 44100, 0.27300821, 0.15596486},
    {collection::tiraval, {0.7f, 0.6f, 0.5f, 1}, 44100, 0.28065592, 0.16217766},
    {collection::tiraval, {0.8f, 0.6f, 0.5f, 1}, 44100, 0.28954103, 0.15944391},
    {collection::tiraval, {1, 0.6f, 0.5f, 1}, 192000, 0.29263822, 0.17948252},
    {collection::zonterra, {0.2f, 0.8f, 0.4f, 0.7f}, 44100, 0.19871101, 0.1037375},
    {collection::korvath, {0.8f, 0.6f, 0.9f, 0.9f, 0.3f}, 44100, 0.65550177, 0.41365971},
    {collection::parnel, {0.2f, 0.7f, 0.9f, 0.8f, 0.9f}, 44100, 0.26932552, 0.12714481},
    {collection::kalvor, {0.05f, 0.3f, 1, 1}, 44100, 0.1418541, 0.050641023},
    {collection::kalvor, {0.65f, 0.5f, 0.7f, 0.6f}, 88200, 0.35944844, 0.24941072},
    {collection::gorvast, {0.7f, 0.5f, 0.7f, 0.6f}, 88200, 0.29592296, 0.19253472},
    {collection::lindqar, {0.6f, 0.2f, 0.3f, 0.7f, 0.8f}, 48000, 0.28717237, 0.19463413},
    {collection::lindqar, {1, 0.2f, 0.5f, 1, 1}, 44100, 0.40498162, 0.29623941},
    {collection::lindqar, {0.7f, 0.2f, 0.7f, 1, 1}, 44100, 0.37093717, 0.31947225},
    {collection::lindqar, {0.4f, 0.2f, 1, 1, 1}, 44100, 0.23827857, 0.20984955},
    {collection::veskel, {0.2f, 0.665f, 0.8f, 0.7f}, 44100, 0.2515638, 0.22414847},
    {collection::pelloran, {0.8f, 0.3f, 0.6f, 0.5f, 0.7f}, 44100, 0.2972723, 0.14082252},
    {collection::hovvel, {0.4f, 0.7f, 0.6f}, 88200, 0.21472788, 0.15202476},
    {collection::tessik, {0.7f}, 44100, 0.32149706, 0.2534829},
    {collection::ruvanth, {0.9f, 0.4f}, 44100, 0.23876424, 0.19609344},
    {collection::ruvanth, {0.25f, 1}, 96000, 0.29442384, 0.18622981},
    {collection::maravelle, {0.03f, 0.4f, 0.6f, 0.9f}, 44100, 0.17852084, 0.087169514},
    {collection::tavrin, {0.6f, 0.5f, 0.2f, 0.7f, 0.8f}, 88200, 0.17379824, 0.10051747},
    {collection::fostrel, {0.6f, 0.6f, 0.4f}, 88200, 0.11889269, 0.070110427},
    {collection::corvessa, {0.1f, 0.99f, 0.6f}, 44100, 0.16585762, 0.10420378},
    {collection::nebrin, {0.9f, 0.1f, 0.2f, 0.3f, 0.9f, 0.8f}, 44100, 0.20360693, 0.10805382},
    {collection::dunvask, {0.3f, 0.1f, 0.5f}, 44100, 0.1012786, 0.051833102},
    {collection::tzarmo, {0.6f, 0.1f, 0.1f, 0.3f, 1}, 88200, 0.071105774, 0.050288665},
    {collection::distra, {0.9f, 0.6f}, 96000, 0.12159434, 0.060903071},
    {collection::sulvane, {0.6f, 0.3f, 0.4f, 0.9f, 0.2f, 0.4f, 0.7f}, 48000, 0.17515156, 0.075853438},
    {collection::belmarch, {0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 1}, 44100, 0.27419702, 0.15285692},
    {collection::belmarch, {0.7f, 0.8f, 1, 1, 0.4f, 0.8f}, 48000, 0.22199265, 0.15551772},
    {collection::elvastra, {0.2f, 0.2f, 0, 0.5f}, 44100, 0.17589537, 0.096937832},
    {collection::elvastra, {0.5f, 0.4f, 0.7f, 1}, 44100, 0.22034657, 0.11185095},
    {collection::quorveth, {1, 0.9f, 0, 0.2f, 0.8f}, 44100, 0.13660203, 0.090947964},
    {collection::quorveth, {0.6f, 0.8f, 0.02f, 0.1f, 0.5f}, 96000, 0.068565783, 0.06008204},
    {collection::quorveth, {0.4f, 0.9f, 0, 0.05f, 1}, 192000, 0.036298028, 0.03131623},
    {collection::welkran, {0.9f, 0.6f, 0.2f, 0.7f}, 44100, 0.088835143, 0.041544503},
    {collection::welkran, {1, 0, 0, 1}, 22050, 0.17833839, 0.098029331},
    {collection::caldwyr, {0.8f, 0.5f, 0.5f, 0.6f, 0.1f, 0.8f, 0.7f}, 44100, 0.16556205, 0.077749556},
    {collection::caldwyr, {1, 0, 0, 0, 0.3f, 0.2f, 1}, 96000, 0.13631796, 0.093682413},
    {collection::fiorla, {0.25f, 0.75f, 1, 1}, 44100, 0.15081919, 0.053082142},
    {collection::fiorla, {0.9f, 0.3f, 0.6f, 0.8f}, 44100, 0.0836104, 0.066380434},
    {collection::aldrevan, {value_of_choice(0, 6), 0.1f, 0, 0.8f}, 44100, 0.19313552, 0.087843192},
    {collection::aldrevan, {value_of_choice(1, 6), 0, 0, 0.8f}, 44100, 0.19328395, 0.069530835},
    {collection::aldrevan, {value_of_choice(2, 6), 0.1f, 0.9f, 0.8f}, 44100, 0.1723423, 0.097229591},
    {collection::aldrevan, {value_of_choice(3, 6), 0.2f, 0.9f, 0.7f}, 44100, 0.16685788, 0.079286615},
    {collection::aldrevan, {value_of_choice(4, 6), 0, 0.3f, 1}, 44100, 0.022815288, 0.0068604515},
    {collection::aldrevan, {value_of_choice(5, 6), 0, 0, 1}, 44100, 0.059048313, 0.015507817},
    {collection::ylvanor, {0.9f, 0.7f, 0.6f}, 44100, 0.11967746, 0.08835125},
    {collection::ylvanor, {0.3f, 0.2f, 1}, 44100, 0.16125719, 0.15091107},
    {collection::ismarde, {0.1f, 0.8f, 0.5f, 0.4f}, 44100, 0.371646, 0.19134211},
    {collection::ismarde, {0.05f, 1, 0.9f, 0.7f}, 96000, 0.18450542, 0.058196301},
    {collection::ismarde, {0.02f, 0.6f, 0.3f, 0.6f}, 192000, 0.29394018, 0.13663331},
};

// Depends on the frame number alone, so the cases share one input. The products fit an int for the
// 24000 frames played: 23999 * 2903 is about 70 million.
MemberPlayer::Frame sawtooth(int frame)
{
    // Loud for 500 frames, then an eighth as loud for 1000, so 24000 frames hold 16 rounds and a
    // member that follows the level has to rise and fall in each.
    const float level = frame / 500 % 3 == 0 ? 1.f : 0.125f;
    // The remainder runs from 0 to 65535, which gives the left side -1 to just under 1 and the
    // right side half of that. The left wraps about every 43 frames and the right about every 23,
    // so the sides differ in pitch as well as in level.
    return {level * float(frame * 1511 % 65536 - 32768) / 32768,
            level * float(frame * 2903 % 65536 - 32768) / 65536};
}
}

TEST(Collection, LevelsFollowFromTheFormulas)
{
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(c.sheet.name) + " at " + std::to_string(int(c.rate)));
        // This seed fixes what may be drawn while the member is built, the second one what is
        // drawn while it plays. A level then depends neither on the cases before it nor on how
        // many numbers building takes.
        seed_rand15(1);
        MemberPlayer player(c.sheet, c.values, c.rate);
        seed_rand15(1);
        // A multiple of four, so play returns exactly this many frames and the divisions below
        // give a true mean.
        constexpr int frames = 24000;
        double left = 0, right = 0;
        for (const MemberPlayer::Frame frame : player.play(frames, sawtooth)) {
            left += std::abs(frame.left) / frames;
            right += std::abs(frame.right) / frames;
        }
        // The ratio makes the tolerance relative, so a level of 0.0069 has to fit to as many
        // digits as one of 0.66.
        EXPECT_NEAR(left / c.left, 1, 5e-6);
        EXPECT_NEAR(right / c.right, 1, 5e-6);
    }
}
