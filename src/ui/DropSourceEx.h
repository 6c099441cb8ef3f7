#pragma once
// Dragging files out to other programs.
//
//     DragWAV->Files = {L"C:\\Samples\\Kick.wav"};
//     DragWAV->OnDrop = Bind<&TMyForm::WriteFile>(this);
//     DragWAV->DragBitmap = &thumbnail;
//     DragWAV->Execute();  // while the mouse button is down; returns when it was released
//
// The files needn't exist before the drop: OnDrop runs when the button is released over a target that wants them,
// before the target reads them. What OnDrop throws ends the drag without a drop and comes out of Execute. UI thread
// only.
#include "ui/DragThumb.h"

enum TDragType { dtCopy, dtMove, dtLink };
using TDragTypes = TSet<TDragType>;
enum TDragResult { drDropCopy, drDropMove, drDropLink, drCancel, drOutMemory, drUnknown };

using TDragDropEvent = TMethod<void(TObject* sender, TDragType dragType, bool& continueDrop)>;
using TAfterDropEvent = TMethod<void(TObject* sender, TDragResult result)>;
using TDragFeedbackEvent = TMethod<void(TObject* sender, int effect, bool& useDefaultCursors)>;  // DROPEFFECT_...

class TDropFileSource : public TComponent {
public:
    std::vector<String> Files;     // full names
    TDragTypes DragTypes{dtCopy};  // what the target may choose from

    // ---- The picture that follows the mouse; the hot spot is the mouse's place in it
    bool ShowImage = false;
    int ImageHotSpotX = 0, ImageHotSpotY = 0;
    const TDIB* DragBitmap = nullptr;  // not owned; forgotten after the drag, as is the strip
    const TDIBmp* Images = nullptr;    // a strip, of which
    int ImageIndex = 0;                // this frame is shown

    bool SaveFileBeforeDrag = false;  // OnDrop runs before the drag instead
    TDragDropEvent OnDrop;
    TAfterDropEvent OnAfterDrop;
    TDragFeedbackEvent OnFeedback;

    TDragResult Execute();
    bool IsDragging() const { return FDragging; }

private:
    friend class TFileDrag;
    bool FDragging = false;
};
