#pragma once
// Calls into the host that can come in the midst of our work: how far it is, what has changed, where a file lies.
//
// We handle no messages while we work, but the host may below such a call, and it may call us. Whatever would change
// the sample or what belongs to it therefore asks IsReporting first: the mouse, fingers, timers and news wait, keys are
// dropped, commands are refused, and what the host opens is kept until later. UI thread only.
#include <vector>

#include "vcl/Windows.h"

class TReportScope {
public:
    TReportScope() { ++Depth; }
    TReportScope(const TReportScope&) = delete;
    TReportScope& operator=(const TReportScope&) = delete;
    ~TReportScope();

private:
    friend class TReportPause;
    friend bool IsReporting();
    static int Depth;
};
inline bool IsReporting() {
    return TReportScope::Depth > 0;
}

// A dialog that opens below such a call nevertheless, to tell of an error, has to be answered.
class TReportPause {
public:
    TReportPause() : Depth(TReportScope::Depth) { TReportScope::Depth = 0; }
    TReportPause(const TReportPause&) = delete;
    TReportPause& operator=(const TReportPause&) = delete;
    ~TReportPause() { TReportScope::Depth = Depth; }

private:
    const int Depth;
};

// For messages that a window gets from ourselves. True: it comes once more when the call has returned.
bool WaitsForReport(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// For all that a window gets. True: it isn't to handle this now.
// The mouse waits, in order, as in a host that handles no messages below our calls, and then goes where Windows would
// send it: to no window that has been closed or disabled meanwhile. Fingers wait too, and Escape, since it ends long
// work. Other keys are dropped: sent again, they would have lost their Ctrl. So are commands to a window's frame.
bool WithholdsInput(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Takes the mouse's messages that have waited out of the queue: for whoever posts one that belongs in front of them.
std::vector<MSG> TakePostedMouse();
