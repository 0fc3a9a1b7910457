#!/usr/bin/env bash
# Compiles the game with the compiler and the C++ library of phones. Nothing is linked. That takes as
# long as the usual build, so it waits to be asked: PHONES=1 ./check PhonesCompile
set -euo pipefail
cd "$(dirname "$0")/../.."
[ -n "${PHONES:-}" ] || exit 77
BUILD=clang tools/build game
