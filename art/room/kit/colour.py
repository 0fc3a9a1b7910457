"""The palette.  Sixteen named colours do everything; the last three are mixes of them."""
import numpy as np

PALETTE = {
    # the sixteen
    'cream': 'F2E8D5', 'oat': 'D8C19C', 'honey': 'B07C4F', 'walnut': '6B3F27',
    'butter': 'EBCB7A', 'brass': 'D9A84E', 'sage': '8FA583', 'sage_l': 'B7C6A6',
    'leaf': '5F7F52', 'leaf_l': '8DB063', 'terra': 'C26F55', 'pink': 'E8B4A8',
    'blue_l': 'A9C3D0', 'blue_g': '7F97A6', 'ink': '2B2A2A', 'white': 'FBF7EE',
    # three mixes the room needs; each lies between two named colours
    'plaster': 'EFD9B9',      # cream toward honey: the walls
    'moss': '6F8560',         # leaf toward sage: painted boards in shade, book cloth
    'plum': '8A5560',         # terra toward ink: the one cool red, for small things only
}


def rgb(c):
    """Palette name, hex text or triple -> linear rgb array."""
    if not isinstance(c, str):
        return np.array(c, float)
    h = PALETTE.get(c, c)
    s = np.array([int(h[i:i + 2], 16) for i in (0, 2, 4)]) / 255.0
    return np.where(s <= 0.04045, s / 12.92, ((s + 0.055) / 1.055) ** 2.4)


def mix(a, b, t):
    return rgb(a) * (1 - t) + rgb(b) * t


def to_srgb(x):
    x = np.clip(x, 0, None)
    return np.where(x <= 0.0031308, x * 12.92, 1.055 * np.power(np.maximum(x, 1e-8), 1 / 2.4) - 0.055)
