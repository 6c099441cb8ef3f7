// The editor's life, its edits, and what it tells its owner.
#include "editor/MEnvEditor.h"

#include <cassert>

#include "controls/buttons/QuickBtn.h"
#include "controls/text/QuickLabels.h"
#include "editor/CrossfadeEdges.h"
#include "editor/EditorParts.h"
#include "vcl/Forms.h"
#include "vcl/HostReport.h"

// These three parts exist as long as the editor does. The others are null until CreateParts has
// run, which is why Shutdown, CreateWnd and Dispatch test for some of them.
TMEnvEditor::TMEnvEditor()
    : View(std::make_unique<TEditorView>(*this)),
      Markers(std::make_unique<TPlayMarkers>(*this)),
      Look(std::make_unique<TEditorLook>(*this)) {}
TMEnvEditor::~TMEnvEditor() = default;

void TMEnvEditor::Init() {
    TWPFrame::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfDIBOnly);
}

void TMEnvEditor::CreateParts() {
    Painter = std::make_unique<TEditorPainter>(*this);
    Mouse = std::make_unique<TEditorMouse>(*this);
    Undo = std::make_unique<TUndoHistory>(*this);
    Menus = std::make_unique<TEditorMenus>(*this);
    Commands = std::make_unique<TEditorCommands>(*this);
    Regions = std::make_unique<TEditorRegions>(*this);
    Envelopes = std::make_unique<TEnvelopeCommands>(*this);
    Files = std::make_unique<TEditorFiles>(*this);
    Drops = std::make_unique<TEditorDrops>(*this);
    Tools = std::make_unique<TEditorTools>(*this);
}

// Dialogs and scrolling end first, while the parts they work with are still there; the base class
// shuts down last.
void TMEnvEditor::Shutdown() {
    if (Tools) Tools->ReleaseDialogs();
    if (Mouse) Mouse->StopAutoScroll();
    Scope.reset();
    if (Undo) Undo->SetUndoDepth(0);
    TWPFrame::Shutdown();
}

// The drop target is bound to a window handle, so it is registered for each window that is
// created. Dispatch unregisters it at WM_DESTROY.
void TMEnvEditor::CreateWnd() {
    TWPFrame::CreateWnd();
    if (Drops) Drops->DropFileTarget.Register(WindowHandle());
}

void TMEnvEditor::Paint() {
    if (QuickCanvas().DIB) QuickCanvas().DIB->FillRect(GetRect_Outside(), OpaquePixelOf(Color()));
}

TRect TMEnvEditor::GetRect_Opacity() {
    return GetRect_Outside();
}

// Reaches beyond the control by the border on every side: with a border of 2, a control of 100 x
// 50 gives -2, -2, 102, 52.
TRect TMEnvEditor::GetRect_Outside() {
    return {-Look->BorderSize, -Look->BorderSize, Width() + Look->BorderSize, Height() + Look->BorderSize};
}

void TMEnvEditor::Dispatch(TMessage& message) {
    const bool isCommand = message.Msg == WM_POPUPMENU || message.Msg == WM_FITDROPPED;
    // A command that has to wait for a report goes no further here.
    if (isCommand && WaitsForReport(WindowHandle(), message.Msg, message.WParam, message.LParam)) return;
    if (message.Msg == WM_POPUPMENU) return PopupMenuAt(int(message.WParam), false);
    if (message.Msg == WM_WARNING) return SetStatusText(Warning);
    if (message.Msg == WM_FITDROPPED && Drops) return Drops->FitDropped();
    if (message.Msg == WM_DESTROY && Drops) Drops->DropFileTarget.Unregister();  // also when the host does it
    TWPFrame::Dispatch(message);
    // From here on the base class has handled the message, so Enabled() already tells the new
    // state. The level gradient is dropped to be made anew, and a main menu still open over a
    // disabled editor is closed.
    if (message.Msg != CM_ENABLEDCHANGED || !EnvVisual) return;
    Look->LevelGradient.clear();
    EnvVisual->Invalidate();
    TQuickPopupMenu* const menu = GetOpenQuickPopupMenu();
    if (!Enabled() && menu && (menu == Menus->WAVOptionsMenu || menu == Menus->EnvOptionsMenu)) CloseQuickPopupMenu();
}

void TMEnvEditor::EndWork() {
    // Nested loops are ended before anything else, then the owner is told, and only then do the
    // preview and the dialogs go.
    EndNestedLoops(*this);
    NotifyHost(TMEHostEvent::EndWork);
    Files->EndPreview();
    Tools->ReleaseDialogs();
}

// ---- Edits

void TMEnvEditor::BeginEdit(TMEUpdate flags) {
    // Only the outermost edit starts a new account; nested ones add to it.
    if (EditStack.empty()) {
        EditedParts = 0;
        IsOriginSet = false;
    }
    EditStack.push_back(flags);
    if (!OnBeginUpdate) return;
    try {
        OnBeginUpdate(this, flags);
    } catch (...) {
        // If the owner throws, the TEditorEdit under construction never gets its destructor call,
        // so no EndEdit would follow. The entry has to be taken back here, or the stack would stay
        // one too deep.
        EditStack.pop_back();
        throw;
    }
}

void TMEnvEditor::EndEdit(bool repaint) {
    assert(!EditStack.empty());
    if (EditStack.empty()) return;
    const TMEUpdate flags = EditStack.back();
    EditStack.pop_back();
    EditedParts |= flags;
    // Judged once, when the outermost edit ends, by what all edits in it touched. Points alone
    // (0x0001) set just IsOwn; points within a waveform edit (0x0081) set Modified as well. An
    // origin that was set or kept during the edit is left as it is.
    if (EditStack.empty() && !IsOriginSet) {
        constexpr TMEUpdate sound = MEUpdate_Waveform | MEUpdate_Format | MEUpdate_Regions;
        constexpr TMEUpdate curves = MEUpdate_Points | MEUpdate_Tensions;
        if (EditedParts & sound) FOrigin.Modified = true;
        if (EditedParts & (sound | curves)) FOrigin.IsOwn = true;
    }
    try {
        if (flags & MEUpdate_Format) View->SetMode(VisMode);
        if (flags & MEUpdate_Points) Envelopes->UpdateDecayWheel();
        if (flags & MEUpdate_Regions) View->UpdateDownbeat();
        SyncRegionLock();
    } catch (...) {  // the owner hears of the end in any case
        Application->HandleException(this);
    }
    // Called for nested edits too, each with its own flags and not with the sum in EditedParts.
    if (OnEndUpdate) OnEndUpdate(this, flags);
    if (repaint) Repaint();
}

// The mark that KeepOrigin sets holds for the edit under way. Outside of one it has no lasting
// effect, as the next outermost BeginEdit clears it.
void TMEnvEditor::SetOrigin(TSampleOrigin origin) {
    FOrigin = std::move(origin);
    KeepOrigin();
}

// An exception that left a destructor would end the program, so it is reported here instead.
TEditorEdit::~TEditorEdit() {
    try {
        Editor.EndEdit(Repaint);
    } catch (...) {
        Application->HandleException(&Editor);
    }
}

void TMEnvEditor::CrossfadeEdges(int flags, TWAVSample* sample, int first, int last) {
    if (!CrossfadeEditing) return;
    if (!sample) sample = Sample;
    if (!sample) return;
    // A negative first frame asks for the selection; GetSelectionFrames fills in both ends, and
    // with nothing selected they span the whole sample.
    if (first < 0) GetSelectionFrames(first, last);
    ::CrossfadeEdges(EdgeStore, *sample, flags, first, last);
}

// ---- The owner

intptr_t TMEnvEditor::NotifyHost(TMEHostEvent event, int index, intptr_t value) {
    // Without an owner the answer is 0, the same as from one who declines.
    return OnDispatcher ? OnDispatcher(this, event, index, value) : 0;
}

void TMEnvEditor::SetStatusText(const String& text) {
    if (OnShowHint) OnShowHint(this, text);
}

void TMEnvEditor::ShowWarning(const String& text) {
    SetStatusText(text);
    // Kept in a member because the posted message carries no text. Of several warnings in a row,
    // the last is the one that is shown again.
    Warning = text;
    if (HandleAllocated()) PostMessageW(Handle(), WM_WARNING, 0, 0);
}

void TMEnvEditor::PopupMenuAt(int index, bool deferred) {
    // With a menu open, the call just closes it, so a second click on the same button works as a
    // toggle.
    if (CloseQuickPopupMenu()) return;
    if (deferred) {
        // Comes back through Dispatch with deferred false. An index of -1 survives the trip
        // through WPARAM, since it is cast back to int there.
        PostMessageW(Handle(), WM_POPUPMENU, WPARAM(index), 0);
        return;
    }
    TQuickPopupMenu* const menu = Sample ? Menus->WAVOptionsMenu : Menus->EnvOptionsMenu;
    POINT cursor;
    if (!menu || !GetCursorPos(&cursor)) return;
    TMenuItem* const items = menu->Items();
    // An index out of range still opens the menu, only with no item chosen.
    TMenuItem* const item = index >= 0 && index < items->Count() ? items->Items(index) : nullptr;
    RunQuickPopupMenu(menu, cursor.x, cursor.y, EnvVisual, item);
}

// ---- Modes that buttons show

void TMEnvEditor::SetStepDown(bool down) {
    StepBtn->SetDownNotify(down, true);
}
void TMEnvEditor::SetSnapDown(bool down) {
    SnapBtn->SetDownNotify(down, true);
}
void TMEnvEditor::SetSlideDown(bool down) {
    SlideBtn->SetDownNotify(down, true);
}

void TMEnvEditor::SetCrossfadeEditing(bool value) {
    // CFEditingBtnClick comes here too; an unchanged value ends the matter without telling the
    // owner again.
    if (value == CrossfadeEditing) return;
    CrossfadeEditing = value;
    CFEditingBtn->SetDown(value);
    NotifyHost(TMEHostEvent::ViewOptions);
}

void TMEnvEditor::SyncRegionLock() {
    // Once the menu exists its check mark decides, and a value put into RegionsLocked directly is
    // overwritten at the next EndEdit.
    if (Menus->LockRegionsMenu) RegionsLocked = Menus->LockRegionsMenu->Checked();
    if (Sample) Sample->RegionsLocked = RegionsLocked;
}

void TMEnvEditor::SetEnvDisplayLevel(float level) {
    NoiseLevel = level;
    // The level is remembered in any case, but a repaint is needed only while the noise is shown.
    if (ViewNoise) EnvVisual->Invalidate();
}

void TMEnvEditor::SetViewNoise(bool on) {
    ViewNoiseBtn->SetDownNotify(on, true);
}

void TMEnvEditor::VisModeBtnClick(TObject*) {
    View->SetMode(VisModeBtn->Down());
}

void TMEnvEditor::ViewNoiseBtnClick(TObject*) {
    ViewNoise = ViewNoiseBtn->Down();
    Repaint();
}

void TMEnvEditor::ViewPointsBtnClick(TObject*) {
    ViewPoints = ViewPointsBtn->Down();
    Repaint();
}

void TMEnvEditor::FreezeBtnClick(TObject*) {
    Frozen = FreezeBtn->Down();
    // Freezing hides the points and thawing shows them again, whatever PointsVisible was before.
    PointsVisible = !Frozen;
    Look->UpdateGridColor();
    EnvVisual->SetCursor(Frozen ? crCross : crDefault);
    Look->LevelGradient.clear();
    Repaint();
}

void TMEnvEditor::CFEditingBtnClick(TObject*) {
    SetCrossfadeEditing(CFEditingBtn->Down());
}

void TMEnvEditor::SlideBtnClick(TObject*) {
    // The three buttons share this handler, so it reads them all instead of asking which one was
    // clicked.
    Slide = SlideBtn->Down();
    Snap = SnapBtn->Down();
    StepMode = StepBtn->Down();
}
