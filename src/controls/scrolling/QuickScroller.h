#pragma once
// TQuickScroller, the scroll bar: a handle in a track, with or without arrows at the ends.
//
// With nbCanSelect the handle is a selection in a larger range, the view of an editor: dragging its edges changes its
// length, dragging with the right or middle button pans and zooms. ScrollRange.h tells about the values.
//
//     auto* bar = Make<TQuickScroller>(this, L"TimeScroller", {0, 200, 500, 17});
//     bar->SetOptions({nbCanSelect, nbSlideKnob});
//     bar->SetSmoothingTime(-300);                       // position and length glide
//     bar->SetLimits(0, length, shortest);
//     bar->SetSelRange(0, length, false);
//     bar->OnChange = Bind<&TMyFrame::BarChange>(this);  // shows GetShownPosition() and GetShownSelLength()
//
// OnChange tells that what is shown has changed, during smoothing once per frame; OnRelease that the user let go.
#include <cmath>

#include "controls/buttons/QuickBtn.h"
#include "controls/QuickBorderedControl.h"
#include "controls/scrolling/ScrollRange.h"
#include "dsp/DSP_Smoothing.h"
#include "ui/forms/SaveToReg.h"

enum TNumBarOption {
    nbInteger,
    nbCanSelect,
    nbEndless,      // beyond Max comes Min, but not while dragging
    nbPages,        // shows a cell for each page
    nbSnapToPage,   // rests at whole pages
    nbElastic,      // can be pulled beyond the range in which the handle moves, and comes back
    nbAutoElastic,  // SetLimits adds the room for that
    nbHideArrows,
    nbArrowsOnly,
    nbShowNumber,  // on the handle
    nbNoGrip,
    nbNotPressed,     // the handle doesn't look pressed
    nbSlideKnob,      // a press on the handle keeps its place below the pointer; else it gets centred there
    nbSlideKnobOnly,  // the same for a press on the track
    nbUpdateOnChange,
    nbSnapKnobWidth,  // a handle of whole grip lines
    nb1To1KnobWidth,  // the handle moves one pixel for each step
    nbPaint_Arrows,   // these three: OnPaintKnob paints it
    nbPaint_Handle,   //
    nbPaint_Background,
    nbIncrementalScroll,  // a press on the track steps instead of jumping there
    nbReversed,           // the mouse drags the content, not the handle
};
using TNumBarOptions = TSet<TNumBarOption>;

enum TQuickScrollerStyle {
    ssDefault,
    ssSimple,
    ssSimpleOpaque,
    ssSimpleTransparent,
    ssSober,
    ssSoberOpaque,
    ssArrowEnds,
    ssRoundedEnds
};

// What to do besides moving.
enum TScrollToFlags : int {
    stSmooth = 1,     // glides, if there is a smoothing time
    stFling = 2,      // part of a drag that may end in a fling
    stByInertia = 4,  // doesn't end a fling
    stRelease = 8,    // the user's gesture ends with it
    stClip = 16,      // what lies outside of MoveMin..MoveMax is cut off first
};

// The parts of a scroll bar, as OnPaintKnob names them.
enum TScrollerPart { spTrack = -1, spHandle = -2, spLeftArrow = 0, spRightArrow, spUpArrow, spDownArrow };

class TQuickScrollerHandle;
class TQuickScrollerBtn;

class TQuickScroller : public TQuickBorderedControl, public IStoredValue {
public:
    // ---- The values. Setting one of them limits the others.
    double Min() const { return Range.Min; }
    double Max() const { return Range.Max; }
    void SetMin(double value);
    void SetMax(double value);
    void SetMinMax(double min, double max) { SetLimits(min, max, Range.SelMin); }
    void SetLimits(double min, double max, double selMin);  // also makes the move range the whole one
    double MoveMin() const { return Range.MoveMin; }
    double MoveMax() const { return Range.MoveMax; }
    void SetMoveRange(double min, double max);
    void SetMoveMin(double value) { SetMoveRange(value, Range.Max); }  // these two reset the other end
    void SetMoveMax(double value) { SetMoveRange(Range.Min, value); }
    double SelMin() const { return Range.SelMin; }
    void SetSelMin(double value);

    double Position() const { return View.Start; }  // where it is going; GetShownPosition: where it is
    void SetPosition(double value);                 // at once and silently
    double SelLength() const { return View.Length; }
    void SetSelLength(double value) { SetSelRange(View.Start, View.Start + value, true, stSmooth); }

    // ---- Moving. Flags: TScrollToFlags
    void ScrollTo(double position, bool notify = true, int flags = stSmooth);
    int GetStoredValue() const override { return int(std::lround(View.Start)); }
    void SetStoredValue(int value) override { ScrollTo(value); }
    void SetSelection(double position, double length, bool notify = true, int flags = stSmooth);
    void SetSelRange(double a, double b, bool notify = true, int flags = stSmooth);
    void ZoomAround(double factor, double anchor);  // the point at Anchor of the view (0..1) stays
    void Release();                                 // ends a gesture: a fling may follow
    void StopSmoothing(bool notify);                // jumps to the end
    void StopInertia();
    int IsSmoothing() const;  // 1: the position glides, 2: the length
    double GetShownPosition() const;
    double GetShownSelLength() const;
    int PageCount() const;

    double LineSize() const { return FLineSize; }  // of arrows, keys and wheel
    void SetLineSize(double value) { FLineSize = value; }
    double PageSize() const { return FPageSize; }
    void SetPageSize(double value) { FPageSize = value; }
    float MoveSpeed = 1;  // of drags with the right or middle button: steps per pixel, or octaves of zoom
    int SmoothingTime() const { return FSmoothingTime; }  // in ms. Negative: the length glides, too. 0: none
    void SetSmoothingTime(int value);
    int InertiaTime() const { return FInertiaTime; }  // how long a fling goes on. 0: none
    void SetInertiaTime(int value);
    TWeakRef<TQuickScroller> LinkedScroller;  // of the other axis: panned by the movement across this one

    // ---- Look
    TTrackBarOrientation Orientation() const { return FOrientation; }
    void SetOrientation(TTrackBarOrientation value);
    TNumBarOptions Options() const { return FOptions; }
    virtual void SetOptions(TNumBarOptions value);
    int ArrowsWidth() const { return FArrowsWidth; }
    void SetArrowsWidth(int value);
    TBtnFrameStyle BtnStyle() const { return FBtnStyle; }
    void SetBtnStyle(TBtnFrameStyle value);
    TQuickScrollerStyle Style() const { return FStyle; }
    void SetStyle(TQuickScrollerStyle value);
    const String& Text() const;  // on the handle
    void SetText(const String& value);
    TColor GetKnobColor(float light) const;

    // ---- Events
    TNotifyEvent OnChange, OnRelease;
    TMethod<void(TObject* sender, int& width)> OnSetKnobWidth;
    // Part: TScrollerPart. State: 1 for a pressed part or a focused track. The canvas is the part's own.
    TMethod<void(TObject* sender, TQuickControlCanvasEx& canvas, TRect rect, int part, int state)> OnPaintKnob;
    void PaintDefaultPart(int part);  // for OnPaintKnob: the look that it would have without it

    // ---- From outside
    void BeginDragFrom(TControl* source, int x, int y);  // as if the middle button went down here
    // A command of the host: codes 40 and 42 step back, 41 and 43 forwards. State: above 1 pressed, 0 released.
    void HandleArrowKey(int code, int state);
    void PushArrow(int direction, bool down);

    // ---- Geometry, in client pixels along the bar
    int ValueToPixel(double value) const;
    double PixelToValue(int pixel) const;
    int TrackStart() const { return FTrackStart; }
    int TrackLength() const { return FTrackLength; }
    int HandleStart() const;  // its outer edge
    int HandleSize() const { return FHandleSize; }
    bool IsVertical() const { return FOrientation == trVertical; }

    // ---- For descendants
    void Init() override;
    void Loaded() override;
    void Paint() override;
    void ChangeScale(int m, int d) override;
    void CreateWnd() override;
    void UpdateWindowStyle() override;
    TColor GetBackColor() override;
    void KeyDown(uint16_t& key, TShiftState shift) override;
    void KeyUp(uint16_t& key, TShiftState shift) override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;
    void Dispatch(TMessage& message) override;

private:
    friend class TQuickScrollerHandle;
    friend class TQuickScrollerBtn;
    enum class TPress { None, Handle, Pan, NewRange, StartEdge, EndEdge };
    enum class TZone { None, Start, End };  // the ends of a selection, by which it can be dragged

    // Motion
    double Snap() const { return FOptions.Has(nbInteger) ? 0.5 : 1.0 / (1 << 20); }
    bool IsBeyondMoveRange() const { return FOptions.Has(nbElastic) && Range.IsBeyond(View.Start); }
    void ElasticReturn();
    void SnapToPage();
    bool StartSmoothing(TScrollSpan from);
    void ClampShown();
    void UpdateSmoother();
    void SmoothTick();
    void InertiaTick();
    void CancelInertia();
    void StepByArrow();
    void ArrowRepeat(int direction, bool down);
    void ArrowRepeatTick(TObject*);

    // Input
    void BeginPress(TMouseButton button, TShiftState shift, int x, int y, TZone zone);
    void HandOver(TQuickScrollerBtn& arrow, int x, int y);
    TQuickScrollerBtn* ArrowBeside(int x, int y) const;
    bool BeginPan(TShiftState shift, int x, int y);
    void Drag(TShiftState shift, int x, int y);
    void DragHandle(TShiftState shift, int x, int y);
    void DragPan(TShiftState shift);
    void DragZoom(double along, double across, bool keepsCentre);
    void EndPress(bool isTouch);
    void LightWhatIsBelowMouse(bool isTouch);

    // Layout
    void UpdateParts();
    void UpdateLayout();
    void UpdateHandleSize();
    int WantedHandleSize(int room);
    void PlaceHandle();
    void CreateArrows();
    void SetupPart(TQuickBtn& part);
    void StylePart(TQuickBtn& part);
    void ShapeArrows();
    int Along(int x, int y) const { return IsVertical() ? y : x; }
    TRect Lengthwise(int from, int to, int low, int high) const;  // along and across the bar
    int HandleEnd() const { return HandleStart() + FHandleSize; }

    // Painting
    void PaintTrack(TDIB& dib);
    void PaintPlainTrack(TDIB& dib);
    void PaintSimpleTrack(TDIB& dib);
    void PaintOpaqueTrack(TDIB& dib);
    void PaintSoberTrack(TDIB& dib);
    TRect TrackRect() const;
    bool HidesTrack() const;  // the handle does, where it is

    TScrollRange Range;
    TScrollSpan View;  // the selection; of length 0 on plain bars
    double FLineSize = 1, FPageSize = 10;
    int FSmoothingTime = 0, FInertiaTime = 0;

    // What glides after View
    TScrollSpan Shown;
    bool IsPositionGliding = false, IsLengthGliding = false;
    double SmootherTime = 0;
    TSmootherParams Smoother;
    TSmootherState PositionState, LengthState;
    TFling Fling;
    double FlingVelocity = 0;
    bool IsFlying = false;

    // The press that is going on
    TPress Press = TPress::None;
    double Anchor = 0;     // the fixed end of a selection, or what a pan has reached
    double PanLength = 0;  // the length of the selection when a zoom began
    double ZoomAccum = 0;  // pixels
    int DragOffset = 0;    // from the pointer to the handle's start
    int ReversedLast = 0;  // the last pointer position of a drag of the content
    bool IsOnHandle = false;
    int RepeatDirection = 0;
    bool IsKeyPending = false;  // a key scrolled and is still down

    TNumBarOptions FOptions{nbHideArrows, nbSlideKnob};
    TQuickScrollerStyle FStyle = ssDefault;
    TBtnFrameStyle FBtnStyle = FS_GolFlat2;
    TTrackBarOrientation FOrientation = trHorizontal;
    int FArrowsWidth = 23, PageWidth = 0;
    int FTrackStart = 0, FTrackLength = 0, FHandleSize = 0, HandleFixed = 0;
    TShadePair Shades;
    TQuickScrollerHandle* Handle = nullptr;
    TQuickScrollerBtn* Arrows[2] = {};  // towards Min and towards Max; null while they have never been shown
};

// The scroll bar of panels: whole numbers.
class TNumBar : public TQuickScroller {
public:
    int Min() const { return Round(TQuickScroller::Min()); }
    int Max() const { return Round(TQuickScroller::Max()); }
    int MoveMin() const { return Round(TQuickScroller::MoveMin()); }
    int MoveMax() const { return Round(TQuickScroller::MoveMax()); }
    int Position() const { return Round(TQuickScroller::Position()); }
    int LineSize() const { return Round(TQuickScroller::LineSize()); }
    int PageSize() const { return Round(TQuickScroller::PageSize()); }
    int GetShownPosition() const { return Round(TQuickScroller::GetShownPosition()); }
    void SetOptions(TNumBarOptions value) override { TQuickScroller::SetOptions(value + nbInteger - nbCanSelect); }
};
