"""The little cloth doll that asks the sky for fine weather."""
from kit import *
from marks import *


def weather_doll():
    """A handkerchief doll for a fine day.  Its cord ends at y 0.09; MouthFlat and MouthSmile take turns."""
    p = Piece('weather_doll', foot=0)
    p.reach, p.crease = .06, .8
    cloth = paint('DollCloth', 'FFFBF0', 'gouache', 'thin', back=.30)
    cy, hr = .0180, .0660

    def skirt(u, v):
        a = u * 2 * math.pi
        r_ = .0260 + .0840 * v ** .78 - .010 * v ** 3
        fold = (.02 + .105 * v ** .9) * np.sin(a * 6 + .8 * v + .5 * np.sin(a)) + .04 * v * np.sin(a * 3 + 1)
        y = -.0400 - .1180 * v + .0050 * v ** 2 * np.sin(a * 6 + .8 + 1.4) + .016 * v ** 2 * np.cos(2 * a)
        return r_ * (1 + fold) * np.sin(a), y, r_ * (1 + fold) * np.cos(a) * .94
    s = sheet(skirt, 70, 10, size=(.5, .14), flip=True)
    v = np.repeat(np.linspace(0, 1, 11), 71)
    a = np.tile(np.linspace(0, 2 * math.pi, 71), 11)
    s.C = s.C * (1 - (.20 * smooth(.5, -1, np.sin(a * 6 + .8 * v + .5 * np.sin(a))) * smooth(0, .3, v))[:, None] * np.array([.8, 1.0, .95]))
    p.add(s, cloth, tone=.02, wear=0)
    hem = np.stack(skirt(np.linspace(0, 1, 71), np.full(71, 1.0)), 1)
    p.add(tube(hem, .0014, 3, 1, False), 'Dyed', dye='pink', tone=0, crease=.2)
    # the head: a ball of wool under the cloth, gathered at the neck
    def head(u, v):
        a, q = u * 2 * math.pi, math.pi * v
        r_ = hr * np.sin(q) ** .92 * (1 + .020 * np.sin(a * 7) * smooth(.62, 1, v))
        r_ = np.where(v > .5, np.maximum(r_, .0235), r_)
        return r_ * np.sin(a), cy + hr * .98 * np.cos(q) * np.where(v > .5, .92, 1), r_ * np.cos(a) * .97
    h = sheet(head, 32, 16, size=(.4, .2), flip=True)
    h.F = tidy(h.V, h.F[0])
    p.add(h, cloth, tone=.02, wear=0)
    # ribbon with a bow
    t = np.linspace(0, 2 * math.pi, 25)
    p.add(tube(np.stack([.0290 * np.sin(t), -.0410 + .0012 * np.sin(2 * t), .0280 * np.cos(t)], 1), .0052, 7, 1, False), 'Dyed', dye='terra', tone=.04)
    bow = []
    for s_ in (-1, 1):
        lo = np.array([(0, 0, 0), (.012, .0085, .003), (.0245, .0070, .003), (.0245, -.0060, .002), (.012, -.0065, .002), (0, 0, 0)]) * (s_, 1, 1)
        bow.append(tube(lo * 1.3 + (0, -.0410, .0345), [.0026, .0042, .0050, .0050, .0042, .0026], 6, 3, False, .55))
        tail = np.array([(0, -.002, 0), (.006, -.014, .006), (.0125, -.031, .0145)]) * (s_, 1, 1)
        bow.append(tube(tail * 1.25 + (0, -.0410, .0345), [.0030, .0048, .0056], 6, 3, True, .35))
    bow.append(turned(ball(.0056, .95, 10, 7), at=(0, -.0410, .0365)))
    p.add(bow, 'Dyed', dye='terra', tone=.04)
    # loop for the cord, with one wooden bead
    p.add(turned(ball(.0062, .9, 10, 7), at=(0, cy + hr + .0035, 0)), 'Dyed', dye='honey', tone=0)

    def on(x, y, out=.0):                              # a point of the face
        d = np.array([x, y, math.sqrt(max(hr * hr - x * x - y * y, 1e-6)) * .97])
        return d * (1 + out / hr) + (0, cy, 0)
    eye = []
    for s_ in (-1, 1):
        eye.append(turned(ball(.0062, 1.32, 10, 7), yaw=s_ * 20, at=on(s_ * .0215, .0030, -.0030)))
    p.add(eye, 'Ink', tone=0, crease=0)
    p.add([turned(ball(.0015, 1, 6, 4), at=on(s_ * .0215 + .0016, .0062, .0030)) for s_ in (-1, 1)], 'Dyed', dye='white', tone=0, crease=0)
    p.add([turned(ball(.0088, .62, 10, 5), yaw=s_ * 34, at=on(s_ * .0350, -.0125, -.0046)) for s_ in (-1, 1)], 'Dyed', dye='F0B4A4', tone=0, crease=0)
    # a small sun sewn to the skirt
    sun_ = [dot(.0100, seg=12)] + [flat_leaf(.0085, .0042, i * 45, (.0122 * math.cos(i * math.pi / 4), .0122 * math.sin(i * math.pi / 4)), 2) for i in range(8)]
    for q in sun_:
        u, v = .045 + q.V[:, 0] / (2 * math.pi * .088), .60 - q.V[:, 1] / .112
        g = np.stack(skirt(u, v), 1)
        q.V = g + np.stack([np.sin(u * 2 * math.pi), .35 + 0 * u, np.cos(u * 2 * math.pi)], 1) * .0016
    p.add(sun_, 'LeafPaper', dye='F0B94A', tone=0, crease=0)
    p.node('MouthFlat')
    p.add(tube([on(x, -.0170, .0002) for x in np.linspace(-.0062, .0062, 5)], .00135, 5, 1), 'Ink', tone=0, crease=0)
    p.node('MouthSmile')
    p.add(tube([on(x, -.0195 + .0058 * (x / .0098) ** 2, .0002) for x in np.linspace(-.0098, .0098, 9)], [.0009] + [.0015] * 7 + [.0009], 5, 1), 'Ink', tone=0, crease=0)
    return p
