#!/usr/bin/python3
"""Draws all images of the editor, of its default skin and of the effects bank. Needs fonts-lato and
python3-fonttools."""
import re
from pathlib import Path

import background
import editor
import effects_bank
from sheets import SHEETS

ROOT = Path(__file__).resolve().parents[2]
EDITOR = ROOT / "resources/editor"
EFFECTS_BANK = ROOT / "resources/effects-bank"
SKIN = ROOT / "data/default.ovrin-skin"


def main():
    editor.add_all()
    background.add_background()
    images = re.findall(r"LINKED_IMAGE\((\d+), (\w+)\)", (ROOT / "src/common/layout/image_list.h").read_text())
    for number, name in images:
        sheet, file = SHEETS.pop(name), f"{int(number):05d}.svg"
        sheet.write(EDITOR / f"bmp{file}", sheet.frames)
        if sheet.hover:
            sheet.write(SKIN / f"defaultimage/hover{file}", sheet.hover)
        if sheet.hover_on:
            sheet.write(SKIN / f"defaultimage/hoverOn{file}", sheet.hover_on)
    for name, sheet in SHEETS.items():
        sheet.write(SKIN / f"{name.lower()}.svg", sheet.frames)
    for name, content in effects_bank.images():
        (EFFECTS_BANK / f"{name}.svg").write_text(content, encoding="utf-8")


if __name__ == "__main__":
    main()
