"""Noise for hand-made unevenness: one in space, one that tiles for pictures."""
import numpy as np

R = lambda seed: np.random.default_rng(abs(int(seed)))


def _hash(ix, iy, iz, seed):
    n = (ix * 374761393 + iy * 668265263 + iz * 2147483647 + seed * 974634777) & 0xFFFFFFFF
    n = ((n ^ (n >> 13)) * 1274126177) & 0xFFFFFFFF
    return ((n ^ (n >> 16)) & 0xFFFF) / 65535.0


def noise3(p, seed=0):
    """Smooth noise in -1..1 at points p (n, 3)."""
    p = np.asarray(p, float)
    i = np.floor(p).astype(np.int64)
    f = p - i
    f = f * f * (3 - 2 * f)
    out = 0
    for dx in (0, 1):
        for dy in (0, 1):
            for dz in (0, 1):
                w = (f[:, 0] if dx else 1 - f[:, 0]) * (f[:, 1] if dy else 1 - f[:, 1]) \
                    * (f[:, 2] if dz else 1 - f[:, 2])
                out = out + w * _hash(i[:, 0] + dx, i[:, 1] + dy, i[:, 2] + dz, seed)
    return out * 2 - 1


def cell_value(x, y, seed=0):
    """One value 0..1 per unit cell: patchwork."""
    return _hash(np.floor(x).astype(np.int64) + 99, np.floor(y).astype(np.int64) + 99, 0, seed)


def tile_noise(n, cu, cv, seed=0, octaves=1, shear=0):
    """Tiling noise 0..1, n x n pixels, cu x cv cells; shear (whole number) slants the strokes."""
    out, total, amp = np.zeros((n, n)), 0.0, 1.0
    v, u = np.meshgrid(np.arange(n) / n, np.arange(n) / n, indexing='ij')
    v = v + shear * u
    for o in range(octaves):
        a, b = cu * 2 ** o, cv * 2 ** o
        g = np.random.default_rng(abs(int(seed)) * 31 + o).random((b, a))
        x, y = u * a, v * b
        ix, iy = np.floor(x).astype(int), np.floor(y).astype(int)
        fx, fy = x - ix, y - iy
        fx, fy = fx * fx * (3 - 2 * fx), fy * fy * (3 - 2 * fy)
        s = lambda j, i: g[j % b, i % a]
        out += amp * ((s(iy, ix) * (1 - fx) + s(iy, ix + 1) * fx) * (1 - fy)
                      + (s(iy + 1, ix) * (1 - fx) + s(iy + 1, ix + 1) * fx) * fy)
        total += amp
        amp *= 0.5
    return out / total


def smooth(a, b, x):
    t = np.clip((np.asarray(x, float) - a) / (b - a), 0, 1)
    return t * t * (3 - 2 * t)


def strokes(g, steps=4, edge=0.35):
    """Turns smooth noise into laid-on paint: a few tones with soft brush edges."""
    x = g * steps
    i = np.floor(x)
    return (i + smooth(0.5 - edge / 2, 0.5 + edge / 2, x - i)) / steps
