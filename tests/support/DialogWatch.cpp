#include "support/DialogWatch.h"

#include <gtest/gtest.h>
#include <windows.h>

#include <cstdio>
#include <functional>

#include "support/RealInput.h"
#include "vcl/SysUtils.h"

constexpr int DialogLimit = 60, TestLimit = 300;  // seconds

static bool IsIn(HANDLE job, HWND window) {
    DWORD id = 0;
    GetWindowThreadProcessId(window, &id);
    const HANDLE process = OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, id);
    BOOL result = FALSE;
    if (process) IsProcessInJob(process, job, &result);
    CloseHandle(process);
    return result;
}

static void ForEachWindow(HANDLE job, const std::function<void(HWND)>& act) {
    const std::function<void(HWND)> actOnOurs = [&](HWND window) {
        if (IsWindowVisible(window) && IsIn(job, window)) act(window);
    };
    EnumWindows(
        [](HWND window, LPARAM act) -> BOOL {
            (*reinterpret_cast<const std::function<void(HWND)>*>(act))(window);
            return TRUE;
        },
        LPARAM(&actOnOurs));
}

static bool IsDialog(HWND window) {
    wchar_t name[16] = {};
    GetClassNameW(window, name, 16);
    const HWND owner = GetWindow(window, GW_OWNER);
    return String(name) == L"#32770" || (owner && !IsWindowEnabled(owner));
}

static BOOL CALLBACK PrintText(HWND window, LPARAM) {
    wchar_t text[2000] = {};
    DWORD_PTR length;
    SendMessageTimeoutW(window, WM_GETTEXT, 2000, LPARAM(text), SMTO_ABORTIFHUNG, 1000, &length);
    if (*text) std::fprintf(stderr, "    %s\n", StringToUtf8(text).c_str());
    return TRUE;
}

TDialogWatch::TDialogWatch()
    : Processes(CreateJobObjectW(nullptr, nullptr)), Ending(CreateEventW(nullptr, TRUE, FALSE, nullptr)) {
    AssignProcessToJobObject(Processes, GetCurrentProcess());
    Thread = std::thread([this] { Run(); });
}

TDialogWatch::~TDialogWatch() {
    SetEvent(Ending);
    Thread.join();
    CloseHandle(Ending);
    CloseHandle(Processes);
}

void TDialogWatch::Run() const {
    const testing::TestInfo* test = nullptr;
    for (int seconds = 0, withDialog = 0; WaitForSingleObject(Ending, 1000) == WAIT_TIMEOUT;) {
        const testing::TestInfo* const now = testing::UnitTest::GetInstance()->current_test_info();
        if (now != test) seconds = withDialog = 0;
        test = now;
        bool isOpen = false;
        ForEachWindow(Processes, [&](HWND window) { isOpen |= IsDialog(window); });
        ++seconds;
        withDialog += isOpen;  // one may follow the other
        if (!test || (withDialog < DialogLimit && seconds < TestLimit)) continue;
        std::fprintf(stderr, "\n%s.%s hangs. Its windows say:\n", test->test_suite_name(), test->name());
        ForEachWindow(Processes, [](HWND window) {
            PrintText(window, 0);
            EnumChildWindows(window, PrintText, 0);
        });
        SaveScreenshot(L"hanging.png");
        std::fprintf(stderr, "They are seen in %s\n", StringToUtf8(ExpandFileName(L"hanging.png")).c_str());
        std::fflush(stderr);
        TerminateProcess(GetCurrentProcess(), 135);
    }
}
