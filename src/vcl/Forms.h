#pragma once
// TForm: a window of the application, or a part of another one when it has a parent.
//
// Describe its controls in Build (Building.h). Whoever shows a dialog:
//     const TOwned<TNameForm> form(Create<TNameForm>(nullptr));
//     if (form->ShowModal() == mrOk) ...
#include "vcl/Application.h"
#include "vcl/WinControls.h"

enum class TFormBorderStyle { None, Single, Sizeable, Dialog, ToolWindow, SizeToolWin };
enum TBorderIcon { biSystemMenu, biMinimize, biMaximize, biHelp };
using TBorderIcons = TSet<TBorderIcon>;
enum TFormStyle { fsNormal, fsStayOnTop };
enum TPosition { poDesigned, poDefault, poScreenCenter, poMainFormCenter, poOwnerFormCenter };
enum TWindowState { wsNormal, wsMinimized, wsMaximized };
enum TCloseAction { caNone, caHide, caFree, caMinimize };
using TCloseEvent = TMethod<void(TObject* sender, TCloseAction& action)>;
using TCloseQueryEvent = TMethod<void(TObject* sender, bool& canClose)>;

enum TModalResult : int { mrNone, mrOk, mrCancel, mrAbort, mrRetry, mrIgnore, mrYes, mrNo };  // as of a message box

// The part of a window that the desktop composition makes its glass frame of.
struct TGlassFrame {
    bool Enabled = false, SheetOfGlass = false;
    int Left = 0, Top = 0, Right = 0, Bottom = 0;
    bool operator==(const TGlassFrame&) const = default;
};

class TForm : public TWinControl {
public:
    // ---- Showing and closing
    virtual int ShowModal();  // returns ModalResult once something has set that
    int ModalResult = mrNone;
    bool IsModal() const { return FModal; }
    virtual void CancelModal() { ModalResult = mrCancel; }  // when what it was opened from goes or changes
    void Close();                                           // asks OnCloseQuery, then does what OnClose says (hides)
    virtual bool CloseQuery();
    void Release();  // Free as soon as no handler of the form runs any more
    bool Active() const { return FActive; }

    // ---- Frame and state
    TFormBorderStyle BorderStyle() const { return FBorderStyle; }
    void SetBorderStyle(TFormBorderStyle style);
    TFormStyle FormStyle() const { return FFormStyle; }
    void SetFormStyle(TFormStyle style);
    TWindowState WindowState() const { return FWindowState; }
    void SetWindowState(TWindowState state);
    const TGlassFrame& GlassFrame() const { return FGlassFrame; }
    void SetGlassFrame(const TGlassFrame& frame);
    virtual void UpdateGlassFrame();
    bool GlassExtended() const;  // the composition really does it
    TBorderIcons BorderIcons{biSystemMenu, biMinimize, biMaximize};
    TPosition Position = poDefault;
    int PixelsPerInch = 96;
    bool ScreenSnap = false;  // whether the form takes part in snapping, and from how far: descendants do it
    int SnapBuffer = 10;
    HICON Icon = nullptr;

    // ---- Focus
    bool FocusesFirst = true;  // the first of its controls, when nobody has chosen one
    TWinControl* ActiveControl() const { return FActiveControl; }
    void SetActiveControl(TWinControl* control);  // has the focus, or will when the form is active
    void FocusControl(TWinControl* control);      // the form is activated, too
    void DefocusControl(TWinControl* control, bool removing);
    virtual bool SetFocusedControl(TWinControl* control);  // what SetFocus and clicks run
    bool KeyPreview = false;                               // the form's key events come first

    TNotifyEvent OnCreate, OnDestroy, OnShow, OnHide, OnActivate, OnDeactivate, OnPaint;
    TCloseEvent OnClose;
    TCloseQueryEvent OnCloseQuery;

    TCanvas& Canvas() { return *FCanvas; }

    // ---- For descendants
    void Init() override;
    void AfterCreation() override;  // Build, Loaded and OnCreate
    void Shutdown() override;
    void CreateParams(TCreateParams& params) override;
    void CreateWnd() override;
    void Dispatch(TMessage& message) override;
    void Paint() override;
    void PaintWindow(HDC dc) override;
    void SetFocus() override;
    void SetClientSize(int width, int height) override;
    bool NeedsParent() const override { return false; }
    virtual int ShowCommand();  // how the window appears: SW_...
    void MouseWheelHandler(TMessage& message) override;
    virtual void Activate();
    virtual void Deactivate();
    virtual void DoShow();
    virtual void DoHide();
    virtual void DoClose(TCloseAction& action);

protected:
    bool FActive = false;

private:
    void ShowingChanged();
    void PlaceInitially();
    void SetActive(bool active);
    void SetWindowFocus();
    HWND OwnerWindow();

    TWeakRef<TWinControl> FActiveControl, FFocusedControl;
    TGlassFrame FGlassFrame;
    TFormBorderStyle FBorderStyle = TFormBorderStyle::Sizeable;
    TFormStyle FFormStyle = fsNormal;
    TWindowState FWindowState = wsNormal;
    bool FModal = false, FPlaced = false;
};
using TCustomForm = TForm;

// A component that only holds others, such as menus that several windows share. Describe them in Build.
class TDataModule : public TComponent {
public:
    TNotifyEvent OnCreate, OnDestroy;
    void AfterCreation() override;
    void Shutdown() override;
};

TForm* GetParentForm(TControl* control, bool topForm = true);  // the outermost or the nearest; a form's own is itself
