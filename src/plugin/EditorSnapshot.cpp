#include "plugin/EditorSnapshot.h"

#include <algorithm>

#include "graphics/DIBmp.h"
#include "ui/QuickControls.h"

void TakeEditorSnapshot(void* editorWindow, THostPicture& picture) {
    TWinControl* const control = FindControl(HWND(editorWindow));
    if (!control || picture.OutWidth) return;
    const int width = std::min(control->Width(), picture.Width), height = std::min(control->Height(), picture.Height);
    if (width <= 0 || height <= 0 || !picture.Bits) return;
    const TScratchDIB painted(width, height);
    PaintWinControlToDIB(control, *painted, 0, 0);
    const int64_t row = int64_t(width) * 3;  // the last row comes first
    TDIB target(static_cast<uint8_t*>(picture.Bits) + (height - 1) * row, width, height, -row, 24);
    painted->CopyTo(target, 0, 0, {0, 0, width, height});
    picture.OutWidth = width;
    picture.OutHeight = height;
}
