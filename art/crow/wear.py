"""How things are fitted to the crow, and the first five. Everything follows its shape and bones, so it fits in every clip.

Paint is the colour itself here (linear), on white cloth.
"""
from rig import *                                            # noqa: F403

ROSE, CREAM, SAGE, GOLD, RED, SKY = (linear(c) for c in (
    (.83, .45, .40), (.97, .91, .78), (.50, .62, .44), (.95, .74, .33), (.85, .28, .25), (.47, .62, .68)))
CROWN = vec(0, .300, -.006)          # middle of the skull


def reach(field, start, way, level):
    """From inside the crow outwards: the points that lie `level` above its surface. `way`: unit vectors."""
    r = np.full(way.shape[:-1], .30)
    for _ in range(60):
        r = r - (field(start + way * r[..., None]) - level) * .8
    return start + way * r[..., None]


def puff(at, out, radius, thick, tint, sides=9):
    """A soft flat button."""
    at, out = vec(at), unit(vec(out))
    face = (0, 1, 0) if abs(out[1]) < .9 else (0, 0, 1)
    r = vec(.55, .92, 1, .86, .40) * radius
    return loft(at + np.outer(vec(-.6, -.3, 0, .45, .8), out) * thick, r, r, face, sides, tint)


def head(part):
    return part.weights({"head": 1})


def on_crown(turn, low, level, lean=26):
    """Round the head, higher over the face than behind. Radians round from the front; degrees down from the crest."""
    down = np.radians(low + lean * (1 - np.cos(turn)) / 2)
    way = np.stack([np.sin(turn) * np.sin(down), np.cos(down), np.cos(turn) * np.sin(down)], -1)
    return reach(skull, CROWN, way, level)


def ring(path, wide, thick, face, sides=8, tint=WHITE):
    """A closed loop; its seam lies at the first point."""
    on = lambda x: np.concatenate([x, x[:2]]) if len(np.atleast_1d(x)) == len(path) else x
    p = loft(on(path), on(wide), on(thick), on(face), sides)
    tint = np.broadcast_to(tint, (len(path), 3))
    p.c = np.vstack([np.repeat(on(tint), sides, 0), tint[:1], tint[:1]])
    return p


def beanie():
    """Knitted, with a hole in its top: the lick of feathers wants out."""
    cols, rows = 60, 9
    turn = np.linspace(0, 2 * math.pi, cols, endpoint=False) + math.pi
    share = np.linspace(0, 1, rows)[:, None]
    knit = .0030 * np.abs(np.cos(turn * 10)) ** .7
    full = .014 * np.sin(math.pi * np.clip(share * 1.05, 0, 1)) ** .8      # thick wool stands off the feathers
    shell = on_crown(turn, 52 - 34 * share, .0075 + full + knit * (1.3 - .6 * share), 26 * (1 - share))
    tint = np.broadcast_to((ROSE * (.80 + .20 * np.abs(np.cos(turn * 10)))[:, None]), (rows, cols, 3)).reshape(-1, 3)
    cap = Part(shell.reshape(-1, 3), grid_faces(rows, cols, ring=True), tint).facing(unit(shell.reshape(-1, 3) - CROWN))
    band = on_crown(turn, 53, .0070)
    out = unit(band - CROWN)
    hem = ring(band, .0120 + knit * .3, .0075 + knit * .7, out, 8, CREAM * (.86 + .14 * np.abs(np.cos(turn * 10)))[:, None])
    top = on_crown(turn[::3], 18, .0085, 0)
    return [head(cap), head(hem), head(ring(top, .0045, .0045, (0, 1, 0), 6, CREAM))]


def daisy(at, out, size, turn=0.0):
    """Nine petals, none quite like the next."""
    out = unit(vec(out))
    side = unit(np.cross(out, (.1, 1, .2)))
    up = np.cross(side, out)
    parts = []
    for i in range(9):
        a = turn + i * 2 * math.pi / 9
        way = side * math.cos(a) + up * math.sin(a)
        parts.append(leaf(at + way * size * .22, at + way * size * (1 + .10 * math.sin(i * 5.1)) + out * size * .16, size * .62, size * .20,
                          out, rows=5, tint=CREAM * 1.02, sides=5))
    return parts + [puff(at + out * size * .12, out, size * .36, size * .24, GOLD)]


def wreath():
    """Daisies and leaves, one daisy short."""
    parts = []
    turn = np.linspace(0, 2 * math.pi, 40, endpoint=False) + math.pi
    parts.append(ring(on_crown(turn, 47, .004), .0042, .0042, (0, 1, 0), 5, SAGE * .6))
    for i in range(26):
        a = i * 2 * math.pi / 26
        p, q = on_crown(vec(a, a + (.17 if i % 2 else -.17)), vec(47, 47 + (8 if i % 3 else -8)), vec(.004, .012))
        parts.append(leaf(p, q, .012, .0035, p - CROWN, rows=4, tint=SAGE * (.8 + .25 * (i % 3) / 2), sides=5))
    for a, size in ((.25, .018), (.95, .021), (1.72, .017), (2.6, .019), (3.6, .017), (-.52, .020), (-1.25, .018)):
        p = on_crown(vec(a), vec(46.0), vec(.010))
        parts += daisy(p, p - CROWN, size, a * 3)
    return [head(p) for p in parts]


def on_neck(turn, y, level):
    way = np.stack([np.sin(turn), 0 * turn, np.cos(turn)], -1)
    start = np.stack([0 * turn, np.broadcast_to(y, turn.shape), 0 * turn - .005], -1)
    return reach(face, start, way, level)


def neck(part):
    return part.weights(core_weights(part.v))


def scarf():
    """Twice round, and still an end left over."""
    turn = np.linspace(0, 2 * math.pi, 72, endpoint=False) + math.pi
    parts = []
    for y, level, thick, shift in ((.190, .010, .0165, 0), (.208, .011, .0150, 2)):
        line = on_neck(turn, y + .010 * (1 - np.cos(turn)) / 2, level)
        stripe = ((np.arange(72) + shift) // 6 % 2)[:, None]
        tint = np.where(stripe, CREAM, SKY) * (.86 + .14 * (np.arange(72) % 2))[:, None]
        parts.append(ring(line, thick, thick * .86, (0, 1, 0), 8, tint))
    down = np.linspace(0, 1, 13)
    x, y = -.030 - .010 * down, .192 - .078 * down
    end = np.stack([seen_from(1, a, b, trunk) for a, b in zip(x, y)])
    end = settle(trunk, end, .0075)
    out = unit(slope(trunk, end))
    tail = loft(end, .0175 + .003 * down, .0052, out, 8)
    stripe = np.repeat(np.where((np.arange(13) // 3 % 2)[:, None], CREAM, SKY), 8, 0)
    tail.c = np.vstack([stripe, SKY, SKY])
    parts.append(tail)
    go = unit(end[-1] - end[-2])
    side = unit(np.cross(go, out[-1]))
    for k in np.linspace(-1, 1, 6):
        p = end[-1] + side * k * .0165
        parts.append(leaf(p - go * .002, p + go * (.014 + .002 * math.sin(k * 9)), .0055, .0040, out[-1], rows=4, tint=CREAM, sides=5))
    return [neck(p) for p in parts]


def bell():
    """A ribbon with a little bell. One step, one ring."""
    turn = np.linspace(0, 2 * math.pi, 60, endpoint=False) + math.pi
    line = on_neck(turn, .197 + .012 * (1 - np.cos(turn)) / 2, .0035)
    out = unit(line - vec(0, .2, -.005))
    parts = [ring(line, .0040, .0115, out, 6, RED)]
    front = line[30]
    at = front + vec(0, -.021, .012)
    n = 9
    k = np.linspace(-1, 1, n)
    r = np.sqrt(np.maximum(1 - k * k, .02)) * .0185
    parts.append(loft(at + np.outer(k * .0180, (0, 1, .12)), r, r, (0, 0, 1), 14, GOLD))
    parts.append(ring(at + np.stack([np.sin(turn[::3]) * .0188, 0 * turn[::3] - .001, np.cos(turn[::3]) * .0188], -1), .0016, .0016, (0, 1, 0), 5, GOLD * 1.15))
    parts.append(puff(at + vec(0, -.0062, .0172), (0, -.3, 1), .0034, .002, GOLD * .12, 8))
    parts.append(loft([at + vec(0, -.0075, .0172), at + vec(0, -.0165, .0092)], .0013, .0011, (1, 0, 0), 5, GOLD * .12))
    for side in (1, -1):                                     # the bow
        knot = front + vec(0, -.001, .005)
        parts.append(leaf(knot, knot + vec(side * .038, .007, -.005), .030, .010, (0, 0, 1), rows=6, tint=RED, sides=6))
    parts.append(puff(front + vec(0, -.001, .007), (0, 0, 1), .0080, .008, RED * .85))
    rigid = {k: w.mean() for k, w in core_weights(vec([front, front + vec(0, -.01, 0)])).items()}
    return [neck(parts[0])] + [p.weights(rigid) for p in parts[1:]]


def red_flower():
    """For good conduct. Nobody says who gave it."""
    at = settle(trunk, seen_from(1, -.012, .136, trunk), .004)
    out = unit(slope(trunk, at[None])[0])
    side = unit(np.cross((0, 1, 0), out))
    up = np.cross(out, side)
    parts = []
    for k, length in ((-.30, .044), (.34, .038)):
        way = -up + side * k
        parts.append(loft(at + np.outer(np.linspace(0, 1, 4), way * length) + out * .001, vec(.0062, .0076, .0084, .0092), .0016, out, 6, RED * .75))
    for count, far, radius, lift, tint in ((9, .0205, .0110, .002, RED * .82), (7, .0118, .0096, .007, RED)):
        for i in range(count):
            a = i * 2 * math.pi / count + far * 30
            way = side * math.cos(a) + up * math.sin(a)
            parts.append(puff(at + way * far + out * lift, out + way * .45, radius, .005, tint * (.92 + .08 * (i % 2)), 8))
    parts.append(puff(at + out * .0115, out, .0080, .006, GOLD, 9))
    rigid = {k: w.mean() for k, w in core_weights(at[None]).items()}
    return [p.weights(rigid) for p in parts]
