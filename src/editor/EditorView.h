#pragma once
// What part of the times and levels the editor shows, and how: zoom, waveform or spectrum, snapping, and all times and
// levels as pixels and texts (EditorAxes.h).
//
// The scroll bars own the range; every way to zoom or scroll goes through them, and their changes arrive here.
#include <functional>

#include "dsp/SoundProcs_Values.h"
#include "editor/EditorAxes.h"
#include "vcl/ControlTypes.h"

class TMEnvEditor;
class TWinControl;

bool IsMouseHeldBy(const TWinControl& control);

class TEditorView : public TEditorAxes {
public:
    explicit TEditorView(TMEnvEditor& editor) : Editor(editor) {}

    // ---- Zoom
    void ZoomTo(double a, double b);       // b = -1: everything
    void ZoomLevelTo(double a, double b);  // a = -1: everything
    void ZoomToEnvelope();
    void ResetZoom();
    void ScrollSelectionIntoView(bool force);
    int AxisZoomFlags() const;          // 1: times, 2: levels
    void ZoomCommand(TObject* sender);  // by its Tag
    void FrameMouseWheel(TObject* sender, TShiftState shift, int wheelDelta, TPoint mousePos, bool& handled);
    bool Zoomable = true;
    double MinLevelSpan = 1.0 / 64;  // the closest zoom
    TRect ViewMargins{};             // four widths between the control's edge and the view

    // ---- Waveform or spectrum
    TValueMapping SpectrumScale;      // the frequencies of the view's height
    bool SmoothWaveScrolling = true;  // the waveform's zoom glides
    bool DraftSpectrum = false;
    void SetMode(int mode);  // 0 waveform, 1 spectrum
    void ModeChanged();
    void ApplySpectrumSettings(int resolution);  // 0: by quality
    void ApplyScopeOptions();
    void SetDraftSpectrum(bool value);  // coarse while the user drags or scrolls

    // ---- Time format, texts, snapping
    void SetTimeFormat(int format);
    void TFSMenuClick(TObject* sender);  // SetTimeFormat of its Tag
    int EffectiveTimeFormat() const;
    String ValueText(TAxisIndex axis, double value, bool isLength = false);  // the owner may write it
    String PointText(const String& prefix, double time, double level);
    void SetSnapKind(int kind);
    bool IsSnapActive(TShiftState shift) const;
    double SnapTime(double time, TShiftState shift);

    // ---- Follows from the object that is shown
    void Refresh();  // after the owner changed the sample
    void UpdateTimeRange();
    void UpdateTimeBase();
    void UpdateDownbeat();
    // For changes of tempo and sample rate, inside an edit with an undo step of ufTimeBase. Selection, zoom and lanes
    // are stored as times, so that they would end up at other audio; this keeps them where they are.
    void ChangeTimeBase(const std::function<void()>& change);
    void UpdateScrollRanges();
    void UpdateLevelView();
    void SetHostTimeInfo(int stepsPerBar, int stepsPerBeat, int ticksPerBeat);
    void SetLayer(int layer, int kind, TValueFormat format, double step, int subdivisions, int flag, int option);
    void SetLayerEx(int layer, int kind, TValueFormat format, double step, int subdivisions, int bars, int flag,
                    int option);

    // ---- Scroll bars
    bool UsesTimeScroller = false, UsesLevelScroller = false;
    void TimeScrollerChange(TObject*);
    void TimeScrollerRelease(TObject*);
    void LevelScrollerChange(TObject*);

private:
    const TWAVSample* AxisSample() const override;
    double SpectrumFrequency(double position) const override;
    double SnapToRegions(double time) const;
    double TimeBelowMouse(TPoint screen) const;
    void UpdateLaneLengths();
    void ApplyTimeFormat();

    TMEnvEditor& Editor;
    bool IsUpdatingRanges = false, IsShowingTimes = false;
    bool WasEmpty = false, IsFilled = false;  // a sample that gets its first frames is shown as a whole
};
