#pragma once
// The dialog in which a script asks for values before it works; in its other modes it shows messages and errors.
//
//     d := CreateScriptDialog('Fade', 'Fades the selection out.');
//     d.AddInputKnob('Length', 500, 10, 2000);
//     if d.Execute then ... d.GetInputValue('Length') ...
//
// Its inputs fill two columns, row by row, and scroll when there are many. They live as long as the dialog.
#include "editor/BaseModalForm.h"
#include "tools/scripts/ScriptRun.h"

class TQuickCombo;
class TQuickEdit;
class TQuickLabel;
class TQuickMemo;
class TVectorPanel;
class TVectorWheel;

namespace scripting {

// A value with a name. Min <= Max always holds: the later call wins.
class TInput : public TScriptObject {
public:
    explicit TInput(const String& name) : InputName(name) {}

    const String InputName;
    double GetValue() const { return Value; }
    void SetValue(double value) { SetValueEx(value, ifAll); }
    int GetValueAsInt() const;
    double GetDefaultValue() const { return DefaultValue; }
    virtual void SetDefaultValue(double value) { DefaultValue = value; }
    double GetMin() const { return Min; }
    void SetMin(double value);
    double GetMax() const { return Max; }
    void SetMax(double value);

protected:
    enum { ifControl = 1, ifText = 2, ifAll = 3 };  // what shows the value besides the one that the user has changed
    virtual void SetValueEx(double value, int shown);
    double Value = 0, DefaultValue = 0, Min = 0, Max = 1;
};

class TScriptDialog : public TMEBaseModalForm {
public:
    enum TMode : uint8_t { smConfigure, smCompileError, smRunError, smUnknownError, smMessage };
    void SetMode(TMode mode);
    void SetDescription(const String& text);

    // ---- For scripts
    TInput* AddInput(const std::string& name, double value) { return AddInputKnob(name, value, 0, 1); }
    TInput* AddInputKnob(const std::string& name, double value, double min, double max);
    TInput* AddInputCombo(const std::string& name, const std::string& valueList, int value);  // "Sine,Square,"Saw up""
    TInput* GetInput(const std::string& name) const;  // whatever its case; null when there is none
    double GetInputValue(const std::string& name) const;
    int GetInputValueAsInt(const std::string& name) const;
    bool Execute();  // True: the user pressed "Run", or the button in its place

    String ScriptFile;  // what "Edit script" opens

    TQuickMemo* DescriptionMemo = nullptr;
    TVectorPanel* VarScrollbox = nullptr;
    TQuickBtn *RunBtn = nullptr, *EditBtn = nullptr;

    void Build() override;
    void Shutdown() override;
    void Dispatch(TMessage& message) override;

private:
    void EditBtnClick(TObject*) { ModalResult = mrYes; }
    TPoint NextPlace() const;
    void FitInputs(const TRect& workArea);

    TMode Mode = smConfigure;
    std::vector<std::unique_ptr<TInput>> Inputs;
};

void RegisterDialogClasses(TScriptManager& manager);

}  // namespace scripting
