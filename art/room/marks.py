"""Painted marks, and helpers of everything that was thrown on a wheel."""
from kit import *


def shade(part, base, tip=None, by=None):
    """Paints a part for a white material: one colour, or base to tip along `by` (0..1 per corner)."""
    a, w = rgb(base), rgb('white')
    c = a[None] if tip is None else a[None] + (rgb(tip) - a)[None] * np.clip(by, 0, 1)[:, None]
    part.C = part.C * np.clip(c / w, 0, 1)
    return part


def body(profile, k=2, wobble=0.0, seed=0):
    """The outer wall of a lathe with the same numbers: radius(height, angle)."""
    Q = rounded(profile, k)
    top = int(np.argmax(Q[:, 1] + 1e-6 * Q[:, 0]))
    low = int(np.argmin(Q[:top, 1] - 1e-4 * Q[:top, 0]))
    Q = Q[low:top + 1]
    ph = np.random.default_rng(abs(int(seed))).random(3) * 6.28
    return lambda h, a: np.interp(h, np.maximum.accumulate(Q[:, 1]), Q[:, 0]) * (1 + wobble * (np.sin(2 * a + ph[0]) + .6 * np.sin(3 * a + ph[1])))


def wrap(part, radius, at=0.0, y=0.0, out=.0004):
    """Lays a flat part (x-y plane) round a turned body: at = degrees from the front."""
    h = part.V[:, 1] + y
    a = part.V[:, 0] / np.maximum(radius(h, 0 * h), 1e-3) + math.radians(at)
    q = radius(h, a) + part.V[:, 2] + out
    part.V = np.stack([q * np.sin(a), h, q * np.cos(a)], 1)
    return part


def flat_leaf(length, width, ang, at=(0, 0), n=4, shape=.9):
    """A painted leaf in the x-y plane."""
    q = leaf(length, width, 0, 0, n=n, shape=shape)
    c, s = math.cos(math.radians(ang)), math.sin(math.radians(ang))
    x, y = q.V[:, 2], -q.V[:, 0]
    q.V = np.stack([at[0] + x * c - y * s, at[1] + x * s + y * c, 0 * x], 1)
    f = q.F[0] if isinstance(q.F, list) else q.F
    n_ = np.cross(q.V[f[0][1]] - q.V[f[0][0]], q.V[f[0][2]] - q.V[f[0][0]])
    if n_[2] < 0:
        q.F = [g[:, ::-1] for g in q.F]
    return q


def dot(r, at=(0, 0), seg=10):
    a = np.linspace(0, 2 * math.pi, seg, endpoint=False)
    V = np.concatenate([[[at[0], at[1], 0]], np.stack([at[0] + r * np.cos(a), at[1] + r * np.sin(a), 0 * a], 1)])
    i = np.arange(seg)
    return Part(V, np.stack([0 * i, i + 1, (i + 1) % seg + 1], 1))


def flower_mark(r, at=(0, 0), n=5, turn=0):
    """A painted blossom: petals and heart."""
    return [flat_leaf(r, r * .80, turn + i * 360 / n, at, 3, 1.25) for i in range(n)], dot(r * .28, at, 8)


def bake(p, common, groups):
    """Creases for things that never show together: each group is baked with the common parts only."""
    def run(parts, paint_these):
        V = np.concatenate([q.V for q in parts])
        start = np.cumsum([0] + [len(q.V) for q in parts])
        N = np.concatenate([normals(q.V, q.F, q.sid) for q in parts])
        k = smooth(.12, .85, creases(V, N, [f + s for q, s in zip(parts, start) for f in q.F], p.reach))
        for q, s in zip(parts, start):
            if any(q is t for t in paint_these):
                q.C = q.C * (1 - q.crease * k[s:s + len(q.V), None] * (1 - CREASE))
    run(common + groups[0], common)
    for g in groups:
        run(common + g, g)
    p.crease = 0


def parts_of(p, *names):
    return [q for n in names for q, _ in p.nodes[n]['parts'] or []]
