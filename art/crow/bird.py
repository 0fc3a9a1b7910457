"""The little crow's body, eyes and satchel.

All design numbers are in the game's space: metres, y up, feet at the origin, the crow looks along +z,
its left side is +x.
"""
import math

import numpy as np

from shapes import *                                         # noqa: F403


# ------------------------------------------------------------------------------------------ proportions and paint
HEAD = vec(0, 0.28, 0.03)            # the head bone; the skull's middle lies a little behind and above it
BODY = vec(0, 0.115, -0.09)
EYE = dict(x=0.067, y=0.289, yaw=30.0, up=6.0, white=0.0400, black=0.0338, ball=0.064, sink=-.0036, gaze=2.5,
           lid=60.0, low_lid=-74.0, slant=11.0)      # lid edges of the open eye, degrees above its middle
BEAK = dict(root=0.090, tip=0.179, y=0.264, wide=0.036, high=0.037)

PAINT = dict(                        # sRGB, as seen on screen
    lit=(0.30, 0.29, 0.32), mid=(0.205, 0.198, 0.235), shade=(0.12, 0.12, 0.15), line=(0.055, 0.045, 0.07),
    rim=(1.0, 0.74, 0.50), cream=(0.98, 0.94, 0.85), pupil=(0.24, 0.17, 0.20), bag=(1.0, 0.80, 0.33),
    lace=(0.99, 0.95, 0.86), blush=(1.0, 0.57, 0.47))
PLAIN, WHITE = vec(.5, .5, .5), vec(1, 1, 1)
# On the crow and its pupils tint 0.5 is neutral (colour * tint * 2: beak and legs are lighter than the feathers);
# on everything else 1 is.


def times(r, g, b):
    """The tint that multiplies the toon colour by these factors."""
    return vec(r, g, b) * 0.5


BUTTON = linear((.52, .31, .20)) / linear(PAINT["bag"])
SHEEN = times(.94, .98, 1.16)        # the blue-violet life in the black: wings, crest, tail
DOWN, HORN, MOUTH, LEG = times(1.1, 1.08, 1.14), times(1.65, 1.42, 1.25), times(1.9, .8, .7), times(1.45, 1.25, 1.12)

trunk = merge(0.05,
              egg((0, .144, -.026), (.106, .090, .130), 15),          # belly and back
              egg((0, .158, .036), (.088, .086, .074)),               # the proud chest
              egg((0, .142, -.140), (.056, .042, .080), 4),           # rump
              egg((.045, .078, -.010), (.031, .028, .036)),           # trousers
              egg((-.045, .078, -.010), (.031, .028, .036)))
skull = merge(0.05,
              egg((0, .300, -.006), (.118, .098, .108)),              # crown
              egg((.062, .254, .004), (.077, .056, .075)),            # full cheeks
              egg((-.062, .254, .004), (.077, .056, .075)),
              egg((0, .246, .040), (.052, .034, .052)))               # chin
face = merge(0.020, trunk, skull)


def seen_from(side, x, y, field):
    """The points of a surface seen at (x, y) from the front (side 1) or from behind (-1)."""
    p = np.stack(np.broadcast_arrays(vec(x), vec(y), .3 * side), -1)
    for _ in range(60):
        p = p - vec(0, 0, .9 * side) * field(p)[..., None]
    return p


def on_face(x, y):
    return seen_from(1, x, y, face)


# ------------------------------------------------------------------------------------------ the parts
def core_weights(v):
    """Which clay a point belongs to decides who carries it: head, neck in between, belly, body."""
    s = ramp(-.060, .060, trunk(v) - skull(v))
    front = ramp(.01, .06, v[:, 2])
    w = {"head": ramp(.6, 1, s), "neck.low": np.minimum(ramp(0, .33, s), ramp(.66, .33, s))}
    mid = np.minimum(ramp(.33, .66, s), ramp(1, .66, s))
    w["neck.high"], w["neck.front"] = mid * (1 - front), mid * front
    rest = np.maximum(1 - sum(w.values()), 0)
    soft = ramp(-.17, -.08, v[:, 2])
    w["belly"], w["body"] = rest * soft, rest * (1 - soft)
    total = sum(w.values())
    return {k: a / total for k, a in w.items()}


def tuft(base, way, length, width, bend=0.0, cup=0.0, plump=.5, melt=.8, sink=.010):
    """A lock of down rooted in the surface; near its root it borrows the surface's normals, so it melts in."""
    root = settle(figure, vec(base), -sink, 8)
    out = slope(figure, root[None])[0]
    p = leaf(root, root + unit(way) * length, width, width * plump, out, bend, cup, LICK, 7, DOWN)
    near = melt * ramp(1.0, .35, np.linalg.norm(p.v - root, axis=1) / length)[:, None]
    p.n = unit(p.smooth_normals() * (1 - near) + unit(slope(figure, p.v)) * near)
    return p.weights(core_weights(p.v))


def mandible(upper):
    """One half of the beak: rings from the face to the tip, a ridge on the outside and flat along the mouth."""
    b, rows, arc = BEAK, 8, 9
    s = np.linspace(0, 1, rows) ** .9
    z = b["root"] + (b["tip"] - b["root"]) * s * (1.0 if upper else 0.84)
    mouth = b["y"] + curve([0, .35, .7, 1], [.014, .001, -.005, -.013 if upper else -.006], s)
    wide = b["wide"] * curve([0, .3, .65, .9, 1], [1.10, 1, .78, .42, .16], s) * (1 if upper else .9)
    high = b["high"] * (curve([0, .3, .65, .9, 1], [.92, 1.0, .90, .60, .26], s) if upper
                        else -curve([0, .3, .7, 1], [.80, .66, .42, .10], s))
    v = []
    for i in range(rows):
        v += [(wide[i] * math.cos(t), mouth[i] + high[i] * (.62 * math.sin(t) + .38 * (1 - abs(math.cos(t)))), z[i])
              for t in np.linspace(0, math.pi, arc)]
        v.append((0, mouth[i] + high[i] * .04, z[i]))
    n = arc + 1
    f = [(i * n + j, i * n + (j + 1) % n, (i + 1) * n + (j + 1) % n, (i + 1) * n + j)
         for i in range(rows - 1) for j in range(n)]
    f += [tuple((rows - 1) * n + j for j in range(n))]
    part = Part(v, f if upper else [q[::-1] for q in f], HORN)
    part.c[arc::n] = MOUTH
    part.rim = np.full(len(v), .25)
    return part.weights({"head" if upper else "jaw": 1})


def wing_wall(y, z):
    """How far out the folded wing lies at a height and depth: a long shell that hugs the body."""
    k = 1 - ((y - .165) / np.where(y > .165, .150, .118)) ** 2 - ((z + .03) / np.where(z > -.03, .17, .208)) ** 2
    return .109 * np.sqrt(np.maximum(k, .05))


WING = [vec(.108, .222, .050), vec(.121, .178, -.045), vec(.112, .143, -.125), vec(.085, .122, -.215)]


def wing():
    """Left wing, folded: long quills below, a row of shorter ones, and a round shoulder shield on top."""
    quills = [  # root y z, tip y z, width, lift, bend
        ((.206, -.060), (.142, -.232), .066, .001, .04),
        ((.188, -.050), (.116, -.218), .062, .004, .07),
        ((.172, -.020), (.092, -.180), .062, .008, .10),
        ((.160, .000), (.078, -.132), .062, .011, .12)]
    row = [((.222, -.020), (.170, -.156), .074, .0135, .05),
           ((.190, .000), (.118, -.118), .068, .0165, .10),
           ((.184, .018), (.098, -.072), .068, .0195, .12)]
    shield = [((.238, .058), (.146, -.062), .104, .0210, .06)]
    parts = []
    for group, thick, shade in ((quills, .009, 1.0), (row, .009, 1.08), (shield, .016, 1.16)):
        for (y0, z0), (y1, z1), w, lift, bend in group:
            p = leaf((0, y0, z0), (0, y1, z1), w, thick, (1, 0, 0), bend, 0, PADDLE, 8, SHEEN * shade)
            p.v[:, 0] += wing_wall(p.v[:, 1], p.v[:, 2]) + lift * .8 - .004
            parts.append(p)
    out = join(parts)
    e = 1e-3                                                 # calm normals: each feather leans towards the wing's own
    y, z = out.v[:, 1], out.v[:, 2]
    wall = unit(np.stack([np.ones(len(y)), (wing_wall(y - e, z) - wing_wall(y + e, z)) / (2 * e),
                          (wing_wall(y, z - e) - wing_wall(y, z + e)) / (2 * e)], 1))
    facing = ramp(-.5, .2, (out.n * wall).sum(1))
    out.n = unit(out.n * .45 + wall * .55 * facing[:, None])
    out.rim = .25 * facing                                   # the inside of the wing lies in shadow
    out.c = out.c * (.75 + .25 * facing[:, None])
    go = WING[3] - WING[0]
    s = (out.v - WING[0]) @ go / (go @ go)
    held = .85 * ramp(.16, -.08, s)                          # the root stays sewn to the shoulder
    first, last = ramp(.52, .25, s), ramp(.5, .85, s)
    return out.weights({"body": held, "wing.L": first - held, "wing_flex1.L": 1 - first - last, "wing_flex2.L": last})


def tail():
    """Five short feathers in a fan, the middle one on top; one sits crooked."""
    parts = []
    for yaw, length, width, lift in [(-29, .100, .044, 0), (27, .106, .044, .001), (-14, .118, .048, .004),
                                     (16, .112, .048, .005), (1, .126, .050, .009)]:
        a = math.radians(yaw)
        way = unit((math.sin(a), -.30, -math.cos(a)))
        root = vec(.034 * math.sin(a), .138 + lift, -.150)
        p = leaf(root, root + way * length, width, .008, (math.sin(a) * .25, 1, -.3), .04 * np.sign(yaw), rows=8,
                 tint=SHEEN * (1 + lift * 25))
        n = p.smooth_normals()
        p.n = unit(n + (n[:, 1:2] > 0) * vec(0, .9, -.3))
        parts.append(p)
    out = join(parts)
    out.rim = np.full(len(out.v), .3)
    s = ramp(-.19, -.26, out.v[:, 2])
    return out.weights({"tail": 1 - s, "tail_flex": s})


def leg(side):
    """A thin shin with a knuckle, three toes and a heel; the foot stays put while the shin gives."""
    x = .044
    parts = [loft([(x, .075, -.012), (x, .050, -.010), (x + .001, .030, -.013), (x + .001, .011, -.004)],
                  [.0088, .0078, .0072, .0086], [.0088, .0078, .0072, .0086], (0, 0, 1), 7, LEG)]
    for yaw, length in ((-26, .038), (6, .044), (38, .037), (186, .024)):
        a = math.radians(yaw)
        way, p0 = vec(math.sin(a), 0, math.cos(a)), vec(x + .001, .0088, -.004)
        path = [p0, p0 + way * length * .5 + vec(0, .002, 0), p0 + way * length * .85 - vec(0, .001, 0),
                p0 + way * length * 1.05 - vec(0, .0052, 0)]
        parts.append(loft(path, [.0085, .0082, .0078, .0030], [.0085, .0078, .0070, .0026], (0, 1, 0), 6, LEG))
    out = join(parts)
    out.n = None
    s = ramp(.060, .018, out.v[:, 1])
    out.weights({"foot.L": s, "body": 1 - s})
    return out if side > 0 else out.mirrored()


def lock(points, width, plump=.6, rows=8, tint=DOWN):
    """A free lock of feathers through a few points."""
    s = np.sin(np.linspace(0, math.pi / 2, rows))
    path = curve(np.linspace(0, 1, len(points)), vec(points), s)
    r = curve(*LICK, s) * width / 2
    return loft(path, r, r * plump, (0, 0, 1), 6, tint)


RUFF = [  # degrees round the neck from the front, height, length, width, flick outwards
    (38, .222, .034, .034, .15), (62, .224, .040, .038, .30), (84, .236, .046, .040, .75), (98, .262, .040, .034, 1.0),
    (110, .226, .040, .040, .45), (136, .232, .040, .042, .30), (162, .236, .042, .044, .25),
    (-34, .222, .036, .036, .15), (-60, .224, .038, .036, .28), (-82, .238, .050, .042, .80),
    (-97, .258, .038, .034, .90), (-112, .228, .042, .040, .45), (-140, .232, .040, .042, .30),
    (-168, .236, .044, .046, .25)]


def ruffles():
    """Everything that keeps the silhouette from being a ball. Left and right differ on purpose."""
    parts = []
    for turn, y, length, width, flick in RUFF:
        a = math.radians(turn)
        out = vec(math.sin(a), 0, math.cos(a))
        parts.append(tuft(vec(0, y, .004) + out * .125, out * flick - vec(0, 1, 0), length, width,
                          .1 * np.sign(turn), -.1))
    for points, width in [
            ([(.002, .374, .004), (.000, .404, .004), (.012, .431, -.003), (.040, .450, -.016)], .042),
            ([(-.006, .374, .002), (-.018, .398, .004), (-.042, .414, -.002)], .036),
            ([(.000, .374, -.018), (.004, .402, -.038), (-.008, .418, -.064)], .036)]:
        parts.append(lock(points, width, tint=SHEEN * 1.12).weights({"crest": 1}))
    return join(parts)


def marks():
    """A few ink marks, as a picture book hints at feathers: small hooks on chest and back."""
    parts = []
    k = np.linspace(-1, 1, 7)
    for side, x, y, size in [(1, -.030, .156, .9), (1, .008, .150, 1), (1, -.052, .140, .8), (1, -.016, .132, 1),
                             (1, .026, .126, .8), (1, -.030, .108, .7), (-1, -.024, .170, 1), (-1, .022, .164, 1.1),
                             (-1, -.004, .150, .9)]:
        hook = (.0095 * np.abs(k) ** 2.4 - .0045 + .0012 * k) * size
        path = settle(trunk, seen_from(side, x + k * .0088 * size, y + hook, trunk), .0004)
        pen = vec(.1, .5, .9, 1, .8, .5, .1) * .0008 * size
        parts.append(loft(path, pen, .0004, slope(trunk, path), 4, PLAIN * .06))
    out = join(parts)
    out.rim = np.full(len(out.v), .12)
    return out.weights(core_weights(out.v))


def crow_body():
    clay = skin_of(figure, (-.17, .02, -.25), (.17, .42, .17), .0125)
    clay.weights(core_weights(clay.v))
    open_air = ramp(0, 1, figure(clay.v + clay.n * .04) / .04)[:, None]      # creases are darker ...
    cool = ramp(-.2, .9, clay.n[:, 1])[:, None]                              # ... the top is cooler, the belly warmer
    x, y, z = clay.v.T
    covered = ramp(.02, .06, np.abs(x)) * ramp(.235, .215, y) * ramp(.05, .09, y) * ramp(.075, .045, z)
    clay.rim = (1 - covered) * open_air[:, 0] ** 4              # no rim light in creases and under the folded wings
    clay.c = PLAIN * (.80 + .20 * open_air) * (vec(1.08, 1.0, 1.0) * (1 - cool) + vec(.95, .99, 1.14) * cool)
    left = wing()
    return join([clay, left, left.mirrored(), tail(), leg(1), leg(-1), mandible(True), mandible(False), ruffles(),
                 marks(), lid(1), lid(-1), lid(1, True), lid(-1, True)])


# ------------------------------------------------------------------------------------------ eyes
def eye_frame(side):
    """Middle of the eye's disc on the face; rows of the frame: towards the crow's left, up, outward."""
    a, b = math.radians(EYE["yaw"]), math.radians(EYE["up"])
    out = vec(side * math.sin(a) * math.cos(b), math.sin(b), math.cos(a) * math.cos(b))
    left = unit(np.cross((0, 1, 0), out))
    return on_face(EYE["x"], EYE["y"]) * vec(side, 1, 1), np.stack([left, np.cross(out, left), out])


def ball_centre(side):
    at, axes = eye_frame(side)
    return at - axes[2] * (math.sqrt(EYE["ball"] ** 2 - EYE["white"] ** 2) + EYE["sink"])


def on_eye(side, uv, lift):
    """Eye coordinates (metres towards the crow's left, up) to points `lift` above the eyeball."""
    uv, (_, axes) = vec(uv), eye_frame(side)
    r = EYE["ball"] + lift
    return ball_centre(side) + uv @ axes[:2] + np.sqrt(np.maximum(r * r - (uv ** 2).sum(-1), 0))[:, None] * axes[2]


def disc(side, radius, lift, rings=4, around=24, centre=(0, 0), squash=1.0, tint=PLAIN, mat=0):
    turn = np.arange(around) * 2 * math.pi / around
    ring = np.stack([np.cos(turn), squash * np.sin(turn)], 1) * radius
    uv = np.vstack([[(0, 0)]] + [ring * i / rings for i in range(1, rings + 1)]) + vec(centre)
    f = [(0, 1 + j, 1 + (j + 1) % around) for j in range(around)]
    f += [(1 + i * around + j, 1 + (i + 1) * around + j, 1 + (i + 1) * around + (j + 1) % around,
           1 + i * around + (j + 1) % around) for i in range(rings - 1) for j in range(around)]
    return Part(on_eye(side, uv, lift), f, tint, mat=mat)


def stroke(side, line, thick, lift):
    """A brush stroke on the eyeball: pointed ends, full middle."""
    n = 13
    line = curve(np.linspace(0, 1, len(line)), vec(line), np.linspace(0, 1, n))
    go = unit(np.gradient(line, axis=0))
    off = np.stack([-go[:, 1], go[:, 0]], 1) * (thick / 2 * np.sin(np.linspace(.28, math.pi - .28, n)) ** .7)[:, None]
    return Part(on_eye(side, np.vstack([line + off, line - off]), lift), grid_faces(2, n))


def pupil(side):
    """Black with a low warm glow; the shine in it is a mesh of its own."""
    inward = -side * math.radians(EYE["gaze"]) * EYE["ball"]
    p = disc(side, EYE["black"], .0012, rings=6, around=28, centre=(inward, 0))
    _, axes = eye_frame(side)
    uv = ((p.v - ball_centre(side)) @ axes.T)[:, :2] / EYE["black"] - vec(inward / EYE["black"], 0)
    r = np.linalg.norm(uv, axis=1)
    glow = ramp(.45, .85, r) * ramp(.05, -.75, uv[:, 1]) * ramp(1.02, .90, r)
    p.c = np.outer(.06 + .94 * glow, (1, 1, 1))
    return p


def shine(side):
    """Two round glints on the side of the light."""
    inward = -side * math.radians(EYE["gaze"]) * EYE["ball"]
    return join([disc(side, .0098, .0022, 1, 16, (inward - .0105, .0125), 1.12, WHITE),
                 low_glint(side)])


def low_glint(side):
    inward = -side * math.radians(EYE["gaze"]) * EYE["ball"]
    return disc(side, .0042, .0022, 1, 12, (inward + .0125, -.0120), 1, WHITE)


def star(side):
    """A four-pointed sparkle in the upper glint's place."""
    turn = np.arange(8) * math.pi / 4
    r = np.where(np.arange(8) % 2, .0100, .0225)
    middle = vec(-side * math.radians(EYE["gaze"]) * EYE["ball"] - .0075, .0095)
    uv = np.vstack([[(0, 0)], np.stack([np.sin(turn), np.cos(turn)], 1) * r[:, None]]) + middle
    return join([Part(on_eye(side, uv, .0030), [(0, 1 + (j + 1) % 8, 1 + j) for j in range(8)]), low_glint(side)])


def blush(side):
    """Three chalk strokes on the cheek, below and outside the eye."""
    parts = []
    for i in (-1, 0, 1):
        x, y = .094 + i * .0105, .2475 + i * .003
        k = vec(-1, -.4, .4, 1)
        path = settle(figure, on_face(x + k * .0035, y + k * .0095), .0012)
        parts.append(loft(path, [.0016, .0030, .0030, .0016], .0008, slope(figure, path), 6))
    p = join(parts)
    return p if side > 0 else p.mirrored()


LID_ROWS = (0, 0, 10, 21, 34, 48, 66, 88)
LID_SWELL = 1.11                     # a lid at rest lies under the skin; it swells by this much as it starts to close


def lid_axes(side, low=False):
    """The eye's frame, rolled so that the outer corner of the upper lid hangs a little: a gentle look."""
    _, (left, up, out) = eye_frame(side)
    a = math.radians(EYE["slant"] * (-.4 if low else 1)) * side
    return np.stack([left * math.cos(a) - up * math.sin(a), up * math.cos(a) + left * math.sin(a), out])


def lid(side, low=False):
    """A shell that slides over the eyeball about its middle; when the eye is open it hides inside the head."""
    left, up, out = lid_axes(side, low)
    sign, edge = (-1, EYE["low_lid"]) if low else (1, EYE["lid"])
    r, lats, v = (EYE["ball"] + (.0026 if low else .0034)) / LID_SWELL, np.linspace(-45, 45, 13), []
    for row, lon in enumerate(LID_ROWS):
        for lat in lats:
            sunk = .0030 * (row == 0) + .0012 * ramp(18, 38, abs(lat)) + .0090 * ramp(39, 47, abs(lat))  # edge, ends
            arch = (5 if low else -13) * ((lat + 12 * side) / 36) ** 2 * (1 - lon / 88)
            a, b = math.radians(lat), math.radians(edge + sign * lon + arch)
            v.append((r - sunk) * (left * math.sin(a) + math.cos(a) * (up * math.sin(b) + out * math.cos(b))))
    f = grid_faces(len(LID_ROWS), len(lats))
    part = Part(ball_centre(side) + vec(v), f if low else [q[::-1] for q in f], PLAIN * vec(.98, .99, 1.05))
    part.rim[:] = 0
    return part.weights({("lid_low" if low else "lid") + (".L" if side > 0 else ".R"): 1})


def eye_parts(side):
    """name: (part, bone, material names); every one a stiff mesh of its own, by the names that the game looks for."""
    s = "L" if side > 0 else "R"
    line = lambda thick, *points: stroke(side, [(x * side, y) for x, y in points], thick, .0046)   # outer corner at +x
    eye, pup = "eye." + s, "pupil." + s
    closed = line(.0062, (-.028, .001), (-.012, -.0065), (.010, -.0075), (.029, -.002))
    smile = line(.0070, (-.027, .004), (-.011, -.010), (.015, -.007), (.027, .011))
    comfy = line(.0064, (-.028, .005), (-.013, -.006), (.012, -.008), (.029, .001))
    return {"eye_white_" + s: (disc(side, EYE["white"], 0, 5, 28), eye, ["eye_white"]),
            "eye_black_" + s: (pupil(side), pup, ["eye_black"]),
            "eye_closed_" + s: (closed, eye, ["eye_line"]), "eye_smile_" + s: (smile, eye, ["eye_line"]),
            "eye_comfy_" + s: (comfy, eye, ["eye_line"]), "eye_blush_" + s: (blush(side), eye, ["eye_blush"]),
            "eye_water_" + s: (shine(side), pup, ["eye_glint"]), "eye_star_" + s: (star(side), pup, ["eye_glint"])}


figure = merge(0.004, face, *[egg(ball_centre(s), (EYE["ball"] - .0016,) * 3) for s in (1, -1)])


# ------------------------------------------------------------------------------------------ satchel
BAG = dict(at=vec(.087, .116, .100), yaw=36.0, lean=-5.0, half=vec(.041, .033, .0165), corner=.50)


def bag_point(round_, high, grow=0.0):
    """The pouch: a cushion with soft corners, heavier at the bottom. Angles in radians: round the bag, and up."""
    soft = lambda x: np.sign(x) * np.abs(x) ** BAG["corner"]
    half = BAG["half"] + grow
    q = np.stack([soft(np.cos(high)) * soft(np.cos(round_)) * half[0], soft(np.sin(high)) * half[1],
                  soft(np.cos(high)) * soft(np.sin(round_)) * half[2]], -1)
    heavy = 1 - .10 * q[..., 1:2] / half[1]
    q = q * np.concatenate([heavy, np.ones_like(heavy), heavy ** 2], -1)
    return q @ (rot((0, 1, 0), BAG["yaw"]) @ rot((0, 0, 1), BAG["lean"])).T + BAG["at"]


def satchel():
    """Pouch, flap with a curved hem, lace along the hem, a wooden button."""
    high, turn = np.linspace(-math.pi / 2, math.pi / 2, 11)[1:-1], np.linspace(0, 2 * math.pi, 25)[:-1]
    v = bag_point(*np.meshgrid(turn, high)).reshape(-1, 3)
    n = len(turn)
    v = np.vstack([v, bag_point(0, -math.pi / 2), bag_point(0, math.pi / 2)])
    pouch = Part(v, grid_faces(9, n, ring=True) + [(j, (j + 1) % n, 9 * n) for j in range(n)]
                 + [(8 * n + (j + 1) % n, 8 * n + j, 9 * n + 1) for j in range(n)], WHITE * .90)

    cols, rows = 19, 7
    across = np.linspace(math.radians(-25), math.radians(205), cols)
    hem = .34 - .52 * np.sin(np.clip(across, 0, math.pi)) ** .9
    down = hem + (math.pi / 2 - hem) * np.linspace(1, 0, rows)[:, None] ** 1.3
    layer = lambda grow: bag_point(np.broadcast_to(across, down.shape), down, grow).reshape(-1, 3)
    m, index = rows * cols, np.arange(rows * cols).reshape(rows, cols)
    rim = [*index[0], *index[1:, -1], *index[-1, -2::-1], *index[-2:0:-1, 0]]
    flap = Part(np.vstack([layer(.0030), layer(.0008)]), [q[::-1] for q in grid_faces(rows, cols)]
                + [tuple(i + m for i in q) for q in grid_faces(rows, cols)]
                + [(a, b, b + m, a + m) for a, b in zip(rim, rim[1:] + rim[:1])], WHITE)

    bows, steps = 9, 5                                           # the lace: even scallops along the hem
    a = np.linspace(0, math.pi, 200)
    path = bag_point(a, np.interp(a, across, hem), .0042)
    walked = np.append(0, np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1)))
    u = np.linspace(0, 1, bows * steps + 1)
    line = np.stack([np.interp(u * walked[-1], walked, path[:, i]) for i in range(3)], 1)
    up = unit(bag_point(0, math.pi / 2) - bag_point(0, -math.pi / 2))
    drop = .0056 + .0032 * np.sqrt(np.maximum(1 - (2 * ((u * bows) % 1) - 1) ** 2, 0))
    lace = Part(np.vstack([line + up * .0030, line - up * drop[:, None]]), grid_faces(2, len(u)), WHITE, mat=1)
    middle = bag_point(math.pi / 2, hem[cols // 2] - .01, .0050)
    out = unit(bag_point(math.pi / 2, 0, .01) - bag_point(math.pi / 2, 0))
    lace.facing(out)
    button = loft([middle - out * .001, middle + out * .0022], .0066, .0066, (0, 1, 0), 12, BUTTON)
    return join([pouch, flap, lace, button])


def strap():
    """A ribbon from the bag across the chest, under the right wing, over the back and under the left wing."""
    loop = vec([(.084, .142, .084), (.046, .157, .108), (.000, .171, .112), (-.045, .183, .090),
                (-.080, .190, .045), (-.096, .192, -.010), (-.084, .194, -.070), (-.040, .192, -.118),
                (.020, .184, -.125), (.070, .168, -.095), (.098, .151, -.035), (.100, .144, .030)])
    n = len(loop)
    pad = np.vstack([loop[-2:], loop, loop[:3]])
    line = curve(np.arange(-2, n + 3), pad, np.linspace(0, n, 57)[:-1])
    line = settle(trunk, line, .001, 8)
    up = unit(slope(trunk, line))
    go = unit(np.roll(line, -1, 0) - np.roll(line, 1, 0))
    side = np.cross(go, up)
    v = np.vstack([line + side * a + up * b for a, b in ((.0062, 0), (.0048, .0036), (-.0048, .0036), (-.0062, 0))])
    p = Part(v, grid_faces(4, len(line), ring=True), WHITE * .84).facing(np.tile(up, (4, 1)))
    w = core_weights(p.v)
    w["body"] = w["body"] + w.pop("head") + w.pop("neck.high") + w.pop("neck.front")
    return p.weights(w)
