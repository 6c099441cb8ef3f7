#include "image_loops_code.h"

constinit const ImageLoops imageLoopsSse2 = loops;
