// The strip above the keys, and the keyboard that draws itself.
#include <algorithm>
#include <utility>

#include "controls/keyboard/QuickMIDIKb.h"
#include "controls/Shades.h"
#include "controls/VectorPanel.h"
#include "core/AllTools.h"

constexpr TColor Orange = 0x3D98FF;
// The two constants have different types. A TColor goes through OpaquePixelOf before it reaches
// the bitmap, while this TPixel already carries its alpha in the top byte and is passed as it is.
constexpr TPixel Black(0xFF000000);

// ---- TQuickMIDIKbEx

void TQuickMIDIKbEx::Init() {
    TQuickMIDIKb::Init();
    QuickFont().SetName(L"P_SmallBold");
}

// Stores both ends first, because HasLayer judges the stored values. A pair that makes no layer is
// replaced by 0 and NoLayerMax. OnLayerChange is not raised here, so callers acting for the user
// raise it themselves, and code may set a layer without an event.
void TQuickMIDIKbEx::SetLayer(int min, int max) {
    Layer[0] = ClampKey(min);
    Layer[1] = ClampKey(max);
    if (!HasLayer()) Layer[0] = 0, Layer[1] = NoLayerMax;
    Invalidate();
}

// Index 0 moves the low end and any other index the high end. The untouched end goes through
// SetLayer again, so the pair is clamped and tested as a whole.
void TQuickMIDIKbEx::SetLayerKey(int index, int value) {
    if (index == 0)
        SetLayer(value, Layer[1]);
    else
        SetLayer(Layer[0], value);
}

void TQuickMIDIKbEx::ResetLayer() {
    SetLayer(MinKey(), MaxKey());
    if (OnLayerChange) OnLayerChange(this);
}

void TQuickMIDIKbEx::SetMiddleNote(int value) {
    FMiddleNote = ClampKey(value);
    Invalidate();
}

// Finds the key from the position along the keyboard alone: the coordinate across it is passed as
// 0, so a point in the strip names the key below it. With Offset() at 250, x = 100 is looked up at
// 350. KeyAt also reports a velocity, which is dropped. Without a bitmap list the answer is
// MinKey().
int TQuickMIDIKbEx::KeyUnder(int x, int y) const {
    if (!KbBmpList()) return MinKey();
    int velocity;
    const TKeyLayout& keys = KbBmpList()->Layout;
    return ClampKey(keys.IsVertical ? keys.KeyAt(0, y - Offset(), velocity) : keys.KeyAt(x + Offset(), 0, velocity));
}

// Sends a press one of three ways: to a layer drag, to the key handling of TQuickMIDIKb, or to the
// middle note. When kbUseMiddleNote is set, the right button belongs to the middle note and no
// longer starts a layer.
void TQuickMIDIKbEx::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
    if (IsEmulatedTouchMouse(this, shift)) return;
    const bool isVertical = KbBmpList() && KbBmpList()->Layout.IsVertical;
    // Alt or Ctrl makes a press count as off the keys wherever it lands, so a Ctrl click in the
    // middle of a key can still start a layer.
    const bool isOnKeys = (isVertical ? x : y) >= GutterSize && !shift.Has(ssAlt) && !shift.Has(ssCtrl);
    const bool setsMiddle = Options.Has(kbUseMiddleNote), isLeft = button == mbLeft;
    const bool isMain = isLeft || (button == mbRight && !setsMiddle);
    const bool isOther = button == mbRight || button == mbMiddle;
    if (isMain && !isOnKeys && Options.Has(kbUseLayer)) return BeginLayer(button, shift, x, y);
    // Layer presses have left by now. What passes this test sets the middle note: a right or
    // middle button anywhere, or a left button off the keys when kbUseLayer is not set.
    if (!setsMiddle || (isLeft && isOnKeys) || (!isLeft && !isOther))
        return TQuickMIDIKb::MouseDown(button, shift, x, y);
    // The inherited handler can run code that destroys this control. The weak reference then turns
    // null, and no member may be touched after that.
    const TWeakRef self(this);
    // Calls TQuickMIDIKb_Visual directly, so the handler of TQuickMIDIKb does not see this press.
    TQuickMIDIKb_Visual::MouseDown(button, shift, x, y);
    if (!self) return;
    // Setting the middle note is finished with the press, so no later moves need to be captured.
    if (GetCaptureControl() == this) SetCaptureControl(nullptr);
    SetMiddleNote(KeyUnder(x, y));
    if (OnLayerChange) OnLayerChange(this);
}

void TQuickMIDIKbEx::BeginLayer(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TQuickMIDIKb_Visual::MouseDown(button, shift, x, y);
    // A drag that the inherited handler has already begun wins over the layer.
    if (!self || Drag != TDrag::None) return;
    if (shift.Has(ssAlt)) {
        if (GetCaptureControl() == this) SetCaptureControl(nullptr);
        return ResetLayer();
    }
    const int key = KeyUnder(x, y);
    LayerAnchor = key;
    // The farther end becomes the anchor. With a layer from 36 to 72, a press on 60 is 24 from the
    // low end and 12 from the high one, so 36 stays and the layer becomes 36 to 60. On a tie, such
    // as 54, the low end moves. A right button, Ctrl or a double click keeps the pressed key as
    // anchor and starts a new layer there.
    if (HasLayer() && button == mbLeft && !shift.Has(ssCtrl) && !shift.Has(ssDouble))  // the nearer end moves
        LayerAnchor = std::abs(key - Layer[0]) > std::abs(key - Layer[1]) ? Layer[0] : Layer[1];
    SetQuickCapture(this);
    // No key has the number -1, so the first MoveLayer gets past its test for a repeated key and
    // sets the layer at once.
    LayerLast = -1;
    Drag = TDrag::Layer;
    // Stays the last statement, since the handlers it runs may destroy the control.
    MoveLayer(x, y);
}

void TQuickMIDIKbEx::MoveLayer(int x, int y) {
    const int key = KeyUnder(x, y);
    const TWeakRef self(this);
    // Runs before the test for a repeated key, so a key that is already the layer's end is still
    // brought into view.
    MakeKeyVisible(key);
    if (!self || key == LayerLast) return;
    LayerLast = key;
    // Sorting the two lets the pointer cross the anchor: with the anchor at 60, key 55 gives 55 to
    // 60 and key 65 gives 60 to 65.
    SetLayer(std::min(key, LayerAnchor), std::max(key, LayerAnchor));
    if (OnLayerChange) OnLayerChange(this);
}

void TQuickMIDIKbEx::MouseMove(TShiftState shift, int x, int y) {
    if (Drag == TDrag::Layer && !IsEmulatedTouchMouse(this, shift))
        MoveLayer(x, y);
    else
        TQuickMIDIKb::MouseMove(shift, x, y);
}

void TQuickMIDIKbEx::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
    const TWeakRef self(this);
    TQuickMIDIKb::MouseUp(button, shift, x, y);
    if (self) ReleaseQuickCapture(this);
}

void TQuickMIDIKbEx::PaintMark(TDIB& dib, int from, int to, TColor color) {
    // The frame reaches one pixel above the strip and one below it, so within the strip only its
    // left and right sides show. The left side lies on the pixel just before the first key.
    dib.FillFramedRect({GetNoteKeyRect(from).Left - 1, -1, GetNoteKeyRect(to).Right, GutterSize + 1}, Black,
                       OpaquePixelOf(color), 256, 1);
}

void TQuickMIDIKbEx::Paint() {
    const TCustomKbDIBmpList* const list = KbBmpList();
    TDIB* const dib = QuickCanvas().DIB;
    // OctaveWidth must be above zero, or the loop over the octaves would never advance.
    if (dib && list && !list->Layout.IsVertical && list->Layout.OctaveWidth > 0 && GutterSize > 0) {
        const TColor back = ColorToRGB(Color());
        // The last row is left out because the closing line is drawn there. Later fills cover
        // earlier ones, so the middle note lies over the layer and the octave names over both.
        dib->FillRect({0, 0, Width(), GutterSize - 1}, OpaquePixelOf(back));
        if (HasLayer()) PaintMark(*dib, Layer[0], Layer[1], BlendColor(back, Orange, 128));
        if (Options.Has(kbUseMiddleNote)) PaintMark(*dib, FMiddleNote, FMiddleNote, Orange);
        int octave = 0;
        // Starts at octave 0 even when it is scrolled out, which keeps the count right. With an
        // offset of 200 and octaves 84 wide, x runs -200, -116, -32, 52, so the first name wholly
        // in view is C3.
        for (int x = -Offset(); x < Width(); x += list->Layout.OctaveWidth, octave++) {
            dib->FillRect({x, 0, x + 1, GutterSize}, Black);
            TRect r = {x + 2, 0, x + list->Layout.OctaveWidth, GutterSize};
            dib->DrawText(QuickFont(), L"C" + IntToStr(octave), r, QFT_ShowAmpersand | QFT_VCenterCapitals, Black, 256);
        }
        dib->FillRect({0, GutterSize - 1, Width(), GutterSize}, Black);
    }
    TQuickMIDIKb::Paint();
}

// ---- TQuickVectorMIDIKb

void TQuickVectorMIDIKb::Init() {
    TQuickMIDIKbEx::Init();
    SetQuickFlags(QuickFlags() | qfDIBOnly);
    TQuickFont& font = QuickFont();
    font.SetName(L"Arial");
    font.SetAspect(0.85f);
    font.SetHeight(9);
    font.SetWeight(0.25f);
    font.XSpacing = font.Weight();
    // Keys has to exist before UpdateLayout, which writes straight into its layout.
    Keys = Create<TKbDIBmpList_Vector>(this);
    SetKbBmpList(Keys);
    UpdateColors();
    UpdateLayout();
}

void TQuickVectorMIDIKb::Loaded() {
    TQuickMIDIKbEx::Loaded();
    // The layout comes before SizeToKeys, which reads the key positions from it.
    UpdateLayout();
    UpdateColors();
    SizeToKeys();
}

void TQuickVectorMIDIKb::Resize() {
    const TWeakRef self(this);
    TQuickMIDIKbEx::Resize();
    if (!self) return;
    // The width asked for comes from the keys and not from the current width, so a nested Resize
    // asks for the same one. UpdateLayout follows because the key height depends on the final
    // height.
    SizeToKeys();
    if (self) UpdateLayout();
}

void TQuickVectorMIDIKb::ChangeScale(int m, int d) {
    if (m != d) {
        // Scaled before the inherited call, so that a Resize during it lays out keys of the new
        // width. Multiplying first keeps precision: 15 * 120 / 96 gives 18.
        WhiteWidth = WhiteWidth * m / d;
        BlackWidth = BlackWidth * m / d;
    }
    TQuickMIDIKbEx::ChangeScale(m, d);
    if (m == d) return;
    UpdateLayout();
    SizeToKeys();
}

void TQuickVectorMIDIKb::Dispatch(TMessage& message) {
    const TWeakRef self(this);
    TQuickMIDIKbEx::Dispatch(message);
    if (self && message.Msg == CM_FONTCHANGED) Invalidate();
}

void TQuickVectorMIDIKb::UpdateLayout() {
    TKeyLayout& layout = Keys->Layout;
    Keys->Style = Style;
    layout.KeyHeight = std::max(Height() - GutterSize, 0);
    // A flat octave has 12 keys of equal width, otherwise 7 white ones: with WhiteWidth 12 that is
    // 144 against 84 pixels. BlackAspect and BlackSpread count in thousandths, so an aspect of 600
    // on keys 80 high gives black keys of 48.
    if (Style == Mkb_Flat) {
        layout.OctaveWidth = 12 * WhiteWidth;
        layout.SetUniformKeys(WhiteWidth);
    } else {
        layout.OctaveWidth = 7 * WhiteWidth;
        layout.SetStandardKeys(WhiteWidth, BlackWidth, layout.KeyHeight * BlackAspect / 1000, 1,
                               BlackWidth * BlackSpread / 1000);
    }
    // The first key does not change; the call runs its setter again on the new layout.
    SetMinKey(MinKey());
}

void TQuickVectorMIDIKb::SizeToKeys() {
    const int width = Keys->Layout.KeyRect(MaxKey(), 0, 0).Right - Keys->Layout.KeyRect(MinKey(), 0, 0).Left;
    int top = Top(), height = Height();
    auto* const panel = dynamic_cast<TVectorPanel*>(Parent());
    // Only a keyboard anchored at top and bottom takes its height from the panel, and only once
    // the panel has a window.
    if (panel && panel->HandleAllocated() && Anchors().Has(akTop) && Anchors().Has(akBottom)) {
        const TRect room = panel->GetContentRect();
        top = room.Top;
        height = room.Height();
    }
    if (width > 0) SetBounds(Left(), top, width, height);
}

// ---- Its colours

void TQuickVectorMIDIKb::UpdateColors() {
    // The held and middle shades are derived once here and only read while painting. Code that
    // writes a base colour has to call this afterwards, as the four setters do.
    Colors.PressedWhite = MatchColorLuma(Colors.White, Colors.Pressed, 256);
    Colors.MiddleWhite = MatchColorLuma(Colors.White, Colors.Middle, 218);
    Colors.PressedBlack = MatchColorLuma(Colors.Black, Colors.Pressed, 691);
    Colors.MiddleBlack = MatchColorLuma(Colors.Black, Colors.Middle, 294);
    Invalidate();
}

void TQuickVectorMIDIKb::SetWhiteColor(TColor value) {
    Colors.White = value;
    UpdateColors();
}

void TQuickVectorMIDIKb::SetBlackColor(TColor value) {
    Colors.Black = value;
    UpdateColors();
}

void TQuickVectorMIDIKb::SetPressedColor(TColor value) {
    Colors.Pressed = value;
    UpdateColors();
}

void TQuickVectorMIDIKb::SetMiddleColor(TColor value) {
    Colors.Middle = value;
    UpdateColors();
}

// ---- Painting

void TQuickVectorMIDIKb::Paint() {
    TDIB* const dib = QuickCanvas().DIB;
    if (!dib) return;
    if (GutterSize > 0 && dib->GetClipRect().Top < GutterSize) PaintGutter(*dib);
    // Goes past the Paint of TQuickMIDIKbEx, whose strip would otherwise be drawn as well as this
    // one.
    TQuickMIDIKb_Visual::Paint();
}

constexpr int LabelFlags = QFT_ShowAmpersand | QFT_VCenterCapitals;

// Octaves count from note 0: note 61 is 5 * 12 + 1, so it takes name 1 and the number 5.
static String NoteLabel(int note) {
    return NoteNames[size_t(note % 12)] + IntToStr(note / 12);
}

// The names of the layer's ends, inside of it, as far as there is room.
std::array<TQuickVectorMIDIKb::TLabel, 2> TQuickVectorMIDIKb::PaintLayerLabels(TDIB& dib, const TRect& span) {
    std::array<TLabel, 2> labels;
    const TPixel color = QuickFont().GetRGBAColor();
    int room = span.Width();
    for (int i = 0; i < 2; i++) {
        const String text = NoteLabel(i == 0 ? LayerMinKey() : LayerMaxKey());
        int width = 0, height = 0;
        QuickFont().MeasureText(text, width, height);
        // Skips this name only; a shorter one for the high end may still fit. With room for 50 and
        // names 20 wide, the first leaves 28 after a gap of 2, and the second fits too.
        if (width > room) continue;
        room -= width + Metrics().Scale(2);
        TRect r = span;
        dib.DrawText(QuickFont(), text, r, LabelFlags | (i == 0 ? QFT_Left : QFT_Right), color, 256);
        labels[size_t(i)] = i == 0 ? TLabel{span.Left, span.Left + width} : TLabel{span.Right - width, span.Right};
    }
    return labels;
}

void TQuickVectorMIDIKb::PaintGutter(TDIB& dib) {
    const int line = Metrics().LineWidth, octaveWidth = Keys->Layout.OctaveWidth;
    dib.FillRect({0, 0, Width(), GutterSize}, OpaquePixelOf(Colors.White));
    if (octaveWidth <= 0) return;
    if (Options.Has(kbUseMiddleNote)) {
        const TRect key = GetNoteKeyRect(MiddleNote());
        dib.FillRect({key.Left, 0, key.Right, GutterSize}, OpaquePixelOf(Colors.MiddleWhite));
    }
    std::array<TLabel, 2> taken;
    // Starts as the whole strip, so without a layer the two fading fills at the end have no width.
    TRect layer = {0, 0, Width(), GutterSize};
    if (HasLayer()) {
        layer.Left = GetNoteKeyRect(LayerMinKey()).Left;
        layer.Right = GetNoteKeyRect(LayerMaxKey()).Right;
        taken = PaintLayerLabels(dib, {layer.Left + line, 0, layer.Right - line, GutterSize});
    }
    int octave = 0;
    for (int x = line - Offset(); x < Width(); x += octaveWidth, octave++) {
        const String text = L"C" + IntToStr(octave);
        int width = 0, height = 0;
        QuickFont().MeasureText(text, width, height);
        // Keeps one line width free on both sides of a layer name. With a name from 100 to 120 and
        // a line of 1, an octave name at 120 is dropped and one at 121 is drawn.
        const auto overlaps = [&](const TLabel& label) {
            return x < label.Right + line && x + width > label.Left - line;
        };
        if (HasLayer() && std::any_of(taken.begin(), taken.end(), overlaps)) continue;
        TRect r = {x, 0, x + octaveWidth, GutterSize};
        dib.DrawText(QuickFont(), text, r, LabelFlags, QuickFont().GetRGBAColor(), 256);
    }
    const TPixel back = OpaquePixelOf(ColorToRGB(Color()));
    // Comes last so that the names and the middle note outside the layer fade together with the
    // background.
    dib.FillRect({0, 0, layer.Left, GutterSize}, back, 176);
    dib.FillRect({layer.Right, 0, Width(), GutterSize}, back, 176);
}
