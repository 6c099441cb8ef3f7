// The editor's controls. MEnvEditor_Layout.cpp places what depends on the object that is shown.
#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "editor/EditorParts.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"

namespace {

// The wheel panels are 33 high, so they fill 98 to 131. The button row takes the last 17 pixels,
// from 114.
constexpr int PanelTop = 98, ButtonRow = 17;  // of a frame of 683 by 131

// One row describes a wheel and the label under it. The pointers to members let BuildWheel store
// both controls in the right fields of the editor, so a row needs no code of its own.
struct TWheelLine {
    TVectorWheel* TMEnvEditor::*Wheel;
    TQuickLabel* TMEnvEditor::*Label;
    const wchar_t *Name, *LabelName, *Text, *Hint;
    int Tag, Min, Max, Default;
};
// The tags 0 to 3 serve as indexes into the Parameters of the envelope, so they must not be
// renumbered freely. The three time scales run from 0 to 256 with the default in the middle, while
// the sustain offset is signed around 0.
constexpr TWheelLine envWheels[] = {
    {&TMEnvEditor::EnvAttWheel, &TMEnvEditor::EnvAttLabel, L"EnvAttWheel", L"EnvAttLabel", L"ATT",
     L"|^b^aAttack time scale", 0, 0, 256, 128},
    {&TMEnvEditor::EnvDecWheel, &TMEnvEditor::EnvDecLabel, L"EnvDecWheel", L"EnvDecLabel", L"DEC",
     L"|^b^aDecay time scale", 1, 0, 256, 128},
    {&TMEnvEditor::EnvSusWheel, &TMEnvEditor::EnvSusLabel, L"EnvSusWheel", L"EnvSusLabel", L"SUS",
     L"|^b^aSustain level offset", 2, -128, 128, 0},
    {&TMEnvEditor::EnvRelWheel, &TMEnvEditor::EnvRelLabel, L"EnvRelWheel", L"EnvRelLabel", L"REL",
     L"|^b^aRelease time scale", 3, 0, 256, 128},
};
// The tags go on from those of envWheels, which keeps all eight wheels distinct.
constexpr TWheelLine lfoWheels[] = {
    {&TMEnvEditor::LFOSpeedWheel, &TMEnvEditor::LFOSpeedLabel, L"LFOSpeedWheel", L"LFOSpeedLabel", L"SPD",
     L"|^b^aLFO speed", 4, 512, 65536, 40898},
    {&TMEnvEditor::LFOTensionWheel, &TMEnvEditor::LFOTensionLabel, L"LFOTensionWheel", L"LFOTensionLabel", L"TNS",
     L"|^b^aLFO tension", 5, -128, 128, 0},
    {&TMEnvEditor::LFOSkewWheel, &TMEnvEditor::LFOSkewLabel, L"LFOSkewWheel", L"LFOSkewLabel", L"SKEW",
     L"|^b^aLFO skew", 6, -128, 128, 0},
    {&TMEnvEditor::LFOPWWheel, &TMEnvEditor::LFOPWLabel, L"LFOPWWheel", L"LFOPWLabel", L"PW", L"|^b^aLFO pulse width",
     7, -112, 112, 0},
};

// Makes a wheel and its label on the panel, with left as the wheel's position there. The label is
// wider but has the same centre: for left = 20 the wheel covers 20 to 38 and the label 16 to 42,
// both centred on 29.
void BuildWheel(TMEnvEditor& editor, TWPControl* panel, const TWheelLine& line, int left) {
    auto* wheel = editor.*line.Wheel = Make<TVectorWheel>(&editor, panel, line.Name, {left, 2, 18, 18});
    wheel->Tag = line.Tag;
    wheel->SetMin(line.Min);
    wheel->SetMax(line.Max);
    wheel->SetDefaultValue(line.Default);
    // The callers assign OnChange only after this function returns, so setting the first value
    // can't reach an envelope command.
    wheel->SetValue(line.Default);
    wheel->SetOptions(wheel->Options() + wwSmoothing);
    wheel->SetHint(line.Hint);
    wheel->SetStyles(VWR_FlatGauge, VWG_None, VWC_SoftBump, VWP_ShortLine);
    auto* label = editor.*line.Label = Make<TQuickLabel>(&editor, panel, line.LabelName, {left - 4, 21, 26, 10});
    label->QuickFont().SetName(L"P_Tiny");
    label->SetOptions({loTransparent, loNoClicks, loHCenter, loVCenter});
    label->SetCaption(line.Text);
    label->SetEnabled(false);
}

// Makes a box with the look shared by both panels. It has no OnClick yet: the caller assigns one.
TVectorCheckBox* BuildCheckBox(TMEnvEditor& editor, TWPControl* panel, const wchar_t* name, const wchar_t* caption,
                               const TBounds& bounds, const wchar_t* hint) {
    auto* box = Make<TVectorCheckBox>(&editor, panel, name, bounds);
    box->QuickFont().SetName(L"P_Tiny");
    box->SetSpacing(2);
    box->SetCheckSize(8);
    box->SetCaption(caption);
    box->SetHint(hint);
    box->SetFXType(FX_Blend);
    box->SetCheckOnColor(13087151);
    return box;
}

// A small control that is easier to hit than it looks.
void TakeMouseAround(TQuickGraphicControl* control) {
    control->SetMargins({2, 2, 2, 2});
    control->SetHotMargins(true);
}

// The glyph buttons of GlobalPanel: each is a TQuickBtn that shows one character.
struct TButtonLine {
    TQuickBtn* TMEnvEditor::*Button;
    const wchar_t *Name, *Glyph, *Hint;
};
// The rows stand in the order of the buttons from left to right. ArrangeButtons lists the same
// buttons from right to left, so a new button has to be added in both places.
constexpr TButtonLine viewButtons[] = {
    {&TMEnvEditor::VisModeBtn, L"VisModeBtn", L"\uF0C9", L"|^d^^S ^Display waveform / spectrum"},
    {&TMEnvEditor::ViewNoiseBtn, L"ViewNoiseBtn", L"\uF0C5", L"|View noise threshold mark"},
    {&TMEnvEditor::ViewPointsBtn, L"ViewPointsBtn", L"\uF0C4", L"|^dView regions / markers / loop"},
    {&TMEnvEditor::FreezeBtn, L"FreezeBtn", L"\uF07E", L"|Freeze editing / hide points"},
    {&TMEnvEditor::CFEditingBtn, L"CFEditingBtn", L"\uF0CA", L"|^^C^Click-free (smooth) editing"},
    {&TMEnvEditor::StepBtn, L"StepBtn", L"\uF0C7", L"|^^(hold shift for pulse mode)^Step editing"},
    {&TMEnvEditor::SnapBtn, L"SnapBtn", L"\uF0C6", L"|^dSnap to grid"},
    {&TMEnvEditor::SlideBtn, L"SlideBtn", L"\uF0C8", L"|Slide succeeding points / regions"},
};

// The parent is GlobalPanel, which must exist before the first call, and left is counted from the
// edge of that panel.
TQuickBtn* BuildGlyphButton(TMEnvEditor& editor, const wchar_t* name, const wchar_t* glyph, const wchar_t* hint,
                            int left) {
    auto* button = Make<TQuickBtn>(&editor, editor.GlobalPanel, name, {left, 0, 22, ButtonRow});
    button->SetStyle(FS_VectorTransparent);
    button->QuickFont().SetName(L"P_CvGlyphs");
    button->SetCaption(glyph);
    button->SetHint(hint);
    button->SetFXType(FX_Blend);
    button->SetOptions({tbHighlight, tbTextCenterGlyph, tbNoAutoMargins});
    return button;
}

// Sets what the time and level bars have in common. The callers add limits and handlers.
TQuickScroller* BuildScroller(TMEnvEditor& editor, const wchar_t* name, const TBounds& bounds,
                              TTrackBarOrientation orientation) {
    auto* bar = Make<TQuickScroller>(&editor, name, bounds);
    bar->SetOrientation(orientation);
    bar->SetOptions({nbCanSelect, nbSlideKnob, nbPaint_Arrows, nbPaint_Handle});
    bar->SetSmoothingTime(-300);
    bar->SetInertiaTime(1500);
    // ArrangeControls reads this width back from the time bar and uses it as the thickness of the
    // level bar.
    bar->SetArrowsWidth(17);
    bar->MoveSpeed = 0.01f;  // 100 pixels double the zoom
    bar->SetStyle(ssSober);
    bar->SetBtnStyle(FS_Sober);
    return bar;
}

}  // namespace

// The order matters. CreateParts comes first because the controls are bound to the raw pointers of
// View, Painter, Mouse and the other parts, and those parts must therefore stay in place as long
// as the controls can call them. The menus are built before the global panel, which attaches them
// to its buttons.
void TMEnvEditor::Build() {
    TWPFrame::Build();
    SetColor(0);
    CreateParts();
    Undo->SetUndoDepth(20);
    Menus->Build();
    BuildView();
    BuildEnvPanel();
    BuildLFOPanel();
    BuildGlobalPanel();
    OnMouseWheel = Bind<&TEditorView::FrameMouseWheel>(View.get());

    // The count comes from RegionColorSlots, so RegionColors needs at least as many entries.
    for (size_t i = 0; i < std::size(Look->RegionColorSlots); i++) Look->RegionColorSlots[i] = ColorOf(RegionColors[i]);
    // The second colour of each pair is derived from the first just once here. Code that changes
    // the first later has to renew the second as well.
    Look->EnvColors[1] = BrightenPixel(Look->EnvColors[0], 32);
    Look->PointColors[1] = BrightenPixel(Look->PointColors[0], 32);
    Look->UpdateColors();
    for (const int layer : {0, 1}) View->SetLayer(layer, 0, TValueFormat::Percent, 0.0625, 4, 0, 0);
}

// Makes the drawing area and its two scroll bars. The bounds are only a start for the 683 by 131
// frame: ArrangeControls computes them again from the real size.
void TMEnvEditor::BuildView() {
    EnvVisual = Make<TQuickPaintBox>(this, L"EnvVisual", {0, 0, 683, PanelTop});
    EnvVisual->Tag = 12;
    EnvVisual->SetConstraints({2, 5});
    EnvVisual->Touch().InteractiveGestures = {igZoom, igPan, igTwoFingerTap, igPressAndTap};
    EnvVisual->Touch().InteractiveGestureOptions = {igoPanInertia, igoParentPassthrough};
    EnvVisual->OnPaint = Bind<&TEditorPainter::EnvVisualPaint>(Painter.get());
    EnvVisual->OnMouseDown = Bind<&TEditorMouse::EnvVisualMouseDown>(Mouse.get());
    EnvVisual->OnMouseMove = Bind<&TEditorMouse::EnvVisualMouseMove>(Mouse.get());
    EnvVisual->OnMouseUp = Bind<&TEditorMouse::EnvVisualMouseUp>(Mouse.get());
    EnvVisual->OnGesture = Bind<&TEditorMouse::EnvVisualGesture>(Mouse.get());

    // The bar reaches one line past its neighbours on both sides. The global panel covers 153 to
    // 683, the bar 152 to 684. Its top at 97 plus 17 meets the panel's top at 114.
    TimeScroller = BuildScroller(*this, L"TimeScroller", {152, PanelTop - 1, 532, 17}, trHorizontal);
    TimeScroller->OnChange = Bind<&TEditorView::TimeScrollerChange>(View.get());
    TimeScroller->OnRelease = Bind<&TEditorView::TimeScrollerRelease>(View.get());
    TimeScroller->OnPaintKnob = Bind<&TEditorPainter::TimeScrollerPaintKnob>(Painter.get());

    LevelScroller = BuildScroller(*this, L"LevelScroller", {666, 0, 17, PanelTop}, trVertical);
    LevelScroller->SetLimits(-1, 0, 0);
    LevelScroller->SetSelRange(-1, 0, false, 0);
    LevelScroller->OnChange = Bind<&TEditorView::LevelScrollerChange>(View.get());
    // Hidden until ArrangeControls finds that the view uses it.
    LevelScroller->Hide();
}

// Builds the panel for envelopes. Its place is the same as that of the LFO panel, and
// ArrangeControls shows at most one of the two, by EditMode.
void TMEnvEditor::BuildEnvPanel() {
    EnvPanel = Make<TWPControl>(this, L"EnvPanel", {0, PanelTop, 152, 33});
    EnvPanel->OnPaint = Bind<&TMEnvEditor::GlobalPanelPaint>(this);
    EnvEnableBtn = BuildCheckBox(*this, EnvPanel, L"EnvEnableBtn", L"", {4, 5, 12, 12}, L"|Enable envelope");
    TakeMouseAround(EnvEnableBtn);
    // The wheels stand at 20, 42, 64 and 86. The last one ends at 104, just before the check boxes
    // at 107.
    int left = 20;
    for (const TWheelLine& line : envWheels) {
        BuildWheel(*this, EnvPanel, line, left);
        TVectorWheel* const wheel = this->*line.Wheel;
        // All four wheels share the same three handlers, and Tag is what tells the wheels apart.
        wheel->OnChange = Bind<&TEnvelopeCommands::EnvAttWheelChange>(Envelopes.get());
        wheel->OnMouseDown = Bind<&TEnvelopeCommands::EnvAttWheelMouseDown>(Envelopes.get());
        wheel->OnMouseUp = Bind<&TEnvelopeCommands::EnvRelWheelMouseUp>(Envelopes.get());
        left += 22;
    }
    EnvGlobalBtn =
        BuildCheckBox(*this, EnvPanel, L"EnvGlobalBtn", L"GLOBAL", {107, 4, 45, 12}, L"|Shared / retriggered envelope");
    EnvTempoBtn = BuildCheckBox(*this, EnvPanel, L"EnvTempoBtn", L"TEMPO", {107, 17, 45, 12}, L"|Tempo-based time");
    EnvGlobalBtn->OnClick = EnvTempoBtn->OnClick = Bind<&TEnvelopeCommands::EnvTempoBtnClick>(Envelopes.get());
    // This handler serves the enable boxes of both panels, so a change to it affects envelopes and
    // LFOs alike.
    EnvEnableBtn->OnClick = Bind<&TEnvelopeCommands::LFOEnableBtnClick>(Envelopes.get());
}

void TMEnvEditor::BuildLFOPanel() {
    LFOPanel = Make<TWPControl>(this, L"LFOPanel", {0, PanelTop, 152, 33});
    LFOPanel->OnPaint = Bind<&TMEnvEditor::GlobalPanelPaint>(this);
    LFOEnableBtn = BuildCheckBox(*this, LFOPanel, L"LFOEnableBtn", L"", {4, 5, 12, 12}, L"|Enable LFO");
    TakeMouseAround(LFOEnableBtn);
    int left = 20;
    for (const TWheelLine& line : lfoWheels) {
        BuildWheel(*this, LFOPanel, line, left);
        (this->*line.Wheel)->OnChange = Bind<&TEnvelopeCommands::LFOTensionWheelChange>(Envelopes.get());
        left += 22;
    }
    // SKEW is the only caption of four letters, and its label is no wider than the others, so its
    // letters are set closer. The label exists only once the loop has run.
    LFOSkewLabel->QuickFont().XSpacing /= 2;
    LFOGlobalBtn = BuildCheckBox(*this, LFOPanel, L"LFOGlobalBtn", L"GLOBAL", {107, 4, 45, 12},
                                 L"|Global / retriggered LFO phase");
    LFOTempoBtn = BuildCheckBox(*this, LFOPanel, L"LFOTempoBtn", L"TEMPO", {107, 17, 45, 12}, L"|Tempo-based time");
    LFOGlobalBtn->OnClick = LFOTempoBtn->OnClick = Bind<&TEnvelopeCommands::LFOTempoBtnClick>(Envelopes.get());
    LFOEnableBtn->OnClick = Bind<&TEnvelopeCommands::LFOEnableBtnClick>(Envelopes.get());
}

void TMEnvEditor::BuildGlobalPanel() {
    // The panel starts one pixel after the 152 of the wheel panels and ends at the frame's edge:
    // 153 + 530 = 683.
    GlobalPanel = Make<TWPControl>(this, L"GlobalPanel", {153, 131 - ButtonRow, 530, ButtonRow});
    GlobalPanel->OnPaint = Bind<&TMEnvEditor::GlobalPanelPaint>(this);
    GlobalPanel->OnDblClick = Bind<&TMEnvEditor::GlobalPanelDblClick>(this);
    GlobalPanel->OnMouseDown = Bind<&TMEnvEditor::GlobalPanelMouseDown>(this);

    MenuBtn = Make<TQuickBtn>(this, GlobalPanel, L"MenuBtn", {0, 0, 15, ButtonRow});
    MenuBtn->SetStyle(FS_VectorTransparent);
    TakeMouseAround(MenuBtn);
    MenuBtn->SetOptions({tbDownArrow, tbHighlight});
    MenuBtn->SetFXType(FX_Blend);
    MenuBtn->SetStayDown(false);
    MenuBtn->SetHint(L"|Options");
    MenuBtn->PopupButton = mbLeft;
    MenuBtn->PopupAlign = Popup_Top;
    // This is the menu for envelopes. ArrangeControls exchanges it whenever a sample is shown or
    // gone.
    MenuBtn->SetPopupMenu(Menus->EnvOptionsMenu);
    MenuBtn->BeforePopup = Bind<&TMEnvEditor::MenuBtnBeforePopup>(this);

    UndoBtn = BuildGlyphButton(*this, L"UndoBtn", L"\uF0BD", L"|^dUndo / undo history", 17);
    UndoBtn->SetStayDown(false);
    UndoBtn->OnClick = Bind<&TUndoHistory::UndoBtnClick>(Undo.get());
    UndoBtn->OnMouseUp = Bind<&TUndoHistory::UndoBtnMouseUp>(Undo.get());

    // The five columns share 100 pixels, 20 for each cell. The number of hints below has to match
    // the number of columns, in the same order.
    EditVolSel = Make<TPaintBoxSelector>(this, GlobalPanel, L"EditVolSel", {43, 0, 100, ButtonRow});
    EditVolSel->Tag = 1;
    EditVolSel->SetNumRows(1);
    EditVolSel->SetNumCols(5);
    EditVolSel->SetOptions({seCanSlide});
    EditVolSel->QuickFont().SetName(L"P_CvGlyphs");
    for (const wchar_t* hint : {L"^dEdit waveform", L"^dEdit panning envelope", L"^dEdit volume envelope",
                                L"^dEdit stereo separation envelope", L"^dEdit all-purpose envelope"})
        EditVolSel->Hints.Add(hint);
    EditVolSel->SetPopupMenu(Menus->WAVOptionsMenu);
    EditVolSel->OnChange = Bind<&TEditorCommands::EditVolSelChange>(Commands.get());
    EditVolSel->OnPaintCell = Bind<&TEditorCommands::EditVolSelPaintCell>(Commands.get());

    // Eight buttons of 22 pixels at steps of 24 start at 340. The last one is at 508 and ends at
    // 530, the width of the panel. ArrangeButtons packs them again once some are hidden.
    int left = 340;
    for (const TButtonLine& line : viewButtons) {
        TQuickBtn* const button = this->*line.Button = BuildGlyphButton(*this, line.Name, line.Glyph, line.Hint, left);
        button->Tag = 1;
        left += 24;
    }
    VisModeBtn->SetPopupMenu(Menus->WAVOptionsMenu);
    ViewPointsBtn->SetPopupMenu(Menus->WAVOptionsMenu);
    VisModeBtn->OnClick = Bind<&TMEnvEditor::VisModeBtnClick>(this);
    ViewNoiseBtn->OnClick = Bind<&TMEnvEditor::ViewNoiseBtnClick>(this);
    ViewPointsBtn->OnClick = Bind<&TMEnvEditor::ViewPointsBtnClick>(this);
    FreezeBtn->OnClick = Bind<&TMEnvEditor::FreezeBtnClick>(this);
    CFEditingBtn->OnClick = Bind<&TMEnvEditor::CFEditingBtnClick>(this);
    // Step, snap and slide share one handler, unlike the buttons above.
    StepBtn->OnClick = SnapBtn->OnClick = SlideBtn->OnClick = Bind<&TMEnvEditor::SlideBtnClick>(this);
    ViewPointsBtn->SetDown(true);
    SlideBtn->SetDown(true);
}

// Metrics and fonts are brought up to date before the controls are placed, the same order as in
// ChangeScale.
void TMEnvEditor::Loaded() {
    TWPFrame::Loaded();
    Look->UpdateStyleMetrics();
    Look->UpdateFonts();
    ArrangeControls();
}
