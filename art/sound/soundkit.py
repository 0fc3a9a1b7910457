"""soundkit: how this small wooden world makes its sounds.

Nothing here is recorded. A sound is a few lines: something is struck, rubbed, poured or sung, it stands on
the one desk, in the one room, and it is matched to its neighbours in loudness.

    r = seed("stone_ding", 3)                        # same name and take -> same sound, always
    cup = modes("ceramic", 1180, ring(handle=.03))   # what it is made of, how it is shaped
    x = strike(cup, tap(0.25), 0.6)                  # hit by something hard for a quarter millisecond
    save("tea_tap_1.ogg", match(room(x), -27))

All signals are mono float arrays at 48 kHz, or (n, 2) for stereo. Times are seconds, pitches hertz or MIDI.
Anything called `loop` is made on a circle (noise by inverse FFT, grains that wrap), so it has no seam to hide.
"""
import os, subprocess, tempfile, wave, zlib
import numpy as np
from scipy import signal as sg
from scipy.fft import next_fast_len
from scipy.interpolate import PchipInterpolator

SR = 48000
TAU = 2 * np.pi


# ---------------------------------------------------------------- small things

def seed(name, take=1):
    """A random source that belongs to one take of one sound."""
    return np.random.default_rng(zlib.crc32(f"{name}/{take}".encode()))

def N(sec):            return int(round(sec * SR))
def clock(sec):        return np.arange(N(sec)) / SR
def hz(midi):          return 440.0 * 2 ** ((np.asarray(midi, float) - 69) / 12)
def gain(db):          return 10 ** (np.asarray(db, float) / 20)
def semis(st):         return 2 ** (st / 12)
def pick(r, a, b):     return float(r.uniform(a, b))

HOUSE = [0, 2, 4, 7, 9]                       # F G A C D: every pitched effect stands on these five notes
def house(step, base=65):                     # step 0 = F4; the music keeps to keys that hold all five
    return base + 12 * (step // 5) + HOUSE[step % 5]

def curve(points, n):
    """Smooth line through (second, value) points; a bare number is a flat line."""
    if np.isscalar(points): return np.full(n, float(points))
    t, v = np.array(points, float).T
    if len(t) == 1: return np.full(n, v[0])
    return PchipInterpolator(t, v, extrapolate=False)(np.clip(np.arange(n) / SR, t[0], t[-1]))

def put(buf, x, at, g=1.0, loop=False):
    """Lay x into buf at a time; on a loop what falls off the end comes in at the front."""
    i = int(round(at * SR))
    if loop:
        idx = (i + np.arange(len(x))) % len(buf)
        np.add.at(buf, idx, g * x)
    elif i < len(buf):
        a = max(0, -i); m = min(len(x), len(buf) - i)
        if m > a: buf[i + a:i + m] += g * x[a:m]
    return buf

def together(*parts):
    """Mix (time, gain, sound) triples into one sound."""
    n = max(N(at) + len(x) for at, g, x in parts)
    out = np.zeros(n)
    for at, g, x in parts: put(out, x, at, g)
    return out

def fades(x, a=0.0005, b=0.02):
    x = x.copy(); na, nb = max(2, N(a)), max(2, N(b))
    wa = 0.5 - 0.5 * np.cos(np.pi * np.arange(na) / na); wb = 0.5 + 0.5 * np.cos(np.pi * np.arange(nb) / nb)
    if x.ndim == 2: wa, wb = wa[:, None], wb[:, None]
    x[:na] *= wa; x[-nb:] *= wb
    return x

def trim(x, floor=-66, pad=0.012):
    """Cut the dead end: everything after the sound has sunk `floor` dB under its peak."""
    e = np.abs(x) if x.ndim == 1 else np.abs(x).max(1)
    e = sg.lfilter([0.002], [1, -0.998], e)
    k = np.nonzero(e > e.max() * gain(floor))[0]
    return fades(x[:min(len(x), k[-1] + N(pad))], 0.0003, min(0.08, 0.2 * k[-1] / SR + 0.005))


# ---------------------------------------------------------------- filters

def low(x, f, order=2):   return sg.sosfilt(sg.butter(order, f, "low", fs=SR, output="sos"), x, axis=0)
def high(x, f, order=2):  return sg.sosfilt(sg.butter(order, f, "high", fs=SR, output="sos"), x, axis=0)
def band(x, a, b, order=2): return sg.sosfilt(sg.butter(order, [a, b], "band", fs=SR, output="sos"), x, axis=0)

def bell(x, f, db, q=1.0):
    """Parametric equaliser: raise or dip around f."""
    A = 10 ** (db / 40); w = TAU * f / SR; al = np.sin(w) / (2 * q); c = np.cos(w)
    return sg.lfilter(np.array([1 + al * A, -2 * c, 1 - al * A]) / (1 + al / A),
                      np.array([1 + al / A, -2 * c, 1 - al / A]) / (1 + al / A), x, axis=0)

def shelf(x, f, db, hi=True):
    """High or low shelf."""
    A = 10 ** (db / 40); w = TAU * f / SR; c = np.cos(w); s = np.sin(w) / np.sqrt(2); k = 2 * np.sqrt(A) * s
    m = 1 if hi else -1
    b = [A * ((A + 1) + m * (A - 1) * c + k), -2 * m * A * ((A - 1) + m * (A + 1) * c), A * ((A + 1) + m * (A - 1) * c - k)]
    a = [(A + 1) - m * (A - 1) * c + k, 2 * m * ((A - 1) - m * (A + 1) * c), (A + 1) - m * (A - 1) * c - k]
    return sg.lfilter(np.array(b) / a[0], np.array(a) / a[0], x, axis=0)

def shape(x, gain_of_f):
    """Circular zero-phase filter for loops: multiply the whole spectrum by a curve of frequency."""
    X = np.fft.rfft(x, axis=0); g = gain_of_f(np.fft.rfftfreq(len(x), 1 / SR))
    return np.fft.irfft(X * (g if x.ndim == 1 else g[:, None]), len(x), axis=0)

def hump(f, f0, octaves=1.0, tilt=0.0):
    """A soft hill on a log-frequency axis, for painting noise."""
    o = np.log2(np.maximum(f, 20) / f0)
    return np.exp(-0.5 * (o / octaves) ** 2) * 2 ** (tilt * o)


# ---------------------------------------------------------------- struck things

# eta: inner friction (a mode loses pi*eta*f per second, so high modes die first); loss: what hands, cloth and air take
MATERIALS = {
    "desk":    dict(eta=0.050, loss=26.0),      # thick, loaded with things
    "wood":    dict(eta=0.026, loss=10.0),
    "softwood": dict(eta=0.045, loss=20.0),
    "keratin": dict(eta=0.090, loss=60.0),      # beak and claw
    "card":    dict(eta=0.120, loss=60.0),
    "ceramic": dict(eta=0.0022, loss=5.0),
    "stone":   dict(eta=0.0050, loss=9.0),
    "glass":   dict(eta=0.0019, loss=4.0),
    "steel":   dict(eta=0.0006, loss=2.0),
    "brass":   dict(eta=0.0010, loss=2.2),
    "fitting": dict(eta=0.0120, loss=30.0),     # latches, springs, catches: metal that is screwed down hardly rings
}

def bar(n=5, r=None):
    """A rod that lies free: claves, pencil, pod, chime."""
    f = np.array([1, 2.756, 5.404, 8.933, 13.34, 18.64])[:n]
    return f, 1.0 / (1 + np.arange(n)) ** 1.1

def plate(r, n=26, aspect=1.6, grain=0.35, spot=None):
    """A board. Wood is stiffer along the grain, so its modes crowd unevenly; the place struck chooses among them."""
    px, py = spot or (pick(r, .15, .45), pick(r, .15, .45))
    m, k = np.meshgrid(np.arange(1, 9), np.arange(1, 9))
    f = (m ** 2 + grain * (k * aspect) ** 2 + 0.5 * np.sqrt(grain) * m * k * aspect).ravel()
    a = np.abs(np.sin(np.pi * m * px) * np.sin(np.pi * k * py)).ravel() + 0.04
    o = np.argsort(f)[:n]; f, a = f[o] / f[o][0], a[o]
    return f * (1 + 0.02 * r.standard_normal(len(f))), a / f ** 0.35

def ring(handle=0.03, n=4, angle=0.3):
    """A cup, bowl or bell. The handle splits each mode in two that beat slowly; where it is tapped sets their share."""
    k = np.arange(2, 2 + n); f = k * (k ** 2 - 1) / np.sqrt(k ** 2 + 1); f = f / f[0]
    a = 1.0 / (1 + np.arange(n)) ** 0.6
    c, s = np.abs(np.cos(k * angle)), np.abs(np.sin(k * angle))
    return np.r_[f, f * (1 + handle / k)], np.r_[a * c, a * s] + 0.03

def modes(material, f0, shape_, damp=1.0, top=16000):
    """Frequencies, decay rates and strengths of a thing of this material, shape and lowest pitch."""
    f, a = shape_; f = np.asarray(f) * f0; m = MATERIALS[material]
    keep = f < top
    return f[keep], (np.pi * m["eta"] * f[keep] + m["loss"]) * damp, np.asarray(a)[keep]

def tap(ms, area=1.0):
    """The push of a blow: hard things touch for a fraction of a millisecond, fingers for several. Longer is duller."""
    n = max(3, int(ms * SR / 1000)); p = np.sin(np.pi * (np.arange(n) + .5) / n) ** 1.6
    return area * p / p.sum()

def strike(body, force, sec):
    """Drive every mode with a force. A tap rings it; a rubbing noise makes it groan or hiss."""
    n = N(sec); x = np.zeros(n); x[:min(n, len(force))] = force[:n]; y = np.zeros(n)
    for f, s, a in zip(*body):
        p, w = np.exp(-s / SR), TAU * f / SR
        y += a * sg.lfilter([0, p * np.sin(w)], [1, -2 * p * np.cos(w), p * p], x)
    return let_go(y)

def let_go(y):
    """A ring that outlasts its time is taken between two fingers. Cut off, it would click where nothing strikes."""
    k = len(y) * 2 // 5; e = np.abs(y)
    if k < 2 or e[-k // 8:].max() < .002 * e.max(): return y
    y[-k:] *= .5 + .5 * np.cos(np.pi * np.arange(1, k + 1) / k)
    return y

def desk(force, amount=1.0, weight=0.0, sec=0.30):
    """The desk's own answer to anything set down on it. Put a little under every object and they share one world.
    A board radiates its lowest tones badly, and a light thing hardly wakes them: weight 0 is a claw, 1 a heavy pot."""
    top = modes("desk", 118, plate(seed("the one desk"), 44, 2.3, 0.30, (0.37, 0.29)))
    y = strike(top, force, sec)
    return amount * high(y, 330 * 2 ** (-1.5 * weight), 2)


# ---------------------------------------------------------------- noise that is shaped, not filtered

def wander(sec, rate, r, loop=False, slope=0.5):
    """A slow random line around 0, spread 1. Breath, gusts, unsteady hands. `rate` is its quickest turn in hertz."""
    n = N(sec) if loop else next_fast_len(N(sec * 1.25 + 1 / rate)); L = n / SR
    k = np.arange(1, max(2, int(rate * L)) + 1)
    X = np.zeros(n // 2 + 1, complex); X[k] = k ** -slope * r.rayleigh(1, len(k)) * np.exp(1j * r.uniform(0, TAU, len(k)))
    y = np.fft.irfft(X, n); y = y / (y.std() + 1e-12)
    return y[:N(sec)]

def painted(sec, paint, r, loop=False, win=1024):
    """Noise painted onto a picture: paint(t, f) gives its strength at every moment and pitch."""
    hop = win // 4; n = N(sec) // hop * hop if loop else N(sec)
    w = np.sqrt(sg.get_window("hann", win)); f = np.fft.rfftfreq(win, 1 / SR)
    x = r.standard_normal(n if loop else n + 2 * win); out = np.zeros(len(x))
    starts = np.arange(0, n if loop else n + win, hop)
    for c in range(0, len(starts), 2000):
        s = starts[c:c + 2000]; idx = s[:, None] + np.arange(win)[None]
        if loop: idx %= n
        t = (s + (win / 2 if loop else -win / 2)) / SR
        g = paint(np.clip(t, 0, sec)[:, None], f[None, :])
        y = np.fft.irfft(np.fft.rfft(x[idx] * w, axis=1) * g, win, axis=1) * w
        np.add.at(out, idx.ravel(), y.ravel() / 2)
    return out if loop else out[win:win + n]

def crackle(sec, rate, r, a=1500, b=7000, heavy=1.6, q=2.5, loop=False):
    """Many tiny breaks: paper, straw, embers, grit. Few are loud (power law); each rings briefly at its own pitch.
    `rate` is breaks per second, a number or a curve of points."""
    n = N(sec); p = curve(rate, n) / SR
    hit = np.nonzero(r.random(n) < p)[0]
    size = np.minimum((1 - r.random(len(hit))) ** (-1 / heavy) - 1 + .15, 9) * r.choice([-1, 1], len(hit))
    out = np.zeros(n); group = r.integers(0, 12, len(hit))
    for g, fc in enumerate(np.geomspace(a, b, 12)):
        x = np.zeros(n); x[hit[group == g]] = size[group == g]
        w = TAU * fc / SR; p1 = np.exp(-np.pi * fc / q / SR)
        y = sg.lfilter([1 - p1, 0, -(1 - p1)], [1, -2 * p1 * np.cos(w), p1 * p1], np.r_[x, x] if loop else x)
        out += y[-n:]
    return out

def grains(sec, times, make, loop=False):
    """Lay one made grain at every time: make(i) gives (gain, sound)."""
    out = np.zeros(N(sec))
    for i, t in enumerate(times):
        g, x = make(i); put(out, x, t, g, loop)
    return out


# ---------------------------------------------------------------- water

def bubble(mm, rise=0.08, strength=1.0):
    """An air bubble under the surface rings at 3.26/radius and climbs as it nears the air: that is the sound of water."""
    rad = mm / 1000; f = 3.26 / rad; d = 0.13 / rad + 0.0072 * rad ** -1.5
    t = clock(min(0.4, 7.5 / d)); f_t = f * (1 + rise * d * t)
    return strength * np.sin(TAU * np.cumsum(np.minimum(f_t, 3 * f)) / SR) * np.exp(-d * t) * (1 - np.exp(-t * f * 1.2))

def drip(r, mm=2.2, splash=0.25, depth=1.0):
    """A drop: the slap of arrival, then, a moment later, the bubble it carried down."""
    slap = painted(0.03, lambda t, f: hump(f, 3800, 0.9) * np.exp(-t * 300), r, win=256) * splash
    b = bubble(mm, pick(r, .05, .13))
    late = pick(r, .006, .016) * depth
    parts = [(0, 1, slap), (late, 1, b)]
    if r.random() < .6: parts.append((late + pick(r, .02, .05), pick(r, .15, .35), bubble(mm * pick(r, .45, .7), .15)))
    return together(*parts)


# ---------------------------------------------------------------- the music box

def tooth(midi, r, sec=None, soft=0.0):
    """A steel tooth plucked by a pin on a small wooden box. True pitch. The lead under its tip puts the second mode two
    octaves up, where it glitters for half a second; the third is gone in a blink; the box lends the low teeth a few
    harmonics so that a telephone can hear them."""
    f = float(hz(midi)); T = np.interp(midi, [54, 66, 78, 96], [3.3, 2.8, 2.3, 1.3])
    sec = sec or T * 1.02; t = clock(sec); y = np.zeros(len(t))
    lowness = np.clip((76 - midi) / 22, 0, 1); bite = (1 - .55 * soft) * pick(r, .85, 1.15)
    parts = [(1, 1 - .4 * lowness, T), (2.0, 0.03 + 0.46 * lowness, T * .55), (3.0, 0.01 + 0.30 * lowness, T * .4),
             (4.0 * pick(r, .999, 1.002), 0.34 * bite * np.interp(midi, [60, 96], [1.1, .6]), T * .42),
             (10.88, 0.075 * bite, .22), (20.6, 0.020 * bite, .09)]
    for k, a, t60 in parts:
        if k * f > 14000: continue
        y += a * np.sin(TAU * k * f * t + (0 if k == 1 else pick(r, 0, TAU))) * np.exp(-6.91 * t / t60)
    y += 0.06 * np.sin(TAU * f * 1.0016 * t + 1) * np.exp(-6.91 * t / (T * 1.1))               # the neighbour tooth, barely moved
    y *= 1 - np.exp(-t / (0.0006 + 0.0012 * soft))
    # the pin lets go, the box knocks
    pin = strike(modes("wood", 690, plate(r, 16)), tap(0.35), 0.09)
    pin = pin / np.abs(pin).max() * .10 * (1 - .5 * soft)
    return together((0, 1, y), (0, 1, pin))


# ---------------------------------------------------------------- the crow

# Formants of a throat as small as a child's first; F5 and F6 stay put. `ng` and `m` close the beak.
VOWELS = {
    "a":  (900, 1380, 2900, 4000), "A": (1000, 1150, 2800, 3900), "o": (560, 960, 2750, 3800), "u": (380, 760, 2500, 3700),
    "e":  (520, 1650, 2750, 3900), "E": (690, 1800, 2850, 4000), "i": (340, 2250, 3100, 4100),
    "k":  (420, 1900, 2300, 3900), "ng": (300, 1250, 2450, 3700), "m": (280, 1050, 2400, 3600),
    "r":  (450, 1250, 1850, 3500),
}
WIDTH = (210, 220, 290, 380, 520, 700)

def tract(f, F, small=1.12, nasal=0.0, wide=1.0):
    """What throat and beak do to a partial at f: six resonances in a row, and the nose's dip when it hums.
    A closed beak (nasal = 1) also swallows the upper resonances."""
    H = np.ones(np.broadcast(f, F[0]).shape, complex)
    for k, (Fk, B) in enumerate(zip(list(F) + [5200, 6900], WIDTH)):
        c = Fk * small; H = H * c * c / (c * c - f * f + 1j * f * B * small * wide * (1 + (3.5 if k else .6) * nasal))
    if np.any(np.asarray(nasal) > 0):
        z, p = 850 * small, 1050 * small; z = p + (z - p) * nasal
        H = H * (z * z - f * f + 1j * f * 160) / (p * p - f * f + 1j * f * 160) * (p * p) / (z * z)
    return H

def syrinx(sec, pitch, vowel, loud, r, effort=0.4, breath=0.05, split=0.012, sub=0.0, grit=0.006,
           nasal=0.0, small=1.12, wide=1.0, top=9000, hold=.3):
    """A bird has two voices, one in each branch. Sung a hair apart (`split`) they agree on the low partials and
    quarrel on the high ones: warm below, gravel above. `sub` lets every other pulse limp (the 嘎), `grit` is
    unsteady muscle, `effort` opens the treble, `breath` is air that got past, `hold` is how far the breath evens out what
    the resonances do to the loudness. vowel: [(second, name), ...]."""
    n = N(sec); t = np.arange(n) / SR
    f0 = curve(pitch, n) * (1 + curve(grit, n) * (0.6 * wander(sec, 70, r, slope=.2) + 0.6 * wander(sec, 9, r)))
    F = [np.exp(curve([(a, np.log(VOWELS[v][k])) for a, v in vowel], n)) for k in range(4)]
    A, E, U, S, Z = curve(loud, n), curve(effort, n), curve(sub, n), curve(split, n), curve(nasal, n)
    y = np.zeros(n); edge = 900 * 2 ** (2.2 * E)                        # where the source starts to fall away
    pulse = np.zeros(n)
    for side in (0, 1):                                                 # the left voice leads, the right one shadows it
        ph = TAU * np.cumsum(f0 * (1 + side * S)) / SR + 0.9 * side
        limp = 1 + U * np.cos(ph / 2 + side)
        pulse += (.75, .25)[side] * (0.5 + 0.5 * np.cos(ph)) ** 2
        for k in range(1, int(top / f0.min()) + 1):
            fk = k * f0 * (1 + side * S); second = .10 + .30 * min(1, k / 7)
            a = (second if side else 1 - second) / k ** 0.8 / (1 + (fk / edge) ** 2) ** 0.7 * np.clip((top - fk) / 1500, 0, 1)
            H = tract(fk, F, small, Z, wide)
            y += a * np.abs(H) * limp * np.cos(k * ph + np.angle(H))
    def air(tt, f):
        i = np.clip((tt[:, 0] * SR).astype(int), 0, n - 1)
        return np.abs(tract(np.maximum(f, 60), [q[i][:, None] for q in F], small, Z[i][:, None], 1.6)) * hump(f, 2300, 1.5)
    hiss = painted(sec, air, r, win=512)
    e = sg.sosfiltfilt(sg.butter(1, 28, fs=SR, output="sos"), y ** 2).clip(1e-9) ** .5; y = y * (np.median(e) / e) ** hold
    rms = np.sqrt((y ** 2).mean()) / (np.sqrt((hiss ** 2).mean()) + 1e-12)
    y = y + curve(breath, n) * rms * hiss * (0.35 + 1.3 * pulse)
    return y * A * (1 + 7 * curve(grit, n) * wander(sec, 120, r, slope=.1))

def gesture(*pts):
    """Loudness written in decibels: gesture((0,-60),(.02,0),(.3,-60)) -> points for `loud`, joined smoothly."""
    return [(t, float(gain(d)) if d > -59 else 0.0) for t, d in pts]


# ---------------------------------------------------------------- the room

def _room(stereo):
    r = seed("the small wooden room", 2 if stereo else 1); n = N(0.42); out = []
    for ch in range(2 if stereo else 1):
        h = np.zeros(n)
        for ms, db in ((2.3, -13), (4.1, -15), (5.9, -17), (8.3, -17), (11.2, -19), (14.9, -21), (19.3, -22), (25, -24)):
            i = int((ms + pick(r, -.4, .4)) * SR / 1000); h[i:i + 2] += gain(db) * np.array([.7, .3]) * r.choice([1, -1])
        t = np.arange(n) / SR; tail = np.zeros(n)
        for a, b, t60 in ((120, 400, .34), (400, 1400, .30), (1400, 4200, .20), (4200, 11000, .11)):
            tail += band(r.standard_normal(n), a, b) * np.exp(-6.91 * t / t60) * (b - a) ** -0.12
        h += tail * 0.016 * (1 - np.exp(-np.maximum(t - .006, 0) / .01))
        h = sg.sosfilt(sg.butter(1, 6500, fs=SR, output="sos"), h); out.append(h)
    return out

_ROOMS = {}
def room(x, wet=1.0, far=0.0, stereo=False):
    """Boards, books, a curtain: eight early answers and a third of a second of warmth. `far` walks away from the listener."""
    if stereo not in _ROOMS: _ROOMS[stereo] = _room(stereo)
    H = _ROOMS[stereo]; n = len(x) + len(H[0]) - 1; chans = []
    for c, h in enumerate(H):
        d = x if x.ndim == 1 else x[:, c]
        y = wet * sg.oaconvolve(d, h); y[:len(d)] += d * (1 - .5 * far)
        chans.append(y)
    y = chans[0] if len(chans) == 1 else np.stack(chans, 1)
    return low(y, 15000 - 9000 * far, 1) if far else y

def warm(x, drive=0.3):
    """Gentle, slightly lopsided rounding of the peaks (done four times finer than the sample rate when the sound is short)."""
    if drive <= 0: return x
    fine = len(x) < 20 * SR; p = np.abs(x).max() + 1e-12
    u = (sg.resample_poly(x / p, 4, 1, axis=0) if fine else x / p) * (1 + 2.5 * drive)
    y = np.tanh(u + .12 * drive) - np.tanh(.12 * drive)
    if fine: y = sg.resample_poly(y, 1, 4, axis=0)[:len(x)]
    return high(y, 20, 1) * p / (np.abs(y).max() + 1e-12)


# ---------------------------------------------------------------- measure, match, save

_K = (([1.53512485958697, -2.69169618940638, 1.19839281085285], [1, -1.69065929318241, 0.73248077421585]),
      ([1.0, -2.0, 1.0], [1, -1.99004745483398, 0.99007225036621]))

def loudness(x, window=0.4):
    """Loudest 400 ms in LUFS, as ITU BS.1770 weighs it (window=None: the whole length). Mono counts as it plays: once."""
    y = x if x.ndim == 2 else x[:, None]
    for b, a in _K: y = sg.lfilter(b, a, y, axis=0)
    p = (y ** 2).sum(1)
    if window is None: m = p.mean()
    else:
        w = N(window); c = np.cumsum(np.r_[np.zeros(w), p, np.zeros(w)]); m = (c[w:] - c[:-w]).max() / w
    return -0.691 + 10 * np.log10(m + 1e-12)

def match(x, lufs, ceiling=-3.0, window=0.4):
    """Bring a sound to its loudness. What is nearly all attack is held a little lower, because the ear flinches at peaks the
    meter forgives; and if a peak still passes the ceiling, the peak is rounded, the sound is not ducked."""
    crest = 20 * np.log10(np.abs(x).max() + 1e-12) - loudness(x, window); lufs = lufs - .4 * max(0, crest - 18)
    x = x * gain(lufs - loudness(x, window)); top = float(gain(ceiling)); knee = .6 * top
    for _ in range(3):
        if np.abs(x).max() <= top: break
        x = np.where(np.abs(x) > knee, np.sign(x) * (knee + (top - knee) * np.tanh((np.abs(x) - knee) / (top - knee))), x)
        x = x * gain(min(.5, lufs - loudness(x, window)))
    return x * min(1, top / (np.abs(x).max() + 1e-12))

def save(path, x, q=6, top=None, **tags):
    """48 kHz ogg; loops keep their exact length. `top` in kilohertz leaves out what the player's own filter would swallow."""
    os.makedirs(os.path.dirname(os.path.abspath(path)), exist_ok=True)
    d = np.clip(x, -1, 1); d = d if d.ndim == 2 else d[:, None]
    r = seed(os.path.basename(path)); d = d * 32767 + r.random(d.shape) - r.random(d.shape)                    # dither
    with tempfile.NamedTemporaryFile(suffix=".wav") as t:
        with wave.open(t.name, "wb") as w:
            w.setnchannels(d.shape[1]); w.setsampwidth(2); w.setframerate(SR)
            w.writeframes(np.clip(np.round(d), -32768, 32767).astype("<i2").tobytes())
        cmd = ["oggenc", "-Q", "-q", str(q), "-s", str(zlib.crc32(os.path.basename(path).encode()) >> 1), "-o", path]
        if top: cmd += ["--advanced-encode-option", f"lowpass_frequency={top}"]
        for k, v in tags.items(): cmd += {"title": ["-t", v], "artist": ["-a", v]}.get(k, ["-c", f"{k}={v}"])
        subprocess.run(cmd + [t.name], check=True)

def load(path):
    """Read any sound file back as float (mono 1-D, stereo 2-D)."""
    ch = int(subprocess.run(["ffprobe", "-v", "0", "-show_entries", "stream=channels", "-of", "csv=p=0", path],
                            capture_output=True, text=True).stdout.split()[0])
    raw = subprocess.run(["ffmpeg", "-v", "0", "-i", path, "-f", "f32le", "-ar", str(SR), "-"], capture_output=True).stdout
    x = np.frombuffer(raw, "<f4").astype(float).reshape(-1, ch)
    return x[:, 0] if ch == 1 else x
