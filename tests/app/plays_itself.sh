#!/usr/bin/env bash
# The game plays itself from the first darkness to a bought cup and a photo in its frame, and finds
# all of it again after a restart.
set -euo pipefail
app=$1
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
for again in "" --gameplay-resume; do
    "$app" --headless --user-dir="$place" --window=900x1950 --qa --gameplay-qa $again
done | grep -E 'GAMEPLAY_QA|^error'
