// The window's controls at 96 pixels per inch: where they are, what they look like, and what they call.
#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/scrolling/QuickScroller.h"
#include "controls/text/QuickLabels.h"
#include "core/Rects.h"
#include "editor/EditorParts.h"
#include "plugin/ImpulseBuilder.h"
#include "ui/WallpaperPanels.h"
#include "vcl/Building.h"
#include "window/KnobMenu.h"
#include "window/SynthEditorForm.h"
#include "window/WindowColors.h"

namespace {

constexpr int DesignHeight = 346;
constexpr TCursor openHand = 206;  // QuickCursors.h

void StyleLevelKnob(TVectorWheel& knob) {
    knob.MoveSpeed = 48;
    knob.SetRailColor(0x28201A);
    knob.SetStyles(VWR_FlatGauge, VWG_Cog, VWC_SoftBump, VWP_LongLine);
    knob.VectorOptions = {vwFillRuler, vwFillRail};
    knob.StartAngle = 4.1140709f;
    knob.EndAngle = 5.3107071f;
    knob.DentGap = 0.5f;
    knob.SetOptions(knob.Options() + wwIncMode + wwSliderIncMode);
}

void StyleWidthKnob(TVectorWheel& knob) {
    knob.MoveSpeed = 128;
    knob.SetRailColor(0x6A6058);
    knob.SetStyles(VWR_RulerIn, VWG_None, VWC_Bevelled, VWP_LongLine);
    knob.CapSize = 0.9f;
    knob.VectorOptions = {vwFillRuler, vwAutoGearOutColor};
    knob.StartAngle = knob.EndAngle = 4.712389f;
    knob.SetOptions(knob.Options() + wwCentered + wwIncMode);
}

void StyleKnob(TVectorWheel& knob, TKnobLook look) {
    knob.SlowMotionDiv = 16;
    knob.FXWhen = FX_OnOver;
    if (look == TKnobLook::Width) return StyleWidthKnob(knob);
    StyleLevelKnob(knob);
    if (look != TKnobLook::Ratio) return;
    knob.MoveSpeed = 96;
    knob.SetOptions(knob.Options() + wwCentered + wwPause);
}

// A button that shows one symbol.
TQuickBtn* MakeSymbolButton(TSynthEditorForm* form, const wchar_t* name, const TBounds& bounds, const wchar_t* glyph,
                            const wchar_t* hint, TColor color = ColorOf(ButtonColor)) {
    auto* button = Make<TQuickBtn>(form, form->SynthPanel, name, bounds);
    button->SetStyle(FS_VectorTransparent);
    button->QuickFont().SetName(L"P_CvGlyphs");
    button->QuickFont().SetColor(color);
    button->SetExtraColor(ColorOf(LitColor));
    button->SetCaption(glyph);
    button->SetHint(hint);
    button->SetFXType(FX_Blend);
    button->SetSpacing(0);
    button->SetOptions({tbHighlight, tbTextCenterGlyph, tbNoAutoMargins});
    return button;
}

// One that does something at once, rather than being on or off: it lights up below the mouse.
void MakeMomentary(TQuickBtn& button) {
    button.SetStayDown(false);
    button.FXWhen = FX_OnOver;
}

TQuickLabel* MakeInfoLabel(TSynthEditorForm* form, const wchar_t* name, const TBounds& bounds, const wchar_t* hint) {
    auto* label = Make<TQuickLabel>(form, form->SynthPanel, name, bounds);
    label->QuickFont().SetName(L"P_Normal");
    label->QuickFont().SetColor(InfoColor);
    label->SetOptions({loTransparent, loVCenter});
    label->SetHint(hint);
    return label;
}

struct TToolLine {
    const wchar_t *Name, *Glyph, *Hint;
};
constexpr TToolLine toolLines[TSynthEditorForm::NumTools] = {
    {L"FileMenuBtn", L"\uF007", L"|File"},
    {L"FormatMenuBtn", L"\uF111", L"|Format"},
    {L"EditMenuBtn", L"\uF0AA", L"|Edit"},
    {L"ToolsMenuBtn", L"\uF02B", L"|Tools"},
    {L"RegionsMenuBtn", L"\uF0C4", L"|Regions"},
    {L"ViewMenuBtn", L"\uF01C", L"|View"},
    {L"SnapMenuBtn", L"M", L"|Snap"},
    {L"SelectMenuBtn", L"\uF023", L"|Select"},
    {L"ZoomMenuBtn", L"\uF466", L"|Zoom"},
    {L"UndoBtn", L"\uF10E", L"|^dUndo / undo history"},
    {L"NormalizeBtn", L"\uF0B3", L"|^dNormalize / normalize regions"},
    {L"FadeInBtn", L"\uF0B8", L"|^dFade in / declick in"},
    {L"FadeOutBtn", L"\uF0B9", L"|^dFade out / declick out"},
    {L"ScriptBtn", L"\uF0B0", L"|^dRun script / run last script"},
    {L"StretchBtn", L"\uF0C1", L"|Time stretch..."},
    {L"ReverbBtn", L"\uF477", L"|Reverb..."},
    {L"BlurBtn", L"\uF0B2", L"|Blur..."},
    {L"EqualizeBtn", L"\uF0B4", L"|Equalize..."},
    {L"SaveAsBtn", L"\uF0B6", L"|^dSave as... / save as WavPack..."},
    {L"DragBtn", L"d", L"|^dDrag / copy sample / selection"},
};

constexpr TAnchors anchoredRight{akTop, akRight};
constexpr TAnchors anchoredAll{akLeft, akTop, akRight, akBottom};

}  // namespace

void TSynthEditorForm::Build() {
    SetBorderStyle(TFormBorderStyle::None);
    SetColor(clBlack);
    SetClientSize(WindowWidth, DesignHeight);
    SynthPanel = Make<TSynthPanel>(this, L"SynthPanel", {0, 0, WindowWidth, DesignHeight});
    SynthPanel->SetColor(ColorOf(PanelColor));
    SynthPanel->OnLeave = Bind<&TSynthEditorForm::EndInput>(this);
    SynthPanel->OnRemote = Bind<&TSynthEditorForm::SynthPanelRemote>(this);
    SynthPanel->OnResize = Bind<&TSynthEditorForm::SynthPanelResize>(this);
    SynthPanel->OnKeyDown = Bind<&TSynthEditorForm::SynthPanelKeyDown>(this);
    SynthPanel->OnKeyUp = Bind<&TSynthEditorForm::SynthPanelKeyUp>(this);
    SynthPanel->OnKeyFirst = Bind<&TSynthEditorForm::SynthPanelKeyFirst>(this);
    SynthPanel->OnMouseWheel = Bind<&TSynthEditorForm::SynthPanelMouseWheel>(this);
    SynthPanel->OnContextPopup = Bind<&TSynthEditorForm::SynthPanelContextPopup>(this);
    BuildEditors();
    BuildMenus();
    BuildKnobs();
    BuildTransport();
    BuildInfoLine();
    BuildTools();
}

void TSynthEditorForm::BuildKnobs() {
    for (const TKnobRow& row : KnobRows) {
        if (row.Look == TKnobLook::None) continue;
        const TBounds bounds =
            row.Look == TKnobLook::Width ? TBounds{row.Left, 16, 39, 39} : TBounds{row.Left, 7, 48, 48};
        auto* knob = Knobs[size_t(row.Knob)] = Make<TVectorWheel>(this, SynthPanel, row.ControlName, bounds);
        knob->Tag = intptr_t(row.Knob);
        knob->SetMin(row.Min);
        knob->SetMax(row.Max);
        knob->SetDefaultValue(row.Default);
        knob->SetValue(row.Default);
        knob->SetHint(L"|" + Utf8ToString(row.Name));
        StyleKnob(*knob, row.Look);
        knob->OnChange = Bind<&TSynthEditorForm::WheelChange>(this);
        if (int(row.Knob) < NumParams) knob->SetPopupMenu(KnobMenu());
    }

    UpdateImpulseWheel = Make<TVectorWheel>(this, SynthPanel, L"UpdateImpulseWheel", {693, 3, 18, 17});
    UpdateImpulseWheel->SetMax(1024);
    UpdateImpulseWheel->SetOptions({wwEndless});
    UpdateImpulseWheel->SetStyles(VWR_Gauge, VWG_None, VWC_None, VWP_Dot);
    UpdateImpulseWheel->StartAngle = UpdateImpulseWheel->EndAngle = 1.5707963f;
    UpdateImpulseWheel->SetAnchors(anchoredRight);
    UpdateImpulseWheel->SetHint(L"|Updating impulse");
    UpdateImpulseWheel->SetEnabled(false);
    UpdateImpulseWheel->Hide();
}

void TSynthEditorForm::BuildTransport() {
    const auto make = [this](TPlugButton id, const wchar_t* name, const TBounds& bounds, const wchar_t* glyph,
                             const wchar_t* hint) {
        TQuickBtn* const button = MakeSymbolButton(this, name, bounds, glyph, hint);
        button->Tag = intptr_t(id);
        button->OnClick = Bind<&TSynthEditorForm::ButtonClick>(this);
        return button;
    };
    PlayBtn = make(TPlugButton::Play, L"PlayBtn", {5, 106, 31, 32}, L"g", L"|^^Space^Play / pause");
    StopBtn = make(TPlugButton::Stop, L"StopBtn", {34, 106, 31, 32}, L"v", L"|^^Space^Stop");
    MakeMomentary(*StopBtn);
    RecBtn = make(TPlugButton::Record, L"RecBtn", {63, 106, 31, 32}, L"i", L"|^^R ^Record impulse response");
    RecBtn->QuickFont().SetColor(0xEAEAEA);
    RecBtn->SetExtraColor(clRed);
    TrigImpBtn = make(TPlugButton::Trigger, L"TrigImpBtn", {97, 112, 20, 20}, L"\uF4A6",
                      L"|^^T^Trigger impulse to record response");
    MakeMomentary(*TrigImpBtn);

    const auto makeBox = [this](TPlugButton id, const wchar_t* name, const wchar_t* caption, const TBounds& bounds,
                                const wchar_t* hint) {
        auto* box = Make<TVectorCheckBox>(this, SynthPanel, name, bounds);
        box->Tag = intptr_t(id);
        box->QuickFont().SetName(L"P_Tiny");
        box->QuickFont().SetColor(ColorOf(CaptionColor));
        box->SetCaption(caption);
        box->SetCheckSize(9);
        box->SetFXType(FX_Blend);
        box->SetHint(hint);
        box->SetAnchors(anchoredRight);
        box->OnClick = Bind<&TSynthEditorForm::ButtonClick>(this);
        return box;
    };
    NormBtn =
        makeBox(TPlugButton::Normalize, L"NormBtn", L"NORMALIZE", {548, 5, 77, 15}, L"|Normalize impulse loudness");
    KbInputBtn = makeBox(TPlugButton::KeyboardInput, L"KbInputBtn", L"KB INPUT", {628, 5, 64, 15},
                         L"|Enable typing keyboard shortcuts");

    TabSel = Make<TQuickBtn>(this, SynthPanel, L"TabSel", {509, 76, 144, 24});
    TabSel->SetStyle(FS_VectorTransparent);
    TabSel->QuickFont().SetName(L"P_Large");
    TabSel->SetCaption(L"impulse");
    TabSel->SetHint(L"|^^I^Impulse response editor / equalizer");
    TabSel->SetAnchors(anchoredRight);
    TabSel->OnClick = Bind<&TSynthEditorForm::TabSelChange>(this);
    TabSel->OnPaintCaption = Bind<&TSynthEditorForm::TabSelPaintCaption>(this);

    LogoBtn = MakeSymbolButton(this, L"LogoBtn", {599, 24, 111, 43}, L"\uF019", L"", ColorOf(GlyphColor));
    LogoBtn->QuickFont().SetFile(L"CvLogos.cvfont");
    LogoBtn->QuickFont().SetHeight(40);
    LogoBtn->SetStayDown(false);
    LogoBtn->SetAnchors(anchoredRight);
    LogoBtn->FXWhen = FX_OnDemand;
    LogoBtn->OnMouseDown = Bind<&TSynthEditorForm::LogoBtnMouseDown>(this);
}

void TSynthEditorForm::BuildInfoLine() {
    BrowseBtn = MakeSymbolButton(this, L"BrowseBtn", {119, 148, 20, 20}, L"\uF4A7", L"|^dBrowse more impulses");
    MakeMomentary(*BrowseBtn);
    BrowseBtn->OnClick = Bind<&TSynthEditorForm::BrowseBtnClick>(this);
    BrowseBtn->OnMouseDown = Bind<&TSynthEditorForm::BrowseBtnMouseDown>(this);

    SmpRateLabel = MakeInfoLabel(this, L"SmpRateLabel", {4, 153, 64, 15}, L"|^dSample rate");
    NameLabel = MakeInfoLabel(this, L"NameLabel", {143, 153, 394, 15}, L"|^dTitle");
    NameLabel->SetOptions(NameLabel->Options() + loEndEllipsis);
    SelLabel = MakeInfoLabel(this, L"SelLabel", {451, 153, 155, 15}, L"");
    SelLabel->SetAlignment(taRightJustify);
    SelLabel->SetAnchors(anchoredRight);

    for (TQuickLabel* label : {SmpRateLabel, NameLabel, SelLabel})
        label->OnMouseDown = Bind<&TSynthEditorForm::SampleLabelMouseDown>(this);

    FormatIcon = MakeSymbolButton(this, L"FormatIcon", {71, 153, 20, 14}, L"32", L"|^^Press to convert^Bit depth");
    FormatIcon->QuickFont().SetName(L"P_Normal");
    FormatIcon->SetOptions(FormatIcon->Options() - tbTextCenterGlyph);  // on the line of the labels
    FormatIcon->OnClick = Bind<&TSynthEditorForm::FormatIconClick>(this);
    FormatIcon->OnGetText = Bind<&TSynthEditorForm::FormatIconGetText>(this);
    NumChansIcon =
        MakeSymbolButton(this, L"NumChansIcon", {91, 153, 20, 14}, L"\uF0C2", L"|^^Press to convert^Channels");
    NumChansIcon->OnClick = Bind<&TSynthEditorForm::FormatIconClick>(this);
    NumChansIcon->OnGetText = Bind<&TSynthEditorForm::NumChansIconGetText>(this);

    const auto make = [this](const wchar_t* name, int left, const wchar_t* glyph, const wchar_t* hint) {
        TQuickBtn* const button = MakeSymbolButton(this, name, {left, 147, 18, 21}, glyph, hint, ColorOf(DimColor));
        button->SetAnchors(anchoredRight);
        return button;
    };
    LatencyBtn = make(L"LatencyBtn", 615, L"\uF463", L"");
    MakeMomentary(*LatencyBtn);
    LatencyBtn->PopupButton = mbLeft;
    LatencyBtn->PopupAlign = Popup_Bottom;
    LatencyBtn->SetPopupMenu(DelayMenu);
    LatencyBtn->OnMouseWheel = Bind<&TSynthEditorForm::LatencyBtnMouseWheel>(this);
    ScrubBtn = make(L"ScrubBtn", 635, L"\uF0BE", L"|^^/*+-0^Scrub wheel");
    ScrubBtn->SetCursor(crSizeWE);
    MakeMomentary(*ScrubBtn);
    ScrubBtn->SetOptions(ScrubBtn->Options() + tbNoLostFocus);
    ScrubBtn->OnMouseDown = Bind<&TSynthEditorForm::ScrubBtnMouseDown>(this);
    ScrubBtn->OnMouseMove = Bind<&TSynthEditorForm::ScrubBtnMouseMove>(this);
    ScrubBtn->OnMouseUp = Bind<&TSynthEditorForm::ScrubBtnMouseUp>(this);
    VisBtn = make(L"VisBtn", 655, L"\uF499", L"|^d^^S ^Display waveform / spectrum");
    VisBtn->OnGetText = Bind<&TSynthEditorForm::VisBtnGetText>(this);
    VisBtn->OnClick = Bind<&TSynthEditorForm::VisBtnClick>(this);
    VisBtn->SetPopupMenu(WAVEditor->Menus->WAVOptionsMenu);
    CFEditingBtn = make(L"CFEditingBtn", 675, L"\uF49A", L"|^^C^Click-free (smooth) editing");
    CFEditingBtn->OnClick = Bind<&TSynthEditorForm::CFEditingBtnClick>(this);
    NoAutoScrollBtn = make(L"NoAutoScrollBtn", 695, L"\uF49B", L"|^^A^Disable autoscrolling");
    NoAutoScrollBtn->Tag = intptr_t(TPlugButton::NoAutoScroll);
    NoAutoScrollBtn->OnClick = Bind<&TSynthEditorForm::ButtonClick>(this);
    NoAutoScrollBtn->OnPaintCaption = Bind<&TSynthEditorForm::NoAutoScrollBtnPaintCaption>(this);
}

void TSynthEditorForm::BuildTools() {
    for (int i = 0; i < NumTools; i++) {
        const TToolLine& line = toolLines[i];
        auto* button = ToolButtons[size_t(i)] =
            MakeSymbolButton(this, line.Name, {0, 107, 26, 31}, line.Glyph, line.Hint);
        button->Tag = i;
        MakeMomentary(*button);
        button->SetAnchors(anchoredRight);
        button->OnClick = Bind<&TSynthEditorForm::ToolClick>(this);
        button->OnMouseDown = Bind<&TSynthEditorForm::ToolMouseDown>(this);
        if (i > UndoBtn && i != ScriptBtn) continue;
        button->SetPopupMenu(WAVEditor->Menus->WAVOptionsMenu);
        button->PopupButton = i == UndoBtn ? mbRight : mbLeft;
        button->PopupAlign = Popup_Bottom;
        button->BeforePopup = Bind<&TSynthEditorForm::MenuBtnBeforePopup>(this);
    }
    TQuickBtn* const drag = ToolButtons[DragBtn];
    drag->SetCursor(openHand);

    ToolButtons[SaveAsBtn]->OnMouseUp = Bind<&TSynthEditorForm::ToolMouseUp>(this);
    EnableTools(true);
    drag->OnMouseMove = Bind<&TSynthEditorForm::DragBtnMouseMove>(this);
}

void TSynthEditorForm::BuildEditors() {
    WAVEditor = Make<TMEnvEditor>(this, SynthPanel, L"WAVEditor", {0, 171, WindowWidth, 175});
    WAVEditor->SetAnchors(anchoredAll);
    WAVEditor->SettingsPath = L"Software\\Corvane\\Shared\\Plugins\\Halvorin";
    WAVEditor->Look->BaseColor = 0xBAB0AC;
    WAVEditor->Look->UpdateColors();
    WAVEditor->TimeScrollerHeight = -1;
    WAVEditor->TimeScroller->SetHeight(33);
    WAVEditor->ViewGradient = true;
    WAVEditor->Look->ShowLoadHint = true;
    WAVEditor->OnCopySample = Bind<&TSynthEditorForm::EditorCopySample>(this);
    WAVEditor->OnGetSettings = Bind<&TSynthEditorForm::EditorGetSettings>(this);
    WAVEditor->OnSetSettings = Bind<&TSynthEditorForm::EditorSetSettings>(this);
    WAVEditor->OnBeginUpdate = Bind<&TSynthEditorForm::EditorBeginUpdate>(this);
    WAVEditor->OnEndUpdate = Bind<&TSynthEditorForm::EditorEndUpdate>(this);
    WAVEditor->OnShowHint = Bind<&TSynthEditorForm::EditorShowHint>(this);
    WAVEditor->OnDispatcher = Bind<&TSynthEditorForm::EditorEvent>(this);

    EQPanel = Make<TWPControl>(this, SynthPanel, L"EQPanel", {0, 103, WindowWidth, 243});
    EQPanel->SetColor(2956566);
    EQPanel->SetAnchors(anchoredAll);
    EQPanel->Hide();
    EnvEditor = Make<TMEnvEditor>(this, EQPanel, L"EnvEditor", {0, 0, WindowWidth, 243});
    EnvEditor->SetAnchors(anchoredAll);
    EnvEditor->SettingsPath = L"Software\\Corvane\\Shared\\Plugins\\HalvorinEQ";
    EnvEditor->Look->BaseColor = WAVEditor->Look->BaseColor;
    EnvEditor->Look->PointStyle = 1;
    EnvEditor->Look->EnvColors[0] = TPixel(0xFF66C3E4);
    EnvEditor->Look->PointColors[0] = TPixel(0xFFF69B27);
    EnvEditor->Look->EnvColors[1] = BrightenPixel(EnvEditor->Look->EnvColors[0], 16);
    EnvEditor->Look->PointColors[1] = BrightenPixel(EnvEditor->Look->PointColors[0], 16);
    EnvEditor->Look->UpdateColors();
    SetUpFrequencyEditor(*EnvEditor);
    EnvEditor->OnShowHint = Bind<&TSynthEditorForm::EditorShowHint>(this);
    EnvEditor->OnEndUpdate = Bind<&TSynthEditorForm::EQEndUpdate>(this);
    EnvEditor->OnPaintGrid = Bind<&TSynthEditorForm::EQPaintBackground>(this);
    EnvEditor->OnGetValueHint = Bind<&TSynthEditorForm::EQValueText>(this);
}

void TSynthEditorForm::BuildMenus() {
    DelayMenu = Make<TQuickPopupMenu>(this, L"DelayMenu");
    const TNotifyEvent click = Bind<&TSynthEditorForm::SetLatencyMenuClick>(this);
    int tag = LatencyReset;
    for (const wchar_t* caption : {L"Reset", L"Set in ms", L"Set in samples"})
        AddQuickMenuItem(DelayMenu->Items(), DelayMenu->Items()->Count(), caption, click)->Tag = tag++;
    AddFileMenuItems();
}
