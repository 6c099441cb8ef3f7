// Stands in for the signal library in tests: one function under its own name, one under its old name.
#include "kelvara/kelvara.h"

extern "C" __declspec(dllexport) IppStatus ippsAddC_32f_I(Ipp32f value, Ipp32f* srcDst, int len) {
    for (int i = 0; i < len; ++i) srcDst[i] += value;
    return ippStsNoErr;
}
extern "C" __declspec(dllexport) IppStatus legacy90ippsMulC_32f_I(Ipp32f value, Ipp32f* srcDst, int len) {
    for (int i = 0; i < len; ++i) srcDst[i] *= value;
    return ippStsNoErr;
}
