"""《数到三》  a waltz for a music box and, later, somebody at a felt piano; in F.   style: old_waltz

One, two, three - and the fourth note is the answer, which is G, which is not quite right. The box is the room's own
(soundkit's steel comb). It counts, is joined, and runs down one note early; the piano knows the note.
"""
from band import *
TITLE, STYLE, FILE, LUFS, BEATS = "数到三", "old_waltz", "count_to_three", -23.0, 3

BOX1 = """
c5:1 d5:1 a5:1+ | g5:2 f5:1- | d5:1 f5:1 bb5:1+ | a5:2 g5:1- | e5:1 g5:1 c6:1+ | a5:2 f5:1- | g5:1.5 a5:.5- bb5:1 | e5:2- r:1 |
c5:1 d5:1 a5:1+ | g5:2 f5:1- | d6:2+ c6:1 | db6:2 bb5:1- | a5:1 c6:1 a5:1- | g5:1 e5:1- g5:1- | f5:3- | r:1 c5:1-- e5:1-- |
"""
BOX2 = """
c5:1 d5:1 a5:1+ | g5:1 a5:.5- g5:.5- f5:1- | d5:1 f5:1 bb5:1+ | a5:1.5 bb5:.5- g5:1- | e5:1 g5:1 c6:1+ |
a5:1 g5:.5- f5:.5- d5:1- | g5:1 bb5:1 d6:1+ | c6:1 bb5:1- e5:1- |
c5:1 d5:1 a5:1 | g5:2 c6:1- | d6:1.5+ eb6:.5 d6:1 | db6:2 bb5:1- | c6:1 a5:1 f5:1- | e5:1 g5:1- bb5:1- | a5:3- | r:1 f5:1-- g5:1-- |
"""
BOX3 = """
a5:2 f5:1- | e5:2 g5:1- | f5:2- d5:1- | d5:2- f5:1- | f5:1 g5:1 d6:1+ | c6:3 | bb5:1 a5:1- g5:1- | e5:3- |
e5:1 g5:1 c6:1+ | a5:2 f#5:1- | d5:1 g5:1 bb5:1+ | g5:2 db5:1- | c5:1- f5:1 a5:1 | b5:2+ g5:1- | bb5:1 a5:1- g5:1- | e5:1- c5:1-- r:1 |
"""
BOX4 = """
c5:1- d5:1- a5:1 | g5:2- f5:1- | d5:1- f5:1- bb5:1 | a5:2- g5:1- | e5:1- g5:1- c6:1 | a5:2- f5:1- | g5:1- bb5:1 d6:1 | c6:2- e5:1- |
c5:1- d5:1- a5:1 | g5:2- f5:1- | d6:2 c6:1- | db6:2- bb5:1- | a5:1- c6:1- a5:1- | g5:1- e5:1-- g5:1-- | c5:1- d5:1- a5:1- | r:3 |
"""
CH = {"F": "f3 a4 c5", "F6": "f3 a4 d5", "Gm": "g3 bb4 d5", "C": "c4 bb4 e4", "Am": "a3 e4 g4", "Dm": "d4 a4 f4", "F7": "eb4 a4 c5",
    "Bb": "bb3 f4 d5", "Bbm": "bb3 f4 db5", "FC": "c4 f4 a4", "A7": "c#4 a4 g4", "DmC": "c4 a4 f4", "B": "b3 f4 a4", "FA": "a3 f4 c5",
    "D7": "f#3 c5 a4", "G7": "b3 f4 g4", "Bbm6": "bb3 g4 db5", "Cs": "c4 f4 bb4"}
A = "F F6 Gm C Am Dm Gm C F F7 Bb Bbm FC C F F".split(); B = "Dm A7 DmC B Bb FA Gm C Am D7 Gm Bbm6 FC G7 Cs C".split(); FORM = A + A + B + A

PIANO3 = """
r:1 a3:1- d4:1- | r:1 g3:1- c#4:1- | r:1 a3:1- d4:1- | r:1 a3:1- d4:1- | r:1 f4:1- d4:1- | r:1 f4:1- a3:1- | r:1 d4:1- f4:1- |
r:1 e4:1- bb3:1- |
[g3 c4]:3- | [f#3 c4]:3- | [g3 bb3]:3- | [g3 db4]:3- | [a3 f4]:3- | [f3 b3]:3- | [f3 bb3]:3- | [e3 bb3]:2-- r:1 |
"""
PIANO4 = """
a4:3-~ | c5:2-~ a4:1- | bb4:3-~ | e4:2- g4:1- | c5:3-~ | d5:2- a4:1- | bb4:3-~ | bb4:1- a4:1- g4:1- | a4:3-~ | eb4:2- f4:1- |
f4:3-~ | f4:2- db4:1- | c4:3-~ | bb3:3--~ | a3:3--~ | r:3 |
"""
ROOT3 = "d2 c#3 c3 b2 bb2 a2 g2 c3 a2 f#2 g2 bb2 c3 b2 c3 c2".split(); ROOT4 = "f2 f2 g2 c3 a2 d3 g2 c3 f2 eb3 bb2 bb2 c3 c3 f2 r".split()

def low_voice(form, start, r, thin):
    """The short teeth's patience: one, then sometimes two and three."""
    out = []
    for i, c in enumerate(form):
        a, b, d = [pitch(p) for p in CH[c].split()]; t = start + 3 * i; out.append((t, 1, [a], 0, 1))
        if i % 8 == 7 and len(form) == 16 and start == 144: continue
        k = r.random()
        if k > thin: out.append((t + 1, 1, [b - 12 if b > 69 else b], -2, 1))
        if k > thin + .12 or k < thin * .4: out.append((t + 2, 1, [d - 12 if d > 69 else d], -3, 1))
    return out

def score():
    r = seed("waltz")
    n = len(FORM)
    end = 3 * n
    box = read(BOX1, 3, 0, "box1") + read(BOX2, 3, 48, "box2") + read(BOX3, 3, 96, "box3") + read(BOX4, 3, 144, "box4")
    lo_ = low_voice(A, 0, r, .25) + low_voice(A, 48, r, .12) + [q for q in low_voice(B, 96, r, .75)] + low_voice(A[:14], 144, r,
        .45) + [(end - 6, 1, [pitch("f3")], 0, 1)]
    T = Tempo([(0, 104), (48, 108), (96, 104), (144, 105), (end - 22, 100), (end - 12, 72), (end - 6, 40), (end - 3, 24), (end, 24)],
        end + 12, 24, .012, [(48, .1), (96, .25), (144, .3)], "waltz", .004)
    pn = read(PIANO3, 3, 96, "p3") + read(PIANO4, 3, 144, "p4") + [(96 + 3 * i, 3, [pitch(p)], 0, 1) for i,
        p in enumerate(ROOT3)] + [(144 + 3 * i, 3, [pitch(p)], -1, 1) for i, p in enumerate(ROOT4) if p != "r"]
    dyn = [(0, -4), (48, 2), (90, 3), (96, -4), (126, 4), (144, -3), (end - 20, -8), (end, -14)]
    m3 = (3, (3, -1, 0))
    last = float(T(end - 4)) + 3.1
    P = perform(pn, T, 46, late=.006, loose=.008, roll=.02, dyn=dyn, metre=m3, seed_="w p", wob=3) + [(last, 1.25, pitch("g4"), 42),
        (last + 1.2, 9, pitch("f4"), 38), (last + 1.22, 9, pitch("a3"), 30), (last + 1.19, 9, pitch("f2"), 34),
        (last + 1.25, 9, pitch("c4"), 28)]
    return {"box": perform(box, T, 66, loose=.0022, dyn=dyn, contour=.1, metre=m3, seed_="w b", wob=2),
        "box low": perform(lo_, T, 52, loose=.0022, dyn=dyn, metre=m3, seed_="w l", wob=2),
        "piano": P}, [float(T(3 * i)) for i in range(n + 1)]

def comb(notes, sec, r):
    """The toy's own comb. A tooth that is plucked again is damped first, with the small click every real box has."""
    out = np.zeros(N(sec)); bank = {}; notes = sorted(notes)
    for i, (t, d, p, v) in enumerate(notes):
        k = (p, int(r.integers(3)))
        if k not in bank: bank[k] = tooth(p, r, soft=.45)
        y = bank[k] * (v / 66) ** 1.5; nxt = next((q[0] for q in notes[i + 1:] if q[2] == p), 1e9) - t
        if nxt < len(y) / SR: m = N(nxt); y = y[:m].copy(); f = min(m, N(.02)); y[-f:] *= np.linspace(1, 0, f)
        put(out, low(y, 4200 + 110 * v, 1), t)
    return out

def render(P):
    r = seed("waltz mix"); sec = max(t + d for ns in P.values() for t, d, *_ in ns) + 5; bx = comb(P["box"] + P["box low"], sec, r)
    _, bars = score()
    ped = [(a + .07, b + .03) for a, b in zip(bars[:-1], bars[1:])]
    pn = Bank(0, hold=9, slope=-.04, bright=(650, 3800)).play(pedalled(P["piano"], ped), sec, dark=.2, release=.22, ease=.004,
        noise=.018)
    body = strike(modes("wood", 310, plate(r, 26)), np.r_[1.0], .25)
    wood = sg.oaconvolve(bx, body / np.sqrt((body ** 2).sum()))[:len(bx)]
    bx = bx + .30 * wood * bx.std() / wood.std()
    gear = np.zeros(N(sec))
    k = [strike(modes("steel", f, bar(3), 30), tap(.5), .03) for f in (1500, 1750, 2050)]
    t = 0.0
    stop = max(q[0] for q in P["box"])
    while t < stop:
        put(gear, k[int(r.integers(3))], t, pick(r, .5, 1))
        t += .118 * (1 + 2.2 * np.clip((t - stop + 7) / 7, 0, 1) ** 2) * pick(r, .97, 1.03)
    return ({"box": place(level(bell(bx, 2600, -2, .8), -22.5), .12, .26, width=1.3), "piano": place(level(pn, -26.5), -.18, .22),
        "gear": place(level(gear, -56), .12, .2)}, lambda mix: tape(glue(mix, 2.5, 1.5, .45), .0005, .0001, .06, top=12000))
