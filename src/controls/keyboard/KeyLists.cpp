// The places of keys, and keys painted from pictures.
#include "controls/keyboard/KeyLists.h"

#include <algorithm>

#include "controls/keyboard/QuickMIDIKb.h"
#include "core/AllTools.h"
#include "core/Rects.h"

// ---- Geometry

static constexpr std::array<int, 7> WhiteKeys = {0, 2, 4, 5, 7, 9, 11};
// Semitones above C, in step with the arrays that place them: blackLefts[i] belongs to
// BlackKeys[i], and the i-th white key starts at white * i.
static constexpr std::array<int, 5> BlackKeys = {1, 3, 6, 8, 10};

// Takes the key as it lies in a horizontal keyboard and turns it for a vertical one, where low
// notes are at the bottom. With KeyHeight 84 and OctaveWidth 60, {0, 0, 12, Full} becomes {0, 72,
// 60, 84}. IsVertical and both sizes must therefore be set before any key is.
void TKeyLayout::SetKeyRect(int index, TRect r) {
    if (r.Bottom < 0) r.Bottom = IsVertical ? OctaveWidth : KeyHeight;
    Keys[size_t(index)] = IsVertical ? TRect{r.Top, KeyHeight - r.Right, r.Bottom, KeyHeight - r.Left} : r;
}

void TKeyLayout::SetUniformKeys(int width) {
    for (int i = 0; i < 12; i++) SetKeyRect(i, {width * i, 0, width * (i + 1), Full});
}

// Spread moves the outer black keys of each group apart and leaves the middle one of the three;
// adjust shifts all five to the right. White 13, black 8, adjust 0 and spread 1 give half = 5 and
// the left edges 7, 22, 46, 60 and 74.
void TKeyLayout::SetStandardKeys(int white, int black, int blackHeight, int adjust, int spread) {
    const int half = (black + 3) / 2 - adjust;
    SetKeys(white, black, blackHeight,
            {white - half - spread, 2 * white + spread - half, 4 * white - half - spread, 5 * white - half,
             6 * white + spread - half});
}

void TKeyLayout::SetKeys(int white, int black, int blackHeight, const std::array<int, 5>& blackLefts) {
    for (int i = 0; i < 7; i++) SetKeyRect(WhiteKeys[size_t(i)], {white * i, 0, white * (i + 1), Full});
    for (size_t i = 0; i < 5; i++) SetKeyRect(BlackKeys[i], {blackLefts[i], 0, blackLefts[i] + black, blackHeight});
}

void TKeyLayout::ScaleKeys(int m, int d) {
    for (TRect& key : Keys) ScaleRect(key, m, d);
}

// In a vertical keyboard octave 0 ends at y = offset and higher ones lie above it, hence octave +
// 1. Notes below 0 are treated as 0.
TRect TKeyLayout::KeyRect(int note, int offset, int gutter) const {
    note = std::max(note, 0);
    TRect r = Keys[size_t(note % 12)];
    const int octave = note / 12;
    if (IsVertical)
        OffsetRectBy(r, gutter, offset - (octave + 1) * KeyHeight);
    else
        OffsetRectBy(r, octave * OctaveWidth - offset, gutter);
    return r;
}

int TKeyLayout::KeyAt(int x, int y, int& velocity) const {
    velocity = 0;
    // Distance from the low end of the keyboard; a vertical one grows upwards, so its y is
    // negative over the keys.
    const int along = IsVertical ? -y : x, length = IsVertical ? KeyHeight : OctaveWidth;
    if (along < 0 || length <= 0) return -1;
    const int octave = along / length;
    if (IsVertical) {
        // Across the keys the point is clamped, so one in the gutter or past the end still finds a
        // key.
        x = std::clamp(x, 0, std::max(OctaveWidth - 1, 0));
        y = KeyHeight - along % length - 1;
    } else {
        x = along % length;
        y = std::clamp(y, 0, std::max(KeyHeight - 1, 0));
    }
    const auto hit = [&](int key) { return PtInRectEx(Keys[size_t(key)], {x, y}); };
    const auto from = [&](const auto& keys) {  // black keys lie on top
        const auto found = std::find_if(keys.begin(), keys.end(), hit);
        return found == keys.end() ? -1 : *found;
    };
    int key = from(BlackKeys);
    // Index 1 is a black key and 0 a white one, each standing for the depth of its kind. This must
    // come before the next line, after which key is never negative.
    const TRect& kind = Keys[key >= 0];
    if (key < 0) key = std::max(from(WhiteKeys), 0);
    const int depth = (IsVertical ? kind.Right : kind.Bottom) - 1;
    // For a key 60 pixels deep, depth is 59: y = 30 gives 30 * 128 / 59 = 65, and y = 59 gives
    // 128.
    if (depth >= 1) velocity = std::min(IsVertical ? x : y, depth) * 128 / depth;
    return octave * 12 + key;
}

// ---- Keys from pictures

void TKbDIBmpList::PaintKeys(TQuickMIDIKb_Visual& keyboard, TDIB& dib, int offset, int gutter) {
    if (Layout.OctaveWidth <= 0 || Layout.KeyHeight <= 0 || Glyph().GetEmpty()) return;
    constexpr int Octaves = 11;  // of MIDI
    for (int octave = 0; octave < Octaves; octave++) {
        const int x = Layout.IsVertical ? gutter : octave * Layout.OctaveWidth - offset;
        const int y = Layout.IsVertical ? offset - (octave + 1) * Layout.KeyHeight : gutter;
        Glyph().CopyTo(dib, x, y, {0, 0, Layout.OctaveWidth, Layout.KeyHeight});
    }
    // Comes after the octaves at rest, which would otherwise cover the pressed keys.
    for (int note = 0; note < Octaves * 12; note++)
        if (keyboard.IsHeld(note)) PaintPressedKey(dib, note, offset, gutter);
}

void TKbDIBmpList::PaintPressedKey(TDIB& dib, int note, int offset, int gutter) {
    const TRect at = Layout.KeyRect(note, offset, gutter), key = Layout.Keys[size_t(note % 12)];
    const TRect clip = dib.GetClipRect();
    const auto copyRow = [&](int y) {
        // A white key leaves out what its black neighbours cover.
        TRect part = {key.Left, y, key.Right, y + 1};
        if (!IsBlackKey(note))
            for (const int other : {note % 12 - 1, note % 12 + 1}) {
                // Stays within the octave: C has no black neighbour below it and B none above.
                if (other < 0 || other > 11 || !IsBlackKey(other)) continue;
                const TRect& black = Layout.Keys[size_t(other)];
                if (y < black.Top || y >= black.Bottom) continue;
                // With D at 13..26, C sharp at 7..15 and D sharp at 22..30, a row beside the black
                // keys shrinks to 15..22; rows below them keep 13..26.
                if (black.Left <= part.Left) part.Left = std::max(part.Left, black.Right);
                if (black.Right >= part.Right) part.Right = std::min(part.Right, black.Left);
            }
        if (part.Left < part.Right)
            Glyph().CopyTo(dib, at.Left + part.Left - key.Left, at.Top + y - key.Top,
                           {part.Left + Layout.OctaveWidth, y, part.Right + Layout.OctaveWidth, y + 1});
    };
    // The clip is narrowed to this key and must be restored on both ways out, or later keys would
    // be cut off by it.
    if (!dib.IntersectClipRect(at)) return dib.SetClipRect(clip);
    for (int y = key.Top; y < key.Bottom; y++) copyRow(y);
    dib.SetClipRect(clip);
}
