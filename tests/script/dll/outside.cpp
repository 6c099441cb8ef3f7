// A DLL as musicians find them: plain routines, and one that crashes.
#include <cstdint>
#include <cstdio>

#define EXPORT extern "C" __declspec(dllexport)

EXPORT double Sum(int32_t a, float b, double c, uint8_t d, int32_t e, double f) {
    return a + b + c + d + e + f;
}

EXPORT void Twice(int32_t* n, float* values, int32_t count) {
    *n *= 2;
    for (int32_t i = 0; i < count; i++) values[i] *= 2;
}

EXPORT const char* Greeting(const char* name) {
    static char text[100];
    snprintf(text, sizeof text, "hello %s", name);
    return text;
}

static int* volatile Nowhere = nullptr;
EXPORT void Crash() {
    *Nowhere = 0;
}
