/*
 * Paints the button of one modulation source and turns presses into clicks, macro edits or drops.
 * A left press sets the mouse state to pressed, or to on_bar over a macro's value; three pixels of
 * movement turn pressed into carried, and mouseUp acts on the state reached. holdControl(true) and
 * beginEdit in mouseDown are matched by holdControl(false) and endEdit in mouseUp, so a new early
 * return must come before both or after neither. What is painted comes from the State, the labels
 * and the value, and the setters here repaint when theirs differ from before.
 */
#include "gui/controls/modulation_source_button.h"

#include "common/layout/image_ids.h"
#include "gui/controls/editor_services.h"
#include "gui/controls/modulation_sources.h"
#include "gui/controls/ovrin_slider.h"
#include "gui/window/fonts.h"

#include <algorithm>

class CModulationSourceButton::Ghost final : public juce::Component
{
public:
    Ghost(std::shared_ptr<Ovrin::UI::Skin> skin, const juce::String& text) : skin(std::move(skin)), text(text)
    {
        // The ghost lies right where the mouse is, so it must let mouse events through to the
        // controls below.
        setInterceptsMouseClicks(false, false);
    }
    void paint(juce::Graphics& g) override
    {
        g.fillAll(skin->getColor("modbutton.used.fill"));
        g.setColour(skin->getColor("modbutton.used.frame"));
        g.drawRect(getLocalBounds());
        g.setColour(skin->getColor("modbutton.used.text"));
        g.setFont(mainLabelFont());
        g.drawText(text, getLocalBounds(), juce::Justification::centred, false);
    }

private:
    const std::shared_ptr<Ovrin::UI::Skin> skin;
    const juce::String text;
};

CModulationSourceButton::CModulationSourceButton(int source, EditorServices& editor,
                                                 const OvrinStorage* storage)
    : source(source), editor(editor), storage(storage)
{
    setBounds(modulation_source_place(source));
}

// Defined here because the unique_ptr needs the complete Ghost to delete it, and the header just
// declares that class.
CModulationSourceButton::~CModulationSourceButton() = default;

void CModulationSourceButton::setState(const State& now)
{
    // The exchange stores the new state and gives back the old one, so an equal state costs no
    // repaint.
    if (now != std::exchange(state, now)) repaint();
}

void CModulationSourceButton::setLabels(const std::string& own, const std::string& alternate)
{
    // Limits the button's own name; the alternate label is kept at its full length.
    constexpr int most_characters = 15;
    const auto before = std::pair(label, alternateLabel);
    label = drawable_text(own).substring(0, most_characters);
    alternateLabel = drawable_text(alternate);
    if (before != std::pair(label, alternateLabel)) repaint();
}

void CModulationSourceButton::useAlternate(bool now)
{
    if (now != std::exchange(alternateInUse, now)) repaint();
}

int CModulationSourceButton::shownSource() const
{
    // alternate_source() gives 0 for a button without a second source, so useAlternate(true) has
    // no effect on such a button. With it, the button of ms_random_bipolar answers
    // ms_random_unipolar.
    return alternateInUse && alternate_source(source) ? alternate_source(source) : source;
}

juce::String CModulationSourceButton::shownLabel() const
{
    return shownSource() == source ? label : alternateLabel;
}

// ---- Its look

void CModulationSourceButton::paint(juce::Graphics& g)
{
    if (!skin) return;
    // Builds the stem of the colour names. Armed wins over selected, and being used makes no
    // difference to an armed button. A selected, used button under the mouse takes its frame from
    // "modbutton.selected.used.frame.hover".
    const std::string look = state.selection == armed ? "modbutton.armed"
                             : state.selection == selected
                                 ? state.is_used ? "modbutton.selected.used" : "modbutton.selected"
                             : state.is_used ? "modbutton.used"
                                             : "modbutton.unused";
    const std::string hover = hovered ? ".hover" : "";
    const auto area = getLocalBounds().toFloat();
    g.setColour(skin->getColor(look + ".frame" + hover));
    // The frame is the whole area filled, of which the next fill leaves one pixel at each edge.
    g.fillRect(area);
    g.setColour(skin->getColor(look + ".fill"));
    g.fillRect(area.reduced(1.f));

    // A source that moves what the mouse is over gets its own text colour, which takes precedence
    // over the hover colour.
    if (state.is_pointed_at)
        g.setColour(skin->getColor(state.selection == armed      ? "modbutton.armed.text.usedmod.hover"
                                   : state.selection == selected ? "modbutton.selected.text.usedmod.hover"
                                                                 : "modbutton.used.text.usedmod.hover"));
    else
        g.setColour(skin->getColor(look + ".text" + hover));
    g.setFont(mainLabelFont());
    g.drawText(shownLabel(), area.reduced(1.f, 0.f).withY(0.6f).withHeight(13.f),
               juce::Justification::centred, false);

    if (is_macro(source)) drawBar(g);
    if (!is_lfo(source) || !bitmaps) return;
    // The picture holds two frames, 16 pixels high, one below the other; the second is for the
    // modulator on show. Its width of 14 is the right edge that click() tests, so the two must
    // change together.
    if (auto* picture = bitmaps->getBitmap(Ovrin::Skin::MODSOURCE_SHOW_LFO))
        picture->draw(g, {area.getRight() - 14.f, 0.f, 14.f, 16.f}, {0.f, state.is_on_show ? 16.f : 0.f});
}

juce::Rectangle<float> CModulationSourceButton::bar() const
{
    // An empty rectangle contains no point, so a press on a button that is no macro never counts
    // as being on the bar.
    return is_macro(source) ? getLocalBounds().toFloat().withTop(12.f) : juce::Rectangle<float>();
}

float CModulationSourceButton::valuePoint() const
{
    // A button 92 wide has a trough from 2 to 90. Value 0.5 gives floor(44) + 2 = 46, and value 1
    // gives 90, already the edge, which is why drawBar() limits what it draws.
    const auto trough = bar().reduced(2.f);
    return std::floor(trough.getWidth() * value) + trough.getX();
}

void CModulationSourceButton::drawBar(juce::Graphics& g) const
{
    const auto fill = [&](const char* color, juce::Rectangle<float> area) {
        g.setColour(skin->getColor(color));
        g.fillRect(area);
    };
    const auto trough = bar().reduced(2.f);
    fill("modbutton.used.fill", bar().reduced(1.f));
    fill("modbutton.macro.slider.background", trough);

    const float left = trough.getX(), right = trough.getRight(), at = valuePoint();
    // For the same trough the middle is floor(43.5) + 2 = 45. A bipolar 0.75 stands at 68 and
    // fills from 46 to 69; 0.25 stands at 24 and fills from 24 to 47, so the middle pixels stay
    // covered.
    const float middle = std::floor((trough.getWidth() - 1.f) * 0.5f) + left;
    float from = left, to = at + 1.f;
    if (state.is_bipolar) {
        from = at > middle ? middle + 1.f : at;
        to = at > middle ? at + 1.f : middle + 2.f;
    }
    fill("modbutton.macro.slider.fill", trough.withLeft(std::max(from, left)).withRight(std::min(to, right)));
    if (skin->version >= 2)
        fill("modbutton.macro.slider.currentvalue", trough.withX(std::min(at, right - 1.f)).withWidth(1.f));
}

// ---- The mouse

void CModulationSourceButton::mouseDown(const juce::MouseEvent& event)
{
    if (isTakenByMenu(event) || !event.mods.isLeftButtonDown()) return;
    const bool is_on_bar = bar().contains(event.position);
    // A double click puts the macro at its neutral value, which is the centre when bipolar. The
    // state stays idle, so the mouseUp that follows does nothing.
    if (is_on_bar && cursor.clicks(event) == 2) {
        editOnce(state.is_bipolar ? 0.5f : 0.f);
        return;
    }
    mouse = is_on_bar ? on_bar : pressed;
    editor.holdControl(true);
    if (!is_on_bar) return;
    cursor.press(event, storage && Ovrin::UI::cursorKeptVisible(*storage));
    beginEdit();
}

void CModulationSourceButton::mouseDrag(const juce::MouseEvent& event)
{
    if (mouse == on_bar) {
        const float speed = event.mods.isShiftDown() ? 0.025f : 0.25f;
        // Moving by the button's full width changes the value by a quarter, or by a fortieth with
        // shift.
        change(std::clamp(value + speed * cursor.movement(event).x / float(getWidth()), 0.f, 1.f));
        return;
    }
    // Less than three pixels is still a click. The state becomes carried nowhere else, so a
    // carried button always has its ghost and had a parent when the drag began.
    if (mouse == pressed && event.getDistanceFromDragStart() >= 3 && skin && getParentComponent()) {
        mouse = carried;
        ghost = std::make_unique<Ghost>(skin, shownLabel() == "-" ? "Drag Macro" : shownLabel());
        ghost->setBounds(getBounds());
        getParentComponent()->addAndMakeVisible(*ghost);
    }
    if (mouse == carried) ghost->setTopLeftPosition(getPosition() + event.getOffsetFromDragStart());
}

void CModulationSourceButton::mouseUp(const juce::MouseEvent& event)
{
    // Cleared before anything is called, so that whatever onClick, endEdit or the editor set off
    // finds the button idle.
    const auto was = std::exchange(mouse, idle);
    if (was != idle) editor.holdControl(false);
    if (was == on_bar) {
        cursor.release(event, juce::Point(valuePoint(), bar().getCentreY()));
        endEdit();
    }
    else if (was == carried) {
        // Taken away first, so that drop() searches the parent without the ghost among its
        // children.
        ghost.reset();
        drop(event);
    }
    else if (was == pressed)
        click(event);
}

void CModulationSourceButton::click(const juce::MouseEvent& event) const
{
    // The argument is true on the right 14 pixels for any source, with a picture there or not; the
    // receiver has to tell them apart.
    if (onClick) onClick(event.position.x >= float(getWidth() - 14));
}

void CModulationSourceButton::drop(const juce::MouseEvent& event)
{
    auto* parent = getParentComponent();
    // The event is relative to this button, so the point is converted before the parent looks for
    // the component there. With none, or one of another kind, the casts fail and the drop is
    // ignored.
    auto* target = parent->getComponentAt(parent->getLocalPoint(this, event.position));
    if (target == this)
        click(event); // with a restless hand
    else if (auto* other = dynamic_cast<CModulationSourceButton*>(target)) {
        // The editor counts macros from zero: the third dropped on the first asks for
        // swapMacros(2, 0).
        if (is_macro(source) && is_macro(other->source))
            editor.swapMacros(source - ms_macro1, other->source - ms_macro1);
    }
    else if (auto* slider = dynamic_cast<COvrinSlider*>(target))
        editor.openModulationAmountTypein(shownSource(), *slider, slider->parameter);
}

void CModulationSourceButton::mouseWheelMove(const juce::MouseEvent& event,
                                             const juce::MouseWheelDetails& wheel)
{
    if (!is_macro(source)) return ValueControl::mouseWheelMove(event, wheel);
    // While a button is held the wheel is ignored, so it can't start a second edit within a drag.
    if (mouse != idle) return;
    // One notch counts as ten pixels of the width, about 0.11 of the range on a button 92 wide;
    // shift makes it half a pixel.
    const float pixels = (event.mods.isShiftDown() ? 0.5f : 10.f) * WheelNotches::turned(wheel);
    editOnce(std::clamp(value + pixels / float(getWidth()), 0.f, 1.f));
}
