"""The editor's colours and measures."""

# Grounds
PAPER = "#CDCED4"  # where values are set
PAPER_LOW = "#C1C3CB"  # a group on paper
SLATE = "#393B45"  # how the voice is wired
NIGHT = "#0A1C38"  # under the modulation sources
MIST = "#B3C1D4"  # under the modulator that is being edited
CHART = "#F0B964"  # under its curve
SCREEN = "#151515"  # every display, every chosen value

# On the grounds
PLATE = "#E3E3E3"  # press it, or open it
INK = "#000000"
WHITE = "#FFFFFF"
GREY = "#979797"
TRACK = {"paper": "#B0B2BC", "slate": "#50525E", "mist": "#98A9C1"}  # of a choice
QUIET = {"paper": "#26282F", "slate": "#E3E4E8", "mist": "#15233A"}  # what could be chosen
RAIL = {"paper": "#5B5D68", "slate": "#121317"}  # of a slider

# The sound as it is now
ORANGE = "#FF9000"  # lines
AMBER = "#FF9A10"  # texts
HOT = "#FF5A3C"  # above 0 dB

# What moves it, and how far
MOVED = "#2E86FE"
NAVY = "#123463"
GREEN = "#ADFF6B"

# Under the mouse: a plate and its text
WARM = {"paper": ("#F1BB72", "#3C1400"), "mist": ("#F1BB72", "#3C1400"), "slate": ("#60626C", WHITE)}

# Pixels at 100 %
WINDOW_RADIUS = 3
PLATE_RADIUS = 2
LINE = 1.25
BLEED = 1  # beyond edges that may lie between two pixels of a screen
