#pragma once
// All parts of the editor, for units that use several of them.
#include "editor/EditorCommands.h"
#include "editor/EditorDrops.h"
#include "editor/EditorFiles.h"
#include "editor/EditorMenus.h"
#include "editor/EditorMouse.h"
#include "editor/EditorPainter.h"
#include "editor/EditorRegions.h"
#include "editor/EditorTools.h"
#include "editor/EnvelopeCommands.h"
#include "editor/HQWAVScope.h"
#include "editor/MEnvEditor.h"
#include "editor/UndoHistory.h"
