#pragma once
// The host's window around the plug-in's: it shows and hides it, follows its size and gives it a new one, and takes the
// keys that it has no use for.
#include <windows.h>

#include "support/PlugHost.h"
#include "vcl/Types.h"

class TDIB;

// A host's main window. It exists before any plug-in does; the THostWindow of a host that has one is this.
class TMainWindow {
public:
    TMainWindow();
    TMainWindow(const TMainWindow&) = delete;
    TMainWindow& operator=(const TMainWindow&) = delete;
    ~TMainWindow();
    const HWND Handle;
};

class THostWindow {
public:
    explicit THostWindow(TPlugHost& host);  // shows the plug-in
    THostWindow(const THostWindow&) = delete;
    THostWindow& operator=(const THostWindow&) = delete;
    ~THostWindow();

    void ShowPlug(bool show);
    TPoint PlugSize() const;                  // in pixels
    void SetPlugSize(int width, int height);  // at 96 pixels per inch; kept within the plug-in's limits
    TPoint PlugOrigin() const;                // on the screen
    void Snapshot(TDIB& dib);                 // as the host gets it from the plug-in; 32 bits, at least PlugSize

    void Run();  // until the user closes the window
    static void Pump(int milliseconds);

    std::vector<int> Keys;            // that the plug-in gave back
    std::vector<int> Releases;        // of keys, likewise
    std::function<void()> OnKey;      // at each of them; may end this object
    std::vector<int> SystemCommands;  // that the main window got: SC_CLOSE, SC_KEYMENU for the Alt key

private:
    friend class TMainWindow;
    static LRESULT CALLBACK Handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void SizeAround(int width, int height);  // the client area
    void FollowClientSize(int width, int height);

    TPlugHost& Host;
    std::unique_ptr<TMainWindow> OwnWindow;
    HWND Window = nullptr;
    bool IsClosed = false;
    double Scale = 1;
};
