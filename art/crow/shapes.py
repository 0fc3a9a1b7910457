"""Shapes from numbers: clay pressed together out of distance fields, and feathers lofted along lines.

Metres, y up.
"""
import math

import numpy as np


# ------------------------------------------------------------------------------------------ small maths
def vec(*a):
    return np.array(a[0] if len(a) == 1 else a, float)


def unit(v):
    v = vec(v)
    return v / np.maximum(np.linalg.norm(v, axis=-1, keepdims=True), 1e-12)


def ramp(a, b, x):
    """Smooth 0..1 while x runs from a to b (a may be larger than b)."""
    t = np.clip((x - a) / (b - a), 0, 1)
    return t * t * (3 - 2 * t)


def curve(xs, ys, x):
    """A smooth line through a few control values (Catmull-Rom; ys may be vectors)."""
    xs, ys, x = vec(xs), vec(ys), np.asarray(x, float)
    i = np.clip(np.searchsorted(xs, x, side="right") - 1, 0, len(xs) - 2)
    slope = np.gradient(ys, xs, axis=0)
    d = xs[i + 1] - xs[i]
    t = (x - xs[i]) / d
    if ys.ndim > 1:
        t, d = t[..., None], d[..., None]
    return ((1 + 2 * t) * (1 - t) ** 2 * ys[i] + t * (1 - t) ** 2 * d * slope[i]
            + t * t * (3 - 2 * t) * ys[i + 1] + t * t * (t - 1) * d * slope[i + 1])


def rot(axis, degrees):
    a, n = math.radians(degrees), unit(axis)
    k = vec([[0, -n[2], n[1]], [n[2], 0, -n[0]], [-n[1], n[0], 0]])
    return np.eye(3) + math.sin(a) * k + (1 - math.cos(a)) * k @ k


def quat(m):
    """The turn in a matrix, whatever its scale, as x, y, z, w."""
    r = m[:3, :3] / np.linalg.norm(m[:3, :3], axis=0)
    four = 1 + np.array([[1, -1, -1], [-1, 1, -1], [-1, -1, 1], [1, 1, 1]]) @ np.diag(r)
    k = int(four.argmax())                                   # the largest part divides best
    s = math.sqrt(max(four[k], 1e-12)) / 2
    q = np.zeros(4)
    q[k] = s
    odd, even = (r[2, 1] - r[1, 2], r[0, 2] - r[2, 0], r[1, 0] - r[0, 1]), (r[1, 0] + r[0, 1], r[0, 2] + r[2, 0], r[2, 1] + r[1, 2])
    if k == 3:
        q[:3] = odd
    else:
        q[3] = odd[k]
        for j in range(3):
            if j != k:
                q[j] = even[j + k - 1]
    q[[i for i in range(4) if i != k]] /= 4 * s
    return q


def slerp(a, b, share):
    d = a @ b
    b, d = (b, d) if d >= 0 else (-b, -d)
    if d > .9999:
        q = a + (b - a) * share
        return q / np.linalg.norm(q)
    t = math.acos(d)
    return (math.sin((1 - share) * t) * a + math.sin(share * t) * b) / math.sin(t)


def turn_of(q):
    x, y, z, w = q
    return vec([[1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)],
                [2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)],
                [2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)]])


def linear(rgb):
    c = vec(rgb)
    return np.where(c <= 0.04045, c / 12.92, ((c + 0.055) / 1.055) ** 2.4)


# ------------------------------------------------------------------------------------------ a part of the bird
class Part:
    """Points, faces, tint (0.5 = the plain body colour) and bone weights; parts are added up into one mesh."""

    def __init__(self, v, f, tint=(0.5, 0.5, 0.5), normals=None, mat=0):
        self.v, self.f = vec(v), [tuple(int(i) for i in q) for q in f]
        self.c = np.tile(vec(tint), (len(self.v), 1)) if np.ndim(tint) == 1 else vec(tint)
        self.rim = np.ones(len(self.v))                      # how much of the warm rim light may reach a point
        self.n = normals
        self.m = [mat] * len(self.f)
        self.w = {}

    def weights(self, table):
        self.w = {k: np.broadcast_to(w, len(self.v)).astype(float) for k, w in table.items()}
        return self

    def smooth_normals(self):
        n = np.zeros_like(self.v)
        for q in self.f:
            p = self.v[list(q)]
            k = np.cross(p[2] - p[0], p[-1] - p[1]) if len(q) == 4 else np.cross(p[1] - p[0], p[2] - p[0])
            for i in q:
                n[i] += k
        return unit(n)

    def facing(self, way):
        """Turns the faces over if they look against `way`, as open sheets may: only one side of them is drawn."""
        looks = sum(np.cross(self.v[q[1]] - self.v[q[0]], self.v[q[-1]] - self.v[q[0]]) @ np.broadcast_to(way, self.v.shape)[q[0]]
                    for q in self.f)
        if looks < 0:
            self.f = [q[::-1] for q in self.f]
        return self

    def mirrored(self):
        flip = vec(-1, 1, 1)
        p = Part(self.v * flip, [q[::-1] for q in self.f], self.c, None if self.n is None else self.n * flip)
        p.m, p.rim = list(self.m), self.rim
        swap = lambda k: k[:-1] + {"L": "R", "R": "L"}[k[-1]] if k[-2:] in (".L", ".R") else k
        p.w = {swap(k): w for k, w in self.w.items()}
        return p


def join(parts):
    out, base = Part(np.zeros((0, 3)), []), 0
    out.n, out.rim = np.zeros((0, 3)), np.zeros(0)
    names = sorted({k for p in parts for k in p.w})
    out.w = {k: np.zeros(0) for k in names}
    for p in parts:
        out.f += [tuple(i + base for i in q) for q in p.f]
        out.m += p.m
        out.v, out.c, out.rim = np.vstack([out.v, p.v]), np.vstack([out.c, p.c]), np.append(out.rim, p.rim)
        out.n = np.vstack([out.n, p.smooth_normals() if p.n is None else p.n])
        for k in names:
            out.w[k] = np.append(out.w[k], p.w.get(k, np.zeros(len(p.v))))
        base += len(p.v)
    return out


# ------------------------------------------------------------------------------------------ clay: distance fields
def egg(centre, radii, nose_up=0.0, lean=0.0):
    """Distance to an ellipsoid, tipped nose-up about x and leaned about z (degrees)."""
    a, b = math.radians(nose_up), math.radians(lean)
    rx = vec([[1, 0, 0], [0, math.cos(a), math.sin(a)], [0, -math.sin(a), math.cos(a)]])
    rz = vec([[math.cos(b), -math.sin(b), 0], [math.sin(b), math.cos(b), 0], [0, 0, 1]])
    turn, c, r = rx @ rz, vec(centre), vec(radii)

    def field(p):
        q = (p - c) @ turn
        k0 = np.linalg.norm(q / r, axis=-1)
        k1 = np.linalg.norm(q / r ** 2, axis=-1)
        return k0 * (k0 - 1) / np.maximum(k1, 1e-9)
    return field


def merge(k, *fields):
    """Clay pressed together: a union whose seams are filled over about k metres."""
    def field(p):
        d = fields[0](p)
        for f in fields[1:]:
            e = f(p)
            h = np.maximum(k - np.abs(d - e), 0) / k
            d = np.minimum(d, e) - h * h * k / 4
        return d
    return field


def slope(field, p, e=1e-4):
    axes = np.eye(3) * e
    return np.stack([field(p + a) - field(p - a) for a in axes], -1) / (2 * e)


def settle(field, p, level=0.0, steps=4):
    """Move points along the slope until they lie on the surface (or `level` above it)."""
    for _ in range(steps):
        g = slope(field, p)
        p = p - (field(p) - level)[..., None] * g / np.maximum((g * g).sum(-1, keepdims=True), 1e-9)
    return p


def skin_of(field, low, high, step):
    """An even quad mesh over a distance field: one point per cut cell, relaxed, then settled on the surface."""
    axes = [np.arange(a, b + step, step) for a, b in zip(low, high)]
    grid = np.stack(np.meshgrid(*axes, indexing="ij"), -1)
    inside = field(grid) < 0
    corners = sum(inside[i:i + inside.shape[0] - 1, j:j + inside.shape[1] - 1, k:k + inside.shape[2] - 1].astype(int)
                  for i in (0, 1) for j in (0, 1) for k in (0, 1))
    cut = (corners > 0) & (corners < 8)
    number = np.full(cut.shape, -1)
    number[cut] = np.arange(cut.sum())
    v = vec(low) + (np.argwhere(cut) + 0.5) * step
    faces = []
    for axis in range(3):
        b, c = (axis + 1) % 3, (axis + 2) % 3
        first = np.take(inside, range(inside.shape[axis] - 1), axis)
        second = np.take(inside, range(1, inside.shape[axis]), axis)
        for cell in np.argwhere(first != second):
            ring = []
            for db, dc in ((-1, -1), (0, -1), (0, 0), (-1, 0)):
                q = cell.copy()
                q[b] += db
                q[c] += dc
                ring.append(number[tuple(q)])
            faces.append(ring if first[tuple(cell)] else ring[::-1])
    faces = np.array(faces)
    edges = np.vstack([faces[:, [i, (i + 1) % 4]] for i in range(4)])
    for _ in range(12):
        total, count = np.zeros_like(v), np.zeros(len(v))
        np.add.at(total, edges[:, 0], v[edges[:, 1]])
        np.add.at(total, edges[:, 1], v[edges[:, 0]])
        np.add.at(count, edges[:, 0], 1)
        np.add.at(count, edges[:, 1], 1)
        v = settle(field, v * 0.4 + 0.6 * total / count[:, None], steps=2)
    return Part(v, faces, normals=unit(slope(field, v)))


# ------------------------------------------------------------------------------------------ lofts: feathers, limbs
def grid_faces(rows, cols, ring=False):
    """Quads over points that lie row by row; `ring` closes every row."""
    return [(i * cols + j, (i + 1) * cols + j, (i + 1) * cols + (j + 1) % cols, i * cols + (j + 1) % cols)
            for i in range(rows - 1) for j in range(cols if ring else cols - 1)]


def loft(path, wide, thick, face, sides=6, tint=(.5, .5, .5)):
    """A closed limb of oval section along a path; `face` is where its flat side looks, radii may vary along it."""
    path = vec(path)
    wide, thick = np.broadcast_to(vec(wide), len(path)), np.broadcast_to(vec(thick), len(path))
    go = unit(np.gradient(path, axis=0))
    side = unit(np.cross(go, np.broadcast_to(vec(face), go.shape)))
    up = np.cross(side, go)
    turn = np.arange(sides) * 2 * math.pi / sides
    rings = (path[:, None] + side[:, None] * (wide[:, None] * np.cos(turn))[..., None]
             + up[:, None] * (thick[:, None] * np.sin(turn))[..., None])
    caps = [path[0] - go[0] * min(wide[0], thick[0]) * .7, path[-1] + go[-1] * min(wide[-1], thick[-1]) * .9]
    n, last = len(path), (len(path) - 1) * sides
    a, z = n * sides, n * sides + 1
    nxt = [(j + 1) % sides for j in range(sides)]
    f = grid_faces(n, sides, ring=True)
    f += [(a, j, nxt[j]) for j in range(sides)] + [(z, last + nxt[j], last + j) for j in range(sides)]
    return Part(np.vstack([rings.reshape(-1, 3), caps]), f, tint)


PADDLE = ([0, .25, .55, .8, 1], [.50, .84, 1, .92, .80])     # a wing feather: broad, with a round end
LICK = ([0, .2, .5, .8, 1], [.86, 1, .70, .30, .06])         # a lock of down: plump, running out to a soft point


def leaf(base, tip, width, thick, face, bend=0.0, cup=0.0, shape=PADDLE, rows=7, tint=(.5, .5, .5), sides=6):
    """A feather from base to tip, `bend` sideways and `cup` towards its face, as shares of its length."""
    base, along = vec(base), vec(tip) - vec(base)
    side = unit(np.cross(along, vec(face)))
    up = unit(np.cross(side, along))
    length = np.linalg.norm(along)
    s = np.sin(np.linspace(0, math.pi / 2, rows))
    path = base + np.outer(s, along) + np.outer(s * s * length, side * bend + up * cup)
    full = curve(*shape, s)
    if shape is PADDLE:
        full = full * np.sqrt(np.maximum(1 - np.maximum((s - .78) / .225, 0) ** 2, 0.0))
        body = np.sqrt(np.maximum(1 - s ** 3, .03))
    else:
        body = full
    return loft(path, full * width / 2, body * thick / 2, up, sides, tint)
