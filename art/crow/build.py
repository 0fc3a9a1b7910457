"""Makes the crow: its model with all clips, and the manifest that tells the game about them.

    art/crow/build             everything
    art/crow/build wear        only what it can put on
"""
import json
import math
import os
import sys
from concurrent.futures import ProcessPoolExecutor

import actions
import clips_first
import clips_move
import clips_rest
import clips_talk
import clips_things
import clips_touch
import outfits
from glb import Model
from rig import *                                            # noqa: F403
from tears import run

CLIPS = {}
for group in (clips_first, clips_move, clips_rest, clips_talk, clips_things, clips_touch):
    CLIPS.update(group.CLIPS)

MATERIALS = {  # colours as seen on screen
    "crow": PAINT["lit"], "bag": PAINT["bag"], "bag_lace": PAINT["lace"], "eye_white": PAINT["cream"],
    "eye_black": PAINT["pupil"], "eye_glint": (1, 1, 1), "eye_line": PAINT["cream"], "eye_blush": PAINT["blush"]}
DOUBLED = ("crow", "eye_black")      # where a tint of 0.5 is neutral
POSED_BY_CODE = set(NECK)            # the game shares the head's motion out itself
GET_UP = {"sits": "stand_up", "nods_off": "wake", "sleeps": "wake"}      # by pose, unless the clip names its own `rise`


def model():
    """The body and the satchel bend with the bones; the eyes are stiff and hang on theirs."""
    out = Model({name: (*linear(rgb) * (2 if name in DOUBLED else 1), 1) for name, rgb in MATERIALS.items()})
    out.skeleton("Skeleton", {k: (p, LOCAL[k], REST[k]) for k, (p, _, _) in BONES.items()})
    for name, part, used in (("body", crow_body(), ["crow"]), ("strap", strap(), ["bag"]),
                             ("Sphere_satchel", satchel().weights({"bag": 1}), ["bag", "bag_lace"])):
        out.mesh(name, part, used)
    for side in (1, -1):
        at, axes = eye_frame(side)
        for name, (part, bone, used) in eye_parts(side).items():
            part.n = part.smooth_normals() @ axes.T          # in the eye's own frame: right, up, outwards
            part.v = (part.v - at) @ axes.T
            part.c = part.c if "black" in name else np.ones_like(part.v)
            out.mesh(name, part, used, bone, np.linalg.inv(REST[bone]) @ frame(axes.T, at))
    return out


def shut(clip):
    """Spans in seconds in which both lids are down for longer than a blink: there the game draws closed eyes."""
    n, spans = frames(clip), []
    for t in range(n + 1):
        if min(channel(clip["keys"], "lid." + s, "shut", t, n, clip.get("loop")) for s in "LR") > .8:
            if not spans or spans[-1][1] < t:
                spans.append([t, t])
            spans[-1][1] = t + 1
    return [[round(a / 24, 3), round(b / 24, 3)] for a, b in spans if b - a > 4]


def baked(name):
    """The clip's row of the manifest, place, turn and size of every bone that it moves, frame by frame, and its tears."""
    clip = CLIPS[name]()
    if "eyes_closed" not in clip and (spans := shut(clip)):
        clip = {"eyes_expression": "shut", **clip, "eyes_closed": spans}
    if clip.get("pose") in GET_UP:
        clip.setdefault("rise", GET_UP[clip["pose"]])
    row = {"seconds": round(frames(clip) / 24, 4), "loop": clip.pop("loop", False), "layer": clip.pop("layer", "base")}
    track = bake({**clip, "loop": row["loop"]})
    tears = run(clip.pop("tears"), track) if "tears" in clip else None
    if tears:
        clip["tears"] = name + "_tears.json"
    lines = {}
    for bone in {b for now in track for b in now} - POSED_BY_CODE:
        local = [LOCAL[bone] @ now.get(bone, np.eye(4)) for now in track]
        lines[bone] = {"translation": np.stack([m[:3, 3] for m in local]), "rotation": np.stack([quat(m) for m in local]),
                       "scale": np.stack([np.linalg.norm(m[:3, :3], axis=0) for m in local])}
    return {**row, **{k: v for k, v in clip.items() if k != "keys"}}, lines, tears


def manifest(rows):
    ring = math.degrees((EYE["white"] - EYE["black"]) / EYE["ball"])         # how far the pupil can go
    both = lambda v: {"L": round(v, 1), "R": round(v, 1)}
    runtime = {"beak_tip_rest": [0, round(BEAK["y"] - .010, 3), BEAK["tip"]],
               "neck": {k: v for k, v in NECK.items() if k != "neck.front"}, "neck_front": NECK["neck.front"],
               "pupil_max_deg": both(ring), "pupil_max_front_deg": both(ring - EYE["gaze"]),
               "pupil_max_back_deg": both(ring + EYE["gaze"])}
    return {"fps": 24, "dialogue_actions": actions.ACTIONS, "sequences": actions.SEQUENCES, "variants": actions.VARIANTS,
            "cue_words": actions.CUE_WORDS, "runtime": runtime, "clips": rows}


def text(table, level=0):
    """JSON with one clip a line."""
    if level == 2 or not isinstance(table, dict):
        return json.dumps(table, ensure_ascii=False, default=float)
    inner = ",\n".join(" " * (level + 1) + json.dumps(k, ensure_ascii=False) + ": " + text(v, level + 1) for k, v in table.items())
    return "{\n" + inner + "\n" + " " * level + "}"


if __name__ == "__main__":
    target = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../data/assets/generated/")
    os.makedirs(target, exist_ok=True)
    if sys.argv[1:] == ["wear"]:
        print("wear: %d triangles, %d bytes" % outfits.write(target + "crow_wear.glb"))
        sys.exit()
    crow, rows = model(), {}
    with ProcessPoolExecutor(int(os.environ.get("JOBS", 4))) as pool:
        for name, (row, lines, tears) in zip(sorted(CLIPS), pool.map(baked, sorted(CLIPS))):
            rows[name] = row
            crow.clip(name, lines, 24)
            if tears:
                with open(target + row["tears"], "w") as file:
                    file.write(json.dumps(tears) + "\n")
    with open(target + "crow_actions.json", "w") as file:
        file.write(text(manifest(rows)) + "\n")
    print("wear: %d triangles, %d bytes" % outfits.write(target + "crow_wear.glb"))
    print(f"{len(CLIPS)} clips, {crow.triangles} triangles, {crow.write(target + 'crow.glb') / 1e6:.2f} MB")
