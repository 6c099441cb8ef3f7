#pragma once
// The sample editor: a frame that shows a sample as waveform or spectrum, or an envelope as a curve of points, or a
// curve over a sample; and lets the user shape it.
//
// TMEnvEditor holds the attached object, the selection and the edit under way. How it is shown and what can be done
// with it stands in parts of its own, each with its state and its handlers:
//
//     View       zoom; times and levels as pixels       EditorView.h
//     Markers    play positions                         PlayMarkers.h
//     Look       colours and fonts                      EditorLook.h
//     Painter    draws the view                         EditorPainter.h
//     Mouse      clicks, drags, touch; envelope points  EditorMouse.h
//     Undo       the history                            UndoHistory.h
//     Menus      the popup menus and their state        EditorMenus.h
//     Commands   edit and sample commands, amp lanes    EditorCommands.h
//     Regions    regions, markers, loop, slicing        EditorRegions.h
//     Envelopes  wheels and commands of curves          EnvelopeCommands.h
//     Files      load, save, export, drag out           EditorFiles.h
//     Drops      dropped files, curves from files       EditorDrops.h
//     Tools      the dialogs                            EditorTools.h
//
// An owner attaches a sample or an envelope (which stay his), and is told of every edit by OnBeginUpdate and
// OnEndUpdate. Sound is made from copies, so an edit may take its time. UI thread only.
#include <vector>

#include "dsp/DSP_MEnvelopeKinds.h"
#include "editor/EditorLook.h"
#include "editor/EditorOptions.h"
#include "editor/EditorView.h"
#include "editor/PlayMarkers.h"
#include "editor/SampleOrigin.h"
#include "sample/EditVol.h"
#include "ui/forms/WPFrame.h"
#include "ui/menus/QuickPopupMenu.h"

class TEditorCommands;
class TEditorDrops;
class TEditorFiles;
class TEditorMenus;
class TEditorMouse;
class TEditorPainter;
class TEditorRegions;
class TEditorTools;
class TEnvelopeCommands;
class THQWAVScope;
class TPaintBoxSelector;
class TQuickBtn;
class TQuickLabel;
class TQuickPaintBox;
class TQuickScroller;
class TUndoHistory;
class TVectorCheckBox;
class TVectorWheel;
class TWPControl;

// What an edit touches.
enum TMEUpdateFlags : uint16_t {
    MEUpdate_Points = 0x0001,
    MEUpdate_Tensions = 0x0002,
    MEUpdate_TempoBased = 0x0004,
    MEUpdate_Global = 0x0008,
    MEUpdate_Enable = 0x0010,
    MEUpdate_ADSR = 0x0020,
    MEUpdate_LFOParam = 0x0040,
    MEUpdate_Waveform = 0x0080,
    MEUpdate_Format = 0x0100,
    MEUpdate_Selection = 0x0200,
    MEUpdate_Regions = 0x0400,
    MEUpdate_NoiseThres = 0x0800,
    MEUpdate_All = 0x0FFF,
    MEUpdate_Curve = MEUpdate_All & ~(MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Regions),  // the sample stays
};
using TMEUpdate = uint16_t;

// What the editor tells its owner through OnDispatcher. The plug-in's window answers Play, AutoScroll, ViewOptions,
// PreviewSample, PlayPosition and EndWork. At StopPlayback it plays on: what sounds is a copy that no edit touches.
enum class TMEHostEvent {
    Play = 0,          // value 1 starts, 0 stops; index 1: the selection over and over
    CursorDrag = 1,    //
    AutoScroll = 2,    // value 0: off; answers whether it was on
    StopPlayback = 3,  // something follows that would disturb an owner who plays the sample itself
    ViewOptions = 4,   //
    SampleTempo = 5,
    GridDivisor = 6,  // asks for one
    Regions = 7,
    RegionPreview = 8,
    PreviewSample = 9,  // value: the sample, which the owner takes by answering 1
    TimeBase = 10,
    PlayPosition = 11,  // asks for it, as a frame
    EndWork = 12,       // the owner ends what it does with the sample or curve itself
};

// What the editor posts to itself, to be done once the present message is.
enum TEditorMessage : unsigned {
    WM_POPUPMENU = WM_USER + 333,  // W: the index for PopupMenuAt
    WM_WARNING,
    WM_FITDROPPED,
};

enum TEditMode { emSample = -1, emEnvelope, emLFO, emMap };
enum TPanelFlag : uint8_t { pfEnvelope = 1, pfLFO = 2, pfGlobal = 8, pfLanes = 16 };

class TMEnvEditor : public TWPFrame, public TEditorOptions {
public:
    TMEnvEditor();
    ~TMEnvEditor() override;

    // ---- What is shown
    TWAVSample* Sample = nullptr;          // null when an envelope is
    TCustomMEnvelope* Envelope = nullptr;  // over a sample: the amp lane that is being drawn
    TEditVol AmpMaps;                      // the four amp lanes
    int AmpMapIndex = -1;                  // the one that is edited, -1 none
    int EditMode = emEnvelope;
    uint8_t CurrentShape = esSingleCurve;  // these two: of new points
    float CurrentTension = 0;
    const TSampleOrigin& Origin() const { return FOrigin; }  // of the sample
    void SetOrigin(TSampleOrigin origin);      // an edit under way then leaves it like that; the others update it
    void KeepOrigin() { IsOriginSet = true; }  // the same for the present one
    // Before another sample or curve takes the place of the one that is shown, whoever brings it: ends every tool,
    // dialog, menu and drag that works on the old one, as if the user had cancelled it. None touches the new one.
    void EndWork();
    void SetSample(TWAVSample* sample);            // null before the owner frees it
    void AttachSample(TWAVSample* sample);         // the history stays
    void SetEnvelope(TCustomMEnvelope* envelope);  // starts a new history
    void AttachEnvelope(TCustomMEnvelope* envelope);

    // ---- Edits. Use TEditorEdit; edits nest, and each tells the owner twice.
    void BeginEdit(TMEUpdate flags);
    void EndEdit(bool repaint);
    int EditDepth() const { return int(EditStack.size()); }
    // Keeps the edges of an edited range free of clicks: captures them, then fades between old and new
    // (CrossfadeEdges.h names the flags). Without CrossfadeEditing it does nothing. No sample: the editor's; no range:
    // the selection.
    void CrossfadeEdges(int flags, TWAVSample* sample = nullptr, int first = -1, int last = -1);

    // ---- Selection
    double SelStart = -1, SelEnd = -1;  // SelEnd is -1 when nothing is selected
    void SetSelection(double a, double b);
    void SelectFrames(int first, int last);
    bool HasSelection() const { return SelEnd >= 0; }
    bool GetSelectionFrames(int& first, int& last) const;  // False: nothing selected, so the whole sample
    void ShowSelectionStatus();
    TRect GetSelectionRect() const;
    TRect GetScrollerSelectionRect() const;
    double GetPlayStart() const;                   // where a selection has begun that is still empty, or -1
    void SelLeftMenuClick(TObject* sender);        // Tag 0: select what lies before the selection, 1: what follows
    void SelPrevRegionMenuClick(TObject* sender);  // Tag: -1 or 1

    // ---- Regions as places to go
    void SelectNextRegion(int delta);
    void SelectRegion(int index);
    int CurrentRegion() const;
    double RegionPosFrom(double time, int delta) const;

    // ---- Layout
    int PanelFlags = pfEnvelope | pfLFO | pfGlobal | pfLanes;
    int TimeScrollerHeight = 19;  // at 96 PPI; negative keeps the control's own
    bool ShowTimeScroller = true;
    void ArrangeControls();
    void LayoutTimeScroller();
    void ArrangeButtons();
    void Repaint() override;

    // ---- Modes that its buttons show
    bool Snap = false, Slide = true, StepMode = false, Frozen = false, PointsVisible = true;
    bool RegionsLocked = false;
    bool AllowRegions = true;   // they can be dragged, and have a menu
    bool AllowStepMode = true;  // there is a button for it
    int LastRegion = NoRegion;  // the one that was last selected as such
    void SetStepDown(bool down);
    void SetSnapDown(bool down);
    void SetSlideDown(bool down);
    void SetCrossfadeEditing(bool value);
    void SyncRegionLock();
    float NoiseLevel = 0.02f;
    void SetEnvDisplayLevel(float level);
    void SetViewNoise(bool on);

    // ---- Settings and folders
    String SettingsPath;  // empty: nothing is stored
    void LoadSaveSettings(bool save);
    String& GetDataFolder() const;  // the remembered one of the edit mode
    void BuildGradientMenu();
    void LoadSpectrumGradient();

    // ---- The owner
    TMethod<void(TObject*sender, TMEUpdate flags)> OnBeginUpdate, OnEndUpdate;
    TMethod<void(TObject* sender, const String& text)> OnShowHint;
    TMethod<void(TObject* sender, double value, int axis, String& text)> OnGetValueHint;
    TMethod<void(TObject* sender, double time, TColor& line, TColor& fill)> OnAdjustColumn;
    TMethod<intptr_t(TObject* sender, TMEHostEvent event, int index, intptr_t value)> OnDispatcher;
    // A copy of the sample as it is now that nobody will change, if the owner has one: saves making it for an undo
    // step.
    TMethod<std::shared_ptr<const TWAVSample>(TObject* sender)> OnCopySample;
    // The owner's settings that belong to the sound, for undo steps that change them too (ufSettings).
    TMethod<std::shared_ptr<const TOwnerSettings>(TObject* sender)> OnGetSettings;
    TMethod<void(TObject* sender, const TOwnerSettings& settings)> OnSetSettings;  // within an edit
    TNotifyEvent OnPaintGrid, OnPaintGhosts;
    TMethod<void(TObject* sender, int point, int x, int y)> OnSelectPoint;
    intptr_t NotifyHost(TMEHostEvent event, int index = 0, intptr_t value = 0);
    void SetStatusText(const String& text);
    void ShowWarning(const String& text);        // again when the running command, which may tell its result, has ended
    void PopupMenuAt(int index, bool deferred);  // the main menu, open at that item of its first level

    // ---- Parts
    const std::unique_ptr<TEditorView> View;
    const std::unique_ptr<TPlayMarkers> Markers;
    const std::unique_ptr<TEditorLook> Look;
    std::unique_ptr<TEditorPainter> Painter;
    std::unique_ptr<TEditorMouse> Mouse;
    std::unique_ptr<TUndoHistory> Undo;
    std::unique_ptr<TEditorMenus> Menus;
    std::unique_ptr<TEditorCommands> Commands;
    std::unique_ptr<TEditorRegions> Regions;
    std::unique_ptr<TEnvelopeCommands> Envelopes;
    std::unique_ptr<TEditorFiles> Files;
    std::unique_ptr<TEditorDrops> Drops;
    std::unique_ptr<TEditorTools> Tools;
    TOwned<THQWAVScope> Scope;  // draws waveform and spectrum; there from the first sample on

    // ---- Controls (MEnvEditor_Form.cpp builds them)
    TQuickPaintBox* EnvVisual = nullptr;
    TQuickScroller *TimeScroller = nullptr, *LevelScroller = nullptr;
    TWPControl *LFOPanel = nullptr, *EnvPanel = nullptr, *GlobalPanel = nullptr;
    TVectorWheel *LFOSpeedWheel = nullptr, *LFOTensionWheel = nullptr, *LFOSkewWheel = nullptr, *LFOPWWheel = nullptr;
    TVectorWheel *EnvAttWheel = nullptr, *EnvDecWheel = nullptr, *EnvSusWheel = nullptr, *EnvRelWheel = nullptr;
    TQuickLabel *LFOSpeedLabel = nullptr, *LFOTensionLabel = nullptr, *LFOSkewLabel = nullptr, *LFOPWLabel = nullptr;
    TQuickLabel *EnvAttLabel = nullptr, *EnvDecLabel = nullptr, *EnvSusLabel = nullptr, *EnvRelLabel = nullptr;
    TVectorCheckBox *LFOGlobalBtn = nullptr, *LFOTempoBtn = nullptr, *LFOEnableBtn = nullptr;
    TVectorCheckBox *EnvGlobalBtn = nullptr, *EnvTempoBtn = nullptr, *EnvEnableBtn = nullptr;
    TQuickBtn *MenuBtn = nullptr, *UndoBtn = nullptr, *VisModeBtn = nullptr, *ViewNoiseBtn = nullptr;
    TQuickBtn *ViewPointsBtn = nullptr, *FreezeBtn = nullptr, *CFEditingBtn = nullptr;
    TQuickBtn *StepBtn = nullptr, *SnapBtn = nullptr, *SlideBtn = nullptr;
    TPaintBoxSelector* EditVolSel = nullptr;

    // ---- For the class library
    void Init() override;
    void Build() override;
    void Loaded() override;
    void Resize() override;
    void Shutdown() override;
    void Paint() override;
    TRect GetRect_Opacity() override;
    TRect GetRect_Outside() override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;
    void CreateWnd() override;

private:
    void CreateParts();
    void BuildView();
    void BuildEnvPanel();
    void BuildLFOPanel();
    void BuildGlobalPanel();

    String Warning;  // the last one

    void CreateScope();
    void DetachSample();
    void ShowEnvelopeSettings();

    void VisModeBtnClick(TObject* sender);
    void ViewNoiseBtnClick(TObject* sender);
    void ViewPointsBtnClick(TObject* sender);
    void FreezeBtnClick(TObject* sender);
    void CFEditingBtnClick(TObject* sender);
    void SlideBtnClick(TObject* sender);  // of SlideBtn, SnapBtn and StepBtn
    void GlobalPanelPaint(TObject* sender);
    void GlobalPanelDblClick(TObject*);
    void GlobalPanelMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int x, int y);
    void MenuBtnBeforePopup(TObject*, TPoint& p);
    void GradientItemClick(TObject* sender);

    std::vector<TMEUpdate> EditStack;
    TSampleOrigin FOrigin;
    TMEUpdate EditedParts = 0;              // by the outermost edit and those in it
    bool IsOriginSet = false;               // in the course of it
    std::unique_ptr<TWAVSample> EdgeStore;  // what CrossfadeEdges has captured
};

// An edit, from here to the end of the scope, whatever happens meanwhile.
class TEditorEdit {
public:
    TEditorEdit(TMEnvEditor& editor, TMEUpdate flags, bool repaint = true) : Editor(editor), Repaint(repaint) {
        Editor.BeginEdit(flags);
    }
    TEditorEdit(const TEditorEdit&) = delete;
    TEditorEdit& operator=(const TEditorEdit&) = delete;
    ~TEditorEdit();

private:
    TMEnvEditor& Editor;
    bool Repaint;
};
