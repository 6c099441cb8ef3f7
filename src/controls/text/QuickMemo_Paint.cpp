// Layout, caret and painting of text fields.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "controls/text/QuickMemo.h"
#include "core/AbcString.h"
#include "core/Rects.h"
#include "core/WinTools.h"

// The width for left-aligned text without wrapping. It is far enough below INT_MAX that Relayout
// can add the margin to it without overflowing.
constexpr int Unbounded = 0x1FFFFFFF;
constexpr wchar_t DecimalsOpacity = OpacityPage + 0xA0;

// ---- Measures

void TQuickCustomMemo::UpdateTextFlags() {
    int flags = QFT_ShowAmpersand;
    if (FAlignment == taRightJustify) flags |= QFT_Right;
    if (FAlignment == taCenter) flags |= QFT_Center;
    if (IsSingleLine())
        flags |= QFT_VCenter;
    else if (Wraps())
        flags |= FOptions.Has(qmWordBreak) ? QFT_WordWrap : QFT_CharWrap;
    if (Wraps() && FOptions.Has(qmFillWidth) && CurMode != qmFull) flags |= QFT_FillWidth | QFT_FillBlanks;
    if (CurMode == qmFull) flags |= QFT_Editing;
    TextFlags = flags;
    UpdateLineHeight();
    TextChanged();
    EnsureCaretVisible();
}

void TQuickCustomMemo::UpdateLineHeight() {
    LineHeight = std::max(QuickFont().GetLineSpacing(), 1);
    // The caret is a twentieth of the font's own line, so this must come before a single line
    // stretches LineHeight to the field's inner height.
    CaretWidth = std::max(float(LineHeight) / 20, Metrics().LineWidthF);
    if (IsSingleLine() && HandleAllocated()) LineHeight = std::max(ClientHeight() - 2 * FTextMargin.Y, 1);
}

// The offset is half of the extra line spacing, less half of the step from normal to tight height.
// With line spacing 24, height 20 and tight height 16 it is 2 + 2 = 4.
void TQuickCustomMemo::UpdateYOffset() {
    TQuickFont& font = QuickFont();
    const bool isSpaced = font.YSpacing != 1, isTight = FOptions.Has(qmAutoYOffset) && !IsSingleLine();
    if (!isSpaced && !isTight) return;
    double offset = isSpaced ? (font.GetLineSpacing() - font.GetLineHeightF()) * 0.5 : 0;
    if (isTight) offset -= (font.GetTightLineHeight() - font.GetLineHeightF()) * 0.5;
    font.YOffset = std::floor(offset);
}

void TQuickCustomMemo::FontChanged() {
    Layout.Forget();
    UpdateYOffset();
    UpdateLineHeight();
    TextChanged();
}

void TQuickCustomMemo::ChangeScale(int m, int d) {
    if (m != d) FTextMargin = {FTextMargin.X * m / d, FTextMargin.Y * m / d};
    TVectorPanel::ChangeScale(m, d);
    UpdateLineHeight();
    TextChanged();
}

// ---- Layout

static wchar_t PasswordCharacter() {
    return UIFontFileName == L"segoeui" ? L'\u2605' : L'*';
}

// The result views either Data.Text or the caller's changed string, so both must stay alive and
// unmodified while it is used. Layout passes forPaint as false and sees only password masking.
std::wstring_view TQuickCustomMemo::GetDisplayText(bool forPaint, String& changed) {
    const bool isPassword = FOptions.Has(qmPassword), isNumber = IsSingleLine() && FOptions.Has(qmNumerical);
    if (!isPassword && (!forPaint || (!isNumber && !OnGetDisplayText))) return Data.Text;
    changed = Data.Text;
    double value;
    const size_t decimals = changed.find_first_of(L".,");
    // Characters are replaced one for one, and blanks and line breaks stay, so caret and selection
    // indexes fit the masked text too.
    if (isPassword)
        std::ranges::replace_if(
            changed, [](wchar_t c) { return c > L' '; }, PasswordCharacter());
    else if (isNumber && decimals != String::npos && TryStrToFloat(changed, value))
        changed.insert(decimals, 1, DecimalsOpacity);
    if (forPaint && OnGetDisplayText) OnGetDisplayText(this, changed);
    return changed;
}

void TQuickCustomMemo::TextChanged() {
    InvalidateContent();
    Relayout();
}

void TQuickCustomMemo::CreateWnd() {
    TVectorPanel::CreateWnd();
    UpdateLineHeight();
    TextChanged();
}

void TQuickCustomMemo::LayoutScrollers() {
    TVectorPanel::LayoutScrollers();
    if (TNumBar* const bar = Scroller(1)) {
        bar->SetLineSize(LineHeight);
        bar->SetPageSize(8 * LineHeight);
    }
    if (IsArranging) return;
    UpdateLineHeight();
    TextChanged();
}

// Text that isn't wrapped has all the width it wants, except that what is right of the middle needs an edge.
int TQuickCustomMemo::UnwrappedWidth(std::wstring_view text) {
    if (FAlignment == taLeftJustify) return Unbounded;
    int width = 0, height = 0;
    QuickFont().MeasureText(text, width, height, QFT_ShowAmpersand | QFT_Editing);
    return std::max(width, ClientWidth() - 2 * FTextMargin.X);
}

void TQuickCustomMemo::Relayout() {
    if (!HandleAllocated() || IsArranging) return;
    // Setting the scroll ranges may end this object's life, so self is checked before a member is
    // touched again.
    const TWeakRef self(this);
    const TRect client = GetClientRect();
    const TPoint margin = FTextMargin;
    String changed;
    const std::wstring_view text = GetDisplayText(false, changed);
    const int height = std::max(client.Height() - 2 * margin.Y, 1);
    const auto arrange = [&](int width) {
        Layout.Update(QuickFont(), text, {width, IsSingleLine() ? height : 0, TextFlags});
        LayoutRect = {margin.X, margin.Y, margin.X + width, margin.Y + height};
        return int(std::lround(Layout.Bottom())) + 2 * margin.Y;
    };
    int contentHeight;
    if (Wraps()) {
        // A text with more paragraphs than there is room for lines needs the scroll bar anyway; it is laid out once.
        const int bar = VScrollerSize(), wide = std::max(client.Right - 2 * margin.X, bar + 32);
        const auto paragraphs = std::ranges::count(text, L'\r') + 1;
        // With a line spacing of 20, margins of 5 and a client height of 100, five paragraphs need
        // 5 * 20 + 10 = 110, so the text is long. INT_MAX then leads straight to the narrower
        // layout.
        const bool isLong = paragraphs * QuickFont().GetLineSpacing() + 2 * margin.Y > client.Height();
        contentHeight = isLong ? INT_MAX : arrange(wide);
        // A text that fits exactly keeps the full width. As wide is at least bar + 32, 32 pixels
        // remain beside the bar.
        if (contentHeight > client.Height()) contentHeight = arrange(wide - bar);
    } else {
        contentHeight = arrange(UnwrappedWidth(text));
    }
    IsArranging = true;
    SetHMax(Wraps() ? -1 : int(std::ceil(Layout.Right())) + 2 * margin.X);
    if (self) SetVMax(IsSingleLine() ? -1 : contentHeight);
    if (!self) return;
    IsArranging = false;
    UpdateCaret();
}

// The point is in content coordinates, before scrolling; painting and invalidating subtract HPos
// and VPos.
TPoint TQuickCustomMemo::CharPoint(int index) const {
    const TQFCharPos p = Layout.GetPos(index);
    return {LayoutRect.Left + int(std::lround(p.Left)), LayoutRect.Top + int(std::lround(p.LineTop))};
}

// ---- Caret

void TQuickCustomMemo::InvalidateCaret() {
    if (!HasCaret || !HandleAllocated()) return;
    const int x = Caret.X - HPos(), y = Caret.Y - VPos();
    InvalidateRect({x - 1, y, x + int(std::ceil(CaretWidth)) + 1, y + LineHeight});
}

// Needs a layout that matches the text, so Relayout calls it last. Caret changes between the two
// InvalidateCaret calls: the first covers the old place, the second the new one.
void TQuickCustomMemo::UpdateCaret() {
    const TPoint p = CharPoint(Data.CaretPos);
    // Set before the early return, so it follows the caret position in the other modes too.
    PreferredX = p.X;
    if (CurMode != qmFull || (HasCaret && p == Caret)) return;
    InvalidateCaret();
    Caret = p;
    HasCaret = true;
    PlaceSystemCaret();
    InvalidateCaret();
}

void TQuickCustomMemo::EnsureCaretVisible() {
    if (!HandleAllocated()) return;
    UpdateCaret();
    const TPoint p = CharPoint(Data.CaretPos);
    ScrollIntoView({p.X - FTextMargin.X, p.Y - FTextMargin.Y, p.X + LineHeight / 2 + FTextMargin.X,
                    p.Y + LineHeight + FTextMargin.Y});
}

void TQuickCustomMemo::ScrollerChanged(TNumBar* scroller) {
    const TWeakRef self(this);
    TVectorPanel::ScrollerChanged(scroller);
    if (self) PlaceSystemCaret();
}

void TQuickCustomMemo::ResetBlink() {
    BlinkStart = GetTickCount();
}

// One blink takes 800 ms: alpha is 256 at 100 ms after ResetBlink, 128 at 300 ms and 0 at 500 ms.
// The cube flattens both ends of the cosine, so a wave of 0.5 still gives alpha 240.
void TQuickCustomMemo::BlinkTick() {
    // The unsigned difference stays right when GetTickCount wraps around to 0.
    const double time = double(int(GetTickCount() - BlinkStart)) - 100;
    const double wave = std::cos(time * std::numbers::pi / 400), distance = 1 - std::abs(wave);
    const double level = std::copysign((1 - distance * distance * distance) * 0.5, wave) + 0.5;
    const int alpha = int(std::lround(level * 16)) * 16;
    if (alpha == CaretAlpha) return;
    CaretAlpha = alpha;
    InvalidateCaret();
}

// ---- Zoom

void TQuickCustomMemo::Zoom(int delta, TPoint p) {
    if (IsSingleLine() || FOptions.Has(qmNoZoom)) return;
    const TWeakRef self(this);
    // The character is looked up in the old layout, and its line is scrolled back to p.Y
    // afterwards. If it then stands at 500 and p.Y is 120, the position becomes 380.
    const int index = CharIndexAt(p.X, p.Y);
    // A delta above 9999 is a height plus 10000: 10024 asks for 24, while 2 adds 2 to the present
    // height.
    const int height = delta > 9999 ? delta - 10000 : int(std::lround(QuickFont().Height())) + delta;
    QuickFont().SetHeight(float(std::clamp(height, 8, Metrics().Scale(32))));
    if (!self || !Scroller(1)) return;
    Scroller(1)->StopSmoothing(false);
    ScrollToClamped(1, std::max(CharPoint(index).Y - p.Y, 0), 0);
}

// ---- Painting

void TQuickCustomMemo::PaintSelection(TDIB& dib) {
    int begin, end;
    GetSelRange(begin, end);
    if (begin == end) return;
    // Adding 1 turns 255 into a full 256. A top byte of 0x7F gives 128, which becomes 85 outside
    // qmFull and 42 in qmFull without focus.
    int alpha = int(FSelColor >> 24) + 1;
    if (CurMode != qmFull)
        alpha = 2 * alpha / 3;
    else if (!Focused())
        alpha /= 3;
    const int x = LayoutRect.Left - HPos(), y = LayoutRect.Top - VPos();
    const TRect clip = dib.GetClipRect();
    Layout.ForRows(begin, end, clip.Top - y, clip.Bottom - y, [&](double left, double right, double top, double next) {
        const TRectF row = {float(x + left), float(y + top), float(x + right), float(y + next)};
        if (right > left) dib.FillRectF(row, TPixel(FSelColor | 0xFF000000), alpha, 2);
    });
}

void TQuickCustomMemo::PaintFading(TDIB& dib, const TRect& content) {
    const int rows = FTextMargin.Y;
    const TPixel color = OpaquePixelOf(GetBackColor());
    for (int i = 0; i < rows; ++i) {
        // With 4 rows the alphas run 205, 154, 102, 51 from the outer edge inwards. Dividing by
        // rows + 1 keeps them short of both 256 and 0.
        const int alpha = 256 - int(std::lround((i + 1) * 256.0 / (rows + 1)));
        dib.FillRect({content.Left, i, content.Right, i + 1}, color, alpha);
        dib.FillRect({content.Left, content.Bottom - i - 1, content.Right, content.Bottom - i}, color, alpha);
    }
}

void TQuickCustomMemo::Paint() {
    TVectorPanel::Paint();
    if (!QuickCanvas().DIB) return;
    TDIB& dib = *QuickCanvas().DIB;
    const TRect content = GetContentRect(), clip = dib.GetClipRect();
    if (dib.IntersectClipRect(content)) {
        if (Style() == psPaintBg) dib.FillRect(content, OpaquePixelOf(ColorToRGB(Color())));
        PaintSelection(dib);
        const int x = LayoutRect.Left - HPos(), y = LayoutRect.Top - VPos();
        const TRect visible = dib.GetClipRect();
        String changed;
        Layout.Paint(dib, QuickFont(), GetDisplayText(true, changed), x, y, visible.Top - y, visible.Bottom - y);
        if (CaretAlpha > 0 && HasCaret && CurMode == qmFull) {
            const auto left = float(Caret.X - HPos()), top = float(Caret.Y - VPos());
            dib.FillRectF({left, top, left + CaretWidth, top + float(LineHeight)}, QuickFont().GetRGBAColor(),
                          CaretAlpha, 2);
        }
    }
    // IntersectClipRect has narrowed the clip, so the earlier one is put back even when nothing
    // was left to paint.
    dib.SetClipRect(clip);
    if (FOptions.Has(qmVFadeOut)) PaintFading(dib, content);
}
