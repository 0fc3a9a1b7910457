#!/usr/bin/python3
"""Makes the sounds of data/features/audio, every take of them.

    make.py            all that are there already, so that a change of the kit reaches them
    make.py crow/ tea  all whose name holds one of the words
"""
import sys
import time
from multiprocessing import Pool

import recipes
from soundkit import *

OUT = os.path.normpath(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../data/features/audio"))


def one(name):
    sound = recipes.ALL[name]
    soft = "thunder" in name or "sleep_loop" in name or sound["stereo"] and sound["loop"]         # long, far away and without treble
    quality = 3 if soft else 4 if "talk_" in name else 5 if sound["loop"] else 6
    save(f"{OUT}/{name}.ogg", recipes.build(name), quality)


if __name__ == "__main__":
    words, began = sys.argv[1:], time.time()
    todo = [n for n in recipes.ALL if any(w in n for w in words) or not words and os.path.exists(f"{OUT}/{n}.ogg")]
    with Pool() as pool:
        pool.map(one, todo, 1)
    print(len(todo), "sounds in", round(time.time() - began, 1), "s")
