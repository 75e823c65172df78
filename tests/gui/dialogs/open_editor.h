#pragma once

#include "../../support/temporary_folder.h"
#include "../support/kept_picture.h"
#include "../support/messages.h"
#include "../support/mouse.h"
#include "../support/place_of.h"
#include "engine/synthesizer.h"
#include "gui/editor/editor.h"

#include <gmock/gmock.h>

// An open editor whose user has a folder of their own.
struct OpenEditor : testing::Test
{
    const TemporaryFolder folder;
    struct Host final : EditorHost
    {
        OpenEditor& test;
        explicit Host(OpenEditor& test) : test(test) {}
        void parameterMoved(int id) override { test.automated = id; }
        void projectChanged() override { test.hasUnsavedProject = true; }
    };
    OvrinSynthesizer synth{{.data = FACTORY_DATA, .user = folder.path().string()}};
    OvrinPatch& patch = synth.storage.get_patch();
    int automated = -1; // the last parameter that the host has heard of
    bool hasUnsavedProject = false;
    OvrinGUIEditor editor{synth, std::make_unique<Host>(*this)};
    Mouse mouse{editor};

    ~OpenEditor() override { handle_messages(); }

    void click(juce::Point<float> place)
    {
        mouse.click(place);
        handle_messages();
    }
    // A field of the dialog that is open.
    DialogTextField& field_at(int x, int y)
    {
        return dynamic_cast<DialogTextField&>(*editor.getComponentAt(x, y));
    }
    void type(DialogTextField& field, const char* text)
    {
        field.setText(juce::String::fromUTF8(text));
        field.keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
        handle_messages();
    }
    // What the editor has to say, and the answer.
    bool answer()
    {
        editor.runIdleCycle();
        const bool was_asked = editor.overlays().isQuestionOpen();
        if (was_asked) editor.getComponentAt(0, 0)->keyPressed(juce::KeyPress(juce::KeyPress::returnKey));
        handle_messages();
        return was_asked;
    }
};
