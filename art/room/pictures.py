"""Frames, the paintings in them, and the cork board."""
from kit import *
from small import *
from toy_pictures import paint_pictures


def picture(name, kind, seed=0):
    """Little paintings for frames, cards and covers.  w x h = 0.75 x 1."""
    c = Canvas(200, .75, 1.0, 'cream', seed)
    rs = R(seed)
    if kind == 'branch':
        c.line([(.38, .92), (.36, .6), (.40, .3), (.37, .12)], .008, 'moss')
        for i in range(9):
            y = .80 - i * .078
            c.leaf(.37 + .02 * math.sin(i), y, 35 if i % 2 else 145, .19 - i * .009, .075, 'leaf' if i % 3 else 'sage')
        c.disc(.37, .12, .022, 'terra')
    elif kind == 'hills':
        c.rect(0, 0, .75, 1, 'F6D9B8')
        c.disc(.50, .30, .10, 'butter')
        for i, (k, col) in enumerate(((.46, 'blue_l'), (.56, 'sage_l'), (.68, 'leaf_l'), (.80, 'leaf'))):
            c.fill(k + .05 * np.sin(c.x * (6 - i) + i * 1.7 + seed) - c.y, col)
        for x, y in ((.2, .66), (.26, .68), (.60, .78)):
            c.leaf(x, y + .05, 90, .13, .07, 'moss')
    elif kind == 'moon':
        c.rect(0, 0, .75, 1, '4A5A72')
        c.disc(.38, .38, .17, 'butter')
        c.disc(.45, .34, .15, '4A5A72')
        for i in range(12):
            c.star(rs.uniform(.08, .67), rs.uniform(.08, .7), rs.uniform(.012, .028), 'cream')
        c.fill(.82 + .04 * np.sin(c.x * 7) - c.y, 'moss')
    elif kind == 'house':
        c.rect(0, 0, .75, 1, 'blue_l')
        c.fill(.66 + .05 * np.sin(c.x * 5 + 1) - c.y, 'leaf_l')
        c.rect(.26, .46, .50, .70, 'cream')
        c.fill(np.maximum(np.abs(c.x - .38) * .75 + (c.y - .47), .30 - c.y), 'terra')
        c.rect(.34, .57, .42, .70, 'walnut')
        c.disc(.60, .52, .09, 'leaf')
        c.rect(.59, .58, .61, .72, 'walnut')
        c.disc(.16, .18, .05, 'white')
        c.disc(.22, .20, .06, 'white')
    elif kind == 'feather':
        c.line([(.22, .88), (.36, .52), (.56, .14)], .008, 'ink')
        for i in range(13):
            t = i / 12
            x, y = .27 + .27 * t, .76 - .58 * t
            c.leaf(x, y, 100 - 10 * t, .15, .045, 'blue_g' if i % 4 else 'ink')
            c.leaf(x, y, 15 + 10 * t, .13, .045, 'blue_g' if i % 3 else 'ink')
    c.paper()
    return c.save(name)


def framed(p, w, h, pic, at=(0, 0, 0), rot=(0, 0, 0), wood='Wood', mount=.16, depth=.016, photo=None):
    """A picture in a frame, standing in the x-y plane, centre of its foot at `at`; front +z."""
    b = min(w, h) * .085
    q = [turned(box((w, b, depth), b * .25, uneven=.001, seed=1), at=(0, 0, 0)), turned(box((w, b, depth), b * .25, uneven=.001, seed=2), at=(0, h - b, 0)),
         turned(box((b, h - 2 * b, depth), b * .25, uneven=.001, seed=3), at=(-w / 2 + b / 2, b, 0)), turned(box((b, h - 2 * b, depth), b * .25, uneven=.001, seed=4), at=(w / 2 - b / 2, b, 0))]
    p.add(q, wood, at, rot)
    iw, ih = w - 2 * b, h - 2 * b
    flat = lambda ww, hh, z: sheet(lambda u, v: ((u - .5) * ww, h / 2 + (v - .5) * hh, z + 0 * u), 1, 1, size=(1, 1))
    back = flat(iw, ih, 0)
    p.add(back, 'Pages', at, rot, tone=0, crease=.3)
    m = 1 - mount
    s = flat(*(photo or (iw * m, ih * (1 - mount * iw / ih))), .002)
    s.UV = s.UV - .5                         # 0..1 across the picture
    p.node('Photo')
    p.add(s, paint('Print_' + pic, 'white', pic), at, rot, tone=0, fit=(1, 1), crease=0)
    return p.node(p.name + '_mesh')


def frame_stand(pic='hills'):
    p = Piece('frame_stand_01')
    framed(p, .15, .19, picture('pic_' + pic, pic, 3), (0, .006, 0), (-10, 0, 0))
    p.add(turned(box((.020, .125, .006), .002, uneven=0), pitch=-24, at=(0, .002, -.074)), 'WoodDark')
    return p


def photo_small():
    p = Piece('sill_photo_01')
    framed(p, .185, .2405, picture('pic_feather', 'feather', 2), (0, 0, 0), (-10, 0, 0), wood='Wood')
    return p


def poster(pic='branch', wood='Wood'):
    """Picture 0.4551 x 0.6068 unscaled; hangs on the wall (z = 0), centred."""
    p = Piece('poster_frame_01', foot=0)
    framed(p, .575, .727, picture('pic_' + pic, pic, 5), (0, -.3635, .012), wood=wood, depth=.024, photo=(.4551, .6068))
    return p


def cork_board():
    p = Piece('cork_board_01', foot=0)
    w, h = .44, .32
    p.add(turned(box((w - .03, h - .03, .014), .003, (3, 3, 1), uneven=0), at=(0, -h / 2 + .015, .008)), paint('Cork', 'C89B6A', 'gouache'), tone=.10, crease=.4)
    q = [turned(box((w, .022, .026), .006, (3, 1, 1), uneven=.001), at=(0, y, .013)) for y in (-h / 2, h / 2 - .022)]
    q += [turned(box((.022, h - .04, .026), .006, uneven=.001), at=(s * (w / 2 - .011), -h / 2 + .02, .013)) for s in (-1, 1)]
    p.add(q, 'WindowPaint')
    for slot, x, y in (('P1', -.13, .03), ('P2', .015, .045), ('P3', .135, -.01), ('N1', -.06, -.085), ('N2', .05, -.095)):
        p.mark('Slot_' + slot, (x, y, .0165))
    return p


def _art_portrait():
    """A dark bird on a flowering branch before a butter moon."""
    c = Canvas(460, .8077, 1.0, 'F7EEDC', 6)
    x0, y0, x1, y1 = .085, .085, .7227, .895
    c.rect(x0, y0, x1, y1, 'B9CBCB', round=.012)
    inside = np.maximum(np.maximum(x0 - c.x, c.x - x1), np.maximum(y0 - c.y, c.y - y1))
    clip = lambda d: np.maximum(d, inside)
    c.fill(clip(.60 + .035 * np.sin(c.x * 9) - c.y), 'D6D8C2')
    c.fill(clip(.73 + .03 * np.sin(c.x * 7 + 2) - c.y), 'BFCBA2')
    c.fill(clip(.82 + .025 * np.sin(c.x * 10 + 1) - c.y), 'A3B787')
    c.disc(.46, .37, .205, 'F3D793')
    c.disc(.455, .375, .185, 'F7E2AA', opacity=.8)

    def stroke(pts, r, col):
        d = np.full(c.x.shape, 9.0)
        for (ax, ay), (bx, by) in zip(pts[:-1], pts[1:]):
            vx, vy = bx - ax, by - ay
            t = np.clip(((c.x - ax) * vx + (c.y - ay) * vy) / (vx * vx + vy * vy), 0, 1)
            d = np.minimum(d, np.hypot(c.x - ax - t * vx, c.y - ay - t * vy) - r)
        c.fill(clip(d), col)
    stroke([(.08, .70), (.24, .665), (.42, .66), (.58, .60), (.74, .56)], .0125, '6B4A35')
    stroke([(.54, .62), (.60, .70), (.665, .735)], .0075, '6B4A35')
    stroke([(.20, .675), (.17, .58), (.19, .50)], .0065, '6B4A35')
    for x, y, a, l in ((.66, .735, -30, .07), (.61, .705, -95, .065), (.66, .585, 60, .07), (.19, .50, 60, .07), (.19, .51, 130, .065), (.165, .58, 175, .055), (.13, .69, -80, .065), (.31, .665, -70, .06)):
        c.leaf(x, y, a, l, l * .44, 'moss' if l > .064 else '8FA56A')
    for x, y, r in ((.705, .545, .030), (.58, .665, .022), (.105, .665, .026), (.215, .455, .024), (.685, .775, .022)):
        for i in range(5):
            a = i * 1.2566 + x * 9
            c.fill(clip(np.hypot(c.x - x - r * .62 * math.cos(a), c.y - y - r * .62 * math.sin(a)) - r * .56), 'F3C9BE' if i % 2 else 'EDB5AA')
        c.disc(x, y, r * .30, 'brass')
    # the bird: body, tail, wing, head, beak
    ca, sa = math.cos(.62), math.sin(.62)
    bx, by = c.x - .375, c.y - .505
    c.fill(np.hypot((bx * ca + by * sa) / 1.38, -bx * sa + by * ca) - .100, '3A363F')
    c.leaf(.335, .575, 218, .235, .082, '3A363F')
    c.leaf(.330, .560, 226, .200, .060, '4A4753')
    c.disc(.468, .392, .072, '3A363F')
    c.leaf(.520, .395, 4, .080, .046, '57505A')
    c.leaf(.425, .470, 228, .205, .098, '545768')
    for i in range(3):
        c.leaf(.385 - .030 * i, .505 + .024 * i, 226, .110, .028, '6E7688')
    c.disc(.487, .381, .0115, 'F4E6C8')
    c.disc(.489, .380, .0078, '2B2A2A')
    c.line([(.385, .608), (.383, .652)], .0050, '57505A')
    c.line([(.425, .598), (.428, .648)], .0050, '57505A')
    c.disc(.452, .420, .014, 'E3A294', opacity=.75)
    return c.paper(.06).img


def _art_landscape():
    """A small boat goes out on a still sea."""
    W = 1.667
    c = Canvas(330, W, 1.0, 'F7EEDC', 8)
    x0, y0, x1, y1 = .085, .095, W - .085, .885
    c.rect(x0, y0, x1, y1, 'F6DDBB', round=.012)
    inside = np.maximum(np.maximum(x0 - c.x, c.x - x1), np.maximum(y0 - c.y, c.y - y1))
    clip = lambda d: np.maximum(d, inside)
    c.fill(clip(c.y - .30 - .025 * np.sin(c.x * 4)), 'DCE0D2', opacity=.9)
    c.fill(clip(c.y - .19 - .02 * np.sin(c.x * 5 + 2)), 'BFD2D6', opacity=.9)
    c.disc(1.14, .455, .125, 'F4C878')
    c.disc(1.14, .455, .100, 'F8D78E')
    for x, y, r in ((.36, .30, .05), (.43, .28, .065), (.51, .305, .05), (1.33, .235, .034), (1.385, .225, .044)):
        c.fill(clip(np.maximum(np.hypot(c.x - x, (c.y - y) * 1.25) - r, c.y - y - r * .45)), 'FDF3E2')
    c.fill(clip(np.maximum(.535 - .095 * np.exp(-((c.x - .22) / .20) ** 2) - .055 * np.exp(-((c.x - .52) / .17) ** 2) - c.y, c.y - .56)), '9FB59A')
    c.fill(clip(.535 + .002 * np.sin(c.x * 30) - c.y), '93B3BE')
    c.fill(clip(.66 + .014 * np.sin(c.x * 9) - c.y), '7FA2AF')
    c.fill(clip(.775 + .014 * np.sin(c.x * 8 + 2) - c.y), '6B8F9F')
    for i, (y, w) in enumerate(((.556, .105), (.585, .085), (.617, .095), (.652, .055), (.69, .065), (.73, .035))):
        c.line([(1.14 - w + .012 * (i % 2), y), (1.14 + w, y)], .0075, 'F6CF8A', opacity=.92)
    for x, y, w in ((.25, .62, .05), (.42, .72, .07), (.95, .76, .06), (1.42, .68, .05), (.20, .80, .06), (1.36, .82, .08), (.60, .845, .05)):
        c.line([(x - w, y), (x + w, y)], .0050, 'B9D0D4', opacity=.85)
    # the boat
    bx, by = .70, .655
    c.line([(bx, by), (bx + .004, by - .335)], .0070, '6B3F27')
    c.fill(np.maximum.reduce([bx + .016 - c.x, c.y - by + .040, (c.x - bx - .016) / .175 * .28 + (by - .325 - c.y) * 1.0]), 'FDF5E4')
    c.fill(np.maximum.reduce([c.x - bx + .012, c.y - by + .052, (bx - .012 - c.x) / .115 * .235 + (by - .290 - c.y) * 1.0]), 'D98A6F')
    hull = np.maximum.reduce([by - .018 + .05 * ((c.x - bx) / .17) ** 2 * -1 - c.y, np.abs(c.x - bx - .012) + (c.y - by) * .55 - .150, c.y - by - .048])
    c.fill(hull, 'terra')
    c.fill(np.maximum(hull, c.y - by - .002), 'F3E2C4')
    c.line([(bx - .13, by + .056), (bx + .16, by + .056)], .0060, 'B9D0D4')
    c.fill(np.maximum(np.abs(c.x - bx - .022) - .022, np.abs(c.y - by + .336) - .010), 'butter')
    for x, y in ((.97, .27), (1.05, .235)):
        c.line([(x - .030, y - .014), (x - .010, y - .017), (x, y)], .0045, '5A5560')
        c.line([(x, y), (x + .010, y - .017), (x + .030, y - .012)], .0045, '5A5560')
    return c.paper(.06).img


texture('art_portrait', _art_portrait)
texture('art_landscape', _art_landscape)
PICTURES.update(('art_portrait', 'art_landscape'))


def window_art(kind='portrait'):
    """A standing frame for the sill; DefaultArt fills exactly the place where a photo would lie (z 0.032)."""
    w, h = (.25, .30) if kind == 'portrait' else (.34, .22)
    p = Piece('window_art_%s_01' % kind, foot=.06)
    p.reach = .03
    b, d = .0235, .030
    wood = 'Wood' if kind == 'portrait' else paint('WindowPaint', 'white', 'gouache')
    q = []
    for i, (x, y, ww, hh) in enumerate(((0, 0, w, b), (0, h - b, w, b), (-w / 2 + b / 2, b, b, h - 2 * b), (w / 2 - b / 2, b, b, h - 2 * b))):
        q.append(turned(box((ww, hh, d), .0062, (3, 1, 1) if ww > hh else (1, 3, 1), steps=2, uneven=.0011, seed=i + 3), at=(x, y, .0225)))
    p.add(q, wood, tone=.07, wear=.12)
    iw, ih = w - 2 * b + .004, h - 2 * b + .004        # a thin inner slip
    e = [(-iw / 2, b - .002), (iw / 2, b - .002), (iw / 2, h - b + .002), (-iw / 2, h - b + .002), (-iw / 2, b - .002)]
    p.add([tube([(ax, ay, .0355), (bx, by, .0355)], .0024, 6, 1) for (ax, ay), (bx, by) in zip(e[:-1], e[1:])], 'Brass', tone=0)
    if kind == 'portrait':                             # corners: small pegs
        p.add([turned(ball(.0036, .5, 8, 5), pitch=-90, at=(s * (w / 2 - b / 2), y, .0378)) for s in (-1, 1) for y in (b / 2, h - b / 2)], 'WoodDark', tone=0)
    p.add(turned(box((w - .022, h - .022, .006), .002, uneven=0), at=(0, .011, .0090)), 'WoodDark', crease=.4)
    p.node('FrameStand_strut')
    p.add(turned(box((.034, h * .74, .0065), .0025, (1, 3, 1), uneven=.0006, taper=.25), pitch=-17, at=(0, .0022, -.0620)), 'WoodDark')
    p.node('DefaultArt', (0, h / 2, .032))
    pw, ph = w - .04, h - .04
    s = sheet(lambda u, v: ((u - .5) * pw, h / 2 + (v - .5) * ph, .0320 + 0 * u), 1, 1, size=(1, 1))
    s.UV = s.UV - .5
    p.add(s, paint('Art_' + kind, 'white', 'art_' + kind), tone=0, wear=0, fit=(1, 1), crease=0)
    return p


def photo_stand():
    """An instant picture in a slotted block.  The card turns about CardPivot at its foot; the game hangs the
    photo (.18 x .18) at (0, .16, .0033) in front of the card."""
    paint_pictures()
    p = Piece('photo_stand', foot=.10)
    p.reach = .06
    for z, h, s in ((.0200, .0300, 1), (-.0190, .0340, 2)):        # two halves of a branch with the slot between
        b = box((.186 - .012 * (s == 2), h, .0300), .0110, (4, 1, 1), steps=2, uneven=.0022, seed=s + 3)
        p.add(turned(b, at=(0, 0, z)), 'Wood', tone=.06, wear=.14)
    p.add(slab((.166, .0060, .0120), (0, .0005, 0)), 'WoodDark', tone=0)
    p.add(turned(star(.0098, .0050), roll=6, at=(0, .0150, .0352)), 'Dyed', dye='butter', tone=0)
    # a clay toadstool and a pebble keep the picture company
    for x, z, h, r in ((.0780, .0240, .0290, .0125), (.0635, .0300, .0180, .0080)):
        p.add(turned(lathe([(r * .42, 0), (r * .34, h * .5), (r * .30, h * .8)], 10, 2, .03), at=(x, .0240, z)), 'Dyed', dye='cream', tone=.02)
        p.add(turned(lathe([(r * .2, h * .70), (r, h * .68), (r * .96, h * .86), (r * .60, h * 1.12), (0, h * 1.22)], 14, 2, .03), at=(x, .0240, z)), 'Dyed', dye='terra', tone=.03)
        for k in range(5):
            a = k * 1.35 + .3
            rr = r * (.60 if k % 2 else .80)
            p.add(dab(r * .15, (x + rr * math.sin(a), .0240 + h * (1.125 if k % 2 else .995), z + rr * math.cos(a)), (math.sin(a) * .6, 1, math.cos(a) * .6), 6), 'Dyed', dye='FBF7EE', tone=0, crease=0)
    pv = (0, .0070, 0)
    p.node('CardPivot', pv)
    y0 = pv[1]
    card = box((.220, .280, .0030), .0012, (3, 4, 1), uneven=0, seed=2)
    p.add(turned(card, at=(0, y0, -.0003)), 'Dyed', dye='FFF9ED', tone=.02, wear=.02, crease=.5)
    p.add(decal(.180, .180, (0, y0 + .160, .0015)), paint('StandPhoto', 'white', 'toy_photo'), tone=0, crease=0)
    pen = [tube([(-.046 + .0048 * i, y0 + .0480 + .0042 * math.sin(i * 1.9) + .002 * math.sin(i * .7), .0016) for i in range(15)], .0009, 3, 2, False)]
    p.add(pen, 'Dyed', dye='8A6A5A', tone=0, crease=0)
    hr = sheet(lambda u, v: (v * .0100 * .062 * 16 * np.sin(u * 2 * math.pi) ** 3, v * .0100 * .062 * (13 * np.cos(u * 2 * math.pi) - 5 * np.cos(u * 4 * math.pi) - 2 * np.cos(u * 6 * math.pi) - np.cos(u * 8 * math.pi)), 0 * u), 24, 1, flip=True)
    p.add(turned(hr, roll=-8, at=(.046, y0 + .0490, .0018)), 'Dyed', dye='terra', tone=0, crease=0)
    return p
