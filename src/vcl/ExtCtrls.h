#pragma once
// A timer on the UI thread.
#include "vcl/Components.h"

class TTimer : public TComponent {
public:
    bool Enabled() const { return FEnabled; }
    void SetEnabled(bool enabled);
    int Interval() const { return FInterval; }  // milliseconds
    void SetInterval(int interval);
    TNotifyEvent OnTimer;
    void SetOnTimer(TNotifyEvent handler);  // together with Enabled this starts it
    void Shutdown() override;

private:
    void Update();
    uintptr_t Id = 0;
    int FInterval = 1000;
    bool FEnabled = true;
};
