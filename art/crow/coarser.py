"""Coarser forms of a surface, for when it is small on the screen: fewer triangles between the same points.

Whatever is left out stays within `off` metres of what is drawn instead, in place as well as in light, colour and motion.
"""
import numpy as np


def nearest(points, corners):
    """Where on triangles (..., 3, 3) points (s, 1.., 3) come nearest, as shares of the corners."""
    a, b, c = corners[..., 0, :], corners[..., 1, :], corners[..., 2, :]
    ab, ac, ap = b - a, c - a, points - a
    dot = lambda x, y: (x * y).sum(-1)
    aa, bb, cc, pa, pb = dot(ab, ab), dot(ab, ac), dot(ac, ac), dot(ap, ab), dot(ap, ac)
    deep = np.maximum(aa * cc - bb * bb, 1e-18)
    v, w = (cc * pa - bb * pb) / deep, (aa * pb - bb * pa) / deep
    best = np.stack([1 - v - w, v, w], -1)
    outside = best.min(-1) < 0
    if outside.any():
        tiny = 1e-18
        s, t = np.clip(pa / np.maximum(aa, tiny), 0, 1), np.clip(pb / np.maximum(cc, tiny), 0, 1)
        bc = c - b
        r = np.clip(dot(points - b, bc) / np.maximum(dot(bc, bc), tiny), 0, 1)
        nil = np.zeros_like(s)
        edges = np.stack([np.stack([1 - s, s, nil], -1), np.stack([1 - t, nil, t], -1), np.stack([nil, 1 - r, r], -1)])
        off = ((np.einsum("...k,...kx->...x", edges, np.broadcast_to(corners, edges.shape[:-1] + (3, 3))) - points) ** 2).sum(-1)
        pick = np.take_along_axis(edges, off.argmin(0)[None, ..., None], 0)[0]
        best = np.where(outside[..., None], pick, best)
    return best


class Surface:
    def __init__(self, places, more, triangles):
        """more: (values of each point, metres that a difference of 1 counts for at most)"""
        edges = np.vstack([triangles[:, [i, (i + 1) % 3]] for i in range(3)])
        edges = np.vstack([edges, edges[:, ::-1]])
        length = np.linalg.norm(places[edges[:, 0]] - places[edges[:, 1]], axis=1)
        self.v, values, scales = places, [places], [np.ones_like(places)]
        for value, most in more:
            # Where it changes quickly, a difference is as good as a small way along the surface.
            change = np.linalg.norm(value[edges[:, 0]] - value[edges[:, 1]], axis=1)
            steep = np.full(len(places), 1e-9)
            np.maximum.at(steep, edges[:, 0], change / np.maximum(length, 1e-9))
            values.append(value)
            scales.append(np.broadcast_to(np.minimum(most, 1 / steep)[:, None], value.shape))
        self.a, self.count = np.hstack(values), np.hstack(scales)
        self.faces = {i: tuple(int(x) for x in t) for i, t in enumerate(triangles)}
        self.round = {}                                      # faces at each point
        for i, t in self.faces.items():
            for p in t:
                self.round.setdefault(p, set()).add(i)
        self.left_out = {i: [] for i in self.faces}          # points that a face now stands for
        self.known = {}                                      # the best way to leave out a point

    def way_out(self, p):
        """The neighbour that can take the place of a point, and how far that is off."""
        ring = sorted(self.round[p])
        faces = [self.faces[i] for i in ring]
        faces = [f[f.index(p):] + f[:f.index(p)] for f in faces]
        after, before = [f[1] for f in faces], [f[2] for f in faces]
        near = sorted(set(after) | set(before))
        open_ends = set(after) ^ set(before)
        if len(open_ends) > 2 or len(after) != len(set(after)):
            return None                                      # sheets that touch in a point
        targets = []
        for u in near:
            if open_ends and u not in open_ends:
                continue                                     # an edge stays an edge
            beside = self.ring(u) & set(near)
            if len(beside) == (after.count(u) + before.count(u)):
                targets.append(u)
        if not targets or len(near) < 3:
            return None
        out = np.array([p] + [q for i in ring for q in self.left_out[i]])
        t, ab = np.array(targets), np.array([after, before]).T
        new = np.concatenate([np.broadcast_to(t[:, None, None], (len(t), len(ab), 1)), np.broadcast_to(ab, (len(t), len(ab), 2))], -1)
        gone = (ab[None] == t[:, None, None]).any(-1)
        corners = self.v[new]
        n = np.cross(corners[..., 1, :] - corners[..., 0, :], corners[..., 2, :] - corners[..., 0, :])
        was = np.cross(self.v[ab[:, 0]] - self.v[p], self.v[ab[:, 1]] - self.v[p])
        turned = ((n * was).sum(-1) < .3 * np.linalg.norm(n, axis=-1) * np.linalg.norm(was, axis=-1)) & ~gone
        share = nearest(self.v[out][:, None, None], corners[None])
        off = np.einsum("stfk,tfkx->stfx", share, self.a[new]) - self.a[out][:, None, None]
        off = np.linalg.norm(off * self.count[out][:, None, None], axis=-1)
        off[:, gone] = np.inf
        far = off.min(-1).max(0)
        # Nor may anything be filled that was open, as the inside of a hook.
        middle, old = corners.mean(2), self.v[np.column_stack([np.full(len(ab), p), ab])]
        share = nearest(middle[:, :, None], old[None, None])
        filled = np.linalg.norm(np.einsum("tfok,okx->tfox", share, old) - middle[:, :, None], axis=-1).min(-1)
        far = np.maximum(far, np.where(gone, 0, filled).max(-1))
        far[turned.any(-1)] = np.inf
        if open_ends:
            far = far * 2                                    # lace is finer than cloth
        best = int(far.argmin())
        if not np.isfinite(far[best]):
            return None
        return far[best], targets[best], out, off[:, best].argmin(-1), ring

    def ring(self, p):
        return {q for i in self.round[p] for q in self.faces[i]} - {p}

    def leave_out(self, p, way):
        _, u, out, whose, ring = way
        touched = self.ring(p)
        for i in ring:
            for q in self.faces[i]:
                self.round[q].discard(i)
            face = self.faces[i]
            if u in face:
                del self.faces[i], self.left_out[i]
                continue
            self.faces[i] = tuple(u if q == p else q for q in face)
            self.left_out[i] = [int(q) for q, w in zip(out, whose) if ring[w] == i]
            for q in self.faces[i]:
                self.round[q].add(i)
        del self.round[p]
        for q in touched | {r for q in touched for r in self.ring(q)}:
            self.known.pop(q, None)

    def coarsen(self, off, steps=3):
        for step in range(1, steps + 1):
            limit, again = off * step / steps, True
            while again:
                again = False
                for p in sorted(self.round):
                    if not self.round.get(p):
                        continue
                    if p not in self.known:
                        self.known[p] = self.way_out(p)
                    way = self.known[p]
                    if way and way[0] <= limit:
                        self.leave_out(p, way)
                        again = True
        return np.array([self.faces[i] for i in sorted(self.faces)])
