"""Larger things for desk and sill: what one saves for."""
from kit import *
from keepsakes import glint
from marks import *
from small import *


def thermos():
    """It fell once. The dent is on the outside only."""
    p = Piece('thermos_01', foot=.08)
    p.reach = .05
    way = np.array([.86, 0, .51])                       # where it landed
    hit = lambda V: np.exp(-((V @ np.array([-.51, 0, .86])) / .024) ** 2 - ((V[:, 1] - .080) / .021) ** 2) * (V @ way > 0)
    dent = lambda V: V - .0200 * hit(V)[:, None] * way

    def part(prof, mat, k=1, **o):
        q = lathe(prof, 22, k, .003, 4)
        q.C = q.C * (1 - .38 * smooth(.12, .75, hit(q.V)) + .10 * smooth(.02, .10, hit(q.V)) * smooth(.22, .10, hit(q.V)))[:, None]
        q.bent(dent)
        p.add(q, mat, **o)
    sage = paint('ThermosGreen', '7E9C86', 'gouache', spec=.3)
    part([(0, .001), (.0400, .001), (.0425, .004), (.0425, .016)], paint('ThermosSteel', 'CDC4B0', 'gouache', spec=.45), tone=.03)
    part([(.0420, .016), (.0430, .018), (.0430, .050), (.0430, .062), (.0430, .071), (.0430, .080), (.0430, .089), (.0430, .098), (.0430, .112)], sage, tone=.04)
    part([(.0432, .112), (.0432, .126)], 'Dyed', dye='cream', tone=0)
    part([(.0432, .126), (.0432, .131)], 'Dyed', dye='terra', tone=0)
    part([(.0430, .131), (.0430, .150), (.0400, .162), (.0330, .169), (.0325, .172)], sage, 2, tone=.04)
    part([(.0345, .171), (.0345, .176)], 'ThermosSteel', tone=0)
    p.add(lathe([(.0335, .176), (.0350, .180), (.0335, .212), (.0300, .219), (0, .220)], 20, 1, .003, 4), 'Dyed', dye='F3E3C2', wear=.1)
    p.add(tube([(-.0330, .208, 0), (-.0500, .206, 0), (-.0505, .190, 0), (-.0345, .184, 0)], .0040, 6, 3), 'Dyed', dye='F3E3C2')
    p.add(tube([(-.0425, .150, 0), (-.0640, .146, 0), (-.0650, .070, 0), (-.0425, .036, 0)], [.0052, .0058, .0058, .0050], 6, 2, True, .55), 'Dyed', dye='honey')
    p.add([ring_of(.0434, y, .0022, 20, 3) for y in (.150, .036)], 'Brass', tone=0)
    star_ = mark5(.0120, (0, 0, 0), roll=-14)
    scratch = [turned(pane(.0140, .0010), 42 + a, roll=r, at=np.array([.0370, y, .0240]) + (0, 0, 0)) for a, r, y in ((0, 24, .1050), (4, 18, .0535))]
    p.add(scratch, 'Dyed', dye='DCCFB2', tone=0, crease=0)
    p.add(wrap(star_, lambda h, a: .0432 + 0 * h, -24, .088, .0004), 'Dyed', dye='butter', tone=0, crease=0)
    return p


def lighthouse():
    """A candle lives upstairs."""
    p = Piece('lighthouse_01', foot=.08)
    p.reach = .05
    rock = ball(.062, .42, 12, 7, .22, 6)
    rock.V[:, 1] = np.maximum(rock.V[:, 1], -.004)
    p.add(turned(rock, at=(0, .005, 0)), 'Dyed', dye='8FA0A6', tone=.10)
    p.add([turned(ball(r, .6, 6, 4, .2, i), at=(x, .004, z)) for i, (x, z, r) in enumerate(((.062, .020, .012), (-.056, .034, .010), (.034, .052, .009)))], 'Dyed', dye='9FAFB2', tone=.08)
    rad = lambda y: .0385 - .0125 * smooth(.02, .175, y) ** .8
    for i in range(5):
        y0, y1 = .022 + .0285 * i, .022 + .0285 * (i + 1)
        p.add(lathe([(rad(y0), y0), (rad((y0 + y1) / 2), (y0 + y1) / 2), (rad(y1), y1)], 20, 1, .008, 3), 'Dyed', dye='F7EAD2' if i % 2 else 'C8634C', tone=.05)
    p.add(lathe([(.0250, .163), (.0340, .1660), (.0345, .1700), (.0240, .1710)], 18, 1, .004, 3), 'WoodDark')
    p.add(ring_of(.0322, .1830, .0012, 14, 3), 'Dyed', dye='walnut', tone=0)
    p.add([tube([(.0322 * math.sin(a), .170, .0322 * math.cos(a)), (.0322 * math.sin(a), .183, .0322 * math.cos(a))], .0010, 3, 1, False) for a in np.arange(7) * .8976], 'Dyed', dye='walnut', tone=0)
    p.add(lathe([(.0150, .171), (.0150, .1870), (.0128, .1885), (0, .1880)], 10, 1, .03, 2), paint('Wax', 'white', 'gouache', 'thin', back=.3), dye='cream')
    flame = lathe([(0, 0), (.0050, .005), (.0062, .011), (.0036, .020), (0, .030)], 8, 2, 0)
    p.node('Flame', (0, .1885, 0))
    p.add(turned(flame, at=(0, .1885, 0)), 'Bulb', tone=0, crease=0)
    p.node('lighthouse_01_mesh')
    p.add([tube([(.0235 * math.sin(a), .171, .0235 * math.cos(a)), (.0235 * math.sin(a), .222, .0235 * math.cos(a))], .0013, 4, 1, False) for a in np.arange(6) * 1.0472 + .5], 'Brass', tone=0)
    p.add(lathe([(.0300, .2200), (.0310, .2230), (.0180, .2400), (.0060, .2500), (0, .2510)], 18, 2, .006), 'Dyed', dye='5F7485')
    p.add(turned(ball(.0048, 1, 8, 5), at=(0, .2550, 0)), 'Brass', tone=0)
    door = Part([(-.0085, 0, 0), (.0085, 0, 0), (.0085, .018, 0), (.0050, .0245, 0), (0, .0265, 0), (-.0050, .0245, 0), (-.0085, .018, 0)], np.array([[0, 1, 2], [0, 2, 3], [0, 3, 4], [0, 4, 5], [0, 5, 6]]))
    tower = lambda h, a: rad(np.maximum(h, 0)) * (1 + 0 * a)
    p.add(wrap(door, tower, 12, .0235, .0008), 'Dyed', dye='4F6675', tone=0, crease=0)
    for a, y in ((12, .088), (-40, .120), (30, .139)):
        p.add(wrap(dab(.0060, (0, 0, 0), (0, 0, 1), 8, .05, 1.3), tower, a, y, .0008), paint('GlobeWindow', 'FFD98A', None, 'glow', power=1.25), tone=0, crease=0)
    return p


def yarn_basket():
    """Half of it is knitted. The other half is still wool."""
    p = Piece('yarn_basket_01', foot=.12)
    p.reach = .06
    th = np.linspace(math.pi, 3 * math.pi, 19)
    rows = []
    for i in range(4):
        r = .064 + .013 * (i / 3) ** .7 + .0034 * np.sin(th * 5 + math.pi * (i % 2))
        q = tube(np.stack([r * 1.1 * np.sin(th), .009 + .0165 * i + 0 * th, r * np.cos(th)], 1), .0098, 3, 1, False)
        q.C = q.C * (1 - .10 * (i % 2))
        rows.append(q)
    p.add(rows, 'Dyed', dye='D2AE79', tone=.08)
    p.add(lathe([(.060, .012), (.070, .050)], 10, 1, 0), 'Dyed', dye='A98A5E')

    def wool(c, r, tint, turn):
        b = ball(1, 1, *((12, 8) if r > .02 else (9, 6)))
        u = b.V @ rotation(turn)
        band = np.sin(np.arctan2(u[:, 0], u[:, 2]) * 2 + u[:, 1] * 13)
        b.V = b.V * (r * (1 + .018 * band))[:, None]
        b.C = b.C * (1 - .20 * (band < 0))[:, None]
        q = [turned(b, at=c)]
        for k in range(1 if r < .0335 else 2):          # the last turns lie on top
            t = np.linspace(0, 2 * math.pi, 11)
            loop = np.stack([np.cos(t) * r * 1.03, (.24 * k - .12) * r + 0 * t, np.sin(t) * r * 1.03], 1) @ rotation((turn[0] + 55, turn[1], turn[2] + 25)).T
            q.append(tube(loop + np.asarray(c), .0022, 3, 1, False))
        p.add(q, 'Dyed', dye=tint, tone=.03, crease=.8)
    wool((-.030, .082, .010), .034, 'terra', (20, 0, 30))
    wool((.034, .076, .022), .030, 'butter', (60, 20, 0))
    wool((.010, .086, -.032), .033, '86A0AE', (-20, 50, 10))
    wool((.118, .0190, .052), .0190, 'pink', (10, 0, 70))
    p.add(tube([(.100, .018, .056), (.080, .0030, .075), (.040, .0025, .088), (.010, .0025, .080), (-.020, .0028, .094)], .0020, 3, 3, False), 'Dyed', dye='pink', tone=0)
    for a, b in (((-.052, .070, -.020), (.020, .176, -.052)), ((.052, .070, -.034), (-.026, .182, -.040))):
        p.add(tube([a, b], .0026, 4, 1), 'Dyed', dye='honey'), p.add(turned(ball(.0062, 1, 6, 4), at=b), 'Dyed', dye='plum', tone=0)

    def scarf(u, v):                                    # over the rim and down the front
        t = v * .120
        x = -.046 + .050 * (u - .5) + .004 * np.sin(t * 40)
        z = .036 + np.minimum(t, .040) + .006 * smooth(.04, .06, t)
        return x, .095 - .016 * smooth(0, .05, t) - np.maximum(t - .046, 0) * .98, z + .0012 * np.sin(u * 22)
    s = sheet(scarf, 2, 11, thick=.004, size=(.11, .24), flip=True)
    s.C = s.C * np.where((np.floor(s.UV[:, 1] / .0343) % 2 > 0)[:, None], rgb('cream') / rgb('white'), rgb('terra') / rgb('white'))
    p.add(s, 'WoolKnit', tone=.02, wear=0)
    return p


def pull_duck():
    """It quacks when pulled. The crow says they have never met."""
    p = Piece('pull_duck_01', foot=.06)
    p.reach = .05
    body = [(-.072, .074), (-.082, .092), (-.066, .094), (-.040, .086), (-.008, .086), (.012, .094), (.018, .112), (.012, .130), (.022, .150), (.042, .156), (.060, .147), (.066, .132),
            (.062, .120), (.050, .108), (.056, .090), (.052, .066), (.030, .048), (-.006, .042), (-.044, .046), (-.064, .058)]
    p.add(cutout(body, .034, .0050, 3), 'Dyed', dye='F4E3BC', tone=.05, wear=.13)
    p.add(cutout([(.060, .139), (.078, .1365), (.088, .130), (.078, .1250), (.062, .1255)], .020, .0035, 2), 'Dyed', dye='D98243', wear=.1)
    for s in (-1, 1):
        wing = cutout([(-.052, .084), (-.030, .082), (.004, .080), (.016, .070), (.006, .058), (-.020, .054), (-.044, .064)], .007, .0022, 2)
        p.add(wing, 'Dyed', at=(0, 0, s * .0200), dye='7F97A6', tone=.04, wear=.12)
        p.add([dab(.0030, (x, .0700, s * .0238), (0, 0, s), 6) for x in (-.030, -.014, .002)], 'Dyed', dye='cream', tone=0, crease=0)
        p.add(dab(.0042, (.042, .139, s * .0173), (0, 0, s), 9), 'Ink', tone=0, crease=0)
        p.add(dab(.0070, (.050, .1235, s * .0173), (0, 0, s), 9), 'Dyed', dye='E7A08A', tone=0, crease=0)
    p.add(box((.130, .012, .044), .0040, (2, 1, 1), uneven=.0006), 'Dyed', at=(-.008, .0270, 0), dye='C06A50', wear=.12)
    p.add(tube([(-.008, .034, 0), (-.008, .048, 0)], .0060, 7, 1), 'Wood', tone=0)
    for x in (-.052, .036):
        p.add(tube([(x, .021, -.030), (x, .021, .030)], .0028, 5, 1), 'Wood', tone=0)
        for s in (-1, 1):
            w = lathe([(.0205, -.0045), (.0215, .0020), (.0200, .0045), (0, .0045)], 16, 1, .006, 2)
            p.add(turned(w, pitch=-90 * s, at=(x, .0215, s * .0285)), 'Dyed', dye='E9C873', tone=.05, wear=.1)
            p.add(dab(.0050, (x, .0215, s * .0332), (0, 0, s), 7), 'Dyed', dye='terra', tone=0, crease=0)
    p.add(tube([(.056, .032, 0), (.080, .020, .004), (.104, .0028, .020), (.116, .0024, .048), (.096, .0024, .064), (.066, .0024, .060)], .0016, 4, 4, False), 'Dyed', dye='cream', tone=0)
    p.add(turned(ball(.0080, 1, 9, 6), at=(.062, .0075, .060)), 'Dyed', dye='terra')
    return p


def cake():
    """One slice is gone. So far nobody has come to register it."""
    p = Piece('cake_stand_01', foot=.04)
    p.reach = .05
    p.add(lathe([(0, .001), (.0400, .001), (.0425, .004), (.0200, .012), (.0125, .026), (.0160, .040), (.0780, .0460), (.0870, .0520), (.0850, .0545), (.0740, .0500), (0, .0495)], 22, 1, .004, 2), paint('CakeStand', '9DB7A2', 'gouache', spec=.5))
    cut0, cut1 = math.radians(8), math.radians(58)       # the missing slice, right of the front
    y0, r = .0497, .0640

    def round_(prof, mat, seg=22, **o):
        P = np.array(prof)
        ang = np.linspace(cut1, cut0 + 2 * math.pi, seg + 1)
        V = np.stack([P[:, :1] * np.sin(ang), P[:, 1:] + 0 * ang, P[:, :1] * np.cos(ang)], 2).reshape(-1, 3)
        F = grid_faces(seg, len(P) - 1)
        p.add(Part(V, tidy(V, F), V[:, [0, 1]].copy()), mat, **o)
    layers = ((0, .017, 'EBC68A'), (.017, .0215, 'C4574E'), (.0215, .038, 'EBC68A'), (.038, .0430, 'FFF6E6'))
    round_([(r, y0), (r, y0 + .020), (r + .0008, y0 + .034)], 'Dyed', dye='E3B779', tone=.08)
    for a in (cut0, cut1):
        for b, t, c in layers:
            q = Part([(.002, b, 0), (r * (1.0 if c != 'FFF6E6' else 1.03), b, 0), (r * (1.0 if c != 'FFF6E6' else 1.03), t, 0), (.002, t, 0)], np.array([[0, 1, 2, 3]]))
            q.V = np.stack([q.V[:, 0] * math.sin(a), q.V[:, 1] + y0, q.V[:, 0] * math.cos(a)], 1)
            if a == cut1:
                q.F = [f[:, ::-1] for f in q.F]
            q.F = [f[:, ::-1] for f in q.F]
            p.add(q, 'Dyed', dye=c, tone=.06, crease=.4)

    def icing(u, v):
        a = cut1 + (2 * math.pi - cut1 + cut0) * u
        drip = .010 + .0075 * np.sin(a * 7 + 1) + .0045 * np.sin(a * 13)
        k = smooth(.62, 1, v)
        rr = (r + .0030) * np.sin(np.minimum(v / .62, 1) * math.pi / 2) ** .9
        return rr * np.sin(a), y0 + .0430 + .0022 * np.cos(np.minimum(v / .62, 1) * 1.3) - .0030 * smooth(.40, .62, v) - k * drip, rr * np.cos(a)
    p.add(sheet(icing, 38, 6, size=(.4, .08), flip=True), paint('Icing', 'F4B9AE', 'gouache', spec=.25), tone=.03, crease=.5)
    for i in range(8):
        a = cut1 + .30 + i * .700
        at = np.array([.0460 * math.sin(a), y0 + .0445, .0460 * math.cos(a)])
        p.add(lathe([(.0098, 0), (.0090, .0050), (0, .0115)], 7, 1, .08, i), 'Dyed', at, dye='FFF8EA', crease=.5)
        if i % 2 == 0:
            p.add(turned(ball(.0070, 1, 7, 5), at=at + (0, .0145, 0)), 'DarkRed', tone=0)
            p.add(tube([at + (0, .020, 0), at + (.003, .030, .001), at + (.008, .034, .002)], .0008, 3, 2, False), 'Vine', tone=0)
    p.add([turned(ball(.0022, .7, 5, 3), at=(x, .0515, z)) for x, z in ((.038, .052), (.046, .044), (.030, .060), (.058, .040))], 'Dyed', dye='E3B779', tone=0)
    return p


def spyglass():
    """It looks at the red roof. The red roof looks back."""
    p = Piece('spyglass_01', foot=.06)
    p.reach = .05
    hub = np.array([0, .128, 0])
    for a in (25, 145, 265):
        d = np.array([math.sin(math.radians(a)), 0, math.cos(math.radians(a))])
        p.add(tube([hub + d * .008 - (0, .010, 0), d * .040 + (0, .070, 0), d * .068 + (0, .003, 0)], [.0058, .0052, .0040], 6, 1), 'Wood', tone=.04)
        p.add(turned(ball(.0052, .7, 7, 4), at=d * .068 + (0, .0036, 0)), 'Brass', tone=0)
    p.add(ring_of(.0290, .070, .0016, 12, 4), 'Brass', tone=0)
    p.add(lathe([(.0090, .112), (.0125, .116), (.0125, .126), (.0070, .132), (.0070, .142)], 12, 1, 0), 'Brass', tone=0)
    aim = lambda q: turned(q, yaw=152, pitch=10, at=hub + (0, .030, 0))

    def pipe(prof, mat, seg=16, **o):
        q = lathe(prof, seg, 1, 0)
        q.V = np.stack([q.V[:, 0], -q.V[:, 2], q.V[:, 1]], 1)
        p.add(aim(q), mat, **o)
    pipe([(.0235, .030), (.0250, .032), (.0250, .096), (.0235, .098)], 'Dyed', dye='7A4A38', tone=.06)
    pipe([(.0250, .092), (.0285, .095), (.0295, .110), (.0265, .112), (.0235, .104)], 'Brass', tone=.02)
    pipe([(.0235, .104), (.012, .1055), (0, .106)], 'Dyed', dye='BFD8E0', tone=0, crease=.3)
    pipe([(.0258, .026), (.0258, .036)], 'Brass', tone=0)
    pipe([(.0195, -.030), (.0195, .030), (.0240, .030)], 'Brass', tone=.02)
    pipe([(.0212, -.034), (.0212, -.024)], 'Dyed', dye='E9C77E', tone=0)
    pipe([(.0150, -.078), (.0150, -.030), (.0195, -.030)], 'Brass', tone=.02)
    pipe([(0, -.094), (.0110, -.094), (.0195, -.092), (.0170, -.082), (.0150, -.078)], 'Dyed', dye='4B4148', tone=0)
    return p


def cloud_cloche():
    """Moss under a glass dome, with weather of its own."""
    p = Piece('cloud_cloche_01', foot=.05)
    p.reach = .05
    p.add(lathe([(0, .0), (.0820, .0), (.0860, .004), (.0860, .011), (.0800, .0165), (0, .0165)], 22, 1, .004, 2), 'Wood', tone=.05)
    hill = lambda u, v: ((.064 * v) * np.sin(u * 2 * math.pi), .0165 + .030 * (1 - v ** 2.2) * (1 + .22 * np.sin(u * 6.283 * 2 + 1) * v) + .003 * np.sin(u * 6.283 * 7) * np.sin(v * 6), (.064 * v) * np.cos(u * 2 * math.pi))
    s = sheet(hill, 15, 5, size=(.3, .08), flip=True)
    k = .5 + .5 * noise3(s.V * 60, 2)
    p.add(shade(s, '6C8A4E', 'A7BE6E', k), 'Dyed', tone=.04, crease=.5)
    p.add([turned(ball(.0110, .6, 7, 4, .2, i), at=(x, y, z)) for i, (x, y, z) in enumerate(((.030, .036, .032), (-.040, .030, .022), (.044, .026, -.010)))], 'Dyed', dye='C9BFA6', tone=.08)
    for x, z, y, h, r in ((-.012, .034, .036, .015, .0095), (.002, .040, .032, .009, .0065)):
        p.add(lathe([(r * .32, 0), (r * .26, h)], 6, 1, 0), 'Dyed', at=(x, y, z), dye='cream', tone=0)
        p.add(lathe([(r, 0), (r * .92, r * .45), (r * .4, r * .8), (0, r * .88)], 10, 1, .02), 'Dyed', at=(x, y + h, z), dye='terra')
    fern = [turned(leaf(.040, .013, .55, .2, n=2), a, 62, (.014, .040, -.012)) for a in (20, 95, 170, 245, 320)]
    p.add(fern, 'LeafLight')
    p.node('Cloud', (0, .170, 0))
    puffs = [(0, .118, .004, .0245), (-.024, .113, .002, .0175), (.025, .114, .004, .0185), (.010, .126, -.004, .0180)]
    cloud = [turned(ball(r, .86, 8, 5), at=(x, y, z)) for x, y, z, r in puffs]
    p.add(cloud, 'Cotton', tone=.02, wear=0, crease=.6)
    p.add([tube([(x, .100, z), (x, .100 - L, z)], .0007, 3, 1, False) for x, z, L in ((-.022, .010, .020), (-.010, .018, .030), (.004, .012, .022), (.016, .014, .032), (.028, .008, .018))], 'Dyed', dye='9DBBC8', tone=0, crease=0)
    p.add([bead(.0024, (x, .100 - L, z), 1.5) for x, z, L in ((-.022, .010, .020), (-.010, .018, .030), (.004, .012, .022), (.016, .014, .032), (.028, .008, .018))], 'Dyed', dye='8FB3C4', tone=0, crease=0)
    p.add(tube([(0, .140, 0), (0, .170, 0)], .0005, 3, 1, False), 'Dyed', dye='cream', tone=0, crease=0)
    p.node('cloud_cloche_01_mesh')
    p.add(lathe([(.0740, .0165), (.0745, .100), (.0680, .138), (.0460, .163), (.0160, .174), (0, .175)], 18, 2, 0), 'ClearGlass', tone=0, crease=0)
    p.add(ring_of(.0742, .0180, .0022, 20, 3), 'Dyed', dye='BFD6D8', tone=0, crease=0)
    glint(p, lambda h, a: np.interp(h, [.0165, .100, .138, .163], [.0744, .0749, .0684, .0464]), -50, .050, .074, 0, .12)
    p.add(lathe([(.0050, .174), (.0045, .180), (.0095, .188), (0, .1990)], 9, 1, 0), 'Dyed', dye='BFD6D8', tone=0)
    return p


def glass_drops():
    """Whoever the light falls through becomes coloured."""
    p = Piece('glass_drops_01', foot=.04)
    p.reach = .04
    p.add(lathe([(0, 0), (.0400, 0), (.0430, .004), (.0400, .012), (0, .014)], 18, 1, .03, 3), 'Wood', tone=.06)
    wire = [(.004, .012, 0), (.012, .100, 0), (.008, .190, 0), (-.030, .246, 0), (-.088, .236, 0), (-.118, .206, 0)]
    line = rounded(np.array(wire, float), 5)
    p.add(tube(line, .0030, 6, 1), 'Brass', tone=.03)
    p.add(turned(ball(.0050, 1, 7, 5), at=wire[-1]), 'Brass', tone=0)
    glass = paint('DropGlass', 'white', None, 'glass', power=.66)
    p.node('Drops', (-.060, .240, 0))
    for k, L, r, c in ((11, .060, .0130, 'D9AE5A'), (14, .092, .0155, 'BC6A55'), (17, .060, .0125, '86A377'), (20, .098, .0165, '6E96B2'), (24, .050, .0130, 'D3A0A0')):
        top = line[k]
        low = top - (0, L, 0)
        p.add(tube([top, low + (0, r * 2.0, 0)], .0006, 3, 1, False), 'Dyed', dye='cream', tone=0, crease=0)
        p.add(turned(ball(r * .26, 1, 6, 4), at=low + (0, r * 1.85, 0)), 'Brass', tone=0)
        drop = lathe([(0, -1.0), (.62, -.80), (1.0, -.10), (.74, .62), (.28, 1.30), (0, 1.70)], 11, 1, 0)
        drop.C = drop.C * (.80 + .20 * smooth(-1, 1, drop.V[:, 1]))[:, None]
        p.add(turned(drop, at=low, scale=r), glass, dye=c, tone=0, crease=0)
        p.add(turned(flat_leaf(r * .9, r * .26, 78), at=low + (-r * .42, -r * .35, r * .94)), 'Glint', tone=0, wear=0, crease=0)
    return facing(p, 0, 1.22)


def snail_bookends():
    """The books fall over very slowly."""
    p = Piece('snail_bookends_01', foot=.08)
    p.reach = .05
    clay = paint('SnailClay', 'E3C396', 'gouache', spec=.3)
    x = -.044
    for w, h, d, c, band in ((.022, .118, .086, '7F97A6', 'F2E2BE'), (.017, .104, .080, 'C8634C', 'E9C56C'), (.026, .126, .090, '7E9A76', 'F2E2BE'), (.019, .110, .082, 'E3B45C', 'C8634C')):
        p.add(box((w, h, d), .0030, uneven=.0005, seed=int(w * 9999)), 'Dyed', at=(x + w / 2, .004, 0), dye=c, wear=.14)
        p.add([pane(w * .96, .0060, (x + w / 2, h * k, d / 2 + .0008)) for k in (.20, .78)], 'Dyed', dye=band, tone=0, crease=0)
        x += w + .0004
    foot = tube([(.040, .012, 0), (.074, .012, 0), (.098, .020, 0), (.112, .048, 0), (.116, .078, 0)], [.0165, .0180, .0190, .0160, .0160], 10, 2, False)
    foot.V[:, 1] = np.maximum(foot.V[:, 1], .0005)
    p.add([foot, turned(ball(.0195, .92, 11, 7), at=(.1175, .0840, 0))], clay, tone=.05)
    for s in (-1, 1):
        horn = np.array([(.117, .096, s * .006), (.122, .116, s * .011), (.128, .129, s * .014)])
        p.add(tube(horn, [.0034, .0026, .0026], 5, 1), clay, tone=0)
        p.add(turned(ball(.0050, 1, 7, 5), at=horn[-1]), 'Ink', tone=0, crease=0)
        p.add(dab(.0050, (.1230, .0790, s * .0183), (.3, -.1, s), 7), 'Dyed', dye='E59C84', tone=0, crease=0)
    tail = tube([(-.040, .010, 0), (-.090, .010, 0), (-.140, .007, 0), (-.172, .003, 0)], [.0160, .0170, .0100, .0030], 9, 2)
    tail.V[:, 1] = np.maximum(tail.V[:, 1], .0005)
    p.add(tail, clay, tone=.05)
    c = np.array([-.098, .062, 0])
    shell = ball(.052, 1, 18, 9)
    shell.V[:, 2] *= .62
    p.add(turned(shell, at=c), 'Dyed', dye='C8745A', tone=.06)
    t = np.linspace(0, 1, 25)
    for s in (-1, 1):
        a, r = t * 15 + .6, .046 * (1 - t * .93)
        z = .052 * .62 * np.sqrt(np.maximum(1 - (r / .052) ** 2, 0))
        p.add(tube(np.stack([c[0] + r * np.cos(a), c[1] + r * np.sin(a), s * (z + .0006)], 1), .0032 * (1 - .45 * t), 3, 1, False), 'Dyed', dye='F0D49A', tone=0, crease=0)
    return p
