#!/usr/bin/python3
"""Plays the scores: an ogg each, a picture of the score in out/sound, and what the mixing desk would notice.

    make_music.py [piece ...]    needs fluidsynth and fluid-soundfont-gm, half a minute each
    make_music.py --bars         only writes down when each bar of each record begins, for those who dance
"""
import sys, os, importlib, json, time
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
from band import *
import roll
from look import load
ROOT = os.path.normpath(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../.."))
RECORD, SHEETS = f"{ROOT}/data/features/audio/record", f"{ROOT}/out/sound"
HEAD = .25                                           # silence before the first bar, see master()
PIECES = ["page_three", "made_good_tomorrow", "mind_how_you_go", "low_battery", "with_the_furniture", "not_locked", "feet_did_it",
    "it_says_so_here", "just_standing_here", "not_this_one", "one_too_many", "count_to_three", "here_take_it_back", "mind_the_lid",
    "it_got_smaller", "tomorrow_at_the_door", "only_this_far", "interest", "not_the_crow", "dust_on_the_lid", "page_four"]

def margin(name, notes, stems):
    """How far a part's own partials stand above everybody else at the same moment (median and worst tenth, dB). Under 3 it is buried."""
    mine = stems[name].mean(1)
    rest = sum(s[:len(mine)].mean(1) if len(s) >= len(mine) else np.pad(s.mean(1), (0, len(mine) - len(s))) for k,
        s in stems.items() if k != name)
    out = []
    for t, d, p, v in notes:
        if d < .2: continue
        a, w = N(t + .03), 8192; f = float(hz(p))
        if a + w > len(mine): continue
        A, B = (np.abs(np.fft.rfft(x[a:a + w] * np.hanning(w), 4 * w)) ** 2 for x in (mine, rest))
        q = np.fft.rfftfreq(4 * w, 1 / SR)
        m = sum(((q > k * f * .96) & (q < k * f * 1.04)).astype(float) for k in (1, 2, 3)) > 0
        out.append(10 * np.log10((A[m].sum() + 1e-12) / (B[m].sum() + 1e-12)))
    return f"{np.median(out):.0f}/{np.percentile(out, 10):.0f}"

def build(name):
    t = time.time()
    m = importlib.import_module(name)
    P, bars = m.score()
    stems, finish = m.render(P)
    x = master(finish(blend(*stems.values())), getattr(m, "LUFS", -22.0), fade=getattr(m, "FADE", 2.6))
    save(f"{RECORD}/music/{name}.ogg", x, 2.9, 8, title=m.TITLE, artist="铁盒里的房间", STYLE=m.STYLE)
    roll.draw(f"{SHEETS}/score_{name}.png", P, bars, x[N(HEAD):], title=f"《{m.TITLE}》 {len(x) / SR:.0f}s")
    d = reads(x); print(name, f"({time.time() - t:.0f}s)", {k: (round(v, 1) if not isinstance(v, list) else v) for k, v in d.items()})
    print("   desk:", "  ".join(f"{k} {gated(s):.1f}" + (f" [{margin(k, P[k], stems)}]" if k in P else "") for k, s in stems.items()),
        flush=True)
    return x

def first_beat(name, P):
    """Where beat 0 of the score lies in the finished record, whose silence before the first sound was cut: there most notes begin."""
    x = load(f"{RECORD}/music/{name}.ogg").mean(1)[:N(120)]
    at = np.arange(0, len(x) - 1024, 240)
    F = np.log1p(50 * np.abs(np.fft.rfft(x[at[:, None] + np.arange(1024)] * np.hanning(1024))))
    rise = np.r_[0, np.maximum(0, np.diff(F, axis=0)).sum(1)]
    notes = np.array([t for part in P.values() for t, *_ in part if t < 110])
    offsets = np.arange(HEAD - notes.min() - .03, HEAD + .03, .005)
    return max(offsets, key=lambda s: np.interp(notes + s, (at + 512) / SR, rise).mean())

def write_bars():
    data = {}
    for name in PIECES:
        m = importlib.import_module(name)
        P, bars = m.score()
        begin = first_beat(name, P)
        data[name] = dict(beats=getattr(m, "BEATS", 4), bars=[round(float(t + begin), 2) for t in bars])
    rows = ",\n".join(f' "{name}": {json.dumps(d)}' for name, d in data.items())
    open(f"{RECORD}/record_bars.json", "w").write("{\n" + rows + "\n}\n")

if __name__ == "__main__":
    os.makedirs(SHEETS, exist_ok=True)
    names = sys.argv[1:]
    if names != ["--bars"]:
        for n in names or PIECES: build(n)
    write_bars()
