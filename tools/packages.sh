#!/bin/sh
# Installs what the build needs and this machine does not have.
set -eu
NEEDED="make cmake ninja-build ccache g++ g++-multilib googletest valgrind clang-tidy
        libpng-dev:i386 libjpeg62-turbo-dev:i386 libtiff-dev:i386 libc6-dbg:i386"

# Foreign packages are listed as name:i386, those of this machine without it.
installed() { dpkg-query -W -f '${db:Status-Status} ${binary:Package}\n' 2>/dev/null | sed -n 's/^installed //p' | sed "s/:$(dpkg --print-architecture)\$//"; }
have=$(installed)
missing=
for package in $NEEDED; do
    echo "$have" | grep -qxF "$package" || missing="$missing $package"
done
[ -n "$missing" ] || exit 0

if [ "$(id -u)" != 0 ]; then
    echo "These packages are missing:$missing" >&2
    echo "Install them as root: dpkg --add-architecture i386 && apt-get update && apt-get install$missing" >&2
    exit 1
fi
echo "Installing$missing"
log=$(mktemp)
trap 'rm -f "$log"' EXIT
{ dpkg --add-architecture i386 && apt-get update && DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends $missing; } >"$log" 2>&1 ||
    { tail -n 20 "$log" >&2; exit 1; }
