// What JUCE's wrapper makes the module's instances of.
#include "effectsbank/processor.h"
#include "platform/desktop.h"

// Nobody waits for an answer here: what the shared code has to say goes to the host's console.
static int showErrorOnConsole(PlatformDialogs::Kind, const std::string& message, const std::string& title)
{
    platform::write_to_error_stream("Ovrin Error\n" + title + "\n" + message + "\n");
    return 1;
}

juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    PlatformDialogs::set_sink(showErrorOnConsole);
    return new OvrinfxAudioProcessor;
}
