#include "sample/DSP_ResampleSinc.h"

TSincInterpolators SincInterpolatorsAVX2() {
    return SincInterpolators;
}
