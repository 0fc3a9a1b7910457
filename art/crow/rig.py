"""The crow's bones, and how poses written in plain words become clips.

All design numbers are in the game's space: metres, y up, feet at the origin, the crow looks along +z,
its left side is +x.
"""
import math

import numpy as np

from bird import *                                           # noqa: F403


# ------------------------------------------------------------------------------------------ skeleton
UP = np.eye(3)                       # columns: where the bone's own x, y, z point in the game; UP = the model's axes


def along(way, flat=(0, 1, 0)):
    """Own +y runs along `way`, own +z as near to `flat` as it can."""
    y = unit(way)
    x = unit(np.cross(y, flat))
    return np.stack([x, y, np.cross(x, y)], 1)


def skeleton():
    """name: (parent, place, axes). Legs have no bones: the shin stretches between body and foot."""
    b = {"root": (None, vec(0, 0, 0), UP),
         "body": ("root", BODY, UP),
         "belly": ("body", vec(0, .125, -.010), UP),                         # breath, squash: nothing hangs on it
         "neck.low": ("body", vec(0, .205, .000), UP),
         "neck.high": ("body", vec(0, .228, .000), UP),
         "neck.front": ("body", vec(0, .222, .060), UP),
         "head": ("body", HEAD, UP),
         "jaw": ("head", vec(0, BEAK["y"] + .004, BEAK["root"] - .010), UP),
         "crest": ("head", vec(0, .380, -.002), UP),
         "tail": ("body", vec(0, .150, -.150), along((0, -.2, -1))),
         "tail_flex": ("tail", vec(0, .135, -.225), along((0, -.2, -1))),
         "bag": ("body", BAG["at"] + vec(0, .032, -.008), UP),
         "look_target": ("root", HEAD + vec(0, 0, .6), UP)}
    for s, side in (("L", 1), ("R", -1)):
        flip = vec(side, 1, 1)
        at, axes = eye_frame(side)
        b["eye." + s] = ("head", at, axes.T)
        b["pupil." + s] = ("eye." + s, ball_centre(side), along(axes[2], -axes[1]))
        b["lid." + s] = ("eye." + s, ball_centre(side), lid_axes(side).T)
        b["lid_low." + s] = ("eye." + s, ball_centre(side), lid_axes(side, True).T)
        b["foot." + s] = ("root", vec(.045, .011, -.004) * flip, UP)
        chain = ["body", "wing." + s, "wing_flex1." + s, "wing_flex2." + s]
        for i in range(3):
            b[chain[i + 1]] = (chain[i], WING[i] * flip, along((WING[i + 1] - WING[i]) * flip, (side, 0, 0)))
    return b


BONES = skeleton()
ORDER = list(BONES)
NECK = {"neck.low": .33, "neck.high": .66, "neck.front": .70}                # share of the head's motion


def frame(axes, place):
    m = np.eye(4)
    m[:3, :3], m[:3, 3] = axes, place
    return m


REST = {k: frame(axes, at) for k, (_, at, axes) in BONES.items()}
LOCAL = {k: REST[k] if p is None else np.linalg.inv(REST[p]) @ REST[k] for k, (p, _, _) in BONES.items()}


# ------------------------------------------------------------------------------------------ from numbers to poses
QUILL = unit(WING[3] - WING[0])                               # the way the folded left wing points


ARM = quat(along((1, 0, -.10), (0, .80, -.60)) @ along(QUILL, (1, 0, 0)).T)
STILL = vec(0, 0, 0, 1)


def opened(spread, sweep):
    """Takes the left wing from its place on the body out to the side. Half open it still shows its back, wide open its
    broad underside to whoever stands in front; swept forward it is an arm and shows its edge."""
    way = turn_of(slerp(STILL, quat(along((1, 0, -.10), (0, 1, 0)) @ along(QUILL, (0, 1, 0)).T), spread)) @ QUILL
    over = ramp(.55, .90, spread)                            # few poses stand in between, where it shows its edge
    back = vec(1, 0, 0) * (1 - over) + vec(0, .42, -.90) * over
    wing = quat(along(way, back) @ along(QUILL, (1, 0, 0)).T)
    return turn_of(slerp(wing, slerp(STILL, ARM, spread), ramp(20, 50, abs(sweep))))


MIRROR = np.diag([-1.0, 1, 1])


def turned(bone, c):
    """Rotation in the model's axes from a bone's channels (degrees).

    all:    nod (down), yaw (to its left), tilt (towards its right shoulder)
    wings:  spread 0..1, lift, sweep (forward), twist, curl (tip towards the wing's back),
            bend (in the wing's own plane: an open wing with bent flex bones is an arm)
    lids:   shut 0..1, slant (outer corner down)
    """
    g = lambda k: c.get(k, 0.0)
    left = bone.endswith(".L")
    if bone.startswith("wing"):
        r = (rot((0, 1, 0), -g("sweep")) @ rot((0, 0, 1), g("lift")) @ opened(g("spread"), g("sweep"))
             @ rot(WING[3] - WING[0], g("twist")) @ rot(np.cross(WING[3] - WING[0], (1, 0, 0)), g("curl")))
        return (r if left else MIRROR @ r @ MIRROR) @ rot((1, 0, 0), -g("bend"))
    if bone.startswith("lid"):
        axes = REST[bone][:3, :3]
        side = 1 if left else -1
        way = EYE["low_lid"] + 10 if "low" in bone else EYE["lid"] + 38
        return axes @ rot((0, 0, 1), -side * g("slant")) @ rot((1, 0, 0), way * g("shut")) @ axes.T
    return rot((0, 1, 0), g("yaw")) @ rot((1, 0, 0), g("nod")) @ rot((0, 0, 1), g("tilt"))


def basis(bone, c):
    """Channels to the bone's own 4x4 offset from rest; side, up, fwd in metres, size and flat (taller is < 0)."""
    axes = REST[bone][:3, :3]
    g = lambda k: c.get(k, 0.0)
    m = np.eye(4)
    size, flat = 1 + g("size"), g("flat")
    if bone.startswith("lid"):
        size = 1 + (LID_SWELL - 1) * float(ramp(0, .12, g("shut")))
    own = np.abs(axes.T @ vec(size * (1 + flat * .55), size * (1 - flat), size * (1 + flat * .55)))
    if bone not in ("belly", "root"):
        own = np.ones(3) * size
    if bone in ("wing.L", "wing.R"):                         # an open wing shows more of its feathers
        own = own * (1 + vec(.50, .10, 0) * ramp(.30, 1, g("spread")) * (1 - ramp(20, 50, abs(g("sweep")))))
    m[:3, :3] = axes.T @ turned(bone, c) @ axes @ np.diag(own)
    m[:3, 3] = axes.T @ vec(g("side"), g("up"), g("fwd"))
    return m


def stand_up(basics):
    """Every bone's place in the model from its own offset; the neck is shared out between body and head."""
    world = {}
    for k in ORDER:
        p = BONES[k][0]
        world[k] = (np.eye(4) if p is None else world[p]) @ LOCAL[k] @ basics.get(k, np.eye(4))
    for k, share in NECK.items():
        by = [world[p] @ np.linalg.inv(REST[p]) @ REST[k] for p in ("body", "head")]
        r = turn_of(slerp(quat(by[0]), quat(by[1]), share))
        world[k] = frame(r, by[0][:3, 3] * (1 - share) + by[1][:3, 3] * share)
        basics[k] = np.linalg.inv(world["body"] @ LOCAL[k]) @ world[k]
    return world


# ------------------------------------------------------------------------------------------ poses and clips
def pose(*layers, **bones):
    """Layers of {bone: channels}; 'wing' stands for both wings (likewise lid, lid_low, foot, eye, pupil)."""
    out = {}
    pairs = ("wing", "wing_flex1", "wing_flex2", "lid", "lid_low", "foot", "eye", "pupil")
    for layer in layers + ({k.replace("__", "."): v for k, v in bones.items()},):
        for k, c in layer.items():
            for name in ((k + ".L", k + ".R") if k in pairs else (k,)):
                out[name] = {**out.get(name, {}), **c}
    return out


LATE = {"belly": 1, "crest": 1, "tail": 2, "wing.L": 1, "wing.R": 2, "wing_flex1.L": 2, "wing_flex1.R": 3,
        "wing_flex2.L": 3, "wing_flex2.R": 4}                  # frames a bone trails behind the keys
EASE = {"soft": lambda t: t * t * (3 - 2 * t), "in": lambda t: t * t, "out": lambda t: 1 - (1 - t) ** 2,
        "snap": lambda t: 1 - (1 - t) ** 3, "over": lambda t: 1 + 2.4 * (t - 1) ** 3 + 1.4 * (t - 1) ** 2,
        "even": lambda t: t}                                 # for feet that stand still while the game moves the crow


def channel(keys, bone, name, t, length, loop):
    """Value at time t (frames). keys: (frame, pose, ease into it)."""
    t -= LATE.get(bone, 0)
    if loop:
        t %= length
    i = max([n for n, key in enumerate(keys) if key[0] <= t], default=0)
    start, a = keys[i][0], keys[i][1].get(bone, {}).get(name, 0.0)
    if t <= start or i == len(keys) - 1:
        return a
    end, b = keys[i + 1][0], keys[i + 1][1].get(bone, {}).get(name, 0.0)
    return a + (b - a) * EASE[keys[i + 1][2]]((t - start) / (end - start))


def step(keys, foot, t):
    """Height of a foot at time t on its way from one place on the ground to the next: nobody skates."""
    i = max([n for n, key in enumerate(keys) if key[0] <= t], default=0)
    if i == len(keys) - 1:
        return 0
    (start, a, _), (end, b, _) = keys[i], keys[i + 1]
    a, b = a.get(foot, {}), b.get(foot, {})
    far = math.hypot(*(b.get(k, 0) - a.get(k, 0) for k in ("side", "fwd")))
    if far < .008 or max(abs(a.get("up", 0)), abs(b.get("up", 0))) > .004:
        return 0
    return min(.008 + .4 * far, .024) * math.sin(math.pi * (t - start) / (end - start))


LOOSE = {  # bones that swing by themselves: tip, stiffness, damping, pull of gravity (m/frame^2), limit in degrees
    "crest": (vec(.02, .06, 0), .30, .35, 0, 28), "tail_flex": (vec(0, -.01, -.08), .35, .40, 0, 18),
    "bag": (vec(0, -.06, 0), .5, .7, .015, 40)}              # only hangs down; the game swings it


def swing(track, loop):
    """Follow-through: the tip of a loose bone is a weight on a spring; the bone turns towards it."""
    n, worlds = len(track), [stand_up(dict(now)) for now in track]
    for bone, (tip, stiff, damp, fall, limit) in LOOSE.items():
        speed, p = np.zeros(3), None
        for t in range(-2 * n if loop else -20, n):
            k = t % n if loop else max(t, 0)
            m = worlds[k][bone]
            r, hinge = m[:3, :3] / np.linalg.norm(m[:3, :3], axis=0), m[:3, 3]
            home = hinge + r @ REST[bone][:3, :3].T @ tip
            p = home.copy() if p is None else p
            speed = speed * (1 - damp) + (home - p) * stiff - vec(0, fall, 0)
            p = hinge + unit(p + speed - hinge) * np.linalg.norm(tip)
            if t >= 0:
                a, b = unit(home - hinge), unit(p - hinge)
                angle = math.degrees(math.acos(np.clip(a @ b, -1, 1)))
                own = np.eye(4)
                own[:3, :3] = r.T @ rot(np.cross(a, b) + 1e-9, limit * math.tanh(angle / limit)) @ r
                track[k][bone] = track[k].get(bone, np.eye(4)) @ own
    return track


def unhurried(track, loop, most=48.0):
    """No wing turns further than this in one frame: thrown open, it rolls over a moment late instead of flipping."""
    for bone in ("wing.L", "wing.R"):
        if not any(bone in now for now in track):
            continue
        last = None
        for now in (track + track if loop else track):
            m = now.get(bone, np.eye(4))
            size = np.linalg.norm(m[:3, :3], axis=0)
            q = quat(m)
            if last is not None:
                angle = math.degrees(2 * math.acos(min(abs(float(q @ last)), 1)))
                q = slerp(last, q, min(1, most / max(angle, 1e-6)))
            last = q
            now[bone] = frame(turn_of(q) * size, m[:3, 3])
    return track


def frames(clip):
    """A clip ends when its slowest feather has arrived."""
    return clip["keys"][-1][0] + (0 if clip.get("loop") else max(LATE.values()))


def bake(clip):
    """All bones' own offsets, frame by frame."""
    length, loop, keys = frames(clip), clip.get("loop", False), clip["keys"]
    names = {(b, c) for _, p, _ in keys for b in p for c in p[b]}
    track = []
    for t in range(length + 1):
        state = {}
        for b, c in names:
            state.setdefault(b, {})[c] = channel(keys, b, c, t, length, loop)
        for foot in {"foot.L", "foot.R"} & state.keys():
            state[foot]["up"] = state[foot].get("up", 0) + step(keys, foot, t)
        track.append({b: basis(b, c) for b, c in state.items()})
    if loop:
        track = swing(unhurried(track[:-1], True), True)
        track.append(dict(track[0]))
    else:
        track = swing(unhurried(track, False), False)
    for now in track:
        stand_up(now)
    return track


STAND = pose(head=dict(tilt=-4, yaw=3), tail=dict(yaw=-5), wing=dict(lift=7), wing__R=dict(lift=5),
             foot__L=dict(yaw=-14, fwd=.006), foot__R=dict(yaw=8, fwd=-.003))   # pigeon-toed, never quite symmetrical

SIT = pose(body=dict(up=-.046, nod=-3, tilt=-1.5), belly=dict(size=.10, flat=.17), head=dict(tilt=-5, yaw=4, up=-.042),
           wing=dict(lift=4), tail=dict(nod=-8, yaw=-6), foot__L=dict(yaw=-16, fwd=.018),
           foot__R=dict(yaw=12, fwd=.046, side=-.004, nod=-10, up=.003))     # a bun: wide, low, no neck at all


def at_you(base=STAND, nod=-8.0, tilt=0.0, hips=8.0, **bones):
    """Both eyes up at the player, who sits 43 degrees to its left: how it ends whatever the player has begun."""
    p = pose(base, body=dict(yaw=hips), head=dict(yaw=43 - hips, nod=nod, tilt=tilt), crest=dict(nod=-10))
    return pose(p, **bones)


def stay(breathe, *parts):
    """Keys of a loop for a crow that stays somewhere for minutes. parts: (how it rests, how many breaths long, what it
    does then: keys counted from there). No two breaths in a row are alike and no pause comes back after the same time."""
    keys, t, n = [(0, parts[0][0], "")], 0, 0
    for rest, breaths, *act in parts:
        if n:
            keys.append((t + 10, rest, "soft"))
            t += 10
        for _ in range(breaths):
            long, deep = round(66 + 34 * (n * .618 % 1)), .7 + .6 * (n * .382 % 1)
            keys += [(t + round(long * .42), breathe(rest, deep), "soft"), (t + long, rest, "soft")]
            t, n = t + long, n + 1
        keys += [(t + after, p, ease) for after, p, ease in act]
        t = keys[-1][0]
    return keys + [(t + 12, parts[0][0], "soft")]


def glances(keys, rest=1.0, own=.2):
    """How much of the game's gaze the head obeys in such a loop: little while it looks about by itself or nods off."""
    free = [abs(p["head"].get("yaw", 0)) > 8 or abs(p["head"].get("nod", 0)) > 10 for _, p, _ in keys]
    changes = [i for i in range(1, len(keys)) if free[i] != free[i - 1]]
    return [[0, rest]] + [[round(keys[i - 1][0] / 24, 2), own if free[i] else rest] for i in changes]
