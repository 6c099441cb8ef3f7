/*
 * Holds what dialogs share that stretch, shift or replace a selection. TMELengthToolForm runs the
 * tool's Change on the editor's sample and moves the selection onto the result. TMEAmountToolForm
 * adds the wheels and the length field, and turns them into one factor for time and one for pitch.
 * The source of a stretch is the clip if SetClip has given one, otherwise the selection; labels
 * and factors all measure it through SourceMs.
 */
#include "tools/LengthForms.h"

#include <algorithm>

#include "controls/buttons/QuickCombo.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/sliders/VectorSlider.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "controls/VectorPanel.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"
#include "formats/WAVFiles.h"
#include "tools/Stretch.h"

// ---- Every length

void TMELengthToolForm::ProcessEditor(int first, int last) {
    // Asked before Change, which may alter the selection that the answer depends on.
    const bool selectsResult = SelectsResult();
    const double oldRate = Editor->Sample->SampleRate;
    last = Change(*Editor->Sample, first, last);
    // Change may also alter the sample rate. Frame 44100 at 44100 Hz is frame 48000 at 48000 Hz.
    // The last frame needs no such step, as Change returns it in the new count.
    first = Round(first * (Editor->Sample->SampleRate / oldRate));
    Editor->View->Refresh();
    if (selectsResult) Editor->SelectFrames(first, last);
}

TQuickCombo* TMELengthToolForm::MakeMethodCombo(TVectorPanel* panel, const TBounds& bounds) {
    StretchModeSelect = MakeToolCombo(this, panel, L"StretchModeSelect", bounds,
                                      {L"Resample", L"-Elastique", L"e3 generic", L"e3 mono", L"-Legacy elastique",
                                       L"e2 generic", L"e2 transient", L"e2 mono", L"e2 speech"},
                                      1);
    // There is one hint for each text of the combo, with an empty one for the two that begin with
    // a dash.
    StretchModeSelect->Hints = {L"Basic resampling",
                                L"",
                                L"elastique version 3, default mode",
                                L"elastique version 3, monophonic mode",
                                L"",
                                L"elastique version 2, default mode",
                                L"elastique version 2, transient mode",
                                L"elastique version 2, monophonic mode",
                                L"elastique version 2, speech mode"};
    StretchModeSelect->SetHint(L"|Stretching method");
    return StretchModeSelect;
}

int TMELengthToolForm::StretchMethod() const {
    // One entry for each text without a leading dash, in the same order: 0 is Resample and 1, the
    // default, is e3 generic. A new method has to go into the texts, the hints and this table at
    // the same place. The clamp turns a value outside the table into its nearest end.
    constexpr int methods[] = {smResample, smE3Generic, smE3Mono, smE2Generic, smE2Transient, smE2Mono, smE2Speech};
    return methods[std::clamp(StretchModeSelect->Value(), 0, int(std::size(methods)) - 1)];
}

// ---- Time and pitch

TVectorWheel* MakeMulWheel(TMEBaseModalForm* form, TVectorPanel* panel, const wchar_t* name, const TBounds& bounds,
                           const wchar_t* hint) {
    TVectorWheel* const wheel = MakeToolWheel(form, panel, name, bounds, {-20000, 20000, 0, true}, hint);
    wheel->SetPauses({-10000, 0, 10000});
    return wheel;
}

void TMEAmountToolForm::MakeAmountControls(TVectorPanel* panel, int top) {
    const auto slider = [&](const wchar_t* name, int row, int limit, const wchar_t* caption, const wchar_t* hint) {
        MakeToolLabel(this, panel, L"", {10, row + 4, 74, 18}, caption);
        return MakeToolSlider(this, panel, name, {86, row, 160, 26}, {-limit, limit, 0, true}, hint);
    };
    PitchCoarseWheel = slider(L"PitchCoarseWheel", top, 12, L"Pitch coarse", L"|Pitch shift coarse (semitones)");
    PitchFineWheel = slider(L"PitchFineWheel", top + 36, 100, L"fine", L"|Pitch shift fine (cents)");
    MakeToolLabel(this, panel, L"", {252, top + 20, 26, 18}, L"mul");
    PitchMulWheel = MakeMulWheel(this, panel, L"PitchMulWheel", {278, top + 8, 44, 44}, L"|Pitch shift multiplicator");

    const int row = top + 72;
    MakeToolLabel(this, panel, L"", {10, row + 12, 56, 18}, L"Time mul");
    TimeMulWheel = MakeMulWheel(this, panel, L"TimeMulWheel", {86, row, 44, 44}, L"|Time stretch multiplicator");
    TimeLabel = MakeToolLabel(this, panel, L"TimeLabel", {138, row + 12, 116, 20}, L"length");
    TimeEdit = MakeToolEdit(this, panel, L"TimeEdit", {256, row + 12, 66, 20}, true);
    TimeEdit->SetHint(L"|Time stretch absolute length");

    // The tags are counted up from CoarseTag, so the wheels below must stand in the order of the
    // enum. CFWheelRelease tells them apart by these numbers.
    int tag = CoarseTag;
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{PitchCoarseWheel, PitchFineWheel, PitchMulWheel, TimeMulWheel}) {
        wheel->Tag = tag++;
        wheel->OnChange = Bind<&TMEAmountToolForm::CFWheelRelease>(this);
    }
}

void TMEAmountToolForm::ResetAmounts() {
    for (TCustomWheel* const wheel :
         std::initializer_list<TCustomWheel*>{PitchCoarseWheel, PitchFineWheel, PitchMulWheel, TimeMulWheel})
        wheel->ResetToDefault();
    // An empty field means that no length is asked for, so TimeFactor goes by the wheel and its
    // fitMs.
    TimeEdit->SetText(L"");
}

void TMEAmountToolForm::CFWheelRelease(TObject* sender) {
    const auto& wheel = *static_cast<TCustomWheel*>(sender);
    if (wheel.Tag == CoarseTag) return ShowStatus(SignedUnitToText(wheel.Value(), TIntervalUnit::Semitone, 0));
    if (wheel.Tag == FineTag) return ShowStatus(SignedUnitToText(wheel.Value(), TIntervalUnit::Cent, 0));
    // All other tags are shown as a factor in percent: 1.5 becomes 150. A form with wheels of its
    // own, numbered from FirstOwnTag, has to override this if they mean something else.
    ShowStatus(FloatToStrF(MulWheelFactor(wheel.Value()) * 100, 2) + L"%");
}

void TMEAmountToolForm::SetClip(std::unique_ptr<TWAVSample> clip, const wchar_t* caption, const wchar_t* name,
                                const wchar_t* undoName) {
    Clip = std::move(clip);
    SetCaption(caption);
    Name = name;
    // Only the pointer is stored, so the text must live as long as the form, as a literal does.
    ClipUndoName = undoName;
}

void TMEAmountToolForm::ShowEditorState() {
    TimeLabel->SetCaption(L"length \uE5A0(" + IntToStr(Round64(SourceMs())) + L"ms)");
}

int TMEAmountToolForm::UndoFlags() const {
    return Clip ? ufNewSound : 0;
}

double TMEAmountToolForm::SelectionMs() const {
    int first, last;
    Editor->GetSelectionFrames(first, last);
    // The last frame belongs to the selection, hence the 1: frames 0 to 44099 are 44100 frames, a
    // second at 44100 Hz. The sum is done in double to keep clear of int overflow.
    return Editor->Sample->IsEmpty() ? 0 : Editor->Sample->FramesToMs(double(last) - first + 1);
}

double TMEAmountToolForm::SourceMs() const {
    return Clip ? Clip->FramesToMs(Clip->Length) : SelectionMs();
}

double TMEAmountToolForm::TimeFactor(double fitMs) const {
    // A typed length goes before fitMs, and 0 or less counts as none. For a source of 2000 ms, a
    // typed 3000 gives 1.5; the wheel's factor is multiplied with it, so 2 on the wheel makes 3.
    // With neither length, the wheel alone decides.
    const double typed = StrToAmount(TimeEdit->Text(), SourceMs()), wanted = typed > 0 ? typed : fitMs;
    return MulWheelFactor(TimeMulWheel->Value()) * (wanted > 0 ? wanted / SourceMs() : 1);
}

double TMEAmountToolForm::PitchFactor() const {
    return IntervalFactor(PitchCoarseWheel->Value(), PitchFineWheel->Value(), PitchMulWheel->Value());
}

double PositiveNumber(const TQuickEdit& field) {
    // Text that is no number gives 0, and so does a negative one.
    return std::max(StrToFloatDef(field.Text(), 0), 0.0);
}

std::unique_ptr<TWAVSample> ClipboardAudio() {
    auto clip = std::make_unique<TWAVSample>();
    // An empty sound is refused like an unreadable one, so callers get a clip with audio in it or
    // an exception.
    if (PasteWAVFromClipboard(*clip) != lrOk || clip->IsEmpty())
        throw Exception(L"The audio on the clipboard can't be read.");
    return clip;
}
