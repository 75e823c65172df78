"""Little curves and diagrams."""
import math

from shapes import *
from sheets import joined_plate
from style import *

# Curves

SHAPES = {  # across and up, from 0 to 1
    "triangle": [(0, .5), (.25, 1), (.75, 0), (1, .5)],
    "square": [(0, 0), (0, 1), (.5, 1), (.5, 0), (1, 0), (1, 1)],
    "sawtooth": [(0, 0), (0, 1), (.5, 0), (.5, 1), (1, 0)],
    "noise": [(0, .4), (.1, .8), (.2, .3), (.3, 1), (.42, .1), (.52, .7), (.62, 0), (.74, .9), (.85, .25), (1, .6)],
    "hold": [(0, .3), (.22, .3), (.22, .9), (.45, .9), (.45, 0), (.7, 0), (.7, .65), (1, .65)],
    "envelope": [(0, 0), (.2, 1), (.45, .5), (.75, .5), (1, 0)],
    "mseg": [(0, 0), (.3, 1), (.62, .25), (1, .75)],
    "sine": [(i / 24, .5 + math.sin(i / 12 * math.pi) / 2) for i in range(25)],
}
LFO_SHAPES = "sine triangle square sawtooth noise hold envelope steps mseg function".split()


def curve(shape, left, top, right, bottom):
    return [(left + x * (right - left), bottom - y * (bottom - top)) for x, y in SHAPES[shape]]


def lfo_shape(k, place, colour):
    shape = LFO_SHAPES[k]
    x, y = (place[0] + place[2]) / 2, (place[1] + place[3]) / 2
    if shape == "steps":
        return "".join(rect(x - 7.5 + 4 * i, y + 3.5 - step, x - 4.5 + 4 * i, y + 3.5, colour)
                       for i, step in enumerate((3, 7, 2, 5)))
    if shape == "function":
        return text(x, y + 2.8, "f(x)", 9, colour, "Bold Italic", "centre")
    points = curve(shape, x - 8, y - 3.5, x + 8, y + 3.5)
    nodes = points if shape == "mseg" else []
    return polyline(points, colour, LINE, "round") + "".join(circle(*point, 1.5, colour) for point in nodes)


# The switches of an envelope's shapes and the line between them make one curve over its sliders.

SUSTAIN = .55
ENVELOPE_TOP, ENVELOPE_HEIGHT = 2.5, 11


def bent(begin, end, power, left, top, width):
    """From one level to another. A positive power starts slowly, a negative one quickly."""
    def ease(x):
        return x ** power if power > 0 else 1 - (1 - x) ** -power
    bottom = top + ENVELOPE_HEIGHT
    return [(left + width * i / 20, bottom - (begin + (end - begin) * ease(i / 20)) * ENVELOPE_HEIGHT)
            for i in range(21)]


def envelope_shapes(colour):
    attack = [bent(0, 1, power, 2, ENVELOPE_TOP, 18) for power in (-2.5, 1, 2.5)]
    decay = [bent(1, SUSTAIN, power, 0, ENVELOPE_TOP, 20) for power in (1, -2, -4)]
    release = [bent(SUSTAIN, 0, power, 0, ENVELOPE_TOP, 18) for power in (1, -2, -4)]
    return [rect(0, 0, 20, 16, SCREEN) + polyline(points, colour, LINE) for points in attack + decay + release]


def whole_envelope(x, y):
    parts = (0, 1, -2.5, 6, 18), (1, SUSTAIN, -3, 24, 20), (SUSTAIN, SUSTAIN, 1, 44, 21), (SUSTAIN, 0, -3, 65, 18)
    points = [point for begin, end, power, left, width in parts
              for point in bent(begin, end, power, x + left, y + ENVELOPE_TOP, width)]
    return polyline(points, ORANGE, LINE)


# What modulates or feeds what

def arrow(x1, x2, y, colour, width=1):
    direction = 1 if x2 > x1 else -1
    back = x2 - 4 * math.cos(.5) * direction
    return (polyline([(x1, y), (x2 - 3 * direction, y)], colour, width)
            + polygon([(x2, y), (back, y - 4 * math.sin(.5)), (back, y + 4 * math.sin(.5))], colour))


def fm_routing(k):
    """Three oscillators; an arrow means: modulates the frequency of."""
    order, modulated = (("123", ()), ("213", ("21",)), ("321", ("32", "21")), ("213", ("21", "31")))[k]
    place = dict(zip(order, (40, 67, 94)))
    content = ""
    for name, x in place.items():
        colour = AMBER if any(name in pair for pair in modulated) else "#8B8D97"
        content += circle(x, 19, 7.5, "none", colour, LINE) + label((x, 19, x, 19), name, 10, colour, "Bold")
    for source, target in modulated:
        direction = 1 if place[target] > place[source] else -1
        content += arrow(place[source] + 9 * direction, place[target] - 8.5 * direction, 19, AMBER, LINE)
    return content


BESIDE = "#9FA1AB"  # the waveshaper S, and what is fed back


def box(x, y, name):
    colour = BESIDE if name == "S" else AMBER
    return (rect(x - 6.5, y - 5.5, x + 6.5, y + 5.5, "none", 2, colour, LINE)
            + label((x, y, x, y), name, 7.5, colour, "Bold"))


def wire(*points, colour=AMBER):
    return polyline(points, colour)


def filter_routing(k):
    """Filters 1 and 2 and the waveshaper, from left to right."""
    up, middle, down = 10, 19, 28
    split = wire((10, middle), (18, middle)) + wire((33, up), (18, up), (18, down), (33, down))
    filters = split + box(40, up, "1") + box(40, down, "2")
    out = box(87, middle, "S") + arrow(94, 125, middle, AMBER)

    def channels(boxes):
        content = ""
        for y, side, number in ((up, "L", "1"), (down, "R", "2")):
            x = boxes[0][0] + 7
            for left, name in boxes:
                if left != boxes[0][0]:
                    content += wire((x, y), (left - 7, y))
                content += box(left, y, name or number)
                x = left + 7
            content += arrow(x, 112, y, AMBER) + label((113, y, 126, y), side, 8, AMBER, "Bold")
        return content

    if k < 2:
        content = (wire((10, 16), (27, 16)) + box(34, 16, "1") + wire((41, 16), (60, 16)) + box(67, 16, "S")
                   + wire((74, 16), (93, 16)) + box(100, 16, "2") + arrow(107, 125, 16, AMBER))
        back = wire((113, 16), (113, 31), (18, 31), (18, 16), colour=BESIDE) + circle(18, 16, 1.75, AMBER)
        return content + back * k
    if k == 2:
        return (wire((10, 12), (37, 12)) + box(44, 12, "1") + wire((51, 12), (80, 12)) + box(87, 12, "S")
                + arrow(94, 125, 12, AMBER) + wire((108, 12), (108, 29), (73, 29), colour=BESIDE) + box(66, 29, "2")
                + wire((59, 29), (18, 29), (18, 12), colour=BESIDE) + circle(18, 12, 1.75, AMBER))
    if k == 3:
        return filters + wire((47, up), (62, up), (62, down), (47, down)) + wire((62, middle), (80, middle)) + out
    if k == 4:
        return (filters + wire((47, up), (66, up)) + box(73, up, "S")
                + wire((80, up), (98, up), (98, down), (47, down)) + arrow(98, 125, middle, AMBER))
    if k == 5:
        return split + channels([(40, None), (73, "S")])
    if k == 6:  # a ring modulator
        return (filters + wire((47, up), (62, up), (62, 14)) + wire((47, down), (62, down), (62, 24))
                + circle(62, middle, 5, "none", AMBER, LINE) + wire((59.5, 16.5), (64.5, 21.5))
                + wire((59.5, 21.5), (64.5, 16.5)) + wire((67, middle), (80, middle)) + out)
    return (wire((10, middle), (18, middle)) + wire((27, up), (18, up), (18, down), (27, down))
            + channels([(34, "1"), (60, "S"), (86, "2")]))


# A filter's own curve

def response(family, order, resonance, x):
    """Gain in dB at a place of a logarithmic frequency axis, 0 to 1."""
    frequency = 10 ** (1.6 * (x - {"low": .62, "high": .38}.get(family, .5)))
    low = 1 - frequency * frequency
    gain = {"low": 1, "high": frequency * frequency, "band": frequency / resonance, "notch": abs(low) + .03}[family]
    return 20 * order * math.log10(gain / math.hypot(low, frequency / resonance))


def filter_icon(row, column):
    """Rows are off, lowpass, bandpass, highpass, notch and effects, columns the models."""
    left, top, right, bottom = 3.5, 4.5, 15, 14
    if row == 0:
        curve_points = [(5, 9.5), (13, 9.5)]
    elif row == 5 and column in (1, 2):  # combs
        curve_points = [(left + 1.44 * i, bottom - .5 if i % 2 == (column == 1) else 5.5) for i in range(9)]
    elif row == 5 and column == 3:
        curve_points = curve("hold", left, 5.5, right, 13.5)
    elif row == 5:
        curve_points = [(left + i * .575, 9.5 + 3 * math.tanh((i - 10) / 3)) for i in range(21)]
    else:
        family = ("low", "band", "high", "notch")[row - 1]
        resonance = (.75, .75, 1.5, .95, 1.3, 1.1, 1.1, .9, 1.5, 1.8)[column]
        if family in ("band", "notch"):
            resonance = (.9, .9, 1.4, .7, 2)[min(column, 4)]
        order = 2 if column in (1, 3, 4, 7) else 1
        points = [(left + (right - left) * i / 40, 8 - response(family, order, resonance, i / 40) * .32)
                  for i in range(41)]
        curve_points = [(x, min(bottom, max(top, y))) for x, y in points if y < bottom + 1.5]
    width, ends = 1 if row == 5 and column in (1, 2) else LINE, "round" if row else "butt"
    return joined_plate(0, 1.5, 18, 17.5, "right") + polyline(curve_points, AMBER, width, ends)
