/*
 * Writes the MIDI assignments as an HTML page with one box for parameters and one for macros.
 * midiMappingToHtml holds the patch's lock while it gathers the rows as strings, then puts them
 * into tables and passes the boxes to html::page.
 */
#include "common/patch/patch.h"
#include "common/storage/storage.h"
#include "gui/editor/menus/html_page.h"
#include "gui/editor/menus/midi_controller_names.h"
#include "gui/editor/menus/reports.h"

using html::centred;

// Plain controllers appear as bare numbers, 74 as "74", since the column's heading says CC#. NRPN
// and RPN need their kind, so they use the label.
static std::string number_of(int controller)
{
    if (controller < 0) return "N/A";
    return controller < midi_controllers ? std::to_string(controller) : midi_controller_label(controller);
}

std::string midiMappingToHtml(const OvrinStorage& storage)
{
    const std::lock_guard lock(storage.patch_mutex);
    const OvrinPatch& patch = storage.get_patch();
    std::string parameters;
    // Parameters without a controller are left out, so the string can stay empty; a sentence then
    // takes the place of the table.
    for (int id = 0; id < MidiMapping::bindable_parameters; ++id) {
        const Parameter& parameter = *patch.param_ptr[std::size_t(id)];
        if (parameter.midictrl >= 0)
            parameters += "<tr>" + centred(number_of(parameter.midictrl)) +
                          html::cell(html::text(parameter.get_full_name())) + "</tr>\n";
    }
    std::string macros;
    // Every macro gets a row, with "N/A" if it has no controller. Macros count from 1 on the page
    // and from 0 in the arrays.
    for (int macro = 0; macro < n_macros; ++macro)
        macros += "<tr>" + centred(number_of(storage.controllers[macro])) +
                  centred(std::to_string(macro + 1)) +
                  html::cell(html::text(patch.custom_controller_label[macro])) + "</tr>\n";

    const std::string boxes =
        html::box(parameters.empty() ? "No parameter MIDI mappings present!\n"
                                     : "Individual parameter MIDI mappings\n<table>\n" +
                                           html::headings({"CC#", "Parameter"}) + parameters + "</table>\n") +
        html::box("Macro Assignments\n<table>\n" + html::headings({"CC#", "Macro", "Custom Name"}) + macros +
                  "</table>\n");
    return html::page("Ovrin MIDI Mapping", "",
                      {.cell_border = "#CDCED4", .cell_padding = "2pt 4px", .heading_padding = "4pt"}, boxes);
}
