// The entry of every test program. A crash ends it at once with code 134 and the address, instead of a page of Wine's
// own report.
#include <gtest/gtest.h>
#include <windows.h>

#include <cstdio>

#include "core/Units.h"
#include "support/DialogWatch.h"

static LONG WINAPI ReportCrash(EXCEPTION_POINTERS* info) {
    const EXCEPTION_RECORD& record = *info->ExceptionRecord;
    std::fprintf(stderr, "CRASH: exception %08lx at %p (module at %p)\n", record.ExceptionCode, record.ExceptionAddress,
                 static_cast<void*>(GetModuleHandleW(nullptr)));
    std::fflush(stderr);
    TerminateProcess(GetCurrentProcess(), 134);
    return EXCEPTION_EXECUTE_HANDLER;
}

int main(int argc, char** argv) {
    SetUnhandledExceptionFilter(ReportCrash);
    SetErrorMode(SEM_FAILCRITICALERRORS | SEM_NOGPFAULTERRORBOX);
    SetProcessDPIAware();
    // What ctest starts is one of several runs that share the tests out. Whoever starts the program with arguments
    // means this one: some tests do.
    if (argc > 1)
        for (const char* const clear : {"GTEST_TOTAL_SHARDS=", "GTEST_SHARD_INDEX="}) _putenv(clear);
    testing::InitGoogleTest(&argc, argv);
    const TDialogWatch watch;
    const TUnitsUser units({CoreUnits()});
    return RUN_ALL_TESTS();
}
