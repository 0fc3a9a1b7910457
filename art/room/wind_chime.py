"""A glass bell with a clapper and a strip of paper for the wind."""
from kit import *
from small import *
from toy_pictures import paint_pictures


def wind_chime():
    """A glazed bell with a paper strip; hangs DOWN from its origin; the game shows it at 1.45 and presses
    the mesh Clapper by (.36, 1, 1.4), so the clapper is made wide here."""
    paint_pictures()
    p = Piece('wind_chime_01', foot=0)
    p.reach = .05
    cord = paint('ChimeCord', 'terra', None)
    p.node('HangCord')
    p.add(tube([(0, -.016, 0), (-.0035, -.008, 0), (0, -.001, 0), (.0035, -.008, 0), (0, -.016, 0)], .0010, 5, 3, False), cord, tone=0, crease=0)
    empty(p, 'BodyPivot', (0, 0, 0))
    p.node('BellBody', (0, 0, 0), 'BodyPivot')
    prof = [(0, -.0165), (.010, -.0175), (.024, -.0250), (.0335, -.0400), (.0360, -.0560), (.0345, -.0660), (.0370, -.0700), (.0365, -.0715), (.0345, -.0710), (.0325, -.0660), (.0335, -.0560), (.0310, -.0410), (.0220, -.0275), (0, -.0200)]
    b = lathe(prof[::-1], 24, 2, .010, 3)
    y = b.V[:, 1]
    w = smooth(-.030, -.066, y)
    b.C = b.C * (rgb('white') / rgb('white') * (1 - .30 * w[:, None]) + .30 * w[:, None] * np.array([.62, .86, .94]) / .94)
    p.add(b, paint('ChimeGlaze', 'CFE0E2', 'gouache', spec=.6), tone=.05, crease=.5)
    p.node('BellDecoration', (0, 0, 0), 'BodyPivot')
    p.add(turned(ball(.0062, .9, 10, 7), at=(0, -.0155, 0)), 'Dyed', dye='terra', tone=0)
    p.add(lathe([(.0372, -.0722), (.0380, -.0705), (.0374, -.0688)], 26, 1, .010, 3), 'Dyed', dye='terra', tone=0)

    def on(a, yy, out=.0006):                           # a point on the bell
        r = np.interp(-yy, [-q for _, q in prof[:7]], [r for r, _ in prof[:7]]) + out
        return r * math.sin(a), yy, r * math.cos(a)
    for k in range(5):                                  # painted poppies around the bell
        a = k * 2 * math.pi / 5 + .35
        yy = -.046 - .004 * (k % 2)
        col = ('E07F62', 'EBCB7A', 'E79A86', 'E07F62', 'F0D9A0')[k]
        c0 = np.array(on(a, yy, .0016))
        pts = [on(a + .26 * math.sin(t), yy + .0088 * math.cos(t), .0013) for t in np.linspace(0, 2 * math.pi, 10, endpoint=False)]
        V = np.array([c0] + pts)
        i = np.arange(10)
        p.add(Part(V, np.stack([0 * i, (i + 1) % 10 + 1, i + 1], 1)[:, ::-1]), 'Dyed', dye=col, tone=0, crease=0)
        V2 = np.array([on(a, yy, .0024)] + [on(a + .075 * math.sin(t), yy + .0026 * math.cos(t), .0021) for t in np.linspace(0, 2 * math.pi, 6, endpoint=False)])
        i = np.arange(6)
        p.add(Part(V2, np.stack([0 * i, i + 1, (i + 1) % 6 + 1], 1)), 'Dyed', dye='plum', tone=0, crease=0)
        for sg in (-1, 1):                              # two leaves
            q = np.array([on(a + .02 * sg, yy - .009), on(a + .14 * sg, yy - .0105, .0010), on(a + .30 * sg, yy - .0150), on(a + .10 * sg, yy - .0150, .0010)])
            p.add(Part(q, np.array([[0, 1, 2, 3]]) if sg < 0 else np.array([[3, 2, 1, 0]])), 'Dyed', dye='7C9470', tone=0, crease=0)
    hook = (0, -.024, 0)
    empty(p, 'ClapperPivot', hook, 'BodyPivot')
    p.node('ClapperCord', hook, 'ClapperPivot')
    p.add(tube([hook, (0, -.101, 0)], .0009, 5, 1, False), cord, tone=0, crease=0)
    p.node('Clapper', hook, 'ClapperPivot')
    cl = lathe([(0, -.0825), (.0072, -.0810), (.0098, -.0760), (.0072, -.0705), (0, -.0690)], 14, 2, 0)
    p.add(cl.bent(lambda V: V / (.36, 1, 1.4)), 'Brass', tone=.02, crease=0)
    tag = (0, -.101, 0)
    empty(p, 'TagPivot', tag, 'ClapperPivot')
    p.node('Tag', tag, 'TagPivot')
    p.add(turned(ball(.0034, .9, 8, 5), at=(0, -.1015, 0)), 'Dyed', dye='butter', tone=0, crease=0)

    def strip(u, v):
        return (u - .5) * .0300, -.1045 - .088 * (1 - v), .0045 * np.sin((1 - v) * 4.2) + .0020 * np.cos(u * 3.1)
    p.add(sheet(strip, 3, 9), paint('ChimePaper', 'white', 'toy_tag', 'thin', back=.35), tone=0, crease=0)
    back = sheet(lambda u, v: tuple(a + b for a, b in zip(strip(u, v), (0, 0, -.0004))), 3, 9, flip=True)
    p.add(back, 'ChimePaper', tone=0, crease=0)
    empty(p, 'SoundOrigin', (0, -.055, 0), 'BodyPivot')
    return p
