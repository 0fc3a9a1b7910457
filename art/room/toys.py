"""Toys that stand about: each moves somewhere when it is touched."""
from kit import *
from small import *
from toy_pictures import paint_pictures


def carousel():
    """A little wooden merry-go-round with a flag on its roof. `Ring` turns."""
    p = Piece('carousel_toy_01')
    p.add(lathe([(0, 0), (.096, 0), (.100, .006), (.098, .020), (.086, .024), (0, .024)], 26, 1, .004), 'Dyed', dye='terra')
    for i in range(16):                               # brass buttons round the foot
        a = i * math.pi / 8
        p.add(dab(.0042, (.0995 * math.sin(a), .0125, .0995 * math.cos(a)), (math.sin(a), 0, math.cos(a)), 7, .5), 'Dyed', dye='butter', tone=0, crease=0)
    p.add(tube([(0, .02, 0), (0, .22, 0)], .0075, 8, 1), 'Brass')
    p.node('Ring')
    p.add(lathe([(.0935, .024), (.0935, .030), (0, .030)], 26, 1, 0), 'Wood')
    n, top = 12, .232
    for i in range(n):                                # striped roof with a scalloped edge
        a0, a1 = 2 * math.pi * i / n, 2 * math.pi * (i + 1) / n

        def roof(u, v):
            r = .106 * (1 - v) ** .86
            return r * np.sin(a0 + (a1 - a0) * u), .160 + (top - .160) * v ** 1.25 - .004 * np.sin(u * math.pi) * (1 - v), r * np.cos(a0 + (a1 - a0) * u)

        def skirt(u, v):
            a = a0 + (a1 - a0) * u
            return .1065 * np.sin(a), .1605 - .018 * v * (.45 + .55 * np.sin(u * math.pi)), .1065 * np.cos(a)
        p.add(sheet(roof, 3, 6), 'Dyed', dye='cream' if i % 2 else 'terra', tone=.02)
        p.add(sheet(skirt, 5, 1, flip=True), 'LeafPaper', dye='terra' if i % 2 else 'butter', tone=.02)
    p.add(turned(ball(.0085, 1, 9, 6), at=(0, top + .002, 0)), 'Brass')
    p.add(tube([(0, top, 0), (0, top + .062, 0)], .0019, 6, 1), 'Brass')
    p.add(turned(ball(.0036, 1, 7, 5), at=(0, top + .064, 0)), 'Brass')
    flag = sheet(lambda u, v: (.002 + .050 * u, top + .058 - .014 * u - (.028 - .026 * u) * v, .006 * np.sin(u * 4.2) * u ** .5), 7, 2)
    p.add(flag, 'LeafPaper', dye='blue_g', tone=.02, crease=0)
    for i in range(5):
        a = i * 2 * math.pi / 5 + .3
        x, z = .070 * math.sin(a), .070 * math.cos(a)
        y = .072 + .012 * math.sin(i * 2.1)
        p.add(tube([(x, .028, z), (x, .164, z)], .0018, 5, 1, False), 'Brass', tone=0)
        body = turned(ball(.014, .75, 10, 7), at=(0, 0, 0))
        body.V = body.V * (1.5, 1, .8)
        horse = [body, tube([(.008, .004, 0), (.016, .018, 0), (.020, .025, 0), (.030, .019, 0)], [.0075, .0062, .0058, .0040], 7, 3),
                 *(tube([(sx * .012, -.006, dz), (sx * .018, -.020, dz), (sx * .012 + .004, -.027, dz)], .0028, 5, 1) for sx in (-1, 1) for dz in (-.0055, .0055))]
        p.add(turned(join(horse), math.degrees(a), at=(x, y, z)), 'Dyed', dye=('white', 'pink', 'blue_l', 'butter', 'sage_l')[i], tone=.03)
        mane = [tube([(.0065, .011, 0), (.0125, .024, 0), (.0190, .031, 0)], [.0028, .0036, .0024], 5, 2), tube([(-.019, .002, 0), (-.027, -.002, 0), (-.029, -.014, 0)], [.0024, .0034, .0012], 5, 2)]
        saddle = lathe([(.0098, -.0045), (.0112, 0), (.0098, .0045)], 9, 1, 0)
        saddle.V = saddle.V[:, [1, 0, 2]] * (1, 1.0, 1.05)
        p.add([turned(q, math.degrees(a), at=(x, y, z)) for q in mane], 'Dyed', dye='honey', tone=0)
        p.add(turned(saddle, math.degrees(a), at=(x, y, z)), 'LeafPaper', dye=('terra', 'blue_g', 'terra', 'sage', 'plum')[i], tone=0)
    return p


paint('Steel', 'D5D6D2', 'gouache', spec=.35)
paint('DishGlaze', 'cream', 'gouache', spec=.5)
paint('DishPool', 'A5C6C4', 'gouache')
DISH_LEVEL, DISH_EDGE = .0480, .0428


def water_dish():
    """A bird bath for one: footed, scalloped, with a snail on the rim."""
    p = Piece('water_dish', foot=.10)
    p.reach = .05
    out = [(0, .001), (.0300, .001), (.0315, .004), (.0290, .0085), (.0175, .0130), (.0140, .0190), (.0180, .0245), (.0330, .0300), (.0455, .0410), (.0500, .0545)]
    rim = [(.0500, .0545), (.0497, .0572), (.0474, .0568)]

    def scallop(V):
        k = smooth(.040, .056, V[:, 1]) * (np.hypot(V[:, 0], V[:, 2]) > .03)
        a = np.arctan2(V[:, 0], V[:, 2])
        w = np.abs(np.sin(a * 4.5)) ** .8
        return V * np.stack([1 + (.030 * w - .018) * k] * 3, 1) * (1, 1, 1) + np.stack([0 * k, .0028 * (w - .6) * k, 0 * k], 1)
    b = lathe(out + rim[1:], 36, 2, .004, 2).bent(scallop)
    p.add(b, 'DishGlaze', tone=.05)
    p.add(lathe([(.0152, .0148), (.0158, .0185), (.0152, .0215)], 20, 2, .006, 2), 'Dyed', dye='sage', tone=0)
    inner = lathe([(.0474, .0568), (.0425, .0480), (.0340, .0390), (.020, .0340), (0, .0330)], 36, 1, .004, 2).bent(scallop)
    p.add(inner, 'DishPool', tone=.04, crease=.6)
    for i in range(9):                                  # a small flower under every scallop
        a = (i + .5) * math.pi / 4.5
        n = np.array([math.sin(a) * .95, -.31, math.cos(a) * .95])
        c = np.array([.0466 * math.sin(a), .0446, .0466 * math.cos(a)]) + n * .0007
        e = np.array([math.cos(a), 0, -math.sin(a)])
        f = np.cross(n, e)
        p.add([dab(.0020, c + .0030 * (math.sin(k * 1.2566) * e + math.cos(k * 1.2566) * f), n, 6) for k in range(5)], 'Dyed', dye=('terra', 'blue_g', 'D9A24E')[i % 3], tone=0, crease=0)
        p.add(dab(.0014, c + n * .0006, n, 6), 'Dyed', dye='F6E2BC', tone=0, crease=0)
    a = .75                                             # the snail
    s = [turned(ball(.0068, 1, 12, 8), roll=90, at=(0, .0075, -.0005))]
    s[0].V = s[0].V * (.72, 1, 1)
    p.add(turned(join(s), 100, at=(.0490 * math.sin(a), .0570, .0490 * math.cos(a))), 'Dyed', dye='terra', tone=.05, crease=.4)
    sp = np.linspace(0, 11, 20)
    ring = np.stack([.0046 + 0 * sp, .0075 + .0056 * (1 - sp / 13) * np.cos(sp), -.0005 + .0056 * (1 - sp / 13) * np.sin(sp)], 1)
    ring2 = ring * (-1, 1, 1)
    p.add(turned(join([tube(ring, .0008, 3, 1, False), tube(ring2, .0008, 3, 1, False)]), 100, at=(.0490 * math.sin(a), .0570, .0490 * math.cos(a))), 'Dyed', dye='butter', tone=0, crease=0)
    body = tube([(0, .0016, -.010), (0, .0022, -.004), (0, .0026, .005), (0, .0060, .0100), (0, .0092, .0112)], [.0012, .0026, .0030, .0026, .0024], 7, 2)
    horn = [tube([(x, .0100, .0115), (x * 2.2, .0150, .0135)], [.0006, .0009], 4, 1) for x in (-.0012, .0012)]
    p.add(turned(join([body] + horn), 100, at=(.0490 * math.sin(a), .0570, .0490 * math.cos(a))), 'Dyed', dye='EBD3AE', tone=0, crease=.4)
    p.mark('WaterLevel', (0, DISH_LEVEL, 0)).mark('WaterEdge', (DISH_EDGE, DISH_LEVEL, 0))
    return p


def fir(x, z, h, r, y0, seed=0):
    """A fir of three skirts with snow on its shoulders."""
    g, s = [], []
    for k in range(3):
        b, t = y0 + h * (.10 + .27 * k), y0 + h * (.56 + .22 * k)
        rr = r * (1 - .26 * k)
        c = lathe([(rr, b), (rr * .10, t)], 9, 1, .06, seed + k)
        g.append(turned(c, at=(x, 0, z)))
        m = lathe([(rr * .62, b + (t - b) * .40), (rr * .50, b + (t - b) * .56), (0, t + h * .012)], 9, 1, .12, seed + k)
        s.append(turned(m, at=(x, 0, z)))
    return g, s


def snow_globe():
    """Ball centre .098, inner radius .062; the snow floor is the dome."""
    p = Piece('snow_globe', foot=.10)
    p.reach = .06
    floor = lambda r: .0475 + .0165 * (1 - np.clip(r / .05, 0, 1) ** 2)
    p.add(lathe([(0, .001), (.0600, .001), (.0625, .0045), (.0610, .0090), (.0560, .0120), (.0535, .0200), (.0500, .0330), (.0500, .0330), (.0530, .0350), (.0535, .0440), (.0515, .0500), (.0465, .0520), (.0420, .0505), (.0395, .0470)], 28, 1, .004, 2), 'Wood', tone=.05)
    p.add(lathe([(.0562, .0135), (.0552, .0175), (.0536, .0205)], 28, 1, .004, 2), 'Dyed', dye='terra', tone=0)
    p.add(lathe([(.0537, .0385), (.0546, .0415), (.0540, .0442)], 28, 1, .004, 2), 'Brass', tone=0)
    for i in range(11):                                 # painted stars around the foot
        a = i * 2 * math.pi / 11
        q = mark5(.0048, (0, .0268, .0526), pitch=10)
        p.add(turned(q, math.degrees(a)), 'Dyed', dye='butter', tone=0, crease=0)
    r = np.linspace(.0425, 0, 8)
    m = lathe(np.concatenate([[[.0385, .0480]], np.stack([r, floor(r)], 1)]), 30, 1, .0)
    m.V[:, 1] += .0007 * noise3(m.V * 90, 4)
    p.add(m, 'Dyed', dye='FBF7EE', tone=.02, crease=.8)
    G = 1.28
    hx, hz = .0135, -.0075                              # the house
    y = float(floor(math.hypot(hx, hz))) - .0015
    p.add(turned(box((.0270, .0200, .0230), .0015, uneven=.0004, seed=3), 18, at=(hx, y, hz), scale=G), 'Dyed', dye='F2DDB8', crease=.5)
    roof = Part([[-.0175, 0, .0150], [.0175, 0, .0150], [.0175, .0165, 0], [-.0175, .0165, 0], [-.0175, 0, -.0150], [.0175, 0, -.0150],
                 [-.0175, 0, .0150], [-.0175, .0165, 0], [-.0175, 0, -.0150], [.0175, 0, .0150], [.0175, .0165, 0], [.0175, 0, -.0150]],
                [np.array([[0, 1, 2, 3], [3, 2, 5, 4]]), np.array([[6, 7, 8], [9, 11, 10]])], None, None, np.array([0, 0, 0, 0, 0, 0, 2, 2, 2, 3, 3, 3]))
    p.add(turned(roof, 18, at=(hx, y + .0185 * G, hz), scale=G), 'Dyed', dye='terra', tone=.04, crease=.4)
    snow = [tube([(-.0165, .0172, 0), (0, .0180, 0), (.0165, .0172, 0)], .0030, 6, 3), tube([(-.0168, .0022, .0150), (-.006, .0010, .0152), (.004, .0024, .0150), (.0168, .0012, .0152)], .0023, 6, 3)]
    p.add(turned(join(snow), 18, at=(hx, y + .0185 * G, hz), scale=G), 'Dyed', dye='FBF7EE', tone=0, crease=.3)
    wd = [slab((.0060, .0070, .0012), (-.0068, .0085, .0116)), slab((.0060, .0070, .0012), (.0068, .0085, .0116))]
    p.add(turned(join(wd), 18, at=(hx, y, hz), scale=G), paint('GlobeWindow', 'FFD98A', None, 'glow', power=1.25), tone=0, crease=0)
    p.add(turned(join([slab((.0066, .0120, .0014), (0, .0015, .0116)), slab((.0052, .0120, .0052), (.0100, .0265, -.004))]), 18, at=(hx, y, hz), scale=G), 'Dyed', dye='plum', tone=0, crease=0)
    g, s = [], []
    for x, z, h, rr, sd in ((-.0205, -.0090, .0640, .0170, 1), (-.0040, -.0290, .0520, .0140, 5), (.0335, .0080, .0270, .0085, 9), (-.0340, .0080, .0300, .0090, 13)):
        a, b = fir(x, z, h, rr, float(floor(math.hypot(x, z))) - .002, sd)
        g += a
        s += b
    p.add(g, 'Dyed', dye='5F7F52', tone=.06, crease=.7)
    p.add(s, 'Dyed', dye='FBF7EE', tone=0, crease=.2)
    B = 1.45
    cx, cz = -.0085, .0215                               # a small crow stands in front and looks up
    y = float(floor(math.hypot(cx, cz)))
    c = [turned(ball(.0052, 1.15, 12, 8), pitch=18, at=(0, .0068, 0)), turned(ball(.0036, 1, 10, 7), at=(0, .0134, .0022)), turned(leaf(.0095, .0052, 0, .1), 180, 12, (0, .0062, -.0020))]
    p.add(turned(join(c), 40, at=(cx, y, cz), scale=B), 'Ink', tone=0, crease=.3)
    p.add(turned(lathe([(.0013, 0), (0, .0036)], 6, 1, 0), 40, -80, at=(cx + .0054 * B * math.sin(math.radians(40)), y + .0134 * B, cz + .0054 * B * math.cos(math.radians(40))), scale=B), 'Dyed', dye='F2B93C', tone=0, crease=0)
    p.add(turned(tube([(.0036 * math.sin(t), .0102, .0008 + .0036 * math.cos(t)) for t in np.linspace(0, 2 * math.pi, 9)], .0012, 5, 1, False), 40, at=(cx, y, cz), scale=B), 'Dyed', dye='terra', tone=0, crease=0)
    p.node('GlassShell')
    p.add(turned(ball(.0632, 1, 26, 14), at=(0, .098, 0)), paint('GlobeGlass', 'E6F0F4', None, 'glass', power=.12), tone=0, crease=0)
    return p


TOP_LEAN = .83


def spinning_top():
    """Stands on its tip at the origin.  Leaning .83 rad it rests exactly on its rounded rim."""
    p = Piece('spinning_top', foot=0)
    p.reach = .05
    rc, q = .0420, .0060
    yc = (q + rc * math.sin(TOP_LEAN)) / math.cos(TOP_LEAN)
    k = lambda pts, m, n=1, **o: p.add(lathe(pts, 30, n, 0), m, **o)
    k([(0, 0), (.0018, .0024), (.0032, .0062), (.0034, .0100)], 'Brass', tone=0)
    k([(.0034, .0092), (.0085, .0125), (.0135, .0200), (.0190, .0290)], 'Wood', 2, tone=.04)
    k([(.0190, .0290), (.0232, .0345), (.0270, .0385)], 'Dyed', dye='butter', tone=.02)
    k([(.0270, .0385), (.0330, .0440), (.0385, .0490)], 'Dyed', dye='cream', tone=.02)
    t = np.linspace(-.95, 1.75, 8)
    arc = np.stack([rc + q * np.cos(t), yc + q * np.sin(t)], 1)
    k(np.vstack([(.0380, .0488), arc]), 'Dyed', dye='terra', tone=.02, wear=0)  # closed below, to the belly
    rim = (rc + q * math.cos(1.75), yc + q * math.sin(1.75))
    n = 10                                              # painted petals: the turning can be seen
    for i in range(n):
        a0, a1 = 2 * math.pi * i / n, 2 * math.pi * (i + 1) / n
        R = lambda v: rim[0] + (.0085 - rim[0]) * v
        Y = lambda v: rim[1] + .0075 * np.sin(v * math.pi / 2) + .0008 * np.sin(v * math.pi)
        s = sheet(lambda u, v: (R(v) * np.sin(a0 + (a1 - a0) * u), Y(v), R(v) * np.cos(a0 + (a1 - a0) * u)), 3, 5)
        p.add(s, 'Dyed', dye=('cream', '7F97A6', 'cream', 'terra', 'cream', 'butter', 'cream', 'sage', 'cream', 'pink')[i], tone=.02)
    y = rim[1] + .0072
    k([(.0105, y - .001), (.0110, y + .0015), (.0070, y + .0040), (.0046, y + .0080), (.0042, y + .0150), (.0052, y + .0200)], 'Wood', 2, tone=.03)
    k([(.0050, y + .0192), (.0078, y + .0222), (.0082, y + .0262), (.0058, y + .0300), (0, y + .0312)], 'Dyed', 3, dye='terra', tone=.02)
    return p


def stage(p, at):
    """Three figures round an axle along x: each rises behind it, stands up and bows to the player. Reach .0245."""
    def put(parts, deg, material, dye, **o):
        q = join(parts)
        q.V = q.V @ rotation((deg, 0, 0)).T + np.array(at)
        p.add(q, material, dye=dye, tone=0, **o)
    body = turned(ball(.0062, 1, 12, 8), at=(0, .0098, 0))
    body.V = (body.V - (0, .0098, 0)) * (1.12, 1, .8) + (0, .0098, 0)
    head = turned(ball(.0050, 1, 12, 8), at=(-.0030, .0178, 0))
    tail = turned(leaf(.0110, .0062, 0, .1), 90, 18, (.0040, .0100, 0))
    tuft = turned(leaf(.0040, .0022, 0, .1), 90, 60, (-.0022, .0216, 0))
    put([body, head, tail, tuft, tube([(0, .001, 0), (0, .006, 0)], .0008, 4, 1, False)], 0, 'Dyed', '35323A', crease=.3)
    put([turned(lathe([(.0017, 0), (0, .0052)], 7, 1, 0), roll=90, at=(-.0072, .0174, 0))], 0, 'Dyed', 'F2B93C', crease=0)
    put([turned(ball(.0012, 1, 7, 5), at=(-.0046, .0190, z)) for z in (.0040, -.0040)], 0, 'Dyed', 'FBF7EE', crease=0)
    put([turned(ball(.0030, 1, 8, 6), at=(.0012, .0088, z)) for z in (.0036, -.0036)], 0, 'Dyed', 'butter', crease=.2)
    nut = [turned(ball(r, 1, 11, 7), at=(x, y, 0)) for r, x, y in ((.0058, .0018, .0098), (.0049, -.0022, .0172))]
    put(nut + [tube([(0, .001, 0), (.001, .006, 0)], .0008, 4, 1, False)], 125, 'Dyed', 'D9A566', crease=.5)
    put([turned(star(.0088, .0042), roll=9, at=(0, .0150, 0)), tube([(0, .001, 0), (0, .010, 0)], .0008, 4, 1, False)], 245, 'Dyed', 'F0C65A', crease=0)


def music_box():
    """Lid turns -104 about x at its back edge, Drum and Crank turn about x, the teeth jump up."""
    paint_pictures()
    p = Piece('music_box', foot=.12)
    p.mark('Works', (0, 0, 0))                          # drum, comb and teeth: nobody sees them until the lid opens
    p.reach = .06
    W, H, D, t = .140, .0425, .104, .0085
    body = paint('MusicPaint', 'E2A398', 'gouache', spec=.12)
    q = [turned(box((W, H, t), .0034, (3, 1, 1), uneven=.0004, seed=1), at=(0, 0, s * (D - t) / 2)) for s in (1, -1)]
    q += [turned(box((t, H, D - t), .0034, (1, 1, 2), uneven=.0004, seed=4), at=(s * (W - t) / 2, 0, 0)) for s in (1, -1)]
    p.add(q, body, tone=.05, wear=.10)
    p.add(slab((W - 2 * t + .001, .0100, D - 2 * t + .001), (0, .002, 0)), 'FeltPlum', tone=.04, crease=.7)
    p.add([turned(ball(.0070, .8, 10, 6), at=(x, .0030, z)) for x in (-.060, .060) for z in (-.043, .043)], 'Brass', tone=0)
    # painted sprigs and a star for a keyhole
    p.add(turned(star(.0120, .0060), at=(0, .0225, .0522)), 'Brass', tone=0)
    for s in (-1, 1):
        first = len(p.cur['parts'])
        p.add(tube([(s * .016, .0260, .0525), (s * .034, .0205, .0525), (s * .055, .0290, .0525)], .0009, 4, 3, False), 'Dyed', dye='moss', tone=0, crease=0)
        for k, (x, y, r) in enumerate(((.022, .0235, 35), (.029, .0215, -60), (.037, .0212, 50), (.045, .0240, -40))):
            lf = leaf(.0125, .0058, 0, 0, n=4)
            lf.V = np.stack([lf.V[:, 2], lf.V[:, 0], 0 * lf.V[:, 1]], 1) @ rotation((0, 0, r)).T * (s, 1, 1) + (s * x, y, .0526)
            p.add(lf, 'LeafPaper', dye='moss', tone=.03, crease=0)
        for x, y, c in ((.055, .0300, 'F7E3C4'), (.033, .0330, 'FBF7EE')):
            p.add([dab(.0030, (s * x + .0034 * math.sin(i * 1.2566), y + .0034 * math.cos(i * 1.2566), .0527), (0, 0, 1), 7) for i in range(5)], 'Dyed', dye=c, tone=0, crease=0)
            p.add(dab(.0022, (s * x, y, .0534), (0, 0, 1), 7), 'Dyed', dye='brass', tone=0, crease=0)
        for part, _ in p.cur['parts'][first:]:
            part.V[:, 1] -= .0045
    # the works, and beside them a small stage: on the drum's axle a crow chases a peanut, over and over
    dr, pitch = (-.0205, .0370, -.0130), .0052
    p.add([turned(box((.0044, .0335, .0180), .0015, uneven=0), at=(x, .0105, dr[2])) for x in (-.0575, .0165)], 'Brass', tone=.02)
    p.node('Drum', dr)
    d = lathe([(0, -.0335), (.0125, -.0335), (.0135, -.0325), (.0135, .0325), (.0125, .0335), (0, .0335)], 22, 1, 0)
    p.add(turned(d, roll=-90, at=dr), 'Brass', tone=.02, crease=.4)
    p.add(tube([(.012, dr[1], dr[2]), (.0612, dr[1], dr[2])], .0016, 6, 1), 'Brass', tone=0)
    stage(p, (.0395, dr[1], dr[2]))
    p.node('DrumPins', dr, 'Drum')
    rs = np.random.default_rng(11)
    pins = []
    for i in range(84):
        a, x = rs.uniform(0, 6.283), pitch * (i % 12 - 5.5)
        o = np.array([0, math.cos(a), math.sin(a)])
        pins.append(stud(np.array(dr) + (x, 0, 0) + o * .0133, o, .0008, .0021))
    p.add(pins, 'Dyed', dye='FFF0C4', tone=0, crease=0)
    p.node('Comb')
    p.add(turned(box((.0660, .0050, .0160), .0012, (2, 1, 1), uneven=0), at=(dr[0], .0340, .0290)), 'Steel', tone=.02)
    p.add(slab((.0630, .0240, .0120), (dr[0], .0105, .0300)), 'Brass', tone=.02)
    p.add([turned(lathe([(.0032, 0), (.0032, .0016), (0, .0024)], 10, 1, 0), at=(x, .0390, .0300)) for x in (-.046, .005)], 'Brass', tone=0)
    for i in range(12):
        x = dr[0] + pitch * (i - 5.5)
        z0, z1 = .0030, .0225
        p.node('Tooth%d' % i, (x, .0380, z1))
        p.add(slab((.0038, .0014, z1 - z0), (x, .0376, (z0 + z1) / 2)), 'Steel', tone=0, crease=.3)
    cr = (W / 2, .0260, 0)
    p.node('Crank', cr)
    p.add(turned(lathe([(.0062, -.001), (.0062, .0030), (.0030, .0042), (.0030, .0100), (0, .0104)], 12, 1, 0), roll=-90, at=cr), 'Brass', tone=0)
    p.add(tube([(cr[0] + .0085, cr[1], 0), (cr[0] + .0090, cr[1] + .0060, .0110), (cr[0] + .0088, cr[1] + .0075, .0200)], [.0026, .0022, .0026], 7, 3), 'Brass', tone=0)
    p.add(turned(lathe([(.0026, 0), (.0052, .0035), (.0056, .0080), (.0036, .0115), (0, .0122)], 12, 2, 0), roll=-90, at=(cr[0] + .0085, cr[1] + .0075, .0200)), 'Dyed', dye='terra', tone=.03)
    hg = (0, H + .0008, -D / 2 + .001)
    p.node('Lid', hg)
    p.add(turned(box((W + .006, .0255, D + .006), .0095, (3, 1, 3), steps=2, uneven=.0006, seed=7), at=(0, H + .0012, 0)), 'Dyed', dye='F4E3C8', tone=.04, wear=.10)
    p.add(keep_uv(sheet(lambda u, v: ((u - .5) * .118, (v - .5) * .0826, 0 * u), 2, 2), pitch=-90, at=(0, H + .0001, 0)), paint('MusicNight', 'white', 'toy_night'), tone=0, crease=0)
    lt = []                                             # a garland painted on the lid
    for i in range(14):
        a = i * 2 * math.pi / 14
        lf = leaf(.0150, .0070, 0, 0, n=4)
        lf.V[:, 1] = 0
        lt.append(turned(lf, math.degrees(a) + 68, at=(.040 * math.sin(a), H + .0278, .027 * math.cos(a))))
    p.add(lt, 'LeafPaper', dye='8FA583', tone=.06, crease=0)
    for i in range(7):
        a = i * 2 * math.pi / 7 + .2
        p.add(dab(.0038, (.041 * math.sin(a), H + .0280, .028 * math.cos(a))), 'Dyed', dye=('terra', 'butter', 'D98A7C')[i % 3], tone=0, crease=0)
    p.add(turned(star(.0105, .0040), pitch=90, at=(0, H + .0278, 0)), 'Brass', tone=0, crease=0)
    for name, n in p.nodes.items():
        if name.startswith(('Drum', 'Comb', 'Tooth')) and not n['parent']:
            n['parent'] = 'Works'
    return p


def newton_cradle():
    """Five round birds on strings under two twigs.  Each hangs on its Pivot and swings about z; they touch at rest."""
    p = Piece('newton_cradle', foot=.10)
    p.reach = .05
    top, gap, r, low, out = .168, .034, .0166, .052, .046
    p.add(turned(box((.196, .0130, .118), .0060, (4, 1, 3), uneven=.0010, seed=3), at=(0, 0, 0)), 'Wood', tone=.06, wear=.14)
    p.add(turned(box((.168, .0030, .090), .0014, (3, 1, 2), uneven=.0004, seed=4), at=(0, .0116, 0)), 'Dyed', dye='sage', tone=.04)
    for k in range(7):                                   # the meadow below them
        x, z = -.066 + .022 * k, .030 * math.sin(k * 2.3 + .4)
        p.add([dab(.0028, (x + .0030 * math.sin(i * 1.2566), .0148, z + .0030 * math.cos(i * 1.2566)), n=6) for i in range(5)], 'Dyed', dye=('FBF7EE', 'butter', 'pink')[k % 3], tone=0, crease=0)
        p.add(dab(.0018, (x, .0154, z), n=6), 'Dyed', dye='D9A24E', tone=0, crease=0)
    for s in (1, -1):                                    # two bent twigs, with a few leaves left on them
        w = lambda a: .0016 * math.sin(a * 2.1 + s)
        path = [(-.086, .008, s * out), (-.089, .060, s * (out + w(1))), (-.087, .120, s * (out + w(2))), (-.082, top - .008, s * out), (-.070, top + .0022, s * out),
                (-.024, top + .0030 + w(3), s * out), (.026, top + .0028 + w(4), s * out), (.070, top + .0022, s * out), (.083, top - .008, s * out), (.088, .120, s * (out + w(5))), (.087, .060, s * (out + w(6))), (.086, .008, s * out)]
        p.add(tube(path, [.0052, .0044, .0040, .0040, .0038, .0034, .0034, .0038, .0040, .0040, .0044, .0052], 8, 3), 'Wood', tone=.08, wear=.16)
        for x, y, yaw, n in ((-.088, .140, 70, .022), (.088, .128, -60, .020), (-.048, top + .005, 20, .018), (.054, top + .005, -30, .020)):
            p.add(turned(leaf(n, n * .5, .2, .2, n=4), yaw if s > 0 else 180 - yaw, -38, (x, y, s * out)), 'LeafPaper', dye=('moss', '8FA583')[x > 0], tone=.05, crease=0)
    coats = (('terra', 'F4D9B4'), ('7F97A6', 'F2E8D5'), ('35323A', 'F2C14E'), ('D9A24E', 'FBF1D8'), ('8FA583', 'F6E7C4'))
    for i, (coat, belly) in enumerate(coats):
        x = (i - 2) * gap
        p.node('Pivot%d' % i, (x, top, 0))
        p.add(turned(ball(r, 1, 18, 12), at=(x, low, 0)), 'Dyed', dye=coat, tone=.03, crease=.3)
        bib = turned(ball(r * .80, 1, 14, 9), at=(x, low - .0040, .0052))
        p.add(bib, 'Dyed', dye=belly, tone=.02, crease=0)
        p.add(turned(lathe([(.0030, 0), (0, .0068)], 7, 1, 0), 0, 84, (x, low + .0028, r - .0012)), 'Dyed', dye='F2B93C' if coat != 'D9A24E' else 'terra', tone=0, crease=0)
        for s in (1, -1):
            n = np.array([s * .46, .42, .78])
            n /= np.linalg.norm(n)
            at = np.array([x, low, 0]) + n * (r + .0001)
            p.add(dab(.0033, at, n, 9, .16), 'Dyed', dye='FFFDF4', tone=0, crease=0)
            p.add(dab(.0021, at + n * .0005 + (-s * .0004, 0, 0), n, 8, .16), 'Dyed', dye='2B2830', tone=0, crease=0)
            wing = turned(ball(r * .52, 1, 10, 7), at=(0, 0, 0))
            wing.V = wing.V * (.34, .74, 1.05) + (x + s * (r - .0030), low - .0012, -.0042)
            p.add(wing, 'Dyed', dye=coat, tone=.10, wear=.2, crease=0)
        p.add([turned(leaf(.0150, .0075, .1, .1, n=4), 180 + a, 24, (x, low + .001, -r + .0030)) for a in (-14, 14)], 'Dyed', dye=coat, tone=.06, crease=0)
        p.add(turned(ball(.0026, 1, 8, 5), at=(x, low + r + .0006, 0)), 'Brass', tone=0)
        for s in (1, -1):
            p.add(tube([(x, low + r + .0016, 0), (x, top, s * (out - .003))], .00060, 4, 1, False), 'Dyed', dye='F6EAD0', tone=0, crease=0)
    return p


def flip_book():
    """Lies open, its head at -z.  LeftPage, RightPage and Leaf are flat sheets from the spine to the right: the
    game turns them over and shows one of twelve painted pages on each."""
    from toy_pictures import paint_flip_pages
    paint_flip_pages()
    p = Piece('flip_book', foot=.06)
    p.reach = .03
    W, D, spine = .100, .135, .0136
    for s in (1, -1):
        p.add(turned(box((W + .005, .0030, D + .012), .0013, (3, 1, 3), uneven=.0004, seed=6 + s), at=(s * (W / 2 + .0030), 0, 0)), 'DyedCloth', dye='7F97A6', tone=.04, wear=.12)
        leaves = []
        for k in range(7):                              # one sees that it is made of sheets
            y = .0030 + k * .00142
            lie = .0004 * math.sin(k * 2.6 + s)
            leaves.append(turned(box((W - .0006 * (k % 2), .00142, D - .0008 * (k % 2)), .0003, uneven=0), at=(s * (W / 2 + .0002) + lie, y, lie)))
        for k, q in enumerate(leaves):
            p.add(q, 'Dyed', dye='FBF3E0' if k % 2 == 0 else 'E6D6B6', tone=.01, wear=.02, crease=.5)
    p.add(tube([(0, .0016, -D / 2 - .004), (0, .0016, D / 2 + .004)], .0034, 8, 1), 'DyedCloth', dye='7F97A6', tone=.03)
    for z in (-.040, .040):                             # sewn with red thread
        p.add(tube([(0, .0127, z - .012), (0, .0131, z), (0, .0127, z + .012)], .0007, 4, 2, False), 'Dyed', dye='terra', tone=0, crease=0)
    p.add(tube([(.004, .0125, D / 2 - .004), (.008, .0090, D / 2 + .007), (.014, .0016, D / 2 + .016), (.024, .0010, D / 2 + .026)], .0016, 5, 3, flat=.3), 'Dyed', dye='terra', tone=.02, crease=0)
    p.mark('Spine', (0, spine, 0))
    page = paint('FlipPages', 'white', 'toy_flip_pages', 'thin')
    for name, y in (('LeftPage', spine - .0004), ('RightPage', spine - .0004), ('Leaf', spine)):
        p.node(name, (0, y, 0))
        q = sheet(lambda u, v: (W * u, y + 0 * u, D * (.5 - v)), 14, 1)
        p.add(keep_uv(q), page, tone=0, wear=0, crease=0)
    return p
