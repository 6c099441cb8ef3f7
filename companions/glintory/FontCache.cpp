#include "glintory/FontCache.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "glintory/TextPainter.h"

static constexpr size_t IdleFonts = 48;              // how many that nobody holds are kept for the next who asks
static constexpr int64_t IdleImageBytes = 16 << 20;  // and the most that their pictures may take

class TFontObject;

// One lock for everything: the font files are shared, and texts are short.
struct TFontCache {
    std::mutex Lock;
    TFontFiles Files;
    std::vector<std::unique_ptr<TFontObject>> Fonts;  // the most recently acquired last
    TTextLayout Layout;                               // of the text that is being drawn

    void Trim(size_t fonts, int64_t bytes);
};
static TFontCache Cache;

class TFontObject final : public IFontCacheFont {
public:
    TFontObject(TFontFile* file, const TQFFontParams& look) : Glyphs(Cache.Files, file, look) {}

    void Release() override {
        const std::lock_guard lock(Cache.Lock);
        if (--Users == 0) Cache.Trim(IdleFonts, IdleImageBytes);
    }
    void Unused1() override {}
    void Unused2() override {}

    int32_t Render(TQFRenderParams* text) override {
        if (!text || !text->Text) return 0;
        const std::lock_guard lock(Cache.Lock);
        try {
            TTextLayout& layout = Cache.Layout;
            layout.Arrange(Glyphs, *text);
            if (!(text->Flags & QFT_NoDraw)) PaintText(Glyphs, layout, *text);
            if (text->Flags & QFT_CharPositions && text->CharPositions)
                layout.GetCharPositions(Glyphs, text->CharPositions);
            if (text->Flags & QFT_MeasureMask) layout.GetBounds(Glyphs, *text);
            return int32_t(layout.Lines.size());
        } catch (const std::exception&) {  // out of memory: the text stays away
            return 0;
        }
    }

    void GetMetrics(TQFFontMetrics* metrics) override {
        *metrics = {0, Glyphs.Ascent, Glyphs.LineHeight, Glyphs.TextHeight};
    }

    TGlyphSet Glyphs;
    int Users = 0;
};

void TFontCache::Trim(size_t fonts, int64_t bytes) {
    size_t kept = 0;
    int64_t size = 0;
    for (size_t i = Fonts.size(); i-- > 0;) {
        if (Fonts[i]->Users > 0) continue;
        size += Fonts[i]->Glyphs.ImageBytes();
        if (++kept > fonts || size > bytes) Fonts.erase(Fonts.begin() + ptrdiff_t(i));
    }
}

IFontCacheFont* FontCache_AcquireFont(const char* fileName, const TQFFontParams* params) {
    if (!fileName || !params) return nullptr;
    TQFFontParams look = *params;
    look.Reserved = 0;
    look.Height = look.Height >= 1 ? std::min(look.Height, 1000.0f) : 1;  // also when it isn't a number
    const std::lock_guard lock(Cache.Lock);
    try {
        TFontFile* const file = Cache.Files.Find(fileName, look.Options & QFO_Symbols);
        auto& fonts = Cache.Fonts;
        const auto same = [&](const auto& font) { return font->Glyphs.File == file && font->Glyphs.Look == look; };
        auto place = std::find_if(fonts.begin(), fonts.end(), same);
        if (place == fonts.end())
            fonts.push_back(std::make_unique<TFontObject>(file, look));
        else
            std::rotate(place, place + 1, fonts.end());
        ++fonts.back()->Users;
        return fonts.back().get();
    } catch (const std::exception&) {
        return nullptr;
    }
}

void FontCache_CleanUp() {
    const std::lock_guard lock(Cache.Lock);
    Cache.Trim(0, 0);
}

void FontCache_GetStats(TFontCacheStats* stats) {
    const std::lock_guard lock(Cache.Lock);
    *stats = {};
    for (const auto& font : Cache.Fonts) {
        ++stats->Fonts;
        stats->Glyphs += int32_t(font->Glyphs.GlyphCount());
        stats->GlyphBytes += font->Glyphs.ImageBytes();
    }
}
