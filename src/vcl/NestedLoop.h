#pragma once
// The guard of every message loop that runs below one of the host's calls: a dialog, a menu, a drag, the system's own
// dialogs, and those that the host shows for us.
//
// Whatever such a loop hands on may make the host hide our window, load a project, or release the plug-in and unload
// it. The guard keeps this library loaded, and freed components' memory, until the loop has returned; and it knows how
// the loop is ended from outside. Whoever opens one asks afterwards what is still there (TWeakRef). UI thread only.
#include <functional>

#include "vcl/Components.h"

class TNestedLoop {
public:
    // What ends the loop as if the user had cancelled it; it returns later. Without it the loop can't be ended.
    explicit TNestedLoop(std::function<void()> cancel);
    TNestedLoop(const TNestedLoop&) = delete;
    TNestedLoop& operator=(const TNestedLoop&) = delete;
    ~TNestedLoop();

private:
    friend void EndNestedLoops(const TComponent& window);
    class TModuleUser {
    public:
        TModuleUser();
        ~TModuleUser();

    private:
        void* Module = nullptr;
    };
    bool IsOf(const TComponent& window) const;

    const TModuleUser Module;
    const TCallScope Scope;
    const TComponent* const Caller;  // whose handler has opened it, if any
    TNestedLoop* const Outer;
    std::function<void()> Cancel;
};

// Ends the loops that were opened from this component or one that it owns, and all that run inside them, innermost
// first. Where nobody knows who has opened a loop, it ends too.
void EndNestedLoops(const TComponent& window);
