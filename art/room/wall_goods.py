"""What hangs on the walls. Their backs lie on z = 0, their middles near the origin."""
from kit import *
from marks import *
from small import *

paint('Ribbon', 'white', 'gouache', 'thin', back=.2)


def embroidery():
    """A crow in a hoop. The thread ended at its wing."""
    p = Piece('embroidery_01', foot=0)
    p.reach = .03
    r = .105
    hoop = ring_of(r, 0, .0066, 32, 5).bent(lambda V: np.stack([V[:, 0], V[:, 2], V[:, 1] * .8 + .009], 1))
    hoop.F = [f[:, ::-1] for f in hoop.F]
    p.add(hoop, 'Dyed', dye='C08A58', tone=.06)
    p.add(slab((.016, .018, .011), (0, r + .001, .009)), 'Brass', tone=0)
    p.add(tube([(-.013, r + .012, .009), (.013, r + .012, .009)], .0030, 6, 1), 'Brass', tone=0)
    cloth = sheet(lambda u, v: ((r - .003) * v * np.sin(u * 2 * math.pi), (r - .003) * v * np.cos(u * 2 * math.pi), .0095 + .0012 * np.sin(u * 25) * v ** 3), 28, 2)
    cloth.UV = cloth.V[:, :2].copy()
    p.add(cloth, 'DyedCloth', dye='FBF2DF', tone=.02, crease=.3)

    egg = lambda q, c, a, b, t: np.hypot(((q - c) @ (math.cos(t), math.sin(t))) / a, ((q - c) @ (-math.sin(t), math.cos(t))) / b) - 1
    bird = lambda q: np.minimum(egg(q, (-.006, -.008), .046, .037, .30), egg(q, (.024, .032), .027, .0255, 0))
    a = np.linspace(0, 2 * math.pi, 73)[:-1]
    way, far = np.stack([np.cos(a), np.sin(a)], 1), np.full((72, 1), .09)
    while (bird(way * far) > 0).any():                  # the outline, from the outside in
        far = far - .0008 * (bird(way * far) > 0)[:, None]
    rim = way * far
    cut = rim @ (.90, .42) + .014                       # above 0 is done
    inked = rim[cut > 0]
    start = int(np.argmax((cut > 0) & (np.roll(cut, 1) <= 0)))
    inked = np.roll(rim, -start, 0)[:int((cut > 0).sum())]
    ends = np.linspace(inked[-1], inked[0], 13)[1:-1]
    ends = ends + np.outer(np.where(np.arange(11) % 2, .0035, -.0045), (.90, .42))
    p.add(cutout(np.concatenate([inked, ends]), .0030, .0010, 1), 'Dyed', at=(0, 0, .0122), dye='3C3946', tone=.05, crease=.2)
    thread = []
    for x, y in [(-.030 + .0125 * i + .006 * (j % 2), -.036 + .0100 * j) for i in range(8) for j in range(10)]:
        if bird(np.array([[x, y]]))[0] < -.18 and x * .90 + y * .42 > -.006 and math.hypot(x - .031, y - .038) > .012:
            thread.append(turned(pane(.0085, .0012), roll=58, at=(x, y, .0141)))
    p.add(thread, 'Dyed', dye='6A6676', tone=.1, crease=0, wear=0)
    tail = np.linspace((-.048, -.022), (-.078, -.040), 5), np.linspace((-.078, -.040), (-.066, -.054), 3), np.linspace((-.066, -.054), (-.034, -.038), 5)
    dash = []
    for line in (np.roll(rim, -start, 0)[int((cut > 0).sum()):], *tail):
        for q, w in zip(line[:-1:2], line[1::2]):
            d = w - q
            dash.append(turned(pane(.0052, .0017), roll=math.degrees(math.atan2(d[1], d[0])), at=(*(q + w) / 2, .0112)))
    p.add(dash, 'Dyed', dye='6F93A4', tone=0, crease=0)
    p.add(Part([(.048, .042, .0130), (.048, .027, .0130), (.074, .031, .0132)], np.array([[0, 1, 2]])), 'Dyed', dye='E0A13A', tone=0, crease=0)
    p.add(dab(.0066, (.031, .038, .0140), (0, 0, 1), 10, .1), 'Dyed', dye='FFF6E6', tone=0, crease=0), p.add(dab(.0040, (.0322, .038, .0150), (0, 0, 1), 8, .1), 'Ink', tone=0, crease=0)
    p.add([pane(.0028, .0200, (x, -.060, .0116)) for x in (.000, .016)], 'Dyed', dye='E0A13A', tone=0, crease=0)
    p.add([flat_leaf(.022, .0100, ang, (x, y), 2) for x, y, ang in ((-.056, -.060, 30), (-.036, -.068, 152), (-.016, -.073, 25), (.020, -.073, 155), (.038, -.068, 28), (.056, -.060, 150))], 'Dyed', at=(0, 0, .0125), dye='8FA583', tone=.06, crease=0)
    p.add([join([dab(.0030, (x + .0036 * math.cos(k * 1.2566), y + .0036 * math.sin(k * 1.2566), .0125), (0, 0, 1), 5) for k in range(5)]) for x, y in ((-.046, -.050), (.047, -.050))], 'Dyed', dye='terra', tone=0, crease=0)
    p.add(tube([(-.018, .010, .0135), (-.034, .034, .022), (-.064, .026, .016), (-.076, -.010, .016), (-.064, -.070, .017), (-.060, -.118, .014)], .0011, 3, 3, False), 'Dyed', dye='3C3946', tone=0, crease=0)
    p.add(tube([(-.060, -.114, .014), (-.056, -.152, .012)], [.0017, .0006], 4, 1), 'Brass', tone=0, crease=0)
    return facing(p, 0, 1.15)


def dried_bunch():
    """Hung upside down. The flowers think the sky is below."""
    p = Piece('dried_bunch_01', foot=0)
    p.reach = .04
    knot = np.array([0, .085, .020])
    stems, leaves, wheat, lav = [], [], [], []
    for i in range(15):                                 # a fan: long ones at the back, in turn wheat, lavender, leaves
        a = (i - 7) / 7
        tip = knot + (.074 * a * (1 + .12 * (i % 2)), -(.176 - .050 * abs(a) ** 1.5 - .020 * (i % 3)), -.008)
        stems.append(tube([knot + (-.016 * a, .044 + .010 * (i % 3), 0), knot, tip], .0014, 3, 1, False))
        way = (tip - knot) / np.linalg.norm(tip - knot)
        if i % 3 == 0:
            for k in range(7):
                q = petal(.0190, .0090, 0, .3)
                q.V = q.V[:, [0, 2, 1]]
                wheat.append(turned(q, roll=math.degrees(math.atan2(way[1], way[0])) - 90 + (24 if k % 2 else -24), at=tip - way * .0062 * k))
        elif i % 3 == 1:
            lav += [bead(.0084 - .0006 * k, tip + way * (.0080 * k - .030) + (.0016 * (-1) ** k, 0, .002), 1.25) for k in range(6)]
        else:
            leaves += [turned(leaflet(.046, .021, 0, .1).bent(lambda V: V[:, [0, 2, 1]]), roll=math.degrees(math.atan2(way[1], way[0])) - 90 + s * 28, at=tip - way * (.020 + .030 * k) + (0, 0, -.002)) for k in (0, 1) for s in (-1, 1)]
    p.add(stems, 'Dyed', dye='A79B62', tone=.1), p.add(wheat, 'LeafPaper', dye='E3BD6C', tone=.08), p.add(lav, 'Dyed', dye='A48FBA', tone=.1), p.add(leaves, 'LeafPaper', dye='8FA07A', tone=.08)
    for x, y, r, c in ((-.030, -.066, .0185, 'D9806A'), (.026, -.058, .0175, 'E9B55E'), (-.002, -.094, .0200, 'F1DCB4'), (.044, -.092, .0150, 'D9806A'), (-.050, -.100, .0150, 'E9B55E')):
        at, out = knot + (x, y, .014), np.array([x * 4, -.35, 1.0])
        for n, far, lift in ((8, 1.0, 0), (6, .62, .004)):
            ring = [turned(petal(r * far, r * .62, -.25, .2), i * 360 / n + 20 * lift * 100, 14 + 3000 * lift * .5).bent(lambda V: V[:, [0, 2, 1]] * (1, -1, 1)) for i in range(n)]
            q = join(ring)
            if normals(q.V, q.F, q.sid)[:, 2].mean() < 0:
                q.F = [f[:, ::-1] for f in q.F]
            p.add(turned(q, math.degrees(math.atan2(out[0], out[2])), -18, at + (0, 0, lift)), 'LeafPaper', dye=c, tone=.05, crease=.5)
        p.add(dab(r * .26, at + (0, -.001, .0085), (0, -.3, 1), 7, .5), 'Dyed', dye='8A5A3C', tone=0, crease=0)
    p.add([tube([knot + (-.013, y, .003), knot + (0, y + .001, .015), knot + (.013, y, .003)], .0044, 4, 2) for y in (-.004, .006)], 'Ribbon', dye='terra', tone=.04)
    for s in (-1, 1):
        p.add(tube([knot + (0, .002, .016), knot + (s * .022, .016, .021), knot + (s * .034, .001, .018), knot + (s * .016, -.006, .018), knot + (0, .001, .016)], .0044, 4, 2, False, .4), 'Ribbon', dye='terra', tone=.05)
    p.add(tube([knot + (0, .008, .004), (0, .124, .008), (0, .132, .004)], .0012, 3, 1, False), 'Dyed', dye='oat', tone=0)
    p.add(turned(lathe([(.0016, 0), (.0016, .010), (.0060, .0105), (0, .0145)], 8, 1, 0), pitch=-90, at=(0, .130, -.002)), 'Brass', tone=0)
    return p


def bunting():
    """Nine little flags. What is being celebrated will be decided later."""
    p = Piece('bunting_01', foot=0)
    p.reach = .03
    W, n = .74, 7
    line = lambda x: .080 - .075 * (1 - (2 * x / W) ** 2)
    x = np.linspace(-W / 2, W / 2, 25)
    p.add(tube(np.stack([x, line(x), .008 + 0 * x], 1), .0022, 4, 1, False), 'Dyed', dye='cream', tone=0, crease=0)
    tints = ('C8634C', 'E3B45C', '7F9AA8', 'D98F84', '7E9A76', 'C8634C', 'E3B45C')
    for i in range(n):
        c = (i - (n - 1) / 2) * W / (n + .35)
        w, h = .0475, .128
        lean = (line(c + w) - line(c - w)) / (2 * w)

        def flag(u, v):
            half = w * (1 - v) + .0008
            q = (u - .5) * 2 * half
            return c + q + lean * h * v * .5, line(c + q) - h * v + .001, .009 + .0050 * np.sin(u * 4.5 + i * 1.7) * v + .003 * np.sin(v * 5 + i)
        s = sheet(flag, 4, 5, size=(.08, .1), flip=True)
        s.F = tidy(s.V, s.F[0])
        p.add(s, paint('FlagCloth', 'white', 'linen', 'thin', back=.3), dye=tints[i], tone=.04, crease=.2)
        spots = {0: [(0, .034), (-.017, .018), (.017, .018), (0, .068)], 3: [(-.014, .022), (.014, .022), (0, .046)], 4: [(0, 0)], 6: [(0, .022), (0, .046), (0, .070)]}.get(i)
        if spots:
            ink = 'cream' if i != 6 else 'terra'
            if i == 4:
                p.add(mark5(.0200, (c, line(c) - .038, .0170)), 'Dyed', dye='F3D48A', tone=0, crease=0)
            else:
                p.add([dab(.0056, (c + a, line(c) - b, .0170), (0, 0, 1), 7) for a, b in spots], 'Dyed', dye=ink, tone=0, crease=0)
        elif i in (2, 5):                               # stripes
            for k in (.22, .48, .70):
                hw = w * (1 - k) * .94
                p.add(Part([(c - hw, line(c) - h * k - .0050, .0172), (c + hw, line(c) - h * k - .0050, .0172), (c + hw * 1.06, line(c) - h * k + .0050, .0172), (c - hw * 1.06, line(c) - h * k + .0050, .0172)], np.array([[0, 1, 2, 3]])),
                      'Dyed', dye='F5E6C8', tone=0, crease=0)
    for s in (-1, 1):
        e = np.array([s * W / 2, line(W / 2), .008])
        p.add(turned(ball(.0072, 1, 8, 5), at=e + (0, 0, .002)), 'Wood', tone=0)
        p.add(tube([e, e + (s * .006, -.030, .003), e + (s * .001, -.060, .002)], .0022, 4, 2), 'Dyed', dye='cream', tone=0, crease=0)
    return p


def kite():
    """It has been down once, on the day with the wind."""
    p = Piece('kite_01', foot=0)
    p.reach = .04
    top, side, low, cross = .165, .132, -.190, .052
    cloth = paint('KiteCloth', 'white', 'linen', 'thin', back=.35)

    def quarter(sx, up, tint):
        tip = top if up else low

        def f(u, v):                                    # from the middle out to the edge between side and tip
            ex, ey = sx * side * u, cross + (tip - cross) * (1 - u)
            x, y = ex * v, cross + (ey - cross) * v
            belly = .016 * np.sin(math.pi * np.clip(u, 0, 1)) * np.sin(math.pi * v * .62)
            return x, y, .014 + belly
        s = sheet(f, 5, 5, flip=(sx > 0) != up)
        s.UV = s.V[:, :2].copy()
        p.add(s, cloth, dye=tint, tone=.04, crease=.25)
    quarter(-1, True, 'C8634C'), quarter(1, True, 'E6B85E'), quarter(-1, False, '7F9AA8'), quarter(1, False, 'C8634C')
    p.add(tube([(0, top + .006, .017), (0, low - .006, .017)], .0030, 5, 1), 'Wood', tone=0)
    p.add(tube([(-side - .005, cross, .018), (0, cross, .026), (side + .005, cross, .018)], .0028, 5, 3), 'Wood', tone=0)
    rim = [(0, top, .0145), (side, cross, .0145), (0, low, .0145), (-side, cross, .0145), (0, top, .0145)]
    p.add([tube([a, b], .0020, 4, 1, False) for a, b in zip(rim[:-1], rim[1:])], 'Dyed', dye='F5E4C0', tone=0)
    p.add(turned(star(.030, .005), roll=9, at=(.042, .088, .030)), 'Dyed', dye='F6E7C8', tone=0, crease=0)      # a star sewn over a hole
    p.add([turned(slab((.0070, .0016, .0010), (0, 0, 0)), roll=r, at=(x, y, .0310)) for x, y, r in ((.042, .121, 90), (.072, .098, 20), (.061, .061, -50), (.024, .061, 50), (.012, .098, -20))], 'Dyed', dye='terra', tone=0, crease=0)
    t = np.linspace(0, 1, 17)
    tail = np.stack([.036 * np.sin(t * 7.5) * (.35 + t), low - .20 * t, .012 + .006 * np.sin(t * 9)], 1)
    p.add(tube(tail, .0014, 3, 1, False), 'Dyed', dye='cream', tone=0, crease=0)
    for k, c in ((4, 'terra'), (8, 'butter'), (12, '7F9AA8'), (16, 'terra')):
        for s in (-1, 1):
            w = flat_leaf(.026, .020, 0 if s > 0 else 180, (0, 0), 3, 1.4)
            p.add(turned(w, roll=18 * (1 if k % 8 else -1), at=tail[k] + (0, 0, .002)), 'Ribbon', dye=c, tone=.04, crease=0)
        p.add(turned(ball(.0040, 1, 5, 4), at=tail[k] + (0, 0, .003)), 'Dyed', dye=c, tone=0, crease=0)
    return p


def hook_rail():
    """Four hooks: a coat, an umbrella, a hat. The empty one is yours."""
    p = Piece('hook_rail_01', foot=0)
    p.reach = .06
    W = .46
    p.add(cutout([(-W / 2, -.024), (-W / 2, .020), (-W / 2 + .012, .030), (-.070, .030), (-.035, .036), (0, .041), (.035, .036), (.070, .030), (W / 2 - .012, .030), (W / 2, .020), (W / 2, -.024), (W / 2 - .006, -.030), (-W / 2 + .006, -.030)], .016, .004, 1), 'Dyed', at=(0, 0, .008), dye='8FA583', tone=.06, wear=.14)
    X = (-.165, -.055, .055, .165)
    for x in X:
        p.add(turned(lathe([(.0120, 0), (.0120, .003), (.0062, .006), (.0056, .030), (.0100, .035), (.0090, .042), (0, .044)], 10, 1, 0), pitch=-82, at=(x, -.004, .015)), 'Wood', tone=.04)
    # a raincoat, crow size
    coat = paint('CoatCloth', 'E2AC48', 'gouache', 'thin', back=.1)
    c = np.array([X[0], -.012, .034])

    def half(u, v):
        a = u * 2 * math.pi
        w = .020 + .036 * v ** .7 + .0042 * np.sin(a * 5) * v
        return c[0] + w * np.sin(a), c[1] + .010 - .130 * v - .010 * (1 - v) * np.abs(np.sin(a)), c[2] - .006 + (.014 + .010 * v) * np.cos(a) + .004 * np.sin(a * 5) * v
    p.add(sheet(half, 18, 4, size=(.3, .13)), coat, tone=.05, crease=.5)
    for s in (-1, 1):
        p.add(tube([c + (s * .016, -.012, 0), c + (s * .040, -.048, .004), c + (s * .050, -.088, .006)], [.0130, .0145, .0150], 8, 2, True, .7), coat, tone=.05)
        p.add(tube([c + (s * .0495, -.085, .006), c + (s * .0510, -.093, .006)], .0160, 8, 1, True, .7), 'Dyed', dye='F2E2BE', tone=0)
    p.add(turned(ball(.0215, .8, 10, 6), at=c + (0, .006, -.006)), coat, tone=.04, crease=.6)
    p.add([dab(.0042, c + (0, -.030 - .027 * k, .0125 + .0022 * k), (0, 0, 1), 7) for k in range(4)], 'Dyed', dye='walnut', tone=0, crease=0)
    # an umbrella, furled
    u = np.array([X[1], -.006, .040])
    p.add(tube([u + (-.002, -.014, 0), u + (.010, -.002, 0), u + (.020, -.014, 0), u + (.018, -.040, 0)], .0034, 6, 4), 'WoodDark', tone=0)
    f = lathe([(.0050, 0), (.0135, -.020), (.0185, -.050), (.0110, -.110), (.0015, -.166)][::-1], 11, 1, .0)
    f.C = f.C * np.where((np.arctan2(f.V[:, 0], f.V[:, 2]) * 3 / math.pi % 1 > .5)[:, None], 1, np.array([[.97, .80, .74]]))
    p.add(turned(f, yaw=15, at=u + (.018, -.034, 0)), 'Dyed', dye='C97F6E', tone=.04, wear=0)
    p.add(ring_of(.0175, 0, .0022, 12, 4).moved(u + (.018, -.088, 0)), 'Dyed', dye='F2E2BE', tone=0)
    # a straw hat
    h = np.array([X[2], -.040, .020])
    hat = lathe([(.0520, .002), (.0500, .005), (.0270, .009), (.0265, .009), (.0240, .024), (.0130, .030), (0, .031)], 18, 1, .02, 3)
    p.add(turned(hat, pitch=-84, at=h), 'DyedCloth', dye='E8C987', tone=.06)
    p.add(turned(lathe([(.0272, .0095), (.0262, .0160)], 18, 1, .02, 3), pitch=-84, at=h), 'Dyed', dye='terra', tone=0)
    p.add(slab((.036, .0120, .0016), (X[3], -.0255, .0165)), 'Brass', tone=0)
    p.add([dab(.0011, (X[3] + s * .0135, -.0195, .0186), (0, 0, 1), 5) for s in (-1, 1)], 'Dyed', dye='walnut', tone=0, crease=0)
    return p


def cuckoo_clock():
    """The bird has gone out. The door is left open for it."""
    p = Piece('cuckoo_clock_01', foot=0)
    p.reach = .05
    p.add(cutout([(-.070, -.080), (-.070, -.080), (-.070, .030), (-.070, .030), (0, .092), (0, .092), (.070, .030), (.070, .030), (.070, -.080), (.070, -.080)], .062, .003, 1), 'Dyed', at=(0, 0, .033), dye='8A5638', tone=.06, wear=.14)
    for s in (-1, 1):                                   # the roof, and shingles along its edge
        roof = box((.122, .0095, .090), .003, (2, 1, 1), uneven=.0006, seed=s + 2)
        p.add(roof, 'Dyed', at=(s * .044, .0570, .043), rot=(0, 0, -s * 41.5), dye='5E7A58', wear=.14)
        scal = []
        for k in range(5):
            t = .12 + .195 * k
            scal.append(dab(.0130, (s * (.004 + .090 * t), .1020 - .0800 * t - .0050, .0885), (0, 0, 1), 10, .12))
        p.add(scal, 'Dyed', dye='E8D9AE', tone=.05, crease=.2)
    leafs = [flat_leaf(.036, .017, a, (x, y), 3) for x, y, a in ((-.070, -.078, 35), (-.068, -.060, 78), (.070, -.078, 145), (.068, -.060, 102), (-.040, -.086, 20), (.040, -.086, 160))]
    p.add(leafs, 'Dyed', at=(0, 0, .0672), dye='7E9A6C', tone=.06, crease=.2)
    dial = turned(lathe([(.0400, 0), (.0410, .004), (.0360, .0062), (.0350, .0050), (0, .0050)], 24, 1, 0), pitch=-90, at=(0, -.030, .0640))
    p.add(dial, 'Dyed', dye='F6E9CC', tone=.03)
    p.add(turned(ring_of(.0395, .0045, .0030, 24, 5), pitch=-90, at=(0, -.030, .0640)), 'Wood', tone=0)
    for i in range(12):
        a = i * math.pi / 6
        p.add(turned(pane(.0024, .0080 if i % 3 == 0 else .0050, (0, .0255, 0)), roll=-math.degrees(a), at=(0, -.030, .0700)), 'Dyed', dye='walnut', tone=0, crease=0)
    p.mark('DialCenter', (0, -.030, .0700))
    for name, L, w, a in (('HourHand', .020, .0042, 115), ('MinuteHand', .028, .0032, 300)):
        p.node(name, (0, -.030, .0706))
        p.turns[name] = (0, 0, -a)
        p.add(turned(flat_leaf(L, w * 1.7, 90, (0, 0), 3), at=(0, -.030, .0706)), 'Dyed', dye='terra', tone=0, crease=0)
    p.node('cuckoo_clock_01_mesh')
    p.add(turned(ball(.0032, 1, 7, 4), at=(0, -.030, .0708)), 'Brass', tone=0)
    p.add(Part([(-.0155, .020, .0648), (.0155, .020, .0648), (.0155, .044, .0648), (.0090, .054, .0648), (0, .0575, .0648), (-.0090, .054, .0648), (-.0155, .044, .0648)], np.array([[0, 1, 2], [0, 2, 3], [0, 3, 4], [0, 4, 5], [0, 5, 6]])), 'Dyed', dye='3B2620', tone=0, crease=0)
    p.add(cutout([(0, 0), (0, 0), (.0300, 0), (.0300, 0), (.0300, .024), (.0240, .034), (.0150, .0370), (.0060, .034), (0, .024)], .0040, .001, 1), 'Dyed', at=(-.0160, .0200, .0665), rot=(0, -146, 0), dye='D9765A', wear=.1)
    p.add(slab((.0300, .0030, .0240), (0, .0150, .0760)), 'Wood', tone=0)
    p.add(turned(leaf(.022, .0075, .05, .2, n=4), 64, 4, (-.004, .0190, .0760)), 'LeafPaper', dye='8C9BB8', tone=0, crease=0)         # it left a feather
    for x, y in ((-.026, -.178), (.028, -.150)):
        p.add(tube([(x, -.080, .030), (x, y + .030, .030)], .0015, 3, 1, False), 'Brass', tone=0, crease=0)
        cone = lathe([(0, -.022), (.0085, -.012), (.0120, .004), (.0085, .018), (.0030, .026), (0, .028)], 9, 2, .0)
        cone.C = cone.C * (.78 + .22 * (np.sin(cone.V[:, 1] * 900 + np.arctan2(cone.V[:, 0], cone.V[:, 2]) * 4) > 0))[:, None]
        p.add(turned(cone, at=(x, y, .030)), 'Dyed', dye='9A6B45', tone=.05)
    p.node('Pendulum', (0, -.080, .020))
    p.add(tube([(0, -.080, .020), (.008, -.128, .020)], .0018, 4, 1, False), 'Wood', tone=0)
    p.add(turned(lathe([(.0150, -.003), (.0165, 0), (.0150, .003), (0, .0045)], 12, 1, 0), pitch=-90, at=(.0095, -.136, .020)), 'Brass', tone=0)
    return facing(p, 0, 1.25)
