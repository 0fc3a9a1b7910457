#!/usr/bin/env bash
# Links every program of the app and gives the text of each to the reference compiler.
set -euo pipefail
program=$1
tools=$(cd "$(dirname "$0")/../../tools/phones" && pwd)
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
gcc -w -O1 -shared -fPIC -o "$place/gl_watch.so" "$tools/gl_watch.c" -ldl
mkdir "$place/programs"
export ASAN_OPTIONS=${ASAN_OPTIONS:+$ASAN_OPTIONS:}verify_asan_link_order=0  # what watches memory comes second
GL_WATCH_PROGRAMS="$place/programs" LD_PRELOAD="$place/gl_watch.so" "$program"
"$tools/strict_programs.py" "$place/programs"
