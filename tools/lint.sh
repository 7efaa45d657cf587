#!/bin/sh
# clang-tidy over all sources of the driver, its platform and the scanning program; any finding fails. The first argument
# is a build folder; more arguments name single sources.
set -eu
build=$1
shift
[ $# -gt 0 ] || set -- $(git ls-files 'platform/*.cpp' 'KorClassLib/*.cpp' 'sdklib/*.cpp' 'driver/*.cpp' 'host/*.cpp')
commands=$(mktemp -d)
trap 'rm -rf "$commands"' EXIT
sed 's/-fvect-cost-model=dynamic//' "$build/compile_commands.json" >"$commands/compile_commands.json" # only g++ knows it
printf '%s\n' "$@" |
    xargs -P "$(nproc)" -n 1 clang-tidy -p "$commands" --quiet --extra-arg=-w --extra-arg=-include"$PWD/tools/clang_source_location.h" 2>/dev/null
