/*
 * Turns the syntax tree of one module into instructions for a register machine. Run makes a
 * function for the module's top level, declares the names, compiles the routines, then emits the
 * statements and at last publishes the module's symbols for later modules. body points to the
 * routine being compiled, with its scope and next free register, and Emit, NewRegister and the
 * lookups all work on it, so whoever changes it must put it back, also after an error. Names are
 * looked up from the inside out, and what a routine needs from those around it is copied into its
 * own scope before its statements are compiled.
 */
#include "script/compiler/Generator.h"

#include <algorithm>

#include "script/machine/Machine.h"

namespace script {

namespace {

// The names that functions inside this tree use.
void Collect(const Node* node, bool inside, std::set<std::string, std::less<>>& names) {
    if (!node) return;
    // Names that an inner function declares for itself are collected too. That can put a variable
    // into a cell without need, but doesn't miss one that is shared.
    if (inside && node->form == Form::Name) names.insert(node->text);
    for (const Node* const kid : node->kids) Collect(kid, inside || node->form == Form::Function, names);
}

}  // namespace

// Gathers the names that a routine declares itself. An inner function adds its own name, but what
// it declares inside belongs to it, so the walk stops there.
void CollectOwn(const Node* node, std::set<std::string, std::less<>>& names) {
    if (!node) return;
    if (node->form == Form::Var || node->form == Form::Const || node->form == Form::Function ||
        node->form == Form::TypeName)
        names.insert(node->text);
    if (node->form == Form::Function) return;
    for (const Node* const kid : node->kids) CollectOwn(kid, names);
}

Generator::Generator(Program& program, Module& module, std::vector<Message>& errors)
    : program(program), module(module), errors(errors) {}

void Generator::Run() {
    // Pointers to this function are kept in body and program.mains while more functions are added,
    // so program.functions must not move its elements.
    Function& main = program.functions.emplace_back();
    main.name = module.name;
    main.module = module.name;
    main.isJavaScript = JavaScript();
    // Indexes below Machine::Globals belong to global variables, so the registers of the top level
    // begin right there.
    Body top{&main, nullptr, {}, {}, Machine::Globals, -1, {}, {}, true};
    body = &top;
    main.registers = Machine::Globals + 1;
    if (JavaScript()) Collect(module.root, false, top.shared);
    if (JavaScript()) BeginStandard();
    Declarations(module.root->kids);
    PrepareJumps(module.root->kids);
    Statements(module.root->kids);
    Emit(Op::Return, Machine::Globals);
    FinishGoSub();
    program.mains.push_back(&main);
    // The module's closing part becomes a function of its own, compiled with the same Body, so
    // that it sees the same names and goes on with the same register numbers. It is put in front,
    // which leaves program.lasts in the reverse order of compilation: after modules A and B it
    // holds B, then A.
    if (module.last) {
        Function& last = program.functions.emplace_back();
        last.name = last.module = main.module;
        last.registers = main.registers;
        top.function = &last;
        Statement(module.last);
        Emit(Op::Return, Machine::Globals);
        program.lasts.insert(program.lasts.begin(), &last);
    }
    if (module.name.empty()) {  // the library
        // Library routines get Pascal's prefix, so that Find meets them only when it looks for a
        // Pascal module. Other symbols go in under their plain names, for all languages.
        for (const auto& [name, symbol] : own) program.host[(symbol.function ? "pascal:" : "") + name] = symbol;
        return;
    }
    for (const auto& [name, symbol] : own) program.globals[name] = symbol;
    // A JavaScript "myTotal" can thus be reached as "mytotal". try_emplace leaves a global that
    // already has this spelling alone.
    if (JavaScript())  // the other languages write small letters
        for (const auto& [name, symbol] : own) program.globals.try_emplace(Lower(name), symbol);
}

// ---- Declarations

static bool IsClass(const Node& node) {
    return node.form == Form::TypeName && node.type->form == Form::ClassType;
}

// Works in passes, because later ones need what earlier ones declare: classes are announced, then
// constants, types, signatures and Pascal's variables follow in their order, then the variables of
// loose languages, and then the bodies are compiled. In an inner routine, closures for its own
// routines are made last.
void Generator::Declarations(const std::vector<Node*>& nodes) {
    // An error costs only the step it occurs in. It is written down with the best line known, and
    // the other declarations are still compiled, so one run can report several mistakes.
    const auto guarded = [&](const Node* node, auto&& action) {
        try {
            line = node->line;
            action();
        } catch (const Error& error) {
            errors.push_back({error.what(), module.name, error.line ? error.line : node->line});
        }
    };
    for (const Node* const node : nodes)
        if (node && IsClass(*node)) guarded(node, [&] { AnnounceClass(*node); });
    // Pascal: in their order, since a type may need a constant. What the others declare is known everywhere.
    for (const Node* const node : nodes) {
        if (!node) continue;
        // Pointer types may name a type that comes later among the same type declarations, so they
        // are finished when another kind of declaration begins, and once more after the last node.
        if (node->form != Form::TypeName) guarded(node, [&] { FinishPointers(); });
        if (node->form == Form::Const) guarded(node, [&] { DeclareConstant(*node); });
        if (node->form == Form::TypeName)
            guarded(node, [&] {
                if (IsClass(*node)) {
                    const auto announced = own.find(node->text);
                    if (node->type->flag || announced == own.end()) return;
                    return DeclareClass(const_cast<Type*>(announced->second.type));
                }
                // Only a type that TypeOf has just made takes the declared name. A second name for
                // a known type adds nothing to program.types, and the type keeps the name it had.
                const size_t known = program.types.size();
                const Type* type = TypeOf(node->type);
                if (program.types.size() > known && type == &program.types.back() && !node->entry.empty() &&
                    type->kind != Kind::Array)
                    program.types.back().name = node->entry;
                body->scope[node->text] = {Symbol::TypeName, 0, type};
                if (body->main) own[node->text] = {Symbol::TypeName, 0, type};
            });
        if (node->form == Form::Function)
            guarded(node, [&] { node->owner.empty() ? DeclareRoutine(*node) : ImplementMethod(*node); });
        if (module.language == Language::Pascal && node->form == Form::Var)
            guarded(node, [&] { DeclareVariable(node->text, TypeOf(node->type)); });
    }
    if (!nodes.empty()) guarded(nodes.back(), [&] { FinishPointers(); });
    if (Loose())
        for (const Node* const node : nodes)
            if (node) guarded(node, [&] { Hoist(node); });
    // A routine may call any other of them.
    const auto compile = [&](const Node* node) {
        // A routine whose declaration failed isn't in functionOf and is left out, so that it isn't
        // reported again.
        if (node && node->form == Form::Function && node->kids.back() && functionOf.contains(node))
            guarded(node, [&] { Compile(*node, *functionOf.at(node)); });
    };
    for (const Node* const node : nodes) {
        compile(node);
        if (node && IsClass(*node))
            for (const Node* const method : node->type->kids) compile(method);
    }
    if (module.language == Language::Pascal)
        for (const Node* const node : nodes) {
            const auto check = [&](const Node* routine) {
                const auto found = functionOf.find(routine);
                // Asked only now, because the body may come much later than the announcement.
                // Abstract methods are meant to have none.
                if (found == functionOf.end() || found->second->defined || routine->number & Abstract) return;
                errors.push_back(
                    {"'" + found->second->entry + "' is declared, but has no body", module.name, routine->line});
            };
            check(node);
            if (node && IsClass(*node))
                for (const Node* const method : node->type->kids) check(method);
        }
    if (body->main) return;
    for (const Node* const node : nodes) {  // inner routines know each other, so all variables are there by now
        if (!node || node->form != Form::Function || !functionOf.contains(node)) continue;
        // DeclareRoutine has made a variable for the name. If an inner function uses it, as with
        // recursion or calls between neighbours, it is a cell, so closures made before this one
        // also find it once it is stored.
        const Symbol& symbol = body->scope.at(node->text);
        const uint16_t closure = NewRegister();
        Emit(Op::MakeFunction, closure, 0, 0, PointerSlot(functionOf[node]));
        Emit(symbol.place == Symbol::Cell ? Op::SetCell : Op::Move, symbol.index, closure);
    }
}

Slot Generator::Beginning(const Type* type) const {
    if (type->signature) return Null;
    return JavaScript() ? Undefined : Basic() && type->kind == Kind::Any ? Empty : Slot{};
}

void Generator::Begin(size_t reg, const Type* type) {
    // Types that are copied need storage of their own from the start. For the rest code is emitted
    // only if the first value has bits set, which counts on registers and globals being zero
    // already.
    if (IsCopied(type))
        Emit(Op::New, reg, 0, 0, PointerSlot(type));
    else if (const Slot first = Beginning(type); first.bits)
        Emit(Op::Const, reg, 0, 0, first);
}

void Generator::DeclareVariable(const std::string& name, const Type* type, bool fixed) {
    if (type->kind == Kind::Void) Fail("'" + name + "' needs a type");
    const bool shared = body->shared.contains(name);
    // At the top level a variable becomes a global, unless it belongs to a block and an inner
    // function uses it. Then it takes a register and a cell like a local one, so that closures can
    // hold on to it.
    if (body->main && !(shared && IsBlockVariable(name))) {
        const auto found = own.find(name);
        if (found != own.end()) {
            if (Loose() || found->second.place == Symbol::Routine) return;
            Fail("'" + name + "' is declared twice");
        }
        // globalCount runs on through all modules, so this limits the whole program. One more
        // would reach into the registers of the top level.
        if (program.globalCount >= Machine::Globals) Fail("The script has too many variables");
        const size_t index = program.globalCount++;
        own[name] = {Symbol::Global, index, type, {}, nullptr, fixed};
        Begin(index, type);
        return;
    }
    if (body->scope.contains(name)) {
        if (Loose()) return;
        Fail("'" + name + "' is declared twice");
    }
    const uint16_t index = NewRegister();
    body->scope[name] = {shared ? Symbol::Cell : Symbol::Register, index, type, {}, nullptr, fixed};
    Begin(index, type);
    // Must follow Begin, as the first value is written to the plain register and the cell is made
    // from that.
    if (shared) Emit(Op::NewCell, index);
}

// The variables of JavaScript and Basic belong to their whole function, wherever they are declared (ResolveBlocks has
// given those of blocks names of their own). Those that are only
// used are variables as well.
void Generator::Hoist(const Node* node) {
    if (!node || node->form == Form::Function) return;
    line = node->line;
    const auto implied = [&](const Node* name) {
        // Within a function its own name doesn't become a variable, so that assigning to it can
        // keep its special meaning.
        if (!name || name->form != Form::Name || name->text == body->function->name) return;
        const Symbol* const known = Find(name->text);
        // A function that was found only by way of the host or by its small letters may be hidden
        // by a variable. If a script assigns to "print", Find knows the host's routine but
        // FindExact doesn't, so a variable is declared. A routine of the script itself isn't
        // replaced.
        if (known && (!known->function || FindExact(name->text))) return;
        if (module.declared && name->text[0] != '(' && node->form != Form::Count && node->form != Form::Each)
            Fail("'" + name->text + "' isn't declared, as 'Option Explicit' wants it");
        DeclareVariable(name->text, &AnyType);
    };
    if (Basic() && node->form == Form::Call)  // a variable may come back with a value
        for (size_t i = 1; i < node->kids.size(); i++) {
            const Node& callee = *node->kids[0];
            const Symbol* const symbol = callee.form == Form::Name ? Find(callee.text) : nullptr;
            const Function* const function = symbol ? symbol->function : nullptr;
            // Argument i belongs to parameter i - 1, as kid 0 is the callee. Which method a member
            // call will reach isn't known here, so each plain name among its arguments counts as
            // if it were by reference.
            if (callee.form == Form::Member ||
                (function && i <= function->params.size() && function->params[i - 1].reference))
                implied(node->kids[i]);
        }
    if (IsStatic(*node))
        DeclareStatic(*node);
    else if (node->form == Form::Var)
        DeclareVariable(node->text, node->type ? TypeOf(node->type) : &AnyType, JavaScript() && node->flag);
    if ((node->form == Form::Assign && node->text != ":=") || node->form == Form::Each || node->form == Form::Count)
        implied(node->kids[0]);
    if (node->form == Form::On && node->kids[0]) DeclareVariable(node->kids[0]->text, &AnyType);
    for (const Node* const kid : node->kids) Hoist(kid);
}

void Generator::DeclareConstant(const Node& node) {
    // A literal result isn't enough to make a constant: if the evaluation has emitted code, that
    // code must run, and the value goes into a fixed variable instead.
    const size_t start = Here();
    const Type* const type = node.type ? TypeOf(node.type) : nullptr;
    // Pascal's "const Calls: integer = 0;" is a variable that keeps its value. Long lists are made only once.
    if (type && module.language == Language::Pascal && (node.flag || (!body->main && type->element)))
        return DeclareStatic(node, !node.flag);
    Value value = type ? Convert(EvaluateFor(type, *node.kids[0]), type) : Evaluate(*node.kids[0]);
    if (!value.literal || Here() != start) {  // calculated when the script begins
        DeclareVariable(node.text, value.type, true);
        Place place = {};
        place.symbol = Variable(node.text);
        place.type = value.type;
        Store(place, value);
        return;
    }
    (body->main ? own : body->scope)[node.text] = {Symbol::Constant, 0, value.type, value.k};
}

// Basic's "Static" and Pascal's constants that change: global variables that only their routine knows, and that begin
// with the script.
void Generator::DeclareStatic(const Node& node, bool fixed) {
    // With body set to the outermost one, DeclareVariable makes a global and the first value is
    // stored by the top level's code. Run compiles declarations before statements, so this happens
    // once, ahead of the script's own statements, and not at each call.
    Body* const inner = body;
    while (body->outer) body = body->outer;
    const Scope around = body->scope;
    for (const auto& [known, symbol] : inner->scope)  // its beginning may need constants of the routine
        if (symbol.place == Symbol::Constant || symbol.place == Symbol::TypeName) body->scope[known] = symbol;
    // Each declaration raises globalCount, so the number is unique, and no script can write a name
    // with parentheses and a space. Two routines can therefore both have a static "calls".
    const std::string name = "(static " + std::to_string(program.globalCount) + ")";
    try {
        const Type* const type = node.type ? TypeOf(node.type) : &AnyType;
        DeclareVariable(name, type);
        if (node.kids[0]) {
            Place place;
            place.symbol = own.at(name);
            place.type = type;
            Store(place, EvaluateFor(type, *node.kids[0]));
        }
    } catch (...) {
        body->scope = around;
        body = inner;
        throw;
    }
    body->scope = around;
    body = inner;
    // Set only after the first value was stored. The routine then gets a copy of the symbol under
    // the name it wrote, while own keeps the made-up one.
    own.at(name).fixed = fixed;
    (body->main ? own : body->scope)[node.text] = own.at(name);
}

// Builds a function's description from its header, for scripts and for the host alike; they differ
// in how a type is found, hence the callback. The last kid of the node is the body and all before
// it are parameters.
Function* Generator::Signature(Program& program, const Node& node,
                               const std::function<const Type*(const Node*)>& type) {
    Function& function = program.functions.emplace_back();
    function.name = node.text;
    function.entry = node.entry.empty() ? node.text : node.entry;
    function.rest = node.rest;
    if (node.type) function.result = type(node.type);
    for (size_t i = 0; i + 1 < node.kids.size(); i++) {
        const Node& from = *node.kids[i];
        Function::Param& param = function.params.emplace_back();
        param = {from.text, from.type ? type(from.type) : &AnyType, from.flag, from.number != 0};
        param.implied = from.implied;
        if (from.kids.empty()) continue;
        const Node* value = from.kids[0];
        // A minus sign is a node of its own around the number, so -5 is unwrapped to 5 here and
        // gets its sign back below, where the type of the parameter decides which field of the
        // slot is filled.
        const bool negative = value->form == Form::Unary && value->text == "-";
        if (negative) value = value->kids[0];
        param.optional = true;
        const double sign = negative ? -1 : 1;
        const bool number = value->form == Form::Int || value->form == Form::Real;
        std::string name = value->text;
        // Literal and parameter type must match, except that a whole number also serves Real and
        // Any. Nil passes without a branch, since the slot is zero already; whatever else is left
        // over is refused.
        if (param.type->kind == Kind::Int && value->form == Form::Int)
            param.value.i = negative ? -value->number : value->number;
        else if (param.type->kind == Kind::Int && Lower(name) == "maxint")
            param.value.i = INT32_MAX;
        else if ((param.type->kind == Kind::Real || param.type->kind == Kind::Any) && number)
            param.value.d = sign * value->real;
        else if (param.type->kind == Kind::Bool && value->form == Form::Bool)
            param.value.i = value->number;
        else if (param.type->kind == Kind::Text && value->form == Form::Text)
            param.value = program.heap.Pin(program.heap.NewText(value->text));
        else if (param.type->kind == Kind::Any && value->form == Form::Text)
            param.value = AnyObject(program.heap.Pin(program.heap.NewText(value->text)).o);
        else if (param.type->kind == Kind::Any && value->form == Form::Bool)
            param.value = AnyBool(value->number);
        else if (param.type->kind == Kind::Any && value->form == Form::Nil)
            param.value = Null;
        else if (value->form == Form::Undefined)
            param.value = Undefined;
        else if (value->form == Form::Nothing)  // Basic's "Optional"
            param.value = param.type->kind == Kind::Any ? Empty : Slot{};
        else if (value->form != Form::Nil)
            throw Error("The default of '" + param.name + "' must be a plain value", from.line);
    }
    return &function;
}

// Signature takes only plain literals as defaults, so names and calculations are worked out here
// first and replaced in the tree. What can't be worked out stays as it is, for Signature to
// refuse.
Function* Generator::SignatureOf(const Node& node) {
    for (size_t i = 0; i + 1 < node.kids.size(); i++) {  // defaults may be constants by name
        if (node.kids[i]->kids.empty()) continue;
        Node*& given = node.kids[i]->kids[0];
        if (given->form != Form::Name && given->form != Form::Binary && given->form != Form::Member) continue;
        const size_t code = Here();
        const Value value = Evaluate(*given);
        if (!value.literal || Here() != code || value.type->kind == Kind::Any || value.type->kind == Kind::Set)
            continue;
        const Kind kind = value.type->kind;
        const Form form = kind == Kind::Int    ? Form::Int
                          : kind == Kind::Real ? Form::Real
                          : kind == Kind::Bool ? Form::Bool
                                               : Form::Text;
        module.nodes.push_back({form, given->line, kind == Kind::Text ? std::string(View(value.k)) : "", {}});
        given = &module.nodes.back();
        // Signature reads real for a Real parameter even if the literal is an Int, so both fields
        // are needed. A constant 3 gives number 3 and real 3.0.
        given->number = value.k.i;
        given->real = kind == Kind::Real ? value.k.d : double(value.k.i);
    }
    return Signature(program, node, [&](const Node* type) { return TypeOf(type); });
}

// Describes a routine or method of the host. As there is no module here, types can only be known
// names or arrays of them. An ordinary method gets "self" as its first parameter; a header with
// the flag set has none and returns the class instead.
Function* Generator::Declare(Program& program, const Node& header, const HostClass* self) {
    Function* const function = Signature(program, header, [&](const Node* node) -> const Type* {
        const bool list = node->form == Form::ArrayType && node->kids.size() == 1;
        const Node& named = list ? *node->kids[0] : *node;
        const Type* type = named.form == Form::NamedType ? FindType(program, nullptr, named.text) : nullptr;
        if (type && list) type = ArrayOf(program, type);
        if (!type) throw Error("The type of '" + header.text + "' is unknown");
        return type;
    });
    if (self && !header.flag) function->params.insert(function->params.begin(), {"self", &self->type});
    if (header.flag) function->result = &self->type;
    return function;
}

void Generator::DeclareRoutine(const Node& node) {
    Scope& scope = body->main ? own : body->scope;
    const auto found = scope.find(node.text);
    const Function* const known = found == scope.end() ? nullptr : found->second.function;
    // The body of a routine that was announced earlier joins the existing Function, so that calls
    // already bound to it stay right.
    if (Function* const function = Announced(known, node, nullptr)) {  // in a unit's interface or as "forward"
        function->defined = node.kids.back() != nullptr;
        functionOf[&node] = function;
        return;
    }
    const bool beside = known && node.number & Overload;
    if (found != scope.end() && !beside && (!Loose() || found->second.place != Symbol::Global))
        Fail("'" + node.text + "' is declared twice");
    Function* const function = SignatureOf(node);
    if (JavaScript()) DescribeFunction(node, *function);
    function->module = module.name;
    function->library = node.library;
    function->defined = node.kids.back() || !node.library.empty();
    functionOf[&node] = function;
    if (beside) {
        // Overloads form a chain that starts at the first one, which stays in the scope. New ones
        // go in right behind it: after A, B and C the chain is A, C, B.
        function->next = known->next;
        const_cast<Function*>(known)->next = function;
        return;
    }
    if (body->main) {
        scope[node.text] = {Symbol::Routine, 0, function->result, {}, function, true};
        return;
    }
    DeclareVariable(node.text, &AnyType, true);
    // An inner routine is a variable holding a closure, but its symbol also carries the Function,
    // so that the signature is known where it is called. DeclareVariable has to come first, as it
    // makes the entry.
    scope[node.text].function = function;
}

void Generator::Compile(const Node& node, Function& function) {
    function.isJavaScript = JavaScript();
    Body inner{&function, body, {}, {}, 0, -1, {}, {}, false};
    Body* const outer = body;
    body = &inner;
    // inner lives only in this call. If an error left body pointing to it, the next declaration in
    // Declarations would work on a dead object.
    try {
        if (function.owner) {
            std::set<std::string, std::less<>> hidden{"self", "result"};
            for (const Function::Param& param : function.params) hidden.insert(param.name);
            CollectOwn(node.kids.back(), hidden);
            UseSelf(node.kids.back(), function, hidden);
        }
        // Must be known before anything is declared, since DeclareVariable chooses between
        // register and cell by it.
        Collect(node.kids.back(), false, inner.shared);
        CompileBody(node, function, inner);
    } catch (...) {
        body = outer;
        throw;
    }
    body = outer;
}

// Lays out the registers in the order in which they are filled: parameters, captured variables,
// JavaScript's extras, the result, then locals and temporaries. Then come the inner declarations,
// the statements and a final return for code that runs off the end.
void Generator::CompileBody(const Node& node, Function& function, Body& inner) {
    NewRegister(std::max<size_t>(function.params.size(), 1));
    for (size_t i = 0; i < function.params.size(); i++) {
        const Function::Param& param = function.params[i];
        Symbol symbol{param.reference ? Symbol::Reference : Symbol::Register, i, param.type};
        symbol.fixed = param.constant;
        if (inner.scope.contains(param.name)) Fail("'" + param.name + "' is declared twice");
        inner.scope[param.name] = symbol;
    }
    // Variables of the functions around this one. Global ones need no help.
    std::set<std::string, std::less<>> used, hidden;
    // Counts the names of deeper functions too. If only the innermost of three uses a variable of
    // the outermost, the middle one captures it as well and can pass it on.
    Collect(node.kids.back(), true, used);
    CollectOwn(node.kids.back(), hidden);
    inner.next = function.params.size();
    // An ordinary JavaScript function has its own "this" and "arguments", and perhaps its own
    // name, so it must not capture those around it. Arrow functions do take them from outside.
    const auto isOwn = [&](const std::string& name) {
        if (!JavaScript() || node.number == ArrowFunction) return false;
        return name == "this" || name == "arguments" || (function.extras > 1 && name == node.entry);
    };
    for (const std::string& name : used) {
        const auto found = inner.outer->scope.find(name);
        if (found == inner.outer->scope.end() || inner.scope.contains(name) || hidden.contains(name) ||
            (name == "result" && module.language == Language::Pascal && function.result->kind != Kind::Void) ||
            isOwn(name) || (inner.outer->main && found->second.place != Symbol::Cell))
            continue;
        // These need no register of the outer routine: constants and types are known now, and a
        // global, such as a static variable, has a fixed place. Copying the symbol is enough.
        if (found->second.place == Symbol::Constant || found->second.place == Symbol::TypeName ||
            found->second.place == Symbol::Global) {
            inner.scope[name] = found->second;
            continue;
        }
        if (found->second.place == Symbol::Reference && Basic())
            Fail("'" + name + "' is 'ByRef' and can't be used in here: copy it into a variable first");
        if (function.captured.size() > 500) Fail("This routine uses too many variables of those around it");
        // captured lists registers of the outer routine, in step with the new ones here: with 2
        // parameters, entry 0 arrives in register 2, entry 1 in register 3. No other register may
        // be taken within this loop.
        function.captured.push_back(uint16_t(found->second.index));
        function.local |= found->second.place == Symbol::Reference || (found->second.function && !JavaScript());
        Symbol symbol = found->second;
        symbol.index = NewRegister();
        inner.scope[name] = symbol;
    }
    for (size_t i = 0; i < function.extras; i++) {
        const std::string names[] = {"this", node.entry, "arguments"};
        const size_t reg = NewRegister();
        // extras counts from the front: 1 is "this", 2 adds the function's name, 3 adds
        // "arguments". A parameter of the same name is already in the scope and wins.
        if (!names[i].empty()) inner.scope.try_emplace(names[i], Symbol{Symbol::Register, reg, &AnyType});
    }
    // Keeps the result out of register 0, which EmitReturn names when there is no result.
    if (inner.next == 0) NewRegister();
    for (auto& [name, symbol] : inner.scope) {
        // Parameters arrive in plain registers, so those that inner functions use are moved into
        // cells here. Captured variables lie beyond params.size() and are left as they came.
        if (symbol.place != Symbol::Register || !inner.shared.contains(name) || symbol.index >= function.params.size())
            continue;
        symbol.place = Symbol::Cell;
        Emit(Op::NewCell, symbol.index);
    }
    if (function.result->kind != Kind::Void) {
        inner.result = NewRegister();
        Begin(size_t(inner.result), function.result);
        // In Basic the name is one that a script can't write, so a variable called "result" stays
        // an ordinary variable there.
        const char* const name = Basic() ? "(result)" : "result";
        if (!JavaScript() && !inner.scope.contains(name)) {
            inner.resultShared = inner.shared.contains(name);
            if (inner.resultShared) Emit(Op::NewCell, size_t(inner.result));
            inner.scope[name] = ResultSymbol();
        }
    }
    const Node& block = *node.kids.back();
    Declarations(block.form == Form::Block ? block.kids : std::vector<Node*>{});
    PrepareJumps({node.kids.back()});
    Statement(&block);
    EmitReturn();
    FinishGoSub();
}

Symbol Generator::ResultSymbol() const {
    return {body->resultShared ? Symbol::Cell : Symbol::Register, size_t(body->result), body->function->result};
}

void Generator::EmitReturn() {
    Emit(Op::Return, body->result < 0 || body->main ? 0 : Reg(ValueOf(ResultSymbol())));
}

// The scopes of outer routines aren't searched, because CompileBody has copied what is needed from
// them. The nearest name wins: the routine's, then the module's, then that of other modules.
const Symbol* Generator::FindExact(std::string_view name) const {
    const auto look = [&](const Scope& scope) -> const Symbol* {
        const auto found = scope.find(name);
        return found == scope.end() ? nullptr : &found->second;
    };
    if (const Symbol* const symbol = look(body->scope)) return symbol;
    if (const Symbol* const symbol = look(own)) return symbol;
    return look(program.globals);
}

const Symbol& Generator::Variable(const std::string& name) {
    const Symbol* const symbol = FindExact(name);
    if (!symbol || symbol->function || symbol->place == Symbol::Constant || symbol->place == Symbol::TypeName)
        Fail("'" + name + "' is no variable");
    return *symbol;
}

// What stands in front of the names that only this language has.
std::string Generator::LanguagePrefix() const {
    static constexpr const char* prefixes[] = {"pascal:", "javascript:", "basic:"};
    // The order of the prefixes must be that of the values of Language.
    return prefixes[size_t(module.language)];
}

const Symbol* Generator::Find(const std::string& name) {
    if (name == "(message)") return Find(program.host.contains("showmessage") ? "showmessage" : "print");
    if (const Symbol* const symbol = FindExact(name)) return symbol;
    // JavaScript may also call functions of other modules by their small letters, but doesn't find
    // variables that way. In the host, a name with this language's prefix goes before the plain
    // one, so a language can have its own version of a routine.
    const std::string lower = Lower(name);
    if (JavaScript())
        if (const auto found = program.globals.find(lower); found != program.globals.end() && found->second.function)
            return &found->second;
    auto found = program.host.find(LanguagePrefix() + (JavaScript() ? name : lower));
    if (found == program.host.end()) found = program.host.find(lower);
    return found == program.host.end() ? nullptr : &found->second;
}

void Generator::Fail(std::string message) const {
    for (size_t at = 0; (at = message.find('~', at)) != std::string::npos;) {  // variables of blocks: "x~1"
        // "'x~1' is declared twice" becomes "'x' is declared twice". A '~' without digits stays,
        // and the step forward keeps the search from finding it again.
        const size_t end = message.find_first_not_of("0123456789", at + 1);
        message.erase(at, end > at + 1 ? end - at : 0);
        at++;
    }
    throw Error(message, line);
}

void Generator::FailUnknown(std::string_view name) const {
    const std::string shown = "'" + std::string(name) + "' is unknown", prefix = LanguagePrefix();
    if (name == "writeln" || name == "readln") Fail(shown + "; 'ShowMessage' shows a text");
    const auto consider = [&](std::string_view meant) {
        if (meant.starts_with(prefix)) meant.remove_prefix(prefix.size());
        // Others are no names that a script could write.
        if (meant != name && meant.find_first_of("~(.:") == std::string::npos && Resembles(name, meant))
            Fail(shown + "; is '" + std::string(meant) + "' meant?");
    };
    // The first name that resembles the unknown one ends the search, as Fail throws. The scopes
    // therefore go from near to far, to suggest a local name before one of the host.
    for (const Scope& scope :
         {std::cref(body->scope), std::cref(own), std::cref(program.globals), std::cref(program.host)})
        for (const auto& [known, symbol] : scope) consider(known);
    if (module.language == Language::Pascal)
        for (const std::string_view known : TypedRoutines) consider(known);
    Fail(shown);
}

// ---- Code

uint16_t Generator::NewRegister(size_t count) {
    // Takes count registers in a row and returns the first: with next at 4, a count of 3 gives 4
    // to 6 and leaves next at 7. The limit keeps the numbers within the 16 bits of an
    // instruction's operands.
    const size_t first = body->next;
    body->next += count;
    if (body->next > 60000) Fail("This routine is too large");
    body->function->registers = std::max(body->function->registers, body->next + 1);
    return uint16_t(first);
}

size_t Generator::Emit(Op op, size_t a, size_t b, size_t c, Slot k) {
    // code and lines grow together, so the line of an instruction is found at the same index. The
    // index returned lets the caller come back to the instruction.
    body->function->code.push_back({op, uint16_t(a), uint16_t(b), uint16_t(c), k});
    body->function->lines.push_back(line);
    return Here() - 1;
}

void Generator::JumpTo(size_t target, Op op, size_t a, size_t b, size_t c) {
    // The distance counts from the jump itself, as Here() is read before it is added: from 25 back
    // to 10 it is -15.
    Emit(op, a, b, c, IntSlot(int64_t(target) - int64_t(Here())));
    std::vector<int>& lines = body->function->lines;  // a loop that is stopped is so at its end
    if (lines.size() > 1) lines.back() = lines[lines.size() - 2];
}

}  // namespace script
