#pragma once
// TQuickTabSelector, a row of tabs of which one is selected.
//
//     auto* tabs = Make<TQuickTabSelector>(this, L"TargetSelect", {4, 4, 300, 18});
//     tabs->SetStyle(tsItalic);
//     tabs->SetBtnStyle(FS_Sober);
//     tabs->SetTabs({L"Attack level", L"Decay slope"});
//     tabs->OnChange = Bind<&TMyForm::TargetChange>(this);   // TabIndex() tells which
#include "controls/buttons/QuickBtn.h"
#include "controls/QuickBorderedControl.h"

enum TTabSelectorStyle {  // the shape of the tabs
    tsNormal,
    tsRoundEnds,
    tsAltNormalLeft,
    tsAltNormalRight,
    tsItalic,
    tsAltItalic,
    tsClassic,
    tsClassicClipped,
    tsAltClassic,
    tsHybridLeft,
    tsHybridRight,
    tsHybrid2Left,
    tsHybrid2Right,
    tsArrow,
    tsArrowEndless
};

enum TTabSelectorOption {
    tsFixedWidth,   // all as wide as the widest
    tsFillWidth,    // together as wide as the control, or at most MaxWidth
    tsShowPressed,  //
    tsLeftAlign,    // of the captions
    tsRightAlign,
    tsStayDown,  // the selected tab is down
    tsBottomUp,  // the tabs hang from above
    tsActiveUp,  // the selected tab is the raised one
    tsActiveNoBorder,
    tsInactiveNoBorder,
    tsConnectToPanel,  // the selected tab reaches into a panel below
    tsEnlargeActive,   // the others are lower
    tsAltZOrder,       // earlier tabs lie above later ones
    tsRoughHitTest,    // also slanted tabs take the mouse in their whole rectangle
    tsFadeAnim
};
using TTabSelectorOptions = TSet<TTabSelectorOption>;

// Layout and look; what the tabs are is up to the descendant.
class TQuickCustomTabSelector : public TQuickBorderedControl {
public:
    // Settings marked with * count from the next layout or selection.
    TTabSelectorStyle Style() const { return FStyle; }
    void SetStyle(TTabSelectorStyle value);
    TBtnFrameStyle BtnStyle() const { return FBtnStyle; }
    virtual void SetBtnStyle(TBtnFrameStyle value);
    TTabSelectorOptions Options() const { return FOptions; }
    void SetOptions(TTabSelectorOptions value);
    int TextSpacing() const { return FTextSpacing; }  // added to the width of each caption
    void SetTextSpacing(int value);
    int MaxWidth() const { return FMaxWidth; }
    void SetMaxWidth(int value);
    TQuickBorderStyle BtnBorderStyle = bsNone;     // *
    int BtnGap = 0;                                // * negative: they overlap
    static constexpr TColor Derived = TColor(-1);  // the three colours below follow from the selector's own
    TColor BtnColor = Derived;                     // *
    TColor BtnPressedColor = Derived;              // * of the selected tab
    TColor TextPressedColor = Derived;             // *
    TNotifyEvent OnChange, OnArrange;

    virtual TQuickBtn* GetTab(int index) const = 0;  // null beyond the last one
    virtual int GetTabIndex() const = 0;             // -1: none
    virtual void SetTabIndex(int value) = 0;
    virtual void StepTab(int delta) = 0;  // beyond the last tab comes the first
    virtual void Arrange();

    // ---- For descendants
    void Init() override;
    void Paint() override;
    TColor GetBackColor() override;
    void ChangeScale(int m, int d) override;
    bool DoMouseWheel(TShiftState shift, int wheelDelta, TPoint screenPos) override;
    void Dispatch(TMessage& message) override;

protected:
    virtual void TabClick(TObject* sender);
    void SetTabState(TQuickBtn& tab, bool isSelected);
    void Restack();  // the selected tab lies above the others

private:
    struct TRow;
    struct TShape;
    TShape ShapeOf(const TRow& row, int index) const;
    TRow MeasureRow();
    void FillWidth(TRow& row);
    void PlaceTabs(const TRow& row);

    TTabSelectorStyle FStyle = tsNormal;
    TBtnFrameStyle FBtnStyle = FS_GolFlat2;
    TTabSelectorOptions FOptions{tsShowPressed, tsStayDown};
    int FTextSpacing = 10, FMaxWidth = 0;
};

class TQuickTabSelector : public TQuickCustomTabSelector {
public:
    const std::vector<String>& Tabs() const { return FTabs; }
    void SetTabs(std::vector<String> tabs);  // keeps the selection where it can, silently
    int TabIndex() const { return FTabIndex; }

    TQuickBtn* GetTab(int index) const override;
    int GetTabIndex() const override { return FTabIndex; }
    void SetTabIndex(int value) override;
    void StepTab(int delta) override;

    // ---- For descendants
    void SetBtnStyle(TBtnFrameStyle value) override;
    void Loaded() override;
    void Dispatch(TMessage& message) override;

protected:
    void TabClick(TObject* sender) override;

private:
    void Rebuild();
    TQuickBtn* CreateTab(const String& caption);

    std::vector<String> FTabs;
    std::vector<TQuickBtn*> Buttons;  // owned as components
    int FTabIndex = -1;
};
