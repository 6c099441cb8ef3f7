#pragma once
// Runs script files on the sample of an editor: what its Scripts menu does.
//
// A script works on a copy of the sample, so the host plays on and a host that closes the editor meanwhile loses
// nothing. What the script has made of it goes back in one exchange, and one undo step brings the old sound back, also
// after a script that failed. Errors are shown with their lines, and a dialog offers to try again with the file read
// anew.
#include "tools/scripts/ScriptDialog.h"

namespace scripting {

// Raises when the file can't be read.
void RunEditorScript(TMEnvEditor& editor, const String& fileName);

// Compiles a script that knows everything that editor scripts know.
bool CompileEditorScript(TScriptManager& manager, const String& source);

}  // namespace scripting
