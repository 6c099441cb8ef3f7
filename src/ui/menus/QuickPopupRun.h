#pragma once
// The message loop of an open popup menu. It has the keyboard and the mouse to itself and gives everything else its
// way, so that the menu, the dialog below it or the whole plug-in may go while it runs. UI thread only.
#include "ui/menus/QuickPopupMenu.h"
#include "vcl/NestedLoop.h"

class TQuickPopupRun {
public:
    TQuickPopupRun(TQuickPopupMenu* menu, TMenuItem* rootItems);
    TQuickPopupRun(const TQuickPopupRun&) = delete;
    TQuickPopupRun& operator=(const TQuickPopupRun&) = delete;
    ~TQuickPopupRun();

    void Run(int x, int y);
    void HandleKey(TMessage& key);  // a key message
    void ReactivateOwner();         // the window that was active when the menu opened
    TQuickPopupMenu* Menu() const { return FMenu; }

private:
    bool IsOpen() const { return FMenu && FMenu->Running(); }
    void Loop();
    void Handle(MSG& message);
    void Dispatch(MSG& message);
    void LayOutWhatChanged();

    void PressKey(TMessage& key);
    void MoveHot(int key);
    void GoLeft(TMessage& key);
    void GoRight(TMessage& key);
    void SelectByAccel(wchar_t character);
    void ShowHelp();

    struct TMouseInput;
    void HandleMouse(MSG& message);
    bool IsForScrollBar(const TMouseInput& input) const;
    void MoveMouse(const TMouseInput& input);
    void DragItem(const TMouseInput& input);
    void PressButton(const TMouseInput& input, TMouseButton button);
    void ReleaseButton(const TMouseInput& input, TMouseButton button, bool isDouble);
    void TurnWheel(const TMouseInput& input);
    void PassClickOn(const TMouseInput& input);

    const TWeakRef<TQuickPopupMenu> FMenu;
    const TNestedLoop Guard;
    TQuickPopupRun* const Outer;  // of a menu from one of whose handlers this one was opened
    HWND ActiveWindow, CaretWindow = nullptr;
    HHOOK MessageHook = nullptr, MouseHook = nullptr;
    TPoint LastMouse{INT32_MAX, 0};
    TPoint DragStart;  // of an item that can be dragged out
    bool IsDragPending = false;
    bool IsMouseDown = false;  // a button went down in the menu
};

void ReactivateMenuOwner();
TNewMenu* TrackingMenuBar();  // null when none is

void StartQuickPopupRun();  // start and stop of the unit
void StopQuickPopupRun();
