#include "core/SysTools.h"

#include <emmintrin.h>
#include <windows.h>

uint32_t DefaultMXCSR = 0x9F80;
int64_t CounterFrequency = 0;

static void LoadFPUControl(uint16_t word) {
    __asm__ volatile("fldcw %0" : : "m"(word));
}

void ResetFPUState() {
    __asm__ volatile("fnclex");
    LoadFPUControl(FPUControlNearest);
}
void ResetSSEState() {
    _mm_setcsr(DefaultMXCSR);
}
void SetFPURoundNearest() {
    LoadFPUControl(FPUControlNearest);
}
void SetFPURoundDown() {
    LoadFPUControl(FPUControlDown);
}

int CeilInt(float x) {
    const int whole = _mm_cvttss_si32(_mm_set_ss(x));
    return whole + (float(whole) < x);
}

double GetCounterSeconds() {
    LARGE_INTEGER count;
    if (CounterFrequency == 0 || !QueryPerformanceCounter(&count)) return 0;
    return double(count.QuadPart) / double(CounterFrequency);
}

void StartSysTools() {
    DefaultMXCSR |= 0x40;  // denormals are zero: every 64-bit processor can
    ResetSSEState();
    LARGE_INTEGER frequency;
    CounterFrequency = QueryPerformanceFrequency(&frequency) ? frequency.QuadPart : 0;
}
