// Both modules as hosts load them, in the hands of random users, with hosts that answer calls as they like.
#include "../stress/dice.h"
#include "offline_host.h"
#include "pluginterfaces/gui/iplugviewcontentscalesupport.h"
#include "real_window.h"

#include <atomic>
#include <cstdlib>
#include <iterator>
#include <memory>
#include <thread>

namespace
{
// An instance that plays on a thread of its own, in buffers of any size.
class PlayedModule
{
public:
    // The thread starts last, as it uses the host at once. It has dice of its own, so it doesn't
    // share those of the user.
    PlayedModule(const char* module, unsigned seed) : host(module)
    {
        host.controller().setComponentHandler(&listener);
        audio = std::thread([this, dice = Dice(seed)]() mutable {
            while (!is_ending) {
                host.note(0, dice.from(30, 90), dice.from(1, 127), dice.from(100, 4000));
                host.input.assign(2, std::vector<float>(1, 0.5f));
                while (dice.one_in(2)) host.parameter(0, any_parameter(dice), dice.share());
                host.settings.block_size = dice.from(1, 700);
                host.render(dice.from(1, 2000));
            }
        });
    }
    // The answer goes first, as it refers to the track that is being emptied. The thread has to be
    // joined before the host that it plays is destroyed.
    ~PlayedModule()
    {
        listener.answer = {};
        is_ending = true;
        audio.join();
    }
    host::ParamID any_parameter(Dice& dice)
    {
        host::ParameterInfo info{};
        host.controller().getParameterInfo(dice.below(host.controller().getParameterCount()), info);
        return info.id;
    }

    EditListener listener; // which the plug-in lets go as it ends
    host::OfflineHost host;

private:
    std::atomic<bool> is_ending{false};
    std::thread audio;
};

// Each turn takes a track, opens what it lacks and does one random thing to it. The plug-in's
// calls to the host throw the same dice in listener.answer, and may there close the window, save,
// load or run the loop.
struct RandomUsers : RealWindows
{
    struct Track
    {
        // Comes before the window, so that by default the window is destroyed first.
        std::unique_ptr<PlayedModule> plugin;
        std::unique_ptr<HostWindow> window;
        std::vector<std::vector<std::byte>> projects;
    };
    Dice dice{chosen_seed()};
    bool may_close = true; // within the plug-in's calls, but not within a host's own for the window

    juce::Point<int> somewhere(HostWindow& window)
    {
        const auto size = window.size();
        // With the 1 added, a place may also lie just past the edge: in a width of 904, x runs
        // from 0 to 904.
        return {dice.below(size.x + 1), dice.below(size.y + 1)};
    }
    void load_any(Track& track)
    {
        if (track.projects.empty()) return;
        track.plugin->host.load_state(track.projects[std::size_t(dice.below(int(track.projects.size())))]);
    }
    void open(Track& track, const char* module)
    {
        if (!track.plugin) {
            track.plugin = std::make_unique<PlayedModule>(module, unsigned(dice.below(1 << 30)));
            // The answer keeps a reference to the track, which therefore must not move while the
            // plug-in lives.
            track.plugin->listener.answer = [&](const std::string&) {
                if (dice.one_in(100) && may_close && track.window && track.window->view) {
                    // Closing can lead to further calls, which must not close the same window
                    // again.
                    may_close = false;
                    track.window->close();
                    may_close = true;
                }
                if (dice.one_in(100)) track.projects.push_back(track.plugin->host.state());
                if (dice.one_in(100)) load_any(track);
                // Runs handlers and timers in the middle of the plug-in's call.
                if (dice.one_in(100)) loop.runFor(5);
            };
        }
        if (track.window && track.window->view) return;
        // The view has been closed by an answer, or there was no window yet.
        track.window.reset();
        track.window = std::make_unique<HostWindow>(
            display, loop, track.plugin->host.controller().createView(Vst::ViewType::kEditor));
        held = 0;
    }
    void drag(HostWindow& window)
    {
        const auto at = somewhere(window);
        const unsigned which = dice.one_in(4) ? unsigned(dice.from(1, 7)) : Button1; // also the wheel's
        move(window, at.x, at.y);
        if (window.view) button(window, at.x, at.y, true, which);
        // Every event may lead to an answer that closes the window, so the view is checked before
        // each one.
        while (window.view && !dice.one_in(4)) {
            const auto next = somewhere(window);
            move(window, next.x, next.y);
        }
        // One time in 50 the button stays down, as if the release had got lost.
        if (window.view && !dice.one_in(50)) button(window, at.x, at.y, false, which);
    }
    // What hosts do with a window.
    void handle(HostWindow& window)
    {
        constexpr float scales[] = {1.f, 1.5f, 2.f, 0.f, 1.25f, 3.f};
        // The view is used several times below, so no answer may close it in between.
        may_close = false;
        if (dice.one_in(2)) {
            window.hasFixedSize = dice.one_in(3);
            window.tellsSizes = dice.one_in(2);
            ViewRect wanted(0, 0, dice.from(1, 2500), dice.from(1, 1500));
            if (dice.one_in(2)) window.view->checkSizeConstraint(&wanted);
            // The limit of 1 is needed because X refuses windows without width or height.
            window.resize(std::max(1, wanted.getWidth()), std::max(1, wanted.getHeight()));
        }
        else if (dice.one_in(2))
            FUnknownPtr<IPlugViewContentScaleSupport>(window.view)->setContentScaleFactor(dice.any(scales));
        else if (dice.one_in(2)) { // it comes back in the same view
            window.view->removed();
            loop.runFor(dice.below(3));
            window.view->attached(reinterpret_cast<void*>(window.window), kPlatformTypeX11EmbedWindowID);
            // The view returns with no button pressed, so the next events mustn't claim one.
            held = 0;
        }
        else
            window.destroy();
        may_close = true;
    }
    void act(Track& track)
    {
        constexpr KeySym keys[] = {XK_Return, XK_Escape, XK_Tab, XK_Up, XK_Down, XK_F5, XK_Delete, 'a', '1'};
        // Of 100 turns about 60 drag, 20 press a key, 8 treat the window as a host might, 2 close
        // it, 3 save, 2 load and 5 set a parameter. Each needs the plug-in and window that open()
        // provides.
        const int choice = dice.below(100);
        if (choice < 60)
            drag(*track.window);
        else if (choice < 80)
            press_key(*track.window, dice.any(keys));
        else if (choice < 88)
            handle(*track.window);
        else if (choice < 90) {
            // Both resets can cause calls, and an answer must not close a window that is just
            // being destroyed.
            may_close = false;
            if (dice.one_in(2)) track.plugin.reset(); // under its window
            track.window.reset();
            may_close = true;
        }
        else if (choice < 93)
            track.projects.push_back(track.plugin->host.state());
        else if (choice < 95)
            load_any(track);
        else
            track.plugin->host.controller().setParamNormalized(track.plugin->any_parameter(dice),
                                                               dice.share());
    }
};
}

TEST_F(RandomUsers, MayDoWhateverAHandCan)
{
    setenv("PATH", "/nowhere", 1); // no browser opens
    const auto end = std::chrono::steady_clock::now() + chosen_time(3.);
    // The instrument is there twice, so that two instances of one module run side by side.
    constexpr const char* modules[] = {INSTRUMENT, INSTRUMENT, EFFECTS_BANK};
    Track tracks[std::size(modules)];
    while (std::chrono::steady_clock::now() < end) {
        const int number = dice.below(int(std::size(modules)));
        open(tracks[number], modules[number]);
        act(tracks[number]);
        loop.runFor(dice.below(4));
    }
    may_close = false;
    for (Track& track : tracks) {
        track.window.reset();
        track.plugin.reset();
    }
}
