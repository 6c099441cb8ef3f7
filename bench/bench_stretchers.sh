#!/bin/bash
# Two well-known stretchers do what bench_stretchers.cpp did with the files that it left here. Then all are compared.
set -euo pipefail
trap 'rm -f {drums,chords,voice}-{source,wanted,ours,rubberband,soundstretch}.wav' EXIT
cmake/setup.sh rubberband-cli soundstretch
run() {
  local program=$1 kind=$2 best=999999999999 start time; shift 2
  for _ in 1 2 3; do
    start=$(date +%s%N); "$@" >/dev/null 2>&1; time=$(($(date +%s%N) - start))
    [ $time -ge $best ] || best=$time
  done
  printf '%-12s %-8s %6d ms\n' "$program" "$kind" $((best / 1000000))
}
for kind in drums chords voice; do
  run rubberband $kind rubberband -3 -q -t 1.5 $kind-source.wav $kind-rubberband.wav
  # A third less tempo is half as long again.
  run soundstretch $kind soundstretch $kind-source.wav $kind-soundstretch.wav -tempo=-33.3333
done
cmake/wine build/win/bin/bench_stretchers.exe judge
