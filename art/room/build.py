"""Makes the room's models and the pictures on them. Started by art/build, inside Blender."""
import json
import os
import sys

HERE = os.path.dirname(os.path.abspath(__file__))
sys.dont_write_bytecode = True
sys.path.insert(0, HERE)

from kit import PAINTS                      # noqa: E402
from kit.gltf import write, write_picture   # noqa: E402
from pieces import PIECES                   # noqa: E402

ASSETS = os.path.join(HERE, '..', '..', 'data', 'assets', 'generated')
PAINT = os.path.join(ASSETS, 'paint')


def main(wanted):
    pictures, made = set(), 0
    for folder, pieces in PIECES.items():
        for name, recipe in pieces.items():
            if wanted and not any(w in name for w in wanted):
                continue
            path = os.path.join(ASSETS, folder, name + '.glb')
            triangles, surfaces, used = write(recipe().finish(), path, PAINT)
            pictures |= used
            made += 1
            print('%-26s %6d triangles %3d surfaces %6.0f kB' % (name, triangles, surfaces, os.path.getsize(path) / 1024))
    for name in sorted(pictures):
        write_picture(name, PAINT)
    if not made:
        sys.exit('no piece has such a name: ' + ' '.join(wanted))


if __name__ == '__main__':
    main(sys.argv[sys.argv.index('--') + 1:] if '--' in sys.argv else [])
