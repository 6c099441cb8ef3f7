#!/bin/bash
# The programs' side of bench_formats.cpp, which left minute.wav here.
set -euo pipefail
trap 'rm -f minute.* out.wav' EXIT
times() {  # how many times real time a command takes, best of three
  local best=999999999 start time
  for _ in 1 2 3; do
    start=$(date +%s%N); "$@" >/dev/null 2>&1; time=$(($(date +%s%N) - start))
    [ $time -ge $best ] || best=$time
  done
  printf '%10d' $((60000000000 / best))
}
row() { printf '%-16s' "$1"; }
row flac;    times flac -f -5 minute.wav;                    times flac -f -d minute.flac -o out.wav;   echo
row oggenc;  times oggenc -q 5 minute.wav;                   times oggdec minute.ogg -o out.wav;        echo
row wavpack; times wavpack -y -hh minute.wav;                times wvunpack -y minute.wv -o out.wav;    echo
row lame;    times lame -b 192 -q 2 minute.wav minute.mp3;   times lame --decode minute.mp3 out.wav;    echo
