#pragma once
// How forms and frames are described: one Build function, one line for each control, then its properties. To move a
// button, edit its line.
//
//     void TNameForm::Build() {
//         TVectorForm::Build();
//         SetCaption(L"Name");
//         SetClientSize(220, 60);
//
//         NameEdit = Make<TQuickEdit>(this, L"NameEdit", {8, 8, 204, 20});
//         NameEdit->SetAnchors({akLeft, akTop, akRight});
//         NameEdit->OnChange = Bind<&TNameForm::NameEditChange>(this);
//
//         Buttons = Make<TVectorPanel>(this, L"Buttons", {0, 34, 220, 26});
//         OkBtn = Make<TQuickBtn>(this, Buttons, L"OkBtn", {160, 3, 52, 20});
//
//         Menu = Make<TQuickPopupMenu>(this, L"Menu");   // not a control
//     }
//
// While a form is being built, its controls are loading (csLoading): setters store and don't act on each other. When
// the outermost Build has returned, each of them, parents first, gets Loaded.
#include "vcl/WinControls.h"

struct TBounds {
    int Left, Top, Width, Height;
};

class TLoading {
public:
    explicit TLoading(TComponent* root);
    TLoading(const TLoading&) = delete;
    TLoading& operator=(const TLoading&) = delete;
    ~TLoading();                             // ends without Loaded when Build raised
    void Finish();                           // the outermost one runs Loaded
    static void Add(TComponent* component);  // a component that is being made; nothing outside a Build
};

// Owner is the form or frame that is being built, parent the control in which this one lies.
template <class T>
T* Make(TComponent* owner, TWinControl* parent, const wchar_t* name, const TBounds& bounds) {
    T* control = Create<T>(owner);
    TLoading::Add(control);
    control->Name = name;
    control->SetParent(parent);
    control->SetBounds(bounds.Left, bounds.Top, bounds.Width, bounds.Height);
    return control;
}
template <class T>
T* Make(TWinControl* form, const wchar_t* name, const TBounds& bounds) {
    return Make<T>(form, form, name, bounds);
}
template <class T>
T* Make(TComponent* owner, const wchar_t* name) {
    T* component = Create<T>(owner);
    TLoading::Add(component);
    component->Name = name;
    return component;
}
