#pragma once

#include "common/parameters/control_style.h"
#include "gui/controls/value_control.h"

class EditorServices;
class OvrinStorage;

// Shows and changes a parameter. While depths are edited: how far the selected source moves it.
class COvrinSlider final : public ValueControl, private juce::Timer
{
public:
    // How far the handle goes when the mouse is dragged. One choice for all windows, 0 until one has read it.
    enum MoveRate
    {
        legacy_rate = 1, // the parameter's own
        slow_rate,
        medium_rate,
        exact_rate // with the mouse
    };
    static inline int sliderMoveRateState = 0;

    using enum control_style::Bits;
    COvrinSlider(int style, EditorServices&, const OvrinStorage* = nullptr);
    void placeAt(juce::Point<int>); // as layouts count it

    // ---- What it shows. The functions are asked whenever it is drawn.
    std::function<std::string()> label;
    std::function<bool()> isBipolar, isDeactivated;
    float moveRate = 1.f;
    int steps = 0;                                     // of an integer: the wheel goes from one to the next
    void setDisabled(bool);                            // by another parameter
    void setTempoSync(bool);                           // its time follows the host's tempo
    void setValue(float) override;                     // not while it is dragged
    void showSnappedValue(float);                      // what became of the value that was set
    bool isSnapping() const { return snapping; }       // Control is held: what it sets shall be rounded
    bool wasDragged() const { return hasBeenDragged; } // or just clicked, in the last gesture

    struct Modulation
    {
        float depth = 0.f;        // by the selected source, -1 to 1
        bool is_present = false;  // by any source
        bool is_selected = false; // by the selected one
        bool is_two_sided = false;
        bool is_edited = false; // the slider changes the depth
        bool operator==(const Modulation&) const = default;
    };
    void setModulation(const Modulation&);
    float getModValue() const { return modulation.depth; }

    void paint(juce::Graphics&) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseExit(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;
    void timerCallback() override;
    bool isHorizontal() const { return style & horizontal; }
    float travel() const;
    juce::Rectangle<float> handleAt(float position) const;
    juce::Rectangle<float> sharpHandleAt(const juce::Graphics&, float position) const;
    float opacity() const;
    void drawTray(juce::Graphics&) const;
    void drawLabel(juce::Graphics&) const;
    void drawDepth(juce::Graphics&) const;
    void drawHandle(juce::Graphics&) const;
    void drawTempoSync(juce::Graphics&, juce::Rectangle<float> handle) const;
    void drawDepthHandle(juce::Graphics&) const;

    float dragSpeed(const juce::MouseEvent&) const;
    float edited() const { return modulation.is_edited ? modulation.depth : value; }
    void changeEdited(float);

    const int style;
    EditorServices& editor;
    const OvrinStorage* const storage;

    CScalableBitmap *tray = nullptr, *handle = nullptr, *handleHover = nullptr;
    CScalableBitmap *sync = nullptr, *syncHover = nullptr;
    Modulation modulation;
    float shown = 0.f; // the value as the parameter rounded it
    bool isDisabled = false, isSynced = false;

    bool isDragged = false, hasBeenDragged = false, snapping = false;
    float before = 0.f;   // the edited one, when the mouse was pressed
    float position = 0.f; // where the mouse has dragged it to, beyond the ends too at the exact rate
};
