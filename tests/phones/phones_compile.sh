#!/usr/bin/env bash
# Compiles the game with the compiler and the C++ library of phones. Nothing is linked. That takes as
# long as the usual build, so only the landing does it by itself; CI=1 ./check PhonesCompile asks for it.
set -euo pipefail
cd "$(dirname "$0")/../.."
[ -n "${CI:-}" ] || exit 77
BUILD=clang tools/build game
