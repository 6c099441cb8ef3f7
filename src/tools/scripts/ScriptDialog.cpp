#include "tools/scripts/ScriptDialog.h"

#include "controls/buttons/SysBtn.h"
#include "controls/text/QuickMemo.h"
#include "core/WinTools.h"
#include "editor/EditorTools.h"
#include "tools/scripts/ScriptInputs.h"
#include "vcl/Building.h"

namespace scripting {

constexpr TColor DescriptionColor = 14407633, ErrorColor = 0x949CFF;  // pure red can't be read on the dark grey

void TScriptDialog::Build() {
    TMEBaseModalForm::Build();
    Name = L"ScriptDialog";
    SetCaption(L"Configure script");
    SetClientSize(458, 329);

    DescriptionMemo = Make<TQuickMemo>(this, L"DescriptionMemo", {1, 26, 456, 89});
    DescriptionMemo->SetAlign(alTop);
    DescriptionMemo->SetAlignWithMargins(true);
    DescriptionMemo->SetMargins({1, 0, 1, 8});
    DescriptionMemo->SetColor(4274994);
    DescriptionMemo->SetStyle(psSoberFocus);
    DescriptionMemo->SetScrollerColor(4274994);
    DescriptionMemo->SetScrollerStyle(ssSimpleTransparent);
    DescriptionMemo->QuickFont().SetName(L"P_Large");
    DescriptionMemo->QuickFont().SetColor(DescriptionColor);
    DescriptionMemo->SetAccessMode(qmReadOnly);
    DescriptionMemo->SetOptions({qmWordBreak, qmAutoYOffset, qmNoUnfocus});
    DescriptionMemo->SetTextMargin({4, 4});
    DescriptionMemo->ScrollOptions = {sbScrollChildren, sbInvalidate, sbPan, sbElastic, sbInertia, sbParentAlphaAlt};

    VarScrollbox = Make<TVectorPanel>(this, L"VarScrollbox", {1, 123, 456, 171});
    VarScrollbox->SetAlign(alTop);
    VarScrollbox->SetAlignWithMargins(true);
    VarScrollbox->SetMargins({1, 0, 1, 8});
    VarScrollbox->SetColor(4932924);
    VarScrollbox->SetStyle(psSober);
    VarScrollbox->SetScrollerColor(4932924);
    VarScrollbox->SetScrollerStyle(ssSimpleTransparent);
    VarScrollbox->SetScrollerBtnStyle(FS_Transparent);
    VarScrollbox->SetPadding({0, 8, 0, 11});
    VarScrollbox->ScrollOptions = {sbScrollChildren, sbPan, sbElastic, sbInertia, sbParentAlphaAlt};

    EditBtn = MakeBottomButton(L"EditBtn", L"Edit script", ResetTag, 77);
    EditBtn->OnClick = Bind<&TScriptDialog::EditBtnClick>(this);
    RunBtn = MakeBottomButton(L"OKBtn", L"Run", PreviewTag, 60);
    static_cast<TSysBtn*>(RunBtn)->SetSysCommand(TSysCommand::scModalOk);
    for (TQuickBtn* const button : {EditBtn, RunBtn}) button->SetCursor(crHandPoint);
}

void TScriptDialog::Shutdown() {
    if (CurrentScriptManager) CurrentScriptManager->UntrackObject(this);
    TMEBaseModalForm::Shutdown();
}

void TScriptDialog::SetMode(TMode mode) {
    Mode = mode;
    if (mode == smConfigure) return;
    const bool isMessage = mode == smMessage;
    SetCaption(isMessage ? L"Script message" : L"Script error");
    RunBtn->SetCaption(isMessage ? L"OK" : L"Try again");
    DescriptionMemo->QuickFont().SetColor(isMessage ? DescriptionColor : ErrorColor);
}

// Enter is enough for messages, but runs nothing while values are typed. Only a new press counts: the release may
// belong to the key that chose the script, and repeats to the message before.
void TScriptDialog::Dispatch(TMessage& message) {
    constexpr LPARAM isRepeat = 0x40000000;
    if (message.Msg == CM_DIALOGKEY && message.WParam == VK_RETURN && Mode != smConfigure) {
        if (!(message.LParam & isRepeat)) ModalResult = mrOk;
        message.Result = 1;
        return;
    }
    TMEBaseModalForm::Dispatch(message);
}

void TScriptDialog::SetDescription(const String& text) {
    DescriptionMemo->SetTextSilent(text);
}

// ---- Inputs

// Unscaled
TPoint TScriptDialog::NextPlace() const {
    constexpr int top = 8, rowHeight = 39;
    const int count = int(Inputs.size());
    return {count % 2 ? 229 : 9, top + count / 2 * rowHeight};
}

TInput* TScriptDialog::AddInputKnob(const std::string& name, double value, double min, double max) {
    Inputs.push_back(std::make_unique<TKnobInput>(*this, Utf8ToString(name), NextPlace(), value, min, max));
    return Inputs.back().get();
}
TInput* TScriptDialog::AddInputCombo(const std::string& name, const std::string& valueList, int value) {
    Inputs.push_back(
        std::make_unique<TComboInput>(*this, Utf8ToString(name), NextPlace(), value, Utf8ToString(valueList)));
    return Inputs.back().get();
}

TInput* TScriptDialog::GetInput(const std::string& name) const {
    for (const auto& input : Inputs)
        if (SameText(input->InputName, Utf8ToString(name))) return input.get();
    return nullptr;
}

static double Missing(const std::string& name) {
    Application->MessageBox(L"Failed to retrieve the input value \"" + Utf8ToString(name) + L"\"", L"Script error",
                            MB_OK | MB_ICONERROR);
    CheckEditor();
    return 0;
}
double TScriptDialog::GetInputValue(const std::string& name) const {
    const TInput* const input = GetInput(name);
    return input ? input->GetValue() : Missing(name);
}
int TScriptDialog::GetInputValueAsInt(const std::string& name) const {
    const TInput* const input = GetInput(name);
    return input ? input->GetValueAsInt() : int(Missing(name));
}

// ---- Showing it

// As high as its inputs, or as the screen allows.
void TScriptDialog::FitInputs(const TRect& workArea) {
    VarScrollbox->SetVisible(!Inputs.empty() && Mode == smConfigure);
    if (!VarScrollbox->Visible()) return;
    const int needed =
        GetChildrenMarginBounds(VarScrollbox).Bottom + VarScrollbox->VPos() + VarScrollbox->Padding().Bottom;
    const int room = workArea.Bottom - workArea.Top - DescriptionMemo->Height() - MulDiv(80, Metrics().PPI, 96);
    VarScrollbox->SetVMax(needed > room ? needed : -1);
    VarScrollbox->SetHeight(std::min(needed, room));
}

bool TScriptDialog::Execute() {
    if (Mode == smConfigure && CurrentScriptManager) ScriptFile = CurrentScriptManager->CurrentScript;
    EditBtn->SetVisible(!ScriptFile.empty() && Mode != smMessage);
    TMonitor monitor;
    Screen->MonitorFromPoint(CurrentEditorFrame->ClientToScreen({0, 0}), monitor);
    const TRect& area = monitor.WorkareaRect;
    FitInputs(area);
    Position = poDesigned;
    SetBounds((area.Left + area.Right - Width()) / 2, (area.Top + area.Bottom - Height()) / 2, Width(), Height());
    ModalResult = mrNone;
    const int result = ShowModal();
    CheckEditor();
    if (result == mrYes && !ScriptFile.empty()) OpenTextFile(ScriptFile);
    return result == mrOk;
}

// ---- What scripts know

static TScriptDialog* CreateScriptDialog(const std::string& title, const std::string& description) {
    auto* const dialog = Create<TScriptDialog>(Application);
    CurrentScriptManager->TrackObject(dialog);
    dialog->Setup(*CurrentEditorFrame);
    const String caption = Trim(Utf8ToString(title));
    if (!caption.empty()) dialog->SetCaption(caption);
    dialog->SetDescription(Trim(Utf8ToString(description)));
    return dialog;
}

void RegisterDialogClasses(TScriptManager& manager) {
    using script::Native;
    TScriptCompiler& compiler = manager.Compiler;
    const auto add = [&](const char* name) {
        const int type = compiler.RegisterClassType(0, name);
        manager.AddName(name, type);
        return type;
    };
    add("TControl");
    const int input = add("TInput"), dialog = add("TScriptDialog");
    const auto property = [&](const char* name, const script::NativeRoutine& get,
                              const script::NativeRoutine& set = {}) {
        compiler.RegisterProperty(input, name, get, set);
    };
    property("DefaultValue: double", Native<&TInput::GetDefaultValue>(), Native<&TInput::SetDefaultValue>());
    property("Value: double", Native<&TInput::GetValue>(), Native<&TInput::SetValue>());
    property("ValueAsInt: integer", Native<&TInput::GetValueAsInt>());
    property("Min: double", Native<&TInput::GetMin>(), Native<&TInput::SetMin>());
    property("Max: double", Native<&TInput::GetMax>(), Native<&TInput::SetMax>());

    const auto method = [&](const char* header, const script::NativeRoutine& routine) {
        compiler.RegisterHeader(dialog, header, routine);
    };
    method("constructor Create;", Native<[] { return CreateScriptDialog("", ""); }>());
    method("procedure Free;", Native<[](TScriptDialog* form) { form->Free(); }>());
    method("function AddInput(const aName: string; Value: double): TInput;", Native<&TScriptDialog::AddInput>());
    method("function AddInputKnob(const aName: string; Value, Min, Max: double): TInput;",
           Native<&TScriptDialog::AddInputKnob>());
    method("function AddInputCombo(const aName, ValueList: string; Value: integer): TInput;",
           Native<&TScriptDialog::AddInputCombo>());
    method("function GetInput(const aName: string): TInput;", Native<&TScriptDialog::GetInput>());
    method("function GetInputValue(const aName: string): double;", Native<&TScriptDialog::GetInputValue>());
    method("function GetInputValueAsInt(const aName: string): integer;", Native<&TScriptDialog::GetInputValueAsInt>());
    method("function Execute: boolean;", Native<&TScriptDialog::Execute>());
    compiler.RegisterHeader(0, "function CreateScriptDialog(const Title, Description: string): TScriptDialog;",
                            Native<&CreateScriptDialog>());
    manager.AddName("CreateScriptDialog", 0);
}

}  // namespace scripting
