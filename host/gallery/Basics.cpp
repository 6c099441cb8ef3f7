// What all controls share: windows and plain controls in one buffer, opacity, the disabled look, the endless drag.
#include <algorithm>

#include "gallery/Gallery.h"
#include "ui/EndlessDrag.h"

namespace {

// A coloured plate with a caption. Drag it vertically: its value follows without end.
class TPlate : public TQuickGraphicControl {
public:
    int Value = 50;
    void Init() override {
        TQuickGraphicControl::Init();
        SetQuickFlags(QuickFlags() | qfDIBOnly);
        QuickFont().SetName(L"P_Normal");
    }
    void Paint() override {
        TDIB& dib = *QuickCanvas().DIB;
        dib.FillRect({0, 0, Width(), Height()}, OpaquePixelOf(Color()));
        // The bar grows from the bottom: at a height of 60 and a value of 50 it starts at 30.
        dib.FillRect({0, Height() - Height() * Value / 100, Metrics().Scale(4), Height()}, TPixel(0xFFFFFFFF));
        TRect r = {Metrics().Scale(10), 0, Width(), Height()};
        dib.DrawText(QuickFont(), Caption(), r, 0x18, TPixel(0xFFF8F8F8), 256);
    }
    void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override {
        TQuickGraphicControl::MouseDown(button, shift, x, y);
        if (button == mbRight) SetShowDisabled(!ShowDisabled());
        // If no drag begins, IsDragging stays false and MouseMove leaves the value alone.
        if (button == mbLeft) IsDragging = BeginEndlessDrag(this, ClientToScreen({x, y}), shift);
    }
    void MouseMove(TShiftState shift, int x, int y) override {
        TQuickGraphicControl::MouseMove(shift, x, y);
        if (!IsDragging) return;
        EndlessDragMove();
        // The clamped sum is what is kept, so 95 plus 10 stays at 100 and a move back takes effect
        // at once. EndlessDragMove has to run before the delta is read.
        Value = std::clamp(Value + EndlessDragDelta.Y, 0, 100);
        Invalidate();
    }
    void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override {
        // Any button that comes up ends the drag, not just the left one.
        if (IsDragging) EndEndlessDrag();
        IsDragging = false;
        TQuickGraphicControl::MouseUp(button, shift, x, y);
    }

private:
    bool IsDragging = false;
};

// A window inside the buffer, round, with its parent around it.
class TDisc : public TQuickCustomControl {
public:
    void Init() override {
        TQuickCustomControl::Init();
        SetQuickFlags(QuickFlags() | qfTransparent | qfDIBOnly);
    }
    void Paint() override {
        const float radius = float(Height()) / 2;
        // In a box of 56 by 56 the centre is (27.5, 27.5), the middle of pixels 0 to 55, and the
        // radius of 27 keeps the edge inside the box.
        QuickCanvas().DIB->FillCircle(float(Width() - 1) / 2, radius - 0.5f, 0, radius - 1, OpaquePixelOf(Color()), 1);
    }
    // Flips one bit in each colour byte, so 0x40C0F0 becomes 0x0080B0 and a second double-click
    // brings it back.
    void DblClick() override { SetColor(Color() ^ 0x404040); }
};

// The page owns the plates, while the parent decides where they sit: bounds count from the
// parent's corner.
TPlate* Plate(TWinControl* owner, TWinControl* parent, const wchar_t* name, const TBounds& bounds, TColor color) {
    auto* plate = Make<TPlate>(owner, parent, name, bounds);
    plate->SetCaption(name);
    plate->SetColor(color);
    return plate;
}

void BuildBasics(TGalleryPanel& page) {
    page.Text(16, 8, L"Drag a plate up and down; a right click fades it");
    Plate(&page, &page, L"Opaque", {16, 40, 180, 60}, 0x806030);
    // Overlaps the opaque plate from 110 to 196 across and 76 to 100 down, so the blending shows
    // there.
    SetControlPaintAlpha(Plate(&page, &page, L"Over it, half opaque", {110, 76, 180, 60}, 0x3060C0), 128);
    Plate(&page, &page, L"Disabled", {320, 40, 180, 60}, 0x308050)->SetShowDisabled(true);

    page.Text(16, 160, L"Windows, painted into the same buffer");
    auto* outer = Make<TWPControl>(&page, &page, L"Outer", {16, 186, 360, 200});
    outer->SetColor(0x5A3A28);
    Plate(&page, outer, L"In a window", {16, 16, 160, 40}, 0x808030);
    auto* inner = Make<TWPControl>(&page, outer, L"Inner", {90, 70, 250, 110});
    inner->SetColor(0x285A3A);
    SetControlPaintAlpha(inner, 190);
    Plate(&page, inner, L"In a translucent one", {16, 16, 200, 40}, 0x8040A0);
    Make<TDisc>(&page, inner, L"Disc", {150, 44, 56, 56})->SetColor(0x40C0F0);
    // Lies across the corner of the outer window, so its surroundings come partly from the page
    // and partly from that window.
    Make<TDisc>(&page, &page, L"Disc2", {340, 150, 80, 80})->SetColor(0x4060F0);
}
// Constructing this object is what enters the page in the gallery's list, before main runs.
const TGalleryPage basics(L"Basics", BuildBasics);

}  // namespace
