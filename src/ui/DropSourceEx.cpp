#include "ui/DropSourceEx.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "graphics/QuickCursors.h"
#include "ui/FileDataObject.h"
#include "ui/InterfaceSettings.h"
#include "vcl/Application.h"

static DWORD EffectsOf(TDragTypes types) {
    return (types.Has(dtCopy) ? DROPEFFECT_COPY : 0) | (types.Has(dtMove) ? DROPEFFECT_MOVE : 0) |
           (types.Has(dtLink) ? DROPEFFECT_LINK : 0);
}

static TDragType TypeOf(DWORD effect) {
    return effect & DROPEFFECT_COPY ? dtCopy : effect & DROPEFFECT_MOVE ? dtMove : dtLink;
}

// False when there is none of ours.
static bool ShowDragCursor(DWORD effect) {
    static constexpr struct {
        DWORD Effect;
        int Index;
        wchar_t Glyph;
        TColor Color;
    } cursors[] = {
        {DROPEFFECT_COPY, 50, 0x70, TColor(-1)},
        {DROPEFFECT_MOVE, 51, 0x6E, TColor(-1)},
        {DROPEFFECT_LINK, 52, 0x6F, TColor(-1)},
        {DROPEFFECT_NONE, 53, 0x71, 0xFF007BFF},
    };
    const auto& cursor =
        *std::ranges::find_if(cursors, [=](const auto& each) { return !each.Effect || effect & each.Effect; });
    if (!Screen->HasOwnCursor(cursor.Index) && !CreateGlyphCursor(cursor.Glyph, cursor.Index, cursor.Color))
        return false;
    SetCursor(Screen->Cursors(cursor.Index));
    return true;
}

// One drag: what the system asks while it runs. Lives on the stack of Execute.
class TFileDrag final : public IDropSource {
public:
    explicit TFileDrag(TDropFileSource& source) : Source(&source) {
        for (const auto& [key, bit] : {std::pair{VK_LBUTTON, MK_LBUTTON}, {VK_RBUTTON, MK_RBUTTON}})
            if (GetKeyState(key) < 0) Button = DWORD(bit);
        source.FDragging = true;
    }
    ~TFileDrag() {
        if (Thumb) Thumb->EndDrag(false);
        if (!Source) return;
        Source->FDragging = false;
        Source->DragBitmap = nullptr;
        Source->Images = nullptr;
    }

    void ShowThumb() {
        POINT cursor;
        if (!Source->ShowImage || FancyAnimationLevel <= 0 || !GetCursorPos(&cursor)) return;
        TDIB frame;
        const TDIB* picture = Source->DragBitmap;
        if (!picture && Source->Images && !Source->Images->GetEmpty()) {
            const int last = std::max(Source->Images->GetGlyphCount() - 1, 0);
            const TRect r = Source->Images->GetGlyphRect(std::clamp(Source->ImageIndex, 0, last));
            frame.SetSize(r.Width(), r.Height(), 32);
            Source->Images->CopyTo(frame, 0, 0, r);
            picture = &frame;
        }
        if (!picture) return;
        Thumb = Create<TDragThumbForm>(Application);
        if (Thumb->StartFromGraphic(cursor.x - Source->ImageHotSpotX, cursor.y - Source->ImageHotSpotY, *picture))
            return;
        Thumb->Free();
    }

    TDragResult Run() {
        // The target reads the files when the drag has been accepted; it must find them complete.
        if (Source->SaveFileBeforeDrag && !CallOnDrop()) return drCancel;
        TFileDataObject* const data = TFileDataObject::Make(Source->Files);
        DWORD effect = DROPEFFECT_NONE;
        const TNestedLoop loop([this] {
            IsCancelled = true;
            PostMessageW(GetCapture(), WM_MOUSEMOVE, 0, 0);  // the system asks whether to go on
        });
        const HRESULT result = DoDragDrop(data, this, EffectsOf(Source->DragTypes), &effect);
        data->Release();
        if (Error) std::rethrow_exception(Error);
        if (result == E_OUTOFMEMORY) return drOutMemory;
        if (result == DRAGDROP_S_CANCEL) return drCancel;
        if (result != DRAGDROP_S_DROP) return drUnknown;
        if (effect == DROPEFFECT_NONE) effect = LastEffect;  // moved by the target itself
        constexpr TDragResult results[] = {drDropCopy, drDropMove, drDropLink};
        return results[TypeOf(effect)];
    }

    void Finish(TDragResult result) {
        if (Thumb) Thumb->EndDrag(result != drCancel && result != drOutMemory);
        if (Source && Source->OnAfterDrop) Source->OnAfterDrop(Source, result);
    }

    // ---- IDropSource
    STDMETHODIMP QueryContinueDrag(BOOL escape, DWORD keys) override {
        constexpr DWORD buttons = MK_LBUTTON | MK_RBUTTON | MK_MBUTTON;
        if (escape || IsCancelled || !Source || (keys & buttons & ~Button)) return DRAGDROP_S_CANCEL;
        if (keys & Button) return S_OK;
        if (LastEffect == DROPEFFECT_NONE) return DRAGDROP_S_CANCEL;  // nobody wants it: nothing is written
        const TCallScope scope;
        if (Thumb) Thumb->DropRise();
        try {
            return Source->SaveFileBeforeDrag || CallOnDrop() ? DRAGDROP_S_DROP : DRAGDROP_S_CANCEL;
        } catch (...) {
            Error = std::current_exception();
            return DRAGDROP_S_CANCEL;
        }
    }
    STDMETHODIMP GiveFeedback(DWORD effect) override {
        constexpr DWORD all = DROPEFFECT_COPY | DROPEFFECT_MOVE | DROPEFFECT_LINK;
        LastEffect = effect & all;
        if (!Source) return DRAGDROP_S_USEDEFAULTCURSORS;
        const TCallScope scope;
        if (Thumb) Thumb->Dimmed = LastEffect == DROPEFFECT_NONE;
        bool useDefault = true;
        try {
            if (Source && Source->OnFeedback) Source->OnFeedback(Source, int(LastEffect), useDefault);
        } catch (...) {
            Error = std::current_exception();
        }
        return useDefault && !ShowDragCursor(LastEffect) ? DRAGDROP_S_USEDEFAULTCURSORS : S_OK;
    }
    STDMETHODIMP QueryInterface(REFIID id, void** object) override {
        const bool known = id == IID_IUnknown || id == IID_IDropSource;
        *object = known ? this : nullptr;
        return known ? S_OK : E_NOINTERFACE;
    }
    STDMETHODIMP_(ULONG) AddRef() override { return 1; }
    STDMETHODIMP_(ULONG) Release() override { return 1; }

private:
    bool CallOnDrop() {
        const DWORD allowed = EffectsOf(Source->DragTypes);
        const TDragType type = TypeOf(LastEffect ? LastEffect : allowed);
        bool continues = Source->DragTypes.Has(type);
        if (Source->OnDrop) Source->OnDrop(Source, type, continues);
        return Source && continues;
    }

    TWeakRef<TDropFileSource> Source;
    TWeakRef<TDragThumbForm> Thumb;
    bool IsCancelled = false;
    DWORD Button = MK_LBUTTON, LastEffect = DROPEFFECT_NONE;
    std::exception_ptr Error;
};

TDragResult TDropFileSource::Execute() {
    if (FDragging || Files.empty()) return drCancel;
    struct TOle {
        const bool Started = SUCCEEDED(OleInitialize(nullptr));
        ~TOle() {
            if (Started) OleUninitialize();
        }
    } const ole;
    if (!ole.Started) return drUnknown;
    const TCallScope scope;
    TFileDrag drag(*this);
    drag.ShowThumb();
    const TDragResult result = drag.Run();
    drag.Finish(result);
    return result;
}
