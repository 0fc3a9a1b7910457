"""The few things that one saves for, and what they carry."""
from kit import *
from keepsakes import button
from marks import *
from planter import peanut
from tea import footprint
from small import *


def rocking_chair():
    """A chair for guests. The button keeps it warm."""
    p = Piece('guest_chair_01', foot=.10)
    p.reach = .06
    wood = dict(dye='6F8C9B', wear=.16, tone=.05)
    for s in (-1, 1):
        t = np.linspace(-1, 1, 9)
        p.add(tube(np.stack([s * .060 + 0 * t, .008 + .030 * t ** 2 + .010 * (t < 0) * t ** 4, t * .105 - .008], 1), .0066, 6, 1, True, .8), 'Dyed', **wood)
        p.add(tube([(s * .060, .014, .052), (s * .062, .082, .056), (s * .064, .140, .058)], [.0062, .0072, .0058], 6, 2), 'Dyed', **wood)
        p.add(tube([(s * .058, .014, -.058), (s * .058, .090, -.058), (s * .056, .170, -.072), (s * .053, .245, -.094)], [.0062, .0070, .0064, .0056], 6, 2), 'Dyed', **wood)
        p.add(turned(ball(.0080, 1, 7, 5), at=(s * .053, .250, -.095)), 'Dyed', **wood)
        p.add(tube([(s * .055, .150, -.066), (s * .066, .146, 0), (s * .066, .142, .066)], [.0058, .0066, .0078], 6, 2, True, .6), 'Dyed', **wood)
    for y, z, r in ((.040, -.058, .0040), (.040, .053, .0040)):
        p.add(tube([(-.058, y, z), (.058, y, z)], r, 5, 1, False), 'Dyed', **wood)
    p.add(box((.132, .0110, .122), .0045, (2, 1, 1), uneven=.001), 'Dyed', at=(0, .078, -.002), **wood)
    for y, z, h in ((.158, -.0700, .012), (.192, -.0800, .012), (.228, -.0905, .019)):
        slat = sheet(lambda u, v: ((u - .5) * .106, y + (v - .5) * h * 1.6 + .005 * np.sin(u * math.pi) * (h > .015), z - .010 * np.sin(u * math.pi) - .004 * v), 6, 1, thick=.005, size=(.1, .03))
        p.add(slat, 'Dyed', **wood)
    p.add([flat_leaf(.0140, .0070, a, (x, .229), 3).moved((0, 0, -.0965)) for x, a in ((-.008, 165), (.008, 15), (0, 90))], 'Dyed', dye='F3D9A6', tone=0, crease=0)
    pad = cushion(.118, .024, .108, .45, 7)
    p.add(pad, 'DyedCloth', at=(0, .0885, 0), dye='D98C78', tone=.04)
    p.add(seam(.118, .024, .108, .0028, 6), 'DyedCloth', at=(0, .0885, 0), dye='F3DDB8', tone=0)
    b, eyes = button(.0230, (.004, .1330, -.0180), 8, -62, 16)
    p.add(b, 'Dyed', dye='8A5A3C', tone=.04), p.add(eyes, 'Dyed', dye='3A241A', tone=0, crease=0)
    return facing(p, -28, 1.08)


def globe():
    """One piece was left blank. The crow says that is here."""
    p = Piece('globe_01', foot=.06)
    p.reach = .05
    p.add(lathe([(0, 0), (.0480, 0), (.0500, .004), (.0440, .011), (.0170, .017), (.0110, .027), (.0140, .035), (.0080, .043), (.0070, .052)], 18, 1, .003), 'Wood', tone=.05)
    c, r = np.array([0, .132, 0]), .068
    tilt = rotation((0, 0, -22))
    p.node('Ball', c)
    p.add(turned(ball(r, 1, 20, 11), at=c), paint('Sea', '8FB2BC', 'gouache', spec=.2), tone=.05, crease=.4)

    def patch(lat, lon, wide, tall, tint, seed, out=.0012, rough=.23):
        n, rings = 20, 2
        k = np.linspace(0, 2 * math.pi, n, endpoint=False)
        ph = R(seed).random(3) * 6.28
        q = 1 + rough * (np.sin(2 * k + ph[0]) + .6 * np.sin(3 * k + ph[1]) + .3 * np.sin(5 * k + ph[2]))
        V = [(0, 0)]
        for j in range(1, rings + 1):
            V += [(wide * q[i] * math.cos(k[i]) * j / rings, tall * q[i] * math.sin(k[i]) * j / rings) for i in range(n)]
        V = np.radians(np.array(V))
        a, b = math.radians(lon) + V[:, 0] / max(math.cos(math.radians(lat)), .4), np.clip(math.radians(lat) + V[:, 1], -1.5, 1.5)
        X = np.stack([np.cos(b) * np.sin(a), np.sin(b), np.cos(b) * np.cos(a)], 1) * (r + out)
        i, j = np.arange(n), (np.arange(n) + 1) % n
        F = [np.stack([0 * i, i + 1, j + 1], 1), np.stack([1 + i, 1 + n + i, 1 + n + j, 1 + j], 1)]
        p.add(Part(X @ tilt.T + c, F, V), 'Dyed', dye=tint, tone=.07, crease=0)
    for lat, lon, w, t, tint, sd in ((28, -48, 26, 22, 'A8B777', 1), (-24, -30, 15, 20, 'D9B873', 2), (40, 62, 30, 18, 'C9A06A', 3), (-26, 96, 18, 13, 'A8B777', 4), (24, 150, 26, 20, 'D9B873', 5), (-30, 190, 20, 16, 'A8B777', 6), (80, 0, 60, 9, 'F5EEDD', 7)):
        patch(lat, lon, w, t, tint, sd)
    patch(2, 22, 14, 12, 'F7EAD0', 9, .0014, .07)      # the blank, with one footprint in it
    prints = []
    for q in footprint(.0200, 100, (0, 0)):
        a, b = math.radians(22) + q.V[:, 0] / r, math.radians(2) + q.V[:, 1] / r
        q.V = np.stack([np.cos(b) * np.sin(a), np.sin(b), np.cos(b) * np.cos(a)], 1) * (r + .0018) @ tilt.T + c
        prints.append(q)
    p.add(prints, 'Dyed', dye='terra', tone=0, crease=0)
    p.node('globe_01_mesh')
    t = np.linspace(-1.72, 1.72, 19)
    arm = np.stack([(r + .0090) * np.cos(t + math.pi), (r + .0090) * np.sin(t + math.pi), 0 * t], 1) @ tilt.T + c
    p.add(tube(arm, .0040, 5, 1, True, .6), 'Brass', tone=.02)
    p.add([turned(lathe([(.0042, 0), (.0060, .004), (.0040, .009), (0, .0100)], 8, 1, 0), roll=-22 + (180 if s < 0 else 0), at=c + tilt @ np.array([0, s * (r + .0050), 0])) for s in (-1, 1)], 'Brass', tone=0)
    p.add(tube([(0, .048, 0), (-.006, .054, 0), arm[9] * .15 + np.array([-.010, .058, 0]) * .85], .0046, 6, 2), 'Brass', tone=0)
    return facing(p, 0, 1.12)


def wheel(p, x, y, z, r, tint):
    w = lathe([(r, -.0036), (r, .0036), (0, .0040)] if z < 0 else [(r, -.0036), (r, .0022), (r * .90, .0040), (0, .0040)], 8 if z < 0 else 10, 1, .006, 2)
    p.add(turned(w, pitch=-90 if z > 0 else 90, at=(x, y, z)), 'Dyed', dye=tint, tone=.05, wear=.1)
    if z > 0:
        p.add(dab(r * .28, (x, y, z + .0046), (0, 0, 1), 6), 'Dyed', dye='F3DDB0', tone=0, crease=0)


def tray(w, h, d, t):
    """An open box: outside, rim and inside."""
    ring = lambda x, y, z: [(-x, y, z), (x, y, z), (x, y, -z), (-x, y, -z)]
    o, i = (w / 2, d / 2), (w / 2 - t, d / 2 - t)
    V = ring(o[0], 0, o[1]) + ring(o[0], h, o[1]) + ring(o[0], h, o[1]) + ring(i[0], h, i[1]) + ring(i[0], h, i[1]) + ring(i[0], t, i[1])
    k = np.arange(4)
    F = np.concatenate([np.stack([a + k, a + (k + 1) % 4, b + (k + 1) % 4, b + k], 1) for a, b in ((0, 4), (8, 12), (16, 20))])
    W = np.array(V)[F].reshape(-1, 3)                   # every board flat
    return Part(W, np.arange(48).reshape(-1, 4), W[:, [0, 1]].copy(), np.repeat([0., 1., 0.], 16), np.repeat(np.arange(12), 4))


def wooden_train():
    """Peanuts, one button. It is always late, and nobody on board minds."""
    p = Piece('wooden_train_01', foot=.08)
    p.reach = .05
    soft = dict(uneven=.0005, r=.0036)
    # the engine
    x = .132
    p.add(slab((.098, .012, .046), (x, .0140, 0)), 'Dyed', dye='walnut')
    boiler = lathe([(.0195, 0), (.0195, .052), (.0170, .055), (0, .055)], 13, 1, .003)
    p.add(turned(boiler, roll=-90, at=(x - .010, .0440, 0)), 'Dyed', dye='7C9A78', tone=.04, wear=.1)
    p.add(turned(lathe([(.0200, .012), (.0202, .018)], 14, 1, .003), roll=-90, at=(x - .010, .0440, 0)), 'Brass', tone=0)
    p.add(slab((.034, .040, .044), (x - .030, .0255, 0)), 'Dyed', dye='7C9A78')
    p.add([turned(pane(.0155, .0145), 0 if s > 0 else 180, 0, (x - .030, .0420, s * .0226)) for s in (-1, 1)], 'Dyed', dye='F6E4B4', tone=0, crease=0)
    p.add(box((.046, .0080, .054), **soft), 'Dyed', at=(x - .031, .0650, 0), dye='terra', wear=.12)
    p.add(lathe([(.0062, .060), (.0062, .080), (.0108, .0920), (0, .0900)], 9, 1, .01), 'Dyed', at=(x + .032, 0, 0), dye='terra')
    p.add(turned(ball(.0072, .9, 7, 4), at=(x + .010, .0650, 0)), 'Brass', tone=0)
    p.add(turned(dab(.0085, (0, 0, 0), (0, 0, 1), 9, .3), yaw=90, at=(x + .0455, .0440, 0)), 'Dyed', dye='butter', tone=0, crease=0)
    for dx, r in ((-.030, .0155), (.004, .0125), (.034, .0125)):
        for s in (-1, 1):
            wheel(p, x + dx, r, s * .0255, r, 'terra')
    # two wagons
    for x, tint, tyre in ((.020, '7F9AA8', 'butter'), (-.088, 'E2B45E', 'blue_g')):
        p.add(slab((.086, .0100, .046), (x, .0140, 0)), 'Dyed', dye='walnut')
        p.add(tray(.084, .0200, .046, .0048), 'Dyed', at=(x, .0235, 0), dye=tint, wear=.16, crease=.8)
        for dx in (-.026, .026):
            for s in (-1, 1):
                wheel(p, x + dx, .0125, s * .0255, .0125, tyre)
        p.add(tube([(x + .043, .0190, 0), (x + .050, .0215, 0), (x + .058, .0190, 0)], .0020, 3, 1, False), 'Brass', tone=0)
    nuts = [turned(peanut(.036, .0088, 6, 6, i), yaw, roll=rl, at=(.020 + dx, y, dz)) for i, (dx, y, dz, yaw, rl) in enumerate(((-.018, .0400, .006, 20, 6), (.016, .0405, -.004, -30, -8), (.000, .0500, .004, 70, 10)))]
    p.add(nuts, 'PeanutShell', tone=.05, wear=0)
    b, eyes = button(.0215, (-.088, .0420, .002), 12, -60, 11)
    p.add(b, 'Dyed', dye='8A5A3C', tone=.04), p.add(eyes, 'Dyed', dye='3A241A', tone=0, crease=0)
    return facing(p, -16)


def day_scale():
    """For weighing today: peanuts on the other side until it is level."""
    p = Piece('day_scale_01', foot=.06)
    p.reach = .05
    p.add(box((.150, .0170, .078), .0050, uneven=.0006), 'WoodDark', wear=.12)
    p.add(pane(.052, .0070, (0, .0050, .0396)), 'Brass', tone=0)
    p.add(lathe([(.0200, .017), (.0210, .020), (.0085, .027), (.0060, .040), (.0082, .052), (.0052, .066), (.0046, .150), (.0078, .160), (.0050, .168), (.0050, .196), (.0090, .203), (.0060, .212), (0, .216)], 12, 1, 0), 'Brass', tone=.03)
    tip = math.radians(11)                              # today is the heavier one, on the left
    hub = np.array([0, .188, .004])
    beam = np.array([(-1.0, -.030, 0), (-.72, .060, 0), (-.35, .085, 0), (0, .050, 0), (.35, .085, 0), (.72, .060, 0), (1.0, -.030, 0)]) * .118
    turn_ = rotation((0, 0, math.degrees(tip)))
    line = beam @ turn_.T + hub
    p.node('Beam', hub)
    p.add(tube(line, [.0028, .0042, .0052, .0062, .0052, .0042, .0028], 6, 3), 'Brass', tone=.03)
    p.add(turned(mark5(.0120, (0, 0, 0)), at=hub + (0, .006, .0078)), 'Dyed', dye='F4E3B8', tone=0, crease=0)
    p.add(tube([hub, hub + turn_ @ np.array([0, -.046, .003])], [.0016, .0006], 4, 1), 'Dyed', dye='walnut', tone=0)
    for end, s in ((line[0], -1), (line[-1], 1)):
        y = end[1] - .096
        p.node('PanLeft' if s < 0 else 'PanRight', end, 'Beam')
        p.add([tube([end, (end[0] + .043 * math.sin(a), y + .004, end[2] + .043 * math.cos(a))], .0008, 3, 1, False) for a in (.5, 2.6, 4.7)], 'Dyed', dye='brass', tone=0, crease=0)
        p.add(turned(ball(.0042, 1, 6, 4), at=end), 'Brass', tone=0)
        p.add(lathe([(0, y - .010), (.0240, y - .007), (.0450, y + .003), (.0462, y + .0052), (.0230, y - .0045), (0, y - .0070)], 16, 1, .0), 'Brass', at=(end[0], 0, end[2]), tone=.03)
        if s < 0:                                       # today: round, smooth, hard to say
            p.add(turned(ball(.0245, .86, 12, 8, .05, 3), at=(end[0], y + .0150, end[2])), paint('Today', '6E7FA0', 'gouache', spec=.3), tone=.08)
        else:
            p.add([turned(peanut(.036, .0088, 8, 7, i), yaw, roll=rl, at=end * (1, 0, 1) + (dx, y + dy, dz)) for i, (dx, dy, dz, yaw, rl) in enumerate(((-.008, .0030, .010, 15, 4), (.006, .0030, -.009, -24, -5), (0, .0165, .001, 60, 6)))], 'PeanutShell', tone=.05, wear=0)
    p.node('day_scale_01_mesh')
    p.add([turned(peanut(.036, .0088, 8, 7, 5), 34, at=(.052, .0255, .022))], 'PeanutShell', tone=.05, wear=0)
    return facing(p, 0, 1.12)


def typewriter():
    """One key is missing. That letter was never needed."""
    p = Piece('typewriter_01', foot=.08)
    p.reach = .05
    shell = paint('Enamel', 'A9C2B0', 'gouache', spec=.4)
    side = [(-.088, .004), (-.088, .004), (-.088, .060), (-.060, .074), (-.018, .072), (.004, .052), (.030, .034), (.086, .018), (.092, .010), (.088, .004), (.088, .004)]
    hull = cutout(side, .184, .0075, 2)
    hull.V = np.stack([hull.V[:, 2], hull.V[:, 1], hull.V[:, 0]], 1)
    hull.F = [f[:, ::-1] for f in hull.F]
    p.add(hull, shell, tone=.05, wear=.10)
    well = Part([(-.078, .0405, .0250), (.078, .0405, .0250), (.078, .0235, .0830), (-.078, .0235, .0830)], np.array([[0, 3, 2, 1]]))
    p.add(well, 'Dyed', dye='4C3B38', tone=0, crease=0)
    keys = []
    rows = 4
    for j in range(rows):
        n = 9 if j % 2 else 8
        for i in range(n):
            if (i, j) == (5, 1):                        # here it was
                continue
            x, t = (i - (n - 1) / 2) * .0168, j / (rows - 1)
            z, y = .0340 + .0440 * t, .0430 - .0140 * t
            keys.append(lathe([(.0070, -.001), (.0070, .0020), (0, .0014)], 7, 1, 0).moved((x, y + .004, z)))
    p.add(keys, 'Dyed', dye='F8ECD2', tone=.03, crease=.3)
    p.add(slab((.070, .0050, .0085), (0, .0235, .0855)), 'Dyed', dye='F8ECD2')
    p.add(slab((.0035, .0060, .0035), (.0084 * 2 - .0, .0390, .0487)), 'Dyed', dye='8C7B70', tone=0, crease=0)
    p.node('Carriage', (0, .0840, -.046))
    roll = lathe([(.0150, -.098), (.0150, .098)], 14, 1, 0)
    p.add(turned(roll, roll=90, at=(0, .0840, -.046)), 'Dyed', dye='4C3B38', tone=.04)
    for s in (-1, 1):
        knob = lathe([(.0050, .096), (.0050, .103), (.0125, .104), (.0130, .113), (0, .116)], 9, 1, 0)
        p.add(turned(knob, roll=s * 90, at=(0, .0840, -.046)), 'Dyed', dye='B9604B', tone=0)
    p.add(tube([(-.104, .084, -.040), (-.118, .090, -.020), (-.124, .094, .000)], [.0026, .0024, .0040], 5, 2), 'Brass', tone=0)

    def sheet_(u, v):                                   # up from behind the roll, leaning back
        q = v * .135
        return (u - .5) * .126, .0860 + q * .96 + .004 * np.sin(u * 3.1), -.0560 - .016 * v - .028 * v ** 2 + .0015 * np.sin(u * 9)
    p.add(sheet(sheet_, 4, 5, size=(.13, .13)), 'LeafPaper', dye='FFF8EA', tone=.02, crease=.3)
    depth = lambda y: -.0560 - .016 * (y - .086) / .130 - .028 * ((y - .086) / .130) ** 2 + .0018
    rs, words = R(5), []
    for j, row in enumerate((.66, .84, .44, .74)):
        x, y = -.048, .192 - .0165 * j
        while x < -.048 + .100 * row:
            w = rs.uniform(.007, .018)
            words.append(Part([(x, y, depth(y)), (x + w, y, depth(y)), (x + w, y + .0044, depth(y + .0044)), (x, y + .0044, depth(y + .0044))], np.array([[0, 1, 2, 3]])))
            x += w + .0050
    p.add(words, 'Dyed', dye='5B5560', tone=0, crease=0)
    print_ = join(footprint(.0250, 78, (.030, .1200)))                   # signed
    print_.V[:, 2] = depth(print_.V[:, 1])
    p.add(print_, 'Dyed', dye='terra', tone=0, crease=0)
    p.node('typewriter_01_mesh')
    p.add([turned(star(.0085, .003), at=(0, .0640, -.0030), roll=0)], 'Brass', rot=(0, 0, 0), tone=0, crease=0)
    return facing(p, -14, 1.25)


def red_roof_house():
    """The same as the one across the meadow, but this one's door opens inwards."""
    p = Piece('red_roof_house_01', foot=.08)
    p.reach = .06
    W, D, H = .130, .092, .086
    wall = paint('ClayWhite', 'F6E8CE', 'gouache', spec=.12)
    gable = cutout([(-D / 2, 0), (-D / 2, 0), (-D / 2, H), (-D / 2, H), (0, H + .056), (0, H + .056), (D / 2, H), (D / 2, H), (D / 2, 0), (D / 2, 0)], W, .0035, 1)
    gable.V = np.stack([gable.V[:, 2], gable.V[:, 1] + .010, -gable.V[:, 0]], 1)
    p.add(gable, wall, tone=.05, wear=.06)
    p.add(cutout([(-.088, -.050), (-.094, .020), (-.070, .066), (0, .078), (.076, .068), (.096, .016), (.088, -.052), (0, -.064)], .012, .0045, 2).bent(lambda V: np.stack([V[:, 0], V[:, 2] + .006, -V[:, 1]], 1)), 'Dyed', dye='8FA56E', tone=.10)
    for s in (-1, 1):                                   # tiles, row by row
        for j in range(5):
            t0 = j / 5
            def row(u, v):
                t = t0 + .25 * v
                x = (u - .5) * (W + .022)
                y, z = H + .0740 - .0800 * t, .0030 + .0590 * t
                edge = .0035 * np.abs(np.sin(u * math.pi * 8)) * v
                return x, y + .0026 * v - edge * .8, s * (z + edge * .6)
            q = sheet(row, 14, 1, size=(.15, .02), flip=s < 0)
            q.C = q.C * (1 - .20 * ((np.arange(len(q.V)) % 15 + j) % 2) * .5 - .08 * (j % 2))[:, None]
            p.add(q, paint('RoofTile', 'C4604A', 'gouache', 'thin', back=0), tone=.08, crease=.3)
    p.add(tube([(-W / 2 - .011, H + .0745, 0), (W / 2 + .011, H + .0745, 0)], .0050, 6, 1), 'Dyed', dye='A84F3E')
    p.add(slab((.020, .046, .020), (.036, H + .040, -.018)), 'Dyed', dye='E2C49C')
    p.add(box((.027, .0070, .027), .002, uneven=.0004), 'Dyed', at=(.036, H + .084, -.018), dye='A84F3E')
    puff = [turned(ball(r, .9, 7, 5), at=(x, y, -.018)) for x, y, r in ((.038, H + .1010, .0085), (.045, H + .1150, .0110), (.057, H + .1300, .0135))]
    p.add(puff, 'Cotton', tone=.02, wear=0, crease=.3)
    lit = paint('GlobeWindow', 'FFD98A', None, 'glow', power=1.25)
    z = D / 2 + .0006
    for x, y, w, h in ((-.040, .052, .024, .026), (.040, .052, .024, .026)):
        p.add(pane(w, h, (x, y - h / 2, z + .0004)), lit, tone=0, crease=0)
        p.add([pane(.0024, h, (x, y - h / 2, z + .0012)), pane(w, .0024, (x, y - .0012, z + .0012))], 'Dyed', dye='FBF3E0', tone=0, crease=0)
        for s in (-1, 1):
            p.add(pane(.0095, h + .003, (x + s * (w / 2 + .0055), y - h / 2 - .0015, z + .0020)), 'Dyed', dye='7593A0', tone=.04, crease=.3)
        p.add(slab((w + .010, .0070, .0090), (x, y - h / 2 - .0085, z + .0040)), 'Wood', tone=0)
        p.add([bead(.0052, (x + k * .0075 - .0112, y - h / 2 + .0008, z + .0050)) for k in range(4)], 'Dyed', dye=('terra', 'pink')[x > 0], tone=.1, crease=0)
    p.add(pane(.0250, .0440, (0, .0110, z + .0004)), lit, tone=0, crease=0)
    behind = lambda q: turned(q, 180, 0, (0, .0400, -z - .0006))
    p.add(behind(dab(.0150, (0, 0, 0), (0, 0, 1), 12, 0)), 'Dyed', dye='FBF3E0', tone=0, crease=0), p.add(behind(dab(.0120, (0, 0, .0006), (0, 0, 1), 12, 0)), lit, tone=0, crease=0)
    p.add(turned(slab((.0235, .0430, .0026), (.0118, 0, 0)), yaw=118 - 180, at=(-.0125, .0115, z + .0010)), 'Dyed', dye='7593A0', wear=.1, tone=.04)
    for x in (-.0140, .0140):
        p.add(pane(.0034, .0470, (x, .0100, z + .0012)), 'Dyed', dye='FBF3E0', tone=0, crease=0)
    p.add(pane(.0314, .0034, (0, .0555, z + .0012)), 'Dyed', dye='FBF3E0', tone=0, crease=0)
    p.add([turned(ball(r, .32, 8, 4), at=(x, .0122, zz)) for x, zz, r in ((.001, .0560, .0115), (-.007, .0690, .0085))], 'Dyed', dye='D9C9A8', tone=.06)
    p.add([turned(ball(r, .85, 7, 5, .15, i), at=(x, .018, zz)) for i, (x, zz, r) in enumerate(((-.070, .038, .0135), (.071, .036, .0120), (-.074, -.010, .0110)))], 'Dyed', dye='leaf', tone=.12)
    return facing(p, 0, 1.30)
