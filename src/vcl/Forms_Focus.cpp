// Which control of which form has the focus, and who hears of it.
#include <algorithm>

#include "vcl/Forms.h"

void TForm::SetActive(bool active) {
    FActive = active;
    if (!active) return;
    if (!FActiveControl && FocusesFirst) FActiveControl = FindNextControl(nullptr, true, true, false);
    SetWindowFocus();
}

void TForm::SetWindowFocus() {
    TWinControl* control = FActiveControl;
    if (!control || !control->CanFocus()) control = this;
    ::SetFocus(control->Handle());
}

void TForm::SetFocus() {
    if (FActive || !Visible() || !Enabled()) return;
    if (Parent()) return TWinControl::SetFocus();
    SetWindowFocus();
}

void TForm::SetActiveControl(TWinControl* control) {
    if (control == FActiveControl) return;
    if (control && (control == this || GetParentForm(control) != this || (!IsLoading() && !control->CanFocus())))
        return;
    FActiveControl = control;
    if (!IsLoading() && FActive) SetWindowFocus();
}

void TForm::FocusControl(TWinControl* control) {
    if (control == this) control = nullptr;
    const bool wasActive = FActive;
    const bool same = control == FActiveControl;
    SetActiveControl(control);
    // The focus may be with somebody who isn't the active control.
    if (!wasActive || same) SetWindowFocus();
}

void TForm::DefocusControl(TWinControl* control, bool removing) {
    if (removing && FFocusedControl && control->ContainsControl(FFocusedControl)) FFocusedControl = control->Parent();
    if (control != this && FActiveControl && control->ContainsControl(FActiveControl)) SetActiveControl(nullptr);
}

bool TForm::SetFocusedControl(TWinControl* control) {
    FActiveControl = control == this ? nullptr : control;
    Screen->FActiveForm = this;
    Screen->FActiveControl = control;
    auto& forms = Screen->FForms;
    const auto place = std::find(forms.begin(), forms.end(), this);
    if (place != forms.end()) std::rotate(forms.begin(), place, place + 1);
    if (control->ControlState.Has(csFocusing)) return true;

    TWeakRef self(this);
    TWeakRef target(control);
    struct TFocusing {
        TWeakRef<TWinControl>& Target;
        ~TFocusing() {
            if (Target) Target->ControlState -= csFocusing;
        }
    } const focusing{target};
    control->ControlState += csFocusing;
    // Each of these runs foreign code, which may move the focus on or free anybody.
    const auto goOn = [&] { return self && target && GetFocus() == target->WindowHandle(); };
    if (Screen->FFocusedForm != this) {
        TForm* const before = Screen->FFocusedForm;
        Screen->FFocusedForm = this;
        if (before) before->Perform(CM_DEACTIVATE);
        if (!goOn()) return false;
        Perform(CM_ACTIVATE);
        if (!goOn()) return false;
    }
    if (!FFocusedControl) FFocusedControl = this;
    while (FFocusedControl && !FFocusedControl->ContainsControl(control)) {
        TWinControl* const left = FFocusedControl;
        FFocusedControl = left->Parent();
        left->DoExit();
        if (!goOn()) return false;
    }
    while (FFocusedControl != control) {
        TWinControl* entered = control;
        while (entered->Parent() && entered->Parent() != FFocusedControl) entered = entered->Parent();
        FFocusedControl = entered;
        entered->DoEnter();
        if (!goOn()) return false;
    }
    Perform(CM_FOCUSCHANGED, 0, LPARAM(control));
    return true;
}

void TForm::Activate() {
    if (OnActivate) OnActivate(this);
}

void TForm::Deactivate() {
    if (OnDeactivate) OnDeactivate(this);
}
