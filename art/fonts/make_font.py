#!/usr/bin/python3
"""Cuts the app's font out of Debian's fonts-noto-cjk: the Simplified Chinese face, with every
character that a Chinese keyboard offers, and the punctuation features that text layout uses.

    apt-get install fonts-noto-cjk python3-fonttools
    art/fonts/make_font.py
"""
import pathlib

from fontTools import subset
from fontTools.ttLib import TTCollection

SOURCE = '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc'
OUT = pathlib.Path(__file__).resolve().parents[2] / 'data/assets/fonts/NotoSansSC-Regular.ttf'

fonts = TTCollection(SOURCE).fonts
font = next(f for f in fonts if f['name'].getDebugName(4) == 'Noto Sans CJK SC')


def characters():
    wanted = set(range(0x20, 0x17f)) | set(range(0x2000, 0x2070)) | set(range(0x3000, 0x3040))
    wanted |= set(range(0xff00, 0xfff0)) | set(range(0x2460, 0x2474)) | set(range(0x2190, 0x21a0))
    wanted |= {ord(c) for c in '−∞♩♪♫♬★☆♡♥♠♣♦○●◎◇◆□■△▲▽▼※℃℉№‰€£¥©®™×÷±≈≠≤≥∞√°·✓✕'}
    for lead in range(0x81, 0xff):
        for trail in range(0x40, 0xff):
            try:
                wanted.add(ord(bytes([lead, trail]).decode('gbk')))
            except UnicodeDecodeError:
                pass
    # The national list of standard characters reaches a little beyond GBK.
    wanted |= set(range(0x9fa6, 0x9fec))
    return wanted


options = subset.Options()
options.layout_features = ['kern', 'liga', 'ccmp', 'halt']
options.name_IDs = [0, 1, 2, 3, 4, 5, 6, 13, 14]
options.drop_tables += ['vhea', 'vmtx', 'VORG', 'BASE', 'DSIG']
options.hinting = True
options.desubroutinize = False
options.notdef_outline = True
cut = subset.Subsetter(options)
cut.populate(unicodes=characters())
cut.subset(font)
OUT.parent.mkdir(parents=True, exist_ok=True)
font.save(OUT)
print(OUT.name, OUT.stat().st_size // 1024, 'KB', font['maxp'].numGlyphs, 'glyphs')
