// Tests of the editor run with JUCE and without a display, wherever they are started.
#include "gui/window/look.h"

#include <gmock/gmock.h>

#ifdef __SANITIZE_ADDRESS__
// The library that finds fonts keeps a little memory for itself.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig";
}
#endif

#ifdef __SANITIZE_THREAD__
// JUCE looks now and then whether its timers' thread has ended, and takes that for enough.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions()
{
    return "race:juce::Timer::TimerThread::~TimerThread";
}
#endif

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
#if JUCE_LINUX
    setenv("DISPLAY", "none:", 1); // without one, JUCE would look for :0
#endif
    const juce::ScopedJuceInitialiser_GUI juce_lives;
#if JUCE_WINDOWS // whose programs always find one
    const_cast<juce::Displays&>(juce::Desktop::getInstance().getDisplays()).displays.clear();
#endif
    const Look look;
    return RUN_ALL_TESTS();
}
