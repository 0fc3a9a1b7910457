#!/usr/bin/env bash
# One look of the room from one view, for those who choose between them; no name leads out of the
# folder of looks.
set -euo pipefail
app=$1
place=$(mktemp -d)
out=test_$$
folder=
trap 'rm -rf "$place" ${folder:+"$folder"}' EXIT

draw() {
    echo "{\"out\": \"$out\", \"styles\": [\"$1\"], \"views\": [\"window\"], \"settle\": 0}" >"$place/looks"
    "$app" --offscreen --user-dir="$place/player" --window=200x300 --low --fixed-fps=10 \
        --dev-tools --lookdev --lookdev-request="$place/looks" >"$place/marks"
}
draw C_pastel || { echo "the run ended with an error"; exit 1; }
folder=$(sed -n 's/^MOSSGLADE_LOOKDEV_DONE //p' "$place/marks")
[ "$(basename "$folder")" = "$out" ] || { folder=; echo "nobody said where the pictures are"; exit 1; }
[ "$(stat -c %s "$folder/C_pastel__window.png")" -gt 10000 ] || { echo "no picture"; exit 1; }
grep -q 'C_pastel__window.png' "$folder/done.json" || { echo "the list lacks the picture"; exit 1; }
! draw ../base 2>/dev/null || { echo "a style whose name is a path was accepted"; exit 1; }
