#pragma once
// The window of a plug-in that runs in another process. It lies inside its user's window, or stands alone; then a panel
// with a button takes its place here.
#include "controls/buttons/SysBtn.h"
#include "hosting/BridgedPlugin.h"
#include "ui/WallpaperPanels.h"

class TDetachedPanel : public TWPControlForm {
public:
    TSysBtn* ShowEditorBtn = nullptr;
    void AfterCreation() override;
    void Build() override;
};

class TBridgedEditor : public TBaseAudioPluginEditor {
public:
    explicit TBridgedEditor(TBridgedPlugin& plugin) : TBaseAudioPluginEditor(plugin), Bridged(plugin) {}

    bool Open(TWinControl* control, HWND parentWindow, int x, int y, bool detached) override;
    void Close() override;
    void SetVisible(bool value) override;
    bool UpdateSize() override;
    HWND GetWindowHandle() override;
    void Idle() override { Bridged.Ask(prEditorIdle); }

private:
    void ToggleWindow(TObject*) { Bridged.Ask(prEditorToggle, 2); }

    TBridgedPlugin& Bridged;
    TOwned<TDetachedPanel> Panel;  // while detached
    TPoint LastPlace;              // of the detached window
};
