#!/bin/sh
# clang-tidy over all sources; any finding fails. The argument is a build folder.
set -eu
[ -n "$(command -v clang-tidy)" ] || { echo "clang-tidy is missing" >&2; exit 1; }
git ls-files '*.cpp' | xargs -P "$(nproc)" -n 4 clang-tidy -p "$1" --quiet --warnings-as-errors='*' 2>/dev/null
