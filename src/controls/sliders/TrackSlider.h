#pragma once
// The classic track bar: a groove with tick marks and a knob that shows pictures from a strip. Min lies at the top, or
// at the left.
#include "controls/Selectors.h"
#include "graphics/BmpLists.h"
#include "ui/forms/SaveToReg.h"

enum TTickMark { tmBottomRight, tmTopLeft, tmBoth };

class TSliderKnob;

class TTrackSlider : public TQuickCustomControl, public IStoredValue {
public:
    static constexpr int NoDefault = INT32_MAX;

    int Position() const { return FPosition; }
    void SetPosition(int value) { SetPositionEx(value, false); }
    void SetPositionEx(int value, bool notify);
    int GetStoredValue() const override { return FPosition; }
    void SetStoredValue(int value) override { SetPosition(value); }
    int Min = 0, Max = 1000;
    int LineSize = 10, PageSize = 100;  // of keys, and of clicks beside the knob
    int DefaultPosition = NoDefault;
    void ResetToDefault();

    TTrackBarOrientation Orientation() const { return FOrientation; }
    void SetOrientation(TTrackBarOrientation value);  // drops the knob's pictures
    TTickMark TickMarks() const { return FTickMarks; }
    void SetTickMarks(TTickMark value);
    int Frequency() const { return FFrequency; }  // the distance of ticks
    void SetFrequency(int value);
    int SideGap() const { return FSideGap; }  // free pixels at both ends
    void SetSideGap(int value);

    TDIBmpList* BmpList() const { return FBmpList; }  // of the knob: at rest, dragged, disabled
    void SetBmpList(TDIBmpList* value);
    int ILIndex = 0;  // the first frame that is this slider's

    int UpdateFreq = 0;   // a drag tells once more when it has rested for so many ms
    int RepeatFreq = 60;  // ms between the steps while a button is held beside the knob
    bool FocusOnClick = true;
    bool CanGetFocus = true;
    TNotifyEvent OnChange, OnRelease;  // the user moved it; the user let go

    // ---- For descendants
    void Init() override;
    void Shutdown() override;
    void Paint() override;
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
    void MouseMove(TShiftState shift, int x, int y) override;
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
    void KeyDown(uint16_t& key, TShiftState shift) override;
    void KeyUp(uint16_t& key, TShiftState shift) override;
    void Dispatch(TMessage& message) override;

private:
    friend class TSliderKnob;
    bool IsVertical() const { return FOrientation == trVertical; }
    int TrackLength() const;
    int TrackStart() const { return KnobLength() / 2 + FSideGap; }  // the middle of the knob at Min
    int KnobLength() const;
    int KnobStart() const;
    int RailCentre() const;
    void UpdateLayout();
    void PlaceKnob();
    void MoveKnobTo(int start);
    void PageStep(int x, int y);
    void RepeatPageTick(TObject*);
    void DelayedChangeTick(TObject*);
    void TellPendingChange();
    void EndPress();
    void PaintTicks(TDIB& dib, const TShadePair& shades);

    TSliderKnob* Knob = nullptr;
    TWeakRef<TDIBmpList> FBmpList;
    int FPosition = 0, FFrequency = 50, FSideGap = 5;
    TTrackBarOrientation FOrientation = trVertical;
    TTickMark FTickMarks = tmBoth;
    TPoint LastMouse;
    bool IsPressed = false, IsKeyPending = false, IsChangePending = false;
};
