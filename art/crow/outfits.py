"""Everything the crow can put on, in one model: art/crow/build wear."""
from glb import Model
from trinkets import *                                       # noqa: F403

WEAR = {"beanie": beanie, "wreath": wreath, "scarf": scarf, "bell": bell, "red_flower": red_flower,
        "fallen_leaf": fallen_leaf, "bottle_cap": bottle_cap, "paper_hat": paper_hat, "beret": beret, "rain_hat": rain_hat,
        "straw_hat": straw_hat, "nightcap": nightcap, "earmuffs": earmuffs, "glasses": glasses, "bow_tie": bow_tie,
        "kerchief": kerchief, "collar": collar, "tail_bow": tail_bow, "boots": boots,
        "sock": sock, "bag_charm": bag_charm}


def write(file):
    """A model of its own with the crow's bones, one mesh for each thing."""
    out = Model({"wear_cloth": (1, 1, 1, 1)})
    out.skeleton("Skeleton", {k: (p, LOCAL[k], REST[k]) for k, (p, _, _) in BONES.items()})
    for name, make in WEAR.items():
        part = join(make())
        part.rim = part.rim * .8
        out.mesh(name, part, ["wear_cloth"])
    return out.triangles, out.write(file)
