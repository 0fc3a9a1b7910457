#!/usr/bin/env bash
# The game plays itself from the first darkness to a bought cup and a photo in its frame, with real
# touches on real pictures, and finds all of it again after a restart.
set -euo pipefail
app=$1
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT

play() {
    env -u DISPLAY -u WAYLAND_DISPLAY "$app" --user-dir="$place" --qa --gameplay-qa "$@" |
        grep -E 'GAMEPLAY_QA|^error'
}
echo "a player's own" >"$place/device_settings.cfg"
play --offscreen --window=200x433 --low --fixed-fps=10
play --headless --gameplay-resume
[ -s "$place/qa_gameplay/shop.png" ] || { echo "no pictures"; exit 1; }
[ "$(cat "$place/device_settings.cfg")" = "a player's own" ] && [ "$(ls "$place/profiles")" = qa ] ||
    { echo "it changed what belongs to the player"; exit 1; }
