"""Other shapes of things that the room already has, for trying out. They keep the names of what they replace."""
from kit import *
from pictures import framed, picture
from planter import TROUGH, peanut_planter
from plants import leafy, pot
from window import casement

paint('Iron', '3A3633', 'gouache', spec=.2)
paint('Gold', 'D9A84E', 'gouache', spec=.5)
paint('Paper', 'F4ECDC', 'gouache', spec=.35)
paint('GreenGlass', '5F8F78', 'gouache', spec=.6)


def _hands(p, face, long=.115):
    """Ten to four, on a face at this depth."""
    p.mark('DialCenter', (0, 0, face))
    for name, length, width, angle in (('HourHand', long * .65, .011, 115), ('MinuteHand', long, .007, 300)):
        p.node(name, (0, 0, face + .005))
        p.turns[name] = (0, 0, -angle)
        p.add(turned(box((width, length, .003), .0015, uneven=0, taper=.3), at=(0, 0, face + .005)), 'Dyed', dye='terra' if name == 'HourHand' else 'walnut', tone=0)
    p.node(p.name + '_mesh').add(turned(ball(.009, .6, 10, 6), pitch=-90, at=(0, 0, face + .008)), 'Brass')


def _hours(radius, face, dye='walnut'):
    return [turned(box((.006 if i % 3 else .009, .015 if i % 3 else .023, .002), .001, uneven=0), roll=-30 * i, at=(radius * math.sin(i * math.pi / 6), radius * math.cos(i * math.pi / 6), face)) for i in range(12)]


def clock_school():
    """Eight-sided, with a little window for its pendulum."""
    p = Piece('wall_clock_school', foot=0)
    a = np.linspace(0, 2 * math.pi, 9) + math.pi / 8
    rim = [tube([(.172 * math.cos(q), .172 * math.sin(q), .018), (.172 * math.cos(r), .172 * math.sin(r), .018)], .019, 6, 1) for q, r in zip(a[:-1], a[1:])]
    p.add(rim, 'Wood')
    p.add(turned(lathe([(.160, .012), (0, .012)], 8, 1, 0), pitch=-90, roll=22.5), 'Pages', tone=0, crease=0)
    p.add(_hours(.125, .0135), 'Dyed', dye='walnut', tone=0)
    p.add([turned(box((.150, .145, .020), .010, uneven=.001), at=(0, -.320, .010)), turned(box((.110, .020, .026), .006, uneven=0), at=(0, -.195, .012))], 'Wood')
    p.add(turned(box((.105, .100, .004), .002, uneven=0), at=(0, -.298, .0205)), 'WoodDark', crease=.3)
    p.add([tube([(0, -.190, .026), (.012, -.262, .026)], .0016, 5, 1), turned(lathe([(0, 0), (.016, .001), (.014, .004), (0, .005)], 14, 1, 0), pitch=-90, at=(.013, -.268, .024))], 'Brass')
    _hands(p, .014, .105)
    return p


def clock_sun():
    """A painted sun with twelve wavy rays."""
    p = Piece('wall_clock_sun', foot=0)
    for i in range(12):
        a = i * 30
        ray = leaf(.090, .050, 0, .10, n=5, shape=.75)
        q = Part(np.stack([ray.V[:, 0], ray.V[:, 2], .010 + ray.V[:, 1]], 1), [f[:, ::-1] for f in ray.F], ray.UV)
        q.V = (q.V + (0, .118, 0)) @ rotation((0, 0, -a)).T
        p.add(q, 'LeafPaper', dye='butter' if i % 2 else 'brass', tone=.04)
    p.add(turned(lathe([(.09, 0), (.128, 0), (.136, .008), (.130, .020), (.118, .018)], 30, 2, .003), pitch=-90), 'Wood')
    p.add(turned(lathe([(.120, .014), (0, .014)], 30, 1, 0), pitch=-90), 'Pages', tone=0, crease=0)
    p.add(_hours(.098, .0152, 'terra'), 'Dyed', dye='terra', tone=0)
    _hands(p, .0155, .084)
    return p


def _bulb(p, at):
    p.node('LampGlow').add(turned(ball(.026, 1.1, 12, 8), at=at), 'LampGlow', tone=0, crease=0).node(p.name + '_mesh')


def lamp_dome():
    """A mushroom: its cap glows."""
    p = Piece('lamp_dome', foot=.06)
    p.add(lathe([(0, 0), (.088, 0), (.094, .006), (.086, .018), (.040, .032), (.030, .070), (.028, .200), (.036, .262), (.020, .270)], 28, 3, .004), 'LampMetal')
    cap = lathe([(.150, .262), (.168, .256), (.172, .270), (.160, .320), (.118, .378), (.060, .410), (0, .418)], 34, 3, .003)
    cap.C = cap.C * (np.array([[.95, .70, .42]]) + (1 - np.array([[.95, .70, .42]])) * np.exp(-((cap.V[:, 1:2] - .32) / .06) ** 2))
    p.node('Shade').add(cap, 'Shade', crease=.2)
    _bulb(p, (0, .318, 0))
    return p


def lamp_banker():
    """A brass stand with a long green glass."""
    p = Piece('lamp_banker', foot=.06)
    p.add(lathe([(0, 0), (.092, 0), (.098, .006), (.090, .016), (.030, .026), (.014, .050), (.011, .250), (.016, .262), (.010, .300)], 26, 2, .003), 'LampMetal')
    p.add(tube([(-.085, .300, 0), (0, .308, 0), (.085, .300, 0)], .0065, 8, 3), 'LampMetal')

    def trough(u, v):
        a = math.pi * (.06 + .88 * u)
        fat = 1 - .10 * np.abs(2 * v - 1) ** 3
        return (v - .5) * .300, .300 + .062 * np.sin(a) * fat, .088 * np.cos(a) * fat
    glass = sheet(trough, 16, 14, thick=.004, size=(.2, .3), flip=True)
    p.node('Shade').add(glass, 'GreenGlass', tone=.03, crease=.3).node(p.name + '_mesh')
    p.add(tube([(.060, .296, .02), (.060, .250, .022)], .0012, 4, 1), 'LampMetal')
    p.add(turned(ball(.006, 1, 8, 6), at=(.060, .246, .022)), 'LampMetal')
    _bulb(p, (0, .322, 0))
    return p


def lamp_arm():
    """A jointed arm that bows over the page."""
    p = Piece('lamp_arm', foot=.06)
    p.add(lathe([(0, 0), (.086, 0), (.092, .007), (.086, .020), (.020, .028), (.014, .046)], 26, 2, .003), 'LampMetal')
    joints = [(0, .040, 0), (-.085, .235, 0), (.070, .400, 0)]
    for a, b in zip(joints[:-1], joints[1:]):
        p.add([tube([np.array(a) + (0, 0, s * .007), np.array(b) + (0, 0, s * .007)], .0038, 6, 1) for s in (-1, 1)], 'LampMetal')
    p.add([turned(lathe([(0, -.013), (.011, -.013), (.013, -.010), (.013, .010), (.011, .013), (0, .013)], 12, 1, 0), pitch=90, at=j) for j in joints[1:]], 'Iron')
    hood = lathe([(.018, .078), (.026, .070), (.046, .040), (.078, .004), (.082, 0), (.078, .002), (.042, .040), (.016, .072)], 26, 2, .003)
    p.node('Shade').add(turned(hood, roll=24, at=(.104, .326, 0)), 'Shade', crease=.3).node(p.name + '_mesh')
    _bulb(p, (.098, .345, 0))
    return p


def cup_teacup():
    p = Piece('cup_teacup')
    p.add(lathe([(0, .010), (.016, .010), (.019, .007), (.020, .012), (.036, .026), (.046, .050), (.049, .058), (.0465, .057), (.040, .040), (.024, .020), (0, .016)], 26, 3, .006, 3), 'Paper')
    p.add(lathe([(0, 0), (.042, 0), (.066, .008), (.064, .0095), (.040, .005), (0, .004)], 26, 1, .005), 'Paper')
    p.add(tube([(.042, .050, 0), (.064, .052, 0), (.062, .030, 0), (.040, .028, 0)], .0036, 7, 4), 'Paper')
    p.node('Tea').add(lathe([(.0445, .050), (0, .050)], 22, 1, 0), 'WoodDark', tone=0, crease=0)
    return p


def cup_tall():
    """A tall one in a knitted sleeve."""
    p = Piece('cup_tall')
    p.add(lathe([(0, .001), (.026, .001), (.029, .004), (.034, .060), (.038, .112), (.0365, .1135), (.032, .100), (.026, .010), (0, .008)], 24, 2, .006, 2), 'Paper')
    p.add(lathe([(.0306, .022), (.0330, .024), (.0362, .072), (.0342, .075)], 24, 1, .006, 2), paint('Sleeve', 'C26F55', 'knit'))
    p.node('Tea').add(lathe([(.0355, .104), (0, .104)], 22, 1, 0), 'WoodDark', tone=0, crease=0)
    return p


def _round_frame(name, outline, art, wood):
    """A frame along an outline in the x-y plane, a picture within, a strut behind."""
    p = Piece(name, foot=0)
    P = np.array(outline)
    p.add(tube(np.concatenate([P, P[:1]]), .0105, 7, 1, False), wood)
    c = P.mean(0)
    V = np.concatenate([[c], P])
    i = np.arange(len(P))
    q = Part(V + (0, 0, .004), np.stack([0 * i, i + 1, (i + 1) % len(P) + 1], 1)[:, ::1 if _left_turning(P) else -1])
    size, middle = np.ptp(P, axis=0), (P.min(0) + P.max(0)) / 2
    q.UV = (q.V[:, :2] - middle[:2]) / size[0] * np.array([.98, .98 * .75])        # paintings are three quarters as wide as tall
    p.node('DefaultArt').add(q, paint('Print_pic_' + art, 'white', picture('pic_' + art, art, 7 if art in ('house', 'moon') else 3)), tone=0, fit=(1, 1), crease=0)
    p.node('FrameStand_strut').add(turned(box((.022, P[:, 1].max() * .72, .006), .002, uneven=0), pitch=-20, at=(0, .004, -.078)), 'WoodDark')
    return p


def _left_turning(P):
    return np.sum(P[:, 0] * np.roll(P[:, 1], -1) - np.roll(P[:, 0], -1) * P[:, 1]) > 0


def photo_round():
    t = np.linspace(0, 2 * math.pi, 36, endpoint=False)
    return _round_frame('photo_round', np.stack([.125 * np.cos(t), .137 + .125 * np.sin(t), 0 * t], 1), 'moon', 'Wood')


def photo_arch():
    t = np.linspace(0, math.pi, 22)
    arch = np.stack([.110 * np.cos(t), .180 + .110 * np.sin(t), 0 * t], 1)
    return _round_frame('photo_arch', np.concatenate([[(-.110, .012, 0), (.110, .012, 0)], arch]), 'hills', 'Wood')


def plant_bowl():
    """A wide low bowl."""
    p = Piece('plant_bowl', foot=.05)
    p.add(lathe([(0, .001), (.044, .001), (.050, .005), (.076, .028), (.084, .050), (.078, .064), (.072, .062), (.066, .050)], 26, 3, .010, 6), 'Ceramic')
    p.add(lathe([(.070, .052), (.04, .056), (0, .057)], 16, 1, .03, 2), 'Soil')
    return leafy(p, (0, .052, 0), 17, .100, .060, (8, 74), seed=5, shape=.75)


def plant_tall():
    """A tall pot on a wooden stand."""
    p = Piece('plant_tall', foot=.05)
    p.add(lathe([(0, .030), (.040, .030), (.044, .034), (.052, .090), (.056, .138), (.051, .141), (.047, .128)], 24, 2, .010, 4), 'Ceramic')
    p.add(lathe([(.049, .128), (.03, .132), (0, .133)], 14, 1, .03, 2), 'Soil')
    p.add([turned(box((.012, .072, .012), .004, uneven=.001), yaw=45 + 90 * i, at=(.052 * math.cos(i * math.pi / 2), 0, .052 * math.sin(i * math.pi / 2))) for i in range(4)], 'Wood')
    p.add([turned(box((.104, .010, .012), .003, uneven=.001), yaw=90 * i, at=(0, .020, 0)) for i in range(2)], 'Wood')
    return leafy(p, (0, .126, 0), 15, .100, .058, (14, 80), seed=8, shape=.75)


def cushion_round():
    """A plain round bed, rolled at the rim."""
    p = Piece('cushion_round', foot=.10)
    p.node('SoftCushion')
    body = lathe([(0, .002), (.120, .002), (.146, .016), (.152, .040), (.138, .062), (.112, .062), (.090, .046), (.050, .040), (0, .040)], 40, 3, .006, 4).bent(lambda V: V * (1.10, 1, .92))

    def pressed(V, deep):
        return V - np.stack([0 * V[:, 0], deep * np.exp(-(np.hypot(V[:, 0], V[:, 2]) / .085) ** 4) * (V[:, 1] > .02), 0 * V[:, 0]], 1)
    shapes = {'Compression': Part(pressed(body.V, .020), body.F), 'Slump': Part(pressed(body.V, .011), body.F)}
    p.add(body, 'Fabric@cushion', tone=.05, morphs=shapes)
    t = np.linspace(0, 2 * math.pi, 41)
    p.add(tube(np.stack([.166 * np.cos(t), .041 + 0 * t, .139 * np.sin(t)], 1), .0036, 5, 1, False), 'Seam')
    p.mark('RestSurface', (0, .040, 0))
    return p


def _clay_trough(p):
    W, D, H = TROUGH
    outer = box((W, H, D), .016, (10, 2, 4), steps=2, uneven=.0016, seed=4, taper=-.05)
    p.add(outer, 'Pot', tone=.07)
    lip = [turned(box((W + .022, .016, .014), .006, (8, 1, 1), uneven=.001), at=(0, H - .012, s * (D / 2 - .004))) for s in (-1, 1)]
    lip += [turned(box((.014, .016, D + .010), .006, (1, 1, 3), uneven=.001), at=(s * (W / 2 + .002), H - .012, 0)) for s in (-1, 1)]
    p.add(lip, 'Pot', tone=.05)


def _basket_trough(p):
    W, D, H = TROUGH
    t = np.linspace(0, 2 * math.pi, 73)
    corner = lambda q: np.sign(q) * np.abs(q) ** .28       # a rounded oblong
    for i in range(8):
        y = .006 + i * .0082
        wave = .0030 * np.sin(t * 18 + math.pi * (i % 2))
        r = 1 + .03 * i / 8
        q = tube(np.stack([(W / 2 - .010 + wave) * r * corner(np.cos(t)), y + 0 * t, (D / 2 - .008 + wave) * r * corner(np.sin(t))], 1), .0052, 4, 1, False)
        q.C = q.C * (1 - .10 * (i % 3) / 2)
        p.add(q, 'Twig', tone=.08)
    p.add(box((W - .030, H - .008, D - .028), .012, (3, 1, 2), uneven=0), 'Twig', dye='9A7A58', crease=.5)


def planter_terracotta():
    return peanut_planter(_clay_trough)


def planter_basket():
    return peanut_planter(_basket_trough)


STYLES = {
    'cup_tall': cup_tall, 'cup_teacup': cup_teacup, 'cushion_round': cushion_round,
    'lamp_arm': lamp_arm, 'lamp_banker': lamp_banker, 'lamp_dome': lamp_dome,
    'photo_arch': photo_arch, 'photo_round': photo_round, 'plant_bowl': plant_bowl, 'plant_tall': plant_tall,
    'planter_basket_01': planter_basket, 'planter_terracotta_01': planter_terracotta,
    'wall_clock_school': clock_school, 'wall_clock_sun': clock_sun,
    # the sashes: six panes each, one pane, one large pane under two small ones
    'casement_window_02': lambda: casement((1 / 2,), (1 / 3, 2 / 3)),
    'casement_window_02_b': lambda: casement((), ()),
    'casement_window_02_d': lambda: casement((1 / 2,), (.72,), .72),
}
