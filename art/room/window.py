"""The window: a fixed frame and two sashes of twelve panes."""
from kit import *
from shell import OX, OY0, OY1


def casement(upright=(1 / 3, 2 / 3), across=(1 / 4, 1 / 2, 3 / 4), above=0):
    """Two sashes that turn about their outer edges; the bars stand at these shares of the glass.
    above: the uprights begin at this share of the height."""
    p = Piece('casement_window_01', foot=0)
    w, h, d, b = 1.364, 1.389, .05, .052
    y0, z = .951, -1.17
    for side, s in (('left', 1), ('right', -1)):
        piv = (-s * w, y0, z)
        hinge = 'Hinge_' + side
        p.node(hinge, piv)
        q = []
        for x, ww in ((b / 2, b), (w - .017, .034)):           # slim where the sashes meet
            q.append(turned(box((ww, h, d), .009, (1, 3, 1), uneven=.001, seed=int(x * 9)), at=(-s * w + s * x, y0, z)))
        for y in (0, h - b):
            q.append(turned(box((w - b - .03, b, d), .009, (3, 1, 1), uneven=.001, seed=int(y * 9) + 3), at=(-s * (w - b + .034) / 2, y0 + y, z)))
        p.add(q, 'WindowPaint')
        p.node('SashBar_' + side, piv, hinge)
        gw, gx = w - b - .034, -s * (w - b + .034) / 2                # glazed width and its middle
        tall = h - 2 * b
        bars = [turned(box((.017, tall * (1 - above), .026), .006, (1, 3, 1), uneven=.0008, seed=i), at=(gx + (t - .5) * gw, y0 + b + tall * above, z)) for i, t in enumerate(upright, 1)]
        bars += [turned(box((gw, .017, .026), .006, (3, 1, 1), uneven=.0008, seed=i + 5), at=(gx, y0 + b + tall * t - .008, z)) for i, t in enumerate(across, 1)]
        if bars:
            p.add(bars, 'WindowPaint')
        p.node('Glass_' + side, piv, hinge)
        p.add(sheet(lambda u, v: (gx + (u - .5) * gw, y0 + b + v * (h - 2 * b), z + 0 * u), 1, 1), 'Glass', tone=0)
        p.node('Handle_' + side, (-s * .03, y0 + .62, z + .03), hinge)
        hx = -s * .017
        p.add([turned(box((.018, .08, .008), .003, uneven=0), at=(hx, y0 + .58, z + .028)),
               tube([(hx, y0 + .62, z + .03), (hx, y0 + .62, z + .052), (hx, y0 + .565, z + .060), (hx, y0 + .545, z + .058)], .0065, 6)], 'Brass')
    return p


def window_frame():
    """The fixed frame round the sashes with a light above them."""
    p = Piece('WindowFrame', foot=0)
    z, d, q = -1.17, .075, []
    for s in (-1, 1):
        q.append(turned(box((.050, 1.70, d), .008, (1, 3, 1), uneven=0), at=(s * (OX - .024), OY0, z)))
    for y, h in ((OY0, .050), (2.342, .050), (OY1 - .046, .05)):
        q.append(turned(box((2 * OX - .09, h, d), .008, (5, 1, 1), uneven=0), at=(0, y, z)))
    for i in range(1, 6):
        q.append(turned(box((.018, .17, .028), .006, uneven=0), at=(-OX + 2 * OX * i / 6, 2.39, z)))
    lip = -.968                                        # a slim moulding on the room's side of the reveal
    q += [turned(box((.012, 1.69, .016), .004, (1, 3, 1), uneven=0), at=(s * (OX - .005), OY0, lip)) for s in (-1, 1)]
    q.append(turned(box((2 * OX - .01, .012, .016), .004, (6, 1, 1), uneven=0), at=(0, OY1 - .011, lip)))
    p.node('WindowJamb_frame')
    p.add(q, 'WindowPaint')
    p.node('WindowGlass_top')
    p.add(sheet(lambda u, v: ((u - .5) * 2 * OX, 2.39 + v * .17, z + 0 * u), 1, 1), 'Glass', tone=0)
    return p
