"""《不是鸦弄的》  rain, an electric piano, a small kit, somebody's upright; in F, mostly avoiding it.   style: rain_tape

It is raining. The crow would like it noted that this was not its doing. Eight bars that never end where they should (the bass
is always one chord late in coming home), a tune of four notes and long looks out of the window; in the middle the drums stop to listen.
"""
from band import *
import recipes
TITLE, STYLE, FILE, LUFS = "不是鸦弄的", "rain_tape", "not_the_crow", -22.0

V = {"Bb": ("bb2", "d3 a3 c4 f4"), "Am": ("a2", "c3 g3 b3 e4"), "Ab": ("ab2", "c3 g3 bb3 eb4"), "Gm": ("g2", "bb2 f3 c4 d4"),
    "C": ("c3", "bb2 f3 a3 d4"), "Gf": ("gb2", "db3 f3 bb3 f4"), "F": ("f2", "a2 e3 g3 c4"), "Dm": ("d3", "c3 f3 a3 e4"),
    "Bbm": ("bb2", "db3 g3 c4 f4"), "Em": ("e3", "d3 g3 bb3 d4"), "A": ("a2", "g3 c#4 f4"), "Db": ("db3", "c3 f3 ab3 eb4"),
    "Gb": ("gb2", "bb2 f3 ab3 db4"), "FA": ("a2", "c3 f3 g3 c4"), "Eb": ("eb3", "g3 bb3 d4 f4")}
A = [["Bb"], ["Am", "Ab"], ["Gm"], ["C", "Gf"], ["F"], ["Dm"], ["Gm"], ["C"]]
A2 = A[:4] + [["FA"], ["Dm"], ["Gm", "Bbm"], ["C"]]
B = [["Db"], ["Gb"], ["Bbm"], ["Eb"], ["Dm"], ["Em", "A"], ["Gm"], ["C"]]
FORM = A[:4] + A + A2 + B + A + A2[:6] + [["Gm"], ["C"], ["F"], ["F"]]
NF = len(FORM)

# felt piano: few words.  (bar, text)
SAY = {4: "r:1.5 c5:.5- d5:.5- a5:1.5+~", 5: "g5:2-~ r:2", 6: "r:1.5 f5:.5- d5:.5- bb4:1.5-~", 7: "r:4",
    8: "r:.5 c5:.5- g5:.5 e5:.5- d5:2-~", 9: "r:1.5 a4:.5- c5:.5- e5:1.5~", 10: "d5:2-~ r:2", 11: "r:2.5 f5:.25-- e5:.25-- d5:1--~",
    12: "r:1.5 c5:.5- d5:.5- a5:1.5+~", 13: "g5:1 e5:.5- g5:.5- bb5:2", 14: "a5:1.5- f5:.5- d5:2-~", 15: "r:1 a4:.5- d5:.5- db5:2-",
    16: "c5:1- r:.5 c5:.5- f5:.5- g5:1.5~", 17: "e5:2-~ r:2", 18: "r:1 d5:.5- f5:.5- g5:.5 f5:.5- c5:1-~", 19: "d5:2--~ r:2",
    20: "r:1 ab4:1- c5:1- eb5:1-~", 21: "db5:2-~ bb4:2--~", 22: "r:1 c5:1- f5:1 g5:1~", 23: "f5:2-~ d5:2--~",
    24: "r:1.5 e5:.5- f5:.5- a5:1.5~", 25: "g5:1.5- d5:.5- c#5:2-~", 26: "r:1 bb4:1-- d5:1-- f5:1--~", 27: "r:4",
    28: "r:1.5 c5:.5- d5:.5- a5:1.5+~", 29: "g5:2- eb5:2-~", 30: "r:1.5 f5:.5- d5:.5- bb4:1.5-~", 31: "a4:2-~ r:2",
    32: "r:.5 c5:.5- g5:.5 e5:.5- d5:2-~", 33: "r:1.5 a4:.5- c5:.5- e5:1.5~", 34: "d5:1- f5:1- a5:2~", 35: "g5:1.5- e5:.5-- d5:2--~",
    36: "r:1.5 c5:.5-- d5:.5-- a5:1.5-~", 37: "g5:2-~ r:2", 39: "r:2 bb4:.5-- ab4:.5-- db5:1--", 40: "c5:2--~ r:2",
    42: "r:1.5 c5:.5-- d5:.5-- a5:1.5--~", 44: "g5:4--~"}
# vibraphone: what the rain says back
BACK = {13: "r:3 r:.5 g4:.5--", 17: "r:2.5 a4:.5- c5:1-~", 19: "r:1.5 a4:.5-- g4:.5-- f5:1.5--~", 29: "r:2.5 g4:.5-- bb4:1--~",
    31: "r:2.5 f4:.5-- bb4:1--", 33: "r:3 g4:1--~", 35: "r:3 a4:.5-- bb4:.5--", 37: "r:2 g4:.5-- c5:1.5--~", 41: "r:1 e4:1-- a4:2--~"}

def keys():
    """Electric piano: a chord, and now and then its own echo, one voice moved."""
    r = seed("ep"); out = []
    for i, ch in enumerate(FORM):
        quiet = i < 4 or 20 <= i < 28 or i >= NF - 4
        if len(ch) == 2:
            for j, c in enumerate(ch):
                out.append((4 * i + 2 * j - (.25 if j and not quiet and r.random() < .5 else 0), 1.85,
                    [pitch(p) for p in V[c][1].split()], -j, 1.0))
        else:
            ps = [pitch(p) for p in V[ch[0]][1].split()]
            k = 0 if quiet else int(r.integers(0, 4))
            out.append((4 * i, 11 if i == NF - 1 else (3.9, 2.3, 1.4, 3.9)[k], ps, 0, 1.0))
            if k == 1: out.append((4 * i + 2.5, 1.4, ps[1:], -2, 1.0))
            if k == 2: out += [(4 * i + 1.75, .6, ps[2:], -3, .8), (4 * i + 2.5, 1.4, ps[1:], -1, 1.0)]
            if k == 3: out.append((4 * i + 3.5, .45, [ps[-1] + 2], -3, 1.0))
    return out

def upright():
    r = seed("lofi bass"); out = []
    for i, ch in enumerate(FORM):
        if i < 4 or 20 <= i < 24: continue
        if i == NF - 1: out.append((4 * i, 8, [pitch(V[ch[0]][0])], 0, 1)); continue
        nxt = pitch(V[FORM[min(i + 1, NF - 1)][0]][0])
        if len(ch) == 2: out += [(4 * i + 2 * j, 1.7, [pitch(V[c][0])], 0, 1) for j, c in enumerate(ch)]
        else:
            p = pitch(V[ch[0]][0]); five = p + 7 if p < 43 else p - 5; out += [(4 * i, 1.4 if r.random() < .6 else 2.2, [p], 0, 1)]
            if r.random() < .8: out.append((4 * i + 2.5, .9, [five if r.random() < .5 else p], -1, .9))
            if r.random() < .45: out.append((4 * i + 3.5, .45, [nxt + (2 if nxt < p else -2)], -2, .9))
    return out

def score():
    end = 4 * NF
    T = Tempo([(0, 71), (end - 16, 71), (end, 62)], end, 32, .008, [(80, .05), (end - 8, .1)], "lofi", .004)
    f = swing(.56, .5)
    dyn = [(0, -8), (16, -2), (48, 3), (78, 3), (82, -6), (110, -2), (114, 3), (150, 2), (164, -6), (end, -16)]
    say = [q for b, s in SAY.items() for q in shift(read(s, name=f"say {b}"), 4 * b)]
    back = [q for b, s in BACK.items() for q in shift(read(s, name=f"back {b}"), 4 * b)]
    return {"felt": breathe(perform(say, T, 58, f, late=.034, loose=.010, legato=1.1, dyn=dyn, contour=.25, seed_="lf"), 5),
        "vibes": perform(back, T, 46, f, late=.030, loose=.01, legato=1.2, dyn=dyn, seed_="lv"),
        "keys": perform(keys(), T, 46, f, late=.010, loose=.008, roll=.030, dyn=dyn, contour=-.05, seed_="lk", top=4),
        "bass": perform(upright(), T, 58, f, late=.016, loose=.006, dyn=dyn, seed_="lb")}, [float(T(4 * i)) for i in range(NF + 1)]

def kit(bars, r, sec):
    """A cloth over everything. Kick: a heel on a wooden floor. Snare: a brush on a book. Hat: two coins in a pocket. Late, and never the same."""
    o = [np.zeros(N(sec)) for _ in range(3)]
    t = clock(.28)
    kick = np.sin(TAU * np.cumsum(52 + 62 * np.exp(-t * 34)) / SR) * np.exp(-t * 15) * (1 - np.exp(-t * 500))
    kick += .35 * np.sin(TAU * np.cumsum(118 + 90 * np.exp(-t * 50)) / SR) * np.exp(-t * 34)
    kick = kick + .25 * np.pad(desk(tap(2.5), weight=1) * 2, (0, len(t)))[:len(t)]
    sn = [painted(.17, lambda q, f: (hump(f, 1500, .9) + .3 * hump(f, 3800, .6)) * np.exp(-q * 26), r,
        win=512) * (1 - np.exp(-clock(.17) * 400)) for _ in range(8)]
    sn = [s / np.abs(s).max() for s in sn]
    bk = strike(modes("card", 205, plate(r, 16)), tap(2), .12)
    bk /= np.abs(bk).max()
    ht = [painted(.045, lambda q, f: hump(f, 6200, .4) * np.exp(-q * 95), r, win=256) for _ in range(8)]
    ht = [h / np.abs(h).max() for h in ht]
    for i, (a, b) in enumerate(zip(bars[:-1], bars[1:])):
        if i < 8 or 20 <= i < 28 or i >= NF - 5: continue
        L = b - a; T = lambda q: a + L * q / 4 + r.normal(0, .004); sw = .06; end8 = i % 8 == 3
        for q, g in ((0, 1), (2.5 + sw, .72)) if i % 2 == 0 else ((0, .95), (1.75 + sw * .5, .5), (2.5 + sw, .7)):
            put(o[0], kick, T(q) + .006, g * pick(r, .9, 1.05))
        if end8: put(o[0], kick, T(3.5 + sw), .4)
        for q in (1, 3): put(o[1], sn[int(r.integers(8))], T(q) + .016, pick(r, .8, 1)); put(o[1], bk, T(q) + .014, .55)
        if r.random() < .3: put(o[1], sn[int(r.integers(8))], T(3.75), .18)
        for k in range(8):
            if i >= 12 or k % 2 == 0:
                put(o[2], ht[int(r.integers(8))], T(k / 2 + (sw if k % 2 else 0)) + .004, (.8, .42)[k % 2] * pick(r, .7, 1.1))
    return o

def render(P):
    r = seed("lofi mix"); sec = max(t + d for ns in P.values() for t, d, *_ in ns) + 5; _, bars = score()
    ep = Bank(4, slope=-.05, bright=(900, 4500), hold=7).play(P["keys"], sec, release=.25, dark=.3, detune=1.5)
    ep = warm(ep, .3)
    trem = np.sin(TAU * 2.1 * np.arange(len(ep)) / SR)
    fp = Bank(0, hold=9, slope=-.04, bright=(750, 4200)).play(P["felt"], sec, dark=.2, release=.5, ease=.004, noise=.016, detune=1.5)
    vb = Bank(11, slope=-.05, bright=(900, 5000), hold=6).play(P["vibes"], sec, release=.6, dark=.4)
    ba = Bank(32, slope=0, bright=(600, 2600)).play(P["bass"], sec, release=.09)
    ba = bell(bell(warm(ba, .3), 190, 2.5, .8), 620, 2.5, .8)
    k, s, h = kit(bars, r, sec)
    e = place(level(bell(ep, 260, -2), -25.8), 0, .16)
    e *= 1 + .10 * np.stack([np.pad(trem, (0, len(e) - len(trem))), -np.pad(trem, (0, len(e) - len(trem)))], 1)
    def weather(mix):
        """Tape over the band, rain outside the tape."""
        mix = tape(shelf(glue(mix, 2.5, 1.6, .2), 3500, 2), .0011, .0002, .18, top=9000)
        f = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../../data/features/audio/ambience/amb_rain.ogg")
        rain = load(f) if os.path.exists(f) else recipes.build("ambience/amb_rain")
        n = len(mix)
        q = gain(-37.5 - gated(rain))
        rain = np.tile(rain, (n // len(rain) + 2, 1))[:n]
        b20, b28, end = bars[20], bars[28], bars[-1]
        up = np.interp(np.arange(n) / SR, [0, 2, bars[4], b20 - 3, b20 + 2, b28 - 3, b28 + 3, end - 12, end, end + 7],
            [.0, 1, .75, .62, 1.25, 1.25, .62, .7, 1, 0])
        return mix + rain * q * up[:, None]
    return {"felt": place(level(fp, -25), .10, .30), "vibes": place(level(vb, -29.5), -.30, .40), "keys": e,
        "bass": place(level(ba, -26.5), 0, .04), "kick": place(level(k, -29), 0, .05), "brush": place(level(s, -34), .05, .16),
        "hat": place(level(h, -45), .18, .10)}, weather
