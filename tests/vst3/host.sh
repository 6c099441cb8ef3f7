#!/bin/bash
# Hosts modules with the program run_vst3 and checks the sound with sox.   host.sh CMAKE-FOLDER BIN FOREIGN
set -euo pipefail
wine=$1/wine window=$1/wine-window bin=$2 foreign=$3
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work"
fail() { echo "host.sh: $*" >&2; exit 1; }
host() { "$wine" "$bin/run_vst3.exe" "$@" | tr -d "\r"; }
level() { sox "$1" -n stat 2>&1 | awk '/RMS.*amplitude/ { print $3 }'; }
# The level of a file, as a part of another's, lies between two numbers.
expect() { awk -v a="$(level "$1")" -v b="$(level "$2")" -v l="$3" -v h="$4" 'BEGIN { exit !(a / b >= l && a / b <= h) }' ||
  fail "$1 has the level $(level "$1"), $2 has $(level "$2")"; }

sox -n -r 48000 -b 32 -e float -c 2 in.wav synth 1 sine 100 gain -12
gain=$bin/vst3/Single.vst3
host "$gain" --list | grep -q "Parameter: Gain = 0.500 (quiet dB)" || fail "the list lacks the gain"
host "$gain" in.wav half.wav
expect half.wav in.wav 0.499 0.501
host "$gain" in.wav quarter.wav --set Gain=0.25 --save-state state --block 333
expect quarter.wav in.wav 0.249 0.251
host "$gain" in.wav again.wav --state state
cmp quarter.wav again.wav || fail "the state didn't come back"

# A preset as another program writes it.
python3 - <<'PYTHON'
import struct
state = struct.pack("<d", 0.75)
with open("gain.vstpreset", "wb") as f:
    f.write(b"VST3" + struct.pack("<i", 1) + b"48414C56000100020102030405060000" + struct.pack("<q", 48 + 2 * len(state)))
    f.write(state + state + b"List" + struct.pack("<i", 2))
    f.write(b"Comp" + struct.pack("<qq", 48, len(state)) + b"Cont" + struct.pack("<qq", 48 + len(state), len(state)))
PYTHON
host "$gain" in.wav preset.wav --preset gain.vstpreset
expect preset.wav in.wav 0.749 0.751
for wrong in "--program 99" "--preset in.wav" "--state in.wav"; do
  if host "$gain" in.wav none.wav $wrong 2>log || [ -e none.wav ]; then fail "$wrong went unnoticed"; fi
done

"$window" "$bin/run_vst3.exe" "$gain" --picture editor.png
[ "$(convert editor.png -format '%wx%h %[pixel:p{100,50}]' info:)" = "200x100 srgb(30,90,160)" ] ||
  fail "the editor doesn't show"
if host nowhere.vst3 in.wav none.wav 2>log || [ -e none.wav ]; then fail "a missing module went unnoticed"; fi

# Modules that others made. Each must load, play, keep its state and show its editor.
for module in "$foreign"/*.vst3; do
  [ -e "$module" ] || continue
  host "$module" --list >list
  grep -q "^Output" list || fail "$module has no output"
  last=$(sed -n 's/^Parameter: \(.*\) = .*/\1/p' list | tail -n 1)
  host "$module" in.wav foreign.wav --set "$last=0.3" --save-state state
  host "$module" in.wav again.wav --state state --save-state kept
  cmp state kept || fail "$module: the state didn't come back"
  if ! "$window" "$bin/run_vst3.exe" "$module" --picture foreign.png 2>log; then
    grep -q "has no editor" log || fail "$module: the editor doesn't open"
    continue
  fi
  [ "$(convert foreign.png -format %k info:)" -gt 10 ] || fail "$module: the editor doesn't show"
done
equaliser=$foreign/3BandEQ.vst3
if [ -e "$equaliser" ]; then
  # As loud as it says itself.
  decibels=$(host "$equaliser" --list --set Master=0.25 | sed -n 's/.*Master = .*(\(.*\) dB)/\1/p')
  host "$equaliser" in.wav quiet.wav --set Master=0.25
  sox in.wav expected.wav gain "$decibels"
  expect quiet.wav expected.wav 0.99 1.01
fi
