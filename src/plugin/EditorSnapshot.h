#pragma once
// The picture of the window that the host asks for.
#include "plugin/ZP_PlugClass.h"

void TakeEditorSnapshot(void* editorWindow, THostPicture& picture);
