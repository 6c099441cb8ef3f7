#include "vcl/ExtCtrls.h"

#include <algorithm>

#include "vcl/Application.h"
#include "vcl/HostReport.h"

static std::vector<TTimer*> running;

static void CALLBACK Tick(HWND, UINT, UINT_PTR id, DWORD) {
    const auto timer = std::find_if(running.begin(), running.end(), [&](TTimer* t) { return t->Id == id; });
    if (timer == running.end()) return;  // stopped with this message on its way
    if (IsReporting()) return;           // the next one comes
    TTimer* const sender = *timer;
    const TCallScope scope(sender);
    try {
        sender->OnTimer()(sender);
    } catch (...) {
        Application->HandleException(sender);
    }
}

void TTimer::Update() {
    if (Id) {
        KillTimer(nullptr, Id);
        Id = 0;
        std::erase(running, this);
    }
    if (!FEnabled || !FOnTimer || FInterval <= 0 || IsDestroying()) return;
    Id = ::SetTimer(nullptr, 0, UINT(FInterval), Tick);
    if (!Id) throw EOSError(GetLastError());
    running.push_back(this);
}

void TTimer::SetEnabled(bool enabled) {
    if (enabled == FEnabled) return;
    FEnabled = enabled;
    Update();
}

void TTimer::SetInterval(int interval) {
    if (interval == FInterval) return;
    FInterval = interval;
    Update();
}

void TTimer::SetOnTimer(TNotifyEvent handler) {
    FOnTimer = handler;
    Update();
}

void TTimer::Shutdown() {
    FEnabled = false;
    Update();
    TComponent::Shutdown();
}
