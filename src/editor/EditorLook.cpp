// All colours of the editor follow from one.
#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/scrolling/QuickScroller.h"
#include "editor/EditorParts.h"
#include "ui/WallpaperPanels.h"

// Works out the editor's palette from BaseColor, the first two envelope and point colours and the
// region slots, and hands it to the child controls. UseToolColors writes the base, envelope and
// point colours and ends in UpdateColors, which keeps a fixed order: grid, envelope and panel
// colours, then the variants dimmed against the panel colour, and last the controls that show
// them. The results are stored in fields, so code that changes an input has to call UpdateColors
// again. SetStyle and UpdateFonts look after sizes and fonts, which don't depend on the colours.
static TPixel BlendPixel(TPixel a, TPixel b, int amount) {
    return PixelOf(BlendColor(ColorOf(a), ColorOf(b), amount));
}

void TEditorLook::UpdateColors() {
    BaseColor |= 0xFF000000;
    UpdateGridColor();
    ShadeColor = OpaquePixelOf(BrightenColor(BaseColor, -16));
    EnvColors[2] = OpaquePixelOf(BaseColor);
    PointColors[2] = BrightenPixel(EnvColors[2], 48);
    WaveColor = OpaquePixelOf(BrightenColor(BaseColor, 56));
    // Slot 7 follows the curve points, so it has to be written before the loop over the eight
    // slots dims it.
    RegionColorSlots[7] = ColorOf(PointColors[0]);
    PanelColor = BrightenColor(BaseColor, -112) & 0xFFFFFF;
    PanelTextColor = BrightenColor(BaseColor, 8) & 0xFFFFFF;

    const TPixel panel = OpaquePixelOf(PanelColor);
    for (int i = 0; i < 3; i++) {
        DimEnvColors[i] = BlendPixel(EnvColors[i], panel, 192);
        DimPointColors[i] = BlendPixel(PointColors[i], panel, 192);
    }
    // Replaces what the loop has just blended for index 1, so curves 0 and 1 look alike when
    // dimmed, even where their full colours differ.
    DimEnvColors[1] = DimEnvColors[0];
    DimPointColors[1] = DimPointColors[0];
    DimWaveColor = BlendPixel(WaveColor, panel, 192);
    for (int i = 0; i < 8; i++) DimRegionColors[i] = BlendPixel(OpaquePixelOf(RegionColorSlots[i]), panel, 128);

    for (TQuickScroller* bar : {Editor.TimeScroller, Editor.LevelScroller}) {
        bar->SetColor(PanelColor);
        bar->QuickFont().SetColor(BrightenColor(PanelColor, 160));
    }
    for (TWPControl* each : {Editor.EnvPanel, Editor.LFOPanel, Editor.GlobalPanel}) ColorizePanel(each);
    Editor.MenuBtn->QuickFont().SetColor(BrightenColor(PanelTextColor, 16));
    Editor.NotifyHost(TMEHostEvent::ViewOptions);
    TShadePair shades;
    shades.Init(PanelColor, 86);
    Editor.SetColor(shades.Shade(-1.2f) & 0xFFFFFF);
}

void TEditorLook::ColorizePanel(TWPControl* panel) {
    panel->SetColor(PanelColor);
    for (int i = 0; i < panel->ControlCount(); i++) {
        TControl* const control = panel->Controls(i);
        if (auto* wheel = dynamic_cast<TVectorWheel*>(control)) {
            wheel->SetColor(BrightenColor(PanelColor, 24));
            wheel->SetFillColor(PanelTextColor);
            wheel->SetFillPressedColor(BrightenColor(PanelTextColor, 32));
        } else if (auto* box = dynamic_cast<TVectorCheckBox*>(control)) {
            box->SetCheckOnColor(BrightenColor(PanelTextColor, 20));
            box->SetCheckOffColor(BrightenColor(PanelTextColor, -60));
        } else if (auto* button = dynamic_cast<TQuickBtn*>(control)) {
            button->SetColor(PanelColor);
            button->SetExtraColor(BrightenColor(PanelTextColor, 16));  // while it is down
        }
        // Stands outside the chain above, so that a wheel, box or button with a quick font gets
        // its text colour as well.
        auto* quick = dynamic_cast<TQuickGraphicControl*>(control);
        if (!quick || !quick->HasQuickFont()) continue;
        const TColor color =
            control->Tag == 1 ? BlendColor(PanelTextColor, PanelColor, 80) : BrightenColor(PanelTextColor, 4);
        if (quick->QuickFont().Color() != color) quick->QuickFont().SetColor(color);
    }
}

void TEditorLook::UpdateGridColor() {
    GridColor = BrightenColor(BaseColor, Editor.InvGrid ? -101 : -112);
    // Both arguments read GridColor before it is assigned, so the tinted grid is mixed with the
    // untinted one.
    if (Editor.Frozen) GridColor = BlendColor(TintColorHLS(GridColor, 0xFBC82F, 127 / 255.0f), GridColor, 32);
}

void TEditorLook::UseToolColors() {
    BaseColor = 0xFFAEA89F;
    EnvColors[0] = BrightenPixel(TPixel(0xFF9FA8AD), 40);
    PointColors[0] = TPixel(0xFFFFA830);
    EnvColors[1] = BrightenPixel(EnvColors[0], 16);
    PointColors[1] = BrightenPixel(PointColors[0], 16);
    UpdateColors();
}

// ---- Metrics and fonts

void TEditorLook::SetStyle(TMEStyle style) {
    Style = style;
    UpdateStyleMetrics();
    Editor.ArrangeControls();
}

void TEditorLook::UpdateStyleMetrics() {
    BorderSize = Style == MES_Alone ? Editor.Metrics().ThinLineWidth : 0;
}

void TEditorLook::UpdateFonts() {
    const auto setUp = [this](TQuickFont& font, const wchar_t* name, float height) {
        font.SetName(name);
        font.SetHeight(std::clamp(float(Editor.Metrics().Scale(height)), 1.0f, 1000.0f));
    };
    setUp(Fonts[0], L"Share-Regular.ttf", 11);
    setUp(Fonts[1], L"Share-Regular.ttf", 12);
    setUp(Fonts[2], L"P_CvGlyphs", 16);
    setUp(Fonts[3], L"Share-Regular.ttf", 22);
    Fonts[0].SetWeight(0.1f);
    Fonts[1].SetWeight(0.5f);
    for (TQuickFont* font : {&Fonts[0], &Fonts[1]}) {
        font->XSpacing = -1;
        // Needs the weights set just above: the limits become 0.1 and 0.5.
        font->MaxXSpacing = font->Weight();
    }
    MarkerBoxSize = Fonts[0].GetBoxSize(0.85f);
    Editor.Markers->CursorTrail.resize(size_t(std::max(Editor.Metrics().Scale(12), 1)));
    // The factor that leaves 1.5% after one pass over the whole trail. With 12 entries it is
    // 0.015^(1/12), about 0.705. The resize keeps at least one entry, so the exponent can't divide
    // by zero.
    Editor.Markers->TrailFactor = std::pow(0.015f, 1 / float(Editor.Markers->CursorTrail.size()));
}
