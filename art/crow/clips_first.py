"""The first clips, which set the tone for all others."""
from rig import *                                            # noqa: F403

def idle_still():
    """Two breaths on each foot. The head stays where it is while the body moves under it, and now and then it is
    somewhere else, at once: a bird never turns it slowly."""
    def breath(base):
        return pose(base, belly=dict(size=.060), body={**base["body"], "up": .006, "nod": -2.5},
                    head={**base["head"], "nod": base["head"].get("nod", 0) + 1.5}, tail=dict(nod=4), wing=dict(lift=12),
                    wing__R=dict(lift=10), crest=dict(nod=-3))

    def head(base, yaw, tilt, nod=0):
        return pose(base, head={**base["head"], "yaw": yaw, "tilt": tilt, "nod": nod}, crest=dict(nod=-4 * (nod < 0)))

    left = pose(STAND, body=dict(side=.012, tilt=4, yaw=2), head=dict(side=-.005, tilt=-7, yaw=1))
    right = pose(STAND, body=dict(side=-.012, tilt=-4, yaw=-3), head=dict(side=.005, tilt=5, yaw=-2), tail=dict(yaw=8))
    asked, heard, crooked = head(left, 13, -10, -3), head(left, -5, -3, 2), head(right, -11, 13, 2)
    ruffle = pose(head(left, -5, -3, 2), wing=dict(lift=17), wing__R=dict(lift=12), body=dict(side=.004, up=-.004), tail=dict(yaw=9))
    return dict(loop=True, inserts=["@peek", "@wag"], insert_every=[14, 40], fade_out=.22,
                look_keys=[[0, 1], [2.1, .6], [3.0, 1], [7.6, .45], [9.2, 1]],                # whatever it looks at, it looks up
                keys=[
        (0, left, ""), (24, breath(left), "soft"), (48, left, "soft"), (52, asked, "snap"), (78, breath(asked), "soft"),
        (100, asked, "soft"), (104, heard, "snap"), (116, heard, "soft"), (121, ruffle, "out"), (131, right, "soft"),
        (156, breath(right), "soft"), (180, right, "soft"), (184, crooked, "snap"), (210, breath(crooked), "soft"),
        (234, crooked, "soft"), (238, right, "snap"), (250, right, "soft"), (262, left, "soft")])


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
    """A dip, then the question: head far over, three syllables."""
    dip = pose(STAND, head=dict(nod=7, tilt=4), body=dict(up=-.006), lid=dict(shut=.43))
    ask = pose(STAND, head=dict(tilt=-17, yaw=8, nod=-6, fwd=.008), body=dict(nod=5, tilt=-3, side=-.004),
               crest=dict(nod=-14), wing__L=dict(lift=12), tail=dict(nod=8, yaw=8))

    def caw(beak, nod):
        return pose(ask, jaw=dict(nod=beak), head=dict(nod=nod))

    return dict(look_weight=.25, keys=[
        (0, STAND, ""), (5, dip, "soft"), (10, ask, "over"), (13, caw(22, -10), "out"), (16, caw(5, -5), "soft"),
        (19, caw(26, -11), "out"), (23, caw(3, -6), "soft"), (26, caw(14, -8), "out"), (30, ask, "soft"),
        (40, ask, "soft"), (48, STAND, "soft"), (50, STAND, "soft")])


def sleeping():
    """Sat down on its feet, puffed up, beak sunk into the ruff, leaning to one side."""
    out = pose(body=dict(up=-.046, nod=-4, tilt=2), belly=dict(size=.05, flat=.08), lid=dict(shut=1),
               lid_low=dict(shut=.5), head=dict(nod=17, tilt=-13, yaw=16, up=-.020, fwd=-.006),
               crest=dict(nod=16, tilt=-8), tail=dict(nod=-8, yaw=-5), foot=dict(fwd=.014), wing=dict(lift=2))
    full = pose(out, belly=dict(size=.095, flat=.05), body=dict(up=-.041, nod=-6), head=dict(nod=14, up=-.016),
                wing=dict(lift=7), tail=dict(nod=-4))
    return dict(loop=True, eyes_closed="throughout", look_weight=0, breath_rate=.6,
                inserts=["sleep_stir", "sleep_mumble", "sleep_peek"], insert_every=[12, 30],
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
