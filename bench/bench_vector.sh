#!/bin/bash
# The same drawings by cairo, run natively.
set -euo pipefail
cmake/setup.sh g++ libcairo2-dev
echo "-- cairo's image back end"
g++ -O2 -std=c++20 bench/vector_peer.cpp -o build/vector_peer $(pkg-config --cflags --libs cairo)
build/vector_peer
