#include "graphics/TouchTools.h"

#include "graphics/InterfacePreferences.h"
#include "graphics/QuickCursors.h"
#include "graphics/QuickDispMetrics.h"

TTouchEngine* TouchEngine = nullptr;
int InputDeviceType = 0;

void TTouchContact::RestartIfDown() {
    if (!IsDown()) return;
    StartX = X;
    StartY = Y;
    StartTime = MarkTime = Time;
}

bool TTouchContact::GetDelta(float& dx, float& dy) const {
    if (!(Flags & (Move | Down | Up))) return false;
    dx = (X - StartX) / MainMetrics.TrueScaleFactor;
    dy = (Y - StartY) / MainMetrics.TrueScaleFactor;
    return true;
}

int TTouchEngine::IndexOfControl(const TControl* control) const {
    for (size_t i = 0; i < Contacts.size(); i++)
        if (Contacts[i].Control == control) return int(i);
    return -1;
}

TControl* TTouchEngine::FindTouchControl(TPoint) const {
    return nullptr;
}

void TTouchEngine::ClearTarget() {
    Target = nullptr;
    Contacts.clear();
}

void TTouchEngine::HandleTouch(TWinControl&, uintptr_t, intptr_t) {}
void TTouchEngine::HandleInputs(TWinControl&, std::span<const TTouchInput>) {}

void SetInputDeviceType(int value, unsigned flags) {
    if (value != InputDeviceType) {
        InputDeviceType = value;
        if (!(flags & KeepCursors)) RegisterGlyphCursors();
    }
    if (InterfacePreferences) InterfacePreferences->ResetMenuLook();
}

void StartTouchTools() {
    if (!TouchEngine) TouchEngine = new TTouchEngine;
}

void StopTouchTools() {
    delete TouchEngine;
    TouchEngine = nullptr;
}
