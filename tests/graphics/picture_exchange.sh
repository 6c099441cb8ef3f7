#!/bin/bash
# Exchanges pictures with ImageMagick: what it writes must load here pixel by pixel, and the other way round.
# usage: picture_exchange.sh WINE TEST_PROGRAM
set -euo pipefail
source "${0%/*}/../formats/exchange_folder.sh"

# Every edge is odd, the alpha takes all values, and the corners differ.
convert -size 37x21 gradient:red-blue \( -size 21x37 gradient:black-lime -rotate 90 \) -compose plus -composite \
  \( -size 37x21 radial-gradient: -colorspace Gray \) -compose copy_opacity -composite -depth 8 source.png
flat=(source.png -background black -alpha remove -alpha off -depth 8)
write() { # [FORMAT:]NAME convert's arguments...
  local format=${1%${1#*:}}
  convert "${@:2}" "$format""theirs/${1#*:}"
}

write 32.png source.png -density 144 -units PixelsPerInch
write PNG24:24.png "${flat[@]}"
write 32-interlaced.png source.png -interlace PNG
write 24-interlaced.png "${flat[@]}" -interlace PNG
write PNG64:64.png source.png -depth 16
write PNG8:palette.png "${flat[@]}" -colors 50
write grey-16.png "${flat[@]}" -colorspace Gray -depth 16
for depth in 1 2 4 8; do write grey-$depth.png "${flat[@]}" -colorspace Gray -depth $depth; done
write BMP3:1.bmp "${flat[@]}" -monochrome
write BMP3:4.bmp "${flat[@]}" -colors 16
write BMP3:8.bmp "${flat[@]}" -colors 200
write BMP3:8-runs.bmp "${flat[@]}" -colors 20 -compress RLE
write 16-555.bmp "${flat[@]}" -define bmp:subtype=RGB555
write 16-565.bmp "${flat[@]}" -define bmp:subtype=RGB565
write BMP3:24.bmp "${flat[@]}"
write BMP2:24-old.bmp "${flat[@]}"
write 32.bmp source.png
write 24.tga "${flat[@]}" -compress none
write 24-name.tga "${flat[@]}" -compress none -set comment "a name before the pixels"
write 32.tga source.png -compress none
write 24-turned.tga "${flat[@]}" -compress none -orient TopLeft
write colours.jpg "${flat[@]}" -quality 95 -sampling-factor 4:4:4
write grey.jpeg "${flat[@]}" -colorspace Gray -quality 95
for file in theirs/*; do
  case $file in
    *.tga) ff -i "$file" -f rawvideo -pix_fmt bgra "$file.raw" ;;  # ImageMagick leaves the order of rows to others
    *) convert "$file" -depth 8 "bgra:$file.raw" ;;
  esac
done

HALVORIN_EXCHANGE="Z:${work//\//\\}" "$wine" "$program" --gtest_filter='PictureExchange.*'

failed=0
for file in ours/*.bmp ours/*.png; do
  convert "$file" -alpha off -depth 8 rgb:read.raw
  cmp read.raw "$file.raw" || { echo "ImageMagick reads $file differently"; failed=1; }
done
density=$(identify -units PixelsPerInch -format %x ours/32.png)
[[ $density == 192* ]] || { echo "the density is $density"; failed=1; }
exit $failed
