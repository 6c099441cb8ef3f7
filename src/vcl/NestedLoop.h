#pragma once
// Every message loop that we run below one of the host's calls: a dialog, a menu, a drag, the system's own dialogs.
//
// Whatever such a loop hands on may make the host hide our window, load a project, or release the plug-in. This knows
// how the loop is ended then. Whoever opens one asks afterwards what is still there (TWeakRef). UI thread only.
#include <functional>

#include "vcl/Components.h"
#include "vcl/HeldKeys.h"
#include "vcl/HostReport.h"

class TNestedLoop {
public:
    // What ends the loop as if the user had cancelled it; it returns later.
    explicit TNestedLoop(std::function<void()> cancel);
    TNestedLoop(const TNestedLoop&) = delete;
    TNestedLoop& operator=(const TNestedLoop&) = delete;
    ~TNestedLoop();

private:
    friend bool HasNestedLoop(const TComponent& window);
    friend void EndNestedLoops(const TComponent& window);
    bool IsOf(const TComponent& window) const;

    const TCallScope Scope;
    const TReportPause Pause;
    const TKeyScope Keys;
    const TComponent* const Caller;  // whose handler has opened it, if any
    TNestedLoop* const Outer;
    std::function<void()> Cancel;
};

// Whether one runs that was opened from this component or one that it owns. Where nobody knows who has opened a loop,
// it counts too.
bool HasNestedLoop(const TComponent& window);
// Ends these loops and all that run inside them, innermost first.
void EndNestedLoops(const TComponent& window);
