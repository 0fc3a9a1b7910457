"""What hangs in the window on a cord. The origin is the cord's end, or the place of the hook."""
from kit import *


def star_pendant_02():
    """One carved wooden star under two beads."""
    p = Piece('star_pendant_02', foot=0)
    p.reach, r = .03, .058
    p.add(tube([(0, 0, 0), (0, -.062, 0)], .0012, 4, 1, False), 'Dyed', dye='oat', tone=0, crease=0)
    p.add(turned(ball(.0090, .92, 10, 7), at=(0, -.012, 0)), 'Dyed', dye='terra', tone=0)
    p.add(turned(ball(.0068, .92, 9, 6), at=(0, -.029, 0)), 'Dyed', dye='sage', tone=0)
    s = star(r, .030)
    worn = np.abs(s.V[:, 2]) < .001                    # the tips and valleys are rubbed light
    s.C = s.C * np.where(worn[:, None], 1.0, np.array([[.93, .90, .84]]))
    p.add(turned(s, roll=4, at=(0, -.042 - r, 0)), paint('StarPaper', 'butter', 'gouache', 'thin', back=.25), tone=.04)
    return p


def star_garland_02(n=4):
    """Small paper stars one under the other, each turned a little, with a bead at the end."""
    p = Piece('star_garland_02', foot=0)
    rs = R(12)
    p.add(tube([(0, 0, 0), (0, -.60, 0)], .0011, 4, 1, False), 'Dyed', dye='oat', tone=0, crease=0)
    for i in range(n):
        c = ('butter', 'pink', 'cream', 'sage_l')[i % 4]
        q = turned(star(.034 - .003 * i, .016), rs.uniform(-35, 35), roll=rs.uniform(-14, 14), at=(0, -.045 - .150 * i, 0))
        p.add(q, paint('StarPrint', 'white', 'gouache', 'thin', back=.5), dye=c, tone=.03)
    p.add(turned(ball(.0065, 1, 8, 6), at=(0, -.598, 0)), 'Dyed', dye='terra', tone=0)
    return p


def hang_clip():
    """A wooden ring on the curtain rod with a little hook below."""
    p = Piece('hang_clip_01', foot=0)
    p.reach = .02
    t = np.linspace(0, 2 * math.pi, 17)
    p.add(tube(np.stack([0 * t, .0185 * np.sin(t) - .003, .0185 * np.cos(t)], 1), .0040, 6, 1, False), 'Wood')
    p.add(tube([(0, -.021, 0), (0, -.025, 0), (.0022, -.029, 0), (0, -.032, 0), (-.0024, -.029, 0)], .0011, 5, 3), 'Brass', tone=0)
    return p


def hang_nail():
    """A brass nail in the wall, its head toward the player."""
    p = Piece('hang_nail_01', foot=0)
    p.add(turned(lathe([(0, 0), (.0016, 0), (.0016, .013), (.0016, .013), (.0052, .0135), (.0048, .0158), (0, .0170)], 10, 1, 0), pitch=-90, at=(0, 0, -.008)), 'Brass', tone=0)
    return p
