#pragma once
// Disks that fail, without having one: while these live, files of the program and of the C library go through them.
// For test programs that link the hosting library.
#include <atomic>

#include "hosting/DllHooks.h"

// Room: how many bytes can still be written, to all files together. Deleting a file doesn't give any back.
class TFullDisk {
public:
    explicit TFullDisk(int64_t room) {
        Room = room;
        Program.Hook(reinterpret_cast<void*>(Write));
        CLibrary.Hook(reinterpret_cast<void*>(Write));
        Space.Hook(reinterpret_cast<void*>(FreeSpace));
    }

private:
    static BOOL WINAPI Write(HANDLE file, const void* data, DWORD count, DWORD* done, OVERLAPPED* overlapped) {
        const bool isReport = file == GetStdHandle(STD_OUTPUT_HANDLE) || file == GetStdHandle(STD_ERROR_HANDLE);
        if (isReport || GetFileType(file) != FILE_TYPE_DISK) return RealWrite(file, data, count, done, overlapped);
        if (int64_t(count) > Room) {
            if (done) *done = 0;
            SetLastError(ERROR_DISK_FULL);
            return FALSE;
        }
        Room -= count;
        return RealWrite(file, data, count, done, overlapped);
    }
    static BOOL WINAPI FreeSpace(const wchar_t*, ULARGE_INTEGER* available, ULARGE_INTEGER*, ULARGE_INTEGER*) {
        available->QuadPart = uint64_t(Room);
        return TRUE;
    }
    static inline int64_t Room = 0;
    static inline const auto RealWrite =  // the hooks leave no other way to it
        reinterpret_cast<decltype(&Write)>(
            reinterpret_cast<void*>(GetProcAddress(GetModuleHandleW(L"kernel32.dll"), "WriteFile")));
    TApiHook Program{"kernel32.dll", "WriteFile", nullptr};
    TApiHook CLibrary{"kernel32.dll", "WriteFile", GetModuleHandleW(L"msvcrt.dll")};
    TApiHook Space{"kernel32.dll", "GetDiskFreeSpaceExW", nullptr};
};

// The hooks below leave no other way to it.
inline const auto RealReadFile = reinterpret_cast<decltype(&ReadFile)>(
    reinterpret_cast<void*>(GetProcAddress(GetModuleHandleW(L"kernel32.dll"), "ReadFile")));

// Readable: how many bytes can still be read, from all files together.
class TBrokenDisk {
public:
    explicit TBrokenDisk(int64_t readable = 0) {
        Left = readable;
        Program.Hook(reinterpret_cast<void*>(Read));
    }

private:
    static BOOL WINAPI Read(HANDLE file, void* data, DWORD count, DWORD* done, OVERLAPPED* overlapped) {
        Left -= count;
        if (Left >= 0) return RealReadFile(file, data, count, done, overlapped);
        if (done) *done = 0;
        SetLastError(ERROR_CRC);
        return FALSE;
    }
    static inline std::atomic<int64_t> Left = 0;
    TApiHook Program{"kernel32.dll", "ReadFile", nullptr};
};

// Counts the reads from all files.
class TReadCounter {
public:
    TReadCounter() {
        Count = 0;
        Program.Hook(reinterpret_cast<void*>(Read));
        CLibrary.Hook(reinterpret_cast<void*>(Read));
    }
    static inline std::atomic<int> Count = 0;

private:
    static BOOL WINAPI Read(HANDLE file, void* data, DWORD count, DWORD* done, OVERLAPPED* overlapped) {
        ++Count;
        return RealReadFile(file, data, count, done, overlapped);
    }
    TApiHook Program{"kernel32.dll", "ReadFile", nullptr};
    TApiHook CLibrary{"kernel32.dll", "ReadFile", GetModuleHandleW(L"msvcrt.dll")};
};
