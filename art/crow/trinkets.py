"""What the crow wears on its face, neck, chest, tail and feet, and on its bag."""
from hats import *                                           # noqa: F403


def stiff(parts, at):
    """All of them ride on the neck as one piece."""
    share = {k: w.mean() for k, w in core_weights(vec([at])).items()}
    return [p.weights(share) for p in parts]


def cord(y, level, tint, thick=.0026, wide=None):
    turn = np.linspace(0, 2 * math.pi, 56, endpoint=False) + math.pi
    line = on_neck(turn, y + .012 * (1 - np.cos(turn)) / 2, level)
    return neck(ring(line, thick, wide or thick, unit(line - vec(0, .2, -.005)), 6, tint)), line[28]


def loops(at, out, up, size, tint, droop=.18, dots=None):
    """The two loops and the knot of a bow."""
    side = np.cross(up, out)
    parts = []
    for s in (1, -1):
        rows = []
        for k in np.linspace(0, 1, 7):                       # from the knot outwards
            tall = size * (.16 + .50 * k ** .8)
            mid = at + side * s * size * (.06 + .94 * k) - up * size * droop * k ** 2 + out * size * .16 * math.sin(k * 2.6)
            rows.append(mid + np.outer(np.linspace(1, -1, 5), up * tall) + np.outer(1 - np.linspace(1, -1, 5) ** 2, out * size * .13 * (1 - .3 * k)))
        rows = vec(np.stack(rows))
        shade = (1 - .22 * np.exp(-(np.linspace(0, 1, 7) / .22) ** 2))[:, None, None] * tint + np.zeros((7, 5, 1))
        parts.append(slab(rows[:, ::-s], size * .07, shade))
        if dots is not None:
            for k, t in ((.42, .35), (.78, -.42), (.80, .44), (.50, -.34)):
                tall = size * (.16 + .50 * k ** .8)
                p = at + side * s * size * (.06 + .94 * k) - up * size * droop * k ** 2 + out * size * (.16 * math.sin(k * 2.6) + .13 * (1 - t * t) * (1 - .3 * k) + .004) + up * tall * t
                parts.append(puff(p, out, size * .085, size * .03, dots, 7))
    return parts + [puff(at + out * size * .10, out, size * .20, size * .17, tint * .86, 9)]


def glasses():
    """No lenses. It sees very well."""
    parts, inner = [], []
    turn = np.linspace(0, 2 * math.pi, 32, endpoint=False)
    for side in (1, -1):
        at, (left, up, out) = eye_frame(side)
        rim = at + out * .0135 + .0470 * (np.cos(turn)[:, None] * left + np.sin(turn)[:, None] * up)
        parts.append(ring(rim, .0030, .0030, out, 6, GOLD * .92))
        nose, ear = at + out * .0135 - left * side * .0455 + up * .012, at + out * .0135 + left * side * .0470 + up * .012
        inner.append(nose)
        back = reach(skull, vec(0, .300, -.02), unit(vec([(side, .06, -.05)])), .006)[0]
        parts.append(loft([ear, (ear + back) / 2 + vec(side * .012, .003, 0), back], .0024, .0024, (0, 1, 0), 6, GOLD * .85))
    top = (inner[0] + inner[1]) / 2 + vec(0, .010, .012)
    parts.append(loft(curve([0, .5, 1], vec([inner[0], top, inner[1]]), np.linspace(0, 1, 7)), .0028, .0028, (0, 0, 1), 6, GOLD * .92))
    return [head(p) for p in parts]


def bow_tie():
    """There is business today. Which, it didn't say."""
    band, front = cord(.197, .0035, TEAL * .7, .0036, .0075)
    at = front + vec(0, -.004, .006)
    return [band] + stiff(loops(at, vec(0, -.10, 1), vec(0, 1, .10), .046, TEAL, .06, CREAM), at)


def kerchief():
    """The knot is at the back, where it can't see it: so it must be a tidy one."""
    turn = np.linspace(0, 2 * math.pi, 60, endpoint=False) + math.pi
    line = on_neck(turn, .200 + .012 * (1 - np.cos(turn)) / 2, .0075)
    parts = [neck(ring(line, .0105, .0090, (0, 1, 0), 8, ROSE * (.88 + .12 * np.cos(turn * 9) ** 2)[:, None]))]
    u, v = np.meshgrid(np.linspace(-1, 1, 13), np.linspace(0, 1, 8))
    x, y = u * .078 * (1 - v) ** .9 + .002 * np.sin(v * 5), .198 - .082 * v + .016 * u ** 2 * (1 - v)
    cloth = settle(trunk, seen_from(1, x, y, trunk), .0085 + .0025 * np.sin(u * 7) * (1 - v))
    hem = (np.abs(u) > .86) | (v > .93)
    tint = np.where(hem[..., None], CREAM, ROSE)
    parts.append(neck(slab(cloth, .0030, tint)))
    for a, b in ((-.034, .184), (0, .176), (.034, .184), (-.017, .158), (.017, .158), (0, .138)):
        at = settle(trunk, seen_from(1, a, b, trunk), .0098)
        parts.append(neck(puff(at, slope(trunk, at[None])[0], .0052, .0016, CREAM, 7)))
    back = line[0] + vec(0, 0, -.004)
    for s in (1, -1):
        parts.append(neck(leaf(back, back + vec(s * .034, -.020, -.014), .022, .006, (0, .3, -1), rows=5, tint=ROSE, sides=5)))
    return parts


def collar():
    """The collar came first. The shirt is on its way."""
    parts = []
    for s in (1, -1):
        turn = np.linspace(.05, 3.05, 19) * s
        rows = []
        for k in np.linspace(0, 1, 5):
            wide = .042 * (1 - .62 * ramp(.9, 2.6, np.abs(turn))) * np.minimum(1, np.sin(np.clip((np.abs(turn) - .02) / .42, 0, 1) * math.pi / 2) ** .6) * np.minimum(1, (3.12 - np.abs(turn)) / .25 + .3)
            y = .204 + .012 * (1 - np.cos(turn)) / 2 - wide * k * .84
            rows.append(on_neck(turn, y, .0065 + .0045 * math.sin(k * 2.4)))
        rows = vec(np.stack(rows))
        tint = np.stack([CREAM * .92, CREAM, CREAM, CREAM, SKY])[:, None] + np.zeros((1, 19, 1))
        parts.append(neck(slab(rows[:, ::s], .0028, tint)))
    at = on_neck(vec(0.0), vec(.201), .0100)
    return parts + [neck(puff(at, (0, .1, 1), .0072, .0040, GOLD, 10))]


def tail_bow():
    """It sits behind. The crow has turned round three times and still hasn't seen it."""
    at, out, back = vec(.004, .204, -.166), unit(vec(0, 1, -.25)), unit(vec(0, -.25, -1))
    parts = []
    for s in (1, -1):                                        # full loops: they are seen from every side
        side = unit(vec(s, .10 + .06 * s, -.10))
        far = vec(0, .012, .030, .052, .068, .075)
        path = at + np.outer(far, side) + np.outer(vec(0, .004, .011, .012, .008, .005), out)
        parts.append(loft(path, vec(.0085, .0180, .0270, .0300, .0235, .0100), vec(.0065, .0095, .0150, .0165, .0125, .0050), out, 12, ROSE))
        parts[-1].c = parts[-1].c * (1 - .24 * np.exp(-((parts[-1].v - at) @ side / .020) ** 2))[:, None]
        parts.append(leaf(at + out * .003, at + back * .062 + side * .030 + out * .004, .021, .006, out, rows=6, tint=ROSE * .92, sides=6))
    parts.append(loft([at - back * .010, at + out * .004, at + back * .010], [.0095, .0115, .0095], [.0095, .0125, .0095], out, 9, CREAM))
    return [p.weights({"tail": 1}) for p in parts]


def boots():
    """It can tell left from right. Roughly."""
    x = .047
    path = vec([(x - .003, .064, -.011), (x - .003, .044, -.011), (x - .002, .029, -.009), (x, .0195, .004), (x + .003, .0180, .026), (x + .005, .0150, .045)])
    shoe = loft(path, [.0225, .0215, .0230, .0290, .0325, .0230], [.0225, .0215, .0240, .0215, .0180, .0130], (0, 1, .2), 14, ROSE)
    heel = loft([(x - .002, .030, -.012), (x - .002, .004, -.014)], [.0225, .0230], [.0225, .0220], (0, 0, 1), 12, ROSE)
    opened(shoe, .016, ROSE * .12)
    for p in (shoe, heel):
        p.v[:, 1] = np.maximum(p.v[:, 1], .0030)
    turn = np.linspace(0, 2 * math.pi, 18, endpoint=False)
    cuff = ring(path[0] + np.stack([np.sin(turn) * .0225, 0 * turn - .001, np.cos(turn) * .0225], -1), .0040, .0062, (0, 1, 0), 6, CREAM)
    sole = vec([(np.sin(t) * .0335 + x + .002 * np.cos(t), .0022, np.cos(t) * .044 + .012) for t in turn])
    sole = ring(sole, .0040, .0030, (0, 1, 0), 5, CREAM * .9)
    left = [p.weights({"foot.L": 1}) for p in (shoe, heel, cuff, sole)]
    return left + [p.mirrored() for p in left]


def sock():
    """One sock. The other one is looking for it too."""
    x = .0455
    path = vec([(x - .001, .058, -.0115), (x - .001, .048, -.0115), (x, .038, -.0120), (x, .028, -.0110), (x + .001, .0195, -.0060), (x + .002, .0150, .008), (x + .003, .0140, .024), (x + .004, .0125, .040)])
    wide = vec(.0170, .0150, .0165, .0160, .0205, .0265, .0300, .0215)
    foot = loft(path, wide, vec(.0170, .0150, .0165, .0165, .0185, .0150, .0140, .0110), (0, 1, .2), 16)
    stripe = vec([ROSE, CREAM, CREAM, ROSE, ROSE, CREAM, ROSE, SKY * .9])
    foot.c = np.vstack([np.repeat(stripe, 16, 0), ROSE, SKY * .9])
    heel = loft([(x, .024, -.016), (x, .005, -.018)], [.0165, .0175], [.0165, .0165], (0, 0, 1), 12, SKY * .9)
    opened(foot, .012, ROSE * .12)
    for p in (foot, heel):
        p.v[:, 1] = np.maximum(p.v[:, 1], .0022)
    turn = np.linspace(0, 2 * math.pi, 18, endpoint=False)
    cuff = ring(path[0] + np.stack([np.sin(turn) * .0165, .0015 * np.sin(turn * 2), np.cos(turn) * .0165], -1), .0040, .0060, (0, 1, 0), 6, CREAM)
    return [p.mirrored() for p in (q.weights({"foot.L": 1}) for q in (foot, heel, cuff))]


def bag_charm():
    """The little yellow bag asked for one too."""
    hook = bag_point(math.radians(158), .55, .002)
    ball_ = hook + vec(-.010, -.044, .008)
    cord_ = loft([hook, (hook + ball_) / 2 + vec(-.006, .004, .003), ball_], .0018, .0018, (0, 0, 1), 5, CREAM)
    return [p.weights({"bag": 1}) for p in [cord_, puff(hook, unit(hook - BAG["at"]), .0055, .0044, RED, 8), wool(ball_, vec(0, -1, 0), .0180, SKY, 2)]]
