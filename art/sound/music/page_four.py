"""《第四页》  rain, electric piano, guitar, felt piano, upright bass, a small kit; in F.   style: rain_tape

After thirty visits the crow turns a page. Don't tell anyone. It is the tune of page three, slower, and under every note there is now another
chord; where the old song went back to its beginning, this one goes on, and that is what is written on page four.
"""
from players import *
TITLE, STYLE, FILE, LUFS = "第四页", "rain_tape", "page_four", -22.0

THREE = """r:.5 c4:.5- d4:.5- a4:1.5+ g4:1~ | _:1.5 f4:.5- d4:2~ | r:.5 d4:.5- f4:.5- bb4:1.5+ a4:1~ | _:1.5 g4:.5- e4:2~ |
r:.5 e4:.5- g4:.5- c5:1.5+ a4:1~ | _:.5 g4:.5- bb4:1.5 a4:1.5~ | g4:2~ f4:1- g4:1- | a4:2.5~ r:1.5 |"""
# read again, it is no longer word for word
THREE2 = """r:.5 c4:.5- d4:.5- a4:1+ c5:.5- g4:1~ | _:1 a4:.5- f4:.5- d4:2~ |
r:.5 d4:.5- f4:.5- bb4:1+ d5:.5- a4:1~ | _:1 bb4:.5- g4:.5- e4:2~ |
r:.5 e4:.5- g4:.5- c5:.5 e5:1+ a4:1~ | _:.5 g4:.5- bb4:1 d5:.5- a4:1.5~ | g4:1.5 bb4:.5- db5:1 g4:1- | a4:2.5~ r:1.5 |"""
# what comes after
FOUR = """r:1.5 c5:.5- f5:1+ e5:1~ | _:1 c5:.5- d5:.5- a4:2~ | r:1.5 bb4:.5- d5:1 c5:1~ | _:1 bb4:.5- g4:.5- f4:2~ |
r:.5 g4:.5- bb4:.5 d5:.5- f5:1.5+ e5:.5- | d5:1 c5:.5- d5:.5- a4:2~ | bb4:1.5 a4:.5- g4:1- d5:1 | c5:3~ r:1 |"""
FOURS = """r:1 c5:.5- d5:.5- f5:.5+ g5:.5 e5:1~ | _:.5 d5:.5 c5:.5- d5:.5- a4:2~ |
r:1 a4:.5- bb4:.5- d5:1 c5:1~ | _:.5 db5:.5 bb4:.5- g4:.5- f4:2~ |
r:.5 g4:.5- bb4:.5 d5:.5- g5:1+ f5:.5- e5:.5- | e5:.5 d5:.5 c5:.5- e5:.5- d5:2~ | bb4:1 d5:.5 c5:.5- bb4:1- g4:1 | c5:2.5~ r:1.5 |"""
FOUR2 = """r:1.5 c5:.5- f5:1+ g5:1~ | _:.5 e5:1 c5:.5- a4:2~ | r:1.5 bb4:.5- d5:1 f5:1~ | _:1 e5:.5- d5:.5- c5:2~ |
r:.5 g4:.5- bb4:.5 d5:.5- g5:1.5+ f5:.5- | e5:1 d5:.5- e5:.5- c5:2~ | d5:1.5 c5:.5- bb4:1- g4:1- | a4:3~ r:1 |"""
AGAIN = """r:.5 c4:.5- d4:.5- a4:1.5 g4:1~ | _:2 f4:.5- d4:1.5~ | r:.5 d4:.5- f4:.5- bb4:1 c5:.5- a4:1~ | _:1.5 g4:.5- e4:2~ |
r:.5 e4:.5- g4:.5- c5:1 d5:.5 a4:1~ | _:.5 g4:.5- bb4:1.5 a4:1.5~ | g4:2~ e4:2-~ | f4:2.5-~ r:1.5 |"""
LAST = """r:.5 c4:.5-- d4:.5-- a4:1.5- g4:1-~ | _:4 | r:4 | r:1 c5:.5-- f5:.5-- e5:2--~ | _:4 | r:4 |"""
ASIDE = {7: "r:3 c5:.5-- g5:.5--", 11: "r:2 e5:.5-- g5:.5-- c6:1--~", 15: "r:2 r:.5 g5:.5-- e5:1--~", 19: "r:3 d5:.5-- c5:.5--",
    35: "r:2.5 e5:.5-- c5:1--~", 37: "r:3 a5:.5-- g5:.5--", 39: "r:2.5 d5:.5-- e5:1--~", 43: "r:2 r:.5 c5:.5-- f5:1--~",
        47: "r:2.5 c5:.5-- f5:1--~", 51: "r:2 a5:.5-- g5:.5-- e5:1--"}
CT = "BbM7 | Dm7 | Gm7 | C9sus C9 | Am7 | Gm7/Bb | Bbm6 | FM7 |"
CF = "F6 | Dm7 | Gm7 | Bbm6 | Gm7 | Am7 Dm7 | Gm7 | C9sus |"
CF2 = "F6 | Am7 | Gm7 | C9sus C9 | Gm7 | Am7 | Gm7 C9 | F6 |"
CT2 = "BbM7 | Dm7 | Gm7 | C9sus C9 | Am7 | Gm7/Bb | C9 | Dm7 |"
CHART = "BbM7 | Dm7 | Gm7 | C9sus |" + CT + CT2 + CF + CT + CF + CF2 + "BbM7 | Dm7 | BbM7 | FM7 | BbM7 | FM7 |"

def written():
    ch = chart(CHART); end = ch[-1][0] + 4; R = lambda s, b, n="page": shift(read(s, name=n), 4 * b)
    g = R(THREE, 4) + R(AGAIN, 12) + R(THREE2, 28) + R(LAST, 52)
    f = R(FOUR, 20) + R(FOURS, 36) + R(FOUR2, 44) + [q for b, s in ASIDE.items() if b < 20 or 28 <= b < 36 for q in R(s, b, f"aside {b}")]
    vs = voices(ch, g + f, 4, 50, 70, 60, above=True)
    ks = [k for k in comp(vs, [((0, 3.8),), ((0, 2.2), (2.5, 1.4)), ((0, 1.6), (1.75, .6), (2.5, 1.3)), ((0, 3.4), (3.5, .45)), ((.5, 3.3),
        )], seed_="four k") if k[0] < end - 8] + [(end - 8, 8, vs[-2][2], -2, 1)]
    vb = [(t, d, [p[0]], a - 1, h) for t, d, p, a, h in R(FOURS, 36)]; second_ = second(vb, ch)          # second time the page is read by two
    ba = late(ch, "four b", 16, end - 8)
    ba.append((end - 8, 8, [46], -1, 1))
    return dict(guitar=sorted(g), felt=sorted(f), vibes=second_, keys=ks, bass=ba, chart=ch)

def score():
    W = written(); n = len([b for b in CHART.split("|") if b.strip()]); end = 4 * n
    T = Tempo([(0, 70), (end - 16, 70), (end, 60)], end, 32, .008, [(80, .06), (144, .06), (end - 8, .12)], "four", .004)
    dyn = [(0, -4), (16, -4), (28, -1), (48, 0), (80, 1), (108, 3), (112, -3), (144, 0), (176, 3), (204, 0), (210, -5), (end, -13)]
    return hands(W, T, dict(guitar=dict(vel=60, late=.03, loose=.009, legato=1.05, contour=.25), felt=dict(vel=56, late=.03, loose=.009,
        legato=1.08, contour=.25), vibes=dict(vel=44, late=.034, loose=.008, legato=1.15),
        keys=dict(vel=44, late=.008, loose=.008, roll=.028, contour=-.05, top=4), bass=dict(vel=58, late=.014, loose=.006)), dyn,
            swing(.565, .5), "four"), [float(T(4 * i)) for i in range(n + 1)]

def render(P):
    sec = sec_of(P, 5); _, bars = score(); tm = lambda b: np.interp(b, np.arange(len(bars)) * 4, bars); n = len(bars) - 1; f = swing(.565, .5)
    ep = Bank(4, slope=-.05, bright=(900, 4600), hold=7); ks = warm(ep.play(P["keys"], sec, release=.25, dark=.3, detune=1.5), .3); hits = []
    for b in range(8, n - 6):
        if b in (19, 35): continue                                  # the kit turns the page too
        hits += [(4 * b + o, "kick", g) for o, g in (((0, 1), (2.75, .6)) if b % 2 == 0 else ((0, .95), (1.5, .45), (2.5,
            .7)))] + [(4 * b + o, "tap", .85) for o in (1, 3)]
        if b % 4 == 3: hits += [(4 * b + 3.75, "tap", .22)]
        hits += [(4 * b + k / 2, "foot", (.65, .32)[k % 2]) for k in range(8) if b >= 20 and b % 8 != 7 or k % 2 == 0]
    d = drums(hits, tm, sec, f, "four d", late=.014)
    def weather(mix):
        """Tape over the band, rain outside the tape."""
        mix = tape(shelf(glue(mix, 2.5, 1.6, .2), 3500, 2), .0010, .0002, .18, top=9500); n_ = len(mix)
        rain = load(os.path.join(os.path.dirname(os.path.abspath(__file__)),
            "../../../data/features/audio/ambience/amb_rain.ogg")); q = gain(-38.5 - gated(rain)); rain = np.tile(rain, (n_ // len(rain) + 2, 1))[:n_]
        up = np.interp(np.arange(n_) / SR, [0, 2, bars[4], bars[19], bars[20], bars[28], bars[30], bars[-4], bars[-1], bars[-1] + 6], [0, 1,
            .7, .65, .45, .45, .7, .7, 1, 0])
        return mix + rain * q * up[:, None]
    return {"guitar": place(level(box_guitar(P["guitar"], sec), -24.6), .14, .26), "felt": place(level(felt(P["felt"], sec, release=.5),
        -25.2), -.14, .3), "vibes": place(level(vibes(P["vibes"], sec, .5, .6), -31), .3, .36),
        "keys": place(level(bell(ks, 260, -2), -26), -.05, .16), "bass": place(level(bell(upright_bass(P["bass"], sec, 1), 190, 1, .8),
            -26.5), 0, .04),
        "kick": place(level(d["kick"], -29.5), 0, .05), "brush": place(level(d["tap"], -36), .06, .16), "hat": place(level(d["foot"],
            -47.5), .18, .1)}, weather
