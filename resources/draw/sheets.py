"""Sheets of equal frames, one for each state of a control, from a few families."""
from pathlib import Path

from shapes import *
from style import *

SHEETS = {}  # by the name of the image


class Sheet:
    """The frames of an image, row by row. Those of hover and hover_on are drawn over them while the mouse is over the
    control, or over its chosen value."""

    def __init__(self, width, height, frames, columns=1, hover=None, hover_on=None):
        self.width, self.height, self.columns = width, height, columns
        self.frames, self.hover, self.hover_on = frames, hover, hover_on

    def write(self, file, frames):
        """Each frame is a document in the sheet's: the editor reads only those that it shows."""
        rows = -(-len(self.frames) // self.columns)
        content = "".join(document(self.width, self.height, frame, i % self.columns * self.width,
                                   i // self.columns * self.height) for i, frame in enumerate(frames))
        sheet = document(self.width * self.columns, self.height * rows, "\n" + content)
        Path(file).write_text(sheet, encoding="utf-8")


def add(name, *arguments, **options):
    SHEETS[name] = Sheet(*arguments, **options)


def whitened(frames):
    """On a screen, what lies under the mouse turns white."""
    return [frame.replace(AMBER, WHITE).replace(ORANGE, WHITE) for frame in frames]


# Choices: a quiet track, on which the chosen cell is a piece of screen.

def add_choice(name, width, height, rows, columns, draw, ground, box=None):
    """draw(k, place, colour) gives the content of cell k."""
    box = box or (0, 0, width, height)
    cells = range(rows * columns)

    def place(k):
        x, y = k % columns * width / columns, k // columns * height / rows
        return max(box[0], x), max(box[1], y), min(box[2], x + width / columns), min(box[3], y + height / rows)

    def frame(chosen):
        content = rect(*box, TRACK[ground], PLATE_RADIUS) + rect(*place(chosen), SCREEN, PLATE_RADIUS)
        return content + "".join(draw(k, place(k), AMBER if k == chosen else QUIET[ground]) for k in cells)

    def over(k, plate, colour):
        return rect(*place(k), plate, PLATE_RADIUS) + draw(k, place(k), colour)

    add(name, width, height, [frame(k) for k in cells],
        hover=[over(k, *WARM[ground]) for k in cells], hover_on=[over(k, SCREEN, WHITE) for k in cells])


def words(labels, size, weight="Semibold"):
    def draw(k, place, colour):
        assert text_width(labels[k], size, weight) <= place[2] - place[0], f"{labels[k]} is too wide"
        return label(place, labels[k], size, colour, weight)
    return draw


def add_picture_choice(name, width, height, labels, size, picture):
    """The cells below a screen that shows what is chosen; the chosen one joins it like a tab."""
    split, tabs, count = height - 13, words(labels, size), len(labels)

    def place(k):
        return k * width / count, split, (k + 1) * width / count, height

    def frame(chosen):
        left, top, right, bottom = place(chosen)
        return (rect(0, 0, width, height, TRACK["slate"], WINDOW_RADIUS)
                + rect(0, 0, width, split + 2, SCREEN, WINDOW_RADIUS) + picture(chosen)
                + rect(left, top - 2, right, bottom, SCREEN, PLATE_RADIUS)
                + "".join(tabs(k, place(k), AMBER if k == chosen else QUIET["slate"]) for k in range(count)))

    def over(k, plate, colour):
        return rect(*place(k), plate, PLATE_RADIUS) + tabs(k, place(k), colour)

    add(name, width, height, [frame(k) for k in range(count)],
        hover=[over(k, *WARM["slate"]) for k in range(count)],
        hover_on=[over(k, SCREEN, WHITE) for k in range(count)])


# Two states: off looks like a track, on like a chosen cell.

def add_toggle(name, width, height, draw, ground, box=None):
    """draw(place, colour, is_on) gives the content."""
    box = box or (0, 0, width, height)

    def frame(plate, colour, is_on):
        return rect(*box, plate, PLATE_RADIUS) + draw(box, colour, is_on)

    add(name, width, height, [frame(TRACK[ground], QUIET[ground], False), frame(SCREEN, AMBER, True)],
        hover=[frame(*WARM[ground], False), frame(SCREEN, WHITE, True)])


def word(content, size, weight="Semibold"):
    return lambda place, colour, is_on: label(place, content, size, colour, weight)


# Plates. Light ones are pressed or open something, a value stands on dark ones.

def add_plate(name, width, height, draw=lambda colour: "", box=None, dark=False, frames=1):
    box = box or (0, 0, width, height)

    def frame(plate, colour):
        return [rect(*box, plate, PLATE_RADIUS) + draw(colour)] * frames

    normal, hover = ((SCREEN, AMBER), (SCREEN, WHITE)) if dark else ((PLATE, INK), WARM["paper"])
    add(name, width, height, frame(*normal), hover=frame(*hover))


def joined_plate(left, top, right, bottom, side):
    """Goes on in another view beyond one side: only the other one has round corners. It reaches a little under that
    view, or there would be a seam where a zoom puts the edge between two pixels."""
    edge = (left + 4, right + BLEED) if side == "right" else (left - BLEED, right - 4)
    return rect(left, top, right, bottom, SCREEN, PLATE_RADIUS) + rect(edge[0], top, edge[1], bottom, SCREEN)


def triangle_down(x, y, colour, scale=1):
    return polygon([(x - 3 * scale, y - 1.5 * scale), (x + 3 * scale, y - 1.5 * scale), (x, y + 2 * scale)], colour)


def triangle_aside(x, y, colour, direction):
    return polygon([(x - 1.75 * direction, y - 3), (x - 1.75 * direction, y + 3), (x + 2.25 * direction, y)], colour)


def mark(x, y, size):
    """The product's sign: a slider's cap with its tick."""
    scale = size / 15
    return (rect(x, y + 2 * scale, x + size, y + 13 * scale, SCREEN, 3 * scale)
            + rect(x + 6 * scale, y + 2 * scale, x + 9 * scale, y + 13 * scale, ORANGE))
