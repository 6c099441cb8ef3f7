// Regions and the loop: their edges as lines with a flag, names and root notes.
#include <algorithm>
#include <utility>

#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"

namespace {

constexpr int Farthest = 8192;  // columns beyond are as good as infinite
constexpr int LabelFlags = QFT_VCenter | QFT_MiddleEllipsis | QFT_FillWidth | QFT_ShowAmpersand;

// The name as it is drawn, without an allocation for each one.
class TRegionName {
public:
    TRegionName(const TWAVSample& sample, int index) {
        const AnsiString& given = sample.GetRegion(index)->Name;
        const AnsiString automatic = given.empty() ? sample.GetRegionName(index) : AnsiString();
        const AnsiString& name = given.empty() ? automatic : given;
        const bool isUtf8 = IsValidUtf8(name);  // else it comes from an old file
        int size = std::min(int(name.size()), int(std::size(Buffer)));
        while (isUtf8 && size < int(name.size()) && (name[size_t(size)] & 0xC0) == 0x80) size--;
        const unsigned codePage = isUtf8 ? CP_UTF8 : CP_ACP;
        Length = size > 0 ? MultiByteToWideChar(codePage, 0, name.data(), size, Buffer, int(std::size(Buffer))) : 0;
    }
    operator std::wstring_view() const { return {Buffer, size_t(Length)}; }

private:
    wchar_t Buffer[128];
    int Length;
};

// Paints regions from right to left, so that each name knows how much room there is.
class TRegionPainting {
public:
    TRegionPainting(TMEnvEditor& editor, TDIB& dib, std::vector<TWAVVisRegion>& visible)
        : Editor(editor),
          Dib(dib),
          Visible(visible),
          Metrics(editor.EnvVisual->Metrics()),
          Width(editor.EnvVisual->Width()),
          Height(editor.EnvVisual->Height()),
          EndOfSample(editor.View->TimeToPixel(editor.View->TotalTime)),
          FlagWidth(Metrics.Scale(4) - 1),
          Gap(Metrics.Scale(3)),
          LeastRoom(Metrics.Scale(16)) {
        Begin();
    }
    void Begin() { Limit = EndOfSample; }
    void Paint(int index);

private:
    TColor StateColour(TColor colour, bool isDragged) const;
    void PaintEdge(const TRect& rect, int direction, bool atBottom, TPixel colour);
    struct TRoom {
        int End;
        int Alpha;  // of texts that don't fit: they fade as it gets narrow
    };
    // Returns where the text ends; Left when there is none.
    int PaintLabel(TQuickFont& font, std::wstring_view text, int left, int top, const TRoom& room, TPixel colour);

    TMEnvEditor& Editor;
    TDIB& Dib;
    std::vector<TWAVVisRegion>& Visible;
    const TDispMetrics& Metrics;
    const int Width, Height, EndOfSample, FlagWidth, Gap, LeastRoom;
    int Limit = 0;  // where the next region begins
};

TColor TRegionPainting::StateColour(TColor colour, bool isDragged) const {
    if (Editor.RegionsLocked || Editor.Frozen) colour = BlendColor(colour, Editor.Look->PanelColor, 192);
    return isDragged ? BrightenColor(colour, 40) : colour;
}

void TRegionPainting::Paint(int index) {
    const TWAVRegion& region = *Editor.Sample->GetRegion(index);
    if (region.SampleStart < 0) return;
    const auto column = [&](double frame) { return Editor.View->TimeToPixel(Editor.View->SamplesToTime(frame)); };
    const int start =
        std::clamp(column(region.SampleStart), -Farthest, std::max(std::min(EndOfSample - 1, Farthest), -Farthest));
    int end = INT_MAX;
    if (!region.IsMarker()) {
        end = std::min(std::max(start, column(double(region.SampleEnd) + 1) - 1), Farthest);
        Limit = std::min(Limit, end - 3);
    }
    const int limit = std::exchange(Limit, start), space = limit - start;
    if (end < -LeastRoom || start > Width + LeastRoom) return;

    const bool isDragged = index == Editor.Mouse->DraggedRegion();
    const size_t kind = region.Kind & 7;
    const TPixel line = OpaquePixelOf(StateColour(Editor.Look->RegionColorSlots[kind], isDragged));
    const TPixel band = OpaquePixelOf(StateColour(ColorOf(Editor.Look->DimRegionColors[kind]), isDragged));
    const bool atBottom = kind == 0;
    const int bottomStrip = Height - Editor.Look->MarkerBoxSize, top = atBottom ? bottomStrip : 0;
    const int bottom = top + Editor.Look->MarkerBoxSize;
    if (isDragged && end != INT_MAX) {
        const TPixel tint(BlendColor(line.Value, 0x848484, 32) & 0xFFFFFF);
        Dib.AdjustColor({start, 0, end + 1, Height}, tint, TPixel(0x808080));
    }

    TRect startRect = {start, top, std::min(start + FlagWidth, end - FlagWidth), bottom};
    const int textLeft = startRect.Right + Gap;
    TRect endRect = TWAVVisRegion::None;
    if (end < Width + LeastRoom && start < end) {
        endRect = {end - FlagWidth, top, end, bottom};
        const int half = (end - start) / 2;
        if (half < FlagWidth) {
            endRect.Left = std::max(end - half, start + 1);
            startRect.Right = endRect.Left - 1;
        }
        PaintEdge(endRect, -1, atBottom, band);
    }
    PaintEdge(startRect, 1, atBottom, line);

    if (space > LeastRoom) {
        const TRoom room = {limit - Gap, std::min(Round(float(space - LeastRoom) * 8 * Metrics.InvScaleFactor), 256)};
        const TRegionName name(*Editor.Sample, index);
        const int textEnd = PaintLabel(Editor.Look->Fonts[0], name, textLeft, top, room, line);
        if (textEnd > textLeft) startRect.Right = textEnd;
        if (region.KeyNum >= 0 && !atBottom)
            PaintLabel(Editor.Look->Fonts[1], NoteText(region.KeyNum), start + Gap, bottomStrip, room, band);
    }
    startRect.Right = std::min(startRect.Right, endRect.Left);
    Visible.push_back({index, startRect, endRect});
}

int TRegionPainting::PaintLabel(TQuickFont& font, std::wstring_view text, int left, int top, const TRoom& room,
                                TPixel colour) {
    // Letters move together where that makes the text fit.
    const double narrow = std::exchange(font.XSpacing, font.MaxXSpacing);
    int width, height;
    font.MeasureText(text, width, height, LabelFlags);
    if (left + width > room.End) {
        font.XSpacing = narrow;
        font.MeasureText(text, width, height, LabelFlags);
    }
    const int right = left + width;
    TRect rect = {left, top, std::max(room.End, left), top + Editor.Look->MarkerBoxSize};
    if (Dib.IntersectsClipRect(rect))
        Dib.DrawText(font, text, rect, LabelFlags, colour, right > room.End ? room.Alpha : 272);
    font.XSpacing = narrow;
    return std::min(right, room.End);
}

// A line over the whole height, and a triangle that points away from it.
void TRegionPainting::PaintEdge(const TRect& rect, int direction, bool atBottom, TPixel colour) {
    const TRect clip = Dib.GetClipRect();
    if (rect.Right < clip.Left || rect.Left >= clip.Right) return;
    int x = direction > 0 ? rect.Left : rect.Right;
    Dib.FillRect({x, 0, x + 1, Height}, colour);
    int top = rect.Top, bottom = rect.Bottom;
    for (int i = rect.Width(); i > 0 && top < bottom; i--) {
        x += direction;
        Dib.FillRect({x, top, x + 1, bottom}, colour);
        Dib.BlendPixelProc(x, atBottom ? top - 1 : bottom, colour, 96);
        (atBottom ? top : bottom) += atBottom ? 1 : -1;
    }
    if (Dib.IntersectClipRect({rect.Left + 1, rect.Top + 1, rect.Right, rect.Bottom - 1}))
        Dib.NoiseCircle(float(rect.Left + 1), float(atBottom ? rect.Bottom - 1 : rect.Top + 1), float(rect.Width() - 1),
                        1, TPixel(0xFF000000), 0.2f, 5);
    Dib.SetClipRect(clip);
}

}  // namespace

void TEditorPainter::PaintRegions(TDIB& dib) {
    Regions.clear();
    if (!Editor.ViewPoints) return;
    TRegionPainting painting(Editor, dib, Regions);
    if (Editor.ViewRegions)
        for (int i = Editor.Sample->RegionCount() - 1; i >= 0; i--) painting.Paint(i);
    if (Editor.ViewLoop) {
        painting.Begin();
        painting.Paint(LoopIndex);
    }
}
