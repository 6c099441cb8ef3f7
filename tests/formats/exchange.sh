#!/bin/bash
# Exchanges WAV files with sox and ffmpeg: what they write must load here with the very same samples, and the other way
# round. usage: exchange.sh WINE TEST_PROGRAM
set -euo pipefail
here=$(cd "${0%/*}" && pwd)
source "$here/exchange_folder.sh"

for channels in 1 2 6; do
  sox -D -n -r 44100 -c $channels -b 24 source$channels.wav synth 4411s sine 440 sine 700 gain -3
  for bits in 8 16 24 32; do
    encoding=signed; [ $bits = 8 ] && encoding=unsigned
    sox -D source$channels.wav -e $encoding -b $bits theirs/sox-$channels-$bits.wav
  done
  for bits in 32 64; do sox -D source$channels.wav -e float -b $bits theirs/sox-$channels-f$bits.wav; done
  outputs=()
  for codec in u8 s16le s24le s32le f32le f64le; do
    outputs+=(-metadata title="Hall $channels" -c:a pcm_$codec theirs/ffmpeg-$channels-$codec.wav)
  done
  ff -i source$channels.wav "${outputs[@]}"
done
# The first two channels as raw floats: what we should get.
inputs=() outputs=()
for file in theirs/*.wav; do
  channels='stereo|c0=c0|c1=c1'
  [[ $file == *-1-* ]] && channels='mono|c0=c0'
  outputs+=(-map $((${#inputs[@]} / 2)) -af "aformat=sample_fmts=dbl,pan=$channels" -f f32le "${file%.wav}.raw")
  inputs+=(-i "$file")
done
ff "${inputs[@]}" "${outputs[@]}"

HALVORIN_EXCHANGE="Z:${work//\//\\}" "$wine" "$program" --gtest_filter='Exchange.*'

failed=0
for file in ours/*.wav; do
  expected=${file%.wav}.raw
  ff -i "$file" -f f32le ffmpeg.raw
  sox "$file" -t raw -e float -b 32 sox.raw
  for decoder in ffmpeg sox; do
    cmp "$decoder.raw" "$expected" || { echo "$decoder reads $file differently"; failed=1; }
  done
  title=$(ffprobe -v error -show_entries format_tags=title -of csv=p=0 "$file")
  [ "$title" = "Große Halle" ] || { echo "$file: the title is '$title'"; failed=1; }
done
python3 "$here/check_regions.py" ours/*.wav || failed=1
exit $failed
