"""What grows in pots, and the bouquet."""
from kit import *


def pot(p, r, h, mat='Pot', at=(0, 0, 0), rim=True, seed=0, saucer=True, soil=True):
    """A thrown flower pot with a rolled rim; r is the radius at the top."""
    b = r * .74
    prof = [(0, .001), (b * .9, .001), (b, .004), (b, .004), (r * .93, h * .78)]
    prof += [(r * .93, h * .78), (r * 1.06, h * .79), (r * 1.08, h * .97), (r * 1.02, h)] if rim else [(r, h * .97), (r * .97, h)]
    prof += [(r * .90, h * .97), (r * .86, h * .80)]
    p.add(lathe(prof, 20, 2, .014, seed), mat, at)
    if soil:
        p.add(lathe([(r * .88, h * .82), (r * .5, h * .87), (0, h * .88)], 14, 1, .03, seed), 'Soil', at)
    if saucer:
        p.add(lathe([(0, 0), (r * 1.05, 0), (r * 1.25, h * .07), (r * 1.28, h * .12), (r * 1.2, h * .11), (r * 1.0, h * .04), (0, .003)], 20, 1, .01, seed), mat, at)
    return p


def leafy(p, at, n, length, width, pitch=(15, 70), mat='Foliage', seed=0, droop=.35, stem=.6, light=.35, **k):
    """A rosette: n leaves on short stems, the outer ones lower, some in the lighter green."""
    rs, lv, st, lt = R(seed), [], [], []
    for i in range(n):
        a = i * 137.5 + rs.uniform(-18, 18)
        t = (i + .5) / n
        pt = pitch[0] + (pitch[1] - pitch[0]) * t + rs.uniform(-6, 6)
        L = length * (1.1 - .35 * t) * rs.uniform(.85, 1.15)
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a))])
        h = stem * L
        tip = np.array(at) + d * h * math.cos(math.radians(pt)) + np.array([0, h * math.sin(math.radians(pt)) + .01, 0])
        q = turned(leaf(L, width * rs.uniform(.85, 1.15), droop * rs.uniform(.7, 1.3), .22, n=4, **k), a, pt - 12, tip, roll=rs.uniform(-14, 14))
        q.C = q.C * (1 - .16 * rs.random())
        (lt if rs.random() < light else lv).append(q)
        st.append(tube([at, np.array(at) * .5 + tip * .5 + (0, .006, 0), tip], .0022, 4, 1, False))
    p.add(st, 'Vine', tone=0)
    if lv:
        p.add(lv, mat)
    if lt:
        p.add(lt, 'LeafLight')
    return p


def plant(pot_mat='PotCream', n=17, seed=1):
    """The movable desk plant: broad soft leaves, 0.3 m over all."""
    p = Piece('plant', foot=.05)
    pot(p, .062, .085, pot_mat, seed=seed)
    return leafy(p, (0, .078, 0), n, .105, .062, (12, 78), seed=seed, shape=.75)


def herb(pot_mat='Pot', kind=0, seed=0, r=.070, h=.092):
    """Three pots for the sill: basil, lavender, trailing thyme."""
    p = Piece('herb_%d' % kind, foot=.05)
    pot(p, r, h, pot_mat, seed=seed)
    rs = R(seed + 9)
    if kind == 0:
        for i in range(6):
            a, d = i * 2.4, .024 * (i % 3)
            leafy(p, (d * math.sin(a), h * .85 + .030 * (i % 3), d * math.cos(a)), 6, .058, .036, (5, 70), 'LeafLight', seed + i, shape=.8, light=.4)
    elif kind == 1:
        st, fl, lv = [], [], []
        for i in range(17):
            a, lean = i * 2.4, rs.uniform(.01, .07)
            top = np.array([lean * math.sin(a), h + rs.uniform(.12, .20), lean * math.cos(a)])
            b = np.array([top[0] * .3, h * .85, top[2] * .3])
            st.append(tube([b, b * .4 + top * .6 + (0, .01, 0), top], .0016, 4, 1, False))
            for k in range(4):
                q = turned(ball(.0085 - .001 * k, 1.1, 6, 4), at=top + np.array([0, k * .011, 0]) - (0, .012, 0))
                fl.append(q)
            for k in range(3):
                lv.append(turned(leaf(.05, .006, .1, .1, n=2), a * 57 + k * 120, 55, b + (top - b) * (.2 + .2 * k)))
        p.add(st, 'Vine'), p.add(fl, 'LeafPaper', dye='A48BB8', tone=.1), p.add(lv, 'Leaf')
    else:
        q, l, st = [], [], []
        for i in range(46):
            a = i * 2.4 + rs.uniform(-.3, .3)
            t = (i + 1) / 46
            d = np.array([math.sin(a), 0, math.cos(a)])
            out = r * (.15 + 1.20 * t ** .8) * rs.uniform(.9, 1.1)
            up = h * (1.42 - .62 * t ** 2.2) + rs.uniform(-.006, .010)
            tip = d * out + (0, up, 0)
            st.append(tube([d * r * .4 * t + (0, h * .85, 0), d * out * .7 + (0, up + .008, 0), tip], .0014, 4, 1, False))
            for k in range(5):
                g = turned(leaf(.026, .017, .25, .15, n=3, shape=.8), math.degrees(a) + k * 72, 25 - 45 * t, tip - d * .006 * k + (0, -.004 * k * t, 0))
                (l if (i + k) % 3 == 0 else q).append(g)
        p.add(st, 'Vine', tone=0), p.add(q, 'Leaf', tone=.10), p.add(l, 'LeafLight', tone=.08)
    return p


def snake_plant():
    """Tall swords with a pale margin, in a glazed pot."""
    p = Piece('snake_plant_01', foot=.05)
    pot(p, .085, .115, 'PotSage', seed=3, rim=False)
    rs = R(5)
    for i in range(11):
        a = i * 137.5
        d = .012 + .030 * (i / 11)
        L = .50 - .024 * i + rs.uniform(-.03, .03)
        q = leaf(L, .050, -.02, .32, n=7, shape=.62, twist=rs.uniform(-.5, .5), edge=.24)
        q = turned(q, a, 86 - 1.9 * i, (d * math.sin(math.radians(a)), .095, d * math.cos(math.radians(a))))
        edge = q.edge.copy()
        stripes = 1 - .20 * (np.sin(q.UV[:, 0] * 120 + i) > .2)
        q.edge = np.ones(len(edge))
        q.C = np.where(edge[:, None] > .5, 1.0, np.array([[.42, .62, .62]]) * stripes[:, None])
        p.add(q, 'LeafEdge', tone=.04)
    return p


def pothos(n=7, seed=2, drop=.42):
    """Heart leaves on trailing vines; hangs over a shelf's front edge."""
    p = Piece('pothos_pot_01', foot=.0)
    pot(p, .058, .080, 'PotCream', seed=seed, saucer=False)
    rs = R(seed)
    leafy(p, (0, .072, 0), 10, .070, .058, (15, 75), 'Leaf', seed, shape=.6, light=.4)
    for i in range(n):
        a = -60 + 120 * i / (n - 1) + rs.uniform(-10, 10)
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a))])
        L = drop * rs.uniform(.45, 1.05)
        side = rs.uniform(-.05, .05)
        pts = [d * .03 + (0, .078, 0), d * .070 + (0, .095, 0), d * .115 + (0, .02, 0), d * .125 + (side * .5, -L * .5, 0), d * .12 + (side, -L, 0)]
        p.add(tube(pts, .0020, 4, 3, False), 'Vine', tone=0)
        q, l = [], []
        for j, pt in enumerate(polyline(pts, max(5, int(L / .045) + 3))[1:]):
            s = 1 if j % 2 else -1
            g = turned(leaf(rs.uniform(.044, .062), .046, .25, .15, n=4, shape=.55), a + s * rs.uniform(35, 80), -35 + rs.uniform(-15, 15), pt, roll=s * 12)
            (l if rs.random() < .35 else q).append(g)
        if q:
            p.add(q, 'Leaf', tone=.08)
        if l:
            p.add(l, 'LeafLight', tone=.08)
    return p


def wildflowers(seed=3, h=.34):
    """A jug of meadow flowers: daisies, poppies, cornflowers, grasses."""
    p = Piece('vase_wildflowers_01', foot=.08)
    p.add(lathe([(0, .001), (.036, .001), (.044, .012), (.050, .045), (.040, .085), (.027, .106), (.029, .120), (.033, .124), (.028, .120), (.024, .104), (.024, .06)], 22, 3, .012, 2), 'Ceramic')
    p.add(lathe([(.0445, .030), (.0510, .044), (.0500, .056)], 22, 2, .012, 2), 'Dyed', dye='blue_g')
    p.add(tube([(-.028, .112, 0), (-.060, .106, 0), (-.060, .066, 0), (-.046, .052, 0)], .0050, 7, 4), 'Ceramic')
    rs = R(seed)
    stems, greens = [], []
    petals = {}
    kinds = ['daisy', 'poppy', 'corn', 'daisy', 'butter', 'grass', 'corn', 'daisy', 'poppy', 'grass', 'butter', 'daisy', 'grass', 'corn', 'daisy', 'butter',
             'daisy', 'poppy', 'corn', 'grass', 'daisy', 'butter', 'corn', 'grass', 'daisy', 'poppy', 'grass', 'daisy']
    for i, k in enumerate(kinds):
        a = i * 137.5 + rs.uniform(-15, 15)
        lean = .155 * ((i + 1) / len(kinds)) ** .6 * rs.uniform(.8, 1.1)
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a)) * .8])
        top = d * lean + (0, h * (1.06 - .34 * (i / len(kinds)) ** 1.2 + rs.uniform(-.06, .06)), 0)
        stems.append(tube([(0, .10, 0) + d * .012, d * lean * .45 + (0, h * .6, 0), top], .0016, 4, 2, False))
        for j in range(2):
            greens.append(turned(leaf(rs.uniform(.05, .08), .010, .3, .15, n=3), a + rs.uniform(-90, 90), 45, d * lean * .35 + (0, h * (.45 + .12 * j), 0)))
        pt = rs.uniform(35, 75)
        if k == 'grass':
            for j in range(6):
                petals.setdefault('D9C48A', []).append(turned(leaf(.022, .007, .1, .2, n=2), a + (70 if j % 2 else -70), 60, top - (0, .008 * j, 0)))
            continue
        n, L, w, col, cup_, core = {'daisy': (11, .025, .0100, 'white', 0, 'butter'), 'poppy': (5, .030, .037, 'D9694A', -.45, 'ink'),
                                    'corn': (9, .021, .013, '7C93C9', -.25, '56689C'), 'butter': (5, .016, .016, 'F0C24B', -.4, 'brass')}[k]
        face = rotation((0, a, 0)) @ rotation((90 - pt, 0, 0))
        for j in range(n):
            q = turned(leaf(L, w, cup_, .12, n=3, shape=1.15), j * 360 / n, 8, (0, 0, 0))
            q.V = q.V @ face.T + top
            petals.setdefault(col, []).append(q)
        petals.setdefault(core, []).append(turned(ball(.0065 if k != 'butter' else .004, .6, 8, 5), at=top + face @ np.array([0, .002, 0])))
    p.add(stems, 'Vine'), p.add(greens, 'LeafLight')
    for c, q in petals.items():
        p.add(q, 'LeafPaper', dye=c, tone=.05)
    return p


def bud_vase():
    p = Piece('bud_vase_01')
    p.add(lathe([(0, .001), (.026, .001), (.034, .020), (.033, .050), (.018, .090), (.015, .115), (.022, .130), (.016, .126), (.012, .100)], 18, 3, .012), 'Ceramic')
    p.add(tube([(0, .08, 0), (.008, .17, .004), (.024, .235, .006)], .0017, 5, 3, False), 'Vine')
    p.add([turned(leaf(.055, .020, .3, .2), a, 30, (.006, .155 + .02 * i, .003)) for i, a in enumerate((70, 250))], 'LeafLight')
    q = [turned(leaf(.028, .022, -.55, .1, n=4, shape=1.1), i * 60, 30, (.024, .235, .006)) for i in range(6)]
    p.add(q, 'LeafPaper', dye='E79A86', tone=.05)
    p.add(turned(ball(.006, .8, 8, 5), at=(.024, .241, .006)), 'LeafPaper', dye='butter')
    return p


def jug(seed=1):
    """A butter-yellow jug with brushes and a feather."""
    p = Piece('jug_01')
    p.add(lathe([(0, .001), (.040, .001), (.048, .010), (.050, .045), (.040, .085), (.038, .100), (.043, .111), (.038, .108), (.034, .095), (.036, .05)], 22, 3, .012, 2), paint('JugButter', 'butter', 'gouache', spec=.4))
    rs = R(seed)
    for i, c in enumerate(('terra', 'blue_g', 'sage', 'honey', 'plum')):
        a = i * 1.3
        tip = np.array([.042 * math.sin(a), .20 + .02 * (i % 3), .042 * math.cos(a)])
        b = np.array([-.015 * math.sin(a), .03, -.015 * math.cos(a)])
        p.add(tube([b, tip], [.0032, .0040], 6, 1), 'Dyed', dye=c)
        p.add(tube([tip, tip + (tip - b) * .05], .0044, 6, 1), 'Brass', tone=0)
        p.add(tube([tip + (tip - b) * .05, tip + (tip - b) * .12, tip + (tip - b) * .19], [.0045, .0055, .0008], 6, 2), 'Dyed', dye='walnut')
    return p
