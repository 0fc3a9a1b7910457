"""Writes a model as binary glTF: stiff and skinned meshes, bones, and clips that hold only the keys they need."""
import gzip
import json
import struct

import numpy as np

from coarser import Surface
from shapes import quat

MISS = {"translation": 1e-4, "rotation": 4e-4, "scale": 8e-4}    # what a left-out key may differ: 0.1 mm, 0.05 degrees
COARSER = .0005, .001, .00135, .0025, .004      # metres that the coarser forms may be off
LIGHT, PAINT, PULL = .010, .010, .015    # metres that one radian, one whole colour, one whole share of a bone count for
CODES = {"u1": 5121, "<i2": 5122, "<u2": 5123, "<u4": 5125, "<f4": 5126}
KINDS = {1: "SCALAR", 3: "VEC3", 4: "VEC4", 16: "MAT4"}


def parts_of(matrix):
    return {"translation": matrix[:3, 3], "rotation": quat(matrix), "scale": np.linalg.norm(matrix[:3, :3], axis=0)}


def triangles(points, face):
    """A quad is cut along its shorter diagonal, anything longer from its first point."""
    if len(face) == 4:
        a, b, c, d = face
        if np.linalg.norm(points[a] - points[c]) > np.linalg.norm(points[b] - points[d]):
            face = (b, c, d, a)
    return [(face[0], face[i], face[i + 1]) for i in range(1, len(face) - 1)]


def needed(line, miss):
    """The keys to keep, so that straight lines between them stay within `miss` of every key left out."""
    keep, start = [0], 0
    while start < len(line) - 1:
        end = start + 1
        while end + 1 < len(line):
            share = (np.arange(1, end + 1 - start) / (end + 1 - start))[:, None]
            if np.abs(line[start] + (line[end + 1] - line[start]) * share - line[start + 1:end + 1]).max() > miss:
                break
            end += 1
        keep.append(end)
        start = end
    return keep


class Model:
    def __init__(self, materials):
        """materials: name: linear r, g, b, a"""
        self.materials = list(materials)
        self.table = {"asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0]}], "nodes": [], "meshes": [],
                      "accessors": [], "animations": [],
                      "materials": [{"name": k, "pbrMetallicRoughness": {"baseColorFactor": [round(min(float(x), 1), 4) for x in v],
                                                                         "metallicFactor": 0}} for k, v in materials.items()]}
        self.views, self.known, self.rest, self.triangles = {}, {}, {}, 0

    # numbers
    def numbers(self, array, view, dtype="<f4", **more):
        array = np.atleast_2d(np.asarray(array).astype(dtype))
        data = array.tobytes()
        key = (data, view, dtype)
        if key not in self.known:
            block = self.views.setdefault(view, bytearray())
            self.known[key] = len(self.table["accessors"])
            self.table["accessors"].append({"bufferView": view, "byteOffset": len(block), "componentType": CODES[dtype],
                                            "count": len(array), "type": KINDS[array.shape[1]], **more})
            block += data + b"\0" * (-len(data) % 4)
        return self.known[key]

    # the standing model
    def node(self, name, parent=None, matrix=None, **more):
        nodes = self.table["nodes"]
        node = {"name": name, **more}
        if matrix is not None:
            node.update({k: [round(float(x), 7) for x in v] for k, v in parts_of(matrix).items() if k != "scale"})
        nodes.append(node)
        if parent is not None:
            nodes[parent].setdefault("children", []).append(len(nodes) - 1)
        return len(nodes) - 1

    def skeleton(self, name, bones):
        """bones: name: (parent, place against it, place in the model), parents first"""
        top, self.bones = self.node(name), {}
        for bone, (parent, local, _) in bones.items():
            self.bones[bone] = self.node(bone, self.bones[parent] if parent else top, local)
            self.rest[bone] = parts_of(local)
        self.order = list(bones)
        back = [np.linalg.inv(rest).T.ravel() for _, _, rest in bones.values()]
        self.table["skins"] = [{"name": name, "joints": list(self.bones.values()),
                                "inverseBindMatrices": self.numbers(back, "skin")}]

    def mesh(self, name, part, materials, bone=None, matrix=None):
        """Skinned by the part's weights, or stiff on a bone."""
        normals = part.smooth_normals() if part.n is None else part.n
        paint = np.clip(np.hstack([part.c, part.rim[:, None]]), 0, 1)
        primitives, coarser = [], []
        for number, material in enumerate(materials):
            faces = np.array([t for f, m in zip(part.f, part.m) if m == number for t in triangles(part.v, f)])
            self.triangles += len(faces)
            used, faces = np.unique(faces, return_inverse=True)
            place, faces = part.v[used], faces.reshape(-1, 3)
            attributes = {"POSITION": self.numbers(place, "points", min=place.min(0).tolist(), max=place.max(0).tolist()),
                          "NORMAL": self.numbers(normals[used], "points"),
                          "COLOR_0": self.numbers(np.round(paint[used] * 65535), "paint", "<u2", normalized=True)}
            if bone is None:
                weight = np.stack([part.w.get(b, np.zeros(len(part.v))) for b in self.order], 1)[used]
                joints = np.argsort(-weight, axis=1, kind="stable")[:, :4]
                weight = np.take_along_axis(weight, joints, 1)
                weight[weight < .002] = 0
                joints[weight == 0] = 0
                weight = np.round(weight / weight.sum(1, keepdims=True) * 65535)
                weight[:, 0] += 65535 - weight.sum(1)
                attributes |= {"JOINTS_0": self.numbers(joints, "joints", "u1"),
                               "WEIGHTS_0": self.numbers(weight, "weights", "<u2", normalized=True)}
                coarser.append(self.coarser(place, normals[used], paint[used], part, used, faces))
            primitives.append({"attributes": attributes, "material": self.materials.index(material),
                               "indices": self.numbers(faces.reshape(-1, 1), "indices", "<u2")})
        forms = [{"off": off, "indices": lists} for off, lists in zip(COARSER, zip(*coarser))]
        self.table["meshes"].append({"name": name, "primitives": primitives, **({"extras": {"coarser": forms}} if forms else {})})
        more = {"mesh": len(self.table["meshes"]) - 1, **({"skin": 0} if bone is None else {})}
        self.node(name, 0 if bone is None else self.bones[bone], matrix, **more)

    def coarser(self, place, normals, paint, part, used, faces):
        """What it is drawn as when it is seen small; the last one throws its shadow."""
        pull = np.stack([part.w.get(b, np.zeros(len(part.v))) for b in self.order], 1)[used]
        surface = Surface(place, [(normals, LIGHT), (paint, PAINT), (pull, PULL)], faces)
        return [self.numbers(surface.coarsen(off).reshape(-1, 1), "indices", "<u2") for off in COARSER]

    # the clips
    def clip(self, name, lines, rate):
        """lines: bone: its translation, rotation and scale in every frame; what stays at rest is left out."""
        channels, samplers = [], []
        for bone in self.order:
            for path, line in lines.get(bone, {}).items():
                rest, more, dtype = self.rest[bone][path], {}, "<f4"
                if path == "rotation":                       # never the long way round
                    line = line * np.cumprod(np.where(np.sum(line * np.vstack([rest, line[:-1]]), 1) < 0, -1, 1))[:, None]
                if np.abs(line - rest).max() < MISS[path]:
                    continue
                keep = [0] if np.abs(line - line[0]).max() < MISS[path] / 2 else needed(line, MISS[path])
                line = line[keep]
                if path == "rotation":
                    line, more, dtype = np.round(line * 32767), {"normalized": True}, "<i2"
                times = np.array(keep)[:, None] / rate
                samplers.append({"input": self.numbers(times, "times", min=[float(times[0, 0])], max=[float(times[-1, 0])]),
                                 "output": self.numbers(line, path, dtype, **more)})
                channels.append({"sampler": len(samplers) - 1, "target": {"node": self.bones[bone], "path": path}})
        self.table["animations"].append({"name": name, "channels": channels, "samplers": samplers})

    def write(self, path):
        body, views = bytearray(), []
        for block in self.views.values():
            views.append({"buffer": 0, "byteOffset": len(body), "byteLength": len(block)})
            body += block
        names = list(self.views)
        accessors = [{**a, "bufferView": names.index(a["bufferView"])} for a in self.table["accessors"]]
        if not self.table["animations"]:                     # an empty list is no glTF
            del self.table["animations"]
        table = {**self.table, "accessors": accessors, "bufferViews": views, "buffers": [{"byteLength": len(body)}]}
        head = json.dumps(table, separators=(",", ":")).encode()
        head += b" " * (-len(head) % 4)
        data = (struct.pack("<4sII", b"glTF", 2, 28 + len(head) + len(body))
                + struct.pack("<I4s", len(head), b"JSON") + head + struct.pack("<I4s", len(body), b"BIN\0") + body)
        packed = gzip.compress(data, 9, mtime=0)
        with open(path, "wb") as file:
            file.write(packed)
        return len(packed)
