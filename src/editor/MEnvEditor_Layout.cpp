// Where the editor's controls go, and its metrics and fonts.
#include <algorithm>
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/WinTools.h"
#include "editor/EditorParts.h"
#include "ui/WallpaperPanels.h"

// Fits the view to the new size: first the controls are placed, then zoom and scroll positions
// follow from the new bounds. The base class comes last.
void TMEnvEditor::Resize() {
    if (!EditVolSel) return;  // not built yet
    View->UpdateScrollRanges();
    ArrangeControls();
    View->ZoomToEnvelope();
    // Both handlers are called directly here to take over the bars' positions, so they must accept
    // a null sender.
    View->TimeScrollerChange(nullptr);
    View->LevelScrollerChange(nullptr);
    View->ApplySpectrumSettings(0);
    TWPFrame::Resize();  // tells the owner, who may ask where things are now
}

void TMEnvEditor::ChangeScale(int m, int d) {
    TWPFrame::ChangeScale(m, d);
    View->ViewMargins = {MulDiv(View->ViewMargins.Left, m, d), MulDiv(View->ViewMargins.Top, m, d),
                         MulDiv(View->ViewMargins.Right, m, d), MulDiv(View->ViewMargins.Bottom, m, d)};
    // The half pixel is added before scaling and taken off after it, so even width 0 grows. At
    // 3/2, width 0 becomes 0.25 and width 1 becomes 1.75.
    Look->CurveWidth = (Look->CurveWidth + 0.5f) * float(m) / float(d) - 0.5f;  // 0 is the thinnest line
    if (!EditVolSel) return;
    Look->UpdateStyleMetrics();
    Look->UpdateFonts();
    ArrangeControls();
}

// ---- Places

void TMEnvEditor::ArrangeControls() {
    const int width = Width(), height = Height(), line = Metrics().LineWidth;
    if (width <= 0 || height <= 0) return;
    Mouse->StopAutoScroll();
    const TPaintListLock lock(this);

    MenuBtn->SetPopupMenu(Sample ? Menus->WAVOptionsMenu : Menus->EnvOptionsMenu);
    // & binds tighter than &&, so the flag test needs no brackets. Without ShowTimeScroller the
    // panels are hidden along with the bars.
    EnvPanel->SetVisible(EditMode == emEnvelope && ShowTimeScroller && PanelFlags & pfEnvelope);
    LFOPanel->SetVisible(EditMode == emLFO && ShowTimeScroller && PanelFlags & pfLFO);
    GlobalPanel->SetVisible(ShowTimeScroller && PanelFlags & pfGlobal);

    EnvPanel->SetBounds(0, height - EnvPanel->Height(), EnvPanel->Width(), EnvPanel->Height());
    LFOPanel->SetBoundsRect(EnvPanel->BoundsRect());
    const bool hasPanel = EnvPanel->Visible() || LFOPanel->Visible();
    // For a frame 683 wide and a line of 1, a visible wheel panel of 152 gives left = 153 and
    // leaves 530 for the global panel. Without one, the global panel starts at 0.
    const int left = hasPanel ? EnvPanel->Width() + line : 0;
    GlobalPanel->SetBounds(left, height - GlobalPanel->Height(), std::max(width - left, 0), GlobalPanel->Height());

    int right = width, bottom = height;
    if (GlobalPanel->Visible()) bottom = GlobalPanel->Top() - line;
    // The wheel panel is the taller one, so it overrides the global panel. In a frame 131 high,
    // bottom goes from 113 to 97.
    if (hasPanel) bottom = EnvPanel->Top() - line;

    TimeScroller->SetVisible(View->UsesTimeScroller && ShowTimeScroller);
    const int barWidth = std::max(width - left, 0) + 2 * line;
    if (Sample || !Envelope) {  // what shows nothing yet keeps the height that its owner has chosen
        TimeScroller->SetBounds(left - line, TimeScroller->Top(), barWidth, TimeScroller->Height());
    } else {
        // With an envelope the bar fills the space between the top of the wheel panel and that of
        // the global panel, here 97 to 114. The wheel panel's bounds count even while it is
        // hidden.
        const int top = EnvPanel->Top() - line;
        TimeScroller->SetBounds(left - line, top, barWidth, GlobalPanel->Top() - top);
    }
    if (TimeScroller->Visible()) bottom = TimeScroller->Top();

    LevelScroller->SetVisible(View->UsesLevelScroller && ShowTimeScroller);
    const int barHeight = TimeScroller->ArrowsWidth();
    LevelScroller->SetBounds(right - barHeight + line, -line, barHeight, std::max(bottom, 0) + 2 * line);
    if (LevelScroller->Visible()) right = LevelScroller->Left();

    EnvVisual->SetBounds(0, 0, std::max(right, 8), std::max(bottom, 8));
    // For a sample this replaces the bounds just given to the time bar and the view, so it has to
    // come before the time base is updated.
    LayoutTimeScroller();
    ArrangeButtons();
    View->UpdateTimeBase();

    const TNumBarOptions all{nbNoGrip, nbPaint_Handle, nbPaint_Background, nbPaint_Arrows};
    TimeScroller->SetOptions(Sample ? TimeScroller->Options() - nbPaint_Arrows + nbNoGrip + nbPaint_Handle +
                                          nbPaint_Background
                                    : TimeScroller->Options() - all);
    TimeScroller->SetPopupMenu(Sample ? Menus->WAVOptionsMenu : nullptr);
    SnapBtn->SetPopupMenu(Sample ? Menus->WAVOptionsMenu : nullptr);
    // An empty sample gives the handle no real range, so it gets a fixed length of a third.
    if (Sample && Sample->IsEmpty())
        TimeScroller->SetSelRange(TimeScroller->Position(), TimeScroller->Position() + 1.0 / 3);
    Repaint();
    View->UpdateScrollRanges();
}

void TMEnvEditor::LayoutTimeScroller() {
    if (!Sample) return;
    const int line = Metrics().LineWidth;
    if (!ShowTimeScroller) {
        EnvVisual->SetBounds(EnvVisual->Left(), 0, EnvVisual->Width(), std::max(Height(), 8));
        return View->UpdateLevelView();
    }
    const int room = GlobalPanel->Top();
    int height = TimeScroller->Height();
    if (TimeScrollerHeight >= 0) {
        // A tenth of the room, made odd by | 1, is the least height: a room of 120 gives 12, then
        // 13. The next line caps it at a scaled 31. A negative TimeScrollerHeight skips all this
        // and keeps the present height.
        height = std::max(Metrics().Scale(float(TimeScrollerHeight)), (room / 10) | 1);
        height = std::min(height, Metrics().Scale(31));
        // With a room of 114 and a height of 12 the view would get 102 rows. A height of 11 gives
        // it 103.
        if ((room - height) % 2 == 0) height--;  // so that the view has a middle row
    }
    TimeScroller->SetBounds(TimeScroller->Left(), ViewScrollerAbove ? -line : room - height, TimeScroller->Width(),
                            height);
    EnvVisual->SetBounds(EnvVisual->Left(), ViewScrollerAbove ? height - line : 0, EnvVisual->Width(),
                         std::max(room - height, 8));
    View->UpdateLevelView();
}

void TMEnvEditor::ArrangeButtons() {
    if (SnapBtn->Parent() != GlobalPanel) return;  // the owner has put them elsewhere
    // The comparison relies on the order of the EditMode values, so where a new mode is placed in
    // the enum decides whether it has this button.
    StepBtn->SetVisible(EditMode >= emEnvelope && AllowStepMode && View->Axes[axTime].Snappable);
    for (TQuickBtn* button : {ViewPointsBtn, ViewNoiseBtn, CFEditingBtn, VisModeBtn})
        button->SetVisible(Sample != nullptr);
    // Buttons are packed from the right edge, and a hidden one leaves no gap. Visibility must
    // therefore be settled before the loop.
    int left = GlobalPanel->Width();
    for (TQuickBtn* button :
         {SlideBtn, SnapBtn, StepBtn, CFEditingBtn, FreezeBtn, ViewPointsBtn, ViewNoiseBtn, VisModeBtn}) {
        if (!button->Visible()) continue;
        left -= button->Width() + button->Margins().Left + button->Margins().Right;
        button->SetLeft(left);
    }
    EditVolSel->SetVisible(Sample && PanelFlags & pfLanes);
}

// ---- The panels

void TMEnvEditor::GlobalPanelPaint(TObject* sender) {
    // The cast is unchecked, so this handler may be bound only to a TWPControl, as the three
    // panels are.
    const auto& panel = *static_cast<TWPControl*>(sender);
    if (!panel.QuickCanvas().DIB) return;
    const TPixel fill = OpaquePixelOf(panel.Color());
    panel.QuickCanvas().DIB->FillFramedRect({0, 0, panel.Width(), panel.Height()}, BrightenPixel(fill, 16), fill, 256,
                                            Metrics().ThinLineWidth);
}

void TMEnvEditor::GlobalPanelDblClick(TObject*) {
    if (!Sample) Files->StateFileDialog(false);
}

void TMEnvEditor::GlobalPanelMouseDown(TObject* sender, TMouseButton button, TShiftState shift, int x, int y) {
    // A middle press on the panel goes on in the time bar, as if it had begun there.
    if (button == mbMiddle) HandOverMouseButton(static_cast<TControl*>(sender), TimeScroller, button, shift, x, y);
}

void TMEnvEditor::MenuBtnBeforePopup(TObject*, TPoint& p) {
    p.Y -= std::max(2, Round(1.4f * PopupMetrics.ScaleFactor));
}
