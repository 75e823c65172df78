"""The window's ground: tones in place of frames, and the captions printed on them."""
from pictures import whole_envelope
from sheets import *


def title(x, y, name, colour=INK):
    return text(x, y, name, 10, colour, "Bold")


def caption(x, y, name, colour=INK, align="left", size=9):
    return text(x, y, name, size, colour, align=align)


def below_sliders(first, apart, names, y=388):
    return "".join(caption(first + apart * i, y, name, align="centre", size=8) for i, name in enumerate(names))


def group(left, right, name):
    """A darker piece of paper whose name stands on a tab."""
    tab = text_width(name, 10, "Bold") + 10
    return (rect(left, 262, right, 400, PAPER_LOW) + rect(left, 250, left + tab, 270, PAPER_LOW, WINDOW_RADIUS)
            + title(left + 5, 260, name))


def envelope(x):
    """Covered by the switches of its shapes but for the sustain line; without them the whole curve shows."""
    return (rect(x + 2, 266, x + 88, 286, SCREEN, PLATE_RADIUS) + whole_envelope(x, 268)
            + below_sliders(x + 10, 20, ("Att", "Dec", "Sus", "Rel")))


def grounds():
    right, bottom = 904 + BLEED, 569 + BLEED
    return [rect(0, 0, right, bottom, PAPER), rect(0, 57, 750, 191, SLATE), rect(0, 400, 750, 475, NIGHT),
            rect(0, 475, 750, bottom, MIST), rect(750, 0, right, bottom, PAPER_LOW), rect(0, 191, 150, 400, PAPER_LOW)]


def head():
    captions = ((7, 9, "Scene"), (54, 9, "Mode"), (100, 9, "Split"), (100, 39, "Voices"), (193, 51, "Category"),
                (282, 51, "Patch"), (607, 9, "Effects in use"), (763, 9, "Level"))
    return [rect(157, 12, 547, 40, PLATE, WINDOW_RADIUS)] + [caption(*each) for each in captions]


def voice():
    titles = ((5, 78, "Oscillator"), (159, 78, "Voice"), (239, 78, "Play mode"), (309, 78, "FM routing"),
              (455, 78, "Filter routing"), (608, 78, "Scene output"), (306, 187, "Filter 1"), (606, 187, "Filter 2"))
    return ([rect(4, 81, 145, 180, SCREEN, WINDOW_RADIUS), caption(160, 106, "Bend range", WHITE),
             caption(174, 131, "Down", WHITE, "centre", 8), caption(202, 131, "Up", WHITE, "centre", 8)]
            + [title(*each, WHITE) for each in titles])


def sound():
    return [caption(160, 205, "Octave"), caption(456, 239, "1"), caption(586, 239, "2"),
            group(152, 300, "Mixer"), below_sliders(164, 20, ("1", "2", "3", "1×2", "2×3")),
            below_sliders(263, 23, ("Noise", "Gain")),
            group(302, 453, "Tone"), caption(358, 277, "Keytrack root"), caption(329, 302, "Keytrack", align="centre"),
            caption(388, 302, "Waveshaper"), below_sliders(319, 20, ("F1", "F2")),
            below_sliders(364, 65, ("Highpass", "Drive")),
            group(455, 600, "Filter EG"), envelope(459), caption(569, 302, "To cutoff", align="centre"),
            below_sliders(559, 20, ("F1", "F2")),
            group(602, 748, "Amp EG"), envelope(609), below_sliders(709, 20, ("Vel", "Gain"))]


def modulation():
    return [rect(304, 480, 594, 564, CHART), caption(616, 490, "Envelope"),
            below_sliders(626, 20, ("Del", "Att", "Hold", "Dec", "Sus", "Rel"), 559)]


def add_background():
    product = [title(762, 73, "Effects"), mark(763, 550, 15), text(782, 562, "Ovrin", 14, INK, "Bold")]
    add("MAIN_BG", 904, 569, ["".join(grounds() + head() + voice() + sound() + modulation() + product)])
