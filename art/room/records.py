"""The record corner."""
from kit import *
from small import *
from toy_pictures import paint_pictures

PICTURES.add('crate_end')


def _crate_end():
    """Branches lean toward a small crow that listens to the moon."""
    W, H = 2.70, 1.0
    c = Canvas(190, W, H, 'F0E4CC', 5)
    for y in (.045, .955):
        c.line([(.05, y), (W - .05, y)], .012, 'sage')
    for x in (.05, W - .05):
        c.line([(x, .045), (x, .955)], .012, 'sage')
    c.disc(W / 2, .47, .315, 'EBCB7A').disc(W / 2, .47, .275, 'F3DC9C')
    bird(c, W / 2 - .03, .56, .44, 1)
    for s in (-1, 1):
        X = lambda x: W / 2 + s * x
        c.line([(X(.36), .80), (X(.62), .66), (X(.90), .60), (X(1.16), .34)], .012, 'moss')
        for k in range(8):
            t = k / 7
            x, y = .44 + .66 * t, .76 - .34 * t + .05 * math.sin(t * 6)
            for side in (1, -1):
                a = (40 + side * 46) if s > 0 else 180 - (40 + side * 46)
                c.leaf(X(x), y, a, .17 - .05 * t, .070, ('sage', '7C9470', 'leaf')[(k + (side > 0)) % 3])
        for x, y, r in ((.60, .30, .062), (1.14, .28, .075), (.94, .82, .055)):
            for k in range(5):
                a = k * 1.2566 + .3
                c.disc(X(x) + r * .62 * math.cos(a), y + r * .62 * math.sin(a), r * .46, 'terra')
            c.disc(X(x), y, r * .34, 'butter')
        for x, y, r in ((.42, .17, .045), (.88, .20, .032), (.56, .90, .030)):
            c.star(X(x), y, r, 'blue_g')
    g = tile_noise(512, 3, 12, 5, 3)[:c.ny, :c.nx] if c.nx <= 512 else np.tile(tile_noise(512, 3, 12, 5, 3), (1, 2))[:c.ny, :c.nx]
    return c.img * (1 - .12 * strokes(g, 4, .7)[..., None] * np.array([.8, 1.0, 1.2]))


def record_stand():
    """A low crate for records that carries the player and the beanbag.  0.8 x 0.55, top at 0.256."""
    p = Piece('record_stand_01')
    w, h, d, t = .80, .256, .55, .022
    q = [turned(box((w, t, d), .007, (4, 1, 3), steps=2, uneven=.001, seed=1), at=(0, h - t, 0)), turned(box((w - .02, t * .8, d - .02), .005, uneven=.001, seed=2), at=(0, .018, 0))]
    for x in (-w / 2 + t, 0, w / 2 - t):
        q.append(turned(box((t * .9, h - t - .02, d - .024), .005, (1, 3, 3), uneven=.001, seed=int(x * 9) + 5), at=(x, .02, 0)))
    p.add(q[:1], 'Wood', tone=.06)
    p.add(q[1:], paint('CratePaint', 'F0E4CC', 'wood'), wear=.10)
    end = paint('CrateEnd', 'white', texture('crate_end', _crate_end))
    for s in (-1, 1):                                  # somebody has painted the ends
        q = decal(d - .060, h - t - .052, (s * (w / 2 - t * .55 + .0012), .020 + (h - t - .02) / 2, 0), yaw=90 * s)
        p.add(q, end, tone=0, fit=None, crease=.5)
    p.add(turned(box((w - .03, h - t - .02, .008), .002, uneven=0), at=(0, .02, -d / 2 + .02)), 'WoodDark')
    p.add([turned(box((.05, .02, .05), .006, uneven=0), at=(x, 0, z)) for x in (-.34, .34) for z in (-.22, .22)], 'WoodDark')
    rs = R(4)
    cols = ['terra', 'butter', 'sage', 'cream', 'blue_g', 'pink', 'walnut', 'blue_l', 'oat', 'moss', 'plum', 'honey']
    for side, x0, x1 in ((0, -.365, -.02), (1, .03, .30)):
        x, i = x0, 0
        while x < x1:
            t2 = rs.uniform(.006, .013)
            hh = .19 + rs.uniform(-.006, .003)
            p.add(turned(box((t2, hh, .34), .002, uneven=0, grain=1), roll=rs.uniform(-1.5, 1.5), at=(x, .034, .08 + rs.uniform(-.012, .012))), 'Dyed', dye=cols[(i * 5 + side * 3) % 12], tone=.02)
            x += t2 + .0015
            i += 1
    p.mark('SupportPlane', (0, h, 0))
    return p


def record_player():
    """.60 x .58 x .54.  Rest pose: lid open (pitch 0), arm beside the record, knob in the middle, switch level."""
    paint_pictures()
    p = Piece('record_player_01', foot=.08)
    w, h, z0, z1 = .60, .130, -.200, .250
    d, zc = z1 - z0, (z0 + z1) / 2
    case = paint('PlayerCase', 'sage', 'linen')
    zb = z0 - .074                                      # the case reaches back under the open lid
    p.node('CrateBase')
    p.add(turned(box((w, h - .010, z1 - zb), .024, (4, 2, 3), steps=2, uneven=.001), at=(0, .010, (z1 + zb) / 2)), case, tone=.05, wear=.12)
    p.add(turned(box((w - .040, .010, d - .040), .004, (3, 1, 3), uneven=0), at=(0, h - .006, zc)), 'Dyed', dye='F4E6CC', tone=.03, crease=.5)
    p.add([turned(lathe([(.018, 0), (.022, .012), (0, .014)], 12, 1, 0), at=(x, 0, z)) for x in (-.25, .25) for z in (zb + .05, z1 - .05)], 'WoodDark', tone=0)
    # front: a wooden window with cloth behind it, a star badge, a strap to carry it by
    f = z1 + .0005
    for x, y, a, b in ((-.115, .022, .290, .012), (-.115, .096, .290, .012), (-.254, .028, .012, .076), (.024, .028, .012, .076)):
        p.add(turned(box((a, b, .010), .0035, (2, 1, 1), uneven=0), at=(x, y, f)), 'Wood', tone=.04)
    p.add(decal(.272, .072, (-.115, .065, f + .0010)), paint('SpeakerCloth', 'E4CDA4', 'weave', tile=.05), tone=.03, crease=.5).cur['parts'][-1][0].UV.__imul__(np.array([.272, .072]) / .05)
    p.add(turned(star(.017, .008), roll=5, at=(.075, .066, f)), 'Brass', tone=0)
    strap = tube([(.125, .070, f + .001), (.140, .076, f + .013), (.185, .079, f + .018), (.230, .076, f + .013), (.245, .070, f + .001)], .0075, 8, 3, True, .55)
    p.add(strap, 'Dyed', dye='terra', tone=.04)
    p.add([turned(lathe([(.0105, 0), (.0105, .004), (0, .007)], 12, 1, 0), pitch=-90, at=(x, .070, f - .001)) for x in (.123, .247)], 'Brass', tone=0)
    for s in (-1, 1):                                   # brass corners
        for z in (zb + .013, z1 - .013):
            p.add(turned(ball(.0205, .9, 10, 6), at=(s * (w / 2 - .013), h - .0175, z)), 'Brass', tone=0)
    # the lid
    hg = (0, h, z0)
    empty(p, 'LidHinge', hg)
    p.node('Lid', hg, 'LidHinge')
    lh, dp, t = .440, .072, .016
    q = [turned(box((w, lh, .014), .0065, (4, 3, 1), steps=1, uneven=.001), at=(0, h + .002, z0 - dp))]
    q += [turned(box((t, lh, dp), .0070, (1, 3, 1), steps=1, uneven=.0006, seed=3), at=(s * (w - t) / 2, h + .002, z0 - dp / 2 - .001)) for s in (1, -1)]
    q += [turned(box((w, t, dp), .0070, (4, 1, 1), steps=1, uneven=.0006, seed=5), at=(0, y, z0 - dp / 2 - .001)) for y in (h + .002, h + lh - t + .002)]
    p.add(q, case, tone=.05, wear=.12)
    p.add([turned(ball(.0200, .9, 10, 6), at=(s * (w / 2 - .013), h + lh - .011, z0 - .018)) for s in (-1, 1)], 'Brass', tone=0)
    lin = decal(w - 2 * t, lh - 2 * t, (0, h + lh / 2, z0 - dp + .0085))
    lin.UV = lin.V[:, :2].copy()
    p.add(lin, 'DyedCloth', dye='EBB9A8', tone=.03, crease=.3)
    for i in range(7):                                  # printed stars on the lining
        for j in range(5):
            x, y = -.252 + .084 * i + .042 * (j % 2), h + .060 + .085 * j
            if abs(x) < .265:
                p.add(mark5(.0090, (x, y, z0 - dp + .0092), roll=17 * i + 31 * j, h=.0006), 'Dyed', dye='F7DFC6', tone=0, crease=0)

    def pocket(u, v):
        x = (u - .5) * (w - 2 * t - .002)
        top = .118 + .026 * np.abs(2 * u - 1) ** 2.2
        return x, h + .018 + top * v, z0 - .030 + .006 * np.sin(u * math.pi) - .010 * (1 - v) * 0
    pk = sheet(pocket, 18, 4, size=(w, .13))
    p.add(pk, 'DyedCloth', dye='D9907E', tone=.05, crease=.3)
    e = np.array([[c[0] for c in np.broadcast_arrays(*pocket(np.array([u]), np.array([1.0])))] for u in np.linspace(0, 1, 13)])
    p.add(tube(e, .0042, 6, 2, False), 'Dyed', dye='butter', tone=0, crease=0)
    p.add(turned(lathe([(.010, 0), (.010, .003), (.007, .004), (0, .003)], 14, 1, 0), pitch=-90, at=(0, h + .105, z0 - .0235)), 'Brass', tone=0)
    sv = (-.070, h + .020, z0 - .048)
    p.node('LidSleeve', sv, 'LidHinge')
    S = .288
    p.add(turned(box((S, S, .0060), .0022, (2, 2, 1), uneven=0), roll=0, at=(sv[0], sv[1], sv[2] - .001)), 'Dyed', dye='F2E8D5', tone=.02, crease=.3)
    p.node('CoverArt', sv, 'LidSleeve')
    p.add(decal(S - .008, S - .008, (sv[0], sv[1] + S / 2, sv[2] + .0026)), paint('CoverPrint', 'white', 'toy_sleeve'), tone=0, crease=0)
    # platter and record
    c = (-.075, h + .004, .020)
    p.node('PlatterPivot', c)
    p.add(turned(lathe([(.150, 0), (.172, 0), (.176, .005), (.172, .011), (.172, .011), (0, .011)], 40, 1, 0), at=c), 'Dyed', dye='C97A5E', tone=.02, crease=.5)
    for k in range(24):                                 # strobe dots: the turning can be seen
        a = k * math.pi / 12
        p.add(dab(.0040, (c[0] + .1742 * math.sin(a), c[1] + .0084, c[2] + .1742 * math.cos(a)), (math.sin(a), .8, math.cos(a)), 6), 'Dyed', dye='F6E2BC', tone=0, crease=0)
    v = (c[0], c[1] + .0115, c[2])
    vin = paint('VinylInk', '34303A', None)
    p.node('Vinyl', v, 'PlatterPivot')
    p.add(turned(lathe([(.160, 0), (.163, .0016), (.160, .0032), (.160, .0032), (.050, .0032)], 44, 1, 0), at=v), vin, tone=0, crease=0)
    for name, rr in (('Groove', (.150, .122, .094)), ('Groove_001', (.136, .108, .080))):
        p.node(name, v, 'PlatterPivot')
        p.add([turned(lathe([(r + .0018, .0033), (r, .0040), (r - .0018, .0033)], 36, 1, 0), at=v) for r in rr], 'Dyed', dye='5E5560', tone=0, crease=0)
        a = .5 if name == 'Groove' else .5 + math.pi    # a soft streak of light that turns with it
        g = sheet(lambda u, w2: (v[0] + (.056 + .100 * w2) * np.sin(a + (u - .5) * .30), v[1] + .0036 + 0 * u, v[2] + (.056 + .100 * w2) * np.cos(a + (u - .5) * .30)), 3, 2, flip=True)
        p.add(g, 'Dyed', dye='4C4650', tone=0, crease=0)
    p.node('RecordLabel', v, 'PlatterPivot')
    p.add(turned(lathe([(.054, .0032), (.054, .0046), (.054, .0046), (0, .0046)], 30, 1, 0), at=v), paint('LabelPaper', 'butter', 'gouache'), tone=.02, crease=0)
    p.node('LabelArt', v, 'RecordLabel')
    p.add(keep_uv(disc_map(.034, .0050, 26), at=v), 'CoverPrint', tone=0, crease=0)
    p.node('Spindle', v, 'PlatterPivot')
    p.add(turned(lathe([(.0045, .004), (.0045, .0150), (0, .0175)], 10, 1, 0), at=v), 'Brass', tone=0, crease=0)
    # the arm: rests pointing to the player, swings -35 about y onto the record
    a = (.155, h + .004, -.130)
    p.node('TonearmYaw', a)
    p.add(turned(lathe([(.032, 0), (.032, .008), (.026, .012), (.015, .016), (.013, .034), (.016, .036), (.016, .046), (.010, .050), (0, .051)], 18, 1, 0), at=a), 'Brass', tone=0, crease=.5)
    L = (a[0], a[1] + .040, a[2])
    p.node('TonearmLift', L, 'TonearmYaw')
    tip = np.array([a[0], v[1] + .0040, a[2] + .212])
    p.add(tube([(L[0], L[1], L[2] - .052), (L[0], L[1], L[2] + .02), (L[0] + .006, L[1] + .004, L[2] + .09), (L[0] + .002, L[1] - .004, L[2] + .160), tip + (0, .0130, -.020)], [.0060, .0058, .0050, .0046, .0046], 8, 3), 'Brass', tone=0, crease=.3)
    p.add(turned(lathe([(0, 0), (.0140, .001), (.0150, .006), (.0150, .020), (.0130, .024), (0, .024)], 14, 1, 0), pitch=-90, at=(L[0], L[1], L[2] - .064)), 'Dyed', dye='walnut', tone=0)
    p.add(turned(box((.0170, .0110, .0400), .0040, (1, 1, 1), steps=2, uneven=0), pitch=-8, at=tip + (0, .0050, -.004)), 'Dyed', dye='F2E8D5', tone=0)
    p.add(tube([tip + (.006, .0120, .006), tip + (.018, .0140, .010)], .0016, 5, 1), 'Brass', tone=0)
    p.add(turned(lathe([(0, 0), (.0016, .0060)], 5, 1, 0), at=tip), 'Steel', tone=0, crease=0)
    empty(p, 'NeedlePoint', tip, 'TonearmLift')
    p.node('ArmRest')
    p.add([turned(lathe([(.008, 0), (.005, .003), (.004, .024), (0, .025)], 10, 1, 0), at=(a[0], h + .004, .045)), tube([(a[0] - .008, h + .036, .045), (a[0] - .005, h + .029, .045), (a[0] + .005, h + .029, .045), (a[0] + .008, h + .036, .045)], .0022, 5, 2)], 'Brass', tone=0)
    # volume, keys, switch
    s = (.245, h + .004, -.020)
    p.node('VolumeSlider', s)
    p.add(turned(box((.030, .0030, .282), .0014, (1, 1, 2), uneven=0), at=s), 'Dyed', dye='E3CDA8', tone=0, crease=.3)
    p.add(slab((.0060, .0006, .252), (s[0], s[1] + .0029, s[2])), 'Dyed', dye='8A5F48', tone=0, crease=0)
    for k in range(5):
        p.add(dab(.0024 + .0008 * k, (s[0] + .0215, s[1] + .0008, s[2] + .112 - .056 * k)), 'Dyed', dye='terra', tone=0, crease=0)
    kn = (s[0], s[1] + .0030, s[2])
    p.node('VolumeKnob', kn)
    p.add(turned(box((.0270, .0175, .0200), .0060, (1, 1, 1), steps=2, uneven=0), at=kn), 'Dyed', dye='terra', tone=.02, wear=.12)
    p.add(slab((.0190, .0008, .0022), (kn[0], kn[1] + .0172, kn[2])), 'Dyed', dye='F6E2BC', tone=0, crease=0)
    for name, x, pic in (('PlayKey', .166, 'toy_play'), ('NextKey', .242, 'toy_next')):
        k = (x, h + .003, .192)
        p.node(name, k)
        p.add(turned(box((.0580, .0170, .0450), .0062, (1, 1, 1), steps=2, uneven=.0004), at=k), 'Dyed', dye='F2E8D5', tone=.02, wear=.06)
        p.node(name + 'Icon', k, name)
        ic = sheet(lambda u, v: (k[0] + (u - .5) * .030, k[1] + .0174 + 0 * u, k[2] + (.5 - v) * .030), 1, 1)
        p.add(ic, paint('Icon' + name, 'white', pic), tone=0, crease=0)
    sw = (-.248, h + .006, .213)
    p.node('SwitchPlate')
    p.add(turned(lathe([(.0160, 0), (.0160, .0030), (.0120, .0050), (0, .0050)], 16, 1, 0), at=(sw[0], h + .003, sw[2])), 'Brass', tone=0)
    p.node('SwitchPivot', sw)
    p.add(tube([sw, (sw[0], sw[1] + .020, sw[2])], [.0030, .0036], 8, 1), 'Brass', tone=0, crease=0)
    p.add(turned(ball(.0068, 1, 10, 7), at=(sw[0], sw[1] + .0230, sw[2])), 'Dyed', dye='terra', tone=0, crease=0)
    p.mark('SpeakerPoint', (-.115, .065, z1)).mark('TouchAnchor', (-.075, h + .02, .02)).mark('CrowListen', (.20, -.35, .43))      # on the desk, before the stand
    return p
