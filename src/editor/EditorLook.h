#pragma once
// How the editor looks: colours, which follow from one (EditorColors.h), fonts, and the way that curves are drawn.
#include <vector>

#include "editor/EditorColors.h"
#include "graphics/QuickFont.h"

class TMEnvEditor;
class TWPControl;

enum TMEStyle : uint8_t { MES_Embedded, MES_Alone };

class TEditorLook : public TEditorColors {
public:
    explicit TEditorLook(TMEnvEditor& editor) : Editor(editor) {}

    TMEStyle Style = MES_Embedded;
    bool ShowLoadHint = false, ZeroLineFromEnvelope = true;
    double ZeroLevel = 0;  // to which curves are filled
    int PointStyle = 0;    // 0 dots, 1 rings, 2 dots with a dark centre
    float HotGlow = 0.25f, CurveWidth = 0;
    int BorderSize = 0;                // the editor paints that much around itself
    int MarkerBoxSize = 0;             // height of region labels
    TQuickFont Fonts[4];               // names and note names; root notes; glyphs; the load hint
    std::vector<float> LevelGradient;  // a brightness for each row; the painter fills it when it is empty

    void SetStyle(TMEStyle style);
    void UpdateColors();
    void ColorizePanel(TWPControl* panel);
    void UpdateGridColor();
    void UseToolColors();
    void UpdateStyleMetrics();
    void UpdateFonts();

private:
    TMEnvEditor& Editor;
};
