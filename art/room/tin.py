"""The keepsake tin and the treasures in it."""
from kit import *
from marks import flower_mark
from small import dab


def tin_box(w=.333, h=.165, d=.24):
    """The keepsake tin: faded blue enamel, cream band, a window in the lid."""
    p = Piece('tin_box_01', foot=.10)
    blue = paint('TinBlue', 'blue_g', 'gouache', spec=.12)
    p.add(box((w, h * .72, d), .022, (3, 2, 3), steps=3, uneven=.0012), blue, tone=.06, wear=.12)
    band = box((w + .003, h * .10, d + .003), .008, (3, 1, 3), steps=3, uneven=.0)
    p.add(turned(band, at=(0, h * .26, 0)), 'Dyed', dye='cream')
    for i in range(9):
        p.add(turned(star(.0085, .003), at=((i - 4) * .033, h * .31, d / 2 + .0025)), 'Dyed', dye='terra', tone=0)
    p.mark('HingeReference', (0, h * .72, -d / 2)).mark('OpeningCenter', (0, h * .72, 0)).mark('ContentAnchor', (0, .02, 0))
    p.node('LidAnchor', (0, h * .72, -d / 2))
    p.add(turned(box((w + .008, h * .28, d + .008), .024, (3, 1, 3), steps=3, uneven=.0012), at=(0, h * .72, 0)), blue, tone=.06, wear=.12)
    p.add(turned(box((.040, .030, .006), .004, uneven=0), at=(0, h * .66, d / 2 + .004)), 'Brass')
    p.node('LidWindow', (0, h * .72, -d / 2), 'LidAnchor')
    s = sheet(lambda u, v: ((u - .5) * w * .66, h + .0022 + 0 * u, (v - .5) * d * .56), 1, 1, size=(1, 1), flip=True)
    s.UV = np.stack([s.UV[:, 0] - .5, .5 - s.UV[:, 1]], 1)
    p.add(s, paint('TinPrint', 'white', _tin_print()), tone=0, fit=(1, 1), crease=0)
    return p


def _tin_print():
    c = Canvas(260, 1.0, .6, 'cream', 3)
    c.rect(.02, .02, .98, .58, 'butter', round=.06, opacity=.5)
    c.rect(.045, .045, .955, .555, 'cream', round=.05)
    for s in (-1, 1):
        c.line([(.5 + s * .08, .42), (.5 + s * .24, .34), (.5 + s * .38, .18)], .006, 'moss')
        for i in range(6):
            t = i / 5
            c.leaf(.5 + s * (.10 + .27 * t), .41 - .21 * t, 90 + s * 35, .10, .042, 'leaf' if i % 2 else 'sage')
            c.leaf(.5 + s * (.10 + .27 * t), .41 - .21 * t, -90 + s * 55, .075, .036, 'leaf')
    c.star(.5, .27, .11, 'terra')
    return c.save('tin_print')


def tin_trinkets():
    """What a crow finds worth keeping: a button, a pebble, an acorn, a key, a feather. Fits the tin's floor."""
    p = Piece('tin_trinkets_01', foot=.04)
    p.reach = .03
    button = lathe([(0, 0), (.0130, 0), (.0145, .0015), (.0140, .0042), (.0115, .0036), (0, .0030)], 18, 1, .004, 2)
    p.add(turned(button, pitch=5, at=(-.075, .001, .040)), 'Dyed', dye='terra')
    p.add([dab(.0016, (-.075 + x, .0048, .040 + z), (0, 1, 0), 6) for x in (-.0035, .0035) for z in (-.0035, .0035)], 'Dyed', dye='walnut', tone=0, crease=0)
    for x, z, r, c in ((.030, -.050, .0125, 'blue_l'), (.052, -.038, .0095, 'oat'), (-.028, -.058, .0085, 'sage_l')):
        p.add(turned(ball(r, .62, 10, 7, .12, int(x * 99)), at=(x, r * .58, z)), 'Dyed', dye=c, tone=.06)
    nut = lathe([(0, 0), (.0040, .0012), (.0085, .0080), (.0088, .0150), (.0080, .0170)], 12, 3, .01, 3)
    cap = lathe([(.0100, .0150), (.0104, .0172), (.0078, .0218), (.0020, .0236), (.0016, .0282), (0, .0286)], 12, 2, .02, 3)
    p.add(turned(nut, pitch=-78, yaw=35, at=(.082, .0092, .030)), 'Dyed', dye='honey')
    p.add(turned(cap, pitch=-78, yaw=35, at=(.082, .0092, .030)), 'Dyed', dye='walnut')
    t = np.linspace(0, 2 * math.pi, 15)                # an old key
    key = [tube(np.stack([.0105 * np.cos(t) - .036, .0022 + 0 * t, .0085 * np.sin(t)], 1), .0020, 6, 1, False), tube([(-.0255, .0022, 0), (.022, .0022, 0)], .0020, 6, 1),
           box((.0035, .0030, .0090), .0008, uneven=0).moved((.0165, .0008, .0055)), box((.0030, .0030, .0065), .0008, uneven=0).moved((.0100, .0008, .0045))]
    p.add(turned(join(key), yaw=-24, at=(.004, 0, .036)), 'Brass')
    vane = leaf(.085, .017, -.04, .18, n=8, shape=.75)
    vane.C = vane.C * (1 - .35 * smooth(.030, .085, vane.V[:, 2]))[:, None]
    p.add(turned(vane, yaw=118, at=(-.020, .0035, -.010)), 'LeafPaper', dye='blue_g', tone=.05)
    p.add(turned(tube([(0, .0010, -.014), (0, .0012, .030), (0, .0030, .078)], [.0011, .0010, .0004], 4, 2), yaw=118, at=(-.020, .0030, -.010)), 'Dyed', dye='cream', tone=0)
    return p
