"""Shapes. Each is a Part: points, faces and paint at the corners, with a little of the unevenness of things made
by hand."""
import math

import numpy as np

from .noise import *


class Part:
    def __init__(self, V, F, UV=None, edge=None, sid=None):
        self.V = np.asarray(V, float)
        self.F = [np.asarray(f, int) for f in (F if isinstance(F, list) else [F])]     # arrays (m, 3|4)
        n = len(self.V)
        self.UV = np.zeros((n, 2)) if UV is None else np.asarray(UV, float)            # metres
        self.edge = np.zeros(n) if edge is None else np.asarray(edge, float)           # 1 on worn edges
        self.sid = np.zeros(n, int) if sid is None else np.asarray(sid, int)           # smoothing group
        self.C = np.ones((n, 3))

    def moved(self, at=(0, 0, 0), rot=(0, 0, 0), scale=1.0):
        self.V = self.V * scale @ rotation(rot).T + np.asarray(at, float)
        return self

    def bent(self, f):
        """Free deformation: f(V) -> V."""
        self.V = f(self.V)
        return self


def rotation(deg):
    """Turn about x, then z, then y (degrees), game axes."""
    x, y, z = np.radians(deg)
    cx, sx, cy, sy, cz, sz = math.cos(x), math.sin(x), math.cos(y), math.sin(y), math.cos(z), math.sin(z)
    rx = np.array([[1, 0, 0], [0, cx, -sx], [0, sx, cx]])
    ry = np.array([[cy, 0, sy], [0, 1, 0], [-sy, 0, cy]])
    rz = np.array([[cz, -sz, 0], [sz, cz, 0], [0, 0, 1]])
    return ry @ rz @ rx


def join(parts):
    """Several parts as one (one material)."""
    V, F, UV, E, S, C, n, s = [], [], [], [], [], [], 0, 0
    for p in parts:
        V.append(p.V), UV.append(p.UV), E.append(p.edge), S.append(p.sid + s), C.append(p.C)
        F += [f + n for f in p.F]
        n += len(p.V)
        s += int(p.sid.max(initial=0)) + 1
    q = Part(np.concatenate(V), F, np.concatenate(UV), np.concatenate(E), np.concatenate(S))
    q.C = np.concatenate(C)
    return q


def grid_faces(nu, nv, flip=False):
    """Quads of a (nu+1) x (nv+1) lattice stored row by row (v outer)."""
    i, j = np.meshgrid(np.arange(nu), np.arange(nv))
    a = (j * (nu + 1) + i).ravel()
    q = np.stack([a, a + 1, a + nu + 2, a + nu + 1], 1)
    return q[:, ::-1] if flip else q


def box(size, r=None, cuts=(1, 1, 1), steps=1, uneven=0.004, seed=0, taper=0.0, grain=None):
    """A rounded box standing on y = 0.  r: edge radius; uneven: hand-made wobble in metres;
    taper: how much narrower the top is; grain: axis of the strokes (default the longest)."""
    size = np.asarray(size, float)
    h = size / 2
    r = min(size) * 0.18 if r is None else min(r, min(size) * 0.49)
    ang = np.linspace(math.pi / 4, 0, steps + 1)
    g = int(np.argmax(size)) if grain is None else grain
    V, F, UV, n = [], [], [], 0

    def marks(a):
        bevel = -h[a] + r - r * np.tan(ang)
        flat = np.linspace(-h[a] + r, h[a] - r, cuts[a] + 1)
        return np.concatenate([bevel[:-1], flat, -bevel[:-1][::-1]])
    rs = np.random.default_rng(abs(int(seed)))
    off = rs.random(2) * 7
    for a in range(3):
        b, c = (a + 1) % 3, (a + 2) % 3
        mb, mc = marks(b), marks(c)
        B, C = np.meshgrid(mb, mc)
        for s in (1, -1):
            P = np.zeros((B.size, 3))
            P[:, a], P[:, b], P[:, c] = s * h[a], B.ravel(), C.ravel()
            V.append(P)
            F.append(grid_faces(len(mb) - 1, len(mc) - 1, s < 0) + n)
            n += len(P)
            u, v = (b, c) if b == g or (c != g and size[b] >= size[c]) else (c, b)
            UV.append(np.stack([P[:, u] + off[0], P[:, v] + off[1] + a * 0.37 + s * 0.11], 1))
    V = np.concatenate(V)
    q = np.clip(V, -(h - r), h - r)
    d = V - q
    ln = np.linalg.norm(d, axis=1, keepdims=True)
    V = q + r * d / np.maximum(ln, 1e-9)
    axes = np.sort(np.abs(d) / np.maximum(ln, 1e-9), axis=1)
    edge = smooth(0.3, 0.7, axes[:, 1])
    if taper:
        V[:, [0, 2]] *= (1 - taper * (V[:, 1:2] / size[1] + 0.5))
    V[:, 1] += h[1]
    if uneven:
        k = 2.2 / max(size.max(), 0.05)
        V = V + uneven * np.stack([noise3(V * k + 5 * i, seed + i) for i in range(3)], 1)
    return Part(V, np.concatenate(F), np.concatenate(UV), edge)


def rounded(P, k):
    """Rounds a line of points: k new points per span.  A point given twice stays a corner."""
    P = np.asarray(P, float)
    if k <= 1 or len(P) < 3:
        return P
    runs, start = [], 0
    for i in range(1, len(P)):
        if np.allclose(P[i], P[i - 1]):
            runs.append(P[start:i])
            start = i
    runs.append(P[start:])
    out = []
    for R in runs:
        if len(R) < 3:
            out.append(R)
            continue
        Q = np.concatenate([[2 * R[0] - R[1]], R, [2 * R[-1] - R[-2]]])
        t = np.linspace(0, 1, k, endpoint=False)[:, None]
        seg = [0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t ** 2 + (3 * b - a - 3 * c + d) * t ** 3)
               for a, b, c, d in zip(Q[:-3], Q[1:-2], Q[2:-1], Q[3:])]
        out.append(np.concatenate(seg + [R[-1:]]))
    return np.concatenate(out)


def lathe(profile, seg=20, round=3, wobble=0.012, seed=0, squash=1.0):
    """A turned shape.  profile: (radius, height) from the bottom up; give a point twice for a
    sharp corner.  wobble: how far from a perfect circle the potter was."""
    P = rounded(profile, round)
    P[:, 0] = np.maximum(P[:, 0], 0)
    rows = len(P)
    th = np.linspace(math.pi, 3 * math.pi, seg + 1)       # the seam of its paint is at the back ...
    rs = np.random.default_rng(abs(int(seed)))
    ph = rs.random(3) * 6.28
    wob = 1 + wobble * (np.sin(2 * th + ph[0]) + 0.6 * np.sin(3 * th + ph[1]))
    R = P[:, :1] * wob[None]
    Y = P[:, 1:2] + wobble * 0.4 * R * np.sin(th + ph[2])[None]
    V = np.stack([R * np.sin(th)[None], Y, R * np.cos(th)[None] * squash], 2).reshape(-1, 3)
    ln = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(P, axis=0), axis=1))])
    rad = max(P[:, 0].max(), 1e-4)
    round_m = max(1, np.round(2 * math.pi * rad / .5)) * .5               # ... and closed: whole repeats go round
    UV = np.stack(np.broadcast_arrays(th[None] / (2 * math.pi) * round_m, ln[:, None]), 2).reshape(-1, 2) + rs.random(2) * 5
    sid, s = np.zeros(rows, int), 0
    for i in range(1, rows):
        s += np.allclose(P[i], P[i - 1])
        sid[i] = s
    F = grid_faces(seg, rows - 1)
    keep = np.repeat(np.linalg.norm(np.diff(P, axis=0), axis=1) > 1e-7, seg)
    return Part(V, tidy(V, F[keep]), UV, np.zeros(len(V)), np.repeat(sid, seg + 1))


def tidy(V, F):
    """Quads with a collapsed side become triangles."""
    a, b, c, d = (V[F[:, i]] for i in range(4))
    ab = np.linalg.norm(a - b, axis=1) < 1e-7
    cd = np.linalg.norm(c - d, axis=1) < 1e-7
    tri = np.concatenate([F[ab & ~cd][:, [0, 2, 3]], F[cd & ~ab][:, [0, 1, 2]]])
    return [x for x in (F[~ab & ~cd], tri) if len(x)]


def ball(r, squash=1.0, seg=14, rings=8, uneven=0.0, seed=0):
    a = np.linspace(-math.pi / 2, math.pi / 2, rings + 1)
    p = lathe(np.stack([r * np.cos(a), r * squash * np.sin(a)], 1), seg, 1, 0.0, seed)
    if uneven:
        p.V = p.V * (1 + uneven * noise3(p.V / r * 1.3 + seed, seed)[:, None])
    return p


def tube(points, r, seg=6, round=3, caps=True, flat=1.0):
    """A stem, wire, handle or rolled edge along points.  r: one radius or one per point;
    flat < 1 presses the section (a ribbon)."""
    P0 = np.asarray(points, float)
    P = rounded(P0, round)
    R = np.broadcast_to(np.asarray(r, float), (len(P0),)) if np.ndim(r) else np.full(len(P0), float(r))
    R = np.interp(np.linspace(0, 1, len(P)), np.linspace(0, 1, len(P0)), R)
    T = np.gradient(P, axis=0)
    T /= np.maximum(np.linalg.norm(T, axis=1, keepdims=True), 1e-9)
    n = np.cross(T[0], [0, 1, 0.01])
    if np.linalg.norm(n) < 0.1:
        n = np.cross(T[0], [1, 0, 0])
    N = [n / np.linalg.norm(n)]
    for t in T[1:]:
        n = N[-1] - t * np.dot(N[-1], t)
        N.append(n / max(np.linalg.norm(n), 1e-9))
    N = np.array(N)
    B = np.cross(T, N)
    th = np.linspace(0, 2 * math.pi, seg + 1)
    V = P[:, None] + R[:, None, None] * (N[:, None] * np.cos(th)[None, :, None] + B[:, None] * np.sin(th)[None, :, None] * flat)
    ln = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(P, axis=0), axis=1))])
    UV = np.stack(np.broadcast_arrays(ln[:, None], th[None] * R.max()), 2).reshape(-1, 2)
    F = [grid_faces(seg, len(P) - 1)]
    V = V.reshape(-1, 3)
    if caps:
        k = len(V)
        V = np.concatenate([V, P[:1], P[-1:]])
        UV = np.concatenate([UV, [[0, 0], [0, 0]]])
        i, last = np.arange(seg), (len(P) - 1) * (seg + 1)
        F.append(np.concatenate([np.stack([i + 1, i, np.full(seg, k)], 1),
                                 np.stack([i + last, i + 1 + last, np.full(seg, k + 1)], 1)]))
    return Part(V, F, UV)


def sheet(f, nu, nv, thick=0.0, size=(1, 1), flip=False):
    """Cloth, paper, ground: f(u, v) -> x, y, z over 0..1; thick > 0 gives a back and an edge.
    size: metres for the texture."""
    u, v = np.meshgrid(np.linspace(0, 1, nu + 1), np.linspace(0, 1, nv + 1))
    V = np.stack(np.broadcast_arrays(*f(u, v)), 2).astype(float).reshape(-1, 3)
    UV = np.stack([u.ravel() * size[0], v.ravel() * size[1]], 1)
    F = grid_faces(nu, nv, flip)
    if not thick:
        return Part(V, F, UV)
    N = normals(V, [F], np.zeros(len(V), int))
    W = V - N * thick
    n = len(V)
    rim = np.concatenate([np.arange(nu + 1), np.arange(1, nv + 1) * (nu + 1) + nu,
                          (nv * (nu + 1) + np.arange(nu))[::-1], (np.arange(1, nv) * (nu + 1))[::-1]])
    nxt = np.roll(rim, -1)
    side = np.stack([rim + 2 * n, rim + 3 * n, nxt + 3 * n, nxt + 2 * n], 1)
    side = side[:, ::-1] if flip else side
    sid = np.repeat([0, 1, 2, 2], n)
    p = Part(np.concatenate([V, W, V, W]), np.concatenate([F, F[:, ::-1] + n, side]), np.tile(UV, (4, 1)), None, sid)
    return p


def leaf(length, width, droop=0.3, fold=0.25, cup=0.0, n=5, shape=0.9, tip=1.0, twist=0.0, edge=0.0):
    """One leaf from the origin toward +z, face up.  droop: how far the tip sinks (share of the
    length); fold: keel along the middle; shape < 1 is widest near the stem (a heart), > 1 near the
    tip; edge: share of the width painted as a light margin (worn-edge channel)."""
    t = np.linspace(0, 1, n + 1)
    w = width / 2 * np.sin(math.pi * t ** shape) ** 0.75 * (1 - 0.25 * t * (tip > 1)) + width * 0.02
    w[-1] = width * 0.01
    y = -droop * length * t ** 2 + cup * length * np.sin(math.pi * t)
    z = length * (t - 0.12 * abs(droop) * t ** 2)
    cols = [-1, -1 + edge, 0, 1 - edge, 1] if edge else [-1, 0, 1]
    V, UV, E = [], [], []
    for i in range(n + 1):
        a = twist * t[i]
        for c in cols:
            x, h = w[i] * c, abs(c) * w[i] * fold
            V.append((x * math.cos(a), y[i] + h + x * math.sin(a), z[i]))
            UV.append((t[i] * length, c * width / 2))
            E.append(abs(c) if edge and abs(c) == 1 else 0)
    return Part(V, grid_faces(len(cols) - 1, n, True), UV, E)


def turned(part, yaw=0, pitch=0, at=(0, 0, 0), scale=1.0, roll=0):
    """A copy of a part: rolled about z, pitched up about x, yawed, moved."""
    q = Part(part.V.copy(), [f.copy() for f in part.F], part.UV + np.random.default_rng(int(abs(yaw * 13 + pitch * 7)) + 1).random(2),
             part.edge, part.sid)
    q.C = part.C.copy()
    V = part.V * scale @ rotation((0, 0, roll)).T @ rotation((-pitch, 0, 0)).T @ rotation((0, yaw, 0)).T
    q.V = V + np.asarray(at, float)
    return q


def cushion(w, h, d, puff=0.5, n=10, sag=0.0, seed=0):
    """A stuffed cushion lying on y = 0: full in the middle, pinched at the corners."""
    u, v = np.meshgrid(np.linspace(-1, 1, n + 1), np.linspace(-1, 1, n + 1))
    full = np.clip((1 - np.abs(u) ** 3) * (1 - np.abs(v) ** 3), 0, 1) ** puff
    ear = 1 + 0.05 * (np.abs(u) * np.abs(v)) ** 3 - 0.05 * (np.abs(u) ** 4 * (1 - v * v) + np.abs(v) ** 4 * (1 - u * u))
    x, z = u * w / 2 * ear, v * d / 2 * ear
    q = np.stack([x.ravel() / w * 4, z.ravel() / d * 4, np.zeros(x.size)], 1)
    lump = 1 + 0.10 * noise3(q, seed).reshape(x.shape)
    dent = 1 - sag * np.exp(-(u * u + v * v) * 3)
    top = np.stack([x, h * 0.45 + h * 0.55 * full * lump * dent, z], 2).reshape(-1, 3)
    bot = np.stack([x, h * 0.45 * (1 - full ** 0.7), z], 2).reshape(-1, 3)
    F = grid_faces(n, n, True)
    UV = np.stack([x.ravel(), z.ravel()], 1)
    return Part(np.concatenate([top, bot]), np.concatenate([F, F[:, ::-1] + len(top)]), np.tile(UV, (2, 1)))


def seam(w, h, d, r=0.004, n=10):
    """The piping around a cushion of the same measures."""
    t = np.linspace(-1, 1, n, endpoint=False)
    o = np.ones_like(t)
    u, v = np.concatenate([t, o, -t, -o, [-1]]), np.concatenate([-o, t, o, -t, [-1]])
    ear = 1 + 0.05 * (np.abs(u) * np.abs(v)) ** 3 - 0.05 * (np.abs(u) ** 4 * (1 - v * v) + np.abs(v) ** 4 * (1 - u * u))
    return tube(np.stack([u * w / 2 * ear, np.full(len(u), h * 0.45), v * d / 2 * ear], 1), r, 5, 1, False)


def star(r, depth, points=5, inner=0.5):
    """A soft puffy star in the x-y plane, centred."""
    k = np.arange(points * 2)
    a = k * math.pi / points
    rad = np.where(k % 2, inner, 1.0) * r
    ring = np.stack([rad * np.sin(a), rad * np.cos(a), np.zeros(len(k))], 1)
    V = np.concatenate([ring, [[0, 0, depth / 2]], [[0, 0, -depth / 2]]])
    i, j, n = k, np.roll(k, -1), len(k)
    F = np.concatenate([np.stack([j, i, np.full(n, n)], 1), np.stack([i, j, np.full(n, n + 1)], 1)])
    F = F.reshape(-1, 3)
    W = V[F].reshape(-1, 3)
    return Part(W, np.arange(len(W)).reshape(-1, 3), W[:, :2], None, np.repeat(np.arange(len(F)), 3))


def normals(V, F, sid):
    """Normals weighted by area: big flats stay flat, the rounded edge takes the turn."""
    key = np.concatenate([np.round(V * 2e4).astype(np.int64), sid[:, None]], 1)
    _, inv = np.unique(key, axis=0, return_inverse=True)
    inv = inv.ravel()
    acc = np.zeros((inv.max() + 1, 3))
    for f in F:
        if f.shape[1] == 4:
            n = np.cross(V[f[:, 2]] - V[f[:, 0]], V[f[:, 3]] - V[f[:, 1]])
        else:
            n = np.cross(V[f[:, 1]] - V[f[:, 0]], V[f[:, 2]] - V[f[:, 0]])
        for k in range(f.shape[1]):
            np.add.at(acc, inv[f[:, k]], n)
    N = acc[inv]
    return N / np.maximum(np.linalg.norm(N, axis=1, keepdims=True), 1e-12)


def polyline(pts, n):
    P = np.array(pts, float)
    t = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(P, axis=0), axis=1))])
    s = np.linspace(0, t[-1], n)
    return np.stack([np.interp(s, t, P[:, i]) for i in range(3)], 1)
