#!/bin/bash
# The same drawings by cairo, run natively.
set -euo pipefail
if [ "$(dpkg-query -W -f='${db:Status-Status}' libcairo2-dev 2>/dev/null || true)" != installed ]; then
  as_root=; [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends g++ libcairo2-dev >/dev/null
fi
echo "-- cairo's image back end"
g++ -O2 -std=c++20 bench/vector_peer.cpp -o build/vector_peer $(pkg-config --cflags --libs cairo)
build/vector_peer
