// Tests of the editor run with JUCE and without a display, wherever they are started.
#include <gmock/gmock.h>
#include <juce_gui_basics/juce_gui_basics.h>

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
#if JUCE_LINUX
    unsetenv("DISPLAY");
#endif
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    return RUN_ALL_TESTS();
}
