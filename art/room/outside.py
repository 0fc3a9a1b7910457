"""What the window shows: hills, a meadow with a path, trees, a wall, flowers under the sill. Everything far
is unlit paint, so each hour has a model of its own; what grows at the house takes the room's light."""
from kit import *
from sky import HOURS, sky

TREES = ((-7.8, -25, 3.6), (-10.6, -27, 2.9), (6.6, -33, 3.0), (15.5, -34, 4.2), (18.8, -37, 3.2))     # x, z, size
FIELDS = ('E8D37E', 'B9CF7E', '9DBE72', 'D6D88E', 'A9C67A')
paint('ExteriorFlat', 'white', None, 'flat')


def ground_y(x, z):
    """The meadow's surface; the game plants by the same formula."""
    return -0.18 + .06 * np.sin(.06 * x + .1 * z) + .045 * np.cos(.05 * z) + .055 * np.sin(.025 * x - .04 * z)


def path_x(z):
    """Middle of the little path at depth z."""
    d = -z
    return 1.2 + 2.6 * np.sin(d * .085 + .4) * smooth(4, 16, d) + .11 * d * smooth(10, 60, d) - .03 * d


def patches(x, z, seed):
    """Smooth noise over the ground plane, -1..1."""
    return noise3(np.stack([x, z, np.zeros_like(x)], 1), seed)


def shaded(part, low, high, k, mist=None, far=0.0):
    """Paints a part between two colours by k (per vertex), then lets the distance take its share."""
    c = rgb(low) * (1 - k[:, None]) + rgb(high) * k[:, None]
    part.C = c if mist is None else c * (1 - far) + mist * far
    return part


def ridge(p, h, name, dist, base, amp, cols, seed, freq, haze, quilt=False, n=220):
    """One range as a strip: misty foot, lighter crest; quilt: fields and hedges laid over the slope."""
    p.node(name)
    mist = rgb(h['mist'])
    a = np.linspace(-1.25, 1.25, n + 1)
    x = np.stack([a * freq, a * 0 + seed, a * 0], 1)
    top = base + amp * (.55 + .45 * noise3(x, seed) + .22 * noise3(x * 2.7, seed + 1) + .06 * noise3(x * 9, seed + 2))
    rows = np.array([0, .2, .35, .5, .62, .74, .85, .94, 1.0])
    V = np.concatenate([np.stack([dist * np.sin(a), -1.5 + (top + 1.5) * t, -dist * np.cos(a)], 1) for t in rows])
    q = Part(V, grid_faces(n, len(rows) - 1))
    t, aa = np.repeat(rows, n + 1), np.tile(a, len(rows))
    k = np.clip(.30 + .45 * t + .38 * noise3(np.stack([aa * freq * 2.2, t * 1.6, t * 0 + seed], 1), seed + 5), 0, 1)
    shaded(q, *cols, k)
    if quilt:
        cell = cell_value(aa * 9 + t * .8, t * 2.6 + aa * 1.2, 5)
        q.C = q.C * .45 + np.stack([rgb(f) for f in FIELDS])[(cell * 4.99).astype(int)] * .55
    m = (haze * (1 - t) ** .8)[:, None]
    q.C = q.C * (1 - m) + mist * m
    p.add(q, 'ExteriorFlat', tone=0, wear=0)
    if quilt:
        rs, bushes = R(77), []
        for line in range(9):
            a0, t0, da, dt = rs.uniform(-.62, .55), rs.uniform(.15, .75), rs.uniform(.06, .16), rs.uniform(-.12, .30)
            for u in np.linspace(0, 1, 18):
                aj, tj, s = a0 + da * u, min(t0 + dt * u, .97), rs.uniform(.8, 1.7)
                if rs.random() < .15:
                    continue
                b = ball(s, rs.uniform(.6, 1.1), 6, 4, .3, int(u * 17))
                shaded(b, *h['tree'], smooth(-.2, 1, b.V[:, 1] / s), mist, .38)
                y = -1.5 + (np.interp(aj, a, top) + 1.5) * tj
                bushes.append(b.moved((dist * .995 * math.sin(aj), y + s * .4, -dist * .995 * math.cos(aj))))
        p.add(bushes, 'ExteriorFlat', tone=0, wear=0)


def hedgerows(p, h):
    """Lines of bushes between the far fields: they turn flat ground into distance."""
    p.node('Hedges')
    rs, hedge = R(23), []
    for dist, a0, a1, n in ((92, -60, -12, 34), (118, -9, 24, 34), (150, -48, 6, 50), (185, 2, 55, 50), (215, -30, 40, 60)):
        for i in range(n):
            a = math.radians(a0 + (a1 - a0) * (i + rs.uniform(-.3, .3)) / n)
            s = rs.uniform(.55, 1.25) * dist / 95
            b = ball(s, .62 + .5 * (rs.random() < .12), 7, 4, .3, i)
            shaded(b, *h['tree'], smooth(-.2, 1, b.V[:, 1] / s), rgb(h['mist']), .22 + .42 * dist / 230)
            d = dist + 5 * math.sin(a * 9)
            hedge.append(b.moved((d * math.sin(a), -.1 + s * .35, -d * math.cos(a))))
    p.add(hedge, 'ExteriorFlat', tone=0, wear=0)


def field_colour(h, x, z):
    """Broad patches of two greens, fields far off, haze."""
    k = np.clip(.46 + .48 * patches(x * .16, z * .10, 4) + .24 * patches(x * .55, z * .30, 6) + .10 * smooth(0, 60, -z), 0, 1)[:, None]
    c = rgb(h['near'][0]) * (1 - k) + rgb(h['near'][1]) * k
    if not h['stars']:
        cell = cell_value((x + .35 * z) / 34, z / (16 - .10 * z), 3)
        for lo, col in ((.0, 'E9D27A'), (.30, '9DBB63'), (.55, 'C6CF7C'), (.80, '7FA65A')):
            on = ((cell >= lo) & (cell < lo + .25))[:, None] * smooth(48, 70, -z)[:, None] * .55
            c = c * (1 - on) + rgb(col) * on
    m = (.50 * smooth(20, 230, -z) ** .9)[:, None]
    return c * (1 - m) + rgb(h['mist']) * m


def meadow(p, h):
    """The ground with its path and the long shadows of the trees, all in vertex colours."""
    p.node('FieldGroundMesh')
    rows, cols = -np.concatenate([[1.3], np.geomspace(3.2, 235, 74)]), np.linspace(-1, 1, 91)
    X = (np.sign(cols) * np.abs(cols) ** 1.25)[None] * (7 - rows[:, None] * 1.25)
    Z = np.broadcast_to(rows[:, None], X.shape)
    V = np.stack([X, ground_y(X, Z), Z], 2).reshape(-1, 3)
    q, x, z = Part(V, grid_faces(90, len(rows) - 1)), V[:, 0], V[:, 2]
    c = field_colour(h, x, z)
    lean = math.sin(math.radians(-h['glow_at'][0]))
    for tx, tz, size in TREES:
        t = z - tz
        off = np.abs(x - (tx + lean * t)) / (size * .36 * (1 + .02 * t)) + .18 * patches(x * .9, z * .5, 8)
        k = smooth(1.15, .8, off) * smooth(-.3, .5, t) * smooth(size * 2.6, size * 1.9, t) * .42
        c = c * (1 - k[:, None] * np.array([1.0, .82, .55]))
    on = smooth(1.25, .75, np.abs(x - path_x(z)) / (.34 - .010 * z))[:, None] * .75 * smooth(150, 60, -z)[:, None]
    q.C = c * (1 - on) + (rgb(h['mist']) if h['stars'] else mix(h['mist'], 'oat', .45)) * on
    p.add(q, 'ExteriorFlat', tone=0, wear=0)


def round_the_house(p, h):
    """Coarse ground below and behind everything, for eyes that leave the room."""
    p.node('FieldGroundBack')
    side = np.sign(np.linspace(-1, 1, 37)) * np.abs(np.linspace(-1, 1, 37)) ** 1.8 * 150
    X, Z = np.meshgrid(side, side[::-1])
    V = np.stack([X, ground_y(X, Z) - .035, Z], 2).reshape(-1, 3)
    q = Part(V, grid_faces(36, 36))
    q.C = field_colour(h, V[:, 0], -np.abs(V[:, 2]))
    p.add(q, 'ExteriorFlat', tone=0, wear=0)


def scattered(rs, n, power, depth, first, spread, off_path):
    """n points on the meadow, denser near the house, none on the path: x, z, distance."""
    d = rs.uniform(0, 1, n) ** power * depth + first
    x = rs.uniform(-1, 1, n) * (3 + d * spread)
    keep = np.abs(x - path_x(-d)) > off_path + .012 * d
    return x[keep], -d[keep], d[keep]


def grass(p, h, n=5200):
    """Tufts of three blades whose tips catch the light."""
    p.node('GrassPatches')
    rs = R(487)
    x, z, d = scattered(rs, n, 1.6, 42, 5.0, .95, .42)
    keep = patches(x * .26, z * .2, 21) > -.35
    x, z, d = x[keep], z[keep], d[keep]
    m = len(x)
    base = field_colour(h, x, z)
    rep = lambda a: np.repeat(a, 3, 0)
    x, z, d, base, y = rep(x), rep(z), rep(d), rep(base), rep(ground_y(x, z))
    tall = rep(rs.uniform(.12, .30, m)) * (1 + .012 * d)
    lean, wide = rs.uniform(-.45, .45, 3 * m), .016 * (1 + .05 * d)
    x = x + rs.uniform(-.07, .07, 3 * m) * (1 + .03 * d)
    V = np.stack([np.stack([x - wide, y - .02, z], 1), np.stack([x + wide, y - .02, z], 1), np.stack([x + lean * tall, y + tall, z], 1)], 1).reshape(-1, 3)
    f = (rs.uniform(.35, .9, 3 * m) * (1 - .4 * smooth(10, 45, d)))[:, None]
    q = Part(V, np.arange(9 * m).reshape(-1, 3))
    q.C = np.stack([base * .82, base * .82, base * (1 - f) + rgb(h['grass_tip']) * f], 1).reshape(-1, 3)
    p.add(q, 'ExteriorFlat', tone=0, wear=0)


def flowers(p, h, n=2600):
    """Drifts of one kind at a time: small six-sided dots of colour."""
    p.node('Flowers')
    rs = R(488)
    x, z, d = scattered(rs, n, 1.5, 34, 5.5, .9, .45)
    keep = patches(x * .35 + 9, z * .35, 31) > .02
    x, z, d = x[keep], z[keep], d[keep]
    m = len(x)
    kinds = np.stack([rgb(c) for c in (('8FA8D8', '7C95CC', '6A84BC') if h['stars'] else ('white', 'F2C24B', 'E08A6A', 'C7A3CC', 'white', 'F0B8A8'))])
    kind = ((patches(x * .16, z * .16 + 3, 41) * .5 + .5 + rs.uniform(-.12, .12, m)) * len(kinds)).astype(int) % len(kinds)
    y, r = ground_y(x, z) + rs.uniform(.14, .30, m), rs.uniform(.016, .030, m) * (1 + .045 * d)
    t = np.arange(6) * math.pi / 3
    V = np.stack([x[:, None] + r[:, None] * np.cos(t), y[:, None] + r[:, None] * .72 * np.sin(t), np.repeat(z[:, None], 6, 1)], 2).reshape(-1, 3)
    F = (np.arange(m)[:, None, None] * 6 + np.array([(0, 1, 2), (0, 2, 3), (0, 3, 4), (0, 4, 5)])).reshape(-1, 3)
    q = Part(V, F)
    q.C = np.repeat(kinds[kind], 6, 0) * rs.uniform(.88, 1, (6 * m, 1))
    p.add(q, 'ExteriorFlat', tone=0, wear=0)


def stone_wall(p, h):
    """A low dry wall across the meadow, open where the path goes through."""
    p.node('StoneWall')
    rs, stones, dim = R(24), [], np.array([.13, .19, .34]) if h['stars'] else 1
    for i in range(150):
        x = -21 + i * .29
        z = -17.5 - 1.3 * math.sin(x * .16) - .02 * x * x
        if abs(x - path_x(np.array([z]))[0]) < .95:
            continue
        for row in range(2):
            b = ball(rs.uniform(.13, .20), .62, 7, 4, .3, i * 2 + row)
            shaded(b, mix('8C7F78', h['near'][0], .35) * dim, mix('D9C4A0', h['near'][1], .30) * dim, smooth(-.4, .9, b.V[:, 1] / b.V[:, 1].max()))
            b.C = b.C * rs.uniform(.88, 1.0) * (1 if row else .86)
            stones.append(b.moved((x + row * .14 + rs.uniform(-.04, .04), ground_y(x, z) + .06 + row * .15, z + rs.uniform(-.04, .04))))
    p.add(stones, 'ExteriorFlat', tone=0, wear=0)


def tree(p, h, x, z, size, seed, tall=1.0, far=0.0):
    """A heap of round crowns; loose leaves stand off their edges so that no balloon shows."""
    rs, mist = R(seed), rgb(h['mist'])
    light = np.array([math.sin(math.radians(h['glow_at'][0])), .85, -.30])
    light /= np.linalg.norm(light)
    y = ground_y(x, z)
    q = tube([(x, y - .1, z), (x + .02 * size, y + size * .35 * tall, z), (x - .03 * size, y + size * .75 * tall, z)], [size * .055, size * .040, size * .03], 6, 2)
    p.add(shaded(q, rgb(h['tree'][0]) * .55, 'ink', np.zeros(len(q.V)), mist, far), 'ExteriorFlat', tone=0, wear=0)
    many = 95 if far < .2 else 26
    for i in range(8):
        o, r = rs.normal(size=3) * (.26, .20 * tall, .2) * size, size * rs.uniform(.17, .27)
        b = ball(r, .9, 9, 6, .25, seed + i)
        D = rs.normal(size=(many, 3))
        D /= np.linalg.norm(D, axis=1, keepdims=True)
        c = D * r * rs.uniform(.90, 1.28, (many, 1)) * (1, .9, 1)
        t1 = rs.normal(size=(many, 3)) * (1, 1, .3)
        t1 /= np.linalg.norm(t1, axis=1, keepdims=True)
        t2 = np.stack([-t1[:, 1], t1[:, 0], t1[:, 2] * 0], 1)
        s = r * rs.uniform(.13, .24, (many, 1))
        leaves = np.stack([c - t1 * s, c + t2 * s * .55, c + t1 * s, c - t2 * s * .55], 1).reshape(-1, 3)
        V = np.concatenate([b.V, leaves]) + o
        N = np.concatenate([b.V / np.linalg.norm(b.V, axis=1, keepdims=True), np.repeat(D, 4, 0)])
        k = N @ light * .70 + V[:, 1] / size * .85 + .12 * noise3(V / size * 6, seed)
        k = k + np.concatenate([np.full(len(b.V), -.15), np.repeat(rs.uniform(-.16, .24, many), 4)])
        k = .82 * smooth(-.10, .75, k) + .18 * smooth(-.95, .05, k)        # the shade keeps its leaves apart too
        g = Part(V + (x, y + size * .85 * tall, z), b.F + [np.arange(many * 4).reshape(-1, 4) + len(b.V)])
        shaded(g, *h['tree'], k, mist, far)
        sky_side = (smooth(.2, -.9, N @ light) * .16)[:, None]              # what the sun misses, the sky tints
        g.C = g.C * (1 - sky_side) + (rgb(h['zenith']) * .5 + mist * .5) * .55 * sky_side
        p.add(g, 'ExteriorFlat', tone=0, wear=0)


def trees(p, h):
    p.node('TreeLine')
    for i, (x, z, size) in enumerate(TREES):
        tree(p, h, x, z, size, (3, 5, 8, 9, 14)[i], (1.0, .9, 1.15, 1.0, 1.0)[i], .04 - z * .003)
    rs = R(25)
    for i in range(13):
        a, d = math.radians(-52 + i * 9 + rs.uniform(-3, 3)), rs.uniform(60, 95)
        if not -.19 < a < .16:                         # the middle stays open: there the path goes
            tree(p, h, d * math.sin(a), -d * math.cos(a), rs.uniform(4, 7), 20 + i, rs.uniform(.7, 1.1), .30)


def cottage(p, h):
    """Where the path goes: a small white house, smoke by day, a lit window at night."""
    p.node('Cottage')
    z = -118.0
    x = float(path_x(np.array([z]))[0]) - 3.2
    y = float(ground_y(np.array([x]), np.array([z]))[0]) - .1
    night, mist, far = h['stars'], rgb(h['mist']), .34
    tint = np.array([.13, .19, .36]) if night else np.ones(3)

    def painted(part, colour, shade=.72):
        """Lit from the left, like everything out there."""
        N = normals(part.V, part.F, part.sid)
        k = smooth(-.7, .6, N @ np.array([-.70, .55, .25]))[:, None]
        part.C = (rgb(colour) * (shade + (1 - shade) * k) * tint) * (1 - far) + mist * far
        return part
    w, d, wall, top = 5.4, 3.8, 2.5, 4.5
    parts = [painted(box((w, wall, d), .05, uneven=.03), 'F6EAD4')]
    for s in (-1, 1):                                  # gables, and the two halves of the roof
        parts.append(painted(Part([(s * w / 2, wall, -d / 2), (s * w / 2, wall, d / 2), (s * w / 2, top - .15, 0)], np.array([[0, 1, 2]] if s < 0 else [[0, 2, 1]])), 'F6EAD4'))
        parts.append(painted(sheet(lambda u, v: ((u - .5) * (w + .8), wall - .25 + (top - wall + .25) * v, s * (d / 2 + .45) * (1 - v)), 6, 3, flip=s < 0), 'C5745A', .62))
    parts.append(painted(box((.6, 1.5, .6), .05, uneven=.02).moved((1.5, 3.6, -.3)), 'D9B79A'))
    parts.append(painted(box((.95, 1.75, .08), .03, uneven=0).moved((-.2, 0, d / 2)), '7F97A6'))
    q = join(parts)
    p.add(q.moved((x, y, z), (0, 14, 0)), 'ExteriorFlat', tone=0, wear=0)
    for wx in (-1.75, 1.45):
        pane = box((.85, .95, .08), .03, uneven=0).moved((wx, 1.0, d / 2))
        pane.C = np.ones((len(pane.V), 3)) * (np.array([1.0, .62, .22]) if night else rgb('8FB0BC') * (1 - far) + mist * far)
        p.add(pane.moved((x, y, z), (0, 14, 0)), 'ExteriorFlat', tone=0, wear=0)
    rs, soft = R(8), []
    for i in range(0 if night else 15):                # smoke drifts to the right and thins
        r = .26 + .060 * i
        b = ball(r, .8, 8, 5, .2, i)
        k = smooth(-.6, .8, b.V[:, 1] / r)[:, None]
        b.C = (rgb('E9DCD2') * (1 - k) + rgb('white') * k) * (.42 - .018 * i) + mist * (.58 + .018 * i)
        soft.append(b.moved((x + 1.7 + .022 * i * i + .25 * math.sin(i * .8), y + 5.1 + .40 * i, z - .4 + rs.uniform(-.1, .1))))
    if soft:
        p.add(soft, 'ExteriorFlat', tone=0, wear=0)
    for dx, dz, size, seed in ((-4.6, -1.5, 3.4, 41), (4.4, -2.6, 2.6, 43)):
        tree(p, h, x + dx, z + dz, size, seed, 1.0, .42)
        p.node('Cottage')


def flower_bed(n=96):
    """Right under the window: its heads just look over the sill from the player's seat."""
    p = Piece('HouseRing', foot=0)
    p.crease = 0
    rs, stems, blades, heads = R(23), [], [], {}
    for i in range(n):
        x, z = rs.uniform(-2.0, 2.0), -1.62 - rs.uniform(0, .95)
        clear = 1.46 - .56 * (1.8 - z) / 3.0               # height at which the sill no longer hides it
        top = clear + rs.uniform(.00, .21) * (.45 if abs(x) < .18 else 1)
        t = np.array([x + rs.uniform(-.05, .05), top, z])
        b = np.array([x * 2 - t[0], -.22, z])              # rooted in the meadow, for who looks from there
        stems.append(tube([b, b * .5 + t * .5 + (rs.uniform(-.02, .02), 0, 0), t], [.0045, .004, .003], 4, 2, False))
        for j in range(5):
            blades.append(turned(leaf(rs.uniform(.08, .15), .022, .35, .15, n=3), rs.uniform(0, 360), rs.uniform(20, 70), b + (t - b) * rs.uniform(.62, .95)))
        kind = int(rs.integers(0, 4))
        if kind == 0:                                      # spikes
            for j in range(13):
                r = .020 * (1 - j / 15)
                heads.setdefault(('B79BCB', 'E7A6A0')[i % 2], []).append(turned(ball(.0125 * (1 - j / 20), .9, 5, 4), at=t + (r * math.cos(j * 2.4), j * .0115 - .09, r * math.sin(j * 2.4))))
            continue
        petals, length, width, colour, core = ((9, .034, .015, 'white', 'butter'), (6, .030, .030, 'F4A48A', 'brass'), (8, .028, .018, 'F6D074', 'honey'))[kind - 1]
        face = rotation((rs.uniform(35, 75), rs.uniform(-30, 30), 0))
        for j in range(petals):
            q = turned(leaf(length, width, .05, .12, n=2, shape=1.15), j * 360 / petals, 8)
            q.V = q.V @ face.T + t
            heads.setdefault(colour, []).append(q)
        heads.setdefault(core, []).append(turned(ball(.010, .7, 6, 4), at=t + face @ np.array([0, .003, 0])))
    p.add(stems, paint('ExteriorStem', 'leaf', None, 'thin', back=.7), tone=0)
    p.add(blades, paint('ExteriorBlade', '86A84E', None, 'thin', back=.8), tone=.12)
    for c, q in heads.items():
        p.add(q, paint('ExteriorFlowers', 'white', None, 'thin', back=.7), dye=c, tone=.05)
    return p


def climbing_rose(seed=7, tendrils=36):
    """Tendrils and a few roses hanging from the outside of the window's head: they frame the view.
    Longer toward the sides, nearly nothing in the middle, where the star hangs."""
    p = Piece('climbing_rose', foot=0)
    p.crease = 0
    rs, dark, light, stems, petals, hearts = R(seed), [], [], [], [], []
    for i in range(tendrils):
        x = -1.42 + 2.84 * (i + rs.uniform(.1, .9)) / tendrils
        near = smooth(.10, .50, abs(x))                    # the phone picture's corners lie at 0.65
        free = smooth(.04, .16, min(abs(abs(x) - 1.05), abs(abs(x) - .72)))        # what hangs in the window needs air
        drop = (.10 + .34 * near * (.25 + .75 * free) + .20 * smooth(1.10, 1.42, abs(x))) * rs.uniform(.80, 1.25)
        sway, z = rs.uniform(-.06, .06) - .05 * np.sign(x), -1.34 + rs.uniform(-.05, .05)
        pts = [(x, 2.62, z), (x + sway * .3, 2.62 - drop * .4, z + .01), (x + sway, 2.62 - drop, z)]
        stems.append(tube(pts, .0030, 4, 3, False))
        for q in polyline(pts, int(drop / .034) + 2):
            for s in (-1, 1):
                g = turned(leaf(rs.uniform(.045, .070), .036, .25, .12, n=3, shape=.75), s * rs.uniform(50, 110), rs.uniform(-60, -10), q, roll=s * 20)
                (light if rs.random() < .45 else dark).append(g)
        if i % 3 == 1 and near > .3:
            c = np.array(pts[-1]) + (rs.uniform(-.03, .03), rs.uniform(0, .08), .03)
            face = rotation((70, rs.uniform(-3, 3) + 20 * np.sign(-x), 0))
            for ring, (n, r, up) in enumerate(((6, .034, 12), (5, .026, 42), (4, .016, 66))):
                for k in range(n):
                    q = turned(leaf(r, r * 1.15, -.35, .15, n=2, shape=1.2), k * 360 / n + ring * 31, up)
                    q.V, q.C = q.V @ face.T + c, q.C * (1 - .07 * ring)
                    petals.append(q)
            hearts.append(turned(ball(.006, 1, 6, 4), at=c + (0, 0, .006)))
    p.add(stems, 'Vine', tone=0)
    p.add(dark, 'ExteriorHedge', tone=.10)
    p.add(light, paint('ExteriorHedgeLight', 'leaf_l', 'gouache', 'thin', back=.8), tone=.10)
    p.add(petals, paint('RosePetal', 'F3C2B4', None, 'thin', back=.7), tone=.05)
    p.add(hearts, 'LeafPaper', dye='butter')
    return p


def outside(hour):
    """Everything unlit, painted for one hour."""
    p, h = Piece('OutsideVista', foot=0), HOURS[hour]
    p.crease = 0
    sky(p, hour, h)
    ridge(p, h, 'FarRange', 700, 22, 62, h['far'], 3, 5.0, .75)
    ridge(p, h, 'MainRange', 430, 9, 34, h['range'], 8, 6.0, .70)
    ridge(p, h, 'FarGrass', 240, 3.0, 13, h['hill'], 13, 5.0, .38, quilt=not h['stars'])
    for part in (meadow, round_the_house, grass, flowers, stone_wall, hedgerows, trees, cottage):
        part(p, h)
    return p
