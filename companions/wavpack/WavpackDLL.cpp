// The library is linked in whole; WavpackDLL.def names what is seen from outside.
#include "wavpack/WavpackDLL.h"
