"""Writes a piece as a .glb whose textures lie beside it, so that models share them."""
import gzip
import json
import math
import os
import struct

import numpy as np

from .paint import PAINTS
from .picture import image, save_png
from .shapes import normals

LOOKED_UP = {'Dyed', 'Sage', 'Seam'}        # plain ones that must keep their names
FLOAT, USHORT, UINT = 5126, 5123, 5125
VERTICES, INDICES = 34962, 34963


class _File:
    def __init__(self, folder):
        self.folder = folder
        self.materials = {}
        self.data, self.json = bytearray(), dict(
            asset=dict(version='2.0', generator='art/build'), scene=0, scenes=[dict(nodes=[0])],
            nodes=[], meshes=[], materials=[], accessors=[], bufferViews=[])

    def accessor(self, a, kind, component, target, normalized=False, box=False):
        a = np.ascontiguousarray(a, {FLOAT: '<f4', USHORT: '<u2', UINT: '<u4'}[component])
        self.data += b'\0' * (-len(self.data) % 4)
        g = self.json
        g['bufferViews'].append(dict(buffer=0, byteOffset=len(self.data), byteLength=a.nbytes, target=target))
        self.data += a.tobytes()
        r = dict(bufferView=len(g['bufferViews']) - 1, componentType=component, count=len(a), type=kind)
        if normalized:
            r['normalized'] = True
        if box:
            r['min'], r['max'] = a.min(0).tolist(), a.max(0).tolist()
        g['accessors'].append(r)
        return len(g['accessors']) - 1

    def material(self, name, textures):
        if name in self.materials:
            return self.materials[name]
        p, g = PAINTS[name], self.json
        glass = p['kind'] == 'glass'
        look = dict(baseColorFactor=[*np.clip(p['color'], 0, 1).round(5).tolist(), p['power'] if glass else 1], metallicFactor=0, roughnessFactor=.9)
        if p['tex']:
            uri = os.path.relpath(picture_file(p['tex'], textures), self.folder)
            images = g.setdefault('images', [])
            if dict(uri=uri) not in images:
                images.append(dict(uri=uri))
                g.setdefault('textures', []).append(dict(source=len(images) - 1, sampler=0))
                g['samplers'] = [dict(magFilter=9729, minFilter=9987, wrapS=10497, wrapT=10497)]
            look['baseColorTexture'] = dict(index=images.index(dict(uri=uri)))
        m = dict(name=name.partition('@')[0], pbrMetallicRoughness=look)
        if p['kind'] in ('thin', 'cloth', 'glass', 'flat'):
            m['doubleSided'] = True
        if glass:
            m['alphaMode'] = 'BLEND'
        if glass or p['kind'] == 'flat':
            m['extensions'] = dict(KHR_materials_unlit={})
            g['extensionsUsed'] = ['KHR_materials_unlit']
        light = dict(specular=p['spec'], back_light=p['back'])             # what the format has no word for
        if any(light.values()):
            m['extras'] = {k: v for k, v in light.items() if v}
        g['materials'].append(m)
        self.materials[name] = len(g['materials']) - 1
        return self.materials[name]

    def mesh(self, name, node, textures):
        """One surface for each material of the node."""
        node = dict(node, parts=[_dyed(p, m) for p, m in node['parts']])
        shapes = list(dict.fromkeys(k for p, _ in node['parts'] for k in p.morphs))
        surfaces = []
        for m in dict.fromkeys(m for _, m in node['parts']):
            V, N, UV, C, T, deltas, n = [], [], [], [], [], [], 0
            for p in (p for p, pm in node['parts'] if pm == m):
                base = normals(p.V, p.F, p.sid)
                V.append(p.V - node['pivot']), N.append(base), UV.append(p.UV), C.append(np.clip(p.C, 0, 1))
                T += [n + f[:, t] for f in p.F for t in ([[0, 1, 2], [0, 2, 3]] if f.shape[1] == 4 else [[0, 1, 2]])]
                d = []
                for k in shapes:
                    W = p.morphs.get(k, p.V)
                    d += [W - p.V, normals(W, p.F, p.sid) - base]
                deltas.append(np.concatenate(d, 1) if d else np.zeros((len(p.V), 0)))
                n += len(p.V)
            V, N, UV, C, T, deltas = map(np.concatenate, (V, N, UV, C, T, deltas))
            UV = np.stack([UV[:, 0], 1 - UV[:, 1]], 1)                   # glTF counts rows from the top
            plain = PAINTS[m]['kind'] == 'flat'                          # unlit paint needs no normals

            # Everything sits on a fine grid of powers of two: the last bits of a sum depend on the machine's
            # mood, and equal corners must stay equal. Then each corner once, in the order in which the
            # triangles meet them.
            snap = lambda a, bits: np.round(a * 2.0 ** bits).astype(np.int64)
            rows = np.concatenate([snap(V, 19), snap(N, 12), snap(UV, 16), np.round(C * 65535).astype(np.int64), snap(deltas, 19)], 1)
            V, N, UV, deltas = (snap(a, bits) / 2.0 ** bits for a, bits in ((V, 19), (N, 12), (UV, 16), (deltas, 19)))
            _, first, same = np.unique(rows, axis=0, return_index=True, return_inverse=True)
            T = same.ravel()[T]
            A, B, D = (V[first[T[:, k]]] for k in range(3))
            T = T[np.linalg.norm(np.cross(B - A, D - A), axis=1) > 1e-12]
            order, at = np.unique(T.ravel(), return_index=True)
            order = order[np.argsort(at, kind='stable')]
            renumber = np.zeros(len(first), np.int64)
            renumber[order] = np.arange(len(order))
            T, keep = renumber[T], first[order]

            a = dict(POSITION=self.accessor(V[keep], 'VEC3', FLOAT, VERTICES, box=True))
            if not plain:
                a['NORMAL'] = self.accessor(N[keep], 'VEC3', FLOAT, VERTICES)
            if PAINTS[m]['tex']:
                a['TEXCOORD_0'] = self.accessor(UV[keep], 'VEC2', FLOAT, VERTICES)
            C4 = np.concatenate([C[keep], np.ones((len(keep), 1))], 1)
            a['COLOR_0'] = self.accessor(np.round(C4 * 65535), 'VEC4', USHORT, VERTICES, normalized=True)
            s = dict(attributes=a, indices=self.accessor(T.ravel(), 'SCALAR', USHORT if len(keep) < 65535 else UINT, INDICES), material=self.material(m, textures))
            if shapes:
                s['targets'] = [dict(POSITION=self.accessor(deltas[keep, 6 * i:6 * i + 3], 'VEC3', FLOAT, VERTICES, box=True),
                                     NORMAL=self.accessor(deltas[keep, 6 * i + 3:6 * i + 6], 'VEC3', FLOAT, VERTICES)) for i in range(len(shapes))]
            surfaces.append(s)
        r = dict(name=name, primitives=surfaces)
        if shapes:
            r['weights'], r['extras'] = [0] * len(shapes), dict(targetNames=shapes)
        self.json['meshes'].append(r)
        return len(self.json['meshes']) - 1


def save(path, data):
    """Packed to less than half. The same data gives the same file."""
    with open(path, 'wb') as out:
        out.write(gzip.compress(bytes(data), 9, mtime=0))


def _dyed(part, material):
    """Plain painted materials that the game never asks for become one, dyed at the corners: each surface
    is a draw call."""
    p = PAINTS[material]
    if (p['kind'], p['tex'], p['spec'], p['tile']) == ('toon', 'gouache', 0, PAINTS['Dyed']['tile']) and material not in LOOKED_UP:
        part.C, material = part.C * p['color'] / PAINTS['Dyed']['color'], 'Dyed'
    return part, material


def _turn(degrees):
    """Turn about x, then z, then y, as a quaternion."""
    x, y, z = (math.radians(d) / 2 for d in degrees)

    def times(a, b):
        return [a[3] * b[0] + a[0] * b[3] + a[1] * b[2] - a[2] * b[1], a[3] * b[1] - a[0] * b[2] + a[1] * b[3] + a[2] * b[0],
                a[3] * b[2] + a[0] * b[1] - a[1] * b[0] + a[2] * b[3], a[3] * b[3] - a[0] * b[0] - a[1] * b[1] - a[2] * b[2]]
    qx, qy, qz = [math.sin(x), 0, 0, math.cos(x)], [0, math.sin(y), 0, math.cos(y)], [0, 0, math.sin(z), math.cos(z)]
    return times(qy, times(qz, qx))


def write(piece, path, textures):
    """textures: the folder of the shared pictures. Returns triangles, surfaces and the names of the pictures."""
    f = _File(os.path.dirname(path))
    g = f.json
    index = {None: 0}
    g['nodes'].append(dict(name=piece.name, children=[]))
    for name, n in piece.nodes.items():
        if n['parts'] == []:
            continue
        parent = n['parent'] if n['parent'] in index else None
        base = piece.nodes[parent]['pivot'] if parent else 0
        o = dict(name=name)
        if np.abs(n['pivot'] - base).max() > 1e-7:
            o['translation'] = (n['pivot'] - base).round(6).tolist()
        if name in piece.turns:
            o['rotation'] = _turn(piece.turns[name])
        if n['parts']:
            o['mesh'] = f.mesh(name, n, textures)
        g['nodes'].append(o)
        index[name] = len(g['nodes']) - 1
        g['nodes'][index[parent]].setdefault('children', []).append(index[name])

    f.data += b'\0' * (-len(f.data) % 4)
    g['buffers'] = [dict(byteLength=len(f.data))]
    text = json.dumps(g, separators=(',', ':')).encode()
    text += b' ' * (-len(text) % 4)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    save(path, struct.pack('<III', 0x46546C67, 2, 28 + len(text) + len(f.data)) +
         struct.pack('<II', len(text), 0x4E4F534A) + text + struct.pack('<II', len(f.data), 0x004E4942) + f.data)
    surfaces = [s for m in g['meshes'] for s in m['primitives']]
    return sum(g['accessors'][s['indices']]['count'] // 3 for s in surfaces), len(surfaces), {PAINTS[m]['tex'] for m in f.materials} - {None}


def picture_file(name, textures):
    """Cloth paints lie with the materials, because the game changes curtains by them."""
    folder = os.path.join(textures, '..', '..', '..', 'materials', 'painted') if name.startswith('curtain_paint') else textures
    return os.path.normpath(os.path.join(folder, name + '.png'))


def write_picture(name, textures):
    path = picture_file(name, textures)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    save_png(path, image(name))
