"""The outside as one model for all hours: colours as at noon, without haze; light, weather and air are the
program's. `python3 outside_noon.py FILE.glb`"""
import gzip
import json
import math
import os
import struct
import sys
import types

sys.modules.setdefault('bpy', types.ModuleType('bpy'))      # the kit's letters want it, this model does not
import numpy as np

from kit import *
from kit.shapes import normals
from outside import TREES, ground_y, patches, path_x, scattered

NODES = {}          # name -> list of (material, V, N, UV, C4, T)
EYES = np.array([(x, y, z) for x in (-4, 4) for y in (-.5, 5) for z in (-3, 9)])       # anybody who looks out stands between these


def no_backs(V, F):
    """Of a closed shape, without the faces that turn their back to all eyes: its front hides them."""
    out = []
    for f in F:
        n = np.cross(V[f[:, 2]] - V[f[:, 0]], V[f[:, -1]] - V[f[:, 1]])
        way = EYES[None] - V[f].mean(1)[:, None]
        turned = (n[:, None] * way).sum(2) / np.maximum(np.linalg.norm(n, axis=1)[:, None] * np.linalg.norm(way, axis=2), 1e-12)
        out.append(f[turned.max(1) > -.08])                                # the wind turns them a little
    return out


def add(node, mat, part, N=None, C=None, alpha=1.0, uv=None):
    V = part.V
    N = normals(part.V, part.F, part.sid) if N is None else N
    C = part.C if C is None else C
    C4 = np.concatenate([np.clip(C, 0, 1), np.full((len(V), 1), alpha) if np.isscalar(alpha) else alpha.reshape(-1, 1)], 1)
    T = np.concatenate([f[:, t] for f in part.F for t in ([[0, 1, 2], [0, 2, 3]] if f.shape[1] == 4 else [[0, 1, 2]])])
    used, T = np.unique(T, return_inverse=True)
    row = V, N, part.UV if uv is None else uv, C4
    NODES.setdefault(node, {}).setdefault(mat, []).append((*(a[used] for a in row), T.reshape(-1, 3)))


def write(path, name):
    data, g = bytearray(), dict(asset=dict(version='2.0'), scene=0, scenes=[dict(nodes=[0])], nodes=[dict(name=name, children=[])], meshes=[], materials=[], accessors=[], bufferViews=[])
    mats = {}

    def acc(a, kind, comp, target, norm=False, box=False):
        a = np.ascontiguousarray(a, {5126: '<f4', 5123: '<u2', 5125: '<u4'}[comp])
        data.extend(b'\0' * (-len(data) % 4))
        g['bufferViews'].append(dict(buffer=0, byteOffset=len(data), byteLength=a.nbytes, target=target))
        data.extend(a.tobytes())
        r = dict(bufferView=len(g['bufferViews']) - 1, componentType=comp, count=len(a), type=kind)
        if norm: r['normalized'] = True
        if box: r['min'], r['max'] = a.min(0).tolist(), a.max(0).tolist()
        g['accessors'].append(r)
        return len(g['accessors']) - 1
    tris = 0
    for node, by in NODES.items():
        prims = []
        for m, parts in by.items():
            n, cols = 0, [[], [], [], [], []]
            for V, N, UV, C, T in parts:
                for c, a in zip(cols, (V, N, UV, C, T + n)): c.append(a)
                n += len(V)
            V, N, UV, C, T = map(np.concatenate, cols)
            if m not in mats:
                mats[m] = len(g['materials'])
                g['materials'].append(dict(name=m, doubleSided=True, pbrMetallicRoughness=dict(baseColorFactor=[1, 1, 1, 1], metallicFactor=0, roughnessFactor=.9)))
            prims.append(dict(attributes=dict(POSITION=acc(V, 'VEC3', 5126, 34962, box=True), NORMAL=acc(N, 'VEC3', 5126, 34962), TEXCOORD_0=acc(UV, 'VEC2', 5126, 34962),
                                              COLOR_0=acc(np.round(C * 65535), 'VEC4', 5123, 34962, True)), indices=acc(T.ravel(), 'SCALAR', 5125, 34963), material=mats[m]))
            tris += len(T)
        g['meshes'].append(dict(name=node, primitives=prims))
        g['nodes'].append(dict(name=node, mesh=len(g['meshes']) - 1))
        g['nodes'][0]['children'].append(len(g['nodes']) - 1)
    data.extend(b'\0' * (-len(data) % 4))
    g['buffers'] = [dict(byteLength=len(data))]
    text = json.dumps(g, separators=(',', ':')).encode()
    text += b' ' * (-len(text) % 4)
    data = (struct.pack('<III', 0x46546C67, 2, 28 + len(text) + len(data)) +
            struct.pack('<II', len(text), 0x4E4F534A) + text + struct.pack('<II', len(data), 0x004E4942) + data)
    with open(path, 'wb') as out:
        out.write(gzip.compress(bytes(data), 9, mtime=0))
    print(path, tris, 'triangles', os.path.getsize(path) // 1024, 'kB')


def tones(low, high, k):
    return rgb(low) * (1 - k[:, None]) + rgb(high) * k[:, None]


def ground():
    rows, cols = -np.geomspace(4, 245, 84), np.linspace(-1, 1, 111)
    X = (np.sign(cols) * np.abs(cols) ** 1.25)[None] * (7 - rows[:, None] * 1.35)
    Z = np.broadcast_to(rows[:, None], X.shape)
    V = np.stack([X, ground_y(X, Z), Z], 2).reshape(-1, 3)
    q, x, z = Part(V, grid_faces(110, len(rows) - 1)), V[:, 0], V[:, 2]
    light = .88 + .12 * patches(x * .55, z * .30, 6) - .10 * smooth(.1, .7, patches(x * .16, z * .10, 4))
    for tx, tz, size in TREES:                                              # soft dark under the crowns
        light = light * (1 - .38 * smooth(size * .75, size * .15, np.hypot(x - tx, (z - tz) * .8)))
    wob = .16 * patches(x * .8, z * .5, 12)
    path = smooth(1.30, .70, np.abs(x - path_x(z)) / (.34 - .010 * z) + wob) * smooth(170, 60, -z)
    # fields far off: straw, clover, young green, with soft borders
    cell = cell_value((x + .35 * z) / 34, z / (16 - .10 * z), 3)
    field = np.where(cell < .30, .62, np.where(cell < .55, .0, np.where(cell < .78, .30, .95))) * smooth(52, 74, -z)
    r = np.clip(light, .3, 1)
    C = np.stack([r, r * (1 - path), r * (1 - .98 * field)], 1)
    N = np.tile([0, 1.0, 0], (len(V), 1)) + np.stack([.25 * patches(x * .3, z * .2, 14), x * 0, .25 * patches(x * .25, z * .25, 15)], 1)
    N /= np.linalg.norm(N, axis=1, keepdims=True)
    add('FieldGroundMesh', 'ExteriorGround', q, N, C, uv=np.stack([x, z], 1) / 40)


def grass(n=6400):
    rs = R(487)
    x, z, d = scattered(rs, n, 1.55, 46, 4.6, .95, .42)
    keep = patches(x * .26, z * .2, 21) > -.45
    x, z, d = x[keep], z[keep], d[keep]
    m = len(x)
    rep = lambda a: np.repeat(a, 3, 0)
    x, z, d, y = rep(x), rep(z), rep(d), rep(ground_y(x, z))
    tall = rep(rs.uniform(.11, .32, m)) * (1 + .012 * d)
    lean, wide = rs.uniform(-.45, .45, 3 * m), .015 * (1 + .055 * d)
    x = x + rs.uniform(-.07, .07, 3 * m) * (1 + .03 * d)
    V = np.stack([np.stack([x - wide, y - .02, z], 1), np.stack([x + wide, y - .02, z], 1), np.stack([x + lean * tall, y + tall, z], 1)], 1).reshape(-1, 3)
    q = Part(V, np.arange(9 * m).reshape(-1, 3))
    k = rs.uniform(.72, 1, 3 * m)
    uv = np.tile([[0, 0], [1, 0], [.5, 1.0]], (3 * m, 1))
    add('GrassPatches', 'ExteriorGrass', q, np.tile([0, 1.0, 0], (9 * m, 1)), np.repeat(np.stack([k, k, k], 1), 3, 0), uv=uv)


def blooms(n=3400):
    rs = R(488)
    x, z, d = scattered(rs, n, 1.45, 40, 5.2, .9, .45)
    keep = patches(x * .35 + 9, z * .35, 31) > -.02
    x, z, d = x[keep], z[keep], d[keep]
    m = len(x)
    kinds = np.stack([rgb(c) for c in ('white', 'F2C24B', 'E08A6A', 'C7A3CC', 'white', 'F0B8A8')])
    kind = ((patches(x * .16, z * .16 + 3, 41) * .5 + .5 + rs.uniform(-.12, .12, m)) * len(kinds)).astype(int) % len(kinds)
    y, r = ground_y(x, z) + rs.uniform(.15, .33, m), rs.uniform(.016, .030, m) * (1 + .045 * d)
    t = np.arange(6) * math.pi / 3
    V = np.stack([x[:, None] + r[:, None] * np.cos(t), y[:, None] + r[:, None] * .72 * np.sin(t), np.repeat(z[:, None], 6, 1)], 2).reshape(-1, 3)
    F = (np.arange(m)[:, None, None] * 6 + np.array([(0, 1, 2), (0, 2, 3), (0, 3, 4), (0, 4, 5)])).reshape(-1, 3)
    q = Part(V, F)
    C = np.repeat(kinds[kind], 6, 0) * rs.uniform(.85, 1, (6 * m, 1))
    add('Blooms', 'ExteriorBlooms', q, np.tile([0, .8, .6], (6 * m, 1)), C, uv=np.tile([[.5, 1.0]], (6 * m, 1)))


def wall():
    rs = R(24)
    for i in range(150):
        x = -21 + i * .29
        z = -17.5 - 1.3 * math.sin(x * .16) - .02 * x * x
        if abs(x - path_x(np.array([z]))[0]) < .95:
            continue
        for row in range(2):
            b = ball(rs.uniform(.13, .20), .62, 7, 4, .3, i * 2 + row)
            N = normals(b.V, b.F, b.sid)
            b.C = tones('D2B892', 'F6E4BE', np.full(len(b.V), rs.uniform(0, 1))) * (1 if row else .88)
            b.moved((x + row * .14 + rs.uniform(-.04, .04), ground_y(x, z) + .06 + row * .15, z + rs.uniform(-.04, .04)))
            b.F = no_backs(b.V, b.F)
            add('StoneWall', 'ExteriorStoneWall', b, N)


def bush(s, squash, seed, at, dark=1.0):
    b = ball(s, squash, 7, 4, .3, seed)
    N = normals(b.V, b.F, b.sid)
    b.C = tones('4F7A48', '93B45C', smooth(-.5, 1, b.V[:, 1] / s) * .8) * dark
    b.moved(at)
    b.F = no_backs(b.V, b.F)
    add('Hedges', 'ExteriorTreeLine', b, N)


def hedges():
    rs = R(23)
    for dist, a0, a1, n in ((92, -60, -12, 34), (118, -9, 24, 34), (150, -48, 6, 50), (185, 2, 55, 50), (215, -30, 40, 60)):
        for i in range(n):
            a = math.radians(a0 + (a1 - a0) * (i + rs.uniform(-.3, .3)) / n)
            s = rs.uniform(.55, 1.25) * dist / 95
            d = dist + 5 * math.sin(a * 9)
            bush(s, .62 + .5 * (rs.random() < .12), i, (d * math.sin(a), -.1 + s * .35, -d * math.cos(a)), rs.uniform(.85, 1))


def tree(x, z, size, seed, tall=1.0, many=95, node='TreeLine'):
    rs = R(seed)
    y = float(ground_y(np.array([x]), np.array([z]))[0])
    q = tube([(x, y - .1, z), (x + .02 * size, y + size * .35 * tall, z), (x - .03 * size, y + size * .75 * tall, z)], [size * .055, size * .040, size * .03], 6, 2)
    q.C = np.tile(rgb('6B4A35'), (len(q.V), 1))
    add(node, 'ExteriorTreeLine', q)
    for i in range(8):
        o, r = rs.normal(size=3) * (.26, .20 * tall, .2) * size, size * rs.uniform(.17, .27)
        b = ball(r, .9, 9, 6, .25, seed + i)
        D = rs.normal(size=(many, 3))
        D /= np.linalg.norm(D, axis=1, keepdims=True)
        c = D * r * rs.uniform(.90, 1.28, (many, 1)) * (1, .9, 1)
        t1 = rs.normal(size=(many, 3)) * (1, 1, .3)
        t1 /= np.linalg.norm(t1, axis=1, keepdims=True)
        t2 = np.stack([-t1[:, 1], t1[:, 0], t1[:, 2] * 0], 1)
        s = r * rs.uniform(.13, .24, (many, 1))
        leaves = np.stack([c - t1 * s, c + t2 * s * .55, c + t1 * s, c - t2 * s * .55], 1).reshape(-1, 3)
        V = np.concatenate([b.V, leaves]) + o
        N = np.concatenate([b.V / np.linalg.norm(b.V, axis=1, keepdims=True), np.repeat(D, 4, 0)])
        # the crown's own roundness on top of each puff's
        N = N + .8 * V / (size * .5)
        N /= np.linalg.norm(N, axis=1, keepdims=True)
        k = np.clip(.34 + .42 * V[:, 1] / size + np.concatenate([np.full(len(b.V), -.18), np.repeat(rs.uniform(-.20, .30, many), 4)]), 0, 1)
        V = V + (x, y + size * .85 * tall, z)
        g = Part(V, no_backs(V, b.F) + [np.arange(many * 4).reshape(-1, 4) + len(b.V)])
        add(node, 'ExteriorTreeLine', g, N, tones('4F7E44', 'B4D068', k))


def trees():
    for i, (x, z, size) in enumerate(TREES):
        tree(x, z, size, (3, 5, 8, 9, 14)[i], (1.0, .9, 1.15, 1.0, 1.0)[i])
    rs = R(25)
    for i in range(13):
        a, d = math.radians(-52 + i * 9 + rs.uniform(-3, 3)), rs.uniform(60, 95)
        if not -.19 < a < .16:
            tree(d * math.sin(a), -d * math.cos(a), rs.uniform(4, 7), 20 + i, rs.uniform(.7, 1.1), 26)


def hills():
    """Fields and hedges laid over a long slope; paint as at noon."""
    FIELDS = ('E2CE7C', 'A9C56F', '8DB566', 'CFCF82', '9CBE72', 'B9C97A')
    n, dist, base, amp, seed = 260, 240, 3.2, 13.5, 13
    a = np.linspace(-1.25, 1.25, n + 1)
    x = np.stack([a * 5, a * 0 + seed, a * 0], 1)
    top = base + amp * (.55 + .45 * noise3(x, seed) + .22 * noise3(x * 2.7, seed + 1) + .05 * noise3(x * 9, seed + 2))
    rows = np.array([0, .2, .35, .5, .62, .74, .85, .94, 1.0])
    V = np.concatenate([np.stack([(dist + 26 * t) * np.sin(a), -1.5 + (top + 1.5) * t, -(dist + 26 * t) * np.cos(a)], 1) for t in rows])
    q = Part(V, grid_faces(n, len(rows) - 1))
    t, aa = np.repeat(rows, n + 1), np.tile(a, len(rows))
    k = np.clip(.30 + .45 * t + .38 * noise3(np.stack([aa * 11, t * 1.6, t * 0 + seed], 1), seed + 5), 0, 1)
    C = tones('7FA863', 'B5CB78', k)
    pick = lambda da, dt: np.stack([rgb(f) for f in FIELDS])[(cell_value((aa + da) * 9 + (t + dt) * 2.6 + .25 * np.sin(t * 7), (t + dt) * 2.6 + (aa + da) * 3.1, 5) * 5.99).astype(int)]
    C = C * .55 + .45 * sum(pick(da, dt) for da in (-.012, 0, .012) for dt in (-.02, .02)) / 6
    slope = np.gradient(np.convolve(np.pad(top, 20, 'edge'), np.hanning(43)[1:-1] / np.hanning(43).sum(), 'valid')[:n + 1], a) / dist
    N = np.stack([-np.tile(slope, len(rows)) * 7 * np.cos(aa), np.full(len(t), .8), .62 * np.cos(aa)], 1)
    N /= np.linalg.norm(N, axis=1, keepdims=True)
    add('Hills', 'ExteriorFarMountain', q, N, C)
    rs = R(77)
    for line in range(13):
        a0, t0, da, dt = rs.uniform(-.62, .55), rs.uniform(.15, .75), rs.uniform(.06, .16), rs.uniform(-.12, .30)
        for u in np.linspace(0, 1, 18):
            aj, tj, size = a0 + da * u, min(t0 + dt * u, .97), rs.uniform(.8, 1.7)
            if rs.random() < .15:
                continue
            b = ball(size, rs.uniform(.6, 1.1), 6, 4, .3, int(u * 17))
            Nb = normals(b.V, b.F, b.sid)
            b.C = tones('4F7A48', '8DB05C', smooth(-.5, 1, b.V[:, 1] / size) * .8)
            y, d = -1.5 + (np.interp(aj, a, top) + 1.5) * tj, dist + 26 * tj - 1
            b.moved((d * math.sin(aj), y + size * .4, -d * math.cos(aj)))
            b.F = no_backs(b.V, b.F)
            add('Hills', 'ExteriorFarMountain', b, Nb)


def mist():
    """Banks of thin fog that lie over the meadow: upright sheets, paint.r a draw of their own."""
    for i, (z, w, h) in enumerate(((-30, 90, 2.6), (-52, 150, 3.6), (-86, 240, 5.0), (-150, 420, 9.0))):
        q = Part([(-w / 2, -.6, z), (w / 2, -.6, z), (w / 2, h, z), (-w / 2, h, z)], np.array([[0, 1, 2, 3]]))
        add('MistBanks', 'ExteriorMist', q, np.tile([0, 0, 1.0], (4, 1)), np.tile([(i + .5) / 4, 1, 1], (4, 1)), uv=np.array([[0, 0], [1, 0], [1, 1], [0, 1.0]]))


def cottage():
    z = -118.0
    x = float(path_x(np.array([z]))[0]) - 3.2
    y = float(ground_y(np.array([x]), np.array([z]))[0]) - .1
    w, d, wall_h, top = 5.4, 3.8, 2.5, 4.5

    def put(part, c, mat='ExteriorCottage'):
        part.C = np.tile(rgb(c), (len(part.V), 1))
        part.moved((x, y, z), (0, 14, 0))
        add('Cottage', mat, part)
    put(box((w, wall_h, d), .05, uneven=.03), 'F6EAD4')
    for s in (-1, 1):
        put(Part([(s * w / 2, wall_h, -d / 2), (s * w / 2, wall_h, d / 2), (s * w / 2, top - .15, 0)], np.array([[0, 1, 2]] if s < 0 else [[0, 2, 1]])), 'F6EAD4')
        put(sheet(lambda u, v: ((u - .5) * (w + .8), wall_h - .25 + (top - wall_h + .25) * v, s * (d / 2 + .45) * (1 - v)), 6, 3, flip=s < 0), 'C5745A')
    put(box((.6, 1.5, .6), .05, uneven=.02).moved((1.5, 3.6, -.3)), 'D9B79A')
    put(box((.95, 1.75, .08), .03, uneven=0).moved((-.2, 0, d / 2)), '7F97A6')
    for wx in (-1.75, 1.45):
        put(box((.85, .95, .08), .03, uneven=0).moved((wx, 1.0, d / 2)), '8FB0BC', 'ExteriorLitWindow')
    rs = R(8)
    for i in range(15):
        r = .26 + .060 * i
        b = ball(r, .8, 8, 5, .2, i)
        N = normals(b.V, b.F, b.sid)
        b.C = np.tile(rgb('F3EAE2'), (len(b.V), 1))
        b.moved((x + 1.7 + .022 * i * i + .25 * math.sin(i * .8), y + 5.1 + .40 * i, z - .4 + rs.uniform(-.1, .1)))
        add('Smoke', 'ExteriorSmoke', b, N, alpha=.75 * (1 - i / 15.5))
    for dx, dz, size, seed in ((-4.6, -1.5, 3.4, 41), (4.4, -2.6, 2.6, 43)):
        tree(x + dx, z + dz, size, seed, 1.0, 40)


if __name__ == '__main__':
    for f in (ground, grass, blooms, wall, hedges, trees, hills, mist, cottage):
        f()
    write(sys.argv[1], 'OutsideVista')
