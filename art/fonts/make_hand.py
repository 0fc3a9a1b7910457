#!/usr/bin/python3
"""Cuts the hand in which the player writes out of Debian's fonts-lxgw-wenkai: a Kai with the strokes
of a pen, and the characters of everyday Chinese. Rarer ones are drawn with the app's other font.

    apt-get install fonts-lxgw-wenkai python3-fonttools
    art/fonts/make_hand.py
"""
import pathlib

from fontTools import subset
from fontTools.ttLib import TTFont

SOURCE = '/usr/share/fonts/truetype/lxgw-wenkai/LXGWWenKai-Regular.ttf'
OUT = pathlib.Path(__file__).resolve().parents[2] / 'data/assets/fonts/MossHand-Regular.ttf'
NAME = 'Moss Hand'  # the original's names are reserved


def characters():
    wanted = set(range(0x20, 0x17f)) | set(range(0x2010, 0x2040)) | set(range(0x3000, 0x3040))
    wanted |= set(range(0xff00, 0xfff0))
    for lead in range(0xb0, 0xf8):
        for trail in range(0xa1, 0xff):
            try:
                wanted.add(ord(bytes([lead, trail]).decode('gb2312')))
            except UnicodeDecodeError:
                pass
    return wanted


font = TTFont(SOURCE)
options = subset.Options()
options.layout_features = ['kern', 'liga', 'ccmp', 'halt']
options.name_IDs = [0, 1, 2, 3, 4, 5, 6, 13, 14]
options.drop_tables += ['vhea', 'vmtx', 'BASE', 'GDEF', 'DSIG']
options.hinting = False
options.glyph_names = False
options.notdef_outline = True
cut = subset.Subsetter(options)
cut.populate(unicodes=characters())
cut.subset(font)
for record in font['name'].names:
    if record.nameID in (1, 3, 4, 6):
        record.string = NAME.replace(' ', '') if record.nameID == 6 else NAME
font.save(OUT)
print(OUT.name, OUT.stat().st_size // 1024, 'KB', font['maxp'].numGlyphs, 'glyphs')
