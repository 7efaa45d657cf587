#!/bin/sh
# clang-tidy over all sources of the driver, its platform and the scanning program; any finding fails. The argument is
# a build folder.
set -eu
commands=$(mktemp -d)
trap 'rm -rf "$commands"' EXIT
sed 's/-fvect-cost-model=dynamic//' "$1/compile_commands.json" >"$commands/compile_commands.json" # only g++ knows it
git ls-files 'platform/*.cpp' 'KorClassLib/*.cpp' 'sdklib/*.cpp' 'driver/*.cpp' 'host/*.cpp' |
    xargs -P "$(nproc)" -n 1 clang-tidy -p "$commands" --quiet --extra-arg=-w --extra-arg=-D_FILE_OFFSET_BITS=64 --extra-arg=-include"$PWD/tools/clang_source_location.h" 2>/dev/null
