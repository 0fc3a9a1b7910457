"""Reading, tea, toys and the hunt: the crow with things in front of it."""
import math

import numpy as np

from rig import BEAK, LATE, REST, STAND, at_you, basis, channel, frames, pose, stand_up, stay, vec

BEAK_TIP = vec(0, BEAK["y"] - .010, BEAK["tip"])
FREE = {("body", "nod"): 12, ("body", "yaw"): 9, ("body", "fwd"): .018, ("body", "up"): .008, ("body", "side"): .012,
        ("head", "nod"): 44, ("head", "yaw"): 30, ("head", "fwd"): .020, ("head", "up"): .024, ("head", "side"): .012}


def places(p):
    return stand_up({b: basis(b, c) for b, c in p.items()})


def beak_at(p):
    return (places(p)["head"] @ np.linalg.inv(REST["head"]) @ np.append(BEAK_TIP, 1))[:3]


def balls():
    """Points on the lower half of belly and chest, to keep a bowing crow off the floor."""
    a, b = np.meshgrid(np.radians([10, 35, 60, 85]), np.radians(range(0, 360, 30)))
    way = np.stack([np.cos(a) * np.cos(b), -np.sin(a), np.cos(a) * np.sin(b)], -1).reshape(-1, 3)
    return np.vstack([way * (.100, .088, .120) + (0, .144, -.026), way * (.080, .080, .068) + (0, .158, .036)])


BELLY = np.hstack([balls(), np.ones((96, 1))])


def off_the_floor(p):
    """Lift the body until belly and chest are clear; lay the bag flat when its hinge comes too low to hang."""
    for _ in range(3):
        low = (BELLY @ (places(p)["body"] @ np.linalg.inv(REST["body"])).T)[:, 1].min()
        if low < .014:
            p = pose(p, body=dict(up=p["body"].get("up", 0) + .014 - low))
    bow = p["body"].get("nod", 0)
    high = places(p)["bag"][1, 3]
    hang = math.acos(min(max((high - .044) / .064, -.15), 1))
    lift, b = max(.048 - high, 0), math.radians(bow)
    return pose(p, bag=dict(nod=max(math.degrees(hang + math.asin(.5 * math.sin(hang))) - bow, 0), up=lift * math.cos(b), fwd=-lift * math.sin(b)))


def reach(base, at, **layers):
    """`base` bent so that the beak's tip touches `at`: head, neck and body each give as much as they like to."""
    p = pose(base, **layers)
    names, scale = list(FREE), np.array([FREE[k] for k in FREE])
    for _ in range(3):
        x = np.zeros(len(names))

        def posed(x):
            return pose(p, *({b: {c: p.get(b, {}).get(c, 0) + d}} for (b, c), d in zip(names, x * scale)))

        for _ in range(8):
            now = beak_at(posed(x))
            J = np.stack([(beak_at(posed(x + e)) - now) / .02 for e in np.eye(len(x)) * .02], 1)
            x = x + np.linalg.solve(J.T @ J + 1e-5 * np.eye(len(x)), J.T @ (vec(at) - now) - 1e-5 * x)
        done = posed(x)
        clear = off_the_floor(done)
        lift = clear["body"].get("up", 0) - done["body"].get("up", 0)
        if lift < .001:
            break
        p = pose(p, body=dict(up=p.get("body", {}).get("up", 0) + lift))
    return clear


def more(p, **bones):
    """A pose with channels added to it instead of replaced."""
    extra = pose({}, **bones)
    return pose(p, {b: {c: p.get(b, {}).get(c, 0) + v for c, v in ch.items()} for b, ch in extra.items()})


def walks(clip, *steps, inside=False):
    """Steps (from frame, to frame, forward, to its left, leading foot) for a clip whose body the code moves along.

    Feet stay where they stand while the body passes over them; the keys become one a frame, so nothing else changes.
    `inside`: the clip's own root does the travelling, there and back again.
    """
    keys, end = clip["keys"], clip["keys"][-1][0]
    smooth = lambda a, b, t: (lambda u: u * u * (3 - 2 * u))(min(max((t - a) / (b - a), 0), 1))
    root = lambda t: sum((vec(f, s) * smooth(a, b, t) for a, b, f, s, _ in steps), np.zeros(2))
    other = dict(L="R", R="L")
    moves = [m for a, b, _, _, lead in steps for m in ((a, b, lead, root(b)), (b, b + 5, other[lead], root(b)))]
    names = {(b, c) for _, p, _ in keys for b in p for c in p[b]}
    out = []
    for t in range(end + 1):
        now = {}
        for b, c in names:
            now.setdefault(b, {})[c] = channel(keys, b, c, t + LATE.get(b, 0), end, False)
        for side in "LR":
            at, lift = np.zeros(2), 0
            for a, b, lead, goal in moves:
                if lead == side and t > a:
                    u = smooth(a, b, t)
                    at, lift = at + (goal - at) * u, 4 * u * (1 - u) * .022 if t < b else lift
            off = at - root(t)
            now = more(now, **{"foot__" + side: dict(fwd=off[0], side=off[1], up=lift, nod=lift * 700)})
        if inside:
            now = more(now, root=dict(fwd=root(t)[0], side=root(t)[1]))
        out.append((t, now, "soft"))
    if inside:
        return dict(clip, keys=out)
    travel = [[round(a / 24, 3), round(b / 24, 3), f, -s] for a, b, f, s, _ in steps]
    return dict(clip, keys=out, step_travel=travel)


def finished(make):
    """Last touches for every clip: tipped feet stand on their toes or heels, not in the table; a move of three or
    four frames is eased at both ends (a snap would spend itself in the first frame)."""
    def made():
        clip = make()
        keys, before = [], 0
        for t, p, ease in clip["keys"]:
            for side in (".L", ".R"):
                c = p.get("foot" + side, {})
                nod = math.radians(c.get("nod", 0))
                p = pose(p, {"foot" + side: dict(up=max(c.get("up", 0), (.036 if nod > 0 else .024) * abs(math.sin(nod))))})
            if ease == "snap" and t - before < 5:
                ease = "soft" if t - before < 4 else "out"
            keys.append((t, p, ease))
            before = t
        return dict(clip, keys=keys)
    made.__name__, made.__doc__ = make.__name__, make.__doc__
    return made


def spans(*pairs):
    return [[round(a / 24, 3), round(b / 24, 3)] for a, b in pairs]


# ------------------------------------------------------------------------------------------ poses that clips share
BLINK = pose(lid=dict(shut=.88))
SHUT = pose(lid=dict(shut=1), lid_low=dict(shut=.5))                       # under the painted arcs
SIT = pose(STAND, body=dict(up=-.045, nod=-3), belly=dict(size=.02, flat=.06), foot=dict(fwd=.014), tail=dict(nod=-4),
           wing=dict(lift=3), wing__R=dict(lift=2), head=dict(up=-.006))
READ = pose(SIT, body=dict(nod=11, up=-.036, fwd=.004), belly=dict(size=.10, flat=.16), wing=dict(lift=6), crest=dict(nod=4),
            head=dict(tilt=-2, yaw=0, nod=13, up=-.036), tail=dict(nod=12))      # round over the page; the code turns the head
ALERT = pose(STAND, body=dict(up=.010, nod=-8, fwd=-.006), head=dict(nod=5, tilt=3, yaw=0, up=.006), belly=dict(flat=-.06),
             crest=dict(nod=-18), wing=dict(lift=12), wing__R=dict(lift=9))


# ------------------------------------------------------------------------------------------ the summoned book
def book_summon():
    """Knocks on the desk twice, as at a door; listens; and has to lean a long way back, so large is what opens."""
    spot = (.012, .014, .215)
    aim = pose(STAND, body=dict(nod=-7, up=.006), head=dict(nod=-2, tilt=9, yaw=4), crest=dict(nod=-8))
    hit = reach(STAND, spot, lid=dict(shut=.3), tail=dict(nod=12))
    off = reach(STAND, (.012, .062, .205), tail=dict(nod=4))
    listen = pose(STAND, body=dict(nod=19, up=.004, fwd=.006), head=dict(nod=16, tilt=30, yaw=22, up=-.010),
                  crest=dict(nod=-16), tail=dict(nod=8), bag=dict(nod=8))
    oh = pose(STAND, body=dict(nod=4, up=.006), head=dict(nod=12, up=.004), eye=dict(size=.10), crest=dict(nod=-22), belly=dict(flat=-.05))
    lean = pose(STAND, body=dict(nod=-27, up=.004, fwd=-.030, tilt=3), head=dict(nod=17, up=.006, fwd=-.008, tilt=-4), eye=dict(size=.09),
                wing=dict(spread=.55, lift=26), wing__R=dict(lift=36), tail=dict(nod=-16), foot__L=dict(fwd=.012, nod=-22), crest=dict(nod=-18))
    teeter = more(lean, body=dict(nod=-5, tilt=-8), wing__L=dict(lift=30), wing__R=dict(lift=-22), foot__L=dict(up=.020, fwd=.016))
    approve = pose(STAND, body=dict(nod=5, up=-.006), head=dict(nod=17, tilt=-4, yaw=0), lid=dict(shut=.34), crest=dict(nod=-6), wing=dict(lift=10))
    return dict(events=dict(tap=[15, 22], book_appear=36), look_weight=.2, keys=[
        (0, STAND, ""), (8, aim, "soft"), (11, more(aim, body=dict(nod=-3), head=dict(nod=-6)), "soft"), (15, hit, "in"),
        (18, off, "out"), (22, hit, "in"), (28, listen, "out"), (35, more(listen, head=dict(tilt=3)), "soft"),
        (38, oh, "snap"), (40, oh, "soft"), (49, lean, "soft"), (53, teeter, "soft"), (57, lean, "soft"),
        (62, approve, "out"), (66, approve, "soft"), (74, STAND, "soft")])


def book_dismiss():
    """Closes the book with its beak, sets a foot on it like a stamp: returned. The foot finds only desk."""
    last = pose(STAND, body=dict(nod=13, fwd=.004), head=dict(nod=17, yaw=14, tilt=8, up=-.006), lid=dict(shut=.2))
    hook = reach(STAND, (-.15, .045, .215), tail=dict(yaw=12))
    over = reach(STAND, (.11, .20, .20), tail=dict(yaw=-12), crest=dict(nod=-8))
    lift = pose(STAND, body=dict(side=.022, tilt=-9, nod=-6, up=.008), head=dict(tilt=9, nod=14), tail=dict(yaw=10),
                foot__R=dict(up=.105, fwd=.110, nod=-24, side=.012), wing__R=dict(spread=.40, lift=36), wing__L=dict(spread=.3, lift=30))
    stamp = pose(STAND, body=dict(side=.004, tilt=3, nod=12, up=.002, fwd=.016), head=dict(tilt=-3, nod=10),
                 foot__R=dict(up=.034, fwd=.125, side=.012), wing__R=dict(lift=16))
    drop = pose(stamp, body=dict(up=-.020, nod=16, tilt=7, side=-.008), foot__R=dict(up=0, fwd=.110), eye=dict(size=.07),
                head=dict(nod=2, up=-.006), wing=dict(spread=.16, lift=20), crest=dict(nod=-18))
    gone = pose(STAND, body=dict(nod=8, side=.008, tilt=-4), head=dict(yaw=-6, nod=26, tilt=-16), crest=dict(nod=-10), foot__R=dict(fwd=.030, up=.022, nod=-10))
    done = pose(STAND, body=dict(nod=1), head=dict(nod=14, yaw=0), lid=dict(shut=.45))
    return dict(events=dict(book_close=21, foot_down=41, book_vanish=42), look_weight=.2, keys=[
        (0, STAND, ""), (7, last, "soft"), (11, last, "soft"), (17, hook, "soft"), (26, over, "soft"), (36, lift, "soft"),
        (38, lift, "soft"), (41, stamp, "in"), (42, stamp, "soft"), (46, drop, "snap"), (51, drop, "soft"),
        (56, gone, "out"), (64, gone, "soft"), (69, done, "out"), (73, done, "soft"), (80, STAND, "soft")])


def line(p, start, seconds_a_hop, *stops):
    """Eyes of a bird on a line: jump, hold, jump, hold. Who works beside it for an hour wants the holds long."""
    keys, t = [], start
    for yaw, nod, tilt in stops:
        at = more(p, head=dict(yaw=yaw, nod=nod, tilt=tilt))
        keys += [(t + 3, at, "snap"), (t + seconds_a_hop, at, "soft")]
        t += seconds_a_hop
    return keys


def book_read_stand():
    """The lines go down and the crow goes down with them; at the foot of the page it pops up again for the next. Some words
    are worth a second look, one line is funny, and one has to be shared."""
    def at(k):                                                            # k: 0 top line .. 3 last line
        return pose(STAND, body=dict(up=(.026, .006, -.016, -.038)[k], nod=(-11, -5, 2, 9)[k]), belly=dict(flat=(-.03, 0, .06, .14)[k]),
                    head=dict(nod=(-6, -3, 0, 3)[k], yaw=0, tilt=0), crest=dict(nod=(-10, -5, 2, 6)[k]), wing=dict(lift=(3, 4, 4, 3)[k]), foot=dict(nod=(16, 4, 0, 0)[k]),
                    tail=dict(nod=(-8, 0, 6, 12)[k], yaw=-5))
    plain, again = [(24, 0, -2), (9, 1, -2), (-7, 1, 0), (-23, 2, 3)], [(24, 0, -2), (8, 1, 0), (-8, 1, 2), (8, 3, -17), (8, 4, -20), (-23, 2, 3)]
    slow = [(24, 0, -2), (14, 1, -2), (2, 1, 0), (-11, 2, 2), (-23, 2, 3)]
    pages = [[plain, plain, again, plain], [slow, plain, "funny", again], [plain, slow, plain, "share"]]
    keys, t = [], 0
    for page, pace in zip(pages, (20, 24, 18)):
        for k, text in enumerate(page):
            stops = plain if isinstance(text, str) else text
            keys += line(at(k), t, pace, *stops)
            t += pace * len(stops)
            here = keys[-1][1]
            if text == "funny":                                           # only the shoulders laugh
                for i in range(5):
                    keys.append((t + 4 + 4 * i, more(here, wing=dict(lift=(20, 2)[i % 2]), body=dict(up=(.008, 0)[i % 2]), lid_low=dict(shut=.6)), "soft"))
                t += 26
            if text == "share":
                keys += [(t + 4, at_you(at(k), nod=-12, tilt=-9), "snap"), (t + 26, at_you(at(k), nod=-12, tilt=-9), "soft")]
                t += 26
            keys.append((t + 3, more(here, tail=dict(nod=26), body=dict(up=.006), head=dict(nod=-4)), "out"))
            t += 4
        keys += [(t + 4, pose(at(3), BLINK, head=dict(yaw=2, nod=4)), "in"), (t + 10, more(at(0), head=dict(yaw=24, tilt=-2)), "over")]
        t += 14
    first = more(at(0), head=dict(yaw=24, tilt=-2))
    return dict(loop=True, look_weight=.2, keys=[(0, first, "")] + keys[1:] + [(t, first, "soft")])


FLAT = pose(STAND, body=dict(nod=17, up=.004, fwd=.010, side=-.010, tilt=3), head=dict(nod=20, yaw=0, tilt=0, up=-.008, fwd=.006), bag=dict(nod=6),
            lid=dict(shut=.12), foot__L=dict(fwd=.135, up=.027, yaw=-6), foot__R=dict(side=.010, yaw=10), tail=dict(nod=6, yaw=-6))


def book_read_flat():
    """One foot on the page, so that it stays open; the foot ticks off every line that has been read. Not every line is
    believed at once."""
    tick = dict(foot__L=dict(nod=-24, up=.012))
    lines = [[(22, 0, 0), (9, 0, 0), (-5, 0, 0), (-19, 0, 3)], [(22, 3, 0), (7, 3, 0), (-8, 4, 3), (-20, 3, 4)],
             [(22, 6, 0), (8, 6, -2), (8, 9, -18), (8, 10, -20), (-8, 6, 0), (-20, 6, 4)]]
    doubt = pose(FLAT, head=dict(nod=2, yaw=-12, tilt=17), body=dict(nod=9), crest=dict(nod=-14, size=.2))
    nods = pose(FLAT, head=dict(nod=32), lid=dict(shut=.4))
    keys, t = [], 0
    for k, (text, pace) in enumerate(((0, 22), (1, 22), (2, 21), (0, 26), (2, 18), (1, 24), (0, 20), (1, 28))):
        row = line(FLAT, t, pace, *lines[text])
        keys += row
        end = row[-1]
        t += pace * len(lines[text])
        if k == 4:                                                        # looks up from it, and reads it once more
            keys += [(t + 4, doubt, "snap"), (t + 40, more(doubt, head=dict(tilt=-4)), "soft"), (t + 44, end[1], "snap")]
            t += 46
        if k == 6:
            keys += [(t + 4, nods, "out"), (t + 10, end[1], "soft")]
            t += 12
        keys += [(t + 3, more(end[1], **tick), "out"), (t + 6, end[1], "in"), (t + 9, end[1], "soft")]
        t += 9
    first = more(FLAT, head=dict(yaw=22))
    return dict(loop=True, look_weight=.2, keys=[(0, first, "")] + keys[1:] + [(t + 4, first, "snap"), (t + 8, first, "soft")])


def book_page_flat():
    """A page as large as a blanket: it takes the corner, walks it up on tiptoe, lets go and gets the wind in its face."""
    free = pose(STAND, body=dict(nod=8), head=dict(nod=10, yaw=-30, tilt=-5))
    grab = reach(STAND, (-.130, .034, .200), tail=dict(yaw=14))
    carry = reach(STAND, (-.11, .20, .215), tail=dict(yaw=8), crest=dict(nod=8))
    high = reach(pose(STAND, body=dict(up=.024, nod=-8), belly=dict(flat=-.10), foot=dict(nod=14)), (.02, .385, .175), crest=dict(nod=10),
                 wing=dict(spread=.20, lift=24), wing__R=dict(lift=17), tail=dict(nod=14))
    wind = pose(STAND, BLINK, body=dict(nod=-9, up=-.008, fwd=-.012), head=dict(nod=-4, yaw=10, tilt=9), crest=dict(nod=-46, size=.1),
                wing=dict(lift=17, spread=.08), belly=dict(size=.03))
    seen = pose(STAND, head=dict(yaw=34, nod=15, tilt=5), body=dict(yaw=5, nod=5), crest=dict(nod=-10))
    first = more(FLAT, head=dict(yaw=22))
    clip = dict(events=dict(page_grab=24, page_drop=70), look_weight=.1, keys=[
        (0, first, ""), (9, free, "soft"), (14, more(free, body=dict(nod=-6), head=dict(nod=-6)), "soft"), (23, grab, "soft"), (27, grab, "soft"),
        (46, carry, "soft"), (66, high, "soft"), (70, more(high, body=dict(up=.004)), "soft"), (74, pose(STAND, head=dict(nod=-6, yaw=12), jaw=dict(nod=12)), "out"),
        (79, wind, "snap"), (86, wind, "soft"), (91, seen, "snap"), (104, seen, "soft"), (118, first, "soft"), (120, first, "soft")])
    return walks(clip, (9, 18, 0, -.070, "R"), (32, 41, 0, .085, "L"), (45, 54, 0, .085, "L"), (58, 67, 0, .090, "L"), (93, 103, 0, -.095, "R"), (107, 117, 0, -.095, "R"))


def book_page_stand():
    """The page is a door: it fetches the edge, walks it open, and steps out of its way."""
    spot = pose(STAND, head=dict(yaw=-32, nod=-4, tilt=-4), body=dict(yaw=-6), crest=dict(nod=-8))
    grab = reach(STAND, (-.17, .225, .215), tail=dict(yaw=10))
    pull = reach(pose(STAND, body=dict(nod=-10, fwd=-.012)), (-.05, .235, .165), wing=dict(lift=14, spread=.08), tail=dict(nod=12))
    go = pose(STAND, body=dict(nod=8, fwd=.010), head=dict(nod=2, yaw=4), jaw=dict(nod=10))
    duck = pose(STAND, BLINK, body=dict(side=-.030, tilt=14, up=-.014), head=dict(tilt=12, yaw=8, nod=6), crest=dict(nod=24),
                foot__L=dict(up=.016, nod=12), wing=dict(lift=14))
    after = pose(STAND, head=dict(yaw=40, nod=-3, tilt=-6), body=dict(yaw=8, side=-.006), crest=dict(nod=-10))
    clip = dict(events=dict(page_grab=38, page_drop=78), look_weight=.1, keys=[
        (0, STAND, ""), (6, spot, "snap"), (10, spot, "soft"), (30, more(spot, body=dict(nod=6)), "soft"), (38, grab, "soft"), (42, grab, "soft"),
        (48, pull, "soft"), (72, more(pull, body=dict(nod=-2), head=dict(yaw=4)), "soft"), (78, go, "snap"), (84, duck, "snap"), (90, duck, "soft"),
        (95, after, "snap"), (106, after, "soft"), (114, STAND, "soft"), (116, STAND, "soft")])
    return walks(clip, (8, 18, .065, -.075, "R"), (22, 32, .065, -.075, "R"), (46, 58, -.065, .075, "L"), (62, 74, -.065, .075, "L"))


# ------------------------------------------------------------------------------------------ reading at the desk
LOWBOOK = pose(STAND, body=dict(nod=13, fwd=.004), head=dict(nod=20, yaw=0, tilt=0, up=-.008), lid=dict(shut=.10), bag=dict(nod=4), tail=dict(nod=5, yaw=-5))


def read_idle():
    """Reads with one eye, then has it checked by the other. Some lines need a second look, one needs the ceiling."""
    breathe = lambda p, k: more(p, belly=dict(size=.035 * k), body=dict(up=.003 * k), wing=dict(lift=2 * k))
    left = pose(LOWBOOK, head=dict(yaw=-34, tilt=-15, nod=17), body=dict(yaw=-4, side=.006), crest=dict(nod=-6))
    right = pose(LOWBOOK, head=dict(yaw=32, tilt=17, nod=17), body=dict(yaw=4, side=-.006), crest=dict(nod=-8))
    change = pose(LOWBOOK, BLINK, head=dict(nod=10, up=0), body=dict(nod=9))
    agree = pose(LOWBOOK, head=dict(nod=31), lid=dict(shut=.3))
    oh = pose(STAND, body=dict(nod=4, up=.006), head=dict(nod=20, yaw=0, tilt=0, up=.004), crest=dict(nod=-18, size=.25), eye=dict(size=.06), belly=dict(flat=-.05))
    away = pose(STAND, body=dict(nod=-4), head=dict(nod=-20, yaw=20, tilt=-12), crest=dict(nod=-8), lid=dict(shut=.12))
    foot = lambda k: more(right, foot__L=dict(nod=-30 * k, up=.010 * k))
    return dict(loop=True, look_weight=.2, keys=stay(
        breathe,
        (left, 2, (4, more(left, head=dict(yaw=8, nod=3)), "snap"), (40, more(left, head=dict(yaw=9, nod=4)), "soft"), (46, change, "in"), (51, right, "snap")),
        (right, 1, (4, more(right, head=dict(yaw=-7, nod=3)), "snap"), (32, more(right, head=dict(yaw=-8, nod=4)), "soft"), (37, LOWBOOK, "snap"), (43, LOWBOOK, "soft"),
         (47, agree, "out"), (53, LOWBOOK, "soft"), (60, left, "snap")),
        (left, 2, (4, oh, "snap"), (22, oh, "soft"), (27, more(left, head=dict(nod=8, fwd=.012)), "snap")),
        (more(left, head=dict(nod=8, fwd=.012)), 1, (6, change, "in"), (11, right, "snap")),
        (right, 2, (4, foot(1), "soft"), (8, foot(0), "soft"), (14, foot(1), "soft"), (18, foot(0), "soft"), (22, foot(1), "soft"), (26, foot(0), "soft")),
        (right, 1, (4, away, "snap"), (52, breathe(away, 1), "soft"), (56, LOWBOOK, "snap"), (66, left, "soft"))))


def page_turn():
    """A clerk's flick: corner up, over with it, foot on top before it changes its mind."""
    look = pose(LOWBOOK, head=dict(yaw=-20, tilt=-6))
    under = reach(STAND, (-.115, .016, .20), tail=dict(yaw=10))
    flick = reach(pose(STAND, body=dict(nod=-12, yaw=10, up=.010)), (.125, .350, .135), crest=dict(nod=20), tail=dict(yaw=-14), wing=dict(lift=18), belly=dict(flat=-.06))
    hold = pose(STAND, body=dict(nod=12, fwd=.012, tilt=3, side=-.008), head=dict(nod=16, yaw=16, tilt=-4), foot__L=dict(fwd=.125, up=.004, side=.012),
                wing=dict(lift=14, spread=.05), lid=dict(shut=.2), tail=dict(nod=6))
    up = pose(hold, body=dict(nod=-8, tilt=12, side=-.022, up=.008), foot__L=dict(fwd=.110, up=.095, nod=-24), head=dict(nod=18, yaw=8), wing=dict(spread=.4, lift=36))
    return dict(events=dict(page_grab=13, page_drop=27), look_weight=.2, keys=[
        (0, STAND, ""), (6, look, "snap"), (13, under, "soft"), (14, under, "soft"), (20, flick, "soft"), (24, up, "soft"), (27, hold, "in"),
        (31, more(hold, body=dict(up=-.004)), "out"), (42, hold, "soft"), (52, STAND, "soft")])


def scribble():
    """Writes it down: one line, another, a word from up there, full stop. Then it sees you looking, and lays a wing over it."""
    at = lambda x, z, y=.016: reach(pose(STAND, body=dict(tilt=x * 60)), (x, y, z), lid=dict(shut=.22), tail=dict(yaw=x * 300, nod=6), head=dict(tilt=x * 120))
    stroke = {k: at(*k) for k in ((.095, .20), (.020, .255), (.070, .20), (-.010, .255), (.035, .20), (-.050, .250))}
    a, b, c, d, e, f = stroke.values()
    think = pose(STAND, body=dict(nod=-5, side=-.008, tilt=4), head=dict(nod=-20, tilt=-13, yaw=-16), crest=dict(nod=-8), lid=dict(shut=.1))
    dot, high = at(-.068, .215, .012), at(-.068, .21, .095)
    back = pose(STAND, body=dict(nod=-5, fwd=-.010), head=dict(nod=22, tilt=-18, yaw=6), crest=dict(nod=-10))
    caught = at_you(nod=-5, eye=dict(size=.08), crest=dict(nod=-18, size=.25), body=dict(nod=-4, up=.010))
    cover = pose(STAND, body=dict(nod=19, up=.002, fwd=.010, tilt=6, yaw=-4), head=dict(nod=-14, yaw=40, tilt=-6), lid=dict(shut=.30), lid_low=dict(shut=.3),
                 wing__L=dict(spread=1, lift=4, sweep=88), crest=dict(nod=18), tail=dict(nod=8), bag=dict(nod=19))
    half = pose(STAND, wing__L=dict(spread=1, lift=44, sweep=60), body=dict(nod=6), head=dict(nod=0, yaw=36))
    return dict(side="left", events=dict(rustle=12, peck=95), look_weight=.15, keys=[
        (0, STAND, ""), (4, pose(STAND, head=dict(nod=-4, tilt=6), body=dict(nod=-4)), "soft"), (11, a, "soft"), (15, b, "soft"), (18, c, "soft"),
        (22, d, "soft"), (25, e, "soft"), (29, f, "soft"), (34, high, "soft"), (40, a, "soft"), (44, b, "soft"), (47, c, "soft"),
        (53, think, "out"), (63, think, "soft"), (66, pose(think, head=dict(yaw=8, tilt=12, nod=-22)), "snap"), (75, pose(think, head=dict(yaw=8, tilt=10, nod=-20)), "soft"),
        (80, e, "soft"), (83, d, "soft"), (86, f, "soft"), (91, high, "soft"), (95, dot, "in"),
        (97, dot, "soft"), (103, back, "out"), (113, back, "soft"), (117, caught, "snap"), (123, caught, "soft"), (127, half, "soft"), (132, cover, "soft"), (148, cover, "soft"),
        (153, half, "soft"), (161, STAND, "soft")])


# ------------------------------------------------------------------------------------------ reading on the cushion
def read_sit():
    """Sits over the page like a hen over an egg; sinks into the story without noticing; sits up again where it gets good."""
    breathe = lambda p, k: more(p, belly=dict(size=.035 * k), body=dict(up=.003 * k, nod=-1.2 * k), wing=dict(lift=3 * k), crest=dict(nod=-k))
    deep = more(READ, body=dict(nod=6, up=.005), head=dict(fwd=.012, nod=-3), crest=dict(nod=6), lid=dict(shut=.14), tail=dict(nod=8))
    good = more(READ, body=dict(nod=-13, up=.006), head=dict(nod=4, up=.020), belly=dict(flat=-.07), crest=dict(nod=-20, size=.25), tail=dict(nod=-6))
    toes = lambda k: more(deep, foot__R=dict(nod=-34 * k, up=.012 * k, fwd=.045))
    tuck = lambda s: more(READ, body=dict(tilt=7 * s, side=-.006 * s, up=.003), tail=dict(yaw=18 * s), wing=dict(lift=4))
    return dict(pose="sits", loop=True, breath_rate=.9, keys=stay(
        breathe,
        (READ, 3), (more(READ, body=dict(nod=3)), 2), (deep, 3, (5, toes(1), "soft"), (9, toes(0), "soft"), (17, toes(1), "soft"), (21, toes(0), "soft"), (25, toes(1), "soft"), (30, toes(0), "soft")),
        (deep, 1, (5, good, "snap"), (34, good, "soft")),
        (READ, 2, (7, tuck(1), "soft"), (14, tuck(-1), "soft"), (20, READ, "soft"))))


def read_sit_think():
    """Takes a word off the page, chews it, swallows it, finds it good."""
    away = pose(READ, body=dict(nod=-6, yaw=-4), head=dict(nod=-14, yaw=-22, tilt=9, up=0), crest=dict(nod=-10), lid=dict(shut=.12))
    chew = lambda open_, side: more(away, jaw=dict(nod=open_), head=dict(yaw=side, tilt=side * .7, nod=-open_ * .25))
    still = pose(away, head=dict(nod=-17, yaw=-20, tilt=13), lid=dict(shut=.28))
    gulp = pose(READ, BLINK, body=dict(nod=-4, up=-.041), head=dict(nod=-19, yaw=-8, up=.008, tilt=2), belly=dict(size=.0, flat=-.02))
    down = pose(READ, body=dict(nod=1), head=dict(nod=9, yaw=-4), belly=dict(size=.07, flat=.09), lid=dict(shut=.35), lid_low=dict(shut=.4), wing=dict(lift=8))
    return dict(pose="sits", next="read_sit", look_weight=.35, keys=[
        (0, READ, ""), (3, pose(READ, BLINK), "in"), (8, away, "snap"), (13, chew(15, 4), "out"), (17, chew(1, 1), "soft"), (21, chew(17, -5), "out"), (25, chew(1, -1), "soft"),
        (29, chew(13, 4), "out"), (33, chew(0, 0), "soft"), (40, still, "soft"), (54, still, "soft"), (60, gulp, "soft"), (67, down, "snap"), (80, down, "soft"), (94, READ, "soft"), (96, READ, "soft")])


def read_sit_yawn():
    """A yawn that nobody is to see: behind the wing, and afterwards there was none."""
    feel = pose(READ, body=dict(nod=-3), head=dict(nod=-4, yaw=12), eye=dict(size=.05), jaw=dict(nod=5), crest=dict(nod=-9))
    wing = pose(wing__L=dict(spread=.92, lift=27, sweep=74), wing_flex2__L=dict(curl=-10))
    half = pose(wing__L=dict(spread=.45, lift=62, sweep=26), wing_flex2__L=dict(curl=-10))                    # over the floor, not through it
    yawn = pose(READ, SHUT, wing, body=dict(nod=-10, up=-.040), head=dict(nod=-20, yaw=4, tilt=-7, up=.010), jaw=dict(nod=38), belly=dict(size=.07), crest=dict(nod=10))
    none = pose(READ, body=dict(nod=-5, up=-.042), head=dict(nod=1, yaw=0, tilt=2), crest=dict(nod=-12), belly=dict(flat=-.02))
    return dict(pose="sits", next="read_sit", look_weight=.3, eyes_closed=spans((10, 33)), keys=[
        (0, READ, ""), (4, feel, "soft"), (8, pose(feel, half), "in"), (12, pose(feel, wing, BLINK), "out"), (17, yawn, "soft"), (25, more(yawn, jaw=dict(nod=4), head=dict(nod=-4, tilt=-4)), "soft"),
        (30, pose(READ, wing, BLINK, head=dict(nod=4), jaw=dict(nod=4)), "soft"), (34, pose(READ, half, head=dict(nod=3)), "in"), (39, none, "out"), (42, none, "soft"), (47, READ, "soft")])


def read_sit_shift():
    """A foot has gone to sleep: out with it, shaken, back under the feathers."""
    lean = pose(READ, body=dict(tilt=15, side=-.020, up=-.034, nod=-16, fwd=-.014), head=dict(tilt=-12, nod=27, yaw=16), wing__R=dict(lift=0), wing__L=dict(lift=16), tail=dict(yaw=-12, nod=4))
    out = lambda k: pose(lean, foot__L=dict(fwd=.155, up=.072 + .0012 * k, nod=-40 - k, yaw=k, side=.030))
    return dict(pose="sits", next="read_sit", look_weight=.4, keys=[
        (0, READ, ""), (6, lean, "soft"), (11, out(0), "out"), (14, out(26), "soft"), (17, out(-26), "soft"), (20, out(26), "soft"), (23, out(-20), "soft"), (28, lean, "soft"),
        (32, more(READ, body=dict(tilt=-5, side=.006, up=-.004), belly=dict(flat=.06), wing=dict(lift=5)), "in"), (36, more(READ, body=dict(tilt=2)), "soft"), (41, READ, "soft")])


def read_sit_waft():
    """Too comfortable to get up: fans the page over with both wings. Twice too little, once a bit much."""
    wings = lambda spread, lift, sweep: pose(wing=dict(spread=spread, lift=lift, sweep=sweep))
    eye = pose(READ, head=dict(yaw=-14, nod=6, tilt=-8))
    back, fan = pose(READ, wings(.5, 44, 0), body=dict(nod=6)), pose(READ, wings(.5, 20, 10), body=dict(nod=12))
    wide = pose(READ, wings(1, 58, 0), body=dict(nod=-10, up=-.030), head=dict(nod=16, up=-.024), lid=dict(shut=.25), tail=dict(nod=24), crest=dict(nod=-8))
    slam = pose(READ, wings(1, 8, 18), body=dict(nod=17, up=-.030), head=dict(nod=2), tail=dict(nod=-4), lid=dict(shut=.6))
    blown = pose(READ, BLINK, wings(1, 26, 14), crest=dict(nod=-50, size=.1), head=dict(nod=-8, tilt=6, up=-.020), body=dict(nod=-6, up=-.040))
    follow = pose(READ, wings(.4, 34, 0), head=dict(yaw=20, nod=4, up=-.024), body=dict(nod=2, up=-.042), crest=dict(nod=-14))
    return dict(pose="sits", next="read_sit", look_weight=.3, events=dict(page_flip=42), keys=[
        (0, READ, ""), (4, eye, "snap"), (9, back, "soft"), (13, fan, "in"), (17, back, "soft"), (21, fan, "in"), (27, more(eye, head=dict(tilt=14, yaw=10)), "snap"), (35, wide, "soft"),
        (38, wide, "soft"), (42, slam, "in"), (47, blown, "out"), (53, blown, "soft"), (57, follow, "snap"), (64, follow, "soft"), (72, READ, "soft")])


def book_bag_pull():
    """A book far too big for the bag: a tug, a better tug, and then it comes, and the crow sits down."""
    look = pose(STAND, body=dict(nod=5, yaw=3), head=dict(yaw=30, nod=26, tilt=8), crest=dict(nod=-8))
    inside = reach(STAND, (.086, .150, .128), crest=dict(nod=6))
    feel = more(inside, head=dict(yaw=6, tilt=7), body=dict(tilt=-2))
    tug = reach(pose(STAND, body=dict(nod=-12, fwd=-.010)), (.085, .262, .145), wing=dict(lift=16, spread=.08), tail=dict(nod=12), lid=dict(shut=.35))
    brace = more(inside, body=dict(up=-.014, nod=4), belly=dict(flat=.08))
    brace = pose(brace, wing=dict(spread=.30, lift=22), wing__R=dict(lift=30), tail=dict(nod=-6), foot__R=dict(fwd=.022, side=-.012))
    haul = reach(pose(STAND, body=dict(nod=-18, up=.018, fwd=-.018, tilt=4), belly=dict(flat=-.10)), (.085, .300, .118), lid=dict(shut=.55),
                 wing=dict(spread=.62, lift=40), wing__R=dict(lift=52), tail=dict(nod=22), foot__R=dict(up=.034, fwd=.040, nod=-22, side=-.010), crest=dict(nod=22))
    shake = more(haul, body=dict(tilt=-4), head=dict(tilt=6), wing__L=dict(lift=-16), wing__R=dict(lift=-24))
    pop = pose(STAND, body=dict(nod=-26, up=.008, fwd=-.034), head=dict(nod=-2, yaw=6, tilt=-4), jaw=dict(nod=20), eye=dict(size=.09), wing=dict(spread=.8, lift=56),
               foot=dict(up=.030, fwd=.050, nod=-36), tail=dict(nod=20), crest=dict(nod=20))
    plump = pose(SIT, body=dict(nod=-13, fwd=-.022, up=-.048), belly=dict(size=.04, flat=.16), head=dict(nod=8, yaw=0, tilt=4), foot=dict(fwd=.070, up=.016, nod=-48),
                 foot__L=dict(yaw=18), foot__R=dict(yaw=-14), wing=dict(spread=.28, lift=12), eye=dict(size=.05), crest=dict(nod=-16))
    sat = pose(plump, belly=dict(size=.02, flat=.06), wing=dict(spread=0, lift=12), eye=dict(size=0), head=dict(nod=10, tilt=-9))
    rise = pose(STAND, body=dict(nod=16, up=-.014, fwd=.006), head=dict(nod=4), wing=dict(lift=18), tail=dict(nod=10))
    proud = pose(STAND, body=dict(nod=-5, up=.006), head=dict(nod=2, yaw=0, tilt=-7), lid=dict(shut=.2), crest=dict(nod=-8))
    return dict(events=dict(grab=14, tug=23, tug2=43, out=62), look_weight=.2, keys=[
        (0, STAND, ""), (5, look, "snap"), (8, look, "soft"), (13, inside, "soft"), (19, feel, "soft"), (24, tug, "snap"), (28, tug, "soft"), (32, inside, "soft"), (39, brace, "soft"),
        (45, haul, "snap"), (48, shake, "soft"), (51, haul, "soft"), (54, shake, "soft"), (57, haul, "soft"), (60, more(shake, body=dict(nod=-3)), "soft"), (65, pop, "snap"), (70, plump, "in"),
        (75, sat, "out"), (92, sat, "soft"), (99, rise, "soft"), (106, proud, "soft"), (114, STAND, "soft")])


# ------------------------------------------------------------------------------------------ tea
CUP, POT = (0, .112, .20), (0, .14, .262)                # where the tea and the pot's round side are, feet at the origin
CUPS, POTS = [("cup", (0, 0, .205))], [("pot", (0, 0, .385))]
PLEASED = pose(lid=dict(shut=.22), lid_low=dict(shut=.62))


def sip():
    """Drinks as birds do, head back and let it run; one eye into the cup: enough for another, and that one is tasted."""
    dip = reach(STAND, CUP, lid=dict(shut=.3), tail=dict(nod=6))
    back = pose(STAND, SHUT, body=dict(nod=-11, up=.008), head=dict(nod=-33, tilt=-3, up=.010), crest=dict(nod=12), tail=dict(nod=8))
    gulp = more(back, head=dict(nod=6, up=-.008), belly=dict(size=.05))
    peer = pose(STAND, body=dict(nod=14, fwd=.006), head=dict(nod=20, yaw=-24, tilt=-26), crest=dict(nod=-10))
    note = at_you(nod=-5, tilt=-6, lid=dict(shut=.2), lid_low=dict(shut=.5))
    def taste(s):
        return pose(STAND, SHUT, body=dict(nod=-5, tilt=-6 * s, side=.010 * s), belly=dict(size=.06), head=dict(nod=-7, tilt=9 * s), crest=dict(nod=6), wing=dict(lift=12), tail=dict(yaw=-10 * s))
    return dict(events=dict(sip=[13, 63]), look_weight=.2, keys=[
        (0, STAND, ""), (7, pose(STAND, body=dict(nod=-3), head=dict(nod=12)), "soft"), (12, dip, "soft"), (16, dip, "soft"), (23, back, "soft"), (26, back, "soft"), (29, gulp, "out"),
        (32, back, "soft"), (38, peer, "soft"), (50, peer, "soft"), (62, dip, "soft"), (68, dip, "soft"), (76, back, "soft"), (82, gulp, "out"), (90, taste(1), "soft"), (102, taste(-1), "soft"),
        (113, taste(.6), "soft"), (118, note, "out"), (130, note, "soft"), (138, STAND, "soft")])


def tea_cups():
    """Yours goes first and goes far, with the whole forehead; its own is hooked an inch nearer."""
    low = reach(STAND, (-.06, .085, .175), body=dict(up=-.004), tail=dict(nod=-4))
    shove = reach(pose(STAND, body=dict(nod=10, fwd=.022)), (-.08, .095, .285), tail=dict(nod=18), wing=dict(lift=18), foot__R=dict(fwd=-.040, nod=22), crest=dict(nod=22), lid=dict(shut=.55))
    check = pose(STAND, body=dict(nod=2), head=dict(yaw=-12, nod=12, tilt=10), crest=dict(nod=-8))
    hook = reach(STAND, (.075, .115, .245), tail=dict(yaw=-10))
    pull = reach(pose(STAND, body=dict(nod=-4, fwd=-.014)), (.060, .115, .165), lid=dict(shut=.3), tail=dict(yaw=-8, nod=6))
    weigh = pose(STAND, head=dict(yaw=-16, nod=15, tilt=-8), body=dict(nod=4))
    mine = pose(STAND, head=dict(yaw=18, nod=16, tilt=8), body=dict(nod=4))
    return dict(events=dict(push_user=15, set_user=27, push_crow=47, set_crow=57), look_weight=.2, keys=[
        (0, STAND, ""), (6, pose(STAND, body=dict(nod=-5, fwd=-.008), head=dict(nod=8, yaw=-8)), "soft"), (14, low, "soft"), (17, low, "soft"), (27, shove, "soft"), (30, shove, "soft"),
        (36, check, "out"), (41, check, "soft"), (46, hook, "soft"), (48, hook, "soft"), (57, pull, "soft"), (60, pull, "soft"), (64, weigh, "snap"), (69, weigh, "soft"), (72, mine, "snap"),
        (78, mine, "soft"), (86, STAND, "soft")])


def tea_serve():
    """Sets a cup straight by a hair, steps back like a painter, and has to move it by one more hair."""
    touch = reach(STAND, (.050, .095, .175), tail=dict(yaw=-8))
    nudge = reach(STAND, (.028, .095, .180), tail=dict(yaw=-4), lid=dict(shut=.3))
    back = pose(STAND, body=dict(nod=-12, fwd=-.026, up=.006), head=dict(nod=20, tilt=-20, yaw=2, fwd=-.006), crest=dict(nod=-12), lid__R=dict(shut=.90), lid_low__R=dict(shut=.4), tail=dict(nod=8))
    hair = reach(STAND, (.036, .095, .172), lid=dict(shut=.2))
    done = pose(STAND, body=dict(nod=-4, up=.004), head=dict(nod=11, yaw=0, tilt=0), lid=dict(shut=.42), crest=dict(nod=-4))
    return dict(events=dict(cup_touch=12, cup_set=44), look_weight=.2, keys=[
        (0, STAND, ""), (11, touch, "soft"), (18, nudge, "soft"), (20, nudge, "soft"), (27, back, "soft"), (37, more(back, head=dict(tilt=3)), "soft"), (43, hair, "soft"), (44, hair, "soft"),
        (46, reach(STAND, (.031, .095, .174)), "out"), (52, done, "soft"), (58, done, "soft"), (66, STAND, "soft")])


def tea_lid():
    """One tap on the lid, then an ear to the pot: is anybody ready in there."""
    tap = reach(pose(STAND, body=dict(nod=10, fwd=.014, up=.008)), (0, .206, .312), tail=dict(nod=16), foot=dict(nod=14), lid=dict(shut=.4))
    up = reach(pose(STAND, body=dict(nod=-10, up=.012)), (0, .345, .190), tail=dict(nod=2), crest=dict(nod=-10), belly=dict(flat=-.06))
    ear = pose(STAND, body=dict(nod=20, fwd=.030, side=.004), head=dict(nod=-14, yaw=-52, tilt=-8, fwd=.016), lid=dict(shut=.35), crest=dict(nod=-14), tail=dict(nod=8), bag=dict(nod=6))
    return dict(events=dict(lid_tap=13), look_weight=.2, keys=[
        (0, STAND, ""), (9, up, "soft"), (13, tap, "in"), (17, up, "out"), (23, ear, "soft"), (32, more(ear, head=dict(tilt=3)), "soft"), (34, pose(ear, BLINK), "in"), (37, ear, "out"),
        (40, pose(STAND, head=dict(nod=9), body=dict(nod=2)), "soft"), (48, STAND, "soft")])


def tea_knock():
    """Knocks at the teapot like a caller at a door, and stands to attention until someone opens."""
    hit = reach(STAND, POT, tail=dict(nod=10), lid=dict(shut=.25))
    off = reach(STAND, (0, .165, .225), tail=dict(nod=2))
    stand = pose(STAND, body=dict(nod=-9, up=.014, fwd=-.016), head=dict(nod=9, yaw=0, tilt=0, up=.008), belly=dict(flat=-.09), wing=dict(lift=0), foot=dict(yaw=0, fwd=-.006), tail=dict(nod=-8, yaw=0),
                 crest=dict(nod=-12))
    hope = more(stand, head=dict(yaw=6, tilt=13, nod=2, fwd=.010), body=dict(nod=4))
    return dict(events=dict(tap=[9, 14, 19]), look_weight=.3, keys=[
        (0, STAND, ""), (5, pose(STAND, body=dict(nod=-4), head=dict(nod=-6)), "soft"), (9, hit, "in"), (12, off, "out"), (14, hit, "in"), (17, off, "out"), (19, hit, "in"),
        (25, stand, "out"), (31, stand, "soft"), (34, hope, "soft"), (41, hope, "soft"), (48, STAND, "soft")])


def tea_want():
    """Looks at the pot. Looks at you. Looks at the pot. Says nothing; one foot does."""
    pot = pose(STAND, body=dict(nod=9, fwd=.012), head=dict(nod=2, yaw=2, tilt=-4, fwd=.010), crest=dict(nod=-10))
    you = pose(STAND, body=dict(nod=3, yaw=-6), head=dict(yaw=-46, nod=-5, tilt=-7), crest=dict(nod=-4))
    you2 = more(you, head=dict(tilt=-9, nod=4))
    pot2 = pose(pot, body=dict(nod=13, fwd=.022), foot__R=dict(fwd=.040), head=dict(nod=-1, tilt=6, fwd=.014))
    step = pose(pot, foot__R=dict(fwd=.020, up=.026, nod=14), body=dict(side=.012, nod=11, fwd=.016))
    return dict(look_weight=.3, keys=[
        (0, STAND, ""), (4, pot, "snap"), (12, pot, "soft"), (15, you, "snap"), (22, you, "soft"), (25, you2, "soft"), (29, you2, "soft"), (32, pot, "snap"), (35, step, "out"), (38, pot2, "in"),
        (50, pot2, "soft"), (58, STAND, "soft")])


def tea_proud():
    """Chest out, chin up, eyes on the ceiling; one eye comes down to see whether you have noticed."""
    puff = pose(STAND, body=dict(nod=-16, up=.014), belly=dict(size=.08, flat=-.06), head=dict(nod=-5, yaw=14, tilt=-6, up=.008), lid=dict(shut=.45), crest=dict(nod=-16), tail=dict(nod=18),
                wing=dict(lift=16), wing__R=dict(lift=13))
    peek = pose(puff, head=dict(nod=8, yaw=-6, tilt=8), lid__L=dict(shut=.10), lid__R=dict(shut=.62))
    return dict(look_weight=.3, keys=[
        (0, STAND, ""), (4, pose(STAND, body=dict(nod=7, up=-.008), head=dict(nod=6)), "soft"), (10, puff, "over"), (19, more(puff, body=dict(nod=-2)), "soft"), (22, peek, "snap"), (28, peek, "soft"),
        (31, puff, "snap"), (35, puff, "soft"), (43, STAND, "soft")])


def tea_wait():
    """Waits correctly, but its feet shuffle towards the pot. It notices, and shuffles them back."""
    eye = pose(STAND, head=dict(yaw=34, nod=6, tilt=6), body=dict(yaw=5))
    def shuffle(k, foot):                                                 # k: how far it has crept to its left
        other = "R" if foot == "L" else "L"
        return pose(eye, root=dict(side=k * .052, yaw=k * 16), body=dict(yaw=5, tilt=-4 if foot == "L" else 4, nod=4 * k), head=dict(yaw=34 - 10 * k, nod=7, fwd=.008 * k),
                    **{"foot__" + foot: dict(up=.016, nod=12), "foot__" + other: dict(up=0, nod=0)})
    there = pose(eye, root=dict(side=.052, yaw=16), body=dict(nod=10, fwd=.014), head=dict(yaw=22, nod=8, fwd=.012, tilt=8), crest=dict(nod=-12), foot=dict(up=0, nod=0))
    caught = pose(there, head=dict(yaw=-14, nod=-3, tilt=0, fwd=0), body=dict(nod=-4, up=.008, fwd=0), eye=dict(size=.06), crest=dict(nod=-20))
    home = pose(STAND, body=dict(nod=-5, up=.006), head=dict(nod=-10, yaw=-18, tilt=-5), lid=dict(shut=.3), crest=dict(nod=-4))
    back = lambda k, foot: pose(home, root=dict(side=k * .052, yaw=k * 16), **{"foot__" + foot: dict(up=.016, nod=12)})
    return dict(look_weight=.3, keys=[
        (0, STAND, ""), (4, eye, "snap"), (14, eye, "soft"), (17, shuffle(.15, "L"), "soft"), (20, shuffle(.3, "R"), "soft"), (23, shuffle(.45, "L"), "soft"), (26, shuffle(.6, "R"), "soft"),
        (29, shuffle(.75, "L"), "soft"), (32, shuffle(.9, "R"), "soft"), (35, there, "soft"), (48, there, "soft"), (51, caught, "snap"), (58, caught, "soft"), (61, back(.8, "R"), "soft"),
        (64, back(.55, "L"), "soft"), (67, back(.3, "R"), "soft"), (70, back(.1, "L"), "soft"), (73, home, "soft"), (84, home, "soft"), (92, STAND, "soft")])


def tea_pot_nudge():
    """Gives the pot one poke your way and studies the ceiling: it moved by itself."""
    poke = reach(pose(STAND, body=dict(nod=6, fwd=.010)), (0, .135, .285), lid=dict(shut=.45), tail=dict(nod=14), wing=dict(lift=14))
    wind = pose(STAND, body=dict(nod=-8, fwd=-.016), head=dict(nod=10, fwd=-.006), crest=dict(nod=-8))
    sky = pose(STAND, body=dict(nod=-7, up=.006, yaw=6), head=dict(nod=-24, yaw=32, tilt=-10), crest=dict(nod=6), lid=dict(shut=.12), wing=dict(lift=2), tail=dict(yaw=12))
    peek = pose(STAND, body=dict(nod=-5, yaw=3), head=dict(nod=-6, yaw=-34, tilt=-5), lid=dict(shut=.36))
    return dict(events=dict(tap=13), look_weight=.2, keys=[
        (0, STAND, ""), (8, wind, "soft"), (12, poke, "in"), (15, more(poke, body=dict(nod=2)), "soft"), (21, sky, "snap"), (33, more(sky, head=dict(yaw=4)), "soft"), (36, peek, "snap"),
        (42, peek, "soft"), (50, STAND, "soft")])


PUSH = pose(STAND, body=dict(nod=30, up=.008, fwd=.030), head=dict(nod=14, yaw=0, tilt=0, fwd=.016, up=-.010), crest=dict(nod=30), tail=dict(nod=24), wing=dict(lift=20), lid=dict(shut=.62),
            lid_low=dict(shut=.4), bag=dict(nod=40), foot=dict(fwd=-.030, nod=10))


def tea_push_pot():
    """Forehead against the pot, feet running on the smooth table, and it tips by a thumb's width."""
    def run(k, foot, push=0):
        other = "R" if foot == "L" else "L"
        return more(pose(PUSH, **{"foot__" + foot: dict(fwd=-.075, nod=34, up=.010), "foot__" + other: dict(fwd=-.008, nod=0, up=0)}),
                    body=dict(tilt=4 if foot == "L" else -4, fwd=push, up=-.003 * k), head=dict(tilt=-3 if foot == "L" else 3), wing=dict(lift=6 * k))
    seen = pose(PUSH, body=dict(nod=23, up=.004, fwd=.034), head=dict(yaw=-58, nod=-7, tilt=-8, fwd=.016, up=-.006), lid=dict(shut=.10), lid_low=dict(shut=0), crest=dict(nod=8))
    keys, t = [], 14
    for i in range(12):
        if i == 6:                                                        # does anybody see this
            keys += [(t, seen, "soft"), (t + 9, more(seen, head=dict(tilt=-5)), "soft")]
            t += 13
        keys.append((t, run(i % 2, "LR"[i % 2], min(i, 9) * .0016), "soft"))
        t += 4 if i < 6 else 3
    done = pose(STAND, body=dict(nod=-3, up=-.008), belly=dict(flat=.07), head=dict(nod=10, tilt=4), jaw=dict(nod=14), lid=dict(shut=.35), wing=dict(lift=13))
    return dict(look_weight=.1, keys=[
        (0, STAND, ""), (6, pose(STAND, body=dict(nod=-9, fwd=-.014), head=dict(nod=9), wing=dict(lift=12)), "soft"), (11, PUSH, "in")] + keys +
        [(t + 2, done, "soft"), (t + 10, more(done, jaw=dict(nod=-10)), "soft"), (t + 18, STAND, "soft")])


def tea_pot_push_out():
    """Takes its forehead off the pot and stays ready, in case the pot comes after it."""
    off = pose(STAND, body=dict(nod=-11, fwd=-.022, up=-.006), head=dict(nod=12, yaw=0, tilt=0), wing=dict(spread=.34, lift=34), crest=dict(nod=-8), eye=dict(size=.05), foot__L=dict(fwd=-.012), foot__R=dict(fwd=-.034))
    sure = pose(STAND, body=dict(nod=2), head=dict(nod=8, tilt=-9), lid=dict(shut=.35), wing=dict(lift=12))
    return dict(look_weight=.3, keys=[
        (0, PUSH, ""), (4, more(PUSH, body=dict(up=-.004)), "soft"), (10, off, "snap"), (20, off, "soft"), (26, sure, "soft"), (32, sure, "soft"), (40, STAND, "soft")])


def tea_sigh_with():
    """The warm tea arrives: it fills up to a ball from the feet, and goes down by its own height in breath."""
    full = pose(STAND, SHUT, body=dict(nod=-9, up=.010), belly=dict(size=.13, flat=-.06), head=dict(nod=-10, tilt=-3, up=.012), wing=dict(lift=26), wing__R=dict(lift=22), tail=dict(nod=10), crest=dict(nod=-6))
    out = pose(STAND, SHUT, body=dict(nod=4, up=-.034), belly=dict(size=.01, flat=.15), head=dict(nod=15, tilt=-12, yaw=8, up=-.012), jaw=dict(nod=12), wing=dict(lift=2), tail=dict(nod=-8), crest=dict(nod=16))
    rest = pose(out, jaw=dict(nod=0), head=dict(nod=17, tilt=-14), body=dict(up=-.032))
    wake = pose(STAND, PLEASED, body=dict(up=-.014, nod=1), head=dict(nod=7, tilt=-8, yaw=4), belly=dict(flat=.05))
    return dict(eyes_closed=spans((11, 64)), eyes_expression="smile", look_weight=.3, breath_rate=.6, keys=[
        (0, STAND, ""), (10, pose(STAND, lid=dict(shut=.8), belly=dict(size=.03), head=dict(nod=4)), "soft"), (28, full, "soft"), (34, more(full, belly=dict(size=.01)), "soft"), (50, out, "soft"), (56, rest, "soft"),
        (64, more(rest, belly=dict(size=.02)), "soft"), (70, wake, "soft"), (76, wake, "soft"), (86, STAND, "soft")])


def tea_sigh():
    """Breathes out and sees its own breath; looks after the little cloud until it stands on tiptoe and has to catch itself."""
    take = pose(STAND, body=dict(nod=-7, up=.008), belly=dict(size=.08), head=dict(nod=-4, tilt=3), wing=dict(lift=14), lid=dict(shut=.35))
    puff = pose(STAND, body=dict(nod=7, up=-.016), belly=dict(flat=.11), head=dict(nod=3, fwd=.012, tilt=0), jaw=dict(nod=22), wing=dict(lift=4), lid=dict(shut=.25))
    def after(k, drift):                                                  # k: how high the cloud is by now
        return pose(STAND, body=dict(nod=2 - 7 * k, up=.026 * k, fwd=.010 * k), belly=dict(flat=-.10 * k), head=dict(nod=4 - 30 * k, yaw=drift, tilt=-drift * .5, up=.010 * k), foot=dict(nod=26 * k),
                    crest=dict(nod=-6), wing=dict(lift=6 + 6 * k), tail=dict(nod=-10 * k))
    slip = pose(STAND, body=dict(nod=10, up=-.016, fwd=.012, tilt=4), belly=dict(flat=.08), head=dict(nod=-2, yaw=4), eye=dict(size=.05), wing=dict(lift=24), wing__R=dict(lift=19), tail=dict(nod=14))
    calm = pose(STAND, body=dict(nod=-2), head=dict(nod=5, tilt=3, yaw=0), lid=dict(shut=.35))
    return dict(look_weight=.2, keys=[
        (0, STAND, ""), (10, take, "soft"), (16, puff, "soft"), (21, more(puff, jaw=dict(nod=-8)), "soft"), (28, after(.15, -4), "soft"), (38, after(.6, 9), "soft"), (49, after(1, -5), "soft"),
        (52, more(after(1, -5), body=dict(fwd=.010, nod=4)), "soft"), (56, slip, "out"), (59, slip, "soft"), (65, calm, "soft"), (69, calm, "soft"), (78, STAND, "soft")])


def tea_sip():
    """Hot. It stands quite still until the worst is over, then turns away to cool its tongue."""
    dip = reach(STAND, CUP, tail=dict(nod=6))
    hot = pose(STAND, body=dict(nod=-12, up=.024, fwd=-.012), head=dict(nod=12, up=.014, tilt=0, yaw=0), eye=dict(size=.12), crest=dict(nod=-30, size=.16), wing=dict(lift=-3), wing__R=dict(lift=-3), belly=dict(flat=-.15),
               foot=dict(nod=18, yaw=0), tail=dict(nod=-14, yaw=0))
    shiver = lambda k: more(hot, body=dict(tilt=1.6 * k), head=dict(tilt=-2.5 * k))
    turn = pose(STAND, body=dict(nod=2, up=-.004, yaw=8), head=dict(nod=6, tilt=-6, yaw=44), lid=dict(shut=.35), crest=dict(nod=4))
    pant = lambda k: more(turn, jaw=dict(nod=k), head=dict(nod=-k * .25), belly=dict(size=.002 * k))
    back = pose(STAND, body=dict(nod=-4, up=.004), head=dict(nod=3, tilt=2, yaw=-8), lid=dict(shut=.30), crest=dict(nod=-8))
    return dict(events=dict(sip=13), look_weight=.2, keys=[
        (0, STAND, ""), (7, pose(STAND, body=dict(nod=5), head=dict(nod=14, tilt=-6)), "soft"), (12, dip, "soft"), (15, dip, "soft"), (18, hot, "snap"), (21, shiver(1), "soft"), (23, shiver(-1), "soft"), (25, shiver(1), "soft"),
        (27, shiver(-1), "soft"), (29, hot, "soft"), (33, turn, "out"), (36, pant(20), "out"), (39, pant(4), "in"), (42, pant(20), "out"), (45, pant(4), "in"), (48, pant(17), "out"), (51, turn, "in"), (56, back, "snap"), (62, back, "soft"),
        (70, STAND, "soft")])


def tea_sip_in():
    """Blows three times, dips its beak, and forgets to take it out again."""
    over = reach(STAND, (0, .185, .175), lid=dict(shut=.2))
    blow = lambda: more(over, jaw=dict(nod=13), head=dict(fwd=.022, nod=-5), belly=dict(flat=.11), body=dict(up=-.010, nod=5, fwd=.008), crest=dict(nod=14), lid=dict(shut=.25))
    take = more(over, body=dict(nod=-13, up=.008, fwd=-.008), head=dict(nod=-2), belly=dict(size=.09, flat=-.03), wing=dict(lift=9), crest=dict(nod=-8))
    dip = reach(pose(STAND, body=dict(up=-.012)), (0, .100, .20), lid=dict(shut=1), lid_low=dict(shut=.5), tail=dict(nod=3), crest=dict(nod=10))
    stay = more(dip, belly=dict(size=.05), wing=dict(lift=6), body=dict(up=.002), tail=dict(yaw=8))
    up = pose(STAND, PLEASED, body=dict(nod=-4, up=.004), head=dict(nod=-9, tilt=-9), belly=dict(size=.03), crest=dict(nod=-8))
    smack = more(up, jaw=dict(nod=11), head=dict(nod=-3))
    return dict(events=dict(sip=34), look_weight=.2, eyes_closed=spans((33, 56)), keys=[
        (0, STAND, ""), (6, take, "soft"), (10, blow(), "out"), (14, take, "soft"), (18, blow(), "out"), (22, take, "soft"), (26, blow(), "out"), (29, over, "soft"), (34, dip, "soft"), (43, stay, "soft"), (52, dip, "soft"),
        (59, up, "soft"), (62, smack, "out"), (65, up, "in"), (70, up, "soft"), (78, STAND, "soft")])


CUP_SIT = pose(SIT, SHUT, body=dict(nod=4, fwd=.020, up=-.042), head=dict(nod=6, tilt=18, yaw=-17, up=-.016, fwd=.014), crest=dict(nod=8), wing=dict(lift=8), wing__R=dict(lift=6),
               belly=dict(size=.05, flat=.08), tail=dict(nod=-2))


def tea_cup_sit_in():
    """Feels that the cup is warm, shuffles down against it as into a bed, and hangs its face into the steam."""
    feel = pose(STAND, body=dict(nod=14, fwd=.014), head=dict(nod=4, yaw=-26, tilt=14, fwd=.008), lid=dict(shut=.3))
    warm = more(feel, body=dict(up=.005), belly=dict(size=.05), wing=dict(lift=10), crest=dict(nod=-10), lid_low=dict(shut=.5))
    left = pose(CUP_SIT, body=dict(up=-.018, tilt=-9, side=.012, nod=4), head=dict(nod=10, tilt=4, yaw=0, up=0), lid=dict(shut=.2), lid_low=dict(shut=0))
    right = pose(left, body=dict(up=-.032, tilt=8, side=-.010), head=dict(tilt=-8))
    down = pose(CUP_SIT, lid=dict(shut=.4), lid_low=dict(shut=.4), belly=dict(size=.04, flat=.16), body=dict(up=-.048), head=dict(tilt=6, nod=12, yaw=-6), wing=dict(lift=16))
    return dict(pose="sits", next="tea_cup_sit", look_weight=.2, eyes_closed=spans((50, 66)), keys=[
        (0, STAND, ""), (8, feel, "soft"), (18, warm, "soft"), (24, left, "soft"), (30, right, "soft"), (35, down, "in"), (42, more(down, belly=dict(flat=-.06)), "out"), (54, CUP_SIT, "soft"), (62, CUP_SIT, "soft")])


def tea_cup_sit():
    """Face in the steam, half asleep; the head slips, very slowly, and is put back."""
    breath = lambda p: more(p, belly=dict(size=.035), body=dict(up=.003), wing=dict(lift=4), crest=dict(nod=-2))
    slip = more(CUP_SIT, head=dict(tilt=8, nod=5, side=-.006, up=-.006), crest=dict(nod=8))
    oh = pose(CUP_SIT, head=dict(nod=0, tilt=3, yaw=-12, up=-.004), lid=dict(shut=.10), lid_low=dict(shut=0), crest=dict(nod=-6))
    return dict(pose="sits", loop=True, breath_rate=.7, look_weight=.2, eyes_closed=spans((0, 150), (168, 200)), keys=[
        (0, CUP_SIT, ""), (32, breath(CUP_SIT), "soft"), (64, CUP_SIT, "soft"), (96, breath(more(slip, head=dict(tilt=-4))), "soft"), (130, slip, "soft"), (148, more(slip, head=dict(tilt=4, nod=3)), "soft"),
        (152, oh, "snap"), (160, oh, "soft"), (174, CUP_SIT, "soft"), (200, CUP_SIT, "soft")])


def tea_cup_away():
    """On tiptoe over to you with a cup while you work; slides it the last bit, and leaves backwards as it came."""
    tip = pose(STAND, body=dict(up=.020, nod=-3), belly=dict(flat=-.05), head=dict(yaw=-8, nod=3, tilt=-4, up=.004), crest=dict(nod=-14), foot=dict(nod=20), wing=dict(lift=22), wing__R=dict(lift=18), tail=dict(nod=8))
    sway = lambda k: more(tip, body=dict(tilt=7 * k, side=-.008 * k), head=dict(tilt=-6 * k))
    touch = reach(STAND, (0, .085, .155), lid=dict(shut=.2))
    slide = reach(pose(STAND, body=dict(nod=8, fwd=.018)), (0, .080, .255), lid=dict(shut=.35), tail=dict(nod=14))
    hush = pose(STAND, body=dict(nod=3, up=-.016), belly=dict(flat=.08), head=dict(nod=0, yaw=-4, tilt=9, up=-.012), wing=dict(lift=1), crest=dict(nod=20), eye=dict(size=.05))
    clip = dict(look_weight=.2, keys=[
        (0, STAND, ""), (4, tip, "soft"), (8, sway(1), "soft"), (14, sway(-1), "soft"), (18, tip, "soft"), (24, touch, "soft"), (26, touch, "soft"), (40, slide, "soft"), (42, slide, "soft"),
        (48, hush, "out"), (54, hush, "soft"), (58, tip, "soft"), (62, sway(-1), "soft"), (69, sway(1), "soft"), (74, tip, "soft"), (84, STAND, "soft")])
    return walks(clip, (5, 10, .035, 0, "L"), (11, 16, .035, 0, "R"), (59, 64, -.035, 0, "R"), (66, 71, -.035, 0, "L"), inside=True)


# ------------------------------------------------------------------------------------------ toys and plants
WATER, DISH = (0, .050, .200), [("dish", (0, 0, .285))]


def drink():
    """Two sips, head back each time; then someone is looking up out of the water, and is greeted."""
    dip = reach(STAND, WATER, lid=dict(shut=.15), tail=dict(nod=4))
    back = pose(STAND, SHUT, body=dict(nod=-8, up=.006), head=dict(nod=-32, up=.010), crest=dict(nod=12), jaw=dict(nod=4))
    see = pose(STAND, body=dict(nod=16, up=.002, fwd=.006), head=dict(nod=22, tilt=-12, up=-.006), crest=dict(nod=-14), eye=dict(size=.05), bag=dict(nod=6))
    bow = pose(see, head=dict(nod=36, tilt=0), body=dict(nod=20, up=.004), lid=dict(shut=.45), eye=dict(size=0), bag=dict(nod=14))
    return dict(events=dict(sip=[12, 31]), eyes_closed=spans((18, 25), (37, 46)), look_weight=.2, keys=[
        (0, STAND, ""), (5, pose(STAND, head=dict(nod=12, tilt=-5)), "soft"), (11, dip, "soft"), (14, dip, "soft"), (20, back, "soft"), (24, more(back, head=dict(nod=5)), "soft"), (30, dip, "soft"), (33, dip, "soft"),
        (39, back, "soft"), (45, more(back, head=dict(nod=5)), "soft"), (51, see, "soft"), (59, more(see, head=dict(tilt=22)), "snap"), (62, more(see, head=dict(tilt=22)), "soft"), (67, bow, "soft"), (71, bow, "soft"), (80, STAND, "soft")])


def splash():
    """One toe in. Then the whole foot, by accident on purpose; the water was it, not the crow."""
    toe = pose(STAND, body=dict(side=.020, tilt=-8, nod=8, fwd=.010), head=dict(nod=17, tilt=6), foot__R=dict(fwd=.125, up=.060, nod=16), wing=dict(lift=13), tail=dict(nod=6))
    cold = pose(toe, foot__R=dict(fwd=.085, up=.085, nod=-20), body=dict(side=.024, tilt=-12, nod=-4), crest=dict(nod=-24), wing=dict(lift=22), eye=dict(size=.06), head=dict(nod=10, tilt=12))
    high = pose(cold, foot__R=dict(fwd=.090, up=.120, nod=-30), body=dict(side=.026, tilt=-13, nod=-12, up=.012), head=dict(nod=16, tilt=11), wing=dict(spread=.45, lift=44), eye=dict(size=0))
    stamp = pose(STAND, body=dict(side=-.004, tilt=5, nod=15, fwd=.018, up=-.004), head=dict(nod=6), foot__R=dict(fwd=.140, up=.040), wing=dict(spread=.36, lift=24), tail=dict(nod=14), lid=dict(shut=.6))
    wet = pose(STAND, BLINK, body=dict(nod=-12, fwd=-.018, up=.004), head=dict(nod=-4, tilt=0), crest=dict(nod=-36), wing=dict(lift=26), belly=dict(size=.05))
    shake = lambda k: pose(STAND, SHUT, body=dict(yaw=9 * k, tilt=4 * k), head=dict(yaw=-22 * k, tilt=18 * k, nod=6), belly=dict(size=.07), wing=dict(lift=24))
    foot = lambda yaw: pose(STAND, body=dict(side=.022, tilt=-10, nod=-2), head=dict(nod=16, tilt=9, yaw=-12), lid=dict(shut=.35), wing__R=dict(lift=16), foot__R=dict(fwd=.060, up=.075, nod=-30, yaw=yaw, side=-.020))
    return dict(events=dict(splash=30), eyes_closed=spans((38, 53)), look_weight=.2, keys=[
        (0, STAND, ""), (9, toe, "soft"), (12, toe, "soft"), (15, cold, "snap"), (20, cold, "soft"), (26, high, "soft"), (27, high, "soft"), (30, stamp, "in"), (32, stamp, "soft"), (36, wet, "snap"), (39, wet, "soft"),
        (42, shake(1), "soft"), (45, shake(-1), "soft"), (48, shake(.8), "soft"), (51, shake(-.6), "soft"), (54, pose(STAND, BLINK, belly=dict(size=.05)), "soft"), (60, foot(0), "soft"), (63, foot(34), "out"),
        (66, foot(-26), "soft"), (69, foot(24), "soft"), (72, foot(0), "soft"), (75, foot(0), "soft"), (84, STAND, "soft")])


def toy_nudge():
    """One careful poke, and a step back at once, in case it answers."""
    sniff = pose(STAND, body=dict(nod=9, fwd=.004), head=dict(nod=5, tilt=-12, fwd=.006), crest=dict(nod=-10))
    poke = reach(STAND, (0, .14, .235), lid=dict(shut=.5), tail=dict(nod=8))
    away = pose(STAND, root=dict(fwd=-.045), body=dict(nod=-13, up=.006, fwd=-.014), head=dict(nod=12, tilt=4), wing=dict(spread=.32, lift=30), wing__R=dict(lift=22), eye=dict(size=.08), crest=dict(nod=-22), tail=dict(nod=12))
    jump = pose(away, root=dict(fwd=-.024, up=.022), foot=dict(nod=26, up=.004))
    see = pose(STAND, root=dict(fwd=-.045), body=dict(nod=5, up=-.008), head=dict(nod=5, tilt=15, yaw=-6, fwd=.008), crest=dict(nod=-12))
    see2 = more(see, head=dict(tilt=-27, yaw=10))
    return dict(events=dict(tap=15), look_weight=.3, keys=[
        (0, STAND, ""), (8, sniff, "soft"), (11, more(sniff, body=dict(nod=-6), head=dict(nod=-2)), "soft"), (15, poke, "in"), (18, jump, "out"), (21, away, "in"), (27, away, "soft"), (32, see, "soft"), (39, see, "soft"),
        (42, see2, "snap"), (50, see2, "soft"), (53, pose(see, root=dict(fwd=-.024), foot__L=dict(up=.014, nod=12)), "soft"), (58, STAND, "soft"), (60, STAND, "soft")])


def toy_flick():
    """Winds its head up like a spring, lets fly, and has to go round with the thing until it stops. The crow stops later."""
    wind = pose(STAND, body=dict(nod=14, yaw=16, fwd=.006, up=-.006), head=dict(nod=16, yaw=38, tilt=16), lid=dict(shut=.3), crest=dict(nod=6), tail=dict(yaw=-16), wing__R=dict(lift=14), bag=dict(nod=6))
    hit = reach(pose(STAND, body=dict(yaw=-4)), (-.020, .088, .225), head=dict(tilt=-6), lid=dict(shut=.5), tail=dict(yaw=8))
    past = pose(STAND, body=dict(nod=10, yaw=-16, fwd=.008), head=dict(nod=10, yaw=-36, tilt=-14), crest=dict(nod=18), tail=dict(yaw=18), wing__L=dict(lift=18))
    def go(a, r):
        """Round with the toy, head first, the body behind."""
        late = a - .9
        return pose(STAND, body=dict(nod=4 - 9 * r * math.cos(late), yaw=14 * r * math.sin(late), tilt=-8 * r * math.sin(late), up=-.004),
                    head=dict(nod=6 - 20 * r * math.cos(a), yaw=34 * r * math.sin(a), tilt=-20 * r * math.sin(a)), crest=dict(nod=-8), tail=dict(yaw=-16 * r * math.sin(late)))
    keys = [(27 + i * 3, go(i * 2 * math.pi / 6 - 1.2, 1 - i * .035), "soft") for i in range(13)]
    dizzy = at_you(nod=2, tilt=14, lid=dict(shut=.5), lid__R=dict(shut=.3), foot__L=dict(side=.016), body=dict(tilt=8, side=-.010))
    return dict(events=dict(tap=16), look_weight=.1, keys=[
        (0, STAND, ""), (10, wind, "soft"), (13, more(wind, head=dict(yaw=5)), "soft"), (16, hit, "in"), (19, past, "out"), (23, past, "soft")] + keys + [
        (68, dizzy, "soft"), (74, more(dizzy, body=dict(tilt=-13, side=.016), head=dict(tilt=-22)), "soft"), (80, dizzy, "soft"), (83, pose(STAND, BLINK), "in"), (90, STAND, "soft")])


def wind_crank():
    """Takes the crank in its beak; the head goes round, then the body, and in the end the tail as well."""
    ring = lambda a, k: reach(pose(STAND, body=dict(side=-.006 * k * math.sin(a), tilt=-4 * k * math.sin(a), up=.008 * k * math.cos(a))), (-.06 + .050 * math.sin(a), .125 + .050 * math.cos(a), .215), head=dict(tilt=-16 * math.sin(a)),
                              tail=dict(yaw=16 * k * math.sin(a), nod=10 * k * math.cos(a)), lid=dict(shut=.2 + .2 * k), crest=dict(nod=8 * k))
    keys = [(11 + i * 3, ring(i * math.pi / 2, min(i / 9, 1)), "soft") for i in range(14)]
    end = keys[-1][0]
    listen = pose(STAND, body=dict(nod=7, fwd=.006), head=dict(yaw=-24, tilt=-24, nod=6), crest=dict(nod=-14), lid=dict(shut=.1))
    sway = pose(listen, body=dict(tilt=-5, side=.008), head=dict(yaw=-20, tilt=-12), lid=dict(shut=.35), lid_low=dict(shut=.5))
    return dict(events=dict(tap=11), look_weight=.2, keys=[
        (0, STAND, ""), (5, pose(STAND, head=dict(yaw=-14, nod=10, tilt=-8)), "snap")] + keys + [(end + 7, listen, "soft"), (end + 15, listen, "soft"), (end + 24, sway, "soft"), (end + 36, STAND, "soft")])


def trick_top():
    """The trick: being a top. Spins on one foot, begins to wobble as a top does, sits down, takes the applause."""
    flick = reach(STAND, (-.02, .088, .225), lid=dict(shut=.4), tail=dict(yaw=8))
    show = pose(ALERT, head=dict(nod=-4, yaw=0), wing=dict(spread=.5, lift=46), body=dict(up=.012, nod=-6))
    wound = pose(STAND, root=dict(yaw=-34), body=dict(up=-.018, nod=7), head=dict(yaw=22, nod=4), belly=dict(flat=.08), wing=dict(lift=8))
    speed = [min(t / 8, 1, ((44 - t) / 26) ** .9) for t in range(44)]                       # up to speed, running down
    angle = np.cumsum(speed) * 1114 / sum(speed) - 34
    keys = []
    for t in range(4, 44):
        slow = float(np.clip((t - 22) / 20, 0, 1))                                         # the slower, the wilder it leans
        lean, way = 17 * slow ** 1.5, math.radians(-angle[t] * .55)
        keys.append((27 + t, pose(STAND, root=dict(yaw=float(angle[t])), body=dict(up=.020 - .012 * slow, nod=lean * math.cos(way), tilt=lean * math.sin(way)), belly=dict(flat=-.10 * (1 - slow)),
                                  head=dict(tilt=0, yaw=8 * slow, nod=-lean * .5 * math.cos(way)), lid=dict(shut=.35), foot__R=dict(up=.062, side=.030, nod=24), foot__L=dict(side=-.036, yaw=0, fwd=0),
                                  wing=dict(spread=.34 * slow, lift=-2 + 54 * slow), crest=dict(nod=4), tail=dict(yaw=0)), "soft"))
    sat = pose(SIT, root=dict(yaw=1080), body=dict(nod=-12, up=-.048, tilt=6), belly=dict(flat=.16), foot=dict(fwd=.070, up=.016, nod=-44), wing=dict(spread=.6, lift=50), head=dict(tilt=-10, nod=4), lid=dict(shut=.1), eye=dict(size=.05))
    dizzy = lambda k: pose(sat, head=dict(tilt=16 * k, yaw=10 * k, nod=6), belly=dict(flat=.06), wing=dict(spread=.5, lift=44), eye=dict(size=0), lid__L=dict(shut=.5), lid__R=dict(shut=.3))
    end = pose(STAND, root=dict(yaw=1080))
    bow = pose(end, body=dict(nod=26, up=.004), head=dict(nod=14, tilt=0, yaw=0), wing=dict(spread=.75, lift=30, sweep=-12), tail=dict(nod=18), foot__R=dict(fwd=-.03), lid=dict(shut=.6), bag=dict(nod=12))
    return dict(events=dict(tap=10), look_weight=.1, keys=[
        (0, STAND, ""), (6, pose(STAND, body=dict(yaw=10, nod=9), head=dict(yaw=26, nod=12)), "soft"), (10, flick, "in"), (16, show, "out"), (20, show, "soft"), (27, wound, "soft")] + keys + [
        (75, sat, "in"), (81, dizzy(1), "soft"), (87, dizzy(-.8), "soft"), (92, dizzy(.3), "soft"), (100, pose(end, body=dict(nod=8, up=-.012)), "soft"), (107, bow, "soft"), (113, bow, "soft"), (124, end, "soft")])


def sniff():
    """Three short sniffs, each a little nearer; keeps the last one in with closed eyes. Then looks who saw."""
    near = lambda k: reach(pose(STAND, body=dict(up=.004 * k, nod=2 * k)), (.010, .262 - .008 * k, .205 + .022 * k), tail=dict(nod=4 * k), crest=dict(nod=-4 * k))
    draw = lambda k: more(near(k), body=dict(up=.004), belly=dict(size=.03), head=dict(nod=-4, up=.003), lid=dict(shut=.25))
    keep = pose(near(3), SHUT, body=dict(up=.014, nod=4), belly=dict(size=.09), wing=dict(lift=15), crest=dict(nod=-4), head=dict(nod=-14, tilt=-6, yaw=4, fwd=.006))
    who = pose(STAND, body=dict(nod=-4, up=.004), head=dict(yaw=-36, nod=-2, tilt=5), crest=dict(nod=-14), eye=dict(size=.04))
    return dict(eyes_closed=spans((31, 50)), look_weight=.3, keys=[
        (0, STAND, ""), (6, near(1), "soft"), (8, draw(1), "out"), (11, near(1), "soft"), (14, near(2), "soft"), (16, draw(2), "out"), (19, near(2), "soft"), (22, near(3), "soft"), (24, draw(3), "out"), (26, near(3), "in"), (32, keep, "soft"),
        (45, more(keep, belly=dict(size=.01)), "soft"), (50, pose(STAND, BLINK, body=dict(up=-.006), head=dict(nod=5), belly=dict(flat=.05)), "soft"), (54, who, "snap"), (62, who, "soft"), (70, STAND, "soft")])


def nudge_leaf():
    """Gives a leaf a push from below. The leaf nods. So it nods back."""
    under = reach(STAND, (-.005, .165, .235), lid=dict(shut=.2), tail=dict(nod=6))
    push = reach(pose(STAND, body=dict(up=.010, nod=-2)), (-.005, .285, .225), crest=dict(nod=12), foot=dict(nod=10), tail=dict(nod=8))
    watch = pose(STAND, body=dict(nod=-8, fwd=-.014, up=.004), head=dict(nod=2, tilt=-5, yaw=0), crest=dict(nod=-16), eye=dict(size=.04))
    bob = lambda k: more(watch, head=dict(nod=15 * k, up=-.006 * k), crest=dict(nod=6 * k))
    ask = pose(STAND, body=dict(nod=4, fwd=.004), head=dict(nod=3, tilt=-18, yaw=4), crest=dict(nod=-12))
    bow = pose(STAND, body=dict(nod=17, up=.002), head=dict(nod=18, tilt=0, yaw=0), lid=dict(shut=.5), wing=dict(lift=13), tail=dict(nod=8), bag=dict(nod=8))
    return dict(events=dict(rustle=16), look_weight=.3, keys=[
        (0, STAND, ""), (5, pose(STAND, head=dict(nod=8, tilt=-9)), "snap"), (11, under, "soft"), (17, push, "out"), (20, watch, "snap"), (24, bob(1), "soft"), (28, bob(-.5), "soft"), (32, bob(.7), "soft"),
        (36, bob(-.2), "soft"), (39, bob(.3), "soft"), (43, ask, "snap"), (49, ask, "soft"), (55, bow, "soft"), (59, bow, "soft"), (70, STAND, "soft")])


# ------------------------------------------------------------------------------------------ hunting the spot of light
STALK = pose(STAND, bag=dict(nod=44, up=.012), body=dict(up=-.024, nod=14, fwd=.004), head=dict(nod=-12, yaw=0, tilt=0, up=-.028, fwd=.020), belly=dict(flat=.20), tail=dict(nod=26, yaw=0), crest=dict(nod=34), wing=dict(lift=1), wing__R=dict(lift=0),
             foot__L=dict(fwd=.014, yaw=-6), foot__R=dict(fwd=-.020, yaw=4), lid=dict(shut=.14))


def stalk_crouch():
    """Down in one go, crest flat, tail up: quite invisible."""
    tall = pose(ALERT, head=dict(nod=2, tilt=0, yaw=0))
    return dict(next="stalk_wiggle", keys=[
        (0, STAND, ""), (3, tall, "out"), (8, STALK, "snap"), (16, more(STALK, body=dict(up=-.004), head=dict(fwd=.006)), "soft"), (26, more(STALK, tail=dict(yaw=10)), "soft"), (30, STALK, "soft")])


def stalk_wiggle():
    """The head is nailed to the air; everything behind it takes aim, faster and faster."""
    keys, t = [(0, STALK, "")], 0
    for i, gap in enumerate((7, 6, 6, 5, 4, 4, 3, 3, 3, 3)):
        t += gap
        k = (1 if i % 2 else -1) * (1 - .03 * i)
        foot = dict(foot__L=dict(up=.012 if k > 0 else 0), foot__R=dict(up=0 if k > 0 else .012))
        keys.append((t, pose(STALK, body=dict(yaw=14 * k, tilt=11 * k, side=-.014 * k, up=-.019), head=dict(yaw=-14 * k, tilt=-11 * k, side=-.010 * k), tail=dict(nod=30, yaw=-30 * k), **foot), "soft"))
    return dict(next="stalk_rise", keys=keys + [(t + 4, more(STALK, body=dict(up=-.006, nod=3)), "soft"), (t + 8, STALK, "soft")])


def stalk_rise():
    """Gets up. It had dropped something."""
    spring = pose(STAND, body=dict(up=.016, nod=-8), belly=dict(flat=-.08), head=dict(nod=8, tilt=0), crest=dict(nod=-10), wing=dict(lift=14))
    seek = pose(STAND, body=dict(nod=9), head=dict(nod=24, yaw=26, tilt=5), lid=dict(shut=.1))
    no = pose(STAND, body=dict(nod=-3), head=dict(nod=-6, yaw=-22, tilt=-4), lid=dict(shut=.32))
    return dict(keys=[
        (0, STALK, ""), (3, more(STALK, body=dict(up=-.006)), "soft"), (7, spring, "out"), (10, STAND, "soft"), (13, seek, "snap"), (22, seek, "soft"), (25, no, "snap"), (33, no, "soft"), (41, STAND, "soft")])


def wing_cover():
    """Puts a wing over the light. Got it. Lifts the edge a finger's width to make sure."""
    wing = lambda lift, sweep, spread=1.0: pose(wing__L=dict(spread=spread, lift=lift, sweep=sweep))
    raise_ = pose(STAND, wing(62, 52), body=dict(nod=-6, up=.010, tilt=-3), head=dict(nod=14, yaw=8), crest=dict(nod=-12), wing__R=dict(lift=14), tail=dict(nod=10))
    low = pose(body=dict(nod=24, up=-.002, fwd=.012, tilt=8, yaw=-2), tail=dict(nod=14), wing__R=dict(lift=13), bag=dict(nod=24))
    cover = pose(STAND, low, wing(5, 88), head=dict(nod=2, yaw=12, tilt=-4), lid=dict(shut=.15))
    sure = pose(cover, head=dict(nod=-14, yaw=-10, tilt=4), lid=dict(shut=.32), crest=dict(nod=-8))
    peek = pose(STAND, low, wing(22, 90), head=dict(nod=30, yaw=26, tilt=24, up=-.012), crest=dict(nod=-10), eye=dict(size=.04))
    return dict(side="left", events=dict(cover=12, peek=38), look_weight=.2, keys=[
        (0, STAND, ""), (8, raise_, "soft"), (12, cover, "in"), (15, more(cover, body=dict(up=-.004)), "out"), (20, sure, "snap"), (31, sure, "soft"), (38, peek, "soft"), (49, peek, "soft"), (52, cover, "in"), (62, cover, "soft"), (72, STAND, "soft")])


def look_under_foot():
    """Lands on it with both feet. Lifts one: nothing. It must be under the other."""
    hit = pose(STAND, body=dict(up=-.026, nod=8), belly=dict(flat=.15), head=dict(nod=12), wing=dict(spread=.4, lift=34), crest=dict(nod=14), lid=dict(shut=.3))
    right = pose(STAND, body=dict(side=.024, tilt=-11, nod=15, up=.006), head=dict(nod=36, yaw=-16, tilt=-6, up=-.010), foot__R=dict(up=.060, fwd=.034, nod=-30), wing__R=dict(spread=.4, lift=34), wing__L=dict(lift=14), tail=dict(nod=8), crest=dict(nod=-6), bag=dict(nod=8))
    left = pose(STAND, body=dict(side=-.024, tilt=11, nod=15, up=.006), head=dict(nod=36, yaw=18, tilt=6, up=-.010), foot__L=dict(up=.060, fwd=.034, nod=-30), wing__L=dict(spread=.4, lift=34), wing__R=dict(lift=14), tail=dict(nod=8), crest=dict(nod=-6), bag=dict(nod=8))
    puzzled = pose(STAND, body=dict(nod=-3), head=dict(nod=4, tilt=-17, yaw=6), crest=dict(nod=-12))
    return dict(events=dict(thud=3, peek=12), look_weight=.2, keys=[
        (0, pose(STAND, body=dict(up=.014), wing=dict(spread=.3, lift=28), foot=dict(up=.014)), ""), (3, hit, "in"), (6, hit, "soft"), (12, right, "soft"), (18, right, "soft"), (21, pose(STAND, BLINK, body=dict(up=-.006, nod=6), head=dict(nod=14)), "in"),
        (25, left, "out"), (31, left, "soft"), (35, puzzled, "snap"), (41, puzzled, "soft"), (46, STAND, "soft")])


CLIPS = {f.__name__: finished(f) for f in (
    book_summon, book_dismiss, book_read_stand, book_read_flat, book_page_stand, book_page_flat, read_idle, page_turn, scribble,
    read_sit, read_sit_think, read_sit_yawn, read_sit_shift, read_sit_waft, book_bag_pull,
    sip, tea_cups, tea_serve, tea_lid, tea_sip, tea_sip_in, tea_cup_sit_in, tea_cup_sit, tea_knock, tea_want, tea_proud, tea_wait,
    tea_pot_nudge, tea_push_pot, tea_pot_push_out, tea_sigh_with, tea_sigh, tea_cup_away,
    drink, splash, toy_nudge, toy_flick, wind_crank, trick_top, sniff, nudge_leaf,
    stalk_crouch, stalk_wiggle, stalk_rise, wing_cover, look_under_foot)}
