#!/bin/bash
# Other programs on the files that bench_filters.cpp left here: what they take beyond reading and writing.
set -euo pipefail
trap 'rm -f tenminutes.wav impulse.wav taps.txt out.wav' EXIT
best() {
  local best=999999999999 start time
  for _ in 1 2 3; do
    start=$(date +%s%N); "$@" >/dev/null; time=$(($(date +%s%N) - start))
    [ $time -ge $best ] || best=$time
  done
  echo $((best / 1000000))
}
copy=$(best ffmpeg -v error -y -i tenminutes.wav -c:a pcm_f32le -f null -)
run() {
  local name=$1; shift
  printf '%-24s %6d ms\n' "$name" $(($(best "$@") - copy))
}
# A notch at 1 kHz with as many taps as the equaliser needs.
run 'ffmpeg firequalizer' ffmpeg -v error -y -i tenminutes.wav \
  -af "firequalizer=gain_entry='entry(900,0);entry(1000,-90);entry(1100,0)':delay=0.1" -c:a pcm_f32le -f null -
run 'ffmpeg afir, 2 s' ffmpeg -v error -y -i tenminutes.wav -i impulse.wav \
  -lavfi '[0][1]afir' -c:a pcm_f32le -f null -
copy=$(best sox -V1 tenminutes.wav -n)
sox -V1 impulse.wav -t dat - remix 1 | awk '!/^;/ {print $2}' >taps.txt
run 'sox fir, 2 s' sox -V1 tenminutes.wav -n fir taps.txt
