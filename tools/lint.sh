#!/bin/sh
# Includes that run upwards, then clang-tidy over all sources of the driver, its platform and the scanning program; any
# finding fails. The first argument is a build folder; more arguments name single sources.
set -eu

# What a folder's sources must not include
upwards='^platform/.*"(KorClassLib|sdklib|driver)/
^KorClassLib/.*"(sdklib|driver)/
^sdklib/.*"driver/
^driver/log/.*"driver/(scsi|FilterProcess|panel|scan|tagdefs|host_side)/
^driver/scsi/.*"driver/(FilterProcess|panel|scan|tagdefs|host_side)/
^driver/FilterProcess/.*"driver/(panel|scan|tagdefs|host_side)/
^driver/panel/.*"driver/(scan|tagdefs|host_side)/
^driver/scan/.*"driver/(tagdefs|host_side)/
^driver/tagdefs/.*"driver/host_side/
^driver/FilterProcess/(steps|detect|libraries)/.*"driver/sdk_driver.h
^driver/[^B/]*/.*"driver/Bexa/'
! git grep '^#include "' -- '*.h' '*.cpp' | grep -E "$upwards" || exit 1

build=$1
shift
[ $# -gt 0 ] || set -- $(git ls-files 'platform/*.cpp' 'KorClassLib/*.cpp' 'sdklib/*.cpp' 'driver/*.cpp' 'host/*.cpp')
commands=$(mktemp -d)
trap 'rm -rf "$commands"' EXIT
sed 's/-fvect-cost-model=dynamic//' "$build/compile_commands.json" >"$commands/compile_commands.json" # only g++ knows it
printf '%s\n' "$@" |
    xargs -P "$(nproc)" -n 1 clang-tidy -p "$commands" --quiet --extra-arg=-w --extra-arg=-include"$PWD/tools/clang_source_location.h" 2>/dev/null
