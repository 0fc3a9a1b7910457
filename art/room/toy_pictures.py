"""The little paintings on the toys, the book and the record player."""
import functools

from kit import *
from small import bird


@functools.cache
def paint_pictures():
    """The five little paintings of this group."""
    c = Canvas(260, 1, .86, 'F3D9B4', 4)               # the page: a crow on a hill looks at the first star
    c.rect(0, 0, 1, .30, 'B9C4C6', opacity=.55, soft=90)
    c.disc(.70, .30, .135, 'F9E9BE').disc(.70, .30, .19, 'F9E9BE', opacity=.35, soft=16)
    c.disc(.20, 1.05, .52, 'A3B488', squash=.8).disc(.85, 1.12, .60, '8FA583', squash=.75).disc(.42, 1.22, .56, '7C9470', squash=.9)
    bird(c, .37, .60, .22)
    for x, y, r in ((.16, .16, .040), (.40, .12, .022), (.90, .12, .024)):
        c.star(x, y, r, 'FFF6DC')
    for x, y in ((.62, .78), (.70, .83), (.80, .76), (.12, .80)):
        c.line([(x, y), (x, y + .05)], .006, 'moss').disc(x, y, .018, 'terra').disc(x, y, .007, 'butter')
    c.paper(.06, 3).save('toy_story')
    c = Canvas(256, 1, 1, 'D98468', 6)                 # the sleeve
    c.disc(.50, .55, .31, 'F1CF84').disc(.50, .55, .235, 'F6DFA6')
    c.disc(.22, 1.18, .50, '8FA583', squash=.8).disc(.86, 1.20, .52, '6F8560', squash=.85)
    bird(c, .50, .62, .34)
    c.line([(.10, .10), (.90, .10)], .006, 'cream').line([(.30, .155), (.70, .155)], .010, 'cream')
    c.paper(.06, 4).save('toy_sleeve')
    c = Canvas(256, 1, 1, 'CFE0E0', 7)                 # the photograph
    c.rect(0, 0, 1, .45, 'A9C3D0', opacity=.6, soft=120)
    c.disc(.74, .20, .085, 'FFF3CC')
    c.disc(.24, .30, .10, 'white', squash=.45).disc(.34, .27, .09, 'white', squash=.5)
    c.disc(.15, .98, .50, 'B7C6A6', squash=.72).disc(.86, 1.02, .56, '9DB47C', squash=.70)
    c.rect(0, .80, 1, 1, '8DA867')
    bird(c, .44, .66, .36)
    for i in range(16):
        x, y = (i * .379 + .05) % 1, .82 + (i * .13) % .16
        c.disc(x, y, .016, ('white', 'butter', 'E8A090')[i % 3])
    c.paper(.05, 5).save('toy_photo')
    c = Canvas(256, 1, .7, '5D7488', 8)                # inside the music box's lid
    c.disc(.5, 1.05, .62, '4B5F70', squash=.6)
    c.disc(.50, .30, .125, 'F6E3AE').disc(.555, .265, .105, '5D7488')
    for x, y, r in ((.18, .20, .045), (.31, .42, .024), (.74, .18, .030), (.84, .40, .046), (.67, .46, .020), (.10, .50, .022), (.42, .12, .018)):
        c.star(x, y, r, 'F3D68C')
    c.paper(.06, 6).save('toy_night')
    for name, ground in (('toy_play', 'F2E8D5'), ('toy_next', 'F2E8D5')):
        c = Canvas(96, 1, 1, ground, 2)
        tri = lambda x: c.fill(np.maximum((x - c.x), (c.x - x) * .62 + np.abs(c.y - .5) - .22) * .8, '8A5560')
        if name == 'toy_play':
            tri(.20)
            c.rect(.62, .28, .69, .72, '8A5560').rect(.76, .28, .83, .72, '8A5560')
        else:
            tri(.18)
            tri(.46)
            c.rect(.80, .28, .86, .72, '8A5560')
        c.save(name)
    c = Canvas(300, .34, 1, 'FBF3DF', 3)               # the wind's paper strip
    c.rect(0, 0, .34, .075, 'terra').rect(0, .105, .34, .118, 'terra')
    c.rect(0, .93, .34, 1, 'terra')
    c.line([(.17, .24), (.16, .48), (.19, .78)], .006, 'moss')
    for k in range(6):
        c.leaf(.17, .30 + .075 * k, 48 if k % 2 else 132, .115, .045, 'sage' if k % 2 else '7C9470')
    c.disc(.17, .225, .034, 'E39A80').disc(.17, .225, .013, 'butter')
    c.paper(.05, 2).save('toy_tag')


@functools.cache
def paint_flip_pages():
    """Twelve pages, four in a row. Flipped through, the crow fetches a star, buries it, and it grows."""
    #        crow x, y, size, looks, wings;  star x, y
    course = [(.20, .70, .20, 1, 0, .62, .16), (.20, .72, .19, 1, 0, .62, .16), (.27, .58, .20, 1, 1, .62, .16), (.36, .42, .20, 1, -1, .62, .16),
              (.46, .28, .20, 1, 1, .62, .17), (.53, .25, .20, 1, -1, .64, .20), (.54, .38, .20, 1, 1, .64, .34), (.50, .56, .20, 1, -1, .60, .53),
              (.42, .70, .20, 1, 0, .56, .78), (.38, .71, .20, 1, 0, .56, .86), (.30, .70, .20, 1, 0, .56, None), (.26, .69, .20, 1, 0, .56, None)]
    cells = []
    for k, (x, y, s, look, wing, sx, sy) in enumerate(course):
        c = Canvas(224, .74, 1, 'FBF3DF', 20, part=True)
        c.rect(.055, .055, .685, .93, 'C4D3D2', round=.03)
        c.disc(.56, .30, .30, 'E3DFC6', opacity=.5, soft=60)
        c.disc(.16, .17, .055, 'FBF3DF', squash=.5, opacity=.8).disc(.23, .155, .05, 'FBF3DF', squash=.5, opacity=.8)
        hill = np.maximum(np.hypot(c.x - .34, (c.y - 1.24) / .9) - .50, np.maximum(np.maximum(.055 - c.x, c.x - .685), c.y - .93))
        c.fill(hill, 'A3B488')
        for fx, fy in ((.11, .90), (.22, .88), (.64, .90), (.45, .905)):
            c.line([(fx, fy), (fx, fy - .035)], .004, 'moss').disc(fx, fy - .04, .011, ('terra', 'white')[int(fx * 100) % 2])
        if k == 10:                                     # a sprout, then the flower
            c.line([(.56, .86), (.56, .74)], .007, 'moss').leaf(.56, .80, 30, .07, .035, 'moss').leaf(.56, .79, 150, .06, .03, 'moss')
        if k == 11:
            c.line([(.56, .86), (.57, .50)], .008, 'moss').leaf(.56, .74, 25, .11, .05, 'moss').leaf(.565, .66, 155, .10, .045, 'moss')
            c.disc(.57, .45, .12, 'FBEBB4', opacity=.6, soft=14).star(.57, .45, .095, 'F2B93C', inner=.55).disc(.57, .45, .022, 'terra')
        if sy:
            c.disc(sx, sy, .085, 'FBEBB4', opacity=.6, soft=12).star(sx, sy, .058 if sy < .84 else .045, 'F2B93C', turn=.25 * k)
            if sy > .84:
                c.disc(sx, sy + .03, .06, '8A6A4E', squash=.5)
        if wing:
            c.leaf(x - .01, y - .01, 118 if wing > 0 else 232, .17, .085, 'ink')
        bird(c, x, y, s, look)
        c.paper(.05, 3)
        cells.append(c.img)
    from kit.picture import PICTURES, _painted
    PICTURES.add('toy_flip_pages')
    _painted['toy_flip_pages'] = np.concatenate([np.concatenate(cells[r * 4:r * 4 + 4], 1) for r in range(3)], 0)
