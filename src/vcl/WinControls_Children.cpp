// Children of a windowed control: their list, their order, and where they are when its size changes.
#include <algorithm>

#include "vcl/WinControls.h"

TControl* TWinControl::Controls(int index) const {
    const int graphic = int(FGraphicControls.size());
    return index < graphic ? FGraphicControls[size_t(index)] : FWinControls[size_t(index - graphic)];
}

TControl* TWinControl::FindChildControl(const String& name) const {
    for (int i = 0; i < ControlCount(); ++i)
        if (SameText(Controls(i)->Name, name)) return Controls(i);
    return nullptr;
}

bool TWinControl::ContainsControl(const TControl* control) const {
    while (control && control != this) control = control->Parent();
    return control;
}

void TWinControl::Insert(TControl* control) {
    Perform(CM_CONTROLLISTCHANGE, WPARAM(control), true);
    auto* windowed = dynamic_cast<TWinControl*>(control);
    if (windowed) {
        FWinControls.push_back(windowed);
        FTabList.push_back(windowed);
    } else {
        FGraphicControls.push_back(control);
    }
    control->FParent = this;
    control->UpdateAnchorRules();
    TWeakRef child(control);
    for (const UINT message : {CM_PARENTCOLORCHANGED, CM_PARENTFONTCHANGED, CM_PARENTSHOWHINTCHANGED})
        if (child && child->FParent == this) child->Perform(message);
    if (!child || child->FParent != this) return;
    if (windowed) {
        windowed->DestroyHandle();  // of the time without a parent
        windowed->Perform(CM_PARENTTABLETOPTIONSCHANGED);
        windowed->UpdateControlState();
    } else {
        control->Invalidate();
    }
    if (!child || child->FParent != this) return;
    AlignControl(control);
    Perform(CM_CONTROLCHANGE, WPARAM(control), true);
}

void TWinControl::Remove(TControl* control) {
    Perform(CM_CONTROLCHANGE, WPARAM(control), false);
    if (auto* windowed = dynamic_cast<TWinControl*>(control)) {
        windowed->RemoveFocus(true);
        windowed->DestroyHandle();
        std::erase(FWinControls, windowed);
        std::erase(FTabList, windowed);
    } else {
        control->InvalidateControl(control->Visible(), false);
        std::erase(FGraphicControls, control);
    }
    control->FParent = nullptr;
    Perform(CM_CONTROLLISTCHANGE, WPARAM(control), false);
    if (!IsDestroying()) Realign();
}

void TWinControl::SetParent(TWinControl* parent) {
    if (parent) FParentWindow = nullptr;
    TControl::SetParent(parent);
}

void TWinControl::SetZOrder(bool topMost) {
    if (FParent) {
        auto& siblings = FParent->FWinControls;
        const auto self = std::find(siblings.begin(), siblings.end(), this);
        if (topMost)
            std::rotate(self, self + 1, siblings.end());
        else
            std::rotate(siblings.begin(), self, self + 1);
    }
    if (FHandle)
        SetWindowPos(FHandle, topMost ? HWND_TOP : HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

static bool TakesMouseAt(TControl* control, TPoint pos, bool allowDisabled) {
    const TPoint p{pos.X - control->Left(), pos.Y - control->Top()};
    const TRect client = control->GetClientRect();
    return control->Visible() && (control->Enabled() || allowDisabled) && PtInRect(&AsRECT(client), {p.X, p.Y}) &&
           control->Perform(CM_HITTEST, 0, MAKELPARAM(p.X, p.Y));
}

TControl* TWinControl::ControlAtPos(TPoint pos, bool allowDisabled, bool allowWinControls, bool allLevels) {
    if (allowWinControls)
        for (size_t i = FWinControls.size(); i-- > 0;) {
            TWinControl* child = FWinControls[i];
            if (!TakesMouseAt(child, pos, allowDisabled)) continue;
            const TPoint inner{pos.X - child->Left(), pos.Y - child->Top()};
            TControl* below = allLevels ? child->ControlAtPos(inner, allowDisabled, true, true) : nullptr;
            return below ? below : child;
        }
    for (size_t i = FGraphicControls.size(); i-- > 0;)
        if (TakesMouseAt(FGraphicControls[i], pos, allowDisabled)) return FGraphicControls[i];
    return nullptr;
}

void TWinControl::Broadcast(TMessage& message) {
    TWeakRef self(this);
    for (int i = 0; self && i < ControlCount() && !message.Result; ++i) Controls(i)->WndProc(message);
}

void TWinControl::NotifyControls(UINT message) {
    TMessage m{message};
    Broadcast(m);
}

// ---- Place of the window
TRect TWinControl::GetClientRect() {
    TRect rect{0, 0, Width(), Height()};
    if (FHandle) ::GetClientRect(FHandle, &AsRECT(rect));
    return rect;
}

TPoint TWinControl::GetClientOrigin() {
    if (!FHandle) return TControl::GetClientOrigin();
    TPoint origin;
    ::ClientToScreen(FHandle, &AsPOINT(origin));
    return origin;
}

void TWinControl::SetBounds(int left, int top, int width, int height) {
    if (left == Left() && top == Top() && width == Width() && height == Height()) return;
    if (FHandle && !IsIconic(FHandle)) {
        // The window's messages do the rest.
        SetWindowPos(FHandle, nullptr, left, top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    } else {
        if (!CheckNewSize(width, height)) width = Width(), height = Height();
        UpdateBoundsRect({left, top, left + width, top + height});
        if (FHandle) {
            WINDOWPLACEMENT placement{};
            placement.length = sizeof placement;
            GetWindowPlacement(FHandle, &placement);
            const TRect bounds = BoundsRect();
            placement.rcNormalPosition = AsRECT(bounds);
            SetWindowPlacement(FHandle, &placement);
        }
    }
    RequestAlign();
}

void TWinControl::UpdateBounds() {
    TRect rect;
    GetWindowRect(FHandle, &AsRECT(rect));
    if (GetWindowLongPtrW(FHandle, GWL_STYLE) & WS_CHILD)
        MapWindowPoints(nullptr, ::GetParent(FHandle), reinterpret_cast<POINT*>(&rect), 2);
    if (rect != BoundsRect()) UpdateBoundsRect(rect);
}

// ---- Alignment
void TWinControl::SetPadding(const TRect& padding) {
    if (padding == FPadding) return;
    FPadding = padding;
    Realign();
}

// No alignment for a scope, whatever a handler raises in it. What was asked for meanwhile is left to AlignIfNeeded.
class TWinControl::TAlignLock {
public:
    explicit TAlignLock(TWinControl& control) : Control(control) { ++Control.FAlignLevel; }
    TAlignLock(const TAlignLock&) = delete;
    TAlignLock& operator=(const TAlignLock&) = delete;
    ~TAlignLock() { --Control.FAlignLevel; }

private:
    const TCallScope Scope;  // the control may go, but not its memory
    TWinControl& Control;
};

void TWinControl::EnableAlign() {
    --FAlignLevel;
    AlignIfNeeded();
}

void TWinControl::AlignIfNeeded() {
    if (FAlignLevel == 0 && ControlState.Has(csAlignmentNeeded)) Realign();
}

void TWinControl::AlignControl(TControl* control) {
    if (!FHandle || IsDestroying()) return;
    if (FAlignLevel) {
        ControlState += csAlignmentNeeded;
        return;
    }
    const TAlignLock lock(*this);
    TRect rect = GetClientRect();
    AlignControls(control, rect);
    ControlState -= csAlignmentNeeded;
}

bool TWinControl::AlignsBefore(TControl* c1, TControl* c2, TAlign align) {
    switch (align) {
        case alTop:
            return c1->Top() < c2->Top();
        case alBottom:
            return c1->Top() + c1->Height() >= c2->Top() + c2->Height();
        case alLeft:
            return c1->Left() < c2->Left();
        case alRight:
            return c1->Left() + c1->Width() >= c2->Left() + c2->Width();
        case alCustom:
            return OnAlignInsertBefore && OnAlignInsertBefore(this, c1, c2);
        default:
            return false;
    }
}

void TWinControl::AlignControls(TControl* changed, TRect& rect) {
    rect = {rect.Left + FPadding.Left, rect.Top + FPadding.Top, rect.Right - FPadding.Right,
            rect.Bottom - FPadding.Bottom};
    for (const TAlign align : {alTop, alBottom, alLeft, alRight, alClient, alCustom}) {
        std::vector<TControl*> list;
        const auto add = [&](TControl* control) {
            if (!control || control->Align() != align || !control->Visible()) return;
            auto place = list.begin();
            while (place != list.end() && !AlignsBefore(control, *place, align)) ++place;
            list.insert(place, control);
        };
        // The one that moved decides where it goes among the others.
        if (changed && changed->FParent == this) add(changed);
        for (int i = 0; i < ControlCount(); ++i)
            if (Controls(i) != changed) add(Controls(i));
        for (TControl* control : list) PlaceAligned(control, rect, align);
    }
    for (int i = 0; i < ControlCount(); ++i)
        if (Controls(i)->Align() == alNone) PlaceAnchored(Controls(i));
    if (AutoSize()) AdjustSize();
}

void TWinControl::PlaceAligned(TControl* control, TRect& rect, TAlign align) {
    const TRect margins = control->AlignWithMargins() ? control->Margins() : TRect{};
    TRect area{rect.Left + margins.Left, rect.Top + margins.Top, rect.Right - margins.Right,
               rect.Bottom - margins.Bottom};
    int left = area.Left, top = area.Top, width = std::max(area.Width(), 0), height = std::max(area.Height(), 0);
    switch (align) {
        case alTop:
            height = control->Height();
            break;
        case alBottom:
            height = control->Height();
            top = area.Bottom - height;
            break;
        case alLeft:
            width = control->Width();
            break;
        case alRight:
            width = control->Width();
            left = area.Right - width;
            break;
        case alCustom:
            left = control->Left(), top = control->Top(), width = control->Width(), height = control->Height();
            if (OnAlignPosition) OnAlignPosition(this, control, left, top, width, height, rect);
            break;
        default:
            break;
    }
    control->SetBounds(left, top, width, height);
    // A control may have refused the size: take off what it really covers.
    switch (align) {
        case alTop:
            rect.Top += control->Height() + margins.Top + margins.Bottom;
            break;
        case alBottom:
            rect.Bottom -= control->Height() + margins.Top + margins.Bottom;
            break;
        case alLeft:
            rect.Left += control->Width() + margins.Left + margins.Right;
            break;
        case alRight:
            rect.Right -= control->Width() + margins.Left + margins.Right;
            break;
        default:
            break;
    }
}

// Along one axis: where a control is that keeps its distance to the near edge, the far one, both or neither.
static void Anchor(bool toNear, bool toFar, int base, int baseSize, int oldParent, int newParent, int& start,
                   int& size) {
    if (toFar && toNear)
        size = std::max(0, baseSize + newParent - oldParent);
    else if (toFar)
        start = base + newParent - oldParent;
    else if (!toNear && oldParent > 0)
        start = MulDiv(base + baseSize / 2, newParent, oldParent) - size / 2;
}

void TWinControl::PlaceAnchored(TControl* control) {
    if (control->FAnchors == TAnchors{akLeft, akTop} || control->IsLoading()) return;
    const TRect& base = control->FAnchorBase;
    const TPoint before = control->FAnchorParentSize;
    const TRect client = GetClientRect();
    if (before == TPoint{}) return;
    int left = control->Left(), top = control->Top(), width = control->Width(), height = control->Height();
    const TAnchors anchors = control->FAnchors;
    Anchor(anchors.Has(akLeft), anchors.Has(akRight), base.Left, base.Width(), before.X, client.Width(), left, width);
    Anchor(anchors.Has(akTop), anchors.Has(akBottom), base.Top, base.Height(), before.Y, client.Height(), top, height);
    struct TMove {  // the base stays: nothing adds up
        TControl* Control;
        bool Before = Control->AnchorMove;
        ~TMove() { Control->AnchorMove = Before; }
    } const move{control};
    control->AnchorMove = true;
    control->SetBounds(left, top, width, height);
}

TRect TWinControl::GetControlExtents() {
    TRect extents{INT32_MAX, INT32_MAX, 0, 0};
    for (int i = 0; i < ControlCount(); ++i) {
        const TControl* control = Controls(i);
        if (!control->Visible()) continue;
        const TRect margins = control->AlignWithMargins() ? control->Margins() : TRect{};
        extents.Left = std::min(extents.Left, control->Left() - margins.Left);
        extents.Top = std::min(extents.Top, control->Top() - margins.Top);
        extents.Right = std::max(extents.Right, control->Left() + control->Width() + margins.Right);
        extents.Bottom = std::max(extents.Bottom, control->Top() + control->Height() + margins.Bottom);
    }
    return extents;
}

bool TWinControl::CanAutoSize(int& width, int& height) {
    if (!ControlCount()) return true;
    const TRect extents = GetControlExtents();
    const TRect client = GetClientRect();
    if (extents.Left == INT32_MAX) return true;
    if (Align() == alNone || Align() == alLeft || Align() == alRight)
        width = extents.Right + FPadding.Right + Width() - client.Width();
    if (Align() == alNone || Align() == alTop || Align() == alBottom)
        height = extents.Bottom + FPadding.Bottom + Height() - client.Height();
    return true;
}

// ---- Scaling
void TWinControl::ScaleBy(int m, int d) {
    ChangeScale(m, d);
}

void TWinControl::ScaleControls(int m, int d) {
    for (int i = 0; i < ControlCount(); ++i) Controls(i)->ChangeScale(m, d);
}

void TWinControl::ChangeScale(int m, int d) {
    if (m == d) return;
    {
        const TAlignLock lock(*this);
        ScaleControls(m, d);
        FPadding = {MulDiv(FPadding.Left, m, d), MulDiv(FPadding.Top, m, d), MulDiv(FPadding.Right, m, d),
                    MulDiv(FPadding.Bottom, m, d)};
        TControl::ChangeScale(m, d);
        for (int i = 0; i < ControlCount(); ++i) Controls(i)->UpdateAnchorRules();
    }
    AlignIfNeeded();
}
