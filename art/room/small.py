"""Small parts that several toys share."""
from kit import *


def empty(p, name, at, parent=None):
    """An anchor without a mesh that may carry others."""
    p.nodes[name] = dict(parts=None, pivot=np.array(at, float), parent=parent)
    return p


def slab(size, at=(0, 0, 0)):
    """A plain little block of 12 triangles standing on at (comb teeth, strips)."""
    x, y, z = np.array(size) / 2
    V, F = [], []
    for a in range(3):
        b, c = (a + 1) % 3, (a + 2) % 3
        for s in (1, -1):
            q = np.zeros((4, 3))
            q[:, a] = s * (x, y, z)[a]
            q[:, b] = np.array([-1, 1, 1, -1]) * (x, y, z)[b]
            q[:, c] = np.array([-1, -1, 1, 1]) * (x, y, z)[c]
            V.append(q)
            f = np.arange(4) + 4 * (len(V) - 1)
            F.append(f if s > 0 else f[::-1])
    V = np.concatenate(V) + (0, y, 0) + np.asarray(at, float)
    return Part(V, np.array(F), V[:, [0, 2]].copy(), None, np.repeat(np.arange(6), 4))


def stud(at, out, r, h):
    """A pin of four triangles."""
    out = np.asarray(out, float) / np.linalg.norm(out)
    a = np.cross(out, [1, 0, 0.01])
    a /= np.linalg.norm(a)
    b = np.cross(out, a)
    at = np.asarray(at, float)
    V = np.array([at + a * r, at + b * r, at - a * r, at - b * r, at + out * h])
    return Part(V, np.array([[0, 1, 4], [1, 2, 4], [2, 3, 4], [3, 0, 4]]))


def dab(r, at, out=(0, 1, 0), n=7, h=.22, squash=1.0):
    """A dab of paint: n triangles, its middle a little raised."""
    out = np.asarray(out, float) / np.linalg.norm(out)
    a = np.cross([0, 1, .01] if abs(out[1]) < .9 else [1, 0, .01], out)
    a /= np.linalg.norm(a)
    b = np.cross(out, a)
    t = np.arange(n) * 2 * math.pi / n + .3
    at = np.asarray(at, float)
    V = np.concatenate([[at + out * r * h], at + r * (np.cos(t)[:, None] * a + np.sin(t)[:, None] * b * squash)])
    i = np.arange(n)
    return Part(V, np.stack([0 * i, i + 1, (i + 1) % n + 1], 1), V[:, :2].copy())


def mark5(r, at, yaw=0, pitch=0, roll=0, h=.0010):
    """A painted star, front only, in the x-y plane."""
    k = np.arange(10)
    rad = np.where(k % 2, .5, 1.0) * r
    V = np.concatenate([[[0, 0, h]], np.stack([rad * np.sin(-k * math.pi / 5), rad * np.cos(k * math.pi / 5), 0. * k], 1)])
    return turned(Part(V, np.stack([0 * k, k + 1, (k + 1) % 10 + 1], 1)), yaw, pitch, at, roll=roll)


def bird(c, x, y, s, look=1, body='ink'):
    """The little crow, painted: s is its height."""
    c.leaf(x - look * s * .10, y - s * .05, 200 if look > 0 else -20, s * .62, s * .22, body)
    c.disc(x, y, s * .30, body, squash=.95)
    c.disc(x + look * s * .16, y - s * .30, s * .20, body)
    c.leaf(x + look * s * .32, y - s * .30, -8 if look > 0 else 188, s * .20, s * .11, 'F2B93C')
    c.disc(x + look * s * .21, y - s * .34, s * .035, 'cream')
    for k in (-.06, .10):
        c.line([(x + k * s, y + s * .26), (x + k * s, y + s * .42)], s * .018, 'D9A84E')
    return c


def keep_uv(part, *a, **k):
    """turned() without the shift of the paint: for pictures."""
    q = turned(part, *a, **k)
    q.UV = part.UV.copy()
    return q


def decal(w, h, at, pitch=0, yaw=0):
    """A flat picture (w, h) in the x-y plane, looking at +z, then turned; UV 0..1, top is up."""
    return keep_uv(sheet(lambda u, v: ((u - .5) * w, (v - .5) * h, 0 * u), 2, 2), yaw, pitch, at)


def disc_map(r, y, seg=22):
    """A flat disc whose picture fills it."""
    a = np.linspace(0, 2 * math.pi, seg, endpoint=False)
    V = np.concatenate([[[0, y, 0]], np.stack([r * np.sin(a), 0 * a + y, r * np.cos(a)], 1)])
    i = np.arange(seg)
    return Part(V, np.stack([0 * i, i + 1, (i + 1) % seg + 1], 1), np.stack([.5 + V[:, 0] / r / 2, .5 - V[:, 2] / r / 2], 1))


def cutout(outline, thick, r=.003, round=4):
    """A board sawn along an outline in the x-y plane, its edges sanded; a point given twice stays a corner."""
    from mathutils.geometry import tessellate_polygon
    P = np.asarray(outline, float)
    P = rounded(np.concatenate([P, P[:1]]), round)[:-1]
    P = P[np.linalg.norm(P - np.roll(P, 1, 0), axis=1) > 1e-5]
    a, b = P - np.roll(P, 1, 0), np.roll(P, -1, 0) - P
    if np.sum(P[:, 0] * np.roll(P[:, 1], -1) - np.roll(P[:, 0], -1) * P[:, 1]) < 0:
        P, a, b = P[::-1], -b[::-1], -a[::-1]
    way = a / np.linalg.norm(a, axis=1)[:, None] + b / np.linalg.norm(b, axis=1)[:, None]
    inward = np.stack([-way[:, 1], way[:, 0]], 1) / np.maximum(np.linalg.norm(way, axis=1), .5)[:, None]
    n, h = len(P), thick / 2
    rings = [np.c_[P + inward * i, np.full(n, z)] for i, z in ((r, h), (0, h - r), (0, r - h), (r, -h))]
    V = np.concatenate(rings)
    i, j = np.arange(n), np.roll(np.arange(n), -1)
    side = np.concatenate([np.stack([k * n + i, k * n + n + i, k * n + n + j, k * n + j], 1) for k in range(3)])
    cap = np.array(tessellate_polygon([[(x, y, 0) for x, y in rings[0][:, :2]]]))
    u, v = rings[0][cap[:, 1]] - rings[0][cap[:, 0]], rings[0][cap[:, 2]] - rings[0][cap[:, 0]]
    cap = np.where((u[:, 0] * v[:, 1] - u[:, 1] * v[:, 0] < 0)[:, None], cap[:, ::-1], cap)
    edge = np.repeat([.3, 1., 1., .3], n)
    return Part(V, [side, np.concatenate([cap, cap[:, ::-1] + 3 * n])], V[:, :2].copy(), edge)


def ring_of(r, y, thick, seg=20, sides=5, squash=1.0):
    """A wire or cord lying round."""
    t = np.linspace(math.pi, 3 * math.pi, seg + 1)
    return tube(np.stack([r * np.sin(t), y + 0 * t, r * squash * np.cos(t)], 1), thick, sides, 1, False)


def facing(p, yaw, size=1.0):
    """Turns everything made so far, for what looks best from its side; size: the whole thing a little larger."""
    for n in p.nodes.values():
        for part, _ in n['parts'] or []:
            part.moved(rot=(0, yaw, 0), scale=size)
        n['pivot'] = rotation((0, yaw, 0)) @ n['pivot'] * size
    return p


def petal(length, width, droop=.1, fold=.15, at=.58):
    """The cheapest leaf: five points from the origin toward +z, face up."""
    V = [(0, 0, 0), (-width / 2, fold * width / 2, length * at), (0, 0, length * at), (width / 2, fold * width / 2, length * at), (0, -droop * length, length)]
    return Part(V, np.array([[0, 1, 2], [0, 2, 3], [1, 4, 2], [2, 4, 3]]), np.array(V)[:, [0, 2]])


def leaflet(length, width, droop=.1, cup=.12):
    """A round little leaf of six points, for crowns with many."""
    V = [(0, 0, 0), (-width * .46, cup * width, length * .34), (width * .46, cup * width, length * .34),
         (-width * .36, cup * width - droop * length * .5, length * .74), (width * .36, cup * width - droop * length * .5, length * .74), (0, -droop * length, length)]
    return Part(V, np.array([[0, 1, 2], [1, 3, 2], [2, 3, 4], [3, 5, 4]]), np.array(V)[:, [0, 2]])


def pane(w, h, at=(0, 0, 0)):
    """A flat oblong that stands on `at` and looks at +z."""
    V = np.array([(-w / 2, 0, 0), (w / 2, 0, 0), (w / 2, h, 0), (-w / 2, h, 0)]) + np.asarray(at, float)
    return Part(V, np.array([[0, 1, 2, 3]]), V[:, :2].copy())


def bead(r, at=(0, 0, 0), tall=1.0):
    """A grain of eight triangles."""
    V = np.array([(0, tall, 0), (1, 0, 0), (0, 0, -1), (-1, 0, 0), (0, 0, 1), (0, -tall, 0)]) * r + np.asarray(at, float)
    return Part(V, np.array([[0, 4, 1], [0, 1, 2], [0, 2, 3], [0, 3, 4], [5, 1, 4], [5, 2, 1], [5, 3, 2], [5, 4, 3]]), V[:, :2].copy())
