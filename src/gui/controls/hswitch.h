#pragma once

#include "gui/controls/sheet_control.h"

// A choice of a few, as cells in rows and columns. Its sheet has a frame for each cell that can be chosen.
class CHSwitch2 final : public SheetControl
{
public:
    // A skin's control may say otherwise.
    int rows, columns;
    int frameOffset = 0;   // of the first cell, in frames: sheets may serve several switches
    bool draggable = true; // the choice follows the mouse. Otherwise each click counts, chosen or not

    explicit CHSwitch2(int rows = 1, int columns = 1, CScalableBitmap* picture = nullptr)
        : SheetControl(picture), rows(rows), columns(columns)
    {
    }

    int getCellIndex() const { return cell_of_value(value, cells()); }

    void paint(juce::Graphics&) override;
    void mouseEnter(const juce::MouseEvent&) override;
    void mouseMove(const juce::MouseEvent&) override;
    void mouseDown(const juce::MouseEvent&) override;
    void mouseDrag(const juce::MouseEvent&) override;
    void mouseUp(const juce::MouseEvent&) override;
    void mouseWheelMove(const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    void onSkinChanged() override;
    int cells() const { return rows * columns; }
    int cellAt(juce::Point<float>) const;
    void pointAt(juce::Point<float>);

    int pointedCell = 0;
    WheelNotches wheel;
};
