/*
 * A COM sink, registered with OLE for a window, passes file drags on to a TDropFileTarget. Entry
 * reads the names into Files, each movement judges the effect again with those names, and a drop
 * reads them anew, judges once more, calls OnDrop and ends as a leave does. The four drag calls
 * run through Guard, which holds the sink and turns an exception into a refusal. Unregister cuts
 * the sink's pointer to its target, since OLE may keep its own reference for longer.
 */
#include "ui/DropTarget.h"

#include <ole2.h>
#include <shellapi.h>

#include <utility>

#include "vcl/Application.h"
#include "vcl/HostReport.h"

namespace {

std::vector<String> FilesOf(IDataObject* data) {
    FORMATETC format{CF_HDROP, nullptr, DVASPECT_CONTENT, -1, TYMED_HGLOBAL};
    STGMEDIUM medium{};
    std::vector<String> files;
    // A drag without file names, such as one of text, fails here; the empty list makes Judge
    // refuse it.
    if (!data || FAILED(data->GetData(&format, &medium))) return files;
    if (medium.tymed == TYMED_HGLOBAL && medium.hGlobal) {
        const auto drop = HDROP(medium.hGlobal);
        const UINT count = DragQueryFileW(drop, UINT(-1), nullptr, 0);
        for (UINT i = 0; i < count; i++) {
            // The length comes without the closing zero, so the second call is told one more than
            // the size and puts its zero where the string keeps its own.
            String name(DragQueryFileW(drop, i, nullptr, 0), L'\0');
            DragQueryFileW(drop, i, name.data(), UINT(name.size() + 1));
            if (!name.empty()) files.push_back(std::move(name));
        }
    }
    ReleaseStgMedium(&medium);
    return files;
}

// The result is a subset of what the source allows, or none. Shift falls back when a move is not
// allowed: with only copy allowed it gives copy. Ctrl does not: with only move allowed it gives
// none.
DWORD ProposeEffect(DWORD keys, DWORD allowed) {
    const bool shift = keys & MK_SHIFT, control = keys & MK_CONTROL;
    if (shift && control) return allowed & DROPEFFECT_LINK;
    if (shift && allowed & DROPEFFECT_MOVE) return DROPEFFECT_MOVE;
    if (control) return allowed & DROPEFFECT_COPY;
    for (const DWORD effect : {DROPEFFECT_COPY, DROPEFFECT_MOVE, DROPEFFECT_LINK})
        if (allowed & effect) return effect;
    return DROPEFFECT_NONE;
}

TShiftState ShiftStateOf(DWORD keys) {
    TShiftState shift;
    if (keys & MK_SHIFT) shift += ssShift;
    if (keys & MK_CONTROL) shift += ssCtrl;
    if (keys & MK_ALT) shift += ssAlt;
    return shift;
}

}  // namespace

// Windows keeps it as long as it likes; it knows its target only while that is registered.
class TFileDropSink final : public IDropTarget {
public:
    explicit TFileDropSink(TDropFileTarget& target) : Target(&target) {}
    void Forget() { Target = nullptr; }

    STDMETHODIMP QueryInterface(REFIID id, void** object) override {
        const bool known = IsEqualIID(id, IID_IUnknown) || IsEqualIID(id, IID_IDropTarget);
        *object = known ? this : nullptr;
        if (known) AddRef();
        return known ? S_OK : E_NOINTERFACE;
    }
    STDMETHODIMP_(ULONG) AddRef() override { return ++References; }
    STDMETHODIMP_(ULONG) Release() override {
        const ULONG left = --References;
        if (!left) delete this;
        return left;
    }

    STDMETHODIMP DragEnter(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        return Guard(*effect, [&] {
            Target->Files = FilesOf(data);
            if (Target->OnEnter) Target->OnEnter(nullptr);
            // OnEnter may have unregistered the target, which sets Target to null through Forget.
            if (Target) Judge(keys, point, *effect);
        });
    }
    STDMETHODIMP DragOver(DWORD keys, POINTL point, DWORD* effect) override {
        return Guard(*effect, [&] { Judge(keys, point, *effect); });
    }
    STDMETHODIMP DragLeave() override {
        DWORD effect = 0;
        return Guard(effect, [&] { Leave(); });
    }
    STDMETHODIMP Drop(IDataObject* data, DWORD keys, POINTL point, DWORD* effect) override {
        return Guard(*effect, [&] {
            Target->Files = FilesOf(data);
            Judge(keys, point, *effect);
            if (Target && *effect && Target->OnDrop) Target->OnDrop(ShiftStateOf(keys), ClientPoint(point), *effect);
            // A source that hears of a move removes all of its files.
            if (*effect == DROPEFFECT_MOVE) *effect = DROPEFFECT_COPY;
            if (Target) Leave();
        });
    }

private:
    // What is raised must not reach the source; and the target may go meanwhile.
    template <class Action>
    HRESULT Guard(DWORD& effect, Action action) {
        const TCallScope scope;
        // A handler may call Unregister, which gives up the owner's and the registration's
        // references. This one keeps the sink alive until the action has returned.
        AddRef();
        try {
            if (Target)
                action();
            else
                effect = DROPEFFECT_NONE;
        } catch (...) {
            effect = DROPEFFECT_NONE;
            Application->HandleException(nullptr);
        }
        Release();
        return S_OK;
    }
    void Judge(DWORD keys, POINTL point, DWORD& effect) {
        // On entry the effect holds what the source allows, on return what was chosen, so it must
        // be saved before it is overwritten. The handler is asked only when something is left to
        // refuse.
        Target->Allowed = effect;
        effect = Target->Files.empty() || IsReporting() ? DROPEFFECT_NONE : ProposeEffect(keys, Target->Allowed);
        if (effect && Target->OnGetDropEffect) Target->OnGetDropEffect(ShiftStateOf(keys), ClientPoint(point), effect);
    }
    void Leave() {
        Target->Files.clear();
        if (Target->OnLeave) Target->OnLeave(nullptr);
    }
    TPoint ClientPoint(POINTL screen) const {
        POINT point{screen.x, screen.y};
        if (Target) ScreenToClient(Target->Window, &point);
        return {int(point.x), int(point.y)};
    }

    TDropFileTarget* Target;
    ULONG References = 1;
};

void TDropFileTarget::Register(HWND window) {
    // A window that is made again registers again, so the old registration and its OleInitialize
    // are given back first.
    Unregister();
    if (FAILED(OleInitialize(nullptr))) return;  // the host runs this thread in a way that allows no drops
    auto* const sink = new TFileDropSink(*this);
    if (FAILED(RegisterDragDrop(window, sink))) {
        // Our reference is the only one when registration fails, so this deletes the sink.
        sink->Release();
        OleUninitialize();
        return;
    }
    Sink = sink;
    Window = window;
}

void TDropFileTarget::Unregister() {
    if (!Sink) return;
    // Revoking comes first, so that no new drag reaches the sink. A call still running finds
    // Target null, and OLE is closed only after the last use of it here.
    RevokeDragDrop(Window);
    Sink->Forget();
    std::exchange(Sink, nullptr)->Release();
    OleUninitialize();
}
