/*
 * Counts what the process holds by trying or walking everything that could be its own, which gives
 * a snapshot to compare with a later one. CountResources gathers handles, GDI objects, windows and
 * heap bytes in the order of the fields of TResources; CountThreads stands apart.
 */
#include "support/Resources.h"

#include <windows.h>

#include <tlhelp32.h>

#include <ostream>

static int CountHandles() {
    int count = 0;
    DWORD flags;
    for (intptr_t handle = 4; handle < 0x4000; handle += 4)  // the lowest free one is always taken
        count += GetHandleInformation(HANDLE(handle), &flags) != 0;
    return count;
}

static int CountGdiObjects() {
    int count = 0;
    for (intptr_t index = 1; index < 0x10000; ++index) count += GetObjectType(HGDIOBJ(index)) != 0;
    return count;
}

// Returns TRUE for windows of other processes too, as FALSE would end the enumeration early.
static BOOL CALLBACK CountWindow(HWND window, LPARAM count) {
    DWORD process = 0;
    GetWindowThreadProcessId(window, &process);
    if (process != GetCurrentProcessId()) return TRUE;
    ++*reinterpret_cast<int*>(count);
    return TRUE;
}

static int CountWindows() {
    int count = 0;
    EnumChildWindows(GetDesktopWindow(), CountWindow, LPARAM(&count));
    // Message-only windows are not children of the desktop, so they are looked up one after
    // another, each search starting behind the window found last.
    for (HWND window = nullptr; (window = FindWindowExW(HWND_MESSAGE, window, nullptr, nullptr));)
        CountWindow(window, LPARAM(&count));
    return count;
}

static size_t CountHeap() {
    size_t bytes = 0;
    HANDLE heaps[64];
    const DWORD count = GetProcessHeaps(64, heaps);
    // GetProcessHeaps returns the number of all heaps, even when there are more than the array can
    // take.
    for (DWORD i = 0; i < count && i < 64; ++i) {
        // A heap of this kind, which newer versions of Wine have, shows only the large blocks that it cuts small ones
        // from, and keeps them when they are empty.
        constexpr ULONG lowFragmentation = 2;
        // Stays 0 when the query fails, and then the heap is counted.
        ULONG kind = 0;
        HeapQueryInformation(heaps[i], HeapCompatibilityInformation, &kind, sizeof kind, nullptr);
        if (kind == lowFragmentation) continue;
        PROCESS_HEAP_ENTRY entry{};
        HeapLock(heaps[i]);
        while (HeapWalk(heaps[i], &entry))
            if (entry.wFlags & PROCESS_HEAP_ENTRY_BUSY) bytes += entry.cbData;
        HeapUnlock(heaps[i]);
    }
    return bytes;
}

TResources CountResources() {
    return {CountHandles(), CountGdiObjects(), CountWindows(), CountHeap()};
}

int CountThreads() {
    const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPTHREAD, 0);
    THREADENTRY32 entry{};
    entry.dwSize = sizeof entry;
    int count = 0;
    // The snapshot holds the threads of all processes, whatever process id it was asked for.
    for (BOOL more = Thread32First(snapshot, &entry); more; more = Thread32Next(snapshot, &entry))
        count += entry.th32OwnerProcessID == GetCurrentProcessId();
    CloseHandle(snapshot);
    return count;
}

std::ostream& operator<<(std::ostream& stream, const TResources& r) {
    return stream << r.Handles << " handles, " << r.GdiObjects << " GDI objects, " << r.Windows << " windows, "
                  << r.HeapBytes << " bytes";
}
