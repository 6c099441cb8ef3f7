#include "tools/PropertiesForm.h"

#include <optional>

#include "analysis/DSP_PitchDetection.h"
#include "analysis/DSP_TempoDetection2.h"
#include "analysis/DSP_TempoDetection3.h"
#include "controls/buttons/CheckBoxes.h"
#include "controls/keyboard/QuickMIDIKb.h"
#include "controls/text/QuickLabels.h"
#include "controls/text/QuickMemo.h"
#include "core/AllTools.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "editor/RegionNotes.h"
#include "editor/ToolControls.h"
#include "ui/forms/SaveToReg.h"
#include "ui/menus/QuickPopupWindow.h"

constexpr int FormWidth = 362, Row = 26;  // rows begin at BelowCaption

// ---- The command

void EditSampleProperties(TMEnvEditor& editor) {
    const TOwned<TMEWAVPropForm> form(Create<TMEWAVPropForm>(Application));
    form->Setup(editor);
    if (form->ShowModal() != mrOk || !form->HasEditor()) return;
    const TSampleProperties properties = form->GetProperties();
    TWAVSample changed(*editor.Sample, false);
    SetProperties(changed, properties);
    const TSampleProperties present = GetProperties(*editor.Sample), wanted = GetProperties(changed);
    if (wanted == present) return;  // a look at them is no change, nor is what a sample can't have
    editor.Undo->EditAudio(L"edit properties", 0, MEUpdate_All, [&] {
        std::optional<TStatusText> status;
        if (properties.Resample && wanted.Rate != present.Rate)
            status.emplace(editor, L"Resampling to " + IntToStr(Round64(wanted.Rate)) + L"Hz");
        editor.View->ChangeTimeBase([&] { SetProperties(*editor.Sample, properties); });
    });
}

// ---- Controls

void TMEWAVPropForm::Build() {
    TMEBaseModalForm::Build();
    Name = L"MEWAVPropForm";
    SetCaption(L"Sample properties");
    SetClientSize(FormWidth, 480);
    BuildMenus();
    BuildInfo();
    BuildFormat();
    BuildTempo();
    BuildSampler();
    MakeAcceptButton();
}

void TMEWAVPropForm::TintMenu(TObject*, TQuickPopupMenuWindow* window) {
    window->Prop.ShiftColors(FormatSel->Color());
}

void TMEWAVPropForm::BuildMenus() {
    const auto make = [this](const wchar_t* name) {
        auto* const menu = Make<TQuickPopupMenu>(this, name);
        menu->OnOpenWindow = Bind<&TMEWAVPropForm::TintMenu>(this);
        return menu;
    };
    const auto add = [](TQuickPopupMenu* menu, const String& caption, int tag, const TNotifyEvent& onClick) {
        TQuickMenuItem* const item = AddQuickMenuItem(menu->Items(), -1, caption, onClick);
        item->Tag = tag;
        return item;
    };
    SmpRateSetMenu = make(L"SmpRateSetMenu");
    for (const int rate : {8000, 11025, 16000, 22050, 32000, 44100, 48000, 88200, 96000, 192000}) {
        TQuickMenuItem* const item =
            add(SmpRateSetMenu, IntToStr(rate), rate, Bind<&TMEWAVPropForm::SetRateMenuClick>(this));
        item->Hint = rate == 22050   ? L"FM radio quality"
                     : rate == 44100 ? L"CD quality"
                     : rate == 48000 ? L"DVD quality"
                                     : L"";
    }
    TempoLimitMenu = make(L"TempoLimitMenu");
    for (const int lowest : {50, 75, 100, 150})
        add(TempoLimitMenu, IntToStr(lowest) + L" to " + IntToStr(2 * lowest), lowest,
            Bind<&TMEWAVPropForm::LimitTempoMenuClick>(this));
    TempoDetectMenu = make(L"TempoDetectMenu");
    add(TempoDetectMenu, L"Quick estimation for short loops", 0, Bind<&TMEWAVPropForm::TempoDetect1MenuClick>(this));
    add(TempoDetectMenu, L"Detection for songs with constant tempo", 0,
        Bind<&TMEWAVPropForm::TempoDetect3MenuClick>(this));
    add(TempoDetectMenu, L"Detection for songs with variable tempo", 0,
        Bind<&TMEWAVPropForm::TempoDetect2MenuClick>(this));
}

void TMEWAVPropForm::BuildInfo() {
    InfoPanel = MakeFoldingPanel(this, L"InfoPanel", L"Info", 122);
    MakeToolLabel(this, InfoPanel, L"TitleLabel", {10, BelowCaption, 70, 20}, L"Title");
    NameEdit = MakeToolEdit(this, InfoPanel, L"NameEdit", {84, BelowCaption, 262, 20}, false);
    MakeToolLabel(this, InfoPanel, L"CommentsLabel", {10, BelowCaption + Row, 70, 20}, L"Comments");
    InfoEdit = Make<TQuickMemo>(this, InfoPanel, L"InfoEdit", {84, BelowCaption + Row, 262, 56});
    InfoEdit->SetOptions({qmWordBreak, qmFillWidth, qmUseTab, qmNoUnfocus});
    StyleToolText(*InfoEdit);
}

void TMEWAVPropForm::BuildFormat() {
    FormatPanel = MakeFoldingPanel(this, L"FormatPanel", L"Format", 88);
    MakeToolLabel(this, FormatPanel, L"FormatLabel", {10, BelowCaption, 90, 20}, L"Format");
    FormatSel =
        MakeToolCombo(this, FormatPanel, L"FormatSel", {104, BelowCaption, 90, 20}, {L"16Bit int", L"32Bit float"}, 1);
    NumChansSel =
        MakeToolCombo(this, FormatPanel, L"NumChansSel", {200, BelowCaption, 90, 20}, {L"Mono", L"Stereo"}, 1);
    MakeToolLabel(this, FormatPanel, L"SmpRateLabel", {10, BelowCaption + Row, 90, 20}, L"Samplerate \uE5A0(Hz)");
    SmpRateEdit = MakeToolEdit(this, FormatPanel, L"SmpRateEdit", {104, BelowCaption + Row, 68, 20}, true);
    SmpRateEdit->OnChange = Bind<&TMEWAVPropForm::SmpRateEditChange>(this);
    MakeToolMenuButton(this, FormatPanel, L"SmpRateSetBtn", {174, BelowCaption + Row, 20, 20}, L"", SmpRateSetMenu);
    ResampleBox =
        MakeToolCheckBox(this, FormatPanel, L"ResampleBox", {200, BelowCaption + Row, 90, 20}, L"Resample", false);
    ResampleBox->SetHint(L"|Resample to this samplerate");
}

void TMEWAVPropForm::BuildTempo() {
    constexpr int row2 = BelowCaption + Row, row3 = row2 + Row;
    TempoPanel = MakeFoldingPanel(this, L"TempoPanel", L"Tempo", 114);
    MakeToolLabel(this, TempoPanel, L"BPMLabel", {10, BelowCaption, 78, 20}, L"Tempo \uE5A0(BPM)");
    TempoEdit = MakeToolEdit(this, TempoPanel, L"TempoEdit", {92, BelowCaption, 76, 20}, true);
    TempoEdit->SetHint(L"|If you know the tempo");
    TempoEdit->OnChange = Bind<&TMEWAVPropForm::TempoEditChange>(this);
    TQuickLabel* const link = MakeToolLabel(this, TempoPanel, L"LinkLabel", {171, BelowCaption, 16, 20}, L"F");
    link->QuickFont().SetName(L"P_CvGlyphs");
    BeatLengthLabel =
        MakeToolLabel(this, TempoPanel, L"BeatLengthLabel", {190, BelowCaption, 78, 20}, L"Length \uE5A0(beats)");
    NumBeatsEdit = MakeToolEdit(this, TempoPanel, L"NumBeatsEdit", {270, BelowCaption, 76, 20}, true);
    NumBeatsEdit->SetHint(L"|If you know the length");
    NumBeatsEdit->OnChange = Bind<&TMEWAVPropForm::NumBeatsEditChange>(this);
    for (const auto& [name, left] : {std::pair(L"RoundTempoBtn", 92), std::pair(L"RoundNumBeatsBtn", 270)})
        MakeToolButton(this, TempoPanel, name, {left, row2, 76, 20}, L"Round",
                       Bind<&TMEWAVPropForm::RoundTempoBtnClick>(this));
    TempoSyncBox = MakeToolCheckBox(this, TempoPanel, L"TempoSyncBox", {10, row3, 96, 20}, L"Tempo-sync", false);
    TempoSyncBox->SetHint(L"|Check for rhythmic content");
    TempoSyncBox->OnClick = Bind<&TMEWAVPropForm::TempoSyncBoxClick>(this);
    MakeToolMenuButton(this, TempoPanel, L"TempoLimitBtn", {108, row3, 60, 20}, L"Limit", TempoLimitMenu);
    MakeToolMenuButton(this, TempoPanel, L"BPMDetectBtn", {174, row3, 90, 20}, L"Autodetect", TempoDetectMenu)
        ->SetHint(L"|Detect by scanning audio content (for songs)");
    MakeToolButton(this, TempoPanel, L"BPMDefBtn", {270, row3, 76, 20}, L"Default",
                   Bind<&TMEWAVPropForm::BPMDefBtnClick>(this))
        ->SetHint(L"|Default (project's) tempo");
}

void TMEWAVPropForm::BuildSampler() {
    constexpr int row2 = BelowCaption + Row, row3 = row2 + Row + 2;
    SamplerPanel = MakeFoldingPanel(this, L"SamplerPanel", L"Sampler", 171);
    std::vector<String> notes, hints;
    for (int note = 0; note < 128; note++) {
        notes.push_back(NoteName(note));
        hints.push_back(L"MIDI note " + IntToStr(note));
    }
    const auto combo = [&](const wchar_t* name, int left, int value, const wchar_t* hint) {
        TQuickCombo* const sel = MakeToolCombo(this, SamplerPanel, name, {left, BelowCaption, 62, 20}, notes, value);
        sel->Hints = hints;
        sel->SetHint(hint);
        sel->OnGetItemFlags = Bind<&TMEWAVPropForm::MiddleNoteSelGetItemFlags>(this);
        sel->OnChange = Bind<&TMEWAVPropForm::MiddleNoteSelChange>(this);
        return sel;
    };
    MakeToolLabel(this, SamplerPanel, L"MiddleNoteLabel", {10, BelowCaption, 90, 20}, L"Middle note");
    MiddleNoteSel = combo(L"MiddleNoteSel", 104, 60, L"|Middle mapping note");
    MakeToolLabel(this, SamplerPanel, L"LowNoteLabel", {172, BelowCaption, 22, 20}, L"low");
    LowNoteSel = combo(L"LowNoteSel", 194, 0, L"|Low mapping note");
    MakeToolLabel(this, SamplerPanel, L"HighNoteLabel", {260, BelowCaption, 24, 20}, L"high");
    HighNoteSel = combo(L"HighNoteSel", 284, 127, L"|High mapping note");

    MakeToolLabel(this, SamplerPanel, L"FineTuneLabel", {10, row2, 90, 20}, L"Fine tune \uE5A0(cents)");
    FineTuneEdit = MakeToolEdit(this, SamplerPanel, L"FineTuneEdit", {104, row2, 62, 20}, true);
    MakeToolButton(this, SamplerPanel, L"RoundPitchBtn", {172, row2, 50, 20}, L"Round",
                   Bind<&TMEWAVPropForm::RoundPitchBtnClick>(this));
    MakeToolButton(this, SamplerPanel, L"PitchDetectBtn", {224, row2, 70, 20}, L"Autodetect",
                   Bind<&TMEWAVPropForm::PitchDetectBtnClick>(this))
        ->SetHint(L"|Detect by scanning audio content (Escape stops it)");
    MakeToolButton(this, SamplerPanel, L"PitchDefBtn", {296, row2, 50, 20}, L"Default",
                   Bind<&TMEWAVPropForm::PitchDefBtnClick>(this));

    KBInnerBox = Make<TVectorPanel>(this, SamplerPanel, L"KBInnerBox", {10, row3, 336, 76});
    KBInnerBox->SetStyle(psSober);
    KBInnerBox->ScrollOptions += TQuickScrollBoxOptions{sbAutoHMax, sbPan};
    KBInnerBox->SetHScrollerSize(13);
    KBInnerBox->SetScrollerColor(ToolFormColor);
    MIDIKb = Make<TQuickVectorMIDIKb>(this, KBInnerBox, L"MIDIKb", {0, 0, 1000, 62});
    MIDIKb->SetMaxKey(131);
    MIDIKb->GutterSize = 11;
    MIDIKb->SetCursor(crHandPoint);
    MIDIKb->SetHint(L"|Select range & offset");
    MIDIKb->OnNoteOn = Bind<&TMEWAVPropForm::MIDIKbNoteOn>(this);
    MIDIKb->OnLayerChange = Bind<&TMEWAVPropForm::MIDIKbLayerChange>(this);
}

void TMEWAVPropForm::DoShow() {
    TMEBaseModalForm::DoShow();
    TQuickScroller* const scroller = KBInnerBox->Scroller(0);
    if (!scroller) return;
    const TRect key = MIDIKb->GetNoteKeyRect(MIDIKb->MiddleNote());
    scroller->ScrollTo((key.Left + key.Right - KBInnerBox->Width()) / 2.0, true, 0);
}

// ---- What the sample has, and what the user makes of it

void TMEWAVPropForm::ShowEditorState() {
    if (!Editor->Sample) return;
    const TWAVSample& sample = *Editor->Sample;
    NameEdit->SetText(sample.Title);
    InfoEdit->SetText(sample.Comment);
    SmpRateEdit->SetText(FloatToStr(sample.SampleRate));
    FormatSel->SetValue(sample.Format);
    NumChansSel->SetValue(sample.Channels - 1);

    int first, last;
    Editor->GetSelectionFrames(first, last);
    SelLength = double(last) - first + 1;
    if (SelLength != sample.Length) BeatLengthLabel->SetCaption(L"Sel \uE5A0(beats)");
    if (sample.Tempo != 0) TempoEdit->SetText(FloatToStr(sample.Tempo));
    TempoSyncBox->SetDown(sample.IsLoop);

    MiddleNoteSel->SetValue(sample.RootNote);
    LowNoteSel->SetValue(sample.LowestKey);
    HighNoteSel->SetValue(sample.HighestKey);
    MiddleNoteSelChange(nullptr);
    if (sample.FineTune != 0) FineTuneEdit->SetText(FloatToStr(sample.FineTune));
}

// Fields have line breaks of their own: a text that the user hasn't changed stays as it was.
static String GetText(const TQuickCustomMemo& field, const String& old) {
    if (field.Shows(old)) return old;
    String text;
    for (const wchar_t c : field.Text()) text += c == L'\r' ? String(L"\r\n") : String(1, c);
    return text;
}

// The same for numbers, of which a field shows fewer digits than there may be.
static double GetNumber(const TQuickCustomMemo& field, double old) {
    return field.Text() == FloatToStr(old) ? old : StrToFloatDef(field.Text(), old);
}

// Less than 1000 is in kHz: "192", "44.1", and "44,100", too.
static double GetRate(const TQuickCustomMemo& field, double old) {
    const double rate = GetNumber(field, old);
    return rate < 1000 && rate != old ? rate * 1000 : rate;
}

TSampleProperties TMEWAVPropForm::GetProperties() const {
    const TWAVSample& sample = *Editor->Sample;
    return {.Title = GetText(*NameEdit, sample.Title),
            .Comment = GetText(*InfoEdit, sample.Comment),
            .Rate = GetRate(*SmpRateEdit, sample.SampleRate),
            .Resample = ResampleBox->Down(),
            .Channels = NumChansSel->Value() + 1,
            .Format = FormatSel->Value(),
            .FineTune = GetNumber(*FineTuneEdit, sample.FineTune),
            .RootNote = MiddleNoteSel->Value(),
            .LowestKey = LowNoteSel->Value(),
            .HighestKey = HighNoteSel->Value(),
            .Tempo = GetNumber(*TempoEdit, sample.Tempo),
            .IsLoop = TempoSyncBox->Down()};
}

void TMEWAVPropForm::SaveToolSettings(bool save, TRegIniFile& ini) {
    StoreControlValues({InfoPanel, FormatPanel, TempoPanel, SamplerPanel}, ini, SettingsSection(), save);
}

static void SetFocused(TQuickEdit* field, const String& text) {
    field->SetText(text);
    field->SetFocus();
}

void TMEWAVPropForm::SmpRateEditChange(TObject*) {
    if (!HasEditor() || !Editor->Sample) return;
    const double now = Editor->Sample->SampleRate;
    // Only shown so: typing passes through the old rate, and what the user has chosen stays.
    ResampleBox->SetShowDisabled(GetRate(*SmpRateEdit, now) == now);
}

void TMEWAVPropForm::SetRateMenuClick(TObject* item) {
    SetFocused(SmpRateEdit, IntToStr(static_cast<TMenuItem*>(item)->Tag));
}

// ---- Tuning

TTuning TMEWAVPropForm::GetTuning() const {
    return {MiddleNoteSel->Value(), StrToFloatDef(FineTuneEdit->Text(), 0)};
}

void TMEWAVPropForm::ShowTuning(TTuning tuning) {
    FineTuneEdit->SetText(FloatToStr(tuning.Cents));
    MiddleNoteSel->SetValueEx(tuning.Note, true);
}

void TMEWAVPropForm::MiddleNoteSelGetItemFlags(TObject*, int index, TCIFlags& flags) {
    if (index > 0 && index % 12 == 0) flags += CIBreak;  // a column for each octave
}

void TMEWAVPropForm::MiddleNoteSelChange(TObject*) {
    MIDIKb->SetMiddleNote(MiddleNoteSel->Value());
    MIDIKb->SetLayerKey(0, LowNoteSel->Value());
    MIDIKb->SetLayerKey(1, HighNoteSel->Value());
}

void TMEWAVPropForm::MIDIKbLayerChange(TObject*) {
    MiddleNoteSel->SetValue(MIDIKb->MiddleNote());
    LowNoteSel->SetValue(MIDIKb->LayerMinKey());
    HighNoteSel->SetValue(MIDIKb->LayerMaxKey());
}

void TMEWAVPropForm::MIDIKbNoteOn(TObject*, int note, int) {
    MIDIKb->SetMiddleNote(note);
    MIDIKb->ReleaseAllNotes();  // a click only chooses
    MIDIKbLayerChange(nullptr);
}

void TMEWAVPropForm::PitchDefBtnClick(TObject*) {
    for (TQuickCombo* const sel : {MiddleNoteSel, LowNoteSel, HighNoteSel}) sel->ResetToDefault();
    FineTuneEdit->SetText(L"0");
}

void TMEWAVPropForm::RoundPitchBtnClick(TObject*) {
    ShowTuning(RoundTuning(GetTuning()));
    FineTuneEdit->SetFocus();
}

void TMEWAVPropForm::PitchDetectBtnClick(TObject*) {
    if (!HasEditor() || !Editor->Sample || Editor->Sample->IsEmpty()) return;
    const TWaitCursor wait;
    const TStatusText status(*Editor, L"Detecting middle note...");
    double pitch = -1;
    const bool isDone = RunUntilEscape([&] { pitch = TPitchDetector(*Editor->Sample).Detect(false); });
    if (isDone && pitch >= 0) ShowTuning(TuningOfPitch(pitch));
}

// ---- Tempo

void TMEWAVPropForm::TempoEditChange(TObject*) {
    if (!HasEditor() || !Editor->Sample) return;
    const double tempo = StrToFloatDef(TempoEdit->Text(), Editor->View->DefaultTempo);
    NumBeatsEdit->SetTextSilent(RoundToText(TempoToBeats(*Editor->Sample, SelLength, tempo), 3));
}

void TMEWAVPropForm::NumBeatsEditChange(TObject*) {
    if (!HasEditor() || !Editor->Sample) return;
    const double beats = StrToFloatDef(NumBeatsEdit->Text(), 1);
    TempoEdit->SetTextSilent(FloatToStr(BeatsToTempo(*Editor->Sample, SelLength, beats)));
}

void TMEWAVPropForm::BPMDefBtnClick(TObject*) {
    if (!HasEditor()) return;
    TempoEdit->SetText(FloatToStr(Editor->View->DefaultTempo));
    TempoSyncBox->SetDown(true);
}

void TMEWAVPropForm::TempoSyncBoxClick(TObject* sender) {
    if (TempoSyncBox->Down() && TempoEdit->Text().empty()) BPMDefBtnClick(sender);
}

void TMEWAVPropForm::RoundTempoBtnClick(TObject* sender) {
    const bool isTempo = static_cast<TComponent*>(sender)->Name == L"RoundTempoBtn";
    TQuickEdit* const field = isTempo ? TempoEdit : NumBeatsEdit;
    double value;
    if (TryStrToFloat(field->Text(), value)) SetFocused(field, FloatToStr(std::nearbyint(value)));
}

void TMEWAVPropForm::LimitTempoMenuClick(TObject* item) {
    const auto lowest = double(static_cast<TMenuItem*>(item)->Tag);
    SetFocused(TempoEdit, FloatToStr(LimitTempo(StrToFloatDef(TempoEdit->Text(), 0), lowest)));
}

void TMEWAVPropForm::TempoDetect1MenuClick(TObject*) {
    if (!HasEditor() || !Editor->Sample) return;
    const int beats = EstimateBeats(*Editor->Sample, SelLength, Editor->View->DefaultTempo);
    NumBeatsEdit->SetText(IntToStr(beats));
    TempoSyncBox->SetDown(beats > 0);
}

void TMEWAVPropForm::TempoDetect2MenuClick(TObject*) {
    DetectTempo([](TWAVSample& sample) { TTempoDetector(sample).Detect(TTempoMarkers::Downbeat); });
}

void TMEWAVPropForm::TempoDetect3MenuClick(TObject*) {
    DetectTempo([](TWAVSample& sample) {
        TTempoDetectorEx detector;
        detector.Detect(sample);
        detector.ApplyTempo(TTempoDetectorEx::TApply::Downbeat);
    });
}

template <class Detect>
void TMEWAVPropForm::DetectTempo(Detect detect) {
    if (!HasEditor() || !Editor->Sample || Editor->Sample->IsEmpty()) return;
    std::unique_ptr<TWAVSample> copy;  // the host needn't wait for the analysis
    {
        const TWaitCursor wait;
        const TStatusText status(*Editor, L"Detecting tempo...");
        copy = std::make_unique<TWAVSample>(*Editor->Sample, true);
        if (!RunUntilEscape([&] { detect(*copy); })) return;
    }
    Editor->Undo->Edit(L"detect tempo", ufTimeBase, MEUpdate_Format | MEUpdate_Regions | MEUpdate_Selection, [&] {
        Editor->View->ChangeTimeBase([&] { Editor->Sample->Assign(*copy, spRegions | spTempo); });
    });
    TempoEdit->SetText(FloatToStr(Editor->Sample->Tempo));
    TempoSyncBox->SetDown(Editor->Sample->Tempo != 0);
}
