"""The crow and the finger: taps, strokes, falls, being carried."""
import functools
import math

import numpy as np

from rig import (LATE, LOCAL, REST, SIT, STAND, at_you, basis, channel, pose, rot, skull, stand_up, step, trunk, unit,
                 vec, wing_wall)


# ------------------------------------------------------------------------------------------ helpers
def flip(layer):
    """The same pose on the other side."""
    out = {}
    for bone, c in layer.items():
        name = bone[:-1] + {"L": "R", "R": "L"}[bone[-1]] if bone[-2:] in (".L", ".R") else bone
        even = bone.startswith(("wing", "lid"))              # their channels are mirrored already
        out[name] = {k: -v if k in ("yaw", "tilt", "side") and not even else v for k, v in c.items()}
    return out


def same(layer):
    return layer


def placed(p):
    return stand_up({b: basis(b, c) for b, c in p.items()})


def steady(p, like):
    """`p` with the head kept where it is in `like`: birds let the body move under a quiet head."""
    now = placed(p)
    m = np.linalg.inv(now["body"] @ LOCAL["head"]) @ placed(like)["head"]
    r, t = m[:3, :3], m[:3, 3]
    return pose(p,
                head=dict(nod=math.degrees(-math.asin(np.clip(r[1, 2], -1, 1))),
                          tilt=math.degrees(math.atan2(r[1, 0], r[1, 1])),
                          yaw=math.degrees(math.atan2(r[0, 2], r[2, 2])), side=t[0], up=t[1], fwd=t[2]))


def shell(field, middle, n=260):
    """Points on a lump of clay, for finding out what touches the floor."""
    k = np.arange(n) + .5
    a, h = k * math.pi * (1 + 5 ** .5), 1 - 2 * k / n
    way = np.stack([np.cos(a) * np.sqrt(1 - h * h), h, np.sin(a) * np.sqrt(1 - h * h)], 1)
    p = vec(middle) + way * .3
    for _ in range(50):
        p = p - way * .9 * field(p)[:, None]
    return np.hstack([p, np.ones((n, 1))])


def spots(*p):
    return vec([(*q, 1) for q in p])


TOES = [(.027, .002, .032), (.050, .002, .042), (.069, .002, .027), (.043, .002, -.028)]
LUMPS = {"body": shell(trunk, (0, .14, -.02)), "foot.L": spots(*TOES),
         "foot.R": spots(*[(-x, y, z) for x, y, z in TOES]),
         "head": np.vstack([shell(skull, (0, .28, 0)), spots((.148, .228, 0), (-.148, .228, 0))])}
TIPS = {"wing_flex2": [(.142, -.232), (.116, -.218), (.092, -.180)], "wing_flex1": [(.078, -.132)]}


def lowest(p):
    now = placed(p)
    return min((LUMPS[k] @ (now[k] @ np.linalg.inv(REST[k])).T)[:, 1].min() for k in LUMPS)


def lie(p, sink=.003):
    """Raise or lower the whole crow until head or trunk just rests on the floor."""
    up = p.get("root", {}).get("up", 0)
    return pose(p, root=dict(up=up - lowest(p) - sink))


def wing_gap(p, side, lift):
    """How high the wing's tips hang above the floor with this lift."""
    now, low = placed(pose(p, {"wing." + side: dict(lift=lift)})), 9
    for k, tips in TIPS.items():
        k += "." + side
        v = vec([(float(wing_wall(vec(y), vec(z))) + .008, y, z, 1) for y, z in tips])
        v[:, 0] *= 1 if side == "L" else -1
        low = min(low, (v @ (now[k] @ np.linalg.inv(REST[k])).T)[:, 1].min())
    return low


def wing_down(p, side, height=.003):
    """Choose the lift of a wing so that its tips lie on the floor."""
    bone = "wing." + side
    lifts = np.linspace(-50, 80, 53)
    gaps = [wing_gap(p, side, x) - height for x in lifts]
    fits, now = [x for x, g in zip(lifts, gaps) if g >= 0], p.get(bone, {}).get("lift", 0)
    best = min(fits, key=lambda x: abs(x - now)) if fits else lifts[int(np.argmax(gaps))]
    return pose(p, {bone: dict(lift=float(best))})


def rolling(keys, a, b, sink=.003, bounce=None):
    """Between frames a and b the crow rolls on the floor: never through it, never above it (but for a bounce)."""
    names = {(bone, c) for _, p, _ in keys for bone in p for c in p[bone]}
    out = [k for k in keys if not a <= k[0] <= b]
    for t in range(a, b + 1):
        p = {}
        for bone, c in names:
            p.setdefault(bone, {})[c] = channel(keys, bone, c, t + LATE.get(bone, 0), 0, False)
        out.append((t, lie(p, sink - (bounce or {}).get(t, 0)), "soft"))
    return sorted(out, key=lambda k: k[0])


def floor(make):
    """For clips with open wings near the floor: wherever a wing would go through it, it is lifted just enough."""
    @functools.wraps(make)
    def clip():
        c = make()
        keys, loop = c["keys"], c.get("loop", False)
        n = keys[-1][0]
        names = {(bone, k) for _, p, _ in keys for bone in p for k in p[bone]}
        plain, seen = [], []
        for t in range(n + 1):
            for out, late in ((plain, False), (seen, True)):
                p = {}
                for bone, k in names:
                    at = t if late else t + LATE.get(bone, 0)
                    p.setdefault(bone, {})[k] = channel(keys, bone, k,
                                                        min(at, n + LATE.get(bone, 0)) if not loop else at, n, loop)
                out.append(p)
            for foot in {"foot.L", "foot.R"} & plain[-1].keys():
                plain[-1][foot]["up"] = plain[-1][foot].get("up", 0) + step(keys, foot, t)
        for side in "LR":
            bone, need = "wing." + side, np.zeros(n + 1)
            for t, p in enumerate(seen):
                lift = p.get(bone, {}).get("lift", 0)
                if wing_gap(p, side, lift) < 0:
                    tries = np.arange(0, 82, 3)
                    gaps = [wing_gap(p, side, lift + x) for x in tries]
                    need[t] = next((x for x, g in zip(tries, gaps) if g >= 0), tries[int(np.argmax(gaps))])
            if need.any():
                wide = np.pad(need, 4, mode="wrap" if loop else "edge")
                most = np.array([wide[i:i + 5].max() for i in range(n + 5)])
                soft = np.array([most[i:i + 5].mean() for i in range(n + 1)])
                for t in range(n + 1):
                    late = t - LATE[bone]
                    if loop or late >= 0:
                        wing = plain[late % n if loop else late][bone]
                        wing["lift"] = wing.get("lift", 0) + soft[t]
        if loop:
            plain[n] = plain[0]
        return {**c, "keys": [(t, p, "soft") for t, p in enumerate(plain)]}
    return clip


def toes(n):
    """Heels up by n degrees, the toes stay on the floor."""
    return dict(nod=n, up=.044 * math.sin(math.radians(n)) - .001)


def to_you(t, hold=14, base=STAND, **how):
    """How a touch ends: a look up at whoever did it, held, before the crow stands again."""
    look = at_you(base, **how)
    tilt = look["head"]["tilt"]
    again = pose(look, head=dict(tilt=tilt + (9 if tilt < 0 else -9)), belly=dict(size=.03))
    return [(t, look, "snap"), (t + hold - 7, look, "soft"), (t + hold - 4, again, "snap"), (t + hold + 2, again, "soft"),
            (t + hold + 9, base, "soft"), (t + hold + 11, base, "soft")]


# ------------------------------------------------------------------------------------------ shared poses
# The code shows the crow to the player 43 degrees off the beak, its left side nearer: everything is played to there.
SHUT, SQUEEZED, HALF = dict(shut=.88), dict(shut=.86), dict(shut=.42)
HAND = dict(nod=-52)                         # the crest under a hand
HOLDS_BAG = pose(wing__L=dict(spread=.88, lift=4, sweep=62), wing_flex1__L=dict(curl=-50),
                 wing_flex2__L=dict(curl=-60))

# Who strokes it looks down on it: only with its chin up does it show them a face.
CHIN_UP = dict(nod=-34, yaw=26, tilt=-12)
BLISS = pose(STAND, body=dict(up=-.026, nod=-9, yaw=6), belly=dict(size=.04, flat=.07), crest=HAND, jaw=dict(nod=5),
             head=dict(CHIN_UP, size=.025, up=-.006, fwd=-.010), wing=dict(spread=.12, lift=14, sweep=-6), tail=dict(nod=-4))

def laid(roll, slope, way=43):
    """`root` of a crow that lies across the player's view, head to their left, rolled on its back by `roll`; at `slope`
    the head is as low as the body."""
    r = rot((0, 1, 0), way) @ rot((0, 0, 1), slope) @ rot((1, 0, 0), -roll) @ rot((0, 0, 1), 90)
    return dict(nod=math.degrees(-math.asin(np.clip(r[1, 2], -1, 1))), tilt=math.degrees(math.atan2(r[1, 0], r[1, 1])),
                yaw=math.degrees(math.atan2(r[0, 2], r[2, 2])), side=.125, fwd=-.115)


# back of the head and both shoulders on the floor, the far wing under it, belly and face to the player
ON_BACK = lie(pose(root=laid(62, 17), head=dict(yaw=-14, nod=-8, tilt=-8, fwd=-.030), tail=dict(nod=-80),
                   belly=dict(size=.05, flat=.08), wing__L=dict(spread=.10, lift=14), wing__R=dict(lift=4),
                   foot__L=dict(up=.004, nod=26), foot__R=dict(up=.010, nod=40, fwd=.008)), .004)

FELL = lie(pose(STAND, root=dict(tilt=84, yaw=38, side=.126, fwd=-.090)))    # like a chess piece, posture kept

FLAT_OUT = pose(body=dict(up=-.050, nod=10), belly=dict(flat=.10), head=dict(nod=-2, up=-.066, fwd=.035, tilt=-8),
                wing__L=dict(spread=.36), wing__R=dict(spread=.40), foot=dict(fwd=-.03), tail=dict(nod=-4),
                lid=dict(shut=.5), lid_low=dict(shut=.3))
FLAT_OUT = wing_down(wing_down(FLAT_OUT, "L"), "R")

# held by the scruff: a long belly, no shoulders, chin up to whoever holds it
DANGLE = pose(lid=dict(shut=1), lid_low=dict(shut=.5), body=dict(up=-.022, nod=-6, yaw=4), belly=dict(size=.02, flat=-.18),
              head=dict(up=-.002, nod=-8, yaw=22, tilt=-10), crest=dict(nod=-16), wing=dict(lift=12), tail=dict(nod=-26),
              foot__L=dict(up=-.052, nod=42, side=-.006, fwd=.004), foot__R=dict(up=-.041, nod=54, side=.008))
HANG = pose(DANGLE, foot__L=dict(side=-.022, fwd=.010))


# ------------------------------------------------------------------------------------------ strokes
def pet_react():
    """A hand! Both eyes ask whose. Then they close, and the rest of it follows the chin up onto its toes."""
    caught = pose(STAND, body=dict(up=-.024, nod=-3, yaw=6), belly=dict(flat=.13), head=dict(up=-.014, nod=-30, yaw=28, tilt=4),
                  crest=HAND, wing=dict(lift=0), tail=dict(nod=-10), eye=dict(size=.08))
    oh = pose(BLISS, body=dict(up=-.012, nod=-7), head=dict(nod=-26, tilt=-4), lid=SHUT, wing=dict(spread=0, lift=6))
    into = pose(BLISS, body=dict(up=.012, nod=-8, side=.004), belly=dict(flat=-.06, size=0), foot=toes(22),
                head=dict(nod=-38, tilt=-15, up=.012), wing=dict(spread=0, lift=12), tail=dict(nod=10, yaw=10))
    push = pose(into, body=dict(up=.018, tilt=-5, side=.010), head=dict(nod=-42, tilt=-22), foot=toes(30))
    ease = pose(BLISS, body=dict(up=-.014), head=dict(nod=-33, tilt=-9), wing=dict(spread=.06, lift=12))
    return dict(manner="petted", look_weight=.2, eyes_closed=[[.5, 3.5]], eyes_expression="comfy",
                keys=[
        (0, STAND, ""), (4, caught, "snap"), (10, caught, "soft"), (15, oh, "soft"), (24, into, "soft"), (34, push, "soft"),
        (42, push, "soft"), (54, ease, "soft"), (64, pose(into, head=dict(tilt=-6)), "soft"), (74, ease, "soft"),
        (84, STAND, "soft"), (88, STAND, "soft")])


def pet_lean():
    """Leans on the hand as on a wall and draws its back along it, tail last. The wall moves away; it leans more."""
    lean = pose(BLISS, body=dict(tilt=-13, side=.018, up=-.004, yaw=8, nod=-4), belly=dict(size=.02, flat=0),
                head=dict(nod=-36, tilt=-20, side=.008, up=.004), foot__R=toes(24),
                wing__L=dict(spread=0, lift=15), wing__R=dict(spread=0, lift=3), tail=dict(nod=8, yaw=10))
    dip = pose(lean, body=dict(tilt=-6, nod=4, up=-.020, fwd=.010), belly=dict(flat=.10), head=dict(nod=-38, tilt=-10),
               tail=dict(nod=0))
    arch = pose(lean, body=dict(tilt=-10, nod=12, up=.014, fwd=.008), belly=dict(flat=-.08),
                head=dict(nod=-42, tilt=-15, up=-.004), foot=toes(20), tail=dict(nod=44, yaw=-8), wing=dict(lift=18))
    slip = pose(lean, body=dict(tilt=-25, side=.038, up=-.008), head=dict(tilt=-10, side=.012, nod=-24),
                foot__R=dict(nod=40, up=.044, side=-.004, fwd=.006), wing__R=dict(spread=.42, lift=30),
                tail=dict(nod=16, yaw=-14))
    pat = pose(lean, foot__R=dict(nod=0, up=0, side=.012, fwd=.004))
    return dict(manner="petted", loop=True, eyes_closed="always", eyes_expression="comfy", look_weight=.2,
                keys=[
        (0, lean, ""), (12, dip, "soft"), (26, arch, "soft"), (32, arch, "soft"), (44, lean, "soft"), (54, lean, "soft"),
        (62, slip, "in"), (66, slip, "soft"), (71, pat, "out"), (78, pat, "soft"),
        (86, pose(lean, head=dict(nod=-34, tilt=-24), foot__R=dict(nod=10, up=.010, side=.006)), "soft"),
        (96, lean, "soft")])


@floor
def pet_bliss():
    """Runs out of starch: wings, then neck, then everything. Nods off for a moment, and starts again."""
    full = pose(BLISS, belly=dict(size=.075, flat=.03), body=dict(up=-.020, nod=-12), head=dict(nod=-34), jaw=dict(nod=2))
    soft = pose(BLISS, body=dict(up=-.036, nod=-6, tilt=-5), head=dict(nod=-24, tilt=-22, up=-.012),
                wing=dict(spread=.24, lift=10), jaw=dict(nod=9))
    gone = pose(soft, body=dict(up=-.040, nod=-2, tilt=-8), head=dict(nod=-8, tilt=-34, up=-.018), jaw=dict(nod=0))
    return dict(manner="petted", loop=True, eyes_closed="always", eyes_expression="comfy", look_weight=.2, breath_rate=.6,
                keys=[
        (0, BLISS, ""), (24, full, "soft"), (54, soft, "soft"), (64, soft, "soft"), (80, gone, "in"),
        (90, gone, "soft"), (95, pose(BLISS, head=dict(nod=-35, tilt=-4), jaw=dict(nod=0)), "snap"), (112, BLISS, "soft"),
        (120, BLISS, "soft")])


@floor
def pet_bliss_paddle():
    """The head lies in the hand and does not move. Below it the feet have begun to tread by themselves."""
    base = pose(BLISS, body=dict(up=-.020, nod=-6), wing=dict(spread=.06, lift=12), jaw=dict(nod=4))

    def weight(s, high):
        """On one foot, the other raised (s 1: stands on its left)."""
        turn = same if s > 0 else flip
        d = turn(pose(body=dict(tilt=-10, side=.017, yaw=-9),
                      foot__R=dict(up=.046 * high, nod=22 * high, fwd=.024 * high, side=-.006 * high)))
        return steady(pose(base, d, body=dict(up=-.012), tail=dict(yaw=-22 * s, nod=10)), base)

    keys, down = [], {"L": [], "R": []}
    t = 0
    for s, pace in ((1, 9), (-1, 9), (1, 9), (-1, 8), (1, 8), (-1, 8)):
        keys += [(t, weight(s, 0), "soft"), (t + pace // 2, weight(s, 1), "out")]
        t += pace
        down["R" if s > 0 else "L"].append(t)
    spread = steady(pose(base, body=dict(up=-.028), foot__L=dict(yaw=8, side=.006), foot__R=dict(yaw=-12, side=-.006),
                         belly=dict(size=.06)), base)
    keys += [(t, weight(1, 0), "soft"), (t + 11, spread, "soft"), (t + 23, spread, "soft"),
             (t + 33, weight(1, 0), "soft")]
    return dict(manner="petted", loop=True, eyes_closed="always", eyes_expression="comfy", look_weight=.2, keys=keys,
                events={"foot_down": sorted(down["L"] + down["R"])})


def pet_chin():
    """There is more neck than anyone knew. Higher, to the left, to the right, and one more centimetre."""
    chin = pose(STAND, body=dict(up=.010, nod=-12, fwd=.004), belly=dict(flat=-.08),
                head=dict(nod=-22, tilt=-7, up=.016, fwd=.004), crest=dict(nod=-24), wing=dict(lift=3),
                tail=dict(nod=-6), jaw=dict(nod=3))
    left = pose(chin, head=dict(nod=-20, yaw=24, tilt=-20), body=dict(tilt=-3, side=.004))
    right = pose(chin, head=dict(nod=-24, yaw=-20, tilt=15), body=dict(tilt=3, side=-.005, up=.013))
    tall = pose(chin, body=dict(up=.040, nod=-12), belly=dict(flat=-.17), head=dict(nod=-23, up=.030, tilt=-3),
                jaw=dict(nod=9), foot=toes(34), tail=dict(nod=-16), wing=dict(lift=14))
    return dict(manner="petted", loop=True, eyes_closed="always", eyes_expression="comfy", look_weight=.2,
                keys=[
        (0, chin, ""), (12, left, "soft"), (28, left, "soft"), (40, right, "soft"), (52, right, "soft"),
        (64, tall, "soft"), (70, pose(tall, body=dict(tilt=3)), "soft"), (76, pose(tall, body=dict(tilt=-3)), "soft"),
        (88, chin, "in"), (96, chin, "soft")])


def pet_belly_flop():
    """Its knees decide. It goes over like a sack and lies there with everything on offer."""
    sway = pose(BLISS, body=dict(up=-.030, tilt=8, side=-.010), head=dict(tilt=4, nod=-6),
                wing__R=dict(spread=.12, lift=12))
    give = pose(BLISS, body=dict(up=-.020, tilt=15, side=-.020), head=dict(tilt=14, nod=6),
                foot__L=dict(up=.012, nod=24), wing__R=dict(spread=0, lift=6), tail=dict(nod=-90, yaw=25),
                wing__L=dict(spread=.34, lift=30))
    hit = pose(ON_BACK, wing__L=dict(lift=4), belly=dict(size=.03, flat=.16), head=dict(tilt=6, nod=6),
               foot__L=dict(up=.020, nod=-14, fwd=.016), foot__R=dict(up=.020, nod=-4, fwd=.020))
    bounce = pose(ON_BACK, root=laid(70, 13), head=dict(tilt=-14), belly=dict(flat=-.04), wing__L=dict(lift=44),
                  wing__R=dict(lift=8), foot__L=dict(up=-.002), foot__R=dict(up=.002))
    keys = rolling([(0, STAND, ""), (8, sway, "soft"), (14, give, "in"), (24, hit, "in"), (30, bounce, "out"),
                    (38, ON_BACK, "soft"), (46, ON_BACK, "soft")], 15, 46, .004,
                   {17: .008, 18: .016, 19: .024, 20: .028, 21: .024, 22: .014, 23: .005})
    return dict(side="left", pose="lies", rise="pet_belly_rise", next="pet_belly", look_weight=0, eyes_closed=[[.13, 9]], eyes_expression="comfy",
                events=dict(flop=24), keys=keys)


def pet_belly():
    """All of it is belly. A foot treads the air, twice, because it is there; then it has forgotten what it wanted."""
    def breath(k):
        return pose(ON_BACK, belly=dict(size=.05 + .055 * k, flat=.08 - .05 * k), head=dict(nod=-8 - 3 * k, tilt=-8 - 3 * k),
                    wing__R=dict(lift=4 + 3 * k), foot__L=dict(nod=26 - 6 * k), foot__R=dict(nod=40 - 6 * k))

    def tread(k):
        return pose(breath(.3), foot__L=dict(up=.004 - .040 * k, fwd=.030 * k, nod=26 - 58 * k), root=laid(62 + 3 * k, 17),
                    head=dict(tilt=-12), jaw=dict(nod=8))

    stays = pose(breath(.2), foot__L=dict(up=-.018, fwd=.016, nod=-4), head=dict(tilt=-10), jaw=dict(nod=4))
    return dict(side="left", pose="lies", rise="pet_belly_rise", loop=True, eyes_closed="always", eyes_expression="comfy",
                look_weight=0, breath_rate=.7, keys=rolling([
        (0, ON_BACK, ""), (17, breath(1), "soft"), (40, ON_BACK, "soft"), (46, tread(1), "out"), (52, tread(-.2), "soft"),
        (58, tread(1), "out"), (65, stays, "soft"), (82, pose(stays, belly=dict(size=.10, flat=.03)), "soft"),
        (98, ON_BACK, "soft"), (108, ON_BACK, "soft")], 0, 108, .004))


@floor
def pet_belly_rise():
    """The hand is gone. It looks at its belly, then gets up and at you, from one side and the other: was that all?"""
    peek = pose(ON_BACK, head=dict(nod=24, yaw=-10, tilt=-4), crest=dict(nod=-10), foot__L=dict(up=.012),
                foot__R=dict(up=.016))
    turn = pose(root=dict(tilt=48, nod=-10, yaw=22, side=.070, fwd=-.040), body=dict(up=-.030, tilt=6, nod=10),
                head=dict(tilt=-34, nod=4), wing__R=dict(spread=.02, lift=4),
                wing__L=dict(spread=.3, lift=44), foot=dict(up=.010, nod=10), tail=dict(nod=-72))
    sat = pose(SIT, body=dict(up=-.050, nod=2, tilt=-5), head=dict(nod=-12, yaw=24, tilt=6), wing=dict(spread=.14, lift=10))
    more = pose(STAND, body=dict(up=-.004, nod=-2, yaw=6), head=dict(nod=-22, yaw=34, tilt=-16), tail=dict(nod=6))
    keys = rolling([(0, ON_BACK, ""), (6, ON_BACK, "soft"), (12, peek, "snap"),
                    (24, pose(peek, wing__L=dict(spread=.3, lift=30)), "soft"), (33, turn, "in"),
                    (39, sat, "out"), (44, sat, "soft"), (51, pose(more, wing=dict(spread=0)), "snap"),
                    (62, more, "soft"), *to_you(67, 14, nod=-20, tilt=6)], 0, 38, .004,
                   {26: .005, 27: .012, 28: .019, 29: .024, 30: .026, 31: .023, 32: .016, 33: .008})
    return dict(pose="lies", look_weight=.2, keys=keys)


def pet_ask():
    """The hand stopped. The cheek is put back where the hand was, twice, in case it was an oversight."""
    look = at_you(nod=-20, tilt=-4)
    offer = pose(STAND, body=dict(nod=-6, up=-.010, yaw=8, tilt=-4), head=dict(nod=-28, tilt=-24, yaw=26), crest=HAND, lid=HALF,
                 tail=dict(nod=10), wing=dict(lift=9))
    nudge = pose(offer, body=dict(up=.020, side=.014, tilt=-10), head=dict(nod=-34, tilt=-30, up=.012), lid=SHUT,
                 foot=toes(26), tail=dict(nod=18, yaw=10))
    away = pose(STAND, body=dict(nod=-4, yaw=-4), head=dict(yaw=-34, nod=-10, tilt=6), crest=dict(nod=-4))
    return dict(look_weight=.2, keys=[
        (0, STAND, ""), (5, look, "snap"), (15, look, "soft"), (21, offer, "soft"), (26, offer, "soft"),
        (30, nudge, "out"), (35, offer, "soft"), (39, nudge, "out"), (45, offer, "soft"), (52, offer, "soft"),
        (56, away, "snap"), (66, away, "soft"), *to_you(70, 10, nod=-20, tilt=6)])


# ------------------------------------------------------------------------------------------ taps: head, beak, cheek
def tap_head_duck():
    """It is raining fingers. Head in, wait; one eye comes out, then the other, then all of it, up to the finger."""
    duck = pose(STAND, body=dict(up=-.026, nod=6), belly=dict(flat=.16), head=dict(up=-.046, nod=7, fwd=-.008),
                crest=dict(nod=-56), wing=dict(lift=16), lid=SQUEEZED, lid_low=dict(shut=.3), tail=dict(nod=-14))
    peek = at_you(duck, nod=0, tilt=-12, lid__L=dict(shut=.12), lid_low=dict(shut=0), lid__R=dict(shut=.9),
                  wing=dict(lift=12), crest=dict(nod=-50))
    both = pose(peek, lid=dict(shut=.05), head=dict(up=-.040, nod=-10, tilt=2), crest=dict(nod=-34))
    up = at_you(nod=-22, tilt=-8, crest=dict(nod=-16, size=.15))
    return dict(look_weight=.15, keys=[
        (0, STAND, ""), (3, duck, "snap"), (8, duck, "soft"),
        (10, pose(duck, body=dict(up=-.031), head=dict(up=-.051)), "out"), (13, duck, "soft"), (18, duck, "soft"),
        (22, peek, "out"), (29, peek, "soft"), (32, both, "out"), (38, both, "soft"), (43, up, "soft"), (56, up, "soft"),
        (64, STAND, "soft"), (66, STAND, "soft")])


def tap_head_shake():
    """Shakes the tap out of its head; blows the hair back where it was, and hands you the look that goes with it."""
    def to(side, n):
        return pose(STAND, head=dict(yaw=-24 * side * n, tilt=28 * side * n, nod=6, up=-.010),
                    body=dict(up=-.010, nod=3, tilt=-5 * side * n), lid=SQUEEZED, lid_low=dict(shut=.3),
                    wing=dict(lift=14), crest=dict(tilt=-30 * side * n))

    limp = dict(crest=dict(nod=14, tilt=-70, size=.15))
    stare = at_you(nod=2, tilt=3, lid=dict(shut=.36), **limp)
    breath = pose(stare, head=dict(nod=5), belly=dict(size=.09), lid=dict(shut=.20), pupil=dict(nod=-5))
    puff = at_you(nod=-18, jaw=dict(nod=14), pupil=dict(nod=-5), belly=dict(size=-.03),
                  crest=dict(nod=-24, tilt=16, size=.3), lid_low=dict(shut=.3))
    return dict(look_weight=.1, keys=[
        (0, STAND, ""), (4, to(1, 1), "out"), (7, to(-1, 1), "soft"), (10, to(1, .9), "soft"),
        (13, to(-1, .75), "soft"), (16, to(1, .4), "soft"), (20, stare, "out"), (31, stare, "soft"),
        (35, breath, "soft"), (38, puff, "snap"), (43, puff, "soft"), *to_you(47, 8, nod=-4, tilt=-4)])


@floor
def flatten_pop():
    """Pressed flat as a cap. It lies there and considers this. Then it is a crow again, all at once."""
    flat = pose(STAND, root=dict(flat=.24), body=dict(up=-.058), belly=dict(flat=.36),
                head=dict(up=-.070, nod=2, tilt=-2), crest=dict(nod=-72), wing=dict(spread=.30, lift=12),
                tail=dict(nod=10))
    blink = pose(flat, lid=SHUT)
    coil = pose(flat, root=dict(flat=.34), lid=dict(shut=.5), lid_low=dict(shut=.4))
    pop = pose(STAND, root=dict(flat=-.10, up=.026), body=dict(up=.016, nod=-6), belly=dict(flat=-.16),
               head=dict(up=.016, nod=-6), crest=dict(nod=-8, size=.25), wing=dict(spread=.30, lift=40),
               foot=dict(nod=34), tail=dict(nod=10))
    land = pose(STAND, root=dict(flat=.08), body=dict(up=-.022, nod=4), belly=dict(flat=.16),
                head=dict(up=-.014, nod=4), wing=dict(lift=14), tail=dict(nod=14))
    over = pose(STAND, root=dict(flat=-.05), body=dict(up=.008), belly=dict(flat=-.08), head=dict(up=.006))
    return dict(look_weight=.2, events=dict(flop=3, land=35), keys=[
        (0, STAND, ""), (3, flat, "snap"), (12, flat, "soft"), (14, blink, "in"), (17, flat, "out"),
        (23, flat, "soft"), (27, coil, "soft"), (30, pop, "out"), (32, pose(pop, root=dict(up=.030)), "soft"),
        (35, land, "in"), (39, over, "soft"), (42, pose(STAND, body=dict(up=-.004), belly=dict(flat=.04)), "soft"),
        *to_you(47, 12, nod=-10, tilt=-10, eye=dict(size=.05))])


def peck_finger():
    """Takes aim with one eye, stamps the finger once, reads the stamp, and looks up: valid."""
    aim = pose(STAND, body=dict(nod=-9, fwd=-.010, up=.004), head=dict(yaw=30, tilt=-12, nod=4, fwd=-.012),
               crest=dict(nod=-14))
    hit = pose(STAND, body=dict(nod=20, fwd=.016, up=-.006), head=dict(nod=-9, yaw=0, tilt=-4, fwd=.056, up=-.004),
               tail=dict(nod=20), wing=dict(lift=14), lid=dict(shut=.5))
    read = pose(STAND, body=dict(nod=10, fwd=.004), head=dict(nod=12, yaw=16, tilt=-19, fwd=.010), pupil=dict(nod=2))
    return dict(look_weight=.2, events=dict(peck_hit=13), keys=[
        (0, STAND, ""), (5, aim, "snap"), (11, aim, "soft"), (13, hit, "in"), (15, hit, "soft"), (19, read, "out"),
        (29, read, "soft"), (33, at_you(nod=-10), "snap"), (37, at_you(nod=-10), "soft"),
        (40, at_you(nod=10, lid=dict(shut=.7), body=dict(up=-.008)), "out"), *to_you(45, 6, nod=-8)])


def beak_smack():
    """Tastes what touched it. Chews it over. Gives it back. No, thank you."""
    snap = lambda beak: pose(STAND, body=dict(nod=-6, fwd=-.006), head=dict(nod=2 - beak / 3, yaw=8, fwd=-.006),
                             jaw=dict(nod=beak), lid=dict(shut=.2))
    chew = lambda beak, tilt: pose(STAND, body=dict(nod=-5), head=dict(nod=-4 - beak / 4, tilt=tilt, yaw=16),
                                   jaw=dict(nod=beak), lid=dict(shut=.30), lid_low=dict(shut=.35),
                                   pupil=dict(nod=-5), crest=dict(nod=-6))
    spit = pose(STAND, body=dict(nod=12, fwd=.010, up=-.004), head=dict(nod=4, yaw=6, fwd=.034), jaw=dict(nod=26),
                lid=dict(shut=.6), lid_low=dict(shut=.4), crest=dict(nod=26), tail=dict(nod=16))
    no = pose(STAND, body=dict(nod=-8, fwd=-.014, yaw=-6), head=dict(yaw=-30, nod=-7, tilt=8, fwd=-.010),
              lid=dict(shut=.58), crest=dict(nod=12), tail=dict(nod=10))
    return dict(look_weight=.2, events=dict(peck=[5, 10]), keys=[
        (0, STAND, ""), (3, snap(32), "out"), (5, snap(0), "in"), (8, snap(24), "out"), (10, snap(0), "in"),
        (15, chew(21, -13), "soft"), (18, chew(0, -13), "soft"), (23, chew(19, 12), "soft"),
        (26, chew(0, 12), "soft"), (33, chew(0, 4), "soft"), (36, spit, "in"), (39, pose(spit, jaw=dict(nod=0)), "out"),
        (43, no, "snap"), (51, no, "soft"), *to_you(55, 10, nod=-9, tilt=-5, lid=dict(shut=.3))])


@floor
def bite_hold():
    """Has it. Pulls. Now it has a finger and no plan; looks elsewhere, still holding."""
    hold = pose(STAND, body=dict(nod=2, fwd=-.002, up=-.014), head=dict(nod=-4, fwd=.050, up=-.004), jaw=dict(nod=12),
                foot=dict(fwd=.010), tail=dict(nod=-4), wing=dict(lift=12))
    def tug(tilt, deep=0):
        """The finger holds the head; only the body goes back."""
        return steady(pose(hold, body=dict(nod=-15 - 4 * deep, fwd=-.036 - .008 * deep, up=-.030),
                           foot__L=dict(fwd=.034, nod=-14), foot__R=dict(fwd=.020), wing=dict(spread=.30, lift=30),
                           lid=SQUEEZED, lid_low=dict(shut=.35), tail=dict(nod=6), crest=dict(nod=-20)),
                      pose(hold, head=dict(tilt=tilt, nod=-2)))

    aside = steady(pose(hold, body=dict(nod=-6, fwd=-.014, up=-.010), pupil=dict(yaw=-7, nod=-4),
                        lid_low=dict(shut=.25)), hold)
    let = pose(STAND, body=dict(nod=-5, fwd=-.008), head=dict(nod=-2, yaw=-8), jaw=dict(nod=17))
    whistle = pose(STAND, head=dict(yaw=-38, nod=-9, tilt=4), body=dict(yaw=-5, nod=-4), pupil=dict(yaw=-3))
    return dict(look_weight=.1, events=dict(peck_hit=6), keys=[
        (0, STAND, ""), (4, pose(STAND, body=dict(nod=8), head=dict(nod=-8, fwd=.020), jaw=dict(nod=30)), "out"),
        (6, hold, "in"), (10, hold, "soft"), (14, tug(-8), "out"), (18, tug(-8), "soft"),
        (21, pose(hold, wing=dict(spread=.2, lift=26)), "soft"), (25, tug(9, 1), "out"), (27, tug(14, 1), "soft"),
        (29, tug(4, 1), "soft"), (31, tug(12, 1), "soft"), (35, hold, "soft"), (40, hold, "soft"),
        (43, aside, "snap"), (58, aside, "soft"), (62, let, "soft"), (66, whistle, "snap"), (75, whistle, "soft"),
        *to_you(79, 10, nod=-5, tilt=8)])


def cheek_rub():
    """Signs the finger with its cheek, twice. Notices what it is doing. Notices that you noticed."""
    low = pose(STAND, body=dict(up=-.010, tilt=3), head=dict(tilt=6, yaw=-10, nod=10, up=-.008), crest=dict(nod=10))
    rub = pose(STAND, body=dict(tilt=-8, side=.012, up=.004),
               head=dict(tilt=-27, yaw=-14, nod=-6, side=.016, up=.006), crest=dict(nod=-20), wing__L=dict(lift=12))
    more = pose(rub, body=dict(tilt=-12, side=.018), head=dict(tilt=-33, nod=-12, yaw=-10), foot__R=toes(22))
    proper = pose(STAND, body=dict(up=.012, nod=-7), belly=dict(flat=-.08),
                  head=dict(yaw=-26, tilt=2, nod=-2, up=.008), crest=dict(nod=-10, size=.1))
    return dict(look_weight=.1, blush=True, events=dict(rub=[7, 19]), keys=[
        (0, STAND, ""), (4, low, "soft"), (10, rub, "soft"), (15, low, "soft"), (23, more, "soft"),
        (36, more, "soft"), (40, proper, "snap"), (49, proper, "soft"), *to_you(53, 12, nod=-3, tilt=9)])


# ------------------------------------------------------------------------------------------ taps: chest, back, tail
def chest_puff():
    """Air in, and it is twice the bird. Air is heavy; some gets out. Twice the bird was seen, one hopes."""
    dip = pose(STAND, body=dict(up=-.016, nod=6), belly=dict(flat=.10, size=-.02), head=dict(nod=6))
    big = pose(STAND, body=dict(nod=-16, up=.012), belly=dict(size=.17, flat=-.04),
               head=dict(nod=-6, up=.006, fwd=-.012), wing=dict(lift=20, sweep=-14), tail=dict(nod=18),
               crest=dict(nod=-10))
    shake = lambda s: pose(big, body=dict(tilt=2 * s, up=.015), belly=dict(size=.185), foot=toes(10))
    leak = pose(STAND, body=dict(nod=2, up=-.010), belly=dict(size=-.03), head=dict(nod=7, up=-.006),
                jaw=dict(nod=13), wing=dict(lift=1))
    hold = [(32 + 2 * i, shake((-1) ** i), "soft") for i in range(4)]
    return dict(look_weight=.2, events=dict(puff_settle=9), keys=[
        (0, STAND, ""), (6, dip, "soft"), (14, big, "over"), (30, big, "soft"), *hold,
        (43, leak, "out"), (48, leak, "soft"), *to_you(52, 10, nod=-6, tilt=-9)])


@floor
def chest_push():
    """Pushed, it pushes back, with everything it weighs, and runs on the spot. Then the finger is not there any more."""
    back = pose(STAND, body=dict(nod=-9, fwd=-.012, yaw=18), head=dict(nod=4, up=.004, yaw=20), wing=dict(lift=18),
                crest=dict(nod=-16))
    way = vec(math.sin(math.radians(40)), math.cos(math.radians(40)))             # to the player

    def run(t):
        """Both feet slip away behind it, one after the other."""
        deep, feet = min((t - 11) / 18, 1), {}
        for side, shift in (("L", 0), ("R", .5)):
            c = (t / 7 + shift) % 1
            at = way * (.016 - .070 * c / .6 if c < .6 else -.054 + .070 * (c - .6) / .4)
            lift = 0 if c < .6 else .022 * math.sin(math.pi * (c - .6) / .4)
            feet["foot__" + side] = dict(side=at[0], fwd=at[1], up=lift + .016, nod=22, yaw=30)
        w = math.sin(2 * math.pi * t / 7)
        return pose(STAND, body=dict(yaw=36, nod=22 + 6 * deep, side=.024 * way[0], fwd=.024 * way[1], up=.008,
                                     tilt=4 * w),
                    belly=dict(size=.04), head=dict(yaw=4, nod=-19, up=-.022, tilt=-5 * w), wing=dict(lift=10, sweep=-16),
                    tail=dict(nod=-6, yaw=14 * w), lid=SQUEEZED, lid_low=dict(shut=.3), crest=dict(nod=-40),
                    bag=dict(nod=40, up=.016), **feet)

    through = pose(STAND, body=dict(nod=26, yaw=36, side=.045, fwd=.045, up=.012), head=dict(nod=-22, yaw=6, up=.004),
                   wing__L=dict(spread=.6, lift=34), wing__R=dict(spread=.5, lift=30), bag=dict(nod=20),
                   foot__L=dict(side=.045, fwd=.050, yaw=24), foot__R=dict(side=-.010, fwd=-.010, nod=40, up=.030,
                                                                           yaw=20),
                   tail=dict(nod=34), crest=dict(nod=-20), eye=dict(size=.06))
    caught = at_you(pose(STAND, foot__L=dict(side=.034, fwd=.036, yaw=16), foot__R=dict(side=.020, fwd=.014, yaw=20)),
                    nod=-6, tilt=-7, hips=30, wing=dict(spread=.12, lift=18))
    caught = pose(caught, body=dict(side=.026, fwd=.022, up=-.016, nod=4), belly=dict(flat=.08))
    return dict(look_weight=.1, events=dict(foot_down=[18, 25, 42]), keys=[
        (0, STAND, ""), (3, back, "snap"), (7, back, "soft"),
        *((t, run(t), "soft" if t == 11 else "even") for t in range(11, 36)),
        (39, through, "out"), (43, caught, "in"), (47, pose(caught, lid=SHUT), "in"), (50, caught, "out"),
        (58, pose(caught, body=dict(up=-.004), belly=dict(flat=0), wing=dict(spread=0)), "soft"), (68, STAND, "soft"),
        (70, STAND, "soft")])


@floor
def plop_sit():
    """Sat down before it had decided to. Stays, as if it had."""
    hit = pose(STAND, body=dict(nod=-16, fwd=-.022, up=.004), head=dict(nod=12, fwd=.006),
               wing=dict(spread=.45, lift=34), foot=dict(nod=-16, fwd=.006), crest=dict(nod=18), tail=dict(nod=-10))
    air = pose(hit, body=dict(nod=-26, fwd=-.030, up=-.030), foot__L=dict(fwd=.044, nod=-50, up=.026),
               foot__R=dict(fwd=.036, nod=-40, up=.034), tail=dict(nod=20))
    sat = pose(body=dict(up=-.070, nod=-20, fwd=-.014), belly=dict(flat=.18), head=dict(nod=14, up=-.020),
               tail=dict(nod=34), foot__L=dict(fwd=.050, nod=-62, up=.012, yaw=14),
               foot__R=dict(fwd=.054, nod=-50, up=.012, yaw=-12), wing__L=dict(spread=.16, lift=26),
               wing__R=dict(spread=.16, lift=24), crest=dict(nod=-20))
    stun = pose(sat, body=dict(up=-.066), belly=dict(flat=.06), head=dict(nod=17, up=-.006, tilt=-6, yaw=4),
                crest=dict(nod=0), wing=dict(lift=20))
    stun = wing_down(wing_down(pose(stun, wing=dict(spread=.34)), "L"), "R")
    feet = pose(stun, head=dict(nod=34, up=-.010, tilt=-4))
    you = at_you(SIT, nod=-8, tilt=-10)
    return dict(pose="lies", rise="stand_up", next="sit_idle", look_weight=.1, events=dict(flop=9),
                keys=[
        (0, STAND, ""), (3, hit, "snap"), (6, air, "soft"), (9, sat, "in"), (13, stun, "out"), (21, stun, "soft"),
        (23, pose(stun, lid=SHUT), "in"), (26, stun, "out"), (30, feet, "snap"), (37, feet, "soft"),
        (44, you, "soft"), (56, you, "soft"), (64, SIT, "soft"), (66, SIT, "soft")])


def back_shiver():
    """Swells, shoulders up to its ears. The shiver runs down from the neck and leaves by the tail. Was that you?"""
    full = pose(STAND, belly=dict(size=.15), body=dict(up=.004, nod=-4), head=dict(up=-.034, nod=5), wing=dict(lift=36),
                crest=dict(nod=-18, size=.2), lid=SQUEEZED, lid_low=dict(shut=.3), tail=dict(nod=-6))
    keys = [(0, STAND, ""), (4, full, "snap"), (8, full, "soft")]
    for i in range(12):
        s, left = (-1) ** i, 1 - i / 12
        neck, back, rump = (math.exp(-((i - c) / 2.0) ** 2) for c in (1, 5, 9))
        keys.append((10 + 2 * i, pose(
            STAND, belly=dict(size=.15 * left), head=dict(up=-.034 * left, nod=5 * left, tilt=26 * s * neck,
                                                          yaw=-14 * s * neck),
            body=dict(yaw=15 * s * back - 14 * s * rump, tilt=9 * s * back, side=.014 * s * rump, up=.004,
                      nod=-4 + 8 * rump),
            wing__L=dict(lift=8 + 28 * left + 20 * s * back, spread=.10 * back),
            wing__R=dict(lift=8 + 28 * left - 20 * s * back, spread=.10 * back),
            crest=dict(nod=-18 * left, tilt=-24 * s * neck),
            tail=dict(yaw=-52 * s * rump, nod=-6 + 44 * rump), lid=dict(shut=.86 * min(1, 2 * left)),
            lid_low=dict(shut=.3 * left)), "soft"))
    return dict(look_weight=.15, keys=keys + [
        (36, pose(STAND, tail=dict(nod=26), body=dict(up=.008, nod=-4), belly=dict(flat=-.06)), "out"),
        *to_you(41, 14, nod=-6, tilt=10)])


def tail_startle():
    """Something is behind it. It is the tail. You will have thought so all along."""
    jump = pose(STAND, root=dict(up=.030), body=dict(up=.020, nod=5), belly=dict(flat=-.13),
                head=dict(up=.014, nod=-2), tail=dict(nod=56), wing=dict(spread=.26, lift=30), foot=dict(nod=30),
                crest=dict(nod=-14, size=.2))
    land = pose(jump, root=dict(up=0), body=dict(up=-.014, nod=6), belly=dict(flat=.05), foot=dict(nod=0),
                wing=dict(spread=.16, lift=20))
    half = pose(STAND, body=dict(up=.002, yaw=6), head=dict(yaw=44, tilt=-8, nod=-2), tail=dict(nod=56),
                wing=dict(lift=10), crest=dict(nod=-14, size=.15))
    full = pose(half, body=dict(yaw=22, tilt=-2), head=dict(yaw=70, tilt=-14, nod=12), tail=dict(nod=60, yaw=-40),
                wing=dict(lift=3))
    wag = pose(full, tail=dict(nod=48, yaw=-66), head=dict(yaw=66, nod=19, tilt=-18), body=dict(yaw=26))
    return dict(look_weight=0, events=dict(land=7), keys=[
        (0, STAND, ""), (3, jump, "snap"), (7, land, "in"), (11, land, "soft"), (14, half, "snap"),
        (19, half, "soft"), (22, full, "snap"), (28, full, "soft"), (31, wag, "out"), (34, full, "soft"),
        (39, full, "soft"), *to_you(44, 14, nod=-5, tilt=4, lid=dict(shut=.2))])


def tail_flick():
    """Swats behind itself without turning round, sits down on the evidence, and meets your eye."""
    side = lambda s, n: steady(pose(STAND, tail=dict(yaw=56 * s * n, nod=52), belly=dict(flat=.05),
                                    body=dict(yaw=-36 * s * n, tilt=10 * s * n, side=-.026 * s * n, nod=9), lid=HALF,
                                    wing=dict(lift=18), pupil=dict(yaw=4)), STAND)
    tuck = pose(STAND, body=dict(up=-.030, nod=-12, fwd=-.010), belly=dict(flat=.10),
                head=dict(nod=11, tilt=-6, up=-.006, yaw=8), tail=dict(nod=-26), lid=dict(shut=.50),
                wing=dict(lift=11), foot=dict(fwd=.006))
    seen = pose(tuck, head=dict(nod=4, tilt=-9, yaw=43), lid=dict(shut=.12))
    return dict(look_weight=.2, keys=[
        (0, STAND, ""), (3, side(-1, 1), "snap"), (7, side(1, 1.1), "soft"), (11, side(-1, .9), "soft"),
        (15, side(1, .3), "soft"), (22, tuck, "soft"), (30, tuck, "soft"), (34, seen, "snap"), (48, seen, "soft"),
        (56, STAND, "soft"), (58, STAND, "soft")])


@floor
def dizzy_spin():
    """Goes after whatever is on its tail. Stops. The room does not."""
    see = pose(STAND, head=dict(yaw=74, tilt=-10, nod=6), body=dict(yaw=8), tail=dict(nod=22))
    keys, steps = [(0, STAND, ""), (4, see, "snap"), (10, see, "soft")], []
    for i in range(11):
        t, turn = 12 + 3 * i, 735 * (i + 1) / 11
        s = (-1) ** i
        p = pose(STAND, root=dict(yaw=turn), body=dict(tilt=-9, up=-.008 + .006 * s, yaw=10),
                 head=dict(yaw=52, tilt=-14, nod=8), tail=dict(nod=16, yaw=-22), wing__R=dict(spread=.45, lift=30),
                 wing__L=dict(spread=.12, lift=10), crest=dict(nod=-10))
        p = pose(p, {"foot.L" if s > 0 else "foot.R": dict(up=.022, nod=24)})
        keys.append((t, p, "soft" if i else "in"))
        steps.append(t + 2)
    end = lambda **k: pose(pose(STAND, root=dict(yaw=720), foot__L=dict(side=-.034, fwd=.026, yaw=-26),
                                foot__R=dict(side=-.004), lid=dict(shut=.42, slant=14),
                                wing=dict(spread=.20, lift=22)), **k)
    for i in range(7):
        a = i * 2 * math.pi / 4.5
        n = 1 - i * .10
        keys.append((48 + 5 * i,
                     end(body=dict(tilt=14 * n * math.cos(a), nod=10 * n * math.sin(a), up=-.012,
                                   side=-.016 * n * math.cos(a)),
                         head=dict(tilt=18 * n * math.cos(a - .9), nod=4 + 14 * n * math.sin(a - .9),
                                   yaw=8 * n * math.sin(a)), crest=dict(tilt=20 * n * math.cos(a - 1.6))), "soft"))
    home = pose(STAND, root=dict(yaw=720))
    return dict(look_weight=0, events=dict(foot_down=steps[::2]),
                keys=keys + [(82, pose(home, head=dict(tilt=-10, nod=6), lid=SHUT), "soft"),
                                                                                  *to_you(86, 10, home, nod=-6, tilt=12,
                                                                                          lid__R=dict(shut=.4))])


# ------------------------------------------------------------------------------------------ taps: wings, feet
def sleeve(turn, late=0):
    """Brushes the finger off like a crumb, checks the sleeve, then checks you."""
    at = lambda *layers, **k: pose(STAND, turn(pose(*layers, **k)))
    raise_ = at(body=dict(tilt=4, side=-.004), head=dict(tilt=6, yaw=10), wing__L=dict(spread=.30, lift=26))
    flick = at(body=dict(tilt=7, side=-.008), head=dict(tilt=8, yaw=16), wing__L=dict(spread=.72, lift=46, sweep=-8))
    low = at(body=dict(tilt=2), head=dict(tilt=2, yaw=24), wing__L=dict(spread=.55, lift=6, sweep=6))
    look = at(body=dict(tilt=-3, yaw=4), head=dict(yaw=56, nod=20, tilt=-6), wing__L=dict(spread=.16, lift=26),
              lid=dict(shut=.15))
    tidy = at(body=dict(tilt=-3, yaw=4), head=dict(yaw=60, nod=28, tilt=-10, fwd=-.004),
              wing__L=dict(spread=.02, lift=4), lid=dict(shut=.3))
    a = late
    return dict(look_weight=.15, keys=[
        (0, STAND, ""), (3, raise_, "out"), (6, flick, "snap"), (9, low, "soft"), (12, flick, "out"),
        (16 + a, low, "soft"), (20 + a, look, "snap"), (27 + a, look, "soft"), (30 + a, tidy, "out"),
        (34 + a, tidy, "soft"), *to_you(39 + a, 12, nod=-9, tilt=-6)])


def wing_flick_L():
    return sleeve(same)


def wing_flick_R():
    return sleeve(flip, 3)


def wing_flail():
    """Every feather for itself. Then the wings are collected, one after the other."""
    keys, flaps = [(0, STAND, ""),
                   (3,
                    pose(STAND, body=dict(up=-.022, nod=6), belly=dict(flat=.12), wing=dict(lift=-2),
                         crest=dict(nod=-20)), "out")], []
    for i in range(9):
        s, t = (-1) ** i, 6 + 3 * i
        p = pose(STAND, root=dict(up=(.020, .030, .034, .030, .040, .030, .034, .022, .010)[i]),
                 body=dict(up=.012, tilt=9 * s, nod=-6, side=.006 * s),
                 head=dict(tilt=-15 * s, nod=-9, yaw=8 * s, up=.008), jaw=dict(nod=20 if i < 6 else 6), lid=SQUEEZED,
                 lid_low=dict(shut=.3), wing__L=dict(spread=.95, lift=(62 if s > 0 else -22)),
                 wing__R=dict(spread=.95, lift=(-16 if s > 0 else 54), sweep=14), crest=dict(nod=-20, tilt=14 * s),
                 foot__L=dict(nod=30, up=.020 if s > 0 else -.006, fwd=.010 * s),
                 foot__R=dict(nod=24, up=-.006 if s > 0 else .020, fwd=-.010 * s), tail=dict(nod=20, yaw=14 * s))
        keys.append((t, p, "soft"))
        flaps.append(t)
    out = pose(STAND, body=dict(up=-.016, nod=4), belly=dict(flat=.08), head=dict(up=-.006, nod=0),
               crest=dict(nod=20, tilt=26), wing__L=dict(spread=.62, lift=14), wing__R=dict(spread=.50, lift=34),
               tail=dict(nod=12))
    left = pose(out, body=dict(up=-.004), head=dict(yaw=44, nod=6, tilt=-4), wing__L=dict(spread=.55, lift=16))
    one = pose(left, wing__L=dict(spread=0, lift=7), head=dict(yaw=40, nod=10))
    right = pose(one, head=dict(yaw=-42, nod=4, tilt=6))
    two = pose(right, wing__R=dict(spread=0, lift=5), head=dict(yaw=-38, nod=9))
    return dict(look_weight=0, events=dict(wing_flap=flaps[1::3], land=33),
                keys=keys + [(34, out, "out"), (41, out, "soft"), (44, left, "snap"), (49, left, "soft"),
                             (52, one, "out"), (56, one, "soft"), (59, right, "snap"), (64, right, "soft"),
                             (66, two, "out"), (69, two, "soft"), *to_you(73, 12, nod=-8, tilt=-6)])


def footing(turn, s, slow=0):
    """Was it standing on something? Lifts the foot, looks, puts it down next to the place."""
    at = lambda **k: pose(STAND, turn(pose(**k)))
    shift = dict(side=-.014, tilt=5)
    up = at(body=dict(up=.004, **shift), head=dict(tilt=-5, nod=4, yaw=8),
            foot__L=dict(up=.046, fwd=.012, side=.050, nod=10, yaw=20), wing__L=dict(lift=16))
    see = at(body=dict(up=.004, nod=6, **shift), head=dict(tilt=-14, nod=22, yaw=20, fwd=.008),
             foot__L=dict(up=.052, fwd=.012, side=.060, nod=4, yaw=24), wing__L=dict(lift=10), tail=dict(nod=16))
    under = at(body=dict(up=-.004, nod=11, **shift), head=dict(tilt=-32, nod=24, yaw=22, fwd=.010),
               foot__L=dict(up=.062, fwd=.014, side=.064, nod=-10, yaw=28), wing__L=dict(lift=12), tail=dict(nod=22))
    beside = at(body=dict(side=.004, nod=6), head=dict(tilt=-8, nod=16, yaw=14),
                foot__L=dict(side=.026, fwd=.010, yaw=6), tail=dict(nod=8))
    tap = at(body=dict(side=.002, nod=6), head=dict(tilt=-8, nod=16, yaw=14),
             foot__L=dict(side=.026, fwd=.010, nod=-14, up=.010, yaw=6))
    you = at_you(at(foot__L=dict(side=.026, fwd=.010, yaw=6)), nod=-8, tilt=-8)
    home = at(body=dict(side=-.006), head=dict(tilt=-6, nod=2), foot__L=dict(up=.014, nod=16, side=.010))
    a = slow
    return dict(look_weight=.15, events={"foot_down." + s: [36 + a, 63 + a]}, keys=[
        (0, STAND, ""), (4, up, "snap"), (10, up, "soft"), (14, see, "out"), (19 + a, see, "soft"),
        (23 + a, under, "soft"), (31 + a, under, "soft"), (36 + a, beside, "soft"), (39 + a, tap, "out"),
        (42 + a, beside, "in"), (46 + a, you, "snap"), (56 + a, you, "soft"), (60 + a, home, "out"),
        (63 + a, STAND, "in"), (70 + a, STAND, "soft")])


def foot_lift_L():
    return footing(same, "L")


def foot_lift_R():
    return footing(flip, "R", 4)


def stomp():
    """Twice, for the record. The second time the foot stays on it, and you are told so."""
    up = pose(STAND, body=dict(up=.012, tilt=-8, side=.016, nod=-8), head=dict(tilt=5, nod=2),
              foot__R=dict(up=.060, fwd=.030, nod=6), wing=dict(lift=14), tail=dict(nod=-8), lid=dict(shut=.2))
    down = pose(STAND, body=dict(up=-.020, tilt=5, side=-.010, nod=10), belly=dict(flat=.12),
                head=dict(nod=4, up=-.008, tilt=-4), foot__R=dict(fwd=.030, up=0, nod=0), wing=dict(lift=22),
                lid=dict(shut=.5), tail=dict(nod=16))
    on = pose(at_you(nod=-2, tilt=-4), body=dict(up=-.010, tilt=6, side=-.012, nod=4),
              foot__R=dict(fwd=.030, yaw=8), lid=dict(shut=.36, slant=-10), tail=dict(nod=8), crest=dict(nod=-30))
    grind = lambda s: pose(on, foot__R=dict(fwd=.030, yaw=8 + 22 * s), body=dict(yaw=8 + 5 * s, up=-.014))
    return dict(look_weight=.15, events=dict(stomp=[6, 15]), keys=[
        (0, STAND, ""), (4, up, "out"), (6, down, "in"), (8, down, "soft"),
        (12, pose(up, foot__R=dict(up=.072, fwd=.030)), "out"), (15, down, "in"), (20, on, "soft"),
        (24, grind(1), "soft"), (28, grind(-1), "soft"), (32, grind(.4), "soft"), (46, on, "soft"),
        (54, STAND, "soft"), (56, STAND, "soft")])


@floor
def one_leg_wobble():
    """One leg is enough. It nearly is."""
    def sway(s, n, foot=.060):
        """s 1: falling to its right."""
        return pose(STAND, body=dict(up=.004, tilt=2 + 15 * s * n, side=-.030 + .012 * s * n),
                    head=dict(tilt=-4 - 20 * s * n, up=.004),
                    wing__L=dict(spread=min(.2 + .65 * n, 1), lift=12 + 30 * n * (1 + s) / 2),
                    wing__R=dict(spread=min(.2 + .65 * n, 1), lift=12 + 30 * n * (1 - s) / 2),
                    foot__L=dict(up=foot, fwd=.016, nod=36, side=-.008), foot__R=dict(side=-.002, yaw=2),
                    tail=dict(yaw=22 * s * n, nod=8))
    crane = pose(STAND, body=dict(up=.020, tilt=3, side=-.032, nod=-6), belly=dict(flat=-.08),
                 head=dict(tilt=-2, nod=-4, up=.010), foot__L=dict(up=.074, fwd=.010, nod=50, side=-.012),
                 foot__R=dict(side=-.002, yaw=2), lid=dict(shut=.55), crest=dict(nod=-10))
    oops = sway(-1, 1.25, .030)
    foot = pose(STAND, body=dict(up=-.014, tilt=-6, side=.010), belly=dict(flat=.08), head=dict(tilt=4, nod=2),
                foot__L=dict(side=.030, yaw=-4), wing=dict(spread=.20, lift=20), lid=SHUT)
    return dict(look_weight=.1, events={"foot_down.L": 66}, keys=[
        (0, STAND, ""), (4, sway(1, .3), "snap"), (10, sway(1, 1), "soft"), (17, sway(-1, .9), "soft"),
        (23, sway(1, .7), "soft"), (28, sway(-1, .45), "soft"), (33, sway(1, .2), "soft"), (40, crane, "soft"),
        (56, crane, "soft"), (62, oops, "in"), (66, foot, "in"),
        (71, pose(foot, lid=dict(shut=.1), wing=dict(spread=.05, lift=12)), "soft"), *to_you(76, 12, nod=-14)])


# ------------------------------------------------------------------------------------------ falls
def pet_topple():
    """Falls over as a chess piece does: all in one, posture kept."""
    cross = pose(STAND, foot__L=dict(side=-.030, fwd=.020, up=.010, nod=20), body=dict(side=-.010, tilt=5),
                 head=dict(tilt=2))
    edge = pose(STAND, root=dict(tilt=14, yaw=5, side=.014, fwd=-.004), head=dict(tilt=-2))
    bounce = pose(FELL, root=dict(tilt=78), head=dict(tilt=-10))
    keys = [(0, STAND, ""), (4, cross, "out"), (11, edge, "soft"), (20, FELL, "in"), (23, bounce, "out"),
            (27, FELL, "in"), (29, pose(FELL, root=dict(tilt=82)), "out"), (31, FELL, "in"), (42, FELL, "soft")]
    return dict(side="left", pose="lies", rise="fall_recover", next="lie_kick", look_weight=0, events=dict(flop=20),
                keys=rolling(keys, 12, 42,
                             bounce={21: .009, 22: .014, 23: .016, 24: .014, 25: .009, 28: .003, 29: .004, 30: .003}))


def lie_kick():
    """It walks on. The floor has turned sideways, that is all."""
    def step(s, n=1):
        return pose(FELL, foot__L=dict(fwd=.006 + .056 * s * n, nod=-34 * s * n, up=.016 * n + .012 * max(s, 0) * n),
                    root=dict(nod=6 * s * n),
                    foot__R=dict(fwd=-.003 - .056 * s * n, nod=34 * s * n, up=.016 * n + .012 * max(-s, 0) * n),
                    body=dict(yaw=4 * s * n), head=dict(nod=4 * abs(n)))
    look = pose(FELL, head=dict(nod=17, tilt=-10, yaw=3), lid=dict(shut=.1))
    keys = [(0, FELL, ""), (8, FELL, "soft"), (10, pose(FELL, lid=SHUT), "in"), (13, FELL, "out"),
            (20, step(1), "soft"), (27, step(-1), "soft"), (34, step(1), "soft"), (41, step(-1), "soft"),
            (47, step(1, .5), "soft"), (53, look, "snap"), (62, look, "soft"),
            (66, pose(look, foot__L=dict(fwd=.030, nod=-20)), "out"), (72, FELL, "soft"), (80, FELL, "soft")]
    return dict(side="left", pose="lies", rise="fall_recover", next="fall_recover", look_weight=0, keys=rolling(keys, 0, 80))


@floor
def fall_recover():
    """One swing too few, one swing enough. Did anyone see?"""
    swing = lambda a: pose(FELL, root=dict(tilt=a), wing__R=dict(spread=0, lift=6), wing__L=dict(spread=.10, lift=24),
                           head=dict(tilt=-8), foot=dict(up=.010))
    up = pose(STAND, root=dict(tilt=34, yaw=16, side=.050, fwd=-.026), body=dict(up=-.020), head=dict(tilt=-24),
              wing__R=dict(spread=0, lift=8), wing__L=dict(spread=.5, lift=50))
    past = pose(STAND, body=dict(tilt=-13, side=.014, up=-.012), head=dict(tilt=12), wing=dict(spread=.34, lift=24),
                foot__L=dict(side=.012))
    see = lambda s: pose(STAND, body=dict(up=.004, yaw=5 * s), head=dict(yaw=50 * s, tilt=-6 * s, nod=-2),
                         crest=dict(nod=-14))
    prim = pose(STAND, body=dict(up=.010, nod=-6), belly=dict(flat=-.06), head=dict(nod=-4, up=.006),
                lid=dict(shut=.3))
    keys = rolling([(0, FELL, ""), (5, swing(92), "soft"), (10, swing(62), "out"), (16, swing(90), "in"),
                    (24, up, "soft"), (29, past, "soft"),
                    (34, pose(STAND, body=dict(tilt=5), head=dict(tilt=-8)), "soft"), (39, see(1), "snap"),
                    (45, see(1), "soft"), (49, see(-1), "snap"), (55, see(-1), "soft"), (60, prim, "snap"),
                    (68, prim, "soft"), (76, STAND, "soft"), (80, STAND, "soft")], 0, 24)
    return dict(pose="lies", look_weight=.1, events=dict(foot_down=28), keys=keys)


@floor
def fake_out_catch():
    """Falls, and arrives leaning on one wing. This was the plan."""
    trip = pose(STAND, body=dict(tilt=8, side=-.014, nod=6), head=dict(tilt=-10), wing=dict(spread=.3, lift=30),
                foot__L=dict(up=.024, nod=30, side=-.014))
    lean = wing_down(pose(STAND, body=dict(tilt=-30, side=.052, up=-.014), head=dict(tilt=24, yaw=12),
                          wing__L=dict(spread=.86, sweep=8), wing__R=dict(lift=8),
                          foot__R=dict(side=.034, fwd=.020, yaw=-22), foot__L=dict(side=-.016), tail=dict(yaw=-14)),
                     "L")
    falling = pose(lean, body=dict(tilt=-24, side=.040), head=dict(tilt=4, nod=-8), wing__L=dict(spread=.95, lift=50),
                   wing__R=dict(spread=.7, lift=50), jaw=dict(nod=18), crest=dict(nod=-24),
                   foot__R=dict(side=.020, up=.030, nod=30))
    sink = pose(lean, body=dict(tilt=-34, up=-.022), head=dict(tilt=20), belly=dict(flat=.06))
    cool = pose(lean, head=dict(tilt=18, yaw=-10, nod=-6), lid=dict(shut=.52))
    return dict(pose="lies", look_weight=.1, events=dict(catch=12), keys=[
        (0, STAND, ""), (4, trip, "out"), (9, falling, "in"), (12, sink, "in"), (17, lean, "out"), (25, lean, "soft"),
        (29, cool, "soft"), (36, cool, "soft"), (38, pose(cool, lid=SHUT), "soft"), (41, cool, "soft"),
        (50, cool, "soft"),
        (55, pose(STAND, body=dict(tilt=6, side=-.008), head=dict(tilt=-4), wing__L=dict(spread=.3, lift=20)),
         "soft"), (64, STAND, "soft"), (68, STAND, "soft")])


@floor
def lazy_lie():
    """Puts itself down like a coat. One eye stays on duty, then does not."""
    sigh = pose(STAND, body=dict(up=.008, nod=-6), belly=dict(size=.08), head=dict(nod=-6))
    knees = pose(STAND, body=dict(up=-.040, nod=4), belly=dict(flat=.12), head=dict(nod=12, up=-.010, tilt=-6),
                 lid=dict(shut=.5), wing=dict(lift=14, spread=.08), foot=dict(fwd=-.006))
    chin = pose(FLAT_OUT, head=dict(nod=-14, up=-.040, fwd=.034, tilt=-4), wing__L=dict(spread=.16, lift=14),
                wing__R=dict(spread=.10, lift=12))
    full = pose(FLAT_OUT, belly=dict(flat=.05, size=.04), body=dict(up=-.045, nod=9))
    off = pose(FLAT_OUT, lid__L=dict(shut=.30), lid__R=SHUT, lid_low=dict(shut=.3))
    shut = pose(FLAT_OUT, lid=dict(shut=1), lid_low=dict(shut=.5))
    return dict(pose="lies", rise="lazy_rise", next="lazy_rise", look_weight=0, eyes_closed=[[4.1, 9]], eyes_expression="shut",
                breath_rate=.7, keys=[
        (0, STAND, ""), (8, sigh, "soft"), (18, knees, "soft"), (30, chin, "soft"), (42, FLAT_OUT, "soft"),
        (60, full, "soft"), (78, off, "soft"), (92, off, "soft"), (98, shut, "soft"),
        (112, pose(full, lid=dict(shut=1), lid_low=dict(shut=.5)), "soft"), (132, shut, "soft"), (140, shut, "soft")])


@floor
def lazy_rise():
    """The back gets up first. The head is told later."""
    start = pose(FLAT_OUT, lid=dict(shut=1), lid_low=dict(shut=.5))
    rump = pose(FLAT_OUT, body=dict(up=.016, nod=32, fwd=-.012), head=dict(nod=-28, up=-.046, fwd=.016, tilt=-10),
                belly=dict(flat=.04), tail=dict(nod=26), foot=dict(fwd=-.004), lid=dict(shut=.6),
                wing__L=dict(spread=.2, lift=20), wing__R=dict(spread=.14, lift=18))
    wag = pose(rump, tail=dict(nod=30, yaw=20), body=dict(tilt=4))
    stretch = pose(STAND, body=dict(up=.004, tilt=5, side=-.014, nod=8), head=dict(nod=-8, tilt=-8, fwd=.006),
                   wing__L=dict(spread=.60, lift=-12, sweep=-24, twist=-30), lid=dict(shut=.6),
                   foot__L=dict(fwd=-.070, side=.030, up=.030, nod=62), jaw=dict(nod=16), tail=dict(yaw=-12))
    return dict(pose="lies", eyes_closed=[[0, .25]], eyes_expression="shut", look_weight=.1, events={"foot_down.L": 66}, keys=[
        (0, start, ""), (5, start, "soft"), (16, rump, "soft"), (21, wag, "soft"),
        (26, pose(rump, tail=dict(nod=30, yaw=-18)), "soft"), (31, rump, "soft"),
        (42, pose(STAND, body=dict(up=-.004, nod=4), head=dict(nod=6, tilt=-8), lid=dict(shut=.6)), "soft"),
        (50, stretch, "soft"), (60, stretch, "soft"), (66, pose(STAND, body=dict(up=-.006), lid=SHUT), "soft"),
        (74, STAND, "soft"), (78, STAND, "soft")])


# ------------------------------------------------------------------------------------------ being carried
def pickup_start():
    """The floor leaves. The feet go on looking for it, and are told a moment later."""
    tug = pose(STAND, lid=dict(shut=1), lid_low=dict(shut=.5), body=dict(up=-.010), belly=dict(flat=-.08),
               head=dict(up=.022, nod=2), crest=dict(nod=-30), wing=dict(spread=.25, lift=34), foot=dict(nod=24, up=-.020))
    search = lambda s: pose(DANGLE, wing=dict(lift=24), body=dict(tilt=4 * s),
                            foot__L=dict(up=-.034 - .016 * s, nod=30, fwd=.028 * s),
                            foot__R=dict(up=-.034 + .016 * s, nod=36, fwd=-.028 * s))
    return dict(next="carried", look_weight=0, eyes_closed="carried", eyes_expression="shut",
                keys=[
        (0, STAND, ""), (4, tug, "out"), (9, search(1), "soft"), (13, search(-1), "soft"), (17, search(.7), "soft"),
        (26, HANG, "soft"), (32, HANG, "soft")])


def carried():
    """Hangs like washing. Nothing is happening. Now and then one foot asks whether the floor has come back, and one eye."""
    spy = pose(lid__L=dict(shut=.52), lid_low__L=dict(shut=.2), lid__R=dict(shut=.94), pupil__L=dict(nod=-3))
    sway = lambda s: pose(HANG, foot__L=dict(fwd=.010 + .012 * s), foot__R=dict(fwd=-.002 + .012 * s),
                          body=dict(tilt=2 * s), head=dict(tilt=-10 - 2 * s), tail=dict(yaw=6 * s))
    ask = pose(HANG, foot__L=dict(up=-.068, nod=8, fwd=.030, side=0), body=dict(tilt=-6), head=dict(tilt=-2, nod=-4))
    no = pose(HANG, foot__L=dict(up=-.034, nod=52, fwd=-.006), body=dict(tilt=3, up=-.018), head=dict(nod=-11, tilt=-14),
              wing=dict(lift=20))
    return dict(loop=True, look_weight=0, eyes_closed=[[0, 2.2], [3.25, 4.01]], eyes_expression="shut",
                keys=[
        (0, HANG, ""), (16, sway(1), "soft"), (34, sway(-1), "soft"), (50, sway(.5), "soft"), (58, pose(ask, spy), "out"),
        (62, pose(ask, spy, foot__L=dict(fwd=.012)), "soft"), (66, pose(ask, spy), "soft"), (73, pose(ask, spy), "soft"),
        (78, no, "out"), (86, no, "soft"), (94, HANG, "soft"), (96, HANG, "soft")])


def carried_struggle():
    """Runs. Gets nowhere. Rests. Runs."""
    def run(s, n=1.0):
        return pose(DANGLE, body=dict(tilt=6 * s * n, yaw=6 * s * n, nod=2), head=dict(nod=-4, tilt=-8 * s * n),
                    wing__L=dict(sweep=10, spread=.55 * n, lift=18 + 26 * s * n),
                    wing__R=dict(sweep=10, spread=.55 * n, lift=18 - 26 * s * n),
                    foot__L=dict(fwd=.040 * s * n, nod=24 - 44 * s * n, up=-.034 + .012 * s),
                    foot__R=dict(fwd=-.040 * s * n, nod=24 + 44 * s * n, up=-.034 - .012 * s),
                    tail=dict(nod=-10, yaw=-16 * s * n))
    limp = pose(DANGLE, wing__L=dict(lift=8, spread=.10), wing__R=dict(lift=6, spread=.08),
                head=dict(nod=14, tilt=-18), belly=dict(size=.05), foot=dict(up=-.056, nod=60))
    keys = [(4 * i, run((-1) ** i, (.7, 1, 1, 1, 1, 1, .8)[i]), "soft") for i in range(7)]
    return dict(loop=True, look_weight=0, eyes_closed="carried", eyes_expression="shut",
                events=dict(wing_flap=[4, 12, 20]),
                keys=keys + [(34, limp, "soft"), (44, pose(limp, belly=dict(size=.02), head=dict(nod=16)), "soft"),
                             (54, limp, "soft"), (60, run(1, .7), "in")])


def carried_drop():
    """Lets the air hold up what it can: wings, crest, bag. The feet go ahead."""
    drop = pose(lid=dict(shut=1), lid_low=dict(shut=.5), body=dict(up=.006, nod=-6), belly=dict(flat=-.12),
                head=dict(nod=14, up=.008), wing=dict(spread=.70, lift=62, sweep=8), wing_flex1=dict(curl=-14),
                foot__L=dict(up=-.030, nod=-10, fwd=.020), foot__R=dict(up=-.022, nod=-4, fwd=.012),
                tail=dict(nod=26), crest=dict(nod=-6, size=.12))
    return dict(next="placed_land", look_weight=0, eyes_closed="carried", eyes_expression="shut",
                keys=[
        (0, HANG, ""), (4, drop, "out"), (16, pose(drop, wing=dict(lift=66)), "soft")])


@floor
def placed_land():
    """Down. Bag: there. Button: there. Good."""
    touch = pose(STAND, body=dict(up=.012, nod=-2), belly=dict(flat=-.08), head=dict(nod=10),
                 wing=dict(spread=.60, lift=56), tail=dict(nod=24), lid=SHUT, lid_low=dict(shut=.3))
    squash = pose(STAND, body=dict(up=-.040, nod=8), belly=dict(flat=.26), head=dict(up=-.030, nod=8),
                  wing=dict(spread=.42, lift=44), tail=dict(nod=20), lid=SHUT, foot__L=dict(side=.014),
                  foot__R=dict(side=-.014))
    rise = pose(STAND, body=dict(up=.010, nod=-3), belly=dict(flat=-.06), head=dict(nod=-2, up=.004),
                wing=dict(spread=.10, lift=8), lid=dict(shut=.2))
    bag = pose(STAND, body=dict(nod=5, tilt=-3), head=dict(nod=27, yaw=34, tilt=-8), tail=dict(nod=8))
    pat = pose(bag, HOLDS_BAG, head=dict(nod=22, yaw=28, tilt=-10))
    return dict(look_weight=.2, events=dict(touchdown=1), keys=[
        (0, touch, ""), (3, squash, "out"), (5, squash, "soft"), (10, rise, "soft"), (15, STAND, "soft"),
        (18, bag, "snap"), (23, bag, "soft"), (31, pat, "soft"), (34, pose(pat, wing__L=dict(lift=20)), "out"),
        (37, pat, "out"), (43, pat, "soft"), (53, STAND, "soft"), (57, STAND, "soft")])


def placed_wobble():
    """Let go where there is no floor. It tries with one toe, here and there. None."""
    def hover(s, **k):
        return pose(pose(STAND, body=dict(up=.004 * s, tilt=3 * s, nod=4), head=dict(nod=20, yaw=12, tilt=-4),
                         wing__L=dict(spread=.60, lift=36 + 24 * s), wing__R=dict(spread=.60, lift=36 + 20 * s),
                         tail=dict(nod=12), foot__L=dict(up=-.012, nod=24), foot__R=dict(up=-.018, nod=36)), **k)
    toe = lambda s, x: hover(s, head=dict(nod=30, yaw=20, tilt=-10), foot__L=dict(up=-.056, nod=14, side=x, fwd=.014),
                             body=dict(tilt=-5, nod=8))
    oh = lambda s: hover(s, head=dict(nod=-2, yaw=22, tilt=-8), body=dict(tilt=7 * s), foot__L=dict(up=-.020, nod=40),
                         crest=dict(nod=-20))
    return dict(look_weight=.1, events=dict(foot_down=[3, 8]), keys=[
        (0, hover(-1), ""), (3, toe(1, 0), "out"), (5, hover(-1, foot__L=dict(up=-.010, nod=30)), "soft"),
        (8, toe(1, .030), "out"), (11, hover(-1), "soft"), (14, oh(1), "snap"), (18, oh(-1), "soft"),
        (22, oh(1), "soft"), (26, oh(-1), "soft"), (34, STAND, "soft"), (38, STAND, "soft")])


def noticed(make):
    """With its last look up the head obeys the game's gaze, which knows where the player really is."""
    @functools.wraps(make)
    def clip():
        c = make()
        up = [abs(p.get("body", {}).get("yaw", 0) + p.get("head", {}).get("yaw", 0) - 43) < .5 for _, p, _ in c["keys"]]
        last = len(up) - up[::-1].index(True) if True in up and not c.get("loop") else 0
        while last and up[last - 1]:
            last -= 1
        return {**c, "look_keys": [[0, c["look_weight"]], [round(c["keys"][last][0] / 24 - .1, 2), 1]]} if last else c
    return clip


CLIPS = {clip.__name__: noticed(clip) for clip in (pet_react, pet_lean, pet_bliss, pet_bliss_paddle, pet_chin,
                                                   pet_belly_flop,
                                          pet_belly, pet_belly_rise, pet_ask, tap_head_duck, tap_head_shake,
                                          flatten_pop, peck_finger, beak_smack, bite_hold, cheek_rub, chest_puff,
                                          chest_push, plop_sit, back_shiver, tail_startle, tail_flick, dizzy_spin,
                                          wing_flick_L, wing_flick_R, wing_flail, foot_lift_L, foot_lift_R, stomp,
                                          one_leg_wobble, pet_topple, lie_kick, fall_recover, fake_out_catch,
                                          lazy_lie, lazy_rise, pickup_start, carried, carried_struggle, carried_drop,
                                          placed_land, placed_wobble)}
