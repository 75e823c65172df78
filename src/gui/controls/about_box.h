#pragma once

#include "gui/skin/skin.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <string>
#include <vector>

class EditorServices;
class OvrinStorage;

// A text or an icon that does something when it is clicked: opens a page or a folder, mostly.
class COvrinHyperlink final : public juce::Component
{
public:
    struct Text
    {
        std::string text;
        juce::Font font;
        juce::Colour colour, hover_colour;
    };
    struct Icon // its look while the mouse is over it lies below it in the sheet
    {
        CScalableBitmap* sheet;
        int left;
    };
    COvrinHyperlink(Text, std::function<void()> on_click);
    COvrinHyperlink(Icon, std::function<void()> on_click);

    void paint(juce::Graphics&) override;
    void mouseEnter(const juce::MouseEvent&) override { repaint(); }
    void mouseExit(const juce::MouseEvent&) override { repaint(); }
    void mouseUp(const juce::MouseEvent&) override;

private:
    const Text text;
    const Icon icon;
    const std::function<void()> on_click;
};

// Lies over the whole editor and tells what is running here: versions, folders, licences. A click beside its
// links closes it.
class CAboutBox final : public juce::Component
{
public:
    CAboutBox(EditorServices&, const OvrinStorage&, const std::string& host_name,
              std::shared_ptr<const Ovrin::UI::Skin>, std::shared_ptr<const OvrinBitmaps>);

    const std::string& versionInfo() const { return version_info; } // to be sent with questions

    void paint(juce::Graphics&) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    struct Row;
    void add_rows(int x, const std::vector<Row>&);
    void add_icons();
    void add_credits();
    void add_link(COvrinHyperlink::Text, int x, int y, int width, std::function<void()> on_click);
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
    std::string version_info = "Ovrin Synthesizer\n";
};

// Lines over the whole editor at a distance in pixels, for makers of skins. A click closes it.
class CGridOverlay final : public juce::Component
{
public:
    CGridOverlay(EditorServices&, int spacing);

    void paint(juce::Graphics&) override;
    void mouseUp(const juce::MouseEvent&) override;

private:
    EditorServices& editor;
    const int spacing;
};
