#pragma once
// What this process holds of Windows, to find leaks: counted one by one, as Wine's own counters always say 0.
#include <cstddef>
#include <iosfwd>

struct TResources {
    int Handles = 0, GdiObjects = 0, Windows = 0;
    size_t HeapBytes = 0;  // of the heaps that tell it
};
TResources CountResources();
int CountThreads();
std::ostream& operator<<(std::ostream& stream, const TResources& resources);
