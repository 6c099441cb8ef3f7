#include "editor/EditorDrops.h"

TEditorDrops::TEditorDrops(TMEnvEditor& editor) : Editor(editor) {}
void TEditorDrops::AnalyzeMenuClick(TObject*) {}
