// Creation and release, the four parameters, and the host's messages.
#include "plugin/TestPlug.h"

#include <windows.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "core/AllTools.h"
#include "core/FileTools.h"
#include "dsp/SoundProcs_Texts.h"
#include "plugin/EditorSnapshot.h"
#include "plugin/Units.h"
#include "ui/AnimClock.h"
#include "ui/menus/QuickPopupMenu.h"
#include "vcl/HostReport.h"

static const TZumblyPlugInfo PlugInfo = {1, "Halvorin", "Halvorin", 0x02C00000, NumParams, {}};

static const wchar_t DefaultImpulse[] = L"Default.wav";

// The host's folder of impulses, or the one that ships with the plug-in, which may lie anywhere.
static String FindImpulseFolder(const String& hostFolder) {
    static constexpr wchar_t folder[] = L"Data\\Patches\\Impulses\\";
    const String own = ModuleFolder() + folder, host = hostFolder + folder;
    return FileExistsQuiet(host + DefaultImpulse) || !FileExistsQuiet(own + DefaultImpulse) ? host : own;
}

TTestPlug::TTestPlug(int64_t tag, TZumblyPlugHost* host, TMakePlugWindow makeWindow) : TVeskZumblyPlug(tag, host) {
    Info = &PlugInfo;
    SampleSoftwareName = PlugInfo.LongName;
    Impulse.SetFormat(2, sfFloat32);
    Impulse.ImportSlices = true;
    EQMap.StoredDefault = 0.5;  // flat
    EQMap.Flags = 0;
    EQMap.Create();
    Work.resize(2 * 16384);
    Window = makeWindow(*this);
    ShowFlags();
    for (int i = 0; i < NumParams; ++i) Params[i] = Window->KnobValue(TKnob(i));
    ApplyAllParams();
    Window->SetSample(&Impulse);
    ImpulseFolder = FindImpulseFolder(HostFolder);
    OpenFile(ImpulseFolder + DefaultImpulse);
    Window->ClearUndo();
    Window->UpdateInfo();
    Link.Call(pmCreated, 0, 1);
}

// The host may do this below any call of ours, even one that works on the impulse. It loses sight of us at once; what
// is still at work finds everything in its place.
void TTestPlug::ReleasePlug() {
    Releasing = true;
    try {
        const TCallScope scope;
        Window->Leave();
    } catch (const std::exception&) {  // then the window goes with the rest
    }
    LeaveHost();
    AfterCalls([this] { delete this; });
}

TTestPlug::~TTestPlug() {
    FinishImpulse();
    Window->SetSample(nullptr);
    Window.reset();
}

// ---- Parameters

static float DryGain(int value) {
    const double g = value * 0.001;
    return g == 1 ? 1.0f : float((std::pow(11, g) - 1) / 10);
}

int32_t TTestPlug::HandleParam(int32_t index, int32_t value, int32_t flags) {
    if (index < 0 || index >= NumParams) return value;
    const TKnobRow& range = RowOf(TKnob(index));
    if (flags & pfHostScale) value = range.Min + Round(value / 65536.0 * (range.Max - range.Min));
    if (flags & pfSet) {
        value = std::clamp(value, range.Min, range.Max);
        const bool isOurs = value == Window->KnobValue(TKnob(index));  // the host repeats what the user has turned
        if (value != Params[index] && !isOurs) AutomatedTurn[index] = SettingsTurn.load();
    }
    return HandleWaitingParam(index, value, flags) ? value : TurnParam(index, value, flags);
}

int32_t TTestPlug::TurnParam(int32_t index, int32_t value, int32_t flags) {
    const TKnob knob = TKnob(index);
    if (flags & pfSet) {
        const THostLock lock(*PlugHost);
        Params[index] = value;
        if (knob == TKnob::Dry)
            Levels.Dry = DryGain(value);
        else if (knob == TKnob::InputWidth)
            Levels.Input.SetPanSeparation(0, 1, float(value * 0.001), false);
        else if (knob == TKnob::WetWidth)
            Levels.Wet.SetPanSeparation(0, 1, float(value * 0.001), false);
        else if (knob == TKnob::Wet)
            WetGain = WetLevel(value);
        LevelsChanged();
    }
    if (flags & pfGet) value = Params[index];
    if (flags & pfShowOnKnob) Window->SetKnob(knob, value, false);
    if (flags & pfShowHint) {
        if (knob == TKnob::Dry)
            Link.ShowLevelHint(Levels.Dry);
        else if (knob == TKnob::Wet)
            Link.ShowLevelHint(WetGain);
        else
            SendHint(SeparationToText(float(Params[index] * 0.001)));
    }
    return value;
}

void TTestPlug::ApplyAllParams() {
    for (int i = 0; i < NumParams; ++i) TurnParam(i, Params[i], pfSet | pfShowOnKnob);
}

static double PreDelayMs(int value) {
    return (std::pow(7, value / 1000.0) - 1) * (1000.0 / 12);
}

void TTestPlug::ImpulseKnobChanged() {
    PreDelayFrames = Round(PreDelayMs(Window->KnobValue(TKnob::PreDelay)) * AudioRenderer.SampleRate / 1000);
    SelfConvAmount = float(Window->KnobValue(TKnob::SelfConv) * 0.001);
    ImpulseStretch = float(std::exp2(Window->KnobValue(TKnob::Stretch) / 1000.0));
    EQMix = float(Window->KnobValue(TKnob::EQMix) * 0.001);
    Flags.Normalize = Window->IsDown(TPlugButton::Normalize);
    RequestImpulseUpdate();
}

void TTestPlug::KnobMoved(TKnob knob) {
    if (int(knob) < NumParams) {
        Link.ParamChangedByUser(int(knob), Window->KnobValue(knob));
        TurnParam(int(knob), Window->KnobValue(knob), SettingUp ? pfSet : pfSet | pfShowHint);  // as it is now
        return;
    }
    const int value = Window->KnobValue(knob);
    if (knob == TKnob::Tab) return;
    ImpulseKnobChanged();
    if (SettingUp) return;
    if (knob == TKnob::PreDelay)
        Link.ShowHint(IntToStr(Round(PreDelayMs(value))) + L"ms");
    else if (knob == TKnob::Stretch)
        Link.ShowPercentHint(Round(ImpulseStretch * 100), 100);
    else
        Link.ShowPercentHint(value, 1000);
}

void TTestPlug::ButtonClicked(TPlugButton button) {
    const bool down = Window->IsDown(button);
    switch (button) {
        case TPlugButton::Play:
            return SetPlaying(down);
        case TPlugButton::Stop:
            return StopPreview();
        case TPlugButton::Record:
            return SetRecording(down);
        case TPlugButton::Trigger:
            if (!Recording)
                TriggerImpulse = true;
            else
                Link.ShowWarning(L"Warning",
                                 L"The impulse should be triggered in another instance, placed before the effect to "
                                 L"record the impulse response from.\r\rPlease consult the help section related to "
                                 L"recording impulse responses.");
            return;
        case TPlugButton::Normalize:
            // Stays on while recording: a project saved meanwhile holds the raw sound, however loud. The end decides.
            if (RecordingFlushed && !SettingUp) Window->SetDown(button, true, false);
            return ImpulseKnobChanged();
        case TPlugButton::NoAutoScroll:
            Flags.NoAutoScroll = down;
            return;
        case TPlugButton::KeyboardInput:
            Flags.KeyboardInput = down;
            Link.Call(pmKeyboardInput, 0, down);
            return;
        case TPlugButton::NoEmbed:
            Flags.NoEmbed = down;
            return;
        case TPlugButton::Scrub:
        case TPlugButton::Logo:
            return;
    }
}

void TTestPlug::ShowFlags() {
    Window->SetDown(TPlugButton::NoAutoScroll, Flags.NoAutoScroll, false);
    Window->SetDown(TPlugButton::KeyboardInput, Flags.KeyboardInput, false);
    Window->SetDown(TPlugButton::NoEmbed, Flags.NoEmbed, false);
    Window->SetDown(TPlugButton::Normalize, Flags.Normalize, false);
}

TReverbStatus TTestPlug::GetStatus() {
    TReverbStatus status;
    status.PreviewPosition = Preview.ShownPosition();
    status.PreviewSpeed = Preview.ShownSpeed();
    status.PreviewLevel = Preview.TakeLevel();
    status.PreviewMoving = Preview.IsMoving();
    status.PreviewBegun = status.PreviewMoving || status.PreviewPosition > Preview.First();
    status.PreviewStopped = Preview.IsStopped();
    status.Recording = Recording;
    status.PreparingImpulse = UpdateRequests > 0;
    return status;
}

void TTestPlug::ShowErrorLater(const String& text) {
    {
        const std::lock_guard lock(HandoverLock);
        LaterError = text;
    }
    Window->Post(TPlugNews::Failed);
}

void TTestPlug::HandleNews(TPlugNews news) {
    try {
        if (news == TPlugNews::Recorded) FlushRecording();
        if (news == TPlugNews::PreviewEnded) StopPreview();
        if (news == TPlugNews::Opened) ApplyWaiting();
        if (news == TPlugNews::Failed) {
            std::unique_lock lock(HandoverLock);
            const String error = std::exchange(LaterError, {});
            lock.unlock();
            ShowError(error);
        }
    } catch (const Exception& error) {
        ShowError(error.Message());
    }
}

void TTestPlug::QueryName(int32_t section, int32_t index, int32_t, char* name) {
    if (section == 0 && index >= 0 && index < NumParams) std::strcpy(name, RowOf(TKnob(index)).Name);
}

void TTestPlug::SetLatency(int frames) {
    LatencyFrames = std::clamp(frames, 0, Round(5.0 * AudioRenderer.SampleRate));
    LatencyMs = LatencyFrames * 1000.0 / AudioRenderer.SampleRate;
    TellLatency();
}

void TTestPlug::TellLatency() {
    Link.Call(pmLatency, 0, LatencyFrames);
    Window->UpdateInfo();
}

// ---- Messages

intptr_t TTestPlug::ReceiveEvent(int32_t id, int32_t value) {
    if (id == 0) {
        float tempo;
        std::memcpy(&tempo, &value, 4);
        if (std::isfinite(tempo)) Window->SetHostTempo(tempo);
    }
    return TVeskZumblyPlug::ReceiveEvent(id, value);
}

void TTestPlug::SetSampleRate(int rate) {
    if (rate <= 0) return;
    const bool changed = rate != AudioRenderer.SampleRate;
    {
        const THostLock lock(*PlugHost);
        AudioRenderer.SetSampleRate(rate);
        Recorder.SetRate(rate);
        Preview.SetRate(rate);
    }
    if (std::exchange(IsRateKnown, true))
        LatencyFrames = Round(LatencyMs * rate / 1000);
    else
        LatencyMs = LatencyFrames * 1000.0 / rate;
    if (changed) TellLatency();
    if (changed) ImpulseKnobChanged();  // the prepared impulse belongs to the old rate
}

// Sizes that the host lets the user drag the editor to.
static void TellEditorLimits(double scale, int32_t* limits, int32_t* steps) {
    limits[0] = int32_t(WindowWidth * scale);
    limits[1] = int32_t(WindowMinHeight * scale);
    limits[2] = 65535;
    limits[3] = int32_t(WindowMaxHeight * scale);
    steps[0] = 1;
    steps[1] = 16;
}

intptr_t TTestPlug::HandleHostMessage(int32_t id, intptr_t index, intptr_t value) {
    const TCallScope scope;
    try {
        if (const intptr_t answer = TVeskZumblyPlug::HandleHostMessage(id, index, value)) return answer;
        return HandleMessage(id, index, value);
    } catch (const Exception& error) {
        ShowError(error.Message());  // the host can't catch what we throw
        return 0;
    }
}

intptr_t TTestPlug::HandleMessage(int32_t id, intptr_t index, intptr_t value) {
    switch (id) {
        case hmShowEditor:
            EditorHandle = Window->ShowIn(reinterpret_cast<void*>(value));
            if (value) {
                Window->SetDown(TPlugButton::Logo, true, false);
                ScrubRequests = 0;
            }
            return 0;
        case hmReset: {
            FinishImpulse();
            const THostLock hostLock(*PlugHost);
            Engine.Reset();
            TakeLevels();
            Rest();
            return 0;
        }
        case hmSampleRate:
            SetSampleRate(int32_t(value));
            FinishImpulse();
            return 0;
        case hmEditorLimits:
            TellEditorLimits(Window->DisplayScale(), reinterpret_cast<int32_t*>(index),
                             reinterpret_cast<int32_t*>(value));
            return 0;
        case hmTimeInfo:
            Window->SetHostTimeInfo(reinterpret_cast<const int32_t*>(value));
            return 0;
        case hmFileReference:
            ReferenceReplyText = int32_t(index) == 0 ? StringToUtf8(ReferencedFile()) : std::string();
            return ReferenceReplyText.empty() ? 0 : reinterpret_cast<intptr_t>(ReferenceReplyText.c_str());
        case hmLoadFile:
            OpenFile(Utf8ToString(reinterpret_cast<const char*>(value)));
            return 0;
        case hmFramePeriod:
            AcquireAnimClock();  // nothing may have moved yet
            SetAnimFramePeriod(int32_t(value));
            return 0;
        case hmSnapshot:
            TakeEditorSnapshot(EditorHandle, *reinterpret_cast<THostPicture*>(value));
            return 0;
        case hmLogo:
            Window->SetDown(TPlugButton::Logo, int32_t(value) == 1, false);
            return 0;
        case hmCommand:
            return HandleCommand(int32_t(index), int32_t(value));
        case hmKeyboardInput:
            Flags.KeyboardInput = value != 0;
            Window->SetDown(TPlugButton::KeyboardInput, Flags.KeyboardInput, false);
            return 0;
        default:
            return 0;
    }
}

// 1 when the command is one of ours.
intptr_t TTestPlug::HandleCommand(int command, int value) {
    // A release counts whatever has been opened since the press.
    if (value == 0 && (command == hcScrubMode || command == hcRewind || command == hcFastForward)) {
        if (command == hcScrubMode) ScrubMode = 0;
        EndScrub();
        return 1;
    }
    if (value == 0 && command == hcStop) {
        Window->SetDown(TPlugButton::Stop, false, false);
        return 1;
    }
    if (value == 0 && (command == hcSelectPlayed || command == hcLeft || command == hcRight))
        return Window->EditorCommand(command, value);
    if (IsReporting()) return 1;  // refused, as keys are then
    if (const int answer = QuickPopupMenuKey(command, value)) return answer;
    if (Window->IsModalDialogOpen() || Window->KnobValue(TKnob::Tab) == 1) return 0;
    const auto click = [&](TPlugButton button, bool down) { Window->SetDown(button, down, true); };
    switch (command) {
        case hcJog:
        case hcMove:
        case hcMoveToRegion:
            if (command == hcMoveToRegion && Window->EditorCommand(command, value)) return 1;
            MovePosition(Window->TimeToSamples(value * (ScrubMode == -2 ? 4 : 1) * Window->StepLength()), true);
            return 1;
        case hcSpeed:
            if (ScrubMode > 0) SetScrubSpeed(value * (3 * ScrubMode - 2) / 65536.0);
            return 1;
        case hcScrubMode:
            ScrubMode = value;
            if (value > 0) Window->SetDown(TPlugButton::Scrub, true, false);
            return 1;
        case hcPlay:
            if (value > 0) click(TPlugButton::Play, !Window->IsDown(TPlugButton::Play));
            return 1;
        case hcStop:
            if (value == 1) StopPreview();
            if (value == 2) click(TPlugButton::Stop, true);
            return 1;
        case hcRecord:
            if (value > 0) click(TPlugButton::Record, !Window->IsDown(TPlugButton::Record));
            return 1;
        case hcRewind:
        case hcFastForward:
            if (value == 2) BeginScrub((command == hcRewind ? -4 : 4) * (Playing ? 1 : 0.25));
            return 1;
        default:
            return Window->EditorCommand(command, value);
    }
}

// ---- Edits in the window. What sounds is the state before them, until the outermost one ends.

void TTestPlug::BeginImpulseEdit() {
    if (EditDepth == 0)
        BeforeEdit.reset(new TBeforeEdit{CollectSettings(), TWAVSample(Impulse, false), Snapshot, Window->Origin()});
    EditDepth++;
}

void TTestPlug::EndImpulseEdit(uint16_t flags) {
    EditedParts |= flags;
    if (--EditDepth > 0) return;
    BeforeEdit.reset();
    flags = std::exchange(EditedParts, uint16_t(0));
    if (flags & (efWaveform | efFormat)) Snapshot.reset();  // the rate counts too
    UpdatePreview();
    if (flags & (efWaveform | efFormat | efView | efRegions)) Window->UpdateInfo();
    if (flags & (efCurves | efWaveform | efFormat | efRegions)) ImpulseWanted = true;
    if (std::exchange(ImpulseWanted, false)) RequestImpulseUpdate();
}

void TTestPlug::EqualizerChanged() {
    if (EQMix > 0) RequestImpulseUpdate();
}
