"""Shapes and texts as SVG. Rectangles are left, top, right, bottom. Texts become outlines: no font is needed to show
them."""
import logging
import subprocess
from functools import lru_cache

from fontTools.pens.svgPathPen import SVGPathPen
from fontTools.pens.transformPen import TransformPen
from fontTools.ttLib import TTFont

from style import INK

logging.getLogger("fontTools").setLevel(logging.ERROR)


def number(value):
    return "0" if abs(value) < 0.005 else f"{value:.2f}".rstrip("0").rstrip(".")


def attributes(**values):
    return "".join(f' {name.replace("_", "-")}="{number(value) if isinstance(value, (int, float)) else value}"'
                   for name, value in values.items() if value is not None)


def paint(fill, stroke, width):
    return attributes(fill=fill, stroke=stroke, stroke_width=width if stroke else None)


def rect(left, top, right, bottom, fill, radius=0, stroke=None, width=1, opacity=None):
    place = attributes(x=left, y=top, width=right - left, height=bottom - top, rx=radius or None)
    return f"<rect{place}{paint(fill, stroke, width)}{attributes(opacity=opacity)}/>"


def circle(x, y, radius, fill="none", stroke=None, width=1):
    return f"<circle{attributes(cx=x, cy=y, r=radius)}{paint(fill, stroke, width)}/>"


def path(commands, fill="none", stroke=None, width=1, cap="round"):
    ends = attributes(stroke_linecap=cap, stroke_linejoin="round") if stroke else ""
    return f'<path d="{commands}"{paint(fill, stroke, width)}{ends}/>'


def polygon(points, fill):
    return path("M" + "L".join(f"{number(x)} {number(y)}" for x, y in points) + "Z", fill)


def polyline(points, stroke, width=1, cap="butt"):
    return path("M" + "L".join(f"{number(x)} {number(y)}" for x, y in points), "none", stroke, width, cap)


def document(width, height, content, x=None, y=None):
    return (f'<svg xmlns="http://www.w3.org/2000/svg"{attributes(x=x, y=y, width=width, height=height)}>'
            f"{content}</svg>\n")


# Texts in Lato

@lru_cache(None)
def font(weight):
    file = subprocess.run(["fc-match", "-f", "%{file}", f"Lato:style={weight}"], capture_output=True, text=True,
                          check=True).stdout
    opened = TTFont(file)
    table = opened["GPOS"].table
    lookups = {i for entry in table.FeatureList.FeatureRecord if entry.FeatureTag == "kern"
               for i in entry.Feature.LookupListIndex}
    kerning = [getattr(pairs, "ExtSubTable", pairs) for i in sorted(lookups)
               for pairs in table.LookupList.Lookup[i].SubTable]
    return opened.getGlyphSet(), opened.getBestCmap(), kerning, opened["head"].unitsPerEm


@lru_cache(None)
def kerning(weight, left, right):
    for pairs in font(weight)[2]:
        if left not in pairs.Coverage.glyphs:
            continue
        if pairs.Format == 1:
            for pair in pairs.PairSet[pairs.Coverage.glyphs.index(left)].PairValueRecord:
                if pair.SecondGlyph == right:
                    return getattr(pair.Value1, "XAdvance", 0)
        else:
            classes = pairs.ClassDef1.classDefs.get(left, 0), pairs.ClassDef2.classDefs.get(right, 0)
            value = pairs.Class1Record[classes[0]].Class2Record[classes[1]].Value1
            if getattr(value, "XAdvance", 0):
                return value.XAdvance
    return 0


def layout(words, size, weight):
    """Each glyph with its place, and the width of all."""
    glyphs, characters, _, units = font(weight)
    x, placed = 0, []
    for character in words:
        glyph = characters[ord(character)]
        if placed:
            x += kerning(weight, placed[-1][0], glyph) * size / units
        placed.append((glyph, x))
        x += glyphs[glyph].width * size / units
    return placed, x


def text_width(words, size, weight="Regular"):
    return layout(words, size, weight)[1]


def text(x, baseline, words, size, fill=INK, weight="Regular", align="left"):
    placed, width = layout(words, size, weight)
    x -= {"left": 0, "centre": width / 2}[align]
    glyphs, _, _, units = font(weight)
    scale, outlines = size / units, []
    for glyph, offset in placed:
        pen = SVGPathPen(glyphs, ntos=number)
        glyphs[glyph].draw(TransformPen(pen, (scale, 0, 0, -scale, x + offset, baseline)))
        outlines.append(pen.getCommands())
    return path("".join(outlines), fill)


def label(place, words, size, fill, weight="Semibold"):
    """In the middle of a rectangle, by the height of its capitals."""
    left, top, right, bottom = place
    return text((left + right) / 2, (top + bottom) / 2 + 0.3585 * size, words, size, fill, weight, "centre")
