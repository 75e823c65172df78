#include "gui/window/linux/x11.h" // before whatever includes JUCE

#include "screen_requests.h"

unsigned long requests_to_screen()
{
    return NextRequest(juce::XWindowSystem::getInstance()->getDisplay());
}
