/*
 * Writes and reads window placements, control values and plain variables through a TRegIniFile. A
 * placement has a key of its own, made of the section and the control's name, while values lie
 * directly in the section. Reading passes the present value as the default or tests for a marker,
 * which is how missing entries change nothing. For forms the normal bounds are kept apart from the
 * state, so a maximized form still knows the size it returns to.
 */
#include "ui/forms/SaveToReg.h"

#include "ui/forms/CustomForms.h"

// ---- Placement

enum TStoredState { ssNormal, ssCaptionized, ssMaximized };

static String PlacementKey(const String& section, const TControl* control) {
    return section + L"\\" + control->Name;
}

static bool GetPlacement(TForm* form, WINDOWPLACEMENT& placement) {
    placement = {};
    // GetWindowPlacement needs the length filled in beforehand. A form without a window handle
    // gives false.
    placement.length = sizeof placement;
    return form->HandleAllocated() && GetWindowPlacement(form->WindowHandle(), &placement);
}

static void LoadForm(TForm* form, TRegIniFile& ini, const String& key, const TBounds& b, bool allowMaximize) {
    // INT32_MAX stands for a missing entry. A stored Left means that the form must open where it
    // is put, not where its Position would place it.
    if (ini.ReadInteger(key, L"Left", INT32_MAX) != INT32_MAX) form->Position = poDesigned;
    if (ini.ReadString(key, L"Parent", {}) == L"Desktop") form->SetParent(nullptr);
    int state = ini.ReadInteger(key, L"State", form->WindowState() == wsMaximized ? ssMaximized : ssNormal);
    // A number outside the three states, such as 7, counts as normal.
    if (state < ssNormal || state > ssMaximized) state = ssNormal;

    auto* const custom = dynamic_cast<TCustomWPForm*>(form);
    WINDOWPLACEMENT placement;
    // SetWindowPlacement also carries out showCmd, so a hidden window needs SW_HIDE there or it
    // would appear while loading.
    if (form->WindowState() == wsMaximized && GetPlacement(form, placement)) {
        // It stays maximized and will go back to these bounds.
        if (!IsWindowVisible(form->WindowHandle())) placement.showCmd = SW_HIDE;
        placement.rcNormalPosition = {b.Left, b.Top, b.Left + b.Width, b.Top + b.Height};
        SetWindowPlacement(form->WindowHandle(), &placement);
    } else {
        form->HandleNeeded();
        if (custom && state == ssCaptionized) custom->SetCaptionizedEx(true, false);
        if (custom)
            custom->SetNormalBounds(b.Left, b.Top, b.Width, b.Height);
        else
            form->SetBounds(b.Left, b.Top, b.Width, b.Height);
    }
    if (!custom)
        form->SetWindowState(state == ssMaximized ? wsMaximized : wsNormal);
    else if (allowMaximize)
        custom->SetMaximized(state == ssMaximized);
}

void LoadFormPlacement(TControl* control, TRegIniFile& ini, const String& section, bool allowMaximize) {
    const String key = PlacementKey(section, control);
    // Changing the bounds or state of a form can run its handlers, and one of them may delete the
    // control. Visibility comes last, when the bounds are already in place.
    const TWeakRef self(control);
    auto* const form = dynamic_cast<TForm*>(control);
    auto* const custom = dynamic_cast<TCustomWPForm*>(control);
    TBounds b = custom ? custom->GetNormalBounds()
                       : TBounds{control->Left(), control->Top(), control->Width(), control->Height()};
    // Each value falls back on its own: with just Width stored, the other three stay as they are.
    b = {ini.ReadInteger(key, L"Left", b.Left), ini.ReadInteger(key, L"Top", b.Top),
         ini.ReadInteger(key, L"Width", b.Width), ini.ReadInteger(key, L"Height", b.Height)};
    if (form)
        LoadForm(form, ini, key, b, allowMaximize);
    else
        control->SetBounds(b.Left, b.Top, b.Width, b.Height);
    if (self) control->SetVisible(ini.ReadBool(key, L"Visible", control->Visible()));
}

void SaveFormPlacement(TControl* control, TRegIniFile& ini, const String& section, uint8_t flags) {
    const String key = PlacementKey(section, control);
    TBounds b = {control->Left(), control->Top(), control->Width(), control->Height()};
    if (auto* form = dynamic_cast<TForm*>(control)) {
        // LoadForm looks only for "Desktop", which takes the form out of its parent; another name
        // leaves the parent alone.
        if (flags & pfParent) ini.WriteString(key, L"Parent", form->Parent() ? form->Parent()->Name : L"Desktop");
        auto* const custom = dynamic_cast<TCustomWPForm*>(form);
        int state = ssNormal;
        WINDOWPLACEMENT placement;
        if (form->WindowState() == wsMaximized) {
            state = ssMaximized;
            // The control's own bounds would be those of the maximized window. The normal
            // rectangle is stored instead, as a size: left 100 and right 500 give a Width of 400.
            // If it can't be had, the present bounds are kept.
            if (GetPlacement(form, placement)) {
                const RECT& r = placement.rcNormalPosition;
                b = {int(r.left), int(r.top), int(r.right - r.left), int(r.bottom - r.top)};
            }
        } else if (custom) {
            b = custom->GetNormalBounds();
            if (custom->GetCaptionized()) state = ssCaptionized;
        }
        ini.WriteInteger(key, L"State", state);
    }
    if (flags & pfVisible) ini.WriteBool(key, L"Visible", control->Visible());
    if (flags & pfPosition) {
        ini.WriteInteger(key, L"Left", b.Left);
        ini.WriteInteger(key, L"Top", b.Top);
    }
    // pfSize stores both measures, pfWidth or pfHeight just one: flags 0x05 write Left, Top and
    // Width.
    if (flags & (pfSize | pfWidth)) ini.WriteInteger(key, L"Width", b.Width);
    if (flags & (pfSize | pfHeight)) ini.WriteInteger(key, L"Height", b.Height);
}

// ---- Values

void LoadControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section) {
    for (TControl* control : controls) {
        // The cast gives null for a null pointer too, so such an entry is skipped like a control
        // without a value.
        auto* const stored = dynamic_cast<IStoredValue*>(control);
        if (!stored) continue;
        const int value = ini.ReadInteger(section, control->Name, INT32_MAX);
        // SetStoredValue notifies, so it is called only for an entry that exists, not with a
        // default.
        if (value != INT32_MAX) stored->SetStoredValue(value);
    }
}

void SaveControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section) {
    for (const TControl* control : controls)
        if (auto* stored = dynamic_cast<const IStoredValue*>(control))
            ini.WriteInteger(section, control->Name, stored->GetStoredValue());
}

// One list for both directions, so that what is saved and what is read can't drift apart.
void StoreControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section, bool save) {
    if (save)
        SaveControlValues(controls, ini, section);
    else
        LoadControlValues(controls, ini, section);
}

void StoreIntegerValues(std::initializer_list<TStoredVariable<int>> values, TRegIniFile& ini, const String& section,
                        bool save) {
    // The variable's present value is its default, so it must be initialized before reading.
    for (const auto& [name, variable] : values)
        if (save)
            ini.WriteInteger(section, name, *variable);
        else
            *variable = ini.ReadInteger(section, name, *variable);
}

void StoreBooleanValues(std::initializer_list<TStoredVariable<bool>> values, TRegIniFile& ini, const String& section,
                        bool save) {
    for (const auto& [name, variable] : values)
        if (save)
            ini.WriteBool(section, name, *variable);
        else
            *variable = ini.ReadBool(section, name, *variable);
}
