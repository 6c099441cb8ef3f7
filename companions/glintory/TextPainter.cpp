/*
 * Blends laid-out text into 32-bit pixels, glyph pictures and underlines alike. PaintText walks
 * the lines and their cells, skips what can't be seen and makes a TPaint from the colour and
 * opacity of each remaining cell. TTarget clips the cell's picture to the bitmap and hands its
 * covered pixels to that paint. Filters that put something below the letters get a whole pass for
 * it first, so that no letter is covered by its neighbour's shadow.
 */
#include "glintory/TextPainter.h"

#include <emmintrin.h>

#include <algorithm>
#include <array>
#include <cmath>

// What the characters U+E401 to U+E40F choose.
constexpr uint32_t Palette[16] = {0,        0xFFFFFF, 0xA0A8AE, 0x606870, 0xE8565C, 0xFF983D, 0xF2D04A, 0x7ED957,
                                  0x46D0B0, 0x9FF146, 0x4FB4F2, 0x5C86F0, 0x9E7BF0, 0xE07BD8, 0xC8A078, 0x202428};

// Bytes are not light: a bright letter on a dark ground looks too thin when its edges are blended by their coverage, a
// dark one on a bright ground doesn't. So the brighter the colour, the more its edges count.
constexpr int Brightnesses = 8;
constexpr float BrightestGamma = 0.75f;

using TLevels = std::array<uint8_t, 256>;
static const std::array<TLevels, Brightnesses> EdgeLevels = [] {
    std::array<TLevels, Brightnesses> tables{};
    for (int b = 0; b < Brightnesses; ++b)
        for (int i = 0; i < 256; ++i) {
            // The gamma falls evenly from 1 in table 0, which leaves coverage as it is, to
            // BrightestGamma in the last one. A coverage of 128 stays 128 in table 0 and becomes
            // 152 in table 7; 0 and 255 are the same in all tables.
            const float gamma = 1 - (1 - BrightestGamma) * float(b) / (Brightnesses - 1);
            tables[size_t(b)][size_t(i)] = uint8_t(std::lrint(255 * std::pow(float(i) / 255, gamma)));
        }
    return tables;
}();

// A colour with the opacity that goes with it, ready to be blended.
class TPaint {
public:
    TPaint(uint32_t color, int alpha, bool plain) : Color(color | 0xFF000000), Alpha(std::clamp(alpha, 0, 512)) {
        // The weights add up to 256, so luma stays within 0 to 255 and the index below within 0 to
        // 7: white gives 255 * 8 / 256 = 7.
        const int luma = int((color >> 16 & 255) * 77 + (color >> 8 & 255) * 150 + (color & 255) * 29) >> 8;
        Levels = &EdgeLevels[plain ? 0 : size_t(luma * Brightnesses / 256)];
    }

    void Blend(uint32_t& pixel, int coverage) const {
        // An Alpha of 256 keeps the level; more strengthens faint edges up to the limit of 255, so
        // level 100 with Alpha 512 gives 200.
        const int opacity = std::min((*Levels)[size_t(coverage)] * Alpha >> 8, 255);
        if (opacity >= 255) {
            pixel = Color;
            return;
        }
        const __m128i zero = _mm_setzero_si128();
        const __m128i weight = _mm_set1_epi16(short(opacity + (opacity >> 7)));  // 0..256
        const __m128i from = _mm_unpacklo_epi8(_mm_cvtsi32_si128(int(pixel)), zero);
        // Color has an alpha of 255, so the fourth channel is mixed like the others and moves
        // towards opaque. On an empty pixel this gives a premultiplied colour.
        const __m128i to = _mm_unpacklo_epi8(_mm_cvtsi32_si128(int(Color)), zero);
        // from * 256 + (to - from) * weight stays within 16 bits, whatever the signs between.
        const __m128i sum = _mm_add_epi16(_mm_slli_epi16(from, 8), _mm_mullo_epi16(_mm_sub_epi16(to, from), weight));
        // Adding 128 rounds to the nearest. The sum can reach 255 * 256 + 128 = 65408, which fits
        // only without a sign, hence the logical shift.
        const __m128i mixed = _mm_srli_epi16(_mm_add_epi16(sum, _mm_set1_epi16(128)), 8);
        pixel = uint32_t(_mm_cvtsi128_si32(_mm_packus_epi16(mixed, zero)));
    }

private:
    uint32_t Color;
    int Alpha;
    const TLevels* Levels;
};

class TTarget {
public:
    explicit TTarget(const TQFRenderParams& text)
        : Pixels(static_cast<uint8_t*>(text.Pixels)), Pitch(text.Pitch), Width(text.Width), Height(text.Height) {}

    // Also false when the rows are no number, which keeps such a baseline away from the conversion
    // to int in Draw.
    bool ShowsRows(double top, double bottom) const { return bottom > 0 && top < Height; }

    void Draw(const TGlyphImage& image, double x, double y, const TPaint& paint) const {
        if (!image.Coverage || x + image.Left >= Width || x + image.Left + image.Width <= 0) return;
        const int left = int(x) + image.Left, top = int(y) + image.Top;
        // Columns of the image, not of the bitmap: an image 10 wide at left = -3 in a bitmap 5
        // wide shows its columns 3 to 7.
        const int firstX = std::max(0, -left), lastX = std::min(image.Width, Width - left);
        const int lastY = std::min(image.Height, Height - top);
        for (int row = std::max(0, -top); row < lastY; ++row) {
            const uint8_t* const coverage = image.Coverage.get() + ptrdiff_t(row) * image.Width;
            uint32_t* const pixels = Row(top + row) + left;
            for (int i = firstX; i < lastX; ++i)
                if (coverage[i]) paint.Blend(pixels[i], coverage[i]);
        }
    }

    void Fill(double left, double right, double top, double bottom, const TPaint& paint) const {
        // Both edges are rounded in the same way, so where one cell ends at the place where the
        // next begins, their underlines neither leave a gap nor blend a column twice.
        const int first = int(std::clamp(left + 0.5, 0.0, double(Width)));
        const int last = int(std::clamp(right + 0.5, 0.0, double(Width)));
        for (int y = int(std::clamp(top, 0.0, double(Height))); y < std::min(bottom, double(Height)); ++y)
            for (int x = first; x < last; ++x) paint.Blend(Row(y)[x], 255);
    }

private:
    uint32_t* Row(int y) const { return reinterpret_cast<uint32_t*>(Pixels + ptrdiff_t(y) * Pitch); }
    uint8_t* Pixels;
    ptrdiff_t Pitch;
    int Width, Height;
};

void PaintText(TGlyphSet& glyphs, const TTextLayout& layout, const TQFRenderParams& text) {
    if (!text.Pixels || text.Width <= 0 || text.Height <= 0 || text.Alpha <= 0) return;
    const TTarget target(text);
    const TQFFilter filter = glyphs.Look.Filter;
    const bool halo = text.Flags & QFT_Halo, plain = filter == QFF_None || halo;
    const float reach = glyphs.Look.Height * 2;  // no character is taller
    // At least one pixel: a height of 12 gives 1, a height of 30 gives 2.
    const float thickness = std::max(1.0f, std::floor(glyphs.Look.Height / 14));

    const auto draw = [&](bool under) {
        for (const TTextLine& line : layout.Lines) {
            if (!target.ShowsRows(line.Baseline - reach, line.Baseline + reach)) continue;
            for (size_t i = line.Begin; i < line.End; ++i) {
                const TTextCell& cell = layout.Cells[i];
                // A blank without ink still counts when it is underlined, or the line would break
                // between words.
                if (!cell.Glyph || (!cell.Glyph->HasInk() && !cell.Underlined)) continue;
                if (!(cell.X >= -reach && cell.X <= text.Width + reach)) continue;  // nor when it is no number
                // Color 0 means that none was chosen, so the first entry of Palette is not used. A
                // halo takes the text's colour throughout.
                const uint32_t own = cell.Color && cell.Color < 16 && !halo ? Palette[cell.Color] : text.Color;
                // Shadows are black; filters behind QFF_StrongShadow draw their lower layer in the
                // cell's own colour. This and the test before the first pass rely on the order of
                // the QFF values.
                const bool shadow = under && filter <= QFF_StrongShadow;
                // Adding 127 rounds: an Alpha of 256 with an opacity of 128 gives 129, and an
                // opacity of 255 leaves Alpha unchanged.
                const TPaint paint(shadow ? 0 : own, (text.Alpha * cell.Opacity + 127) / 255, plain || under);
                int phase;
                const double x = SnapCharacter(cell.X, phase);
                const auto& picture = glyphs.Picture(*cell.Glyph, phase);
                target.Draw(under ? picture.Under : picture.Image, x, line.Baseline, paint);
                if (cell.Underlined && !under)
                    target.Fill(cell.X, cell.X + cell.Glyph->Advance, line.Baseline + thickness,
                                line.Baseline + 2 * thickness, paint);
            }
        }
    };
    if (filter >= QFF_LightShadow && !halo) draw(true);
    draw(false);
}
