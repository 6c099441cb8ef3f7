#pragma once
// The editor of a hosted VST 3 plug-in: the plug-in's view in a panel inside the host's window. Either side may change
// the size. UI thread.
#include "hosting/AudioPluginEditor.h"
#include "hosting/vst3/api/Controller.h"
#include "hosting/vst3/VST3Calls.h"
#include "hosting/vst3/VST3Object.h"
#include "ui/WallpaperPanels.h"

class TVST3Editor;
class TVST3Plugin;

// Where the view asks for another size.
class TVST3EditorFrame final : public TVST3Object<vst3::IPlugFrame> {
public:
    explicit TVST3EditorFrame(TVST3Editor& editor) : Editor(&editor) {}
    void Detach() { Editor = nullptr; }
    vst3::TResult resizeView(vst3::IPlugView* view, vst3::ViewRect* size) override;

private:
    TVST3Editor* Editor;
};

class TVST3Panel final : public TWPControl {};

class TVST3Editor final : public TBaseAudioPluginEditor {
public:
    explicit TVST3Editor(TVST3Plugin& plugin);
    ~TVST3Editor() override;

    bool Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached) override;
    void Close() override;
    void SetVisible(bool value) override;
    void MoveTo(int x, int y) override;
    void SetBounds(int x, int y, int& width, int& height) override;
    bool UpdateSize() override;
    HWND GetWindowHandle() override;

    bool IsUsable() const { return Usable; }
    bool HasView() const { return bool(View); }
    bool IsResizable() const { return Resizable; }  // by the user
    bool SendKey(bool down, int key, int flags);    // flags: 1 shift, 2 alt, 4 control. True when the view took it
    bool SendWheel(float distance);
    void ResizeByView(const vst3::ViewRect& size);
    void DropView();

private:
    void CreateAndInitView();
    void ApplyContentScale();
    void CreatePanel(HWND parentWindow);
    void PlacePanel();
    void PanelResized(TObject*);

    TVST3Plugin& VST3Plugin;
    TPluginRef<vst3::IPlugView> View;
    const THostRef<TVST3EditorFrame> Frame = NewHostObject<TVST3EditorFrame>(*this);
    int Resizing = 0;  // above 0 while the panel's size changes by us
    int Nested = 0;    // sizes that the view got inside each other
    TWeakRef<TVST3Panel> Panel;
    bool Usable = true, Resizable = false;
};
