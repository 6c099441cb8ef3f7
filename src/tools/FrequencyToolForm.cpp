/*
 * Draws a curve over frequencies and, behind it, the spectrum of the selected audio on the same
 * axis. A tool's form makes its controls with MakeCurveEditor and MakeScaleWheel; ShowEditorState
 * then creates the curve and the view. The wheel bends the axis through ShowScale, which sets
 * curve and background alike. A new axis, size or label colour only marks the background as stale,
 * and the editor's next painting draws it anew. Shutdown hands the curve to KeptCurve, from which
 * the next dialog starts.
 */
#include "tools/FrequencyToolForm.h"

#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "ui/WallpaperPanels.h"

constexpr int FullBend = 256;  // of ScaleWheel
constexpr TPixel LabelColor{0xFF899297}, HeldLabelColor{0xFFFF8040};

// ---- Controls

void TMEFrequencyToolForm::Build() {
    TMEAudioToolForm::Build();
    FitsContent = false;
    MaxBtn->Show();
}

// The panel takes what the bottom row leaves.
void TMEFrequencyToolForm::Resize() {
    TMEAudioToolForm::Resize();
    if (!OkBtn || IsLoading()) return;
    // With the inner bottom at 400, the panel's top at 30, a margin of 8, a button of 26 and lines
    // of 1, below is 36 and the panel gets 400 - 30 - 36 = 334. A tool with controls under the
    // panel reserves their room through HeightBelow.
    const int below = OptionsBox->Margins().Bottom + OkBtn->Height() + 2 * Metrics().LineWidth;
    OptionsBox->SetHeight(GetInnerRect().Bottom - OptionsBox->Top() - below - HeightBelow());
}

void TMEFrequencyToolForm::MakeCurveEditor(const TBounds& bounds) {
    EnvEditor = Make<TMEnvEditor>(this, OptionsBox, L"EnvEditor", bounds);
    EnvEditor->SetAnchors({akLeft, akTop, akRight, akBottom});
    EnvEditor->OnResize = Bind<&TMEFrequencyToolForm::EnvEditorResize>(this);
    EnvEditor->OnPaintGrid = Bind<&TMEFrequencyToolForm::PaintBackground>(this);
    EnvEditor->OnGetValueHint = Bind<&TMEFrequencyToolForm::GetValueHint>(this);
    EnvEditor->OnShowHint = Bind<&TMEFrequencyToolForm::ShowHint>(this);
    EnvEditor->Look->UseToolColors();
    SetUpFrequencyEditor(*EnvEditor);
    InnerEditor = EnvEditor;
    EnvEditor->Look->SetStyle(MES_Alone);
}

void TMEFrequencyToolForm::MakeScaleWheel(int left, int top, int width, int defaultValue) {
    // The label is 18 high and the slider 26, so 4 more at the top centres them on each other.
    MakeToolLabel(this, OptionsBox, L"ScaleLabel", {left, top + 4, 66, 18}, L"Freq scale")
        ->SetAnchors({akLeft, akBottom});
    ScaleWheel = MakeToolSlider(this, OptionsBox, L"ScaleWheel", {left + 66, top, width, 26},
                                {0, FullBend, defaultValue}, L"|Frequency curve");
    ScaleWheel->SetAnchors({akLeft, akBottom});
    ScaleWheel->OnChange = Bind<&TMEFrequencyToolForm::ScaleWheelChange>(this);
    ScaleWheel->OnMouseDown = Bind<&TMEFrequencyToolForm::ScaleWheelMouseDown>(this);
    ScaleWheel->OnMouseUp = Bind<&TMEFrequencyToolForm::ScaleWheelMouseUp>(this);
}

// ---- Life. The dialog works on a curve of its own: a host may have two open at a time.

void TMEFrequencyToolForm::ShowEditorState() {
    ApplyBorderPreset(5);
    SetMinMaxAndSnap({Metrics().Scale(420), Metrics().Scale(260), 8192, 8192}, {1, 2});
    // The kept curve is copied, not taken, so that a second open dialog still finds it.
    Map = KeptCurve() ? std::make_unique<TMEQMap>() : CreateEnvelope<TMEQMap>();
    if (KeptCurve())
        Map->Assign(*KeptCurve());
    else
        Map->StreamFile(EditorFolder(DataFolder) + L"Maps\\" + DefaultCurveFile(), false);

    // The view keeps a reference to the editor's sample, so the sample must outlive it. ShowScale
    // below writes to the view and therefore has to come later.
    Background = std::make_unique<TFrequencyView>(*Editor->Sample, EditorFolder(DataFolder) + L"Artwork\\EQ.bmp");
    // The view's constructor may have taken this colour from the gradient; here the strips get the
    // editor's own.
    Background->StripColor = OpaquePixelOf(EnvEditor->Color());
    Background->Spectrum().NaturalWeighting = Editor->SpecNatWeight;
    Background->Spectrum().Reassigned = Editor->SpecReassigned;
    ShowScale();
    EnvEditor->SetEnvelope(Map.get());
    if (!Editor->SettingsPath.empty()) EnvEditor->SettingsPath = Editor->SettingsPath + L"\\" + Name;
}

void TMEFrequencyToolForm::Shutdown() {
    TMEAudioToolForm::Shutdown();
    // Without a map there is nothing to hand over, and the curve kept so far stays.
    if (!Map) return;
    // The editor lets go of the map before its ownership moves to KeptCurve. Of two open dialogs,
    // the one closed last decides what is kept.
    EnvEditor->SetEnvelope(nullptr);
    Map->Detach();
    KeptCurve() = std::move(Map);
}

void TMEFrequencyToolForm::SaveToolSettings(bool save, TRegIniFile&) {
    EnvEditor->LoadSaveSettings(save);
}

void TMEFrequencyToolForm::LoadDefaultCurve() {
    // The undo step is stored while the map still holds the user's curve, before the file replaces
    // it.
    EnvEditor->Undo->SaveEnvUndo(L"reset");
    const TEditorEdit edit(*EnvEditor, MEUpdate_All, false);
    Map->StreamFile(EditorFolder(DataFolder) + L"Maps\\" + DefaultCurveFile(), false);
    EnvEditor->Files->EnvelopeReloaded();
}

// ---- The axis

void TMEFrequencyToolForm::ShowScale() {
    // The wheel's 0 to 256 becomes a bend from 0 to 1: 128 gives 0.5.
    Map->ShowOnAxis(Editor->Sample->SampleRate, double(ScaleWheel->Value()) / FullBend);
    // The view gets the same mapping as the curve, or the points would no longer stand over their
    // partials.
    Background->Scale = Map->Mapping;
    UpdateBackground();
}

void TMEFrequencyToolForm::ScaleWheelChange(TObject*) {
    if (!Map || !HasEditor()) return;
    const TEditorEdit edit(*EnvEditor, MEUpdate_Points);
    ShowScale();
}

void TMEFrequencyToolForm::HighlightLabels(bool value) {
    if (!Background) return;
    Background->LabelColor = value ? HeldLabelColor : LabelColor;
    UpdateBackground();
}

// ---- Behind the curve

void TMEFrequencyToolForm::UpdateBackground() {
    // Several changes before a painting cost only one drawing, since they all set the same flag.
    IsStale = true;
    EnvEditor->Repaint();
}

void TMEFrequencyToolForm::PaintBackground(TObject*) {
    if (!Background) return;
    if (IsStale && HasEditor()) {
        int first, last;
        Editor->GetSelectionFrames(first, last);
        Background->Draw(first, last, EnvEditor->EnvVisual->Width(), EnvEditor->EnvVisual->Height(), Metrics());
        // Draw leaves no picture when the area is too small. What DrawMore adds becomes part of
        // the picture and is copied with it until the next change.
        if (Background->GetPicture()) DrawMore(*Background->GetPicture());
        IsStale = false;
    }
    Background->CopyTo(*EnvEditor->EnvVisual->QuickCanvas().DIB);
}

void TMEFrequencyToolForm::GetValueHint(TObject*, double value, int axis, String& text) {
    // The editor's time axis carries the frequencies here.
    if (axis != axTime)
        text = LevelText(value);
    else if (HasEditor())
        text = Background->FrequencyText(value);
}
