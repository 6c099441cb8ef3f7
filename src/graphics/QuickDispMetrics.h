#pragma once
// Display scale. The user interface is laid out for 96 pixels per inch and scaled when it is painted: controls ask one
// of the shared metrics below for pixel sizes. ScaleFactor moves in coarse steps, which keeps edges sharp;
// TrueScaleFactor follows the physical screen, for touch distances and the fineness of curves.
//
// UI thread. The values change only in ApplyDisplayPPIs; whoever keeps a pointer sees the new ones at its next paint.
#include "vcl/SysUtils.h"

class TDispMetrics {
public:
    constexpr TDispMetrics() = default;  // 96 pixels per inch

    void SetPPI(int ppi, int truePPI);
    void SetUniformPPI(int ppi) { SetPPI(ppi, ppi); }
    void SetLineScale(float factor);

    int Scale(float x) const;  // to whole pixels, rounded down: the one for sizes and positions of controls
    float ScaleF(float x) const { return x * ScaleFactor; }
    int TrueScale(float x) const;
    int TrueScaleRounded(float x) const { return TrueScale(x); }
    float TrueScaleF(float x) const { return x * TrueScaleFactor; }
    float UnscaleF(float x) const { return x * InvScaleFactor; }

    int PPI = 96;  // 96..384
    float ScaleFactor = 1, InvScaleFactor = 1;
    int TruePPI = 96;
    float TrueScaleFactor = 1;
    int LineWidth = 1, ThinLineWidth = 1;  // in pixels
    float LineWidthF = 1, ThinLineWidthF = 1;
    float LineFactor = 1, HalfLineFactor = 1;
    int IntScale = 1;  // ScaleFactor rounded down
};

extern TDispMetrics UnscaledMetrics;  // always 96; what a control uses until told otherwise
extern TDispMetrics MainMetrics;      // the plug-in's window
extern TDispMetrics PopupMetrics;     // menus and dialogs
extern TDispMetrics ToolbarMetrics;
extern TDispMetrics RoundedMetrics;  // whole multiples of 96

extern int CursorPPI;           // the setting for the glyph cursors; 0 follows the system
extern unsigned PPIFlags;       // bit 0: lines grow with the scale
extern int MonitorTruePPI;      // of the first monitor; 0 is unknown
extern int TwoTruePixels;       // a distance of two physical pixels at 96 per inch
extern String ScaleClipNotice;  // for the user, once a scale was too large for the desktop

// Reads screen and settings, then starts fonts and cursors. Once; later calls return at once.
void InitDisplayMetrics();
void DoneDisplayMetrics();
void LoadDisplaySettings();  // from the preferences that the maker's programs share
// Values below 96 follow the main scale, and that one the screen.
void ApplyDisplayPPIs(int main, int popups, int toolbars, int rounded, int truePPI);
