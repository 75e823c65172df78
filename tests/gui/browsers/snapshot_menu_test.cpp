/*
 * Picks, copies and steps through snapshots in the effect and oscillator menus, and checks what
 * reaches the patch. A choice in a menu arrives as a request at the fixture, whose base class
 * notes it as text for takeCalls(); the fixture then writes it to the stored patch, so the next
 * step starts from the new state. The menus of a test share one ChosenSnapshot, which tells the
 * entry taken last.
 */
#include "../support/default_look.h"
#include "../support/fake_editor.h"
#include "../support/mouse.h"
#include "../support/picture.h"
#include "common/storage/fx_presets.h"
#include "gui/controls/fx_menu.h"
#include "gui/controls/osc_menu.h"
#include "installation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// Names with an escaped ampersand, gaps between the type numbers and p2="99", which is beyond that
// parameter's range, are here on purpose: the tests below look for each of them.
constexpr const char* configuration = R"(
<osc>
    <type i="1" name="Sine"><snapshot name="Pure"/><snapshot name="Barking" p1="0.6"/></type>
    <type i="3" name="S&amp;H Noise"><snapshot name="Steps"/></type>
</osc>
<fx>
    <type i="0" name="Off"/>
    <separator/>
    <type i="1" name="Delay">
        <snapshot name="Slapback" p0="-3" p2="99"/>
        <snapshot name="Eighths" p0="-2" p0_temposync="1"/>
    </type>
    <type i="6" name="EQ"><snapshot name="Clear &amp; Loud" p0="3" p0_deactivated="1"/></type>
</fx>)";

struct Snapshots : Test, Installation, FakeEditor
{
    std::unique_ptr<OvrinStorage> storage;
    ChosenSnapshot chosen;

    Snapshots()
    {
        folder.write("data/configuration.xml", configuration);
        storage = start();
        take_messages();
    }

    // At once, as without audio.
    void requestEffect(int slot, const EffectSetting& setting) override
    {
        FakeEditor::requestEffect(slot, setting);
        setting.write_to(storage->get_patch().fx[slot]);
    }
    void requestOscillator(int type, const TiXmlElement& settings) override
    {
        FakeEditor::requestOscillator(type, settings);
        // Only the type reaches the patch; the settings are just handed to the base class.
        storage->get_patch().scene[0].osc[0].type.value.i = type;
    }
};
}

TEST_F(Snapshots, OfEffectsStandInTheMenuByType)
{
    CFxMenu control(*this, *storage, 2, chosen);
    control.setSize(133, 18);
    const FxStorage& effect = storage->get_patch().fx[2];
    Mouse mouse(control);
    mouse.click(5, 5);
    EXPECT_EQ(text_of(menu), "Off\n-\n"
                             "Delay\n  Slapback\n  Eighths\n"
                             "EQ\n  Clear & Loud\n"
                             "-\nCopy\nPaste\n-\nRefresh FX preset list\n");
    choose("Delay > Slapback");
    EXPECT_EQ(chosen.name, "Slapback");
    EXPECT_EQ(effect.type.value.i, fxt_delay);
    EXPECT_EQ(effect.p[0].value.f, -3.f);
    // The snapshot asks for 99, and the maximum is what must be stored.
    EXPECT_EQ(effect.p[2].value.f, effect.p[2].max_value.f) << "held to its range";

    mouse.click(5, 5);
    // The first list, opened before an effect was chosen, has no such entry.
    EXPECT_THAT(text_of(menu), HasSubstr("\nSave FX preset...\n"));
    choose("Off");
    EXPECT_EQ(effect.type.value.i, fxt_off);
    takeCalls();
    // From Off the steps go to Slapback, Eighths and Clear & Loud, then round to Slapback again,
    // passing over Off, which has no snapshot. The two steps back lead round to Clear & Loud and
    // on to Eighths.
    for (bool forward : {true, true, true, true, false, false}) control.step(forward);
    EXPECT_EQ(takeCalls(), "effect 2 1; effect 2 1; effect 2 6; effect 2 1; effect 2 6; effect 2 1; ");
    EXPECT_EQ(chosen.name, "Eighths");
    EXPECT_TRUE(effect.p[0].temposync);
}

TEST_F(Snapshots, WholeEffectsAreCopiedFromSlotToSlot)
{
    CFxMenu from(*this, *storage, 0, chosen), to(*this, *storage, 5, chosen);
    from.setSize(133, 18);
    to.setSize(133, 18);
    Mouse(from).click(0, 0);
    choose("EQ > Clear & Loud");
    choose("Copy");
    Mouse(to).click(0, 0);
    choose("Paste");
    const FxStorage& copy = storage->get_patch().fx[5];
    EXPECT_EQ(copy.type.value.i, fxt_eq);
    EXPECT_EQ(copy.p[0].value.f, 3.f);
    EXPECT_TRUE(copy.p[0].deactivated);
    // The name is made from the type, not from the snapshot "Clear & Loud" that was copied.
    EXPECT_EQ(chosen.name, "Copied EQ");
}

TEST_F(Snapshots, OfOscillatorsFollowTheWheel)
{
    COscMenu control(*this, *storage, storage->get_patch().scene[0].osc[0], chosen);
    control.setSize(49, 18);
    storage->get_patch().scene[0].osc[0].type.value.i = ot_sample_hold; // by a patch
    const auto turn = [&](float notches) {
        Mouse(control).turn_wheel(5, 5, notches * one_notch);
        return takeCalls();
    };
    // A notch down goes forward. The first one lands on Steps, of the type set above, and as that
    // ends the list the next comes round to Pure.
    EXPECT_EQ(turn(-1), "oscillator 3 Steps; ");
    EXPECT_EQ(turn(-1), "oscillator 1 Pure; ");
    // Half notches add up: the first asks for nothing, the second completes the step.
    EXPECT_EQ(turn(-0.5f), "");
    EXPECT_EQ(turn(-0.5f), "oscillator 1 Barking; ");
    EXPECT_EQ(turn(1), "oscillator 1 Pure; ");
    EXPECT_EQ(turn(1), "oscillator 3 Steps; ");
}

TEST_F(Snapshots, TypesHaveTheirNamesInOldSkinsWithoutPicturesOfThem)
{
    const DefaultLook look;
    look.skin->version = 1;
    COscMenu control(*this, *storage, storage->get_patch().scene[0].osc[0], chosen);
    control.setSize(49, 18);
    control.setSkin(look.skin, look.bitmaps);
    storage->get_patch().scene[0].osc[0].type.value.i = ot_sample_hold;
    const auto picture = picture_of(control);
    // Counts bright pixels along the middle row of the control; more than five mean that something
    // light is written there, not what it says.
    int lit = 0;
    for (int x = 0; x < 40; ++x) lit += picture.getPixelAt(x, 9).getBrightness() > 0.5f;
    EXPECT_GT(lit, 5);
}
