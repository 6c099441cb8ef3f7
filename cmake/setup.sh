#!/bin/bash
# Makes a bare machine ready: packages, third-party libraries, Wine prefix and the configured build folder.
# What is there already is left alone, so a second call takes no time.
#   cmake/setup.sh [PACKAGE...]    these too: what a benchmark compares with
set -euo pipefail
cd "$(dirname "$0")/.."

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
if [ ! -e build/wine/ready ]; then
  rm -rf build/wine && mkdir -p build/wine  # one that was interrupted would never be completed
  cmake/wine wineboot --init >/dev/null 2>&1
  # Until the server has ended, the registry isn't in its file.
  WINEPREFIX=$PWD/build/wine "$(command -v wineserver || echo /usr/lib/wine/wineserver)" -w
  touch build/wine/ready
fi
[ -e build/win/build.ninja ] || cmake -S . -B build/win -G Ninja -DCMAKE_TOOLCHAIN_FILE=cmake/mingw.cmake >/dev/null
