#pragma once
// The forms that dialogs and windows derive from.
//
//     TVectorForm        draws its frame itself; moved and sized by mouse, touch and its caption bar
//     TChildVectorForm   the same, for life inside another form
//     TWPForm            has its frame and background from a bitmap
//
//     void TEqualizerForm::Build() {
//         SetClientSize(310, 253);
//         NewCaption = Make<TNewCaption>(this, L"NewCaption", {0, 0, 310, 26});
//         ...
//     }
//     void TEqualizerForm::FormCreate(TObject*) { ApplyBorderPreset(5); }   // OnCreate
//
// A TVectorForm's frame lies in its client area: its padding keeps aligned controls out of it, and the others move
// along when the frame changes.
#include "ui/forms/CustomForms.h"

class TNewCaption;

// What forms with and without a vector frame have in common.
class TUnpaintedWPForm : public TCustomWPForm {
public:
    TNewCaption* CaptionBar = nullptr;  // sets and clears itself
    bool RightClickCancels = true;      // on the frame of a modal dialog

    int ShowModal() override;
    void SetFocus() override;
    void GetTabOrderList(std::vector<TWinControl*>& list) override;
    void DoShow() override;
    void DoHide() override;
    void Shutdown() override;
    void Dispatch(TMessage& message) override;
};
void StopRightClickHook();  // when the library goes

class TWPForm : public TUnpaintedWPForm {
public:
    TWPForm();
    TDIBmp* Bmp() const { return Tiler.Bitmap; }
    void SetBmp(TDIBmp* bitmap);  // not owned
    const TRect& Border() const { return Tiler.Border; }
    void SetBorder(const TRect& border);
    int FrameCount = 1;  // black lines around a frame without a bitmap

    void SetWindowBorder(const TRect& border) override;
    void Paint() override;
    void Dispatch(TMessage& message) override;

private:
    TWPTiler Tiler;
};

enum TVectorFormStyle { fsSober, fsFlat };  // fsSober: a faint light at the top

class TVectorForm : public TUnpaintedWPForm {
public:
    TVectorForm();
    TVectorFormStyle Style() const { return FStyle; }
    void SetStyle(TVectorFormStyle style);
    TNotifyEvent OnFocusFX;  // the look changes between active and inactive

    // 0 none, 1 a line, 2 thin, 3 dialogs; these keep their present size. 4 and 5 can be sized; 5 has a frame also
    // while maximized.
    void ApplyBorderPreset(int preset);

    // ---- Moving and sizing, also from children that hand on a press or a gesture: the coordinates are Control's.
    // The zone of the frame there: 0 moves the form, 1 to 8 are the edges and corners of WMSZ_LEFT ..., NoZone refuses.
    // GripZone is added in the bottom right corner.
    virtual int GetSizingZone(int x, int y);
    void BeginMoveSize(TControl* control, TShiftState shift, int x, int y, int zone);
    virtual void MoveSizeTo(TControl* control, TShiftState shift, int x, int y);
    void EndMoveSize();
    static constexpr int NoZone = -2, GripZone = 0x100;

    // ---- Look
    // The background as it is now, and its opacity: 256 without glass.
    void GetFrameColorAndWidth(TColor& color, int& alpha) const;
    TColor GetBackColor() override;
    void UpdateGlass(bool force);
    bool GlassExtended() const { return FGlassExtended; }
    float FocusLevel() const { return FFocusLevel; }  // 1 active, 0 inactive, and between

    // ---- For descendants
    void Init() override;
    void Shutdown() override;
    TRect GetClientRect() override { return {0, 0, Width(), Height()}; }
    TRect GetInnerRect() override;
    void UpdateFrame() override {}
    void SelectNCBorder(bool useNormal) override;
    void SetWindowBorder(const TRect& border) override;
    void SaveRestoreSize() override;
    void SetMaximized(bool value) override;
    void CreateParams(TCreateParams& params) override;
    void CreateHandle() override;
    void ChangeScale(int m, int d) override;
    void DoGesture(const TGestureEventInfo& info, bool& handled) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void Activate() override;
    void Deactivate() override;
    void Paint() override;
    void Dispatch(TMessage& message) override;

protected:
    virtual bool CanHaveGlass() const { return false; }

private:
    enum { msIdle = -2, msMoving = -1, msPending = 0 };  // from 1 on: the zone that is being sized

    void SetSizingCursor(int zone);
    bool HasSizableFrame() const { return IsSizable() && NCBorder() != TRect{}; }
    int LineWidth() const;
    int CaptionOverlap() const;

    void StartFocusAnim();
    void StartShowAnim();
    void SetMoveSizeActive(bool value);
    void FocusAnimTick();
    void NotifyFocusChange();
    void AnimateShowing();
    void InvalidateFrame();
    void UpdateFrameColors();
    void PaintFrame(TDIB& dib, const TRect& inner, TColor color);

    TPoint FrameOffsets[2];  // how far the caption bar reaches into the frame: normal, maximized
    TPoint ContentOrigin;    // where the children's area begins
    int MoveState = msIdle, SizingZone = 0;
    TPoint MoveOffset;  // of the mouse from the corner that follows it
    TVectorFormStyle FStyle = fsSober;
    bool MoveSizeActive = false, FGlassExtended = false;
    float FrameHighlight = 0, FFocusLevel = 1, ShowLevel = 1;
    int ShadeStep = 4;  // an inactive form is so much brighter
    TColor FrameHotColor = 0, FrameShowColor = 0;
};

class TChildVectorForm : public TVectorForm {
public:
    void Init() override;
    void DoEnter() override;
    void Dispatch(TMessage& message) override;
};
