#pragma once
// The editor's popup menus. Their items stand in one table, EditorMenus_Items.cpp: caption, shortcut, and the handler
// of the part that does the work. Items without a handler are there and greyed.
//
// WAVOptionsMenu is the main menu of a sample, EnvOptionsMenu that of an envelope; PointMenu belongs to a point of a
// curve (Envelopes->MenuPoint), RegionMenu to a region (Mouse->HotRegion).
#include "editor/MEnvEditor.h"

class TQuickPopupMenuWindow;

struct TEditorMenuItems {
    TQuickPopupMenu *PointMenu, *EnvOptionsMenu, *WAVOptionsMenu, *RegionMenu;

    // ---- PointMenu
    TQuickMenuItem *PointSepMenu, *PtDeleteMenu;
    TQuickMenuItem* PtSepModeMenu;  // and the kinds of curves; the Tag is the kind
    TQuickMenuItem *PtCurve2Menu, *PtCurve10Menu, *PtCurve0Menu, *PtCurve7Menu, *PtCurve11Menu, *PtCurve1Menu,
        *PtCurve8Menu, *PtCurve12Menu, *PtCurve9Menu, *PtCurve3Menu, *PtCurve4Menu, *PtCurve5Menu, *PtCurve6Menu;
    TQuickMenuItem *PtSepArpMenu, *PtArpNoneMenu, *PtArpPrevMenu, *PtArpSusMenu, *PtArpNextMenu;
    TQuickMenuItem *PtSep2Menu, *PtDecMenu, *PtSusLoopMenu, *PtSusMenu;
    TQuickMenuItem *PtSep3Menu, *PtCopyValueMenu, *PtPasteValueMenu, *PtTypeInValueMenu;

    // ---- EnvOptionsMenu
    TQuickMenuItem *OpenMenu, *SaveMenu, *EnvResetSepMenu, *EnvResetMenu, *EnvSmoothResetMenu, *CopyMenu, *PasteMenu;
    TQuickMenuItem *UndoSepMenu, *LFOSepMenu, *LFOBipolarTensionMenu, *LFOFrozenMenu;
    TQuickMenuItem *ToolsSepMenu, *MakeAllLoopMenu, *InsPointAtMarkerMenu, *FlipMenu, *ScaleLevelsMenu, *NormLevelsMenu,
        *DecimateMenu, *EnvFilterMenu, *SmoothUpMenu, *SmoothUpAMenu, *MakePointsSmoothMenu, *CreateSeqMenu,
        *AnalyzeMenu, *ToolsEndSepMenu;

    // ---- WAVOptionsMenu
    TQuickMenuItem *FileMenu, *FormatMenu, *EditMenu, *ToolsMenu, *RegionsMenu, *ViewMenu, *SnapMenu, *SelectMenu,
        *ZoomMenu;

    // FileMenu
    TQuickMenuItem *NewMenu, *LoadSampleMenu, *SaveSampleMenu, *SaveSample24BitWavMenu, *SaveRegionsMenu,
        *SaveRegions0Menu, *SaveRegions1Menu, *SaveDisplayMenu;
    TQuickMenuItem* LastFilesMenu;  // heading of the recent files, which follow it to the menu's end

    // FormatMenu
    TQuickMenuItem *WAVPropMenu, *WAV16IMenu, *WAV32FMenu, *WAVMonoMenu, *WAVStereoMenu;

    // EditMenu
    TQuickMenuItem *UndoBackMenu, *UndoMenu, *UndoHistMenu, *UndoHistEMixMenu, *UndoHistSMixMenu, *NoAudioUndoMenu;
    TQuickMenuItem *WCutMenu, *WCopyMenu, *WPasteMenu, *WRPasteMenu, *WMPasteMenu, *WEMPasteMenu, *WSMPasteMenu,
        *WSPasteMenu, *WDPasteMenu, *WClearMenu, *WDelMenu, *WTrimMenu, *DelAfterLoopMenu, *WSilenceMenu;
    TQuickMenuItem* CFEditingMenu;

    // ToolsMenu
    TQuickMenuItem *CancelVolMapMenu, *VolMapAddPointsMenu, *VolMapAddPointsRMenu, *VolMapFlipMenu,
        *VolMapScaleLevelsMenu, *VolMapNormLevelsMenu, *VolMapDecimateMenu, *VolMapEnvFilterMenu, *VolMapSmoothUpMenu,
        *VolMapMakePointsSmoothMenu, *VolMapCreateSeqMenu;
    TQuickMenuItem *MixVolMapMenu, *AmpMenu, *InvertMenu, *NormalizeMenu, *LossyNormMenu, *FadeInMenu, *FadeOutMenu,
        *DeclickInMenu, *DeclickOutMenu, *RemoveDCMenu;
    TQuickMenuItem *ReverseMenu, *StretchMenu, *DLStretchMenu, *ClawMachineMenu, *ScratchMenu;
    TQuickMenuItem *SwapChanMenu, *LeftToMonoMenu, *RightToMonoMenu, *MonoIfMonoMenu;
    TQuickMenuItem *SynthesisMenu, *WGenNoiseMenu, *ScriptsMenu, *EditScriptMenu;
    TQuickMenuItem *GetNoiseThresMenu, *GateNoiseMenu, *TrimNoiseMenu, *GateNoiseSliceMenu;
    TQuickMenuItem *ReverbMenu, *BlurMenu, *EqualizeMenu, *DenoisePrintMenu, *DenoiseMenu, *SpecMatchMenu;
    TQuickMenuItem *RegionsSepMenu, *NormalizeRegionsMenu, *DeclickInRegionsMenu, *DeclickOutRegionsMenu,
        *PerfectRegionsMenu, *LoopToolMenu;

    // RegionsMenu
    TQuickMenuItem *AddRgnMenu, *AddMarkerMenu, *AddLoopMenu, *AddDownbeatMenu;
    TQuickMenuItem *DelRegionsMenu, *RenameRegionsMenu, *QuickRenameRegionsMenu, *AutoRenameRegionsMenu,
        *AssignRegionsMenu;
    TQuickMenuItem *RegionsToMenu, *RegionsToBWMenu, *RegionsToWMenu, *RegionsToBMenu, *RegionsToDMenu,
        *RegionsToC5Menu, *RegionsToMPCMenu, *RegionsToTFMenu, *RegionsToPKMenu;
    TQuickMenuItem *AutoSliceMenu, *AutoRoughMenu, *AutoMediumMenu, *AutoSharpMenu, *GridSmallMenu, *GridMediumMenu,
        *GridLargeMenu;
    TQuickMenuItem *BeatDetectMenu, *PitchSliceMenu, *ZXCheckRegionsMenu, *LockRegionsMenu;

    // ViewMenu
    TQuickMenuItem *ViewSpecMenu, *ViewDualMenu, *ViewRegionsMenu, *ViewLoopMenu;
    TQuickMenuItem *DisSetMenu, *ScopeFancyMenu, *ScopeChan0Menu, *ScopeChan1Menu, *ScopeChan2Menu, *ScopeChan3Menu;
    TQuickMenuItem* SpectrumMaxResMenu;  // heading of the numbers of bands; the Tag is the number
    TQuickMenuItem *SpecNatScaleMenu, *SpecNatWeightMenu, *SpecReassignedMenu, *SpecEnhancedTimeMenu, *SpecDraftMenu;
    TQuickMenuItem *TimeFormatMenu, *TFSMenu, *TFMMenu, *TFBMenu, *TFAMenu;
    TQuickMenuItem *ViewScrollerAboveMenu, *ViewGradientMenu, *InvGridMenu;

    // SnapMenu, SelectMenu, ZoomMenu
    TQuickMenuItem *SnapGridMenu, *SnapMarkersMenu, *SnapSamplesMenu, *SnapZCMenu, *SnapPeriodMenu;
    TQuickMenuItem *DeselMenu, *SelLeftMenu, *SelRightMenu, *SelZoomMenu, *SelPrevRegionMenu, *SelNextRegionMenu;
    TQuickMenuItem *ZoomInMenu, *ZoomOutMenu, *ZoomOutFullMenu, *ZoomSelMenu, *ZoomLSelMenu, *ZoomRSelMenu;

    // ---- RegionMenu
    TQuickMenuItem *RgnNameMenu, *RgnInfoMenu, *RgnDelMenu, *RgnCloneMenu, *RgnChangeMenu, *RgnSetNameMenu,
        *RgnSetHintMenu, *RgnSelMenu, *RgnZoomMenu;
    TQuickMenuItem *RgnQuickSetNameMenu, *RgnQName1Menu, *RgnQName2Menu, *RgnQName3Menu, *RgnQName4Menu,
        *RgnQSetNameCancelSepMenu, *RgnQSetNameCancelMenu;
    TQuickMenuItem *SetLoopTypeMenu, *LoopNMenu, *LoopPPMenu;
    TQuickMenuItem* SetRegionTypeMenu;  // its items' Tags count from 0: the region's type less 1
    TQuickMenuItem *RgnSetNoteMenu, *DefaultNoteMenu, *LastHitNoteMenu, *RgnSetNoteCancelSepMenu, *RgnSetNoteCancelMenu;
};

class TEditorMenus : public TEditorMenuItems {
public:
    static constexpr int GradientGroup = 3;  // of the radio items in DisSetMenu

    explicit TEditorMenus(TMEnvEditor& editor) : TEditorMenuItems{}, Editor(editor) {}

    void Build();                // while the frame is being built, which owns the menus
    void UpdateMenuUndoItems();  // what "Undo" would do, and the view's background

    // Each time the main menu opens, and before each of its shortcuts
    void WAVOptionsMenuPopup(TObject* sender);
    void WAVOptionsMenuOpenWindow(TObject* sender, TQuickPopupMenuWindow* window);

    // Items of the View and Snap menus
    void SnapMenuClick(TObject* sender);
    void SnapZCMenuClick(TObject* sender);
    void ViewSpecMenuClick(TObject* sender);
    void ViewDualMenuClick(TObject* sender);
    void ViewScrollerAboveMenuClick(TObject* sender);
    void ViewGradientMenuClick(TObject* sender);
    void SpecNatScaleMenuClick(TObject* sender);
    void SpecDraftMenuClick(TObject* sender);
    void N16bands7Click(TObject* sender);
    void ScopeChan0MenuClick(TObject* sender);
    void ScopeFancyMenuClick(TObject* sender);
    void LockRegionsMenuClick(TObject* sender);

    // Gives a menu's window the colour of what it is about; from OnOpenWindow.
    void ColorWindow(TQuickPopupMenuWindow* window, TColor color) const;

private:
    void ShowOptions();
    void ShowSampleState(const TWAVSample& sample);
    TMenuItem* StartItemFor(const TComponent* control) const;
    void ShowWaveform();

    TMEnvEditor& Editor;
};
