#include "graphics/DIB.h"

TDIB::TDIB() = default;
