"""The crow talks, is found, cries, breathes, listens to music."""
import functools
import math

from rig import *                                            # noqa: F403
from tears import tear


# ------------------------------------------------------------------------------------------ helpers
def more(base, *layers, **bones):
    """The pose with channels added to it (where `pose` replaces them)."""
    out = {k: dict(c) for k, c in base.items()}
    for k, c in pose(*layers, **bones).items():
        now = out.setdefault(k, {})
        for name, v in c.items():
            now[name] = now.get(name, 0.0) + v
    return out


def air(base, high):
    """Off the ground with everything it has: jumps on the spot that no code carries."""
    return more(base, body=dict(up=high), foot=dict(up=high))


def mirrored(base):
    """Left and right changed over."""
    out = {}
    for k, c in base.items():
        other = k[:-1] + {"L": "R", "R": "L"}[k[-1]] if k[-2:] in (".L", ".R") else k
        odd = ("side",) if k.startswith(("wing", "lid")) else ("side", "yaw", "tilt")
        out[other] = {name: -v if name in odd else v for name, v in c.items()}
    return out


def places(p):
    return stand_up({b: basis(b, c) for b, c in p.items()})


def steady(p, like=STAND, **head):
    """Bird's head: it stays in space where it is in the pose `like`, whatever the body does under it."""
    free = {k: c for k, c in p.items() if k != "head"}
    m = np.linalg.inv(places(free)["body"] @ LOCAL["head"]) @ places(like)["head"]
    r = m[:3, :3] / np.linalg.norm(m[:3, :3], axis=0)
    deg = math.degrees
    turn = dict(nod=deg(math.asin(np.clip(-r[1, 2], -1, 1))), yaw=deg(math.atan2(r[0, 2], r[2, 2])),
                tilt=deg(math.atan2(r[1, 0], r[1, 1])), side=m[0, 3], up=m[1, 3], fwd=m[2, 3])
    return more({**free, "head": turn}, head=head)


def arm(side, sweep, lift=-35.0, fold=60.0, spread=1.0):
    """A wing held like an arm before the belly; more sweep brings its tip to the middle (78) or across (95)."""
    return {"wing" + side: dict(spread=spread, lift=lift, sweep=sweep), "wing_flex1" + side: dict(bend=fold),
            "wing_flex2" + side: dict(bend=fold * .8)}


def heed(*weights):
    """How much of the game's gaze the head obeys during a clip: one number, or [second, weight] steps. The gaze overrides
    the head's nod and yaw, so a clip that speaks with its head must be left some freedom."""
    def mark(clip):
        @functools.wraps(clip)
        def made():
            steps = isinstance(weights[0], list)
            return {**clip(),
                    **(dict(look_weight=weights[0][1],
                            look_keys=list(weights)) if steps else dict(look_weight=weights[0]))}
        return made
    return mark


def say(base, beak, nod=0.0):
    """One syllable: the beak opens, the head goes with it."""
    return more(base, jaw=dict(nod=beak), head=dict(nod=nod))


# ------------------------------------------------------------------------------------------ poses several clips share
SIT = .046                                                   # how far every sitting crow is lowered
THIN = more(STAND, belly=dict(flat=-.24, size=-.03), body=dict(up=.024, nod=-10, size=-.04),
            head=dict(up=.030, nod=4, size=.04),
            wing=dict(lift=-10), crest=dict(nod=-14, size=.18), tail=dict(nod=-14))
FULL = more(STAND, belly=dict(size=.13), body=dict(up=.012, nod=-9, size=.015), head=dict(nod=2, up=.006),
            wing=dict(lift=10), crest=dict(nod=-6), tail=dict(nod=-6), lid=dict(shut=1), lid_low=dict(shut=.3))
PUFF = more(STAND, belly=dict(size=.24), body=dict(size=.12, up=-.014, nod=-3),
            head=dict(size=-.10, up=-.036, nod=2, fwd=.004), wing=dict(lift=9), crest=dict(nod=-14, size=.30),
            tail=dict(nod=14), lid=dict(shut=.22), foot__L=dict(side=.010), foot__R=dict(side=-.010))
CLOSE = pose(STAND, body=dict(nod=23, fwd=.018, up=-.006), head=dict(fwd=.040, nod=-19, yaw=30, tilt=-14),
             tail=dict(nod=14, yaw=-6), crest=dict(nod=-10), wing=dict(lift=10))
CHIN = more(STAND, body=dict(nod=-13, up=.008), belly=dict(size=.10), head=dict(nod=-12), crest=dict(nod=-8),
            wing=dict(sweep=-14, lift=2), tail=dict(nod=8))
CRY = pose(STAND, body=dict(up=-.024, nod=8, tilt=2), head=dict(nod=10, yaw=4, tilt=11, up=-.016, fwd=-.006),
           crest=dict(nod=32, tilt=-10), wing=dict(lift=2), wing__L=dict(lift=5, spread=.05),
           tail=dict(nod=-16, yaw=-4),
           lid=dict(shut=.32, slant=32), pupil=dict(nod=4))
SCRUNCH = pose(STAND, body=dict(up=-.042, nod=10, size=-.09), belly=dict(flat=.08),
               head=dict(up=-.052, nod=25, fwd=-.010),
               wing=dict(sweep=12, lift=-4), crest=dict(nod=34, size=-.15), tail=dict(nod=24), lid=dict(shut=1),
               lid_low=dict(shut=.65), foot__L=dict(yaw=-24, side=-.010), foot__R=dict(yaw=20, side=.010))


# ------------------------------------------------------------------------------------------ talking
@heed(0.4)
def talk_bob():
    """Two syllables from the knees; for the word that matters the crest gets up."""
    tall = more(STAND, body=dict(up=.010, nod=-4), belly=dict(flat=-.05), head=dict(up=.004))
    dip = more(STAND, body=dict(up=-.034, nod=11), belly=dict(flat=.18), head=dict(nod=1, up=-.010), wing=dict(lift=12),
               tail=dict(nod=16), crest=dict(nod=12))
    word = more(STAND, body=dict(up=.018, nod=-8), belly=dict(flat=-.09), head=dict(up=.014, nod=-6, tilt=-9, yaw=6),
                crest=dict(nod=-16, size=.35), wing=dict(lift=14), tail=dict(nod=-6))
    return dict(manner="talks", keys=[
        (0, STAND, ""), (3, tall, "out"), (7, say(dip, 20), "in"), (11, say(tall, 4), "out"),
        (15, say(more(dip, head=dict(tilt=8)), 14), "in"), (19, say(word, 28, -4), "out"), (23, say(word, 7), "soft"),
        (31, more(word, crest=dict(size=-.2), body=dict(up=-.008)), "soft"), (40, STAND, "soft"), (44, STAND, "soft")])


@heed([0, .7], [.15, .1], [.95, .7])
def talk_nod():
    """A rubber stamp: one slow nod with shut eyes, pressed down, then lifted to see whether it took."""
    lift = more(STAND, head=dict(nod=-9, up=.006), body=dict(nod=-3, up=.003), lid=dict(shut=.35))
    press = more(STAND, head=dict(nod=27, up=-.010), body=dict(nod=9, up=-.016), belly=dict(flat=.06),
                 crest=dict(nod=10), wing=dict(lift=5), tail=dict(nod=8), lid=dict(shut=1))
    harder = more(press, head=dict(nod=4), body=dict(up=-.004))
    see = more(STAND, head=dict(nod=4, up=.006, tilt=-9, yaw=4), body=dict(nod=-2))
    return dict(manner="talks", eyes_closed=[[.50, .88]], eyes_expression="shut", keys=[
        (0, STAND, ""), (6, lift, "soft"), (12, press, "in"), (15, harder, "out"), (19, press, "soft"),
        (25, say(see, 15, -4), "snap"), (29, see, "soft"), (35, see, "soft"), (44, STAND, "soft")])


@heed(0.35)
def talk_excited():
    """The fledgling gets out: leans in with open beak and shivering wings, bounces; then it notices and stands to attention."""
    low = more(STAND, body=dict(up=-.026, nod=10), head=dict(nod=-2), belly=dict(flat=.12), wing=dict(lift=2))
    beg = more(STAND, body=dict(nod=17, up=.002, fwd=.004), head=dict(nod=-27, tilt=5), crest=dict(nod=-14),
               wing=dict(spread=.34, lift=24), tail=dict(nod=10))
    flick = more(beg, wing=dict(lift=-16, spread=-.10), head=dict(tilt=-3))
    tuck = more(STAND, body=dict(nod=-8, up=.010), head=dict(nod=3, yaw=-10, up=.006), wing=dict(lift=-9),
                crest=dict(nod=6), tail=dict(nod=-8))
    return dict(manner="talks", events=dict(wing_flap=[8, 17]), eyes_expression="smile", keys=[
        (0, STAND, ""), (4, low, "out"), (8, air(say(beg, 26), .026), "out"), (10, say(flick, 22), "soft"),
        (12, say(more(beg, body=dict(up=-.014)), 12), "soft"), (14, say(flick, 20), "soft"),
        (17, air(say(more(beg, head=dict(tilt=-12)), 28), .034), "out"), (19, say(more(flick, head=dict(tilt=-9)), 22),
            "soft"),
        (21, say(more(beg, body=dict(up=-.016)), 12), "soft"), (23, say(flick, 16), "soft"),
        (25, say(beg, 24), "soft"),
        (27, flick, "soft"), (31, tuck, "snap"), (41, more(tuck, head=dict(yaw=3)), "soft"), (50, STAND, "soft")])


@heed(0.3)
def talk_wiggle():
    """Laughs with its beak shut: the head keeps a straight face, the rump does not. At the end some of it leaks."""
    hold = more(STAND, belly=dict(size=.07), head=dict(nod=8, up=-.006), body=dict(up=-.010, nod=6), crest=dict(nod=8),
                tail=dict(nod=14))

    def wag(a):
        return steady(more(hold, body=dict(yaw=a, side=a * .0013, tilt=-a * .6, up=.004), tail=dict(yaw=-a * 2),
                           wing=dict(lift=abs(a) * .9)), hold, up=abs(a) * .0004)
    leak = more(hold, head=dict(nod=-20, yaw=-8, tilt=9), body=dict(up=.016, nod=-10),
                belly=dict(size=-.09, flat=-.04))
    prim = more(STAND, head=dict(yaw=-12, nod=2), body=dict(nod=-5, up=.005), lid=dict(shut=.2))
    return dict(manner="talks", eyes_closed=[[.20, 1.40]], eyes_expression="comfy", keys=[
        (0, STAND, ""), (6, hold, "soft"), (9, wag(9), "soft"), (13, wag(-12), "soft"), (17, wag(15), "soft"),
        (21, wag(-16), "soft"), (25, wag(11), "soft"), (28, say(leak, 24), "snap"),
        (32, say(leak, 8), "soft"), (37, prim, "soft"), (43, prim, "soft"), (52, STAND, "soft")])


@heed(0.5)
def talk_shy():
    """Says it into both sleeves: the wings are before the beak at once; what comes out over the edge takes longer."""
    away = more(STAND, body=dict(yaw=-5, nod=7, up=-.014, tilt=3), head=dict(nod=13, yaw=6, tilt=10, up=-.014),
                crest=dict(nod=18), wing=dict(spread=.80, lift=14, sweep=115, twist=-30), foot__L=dict(yaw=-20),
                foot__R=dict(yaw=18),
                tail=dict(nod=-6))
    over = more(away, wing=dict(lift=-20), head=dict(nod=-12, tilt=4, up=.022), crest=dict(nod=-8))
    half = pose(more(STAND, body=dict(yaw=-4, nod=2), head=dict(nod=6, tilt=5), crest=dict(nod=6)),
                wing=dict(spread=.42, lift=34, sweep=30))
    return dict(manner="talks", eyes_expression="smile", keys=[
        (0, STAND, ""), (3, more(STAND, head=dict(nod=-5, up=.004), body=dict(up=.004)), "soft"),
        (6, pose(half, wing=dict(lift=58)), "soft"), (10, away, "out"),
        (16, say(away, 12, -2), "soft"), (20, away, "soft"),
        (28, over, "soft"), (34, say(over, 9, -1), "soft"), (37, over, "soft"),
        (40, more(away, head=dict(nod=3)), "snap"), (46, away, "soft"), (52, half, "soft"), (60, STAND, "soft")])


@heed(0.15)
def talk_proud():
    """Swells with every word, chin higher and higher, until it tips over backwards; caught, and nothing happened."""
    dip = more(STAND, head=dict(nod=7), body=dict(up=-.006))
    top = more(CHIN, body=dict(nod=-6, up=.004), belly=dict(size=.03), head=dict(nod=-4, tilt=4))
    tip = more(top, body=dict(nod=-10, fwd=-.012, up=.006), foot=dict(nod=-26, up=.006), wing=dict(lift=8, sweep=14))
    catch = more(STAND, body=dict(nod=9, up=-.016, fwd=-.014), head=dict(nod=-4), wing=dict(spread=.34, lift=22),
                 foot__R=dict(fwd=-.034), tail=dict(nod=16), belly=dict(flat=.08), crest=dict(nod=-12))
    calm = more(CHIN, foot__R=dict(fwd=-.016), body=dict(fwd=-.006))
    return dict(manner="talks", events=dict(foot_down=32), eyes_expression="smile", keys=[
        (0, STAND, ""), (4, dip, "soft"), (11, CHIN, "soft"), (14, say(CHIN, 18, -4), "out"),
        (17, more(CHIN, head=dict(nod=-2)), "soft"),
        (20, say(top, 18, -4), "out"), (23, top, "soft"), (29, tip, "in"), (32, catch, "snap"), (36, catch, "soft"),
        (42, calm, "soft"), (52, more(calm, head=dict(nod=-2)), "soft"), (62, STAND, "soft")])


@heed([0, .1], [2.5, .6])
def talk_think():
    """Thinks on one leg with its beak in the air, where thoughts are kept. The foot comes down when it has one."""
    leg = pose(STAND, body=dict(side=-.018, tilt=7, up=.010, nod=-8), foot__L=dict(up=.084, side=-.006, fwd=.014, nod=44),
               foot__R=dict(side=.016, yaw=4, fwd=-.003), tail=dict(yaw=10, nod=-8), wing__L=dict(lift=16))
    up = pose(leg, head=dict(nod=-24, yaw=-30, tilt=5, up=.006), crest=dict(nod=-6))
    over = pose(leg, head=dict(nod=-27, yaw=-16, tilt=-12, up=.006), crest=dict(nod=-6))
    idea = at_you(nod=-9, eye=dict(size=.07), jaw=dict(nod=22), crest=dict(nod=-18, size=.4),
                  wing=dict(spread=.10, lift=24),
                  belly=dict(flat=-.10), foot=dict(nod=20, up=.014))
    idea = more(idea, body=dict(up=.024, nod=-6), head=dict(up=.010, yaw=-12))
    told = more(idea, body=dict(up=-.022), foot=dict(nod=-20, up=-.014), jaw=dict(nod=-14))
    return dict(manner="talks", events=dict(foot_down=42), keys=[
        (0, STAND, ""), (6, more(leg, head=dict(nod=8)), "soft"), (10, up, "snap"),
        (22, more(up, head=dict(nod=-2, tilt=3)), "soft"),
        (26, over, "snap"), (30, say(over, 6, -1), "soft"), (34, over, "soft"),
        (38, more(over, head=dict(nod=9), body=dict(up=-.020)), "soft"), (42, idea, "snap"), (47, idea, "soft"),
        (51, told, "soft"), (60, told, "soft"), (70, STAND, "soft")])


@heed(0.3)
def talk_soft():
    """Comes over to your side with it: leans across, half a word, one slow blink."""
    near = more(STAND, body=dict(up=-.022, nod=9, tilt=-13, side=.016, yaw=14, fwd=.006), belly=dict(size=.06),
                head=dict(nod=-12, tilt=-9, yaw=18, fwd=.012), foot__R=dict(nod=14, up=.010),
                wing=dict(lift=4), crest=dict(nod=10), lid=dict(shut=.22), lid_low=dict(shut=.45),
                tail=dict(nod=8, yaw=-12))
    shut = more(near, lid=dict(shut=.78), lid_low=dict(shut=-.05), head=dict(nod=6, tilt=-3))
    return dict(manner="talks", keys=[
        (0, STAND, ""), (13, near, "soft"), (17, say(near, 13, -3), "soft"), (21, near, "soft"),
        (25, say(near, 10, -2), "soft"), (29, near, "soft"), (35, shut, "soft"), (45, shut, "soft"),
        (51, more(near, head=dict(tilt=-3)), "soft"), (57, near, "soft"), (68, STAND, "soft")])


@heed(0.6)
def talk_shift():
    """Waits for your answer: a long step on to the other foot, and the wings folded again, properly this time."""
    a = steady(more(STAND, body=dict(side=-.034, tilt=11, up=.010), foot__L=dict(up=.058, nod=34, side=.010),
                    tail=dict(yaw=18)))
    b = steady(more(STAND, body=dict(side=.026, tilt=-9, up=-.006), foot__L=dict(side=.026, yaw=8), tail=dict(yaw=-16)))
    shrug = more(b, wing__L=dict(lift=44, spread=.40), wing__R=dict(lift=40, spread=.40),
                 body=dict(up=.018, nod=9), head=dict(nod=4, up=-.022), tail=dict(nod=24))
    fold = more(b, wing__L=dict(lift=-4), wing__R=dict(lift=34, spread=.30), body=dict(up=.006, nod=4),
                tail=dict(nod=12, yaw=24))
    done = at_you(b, nod=-6, tilt=-13, wing=dict(lift=2))
    return dict(manner="talks", events=dict(foot_down=11, rustle=[17, 22]), keys=[
        (0, STAND, ""), (6, a, "soft"), (11, b, "in"), (14, b, "soft"), (18, shrug, "out"), (23, fold, "soft"),
        (27, more(fold, wing__R=dict(lift=-30, spread=-.30)), "soft"), (31, done, "snap"), (44, done, "soft"),
        (50, more(STAND, foot__L=dict(up=.014, nod=14, side=.010)), "soft"),
        (54, STAND, "soft")])


# ------------------------------------------------------------------------------------------ small joys
@heed(0.1)
def count():
    """Counts along a row with its beak. The last one looks familiar: a glance back at the first, then the sum, firmly."""
    def at(yaw, tilt=-4):
        return more(STAND, body=dict(nod=12, yaw=yaw * .25, up=-.004),
                    head=dict(yaw=yaw * .9, nod=10, tilt=tilt, fwd=.010),
                    crest=dict(nod=-8), tail=dict(nod=8, yaw=-yaw * .2))

    def dot(yaw, foot):
        return more(at(yaw), head=dict(nod=13, fwd=.014), body=dict(nod=4, up=-.006), jaw=dict(nod=9),
                    **{"foot." + foot: dict(nod=-24, up=.004)})

    doubt = more(STAND, head=dict(yaw=34, tilt=15, nod=5), body=dict(yaw=6, nod=5), crest=dict(nod=-16), tail=dict(yaw=8))
    sure = more(STAND, head=dict(nod=-6, up=.008), body=dict(nod=-7, up=.006), belly=dict(size=.05), crest=dict(nod=-8))
    nod = more(STAND, head=dict(nod=18, up=-.008), body=dict(nod=4, up=-.010), lid=dict(shut=.8), jaw=dict(nod=12))
    return dict(events=dict(tap2=[9, 19, 29, 39]), keys=[
        (0, STAND, ""), (6, at(30), "snap"), (9, dot(30, "L"), "in"), (12, at(30), "out"),
        (16, at(10), "snap"), (19, dot(10, "R"), "in"), (22, at(10), "out"),
        (26, at(-10), "snap"), (29, dot(-10, "L"), "in"), (32, at(-10), "out"),
        (36, at(-30), "snap"), (39, dot(-30, "R"), "in"), (42, at(-30, 4), "out"), (50, at(-30, 9), "soft"),
        (54, doubt, "snap"), (64, doubt, "soft"), (70, sure, "snap"), (74, nod, "in"), (79, sure, "out"),
        (84, sure, "soft"),
        (94, STAND, "soft")])


@heed(0.3)
def happy_hop():
    """The feet jump by themselves, twice; afterwards the crow looks down to see what that was."""
    low = more(STAND, body=dict(up=-.026, nod=7), belly=dict(flat=.15), head=dict(nod=2), wing=dict(lift=2),
               tail=dict(nod=-10))
    up = more(STAND, body=dict(nod=-8), belly=dict(flat=-.12), head=dict(nod=-6, tilt=6),
              wing=dict(spread=.20, lift=20),
              foot=dict(nod=30), crest=dict(nod=-10), tail=dict(nod=12))
    look = more(STAND, body=dict(nod=-4, up=.014, fwd=-.010, side=.016, tilt=-6),
                head=dict(nod=21, tilt=-6, yaw=-12, up=.006), wing=dict(sweep=-10, lift=8),
                foot__R=dict(nod=-34, up=.040, fwd=.062, side=-.022, yaw=-14), foot__L=dict(side=-.010),
                tail=dict(nod=10))
    return dict(eyes_expression="smile", events=dict(touchdown=[13, 23]), keys=[
        (0, STAND, ""), (5, low, "out"), (9, air(up, .060), "out"),
        (13, air(more(up, foot=dict(nod=-34), wing=dict(lift=12)), .004), "in"),
        (15, low, "out"), (19, air(more(up, head=dict(tilt=-14)), .040), "out"),
        (23, air(more(up, foot=dict(nod=-34)), .003), "in"),
        (25, low, "out"), (30, STAND, "soft"), (34, look, "snap"), (38, more(look, foot__R=dict(nod=26)), "soft"),
        (41, look, "soft"), (46, more(look, head=dict(tilt=-4)), "soft"),
        (54, STAND, "soft")])


@heed(0.4)
def wing_clap_tap():
    """Answers every clap of yours at once, with a small bow into it, and stays open for the next one."""
    wide = more(STAND, wing=dict(spread=1, lift=16, sweep=14), body=dict(up=.010, nod=-6),
                head=dict(nod=-2, yaw=10, tilt=-6),
                belly=dict(flat=-.05), crest=dict(nod=-10))
    hit = more(STAND, arm("", 100, -16, 0), body=dict(up=-.022, nod=8), head=dict(nod=-2, yaw=14, tilt=4, up=.010),
               belly=dict(flat=.13), lid=dict(shut=.3), tail=dict(nod=14))
    hit = pose(hit, wing=dict(twist=-34))
    ready = pose(hit, wing=dict(spread=.6, sweep=72, lift=26, twist=-20), body=dict(up=.008, nod=-4),
                 belly=dict(flat=-.04))
    return dict(fade_out=.1, keys=[
        (0, ready, ""), (4, hit, "in"), (8, more(hit, body=dict(up=-.003)), "soft"),
        (10, pose(wide, wing=dict(lift=-26, sweep=56, twist=0)), "in"), (13, wide, "out"),
        (18, more(wide, wing=dict(lift=8)), "soft"), (25, STAND, "soft"), (27, STAND, "soft")])


@heed(0.5)
def peer_close_in():
    """Comes nearer in two instalments, and looks with one eye."""
    back = more(STAND, head=dict(fwd=-.010, nod=4), body=dict(nod=-4))
    half = pose(STAND, body=dict(nod=11, fwd=.008), head=dict(fwd=.022, nod=-10, yaw=12, tilt=6), tail=dict(nod=8),
                crest=dict(nod=-8))
    return dict(next="peer_close", keys=[
        (0, STAND, ""), (4, back, "soft"), (8, half, "snap"), (16, half, "soft"),
        (18, more(half, head=dict(fwd=-.006)), "soft"),
        (23, CLOSE, "snap"), (28, CLOSE, "soft")])


@heed(0.4)
def peer_close():
    """Very near, quite still; then the other eye would like to see it too."""
    other = steady(pose(CLOSE, body=dict(nod=23, side=-.006, tilt=3)), CLOSE, yaw=-44, tilt=26, nod=2)
    near = more(CLOSE, head=dict(fwd=.010, nod=2))
    return dict(loop=True, keys=[
        (0, CLOSE, ""), (20, more(CLOSE, belly=dict(size=.03)), "soft"), (24, near, "snap"), (40, near, "soft"),
        (44, other, "snap"), (64, more(other, belly=dict(size=.03), head=dict(nod=2)), "soft"), (78, other, "soft"),
        (82, CLOSE, "snap"), (96, CLOSE, "soft")])


@heed(0.6)
def puff_ball_in():
    """Has to be bigger: sucks in, stands every feather on end, shakes the last ones up."""
    suck = more(THIN, body=dict(up=-.014), lid=dict(shut=.2))
    big = more(PUFF, belly=dict(size=.05), wing=dict(lift=6))
    shake = lambda a: more(PUFF, body=dict(yaw=a), head=dict(yaw=-a * .4, tilt=a), tail=dict(yaw=-a * 2),
                           wing=dict(lift=abs(a)))
    return dict(events=dict(puff_out=10, rustle=16), next="puff_ball", keys=[
        (0, STAND, ""), (7, suck, "soft"), (12, big, "snap"), (15, shake(7), "soft"), (17, shake(-7), "soft"),
        (19, shake(5), "soft"),
        (21, shake(-3), "soft"), (25, PUFF, "soft"), (30, PUFF, "soft")])


@heed(0.5)
def puff_ball():
    """Stays big. Holds its breath for it. Looks whether it shows."""
    tight = more(PUFF, belly=dict(size=.030), head=dict(up=-.003), wing=dict(lift=3))
    check = more(tight, head=dict(yaw=-14, nod=13, tilt=9, up=.010), pupil=dict(nod=3))
    return dict(breath_rate=0, loop=True, keys=[
        (0, PUFF, ""), (30, tight, "soft"), (34, check, "snap"), (50, check, "soft"),
        (54, more(tight, lid=dict(shut=.1)), "snap"),
        (74, tight, "soft"), (96, PUFF, "soft")])


@heed(0.5)
def puff_ball_out():
    """Runs out of big: the air leaves through the beak, the feathers lie down late."""
    last = more(PUFF, belly=dict(size=.05), body=dict(up=.004), lid=dict(shut=.25))
    gone = more(STAND, body=dict(up=-.020, nod=9, size=-.03), belly=dict(flat=.05),
                head=dict(nod=7, up=-.010, fwd=.010),
                crest=dict(nod=22), wing=dict(lift=6), tail=dict(nod=-10), lid=dict(shut=.30, slant=26))
    return dict(events=dict(puff_settle=10), keys=[
        (0, PUFF, ""), (5, last, "soft"), (12, say(gone, 17, -6), "out"), (18, say(gone, 9), "soft"),
        (24, gone, "soft"),
        (29, more(STAND, head=dict(tilt=8, yaw=-6)), "soft"),
        (32, more(STAND, head=dict(tilt=-8, yaw=4), body=dict(up=.004)), "soft"),
        (42, STAND, "soft")])


# ------------------------------------------------------------------------------------------ found, and other frights
ALARM = more(STAND, wing__L=dict(spread=.55, lift=48), wing__R=dict(spread=.40, lift=16), wing_flex2=dict(curl=14),
             head=dict(nod=-2, up=.010, tilt=9, fwd=-.010),
             body=dict(nod=-9, up=.006, tilt=-5), belly=dict(flat=-.08), crest=dict(nod=-16, size=.2),
             tail=dict(nod=16, yaw=10),
             foot__L=dict(side=.014), foot__R=dict(side=-.014, yaw=10))


def discovered(first):
    """Caw, jump (the code turns it in the air), land with everything open; then the wings are put away one by one."""
    call = say(more(THIN, body=dict(up=-.016), wing=dict(spread=.12, lift=14)), 34, -10)
    fly = say(more(ALARM, wing__L=dict(lift=14, spread=.3), wing__R=dict(lift=34, spread=.4), foot=dict(nod=34)), 30,
              -4)
    reach = say(more(ALARM, wing=dict(lift=14, spread=.2), foot=dict(nod=-20, fwd=.008)), 16)
    land = more(ALARM, body=dict(up=-.036, nod=15), belly=dict(flat=.26), head=dict(nod=6, up=-.020),
                wing=dict(lift=-24), crest=dict(nod=20))
    left = more(STAND, body=dict(nod=-4, up=.006), head=dict(up=.006, yaw=-6), wing__R=dict(spread=.5, lift=24),
                wing_flex2__R=dict(curl=14), crest=dict(nod=-8))
    prim = more(STAND, body=dict(nod=-6, up=.006), head=dict(nod=4, up=.004), wing=dict(lift=-8), lid=dict(shut=.18))
    return [(0, first, ""), (2, more(first, head=dict(nod=-12, up=.008), lid=dict(shut=-.1)), "out"), (4, call, "out"),
            (5, call, "soft"),
            (10, air(fly, .085), "out"), (15, air(reach, .002), "in"), (17, land, "out"), (21, ALARM, "soft"),
            (34, more(ALARM, wing=dict(lift=-6)), "soft"), (39, left, "snap"),
            (45, more(left, head=dict(yaw=-14, nod=6)), "soft"),
            (49, prim, "snap"), (60, more(prim, head=dict(nod=-2)), "soft"), (70, STAND, "soft")]


def discover_jump():
    return dict(events=dict(call=4, takeoff=5, wing_flap=7, land=15), keys=discovered(STAND))


def discover_jump_sit():
    """The same, out of a book."""
    reading = more(STAND, body=dict(up=-SIT, nod=-3), head=dict(nod=20, tilt=-2), foot=dict(fwd=.014),
                   crest=dict(nod=6), lid=dict(shut=.2))
    return dict(events=dict(call=4, takeoff=5, wing_flap=7, land=15), keys=discovered(reading))


@heed(0.5)
def surprised():
    """Goes thin: tall, flat, not there. Then it needs air again."""
    freeze = more(THIN, head=dict(yaw=-8))
    air_again = more(STAND, belly=dict(size=.11), body=dict(up=-.006, nod=3), head=dict(nod=5, up=-.006),
                     wing=dict(lift=12), lid=dict(shut=.4),
                     crest=dict(nod=10))
    return dict(events=dict(rustle=6), breath_rate=0, keys=[
        (0, STAND, ""), (3, more(STAND, body=dict(up=-.012), head=dict(nod=5)), "out"), (6, say(THIN, 9), "snap"),
        (9, THIN, "soft"),
        (17, THIN, "soft"), (19, freeze, "snap"), (27, freeze, "soft"), (34, air_again, "out"),
        (38, air_again, "soft"), (50, STAND, "soft")])


@heed([0, 0], [1.3, .7])
def head_snap():
    """A noise: the head is there at once, the bird comes later. The head is also the first to lose interest."""
    head = more(STAND, head=dict(yaw=58, nod=-4, tilt=-5, up=.010), crest=dict(nod=-16))
    body = steady(more(STAND, body=dict(yaw=22, up=.010, nod=-6), belly=dict(flat=-.05),
                       foot__R=dict(fwd=.016, yaw=10), tail=dict(yaw=-16)), head)
    home = steady(more(STAND, body=dict(yaw=20, up=.004), foot__R=dict(fwd=.016, yaw=10), tail=dict(yaw=-10)), STAND,
                  nod=3)
    return dict(keys=[
        (0, STAND, ""), (3, head, "snap"), (14, head, "soft"), (19, body, "soft"),
        (28, more(body, head=dict(tilt=-6)), "soft"),
        (30, more(body, lid=dict(shut=.9), head=dict(yaw=-20, nod=4)), "in"), (33, home, "out"), (37, home, "soft"),
        (46, STAND, "soft")])


@heed(0.1)
def neck_peek():
    """A periscope: up in three clicks, once round, and down again faster than it came."""
    toes = dict(nod=24, up=.015)
    up = lambda a: more(STAND, body=dict(up=.026 * a, nod=-9 * a, size=-.03 * a), head=dict(up=.048 * a, nod=6 * a),
                        foot={k: v * a for k, v in toes.items()},
                        wing=dict(lift=-8 * a), belly=dict(flat=-.12 * a), crest=dict(nod=-12 * a),
                        tail=dict(nod=-12 * a))
    left, right = more(up(1), head=dict(yaw=34, tilt=-6)), more(up(1), head=dict(yaw=-34, tilt=6, nod=4))
    duck = more(STAND, body=dict(up=-.028, nod=6), head=dict(up=-.014, nod=8), belly=dict(flat=.12),
                crest=dict(nod=18), lid=dict(shut=.3))
    return dict(keys=[
        (0, STAND, ""), (4, up(.4), "snap"), (9, up(.4), "soft"), (12, up(.75), "snap"), (17, up(.75), "soft"),
        (20, up(1), "snap"),
        (24, up(1), "soft"), (27, left, "snap"), (34, left, "soft"), (37, right, "snap"), (44, right, "soft"),
        (48, duck, "snap"),
        (54, duck, "soft"), (64, STAND, "soft")])


@heed(0.3)
def think_tilt():
    """It cannot turn the thing over, so it turns its head over: further, further, other way, right."""
    a = lambda t, y: steady(more(STAND, body=dict(tilt=t * .16, side=-t * .0003), tail=dict(yaw=t * .3)), tilt=t,
                            yaw=y, nod=4, fwd=.006)
    yes = more(STAND, head=dict(nod=10), lid=dict(shut=.12), lid_low=dict(shut=.55), body=dict(up=-.006))
    return dict(keys=[
        (0, STAND, ""), (4, a(14, 6), "snap"), (11, a(14, 6), "soft"), (14, a(27, 10), "snap"),
        (24, a(28, 10), "soft"),
        (28, a(-27, -8), "snap"), (42, a(-29, -8), "soft"), (46, STAND, "snap"), (51, yes, "soft"),
        (60, STAND, "soft")])


# ------------------------------------------------------------------------------------------ small ceremonies
@heed([0, .4], [.2, .05], [2.2, .5])
def celebrate():
    """Hooray, with everything up: beak, crest, both wings, and the crow. Then a very small nod, as is proper."""
    low = more(STAND, body=dict(up=-.030, nod=9), belly=dict(flat=.16), head=dict(nod=6), wing=dict(lift=2),
               tail=dict(nod=-8))
    up = more(STAND, body=dict(nod=-12), belly=dict(flat=-.10), head=dict(nod=-22, yaw=16, tilt=-5), jaw=dict(nod=32),
              wing__L=dict(spread=1, lift=66, sweep=6), wing__R=dict(spread=1, lift=52, sweep=6),
              crest=dict(nod=-14, size=.3),
              foot=dict(nod=30), tail=dict(nod=18))
    wave = more(up, wing__L=dict(lift=-26), wing__R=dict(lift=10), head=dict(tilt=14))
    stand = more(up, foot=dict(nod=-14, up=.010), body=dict(up=.014))
    prim = at_you(nod=13, lid=dict(shut=.3), wing=dict(lift=3), body=dict(up=-.010, nod=5))
    return dict(events=dict(wing_flap=[8, 19]), eyes_expression="smile", keys=[
        (0, STAND, ""), (4, low, "out"), (9, air(up, .075), "out"), (14, air(more(wave, foot=dict(nod=-30)), .002), "in"),
        (16, more(low, wing=dict(spread=1, lift=18)), "out"),
        (21, air(up, .050), "out"), (25, air(more(wave, foot=dict(nod=-30)), .002), "in"), (28, stand, "out"),
        (33, more(stand, wing__L=dict(lift=-20)), "soft"),
        (38, stand, "soft"), (43, more(stand, wing__L=dict(lift=-20)), "soft"), (47, at_you(), "snap"),
        (50, prim, "soft"),
        (54, prim, "soft"), (58, at_you(), "soft"), (64, STAND, "soft"), (66, STAND, "soft")])


@heed(0.15)
def proud_wait():
    """Done, and waiting for the stamp: chin up, foot tapping; then the head comes down on offer, by accident."""
    tap = lambda a: more(CHIN, foot__L=dict(nod=-38 * a, up=.010 * a, fwd=.006), head=dict(nod=-2 * a))
    offer = more(STAND, belly=dict(size=.06), body=dict(nod=8, yaw=8), head=dict(nod=24, yaw=14, tilt=-8),
                 crest=dict(nod=6), wing=dict(sweep=-12), tail=dict(nod=8))
    return dict(eyes_expression="smile", keys=[
        (0, STAND, ""), (10, CHIN, "soft"), (16, tap(1), "soft"), (18, CHIN, "in"), (22, tap(1), "soft"),
        (24, CHIN, "in"), (34, CHIN, "soft"),
        (44, offer, "soft"), (60, more(offer, head=dict(nod=4)), "soft"), (65, CHIN, "snap"), (74, CHIN, "soft"),
        (84, STAND, "soft")])


@heed([0, 0], [1.4, .8])
def spin():
    """Turns like a dancer: the head stays with you as long as it can, then it is round first. The satchel comes last."""
    keys = [(0, STAND, ""), (6, more(STAND, root=dict(yaw=-16), head=dict(yaw=14), body=dict(up=-.018, nod=4),
                                     belly=dict(flat=.08)), "soft")]
    way = lambda u: float(ramp(-.15, 1.05, u))
    for i, f in enumerate(range(8, 27, 2)):
        u = (i + 1) / 10
        turn = -16 + 376 * (way(u) - way(0)) / (way(1) - way(0))
        spot = -min(turn, 56) if turn < 150 else min(360 - turn, 56)
        step = abs(math.sin(u * math.pi * 3))
        keys.append((f, more(STAND, root=dict(yaw=turn), head=dict(yaw=spot, nod=-3),
                             body=dict(up=.010 + .014 * step, nod=-4, tilt=3),
                             foot=dict(up=.016 * step), foot__L=dict(nod=16 * step), wing=dict(spread=.30, lift=16),
                             tail=dict(nod=10)), "soft" if i == 0 else "even"))
    stop = more(STAND, root=dict(yaw=360), body=dict(up=-.018, nod=4, yaw=8), head=dict(yaw=-8), belly=dict(flat=.10),
                wing=dict(lift=8))
    return dict(events=dict(foot_down=[14, 20, 26], rustle=10), keys=keys + [
        (30, stop, "out"), (38, more(STAND, root=dict(yaw=360), body=dict(up=.003)), "soft"),
        (46, more(STAND, root=dict(yaw=360)), "soft")])


# ------------------------------------------------------------------------------------------ crying
@heed(0.3)
def cry_quiet_in():
    """First it stands quite straight. That does not hold."""
    brave = more(STAND, head=dict(nod=-8, up=.006), body=dict(nod=-4, up=.005), lid=dict(shut=.15, slant=16),
                 crest=dict(nod=10))
    slip = pose(CRY, head=dict(nod=3, yaw=3, tilt=5, up=-.004), body=dict(up=-.010, nod=4),
                lid=dict(shut=.26, slant=30))
    return dict(next="cry_quiet", tears=[tear("L", 20, 47, .9, .7)], keys=[
        (0, STAND, ""), (10, brave, "soft"), (20, more(brave, head=dict(nod=-2)), "soft"), (28, slip, "soft"),
        (32, more(slip, wing=dict(lift=9), body=dict(up=.006)), "out"),
        (44, CRY, "soft"), (50, CRY, "soft")])


@heed(0.1)
def cry_quiet():
    """Makes no noise about it. Only the shoulders go, and never in time."""
    hic = more(CRY, wing=dict(lift=12), body=dict(up=.009, nod=-3), head=dict(nod=-3, up=.004), belly=dict(size=.05),
               lid=dict(shut=.05))
    small = more(CRY, wing=dict(lift=7), body=dict(up=.005, nod=-2), belly=dict(size=.03))
    low = more(CRY, head=dict(nod=4), body=dict(up=-.003))
    return dict(loop=True, keys=[
        (0, CRY, ""), (8, CRY, "soft"), (11, hic, "out"), (20, CRY, "soft"), (23, small, "out"), (36, low, "soft"),
        (60, low, "soft"),
        (63, hic, "out"), (78, CRY, "soft"), (96, CRY, "soft")])


@heed(0.15)
def cry_settle():
    """One long sniff, the cheek wiped on the shoulder, twice; feathers shaken into order. There was nothing."""
    sniff = more(CRY, head=dict(nod=-20, up=.014), body=dict(up=.020, nod=-12), belly=dict(size=.08),
                 wing=dict(lift=9), lid=dict(shut=.2))
    wipe = lambda a: more(STAND, body=dict(yaw=4), head=dict(yaw=34, nod=12 + 7 * a, tilt=-20 + 7 * a, up=-.012),
                          wing__L=dict(lift=20 + 6 * a, sweep=24), wing_flex1__L=dict(curl=-16),
                          lid=dict(shut=1), lid_low=dict(shut=.3), crest=dict(nod=12))
    shake = lambda a: more(STAND, belly=dict(size=.06), head=dict(tilt=a * 1.3, yaw=-a * .6), body=dict(yaw=a * .5),
                           tail=dict(yaw=-a), wing=dict(lift=8), lid=dict(shut=.95))
    done = more(STAND, head=dict(nod=-6, up=.006), body=dict(nod=-4, up=.005))
    return dict(events=dict(rub=[27, 35], rustle=46), eyes_closed=[[.96, 2.21]], eyes_expression="shut",
                tears=[tear("L", 0, 28, 1, .5, wiped=True)],
                keys=[
        (0, CRY, ""), (12, sniff, "soft"), (17, sniff, "soft"), (24, wipe(0), "soft"), (28, wipe(1), "soft"),
        (32, wipe(-.4), "soft"), (36, wipe(1), "soft"),
        (41, wipe(0), "soft"), (46, shake(11), "soft"), (48, shake(-11), "soft"), (50, shake(8), "soft"),
        (52, shake(-5), "soft"), (58, done, "soft"),
        (66, done, "soft"), (76, STAND, "soft")])


# ------------------------------------------------------------------------------------------ breathing together
EMPTY = more(STAND, belly=dict(size=-.03, flat=.05), body=dict(up=-.014, nod=5), head=dict(nod=7, up=-.008),
             wing=dict(lift=-3), crest=dict(nod=10),
             tail=dict(nod=-8), lid=dict(shut=1), lid_low=dict(shut=.3))


@heed(0.3)
def breathe_in():
    """Fills from the bottom: belly, chest, shoulders, and last of all the head is lifted by it."""
    belly = more(STAND, belly=dict(size=.075), head=dict(nod=5), lid=dict(shut=.30), body=dict(up=.002))
    chest = more(STAND, belly=dict(size=.115), head=dict(nod=5, up=.001), body=dict(up=.007, nod=-6, size=.010),
                 wing=dict(lift=5), lid=dict(shut=.80), lid_low=dict(shut=.2))
    return dict(breath_rate=0, next="breathe_full", eyes_closed=[[2.6, 9]], eyes_expression="shut",
                keys=[
        (0, STAND, ""), (30, belly, "soft"), (58, chest, "even"), (90, FULL, "out"), (96, FULL, "soft")])


@heed(0.3)
def breathe_full():
    """Full, and floating on it."""
    a = more(FULL, body=dict(up=.003, tilt=1), head=dict(nod=-1.5, tilt=2), wing=dict(lift=2))
    return dict(breath_rate=0, loop=True, eyes_closed="all", eyes_expression="shut",
                keys=[(0, FULL, ""), (36, a, "soft"), (72, FULL, "soft")])


@heed(0.3)
def breathe_out():
    """Lets it all go, slowly, beak a crack open; the head sinks last and comes up by itself."""
    half = more(STAND, belly=dict(size=.04), body=dict(up=0, nod=-1), head=dict(nod=-3, up=.004), wing=dict(lift=3),
                lid=dict(shut=1), lid_low=dict(shut=.3), jaw=dict(nod=7))
    wake = more(EMPTY, lid=dict(shut=-.55), head=dict(nod=-3))
    return dict(breath_rate=0, eyes_closed=[[0, 4.8]], eyes_expression="shut",
                keys=[
        (0, FULL, ""), (46, half, "soft"), (98, EMPTY, "soft"), (112, EMPTY, "soft"), (124, wake, "soft"),
        (140, STAND, "soft")])


@heed(0.3)
def sigh_in():
    """Two breaths in: a whole one (to frame 12), and the bit that still fits on top."""
    most = more(STAND, belly=dict(size=.10), body=dict(up=.006, nod=-5), head=dict(nod=1), wing=dict(lift=6),
                lid=dict(shut=.45))
    return dict(breath_rate=0, next="breathe_full", fade_out=.04, eyes_closed=[[.70, 9]], eyes_expression="shut",
                keys=[
        (0, STAND, ""), (12, most, "soft"), (19, FULL, "soft")])


@heed(0.2)
def sigh():
    """Up go the shoulders; then it gets smaller than the breath was big, and stays there a while."""
    up = more(STAND, belly=dict(size=.12), body=dict(up=.012, nod=-8), head=dict(nod=-4, up=.002), wing=dict(lift=20),
              lid=dict(shut=.15), crest=dict(nod=-4))
    out = more(STAND, belly=dict(flat=.06), body=dict(up=-.029, nod=9, size=-.02),
               head=dict(nod=14, up=-.014, tilt=-5), wing=dict(spread=.10, lift=6), crest=dict(nod=28),
               tail=dict(nod=-14), lid=dict(shut=.42, slant=30))
    return dict(breath_rate=0, keys=[
        (0, STAND, ""), (16, up, "soft"), (20, up, "soft"), (28, say(out, 9, -5), "soft"), (38, out, "soft"),
        (56, more(out, head=dict(nod=2)), "soft"),
        (60, more(out, wing=dict(lift=12), body=dict(up=.008)), "soft"), (74, STAND, "soft")])


@heed(0)
def scrunch_ball():
    """Pulls in everything it owns: feet, wings, face. And the last bit. Holds it, shaking."""
    one = more(STAND, body=dict(up=-.020, nod=5, size=-.03), head=dict(up=-.016, nod=9), lid=dict(shut=.4),
               wing=dict(lift=-4), foot__L=dict(yaw=-6, side=-.008), foot__R=dict(yaw=6, side=.008))
    two = pose(SCRUNCH, body=dict(up=-.034, nod=8, size=-.06), head=dict(up=-.036, nod=18))
    shiver = lambda a: more(SCRUNCH, body=dict(yaw=a, size=-.008), head=dict(tilt=-a), wing=dict(lift=abs(a)),
                            crest=dict(tilt=a * 4))
    keys = [(0, STAND, ""), (8, more(STAND, belly=dict(size=.08), head=dict(nod=-5), body=dict(up=.006)), "soft"),
            (16, one, "soft"), (24, one, "soft"), (31, two, "soft"),
            (40, two, "soft"), (47, SCRUNCH, "soft")]
    keys += [(f, shiver((1.6 if i % 2 else -1.6) * (.5 + i / 26)), "soft") for i, f in enumerate(range(52, 126, 3))]
    return dict(events=dict(rustle=[16, 31]), breath_rate=0, next="release_pop", eyes_closed=[[1.25, 9]],
                eyes_expression="shut",
                keys=keys + [(128, SCRUNCH, "soft")])


@heed([0, .1], [4.5, .7])
def release_pop():
    """Pop. Then it goes down as slowly as the air goes out of it, and the last bit is a very small one."""
    pop = more(STAND, body=dict(up=.018, nod=-9, size=.03), belly=dict(size=.16), head=dict(nod=-10, up=.010),
               wing=dict(spread=.55, lift=34), crest=dict(nod=-18, size=.3), tail=dict(nod=16), lid=dict(shut=.1))

    def left(k, s=0.0):
        """With this much of the air still in it; s: how it wobbles."""
        out = 1 - k
        return more(STAND, body=dict(up=.016 * k - .044 * out, nod=-6 * k + 5 * out, tilt=5 * out + 2 * s, yaw=4 * s),
                    belly=dict(size=.16 * k + .05 * out, flat=.17 * out), jaw=dict(nod=12 * k + 3),
                    head=dict(nod=-8 * k + 15 * out, up=.006 * k - .036 * out, tilt=15 * out + 3 * s, yaw=8 * out),
                    wing=dict(spread=.42 * k, lift=30 * k + 8 * out), crest=dict(nod=-10 * k + 26 * out, tilt=12 * out),
                    tail=dict(nod=12 * k - 8 * out, yaw=-8 * s), lid=dict(shut=1), lid_low=dict(shut=.3),
                    foot__L=dict(fwd=.014 * out, yaw=14 * out), foot__R=dict(fwd=.010 * out, yaw=-10 * out))

    sink = [(14 + 8 * i, left(1 - i / 10, (1, -1)[i % 2] * (1 - i / 11)), "soft") for i in range(11)]
    puff = more(left(0), body=dict(up=-.003), belly=dict(size=-.03), jaw=dict(nod=9), head=dict(nod=-5, fwd=.008))
    return dict(events=dict(puff_out=5, puff_settle=20), keys=[
        (0, SCRUNCH, ""), (3, more(SCRUNCH, body=dict(size=-.02)), "soft"), (6, say(pop, 24), "snap"),
        (10, say(pop, 12), "soft"), *sink, (99, more(left(0), belly=dict(size=.03)), "soft"), (102, puff, "out"),
        (107, left(0), "soft"),
        (113, left(0), "soft"), (122, STAND, "soft")])


# ------------------------------------------------------------------------------------------ music
BEAT = 13                                                    # frames: about 110 beats a minute at speed 1


@heed(0.3)
def music_listen():
    """One ear to the music, quite composed; then the eyes fall shut and it goes along. The left foot was never asked."""
    ear = pose(STAND, body=dict(nod=3, side=-.010, tilt=5, fwd=.006), head=dict(yaw=22, tilt=-23, nod=-2, fwd=.010),
               crest=dict(nod=-10, size=.15), tail=dict(yaw=-8, nod=6))
    def sway(s):
        return pose(STAND, body=dict(nod=-5, side=.024 * s, tilt=-10 * s, up=-.008), belly=dict(size=.05),
                    head=dict(yaw=14, tilt=15 * s, nod=-6), lid=dict(shut=1), lid_low=dict(shut=.3),
                    crest=dict(nod=6), tail=dict(yaw=-20 * s), wing=dict(lift=12))
    keys = []
    for beat in range(12):
        f = beat * BEAT
        base = ear if beat < 5 else sway((1, -1)[beat % 2])
        keys += [(f, more(base, head=dict(nod=6), belly=dict(flat=.05), body=dict(up=-.010)),
                  "in" if beat < 5 else "soft"),
                 (f + 4, base, "out"),
                 (f + 9, more(base, foot__L=dict(nod=-40, up=.014, fwd=.010, yaw=6), head=dict(nod=-2),
                              body=dict(up=.004), tail=dict(nod=6)), "soft")]
    return dict(loop=True, music_notes=True, keys=keys + [(12 * BEAT, keys[0][1], "in")])


def in_time(frames_a_beat, *steps):
    """A dance: (beat, pose, ease into it), from beat 0 to the beat on which it begins again."""
    return dict(loop=True, music_notes=True, eyes_expression="smile",
                keys=[(round(frames_a_beat * beat), p, ease) for beat, p, ease in steps])


def fan(side, lift, spread=1.0, sweep=-17.0):
    """A wing held out with its broad side to whoever stands in front, and so far back that it leaves the face free."""
    return {"wing" + side: dict(spread=spread, lift=lift, sweep=sweep)}


@heed(0.1)
def dance():
    """Left, right, left, right, as on the card that came with the steps. The wings have not read the card."""
    def step(side, out=""):
        p = more(STAND, body=dict(side=.046 * side, tilt=-15 * side, yaw=12 * side, up=-.012, nod=3),
                 belly=dict(flat=.07),
                 head=dict(tilt=20 * side, yaw=-8 * side, side=-.012 * side), tail=dict(yaw=-30 * side, nod=10),
                 wing=dict(lift=10), foot__L=dict(side=.010, yaw=4), foot__R=dict(side=-.010, yaw=-4))
        p = more(p, **{"foot__" + ("R" if side > 0 else "L"): dict(nod=26, up=.016)})
        for wing in out:
            p = pose(p, fan("." + wing, 12 if wing == "L" else 40))           # below the face, and behind it
        return p
    up = more(STAND, body=dict(up=.020, nod=-4), belly=dict(flat=-.08), head=dict(nod=-3), crest=dict(nod=-8),
              wing=dict(lift=12),
              foot__L=dict(side=.010), foot__R=dict(side=-.010))
    bar = [step(1), step(-1, "L"), step(1), step(-1, "R"), step(1), step(-1, "L"), step(1), step(-1, "LR")]
    beats = [b for i, p in enumerate(bar) for b in ((i, p, "in"), (i + .25, p, "soft"), (i + .55, up, "out"))]
    return in_time(12, *beats, (8, bar[0], "in"))


@heed(0.1)
def dance_jazz_1920s():
    """Its feet know the Charleston: a kick to the front, a kick to the back, and the wings change over each time."""
    def kick(way, foot):
        other, up = dict(L=("R", 54), R=("L", 18))[foot]      # the near wing stays below the face
        p = more(STAND, body=dict(nod=-17 * way, up=.020, yaw=(10 if foot == "L" else -10) * way,
                                  tilt=6 if foot == "L" else -6), belly=dict(flat=-.08),
                 head=dict(nod=14 * way, tilt=-9 if foot == "L" else 9), tail=dict(nod=-14 * way), crest=dict(nod=-8))
        p = more(p, **{"foot__" + foot: dict(fwd=.085 * way, up=.056, nod=-44 * way,
                                             side=.016 if foot == "L" else -.016)})
        return pose(p, fan("." + foot, -4 if way > 0 else 14), fan("." + other, up if way > 0 else -4))
    def down(toes):
        """Heels out, heels in."""
        return more(STAND, body=dict(up=-.026, nod=5), belly=dict(flat=.15), head=dict(nod=4), tail=dict(nod=8),
                    wing=dict(spread=.34, lift=26),
                    foot__L=dict(yaw=40 * toes, side=.012), foot__R=dict(yaw=-40 * toes, side=-.012))
    beats, foot = [], "LLRR"
    for i in range(8):
        beats += [(i, kick((1, -1)[i % 2], foot[i // 2]), "out"), (i + .22, kick((1, -1)[i % 2], foot[i // 2]), "soft"),
                  (i + .6, down((1, -1)[i % 2]), "in")]
    return in_time(14, *beats, (8, beats[0][1], "out"))


@heed(0.1)
def dance_lounge_jazz():
    """Leans on a bar that is not there, keeps time with one toe, and in its own time tries the other elbow."""
    def elbow(side, tap=0.0, nod=0.0):
        near, far = ("L", "R") if side > 0 else ("R", "L")
        p = more(STAND, body=dict(tilt=-19 * side, side=.030 * side, yaw=8 * side, up=-.010 - .004 * nod, nod=-4),
                 belly=dict(size=.04),
                 head=dict(tilt=9 * side, nod=12 * nod, yaw=10 * side), crest=dict(nod=6),
                 tail=dict(yaw=-16 * side, nod=-4))
        p = pose(p, fan("." + near, 40, .5, 0))
        return more(p, **{"foot__" + far: dict(nod=-34 * tap, up=.010 * tap, side=-.020 * side, fwd=.030,
                                               yaw=-16 * side)})
    across = more(STAND, body=dict(up=-.020, nod=9), head=dict(nod=8), belly=dict(flat=.08), wing=dict(lift=14),
                  tail=dict(nod=10))
    beats = []
    for i in range(8):
        side = 1 if i < 4 else -1
        beats += [(i, elbow(side, 0, i % 2), "in"), (i + .5, elbow(side, 1, 0), "out")]
    beats[7] = (3.55, across, "soft")
    beats[15] = (7.55, across, "soft")
    return in_time(14, *beats, (8, beats[0][1], "soft"))


@heed(0.1)
def dance_swing_jazz():
    """Leads a partner who is not there: out with them, back, once round under the wing. They are very good."""
    bounce = lambda s, up=0: more(STAND, body=dict(up=-.024 + up, tilt=-9 * s, side=.018 * s, nod=6),
                                  belly=dict(flat=.13 - up * 6), head=dict(tilt=12 * s, nod=-4),
                                  tail=dict(yaw=-20 * s, nod=14), wing=dict(lift=24, spread=.10))
    out = pose(more(STAND, body=dict(nod=-20, fwd=-.022, up=.004, yaw=14), head=dict(nod=16, yaw=14), tail=dict(nod=-14),
                    foot__R=dict(fwd=-.050, nod=20, up=.012),
                    foot__L=dict(fwd=.030, nod=-20, up=.010)), fan(".L", 22, 1, 10), {"wing.R": dict(lift=16)})
    back = pose(more(STAND, body=dict(nod=13, up=-.016, yaw=-8), belly=dict(flat=.08), head=dict(nod=-8, tilt=-10),
                     tail=dict(nod=18), foot__R=dict(fwd=-.010)),
                {"wing.L": dict(spread=.5, lift=46), "wing.R": dict(lift=12)})
    def under(turn, step=0.0):
        p = more(STAND, root=dict(yaw=turn), body=dict(up=.020 + .010 * step, nod=-6, tilt=-5), belly=dict(flat=-.08),
                 head=dict(nod=-12, tilt=6), crest=dict(nod=-8),
                 foot=dict(nod=20, up=.014), foot__L=dict(up=.014 + .020 * step), tail=dict(nod=14))
        return pose(p, fan(".L", 74))
    return in_time(12,
                   (0, out, "out"), (.4, out, "soft"), (1, back, "in"), (1.5, bounce(0, .034), "out"),
                   (2, bounce(1), "in"), (2.5, bounce(0, .034), "out"), (3, bounce(-1), "in"),
                   (3.5, under(0), "out"), (4, under(60, 1), "in"), (4.5, under(150), "even"), (5, under(240, 1), "even"),
                   (5.5, under(325), "even"), (6, more(bounce(1), root=dict(yaw=360)), "out"),
                   (6.09, bounce(1), "even"), (6.5, bounce(0, .034), "out"), (7, bounce(-1), "in"),
                   (7.5, bounce(0, .034), "out"), (8, out, "out"))


@heed(0.1)
def dance_bossa_nova():
    """The hips draw eights on the floor. The head hangs in the air above them, then moves house in one jerk."""
    beats = []
    for i in range(32):
        beat, a = i / 4, math.pi * i / 4                              # one eight in four beats
        side = 1 if beat < 4 else -1
        like = pose(STAND, head=dict(side=.016 * side, tilt=-10 * side, yaw=2 + 10 * side))
        x, y = math.sin(a / 2 + .4), math.sin(a + .8)
        heel = lambda k, yaw: dict(nod=20 * max(k, 0), up=.012 * max(k, 0), yaw=yaw)
        p = pose(STAND, body=dict(side=.046 * x, fwd=.018 * y, yaw=24 * math.cos(a / 2 + .4), tilt=-13 * x,
                                  up=-.012 + .008 * math.cos(a)),
                 belly=dict(flat=.05), tail=dict(yaw=-34 * math.cos(a / 2), nod=12), foot__L=heel(-x, 6),
                 foot__R=heel(x, -6), wing__L=dict(lift=9 + 9 * x), wing__R=dict(lift=9 - 9 * x))
        beats.append((beat, steady(p, like), "snap" if i % 16 == 0 else "even"))
    return in_time(12, *beats, (8, beats[0][1], "snap"))


@heed(0.1)
def dance_old_waltz():
    """One, two, three: a long step down, two small ones up on its toes, and one wing behind its back, as it should be."""
    def hold(p, s, lift):
        """The wing on the side of the step is given to the partner, the other one is put away."""
        lead, put = ("L", "R") if s > 0 else ("R", "L")
        return pose(p, fan("." + lead, lift), {"wing." + put: dict(sweep=-18, lift=12)})
    def one(s):
        return hold(more(STAND, body=dict(up=-.034, nod=5, tilt=-15 * s, side=.042 * s, yaw=16 * s), belly=dict(flat=.16),
                         head=dict(tilt=11 * s, nod=-3, yaw=10 * s + 8),
                         tail=dict(nod=6, yaw=-22 * s), foot__L=dict(side=.020), foot__R=dict(side=-.020)), s, 26)
    def toes(s, high):
        return hold(more(STAND, body=dict(up=.020 * high, nod=-7, tilt=-5 * s, side=.012 * s, yaw=8 * s),
                         belly=dict(flat=-.10), head=dict(nod=-8, tilt=-8 * s, up=.006 * high, yaw=6 * s + 8),
                         foot=dict(nod=30 * high, up=.021 * high), tail=dict(nod=12), crest=dict(nod=-8)), s,
                         14 + 12 * high)
    beats = []
    for bar in range(4):
        s, t = (1, -1)[bar % 2], 3 * bar
        low = more(toes(s, .4), body=dict(up=-.008))
        beats += [(t, one(s), "soft"), (t + .3, one(s), "soft"), (t + 1, toes(s, .8), "out"), (t + 1.5, low, "soft"),
                  (t + 2, toes(s, 1.15), "out"), (t + 2.4, toes(s, 1), "soft")]
    return in_time(125 / 12, *beats, (12, beats[0][1], "soft"))


@heed(0.1)
def dance_classical_piano():
    """It conducts: down, in, out, up. The pianist has never noticed. At the end it thanks the orchestra."""
    def beat(lift, sweep, high, tilt, spread=1.0):
        p = more(STAND, body=dict(up=high, nod=-260 * high, tilt=tilt, yaw=6), belly=dict(flat=-4 * high),
                 head=dict(nod=4 - 300 * high, tilt=-tilt * 1.6, yaw=14), crest=dict(nod=-4), tail=dict(nod=8),
                 foot=dict(nod=max(900 * high, 0), up=max(.6 * high, 0)))
        return pose(p, fan(".L", lift, spread, sweep), {"wing.R": dict(sweep=-20, lift=0)})
    down, inwards, out, up = beat(-10, -6, -.024, 0), beat(-6, 84, -.004, 9), beat(32, -18, -.004, -12), beat(84, -14,
                                                                                                              .020, 0)
    little = lambda p: more(p, wing__L=dict(lift=14), body=dict(up=.004))
    thanks = pose(more(STAND, body=dict(nod=20, up=.004, fwd=-.010), head=dict(nod=16, yaw=14), tail=dict(nod=20),
                       foot__R=dict(fwd=-.024), bag=dict(nod=8)), fan(".L", 24), {"wing.R": dict(sweep=-20)})
    hush = pose(more(STAND, body=dict(up=.012, nod=-7), head=dict(nod=-10, yaw=20), belly=dict(flat=-.06)), fan("", 50))
    return in_time(19,
                   (0, down, "in"), (.35, little(down), "out"), (1, inwards, "in"), (1.35, little(inwards), "out"),
                   (2, out, "in"), (2.35, little(out), "out"), (3, up, "soft"), (3.4, little(up), "out"),
                   (4, down, "in"), (4.35, little(down), "out"), (5, inwards, "in"), (5.35, little(inwards), "out"),
                   (6, hush, "soft"), (6.5, hush, "soft"), (7, thanks, "soft"), (7.5, thanks, "soft"), (8, down, "soft"))


@heed(0.1)
def dance_ragtime_piano():
    """Struts past in profile, leaning so far back that the knees arrive first. Raises a hat that it does not own."""
    past = dict(root=dict(yaw=-46))
    def strut(foot):
        s = 1 if foot == "L" else -1
        p = more(STAND, body=dict(nod=-27, up=.012, fwd=-.020, tilt=5 * s), belly=dict(size=.05, flat=-.05),
                 head=dict(nod=14, tilt=-6 * s), tail=dict(nod=-16, yaw=12 * s),
                 crest=dict(nod=-10), wing=dict(sweep=-18, lift=4), **past)
        return more(p, **{"foot__" + foot: dict(up=.105, fwd=.085, nod=-30, side=-.010 * s)})
    def drop(s):
        return more(STAND, body=dict(nod=-12, up=-.026, fwd=-.010, tilt=-3 * s), belly=dict(flat=.16), head=dict(nod=10),
                    tail=dict(nod=4), wing=dict(sweep=-18, lift=10), **past)
    hat = pose(more(STAND, body=dict(nod=-9, up=.014, yaw=24), head=dict(nod=-8, yaw=56, tilt=-8), belly=dict(flat=-.06),
                    tail=dict(nod=14), wing=dict(lift=3), **past), fan(".R", 66))
    bow = pose(more(STAND, body=dict(nod=13, up=-.012, yaw=24), head=dict(nod=8, yaw=56), belly=dict(flat=.08),
                    tail=dict(nod=22), wing=dict(lift=3), **past), fan(".R", 16))
    beats = []
    for i in range(6):
        beats += [(i, strut("LR"[i % 2]), "out"), (i + .25, strut("LR"[i % 2]), "soft"),
                  (i + .6, drop((1, -1)[i % 2]), "in")]
    return in_time(12, *beats, (6, hat, "out"), (6.5, hat, "soft"), (7, bow, "in"), (7.4, bow, "soft"),
                   (8, beats[0][1], "out"))


@heed(0.1)
def dance_swing():
    """The learnt one: kick to the front, kick to the back, a wing out with each, satchel on the off-beat."""
    def kick(fwd):
        p = pose(STAND, body=dict(nod=-19 if fwd > 0 else 15, side=-.018, tilt=9, up=.026, yaw=-12 * fwd),
                 belly=dict(flat=-.08), tail=dict(nod=20 if fwd < 0 else -10),
                 foot__L=dict(fwd=.070 * fwd, up=.044, nod=-48 * fwd, side=.030, yaw=16),
                 foot__R=dict(side=.010, fwd=-.004, yaw=6), crest=dict(nod=-8),
                 wing=dict(lift=6, sweep=-8))
        p = pose(p, fan(".R" if fwd > 0 else ".L", 30))
        return more(steady(p), head=dict(nod=-1 - 3 * fwd, tilt=-10 * fwd, up=.024 + .008 * fwd, fwd=-.006 * fwd))
    down = more(STAND, body=dict(up=-.022, nod=4), belly=dict(flat=.11), head=dict(nod=8), wing=dict(lift=12))
    bar = [(0, down, "in"), (6, kick(1), "out"), (12, down, "in"), (18, kick(-1), "out")]
    keys = [(f + 24 * i, mirrored(p) if i % 2 else p, e) for i in range(4) for f, p, e in bar]
    return dict(loop=True, music_notes=True, eyes_expression="smile",
                keys=keys + [(96, down, "in")])


# ------------------------------------------------------------------------------------------ the stone, the peanut
@heed(0.25)
def stone_gaze():
    """Something is coming together up there. The beak opens by itself; at the bell the crow is on its toes."""
    up = more(STAND, head=dict(nod=-24, fwd=-.006, tilt=-5), body=dict(nod=-7), crest=dict(nod=8), tail=dict(nod=-6))
    drawn = say(more(up, body=dict(up=.010, nod=-3), head=dict(nod=-5, up=.012), wing=dict(lift=7), foot=dict(nod=8)),
                9)
    wow = say(more(up, body=dict(up=.022, nod=-4), belly=dict(flat=-.10), head=dict(nod=-5, up=.018),
                   wing=dict(spread=.26, lift=24), foot=dict(nod=24, up=.015), crest=dict(nod=-18, size=.2),
                   tail=dict(nod=14)), 24)
    after = say(more(up, head=dict(yaw=20, nod=3, tilt=-5), wing=dict(lift=6)), 14)
    return dict(events=dict(wow=51, wing_flap=53), keys=[
        (0, STAND, ""), (6, more(STAND, head=dict(nod=6), lid=dict(shut=.3)), "soft"), (12, up, "snap"),
        (22, up, "soft"), (48, drawn, "soft"), (50, more(drawn, body=dict(up=-.014)), "soft"),
        (54, wow, "snap"), (66, wow, "soft"), (76, after, "soft"), (86, after, "soft"),
        (89, more(STAND, head=dict(nod=-6)), "snap"), (100, STAND, "soft")])


@heed([0, 1.0], [.75, 0], [1.83, 1.0], [2.1, 0], [2.7, 1.0])
def find_glance():
    """Looks exactly where it is hidden. Notices. Has never looked anywhere in its life."""
    there = more(STAND, head=dict(fwd=.020, nod=7, up=.004), body=dict(nod=7, fwd=.006), crest=dict(nod=-14),
                 tail=dict(nod=10))
    away = more(STAND, body=dict(nod=-8, up=.006), head=dict(yaw=-40, nod=-17, tilt=6), wing=dict(sweep=-14, lift=2),
                pupil=dict(nod=-2))
    heels = more(away, foot=dict(nod=-16, up=.004), body=dict(nod=-4, up=.003))
    peep = more(away, head=dict(yaw=34, nod=16))
    return dict(keys=[
        (0, STAND, ""), (5, there, "snap"), (16, there, "soft"), (18, more(there, lid=dict(shut=.6)), "soft"),
        (22, away, "snap"), (30, say(heels, 7), "soft"), (38, say(away, 3), "soft"),
        (42, away, "soft"), (45, peep, "snap"), (49, peep, "soft"), (52, away, "snap"), (60, away, "soft"),
        (70, STAND, "soft")])


@heed(0.4)
def find_cheer():
    """There! One wing points, both feet run on the spot; then it remembers itself: a stiff little nod to the finder."""
    point = more(STAND, body=dict(nod=10, up=.014, yaw=10), head=dict(nod=-14, fwd=.008, yaw=-6),
                 wing__R=dict(spread=1, lift=12, sweep=62), crest=dict(nod=-14), tail=dict(nod=14))
    run = lambda s: say(more(point, body=dict(side=-.012 * s, tilt=5 * s),
                             **{"foot__" + ("L" if s > 0 else "R"): dict(up=.042, nod=30)}, wing__R=dict(lift=9 * s),
                             head=dict(tilt=-5 * s)), 10 + 12 * (s > 0))
    nod = more(STAND, body=dict(nod=12, up=-.004), head=dict(nod=18), wing=dict(lift=-6), tail=dict(nod=10))
    keys = [(0, STAND, ""), (4, more(STAND, body=dict(up=-.020, nod=4), belly=dict(flat=.1)), "out")]
    keys += [(8 + 4 * i, run((1, -1)[i % 2]), "soft") for i in range(6)]
    tall = more(STAND, body=dict(nod=-6, up=.008), head=dict(nod=2))
    return dict(eyes_expression="smile", events=dict(foot_down=[12, 16, 20, 24, 28]),
                keys=keys + [
        (33, tall, "snap"), (36, tall, "soft"), (41, nod, "soft"), (46, nod, "soft"), (56, STAND, "soft")])


CLIPS = {clip.__name__: clip for clip in (
    talk_bob, talk_nod, talk_excited, talk_wiggle, talk_shy, talk_proud, talk_think, talk_soft, talk_shift, count,
    happy_hop,
    wing_clap_tap,
    peer_close_in, peer_close, puff_ball_in, puff_ball, puff_ball_out, discover_jump, discover_jump_sit, surprised,
    celebrate, proud_wait,
    head_snap, neck_peek, think_tilt, spin, cry_quiet_in, cry_quiet, cry_settle, breathe_in, breathe_full, breathe_out,
    sigh_in, sigh,
    scrunch_ball, release_pop, music_listen, dance, dance_jazz_1920s, dance_lounge_jazz, dance_swing_jazz,
    dance_bossa_nova,
    dance_old_waltz, dance_classical_piano, dance_ragtime_piano, dance_swing, stone_gaze, find_glance, find_cheer)}
