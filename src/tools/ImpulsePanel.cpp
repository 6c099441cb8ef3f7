/*
 * Lets the user draw a tool's curve in a folding panel inside its dialog. Build makes the
 * controls, and Show must follow to give the editor its curve. That curve is shared with the tool,
 * so what is drawn here changes the tool's own copy at once.
 */
#include "tools/ImpulsePanel.h"

#include "controls/VectorPanel.h"
#include "core/Rects.h"
#include "editor/EditorFolders.h"
#include "editor/EditorParts.h"
#include "editor/ToolControls.h"

constexpr int EditorHeight = 150;

void TImpulsePanel::Build(TMEBaseModalForm* form, const wchar_t* panelName) {
    // The editor starts at 28 and is 150 high, which leaves 6 of the panel's 184 below it.
    Panel = MakeFoldingPanel(form, panelName, L"Impulse", EditorHeight + 34);
    Panel->OnMouseDown = Bind<&TImpulsePanel::PanelMouseDown>(this);
    Editor = Make<TMEnvEditor>(form, Panel, L"EnvEditor", {6, 28, form->Width() - 16, EditorHeight});
    Editor->PanelFlags = pfGlobal;
    Editor->ViewGradient = false;
    Editor->Look->UseToolColors();
    form->InnerEditor = Editor;
    Editor->OnShowHint = Bind<&TImpulsePanel::ShowHint>(this);
}

void TImpulsePanel::Show(TMEnvEditor& owner, std::shared_ptr<TMMap>& kept, const wchar_t* defaultFile) {
    Owner = &owner;
    DefaultFile = defaultFile;
    Editor->SetSlideDown(false);
    Editor->SetSnapDown(true);
    const bool isNew = !kept;
    if (isNew) {
        kept = CreateEnvelope<TMMap>();
        kept->Flags = 0;
    }
    Shape = kept;
    Editor->SetEnvelope(Shape.get());
    // Reset needs Shape, DefaultFile and the editor's envelope, so it comes after all three. A
    // kept curve is not reset.
    if (isNew) Reset();
    Panel->SetCollapsed(true);
    if (!owner.SettingsPath.empty()) Editor->SettingsPath = owner.SettingsPath + L"\\" + Panel->Owner()->Name;
}

void TImpulsePanel::Reset() {
    Editor->Undo->SaveEnvUndo(L"reset");
    {
        // The edit ends with this block, before the editor is told of the reloaded curve.
        const TEditorEdit edit(*Editor, MEUpdate_All, false);
        Shape->StreamFile(EditorFolder(DataFolder) + L"Maps\\" + DefaultFile, false);
        Shape->StoreDefault();
    }
    Editor->Files->EnvelopeReloaded();
}

void TImpulsePanel::PanelMouseDown(TObject*, TMouseButton button, TShiftState, int x, int y) {
    if (button == mbLeft && PtInRectEx(Panel->CaptionRect(), {x, y})) Editor->Menus->OpenMenu->Click();
}

void TImpulsePanel::ShowHint(TObject*, const String& text) {
    if (Owner) Owner->SetStatusText(text);
}
