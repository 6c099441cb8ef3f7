/*
 * Gathers the host's types, routines, variables and module sources, compiles them into one shared
 * script::Program and runs that on a Machine. Registration fills the Program's tables, Compile
 * parses each module, compiles the units it uses first, and hands the Program with a copy of the
 * variable list to a TScriptProgram. Run copies host variables into the machine's globals,
 * executes the modules and copies the values back. Types and classes must be registered before
 * anything that refers to their ids, and a module must be added before its code.
 */
#include "script/Script.h"

#include <algorithm>

#include "script/compiler/Generator.h"
#include "script/compiler/Registry.h"
#include "script/machine/Machine.h"
#include "script/pascal/Library_Pascal.h"

using namespace script;

struct TScriptProgram::State {
    std::shared_ptr<script::Program> Program;
    std::vector<HostVariable> Variables;
};

// ---- The program

TScriptProgram::TScriptProgram() : S(std::make_unique<State>()) {}
TScriptProgram::~TScriptProgram() = default;

// Ids count from 1, so id 3 changes Variables[2], and an id outside the list is ignored. A null
// address makes Run skip the variable. Compile replaces the whole list, so addresses set here last
// only until then.
void TScriptProgram::SetAddress(int id, void* address) {
    if (id > 0 && size_t(id) <= S->Variables.size()) S->Variables[size_t(id) - 1].address = address;
}

void TScriptProgram::Forget(void* object) {
    if (S->Program) S->Program->objects.Forget(object);
}

void TScriptProgram::Run() {
    if (!S->Program) throw Error("There is no program to run");
    // This copy of the pointer keeps the heap and objects, which the machine works on, alive even
    // if a callback makes S->Program point elsewhere during the run.
    const std::shared_ptr<script::Program> program = S->Program;
    Machine machine(program->heap, program->objects);
    machine.onPoll = OnPoll;
    machine.onLoad = OnLoadProc;
    for (const auto& variable : S->Variables) {
        if (!variable.address) continue;
        Slot& slot = machine.Global(variable.index);
        switch (variable.type->kind) {
            case Kind::Bool:
                slot.i = *static_cast<bool*>(variable.address);
                break;
            case Kind::Int:
                slot.i = *static_cast<int*>(variable.address);
                break;
            case Kind::Real:
                slot.d = *static_cast<double*>(variable.address);
                break;
            case Kind::Text:
                slot = program->heap.NewText(*static_cast<std::string*>(variable.address));
                break;
            default:
                // The slot gets the number that Find returns for the object, not the pointer
                // itself.
                slot.i = program->objects.Find(*static_cast<void**>(variable.address), variable.type->host);
        }
    }
    // Copies globals out after a normal end and after a script Error, so the host sees the values
    // reached before a failure. Text is assigned to the host's own string, which then doesn't
    // depend on the script's heap.
    const auto giveBack = [&] {
        for (const auto& variable : S->Variables) {
            if (!variable.address) continue;
            const Slot slot = machine.Global(variable.index);
            switch (variable.type->kind) {
                case Kind::Bool:
                    *static_cast<bool*>(variable.address) = slot.i != 0;
                    break;
                case Kind::Int:
                    *static_cast<int*>(variable.address) = int(slot.i);
                    break;
                case Kind::Real:
                    *static_cast<double*>(variable.address) = slot.d;
                    break;
                case Kind::Text:
                    *static_cast<std::string*>(variable.address) = View(slot);
                    break;
                default:
                    break;  // the host's objects stay where they are
            }
        }
    };
    try {
        // Every main runs before the first of the lasts; an Error skips whatever remains of both
        // lists.
        for (const Function* const main : program->mains) machine.Run(*main);
        for (const Function* const last : program->lasts) machine.Run(*last);
    } catch (const Error& error) {
        giveBack();
        // A wanted error ends the run quietly. Any other goes to OnUnhandledException, or on to
        // the caller if no handler is set.
        if (error.wanted) return;
        if (!OnUnhandledException) throw;
        OnUnhandledException(error.what(), error.module, error.line);
        return;
    }
    giveBack();
}

// ---- The compiler

TScriptCompiler::TScriptCompiler() {
    Reset();
}
TScriptCompiler::~TScriptCompiler() = default;

void TScriptCompiler::Reset() {
    // A new Program is made instead of emptying the old one, because a TScriptProgram may still
    // share that. Class and variable ids given out earlier no longer apply.
    Program = std::make_shared<script::Program>();
    HasPascal = false;
    Modules.clear();
    Read.clear();
    Errors.clear();
    Variables.clear();
    Registry names(*Program);
    RegisterLibrary(names);
}

const Type* TScriptCompiler::TypeOf(int type) const {
    switch (type) {
        case stBoolean:
            return &BoolType;
        case stText:
            return &TextType;
        case stInteger:
            return &IntType;
        case stDouble:
            return &RealType;
    }
    // Class ids start at 1000, so 1002 means classes[2]. For smaller values the subtraction wraps
    // around, which the type < 1000 test catches. Callers keep the returned pointer, so elements
    // of classes must not move when more are added.
    const size_t index = size_t(type) - 1000;
    if (type < 1000 || index >= Program->classes.size()) throw Error("This type isn't registered");
    return &Program->classes[index].type;
}

// The slot index and the returned id are different numbers: if globalCount is 5 at the first call,
// the variable takes slot 5 but gets id 1, its position in Variables as SetAddress expects it.
int TScriptCompiler::RegisterVariable(int, const std::string& name, int type, void* address) {
    const size_t index = Program->globalCount++;
    Program->host[Lower(name)] = {Symbol::Global, index, TypeOf(type)};
    if (type >= 1000) Program->host[Lower(name)].fixed = true;
    Variables.push_back({index, TypeOf(type), address});
    return int(Variables.size());
}

void TScriptCompiler::RegisterConstant(int, const std::string& name, int64_t value) {
    Registry(*Program).RegisterConstant(name, value);
}

void TScriptCompiler::RegisterText(const std::string& name, const std::string& value) {
    Registry(*Program).RegisterText(Lower(name), value);
}

int TScriptCompiler::RegisterClassType(int, const std::string& name) {
    HostClass& made = Program->classes.emplace_back();
    made.name = name;
    made.type = {Kind::Host, name};
    // The type points back to its class, which is how RegisterHeader and RegisterProperty get from
    // an id to the members.
    made.type.host = &made;
    Program->host[Lower(name)] = {Symbol::TypeName, 0, &made.type};
    return int(1000 + Program->classes.size() - 1);
}

// Level 0 registers a free routine; any other level must be a class id, and the routine becomes a
// method of that class.
void TScriptCompiler::RegisterHeader(int level, const std::string& header, const NativeRoutine& routine) {
    if (!level) {
        Registry(*Program).RegisterRoutine(header, routine);
        return;
    }
    auto* const owner = const_cast<HostClass*>(TypeOf(level)->host);
    const Function* const function = Registry(*Program).Declare(header, routine, owner);
    owner->members[function->name].method = function;
}

// Turns a property into accessor routines. "Width: Integer" splits into "Width" and ": Integer",
// giving "function Width: Integer;" and "procedure Width(Value: Integer);". At least one of get
// and set must have a run, since the property's type is read from the declared accessor.
void TScriptCompiler::RegisterProperty(int level, const std::string& declaration, const NativeRoutine& get,
                                       const NativeRoutine& set) {
    const size_t colon = declaration.find(':');
    if (colon == std::string::npos) throw Error("A property needs a type: " + declaration);
    const std::string name = declaration.substr(0, colon), type = declaration.substr(colon);
    auto* const owner = const_cast<HostClass*>(TypeOf(level)->host);
    HostClass::Member& member = owner->members[Lower(name)];
    Registry names(*Program);
    if (get.run) member.get = names.Declare("function " + name + type + ";", get, owner);
    if (set.run) member.set = names.Declare("procedure " + name + "(Value" + type + ");", set, owner);
    member.type = get.run ? member.get->result : member.set->params[1].type;
}

void TScriptCompiler::AddModule(const std::string& name, Language language) {
    Modules.push_back({name, "", language});
}

// Appends to each module with exactly this name, case included, and adds no line break between
// pieces. An unknown name is ignored.
void TScriptCompiler::AddCode(const std::string& moduleName, const std::string& text) {
    for (TSource& module : Modules)
        if (module.Name == moduleName) module.Text += text;
}

// Classes of the library, which are written in Pascal.
void TScriptCompiler::CompileStandard(std::string_view source) {
    // Nothing is caught here: a parse error in PascalRoutines lands in CompileModule's handlers,
    // one in StandardClasses leaves Compile.
    Module module{"", Language::Pascal, {}, nullptr};
    ParsePascal(module, source);
    Generator(*Program, module, Errors).Run();
}

// Works depth first: used units are compiled before this module's own code is generated, so their
// declarations are already in the Program. The source goes into Read before parsing, so that
// GetErrorLine can quote it even if parsing fails.
void TScriptCompiler::CompileModule(const TSource& source, std::vector<std::string>& open) {
    Read.push_back(source);
    Module module{source.Name, source.Language, {}, nullptr};
    module.unit = !open.empty();
    try {
        if (source.Language == Language::Pascal) ParsePascal(module, source.Text);
        if (source.Language == Language::JavaScript) ParseJavaScript(module, source.Text);
        if (source.Language == Language::Basic) ParseBasic(module, source.Text);
        open.push_back(Lower(source.Name));
        for (const Node* const node : module.root->kids) {
            if (node->form != Form::Uses) continue;
            const std::string name = Lower(node->text);
            // This test must precede the one on Read, because a module still open is in Read too
            // and a circular use would be skipped silently. If A uses B and B uses A, open holds a
            // and b when A turns up again.
            if (std::find(open.begin(), open.end(), name) != open.end())
                throw Error("The units '" + node->text + "' and '" + source.Name + "' use each other", node->line);
            if (std::any_of(Read.begin(), Read.end(), [&](const TSource& read) { return Lower(read.Name) == name; }))
                continue;
            TSource unit{node->text, "", Language::Pascal};
            // The host is asked first, so it can supply its own source even for a standard unit's
            // name.
            const bool found = OnUsedUnit && OnUsedUnit(node->text, unit.Text, unit.Language);
            if (!found && source.Language == Language::Pascal && IsStandardUnit(name)) continue;
            if (!found) throw Error("The unit '" + node->text + "' isn't found", node->line);
            if (open.size() > 50) throw Error("The units use each other too deeply", node->line);
            CompileModule(unit, open);
        }
        open.pop_back();
        // PascalRoutines is compiled once until Reset, just before the first Pascal module that
        // gets this far, whose code may need it.
        if (!HasPascal && source.Language == Language::Pascal) {
            HasPascal = true;
            CompileStandard(PascalRoutines);
        }
        Generator(*Program, module, Errors).Run();
    } catch (const Error& error) {
        Errors.push_back({error.what(), source.Name, std::max(error.line, 1)});
    } catch (const std::bad_alloc&) {
        // std::bad_alloc derives from std::exception, so this handler has to come before the
        // general one.
        Errors.push_back({"There is not enough memory to compile this", source.Name, 1});
    } catch (const std::exception&) {  // nothing else may reach the host
        Errors.push_back({"The compiler can't make sense of this", source.Name, 1});
    }
}

bool TScriptCompiler::Compile(TScriptProgram& program) {
    Errors.clear();
    Read.clear();
    if (!Program->exception) CompileStandard(StandardClasses);
    std::vector<std::string> open;
    for (const TSource& module : Modules) CompileModule(module, open);
    for (Message& error : Errors)  // the script itself needs no name
        if (error.module != Modules.front().Name) error.text += " in the unit '" + error.module + "'";
    std::stable_sort(Errors.begin(), Errors.end(),
                     [](const Message& a, const Message& b) { return a.module == b.module && a.line < b.line; });
    // A single error leaves the program empty, and Run then throws. Otherwise the Program is
    // shared with the compiler, not copied.
    program.S->Program = Errors.empty() ? Program : nullptr;
    program.S->Variables = Variables;
    return Errors.empty();
}

const std::string& TScriptCompiler::GetErrorMessage(int i) const {
    return Errors.at(size_t(i)).text;
}
const std::string& TScriptCompiler::GetErrorModule(int i) const {
    return Errors.at(size_t(i)).module;
}
int TScriptCompiler::GetErrorLineNumber(int i) const {
    // Lines are stored from 1 and handed out from 0: a stored 3 becomes 2.
    return Errors.at(size_t(i)).line - 1;
}

std::string TScriptCompiler::GetErrorLine(int i) const {
    for (const TSource& source : Read) {
        if (source.Name != GetErrorModule(i)) continue;
        size_t start = 0;
        // Skips one line break per step, so line number 2 starts after the second break. A number
        // past the end of the text gives an empty line.
        for (int line = GetErrorLineNumber(i); line > 0 && start < source.Text.size(); line--) {
            const size_t end = source.Text.find('\n', start);
            start = end == std::string::npos ? source.Text.size() : end + 1;
        }
        // On a last line without a break, find returns npos and the huge length is cut off by
        // substr at the end of the text.
        std::string line = source.Text.substr(start, source.Text.find('\n', start) - start);
        if (line.ends_with('\r')) line.pop_back();
        return line;
    }
    return "";
}
