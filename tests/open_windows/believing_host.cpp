/*
 * Lets a random user work in the editor window while a host keeps its own picture of the
 * parameters, and checks that the plugin reports enough to keep that picture true. BelievingHost
 * updates it when the plugin calls performEdit or restartComponent, or when the host itself sets a
 * value or loads a project. After a deed the test lets pending work settle and then asks for
 * mistakes, which compares the picture with what the plugin says now.
 */
#include "../gui/support/messages.h"
#include "../support/host_handler.h"
#include "../support/temporary_folder.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"
#include "random_user.h"
#include "vst3/editor_view.h"
#include "vst3/parameter_ids.h"
#include "vst3/text.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <future>

using namespace host;

namespace
{
// Believes only what it is told. Whatever calls it, it holds a lock of its own, which its other threads hold
// as they ask about parameters.
class BelievingHost final : public HostHandler
{
public:
    BelievingHost(vst3::OvrinVst3Processor& plugin, OvrinStorage& storage) : plugin(plugin), storage(storage)
    {
        // Registered before the first reading. The plugin keeps a pointer to this object, so the
        // handler has to be cleared before the object goes.
        plugin.setComponentHandler(this);
        for (int i = 0; i < vst3::editableCount; ++i) read(i);
    }

    void set(int index, double value) // by a control of its own
    {
        plugin.setParamNormalized(known[index].info.id, value);
        // Just this parameter is read back. If setting it changes others, the plugin has to
        // announce them, or they show up as mistakes.
        readValue(index);
    }
    int latestEdit() const { return latest; } // by the window
    void load(MemoryStream project)
    {
        plugin.setState(&project);
        // The host caused this change itself, so it reads everything again without waiting to be
        // told.
        for (int i = 0; i < vst3::editableCount; ++i) read(i);
    }

    // What is wrong in its picture of the parameters; empty: nothing.
    std::string mistakes()
    {
        // Complaints are taken out, so each is reported once.
        std::string all = std::exchange(complaints, {});
        for (int i = 0; i < vst3::editableCount; ++i) {
            // The belief is copied before read replaces it with the present state. A mistake is
            // thus reported once, and the next check starts from a true picture.
            const Known believed = known[i];
            read(i);
            const Known& now = known[i];
            const auto compare = [&](const char* what, const auto& old, const auto& present) {
                if (old == present) return;
                std::ostringstream line;
                line << now.name << ": " << what << " is " << present << ", the host believes " << old
                     << '\n';
                all += line.str();
            };
            compare("its name", believed.name, now.name);
            compare("its default", believed.info.defaultNormalizedValue, now.info.defaultNormalizedValue);
            compare("its value", believed.value, now.value);
            compare("its text", believed.text, now.text);
        }
        return all;
    }

    tresult PLUGIN_API performEdit(ParamID id, ParamValue value) override
    {
        // The id must be one of those read at the start. The position in known is the parameter's
        // index, as known was filled in that order.
        const int index =
            int(std::ranges::find(known, id, [](auto& k) { return k.info.id; }) - known.begin());
        // The value is believed as announced and not read back, so an edit that reports a wrong
        // value is found later by mistakes.
        known[index].value = value;
        known[index].text = textOf(index);
        latest = index;
        return HostHandler::performEdit(id, value);
    }
    tresult PLUGIN_API restartComponent(int32 flags) override
    {
        // Only what the flags name is read again. If a name changes while just the values flag is
        // sent, the old name stays in the picture and counts as a mistake.
        for (int i = 0; i < vst3::editableCount; ++i) {
            if (flags & kParamTitlesChanged) readInfo(i);
            if (flags & kParamValuesChanged) readValue(i);
        }
        return HostHandler::restartComponent(flags);
    }

private:
    struct Known
    {
        ParameterInfo info{};
        double value = 0.;
        std::string name, text;
    };

    void read(int index)
    {
        // The info comes first, because the value is asked for by the id it contains.
        readInfo(index);
        readValue(index);
    }
    void readInfo(int index)
    {
        plugin.getParameterInfo(index, known[index].info);
        known[index].name = vst3::read_text(known[index].info.title);
    }
    void readValue(int index)
    {
        known[index].value = plugin.getParamNormalized(known[index].info.id);
        // The text is made from the stored value, so the value has to be read before it.
        known[index].text = textOf(index);
    }
    std::string textOf(int index)
    {
        // Starts out zeroed, so it reads as empty if the plugin writes nothing.
        String128 text{};
        plugin.getParamStringByValue(known[index].info.id, known[index].value, text);
        return vst3::read_text(text);
    }

    // Its other thread gets an answer, or both would wait for ever.
    tresult hear(const char* call, ParamID) override
    {
        // A lock held by the calling thread shows only from another thread, hence the task. It
        // needs both mutexes in turn and has five seconds to get them.
        const auto other = std::async(std::launch::async, [this] {
            const std::scoped_lock free(storage.patch_mutex);
            const std::scoped_lock too(storage.engine_mutex);
        });
        if (other.wait_for(std::chrono::seconds(5)) != std::future_status::ready)
            complaints += std::string(call) + " came under a lock\n";
        return kResultOk;
    }

    vst3::OvrinVst3Processor& plugin;
    OvrinStorage& storage;
    std::array<Known, vst3::editableCount> known;
    std::string complaints;
    // The index of the parameter last edited through performEdit; 0 until there has been one.
    int latest = 0;
};

// The plugin takes a plain function without arguments, so the folders go in and the synthesizer
// comes out through these pointers. Neither owns anything: the synthesizer belongs to whoever
// receives the unique_ptr.
const OvrinStorage::Folders* folders_for_next;
OvrinSynthesizer* latest;
std::unique_ptr<Instrument> make_synthesizer()
{
    auto made = std::make_unique<OvrinSynthesizer>(*folders_for_next);
    latest = made.get();
    return made;
}
}

TEST(OpenWindows, TellTheHostAllThatItKnows)
{
    setenv("PATH", "/nowhere", 1); // no browser opens, and no file manager
    const unsigned seed = chosen_seed();
    const TemporaryFolder user;
    const OvrinStorage::Folders folders{FACTORY_DATA, user.path().string()};
    // Has to be set before the plugin can call make_synthesizer, which dereferences it.
    folders_for_next = &folders;

    Application application{u"Believer"};
    vst3::OvrinVst3Processor plugin(make_synthesizer);
    plugin.initialize(&application);
    OvrinSynthesizer& synth = *latest;
    plugin.setProcessing(true);
    {
        BelievingHost host(plugin, synth.storage);
        const auto view = std::make_shared<IPlugView*>(nullptr);
        // A seed of its own keeps the host's choices from running in step with those of the user
        // at the window.
        Dice dice(seed + 1);
        std::vector<std::string> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(FACTORY_DATA))
            if (entry.is_regular_file() && dice.one_in(10)) files.push_back(entry.path().string());
        RandomUser at_window(
            seed, [&] { return vst3::create_editor(plugin, plugin.instrument(), view); }, files);
        std::vector<MemoryStream> projects(1);
        // The starting state is the first project, so there is always one to load.
        plugin.getState(&projects[0]);

        const auto settle = [&] { // until nothing is on its way, and the window has looked three times
            auto* const editor = dynamic_cast<OvrinGUIEditor*>(at_window.window());
            // Counts quiet rounds in a row, and pending work sets it back to 0. The audio, the
            // window and the messages are driven by turns on this one thread; the short sleep
            // gives other threads time to finish.
            for (int looks = 0; looks < 4;) {
                synth.process();
                editor->runIdleCycle();
                handle_messages();
                const bool waits = synth.is_halted() || synth.effects.has_requests() ||
                                   synth.patches.is_changing() || synth.storage.awaits_wavetables();
                looks = waits ? 0 : looks + 1;
                if (waits) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        };
        using Clock = std::chrono::steady_clock;
        std::string deeds;
        // Stops at the first failure, so the message names the deed that led to it.
        for (const auto end = Clock::now() + std::chrono::seconds(3); Clock::now() < end && !HasFailure();) {
            at_window.act();
            std::string deed = at_window.last_deed();
            if (dice.one_in(10)) {
                // Half of the time the host picks the parameter that the window touched last,
                // where the two are most likely to get in each other's way.
                const int index = dice.one_in(2) ? host.latestEdit() : dice.below(vst3::editableCount);
                host.set(index, dice.share());
                deed += "; the host set " + std::to_string(index);
            }
            if (dice.one_in(50)) {
                // The present state joins the list first, so the project loaded may be this one or
                // an older one.
                plugin.getState(&projects.emplace_back());
                host.load(projects[std::size_t(dice.below(int(projects.size())))]);
                deed += "; the host loaded a project";
            }
            // settle needs an editor. While the window is closed, mistakes wait for the next check
            // with an open one.
            if (!at_window.window()) continue;
            settle();
            EXPECT_EQ(host.mistakes(), "") << deed;
        }
        // At the end of the block the window is destroyed before the host, as it was made later.
        // With the handler cleared here, closing it no longer reaches a host.
        plugin.setComponentHandler(nullptr);
    }
    // Handles what closing the window has left in the queue before the plugin shuts down.
    handle_messages();
    plugin.setProcessing(false);
    plugin.terminate();
}
