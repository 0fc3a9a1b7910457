"""A piece of the room: named nodes full of painted shapes."""
import numpy as np

from .colour import rgb
from .noise import noise3, smooth
from .paint import PAINTS, spec_of
from .picture import PICTURES
from .shapes import join, normals

CREASE = np.array((0.46, 0.30, 0.28))      # what a deep crease multiplies the colour by: red-brown, never black


def creases(V, N, F, reach=0.12, rays=14):
    """How much each corner is shut in by its own piece, 0..1."""
    from mathutils.bvhtree import BVHTree
    tree = BVHTree.FromPolygons(V.tolist(), [tuple(q) for f in F for q in f.tolist()])
    _, first, inv = np.unique(np.round(np.concatenate([V * 4e3, N * 6], 1)).astype(np.int64), axis=0, return_index=True, return_inverse=True)
    D = np.random.default_rng(1).normal(size=(rays, 3))
    D /= np.linalg.norm(D, axis=1, keepdims=True)
    out = np.zeros(len(first))
    for i, j in enumerate(first):
        n = N[j]
        p = V[j] + n * .0025
        hit = 0.0
        for d in (D + n * 1.02).tolist():
            r = tree.ray_cast(p, d, reach)
            if r[3] is not None:
                hit += 1 - r[3] / reach
        out[i] = hit / rays
    return out[inv.ravel()]


class Piece:
    """Collects shapes into named nodes and paints them."""

    def __init__(self, name, foot=0.12):
        self.name, self.foot = name, foot          # foot: how much darker the lowest part is painted
        self.nodes = {}
        self.crease = 1.0                          # strength of the baked creases; 0 for outdoors
        self.reach = 0.12                          # metres; how far a crease looks for its other side
        self.recolour = {}                         # material -> function: corner colours that are data for a shader
        self.turns = {}                            # node -> degrees about x, y, z: anchors that point somewhere
        self.node(name + '_mesh')

    def node(self, name, pivot=(0, 0, 0), parent=None):
        """Shapes added from now on belong to this node; their coordinates stay those of the piece."""
        self.cur = self.nodes.setdefault(name, dict(parts=[], pivot=np.array(pivot, float), parent=parent))
        return self

    def mark(self, name, at, parent=None):
        """An empty anchor that the game looks up (SupportPlane, SpoutPoint ...)."""
        self.nodes[name] = dict(parts=None, pivot=np.array(at, float), parent=parent)
        return self

    def add(self, part, mat, at=(0, 0, 0), rot=(0, 0, 0), scale=1.0, dye=None, tone=0.03, wear=0.07, fit=None, crease=1.0, morphs=None):
        """dye: colours this part by corner paint (use a white or cream material);
        tone: drift of brightness over the part; wear: how much lighter the edges are than the flats;
        fit: (w, h) maps a picture once over that size, centred;
        crease: share of the baked creases (0 for big flats with few corners: they would darken whole);
        morphs: blend shapes, name -> a part of the same build (only for shapes added without at/rot)."""
        if isinstance(part, (list, tuple)):
            part = join(part)
        part.moved(at, rot, scale)
        m = spec_of(mat)
        p = PAINTS[m]
        C = part.C * (1 - wear * (1 - part.edge[:, None]))
        if dye is not None:
            C = C * np.clip(rgb(dye) / np.maximum(p['color'], 1e-3), 0, 1)
        if tone:
            k = noise3(part.V * 7 + len(self.cur['parts']), 3)
            C = C * (1 - tone * (1 + k[:, None] * np.array([0.8, 1.0, 1.25])))
        part.C, part.crease = C, crease
        part.morphs = {k: q.V for k, q in (morphs or {}).items()}
        if p['tex'] in PICTURES:
            if fit:
                part.UV = part.UV / np.array(fit) + 0.5
        else:
            part.UV = part.UV / p['tile']
        self.cur['parts'].append((part, m))
        return self

    def finish(self):
        """Bakes the creases, the darker foot and the data colours into the corner paint. Call once."""
        every = [q for n in self.nodes.values() for q in n['parts'] or []]
        parts = [p for p, _ in every]
        if self.crease:
            start = np.cumsum([0] + [len(p.V) for p in parts])
            k = creases(np.concatenate([p.V for p in parts]), np.concatenate([normals(p.V, p.F, p.sid) for p in parts]),
                        [f + s for p, s in zip(parts, start) for f in p.F], self.reach)
            k = smooth(.12, .85, k) * self.crease
            for p, s in zip(parts, start):
                p.C = p.C * (1 - p.crease * k[s:s + len(p.V), None] * (1 - CREASE))
        heights = np.concatenate([p.V[:, 1] for p in parts])
        low, tall = heights.min(), max(np.ptp(heights), 1e-3)
        for p, m in every:
            if m in self.recolour:
                p.C = self.recolour[m](p, p.V, p.C)
            if self.foot:
                p.C = p.C * (1 - self.foot * (1 - smooth(0, .5, (p.V[:, 1] - low) / tall)))[:, None]
        return self
