#include "glintory/ThreadBank.h"

ISharedThreadBank* AcquireSharedThreadBank(int32_t) {
    return nullptr;
}
