/*
 * Saves the first effect slot as preset files in a temporary user folder, lists them by type and
 * writes them back to the slot. The tests compare the files' text, the slot's values and the
 * messages a user would have seen. The last one puts damaged and odd files in the folder, to see
 * which are listed and what becomes of bad numbers.
 */
#include "common/storage/fx_presets.h"
#include "common/storage/installed_files.h"
#include "installation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
// Installation is a base so that its folder exists before the storage is started in it and
// outlasts it.
struct FxPresets : Test, Installation
{
    std::unique_ptr<OvrinStorage> storage = start();
    // Points into the storage's patch, so the storage must not be replaced during a test.
    FxStorage& effect = storage->get_patch().fx[0];

    // Drops what starting up reported, so a test sees just its own messages.
    FxPresets() { take_messages(); }
    void set(EffectSetting setting) const { setting.write_to(effect); }
    std::string listed(int type) const
    {
        std::string names;
        for (const auto& preset : UserFxPresets::of_type(type, *storage)) names += preset.name + "; ";
        return names;
    }
};
}

TEST_F(FxPresets, AreTextsWithEverythingOfASlot)
{
    EffectSetting setting{.type = fxt_tarn, .controls = {}};
    setting.controls[0].number = -24.5;
    setting.controls[1].number = 6;
    setting.controls[2].number = 1; // a switch
    // Has no exact decimal form, so it shows that files keep six digits.
    setting.controls[3].number = 1. / 3.;
    set(setting);
    // The names differ only behind the dot. If that were taken for an extension, both would end up
    // in one file.
    UserFxPresets::save("Soft & Wide 1.5", effect, *storage);
    UserFxPresets::save("Soft & Wide 1.6", effect, *storage);
    EXPECT_EQ(folder.read("user/FXSettings/TARN/Soft & Wide 1.5.ovrfx"),
              "<single-fx streaming_version=\"16\">\n"
              "  <snapshot name=\"Soft &amp; Wide 1.5\" \n"
              "     type=\"18\"\n"
              "     p0=\"-24.5\"\n"
              "     p1=\"6\"\n"
              "     p2=\"1\"\n"
              "     p3=\"0.333333\"\n"
              "  />\n"
              "</single-fx>\n");
    EXPECT_EQ(listed(fxt_tarn), "Soft & Wide 1.5; Soft & Wide 1.6; ");

    setting = {.type = fxt_delay, .controls = {}};
    setting.controls[0] = {.number = -2., .switches = {.temposync = true}};
    set(setting);
    UserFxPresets::save("In Time", effect, *storage);
    // The slot is cleared after this, so what is compared below can only come from the file.
    const EffectSetting before = EffectSetting::of(effect);
    set({});
    set(UserFxPresets::of_type(fxt_delay, *storage)[0].setting);
    for (int n = 0; n < n_fx_params; ++n) {
        // The text's six digits don't bring back every value exactly.
        EXPECT_NEAR(*EffectSetting::of(effect).controls[n].number, *before.controls[n].number, 1e-5) << n;
        EXPECT_EQ(effect.p[n].temposync, before.controls[n].switches.temposync);
    }

    setting = {.type = fxt_ring_modulator, .controls = {}};
    setting.controls[2] = {.number = 0.5,
                           .switches = {.extend_range = true, .absolute = true}}; // the detuning, in hertz
    set(setting);
    UserFxPresets::save("Beats", effect, *storage);
    set(UserFxPresets::of_type(fxt_ring_modulator, *storage)[0].setting);
    EXPECT_TRUE(effect.p[2].extend_range);
    EXPECT_TRUE(effect.p[2].absolute);
    EXPECT_THAT(take_messages(), IsEmpty());
}

TEST_F(FxPresets, StayInTheirFolderAndAreReplacedOnlyWhenAsked)
{
    set({.type = fxt_delay, .controls = {}});
    // An empty or blank name is passed over in silence, unlike the names below, which would lead
    // out of the folder and get a message each.
    UserFxPresets::save("", effect, *storage);
    UserFxPresets::save("  ", effect, *storage);
    EXPECT_THAT(take_messages(), IsEmpty());
    for (const char* name : {"..", "../Init", "a\\b"}) UserFxPresets::save(name, effect, *storage);
    EXPECT_THAT(take_messages(), SizeIs(3));
    EXPECT_FALSE(std::filesystem::exists(folder / "user/FXSettings"));

    UserFxPresets::save("Echo", effect, *storage);
    const auto first = folder.read("user/FXSettings/Delay/Echo.ovrfx");
    effect.p[0].value.f = 1.25f;
    // Empties the queue, so that the next message taken is the question.
    while (storage->messages.take()) {
    }
    UserFxPresets::save("Echo", effect, *storage);
    const auto question = storage->messages.take();
    EXPECT_THAT(question.value().text, HasSubstr("'Echo' already exists"));
    // Nothing is written until the question is answered.
    EXPECT_EQ(folder.read("user/FXSettings/Delay/Echo.ovrfx"), first);
    question->answer(true);
    EXPECT_THAT(folder.read("user/FXSettings/Delay/Echo.ovrfx"), HasSubstr("p0=\"1.25\""));
    // Replacing must not list the preset twice.
    EXPECT_EQ(listed(fxt_delay), "Echo; ");
    take_messages();

    // A file of that name keeps the folder for this effect from being made, so saving fails.
    folder.write("user/FXSettings/EQ", "a file in the folder's place");
    set({.type = fxt_eq, .controls = {}});
    UserFxPresets::save("Clear", effect, *storage);
    EXPECT_THAT(take_messages(), ElementsAre(HasSubstr("Unable to open FX preset file")));
}

TEST_F(FxPresets, OfOthersAreReadWithCare)
{
    const auto write = [&](const char* file, const std::string& snapshot) {
        folder.write(std::string("user/FXSettings/") + file,
                     "<single-fx><snapshot " + snapshot + "/></single-fx>");
    };
    // The first three are good. Those after them have an extension in capitals, no name before the
    // extension, a type out of range, no name inside and a text that breaks off; none of these is
    // listed.
    write("bravo.ovrfx", R"(name="bravo" type="1" p0="1e9" p2="nan" p3="0.5")");
    write("Deep/Folder/b.ovrfx", R"(name="Alpha" type="1")");
    write("c.ovrfx", R"(name="charlie" type="1")");
    write("d.OVRFX", R"(name="upper case" type="1")");
    write(".ovrfx", R"(name="no name" type="1")");
    write("e.ovrfx", R"(name="beyond" type="99")");
    write("f.ovrfx", R"(type="1")");
    folder.write("user/FXSettings/g.ovrfx", "<single-fx><snap");
    // The files were written without the library, which has to look again, and finish before it is
    // asked.
    storage->installed_files()->refresh();
    storage->installed_files()->finish_refresh();
    // Sorted by the name inside the file, which for b.ovrfx is Alpha.
    EXPECT_EQ(listed(fxt_delay), "Alpha; bravo; charlie; ");

    set(UserFxPresets::of_type(fxt_delay, *storage)[1].setting);
    // The entry is bravo. Its 1e9 is brought down to the maximum, and its nan must not reach the
    // slot.
    EXPECT_EQ(effect.p[0].value.f, effect.p[0].max_value.f);
    EXPECT_TRUE(std::isfinite(effect.p[2].value.f));
    EXPECT_EQ(effect.p[3].value.f, 0.5f);
    EXPECT_EQ(effect.p[4].value.f, 0.f) << "a number that is missing";
    EXPECT_THAT(take_messages(), IsEmpty());
}
