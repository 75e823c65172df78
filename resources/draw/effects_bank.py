"""The effects bank's logo, and the icons of its switches."""
from shapes import *
from style import *

SIZE = 18  # the body lies where a switch that can't be used has its outline


def note(colour):
    return (circle(7.5, 13, 2.25, colour) + rect(8.5, 5, 10, 13, colour)
            + path("M9.25 5.5C9.5 7.5 12.75 7.25 12.25 10.5", "none", colour, 1.5))


def wider(colour):
    return (polyline([(5, 9.5), (14, 9.5)], colour, 1.5)
            + path("M6.5 6.5L3.75 9.5L6.5 12.5M12.5 6.5L15.25 9.5L12.5 12.5", "none", colour, 1.5))


def hertz(colour):
    return label((1, 1, 18, 18), "Hz", 8.5, colour, "Bold")


def switched_off(colour):
    return circle(9.5, 9.5, 4.75, "none", colour, 1.5) + polyline([(6.25, 12.75), (12.75, 6.25)], colour, 1.5)


SWITCHES = {"TS": note, "DE": switched_off, "EX": wider, "AB": hertz}


def images():
    """Each with its name."""
    for name, draw in SWITCHES.items():
        yield f"{name}_Act", document(SIZE, SIZE, rect(1, 1, 18, 18, SCREEN, 5) + draw(AMBER))
        yield f"{name}_Deact", document(SIZE, SIZE, rect(1, 1, 18, 18, TRACK["paper"], 5) + draw(QUIET["paper"]))
    # A slider's cap. Without its ring the tick would run into the footer.
    cap = rect(0, 40, 320, 280, PAPER, 70) + rect(20, 60, 300, 260, SCREEN, 50) + rect(130, 60, 190, 260, ORANGE)
    yield "logo", document(320, 320, cap)
