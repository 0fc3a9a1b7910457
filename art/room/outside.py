"""The lie of the land outside, and what grows at the house and takes the room's light."""
from kit import *

TREES = ((-7.8, -25, 3.6), (-10.6, -27, 2.9), (6.6, -33, 3.0), (15.5, -34, 4.2), (18.8, -37, 3.2))     # x, z, size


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


def scattered(rs, n, power, depth, first, spread, off_path):
    """n points on the meadow, denser near the house, none on the path: x, z, distance."""
    d = rs.uniform(0, 1, n) ** power * depth + first
    x = rs.uniform(-1, 1, n) * (3 + d * spread)
    keep = np.abs(x - path_x(-d)) > off_path + .012 * d
    return x[keep], -d[keep], d[keep]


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


