"""What sits on the crow's head."""
from wear import *                                           # noqa: F403

STRAW, SLATE, PLUM, TEAL, PINK = (linear(c) for c in (
    (.90, .76, .48), (.42, .50, .58), (.55, .31, .37), (.38, .58, .60), (.93, .70, .66)))


def slab(top, thick, tint):
    """A closed sheet of some thickness from rows of points; the side that is given first looks outwards."""
    rows, cols = top.shape[:2]
    flat = top.reshape(-1, 3)
    n = Part(flat, grid_faces(rows, cols)).smooth_normals()
    v, m, index = np.vstack([flat, flat - n * thick]), rows * cols, np.arange(rows * cols).reshape(rows, cols)
    rim = [*index[0], *index[1:, -1], *index[-1, -2::-1], *index[-2:0:-1, 0]]
    faces = grid_faces(rows, cols) + [tuple(i + m for i in q[::-1]) for q in grid_faces(rows, cols)]
    faces += [(b, a, a + m, b + m) for a, b in zip(rim, rim[1:] + rim[:1])]
    tint = np.broadcast_to(tint, (rows, cols, 3)).reshape(-1, 3)
    return Part(v, faces, np.vstack([tint, tint * .8]))


def turned_on(frame, profile, cols=40, tint=WHITE, wave=None):
    """A closed body of revolution standing in a frame (place, side, up, front); profile: (radius, height) from the
    outer foot over the top. Its colour may be one for each row."""
    place, side, up, front = frame
    a = np.linspace(0, 2 * math.pi, cols, endpoint=False) + math.pi
    r, h = vec(profile).T
    grow = 1 if wave is None else wave(a[None], np.linspace(0, 1, len(r))[:, None])
    v = (place + (r[:, None] * grow * np.sin(a))[..., None] * side + (r[:, None] * grow * np.cos(a))[..., None] * front
         + np.broadcast_to(h[:, None, None], (len(r), cols, 1)) * up)
    tint = np.broadcast_to(vec(tint) if np.ndim(tint) > 1 else vec(tint)[None], (len(r), 3))
    out = unit(v - place - up * vec(profile)[:, 1].mean()).reshape(-1, 3)
    return Part(v.reshape(-1, 3), grid_faces(len(r), cols, ring=True), np.repeat(tint, cols, 0)).facing(out)


def opened(part, depth, tint):
    """A loft is closed with a point; here its first end sinks in instead: the mouth of a boot, the inside of a cap."""
    first = part.v[:part.f[0][1]].mean(0)                    # the first ring's middle
    tip = len(part.v) - 2
    go = unit(part.v[tip] - first)
    part.v[tip], part.c[tip] = first - go * depth, tint
    return part


def leaning(place, back=0.0, left=0.0):
    m = rot((1, 0, 0), -back) @ rot((0, 0, 1), -left)
    return vec(place), m @ vec(1, 0, 0), m @ vec(0, 1, 0), m @ vec(0, 0, 1)


def fallen_leaf():
    """A ginkgo leaf that landed there. The crow has kept still since."""
    at = on_crown(vec(-1.05), vec(27.0), vec(.004), 0)
    out = unit(at - CROWN)
    way = unit(vec(-.55, -.15, .80) - out * (vec(-.55, -.15, .80) @ out))
    side = np.cross(out, way)
    fan, far = np.linspace(-1, 1, 19), np.linspace(.10, 1, 6)[:, None]
    notch = 1 - .26 * np.exp(-(fan / .09) ** 2) + .018 * np.cos(fan * 15)
    x, y = far * notch * np.sin(fan * 1.12) * .084, far * notch * np.cos(fan * 1.12) * .084
    p = at - way * .012 + x[..., None] * side + y[..., None] * way
    p = settle(skull, p, .0050)
    p = p + out * (.0022 * np.cos(fan * 12) * far + .012 * far ** 2)[..., None]
    tint = GOLD * (1.02 - .16 * (np.cos(fan * 28) > .2) * (far > .3))[..., None] * (1 - .10 * (1 - far))[..., None]
    stem = at - way * vec(-.004, .010, .026, .042)[:, None] + out * vec(.003, .004, .008, .016)[:, None]
    return [head(slab(p, .0022, tint)), head(loft(stem, .0022, .0022, out, 6, GOLD * .8))]


def bottle_cap():
    """The bottle said it could go."""
    at = on_crown(vec(-.42), vec(27.0), vec(-.004), 0)
    up = unit(at - CROWN + vec(0, .10, -.01))
    side = unit(np.cross(up, (0, 0, 1)))
    frame = (at, side, up, np.cross(side, up))
    teeth = lambda a, s: 1 + .075 * np.cos(a * 15) * np.clip(1 - s * 1.7, 0, 1)
    cap = turned_on(frame, [(.0445, -.004), (.0465, -.002), (.0425, .010), (.0400, .0200), (.0365, .0245), (.0330, .0255), (.0005, .0262)], 60, np.stack([GOLD * .9, GOLD, TEAL * .8, TEAL, TEAL * 1.12, TEAL, TEAL]), teeth)
    parts = [cap]
    for i in range(5):                                       # a star, as on all good ones
        a = i * 2 * math.pi / 5
        way = side * math.sin(a) + frame[3] * math.cos(a)
        parts.append(leaf(at + up * .0266, at + up * .0266 + way * .0260, .0170, .0024, up, shape=LICK, rows=4, tint=CREAM, sides=5))
    return [head(p) for p in parts]


def beret():
    """Only right when it sits askew."""
    frame = leaning((.006, .345, -.008), 9, -13)
    soft = lambda a, s: 1 + .020 * np.sin(3 * a + 1) * np.sin(s * math.pi) + .012 * np.sin(7 * a) * np.sin(s * math.pi)
    prof = [(.092, .004), (.101, .002), (.124, .010), (.139, .023), (.134, .038), (.110, .049), (.070, .055), (.030, .057), (.001, .058)]
    crown = turned_on(frame, prof, 44, np.outer([.8, .86, .95, 1, 1, 1, .98, .96, .95], PLUM * 1.15), soft)
    place, side, up, front = frame
    a = np.linspace(0, 2 * math.pi, 36, endpoint=False) + math.pi
    band = place + .098 * (np.sin(a)[:, None] * side + np.cos(a)[:, None] * front) + up * .002
    nub = loft([place + up * .056, place + up * .066 + side * .002, place + up * .076 + side * .006], [.0052, .0044, .0050], [.0052, .0044, .0050], front, 7, PLUM * .9)
    return [head(crown), head(ring(band, .0058, .0085, unit(band - place), 6, PLUM * .72)), head(nub)]


def rain_hat():
    """The hat was first, the rain came later."""
    frame = leaning((0, .332, -.010), 11)
    drop = lambda a, s: 1 + np.clip(1 - s * 2.4, 0, 1) * (.16 * (1 - np.cos(a)) / 2 + .02 * np.cos(a * 4))
    prof = [(.166, -.030), (.168, -.026), (.140, -.008), (.112, .006), (.108, .022), (.100, .044), (.076, .064), (.040, .075), (.001, .078)]
    hat = turned_on(frame, prof, 44, np.outer([.9, 1, 1, .86, .96, 1, 1, 1, 1], TEAL), drop)
    under = turned_on(frame, [(.100, .002), (.138, -.011), (.166, -.031)], 44, CREAM * .9, drop).facing(-frame[2])
    place, side, up, front = frame
    a = np.linspace(0, 2 * math.pi, 40, endpoint=False) + math.pi
    band = place + .1115 * (np.sin(a)[:, None] * side + np.cos(a)[:, None] * front) + up * .010
    seams = []
    for k in range(6):
        b = k * math.pi / 3 + .5
        r, h = vec(prof[4:]).T
        seams.append(loft(place + (r + .001)[:, None] * (side * math.sin(b) + front * math.cos(b)) + (h + .001)[:, None] * up, .0020, .0014, unit(up + side * math.sin(b) + front * math.cos(b)), 5, TEAL * .8))
    return [head(p) for p in [hat, under, ring(band, .0040, .0075, unit(band - place), 6, CREAM), *seams]]


def straw_hat():
    """Under its brim it is always afternoon."""
    frame = leaning((0, .340, -.012), 13, 6)
    wave = lambda a, s: 1 + .035 * np.sin(2 * a + .7) * np.clip(1 - s * 2, 0, 1)
    prof = [(.186, -.009), (.189, -.006), (.172, -.001), (.155, .002), (.138, .004), (.121, .006), (.106, .009), (.104, .032), (.099, .054), (.080, .069), (.052, .075), (.026, .077), (.001, .077)]
    rows = np.outer(1 - .15 * (np.arange(len(prof)) % 2), STRAW)
    hat = turned_on(frame, prof, 44, rows, wave)
    under = turned_on(frame, [(.096, .004), (.140, .000), (.186, -.010)], 44, STRAW * .72, wave).facing(-frame[2])
    place, side, up, front = frame
    a = np.linspace(0, 2 * math.pi, 40, endpoint=False) + math.pi
    band = place + .1065 * (np.sin(a)[:, None] * side + np.cos(a)[:, None] * front) + up * .0185
    knot = place + .111 * (side * math.sin(-1.0) + front * math.cos(-1.0)) + up * .018
    out = unit(knot - place - up * .018)
    go = np.cross(up, out)
    ends = [leaf(knot, knot + go * s * L + out * .016 - up * d, .020, .004, up, rows=5, tint=ROSE, sides=5) for s, L, d in ((1, .046, .008), (-1, .030, .014))]
    return [head(p) for p in [hat, under, ring(band, .0030, .0105, unit(band - place), 6, ROSE), puff(knot, out, .0085, .007, ROSE * .9), *ends]]


def nightcap():
    """With this on, one counts as asleep. The eyes don't count."""
    parts = []
    path = curve([0, .22, .45, .68, .86, 1], vec([(0, .352, -.008), (-.004, .400, -.018), (-.040, .440, -.034), (-.104, .432, -.038), (-.146, .384, -.026), (-.158, .330, -.010)]), np.linspace(0, 1, 19))
    size = curve([0, .15, .45, .75, 1], [.104, .094, .056, .029, .012], np.linspace(0, 1, 19))
    cap = loft(path, size, size * .94, (0, 0, 1), 18)
    stripe = np.where((np.arange(19) // 2 % 2)[:, None], CREAM, SKY * .95)
    cap.c = np.vstack([np.repeat(stripe, 18, 0), SKY, SKY])
    parts.append(opened(cap, .020, SKY * .3))
    turn = np.linspace(0, 2 * math.pi, 48, endpoint=False) + math.pi
    band = on_crown(turn, 50, .0075)
    parts.append(ring(band, .0130, .0085, unit(band - CROWN), 8, CREAM * (.90 + .10 * np.abs(np.cos(turn * 8)))[:, None]))
    return [head(p) for p in [*parts, wool(vec(-.159, .314, -.006), vec(0, -1, 0), .0230, CREAM, 2)]]


def wool(at, out, radius, tint, high=1.0):
    """A soft tuft standing on a point; `high` 1 is half a ball, 2 a whole one."""
    out = unit(out)
    u = unit(np.cross(out, (.1, 1, .2)))
    w = np.cross(out, u)
    up, turn = np.meshgrid(np.linspace(math.pi / 2 * (1 - high), math.pi / 2, 7 + int(3 * high)), np.linspace(0, 2 * math.pi, 22, endpoint=False), indexing="ij")
    curl = 1 + .085 * np.sin(turn * 7 + up * 6) * np.cos(up) + .05 * np.sin(turn * 5 - up * 8) * np.cos(up)
    v = at + radius * curl[..., None] * (np.cos(up)[..., None] * (np.sin(turn)[..., None] * u + np.cos(turn)[..., None] * w) + np.sin(up)[..., None] * out)
    tint = tint * (.92 + .12 * np.clip((curl - 1) / .1, -1, 1)).reshape(-1, 1)
    return Part(v.reshape(-1, 3), grid_faces(*up.shape, ring=True), tint).facing(unit(v.reshape(-1, 3) - at))


def earmuffs():
    """Can't hear a thing. Says it can."""
    lean = np.linspace(-1, 1, 25)
    down = np.abs(lean) * 84
    way = np.stack([np.sin(np.radians(lean * 84)), np.cos(np.radians(down)), 0 * lean - .10], -1)
    arch = reach(skull, CROWN, unit(way), .0075)
    parts = [loft(arch, .0068, .0040, unit(arch - CROWN), 8, SLATE)]
    for side in (1, -1):
        out = unit(vec(side, .02, .10))
        at = reach(skull, vec(0, .283, -.004), out, .006)
        parts += [puff(at, out, .036, .012, SLATE, 14), wool(at + out * .006, out, .0370, PINK)]
    return [head(p) for p in parts]


def paper_hat():
    """The boat, worn the other way up."""
    place, side, up, front = leaning((0, .351, -.014), 7, -7)
    a = np.linspace(0, 2 * math.pi, 36, endpoint=False) + math.pi

    def sheets(rows):                                        # (height, half length, half depth, tint) from the foot up
        v = [place + up * h + np.outer(x * np.sin(a), side) + np.outer(z * np.cos(a) * np.abs(np.cos(a)), front) + np.outer(lift * np.sin(a) ** 4, up)
             for h, x, z, lift, _ in rows]
        v = np.vstack(v)
        return Part(v, grid_faces(len(rows), 36, ring=True), np.repeat([t for *_, t in rows], 36, 0)).facing(unit(v - place - up * .03))
    peak = sheets([(.002, .142, .100, 0, CREAM * .84), (.034, .112, .076, 0, CREAM * .97), (.070, .070, .043, 0, CREAM), (.102, .034, .018, 0, CREAM), (.126, .008, .002, 0, CREAM * .95)])
    brim = sheets([(-.006, .146, .104, 0, CREAM * .86), (-.006, .153, .109, .004, CREAM * .94), (.012, .158, .110, .012, CREAM), (.028, .163, .108, .022, CREAM), (.0282, .1635, .108, .022, RED), (.0345, .165, .107, .025, RED), (.0345, .160, .102, .025, RED * .8), (.008, .142, .094, .006, CREAM * .7)])
    return [head(peak), head(brim)]
