#include "graphics/QuickDispMetrics.h"

#include <algorithm>
#include <climits>

#include "core/QuickRegistry.h"
#include "core/VistaUtil.h"
#include "graphics/DIBmp.h"
#include "graphics/FontLibrary.h"
#include "graphics/InterfacePreferences.h"
#include "graphics/QuickCursors.h"
#include "graphics/TouchTools.h"

constinit TDispMetrics UnscaledMetrics, MainMetrics, PopupMetrics, ToolbarMetrics, RoundedMetrics;
int CursorPPI = 0;
unsigned PPIFlags = 0;
int MonitorTruePPI = 0;
int TwoTruePixels = 2;
String ScaleClipNotice;

static bool Initialised = false;
constexpr int StandardPPI = 96;

static int RoundDown(double x) {
    return Round(x - 0.4999999701976776);
}

void TDispMetrics::SetPPI(int ppi, int truePPI) {
    const double exact = std::clamp(ppi, StandardPPI, 4 * StandardPPI) / double(StandardPPI);
    // Quarter steps below 2, half steps from there.
    ScaleFactor = exact < 2 ? Round(exact * 4) * 0.25F : Round(exact * 2) * 0.5F;
    PPI = Round(ScaleFactor * StandardPPI);
    InvScaleFactor = 1 / ScaleFactor;
    TruePPI = truePPI;
    TrueScaleFactor = float(truePPI / double(StandardPPI));
    const bool linesGrow = PPIFlags & 1;
    SetLineScale(PPI == StandardPPI ? 1 : linesGrow ? ScaleFactor : std::max(1.0F, ScaleFactor * 0.5F));
    IntScale = RoundDown(ScaleFactor);
    TwoTruePixels = TrueScaleRounded(2);
}

void TDispMetrics::SetLineScale(float factor) {
    LineWidth = RoundDown(factor);
    ThinLineWidth = std::max(1, RoundDown(factor * 0.55));
    LineWidthF = float(LineWidth);
    ThinLineWidthF = float(ThinLineWidth);
    LineFactor = factor;
    HalfLineFactor = std::max(1.0F, factor * 0.5F);
}

int TDispMetrics::Scale(float x) const {
    return RoundDown(x * ScaleFactor);
}

int TDispMetrics::TrueScale(float x) const {
    return RoundDown(x * TrueScaleFactor);
}

static int ScreenPPI() {
    const HDC screen = GetDC(nullptr);
    const int ppi = GetDeviceCaps(screen, LOGPIXELSY);
    ReleaseDC(nullptr, screen);
    return ppi;
}

// What the first monitor says of its own pixels; 0 when unknown.
static int ReadMonitorPPI() {
    UINT x = 0, y = 0;
    const HMONITOR first = MonitorFromPoint({0, 0}, MONITOR_DEFAULTTOPRIMARY);
    constexpr int rawDPI = 2;
    if (!WinApiEntries.GetDpiForMonitor || !first || FAILED(WinApiEntries.GetDpiForMonitor(first, rawDPI, &x, &y)))
        return 0;
    return int(std::clamp<uint64_t>((uint64_t(x) + y) / 2, StandardPPI, 400));
}

void ApplyDisplayPPIs(int main, int popups, int toolbars, int rounded, int truePPI) {
    if (main < StandardPPI) main = std::max(ScreenPPI(), StandardPPI);
    if (popups < StandardPPI) popups = main;
    if (toolbars < StandardPPI) toolbars = main;
    const int limit = GetSystemMetrics(SM_CYVIRTUALSCREEN) * StandardPPI / 512;
    for (int* ppi : {&main, &popups, &toolbars})
        if (*ppi > limit) {
            *ppi = limit;
            ScaleClipNotice = L"The GUI scaling factor has been clipped for safety on this desktop.";
        }
    if (rounded < StandardPPI) rounded = main;
    rounded = int((int64_t(rounded) + StandardPPI / 2) / StandardPPI * StandardPPI);
    if (truePPI < StandardPPI) truePPI = MonitorTruePPI ? MonitorTruePPI : main;

    MainMetrics.SetPPI(main, truePPI);
    PopupMetrics.SetPPI(popups, truePPI);
    ToolbarMetrics.SetPPI(toolbars, truePPI);
    RoundedMetrics.SetPPI(rounded, truePPI);
    SetInputDeviceType(InputDeviceType, 0);
    FlushScratchDIBPool();
}

// A setting that is missing leaves what it feeds alone.
template <class Setter>
static void ApplySetting(const TQuickRegIniFile& settings, const wchar_t* section, const wchar_t* name, Setter set) {
    const int value = settings.ReadInteger(section, name, INT_MIN);
    if (value != INT_MIN) set(value);
}

void LoadDisplaySettings() {
    const TQuickRegIniFile settings;
    const wchar_t* const section = L"Software\\Corvane\\Shared\\General";
    const auto read = [&](const wchar_t* name) { return settings.ReadInteger(section, name, 0); };

    ApplySetting(settings, section, L"Input device type", [](int value) { SetInputDeviceType(value, KeepCursors); });
    if (IInterfacePreferences* const preferences = InterfacePreferences) {
        ApplySetting(settings, section, L"Fancy animations",
                     [=](int value) { preferences->SetFancyAnimationLevel(value); });
        ApplySetting(settings, section, L"Smoothing factor",
                     [=](int value) { preferences->SetUISmoothingFactor(value); });
        ApplySetting(settings, section, L"Menu transparency",
                     [=](int value) { preferences->SetMenuTransparency(value != 0); });
    }
    CursorPPI = read(L"Cursors PPI");
    PPIFlags = unsigned(settings.ReadInteger(section, L"PPI flags", 1));
    ApplyDisplayPPIs(read(L"Main PPI"), read(L"Popups PPI"), read(L"Toolbars PPI"), read(L"Rounded PPI"),
                     read(L"True PPI"));
}

void InitDisplayMetrics() {
    if (Initialised) return;
    Initialised = true;
    MonitorTruePPI = ReadMonitorPPI();
    if (!WinApiEntries.IsProcessDPIAware || WinApiEntries.IsProcessDPIAware()) {
        const int ppi = ScreenPPI();
        ApplyDisplayPPIs(ppi, ppi, ppi, ppi, ppi);
    }
    LoadDisplaySettings();
    InitQuickFont();
    RegisterGlyphCursors();
}

void DoneDisplayMetrics() {
    if (!Initialised) return;
    Initialised = false;
    UnregisterGlyphCursors();
    ScaleClipNotice.clear();
}
