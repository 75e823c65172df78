#include "open_editor.h"

using namespace testing;

namespace
{
struct DroppedFiles : OpenEditor
{
    void drop(const std::filesystem::path& file)
    {
        editor.filesDropped({juce::String::fromUTF8(platform::path_to_utf8(file).c_str())}, 0, 0);
    }
    // In a folder of the longest name, and deeper than 260 characters.
    std::filesystem::path put(const std::string& name, const std::string& text) const
    {
        return folder.write(std::string(200, 'd') + "/" + std::string(100, 'e') + "/" + name, text);
    }
    std::filesystem::path put_copy(const std::string& name, const char* of) const
    {
        const auto target = put(name, "");
        std::filesystem::copy_file(platform::path_from_utf8(std::string(FACTORY_DATA) + of), target,
                                   std::filesystem::copy_options::overwrite_existing);
        return target;
    }
};
}

TEST_F(DroppedFiles, AreTaken)
{
    drop(put("Glocken.SCL", "! glocken\nGlocken\n2\n500.0\n2/1\n"));
    EXPECT_EQ(synth.storage.current_tuning()->scale.description, "Glocken");
    drop(put("tief.kbm", "0\n0\n127\n60\n69\n432.0\n0\n"));
    EXPECT_EQ(synth.storage.current_tuning()->mapping.reference_frequency, 432.);

    drop(put_copy("Fenster.wt", "windows.wt"));
    synth.storage.finish_wavetable_loads();
    EXPECT_STREQ(patch.scene[0].osc[0].wavetable_display_name, "Fenster");
    EXPECT_TRUE(patch.scene[0].osc[0].plays_wavetable());

    drop(put_copy("Chor.FXP", "patches_factory/Pads/Glass Choir.fxp"));
    EXPECT_EQ(patch.name, "Chor");
    EXPECT_FALSE(answer());
}

TEST_F(DroppedFiles, SayWhyTheyCantBeUsed)
{
    const std::filesystem::path useless[] = {put("read me.txt", "Read me."),
                                             put("no extension", ""),
                                             put("broken.scl", "no\nscale\n"),
                                             put("broken.kbm", "x"),
                                             put("broken.fxp", "x"),
                                             put("broken.wav", "x"),
                                             folder / "gone.fxp",
                                             folder / "gone.wt"};
    for (const auto& file : useless) {
        drop(file);
        synth.storage.finish_wavetable_loads();
        EXPECT_TRUE(answer()) << file.filename();
    }
    EXPECT_TRUE(synth.storage.is_standard_tuning);
}

TEST_F(DroppedFiles, LeaveAnOpenQuestionToItsAnswer)
{
    for (const auto& files : {juce::StringArray{"a.scl", "b.scl"},
                              juce::StringArray{juce::String(put("broken.scl", "no\nscale\n").string())}})
    {
        bool is_answered = false;
        synth.storage.messages.ask("Replace it?", "Store", [&](bool) { is_answered = true; });
        editor.runIdleCycle();
        editor.filesDropped(files, 0, 0);
        EXPECT_TRUE(answer());
        EXPECT_TRUE(is_answered);
        EXPECT_TRUE(answer()) << "what was wrong with the file follows";
    }
}

// Another patch may bring its own, and then it is asked once.
TEST_F(DroppedFiles, EndTheQuestionOfThePatchBefore)
{
    synth.storage.apply_scale(Tunings::parse_scl_text("! bells.scl\nBells\n2\n500.0\n2/1\n"));
    const auto store = [&](const char* name, bool with_tuning) {
        PatchTuning tuning;
        tuning.tuning_stored = with_tuning;
        synth.patches.save({name, "Mine", "", "", tuning}, synth.patches.patch_number());
        return folder / "Mine" / (std::string(name) + ".fxp");
    };
    const auto plain = store("Plain", false), tuned = store("Tuned", true);
    for (const auto& second : {plain, tuned}) {
        drop(tuned);
        editor.runIdleCycle();
        EXPECT_TRUE(editor.overlays().isQuestionOpen());
        drop(second);
        editor.runIdleCycle();
        EXPECT_EQ(answer(), second == tuned);
        EXPECT_FALSE(answer());
        EXPECT_EQ(synth.storage.is_standard_tuning, second == tuned);
    }
}
