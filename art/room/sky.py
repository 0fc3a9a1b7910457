"""The painted sky and the colours of the three hours outdoors."""
from kit import *

HOURS = {
    'golden': dict(
        zenith='74B4EC', middle='D6EAF2', horizon='FFE3C0', low='FFD9A8', glow='FFF3D2', glow_at=(-23, 10), glow_k=.60,
        cloud=('FFF6E2', 'E3C3C4'), far=('B9BEDC', 'E6CFCB'), range=('A4BCC4', 'D9D3B0'), hill=('8DB070', 'DCCB6C'),
        near=('5F9140', 'CFBE45'), grass_tip='FBE284', tree=('4C7040', 'E0C254'), mist='FFDDB0', stars=0),
    'morning': dict(
        zenith='63ADDF', middle='A9D6EC', horizon='E4F0EA', low='E6F0E6', glow='FFF6DE', glow_at=(-34, 30), glow_k=.30,
        cloud=('FFFFFF', 'B9CBDC'), far=('A9C3DC', 'C9DBE6'), range=('93B3BE', 'B9D0B8'), hill=('86AE7A', 'B4CC84'),
        near=('6C9A50', 'A3C263'), grass_tip='D6E08A', tree=('4F7A48', '9CBC60'), mist='E2EFEA', stars=0),
    'night': dict(
        zenith='10235A', middle='1E3D80', horizon='4A70B0', low='35589A', glow='9DB4EC', glow_at=(7.5, 11.5), glow_k=.30,
        cloud=('5F7CB8', '22397A'), far=('22396C', '2E4A82'), range=('1B3060', '2A4676'), hill=('1A3352', '2B4C66'),
        near=('15304A', '2A4E60'), grass_tip='41688A', tree=('0F2540', '234560'), mist='2C4A80', stars=1),
}
#         azimuth, base elevation, width, height (degrees), puffs
CLOUDS = ((-52, 7, 22, 5.5, 90), (-25, 6.0, 12, 3.4, 70), (-9.5, 8.6, 6.5, 1.9, 40), (6.5, 6.2, 10, 3.9, 90), (22, 9.5, 9, 2.2, 50), (37, 6, 18, 5.2, 90),
          (62, 7, 18, 5, 90), (-3, 4.2, 7, .9, 30), (15, 14.5, 8, 1.1, 30), (-20, 16, 10, 1.2, 30), (-34, 12, 8, 1.2, 30))


def blur(img, sigma):
    """Gaussian through the spectrum, with mirrored borders."""
    pad = int(3 * sigma) + 1
    a = np.pad(img, ((pad, pad), (pad, pad), (0, 0)), mode='reflect' if pad < min(img.shape[:2]) else 'edge')
    fy, fx = np.fft.fftfreq(a.shape[0])[:, None, None], np.fft.rfftfreq(a.shape[1])[None, :, None]
    k = np.exp(-2 * (math.pi * sigma) ** 2 * (fy ** 2 + fx ** 2))
    a = np.fft.irfft2(np.fft.rfft2(a, axes=(0, 1)) * k, s=a.shape[:2], axes=(0, 1))
    return a[pad:pad + img.shape[0], pad:pad + img.shape[1]]


def sky_picture(h, w=2048, hgt=768, span=150, el0=-6, el1=50):
    """A gouache sky: three-stop gradient, glow round the sun, heaped clouds in two tones."""
    el, az = np.meshgrid(np.linspace(el1, el0, hgt), np.linspace(-span / 2, span / 2, w), indexing='ij')
    sun_az, sun_el = h['glow_at']
    t = smooth(1, 25, el + (tile_noise(2048, 6, 6, 2, 3)[:hgt, :w] - .5) * 5)[..., None]
    low, mid, top = rgb(h['horizon']), rgb(h['middle']), rgb(h['zenith'])          # blue and apricot would meet in grey
    img = np.where(t < .5, low * (1 - 2 * t) + mid * 2 * t, mid * (2 - 2 * t) + top * (2 * t - 1))
    k = smooth(5, -3, el)[..., None]
    img = img * (1 - k) + rgb(h['low']) * k
    g = np.exp(-(((az - sun_az) / 26) ** 2 + ((el - sun_el) / 15) ** 2))[..., None] * h['glow_k']
    img = img * (1 - g) + rgb(h['glow']) * g
    rs = R(11)
    if h['stars']:
        for i in range(520):                           # most are specks; a few have a soft body
            x, y = int(rs.random() * (w - 7)) + 3, int(rs.uniform(0, .83) * (hgt - 7)) + 3
            r = rs.choice([.55, .7, 1.0, 1.5], p=[.5, .3, .15, .05])
            dy, dx = np.mgrid[-3:4, -3:4]
            img[y - 3:y + 4, x - 3:x + 4] += np.exp(-(dx ** 2 + dy ** 2) / (2 * r * r))[..., None] * np.array([.80, .86, 1.0]) * rs.uniform(.35, 1.0)
        away = np.hypot(az - sun_az, el - sun_el)
        img = img + (np.exp(-away / 3.2) * .30 + np.exp(-away / 9) * .10)[..., None] * np.array([.55, .66, 1.0])
        moon = smooth(1.9, 1.75, away)[..., None]
        seas = smooth(.50, .72, tile_noise(2048, 96, 96, 31, 2)[:hgt, :w])[..., None] * smooth(1.8, 1.1, away)[..., None]
        img = img * (1 - moon) + np.array([1.45, 1.36, 1.10]) * (1 - .16 * seas) * moon
    lit, shade = rgb(h['cloud'][0]), rgb(h['cloud'][1])
    for a0, e0, cw, ch, n in CLOUDS:
        x0, x1 = [int(np.clip((q + span / 2) / span * w, 0, w)) for q in (a0 - cw, a0 + cw)]
        y0, y1 = [int(np.clip((el1 - q) / (el1 - el0) * hgt, 0, hgt)) for q in (e0 + ch * 1.6, e0 - 2)]
        A, E = az[y0:y1, x0:x1], el[y0:y1, x0:x1]
        ht, nx, ny = np.zeros(A.shape), np.zeros(A.shape), np.zeros(A.shape)
        for i in range(n):                             # a heap of puffs: big ones low in the middle
            u = rs.normal() * .36
            r = ch * rs.uniform(.13, .34) * max(1 - .7 * abs(u), .25)
            cx, cy = a0 + u * cw / 2, e0 + r * .5 + rs.random() ** 1.3 * max(ch * (1 - (1.1 * u) ** 2) - r, 0)
            dx, dy = (A - cx) / r / 1.15, (E - cy) / r
            z = 1 - dx * dx - dy * dy
            hh = np.sqrt(np.maximum(z, 0)) * r * .6 - (cy - e0) * .10 + ch
            up = (z > 0) & (hh > ht)
            ht[up], nx[up], ny[up] = hh[up], dx[up], dy[up]
        cover = blur((ht > 0).astype(float)[..., None], .9) * smooth(e0 - .25, e0 + .35, E + .25 * np.sin(A * 1.3 + a0))[..., None]
        l = np.array([sun_az - a0, sun_el + 16 - e0])
        l = l / np.hypot(*l)
        band = blur(smooth(-.30, .30, nx * l[0] + ny * l[1])[..., None], 1.1)
        c = shade + (lit - shade) * (band * .75 + .25) * smooth(e0 - ch * .2, e0 + ch * .55, E)[..., None] ** .5
        k = cover * (.95 if ch > 1.8 else .6)
        img[y0:y1, x0:x1] = img[y0:y1, x0:x1] * (1 - k) + c * k
    img = img * (.97 + .06 * strokes(tile_noise(2048, 10, 26, 9, 3, shear=1)[:hgt, :w], 4, .8))[..., None]
    return to_srgb(np.clip(img, 0, 1))


def sky(p, hour, h, radius=900):
    name = texture('sky_' + hour, lambda: sky_picture(h))
    PICTURES.add(name)
    p.node('AtmoSky')

    def bowl(u, v):
        a, e = np.radians(-75 + 150 * u), np.radians(-6 + 56 * v)
        return radius * np.sin(a) * np.cos(e), 1.46 + radius * np.sin(e), -radius * np.cos(a) * np.cos(e)
    s = sheet(bowl, 40, 14, size=(1, 1))
    s.UV -= .5
    p.add(s, paint('ExteriorSky@' + hour, 'white', name, 'flat'), tone=0, fit=(1, 1))
