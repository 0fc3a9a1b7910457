"""critic.py [--sheet] [--score] piece ...      reads a score and lists what a careful listener would stop at.

From the written notes: the tune bar by bar over its chords (--sheet), long notes that their chord denies, leaps that nobody catches, bars said
again word for word, one rhythm said too often, phrases without breath, the form as it is heard. From the performance: semitone rubs that last,
bare parallels, how full each eight bars are. From the record (not with --score): loudness by tenths, sharpness, colour against the first five.
It finds slips, not beauty; a thing on the list may be meant."""
import sys, os, importlib
from collections import Counter
from itertools import combinations
sys.path.insert(0, os.path.dirname(os.path.abspath(__file__)))
from band import *
import look
NM = "C C# D Eb E F F# G Ab A Bb B".split(); nm = lambda p: NM[int(p) % 12] + str(int(p) // 12 - 1)
DEG = "1 b9 9 b3 3 11 b5 5 b13 13 b7 7".split()
HOUSE_BANDS = (-10.5, -4.3, -3.6, -10.3, -21, -38)                 # what the first five share, octave by octave
BACK = ("comp", "keys", "warm", "bass", "thumb", "left", "hymn", "chart")
say = lambda label, xs: xs and print(f"  {label}:", "; ".join(xs))

def skyline(W):
    """Whoever is on top, except those who accompany: the line a listener would hum."""
    al = sorted((t, -ps[-1], d, ps, a, h) for k, v in W.items() if k not in BACK and sum(len(x[2]) for x in v) < 1.8 * len(v) for t, d, ps,
        a, h in v)
    out = []
    for t, q, d, ps, a, h in al:
        if out and (t - out[-1][0] < .05 or t < out[-1][0] + out[-1][1] - .05 and ps[-1] < out[-1][2][-1] - 2): continue
        out.append((t, d, ps, a, h))
    return out

def form(tune, n, bars, off):
    """Four bars a letter: the same letter when they would be recognised, a dash when something in them has changed, a dot when nobody sings."""
    seen, out = [], []
    for i in range(off, bars - 3, 4):
        ns = [x for x in tune if n * i - 1e-6 <= x[0] < n * (i + 4) - 1e-6]
        if len(ns) < 4: out.append("."); continue
        tok = {(round(x[0] - n * i, 1), x[2][-1] % 12) for x in ns}
        like, l = max([(len(tok & q) / max(len(tok), len(q)), l) for q, l in seen], default=(0, ""))
        l = l if like > .5 else chr(65 + len({l for _, l in seen})); out.append(l + ("'" if .5 < like < .95 else "")); seen.append((tok, l))
    return " ".join(out)

def denies(c, p):
    """Is this a note that its chord says no to?"""
    q, deg = c[3], DEG[(p - c[2]) % 12]; half = q in ("h", "o")
    if q.startswith("m") or half: return deg in {"3", "b9"} | ({"5"} if half else set())
    return deg in ({"b3", "7"} if "sus" in q else {"11", "7", "b3"} if q[:1] in ("7", "9", "1") else {"11", "b7", "b9", "b3"})

def written(m, sheet):
    W = m.written(); n = getattr(m, "BEATS", 4); ch = W["chart"]; tune = skyline(W); bars = int(-(-max(a + d for a, d, *_ in tune) // n))
    top = [(a, d, ps[-1]) for a, d, ps, *_ in tune]; rhythm, words = [], []
    for i in range(bars):
        ns = [x for x in tune if n * i - 1e-6 <= x[0] < n * (i + 1) - 1e-6]
        rhythm.append(tuple((round(a % n, 2), d) for a, d, *_ in ns)); words.append(tuple((round(a % n, 2), d, tuple(ps)) for a, d, ps,
            *_ in ns))
        if sheet:
            chords = " ".join(NM[c[2]] + c[3] + ("/" + NM[c[4]] if c[4] != c[2] else "") for c in ch if n * i <= c[0] < n * (i + 1))
            over = lambda a: next((c for c in reversed(ch) if c[0] <= a + 1e-6), ch[0])
            print(f"  {i + 1:3} {chords:18}", " ".join(f"{nm(ps[-1])}({DEG[(ps[-1] - over(a)[2]) % 12]}){d:g}" for a, d, ps, *_ in ns))
    say("denies its chord", [f"{k} bar {int(a // n) + 1} {nm(p)}={DEG[(p - c[2]) % 12]} of {NM[c[2]]}{c[3]}" for k, v in W.items()
        if k not in ("chart", "bass", "thumb") for a, d, ps, *_ in v for c in ch
        if a >= c[0] - .01 and min(a + d, c[0] + c[1]) - a >= n / 4 * .99 for p in ps if denies(c, p)])
    say("leaps nobody catches", [f"bar {int(x[0] // n) + 1} {nm(x[2])}-{nm(y[2])}-{nm(z[2])}" for x, y, z in zip(top, top[1:], top[2:])
        if abs(y[2] - x[2]) > 7 and (y[2] - x[2]) * (z[2] - y[2]) > 0 and abs(z[2] - y[2]) > 2 and z[0] - x[0] - x[1] - y[1] < .1])
    r, w = Counter(x for x in rhythm if len(x) > 1), Counter(x for x in words if len(x) > 1); eights = range(-(-bars // 8))
    print(f"  {bars} bars, {len(r)} rhythms, the commonest {r.most_common(1)[0][1]}x; said again word for word {sum(w.values()) - len(w)}x;",
        f"{nm(min(p for *_, p in top))} to {nm(max(p for *_, p in top))}, {np.mean([abs(a[2] - b[2]) <= 2 for a, b in zip(top, top[1:])]):.0%} steps")
    print("  form by fours:", min((form(tune, n, bars, o) for o in range(4)), key=lambda s: len(set(s.replace("'", "").split()) - {"."})))
    print("  chords a bar, by eight:", [round(sum(8 * n * k <= c[0] < 8 * n * (k + 1) for c in ch) / 8, 1) for k in eights],
        "top notes:", " ".join(nm(max([p for a, _, p in top if 8 * n * k <= a < 8 * n * (k + 1)], default=0)) for k in eights))
    since, worst = 0, (0, 0)
    for x, y in zip(top, top[1:]):
        if y[0] - x[0] - x[1] >= .45 or x[1] >= n * .6: since = y[0]
        worst = max(worst, (y[0] - since, int(since // n) + 1))
    print(f"  longest line without breath: {worst[0] / n:.1f} bars from bar {worst[1]}")
    for a, b in combinations([k for k in W if k not in BACK], 2):
        say(f"parallels {a}, {b}", parallels([(t, d, ps[-1]) for t, d, ps, *_ in W[a]], [(t, d, ps[-1]) for t, d, ps, *_ in W[b]],
            lambda t: int(t // n) + 1))

def parallels(A, B, bar):
    """Two lines that move together in bare fifths or octaves."""
    A, B, prev, out = sorted(A), sorted(B), None, []
    at_ = lambda V, t: next((p for a, d, p in reversed(V) if a <= t + .04 < a + d + .05), None)
    for t in sorted({x[0] for x in A + B}):
        p, q = at_(A, t), at_(B, t)
        if p is None or q is None: prev = None; continue
        iv = abs(p - q) % 12
        if prev and iv in (0, 7) and iv == prev[2] and (p - prev[0]) * (q - prev[1]) > 0: out.append(f"{bar(t)} {nm(prev[0])}/{nm(prev[1])}-{nm(p)}/{nm(q)}")
        prev = (p, q, iv)
    return out

def played(m, rub=.28):
    P, bars = m.score(); bar = lambda t: int(np.searchsorted(bars, t + .03)); seen = {}
    al = sorted((t, d, p, v, k) for k, ns in P.items() for t, d, p, v in ns)
    for i, (t, d, p, v, k) in enumerate(al):
        for u, e, q, w, l in al[i + 1:]:
            if u > t + d: break
            o, s = min(t + d, u + e) - u, abs(p - q)
            if {k, l} & {"bass", "left", "thumb"} and s > 12: continue              # a flat ninth over its own root is a spice, not a slip
            if o > rub and s % 12 == 1 and s < 30: seen.setdefault(bar(u), {})[f"{nm(p)}({k})-{nm(q)}({l}) {o:.1f}s"] = 1
    for b, xs in sorted(seen.items()): say(f"rub, bar {b}", xs)
    line = lambda ns: [(t, d, p) for t, d, p, v in ns]
    if "bass" in P: say("parallels with the bass", parallels(line(next(iter(P.values()))), line(P["bass"]), bar))
    print("  notes a bar, by eight:", [round(sum(bars[i] <= q[0] < bars[min(i + 8, len(bars) - 1)] for q in al) / 8, 1) for i in range(0,
        len(bars) - 1, 8)])

def record(name):
    f = os.path.join(os.path.dirname(os.path.abspath(__file__)), f"../../../data/features/audio/record/music/{name}.ogg")
    if not os.path.exists(f): return
    x = load(f); d = reads(x); w = len(x) // 10; sharp = [look.facts(x[i:i + N(4)])["sharp"] for i in range(N(6), len(x) - N(12), N(12))]
    print(f"  {d['sec']:.0f}s {d['lufs']:.1f} LUFS, tenths", [round(loudness(x[i * w:(i + 1) * w], None)) for i in range(10)],
        f"boldest entry {d['jump']:.0f} dB; sharpness {np.median(sharp):.2f}, at worst {max(sharp):.2f}")
    print("  colour against the house:", "  ".join(f"{k} {a - b:+.0f}" for k, a, b in zip("30 110 300 800 2k 4k5".split(), d["bands"],
        HOUSE_BANDS)))

if __name__ == "__main__":
    for n in [a for a in sys.argv[1:] if a[0] != "-"]:
        m = importlib.import_module(n); print("==", n, m.TITLE)
        if hasattr(m, "written"): written(m, "--sheet" in sys.argv)
        played(m)
        if "--score" not in sys.argv: record(n)
