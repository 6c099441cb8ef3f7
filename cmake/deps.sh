#!/bin/bash
# Fetches the third-party sources that the companion DLLs stand on from the machine's own package
# archive and cross-compiles them into build/deps. Each library is built once, then cached.
#   cmake/deps.sh            all that the product needs
#   cmake/deps.sh flac ...   only these (and what they need)
set -euo pipefail
root=$(cd "$(dirname "$0")/.." && pwd)
deps=$root/build/deps
prefix=$deps/install
mkdir -p "$deps" "$prefix"
exec 9>"$deps/lock"; flock 9

# Source package -> upstream versions that this tree was built and tested with: those of Debian 12, then of 13.
declare -A versions=(
  [libogg]=1.3.5 [libvorbis]=1.3.7 [flac]="1.4.2+ds 1.5.0+ds" [wavpack]="5.6.0 5.8.1" [lame]=3.100
  [libpng1.6]="1.6.39 1.6.48" [freetype]="2.12.1+dfsg 2.13.3+dfsg" [libpolyclipping]=6.4.2 [pcre2]="10.42 10.46"
  [libsoxr]=0.1.3 [fftw3]=3.3.10
)

# A private list of source archives, derived from the machine's own entries: needs no root and changes nothing.
apt_options=()
prepare_apt() {
  local apt=$deps/apt
  mkdir -p "$apt/lists/partial" "$apt/parts"
  : >"$apt/sources.list"
  for file in /etc/apt/sources.list.d/*.sources; do
    [ -e "$file" ] && sed 's/^Types:.*/Types: deb-src/' "$file" >"$apt/parts/$(basename "$file")"
  done
  cat /etc/apt/sources.list /etc/apt/sources.list.d/*.list 2>/dev/null |
    sed -n 's/^deb \(.*debian.*\)/deb-src \1/p' >"$apt/sources.list" || true
  apt_options=(-o Dir::Etc::sourcelist="$apt/sources.list" -o Dir::Etc::sourceparts="$apt/parts"
    -o Dir::State::lists="$apt/lists" -o Dir::Cache::srcpkgcache="" -o Dir::Cache::pkgcache="" -o APT::Sandbox::User="$(id -un)")
  [ -e "$apt/updated" ] || { apt-get "${apt_options[@]}" update -qq && touch "$apt/updated"; }
}

# Unpacks a source package into build/deps/NAME; apt verifies the archive's signature and checksums.
fetch() {
  local name=$1 choice choices version
  [ -d "$deps/$name" ] && return
  prepare_apt
  rm -rf "$deps/$name".new && mkdir "$deps/$name".new
  # The newest version first. A mirror may list one that it doesn't hold, or that only one of its archives holds.
  choices=$(apt-cache "${apt_options[@]}" showsrc --only-source "$name" | sed -n 's/^Version: /=/p' | sort -urV
    apt-get "${apt_options[@]}" indextargets --format '/$(RELEASE)' 'Created-By: Sources')
  for choice in $choices; do
    (cd "$deps/$name.new" && rm -f *.dsc && apt-get "${apt_options[@]}" source -qq --only-source "$name$choice" >>fetch.log 2>&1) && break
  done
  [ -e "$deps/$name.new"/*.dsc ] || { cat "$deps/$name.new/fetch.log" >&2; exit 1; }
  version=$(sed -n 's/^Version: \([0-9]*:\)\?\(.*\)-.*/\2/p' "$deps/$name".new/*.dsc)
  [[ " ${versions[$name]} " = *" $version "* ]] ||
    { echo "deps: $name $version is not among the known versions: ${versions[$name]}" >&2; exit 1; }
  mv "$deps/$name".new/*/ "$deps/$name" && rm -rf "$deps/$name".new
}

with_cmake() { # NAME [cmake options...]
  local name=$1; shift
  cmake -S "$deps/$name" -B "$deps/$name/build-win" -G Ninja -DCMAKE_TOOLCHAIN_FILE="$root/cmake/mingw.cmake" \
    -DCMAKE_BUILD_TYPE=Release -DCMAKE_INSTALL_PREFIX="$prefix" \
    -DBUILD_SHARED_LIBS=OFF -DBUILD_TESTING=OFF "$@" && cmake --build "$deps/$name/build-win" --target install
}

build_libogg() { with_cmake libogg -DINSTALL_DOCS=OFF; }
build_libvorbis() { need libogg; with_cmake libvorbis; }
build_flac() {
  need libogg
  # The stack isn't aligned for the vectors that its AVX2 files may keep there.
  with_cmake flac -DCMAKE_C_FLAGS=-Wa,-muse-unaligned-vector-move -DBUILD_PROGRAMS=OFF -DBUILD_EXAMPLES=OFF -DBUILD_DOCS=OFF -DINSTALL_MANPAGES=OFF -DWITH_STACK_PROTECTOR=OFF
}
build_wavpack() { with_cmake wavpack -DWAVPACK_BUILD_PROGRAMS=OFF -DWAVPACK_BUILD_COOLEDIT_PLUGIN=OFF -DWAVPACK_BUILD_WINAMP_PLUGIN=OFF -DWAVPACK_BUILD_DOCS=OFF -DWAVPACK_ENABLE_LIBCRYPTO=OFF; }
build_lame() {
  # Left alone, it builds without any optimisation.
  (cd "$deps/lame" && ./configure --host=x86_64-w64-mingw32 CC=x86_64-w64-mingw32-gcc-posix CFLAGS=-O3 --prefix="$prefix" \
    --enable-static --disable-shared --disable-frontend --disable-decoder --disable-dependency-tracking &&
    make -j"$(nproc)" && make install)
}
build_libpng1.6() { with_cmake libpng1.6 -DPNG_SHARED=OFF -DPNG_TESTS=OFF; }
# Only the outlines are wanted: no compressed fonts, no bitmaps, no shaping library.
build_freetype() { with_cmake freetype -DFT_DISABLE_ZLIB=ON -DFT_DISABLE_BZIP2=ON -DFT_DISABLE_PNG=ON -DFT_DISABLE_HARFBUZZ=ON -DFT_DISABLE_BROTLI=ON; }
# Regular expressions of scripts: texts in UTF-8, and no code made at run time.
build_pcre2() { with_cmake pcre2 -DPCRE2_SUPPORT_JIT=OFF -DPCRE2_BUILD_PCRE2GREP=OFF -DPCRE2_BUILD_TESTS=OFF; }
# Makes outlines of the strokes that the glyph fonts are drawn with. Used while building, never shipped.
build_libpolyclipping() { with_cmake libpolyclipping/cpp; }
# Yardsticks for the benchmarks, which fetch them: never linked into anything that ships.
build_libsoxr() { with_cmake libsoxr -DBUILD_TESTS=OFF -DBUILD_EXAMPLES=OFF -DWITH_OPENMP=OFF -DWITH_LSR_BINDINGS=OFF; }
build_fftw3() {
  with_cmake fftw3 -DCMAKE_C_FLAGS="-DWITH_OUR_MALLOC -Wa,-muse-unaligned-vector-move" -DENABLE_FLOAT=ON -DENABLE_SSE2=ON -DENABLE_AVX=ON -DENABLE_AVX2=ON -DDISABLE_FORTRAN=ON
}

need() {
  local name=$1
  [ -e "$deps/$name.done" ] && return
  fetch "$name"
  echo "building $name"
  "build_$name" >"$deps/$name.log" 2>&1 || { tail -n 40 "$deps/$name.log" >&2; echo "deps: $name failed" >&2; exit 1; }
  touch "$deps/$name.done"
}

[ $# -gt 0 ] || set -- libogg libvorbis flac wavpack lame libpng1.6 freetype libpolyclipping pcre2
# The archive is asked for one at a time. Then all are built side by side, but the one that others need first.
for name; do [ -e "$deps/$name.done" ] || fetch "$name"; done
case " $* " in *" libvorbis "* | *" flac "*) need libogg ;; esac
builds=()
for name; do need "$name" & builds+=($!); done
for build in "${builds[@]}"; do wait "$build"; done
