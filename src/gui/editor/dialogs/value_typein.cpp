// The small window beside a control that takes a typed value.
#include "common/base/numbers.h"
#include "engine/synthesizer.h"
#include "gui/controls/modulation_sources.h"
#include "gui/editor/dialogs/dialogs.h"
#include "gui/editor/editor.h"
#include "gui/window/fonts.h"
#include "gui/window/keyboard.h"

#include <vector>

namespace
{
struct Line
{
    // Offsets inside the border, to which paint() adds 1: a title at 2 to 14 is drawn from y 3 to
    // 15.
    int top, bottom;
    std::string text;
};

// What is asked for: a title, what holds now, and who takes the answer.
struct Question
{
    std::vector<Line> lines; // the title first
    // Also what confirm() compares with, so it has to be exactly the text that the field starts
    // with.
    std::string initial;
    // It runs long after the question was put together, so it keeps a Subject and looks the
    // parameter up anew: a reference could by then stand for something else.
    std::function<bool(const std::string&)> take; // closes the window, or refuses the text: false
    bool can_be_typed = true;
};

// Shows the lines of a Question above a text field and hands the text to its take(). A refused
// text leaves the window open, with an error in place of the title for one second.
class ValueTypein final : public juce::Component, private juce::Timer
{
public:
    ValueTypein(OvrinGUIEditor& editor, Question asked, int height)
        : editor(editor), question(std::move(asked)), colour(editor.colours()),
          field(question.initial, colour)
    {
        setSize(120, height);
        // At a height of 56 the field runs from y 32 to 51, which leaves 5 pixels below it as at
        // both sides.
        field.setBounds(5, height - 24, 110, 19);
        field.onReturnKey = [this] { confirm(); };
        // Within the constructor, plain editor would name the parameter, which this lambda doesn't
        // capture; hence this->.
        field.onEscapeKey = [this] { this->editor.closeTypein(); };
        if (!question.can_be_typed) {
            field.applyColourToAllText(juce::Colours::red);
            field.setText("Not available", false);
        }
        addAndMakeVisible(field);
    }
    // Call it once the window has been added to the editor: a JUCE component that isn't showing
    // can't get the keyboard focus.
    void begin() { take_keyboard(field); }

private:
    void confirm()
    {
        // The value may be finer than its text, and its depth reach further than one that can be typed.
        if (field.text() == question.initial) return editor.closeTypein();
        // When the text was taken, the window is closed but not yet deleted, so this call can
        // still return through it.
        if (question.take(field.text())) return;
        isRefused = true;
        // Another refusal within the second starts the time again, so the error stays for a full
        // second after the last one.
        startTimer(1000);
        repaint();
    }
    void timerCallback() override
    {
        // A JUCE timer repeats until it is stopped; this one is to fire once.
        stopTimer();
        isRefused = false;
        repaint();
    }

    void paint(juce::Graphics& g) override
    {
        // The whole area gets the colour of the border, and the smaller rectangle on top leaves a
        // frame one pixel wide.
        g.fillAll(colour("dialog.border"));
        g.setColour(colour("dialog.background"));
        g.fillRect(getLocalBounds().reduced(1));
        const juce::Font font = getLatoAtSize(9);
        g.setFont(font);
        for (const Line& line : question.lines) {
            // Compared by address, not by text: only the first line gives way to the error, even
            // if another one reads the same.
            const bool is_error = isRefused && &line == &question.lines.front();
            g.setColour(colour(is_error ? "dialog.label.text.error" : "slider.dark.label"));
            const juce::Rectangle place(3, 1 + line.top, 112, line.bottom - line.top);
            g.drawText(text_that_fits(is_error ? "Invalid Entry" : line.text, font, float(place.getWidth())),
                       place, juce::Justification::centred, false);
        }
    }

    OvrinGUIEditor& editor;
    // Keep question and colour declared before field: members are initialised in this order, and
    // field is made from both.
    const Question question;
    const ColourFinder colour;
    DialogTextField field;
    bool isRefused = false;
};

// ---- What can be asked for

Question value_of(OvrinGUIEditor& editor, const Parameter& parameter)
{
    const std::string now = parameter.get_display_text();
    return {{{2, 14, editor.view.parameter_name(parameter)}, {6, 36, "current: " + now}},
            now,
            [&editor, subject = editor.subjectAt(parameter.id)](const std::string& text) {
                // Stays true when lookAt() finds that the parameter has become another one: the
                // text isn't refused then, and the window closes without an edit.
                bool is_valid = true;
                float position = 0.f;
                const bool is_present = editor.lookAt(subject, [&](const Parameter& parameter) {
                    // A copy, as this only works out the position. The parameter itself is left to
                    // edit(), after lookAt() has let go of the lock.
                    ParameterValue value = parameter.value;
                    is_valid = parameter.parse_text_to_value(text, value);
                    position = parameter.normalized(value);
                });
                if (!is_valid) return false;
                // The captures used below belong to the window that closes here. They last because
                // closeTypein() hides it now and has it deleted in a later message.
                editor.closeTypein();
                if (is_present) editor.edit(subject, position);
                return true;
            },
            parameter.can_set_value_from_text()};
}

Question depth_of(OvrinGUIEditor& editor, const Parameter& parameter, int source)
{
    const ModulationMatrix& matrix = editor.synth.modulation;
    const std::string now = parameter.get_modulation_display_text(
        matrix.get_modulation_depth(parameter.id, source), matrix.is_bipolar_modsource(source),
        Parameter::ModulationText::amount);
    return {{{2, 14, editor.view.parameter_name(parameter)},
             {10, 27, "by " + editor.view.modulator_name(source, true)},
             {29, 37, "mod: " + now},
             {38, 49, "current: " + parameter.get_display_text()}},
            now,
            [&editor, subject = editor.subjectAt(parameter.id), source](const std::string& text) {
                bool is_valid = true;
                editor.lookAt(subject, [&](const Parameter& parameter) {
                    const float depth = parameter.text_to_modulation_depth(text, is_valid);
                    // Set within lookAt(), as setDepth() needs the parameter itself and it can't
                    // be replaced while the lock is held.
                    if (is_valid) editor.setDepth(parameter, source, depth);
                });
                if (!is_valid) return false;
                editor.closeTypein();
                editor.refreshModulationDisplay();
                editor.projectChanged();
                return true;
            },
            parameter.can_set_value_from_text()};
}

Question macro_value(OvrinGUIEditor& editor, int source)
{
    const int id = id_of_macro(source);
    const std::string now = editor.synth.parameters.get_parameter_display(id);
    return {{{2, 14, editor.view.modulator_name(source, false)}, {6, 36, "current: " + now}},
            now,
            [&editor, subject = editor.subjectAt(id), source](const std::string& text) {
                const bool is_bipolar = editor.synth.modulation.is_bipolar_modsource(source);
                const auto percent = read_float(with_decimal_point(text));
                // Written as a negated "within the range" so that NaN, for which every comparison
                // is false, is refused too.
                if (!percent || !(*percent >= (is_bipolar ? -100. : 0.) && *percent <= 100.)) return false;
                const float typed = float(*percent / 100.);
                editor.closeTypein();
                // Edits take 0 to 1. A bipolar macro has its zero in the middle: -50 becomes -0.5
                // and then 0.25, while 50 on a unipolar one is simply 0.5.
                editor.edit(subject, is_bipolar ? 0.5f * typed + 0.5f : typed);
                return true;
            }};
}
}

// A negative id asks for the macro's own value, an id with a source above 0 for the depth of that
// modulation, and an id alone for the parameter's value.
void openValueTypein(OvrinGUIEditor& editor, juce::Component& control, int id, int source)
{
    Question question;
    {
        // Held while the question is put together from the patch; the window then works with
        // copied texts and needs no lock to draw.
        const std::lock_guard lock(editor.synth.storage.patch_mutex);
        if (id < 0)
            question = macro_value(editor, source);
        else {
            const Parameter& parameter = editor.parameterAt(id);
            if (parameter.control_type == ct_none) return; // another effect has come since the menu opened
            question = source > 0 ? depth_of(editor, parameter, source) : value_of(editor, parameter);
        }
    }
    // A depth has four lines, the last of which ends at y 50; the field then starts at 78 - 24 =
    // 54.
    const int height = id >= 0 && source > 0 ? 78 : 56;
    auto typein = std::make_unique<ValueTypein>(editor, std::move(question), height);
    const auto place = editor.getLocalArea(&control, control.getLocalBounds());
    // With a height of 56, a control at y 60 gets the window above it, at y 4; one at y 40 gets it
    // below.
    const bool fits_above = place.getY() >= height;
    typein->setTopLeftPosition(place.getX(), fits_above ? place.getY() - height : place.getBottom());
    typein->setBounds(typein->getBounds().constrainedWithin(editor.getLocalBounds()));
    // Taken before the move, which leaves typein null; the object itself stays where it is, now
    // owned by the editor.
    ValueTypein& shown = *typein;
    editor.openTypein(std::move(typein), editor.subjectAt(id < 0 ? Instrument::first_macro_id : id));
    shown.begin();
}
