/*
 * Turns a constant table of the editor's default layout into Connector objects and looks them up.
 * Each row gives an id, a parent, a position and a Control, which small constexpr builders put
 * together from a component, a size, style bits and up to six property settings. The first lookup
 * by id, connection or component builds the Registry: it walks the rows once, has make_connector
 * turn each into a payload, and files the result by id and, where the row has one, by
 * non-parameter connection. The maps do not change after that, and lookups return copies.
 */
#include "common/layout/connectors.h"

#include "common/base/natural_order.h"
#include "common/layout/image_ids.h"
#include "common/parameters/control_style.h"

#include <algorithm>

namespace Ovrin::Skin
{
namespace
{
// One preset value of a property. Numbers and texts both end up as strings when make_connector
// copies them into the payload.
struct Setting
{
    // 0 marks a free slot in Control::settings. The ids in Component::Properties begin at 1001, so
    // none of them clashes with it.
    int property = 0;
    int number = 0;
    const char* text = nullptr; // in place of the number
};

// What stands at a place.
struct Control
{
    Component::Id component = Component::UNKNOWN;
    // -1 is what stays when a builder gives no size, as with slider and group; make_connector
    // passes it on unchanged.
    float w = -1, h = -1;
    // Bits from control_style joined with |, such as vertical | light; 0 has none of them set.
    int style = 0;
    // Filled from the front. choice uses four slots, which leaves room for two more, and osc_menu
    // uses all six.
    Setting settings[6] = {};

    // Returns a changed copy, so a shared constant such as split_point can be extended without
    // affecting the rows that use it.
    constexpr Control with(Setting setting) const
    {
        // The first slot with property 0 takes the setting, so one must be free. The controls here
        // are constexpr, so a seventh setting stops the build. A property given twice takes two
        // slots, and the later one wins when make_connector assigns them in order.
        Control control = *this;
        *std::ranges::find(control.settings, 0, &Setting::property) = setting;
        return control;
    }
    // Reaches the payload as the text "0", since only the number is given.
    constexpr Control undraggable() const { return with({Component::DRAGGABLE_HSWITCH, 0}); }
    // Leaves FRAMES as it is. The envelope shape switches share the image ENV_SHAPE and have 3
    // frames each: attack sets no offset, decay starts at frame 3 and release at frame 6.
    constexpr Control from_frame(int frame) const { return with({Component::FRAME_OFFSET, frame}); }
};

using enum control_style::Bits;

// Sets neither size nor image, so sliders differ here only in their style bits. The fx.param rows
// give no bits at all.
constexpr Control slider(int style = 0)
{
    return {Component::COvrinSlider, -1, -1, style};
}
// Adds no settings, so a row that uses it directly, such as filter.type_1, reaches the payload
// without properties.
constexpr Control sized(Component::Id component, float w, float h)
{
    return {component, w, h};
}
// With no arguments both sizes stay at -1, as for controls.modulation.panel.
constexpr Control custom(float w = -1, float h = -1)
{
    return {Component::CUSTOM, w, h};
}

// The image goes into the number of the setting, so the payload holds its id in decimal digits and
// not a resource name.
constexpr Control picture(Component::Id component, ImageId image, float w, float h)
{
    return sized(component, w, h).with({Component::BACKGROUND, image});
}

// Sets only the image, because CSwitchControl lists no property for frames, rows or columns.
constexpr Control button(ImageId image, float w, float h)
{
    return picture(Component::CSwitchControl, image, w, h);
}

// FRAMES counts the positions of one set: filter.config with 1 row and 8 columns gets 8, and
// scene.playmode with 6 rows and 1 column gets 6. Further sets in the same image are reached with
// from_frame and are not counted.
constexpr Control choice(ImageId image, float w, float h, int rows, int columns)
{
    return picture(Component::CHSwitch2, image, w, h)
        .with({Component::FRAMES, rows * columns})
        .with({Component::ROWS, rows})
        .with({Component::COLUMNS, columns});
}

// The colors are passed as names, and the 0 before each is not read because a text is given. Only
// the pointers are stored, so pass string literals or other text that lives as long as the table.
constexpr Control number(ImageId image, float w, float h, const char* color, const char* hover_color)
{
    return picture(Component::CNumberField, image, w, h)
        .with({Component::TEXT_COLOR, 0, color})
        .with({Component::TEXT_HOVER_COLOR, 0, hover_color});
}

// Has no size, image or settings of its own. Its purpose in the table is to be named as the parent
// of other rows.
constexpr Control group = {Component::GROUP};
// Shared by the rows for the category, the patch and the effect preset; what tells those apart is
// the connection in the row, not the control.
constexpr Control jog = choice(PREVNEXT_JOG, 32, 12, 1, 2).undraggable();
// This and the next two are the same for each mixer channel, so a change here reaches all the
// channels at once. The channels differ only in position.
constexpr Control mute = button(MIXER_MUTE, 22, 15);
constexpr Control solo = button(MIXER_SOLO, 22, 15);
constexpr Control route = choice(MIXER_OSC_ROUTING, 22, 15, 1, 3);
// The control mode is a number from the ctrl_mode list that the help text of the property names.
constexpr Control key_root =
    number(NUMFIELD_KEYTRACK_ROOT, 43, 14, "scene.keytrackroot.text", "scene.keytrackroot.text.hover")
        .with({Component::NUMBERFIELD_CONTROLMODE, 2});
// Used for both scene.pbrange_dn and scene.pbrange_up, so the two stay alike.
constexpr Control bend_range =
    number(NUMFIELD_PITCHBEND, 30, 13, "scene.pbrange.text", "scene.pbrange.text.hover")
        .with({Component::NUMBERFIELD_CONTROLMODE, 14});
// Sets no control mode. polyphony is derived from it, so a new image, size or color here changes
// scene.polylimit as well as scene.splitpoint.
constexpr Control split_point =
    number(NUMFIELD_POLY_SPLIT, 43, 14, "scene.split_poly.text", "scene.split_poly.text.hover");
constexpr Control polyphony = split_point.with({Component::NUMBERFIELD_CONTROLMODE, 35});
// Fills all six slots, so another setting here needs a larger Control::settings. Font style,
// capitals and alignment are given as text, and the 0 in front of them is not read.
constexpr Control osc_menu = sized(Component::COSCMenu, 49, 18)
                                 .with({Component::FONT_SIZE, 8})
                                 .with({Component::FONT_STYLE, 0, "bold"})
                                 .with({Component::TEXT_ALL_CAPS, 0, "true"})
                                 .with({Component::TEXT_ALIGN, 0, "center"})
                                 .with({Component::TEXT_HOFFSET, -2})
                                 .with({Component::TEXT_VOFFSET, -1});

// One place in the default layout. The rows may stand in any order: aeg.attack comes before its
// parent aeg.panel, which works because a parent is only named here and not looked up while the
// registry is built.
struct Row
{
    // Must be unique. The Registry keeps the first of two rows with the same id, while
    // allConnectorIDs would list that id twice.
    const char* id;
    // The id of a group row, or empty for a place without a parent.
    const char* parent;
    // Handed on as written, without adding the position of the parent: aeg.attack keeps 0, 34
    // although aeg.panel stands at 609, 267.
    float x, y;
    // Held by value, so each row has its own copy even where several name the same constant.
    Control control;
    // Rows that leave this at none can be found by id but not by connection. Use any other value
    // in one row only, as the Registry ignores a second one.
    Connector::NonParameterConnection connection = Connector::none;
};

// clang-format off
constexpr Row rows[] = {
    {"aeg.attack",                  "aeg.panel",               0,  34, slider(vertical | light)},
    {"aeg.attack_shape",            "aeg.panel",               4,   1, choice(ENV_SHAPE, 20, 16, 1, 3)},
    {"aeg.decay",                   "aeg.panel",              20,  34, slider(vertical | light)},
    {"aeg.decay_shape",             "aeg.panel",              24,   1, choice(ENV_SHAPE, 20, 16, 1, 3).from_frame(3)},
    {"aeg.mode",                    "aeg.panel",              93,   0, choice(ENV_MODE, 34, 18, 2, 1)},
    {"aeg.panel",                   "",                      609, 267, group},
    {"aeg.release",                 "aeg.panel",              60,  34, slider(vertical | light)},
    {"aeg.release_shape",           "aeg.panel",              65,   1, choice(ENV_SHAPE, 20, 16, 1, 3).from_frame(6)},
    {"aeg.sustain",                 "aeg.panel",              40,  34, slider(vertical | light)},
    {"controls.category.prevnext",  "",                      157,  42, jog, Connector::category_jog},
    {"controls.modulation.panel",   "",                        2, 402, custom()},
    {"controls.ovrin_menu",         "",                      844, 550, picture(Component::CHSwitch2, MAIN_MENU, 50, 15).undraggable(), Connector::main_menu},
    {"controls.patch.prevnext",     "",                      246,  42, jog, Connector::patch_jog},
    {"controls.patch.store",        "",                      510,  42, choice(STORE_PATCH, 37, 12, 1, 1).undraggable(), Connector::store_patch},
    {"controls.patch.store.window", "",                      157,  57, custom(390, 143), Connector::store_patch_dialog},
    {"controls.patch_browser",      "",                      157,  12, custom(390, 28), Connector::patch_browser},
    {"controls.status.mpe",         "controls.status.panel",   0,   0, button(MPE_BUTTON, 31, 12), Connector::mpe_status},
    {"controls.status.panel",       "",                      562,  12, group},
    {"controls.status.tune",        "controls.status.panel",   0,  15, button(TUNE_BUTTON, 31, 12), Connector::tuning_status},
    {"controls.status.zoom",        "controls.status.panel",   0,  30, button(ZOOM_BUTTON, 31, 12), Connector::zoom_status},
    {"controls.vu_meter",           "",                      763,  15, sized(Component::CVuMeter, 123, 13), Connector::vu_meter},
    {"feg.attack",                  "feg.panel",               0,  34, slider(vertical | light)},
    {"feg.attack_shape",            "feg.panel",               4,   1, choice(ENV_SHAPE, 20, 16, 1, 3)},
    {"feg.decay",                   "feg.panel",              20,  34, slider(vertical | light)},
    {"feg.decay_shape",             "feg.panel",              24,   1, choice(ENV_SHAPE, 20, 16, 1, 3).from_frame(3)},
    {"feg.mode",                    "feg.panel",              93,   0, choice(ENV_MODE, 34, 18, 2, 1)},
    {"feg.panel",                   "",                      459, 267, group},
    {"feg.release",                 "feg.panel",              60,  34, slider(vertical | light)},
    {"feg.release_shape",           "feg.panel",              65,   1, choice(ENV_SHAPE, 20, 16, 1, 3).from_frame(6)},
    {"feg.sustain",                 "feg.panel",              40,  34, slider(vertical | light)},
    {"filter.balance",              "",                      456, 224, slider(horizontal)},
    {"filter.config",               "",                      455,  83, choice(FILTER_CONFIG, 134, 52, 1, 8)},
    {"filter.cutoff_1",             "",                      306, 212, slider(horizontal)},
    {"filter.cutoff_2",             "",                      600, 212, slider(horizontal)},
    {"filter.envmod_1",             "",                      549, 301, slider(vertical | light)},
    {"filter.envmod_2",             "",                      569, 301, slider(vertical | light)},
    {"filter.f2_link_resonance",    "",                      734, 239, button(FILTER2_RESONANCE_LINK, 12, 18)},
    {"filter.f2_offset_mode",       "",                      734, 217, button(FILTER2_OFFSET, 12, 18)},
    {"filter.feedback",             "",                      457, 152, slider(horizontal | light)},
    {"filter.highpass",             "",                      354, 301, slider(vertical | light)},
    {"filter.keytrack_1",           "",                      309, 301, slider(vertical | light)},
    {"filter.keytrack_2",           "",                      329, 301, slider(vertical | light)},
    {"filter.resonance_1",          "",                      306, 234, slider(horizontal)},
    {"filter.resonance_2",          "",                      600, 234, slider(horizontal)},
    {"filter.subtype_1",            "",                      432, 194, button(FILTER_SUBTYPE, 12, 18)},
    {"filter.subtype_2",            "",                      732, 194, button(FILTER_SUBTYPE, 12, 18)},
    {"filter.type_1",               "",                      305, 191, sized(Component::FilterSelector, 124, 21)},
    {"filter.type_2",               "",                      605, 191, sized(Component::FilterSelector, 124, 21)},
    {"filter.waveshaper_drive",     "",                      419, 301, slider(vertical | light)},
    {"filter.waveshaper_type",      "",                      388, 311, choice(WAVESHAPER_MODE, 28, 51, 6, 1)},
    {"fx.param.panel",              "",                      759, 224, group},
    {"fx.param_1",                  "fx.param.panel",          0,   0, slider()},
    {"fx.param_2",                  "fx.param.panel",          0,  20, slider()},
    {"fx.param_3",                  "fx.param.panel",          0,  40, slider()},
    {"fx.param_4",                  "fx.param.panel",          0,  60, slider()},
    {"fx.param_5",                  "fx.param.panel",          0,  80, slider()},
    {"fx.param_6",                  "fx.param.panel",          0, 100, slider()},
    {"fx.param_7",                  "fx.param.panel",          0, 120, slider()},
    {"fx.param_8",                  "fx.param.panel",          0, 140, slider()},
    {"fx.param_9",                  "fx.param.panel",          0, 160, slider()},
    {"fx.param_10",                 "fx.param.panel",          0, 180, slider()},
    {"fx.param_11",                 "fx.param.panel",          0, 200, slider()},
    {"fx.param_12",                 "fx.param.panel",          0, 220, slider()},
    {"fx.preset.name",              "",                      762, 212, custom(95, 12), Connector::fx_preset_name},
    {"fx.preset.prevnext",          "",                      860, 212, jog, Connector::fx_preset_jog},
    {"fx.selector",                 "",                      766,  78, custom(120, 53), Connector::effect_settings},
    {"fx.type",                     "",                      761, 194, sized(Component::CFXMenu, 133, 18)},
    {"global.active_scene",         "",                        7,  12, choice(SCENE_SELECT, 40, 42, 2, 1)},
    {"global.character",            "",                      607,  42, choice(OSC_CHARACTER, 135, 12, 1, 3)},
    {"global.fx1_return",           "",                      759, 141, slider()},
    {"global.fx2_return",           "",                      759, 162, slider()},
    {"global.fx_bypass",            "",                      607,  12, choice(FX_GLOBAL_BYPASS, 135, 27, 1, 4)},
    {"global.fx_disable",           "",                        0,   0, slider()},
    {"global.scene_mode",           "",                       54,  12, choice(SCENE_MODE, 40, 42, 4, 1)},
    {"global.volume",               "",                      756,  29, slider()},
    {"lfo.amplitude",               "lfo.main.panel",          0,  63, slider(horizontal)},
    {"lfo.attack",                  "lfo.envelope.panel",     20,   0, slider()},
    {"lfo.decay",                   "lfo.envelope.panel",     60,   0, slider()},
    {"lfo.deform",                  "lfo.main.panel",          0,  42, slider(horizontal)},
    {"lfo.delay",                   "lfo.envelope.panel",      0,   0, slider()},
    {"lfo.envelope.panel",          "",                      616, 493, group},
    {"lfo.hold",                    "lfo.envelope.panel",     40,   0, slider()},
    {"lfo.main.panel",              "",                       28, 478, group},
    {"lfo.mseg_editor",             "",                      597, 484, button(LFO_MSEG_EDIT, 11, 11), Connector::mseg_editor_button},
    {"lfo.phase",                   "lfo.main.panel",          0,  21, slider(horizontal)},
    {"lfo.presets",                 "",                        6, 484, button(LFO_PRESET_MENU, 13, 11), Connector::lfo_presets},
    {"lfo.rate",                    "lfo.main.panel",          0,   0, slider(horizontal)},
    {"lfo.release",                 "lfo.envelope.panel",    100,   0, slider()},
    {"lfo.shape",                   "",                      235, 480, sized(Component::CLFOGui, 359, 84)},
    {"lfo.sustain",                 "lfo.envelope.panel",     80,   0, slider()},
    {"lfo.title",                   "",                        6, 489, custom(11, 83), Connector::lfo_title},
    {"lfo.trigger_mode",            "",                      172, 484, choice(LFO_TRIGGER_MODE, 51, 39, 3, 1)},
    {"lfo.unipolar",                "",                      172, 546, button(LFO_UNIPOLAR, 51, 14)},
    {"mixer.level_noise",           "mixer.panel",           100,  38, slider(vertical | light)},
    {"mixer.level_o1",              "mixer.panel",             0,  38, slider(vertical | light)},
    {"mixer.level_o2",              "mixer.panel",            20,  38, slider(vertical | light)},
    {"mixer.level_o3",              "mixer.panel",            40,  38, slider(vertical | light)},
    {"mixer.level_prefiltergain",   "mixer.panel",           120,  37, slider(vertical | light)},
    {"mixer.level_ring12",          "mixer.panel",            60,  38, slider(vertical | light)},
    {"mixer.level_ring23",          "mixer.panel",            80,  38, slider(vertical | light)},
    {"mixer.mute_noise",            "mixer.panel",           101,   0, mute},
    {"mixer.mute_o1",               "mixer.panel",             1,   0, mute},
    {"mixer.mute_o2",               "mixer.panel",            21,   0, mute},
    {"mixer.mute_o3",               "mixer.panel",            41,   0, mute},
    {"mixer.mute_ring12",           "mixer.panel",            61,   0, mute},
    {"mixer.mute_ring23",           "mixer.panel",            81,   0, mute},
    {"mixer.panel",                 "",                      154, 263, group},
    {"mixer.route_noise",           "mixer.panel",           101,  22, route},
    {"mixer.route_o1",              "mixer.panel",             1,  22, route},
    {"mixer.route_o2",              "mixer.panel",            21,  22, route},
    {"mixer.route_o3",              "mixer.panel",            41,  22, route},
    {"mixer.route_ring12",          "mixer.panel",            61,  22, route},
    {"mixer.route_ring23",          "mixer.panel",            81,  22, route},
    {"mixer.solo_noise",            "mixer.panel",           101,  11, solo},
    {"mixer.solo_o1",               "mixer.panel",             1,  11, solo},
    {"mixer.solo_o2",               "mixer.panel",            21,  11, solo},
    {"mixer.solo_o3",               "mixer.panel",            41,  11, solo},
    {"mixer.solo_ring12",           "mixer.panel",            61,  11, solo},
    {"mixer.solo_ring23",           "mixer.panel",            81,  11, solo},
    {"msegeditor.window",           "",                        0,  57, custom(750, 365), Connector::mseg_editor},
    {"osc.display",                 "",                        4,  81, custom(141, 99), Connector::osc_display},
    {"osc.keytrack",                "",                        4, 180, button(OSC_KEYTRACK, 45, 9)},
    {"osc.octave",                  "",                        0, 194, choice(OSC_OCTAVE, 96, 18, 1, 7)},
    {"osc.param.panel",             "",                        6, 212, group},
    {"osc.param_1",                 "osc.param.panel",         0,  22, slider(horizontal)},
    {"osc.param_2",                 "osc.param.panel",         0,  44, slider(horizontal)},
    {"osc.param_3",                 "osc.param.panel",         0,  66, slider(horizontal)},
    {"osc.param_4",                 "osc.param.panel",         0,  88, slider(horizontal)},
    {"osc.param_5",                 "osc.param.panel",         0, 110, slider(horizontal)},
    {"osc.param_6",                 "osc.param.panel",         0, 132, slider(horizontal)},
    {"osc.param_7",                 "osc.param.panel",         0, 154, slider(horizontal)},
    {"osc.pitch",                   "osc.param.panel",         0,   0, slider(horizontal)},
    {"osc.retrigger",               "",                       51, 180, button(OSC_RETRIGGER, 45, 9)},
    {"osc.select",                  "",                       66,  69, choice(OSC_SELECT, 75, 13, 1, 3), Connector::osc_selector},
    {"osc.type",                    "",                       96, 194, osc_menu},
    {"scene.drift",                 "",                      156, 141, slider(horizontal | light)},
    {"scene.fmdepth",               "",                      306, 152, slider(horizontal | light)},
    {"scene.fmrouting",             "",                      309,  83, choice(OSC_FM_ROUTING, 134, 52, 1, 4)},
    {"scene.gain",                  "",                      719, 301, slider(vertical | light)},
    {"scene.keytrack_root",         "",                      311, 266, key_root},
    {"scene.noise_color",           "",                      156, 162, slider(horizontal | light)},
    {"scene.octave",                "",                      202, 194, choice(SCENE_OCTAVE, 96, 18, 1, 7)},
    {"scene.output.panel",          "",                      606,  78, group},
    {"scene.pan",                   "scene.output.panel",      0,  21, slider(horizontal | light)},
    {"scene.pbrange_dn",            "",                      159, 110, bend_range},
    {"scene.pbrange_up",            "",                      187, 110, bend_range},
    {"scene.pitch",                 "",                      156, 212, slider(horizontal)},
    {"scene.playmode",              "",                      239,  87, choice(PLAY_MODE, 50, 47, 6, 1)},
    {"scene.polylimit",             "",                      100,  41, polyphony},
    {"scene.portamento",            "",                      156, 234, slider(horizontal)},
    {"scene.send_fx_1",             "scene.output.panel",      0,  63, slider(horizontal | light)},
    {"scene.send_fx_2",             "scene.output.panel",      0,  84, slider(horizontal | light)},
    {"scene.splitpoint",            "",                      100,  11, split_point},
    {"scene.velocity_sensitivity",  "",                      699, 301, slider(vertical | light)},
    {"scene.volume",                "scene.output.panel",      0,   0, slider(horizontal | light)},
    {"scene.width",                 "scene.output.panel",      0,  42, slider(horizontal | light)},
};
// clang-format on

Connector make_connector(const Row& row)
{
    // Copies the constant row into a payload on the heap, turning ids and settings into strings.
    // This runs once for each row, while the Registry is being built.
    const Control& control = row.control;
    auto payload = std::make_shared<Connector::Payload>();
    payload->id = row.id;
    payload->parentId = row.parent;
    payload->x = row.x;
    payload->y = row.y;
    payload->w = control.w;
    payload->h = control.h;
    payload->styleFlags = control.style;
    // The id becomes a Component here, which is what lets connectorsOfComponent compare it
    // directly with the one it is given.
    payload->defaultComponent = Component::componentById(control.component);
    // Free slots are skipped by their property 0. A text wins over the number, so TEXT_ALIGN of
    // osc_menu becomes "center" and its TEXT_HOFFSET becomes "-2". For aeg.decay_shape the result
    // is the image id under BACKGROUND, FRAMES "3", ROWS "1", COLUMNS "3" and FRAME_OFFSET "3".
    for (const Setting& setting : control.settings)
        if (setting.property)
            payload->properties[setting.property] =
                setting.text ? setting.text : std::to_string(setting.number);
    return {payload};
}

// Indexes the rows by id and by connection. The one instance is const, so both maps are filled in
// the constructor and only read later.
struct Registry
{
    // Holds a connector for each id. The order of iteration is unspecified, which shows in the
    // result of connectorsOfComponent.
    std::unordered_map<std::string, Connector> by_id;
    // Keyed by the enum value as an int, so that it can be searched with the plain number callers
    // pass.
    std::unordered_map<int, Connector> by_connection;

    Registry()
    {
        for (const Row& row : rows) {
            // emplace returns the entry for this id, whether new or already there, so the second
            // map receives a copy of what the first one holds. For a repeated id that is the
            // connector of the earlier row.
            const Connector connector = by_id.emplace(row.id, make_connector(row)).first->second;
            // Rows without a connection must stay out. Otherwise the first of them, aeg.attack,
            // would be filed under none and returned when someone looks that up.
            if (row.connection != Connector::none) by_connection.emplace(row.connection, connector);
        }
    }
};

// Builds the Registry on the first call and not at program start, so a lookup from another static
// initialiser works too. If several threads arrive together, the language lets one build it while
// the others wait.
const Registry& registry()
{
    static const Registry instance;
    return instance;
}

// Serves both maps. It returns a copy, so callers hold no reference into the registry, and an
// unknown key gives a default Connector instead of an error.
template <class Map, class Key> Connector find(const Map& connectors, const Key& key)
{
    const auto found = connectors.find(key);
    return found == connectors.end() ? Connector{} : found->second;
}
}

// The id has to match a row exactly, case included: "osc.pitch" finds its row, while "Osc.Pitch"
// gives a default Connector.
Connector Connector::connectorByID(const std::string& id)
{
    return find(registry().by_id, id);
}

// Takes a NonParameterConnection value as an int. A number that no row carries, none among them,
// gives a default Connector.
Connector Connector::connectorByNonParameterConnection(int number)
{
    return find(registry().by_connection, number);
}

// Reads the rows directly and does not need the Registry. Groups are listed along with the
// controls.
std::vector<std::string> Connector::allConnectorIDs()
{
    std::vector<std::string> ids;
    for (const Row& row : rows) ids.push_back(row.id);
    // Natural order counts a run of digits as one number, so fx.param_2 comes before fx.param_10;
    // plain string order would swap them. The test is strictly below 0 because sort needs equal
    // ids to count as not less.
    std::ranges::sort(ids, [](const std::string& a, const std::string& b) {
        return natural_order_compare_nocase(a.c_str(), b.c_str()) < 0;
    });
    return ids;
}

// Goes through all connectors, as there is no index by component. The result follows the order of
// the hash map, so sort it where order matters. A component that no row uses, such as UNKNOWN,
// LABEL or a default one, gives an empty list.
std::vector<Connector> Connector::connectorsOfComponent(const Component& component)
{
    std::vector<Connector> connectors;
    for (const auto& [id, connector] : registry().by_id)
        if (connector.payload->defaultComponent == component) connectors.push_back(connector);
    return connectors;
}
}
