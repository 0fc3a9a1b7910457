"""Letters, and the little labels on drawers."""
import os

import bpy
import numpy as np

from .shapes import *


def text(s, height, font='DejaVuSerif-Bold', depth=0.0):
    """Letters as a flat mesh in the x-y plane, centred; a few dozen triangles each."""
    cu = bpy.data.curves.new('t', 'FONT')
    cu.body, cu.size, cu.align_x, cu.align_y, cu.resolution_u = s, height * 1.35, 'CENTER', 'CENTER', 2
    path = '/usr/share/fonts/truetype/dejavu/%s.ttf' % font
    if os.path.exists(path):
        cu.font = bpy.data.fonts.load(path, check_existing=True)
    ob = bpy.data.objects.new('t', cu)
    me = ob.to_mesh()
    me.calc_loop_triangles()
    V = np.array([v.co[:] for v in me.vertices]).reshape(-1, 3)
    F = np.array([t.vertices[:] for t in me.loop_triangles]).reshape(-1, 3)
    ob.to_mesh_clear()
    bpy.data.objects.remove(ob)
    bpy.data.curves.remove(cu)
    V[:, 2] = depth
    return Part(V, F, V[:, :2])


def tag(w, h, mark='star'):
    """A little label in a brass frame, in the x-y plane, centred: (paper, frame, mark)."""
    paper = sheet(lambda u, v: ((u - .5) * w, (v - .5) * h, .0010 + 0 * u), 1, 1)
    t = h * .09
    e = [(-w / 2, -h / 2), (w / 2, -h / 2), (w / 2, h / 2), (-w / 2, h / 2), (-w / 2, -h / 2)]
    frame = join([tube([(ax, ay, .001), (bx, by, .001)], t, 6, 1) for (ax, ay), (bx, by) in zip(e[:-1], e[1:])])
    r = h * .38
    if mark == 'star':
        m = star(r, .003)
    elif mark == 'moon':
        m = sheet(lambda u, v: (r * np.cos(2.6 * (u - .5)) * (1 - .45 * v) - r * .35 + .20 * r * v, r * np.sin(2.6 * (u - .5)), .0022 + 0 * u), 10, 1, flip=True)
    elif mark == 'heart':
        m = sheet(lambda u, v: (v * r * .062 * 16 * np.sin(u * 2 * math.pi) ** 3, v * r * .062 * (13 * np.cos(u * 2 * math.pi) - 5 * np.cos(u * 4 * math.pi) - 2 * np.cos(u * 6 * math.pi) - np.cos(u * 8 * math.pi)), .0022 + 0 * u), 24, 1, flip=True)
    else:                                              # leaf, drop
        q = leaf(r * 2.2, r * (1.0 if mark == 'leaf' else 1.4), 0, 0, n=5, shape=.9 if mark == 'leaf' else .6)
        m = Part(np.stack([q.V[:, 0], q.V[:, 2] - r * 1.1, 0 * q.V[:, 0] + .0022], 1), [f[:, ::-1] for f in q.F], q.UV)
    if normals(m.V, m.F, m.sid)[:, 2].mean() < -.5:      # outlines may run either way round
        m.F = [f[:, ::-1] for f in m.F]
    return paper, frame, m
