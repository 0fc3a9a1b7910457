"""Materials: name, palette colour, tiling paint, and how light meets them.

The names are what the game looks up.
"""
from .colour import *
from .picture import TILE

# kinds:  toon   the room's soft two-tone paint
#         thin   the same, both faces, lets light through (leaves, petals, paper)
#         cloth  curtains: thin, and their shadow is half open
#         glow   a lamp's paint; the game makes it shine
#         flat   unlit painted colour (everything outdoors)
#         glass  a pale sheet; `power` is how much of it one sees
PAINTS = {}


def paint(name, color='white', tex='gouache', kind='toon', back=None, power=0.0, tile=None, spec=0.0):
    """Registers a material. Where two things need the same name with different looks, the recipes
    tell them apart by an ending (`Fabric@cushion`) that the model file leaves out."""
    new = dict(color=rgb(color), tex=tex, kind=kind, power=power, spec=spec, tile=tile or TILE.get(tex, 1.0),
               back={'thin': 0.45, 'cloth': 0.55}.get(kind, 0.0) if back is None else back)
    old = PAINTS.setdefault(name, new)
    assert repr(old) == repr(new), 'two looks for the material ' + name
    return name


def spec_of(mat):
    """'honey/wood' -> registered material HoneyWood."""
    if mat in PAINTS:
        return mat
    color, _, rest = mat.partition('/')
    tex, _, kind = (rest or 'gouache').partition('/')
    name = ''.join(w.capitalize() for w in (color + '_' + tex + ('_' + kind if kind else '')).split('_'))
    return paint(name, color, tex, kind or 'toon')


# used by many pieces; a material of one piece stands beside its recipe
paint('Desk', 'C4925F', 'wood')                   # honey, a quarter toward oat
paint('Wood', 'honey', 'wood')
paint('WoodDark', 'walnut', 'wood')
paint('Wall', 'F7E6CC', 'sprig')
paint('WallBoards', 'sage_l', 'wood')
paint('WindowPaint', 'white', 'gouache')
paint('FabricTrim', 'terra', 'linen', 'thin', back=0.1)
paint('Shade', 'FFD08C', 'gouache', 'glow')
paint('LampMetal', 'brass', 'gouache', spec=0.5)
paint('LampGlow', 'FFE9C0', None, 'glow')
paint('Bulb', 'FFE3A3', None, 'glow')
paint('Glass', 'DCE8F0', None, 'glass', power=0.05)
paint('Ceramic', 'cream', 'gouache', spec=0.55)
paint('Pot', 'terra', 'gouache', spec=0.10)
paint('Saucer', 'terra', 'gouache', spec=0.10)
paint('PotCream', 'cream', 'gouache', spec=0.25)
paint('PotSage', 'sage', 'gouache', spec=0.25)
paint('Leaf', 'leaf', 'gouache', 'thin')
paint('LeafEdge', 'DDD48C', 'gouache', 'thin')
paint('LeafLight', 'leaf_l', 'gouache', 'thin')
paint('Foliage', 'leaf', 'gouache', 'thin')
paint('Vine', 'leaf', 'gouache', 'thin')
paint('ExteriorHedge', 'leaf', 'gouache', 'thin', back=.7)
paint('Soil', '4A3226', 'gouache')
paint('LeafPaper', 'white', 'gouache', 'thin')   # petals and paper, dyed by vertex paint
paint('Dyed', 'white', 'gouache')                # small painted things, dyed by vertex paint
paint('DyedCloth', 'white', 'linen')
paint('Pages', 'cream', 'gouache')
paint('Sage', 'sage', 'gouache', spec=0.35)
paint('DarkRed', '9C4A3C', 'gouache', spec=0.35)
paint('Brass', 'brass', 'gouache', spec=0.5)
paint('Ink', 'ink', 'gouache')
paint('TieFabric', 'terra', 'linen')
