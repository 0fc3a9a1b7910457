"""The peanut planter with its five stages, and what belongs to it."""
from kit import *
from marks import *
from plants import pot

paint('DrySoil', '6E4D41', 'gouache')              # light enough to show where water has fallen
paint('GardenEnamel', '9FBFAE', 'gouache', spec=.45)
paint('GardenRim', 'E9E2CF', 'gouache', spec=.35)


def _shell_paint():
    n = 128
    v, u = np.meshgrid((np.arange(n) + .5) / n, (np.arange(n) + .5) / n, indexing='ij')
    wob = (tile_noise(n, 4, 5, 3, 2) - .5)
    rib = np.abs(np.sin(math.pi * 11 * (u + .030 * wob)))
    row = np.floor(u * 11 + .33 * wob)
    bar = np.abs(np.sin(math.pi * (8 * v + .5 * (row % 2) + .9 * wob)))
    pit = smooth(.36, .96, rib) * smooth(.20, .85, bar)
    k = (pit * .85 + .15 * tile_noise(n, 6, 6, 9, 2))[..., None]
    return 1 - k * np.array([.20, .29, .43])


texture('shell', _shell_paint)
paint('PeanutShell', 'EBC68C', 'shell', tile=1.0)


def peanut(L=.035, r=.0088, seg=12, rows=11, seed=0):
    """A peanut in its shell along x, centred; two chambers, the second a little smaller, slightly bent."""
    rs = R(seed + 40)
    w, big = rs.uniform(.33, .42), rs.uniform(.86, .97)

    def f(u, v):
        t = .5 - .5 * np.cos(math.pi * v)
        q = r * np.clip(np.sin(math.pi * t), 0, 1) ** .52 * (1 - w * np.exp(-((t - .53) / .13) ** 2)) * (1 - (1 - big) * smooth(.45, .6, t))
        a = u * 2 * math.pi
        q = q * (1 + .035 * np.cos(9 * a) * (seg > 14) + .03 * np.sin(2 * a + seed))
        x = (t - .5) * L * (1 + .03 * np.exp(-((t - 1) / .04) ** 2))
        return x, q * np.cos(a) + .10 * r * np.sin(math.pi * t) - .05 * r, q * np.sin(a)
    p = sheet(f, seg, rows, size=(1, 1))
    p.F = tidy(p.V, p.F[0])
    return p


def hidden_peanut():
    """One roasted-looking peanut, 36 mm; the child Stem is a sprig that gives the hiding place away."""
    p = Piece('hidden_peanut_01', foot=.14)
    p.reach = .02
    r = .0094
    p.node('Peanut')
    p.add(peanut(.036, r, 18, 14, 1), 'PeanutShell', (0, r * .98, 0), (0, 0, 2), wear=0, tone=.06)
    p.add(turned(tube([(0, 0, 0), (.0022, .0006, 0), (.0040, .0018, .0004)], [.0011, .0008, .0006], 5, 2), at=(.0178, r * 1.0, 0)), 'Dyed', dye='honey', tone=0)
    p.node('Stem', (.004, r * 1.7, 0))
    b = np.array([.003, r * 1.75, 0])
    top = b + (.003, .0120, .001)
    p.add(tube([b - (0, .003, 0), b + (-.001, .006, 0), top], [.0011, .0009, .0007], 5, 3), 'Vine', tone=0)
    lv = [shade(turned(leaf(.0125, .0088, .10, .16, n=4, shape=1.1), a, pt, top), 'leaf' if i % 2 else 'leaf_l') for i, (a, pt) in enumerate(((55, 34), (-55, 30), (125, 16), (-125, 14)))]
    p.add(lv, 'LeafPaper')
    return p


def blanket_bump():
    """The blanket with something under it: a soft hill that runs out flat, a few folds pulled toward it.
    The game may lay the blanket's own picture over it by place (see _bump_scene)."""
    p = Piece('blanket_bump_01', foot=0)
    p.reach, p.crease = .03, .25
    A, B, H = .070, .058, .0260

    def f(u, v):
        a, q = u * 2 * math.pi, v
        wob = 1 + .08 * np.sin(2 * a + .6) + .05 * np.sin(3 * a + 2)
        x, z = A * q * wob * np.sin(a), B * q * wob * np.cos(a)
        lobe = lambda cx, r, h: h * np.exp(-(((x - cx) ** 2 + (z * 1.12) ** 2) / r ** 2) ** 1.35)
        hill = np.maximum(lobe(-.0115, .0195, 1.0), lobe(.0125, .0180, .90)) * .62 + .38 * np.exp(-((q / .42) ** 2.4))
        fold = .0034 * np.cos(4 * a + .9 + 1.0 * q) ** 3 * np.exp(-((q - .55) / .17) ** 2)
        y = H * hill + fold + .0004
        return x, np.maximum(y, .0003) * smooth(1.0, .84, q) - .0010 * smooth(.9, 1.0, q), z
    s = sheet(f, 44, 18, size=(1, 1), flip=True)
    v = np.repeat(np.linspace(0, 1, 19), 45)
    a = np.tile(np.linspace(0, 2 * math.pi, 45), 19)
    near = .5 + .5 * np.cos(a + .35)                   # 1 toward the player
    wash = np.exp(-((v - .50) / .15) ** 2) * (.25 + .75 * near ** 1.5) + .8 * smooth(.1, -.9, np.cos(4 * a + .9 + v)) * np.exp(-((v - .60) / .13) ** 2)
    s.C = s.C * (1 - .24 * np.clip(wash, 0, 1.1)[:, None] * np.array([.55, 1.0, 1.05]))
    s.UV = np.stack([s.V[:, 0], -s.V[:, 2]], 1)
    p.add(s, paint('BumpCloth', 'F6ECD8', 'linen'), tone=.02)
    return p


SOIL = .060
PLANTS = [(-.119, -.012), (.001, -.009), (.120, -.013)]       # a finger's width apart even on a small phone
GREENS = ['4B7638', '5F8B41', '7DAA4E', '6C9948']
RIPE = ['1C6034', '287240', '378248', '2C7339']    # cooler and darker than the meadow behind them


def peanut_leaf(top, yaw, size, greens, rs, gold=0.0, sink=0.0, dark=1.0):
    """Four round leaflets on one stalk, like a small hand."""
    out = []
    for da, pt, k in ((38, 22, 1.0), (-38, 22, 1.0), (112, 8, .86), (-112, 8, .86)):
        q = turned(leaf(size * k * rs.uniform(.92, 1.08), size * .64 * k, .34, .13, n=4 if size > .030 else 3, shape=1.18), yaw + da, pt - sink + rs.uniform(-10, 10), top)
        c = greens[int(rs.integers(len(greens)))]
        t = np.linalg.norm(q.V - top, axis=1) / size
        q.C = q.C * np.array([dark, dark ** .8, dark])
        out.append(shade(q, mix(c, 'C9BC55', gold * rs.random()), mix(mix(c, 'D5E38A', .24), 'EBD070', gold), t))
    return out


def young_plant(at, rs, n, height, size, greens, gold=0.0, flowers=0, spread=.030):
    """Returns stems, leaves and flowers of one plant."""
    st, lv = [], []
    c = np.array(at, float)
    for j in range(n):
        a = j * 137.5 + rs.uniform(-22, 22)
        t = (j + .5) / n
        h = height * (1.0 - .66 * t ** 1.1) * rs.uniform(.92, 1.08)
        lean = spread * (.25 + .95 * t) * rs.uniform(.85, 1.1)
        d = np.array([math.sin(math.radians(a)) * 1.05, 0, math.cos(math.radians(a)) * .95])
        top = c + d * lean + (0, h, 0)
        mid = c + d * lean * .32 + (0, h * .62, 0)
        st.append(tube([c - (0, .006, 0) + d * .002, mid, top], [.0020, .0017, .0012], 4, 1, False))
        lv += peanut_leaf(top, a, size * (1.10 - .25 * t), greens, rs, gold * (.4 + .9 * t), 9 + 37 * t, 1 - .20 * t)
        if h > .095:                                   # a second hand of leaves half way up
            lv += peanut_leaf(mid + (0, .004, 0), a + 150, size * .82, greens, rs, gold, 34, .74)
    for k in range(flowers):                           # pea flowers: a round sail, two wings, a keel
        a = rs.uniform(-75, 75)
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a))])
        b = c + d * .006
        top = c + d * rs.uniform(.030, .040) + (0, height * rs.uniform(.24, .52), 0)
        st.append(tube([b, (b + top) / 2 + (0, .006, 0), top], [.0012, .0010, .0009], 3, 1, False))
        sail = turned(leaf(.0150, .0175, -.25, .10, n=4, shape=1.1), a, 62, top)
        lv.append(shade(sail, 'E8A23A', 'F7CF55', np.linalg.norm(sail.V - top, axis=1) / .013))
        for s in (-1, 1):
            lv.append(shade(turned(leaf(.0095, .0070, .2, .2, n=3, shape=1.1), a + 26 * s, 10, top), 'F2B93C'))
    return st, lv


TROUGH = (.430, .136, .068)      # width, depth, height


def wooden_trough(p):
    W, D, H = TROUGH
    for s in (-1, 1):
        for k in range(2):                             # two planks a side, the upper one leans out a hair
            b = turned(box((W - .030, .0285, .0165), .0048, (5, 1, 1), steps=1, uneven=.0013, seed=11 + k * 3 + s), pitch=-2.0 * s * (1 + k), at=(0, .0055 + k * .0300, s * (D / 2 - .0125)))
            b.C = b.C * (1.0 if k else .93)
            p.add(b, 'Wood', tone=.08, wear=.11)
        p.add(turned(box((.015, H - .012, D - .036), .0045, (1, 2, 2), uneven=.001, seed=s + 7), at=(s * (W / 2 - .018), .0065, 0)), 'Wood', tone=.07, wear=.10)
        for sx in (-1, 1):                             # corner posts with worn round heads
            p.add([turned(box((.0230, H + .005, .0230), .0060, (1, 1, 1), steps=1, uneven=.0010, seed=3 * s + sx), at=(sx * (W / 2 - .0115), 0, s * (D / 2 - .0115)))], 'WoodDark', wear=.12)
            if s > 0:                                  # brass nails on the front
                p.add([turned(lathe([(.0034, 0), (.0030, .0012), (0, .0016)], 8, 1, 0), pitch=-90, at=(sx * (W / 2 - .0115), y, D / 2 + .0001)) for y in (.020, .051)], 'Brass', tone=0)
        z = np.linspace(-1, 1, 9)                      # rope handles at the ends
        p.add(tube(np.stack([s * (W / 2 + .0020 + .0150 * (1 - z ** 2) ** .6), .054 - .026 * (1 - z ** 2), z * .026], 1), .0038, 6, 1), 'Dyed', dye='oat', tone=.10)
        p.add([turned(ball(.0062, .9, 7, 4), at=(s * (W / 2 + .002), .054, q * .027)) for q in (-1, 1)], 'Dyed', dye='oat', tone=.08)


def peanut_planter(trough=wooden_trough):
    """A trough of this size with Common_Soil (0.368 x 0.087, top 0.060) and the nodes Stage0..Stage4.
    Stage4 holds three separate plants: Plant<i>_Stem, Plant<i>_Leaf, Plant<i>_Pod."""
    p = Piece('PeanutPlanter', foot=.06)
    p.reach = .07
    W, D, H = TROUGH
    trough(p)
    # a little plate with a peanut on it
    paper, frame, _ = tag(.058, .027, 'star')
    for q, m, dye in ((paper, 'Pages', None), (frame, 'Brass', None)):
        p.add(q, m, (0, .0350, D / 2 - .0018), dye=dye, tone=0, crease=0)
    mk = peanut(.030, .0062, 10, 9, 3)
    mk.V[:, 2] = np.maximum(mk.V[:, 2], 0) * .35
    p.add(mk, 'PeanutShell', (-.004, .0345, D / 2 + .0004), (0, 0, 12), tone=0, crease=0)
    p.add([flat_leaf(.0105, .0062, a, (.013, .0385), 3) for a in (15, 85)], 'Dyed', (0, 0, D / 2 + .0008), dye='leaf', tone=0, crease=0)
    # soil
    p.node('Common_Soil')

    def ground(u, v):
        x, z = (u - .5) * .368, (v - .5) * .087
        y = SOIL - .0016 + .0016 * noise3(np.stack([x.ravel() * 60, z.ravel() * 60, 0 * x.ravel()], 1), 4).reshape(x.shape)
        for px, pz in PLANTS:
            y = y + .0030 * np.exp(-(((x - px) / .022) ** 2 + ((z - pz) / .018) ** 2))
        return x, np.minimum(y, SOIL), z
    s = sheet(ground, 36, 8, size=(.368, .087), flip=True)
    s.C = s.C * (1 - .18 * smooth(.030, .044, np.abs(s.V[:, 2])) - .10 * noise3(s.V * 90, 6))[:, None]
    p.add(s, 'DrySoil', tone=.06)
    p.node('PeanutPlanter_mesh')
    p.add([sheet(lambda u, v: ((u - .5) * (W - .034), SOIL - .004 + 0 * u, (v - .5) * (D - .030)), 1, 1, flip=True)], 'DrySoil', tone=0, crease=0)
    rs = R(12)
    crumbs = [turned(ball(rs.uniform(.0018, .0036), .8, 5, 3, .2, i), at=(rs.uniform(-.18, .18), SOIL - .0004, rs.uniform(-.040, .042))) for i in range(14)]
    p.add(crumbs, 'DrySoil', tone=.25, crease=.3)
    common = parts_of(p, 'PeanutPlanter_mesh', 'Common_Soil')
    pivot = (0, SOIL - .002, 0)

    # stage 0: small mounds, a stick with a peanut picture tells what sleeps there
    p.node('Stage0', pivot)
    m = [turned(lathe([(0, .0068), (.006, .0060), (.012, .0030), (.0175, -.001)][::-1], 12, 2, .10, i), at=(x, SOIL - .0006, z)) for i, (x, z) in enumerate(PLANTS)]
    p.add(m, 'DrySoil', tone=.18, wear=0)
    for i, (x, z) in enumerate(PLANTS):                # and a first hook of green looks out of each
        c, a = np.array([x, SOIL + .004, z + .002]), (25, -50, 80)[i]
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a))])
        top = c + d * .0085 + (0, .0135, 0)
        p.add(tube([c, c + d * .001 + (0, .0120, 0), c + d * .005 + (0, .0170, 0), top], [.0024, .0022, .0020, .0017], 6, 3, False), 'Vine', tone=.05)
        p.add([shade(turned(leaf(.0150, .0110, .25, .35, n=4, shape=1.05), a + s_, -28 if s_ else -52, top), 'A9C474') for s_ in (-24, 24)], 'LeafPaper', tone=.05)
    p.add([turned(box((.0045, .052, .0026), .001, uneven=0), roll=4, at=(.062, SOIL - .016, -.022))], 'Dyed', dye='oat')
    p.add([turned(box((.034, .025, .0028), .0016, (2, 1, 1), uneven=.0004), roll=4, at=(.0605, SOIL + .026, -.0200))], 'Dyed', dye='cream')
    mk = peanut(.023, .0050, 9, 8, 3)
    mk.V[:, 2] = np.maximum(mk.V[:, 2], 0) * .3
    p.add(mk, 'PeanutShell', (.0595, SOIL + .0385, -.0184), (0, 0, 16), tone=0, crease=0)

    # stage 1: seed leaves, two of them still bowing
    rs = R(21)
    p.node('Stage1', pivot)
    st, lv, so = [], [], []
    for i, (x, z) in enumerate(PLANTS):
        c = np.array([x, SOIL, z])
        h, a = (.026, .036, .030, .039, .028)[i], (20, -35, 70, 10, -60)[i]
        top = c + (.003 * math.sin(i * 2.1), h, .002)
        st.append(tube([c - (0, .004, 0), c + (-.002, h * .55, 0), top], [.0023, .0021, .0019], 6, 2, False))
        for s_ in (0, 180):
            q = turned(leaf(.0230, .0175, .25, .05, n=4, shape=1.05), a + s_, 16 if i % 2 else 32, top)
            lv.append(shade(q, 'A9C474', 'CFDB94', np.linalg.norm(q.V - top, axis=1) / .022))
        for k in range(2 if i % 2 else 1):
            tip = top + (.002 * (k * 2 - 1), .010 + .003 * k, 0)
            st.append(tube([top, tip], .0011, 4, 1, False))
            for da in (60, -60):
                lv.append(shade(turned(leaf(.0180, .0112, .05, .35, n=3, shape=1.1), a + 90 * (2 * k - 1) + da, 40, tip), 'leaf_l'))
        so.append(turned(lathe([(0, .0045), (.007, .0035), (.014, -.001)][::-1], 10, 2, .10, i), at=(x, SOIL - .0006, z)))
    p.add(st, 'Vine', tone=.05), p.add(lv, 'LeafPaper', tone=.05), p.add(so, 'DrySoil', tone=.15, wear=0)

    # stages 2 and 3: young, then bushy and in flower
    for k, n, hgt, size, gr, fl, sp in ((2, 7, .080, .0350, ['8DB757', '7AA64C', '9CC465'], 0, .034), (3, 12, .148, .0400, GREENS, 5, .046)):
        p.node('Stage%d' % k, pivot)
        st, lv = [], []
        for i, (x, z) in enumerate(PLANTS):
            a, b = young_plant((x, SOIL, z), rs, n, hgt * (1.0, .88, 1.08, .93, 1.04)[i], size, gr, 0, fl, sp)
            st += a
            lv += b
        p.add(st, 'LeafLight', tone=.05), p.add(lv, 'LeafPaper', tone=.06)

    # stage 4: three plants that can be pulled. Three pods lie on the soil and tell that they are ripe; the others hang
    # below with the roots and a clod of earth. Each carries as many as it gives of a plain harvest: 7, 7 and 6.
    # The game tells the plants apart by their pods: within one, no two neighbours may lie more than 20 mm apart in x.
    p.mark('Stage4', pivot)
    for i, (x, z) in enumerate(PLANTS):
        c = np.array([x, SOIL, z])
        st, lv = young_plant(c, rs, 13, .190 * (.97, 1.05, .92)[i], .0455, RIPE, .12, 0, .058)
        pods, roots = [], []
        for j, (dx, dz, dy, a, tilt) in enumerate(((-.0170, .0365, .0065, 48, 14), (.0005, .0480, .0095, -18, -10), (.0178, .0350, .0065, 118, 14))):
            at = c + (dx + rs.uniform(-.0006, .0006), dy, dz - z)
            pods.append(peanut(.0295 * rs.uniform(.94, 1.06), .0078, 9, 7, i * 7 + j).moved((0, 0, 0), (0, a + rs.uniform(-14, 14), tilt)).moved(at))
            b = c + (dx * .25, .014, dz * .2)
            st.append(tube([b, (b + at) / 2 + (0, .010, 0), at + (0, .004, 0)], [.0014, .0012, .0010], 4, 2, False))
        for j in range(4 if i < 2 else 3):             # these hang on their threads, the tip down
            a = j * 2.2 + i * 1.1 + .5
            r, d = .0185 + .0035 * (j % 2), -.0300 - .0050 * (j % 3)
            at = c + (r * math.sin(a) * 1.25, d, r * math.cos(a) * .75)
            pods.append(turned(peanut(.0290 * rs.uniform(.92, 1.05), .0077, 9, 7, i * 7 + j + 3), roll=90 + 16 * math.sin(a), yaw=math.degrees(a), at=at))
            st.append(tube([c + (0, -.004, 0), (c + at) / 2 + (0, .006, 0), at + (0, .0135, 0)], [.0014, .0011, .0010], 4, 2, False))
        for k in range(6):
            a = k * 2.4 + i
            roots.append(tube([c - (0, .002, 0), c + (.011 * math.sin(a), -.018, .010 * math.cos(a)), c + (.014 * math.sin(a + .5), -.036 - .007 * (k % 3), .012 * math.cos(a + .5))], [.0020, .0012, .0004], 4, 2, False))
        clod = [turned(ball(r, .9, 9, 6, .22, i * 5 + k), at=c + np.array(q)) for k, (q, r) in enumerate((((.001, -.0140, 0), .0165), ((-.012, -.0110, .007), .0100), ((.012, -.0125, .004), .0095), ((.002, -.0270, .004), .0105)))]
        p.node('Plant%d_Stem' % i, pivot, 'Stage4').add(st, 'LeafLight', tone=.05).add(roots, 'Dyed', dye='oat', tone=.08).add(clod, 'Dyed', dye='6E4630', tone=.22, crease=.4)
        p.node('Plant%d_Leaf' % i, pivot, 'Stage4').add(lv, 'LeafPaper', tone=.06)
        p.node('Plant%d_Pod' % i, pivot, 'Stage4').add(pods, 'PeanutShell', tone=.05, wear=0, crease=.5)
    ripe = ['Plant%d_%s' % (i, k) for i in range(len(PLANTS)) for k in ('Stem', 'Leaf', 'Pod')]
    bake(p, common, [parts_of(p, n) for n in ('Stage0', 'Stage1', 'Stage2', 'Stage3')] + [parts_of(p, *ripe)])
    return p


def watering_can():
    """Small enamel can, 0.15 m from handle to rose; a golden drop on both cheeks."""
    p = Piece('watering_can_01', foot=.12)
    p.reach = .05
    prof = [(.0335, .0012), (.0360, .0035), (.0375, .020), (.0365, .042), (.0325, .060), (.0300, .0665)]
    p.add(lathe([(0, .0012)] + prof + [(.0300, .0665), (.0288, .0668), (.0288, .0668), (.0312, .058), (.034, .03), (.030, .008), (0, .007)], 28, 2, .006, 2), 'GardenEnamel', tone=.05)
    p.add(lathe([(.0290, .0645), (.0322, .0648), (.0330, .0675), (.0312, .0700), (.0286, .0690), (.0284, .0655)], 28, 2, .006, 2), 'GardenRim')
    p.add(lathe([(.0338, .0004), (.0368, .0010), (.0376, .0040), (.0362, .0064)], 28, 2, .006, 2), 'GardenRim')
    # half lid over the front, spout and rose
    p.add(sheet(lambda u, v: ((.0300 * (.22 + .78 * v)) * np.cos((u - .5) * math.pi * (1 - .12 * (1 - v))), .0690 + .0052 * (1 - v ** 2), (.0300 * v) * np.sin((u - .5) * math.pi)), 12, 4), 'GardenEnamel')
    sp = [(.0300, .0180, 0), (.0450, .0260, 0), (.0600, .0480, 0), (.0735, .0680, 0)]
    p.add(tube(sp, [.0115, .0088, .0066, .0056], 10, 4), 'GardenEnamel')
    q = turned(lathe([(.0052, -.003), (.0060, .0), (.0118, .0075), (.0130, .0092), (.0118, .0108), (0, .0122)], 16, 2, 0), at=(0, 0, 0))
    p.add(q, 'GardenRim', (.0740, .0682, 0), (0, 0, -42))
    holes = [turned(ball(.00105, .5, 5, 3), at=(r_ * math.cos(a), .0122 - .06 * r_, r_ * math.sin(a))) for r_, n in ((0, 1), (.0042, 6), (.0082, 10)) for a in np.linspace(0, 2 * math.pi, n, endpoint=False)]
    p.add(join(holes), 'Dyed', (.0740, .0682, 0), (0, 0, -42), dye='moss', tone=0, crease=0)
    p.add(tube([(.0590, .0465, 0), (.0300, .0560, 0)], .0021, 6, 1), 'GardenRim')
    # the two handles
    p.add(tube([(-.0290, .0600, 0), (-.0480, .0660, 0), (-.0580, .0520, 0), (-.0530, .0300, 0), (-.0360, .0190, 0)], [.0042, .0046, .0048, .0044, .0038], 8, 4), 'GardenRim')
    p.add(tube([(-.0250, .0685, 0), (-.0200, .0900, 0), (0, .1000, 0), (.0200, .0905, 0), (.0260, .0700, 0)], [.0034, .0038, .0046, .0038, .0034], 8, 4), 'GardenRim')
    rad = body([(0, .0012)] + prof, 2, .006, 2)
    for a in (0, 180):
        d = flat_leaf(.030, .0190, 90, (0, -.0145), 8, .58)
        p.add(wrap(d, rad, a, .0350, .0006), 'Dyed', dye='F0BE4A', tone=0, crease=.2)
        g = flat_leaf(.0085, .0034, 100, (-.0040, -.0090), 4, .8)
        p.add(wrap(g, rad, a, .0350, .0011), 'Dyed', dye='FFF0C0', tone=0, crease=0)
        for s in (-1, 1):
            p.add([wrap(flat_leaf(.0105, .0050, 90 - s * 62, (s * .0108, -.0110), 3), rad, a, .0350, .0006)], 'Dyed', dye='moss', tone=0, crease=.2)
    p.mark('Spout', (.0830, .0790, 0)).mark('Handle', (-.0500, .0800, 0))
    return p
