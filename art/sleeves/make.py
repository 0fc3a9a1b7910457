"""Draws the fronts of the records into data/features/audio/record/covers.

    make.py [word ...]     all of them, or those whose name holds one of the words

Debian: python3-numpy python3-scipy python3-pil python3-cairo pngquant. A minute."""
import io, subprocess, sys
from multiprocessing import Pool
from gouache import *
import covers

OUT = os.path.normpath(f"{HERE}/../../data/features/audio/record/covers")

def cover(name):
    drawn = io.BytesIO()
    covers.ALL[name]().image().save(drawn, "PNG")
    for colours in (192, 128, 96, 64, 48):                             # flat paint needs few
        small = subprocess.run(["pngquant", "--nofs", "--speed", "1", str(colours), "-"], input=drawn.getvalue(),
            capture_output=True, check=True).stdout
        if len(small) < 116_000: break
    open(f"{OUT}/{name}.png", "wb").write(small)

if __name__ == "__main__":
    words = sys.argv[1:]
    with Pool(5) as pool:
        pool.map(cover, [n for n in covers.ALL if not words or any(w in n for w in words)], 1)
