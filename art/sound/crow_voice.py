"""The crow's throat: 汪 it has learnt, 嘎 it was born with, and what it says under its breath."""
from soundkit import *

def near(x, top=7500, wet=.8):
    """Its mouth is ten centimetres above the desk: no boom, no hiss, a little of the boards in it."""
    return room(low(high(x, 170, 2), top, 2), wet)

def clop(r, hard=.5):
    """The beak shuts: two small horn plates, a closed mouth between them."""
    b = modes("keratin", pick(r, 880, 1050), bar(4)); return strike(b, tap(.9 - .5 * hard), .06)

def wang(r, size=.6, note=67, sec=.40, ask=False, leak=0.0):
    """Formal, level, a touch too careful. It arrives a shade sharp, notices, corrects itself, and closes the beak on it
    like a folder: it has read how dogs do it. The pitch is G, one step off the house's home note. `leak`: between the
    vowel and the hum its own voice shows for a blink."""
    p = float(hz(note)); s = sec / .40; off = pick(r, .25, .65); hold = pick(r, .160, .185) * s
    pitch = [(0, p * semis(-pick(r, 3, 4.2))), (.045 * s, p * semis(off)), (.12 * s, p * semis(off * .7)), (hold, p),
        (.29 * s, p * semis(-.1)), (sec, p * semis(-pick(r, .5, 1.5)))]
    if ask:
        pitch = [(0, p * semis(-2.5)), (.05, p), (.16, p * semis(-.3)), (.26, p * semis(1.4)), (sec - .04, p * semis(3.0)),
            (sec, p * semis(2.9))]
    vow = [(0, "u"), (.05 * s, "u"), (.105 * s, "A"), (hold, "A"), (hold + .08 * s, "ng"), (sec, "ng")]
    loud = gesture((0, -60), (.020, -8), (.065 * s, 0), (hold - .02 * s, -1), (hold + .06 * s, -6), (.33 * s, -12), (sec, -60))
    x = syrinx(sec, pitch, vow, loud, r, effort=[(0, .1), (.08 * s, .3 + .35 * size), (.2 * s, .25 + .25 * size), (.28 * s, .1)],
        breath=[(0, .25), (.05, .10), (.25, .08), (sec, .35)],
        split=[(0, .006), (.09 * s, .014), (hold, .014 + .03 * leak), (sec, .004)],
        sub=[(0, .05), (.05, .20), (.11 * s, .06), (hold, .06 + .5 * leak), (hold + .05 * s, .02), (sec, 0)],
        nasal=[(0, 0), (hold * .75, .12), (hold + .072 * s, 1), (sec, 1)], grit=.009)
    return together((0, 1, x), (sec - .035, .18 * np.abs(x).max() * pick(r, .6, 1), clop(r, .3)))

def ga(r, sec=.20, top=1.0, rasp=1.0):
    """The one that escapes: the throat opens with a small knock, the voice jumps, scrapes, is swallowed."""
    p = 455 * semis(pick(r, -.8, .8)) * top; s = sec / .20
    pitch = [(0, p * .84), (.022 * s, p * 1.20), (.07 * s, p * 1.07), (.15 * s, p * .86), (sec, p * .70)]
    loud = gesture((0, -60), (.003, -3), (.012 * s, 0), (.075 * s, -3), (.15 * s, -12), (sec, -60))
    x = syrinx(sec, pitch, [(0, "k"), (.005 * s, "k"), (.024 * s, "E"), (.055 * s, "a"), (sec, "a")], loud, r,
        effort=[(0, .6), (.03 * s, .72), (sec, .3)], breath=[(0, .8), (.02 * s, .20 * rasp), (sec, .35)],
        split=[(0, .03), (.06 * s, .02 * rasp), (sec, .035)],
        sub=[(0, .5 * rasp), (.05 * s, .25 * rasp), (.1 * s, .4 * rasp), (sec, .65 * rasp)], grit=.013, hold=.9)
    k = painted(.022, lambda t, f: hump(f, 1950, .35) * np.exp(-t * 170), r, win=256)
    k = fades(k, .0012, .005)
    return together((0, .30 * np.abs(x).max() / np.abs(k).max(), k), (.008, 1, x))

def startle(r, take=1):
    """嘎. A sharp one; a long one that slides off; one that hears itself and adds a small correct 汪; a hiccup of two."""
    if take == 1: return ga(r, .19, semis(1.2), 1.05)
    if take == 2: return ga(r, .27, semis(-1.6), 1.25)
    x = ga(r, pick(r, .18, .21), semis(.3))
    if take == 3: return together((0, 1, x), (.44, .05 * np.abs(x).max(), wang(r, .1, 65, .27)))
    return together((0, .8, ga(r, .085, semis(3.2), .8)), (.118, 1, x))

def happy(r, take=1):
    """Round ones leak out because the feet are already hopping: two, three that climb, one held in too late, two that answer."""
    hops = {1: ((0, 2.4, .13, 1), (.165, .3, .11, .6)), 2: ((0, .5, .10, .8), (.135, 2.2, .10, .9), (.27, 4.4, .12, 1)),
            3: ((0, 3.4, .17, 1),), 4: ((0, 1.0, .12, .8), (.21, 4.6, .15, 1))}[take]
    parts = [(t, g, ga(r, sec, semis(st + pick(r, -.4, .4)), pick(r, .3, .5))) for t, st, sec, g in hops]
    end = hops[-1][0] + hops[-1][2]
    return together(*parts, (end + .005, .7, clop(r))) if take % 2 else together(*parts)

def greet(r, take=1):
    """A closed-beak question: somebody? A small hm of having been here all along. A high one from the doorstep; and m-hm."""
    def hm(sec, a, b, c, vowel):
        p = 330 * semis(pick(r, -.4, .4))
        return syrinx(sec, [(0, p * semis(a)), (sec * .4, p * semis(b)), (sec, p * semis(c))],
            [(0, "ng"), (sec * .4, vowel), (sec, "u")],
            gesture((0, -60), (.03, -6), (sec * .55, 0), (sec * .85, -9), (sec, -60)), r, effort=.24, breath=.10, split=.01,
            sub=[(0, .2), (.05, .02)], nasal=[(0, 1), (sec * .4, .2)], grit=.006)
    if take == 1: return hm(.21, 0, .3, 4.2, "o")
    if take == 2: return hm(.23, 1, 2.4, -.8, "e")
    if take == 3: return hm(.17, 3, 5.5, 8, "o")
    return together((0, .7, hm(.13, 1.5, 1.8, .5, "e")), (.165, 1, hm(.20, 0, 2.5, 5, "o")))

def pickup(r, take=1):
    """Lifted off its feet, dignity goes up like the voice: in one curve; over a crack; in two steps, beak shut behind it."""
    p = 340 * semis(pick(r, -.5, .5)); sec = (.26, .34, .24)[take - 1]
    rise = [[(0, 0), (.07, 2), (.17, 8.4), (.22, 9.2), (sec, 7)], [(0, -1), (.11, 1.5), (.150, 2.5), (.165, 10), (.26, 11), (sec, 6)],
        [(0, 2), (.08, 2.4), (.10, 6.5), (.2, 7), (sec, 7.4)]][take - 1]
    x = syrinx(sec, [(t, p * semis(st)) for t, st in rise], [(0, "u"), (.12, "o"), (sec, "u")],
        gesture((0, -60), (.025, -6), (.12, 0), (sec - .06, -5), (sec, -60)), r, effort=.28, breath=.09,
        split=[(0, .006), (.2, .02)], sub=[(0, 0), (.12, .06), (.2, .3)], grit=.007)
    return x if take < 3 else together((0, 1, x), (sec + .01, .5 * np.abs(x).max(), clop(r)))

def chatter(r, take=1):
    """Protest by procedure: a soft rattle of the beak, then half a word."""
    n = int(r.integers(4, 7)); t, parts = 0, []
    for i in range(n):
        parts.append((t, (.5 + .5 * np.sin(np.pi * (i + .7) / (n + .4))) * pick(r, .8, 1), clop(r, .7))); t += pick(r, .040, .052)
    m = mutter(r, "small"); return together(*parts, (t + .03, .55 / np.abs(m).max() * .30, m))

def mutter(r, size):
    """What it says while you read: a soft syllable for most of a line's, and a full stop. A question goes up at its end; what it would
    rather not say comes after a swallow and gets lost; half asleep it is low, slow and mostly breath."""
    base, eff, n, vowels, starts = {"small": (330, .15, (1, 2), "oeE", ["m", "ng", "u"]), "short": (324, .22, (1, 2), "oaeE", ["m", "u", "r"]),
        "normal": (322, .22, (3, 4), "oaeE", ["m", "u", "r", "k"]), "long": (330, .22, (5, 6), "oaeE", ["m", "u", "r", "k"]),
        "ask": (336, .25, (2, 4), "oaeE", ["m", "u", "r", "k"]), "shy": (318, .16, (2, 4), "oeu", ["m", "ng", "u"]),
        "sleepy": (276, .12, (2, 3), "oAu", ["m", "ng", "u"]), "big": (352, .42, (2, 3), "aEoa", ["u", "r", "k", "m"])}[size]
    n = int(r.integers(n[0], n[1] + 1)); line = base * semis(pick(r, -1, 1.5)); t = 0; slow = {"big": 1.12, "sleepy": 1.55, "shy": 1.1}.get(size, 1)
    pitch, vow, loud, nas = [], [], [(0, 0.0)], []; last = ""
    if size == "shy":
        pitch, vow, nas, loud = [(0, line * .93), (.11, line * .86)], [(0, "m"), (.11, "ng")], [(0, 1), (.11, 1)], [(0, 0), (.04, .5), (.10, 0)]
        t = .11 + pick(r, .13, .22); loud.append((t - .005, 0))
    for i in range(n):
        end = i == n - 1
        d = pick(r, .085, .125) * (1.4 if end else 1) * slow
        v = r.choice([q for q in vowels if q != last]); last = v; c = str(r.choice(starts))
        up = pick(r, .2, .8) if end else pick(r, .5, 2.2); k = (1, .72, .5, .66, .45, .6)[i] if size != "big" else (1, .85, .7)[i]
        if size == "ask" and end: k = .9; up = pick(r, 4.5, 6.5)
        pitch += [(t, line), (t + d * .35, line * semis(up * (.3 if size == "ask" and end else 1))),
            (t + d * .9, line * semis(up if size == "ask" and end else up - pick(r, 1, 2)))]
        vow += [(t, c), (t + d * .32, v), (t + d * .72, v)]; nas += [(t, float(c in ("m", "ng"))), (t + d * .3, .12)]
        loud += [(t + .012, .18 * k), (t + d * .4, k), (t + d * .95, .22 * k)]
        t += d + pick(r, .008, .03) * slow ** 2; line *= semis(-pick(r, .6, 1.8) * min(1, 3 / n) * (.3 if size == "ask" else 1))
    rises = size == "ask"
    sec = t + .05; pitch.append((sec, pitch[-1][1] if rises else line * semis(-2))); loud.append((sec, 0)); vow.append((sec, "u" if rises else "m"))
    nas.append((sec, 0.0 if rises else 1.0))
    x = syrinx(sec, pitch, vow, loud, r, effort=eff, breath=.22 if size == "sleepy" else .08, split=.010, sub=[(0, .05), (sec * .6, .05), (sec,
        .05 if rises else .3)], nasal=nas, grit=.008)
    return shelf(low(x, 3400, 1), 430, -6, hi=False) if size == "small" else x

def purr(r, sec, rate=25.5, breaths=3, depth=1.0, air=.10):
    """A soft rolling in the chest, in on one breath, out on the next, made on a circle. Each pulse is one flutter of the
    voice valve ringing chest, throat and beak; no two are alike."""
    n = N(sec); t = np.arange(n) / SR; ph = (t * breaths / sec) % 1
    out_ = np.clip((ph - .42) / .58, 0, 1); in_ = np.clip(ph / .42, 0, 1)
    swell = np.where(ph < .42, .62 * np.sin(np.pi * in_) ** .7, np.sin(np.pi * out_ ** .75) ** .8) + .05
    speed = rate * (1 + .07 * (ph < .42) - .05 * out_ * (ph >= .42)) * (1 + .02 * wander(sec, 3, r, True))
    cyc = np.cumsum(speed) / SR; cyc *= round(cyc[-1]) / cyc[-1]; at = np.searchsorted(cyc, np.arange(int(round(cyc[-1]))))
    y = np.zeros(n); tt = clock(.07)
    for i in at:
        k = swell[i] * pick(r, .75, 1.1); j = pick(r, .94, 1.06); up = 1.0 if ph[i] >= .42 else 1.12
        g = sum(a * np.sin(TAU * f * j * up * tt + p) * np.exp(-tt * d) for f, a, d, p in
                ((236, .55, 62, 0), (410, 1.0, 75, .4), (735, .55, 110, 1.1), (1240, .20 * k, 170, 2), (2100, .07 * k, 260, .7)))
        put(y, g * (1 - np.exp(-tt * 900)), i / SR + pick(r, -.0012, .0012), k ** 1.15 * depth, True)
    hiss = painted(sec, lambda q, f: hump(f, 1150, .8) * swell[np.clip((q * SR).astype(int), 0, n - 1)], r, True)[:n]
    hiss = np.pad(hiss, (0, n - len(hiss)), "wrap")
    return y + air * hiss / hiss.std() * y.std()

def asleep(r, sec=51.2, breaths=15):
    """Breath through two small nostrils, and on the way out a thread of a whistle that never becomes a note. It is heard all night: no two
    breaths are equally long or deep, and once in a while comes a sigh."""
    n = N(sec) // 256 * 256; t = np.arange(n) / SR
    ph = np.cumsum(1 + .10 * np.clip(wander(sec, .12, r, True)[:n], -1.7, 1.7)); ph *= breaths / ph[-1]
    i = ph.astype(int) % breaths; u = ph % 1
    depth = r.uniform(.70, 1, breaths); depth[int(r.integers(breaths))] = 1.25; deep = depth[i]
    inn = np.sin(np.pi * np.clip(u / .36, 0, 1)) ** 1.2
    out_ = np.sin(np.pi * np.clip((u - .44) / .46, 0, 1) ** .7) ** 1.3
    at = lambda c, q: c[np.clip((q * SR).astype(int), 0, n - 1)]
    a = painted(n / SR, lambda q, f: at(inn * deep, q) * hump(f, 1500, .55) * .6 + at(out_ * deep, q) * hump(f, 900, .6), r, True)
    p = 610 * semis(1.6 * out_ + .5 * wander(n / SR, 2, r, True)[:n]); ph_ = np.cumsum(p) / SR; ph_ *= round(ph_[-1]) / ph_[-1]
    w = np.sin(TAU * ph_) * (out_ * deep) ** 3
    chest = painted(n / SR, lambda q, f: at(out_ * deep, q) * hump(f, 300, .45), r, True)
    flutter = .55 + .45 * np.cos(TAU * t * round(21 * n / SR) / (n / SR))
    return a / a.std() + .42 * w + .30 * flutter * chest / chest.std()
