"""The book that the crow reads."""
from kit import *
from small import *
from toy_pictures import paint_pictures

paint('BookInk', '9A7C6C', None)

BOOK_T = .016                                  # height of the pages


def page_top(x, s=1):
    """Height of the pages over the cover, x from the spine; the left side is read and rounder."""
    if s < 0:
        return .0046 + (BOOK_T - .0046) * smooth(-.008, .042, x) - .0048 * smooth(.07, .200, x)
    return .0046 + (BOOK_T - .0046) * smooth(-.004, .020, x) - .0022 * smooth(.10, .195, x)


def open_book():
    """Flat open, spine along z, head of the page at -z.  RightHalf turns over its spine by +180 about z;
    its pivot height 2T - .0025 makes the closed covers meet.  The leaf turns about TurnPage."""
    paint_pictures()
    p = Piece('open_book_01', foot=0)
    p.reach = .03
    W, D, pw, pd = .205, .310, .196, .146       # half cover, height of the book, page edge, half page height
    cover = paint('BookCloth', '7C9470', 'linen')

    def half(s, tag):
        c = box((W - .004, .0032, D), .0015, (3, 1, 3), uneven=.0005, seed=3 + s)
        p.add(turned(c, at=(s * (W / 2 + .001), .0010, 0)), cover, tone=.05, wear=.12)
        # outside: a painted frame and a star (right), a moon with two stars (left)
        m, e = s * (W / 2 + .002), .0009
        fr = [slab((.150, .0007, .0022), (m, e - .0006, z)) for z in (-.125, .125)] + [slab((.0022, .0007, .252), (m + x, e - .0006, 0)) for x in (-.075, .075)]
        p.add(fr, 'Dyed', dye='butter', tone=0, crease=0)
        if s > 0:
            p.add(turned(star(.046, .0018), pitch=90, at=(m, .0009, 0)), 'Dyed', dye='butter', tone=0, crease=0)
        else:
            o = lambda u: np.radians(60 + 240 * u)          # outer arc, then the inner one through the same tips
            i = lambda u: np.radians(86.7 + 186.6 * u)
            q = sheet(lambda u, v: (.042 * (np.cos(o(u)) * (1 - v) + (.45 + .867 * np.cos(i(u))) * v) + .010, .042 * (np.sin(o(u)) * (1 - v) + .867 * np.sin(i(u)) * v), 0 * u), 14, 1)
            p.add(turned(q, pitch=90, at=(m, .0003, 0)), 'Dyed', dye='butter', tone=0, crease=0)
            p.add([turned(star(r, .0018), pitch=90, at=(m + x, .0009, z)) for x, z, r in ((.026, -.004, .012), (.044, .030, .008), (-.046, -.056, .008))], 'Dyed', dye='butter', tone=0, crease=0)

    def pages(s, tag):
        X = lambda u: .0008 + (pw - .0008) * u
        wob = lambda z: .0010 * np.sin(z * 40 + s)
        parts = []
        t = sheet(lambda u, v: (s * (X(u) + wob(v) * u), .0042 + page_top(X(u), s) - .0042 + .0004 * np.sin(v * 7 + u * 5), pd * (1 - 2 * v)), 12, 4, size=(pw, 2 * pd), flip=s < 0)
        parts.append(t)
        n = 8
        for z in (1, -1):                               # head and tail: the layers of paper
            q = sheet(lambda u, v: (s * (X(u) + wob(.5 - z * .5) * u), .0042 + (page_top(X(u), s) - .0042) * v, z * pd + 0 * u), 9, n, flip=(z * s < 0))
            q.C = q.C * np.where(np.arange(n + 1) % 2, .80, 1.0)[:, None].repeat(10, 1).ravel()[:, None]
            parts.append(q)
        q = sheet(lambda u, v: (s * (pw + .0012 * np.sin(v * 3) + wob(u)), .0042 + (page_top(pw, s) - .0042) * v, pd * (1 - 2 * u)), 4, n, flip=s < 0)
        q.C = q.C * np.where(np.arange(n + 1) % 2, .80, 1.0)[:, None].repeat(5, 1).ravel()[:, None]
        parts.append(q)
        C = np.concatenate([q.C for q in parts])
        j = join(parts)
        j.C = C
        keep = j.C.copy()
        p.add(j, 'Pages', tone=.02, wear=0, crease=.6)
        j.C = j.C * keep

    def lines(s, rows, seed):
        """Soft handwriting that follows the page."""
        rs, out = np.random.default_rng(seed), []
        for z, x0, x1 in rows:
            x1 -= rs.uniform(0, .022)
            out.append(sheet(lambda u, v: (s * (x0 + (x1 - x0) * u) if s > 0 else -(x1 + (x0 - x1) * u), page_top(x0 + (x1 - x0) * (u if s > 0 else 1 - u), s) + .0007, z + .0012 * np.sin(u * 11 + z * 90) * .5 + .0030 * (.5 - v)), 5, 1))
        return out

    p.node('CoverLeft')
    half(-1, 'Left')
    p.add(tube([(0, .0026, -D / 2 + .002), (0, .0026, D / 2 - .002)], .0026, 8, 1), cover, tone=.03)
    p.node('PagesLeft')
    pages(-1, 'Left')
    pic = sheet(lambda u, v: (-.176 + .142 * u, page_top(.176 - .142 * u, -1) + .0008, -.004 - .122 * v), 6, 2)
    p.add(pic, paint('BookStory', 'white', 'toy_story'), tone=0, crease=0)
    p.add(lines(-1, [(z, .034, .176) for z in (.022, .040, .058, .076)] + [(.094, .090, .176)], 2), 'BookInk', tone=0, crease=0)
    p.node('PagesRibbon')
    rib = sheet(lambda u, v: (-.006 - .010 * np.sin(v * 2.6) + (u - .5) * .0075, page_top(.006 + .010 * np.sin(v * 2.6), -1) + .0012 + .0006 * np.sin(v * 9), -.146 + .268 * v + .006 * (1 - np.abs(2 * u - 1)) * (v > .99) * -1.0), 2, 14, flip=True)
    p.add(rib, 'FabricTrim', tone=.03, crease=0)
    hinge = (0, 2 * BOOK_T - .0025, 0)
    empty(p, 'RightHalf', hinge)
    p.node('CoverRight', hinge, 'RightHalf')
    half(1, 'Right')
    p.node('PagesRight', hinge, 'RightHalf')
    pages(1, 'Right')
    p.add(lines(1, [(-.112 + .018 * i, .028, .176) for i in range(12)], 5), 'BookInk', tone=0, crease=0)
    # the leaf: flat at its own height; the game rolls a new sheet from its box and its lines
    lx, ly = .011, BOOK_T + .0010
    empty(p, 'TurnPage', (lx, ly, 0), 'RightHalf')
    p.node('Leaf', (lx, ly, 0), 'TurnPage')
    L = .181
    lf = sheet(lambda u, v: (lx + L * u, ly + 0 * u, .143 * (1 - 2 * v)), 8, 2, size=(L, .286))
    p.add(lf, 'LeafPaper', tone=.02, crease=0)
    rs = np.random.default_rng(8)
    for i in range(12):
        z = -.104 + .0178 * i
        x0, x1 = .020 + (.030 if i in (0, 6) else 0), .165 - rs.uniform(0, .020) - (.06 if i in (5, 11) else 0)
        p.node('LeafLine%d' % i, (lx, ly, 0), 'TurnPage')
        p.add(sheet(lambda u, v: (lx + x0 + (x1 - x0) * u, ly + .0006 + 0 * u, z + .0030 * (.5 - v)), 4, 1), 'BookInk', tone=0, crease=0)
    empty(p, 'LeafCornerLow', (lx + L, ly, .143), 'TurnPage')
    empty(p, 'LeafCornerHigh', (lx + L, ly, -.143), 'TurnPage')
    empty(p, 'SpineFoot', (0, .0026, D / 2))
    empty(p, 'ReadFrom', (0, 0, .26))
    return p
