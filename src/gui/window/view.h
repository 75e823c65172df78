#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <memory>

namespace Steinberg
{
class IPlugView;
}

// What a window in the host shows: a component with the size that it has at 100 %. It decides about its zoom;
// the window follows.
class WindowContent : public juce::Component
{
public:
    virtual float zoom() const = 0; // 1.5: 150 % in pixels, with the screen's scale

    // So much larger is everything on this screen, and the content from now on, whatever the user's zoom.
    virtual void screenScaled(float scale) = 0;

    // The host proposes a size, in pixels. False: the host shall keep the window as it is.
    virtual bool constrainWindow(int& width, int& height) const = 0;

    // In pixels, where the host has to hear of it before it makes the window smaller than it was opened.
    virtual juce::Point<int> smallestWindow() const { return {}; }

    // The host has given the window another size than that of the content. The content may take another zoom.
    virtual void windowResized(int width, int height) = 0;

    // To be called after each change of zoom or size. The host is asked for a window of that
    // size if so wanted.
    void zoomChanged(bool resize_window)
    {
        if (followZoom) followZoom(resize_window);
    }
    std::function<void(bool resize_window)> followZoom; // set by the window
};

// The content is made when the host first asks about its size or opens the window, and goes when the window
// closes: hosts make views that they never show. The host's calls come on its UI thread.
using ContentMaker = std::function<std::unique_ptr<WindowContent>()>;
Steinberg::IPlugView* create_view(ContentMaker);

// JUCE stays alive between windows, as a host may close one from inside a call of ours.
// To be ended with the module.
void end_windows();
