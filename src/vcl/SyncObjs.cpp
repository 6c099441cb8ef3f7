#include "vcl/SyncObjs.h"

#include <process.h>
#include <windows.h>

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

TEvent::TEvent(bool manualReset, bool initialState)
    : Handle(CreateEventW(nullptr, manualReset, initialState, nullptr)) {
    if (!Handle) throw EOSError(GetLastError());
}
TEvent::~TEvent() {
    CloseHandle(Handle);
}
void TEvent::SetEvent() {
    ::SetEvent(Handle);
}
void TEvent::ResetEvent() {
    ::ResetEvent(Handle);
}
bool TEvent::WaitFor(uint32_t milliseconds) {
    return WaitForSingleObject(Handle, milliseconds) == WAIT_OBJECT_0;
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
    const uintptr_t handle = _beginthreadex(nullptr, 0, Run, this, CREATE_SUSPENDED, nullptr);
    if (!handle) throw EOSError(ERROR_NOT_ENOUGH_MEMORY);
    FHandle = reinterpret_cast<void*>(handle);
    SetThreadPriority(FHandle, Priority);
    ResumeThread(FHandle);
}

bool TThread::IsRunning() const {
    return FHandle && WaitForSingleObject(FHandle, 0) == WAIT_TIMEOUT;
}

void TThread::WaitFor() {
    if (FHandle) WaitForSingleObject(FHandle, INFINITE);
}

void TThread::Stop() {
    Terminate();
    TerminatedSet();
    WaitFor();
}

TThread::~TThread() {
    WaitFor();
    if (FHandle) CloseHandle(FHandle);
}
