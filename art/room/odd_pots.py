"""What grows where one would not expect it."""
from keepsakes import *
from kit import *
from marks import *
from small import *
from tin import oblong


def dandelion():
    """A dandelion clock in an ink bottle. So far nobody has blown."""
    p = Piece('dandelion_01', foot=.05)
    p.reach = .04
    p.add(lathe([(0, .001), (.0290, .001), (.0325, .005), (.0320, .034), (.0240, .043), (.0125, .047), (.0115, .056), (.0155, .058), (.0150, .063), (.0100, .064)], 14, 1, .006, 2).bent(lambda V: V * (1.06, 1, .86)),
          paint('InkGlass', '6F8EA0', 'gouache', spec=.5), tone=.04)
    p.add(turned(sheet(lambda u, v: ((u - .5) * .034, (v - .5) * .018, 0 * u), 4, 1), at=(0, .022, .0286)).bent(lambda V: V - np.stack([0 * V[:, 0], 0 * V[:, 0], 8 * V[:, 0] ** 2], 1)), 'Dyed', dye='cream', tone=0, crease=0)
    p.add(mark5(.0060, (0, .022, .0290)), 'Dyed', dye='terra', tone=0, crease=0)
    c = np.array([.012, .176, 0])
    p.add(tube([(0, .045, 0), (-.004, .100, .002), c], .0020, 5, 4, False), 'Vine', tone=0)
    p.add(turned(ball(.0062, .9, 7, 5), at=c), 'Dyed', dye='B59A5C', tone=0)
    p.add([turned(leaf(.042, .013, .35, .2, n=3), a, 30, (-.002, .066, 0)) for a in (62, 250)], 'LeafLight')
    hair, n = [], 56
    for i in range(n):
        y = 1 - 2 * (i + .5) / n
        a = i * 2.39996
        d = np.array([math.sqrt(1 - y * y) * math.sin(a), y, math.sqrt(1 - y * y) * math.cos(a)])
        e = np.cross(d, (.3, .9, .1))
        e /= np.linalg.norm(e)
        f = np.cross(d, e)
        tip = c + d * .0370
        k = np.arange(5) * math.pi / 2.5 + i
        ray = lambda q, far: np.cos(q)[:, None] * e * far + np.sin(q)[:, None] * f * far
        hair.append(Part(np.concatenate([tip + ray(k - .9, .0006), tip + ray(k + .9, .0006), tip + d * .0065 + ray(k, .0100)]), np.stack([np.arange(5), np.arange(5) + 5, np.arange(5) + 10], 1)))
        seed = Part([c + d * .005 + e * .0011, c + d * .005 - e * .0011, c + d * .0175, tip + d * .001], np.array([[0, 1, 2], [0, 2, 3]]))
        hair.append(shade(seed, '7A5A3C', 'FFFBF0', np.array([0, 0, .25, 1])))
    p.add(hair, paint('Fluff', 'FFFBF0', None, 'thin', back=.8), tone=0, wear=0, crease=.12)
    return p


def sardine_garden():
    """A tin with its lid rolled back. The fish have moved out, a garden has moved in."""
    p = Piece('sardine_garden_01', foot=.08)
    p.reach = .05
    w, d, h = .168, .104, .036
    tin = paint('TinGold', 'DDB768', 'gouache', spec=.35)
    p.add(oblong(w, d, .030, [(.050, .001), (.004, .001), (.0005, .004), (0, h - .004), (-.0018, h), (.0006, h + .0014), (.0024, h - .004)], 4), tin, tone=.04)
    p.add(oblong(w + .0012, d + .0012, .030, [(0, .007), (0, h - .008)], 4), 'Dyed', dye='7F97A6')
    for x in (-.030, .034):                             # two fish on the label, one the other way round
        fish = flat_leaf(.042, .0165, 0 if x < 0 else 180, (x - .021 if x < 0 else x + .021, .0185), 4, .8)
        tail = flat_leaf(.013, .014, 180 if x < 0 else 0, (x - .016 if x < 0 else x + .016, .0185), 2, 1.3)
        q = join([fish, tail])
        q.V[:, 2] = d / 2 + .0016
        p.add(q, 'Dyed', dye='cream', tone=0, crease=0)
    roll = lambda u, v: ((v - .5) * (w - .034), h + .0125 + (.0118 - .0078 * u) * np.cos(u * 10.5), -d / 2 + .012 + (.0118 - .0078 * u) * np.sin(u * 10.5))
    p.add(sheet(roll, 20, 1, size=(.1, .1)), paint('TinRoll', 'DDB768', 'gouache', 'thin', back=0), tone=.03)
    p.add(tube([(-w / 2 + .006, h + .0125, -d / 2 + .012), (w / 2 - .004, h + .0125, -d / 2 + .012), (w / 2 + .004, h + .018, -d / 2 + .012), (w / 2 + .004, h + .030, -d / 2 + .012)], .0016, 4, 2), 'Dyed', dye='blue_g')
    hill = lambda u, v: ((u - .5) * (w - .012), h - .006 + .010 * np.sin(u * 3.1) * np.sin(v * 3.1) + .004 * np.sin(u * 9 + v * 4), (v - .5) * (d - .012))
    p.add(sheet(hill, 10, 6, flip=True), 'Soil', crease=.4)
    for i, (x, z, r) in enumerate(((-.052, .020, .020), (-.030, -.012, .024), (.004, .024, .017), (.030, .002, .024), (.058, .022, .016), (.060, -.018, .018), (-.062, -.018, .016))):
        p.add(turned(ball(r, .55, 9, 6, .16, i), at=(x, h - .002, z)), 'Leaf', dye=('leaf', '7B9A55', 'leaf')[i % 3], tone=.10)
    sprout = []
    for x, z, t in ((-.040, .016, .034), (.012, -.008, .048), (.046, .012, .040), (-.012, .020, .024), (.030, -.020, .032)):
        sprout += [turned(leaf(.024, .015, .25, .2, n=3), a, 34, (x, h + t, z)) for a in (60 + x * 900, 240 + x * 900)]
        p.add(tube([(x, h, z), (x + .002, h + t, z)], .0013, 3, 1, False), 'Vine', tone=0)
    p.add(sprout, 'LeafLight', tone=.06)
    p.add(lathe([(.0052, 0), (.0044, .018)], 7, 1, 0), 'Dyed', at=(-.062, h + .004, .022), dye='cream')
    p.add(lathe([(.0155, 0), (.0140, .006), (.0070, .0115), (0, .0125)], 10, 1, .02), 'Dyed', at=(-.062, h + .018, .022), dye='terra')
    p.add([dab(.0024, (-.062 + x, h + y, .022 + z), (x, .007, z), 5) for x, y, z in ((.008, .0275, .006), (-.006, .0280, .008), (.001, .0310, -.002))], 'Dyed', dye='cream', tone=0, crease=0)
    return p


def cactus_cup():
    """The cup lost its handle; the cactus has no wish to be held."""
    p = Piece('cactus_cup_01', foot=.06)
    p.reach = .04
    p.add(lathe([(0, .002), (.0290, .002), (.0310, .000), (.0330, .004), (.0410, .020), (.0440, .056), (.0430, .058), (.0405, .054), (.0390, .046)], 18, 1, .008, 2), 'Ceramic')
    p.add(lathe([(.0426, .030), (.0441, .042)], 18, 1, .008, 2), 'Dyed', dye='sage')
    p.add([lathe([(.0062, 0), (.0050, .0035), (.0030, .0022), (0, .0028)], 8, 1, .06, i).moved((0, 0, 0), (0, 0, -90)).moved((.0418, y, 0)).moved((0, 0, 0), (0, -32, 0)) for i, y in enumerate((.024, .046))], 'Dyed', dye='DDBF95', tone=0)
    p.add(lathe([(.0400, .048), (.020, .051), (0, .052)], 14, 1, .02), 'Soil')
    skin = paint('Cactus', '6F9A63', 'gouache')

    def fat(r, h, at, lean, ribs, seg):
        def f(u, v):
            a = u * 2 * math.pi
            q = r * np.sin(np.clip(v * .94 + .06, 0, 1) * math.pi) ** .62 * (1 + .10 * np.abs(np.cos(a * ribs / 2)) - .05)
            return q * np.sin(a) + lean * v ** 2, h * v, q * np.cos(a)
        s = sheet(f, seg, 8, size=(.2, .1))
        groove = np.abs(np.cos(s.UV[:, 0] / .2 * math.pi * ribs))
        s.C = s.C * (.74 + .26 * groove)[:, None]
        p.add(s, skin, at, tone=.05, wear=0, crease=.6)
        spines = []
        for i in range(ribs):
            for k in range(4 if ribs > 8 else 2):
                a, v = i * 2 * math.pi / ribs, .22 + .19 * k
                q = r * math.sin((v * .94 + .06) * math.pi) ** .62 * 1.05
                o = np.array([math.sin(a), .35, math.cos(a)])
                spines.append(stud((q * math.sin(a) + lean * v ** 2, h * v, q * math.cos(a)), o, .0011, .0062))
        p.add(spines, 'Dyed', at, dye='F6E7C6', tone=0, crease=0)
    fat(.030, .088, (-.004, .046, 0), .004, 10, 20)
    fat(.0135, .034, (.0285, .058, .010), .006, 8, 16)
    flower = [turned(leaf(.020, .0125, -.4, .15, n=3, shape=1.1), i * 51.4, 36, (.0005, .1325, 0)) for i in range(7)]
    p.add(flower, 'LeafPaper', dye='E58F86', tone=.05)
    p.add(turned(ball(.0048, .8, 7, 5), at=(.0005, .1370, 0)), 'LeafPaper', dye='butter', tone=0)
    return p


def hyacinth():
    """A bulb on a glass of water: one can watch the roots make an effort."""
    p = Piece('hyacinth_01', foot=.03)
    p.reach = .04
    glass = paint('BlueGlass', '9CC3D2', None, 'glass', power=.34)
    p.add(lathe([(0, .002), (.0330, .002), (.0400, .010), (.0420, .030), (.0350, .056), (.0215, .076), (.0230, .084), (.0330, .099), (.0345, .106)], 18, 1, .004, 1), glass, tone=0, crease=0)
    p.add(ring_of(.0345, .106, .0016, 18, 3), 'Dyed', dye='C4DCE2', tone=0, crease=0)
    p.add(ring_of(.0345, .0030, .0018, 16, 3), 'Dyed', dye='A9CAD6', tone=0, crease=0)
    rs = R(6)
    roots = []
    for i in range(11):
        a = i * 2.4
        q = rs.uniform(.008, .024)
        roots.append(tube([(.010 * math.sin(a), .086, .010 * math.cos(a)), (.012 * math.sin(a), .064, .012 * math.cos(a)), (q * math.sin(a + .5), rs.uniform(.012, .034), q * math.cos(a + .5))], .0011, 3, 2, False))
    p.add(roots, 'Dyed', dye='FBF3DF', tone=0, crease=.2)
    bulb = lathe([(.006, .086), (.0250, .097), (.0275, .110), (.0190, .126), (.0080, .135)], 14, 2, .02, 4)
    bulb.C = bulb.C * (1 - .16 * (np.sin(np.arctan2(bulb.V[:, 0], bulb.V[:, 2]) * 7) > .2))[:, None]
    p.add(bulb, 'Dyed', dye='A2686F', tone=.08)
    blades = [turned(leaf(L, .026, .16, .45, n=5, shape=.8), a, pt, (.004 * math.sin(math.radians(a)), .128, .004 * math.cos(math.radians(a)))) for a, L, pt in ((62, .100, 58), (118, .112, 66), (200, .104, 74), (262, .114, 62), (300, .086, 56))]
    p.add(blades, 'LeafLight', tone=.08)
    p.add(tube([(0, .128, 0), (.002, .170, 0), (.003, .232, 0)], [.0050, .0044, .0030], 6, 2), 'Vine')
    stars = []
    for i in range(38):
        t = (i + .5) / 38
        a, y = i * 2.39996, .160 + .080 * t
        r = .0235 * (1 - .50 * t ** 2) * (1 if t < .93 else .5)
        d = np.array([math.sin(a), -.25 + .9 * t ** 2, math.cos(a)])
        d /= np.linalg.norm(d)
        e = np.cross(d, (.2, 1, .1))
        e /= np.linalg.norm(e)
        f = np.cross(d, e)
        c = np.array([.003 + r * math.sin(a), y, r * math.cos(a)])
        k = np.arange(8)
        w = np.where(k % 2, .0062, .0142) * (1 - .25 * t)
        rim = c + d * np.where(k % 2, .0010, .0000)[:, None] + w[:, None] * (np.cos(k * .7854 + i)[:, None] * e + np.sin(k * .7854 + i)[:, None] * f)
        q = Part(np.concatenate([[c + d * .0030], rim]), np.stack([0 * k, k + 1, (k + 1) % 8 + 1], 1))
        stars.append(shade(q, mix('8E86C4', 'C3A5D6', rs.random() * .8), 'F1E3F2', np.r_[0, np.where(k % 2, .05, .55)]))
    p.add(stars, 'LeafPaper', tone=.04, wear=0, crease=.8)
    return p


def boot_planter():
    """The left one. The right one is still out walking."""
    p = Piece('boot_planter_01', foot=.10)
    p.reach = .06
    rubber = paint('Rubber', 'E2AC48', 'gouache', spec=.35)
    pts = [(0, .158, -.030), (0, .130, -.029), (0, .100, -.029), (0, .072, -.027), (0, .048, -.016), (0, .037, .010), (0, .034, .040), (0, .031, .066), (0, .028, .084)]
    rad = [.0430, .0405, .0395, .0400, .0440, .0400, .0385, .0360, .0200]
    boot = tube(pts, rad, 12, 2, True)
    boot.V[:, 0] *= .90
    boot.V[:, 1] = np.maximum(boot.V[:, 1], .007)
    p.add(boot, rubber, tone=.05)
    p.add(turned(ring_of(.0430, 0, .0042, 16, 4), at=(0, .158, -.030)).bent(lambda V: V * (.92, 1, 1)), 'Dyed', dye='F2E2BE')
    heel = ball(.0385, .85, 10, 6)
    heel.V = np.maximum(heel.V * (.92, 1, 1) + (0, .034, -.030), (-9, .007, -9))
    p.add(heel, rubber, tone=.05)
    sole = cutout([(-.030, -.050), (-.027, .000), (-.033, .040), (-.025, .080), (0, .092), (.025, .080), (.033, .040), (.027, .000), (.030, -.050), (0, -.066)], .011, .0028, 2)
    p.add(turned(sole, pitch=-90, at=(0, .0055, 0)), 'Dyed', dye='F2E2BE', tone=.04)
    p.add(pane(.018, .006, (0, .128, .0110)), 'Dyed', dye='F2E2BE', tone=0, crease=0)
    p.add(lathe([(.0375, .1590), (.020, .1625), (0, .1630)], 12, 1, .02), 'Soil', at=(0, 0, -.030))
    rs = R(3)
    stems, green, white, gold = [], [], [], []
    for i in range(7):
        a = i * 2.4
        lean = .016 + .046 * ((i + 1) / 7) ** .7
        d = np.array([math.sin(a), 0, math.cos(a) * .8])
        top = np.array([0, .232 - .052 * (i / 8) + rs.uniform(-.010, .010), -.030]) + d * lean
        stems.append(tube([np.array([0, .150, -.030]) + d * .010, np.array([0, .190, -.030]) + d * lean * .5, top], .0015, 3, 2, False))
        face = rotation((0, math.degrees(a), 0)) @ rotation((38, 0, 0))
        for j in range(8):
            q = turned(petal(.0205, .0122, .05), j * 45, 6)
            q.V = q.V @ face.T + top
            white.append(q)
        gold.append(turned(ball(.0058, .6, 6, 3), at=top + face @ np.array([0, .0018, 0])))
    for i in range(12):
        green.append(turned(petal(rs.uniform(.038, .054), .017, .3), i * 137.5, rs.uniform(26, 66), (0, .163, -.030)))
    p.add(stems, 'Vine', tone=0), p.add(green, 'LeafLight', tone=.08)
    p.add(white, 'LeafPaper', dye='white', tone=.04, crease=.5), p.add(gold, 'LeafPaper', dye='E9B33F', tone=0)
    return facing(p, 52)


def plant_ladder():
    """Three steps. The crow counted to two, then it flew."""
    p = Piece('plant_ladder_01', foot=.10)
    p.reach = .08
    wood = dict(dye='C79A68', wear=.16, tone=.07)
    for s in (-1, 1):
        p.add(tube([(s * .092, .004, .086), (s * .072, .300, -.018)], .0080, 5, 1, True, .6), 'Dyed', **wood)
        p.add(tube([(s * .086, .004, -.100), (s * .070, .292, -.030)], .0068, 5, 1, True, .6), 'Dyed', **wood)
        p.add(tube([(s * .084, .120, .044), (s * .080, .116, -.072)], .0016, 4, 1, False), 'Brass', tone=0)
    steps = ((.088, .046, .186, .064), (.182, .012, .172, .060), (.288, -.022, .166, .070))
    for y, z, w, d in steps:
        p.add(box((w, .0100, d), .0035, uneven=.0008, seed=int(y * 999)), 'Dyed', at=(0, y, z), **wood)
    greens = {'Leaf': [], 'LeafLight': []}
    rs = R(5)

    def potted(x, y, z, r, tint, n, length, hang):
        p.add(lathe([(r * .72, 0), (r * .95, r * 1.25), (r * 1.08, r * 1.30), (r * 1.08, r * 1.62), (r * .92, r * 1.62)], 13, 1, .01), 'Dyed', (x, y, z), dye=tint, tone=.05)
        p.add(lathe([(r * .94, r * 1.50), (0, r * 1.60)], 9, 1, .02), 'Soil', (x, y, z))
        for i in range(n):
            a = i * 137.5 + rs.uniform(-15, 15)
            t = (i + .5) / n
            q = turned(leaflet(length * rs.uniform(.85, 1.15), length * .62, .35), a, 72 - hang * t, (x + .3 * r * math.sin(a), y + r * 1.6, z + .3 * r * math.cos(a)))
            greens['LeafLight' if i % 3 == 0 else 'Leaf'].append(q)
    potted(-.030, .298, -.022, .0310, 'C8634C', 18, .060, 62)
    potted(.048, .098, .048, .0235, 'F3E4C4', 12, .038, 50)
    potted(-.048, .192, .014, .0225, '7F97A6', 11, .046, 20)
    for x0, z0, L in ((-.058, .004, .110), (-.012, .016, .085), (.002, .000, .064)):       # it grows down past the steps
        pts = polyline([(x0 + .014, .352, z0 - .010), (x0 - .006, .350, z0 + .022), (x0 - .012, .352 - L * .6, z0 + .034), (x0 - .006, .352 - L, z0 + .036)], 6)
        p.add(tube(pts, .0013, 3, 1, False), 'Vine', tone=0)
        greens['LeafLight'] += [turned(leaflet(.026, .020, .2), (70 if k % 2 else -70), -35, pt) for k, pt in enumerate(pts[1:])]
    for m, q in greens.items():
        p.add(q, m, tone=.10, crease=.5)
    cloth = sheet(lambda u, v: (.020 + .056 * u, .2000 + .0130 * np.sin(np.clip(v * 1.02, 0, 1) * math.pi) ** .35 * (1 - .1 * u), -.014 + .052 * v), 3, 7, size=(.06, .08), flip=True)
    cloth.C = cloth.C * np.where((np.floor(cloth.UV[:, 0] / .0201 + .01) % 2 > 0)[:, None], rgb('F2DDB8'), rgb('D98C78'))
    p.add(cloth, 'Quilt', tone=.03, wear=0)
    return facing(p, 20, 1.15)


def lemon_tree():
    """Three lemons. The fourth is still thinking about it."""
    p = Piece('lemon_tree_01', foot=.05)
    p.reach = .06
    glaze = paint('PotBlueWhite', 'F6EEDC', 'gouache', spec=.4)
    p.add(lathe([(0, .001), (.0440, .001), (.0470, .005), (.0600, .074), (.0640, .078), (.0640, .090), (.0590, .091), (.0560, .080)], 18, 1, .006, 2), glaze)
    p.add(lathe([(.0563, .050), (.0592, .064)], 18, 1, .006, 2), 'Dyed', dye='6E8DA3', tone=0)
    rad = lambda h, a: np.interp(h, [.005, .074], [.0470, .0600]) * (1 + 0 * a)
    p.add([wrap(flat_leaf(.0165, .0095, 90 + s, (0, 0), 2), rad, i * 45, .020, .0010) for i in range(8) for s in (-38, 38)], 'Dyed', dye='6E8DA3', tone=0, crease=0)
    p.add(lathe([(.0570, .082), (.030, .085), (0, .087)], 12, 1, .03), 'Soil')
    p.add(tube([(0, .080, 0), (.006, .125, .003), (-.004, .165, 0), (.002, .205, 0)], [.0072, .0060, .0056, .0044], 6, 3), 'Dyed', dye='8C6A48', tone=.08)
    c = np.array([0, .248, 0])
    rs = R(9)
    p.add(turned(ball(.049, .92, 8, 5, .10, 3), at=c), 'Leaf', dye='46663F', tone=.10)       # the shade inside
    dark, lite = [], []
    for i in range(70):
        y = 1 - 1.75 * (i + .5) / 70
        a = i * 2.39996
        d = np.array([math.sqrt(max(1 - y * y, 0)) * math.sin(a), y, math.sqrt(max(1 - y * y, 0)) * math.cos(a)])
        at = c + d * (.056, .053, .056) * rs.uniform(.98, 1.12) + (0, .010, 0)
        q = turned(leaflet(rs.uniform(.032, .041), .0240, .14), math.degrees(a) + rs.uniform(-45, 45), math.degrees(math.asin(y)) * .9 - 66 + rs.uniform(-14, 14), at)
        (lite if rs.random() < .35 + .3 * y else dark).append(q)
    p.add(dark, 'Leaf', tone=.10, crease=.5), p.add(lite, 'LeafLight', tone=.08, crease=.5)
    for x, y, z, r, col in ((-.040, .228, .050, .0165, 'F0C443'), (.034, .262, .052, .0165, 'F3CB4E'), (.062, .216, .018, .0160, 'EEBE3C'), (.004, .206, .056, .0085, '9DB35A')):
        fruit = lathe([(0, -1.20), (.60, -.80), (1.0, -.05), (.78, .68), (0, 1.08)], 9, 1, .02)
        p.add(turned(fruit, roll=12, at=(x, y, z), scale=r), 'Dyed', dye=col, tone=.05, crease=.4)
        p.add(tube([(x, y + r, z), (x * .8, y + r + .012, z * .85)], .0012, 3, 1, False), 'Vine', tone=0)
    for x, y, z in ((-.020, .290, .046), (-.062, .250, .026)):
        p.add([turned(petal(.0115, .0088, -.2), i * 72, 40, (x, y, z)) for i in range(5)], 'LeafPaper', dye='white', tone=0, crease=0)
    return facing(p, 0, 1.12)
