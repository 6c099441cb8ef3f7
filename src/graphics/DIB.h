#pragma once
// The bitmap that everything on screen is painted into.
//
// A TDIB has pixels (graphics/DIBImage.h), a drawing origin and a clip rectangle. Drawing coordinates count from the
// origin; every operation draws only inside the clip rectangle, which always lies inside the bitmap, and reads only
// inside its source. Operations combine with what is there by the pixel mode. On a depth that an operation doesn't
// support it does nothing.
//
// An Alpha goes from 0 (nothing) to 256 (opaque), or to 1.0 where it is a float. Pixels with alpha hold premultiplied
// colours.
//
// Assign lets two bitmaps share their pixels until one of them is written to. One thread uses a TDIB at a time.
#include <memory>
#include <string_view>

#include "graphics/ColorFloats.h"
#include "graphics/DIBImage.h"
#include "graphics/PixelRows.h"
#include "vcl/Graphics.h"

class IAggRenderer;
class TQuickFont;

enum class TPixelMode : uint8_t { Normal, Add, Subtract, Channel };  // Channel: only one of the colour channels

// How ResizeFrom and the warps find the colour between pixels. The flags are added to one of the first five.
enum TInterpolation {
    inNearest = 1,
    inLinear = 2,
    inCubic = 4,
    inSuper = 8,  // the average of all pixels that a new one covers: only for making smaller
    inLanczos = 16,
    inBorderZero = 0x10000,       // the source continues as transparent black beyond its rectangle
    inBorderReplicate = 0x20000,  // the source continues with its edge pixels
    inSubpixelEdge = 0x40000000,  // smooth edges where the picture ends between two pixels
};

enum class TAlphaOp { Over, In, Out, Atop, Xor, Plus };
enum class TBorderKind { Constant, Replicate };  // what a filter reads beyond its source: zeros, or the edge pixels

// A rectangle path whose corners differ: top left, top right, bottom right, bottom left.
struct TCornerGeometry {
    float Left, Top, Right, Bottom;
    float RadiusX[4], RadiusY[4], Factor[4];
    uint8_t Kind[4];  // 0 straight, 1 an ellipse, 2 to 13 ornamental
};

// Alpha for a coverage of 0 to 256, as 256 * (coverage / 256)^p with p = 1, 5/6, 2/3 and 1/2.
extern const std::array<std::array<int, 257>, 4> SoftAlphaCurves;

class TDIB : public TObject {
public:
    TDIB();                                                                // empty
    TDIB(int width, int height, int bitCount, bool memoryImage = true);    // sizes below 1 count as 1
    TDIB(const TDIB& source, bool copyPixels);                             // of the same size and kind
    TDIB(void* bits, int width, int height, int64_t pitch, int bitCount);  // on memory that the caller keeps
    ~TDIB() override;

    // ---- Contents as a whole
    virtual void Assign(const TDIB* source);  // null empties it
    void Clear();
    virtual void Changed();  // calls OnChange
    TNotifyEvent OnChange;

    bool GetEmpty() const { return FWidth == 0; }
    int GetWidth() const { return FWidth; }
    int GetHeight() const { return FHeight; }
    int GetBitCount() const { return FBitCount; }
    int64_t GetPitch() const { return FPitch; }
    TRect GetBoundsRect() const { return {0, 0, FWidth, FHeight}; }
    bool IsMemoryImage() const { return !FImage || FImage->MemoryImage; }
    TDIBPixelFormat GetPixelFormat() const;
    const TColorTable& GetColorTable() const;
    int GetDPI() const { return FDPI; }                     // pixels per inch that the contents were made for
    void StoreDPI(int dpi) { FDPI = dpi < 96 ? 96 : dpi; }  // without rescaling

    // ---- Size, depth and colour table. All keep the old contents when they raise.
    void SetSize(int width, int height, int bitCount);  // new, undefined pixels, unless nothing differs
    void SetSizeKeep(int width, int height);            // contents stay at the top left
    void SetWidth(int width);
    void SetHeight(int height);
    void SetBitCount(int bitCount);  // converts the pixels
    void SetColorTable(const TColorTable& colors);
    void SetPalette(HPALETTE palette);  // takes the palette over
    HPALETTE GetPalette() const;
    void SetDPI(int dpi, int flags = 0);  // rescales the contents; flags as for Rescale
    // Adds a margin on each side, or cuts it off where negative. Mode 0 fills it with Color, 1 repeats the edge pixels.
    void Expand(int left, int top, int right, int bottom, int mode, TPixel color);
    void TrimEmptyBorders();  // 32 bits: cuts off rows and columns of zeros at the edges
    int TrimLeft() const { return FTrimLeft; }
    int TrimTop() const { return FTrimTop; }

    // ---- GDI
    void SetMemoryImage(bool value);
    void EnsureDIBSection() { SetMemoryImage(false); }
    void EnsureMemoryImage() { SetMemoryImage(true); }
    HDC GetDC();           // turns a memory image into a DIB section
    TCanvas* GetCanvas();  // on that device context; lives as long as the bitmap
    void DrawToDC(HDC dc, int x, int y, TRect source) const;
    void DrawTo(HDC dc, const TRect& rect) const;  // the top left part, as large as the rectangle

    // ---- Pixels. GetBits and GetScanLine are for writing: they part the bitmap from others that share its pixels.
    uint8_t* GetBits();           // the drawing origin's pixel
    uint8_t* GetScanLine(int y);  // the row's pixel at the drawing origin's column. y: drawing coordinates
    const uint8_t* ReadRow(int y) const { return FBits + y * FPitch; }
    TColor GetPixel(int x, int y) const;  // counted from the top left pixel; 0x1FFFFFFF outside
    void PutPixel(int x, int y, TPixel color);
    // One pixel by the pixel mode; nothing outside the clip rectangle. Alpha 0 to 256.
    void SetPixelProc(int x, int y, TPixel color) { PutPixel(x, y, color); }
    void BlendPixelProc(int x, int y, TPixel color, int alpha);
    // The same for a whole row or column of pixels, one alpha each: what the shapes are drawn with.
    void BlendRow(int x, int y, const int* alphas, int count, TPixel color);
    void BlendColumn(int x, int y, const int* alphas, int count, TPixel color);

    // ---- Clip rectangle and origin. Flags bit 0: the vector renderer follows.
    const TRect& GetClipRect() const { return FClipRect; }
    void SetClip(const TRect& rect, int flags = 3);  // cut to the bitmap
    void SetClipRect(const TRect& rect, int flags = 3) { SetClip(rect, flags); }
    bool IntersectClip(const TRect& rect, const TRect& with, int flags = 3);  // False when nothing is left
    bool IntersectClipRect(const TRect& rect, int flags = 3) { return IntersectClip(rect, FClipRect, flags); }
    void ResetClipRect();  // the whole bitmap
    bool IsClipEmpty() const;
    bool ClipRect(TRect& rect) const;  // cuts the rectangle; False when nothing is left
    bool IntersectsClipRect(const TRect& rect) const;
    bool RectCoversClip(const TRect& rect) const;
    // Cuts a copy of Source to (X, Y) of Target down to what both have. False when nothing is left.
    bool ClipCopyRect(const TDIB& target, int& x, int& y, TRect& source) const;
    void MoveOrigin(int dx, int dy, int flags = 3);
    TPoint GetOrigin() const { return {FOriginX, FOriginY}; }

    // ---- Drawing state
    void SetPixelMode(TPixelMode mode, int channel = 0);  // channel: 0 blue, 1 green, 2 red
    TPixelMode GetPixelMode() const { return FPixelMode; }
    void SetDitherOrigin(int x, int y);
    void ResetDitherOrigin() { SetDitherOrigin(0, 0); }
    // When set, a PNG file's pixels are premultiplied as they are loaded, and AlphaComposeTo takes pixels that aren't.
    bool FStraightAlpha = true;
    int FNoise = 0;  // how strongly NoiseCircle is perturbed

    // ---- Fills
    void FillRect(TRect rect, TPixel color, int alpha = 256);
    void FillRectF(const TRectF& rect, TPixel color, int alpha, int curve = 0);  // curve: a row of SoftAlphaCurves
    void FrameRect(const TRect& rect, TPixel color, int alpha, int thickness);
    void FillFramedRect(const TRect& rect, TPixel frame, TPixel fill, int alpha, int thickness);
    void Fill3DFrame(const TRect& rect, TPixel topLeft, TPixel bottomRight, int alpha);
    void FillOutsideRect(const TRect& rect, TPixel color, int alpha);
    void FillDitheredRect(TRect rect, const TColorFloats& color, int alpha);  // one row; channels of 0..255
    // Vertical. Flags bit 0: both colours lie just outside the rectangle; 1: quadratic; 2: keep the dither origin.
    void GradientFillRect(const TRect& rect, TPixel top, TPixel bottom, int alpha, int flags = 0);
    void FillCornerGradient(TRect rect, TPixel a, TPixel b, TPixel c, int kind);  // a fine pattern of these colours

    // ---- Changes to what is there
    void MakeOpaque(TRect rect);
    void MultiplyRect(TRect rect, float factor);
    void AddBrightness(TRect rect, int delta);
    void AdjustColor(TRect rect, TPixel a, TPixel b);  // adds a - b
    void Premultiply(TRect rect);
    void Unpremultiply(TRect rect);
    void BoxBlur(TRect rect, int maskWidth, int maskHeight, int anchorX, int anchorY);

    // ---- Onto another bitmap, at (X, Y) there
    void CopyTo(TDIB& dest, int x, int y, TRect source) const;
    void CopyToBounds(TDIB& dest, int x, int y, int left, int top, int width, int height) const;
    void CopyBytesTo(TDIB& dest, int x, int y, TRect source) const;  // equal depths only
    void CopyWithBorder(TDIB& dest, int x, int y, TRect source, const TRect& border, bool replicate) const;
    // By each pixel's own alpha; 32 bits. An alpha of 1 to 255 fades it; a negative one is used instead of the pixels'.
    void BlendTo(TDIB& dest, int x, int y, TRect source, int alpha = 256) const;
    void AlphaCopyTo(TDIB& dest, int x, int y, TRect source, int alpha) const;  // by one alpha for all
    void AlphaBlendToDC(HDC dc, int x, int y, TRect source, int alpha);
    void AlphaComposeTo(const TDIB& second, int x2, int y2, TDIB& dest, int x, int y, TRect source, TAlphaOp op,
                        int alpha1, int alpha2) const;  // alphas: 0..255
    void AlphaComposeOnto(TDIB& dest, int x, int y, TRect source, TAlphaOp op, int alpha) const;
    void BoxBlurFrom(const TDIB& source, int sourceX, int sourceY, TRect rect, int maskWidth, int maskHeight,
                     TBorderKind border);

    // ---- Other sizes and shapes. Interpolation: TInterpolation.
    // Source pixel x goes to x * XFactor + XShift, counted from the left edges of the two rectangles.
    void ResizeFrom(TDIB& dest, TRect source, TRect destRect, double xFactor, double yFactor, double xShift,
                    double yShift, int interpolation) const;
    // The whole bitmap, frame by frame when it is a strip. Flags bit 0: nearest pixels; 1: never average; 2: exactly
    // these factors though the size gets rounded; the border bits of TInterpolation.
    void Rescale(double sx, double sy, int flags = 0);
    void WarpAffineFrom(TDIB& dest, const TRect& source, const TRect& destClip, const TQuad& from, const TQuad& to,
                        int interpolation) const;
    void WarpPerspectiveFrom(TDIB& dest, const TRect& source, const TRect& destClip, const TQuad& from, const TQuad& to,
                             int interpolation) const;

    // ---- Lines and round shapes. Coordinates count from pixel centres.
    void DrawLineAA(float x1, float y1, float x2, float y2, int mode, TPixel color);  // mode 2: three pixels wide
    // With round ends. Trims: bits 8-15 and 24-31 shorten the start and the end by that many 255ths of the half width.
    void DrawLineF(float x1, float y1, float x2, float y2, float halfWidth, TPixel color, uint32_t trims, float alpha);
    void DrawLineFSubpixel(float x1, float y1, float x2, float y2, float halfWidth, TPixel color, uint32_t trims,
                           float alpha);
    void FillCircle(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha);
    void FillCircleSubpixel(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha);
    void GlowCircle(float cx, float cy, float coreRadius, float radius, TPixel color, float alpha, float glow);
    void NoiseCircle(float cx, float cy, float radius, float aspect, TPixel color, float alpha, float glow);
    void FillArc(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha, bool steep);
    void FillShapeFromMask(const TDIB& mask, int x, int y, float cx, float cy, float angleFrom, float angleTo,
                           TPixel color, float alpha);
    void DrawShape(float cx, float cy, float innerRadius, float radius, TPixel color, float alpha, float frequency,
                   int flags, float angleOffset, float ringRate, float ringDepth, float contrast);
    // The four flags say which corners are round.
    void FillRoundRect(const TRect& rect, int radius, TPixel color, int alpha, bool topLeft, bool topRight,
                       bool bottomLeft, bool bottomRight);
    void FrameRoundRect(const TRect& rect, int radius, int thickness, TPixel color, int alpha, bool topLeft,
                        bool topRight, bool bottomLeft, bool bottomRight);
    void GradientRoundRect(const TRect& rect, int radius, TPixel top, TPixel bottom, int alpha, bool topLeft,
                           bool topRight, bool bottomLeft, bool bottomRight);

    // ---- Text. Flags: those of TQuickFont. A measuring call returns the text's bounds in Rect.
    void DrawTextF(TQuickFont& font, std::wstring_view text, TRectD& rect, int flags, TPixel color, int alpha);
    void DrawText(TQuickFont& font, std::wstring_view text, TRect& rect, int flags, TPixel color, int alpha);
    // Takes the size that the text and its halo need.
    void RenderGlowText(TQuickFont& font, std::wstring_view text, TRect& rect, int flags, TPixel textColor,
                        TPixel haloColor, int alpha, float amount);

    // ---- The vector renderer, made on first use. Its colours are TColors with alpha.
    IAggRenderer* GetRenderer();
    void CreateRenderer();
    void AttachRenderer();  // to the present pixels
    void FreeRenderer();
    void TranslateRenderer();  // its transform := the drawing origin
    void RendererScaleAt(float x, float y, float sx, float sy, float dx, float dy);
    void RendererRotateAt(float x, float y, float angle, float dx, float dy);
    // Gradients for the line (kind 0) or the fill (kind 1).
    void SetRendererGradient(TColor color1, TColor color2, float curve, int flags, int kind);
    void SetRendererGradient3(TColor color1, TColor color2, TColor color3, int split, float curve1, float curve2,
                              int flags, int kind);
    void SetRendererShadeGradient(TColor color, float from, float to, float curve, int flags, int kind);
    void SetRendererGradientTail(TColor color, float from, float to, int split, float curve, int kind);
    void DrawRendererCircle(double cx, double cy, double radius, double width);
    void AddRoundRectPath(const TCornerGeometry& shape);

    // ---- Files, by the name's extension, and streams. A failed load raises and keeps the old picture.
    void LoadFromFile(const String& fileName);
    void SaveToFile(const String& fileName);
    void LoadFromStream(TStream& stream);  // BMP
    void SaveToStream(TStream& stream);
    void ReadData(TStream& stream, int64_t pixelOffset = 0);  // BMP without its file header
    void WriteData(TStream& stream);
    void LoadFromPNGFile(const String& fileName);
    void LoadFromPNGStream(TStream& stream);
    void SaveToPNGFile(const String& fileName, int options = 0);  // bit 0: uncompressed
    void SaveToPNGStream(TStream& stream, int options = 0);
    void LoadFromTGAFile(const String& fileName);
    void SaveToClipboardFormat(uint16_t& format, void*& data);  // Data: a global memory block for the clipboard
    void LoadFromClipboardFormat(uint16_t format, void* data);

    // ---- Strips of frames: a plain bitmap is its only frame
    virtual int GetGlyphCount() const { return 1; }
    virtual TRect GetGlyphRect(int) const { return GetBoundsRect(); }

protected:
    virtual void FrameWidthChanged(int) {}  // Rescale gave the frames this width

    // Installs pixels (null: none). The canvas and the renderer follow. The clip rectangle becomes the whole bitmap,
    // unless the picture is still the same and only its store another.
    using TImage = std::shared_ptr<TDIBSharedImage>;
    void SetImage(TImage image, bool samePicture = false);
    TImage NewImage(int width, int height, bool memoryImage) const;  // of the same depth and colours
    TImage CopyOfImage(bool memoryImage) const;

private:
    friend void RotateCopyDIBRect(const TDIB& source, const TRect& rect, TDIB& target, int x, int y);
    bool BeginWrite();  // before any change: parts the pixels from other bitmaps. False when nothing can be drawn
    void UpdateBits();
    void FlushGDI() const;        // GDI draws into a DIB section when it likes
    TRect DrawingBounds() const;  // the whole bitmap in drawing coordinates
    void SyncRendererClip();      // its clip box := the clip rectangle
    void ConvertBitCount(int bitCount);
    int GetIndex(int x, int y) const;  // of pixels that have less than a byte
    void PutIndex(int x, int y, int index);
    void ReplicateEdges(const TRect& inner, const TRect& outer);
    template <class Draw>
    void ForRows(TRect rect, Draw draw);
    template <class Warp>
    void WarpFrom(Warp warp, TDIB& dest, TRect source, TRect destClip, const TQuad& from, const TQuad& to,
                  int interpolation) const;
    void AddToRect(const TRect& rect, TPixel color);
    void SubtractFromRect(const TRect& rect, TPixel color);
    TPixel ChangingChannels() const;  // 255 in the bytes that a normal blend changes
    TPattern Dither(const TColorFloats& color, int x, int y, int alpha) const;
    void DrawPatternRow(const TRect& clipped, int y, const TPattern& pattern, int alpha);
    uint8_t* FirstPixel() const { return At(-FOriginX, -FOriginY); }  // the top left one
    uint8_t* At(int x, int y) const { return FBits + y * FPitch + int64_t(x) * FBytesPerPixel; }

    TImage FImage;
    uint8_t* FBits = nullptr;        // the pixel at the drawing origin
    uint8_t* FMemoryBits = nullptr;  // the caller's memory, when it is drawn on
    IAggRenderer* FRenderer = nullptr;
    std::unique_ptr<TCanvas> FDIBCanvas;
    int FWidth = 0, FHeight = 0, FBitCount = 0, FBytesPerPixel = 0;
    int64_t FPitch = 0;
    int FOriginX = 0, FOriginY = 0;
    TRect FClipRect;
    int FDPI = 96;
    bool FExposed = false;  // a device context or renderer is out that writes to the pixels unasked
    TPixelMode FPixelMode = TPixelMode::Normal;
    uint8_t FModeChannel = 0, FDitherX = 0, FDitherY = 0;
    int FTrimLeft = 0, FTrimTop = 0;
};

// A quarter turn clockwise, 32 bits: the rectangle's top left pixel goes to the top right of the area at (X, Y).
void RotateCopyDIBRect(const TDIB& source, const TRect& rect, TDIB& target, int x, int y);
void DIBScaleRect32(TDIB& dib, const TRect& rect, int factor);  // all channels of 32-bit pixels * factor / 256
