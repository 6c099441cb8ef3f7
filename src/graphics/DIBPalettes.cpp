/*
 * Shares GDI palettes between users with equal colours by counting their uses. Acquiring looks for
 * an equal list of colours and makes a palette only when there is none; releasing deletes it with
 * its last use. One lock is held throughout either step, so two threads cannot make the same
 * palette twice.
 */
#include "graphics/DIBPalettes.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "graphics/Pixels.h"

namespace {

struct TPaletteItem {
    HPALETTE Palette;
    int UseCount;
    std::vector<uint32_t> Colors;
};
std::mutex paletteLock;
std::vector<TPaletteItem> palettes;

HPALETTE MakePalette(std::span<const uint32_t> colors) {
    struct {
        WORD Version = 0x300, Count;
        uint32_t Entries[256];  // red lowest
    } description;
    description.Count = WORD(colors.size());
    std::transform(colors.begin(), colors.end(), description.Entries,
                   [](uint32_t c) { return ColorOf(TPixel(c & 0xFFFFFF)); });
    return CreatePalette(reinterpret_cast<const LOGPALETTE*>(&description));
}

}  // namespace

HPALETTE AcquirePalette(std::span<const uint32_t> colors) {
    colors = colors.first(std::min(colors.size(), size_t(256)));
    const std::lock_guard lock(paletteLock);
    for (TPaletteItem& item : palettes)
        if (std::ranges::equal(item.Colors, colors)) return ++item.UseCount, item.Palette;
    // Room in the list and the copy come before the palette, so that running out of memory here
    // cannot leave a palette that nobody deletes.
    palettes.reserve(palettes.size() + 1);
    std::vector<uint32_t> copy(colors.begin(), colors.end());
    const HPALETTE palette = MakePalette(colors);
    if (palette) palettes.push_back({palette, 1, std::move(copy)});
    return palette;
}

void ReleasePalette(HPALETTE& palette) {
    if (!palette) return;
    const std::lock_guard lock(paletteLock);
    // The search compares with the handle, so it must come before that is set to null.
    const auto item =
        std::find_if(palettes.begin(), palettes.end(), [&](const auto& item) { return item.Palette == palette; });
    palette = nullptr;
    if (item == palettes.end() || --item->UseCount > 0) return;
    DeleteObject(item->Palette);
    palettes.erase(item);
    if (palettes.empty()) palettes.shrink_to_fit();
}
