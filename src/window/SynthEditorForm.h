#pragma once
// The plug-in's window: the knobs of the reverb above the editor of its impulse, and the equaliser on a second tab.
//
// The host shows SynthPanel in a window of its own; while it doesn't, the panel waits in this form, which is never
// seen. What a knob or button means is the reverb's business (plugin/Reverb.h): the handlers here report to it, or turn
// to the editor. SynthWindow.cpp is what the reverb sees of this form.
//
//     SynthEditorForm_Controls.cpp   which controls there are, and where
//     SynthEditorForm_Look.cpp       the panel's background, the texts about the sample, what follows the width
//     SynthEditorForm.cpp            what the buttons do
//     SynthEditorForm_Menus.cpp      the tool buttons, and what the window adds to the editor's menus
//     SynthEditorForm_Keys.cpp       typing, scrubbing, the host's commands for the editor
#include <array>
#include <atomic>

#include "editor/MEnvEditor.h"
#include "plugin/Reverb.h"
#include "tools/FrequencyView.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Forms.h"

// What other programs may send to the panel's window. They know the numbers.
enum TRemoteMessage : UINT {
    wmRecord = WM_USER + 334,  // W: 0 ends it
    wmPlay,                    // W: above 0 plays, 0 pauses, below 0 stops
    wmSelectPlayed,            // W: selects what is played until it comes with 0
};

// What the host shows.
class TSynthPanel : public TWPControlForm {
public:
    TMethod<void(const TMessage&)> OnRemote;  // gets a TRemoteMessage
    TNotifyEvent OnLeave;                     // the window is about to go: the host has destroyed its own
    TKeyEvent OnKeyFirst;                     // before the menus get it
    bool IsKeyRepeated = false;               // the key that comes was held down already
    void Dispatch(TMessage& message) override {
        if (message.Msg == CN_KEYDOWN || message.Msg == WM_KEYDOWN) IsKeyRepeated = WasKeyDown(message.LParam);
        if (message.Msg == CN_KEYDOWN && OnKeyFirst) {
            uint16_t key = LOWORD(message.WParam);
            OnKeyFirst(this, key, KeyDataToShiftState(message.LParam));
            message.Result = !key;
            if (message.Result) return;
        }
        if (message.Msg >= wmRecord && message.Msg <= wmSelectPlayed && OnRemote) return OnRemote(message);
        if (message.Msg == WM_DESTROY && OnLeave && !IsDestroying()) OnLeave(this);
        TWPControlForm::Dispatch(message);
    }
};

class TSynthEditorForm : public TForm {
public:
    explicit TSynthEditorForm(IReverb& reverb) : Reverb(reverb) {}

    void ShowIn(HWND hostWindow);  // null hides it
    void Post(TPlugNews news);     // any thread

    void SetRecording(bool recording);  // what must not be touched meanwhile is disabled
    void UpdateInfoText();
    void UpdateLatencyText();
    void UpdateUndoHint();
    void PlayPositionMoved();
    void SyncKbInput(bool on);
    void TabSelChange(TObject*);
    bool EditorCommand(int command, int value);  // False: it isn't one for the editor
    void EndWork();                              // what works on the impulse or the equaliser, a recording included
    void ShowTrials(bool value);
    void Leave();  // for good
    bool OwnsControl(const TComponent* component) const;

    IReverb& Reverb;

    // ---- Controls
    TSynthPanel* SynthPanel = nullptr;
    TWPControl* EQPanel = nullptr;
    TMEnvEditor *WAVEditor = nullptr, *EnvEditor = nullptr;
    std::array<TVectorWheel*, NumKnobs> Knobs{};  // by TKnob; the tab isn't one
    TVectorWheel* UpdateImpulseWheel = nullptr;   // turns while a new impulse is being prepared
    TQuickBtn *PlayBtn = nullptr, *StopBtn = nullptr, *RecBtn = nullptr, *TrigImpBtn = nullptr, *BrowseBtn = nullptr;
    TQuickBtn *FormatIcon = nullptr, *NumChansIcon = nullptr, *LatencyBtn = nullptr, *ScrubBtn = nullptr;
    TQuickBtn *VisBtn = nullptr, *CFEditingBtn = nullptr, *NoAutoScrollBtn = nullptr;
    TQuickBtn *TabSel = nullptr, *LogoBtn = nullptr;
    TVectorCheckBox *NormBtn = nullptr, *KbInputBtn = nullptr;
    TQuickLabel *SmpRateLabel = nullptr, *NameLabel = nullptr, *SelLabel = nullptr;
    TQuickPopupMenu* DelayMenu = nullptr;
    TQuickMenuItem *NoEmbedAudioMenu = nullptr, *AboutMenu = nullptr;

    enum TTool {
        FileMenuBtn,
        FormatMenuBtn,
        EditMenuBtn,
        ToolsMenuBtn,
        RegionsMenuBtn,
        ViewMenuBtn,
        SnapMenuBtn,
        SelectMenuBtn,
        ZoomMenuBtn,
        UndoBtn,
        NormalizeBtn,
        FadeInBtn,
        FadeOutBtn,
        ScriptBtn,
        StretchBtn,
        ReverbBtn,
        BlurBtn,
        EqualizeBtn,
        SaveAsBtn,
        DragBtn,
        NumTools
    };
    std::array<TQuickBtn*, NumTools> ToolButtons{};
    bool NoEmbed = true;  // the impulse may stay a file beside the project

    // ---- For the class library
    void Build() override;
    void AfterCreation() override;
    void Shutdown() override;

private:
    static LRESULT CALLBACK HandleNews(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void SynthPanelRemote(const TMessage& message);
    void BuildKnobs();
    void BuildTransport();
    void BuildInfoLine();
    void BuildTools();
    void BuildEditors();
    void BuildMenus();

    void EndInput(TObject*);  // closes menus and dialogs, and ends drags and held keys

    // ---- Look
    void PaintBackground();
    void PaintTopFrame(class IAggRenderer& renderer, int width, float shift);
    void PaintBackgroundTexts(TDIB& dib);
    void SynthPanelResize(TObject*);
    void LayOutTools();
    void TabSelPaintCaption(TObject*);
    void NoAutoScrollBtnPaintCaption(TObject*);
    void VisBtnGetText(TObject*, int value, String& text);
    void NumChansIconGetText(TObject*, int value, String& text);
    void FormatIconGetText(TObject*, int value, String& text);
    void EditorTick();

    // ---- Knobs and buttons
    void WheelChange(TObject* sender);
    void ButtonClick(TObject* sender);  // of those whose Tag is a TPlugButton
    void CFEditingBtnClick(TObject*);
    void VisBtnClick(TObject*);
    void Browse(String name);
    void BrowseBtnClick(TObject*);
    void BrowseBtnMouseDown(TObject*, TMouseButton button, TShiftState, int, int);
    void LogoBtnMouseDown(TObject*, TMouseButton button, TShiftState, int, int);
    void ToolClick(TObject* sender);
    void ToolMouseDown(TObject* sender, TMouseButton button, TShiftState, int, int);
    void ToolMouseUp(TObject*, TMouseButton button, TShiftState, int, int);
    void EnableTools(bool value);
    void DragBtnMouseDown(int x, int y, bool copy);
    void DragBtnMouseMove(TObject*, TShiftState, int x, int y);
    void MenuBtnBeforePopup(TObject*, TPoint& p) { --p.Y; }
    void ShowButtonText(TQuickBtn* button, const String& text, bool light);
    void WAVOptionsMenuPopup(TObject* sender);
    void WAVOptionsMenuOpenWindow(TObject* sender, TQuickPopupMenuWindow* window);
    void AddFileMenuItems();
    void NoEmbedAudioMenuClick(TObject*);
    void AboutPicMenuMeasureItem(TObject*, TCanvas*, int& width, int& height);
    void AboutPicMenuDrawItem(TObject*, TCanvas* canvas, const TRect& rect, bool);
    void UndoMenuClick(TObject* sender);
    void UndoBackMenuClick(TObject* sender);
    void SampleLabelMouseDown(TObject* sender, TMouseButton button, TShiftState, int x, int y);
    void FormatIconClick(TObject*);
    enum TLatencyMenu { LatencyReset, LatencyInMs, LatencyInSamples };
    void SetLatencyMenuClick(TObject* sender);
    void LatencyBtnMouseWheel(TObject*, TShiftState shift, int wheelDelta, TPoint, bool& handled);
    void SynthPanelContextPopup(TObject*, TPoint, bool& handled) { handled = true; }
    void SynthPanelMouseWheel(TObject* sender, TShiftState shift, int wheelDelta, TPoint pos, bool& handled);

    // ---- The editors
    std::shared_ptr<const TWAVSample> EditorCopySample(TObject*) { return Reverb.CopyImpulse(); }
    std::shared_ptr<const TOwnerSettings> EditorGetSettings(TObject*) { return Reverb.GetSettings(); }
    void EditorSetSettings(TObject*, const TOwnerSettings& settings) { Reverb.SetSettings(settings); }
    void EditorBeginUpdate(TObject*, TMEUpdate) { Reverb.BeginImpulseEdit(); }
    void EditorEndUpdate(TObject*, TMEUpdate flags);
    void EditorShowHint(TObject*, const String& text) { Reverb.GetHost().ShowProgress(text); }
    intptr_t EditorEvent(TObject* sender, TMEHostEvent event, int index, intptr_t value);
    void EQEndUpdate(TObject*, TMEUpdate) { Reverb.EqualizerChanged(); }
    void EQPaintBackground(TObject*);
    void EQValueText(TObject*, double value, int axis, String& text);
    void EQIntoImpulseMenuClick(TObject*);
    void DrawEqualizerView();

    // ---- Keys and scrubbing
    void SynthPanelKeyFirst(TObject*, uint16_t& key, TShiftState shift);
    void SynthPanelKeyDown(TObject*, uint16_t& key, TShiftState shift);
    void SynthPanelKeyUp(TObject*, uint16_t& key, TShiftState);
    bool HandleKey(int key, TShiftState shift);
    bool IsEditKey(TShortCut key) const;
    void PressScrubKey(int key, TShiftState shift);
    bool ReleaseKey(int key);  // False: it wasn't held
    void ReleaseLostKeys();    // whose release goes to somebody else
    void ToggleHeight();
    void ScrubBtnMouseDown(TObject*, TMouseButton button, TShiftState shift, int x, int y);
    void ScrubBtnMouseMove(TObject*, TShiftState, int, int);
    void ScrubBtnMouseUp(TObject*, TMouseButton, TShiftState, int, int);
    void SetScrubbing(bool start);
    double PlayTime();  // the snapped time of the preview's position

    std::atomic<HWND> NewsWindow = nullptr;
    std::atomic<bool> Posted[NumNews] = {};

    std::unique_ptr<TFrequencyView> EqualizerView;
    TMEnvEditor* ActiveEditor = nullptr;  // the one that is seen
    static constexpr double NoScrub = 100;
    double ScrubSpeed = NoScrub;  // of a drag on the scrub button
    std::vector<int> HeldKeys;    // that scrub or select until they are released
    double ScrubStart = -1;       // the time where a selection by keys has begun
    float PreviewMeter = -10;     // how bright the play cursor is
    int IndicatorStart = 0;       // of the turning wheel, in milliseconds
    bool IsIndicating = false;
};
