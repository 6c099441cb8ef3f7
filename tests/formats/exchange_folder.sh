# Sourced by the scripts that exchange files with other programs, with their arguments WINE TEST_PROGRAM: goes to a
# folder of its own with a part for their files and one for ours.
wine=$1 program=$2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work"
mkdir theirs ours

ff() { ffmpeg -nostdin -v error -y -bitexact "$@"; }
