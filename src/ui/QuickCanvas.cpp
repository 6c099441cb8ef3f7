/*
 * Finds a control's quick canvas and reads or sets the flags and display scale kept there.
 */
#include "ui/QuickCanvas.h"

#include "vcl/WinControls.h"

TQuickControlCanvasEx* QuickCanvasOf(const TControl* control) {
    return control ? dynamic_cast<TQuickControlCanvasEx*>(control->FCanvas.get()) : nullptr;
}

int GetControlQuickFlags(const TControl* control) {
    const auto* canvas = QuickCanvasOf(control);
    return canvas ? canvas->QuickFlags : 0;
}

const TDispMetrics& GetControlDispMetrics(const TControl* control) {
    const auto* canvas = QuickCanvasOf(control);
    return canvas ? *canvas->DispMetrics : UnscaledMetrics;
}

// Stores the address, so the metrics must outlive their use. Children are reached even below a
// window without a quick canvas.
void SetControlDispMetrics(TControl* control, const TDispMetrics& metrics) {
    if (auto* canvas = QuickCanvasOf(control)) canvas->DispMetrics = &metrics;
    if (const auto* window = dynamic_cast<TWinControl*>(control))
        for (int i = 0; i < window->ControlCount(); i++) SetControlDispMetrics(window->Controls(i), metrics);
}
