#pragma once
// The window of a hosted plug-in inside a window of its user. Sizes are in pixels. UI thread.
#include "vcl/Controls.h"

class TBaseAudioPlugin;

struct TEditorSizeLimits {
    int MinWidth = 0, MinHeight = 0, MaxWidth = INT32_MAX, MaxHeight = INT32_MAX;
};

class TBaseAudioPluginEditor : public TObject {
public:
    explicit TBaseAudioPluginEditor(TBaseAudioPlugin& plugin) : Plugin(plugin) {}

    // Control is what the window belongs to on our side, if anything. Detached: in a window of its own, where the
    // plug-in can do that. False when it didn't open.
    virtual bool Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached);
    virtual void Close();
    virtual void SetVisible(bool value) { Visible = value; }
    virtual void MoveTo(int x, int y);
    virtual void SetBounds(int x, int y, int& width, int& height);  // gives back the size that it took
    virtual bool UpdateSize() { return IsOpen; }                    // asks the plug-in for the size that it has now
    virtual HWND GetWindowHandle() { return nullptr; }
    virtual TEditorSizeLimits GetSizeLimits() { return {}; }
    virtual void Idle() {}

    TBaseAudioPlugin& Plugin;
    int X = 0, Y = 0, Width = 0, Height = 0;
    bool IsOpen = false;
    bool Visible = true;
    bool IdleWithAllOnly = true;  // Idle only when all editors are told to
    HWND ParentWindow = nullptr;
};
