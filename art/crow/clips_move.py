"""The crow's layers, standing idles, travel and small labours."""
import math

import numpy as np

import rig
from clips_first import hop
from rig import STAND, at_you, channel, frames, pose


# ------------------------------------------------------------------------------------------ helpers
def seen(clip, f):
    """The pose a clip shows at frame f, late feathers included: the start for whatever is cut in there."""
    out, n = {}, frames(clip)
    for b, c in {(b, c) for _, p, _ in clip["keys"] for b in p for c in p[b]}:
        out.setdefault(b, {})[c] = channel(clip["keys"], b, c, f, n, clip.get("loop", False))
    return out


def every(start, end, state):
    """One key a frame, for motion that is a formula."""
    return [(t, state(t), "even" if t else "") for t in range(start, end + 1)]


def soft(a, b, x):
    t = min(max((x - a) / (b - a), 0), 1)
    return t * t * (3 - 2 * t)


def bump(a, b, c, d, x):
    """0, up from a to b, down from c to d."""
    return soft(a, b, x) * (1 - soft(c, d, x))


def calm_crest(clip, f):
    """Bend the last crest keys until, at frame f, the springy crest stands as it did in the first frame."""
    def lean(m):                                             # the small turns about x and z
        return np.degrees([math.atan2(m[2, 1] - m[1, 2], m[1, 1] + m[2, 2]),
                           math.atan2(m[1, 0] - m[0, 1], m[0, 0] + m[1, 1])])

    for _ in range(6):
        track = rig.bake(clip)
        nod, tilt = .7 * (lean(track[f]["crest"]) - lean(track[0]["crest"]))
        clip["keys"] = [(t, pose(p,
                                 crest=dict(nod=p.get("crest", {}).get("nod", 0) - nod,
                                            tilt=p.get("crest", {}).get("tilt", 0) - tilt))
                         if f - 3 <= t <= f else p, e) for t, p, e in clip["keys"]]
    return clip


def toes(nod):
    """How far a foot must rise when it stands on its toes."""
    return .043 * math.sin(math.radians(max(nod, 0)))


def beak_tip(p):
    now = {b: rig.basis(b, c) for b, c in p.items()}
    world = rig.stand_up(now)
    tip = world["head"] @ np.linalg.inv(rig.REST["head"]) @ np.array([0, .252, .179, 1])
    return tip[:3], world["body"][:3, :3]


def biting(p, at, share=1.0):
    """The neck gives so that the beak's tip stays at one point, whatever the body does."""
    tip, body = beak_tip(p)
    d = body.T @ (np.asarray(at) - tip) * share
    h = p.get("head", {})
    return pose(p, head={k: h.get(k, 0) + v for k, v in zip(("side", "up", "fwd"), d)})


def alive(p, much=1.0):
    """The other end of a hold: it has breathed in a little meanwhile, and the head has not moved."""
    def more(bone, **c):
        return {k: p.get(bone, {}).get(k, 0) + v * much for k, v in c.items()}

    return pose(p, {"belly": more("belly", size=.026), "body": more("body", up=.003, nod=-1.2),
                    "head": more("head", up=-.002, nod=1.0),
                    "wing.L": more("wing.L", lift=2.6), "wing.R": more("wing.R", lift=1.8),
                    "tail": more("tail", nod=2.5, yaw=3)})


def span(*pairs):
    """eyes_closed: frames to seconds."""
    return [[round(a / 24, 4), round(b / 24, 4)] for a, b in pairs]


# ------------------------------------------------------------------------------------------ shared poses
BLINK = dict(lid=dict(shut=.9))
LOW = pose(STAND, body=dict(up=-.028, nod=9, fwd=-.006), belly=dict(flat=.16), head=dict(nod=-4, up=-.010),
           wing=dict(lift=8), tail=dict(nod=-12))
BEND = pose(STAND, body=dict(nod=34, up=.026, fwd=-.020), head=dict(nod=36, up=-.040, fwd=.024), tail=dict(nod=-14),
            crest=dict(nod=-8))                              # beak on the table
TALL = pose(STAND, body=dict(up=.012, nod=-8), belly=dict(flat=-.07), head=dict(nod=2, up=.006), wing=dict(lift=3),
            tail=dict(nod=6))


# ------------------------------------------------------------------------------------------ layers (added to any clip)
def layer_breath():
    """Longer than the breaths of idle_still, so the two never fall into step: deep and shallow ones in turn."""
    full = pose(belly=dict(size=.022), wing__L=dict(lift=1.7), wing__R=dict(lift=1.2), tail=dict(nod=1.3))
    return dict(layer="breath", loop=True, bones=["belly", "wing.L", "wing.R", "tail"], keys=[
        (0, pose(), ""), (30, full, "soft"), (35, full, "soft"), (70, pose(), "soft"), (78, pose(), "soft")])


def layer_talk():
    """One line: two short syllables, a long one, a tail end. It hardly opens its beak."""
    def say(beak, nod=0, tilt=0):
        return pose(jaw=dict(nod=beak), head=dict(nod=nod, tilt=tilt), crest=dict(nod=nod))

    return dict(layer="talk", loop=False, bones=["jaw", "head", "crest"], keys=[
        (0, say(0), ""), (2, say(15, -1.5), "out"), (4, say(3), "soft"), (6, say(13, -1), "out"), (8, say(4), "soft"),
        (11, say(27, -4.5, 2.5), "out"), (14, say(14, -2.5, 2), "soft"), (16, say(3), "soft"), (18, say(9), "out"),
        (22, say(0), "soft")])


# ------------------------------------------------------------------------------------------ standing idles
def idle_breath():
    """One proper breath. On the way out it finds that it had been holding the last one."""
    full = pose(STAND, belly=dict(size=.105, flat=-.03), body=dict(up=.012, nod=-8), head=dict(nod=4, up=.004, tilt=-2),
                wing=dict(lift=19), wing__R=dict(lift=15), crest=dict(nod=-8), tail=dict(nod=8))
    top = pose(full, lid=dict(shut=.30), body=dict(nod=-9))
    out = pose(STAND, belly=dict(size=-.012, flat=.09), body=dict(up=-.014, nod=4), head=dict(nod=3, tilt=-9, up=-.004),
               wing=dict(lift=2), wing__R=dict(lift=0), crest=dict(nod=6), tail=dict(nod=-8), lid=dict(shut=.14),
               lid_low=dict(shut=.55))
    return dict(manner="calm", eyes_closed=span((67, 76)), eyes_expression="shut", keys=[
        (0, STAND, ""), (26, full, "soft"), (36, top, "soft"), (58, out, "soft"), (64, out, "soft"),
        (68, pose(out, lid=dict(shut=1)), "soft"), (73, pose(out, lid=dict(shut=1), body=dict(up=-.012)), "soft"),
        (79, pose(out, lid=dict(shut=.1), lid_low=dict(shut=.2), body=dict(up=-.006)), "soft"), (92, STAND, "soft")])


def idle_message():
    """Says one word at you, waits for the answer - then it was only clearing its throat."""
    draw = pose(TALL, head=dict(nod=-8, fwd=-.006, tilt=0), crest=dict(nod=-16))
    toes = pose(STAND, body=dict(nod=9, up=.008, fwd=.010), belly=dict(flat=-.05), tail=dict(nod=12),
                crest=dict(nod=-20))
    call = pose(toes, jaw=dict(nod=27), head=dict(nod=-14, fwd=.012, tilt=-2))
    hark = pose(toes, head=dict(nod=-6, fwd=.010, tilt=15, yaw=6))
    hark2 = pose(toes, head=dict(nod=-4, fwd=.012, tilt=-17, yaw=-4))
    drop = pose(STAND, body=dict(up=-.006, nod=2), head=dict(nod=7, tilt=-4, yaw=2), crest=dict(nod=12),
                lid=dict(shut=.4))
    aside = pose(STAND, body=dict(yaw=-6, nod=-3), head=dict(yaw=-44, nod=-13, tilt=6), crest=dict(nod=4),
                 tail=dict(yaw=8))
    peek = pose(aside, pupil=dict(yaw=5), head=dict(yaw=-17, nod=-5, tilt=13), body=dict(yaw=-7))
    return dict(manner="calm", look_weight=.5, keys=[
        (0, STAND, ""), (3, draw, "out"), (5, call, "snap"), (9, pose(call, jaw=dict(nod=20)), "soft"),
        (11, pose(toes, head=dict(nod=-5, fwd=.012)), "in"), (14, hark, "snap"), (30, alive(hark), "soft"),
        (33, hark2, "snap"), (46, alive(hark2), "soft"), (53, drop, "soft"),
        (56, pose(drop, BLINK, head=dict(yaw=-18)), "in"), (60, aside, "snap"), (72, alive(aside), "soft"),
        (76, peek, "snap"), (84, alive(peek, .6), "soft"), (87, pose(peek, BLINK, head=dict(yaw=-16)), "in"),
        (93, STAND, "over"), (96, STAND, "soft")])


def preen():
    """The wing comes to the beak, not the beak to the wing: it straightens a cuff."""
    body = dict(body=dict(yaw=-7, side=-.005, tilt=2), tail=dict(yaw=8))
    notice = pose(STAND, head=dict(yaw=44, nod=16, tilt=-10), pupil=dict(nod=3), crest=dict(nod=-6))
    sleeve = pose(STAND, body, wing__L=dict(spread=.45, sweep=55, lift=18, twist=-24), head=dict(yaw=50, nod=20, tilt=-8))

    def nibble(way, beak):                                   # the wing is pushed up past the beak, wrist to tip
        return pose(sleeve, jaw=dict(nod=beak), lid=dict(shut=.30), wing_flex2__L=dict(curl=-14 * way),
                    wing__L=dict(spread=.45 + .12 * way, lift=16 + 34 * way, sweep=55 + 16 * way),
                    head=dict(yaw=50 - 16 * way, nod=29 + 4 * way - beak * .3, tilt=-14 + 20 * way, up=-.004))

    draw = pose(sleeve, lid=dict(shut=.75), wing__L=dict(spread=.74, sweep=40, lift=26), wing_flex2__L=dict(curl=26),
                head=dict(yaw=12, nod=26, tilt=24, up=-.004, fwd=.006), body=dict(yaw=-10))
    snap = pose(sleeve, wing__L=dict(spread=.50, sweep=64, lift=30), head=dict(yaw=34, nod=4, tilt=4, fwd=-.004),
                wing_flex2__L=dict(curl=-14))
    judge = pose(sleeve, wing__L=dict(spread=.62, sweep=60, lift=26, twist=-24),
                 head=dict(yaw=40, nod=8, tilt=16, fwd=-.010),
                 body=dict(nod=-5))
    press = pose(STAND, wing__L=dict(lift=-3), body=dict(tilt=-3), head=dict(yaw=14, nod=5, tilt=-8))
    return dict(look_weight=.1, keys=[
        (0, STAND, ""), (4, notice, "snap"), (9, notice, "soft"), (16, nibble(0, 0), "soft"),
        (18, nibble(0, 14), "out"), (20, nibble(.15, 1), "soft"), (22, nibble(.25, 13), "out"),
        (24, nibble(.4, 1), "soft"), (29, nibble(.5, 1), "soft"), (31, nibble(.6, 15), "out"),
        (33, nibble(.75, 1), "soft"), (35, nibble(.85, 12), "out"), (37, nibble(1, 0), "soft"), (46, draw, "soft"),
        (49, snap, "snap"), (55, judge, "soft"), (70, alive(judge), "soft"), (79, press, "soft"),
        (83, pose(press, wing__L=dict(lift=10)), "soft"), (86, press, "in"), (95, STAND, "soft")])


def shake():
    """The shake runs from beak to tail. For a moment it is a ball; then it has never been one."""
    def state(t):
        u = 2 * math.pi * (t - 7) / 4.6
        head, body, tail = bump(6, 9, 14, 21, t), bump(8, 12, 18, 24, t), bump(13, 17, 21, 29, t)
        ball = bump(1, 7, 36, 44, t)
        slim = bump(36, 43, 47, 54, t)
        shut = bump(2, 5, 27, 30, t)
        return pose(STAND, body=dict(up=-.012 * bump(0, 5, 30, 40, t) + .010 * slim, nod=5 * ball - 7 * slim,
                                     yaw=13 * body * math.sin(u - 1.1), tilt=8 * body * math.sin(u - 1.6)),
                    belly=dict(size=.160 * ball - .015 * slim, flat=-.05 * slim),
                    head=dict(nod=9 * ball - 4 * slim, tilt=-4 + 38 * head * math.sin(u),
                              yaw=3 + 22 * head * math.sin(u + .9),
                              up=-.008 * ball),
                    crest=dict(size=.22 * ball, tilt=30 * bump(20, 24, 45, 47, t)),
                    tail=dict(yaw=-5 + 30 * tail * math.sin(u - 2.6), nod=8 * ball),
                    wing__L=dict(lift=7 + 22 * ball + 16 * body * math.sin(u - 1.4),
                                 spread=.07 * body * (1 + math.sin(u - 1.4))),
                    wing__R=dict(lift=5 + 20 * ball - 16 * body * math.sin(u - 1.4),
                                 spread=.07 * body * (1 - math.sin(u - 1.4))),
                    lid__L=dict(shut=.97 * shut), lid__R=dict(shut=.97 * bump(2, 5, 31, 34, t)))

    flick = pose(seen(dict(keys=every(0, 60, state)), 47), head=dict(tilt=12, nod=2, yaw=-8), crest=dict(tilt=0))
    return dict(look_weight=.2, eyes_closed=span((5, 27)), eyes_expression="shut",
                keys=every(0, 45, state) + [(48, flick, "snap"), (52, pose(TALL, crest=dict(tilt=0)), "over"),
                                            (56, at_you(TALL, nod=-4), "snap"), (68, at_you(TALL, nod=-4), "soft"),
                                            (76, STAND, "soft")])


def peck():
    """Knocks on the table, holds an eye to it, knocks properly."""
    back = pose(STAND, body=dict(nod=-8, up=.004), head=dict(nod=-10, fwd=-.008), tail=dict(nod=8))
    ear = pose(STAND, body=dict(nod=22, up=.012, fwd=-.012), head=dict(nod=2, tilt=-32, yaw=24, up=-.018),
               tail=dict(nod=-8),
               crest=dict(nod=-12))
    high = pose(TALL, head=dict(nod=-18, fwd=-.012, tilt=0), crest=dict(nod=-14), wing=dict(lift=12))
    struck = pose(BEND, lid=dict(shut=.8), belly=dict(flat=.05), wing=dict(lift=14))
    well = pose(STAND, body=dict(nod=12, up=.004), head=dict(nod=14, tilt=9, yaw=-6), crest=dict(nod=-10))
    return dict(events=dict(peck=7, peck_hit=33), look_weight=.2, keys=[
        (0, STAND, ""), (4, back, "out"), (7, BEND, "in"), (8, pose(BEND, jaw=dict(nod=3)), "soft"), (12, ear, "snap"),
        (25, alive(ear, .8), "soft"), (30, high, "out"), (33, struck, "in"), (35, struck, "soft"), (40, well, "snap"),
        (49, alive(well, .8), "soft"), (57, STAND, "over"), (60, STAND, "soft")])


def sorting():
    """Puts two things in line, sights along them with one eye shut, corrects by a hair. Good. The third is not."""
    def at(yaw, push=0):
        return pose(BEND, body=dict(yaw=yaw * .55, side=yaw * .0004),
                    head=dict(yaw=yaw * .7 - push, nod=30, tilt=-yaw * .25),
                    lid=dict(shut=.2))

    def sight(side, tilt):
        """Down to the things' height; the eye that the player sees stays open."""
        return pose(STAND, body=dict(up=-.026, nod=13, yaw=8 * (side < 0)), belly=dict(flat=.08),
                    head=dict(nod=-5, up=-.034, tilt=-tilt * side, fwd=.020, yaw=3 - 10 * (side < 0)),
                    lid__R=dict(shut=1), tail=dict(nod=-4), wing=dict(lift=12))

    between = pose(STAND, body=dict(nod=14, up=.008, fwd=-.010), head=dict(nod=18, up=-.010))
    nudge = pose(BEND, body=dict(yaw=9), head=dict(yaw=13, nod=31), lid=dict(shut=.2))
    good = pose(TALL, head=dict(nod=6, tilt=-8), lid=dict(shut=.3))
    saw = pose(STAND, body=dict(nod=6), head=dict(yaw=-38, nod=16, tilt=16), crest=dict(nod=-16, size=.2))
    done = at_you(TALL, nod=-5, tilt=-5)
    return dict(events=dict(tap2=[13, 30, 74, 123]), look_weight=.15, keys=[
        (0, STAND, ""), (10, at(-38), "soft"), (12, at(-38, -3), "soft"), (16, at(-38, -20), "soft"),
        (21, between, "soft"), (27, at(36), "soft"), (29, at(36, 3), "soft"), (33, at(36, 18), "soft"),
        (38, between, "out"), (45, sight(1, 18), "soft"), (56, alive(sight(1, 18), .8), "soft"),
        (59, sight(1, 13), "snap"),
        (67, sight(1, 13), "soft"), (73, nudge, "soft"), (75, pose(nudge, head=dict(yaw=8)), "out"),
        (78, pose(nudge, head=dict(yaw=8)), "soft"), (83, sight(1, 18), "soft"), (88, sight(1, 18), "soft"),
        (94, good, "soft"),
        (98, pose(good, head=dict(nod=14)), "soft"), (102, good, "soft"), (106, saw, "snap"), (113, saw, "soft"),
        (121, at(-30), "soft"), (123, at(-30, -4), "in"), (127, at(-30, -26), "soft"), (134, sight(-1, 20), "soft"),
        (144, alive(sight(-1, 20), .8), "soft"), (149, done, "soft"), (157, done, "soft"), (163, STAND, "soft")])


def annoyed():
    """A formal complaint: three clacks, then it is no longer available."""
    cross = dict(lid=dict(shut=.40, slant=-22), lid_low=dict(shut=.2))
    back = pose(STAND, body=dict(nod=-12, up=.004, fwd=-.012), head=dict(nod=6, fwd=-.012, up=.004),
                belly=dict(size=.05),
                wing=dict(lift=17), crest=dict(nod=-20), eye=dict(size=.06))
    glare = pose(STAND, cross, body=dict(nod=6, up=-.004), head=dict(nod=11, fwd=.010, tilt=-3), belly=dict(size=.07),
                 wing=dict(lift=20), wing__R=dict(lift=17), crest=dict(nod=18), tail=dict(nod=10))

    def clack(beak):
        return pose(glare, jaw=dict(nod=beak), head=dict(nod=11 - beak * .3, fwd=.012))

    grow = pose(glare, body=dict(up=.012, nod=-9), head=dict(nod=3, fwd=0), belly=dict(size=.05, flat=-.06),
                crest=dict(nod=6))
    gone = pose(STAND, body=dict(up=.012, nod=-9, yaw=-9), belly=dict(size=.03, flat=-.06), lid=dict(shut=1),
                lid_low=dict(shut=.3), head=dict(yaw=-42, nod=-21, tilt=9, up=.008), crest=dict(nod=8),
                wing=dict(lift=4),
                tail=dict(yaw=10, nod=8))
    return dict(look_weight=.25, eyes_closed=span((38, 66)), eyes_expression="shut",
                keys=[
        (0, STAND, ""), (3, back, "snap"), (7, glare, "out"), (9, clack(20), "out"), (10, clack(0), "in"),
        (13, clack(17), "out"), (14, clack(0), "in"), (18, clack(24), "out"), (19, clack(0), "in"),
        (30, alive(clack(0)), "soft"), (35, grow, "soft"), (40, gone, "snap"), (62, alive(gone, 1.4), "soft")])


# ------------------------------------------------------------------------------------------ hops
def hops_seam():
    """Where the code leaves `hop` for the next hop: all three hop clips meet here."""
    first = hop()
    return seen(first, first["events"]["landed"])


def hop_chain():
    """No time to stand: the landing is the next crouch. The head rides along as if on a rail."""
    seam = hops_seam()
    fold = {k: v for k, v in seam.items() if k.startswith("wing") or k in ("tail", "crest")}
    low = pose(LOW, body=dict(up=-.026, nod=13), head=dict(nod=-9, up=-.002), tail=dict(nod=-6))
    push = pose(STAND, body=dict(up=.026, nod=-6, fwd=.016), belly=dict(flat=-.15), head=dict(nod=3, up=-.004),
                wing=dict(spread=.14, lift=12), tail=dict(nod=14), foot=dict(nod=36, up=.022, fwd=-.012))
    ball = pose(STAND, body=dict(up=.014, nod=4), belly=dict(flat=.02), head=dict(nod=-3, up=.002),
                wing=dict(spread=.22, lift=22), tail=dict(nod=2), foot=dict(nod=24, up=.040, fwd=.004))
    reach = pose(seam, body=dict(up=.010, nod=7), belly=dict(flat=-.05), head=dict(nod=-6),
                 foot__L=dict(nod=-14, up=.002, fwd=.022), foot__R=dict(nod=-10, up=.008, fwd=.006))
    land = pose(seam, body=dict(up=-.026, nod=12), belly=dict(flat=.17), head=dict(nod=-4, up=.002), lid=dict(shut=.2))
    clip = dict(events=dict(takeoff=3, touchdown=10, landed=15), keys=[(0, seam, ""), (2, low, "out"), (4, push, "in"),
                                                                       (7, ball, "out"), (10, reach, "soft"),
                      (12, pose(land, fold), "out"), (15, seam, "soft"), (19, seam, "soft")])
    return calm_crest(clip, 15)


def hop_last():
    """One foot lands late and has to catch up. It stands exactly where it meant to stand."""
    seam = hops_seam()
    low = pose(LOW, body=dict(up=-.030, nod=12), head=dict(nod=-8, up=-.002))
    push = pose(STAND, body=dict(up=.032, nod=-14, fwd=.014), belly=dict(flat=-.17), head=dict(nod=9, up=.006),
                wing=dict(spread=.25, lift=14), tail=dict(nod=16), foot=dict(nod=38, up=.024, fwd=-.010))
    high = pose(STAND, body=dict(up=.022, nod=0), belly=dict(flat=-.04), head=dict(nod=0),
                wing=dict(spread=.5, lift=30),
                tail=dict(nod=2), foot=dict(nod=20, up=.036, fwd=.004))
    reach = pose(STAND, body=dict(up=.012, nod=-6), head=dict(nod=4), wing=dict(spread=.55, lift=44, sweep=12),
                 tail=dict(nod=-14), foot__L=dict(nod=-18, up=0, fwd=.026), foot__R=dict(nod=16, up=.020, fwd=-.014))
    trip = pose(STAND, body=dict(up=-.020, nod=20, fwd=.014, tilt=-5), belly=dict(flat=.13), head=dict(nod=2, fwd=.006),
                wing__L=dict(spread=.45, lift=46), wing__R=dict(spread=.70, lift=62), tail=dict(nod=22),
                foot__L=dict(fwd=.024), foot__R=dict(fwd=-.026, up=.012, nod=30), eye=dict(size=.05))
    catch = pose(STAND, body=dict(up=-.006, nod=-7, fwd=.010), head=dict(nod=4, tilt=5), wing=dict(spread=.12, lift=18),
                 foot__L=dict(fwd=.018), foot__R=dict(fwd=.016), tail=dict(nod=-6))
    meant = pose(TALL, body=dict(nod=-11), head=dict(nod=-9, tilt=-9, yaw=14), foot__L=dict(fwd=.010),
                 foot__R=dict(fwd=.005), lid=dict(shut=.25))
    return dict(events=dict(takeoff=3, touchdown=10, landed=17), keys=[(0, seam, ""), (2, low, "out"), (4, push, "in"),
                                                                       (7, high, "out"), (10, reach, "soft"),
                      (13, trip, "out"), (17, catch, "soft"), (21, meant, "snap"), (25, meant, "soft"),
                      (31, STAND, "soft")])


# ------------------------------------------------------------------------------------------ walking
STEP, PACE, GROUND = .090, 14, .58       # metres that pass under a standing foot, frames for two steps, standing share
SPEED = STEP / (GROUND * PACE / 24)


def foot_at(p):
    """fwd, up, toes down of a foot at phase p: on the ground it moves back as fast as the crow moves on."""
    p %= 1
    if p < GROUND:
        return STEP * (.5 - p / GROUND), 0, 0
    q = (p - GROUND) / (1 - GROUND)
    nod = 40 * bump(-.3, .08, .2, .6, q) - 16 * bump(.5, .8, .9, 1, q)
    return STEP * (soft(0, 1, q) - .5), max(.026 * math.sin(math.pi * q), toes(nod)), nod


def stroll(t):
    c = t / PACE
    w = -math.cos(2 * math.pi * (c - GROUND / 2))            # +1 over the left foot, -1 over the right
    h = (2 * c + .05) % 1                                    # the head waits in the air, then catches up
    head = .018 * (1 - 2 * h / .62) if h < .62 else .018 * (2 * soft(.62, 1, h) - 1)
    peep = bump(28, 31, 37, 40, t)                           # is anyone watching?
    feet = {}
    for side, shift, yaw in (("L", .5, -12), ("R", 0, 9)):   # the right one leads: the bag hides the left
        f, u, n = foot_at(c + shift)
        feet["foot__" + side] = dict(fwd=f, up=u, nod=n, yaw=yaw)
    return pose(STAND, body=dict(side=.013 * w, tilt=-9 * w, yaw=-7 * math.sin(2 * math.pi * c), nod=-8,
                                 up=.004 * math.cos(4 * math.pi * (c - GROUND / 2)) + .004),
                belly=dict(flat=-.02 - .03 * math.cos(4 * math.pi * (c - GROUND / 2))),
                head=dict(fwd=head, tilt=-3 + 7 * w - 5 * peep, side=-.006 * w,
                          yaw=3 + 7 * math.sin(2 * math.pi * c) + 34 * peep,
                          nod=5 - 130 * head),
                wing=dict(sweep=-4), wing__L=dict(lift=10 - 4 * w), wing__R=dict(lift=9 + 4 * w),
                tail=dict(yaw=-9 * w, nod=9), **feet)


def walking():
    """An inspector's walk: chest out, toes in, and the head stops in the air until the body has come."""
    return dict(loop=True, speed_mps=round(SPEED, 3), events={"foot_down.R": [0, 14, 28], "foot_down.L": [7, 21, 35]},
                keys=every(0, 3 * PACE, stroll))


def walk_start():
    """One foot is held out over the floor as over cold water; then it has always been walking."""
    way, end = .042, 18
    goal = seen(walking(), 0)

    def moved(t):                                            # the code moves it evenly over the whole clip
        return way * t / (end + 4)

    test = pose(STAND, body=dict(nod=-15, side=.016, tilt=-9, up=.002), head=dict(nod=40, tilt=9, yaw=-14, fwd=.010),
                tail=dict(nod=-6, yaw=-12), wing=dict(lift=14), wing__L=dict(lift=22), crest=dict(nod=-8))
    base = dict(keys=[(0, STAND, ""), (6, test, "out"), (11, pose(test, head=dict(nod=36, tilt=-4)), "soft"),
                      (end, goal, "soft")])

    def state(t):
        out, down = soft(1, 6, t), soft(11, 15, t)
        dip = bump(7, 8.5, 8.5, 10, t)                       # the toes try it once
        land = goal["foot.R"]["fwd"] + moved(end) - moved(t)
        right = dict(fwd=-.003 + .061 * out + (land - .058) * down, up=.050 * out * (1 - down) - .022 * dip,
                     nod=16 * out * (1 - down) + 14 * dip, yaw=8 + out, side=-.006 * out * (1 - down))
        left = dict(fwd=.006 - moved(t) * (.006 - goal["foot.L"]["fwd"]) / moved(end), up=0, nod=0,
                    yaw=-14 + 2 * t / end)
        return pose(seen(base, t), foot__L=left, foot__R=right)

    return dict(next="walking", travel=dict(forward_m=way), events={"foot_down.R": 15},
                keys=every(0, end, state))


def walk_stop():
    """Stops too late, tips over its own toes - and has, as it happens, found something down there."""
    way, end = .0544, 32
    start = seen(walking(), 0)
    tip = pose(STAND, body=dict(nod=29, fwd=.012, up=.014, side=-.006, tilt=5), belly=dict(flat=-.03),
               head=dict(nod=-6, fwd=.008), tail=dict(nod=26), wing__L=dict(spread=.42, lift=50),
               wing__R=dict(spread=.30, lift=40), eye=dict(size=.07), crest=dict(nod=-12))
    find = pose(STAND, body=dict(nod=25, fwd=.004, up=.010), head=dict(nod=17, tilt=24, yaw=-12, up=-.010),
                tail=dict(nod=14), wing=dict(lift=10), crest=dict(nod=-8))
    hm = pose(find, head=dict(nod=22, tilt=16))
    base = dict(keys=[(0, start, ""), (6, tip, "out"), (8, tip, "soft"), (12, find, "snap"), (19, alive(find), "soft"),
                      (22, hm, "soft"), (end, STAND, "soft")])

    def state(t):
        u = soft(3, 8, t)
        a, b = start["foot.R"]["fwd"], start["foot.L"]["fwd"]
        moved, heel = way * t / (end + 4), 32 * bump(0, .2, .4, .9, u)
        right = dict(fwd=a - moved * (a + .003) / (way * end / (end + 4)), up=0, nod=0, yaw=9 - u)
        there = .006 + way * (end - t) / (end + 4)           # where it must land to stand right in the end
        left = dict(fwd=(b - moved) * (1 - u) + there * u, up=max(.026 * math.sin(math.pi * u), toes(heel)), nod=heel,
                    yaw=-12 - 2 * u)
        return pose(seen(base, t), foot__L=left, foot__R=right)

    return dict(travel=dict(forward_m=way), events={"foot_down.L": 8}, keys=every(0, end, state))


# ------------------------------------------------------------------------------------------ flight
AIR = pose(body=dict(nod=24, up=.020), head=dict(nod=-19, tilt=-3), tail=dict(nod=6),
           foot=dict(fwd=-.070, up=.055, nod=62),
           foot__R=dict(fwd=-.058, up=.048), crest=dict(nod=12))


def stroke(up, deep=1.0):
    if up:
        return pose(AIR, wing=dict(spread=1, lift=56, sweep=2), wing_flex1=dict(curl=-12), wing_flex2=dict(curl=-20),
                    body=dict(up=.012, nod=22), head=dict(nod=-17, up=.003))
    return pose(AIR, wing=dict(spread=1, lift=-40 * deep, sweep=20), wing_flex1=dict(curl=12), wing_flex2=dict(curl=18),
                body=dict(up=.030, nod=27), head=dict(nod=-22, up=-.003), belly=dict(flat=-.04))


def flying():
    """Three strokes, then it rests on the air like a grown-up bird - and remembers its weight."""
    glide = pose(AIR, wing=dict(spread=1, lift=14, sweep=6), wing_flex2=dict(curl=10), body=dict(up=.034, nod=14),
                 head=dict(nod=-14, tilt=-13), lid=dict(shut=.42))
    sink = pose(glide, wing=dict(lift=30, sweep=0), body=dict(up=-.016, nod=10), head=dict(nod=-6, up=.012, tilt=3),
                lid=dict(shut=0), eye=dict(size=.12), foot=dict(fwd=-.010, up=.012, nod=30))
    return dict(loop=True, speed_mps=1.4, events=dict(wing_flap=[1, 9, 17]), keys=[
        (0, stroke(True), ""), (4, stroke(False), "soft"), (8, stroke(True), "soft"), (12, stroke(False), "soft"),
        (16, stroke(True), "soft"), (20, stroke(False, .8), "soft"), (24, glide, "soft"), (29, sink, "soft"),
        (32, stroke(True), "soft")])


def takeoff():
    """Counts itself in with its shoulders, one, two, and looks back whether you are watching. Three comes as a surprise."""
    back = dict(yaw=72, nod=-8, tilt=-8)
    one = pose(LOW, body=dict(up=-.014, nod=4, yaw=24), head=back, wing=dict(spread=.20, lift=34), crest=dict(nod=-8))
    rest = pose(STAND, body=dict(up=.004, yaw=24), head=back, wing=dict(lift=8))
    deep = pose(LOW, body=dict(up=-.040, nod=16), belly=dict(flat=.22), head=dict(nod=-20, up=-.012),
                tail=dict(nod=-18),
                wing=dict(spread=1, lift=58, sweep=-10), lid=dict(shut=.2))
    spring = pose(STAND, body=dict(up=.036, nod=-6, fwd=.010), belly=dict(flat=-.17), head=dict(nod=-4, up=.008),
                  tail=dict(nod=16),
                  wing=dict(spread=1, lift=-34, sweep=18), wing_flex1=dict(curl=12), wing_flex2=dict(curl=18),
                  foot=dict(nod=40, up=.024, fwd=-.014), eye=dict(size=.08))
    climb = pose(stroke(True), body=dict(nod=6, up=.026), head=dict(nod=-8), foot=dict(fwd=-.040, up=.030, nod=54),
                 eye=dict(size=.08))
    return dict(next="flying", look_weight=.2, events=dict(takeoff=13, wing_flap=[12, 18]), keys=[
        (0, STAND, ""), (3, one, "snap"), (5, rest, "soft"), (7, pose(one, wing=dict(lift=46, spread=.28)), "out"),
        (11, deep, "soft"), (14, spring, "in"), (16, climb, "soft"),
        (20, pose(stroke(False), eye=dict(size=.04)), "soft"), (23, seen(flying(), 0), "soft")])


def touchdown():
    """Toes first, then the knees: how every landing begins."""
    brake = pose(STAND, body=dict(nod=-26, up=.014), belly=dict(flat=-.06), head=dict(nod=22, tilt=0),
                 tail=dict(nod=-24),
                 wing=dict(spread=1, lift=30, sweep=14), wing_flex1=dict(curl=14), wing_flex2=dict(curl=22),
                 foot=dict(fwd=.044, up=.012, nod=-34), eye=dict(size=.06))
    beat = pose(brake, wing=dict(lift=-14, sweep=18), body=dict(nod=-18))
    touch = pose(brake, body=dict(nod=-8, up=.006), head=dict(nod=8), wing=dict(lift=26, sweep=16),
                 foot=dict(fwd=.020, up=0, nod=0))
    sink = pose(STAND, body=dict(up=-.034, nod=12), belly=dict(flat=.20), head=dict(nod=0, up=-.012), tail=dict(nod=22),
                wing=dict(spread=1, lift=32, sweep=16), lid=dict(shut=.5), foot=dict(fwd=.012))
    return [(0, seen(flying(), 0), ""), (4, brake, "soft"), (7, beat, "soft"), (9, touch, "out"), (11, sink, "out")]


def land():
    """One wing after the other is put away; and a shrug, as if there had been nothing to it."""
    near = pose(STAND, body=dict(up=-.014, nod=4, tilt=-3), head=dict(nod=0), wing__L=dict(lift=9),
                wing__R=dict(spread=.95, lift=14, sweep=10), tail=dict(nod=8), foot=dict(fwd=.012))
    shrug = pose(STAND, body=dict(up=.010, nod=-5), belly=dict(flat=-.05), head=dict(nod=2, up=-.020, tilt=-10),
                 wing__L=dict(lift=38), wing__R=dict(lift=34), tail=dict(nod=-8), crest=dict(nod=-10))
    drop = pose(STAND, body=dict(up=-.006, nod=2), wing=dict(lift=2), tail=dict(yaw=12))
    return dict(events=dict(touchdown=9, wing_flap=3), keys=touchdown() + [
        (14, near, "soft"), (17, pose(near, wing__R=dict(spread=0, lift=10), body=dict(up=0, tilt=2)), "soft"),
        (22, shrug, "out"), (25, shrug, "soft"), (28, drop, "in"), (32, pose(STAND, tail=dict(yaw=-12)), "soft"),
        (37, STAND, "soft")])


def land_late():
    """One wing is put away. The other is found a moment later, still out there, and fetched in."""
    out = pose(wing__R=dict(spread=.95, lift=12, sweep=10))
    near = pose(STAND, out, body=dict(up=-.014, nod=4, tilt=-3), wing__L=dict(lift=9), tail=dict(nod=8), foot=dict(fwd=.012))
    done = pose(STAND, out, body=dict(nod=-6, up=.006), head=dict(nod=-6, tilt=-4), lid=dict(shut=.25))
    see = pose(STAND, out, body=dict(nod=-2), head=dict(yaw=-52, nod=6, tilt=10), eye=dict(size=.07), crest=dict(nod=-18))
    in_ = pose(STAND, wing__R=dict(lift=3), body=dict(tilt=4, up=-.006), head=dict(yaw=-24, nod=4, tilt=4))
    away = pose(at_you(STAND, nod=-6, tilt=-6), tail=dict(yaw=10))
    return dict(events=dict(touchdown=9, wing_flap=3), keys=touchdown() + [
        (14, near, "soft"), (20, done, "soft"), (32, alive(done, .6), "soft"), (36, see, "snap"), (44, see, "soft"), (48, in_, "snap"),
        (53, away, "snap"), (64, away, "soft"), (72, STAND, "soft")])


# ------------------------------------------------------------------------------------------ turns
def standing(steps, angle, end):
    """Feet that stay where they are while the code turns the crow evenly by `angle`; steps: (side, lift, down)."""
    def yaw_at(t):
        return angle * t / (end + 4)

    plan = {"L": [(0, 0, 0.0)], "R": [(0, 0, 0.0)]}          # lifted, down, the direction it then stands in
    for i, (side, a, b) in enumerate(steps):
        later = [s[1] for s in steps[i + 1:] if s[0] == side]
        until = later[0] if later else end + 4
        plan[side].append((a, b, yaw_at((b + until) / 2) if later else yaw_at(end + 2)))

    def feet(t):
        out = {}
        for side, sign, base, rest in (("L", 1, -14, .006), ("R", -1, 8, -.003)):
            way, up = 0.0, 0.0
            for (_, _, old), (a, b, new) in zip(plan[side], plan[side][1:]):
                if t >= a:
                    u = soft(a, b, t)
                    way, up = old + (new - old) * u, .022 * math.sin(math.pi * u)
            r = math.radians(way - yaw_at(t))
            x, z = .045 * sign, -.004 + rest
            out["foot__" + side] = dict(yaw=base + math.degrees(r), up=up, side=x * math.cos(r) + z * math.sin(r) - x,
                                        fwd=-x * math.sin(r) + z * math.cos(r) + .004, nod=18 * up / .022)
        return out
    return feet


def turn_L90():
    """The head is there at once and waits; the rest is informed foot by foot."""
    end, angle = 18, 84
    feet = standing([("L", 1, 5), ("R", 5, 9), ("L", 9, 13), ("R", 13, 17)], angle, end)

    def state(t):
        left = angle * (1 - t / (end + 4))
        ahead = soft(0, 3, t) * min(46, left + 4) * (1 - soft(14, 18, t))
        sway = math.sin(2 * math.pi * (t - 1) / 8)
        lag = -19 * bump(0, 5, 7, 11, t) + 9 * bump(8, 12, 14, 18, t)     # the body comes round late, in one piece
        return pose(STAND, body=dict(yaw=lag, tilt=-3 - 5 * sway, side=-.006 * sway, up=.003,
                                     nod=2 - 2 * soft(12, 18, t)),
                    head=dict(yaw=3 + ahead - lag, tilt=-4 - 5 * soft(0, 3, t) * (1 - soft(12, 18, t)) + 4 * sway,
                              nod=-3 * soft(0, 3, t) * (1 - soft(13, 18, t))),
                    tail=dict(yaw=-5 - ahead * .3), wing=dict(lift=8), wing__R=dict(lift=9 + 5 * sway), **feet(t))

    last = pose(STAND, foot__L=dict(side=0, nod=0), foot__R=dict(side=0, nod=0))
    return dict(look_weight=.25, fade_out=.1, events={"foot_down.L": [5, 13], "foot_down.R": [9, 17]},
                keys=[(0, STAND, "")] + every(1, end - 1, state) + [(end, last, "even")])


def turn_R90():
    """The body turns, the eyes stay with you until the neck runs out."""
    end, angle = 20, -84
    feet = standing([("R", 1, 5), ("L", 5, 10), ("R", 10, 14), ("L", 14, 19)], angle, end)

    def state(t):
        done = -angle * t / (end + 4)
        stay = min(done, 44) * (1 - soft(12, 15, t)) - 20 * bump(12, 15, 16, 20, t)
        sway = math.sin(2 * math.pi * (t - 1) / 9)
        shut = bump(11, 13, 13.5, 16, t)
        return pose(STAND, body=dict(tilt=2 + 5 * sway, side=.006 * sway, up=.003,
                                     nod=-2 + 4 * soft(3, 10, t) * (1 - soft(12, 20, t))),
                    head=dict(yaw=3 + stay, tilt=-4 + 9 * soft(2, 10, t) * (1 - soft(12, 15, t)),
                              nod=-4 * soft(2, 10, t) * (1 - soft(13, 20, t))),
                    lid=dict(shut=.9 * shut), tail=dict(yaw=-5 + 12 * soft(2, 9, t) * (1 - soft(13, 20, t))),
                    wing=dict(lift=8),
                    wing__L=dict(lift=10 + 4 * sway), **feet(t))

    last = pose(STAND, foot__L=dict(side=0, nod=0), foot__R=dict(side=0, nod=0))
    return dict(look_weight=.25, fade_out=.1, events={"foot_down.R": [5, 14], "foot_down.L": [10, 19]},
                keys=[(0, STAND, "")] + every(1, end - 1, state) + [(end, last, "even")])


def half_round(way):
    """Walks itself round corner by corner, as one moves a wardrobe; way 1: over its left, -1: over its right."""
    end, angle, beat = 32, 180 * way, 8
    near, far = "LR"[::way]
    feet = standing([(near, 2, 8), (far, 10, 16), (near, 18, 24), (far, 26, 31)], angle, end)

    def state(t):
        on = soft(0, 3, t) * (1 - soft(28, 32, t))
        rock = way * math.sin(math.pi * (t - 1) / beat) * on  # + while the left foot is in the air
        heavy = abs(rock) * on
        pivot = -7 * way * math.sin(2 * math.pi * (t - 1) / beat) * on          # it only turns while it is tipped
        return pose(STAND, body=dict(tilt=21 * rock, yaw=pivot, side=-.020 * rock, up=.010 * heavy - .004 * on,
                                     nod=-4 * on),
                    head=dict(tilt=-4 * (1 - on) + 3 * rock, yaw=3 * (1 - on), nod=4 * on), lid=dict(shut=.30 * on),
                    wing__L=dict(lift=7 + 16 * max(rock, 0) - 6 * on),
                    wing__R=dict(lift=5 + 16 * max(-rock, 0) - 5 * on),
                    tail=dict(yaw=-5 + 5 * on, nod=6 * on), crest=dict(tilt=-6 * rock), **feet(t))

    last = pose(STAND, foot__L=dict(side=0, nod=0), foot__R=dict(side=0, nod=0))
    return dict(look_weight=.25, fade_out=.1, events={"foot_down." + near: [8, 24], "foot_down." + far: [16, 31]},
                keys=[(0, STAND, "")] + every(1, end - 1, state) + [(end, last, "even")])


def turn_180():
    return half_round(1)


def turn_R180():
    return half_round(-1)


# ------------------------------------------------------------------------------------------ getting out of the way
def dodge_L():
    """Tips over one leg like a skittle, hangs there, rows itself upright with one wing."""
    tip = pose(STAND, body=dict(side=.030, tilt=-24, up=.002), head=dict(tilt=-8, side=.010, nod=-3),
               eye=dict(size=.10),
               foot__R=dict(up=.046, side=-.030, nod=20, yaw=10), wing__R=dict(spread=.9, lift=30),
               wing__L=dict(lift=16),
               tail=dict(yaw=16), crest=dict(nod=-14, tilt=8))
    hang = pose(tip, body=dict(side=.034, tilt=-28), head=dict(tilt=2), foot__R=dict(up=.058, side=-.040))
    row = pose(hang, wing__R=dict(lift=-16), body=dict(tilt=-22), foot__R=dict(up=.042))
    row2 = pose(hang, wing__R=dict(lift=44), body=dict(tilt=-20), foot__R=dict(up=.036))
    back = pose(STAND, body=dict(tilt=7, side=-.008, up=-.008), belly=dict(flat=.08), head=dict(tilt=-10, nod=4),
                wing__R=dict(spread=.1, lift=34), eye=dict(size=.04))
    return dict(events={"foot_down.R": 33}, keys=[
        (0, STAND, ""), (2, pose(STAND, body=dict(side=-.006, up=-.010), eye=dict(size=.08)), "out"), (5, tip, "snap"),
        (15, hang, "soft"), (19, row, "soft"), (23, row2, "soft"), (27, row, "soft"), (30, row2, "soft"),
        (33, back, "in"), (38, pose(STAND, body=dict(tilt=-2), head=dict(nod=2)), "soft"), (46, STAND, "soft")])


def dodge_R():
    """Drops flat under one wing; after a while an eye comes out to see what the damage is."""
    duck = pose(STAND, body=dict(up=-.045, side=-.022, tilt=7, nod=9), belly=dict(flat=.22),
                head=dict(up=-.032, tilt=12, nod=10, yaw=-8),
                wing__L=dict(spread=.8, lift=72, sweep=52), wing_flex1__L=dict(curl=-40), wing_flex2__L=dict(curl=-40),
                wing__R=dict(lift=18), lid=dict(shut=1), crest=dict(nod=34), tail=dict(nod=12),
                foot__L=dict(side=-.008), foot__R=dict(side=-.016))
    tight = pose(duck, body=dict(up=-.046), belly=dict(flat=.25))
    spy = pose(duck, wing__L=dict(lift=50, sweep=66, spread=.7), lid=dict(shut=0), eye=dict(size=.05),
               head=dict(yaw=10, tilt=-6, nod=2, up=-.024), crest=dict(nod=14))
    rise = pose(STAND, body=dict(up=-.010, side=-.008), head=dict(yaw=16, tilt=-10, nod=-3),
                wing__L=dict(spread=.15, lift=20, sweep=20),
                eye=dict(size=.03), foot__R=dict(side=-.006))
    return dict(eyes_closed=span((4, 17)), eyes_expression="shut", keys=[
        (0, STAND, ""), (2, pose(STAND, body=dict(up=.006), eye=dict(size=.10), head=dict(nod=-5)), "out"),
        (5, duck, "snap"), (16, tight, "soft"), (21, spy, "soft"), (30, spy, "soft"), (32, pose(spy, BLINK), "in"),
        (34, spy, "out"), (40, rise, "soft"), (45, pose(STAND, head=dict(yaw=10)), "soft"), (52, STAND, "soft")])


# ------------------------------------------------------------------------------------------ small labours
def stretch():
    """One wing and one leg go as far as they go; the toes tremble; everything is put back where it was."""
    gather = pose(STAND, body=dict(up=-.010, side=-.010, tilt=4), head=dict(nod=8, tilt=-2), belly=dict(flat=.05))
    far = pose(STAND, body=dict(side=-.020, tilt=17, nod=13, up=.010), belly=dict(flat=-.08),
               head=dict(tilt=-16, nod=-14, yaw=-12, fwd=.006),
               wing__L=dict(spread=.95, lift=-30, sweep=-40), foot__L=dict(fwd=-.090, side=.022, up=.036, nod=55),
               lid=dict(shut=1), lid_low=dict(shut=.4), tail=dict(yaw=16, nod=4), crest=dict(nod=12))

    def shiver(s):
        return pose(far, wing__L=dict(lift=-34 - 2 * s, spread=1, sweep=-44),
                    foot__L=dict(fwd=-.098, up=.040 + .004 * s, nod=64 + 7 * s),
                    head=dict(tilt=-20, nod=-19), jaw=dict(nod=10), tail=dict(yaw=20 + 4 * s))

    ease = pose(far, wing__L=dict(lift=-12, spread=.7, sweep=-20), foot__L=dict(fwd=-.060, up=.030, nod=40),
                lid=dict(shut=.5))
    put = pose(STAND, body=dict(up=-.006, tilt=-3), head=dict(nod=5, tilt=-8), wing__L=dict(lift=-2), lid=dict(shut=.3))
    shoulders = pose(put, body=dict(up=.006), wing=dict(lift=20), head=dict(nod=0, tilt=-4))
    return dict(side="left", look_weight=.3, eyes_closed=span((20, 53)), eyes_expression="shut",
                keys=[
        (0, STAND, ""), (8, gather, "soft"), (24, far, "soft"), (36, shiver(0), "soft"), (38, shiver(1), "soft"),
        (40, shiver(-1), "soft"), (42, shiver(1), "soft"), (44, shiver(-1), "soft"), (46, shiver(1), "soft"),
        (49, shiver(0), "soft"), (59, ease, "soft"), (68, put, "soft"), (74, shoulders, "out"), (79, put, "in"),
        (88, STAND, "soft")])


def step_back_look():
    """Steps back like a painter and leans, and leans, until it sits on its own tail. From here it is right."""
    d = .056

    def away(x, left=None, right=None, **more):
        p = pose(STAND, body=dict(fwd=-x), foot__L=dict(fwd=.006 - (x if left is None else left)),
                 foot__R=dict(fwd=-.003 - (x if right is None else right)))
        return pose(p, more)

    up = dict(up=.024, nod=16)
    view = pose(away(d), body=dict(nod=-8, up=.004), head=dict(nod=6, tilt=-20, yaw=4), crest=dict(nod=-8),
                tail=dict(nod=8))
    lean = pose(away(d), body=dict(nod=-32, up=-.016, fwd=-d - .004), belly=dict(flat=.05),
                head=dict(nod=25, tilt=-15, fwd=-.004),
                tail=dict(nod=0), wing=dict(lift=4, sweep=14), lid=dict(shut=.20), foot=dict(nod=-9, up=.002))
    easel = pose(lean, body=dict(nod=-41, up=-.022), head=dict(nod=32, tilt=16), tail=dict(nod=24),
                 foot=dict(nod=-20, up=.008))
    content = pose(easel, lid=dict(shut=.34), head=dict(nod=36, tilt=6), belly=dict(size=.05))
    rock = pose(easel, body=dict(nod=-46, up=-.018), wing=dict(spread=.40, lift=52, sweep=20), lid=dict(shut=0),
                head=dict(nod=30, tilt=0),
                foot=dict(nod=-24, up=.014), tail=dict(nod=36))
    heave = pose(away(d), body=dict(nod=14, up=-.010), head=dict(nod=-4), wing=dict(spread=.30, lift=8),
                 tail=dict(nod=12))
    return dict(look_weight=.3, events={"foot_down.L": [7, 90], "foot_down.R": [13, 97]},
                keys=[
        (0, STAND, ""), (4, pose(away(d * .3, d * .6, 0), body=dict(tilt=6), foot__L=up), "soft"),
        (7, away(d * .5, d, 0), "soft"), (10, pose(away(d * .8, d, d * .6), body=dict(tilt=-6), foot__R=up), "soft"),
        (13, away(d), "soft"), (18, view, "snap"), (27, view, "soft"), (38, lean, "soft"), (46, easel, "soft"),
        (54, content, "soft"), (66, alive(content, 1.5), "soft"), (71, rock, "out"), (75, heave, "in"),
        (80, away(d), "soft"), (86, pose(away(d * .7, d * .4, d), body=dict(tilt=6), foot__L=up), "soft"),
        (90, away(d * .5, 0, d), "soft"), (93, pose(away(d * .2, 0, d * .4), body=dict(tilt=-6), foot__R=up), "soft"),
        (97, pose(STAND, head=dict(nod=7)), "soft"), (104, STAND, "soft")])


# ------------------------------------------------------------------------------------------ hauling furniture
GRIP, HEAVE, BEAT = np.array([.004, .125, .190]), .060, 20   # where the beak holds, metres a heave, frames a heave


def hauled(t):
    """How far the crow has gone back by frame t."""
    return HEAVE * (t // BEAT + soft(8, 15, t % BEAT))


def haul_feet(t):
    """First the left, then the right foot reaches back; while the crow heaves, both stand still on the floor."""
    out, k, u = {}, t // BEAT, t % BEAT
    for side, a, b, yaw in (("L", 0, 4, -16), ("R", 3, 7, 14)):
        stood = HEAVE * (k + soft(a, b, u) + .5) - HEAVE
        out["foot__" + side] = dict(fwd=hauled(t) - stood - HEAVE * .5 + .022,
                                    up=.016 * math.sin(math.pi * soft(a, b, u)), yaw=yaw,
                                    nod=12 * math.sin(math.pi * soft(a, b, u)))
    return out


def haul(t):
    u, k = t % BEAT, t // BEAT
    pull = bump(5, 10, 14, 19, u)
    shiver = pull * math.sin(2 * math.pi * u / 3)
    side = 1 if k else -1
    p = pose(STAND, body=dict(nod=12 - 25 * pull, up=-.012 - .018 * pull, fwd=-.012 - .008 * pull,
                              tilt=side * 6 * pull + shiver,
                              side=-side * .006 * pull, yaw=side * 5 * pull),
             belly=dict(flat=.04 + .10 * pull), head=dict(nod=10 + 15 * pull, tilt=-side * 7 * pull, yaw=0),
             lid=dict(shut=.12 + .80 * pull), lid_low=dict(shut=.5 * pull),
             tail=dict(nod=-12 + 16 * pull, yaw=-5 - side * 8 * pull),
             wing=dict(spread=.42 * pull, lift=8 + 46 * bump(1, 7, 14, 20, u) + 5 * shiver, sweep=-14 * pull),
             crest=dict(nod=14 * pull),
             **haul_feet(t))
    return biting(p, GRIP)


def drag_pull():
    """Whole weight on the tail, eyes shut: six centimetres. It does not let go to breathe."""
    step = [[round((8 + BEAT * k) / 24, 4), round((15 + BEAT * k) / 24, 4), -HEAVE, 0] for k in (0, 1)]
    return dict(loop=True, look_weight=0, step_travel=step, eyes_closed=span((9, 15), (29, 35)), eyes_expression="shut",
                events={"foot_down.L": [4, 24], "foot_down.R": [7, 27]},
                keys=every(0, 2 * BEAT, lambda t: haul(t % (2 * BEAT))))


def busy_wait():
    """One wing says: one moment. The beak does not let go."""
    grip = seen(drag_pull(), 0)
    hand = pose(grip, wing__L=dict(spread=.9, lift=66, sweep=-10, twist=-20), lid=dict(shut=.36),
                body=dict(nod=9, tilt=4, side=-.006),
                head=dict(tilt=-8), pupil__L=dict(yaw=6), crest=dict(nod=-6))
    pat = pose(hand, wing__L=dict(lift=44, sweep=-4))
    tired = pose(grip, wing__L=dict(lift=4), lid=dict(shut=.5), body=dict(up=-.018))
    held = lambda p: biting(p, GRIP)
    return dict(side="left", next="drag_pull", look_weight=0, keys=[
        (0, grip, ""), (3, held(pose(grip, body=dict(up=-.016))), "out"), (8, held(hand), "snap"),
        (12, held(pat), "out"), (15, held(hand), "soft"), (19, held(pat), "out"), (22, held(hand), "soft"),
        (32, held(hand), "soft"), (39, held(tired), "soft"), (44, grip, "soft")])


# ------------------------------------------------------------------------------------------ books
def pull_book():
    """Hooks a book by the collar and hangs on it. It comes all at once."""
    at = np.array([.0, .318, .196])
    choose = pose(STAND, body=dict(nod=-7, up=.006), head=dict(nod=-15, tilt=13, yaw=-5), crest=dict(nod=-12))
    reach = biting(pose(STAND, body=dict(nod=4, up=.022, fwd=.010), belly=dict(flat=-.12), head=dict(nod=-14),
                        jaw=dict(nod=20),
                        foot=dict(nod=22, up=toes(22)), tail=dict(nod=10)), at)
    bite = pose(reach, jaw=dict(nod=3))

    def hang(s, more=0.0):
        return biting(pose(STAND, body=dict(nod=-16 - 7 * more, up=-.010 - .008 * more, fwd=-.020 - .010 * more,
                                            tilt=2.5 * s), belly=dict(flat=.04),
                           head=dict(nod=2, tilt=-3 * s), jaw=dict(nod=3), lid=dict(shut=.95), lid_low=dict(shut=.5),
                           wing=dict(spread=.15, lift=27 + 6 * s), tail=dict(nod=-6), foot=dict(fwd=.014, nod=-6)), at,
                           .92)

    free = pose(STAND, body=dict(nod=-30, up=.004, fwd=-.034), head=dict(nod=14, tilt=4), jaw=dict(nod=14),
                eye=dict(size=.11),
                wing=dict(spread=.85, lift=46, sweep=18), tail=dict(nod=-20), foot__L=dict(up=.030, fwd=.030, nod=-26),
                foot__R=dict(fwd=-.022), crest=dict(nod=-20))
    row = pose(free, body=dict(nod=-20, up=-.014), wing=dict(lift=2), foot__L=dict(up=0, fwd=-.040, nod=0))
    calm = pose(STAND, body=dict(nod=6, fwd=-.014), head=dict(nod=8, tilt=-12), foot__L=dict(fwd=-.012),
                foot__R=dict(fwd=-.022), eye=dict(size=0),
                lid=dict(shut=.22), wing=dict(lift=12))
    def book(f):
        out = .012 * soft(24, 38, f) + .045 * soft(39, 42, f)
        return [((.20, .30, .05), (.0, .15, .225 - out)), ((.20, .26, .07), (0, .13, .30)),
                ((.20, .33, .06), (0, .165, .37))]

    return dict(look_weight=.1, eyes_closed=span((24, 39)), eyes_expression="shut", events={"foot_down.L": 48},
                keys=[
        (0, STAND, ""), (5, choose, "snap"), (11, choose, "soft"), (16, reach, "soft"), (18, bite, "in"),
        (25, hang(0), "soft"), (28, hang(1, .3), "soft"), (31, hang(-1, .5), "soft"), (34, hang(1, .8), "soft"),
        (37, hang(-1, 1), "soft"), (39, hang(0, 1), "soft"), (42, free, "snap"), (48, row, "soft"), (55, calm, "soft"),
        (64, calm, "soft"), (72, STAND, "soft")])


def push_book():
    """Forehead against the spine, feet running: nothing. Then a finger's width. Then one tap, for straightness."""
    lean = pose(STAND, body=dict(nod=20, up=.006, fwd=.022), head=dict(nod=22, up=-.022, fwd=.0), lid=dict(shut=.95),
                lid_low=dict(shut=.5),
                belly=dict(flat=.05), tail=dict(nod=12), wing=dict(lift=5, sweep=-10), crest=dict(nod=26))

    def run(t):
        c, on = (t - 12) / 6, bump(10, 14, 33, 37, t)
        feet = {}
        for side, shift in (("L", 0), ("R", .5)):
            p = (c + shift) % 1
            back = -.045 + (.034 - .068 * (p / .6) if p < .6 else -.034 + .068 * soft(.6, 1, p))
            lift = 0 if p < .6 else .020 * math.sin(math.pi * (p - .6) / .4)
            feet["foot__" + side] = dict(fwd=back * on, up=lift * on + toes(14 * on), nod=14 * on,
                                         yaw=-8 if side == "L" else 6)
        w = math.sin(2 * math.pi * c)
        return pose(lean, body=dict(side=.007 * w * on, tilt=-4 * w * on, fwd=.022 + .014 * soft(29, 35, t),
                                    nod=20 + 3 * on),
                    tail=dict(yaw=9 * w * on), **feet)

    check = pose(STAND, body=dict(fwd=.006, nod=-6, up=.006), head=dict(nod=3, tilt=14, yaw=5), crest=dict(nod=-6))
    tap = pose(STAND, body=dict(fwd=.016, nod=9), head=dict(nod=-7, fwd=.020, yaw=-6, tilt=4))
    proud = pose(TALL, head=dict(nod=2, tilt=-8), lid=dict(shut=.3))
    return dict(look_weight=.1, eyes_closed=span((8, 39)), eyes_expression="shut", events=dict(rub=13, peck=56),
                keys=[(0, STAND, ""), (4, pose(STAND, body=dict(nod=-7, fwd=-.010), head=dict(nod=10)), "out"),
                      (10, run(10), "soft")]
                + [(t, run(t), "even") for t in range(11, 38)]
                + [(42, check, "snap"), (51, check, "soft"), (53, pose(check, head=dict(fwd=-.008, tilt=4)), "soft"),
                   (56, tap, "in"),
                   (60, proud, "snap"), (68, proud, "soft"), (75, STAND, "soft")])


def whole(make):
    """The record with the two fields that the manifest wants in every clip."""
    def clip():
        return {"layer": "base", "loop": False, **make()}
    clip.__name__, clip.__doc__ = make.__name__, make.__doc__
    return clip


CLIPS = {c.__name__: whole(c) for c in (
    layer_breath, layer_talk, idle_breath, idle_message, preen, shake, peck, sorting, annoyed, hop_chain,
    hop_last, walk_start, walking, walk_stop, takeoff, flying, land, land_late, turn_180, turn_R180, turn_L90, turn_R90, dodge_L,
    dodge_R,
    stretch, step_back_look, busy_wait, drag_pull, push_book, pull_book)}
