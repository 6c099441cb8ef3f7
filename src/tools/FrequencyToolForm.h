#pragma once
// What the tools have in common that are set by a curve over the frequencies: the curve's editor, and behind it the
// spectrum of the audio that is to change, so that the user draws over the partials that are seen.
//
// A tool names its kept curve and its default file, says what the levels mean, and puts its own controls around the
// editor.
#include "tools/EQMap.h"
#include "tools/FrequencyView.h"
#include "tools/ToolForms.h"

class TVectorPanel;
class TVectorSlider;

// The curve that the next dialog goes on with. In frequencies.
using TKeptCurve = std::unique_ptr<TMEQMap>;

class TMEFrequencyToolForm : public TMEAudioToolForm {
public:
    TVectorPanel* OptionsBox = nullptr;
    TMEnvEditor* EnvEditor = nullptr;
    TVectorSlider* ScaleWheel = nullptr;  // bends the axis

    void Build() override;
    void Shutdown() override;
    void Resize() override;

protected:
    virtual TKeptCurve& KeptCurve() = 0;
    virtual const wchar_t* DefaultCurveFile() const = 0;  // in the folder of maps
    virtual String LevelText(double value) const = 0;     // values go from 0 to 1
    virtual void DrawMore(TDIB&) {}                       // over the spectrum
    virtual int HeightBelow() const { return 0; }         // of what stands between OptionsBox and the buttons

    void MakeCurveEditor(const TBounds& bounds);  // in OptionsBox
    void MakeScaleWheel(int left, int top, int width, int defaultValue);
    const TMEQMap& Curve() const { return *Map; }
    TMEQMap& Curve() { return *Map; }
    bool HasCurve() const { return Map != nullptr; }
    void LoadDefaultCurve();
    std::unique_ptr<TFrequencyView> Background;
    void UpdateBackground();  // it is drawn anew with the next painting

    void ShowEditorState() override;
    void SaveToolSettings(bool save, TRegIniFile& ini) override;

private:
    void ShowScale();
    void ScaleWheelChange(TObject*);
    void ScaleWheelMouseDown(TObject*, TMouseButton, TShiftState, int, int) { HighlightLabels(true); }
    void ScaleWheelMouseUp(TObject*, TMouseButton, TShiftState, int, int) { HighlightLabels(false); }
    void HighlightLabels(bool value);
    void EnvEditorResize(TObject*) { UpdateBackground(); }
    void PaintBackground(TObject*);
    void GetValueHint(TObject*, double value, int axis, String& text);
    void ShowHint(TObject*, const String& text) { ShowStatus(text); }

    std::unique_ptr<TMEQMap> Map;
    bool IsStale = true;  // the background
};
