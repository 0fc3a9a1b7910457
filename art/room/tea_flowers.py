"""Blossoms that float in a cup, one kind for each season."""
from kit import *
from marks import *


def petal(L, W, notch=0.0, cup=.2, point=0.0, nu=4, nv=6):
    """One petal from the origin toward +z.  notch: heart-shaped tip; point: pointed tip; cup: rises to the rim."""
    def f(u, v):
        s = 2 * u - 1
        t = v if point else np.sin(v * math.pi / 2)
        if point:
            w = np.sin(math.pi * np.clip(t, 0, 1) ** .80) ** .85 + .05 * (1 - t)
        else:
            w = np.where(t < .62, .12 + .88 * np.sin(math.pi / 2 * t / .62), np.sqrt(np.clip(1 - ((t - .62) / .38) ** 2 * (.62 if notch else 1), 0, 1)))
        z = L * (t - (.13 if notch else 0) * s ** 2 * t ** 4 - notch * t ** 6 * np.clip(1 - np.abs(s) * 1.5, 0, 1))
        y = cup * L * (t ** 2 * .75 + .30 * s ** 2 * np.sin(math.pi * t))
        return s * w * W / 2, y, z
    return sheet(f, nu, nv, size=(.10, .10), flip=True)


def blossom(kind, r, seed=0):
    """Petals and heart of one tea flower, lying on y = 0; r: its reach on the water."""
    rs = R(seed + 5)
    n, W, notch, cup, point, base, tip = dict(
        spring=(5, .90, .20, .22, 0, 'E58F98', 'FCE6E1'), summer=(6, .46, 0, .24, 1, 'DDE3B4', 'FFFDF4'),
        autumn=(4, .92, 0, .36, 0, 'D08A38', 'F3BE55'), winter=(5, .88, 0, .34, 0, 'F6D9CC', 'D9786A'))[kind]
    pet, heart = [], []
    small = kind == 'autumn'
    for i in range(n):
        q = petal(r, r * W * rs.uniform(.93, 1.05), notch, cup * rs.uniform(.7, 1.3), point, 2 if small else 4, 4 if small else 6)
        t = np.clip(q.V[:, 2] / r, 0, 1)
        pet.append(turned(shade(q, base, tip, t ** (1.0 if kind == 'spring' else 1.3)), i * 360 / n + rs.uniform(-5, 5), rs.uniform(-2, 5), (0, .0004 * (i % 2) + r * .02, 0)))
    if kind == 'summer':
        heart.append(shade(turned(ball(r * .13, .7, 8, 5), at=(0, r * .08, 0)), 'leaf_l'))
    elif small:
        heart.append(shade(turned(ball(r * .20, .7, 6, 4), at=(0, r * .12, 0)), '9A5A2A'))
    else:
        heart.append(shade(turned(ball(r * .12, .6, 8, 5), at=(0, r * .08, 0)), 'C2604F' if kind == 'spring' else 'F2E8D5'))
        m = 6 if kind == 'spring' else 9
        for i in range(m):
            a, l = i * 2 * math.pi / m + .3, r * rs.uniform(.30, .42)
            e = np.array([math.sin(a) * l, r * .30, math.cos(a) * l])
            heart.append(shade(tube([(0, r * .08, 0), e], r * .018, 3, 1, False), 'F6DCCB'))
            heart.append(shade(turned(ball(r * .052, 1, 5, 4), at=e), 'D9A84E'))
    return pet, heart


def tea_flower(season):
    """A blossom for the tea.  Petals and Heart are children; autumn is a cluster of separate blossoms."""
    p = Piece('flower_' + season, foot=0)
    p.reach, p.crease = .004, .45
    r = dict(spring=.0106, summer=.0063, winter=.0088).get(season)
    if season != 'autumn':
        pet, heart = blossom(season, r, 3)
        p.node('Petals').add(pet, 'LeafPaper', tone=.02, wear=0)
        p.node('Heart').add(heart, 'LeafPaper', tone=0, wear=0)
        return p
    for i, (x, z) in enumerate(((.0002, .0004), (.0034, .0016), (-.0030, .0022), (.0014, -.0034), (-.0026, -.0024), (.0004, .0042))):
        pet, heart = blossom('autumn', .00235 if i else .0026, i)
        y = .0006 * ((i * 2) % 3)
        p.node('Blossom%d' % i, (x, y, z))
        p.add([turned(q, i * 37, (0, 7, -6, 5, -7, 8)[i], (x, y, z)) for q in pet + heart], 'LeafPaper', tone=.02, wear=0)
    return p
