// Tests of the editor run with JUCE and without a display, wherever they are started.
#include "gui/window/look.h"

#include <gmock/gmock.h>

int main(int argc, char** argv)
{
    testing::InitGoogleMock(&argc, argv);
#if JUCE_LINUX
    unsetenv("DISPLAY");
#endif
    const juce::ScopedJuceInitialiser_GUI juce_lives;
    const Look look;
    return RUN_ALL_TESTS();
}
