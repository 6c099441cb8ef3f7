// Which of the curves over the sample is edited, and what the level axis shows then.
#include <algorithm>
#include <array>

#include "controls/buttons/QuickBtn.h"
#include "controls/Selectors.h"
#include "editor/EditorGuards.h"
#include "editor/EditorParts.h"
#include "ui/WallpaperPanels.h"

constexpr std::array LaneColors = {TPixel(0xFFFF70C5), TPixel(0xFFFFB870), TPixel(0xFFA8FF70), TPixel(0xFF7EBEFF)};

void TEditorCommands::EditVolSelChange(TObject*) {
    SelectAmpEnvelope(Editor.EditVolSel->Value() - 1);
}

void TEditorCommands::EditVolSelPaintCell(TObject*, int cell, float, TRect rect) {
    constexpr wchar_t firstGlyph = 0xF09E;
    TPaintBoxSelector& selector = *Editor.EditVolSel;
    TPixel color = OpaquePixelOf(selector.QuickFont().Color());
    if (cell == selector.Value())
        color = cell > 0 ? LaneColors[size_t(cell - 1)] : OpaquePixelOf(Editor.MenuBtn->QuickFont().Color());
    selector.QuickCanvas().DIB->DrawText(selector.QuickFont(), String(1, wchar_t(firstGlyph + cell)), rect,
                                         QFT_Center | QFT_VCenter, color, 256);
}

void TEditorCommands::SelectAmpEnvelope(int lane) {
    if (!Editor.Sample || !Editor.AmpMaps.HasMaps()) return;
    if (lane < 0 || lane >= TEditVol::NumMaps) lane = -1;
    const TRedrawLock lock(&Editor);
    Editor.AmpMapIndex = lane;
    Editor.EditVolSel->SetValue(lane + 1);
    Editor.Look->LevelGradient.clear();
    if (lane < 0) {
        Editor.View->BipolarLevels = true;
        Editor.AttachEnvelope(nullptr);
        Editor.EditMode = emSample;
    } else {
        const TPixel color = LaneColors[size_t(lane)], darker = BrightenPixel(color, -8);
        Editor.Look->EnvColors[0] = color;
        Editor.Look->EnvColors[1] = BrightenPixel(color, 32);
        Editor.Look->PointColors[0] = darker;
        Editor.Look->PointColors[1] = BrightenPixel(darker, 32);
        Editor.Look->UpdateColors();
        Editor.View->BipolarLevels = Editor.AmpMaps.Map(lane).IsBipolar();
        Editor.AttachEnvelope(&Editor.AmpMaps.Map(lane));
    }
    UpdateAmpEnvelopeLayer();
    Editor.ArrangeControls();
    Editor.Repaint();
    Editor.GlobalPanel->Invalidate();
}

static TPixel AddColor(TPixel a, TPixel b) {
    const auto sum = [&](int channel) { return std::min(a.Byte(channel) + b.Byte(channel), 255); };
    return {sum(2), sum(1), sum(0), a.Alpha()};
}

void TEditorCommands::UpdateAmpEnvelopeLayer() {
    constexpr std::array laneFormats = {TValueFormat::Pan, TValueFormat::DoubledDecibels, TValueFormat::Percent,
                                        TValueFormat::TimeAndPercent};
    const bool isSpectrum = Editor.VisMode == 1;
    if (Editor.AmpMapIndex >= 0)
        Editor.View->SetLayer(axLevel, 0, laneFormats[size_t(Editor.AmpMapIndex)], 1.0 / 16, 8, 0, 0);
    else
        Editor.View->SetLayer(axLevel, 0, isSpectrum ? TValueFormat::Frequency : TValueFormat::Decibels, 0.25, 2, 0, 0);

    // These tint what lies below them, and a spectrum is darker than a waveform's background.
    const TEditorColors plain;
    const TPixel extra = isSpectrum ? PixelOf(BrightenColor(Editor.Look->BaseColor, -128)) : TPixel();
    Editor.Look->SelectionColor = AddColor(plain.SelectionColor, extra);
    Editor.Look->MarkerColor = AddColor(plain.MarkerColor, extra);
}
