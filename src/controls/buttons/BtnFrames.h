#pragma once
// The frames of buttons and of what looks like them: scroll bars, panels, menus.
//
// There are two families. The plain ones are bevels and fills of whole pixels, all derived from one colour. The vector
// ones, from FS_VectorTransparent on, have corners of many shapes, gradients, and an outline that is as strong as the
// face stands out from what lies behind it; they light up gradually.
//
//     TBtnFrameParams frame;
//     frame.Style = FS_Sober;
//     frame.Color = Color();
//     frame.BackColor = GetParentBackColor(this);
//     frame.Corners.fill(BC_Rounded_Medium);
//     frame.BorderEx = {bsxSingle};
//     frame.SetRect({0, 0, Width(), Height()});
//     frame.Metrics = &Metrics();
//     DrawBtnFrame(frame, dib);  // now Left, Top, Right and Bottom are those of the content
#include "graphics/DIB.h"
#include "graphics/QuickDispMetrics.h"

enum TBtnFrameStyle : uint8_t {
    FS_Bitmap,  // only the glyph
    FS_Transparent,
    FS_Gol3D,
    FS_Gol3D2,
    FS_GolFlat,
    FS_GolFlat2,
    FS_GolGradient,
    FS_Raised,
    FS_Engraved,
    FS_Plain,
    FS_FlatBorder,
    FS_Glass,
    FS_Glass2,
    FS_GolFlatOld,
    FS_VectorTransparent,  // the first vector style; no frame either
    FS_Sober,
    FS_SoberCombo,
    FS_SoberDarkBottom,
    FS_SoberFlat,
    FS_SoberLight,
    FS_SoberLightFill,
    FS_SoberGlass,
    FS_SoberPlain,
    FS_Pad,
    FS_TitleBar,
    FS_DigiWheel,
    FS_SoberSunken,
    FS_SoberOutline,
    FS_SoberOutlineColor,
    FS_SoberOutlineTransparent,
    FS_SoberOutlineSwitch,
    FS_SoberOutlineFill,
    FS_SoberPlainFadeIn,
    FS_Channel,
    FS_PanelTab,
    FS_DistinctArrow,
    FS_ColorBtn,
    FS_Pad2Color,
};
constexpr bool IsVectorFrame(TBtnFrameStyle style) {
    return style >= FS_VectorTransparent;
}

enum TBtnCornerStyle : uint8_t {
    BC_Square,
    BC_Rounded_Light,
    BC_Rounded_Medium,
    BC_Rounded_Full,
    BC_Rounded_Full_MoreRoom,  // the content may come closer to the corners
    BC_Rounded_Full_H,
    BC_Rounded_Full_V,
    BC_Rounded_Rel_Light,
    BC_Balloon_Light,
    BC_Balloon_Medium,
    BC_Balloon_Full,
    BC_CRT,
    BC_Pad_Soft,
    BC_Pad_Light,
    BC_Pad_Medium,
    BC_Pad_Full,
    BC_Pad_Cut,
    BC_Bulge_H,
    BC_Bulge_V,
    BC_Drop_H,
    BC_Drop_V,
    BC_Bean,
    BC_Bean_H,
    BC_Bean_V,
    BC_Bean_Alt_H,
    BC_Cushion_Light_H,
    BC_Cushion_Medium_H,
    BC_Drop_In_H,
    BC_Arrow_In_H,
    BC_Arrow_In_V,
    BC_Arrow_Out_H,
    BC_Arrow_Out_V,
    BC_Skew_H,
    BC_Skew_V,
    BC_AltSkew_H,
    BC_AltSkew_V,
    BC_SharpSkew_H,
    BC_SharpSkew_V,
    BC_KeepPath = 255,  // of all corners: the frame follows the path that the renderer has already
};
using TBtnCorners = std::array<TBtnCornerStyle, 4>;  // top left, top right, bottom right, bottom left

// ---- Borders: bits, and names for the usual combinations of them
enum TQuickBorderBit {
    bsxSingle,
    bsxDouble,
    bsxDoubleAlt,
    bsxDoubleOutline,
    bsxRoom,
    bsxOpaque,
    bsxColor,
    bsxMiter,
    bsxBlackFill,
    bsxGradient,
    bsxOldRaised,
    bsxOldFlat,
    bsxOldRounded,
};
using TQuickBorderStyleEx = TSet<TQuickBorderBit>;

enum TQuickBorderStyle : uint8_t {
    bsNone,
    bsUnknown,  // bits that have no name
    bsRaised,
    bsRounded,
    bsBlack,
    bsSingle,
    bsFlatSingle,
    bsOpaqueSingle,
    bsMiterSingle,
    bsOpaqueMiterSingle,
    bsColorSingle,
    bsColorMiterSingle,
    bsRoomSingle,
    bsDouble,
    bsFlatDouble,
    bsOpaqueDouble,
    bsMiterDouble,
    bsColorDouble,
    bsOutlineDouble,
    bsOpaqueDoubleAlt,
};
TQuickBorderStyleEx BorderStyleToEx(TQuickBorderStyle style);
TQuickBorderStyle BorderExToStyle(TQuickBorderStyleEx bits);
int BorderExWidth(TQuickBorderStyleEx bits);  // in lines: 0, 1 or 2
inline int BorderStyleWidth(TQuickBorderStyle style) {
    return BorderExWidth(BorderStyleToEx(style));
}

// Where the caption of a button goes; the glyph takes the other side. With the last four the caption lies beside the
// glyph instead of at the edge.
enum TTextAlign : uint8_t {
    ttaTopLeft,
    ttaTop,
    ttaTopRight,
    ttaRight,
    ttaBottomRight,
    ttaBottom,
    ttaBottomLeft,
    ttaLeft,
    ttaCenter,
    ttaBitmapLeft,
    ttaBitmapRight,
    ttaBitmapTop,
    ttaBitmapBottom,
};

// ---- The plain family. Shades has the base colour, with an amount of 86 for buttons.
void DrawGdiFrame(TBtnFrameStyle style, TDIB& dib, TRect rect, const TShadePair& shades, bool isDown);
void DrawGdiBorder(TQuickBorderStyle style, TDIB& dib, const TRect& rect, const TShadePair& shades);
void DrawGdiBorderCanvas(TQuickBorderStyle style, TCanvas& canvas, const TRect& rect, const TShadePair& shades);

// ---- The vector family
struct TBtnFrameParams {
    TColor Color = 0;
    TColor BackColor = 0;   // behind the frame
    TColor ExtraColor = 0;  // of the pads
    float Light = 0;        // 0..1
    float Left = 0, Top = 0, Right = 0, Bottom = 0;
    TBtnCorners Corners{};
    TBtnFrameStyle Style = FS_Sober;
    TQuickBorderStyleEx BorderEx;
    const TDispMetrics* Metrics = &UnscaledMetrics;

    TRectF Rect() const { return {Left, Top, Right, Bottom}; }
    void SetRect(const TRectF& r) { Left = r.Left, Top = r.Top, Right = r.Right, Bottom = r.Bottom; }
    void SetRect(const TRect& r) { SetRect(TRectF{float(r.Left), float(r.Top), float(r.Right), float(r.Bottom)}); }
};
void DrawBtnFrame(TBtnFrameParams& params, TDIB& dib);  // leaves the content's rectangle in Params
TCornerGeometry GetCornerGeometry(const TBtnFrameParams& params);
void FitCorners(TCornerGeometry& shape);                         // makes them smaller until none reaches into the next
void AddBtnFramePath(const TBtnFrameParams& params, TDIB& dib);  // starts a new path in the bitmap's renderer
void InsetForCorners(TBtnFrameParams& params);
bool HitTestBtnFrame(const TBtnFrameParams& params, TDIB& dib, float x, float y);

// The straight part of the right edge (from top to bottom) or of the bottom edge (from left to right).
enum class TFrameEdge { Right = 1, Bottom = 2 };
struct TEdgeExtent {
    float From, To;
};
TEdgeExtent GetFrameEdgeExtent(const TBtnFrameParams& params, TFrameEdge edge);

// ---- The arrow of drop-down buttons, scroll bars and collapsible panels
enum TDropArrowFlags {
    daOutline = 1,    // only its two sides; Curve is the line's width then
    daVector = 2,     // exactly this size, not whole pixels
    daKeepColor = 4,  // the paint that the renderer has
};
// Its centre is (X, Y), counted from pixel centres. An angle of 0 points right, 3/2 pi down. The base of a filled arrow
// is bent inwards by Curve. Colour: with its alpha.
void DrawDropArrow(TDIB& dib, float x, float y, float size, float widthFactor, float curve, float angle, TColor color,
                   int flags);
