#!/bin/bash
# sox does what bench_edits.cpp did with the file that it left here: reading, the change, writing.
set -euo pipefail
trap 'rm -f tenminutes.wav minute.wav out.wav' EXIT
run() {
  local name=$1 best=999999999999 start time; shift
  for _ in 1 2 3; do
    start=$(date +%s%N); sox -V1 "$@"; time=$(($(date +%s%N) - start))
    [ $time -ge $best ] || best=$time
  done
  printf 'sox: %-23s %6d ms\n' "$name" $((best / 1000000))
}
sox -V1 tenminutes.wav minute.wav trim 0 60
run 'copying the file' tenminutes.wav out.wav
run 'deleting a minute' tenminutes.wav out.wav trim 0 =240 =300
run 'pasting a minute' '|sox -V1 tenminutes.wav -p trim 0 240' minute.wav '|sox -V1 tenminutes.wav -p trim 240' out.wav
run 'normalising' tenminutes.wav out.wav gain -n
run 'fading in' tenminutes.wav out.wav fade h 600
