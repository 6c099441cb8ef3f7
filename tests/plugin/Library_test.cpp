// The built DLL as a host sees it.
#include <gtest/gtest.h>
#include <windows.h>

#include <tlhelp32.h>

#include "core/FileTools.h"

// A host that answers nothing. It only needs as many operations as the real one.
struct TSilentHost {
    virtual intptr_t Call1() { return 0; }
    virtual intptr_t Call2() { return 0; }
    virtual intptr_t Call3() { return 0; }
    virtual intptr_t Call4() { return 0; }
    virtual intptr_t Call5() { return 0; }
    virtual intptr_t Call6() { return 0; }
    virtual intptr_t Call7() { return 0; }
    virtual intptr_t Call8() { return 0; }
    virtual intptr_t Call9() { return 0; }
    intptr_t Reserved = 0, Window = 0;
};

struct TInstance {
    virtual void ReleasePlug() = 0;  // the first operation of the table

protected:
    ~TInstance() = default;
};

static void LoadUseAndUnload() {
    const HMODULE module = LoadLibraryW(L"Halvorin_x64.dll");
    ASSERT_NE(module, nullptr);
    using TCreate = TInstance* (*)(TSilentHost*, int64_t);
    const auto create =
        reinterpret_cast<TCreate>(reinterpret_cast<void*>(GetProcAddress(module, "CreatePlugInstance")));
    ASSERT_NE(create, nullptr);
    TSilentHost host;
    if (TInstance* instance = create(&host, 1)) instance->ReleasePlug();
    EXPECT_TRUE(FreeLibrary(module));
    EXPECT_EQ(GetModuleHandleW(L"Halvorin_x64.dll"), nullptr);
}

static int CountThreads() {
    const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPTHREAD, 0);
    THREADENTRY32 thread = {};
    thread.dwSize = sizeof thread;
    int count = 0;
    for (BOOL more = Thread32First(snapshot, &thread); more; more = Thread32Next(snapshot, &thread))
        count += thread.th32OwnerProcessID == GetCurrentProcessId();
    CloseHandle(snapshot);
    return count;
}

// The system gives out the lowest handle that is free: leaked ones push it up.
static intptr_t NextHandle() {
    const HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    CloseHandle(event);
    return reinterpret_cast<intptr_t>(event) / 4;
}

TEST(Library, LeavesNothingBehindWhenItIsUnloaded) {
    for (int i = 0; i < 3; ++i) LoadUseAndUnload();  // what Windows itself keeps after the first use
    const int threads = CountThreads();
    const intptr_t handle = NextHandle();
    for (int i = 0; i < 100; ++i) LoadUseAndUnload();
    EXPECT_EQ(CountThreads(), threads);
    EXPECT_LT(NextHandle(), handle + 10);
}

// The names of the libraries that a DLL can't be loaded without.
static std::vector<String> ImportsOf(const wchar_t* name) {
    const HMODULE module = LoadLibraryExW(name, nullptr, DONT_RESOLVE_DLL_REFERENCES);
    EXPECT_NE(module, nullptr) << StringToUtf8(name);
    const auto* base = reinterpret_cast<const uint8_t*>(module);
    const auto* headers =
        reinterpret_cast<const IMAGE_NT_HEADERS*>(base + reinterpret_cast<const IMAGE_DOS_HEADER*>(base)->e_lfanew);
    const auto& directory = headers->OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_IMPORT];
    std::vector<String> names;
    for (auto* import = reinterpret_cast<const IMAGE_IMPORT_DESCRIPTOR*>(base + directory.VirtualAddress); import->Name;
         ++import)
        names.push_back(Utf8ToString(reinterpret_cast<const char*>(base + import->Name)));
    FreeLibrary(module);
    return names;
}

TEST(Library, NeedsNothingButWindows) {
    for (const wchar_t* dll : {L"Halvorin_x64.dll", L"Kelvara_x64.dll", L"Pellwick_x64.dll", L"LAMEEnc_x64.dll",
                               L"WavpackDLL_x64.dll", L"REX Shared Library_x64.dll"})
        for (const String& name : ImportsOf(dll))
            EXPECT_TRUE(FileExists(GetSpecialFolder(0x25) + name)) << StringToUtf8(dll + (L" needs " + name));
}
