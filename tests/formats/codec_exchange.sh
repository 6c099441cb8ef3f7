#!/bin/bash
# Exchanges compressed files with the programs that musicians use: what they write must load here with the same sound, and
# the other way round. usage: codec_exchange.sh WINE TEST_PROGRAM
set -euo pipefail
source "${0%/*}/exchange_folder.sh"

quietly() { "$@" >log 2>&1 || { cat log; echo "failed: $*"; exit 1; }; }

for channels in 1 2; do
  for bits in 8 16 24; do
    sox -D -n -r 48000 -c $channels -b $bits in-$bits.wav synth 20001s sine 440 sine 700 gain -3
  done
  sox -D in-24.wav -e float -b 32 in-float.wav
  for bits in 16 24; do
    quietly flac -8 -T title="Große Halle" -T description=dark in-$bits.wav -o theirs/flac-$channels-$bits.flac
    ff -i in-$bits.wav -metadata title="Große Halle" -metadata comment=dark theirs/ffmpeg-$channels-$bits.flac
  done
  oggenc -Q -q 8 -t "Große Halle" -c comment=dark in-16.wav -o theirs/oggenc-$channels.ogg
  for bits in 8 16 24 float; do quietly wavpack in-$bits.wav -o theirs/wavpack-$channels-$bits.wv; done
  quietly wavpack -b6 in-16.wav -o theirs/wavpack-$channels-hybrid.wv
  for bits in 8 16 24; do
    sox in-$bits.wav theirs/sox-$channels-$bits.aif
    [ $bits = 8 ] || ff -i in-$bits.wav -c:a pcm_s${bits}be theirs/ffmpeg-$channels-$bits.aiff
  done
  sox -D in-24.wav -b 32 theirs/sox-$channels-32.aif
  ff -i in-16.wav -c:a pcm_s16le theirs/ffmpeg-$channels-swapped.aif
  for options in "cbr -b 192" "vbr -V 0"; do
    quietly lame --id3v2-only --tt "Große Halle" --tc dark ${options#* } in-16.wav theirs/lame-$channels-${options%% *}.mp3
  done
  quietly lame --id3v2-only --tt "Große Halle" --tc dark -b 80 --resample 22.05 in-16.wav theirs/lame-$channels-22k.mp3
  quietly lame --id3v1-only --tt "Old hall" --tc dark -b 192 in-16.wav theirs/lame-$channels-v1.mp3
done
sox -D -n -r 48000 -c 6 -b 16 in-6.wav synth 20001s sine 440 sine 700 gain -3
quietly wavpack in-6.wav -o theirs/wavpack-6-16.wv  # the first two channels are read
# What we should get, as raw floats: by the format's own decoder where the files are lossy.
inputs=() outputs=()
for file in theirs/*; do
  source=$file
  case $file in
    *-6-*.wv) source=$file.wav; sox -D in-6.wav "$source" remix 1 2 ;;
    *.wv) source=$file.wav; wvunpack -q "$file" -o "$source" ;;
    *.ogg) source=$file.wav; oggdec -Q "$file" -o "$source" ;;
  esac
  outputs+=(-map $((${#inputs[@]} / 2)) -f f32le "$file.raw")
  inputs+=(-i "$source")
done
ff "${inputs[@]}" "${outputs[@]}" 2>log || { cat log; exit 1; }  # it grumbles at lame's tags

HALVORIN_EXCHANGE="Z:${work//\//\\}" "$wine" "$program" --gtest_filter='CodecExchange.*'

failed=0
complain() { echo "$*"; failed=1; }
same() { cmp "$1" "$2" || complain "$file: $3 reads it differently"; }
for file in ours/*; do
  expected=${file%.*}.raw
  case $file in
    *.raw) continue ;;
    *.flac)
      flac -s -t "$file" || complain "$file: flac refuses it"
      sox "$file" -t raw -e float -b 32 sox.raw; same sox.raw "$expected" sox ;;
    *lossless*.wv)
      wvunpack -q -v "$file" || complain "$file: wvunpack refuses it"
      wvunpack -q -y "$file" -o unpacked.wav; ff -i unpacked.wav -f f32le wv.raw; same wv.raw "$expected" wvunpack
      ff -i "$file" -f f32le ffmpeg.raw; same ffmpeg.raw "$expected" ffmpeg ;;
    *.wv) wvunpack -q -v "$file" || complain "$file: wvunpack refuses it" ;;
    *.ogg) oggdec -Q "$file" -o decoded.wav || complain "$file: oggdec refuses it" ;;
    *.mp3)
      quietly lame --decode "$file" decoded.wav
      [ "$(soxi -s decoded.wav)" = 20001 ] || complain "$file: lame makes $(soxi -s decoded.wav) frames of it" ;;
  esac
  { read -r rate; read -r channels; read -r length; read -r title || true; } < <(ffprobe -v error -show_entries \
    stream=sample_rate,channels,duration_ts:format_tags=title:stream_tags=title -of default=nk=1:nw=1 "$file")
  [ "$rate" = 48000 ] || complain "$file: the rate is $rate"
  [[ $file == *-$channels-* ]] || complain "$file: $channels channels"
  [[ $file == *.mp3 ]] || [ "$length" = 20001 ] || complain "$file: it has $length frames"
  [[ $file == *.wv ]] || [ "$title" = "Große Halle" ] || complain "$file: the title is '$title'"
done
exit $failed
