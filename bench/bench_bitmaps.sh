#!/bin/bash
# The same rectangles by pixman, run natively.
set -euo pipefail
cmake/setup.sh g++ libpixman-1-dev
echo "-- pixman"
g++ -O2 -std=c++20 bench/bitmaps_peer.cpp -o build/bitmaps_peer $(pkg-config --cflags --libs pixman-1)
build/bitmaps_peer
