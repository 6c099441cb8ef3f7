#pragma once
// The processor's floating-point state and a fine clock.
//
// All signal code assumes one state: exceptions masked, round to nearest, denormals treated as zero. The host and
// outside libraries leave whatever they like, so every thread that runs signal code calls ResetFPUState and
// ResetSSEState when it starts, and again after each call into an outside library (TOutsideCall). The state is per
// thread.
#include <cstdint>

constexpr uint16_t FPUControlNearest = 0x033F;  // 64-bit precision, exceptions masked
constexpr uint16_t FPUControlDown = 0x073F;     // the same, rounding toward minus infinity
extern uint32_t DefaultMXCSR;                   // exceptions masked, flush to zero, denormals are zero
extern int64_t CounterFrequency;                // performance counts per second; 0 without a counter

void ResetFPUState();  // also drops pending exceptions
void ResetSSEState();
void SetFPURoundNearest();
void SetFPURoundDown();

// Lives around calls into an outside library, which may expect the usual state and leave any other.
class TOutsideCall {
public:
    TOutsideCall() { Reset(); }
    TOutsideCall(const TOutsideCall&) = delete;
    TOutsideCall& operator=(const TOutsideCall&) = delete;
    ~TOutsideCall() { Reset(); }

private:
    static void Reset() {
        ResetFPUState();
        ResetSSEState();
    }
};

int CeilInt(float x);
double GetCounterSeconds();

void StartSysTools();
