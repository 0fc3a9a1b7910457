"""A tiny painter of flat pictures, and the small tiling paints that every surface wears.

Pictures are painted when a piece first asks for them and written beside the models that use them.
"""
import math
import struct
import zlib

import numpy as np

from .colour import *
from .noise import *


def save_png(path, img):
    """img (h, w, 3|4), display values 0..1, row 0 on top."""
    a = (np.clip(img, 0, 1) * 255 + 0.5).astype(np.uint8)
    h, w, c = a.shape
    raw = np.concatenate([np.zeros((h, 1), np.uint8), a.reshape(h, w * c)], 1).tobytes()

    def chunk(tag, data):
        return struct.pack('>I', len(data)) + tag + data + struct.pack('>I', zlib.crc32(tag + data))
    with open(path, 'wb') as f:
        f.write(b'\x89PNG\r\n\x1a\n' + chunk(b'IHDR', struct.pack('>IIBBBBB', w, h, 8, 6 if c == 4 else 2, 0, 0, 0))
                + chunk(b'IDAT', zlib.compress(raw, 6)) + chunk(b'IEND', b''))


def even(n):
    """The power of two that has hardly fewer pixels: one program then serves all pictures, where the
    processor draws."""
    low = 2 ** int(math.log2(n))
    return low * 2 if n > 1.15 * low else low


class Canvas:
    """Paints flat shapes with slightly shaky, soft edges.  Units: 0..w by 0..h, y DOWN."""

    def __init__(self, px, w=1.0, h=1.0, ground='cream', seed=1, part=False):
        """`part` of a larger picture, which takes it pixel by pixel."""
        self.nx, self.ny, self.w, self.h = int(px * w), int(px * h), w, h
        across = down = self.px = px
        if not part:
            self.nx, self.ny = even(self.nx), even(self.ny)
            across, down = self.nx / w, self.ny / h
            self.px = math.sqrt(across * down)
        y, x = np.meshgrid((np.arange(self.ny) + .5) / down, (np.arange(self.nx) + .5) / across, indexing='ij')
        q = np.stack([x.ravel() * 9, y.ravel() * 9, np.zeros(x.size)], 1)
        shake = 0.006
        self.x = x + shake * noise3(q, seed).reshape(x.shape)
        self.y = y + shake * noise3(q + 40, seed).reshape(x.shape)
        self.img = np.ones((self.ny, self.nx, 3)) * to_srgb(rgb(ground))
        self.alpha = np.ones((self.ny, self.nx))

    def fill(self, dist, color, opacity=1.0, soft=1.2):
        """dist < 0 is inside."""
        a = np.clip(0.5 - dist * self.px / soft, 0, 1) * opacity
        self.img = self.img * (1 - a[..., None]) + to_srgb(rgb(color)) * a[..., None]
        return self

    def disc(self, x, y, r, color, squash=1.0, **k):
        return self.fill(np.hypot(self.x - x, (self.y - y) / squash) - r, color, **k)

    def rect(self, x0, y0, x1, y1, color, round=0.0, **k):
        dx = np.abs(self.x - (x0 + x1) / 2) - (x1 - x0) / 2 + round
        dy = np.abs(self.y - (y0 + y1) / 2) - (y1 - y0) / 2 + round
        d = np.hypot(np.maximum(dx, 0), np.maximum(dy, 0)) + np.minimum(np.maximum(dx, dy), 0) - round
        return self.fill(d, color, **k)

    def line(self, pts, r, color, **k):
        d = np.full(self.x.shape, 9.0)
        for (ax, ay), (bx, by) in zip(pts[:-1], pts[1:]):
            vx, vy = bx - ax, by - ay
            t = np.clip(((self.x - ax) * vx + (self.y - ay) * vy) / max(vx * vx + vy * vy, 1e-9), 0, 1)
            d = np.minimum(d, np.hypot(self.x - ax - t * vx, self.y - ay - t * vy))
        return self.fill(d - r, color, **k)

    def leaf(self, x, y, ang, length, width, color, **k):
        """A pointed leaf from (x, y) toward ang (degrees, 0 right, 90 up)."""
        c, s = math.cos(math.radians(ang)), -math.sin(math.radians(ang))
        t = ((self.x - x) * c + (self.y - y) * s) / length
        n = np.abs(-(self.x - x) * s + (self.y - y) * c)
        half = width / 2 * np.sin(np.pi * np.clip(t, 0, 1) ** 0.8)
        return self.fill(np.where((t > 0) & (t < 1), n - half, 0.05 + n), color, **k)

    def star(self, x, y, r, color, points=5, inner=0.5, turn=0.0, **k):
        a = np.arctan2(self.x - x, -(self.y - y)) + turn
        seg = np.pi / points
        a = np.abs((a + seg) % (2 * seg) - seg)
        d = np.hypot(self.x - x, self.y - y)
        px, py = d * np.sin(a), d * np.cos(a)
        ix, iy = inner * r * math.sin(seg), inner * r * math.cos(seg)
        nx, ny = (r - iy), ix
        ln = math.hypot(nx, ny)
        return self.fill(((px - 0) * nx + (py - r) * ny) / ln, color, **k)

    def paper(self, amount=0.05, seed=5):
        n = tile_noise(max(self.nx, self.ny), 7, 7, seed, 4)[:self.ny, :self.nx]
        self.img *= 1 - amount * 2 * np.abs(n - 0.5)[..., None]
        return self

    def save(self, name):
        """Keeps the picture under this name; it is mapped once, not tiled."""
        PICTURES.add(name)
        _painted[name] = self.img
        return name


PICTURES = set()      # textures that are pictures (mapped once, not tiled)
_painters = {}        # name -> function that paints it
_painted = {}         # name -> image, rows from the top, display values

TILE = {              # metres covered by one repeat
    'wood': 0.9, 'plaster': 1.6, 'gouache': 0.5, 'linen': 0.12, 'weave': 0.07, 'knit': 0.10, 'sprig': 0.34,
}


def make_textures(n=256):
    """The six small tiling paints.  Near white, so that the palette colour stays in charge."""
    v, u = np.meshgrid(np.arange(n) / n, np.arange(n) / n, indexing='ij')
    warm = np.array([0.0, 0.05, 0.10])      # darker paint turns warmer, never grey

    def store(name, g, depth):
        """g 0..1 (1 = untouched colour), depth = how dark the darkest stroke gets."""
        k = (1 - g)[..., None]
        _painted[name] = np.clip(1 - k * (depth + warm * depth * 2.2), 0, 1)

    # wood: long strokes along u, a few fine dark lines, all slightly wavy
    n2 = 2 * n
    vv, uu = np.meshgrid(np.arange(n2) / n2, np.arange(n2) / n2, indexing='ij')
    wave = (tile_noise(n2, 2, 3, 3) - 0.5) * 0.10 + (tile_noise(n2, 5, 4, 4) - .5) * 0.03

    def along(cu, cv, seed, octv=1):
        g = tile_noise(n2, cu, cv, seed, octv)
        rows = ((vv + wave) % 1.0 * n2).astype(int) % n2
        return g[rows, (uu * n2).astype(int)]
    broad = strokes(along(2, 9, 5, 2), 4, 0.6)
    fine = along(4, 46, 6)
    line = smooth(0.90, 0.99, 1 - np.abs(2 * along(2, 13, 8) - 1)) * smooth(.35, .7, along(5, 9, 9))
    store('wood', np.clip(0.18 + 0.62 * broad + 0.20 * fine - 0.55 * line, 0, 1), 0.36)

    # plaster: broad slanting brush work
    g = 0.5 * strokes(tile_noise(n, 5, 3, 11, 2, shear=1), 3, .8) + 0.5 * strokes(tile_noise(n, 4, 6, 12, 2, shear=-1), 3, .8)
    store('plaster', g, 0.13)
    # gouache: the general paint for small things
    g = 0.6 * strokes(tile_noise(n, 4, 9, 21, 2, shear=1), 4, .7) + 0.4 * tile_noise(n, 9, 9, 22, 2)
    store('gouache', g, 0.14)
    # linen: threads of uneven thickness
    a = np.sin(2 * np.pi * 16 * u) * (0.4 + tile_noise(n, 3, 32, 31))
    b = np.sin(2 * np.pi * 16 * v) * (0.4 + tile_noise(n, 32, 3, 32))
    store('linen', np.clip(0.62 + 0.2 * a + 0.2 * b, 0, 1), 0.16)
    # weave: plain basket weave, for wicker and thick cloth
    k = 4
    cell = (np.floor(u * k * 2) + np.floor(v * k * 2)) % 2
    a = np.abs(np.sin(np.pi * k * 2 * u)) ** .5
    b = np.abs(np.sin(np.pi * k * 2 * v)) ** .5
    store('weave', np.clip(np.where(cell > 0, a, b) * 0.8 + 0.2 * tile_noise(n, 8, 8, 41), 0, 1), 0.42)
    # sprig: a wallpaper so faint that one feels it rather than sees it
    c = Canvas(512, 1, 1, 'FFFFFF', 3)
    for x, y, t in ((.27, .30, 0), (.77, .80, 1)):
        a = 12 if t else -12
        c.line([(x, y + .12), (x + .01 * (1 - 2 * t), y), (x, y - .10)], .0045, 'C9CDB2')
        for k, (dy, sgn) in enumerate(((.07, 1), (.035, -1), (.0, 1), (-.035, -1))):
            c.leaf(x, y + dy, 90 - sgn * 52 + a * .3, .105 - .012 * k, .042, 'C3CCB0' if k % 2 else 'D3D8BE')
        c.disc(x, y - .115, .020, 'EBC3AE')
        c.disc(x, y - .115, .008, 'F3DCA6')
    for x, y in ((.77, .28), (.27, .80), (.52, .04), (.02, .54)):
        c.disc(x, y, .010, 'EAD6C0')
    g = tile_noise(512, 5, 3, 11, 2, shear=1)[..., None]
    _painted['sprig'] = c.img * (1 - (1 - strokes(g[..., 0], 3, .8))[..., None] * np.array([.07, .09, .12]))
    # knit: little v stitches
    k = 6
    uu2, row = (u * k) % 1 - 0.5, v * k
    s = np.abs(((row + np.abs(uu2) * 1.2) % 1) - 0.5) * 2
    store('knit', np.clip(1 - smooth(.55, 1.0, s) - 0.8 * smooth(.12, 0, np.abs(np.abs(uu2) - 0.5)), 0, 1), 0.34)


def texture(name, make):
    """Registers a texture that is painted at its first use."""
    _painters[name] = make
    return name


def image(name):
    if name not in _painted:
        if name in _painters:
            _painted[name] = _painters[name]()
        else:
            make_textures()
    return _painted[name]
