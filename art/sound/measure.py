#!/usr/bin/python3
"""Measures the sounds of data/features/audio and draws them.

    measure.py crow    a line for each sound whose name holds the word, and a sheet of spectrograms, out/sound/crow.png

Takes of one group should differ in shape, not in loudness; nothing may begin or end with a click. The columns: seconds; the
loudest 400 ms in LUFS; peak in dBFS; sharpness (tiring above 2); what a telephone's speaker swallows in dB (above 5 the sound
is gone); the worst click in dB over its surroundings; milliseconds until it strikes (over 40 it is heard after it is seen, where the
game calls at the touch); for loops the jump at the seam against an ordinary step.
"""
import glob
import sys
from multiprocessing import Pool

from look import *

HERE = os.path.dirname(os.path.abspath(__file__))
SOUNDS = os.path.normpath(HERE + "/../../data/features/audio")
SHEETS = os.path.normpath(HERE + "/../../out/sound")


def click(x):
    """How far the treble jumps out of its surroundings, away from the sound's own beginning."""
    treble = np.abs(high(x, 9000, 4))[N(.03):]
    parts = [p for p in np.array_split(treble, max(1, len(treble) // N(.01))) if len(p)]
    around = np.array([np.median(p) for p in parts]) + gain(-62)    # what nobody hears
    around = np.maximum(around, np.maximum(np.r_[around[1:], around[-1]], np.r_[around[0], around[:-1]]))
    return 20 * np.log10((np.array([p.max() for p in parts]) / around).max())


def strikes_at(x):
    """Milliseconds until half of its greatest force is there."""
    force = np.sqrt(np.maximum(sg.sosfiltfilt(sg.butter(1, 120, fs=SR, output="sos"), x ** 2), 0))
    return 1000 * np.nonzero(force > force.max() / 2)[0][0] / SR


def one(path):
    x = load(path)
    mono = x if x.ndim == 1 else x.mean(1)
    name = path[len(SOUNDS) + 1:-4]
    loops = "loop" in name or "amb_" in name or "spray" in name
    f = facts(x)
    return name, x, [f["sec"], f["lufs"], f["peak"], f["sharp"], -f["phone_db"], click(mono), None if loops else strikes_at(mono),
                     seam(x)[0] if loops else None]


if __name__ == "__main__":
    words = sys.argv[1:]
    files = [p for p in sorted(glob.glob(SOUNDS + "/**/*.ogg", recursive=True))
             if "/music/" not in p and (not words or any(w in p for w in words))]
    with Pool() as pool:
        rows = pool.map(one, files, 2)
    print(f"{'':34s} seconds   LUFS   peak  sharp  phone  click   late   seam")
    for name, _, values in rows:
        print(f"{name:34s}" + "".join("      -" if v is None else f"{v:7.1f}" for v in values))
    os.makedirs(SHEETS, exist_ok=True)
    for folder in sorted({name.split("/")[0] for name, *_ in rows}):
        shown = [(name.split("/")[1], x) for name, x, _ in rows if name.startswith(folder + "/")]
        sheet(f"{SHEETS}/{folder}.png", shown, 5, 300, 170, title=f"{folder}   60 Hz to 16 kHz, 75 dB deep")
