#pragma once

#include "gui/controls/hyperlink.h"
#include "gui/skin/skin.h"

#include <memory>
#include <vector>

class EditorServices;
class OvrinStorage;

// Lies over the whole editor and tells what is running here: versions, folders, licences. A click beside its
// links closes it.
class CAboutBox final : public juce::Component
{
public:
    CAboutBox(EditorServices&, const OvrinStorage&, const std::string& host_name,
              std::shared_ptr<const Ovrin::UI::Skin>, std::shared_ptr<const OvrinBitmaps>);

    const std::string& versionInfo() const { return versionText; } // to be sent with questions

    void paint(juce::Graphics&) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    struct Row;
    void addRows(int x, const std::vector<Row>&);
    void addIcons();
    void addCredits();
    void addLink(COvrinHyperlink::Text, int x, int y, int width, std::function<void()> on_click);
    std::function<void()> opens(const std::string& target);

    struct Line
    {
        juce::Rectangle<int> place;
        std::string text;
        juce::Font font;
        juce::Colour colour;
    };

    EditorServices& editor;
    const std::shared_ptr<const Ovrin::UI::Skin> skin;
    const std::shared_ptr<const OvrinBitmaps> bitmaps;
    std::vector<Line> lines;
    std::vector<std::unique_ptr<COvrinHyperlink>> links;
    std::string versionText = "Ovrin Synthesizer\n";
};
