// Texts as a window has them: how long menus take to measure and to draw.
#include <cstdio>
#include <vector>

#include "core/Units.h"
#include "graphics/QuickFont.h"
#include "Measuring.h"

// Measures and draws 1000 menu captions at two font sizes, then wraps one long text. InitQuickFont
// comes before the font is made. The two lambdas share the captions, the font and one small pixel
// buffer, over which all captions are drawn.
int main() {
    const TUnitsUser units({CoreUnits()});
    InitQuickFont();
    std::vector<String> captions;
    const wchar_t* const words[] = {L"Normalise", L"Trim to selection", L"Paste mix", L"Reverse", L"Open sample..."};
    // The number makes each caption a different text, such as "Trim to selection 6".
    for (int i = 0; i < 1000; ++i) captions.push_back(words[i % 5] + (L" " + IntToStr(i)));

    TQuickFont font;
    const auto measure = [&] {
        int width, height;
        for (const String& caption : captions) font.MeasureText(caption, width, height);
    };
    std::vector<uint32_t> pixels(400 * 40);
    const auto draw = [&](int32_t flags) {
        for (const String& caption : captions) {
            TQFRenderParams params;
            params.Pixels = pixels.data();
            // In bytes, while the width is in pixels.
            params.Pitch = 400 * 4;
            params.Width = 400;
            params.Height = 40;
            params.Color = 0xFFD4DADD;
            params.Alpha = 272;
            TRectD rect{10, 2, 390, 38};
            font.Render(params, caption, rect, flags);
        }
    };
    for (float scale : {1.0f, 2.0f}) {
        font.SetName(L"P_Normal");
        font.SetHeight(font.Height() * scale);
        // Run once and before the others: a second drawing would no longer be the first at this
        // size. It has a statement of its own because the order in which printf's arguments are
        // evaluated is not fixed.
        const double cold = BestSeconds(1, [&] { draw(QFT_VCenter); });
        std::printf("%2.0f pixels, 1000 captions: measured in %.2f ms, drawn in %.2f ms, the first time in %.2f ms\n",
                    font.Height(), BestSeconds(50, measure) * 1000,
                    BestSeconds(50, [&] { draw(QFT_VCenter | QFT_EndEllipsis); }) * 1000, cold * 1000);
    }
    String text;
    while (text.size() < 20000) text += captions[text.size() % 1000] + (text.size() % 7 ? L" " : L"\r\n");
    // One more than there are characters, for the position after the last.
    std::vector<TQFCharPos> positions(text.size() + 1);
    const double layout = BestSeconds(20, [&] {
        // Practically no limit to the height, so only the width of 400 shapes the lines.
        TRectD rect{0, 0, 400, 1e6};
        font.TextRectF(text, positions.data(), rect, QFT_WordWrap);
    });
    std::printf("20000 characters wrapped in %.2f ms\n", layout * 1000);
}
