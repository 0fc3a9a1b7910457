"""Curtains, what ties them, and the gathered cloth above the window."""
from kit import *


def _cloth_paint(seed, thread, depth, warm):
    """The painted ground the cloth shader lays over a style: near white, tiling."""
    def make(n=512):
        v, u = np.meshgrid(np.arange(n) / n, np.arange(n) / n, indexing='ij')
        a = np.sin(2 * np.pi * thread * u) * (.4 + tile_noise(n, 5, 2 * thread, seed))
        b = np.sin(2 * np.pi * thread * v) * (.4 + tile_noise(n, 2 * thread, 5, seed + 1))
        s = .55 * strokes(tile_noise(n, 3, 8, seed + 2, 2, shear=1), 4, .8) + .45 * tile_noise(n, 6, 6, seed + 3, 2)
        k = (1 - np.clip(.55 + .16 * a + .16 * b, 0, 1)) * .45 + (1 - s) * .55
        return 1 - k[..., None] * (depth + np.array([0, .05, .10]) * warm)
    return make


texture('curtain_paint_linen', _cloth_paint(61, 42, .17, 1.4))
texture('curtain_paint_voile', _cloth_paint(71, 64, .08, .8))
texture('curtain_paint_lace', _cloth_paint(81, 56, .10, .6))
for fabric in ('linen', 'voile', 'lace'):
    paint('CurtainCloth@' + fabric, 'F2E8D5', 'curtain_paint_' + fabric, 'cloth', back=.85, tile=1.0)
paint('Valance', 'F4E7C4', 'curtain_paint_voile', 'cloth', back=.85, tile=1.0)
paint('Ruffle', 'F4E7C4', 'curtain_paint_voile', 'cloth', back=.85, tile=1.0)


def cloth_data(top, bot):
    """A cloth's corner colour is data for its shader: red how far the wind moves it, green its attachment;
    blue keeps the shade of the folds."""
    def recolour(part, V, C):
        y = np.clip((top - V[:, 1]) / (top - bot), 0, 1)
        return np.stack([y ** 1.3, 1 - smooth(0, .08, y), C[:, 1]], 1)
    return recolour


# Their uv are metres, because the cloth's program draws the pattern. Curtains hang in a space of their own: y 1.735 is the rod, 1.718 the cloth's top, 0.02 its hem;
# each side is 0.3 wide when gathered at x 1.56 and 1.72 wide when drawn.
TOP, HEM, ROD_Y, CLOTH_Z = 1.718, .020, 1.735, .060
FABRIC = {      # folds, depth of the folds, unrest, height of the tie, paint
    'linen': (7, .031, .35, .734, 'CurtainCloth@linen'),
    'voile_star': (10, .022, .75, .160, 'CurtainCloth@voile'),
    'lace': (8, .024, .55, .734, 'CurtainCloth@lace'),
}


def _side(fabric, s, drawn, tied):
    """One cloth: s -1 left, +1 right; drawn 0..1 across the window; tied 0 or 1."""
    folds, deep0, rest, tie_y, _ = FABRIC[fabric]
    seed = 3 if s < 0 else 8
    gathered, middle = .3 + 1.42 * drawn, 1.56 - .70 * drawn

    def f(u, v):
        y = TOP + (HEM - TOP) * v
        up, dn = np.clip((y - tie_y) / (TOP - tie_y), 0, 1), np.clip((tie_y - y) / max(tie_y - HEM, .05), 0, 1)
        narrow = .150 if tie_y > .5 else .185
        swell = .27 * np.sin(math.pi * np.clip(up, 0, 1) ** 1.6)      # a tied cloth falls forward before it is caught
        w = gathered * (1 - tied) + (narrow + (gathered - narrow) * up ** 1.7 + swell + .19 * dn ** .8) * tied
        c = middle * (1 - tied) + (1.575 + (middle - 1.575) * up ** 1.5 - .42 * swell - .035 * dn) * tied
        a = 2 * math.pi * (folds + .5) * u + rest * (np.sin(3 * v + seed) + .8 * np.sin(6 * u + 2 * v + seed))
        deep = deep0 * (1 + (.45 * (1 - up) * (1 - dn) ** 2 + .5 * dn) * tied + .45 * v * (1 - tied)) * smooth(-.02, .07, v * 1.0 + .02)
        deep = deep * (1 - .40 * drawn)
        x = c + (u - .5) * w + .05 * w / folds * np.sin(2 * a)
        hem = 0 * u
        if fabric == 'lace':                       # scallops
            hem = .030 * (np.abs(np.sin(math.pi * 14 * u)) - .6) * smooth(.90, 1, v) * -1 + .012 * smooth(.9, 1, v)
        if fabric == 'voile_star':                 # a light cloth swings a little
            hem = .008 * np.sin(5 * u + seed) * v
        return s * x, y + .004 * np.sin(a) * dn + hem, CLOTH_Z + deep * np.sin(a) + .018 * v * (1 - v)
    q = sheet(f, folds * 10 + 10, 20, size=(1.72, 1.70), flip=s < 0)
    if s < 0:
        q.UV[:, 0] = 1.72 - q.UV[:, 0]
    v = q.UV[:, 1] / 1.70
    valley = smooth(.35, -1.0, (q.V[:, 2] - CLOTH_Z - .018 * v * (1 - v)) / (deep0 * (1 + .45 * v * (1 - tied)) * (1 - .40 * drawn)))
    q.C = q.C * (1 - (.20 if fabric != 'lace' else .14) * valley[:, None] * np.array([.55, 1.0, 1.35]))
    return q


def _hang(p, fabric):
    """Both cloths, gathered, with the blend shapes Close and Tied."""
    mat = FABRIC[fabric][4]
    p.reach, p.crease = .055, .34 if fabric == 'linen' else .22
    for name, s in (('left', -1), ('right', 1)):
        p.node('Cloth_' + name)
        p.add(_side(fabric, s, 0, 0), mat, tone=0, wear=0, morphs={'Close': _side(fabric, s, 1, 0), 'Tied': _side(fabric, s, 0, 1)})
    p.recolour = {mat: cloth_data(TOP, HEM)}
    return p


def curtain_cloth(fabric):
    """The cloths alone, for changing the fabric of the pair."""
    return _hang(Piece('curtain_cloth_' + fabric, foot=0), fabric)


def _band(r, at, wide, deep, lean, turns=1):
    """A cord or band round a gathered cloth of this width and depth."""
    t = np.linspace(0, 2 * math.pi, 19)
    return [tube(np.stack([at[0] + (wide + .001 * k) * np.cos(t + .2 * k), at[1] - 1.55 * r * k + lean * np.cos(t), at[2] + deep * np.sin(t + .2 * k)], 1), r, 6, 1, False) for k in range(turns)]


def curtain_pair():
    """Linen on nine rings a side. The window's code moves the rings and the shapes."""
    p = _hang(Piece('curtain_pair_02', foot=0), 'linen')
    for side, s in (('left', -1), ('right', 1)):
        p.node('Tie_' + side)
        p.add(_band(.010, (s * 1.575, .734, CLOTH_Z), .094, .064, .016 * s, 2), 'TieFabric')
        p.add(turned(lathe([(.004, .0), (.013, -.004), (.016, -.07), (.020, -.085), (.0, -.082)][::-1], 10, 1, .05), at=(s * 1.51, .724, CLOTH_Z + .058)), 'TieFabric')
        for i in range(9):
            x = s * (1.56 + (i / 8 - .5) * .3)
            p.node('Ring_%s_%d' % (side, i), (x, ROD_Y, CLOTH_Z))
            t = np.linspace(0, 2 * math.pi, 11)
            p.add(tube(np.stack([x + 0 * t, ROD_Y + .021 * np.sin(t), CLOTH_Z + .021 * np.cos(t)], 1), .0034, 5, 1, False), 'Brass', tone=0, crease=0)
    p.node('Rod')
    p.add(tube([(-1.83, ROD_Y, CLOTH_Z), (0, ROD_Y, CLOTH_Z), (1.83, ROD_Y, CLOTH_Z)], .0125, 10, 1), 'Wood')
    p.add([turned(ball(.026, 1.0, 12, 8), at=(s * 1.848, ROD_Y, CLOTH_Z)) for s in (-1, 1)], 'Brass')
    return p


def tieback(kind):
    """What holds a gathered curtain. The origin is the middle of the cloth; a right-hand one, mirrored for the left."""
    p = Piece('tieback_%s_01' % kind, foot=0)
    p.reach, p.crease = .03, .6
    cloth = paint('TieFabric@' + kind, dict(band='EBCB7A', rope='E4D2B0', jute='B98F5E')[kind], 'linen')
    if kind == 'band':                                 # a flat strip of the curtain's own cloth, with a bow
        t = np.linspace(0, 2 * math.pi, 25)
        p.add(tube(np.stack([.106 * np.cos(t), .018 * np.cos(t), .076 * np.sin(t)], 1), .021, 8, 1, False, .22), cloth)
        for sx in (-1, 1):
            p.add(tube([(-.02, -.004, .078), (-.02 + sx * .030, .016, .086), (-.02 + sx * .052, .004, .084), (-.02 + sx * .030, -.012, .084), (-.02, -.004, .080)], .0085, 6, 3, False, .5), cloth)
            p.add(tube([(-.02, -.006, .080), (-.02 + sx * .014, -.045, .084), (-.02 + sx * .022, -.095, .080)], [.006, .009, .011], 6, 3, True, .3), cloth)
        p.add(turned(ball(.011, .9, 8, 6), at=(-.02, -.003, .084)), cloth)
        return p
    rope = kind == 'rope'
    p.add(_band(.0085 if rope else .0055, (0, 0, 0), .100, .072, .016, 2 if rope else 4), cloth)
    for sx, drop in ((-1, .115), (1, .085)):           # tassels
        x = -.055 + sx * .012
        p.add(tube([(-.055, -.004, .062), (x, -.03, .070), (x, -drop * .55, .068)], .0042, 5, 2, False), cloth)
        p.add(turned(lathe([(.013, -.045), (.0115, -.006), (.007, 0), (.0085, .006), (0, .009)], 9, 2, .06, sx + 2), at=(x, -drop * .55, .068)), cloth)
    return p


def holdback():
    """The brass hook on the wall behind a tie."""
    p = Piece('holdback_01', foot=0)
    p.add(turned(lathe([(.020, 0), (.021, .004), (.014, .008), (.006, .010)], 14, 2, 0), pitch=-90, at=(0, 0, -.060)), 'Brass')
    p.add(tube([(0, 0, -.052), (0, .004, -.02), (-.012, .012, .018), (-.030, .030, .030)], [.0055, .0050, .0050, .0048], 7, 4), 'Brass')
    p.add(turned(ball(.0095, 1, 10, 7), at=(-.032, .034, .031)), 'Brass')
    return p


def valance():
    """Gathered star cloth over the window: 3.4 wide, from y -0.03 to -0.63, seven soft swags and a frill."""
    p = Piece('valance_01', foot=0)
    p.reach, p.crease = .05, .45
    W, T, B, n = 3.40, -.03, -.63, 7

    def swag(u):                                       # 0 in the middle of a swag, 1 where it is caught up
        return np.abs(np.cos(math.pi * n * u)) ** 3.2

    def f(u, v, extra=0.0):
        x = (u - .5) * W
        a = 2 * math.pi * 46 * u + .9 * np.sin(9 * u + 1) + .5 * np.sin(31 * u)
        hem = B + .052 + .135 * swag(u) + .006 * np.sin(23 * u)
        y = T + (hem - T) * v
        deep = (.0105 + .0065 * v) * (1 - .55 * np.exp(-((v - .15) / .035) ** 2))
        belly = .030 * np.sin(math.pi * np.clip(v, 0, 1) * .8) * (1 - swag(u))
        drape = .0060 * np.sin(v * 17 - 3.2 * (1 - swag(u))) * smooth(.25, .6, v) * (1 - swag(u))
        return x + .004 * np.sin(2 * a), y, .030 + deep * np.sin(a) * (1 - .35 * v * (1 - swag(u))) + belly + drape + extra
    s = sheet(f, 46 * 5, 10, size=(W * 1.35, .62), flip=True)
    z0 = np.stack(f(np.repeat(np.linspace(0, 1, 231)[None], 11, 0).ravel(), np.repeat(np.linspace(0, 1, 11), 231)), 1)[:, 2]
    k = np.convolve(np.pad(z0, 7, mode='edge'), np.ones(15) / 15, 'valid')
    s.C = s.C * (1 - .20 * smooth(.004, -.010, z0 - k)[:, None] * np.array([.55, 1.0, 1.35]))
    p.node('ValanceCloth')
    p.add(s, 'Valance', tone=0, wear=0)

    def frill(u, v):
        x, y, z = f(u, 1 + 0 * v)
        a = 2 * math.pi * 92 * u + 1.2 * np.sin(13 * u)
        return x, y + .006 - .058 * v, z + .002 + (.0030 + .0100 * v) * np.sin(a)
    q = sheet(frill, 92 * 3 + 1, 2, size=(W * 1.9, .06), flip=True)
    p.node('ValanceCloth_frill')
    p.add(q, 'Ruffle', tone=0, wear=0)
    p.recolour = {m: cloth_data(T, B) for m in ('Valance', 'Ruffle')}
    return p
