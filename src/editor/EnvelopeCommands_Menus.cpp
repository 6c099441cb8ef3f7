// The menu of an envelope as it opens, and that of a point with its commands.
#include "controls/text/NameEdit.h"
#include "core/ClipboardTools.h"
#include "editor/EditorParts.h"

// ---- EnvOptionsMenu

// Undo and the look of the background have one set of items: in an editor for envelopes they live here.
void TEnvelopeCommands::TakeSharedItems() {
    const TEditorMenus& menus = *Editor.Menus;
    TMenuItem* const items = menus.EnvOptionsMenu->Items();
    // The parent tells whether the items were moved before, so later openings of the menu change
    // nothing. With a sample they stay where they are.
    if (Editor.Sample || menus.UndoMenu->Parent() == items) return;
    const auto takeBehind = [items](const TMenuItem* heading, std::initializer_list<TQuickMenuItem*> taken) {
        // Each item goes one place behind the one before it, which keeps the order of the list.
        // The items come from another menu, so the heading's index stays valid while they move.
        int index = items->IndexOf(heading);
        for (TQuickMenuItem* item : taken) item->MoveTo(items, ++index, false);
    };
    takeBehind(menus.UndoSepMenu, {menus.UndoBackMenu, menus.UndoMenu, menus.UndoHistMenu});
    takeBehind(menus.ToolsEndSepMenu, {menus.ViewGradientMenu, menus.InvGridMenu});
}

void TEnvelopeCommands::EnvOptionsMenuPopup(TObject*) {
    const TEditorMenus& menus = *Editor.Menus;
    const TCustomMEnvelope* const curve = Editor.Envelope;
    // For an envelope TotalTime is its FixedLength. The command can make a curve longer, so it is
    // offered when no fixed length is set.
    menus.SmoothUpAMenu->SetVisible(Editor.View->TotalTime >= TCustomMEnvelope::NoFixedLength);
    menus.AnalyzeMenu->SetVisible(curve);
    menus.CreateSeqMenu->SetVisible(curve);
    menus.PasteMenu->SetEnabled(Editor.Files->CanPasteState());

    // Casting a null curve gives null, so without a curve the items for maps, and below those for
    // LFOs, are hidden and unchecked.
    const auto* const map = dynamic_cast<const TMMap*>(curve);
    for (TQuickMenuItem* item : {menus.EnvResetSepMenu, menus.EnvResetMenu, menus.EnvSmoothResetMenu})
        item->SetVisible(map);
    menus.EnvResetMenu->SetChecked(map && map->IsDefault());
    menus.MakeAllLoopMenu->SetVisible(curve && curve->Flags & TCustomMEnvelope::efLoops && curve->Count() > 1);

    const auto* const lfo = dynamic_cast<const TMLFO*>(curve);
    for (TQuickMenuItem* item : {menus.LFOSepMenu, menus.LFOBipolarTensionMenu, menus.LFOFrozenMenu})
        item->SetVisible(lfo);
    menus.LFOBipolarTensionMenu->SetChecked(lfo && !(lfo->SettingsFlags & TCustomMEnvelope::esfWholeRange));
    menus.LFOFrozenMenu->SetChecked(lfo && lfo->SettingsFlags & TCustomMEnvelope::esfFrozen);

    TakeSharedItems();
    Editor.Menus->UpdateMenuUndoItems();
    // The kind alone is tested here; whether a marker lies on the curve is decided when the
    // command runs.
    menus.InsPointAtMarkerMenu->SetEnabled(
        std::ranges::any_of(Editor.Markers->List, [](const TPlayMarker& marker) { return marker.Kind == 0; }));
}

// ---- PointMenu

bool TEnvelopeCommands::HasMenuPoint() const {
    // MenuPoint is kept from the opening of the menu, and the curve can have lost points since
    // then. The commands that touch the point therefore ask again before they index Points.
    return Editor.Envelope && MenuPoint >= 0 && MenuPoint < Editor.Envelope->Count();
}

void TEnvelopeCommands::PointMenuPopup(TObject*) {
    if (!HasMenuPoint()) return;
    const TEditorMenus& menus = *Editor.Menus;
    const TCustomMEnvelope& curve = *Editor.Envelope;
    const TMEnvPoint& point = curve.Points[size_t(MenuPoint)];
    menus.PointSepMenu->SetCaption(L"-Point " + IntToStr(MenuPoint + 1) + L"/" + IntToStr(curve.Count()));
    menus.PtDeleteMenu->SetEnabled(curve.CanDeletePoint(MenuPoint));

    // The first point ends no segment that could be bent.
    TMenuItem* const items = menus.PointMenu->Items();
    // The shapes are found by position, as all items between the two separators. A new one has to
    // be placed there and carry its shape in Tag.
    for (int i = menus.PtSepModeMenu->MenuIndex() + 1; i < menus.PtSepArpMenu->MenuIndex(); i++) {
        items->Items(i)->SetEnabled(MenuPoint > 0);
        items->Items(i)->SetChecked(MenuPoint > 0 && items->Items(i)->Tag == point.Shape);
    }

    const bool hasMarkers = curve.Flags & TCustomMEnvelope::efLoops;
    for (TQuickMenuItem* item : {menus.PtSep2Menu, menus.PtSusLoopMenu, menus.PtSusMenu}) item->SetVisible(hasMarkers);
    menus.PtDecMenu->SetVisible(hasMarkers && curve.Flags & TCustomMEnvelope::efAttackEnd);
    menus.PtDecMenu->SetChecked(curve.AttackEnd == MenuPoint);
    menus.PtSusLoopMenu->SetChecked(curve.LoopStart == MenuPoint);
    menus.PtSusMenu->SetChecked(curve.LoopEnd == MenuPoint);
    // Keeps the markers in order: the attack's end and the loop's start are offered before the
    // loop's end alone. A negative LoopEnd means that there is none, and then any point will do.
    const bool isBeforeSustain = curve.LoopEnd < 0 || MenuPoint < curve.LoopEnd;
    menus.PtDecMenu->SetEnabled(isBeforeSustain);
    menus.PtSusLoopMenu->SetEnabled(isBeforeSustain);
    // The other side of the same rule. With AttackEnd 1 and LoopStart 2, the loop can end from
    // point 3 on; markers that are unset are -1 and exclude nothing.
    menus.PtSusMenu->SetEnabled(MenuPoint > curve.AttackEnd && MenuPoint > curve.LoopStart);

    const bool hasBreaks = curve.Flags & TCustomMEnvelope::efStepMarks;
    menus.PtSepArpMenu->SetVisible(hasBreaks);
    for (TQuickMenuItem* item : {menus.PtArpNoneMenu, menus.PtArpPrevMenu, menus.PtArpSusMenu, menus.PtArpNextMenu}) {
        item->SetVisible(hasBreaks);
        item->SetChecked(item->Tag == point.StepMark);
    }

    // Has no value until PasteUnitValue succeeds, so it is read under canPaste alone. A value of
    // 0.5 is shown as 50%.
    double value;
    const bool canPaste = PasteUnitValue(value);
    menus.PtPasteValueMenu->SetEnabled(canPaste);
    menus.PtPasteValueMenu->SetCaption(canPaste ? L"&Paste value (" + IntToStr(Round(value * 100)) + L"%)"
                                                : String(L"&Paste value"));
}

void TEnvelopeCommands::PointMenuOpenWindow(TObject*, TQuickPopupMenuWindow* window) {
    Editor.Menus->ColorWindow(window, ColorOf(Editor.Look->PointColors[0]));
}

template <class Change>
void TEnvelopeCommands::ChangePoint(const wchar_t* name, Change change) {
    if (!HasMenuPoint()) return;
    Editor.Undo->SaveEnvUndo(name);
    const TEditorEdit edit(Editor, MEUpdate_Points);
    // The change gets a reference into Points, so it must not add or remove points. Deleting has
    // its own path for this reason.
    change(Editor.Envelope->Points[size_t(MenuPoint)]);
    Editor.Envelope->Prepare();
}

void TEnvelopeCommands::PtDeleteMenuClick(TObject*) {
    if (!HasMenuPoint() || !Editor.Envelope->CanDeletePoint(MenuPoint)) return;
    Editor.Undo->SaveEnvUndo(L"delete point");
    const TEditorEdit edit(Editor, MEUpdate_Points);
    Editor.Envelope->DeletePoint(MenuPoint);
    Editor.Envelope->Prepare();
    // Without the point the curve can have another length, so the scroll ranges are taken anew.
    Editor.View->UpdateScrollRanges();
}

void TEnvelopeCommands::PtCurve0MenuClick(TObject* sender) {
    const auto shape = uint8_t(static_cast<TMenuItem*>(sender)->Tag);
    // Stays chosen even if there is no point to change.
    Editor.CurrentShape = shape;
    ChangePoint(L"change point curve", [shape](TMEnvPoint& point) { point.Shape = shape; });
}

void TEnvelopeCommands::PtArpNextMenuClick(TObject* sender) {
    const auto stepMark = uint8_t(static_cast<TMenuItem*>(sender)->Tag);
    ChangePoint(L"change point arp function", [stepMark](TMEnvPoint& point) { point.StepMark = stepMark; });
}

void TEnvelopeCommands::PtSusMenuClick(TObject* sender) {
    const auto& item = *static_cast<TMenuItem*>(sender);
    ChangePoint(L"change point ADSR function", [&](TMEnvPoint&) {
        TCustomMEnvelope& curve = *Editor.Envelope;
        // The Tag picks the marker: 0 is AttackEnd, 1 LoopStart and 2 LoopEnd. Unchecking stores
        // -1, for none. The point handed in by ChangePoint isn't needed, as markers belong to the
        // curve.
        int* const markers[] = {&curve.AttackEnd, &curve.LoopStart, &curve.LoopEnd};
        *markers[item.Tag] = item.Checked() ? MenuPoint : -1;
        curve.SetLoop(curve.LoopStart, curve.LoopEnd);
    });
}

void TEnvelopeCommands::PtCopyValueMenuClick(TObject*) {
    if (HasMenuPoint()) CopyNumberToClipboard(double(Editor.Envelope->Points[size_t(MenuPoint)].Value));
}

void TEnvelopeCommands::PtPasteValueMenuClick(TObject*) {
    double value;
    if (PasteUnitValue(value))
        ChangePoint(L"paste point value", [value](TMEnvPoint& point) { point.Value = float(value); });
}

void TEnvelopeCommands::PtTypeInValueMenuClick(TObject*) {
    if (!HasMenuPoint()) return;
    // The editor can be destroyed, or the point vanish, while the user is typing. The weak
    // reference is tested first afterwards, because HasMenuPoint itself reads the editor.
    const TWeakRef editor(&Editor);
    const float old = Editor.Envelope->Points[size_t(MenuPoint)].Value;
    const double typed = EditAutomationValue(old);
    if (!editor || !HasMenuPoint()) return;
    const auto value = float(std::clamp(typed, Editor.Envelope->MinValue, Editor.Envelope->MaxValue));
    // Compared as float, the type that is stored, so that confirming the old value leaves no step
    // in the history.
    if (value == old) return;
    ChangePoint(L"type in point value", [value](TMEnvPoint& point) { point.Value = value; });
}
