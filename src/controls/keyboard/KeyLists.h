#pragma once
// What the keys of a MIDI keyboard look like.
//
// TKeyLayout has the keys of one octave, which repeats; notes count from 0, the lowest C. The lists paint them:
// TKbDIBmpList from a picture of an octave, TKbDIBmpList_Vector with fills and gradients.
#include <array>

#include "controls/Selectors.h"
#include "graphics/BmpLists.h"

class TQuickMIDIKb_Visual;
class TQuickVectorMIDIKb;

struct TKeyLayout {
    static constexpr int Full = -1;  // as a key's Bottom: the full height of the keyboard

    int OctaveWidth = 0, KeyHeight = 0;  // of the keyboard as a whole; a vertical one has the octaves one above another
    bool IsVertical = false;
    std::array<TRect, 12> Keys{};  // in their octave, from C

    void SetKeyRect(int index, TRect rect);
    void SetUniformKeys(int width);
    void SetStandardKeys(int whiteWidth, int blackWidth, int blackHeight, int adjust, int spread);
    void SetKeys(int whiteWidth, int blackWidth, int blackHeight, const std::array<int, 5>& blackLefts);
    void ScaleKeys(int m, int d);

    // Offset: how far the keyboard is scrolled. Gutter: what is free beside the keys.
    TRect KeyRect(int note, int offset, int gutter) const;
    int KeyAt(int x, int y, int& velocity) const;  // -1: none. Velocity: 0 at the key's upper end, 128 at the other
};

class TCustomKbDIBmpList : public TDIBmpList {
public:
    TKeyLayout Layout;
    virtual void PaintKeys(TQuickMIDIKb_Visual& keyboard, TDIB& dib, int offset, int gutter) = 0;
};

// Its Glyph has two octaves side by side: at rest and pressed.
class TKbDIBmpList : public TCustomKbDIBmpList {
public:
    void PaintKeys(TQuickMIDIKb_Visual& keyboard, TDIB& dib, int offset, int gutter) override;

private:
    void PaintPressedKey(TDIB& dib, int note, int offset, int gutter);
};

enum TQuickVectorMIDIKbStyle { Mkb_Classic, Mkb_Modern, Mkb_Flat };

class TKbDIBmpList_Vector : public TCustomKbDIBmpList {
public:
    TQuickVectorMIDIKbStyle Style = Mkb_Classic;
    void PaintKeys(TQuickMIDIKb_Visual& keyboard, TDIB& dib, int offset, int gutter) override;
};
