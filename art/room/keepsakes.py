"""Small things that somebody found, folded or kept."""
from kit import *
from marks import *
from planter import peanut
from small import *
from tea import footprint

paint('ClearGlass', 'A8CCD4', None, 'glass', power=.24)
paint('Glint', 'FDFFFC', None, 'thin')
paint('Quilt', 'white', 'linen', 'thin', back=.1)
paint('Cotton', 'FFFBF2', 'gouache', 'thin', back=.4)
paint('WoolKnit', 'white', 'knit')


def glint(p, radius, at, y, length, lean=0, wide=.16):
    """A stroke of white on a glass body: glass alone is hardly seen on a pale ground."""
    p.add([wrap(flat_leaf(L, L * wide * k, 90 + lean), radius, a, y, .0008) for L, k, a in ((length, 1, at), (length * .55, .9, at + 11))], 'Glint', tone=0, wear=0, crease=0)


def button(r, at, yaw=0, pitch=0, seg=8):
    """A button that looks up before it is turned, and its holes."""
    b = lathe([(0, 0), (r, 0), (r * .97, r * .24), (r * .72, r * .30), (r * .64, r * .20), (0, r * .18)], seg, 1, .01)
    eyes = [dab(r * .13, (x * r * .24, r * .215, z * r * .24), n=4, h=.05) for x in (-1, 1) for z in (-1, 1)]
    return turned(b, yaw, pitch, at), turned(join(eyes), yaw, pitch, at)


def coat_button():
    """One that came off a coat: horn, four holes, and the thread that did not hold."""
    p = Piece('coat_button_01', foot=.1)
    p.reach = .02
    r = .0185
    b = lathe([(0, 0), (r * .86, 0), (r, r * .14), (r, r * .22), (r * .90, r * .32), (r * .70, r * .26), (r * .62, r * .17), (0, r * .16)], 28, 1, .006, 3)
    p.add(b, 'Dyed', dye='terra', tone=.05)
    p.add([dab(r * .115, (x * r * .24, r * .185, z * r * .24), n=8, h=.04) for x in (-1, 1) for z in (-1, 1)], 'Dyed', dye='5A4038', tone=0, crease=0)
    p.add(tube([(-.0044, .0030, -.0044), (0, .0052, 0), (.0044, .0036, .0044), (.0105, .0056, .0050), (.0150, .0046, .0100), (.0205, .0008, .0090)],
        [.0007, .0008, .0008, .0007, .0006, .0004], 5, 14), 'Dyed', dye='cream', tone=0, wear=0)
    return p


def flat_button(r, n):
    """A button seen through glass: a face with a raised rim, no back."""
    a = np.arange(n) * 2 * math.pi / n
    ring = lambda q, y: np.stack([q * np.cos(a), 0 * a + y, q * np.sin(a)], 1)
    i, j = np.arange(n), (np.arange(n) + 1) % n
    V = np.concatenate([[(0, .0002, 0)], ring(r * .70, 0), ring(r * .86, .0016), ring(r, -.0004)])
    F = [np.stack([0 * i, j + 1, i + 1], 1)] + [np.stack([1 + k + i, 1 + k + j, 1 + k + n + j, 1 + k + n + i], 1) for k in (0, n)]
    q = Part(V, F, V[:, [0, 2]])
    q.C = q.C * np.r_[.93, np.full(n, .78), np.full(n, 1.), np.full(n, .86)][:, None]
    return q


def button_jar():
    """A squat jar under a cloth cap. One button got out to have a look."""
    p = Piece('button_jar_01', foot=.05)
    p.reach = .04
    rs = R(4)
    tints = ('terra', 'blue_g', 'butter', 'sage', 'F2DDB8', 'plum', 'pink', 'honey', 'blue_l')
    flat, eyes = {}, []
    for i in range(21):                                 # three rings along the glass, and some on top
        ring, k = divmod(i, 6)
        a = (k + .5 * (ring % 2)) * 1.0472 + rs.uniform(-.08, .08) + .2
        d = np.array([math.sin(a), 0, math.cos(a)])
        r = rs.uniform(.0175, .0205)
        at, pitch = (d * .0435 + (0, .0200 + .0250 * ring, 0), rs.uniform(-84, -66)) if ring < 3 else (d * .022 + (0, .0780, 0), rs.uniform(-20, 5))
        flat.setdefault(tints[(i * 4 + ring) % 9], []).append(turned(flat_button(r, 11 if math.cos(a) > 0 else 7), math.degrees(a), pitch, at))
        if ring < 3 and math.cos(a) > .3:
            eyes.append(turned(join([pane(r * .20, r * .20, (x * r * .24, z * r * .24 - r * .10, 0)).bent(lambda V: V[:, [0, 2, 1]] * (1, 1, -1) + (0, .0007, 0)) for x in (-1, 1) for z in (-1, 1)]), math.degrees(a), pitch, at))
    for c, q in flat.items():
        p.add(q, 'Dyed', dye=c, tone=.03, wear=0, crease=.5)
    p.add(eyes, 'Dyed', dye='5A4038', tone=0, crease=0)
    p.add(lathe([(.034, .004), (.036, .070)], 8, 1, 0), 'Dyed', dye='8E6F62', crease=0)      # the buttons behind
    b, holes = button(.0185, (.064, .0150, .036), 24, -62, 11)
    p.add(b, 'Dyed', dye='blue_g'), p.add(holes, 'Dyed', dye='cream', tone=0, crease=0)
    p.add(lathe([(.0530, .001), (.0570, .006), (.0570, .080), (.0500, .092)], 16, 1, 0), 'ClearGlass', tone=0, crease=0)
    p.add(ring_of(.0535, .0025, .0026, 14, 3), 'Dyed', dye='BFD6D8', tone=0, crease=0)
    glint(p, lambda h, a: .0572 + 0 * h, -52, .018, .056)

    def cap(u, v):
        a = u * 2 * math.pi
        r = .0500 * np.sin(np.minimum(v / .62, 1) * math.pi / 2) + .0085 * smooth(.55, 1, v) * (1 + .55 * np.sin(a * 8))
        return r * np.sin(a), .1080 - .0080 * smooth(.25, .62, v) - .0200 * smooth(.58, 1, v), r * np.cos(a)
    cloth = sheet(cap, 26, 4, flip=True)
    cloth.UV = cloth.V[:, [0, 2]].copy()
    p.add(cloth, paint('CapCloth', 'white', 'linen', 'thin', back=.1), dye='terra', tone=.05)
    p.add(ring_of(.0505, .0945, .0022, 15, 3), 'Dyed', dye='F0DDB8', tone=0)
    p.add([tube([(0, .0945, .051), (s * .014, .1000, .058), (s * .019, .0915, .059), (0, .0940, .052)], .0020, 3, 1, False) for s in (-1, 1)], 'Dyed', dye='F0DDB8', tone=0)
    return p


def stone_in_egg_cup():
    """A pebble in an egg cup. It has been given a hat all the same."""
    p = Piece('egg_stone_01', foot=.08)
    p.reach = .04
    p.add(lathe([(0, .001), (.0300, .001), (.0320, .005), (.0170, .013), (.0120, .024), (.0200, .033), (.0335, .045), (.0365, .062), (.0340, .064), (.0300, .050)], 20, 2, .006, 3), 'Ceramic')
    p.add(lathe([(.0356, .0515), (.0368, .0548), (.0372, .0580)], 20, 1, .006, 3), 'Dyed', dye='blue_g', tone=0)
    p.add([turned(dab(.0030, (0, .0440, .0338), (0, -.3, 1), 5), i * 36) for i in range(10)], 'Dyed', dye='terra', tone=0, crease=0)
    stone = ball(.0330, 1.42, 14, 9, .06, 5)
    speck = noise3(stone.V * 260, 3)
    stone.C = stone.C * (1 - .22 * smooth(.25, .6, speck))[:, None]
    p.add(turned(stone, 20, at=(0, .084, 0)), 'Dyed', dye='B9B7A4', tone=.08)

    def hat(u, v):
        a = u * 2 * math.pi
        knit = .0011 * np.abs(np.cos(a * 9))
        r = .0268 * np.cos(v * math.pi / 2) ** .75 + knit * (1 - v)
        y = .1130 + .0290 * np.sin(v * math.pi / 2)
        return r * np.sin(a) + .010 * v ** 2, y, r * np.cos(a)
    p.add(sheet(hat, 28, 5, size=(.42, .09)), 'WoolKnit', dye='terra', tone=.03)
    brim = ring_of(.0272, .1135, .0048, 20, 5)
    p.add(brim.bent(lambda V: V + np.outer(V[:, 0], (0, .05, 0))), 'WoolKnit', dye='cream')
    p.add(turned(ball(.0100, 1, 9, 6, .16, 2), at=(.011, .1470, 0)), 'WoolKnit', dye='cream', tone=.08)
    return p


def paper_boat():
    """Folded out of yesterday's page, with yesterday still on it."""
    p = Piece('paper_boat_01', foot=.06)
    p.reach = .04
    page = paint('BoatPaper', 'FBF4E4', 'gouache', 'thin', back=.35)

    def side(s, v0=0.0, v1=1.0, out=0.0):
        def f(u, v):
            w, q = v0 + (v1 - v0) * v, 2 * u - 1
            x = q * (.052 + .050 * w)
            y = w * (.040 + .020 * np.abs(q) ** 1.6)
            return x, y, s * ((.004 + .030 * w ** .8 + out) * (1 - np.abs(q) ** 1.5) + out)
        return sheet(f, 12, 3, flip=s < 0)
    p.add([side(1), side(-1)], page, tone=.03)
    p.add([side(1, .46, 1.03, .0016), side(-1, .46, 1.03, .0016)], page, dye='F3E4C8', tone=.03)
    sail = lambda s: Part([(-.046, .030, s * .003), (.046, .030, s * .003), (.004, .100, 0), (0, .030, s * .012)], np.array([[0, 3, 2], [3, 1, 2]] if s > 0 else [[3, 0, 2], [1, 3, 2]]), None, None, np.array([0, 0, 0, 0]))
    p.add([sail(1), sail(-1)], page, tone=0, crease=.5)
    number = text('16', .0200)
    number.V = number.V @ rotation((0, 0, 9)).T + (.002, .058, 0)
    number.V[:, 2] = .0122 * (.100 - number.V[:, 1]) / .070 * (1 - np.abs(number.V[:, 0]) / .050) + .0008
    p.add(number, 'Dyed', dye='terra', tone=0, crease=0)
    band = side(1, .80, .90, .0024)
    p.add(band, 'Dyed', dye='terra', tone=0, crease=0)
    return p


def tin_can_phone():
    """Two tins and a string. One end stays on the desk; the other is yours."""
    p = Piece('tin_phone_01', foot=.08)
    p.reach = .05

    def can(at, rot, band, star_c):
        open_ = lathe([(0, .001), (.0330, .001), (.0350, .003), (.0335, .006), (.0335, .070), (.0352, .072), (.0345, .075), (.0318, .073), (.0318, .010), (0, .009)], 18, 1, .004, 3)
        p.add(open_, paint('TinPale', 'D9CDB2', 'gouache', spec=.35), at, rot, tone=.05)
        p.add(lathe([(.0341, .014), (.0341, .062)], 18, 1, .004, 3), 'Dyed', at, rot, dye=band)
        p.add(lathe([(.0345, .019), (.0345, .022)], 18, 1, .004, 3), 'Dyed', at, rot, dye='cream', tone=0)
        p.add(turned(star(.0130, .005), at=(0, .040, .0348)), 'Dyed', at, rot, dye=star_c, tone=0, crease=0)
    can((-.064, 0, -.006), (0, 12, 0), 'terra', 'butter')
    can((.040, .0350, -.006), (82, 28, 0), 'sage', 'cream')
    a = np.linspace(0, 15, 38)
    coil = np.stack([-.002 + (.020 + .0006 * a) * np.cos(a) * 1.2, .0022 + .0011 * a / 3, .046 + (.020 + .0006 * a) * np.sin(a) * .75], 1)
    ends = [(-.060, .010, -.006), (-.052, .074, -.002), (-.028, .079, .006), (-.021, .040, .018), (-.030, .0035, .040)]
    p.add(tube(np.concatenate([coil[::-1], [(.036, .004, .052), (.030, .020, -.018), (.026, .034, -.034)]]), .0017, 4, 1, False), 'Dyed', dye='F0DDB8', tone=.05)
    p.add(tube(ends, .0017, 4, 3, False), 'Dyed', dye='F0DDB8', tone=0)
    return p


def matchbox_bed():
    """A matchbox pulled open. The peanut has gone to bed."""
    p = Piece('matchbox_bed_01', foot=.06)
    p.reach = .04
    w, h, L, t = .092, .040, .120, .0024                # the box lies along x
    wall = [slab((L, t, w), (0, 0, 0)), slab((L, t, w), (0, h - t, 0))] + [slab((L, h, t), (0, 0, s * (w - t) / 2)) for s in (-1, 1)]
    p.add(wall, 'Dyed', at=(-.050, 0, 0), dye='5F8090', wear=.12)
    top = lambda w_, d_, y: Part([(-w_, y, -d_), (-w_, y, d_), (w_, y, d_), (w_, y, -d_)], np.array([[0, 1, 2, 3]])).moved((-.050, h, 0))
    p.add(top(L * .44, w * .40, .0006), 'Dyed', dye='E9C56C', tone=0, crease=0), p.add(top(L * .40, w * .35, .0009), 'Dyed', dye='F6E7C4', tone=0, crease=0)
    p.add(turned(mark5(.0270, (0, 0, 0)), yaw=-90, pitch=90, at=(-.050, h + .0012, 0)), 'Dyed', dye='terra', tone=0, crease=0)
    p.add(slab((L * .94, h * .60, .0007), (-.050, h * .20, w / 2 + .0003)), 'Dyed', dye='7A4A52', tone=.08, crease=0)
    tray = [slab((L, .0016, w - .008), (0, .0030, 0)), slab((.0020, h * .66, w - .008), (L / 2, .0030, 0))]
    tray += [slab((L, h * .66, .0020), (0, .0030, s * (w - .010) / 2)) for s in (-1, 1)]
    p.add(tray, 'Dyed', at=(.058, 0, 0), dye='E6CFA2')
    p.add(cushion(.040, .024, .070, .5, 6), 'DyedCloth', at=(.092, .0048, 0), dye='FBF3E2')
    p.add(turned(peanut(.082, .0215, 10, 9, 2), -5, at=(.068, .0330, 0)), 'PeanutShell', tone=.05, wear=0)

    def quilt(u, v):
        x, q = .006 + .054 * u, (v - .5) * 2
        return x, .0120 + .0440 * np.maximum(1 - np.abs(q) ** 2.6, 0) ** .6 + .0015 * np.sin(u * 16 + v * 5), q * (w / 2 - .0075)
    q = sheet(quilt, 6, 12, size=(.06, .07), flip=True)
    k = cell_value(q.V[:, 0] / .0180 + .3, q.UV[:, 1] / .0175, 4)
    q.C = q.C * np.array([rgb(c) for c in ('pink', 'cream', 'terra', 'sage_l', 'butter')])[(k * 4.99).astype(int)]
    p.add(q, 'Quilt', tone=.02, wear=0)
    t = np.linspace(-.96, .96, 9)
    p.add(tube(np.stack([.0605 + 0 * t, .0130 + .0450 * np.maximum(1 - np.abs(t) ** 2.6, 0) ** .6, t * (w / 2 - .008)], 1), .0048, 6, 1), 'DyedCloth', dye='FBF3E2')
    p.add(tube([(.0300, .0026, .066), (.0900, .0026, .076)], .0024, 4, 1), 'Dyed', dye='E6CFA2')      # one match, in case
    p.add(turned(ball(.0044, 1.3, 6, 5), roll=80, at=(.0910, .0040, .0762)), 'Dyed', dye='terra', tone=0)
    return facing(p, 38)


def front_desk():
    """A page to sign, a stamp and a bell. Name, business, stamp; crooked ones don't count."""
    p = Piece('front_desk_01', foot=.05)
    p.reach = .05
    p.add(box((.130, .0075, .150), .003, uneven=.0006), 'Dyed', at=(-.042, 0, .004), dye='8A4A3F', wear=.15)
    page = sheet(lambda u, v: (-.042 + (u - .5) * .112, .0082 + .0060 * smooth(.72, 1, u) * smooth(.6, 1, v), .008 + (v - .5) * .128), 5, 5, thick=.0007, size=(.1, .1), flip=True)
    p.add(page, 'Dyed', dye='FBF2DE', tone=.02, crease=.3)
    p.add(box((.044, .0060, .0140), .002, uneven=0), 'Brass', at=(-.042, .0080, -.0600), tone=0)
    flat = lambda q, x, y, z: Part(np.stack([x + q.V[:, 0], y + q.V[:, 2], z - q.V[:, 1]], 1), q.F)
    rule = lambda z: Part([(-.090, .0090, z), (-.090, .0090, z + .0012), (-.006, .0090, z + .0012), (-.006, .0090, z)], np.array([[0, 1, 2, 3]]))
    p.add([rule(-.032 + .024 * i) for i in range(4)], 'Dyed', dye='A9BCC2', tone=0, crease=0)
    for x, z, a in ((-.070, -.038, 14), (-.040, -.016, -24), (-.074, .010, 8), (-.034, .032, -38)):
        p.add([flat(q, x, .0096, z) for q in footprint(.0260, 90 + a, (0, 0))], 'Dyed', dye='terra', tone=0, crease=0)
    for part, _ in p.cur['parts']:                      # it leans on a foot, so that visitors can read it
        part.moved((0, .0300, 0), (24, 0, 0))
    p.add(box((.070, .0660, .0070), .002, uneven=.0005), 'WoodDark', at=(-.042, 0, -.0700), rot=(-14, 0, 0))
    bell = (.082, 0, -.030)
    p.add(lathe([(.0430, .0), (.0445, .005), (.0400, .0110)], 18, 1, 0), 'WoodDark', bell)
    p.add(lathe([(.0400, .0125), (.0400, .0170), (.0330, .0340), (.0170, .0455), (0, .0480)], 20, 2, 0), 'Brass', bell, tone=.03)
    p.node('Knob', bell)
    p.add(lathe([(.0042, .0460), (.0042, .0560), (.0085, .0575), (.0075, .0630), (0, .0645)], 9, 1, 0), 'Brass', bell, tone=0)
    p.node('front_desk_01_mesh')
    stamp = (.058, 0, .056)
    p.add(box((.050, .0120, .036), .003, uneven=.0004), 'WoodDark', stamp, rot=(0, 18, 0))
    p.add(lathe([(.0090, .0115), (.0066, .0200), (.0060, .0280), (.0120, .0420), (.0108, .0540), (0, .0580)], 12, 2, .01), 'Dyed', stamp, dye='terra')
    return p


def paper_fish():
    """A goldfish that doesn't mind a dry bowl."""
    p = Piece('paper_fish_01', foot=.04)
    p.reach = .05
    c, r = .068, .072
    a = np.linspace(-1.16, .92, 11)
    p.add(lathe(np.concatenate([[(0, c + r * math.sin(-1.16))], np.stack([r * np.cos(a), c + r * np.sin(a)], 1), [(r * math.cos(.92) + .004, c + r * math.sin(.92) + .003)]]), 22, 1, .004, 2), 'ClearGlass', tone=0, crease=0)
    top = c + r * math.sin(.92) + .003
    glint(p, lambda h, a: np.sqrt(np.maximum(r * r - (h - c) ** 2, 1e-6)) + .0006, -48, .064, .050, 6)
    p.add(ring_of(r * math.cos(.92) + .004, top, .0024, 22, 4), 'Dyed', dye='C6DDE0', tone=0, crease=0)
    p.add(ring_of(r * math.cos(1.16), c - r * math.sin(1.16) + .001, .0022, 16, 3), 'Dyed', dye='C6DDE0', tone=0, crease=0)
    for i in range(12):
        a = i * 2.4
        q = .034 * ((i + .5) / 12) ** .5
        p.add(turned(ball(.0085, .62, 6, 4, .15, i), at=(q * math.sin(a), .0085, q * math.cos(a))), 'Dyed', dye=('oat', 'blue_l', 'cream', 'sage_l', 'pink')[i % 5], crease=.5)
    weed = [turned(leaf(.062 - .008 * i, .0110, .05, .1, n=4, twist=1.2), i * 100, 80, (-.026 + .005 * i, .008, -.014 + .006 * i)) for i in range(3)]
    p.add(weed, 'LeafPaper', dye='sage')
    p.add(tube([(-.062, top + .002, .004), (0, top + .0045, .006), (.066, top + .003, .010)], .0026, 5, 1), 'Dyed', dye='honey')
    p.node('Fish', (.002, top + .004, .006))
    p.add(tube([(.002, top + .004, .006), (.002, .088, .006)], .0006, 3, 1, False), 'Dyed', dye='cream', tone=0, crease=0)
    fold = paint('FishPaper', 'F0915A', 'gouache', 'thin', back=.45)
    body = ball(1, 1, 8, 6).bent(lambda V: V * (.031, .0180, .0085))
    body.sid = np.arange(len(body.V))                   # folded, so every face is flat
    at = (.002, .072, .006)
    p.add(body, fold, at, (0, -14, 4), tone=.05, crease=.3)
    fins = [flat_leaf(.040, .030, 150, (-.026, 0), 3, 1.3), flat_leaf(.036, .026, 205, (-.026, 0), 3, 1.3), flat_leaf(.026, .018, 118, (.006, .014), 3), flat_leaf(.018, .012, 240, (.004, -.013), 3)]
    p.add(fins, fold, at, (0, -14, 4), dye='F7B27C', tone=.05, crease=.2)
    p.add([dab(.0034, (.019, .0035, s * .0073), (0, 0, s), 7) for s in (-1, 1)], 'Ink', at, (0, -14, 4), tone=0, crease=0)
    return p
