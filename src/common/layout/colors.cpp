/*
 * Hands out colours by name from a built-in table. The first call to either public function builds
 * the program's one registry, which unpacks the table's numbers into a map sorted by name. From
 * then on both functions work on that map under its mutex and return copies, so callers hold
 * nothing that the lock protects. A name missing from the table isn't an error: it is entered as
 * red when first requested and is then treated like the others, which means that asking for a
 * colour can change what the full list contains.
 */
#include "common/layout/colors.h"

#include <cstdint>
#include <map>
#include <mutex>

namespace Ovrin::Skin
{
namespace
{
// A colour as written in the table: a literal's address and one number, so that the whole table
// can be constexpr. It needs no code at start-up and is ready even if a static object elsewhere
// asks for a colour before main begins.
struct Row
{
    // The key that callers must give, matched exactly, including case and dots. A slip on either
    // side brings no message: the caller gets red and the row it meant is not used.
    const char* name;
    // Red in the highest byte, then green, blue and, in the lowest, alpha. 0xFF9000FF is red 255,
    // green 144, blue 0, alpha 255; 0x000000CC is black with an alpha of 204. The alpha has to be
    // written out: a six-digit 0xFF9000 would be read as red 0, green 255, blue 144, alpha 0.
    std::uint32_t rgba;
};

// clang-format off
constexpr Row rows[] = {
    {"about.page.column.text",                         0xFF9000FF},
    {"about.page.hover.link",                          0x60C4FFFF},
    {"about.page.link",                                0x2D86FEFF},
    {"about.page.text",                                0xFFFFFFFF},
    {"dialog.background",                              0xCDCED4FF},
    {"dialog.border",                                  0x979797FF},
    {"dialog.button.background",                       0xE3E3E3FF},
    {"dialog.button.border",                           0x979797FF},
    {"dialog.button.hover.background",                 0xF1BB72FF},
    {"dialog.button.hover.border",                     0x979797FF},
    {"dialog.button.hover.text",                       0x000000FF},
    {"dialog.button.pressed.background",               0x804900FF},
    {"dialog.button.pressed.border",                   0x979797FF},
    {"dialog.button.pressed.text",                     0xFF9300FF},
    {"dialog.button.text",                             0x000000FF},
    {"dialog.checkbox.background",                     0xFFFFFFFF},
    {"dialog.checkbox.border",                         0x000000FF},
    {"dialog.checkbox.tick",                           0x000000FF},
    {"dialog.label.text",                              0x000000FF},
    {"dialog.label.text.error",                        0xFF0000FF},
    {"dialog.textfield.background",                    0xFFFFFFFF},
    {"dialog.textfield.border",                        0xA0A0A0FF},
    {"dialog.textfield.focus",                         0xAAAAE6FF},
    {"dialog.textfield.text",                          0x000000FF},
    {"dialog.titlebar.background",                     0x979797FF},
    {"dialog.titlebar.text",                           0xFFFFFFFF},
    {"editor.overlay.background",                      0x000000CC},
    {"effect.grid.border",                             0x000000FF},
    {"effect.grid.bypassed.background",                0x393B45FF},
    {"effect.grid.bypassed.background.hover",          0x60626CFF},
    {"effect.grid.bypassed.border",                    0x000000FF},
    {"effect.grid.bypassed.border.hover",              0x000000FF},
    {"effect.grid.bypassed.selected.background",       0x393B45FF},
    {"effect.grid.bypassed.selected.background.hover", 0x60626CFF},
    {"effect.grid.bypassed.selected.border",           0x000000FF},
    {"effect.grid.bypassed.selected.border.hover",     0x000000FF},
    {"effect.grid.bypassed.selected.text",             0xFFFFFFFF},
    {"effect.grid.bypassed.selected.text.hover",       0x979797FF},
    {"effect.grid.bypassed.text",                      0x979797FF},
    {"effect.grid.bypassed.text.hover",                0x979797FF},
    {"effect.grid.scene.background",                   0xFFFFFFFF},
    {"effect.grid.scene.border",                       0x000000FF},
    {"effect.grid.scene.text",                         0x000000FF},
    {"effect.grid.selected.background",                0xFFFFFFFF},
    {"effect.grid.selected.background.hover",          0xC0C0C0FF},
    {"effect.grid.selected.border",                    0x000000FF},
    {"effect.grid.selected.border.hover",              0x000000FF},
    {"effect.grid.selected.text",                      0x202020FF},
    {"effect.grid.selected.text.hover",                0x202020FF},
    {"effect.grid.unselected.background",              0x979797FF},
    {"effect.grid.unselected.background.hover",        0xC0C0C0FF},
    {"effect.grid.unselected.border",                  0x000000FF},
    {"effect.grid.unselected.border.hover",            0x000000FF},
    {"effect.grid.unselected.text",                    0xFFFFFFFF},
    {"effect.grid.unselected.text.hover",              0xFFFFFFFF},
    {"effect.label.presetname",                        0x000000FF},
    {"effect.label.separator",                         0x6A6A6AFF},
    {"effect.label.text",                              0x4C4C4CFF},
    {"effect.menu.text",                               0x000000FF},
    {"effect.menu.text.hover",                         0x000000FF},
    {"filtermenu.value",                               0xFF9A10FF},
    {"filtermenu.value.hover",                         0xFFFFFFFF},
    {"infowindow.background",                          0xFFFFFFFF},
    {"infowindow.border",                              0x000000FF},
    {"infowindow.text",                                0x000000FF},
    {"infowindow.text.modulation.negative",            0x000000FF},
    {"infowindow.text.modulation.positive",            0x000000FF},
    {"infowindow.text.modulation.value.negative",      0x000000FF},
    {"infowindow.text.modulation.value.positive",      0x000000FF},
    {"lfo.stepseq.background",                         0xFF9000FF},
    {"lfo.stepseq.button.arrow",                       0x000000FF},
    {"lfo.stepseq.button.arrow.hover",                 0x000000FF},
    {"lfo.stepseq.button.background",                  0xE3E3E3FF},
    {"lfo.stepseq.button.border",                      0x979797FF},
    {"lfo.stepseq.button.hover",                       0xF1BB72FF},
    {"lfo.stepseq.column.shadow",                      0x6D6D7DFF},
    {"lfo.stepseq.drag.line",                          0xDDDDFFFF},
    {"lfo.stepseq.envelope",                           0x6D6D7DFF},
    {"lfo.stepseq.loop.markers",                       0x123463FF},
    {"lfo.stepseq.loop.outside.step.primary",          0xDEDEDEFF},
    {"lfo.stepseq.loop.outside.step.secondary",        0xD0D0D0FF},
    {"lfo.stepseq.loop.step.primary",                  0xA9D0EFFF},
    {"lfo.stepseq.loop.step.secondary",                0x9ABFE0FF},
    {"lfo.stepseq.popup.background",                   0xFFFFFFFF},
    {"lfo.stepseq.popup.border",                       0x000000FF},
    {"lfo.stepseq.popup.text",                         0x000000FF},
    {"lfo.stepseq.step.fill",                          0x123463FF},
    {"lfo.stepseq.step.fill.deactivated",              0x2E86FFFF},
    {"lfo.stepseq.step.fill.outside",                  0x7F7F7FFF},
    {"lfo.stepseq.trigger.click",                      0x325483FF},
    {"lfo.stepseq.wave",                               0xFFFFFFFF},
    {"lfo.title.text",                                 0x000000C0},
    {"lfo.type.selected.background",                   0xFF9815FF},
    {"lfo.type.selected.text",                         0x000000FF},
    {"lfo.type.unselected.text",                       0x000000FF},
    {"lfo.waveform.background",                        0xFF9000FF},
    {"lfo.waveform.bounds",                            0xE08000FF},
    {"lfo.waveform.center",                            0xE08000FF},
    {"lfo.waveform.dots",                              0xC07000FF},
    {"lfo.waveform.envelope",                          0xB06000FF},
    {"lfo.waveform.ruler.text",                        0x000000FF},
    {"lfo.waveform.ruler.ticks",                       0x000000FF},
    {"lfo.waveform.ruler.ticks.extended",              0xE08000FF},
    {"lfo.waveform.ruler.ticks.small",                 0xB06000FF},
    {"lfo.waveform.wave",                              0x000000FF},
    {"lfo.waveform.wave.deactivated",                  0x00000060},
    {"lfo.waveform.wave.ghosted",                      0x00000060},
    {"menu.name",                                      0x000000FF},
    {"menu.name.deactivated",                          0xB4B4B4FF},
    {"menu.name.hover",                                0x3C1400FF},
    {"menu.value",                                     0x000000FF},
    {"menu.value.deactivated",                         0xB4B4B4FF},
    {"menu.value.hover",                               0x3C1400FF},
    {"modbutton.armed.fill",                           0x74AC48FF},
    {"modbutton.armed.frame",                          0xADFF6BFF},
    {"modbutton.armed.frame.hover",                    0xD0FFFFFF},
    {"modbutton.armed.text",                           0xADFF6BFF},
    {"modbutton.armed.text.hover",                     0xD0FFFFFF},
    {"modbutton.armed.text.usedmod.hover",             0x2E86FEFF},
    {"modbutton.macro.slider.background",              0x205DB0FF},
    {"modbutton.macro.slider.currentvalue",            0xFF9000FF},
    {"modbutton.macro.slider.fill",                    0x2E86FEFF},
    {"modbutton.selected.fill",                        0x2364C0FF},
    {"modbutton.selected.frame",                       0x2E86FEFF},
    {"modbutton.selected.frame.hover",                 0xC0EBFFFF},
    {"modbutton.selected.text",                        0x123463FF},
    {"modbutton.selected.text.hover",                  0xC0EBFFFF},
    {"modbutton.selected.text.usedmod.hover",          0x9AE15FFF},
    {"modbutton.selected.used.fill",                   0x2364C0FF},
    {"modbutton.selected.used.frame",                  0x90D8FFFF},
    {"modbutton.selected.used.frame.hover",            0xB9FFFFFF},
    {"modbutton.selected.used.text",                   0x90D8FFFF},
    {"modbutton.selected.used.text.hover",             0xB9FFFFFF},
    {"modbutton.selected.used.text.usedmod.hover",     0x9AE15FFF},
    {"modbutton.unused.fill",                          0x123463FF},
    {"modbutton.unused.frame",                         0x205DB0FF},
    {"modbutton.unused.frame.hover",                   0x90D8FFFF},
    {"modbutton.unused.text",                          0x2E86FEFF},
    {"modbutton.unused.text.hover",                    0x90D8FFFF},
    {"modbutton.used.fill",                            0x123463FF},
    {"modbutton.used.frame",                           0x40ADFFFF},
    {"modbutton.used.frame.hover",                     0xC0EBFFFF},
    {"modbutton.used.text",                            0x40ADFFFF},
    {"modbutton.used.text.hover",                      0xC0EBFFFF},
    {"modbutton.used.text.usedmod.hover",              0x9AE15FFF},
    {"msegeditor.axis.line",                           0xFFFFFF80},
    {"msegeditor.axis.text",                           0xB4B4B4FF},
    {"msegeditor.axis.text.secondary",                 0xB4B4B4C0},
    {"msegeditor.background",                          0x111111FF},
    {"msegeditor.curve",                               0xFFFFFFFF},
    {"msegeditor.curve.deformed",                      0x808080FF},
    {"msegeditor.curve.highlight",                     0xFF9000FF},
    {"msegeditor.fill.gradient.end",                   0xFF900010},
    {"msegeditor.fill.gradient.start",                 0xFF900080},
    {"msegeditor.grid.primary",                        0xFFFFFF80},
    {"msegeditor.grid.secondary.horizontal",           0xFFFFFF20},
    {"msegeditor.grid.secondary.vertical",             0xFFFFFF18},
    {"msegeditor.loop.marker",                         0xFF930090},
    {"msegeditor.loop.region.axis",                    0xFFFFFF30},
    {"msegeditor.loop.region.border",                  0xFF900090},
    {"msegeditor.loop.region.fill",                    0x202020FF},
    {"msegeditor.numberfield.text",                    0x000000FF},
    {"msegeditor.numberfield.text.hover",              0x000000FF},
    {"msegeditor.panel",                               0xCDCED4FF},
    {"msegeditor.panel.text",                          0x000000FF},
    {"numberfield.text",                               0x000000FF},
    {"numberfield.text.hover",                         0x000000FF},
    {"osc.line.bounds",                                0x464646FF},
    {"osc.line.center",                                0x5A5A5AFF},
    {"osc.type.text",                                  0xFF9E00FF},
    {"osc.type.text.hover",                            0xFFFFFFFF},
    {"osc.waveform",                                   0xFF9000FF},
    {"osc.waveform.animated",                          0xFFFFFFFF},
    {"osc.waveform.dots",                              0x404040FF},
    {"osc.wavename.background",                        0xFFA010FF},
    {"osc.wavename.background.hover",                  0xFFA010FF},
    {"osc.wavename.frame",                             0xFFA010FF},
    {"osc.wavename.frame.hover",                       0xFFA010FF},
    {"osc.wavename.text",                              0x000000FF},
    {"osc.wavename.text.hover",                        0xFFFFFFFF},
    {"patchbrowser.text",                              0x000000FF},
    {"scene.keytrackroot.text",                        0x000000FF},
    {"scene.keytrackroot.text.hover",                  0x000000FF},
    {"scene.pbrange.text",                             0xFF9300FF},
    {"scene.pbrange.text.hover",                       0xFFFFFFFF},
    {"scene.split_poly.text",                          0x000000FF},
    {"scene.split_poly.text.hover",                    0x000000FF},
    {"slider.dark.label",                              0x000000FF},
    {"slider.light.label",                             0xFFFFFFFF},
    {"slider.modulation.negative",                     0xADFF6BFF},
    {"slider.modulation.positive",                     0xADFF6BFF},
    {"vumeter.background",                             0x151515FF},
    {"vumeter.border",                                 0xCDCED4FF},
};
// clang-format on

struct Registry
{
    // Guards colors once the registry is built. Even a lookup needs it, since it may insert. A
    // std::mutex isn't recursive, so code that holds it must not call colorByName or getAllColors.
    std::mutex mutex;
    // Ordered by name, which also sets the order of getAllColors. After construction entries are
    // added but not removed or altered, so a name keeps the colour it got first, be it from the
    // table or the red of a failed lookup.
    std::map<std::string, Color> colors;

    // Runs inside the initialisation of the static in registry(), which the language gives to one
    // thread while others wait; that is why the map is filled without taking the mutex. It must
    // not call registry() itself, directly or through Color, as that would enter the same
    // initialisation again.
    Registry()
    {
        // Each byte is shifted to the bottom and cut out with 255; red needs no mask because
        // nothing is left above it. Shifts bind tighter than &, so they need no brackets.
        // 0x60C4FFFF gives 96, 196, 255 and 255. Assigning through [] means that of two rows with
        // the same name the later one would win; apart from that the order of the rows has no
        // effect.
        for (const auto& [name, rgba] : rows)
            colors[name] = {name, int(rgba >> 24), int(rgba >> 16 & 255), int(rgba >> 8 & 255),
                            int(rgba & 255)};
    }
};

// Returns the same object on each call, so the separate calls that fetch the mutex and the map in
// the functions below are sure to match. The reference comes without the lock: the caller has to
// take it before touching colors.
Registry& registry()
{
    // Built on the first call, not at program start, so static objects in other files can ask for
    // colours whatever the order in which files are initialised. Destruction at exit runs in
    // reverse order of construction: a static object completed before the registry outlives it,
    // and its destructor must not ask for a colour.
    static Registry instance;
    return instance;
}
}

// Finds a colour or, for an unknown name, enters red under that name and returns it, so a missing
// row shows up as a wrong colour and not as an exception. The name isn't checked in any way, and
// each new one stays in the map until the program ends; names made up at run time would make it
// grow.
Color Color::colorByName(const std::string& name)
{
    // Search and insertion have to be one step: without the lock, two threads asking for new names
    // could change the map at the same time. It is held until the returned copy has been made.
    std::lock_guard lock(registry().mutex);
    // try_emplace leaves an existing entry alone, so red can't replace a colour from the table.
    // Found or new, first points to the stored entry: "dialog.border" gives 151, 151, 151 with
    // alpha 255, an unknown name 255, 0, 0. The red one states no alpha and takes what Color
    // supplies for it.
    return registry().colors.try_emplace(name, Color{name, 255, 0, 0}).first->second;
}

// A snapshot in the order of the names, compared character by character, so "dialog.label.text"
// comes before "dialog.label.text.error". It includes the red entries left by failed lookups, so
// the list can grow between two calls: don't rely on its length matching the table or on a colour
// keeping its position.
std::vector<Color> Color::getAllColors()
{
    // Held for the whole walk, since an insertion by colorByName in another thread would otherwise
    // race with it.
    std::lock_guard lock(registry().mutex);
    std::vector<Color> colors;
    // The key can be dropped because the name was also passed to each colour when it was entered.
    for (const auto& [name, color] : registry().colors) colors.push_back(color);
    return colors;
}
}
