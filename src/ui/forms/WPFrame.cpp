/*
 * Settles the window style first, then builds the contents during loading.
 */
#include "ui/forms/WPFrame.h"

#include "vcl/Building.h"

TWPFrame::TWPFrame() {
    ControlStyle += csAcceptsControls;
}

void TWPFrame::AfterCreation() {
    UpdateWindowStyle();
    TLoading loading(this);
    Build();
    loading.Finish();
}
