#!/bin/bash
# Speech and music with hiss and hum, clicks or clipped peaks: how far the restoration plug-in and other programs bring
# them back to the clean original.
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)
"$root/cmake/setup.sh" espeak-ng
dir=$(mktemp -d)
trap 'rm -rf "$dir"' EXIT
cd "$dir"
bench() { "$root/cmake/wine" "$root/build/win/bin/bench_restoration.exe" "$@"; }
raw="-t f32 -r 44100 -c 1"
wav="-r 44100 -c 1 -b 32 -e float"

espeak-ng -v en -s 150 -w voice.wav "The old piano stood in the corner of the hall, and nobody had played it for years. \
When she lifted the lid, dust rose into the evening light. She pressed one key, then another, and listened."
sox -V1 voice.wav $raw speech.f32 gain -n -6
for chord in "C3 E4 G4 C5" "A2 C4 E4 A4" "F2 A3 C4 F4" "G2 B3 D4 G5"; do
  set -- $chord
  sox -V1 -R -n $raw - synth 2.5 pluck "$1" synth 2.5 pluck mix "$2" synth 2.5 pluck mix "$3" synth 2.5 tri mix "$4" \
    fade 0.01 2.5 0.3 gain -n -6
done >music.f32
sox -V1 -R -n $wav hiss.wav synth 30 pinknoise synth whitenoise mix 0 gain -n -26
sox -V1 -n $wav hum.wav synth 30 square 50 lowpass 1000 gain -n -30
sox -V1 -m -v 1 hiss.wav -v 1 hum.wav noise.wav
sox -V1 noise.wav pause.wav trim 0 1.5
sox -V1 pause.wav $raw pause.f32
sox -V1 pause.wav -n noiseprof profile

for what in speech music; do
  frames=$(($(stat -c %s $what.f32) / 4))
  sox -V1 noise.wav $wav under.wav trim 2 "${frames}s"
  sox -V1 -m -v 1 $raw $what.f32 -v 1 under.wav $wav noisy.wav
  sox -V1 noisy.wav $raw "$what-noisy.f32"
  sox -V1 noisy.wav $raw "$what-noisy-noisered.f32" noisered profile 0.1
  sox -V1 pause.wav noisy.wav both.wav
  ffmpeg -v error -y -i both.wav \
    -af "asendcmd=c='0.05 afftdn sn start; 1.4 afftdn sn stop',afftdn=nr=20:nf=-25" -c:a pcm_f32le afftdn.wav
  sox -V1 afftdn.wav $raw "$what-noisy-afftdn.f32" trim 1.5
  bench clean "$what-noisy.f32" "$what-noisy-restored.f32" pause.f32

  # A click every 50 to 200 ms; and peaks cut at 45 % and 20 % of the highest.
  python3 - $what <<'PYTHON'
import array, math, random, sys
random.seed(5)
name = sys.argv[1]
clean = array.array('f', open(name + '.f32', 'rb').read())
clicks, i = array.array('f', clean), 3000
while i < len(clicks) - 3000:
    level = random.uniform(.1, .6) * random.choice((-1, 1))
    for k in range(random.choice((1, 1, 2, 3, 5, 8, 12))):
        clicks[i + k] += level * math.cos(k * random.uniform(.5, 2.5))
    i += random.randint(2000, 9000)
clicks.tofile(open(name + '-clicks.f32', 'wb'))
for part in 45, 20:
    gain = .97 / (max(map(abs, clean)) * part / 100)
    array.array('f', (x * gain for x in clean)).tofile(open(f'{name}-loud{part}.f32', 'wb'))
    array.array('f', (max(-.97, min(.97, x * gain)) for x in clean)).tofile(open(f'{name}-clipped{part}.f32', 'wb'))
PYTHON
  others() { ffmpeg -v error -y -f f32le -ar 44100 -ac 1 -i "$1.f32" -af "$2" -f f32le "$1-$2.f32"; }
  others $what-clicks adeclick
  bench click $what-clicks.f32 $what-clicks-restored.f32
  bench click $what.f32 $what-clean-restored.f32
  bench compare $what.f32 $what-noisy*.f32 $what-clicks*.f32 $what-clean*.f32
  for part in 45 20; do
    others $what-clipped$part adeclip
    bench clip $what-clipped$part.f32 $what-clipped$part-restored.f32
    bench compare $what-loud$part.f32 $what-clipped$part*.f32
  done
done
