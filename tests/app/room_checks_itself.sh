#!/usr/bin/env bash
# The room's own checks on an upright phone and a tablet, then with pictures: only those show whether
# the sun throws shadows.
set -euo pipefail
app=$1
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT

for screen in "--headless --portrait" "--headless --tablet" \
    "--offscreen --window=400x300 --content=1600x1200 --low --fixed-fps=20"; do
    # shellcheck disable=SC2086
    env -u DISPLAY -u WAYLAND_DISPLAY "$app" $screen --user-dir="$place/player" --qa --qa-checks \
        --qa-dir="$place/qa" --start-time=2026-05-31T12:30 >"$place/marks" ||
        { echo "the room is not as it should be with $screen"; exit 1; }
    grep -q '"checks_passed":true' "$place/marks" || { echo "no report with $screen"; exit 1; }
done
grep -q '"rendered_desk_samples_show_real_cast_shadows":true' "$place/marks" ||
    { echo "nobody looked at the shadows"; exit 1; }
