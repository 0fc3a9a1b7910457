"""Soft places for a crow."""
from kit import *
from small import *

paint('FeltPlum', 'plum', 'linen')
paint('Fabric@cushion', 'E9B3A6', 'gouache', tile=.25)
paint('Seam', 'C97A62', 'linen')
paint('Twig', 'oat', 'gouache')


def ellipsoid(q, c, r, tilt=0):
    q = (q - np.asarray(c, float)) @ rotation((tilt, 0, 0))
    r = np.asarray(r, float)
    k0, k1 = np.linalg.norm(q / r, axis=-1), np.linalg.norm(q / r ** 2, axis=-1)
    return k0 * (k0 - 1) / np.maximum(k1, 1e-6)


BAG_AT = np.array([0, .045, -.080])


def bag_field(q, fold=False):
    """A sack of beans that somebody has already sat in."""
    ab = np.stack([np.abs(q[..., 0]), q[..., 1], q[..., 2]], -1)
    d = [ellipsoid(q, (0, .056, .004), (.190, .064, .180)), ellipsoid(q, (0, .158, -.098), (.140, .120, .076), 8),
         ellipsoid(ab, (.122, .104, -.006), (.060, .050, .112)), ellipsoid(q, (0, .080, .108), (.128, .044, .056))]
    k = .0080
    s = -k * np.log(sum(np.exp(-x / k) for x in d))
    if fold:                                            # 1 where two bulges meet
        return np.clip((np.min(d, 0) - s) / (k * .69), 0, 1)
    s = s + .0020 * np.exp(-((q[..., 0] / .07) ** 2 + ((q[..., 2] - .045) / .05) ** 2)) * smooth(.08, .12, q[..., 1])
    g = .0090                                           # it rests softly on the ground
    return g * np.log(np.exp(np.clip(s / g, -40, 40)) + np.exp(np.clip(-(q[..., 1] + .0022) / g, -40, 40)))


SEAMS = np.radians([48, 108, 180, 252, 312])
KNOT = np.array([0, .988, -.154])
KNOT_Z = np.array([0, .154, .988])


def around(D):
    """Azimuth about the knot, and the distance from its axis."""
    x, z = D[..., 0], D @ KNOT_Z
    return np.arctan2(x, z), np.hypot(x, z)


def bag_surface(D):
    """Distance from BAG_AT to the skin along unit directions D."""
    r = np.full(D.shape[:-1], .36)
    for _ in range(90):
        r = r - .6 * np.maximum(bag_field(BAG_AT + D * r[..., None]), 0)
    q = BAG_AT + D * r[..., None]
    a, g = around(D)
    g = g * np.min(np.abs((a[..., None] - SEAMS + math.pi) % (2 * math.pi) - math.pi), -1)
    r = r - .0050 * np.exp(-(g / .10) ** 2) * smooth(.0, .03, q[..., 1])               # drawn in at the seams
    n = noise3(np.stack([a * 2.6, q[..., 1] * 9, 0 * a], -1).reshape(-1, 3), 5).reshape(r.shape)
    r = r + .0042 * n * smooth(0, .04, q[..., 1]) + .0022 * np.sin(a * 17 + q[..., 1] * 30) * smooth(.055, .015, q[..., 1])
    return r


def beanbag():
    """Seat .117 high at z .05, back .277.  Everything is one mesh, so seams and patch follow the shapes."""
    p = Piece('beanbag_01', foot=.16)
    p.reach = .09
    p.node('Bag')

    def sit(V):
        r = np.hypot(V[:, 0] / .080, (V[:, 2] - .050) / .075)
        top = smooth(.06, .10, V[:, 1])
        y = -.011 * np.exp(-r ** 2) * top + .007 * np.exp(-((r - 1.45) / .45) ** 2) * top
        back = smooth(.14, .27, V[:, 1])
        return V + np.stack([V[:, 0] * .05 * (1 - top), y - .010 * back, .012 * back + .010 * (1 - top) * np.sign(V[:, 2]) * .6], 1)

    def squash(V):
        t = np.clip(V[:, 1] / .277, 0, 1)
        g = 1 + .085 * np.sin(np.clip(t * 1.25, 0, 1) * math.pi)
        return np.stack([V[:, 0] * g, V[:, 1] * (1 - .17 * t ** .8), V[:, 2] * g], 1)

    def push(V):
        t = smooth(.03, .27, V[:, 1])
        return V + np.stack([0 * t, -.012 * t, -.034 * t], 1)
    shapes = lambda q: {'Sit': Part(sit(q.V), q.F), 'Squash': Part(squash(q.V), q.F), 'Push': Part(push(q.V), q.F)}
    cloth = paint('BagCloth', 'E9C978', 'gouache', tile=.30)
    nu, nv = 54, 32
    u, v = np.meshgrid(np.linspace(0, 2 * math.pi, nu + 1), np.linspace(0, 1, nv + 1))
    th = math.pi * v
    D = np.stack([np.sin(th) * np.sin(u), np.cos(th), np.sin(th) * np.cos(u)], -1)
    r = bag_surface(D)
    r[:, -1] = r[:, 0]
    V = (BAG_AT + D * r[..., None]).reshape(-1, 3)
    F = grid_faces(nu, nv, True)[:, ::-1]
    UV = np.stack([.17 * th * np.sin(u), .17 * th * np.cos(u)], -1).reshape(-1, 2)
    s = Part(V, tidy(V, F), UV)
    if np.einsum('ij,ij->i', normals(s.V, s.F, s.sid), s.V - BAG_AT).mean() < 0:
        s.F = [f[:, ::-1] for f in s.F]
    p.add(s, cloth, tone=.06, morphs=shapes(s))
    f = smooth(.10, .85, bag_field(s.V, True)) * smooth(.092, .110, s.V[:, 1]) * smooth(.04, .01, s.V[:, 2])
    s.C = s.C * (1 - f[:, None] * (1 - np.array([.78, .60, .48])))

    def skin(d, out):
        d = d / np.linalg.norm(d, axis=-1, keepdims=True)
        return BAG_AT + d * (bag_surface(d) + out)[..., None]
    for a in SEAMS:                                     # piping
        t = np.linspace(.10, 2.5, 30)[:, None]
        d = np.cos(t) * KNOT + np.sin(t) * (math.sin(a) * np.array([1., 0, 0]) + math.cos(a) * KNOT_Z)
        d = d[(BAG_AT + d * bag_surface(d)[:, None])[:, 1] > .012]
        q = tube(skin(d, .0006), .0025, 4, 1, False)
        p.add(q, cloth, dye='CF9F52', tone=0, crease=.5, morphs=shapes(q))
    # a star sewn over a hole, right where the hand goes
    c = np.array([.40, .10, .95])
    c /= np.linalg.norm(c)
    e1 = np.cross([0, 1, 0], c)
    e1 /= np.linalg.norm(e1)
    e2 = np.cross(c, e1)

    k = np.arange(11)
    rad = .140 * np.where(k % 2, .60, 1.0)
    tip = np.stack([rad * np.sin(k * math.pi / 5 + .2), rad * np.cos(k * math.pi / 5 + .2)], 1)
    line = np.concatenate([tip[i] + (tip[i + 1] - tip[i]) * np.linspace(0, 1, 3, endpoint=False)[:, None] for i in range(10)] + [tip[:1]])
    line *= (1 - .08 * smooth(.115, .140, np.hypot(*line.T)))[:, None]
    on = lambda q, out: skin(c + q[..., :1] * e1 + q[..., 1:] * e2, out)
    W = on(line[None] * np.linspace(0, 1, 6)[:, None, None], .0030).reshape(-1, 3)
    q = Part(W, tidy(W, grid_faces(len(line) - 1, 5, True)), W[:, :2].copy())
    if np.einsum('ij,ij->i', normals(q.V, q.F, q.sid), np.broadcast_to(c, W.shape)).mean() < 0:
        q.F = [f[:, ::-1] for f in q.F]
    p.add(q, cloth, dye='CC7A5A', tone=.04, crease=0, morphs=shapes(q))
    st = [tube(on(np.stack([line[i] * .76 + (line[i + 1] - line[i]) * .12, line[i + 1] * .76 - (line[i + 1] - line[i]) * .12]), .0038), .0010, 3, 1, False) for i in range(30)]
    q = join(st)
    p.add(q, cloth, dye='F0D08A', tone=0, crease=0, morphs=shapes(q))
    top = skin(KNOT[None], 0)[0]
    q = tube([top + (-.017, -.010, 0), top + (-.016, .016, -.004), top + (0, .026, -.006), top + (.016, .016, -.004), top + (.017, -.010, 0)], .0062, 7, 3, True, .6)
    p.add(q, cloth, dye='CC7A5A', tone=0, crease=.4, morphs=shapes(q))
    return p


def cushion_nest():
    """The crow's bed: a twig basket, a deep cushion with piping, a knitted throw, a feather it left behind."""
    p = Piece('cushion_nest_01', foot=.18)
    p.reach = .08
    th = np.linspace(math.pi, 3 * math.pi, 49)
    rs = np.random.default_rng(7)
    rows = []
    for i in range(7):
        t = i / 6
        r = .110 + .054 * t ** .7
        y = .010 + .060 * t
        rr = r + .0060 * np.sin(th * 8 + math.pi * (i % 2)) + .003 * np.sin(th * 2 + i)
        q = tube(np.stack([rr * 1.14 * np.sin(th), y + .0040 * np.sin(th * 3 + i * 2), rr * .95 * np.cos(th)], 1), .0094 - .0010 * (i % 3), 4, 1, False)
        q.C *= 1 - .18 * rs.random()
        rows.append(q)
    p.add(rows, 'Twig', tone=.08)
    p.add(lathe([(0, .006), (.108, .006), (.157, .070), (.158, .078), (.140, .078)], 30, 1, .01).bent(lambda V: V * (1.13, 1, .945)), 'Twig', dye='A98A66')
    p.node('SoftCushion')
    fab, sm = 'Fabric@cushion', 'Seam'
    EX, EZ, R = 1.12, .94, .1475
    TOP = .1040

    def height(x, z):                                   # puffed ring, soft middle drawn in by a button
        r = np.hypot(x / EX, z / EZ) / R
        a = np.arctan2(x / EX, z / EZ)
        puff = np.clip(1 - r ** 3.4, 0, 1) ** .55
        y = .056 + .060 * puff - .0120 * np.exp(-(r / .36) ** 2)
        fold = np.abs(np.sin(a * 4)) ** .55
        return y - .0150 * (1 - fold) * np.clip(1 - r ** 2, 0, 1) ** .5 * smooth(.02, .22, r)

    def f(u, v):
        a, r = u * 2 * math.pi, R * np.sin(np.clip(v, 0, 1) * math.pi / 2) ** .85
        x, z = EX * r * np.sin(a), EZ * r * np.cos(a)
        return x, height(x, z), z

    def press(V, deep, wide, x0, z0, rise):
        r2 = ((V[:, 0] - x0) / (wide * 1.15)) ** 2 + ((V[:, 2] - z0) / wide) ** 2
        return V + np.stack([0 * r2, -deep * np.exp(-r2 ** 1.3) + rise * np.exp(-((np.sqrt(r2) - 1.45) / .35) ** 2), 0 * r2], 1)
    free = lambda V, more: more * smooth(-.080, -.010, V[:, 0])      # bulges where no throw lies on it
    comp = lambda V: press(V, .036, .078, 0, 0, .007 + free(V, .007))
    slump = lambda V: press(V, .034, .092, .010, .012, .002 + free(V, .006))
    shapes = lambda q: {'Compression': Part(comp(q.V), q.F), 'Slump': Part(slump(q.V), q.F)}
    s = sheet(f, 64, 12, flip=True)
    s.UV = s.V[:, [0, 2]].copy()
    p.add(s, fab, tone=.05, morphs=shapes(s))
    a = np.linspace(0, 2 * math.pi, 49)
    x, z = EX * R * .965 * np.sin(a), EZ * R * .965 * np.cos(a)
    q = tube(np.stack([x, height(x, z) + .0015, z], 1), .0044, 5, 1, False)
    p.add(q, sm, tone=.03, crease=.5, morphs=shapes(q))
    q = turned(ball(.0085, .5, 12, 6), at=(0, float(height(np.array([0.]), np.array([0.]))[0]) + .0010, 0))
    p.add(q, sm, tone=0, crease=.3, morphs=shapes(q))
    p.node('Throw')

    def g(u, v):                                        # a small knitted cloth: over the cushion, over the rim, down
        t = v * .204
        z = (u - .5) * (.128 + .020 * v) + .010 + .006 * np.sin(v * 5)
        edge = .112 + .003 * np.sin(u * 6)
        k = smooth(edge - .020, edge + .022, t)
        x = -.088 - np.minimum(t, edge) - .010 * k + .0030 * np.sin(u * 13 + 1) * k
        lie = height(np.maximum(x, -.150), z) + .0065 + .0016 * np.sin(u * 9 + v * 6)
        y = np.where(x > -.120, lie, lie + (np.maximum(lie, .0985) - lie) * smooth(-.118, -.160, x))
        return x, y - np.maximum(t - edge, 0) * .86 - .004 * k, z
    p.add(sheet(g, 12, 16, thick=.005, size=(.14, .204)), paint('Knit', 'cream', 'knit'), tone=.03)
    p.node('Feather')                                   # the crow's own
    fe = leaf(.105, .026, .10, .18, n=7, shape=.8)
    p.add(turned(fe, 150, 20, (.128, .094, .094)), 'LeafPaper', dye='4A4A58', tone=.05, crease=0)
    p.add(turned(tube([(0, .0008, -.016), (0, .0012, .030), (0, -.0020, .070)], [.0013, .0010, .0005], 4, 2), 150, 20, (.128, .094, .094)), 'Dyed', dye='EBD9BE', tone=0, crease=0)
    p.mark('RestSurface', (0, TOP, 0))
    return p
