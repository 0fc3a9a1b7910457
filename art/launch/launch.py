"""launch.py: the seven pictures of the opening: a tin whose lid slides up and the crow who was inside.

    /usr/bin/python3 art/launch/launch.py        writes data/features/ui/launch/

The tin is drawn here as vectors on a square of 1024, the ground as light falling through leaves;
crow.png is a photograph of the crow (crow_picture.py). Needs rsvg-convert, numpy, scipy and PIL.
"""
import math
import os
import subprocess

import numpy as np
from PIL import Image
from scipy.ndimage import gaussian_filter

HERE = os.path.dirname(os.path.abspath(__file__))
OUT = os.path.join(HERE, '../../data/features/ui/launch')
SIDE = 384          # of the layers, in pixels: the box is 110 points wide, 330 pixels on most phones
EDGE = 668          # where the tin's front ends and the crow looks over
LID = 694           # the lid's lower edge while it is shut

INK = '#2a2430'
TIN = dict(light='#a9c0cc', mid='#86a2b4', deep='#647f95', dark='#4c6379')
GOLD = dict(light='#ffe09a', mid='#f0b94a', deep='#b97a2a')


def svg(body, defs=''):
    return ('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024"><defs>%s</defs>%s</svg>' % (defs, body))


def down(name, *stops):
    """A gradient from top to bottom: (where, colour) ..."""
    return '<linearGradient id="%s" x1="0" y1="0" x2="0" y2="1">%s</linearGradient>' % (
        name, ''.join('<stop offset="%g" stop-color="%s"%s/>' % (at, c[:7], ' stop-opacity="%g"' % (int(c[7:], 16) / 255) if len(c) > 7 else '')
                      for at, c in stops))


def round_(name, x, y, r, *stops):
    return '<radialGradient id="%s" cx="%g" cy="%g" r="%g" gradientUnits="userSpaceOnUse">%s</radialGradient>' % (
        name, x, y, r, ''.join('<stop offset="%g" stop-color="%s"%s/>' % (at, c[:7], ' stop-opacity="%g"' % (int(c[7:], 16) / 255) if len(c) > 7 else '')
                               for at, c in stops))


BLUR = '<filter id="soft%d" x="-30%%" y="-30%%" width="160%%" height="160%%"><feGaussianBlur stdDeviation="%d"/></filter>'


def save(name, picture, side=SIDE):
    subprocess.run(['rsvg-convert', '-w', str(side), '-h', str(side), '-o', os.path.join(OUT, name)],
                   input=picture.encode(), check=True)


def base():
    """The inside, lit from its floor as by a lantern."""
    defs = round_('glow', 512, 760, 620, (0, '#ffe7a6'), (.35, '#f8c46a'), (.7, '#c9803c'), (1, '#7d4a2c'))
    defs += down('shade', (0, '#3a1f1aff'), (.55, '#3a1f1a55'), (1, '#3a1f1a00')) + BLUR % (20, 20)
    motes = ''.join('<circle cx="%g" cy="%g" r="%g" fill="#fff3c9" opacity="%g"/>' % m for m in (
        (92, 560, 7, .8), (150, 492, 4, .6), (930, 530, 6, .8), (868, 470, 4, .6), (60, 640, 4, .7), (975, 622, 5, .6)))
    return svg('<rect width="1024" height="1024" fill="url(#glow)"/>'
               '<rect y="380" width="1024" height="170" fill="url(#shade)"/>' + motes, defs)


def leaf(x, y, length, turn, colour):
    return '<path transform="translate(%g %g) rotate(%g)" d="M0 0 Q%g %g %g 0 Q%g %g 0 0Z" fill="%s"/>' % (
        x, y, turn, length * .5, -length * .34, length, length * .5, length * .34, colour)


def star(x, y, r, colour, tips=5, inner=.5, turn=-90):
    points = []
    for i in range(tips * 2):
        a, d = math.radians(turn + i * 180 / tips), r if i % 2 == 0 else r * inner
        points.append('%.1f,%.1f' % (x + d * math.cos(a), y + d * math.sin(a)))
    return '<polygon points="%s" fill="%s" stroke="%s" stroke-width="%g" stroke-linejoin="round"/>' % (
        ' '.join(points), colour, colour, r * .22)


def lid():
    defs = down('lid', (0, '#b4c9d3'), (.3, TIN['light']), (.85, TIN['mid']), (1, TIN['deep']))
    defs += down('rim', (0, '#c6d8df'), (.3, TIN['light']), (1, TIN['deep'])) + BLUR % (14, 14)
    wreath = ''
    for side in (-1, 1):
        for i in range(7):
            a = math.radians(90 - side * (26 + i * 21))
            x, y = 512 + 205 * math.cos(a), 340 + 128 * math.sin(a)
            way = math.degrees(a) - side * 90
            wreath += leaf(x, y, 50, way - 34, '#7d9a62') + leaf(x, y, 50, way + 34, '#9bb47a')
    for x, y in ((512, 470), (478, 462), (546, 462)):
        wreath += '<circle cx="%g" cy="%g" r="10" fill="#d96b52"/>' % (x, y)
    label = ('<rect x="212" y="152" width="600" height="380" rx="70" fill="#31465a" opacity=".35" filter="url(#soft14)"/>'
             '<rect x="212" y="140" width="600" height="380" rx="70" fill="#fdf3dc"/>'
             '<rect x="236" y="164" width="552" height="332" rx="50" fill="none" stroke="#e2a24a" stroke-width="7"/>')
    rim = ('<rect x="-20" y="606" width="1064" height="%d" rx="30" fill="url(#rim)"/>'
           '<path d="M-20 620 H1044" stroke="#e9f3f5" stroke-width="8" opacity=".75"/>'
           '<path d="M-20 %d H1044" stroke="%s" stroke-width="9"/>' % (LID - 606, LID - 4, INK))
    return svg('<rect x="-20" y="-20" width="1064" height="%d" fill="url(#lid)"/>' % (LID + 10) + label + wreath +
               star(512, 322, 74, '#d96b52') + '<path d="M-20 606 H1044" stroke="%s" stroke-width="6" opacity=".7"/>' % INK + rim, defs)


def front():
    defs = down('body', (0, TIN['light']), (.25, TIN['mid']), (1, TIN['deep'])) + down('roll', (0, '#d5e4e8'), (.45, TIN['light']), (1, TIN['deep']))
    defs += down('gold', (0, GOLD['light']), (.5, GOLD['mid']), (1, GOLD['deep'])) + BLUR % (10, 10)
    lace = '<rect x="-20" y="848" width="1064" height="74" fill="#fdf3dc"/>'
    for i in range(-1, 18):
        lace += '<circle cx="%g" cy="922" r="31" fill="#fdf3dc"/>' % (i * 62 + 17)
        lace += '<circle cx="%g" cy="920" r="9" fill="%s"/>' % (i * 62 + 17, TIN['mid'])
        lace += star(i * 62 + 48, 880, 13, '#d96b52')
    clasp = ('<rect x="442" y="668" width="140" height="132" rx="26" fill="%s" opacity=".45" filter="url(#soft10)"/>'
             '<rect x="446" y="652" width="132" height="132" rx="26" fill="url(#gold)" stroke="%s" stroke-width="8"/>'
             '<path d="M470 676 H554" stroke="#fff2c8" stroke-width="9" stroke-linecap="round"/>'
             '<circle cx="512" cy="722" r="17" fill="%s"/><path d="M512 722 V754" stroke="%s" stroke-width="13" stroke-linecap="round"/>'
             % (INK, INK, INK, INK))
    roll = ('<rect x="-20" y="%d" width="1064" height="62" rx="30" fill="url(#roll)" stroke="%s" stroke-width="9"/>'
            '<path d="M-20 %d H1044" stroke="#f3fafb" stroke-width="8" opacity=".8"/>' % (EDGE, INK, EDGE + 18))
    return svg('<rect x="-20" y="%d" width="1064" height="400" fill="url(#body)"/>'
               '<rect x="-20" y="%d" width="1064" height="34" fill="%s" opacity=".35"/>' % (EDGE + 20, EDGE + 62, TIN['dark'])
               + lace + roll + clasp, defs)


def paws():
    """Three toes on each side, over the tin's edge."""
    toes = ''
    for side in (-1, 1):
        for dx, drop, turn in ((-50, 50, 14), (50, 50, -14), (0, 64, 0)):
            x, y = 512 + side * 258 + dx, EDGE - 12
            toes += ('<g transform="rotate(%g %g %g)">'
                     '<path d="M%g %g q-9 14 0 30 q9 -16 0 -30Z" fill="#3b333c" stroke="%s" stroke-width="12" stroke-linejoin="round"/>'
                     '<rect x="%g" y="%g" width="56" height="%g" rx="28" fill="#75676c" stroke="%s" stroke-width="9"/>'
                     '<path d="M%g %g v%g" stroke="#a89799" stroke-width="11" stroke-linecap="round"/></g>'
                     % (turn, x, y, x, y + drop + 4, INK, x - 28, y - 8, drop + 20, INK, x - 9, y + 16, drop * .35))
    return svg(toes)


def frame():
    """A thin ring that hides the box's edge; the box lies 4 of 329 parts inside."""
    u = 1024 / 329
    def box(inset, width, colour, opacity=1.0):
        at, r = inset * u, (57 - inset) * u
        return '<rect x="%.2f" y="%.2f" width="%.2f" height="%.2f" rx="%.2f" fill="none" stroke="%s" stroke-width="%.2f" opacity="%g"/>' % (
            at, at, 1024 - 2 * at, 1024 - 2 * at, r, colour, width * u, opacity)
    return svg(box(7.6, 2.0, INK, .30) + box(4, 6.4, '#fff8e8') + box(1.6, 1.4, '#d9bf94', .9))


def crow():
    """Its face, as wide as the tin allows, just over the edge."""
    photo = Image.open(os.path.join(HERE, 'crow.png')).convert('RGBA')
    scale = SIDE / 1024
    size = round(1040 * scale)
    layer = Image.new('RGBA', (SIDE, SIDE))
    small = photo.convert('RGBa').resize((size, size), Image.LANCZOS).convert('RGBA')
    layer.paste(small, (round((512 - 1040 * .478) * scale), round(-8 * scale)))
    layer.save(os.path.join(OUT, 'crow.png'), optimize=True)


def ground(size=1400):
    """A warm wall; the sun comes through a window and a tree in front of it."""
    rng = np.random.default_rng(7)
    y, x = np.mgrid[0:size, 0:size] / size
    near, far = np.ones((size, size)), np.ones((size, size))

    def leaf_shadow(layer, cx, cy, length, angle, wide=.36):
        c, s = math.cos(angle), math.sin(angle)
        r = int(length * size) + 2
        x0, x1 = max(0, int(cx * size) - r), min(size, int(cx * size) + r)
        y0, y1 = max(0, int(cy * size) - r), min(size, int(cy * size) + r)
        if x0 >= x1 or y0 >= y1:
            return
        u = (x[y0:y1, x0:x1] - cx) * c + (y[y0:y1, x0:x1] - cy) * s
        v = -(x[y0:y1, x0:x1] - cx) * s + (y[y0:y1, x0:x1] - cy) * c
        t = np.clip(u / length, 0, 1)
        layer[y0:y1, x0:x1][np.abs(v) < length * wide * np.sin(np.pi * t ** .8) * (u > 0) * (u < length)] = 0

    # Twigs hang in from the edges, two of them near the middle, where a phone held upright still sees them.
    twigs = (((.27, -.04), 1.15, 13, near), ((.66, -.05), 1.75, 9, far), ((.80, .16), 2.5, 8, near), ((-.04, .22), .25, 12, far),
             ((.74, 1.04), -1.95, 11, near), ((.30, 1.05), -1.25, 7, far), ((1.04, .58), 3.3, 11, far), ((-.03, .74), -.30, 10, near))
    for start, way, steps, layer in twigs:
        px, py, a = *start, way
        bend = rng.uniform(-.05, .05)
        for i in range(steps):
            a += bend + rng.normal(0, .05)
            for part in range(6):      # the stem
                sx, sy = px + .006 * part * math.cos(a), py + .006 * part * math.sin(a)
                layer[(x - sx) ** 2 + (y - sy) ** 2 < .0022 ** 2] = 0
            px, py = px + .036 * math.cos(a), py + .036 * math.sin(a)
            length = .092 * (1 - .55 * i / steps) * rng.uniform(.85, 1.15)
            side = 1 if i % 2 else -1
            leaf_shadow(layer, px, py, length, a + side * rng.uniform(.55, .85), .20)
        leaf_shadow(layer, px, py, .05, a, .20)
    shadow = .60 * (1 - gaussian_filter(near, size * .0035)) + .42 * (1 - gaussian_filter(far, size * .009))
    # The window's light: a tilted field with its bars; the tin stands in the middle of a pane.
    u, v = x + .22 * y, y - .16 * x
    inside = np.ones_like(x)
    for bar in (.34, .88):
        inside *= 1 - (np.abs(u - bar) < .011)
    for bar in (.10, .74):
        inside *= 1 - (np.abs(v - bar) < .011)
    inside *= (u > -.20) * (u < 1.42) * (v > -.54) * (v < 1.38)
    light = gaussian_filter(inside.astype(float), size * .010) * (1 - np.clip(shadow, 0, .85))
    lit, dim = np.array([250, 232, 194.]), np.array([214, 186, 152.])
    picture = dim + (lit - dim) * light[..., None]
    # A breath of moss below, and of evening above.
    picture *= 1 - .10 * np.clip(y - .45, 0, 1)[..., None] * np.array([1.0, .55, 1.1])
    picture *= 1 - .16 * np.clip(np.hypot(x - .5, y - .5) - .35, 0, 1)[..., None]
    picture += gaussian_filter(rng.normal(0, 1, (size, size)), 1.2)[..., None] * 3.5   # paper
    Image.fromarray(np.clip(picture, 0, 255).astype(np.uint8)).save(os.path.join(OUT, 'background.jpg'), quality=88)


if __name__ == '__main__':
    os.makedirs(OUT, exist_ok=True)
    for make in (base, lid, front, paws):
        save(make.__name__ + '.png', make())
    save('frame.png', frame(), 640)     # its thin outer line is dotted in a smaller one
    crow()
    ground()
