#pragma once
// The script that is running: what its objects and dialogs belong to. All of it is null or refuses while there is none.
#include "editor/MEnvEditor.h"
#include "script/ScriptManager.h"

namespace scripting {

class TEditor;

extern TMEnvEditor* CurrentEditorFrame;
extern TScriptManager* CurrentScriptManager;
extern TEditor* CurrentScriptEditor;

// To be called after everything that runs the host's messages: it may have closed the editor or loaded another sample.
// Then the script ends here, whatever it catches.
void CheckEditor();

// What a script may know: it hears when the object goes.
class TScriptObject : public TObject {
public:
    ~TScriptObject() override {
        if (CurrentScriptManager) CurrentScriptManager->UntrackObject(this);
    }
};

}  // namespace scripting
