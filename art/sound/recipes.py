"""recipes: every sound of the room, group by group. A recipe takes (r, take) and returns a dry mono sound; the table line
above it says which files it makes, how loud they are (loudest 400 ms, LUFS) and how much room they stand in.

    @sound("tea/tea_tap_%d", 4, -30)       # four takes, tea_tap_1 .. tea_tap_4
"""
from soundkit import *
import crow_voice as cv

ALL = {}          # file -> dict(make, lufs, room, loop, ...)

def sound(name, takes=1, lufs=-30, wet=.9, far=0, drive=.12, top=14000, loop=False, stereo=False, floor=-62, crest=13):
    def add(f):
        for k in range(1, takes + 1):
            ALL[name % k if "%d" in name else name] = dict(make=f, take=k, key=name, lufs=lufs, wet=wet, far=far, drive=drive, top=top,
                                                           loop=loop, stereo=stereo, floor=floor, crest=crest)
        return f
    return add

def build(file):
    """One finished sound, ready to save."""
    s = ALL[file]; r = seed(s["key"], s["take"]); x = s["make"](r, s["take"])
    if s["loop"]:                                     # no grain in a loop may stand out so far that it comes back like a clock
        top = gain(s["crest"]) * x.std(); return match(top * np.tanh(x / top), s["lufs"], -2, None)
    x = low(warm(x, s["drive"]), s["top"], 1)
    if s["wet"]: x = room(x, s["wet"], s["far"], s["stereo"])
    return match(trim(x, s["floor"]), s["lufs"], -8 if s["lufs"] < -22 else -4)


# ---------------------------------------------------------------- stuff the groups share

def texture(sec, r, rate=35, deep=.55, loop=False):
    """Nothing soft moves evenly: a quick random swell to lay on rustles."""
    w = np.exp(deep * wander(sec, rate, r, loop, .15)); return w / w.mean()

def soft(r, sec, loud, f=2200, wide=.8, tilt=0, rate=35, deep=.55, bend=0):
    """Cloth, feathers, air: noise on a hill at f, uneven by `deep`, its hill climbing `bend` octaves over the sound."""
    y = painted(sec, lambda t, q: hump(q, f * 2 ** (bend * t / sec), wide, tilt), r, win=512)
    return y / y.std() * curve(loud, len(y)) * texture(sec, r, rate, deep)[:len(y)]

def thing(r, material, f0, form, ms, sec=.3, board=.5, bump=1.0, weight=.3):
    """A small object meets the desk: it rings, the desk answers."""
    F = tap(ms); a = strike(modes(material, f0, form), F, sec); b = desk(F, weight=weight)
    return together((0, bump / (np.abs(a).max() + 1e-9), a), (0, board / (np.abs(b).max() + 1e-9), b))

def drawn(r, material, f0, form, sec, loud, rate=420, ms=.7, damp=1.0):
    """One thing drawn over another: hundreds of small catches ring its body, so that one hears what it is made of, not air."""
    n = N(sec); x = np.zeros(n); at = np.nonzero(r.random(n) < rate / SR)[0]; x[at] = r.lognormal(0, .6, len(at))
    y = strike(modes(material, f0, form, damp), sg.fftconvolve(x * curve(loud, n), tap(ms))[:n], sec)
    return y / (np.abs(y).max() + 1e-9)

def paper(r, sec, loud, rate=500, a=1300, b=6500):
    x = crackle(sec, rate, r, a, b, 1.5, 2.0); x = x / (np.abs(x).max() + 1e-9)
    return (x + .20 * soft(r, sec, 1, 3000, 1.0, deep=.4)[:len(x)]) * curve(loud, len(x))

def chime(midi, sec=1.6, glass=.25, r=None, body="stone"):
    """The reward voice: a pebble that learnt to ring. Fundamental first, two short partials, a slow beat against itself."""
    f = float(hz(midi)); t = clock(sec); T = sec * .95 * (440 / f) ** .25
    y = np.sin(TAU * f * t) * np.exp(-6.91 * t / T) + .16 * np.sin(TAU * f * 1.0021 * t) * np.exp(-6.91 * t / (T * 1.1))
    octave = .10 + .45 * max(0, 1 - f / 520)             # a telephone has nothing below 400 Hz: there the octave carries the note
    for k, a, q in ((2.003, octave, .5), (2.756, .34 * glass * 2, .22), (5.404, .16 * glass * 2, .09), (8.93, .05 * glass, .04)):
        if k * f < 14000: y += a * np.sin(TAU * k * f * t + k) * np.exp(-6.91 * t / (T * q))
    return y * (1 - np.exp(-t / .0011)) / 1.35

def pebble(r, midi, sec=1.5, g=.22):
    """Chime with the drop it came from in front: a small bubble and a grain of stone on stone."""
    y = chime(midi, sec, g)
    tick = strike(modes("stone", 2100 * pick(r, .95, 1.05), bar(3)), tap(.3), .05)
    return together((0, 1, y), (0, .10 / np.abs(tick).max(), tick), (.0, .16, bubble(3260 / float(hz(midi + 12)) * 1.02, .10)))

def wide(a, b, mix=.35):
    """Two independent beds as left and right, with some of each in both so that headphones do not tear."""
    n = min(len(a), len(b)); return np.stack([a[:n] + mix * b[:n], b[:n] + mix * a[:n]], 1)

def circle(sec): return int(sec * SR) // 256 * 256 / SR            # loops want whole frames


# ---------------------------------------------------------------- crow: voice

for g, n, db, f in (
        ("wang", 4, -22, lambda r, k: cv.wang(r, .55, 67, pick(r, .36, .42), leak=(0, .35, .1, 0)[k - 1])),
        ("wanglook", 3, -22.5, lambda r, k: cv.wang(r, .45, 67, pick(r, .36, .40), True)),
        ("wangsmall", 3, -26, lambda r, k: cv.wang(r, .10, 65, pick(r, .27, .31))),
        ("wangbig", 3, -21, lambda r, k: cv.wang(r, 1.1, 72, pick(r, .43, .48))),
        ("startle", 4, -23, cv.startle), ("happy", 4, -24, cv.happy), ("greet", 4, -24, cv.greet),
        ("pickup", 3, -23, cv.pickup), ("chatter", 4, -25, cv.chatter),
        *((f"talk_{m}", n, db, lambda r, k, m=m: shelf(cv.mutter(r, m), 1200, 5)) for m, n, db in (("small", 9, -32.5), ("short", 10, -31),
            ("normal", 24, -31), ("long", 20, -31), ("ask", 10, -31), ("shy", 10, -31), ("sleepy", 14, -31), ("big", 8, -28)))):
    sound(f"crow/crow_{g}_%d", n, db, wet=.8, top=7500, drive=.1)(lambda r, k, f=f: high(f(r, k), 170, 2))

@sound("crow/crow_purr_loop", 1, -30, loop=True)
def _(r, k): return low(high(cv.purr(r, circle(11.52), 25.5, 4), 120), 5000)
@sound("crow/crow_purr_slow_loop", 1, -31, loop=True)
def _(r, k): return low(high(cv.purr(r, circle(12.8), 20.5, 3, .9, .16), 120), 4000)
@sound("crow/crow_sleep_loop", 1, -36, loop=True)
def _(r, k): return cv.asleep(r)


# ---------------------------------------------------------------- crow: body

def claw(r, weight=1.0, pad=1.0):
    """A small foot: two or three claws tick a few milliseconds apart, then the pad lands."""
    parts = []
    for i in range(int(r.integers(2, 4))):
        F = tap(pick(r, .35, .6)); c = strike(modes("keratin", pick(r, 1500, 2300), bar(3)), F, .03)
        parts += [(i * pick(r, .002, .005), .26 * weight ** .5 * pick(r, .5, 1) / np.abs(c).max(), c), (i * .003, .5 * weight, desk(F))]
    F = tap(pick(r, 2.4, 3.6)); d = desk(F); parts.append((pick(r, .006, .011), pad * weight / np.abs(d).max() * .8, d))
    parts.append((.004, .05 * weight, soft(r, .05, [(0, 0), (.008, 1), (.05, 0)], 900, .7)))
    return together(*parts)

@sound("crow/crow_step_%d", 10, -34)
def _(r, k): return claw(r, pick(r, .8, 1.1))

@sound("crow/crow_hop_%d", 9, -33)
def _(r, k):
    """Both feet, a blink apart, in the frame that shows them touch; the feathers arrive behind them."""
    gap = pick(r, .012, .024)
    return together((0, 1, claw(r, 1.2)), (gap, .8, claw(r, 1.1)),
        (.012, .08, soft(r, .13, [(0, 0), (.035, 1), (.13, 0)], 1500, .8, bend=-.6)))

@sound("crow/crow_land_%d", 3, -30)
def _(r, k):
    d = desk(tap(4), weight=.8)
    return together((0, 1, claw(r, 1.4)), (.014, .9, claw(r, 1.3)), (.018, 1.1 / np.abs(d).max(), d),
                    (.02, .16, soft(r, .2, [(0, 0), (.02, 1), (.2, 0)], 1300, .9, bend=-.5)))

def paw(r, weight=1.0):
    """The same foot on cloth: no claw is heard, only the pad, and the desk from far below."""
    t = clock(.09); f = 185 * pick(r, .92, 1.1); e = np.exp(-t * 52) * (1 - np.exp(-t * 700))
    body = (np.sin(TAU * f * t * (1 - t)) + .85 * np.sin(TAU * 2.9 * f * t * (1 - t)) * np.exp(-t * 25)) * e     # a telephone has only the second
    d = desk(tap(pick(r, 3, 4)), weight=.3)
    return weight * together((0, 1, body), (0, .4 / np.abs(d).max(), d), (0, .13, soft(r, .05, [(0, 0), (.006, 1), (.05, 0)], 720, .6)),
        (pick(r, .018, .03), .05, paper(r, .03, [(0, 1), (.03, 0)], 300, 700, 2200)))

def claw_sill(r, weight=1.0):
    """And on the sill: painted wood that lies on a wall. Nothing hums below it; the claws are all there is."""
    body = lambda f, ms: thing(r, "softwood", f, plate(r, 12, 2.2), ms, .07, 0)
    ticks = [(i * pick(r, .003, .007), .55 * pick(r, .6, 1), norm(strike(modes("keratin", pick(r, 1900, 2700), bar(3)), tap(.35), .025)))
        for i in range(int(r.integers(2, 4)))]
    return weight * together(*ticks, (0, 1, high(body(pick(r, 560, 660), 1.3), 380)))

for g, n, db, make in (("step", 9, -35, lambda r, foot: foot(r, pick(r, .8, 1.1))),
        ("hop", 7, -33.5, lambda r, foot: together((0, 1, foot(r, 1.1)), (pick(r, .012, .024), .8, foot(r, 1)))),
        ("land", 3, -31, lambda r, foot: together((0, 1, foot(r, 1.3)), (.014, .9, foot(r, 1.2)),
            (.02, .12, soft(r, .2, [(0, 0), (.02, 1), (.2, 0)], 1300, .9, bend=-.5))))):
    for ground, foot in (("cloth", paw), ("sill", claw_sill)):
        sound(f"crow/crow_{g}_{ground}_%d", n, db)(lambda r, k, make=make, foot=foot: make(r, foot))

@sound("crow/crow_plop_%d", 3, -29)
def _(r, k):
    """Pomf: a ball of feathers sits down. Air first, then the belly, then the feathers find their places."""
    t = clock(.16)
    f = 205 * pick(r, .93, 1.07) * (1 - .25 * np.minimum(t / .06, 1))
    belly = np.sin(TAU * np.cumsum(f) / SR) * np.exp(-t * 42) * (1 - np.exp(-t * 380))
    belly += .5 * np.sin(TAU * np.cumsum(f * 2.1) / SR) * np.exp(-t * 60) * (1 - np.exp(-t * 300))
    return together((0, 1, belly), (0, .35, soft(r, .13, [(0, 0), (.016, 1), (.05, .4), (.13, 0)], 620, .8)),
                    (.03, .09, soft(r, .28, [(0, 0), (.04, 1), (.13, .35), (.28, 0)], 2100, .8, bend=-.4)), (.012, .22, claw(r, .5)))

@sound("crow/crow_peck_%d", 5, -30)
def _(r, k):
    F = tap(pick(r, .40, .60))
    a = strike(modes("keratin", pick(r, 1150, 1350), bar(4)), F, .05)
    b = strike(modes("wood", 430, plate(r, 22, 1.9)), F, .16)
    d = desk(F)
    hit = together((0, .55 / np.abs(a).max(), a), (0, .5 / np.abs(b).max(), b), (0, .6 / np.abs(d).max(), d))
    return together((0, 1, hit), (pick(r, .034, .048), .16, hit))

@sound("crow/crow_stomp_%d", 3, -29)
def _(r, k):
    """A very small foot with a large opinion."""
    d = desk(tap(1.3), weight=.5); return together((0, 1, claw(r, 1.5)), (.006, 1.3 / np.abs(d).max(), d), (.07, .10, claw(r, .4)))

@sound("crow/crow_flap_%d", 8, -29)
def _(r, k):
    """A wing is a sail: it fills with a small dull whup, and only then do its feathers whisper."""
    s = pick(r, .9, 1.1); t = clock(.11 * s); f = 208 * pick(r, .94, 1.06) * (1 - .35 * t / t[-1])
    whup = np.sin(TAU * np.cumsum(f) / SR) * np.sin(np.pi * np.minimum(t / (.075 * s), 1)) ** 1.5
    whup += .30 * np.sin(TAU * np.cumsum(2.3 * f) / SR) * np.sin(np.pi * np.minimum(t / (.055 * s), 1)) ** 2
    down = soft(r, .14 * s, [(0, 0), (.04 * s, 1), (.08 * s, .4), (.14 * s, 0)], 560, .5, bend=-.5, deep=.25)
    quills = drawn(r, "keratin", 720, bar(4), .09, [(0, 0), (.03, 1), (.09, 0)], 260, .9, .35)
    return together((0, 1, whup), (0, .20, down), (.02, .16, quills), (.10 * s, .07, soft(r, .11, [(0, 0), (.03, 1), (.11, 0)], 2100, .6)),
        (.105 * s, .10, quills[::-1]))

@sound("crow/crow_shake_%d", 3, -27)
def _(r, k):
    """抖毛: eleven turns a second, each wing in turn, and the little yellow bag a moment behind."""
    sec = pick(r, .72, .85); t = clock(sec); rate = 11.5 - 3.5 * t / sec; ph = TAU * np.cumsum(rate) / SR
    e = curve([(0, 0), (.06, .8), (.25, 1), (sec * .75, .55), (sec, 0)], len(t))
    a = soft(r, sec, 1, 2400, .75, deep=.4) * np.clip(np.sin(ph), 0, 1) ** 1.3
    b = soft(r, sec, 1, 1850, .75, deep=.4) * np.clip(-np.sin(ph), 0, 1) ** 1.3
    x = (a + .9 * b) * e + .35 * soft(r, sec, 1, 560, .7) * np.abs(np.sin(ph)) ** 2 * e
    bag = [(np.interp(q, ph / np.pi, t) + .022, .5 * e[min(len(e) - 1, int(np.interp(q, ph / np.pi, t) * SR))],
        soft(r, .04, [(0, 0), (.003, 1), (.04, 0)], 480, .6)) for q in np.arange(1, ph[-1] / np.pi, 2)]
    bag = [(t, 2.2 * g, together((0, 1, y), (.002, 1.2, thing(r, "softwood", pick(r, 620, 900), bar(3), 1.6, .05, 0)))) for t, g, y in bag]
    return together((0, .62, x), *bag, (sec + .03, .25, cv.clop(r)))

@sound("crow/crow_preen_%d", 3, -33)
def _(r, k):
    parts, t = [], 0
    for i in range(int(r.integers(3, 5))):
        d = pick(r, .10, .17); pull = drawn(r, "keratin", pick(r, 620, 780), bar(4), d, [(0, 0), (d * .3, 1), (d, 0)], 500, .8, .3)
        parts += [(t, pick(r, .6, 1), pull), (t, .10, soft(r, d, [(0, 0), (d * .3, 1), (d, 0)], 1700, .7, bend=.4, deep=.5))]
        for j in range(int(d / .042)): parts.append((t + j * .042, 2.4 * pick(r, .4, 1), cv.clop(r, .2)))
        t += d + pick(r, .05, .12)
    return together(*parts)

@sound("crow/crow_cushion_puff_%d", 3, -31)
def _(r, k):
    return together((0, 1, soft(r, .34, [(0, 0), (.07, .6), (.15, 1), (.34, 0)], 700, .9, bend=-.8, deep=.3)),
        (.04, .22, soft(r, .36, [(0, 0), (.1, 1), (.36, 0)], 2400, .8)))

@sound("crow/crow_glide", 1, -33)
def _(r, k):
    """Air in spread quills: not one pitch but a breath that has one, sinking as it slows."""
    d = .95; e = [(0, 0), (.16, .8), (.36, 1), (d, 0)]; t = clock(d); f = 470 * 2 ** (-.55 * t / d) * (1 + .02 * wander(d, 7, r))
    air = soft(r, d, e, 620, .45, bend=-.5, rate=14, deep=.3); hum = np.sin(TAU * np.cumsum(f) / SR) * (1 + .5 * wander(d, 24, r)).clip(.2) * curve(e, len(t))
    return together((0, .5, air), (0, .62, hum), (0, .16, np.sin(TAU * np.cumsum(1.51 * f) / SR) * curve(e, len(t))))

@sound("crow/crow_rustle_%d", 4, -34)
def _(r, k):
    """Head first in the bag: canvas, and what lives in it (a peanut, a button)."""
    parts, t = [], 0
    for i in range(int(r.integers(3, 5))):
        d = pick(r, .08, .16)
        parts.append((t, .10 * pick(r, .5, 1), soft(r, d, [(0, 0), (d * .25, 1), (d, 0)], 1100 * pick(r, .8, 1.3), .7, rate=60, deep=.8)))
        for j in range(int(r.integers(1, 4))):
            what = ("softwood", pick(r, 760, 1100)) if r.random() < .7 else ("stone", pick(r, 1500, 1900))
            parts.append((t + d * pick(r, .1, .8), pick(r, .4, 1), thing(r, *what, bar(3), 1.1, .06, .15)))
        t += d * pick(r, .7, 1.2)
    return together(*parts)

@sound("crow/crow_rub_%d", 3, -34)
def _(r, k):
    """A head along something: the feathers are soft, the skull below them is not."""
    e = [(0, 0), (.08, 1), (.27, 0)]
    return together(*[(i * .26, g, x) for i, a in ((0, 1), (1, .75)) for g, x in (
        (.22 * a, soft(r, .27, e, 820, .6, bend=(.5, -.4)[i], rate=26, deep=.3)),
        (a, drawn(r, "softwood", 330 * (1, 1.12)[i], plate(r, 10), .27, e, 240, 2.4)))])

@sound("crow/crow_peanut_set_%d", 3, -30)
def _(r, k):
    """A shell with one tenant is put down, rocks once, is counted."""
    f = pick(r, 760, 880); a = thing(r, "softwood", f, plate(r, 9, 1.4), .8, .09, .35)
    return together((0, 1, a), (pick(r, .05, .07), .34, thing(r, "softwood", f * 1.16, plate(r, 9, 1.4), .7, .07, .2)),
        (pick(r, .10, .12), .12, a))

@sound("crow/crow_tear_%d", 3, -35)
def _(r, k): return low(together((0, .5, drip(r, pick(r, 2.0, 2.5), .12)), (0, .25, soft(r, .03, [(0, 1), (.03, 0)], 900, .7))), 3500)

@sound("crow/crow_eyes_found", 1, -28, drive=0)
def _(r, k): return together((0, .6, pebble(r, house(8), .8, .12)), (.085, .8, pebble(r, house(11), 1.2, .12)))

@sound("crow/crow_book_close", 1, -29)
def _(r, k):
    c = strike(modes("card", 165, plate(r, 18, 1.5)), tap(3.2), .16); d = desk(tap(3), weight=.8)
    return together((0, .10, soft(r, .03, [(0, .4), (.012, 1), (.03, 0)], 900, .8, bend=.6)), (.010, 1 / np.abs(c).max(), c),
        (.012, .5 / np.abs(d).max(), d), (.008, .14, paper(r, .12, [(0, 1), (.12, 0)], 700)))

def page(r, sec=.36, crisp=1.0):
    """Corner lifts, air goes under, the sheet bends through its own stiffness, and lies down."""
    bends = [(.05 + sec * pick(r, .05, .75), pick(r, .2, .8),
        norm(strike(modes("card", pick(r, 700, 1600), plate(r, 8)), tap(pick(r, .4, 1)), .03))) for _ in range(int(r.integers(4, 8)))]
    return together((0, .30 * crisp, paper(r, .08, [(0, 0), (.02, 1), (.08, 0)], 1100, 1500, 5200)),
        (.04, .22, soft(r, sec * .8, [(0, 0), (sec * .3, .8), (sec * .55, 1), (sec * .8, 0)], 720, .8, bend=.8, rate=18, deep=.35)),
        (.05, .34 * crisp, paper(r, sec * .8, [(0, .5), (sec * .2, .25), (sec * .5, 1), (sec * .8, 0)], 110, 1000, 4200)),
        *[(t, .30 * crisp * g, b) for t, g, b in bends])
def lie_down(r, g=1.0):
    c = strike(modes("card", 300, plate(r, 16, 1.4)), tap(2.2), .07)
    return together((0, .12, soft(r, .05, [(0, .3), (.012, 1), (.05, 0)], 1000, .8)), (.010, g * .6 / np.abs(c).max(), c),
        (.010, .26, paper(r, .07, [(0, 0), (.004, 1), (.07, 0)], 900, 1200, 4500)))
@sound("crow/crow_page_flip_%d", 3, -32)
def _(r, k): return page(r, pick(r, .32, .40))
@sound("crow/crow_page_land_%d", 3, -33)
def _(r, k): return lie_down(r)


# ---------------------------------------------------------------- beanbag, calendar

def beans(r, sec, rate, lo=420, hi=2300):
    """A thousand dry beans behind cloth, each a dull little knock."""
    return low(crackle(sec, rate, r, lo, hi, 2.4, 3.2), 2600, 2)

@sound("beanbag/bean_rustle_%d", 4, -33)
def _(r, k):
    d = pick(r, .26, .36); e = [(0, 0), (.04, 1), (d * .5, .5), (d, 0)]; b = beans(r, d, [(0, 300), (.05, 1500), (d, 80)])
    return together((0, 1 / b.std(), b), (0, .8, soft(r, d, e, 900, .8, deep=.5)))

@sound("beanbag/bean_plop_%d", 3, -29)
def _(r, k):
    t = clock(.2)
    f = 150 * pick(r, .93, 1.08) * (1 + .5 * np.exp(-t * 60))
    th = np.sin(TAU * np.cumsum(f) / SR) * np.exp(-t * 30) * (1 - np.exp(-t * 260))
    b = beans(r, .34, [(0, 2600), (.05, 1700), (.34, 40)])
    return together((0, 1.4, th), (.004, .09 / b.std(), b), (0, .28, soft(r, .12, [(0, 0), (.012, 1), (.12, 0)], 420, .6)))

@sound("beanbag/bean_refill_%d", 2, -31)
def _(r, k):
    """The seat breathes in: air through cloth, and the beans climbing back."""
    b = beans(r, .55, [(0, 200), (.2, 900), (.55, 60)])
    return together((0, .14 / b.std(), b), (0, 1, soft(r, .55, [(0, 0), (.2, 1), (.55, 0)], 620, .8, bend=.6, rate=14, deep=.3)))
@sound("beanbag/bean_shove_%d", 2, -30)
def _(r, k):
    b = beans(r, .3, [(0, 1800), (.3, 100)])
    push = drawn(r, "desk", 150, plate(r, 16), .24, [(0, 0), (.03, 1), (.24, 0)], 160, 4)      # its belly over the boards
    return together((0, .2 / b.std(), b), (0, 1.5, push), (0, .35, soft(r, .26, [(0, 0), (.05, 1), (.26, 0)], 460, .6, rate=45, deep=.4)))

@sound("beanbag/bean_loop", 1, -29, loop=True)
def _(r, k):
    s = circle(6.4); b = beans(r, s, 1400); c = painted(s, lambda t, f: hump(f, 800, .9), r, True)
    b = low(high(crackle(s, 1400, r, 420, 2300, 2.4, 3.2, True), 200), 2600); n = min(len(b), len(c))
    return (b[:n] / b.std() + .6 * c[:n] / c.std()) * texture(n / SR, r, 9, .25, True)[:n]

@sound("calendar/calendar_curl_%d", 3, -31, top=6000)
def _(r, k):
    return together((0, 1, paper(r, .30, [(0, .2), (.12, 1), (.30, 0)], [(0, 500), (.15, 300), (.3, 120)], 1000, 4000)),
        (0, .35, soft(r, .3, [(0, 0), (.15, 1), (.3, 0)], 900, .8, bend=.8)))

@sound("calendar/calendar_tear_%d", 4, -28, top=5000)
def _(r, k):
    """Fibres let go by the hundred; the strip that still holds gets shorter, so the sound climbs and hurries; then the sheet is free."""
    d = pick(r, .26, .34)
    lo = crackle(d, [(0, 700), (d * .3, 1500), (d, 3600)], r, 900, 3200, 1.8, 1.6)
    hi = crackle(d, [(0, 500), (d, 3600)], r, 1700, 3900, 1.8, 1.6)
    t = clock(d)
    x = lo * (1 - .35 * t / d) / lo.std() + .28 * hi * (.4 + .6 * t / d) / hi.std()
    x *= curve([(0, .25), (.03, .7), (d * .8, 1), (d, .5)], len(x)) * texture(d, r, 26, .45)[:len(x)]
    x = np.tanh(x / (2.5 * x.std())) * 2.5 * x.std()    # no fibre snaps
    return together((0, .3, x), (d - .01, .5, paper(r, .16, [(0, 1), (.05, .3), (.16, 0)], 260, 900, 4000)),
        (d, .22, soft(r, .14, [(0, 0), (.03, 1), (.14, 0)], 800, .8)))

@sound("calendar/calendar_tug", 1, -30)
def _(r, k):
    """It will not come off: the whole block lifts on its nail and knocks against the wall."""
    return together((0, .25, paper(r, .11, [(0, .3), (.03, 1), (.11, 0)], 500, 700, 2400)),
        (.0, 1, thing(r, "softwood", 420, plate(r, 14), 1.4, .14, .5)),
        (.075, .45, thing(r, "softwood", 450, plate(r, 14), 1.3, .12, .4)), (.002, .10, latch(r, 2100)))


# ---------------------------------------------------------------- stones: the ladder everything pitched belongs to

@sound("stone/stone_ding_%d", 8, -27, drive=0)
def _(r, k): return pebble(r, house(k + 4), 1.5 - .06 * k)                       # F5 G5 A5 C6 D6 F6 G6 A6

@sound("stone/stone_run_%d", 12, -28, drive=0)
def _(r, k): return pebble(r, house(k + 1), 1.0 - .03 * k, .14)                   # G4 .. A6, quick and light

def chord(r, notes, spread=.045, sec=2.4, g=.12):
    return together(*[(i * spread * pick(r, .85, 1.15), .9 ** i, pebble(r, m, sec, g)) for i, m in enumerate(notes)])

@sound("stone/stone_arrive", 1, -25, drive=0, stereo=True)
def _(r, k): return chord(r, (65, 72, 69, 79), .055, 2.2)                 # F C A G: home, and one step off

@sound("stone/stone_bell", 1, -15, drive=0, stereo=True)
def _(r, k):
    """A bowl the size of a walnut, heard from inside. It also ends the quiet hour, at 0.4 of this and perhaps in rain: so it is the
    loudest of the stones, and its octave, not its F, carries it through a telephone."""
    out = np.zeros(N(4.2)); t = clock(4.2)
    for q, a, T in ((1, .72, 4.0), (1.0026, .33, 4.2), (2.003, .62, 3.0), (2.0075, .22, 3.2), (2.83, .30, 1.6), (2.838, .14, 1.7),
        (5.42, .10, .6), (8.77, .03, .25)):
        out += a * np.sin(TAU * 349.23 * q * t + 2 * q) * np.exp(-6.91 * t / T)
    return together((0, 1, out * (1 - np.exp(-t / .003))), (0, .22, chime(60 + 12, 2.6, .1)),
        (0, .05, soft(r, .05, [(0, 1), (.05, 0)], 1200, .8)))

@sound("stone/stone_full", 1, -27, drive=0, stereo=True, wet=1.3)
def _(r, k):
    """No attack at all: light that comes up. It also opens every study hour, so it must be possible to miss it."""
    t = clock(2.3); e = np.where(t < .22, np.sin(np.pi * np.minimum(t, .22) / .44) ** 1.5, np.exp(-(t - .22) * 2.6)); y = np.zeros(len(t))
    for i, m in enumerate((53, 60, 65, 69, 79)):
        f = float(hz(m))
        y += (.5, .7, 1, .7, .28)[i] * (np.sin(TAU * f * t + i) + .5 * np.sin(TAU * f * 1.003 * t) + .34
            * np.sin(TAU * 2 * f * t)) * np.roll(e, N(.03 * i))
    return fades(y, .02, .3)


# ---------------------------------------------------------------- harvest, garden

@sound("harvest/harvest_grab_%d", 3, -32)
def _(r, k):
    """A fistful of stalks: they are green, they squeak a little, and one of them gives."""
    t = clock(.11); f = pick(r, 560, 680) * (1 + .35 * t / t[-1]); catch = .5 + .5 * np.sign(np.sin(TAU * np.cumsum(pick(r, 60, 75) + 0 * t) / SR))
    squeak = low(np.sin(TAU * np.cumsum(f) / SR) * catch * np.sin(np.pi * t / t[-1]) ** .8, 2600)
    return together((0, .55, squeak), (0, .10, soft(r, .12, [(0, 0), (.02, 1), (.12, 0)], 1500, .7, rate=70, deep=.6)),
        (pick(r, .04, .07), .8, thing(r, "softwood", pick(r, 520, 700), bar(3), 1.1, .05, 0)))

@sound("harvest/harvest_pop", 1, -28)
def _(r, k):
    """The last roots and the earth let go at once, in the frame that shows it: a round wet pop, and a little air rushing in."""
    snaps = [(i * .005 + pick(r, 0, .004), pick(r, .15, .4), low(thing(r, "softwood", pick(r, 500, 1100), bar(3), .6, .05, 0), 2500))
        for i in range(5)]
    t = clock(.13); f = 235 + 330 * (1 - np.exp(-t * 42)); pop = np.sin(TAU * np.cumsum(f) / SR) * np.exp(-t * 34) * (1 - np.exp(-t * 500))
    return together(*snaps, (.012, 1.5, pop), (.018, .05, soft(r, .16, [(0, 0), (.01, 1), (.16, 0)], 900, .9)),
        (.020, .5, bubble(5.2, .10)), (.04, .28, soil(r, .25, 240)))

def soil(r, sec, rate):
    x = low(crackle(sec, [(0, rate * 2), (sec, rate * .12)], r, 280, 1700, 1.8, 2.2), 2400)
    return x / (np.abs(x).max() + 1e-9)

@sound("harvest/harvest_crumbs_%d", 3, -35)
def _(r, k): return soil(r, .42, 150)

@sound("harvest/harvest_pod_%d", 12, -32)
def _(r, k):
    """A dry shell dropped among its fellows: husk first, and inside it a kalimba's worth of pitch, one rung up each time."""
    f = float(hz(house(k - 1)))
    t = clock(.5)
    y = (np.sin(TAU * f * t) + (.12 + .5 * max(0, 1 - f / 560)) * np.sin(TAU * 2 * f * t)) * np.exp(-t * 11) + .30 * np.sin(TAU * 2.756 * f * t) * np.exp(-t * 45)
    husk = thing(r, "softwood", pick(r, 780, 980), plate(r, 9, 1.4), .6, .08, .2)
    return together((0, 1, y * (1 - np.exp(-t * 900))), (0, .55, husk), (pick(r, .045, .06), .14, husk))

@sound("harvest/harvest_done", 1, -25, drive=0, stereo=True)
def _(r, k):
    return together(*[(i * .075, .95 ** i, pebble(r, m, 1.5, .16)) for i, m in enumerate((65, 69, 72, 79))],
        (.34, .6, pebble(r, 77, 2.0, .12)))

@sound("sparkle/sparkle_collect", 1, -29, drive=0)
def _(r, k):
    """A crumb of light: the room's lowest F of the high octave. The game plays it up the five house notes."""
    return chime(house(10), 1.1, .10) * (1 - np.exp(-clock(1.1) / .003))
@sound("harvest/weather_chime", 1, -28, drive=0, stereo=True)
def _(r, k):
    t, parts = 0, []
    for m in (86, 81, 84, 79, 81):
        parts.append((t, pick(r, .4, .9), strike(modes("glass", float(hz(m)), bar(4), .8), tap(.35), 2.2)))
        t += pick(r, .09, .26)
    return together(*parts)

@sound("watering/water_drop_%d", 6, -33)
def _(r, k):
    """On leaf and soil, not in a bath: mostly pat, a little plip."""
    leaf = low(thing(r, "card", pick(r, 420, 700), plate(r, 8), 1.1, .06, 0), 3500)
    return together((0, .8, leaf), (.004, .30, drip(r, pick(r, 1.8, 2.8), .2)), (.02, .12, soil(r, .05, 300)))

@sound("watering/water_patch_%d", 4, -27, drive=0)
def _(r, k):
    return together((0, .5, drip(r, 2.4, .1)), (.03, .8, pebble(r, house(k + 4), .9, .1)), (.12, .9, pebble(r, house(k + 6), 1.4, .1)))

def spray(r, sec, f, rate):
    n = N(sec); bed = painted(sec, lambda t, q: hump(q, f, .95), r, True); n = len(bed)
    pat = crackle(n / SR, rate, r, 700, 3400, 2.0, 2.0, True); bub = bubbles(r, n / SR, rate * .12, 1.1, 3.2)
    y = bed / bed.std() + .60 * pat / pat.std() + .42 * bub / bub.std()
    return shelf(np.tile(y, 2), 3400, -5)[n:] * texture(n / SR, r, 6, .16, True)[:n]

def bubbles(r, sec, rate, small, big, power=1.6):
    """A crowd of bubbles on a circle; big ones are rarer and louder."""
    kinds = [bubble(m, pick(r, .03, .14)) * (m / big) ** power for m in np.geomspace(small, big, 40)]
    at = np.sort(r.uniform(0, sec, int(sec * rate)))
    return grains(sec, at, lambda i: (pick(r, .2, 1) ** 2, kinds[min(39, int(40 * r.beta(1.1, 1.9)))]), True)

@sound("watering/water_spray_soft", 1, -30, loop=True)
def _(r, k): return spray(r, circle(9.6), 1500, 260)
@sound("watering/water_spray_full", 1, -28, loop=True)
def _(r, k): return spray(r, circle(9.6), 1900, 900)

@sound("watering/water_ready_1", 1, -29)
def _(r, k):
    return together((0, .5, thing(r, "steel", 620, ring(.02), 1.4, .28, .3)),
        (.07, .04, soft(r, .24, [(0, 0), (.07, 1), (.24, 0)], 700, .6, rate=12)), (.10, .6, bubble(4.2, .1)),
        (.19, .45, bubble(3.4, .1)), (.25, .2, bubble(2.6, .1)))

@sound("watering/water_finish", 1, -26, drive=0, stereo=True)
def _(r, k):
    return together((0, .4, drip(r, 2.6, .1)), *[(.04 + i * .09, .9, pebble(r, m, 1.7, .1)) for i, m in enumerate((72, 77, 81, 79))])


# ---------------------------------------------------------------- room

def latch(r, f=1500, ms=.5): return thing(r, "fitting", f, bar(4), ms, .12, .5, weight=.3)

@sound("room/switch_on", 1, -31, drive=.5)
def _(r, k):
    return together((0, .35, thing(r, "card", 1300, bar(3), .8, .03, .2)), (.021, 1, thing(r, "wood", 820, plate(r, 14), 1.2, .1, .5)),
        (.022, .16, latch(r, 2300, .7)))
@sound("room/switch_off", 1, -32, drive=.5)
def _(r, k):
    return together((0, .3, thing(r, "card", 1150, bar(3), .9, .03, .2)), (.017, 1, thing(r, "wood", 640, plate(r, 14), 1.4, .1, .5)),
        (.018, .10, latch(r, 1900, .7)))

def groan(r, sec, f, loud):
    """Dry wood on wood: stick and slip, a few dozen little catches a second, never the same twice. Kept short of a creak."""
    n = N(sec)
    rate = curve([(0, 24), (sec * .4, 40), (sec, 16)], n) * (1 + .25 * wander(sec, 12, r))
    c = np.cumsum(rate) / SR
    x = np.zeros(n)
    i = np.searchsorted(c, np.arange(int(c[-1])))
    x[i] = r.uniform(.3, 1, len(i))
    y = strike(modes("softwood", f, plate(r, 18)), sg.fftconvolve(x, tap(1.3))[:n], sec)     # fibres give way, they do not snap
    return y / np.abs(y).max() * curve(loud, n)

@sound("room/window_open", 1, -27)
def _(r, k):
    """The handle, the sash that comes free of its frame, its hinge, and then the air that was waiting outside."""
    return together((0, .6, latch(r, 1250)), (.045, .25, latch(r, 980)),
        (.09, 1, thing(r, "softwood", 210, plate(r, 24), 2.2, .25, .6, weight=1)),
        (.10, .10, norm(strike(modes("glass", 520, plate(r, 12), 18), tap(1.6), .16))),
        (.17, .22, groan(r, .5, 330, [(0, 0), (.08, 1), (.3, .5), (.5, 0)])),
        (.15, .055, soft(r, .95, [(0, 0), (.35, 1), (.95, 0)], 620, .9, bend=1.0, rate=10, deep=.3)))
@sound("room/window_close", 1, -27)
def _(r, k):
    """The game calls when a finger's breadth is left: a twelfth of a second later wood meets wood, the panes answer, the handle turns."""
    return together((0, .06, soft(r, .10, [(0, .3), (.07, 1), (.10, 0)], 1100, .9, bend=-1, rate=10, deep=.3)),
        (.08, 1, thing(r, "softwood", 185, plate(r, 24), 3, .28, .8, weight=1)),
        (.084, .16, norm(strike(modes("glass", 480, plate(r, 12), 18), tap(1.6), .2))), (.30, .45, latch(r, 1050)),
        (.352, .25, latch(r, 1380)))

# What is put down sounds of itself, and of the desk below it. The game plays large things lower.
def set_down(r, body, weight=.4, rock=.3, late=.05):
    d = norm(desk(tap(2 + 2 * weight), weight=weight)); return together((0, .75, body), (0, .9, d), (pick(r, late * .8, late * 1.2), rock, body))
@sound("room/put_wood_%d", 3, -31)
def _(r, k): return set_down(r, thing(r, "wood", 480 * pick(r, .95, 1.05), plate(r, 16), 1.1, .16, 0))
@sound("room/put_china_%d", 3, -31)
def _(r, k): return set_down(r, norm(cup(r, .7, .4, 790 * pick(r, .97, 1.03), 2.6)), .5, .35, .036)
@sound("room/put_glass_%d", 3, -31.5)
def _(r, k): return set_down(r, norm(strike(modes("glass", 1240 * pick(r, .97, 1.03), ring(.008), 5), tap(.8), .35)), .6, .28, .04)
@sound("room/put_metal_%d", 3, -31)
def _(r, k): return set_down(r, norm(strike(modes("brass", 470 * pick(r, .97, 1.03), ring(.02), 9), tap(1.3), .3)), .7, .25, .06)
@sound("room/put_paper_%d", 3, -31)
def _(r, k):
    cover = norm(strike(modes("softwood", 460 * pick(r, .95, 1.05), plate(r, 12)), tap(1.4), .1))
    return together((0, .7, norm(strike(modes("card", 190 * pick(r, .95, 1.05), plate(r, 18, 1.5)), tap(1.8), .16))), (0, .8, cover), (0, .6, norm(desk(tap(2)))),
        (.012, .05, paper(r, .09, [(0, 1), (.09, 0)], 500)))
@sound("room/put_cloth_%d", 3, -32)
def _(r, k):
    t = clock(.18); f = 120 * pick(r, .95, 1.06) * (1 + .5 * np.exp(-t * 50))
    body = (np.sin(TAU * np.cumsum(f) / SR) + .6 * np.sin(TAU * np.cumsum(3.9 * f) / SR) * np.exp(-t * 16)) * np.exp(-t * 28) * (1 - np.exp(-t * 400))
    return together((0, 1, body), (0, .4, norm(desk(tap(3), weight=.3))),
        (0, .16, soft(r, .2, [(0, 0), (.015, 1), (.2, 0)], 480, .7, bend=-.4, deep=.25)))
@sound("room/put_wall_%d", 3, -32)
def _(r, k):
    """The string finds its nail, and the frame leans back against the wall."""
    return together((0, .5, latch(r, 1700)), (.012, 1, thing(r, "softwood", 300, plate(r, 16), 2.2, .16, .2, weight=.8)),
        (pick(r, .07, .09), .35, thing(r, "softwood", 330, plate(r, 14), 2, .12, .1, weight=.8)))

def notch(r, f, g):
    """A brass wheel moves on by a tooth, in a wooden case."""
    return together((0, .4, norm(strike(modes("fitting", 2.7 * f, bar(3)), tap(.35), .04))), (0, 1, thing(r, "wood", f, plate(r, 12), .7, .08, g)))
@sound("room/clock_tick_%d", 4, -36)
def _(r, k): return notch(r, pick(r, 980, 1060), .1)
@sound("room/clock_hour_%d", 3, -32.5)
def _(r, k): return together((0, 1, notch(r, pick(r, 590, 620), .5)), (.05, .12, chime(house(9), .8, .05)))

@sound("room/curtain_slide", 1, -30)
def _(r, k):
    """Wooden rings on a wooden rod, linen behind them; they start close and arrive one by one."""
    glide = drawn(r, "wood", 430, bar(5), .7, [(0, 0), (.12, 1), (.45, .5), (.7, 0)], 150, 1.2, 1.6)
    t, parts = .004, [(0, .05, soft(r, .75, [(0, 0), (.16, 1), (.5, .6), (.75, 0)], 900, .7, rate=18, deep=.3)), (0, .16, glide)]
    for i in range(8):
        parts.append((t, .8 * pick(r, .5, 1), thing(r, "wood", pick(r, 820, 1150), ring(.05), .8, .06, .1)))
        t += pick(r, .03, .05) + .011 * i
    return together(*parts)


# ---------------------------------------------------------------- the tin: thin sheet, a hinge, and somebody inside

def sheet(r, f=610, ms=1.0, sec=.16): return norm(strike(modes("brass", f * pick(r, .97, 1.03), plate(r, 16, 1.4), 7), tap(ms), sec))

@sound("tin/tin_shake_%d", 3, -33)
def _(r, k):
    """It hops on the desk by a hair, seven times a second and ever less, and what lives in it rolls to the other side."""
    t, parts = 0, []
    for i in range(7):
        g = .80 ** i * pick(r, .8, 1)
        parts += [(t, .5 * g, sheet(r, 560 + 70 * (i % 2))), (t, .45 * g, thing(r, "wood", 560, plate(r, 14), 1.8, .1, .8)),
            (t + pick(r, .02, .04), .16 * g, norm(strike(modes("wood", pick(r, 1300, 1900), bar(3)), tap(.8), .05)))]
        t += pick(r, .062, .078)
    return together(*parts)
@sound("tin/tin_loosen_%d", 2, -34)
def _(r, k):
    """The catch gives; the lid sits a finger's breadth higher."""
    return together((0, .7, latch(r, 1350, .6)), (.035, .5, sheet(r, 700, 1.4, .12)))
@sound("tin/tin_open", 1, -29)
def _(r, k):
    """A hinge that has not been used for long, and warm air that has waited: the one breath of it is the room behind."""
    return together((0, .5, latch(r, 1180)), (.012, .35, sheet(r, 520, 1.6, .25)),
        (.03, .30, low(groan(r, .55, 640, [(0, 0), (.10, 1), (.3, .5), (.55, 0)]), 2800)),
        (.05, .030, soft(r, 1.5, [(0, 0), (.45, 1), (1.5, 0)], 420, .8, bend=1.0, rate=8, deep=.25)),
        (.62, .35, sheet(r, 590, 2.2, .3)))
@sound("tin/tin_shut_%d", 2, -30)
def _(r, k):
    return together((0, 1, sheet(r, 540, 1.5, .22)), (0, .8, thing(r, "wood", 520, plate(r, 16), 2.2, .12, .8)),
        (.045, .25, latch(r, 1500)))
@sound("tin/tin_lift_%d", 2, -32)
def _(r, k):
    """Lifted off, not swung: one edge lets go, then the other."""
    return together((0, .6, latch(r, 1420)), (.03, .6, sheet(r, 640, 1.2, .3)), (pick(r, .07, .09), .35, sheet(r, 760, 1.2, .3)))
@sound("tin/tin_drop_%d", 3, -32)
def _(r, k):
    """A peanut moves in."""
    return together((0, .7, sheet(r, 690, 1.3, .16)), (0, .7, norm(strike(modes("wood", pick(r, 900, 1200), bar(3)), tap(1.1), .07))),
        (pick(r, .07, .09), .25, sheet(r, 740, 1.0, .12)))
@sound("tin/tin_button_%d", 2, -33)
def _(r, k):
    """Horn on wood: it lands on its edge, runs round itself and lies down, ever quicker."""
    t, d, parts = 0, .15, []
    while d > .018:
        parts.append((t, .95 * (d / .15) ** .4, norm(strike(modes("keratin", pick(r, 1500, 1650), ring(.02)), tap(.7), .06))))
        parts.append((t, .35 * (d / .15), thing(r, "wood", 640, plate(r, 14), 1.2, .08, .6)))
        t += d
        d *= .72
    return together(*parts)
@sound("tin/tin_wang_%d", 2, -31, wet=.5, top=5200)
def _(r, k):
    """The other one, who lives in the tin in the tin: the same word, one size smaller, out of a closed box."""
    x = norm(high(cv.wang(r, .12, 74, pick(r, .262, .28)), 300, 2))
    x = bell(bell(low(x, 2400, 2), 820, 7, 3), 1650, 6, 4)
    return together((0, 1, x), (.006, .35, low(x, 1500)), (.015, .2, x), (.02, .10, sheet(r, 610, 2.2, .2)))


# ---------------------------------------------------------------- tea

CUP = 1046                                            # the cup is a C6 when nearly full; taps are re-pitched in fifths and thirds

def cup(r, ms, sec=.7, f=CUP, wet=1.35):
    return strike(modes("ceramic", f * pick(r, .996, 1.004), ring(.012, 4, pick(r, .1, .7)), wet), tap(ms), sec)
def norm(x): return x / (np.abs(x).max() + 1e-9)

@sound("tea/tea_tap_%d", 4, -28)
def _(r, k):
    """A fingertip on a full cup: skin first, then china."""
    return together((0, 1, norm(cup(r, .50))), (0, .35, desk(tap(1.8), weight=.4) * 2),
        (0, .14, soft(r, .025, [(0, 1), (.025, 0)], 1100, .8)))
@sound("tea/tea_clink_%d", 3, -29)
def _(r, k):
    return together((0, 1, norm(cup(r, .22, .9, CUP * 1.5, 1.0))), (0, .25, norm(strike(modes("steel", 2650, bar(3), 6), tap(.2), .3))))
@sound("tea/tea_sip_%d", 2, -36)
def _(r, k):
    """Air over warm water, nothing wetter: mouth noises turn people away."""
    d = .32
    return together((0, 1, soft(r, d, [(0, 0), (.10, .7), (.24, 1), (d, 0)], 1300, .55, bend=.5, rate=24, deep=.35)),
        (.19, .35, bubble(3.3, .12)), (.25, .22, bubble(2.7, .12)))
@sound("tea/tea_swallow_%d", 2, -37)
def _(r, k): return together((0, 1, low(bubble(7.6, .16), 900)), (.075, .55, low(bubble(6.4, .10), 900)))
@sound("tea/tea_exhale_%d", 2, -35)
def _(r, k):
    """Haah: a whisper has a mouth. The same vowel as the crow's, half as high."""
    d = .62; x = soft(r, d, [(0, 0), (.05, 1), (.25, .5), (d, 0)], 800, 1.1, rate=8, deep=.12)
    for f, q, db in ((560 + 40 * k, 5, 15), (1120, 6, 12), (2350, 5, 4)): x = bell(x, f, db, q)
    return low(x, 3200, 1)
@sound("tea/tea_warm", 1, -31, drive=0, stereo=True, wet=1.3)
def _(r, k):
    t = clock(2.4)
    e = np.where(t < .5, np.sin(np.pi * t) ** 2, np.exp(-(t - .5) * 2.1))
    y = sum(a * (np.sin(TAU * float(hz(m)) * t + m) + .6 * np.sin(TAU * float(hz(m)) * 1.004 * t) + .3 * np.sin(TAU * 2 * float(hz(m)) * t)) for m,
        a in ((60, 1), (65, .9), (69, .8), (74, .35)))
    return fades(y * e, .02, .4)
@sound("tea/tea_lid_%d", 2, -29)
def _(r, k):
    return together((0, 1, norm(cup(r, .45, .3, 1480, 2.6))), (.0, .4, norm(cup(r, .8, .3, 610, 3))),
        (pick(r, .05, .07), .25, norm(cup(r, .4, .2, 1510, 3))))
@sound("tea/tea_cup_set_%d", 2, -29)
def _(r, k):
    a = norm(cup(r, .6, .5, CUP * .94, 2.2))
    d = norm(desk(tap(1.6), weight=.6))
    return together((0, .8, a), (0, .8, d), (pick(r, .028, .04), .3, a), (.05, .12, bubble(4, .05)))
@sound("tea/tea_pot_set", 1, -27)
def _(r, k):
    return together((0, .7, norm(cup(r, 1.2, .5, 460, 2.4))), (0, 1, norm(desk(tap(3), weight=1))),
        (.05, .28, norm(cup(r, .4, .25, 1500, 3))), (.08, .25, low(bubble(8, .04), 900)))
@sound("tea/tea_pot_tilt", 1, -33)
def _(r, k):
    """The lid shifts, and the tea inside turns over: three gulps, each smaller than the last."""
    return together((0, .25, norm(cup(r, .5, .2, 1490, 3.5))), (.03, 1, low(bubble(8.5, .06), 900)),
        (.13, .8, low(bubble(7.3, .06), 1000)), (.24, .6, low(bubble(6.6, .07), 1100)), (.31, .3, low(bubble(5.4, .08), 1400)),
        (.02, .035, soft(r, .4, [(0, 0), (.15, 1), (.4, 0)], 700, .8, rate=14)))
@sound("tea/tea_flower_%d", 4, -34)
def _(r, k):
    return together((0, .3, soft(r, .05, [(0, 0), (.01, 1), (.05, 0)], 1500, .8)), (.008, .8, bubble(pick(r, 2.6, 3.4), .08)),
        (.05, .25, bubble(1.9, .1)))
@sound("tea/tea_pour_drip_%d", 3, -31)
def _(r, k): return together((0, 1, drip(r, pick(r, 2.6, 3.3), .12)), (.012, .18, norm(cup(r, .9, .25, 1000, 3))))
@sound("tea/tea_cup_push", 1, -33)
def _(r, k):
    """Its foot is unglazed: it purrs over the wood, and the china above it sings along."""
    e = [(0, 0), (.04, .9), (.3, 1), (.42, 0)]
    return together((0, .45, drawn(r, "desk", 210, plate(r, 20), .42, e, 170, 1.6)), (0, .5, drawn(r, "ceramic", CUP * .94, ring(.012), .44, e, 110, .9, 6)),
        (0, .06, soft(r, .42, e, 800, .6, rate=45, deep=.5)), (.40, .3, norm(cup(r, .6, .3, CUP, 3))))
@sound("tea/tea_crow_sip", 1, -33)
def _(r, k):
    """Beak in, head up, and down it runs: birds do not sip, they pour."""
    return together((0, .6, drip(r, 2.0, .15)), (.06, .35, bubble(2.4, .1)), (.30, .5, low(bubble(4.6, .14), 1500)),
        (.37, .4, low(bubble(4.1, .14), 1500)), (.44, .3, low(bubble(3.7, .14), 1500)), (.62, .25, cv.clop(r, .2) * 3))

@sound("tea/tea_pour_stream_loop", 1, -35, loop=True)
def _(r, k):
    s = circle(6.4); bed = painted(s, lambda t, f: hump(f, 1500, 1.0), r, True); n = len(bed); b = bubbles(r, n / SR, 150, 1.2, 4.2)
    return (.7 * bed / bed.std() + b / b.std()) * texture(n / SR, r, 11, .2, True)[:n]

def ringing(x, f, q):
    """A resonance run round the circle, so the loop keeps ringing through its own seam."""
    w = TAU * f / SR
    p = np.exp(-np.pi * f / q / SR)
    return sg.lfilter([1 - p, 0, p - 1], [1, -2 * p * np.cos(w), p * p], np.r_[x, x])[len(x):]

@sound("tea/tea_pour_tone_loop", 1, -33, loop=True)
def _(r, k):
    """The air left in the cup, blown by the stream. It is one clear pitch (D5 at scale 1), because the game makes it climb as the cup fills."""
    s = circle(6.4)
    drive = painted(s, lambda t, f: np.ones_like(f + 0 * t), r, True)
    n = len(drive)
    drive = drive * texture(n / SR, r, 16, .45, True)[:n]
    f = float(hz(74))
    y = ringing(ringing(drive, f, 26), f, 14)
    y = y / y.std()
    z = ringing(drive, 2.02 * f, 22)
    u = ringing(drive, 3.1 * f, 16)
    b = bubbles(r, n / SR, 26, 2.6, 5.2); return y + .20 * z / z.std() + .09 * u / u.std() + .16 * b / b.std()

@sound("tea/tea_stir_loop", 1, -34, loop=True)
def _(r, k):
    """A spoon that goes round without touching much: water turning, china humming along."""
    s = circle(5.12); n = N(s); t = np.arange(n) / SR; turn = .5 + .5 * np.cos(TAU * t * 8 / s)
    w = painted(s, lambda q, f: hump(f, 950, .8), r, True)[:n]
    c = ringing(painted(s, lambda q, f: hump(f, 2500, 1), r, True)[:n] * (turn ** 3 + .1), CUP, 40)
    b = bubbles(r, s, 9, 2.2, 4.0)
    return w / w.std() * (.55 + .45 * np.roll(turn, 9000)) + .45 * c / c.std() + .35 * b / b.std()


# ---------------------------------------------------------------- clap

@sound("clap/clap_%d", 6, -24)
def _(r, k):
    """Cupped hands, not a whip: a pocket of air between two palms."""
    f = pick(r, 720, 980)
    x = soft(r, .07, [(0, 1), (.006, .7), (.07, 0)], 1500, .8, deep=.2) * np.exp(-clock(.07) * 70)
    pocket = strike([np.array([f, f * 1.9, f * 3.1]), np.array([150., 230, 380]), np.array([1, .5, .25])], tap(.9), .07)
    return together((0, .4, x), (0, 1, norm(pocket)), (pick(r, .004, .009), .3, x))

@sound("clap/confetti_pop_%d", 4, -25, stereo=True)
def _(r, k):
    t = clock(.1); f = 340 * (1 + .8 * np.exp(-t * 90)); pop = np.sin(TAU * np.cumsum(f) / SR) * np.exp(-t * 55) * (1 - np.exp(-t * 900))
    fall = low(crackle(1.1, [(0, 20), (.15, 420), (1.1, 20)], r, 1000, 3400, 3.0, 1.4), 3000)
    cork = thing(r, "card", 420, plate(r, 12), 1.2, .1, .3)
    return together((0, 1, pop), (0, .5, cork), (0, .07, soft(r, .10, [(0, 0), (.006, 1), (.10, 0)], 1300, .9)), (.03, .008 / fall.std(), fall))


# ---------------------------------------------------------------- toys

TIER = {"soft": .0, "mid": .5, "hard": 1.0}
def tiers(name, takes, lufs, step=3, **kw):
    """Three strengths of one touch, loudness and colour both."""
    def add(f):
        for w, v in TIER.items():
            sound(f"{name}_{w}_%d", takes, lufs + step * (v - .5) * 2, **kw)(lambda r, k, v=v: f(r, v))
        return f
    return add

@sound("toys/water_drop_%d", 5, -27)
def _(r, k): return drip(r, (2.05, 2.3, 2.6, 2.9, 3.3)[k - 1], .10)
@sound("toys/water_swish_loop", 1, -29, loop=True)
def _(r, k):
    s = circle(7.04); bed = painted(s, lambda t, f: hump(f, 900, .9), r, True); n = len(bed); b = bubbles(r, n / SR, 34, 1.8, 5.0)
    return (.8 * bed / bed.std() + .8 * b / b.std()) * texture(n / SR, r, 3.5, .35, True)[:n]
@sound("toys/water_tail_%d", 3, -32)
def _(r, k):
    return together(*[(t + pick(r, 0, .03), g, bubble(pick(r, 2.2, 4), .1)) for t,
        g in ((0, .7), (.09, .5), (.21, .4), (.36, .22), (.55, .12))], (0, .03, soft(r, .5, [(0, 1), (.5, 0)], 700, .8)))
@sound("toys/water_sip_%d", 3, -34)
def _(r, k):
    return together((0, .5, drip(r, 2.1, .1)), (.05, .4, bubble(2.6, .1)), (.24, .5, low(bubble(4.4, .14), 1500)),
        (.31, .35, low(bubble(3.9, .14), 1500)))
@tiers("toys/top_whip", 3, -28)
def _(r, v):
    """The cord runs off the peg, catch by catch and ever quicker, and lets go: the wood has felt it."""
    n = 7 + int(6 * v); sec = .085 - .03 * v
    def catch(i): return norm(strike(modes("wood", pick(r, 1500, 1900) * (1 + .3 * i / n), bar(3), 3), tap(.5), .03))
    run = [(sec * (1 - (1 - i / n) ** 1.7), .10 + .22 * i / n, catch(i)) for i in range(n)]
    return together(*run, (0, .05 + .05 * v, soft(r, sec + .05, [(0, 0), (sec, 1), (sec + .05, 0)], 1100 + 500 * v, .6, bend=.8, deep=.2)),
        (.02, 1, thing(r, "wood", 980 * pick(r, .97, 1.03), bar(4), 1.1 - .5 * v, .12, .5)))
@sound("toys/top_knock_%d", 4, -30)
def _(r, k): return thing(r, "wood", pick(r, 860, 980), bar(4), .7, .12, .6)
@sound("toys/top_fall_%d", 3, -28)
def _(r, k):
    """It lies down, then rolls on its belly in ever smaller quarrels with the desk."""
    t, g, parts = 0, 1, []; d = .10
    for i in range(8):
        parts.append((t, g, thing(r, "wood", pick(r, 800, 980), bar(4), .8, .12, .6)))
        t += d * pick(r, .9, 1.1)
        d *= .84
        g *= .68
    roll = strike(modes("wood", 420, plate(r, 16)), painted(.6, lambda q, f: hump(f, 500, 1), r), .6)
    return together(*parts, (.1, .12, norm(roll) * curve([(0, 0), (.1, 1), (.6, 0)], len(roll))))
@sound("toys/top_halt_%d", 3, -30)
def _(r, k):
    """A finger stops it: skin on turning wood, and the peg stands."""
    return together((0, .45, drawn(r, "wood", 520, bar(4), .05, [(0, 1), (.05, 0)], 420, 1.4, 2)),
        (0, .05, soft(r, .05, [(0, 1), (.05, 0)], 700, .6)), (.010, 1, thing(r, "wood", pick(r, 700, 800), bar(3), 1.3, .10, .5)))
@sound("toys/top_hum_loop", 1, -30, loop=True)
def _(r, k):
    """A spinning top sings its own turning: F4 at scale 1, breath around it, a wobble that comes round."""
    s = circle(5.12)
    n = N(s)
    t = np.arange(n) / SR
    f = round(349.23 * s) / s
    y = sum(a * np.sin(TAU * q * f * t + q) for q, a in ((1, 1), (2, .34), (3, .13),
        (4, .06))) * (1 + .16 * np.sin(TAU * t * round(6.4 * s) / s))
    b = ringing(painted(s, lambda q, f_: hump(f_, 700, 1), r, True)[:n], 690, 5); return y + .5 * b / b.std()
@tiers("toys/globe_shake", 3, -30)
def _(r, v):
    """Water in a ball of glass goes over to one side and comes back, and the little house rings, once, under it."""
    slosh = [(i * .085 + pick(r, 0, .012), pick(r, .6, 1) * .9 ** i, low(bubble(pick(r, 4.2, 7.2), .08), 1600)) for i in range(2 + int(2 * v))]
    fizz = [(pick(r, .02, .30), pick(r, .06, .18), bubble(pick(r, 1.6, 2.8), .12)) for _ in range(4 + int(6 * v))]
    return together(*slosh, *fizz, (0, .07, soft(r, .32, [(0, 0), (.08, 1), (.32, 0)], 640, .7, rate=12)),
        (.004, .22 + .2 * v, norm(strike(modes("glass", 1560 * pick(r, .99, 1.01), ring(.01), 9), tap(1.2), .2))))
@sound("toys/globe_settle_%d", 3, -33)
def _(r, k):
    return together((0, 1, low(bubble(6.6, .05), 1400)), (.14, .5, low(bubble(5.4, .05), 1400)),
        *[(.1 + i * pick(r, .09, .14), .16 * .8 ** i, chime(house(13 - i), .7, .02)) for i in range(5)])
@sound("toys/globe_shimmer_loop", 1, -36, loop=True)
def _(r, k):
    """Glitter coming down through water: far, tiny, never a tune. Only the five house notes, high up."""
    s = circle(12.8)
    at = np.sort(r.uniform(0, s, 62))
    return grains(s, at, lambda i: (pick(r, .1, 1) ** 1.6,
        chime(house(int(r.integers(10, 17))), .9, .02) * (1 - np.exp(-clock(.9) / .012))), True)
@tiers("toys/cushion_pat", 3, -31)
def _(r, v):
    t = clock(.12)
    f = 190 * (1 + .5 * np.exp(-t * 70))
    th = (np.sin(TAU * np.cumsum(f) / SR) + .35 * np.sin(TAU * np.cumsum(2.6 * f) / SR)) * np.exp(-t * 48) * (1 - np.exp(-t * 300))
    return together((0, 1.1 + .3 * v, th), (0, .16, soft(r, .11, [(0, 0), (.008, 1), (.11, 0)], 460 + 200 * v, .7, deep=.25)))
@sound("toys/cushion_sit_%d", 3, -30)
def _(r, k):
    """It goes in with a deep pomf; the wicker round it creaks, once."""
    t = clock(.2); f = 128 * pick(r, .95, 1.05) * (1 + .4 * np.exp(-t * 40))
    pomf = np.sin(TAU * np.cumsum(f) / SR) * np.exp(-t * 24) * (1 - np.exp(-t * 260))
    return together((0, 1, pomf), (0, .30, soft(r, .26, [(0, 0), (.03, 1), (.26, 0)], 420, .6, bend=-.5, rate=14, deep=.2)),
        (.07, .30, low(groan(r, .16, 560, [(0, 0), (.04, 1), (.16, 0)]), 2400)))
@sound("toys/cradle_lift_%d", 3, -33)
def _(r, k):
    """One ball leaves its neighbour, and the thread takes the weight: a tick, a smaller one, a breath of nylon."""
    f = 2900 * pick(r, .98, 1.02)
    return together((0, 1, norm(strike(modes("steel", f, bar(3), 24), tap(.3), .16))),
        (pick(r, .05, .07), .22, norm(strike(modes("wood", 620, plate(r, 14)), tap(.8), .12))),
        (.03, .05, soft(r, .14, [(0, 0), (.05, 1), (.14, 0)], 1900, .5, rate=60, deep=.5)))
@tiers("toys/cradle_clack", 4, -29, step=4)
def _(r, v):
    """Two steel balls touch for a twentieth of a millisecond. The click is taken down to something a desk would allow."""
    F = tap(.32 - .14 * v)
    b = norm(strike(modes("steel", 3000 * pick(r, .98, 1.02), bar(3), 26), F, .10))
    w = norm(strike(modes("wood", 560, plate(r, 20)), F, .15))
    return together((0, .55 + .25 * v, b), (0, .75, w), (pick(r, .003, .006), .15, b))
@sound("toys/box_lid_open_%d", 3, -31)
def _(r, k):
    return together((0, .8, thing(r, "wood", 720, plate(r, 16), .8, .1, .3)),
        (.03, .14, low(groan(r, .22, 620, [(0, 0), (.05, 1), (.22, 0)]), 2600)),
        (.33, .35, thing(r, "wood", 610, plate(r, 16), 1.5, .1, .3)))
@sound("toys/box_lid_close_%d", 3, -30)
def _(r, k):
    """The lid needs 0.22 s to fall, so that is when it is heard; before it only the hinge, after it the catch."""
    return together((0, .12, norm(low(groan(r, .2, 640, [(0, 0), (.05, 1), (.2, .2)]), 2600))),
        (.212, 1, thing(r, "wood", 560, plate(r, 18), 1.2, .13, .6)), (.236, .22, thing(r, "fitting", 1900, bar(3), .6, .08, 0)))
@sound("toys/box_ratchet_%d", 4, -32)
def _(r, k):
    c = norm(strike(modes("steel", 2350, bar(3), 22), tap(.3), .05))
    w = norm(strike(modes("wood", 690, plate(r, 16)), tap(.4), .09))
    return together((0, .35, c), (0, .7, w), (pick(r, .016, .021), .5, c), (.018, .8, w))

for m in range(54, 97, 3):                            # true pitch, two plucks of every tooth
    for j, ab in enumerate("ab"):
        sound(f"toys/comb_{m}_{ab}", 1, -25 - .04 * (m - 54), drive=0,
            wet=.8, floor=-58)(lambda r, k, m=m, j=j: tooth(m, r, soft=.15 + .2 * j))

@sound("toys/page_flip_%d", 4, -31)
def _(r, k): return page(r, pick(r, .24, .32), 1.15)
@sound("toys/page_land_%d", 3, -32)
def _(r, k): return lie_down(r, .8)
@sound("toys/card_slide_in_%d", 3, -32)
def _(r, k):
    """Card in a wooden slot: the slot is what hums, higher as less of the card looks out; then it stands."""
    e = [(0, 0), (.012, .9), (.14, 1), (.17, 0)]; run = drawn(r, "wood", 640, plate(r, 12), .17, e, 300, .9)
    edge = drawn(r, "card", 880, bar(4), .17, e, 360, .8, .5)
    return together((0, .5, run), (0, .35, edge), (0, .04, soft(r, .17, e, 1900, .6, bend=.35, rate=70, deep=.3)),
        (.155, 1, thing(r, "wood", 900, bar(3), .9, .08, .5)))
@sound("toys/card_flick_%d", 3, -32)
def _(r, k):
    return together((0, 1, norm(strike(modes("card", 640, plate(r, 10)), tap(.8), .05))),
        (.004, .2, paper(r, .06, [(0, 1), (.06, 0)], 400)), (.05, .25, thing(r, "wood", 900, bar(3), .9, .05, .3)))
@sound("toys/page_drag_loop", 1, -33, loop=True)
def _(r, k):
    s = circle(5.12)
    x = painted(s, lambda t, f: hump(f, 1350, .8), r, True)
    n = len(x)
    c = crackle(n / SR, 60, r, 900, 3200, 2.4, 2, True)
    return (x / x.std() + .35 * c / c.std()) * texture(n / SR, r, 24, .4, True)[:n]
@sound("toys/duck_quack_%d", 3, -29)
def _(r, k):
    """A wooden duck on wheels: two turns of the axle, and a reed that has seen better days."""
    wheels = [(.16 * i, .35, thing(r, "wood", pick(r, 760, 880), bar(3), 1.2, .08, .4)) for i in range(5)]
    def quack(f):
        t = clock(.15)
        p = TAU * np.cumsum(f * (1 - .22 * t / .15)) / SR
        y = sum(np.sin(q * p) / q ** .7 for q in range(1, 12))
        y = band(y, 700, 2300, 1) * curve([(0, 0), (.012, 1), (.09, .8), (.15, 0)], len(t))
        return norm(y)
    return together(*wheels, (.10, .8, quack(pick(r, 245, 265))), (.34, .6, quack(pick(r, 225, 240))))
@sound("toys/train_toot_%d", 2, -30)
def _(r, k):
    """A breath through two wooden pipes, F and A, and the wheels over a joint of the desk."""
    t = clock(.42)
    e = curve([(0, 0), (.05, 1), (.30, .8), (.42, 0)], len(t))
    y = sum(a * np.sin(TAU * hz(m) * q * t) for m in (65, 69) for q, a in ((1, 1), (2, .12), (3, .08)))
    wheels = [(.5 + .24 * i + d, .4, thing(r, "wood", pick(r, 700, 820), bar(3), 1.2, .08, .5)) for i in range(4) for d in (0, .07)]
    return together((0, .6, norm(y * e + .05 * soft(r, .42, [(0, 0), (.03, 1), (.42, 0)], 1500, .8)[:len(t)])), *wheels)
@sound("toys/chair_creak_%d", 3, -32)
def _(r, k):
    return together(*[(.66 * i, .5 * .7 ** i, low(groan(r, .28, 430 + 60 * (i % 2), [(0, 0), (.08, 1), (.28, 0)]), 2200)) for i in range(3)],
        *[(.66 * i + .12, .6 * .7 ** i, thing(r, "wood", 520, plate(r, 16), 2, .1, .7)) for i in range(3)])
@sound("toys/desk_bell_%d", 2, -27)
def _(r, k):
    """A visitor. One ding, round at the edge, and it takes its time to leave."""
    return together((0, .25, thing(r, "wood", 900, bar(3), .8, .06, .4)), (.008, 1, chime(86 - 3 * (k - 1), 1.5, .16)), (.008, .2, chime(98 - 3 * (k - 1), .8, .1)))
@sound("toys/globe_turn_%d", 2, -33)
def _(r, k):
    t, parts, d = 0, [], .045
    while d < .42:                                    # a paper seam that passes the arm, ever later
        parts.append((t, .5, thing(r, "wood", pick(r, 1150, 1300), bar(3), .8, .05, .25)))
        t += d
        d *= 1.19
    return together(*parts, (0, .05, soft(r, 1.5, [(0, 0), (.05, 1), (1.5, 0)], 620, .7, rate=12)))
@sound("toys/type_clack_%d", 4, -30)
def _(r, k):
    c = norm(strike(modes("steel", pick(r, 1900, 2200), bar(3), 24), tap(.5), .06))
    return together((0, .5, c), (.012, 1, thing(r, "wood", pick(r, 560, 640), plate(r, 14), .9, .1, .6)), (.30, .35, c), (.32, .4, chime(91, .7, .1)))
@sound("toys/glass_tap_%d", 3, -32)
def _(r, k): return together((0, 1, chime(house(10 + k), .7, .3)), (0, .35, norm(strike(modes("glass", 1750, ring(.01), 9), tap(.8), .1))))
@sound("toys/drops_tinkle_%d", 3, -30)
def _(r, k):
    return together(*[(i * pick(r, .06, .16) + (.02 if i else 0), pick(r, .35, 1) * .88 ** i, chime(house(int(r.integers(9, 14))), .9, .22)) for i in range(7)])
@sound("toys/jar_rattle_%d", 3, -31)
def _(r, k):
    return together(*[(float(t), pick(r, .3, 1), norm(strike(modes("glass" if i % 3 else "wood", pick(r, 1500, 2600), ring(.01), 9), tap(.7), .07))) for i, t in enumerate(np.sort(r.uniform(0, .34, 13)))],
        (0, .3, thing(r, "wood", 600, plate(r, 14), 2, .1, .6)))
@sound("toys/tin_tok_%d", 3, -31)
def _(r, k): return together((0, 1, norm(strike(modes("brass", pick(r, 620, 760), ring(.02), 8), tap(1.1), .22))), (0, .4, thing(r, "wood", 640, plate(r, 14), 1.4, .1, .6)))
@sound("toys/lamp_click_%d", 3, -33)
def _(r, k):
    """A switch the size of a seed, in a wooden house."""
    return together((0, .3, latch(r, 2300 * pick(r, .97, 1.03), .4)), (.010, 1, thing(r, "wood", 1180 * pick(r, .97, 1.03), plate(r, 10), .5, .07, .2)))
@sound("toys/fog_drip_%d", 4, -34)
def _(r, k):
    return together((0, .4, norm(strike(modes("glass", 760, plate(r, 10), 12), tap(1.2), .08))),
        (.004, .6, drip(r, pick(r, 1.9, 2.4), .1)))


# ---------------------------------------------------------------- weather: stereo circles of uneven length, so no two layers ever meet the same way twice

def bed(r, sec, paint, same=.25):
    """Left and right skies: two noises under one paint."""
    a, b = painted(sec, paint, r, True, 2048), painted(sec, paint, r, True, 2048); n = N(sec) // 512 * 512
    x = wide(a[:n], b[:n], same); return x / x.std()

def scatter(r, n, rate, kinds, heavy=1.7, spread=1.0, most=7):
    """Drops on a circle, each with its own place between left and right; few are near, most are far."""
    out = np.zeros((n, 2)); k = r.poisson(rate * n / SR)
    for t, q in zip(r.integers(0, n, k), r.integers(0, len(kinds), k)):
        x = kinds[q]
        g = min((1 - r.random()) ** (-1 / heavy), most)
        p = .5 + .5 * spread * r.uniform(-1, 1)
        idx = (t + np.arange(len(x))) % n
        out[idx, 0] += g * np.sqrt(1 - p) * x; out[idx, 1] += g * np.sqrt(p) * x
    return out / (out.std() + 1e-12)

def drift(r, sec, rate=.25):
    """A slow random line on a circle, spread 1, whose swells all come within half a minute: a tide as long as the loop would
    return like a clock."""
    n = N(sec); k = np.arange(max(2, round(sec / 26)), max(6, int(rate * sec)) + 1); X = np.zeros(n // 2 + 1, complex)
    X[k] = k ** -.4 * np.exp(1j * r.uniform(0, TAU, len(k))); w = np.fft.irfft(X, n); w /= w.std()
    return lambda t: w[np.clip((t * SR).astype(int), 0, n - 1)]

def breathing(r, sec, depth_db, rate=.25):
    """A swell in dB for weather, as a function of time."""
    w = drift(r, sec, rate); return lambda t: gain(depth_db * .5 * np.tanh(w(t) / 1.6) * 1.6)

@sound("ambience/amb_rain", 1, -28, loop=True, stereo=True)
def _(r, k):
    """Rain that somebody else is standing in: a roof, a gutter, and now and then a drop that means the window."""
    s = circle(79); g, h = breathing(r, s, 2), breathing(r, s, 3, .3)
    far = bed(r, s, lambda t, f: g(t) * (hump(f, 520, 1.25) + .42 * h(t) * hump(f, 2300, .9)), .3); n = len(far)
    pane = [low(norm(strike(modes("glass", pick(r, 420, 900), plate(r, 10), 16), tap(pick(r, .7, 1.5)), .05)), 3200) for _ in range(24)]
    sill = [low(norm(thing(r, "softwood", pick(r, 300, 600), plate(r, 10), 1.4, .06, 0)), 2200) for _ in range(12)]
    x = far + .26 * scatter(r, n, 26, pane, 1.9, most=2.6) + .10 * scatter(r, n, 5, sill, 2.2, most=2) + .20 * scatter(r, n, 420, pane, 2.5)
    return x - x.mean(0)                       # a thousand pushes on one pane lean on the loudspeaker

@sound("ambience/amb_rain_open", 1, -28.5, loop=True, stereo=True)
def _(r, k):
    """The same rain with nothing between: leaves, stones, the full soft breadth of a field."""
    s = circle(73); g, h = breathing(r, s, 2), breathing(r, s, 3, .3)
    far = bed(r, s, lambda t, f: g(t) * (hump(f, 700, 1.5) + .15 * h(t) * hump(f, 3000, .9)), .2); n = len(far)
    leaf = [norm(soft(r, .022, [(0, 0), (.002, 1), (.022, 0)], pick(r, 1300, 3300), .6)) for _ in range(30)]
    plip = [norm(drip(r, pick(r, 1.5, 2.6), .2)) for _ in range(16)]
    return far + .38 * scatter(r, n, 520, leaf, 2.1) + .12 * scatter(r, n, 7, plip, 2.0)

@sound("ambience/amb_day_leaves", 1, -21, loop=True, stereo=True)
def _(r, k):
    """Two trees and a hedge, and a wind that cannot decide. No birds: a bird that returns every minute is a clock."""
    s = circle(89); out = 0
    for f0, w, db, same, much in ((560, 1.0, 2, .5, .62), (1600, .8, 4, .3, .72), (3200, .75, 6, .15, .32)):
        g = breathing(r, s, db, .2)
        out = out + much * bed(r, s, lambda t, f: g(t) * hump(f, f0, w), same)
    n = len(out); tick = [norm(soft(r, pick(r, .02, .05), [(0, 0), (.008, 1), (.02, 0)], pick(r, 1900, 3800), .5)) for _ in range(30)]
    near = breathing(r, s, 6, .16)(np.arange(n) / SR)
    return out + .16 * scatter(r, n, 90, tick, 2.8) * near[:, None]

@sound("ambience/amb_night_insects", 1, -23, loop=True, stereo=True)
def _(r, k):
    """Crickets far enough away to be one thing, low enough (2.2 to 3 kHz) not to become a needle on a telephone."""
    s = circle(97)
    g = breathing(r, s, 2, .16)
    air = bed(r, s, lambda t, f: g(t) * (hump(f, 380, 1.2) + .12 * hump(f, 1800, 1)), .4)
    n = len(air)
    out = np.zeros((n, 2))
    for i in range(17):
        f = pick(r, 2150, 2980)
        per = s / round(s / pick(r, .52, .95))
        rate = pick(r, 26, 34)
        d = int(r.integers(3, 6)) / rate
        dist = pick(r, 0, 1)
        p = pick(r, .05, .95)
        t = clock(d)
        e = np.sin(np.pi * ((t * rate) % 1)) ** 2 * np.sin(np.pi * np.clip(t / d, 0, 1)) ** .5
        one = np.sin(TAU * f * t) * e
        mood = wander(s, .12, r, True, .5)
        a = 0
        while a < s - .01:
            m = mood[int(a * SR)]
            if m > -.9:
                x = one * np.clip((m + .9) / .8, 0, 1) * (.25 + .75 * (1 - dist)) * pick(r, .85, 1)
                idx = (int((a + pick(r, -.008, .008)) * SR) + np.arange(len(x))) % n
                out[idx, 0] += x * np.sqrt(1 - p)
                out[idx, 1] += x * np.sqrt(p)
            a += per
    # the far thousand
    out = shape(out, lambda f: np.exp(-np.maximum(f - 2200, 0) / 2600))
    hz_ = bed(r, s, lambda t, f: hump(f, 2550, .10) * g(t), .2)
    return air + .36 * out / out.std() + .20 * hz_

@sound("ambience/amb_wind", 1, -21, loop=True, stereo=True)
def _(r, k):
    s = circle(83); a, b, c = breathing(r, s, 3, .14), breathing(r, s, 5, .2), drift(r, s, .12)
    low_ = bed(r, s, lambda t, f: a(t) * hump(f, 240, 1.1), .5)
    mid = bed(r, s, lambda t, f: b(t) * hump(f, 560 * 2 ** (.16 * c(t)), .65), .3)
    hi = bed(r, s, lambda t, f: b(t) * a(t) * hump(f, 1500, .9), .15)
    return low_ + .62 * mid + .25 * hi

@sound("ambience/amb_room", 1, -24, loop=True, stereo=True)
def _(r, k):
    """屋里的底噪: a house that is warm and has a cellar. Nothing in it ever happens."""
    s = circle(61)
    g = breathing(r, s, 1, .15)
    x = bed(r, s, lambda t, f: g(t) * (hump(f, 170, 1.2) + .35 * hump(f, 600, 1.1)), .6)
    n = len(x)
    t = np.arange(n) / SR
    hum = sum(a * np.sin(TAU * round(f * n / SR) / (n / SR) * t + f) for f, a in ((100, .5), (200, .35), (300, .10), (400, .06)))
    return x + .10 * hum[:, None] * (1 + .2 * wander(s, .2, r, True)[:n, None])

def thunder(r, km, sec, soft_start):
    """A crooked spark some kilometres long bangs everywhere at once; its near end arrives first and the rest takes seconds.
    Stretches that lie broadside to us arrive together and clap, the others roll. Air and hills keep the treble."""
    m = 26
    turn = np.repeat(r.standard_normal((m, 3)) * [1, 1, .35] + [pick(r, -.4, .4), .3, .55], 60, 0)
    step = turn * 5 + r.standard_normal(turn.shape) * 3.2
    p = np.cumsum(step, 0) + [km * 1000, 0, 80]; d = np.sqrt((p ** 2).sum(1)); u = step / np.linalg.norm(step, axis=1)[:, None]
    side = (1 - np.abs((turn / np.linalg.norm(turn, axis=1)[:, None] * p / d[:, None]).sum(1))) ** 1.5 + .04
    size = np.repeat(r.lognormal(0, .9, m), 60) * r.lognormal(0, .7, len(d))
    at = (d - d.min()) / 340
    at *= min(1, .62 * sec / at.max())
    at = np.maximum(0, at + r.normal(0, .007 + .005 * km, len(at)))
    n = N(sec)
    out = []
    for ch in range(2):
        i = ((at + ch * 2e-5 * (p[:, 1] - p[0, 1])) * SR).astype(int)
        x = np.zeros(n)
        np.add.at(x, i[i < n], (side * size * d.min() / d * r.choice([1, 1, -1], len(d)))[i < n])
        y = np.zeros(n)
        for ms, w in ((13, 1.0), (5, .9), (1.9, .9 / km ** .6)):
            t = clock(ms * 1.6 / 1000); y += w * sg.fftconvolve(x, (1 - 2 * t / (ms / 1000)) * (t < ms / 1000) / ms ** .5)[:n]
        h = r.standard_normal(N(2.2)) * np.exp(-clock(2.2) * 2.6) * np.minimum(1, clock(2.2) / .12)
        y = y / y.std() + (.45 + .06 * km) * norm_rms(low(sg.fftconvolve(y, h)[:n], 700, 1))
        out.append(low(y, 1700 / km ** .7, 2))
    y = np.stack(out, 1); y = warm(shelf(high(y, 70, 2), 260, 7) / np.abs(y).max(), .5); t = np.arange(n) / SR
    return y * (np.minimum(1, t / soft_start) ** 1.5 * curve([(0, 1), (sec * .5, .9), (sec, 0)], n))[:, None]
def norm_rms(x): return x / (x.std() + 1e-12)

for tier, km, sec, a, db, n in (("far", 6.5, 9.0, 1.2, -23, 2), ("mid", 2.6, 7.5, .30, -20, 5), ("close", 1.1, 6.5, .07, -18, 5)):
    sound(f"thunder/thunder_{tier}_%d", n, db, wet=0, drive=0, stereo=True, floor=-50)(lambda r, k, km=km, sec=sec,
        a=a: thunder(r, km * pick(r, .85, 1.15), sec, a))


# ---------------------------------------------------------------- record player

@sound("record/record_switch_on", 1, -29)
def _(r, k):
    return together((0, .9, thing(r, "card", 1050, plate(r, 8), .7, .04, .9, weight=.4)), (.014, .5, latch(r, 1700)),
        (.05, .025, soft(r, .55, [(0, 0), (.3, 1), (.55, 0)], 330, .6, bend=.5, rate=16, deep=.2)))
@sound("record/record_needle_drop", 1, -29)
def _(r, k):
    """Heard through the little speaker: a soft thup, then the groove finds the needle."""
    t = clock(.12)
    th = .6 * np.sin(TAU * 165 * t) * np.exp(-t * 38) * (1 - np.exp(-t * 200)) + .6 * np.sin(TAU * 430 * t) * np.exp(-t * 60) * (1
        - np.exp(-t * 300))
    c = low(crackle(1.0, [(0, 130), (.25, 34), (1, 10)], r, 900, 2800, 2.6, 1.5), 2600)   # no speck louder than the needle
    h = soft(r, 1.0, [(0, 0), (.05, 1), (.5, .5), (1, 0)], 2200, 1.2, deep=.1)
    return together((0, 1, th), (.02, .08 / np.abs(c).max() * 1.6, c), (.02, .022, h))
@sound("record/record_arm_lift", 1, -33)
def _(r, k):
    return together((0, .5, low(crackle(.05, 200, r, 900, 4000), 4000)), (.02, 1, thing(r, "steel", 1350, bar(3), .9, .08, .3)),
        (.18, .03, soft(r, .2, [(0, 0), (.1, 1), (.2, 0)], 900, .5)))
@sound("record/record_swap", 1, -30)
def _(r, k):
    """Out of one paper sleeve, a turn in the light, down on felt: the length of the swap you see (0.56 s)."""
    return together((0, .8, soft(r, .26, [(0, 0), (.06, .8), (.2, 1), (.26, 0)], 1500, .8, bend=.4, rate=40, deep=.4)),
        (.0, .35, paper(r, .22, [(0, .4), (.2, 1), (.22, 0)], 160, 900, 3600)),
        (.44, 1, norm(strike(modes("card", 190, plate(r, 16)), tap(3), .12))),
        (.43, .16, soft(r, .12, [(0, 0), (.03, 1), (.12, 0)], 700, .8)))
@sound("record/record_button", 1, -31)
def _(r, k):
    return together((0, 1, thing(r, "card", 920, plate(r, 8), .9, .04, .6)),
        (.062, .45, thing(r, "card", 1240, plate(r, 8), .7, .03, .3)))
@sound("record/record_slide", 1, -34)
def _(r, k):
    """A knob in a tin slot, that comes to rest on the next notch."""
    return together((0, .5, drawn(r, "fitting", 900, bar(4), .09, [(0, 0), (.01, 1), (.09, 0)], 330, .8)),
        (.075, 1, thing(r, "wood", 980, bar(3), .8, .05, .3)))
@sound("record/record_crackle_loop", 1, -50, loop=True, crest=21)
def _(r, k):
    """Four turns of the platter (20 a minute, as it turns on screen). One small scratch comes round, three times out of four."""
    s = 12.0
    n = N(s)
    dust = crackle(s, 9, r, 900, 3600, 2.6, 1.3, True)
    fine = crackle(s, 70, r, 1200, 4200, 2.6, 1.3, True)
    h = painted(s, lambda t, f: hump(f, 1500, 1.2), r, True)[:n]
    h = np.pad(h, (0, n - len(h)), "wrap")
    tick = low(norm(strike([np.array([1150.]), np.array([900.]), np.array([1.])], tap(.4), .02)), 3500)
    x = .7 * dust / dust.std() + .40 * fine / fine.std() + .50 * h / h.std()
    for i, g in enumerate((1, .8, 0, .9)): put(x, tick, 3 * i + 1.07 + pick(r, -.002, .002), 2.6 * g, True)
    return x
