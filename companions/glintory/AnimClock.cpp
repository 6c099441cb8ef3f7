#include "glintory/AnimClock.h"

ISharedAnimClock* AcquireSharedAnimTimer() {
    return nullptr;
}
