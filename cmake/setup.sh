#!/bin/bash
# Makes a bare machine ready: packages, third-party libraries, Wine prefix and the configured build folder.
# What is there already is left alone, so a second call takes no time.
#   cmake/setup.sh [PACKAGE...]    these too: what only a benchmark or CI needs
set -euo pipefail
cd "$(dirname "$0")/.."
mkdir -p build; exec 9>build/lock; flock 9  # a second call waits for the first

packages="g++-mingw-w64-x86-64-posix libz-mingw-w64-dev wine wine64 xvfb cmake ninja-build googletest
  dpkg-dev pkg-config make patch python3 sox libsox-fmt-all flac ffmpeg vorbis-tools wavpack lame imagemagick fonts-open-sans fonts-dejavu-core"
missing=
for package in $packages "$@"; do
  [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null || true)" = installed ] || missing+=" $package"
done
if [ -n "$missing" ]; then
  echo "Installing:$missing"
  as_root=; [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root apt-get update -qq
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >/dev/null
fi

cmake/deps.sh
cmake/wine-folder "$PWD/build/wine"
[ -e build/win/build.ninja ] || cmake -S . -B build/win -G Ninja -DCMAKE_TOOLCHAIN_FILE=cmake/mingw.cmake >/dev/null
