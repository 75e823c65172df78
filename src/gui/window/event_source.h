#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <memory>

namespace Steinberg
{
class IPlugFrame;
}

// How JUCE hears of events while a view is open, in the way of each system.
class EventSource
{
public:
    // Null: this host can't show our windows.
    static std::unique_ptr<EventSource> open(Steinberg::IPlugFrame*);
    virtual ~EventSource() = default;

    // Once, when JUCE has begun and before it ends.
    static void begin();
    static void end();
};

// To be called before a window opens: hosts may destroy its parent before it.
void outlive_parent_windows();

// Hosts may hide a window while a button is held in it, and nobody tells of the release. To be called before
// a window opens, and now and then: what was dragged is let go.
void find_lost_releases();
void end_hidden_drags();

// To be called now and then where nobody watches over events as an EventSource does: some have come without
// waking the host's loop, and some screens don't say when to paint.
void handle_late_events();

// To be called when one closes: its buttons may be held. Else the next window would miss its first click.
inline void forget_mouse_buttons()
{
    juce::ModifierKeys::currentModifiers = juce::ModifierKeys::currentModifiers.withoutMouseButtons();
}

// A key that the editor has no use for. False where JUCE does it by itself.
bool give_key_to_host(juce::ComponentPeer&, const juce::KeyPress&);
