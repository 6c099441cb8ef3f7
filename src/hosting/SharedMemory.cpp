/*
 * Maps a named block of memory backed by the paging file; a failed Open leaves no mapping and an
 * empty span.
 */
#include "hosting/SharedMemory.h"

bool TSharedMemory::Open(const String& name, size_t size) {
    Close();
    Mapping.reset(CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, DWORD(uint64_t(size) >> 32),
                                     DWORD(size), name.c_str()));
    // Must come before other system calls, which could replace the error code.
    FIsNew = GetLastError() != ERROR_ALREADY_EXISTS;
    if (Mapping) View.reset(MapViewOfFile(Mapping.get(), FILE_MAP_ALL_ACCESS, 0, 0, size));
    if (!View) {
        Close();
        return false;
    }
    FSize = size;
    return true;
}

void TSharedMemory::Close() {
    View.reset();
    Mapping.reset();
    FSize = 0;
}
