"""The desk lamp, the sconces and the strings of little lights."""
from kit import *


def lamp():
    """Turned foot, bent brass stem, pleated linen shade.  Shade 0.335 wide, centred 0.388 up."""
    p = Piece('Lamp', foot=.06)
    p.add(lathe([(0, 0), (.100, 0), (.1050, .007), (.100, .016), (.100, .016), (.060, .022), (.050, .030), (.074, .052), (.086, .084), (.076, .116), (.046, .146), (.027, .172), (.021, .196), (.026, .204), (.014, .210)], 28, 3, .004), paint('LampFoot', '71899A', 'gouache', spec=.4), tone=.05)
    p.add(tube([(0, .20, 0), (0, .24, 0), (0, .29, 0), (0, .345, 0)], [.0095, .0080, .0075, .0075], 10), 'LampMetal')
    p.add(lathe([(.0, .262), (.014, .264), (.017, .272), (.013, .281), (0, .283)], 12, 2, 0), 'LampMetal')
    p.node('Shade')
    n = 56
    th = np.linspace(0, 2 * math.pi, n + 1)

    def f(u, v):
        a = u * 2 * math.pi
        r = (.1675 + (.098 - .1675) * v ** .85) * (1 + .013 * np.sin(a * 28) * (1 - .3 * v))
        return r * np.sin(a), .298 + v * .18, r * np.cos(a)
    sh = sheet(f, 112, 6, size=(1.0, .18))
    k = np.exp(-((sh.V[:, 1] - .365) / .075) ** 2)[:, None]            # hottest round the bulb, amber toward the rims
    sh.C = np.array([[.92, .62, .36]]) * (1 - k) + k
    p.add(sh, 'Shade', tone=.02, crease=.2)
    p.node('LampGlow')
    p.add(turned(ball(.030, 1.15, 12, 8), at=(0, .375, 0)), 'LampGlow', tone=0)
    p.node('ShadeTrim')
    for y, r in ((.298, .1685), (.478, .0985)):
        p.add(tube(np.stack([r * np.sin(th), y + 0 * th, r * np.cos(th)], 1), .0038, 5, 1, False), 'Dyed', dye='terra', tone=0)
    return p


def fairy_lights(n=18, show=18):
    """A strand that leaves the curtain rod and hangs down the wall beside the window."""
    p = Piece('fairy_lights_01', foot=0)
    pts = np.array([(-.34, .70, .12), (-.16, .60, .13), (.02, .52, .06), (.10, .30, .03), (.02, .08, .03), (.13, -.14, .025), (.09, -.38, .025), (.16, -.60, .02)], float)
    c = polyline(rounded(pts, 6), n * 3 + 1)
    p.add(tube(c[:show * 3 + 1], .0020, 4, 1, False), 'Dyed', dye='moss', tone=0)
    p.node('Bulbs')
    rs = R(3)
    for i in range(show):
        q = c[i * 3 + 1]
        p.add(turned(ball(.0115, 1.25, 8, 6), at=q + (rs.uniform(-.006, .006), -.014, .008)), 'Bulb', tone=0)
    return p


def sconce():
    p = Piece('Sconce', foot=0)
    p.add(box((.05, .10, .012), .005, uneven=0), 'Brass', at=(0, -.05, .006))
    p.add(tube([(0, .0, .01), (0, .02, .06), (0, .02, .12)], .006, 6), 'Brass')
    p.node('Shade')
    th = 2 * math.pi
    p.add(sheet(lambda u, v: ((.070 - .032 * v) * np.sin(u * th), -.02 + .10 * v, .12 + (.070 - .032 * v) * np.cos(u * th)), 20, 3, size=(.4, .1)),
          paint('SconceLit', 'C9CFA0', None, 'glow'))
    p.add(turned(ball(.022, 1, 10, 6), at=(0, .010, .12)), 'LampGlow', tone=0)
    return p
