#!/usr/bin/python3
"""Cuts the wall calendar's digits out of Fraunces, whose variable font is in the npm package
@fontsource-variable/fraunces: soft, upright, of the calendar's weight.

    apt-get install npm python3-fonttools python3-brotli
    art/fonts/make_digits.py
"""
import pathlib
import subprocess
import tarfile
import tempfile

from fontTools import subset
from fontTools.ttLib import TTFont
from fontTools.varLib import instancer

OUT = pathlib.Path(__file__).resolve().parents[2] / 'data/assets/fonts/Fraunces-Digits.ttf'
FILE = 'package/files/fraunces-latin-full-normal.woff2'

with tempfile.TemporaryDirectory() as folder:
    name = subprocess.run(['npm', 'pack', '--silent', '@fontsource-variable/fraunces@5'],
                          cwd=folder, check=True, capture_output=True, text=True).stdout.split()[-1]
    with tarfile.open(pathlib.Path(folder) / name) as package:
        package.extract(FILE, folder)
    font = TTFont(pathlib.Path(folder) / FILE)

font = instancer.instantiateVariableFont(font, {'wght': 480, 'SOFT': 100, 'opsz': 30, 'WONK': 0})
options = subset.Options()
options.layout_features = ['kern', 'lnum']
options.name_IDs = [0, 1, 2, 3, 4, 5, 6, 13, 14]
cutter = subset.Subsetter(options)
cutter.populate(text='0123456789')
cutter.subset(font)
font.flavor = None
font.save(OUT)
