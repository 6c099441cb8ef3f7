#pragma once
// The routines that every script knows: texts, numbers, mathematics. Names are those of each language.
#include "script/Script.h"

namespace script {
void RegisterLibrary(TScriptCompiler& compiler);
void RegisterJavaScript(TScriptCompiler& compiler);  // the part that only JavaScript has
}
