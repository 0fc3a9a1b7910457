"""The room itself: walls, floor, desk and the blanket in its middle."""
from kit import *

WX, WZ, OUT, BACK, TOP = 1.849, -0.81, -1.25, 2.37, 3.3      # inner faces
OX, OY0, OY1 = 1.412, 0.9, 2.6                                # window opening


def room_shell():
    p = Piece('RoomShell', foot=0)
    p.crease = 0                                       # painted by hand below: its corners are too far apart

    def wall(f, nu, nv, size, flip=False, mat='Wall', tone=.035, shade=None):
        s = sheet(f, nu, nv, size=size, flip=flip)
        if shade:
            s.C = s.C * shade(s.V)[:, None]
        p.add(s, mat, tone=tone)
    # side walls from the rail up, floor, ceiling, window wall round the opening.  Corners and the
    # ceiling line are painted a little darker and warmer: the oldest trick for air in a room.
    def air(V):
        corner = smooth(.34, 0, WX - np.abs(V[:, 0])) * (np.abs(V[:, 2] - WZ) < .01) + smooth(.34, 0, V[:, 2] - WZ) * (np.abs(V[:, 0]) > WX - .01)
        return 1 - .16 * smooth(2.0, 3.3, V[:, 1]) - .13 * corner - .07 * smooth(1.25, .9, V[:, 1])
    L = BACK - WZ
    for s in (-1, 1):
        wall(lambda u, v: (s * WX + 0 * u, .9 + v * (TOP - .9), WZ + u * L if s < 0 else BACK - u * L), 14, 10, (L, TOP - .9), flip=True, shade=air)
        wall(lambda u, v: (s * (OX + (WX - OX) * u) if s > 0 else -WX + (WX - OX) * u, .9 + v * (TOP - .9), WZ + 0 * u), 3, 10, (WX - OX, TOP - .9), shade=air)
    wall(lambda u, v: (-OX + 2 * OX * u, OY1 + v * (TOP - OY1), WZ + 0 * u), 10, 3, (2 * OX, TOP - OY1), shade=air)
    ceiling = sheet(lambda u, v: (-WX + 2 * WX * u, TOP + 0 * u, WZ + v * L), 8, 8, size=(2 * WX, L))
    edge = np.minimum(WX - np.abs(ceiling.V[:, 0]), ceiling.V[:, 2] - WZ)
    ceiling.C = ceiling.C * (1 - .12 * smooth(.45, 0, edge))[:, None]
    p.add(ceiling, paint('Ceiling', 'F3E7D2', 'plaster'), tone=.03)
    p.add([turned(box((2 * WX, .115, .13), .014, (10, 1, 1), steps=2, uneven=.002, seed=i), at=(0, TOP - .112, z)) for i, z in enumerate((-.62, .42, 1.46))], 'Wood', tone=.06, crease=0)
    cornice = [turned(box((2 * WX, .045, .03), .010, (6, 1, 1), uneven=.001), at=(0, TOP - .046, WZ + .012))]
    cornice += [turned(box((.03, .045, L), .010, (1, 1, 6), uneven=.001), at=(s * (WX - .012), TOP - .046, (WZ + BACK) / 2)) for s in (-1, 1)]
    p.add(cornice, 'WindowPaint')
    rs, planks, n = R(9), [], 19
    for i in range(n):                                 # floor boards toward the player, none like its neighbour
        w = 2 * WX / n
        edge = lambda u: np.interp(u, (0, .25, .5, .75, 1), (0, .03, .5, .97, 1))      # a thin dark joint, not a round log
        q = sheet(lambda u, v: (-WX + w * (i + edge(u)), 0 * u, WZ + v * L), 4, 10, size=(w, L), flip=True)
        q.UV = q.UV[:, ::-1] + rs.random(2) * 7            # strokes run along the board
        x = (q.V[:, 0] + WX) / w - i
        under = smooth(.62, .30, q.V[:, 2])                # the desk keeps the light away
        q.C = q.C * (1 - .13 * rs.random()) * (1 - .45 * (np.abs(x - .5) > .49) - .38 * under)[:, None]
        planks.append(q)
    p.node('Floor').add(planks, paint('Floor', 'A8714A', 'wood'), tone=.05).node(p.name + '_mesh')
    # reveal of the window: head and cheeks, looking into the opening
    head = sheet(lambda u, v: (-OX + 2 * OX * u, OY1 + 0 * u, OUT + v * (WZ - OUT)), 1, 1, size=(2.8, .4))
    cheeks = [sheet(lambda u, v: (s * OX + 0 * u, OY0 + v * 1.7, OUT + u * (WZ - OUT)), 1, 1, size=(.4, 1.7), flip=s < 0) for s in (-1, 1)]
    for q, inward in ((head, (0, -1, 0)), (cheeks[0], (1, 0, 0)), (cheeks[1], (-1, 0, 0))):
        assert normals(q.V, q.F, q.sid)[0] @ inward > .9, 'the reveal looks the wrong way'
    p.add([head] + cheeks, 'WindowPaint')
    # What shows between the boards. It meets in the corners and reaches below the floor, or the outdoors would
    # shine in there.
    gap, low = .004, -.03
    p.add([sheet(lambda u, v: ((2 * u - 1) * (WX + gap), low + v * (.885 - low), WZ - gap + 0 * u), 1, 1)] +
          [sheet(lambda u, v: (s * (WX + gap) + 0 * u, low + v * (.9 - low), WZ - gap + (L + gap) * u), 1, 1, flip=s < 0) for s in (-1, 1)],
          paint('BoardGap', '4E5A48', None))
    # ... and the same wall from behind, for whoever looks in from the meadow
    p.add(sheet(lambda u, v: ((2 * u - 1) * (WX + gap), low + v * (.885 - low), WZ - 2 * gap + 0 * u), 1, 1, flip=True), 'Wall')
    # boards up into the sill and the rail that carries its line round the room; level with the sill's top
    # they would shine through it
    boards, rs = [], R(4)
    bw = .128
    for i in range(int(2 * WX / bw)):
        boards.append(turned(box((bw - .005, .885, .012), .004, (1, 3, 1), uneven=0, seed=i, grain=1), at=(-WX + bw * (i + .5), 0, WZ + .001)))
        boards[-1].C *= 1 - .07 * rs.random()
    for s in (-1, 1):
        for i in range(int(L / bw)):
            b = box((.012, .9, bw - .005), .004, (1, 3, 1), uneven=0, seed=i + 50, grain=1)
            boards.append(turned(b, at=(s * (WX - .001), 0, WZ + bw * (i + .5))))
            boards[-1].C *= 1 - .07 * rs.random()
    for b in boards:                                   # darker under the rail and where the desk meets them
        y = b.V[:, 1]
        b.C = b.C * (1 - (.26 * smooth(.60, .90, y) + .10)[:, None] * np.array([.8, 1.0, 1.0]))
    p.add(boards, 'WallBoards', wear=.10)
    rail = []
    for s in (-1, 1):
        rail.append(turned(box((.035, .035, L), .010, (1, 1, 6), uneven=.001), at=(s * (WX - .012), .882, (WZ + BACK) / 2)))
        rail.append(turned(box((WX - OX - .09, .035, .035), .010, uneven=.001), at=(s * (OX + WX + .06) / 2, .882, WZ + .012)))
    p.add(rail, 'WindowPaint')
    # casing round the window, sill board
    c = .085
    case = [turned(box((c, 1.72, .022), .006, (1, 4, 1), uneven=.001, seed=1), at=(s * (OX + c / 2 - .006), OY0 - .01, WZ + .008)) for s in (-1, 1)]
    case.append(turned(box((2 * OX + 2 * c + .05, .10, .028), .008, (6, 1, 1), uneven=.001), at=(0, OY1 - .006, WZ + .010)))
    p.add(case, 'WindowPaint')
    p.add(turned(box((2 * OX + .16, .036, .42), .012, (8, 1, 1), steps=2, uneven=.0), at=(0, OY0 - .036, -.998)), 'WindowPaint', tone=.05)
    p.add(turned(box((2 * OX + .02, .05, .02), .008, (6, 1, 1), uneven=0), at=(0, OY0 - .088, WZ + .016)), 'WindowPaint')
    # the open back: the cut ends of the walls, so that whoever measures the shell finds the whole room
    p.add([sheet(lambda u, v: (s * (WX + .151 * u), -.1 + 3.5 * v, BACK + 0 * u), 1, 1, flip=s < 0) for s in (-1, 1)], 'Wall')
    return p


def desk():
    """Planks along x, a rounded lip, drawers under the front edge.  Top exactly y 0.70."""
    p = Piece('Desk', foot=0)
    p.crease = .6
    z0, z1, n = -.81, .477, 5
    w = (z1 - z0) / n
    rs, top = R(3), []
    for i in range(n):
        b = turned(box((3.70, .05, w - .0035), .008, (14, 1, 3), steps=2, uneven=0, seed=i * 3), at=(0, .65, z0 + w * (i + .5)))
        b.C *= np.array([1, .985, .96]) ** (rs.random() * 2) * (1 - .10 * rs.random())
        top.append(b)
    for b in top:                                      # the wall's own shade on the last hand's breadth
        b.C = b.C * (1 - .24 * smooth(z0 + .16, z0, b.V[:, 2]) - .12 * smooth(1.70, 1.85, np.abs(b.V[:, 0])))[:, None]
    p.add(top, 'Desk', wear=.05, tone=.05, crease=0)
    p.add(turned(box((3.70, .012, .03), .005, (8, 1, 1), uneven=0), at=(0, .638, z1 - .022)), 'WoodDark')
    front, knobs, frame = [], [], []
    p.add(turned(box((3.70, .20, .03), .004, (8, 1, 1), uneven=0), at=(0, .44, z1 - .065)), 'WoodDark', tone=.06)
    for i in range(5):
        x = (i - 2) * .735
        front.append(turned(box((.66, .145, .022), .008, (3, 1, 1), steps=2, uneven=.001, seed=i + 20), at=(x, .472, z1 - .045)))
        for dx in (-.18, .18):
            knobs.append(turned(lathe([(0, .026), (.010, .025), (.0145, .019), (.010, .011), (.006, .008), (.007, 0)][::-1], 12, 2, 0), pitch=-90, at=(x + dx, .545, z1 - .034)))
        paper, frame, mark = tag(.088, .046, ('leaf', 'moon', 'star', 'heart', 'drop')[i])
        for prt, m, dye in ((paper, 'Pages', None), (frame, 'Brass', None), (mark, 'Dyed', ('leaf', 'blue_g', 'terra', 'terra', 'blue_g')[i])):
            p.add(prt, m, (x, .545, z1 - .0335), dye=dye, tone=0, crease=0)
    p.add(front, 'Desk', wear=.10, tone=.07)
    p.add(knobs, 'Brass')
    legs = [turned(box((.09, .64, .09), .01, (1, 2, 1), uneven=.001, taper=-.1), at=(x, 0, z)) for x in (-1.78, 1.78) for z in (-.74, .40)]
    p.add(legs, 'WoodDark')
    return p


def blanket_picture():
    """Woven throw: quiet cream middle for the crow, bands of colour at the ends."""
    c = Canvas(1000, .95, .58, 'F6ECD8', 4)
    for s in (0, 1):
        X = lambda x: x if s == 0 else .95 - x
        for a, b, col, o in ((.045, .085, 'terra', .95), (.097, .105, 'walnut', .7), (.118, .165, 'butter', .9), (.178, .184, 'terra', .8),
                             (.196, .222, 'sage', .95), (.234, .239, 'walnut', .5)):
            c.rect(min(X(a), X(b)), -.1, max(X(a), X(b)), .7, col, opacity=o)
        for i in range(12):                  # stitched leaves on the butter band
            y = .024 + i * .0485
            for ang in (60, 120):
                c.leaf(X(.1415), y + .012, ang, .030, .012, 'terra', opacity=.9)
    for i in range(9):                       # sparse cross stitches
        for j in range(7):
            x, y = .29 + i * .0465, .065 + j * .075
            if (i + j) % 2 == 0:
                for sgn in (-1, 1):
                    c.line([(x - .005, y - .005 * sgn), (x + .005, y + .005 * sgn)], .0012, 'oat', opacity=.9)
    n = 1000
    v, u = np.meshgrid(np.arange(c.ny), np.arange(c.nx), indexing='ij')
    weave = .5 + .5 * np.sin(u * .9) * np.sin(v * .9)
    blot = tile_noise(1024, 9, 9, 8, 3)[:c.ny, :c.nx]
    c.img *= (1 - .07 * weave - .08 * np.abs(blot - .5) * 2)[..., None]
    return c.save('blanket')


def activity_blanket():
    """0.95 x 0.58 m, under 6 mm thick; fringe at the short ends inside that size."""
    blanket_picture()
    p = Piece('ActivityBlanket', foot=0)
    W, D = .95, .58

    def f(u, v):
        x, z = (u - .5) * (W - .055), (v - .5) * D
        e = .004 * np.sin(v * 9 + 2) * (u - .5) * 2
        zz = z * (1 - .006 * np.sin(u * 8))
        y = .0048 + .0006 * np.sin(u * 23 + v * 5) * np.sin(v * 17)
        return x + e, y, zz
    s = sheet(f, 26, 16, thick=.0042, size=(1, 1), flip=True)
    s.UV[:, 1] = 1 - s.UV[:, 1]
    s.UV -= .5
    p.add(s, paint('Fabric', 'white', 'blanket'), tone=.02, fit=(1, 1))
    rs, fr = R(2), []
    for sx in (-1, 1):
        for i in range(30):
            z = -D / 2 + D * (i + .5) / 30
            x0 = sx * (W / 2 - .030)
            dz = rs.normal() * .004
            fr.append(tube([(x0, .0035, z), (x0 + sx * .012, .0042, z + dz * .4), (x0 + sx * rs.uniform(.022, .029), .0026, z + dz)], [.0032, .0036, .0018], 4, 1, False, .6))
    p.add(fr, 'FabricTrim', dye=None)
    return p
