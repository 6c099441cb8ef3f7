/*
 * Runs a dialog whose knobs retune a sample's loop while the host plays it. A moved knob asks for
 * an update, and Update has the Tuner compute the new loop from the original frames and exchange
 * it into the sample. ShowEditorState has to come first, since it fixes the loop's bounds and
 * makes the Tuner that the other steps use. When the dialog ends, the preview is taken back before
 * an accepted tuning is made again as one undo step. RunLoopTuner prepares the editor's view
 * around this and brings the old view back after a cancel.
 */
#include "tools/LoopTunerForm.h"

#include <utility>

#include "controls/buttons/QuickBtn.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "controls/VectorPanel.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "editor/RegionNotes.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"

// The knobs hold whole numbers. These are the values that stand for 1.0: a crossfade of 2500 is
// 0.25, and a gain of 64 to 192 is 0.5 to 1.5.
constexpr int FullCrossfade = 10000, FullTension = 1000, UnityGain = 128;
constexpr int LoopSnapTable[] = {0, 1, 2, 4, 8, 16, 32};  // periods for the values of SnapWheel, which begin at 1
enum { CrossfadeTag, SnapTag, OrderTag, ScaleTag, AmpTag };

void TMELoopToolForm::Build() {
    TMELiveToolForm::Build();
    Name = L"MELoopToolForm";
    SetCaption(L"Loop tuner");
    SetClientSize(300, 230);
    CFPanel = MakeFoldingPanel(this, L"CFPanel", L"Crossfade", 108);
    BlurPanel = MakeFoldingPanel(this, L"BlurPanel", L"Blur", 108);
    // A knob of 44 sits centred over a label of 88, hence the 22: in column 1 the label spans 104
    // to 192 and the knob 126 to 170.
    const auto wheel = [&](TVectorPanel* panel, const wchar_t* name, int column, const wchar_t* caption,
                           const TToolRange& range, const wchar_t* hint, int tag) {
        const int left = 12 + column * 92;
        TQuickLabel* const label = MakeToolLabel(this, panel, L"", {left, BelowCaption + 50, 88, 18}, caption);
        label->SetOptions(label->Options() + loHCenter);
        TVectorWheel* const w = MakeToolWheel(this, panel, name, {left + 22, BelowCaption + 3, 44, 44}, range, hint);
        w->Tag = tag;
        w->OnChange = Bind<&TMELoopToolForm::CFWheelRelease>(this);
        return w;
    };
    // The knob ends at half of full scale, so that at most half of the loop is cut off.
    CFWheel = wheel(CFPanel, L"CFWheel", 0, L"Length", {0, FullCrossfade / 2, FullCrossfade / 4}, L"|Crossfade length",
                    CrossfadeTag);
    TensionWheel = wheel(CFPanel, L"TensionWheel", 1, L"tension", {0, FullTension, FullTension / 4},
                         L"|Crossfade tension", CrossfadeTag);
    SnapWheel = wheel(CFPanel, L"SnapWheel", 2, L"snap", {1, 7, 5}, L"|^^See middle note^Period snap", SnapTag);
    BlurOrderWheel = wheel(BlurPanel, L"BlurOrderWheel", 0, L"Order", {1, 25, 5}, L"|Blur order", OrderTag);
    BlurWheel =
        wheel(BlurPanel, L"BlurWheel", 1, L"scale", {-FullTension, FullTension, 0, true}, L"|Blur scale", ScaleTag);
    AmpWheel = wheel(BlurPanel, L"AmpWheel", 2, L"amp", {64, 192, UnityGain, true}, L"|Blur gain", AmpTag);
    // These are starting values and not the ranges' defaults. Reset goes to the defaults, an order
    // of 5 and a scale of 0.
    BlurOrderWheel->SetValue(1);  // the first time there is no blur
    BlurWheel->SetValue(-250);
    MakeBottomRow();
}

void TMELoopToolForm::ShowEditorState() {
    TWAVSample& sample = *Editor->Sample;
    SetCaption(L"Loop tuner - \uE409" + NoteName(sample.RootNote));
    // Kept before SelectFrames below replaces the selection; Update gives it back.
    SelStart = Editor->SelStart;
    SelEnd = Editor->SelEnd;
    // A sample without a loop gets one from the selection.
    if (sample.HasLoop()) {
        LoopStart = sample.Loop.SampleStart;
        LoopEnd = sample.Loop.SampleEnd;
    } else {
        Editor->GetSelectionFrames(LoopStart, LoopEnd);
    }
    sample.ClampRange(LoopStart, LoopEnd);
    const TWaitCursor wait;
    Tuner = std::make_unique<TLoopTuner>(sample, LoopStart, LoopEnd);
    // LoopEnd still belongs to the loop, so the view reaches one frame further. The sum is made in
    // double, where it can't overflow.
    Editor->View->ZoomTo(Editor->View->SamplesToTime(LoopStart), Editor->View->SamplesToTime(double(LoopEnd) + 1));
    Editor->SelectFrames(LoopStart, LoopEnd);
    Editor->NotifyHost(TMEHostEvent::Play, 1, 1);
    Editor->NotifyHost(TMEHostEvent::CursorDrag, 0, 1);
}

// ---- What it does

TLoopTuning TMELoopToolForm::Settings() const {
    // SnapWheel runs from 1 to 7 and the table from 0 to 6: the default 5 reads entry 4, which is
    // 8 periods. A wider range for the knob needs a longer table.
    return {.Crossfade = double(CFWheel->Value()) / FullCrossfade,
            .Tension = double(TensionWheel->Value()) / FullTension,
            .Periods = LoopSnapTable[SnapWheel->Value() - 1],
            .BlurOrder = BlurOrderWheel->Value(),
            .BlurTension = double(BlurWheel->Value()) / FullTension,
            .BlurGain = double(AmpWheel->Value()) / UnityGain};
}

// A change without undo is a preview. In the other cases the preview is taken back first, and with
// undo the tuning is then made for good.
void TMELoopToolForm::Update(bool change, bool withUndo) {
    if (change && !withUndo) return ShowTuned();
    {
        // The block ends the edit before the view is refreshed.
        const TEditorEdit edit(*Editor, MEUpdate_All, false);
        Tuner->Restore();
        Editor->SetOrigin(Origin);
        Editor->SetSelection(SelStart, SelEnd);
    }
    Editor->View->Refresh();
    if (std::exchange(ScrollsAgain, false)) Editor->NotifyHost(TMEHostEvent::AutoScroll, 0, 1);
    if (!withUndo) return;
    // Restore had to come first: TLoopTuner has no destructor that would put the sample back.
    Tuner.reset();
    // Storing the step may have mixed curves into the sample: the loop is tuned as it sounds then.
    Editor->Undo->EditAudio(L"tune loop", 0, MEUpdate_All, [this] {
        Tuner = std::make_unique<TLoopTuner>(*Editor->Sample, LoopStart, LoopEnd);
        Tuner->Tune(Settings());
        Tuner->Show();
        Tuner->RefreshOverview();
        SelectLoop();
        Editor->View->Refresh();
    });
}

void TMELoopToolForm::ShowTuned() {
    // The first preview turns following off, and later ones find it off already. So the flag is
    // set here but not cleared, or the second preview would forget it.
    if (Editor->NotifyHost(TMEHostEvent::AutoScroll, 0, 0)) ScrollsAgain = true;
    // This takes time and so stays outside the edit below, which has just the exchange of frames
    // to do.
    Tuner->Tune(Settings());
    {
        constexpr TMEUpdate frames = MEUpdate_Waveform | MEUpdate_Regions | MEUpdate_Selection;
        // Read before Show, which makes the sample one of floats. Integer samples thus need the
        // full update for the first preview, while later ones find floats.
        const bool keepsFormat = Editor->Sample->Format == sfFloat32;
        const TEditorEdit edit(*Editor, keepsFormat ? frames : TMEUpdate(MEUpdate_All), false);
        Tuner->Show();
        SelectLoop();
    }
    Tuner->RefreshOverview();
    Editor->View->Refresh();
}

// Tuning moves the loop's start, so that is read from the sample; the end stays where it was.
void TMELoopToolForm::SelectLoop() {
    Editor->SelectFrames(Editor->Sample->Loop.SampleStart, LoopEnd);
}

// ---- Controls

void TMELoopToolForm::CFWheelRelease(TObject* sender) {
    UpdateSoon();
    const auto& wheel = *static_cast<TCustomWheel*>(sender);
    const int value = wheel.Value();
    switch (wheel.Tag) {
        case CrossfadeTag:
            return ShowStatus(IntToStr(CFWheel->Value() / 100) + L"%");
        case SnapTag:
            return ShowStatus(value == 1 ? L"None" : IntToStr(LoopSnapTable[value - 1]) + L"x");
        case OrderTag:
            // The first copy isn't counted: an order of 5 shows as 4.
            return ShowStatus(value == 1 ? L"None" : IntToStr(value - 1));
        case ScaleTag:
            return ShowStatus(IntToStr(value / 10) + L"%");
        default:
            return ShowStatus(IntToStr(value * 100 / UnityGain) + L"%");
    }
}

void TMELoopToolForm::ResetBtnClick(TObject*) {
    for (TVectorWheel* const wheel : {CFWheel, TensionWheel, SnapWheel, BlurOrderWheel, BlurWheel, AmpWheel})
        wheel->ResetToDefault();
}

void TMELoopToolForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({CFWheel, TensionWheel, SnapWheel, BlurOrderWheel, BlurWheel, AmpWheel, CFPanel, BlurPanel}, ini,
                       SettingsSection(), save);
}

namespace {
// However the dialog ends, the loop doesn't play on.
class TPlayingScope {
public:
    explicit TPlayingScope(TMEnvEditor& editor) : Editor(&editor) {}
    TPlayingScope(const TPlayingScope&) = delete;
    TPlayingScope& operator=(const TPlayingScope&) = delete;
    ~TPlayingScope() {
        if (Editor) Editor->NotifyHost(TMEHostEvent::Play, 0, 0);
    }

private:
    // Weak, because the editor may be gone by the time the dialog ends; then there is nothing to
    // stop.
    const TWeakRef<TMEnvEditor> Editor;
};
}  // namespace

void RunLoopTuner(TMEnvEditor& editor) {
    const bool viewsLoop = std::exchange(editor.ViewLoop, true), viewsPoints = editor.ViewPointsBtn->Down();
    editor.ViewPointsBtn->SetDownNotify(true, true);
    const TOwned<TMELoopToolForm> form(Create<TMELoopToolForm>(Application));
    // The dialog zooms to the loop, so the visible range is remembered for a cancel.
    const double start = editor.TimeScroller->Position(), end = start + editor.TimeScroller->SelLength();
    bool isAccepted = false;
    {
        // The scope ends with this block, so the playing stops before the view is changed, and
        // also when RunTool raises an exception.
        const TPlayingScope playing(editor);
        isAccepted = RunTool(*form, editor);
    }
    if (!form->HasEditor()) return;  // another sample came
    if (!isAccepted) {
        editor.ViewLoop = viewsLoop;
        editor.ViewPointsBtn->SetDownNotify(viewsPoints, true);
        editor.Repaint();
        return editor.View->ZoomTo(start, end);
    }
    if (!editor.Sample || !editor.Sample->HasLoop()) return;
    const TWAVRegion& loop = editor.Sample->Loop;
    // The tuned loop begins later than the old one, so the selection is set from the sample's loop
    // as it is now.
    const TEditorEdit edit(editor, MEUpdate_Selection);
    editor.SelectFrames(loop.SampleStart, loop.SampleEnd);
}
