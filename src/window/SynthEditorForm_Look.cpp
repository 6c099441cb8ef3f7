// The panel's background, the texts about the sample, and what changes with size, tab and time.
#include <windows.h>

#include <algorithm>
#include <cmath>

#include "controls/buttons/CheckBoxes.h"
#include "controls/knobs/VectorWheel.h"
#include "controls/text/QuickLabels.h"
#include "core/AllTools.h"
#include "core/StoredText.h"
#include "dsp/EQCurves.h"
#include "dsp/SoundProcs_Texts.h"
#include "editor/EditorParts.h"
#include "graphics/AggRenderer.h"
#include "ui/AnimClock.h"
#include "ui/WallpaperPanels.h"
#include "window/SynthEditorForm.h"
#include "window/WindowColors.h"

// ---- Background

void TSynthEditorForm::PaintTopFrame(IAggRenderer& renderer, int width, float n) {
    // Builds the outline without painting it, so the caller sets fill and pen. A larger n lowers
    // the bottom edge twice, through s(92 + n) and through y. At scale 1 with a one-pixel line, n
    // = 0 puts that edge at 92.5 and n = 6 at 104.5.
    const TDispMetrics& m = SynthPanel->Metrics();
    const auto s = [&](float v) { return double(m.Scale(v)); };
    // The line runs along the middle of its pixels, and outside the picture at its other edges.
    const double w = width, left = -s(2), top = n + left, y = n + m.LineWidth / 2.0;
    // The bottom edge runs at low and steps up to high near the right, with an arc at both ends of
    // the step. At scale 1 and n = 0 that is 92.5 and 74.5, and the arcs meet the slopes at 77.5.
    // The corners count from the right edge, so a wider panel just lengthens the left part.
    const double radius = s(24), low = s(92 + n) + y, high = s(74 + n) + y, knee = s(77 + n) + y;
    renderer.BeginPath();
    renderer.MoveTo(left, top);
    renderer.LineTo(left, low);
    renderer.LineTo(w - s(235), low);
    renderer.LineTo(w - s(206), knee);
    renderer.ArcTo(radius, radius, 0, false, true, w - s(194), high);
    renderer.LineTo(w - s(61), high);
    renderer.ArcTo(radius, radius, 0, false, true, w - s(49), knee);
    renderer.LineTo(w - s(20), low);
    renderer.LineTo(w - left, low);
    renderer.LineTo(w - left, top);
    renderer.ClosePath();
}

// As wide as the panel; below the info line its last rows are repeated.
void TSynthEditorForm::PaintBackground() {
    const TDispMetrics& m = SynthPanel->Metrics();
    const auto s = [&](float v) { return m.Scale(v); };
    const int w = SynthPanel->Width(), h = s(180);
    TDIBmp dib(std::max(w, 1), h, 32);
    dib.StoreDPI(m.PPI);
    const TColor band = 0x2D343E, top = 0x262E34, ground = BandColor.Value;
    const auto bright = [](TColor c, int amount) { return TPixel(BrightenColor(c, amount) | 0xFF000000); };
    dib.GradientFillRect({0, 0, w, s(172)}, bright(band, -16), bright(band, 16), 256);

    IAggRenderer& r = *dib.GetRenderer();
    r.NoLine();
    // Largest first: a smaller outline covers the one before it except for a rim at the bottom,
    // and the rims together make a soft edge. The fill goes from 0x3C362B at n = 6 to 0x322C21 at
    // n = 1, with no carry between the channels.
    for (int n = 6; n >= 1; n--) {
        PaintTopFrame(r, w, float(n));
        r.SetFillColor(0xFF302A1F + uint32_t(n) * 0x020202);
        r.DrawPath(aggFillPath);
    }
    PaintTopFrame(r, w, 0);
    r.SetLineWidth(0.8 * m.LineWidthF);
    r.SetLineColor(0xFF4B3D3A);
    r.LinearGradient(w / 2.0, 0, w / 2.0, s(90), aggFill);
    dib.SetRendererShadeGradient(0xFF847E76, -62, -108, 0, 0, aggFill);
    r.DrawPath(aggFillThenStroke);

    dib.GradientFillRect({0, 0, w, s(33)}, bright(top, 16), bright(top, 1), 256);  // and so into the frame's
    dib.FillRect({0, s(105), w, s(105) + m.LineWidth}, bright(ground, 8));
    dib.GradientFillRect({0, s(106), w, s(111)}, bright(ground, -16), BandColor, 256);
    // Has to come before the line at 170 and the upright dividers, which it would paint over.
    dib.FillRect({0, s(111), w, h}, BandColor);
    dib.FillRect({0, s(170), w, s(170) + m.LineWidth}, TPixel(0xFF222630));
    for (const int x : {s(70), s(115), w - s(104)})
        dib.FillRect({x, s(145), x + m.LineWidth, s(166)}, TPixel(0xFF373B42));
    PaintBackgroundTexts(dib);
    // The top 172 rows stay as they are, which leaves the 8 rows up to 180 to be repeated on a
    // taller panel.
    SynthPanel->SetBorder({0, s(172), 0, 0});
    SynthPanel->SetWallPaper(dib);
}

// Draws into the picture before it becomes the wallpaper. The captions take their places from the
// current bounds of the knobs, so after a knob has moved PaintBackground must run again.
void TSynthEditorForm::PaintBackgroundTexts(TDIB& dib) {
    const TDispMetrics& m = SynthPanel->Metrics();
    const auto s = [&](float v) { return m.Scale(v); };
    const int w = dib.GetWidth();
    TQuickFont captions, small;
    captions.SetName(L"Arial");
    captions.SetAspect(0.65f);
    captions.SetFilter(QFF_Smoother);
    captions.SetHeight(m.ScaleF(16));
    captions.XSpacing = 0.65;
    captions.SetWeight(0.65f);
    // Takes over the settings of captions, so it has to stand before the lines that set what
    // differs.
    small.AssignFont(captions);
    small.SetAspect(0.9f);
    small.SetFilter(QFF_Default);
    small.SetHeight(m.ScaleF(9));

    // Colours such as dim have no alpha of their own, so they are made opaque here.
    const auto draw = [&](TQuickFont& font, const wchar_t* text, TRect rect, int flags, TPixel color) {
        dib.DrawText(font, text, rect, flags, TPixel(color.Value | 0xFF000000), 256);
    };
    TQuickFont glyphs;
    glyphs.SetName(L"P_CvGlyphs");
    glyphs.SetHeight(m.ScaleF(16));
    const TPixel lit = PixelOf(BrightenColor(ColorOf(GlyphColor), 32));
    for (const TKnobRow& row : KnobRows) {
        if (row.Look == TKnobLook::None) continue;
        const TRect r = Knobs[size_t(row.Knob)]->BoundsRect();
        // A caption hangs below its own knob and may be 6 wider on both sides, while the marks
        // share a fixed row from 74 to 86.
        draw(captions, row.Text, {r.Left - s(6), r.Bottom, r.Right + s(6), r.Bottom + s(19)}, 18, CaptionColor);
        draw(glyphs, row.Mark, {r.Left, s(74), r.Right, s(86)}, 26, row.Look == TKnobLook::Width ? lit : GlyphColor);
    }

    const TPixel dim{0x4C545A};
    draw(small, L"SAMPLERATE", {s(4), s(145), s(64), s(154)}, 24, dim);
    draw(small, L"FORMAT", {s(76), s(145), s(116), s(154)}, 24, dim);
    draw(small, L"TITLE", {s(143), s(145), s(183), s(154)}, 24, dim);
    draw(small, L"LENGTH / SEL", {w - s(168), s(145), w - s(108), s(154)}, 25, dim);
}

// ---- Size and tabs

void TSynthEditorForm::SynthPanelResize(TObject*) {
    if (!EqualizerView) return;  // not built yet
    DrawEqualizerView();
    // The picture is repeated downwards, so a new height alone needs no new painting.
    if (SynthPanel->Width() != SynthPanel->WallPaper().GetWidth()) PaintBackground();
    UpdateInfoText();
    LayOutTools();
    SynthPanel->Invalidate();
}

// Places the buttons from the right edge to the left with one common, odd width between 5 and the
// scaled 40. With 20 tools at scale 1, a panel of 823 gives (823 - 223) / 20 = 30, made odd as 29.
// On a very narrow panel the division can go below zero, and the minimum of 5 catches that.
void TSynthEditorForm::LayOutTools() {
    const TDispMetrics& m = SynthPanel->Metrics();
    int width = std::min((SynthPanel->Width() - m.Scale(223)) / NumTools, m.Scale(40));
    if (width % 2 == 0) width--;
    width = std::max(width, 5);
    int left = SynthPanel->Width();
    for (int i = NumTools - 1; i >= 0; i--) {
        left -= width;
        // The gap is taken after the width, so it lies to the right of the named button, between
        // it and the one placed before.
        if (i == FormatMenuBtn || i == RegionsMenuBtn || i == ScriptBtn || i == EqualizeBtn) left -= m.Scale(6);
        if (i == ZoomMenuBtn) left -= m.Scale(33);
        TQuickBtn& button = *ToolButtons[size_t(i)];
        button.SetBounds(left, button.Top(), width, button.Height());
    }
}

// Also called directly by the window's SetKnob, with a null sender, so the sender must stay
// unused.
void TSynthEditorForm::TabSelChange(TObject*) {
    const bool isEqualizer = TabSel->Down();
    EQPanel->SetLeft(0);
    EQPanel->SetVisible(isEqualizer);
    EQPanel->SetEnabled(isEqualizer);
    WAVEditor->SetEnabled(!isEqualizer && !RecBtn->Down());
    // Comes after EQPanel's visibility is set, because a hidden panel makes DrawEqualizerView
    // clear the picture instead of drawing it.
    DrawEqualizerView();
    ToolButtons[UndoBtn]->SetVisible(!isEqualizer);
    ActiveEditor = isEqualizer ? EnvEditor : WAVEditor;
    const TEditorMenus& menus = *ActiveEditor->Menus;
    // The panel has a popup menu while KbInputBtn is down, and it is the one of the editor that
    // was just made active.
    SynthPanel->SetPopupMenu(!KbInputBtn->Down() ? nullptr : isEqualizer ? menus.EnvOptionsMenu : menus.WAVOptionsMenu);
}

void TSynthEditorForm::TabSelPaintCaption(TObject*) {
    TDIB& dib = *TabSel->QuickCanvas().DIB;
    const TRect r = TabSel->GetClientRect();
    const bool isEqualizer = TabSel->Down();
    // The glow sits in the middle of the chosen half: at a width of 160 it is centred on 40 for
    // the impulse and on 120 for the equalizer.
    const float width = float(r.Width()), glow = isEqualizer ? width * 3 / 4 : width / 4;
    dib.GlowCircle(glow, 0, 0, width / 16, TPixel(0xFF8B9398), 1, 5);
    const auto draw = [&](const wchar_t* text, TRect rect, TPixel color) {
        dib.DrawText(TabSel->QuickFont(), text, rect, 26, TPixel(color.Value | 0xFF000000), 256);
    };
    const int middle = (r.Left + r.Right) / 2;
    draw(L"impulse", {r.Left, r.Top, middle, r.Bottom}, isEqualizer ? InactiveTabColor : ImpulseColor);
    draw(L"equalizer", {middle, r.Top, r.Right, r.Bottom}, isEqualizer ? EqualizerColor : InactiveTabColor);
}

// ---- The texts about the sample

static void DimLabel(TQuickLabel& label, bool dim) {
    label.SetShowDisabled(dim);
}

void TSynthEditorForm::UpdateInfoText() {
    const TWAVSample* const sample = WAVEditor->Sample;
    // Without a sample the labels keep what they showed before.
    if (!sample) return;
    TMEnvEditor& editor = *WAVEditor;
    bool hasData = sample->Length >= 1;
    DimLabel(*SmpRateLabel, !hasData);
    DimLabel(*SelLabel, !hasData);
    SmpRateLabel->SetCaption(IntToStr(Round(sample->SampleRate)) + L"Hz");
    FormatIcon->SetDown(sample->Format == sfFloat32);
    NumChansIcon->SetDown(sample->Channels == 2);

    String text, hint = L"|^d";
    if (editor.HasSelection()) {
        hint += L"Selection";
        AnsiString name;
        // SelEnd is the first frame after the selection, while FindRegion is given the last one
        // inside. A selection from frame 100 to 200 looks for a region from 100 to 199.
        const int first = Round(editor.View->TimeToSamples(editor.SelStart)),
                  last = Round(editor.View->TimeToSamples(editor.SelEnd)) - 1;
        if (sample->FindRegion(first, last, AllRegionKinds, &name) != NoRegion) hint += L": " + TextToString(name);
        text =
            editor.View->ValueText(axTime, editor.SelStart) + L" to " + editor.View->ValueText(axTime, editor.SelEnd);
    } else {
        hint += L"Length";
        text = editor.View->ValueText(axTime, editor.View->SamplesToTime(sample->Length));
    }
    constexpr const wchar_t* units[] = {L"samples", L"min:sec:ms", L"bar:beat:tick"};
    // The clamp keeps the index inside the three unit names, whatever format number the view
    // returns.
    SelLabel->SetHint(hint + L" (" + units[std::clamp(editor.View->EffectiveTimeFormat(), 0, 2)] + L")");
    SelLabel->QuickFont().SetColor(editor.HasSelection() ? SelectionColor : LengthColor);
    SelLabel->SetCaption(text);

    String title = sample->GetDisplayName();
    const bool isRecording = RecBtn->Down();
    if (isRecording) {
        title = L"RECORDING " + (title.empty() ? String() : L"in " + title);
        // A recording may still have no frames, but its title should not look disabled. The other
        // two labels were dimmed above by the real length.
        hasData = true;
    }
    NameLabel->QuickFont().SetColor(isRecording ? RecordingColor : InfoColor);
    NameLabel->SetCaption(title);
    // The name ends 4 short of SelLabel, and keeps a width of at least 1 when there is no room.
    NameLabel->SetWidth(std::max(SelLabel->Left() - NameLabel->Left() - SynthPanel->Metrics().Scale(4), 1));
    DimLabel(*NameLabel, !hasData);
}

void TSynthEditorForm::UpdateLatencyText() {
    // Frames become milliseconds by the reverb's own rate, not the sample's: 441 frames at 44100
    // Hz are 10 ms. With no latency the hint has just its title and the button is up.
    const int frames = Reverb.GetLatency();
    String text = L"|^^";
    if (frames)
        text += RoundToText(frames * 1000.0 / Reverb.GetSampleRate(), 2) + L" ms / " + IntToStr(frames) + L" samples";
    LatencyBtn->SetHint(text + L"^Latency");
    LatencyBtn->SetDown(frames != 0);
}

// ---- Captions of buttons that show their state

void TSynthEditorForm::VisBtnGetText(TObject*, int value, String& text) {
    text = value ? L"\uF49C" : L"\uF499";
}
void TSynthEditorForm::NumChansIconGetText(TObject*, int value, String& text) {
    text = value ? L"\uF438" : L"\uF437";
}
// UpdateInfoText puts this icon down for float samples, so a set value reads 32.
void TSynthEditorForm::FormatIconGetText(TObject*, int value, String& text) {
    text = value ? L"32" : L"16";
}
void TSynthEditorForm::NoAutoScrollBtnPaintCaption(TObject*) {
    TDIB& dib = *NoAutoScrollBtn->QuickCanvas().DIB;
    TRect r = NoAutoScrollBtn->GetClientRect();
    const bool isOff = NoAutoScrollBtn->Down();
    const TPixel color = isOff ? OpaquePixelOf(ColorOf(ButtonColor)) : OpaquePixelOf(ColorOf(DimColor));
    const TRect box = r;
    dib.DrawText(NoAutoScrollBtn->QuickFont(), NoAutoScrollBtn->Caption(), r, 26, color, 256);
    if (!isOff) return;
    const int inset = SynthPanel->Metrics().Scale(3);
    // Strikes the caption through from bottom left to top right. Right and Bottom lie one past the
    // last pixel, hence the - 1.
    dib.DrawLineF(float(box.Left + inset), float(box.Bottom - 1 - inset), float(box.Right - 1 - inset),
                  float(box.Top + inset), SynthPanel->Metrics().LineWidthF / 2, color, 0, 1);
}

// ---- Once per animation frame while the host shows the window

static double BrightnessOf(float level) {  // of the play cursor: 1 at full level, 0 at silence
    // The curve rises steeply at low levels so that quiet sound stays visible. Level 0 gives 1 -
    // (51 - 1) * 0.02 = 0, level 0.5 about 0.88 and level 1 gives 1. Louder levels are cut to 1.
    return 1 - (std::pow(51, 1 - std::min(level, 1.0f)) - 1) * 0.02;
}

void TSynthEditorForm::EditorTick() {
    // Stands before the test for a sample, so keys are released without one too.
    ReleaseLostKeys();
    const TReverbStatus status = Reverb.GetStatus();
    TMEnvEditor& editor = *WAVEditor;
    if (!editor.Sample) return;

    const double time = editor.View->SamplesToTime(status.PreviewPosition);
    // Speeds up to 1 in either direction give 0, 1.5 gives 32, and 5 or more gives the full 256 of
    // the second colour.
    const int fast = std::clamp(Round((std::fabs(status.PreviewSpeed) - 1) * 64), 0, 256);
    // Holds the peak: a louder level raises the meter at once, a quieter one lets it sink by the
    // 0.045 taken off below at each tick. Before the preview has begun it is -10, far below
    // silence.
    PreviewMeter = status.PreviewBegun ? std::max(PreviewMeter, float(BrightnessOf(status.PreviewLevel))) : -10;
    // A meter of 0.9 leaves the colour as it is, 1 brightens it by 13 and 0 darkens it by 115. At
    // -10 the lower bound of -255 applies. A colour that comes out black removes the cursor
    // instead of drawing it.
    const TColor color =
        BrightenColor(BlendColor(0xA8A8A8, 0x1050D0, fast), std::max(Round((PreviewMeter - 0.9) * 128), -255));
    if (!(color & 0xFFFFFF) || time < 0)
        editor.Markers->Remove(-1);
    else
        editor.Markers->ShowCursor(time, color);
    PreviewMeter -= 0.045f;

    if (!NoAutoScrollBtn->Down() && !status.PreviewStopped && !status.Recording) {
        // One second of samples in the view's time unit, divided by the grid step. If a second is
        // 2 units long and the step is 0.01, this is 200, above the limit of 128.
        const double stepsPerSecond =
            editor.View->SamplesToTime(editor.Sample->SampleRate) / editor.View->Axes[axTime].GridStep;
        editor.Markers->Follow(time, stepsPerSecond > 128);
    }

    const int now = int(GetTickCount());
    if (status.PreparingImpulse) {
        // The start is noted once per run of work; IsIndicating keeps later ticks from setting it
        // again.
        if (!IsIndicating) IndicatorStart = now;
        IsIndicating = true;
        const int shown = now - IndicatorStart - 100;  // short work shows nothing
        if (shown > 0) {
            // Masking with 1023 lets the wheel go round once in 1024 ms. It appears at 613 and
            // passes 0 when shown is 412.
            UpdateImpulseWheel->SetValue((shown + 612) & 1023);
            UpdateImpulseWheel->Show();
        }
    } else if (IsIndicating) {
        IsIndicating = false;
        UpdateImpulseWheel->Hide();
    }
}

// ---- The equaliser

void TSynthEditorForm::DrawEqualizerView() {
    // The picture is drawn here and then copied by EQPaintBackground, so a change of impulse, size
    // or tab shows after a call of this method. It is made in the size of EnvVisual, which is why
    // a resize calls it too.
    if (!EQPanel->Visible()) return EqualizerView->Clear();
    EqualizerView->Draw(0, Reverb.GetImpulse().Length - 1, EnvEditor->EnvVisual->Width(),
                        EnvEditor->EnvVisual->Height(), SynthPanel->Metrics());
    EnvEditor->Repaint();
}

void TSynthEditorForm::EQPaintBackground(TObject*) {
    EqualizerView->CopyTo(*EnvEditor->EnvVisual->QuickCanvas().DIB);
}

void TSynthEditorForm::EQValueText(TObject*, double value, int axis, String& text) {
    // On the time axis this editor has frequencies. Values on the other axis go through EQGain
    // before they become text.
    text = axis == axTime ? EqualizerView->FrequencyText(value) : GainToText(float(EQGain(value)));
}
