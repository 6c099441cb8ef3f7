#pragma once
// A timer on the UI thread: runs while it is enabled and has a handler.
#include "vcl/Components.h"

class TTimer : public TComponent {
public:
    bool Enabled() const { return FEnabled; }
    void SetEnabled(bool enabled);
    int Interval() const { return FInterval; }  // milliseconds
    void SetInterval(int interval);
    const TNotifyEvent& OnTimer() const { return FOnTimer; }
    void SetOnTimer(TNotifyEvent handler);
    void Shutdown() override;
    uintptr_t Id = 0;  // Windows' number for it while it runs

private:
    void Update();
    TNotifyEvent FOnTimer;
    int FInterval = 1000;
    bool FEnabled = true;
};
