"""The crow at rest: sitting, sleeping, cushion, beanbag, nest, sill."""
import math

from clips_first import sleeping
from rig import BODY, BONES, SIT, STAND, at_you, glances, pose, rot, stay, turned, vec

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

NEST = pose(body=dict(up=DROP, nod=-6, tilt=3, fwd=-.004), belly=dict(size=.10, flat=.16),
            head=dict(tilt=7, yaw=-6, nod=4, up=-.038, fwd=-.004), wing=dict(lift=8), wing__R=dict(lift=10),
            crest=dict(nod=6), lid=dict(shut=.28), lid_low=dict(shut=.35), tail=dict(nod=-10, yaw=8),
            foot=dict(fwd=.014))

# on the sill, in profile to the player, with the pane at its left: beak, crest and tail against the light
SILL = pose(SIT, body=dict(tilt=1.5), head=dict(tilt=3, nod=-4), tail=dict(nod=22, yaw=6), crest=dict(nod=-3))

# poured out: chin on the cushion's edge, one wing forgotten beside it
# poured out: cheek on the cushion's edge, so that the room sees it sleep
SPILT = pose(SHUT, body=dict(up=DROP, nod=10, tilt=-10, yaw=8, side=.010, fwd=-.006), belly=dict(size=.05, flat=.16),
             head=dict(nod=-9, tilt=-32, yaw=32, up=-.054, fwd=.011, side=.021), crest=dict(nod=18, tilt=-6),
             wing__L=dict(lift=10), wing__R=dict(lift=8), tail=dict(nod=8, yaw=-10),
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


def supine(k=1.0, nod=0.0, yaw=0.0, tilt=0.0, L=(0, 0, 0), R=(0, 0, 0), turn_L=26, turn_R=40, **more_):
    """On its back across the cushion: head to the left, belly and face rolled to the player, one wing behind its head.

    k: how far over it has got; nod, yaw, tilt: rolling about from there; L, R: a kick in the body's own axes; turn: toes down."""
    turn = dict(nod=-48 * k + nod, yaw=43 * k + yaw, tilt=90 * k + tilt)
    r = turned("body", turn)
    go = r @ BODY - BODY + vec(.125, .165, -.115) * k
    feet = {}
    for s, kick, toes in (("L", L, turn_L), ("R", R, turn_R)):
        rest = BONES["foot." + s][1]
        at, m = BODY + go + r @ (rest - BODY + vec(.004, .012, .008) + vec(kick)) - rest, r @ rot((1, 0, 0), toes)
        feet["foot." + s] = dict(side=at[0], up=at[1], fwd=at[2], nod=math.degrees(math.asin(-m[1, 2])),
                                 yaw=math.degrees(math.atan2(m[0, 2], m[2, 2])), tilt=math.degrees(math.atan2(m[1, 0], m[1, 1])))
    return pose(pose(SHUT, feet, body=dict(side=go[0], up=go[1], fwd=go[2], **turn), belly=dict(size=.05, flat=-.03), head=dict(yaw=-40 * k),
                     wing__L=dict(spread=k, lift=62 * k), wing__R=dict(sweep=-20 * k), tail=dict(nod=-50 * k), crest=dict(nod=10)), **more_)


BACK = supine()


# ------------------------------------------------------------------------------------------ sitting
def sit_down():
    """Fluffs up, lets itself down into that, and shuffles until the ground fits."""
    fluff = pose(STAND, body=dict(up=.008, nod=-5), belly=dict(size=.11, flat=-.02), head=dict(nod=-4, up=-.008), wing=dict(lift=18),
                 tail=dict(nod=8), lid=dict(shut=.3))
    down = pose(SIT, body=dict(up=-.052, nod=2, tilt=0), belly=dict(size=.10, flat=.25), head=dict(nod=3, up=-.034), wing=dict(lift=20),
                tail=dict(nod=8), lid=dict(shut=.6))
    rock = lambda s, k: pose(SIT, body=dict(tilt=-11 * s * k, side=.012 * s * k, up=-.046), tail=dict(yaw=22 * s * k), head=dict(tilt=7 * s * k),
                             wing=dict(lift=9))
    return dict(pose="sits", next="sit_idle", keys=[
        (0, STAND, ""), (3, fluff, "out"), (9, down, "in"), (13, rock(1, 1), "out"), (17, rock(-1, .8), "soft"), (22, SIT, "soft")])


def sit_idle():
    """A bun with a beak. One foot taps by itself and is looked at until it stops; the rest is breathing, and sinking in."""
    up = dict(foot__R=dict(nod=-40, yaw=12, fwd=.070, up=.012))
    down = dict(foot__R=dict(nod=2, yaw=12, fwd=.070, up=0))
    look = pose(SIT, head=dict(yaw=-20, nod=25, tilt=9, fwd=.006), body=dict(nod=2, tilt=3), crest=dict(nod=-8), pupil=dict(nod=3))
    you = at_you(SIT, nod=-6, tilt=-9)
    away = pose(SIT, head=dict(yaw=-26, nod=-4, tilt=7), body=dict(yaw=-4))
    heavy = pose(SIT, head=dict(yaw=10, nod=15, tilt=-12, up=-.048), lid=dict(shut=.5), lid_low=dict(shut=.3), crest=dict(nod=14))
    nest = lambda s: pose(SIT, body=dict(tilt=7 * s, side=-.008 * s, up=-.042), tail=dict(yaw=20 * s), wing=dict(lift=7), head=dict(tilt=-4 * s))
    keys = stay(
        breath,
        (SIT, 5, (5, pose(SIT, **up), "out"), (8, pose(SIT, **down), "in"), (12, pose(SIT, **up), "out"), (15, pose(SIT, **down), "in"),
         (19, pose(SIT, **up), "out"), (23, pose(look, **up), "snap"), (40, pose(look, **up), "soft"), (48, pose(look, **down), "soft"), (60, look, "soft"),
         (64, you, "snap")),
        (you, 1, (4, SIT, "snap")),
        (SIT, 2, (4, away, "snap")),
        (away, 2, (9, heavy, "soft")),
        (heavy, 1, (16, more(heavy, head=dict(nod=9, up=-.004)), "soft"), (20, pose(SIT, head=dict(nod=-8, up=-.020), crest=dict(nod=-16)), "snap"), (32, SIT, "soft")),
        (SIT, 1, (6, nest(1), "soft"), (12, nest(-1), "soft"), (18, nest(.7), "soft"), (26, SIT, "soft")))
    return dict(pose="sits", loop=True, inserts=["@wag"], insert_every=[25, 80], look_keys=glances(keys), keys=keys)


def sit_shuffle():
    """Goes round without getting up: left cheek, right cheek, left cheek. The head has been there for some time."""
    rock = lambda s, k: pose(SIT, body=dict(tilt=-13 * s * k, side=.012 * s * k, up=-.040), tail=dict(yaw=20 * s * k), head=dict(tilt=9 * s * k - 5),
                             wing=dict(lift=14, spread=.06))
    return dict(pose="sits", next="sit_idle", look_weight=.6, keys=[
        (0, SIT, ""), (3, rock(1, 1), "out"), (7, rock(-1, 1), "soft"), (11, rock(1, 1), "soft"), (15, rock(-1, .8), "soft"), (20, SIT, "soft")])


def stand_up():
    """The seat gets up first; the head stays where it was and only then comes along. The tail is shaken out."""
    fold = pose(SIT, body=dict(up=-.050, nod=7, fwd=.010), head=dict(nod=-7, tilt=-3, up=-.030), belly=dict(flat=.24), wing=dict(lift=12), tail=dict(nod=-12))
    rump = pose(STAND, body=dict(up=-.006, nod=20, fwd=.008), head=dict(nod=-12, up=-.022, tilt=-2), tail=dict(nod=24), wing=dict(lift=14))
    tall = pose(STAND, body=dict(up=.012, nod=-7), belly=dict(flat=-.07), head=dict(nod=-2, up=.006), tail=dict(nod=10, yaw=26), wing=dict(lift=12))
    return dict(pose="rises", keys=[
        (0, SIT, ""), (4, fold, "out"), (9, rump, "soft"), (13, tall, "out"), (16, pose(tall, body=dict(up=.004, nod=-2), tail=dict(yaw=-28)), "soft"),
        (19, pose(STAND, tail=dict(yaw=10)), "soft"), (22, STAND, "soft")])


def fluff_sit():
    """Cold: it pumps itself up in three strokes, and there is a shiver left over."""
    def ball(k):
        return pose(SIT, body=dict(up=DROP + .004 * k, nod=-3 - 2 * k), belly=dict(size=.02 + .085 * k, flat=.08 - .005 * k), tail=dict(nod=-8 + 5 * k),
                    head=dict(up=-.008 - .012 * k, nod=1.5 * k, size=.022 * k, tilt=-5, fwd=.004 * k), wing=dict(lift=4 + 9 * k, size=.02 * k),
                    crest=dict(nod=5 * k, size=.06 * k), lid=dict(shut=.10 * k), lid_low=dict(shut=.20 * k),
                    bag=dict(fwd=.012 * k, side=.006 * k, up=.004 * k))

    big = ball(3)
    shake = lambda s: more(big, body=dict(yaw=5 * s, tilt=2 * s), head=dict(yaw=-4 * s), tail=dict(yaw=9 * s))
    return dict(pose="sits", next="sit_idle", keys=[
        (0, SIT, ""), (4, more(ball(.2), body=dict(up=-.006)), "out"), (9, ball(1), "out"), (13, ball(.8), "soft"),
        (18, ball(2), "out"), (22, ball(1.7), "soft"), (28, ball(3.1), "out"), (38, big, "soft"), (40, shake(1), "soft"),
        (42, shake(-1), "soft"), (44, shake(1), "soft"), (46, shake(-.8), "soft"), (48, shake(.5), "soft"),
        (51, big, "soft"), (66, breath(big, .5), "soft"), (82, ball(.3), "soft"), (90, SIT, "soft"), (96, SIT, "soft")])


def sit_yawn():
    """The yawn lifts it half off its seat. It sinks back a little lower than before."""
    rise = pose(SIT, body=dict(up=-.034, nod=-8), belly=dict(size=.08, flat=.06), head=dict(nod=-6, tilt=-6, up=-.030), jaw=dict(nod=12),
                lid=dict(shut=.5), lid_low=dict(shut=.4), wing=dict(lift=14))
    wide = pose(rise, body=dict(up=-.024, nod=-14), head=dict(nod=-24, tilt=-9, up=-.020), jaw=dict(nod=36), lid=dict(shut=1), lid_low=dict(shut=.7),
                wing=dict(lift=28, spread=.10), tail=dict(nod=16), crest=dict(nod=-16))
    low = pose(SIT, body=dict(up=-.052, nod=2), belly=dict(size=.12, flat=.22), head=dict(nod=9, tilt=-8, up=-.048), lid=dict(shut=.6), lid_low=dict(shut=.3),
               crest=dict(nod=10))
    return dict(pose="sits", next="sit_idle", look_weight=.2, keys=[
        (0, SIT, ""), (8, more(SIT, head=dict(nod=8), jaw=dict(nod=4)), "soft"), (17, rise, "soft"), (20, rise, "soft"), (32, wide, "soft"),
        (46, more(wide, jaw=dict(nod=-4), head=dict(tilt=14)), "soft"), (52, low, "in"), (70, breath(low, .6), "soft"), (86, low, "soft"), (96, SIT, "soft")])


def sit_stretch():
    """One wing has fallen asleep. It is unrolled, shaken out at the tip and put away where it was."""
    out = lambda k: pose(SIT, body=dict(up=-.040, tilt=-9 * k, yaw=-4 * k), head=dict(tilt=8 * k, yaw=22 * k, nod=-5 * k), wing__L=dict(spread=k, lift=8 + 14 * k, sweep=-12 * k),
                         wing__R=dict(lift=10), tail=dict(yaw=24 * k, nod=14 * k), lid=dict(shut=.35 * k))
    tip = lambda s: more(out(1), wing__L=dict(lift=7 * s), wing_flex2__L=dict(lift=12 * s))
    return dict(pose="sits", next="sit_idle", look_weight=.1, keys=[
        (0, SIT, ""), (6, more(SIT, body=dict(tilt=5), wing=dict(lift=8)), "soft"), (20, out(1), "out"), (34, more(out(1), body=dict(tilt=-2)), "soft"), (37, tip(1), "soft"),
        (40, tip(-1), "soft"), (43, tip(1), "soft"), (46, tip(-.6), "soft"), (52, out(1), "soft"), (66, pose(SIT, wing=dict(lift=12)), "soft"), (72, SIT, "soft")])


def back_at_you(s):
    """Whoever sits behind it is still there: only the head comes round, shuts both eyes for them, slowly, and goes back to the view."""
    hear = pose(SILL, head=dict(yaw=22 * s, nod=-7), crest=dict(nod=-16))
    you = pose(SILL, body=dict(yaw=24 * s, tilt=-3 * s), head=dict(yaw=122 * s, nod=-9, tilt=7 * s, up=-.034), tail=dict(yaw=-24 * s), crest=dict(nod=-12), pupil=dict(yaw=4 * s))
    fond = more(you, head=dict(tilt=-14 * s, nod=4))
    glad = pose(SILL, belly=dict(size=.15, flat=.12), wing=dict(lift=14), head=dict(up=-.046, nod=2), crest=dict(nod=6))
    return dict(pose="sits", next="sill_view", look_weight=0, keys=[
        (0, SILL, ""), (5, hear, "snap"), (13, hear, "soft"), (20, you, "out"), (38, you, "soft"), (44, pose(you, lid=dict(shut=1), lid_low=dict(shut=.4)), "soft"),
        (52, pose(fond, lid=dict(shut=1), lid_low=dict(shut=.4)), "soft"), (58, fond, "soft"), (84, fond, "soft"), (91, SILL, "out"), (99, glad, "out"), (104, more(glad, tail=dict(yaw=18)), "soft"),
        (109, more(glad, tail=dict(yaw=-18)), "soft"), (122, SILL, "soft")])


def sill_back_L():
    return back_at_you(1)


def sill_back_R():
    return back_at_you(-1)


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
    return dict(pose="nods_off", next="sleeping", look_keys=[[0, 1], [1.9, 0]], eyes_closed=[[3.5, 4.7]], keys=[
        (0, STAND, ""), (12, heavy, "soft"), (26, droop, "soft"), (30, awake, "snap"), (40, awake, "soft"),
        (44, pose(awake, lid=dict(shut=.45)), "soft"), (51, low, "in"), (60, puff, "out"), (70, puff, "soft"),
        (82, pose(ASLEEP, crest=dict(nod=4)), "soft"), (92, ASLEEP, "soft"), (104, ASLEEP, "soft")])


def sleep_stir():
    """It turns the head over. That side of the pillow is cold, so it turns back."""
    lift = pose(ASLEEP, head=dict(nod=2, yaw=2, tilt=0, up=-.006), belly=dict(size=.09), body=dict(tilt=0, up=-.040), wing=dict(lift=12))
    cold = pose(ASLEEP, head=dict(nod=18, yaw=-22, tilt=15, up=-.022), body=dict(tilt=-4, yaw=-4), crest=dict(tilt=12), belly=dict(flat=.11))
    shiver = lambda s: more(cold, body=dict(yaw=3.5 * s), head=dict(yaw=-5 * s, up=-.003), tail=dict(yaw=9 * s), wing=dict(lift=5))
    warm = pose(ASLEEP, head=dict(nod=21, yaw=12, tilt=-11, up=-.022), body=dict(tilt=5, up=-.050), belly=dict(flat=.13))
    return dict(pose="sleeps", next="sleeping", look_weight=0, eyes_closed="throughout", keys=[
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
    return dict(pose="sleeps", next="sleeping", look_weight=0, eyes_closed="throughout", keys=[
        (0, ASLEEP, ""), (7, say(0), "soft"), (11, say(26), "out"), (15, say(3), "soft"), (19, say(22), "out"),
        (23, say(3), "soft"), (26, say(16), "out"), (29, say(0), "soft"), (36, lift, "soft"), (40, lift, "soft"),
        (43, stamp, "in"), (58, stamp, "soft"), (74, ASLEEP, "soft"), (80, ASLEEP, "soft")])


def sleep_peek():
    """One eye opens to see who is there, then the other, in case they are on that side. Neither has seen anything."""
    def ajar(side, k, **more_):
        """k: how far the eye on that side is open; the other one stays shut."""
        other = dict(L="R", R="L")[side]
        return pose(ASLEEP, {"lid." + other: dict(shut=.93), "lid." + side: dict(shut=1 - .88 * k), "lid_low." + side: dict(shut=.5 * (1 - k))}, **more_)
    see = ajar("L", 1, crest=dict(nod=-2), head=dict(nod=13, yaw=10), pupil__L=dict(yaw=-3, nod=-3))
    also = ajar("R", 1, crest=dict(nod=-2), head=dict(nod=13, yaw=2, tilt=-6), pupil__R=dict(yaw=3, nod=-3))
    caught = pose(ASLEEP, head=dict(nod=20, yaw=8, tilt=-9, up=-.034), body=dict(tilt=4, up=-.049), belly=dict(flat=.16))
    return dict(pose="sleeps", next="sleeping", look_weight=0, eyes_closed=[[0, .3], [2.4, 3.9]], eyes_expression="shut", keys=[
        (0, ASLEEP, ""), (7, ajar("L", 0), "soft"), (12, ajar("L", .5), "soft"), (20, ajar("L", .5), "soft"), (24, see, "snap"),
        (37, see, "soft"), (41, also, "snap"), (53, also, "soft"), (57, caught, "snap"), (70, caught, "soft"), (82, ASLEEP, "soft"), (88, ASLEEP, "soft")])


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
    return dict(pose="rises", look_keys=[[0, 0], [3.0, 1]], eyes_closed=[[0, .28], [2.35, 2.9]], keys=[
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
    """Only rests its eyes. Sinks, tips, is gone; catches itself, and was awake throughout."""
    heavy = pose(STAND, body=dict(up=-.010, nod=2), belly=dict(flat=.05), head=dict(nod=7, tilt=-7), crest=dict(nod=10), lid=dict(shut=.55))
    shut = pose(heavy, SHUT, body=dict(up=-.018), head=dict(nod=11, tilt=-9, up=-.010))
    gone = pose(shut, body=dict(up=-.034, nod=8, tilt=5, side=.006), belly=dict(size=.04, flat=.14), head=dict(nod=27, tilt=-17, yaw=12, up=-.026),
                crest=dict(nod=24), wing=dict(lift=3))
    caught = pose(STAND, body=dict(up=.014, nod=-8), belly=dict(flat=-.08), head=dict(nod=-6, up=.010, tilt=4), crest=dict(nod=-18, size=.2),
                  wing=dict(lift=20, spread=.05), eye=dict(size=.06), tail=dict(nod=14))
    return dict(look_weight=.2, keys=[
        (0, STAND, ""), (10, heavy, "soft"), (17, shut, "soft"), (34, breath(shut), "soft"), (62, gone, "in"), (70, more(gone, head=dict(nod=3)), "soft"),
        (73, caught, "snap"), (80, caught, "soft"), (84, at_you(nod=-3), "snap"), (98, at_you(nod=-3), "soft"), (106, STAND, "soft")])


# ------------------------------------------------------------------------------------------ weather, sun
def sunbathe():
    """Laid out like washing; when one side is done, it is turned over. Now and then the sun is looked up, with one eye."""
    def side(s):
        near, far = ("wing__L", "wing__R") if s > 0 else ("wing__R", "wing__L")
        return pose(SIT, body=dict(nod=-6, tilt=-9 * s, yaw=-10 * s, side=-.006 * s),
                    head=dict(nod=-15, tilt=-14 * s, yaw=24 * s, up=-.030), jaw=dict(nod=8), lid=dict(shut=1),
                    lid_low=dict(shut=.7), tail=dict(nod=4, yaw=16 * s), crest=dict(nod=8),
                    **{near: dict(spread=1, lift=24, sweep=4), far: dict(spread=.12, lift=14)})

    left, right = side(1), side(-1)
    shift = pose(SIT, body=dict(up=-.036, nod=3), head=dict(nod=4, tilt=0, yaw=0, up=-.030), wing=dict(spread=.55, lift=30),
                 lid=dict(shut=1), lid_low=dict(shut=.5), tail=dict(nod=10))
    sigh = lambda p: more(p, belly=dict(size=-.03, flat=.03), head=dict(nod=6, up=-.008), jaw=dict(nod=6))
    toes = lambda p, k: more(p, foot__L=dict(nod=-34 * k, up=.012 * k, fwd=.036 * k))
    tips = lambda p, k: more(p, wing_flex1=dict(curl=-14 * k), wing_flex2=dict(curl=-20 * k))
    return dict(pose="sits", look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", eyes_expression="comfy", keys=stay(
        breath,
        (left, 2, (14, more(left, belly=dict(size=.06), body=dict(up=.006)), "soft"), (24, sigh(left), "soft"), (46, left, "soft")),
        (left, 2, (8, tips(left, 1), "soft"), (13, tips(left, -.3), "soft"), (18, tips(left, .7), "soft"), (26, left, "soft")),
        (left, 1, (12, shift, "soft"), (24, right, "soft")),
        (right, 3, (8, toes(right, 1), "soft"), (20, toes(right, .8), "soft"), (27, right, "soft")),
        (right, 2, (14, more(right, belly=dict(size=.06)), "soft"), (24, sigh(right), "soft"), (44, right, "soft")),
        (right, 1, (12, shift, "soft"), (24, left, "soft"))))


def rain_watch():
    """It has put its money on one raindrop, and goes all the way down the pane with it. The second one is faster."""
    def at(k, yaw=24):
        """k 1: the drop is at the top, 0: at the bottom of the pane."""
        return pose(SILL, body=dict(up=-.046 + .020 * k, nod=7 - 16 * k), belly=dict(flat=.17 - .12 * k), crest=dict(nod=8 - 18 * k),
                    head=dict(yaw=yaw, nod=19 - 43 * k, tilt=3, up=-.042 + .034 * k), tail=dict(nod=30 - 24 * k))

    lost = pose(at(0), lid=dict(shut=.45), crest=dict(nod=16), head=dict(tilt=-9, nod=24))
    won = pose(SILL, body=dict(up=-.030, nod=-8), belly=dict(size=.14), head=dict(nod=-10, up=-.020), crest=dict(nod=-16, size=.3), tail=dict(nod=36))
    wag = lambda s: pose(won, tail=dict(yaw=26 * s))
    return dict(pose="sits", look_weight=.1, loop=True, keys=stay(
        breath,
        (SILL, 2, (5, at(1), "snap"), (24, at(.97), "soft"), (40, at(.68), "soft"), (58, at(.66), "soft"), (70, at(.42), "soft"), (96, at(.40), "soft"),
         (105, at(.02), "in"), (112, lost, "soft")),
        (lost, 1),
        (SILL, 3, (5, at(1, 10), "snap"), (16, at(.95, 10), "soft"), (38, at(.05, 14), "soft"), (43, won, "snap"), (49, wag(1), "soft"), (56, wag(-1), "soft"),
         (63, wag(.8), "soft"), (72, won, "soft")),
        (SILL, 2, (4, pose(SILL, head=dict(yaw=32, tilt=6)), "snap"), (50, pose(SILL, head=dict(yaw=32, tilt=4)), "soft"), (54, SILL, "snap"))))


def snow_watch():
    """A flake rocks down and lands on the beak. It holds its breath. The nose does not."""
    at = lambda yaw, nod, tilt, high=0.0: pose(SILL, head=dict(yaw=4 + yaw, nod=nod, tilt=tilt, up=-.042 + .030 * high), crest=dict(nod=-8), jaw=dict(nod=4),
                                               body=dict(nod=-4 - 8 * high, tilt=-tilt * .2, yaw=yaw * .1, up=-.046 + .014 * high))
    here = pose(SILL, head=dict(nod=2, tilt=0, up=-.030, fwd=-.010), pupil__L=dict(yaw=-3, nod=5), pupil__R=dict(yaw=3, nod=5),
                crest=dict(nod=-18, size=.2), belly=dict(size=.06, flat=.08), eye=dict(size=.10), body=dict(nod=-9))
    tickle = pose(SILL, head=dict(nod=-20, up=-.010), jaw=dict(nod=14), lid=dict(shut=.66), lid_low=dict(shut=.6), crest=dict(nod=-22),
                  body=dict(nod=-12, up=-.036), belly=dict(size=.14, flat=.02), wing=dict(lift=16))
    tschi = pose(SILL, head=dict(nod=26, fwd=.010, up=-.030), jaw=dict(nod=20), lid=dict(shut=.95), lid_low=dict(shut=.6), crest=dict(nod=22),
                 body=dict(up=-.036, nod=9), belly=dict(flat=.16), wing=dict(spread=.30, lift=34), tail=dict(nod=44))
    gone = pose(SILL, head=dict(yaw=38, nod=8, tilt=-8), crest=dict(nod=-10))
    return dict(pose="sits", look_weight=.1, loop=True, keys=stay(
        breath,
        (SILL, 3, (5, at(0, -26, 0, 1), "snap"), (14, at(0, -26, 0, 1), "soft"), (36, at(18, -18, -12, .8), "soft"), (60, at(-16, -11, 11, .5), "soft"),
         (82, at(12, -5, -8, .2), "soft"), (97, at(0, 0, 0), "soft"), (101, here, "snap"), (124, here, "soft"), (133, tickle, "soft"),
         (140, more(tickle, head=dict(nod=-5)), "soft"), (143, tschi, "in"), (149, tschi, "soft"), (156, pose(SILL, wing=dict(lift=20, spread=.04)), "soft"),
         (160, gone, "snap"), (184, gone, "soft"), (188, SILL, "snap")),
        (SILL, 2, (4, at(10, -22, -6, .7), "snap"), (70, at(-4, 4, 4), "soft"), (74, SILL, "soft")),
        (SILL, 2, (10, pose(SILL, belly=dict(size=.17, flat=.10), head=dict(up=-.050), wing=dict(lift=14)), "soft"),
         (40, pose(SILL, belly=dict(size=.16, flat=.10), head=dict(up=-.050), wing=dict(lift=13)), "soft"), (52, SILL, "soft"))))


def curl_up():
    """Folded away: the beak is put into the back like a letter into an envelope. Once it is sealed again."""
    tuck = pose(SHUT, body=dict(up=DROP, nod=-2, tilt=3, yaw=-12), belly=dict(size=.09, flat=.14),
                head=dict(yaw=100, nod=22, tilt=-8, up=-.026, fwd=-.022), crest=dict(nod=16), wing__L=dict(lift=22, spread=.08),
                wing__R=dict(lift=8), tail=dict(nod=-6, yaw=16), foot=dict(fwd=.014))
    seal = lambda k: more(tuck, head=dict(nod=-9 * k, yaw=-8 * k, up=.010 * k), wing__L=dict(lift=12 * k), body=dict(up=.004 * k))
    deep = lambda p, k: breath(p, 1.3 * k)
    return dict(pose="sits", soft=True, look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=stay(
        deep, (tuck, 4, (14, seal(1), "soft"), (22, seal(-.4), "soft"), (34, tuck, "soft")),
        (tuck, 3, (16, more(tuck, belly=dict(size=.07), body=dict(up=.006)), "soft"), (30, more(tuck, belly=dict(size=-.02, flat=.03)), "soft"), (52, tuck, "soft"))))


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
    return dict(pose="sits", rise="cushion_rise", soft=True, next="cushion_idle", eyes_closed=[[1.33, 2.25]], eyes_expression="comfy", keys=[
        (0, STAND, ""), (6, knead(1), "soft"), (12, knead(-1), "soft"), (18, knead(1), "soft"), (22, pose(STAND, body=dict(up=.006)), "soft"),
        (27, plop, "in"), (36, puff, "out"), (41, wig(1), "soft"), (46, wig(-1), "soft"), (51, wig(.6), "soft"),
        (60, NEST, "soft"), (68, NEST, "soft")])


def cushion_idle():
    """It broods. From time to time it lifts one side and checks whether there is anything underneath."""
    look = pose(NEST, body=dict(up=-.034, nod=6, tilt=13, yaw=6, side=-.010), head=dict(nod=27, yaw=40, tilt=-18, up=-.002, fwd=.010), tail=dict(nod=12, yaw=-12),
                wing=dict(lift=10), wing__L=dict(spread=.30, lift=26, sweep=-34), lid=dict(shut=.05), lid_low=dict(shut=0), crest=dict(nod=-6), belly=dict(size=.03, flat=.05))
    deeper = more(look, head=dict(nod=5, yaw=5, up=-.004), body=dict(tilt=2))
    down = pose(NEST, body=dict(up=-.050, nod=-2, tilt=0), belly=dict(size=.09, flat=.22), wing=dict(lift=18), head=dict(nod=2), lid=dict(shut=.5))
    wig = lambda s: pose(NEST, body=dict(tilt=8 * s, side=-.009 * s), tail=dict(yaw=18 * s), lid=dict(shut=.55), lid_low=dict(shut=.5), head=dict(tilt=7 - 5 * s))
    out = pose(NEST, head=dict(yaw=-34, tilt=-6, nod=-4), lid=dict(shut=.1), lid_low=dict(shut=.1), crest=dict(nod=-6))
    you = at_you(NEST, nod=-7, tilt=8, lid=dict(shut=.1))
    heavy = pose(NEST, lid=dict(shut=.6), head=dict(nod=14, tilt=13, up=-.044), crest=dict(nod=16))
    puff = pose(NEST, belly=dict(size=.19, flat=.08), wing=dict(lift=22), head=dict(up=-.046), crest=dict(size=.15))
    keys = stay(
        breath,
        (NEST, 3, (10, look, "out"), (18, look, "soft"), (23, deeper, "soft"), (32, deeper, "soft"), (40, down, "soft"), (46, wig(1), "soft"), (52, wig(-1), "soft"), (60, NEST, "soft")),
        (NEST, 2, (4, out, "snap")),
        (out, 2, (4, you, "snap")),
        (you, 1, (4, NEST, "snap")),
        (NEST, 1, (14, heavy, "soft")),
        (heavy, 2, (18, more(heavy, head=dict(nod=10)), "in"), (21, pose(NEST, lid=dict(shut=0), head=dict(nod=-6, up=-.016), crest=dict(nod=-16)), "snap"), (36, NEST, "soft")),
        (NEST, 2, (9, puff, "out"), (14, more(puff, body=dict(yaw=6), tail=dict(yaw=14)), "soft"), (18, more(puff, body=dict(yaw=-6), tail=dict(yaw=-14)), "soft"),
         (22, puff, "soft"), (50, NEST, "soft")))
    return dict(pose="sits", rise="cushion_rise", soft=True, loop=True, inserts=["@wag", "@peek"], insert_every=[20, 60], look_keys=glances(keys), keys=keys)


def cushion_sleep():
    """Poured out. The cheek slides off the edge and is put back in its sleep; somebody is told something; a foot runs after it."""
    deep = lambda p, k: more(p, belly=dict(size=.08 * k, flat=-.07 * k), body=dict(up=.009 * k, nod=-4 * k), head=dict(nod=3 * k, up=.005 * k), wing=dict(lift=7 * k), tail=dict(nod=4 * k))
    slid = more(SPILT, head=dict(nod=12, tilt=-8, up=-.010, side=.010), crest=dict(tilt=-12))
    up = more(SPILT, head=dict(nod=-6, tilt=34, yaw=-6, up=.034, side=-.016), body=dict(up=.012, tilt=8), belly=dict(size=.04), wing=dict(lift=14))
    say = lambda k: more(SPILT, jaw=dict(nod=k), head=dict(nod=-4 - k * .4, tilt=6, up=.008), body=dict(up=.004))
    ball = more(SPILT, belly=dict(size=.08, flat=-.10), body=dict(up=.014, nod=-6), wing=dict(lift=22), head=dict(up=.006), tail=dict(nod=12))
    walk = lambda a: more(ball, foot__L=dict(fwd=.034 * a, nod=-34 * a, up=.024 * abs(a)), body=dict(tilt=3 * a))
    return dict(pose="sleeps", rise="cushion_rise", peek="cushion_peek", soft=True, look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=stay(
        deep,
        (SPILT, 4, (30, slid, "in"), (48, slid, "soft"), (54, up, "out"), (66, up, "soft"), (78, SPILT, "soft")),
        (SPILT, 2, (5, say(18), "out"), (9, say(2), "soft"), (13, say(22), "out"), (17, say(2), "soft"), (25, say(2), "soft"), (29, say(14), "out"), (34, say(0), "soft")),
        (SPILT, 3, (14, ball, "soft"), (20, walk(1), "soft"), (25, walk(-.6), "soft"), (30, walk(.9), "soft"), (35, walk(-.3), "soft"), (58, SPILT, "soft")),
        (SPILT, 2)))


def cushion_peek():
    """Somebody is there. One eye has a look; the rest of it has seen nothing, and digs itself in."""
    def ajar(k, **more_):
        return pose(SPILT, lid__L=dict(shut=1 - .86 * k), lid_low__L=dict(shut=.5 * (1 - k)), lid__R=dict(shut=.93), **more_)
    lift = lambda k: dict(head=dict(nod=-12 - 26 * k, tilt=-26 + 6 * k, yaw=36, up=-.054 + .026 * k, fwd=.011, side=.021), crest=dict(nod=18 - 26 * k, tilt=-6))
    see = ajar(1, pupil__L=dict(nod=-3), **lift(1))
    down = more(SPILT, body=dict(up=-.006), belly=dict(flat=.05), head=dict(nod=6, up=-.004), wing=dict(lift=9), tail=dict(yaw=14))
    return dict(pose="sleeps", rise="cushion_rise", soft=True, look_weight=0, next="cushion_sleep", eyes_closed=[[0, .35], [4.0, 5.6]], eyes_expression="shut", keys=[
        (0, SPILT, ""), (8, ajar(0, **lift(.3)), "soft"), (16, ajar(.35, **lift(.5)), "soft"), (28, ajar(.35, **lift(.5)), "soft"), (32, see, "snap"),
        (56, see, "soft"), (60, pose(see, lid__L=dict(shut=.9)), "in"), (63, see, "out"), (84, see, "soft"), (96, ajar(0, **lift(.4)), "soft"), (104, down, "soft"),
        (112, pose(down, tail=dict(yaw=-22)), "soft"), (126, SPILT, "soft")])


def cushion_belly_roll():
    """It only wanted to scratch its back."""
    arch = pose(NEST, body=dict(up=-.034, nod=-12, tilt=-9), head=dict(nod=-10, tilt=-14), wing=dict(lift=18), lid=dict(shut=.5))
    over = supine(.5, lid=dict(shut=.2), wing__L=dict(spread=.5, lift=40))
    rub = lambda s: supine(yaw=7 * s, tilt=6 * s, nod=4 * s, turn_L=26 + 20 * s, turn_R=40 - 20 * s, wing__L=dict(lift=62 + 10 * s))
    return dict(side="left", pose="nods_off", rise="cushion_rise", leave_by="cushion_belly_rise", soft=True, next="cushion_belly_sleep", look_weight=0, eyes_closed=[[.9, 3.1]], eyes_expression="comfy", keys=[
        (0, NEST, ""), (9, arch, "soft"), (15, over, "in"), (21, supine(nod=-10, wing__L=dict(lift=20)), "out"), (27, rub(1), "soft"), (32, rub(-1), "soft"),
        (37, rub(1), "soft"), (42, rub(-.6), "soft"), (52, BACK, "soft"), (66, BACK, "soft")])


def cushion_belly_sleep():
    """Belly to the ceiling; one foot is still walking somewhere. The wing slides off the pillow and is put back."""
    deep = lambda p, k: more(p, belly=dict(size=.05 * k), wing__L=dict(lift=6 * k), head=dict(tilt=-3 * k))
    step = lambda a, b: supine(L=(0, a, .8 * a), R=(0, b, .8 * b), turn_L=26 - 1500 * a, turn_R=40 - 1500 * b)
    slid = supine(wing__L=dict(lift=22), head=dict(yaw=-40, tilt=8))
    return dict(side="left", pose="sleeps", rise="cushion_rise", leave_by="cushion_belly_rise", peek="cushion_belly_peek", soft=True, look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=stay(
        deep,
        (BACK, 3, (5, step(.030, 0), "soft"), (10, step(0, .030), "soft"), (15, step(.030, 0), "soft"), (21, step(0, .022), "soft"), (28, BACK, "soft")),
        (BACK, 2, (24, slid, "in")), (slid, 2, (14, BACK, "soft")),
        (BACK, 2, (6, more(BACK, jaw=dict(nod=13)), "soft"), (10, BACK, "soft"), (14, more(BACK, jaw=dict(nod=10)), "soft"), (20, BACK, "soft"))))


def cushion_belly_peek():
    """Upside down, that is you as well. One foot waves, since it is up there anyway."""
    ajar = lambda k: dict(lid__L=dict(shut=1 - .86 * k), lid_low__L=dict(shut=.5 * (1 - k)), lid__R=dict(shut=.93))
    see = lambda a=0, **k: supine(L=(0, a, .8 * a), turn_L=26 - 1500 * a, nod=4, yaw=5, **ajar(1), **k)
    return dict(side="left", pose="sleeps", rise="cushion_rise", leave_by="cushion_belly_rise", soft=True, look_weight=0, next="cushion_belly_sleep",
                eyes_closed=[[0, .4], [3.1, 4]], eyes_expression="shut", keys=[
        (0, BACK, ""), (10, pose(BACK, **ajar(.3)), "soft"), (15, see(), "snap"), (34, see(), "soft"), (39, see(.026), "soft"), (44, see(), "soft"),
        (49, see(.026), "soft"), (55, see(), "soft"), (62, see(), "soft"), (74, pose(BACK, **ajar(.2)), "soft"), (90, BACK, "soft")])


def cushion_belly_rise():
    """A tortoise's problem: one rock too little, one that does it."""
    awake = dict(lid=dict(shut=.1), lid_low=dict(shut=0))
    rock = lambda nod, **k: supine(nod=nod, wing__L=dict(spread=.5, lift=40), **awake, **k)
    plop = pose(NEST, body=dict(up=-.050, nod=8, tilt=0), belly=dict(flat=.25), head=dict(nod=2), wing=dict(lift=26), lid=dict(shut=.1), crest=dict(nod=-10))
    return dict(pose="rises", soft=True, next="cushion_idle", look_weight=0, eyes_closed=[[0, .2]], keys=[
        (0, BACK, ""), (5, supine(lid=dict(shut=.6)), "soft"), (9, rock(16), "soft"), (15, rock(-14, turn_L=-10, turn_R=0), "soft"),
        (20, rock(30), "in"), (24, supine(.45, **awake), "soft"), (29, plop, "out"), (35, NEST, "soft"), (44, NEST, "soft")])


def cushion_rise():
    """One wing and one leg are unfolded and put back, then it is available."""
    fold = pose(NEST, body=dict(up=-.052, nod=8), head=dict(nod=-4), belly=dict(flat=.17), wing=dict(lift=14))
    reach = pose(STAND, body=dict(up=.002, nod=14, tilt=7, side=-.010), head=dict(nod=-12, tilt=-8, up=.004), wing__L=dict(spread=.60, lift=-8, sweep=-34),
                 foot__L=dict(fwd=-.060, up=.036, nod=62, side=.040), tail=dict(nod=10, yaw=16), lid=dict(shut=1), lid_low=dict(shut=.6))
    return dict(pose="rises", eyes_closed=[[.42, 1.02]], keys=[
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
    return dict(pose="sits", rise="beanbag_rise", soft=True, next="beanbag_idle", keys=[
        (0, STAND, ""), (5, fall, "in"), (10, deep, "out"), (15, up, "soft"), (20, low, "soft"), (26, BAG, "soft"), (36, BAG, "soft")])


def beanbag_idle():
    """It slides down a little with every few breaths, until it has to be the one who sits up. One foot hears a tune."""
    slid = lambda k: lean(-27 - 12 * k, body=dict(up=DROP - .007 * k, nod=-27 - 12 * k, fwd=-.012 + .026 * k, tilt=-4 - 5 * k, yaw=4 - 5 * k), L=(0, .004 * k, .014 * k),
                          head=dict(nod=15 + 17 * k, tilt=-5 - 4 * k, yaw=3 - 5 * k, up=-.005 * k), lid=dict(shut=.40 * k), lid_low=dict(shut=.3 * k), wing=dict(lift=8 + 5 * k))
    heave = lean(-16, body=dict(up=-.024, nod=-16, fwd=-.022), wing=dict(spread=.34, lift=-8), head=dict(nod=0, tilt=4), belly=dict(flat=-.03), crest=dict(nod=-10))
    tune = lambda k, p=BAG: more(p, foot__L=dict(nod=-34 * k, up=.014 * k), head=dict(nod=4 * k, tilt=-2 * k))
    bob = [(6 * i + 3 * (i > 3), tune(i % 2), "soft") for i in range(1, 9)]                # five bars, one beat left out
    ceiling = pose(BAG, head=dict(nod=-14, yaw=16, tilt=-12), crest=dict(nod=-6))
    keys = stay(
        breath,
        (BAG, 2, *bob),
        (slid(.35), 2, (4, pose(slid(.35), head=dict(yaw=30, nod=14, tilt=-12)), "snap"), (48, pose(slid(.35), head=dict(yaw=30, nod=16, tilt=-10)), "soft"), (52, slid(.35), "snap")),
        (slid(.7), 3),
        (slid(1.05), 1, (8, slid(1.08), "soft"), (15, heave, "out"), (24, lean(-30, turn_L=-40), "soft"), (32, BAG, "soft")),
        (BAG, 1, (5, ceiling, "snap")),
        (ceiling, 2, (5, BAG, "snap")))
    return dict(pose="sits", rise="beanbag_rise", soft=True, loop=True, inserts=["@wag", "@peek"], insert_every=[20, 60], look_keys=glances(keys), keys=keys)


def beanbag_back_in():
    """It tips over backwards in stages, like a deckchair."""
    one = lean(-36, head=dict(nod=12, tilt=-4), lid=dict(shut=.4), lid_low=dict(shut=.2), wing=dict(lift=18))
    two = lean(-50, L=(0, .024, .010), turn_L=-10, turn_R=-20, head=dict(nod=-4, tilt=6), wing=dict(lift=28, spread=.15), lid=dict(shut=.75), lid_low=dict(shut=.4), crest=dict(nod=-8))
    return dict(pose="sits", rise="beanbag_back_out", soft=True, look_weight=0, next="beanbag_sleep", eyes_closed=[[1.3, 2.6]], keys=[
        (0, BAG, ""), (7, breath(BAG, 1.4), "soft"), (12, one, "in"), (18, one, "soft"), (25, two, "in"), (34, SNORE, "soft"), (44, breath(SNORE), "soft"), (58, SNORE, "soft")])


def beanbag_sleep():
    """The beak has been left open. Something small whistles in it; now and then it is shut, and comes open again."""
    deep = lambda p, k: more(p, belly=dict(size=.06 * k), body=dict(up=.004 * k, nod=-3 * k), jaw=dict(nod=20 * k), head=dict(nod=-5 * k), wing=dict(lift=5 * k))
    smack = lambda k: more(SNORE, jaw=dict(nod=k))
    roll = more(SNORE, body=dict(tilt=-9, yaw=7), head=dict(tilt=-16, yaw=12), wing__L=dict(lift=10))
    kick = more(SNORE, foot__R=dict(up=.018, fwd=.020, nod=-30))
    return dict(pose="sits", rise="beanbag_back_out", peek="beanbag_peek", soft=True, look_weight=0, breath_rate=.6, loop=True, eyes_closed="throughout", keys=stay(
        deep,
        (SNORE, 3, (6, smack(-8), "in"), (10, smack(2), "soft"), (14, smack(-8), "soft"), (44, smack(-8), "soft"), (70, SNORE, "soft")),
        (SNORE, 2, (18, roll, "soft")),
        (roll, 3, (20, SNORE, "soft")),
        (SNORE, 1, (5, kick, "out"), (10, SNORE, "soft"), (14, kick, "out"), (22, SNORE, "soft"))))


def beanbag_peek():
    """One eye comes up behind its own belly. Only you. It goes under again."""
    ajar = lambda k: dict(lid__L=dict(shut=1 - .86 * k), lid_low__L=dict(shut=.5 * (1 - k)), lid__R=dict(shut=.93))
    up = lambda k: more(SNORE, head=dict(nod=20 * k, yaw=9 * k, tilt=-7 * k, up=.006 * k), jaw=dict(nod=-8), crest=dict(nod=-14 * k))
    see = pose(up(1), **ajar(1))
    return dict(pose="sits", rise="beanbag_back_out", soft=True, look_weight=0, next="beanbag_sleep", eyes_closed=[[0, .35], [2.7, 3.75]], eyes_expression="shut", keys=[
        (0, SNORE, ""), (8, pose(up(.3), **ajar(.2)), "soft"), (13, see, "snap"), (40, see, "soft"), (44, pose(see, lid__L=dict(shut=.9)), "in"), (47, see, "out"),
        (58, see, "soft"), (66, pose(up(.4), **ajar(.2)), "soft"), (84, SNORE, "soft")])


def beanbag_back_out():
    """Awake, but the beanbag has not let go yet: it rows with its wings."""
    up = lean(-44, head=dict(nod=30, tilt=4, yaw=0), lid=dict(shut=.15), crest=dict(nod=-12, tilt=14))
    row = lambda k, lift: lean(k, wing=dict(spread=.6, lift=lift, sweep=6), head=dict(nod=26, tilt=0), belly=dict(flat=.02), lid=dict(shut=.1), turn_L=-40, turn_R=-30)
    return dict(pose="rises", soft=True, eyes_closed=[[0, .2]], next="beanbag_idle", keys=[
        (0, SNORE, ""), (6, up, "snap"), (11, up, "soft"), (15, row(-42, 34), "soft"), (19, row(-35, -14), "soft"), (23, row(-34, 30), "soft"),
        (27, row(-24, -18), "soft"), (33, BAG, "soft"), (40, BAG, "soft")])


def beanbag_rise():
    """It pushes off, is out sooner than planned, and meant it that way."""
    press = lean(-40, L=(0, .016, .010), R=(0, .020, .010), body=dict(up=-.056, nod=-40), belly=dict(flat=.17), wing=dict(spread=.35, lift=20), head=dict(nod=28))
    out = pose(STAND, body=dict(up=.020, nod=16, fwd=.010), belly=dict(flat=-.12), head=dict(nod=-12), wing=dict(spread=.6, lift=36), foot=dict(nod=12, up=.010),
               tail=dict(nod=20), crest=dict(nod=-12))
    land = pose(STAND, body=dict(up=-.026, nod=20, fwd=.014), belly=dict(flat=.15), head=dict(nod=-6, fwd=.010), wing=dict(spread=.45, lift=52, sweep=-20), tail=dict(nod=26))
    back = pose(STAND, body=dict(up=.002, nod=-8), head=dict(nod=4), wing=dict(spread=.12, lift=14))
    return dict(pose="rises", soft=True, keys=[
        (0, BAG, ""), (7, press, "soft"), (12, out, "in"), (17, land, "out"), (21, land, "soft"), (27, back, "soft"), (33, STAND, "soft"), (38, STAND, "soft")])


def beanbag_boing():
    """Three bounces. The last one was the beanbag's."""
    low = lambda k: lean(-30, body=dict(up=DROP - .012 * k, nod=-30), belly=dict(flat=.09 + .07 * k), wing=dict(lift=10), lid_low=dict(shut=.5), turn_L=-30, turn_R=-30)
    high = lambda k: lean(-20, L=(0, .010 * k, .006), R=(0, .004, .010 * k), body=dict(up=DROP + .046 * k, nod=-20), belly=dict(flat=-.07 * k), wing=dict(spread=.45 * k, lift=46 * k),
                          head=dict(nod=4, tilt=-7), jaw=dict(nod=16 * k), lid=dict(shut=.2), lid_low=dict(shut=.75), crest=dict(nod=-14 * k))
    stiff = lean(-25, head=dict(nod=12, tilt=0, yaw=-22), lid=dict(shut=.15))
    return dict(pose="sits", rise="beanbag_rise", soft=True, next="beanbag_idle", eyes_expression="comfy", eyes_closed=[[.3, 1.45]], keys=[
        (0, BAG, ""), (4, low(.8), "out"), (9, high(.7), "out"), (14, low(1), "in"), (19, high(1), "out"), (24, low(1.2), "in"), (28, high(.45), "out"),
        (33, low(.5), "in"), (37, stiff, "soft"), (48, stiff, "soft"), (54, BAG, "soft"), (60, BAG, "soft")])


def beanbag_jolt():
    """Somebody has poked the furniture."""
    hit = lean(-14, L=(0, .020, .010), R=(0, .030, 0), body=dict(up=-.022, nod=-14, tilt=8), wing=dict(spread=.55, lift=54), head=dict(nod=-4, up=.012), eye=dict(size=.12),
               crest=dict(nod=-24, size=.15), jaw=dict(nod=12), belly=dict(flat=-.08), turn_L=-40, turn_R=-50)
    stiff = lean(-26, wing=dict(spread=.25, lift=36), head=dict(nod=16, up=-.002), eye=dict(size=.10), crest=dict(nod=-22))
    ask = lean(-22, body=dict(nod=-22, yaw=10, tilt=-8), head=dict(yaw=26, nod=33, tilt=-16), wing=dict(lift=4), lid=dict(shut=.12), crest=dict(nod=-6))
    return dict(pose="sits", rise="beanbag_rise", soft=True, next="beanbag_idle", keys=[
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
def sill_sit_in():
    """It dusts the sill with its tail. The head has nothing to do with that."""
    wipe = lambda s: pose(STAND, body=dict(up=-.020, nod=-9, yaw=20 * s, tilt=3 * s, fwd=-.008), belly=dict(flat=.05), head=dict(yaw=3 - 20 * s, nod=7, tilt=-2),
                          tail=dict(yaw=34 * s, nod=-6), wing=dict(lift=12), lid=dict(shut=.30), lid_low=dict(shut=.2))
    plop = pose(SILL, body=dict(up=-.050, nod=2), belly=dict(flat=.23), wing=dict(lift=20), tail=dict(nod=12), lid=dict(shut=.45))
    return dict(pose="sits", next="sill_view", keys=[
        (0, STAND, ""), (4, wipe(1), "soft"), (8, wipe(-1), "soft"), (12, wipe(.9), "soft"),
        (16, plop, "in"), (20, pose(SILL, body=dict(up=-.038, nod=-3), belly=dict(flat=.08)), "out"), (25, SILL, "soft"), (31, SILL, "soft")])


def sill_view():
    """Sits with the whole view. Its tail says something about it, once, slowly. It leans out until the beak meets the pane."""
    far = pose(SILL, head=dict(yaw=28, nod=-7, tilt=5), body=dict(yaw=6))
    sky = pose(SILL, head=dict(yaw=-2, nod=-24, tilt=-8, up=-.026), body=dict(nod=-8), crest=dict(nod=-10))
    wag = lambda s, p=SILL: pose(p, tail=dict(yaw=6 + 30 * s, nod=30), body=dict(tilt=1.5 - 2 * s))
    lean_ = lambda k: pose(SILL, body=dict(up=DROP + .024 * k, nod=-3 + 19 * k), head=dict(yaw=4 + 20 * k, nod=-4 - 18 * k, fwd=.026 * k, up=-.042 + .034 * k),
                           tail=dict(nod=22 + 20 * k), belly=dict(flat=.17 - .08 * k), crest=dict(nod=-3 - 9 * k))
    tok = pose(SILL, body=dict(nod=-10), head=dict(yaw=22, nod=5, up=-.050, fwd=-.018), lid=dict(shut=.92), crest=dict(nod=14), wing=dict(lift=12))
    preen = lambda k: pose(SILL, body=dict(yaw=6, tilt=-4), head=dict(yaw=-74, nod=24 + 7 * k, tilt=10, up=-.030), wing__R=dict(lift=18 + 6 * k, spread=.10),
                           jaw=dict(nod=8 * k), lid=dict(shut=.35))
    return dict(pose="sits", look_weight=.6, loop=True, inserts=["@wag", "@peek"], insert_every=[25, 80], keys=stay(
        breath,
        (SILL, 3, (12, wag(1), "soft"), (28, wag(-1), "soft"), (44, wag(.7), "soft"), (60, SILL, "soft")),
        (SILL, 2, (4, far, "snap")),
        (far, 3, (4, sky, "snap"), (50, breath(sky), "soft"), (84, sky, "soft"), (88, SILL, "snap")),
        (SILL, 2, (26, lean_(.4), "soft"), (44, lean_(.45), "soft"), (66, lean_(.85), "soft"), (80, lean_(.88), "soft"), (90, lean_(1.08), "in"), (93, lean_(1.02), "out"),
         (99, tok, "out"), (105, tok, "soft"), (110, SILL, "snap")),
        (SILL, 2, (8, preen(0), "soft"), (11, preen(1), "out"), (14, preen(0), "soft"), (17, preen(1), "out"), (20, preen(0), "soft"), (26, preen(.6), "soft"),
         (34, SILL, "soft"))))


def sill_sip():
    """A thimbleful, sent down with the head thrown back; then it gives the cup a mark."""
    dip = pose(SILL, body=dict(up=-.036, nod=10, fwd=.004), head=dict(nod=24, fwd=.012, up=-.020, tilt=0), jaw=dict(nod=8), tail=dict(nod=30), lid=dict(shut=.35))
    back = pose(SILL, body=dict(up=-.042, nod=-12), head=dict(nod=-38, tilt=3, up=-.014), jaw=dict(nod=6), lid=dict(shut=1), lid_low=dict(shut=.5), crest=dict(nod=-8))
    gulp = lambda k: more(back, head=dict(nod=5 * k), jaw=dict(nod=8 * k - 4), belly=dict(size=.02 * k))
    nod = pose(SILL, head=dict(nod=13, tilt=0), lid=dict(shut=.5), lid_low=dict(shut=.55), body=dict(up=-.048))
    return dict(pose="sits", look_weight=.1, next="sill_view", events=dict(sip=13), keys=[
        (0, SILL, ""), (8, dip, "soft"), (11, more(dip, head=dict(nod=3)), "soft"), (14, dip, "soft"), (22, back, "soft"), (25, gulp(1), "soft"), (28, gulp(0), "soft"), (31, gulp(1), "soft"),
        (34, gulp(0), "soft"), (41, nod, "soft"), (46, nod, "soft"), (52, SILL, "soft"), (59, SILL, "soft")])


CLIPS = {f.__name__: f for f in (
    sit_down, sit_idle, sit_shuffle, stand_up, sleep_enter, sleep_stir, sleep_mumble, sleep_peek, wake, sunbathe, rain_watch, snow_watch, fluff_sit, curl_up, yawn,
    cushion_settle, cushion_idle, cushion_sleep, cushion_peek, cushion_belly_roll, cushion_belly_sleep, cushion_belly_peek, cushion_belly_rise, cushion_rise,
    beanbag_settle, beanbag_idle, beanbag_back_in, beanbag_sleep, beanbag_peek, beanbag_back_out, beanbag_rise, beanbag_boing, beanbag_jolt,
    nest_carry_fly, nest_drop_settle, carry_liftoff, sill_sit_in, sill_view, sill_sip, eyes_rest,
    sit_yawn, sit_stretch, sill_back_L, sill_back_R)}
