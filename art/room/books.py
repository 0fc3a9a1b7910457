"""Books, and the shelves that carry them."""
from kit import *
from marks import flat_leaf, flower_mark


def book(p, size, at, yaw=0, cover='terra', spine_bands=2, lean=0.0, stand=False, seed=0):
    """A cloth-bound book lying flat (or standing with its spine to the front)."""
    w, h, d = size                          # flat: w along the spine, h thick, d spine to fore edge
    t = min(0.006, h * 0.16)
    rs = R(seed)
    parts, pages, bands = [], [], []
    parts += [box((w, t, d), t * .45, uneven=.0015, seed=seed), turned(box((w, t, d), t * .45, uneven=.0015, seed=seed + 1), at=(0, h - t, 0))]
    # round back along the spine (toward +z)
    a = np.linspace(-1, 1, 5)
    sp = sheet(lambda u, v: ((u - .5) * w, h / 2 + h / 2 * np.sin((v - .5) * math.pi), d / 2 - .002 + h * .22 * np.cos((v - .5) * math.pi)), 1, 6, size=(w, h))
    parts.append(sp)
    pages.append(turned(box((w * .95, h - 2 * t, d * .94), .002, uneven=.0), at=(0, t, -d * .012)))
    for i in range(spine_bands):
        x = (-.32 + .64 * i / max(spine_bands - 1, 1)) * w
        bands.append(sheet(lambda u, v: (x + (u - .5) * w * .045, h / 2 + h / 2 * .96 * np.sin((v - .5) * math.pi), d / 2 + h * .235 * np.cos((v - .5) * math.pi)), 1, 5))
    rot = (90, 0, 0) if stand else (0, 0, 0)
    for prt, m, dye in ((parts, 'DyedCloth', cover), (pages, 'Pages', None), (bands, 'Dyed', 'butter')):
        if prt:
            q = join(prt)
            if stand:                       # spine to the front, standing on its foot
                q.V = np.stack([q.V[:, 1] - h / 2, q.V[:, 0] + w / 2, q.V[:, 2]], 1)
                q.V = q.V @ rotation((0, 0, lean)).T
                q.F = [f[:, ::-1] for f in q.F]
            p.add(q, m, at, (0, yaw, 0), dye=dye, tone=.05)
    return p


def book_pair():
    """Two big books; the origin is off centre so that the frame stands on their back half."""
    p = Piece('book_pair_01')
    book(p, (.34, .046, .25), (-.07, 0, -.05), 0, 'blue_g', seed=2)
    book(p, (.31, .0435, .235), (-.075, .046, -.055), 5, 'terra', seed=4)
    p.mark('SupportPlane', (-.07, .0895, -.05))
    return p


def small_books():
    """Right of the middle: two books and a little pot on them."""
    p = Piece('book_rest_01')
    book(p, (.2775, .0407, .185), (0, 0, 0), -8, 'sage', seed=1)
    book(p, (.255, .0407, .175), (0, .0407, 0), 5, 'oat', seed=2)
    return p


def sill_books():
    """Two big ones to press flowers in, with a ribbon and a daisy that has dried on the cover."""
    p = Piece('sill_books_01')
    book(p, (.305, .045, .235), (0, 0, 0), -3, 'blue_g', seed=5)
    book(p, (.280, .040, .215), (.006, .045, -.004), 6, 'F0DFC0', spine_bands=3, seed=6)
    top = .0856
    lay = dict(at=(.006, top, -.004), rot=(-90, 6, 0), tone=0, crease=0)
    petals, heart = flower_mark(.030, (.012, .022), 9, 8)
    p.add(tube([(.012, .020, 0), (.004, -.020, .0004), (-.014, -.062, 0)], .0013, 4, 3), 'Dyed', dye='7C9470', **lay)
    p.add([flat_leaf(.030, .012, a, q, 3) for a, q in ((205, (.004, -.018)), (-18, (-.002, -.036)), (215, (-.008, -.048)))], 'Dyed', dye='sage', **lay)
    p.add(petals, 'Dyed', dye='white', **lay)
    p.add(heart.moved((0, 0, .0004)), 'Dyed', dye='butter', **lay)
    ribbon = sheet(lambda u, v: (.080 + .010 * (u - .5) + .006 * np.sin(v * 3), .0405 - .020 * v ** 1.4 - .012 * v, .104 + .030 * v ** .6), 1, 6, flip=True)
    p.add(ribbon, 'LeafPaper', (.006, .045, -.004), (0, 6, 0), dye='terra', tone=0, crease=0)
    return p


def shelf_books(seed=1, n=9, width=.26):
    p = Piece('shelf_books_01', foot=.05)
    rs = R(seed)
    cols = ['terra', 'sage', 'cream', 'blue_g', 'butter', 'walnut', 'pink', 'moss', 'oat', 'plum']
    x = -width / 2
    for i in range(n):
        t = rs.uniform(.018, .034)
        if x + t > width / 2:
            break
        book(p, (rs.uniform(.115, .165), t, .105), (x + t / 2, 0, 0), 0, cols[(i * 3 + seed) % 10], 2 if i % 3 else 1, lean=-9 if i == n - 1 else 0, stand=True, seed=i + seed)
        x += t + .001
    return p


def low_shelf(w=.42, h=.216, d=.2075):
    p = Piece('low_shelf_01')
    t = .018
    p.add([turned(box((w, t, d), .006, (3, 1, 1), steps=2, uneven=.001, seed=2), at=(0, h - t, 0)),
           turned(box((t, h - t, d - .016), .005, uneven=.001, seed=3), at=(-w / 2 + .024, 0, 0)),
           turned(box((t, h - t, d - .016), .005, uneven=.001, seed=4), at=(w / 2 - .024, 0, 0)),
           turned(box((w - .07, .012, d - .03), .004, uneven=.001, seed=5), at=(0, .030, 0))], 'Wood', tone=.06)
    p.add(turned(box((w - .07, .09, .008), .003, uneven=0), at=(0, .10, -d / 2 + .016)), 'WoodDark')
    x = -w / 2 + .040
    for i, (t2, c) in enumerate(((.026, 'terra'), (.020, 'sage'), (.030, 'butter'), (.018, 'plum'))):
        book(p, (.125 - .012 * (i % 3), t2, .11), (x + t2 / 2, .042, .02), 0, c, stand=True, seed=i + 3)
        x += t2 + .0015
    p.mark('SupportPlane', (0, h, 0))
    return p


def wall_shelf(w=.62, d=.155):
    """A board on two curved brackets; its back is the wall (z = 0), the board grows toward +z."""
    p = Piece('wall_shelf_01', foot=0)
    p.add(turned(box((w, .022, d), .007, (4, 1, 1), steps=2, uneven=.001), at=(0, -.022, d / 2)), 'Wood', tone=.06)
    for s in (-1, 1):
        x = s * (w / 2 - .08)
        p.add([turned(box((.018, .13, .014), .004, uneven=0), at=(x, -.152, .007)), tube([(x, -.145, .010), (x, -.118, .055), (x, -.060, .095), (x, -.022, .115)], .0070, 6, 3)], 'WoodDark')
    p.mark('SupportPlane', (0, 0, d / 2))
    return p
