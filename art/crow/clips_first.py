"""The first clips, which set the tone for all others."""
from rig import *                                            # noqa: F403

def idle_still():
    """Mostly breathing, on one foot or the other, for a while on one alone. The head stays where it is while the body
    moves under it, and now and then it is somewhere else, at once: a bird never turns it slowly."""
    def breath(base, k=1.0):
        add = lambda bone, name, by: base.get(bone, {}).get(name, 0) + by * k
        return pose(base, belly=dict(size=add("belly", "size", .060)),
                    body=dict(up=add("body", "up", .006), nod=add("body", "nod", -2.5)),
                    head=dict(nod=add("head", "nod", 1.5)), tail=dict(nod=4 * k), wing=dict(lift=12),
                    wing__R=dict(lift=10), crest=dict(nod=-3))

    def head(base, yaw, tilt, nod=0):
        return pose(base, head={**base["head"], "yaw": yaw, "tilt": tilt, "nod": nod}, crest=dict(nod=-4 * (nod < 0)))

    left = pose(STAND, body=dict(side=.012, tilt=4, yaw=2), head=dict(side=-.005, tilt=-7, yaw=1))
    right = pose(STAND, body=dict(side=-.016, tilt=-5, yaw=-4), head=dict(side=.005, tilt=6, yaw=-2), tail=dict(yaw=10))
    asked, heard, crooked = head(left, 18, -17, -4), head(left, -5, -3, 2), head(right, -14, 19, 2)
    ruffle = pose(head(left, -5, -3, 2), wing=dict(lift=17), wing__R=dict(lift=12), body=dict(side=.004, up=-.004),
                  tail=dict(yaw=9))
    crane = pose(STAND, body=dict(side=-.018, tilt=5, up=.004), belly=dict(size=.03, flat=.04),
                 head=dict(side=.008, tilt=-4, yaw=2, up=-.012), tail=dict(yaw=6),
                 foot__L=dict(up=.080, side=-.010, fwd=.010, nod=48), foot__R=dict(side=.014, yaw=4))
    rouse = lambda s: pose(left, belly=dict(size=.13), body=dict(yaw=6 * s, up=-.004),
                           head=dict(up=-.012, tilt=-6 * s, yaw=-5 * s), wing=dict(lift=22), crest=dict(size=.2),
                           tail=dict(yaw=-16 * s))
    keys = stay(
        breath,
        (left, 2, (4, asked, "snap")), (asked, 1, (4, heard, "snap"), (16, heard, "soft"), (21, ruffle, "out"),
                                        (31, right, "soft")),
        (right, 2, (4, crooked, "snap")), (crooked, 1, (4, right, "snap"), (12, right, "soft"), (22, crane, "soft")),
        (crane, 2, (4, head(crane, 18, -19, -4), "snap"), (50, head(crane, 18, -17, -3), "soft"), (54, crane, "snap")),
        (crane, 1, (9, left, "soft")),
        (left, 2, (6, rouse(0), "out"), (9, rouse(1), "soft"), (12, rouse(-1), "soft"), (15, rouse(.7), "soft"),
         (18, rouse(-.4), "soft"), (28, left, "soft")))
    return dict(manner="calm", loop=True, inserts=["@peek", "@wag"], insert_every=[14, 40], fade_out=.22,
                look_keys=glances(keys, own=.5), keys=keys)


def hop():
    """In place: the code carries the crow along the arc between takeoff and touchdown."""
    low = pose(STAND, body=dict(up=-.028, nod=9, fwd=-.006), belly=dict(flat=.16), head=dict(nod=-4, up=-.010),
               wing=dict(lift=8), tail=dict(nod=-12), lid=dict(shut=.24))
    push = pose(STAND, body=dict(up=.030, nod=-13, fwd=.012), belly=dict(flat=-.16), head=dict(nod=9, up=.008),
                wing=dict(spread=.22, lift=10), tail=dict(nod=16), foot=dict(nod=38, up=.010, fwd=-.010))
    high = pose(STAND, body=dict(up=.022, nod=-3), belly=dict(flat=-.05), head=dict(nod=2),
                wing=dict(spread=.42, lift=24), tail=dict(nod=4), foot=dict(nod=20, up=.034, fwd=.004))
    reach = pose(STAND, body=dict(up=.014, nod=5), belly=dict(flat=-.06), head=dict(nod=-4),
                 wing=dict(spread=.34, lift=34), tail=dict(nod=-10), foot=dict(nod=-14, up=.004, fwd=.012))
    land = pose(STAND, body=dict(up=-.028, nod=10), belly=dict(flat=.19), head=dict(nod=5, up=-.012),
                wing=dict(spread=.10, lift=4), tail=dict(nod=18), lid=dict(shut=.39))
    rise = pose(STAND, body=dict(up=.006, nod=-2), belly=dict(flat=-.05), head=dict(nod=-3))
    return dict(events=dict(takeoff=5, touchdown=12, landed=19), stride_m=.22, max_distance_m=.22, max_height_m=.07,
                keys=[(0, STAND, ""), (4, low, "out"), (6, push, "in"), (9, high, "out"), (12, reach, "soft"),
                      (14, land, "out"), (18, rise, "soft"), (22, STAND, "soft")])


def look_around():
    """Birds look in jerks: a quick turn with a blink in it, then a quite still hold."""
    blink = dict(shut=.88)
    left = pose(STAND, head=dict(yaw=46, tilt=-9, nod=-3, fwd=.006), body=dict(yaw=7, tilt=2), crest=dict(nod=-8),
                pupil=dict(yaw=3), tail=dict(yaw=10))
    puzzled = pose(left, head=dict(yaw=50, tilt=12, nod=3), pupil=dict(yaw=2))
    past = pose(STAND, head=dict(yaw=2, tilt=2, nod=5), body=dict(up=-.006), lid=blink)
    right = pose(STAND, head=dict(yaw=-40, tilt=10, nod=-16, up=.010), body=dict(yaw=-6, up=.006, nod=-5),
                 belly=dict(flat=-.05), crest=dict(nod=-14), pupil=dict(yaw=-3, nod=-2), tail=dict(yaw=-12))
    higher = pose(right, head=dict(yaw=-34, tilt=15, nod=-19))
    return dict(look_weight=.2, keys=[
        (0, STAND, ""), (3, pose(STAND, head=dict(yaw=-4, nod=4), lid=blink), "in"), (8, left, "snap"),
        (24, left, "soft"), (28, puzzled, "snap"), (42, puzzled, "soft"), (45, past, "in"), (51, right, "snap"),
        (66, right, "soft"), (70, higher, "snap"), (78, higher, "soft"), (81, past, "in"), (88, STAND, "over"),
        (92, STAND, "soft")])


def talk_tilt():
    """A dip, then the question: the whole head goes over at once. And if not, then a little the other way."""
    dip = pose(STAND, head=dict(nod=9, tilt=6), body=dict(up=-.012), belly=dict(flat=.05), lid=dict(shut=.43))
    ask = pose(STAND, head=dict(tilt=-27, yaw=12, nod=-7, fwd=.010), body=dict(nod=5, tilt=5, side=-.010),
               crest=dict(nod=-14, size=.15), wing__L=dict(lift=14), tail=dict(nod=10, yaw=14))
    other = pose(STAND, head=dict(tilt=14, yaw=6, nod=-4, fwd=.006), body=dict(nod=3, tilt=-5, side=.008),
                 crest=dict(nod=-8),
                 tail=dict(nod=6, yaw=-10))

    def caw(p, beak, nod):
        return pose(p, jaw=dict(nod=beak), head=dict(nod=nod))

    return dict(manner="talks", look_weight=.2, keys=[
        (0, STAND, ""), (4, dip, "soft"), (7, ask, "snap"), (10, caw(ask, 22, -11), "out"), (13, caw(ask, 5, -6), "soft"),
        (16, caw(ask, 26, -12), "out"), (20, caw(ask, 2, -7), "soft"), (29, ask, "soft"), (32, other, "snap"),
        (35, caw(other, 13, -6), "out"), (38, other, "soft"), (45, other, "soft"), (52, STAND, "soft")])


def sleeping():
    """Sat down on its feet, puffed up, beak sunk into the ruff, leaning to one side."""
    out = pose(body=dict(up=-.046, nod=-4, tilt=2), belly=dict(size=.09, flat=.14), lid=dict(shut=1),
               lid_low=dict(shut=.5), head=dict(nod=17, tilt=-13, yaw=16, up=-.032, fwd=-.006),
               crest=dict(nod=16, tilt=-8), tail=dict(nod=-8, yaw=-5), foot=dict(fwd=.014), wing=dict(lift=2))
    full = pose(out, belly=dict(size=.135, flat=.11), body=dict(up=-.041, nod=-6), head=dict(nod=14, up=-.028),
                wing=dict(lift=7), tail=dict(nod=-4))
    return dict(pose="sleeps", loop=True, eyes_closed="throughout", look_weight=0, breath_rate=.6,
                inserts=["sleep_stir", "sleep_mumble", "sleep_peek"], insert_every=[12, 30], peek="sleep_peek",
                keys=[(0, out, ""), (38, full, "soft"), (46, full, "soft"), (96, out, "soft")])


def happy_flap():
    low = pose(STAND, body=dict(up=-.026, nod=8), belly=dict(flat=.14), head=dict(nod=5), wing=dict(lift=-2),
               lid_low=dict(shut=.66), tail=dict(nod=-10))
    joy = dict(lid_low=dict(shut=.80), lid=dict(shut=.22), jaw=dict(nod=20), crest=dict(nod=-16))
    up = pose(STAND, joy, body=dict(up=.022, nod=-11), belly=dict(flat=-.12), head=dict(nod=-10, tilt=8),
              foot=dict(nod=10), wing=dict(spread=1, lift=58, sweep=14), wing_flex1=dict(curl=-10),
              wing_flex2=dict(curl=-16), tail=dict(nod=14))
    down = pose(STAND, joy, body=dict(up=-.004, nod=-3), belly=dict(flat=.05), head=dict(nod=-4, tilt=8),
                wing=dict(spread=.95, lift=-18, sweep=16), wing_flex1=dict(curl=10), wing_flex2=dict(curl=14),
                tail=dict(nod=-6))
    other = dict(head=dict(tilt=-9))                            # the head rocks from side to side
    return dict(eyes_closed=[[.25, 1.8]], look_weight=.3, keys=[
        (0, STAND, ""), (5, low, "out"), (9, up, "snap"), (13, down, "soft"), (17, pose(up, other), "soft"),
        (21, pose(down, other), "soft"), (25, up, "soft"), (29, down, "soft"), (33, pose(up, other), "soft"),
        (38, low, "soft"), (44, pose(STAND, body=dict(up=.004)), "soft"), (52, STAND, "soft")])


CLIPS = {clip.__name__: clip for clip in (idle_still, hop, look_around, talk_tilt, sleeping, happy_flap)}
