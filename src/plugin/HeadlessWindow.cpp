// The plug-in's window without anything to see: all of its state, none of its pixels.
#include <windows.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <vector>

#include "formats/SmpLoader.h"
#include "plugin/Reverb.h"
#include "vcl/SyncObjs.h"

namespace {
constexpr UINT wmNews = WM_USER;

class THeadlessWindow final : public IPlugWindow {
public:
    explicit THeadlessWindow(IReverb& reverb);
    ~THeadlessWindow() override;

    void* ShowIn(void*) override { return nullptr; }
    double DisplayScale() const override { return 1; }
    bool IsModalDialogOpen() const override { return false; }
    void Post(TPlugNews news) override;

    int KnobValue(TKnob knob) const override { return Knobs[size_t(knob)]; }
    void SetKnob(TKnob knob, int value, bool notify) override;
    bool IsDown(TButton button) const override { return Buttons[size_t(button)]; }
    void SetDown(TButton button, bool down, bool notify) override;
    void SetRecording(bool recording) override { SetDown(TButton::Record, recording, false); }
    void UpdateInfo() override {}
    void EditorCommand(int command, int value) override;

    void SetSample(TWAVSample* sample) override;
    bool LoadFile(const String& fileName) override;
    bool IsModified() const override { return Modified; }
    void SetModified(bool modified) override { Modified = modified; }
    TEditVol& AmpEnvelopes() override { return AmpMaps; }
    void SetHostTempo(double tempo) override { Tempo = tempo; }
    double HostTempo() const override { return Tempo; }
    void SetHostTimeInfo(const int32_t*) override {}

    void SaveUndoAudio(const String&) override { UndoSample = std::make_unique<TWAVSample>(*Sample, true); }
    void BeginEdit(uint16_t flags) override;
    void EndEdit() override;
    void SetStatusText(const String& text) override { Reverb.GetHost().ShowProgress(text); }

    TEditorView View() const override { return CurrentView; }
    void SetView(const TEditorView& view) override { CurrentView = view; }
    bool GetSelectionFrames(int& first, int& last) const override;
    double PlayStart() const override { return -1; }
    void FollowPlayPosition(double, bool) override {}
    double StepLength() const override { return 0.001; }
    double SamplesToTime(double frames) const override;
    double TimeToSamples(double time) const override;

private:
    static LRESULT CALLBACK HandleMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void Undo();
    void UpdateTimeRange();  // the envelopes span the whole sample

    IReverb& Reverb;
    HWND Messages;  // takes the news of other threads to the user interface's thread
    std::atomic<bool> Posted[NumNews] = {};
    std::array<int, NumKnobs> Knobs;
    std::array<bool, NumButtons> Buttons{};

    TWAVSample* Sample = nullptr;
    std::unique_ptr<TWAVSample> UndoSample;
    TEditVol AmpMaps;
    TEditorView CurrentView;
    std::vector<uint16_t> Edits;  // the flags of those begun and not ended
    bool Modified = false, TempoMode = false;
    double Tempo = 120;
};

HINSTANCE OwnModule() {
    HMODULE module = nullptr;
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<LPCWSTR>(&OwnModule), &module);
    return module;
}

constexpr wchar_t ClassName[] = L"HalvorinMessages";

THeadlessWindow::THeadlessWindow(IReverb& reverb) : Reverb(reverb) {
    for (int i = 0; i < NumKnobs; ++i) Knobs[size_t(i)] = KnobRange(TKnob(i)).Default;
    Buttons[size_t(TButton::Normalize)] = true;
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = HandleMessage;
    windowClass.hInstance = OwnModule();
    windowClass.lpszClassName = ClassName;
    RegisterClassW(&windowClass);  // fails when another instance has done it
    Messages = CreateWindowExW(0, ClassName, nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, OwnModule(), nullptr);
    if (!Messages) throw EOSError(GetLastError());
    SetWindowLongPtrW(Messages, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
}

THeadlessWindow::~THeadlessWindow() {
    DestroyWindow(Messages);
    UnregisterClassW(ClassName, OwnModule());  // the last instance succeeds
}

void THeadlessWindow::Post(TPlugNews news) {
    if (!Posted[int(news)].exchange(true)) PostMessageW(Messages, wmNews, WPARAM(news), 0);
}

LRESULT CALLBACK THeadlessWindow::HandleMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != wmNews || wParam >= NumNews) return DefWindowProcW(window, message, wParam, lParam);
    auto& self = *reinterpret_cast<THeadlessWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    self.Posted[wParam] = false;
    self.Reverb.HandleNews(TPlugNews(wParam));
    return 0;
}

void THeadlessWindow::SetKnob(TKnob knob, int value, bool notify) {
    const TKnobRange& range = KnobRange(knob);
    Knobs[size_t(knob)] = std::clamp(value, range.Min, range.Max);
    if (notify) Reverb.KnobMoved(knob);
}

void THeadlessWindow::SetDown(TButton button, bool down, bool notify) {
    Buttons[size_t(button)] = down;
    if (notify) Reverb.ButtonClicked(button);
}

// The commands on the view and on menus have nothing to act on here.
void THeadlessWindow::EditorCommand(int command, int value) {
    if (command == hcUndo && value > 0) Undo();
}

// Undo twice is redo.
void THeadlessWindow::Undo() {
    if (!UndoSample || !Sample) return;
    Reverb.StopRecording();
    auto current = std::make_unique<TWAVSample>(*Sample, true);
    const TEditScope edit(*this, efAll);
    Sample->Assign(std::move(*UndoSample), spAllButData | spTakeData);
    UndoSample = std::move(current);
}

// ---- The sample

void THeadlessWindow::SetSample(TWAVSample* sample) {
    Sample = sample;
    CurrentView = {};
    AmpMaps.FreeMaps();
    if (!Sample) return;
    AmpMaps.CreateMaps(1);
    UpdateTimeRange();
}

void THeadlessWindow::UpdateTimeRange() {
    TempoMode = Sample->IsLoop && Sample->Tempo >= 10 && Sample->Tempo <= 999;
    const double total = SamplesToTime(std::max(Sample->Length, 1));
    if (AmpMaps.NeutralState(15) == 2)
        AmpMaps.ResetMaps(total, 15);
    else
        for (int i = 0; i < TEditVol::NumMaps; ++i) AmpMaps.Map(i).FixedLength = total;
}

bool THeadlessWindow::LoadFile(const String& fileName) {
    const std::unique_ptr<TWAVSample> loaded = LoadReplacement(*Sample, fileName);
    if (!loaded) {
        Reverb.GetHost().ShowWarning(L"Error", L"Error while loading the file.");
        return false;
    }
    Reverb.StopRecording();
    SaveUndoAudio(L"load");
    {
        const TEditScope edit(*this, efAll);
        AmpMaps.ResetMaps(1, 15);
        Sample->Assign(std::move(*loaded), spReplacement);
    }
    Modified = false;
    return true;
}

void THeadlessWindow::BeginEdit(uint16_t flags) {
    Edits.push_back(flags);
    if (flags & (efWaveform | efFormat | efRegions)) Modified = true;
    Reverb.BeginImpulseEdit();
}

void THeadlessWindow::EndEdit() {
    const uint16_t flags = Edits.back();
    Edits.pop_back();
    if (Sample && (flags & (efWaveform | efFormat | efRegions))) UpdateTimeRange();
    Reverb.EndImpulseEdit(flags);
}

bool THeadlessWindow::GetSelectionFrames(int& first, int& last) const {
    first = last = 0;
    if (!Sample || Sample->IsEmpty()) return false;
    last = Sample->Length - 1;
    if (CurrentView.SelEnd < 0) return false;
    // Clamped before they are rounded: a project may hold any number.
    const auto frameAt = [&](double time) { return Round(std::clamp<double>(TimeToSamples(time), 0, Sample->Length)); };
    first = std::min(frameAt(CurrentView.SelStart), last);
    last = std::clamp(frameAt(CurrentView.SelEnd) - 1, first, last);
    return true;
}

// A unit of time is a beat of a sample that has a tempo, and half a second otherwise.
double THeadlessWindow::SamplesToTime(double frames) const {
    return TempoMode ? Sample->FramesToBeats(frames, Tempo) : Sample->FramesToMs(frames) * 0.002;
}

double THeadlessWindow::TimeToSamples(double time) const {
    return TempoMode ? Sample->BeatsToFrames(time, Tempo) : Sample->MsToFrames(time * 500);
}
}  // namespace

std::unique_ptr<IPlugWindow> CreatePlugWindow(IReverb& reverb) {
    return std::make_unique<THeadlessWindow>(reverb);
}
