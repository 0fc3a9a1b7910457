#!/usr/bin/env bash
# Compiles the game with the C++ library of phones. Nothing is linked. The first time takes as long as
# the usual build, so it waits to be asked: PHONES=1 ./check PhonesCompile
# From then on each check reads what has changed.
set -euo pipefail
cd "$(dirname "$0")/../.."
[ -n "${PHONES:-}" ] || [ -d build/phones ] || exit 77
BUILD=phones tools/build game
