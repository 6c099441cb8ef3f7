#pragma once
// Where a finger was meant to land: Windows asks a window which of its parts lies nearest to the contact. Systems
// without these functions (they are never imported) take the contact's middle.
#include "vcl/WinControls.h"

void RegisterTouchHitTesting(HWND window);

// The answer to one WM_TOUCHHITTESTING: the nearest of the rectangles taken in, of equal ones the last.
class TTouchProximity {
public:
    explicit TTouchProximity(LPARAM input) : Input(input) {}
    void Take(TRect rect, TPoint screenOrigin);
    void TakeChildren(TWinControl& window);  // those without windows that are touch targets
    LRESULT Answer() const;

private:
    struct TEvaluation {
        uint16_t Score = 4095;  // the farthest
        POINT AdjustedPoint = {};
    };
    const LPARAM Input;
    TEvaluation Best;
};
