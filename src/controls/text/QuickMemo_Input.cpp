// What keys, mouse and menu do to a text field.
#include <utility>

#include "controls/text/QuickMemo.h"
#include "vcl/Application.h"
#include "vcl/Clipbrd.h"

#include <shellapi.h>  // after Windows' own

constexpr int ZoomToHeight = 10000;

// ---- Keys

bool TQuickCustomMemo::TakesAsText(wchar_t c) const {
    if (CurMode != qmFull) return false;
    return c == L'\r' ? !IsSingleLine() : c == L'\t' ? FOptions.Has(qmUseTab) : c >= L' ';
}

// Keys that write or edit belong to the field, also where a menu around it has them as shortcuts.
bool TQuickCustomMemo::TakesKey(uint16_t key, TShiftState shift) const {
    if (CurMode != qmFull || shift.Has(ssAlt) != shift.Has(ssCtrl)) return false;
    const bool isLetter = (key >= '0' && key <= 'Z') || (key >= VK_NUMPAD0 && key <= VK_DIVIDE) ||
                          (key >= VK_OEM_1 && key <= VK_OEM_102) || key == VK_SPACE || key == VK_PACKET ||
                          key == VK_PROCESSKEY;
    const bool isEditing = key == VK_BACK || (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_DELETE;
    return isLetter || isEditing || (key == VK_RETURN && !IsSingleLine());
}

void TQuickCustomMemo::KeyDown(uint16_t& key, TShiftState shift) {
    const TWeakRef self(this);
    if (HandleKey(key, shift)) key = 0;
    if (self) TVectorPanel::KeyDown(key, shift);
}

bool TQuickCustomMemo::HandleKey(uint16_t key, TShiftState shift) {
    TypedByKey = 0;
    TypedSpace = L' ';
    if (shift.Has(ssAlt)) return false;
    const bool byWord = shift.Has(ssCtrl), selects = shift.Has(ssShift);
    if (TypeSpecial(key, shift)) return true;
    const bool isDeletion = key == VK_BACK || key == VK_DELETE;
    if (isDeletion) {
        if (CurMode == qmFull) DeleteByKey(key == VK_DELETE, byWord);
        return true;
    }
    const bool hadSelection = HasSelection();
    const int anchor = hadSelection ? Data.SelAnchor : Data.CaretPos;
    const int preferredX = PreferredX;
    if (!MoveCaret(key, byWord)) return false;
    Data.SelAnchor = selects ? anchor : -1;
    Data.SelEnd = selects ? Data.CaretPos : -1;
    if (hadSelection || selects) InvalidateContent();
    ResetBlink();
    EnsureCaretVisible();
    if (key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT) PreferredX = preferredX;
    return true;
}

bool TQuickCustomMemo::TypeSpecial(uint16_t key, TShiftState shift) {
    switch (key) {
        case VK_TAB:
            if (shift.Has(ssShift)) return false;
            Insert(L"\t");
            TypedByKey = L'\t';
            return true;
        case VK_RETURN:
            if (!IsSingleLine()) Insert(L"\r");
            TypedByKey = L'\r';
            return true;
        case VK_SPACE:  // types its character: behind a dead key that is the accent
            TypedSpace = shift.Has(ssCtrl) ? L'\u2000' : shift.Has(ssShift) ? L'\u2006' : L' ';
            return true;
        default:
            return false;
    }
}

bool TQuickCustomMemo::MoveCaret(uint16_t key, bool byWord) {
    int p = Data.CaretPos;
    const auto isBreak = [this](int i) { return Data.Text[size_t(i)] == L'\r'; };
    const int page = std::max(GetContentRect().Height() / std::max(LineHeight, 1), 1);
    switch (key) {
        case VK_LEFT:
            p = std::max(p - 1, 0);
            if (Limited(p) != p) --p;
            if (byWord) MoveToBoundary(p, -1, TUnit::Word);
            break;
        case VK_RIGHT:
            p = Limited(p + 1);
            if (byWord) MoveToBoundary(p, 1, TUnit::Word);
            break;
        case VK_HOME:
            while (p > 0 && !isBreak(p - 1)) --p;
            break;
        case VK_END:
            while (p < Length() && !isBreak(p)) ++p;
            break;
        case VK_UP:
            MoveRows(-1);
            return true;
        case VK_DOWN:
            MoveRows(1);
            return true;
        case VK_PRIOR:
            MoveRows(-page);
            return true;
        case VK_NEXT:
            MoveRows(page);
            return true;
        default:
            return false;
    }
    Data.CaretPos = p;
    return true;
}

void TQuickCustomMemo::MoveRows(int rows) {
    if (IsSingleLine()) return;
    const int y = CharPoint(Data.CaretPos).Y + LineHeight / 2 + rows * LineHeight;
    Data.CaretPos = CharIndexAt(PreferredX - HPos(), y - VPos());
}

void TQuickCustomMemo::DeleteByKey(bool isForward, bool byWord) {
    const TState before = Data;
    if (!HasSelection()) {
        int p = Data.CaretPos;
        if (isForward) {
            const int next = Limited(p + 1);
            if (byWord) MoveToBoundary(p, 1, TUnit::Word);
            p = std::max(p, next);
        } else {
            MoveCaret(VK_LEFT, byWord);
            p = std::exchange(Data.CaretPos, p);
        }
        if (p == Data.CaretPos) return;
        Data.SelAnchor = Data.CaretPos;
        Data.SelEnd = p;
    }
    UndoData = before;
    CanUndo = true;
    EraseSelection();
    ResetBlink();
    if (Changed()) EnsureCaretVisible();
}

void TQuickCustomMemo::TypeCharacter(wchar_t c) {
    if (IS_HIGH_SURROGATE(c)) {  // half of a character: the other half comes next
        FirstHalf = c;
        return;
    }
    const wchar_t first = std::exchange(FirstHalf, L'\0');
    if (IS_LOW_SURROGATE(c)) {
        if (first && CurMode == qmFull && !FOptions.Has(qmNumerical)) Insert({first, c});
        return;
    }
    // The character of a key comes after the key. Screen keyboards and dictation send characters without one.
    if (std::exchange(TypedByKey, L'\0') == c || !TakesAsText(c) || c == L'\t' || c == 127) return;
    if (c < L' ' && GetKeyState(VK_CONTROL) < 0) return;  // Ctrl+M, not Enter
    const bool isNumeric = (c >= L'0' && c <= L'9') || (c >= L'+' && c <= L'.') || c == L' ';
    if (isNumeric || !FOptions.Has(qmNumerical)) Insert(String(1, c == L' ' ? TypedSpace : c));
}

bool TQuickCustomMemo::HandleDialogKey(WPARAM key) {
    if (FOptions.Has(qmNoUnfocus)) return false;
    if (key == VK_ESCAPE) {
        KillFocusToForm();
        return true;
    }
    if (key != VK_RETURN || !IsSingleLine()) return false;
    if (FOptions.Has(qmNoUnfocusOnAccept)) {
        if (OnExit) OnExit(this);
        return true;
    }
    const TWeakRef self(this);
    Perform(CN_KEYDOWN, VK_TAB);
    if (self) KillFocusToForm();  // nothing when it has gone to another control
    return true;
}

bool TQuickCustomMemo::HandleAppCommand(int command) {
    switch (command) {
        case APPCOMMAND_UNDO:
        case APPCOMMAND_REDO:
            Undo();
            return true;
        case APPCOMMAND_COPY:
            Copy();
            return true;
        case APPCOMMAND_CUT:
            Cut();
            return true;
        case APPCOMMAND_PASTE:
            Paste();
            return true;
        default:
            return false;
    }
}

// ---- Messages

void TQuickCustomMemo::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    switch (message.Msg) {
        case CN_CHAR:
            if (!TakesAsText(wchar_t(message.WParam))) break;
            message.Result = 0;
            return;
        case CN_KEYDOWN:
            if (!TakesKey(LOWORD(message.WParam), KeyDataToShiftState(message.LParam))) break;
            message.Result = 0;
            return;
        case WM_CHAR:
            TVectorPanel::Dispatch(message);
            if (self) TypeCharacter(wchar_t(message.WParam));
            return;
        case WM_GETDLGCODE:
            message.Result = DLGC_WANTARROWS | (FOptions.Has(qmUseTab) ? DLGC_WANTTAB : 0);
            return;
        case CM_DIALOGKEY:
            if (!Focused() || !HandleDialogKey(message.WParam)) break;
            message.Result = 1;
            return;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            TVectorPanel::Dispatch(message);
            if (self) FocusChanged();
            return;
        case WM_APPCOMMAND:
            if (!HandleAppCommand(GET_APPCOMMAND_LPARAM(message.LParam))) break;
            message.Result = 1;
            return;
        case WM_UNDO:
        case WM_CUT:
        case WM_COPY:
        case WM_PASTE:
        case WM_CLEAR:
            message.Result = 1;
            switch (message.Msg) {
                case WM_UNDO:
                    return Undo();
                case WM_CUT:
                    return Cut();
                case WM_COPY:
                    return Copy();
                case WM_PASTE:
                    return Paste();
                default:
                    return Clear();
            }
        case CM_COLORCHANGED:
            TVectorPanel::Dispatch(message);
            SetSelColor(FSelColor);
            return;
        case CM_FONTCHANGED:
            TVectorPanel::Dispatch(message);
            if (self && !IsDestroying()) FontChanged();
            return;
    }
    TVectorPanel::Dispatch(message);
}

// ---- Menu

enum class TMemoCommand { None, Undo, Cut, Copy, Paste, Clear, SelectAll, CharacterMap, Edit, ZoomIn, ZoomOut };

void TQuickCustomMemo::CreateMenu() {
    static constexpr struct {
        const wchar_t *Caption, *ShortCut;
        TMemoCommand Command;
    } items[] = {
        {L"Undo", L"Ctrl+Z", TMemoCommand::Undo},
        {L"-", L"", TMemoCommand::None},
        {L"Cut", L"Ctrl+X", TMemoCommand::Cut},
        {L"Copy", L"Ctrl+C", TMemoCommand::Copy},
        {L"Paste", L"Ctrl+V", TMemoCommand::Paste},
        {L"Clear", L"Ctrl+Del", TMemoCommand::Clear},
        {L"-", L"", TMemoCommand::None},
        {L"Select all", L"Ctrl+A", TMemoCommand::SelectAll},
        {L"-", L"", TMemoCommand::None},
        {L"Character map", L"Ctrl+M", TMemoCommand::CharacterMap},
        {L"-", L"", TMemoCommand::None},
        {L"Edit", L"Ctrl+E", TMemoCommand::Edit},
        {L"-View", L"", TMemoCommand::None},
        {L"Zoom in", L"Ctrl+Up", TMemoCommand::ZoomIn},
        {L"Zoom out", L"Ctrl+Down", TMemoCommand::ZoomOut},
    };
    Menu = Create<TQuickPopupMenu>(this);
    for (const auto& description : items) {
        TMenuItem* const item = AddQuickMenuItem(Menu->Items(), -1, description.Caption, {});
        item->ShortCut = TextToShortCut(description.ShortCut);
        item->Tag = int(description.Command);
        if (item->Tag) item->OnClick = Bind<&TQuickCustomMemo::MenuClick>(this);
        item->AutoCheck = description.Command == TMemoCommand::Edit;
    }
    Menu->OnPopup = Bind<&TQuickCustomMemo::MenuPopup>(this);
}

TPopupMenu* TQuickCustomMemo::GetPopupMenu() {
    if (PopupMenu()) return PopupMenu();
    if (CurMode == qmViewOnly || IsDestroying()) return nullptr;
    if (!Menu) CreateMenu();
    return Menu;
}

void TQuickCustomMemo::MenuPopup(TObject*) {
    const bool isFull = CurMode == qmFull, canCopy = HasSelection() && !FOptions.Has(qmPassword);
    const bool canZoom = !IsSingleLine() && !FOptions.Has(qmNoZoom);
    const auto showWithLine = [this](int index, bool isVisible) {  // and the separator above
        for (const int i : {index - 1, index}) Menu->Items()->Items(i)->SetVisible(isVisible);
    };
    for (int i = 0; i < Menu->Items()->Count(); ++i) {
        TMenuItem& item = *Menu->Items()->Items(i);
        switch (TMemoCommand(item.Tag)) {
            case TMemoCommand::Undo:
                item.SetEnabled(isFull && CanUndo);
                break;
            case TMemoCommand::Cut:
            case TMemoCommand::Clear:
                item.SetEnabled(isFull && canCopy);
                break;
            case TMemoCommand::Copy:
                item.SetEnabled(canCopy);
                break;
            case TMemoCommand::Paste:
                item.SetEnabled(isFull && Clipboard().HasFormat(CF_TEXT));
                break;
            case TMemoCommand::CharacterMap:
                showWithLine(i, isFull);
                break;
            case TMemoCommand::Edit:
                showWithLine(i, FAccessMode == qmFull && !IsSingleLine());
                item.SetChecked(isFull);
                break;
            case TMemoCommand::ZoomIn:
            case TMemoCommand::ZoomOut:
                item.SetVisible(canZoom);
                break;
            case TMemoCommand::SelectAll:
                break;
            case TMemoCommand::None:
                if (item.Caption() == L"-View") item.SetVisible(canZoom);
                break;
        }
    }
}

void TQuickCustomMemo::MenuClick(TObject* item) {
    const auto command = TMemoCommand(static_cast<TMenuItem*>(item)->Tag);
    switch (command) {
        case TMemoCommand::Undo:
            return Undo();
        case TMemoCommand::Cut:
            return Cut();
        case TMemoCommand::Copy:
            return Copy();
        case TMemoCommand::Paste:
            return Paste();
        case TMemoCommand::Clear:
            return Clear();
        case TMemoCommand::SelectAll:
            return SelectAll();
        case TMemoCommand::CharacterMap:
            ShellExecuteW(nullptr, nullptr, L"charmap", nullptr, nullptr, SW_SHOWNORMAL);
            return;
        case TMemoCommand::Edit: {
            const TWeakRef self(this);
            SetCurMode(CurMode == qmFull ? qmReadOnly : FAccessMode);
            if (self && CurMode == qmFull) SetFocus();
            return;
        }
        case TMemoCommand::ZoomIn:
        case TMemoCommand::ZoomOut: {
            const TPoint p = CharPoint(Data.CaretPos);
            return Zoom(command == TMemoCommand::ZoomIn ? 1 : -1, {std::max(p.X - HPos(), 0), p.Y - VPos()});
        }
        case TMemoCommand::None:
            return;
    }
}

// ---- Mouse

int TQuickCustomMemo::CharIndexAt(int x, int y) {
    const int row = IsSingleLine() ? 0 : y + VPos() - LayoutRect.Top;
    return Limited(Layout.CharIndexAt(x + HPos() - LayoutRect.Left, row));
}

void TQuickCustomMemo::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TVectorPanel::MouseDown(button, shift, x, y);
    if (!self) return;
    StopMotion();
    if (CurMode == qmFull && !Focused() && (button == mbLeft || button == mbRight)) {
        SetFocus();
        if (!self || HasSelection()) return;
    }
    if (CurMode == qmViewOnly || button != mbLeft) return;

    IsDragging = true;
    DragUnit = TUnit::Character;
    int p = CharIndexAt(x, y);
    if (shift.Has(ssShift)) {
        if (!HasSelection()) Data.SelAnchor = Data.CaretPos;
        Data.SelEnd = p;
    } else {
        DragUnit = shift.Has(ssCtrl) ? TUnit::Line : shift.Has(ssDouble) ? TUnit::Word : TUnit::Character;
        Data.SelAnchor = p;
        Data.SelEnd = -1;
        if (DragUnit != TUnit::Character) {
            MoveToBoundary(Data.SelAnchor, -1, DragUnit);
            MoveToBoundary(p, 1, DragUnit);
            Data.SelEnd = p;
        }
    }
    DragBegin = Data.SelAnchor;
    DragEnd = p;
    Data.CaretPos = p;
    InvalidateContent();
    ResetBlink();
    EnsureCaretVisible();
}

void TQuickCustomMemo::MouseMove(TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TVectorPanel::MouseMove(shift, x, y);
    if (!self || !IsDragging) return;
    int p = CharIndexAt(x, y);
    if (p == Data.CaretPos) return;
    if (DragUnit != TUnit::Character) {
        const bool isBefore = p < DragBegin;
        MoveToBoundary(p, isBefore ? -1 : 1, DragUnit);
        Data.SelAnchor = isBefore ? DragEnd : DragBegin;
    }
    Data.CaretPos = Data.SelEnd = p;
    InvalidateContent();
    EnsureCaretVisible();
}

void TQuickCustomMemo::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TVectorPanel::MouseUp(button, shift, x, y);
    if (self) IsDragging = false;
}

bool TQuickCustomMemo::DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) {
    if (!shift.Has(ssCtrl)) return TVectorPanel::DoMouseWheel(shift, wheelDelta, screenPos);
    TPoint p = ScreenToClient(screenPos);
    p.Y += LineHeight / 2;
    if (const int notch = WheelNotch(this, wheelDelta)) Zoom(notch * Metrics().LineWidth, p);
    Update();
    return true;
}

void TQuickCustomMemo::DoGesture(const TGestureEventInfo& info, bool& handled) {
    const bool begins = info.Flags.Has(gfBegin);
    if (info.GestureID == igiZoom) {
        if (begins) ZoomRef = float(std::max(info.Distance, 1)) / QuickFont().Height();
        Zoom(ZoomToHeight + int(float(std::abs(info.Distance)) / ZoomRef + 0.5f), info.Location);
    } else if (info.GestureID == igiPan) {
        if (begins) PanAnchor = VPos() + info.Location.Y;
        if (!info.Flags.Has(gfInertia))
            ScrollToClamped(1, PanAnchor - info.Location.Y, stSmooth | stFling);
        else if (Scroller(1))
            Scroller(1)->Release();
    } else {
        return;
    }
    handled = true;
}
