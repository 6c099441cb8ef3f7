#pragma once
// Strips of pictures, and bitmaps to borrow while painting.
//
// A TDIBmp holds frames of equal width side by side: the states of a button, the positions of a knob. The scratch
// bitmaps are 32 bits deep and kept between uses, so that painting allocates nothing.
#include "graphics/DIB.h"

// Only dmAlphaBlend blends, by the pixels' own alpha; the others copy.
enum TDIBmpDrawMode { dmNormal, dmTransparent, dmBlend, dmAlphaBlend };

class TDIBmp : public TDIB {
public:
    TDIBmp() = default;
    TDIBmp(int width, int height, int bitCount, bool memoryImage = true) : TDIB(width, height, bitCount, memoryImage) {}
    void Assign(const TDIB* source) override;

    TDIBmpDrawMode DrawMode = dmNormal;
    int ILCount() const { return FILCount; }
    void SetILCount(int value);  // the number of frames; or, negative, the width of one

    int GetGlyphCount() const override;
    TRect GetGlyphRect(int index) const override;  // a negative index is an offset in pixels instead
    int GetGlyphWidth() const { return GetGlyphRect(0).Width(); }

    void DrawGlyphTo(TDIB& target, int x, int y, const TRect& source) const;
    void DrawGlyphToDC(HDC__* dc, int x, int y, const TRect& source);

protected:
    void FrameWidthChanged(int width) override;

private:
    int FILCount = 1;
};

// A bitmap of at least this size, with its clip rectangle set to it and undefined contents. Return it before painting
// ends. A memory image, into which GDI can't draw, gives its memory back then; the others keep theirs for the next
// painting. UI thread only.
TDIB* AcquireScratchDIB(int width, int height, bool memoryImage = false);
void ReleaseScratchDIB(TDIB* bitmap);  // null allowed
void FlushScratchDIBPool();            // frees them; those in use when they are returned

// Borrows one for a scope.
class TScratchDIB {
public:
    TScratchDIB(int width, int height, bool memoryImage = false)
        : Bitmap(AcquireScratchDIB(width, height, memoryImage)) {}
    TScratchDIB(const TScratchDIB&) = delete;
    TScratchDIB& operator=(const TScratchDIB&) = delete;
    ~TScratchDIB() { ReleaseScratchDIB(Bitmap); }
    TDIB& operator*() const { return *Bitmap; }
    TDIB* operator->() const { return Bitmap; }

private:
    TDIB* const Bitmap;
};
