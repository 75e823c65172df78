#include "gui/window/event_source.h"

// Windows takes the mouse from a window that it hides, and JUCE hears of it.
void find_lost_releases() {}
void end_hidden_drags() {}

// JUCE paints when the screen is refreshed. Remote sessions and some drivers never say so: then this does it.
void handle_late_events()
{
    for (int i = juce::ComponentPeer::getNumPeers(); --i >= 0;)
        if (auto* const peer = juce::ComponentPeer::getPeer(i)) peer->performAnyPendingRepaintsNow();
}
