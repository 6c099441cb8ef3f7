/*
 * Checks how a PPI becomes scale factors and line widths, and how the global metrics are loaded
 * from the user's preferences. The first tests set up metrics of their own; the last one writes to
 * a redirected registry, calls LoadDisplaySettings and compares the globals with metrics
 * calculated here. PPIFlags and ScaleClipNotice are shared by the whole process, so what a test
 * leaves in them stays.
 */
#include "graphics/QuickDispMetrics.h"

#include <gtest/gtest.h>
#include <windows.h>

#include "core/QuickRegistry.h"

TEST(QuickDispMetrics, ScaleMovesInStepsThatKeepEdgesSharp) {
    const struct {
        int ppi, stepped;
        float scale;
        int lineWidth, intScale;
    } cases[] = {{50, 96, 1, 1, 1},   {108, 96, 1, 1, 1},  {120, 120, 1.25F, 1, 1}, {132, 144, 1.5F, 1, 1},
                 {192, 192, 2, 2, 2}, {216, 192, 2, 2, 2}, {240, 240, 2.5F, 2, 2},  {264, 288, 3, 3, 3},
                 {312, 288, 3, 3, 3}, {360, 384, 4, 4, 4}, {900, 384, 4, 4, 4}};
    PPIFlags = 1;
    for (const auto& c : cases) {
        TDispMetrics metrics;
        metrics.SetUniformPPI(c.ppi);
        EXPECT_EQ(metrics.PPI, c.stepped) << c.ppi;
        EXPECT_EQ(metrics.ScaleFactor, c.scale) << c.ppi;
        EXPECT_EQ(metrics.LineWidth, c.lineWidth) << c.ppi;
        EXPECT_EQ(metrics.ThinLineWidth, c.ppi >= 360 ? 2 : 1) << c.ppi;
        EXPECT_EQ(metrics.IntScale, c.intScale) << c.ppi;
        EXPECT_EQ(metrics.TruePPI, c.ppi);  // the physical scale is never stepped
    }
    PPIFlags = 0;  // lines grow half as fast
    TDispMetrics metrics;
    metrics.SetUniformPPI(192);
    EXPECT_EQ(metrics.LineWidth, 1);
}

TEST(QuickDispMetrics, PixelSizesAreRoundedDown) {
    TDispMetrics metrics;
    EXPECT_EQ(metrics.Scale(0.4F), 0);
    EXPECT_EQ(metrics.Scale(-3), -3);
    metrics.SetPPI(120, 192);
    // At 120 PPI the scale is 1.25, and 12.5 becomes 12. TrueScale goes by the second argument
    // instead: 192 / 96 doubles the 2. Below, 3 * 1.5 = 4.5 becomes 4.
    EXPECT_EQ(metrics.Scale(10), 12);
    EXPECT_EQ(metrics.TrueScale(2), 4);
    EXPECT_EQ(TwoTruePixels, 4);
    metrics.SetUniformPPI(144);
    EXPECT_EQ(metrics.Scale(3), 4);
}

// What the user set in the host's preferences, in a registry of the test's own.
class Preferences {
public:
    Preferences() {
        EXPECT_EQ(RegCreateKeyW(HKEY_CURRENT_USER, Root, &Key), ERROR_SUCCESS);
        // From here on, whatever this process opens under HKEY_CURRENT_USER lands in the test's
        // key.
        EXPECT_EQ(RegOverridePredefKey(HKEY_CURRENT_USER, Key), ERROR_SUCCESS);
    }
    Preferences(const Preferences&) = delete;
    Preferences& operator=(const Preferences&) = delete;
    ~Preferences() {
        // The redirection has to end first: Root lies under the real HKEY_CURRENT_USER and
        // wouldn't be found for deletion through the redirected one.
        RegOverridePredefKey(HKEY_CURRENT_USER, nullptr);
        RegCloseKey(Key);
        RegDeleteTreeW(HKEY_CURRENT_USER, Root);
    }
    void Set(const wchar_t* name, int value) {
        TQuickRegIniFile().WriteInteger(L"Software\\Corvane\\Shared\\General", name, value);
    }

private:
    static constexpr const wchar_t* Root = L"Software\\HalvorinMetricsTest";
    HKEY Key = nullptr;
};

TEST(QuickDispMetrics, FollowsThePreferencesButNeverOutgrowsTheDesktop) {
    Preferences preferences;
    // The largest PPI at which 512 unscaled pixels still fit the desktop's height: 1080 rows give
    // 202, so 192 passes; 768 rows give 144, and 192 is cut.
    const int limit = GetSystemMetrics(SM_CYVIRTUALSCREEN) * 96 / 512;
    for (const int ppi : {96, 144, 192}) {
        preferences.Set(L"Main PPI", ppi);
        preferences.Set(L"Popups PPI", 96);
        LoadDisplaySettings();
        TDispMetrics expected;
        expected.SetUniformPPI(std::min(ppi, limit));
        EXPECT_EQ(MainMetrics.PPI, expected.PPI);
        EXPECT_EQ(ToolbarMetrics.PPI, expected.PPI);
        EXPECT_EQ(PopupMetrics.PPI, 96);
        EXPECT_EQ(UnscaledMetrics.PPI, 96);
        EXPECT_EQ(ScaleClipNotice.empty(), ppi <= limit);
    }
    preferences.Set(L"Main PPI", 96);
    for (const auto& [rounded, result] : {std::pair{150, 192}, {143, 96}}) {
        preferences.Set(L"Rounded PPI", rounded);
        LoadDisplaySettings();
        EXPECT_EQ(RoundedMetrics.PPI, result);
    }
    ScaleClipNotice.clear();
}
