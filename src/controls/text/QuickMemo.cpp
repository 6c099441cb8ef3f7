// The text of a field: what is in it, and how it is changed.
#include "controls/text/QuickMemo.h"

#include <algorithm>
#include <utility>

#include "ui/AnimClock.h"
#include "vcl/Clipbrd.h"
#include "vcl/Forms.h"

void TQuickCustomMemo::Init() {
    TVectorPanel::Init();
    SetQuickFlags(QuickFlags() | qfNoFlicker | qfTouchTarget);
    ScrollOptions = {sbPan};
    SetTabStop(true);
    SetCursor(crIBeam);
    Touch().TabletOptions = {toPressAndHold};
    Touch().InteractiveGestures = {igZoom, igPan};
    SetSelColor(FSelColor);
    UpdateTextFlags();
}

void TQuickEdit::Init() {
    TQuickCustomMemo::Init();
    SetScrollerSize(0);
}

void TQuickMemo::Init() {
    TQuickCustomMemo::Init();
    SetOptions({qmWordBreak});
}

void TQuickCustomMemo::Loaded() {
    TVectorPanel::Loaded();
    UpdateYOffset();
}

void TQuickCustomMemo::Shutdown() {
    if (Focused()) FocusChanged();
    if (Menu) Menu->Free();
    TVectorPanel::Shutdown();
}

void TQuickCustomMemo::SetFocus() {
    if (TForm* const form = GetParentForm(this, false))
        form->FocusControl(this);
    else
        ::SetFocus(Handle());
}

// ---- Properties

void TQuickCustomMemo::SetOptions(TQuickMemoOptions options) {
    if (options == FOptions) return;
    FOptions = options;
    UpdateTextFlags();
}

void TQuickCustomMemo::SetAlignment(TAlignment alignment) {
    if (alignment == FAlignment) return;
    FAlignment = alignment;
    UpdateTextFlags();
}

void TQuickCustomMemo::SetTextMargin(TPoint margin) {
    FTextMargin = margin;
    UpdateLineHeight();
    TextChanged();
}

void TQuickCustomMemo::SetSelColor(TAlphaColor color) {
    FSelColor = color;
    GlowColor = BlendColor(ColorToRGB(Color()), ExchangeRedBlue(color), 160) & 0xFFFFFF;
    InvalidateContent();
}

void TQuickCustomMemo::SetAccessMode(TQuickMemoAccessMode mode) {
    if (mode == FAccessMode) return;
    FAccessMode = mode;
    SetCurMode(mode);
}

void TQuickCustomMemo::SetCurMode(TQuickMemoAccessMode mode) {
    if (mode == CurMode) return;
    const TWeakRef self(this);
    if (Focused()) KillFocusToForm();
    if (!self) return;
    InvalidateCaret();
    CurMode = mode;
    HasCaret = false;
    if (mode == qmViewOnly) SetTabStop(false);
    SetCursor(mode == qmViewOnly ? crDefault : crIBeam);
    Touch().InteractiveGestureOptions =
        mode == qmViewOnly ? TInteractiveGestureOptions{igoPanSingleFingerVertical} : TInteractiveGestureOptions{};
    UpdateTextFlags();
}

// ---- Text

String TQuickCustomMemo::Normalized(const String& text) const {
    String result;
    result.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isReturn = text[i] == L'\r', isBreak = isReturn || text[i] == L'\n';
        result += !isBreak ? text[i] : IsSingleLine() ? L' ' : L'\r';
        if (isReturn && i + 1 < text.size() && text[i + 1] == L'\n') ++i;
    }
    return result;
}

void TQuickCustomMemo::ResetText(const String& text) {
    Data.Text = Normalized(text);
    Unselect();
    Data.CaretPos = IsSingleLine() ? Length() : Limited(Data.CaretPos);
    UndoData = {};
    CanUndo = false;
}

void TQuickCustomMemo::SetText(const String& text) {
    ResetText(text);
    Changed();
}

void TQuickCustomMemo::SetTextSilent(const String& text) {
    ResetText(text);
    TextChanged();
}

void TQuickCustomMemo::AddLine(const String& line) {
    const TWeakRef self(this);
    if (!Data.Text.empty()) SetText(Data.Text + L'\r');
    if (self) SetText(Data.Text + line);
}

bool TQuickCustomMemo::Changed() {
    const TWeakRef self(this);
    TextChanged();
    if (self && OnChange) OnChange(this);
    return self;
}

// Never between the two halves of a character that takes two.
int TQuickCustomMemo::Limited(int position) const {
    position = std::clamp(position, 0, Length());
    const bool splits = position > 0 && position < Length() && IS_LOW_SURROGATE(Data.Text[size_t(position)]) &&
                        IS_HIGH_SURROGATE(Data.Text[size_t(position) - 1]);
    return position + splits;
}

// ---- Selection

void TQuickCustomMemo::GetSelRange(int& begin, int& end) const {
    const auto [low, high] = std::minmax({Limited(Data.SelAnchor), Limited(Data.SelEnd)});
    begin = HasSelection() ? low : Data.CaretPos;
    end = HasSelection() ? high : Data.CaretPos;
}

String TQuickCustomMemo::GetSelText() const {
    int begin, end;
    GetSelRange(begin, end);
    return Data.Text.substr(size_t(begin), size_t(end - begin));
}

void TQuickCustomMemo::Select(int begin, int end) {
    Data.SelAnchor = Limited(begin);
    Data.CaretPos = Data.SelEnd = Limited(end);
    InvalidateContent();
    EnsureCaretVisible();
}

void TQuickCustomMemo::SelectAll() {
    Select(0, Length());
}

void TQuickCustomMemo::SetCaretPos(int position) {
    Data.CaretPos = Limited(position);
    Unselect();
    InvalidateContent();
    EnsureCaretVisible();
}

// ---- Editing

void TQuickCustomMemo::EraseSelection() {
    int begin, end;
    GetSelRange(begin, end);
    Data.Text.erase(size_t(begin), size_t(end - begin));
    Data.CaretPos = begin;
    Unselect();
}

void TQuickCustomMemo::Insert(const String& text) {
    if (CurMode != qmFull) return;
    SaveUndo();
    EraseSelection();
    Data.Text.insert(size_t(Data.CaretPos), text);
    Data.CaretPos += int(text.size());
    ResetBlink();
    if (Changed()) EnsureCaretVisible();
}

void TQuickCustomMemo::InsertText(const String& text) {
    Insert(Normalized(text));
}

void TQuickCustomMemo::Clear() {
    if (CurMode != qmFull || !HasSelection()) return;
    SaveUndo();
    EraseSelection();
    if (Changed()) EnsureCaretVisible();
}

void TQuickCustomMemo::Undo() {
    if (CurMode != qmFull || !CanUndo) return;
    std::swap(Data, UndoData);
    if (Changed()) EnsureCaretVisible();
}

void TQuickCustomMemo::Copy() {
    if (CurMode != qmViewOnly && HasSelection() && !FOptions.Has(qmPassword)) Clipboard().SetAsText(GetSelText());
}

void TQuickCustomMemo::Cut() {
    Copy();
    Clear();
}

void TQuickCustomMemo::Paste() {
    if (CurMode == qmFull) InsertText(Clipboard().GetAsText());
}

// ---- Words and lines

bool TQuickCustomMemo::IsWordCharacter(wchar_t c) {
    return IsCharAlphaNumericW(c) || IS_HIGH_SURROGATE(c) || IS_LOW_SURROGATE(c);
}

// To the edge of the word or line at the position. Forwards the gap behind it belongs to it.
void TQuickCustomMemo::MoveToBoundary(int& position, int direction, TUnit unit) const {
    const int length = Length();
    const auto isCR = [this](int i) { return Data.Text[size_t(i)] == L'\r'; };
    const auto belongs = [&](int i) { return unit == TUnit::Line ? !isCR(i) : IsWordCharacter(Data.Text[size_t(i)]); };
    const auto isGap = [&](int i) { return !belongs(i) && (unit == TUnit::Line || !isCR(i)); };
    int i = std::min(position, length - 1);
    while (i >= 0 && !belongs(i)) --i;
    while (i >= 0 && i < length && belongs(i)) i += direction;
    if (direction < 0)
        ++i;
    else
        while (i >= 0 && i < length && isGap(i)) ++i;
    position = Limited(i);
}

static HBITMAP emptyCaret;

void StopQuickMemos() {
    if (emptyCaret) DeleteObject(std::exchange(emptyCaret, nullptr));
}

// Nobody sees the system's caret. It is there for input methods and screen readers, which follow it.
void TQuickCustomMemo::CreateSystemCaret() {
    if (CurMode == qmViewOnly || !HandleAllocated()) return;
    constexpr uint16_t nothing = 0;
    if (!emptyCaret) emptyCaret = CreateBitmap(1, 1, 1, 1, &nothing);
    HasSystemCaret = CreateCaret(WindowHandle(), emptyCaret, 0, 0);
    if (HasSystemCaret) ShowCaret(WindowHandle());
    PlaceSystemCaret();
}

void TQuickCustomMemo::PlaceSystemCaret() {
    if (HasSystemCaret && HasCaret) ::SetCaretPos(Caret.X - HPos(), Caret.Y - VPos());
}

void TQuickCustomMemo::FocusChanged() {
    InvalidateContent();
    if (Focused() && !IsDestroying()) {
        ResetBlink();
        CreateSystemCaret();
        if (!AnimClockRegister(Bind<&TQuickCustomMemo::BlinkTick>(this), true)) CaretAlpha = 256;
        return;
    }
    AnimClockUnregister(Bind<&TQuickCustomMemo::BlinkTick>(this));
    CaretAlpha = 0;
    if (std::exchange(HasSystemCaret, false)) DestroyCaret();
}
