"""The crow at rest: sitting, sleeping, cushion, beanbag, nest, sill."""
from clips_first import sleeping
from rig import BODY, BONES, STAND, pose, turned, vec

DROP = -.046                                 # how far `body` sinks in every seat, the same as in `sleeping`


# ------------------------------------------------------------------------------------------ helpers
def more(p, **bones):
    """The same pose with a little added to some channels ('wing' again means both wings)."""
    add, out = pose(**bones), {k: dict(v) for k, v in p.items()}
    for bone, c in add.items():
        for k, v in c.items():
            out.setdefault(bone, {})[k] = out.get(bone, {}).get(k, 0.0) + v
    return out


def breath(p, k=1.0):
    """The top of a breath."""
    return more(p, belly=dict(size=.040 * k), body=dict(up=.004 * k, nod=-1.5 * k), head=dict(nod=1.2 * k),
                wing=dict(lift=4 * k), tail=dict(nod=3 * k))


def aloft(p, share=1.0, L=(0, 0, 0), R=(0, 0, 0), turn_L=0, turn_R=0):
    """Feet hang on `root`; this takes them along with the body (lying on the back, leaning in the beanbag).

    share 1: rigid with the body; L, R: a kick in the body's own axes (metres); turn: toes down (degrees)."""
    c = p.get("body", {})
    r, t = turned("body", c), vec(c.get("side", 0), c.get("up", 0), c.get("fwd", 0))
    out = {}
    for s, kick, turn in (("L", L, turn_L), ("R", R, turn_R)):
        rest = BONES["foot." + s][1]
        go = (BODY + t + r @ (rest - BODY + vec(kick)) - rest) * share
        out["foot." + s] = dict(side=go[0], up=go[1], fwd=go[2], nod=c.get("nod", 0) * share + turn,
                                yaw=c.get("yaw", 0) * share, tilt=c.get("tilt", 0) * share)
    return pose(p, out)


# ------------------------------------------------------------------------------------------ shared poses
ASLEEP = sleeping()["keys"][0][1]            # what `sleeping` starts and ends in
SHUT = pose(lid=dict(shut=1), lid_low=dict(shut=.5))

SIT = pose(body=dict(up=DROP, nod=-3, tilt=-1.5), belly=dict(size=.02, flat=.08), head=dict(tilt=-5, yaw=4, up=-.008),
           wing=dict(lift=4), tail=dict(nod=-8, yaw=-6), foot__L=dict(yaw=-16, fwd=.018), foot__R=dict(yaw=12, fwd=.046, side=-.004, nod=-10, up=.003))


NEST = pose(body=dict(up=DROP, nod=-6, tilt=3, fwd=-.004), belly=dict(size=.05, flat=.11),
            head=dict(tilt=7, yaw=-6, nod=4, up=-.016, fwd=-.004), wing=dict(lift=8), wing__R=dict(lift=10),
            crest=dict(nod=6), lid=dict(shut=.28), lid_low=dict(shut=.35), tail=dict(nod=-10, yaw=8),
            foot=dict(fwd=.014))

# poured out: chin on the cushion's edge, one wing forgotten beside it
SPILT = pose(SHUT, body=dict(up=DROP, nod=13, tilt=-5, yaw=-4, fwd=-.006), belly=dict(size=.03, flat=.16),
             head=dict(nod=-4, tilt=-16, yaw=-14, up=-.046, fwd=.026), crest=dict(nod=18, tilt=10),
             wing__L=dict(spread=.10, lift=30, sweep=-6), wing__R=dict(lift=16), tail=dict(nod=8, yaw=-10),
             foot__L=dict(fwd=.034, side=.016, yaw=30), foot__R=dict(fwd=.010))


def lean(nod, L=(0, 0, 0), R=(0, 0, 0), turn_L=-22, turn_R=-14, **more_):
    """In the beanbag: leaning back by -nod, feet off the ground."""
    p = pose(body=dict(up=DROP, nod=nod, tilt=-4, yaw=4, fwd=-.012), belly=dict(size=.02, flat=.07),
             head=dict(nod=-.55 * nod, tilt=-5, yaw=3, up=.000, fwd=.006), wing=dict(lift=9), wing__R=dict(lift=7),
             tail=dict(nod=-.9 * nod))
    return aloft(pose(p, **more_), .8, vec(.006, .010, .016) + vec(L), vec(-.004, .010, .004) + vec(R), turn_L, turn_R)


BAG = lean(-27)
SNORE = lean(-46, L=(.016, .004, .014), R=(-.010, .026, .030), turn_L=10, turn_R=26, body=dict(up=DROP, nod=-46, tilt=6, yaw=-5, fwd=-.020),
             head=dict(nod=6, tilt=15, yaw=-10, up=-.008), wing__L=dict(spread=.30, lift=20), wing__R=dict(lift=22), jaw=dict(nod=8),
             crest=dict(nod=14), lid=dict(shut=1), lid_low=dict(shut=.5))


def supine(L=(0, 0, 0), R=(0, 0, 0), turn_L=26, turn_R=40, **more_):
    """On its back across the cushion, belly to the ceiling, face rolled towards the viewer."""
    p = pose(SHUT, body=dict(up=.004, nod=-100, yaw=104, tilt=4, side=.060, fwd=.066), belly=dict(size=.05, flat=-.03),
             head=dict(yaw=-62, nod=4, tilt=4), wing__L=dict(spread=.85, sweep=-20, lift=10), wing__R=dict(lift=5, sweep=4),
             tail=dict(nod=-62), crest=dict(nod=10))
    return aloft(pose(p, **more_), 1, vec(.010, .012, .004) + vec(L), vec(-.004, .026, .010) + vec(R), turn_L, turn_R)


BACK = supine()


# ------------------------------------------------------------------------------------------ sitting
def sit_down():
    """It checks behind itself whether the place is still free, then sits as if it had booked it."""
    check = pose(STAND, head=dict(yaw=64, nod=20, tilt=-12), body=dict(yaw=10, nod=3, side=.004),
                 tail=dict(nod=18, yaw=-14), crest=dict(nod=-8))
    tall = pose(STAND, body=dict(up=.010, nod=-5), belly=dict(flat=-.07), head=dict(nod=2, tilt=3, up=.004),
                wing=dict(lift=16, spread=.06), tail=dict(nod=10), lid=dict(shut=.9))
    plop = pose(SIT, body=dict(up=-.054, nod=4, tilt=0), belly=dict(flat=.20), head=dict(nod=4, up=.002, tilt=-2), wing=dict(lift=24), foot=dict(nod=-30, up=.010, fwd=.040), lid=dict(shut=.35), tail=dict(nod=14))
    spring = pose(SIT, body=dict(up=-.040, nod=-6), belly=dict(flat=.02), wing=dict(lift=12), tail=dict(nod=-4))
    left = pose(SIT, body=dict(tilt=-12, side=.014, up=-.050), tail=dict(yaw=22), head=dict(tilt=7))
    right = pose(SIT, body=dict(tilt=9, side=-.012, up=-.050), tail=dict(yaw=-20), head=dict(tilt=-14))
    return dict(next="sit_idle", keys=[
        (0, STAND, ""), (5, check, "snap"), (15, check, "soft"), (20, tall, "soft"), (25, plop, "in"), (29, spring, "out"),
        (33, left, "soft"), (37, right, "soft"), (42, SIT, "soft"), (48, SIT, "soft")])


def sit_idle():
    """One foot taps by itself. It looks at the foot until the foot stops."""
    up = dict(foot__R=dict(nod=-40, yaw=12, fwd=.054, up=.010))
    down = dict(foot__R=dict(nod=2, yaw=12, fwd=.054, up=0))
    look = pose(SIT, head=dict(yaw=-20, nod=25, tilt=9, fwd=.006), body=dict(nod=2, tilt=3), crest=dict(nod=-8), pupil=dict(nod=3))
    away = pose(SIT, head=dict(yaw=22, nod=-5, tilt=-7), body=dict(yaw=3))
    return dict(loop=True, keys=[
        (0, SIT, ""), (28, breath(SIT), "soft"), (56, SIT, "soft"), (84, breath(SIT), "soft"), (110, SIT, "soft"),
        (115, pose(SIT, **up), "out"), (118, pose(SIT, **down), "in"), (122, pose(SIT, **up), "out"),
        (125, pose(SIT, **down), "in"), (129, pose(SIT, **up), "out"), (133, pose(look, **up), "snap"),
        (146, pose(look, **up), "soft"), (153, pose(look, **down), "soft"), (162, look, "soft"),
        (165, pose(SIT, lid=dict(shut=.9), head=dict(nod=8)), "in"), (169, away, "snap"), (196, breath(away), "soft"),
        (220, away, "soft"), (226, SIT, "soft"), (240, SIT, "soft")])


def stand_up():
    """The seat gets up first, the head follows later; the tail is shaken out."""
    fold = pose(SIT, body=dict(up=-.050, nod=10, fwd=.012), head=dict(nod=-9, tilt=-3), belly=dict(flat=.15),
                wing=dict(lift=12), tail=dict(nod=-14))
    rump = pose(STAND, body=dict(up=-.004, nod=24, fwd=.008), head=dict(nod=-6, up=-.022, tilt=-2), tail=dict(nod=26),
                wing=dict(lift=14), lid=dict(shut=.4))
    tall = pose(STAND, body=dict(up=.010, nod=-6), belly=dict(flat=-.06), head=dict(nod=-2, up=.004), tail=dict(nod=10))
    wag = lambda yaw: pose(STAND, tail=dict(yaw=yaw * 1.5, nod=12), body=dict(yaw=yaw * .45, nod=2), head=dict(yaw=3 - yaw * .45))
    return dict(keys=[
        (0, SIT, ""), (6, fold, "soft"), (12, rump, "out"), (15, rump, "soft"), (20, tall, "soft"), (23, wag(22), "soft"),
        (26, wag(-20), "soft"), (29, wag(10), "soft"), (33, STAND, "soft"), (38, STAND, "soft")])


def fluff_sit():
    """Cold: it pumps itself up in three strokes, and there is a shiver left over."""
    def ball(k):
        return pose(SIT, body=dict(up=DROP + .004 * k, nod=-3 - 2 * k), belly=dict(size=.02 + .085 * k, flat=.08 - .005 * k), tail=dict(nod=-8 + 5 * k),
                    head=dict(up=-.008 - .012 * k, nod=1.5 * k, size=.022 * k, tilt=-5, fwd=.004 * k), wing=dict(lift=4 + 9 * k, size=.02 * k),
                    crest=dict(nod=5 * k, size=.06 * k), lid=dict(shut=.10 * k), lid_low=dict(shut=.20 * k),
                    bag=dict(fwd=.012 * k, side=.006 * k, up=.004 * k))

    big = ball(3)
    shake = lambda s: more(big, body=dict(yaw=5 * s, tilt=2 * s), head=dict(yaw=-4 * s), tail=dict(yaw=9 * s))
    return dict(next="sit_idle", keys=[
        (0, SIT, ""), (4, more(ball(.2), body=dict(up=-.006)), "out"), (9, ball(1), "out"), (13, ball(.8), "soft"),
        (18, ball(2), "out"), (22, ball(1.7), "soft"), (28, ball(3.1), "out"), (38, big, "soft"), (40, shake(1), "soft"),
        (42, shake(-1), "soft"), (44, shake(1), "soft"), (46, shake(-.8), "soft"), (48, shake(.5), "soft"),
        (51, big, "soft"), (66, breath(big, .5), "soft"), (82, ball(.3), "soft"), (90, SIT, "soft"), (96, SIT, "soft")])


# ------------------------------------------------------------------------------------------ sleeping
def sleep_enter():
    """Closing time, floor by floor: crest, lids, beak. One light goes on again."""
    heavy = pose(STAND, lid=dict(shut=.55), lid_low=dict(shut=.2), head=dict(nod=9, tilt=-6, up=-.004), crest=dict(nod=16),
                 body=dict(up=-.004))
    droop = pose(STAND, lid=dict(shut=.92), lid_low=dict(shut=.3), head=dict(nod=24, tilt=-11, yaw=8, up=-.012),
                 crest=dict(nod=20), body=dict(up=-.012, nod=3, tilt=2))
    awake = pose(STAND, head=dict(nod=-7, tilt=3, up=.008), crest=dict(nod=-16), body=dict(up=.004, nod=-3),
                 belly=dict(flat=-.05))
    low = pose(ASLEEP, body=dict(up=-.054, nod=2), belly=dict(flat=.20), head=dict(nod=6, tilt=-4, yaw=4, up=-.006),
               lid=dict(shut=.5), lid_low=dict(shut=.2), wing=dict(lift=14), crest=dict(nod=0))
    puff = pose(ASLEEP, body=dict(up=-.040, nod=-6), belly=dict(size=.10, flat=.03), head=dict(nod=6, tilt=-6, yaw=8, up=-.012),
                wing=dict(lift=12), lid=dict(shut=.60), lid_low=dict(shut=.35), crest=dict(nod=8))
    return dict(next="sleeping", look_keys=[[0, 1], [1.9, 0]], eyes_closed=[[3.5, 4.7]], keys=[
        (0, STAND, ""), (12, heavy, "soft"), (26, droop, "soft"), (30, awake, "snap"), (40, awake, "soft"),
        (44, pose(awake, lid=dict(shut=.45)), "soft"), (51, low, "in"), (60, puff, "out"), (70, puff, "soft"),
        (82, pose(ASLEEP, crest=dict(nod=4)), "soft"), (92, ASLEEP, "soft"), (104, ASLEEP, "soft")])


def sleep_stir():
    """It turns the head over. That side of the pillow is cold, so it turns back."""
    lift = pose(ASLEEP, head=dict(nod=2, yaw=2, tilt=0, up=-.006), belly=dict(size=.09), body=dict(tilt=0, up=-.040), wing=dict(lift=12))
    cold = pose(ASLEEP, head=dict(nod=18, yaw=-22, tilt=15, up=-.022), body=dict(tilt=-4, yaw=-4), crest=dict(tilt=12), belly=dict(flat=.11))
    shiver = lambda s: more(cold, body=dict(yaw=3.5 * s), head=dict(yaw=-5 * s, up=-.003), tail=dict(yaw=9 * s), wing=dict(lift=5))
    warm = pose(ASLEEP, head=dict(nod=21, yaw=12, tilt=-11, up=-.022), body=dict(tilt=5, up=-.050), belly=dict(flat=.13))
    return dict(next="sleeping", look_weight=0, eyes_closed="throughout", keys=[
        (0, ASLEEP, ""), (10, lift, "soft"), (20, cold, "soft"), (33, cold, "soft"), (35, shiver(1), "soft"), (37, shiver(-1), "soft"),
        (39, shiver(1), "soft"), (41, shiver(-.6), "soft"), (48, pose(lift, head=dict(nod=8)), "soft"), (56, warm, "soft"), (68, warm, "soft"),
        (82, ASLEEP, "soft"), (88, ASLEEP, "soft")])


def sleep_mumble():
    """In its dream somebody is being registered: three words, then the stamp."""
    say = lambda k: pose(ASLEEP, jaw=dict(nod=k), head=dict(nod=5 - k * .3, tilt=-9, yaw=10, up=-.012), body=dict(up=-.043))
    lift = pose(ASLEEP, foot__R=dict(up=.040, fwd=.080, nod=-50), body=dict(tilt=-7, up=-.038, nod=-8, side=.006), head=dict(nod=3, tilt=-4, yaw=4),
                belly=dict(size=.07))
    stamp = pose(ASLEEP, foot__R=dict(up=0, fwd=.060, nod=0), body=dict(tilt=6, up=-.054, nod=3), belly=dict(flat=.17),
                 head=dict(nod=24, tilt=-5, yaw=6, up=-.020), wing=dict(lift=5))
    return dict(next="sleeping", look_weight=0, eyes_closed="throughout", keys=[
        (0, ASLEEP, ""), (7, say(0), "soft"), (11, say(26), "out"), (15, say(3), "soft"), (19, say(22), "out"),
        (23, say(3), "soft"), (26, say(16), "out"), (29, say(0), "soft"), (36, lift, "soft"), (40, lift, "soft"),
        (43, stamp, "in"), (58, stamp, "soft"), (74, ASLEEP, "soft"), (80, ASLEEP, "soft")])


def sleep_peek():
    """One eye opens to see who is there. It has seen nothing."""
    slit = pose(lid__R=dict(shut=.93))
    ajar = pose(ASLEEP, slit, lid__L=dict(shut=.55), lid_low__L=dict(shut=.3))
    see = pose(ASLEEP, slit, lid__L=dict(shut=.12), lid_low__L=dict(shut=0), crest=dict(nod=-2), head=dict(nod=13, yaw=10),
               pupil__L=dict(yaw=-3, nod=-3))
    caught = pose(ASLEEP, head=dict(nod=20, yaw=8, tilt=-9, up=-.022), body=dict(tilt=4, up=-.049), belly=dict(flat=.12))
    return dict(next="sleeping", look_weight=0, eyes_closed=[[0, .3], [1.95, 3.6]], keys=[
        (0, ASLEEP, ""), (7, pose(ASLEEP, slit), "soft"), (12, ajar, "soft"), (20, ajar, "soft"), (24, see, "snap"),
        (42, see, "soft"), (46, caught, "snap"), (60, caught, "soft"), (74, ASLEEP, "soft"), (82, ASLEEP, "soft")])


def wake():
    """The head is on duty at once; one eye and the rest of the bird come later."""
    up = pose(ASLEEP, head=dict(nod=-8, tilt=8, yaw=-4, up=.004), crest=dict(nod=-20, tilt=24), lid__L=dict(shut=.10),
              lid_low=dict(shut=0), lid__R=dict(shut=.90), belly=dict(size=.04, flat=.06))
    turn = pose(up, head=dict(nod=-4, tilt=-6, yaw=-34), lid__R=dict(shut=.55))
    both = pose(SIT, head=dict(nod=-2, tilt=4, yaw=6), crest=dict(nod=-12, tilt=18))
    rise = pose(STAND, body=dict(up=.010, nod=-9), belly=dict(flat=-.09), head=dict(nod=-10, up=.006, tilt=6),
                wing__L=dict(spread=.56, lift=-3, sweep=-16), wing__R=dict(lift=14), tail=dict(nod=18, yaw=14),
                lid=dict(shut=1), lid_low=dict(shut=.6), jaw=dict(nod=9), crest=dict(tilt=12))
    calm = pose(STAND, head=dict(tilt=0, yaw=0, nod=-3), crest=dict(tilt=6))
    return dict(look_keys=[[0, 0], [3.0, 1]], eyes_closed=[[0, .28], [2.35, 2.9]], keys=[
        (0, ASLEEP, ""), (5, more(ASLEEP, head=dict(nod=4)), "soft"), (9, up, "snap"), (22, up, "soft"), (26, turn, "snap"),
        (36, turn, "soft"), (39, pose(both, lid=dict(shut=.92)), "in"), (43, both, "snap"), (50, both, "soft"),
        (60, rise, "soft"), (67, rise, "soft"), (74, calm, "soft"), (82, STAND, "soft"), (88, STAND, "soft")])


def yawn():
    """A yawn climbs up in three storeys, escapes, and is nobody's."""
    swallow = pose(STAND, head=dict(nod=10, up=-.006, tilt=-2), lid=dict(shut=.35), jaw=dict(nod=4), crest=dict(nod=8),
                   body=dict(up=-.006))
    first = pose(STAND, body=dict(up=.004, nod=-4), belly=dict(size=.05), head=dict(nod=0, tilt=-6), jaw=dict(nod=12),
                 lid=dict(shut=.5), lid_low=dict(shut=.4), wing=dict(lift=12))
    wide = pose(STAND, body=dict(up=.010, nod=-12), belly=dict(size=.07, flat=-.06), head=dict(nod=-20, tilt=-9, up=.008),
                jaw=dict(nod=36), lid=dict(shut=1), lid_low=dict(shut=.7), wing=dict(lift=22, spread=.06), tail=dict(nod=14),
                crest=dict(nod=-16))
    clack = pose(STAND, body=dict(up=-.010, nod=3), belly=dict(flat=.09), head=dict(nod=8, up=-.010, tilt=-2), lid=dict(shut=.55))
    who = pose(STAND, head=dict(yaw=-44, tilt=6, nod=-4), body=dict(yaw=-5), pupil=dict(yaw=-3), crest=dict(nod=-6))
    return dict(look_weight=.3, eyes_closed=[[1.12, 1.96]], keys=[
        (0, STAND, ""), (8, swallow, "soft"), (16, first, "soft"), (19, first, "soft"), (30, wide, "soft"),
        (43, more(wide, jaw=dict(nod=4), head=dict(nod=-3, tilt=12)), "soft"), (48, clack, "in"), (52, clack, "soft"),
        (56, who, "snap"), (70, who, "soft"), (74, pose(STAND, lid=dict(shut=.9), head=dict(nod=6)), "in"),
        (79, STAND, "snap"), (86, STAND, "soft")])


def eyes_rest():
    """The eyes rest in shifts: one always stays on duty."""
    base = pose(STAND, body=dict(up=-.008, nod=-1), belly=dict(flat=.04), head=dict(nod=3, tilt=-8), crest=dict(nod=6))
    a = pose(base, lid__L=dict(shut=.86), lid_low__L=dict(shut=0), lid__R=dict(shut=.14), head=dict(nod=4, tilt=-13, yaw=6))
    b = pose(base, lid__R=dict(shut=.86), lid_low__R=dict(shut=0), lid__L=dict(shut=.14), head=dict(nod=4, tilt=12, yaw=12))
    return dict(look_weight=.5, keys=[
        (0, STAND, ""), (9, a, "soft"), (22, breath(a), "soft"), (36, a, "soft"), (39, pose(base, lid=dict(shut=.5), head=dict(nod=13)), "soft"), (43, b, "soft"), (56, breath(b), "soft"),
        (70, b, "soft"), (76, pose(base, lid=dict(shut=.5)), "soft"), (84, STAND, "soft"), (90, STAND, "soft")])


# ------------------------------------------------------------------------------------------ weather, sun
def sunbathe():
    """Laid out like washing; when one side is done, it is turned over."""
    def side(s):
        near, far = ("wing__L", "wing__R") if s > 0 else ("wing__R", "wing__L")
        return pose(SIT, body=dict(up=DROP, nod=-4, tilt=-9 * s, yaw=-10 * s, side=-.006 * s),
                    head=dict(nod=-13, tilt=-14 * s, yaw=24 * s, up=-.006), jaw=dict(nod=8), lid=dict(shut=1),
                    lid_low=dict(shut=.7), tail=dict(nod=4, yaw=16 * s), crest=dict(nod=8),
                    **{near: dict(spread=.96, lift=-9 if s > 0 else -8, sweep=4), far: dict(spread=.12, lift=14)})

    left, right = side(1), side(-1)
    shift = pose(SIT, body=dict(up=-.038, nod=3), head=dict(nod=4, tilt=0, yaw=0), wing=dict(spread=.55, lift=24),
                 lid=dict(shut=.70), lid_low=dict(shut=.4), tail=dict(nod=10))
    return dict(look_weight=0, breath_rate=.6, loop=True, eyes_closed=[[0, 4.2], [5.1, 9.45]], eyes_expression="comfy", keys=[
                    (0, left, ""), (34, breath(left), "soft"), (66, left, "soft"), (84, breath(left, .6), "soft"), (100, left, "soft"), (110, shift, "soft"),
                    (122, right, "soft"), (156, breath(right), "soft"), (190, right, "soft"), (208, breath(right, .6), "soft"), (224, right, "soft"),
                    (234, shift, "soft"), (246, left, "soft")])


def rain_watch():
    """It has put its money on one raindrop, and follows it down the pane."""
    at = lambda yaw, nod, tilt=0: pose(SIT, head=dict(yaw=yaw, nod=nod, tilt=tilt, up=-.008 - nod * .0003), pupil=dict(nod=nod * .2),
                                       body=dict(nod=-3 + nod * .10, yaw=yaw * .1), crest=dict(nod=-6))
    lost = pose(at(14, 22, -8), lid=dict(shut=.45), crest=dict(nod=10), body=dict(up=-.050))
    return dict(look_weight=.35, loop=True, keys=[
        (0, at(12, -20, -5), ""), (14, at(12, -20, -5), "soft"), (30, at(13, -9, -5), "soft"), (42, at(13, -9, -6), "soft"),
        (50, at(15, 3, -6), "soft"), (62, at(15, 3, -6), "soft"), (68, at(14, 20, -8), "in"), (74, lost, "soft"),
        (92, breath(lost, .8), "soft"), (96, at(-16, -22, 8), "snap"), (116, at(-16, -22, 8), "soft"),
        (136, at(-15, 2, 7), "soft"), (142, at(-15, 18, 9), "in"), (156, at(-15, 18, 9), "soft"),
        (160, at(12, -20, -5), "snap"), (168, at(12, -20, -5), "soft")])


def snow_watch():
    """A flake rocks down and lands on the beak. It holds its breath. The nose does not."""
    at = lambda yaw, nod, tilt: pose(SIT, head=dict(yaw=yaw, nod=nod, tilt=tilt), pupil=dict(nod=-3), crest=dict(nod=-8),
                                     body=dict(nod=-4 + nod * .1, tilt=-tilt * .2, yaw=yaw * .1), jaw=dict(nod=4))
    here = pose(SIT, head=dict(nod=4, tilt=0, yaw=0, up=-.012, fwd=-.010), pupil__L=dict(yaw=-3, nod=5), pupil__R=dict(yaw=3, nod=5),
                crest=dict(nod=-18), belly=dict(size=-.01, flat=.02), eye=dict(size=.10), body=dict(nod=-9))
    tickle = pose(SIT, head=dict(nod=-14, tilt=-4, yaw=0, up=.004), jaw=dict(nod=14), lid=dict(shut=.66), lid_low=dict(shut=.6), crest=dict(nod=-22),
                  body=dict(nod=-10, up=-.038), belly=dict(size=.09, flat=-.02), wing=dict(lift=16))
    tschi = pose(SIT, head=dict(nod=28, tilt=2, yaw=0, fwd=.014), jaw=dict(nod=20), lid=dict(shut=.95), lid_low=dict(shut=.6), crest=dict(nod=22),
                 body=dict(up=-.054, nod=10), belly=dict(flat=.20), wing=dict(spread=.30, lift=34), tail=dict(nod=24), foot=dict(nod=-26, fwd=.040, up=.008))
    gone = pose(SIT, head=dict(yaw=-30, nod=2, tilt=8), crest=dict(nod=-10), body=dict(yaw=-4))
    return dict(look_weight=.35, loop=True, keys=[
        (0, at(2, -24, 0), ""), (10, at(2, -24, 0), "soft"), (32, at(20, -17, -13), "soft"), (54, at(-16, -10, 12), "soft"),
        (74, at(12, -4, -8), "soft"), (88, at(0, 0, 0), "soft"), (92, here, "snap"), (114, here, "soft"),
        (122, tickle, "soft"), (128, more(tickle, head=dict(nod=-4)), "soft"), (131, tschi, "in"), (137, tschi, "soft"),
        (143, pose(SIT, wing=dict(lift=20, spread=.04)), "soft"), (147, gone, "snap"), (166, gone, "soft"), (172, SIT, "soft"), (196, breath(SIT), "soft"), (216, SIT, "soft"),
        (228, at(2, -24, 0), "soft")])


def curl_up():
    """Folded away: the beak is put into the back like a letter into an envelope."""
    tuck = pose(SHUT, body=dict(up=DROP, nod=-2, tilt=3, yaw=-12), belly=dict(size=.06, flat=.11),
                head=dict(yaw=100, nod=22, tilt=-8, up=-.022, fwd=-.022), crest=dict(nod=16), wing__L=dict(lift=22, spread=.08),
                wing__R=dict(lift=8), tail=dict(nod=-6, yaw=16), foot=dict(fwd=.014))
    full = breath(tuck, 1.2)
    return dict(look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=[(0, tuck, ""), (40, full, "soft"), (48, full, "soft"), (104, tuck, "soft")])


# ------------------------------------------------------------------------------------------ the cushion
def cushion_settle():
    """It kneads the dough, then sits in it."""
    def knead(s):
        foot = dict(up=.044, nod=26, fwd=.012)
        return pose(STAND, body=dict(up=-.006, tilt=12 * s, side=-.018 * s, nod=5, yaw=6 * s), head=dict(nod=22, tilt=-4 * s, yaw=10 * s),
                    tail=dict(yaw=12 * s, nod=8), lid=dict(shut=.25), **{"foot__L" if s > 0 else "foot__R": foot})

    plop = pose(NEST, body=dict(up=-.056, nod=3, tilt=0), belly=dict(size=.03, flat=.21), head=dict(nod=8, up=-.004, tilt=0, yaw=0),
                wing=dict(lift=26), tail=dict(nod=12), lid=dict(shut=.5))
    puff = pose(NEST, body=dict(up=-.038, nod=-8, tilt=4), belly=dict(size=.12, flat=.02), wing=dict(lift=20), head=dict(nod=-3, up=-.008),
                lid=dict(shut=1), lid_low=dict(shut=.7), tail=dict(nod=6), crest=dict(nod=-6))
    wig = lambda s: pose(NEST, body=dict(tilt=5 * s, side=-.006 * s, up=-.050), tail=dict(yaw=16 * s, nod=-4), lid=dict(shut=1), lid_low=dict(shut=.7))
    return dict(next="cushion_idle", eyes_closed=[[1.33, 2.25]], eyes_expression="comfy", keys=[
        (0, STAND, ""), (6, knead(1), "soft"), (12, knead(-1), "soft"), (18, knead(1), "soft"), (22, pose(STAND, body=dict(up=.006)), "soft"),
        (27, plop, "in"), (36, puff, "out"), (41, wig(1), "soft"), (46, wig(-1), "soft"), (51, wig(.6), "soft"),
        (60, NEST, "soft"), (68, NEST, "soft")])


def cushion_idle():
    """It broods. From time to time it lifts one side and checks whether there is anything underneath."""
    look = pose(NEST, body=dict(up=-.034, nod=6, tilt=13, yaw=6, side=-.010), head=dict(nod=27, yaw=40, tilt=-18, up=-.002, fwd=.010), tail=dict(nod=12, yaw=-12),
                wing=dict(lift=10), wing__L=dict(spread=.30, lift=26, sweep=-34), lid=dict(shut=.05), lid_low=dict(shut=0), crest=dict(nod=-6), belly=dict(size=.03, flat=.05))
    deeper = more(look, head=dict(nod=5, yaw=5, up=-.004), body=dict(tilt=2))
    down = pose(NEST, body=dict(up=-.054, nod=-2, tilt=0), belly=dict(size=.05, flat=.19), wing=dict(lift=18), head=dict(nod=2), lid=dict(shut=.5))
    wig = lambda s: pose(NEST, body=dict(tilt=8 * s, side=-.009 * s), tail=dict(yaw=18 * s), lid=dict(shut=.55), lid_low=dict(shut=.5), head=dict(tilt=7 - 5 * s))
    return dict(loop=True, keys=[
        (0, NEST, ""), (30, breath(NEST), "soft"), (60, NEST, "soft"), (90, breath(NEST), "soft"), (118, NEST, "soft"),
        (128, look, "out"), (136, look, "soft"), (141, deeper, "soft"), (148, deeper, "soft"),
        (156, down, "soft"), (162, wig(1), "soft"), (167, wig(-1), "soft"), (175, NEST, "soft"), (204, breath(NEST), "soft"),
        (234, NEST, "soft")])


def cushion_sleep():
    """Poured out. The chin lies on the cushion and rides up and down on the breath."""
    full = more(SPILT, belly=dict(size=.08, flat=-.07), body=dict(up=.009, nod=-4), head=dict(nod=3, up=.005), wing=dict(lift=7), tail=dict(nod=4))
    return dict(look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=[(0, SPILT, ""), (40, full, "soft"), (50, full, "soft"), (108, SPILT, "soft")])


def cushion_belly_roll():
    """It only wanted to scratch its back."""
    arch = pose(NEST, body=dict(up=-.040, nod=-16, tilt=-6), head=dict(nod=-14, tilt=-14), wing=dict(lift=18), lid=dict(shut=.5))
    over = aloft(pose(NEST, body=dict(up=.000, nod=-58, yaw=34, tilt=8, side=.022, fwd=.016), head=dict(nod=16, yaw=-20),
                      wing__L=dict(spread=.7, lift=20), wing__R=dict(spread=.4, lift=30), tail=dict(nod=-34), lid=dict(shut=.2)), .9,
                 L=(.012, .0, .020), R=(-.006, .01, .004))
    rub = lambda s: supine(body=dict(yaw=104 + 9 * s, tilt=4 + 6 * s), turn_L=26 + 20 * s, turn_R=40 - 20 * s, lid=dict(shut=.9))
    return dict(next="cushion_belly_sleep", look_weight=0, eyes_closed=[[1.6, 3.1]], keys=[
        (0, NEST, ""), (9, arch, "soft"), (16, over, "in"), (23, supine(lid=dict(shut=.4)), "out"), (28, rub(1), "soft"), (33, rub(-1), "soft"),
        (38, rub(1), "soft"), (43, rub(-.6), "soft"), (52, BACK, "soft"), (66, BACK, "soft")])


def cushion_belly_sleep():
    """Belly to the ceiling; one foot is still walking somewhere."""
    full = more(BACK, belly=dict(size=.05), body=dict(up=.003))
    step = lambda a, b: supine(L=(0, a, .8 * a), R=(0, b, .8 * b), turn_L=26 - 1500 * a, turn_R=40 - 1500 * b)
    return dict(look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=[
        (0, BACK, ""), (36, full, "soft"), (80, BACK, "soft"), (100, BACK, "soft"), (105, step(.030, 0), "soft"), (110, step(0, .030), "soft"),
        (115, step(.030, 0), "soft"), (121, step(0, .022), "soft"), (128, BACK, "soft"), (160, full, "soft"), (206, BACK, "soft")])


def cushion_belly_rise():
    """A tortoise's problem: one rock too little, one that does it."""
    rock = lambda nod, **k: supine(body=dict(nod=nod), lid=dict(shut=.1), lid_low=dict(shut=0), **k)
    over = aloft(pose(NEST, body=dict(up=-.002, nod=-50, yaw=34, tilt=8, side=.022, fwd=.016), head=dict(nod=26, yaw=-16),
                      wing__L=dict(spread=.5, lift=-10), wing__R=dict(spread=.5, lift=-6), tail=dict(nod=-34), lid=dict(shut=.2)), .8)
    plop = pose(NEST, body=dict(up=-.054, nod=8, tilt=0), belly=dict(flat=.2), head=dict(nod=2), wing=dict(lift=26), lid=dict(shut=.1), crest=dict(nod=-10))
    return dict(next="cushion_idle", look_weight=0, eyes_closed=[[0, .2]], keys=[
        (0, BACK, ""), (5, supine(lid=dict(shut=.6)), "soft"), (9, rock(-82), "soft"), (15, rock(-108, turn_L=-10, turn_R=0), "soft"),
        (20, rock(-70), "in"), (24, over, "soft"), (29, plop, "out"), (35, NEST, "soft"), (44, NEST, "soft")])


def cushion_rise():
    """One wing and one leg are unfolded and put back, then it is available."""
    fold = pose(NEST, body=dict(up=-.052, nod=8), head=dict(nod=-4), belly=dict(flat=.17), wing=dict(lift=14))
    reach = pose(STAND, body=dict(up=.002, nod=14, tilt=7, side=-.010), head=dict(nod=-12, tilt=-8, up=.004), wing__L=dict(spread=.60, lift=-8, sweep=-34),
                 foot__L=dict(fwd=-.060, up=.036, nod=62, side=.040), tail=dict(nod=10, yaw=16), lid=dict(shut=1), lid_low=dict(shut=.6))
    return dict(eyes_closed=[[.42, 1.02]], keys=[
        (0, NEST, ""), (5, fold, "soft"), (14, reach, "out"), (22, reach, "soft"), (28, pose(STAND, body=dict(up=-.006), wing=dict(lift=14)), "soft"),
        (33, STAND, "soft"), (38, STAND, "soft")])


# ------------------------------------------------------------------------------------------ the beanbag
def beanbag_settle():
    """The seat is further down than expected."""
    fall = lean(-16, L=(0, .010, .020), R=(0, .004, .010), body=dict(up=-.012, nod=-16), wing=dict(spread=.5, lift=44, sweep=10), head=dict(nod=2, up=.008),
                eye=dict(size=.08), crest=dict(nod=-18), belly=dict(flat=-.04))
    deep = lean(-36, L=(0, .022, .012), R=(0, .030, .010), body=dict(up=-.066, nod=-36), wing=dict(spread=.35, lift=52), head=dict(nod=26, up=-.014),
                belly=dict(flat=.20), eye=dict(size=.06), crest=dict(nod=-10))
    up = lean(-22, body=dict(up=-.034, nod=-22), wing=dict(spread=.1, lift=22), belly=dict(flat=0), crest=dict(nod=10))
    low = lean(-30, body=dict(up=-.054, nod=-30), wing=dict(lift=18), belly=dict(flat=.13), lid=dict(shut=.4))
    return dict(next="beanbag_idle", keys=[
        (0, STAND, ""), (5, fall, "in"), (10, deep, "out"), (15, up, "soft"), (20, low, "soft"), (26, BAG, "soft"), (36, BAG, "soft")])


def beanbag_idle():
    """It slides down a little with every breath, until it has to be the one who sits up."""
    slid = lambda k: lean(-27 - 12 * k, body=dict(up=DROP - .007 * k, nod=-27 - 12 * k, fwd=-.012 + .026 * k, tilt=-4 - 5 * k, yaw=4 - 5 * k), L=(0, .004 * k, .014 * k),
                          head=dict(nod=15 + 17 * k, tilt=-5 - 4 * k, yaw=3 - 5 * k, up=-.005 * k), lid=dict(shut=.40 * k), lid_low=dict(shut=.3 * k), wing=dict(lift=8 + 5 * k))
    heave = lean(-16, body=dict(up=-.024, nod=-16, fwd=-.022), wing=dict(spread=.34, lift=-8), head=dict(nod=0, tilt=4), belly=dict(flat=-.03), crest=dict(nod=-10))
    wag = dict(turn_L=-40)
    return dict(loop=True, keys=[
        (0, BAG, ""), (30, breath(BAG), "soft"), (56, slid(.35), "soft"), (84, breath(slid(.35)), "soft"), (110, slid(.7), "soft"),
        (136, breath(slid(.7)), "soft"), (160, slid(1.05), "soft"), (168, slid(1.05), "soft"), (175, heave, "out"), (184, lean(-30, **wag), "soft"),
        (192, BAG, "soft"), (220, BAG, "soft")])


def beanbag_back_in():
    """It tips over backwards in stages, like a deckchair."""
    one = lean(-36, head=dict(nod=12, tilt=-4), lid=dict(shut=.4), lid_low=dict(shut=.2), wing=dict(lift=18))
    two = lean(-50, L=(0, .024, .010), turn_L=-10, turn_R=-20, head=dict(nod=-4, tilt=6), wing=dict(lift=28, spread=.15), lid=dict(shut=.75), lid_low=dict(shut=.4), crest=dict(nod=-8))
    return dict(look_weight=0, next="beanbag_sleep", eyes_closed=[[1.3, 2.6]], keys=[
        (0, BAG, ""), (7, breath(BAG, 1.4), "soft"), (12, one, "in"), (18, one, "soft"), (25, two, "in"), (34, SNORE, "soft"), (44, breath(SNORE), "soft"), (58, SNORE, "soft")])


def beanbag_sleep():
    """The beak has been left open. Something small whistles in it."""
    full = more(SNORE, belly=dict(size=.06), body=dict(up=.004, nod=-3), jaw=dict(nod=20), head=dict(nod=-5), wing=dict(lift=5))
    smack = lambda k: more(SNORE, jaw=dict(nod=k))
    return dict(look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=[
        (0, SNORE, ""), (42, full, "soft"), (50, full, "soft"), (92, SNORE, "soft"), (136, full, "soft"), (142, smack(-8), "in"), (146, smack(2), "soft"),
        (150, smack(-8), "soft"), (156, smack(-8), "soft"), (188, SNORE, "soft")])


def beanbag_back_out():
    """Awake, but the beanbag has not let go yet: it rows with its wings."""
    up = lean(-44, head=dict(nod=30, tilt=4, yaw=0), lid=dict(shut=.15), crest=dict(nod=-12, tilt=14))
    row = lambda k, lift: lean(k, wing=dict(spread=.6, lift=lift, sweep=6), head=dict(nod=26, tilt=0), belly=dict(flat=.02), lid=dict(shut=.1), turn_L=-40, turn_R=-30)
    return dict(eyes_closed=[[0, .2]], next="beanbag_idle", keys=[
        (0, SNORE, ""), (6, up, "snap"), (11, up, "soft"), (15, row(-42, 34), "soft"), (19, row(-35, -14), "soft"), (23, row(-34, 30), "soft"),
        (27, row(-24, -18), "soft"), (33, BAG, "soft"), (40, BAG, "soft")])


def beanbag_rise():
    """It pushes off, is out sooner than planned, and meant it that way."""
    press = lean(-40, L=(0, .016, .010), R=(0, .020, .010), body=dict(up=-.056, nod=-40), belly=dict(flat=.17), wing=dict(spread=.35, lift=20), head=dict(nod=28))
    out = pose(STAND, body=dict(up=.020, nod=16, fwd=.010), belly=dict(flat=-.12), head=dict(nod=-12), wing=dict(spread=.6, lift=36), foot=dict(nod=12, up=.010),
               tail=dict(nod=20), crest=dict(nod=-12))
    land = pose(STAND, body=dict(up=-.026, nod=20, fwd=.014), belly=dict(flat=.15), head=dict(nod=-6, fwd=.010), wing=dict(spread=.45, lift=52, sweep=-20), tail=dict(nod=26))
    back = pose(STAND, body=dict(up=.002, nod=-8), head=dict(nod=4), wing=dict(spread=.12, lift=14))
    return dict(keys=[
        (0, BAG, ""), (7, press, "soft"), (12, out, "in"), (17, land, "out"), (21, land, "soft"), (27, back, "soft"), (33, STAND, "soft"), (38, STAND, "soft")])


def beanbag_boing():
    """Three bounces. The last one was the beanbag's."""
    low = lambda k: lean(-30, body=dict(up=DROP - .012 * k, nod=-30), belly=dict(flat=.09 + .07 * k), wing=dict(lift=10), lid_low=dict(shut=.5), turn_L=-30, turn_R=-30)
    high = lambda k: lean(-20, L=(0, .010 * k, .006), R=(0, .004, .010 * k), body=dict(up=DROP + .046 * k, nod=-20), belly=dict(flat=-.07 * k), wing=dict(spread=.45 * k, lift=46 * k),
                          head=dict(nod=4, tilt=-7), jaw=dict(nod=16 * k), lid=dict(shut=.2), lid_low=dict(shut=.75), crest=dict(nod=-14 * k))
    stiff = lean(-25, head=dict(nod=12, tilt=0, yaw=-22), lid=dict(shut=.15))
    return dict(next="beanbag_idle", eyes_expression="comfy", eyes_closed=[[.3, 1.45]], keys=[
        (0, BAG, ""), (4, low(.8), "out"), (9, high(.7), "out"), (14, low(1), "in"), (19, high(1), "out"), (24, low(1.2), "in"), (28, high(.45), "out"),
        (33, low(.5), "in"), (37, stiff, "soft"), (48, stiff, "soft"), (54, BAG, "soft"), (60, BAG, "soft")])


def beanbag_jolt():
    """Somebody has poked the furniture."""
    hit = lean(-14, L=(0, .020, .010), R=(0, .030, 0), body=dict(up=-.022, nod=-14, tilt=8), wing=dict(spread=.55, lift=54), head=dict(nod=-4, up=.012), eye=dict(size=.12),
               crest=dict(nod=-24, size=.15), jaw=dict(nod=12), belly=dict(flat=-.08), turn_L=-40, turn_R=-50)
    stiff = lean(-26, wing=dict(spread=.25, lift=36), head=dict(nod=16, up=-.002), eye=dict(size=.10), crest=dict(nod=-22))
    ask = lean(-22, body=dict(nod=-22, yaw=10, tilt=-8), head=dict(yaw=26, nod=33, tilt=-16), wing=dict(lift=4), lid=dict(shut=.12), crest=dict(nod=-6))
    return dict(next="beanbag_idle", keys=[
        (0, BAG, ""), (3, hit, "snap"), (8, stiff, "soft"), (24, stiff, "soft"), (29, ask, "snap"), (46, ask, "soft"), (50, pose(BAG, lid=dict(shut=.9)), "in"),
        (56, BAG, "soft"), (64, BAG, "soft")])


# ------------------------------------------------------------------------------------------ the nest moves house
def flap(k, phase, run=0.0, **more_):
    """A loaded wingbeat: phase 1 wings high and the body sagging, -1 wings down and the body hauled up.

    run -1..1: the feet run along underneath, to help."""
    p = pose(body=dict(up=.016 - .014 * phase, nod=-21, fwd=-.010), belly=dict(flat=-.08 + .03 * phase), head=dict(nod=30, up=-.012, fwd=.010),
             wing=dict(spread=1, lift=16 + 42 * phase * k, sweep=14), wing_flex1=dict(curl=-11 * phase), wing_flex2=dict(curl=-16 * phase), tail=dict(nod=2 + 10 * phase, yaw=0),
             foot__L=dict(nod=18 - 34 * run, up=.026 + .012 * abs(run), fwd=.006 + .040 * run), foot__R=dict(nod=18 + 34 * run, up=.026 + .012 * abs(run), fwd=.006 - .040 * run),
             jaw=dict(nod=9), lid=dict(shut=.28), crest=dict(nod=12))
    return pose(p, **more_)


def carry_liftoff():
    """It takes the whole house by the hem. The house does not want to."""
    bow = pose(STAND, body=dict(up=-.008, nod=24, fwd=.010), head=dict(nod=22, fwd=.010, up=-.020), jaw=dict(nod=26), tail=dict(nod=20), wing=dict(lift=10))
    bite = pose(bow, jaw=dict(nod=9), head=dict(nod=24, fwd=.014, up=-.018), lid=dict(shut=.4))
    tug = lambda k: pose(STAND, body=dict(up=-.020 - .006 * k, nod=8 - 20 * k, fwd=-.012 - .022 * k, tilt=4 * k), head=dict(nod=20 + 8 * k, fwd=.020, up=-.014), jaw=dict(nod=9),
                         lid=dict(shut=.40 + .25 * k, slant=8), tail=dict(nod=6 - 16 * k, yaw=10 * k), wing=dict(spread=.2 + .3 * k, lift=18 + 14 * k), belly=dict(flat=.06 + .05 * k),
                         foot__L=dict(fwd=.018, yaw=-14), foot__R=dict(fwd=.010, yaw=8))
    crouch = pose(STAND, body=dict(up=-.032, nod=2, fwd=-.010), belly=dict(flat=.15), head=dict(nod=18), jaw=dict(nod=9), wing=dict(spread=.9, lift=58, sweep=10), lid=dict(shut=.4), tail=dict(nod=-8))
    return dict(next="nest_carry_fly", fade_out=.17, look_weight=0, events=dict(grab=13, wing_flap=[36, 45]), keys=[
        (0, STAND, ""), (8, bow, "soft"), (12, bite, "snap"), (14, bite, "soft"), (19, tug(.6), "out"), (22, tug(.2), "soft"), (27, tug(1), "out"),
        (32, crouch, "soft"), (36, flap(1, -1, .6), "in"), (40, flap(1, 1, -1), "soft"), (45, flap(1, -1, 1), "soft"), (49, flap(1, 1, -1), "soft")])


def nest_carry_fly():
    """Removal day. The feet run along underneath, to help."""
    tip = lambda s: dict(body=dict(up=.010, nod=-21, fwd=-.010, tilt=5 * s), tail=dict(yaw=14 * s, nod=8))
    return dict(loop=True, look_weight=0, events=dict(wing_flap=[5, 14]), keys=[
        (0, flap(1, 1, -1), ""), (5, flap(1, -1, 1), "soft"), (9, flap(1, 1, -1, **tip(1)), "soft"), (14, flap(1, -1, 1, **tip(-1)), "soft"), (17, flap(.5, .8, -1, **tip(-1)), "soft"),
        (20, flap(.5, -.8, 1), "soft"), (24, flap(1, 1, -1), "soft")])


def nest_drop_settle():
    """Down it goes. One pat, so that it stays."""
    land = pose(STAND, body=dict(up=-.022, nod=6), belly=dict(flat=.12), head=dict(nod=22, fwd=.008), jaw=dict(nod=9), wing=dict(spread=.5, lift=48), tail=dict(nod=16), lid=dict(shut=.35))
    bow = pose(STAND, body=dict(up=-.009, nod=24, fwd=.008), head=dict(nod=24, fwd=.012, up=-.014), jaw=dict(nod=9), wing=dict(spread=.1, lift=16), tail=dict(nod=22))
    free = pose(bow, jaw=dict(nod=24), head=dict(nod=18, fwd=.004, up=-.008))
    look = pose(STAND, head=dict(nod=20, tilt=-14, yaw=6), body=dict(nod=4), crest=dict(nod=-8))
    lift = pose(look, foot__R=dict(up=.060, fwd=.040, nod=-26), body=dict(tilt=-10, side=.016, nod=0, up=.006), head=dict(nod=24, tilt=-4, yaw=-8), wing__L=dict(lift=14), wing__R=dict(spread=.25, lift=34))
    pat = pose(look, foot__R=dict(up=0, fwd=.034, nod=0), body=dict(tilt=5, up=-.014, nod=7, side=-.006), belly=dict(flat=.06), head=dict(nod=26, tilt=-2, yaw=-8))
    return dict(look_weight=.2, events=dict(drop=11, foot_down=28), keys=[
        (0, flap(.7, .6), ""), (4, land, "in"), (9, bow, "soft"), (12, free, "snap"), (18, look, "soft"), (21, look, "soft"), (25, lift, "soft"), (28, pat, "in"),
        (33, pat, "soft"), (40, STAND, "soft"), (46, STAND, "soft")])


# ------------------------------------------------------------------------------------------ the sill
SILL = pose(SIT, body=dict(up=DROP, nod=-1, tilt=1.5), head=dict(tilt=4, yaw=-3, nod=-2, up=-.006), tail=dict(nod=-4, yaw=8), crest=dict(nod=-3))


def sill_sit_in():
    """It dusts the sill with its tail. The head has nothing to do with that."""
    wipe = lambda s: pose(STAND, body=dict(up=-.020, nod=-9, yaw=20 * s, tilt=3 * s, fwd=-.008), belly=dict(flat=.05), head=dict(yaw=3 - 20 * s, nod=7, tilt=-2), tail=dict(yaw=34 * s, nod=-6),
                          wing=dict(lift=12), lid=dict(shut=.30), lid_low=dict(shut=.2))
    plop = pose(SILL, body=dict(up=-.054, nod=2), belly=dict(flat=.19), wing=dict(lift=20), tail=dict(nod=12), lid=dict(shut=.45), foot=dict(fwd=.030, nod=-20, up=.006))
    return dict(next="sill_view", keys=[
        (0, STAND, ""), (4, wipe(1), "soft"), (8, wipe(-1), "soft"), (12, wipe(.9), "soft"), (16, plop, "in"), (20, pose(SILL, body=dict(up=-.040, nod=-3)), "out"),
        (25, SILL, "soft"), (31, SILL, "soft")])


def sill_view():
    """It leans towards the outside until the beak meets the pane. That was on purpose."""
    lean_ = lambda k: pose(SILL, body=dict(up=DROP + .022 * k, nod=-1 + 20 * k, fwd=.010 * k), head=dict(nod=-2 - 21 * k, tilt=4 - 3 * k, fwd=.026 * k, up=-.004), tail=dict(nod=-4 + 24 * k),
                           crest=dict(nod=-3 - 9 * k), eye=dict(size=.03 * k))
    tok = pose(SILL, body=dict(up=DROP, nod=-8, fwd=-.008), head=dict(nod=5, tilt=-4, up=-.014, fwd=-.018), lid=dict(shut=.92), crest=dict(nod=10), belly=dict(flat=.05))
    proper = pose(SILL, head=dict(nod=-6, tilt=-3, yaw=9))
    return dict(look_weight=.6, loop=True, keys=[
        (0, SILL, ""), (30, breath(SILL), "soft"), (60, SILL, "soft"), (88, lean_(.4), "soft"), (104, lean_(.45), "soft"), (126, lean_(.8), "soft"), (138, lean_(.85), "soft"),
        (148, lean_(1.08), "in"), (150, more(lean_(1.05), belly=dict(flat=.03), head=dict(up=-.004)), "out"), (157, tok, "out"), (161, tok, "soft"), (166, proper, "snap"), (194, breath(proper), "soft"), (222, proper, "soft"), (234, SILL, "soft"), (246, SILL, "soft")])


def sill_sip():
    """A thimbleful, sent down with the head thrown back; then it gives the cup a mark."""
    dip = pose(SILL, body=dict(up=-.042, nod=10, fwd=.004), head=dict(nod=26, fwd=.012, up=-.004, tilt=0), jaw=dict(nod=8), tail=dict(nod=14), lid=dict(shut=.35))
    back = pose(SILL, body=dict(up=-.042, nod=-10), head=dict(nod=-34, tilt=3, up=.004), jaw=dict(nod=6), lid=dict(shut=1), lid_low=dict(shut=.5), crest=dict(nod=-8))
    gulp = lambda k: more(back, head=dict(nod=4 * k), jaw=dict(nod=8 * k - 4), belly=dict(size=.02 * k))
    nod = pose(SILL, head=dict(nod=13, tilt=0), lid=dict(shut=.5), lid_low=dict(shut=.55), body=dict(up=-.050))
    return dict(look_weight=.2, next="sill_view", events=dict(sip=13), eyes_closed=[[.86, 1.5]], keys=[
        (0, SILL, ""), (8, dip, "soft"), (11, more(dip, head=dict(nod=3)), "soft"), (14, dip, "soft"), (22, back, "soft"), (25, gulp(1), "soft"), (28, gulp(0), "soft"), (31, gulp(1), "soft"),
        (34, gulp(0), "soft"), (41, nod, "soft"), (46, nod, "soft"), (52, SILL, "soft"), (59, SILL, "soft")])


CLIPS = {f.__name__: f for f in (
    sit_down, sit_idle, stand_up, sleep_enter, sleep_stir, sleep_mumble, sleep_peek, wake, sunbathe, rain_watch, snow_watch, fluff_sit, curl_up, yawn,
    cushion_settle, cushion_idle, cushion_sleep, cushion_belly_roll, cushion_belly_sleep, cushion_belly_rise, cushion_rise,
    beanbag_settle, beanbag_idle, beanbag_back_in, beanbag_sleep, beanbag_back_out, beanbag_rise, beanbag_boing, beanbag_jolt,
    nest_carry_fly, nest_drop_settle, carry_liftoff, sill_sit_in, sill_view, sill_sip, eyes_rest)}
