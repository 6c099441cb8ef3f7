// The part of Glintory_x64.dll that draws text.
//
// A font object is one font file in one size and look. Objects are shared by all who ask for the same, and keep the
// pictures of the characters that they have drawn. All of it may be called from any thread.
//
// Font files are TrueType or OpenType, whatever their extension. One that isn't at its path is looked for by its name
// in "Artwork\Fonts" beside this library, then replaced by the nearest one from there. Symbol fonts (.cvfont) are such
// files too, in which plain letters are the symbols: an em of 1024 units whose box, ascender 832 and descender -192, is
// what gets centred. Symbols of height 16 lie on a grid of 64 units to the pixel and come out sharp when their edges
// do. Mouse pointers have their hot spot at the origin of the character.
#pragma once
#include <cstddef>
#include <cstdint>

enum TQFFilter : uint16_t {
    QFF_None,
    QFF_Default,
    QFF_Sharper,
    QFF_Smoother,
    QFF_Greyscale,
    QFF_Blur,
    QFF_LightShadow,
    QFF_StrongShadow,
    QFF_Glow,
    QFF_OutGlow  // the glow alone
};

enum TQFHinting : uint16_t {
    QFH_None,
    QFH_Default,
    QFH_Light,
    QFH_Internal,  // the shapes stay as they are, but begin on whole pixels
    QFH_LCD
};

// ---- Flags of a text, one of each group
constexpr int32_t QFT_Left = 0, QFT_Right = 1, QFT_Center = 2, QFT_AlignMask = 3;
constexpr int32_t QFT_Top = 0;
constexpr int32_t QFT_Baseline = 0x08;  // the first line stands on the rectangle's top
constexpr int32_t QFT_Bottom = 0x10;
constexpr int32_t QFT_VCenter = 0x18;
constexpr int32_t QFT_VCenterCapitals = 0x20;  // by the height of capital letters
constexpr int32_t QFT_VCenterGlyphs = 0x28;    // by what is really drawn
constexpr int32_t QFT_LayoutMask = 0x38;
constexpr int32_t QFT_EndEllipsis = 0x40, QFT_StartEllipsis = 0xC0, QFT_MiddleEllipsis = 0x100;  // when it is too wide
constexpr int32_t QFT_EllipsisMask = 0x1C0;
constexpr int32_t QFT_CharWrap = 0x400, QFT_WordWrap = 0x800;
constexpr int32_t QFT_FillWidth = 0x2000;   // lines that were shortened or wrapped are spread to end at the edge,
constexpr int32_t QFT_FillBlanks = 0x4000;  // with this by wider blanks

// ---- and those that go with any
constexpr int32_t QFT_ShowAmpersand = 0x8000;  // else "&" underlines the next character, and "&&" stands for "&"
constexpr int32_t QFT_Halo = 0x20000;          // what lies under a text: grown all around, in a single colour
constexpr int32_t QFT_Clip = 0x40000;          // to the rectangle; the bitmap does it
constexpr int32_t QFT_NoDraw = 0x80000;
constexpr int32_t QFT_MeasureLines = 0x100000;  // the rectangle becomes the text's: the height of its lines,
constexpr int32_t QFT_MeasureInk = 0x200000;    // or what is really drawn; both: what holds the two
constexpr int32_t QFT_MeasureMask = 0x300000;
constexpr int32_t QFT_KeepInside = 0x2000000;  // letters that reach over the edge are moved inside
constexpr int32_t QFT_Editing = 0x4000000;     // blanks at the end of a line count
constexpr int32_t QFT_CharPositions = 0x8000000;

// Options of a font.
constexpr uint32_t QFO_Symbols = 0x20;      // characters are pictures: what the font lacks is not taken from others
constexpr uint32_t QFO_WebSymbols = 0x100;  // marks the second of the symbol fonts

#pragma pack(push, 1)
struct TQFFontParams {
    uint32_t Reserved = 0;
    float Height = 16;  // of the em, in pixels
    float Aspect = 1;
    float Weight = 0;        // added to the strokes, in pixels at a height of 11
    float WeightAspect = 0;  // how much of that goes to the height of horizontal strokes
    float Italic = 0;
    float Sharpness = 1;
    TQFFilter Filter = QFF_Default;
    TQFHinting Hinting = QFH_Default;
    uint32_t Options = 0;

    bool operator==(const TQFFontParams&) const = default;
};
static_assert(sizeof(TQFFontParams) == 36);

// Where a character is. One more than there are characters: the last one's LineTop is the bottom of the text.
struct TQFCharPos {
    float Left, Right, LineTop;
};
static_assert(sizeof(TQFCharPos) == 12);

struct TQFRenderParams {
    uint32_t Reserved = 0;
    void* Pixels = nullptr;  // of a 32-bit bitmap whose alpha is multiplied in; the text is clipped to this area
    int32_t Pitch = 0;
    int32_t Width = 0, Height = 0;
    double Left = 0, Top = 0, Right = 0, Bottom = 0;  // relative to the area; with QFT_MeasureMask also the result
    const wchar_t* Text = nullptr;
    uint32_t Color = 0;  // 0xAARRGGBB
    int32_t Alpha = 0;   // 256 and above: opaque
    int32_t Flags = 0;
    double XSpacing = 0, YSpacing = 1;
    double MaxXSpacing = 8;  // the most that a line is spread between two letters
    TQFCharPos* CharPositions = nullptr;
};
static_assert(sizeof(TQFRenderParams) == 108 && offsetof(TQFRenderParams, Text) == 56 &&
              offsetof(TQFRenderParams, CharPositions) == 100);

struct TQFFontMetrics {
    uint32_t Reserved;
    int32_t Ascent;  // from the top of a line to its baseline
    float LineHeight;
    float TextHeight;  // of capital letters
};
#pragma pack(pop)

// The order of the operations never changes.
class IFontCacheFont {
public:
    virtual void Release() = 0;
    virtual void Unused1() = 0;
    virtual void Unused2() = 0;
    virtual int32_t Render(TQFRenderParams* text) = 0;  // the number of lines
    virtual void GetMetrics(TQFFontMetrics* metrics) = 0;

protected:
    ~IFontCacheFont() = default;
};

struct TFontCacheStats {
    int32_t Fonts, Glyphs;
    int64_t GlyphBytes;
};

extern "C" {
// Never null while there is any font at all.
IFontCacheFont* FontCache_AcquireFont(const char* fileName, const TQFFontParams* params);
void FontCache_CleanUp();  // forgets the fonts that nobody holds
void FontCache_GetStats(TFontCacheStats* stats);
}
