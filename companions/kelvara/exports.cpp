// Refers to every listed function, so that the library doesn't link while one has no body.
#include "exports.h"

#define KELVARA(result, name, ...) reinterpret_cast<void*>(&name),
[[gnu::used]] static void* const allFunctions[] = {
#include "kelvara/functions.inc"
};
