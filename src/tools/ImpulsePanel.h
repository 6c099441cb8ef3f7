#pragma once
// A folded panel in a tool's dialog, in which the user draws the curve that the tool works with. A click on its caption
// asks for another curve.
#include "editor/BaseModalForm.h"

class TVectorPanel;

struct TImpulsePanel {
    TVectorPanel* Panel = nullptr;
    TMEnvEditor* Editor = nullptr;
    // All dialogs of a tool share it; it stays as it was drawn, also after Cancel.
    std::shared_ptr<TMMap> Shape;

    void Build(TMEBaseModalForm* form, const wchar_t* panelName);
    // Kept is where the tool keeps its curve; the first time it is made from that file of the folder "Maps".
    void Show(TMEnvEditor& owner, std::shared_ptr<TMMap>& kept, const wchar_t* defaultFile);
    void Reset();

private:
    void PanelMouseDown(TObject*, TMouseButton button, TShiftState, int x, int y);
    void ShowHint(TObject*, const String& text);

    TWeakRef<TMEnvEditor> Owner;
    String DefaultFile;
};
