/*
 * Keeps the interface preferences and joins units that don't know each other through pointers.
 * StartInterfaceSettings hands the wait cursor's routines and a preferences object to the code
 * below, while menus above hook in through two function pointers, which are skipped while null.
 * Setters store the value before they tell the menus, so a hook reads the new one.
 */
#include "ui/InterfaceSettings.h"

#include "core/QuickRegistry.h"
#include "core/WinTools.h"
#include "graphics/InterfacePreferences.h"
#include "graphics/QuickCursors.h"
#include "ui/AnimClock.h"
#include "ui/LayeredAnims.h"
#include "vcl/Application.h"

bool GlobalHighVisibility = false;
int FancyAnimationLevel = 2;
bool MenuTransparency = true;
void (*OnMenuSettingsChange)() = nullptr;
void (*OnResetMenuLook)() = nullptr;

static void TellMenus() {
    if (OnMenuSettingsChange) OnMenuSettingsChange();
}

void SetFancyAnimationLevel(int value) {
    if (value == FancyAnimationLevel) return;
    FancyAnimationLevel = value;
    TellMenus();
}

void SetMenuTransparency(bool value) {
    MenuTransparency = value;
    TellMenus();
}

void LoadHighVisibility() {
    TQuickRegIniFile settings(L"");
    // The present value is the default, so a missing entry changes nothing.
    GlobalHighVisibility =
        settings.ReadInteger(L"Software\\Corvane\\Shared\\General", L"High Visibility", GlobalHighVisibility) != 0;
}

namespace {
// The display settings come from below, where nobody knows of animations and menus.
class TInterfacePreferences : public IInterfacePreferences {
public:
    // The leading colons reach the free function; without them the method would call itself
    // without end.
    void SetFancyAnimationLevel(int level) override { ::SetFancyAnimationLevel(level); }
    void SetUISmoothingFactor(int factor) override { ::SetUISmoothingFactor(factor); }
    void SetMenuTransparency(bool enabled) override { ::SetMenuTransparency(enabled); }
    void ResetMenuLook() override {
        if (OnResetMenuLook) OnResetMenuLook();
    }
} preferences;
}  // namespace

// The wait cursor is one of our own glyph cursors, or an arrow with an animation beside it.
constexpr int crWaitGlyph = 213;
static void ShowWaitGlyph() {
    const bool isAnimated = FancyAnimationLevel >= 3;
    SetCursor(Screen->Cursors(isAnimated ? crArrow : crWaitGlyph));
    if (isAnimated) BeginWaitAnimation();
}

void StartInterfaceSettings() {
    ShowWaitLook = ShowWaitGlyph;
    // Fits both looks: without a ring EndWaitAnimation returns at once.
    HideWaitLook = EndWaitAnimation;
    InterfacePreferences = &preferences;
    LoadHighVisibility();
}
