#!/usr/bin/env bash
# Links every program of the app and gives the text of each to the reference compiler. Those that were
# found good before, letter for letter, are passed over.
set -euo pipefail
program=$1 compiler=$2
tools=$(cd "$(dirname "$0")/../../tools/phones" && pwd)
good=$(dirname "$program")/good_programs
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
"$compiler" -x c -w -O1 -shared -fPIC -o "$place/gl_watch.so" "$tools/gl_watch.c" -ldl
mkdir -p "$place/texts" "$good"
cp -r "$good" "$place/good"
export ASAN_OPTIONS=${ASAN_OPTIONS:+$ASAN_OPTIONS:}verify_asan_link_order=0  # what watches memory comes second
GL_WATCH_PROGRAMS="$place/texts" LD_PRELOAD="$place/gl_watch.so" "$program" "$place/good"
find "$place/texts" -type f -print0 | xargs -0 -r -P0 -n100 glslangValidator >"$place/said" || good=
! grep -E 'ERROR|WARNING' "$place/said" || good=
[ -n "$good" ] || exit 1
find "$place/good" -type f -exec truncate -s 0 {} +  # their names will do
rm -r "$good"
mv "$place/good" "$good"
