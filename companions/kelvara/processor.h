#pragma once
// What the processor can do. Code for AVX2 is in files of its own, which nothing calls without asking here.

bool HasAvx2();  // and FMA
