#pragma once
// Where a window stood and what its controls showed, kept in the registry until the next time.
//
//     LoadFormPlacement(this, ini, L"Tools", true);
//     StoreControlValues({GainWheel, MixWheel}, ini, L"Tools\\" + Name, false);
//
// Missing values leave everything as it is. Errors of the registry reach the caller.
#include <initializer_list>

#include "vcl/Controls.h"
#include "vcl/Registry.h"

enum TPlacementFlags : uint8_t {
    pfPosition = 0x01,
    pfSize = 0x02,
    pfWidth = 0x04,
    pfHeight = 0x08,
    pfVisible = 0x10,
    pfParent = 0x80,  // the name of the form's parent
};
// A form's state is always stored. AllowMaximize: a form that was maximized gets so again.
void LoadFormPlacement(TControl* control, TRegIniFile& ini, const String& section, bool allowMaximize);
void SaveFormPlacement(TControl* control, TRegIniFile& ini, const String& section, uint8_t flags);

// A control that has something to keep: knobs and sliders their value, panels whether they are collapsed.
class IStoredValue {
public:
    virtual int GetStoredValue() const = 0;
    virtual void SetStoredValue(int value) = 0;  // as if the user had set it: with notification

protected:
    ~IStoredValue() = default;
};

// Under the controls' names. Those without IStoredValue are skipped.
void LoadControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section);
void SaveControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section);
void StoreControlValues(std::initializer_list<TControl*> controls, TRegIniFile& ini, const String& section, bool save);

// Plain variables, saved or read
template <class T>
struct TStoredVariable {
    const wchar_t* Name;
    T* Variable;
};
void StoreIntegerValues(std::initializer_list<TStoredVariable<int>> values, TRegIniFile& ini, const String& section,
                        bool save);
void StoreBooleanValues(std::initializer_list<TStoredVariable<bool>> values, TRegIniFile& ini, const String& section,
                        bool save);
