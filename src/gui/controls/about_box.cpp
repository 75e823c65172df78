/*
 * Lays out the about page once, in the constructor, and afterwards only draws it. Plain texts are
 * collected in lines for paint(), while whatever can be clicked becomes a child component in
 * links. The helpers place things by getWidth() and getHeight(), so the size has to be set before
 * they run. The rows shown at the lower left also make up versionText, which a link copies to the
 * clipboard. Clicks beside the links arrive in mouseUp(), which asks the editor to close the page.
 */
#include "gui/controls/about_box.h"

#include "common/base/version.h"
#include "common/layout/image_ids.h"
#include "common/storage/storage.h"
#include "gui/controls/editor_services.h"
#include "gui/window/fonts.h"

#include <algorithm>
#include <array>

namespace
{
// A line is one pixel taller than the step to the next, so neighbours overlap by one.
constexpr int line_height = 16, line_step = 15;
constexpr int label_width = 76, value_width = 500;
constexpr int icon_size = 36, icon_step = 56, icons = 5;

// From the right. Those whose address this build doesn't know are left out.
const std::array<const char*, icons> icon_targets = {program_chat, "https://www.gnu.org/licenses/gpl-3.0.txt",
                                                     "https://developer.apple.com/documentation/audiounit",
                                                     "https://www.steinberg.net/technology/",
                                                     program_source_code};

constexpr const char* credits[] = {
    "Copyright 2026 by the authors of Ovrin, under the GNU GPL version 3",
    "VST is a trademark of Steinberg Media Technologies GmbH, registered in Europe and other countries",
    "Audio Units is a trademark of Apple Inc.",
    "JUCE, under the GNU GPL version 3",
    "VST 3 interfaces, under the GNU GPL version 3",
    "TinyXML and zlib, under the zlib licence",
    "libpng, under the PNG Reference Library License",
    "libsamplerate, under the 2-clause BSD licence",
    "Lato, under the SIL Open Font License 1.1",
#if !JUCE_WINDOWS
    "FreeType, under the FreeType License",
    "Fontconfig, under the MIT licence",
#endif
};

std::string system_text()
{
    // JUCE's values for the Windows versions all contain the Windows bit, so this asks for the
    // family and not for one version.
    const bool is_windows = juce::SystemStats::getOperatingSystemType() & juce::SystemStats::Windows;
    const std::string processor = juce::SystemStats::getCpuModel().toStdString();
    return std::string(is_windows ? "Windows" : "Linux") + " 64-bit VST3 on " +
           (processor.empty() ? "x86" : processor);
}
}

struct CAboutBox::Row
{
    std::string label, value;
    std::string target = {}; // that a click opens, if any
};

CAboutBox::CAboutBox(EditorServices& editor, const OvrinStorage& storage, const std::string& host_name,
                     std::shared_ptr<const Ovrin::UI::Skin> used_skin,
                     std::shared_ptr<const OvrinBitmaps> images)
    : editor(editor), skin(std::move(used_skin)), bitmaps(std::move(images))
{
    setSize(skin->szx, skin->szy);
    // From below. Empty rows are gaps.
    std::vector<Row> rows = {{"Plugin:", storage.installed_path},
                             {"Factory Data:", storage.data_path, storage.data_path},
                             {"User Data:", storage.user_data_path, storage.user_data_path},
                             {},
                             {"System:", system_text()},
                             {"Build Info:", program_build},
                             {"Version:", program_version}};
    // Behind the gap, which is row 3, so that the host is drawn between it and the system. A host
    // without a known name gets no row.
    if (!host_name.empty() && host_name != "Unknown")
        rows.insert(rows.begin() + 4, {"Plugin Host:", host_name});
    addRows(20, rows);
    // Follows the insertion above, so that the host is in the text too. Label and value are parted
    // by a tab, and gaps are skipped.
    for (const Row& row : rows)
        if (!row.label.empty()) versionText += row.label + "\t" + row.value + "\n";
    // Sits just above the top row: of 8 rows the last is drawn at height - 140, and this link at
    // height - 156. The handler keeps its own copy of the text.
    addLink({"Copy Version Info", getLatoAtSize(11, juce::Font::bold), skin->getColor("about.page.link"),
             skin->getColor("about.page.hover.link")},
            20, getHeight() - 36 - line_step * int(rows.size()), 100,
            [info = versionText] { juce::SystemClipboard::copyTextToClipboard(drawable_text(info)); });
    addRows(getWidth() - 280, {{"Current Skin:", skin->displayName, skin->root + skin->name},
                               {"Skin Author:", skin->author, skin->authorURL}});
    addIcons();
    addCredits();
}

void CAboutBox::addRows(int x, const std::vector<Row>& rows)
{
    int y = getHeight() - 35;
    // The right column starts 280 before the edge, which leaves 280 - 76 = 204 for its values; the
    // left one gets at most 500.
    const int width = std::min(value_width, getWidth() - x - label_width);
    for (const auto& [label, value, target] : rows) {
        lines.push_back({{x, y, label_width, line_height},
                         label,
                         getLatoAtSize(11, juce::Font::bold),
                         skin->getColor("about.page.column.text")});
        // A row without a target, such as a skin author without an address, becomes plain text.
        if (target.empty())
            lines.push_back({{x + label_width, y, width, line_height},
                             value,
                             infoTextFont(),
                             skin->getColor("about.page.text")});
        else
            addLink({value, infoTextFont(), skin->getColor("about.page.link"),
                     skin->getColor("about.page.hover.link")},
                    x + label_width, y, width, opens(target));
        // A gap comes through here as well, as two empty lines, and so takes up its step.
        y -= line_step;
    }
}

// As wide as its text: beside it, a click closes the box.
void CAboutBox::addLink(COvrinHyperlink::Text text, int x, int y, int width, std::function<void()> on_click)
{
    // Measured first, because text is moved into the link on the next line.
    const int text_width = text.font.getStringWidth(drawable_text(text.text)) + 1;
    auto& link = links.emplace_back(std::make_unique<COvrinHyperlink>(std::move(text), std::move(on_click)));
    link->setBounds(x, y, std::min(width, text_width), line_height);
    addAndMakeVisible(*link);
}

void CAboutBox::addIcons()
{
    auto* sheet = bitmaps->getBitmap(Ovrin::Skin::ABOUT_LOGOS);
    int x = getWidth();
    for (int k = 0; k < icons; ++k) {
        const char* target = icon_targets[std::size_t(k)];
        // Skips before x has moved, so that the icons further left close up and leave no hole.
        if (!*target) continue;
        // The sheet has the icons in the order of the screen, from the left, while k counts from
        // the right: k = 0 is cut out at 36 * 4 = 144, and k = 4 at 0.
        auto& link = links.emplace_back(std::make_unique<COvrinHyperlink>(
            COvrinHyperlink::Icon{sheet, icon_size * (icons - 1 - k)}, opens(target)));
        link->setBounds(x -= icon_step, 20, icon_size, icon_size);
        addAndMakeVisible(*link);
    }
}

void CAboutBox::addCredits()
{
    int y = 20;
    for (const char* credit : credits) {
        lines.push_back(
            {{20, y, 600, line_height}, credit, infoTextFont(), skin->getColor("about.page.text")});
        y += line_step;
    }
}

std::function<void()> CAboutBox::opens(const std::string& target)
{
    // The handler copies target, since the rows that it comes from are gone after the constructor.
    // The editor is held by reference and has to outlive the links.
    return [&editor = editor, target] { editor.openUrl(target); };
}

void CAboutBox::paint(juce::Graphics& g)
{
    // 212 of 255 lets about a sixth of the editor show through.
    g.fillAll(juce::Colours::black.withAlpha(juce::uint8(212)));
    // Centred, and drawn before the lines so that they stay on top. Without the image the page has
    // just its texts.
    if (auto* logo = bitmaps->getBitmap(Ovrin::Skin::ABOUT_BG))
        logo->draw(g, juce::Rectangle(getWidth() / 2 - 277, getHeight() / 2 - 89, 555, 179).toFloat());
    for (const Line& line : lines) {
        g.setColour(line.colour);
        g.setFont(line.font);
        g.drawText(drawable_text(line.text), line.place, juce::Justification::centredLeft, true);
    }
}

void CAboutBox::mouseUp(const juce::MouseEvent&)
{
    editor.dismissAboutBox();
}
