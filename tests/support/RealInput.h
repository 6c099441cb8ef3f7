#pragma once
// Drives windows as a person does: the mouse and the keyboard through Windows' own input queue, and pictures of the
// screen to look at. Coordinates are those of the screen.
//
// By hand, on a display of its own:
//     cmake/wine-window build/win/bin/test_vcl.exe --gtest_filter='Form*'
//
// In CoreUnits lies what forms need, and the test programs start it.
#include <string>

#include "vcl/Types.h"

enum class TButton { Left, Right, Middle };

// Handles messages for that long, and longer on a machine so busy that hardly any would get their turn. Each function
// below ends with it.
void Pump(int milliseconds = 30);
// Handles them until the condition holds: what happens by itself gets the time that a busy machine takes for it.
template <class TCondition>
bool PumpUntil(const TCondition& condition) {
    for (int i = 0; i < 1000 && !condition(); ++i) Pump(10);
    return condition();
}
extern void (*HandleMessages)();  // all that wait; the application's own loop, unless a test has another one
extern bool IsFinger;             // the mouse marked as Windows marks the one that it makes of a finger
extern bool PumpAfterInput;       // False while a modal loop (a menu, a dialog) handles them itself

void MoveMouse(int x, int y);
void PressMouse(TButton button = TButton::Left);
void ReleaseMouse(TButton button = TButton::Left);
void ClickAt(int x, int y, TButton button = TButton::Left);
void DoubleClickAt(int x, int y);
void DragMouse(TPoint from, TPoint to, int steps = 8);
void RollWheel(int delta);                             // 120 for a notch
void TurnWheel(int notches, bool horizontal = false);  // positive: away from the user

void PressKey(int virtualKey);
void ReleaseKey(int virtualKey);
void TypeKey(int virtualKey, int modifier = 0);  // modifier: VK_CONTROL ...
void TypeText(const std::wstring& text);

// The rectangle of the screen, or all of it, as a PNG file: a path as Windows sees it.
void SaveScreenshot(const std::wstring& file, TRect area = {});
TColor ScreenPixel(int x, int y);
