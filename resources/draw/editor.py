"""All images of the editor but its ground."""
from pictures import *
from sheets import *


# Sliders

def rail(left, top, right, bottom, moved, ground):
    """Thin; with a dot at both ends when something moves the value; thick when the selected source does."""
    if moved == 2:
        return rect(left, top, right, bottom, MOVED, 2) + rect(left + 1, top + 1, right - 1, bottom - 1, NAVY, 1)
    x, y = (left + right) / 2, (top + bottom) / 2
    if bottom - top > right - left:
        line, ends = rect(left + 1, top, right - 1, bottom, RAIL[ground], 1), ((x, top), (x, bottom))
    else:
        line, ends = rect(left, top + 1, right, bottom - 1, RAIL[ground], 1), ((left, y), (right, y))
    return line + "".join(circle(*end, 2.5, MOVED) for end in ends) * moved


def horizontal_tray(row, moved):
    """Rows are plain, two-sided and in semitones, on paper and then on slate."""
    ground, line = ("paper", RAIL["paper"]) if row < 3 else ("slate", "#A3A5B0")
    marks = ""
    if row % 3 == 1:
        marks = rect(65.5, 1, 66.5, 4, line)
    if row % 3 == 2:
        marks = "".join(rect(9.5 + 8 * i, 1 if i == 7 else 2.5, 10.5 + 8 * i, 4, line) for i in range(15))
    return marks + rail(9, 5, 123, 9, moved, ground)


def vertical_tray(row, moved):
    """Rows are plain, two-sided and short."""
    marks = rect(2, 36.5, 5, 37.5, RAIL["paper"]) + rect(11, 36.5, 14, 37.5, RAIL["paper"])
    return marks * (row == 1) + rail(6, 8, 10, 49 if row == 2 else 66, moved, "paper")


def caps(x, y, is_vertical, ring, tick):
    """For the value and for the depth, ringed in the tone of the ground, with a tick where they stand."""
    top, bottom = (y - 4, y + 4) if is_vertical else (y - 6, y + 3)  # over a label it stays above the words

    def cap(ring, body, tick):
        line = (x - 4, y - 1, x + 4, y + 1) if is_vertical else (x - 1, top + 1, x + 1, bottom - 1)
        return (rect(x - 8, top, x + 8, bottom, ring, 3) + rect(x - 7, top + 1, x + 7, bottom - 1, body, 2)
                + rect(*line, tick))
    return [cap(ring, SCREEN, tick), cap(ring if ring == WHITE else "#2B5A12", GREEN, SCREEN)] * 2


def beats(x, y, radius, apart):
    """Tempo sync: the tick stands between two beats."""
    return [circle(x - apart, y, radius, WHITE) + circle(x + apart, y, radius, WHITE)]


def add_sliders():
    add("SLIDER_HORIZ_BG", 133, 14, [horizontal_tray(row, moved) for row in range(6) for moved in range(3)], 3)
    add("SLIDER_VERT_BG", 16, 75, [vertical_tray(row, moved) for row in range(3) for moved in range(3)], 3)
    add("SLIDER_HORIZ_HANDLE", 28, 24, caps(11, 9, False, PAPER, ORANGE), 2, hover=caps(11, 9, False, WHITE, WHITE))
    add("SLIDER_VERT_HANDLE", 24, 28, caps(9, 11, True, PAPER, ORANGE), 2, hover=caps(9, 11, True, WHITE, WHITE))
    add("TEMPOSYNC_HORIZONTAL_OVERLAY", 28, 24, beats(11, 7.5, 1.25, 5))
    add("TEMPOSYNC_VERTICAL_OVERLAY", 24, 28, beats(9, 11, 1, 5.9))


# The window's head

def effects_in_use(k, place, colour):
    """Three squares: inserts, sends, global effects."""
    content = label((place[0], 14, place[2], 23), ("All FX", "No send", "Inserts", "Off")[k], 8, colour)
    for i, is_used in enumerate(((1, 1, 1), (1, 0, 1), (1, 0, 0), (0, 0, 0))[k]):
        left = (place[0] + place[2]) / 2 - 10.5 + 7.5 * i
        content += (rect(left, 5, left + 6, 11, colour, 1) if is_used
                    else rect(left + .5, 5.5, left + 5.5, 10.5, "none", .5, colour, 1, .75))
    return content


def add_head():
    add_choice("SCENE_SELECT", 40, 42, 2, 1, words(["A", "B"], 14, "Bold"), "paper")
    add_choice("SCENE_MODE", 40, 42, 4, 1, words(["Single", "Key split", "Ch. split", "Dual"], 8), "paper")
    add_choice("FX_GLOBAL_BYPASS", 135, 27, 1, 4, effects_in_use, "paper")
    add_choice("OSC_CHARACTER", 135, 12, 1, 3, words(["Warm", "Neutral", "Bright"], 8.5), "paper")
    for name, content in (("MPE_BUTTON", "MPE"), ("ZOOM_BUTTON", "Zoom"), ("TUNE_BUTTON", "Tune")):
        add_toggle(name, 31, 12, word(content, 8.5), "paper")

    def jog(colour):
        return triangle_aside(8, 6, colour, -1) + triangle_aside(24, 6, colour, 1)
    add_plate("PREVNEXT_JOG", 32, 12, jog, frames=2)
    warm, ink = WARM["paper"]
    SHEETS["PREVNEXT_JOG"].hover = [rect(x, 0, x + 16, 12, warm, PLATE_RADIUS) + triangle_aside(x + 8, 6, ink, side)
                                    for x, side in ((0, -1), (16, 1))]
    add_plate("STORE_PATCH", 37, 12, lambda colour: label((0, 0, 37, 12), "Store", 8.5, colour))
    add_plate("MAIN_MENU", 50, 15, lambda colour: label((0, 0, 50, 15), "Menu", 9, colour, "Bold"))
    add_plate("NUMFIELD_POLY_SPLIT", 43, 14)
    add_plate("NUMFIELD_KEYTRACK_ROOT", 43, 14)
    add_plate("NUMFIELD_PITCHBEND", 30, 13, box=(1, 0, 29, 13), dark=True)
    add("OVRIN_ICON", 15, 15, [mark(0, 0, 15)])
    add("VUMETER_BARS", 123, 13, [meter_bars(row) for row in range(3)])


def meter_bars(row):
    """Mono, stereo, and stereo for levels that are no sound."""
    content = ""
    for x in range(2, 121, 4):
        colour, width = (HOT, 4) if x > .7937 * 123 else (ORANGE, 3)  # above 0 dB without gaps
        for top, bottom in ((2, 6), (7, 11)) if row == 1 else ((3, 10),):
            content += rect(x, top, x + (width if row < 2 else 3), bottom, colour if row < 2 else MOVED)
    return content


# How the voice is wired

def add_voice():
    play_modes = ["Poly", "Mono", "Mono ST", "Mono FP", "Mono ST+FP", "Latch"]
    add_choice("OSC_SELECT", 75, 13, 1, 3, words(["1", "2", "3"], 9, "Bold"), "slate")
    add_choice("PLAY_MODE", 50, 47, 6, 1, words(play_modes, 7.5), "slate")
    add_picture_choice("OSC_FM_ROUTING", 134, 52, ["Off", "2>1", "3>2>1", "2>1<3"], 8.5, fm_routing)
    add_picture_choice("FILTER_CONFIG", 134, 52, "S1 S2 S3 D1 D2 St Rg Wd".split(), 8, filter_routing)
    add_toggle("OSC_KEYTRACK", 45, 9, word("Keytrack", 7.5), "slate")
    add_toggle("OSC_RETRIGGER", 45, 9, word("Retrigger", 7.5), "slate")


# How it sounds

def offset_icon(place, colour, is_on):
    x, y = (place[0] + place[2]) / 2, (place[1] + place[3]) / 2
    lines = ((-3, -2.5, 3, -2.5), (0, -5.5, 0, .5), (-3, 4, 3, 4))
    return "".join(polyline([(x + a, y + b), (x + c, y + d)], colour, LINE) for a, b, c, d in lines)


def link_icon(place, colour, is_on):
    x, y = (place[0] + place[2]) / 2, (place[1] + place[3]) / 2
    return "".join(rect(x - 2, top, x + 2, top + 6, "none", 2, colour, LINE) for top in (y - 5.5, y - .5))


def mixer_route(k):
    """To filter 1, to both, to filter 2."""
    left, right = ((0, 9), (0, 18), (9, 18))[k]
    content = rect(0, 2, 18, 11, TRACK["paper"], PLATE_RADIUS) + rect(left, 2, right, 11, SCREEN, PLATE_RADIUS)
    for i, name in enumerate("12"):
        colour = AMBER if left <= 9 * i < right else QUIET["paper"]
        content += label((9 * i, 2, 9 * i + 9, 11), name, 7.5, colour, "Bold")
    return content


def add_sound():
    octaves = words(["−3", "−2", "−1", "0", "+1", "+2", "+3"], 8)
    add_choice("OSC_OCTAVE", 96, 18, 1, 7, octaves, "paper", (4, 0, 94, 16))
    add_choice("SCENE_OCTAVE", 96, 18, 1, 7, octaves, "paper", (0, 0, 96, 16))
    add_plate("OSC_MENU", 49, 18, lambda colour: triangle_down(45, 8, colour, .7), (0, 0, 49, 16), dark=True)
    waveshapers = ["Off", "Soft", "Hard", "Asym", "Sine", "Digi"]
    add_choice("WAVESHAPER_MODE", 28, 51, 6, 1, words(waveshapers, 7.5), "paper")
    add_toggle("FILTER2_OFFSET", 12, 18, offset_icon, "paper", (0, 1, 12, 17))
    add_toggle("FILTER2_RESONANCE_LINK", 12, 18, link_icon, "paper", (0, 1, 12, 17))

    subtypes = [rect(0, 0, 12, 16, SCREEN, PLATE_RADIUS) + content for content in
                [rect(4, 7.5, 8, 8.5, AMBER)] + [label((0, 0, 12, 16), str(i), 8.5, AMBER) for i in range(1, 13)]]
    add("FILTER_SUBTYPE", 12, 18, subtypes, hover=whitened(subtypes))
    menu = [joined_plate(0, 1, 106, 17, "left") + triangle_down(98, 9, AMBER)]
    add("FILTER_MENU", 106, 17, menu, hover=whitened(menu))
    icons = [filter_icon(row, column) for row in range(6) for column in range(10)]
    add("FILTER_ICONS", 18, 18, icons, 10, hover=whitened(icons))

    # These lie closer than they are large.
    add_toggle("MIXER_MUTE", 22, 15, word("M", 7.5, "Bold"), "paper", (0, 2, 18, 11))
    add_toggle("MIXER_SOLO", 22, 15, word("S", 7.5, "Bold"), "paper", (0, 2, 18, 11))
    add("MIXER_OSC_ROUTING", 22, 15, [mixer_route(k) for k in range(3)],
        hover=[rect(.75, 2.75, 17.25, 10.25, "none", 1.5, WARM["paper"][0], 1.5)] * 3)

    add("ENV_SHAPE", 20, 16, envelope_shapes(ORANGE), hover=envelope_shapes(WHITE))
    add_choice("ENV_MODE", 34, 18, 2, 1, words(["Digital", "Analog"], 7.5), "paper")
    add_plate("MENU_AS_SLIDER", 133, 18, lambda colour: triangle_down(125, 8.5, colour), (0, 0, 133, 17))


# Effects

def add_effects():
    wires = [[(12, 6.5), (75.5, 6.5), (75.5, 46.5), (12, 46.5)], [(63, 26.5), (75.5, 26.5)],
             [(75.5, 16.5), (98.5, 16.5), (98.5, 36.5), (112, 36.5)]]
    grey = "#6A6C77"
    add("FX_GRID", 120, 53, ["".join(polyline(points, grey) for points in wires)
                             + polygon([(112, 33.5), (116.5, 36.5), (112, 39.5)], grey)])

    types = "– DLY RV1 PH ROT DIST EQ FRQ DYN CH VOC RV2 FL RM SD NEU GEQ RES TRN XCT ENS CMB NIM TAPE TM".split()
    looks = ((GREY, WHITE), (WHITE, "#202020"), (SLATE, GREY), (SLATE, WHITE), (SLATE, GREY), (SLATE, WHITE))
    add("FX_TYPE_ICONS", 17, 9, [rect(0, 0, 17, 9, ground) + label((0, 0, 17, 9), name, 6.5, colour, "Bold")
                                 for name in types for ground, colour in looks], 6)


# Modulators

def pencil_or_cross(place, colour, is_open):
    if is_open:
        return "".join(polyline(points, colour, 1.5) for points in (((3, 3), (8, 8)), ((8, 3), (3, 8))))
    return path("M3 8L3.4 6.2L7 2.6L8.4 4L4.8 7.6Z", colour)


def list_icon(place, colour, is_on):
    return "".join(rect(3, y, 10, y + 1, colour) for y in (3, 5, 7))


def add_modulators():
    add_choice("LFO_TRIGGER_MODE", 51, 39, 3, 1, words(["Freerun", "Keytrigger", "Random"], 8.5), "mist")
    add_toggle("LFO_UNIPOLAR", 51, 14, word("Unipolar", 8.5), "mist")
    add_choice("LFO_TYPE", 50, 75, 5, 2, lfo_shape, "mist")
    SHEETS["LFO_TYPE"].width, SHEETS["LFO_TYPE"].height = 51, 76  # the frames lie a pixel apart
    add_toggle("LFO_MSEG_EDIT", 11, 11, pencil_or_cross, "mist")
    add_toggle("LFO_PRESET_MENU", 13, 11, list_icon, "mist")
    add("MODSOURCE_SHOW_LFO", 14, 16, [circle(7, 7, 1.5, MOVED), triangle_aside(7, 7, ORANGE, 1)])
    add("MODSOURCE_BG", 76, 14, [rect(0, 0, 76, 14, NAVY)])


# The segment envelope editor

def node(is_bend, state):
    """A circle on the curve, a diamond for its bend: at rest, pointed at, dragged."""
    fill, ring = ((SCREEN, ORANGE), (ORANGE, WHITE), (WHITE, ORANGE))[state]
    if not is_bend:
        return circle(6.5, 6.5, 4, fill, ring, 1.5)
    return path("M6.5 2.5L10.5 6.5L6.5 10.5L2.5 6.5Z", fill, ring, LINE)


def add_segments():
    add("MSEG_NODES", 13, 13, [node(is_bend, state) for state in range(3) for is_bend in (False, True)], 2)
    add_choice("MSEG_MOVEMENT_MODE", 94, 14, 1, 3, words(["Single", "Shift", "Draw"], 8.5), "paper")
    add_choice("MSEG_LOOP_MODE", 94, 14, 1, 3, words(["Off", "Loop", "Gate"], 8.5), "paper")
    add_choice("MSEG_EDIT_MODE", 90, 14, 1, 2, words(["Envelope", "LFO"], 8.5), "paper")
    add_toggle("MSEG_HORIZONTAL_SNAP", 49, 14, word("Time", 8.5), "paper")
    add_toggle("MSEG_VERTICAL_SNAP", 49, 14, word("Value", 8.5), "paper")
    add_plate("MSEG_SNAPVALUE_NUMFIELD", 32, 12)


# Seldom seen

def add_others():
    left = (555 - 105 - text_width("Ovrin", 88, "Bold")) / 2
    add("ABOUT_BG", 555, 179, [rect(0, 0, 555, 179, SLATE, WINDOW_RADIUS) + mark(left, 51.5, 76)
                               + text(left + 105, 121, "Ovrin", 88, WHITE, "Bold")])

    def about_icons(ground, colour):
        whole = (0, 0, 36, 36)
        icons = [path("M13 12L7 18L13 24M23 12L29 18L23 24M20 10L16 26", "none", colour, 2),
                 *(label(whole, name, size, colour, "Bold") for name, size in (("VST3", 12), ("AU", 15), ("GPL", 13))),
                 path("M9 10H27V22H18L13 27V22H9Z", "none", colour, 2)]
        return [rect(1, 1, 35, 35, ground, WINDOW_RADIUS) + icon for icon in icons]
    add("ABOUT_LOGOS", 36, 36, about_icons(SLATE, WHITE) + about_icons(*WARM["paper"]), 5)
    add("MIDI_LEARN", 140, 26, [rect(0, 0, 140, 26, ORANGE) + circle(11, 12, 3.5, INK)
                                + text(21, 15.5, "MIDI learn", 10, INK, "Bold")])


def add_all():
    for group in (add_head, add_voice, add_sound, add_effects, add_modulators, add_sliders, add_segments, add_others):
        group()
