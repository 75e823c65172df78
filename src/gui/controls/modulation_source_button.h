#pragma once

#include "gui/controls/value_control.h"

class EditorServices;
class OvrinStorage;

// Chooses a modulation source. Macros have their value below the name, as a bar that can be dragged. A macro
// dropped on another trades places with it, and a source dropped on a slider asks for the depth of that
// routing.
class CModulationSourceButton final : public ValueControl
{
public:
    CModulationSourceButton(int source, EditorServices&, const OvrinStorage* = nullptr);
    ~CModulationSourceButton() override;

    std::function<void(bool on_right_edge)> onClick; // LFOs have a picture there, which shows the modulator

    enum Selection
    {
        not_selected,
        selected,
        armed // selected, and its depths are being edited
    };
    struct State
    {
        Selection selection = not_selected;
        bool is_used = false;       // moves some parameter
        bool is_on_show = false;    // its modulator can be seen and changed
        bool is_pointed_at = false; // moves what the mouse is over
        bool is_bipolar = false;    // of a macro
        bool operator==(const State&) const = default;
    };
    const State& getState() const { return state; }
    void setState(const State&);

    // A button may stand for a second source.
    void setLabels(const std::string& own, const std::string& alternate = {});
    void useAlternate(bool);
    int shownSource() const;

    void paint(juce::Graphics&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    class Ghost; // of the label, under the mouse

    juce::String shownLabel() const;
    juce::Rectangle<float> bar() const; // empty if there is none
    void drawBar(juce::Graphics&) const;
    float valuePoint() const;
    void click(const juce::MouseEvent&) const;
    void drop(const juce::MouseEvent&);

    const int source;
    EditorServices& editor;
    const OvrinStorage* const storage;
    State state;
    juce::String label, alternateLabel;
    bool alternateInUse = false;

    enum
    {
        idle,
        pressed,
        on_bar,
        carried
    } mouse = idle;
    std::unique_ptr<Ghost> ghost;
};
