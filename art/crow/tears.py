"""Tears that run down the crow's face, made with the clip in which it cries: they keep to the feathers, frame by frame."""
from rig import *                                            # noqa: F403

REACH = .085                         # metres down the cheek


def tear(side, start, end, size=1.0, reach=1.0, wiped=False):
    """Swells at the lower lid, lets go and runs down until it has soaked in, or until it is wiped away."""
    return dict(side=side, start=start, end=end, size=size, reach=reach, wiped=wiped)


def cheek(side):
    """The way down between beak and wing, as points on the skin with the skin's direction."""
    at = on_eye(side, [(side * EYE["white"] * -.12, -EYE["white"] * .97)], .001)[0]
    way = [settle(figure, at)]
    for _ in range(int(REACH / .002)):
        out = unit(slope(figure, way[-1][None])[0])
        down = vec(side * -.05, -1, 0)
        way.append(settle(figure, way[-1] + unit(down - out * (down @ out)) * .002))
    return np.stack(way), unit(slope(figure, np.stack(way)))


def run(tears, track):
    """The file that the game reads: every drop's place, turn and size in the model."""
    heads = [stand_up(dict(now))["head"] @ np.linalg.inv(REST["head"]) for now in track]
    drops = []
    for number, t in enumerate(tears):
        side = 1 if t["side"] == "L" else -1
        way, outs = cheek(side)
        rows = []
        for f in range(t["start"], t["end"] + 1):
            k = (f - t["start"]) / (t["end"] - t["start"])
            born, gone = ramp(0, .22, k), ramp(1, .88 if t["wiped"] else .70, k)
            gone_far = ramp(.20, 1, k) ** 1.3 * t["reach"]                     # it hesitates, then hurries
            i = gone_far * (len(way) - 1)
            a = int(i)
            b = min(a + 1, len(way) - 1)
            place, out = way[a] + (way[b] - way[a]) * (i - a), outs[a]
            up = unit(way[max(a - 1, 0)] - way[min(a + 1, len(way) - 1)])
            fast = ramp(.22, .5, k) * .55
            r = .0085 * t["size"] * born * max(gone, 1e-3)
            axes = np.stack([unit(np.cross(up, out)), up, out], 1)
            m = frame(axes * vec(r * (1 - .25 * fast), r * (1 + fast), r * .75), place + out * r * .25)
            rows.append([round(float(x), 5) for x in (heads[min(f, len(heads) - 1)] @ m)[:3].ravel()])
        drops.append({"name": f"Tear{number + 1}", "from": t["start"], "to": t["end"], "m": rows})
    return {"first": 0, "fps": 24, "drops": drops}
