#!/usr/bin/env bash
# Starts the app twice on one player's folder, takes a picture of it and looks whether it shows
# anything; then lets it report on the room by itself. What the app calls an error fails the test.
set -euo pipefail
app=$1
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT

for run in first second; do
    env -u DISPLAY -u WAYLAND_DISPLAY "$app" --offscreen --user-dir="$place/player" \
        --window=450x975 --content=900x1950 --fixed-fps=30 --start-time=2026-05-31T18:30 \
        --frames-to="$place/$run" --every=60 --quit-after=4 2>"$place/errors"
    cat "$place/errors" >&2
    if grep -q '^error' "$place/errors"; then
        echo "the $run run reported errors"
        exit 1
    fi
done

picture="$place/second/frame_000120.png"
[ -s "$picture" ] || { echo "no picture was saved"; exit 1; }
[ "$(head -c 8 "$picture" | od -An -tx1 | tr -d ' \n')" = 89504e470d0a1a0a ]

"$app" --offscreen --user-dir="$place/player" --qa --qa-dir="$place/qa" --portrait --low \
    --fixed-fps=10 >/dev/null
[ -s "$place/qa/room_phone_low.png" ] && grep -q '"checks_passed": true' "$place/qa/room_phone_low.json"
