#pragma once

#include "gui/editor/editor.h"

#include <stdexcept>
#include <string>

// Where a click reaches a control of the synthesizer's window, whatever the layout. x and y are shares of the
// control's size.
inline juce::Point<float> place_of(const OvrinGUIEditor& editor, const juce::Component& control,
                                   float x = 0.5f, float y = 0.5f)
{
    return editor.getLocalArea(&control, control.getLocalBounds()).toFloat().getRelativePoint(x, y);
}
inline juce::Point<float> place_of(const OvrinGUIEditor& editor, const Parameter& parameter, float x = 0.5f,
                                   float y = 0.5f)
{
    return place_of(editor, *editor.controlOf(parameter.id), x, y);
}
// By its name in skins.
inline juce::Point<float> place_of(const OvrinGUIEditor& editor, const std::string& name, float x = 0.5f,
                                   float y = 0.5f)
{
    const auto place = editor.skin()->findOrAddControl(Ovrin::Skin::Connector::connectorByID(name));
    editor.skin()->resolveBaseParentOffsets(place);
    return juce::Rectangle(place->x, place->y, place->w, place->h).toFloat().getRelativePoint(x, y);
}

inline const juce::Component& button_called(const std::string& name, const juce::Component& dialog)
{
    for (const auto* child : dialog.getChildren())
        if (child->getName() == name.c_str()) return *child;
    throw std::out_of_range(name);
}
