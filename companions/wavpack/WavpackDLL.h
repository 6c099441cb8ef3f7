// WavpackDLL_x64.dll: the WavPack library as its makers publish it, under its own C interface.
#pragma once
#include <wavpack/wavpack.h>
