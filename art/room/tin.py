"""The keepsake tin and the treasures in it."""
from kit import *
from marks import bake, parts_of
from small import dab


def oblong(w, d, r, profile, n=7):
    """A rounded oblong swept along a profile of (how far inward, height); a point given twice stays sharp."""
    corner = np.linspace(0, math.pi / 2, n)
    x, z, nx, nz = [], [], [], []
    for sx, sz, a0 in ((1, 1, 0), (-1, 1, math.pi / 2), (-1, -1, math.pi), (1, -1, math.pi * 1.5)):
        for a in corner + a0:
            x.append(sx * (w / 2 - r) + r * math.cos(a)), z.append(sz * (d / 2 - r) + r * math.sin(a))
            nx.append(math.cos(a)), nz.append(math.sin(a))
    x, z, nx, nz = (np.array(q + q[:1]) for q in (x, z, nx, nz))
    P = np.array(profile, float)
    most = r * .98                                     # further in, the corners are points and the sides close up
    V, sid, k = [], [], 0
    for i, (inset, y) in enumerate(P):
        k += i > 0 and np.allclose(P[i], P[i - 1])
        a, b = min(inset, most), max(inset - most, 0)
        V.append(np.stack([x - nx * a - np.sign(x) * b, 0 * x + y, z - nz * a - np.sign(z) * np.minimum(b, d / 2 - most)], 1))
        sid += [k] * len(x)
    along = np.concatenate([[0], np.cumsum(np.hypot(np.diff(x), np.diff(z)))])
    across = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(P, axis=0), axis=1))])
    UV = np.stack(np.broadcast_arrays(along[None], across[:, None]), 2).reshape(-1, 2)
    F = grid_faces(len(x) - 1, len(P) - 1, True)
    V = np.concatenate(V)
    return Part(V, tidy(V, F), UV, None, np.array(sid))


def tin_box(w=.333, h=.165, d=.24):
    """The keepsake tin: faded blue enamel, a cream band with stars, a picture in the lid, felt on the floor.
    `LidAnchor` is the lid; it turns about `HingeReference`."""
    p = Piece('tin_box_01', foot=.10)
    blue = paint('TinBlue', 'blue_g', 'gouache', spec=.12)
    rim, deep = h * .72, .0045                         # height of the body, thickness of the sheet
    outside = [(.13, .0008), (.020, .0008), (.007, .0035), (.0012, .012), (0, .030), (0, rim - .030), (.0012, rim - .010), (.0030, rim - .003), (.0050, rim), (.0068, rim - .002)]
    body = oblong(w, d, .034, outside)
    body.C = body.C * (1 - .26 * smooth(rim - .040, rim - .016, body.V[:, 1]) * smooth(rim - .004, rim - .010, body.V[:, 1]))[:, None]      # the lid's own shade
    p.add(body, blue, tone=.06)
    p.add(oblong(w - 2 * deep - .006, d - 2 * deep - .006, .030, [(0, rim - .002), (0, .020), (.006, .011), (.014, .0095)]), 'Dyed', dye='EADBBE', tone=.04)
    p.add(oblong(w - .030, d - .030, .024, [(0, .0098), (.13, .0105)]), 'FeltPlum', dye='E7B4A6', tone=.06, crease=.6)
    band = oblong(w + .0022, d + .0022, .035, [(.0012, h * .255), (0, h * .262), (0, h * .352), (.0012, h * .360)])
    p.add(band, 'Dyed', dye='cream')
    for i in range(9):
        p.add(turned(star(.0085, .003), at=((i - 4) * .033, h * .31, d / 2 + .0020)), 'Dyed', dye='terra', tone=0)
    p.mark('HingeReference', (0, rim, -d / 2)).mark('OpeningCenter', (0, rim, 0)).mark('ContentAnchor', (0, .0112, 0))

    p.node('LidAnchor', (0, rim, -d / 2))
    W, D = w + .0085, d + .0085
    over = [(.0050, rim - .0125), (.0008, rim - .0150), (-.0022, rim - .0125), (-.0022, rim - .0085), (0, rim - .0060), (0, h - .022), (.0030, h - .010), (.0105, h - .0025), (.024, h), (.0465, h + .0008), (.13, h + .0012)]
    p.add(oblong(W, D, .036, over), blue, tone=.06)
    under = oblong(W - .009, D - .009, .033, [(0, rim - .012), (0, h - .020), (.008, h - .0075), (.022, h - .0055), (.13, h - .0050)])
    under.F = [f[:, ::-1] for f in under.F]
    p.add(under, 'Dyed', dye='EADBBE', tone=.04)
    p.add(turned(star(.026, .004), pitch=90, at=(0, h - .0060, 0)), 'Dyed', dye='butter', tone=0)
    p.add(turned(box((.040, .030, .006), .004, uneven=0), at=(0, h * .66, d / 2 + .0045)), 'Brass')
    p.node('LidWindow', (0, rim, -d / 2), 'LidAnchor')
    s = sheet(lambda u, v: ((u - .5) * w * .66, h + .0022 + 0 * u, (v - .5) * d * .56), 1, 1, size=(1, 1), flip=True)
    s.UV = np.stack([s.UV[:, 0] - .5, .5 - s.UV[:, 1]], 1)
    p.add(s, paint('TinPrint', 'white', _tin_print()), tone=0, fit=(1, 1), crease=0)
    for names in ((p.name + '_mesh',), ('LidAnchor', 'LidWindow')):          # an open tin has no dark rim
        bake(p, parts_of(p, *names), [[]])
    return p


def _tin_print():
    c = Canvas(260, 1.0, .6, 'cream', 3)
    c.rect(.02, .02, .98, .58, 'butter', round=.06, opacity=.5)
    c.rect(.045, .045, .955, .555, 'cream', round=.05)
    for s in (-1, 1):
        c.line([(.5 + s * .08, .42), (.5 + s * .24, .34), (.5 + s * .38, .18)], .006, 'moss')
        for i in range(6):
            t = i / 5
            c.leaf(.5 + s * (.10 + .27 * t), .41 - .21 * t, 90 + s * 35, .10, .042, 'leaf' if i % 2 else 'sage')
            c.leaf(.5 + s * (.10 + .27 * t), .41 - .21 * t, -90 + s * 55, .075, .036, 'leaf')
    c.star(.5, .27, .11, 'terra')
    return c.save('tin_print')


def tin_trinkets():
    """What a crow finds worth keeping: a button, a pebble, an acorn, a key, a feather. Fits the tin's floor."""
    p = Piece('tin_trinkets_01', foot=.04)
    p.reach = .03
    button = lathe([(0, 0), (.0130, 0), (.0145, .0015), (.0140, .0042), (.0115, .0036), (0, .0030)], 18, 1, .004, 2)
    p.add(turned(button, pitch=5, at=(-.075, .001, .040)), 'Dyed', dye='terra')
    p.add([dab(.0016, (-.075 + x, .0048, .040 + z), (0, 1, 0), 6) for x in (-.0035, .0035) for z in (-.0035, .0035)], 'Dyed', dye='walnut', tone=0, crease=0)
    for x, z, r, c in ((.030, -.050, .0125, 'blue_l'), (.052, -.038, .0095, 'oat'), (-.028, -.058, .0085, 'sage_l')):
        p.add(turned(ball(r, .62, 10, 7, .12, int(x * 99)), at=(x, r * .58, z)), 'Dyed', dye=c, tone=.06)
    nut = lathe([(0, 0), (.0040, .0012), (.0085, .0080), (.0088, .0150), (.0080, .0170)], 12, 3, .01, 3)
    cap = lathe([(.0100, .0150), (.0104, .0172), (.0078, .0218), (.0020, .0236), (.0016, .0282), (0, .0286)], 12, 2, .02, 3)
    p.add(turned(nut, pitch=-78, yaw=35, at=(.082, .0092, .030)), 'Dyed', dye='honey')
    p.add(turned(cap, pitch=-78, yaw=35, at=(.082, .0092, .030)), 'Dyed', dye='walnut')
    t = np.linspace(0, 2 * math.pi, 15)                # an old key
    key = [tube(np.stack([.0105 * np.cos(t) - .036, .0022 + 0 * t, .0085 * np.sin(t)], 1), .0020, 6, 1, False), tube([(-.0255, .0022, 0), (.022, .0022, 0)], .0020, 6, 1),
           box((.0035, .0030, .0090), .0008, uneven=0).moved((.0165, .0008, .0055)), box((.0030, .0030, .0065), .0008, uneven=0).moved((.0100, .0008, .0045))]
    p.add(turned(join(key), yaw=-24, at=(.004, 0, .036)), 'Brass')
    vane = leaf(.085, .017, -.04, .18, n=8, shape=.75)
    vane.C = vane.C * (1 - .35 * smooth(.030, .085, vane.V[:, 2]))[:, None]
    p.add(turned(vane, yaw=118, at=(-.020, .0035, -.010)), 'LeafPaper', dye='blue_g', tone=.05)
    p.add(turned(tube([(0, .0010, -.014), (0, .0012, .030), (0, .0030, .078)], [.0011, .0010, .0004], 4, 2), yaw=118, at=(-.020, .0030, -.010)), 'Dyed', dye='cream', tone=0)
    return p
