#!/usr/bin/env bash
# Reads what only an iPhone runs, without its tool kit: against outlines of the system's classes.
set -euo pipefail
compiler=$1
cd "$(dirname "$0")/../.."
place=$(mktemp -d)
trap 'rm -rf "$place"' EXIT
for kit in UIKit Photos PhotosUI UserNotifications; do
    mkdir -p "$place/$kit"
    echo "#include \"$PWD/tests/phones/iphone_outlines.h\"" >"$place/$kit/$kit.h"
done
mkdir "$place/malloc" "$place/objc"
echo 'extern "C" unsigned long malloc_zone_pressure_relief(void*, unsigned long);' >"$place/malloc/malloc.h"
cat >"$place/objc/objc.h" <<END
typedef signed char BOOL;
#define YES __objc_yes
#define NO __objc_no
#define nil nullptr
END
for file in src/platform/device/*.mm; do
    # shellcheck disable=SC2046
    "$compiler" -x objective-c++ -std=c++20 -fsyntax-only -fblocks -fobjc-arc -fobjc-runtime=ios-16.3 -Wall -Werror \
        -DSDL_config_h_ -DSDL_VIDEO_DRIVER_UIKIT=1 -DHAVE_STD{ARG,INT,DEF}_H=1 -I"$place" -Isrc $(pkg-config --cflags sdl2) "$file"
done
