#include "image_loops_code.h"

constinit const ImageLoops imageLoopsAvx2 = loops;
