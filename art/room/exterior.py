"""The house from outside, for whoever flies out of the window. Its back stands open like a doll's house, so that
nothing comes between the player and the room."""
from kit import *

X, FRONT, BACK, EAVES, RIDGE = 2.40, -1.37, 2.50, 3.48, 5.35      # outer faces of the walls, heights of the roof
OPEN_X, OPEN_LOW, OPEN_TOP = 1.56, .86, 2.72                     # the window's opening
GROUND = -.42

paint('ExteriorWall', 'F3E4C8', 'plaster')
paint('ExteriorTimber', '8A5A3C', 'wood')
paint('ExteriorRoof', 'C5745A', 'gouache')
paint('ExteriorStone', 'BFA98E', 'gouache')


def _wall(x0, x1, y0, y1, nu=4, nv=4):
    """A piece of the front, seen from the meadow."""
    s = sheet(lambda u, v: (x1 + (x0 - x1) * u, y0 + (y1 - y0) * v, FRONT + 0 * u), nu, nv, size=(x1 - x0, y1 - y0))
    s.C = s.C * (1 - .20 * smooth(.5, -.2, s.V[:, 1]) - .16 * smooth(EAVES - .5, EAVES, s.V[:, 1]))[:, None]
    return s


def _roof(side):
    """Rows of clay tiles, each row lying on the one below it; side -1 is the front."""
    over, half = .34, (BACK - FRONT) / 2
    middle = (BACK + FRONT) / 2
    rows, across, out = 13, 34, []
    run, rise = half + over, (RIDGE - EAVES) * (half + over) / half
    lean = math.atan2(rise, run)
    rs = R(17 + side)
    for r in range(rows):
        t0, t1 = r / rows, (r + 1.25) / rows           # from the eaves up

        def row(u, v):
            x = (u - .5) * 2 * (X + .32)
            t = t0 + (min(t1, 1.0) - t0) * v
            tile = np.abs(np.sin(u * math.pi * across + (r % 2) * math.pi / 2))
            lift = .050 * (1 - v) + .014 * tile
            y = RIDGE - rise + rise * t + lift * math.cos(lean) - .030 * (1 - v) * tile
            z = middle + side * (run * (1 - t) + lift * math.sin(lean))
            return x * -side, y, z
        s = sheet(row, across * 2, 1, size=(2 * X, .3), flip=True)
        s.C = s.C * (1 - .14 * rs.random()) * (1 - .10 * np.repeat(rs.random(across * 2 + 1)[None], 2, 0).ravel())[:, None] * (1 - .22 * np.repeat([0, 1], across * 2 + 1))[:, None]
        out.append(s)
    return out


def _boards(side):
    """What the tiles lie on, seen between them and from below the eaves."""
    over, half, middle = .34, (BACK - FRONT) / 2, (BACK + FRONT) / 2
    fall = (RIDGE - EAVES) * (half + over) / half

    def plane(drop):
        return lambda u, v: ((u - .5) * 2 * (X + .31) * -side, RIDGE - drop - fall * (1 - v), middle + side * (half + over) * (1 - v))
    return [sheet(plane(.012), 1, 1, size=(5, 2.6), flip=True), sheet(plane(.030), 1, 1, size=(5, 2.6))]


def exterior_shell():
    p = Piece('ExteriorShell01', foot=0)
    p.crease = 0
    p.add([_wall(-X, -OPEN_X, GROUND, EAVES), _wall(OPEN_X, X, GROUND, EAVES), _wall(-OPEN_X, OPEN_X, GROUND, OPEN_LOW, 8), _wall(-OPEN_X, OPEN_X, OPEN_TOP, EAVES, 8)], 'ExteriorWall')
    L, middle = BACK - FRONT, (BACK + FRONT) / 2
    for s in (-1, 1):                                  # side walls with their gables
        q = sheet(lambda u, v: (s * X + 0 * u, GROUND + (EAVES - GROUND) * v, FRONT + L * (u if s < 0 else 1 - u)), 8, 5, size=(L, EAVES))
        q.C = q.C * (1 - .20 * smooth(.5, -.2, q.V[:, 1]))[:, None]
        gable = Part([(s * X, EAVES, FRONT), (s * X, EAVES, BACK), (s * X, RIDGE, middle)], np.array([[0, 1, 2] if s < 0 else [0, 2, 1]]), np.array([[0, 0], [L, 0], [L / 2, RIDGE - EAVES]]))
        p.add([q, gable], 'ExteriorWall')
    # timber: corner posts, a band under the eaves, the window's frame and a sill for the birds
    beams = [turned(box((.14, EAVES - GROUND, .14), .02, (1, 5, 1), uneven=.006, seed=i), at=(s * (X - .03), GROUND, z)) for i, (s, z) in enumerate(((-1, FRONT), (1, FRONT), (-1, BACK), (1, BACK)))]
    beams.append(turned(box((2 * X + .1, .13, .10), .02, (10, 1, 1), uneven=.006), at=(0, EAVES - .13, FRONT)))
    beams += [turned(box((.10, .13, L), .02, (1, 1, 6), uneven=.006), at=(s * X, EAVES - .13, middle)) for s in (-1, 1)]
    for s in (-1, 1):
        beams.append(turned(box((.11, OPEN_TOP - OPEN_LOW, .10), .015, (1, 4, 1), uneven=.003), at=(s * (OPEN_X + .03), OPEN_LOW, FRONT)))
        for u in (-1, 1):                              # barge boards along the gables
            a, b = np.array([s * (X + .30), EAVES - .30, middle + u * (L / 2 + .30)]), np.array([s * (X + .30), RIDGE + .02, middle])
            beams.append(tube([a, (a + b) / 2, b], .062, 4, 1))
    beams.append(turned(box((2 * OPEN_X + .34, .12, .10), .015, (6, 1, 1), uneven=.003), at=(0, OPEN_TOP, FRONT)))
    p.add(beams, 'ExteriorTimber', tone=.07)
    # pale as the sill within: close to the plants one looks down on it
    p.add(turned(box((2 * OPEN_X + .36, .07, .17), .02, (6, 1, 1), uneven=.003), at=(0, OPEN_LOW - .07, FRONT - .03)), 'ExteriorWall', tone=.03)
    p.node('Roof').add(_roof(-1) + _roof(1), 'ExteriorRoof', tone=.05)
    p.add(_boards(-1) + _boards(1), 'ExteriorTimber')
    p.add(tube([(-X - .34, RIDGE + .05, middle), (0, RIDGE + .06, middle), (X + .34, RIDGE + .05, middle)], .085, 7, 8), 'ExteriorRoof', tone=.10)
    # field stones round the foot, and a chimney of the same
    rs, stones = R(31), []
    for x0, z0, x1, z1 in ((-X, FRONT, X, FRONT), (-X, FRONT, -X, BACK), (X, FRONT, X, BACK)):
        n = int(math.hypot(x1 - x0, z1 - z0) / .29)
        for i in range(n):
            for row in range(2):
                t, r = (i + .5 * row + rs.uniform(.2, .5)) / n, rs.uniform(.15, .20)
                b = ball(r, .66, 7, 5, .22, i * 2 + row)
                b.C = b.C * rs.uniform(.80, 1.0)
                stones.append(b.moved((x0 + (x1 - x0) * min(t, 1), GROUND + .13 + row * .19, z0 + (z1 - z0) * min(t, 1))))
    p.add(stones, 'ExteriorStone', tone=.08)
    p.add([turned(box((.56, 1.5, .50), .05, (2, 4, 2), uneven=.02), at=(1.35, RIDGE - .95, middle + .45)), turned(box((.68, .12, .62), .04, (2, 1, 2), uneven=.01), at=(1.35, RIDGE + .52, middle + .45))], 'ExteriorStone', tone=.12)
    p.node('Hedges')                                   # bushes at the corners
    for i, (x, z, r) in enumerate(((-2.75, -1.30, .42), (2.78, -1.25, .46), (-2.80, -.30, .36), (-2.82, .75, .44), (-2.78, 1.85, .40), (2.80, -.15, .38), (2.82, .95, .43), (2.80, 2.0, .37))):
        b = ball(r, .95, 12, 8, .22, i + 60)
        k = smooth(-.5, .9, b.V[:, 1] / r)[:, None]
        b.C = b.C * (.42 + .30 * k)
        D = rs.normal(size=(130, 3))
        D /= np.linalg.norm(D, axis=1, keepdims=True)
        leaves = [turned(leaf(rs.uniform(.10, .16), .080, .25, .1, n=2), math.degrees(math.atan2(d[0], d[2])), math.degrees(math.asin(d[1])) - 20, d * r * (1, .95, 1) * rs.uniform(.92, 1.05)) for d in D if d[1] > -.5]
        for q in leaves:
            q.C = q.C * (.62 + .38 * smooth(-.3, .8, q.V[:, 1:2] / r)) * rs.uniform(.82, 1)
        p.add([b] + leaves, 'ExteriorHedge', (x, GROUND + .20 + r * .55, z), tone=.10)
    return p
