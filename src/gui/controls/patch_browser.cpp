/*
 * Draws the patch's name, category and author, and on a click builds a menu from the storage's
 * patch list. A builder sorts the patches by category once, then fills the menu recursively:
 * categories become submenus, and each call reports whether the present patch was in it, so that
 * the ticks lead down to it. The menu's entries carry copies of what they need and a pointer that
 * notices when the browser is gone, since they may run long after the builder and the list have
 * been released.
 */
#include "gui/controls/patch_browser.h"

#include "common/base/text.h"
#include "common/storage/file_list.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"
#include "gui/window/menu.h"
#include "platform/files.h"

#include <algorithm>
#include <functional>
#include <span>
#include <utility>
#include <vector>

namespace
{
// Lists the patches of the library. What holds the present one is ticked.
class PatchMenuBuilder
{
public:
    using Choose = std::function<void(const std::string& file)>;
    // Keeps a reference to the list, which must outlive the builder. The entries that it adds do
    // not depend on either.
    PatchMenuBuilder(const FileList& list, int present_patch, int present_category, Choose choose)
        : list(list), present_patch(present_patch), present_category(present_category),
          choose(std::move(choose)), patches(list.category.size())
    {
        // Going through the ordering rather than the entries leaves the patches of each category
        // in the order of display.
        for (const int patch : list.ordering)
            patches[std::size_t(list.entries[std::size_t(patch)].category)].push_back(patch);
    }

    // Adds the root categories under the headings of their groups.
    void add_library(Menu& menu) const
    {
        const char* title = nullptr; // of the group, until there is a patch in it
        for (int place = 0; place < int(list.category_ordering.size()); ++place) {
            // A heading waits until a category with patches follows. If the user's group begins at
            // place 5 and that category is empty, the heading comes before the one at place 6. If
            // a whole group is empty, the next group's title replaces its own.
            title = place == list.first_user_category         ? "USER PATCHES"
                    : place == list.first_thirdparty_category ? "THIRD PARTY PATCHES"
                    : place == 0                              ? "FACTORY PATCHES"
                                                              : title;
            const int id = list.category_ordering[std::size_t(place)];
            const PatchCategory& category = list.category[std::size_t(id)];
            // Children are skipped here, as add_contents() reaches them through their parents.
            if (!category.is_root || !category.number_of_patches_in_category_and_children) continue;
            // The exchange clears the title, so that it appears once for its group.
            if (title) menu.add(std::exchange(title, nullptr)).enabled = false;
            add_category(menu, id, "    ");
        }
    }

    // The present category itself; without one, that for patches to begin with.
    void add_own_category(Menu& menu) const
    {
        if (list.category.empty()) return;
        // The present category may be out of range, for instance when the patch belongs to none.
        // Then the first category in the order shown stands in, unless one is named "init" in
        // upper or lower case.
        int shown = present_category;
        if (shown < 0 || shown >= int(list.category.size())) {
            shown = list.category_ordering.front();
            for (const int category : list.category_ordering)
                if (lower_case(list.category[std::size_t(category)].name) == "init") shown = category;
        }
        add_contents(menu, shown, patches[std::size_t(shown)]);
    }

private:
    // These answer whether the present patch is in there.
    bool add_category(Menu& menu, int index, const std::string& indent) const
    {
        const PatchCategory& category = list.category[std::size_t(index)];
        // A category counts as empty only if its children have no patches either. One without
        // patches of its own still gets a submenu to lead to theirs.
        if (!category.number_of_patches_in_category_and_children) return false;
        const std::span all = patches[std::size_t(index)];
        // Rounds up, but to one part at least: 0 or 256 patches make 1 part, 257 make 2. The max
        // keeps the subtraction from wrapping around at zero.
        const std::size_t parts = (std::max<std::size_t>(all.size(), 1) - 1) / most_in_menu + 1;
        bool has_present = false;
        for (std::size_t part = 0; part < parts; ++part) {
            const auto some = all.subspan(part * most_in_menu);
            Menu& submenu = menu.add_submenu(indent + last_level(category.name) +
                                             (parts > 1 ? " " + std::to_string(part + 1) : ""));
            submenu.ticked = add_contents(submenu, index, some.first(std::min(some.size(), most_in_menu)));
            // Taken before the tick for the present category is added: that one marks this submenu
            // alone, while the result passed to the parents tells only of the present patch.
            has_present |= submenu.ticked;
            submenu.ticked |= index == present_category;
        }
        return has_present;
    }

    // Adds the given patches directly to the menu, then the child categories as submenus. With
    // add_category() it forms the recursion through the tree.
    bool add_contents(Menu& menu, int category, std::span<const int> some) const
    {
        bool has_present = false;
        for (const int index : some) {
            const PatchListEntry& patch = list.entries[std::size_t(index)];
            // The file and the callback are copied into the entry, as the list may be released
            // before the entry is chosen.
            Menu& entry = menu.add(
                patch.name, [choose = choose, file = platform::path_to_utf8(patch.path)] { choose(file); });
            entry.ticked = index == present_patch;
            has_present |= entry.ticked;
        }
        // The assignment with | calls add_category() for each child even when the present patch
        // has been found; a short-circuiting || would leave the remaining submenus out.
        for (const PatchCategory& child : list.category[std::size_t(category)].children)
            has_present |= add_category(menu, child.internal_id, "");
        return has_present;
    }

    static constexpr std::size_t most_in_menu = 256; // patches

    const FileList& list;
    const int present_patch, present_category;
    const Choose choose;
    std::vector<std::vector<int>> patches; // of each category, in the order shown
};
}

CPatchBrowser::CPatchBrowser(EditorServices& editor, OvrinStorage& storage) : editor(editor), storage(storage)
{
}

void CPatchBrowser::setPatchName(const std::string& text)
{
    name = text;
    repaint();
}

// Stores the finished line with its prefix, which is also what namePlace() measures. An empty path
// leaves no bare prefix standing.
void CPatchBrowser::setCategory(const std::string& path)
{
    category = path.empty() ? "" : "Category: " + last_level(path);
    repaint();
}

void CPatchBrowser::setAuthor(const std::string& text)
{
    author = text.empty() ? "" : "By: " + text;
    repaint();
}

void CPatchBrowser::paint(juce::Graphics& g)
{
    if (!skin) return;
    const int half = getHeight() / 2;
    // Both places are 150 wide and 3 away from their edge. In old skins the category moves to the
    // upper half and the author takes its place below.
    const juce::Rectangle left(3, half - 1, 150, half), right = left.withX(getWidth() - 153);
    const bool is_new = skin->version >= 2; // in old skins both stand at the left
    g.setColour(skin->getColor("patchbrowser.text"));
    g.setFont(patchTitleFont());
    g.drawText(drawable_text(name), is_new ? namePlace() : getLocalBounds(), juce::Justification::centred,
               true);

    g.setFont(mainLabelFont());
    g.drawText(drawable_text(category), is_new ? left : left.withY(1), juce::Justification::centredLeft,
               true);
    g.drawText(drawable_text(author), is_new ? right : left,
               is_new ? juce::Justification::centredRight : juce::Justification::centredLeft, true);
}

// In the middle. One that is too long to stand between the other texts stands above them.
juce::Rectangle<int> CPatchBrowser::namePlace() const
{
    const auto width = [](const juce::Font& font, const std::string& text) {
        return font.getStringWidthFloat(drawable_text(text));
    };
    // The wider of the two texts counts for both sides, because the name is centred on the whole
    // width. Neither counts for more than the 150 that paint() gives it.
    const float beside =
        std::min(150.f, std::max(width(mainLabelFont(), category), width(mainLabelFont(), author)));
    constexpr float edge_and_gap = 11.f;
    // At a width of 400 with 100 as the wider text, 400 - 2 * (100 + 11) = 178 remain for the
    // name. The 11 covers the 3 at the edge and a gap of 8.
    const float room = float(getWidth()) - 2.f * (beside + edge_and_gap);
    return width(patchTitleFont(), name) <= room ? getLocalBounds()
                                                 : getLocalBounds().withHeight(getHeight() / 2 + 1);
}

void CPatchBrowser::mouseDown(const juce::MouseEvent& event)
{
    // The middle button never opens the menu, even when no handler is set.
    if (event.mods.isMiddleButtonDown()) {
        if (onModifierClick) onModifierClick(event);
        return;
    }
    // Ctrl with a click counts as the right button.
    const bool is_brief = event.mods.isRightButtonDown() || event.mods.isCtrlDown();
    show_menu(buildMenu(is_brief), *this, {event.getPosition(), event.getPosition()});
}

// The list may be read anew while the menu is open, so patches go by their files.
Menu CPatchBrowser::buildMenu(bool own_category_only)
{
    Menu menu;
    // Holding the result keeps the list in place while the builder refers to it.
    const auto list = storage.patch_list();
    const PatchMenuBuilder builder(*list, editor.currentPatch(), editor.currentCategory(),
                                   [self = SafePointer(this)](const std::string& file) {
                                       if (self) self->editor.requestPatch(file);
                                   });
    own_category_only ? builder.add_own_category(menu) : builder.add_library(menu);
    if (!menu.entries.empty()) menu.add_separator();
    addCommands(menu);
    return menu;
}

void CPatchBrowser::addCommands(Menu& menu)
{
    // Each action gets the browser as an argument instead of capturing it, so the check for its
    // existence stands in this one place.
    const auto add = [&](const char* title, auto action) {
        menu.add(toSentenceCaseForMenu(title), [self = SafePointer(this), action] {
            if (self) action(*self);
        });
    };
    add("Load Patch from File...", [](CPatchBrowser& self) { self.editor.openPatchFile(); });
    add("Refresh Patch List", [](CPatchBrowser& self) { self.storage.refresh_lists(); });
    menu.add_separator();
    add("Open User Patches Folder...",
        [](CPatchBrowser& self) { self.editor.openUrl(self.storage.user_data_path); });
    add("Open Factory Patches Folder...", [](CPatchBrowser& self) {
        self.editor.openUrl(combine_path(self.storage.data_path, "patches_factory"));
    });
    add("Open Third Party Patches Folder...", [](CPatchBrowser& self) {
        self.editor.openUrl(combine_path(self.storage.data_path, "patches_3rdparty"));
    });
    const std::string help = editor.helpUrl("patch-browser");
    // Without a help address the menu ends here, before a separator that would have nothing below
    // it.
    if (help.empty()) return;
    menu.add_separator();
    menu.add_title("Patch Browser", help);
}
