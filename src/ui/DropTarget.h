#pragma once
// Takes files that are dragged onto a window from other programs.
//
//     DropTarget.OnGetDropEffect = Bind<&TMyFrame::Judge>(this);  // may refuse: Effect = DROPEFFECT_NONE
//     DropTarget.OnDrop = Bind<&TMyFrame::TakeFiles>(this);
//     DropTarget.Register(Handle());  // each time the window is made
//     DropTarget.Unregister();        // at its WM_DESTROY: the host may destroy it
//
// The keys choose the effect: Shift moves, Ctrl copies, both link; without them files are copied where that is allowed.
// The source never removes files: whoever takes moved ones removes them himself, once he has their contents.
// UI thread only.
#include <vector>

#include "vcl/Controls.h"

class TDropFileTarget {
public:
    using TDropEvent = TMethod<void(TShiftState shift, TPoint point, DWORD& effect)>;  // in the window's coordinates

    TDropFileTarget() = default;
    TDropFileTarget(const TDropFileTarget&) = delete;
    TDropFileTarget& operator=(const TDropFileTarget&) = delete;
    ~TDropFileTarget() { Unregister(); }

    void Register(HWND window);
    void Unregister();

    TNotifyEvent OnEnter, OnLeave;  // the sender is null; OnLeave also runs when a drag is given up
    TDropEvent OnGetDropEffect, OnDrop;
    std::vector<String> Files;  // of the drag that is over the window
    DWORD Allowed = 0;          // the effects that its source allows

private:
    friend class TFileDropSink;
    class TFileDropSink* Sink = nullptr;
    HWND Window = nullptr;
};
