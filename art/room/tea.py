"""What stands on the tea tray, and the candles."""
from kit import *
from marks import *
from tea_flowers import blossom


def tea_tray():
    p = Piece('tea_tray_01')
    w, d = .46, .32
    p.add(box((w, .012, d), .005, (4, 1, 2), uneven=.001), 'Wood', tone=.05)
    for s in (-1, 1):
        p.add(turned(box((w, .030, .014), .006, (4, 1, 1), steps=2, uneven=.001), at=(0, .0, s * (d / 2 - .004))), 'Wood')
        p.add(turned(box((.014, .030, d), .006, (1, 1, 3), steps=2, uneven=.001), at=(s * (w / 2 - .004), .0, 0)), 'Wood')
        p.add(tube([(s * (w / 2 - .002), .022, -.065), (s * (w / 2 + .012), .050, -.050), (s * (w / 2 + .016), .058, 0), (s * (w / 2 + .012), .050, .050), (s * (w / 2 - .002), .022, .065)], .0065, 6), 'Brass')
    p.add(turned(sheet(lambda u, v: ((u - .5) * .34, .0135 + .0008 * np.sin(u * 20) * np.sin(v * 13), (v - .5) * .22), 10, 8, thick=.001, size=(.34, .22), flip=True), yaw=6), 'DyedCloth', dye='sage_l')
    p.mark('SupportPlane', (0, .0145, 0))
    return p


def cup(mat='Ceramic', tea=True):
    p = Piece('cup_01')
    p.add(lathe([(0, .003), (.020, .003), (.022, 0), (.024, .004), (.034, .022), (.0385, .052), (.0375, .054), (.0350, .050), (.030, .022), (0, .014)], 20, 2, .008, 2), mat)
    p.add(tube([(.036, .044, 0), (.056, .044, 0), (.056, .022, 0), (.034, .018, 0)], .0042, 7, 4), mat)
    p.add(lathe([(0, 0), (.040, 0), (.062, .007), (.060, .0085), (.038, .004), (0, .003)], 22, 1, .006), mat)
    if tea:
        p.node('Tea')
        p.add(lathe([(.0345, .044), (0, .044)], 18, 1, 0), paint('Tea', 'A85A2A', None, spec=.3), tone=0)
    return p


def coaster():
    """A round of cork with a stitched edge."""
    p = Piece('cup_coaster_01')
    p.add(lathe([(0, 0), (.050, 0), (.0525, .0018), (.050, .0040), (0, .0040)], 26, 1, .006, 5), 'Dyed', dye='C89B6A', tone=.10)
    t = np.linspace(0, 2 * math.pi, 27)
    p.add(tube(np.stack([.0465 * np.cos(t), .0042 + 0 * t, .0465 * np.sin(t)], 1), .0011, 4, 1, False), 'Dyed', dye='terra', tone=0, crease=0)
    return p


def jar():
    """The blue storage jar with a wooden lid."""
    p = Piece('jar_01')
    p.add(lathe([(0, .001), (.070, .001), (.078, .010), (.084, .060), (.084, .150), (.075, .182), (.068, .196), (.066, .203)], 26, 3, .008, 3), paint('JarBlue', 'blue_l', 'gouache', spec=.45))
    p.add(lathe([(.0846, .085), (.0850, .090), (.0850, .112), (.0846, .117)], 26, 1, .008, 3), 'Dyed', dye='cream')
    p.add(lathe([(.060, .200), (.074, .201), (.075, .215), (.060, .224), (.020, .228), (.012, .232), (.017, .246), (0, .250)], 24, 2, .006), 'Wood')
    return p


def candle_tray():
    """Three candles; the game shows their flames."""
    p = Piece('candle_tray_01')
    p.add(lathe([(0, 0), (.128, 0), (.148, .010), (.150, .016), (.140, .014), (.122, .007), (0, .006)], 30, 2, .012, 3), 'Wood', tone=.05)
    th = np.linspace(0, 2 * math.pi, 31)
    p.add(tube(np.stack([.1455 * np.cos(th), .0150 + 0 * th, .1455 * np.sin(th)], 1), .0032, 5, 1, False), 'Brass', tone=0)
    spots = ((-.052, .018, .030, .105, 'cream'), (.046, -.030, .034, .070, 'pink'), (.040, .055, .024, .046, 'butter'))
    for i, (x, z, r, h, c) in enumerate(spots):
        p.add(lathe([(0, .008), (r, .008), (r, .008), (r * 1.0, h * .6), (r * .98, h), (r * .80, h - .003), (r * .3, h - .006), (0, h - .006)], 18, 1, .02, i), paint('Wax', 'white', 'gouache', 'thin', back=.3), dye=c, at=(x, 0, z))
        p.add(tube([(x, h - .006, z), (x + .002, h + .008, z)], .0013, 4, 1), 'Ink')
        p.node('Flame%d' % i, (x + .002, h + .006, z))
        flame = lathe([(0, 0), (.0048, .005), (.0060, .011), (.0038, .021), (0, .036)], 9, 3, 0)
        t = (flame.V[:, 1] / .036)[:, None]
        flame.C = np.array([[1, .36, .10]]) * (1 - smooth(0, .35, t)) + np.array([[1, .80, .42]]) * smooth(0, .35, t) * (1 - .45 * smooth(.55, 1, t) * np.array([[0, .5, 1]]))
        p.add(turned(flame, at=(x + .002, h + .006, z)), 'LampGlow', tone=0, crease=0)
        p.node(p.name + '_mesh')
    for i in range(4):
        a = 2.2 + i * .5
        p.add(turned(ball(.011, .7, 8, 5, .2, i), at=(.095 * math.cos(a), .012, .095 * math.sin(a))), 'Dyed', dye=('oat', 'blue_l', 'cream', 'sage')[i])
    return p


paint('Tea', 'A85A2A', None, spec=.3)
CUP_IN = [(0, .0207), (.0370, .0252), (.0466, .0414), (.0488, .0570), (.0474, .0696)]
CUP_OUT = [(.0240, .0085), (.0262, .0112), (.0410, .0190), (.0512, .0380), (.0536, .0560), (.0520, .0700)]
ROUND = 40                                      # sides of a cup; one of them lies under each handle
TEA_R, TEA_Y = .0477, .0654                    # the disc's rest height lies 1.5 mm below the full level


def sprig(rad, at, y, size, flower='E9A6A0', leaf_c='moss', n=5, seed=0):
    """A painted twig with blossoms round a turned body: (part, colour) pairs."""
    rs, out = R(seed), []
    W = size
    x = np.linspace(-W / 2, W / 2, 9)
    yy = .10 * size * np.sin(x / W * 5 + seed)
    tw = sheet(lambda u, v: (np.interp(u, np.linspace(0, 1, 9), x), np.interp(u, np.linspace(0, 1, 9), yy) + (v - .5) * size * .022, 0 * u), 16, 1)
    out.append((wrap(tw, rad, at, y, .0004), leaf_c))
    lv = []
    for i in range(n * 2):
        t = (i + .5) / (n * 2)
        lv.append(wrap(flat_leaf(size * .155 * rs.uniform(.85, 1.1), size * .070, (48 if i % 2 else -42) + rs.uniform(-9, 9), (np.interp(t, np.linspace(0, 1, 9), x), np.interp(t, np.linspace(0, 1, 9), yy)), 3), rad, at, y, .0005))
    out.append((join(lv), leaf_c))
    pt, ht = [], []
    for i in range(3):
        t = (.14, .52, .88)[i]
        a, b = flower_mark(size * (.105, .125, .09)[i], (np.interp(t, np.linspace(0, 1, 9), x), np.interp(t, np.linspace(0, 1, 9), yy) + size * (.05, -.03, .04)[i]), 5, 20 * i)
        pt += [wrap(q, rad, at, y, .0008) for q in a]
        ht.append(wrap(b, rad, at, y, .0011))
    return out + [(join(pt), flower), (join(ht), 'brass')]


def footprint(size, ang, at):
    """A crow's footprint: three toes forward, one back."""
    q = [flat_leaf(size * k, size * .135, ang + d, at, 3, .95) for d, k in ((0, .66), (42, .54), (-42, .54), (180, .46))]
    return q


def flower_tea(crow=True, tea=True, flowers=True):
    """A wide cup on its saucer; inside exactly the wall that the liquid knows.  The crow's cup wears its footprints."""
    p = Piece('crow_flower_tea_01' if crow else 'flower_tea_01', foot=.10)
    p.reach = .05
    prof = [(0, .0098), (.0215, .0098), (.0222, .0085)] + CUP_OUT + [(.0508, .0728), (.0492, .0736), (.0478, .0722)] + CUP_IN[::-1]
    outer = body(prof, 2, .004, 5)
    paint('JarBlue', 'blue_l', 'gouache', spec=.45)
    p.add(lathe(prof, ROUND, 2, .004, 5), 'Ceramic', tone=.03)
    if crow:                                           # dipped in blue up to an uneven line
        def dip(u, v):
            a = u * 2 * math.pi
            top = .0400 + .0024 * np.sin(2 * a + 1) + .0016 * np.sin(5 * a) + .0008 * np.sin(9 * a + 2)
            h = .0105 + (top - .0105) * v
            r_ = outer(h, a) + .0007 * smooth(0, .12, v) * smooth(1.02, .93, v) + .0001
            return r_ * np.sin(a), h, r_ * np.cos(a)
        p.add(sheet(dip, ROUND, 12, size=(.3, .05)), 'JarBlue', tone=.05)
        pr = []
        for i in range(12):                            # once round the cup, left, right, left
            pr += [wrap(q, outer, i * 30 + 8, .0565 + (.0036 if i % 2 else -.0036), .0005) for q in footprint(.0140, 10 if i % 2 else -10, (0, 0))]
        p.add(pr, 'Dyed', dye='5B6F80', tone=0, crease=0)
        handle = 218
    else:
        for a, s in ((-22, 0), (98, 3), (218, 5)):
            for q, c in sprig(outer, a, .0440, .086, seed=s):
                p.add(q, 'Dyed', dye=c, tone=0, crease=0)
        handle = -36
    h = tube([(.0505, .0600, 0), (.0660, .0640, 0), (.0745, .0500, 0), (.0660, .0330, 0), (.0475, .0285, 0)], [.0048, .0046, .0044, .0042, .0040], 8, 4)
    p.add(turned(h, handle), 'Ceramic')
    # lip line and saucer
    p.add(lathe([(.0502, .0732), (.0492, .0740), (.0480, .0730)], ROUND, 2, .004, 5), 'Dyed', dye='brass' if not crow else 'blue_g', tone=0, crease=0)
    p.add(lathe([(0, .0015), (.026, .0010), (.030, 0), (.034, .0014), (.052, .0052), (.0650, .0108), (.0662, .0122), (.0648, .0128), (.050, .0078), (.033, .0050), (.029, .0068), (0, .0060)], ROUND, 1, .004, 8), 'Ceramic', tone=.03)
    p.add(lathe([(.0640, .01265), (.0622, .01175), (.0600, .01075)], ROUND, 1, .004, 8), 'JarBlue' if crow else 'Sage', scale=1.0, at=(0, .0005, 0), tone=0, crease=.3)
    if tea:
        p.node('Tea', (0, TEA_Y, 0))
        q = lathe([(TEA_R, TEA_Y), (TEA_R * .66, TEA_Y), (TEA_R * .33, TEA_Y), (0, TEA_Y)], ROUND, 1, 0)
        q.UV = q.V[:, [0, 2]] / (2 * TEA_R) + .5
        p.add(q, 'Tea', tone=0, crease=0)
    p.mark('SteamAnchor', (0, TEA_Y + .006, 0))
    spots = dict(A=('spring', .0165, (.013, .011), 20), B=('summer', .0115, (-.020, .004), 50), C=('winter', .0130, (.006, -.020), 0))
    for k, (kind, r, (x, z), turn) in spots.items():
        y = TEA_Y + .0006
        if flowers:
            pet, heart = blossom(kind, r, ord(k))
            p.node('Flower%s_Petals' % k, (x, y, z))
            p.add([turned(q, turn, 0, (x, y, z)) for q in pet], 'LeafPaper', tone=.02, wear=0, crease=.4)
            p.node('Flower%sHeart' % k, (x, y, z))
            p.add([turned(q, turn, 0, (x, y, z)) for q in heart], 'LeafPaper', tone=0, wear=0, crease=0)
        else:
            p.mark('Flower%sHeart' % k, (x, y, z))
    return p


def tea_stand():
    """A slice of a branch, bark and all, 12 mm high: it lifts the crow's cup to the crow."""
    p = Piece('tea_stand_01', foot=.08)
    p.reach = .03
    rs = R(5)
    ph = rs.random(4) * 6.28

    def shape(a):
        return 1 + .030 * np.sin(a + ph[0]) + .022 * np.sin(2 * a + ph[1]) + .014 * np.sin(3 * a + ph[2]) + .006 * np.sin(7 * a + ph[3])

    def top(u, v):
        a = u * 2 * math.pi
        r_ = .0725 * v * (1 + (shape(a) - 1) * v)
        return r_ * np.sin(a) + .004 * (1 - v), .0120 - .0006 * v ** 6, r_ * np.cos(a) - .003 * (1 - v)
    s = sheet(top, 40, 22, flip=True)
    v = np.repeat(np.linspace(0, 1, 23), 41)
    a = np.tile(np.linspace(0, 2 * math.pi, 41), 23)
    ring = .5 + .5 * np.cos(2 * math.pi * 5.5 * v ** 1.2 + .8 * np.sin(2 * a) + .45 * np.sin(3 * a + 1) + .25 * np.sin(7 * a))
    k = smooth(.45, 1.0, ring) * (.10 + .14 * v) + .10 * smooth(.25, 0, v) + .08 * smooth(.86, .97, v)
    crack = np.exp(-((np.angle(np.exp(1j * (a - 2.2)))) * v / .030) ** 2) * smooth(.30, .55, v) * .38
    s.C = s.C * (1 - np.clip(k + crack, 0, .7)[:, None] * np.array([.62, .90, 1.15]))
    p.add(s, 'Dyed', dye='E3C08C', tone=.03, crease=0)

    def bark(u, v):
        a = u * 2 * math.pi
        lump = .0016 * np.sin(a * 13 + 3 * v) + .0010 * np.sin(a * 23 + 5 * v + 1)
        r_ = .0725 * shape(a) + .0045 * np.sin(math.pi * np.clip(v, .06, 1)) ** .5 + lump * np.sin(math.pi * v)
        return r_ * np.sin(a), .0114 * v, r_ * np.cos(a)
    p.add(sheet(bark, 66, 4, size=(.45, .012)), 'Dyed', dye='8A5F42', tone=.22, wear=0)
    # a bud that never gave up
    b = np.array([.0740 * math.sin(.75), .0070, .0740 * math.cos(.75)])
    d = np.array([math.sin(.75), 0, math.cos(.75)])
    p.add(tube([b, b + d * .006 + (0, .004, 0), b + d * .009 + (0, .010, 0)], [.0016, .0012, .0009], 5, 2), 'Vine', tone=0)
    p.add([turned(leaf(.017, .0100, .2, .2, n=4), 43 + a_, 28, b + d * .0085 + (0, .009, 0)) for a_ in (50, -45)], 'LeafLight')
    return p


def teapot():
    """The round pot: hollow, with an open spout, painted like the player's cup.  Lid, LidRim and LidKnob
    lie beside LidPivot and share its place."""
    p = Piece('teapot_01', foot=.10)
    p.reach = .07
    prof = [(0, .0008), (.046, .0006), (.050, .005), (.046, .012), (.072, .036), (.0835, .066), (.0765, .100), (.053, .1215), (.047, .1265), (.0425, .1265), (.0425, .1265), (.0430, .118), (.066, .098), (.076, .066), (.060, .030), (0, .016)]
    rad = body(prof[:9], 2, .008, 4)
    p.add(lathe(prof, 32, 2, .008, 4), 'Ceramic')
    def band(y0, y1, rows):                            # glaze laid on the very same wall
        def f(u, v):
            a, h = u * 2 * math.pi, y0 + (y1 - y0) * v
            r_ = rad(h, a) + .0006 * np.sin(math.pi * np.clip(v, .02, .98)) ** .3
            return r_ * np.sin(a), h, r_ * np.cos(a)
        return sheet(f, 32, rows, size=(.5, .05))
    p.add([band(.0135, .0500, 8), band(.0550, .0580, 1)], 'Sage')
    p.add(tube([(.064, .050, 0), (.100, .060, 0), (.117, .088, 0), (.134, .1135, 0), (.1500, .1235, 0)], [.0215, .0165, .0118, .0092, .0090], 12, 4, False), 'Ceramic')
    p.add(tube([(.1500, .1235, 0), (.1400, .1185, 0)], [.0074, .0060], 12, 1, False), 'Ceramic')   # the lip turns in
    dirn = np.array([math.cos(math.radians(32)), math.sin(math.radians(32)), 0])
    p.add(turned(lathe([(.0092, -.0012), (.0098, 0), (.0088, .0010), (.0072, .0004), (.0066, -.0060), (0, -.0068)], 14, 1, 0), roll=-58, at=(.1500, .1235, 0)), 'Ceramic')
    p.add(turned(lathe([(.0066, 0), (0, 0)], 12, 1, 0), roll=-58, at=np.array([.1500, .1235, 0]) - dirn * .0045), 'Dyed', dye='8A5A3C', tone=0, crease=0)
    p.add(tube([(-.062, .104, 0), (-.106, .117, 0), (-.130, .085, 0), (-.106, .047, 0), (-.070, .040, 0)], [.0088, .0098, .0100, .0088, .0078], 9, 4), 'Ceramic')
    for a, s in ((-4, 0), (176, 4)):
        for q, c in sprig(rad, a, .0830, .110, n=6, seed=s):
            p.add(q, 'Dyed', dye=c, tone=0, crease=0)
    pv = (0, .128, 0)
    p.mark('LidPivot', pv).mark('PourPivot', (.10, 0, 0)).mark('SpoutPoint', (.1505, .1240, 0))
    p.turns = {'SpoutPoint': (0, 0, 32)}
    p.node('Lid', pv)
    p.add(lathe([(0, .1235), (.0400, .1235), (.0405, .1270), (.0490, .1275), (.0480, .1315), (.0370, .1410), (.0150, .1475), (0, .1485)], 32, 3, .005, 1), 'Ceramic')
    fl = [flat_leaf(.0125, .0060, i * 60 + 12, (.0190 * math.cos(math.radians(i * 60)), .0190 * math.sin(math.radians(i * 60))), 3) for i in range(6)]
    q = join(fl)
    rr = np.hypot(q.V[:, 0], q.V[:, 1])
    q.V = np.stack([q.V[:, 0], np.interp(rr, [0, .015, .037, .048], [.1485, .1475, .1418, .1325]) + .0022, -q.V[:, 1]], 1)
    p.add(q, 'Dyed', dye='moss', tone=0, crease=0)
    p.node('LidRim', pv)
    p.add(lathe([(.0485, .1262), (.0518, .1272), (.0512, .1306), (.0474, .1322)], 32, 2, .005, 1), 'Sage')
    p.node('LidKnob', pv)
    p.add(turned(lathe([(.0052, -.0105), (.0046, -.006), (.0080, -.0030), (.0108, .0020), (.0085, .0078), (0, .0098)], 14, 2, 0), at=(0, .1570, 0)), 'DarkRed')
    return p
