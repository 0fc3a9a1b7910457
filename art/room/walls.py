"""What hangs on the walls, and the paper stars in the window."""
from kit import *


def wall_clock():
    p = Piece('wall_clock_01', foot=0)
    ring = turned(lathe([(.10, .0), (.172, .0), (.185, .012), (.184, .030), (.172, .040), (.160, .036), (.158, .020)], 34, 2, .003), pitch=-90)
    p.add(ring, 'Wood')
    p.add(turned(lathe([(.160, .018), (0, .018)], 30, 1, 0), pitch=-90), 'Pages', tone=0, crease=0)
    q = []
    for i in range(12):
        a = i * math.pi / 6
        q.append(turned(box((.006 if i % 3 else .010, .018 if i % 3 else .026, .002), .001, uneven=0), roll=-math.degrees(a), at=(.128 * math.sin(a), .128 * math.cos(a), .020)))
    p.add(q, 'Dyed', dye='walnut', tone=0)
    p.mark('DialCenter', (0, 0, .020))
    for nm, L, w, a in (('HourHand', .075, .011, 115), ('MinuteHand', .115, .007, 300)):       # ten to four
        p.node(nm, (0, 0, .025))
        p.turns[nm] = (0, 0, -a)
        p.add(turned(box((w, L, .003), .0015, uneven=0, taper=.3), at=(0, 0, .025)), 'Dyed', dye='terra' if nm == 'HourHand' else 'walnut', tone=0)
    p.node(p.name + '_mesh')
    p.add(turned(ball(.010, .6, 10, 6), pitch=-90, at=(0, 0, .028)), 'Brass')
    return p


def tear_calendar():
    """A block of pages under a wooden header; the game prints and tears the top one."""
    p = Piece('tear_calendar_01', foot=0)
    p.add(turned(box((.225, .30, .010), .005, (1, 2, 1), uneven=.001), at=(0, -.16, .005)), 'Wood')
    p.add(turned(box((.195, .048, .016), .005, uneven=.001), at=(0, .083, .012)), 'Dyed', dye='terra')
    p.node('HeaderPrint')
    p.add(turned(star(.013, .005), at=(0, .108, .021)), 'Dyed', dye='butter', tone=0)
    p.node('Block')
    p.add(turned(box((.19, .222, .020), .002, uneven=0), at=(0, -.142, .012)), 'Pages', tone=.03)
    p.mark('PageTop', (0, .08, .0235))
    return p


def star_pendant(r=.060, drop=.62):
    """A paper star on a thread with two wooden beads; hangs from y = drop above the origin."""
    p = Piece('star_pendant_01', foot=0)
    p.add(tube([(0, r * .9, 0), (0, drop, 0)], .0012, 4, 1, False), 'Dyed', dye='oat', tone=0)
    p.add(turned(star(r, .030), roll=4), paint('StarPaper', 'butter', 'gouache', 'thin', back=.25), tone=.03)
    p.add([turned(ball(.0085, 1, 8, 6), at=(0, r + .012, 0))], 'Dyed', dye='terra', tone=0)
    p.add([turned(ball(.0065, 1, 8, 6), at=(0, r + .030, 0))], 'Dyed', dye='sage', tone=0)
    return p


def star_garland(n=4, seed=0, drop=.66):
    p = Piece('star_garland_01', foot=0)
    rs = R(seed)
    p.add(tube([(0, .10 - .15 * n, 0), (0, drop, 0)], .0011, 4, 1, False), 'Dyed', dye='oat', tone=0)
    for i in range(n):
        c = ('butter', 'cream', 'pink', 'sage_l')[(i + seed) % 4]
        p.add(turned(star(.032 - .003 * i, .016), rs.uniform(-40, 40), roll=rs.uniform(-14, 14), at=(0, .12 - .15 * i, 0)), paint('StarPrint', 'white', 'gouache', 'thin', back=.5), dye=c, tone=.03)
    return p
