// The editor's skin and zoom.
#include "common/layout/image_ids.h"
#include "common/storage/installed_files.h"
#include "common/storage/user_defaults.h"
#include "engine/synthesizer.h"
#include "gui/editor/control_panel.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"

#include <algorithm>

ColourFinder OvrinGUIEditor::colours() const
{
    // Looks in the skin at each call, so a finder follows a change of skin and can be made before
    // the first one is read, as in the constructor. It must not outlive the editor.
    return [this](const std::string& id) { return currentSkin->getColor(id); };
}

void OvrinGUIEditor::drawIcon(juce::Graphics& g, juce::Rectangle<int> place) const
{
    bitmapStore->getBitmap(Ovrin::Skin::OVRIN_ICON)->draw(g, place.toFloat());
}

static std::string takeSkinErrorText()
{
    std::string text = SkinCatalog::errorStream.str();
    // The stream is shared by all skins: without emptying it, the next failure would repeat this
    // text.
    SkinCatalog::errorStream.str({});
    return text;
}

// Reads the skin and takes its size. False when it can't be read.
bool OvrinGUIEditor::useSkin(std::shared_ptr<Ovrin::UI::Skin> skin)
{
    currentSkin = std::move(skin);
    // A new store for each reading, so no image of the skin before turns up in this one. Whoever
    // still shares the old store keeps it alive.
    bitmapStore = std::make_shared<OvrinBitmaps>();
    const bool is_read = currentSkin->reloadSkin(bitmapStore);
    // Taken out of the skin, so that one reading reports it once.
    if (const auto loop = std::exchange(currentSkin->colorLoop, {}); !loop.empty())
        synth.storage.messages.show_error(loop, "Skin Configuration Error");
    limits.baseWidth = currentSkin->szx;
    limits.baseHeight = currentSkin->szy;
    limits.levels = currentSkin->zoomLevels;
    // The zoom levels are the skin's own, so a zoom that suited the last skin has to be fitted
    // again.
    zoomFactor = limits.accepted(zoomFactor);
    setSize(limits.baseWidth, limits.baseHeight);
    return is_read;
}

// Why it can't be used, when another one took its place: the user's choice for new windows, or the factory's.
std::string OvrinGUIEditor::useSkinOrDefault(const std::shared_ptr<Ovrin::UI::Skin>& skin)
{
    takeSkinErrorText(); // of skins before
    if (useSkin(skin)) return {};
    // Fetched before the next attempt, which could add errors of another skin to it.
    const std::string reason = takeSkinErrorText();
    SkinCatalog& catalog = SkinCatalog::get();
    const auto usual = catalog.defaultSkin(synth.storage);
    // The factory's skin is the last resort. It is taken directly when the one that failed is
    // itself the user's choice, as trying that again would be pointless.
    if (usual == skin || !useSkin(usual)) useSkin(catalog.getSkin(catalog.defaultEntry()));
    return reason;
}

void OvrinGUIEditor::changeSkin(std::shared_ptr<Ovrin::UI::Skin> skin, const std::string& complaint)
{
    if (const auto reason = useSkinOrDefault(skin); !reason.empty())
        panels->tell(complaint + reason, "Skin Loading Error");
    rebuildControls();
    // The new skin may have another base size, so the window has to change even at the same
    // percentage.
    zoomChanged(true);
    // Opens the envelope editor anew, so that it is made with the new skin.
    if (isMsegEditorOpen()) showMsegEditor();
    renewStoreDialog(*this);
}

void OvrinGUIEditor::tellOfUnreadableSkin()
{
    // Static, so windows of all instances share it: the same reason is told once, a different one
    // again.
    static std::string told; // every window finds the same
    if (unreadableSkin.empty() || unreadableSkin == told) return;
    told = unreadableSkin;
    panels->tell("Unable to load your skin! Reverting the skin to Ovrin Classic.\n\nSkin Error:\n" + told,
                 "Skin Loading Error");
}

void OvrinGUIEditor::setupSkinFromEntry(const SkinCatalog::Entry& entry)
{
    changeSkin(SkinCatalog::get().getSkin(entry),
               "Unable to load " + entry.root + entry.name +
                   " skin! Reverting the skin to Ovrin Classic.\n\nSkin Error:\n");
}

void OvrinGUIEditor::reloadSkin()
{
    // changeSkin() gets its own copy of the pointer, so useSkin() can assign to currentSkin
    // without taking away the skin being read.
    changeSkin(currentSkin, "Unable to load skin! Reverting the skin to Ovrin Classic.\n\nSkin error:\n");
}

void OvrinGUIEditor::rescanFolders()
{
    // Only starts the work; followFolders() completes it once the lists have been read.
    synth.storage.refresh_lists();
    awaitsFolders = true;
}

void OvrinGUIEditor::followFolders()
{
    // Showing the skin again replaces all controls, so it also waits until the user has finished
    // with them.
    if (!awaitsFolders || isBusy() || synth.storage.installed_files()->is_refreshing()) return;
    awaitsFolders = false;
    SkinCatalog& catalog = SkinCatalog::get();
    catalog.rescanForSkins(synth.storage);
    const SkinCatalog::Entry present{{}, currentSkin->root, currentSkin->name, {}, {}};
    const bool is_there = std::ranges::count(catalog.availableSkins(), present) > 0;
    // Goes through the full change even when the skin is still there, as its files may be
    // different now.
    setupSkinFromEntry(is_there ? present : catalog.defaultEntry());
}

// ---- Zoom

void OvrinGUIEditor::setZoom(float percent, bool resize_window)
{
    if (percent < float(limits.minimumZoom))
        panels->tell("The smallest zoom level possible on your platform is " +
                         std::to_string(limits.minimumZoom) + "%. Sorry, you cannot make Ovrin any smaller!",
                     "Zoom Level Error");
    // Who drags the window sees where it ends. Beyond the screen there would be no way back.
    if (resize_window) percent = std::min(percent, limits.largestOnScreen(getScreenDimensions(*this)));
    const float accepted = limits.accepted(percent);
    // Only a drag of the window may stop here. With resize_window the same percentage can still
    // mean another size, which screenScaled() relies on: at 100%, a screen scale going from 1 to 2
    // doubles zoom().
    if (accepted == zoomFactor && !resize_window) return;
    zoomFactor = accepted;
    zoomChanged(resize_window);
}

void OvrinGUIEditor::screenScaled(float scale)
{
    limits.screenScale = scale;
    setZoom(zoomFactor);
}

bool OvrinGUIEditor::constrainWindow(int& width, int& height) const
{
    if (synth.host_name().find("Fruit") != std::string::npos) return false; // it would ask for ever
    limits.constrain(width, height);
    return true;
}

juce::Point<int> OvrinGUIEditor::smallestWindow() const
{
    if (!synth.host_name().starts_with("Ardour")) return {}; // others might never resize it again
    return limits.windowSize(float(limits.minimumZoom));
}

void OvrinGUIEditor::windowResized(int width, int height)
{
    // False, as the window already has the size that the user gave it; only the content has to
    // follow. Without the preference, the zoom stays as it is.
    if (UserDefaults::get(synth.storage, preferences::drag_resize))
        setZoom(limits.zoomForWindow(width, height, zoomFactor), false);
}
