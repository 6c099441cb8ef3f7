/*
 * Answers the system's question which touch target lies nearest to a finger. A window registers
 * first; for each touch, the candidates are then offered through Take, which keeps the best
 * evaluation, and Answer packs it into the message result. Where the system lacks these functions,
 * the steps do nothing and the answer is 0.
 */
#include "ui/TouchHitTest.h"

#include "ui/QuickControls.h"

namespace {
// The functions of Windows 8 and later; null elsewhere.
struct TTouchFunctions {
    BOOL(WINAPI* Register)(HWND, ULONG);
    BOOL(WINAPI* Evaluate)(const RECT*, const void* input, void* evaluation);
    LRESULT(WINAPI* Pack)(const void* input, const void* evaluation);
};

// Not kept: a static that is initialised at its first use leaks handles whenever the plug-in's library is unloaded.
TTouchFunctions TouchFunctions() {
    // This takes no reference to the library, so there is nothing to release.
    const HMODULE user = GetModuleHandleW(L"user32.dll");
    const auto find = [user](const char* name) { return reinterpret_cast<void*>(GetProcAddress(user, name)); };
    return {reinterpret_cast<decltype(TTouchFunctions::Register)>(find("RegisterTouchHitTestingWindow")),
            reinterpret_cast<decltype(TTouchFunctions::Evaluate)>(find("EvaluateProximityToRect")),
            reinterpret_cast<decltype(TTouchFunctions::Pack)>(find("PackTouchHitTestingProximityEvaluation"))};
}
}  // namespace

void RegisterTouchHitTesting(HWND window) {
    constexpr ULONG client = 1;
    if (TouchFunctions().Register) TouchFunctions().Register(window, client);
}

void TTouchProximity::Take(TRect rect, TPoint origin) {
    if (!TouchFunctions().Evaluate) return;
    // The evaluation works in screen coordinates: a rectangle 0, 0, 20, 10 with its origin at 300,
    // 200 becomes 300, 200, 320, 210.
    const RECT screen = {rect.Left + origin.X, rect.Top + origin.Y, rect.Right + origin.X, rect.Bottom + origin.Y};
    TEvaluation evaluation;
    // A lower score is better, and at equal scores the later candidate wins, so the order of the
    // calls matters.
    if (TouchFunctions().Evaluate(&screen, reinterpret_cast<const void*>(Input), &evaluation) &&
        evaluation.Score <= Best.Score)
        Best = evaluation;
}

void TTouchProximity::TakeChildren(TWinControl& window) {
    for (TControl* child : window.GraphicControls())
        if (IsTouchTargetChild(child)) Take(child->GetClientRect(), child->GetClientOrigin());
}

LRESULT TTouchProximity::Answer() const {
    return TouchFunctions().Pack ? TouchFunctions().Pack(reinterpret_cast<const void*>(Input), &Best) : 0;
}
