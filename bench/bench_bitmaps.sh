#!/bin/bash
# The same rectangles by pixman, run natively.
set -euo pipefail
if [ "$(dpkg-query -W -f='${db:Status-Status}' libpixman-1-dev 2>/dev/null || true)" != installed ]; then
  as_root=; [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends g++ libpixman-1-dev >/dev/null
fi
echo "-- pixman"
g++ -O2 -std=c++20 bench/bitmaps_peer.cpp -o build/bitmaps_peer $(pkg-config --cflags --libs pixman-1)
build/bitmaps_peer
