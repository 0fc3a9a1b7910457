#!/usr/bin/env bash
# Starts the real app twice as a new player would, without a display: the first time the player
# agrees to the notice, the second time the room opens by itself. Takes a picture of each; the same
# start once more shows the same. What the app calls an error fails the test. Then the app reports on
# its room by itself.
set -euo pipefail
app=$1
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
echo "2.5 tap 50% 94%" > "$place/agree"
: > "$place/nothing"
: > "$place/again"

fail() { echo "$1"; exit 1; }

for run in agree nothing again; do
    [ $run = agree ] || cp -r "$place/agreed" "$place/$run-player"
    env -u DISPLAY -u WAYLAND_DISPLAY "$app" --offscreen --user-dir="$place/$run-player" \
        --window=450x975 --content=900x1950 --fixed-fps=30 --start-time=2026-05-31T18:30 \
        --touches="$place/$run" --frames-to="$place/$run-pictures" --every=120 --quit-after=4 \
        >"$place/marks" 2>"$place/errors"
    cat "$place/errors" >&2
    ! grep -q '^error' "$place/errors" || fail "the app reported errors"
    grep -q '^BOOT_T boot_done' "$place/marks" || fail "the room was not handed over ($run)"

    picture="$place/$run-pictures/frame_000120.png"
    [ "$(head -c 8 "$picture" | od -An -tx1 | tr -d ' \n')" = 89504e470d0a1a0a ] || fail "no picture"
    # A furnished room does not pack as small as an empty screen.
    [ "$(stat -c %s "$picture")" -gt 100000 ] || fail "the picture shows next to nothing"
    [ $run != agree ] || mv "$place/agree-player" "$place/agreed"
done
cmp "$place/nothing-pictures/frame_000120.png" "$place/again-pictures/frame_000120.png" ||
    fail "equal runs show different pictures"

"$app" --offscreen --user-dir="$place/agreed" --qa --qa-dir="$place/qa" --portrait --low \
    --fixed-fps=10 >"$place/marks" || fail "the room's own report ended with an error"
[ -s "$place/qa/room_phone_low.png" ] || fail "the report has no picture"
grep -q '"checks_passed": true' "$place/qa/room_phone_low.json" || fail "the report names faults"
! "$app" --offscreen --user-dir="$place/agreed" --qa --view=../room --qa-dir="$place/qa" \
    --fixed-fps=10 >"$place/marks" 2>&1 || fail "a view whose name is a path was accepted"
