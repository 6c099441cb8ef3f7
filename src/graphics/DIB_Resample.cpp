// Other sizes and shapes, and blurs: the signal library does the work on clipped rectangles.
#include <algorithm>
#include <cmath>
#include <memory>

#include "core/DSP_IPP.h"
#include "graphics/DIB.h"

// The interpolation numbers go to the library unconverted, so they must equal its own. A mismatch
// stops the build here instead of choosing another filter at run time.
static_assert(int(inNearest) == IPPI_INTER_NN && int(inLinear) == IPPI_INTER_LINEAR &&
              int(inCubic) == IPPI_INTER_CUBIC && int(inSuper) == IPPI_INTER_SUPER &&
              int(inLanczos) == IPPI_INTER_LANCZOS && int(inSubpixelEdge) == IPPI_SUBPIXEL_EDGE);

// From drawing coordinates, which count from the origin, to pixels of the image. The library wants
// a width and height where TRect has edges.
static IppiRect Moved(const TRect& r, TPoint origin) {
    return {r.Left + origin.X, r.Top + origin.Y, r.Width(), r.Height()};
}
// Shrinks r in place. After false r may be inside out and is of no use; rectangles that merely
// touch, such as 0 to 10 and 10 to 20, give false.
static bool Intersect(TRect& r, const TRect& with) {
    r = {std::max(r.Left, with.Left), std::max(r.Top, with.Top), std::min(r.Right, with.Right),
         std::min(r.Bottom, with.Bottom)};
    return r.Left < r.Right && r.Top < r.Bottom;
}

void TDIB::ResizeFrom(TDIB& dest, TRect source, TRect destRect, double xFactor, double yFactor, double xShift,
                      double yShift, int interpolation) const {
    const int border = interpolation & (inBorderZero | inBorderReplicate);
    // The border is made real: a copy with 3 more pixels on each side is resized instead. The
    // flags are taken out for the inner call, so it doesn't come back here.
    if (border) {
        constexpr int width = 3;
        TDIB padded(source.Width() + 2 * width, source.Height() + 2 * width, FBitCount);
        CopyWithBorder(padded, width, width, source, {width, width, width, width}, border == inBorderReplicate);
        // The shift moves the added margin out of destRect. At factor 2 it is -6, and the first
        // true pixel, at 3 in the copy, lands on 3 * 2 - 6 = 0.
        return padded.ResizeFrom(dest, padded.GetBoundsRect(), destRect, xFactor, yFactor, xShift - width * xFactor,
                                 yShift - width * yFactor, interpolation & ~border);
    }
    // The filters work on whole bytes as channels, which leaves 8, 24 and 32 bits; 16 bits pack
    // their colours across bytes.
    if (FBitCount != dest.FBitCount || (FBitCount != 8 && FBitCount < 24)) return;
    // The shifts count from the rectangles' edges as given, the library from the images'.
    xShift += destRect.Left + dest.FOriginX - (source.Left + FOriginX) * xFactor;
    // With both origins at 0, a source top of 10, a factor of 2 and a destination top of 5 the
    // shift is 5 - 20 = -15, and row 10 lands on 20 - 15 = 5.
    yShift += destRect.Top + dest.FOriginY - (source.Top + FOriginY) * yFactor;
    // Clipping must follow the shifts: it moves the rectangles' edges, and shifts taken from the
    // clipped ones would slide the picture. BeginWrite comes last, so that nothing is prepared for
    // writing when nothing is visible.
    if (!Intersect(source, DrawingBounds()) || !dest.ClipRect(destRect) || !dest.BeginWrite()) return;
    const IppiRect from = Moved(source, GetOrigin()), to = Moved(destRect, dest.GetOrigin());
    int size = 0;
    if (ippiResizeGetBufSize(from, to, FBytesPerPixel, interpolation, &size) != ippStsNoErr) return;
    const auto buffer = std::make_unique_for_overwrite<Ipp8u[]>(size_t(size));
    const auto resize = FBytesPerPixel == 4   ? ippiResizeSqrPixel_8u_C4R
                        : FBytesPerPixel == 3 ? ippiResizeSqrPixel_8u_C3R
                                              : ippiResizeSqrPixel_8u_C1R;
    resize(FirstPixel(), {FWidth, FHeight}, int(FPitch), from, dest.FirstPixel(), int(dest.FPitch), to, xFactor,
           yFactor, xShift, yShift, interpolation, buffer.get());
}

// Flag 1 takes the nearest pixel, 2 keeps Lanczos even when shrinking, 4 keeps the factors exactly
// as given; the border flags pass through to ResizeFrom. The negated test also turns away factors
// that are not numbers.
void TDIB::Rescale(double sx, double sy, int flags) {
    if (GetEmpty() || !(sx > 0 && sy > 0)) return;
    const bool nearest = flags & 1;
    // Taking the nearest pixel makes no new colours, so 8 bits with their table can stay. Filters
    // mix colours, which palette indexes don't allow.
    if (FBitCount < (nearest ? 8 : 24) || FBitCount == 16) SetBitCount(24);
    int interpolation = nearest ? inNearest : std::min(sx, sy) < 1 && !(flags & 2) ? inSuper : inLanczos;
    interpolation |= flags & (inBorderZero | inBorderReplicate);

    const int frames = std::max(GetGlyphCount(), 1);
    // Clamped before the conversion to int, so a size is at least 1 and can't overflow.
    const auto scaled = [](double size, double factor) {
        return int(std::clamp(std::nearbyint(size * factor), 1., 1e6));
    };
    // One frame is rounded and then multiplied, so that all frames stay equally wide in whole
    // pixels. Four frames of 25 at 1.5 become 38 each, 152 together, not 150.
    const int frameWidth = scaled(frames > 1 ? double(GetGlyphRect(0).Width()) : FWidth, sx);
    const int width = frameWidth * frames, height = scaled(FHeight, sy);
    TDIB next;
    next.SetImage(NewImage(width, height, IsMemoryImage()));
    // The factors now follow the rounded size, and the picture fills it to the edge: in that
    // example sx becomes 152 / 100 = 1.52.
    if (!(flags & 4)) {
        sx = double(width) / FWidth;
        sy = double(height) / FHeight;
    }
    const TPoint origin = GetOrigin();
    // Glyph rectangles count from the image's left edge, while ResizeFrom adds the origin to what
    // it gets; it is taken off here first.
    const auto inDrawing = [&](TRect r) {
        return TRect{r.Left - origin.X, r.Top - origin.Y, r.Right - origin.X, r.Bottom - origin.Y};
    };
    // A filter reads neighbouring pixels and would mix the edge of one frame into the next, so
    // each frame is resized alone. The nearest pixel has no such neighbours, and one call does for
    // the whole strip.
    if (frames < 2 || nearest)
        ResizeFrom(next, DrawingBounds(), next.GetBoundsRect(), sx, sy, 0, 0, interpolation);
    else
        for (int i = 0; i < frames; ++i)
            ResizeFrom(next, inDrawing(GetGlyphRect(i)), {i * frameWidth, 0, (i + 1) * frameWidth, height}, sx, sy, 0,
                       0, interpolation | inSubpixelEdge);
    // Until here the old image was the source of every resize; it can be replaced only now.
    SetImage(std::move(next.FImage));
    // A strip that stores the width of a frame must learn the new one, or it would count its
    // frames wrongly.
    FrameWidthChanged(frameWidth);
    Changed();
}

// ---- Warps
template <class Warp>
void TDIB::WarpFrom(Warp warp, TDIB& dest, TRect source, TRect destClip, const TQuad& from, const TQuad& to,
                    int interpolation) const {
    // Both library functions passed in are the ones for four channels.
    if (FBitCount != 32 || dest.FBitCount != 32) return;
    // Clipping limits which pixels are read and written. The mapping comes from the two quads,
    // which stay whole, so it doesn't shift the picture.
    if (!Intersect(source, DrawingBounds()) || !dest.ClipRect(destClip) || !dest.BeginWrite()) return;
    const auto inPixels = [](TQuad quad, TPoint origin) {
        for (TPointD& p : quad) p = {p.X + origin.X, p.Y + origin.Y};
        return quad;
    };
    const TQuad a = inPixels(from, GetOrigin()), b = inPixels(to, dest.GetOrigin());
    // The casts below read a quad as four pairs of doubles, which holds only without padding.
    static_assert(sizeof(TQuad) == sizeof(double[4][2]));
    warp(FirstPixel(), {FWidth, FHeight}, int(FPitch), Moved(source, GetOrigin()),
         reinterpret_cast<const double(*)[2]>(&a), dest.FirstPixel(), int(dest.FPitch),
         Moved(destClip, dest.GetOrigin()), reinterpret_cast<const double(*)[2]>(&b), interpolation);
}

void TDIB::WarpAffineFrom(TDIB& dest, const TRect& source, const TRect& destClip, const TQuad& from, const TQuad& to,
                          int interpolation) const {
    WarpFrom(ippiWarpAffineQuad_8u_C4R, dest, source, destClip, from, to, interpolation);
}
void TDIB::WarpPerspectiveFrom(TDIB& dest, const TRect& source, const TRect& destClip, const TQuad& from,
                               const TQuad& to, int interpolation) const {
    WarpFrom(ippiWarpPerspectiveQuad_8u_C4R, dest, source, destClip, from, to, interpolation);
}

// ---- Blurs
static void FilterBox(const uint8_t* from, int64_t fromPitch, uint8_t* to, int64_t toPitch, IppiSize size,
                      IppiSize mask, int bytesPerPixel, IppiBorderType border) {
    // If the library refuses the sizes, the destination stays as it was.
    int bufferSize = 0;
    if (ippiFilterBoxBorderGetBufferSize(size, mask, ipp8u, bytesPerPixel, &bufferSize) != ippStsNoErr) return;
    const auto buffer = std::make_unique_for_overwrite<Ipp8u[]>(size_t(bufferSize));
    // The colour outside the picture for ippBorderConst: all channels zero. The other border kinds
    // don't use it.
    constexpr Ipp8u nothing[4] = {};
    const auto filter = bytesPerPixel == 3 ? ippiFilterBoxBorder_8u_C3R : ippiFilterBoxBorder_8u_C4R;
    filter(from, int(fromPitch), to, int(toPitch), size, mask, border, nothing, buffer.get());
}

// Blurs in place, and only where the whole mask fits into the rectangle. A width of 10 with a mask
// of 3 gives 8 results; anchor 1 puts them in columns 1 to 8, and columns 0 and 9 keep their
// pixels.
void TDIB::BoxBlur(TRect rect, int maskWidth, int maskHeight, int anchorX, int anchorY) {
    if (FBitCount < 24 || !Intersect(rect, DrawingBounds())) return;
    const IppiSize size = {rect.Width() - maskWidth + 1, rect.Height() - maskHeight + 1};
    const auto within = [](int anchor, int mask) { return anchor >= 0 && anchor < mask; };
    // An anchor inside the mask also keeps the results inside the rectangle, as the last one lies
    // at Right - mask + anchor.
    if (size.width < 1 || size.height < 1 || !within(anchorX, maskWidth) || !within(anchorY, maskHeight)) return;
    if (!BeginWrite()) return;
    // The filter reads around the middle of its mask.
    FilterBox(At(rect.Left + (maskWidth - 1) / 2, rect.Top + (maskHeight - 1) / 2), FPitch,
              At(rect.Left + anchorX, rect.Top + anchorY), FPitch, size, {maskWidth, maskHeight}, FBytesPerPixel,
              ippBorderInMem);
}

void TDIB::BoxBlurFrom(const TDIB& source, int sourceX, int sourceY, TRect rect, int maskWidth, int maskHeight,
                       TBorderKind border) {
    if (FBitCount != 32 || source.FBitCount != 32) return;
    int x = rect.Left, y = rect.Top;
    TRect from = {sourceX, sourceY, sourceX + rect.Width(), sourceY + rect.Height()};
    // Moves x, y and from together when either bitmap cuts something off, so that source and
    // destination still match.
    if (!source.ClipCopyRect(*this, x, y, from) || !BeginWrite()) return;
    FilterBox(source.At(from.Left, from.Top), source.FPitch, At(x, y), FPitch, {from.Width(), from.Height()},
              {maskWidth, maskHeight}, 4, border == TBorderKind::Constant ? ippBorderConst : ippBorderRepl);
}
