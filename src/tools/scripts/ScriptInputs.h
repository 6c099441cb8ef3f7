#pragma once
// The inputs of script dialogs with their controls.
#include "tools/scripts/ScriptDialog.h"

namespace scripting {

class TKnobInput : public TInput {
public:
    TKnobInput(TScriptDialog& dialog, const String& name, TPoint place, double value, double min, double max);
    void SetDefaultValue(double value) override;

protected:
    void SetValueEx(double value, int shown) override;

private:
    String ValueText() const;
    void KnobChanged(TObject*);
    void EditChanged(TObject*);

    TQuickEdit* Edit;
    TVectorWheel* Knob;
    bool Updating = false;
};

// Its value is the number of the chosen item.
class TComboInput : public TInput {
public:
    TComboInput(TScriptDialog& dialog, const String& name, TPoint place, int index, const String& valueList);

protected:
    void SetValueEx(double value, int shown) override;

private:
    void ComboChanged(TObject*);
    TQuickCombo* Combo;
};

}  // namespace scripting
