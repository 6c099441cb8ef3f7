/*
 * Measures the characters of a font in one look and paints them into coverage pictures on demand.
 * Get makes a glyph with its measures at the first request, and Draw paints one quarter-pixel
 * phase of it later. Both take the shape from LoadOutline, so weight and slant are the same in the
 * measures and in the picture. That outline lies in the face's own glyph slot and is lost at the
 * next load from the same face, so it must be used up before.
 */
#include "glintory/Glyphs.h"

#include FT_BBOX_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>

// A weight is meant for a font of this height and grows with it, so that bold stays bold on a finer display.
static constexpr float WeightHeight = 11;
static constexpr float Slant = 0.4f;  // sideways per height at an Italic of 1

// ---- Metrics

static float HeightOf(TGlyph& letter, float otherwise) {
    // Top counts downwards from the baseline, so it is negative for a letter that stands on it.
    return letter.HasInk() ? -letter.Top : otherwise;
}

TGlyphSet::TGlyphSet(TFontFiles& files, TFontFile* file, const TQFFontParams& look)
    : Look(look), File(file), Files(files) {
    const float height = look.Height;
    float ascent = height, line = height * 1.25f;
    if (file) {
        const FT_Face face = file->Face;
        // From the units of the font's design to pixels: with 2048 units to the em and a height of
        // 16, an ascender of 1900 becomes 14.84 and Ascent 15.
        const float scale = height / float(face->units_per_EM);
        ascent = float(face->ascender) * scale;
        line = std::max(float(face->height), float(face->ascender - face->descender)) * scale;
        if (FT_HAS_KERNING(face) && !(look.Options & QFO_Symbols)) KerningScale = scale * look.Aspect;
    }
    Ascent = int(std::lrint(ascent));
    LineHeight = line;
    if (look.Options & QFO_Symbols) {
        TextHeight = LowerHeight = height;
    } else {
        // Get may be called here since the maps are set up before the constructor's body. Both
        // letters stay in the set as ordinary glyphs.
        TextHeight = HeightOf(Get(U'H'), height * 0.7f);
        LowerHeight = HeightOf(Get(U'x'), height * 0.5f);
    }
}

float TGlyphSet::Kerning(const TGlyph& left, const TGlyph& right) const {
    // Indices mean something only within their own file, so a letter borrowed from another font
    // gets no kerning.
    if (KerningScale == 0 || left.File != File || right.File != File) return 0;
    FT_Vector distance;
    if (FT_Get_Kerning(File->Face, left.Index, right.Index, FT_KERNING_UNSCALED, &distance)) return 0;
    return float(distance.x) * KerningScale;
}

// ---- Shapes

TGlyph& TGlyphSet::Get(char32_t character) {
    if (character < std::size(Common) && Common[character]) return *Common[character];
    // The map doesn't move its elements when it grows, so the pointers in Common and the
    // references given to callers stay good.
    const auto [place, isNew] = Glyphs.try_emplace(character);
    TGlyph& glyph = place->second;
    if (isNew) MakeGlyph(glyph, character);
    if (character < std::size(Common)) Common[character] = &glyph;
    return glyph;
}

void TGlyphSet::MakeGlyph(TGlyph& glyph, char32_t character) {
    if (!File) {
        glyph.Advance = Look.Options & QFO_Symbols ? 0 : Look.Height * Look.Aspect * 0.5f;
        return;
    }
    if (character == 0xA0) character = ' ';
    glyph.File = File;
    glyph.Index = FT_Get_Char_Index(File->Face, character);
    if (glyph.Index == 0) {
        // A missing symbol stays without width and ink. A missing letter that no other font has
        // keeps index 0, the font's own sign for that.
        if (Look.Options & QFO_Symbols) return;
        if (TFontFile* other = Files.FindWith(character)) {
            glyph.File = other;
            glyph.Index = FT_Get_Char_Index(other->Face, character);
        }
    }
    FT_Outline* const outline = LoadOutline(glyph);
    // A 16.16 number from before hinting, so the widths of a text grow evenly with its height.
    glyph.Advance = float(glyph.File->Face->glyph->linearHoriAdvance) / 65536.0f;
    // Callers space bold letters out by the weight, as they need it at the usual height.
    if (!(Look.Options & QFO_Symbols)) glyph.Advance += Look.Weight * (Look.Height / WeightHeight - 1);
    if (!outline || outline->n_points == 0) return;
    FT_BBox box;
    // The exact box of the curves, unlike the quicker one in Paint that also holds their control
    // points. FreeType counts upwards, hence the changed signs and the swap of top and bottom.
    FT_Outline_Get_BBox(outline, &box);
    glyph.Left = float(box.xMin) / 64;
    glyph.Right = float(box.xMax) / 64;
    glyph.Top = float(-box.yMax) / 64;
    glyph.Bottom = float(-box.yMin) / 64;
}

static FT_Int32 LoadFlags(TQFHinting hinting) {
    switch (hinting) {
        case QFH_None:
        case QFH_Internal:
            return FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP;
        case QFH_LCD:
            // Only the hinting is the one for LCD; Paint still makes one grey value for each
            // pixel.
            return FT_LOAD_TARGET_LCD | FT_LOAD_FORCE_AUTOHINT | FT_LOAD_NO_BITMAP;
        default:  // heights snap to whole pixels, widths stay true
            return FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP;
    }
}

FT_Outline* TGlyphSet::LoadOutline(const TGlyph& glyph) {
    const FT_Face face = glyph.File->Face;
    const auto size = [](float pixels) { return FT_F26Dot6(std::clamp(pixels, 1.0f, 4000.0f) * 64 + 0.5f); };
    // The face may have been left at another size by another look, so the size is set before each
    // load. At 72 dpi a point is a pixel.
    if (FT_Set_Char_Size(face, size(Look.Height * Look.Aspect), size(Look.Height), 72, 72) ||
        FT_Load_Glyph(face, glyph.Index, LoadFlags(Look.Hinting)) || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return nullptr;
    FT_Outline* const outline = &face->glyph->outline;
    if (Look.Weight != 0 && outline->n_points > 0) {
        const float weight = std::clamp(Look.Weight * Look.Height / WeightHeight, -Look.Height / 4, Look.Height / 2);
        const FT_Pos x = FT_Pos(weight * 64), y = FT_Pos(weight * Look.WeightAspect * 64);
        FT_Outline_EmboldenXY(outline, x, y);
        // Emboldening leaves the left and lower edges in place and moves the others. Half of it
        // back makes the strokes grow evenly to both sides.
        FT_Outline_Translate(outline, -x / 2, -y / 2);
    }
    if (Look.Italic != 0) {
        // In 16.16 numbers, x grows by 0.4 * y at an Italic of 1: a point 10 pixels above the
        // baseline moves 4 to the right, one on the baseline stays.
        const FT_Matrix shear{0x10000, FT_Fixed(std::clamp(Look.Italic * Slant, -2.0f, 2.0f) * 65536), 0, 0x10000};
        FT_Outline_Transform(outline, &shear);
    }
    return outline;
}

// ---- Pictures

static TGlyphImage Paint(FT_Library library, FT_Outline& outline, int margin) {
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    // Rounded outwards to whole pixels: from -10 to 70 in 1/64 pixels gives -1 to 2. The margin
    // leaves room for what the filters spread.
    const int left = int(box.xMin >> 6) - margin, right = int((box.xMax + 63) >> 6) + margin;
    const int bottom = int(box.yMin >> 6) - margin, top = int((box.yMax + 63) >> 6) + margin;
    const int width = right - left, height = top - bottom;
    if (width <= 0 || height <= 0 || width > 16384 || height > 16384) return {};
    // make_unique sets all bytes to 0, which is needed as FreeType draws only what is covered.
    TGlyphImage image{left, -top, width, height, std::make_unique<uint8_t[]>(size_t(width) * size_t(height))};
    FT_Bitmap bitmap{};
    bitmap.buffer = image.Coverage.get();
    bitmap.width = unsigned(width);
    bitmap.rows = unsigned(height);
    // A positive pitch means that the first row in memory is the top one.
    bitmap.pitch = width;
    bitmap.num_grays = 256;
    bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Translate(&outline, -left * 64, -bottom * 64);
    if (FT_Outline_Get_Bitmap(library, &outline, &bitmap)) return {};
    return image;
}

static TGlyphImage Copy(const TGlyphImage& image) {
    const size_t size = size_t(image.Width) * size_t(image.Height);
    TGlyphImage copy{image.Left, image.Top, image.Width, image.Height, std::make_unique<uint8_t[]>(size)};
    std::copy_n(image.Coverage.get(), size, copy.Coverage.get());
    return copy;
}

// Spreads each pixel onto its neighbours, which get Share/16 each; along one axis.
static void Soften(TGlyphImage& image, int step, int lines, int lineStep, int length, int share) {
    // "before" keeps the old value of a pixel that is already overwritten. With a share of 4, a
    // lone 255 becomes 64, 128, 64. Beyond the ends counts as 0, so without a margin the spread
    // part would be cut off.
    for (int line = 0; line < lines; ++line) {
        uint8_t* pixel = image.Coverage.get() + ptrdiff_t(line) * lineStep;
        int before = 0;
        for (int i = 0; i < length; ++i, pixel += step) {
            const int here = *pixel, after = i + 1 < length ? pixel[step] : 0;
            *pixel = uint8_t((here * (16 - 2 * share) + (before + after) * share + 8) >> 4);
            before = here;
        }
    }
}
static void SoftenRows(TGlyphImage& image, int share) {
    Soften(image, 1, image.Height, image.Width, image.Width, share);
}
static void Blur(TGlyphImage& image) {
    SoftenRows(image, 4);
    Soften(image, image.Width, image.Width, 1, image.Height, 4);
}

// Contrast pushes values away from the pivot: at 1.4, 200 becomes 235 and 50 becomes 25. Zeros are
// left out, or a contrast below 1 would turn the empty background grey.
static void ChangeLevels(TGlyphImage& image, float contrast, float strength) {
    if (contrast == 1 && strength == 1) return;
    constexpr float pivot = 112;
    uint8_t* pixel = image.Coverage.get();
    for (const uint8_t* const end = pixel + ptrdiff_t(image.Width) * image.Height; pixel < end; ++pixel)
        if (*pixel) *pixel = uint8_t(std::clamp(((float(*pixel) - pivot) * contrast + pivot) * strength, 0.0f, 255.0f));
}

void TGlyphSet::Draw(TGlyph& glyph, int phase) {
    auto& picture = glyph.Phases[phase];
    // Set before anything can fail, so that blanks and shapes that can't be painted aren't tried
    // again at each use.
    picture.Drawn = true;
    FT_Outline* const outline = glyph.HasInk() ? LoadOutline(glyph) : nullptr;
    if (!outline) return;
    FT_Outline_Translate(outline, phase * 64 / GlyphPhases, 0);
    // These comparisons rely on the order of TQFFilter. Each Blur reaches one pixel further, so
    // the three of a glow need a margin of 3.
    const int margin = Look.Filter >= QFF_Glow                                       ? 3
                       : Look.Filter >= QFF_Smoother && Look.Filter != QFF_Greyscale ? 2
                                                                                     : 0;
    TGlyphImage image = Paint(glyph.File->Face->glyph->library, *outline, margin);
    if (!image.Coverage) return;

    TGlyphImage& under = picture.Under;
    switch (Look.Filter) {
        case QFF_Smoother:
            SoftenRows(image, 1);
            break;
        case QFF_Blur:
            Blur(image);
            break;
        case QFF_LightShadow:
        case QFF_StrongShadow:
            // Copied before the levels of the letter change, so Sharpness has no effect on a
            // shadow or glow.
            under = Copy(image);
            Blur(under);
            ChangeLevels(under, 1, Look.Filter == QFF_StrongShadow ? 1.5f : 0.75f);
            // One pixel down, so that the shadow shows below the letter.
            ++under.Top;
            break;
        case QFF_Glow:
        case QFF_OutGlow:
            under = Copy(image);
            for (int i = 0; i < 3; ++i) Blur(under);
            break;
        default:
            break;
    }
    ChangeLevels(image, std::max(Look.Sharpness, 0.0f) * (Look.Filter == QFF_Sharper ? 1.4f : 1), 1);
    if (Look.Filter != QFF_OutGlow) picture.Image = std::move(image);
    for (const TGlyphImage* made : {&picture.Image, &picture.Under})
        if (made->Coverage) Bytes += int64_t(made->Width) * made->Height;
}
