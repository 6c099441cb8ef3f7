// What stands on the screen after any sequence of changes, and how much is painted for it.
#include "ui/QuickPainting.h"

#include <gtest/gtest.h>

#include <random>

#include "support/RealInput.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "vcl/Forms.h"

namespace {

// Shared by both kinds of control. PaintsOf sets them to zero before a change; each Paint then
// adds one call and the area of its clip rectangle.
int paintCount, paintedPixels;

// Both kinds of test controls: one colour, with a glow of one pixel around it when Glow is set.
template <class Base>
class TPatch : public Base {
public:
    // Affects nothing but GetRect_Outside, which grows by 3 pixels on each side. Whoever flips it
    // has to invalidate before and after, as kind 6 of the random test does.
    bool Glow = false;
    TNotifyEvent OnPaint;
    void Init() override {
        Base::Init();
        this->SetQuickFlags(this->QuickFlags() | qfDIBOnly);
    }
    TRect GetRect_Outside() override {
        return Glow ? TRect{-3, -3, this->Width() + 3, this->Height() + 3} : TRect{0, 0, this->Width(), this->Height()};
    }
    void Paint() override {
        TDIB& dib = *this->QuickCanvas().DIB;
        const TRect& clip = dib.GetClipRect();
        ++paintCount;
        // The clip counts, not the control: after InvalidateRect of 10 x 10 a large plate adds
        // 100.
        paintedPixels += clip.Width() * clip.Height();
        // An overlay pass is a further call of Paint. It draws just the white corner that
        // TReference::PaintTree puts over the children, and leaves before the fill, which would
        // hide them.
        if (this->QuickCanvas().IsOverlayPass) return dib.FillRect({0, 0, 12, 12}, TPixel(0xFFFFFFFF));
        dib.FillRect(this->GetRect_Outside(), OpaquePixelOf(this->Color()));
        if (OnPaint) OnPaint(this);
    }
};
using TPlate = TPatch<TQuickGraphicControl>;
using TPane = TPatch<TQuickCustomControl>;

// A form that is one buffer.
class TPaintForm : public TForm {
public:
    TPane* Root = nullptr;
    void Build() override {
        SetBorderStyle(TFormBorderStyle::None);
        SetBounds(60, 60, 300, 240);
        Root = Make<TPane>(this, L"Root", {0, 0, 300, 240});
        Root->SetColor(0x202020);
        Root->ControlStyle += csAcceptsControls;
        SetBufferRoot(Root, true);
    }
    template <class T>
    T* Add(TWinControl* parent, const TBounds& bounds, TColor color) {
        // The form owns the control. The parent comes last, so that colour and bounds are set
        // before the control becomes part of the window.
        auto* control = Create<T>(this);
        control->SetColor(color);
        control->SetBounds(bounds.Left, bounds.Top, bounds.Width, bounds.Height);
        control->SetParent(parent);
        return control;
    }
};

class QuickPainting : public testing::Test {
protected:
    // One window for all: a new one takes its time to appear.
    static void SetUpTestSuite() {
        Form.reset(Create<TPaintForm>(nullptr));
        Form->Show();
    }
    static void TearDownTestSuite() { Form.reset(); }
    // Free takes a control off Root's list, so the first one is freed until none is left. Clearing
    // before a test, not after it, also covers one that ended early at an ASSERT.
    void SetUp() override {
        while (Form->Root->ControlCount()) Form->Root->Controls(0)->Free();
        Pump(50);
    }
    // The first Pump works off what earlier steps left to paint, so that the count holds the
    // change alone. paintedPixels keeps its value for the caller to read.
    int PaintsOf(auto change) {
        Pump(20);
        paintCount = paintedPixels = 0;
        change();
        Pump(20);
        return paintCount;
    }
    static inline TOwned<TPaintForm> Form;
};

// The picture as it should be, by the plainest means: every control over the ones below, pixel by pixel.
class TReference {
public:
    explicit TReference(TWinControl& root) : Width(root.Width()), Pixels(size_t(root.Width() * root.Height())) {
        PaintTree(root, {}, {0, 0, root.Width(), root.Height()});
    }
    TColor At(int x, int y) const { return Pixels[size_t(y * Width + x)]; }

private:
    // Rectangles that don't meet give a right edge below the left one, or a bottom above the top:
    // 0 to 10 and 20 to 30 give 20 to 10. The loops in Fill then don't run.
    static TRect Cut(TRect a, const TRect& b) {
        return {std::max(a.Left, b.Left), std::max(a.Top, b.Top), std::min(a.Right, b.Right),
                std::min(a.Bottom, b.Bottom)};
    }
    // o is relative to the control, at is the control's place in the root, and clip is in root
    // coordinates already. Every clip is cut from the root's rectangle, which keeps the index in
    // range.
    void Fill(const TRect& o, TPoint at, const TRect& clip, TColor color) {
        const TRect r = Cut({at.X + o.Left, at.Y + o.Top, at.X + o.Right, at.Y + o.Bottom}, clip);
        for (int y = r.Top; y < r.Bottom; y++)
            for (int x = r.Left; x < r.Right; x++) Pixels[size_t(y * Width + x)] = color;
    }
    void Paint(TControl& control, TPoint at, const TRect& clip) {
        Fill(control.GetRect_Outside(), at, clip, control.Color());
    }
    // Alpha runs from 0 to 256. A control is painted with all its children at full strength first,
    // then mixed as one picture with what was there, so that overlapping children don't shine
    // through each other.
    void Blended(TControl& control, auto paint) {
        const int alpha = std::clamp(control.FPaintAlpha, 0, 256);
        if (!control.Visible() || alpha == 0) return;
        const std::vector<TColor> before = Pixels;
        paint();
        if (alpha == 256) return;
        for (size_t i = 0; i < Pixels.size(); i++) Pixels[i] = BlendColor(Pixels[i], before[i], alpha);
    }
    // The order decides who covers whom: the window, its graphic controls, its child windows with
    // their trees, then the overlay. So a plate never covers a pane of the same parent.
    void PaintTree(TWinControl& window, TPoint at, const TRect& clip) {
        Paint(window, at, clip);
        // Children are held to the window's own bounds, while the window itself may paint as far
        // as the clip it was given.
        const TRect inside = Cut({at.X, at.Y, at.X + window.Width(), at.Y + window.Height()}, clip);
        for (TControl* child : window.GraphicControls())
            Blended(*child, [&] { Paint(*child, {at.X + child->Left(), at.Y + child->Top()}, inside); });
        for (TWinControl* child : window.WinControls())
            Blended(*child, [&] {
                const TPoint place = {at.X + child->Left(), at.Y + child->Top()};
                const TRect o = child->GetRect_Outside();
                PaintTree(*child, place,
                          Cut({place.X + o.Left, place.Y + o.Top, place.X + o.Right, place.Y + o.Bottom}, inside));
            });
        if (GetControlQuickFlags(&window) & qfOverlay) Fill({0, 0, 12, 12}, at, clip, 0xFFFFFF);
    }
    const int Width;
    std::vector<TColor> Pixels;
};

// Reads the screen itself, not a buffer of the window, so the form has to stand uncovered. Returns
// an empty text when all agrees, else the first differing pixel, row by row.
std::string Difference(TWinControl& root) {
    const TReference wanted(root);
    const TPoint origin = root.ClientToScreen({0, 0});
    TDIB shot(root.Width(), root.Height(), 32, false);
    const HDC screen = GetDC(nullptr);
    BitBlt(shot.GetDC(), 0, 0, root.Width(), root.Height(), screen, origin.X, origin.Y, SRCCOPY);
    // GDI may hold calls back in a batch; the copy has to be done before the pixels are read.
    GdiFlush();
    ReleaseDC(nullptr, screen);
    for (int y = 0; y < root.Height(); y++)
        for (int x = 0; x < root.Width(); x++) {
            const TColor is = shot.GetPixel(x, y) & 0xFFFFFF, should = wanted.At(x, y) & 0xFFFFFF;
            // Each of the three colour bytes may be off by 4, which leaves room for rounding in
            // mixed colours: 0x80 against 0x84 passes, against 0x85 it fails.
            for (int shift = 0; shift < 24; shift += 8)
                if (std::abs(int(is >> shift & 255) - int(should >> shift & 255)) > 4) {
                    char text[100];
                    std::snprintf(text, sizeof text, "at %d, %d: %06x instead of %06x", x, y, is, should);
                    return text;
                }
        }
    return "";
}

}  // namespace

TEST_F(QuickPainting, ScreenFollowsEveryChange) {
    // The fixed seed repeats the same changes in each run of a build, so the step named in a
    // failure can be found again.
    std::mt19937 random(7);
    const auto upTo = [&random](int n) { return int(random() % unsigned(n)); };
    std::vector<TControl*> controls;
    // Panes join this list as they are made, so later controls can lie several levels deep.
    std::vector<TWinControl*> parents = {Form->Root};
    for (int i = 0; i < 14; i++) {
        TWinControl* const parent = parents[size_t(upTo(int(parents.size())))];
        const TBounds bounds = {upTo(120), upTo(90), 30 + upTo(130), 30 + upTo(100)};
        const auto color = TColor(random() & 0xFFFFFF);
        if (i % 3 == 0) {
            parents.push_back(Form->Add<TPane>(parent, bounds, color));
            controls.push_back(parents.back());
        } else {
            controls.push_back(Form->Add<TPlate>(parent, bounds, color));
        }
    }
    Pump(50);
    ASSERT_EQ(Difference(*Form->Root), "");
    for (int step = 0; step < 250; step++) {
        TControl& control = *controls[size_t(upTo(int(controls.size())))];
        // Kinds 0 to 7 come by chance, 8 at steps 99 and 199.
        const int kind = step % 100 == 99 ? 8 : upTo(8);
        switch (kind) {
            case 0:
                control.SetBounds(upTo(140) - 10, upTo(100) - 10, control.Width(), control.Height());
                break;
            case 1:
                control.SetBounds(control.Left(), control.Top(), 20 + upTo(150), 20 + upTo(120));
                break;
            case 2:
                control.SetVisible(!control.Visible());
                break;
            case 3:
                SetControlPaintAlpha(&control, upTo(3) * 128);
                break;
            case 4:
                control.SetZOrder(upTo(2) != 0);
                break;
            case 5:
                control.SetColor(TColor(random() & 0xFFFFFF));
                break;
            case 6: {
                TQuickControl& quick = dynamic_cast<TQuickControl&>(control);
                if (auto* plate = dynamic_cast<TPlate*>(&control)) {
                    // Invalidated on both sides of the flip: the first call covers the old outside
                    // rectangle, the second the new one. When the glow goes off, only the first
                    // reaches its border.
                    InvalidateQuickControl(plate);
                    plate->Glow = !plate->Glow;
                    ResetPaintList(plate);
                    InvalidateQuickControl(plate);
                }
                // TReference knows neither transparency nor qfPerRect: they may change the way of
                // painting, but not the picture.
                quick.SetTransparent(!quick.Transparent());
                quick.SetQuickFlag(qfPerRect, upTo(2));
                break;
            }
            case 7:
                if (auto* pane = dynamic_cast<TPane*>(&control))
                    pane->SetQuickFlag(qfOverlay, !pane->HasQuickFlag(qfOverlay));
                break;
            case 8: {  // another program's window comes and goes
                // Lies between 90, 90 and 269, 239 at most, so wholly over the form, which has to
                // restore all that gets uncovered.
                const HWND other = CreateWindowW(L"STATIC", L"", WS_POPUP | WS_VISIBLE, 90 + upTo(100), 90 + upTo(60),
                                                 80, 90, nullptr, nullptr, nullptr, nullptr);
                Pump(10);
                DestroyWindow(other);
                break;
            }
        }
        Pump(5);
        ASSERT_EQ(Difference(*Form->Root), "") << "after step " << step << " of kind " << kind;
    }
}

TEST_F(QuickPainting, OnlyWhatIsVisibleAndChangedGetsPainted) {
    // below spans 20 to 70 and lies within above, 10 to 110; far touches neither.
    auto* below = Form->Add<TPlate>(Form->Root, {20, 20, 50, 50}, 0xFF);
    auto* above = Form->Add<TPlate>(Form->Root, {10, 10, 100, 100}, 0xFF00);
    auto* far = Form->Add<TPlate>(Form->Root, {200, 150, 40, 40}, 0xFF0000);
    EXPECT_EQ(PaintsOf([&] { below->Invalidate(); }), 0);  // wholly covered
    EXPECT_EQ(PaintsOf([&] { above->Invalidate(); }), 1);  // covers what lies below it
    EXPECT_EQ(paintedPixels, 100 * 100);
    // Two small changes far apart cost no more than their own pixels.
    EXPECT_EQ(PaintsOf([&] {
                  above->InvalidateRect({0, 0, 10, 10});
                  far->Invalidate();
              }),
              2);
    EXPECT_EQ(paintedPixels, 100 + 40 * 40);
    EXPECT_EQ(PaintsOf([&] { SetControlPaintAlpha(above, 0); }), 2);  // the root, and what was below
    EXPECT_EQ(PaintsOf([&] { above->Invalidate(); }), 2);             // an invisible one isn't painted itself
}

// Painting runs foreign code, which may do anything to the controls.
class TTrouble {
public:
    TPaintForm* Form;
    TControl* Victim;
    int Kind;
    void Paint(TObject*) {
        if (!Victim) return;
        // Cleared before anything is done, so the trouble happens once. Kind 2 paints again from
        // within this call and would otherwise come back here without end; after kind 0 the
        // pointer is dead.
        TControl* const victim = std::exchange(Victim, nullptr);
        if (Kind == 0) victim->Free();
        if (Kind == 1) victim->SetBounds(5, 5, 20, 20);
        if (Kind == 2) {
            victim->Hide();
            Form->Root->Invalidate();
            Form->Root->Update();
        }
        if (Kind == 3) throw Exception(L"no paint today");
    }
};

TEST_F(QuickPainting, PaintMayChangeTheWindow) {
    int errors = 0;
    struct TCount {
        int* Errors;
        void Count(TObject*, const String&) { ++*Errors; }
    } count{&errors};
    Application->OnException = Bind<&TCount::Count>(&count);
    for (int kind = 0; kind < 4; kind++) {
        auto* first = Form->Add<TPlate>(Form->Root, {20, 20, 50, 50}, 0xFF);
        auto* pane = Form->Add<TPane>(Form->Root, {40, 40, 100, 100}, 0xFF00);
        Form->Add<TPlate>(pane, {10, 10, 50, 50}, 0xFFFF);
        // Lives for one round, while the controls stay until the next SetUp. That is why OnPaint
        // is cleared again before the round ends.
        TTrouble trouble{Form.get(), pane, kind};
        first->OnPaint = Bind<&TTrouble::Paint>(&trouble);
        first->Invalidate();
        Pump(40);
        first->OnPaint = {};
        Form->Root->Invalidate();
        Pump(40);
        EXPECT_EQ(Difference(*Form->Root), "") << kind;
    }
    Application->OnException = {};
    // Kind 3 alone throws, and just in its first paint, as Victim is null from then on.
    EXPECT_EQ(errors, 1);
}

TEST_F(QuickPainting, PicturesOfControlsStayInsideTheClip) {
    auto* pane = Form->Add<TPane>(Form->Root, {40, 40, 100, 100}, 0xFF00);
    auto* plate = Form->Add<TPlate>(pane, {10, 20, 30, 30}, 0xFF);
    Pump(20);
    TDIB picture(60, 60, 32, false);
    picture.FillRect(picture.GetBoundsRect(), TPixel(0));
    picture.SetClip({10, 10, 50, 50});
    // The plate's corner goes to 20, 20, and the pane around it is painted too: it starts at 10,
    // 0, as the plate lies at 10, 20 in it. So 12, 12 shows the pane, and 50, 30 is past the clip.
    PaintWinControlToDIB(plate, picture, 20, 20);
    EXPECT_EQ(picture.GetPixel(9, 30), 0u);
    EXPECT_EQ(picture.GetPixel(12, 12) & 0xFFFFFF, 0xFF00u);
    EXPECT_EQ(picture.GetPixel(20, 20) & 0xFFFFFF, 0xFFu);
    EXPECT_EQ(picture.GetPixel(49, 49) & 0xFFFFFF, 0xFFu);
    EXPECT_EQ(picture.GetPixel(50, 30), 0u);
    EXPECT_EQ(picture.GetClipRect(), (TRect{10, 10, 50, 50}));
    // At 20, 30 in the pane, so at 30, 30 in the picture; 29, 30 still belongs to the plate.
    auto* inner = Form->Add<TPane>(pane, {20, 30, 10, 10}, 0xFF0000);  // a window of its own, over the plate
    SetBufferRoot(inner, true);
    PaintWinControlToDIB(plate, picture, 20, 20);
    EXPECT_EQ(picture.GetPixel(29, 30) & 0xFFFFFF, 0xFFu);
    EXPECT_EQ(picture.GetPixel(30, 30) & 0xFFFFFF, 0xFF0000u);
    // Paints the plate without its parent: 12, 12 was the pane's colour before.
    PaintControlToDIB(plate, picture, 12, 12);
    EXPECT_EQ(picture.GetPixel(12, 12) & 0xFFFFFF, 0xFFu);
}

TEST_F(QuickPainting, ScrollingMovesPixelsAndPaintsTheRest) {
    // Paints stripes that depend on the scroll position, so that every wrong pixel shows.
    struct TStripes {
        int Position = 0;
        // Each row adds 1, 2 and 3 to the colour bytes, so neighbours differ. The unsigned
        // arithmetic also holds for negative positions, which scroll(-20) leads to.
        TPixel At(int y) const { return TPixel(0xFF000000u | (uint32_t(y + Position) * 0x030201u & 0xFFFFFF)); }
        void Paint(TObject* sender) {
            auto* pane = static_cast<TPane*>(sender);
            for (int y = 0; y < pane->Height(); y++)
                pane->QuickCanvas().DIB->FillRect({0, y, pane->Width(), y + 1}, At(y));
        }
    } stripes;
    auto* pane = Form->Add<TPane>(Form->Root, {30, 30, 100, 80}, 0);
    pane->OnPaint = Bind<&TStripes::Paint>(&stripes);
    const auto check = [&] {
        Pump(20);
        // Column 50 of the pane stays clear of the cover added below, which begins at its column
        // 70.
        const TPoint origin = pane->ClientToScreen({50, 0});
        for (int y = 0; y < pane->Height(); y++)
            if (ScreenPixel(origin.X, origin.Y + y) != (ColorOf(stripes.At(y)) & 0xFFFFFF)) return y;
        return -1;
    };
    ASSERT_EQ(check(), -1);
    const auto scroll = [&](int by) {
        // The position changes first, so that rows painted after the move already get their new
        // colours. By 10, the picture goes up and the 10 lowest rows are painted: 100 * 10 pixels.
        stripes.Position += by;
        ScrollControlArea(pane, {0, 0, pane->Width(), pane->Height()}, 0, -by, sfKeepUpdates);
    };
    EXPECT_EQ(PaintsOf([&] { scroll(10); }), 1);
    EXPECT_EQ(paintedPixels, 100 * 10);
    EXPECT_EQ(check(), -1);
    scroll(-20);  // twice before anything was painted
    scroll(7);
    EXPECT_EQ(check(), -1);
    auto* cover = Form->Add<TPane>(Form->Root, {100, 50, 60, 20}, 0xFF);  // lies over it: pixels can't be moved
    Pump(20);
    scroll(5);
    EXPECT_EQ(check(), -1);
    EXPECT_EQ(ScreenPixel(cover->ClientToScreen({5, 5}).X, cover->ClientToScreen({5, 5}).Y), TColor(0xFF));

    cover->Free();
    auto* content = Form->Add<TPlate>(pane, {-50, 0, 200, 70}, 0);  // leaves a strip of the pane below it
    const auto column = [](int x) { return TPixel(0xFF000000u | uint32_t(x) * 0x010203u); };
    // A local struct can't capture, so it holds a reference to the lambda, which outlives it.
    struct TColumns {
        decltype(column)& At;
        void Paint(TObject* sender) {
            auto* plate = static_cast<TPlate*>(sender);
            for (int x = 0; x < 200; x++) plate->QuickCanvas().DIB->FillRect({x, 0, x + 1, 70}, At(x));
        }
    } columns{column};
    content->OnPaint = Bind<&TColumns::Paint>(&columns);
    content->ControlStyle += csOpaque;
    ResetPaintList(pane);
    content->Invalidate();
    Pump(20);
    // Pixels and plate move by the same 30 before anything is pumped, so both agree when painting
    // runs. The plate goes from -50 to -80, hence column x + 80 at x; 99 lies in the newly painted
    // strip, 0 and 40 among the moved pixels.
    ScrollControlArea(pane, {0, 0, pane->Width(), pane->Height()}, -30, 0, sfKeepUpdates);
    ScrollChildren(pane, -30, 0, 0);
    Pump(20);
    const TPoint origin = pane->ClientToScreen({0, 30});
    for (const int x : {0, 40, 99}) EXPECT_EQ(ScreenPixel(origin.X + x, origin.Y), ColorOf(column(x + 80)) & 0xFFFFFF);
}
