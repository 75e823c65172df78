/*
 * Turns the names of images, as text, into the numbers that code uses for them. The map is built
 * anew from a fixed table at each call and returned by value, so whoever looks up many names does
 * well to keep it. The constructor of OvrinBitmaps goes through the pairs and makes a bitmap for
 * each number.
 */
#include "common/layout/image_ids.h"
#include "gui/skin/skin.h"

std::unordered_map<std::string, int> Ovrin::UI::Skin::buildImageStringToIdMap()
{
    using namespace Ovrin::Skin;
// The # takes the name as it is spelled, so text and number can't drift apart: NAMED(MAIN_BG)
// becomes the text "MAIN_BG" with the value of MAIN_BG. A name that isn't declared doesn't
// compile.
#define NAMED(id)                                                                                            \
    {                                                                                                        \
#id, id                                                                                              \
    }
    // The order of the rows has no effect, as the map keeps none. Letter case matters: "main_bg"
    // finds nothing.
    return {
        NAMED(MAIN_BG),
        NAMED(SLIDER_VERT_BG),
        NAMED(FILTER_CONFIG),
        NAMED(SCENE_SELECT),
        NAMED(SCENE_MODE),
        NAMED(OSC_OCTAVE),
        NAMED(SCENE_OCTAVE),
        NAMED(OSC_MENU),
        NAMED(WAVESHAPER_MODE),
        NAMED(FILTER2_OFFSET),
        NAMED(OSC_SELECT),
        NAMED(PLAY_MODE),
        NAMED(MODSOURCE_BG),
        NAMED(OSC_KEYTRACK),
        NAMED(OSC_RETRIGGER),
        NAMED(MIXER_SOLO),
        NAMED(MIXER_MUTE),
        NAMED(FX_TYPE_ICONS),
        NAMED(FX_GRID),
        NAMED(FILTER2_RESONANCE_LINK),
        NAMED(MIXER_OSC_ROUTING),
        NAMED(FX_GLOBAL_BYPASS),
        NAMED(ENV_SHAPE),
        NAMED(LFO_TRIGGER_MODE),
        NAMED(STORE_PATCH),
        NAMED(PREVNEXT_JOG),
        NAMED(OSC_FM_ROUTING),
        NAMED(LFO_UNIPOLAR),
        NAMED(SLIDER_HORIZ_HANDLE),
        NAMED(SLIDER_HORIZ_BG),
        NAMED(SLIDER_VERT_HANDLE),
        NAMED(ABOUT_BG),
        NAMED(FILTER_SUBTYPE),
        NAMED(OSC_CHARACTER),
        NAMED(ENV_MODE),
        NAMED(MAIN_MENU),
        NAMED(LFO_TYPE),
        NAMED(MENU_AS_SLIDER),
        NAMED(FILTER_MENU),
        NAMED(FILTER_ICONS),
        NAMED(OVRIN_ICON),
        NAMED(MPE_BUTTON),
        NAMED(ZOOM_BUTTON),
        NAMED(TUNE_BUTTON),
        NAMED(NUMFIELD_POLY_SPLIT),
        NAMED(NUMFIELD_PITCHBEND),
        NAMED(NUMFIELD_KEYTRACK_ROOT),
        NAMED(LFO_MSEG_EDIT),
        NAMED(LFO_PRESET_MENU),
        NAMED(MODSOURCE_SHOW_LFO),
        NAMED(ABOUT_LOGOS),
        NAMED(VUMETER_BARS),
        NAMED(MIDI_LEARN),
        NAMED(MSEG_NODES),
        NAMED(MSEG_MOVEMENT_MODE),
        NAMED(MSEG_VERTICAL_SNAP),
        NAMED(MSEG_HORIZONTAL_SNAP),
        NAMED(MSEG_LOOP_MODE),
        NAMED(MSEG_SNAPVALUE_NUMFIELD),
        NAMED(MSEG_EDIT_MODE),
    };
#undef NAMED
}
