/*
 * Moves parameters toward their targets, one block at a time. A parameter gets a free glide or a
 * new target for the one it has; each step writes the next values and frees the glides that are
 * done. A glide remembers the value it wrote last and lets go once the parameter holds another.
 */
#include "engine/parameter_glides.h"

#include "common/storage/storage.h"
#include "engine/editor_sync.h"

#include <algorithm>
#include <utility>

ParameterGlides::ParameterGlides(OvrinStorage& storage, EditorSync& editor) : storage(storage), editor(editor)
{
    for (Glide& glide : glides) glide.source.assign(storage, storage.controller_smoothing_mode);
}

// Null when it is free, or somebody else has moved the parameter.
Parameter* ParameterGlides::parameter_of(const Glide& glide) const
{
    if (glide.id < 0) return nullptr;
    Parameter* const parameter = storage.get_patch().param_ptr[glide.id];
    return parameter->value.i == glide.last_value.i ? parameter : nullptr;
}

void ParameterGlides::start(int id, float normalised)
{
    const auto with_id = [this](int id) { return std::ranges::find(glides, id, &Glide::id); };
    auto glide = with_id(id);
    if (glide == glides.end()) glide = with_id(-1);
    // With all glides taken, the request is dropped.
    if (glide == glides.end()) return;
    // A glide under way only gets a new target. A fresh one, or one whose parameter was moved,
    // starts from where the parameter is now.
    if (!parameter_of(*glide)) {
        const Parameter& parameter = *storage.get_patch().param_ptr[id];
        glide->id = id;
        glide->last_value = parameter.value;
        glide->source.set_smoothing_mode(storage.controller_smoothing_mode);
        glide->source.set_at_once(parameter.get_value_normalized());
    }
    glide->source.set_target(normalised);
    any = true;
}

void ParameterGlides::step()
{
    if (!std::exchange(any, false)) return;
    for (Glide& glide : glides) {
        Parameter* const parameter = parameter_of(glide);
        const bool goes_on = parameter && glide.source.step_toward_target(0.001f);
        // The last step counts too: its value is written before the glide is freed.
        if (parameter) {
            parameter->set_value_normalized(glide.source.get_output());
            glide.last_value = parameter->value;
            editor.changed_parameters.put(glide.id);
        }
        if (!goes_on) glide.id = -1;
        any |= goes_on;
    }
}

void ParameterGlides::finish()
{
    for (const Glide& glide : glides)
        if (Parameter* const parameter = parameter_of(glide))
            parameter->set_value_normalized(glide.source.get_target());
    forget();
}

void ParameterGlides::forget()
{
    // any may stay true: the next step finds no glide and clears it.
    for (Glide& glide : glides) glide.id = -1;
}
