#pragma once
// The commands on regions, markers and the loop of the editor's sample, and the state of their popup menu.
//
// RegionMenu acts on the current region, Mouse->HotRegion. Regions may have changed between its opening and the click,
// so each of its commands looks whether there still is one.
#include <functional>

#include "editor/MEnvEditor.h"

class TQuickPopupMenuWindow;

enum TAddKind { akRegion, akMarker, akLoop };

// Lets the user edit a name at a point of the screen, {-1, -1} the mouse. False when he cancels. Tests answer
// themselves.
extern bool (*AskForName)(TPoint at, const String& caption, String& text);

class TEditorRegions {
public:
    explicit TEditorRegions(TMEnvEditor& editor) : Editor(editor) {}

    // Pos: where a marker goes when nothing is selected, or -1. Toggle: one that is there already is removed.
    void AddRegionPrompt(int kind, int pos, bool prompt, bool toggle);

    // ---- Regions menu
    void AddRgnMenuClick(TObject* sender);  // Tag: TAddKind
    void AddDownbeatMenuClick(TObject* sender);
    void DelRegionsMenuClick(TObject* sender);
    void RenameRegionsMenuClick(TObject* sender);  // Tag 1: quickly, by menu
    void AutoRenameRegionsMenuClick(TObject* sender);
    void AssignRegionsMenuClick(TObject* sender);
    void RegionsToWMenuClick(TObject* sender);  // Tag: TNoteLayout
    void AutoRoughMenuClick(TObject* sender);   // Tag: 0 dull to 2 sharp
    void AutoSlice(TObject* sender) { AutoRoughMenuClick(sender); }
    void GridSmallMenuClick(TObject* sender);  // Tag: 0 small to 2 large
    void BeatDetectMenuClick(TObject* sender);
    void PitchSliceMenuClick(TObject* sender);
    void ZXCheckRegionsMenuClick(TObject* sender);

    // ---- Tools menu
    void NormalizeRegionsMenuClick(TObject* sender);
    void DeclickInRegionsMenuClick(TObject* sender);  // Tag: 0 in, 1 out, 2 both at zero crossings

    // ---- RegionMenu
    void RegionMenuPopup(TObject* sender);
    void RegionMenuOpenWindow(TObject* sender, TQuickPopupMenuWindow* window);
    void RgnDelMenuClick(TObject* sender);
    void RgnCloneMenuClick(TObject* sender);
    void RgnChangeMenuClick(TObject* sender);
    void RgnSetNameMenuClick(TObject* sender);         // Tag: 0 name, 1 info
    void RgnQuickSetNameMenuClick(TObject* sender);    // opens the sub-menu
    void RgnQName1MenuClick(TObject* sender);          // takes the item's caption
    void RgnQSetNameCancelMenuClick(TObject* sender);  // "Cancel all", of both sub-menus
    void RgnSetNoteMenuClick(TObject* sender);         // opens the sub-menu
    void DefaultNoteMenuClick(TObject* sender);        // Tag: the note, -1 none, -2 the last one that was hit
    void SetRegionType0MenuClick(TObject* sender);     // Tag: the kind less 1
    void LoopNMenuClick(TObject* sender);              // Tag: 1 ping pong
    void RgnSelMenuClick(TObject* sender);
    void RgnZoomMenuClick(TObject* sender);

    bool QuickRenaming = false;  // a menu opens for one region after the other, until "Cancel all"

private:
    TWAVRegion* CurrentRegion() const;  // null when there is none
    String CurrentName() const;
    // Of regions only. While they are visited, one step covers all changes; the first one stores it.
    void Edit(const String& stepName, const std::function<void()>& change);
    void EditCurrent(const String& stepName, const std::function<void(TWAVRegion&)>& change);
    void TurnIntoRegion(TWAVRegion& region) const;
    void ShowRegions();
    void Detect(const String& stepName, const String& caption, void (*detect)(TWAVSample& sample));

    // Selects, plays and visits one region after the other. Visit may run a menu or a dialog, in which anything can
    // happen; it returns false to stop.
    void VisitRegions(const String& stepName, const std::function<bool(int index)>& visit);
    void VisitByMenu(const String& stepName, TMenuItem* subMenu);
    TPoint ScreenPointOf(int index) const;
    void BuildNoteItems();

    bool IsVisiting = false;
    String VisitStep;  // until it is stored

    TMEnvEditor& Editor;
};
