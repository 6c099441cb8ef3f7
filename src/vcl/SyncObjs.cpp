/*
 * Builds a lock, an event and a thread on Windows' own objects. TEvent guards IsSet with Lock and
 * sleeps on Waiting until it is set. TThread runs Execute on a thread of its own and keeps the
 * handle until its destructor, which waits for the end first.
 */
#include "vcl/SyncObjs.h"

#include <process.h>
#include <windows.h>

// The structure lives in the bytes of Section; 40 is its size on 64-bit Windows.
static_assert(sizeof(CRITICAL_SECTION) == 40);

static CRITICAL_SECTION* Native(unsigned char* section) {
    return reinterpret_cast<CRITICAL_SECTION*>(section);
}

TCriticalSection::TCriticalSection() {
    InitializeCriticalSection(Native(Section));
}
TCriticalSection::~TCriticalSection() {
    DeleteCriticalSection(Native(Section));
}
void TCriticalSection::Enter() {
    EnterCriticalSection(Native(Section));
}
bool TCriticalSection::TryEnter() {
    return TryEnterCriticalSection(Native(Section));
}
void TCriticalSection::Leave() {
    LeaveCriticalSection(Native(Section));
}

static_assert(sizeof(SRWLOCK) == sizeof(void*) && sizeof(CONDITION_VARIABLE) == sizeof(void*));

TEvent::TEvent(bool manualReset, bool initialState) : ManualReset(manualReset), IsSet(initialState) {}
void TEvent::SetEvent() {
    // The waiting side may delete the event as soon as it gets the lock: nothing is touched after that.
    AcquireSRWLockExclusive(reinterpret_cast<SRWLOCK*>(&Lock));
    IsSet = true;
    WakeAllConditionVariable(reinterpret_cast<CONDITION_VARIABLE*>(&Waiting));
    ReleaseSRWLockExclusive(reinterpret_cast<SRWLOCK*>(&Lock));
}
bool TEvent::WaitFor(uint32_t milliseconds) {
    const uint64_t start = GetTickCount64();
    AcquireSRWLockExclusive(reinterpret_cast<SRWLOCK*>(&Lock));
    while (!IsSet) {
        // Zero keeps an endless wait at INFINITE. Otherwise only the rest is slept: woken after 30
        // of 100 ms with nothing set, it sleeps 70 more.
        const uint64_t passed = milliseconds == INFINITE ? 0 : GetTickCount64() - start;
        if (passed > milliseconds ||
            !SleepConditionVariableSRW(reinterpret_cast<CONDITION_VARIABLE*>(&Waiting),
                                       reinterpret_cast<SRWLOCK*>(&Lock), DWORD(milliseconds - passed), 0))
            break;
    }
    const bool result = IsSet;
    // Setting wakes all waiters, but the first to get the lock takes the signal and the others
    // sleep on.
    if (!ManualReset) IsSet = false;
    ReleaseSRWLockExclusive(reinterpret_cast<SRWLOCK*>(&Lock));
    return result;
}

unsigned __stdcall TThread::Run(void* self) {
    try {
        static_cast<TThread*>(self)->Execute();
    } catch (const std::exception& error) {
        OutputDebugStringA(error.what());
    }
    return 0;
}

void TThread::Start() {
    if (FHandle) return;
    // Suspended, so that FHandle and the priority are set before Execute begins.
    const uintptr_t handle = _beginthreadex(nullptr, 0, Run, this, CREATE_SUSPENDED, nullptr);
    if (!handle) throw EOSError(ERROR_NOT_ENOUGH_MEMORY);
    FHandle = reinterpret_cast<void*>(handle);
    SetThreadPriority(FHandle, Priority);
    ResumeThread(FHandle);
}

void TThread::WaitFor() {
    if (FHandle) WaitForSingleObject(FHandle, INFINITE);
}

void TThread::Stop() {
    Terminate();
    // Has to come before the wait, which lasts until Execute returns.
    TerminatedSet();
    WaitFor();
}

TThread::~TThread() {
    // Derived members are already destroyed here, so a thread that uses them has to be stopped
    // earlier.
    WaitFor();
    if (FHandle) CloseHandle(FHandle);
}
