/*
 * Checks the desktop dialogs on Linux with small scripts that take the place of xdg-open and
 * zenity. The scripts either record the arguments they were given or print an answer, so the tests
 * see both what is sent to a program and what is made of its reply.
 */
#include "platform/dialogs.h"

#include "../../support/linux/fake_program.h"

#include <gtest/gtest.h>

#include <fcntl.h>

namespace fs = std::filesystem;

namespace
{
// Writes the number of arguments and then each of them, all followed by a bar. The rename at the
// end keeps a waiting test from reading a half-written file.
const char* keep_arguments =
    R"(here=$(dirname "$0"); printf '%s|' $# "$@" >"$here/part"; mv "$here/part" "$here/got")";
}

TEST(Desktop, AMessageNeverWaitsForItsReader)
{
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    const int standard_error = ::dup(STDERR_FILENO);
    ::dup2(ends[1], STDERR_FILENO);
    // These are over 200000 bytes, more than the 65536 a Linux pipe holds by default, so a write
    // that blocks would hang here.
    for (int i = 0; i < 100; ++i) PlatformDialogs::log_error(std::string(2000, 'x'), "Nobody reads this");
    ::dup2(standard_error, STDERR_FILENO);
    for (const int file : {ends[0], ends[1], standard_error}) ::close(file);
}

TEST(Desktop, AddressesReachTheDesktopAsOneArgument)
{
    const FakeProgram browser("xdg-open", keep_arguments);
    PlatformDialogs::openUrl("--version");
    // A shell would act on the quotes, the ampersand and the semicolon. The leading 1 in the
    // result shows that the address came as one argument, and the option-like text before it was
    // not passed on.
    PlatformDialogs::openUrl("https://example.org/?a=1&b='$(touch x)'; echo");
    EXPECT_EQ(browser.wait_for("got"), "1|https://example.org/?a=1&b='$(touch x)'; echo|");
}

TEST(Desktop, ReportsAreReadableForTheirUserOnly)
{
    const FakeProgram browser("xdg-open", keep_arguments);
    PlatformDialogs::openUrl(PlatformDialogs::keepHtmlPage("<p>Tuning</p>"));
    const auto arguments = browser.wait_for("got");
    // Cuts "1|" from the front and the last bar from the end: "1|/a|" has 5 characters, and the 2
    // from index 2 are "/a".
    const fs::path page = arguments.substr(2, arguments.size() - 3);
    EXPECT_EQ(page.extension(), ".html");
    EXPECT_EQ(fs::status(page).permissions(), fs::perms(0600));
    EXPECT_EQ(fs::file_size(page), 13u);
    fs::remove(page);
}

TEST(Desktop, AChosenFileArrivesWhereItIsWaitedFor)
{
    std::string chosen;
    // Polls every 10 ms, by default for up to 10 seconds. The choice can only be seen after
    // deliver_choices has handed it over, so the loop must keep calling it.
    const auto choose = [&chosen](const char* script, int longest = 1000) {
        const FakeProgram chooser("zenity", script);
        chosen.clear();
        PlatformDialogs::promptFileOpen(
            "/home", ".scl", "Scales", [&](auto& path) { chosen = path; }, false);
        for (int tries = 0; tries < longest && chosen.empty(); ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            PlatformDialogs::deliver_choices();
        }
        return chosen;
    };
    EXPECT_EQ(choose(R"(echo "/tmp/Größe 1.scl")"), "/tmp/Größe 1.scl");
    // This chooser prints its own arguments as the chosen path, which shows the command line.
    EXPECT_EQ(choose(R"(echo "$*")"),
              "--file-selection --filename=/home/ --file-filter=Scales | *.scl *.SCL");
    // A failing exit code outweighs the printed path. Since nothing should arrive, half a second
    // of waiting is enough.
    EXPECT_EQ(choose("echo /tmp/cancelled; exit 1", 50), "");
}
