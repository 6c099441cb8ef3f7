#pragma once
// Texts and surfaces without a window.
#include "controls/buttons/BtnFrames.h"
#include "ui/QuickControls.h"

// Its owner paints it with OnPaint, into QuickCanvas().DIB.
class TQuickPaintBox : public TQuickGraphicControl {
public:
    TNotifyEvent OnPaint;

    // Keeps room around the box, in which OnPaint may draw a border.
    TQuickBorderStyle BorderStyle() const { return FBorderStyle; }
    void SetBorderStyle(TQuickBorderStyle style);

    void Init() override;
    void Paint() override;
    void ChangeScale(int m, int d) override;
    TRect GetRect_Outside() override;
    TRect GetRect_Opacity() override;

private:
    void UpdateBorderWidth();
    TQuickBorderStyle FBorderStyle = bsNone;
    int BorderWidth = 0;
};

enum TQuickLabelStyle { QL_Square, QL_Rounded, QL_RoundedTop, QL_RoundedBottom, QL_RoundedSubtle };
enum TTextLayout { tlTop, tlCenter, tlBottom };
enum TQuickLabelOption {
    loAutoSize,      // takes the size of its text; the side where the text is aligned stays
    loAutoWidth,     // only the width
    loKeepInside,    // letters that reach over the edge are moved inside
    loVCenter,       //
    loVCenterUpper,  // by the height of capital letters
    loWordWrap,      //
    loEndEllipsis,   //
    loPathEllipsis,  // in the middle
    loTransparent,   // no background
    loNoFlicker,     //
    loNoClicks,      // the mouse goes to what lies below
    loShowDisabled,  // engraved
    loNoMoveUp,      // else the text stands one pixel higher
    loHCenter,       // whatever the alignment
};
using TQuickLabelOptions = TSet<TQuickLabelOption>;

// A line or a paragraph of text, which may reach beyond the label's bounds.
class TQuickLabel : public TQuickGraphicControl {
public:
    TQuickLabelStyle Style() const { return FStyle; }  // the shape of the background
    void SetStyle(TQuickLabelStyle style);
    TAlignment Alignment() const { return FAlignment; }
    void SetAlignment(TAlignment alignment);
    TTextLayout Layout() const { return FLayout; }
    void SetLayout(TTextLayout layout);
    TQuickLabelOptions Options() const { return FOptions; }
    void SetOptions(TQuickLabelOptions options);

    void Init() override;
    void Loaded() override;
    void Paint() override;
    void Resize() override;
    void ChangeScale(int m, int d) override;
    void Dispatch(TMessage& message) override;
    TRect GetRect_Outside() override { return OutsideRect; }

protected:
    double TextOffset = 0;  // moves the text to the right

private:
    void AdjustToText();
    void UpdateOutsideRect();
    TRect MeasureOutsideRect();
    void PaintBackground(TDIB& dib);

    int TextFormat = 0;  // the flags of its text
    TRect OutsideRect;
    TQuickLabelOptions FOptions{loAutoSize};
    TAlignment FAlignment = taLeftJustify;
    TTextLayout FLayout = tlTop;
    TQuickLabelStyle FStyle = QL_Square;
};
