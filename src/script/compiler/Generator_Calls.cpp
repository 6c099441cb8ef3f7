// Names, members and calls.
#include <algorithm>

#include "script/compiler/Generator.h"
#include "script/machine/Machine.h"

namespace script {

// Turns names, member access and calls of the syntax tree into instructions whose results lie in
// registers. Evaluate goes through EvaluateUncalled and, for Pascal, adds the call where a routine
// value is written without brackets; EvaluateFor does the same work when the type that is wanted
// is known. CallOf sorts calls by the form of the callee: CallNamed and CallMethod end in
// CallStatic when the Function is known, and in calls that are resolved at run time otherwise. The
// methods share 'line', body->next and calledClass, and evaluating a part of a node can change
// them, which is why they are saved or set again around it.
Generator::Value Generator::Evaluate(const Node& node, int wanted) {
    const Value value = EvaluateUncalled(node, wanted);
    if (!value.type->signature || module.language != Language::Pascal ||
        (node.form != Form::Name && node.form != Form::Member && node.form != Form::Index))
        return value;
    // The made-up call has a null pointer where the callee stands. That works because CallAny
    // counts the values as kids.size() - 1, here 0, and reads kids[0] only for JavaScript.
    return CallAny({Form::Call, node.line, {}, {nullptr}}, value);  // needs no brackets
}

// Basic's Array(1, 2, 3), unless the script has an "Array" of its own.
bool Generator::IsArrayCall(const Node& node) const {
    return node.form == Form::Call && node.kids[0]->form == Form::Name && node.kids[0]->text == "array" &&
           !FindExact("array");
}

// Like Evaluate, but the wanted type decides what a node means: a bracketed list can become an
// array or record, and the name of a routine stays a routine instead of being called. The result
// need not have exactly that type yet, so callers still pass it through Convert.
Generator::Value Generator::EvaluateFor(const Type* type, const Node& node, int wanted) {
    if (module.language == Language::Pascal && (node.form == Form::SetOf || node.form == Form::ObjectOf)) {
        if (type->kind == Kind::Array || IsCopied(type)) return Constructed(node, type);
        if (node.flag && node.kids.size() == 1) return EvaluateFor(type, *node.kids[0], wanted);  // only in brackets
    }
    if (Basic() && node.form == Form::Resize) return Resized(node, type);
    if (Basic() && type->kind == Kind::Array && (node.form == Form::ArrayOf || IsArrayCall(node))) {  // Array(1, 2)
        Node list = node;
        // The first kid of the call is the name "array" itself. Array(1, 2) has the kids array, 1,
        // 2, and only 1 and 2 may become elements.
        if (node.form == Form::Call) list.kids.erase(list.kids.begin());
        return ArrayValue(list, type);
    }
    if (!type->signature) return Evaluate(node, wanted);
    if (node.form == Form::Function) {
        const Value value = Evaluate(node, wanted);
        // The Function is read back from the constant of the last instruction, the MakeFunction
        // that EvaluateUncalled has just emitted. Nothing may be emitted between the two lines.
        const Function& made = *static_cast<const Function*>(body->function->code.back().k.p);
        CheckSignature(made, *type->signature);
        if (made.local)
            Fail("This routine uses 'var' parameters or routines of the one around it: no variable can hold it");
        return value;
    }
    // "@Name" and "Name" mean the same where a routine is expected, so the "@" is peeled off
    // before looking at the name.
    const Node& named = node.form == Form::Unary && node.text == "@" ? *node.kids[0] : node;
    const Symbol* const symbol = named.form == Form::Name ? Find(named.text) : nullptr;
    // A routine whose own result is a routine is left out here: its name then means a call, which
    // EvaluateUncalled makes further down, and the result of that call is what gets handed over.
    if (symbol && symbol->function && !symbol->function->result->signature) {
        CheckSignature(*symbol->function, *type->signature);
        if (symbol->place == Symbol::Routine)
            return Emitted(Op::MakeFunction, type, wanted, 0, 0, PointerSlot(symbol->function));
        if (symbol->function->local || symbol->function->code.empty())
            Fail("'" + symbol->function->entry +
                 "' uses 'var' parameters or routines of the one around it: no variable can hold it");
        return ValueOf(*symbol, wanted);
    }
    // "Object.Method" as a value ties the method to its object: BindMethod gets the register of
    // the owner and the method. A method without a self, or one that returns a routine, takes the
    // general way below.
    if (named.form == Form::Member)
        if (const ClassMember* const member = FindMember(TypeOfValue(*named.kids[0]), named.text);
            member && member->kind == ClassMember::Method && member->method->self && !member->type->signature) {
            CheckSignature(*member->method, *type->signature);
            return Emitted(Op::BindMethod, type, wanted, Reg(Evaluate(*named.kids[0])), 0, PointerSlot(member->method));
        }
    // This must not be Evaluate, which would call a Pascal variable that holds a routine instead
    // of handing over the routine in it.
    const Value value = EvaluateUncalled(named, wanted);
    if (!value.type->signature && value.type->kind != Kind::Nil && value.type->kind != Kind::Any)
        Fail("A routine is expected here");
    return value;
}

// Compares the number of parameters, their kinds, which of them are references, and the kind of
// the result. The given routine's self is not counted: a method with (self, x) fits an expected
// (x), as 2 == 1 + 1, and its parameter 1 is compared with the expected parameter 0. Only kinds
// are compared, so two different classes fit each other.
void Generator::CheckSignature(const Function& given, const Function& expected) const {
    const size_t own = given.self ? 1 : 0;
    bool same = given.params.size() == expected.params.size() + own && given.result->kind == expected.result->kind;
    for (size_t i = own; same && i < given.params.size(); i++)
        same = given.params[i].type->kind == expected.params[i - own].type->kind &&
               given.params[i].reference == expected.params[i - own].reference;
    if (!same) Fail("'" + given.entry + "' has other parameters or another result than is expected here");
}

// Evaluates one node without calling a routine value that it yields. 'wanted' is only a wish for a
// register, and several forms ignore it, so a caller has to use the register in the returned Value
// or move the result with Reg.
Generator::Value Generator::EvaluateUncalled(const Node& node, int wanted) {
    line = node.line;
    switch (node.form) {
        case Form::Int:
            return Literal(IntSlot(node.number), &IntType);
        case Form::Real:
            return Literal(RealSlot(node.real), &RealType);
        case Form::Text:
            return TextLiteral(node.text);
        case Form::Bool:
            return Literal(IntSlot(node.number), &BoolType);
        case Form::Nil:
            // JavaScript's null is an ordinary value of the type Any. Elsewhere nil has a type of
            // its own, which EvaluateFor recognizes by its kind and accepts where a routine is
            // expected.
            return JavaScript() ? Literal(Null, &AnyType) : Literal({}, &NilType);
        case Form::Undefined:
            return Literal(Basic() ? Empty : Undefined, &AnyType);
        case Form::Name:
            return EvaluateName(node, wanted);
        case Form::Member:
            return Member(node, wanted);
        case Form::Index:
        case Form::Target:
            return Load(PlaceOf(node), wanted);
        case Form::Call:
            return CallOf(node);
        case Form::New:
            return New(node);
        case Form::Inherited:
            return Inherited(node);
        case Form::Binary:
            return Binary(node, wanted);
        case Form::Unary:
            return Unary(node, wanted);
        case Form::Choice:
            return Choice(node, wanted);
        case Form::SetOf:
            return SetValue(node);
        case Form::ArrayOf:
            return ListOf(node, wanted);
        case Form::ObjectOf:
            return ObjectOf(node);
        case Form::ClassOf:
            return ClassOf(node);
        case Form::CallFor:
            return CallFor(node);
        case Form::Yield:
            return Yield(node);
        case Form::Chain:
            return Chain(node);
        case Form::Assign:
            return Assign(node);
        case Form::Step:
            return Step(node);
        case Form::Function: {  // without a name, or used as a value
            Function* const function = SignatureOf(node);
            if (JavaScript()) DescribeFunction(node, *function);
            function->module = module.name;
            function->defined = true;
            Compile(node, *function);
            // EvaluateFor takes the Function out of this instruction, so it has to stay the last
            // one that is emitted for the node.
            return Emitted(Op::MakeFunction, &AnyType, -1, 0, 0, PointerSlot(function));
        }
        case Form::Range:
            Fail("A range can't be used here");
        default:
            Fail("A value is expected here");
    }
}

// A call through a value has no way to hand over the address of a variable, so the first reference
// parameter decides: if it is only implied, the ByValue form of the function is used instead, and
// if it is explicit, compiling fails.
Generator::Value Generator::FunctionValue(const Function& function) {
    for (const Function::Param& param : function.params) {
        if (param.implied && param.reference) return FunctionValue(ByValue(function));
        if (param.reference) Fail("'" + function.entry + "' changes a variable and can't be used as a value");
    }
    if (!JavaScript()) return Emitted(Op::MakeFunction, &AnyType, -1, 0, 0, PointerSlot(&function));
    // Functions have properties there: it must be the same one each time.
    if (!function.global) {
        if (program.globalCount >= Machine::Globals) Fail("The script has too many variables");
        const_cast<Function&>(function).global = program.globalCount++;
    }
    return Emitted(Op::MakeFunction, &AnyType, -1, 0, 1, PointerSlot(&function));
}

Generator::Value Generator::EvaluateName(const Node& node, int wanted) {
    const Symbol* const symbol = FindExact(node.text);
    Value result;
    // The order of the lookups decides who wins: a symbol that FindExact knows hides the intrinsic
    // of the same name, and the intrinsic comes before whatever the wider Find turns up.
    if (!symbol && !JavaScript() && Intrinsic(node, node.text, result)) return result;
    const Symbol* const found = symbol ? symbol : Find(node.text);
    if (!found && JavaScript() && node.text == "this") return Literal(Undefined, &AnyType);  // outside of functions
    if (!found) FailUnknown(node.text);
    if (found->place == Symbol::TypeName && found->type->kind == Kind::Class && module.language == Language::Pascal)
        return Literal(PointerSlot(found->type), ClassOf(found->type));
    if (found->function) {
        if (JavaScript())
            return found->place == Symbol::Routine ? FunctionValue(*found->function) : ValueOf(*found, wanted);
        // Outside JavaScript the bare name of a routine is a call without values.
        if (found->place == Symbol::Routine) return CallStatic(*found->function, {}, 0, nullptr);
        // A routine that is not a plain Symbol::Routine is held as a value, so that value is
        // loaded first and handed to CallStatic as the closure to call.
        const Value closure = ValueOf(*found);
        return CallStatic(*found->function, {}, 0, nullptr, &closure);
    }
    return ValueOf(*found, wanted);
}

// Resolves "a.b" as one name, where a is an enumeration, a host object or a unit rather than a
// value. Null tells Member and CallMethod to evaluate the owner and look for the member in its
// value.
const Symbol* Generator::Qualified(const Node& member) {
    const Node& owner = *member.kids[0];
    if (Basic() && owner.form == Form::Member && owner.kids[0]->form == Form::Name)  // which stands in a class
        if (const Symbol* const type = FindExact(owner.kids[0]->text); type && type->place == Symbol::TypeName)
            if (const Symbol* const symbol = FindExact(owner.text + "." + member.text)) return symbol;
    if (Basic() && owner.form == Form::Name)  // of an enumeration
        if (const Symbol* const symbol = FindExact(owner.text + "." + member.text)) return symbol;
    if (module.language == Language::Pascal && owner.form == Form::Name)  // the same: "TColor.Red"
        if (const Symbol* const type = Find(owner.text), * const symbol = FindExact(member.text);
            type && symbol && type->place == Symbol::TypeName && type->type->kind == Kind::Int &&
            symbol->place == Symbol::Constant && symbol->type == type->type)
            return symbol;
    // A symbol of the script with the owner's name hides the host's names, so "math.max" is not
    // looked up when FindExact knows a "math".
    if (owner.form != Form::Name || FindExact(owner.text)) return nullptr;
    const std::string name = Lower(owner.text) + "." + Lower(member.text);
    // Basic tries its own entry first, for example "basic:math.max" and then "math.max". In the
    // other languages both passes look up the same plain name.
    for (const char* const language : {Basic() ? "basic:" : "", ""})
        if (const auto found = program.host.find(language + name); found != program.host.end()) return &found->second;
    // An owner that Find knows is left to the caller. One that is unknown counts as a unit's name,
    // and only the member is looked up.
    if (Find(owner.text)) return nullptr;
    return FindExact(member.text);  // of a unit
}

// Either returns a member or fails, so callers need no test. The search for a similar name runs
// only once the lookup has failed.
const HostClass::Member& Generator::MemberOf(const Type* type, const std::string& name) {
    const auto found = type->host->members.find(Lower(name));
    if (found == type->host->members.end()) {
        for (const auto& [known, member] : type->host->members)
            if (Resembles(Lower(name), known))
                Fail("'" + type->name + "' has no '" + name + "'; is '" + known + "' meant?");
        Fail("'" + type->name + "' has no '" + name + "'");
    }
    return found->second;
}

// Pascal's s.ToUpper and n.ToString; null when there is none.
const Function* Generator::MethodOfValue(const Type* type, const std::string& name) const {
    // The prefix and the name form one key: ToUpper of a text is found as "pascal:texttoupper".
    // The name has to arrive in lower case, as both callers pass it.
    const char* const prefix = type->kind == Kind::Text   ? "text"
                               : type->kind == Kind::Int  ? "integer"
                               : type->kind == Kind::Real ? "double"
                               : type->kind == Kind::Bool ? "boolean"
                                                          : nullptr;
    if (!prefix || module.language != Language::Pascal) return nullptr;
    const auto found = program.host.find(std::string("pascal:") + prefix + name);
    return found == program.host.end() ? nullptr : found->second.function;
}

Generator::Value Generator::Member(const Node& node, int wanted) {
    if (const Symbol* const symbol = Qualified(node)) {
        if (!symbol->function) return ValueOf(*symbol, wanted);
        if (!JavaScript()) return CallStatic(*symbol->function, {}, 0, nullptr);
        // A native function is not returned here in JavaScript. It goes on to the code below,
        // which evaluates the owner and reads the member from its value.
        if (!symbol->function->native.run) return FunctionValue(*symbol->function);
    }
    const Node& owner = *node.kids[0];
    if (!JavaScript()) {  // methods need no brackets
        const Symbol* const type = owner.form == Form::Name ? Find(owner.text) : nullptr;
        // CallMethod gets the member node itself instead of a Call node and treats it as a call
        // without values.
        if (Lower(node.text) == "create" || (type && type->place == Symbol::TypeName)) return CallMethod(node);
    }
    const Value self = Followed(Evaluate(owner));
    // Evaluating the owner may have moved 'line' to the owner's own line. It is set back so that
    // errors and instructions from here on belong to this node.
    line = node.line;
    if (self.type->kind == Kind::Class && OfEveryObject(self.type, node.text))
        return MemberInBasic(self, node.text, {}, 0);
    if (self.type->details) return OfObject(self, node, {}, 0);
    if (self.type->kind == Kind::ClassOf) return OfClassValue(self, node, {}, 0);
    if (JavaScript() && node.number) SkipChain(self);
    if (node.kids.size() > 1) {  // of "super": a getter is asked for "this"
        const uint16_t object = RegOf(Evaluate(*node.kids[1]), &AnyType, NewRegister());
        return Emitted(Op::GetAny, &AnyType, wanted, RegOf(self, &AnyType), object, TextLiteral(node.text).k);
    }
    if (self.type->kind == Kind::Host) {
        const HostClass::Member& member = MemberOf(self.type, node.text);
        // A getter goes before a method of the same name. Without a getter, the languages other
        // than JavaScript call the method, since they need no brackets.
        if (member.get) return CallStatic(*member.get, {}, 0, &self);
        if (JavaScript()) Fail("The method '" + node.text + "' needs brackets: " + node.text + "()");
        if (!member.method) Fail("'" + node.text + "' can't be read");
        return CallStatic(*member.method, {}, 0, &self);
    }
    if (self.type->kind == Kind::Record) {
        for (size_t i = 0; i < self.type->fields.size(); i++)
            if (self.type->fields[i].name == Lower(node.text)) {
                Value value =
                    Emitted(Op::GetField, self.type->fields[i].type, wanted, self.reg, 0, IntSlot(int64_t(i)));
                // The value is marked as not fresh because it still belongs to the record.
                // CallStatic relies on the mark: a copied type that is not fresh gets a CopyValue
                // before it reaches a by-value parameter that isn't constant.
                value.fresh = false;
                return value;
            }
        Fail("The record has no '" + node.text + "'");
    }
    if (Basic()) return MemberInBasic(self, node.text, {}, 0);
    if (const Function* const method = MethodOfValue(self.type, Lower(node.text)))
        return CallStatic(*method, {}, 0, &self);
    if (!JavaScript() && self.type->kind != Kind::Any) Fail("'" + self.type->name + "' has no '" + node.text + "'");
    // Nothing is known about the value when compiling, so the member is looked up by its name at
    // run time.
    return Emitted(Op::GetAny, &AnyType, wanted, RegOf(self, &AnyType), 0, TextLiteral(node.text).k);
}

// ---- Calls

Generator::Value Generator::CallOf(const Node& node) {
    const Node& callee = *node.kids[0];
    if (JavaScript() && node.number) {  // "f?.()"
        // A member with a second kid is one of "super" and carries its "this" there, so it is left
        // to Member. For a plain member the owner is evaluated once and serves both for finding
        // the function and as "this".
        const bool method = callee.form == Form::Member && callee.kids.size() == 1;
        const Value self = method ? Evaluate(*callee.kids[0]) : Value();
        if (method && callee.number) SkipChain(self);
        const Value function =
            method ? Emitted(Op::GetAny, &AnyType, -1, RegOf(self, &AnyType), 0, TextLiteral(callee.text).k)
                   : EvaluateUncalled(callee);
        SkipChain(function);
        return CallValue(function, node.kids, 1, method ? &self : nullptr);
    }
    if (callee.form == Form::Name) return CallNamed(node, callee.text);
    if (callee.form == Form::Member) return CallMethod(node);
    if (Basic() && node.kids.size() != 2 && TypeOfValue(callee)->kind == Kind::Any)  // a routine that was found there
        return MemberInBasic(Evaluate(callee), "", node.kids, 1);
    if (Basic()) return Load(PlaceOf(node));
    if (JavaScript() && callee.form == Form::Index) {  // object[name]() has a "this" as well
        // The object gets a register of its own because the name is evaluated after it: in o[(o =
        // p, "f")]() the variable o changes, but "this" must remain the first object.
        const Value self{&AnyType, RegOf(Evaluate(*callee.kids[0]), &AnyType, NewRegister())};
        const uint16_t name = RegOf(Evaluate(*callee.kids[1]), &AnyType);
        return CallValue(Emitted(Op::GetAnyItem, &AnyType, -1, self.reg, name), node.kids, 1, &self);
    }
    return CallAny(node, EvaluateUncalled(callee));
}

Generator::Value Generator::CallNamed(const Node& node, const std::string& name) {
    const Symbol* symbol = FindExact(name);
    Value result;
    if (!symbol && Intrinsic(node, Lower(name), result)) return result;
    if (!symbol) symbol = Find(name);
    if (!symbol || symbol->place == Symbol::TypeName) {
        const Type* const type = symbol ? symbol->type : FindType(program, nullptr, name);
        // A type's name with exactly one value is a cast: Integer(x) has the two kids Integer and
        // x. With any other number of values, and in JavaScript, the name is reported as unknown.
        if (type && !JavaScript() && node.kids.size() == 2) return Cast(node, type);
        FailUnknown(name);
    }
    if (symbol->function) {
        if (symbol->place == Symbol::Routine) return CallStatic(*symbol->function, node.kids, 1, nullptr);
        const Value closure = ValueOf(*symbol);
        return CallStatic(*symbol->function, node.kids, 1, nullptr, &closure);
    }
    // kids holds the name as well, so a size of 2 means exactly one value. a(1) goes on to PlaceOf
    // and is read as an element, while a() and a(1, 2) are sorted out by MemberInBasic.
    if (Basic() && symbol->type->kind == Kind::Any && node.kids.size() != 2)  // a routine, or an element
        return MemberInBasic(ValueOf(*symbol), "", node.kids, 1);
    if (Basic()) return Load(PlaceOf(node));
    const Value value = ValueOf(*symbol);
    if (value.type->kind != Kind::Any) Fail("'" + name + "' is no routine");
    return CallAny(node, value);
}

// The cases below are the conversions that only a cast may ask for. Whatever none of them takes is
// left to Convert, which then behaves as it does in an assignment to a parameter.
Generator::Value Generator::Cast(const Node& node, const Type* type) {
    const Value value = Evaluate(*node.kids[1]);
    if (type->kind == Kind::Int && value.type->kind == Kind::Real) return Emitted(Op::RealToInt, type, -1, Reg(value));
    // A Boolean is kept as an integer already, as its literals show, so the register stays and
    // only the type changes.
    if (type->kind == Kind::Int && value.type->kind == Kind::Bool) return {type, Reg(value)};
    if (type->kind == Kind::Int && value.type->kind == Kind::Int) return Wrapped(value, type);
    // The check at run time is needed only when the value's class does not already inherit from
    // the wanted one.
    if (type->kind == Kind::Class && value.type->kind == Kind::Class && !Inherits(value.type, type))
        return Emitted(Op::AsClass, type, -1, Reg(value), 0, PointerSlot(type));
    if (type->kind == Kind::Int && value.type->kind == Kind::Text) return Emitted(Op::Code, type, -1, Reg(value));
    // The other direction can't just reuse the register: Boolean(5) has to become true, not a
    // Boolean that holds 5, so the value is compared with zero.
    if (type->kind == Kind::Bool && value.type->kind == Kind::Int)
        return Calculated(Op::NeI, type, -1, value, Literal({}, &IntType));
    if (type->kind == Kind::Text && value.type->kind == Kind::Int) return Emitted(Op::Letter, type, -1, Reg(value));
    return Convert(value, type);
}

Generator::Value Generator::CallAny(const Node& node, const Value& callee) {
    if (JavaScript() && !callee.type->signature) {
        const Value result = CallValue(callee, node.kids, 1);
        if (const Node& named = *node.kids[0]; named.form == Form::Name) {  // for the message when it is no function
            const Slot name = TextLiteral(named.text.substr(0, named.text.find('~'))).k;
            // The slot number of the name is put above the lowest 8 bits of the call's constant:
            // number 3 adds 768 and leaves those bits as they are. This changes the last
            // instruction, so CallValue must end with the call itself. The name is cut at a '~',
            // so "f~2" is shown as "f".
            body->function->code.back().k.i |= name.i << 8;
        }
        return result;
    }
    const size_t count = node.kids.size() - 1;
    if (count > 250) Fail("These are too many values");
    const Function* const signature = callee.type->signature;
    const auto reference = [](const Function::Param& param) { return param.reference; };
    // Only CallStatic can hand over variables and write them back, so a signature with reference
    // parameters goes there. The callee is first copied to a new register, because the values are
    // evaluated after it.
    if (signature && std::any_of(signature->params.begin(), signature->params.end(), reference)) {
        const Value kept{callee.type, Reg(callee, NewRegister())};
        return CallStatic(*signature, node.kids, 1, nullptr, &kept);
    }
    if (signature && signature->params.size() != count)
        Fail("This routine needs " + std::to_string(signature->params.size()) + " values, not " +
             std::to_string(count));
    const uint16_t function = Reg(callee);
    // The call needs adjacent registers: the routine in base and the values after it, so f(7, 8)
    // uses base, base + 1 and base + 2. The routine is moved in last, and the result comes back in
    // base in its place.
    const uint16_t base = NewRegister(count + 1);
    for (size_t i = 1; i <= count; i++) {
        const Type* const type = signature ? signature->params[i - 1].type : &AnyType;
        // Each value is first converted to the type of its parameter and then stored as Any,
        // because CallAny passes everything in that form.
        RegOf(Convert(EvaluateFor(type, *node.kids[i]), type), &AnyType, int(base + i));
    }
    Emit(Op::Move, base, function);
    line = node.line;
    Emit(Op::CallAny, base, count);
    if (signature && signature->result->kind == Kind::Void) return {};
    const Value result{&AnyType, base, false, {}, true};
    return signature ? Convert(result, signature->result) : result;
}

// "a.b(...)", or without brackets.
Generator::Value Generator::CallMethod(const Node& node) {
    const Node& member = node.form == Form::Call ? *node.kids[0] : node;
    const Node& owner = *member.kids[0];
    // Both forms are brought to one shape, in which the values start at 'first'. a.b(x) has the
    // kids a.b and x, so args is {x} and first is 0. A bare a.b has only the kid a, so args is
    // {a}, first is 1, and no values are left.
    const std::vector<Node*> args(node.kids.begin() + (node.form == Form::Call), node.kids.end());
    const size_t first = node.form == Form::Call ? 0 : args.size();
    const std::string name = Lower(member.text);
    // An owner that is a type, or a name that nothing is known by, has no value to evaluate, so
    // these cases must be settled before Evaluate(owner), which would fail for an unknown name.
    if (const Symbol* const type = owner.form == Form::Name ? Find(owner.text) : nullptr;
        owner.form == Form::Name && (!type || type->place == Symbol::TypeName)) {
        if (type && type->place == Symbol::TypeName && type->type->kind == Kind::Host) {
            const HostClass::Member& method = MemberOf(type->type, name);
            // A first parameter named "self" marks a method that works on an object. One without
            // it can be called on the class alone.
            if (!method.method || (!method.method->params.empty() && method.method->params[0].name == "self"))
                Fail("'" + member.text + "' needs an object, not only its class");
            return CallStatic(*method.method, args, first, nullptr);
        }
        if (type && type->place == Symbol::TypeName && type->type->details)
            return OfClass(type->type, member, args, first);
    }
    if (const Symbol* const symbol = Qualified(member)) {
        if (!symbol->function) return CallAny(node, ValueOf(*symbol));
        // Math.max(a, b, c): the function that takes any number of values is found when the script runs.
        const bool exact = !HasSpread(args, first) && args.size() - first == symbol->function->params.size();
        // A native function called from JavaScript with another number of values falls through.
        // For Math.max(a, b, c) and a function with two parameters, the owner is evaluated and the
        // call ends as Op::CallMethod, which finds the function by its name.
        if (!JavaScript() || !symbol->function->native.run || exact)
            return CallStatic(*symbol->function, args, first, nullptr);
    }
    const Value self = Followed(Evaluate(owner));
    line = node.line;
    if (self.type->kind == Kind::ClassOf) return OfClassValue(self, member, args, first);
    if (self.type->details) {
        const ClassMember* const found = Basic() && args.size() > first ? FindMember(self.type, name) : nullptr;
        if (found && found->kind != ClassMember::Method) return Load(PlaceOf(node));  // an element of a field
        if (OfEveryObject(self.type, name)) return MemberInBasic(self, name, args, first);
        return OfObject(self, member, args, first);
    }
    if (JavaScript() && member.number) SkipChain(self);
    if (self.type->kind == Kind::Host) {
        const HostClass::Member& found = MemberOf(self.type, name);
        if (!found.method) {
            if (module.language == Language::Basic && args.size() == first) return Member(member, -1);
            Fail("'" + member.text + "' is no method");
        }
        return CallStatic(*found.method, args, first, &self);
    }
    // A field that holds a routine is loaded and called through its signature. This has to come
    // before the Basic and run-time cases, which would take the name for something else.
    for (size_t i = 0; i < self.type->fields.size(); i++)
        if (self.type->fields[i].name == name && self.type->fields[i].type->signature)
            return CallAny(node,
                           Emitted(Op::GetField, self.type->fields[i].type, -1, self.reg, 0, IntSlot(int64_t(i))));
    if (Basic() && self.type->kind == Kind::Record) return Load(PlaceOf(node));
    if (Basic()) return MemberInBasic(self, member.text, args, first);
    if (const Function* const method = MethodOfValue(self.type, name)) return CallStatic(*method, args, first, &self);
    if (!JavaScript() && self.type->kind != Kind::Any) Fail("'" + self.type->name + "' has no '" + member.text + "'");
    const size_t count = args.size() - first;
    if (count > 250) Fail("These are too many values");
    const uint16_t base = NewRegister(count + 2);
    RegOf(self, &AnyType, base);
    // How many values a spread gives is known only at run time. PushArguments therefore gathers
    // them at base + 1, and the call is emitted with a count of 1 and the Spread mark.
    if (JavaScript() && HasSpread(args, first)) {
        PushArguments(uint16_t(base + 1), args, first);
        line = node.line;
        Emit(Op::CallMethod, base, 1, Spread, TextLiteral(member.text).k);
        return {&AnyType, base, false, {}, true};
    }
    // The registers are laid out as in CallAny, but with the object in base; the result replaces
    // it there.
    for (size_t i = 0; i < count; i++) RegOf(Evaluate(*args[first + i]), &AnyType, int(base + i + 1));
    line = node.line;
    Emit(Op::CallMethod, base, count, 0, TextLiteral(member.text).k);
    return {&AnyType, base, false, {}, true};
}

// JavaScript's "var from, to; Editor.GetSelection(from, to)" hands over nothing, and wants only the result.
Generator::Value Generator::OrBeginning(const Value& value, const Type* type) {
    // This relies on the order of Kind: the kinds up to Text have a simple beginning, an empty
    // text for Text and an empty slot for the others. Values of a known type and parameters of
    // later kinds stay as they are.
    if (value.type->kind != Kind::Any || type->kind > Kind::Text) return value;
    // The value is copied to a new register, so putting the beginning in place of null does not
    // touch the script's own variable. The jump passes over that step when the value is not null.
    const uint16_t result = Reg(value, NewRegister()), known = NewRegister();
    Emit(Op::NeAK, known, result, 0, Null);
    const size_t end = Emit(Op::JumpIf, known);
    Emit(Op::Const, result, 0, 0, ToAny(type->kind == Kind::Text ? TextLiteral("").k : Slot{}, type));
    Land(end);
    return {&AnyType, result};
}

Generator::Value Generator::CallStatic(const Function& given, const std::vector<Node*>& args, size_t first,
                                       const Value* self, const Value* closure, bool exact) {
    // Both are taken before anything is evaluated. The values may contain calls of their own,
    // which would otherwise see this call's calledClass, and may stand on later lines, which would
    // move 'line' away from the call.
    const int callLine = line, ofClass = std::exchange(calledClass, -1);
    const Function& function = given.next ? Fitting(given, args, first) : given;
    if (Basic())
        if (const std::vector<Node*> arranged = Arranged(function, args, first, self != nullptr); !arranged.empty())
            return CallStatic(function, arranged, 0, self, closure, exact);
    // These calls have no fixed number of values, so they can't be laid out parameter by parameter
    // as below and are made through a value instead.
    if (!self && (function.extras || (function.rest && !Basic()) || (JavaScript() && HasSpread(args, first))))
        return CallValue(closure ? *closure : FunctionValue(function), args, first);
    const size_t own = self ? 1 : 0, count = args.size() - first, wanted = function.params.size() - own;
    size_t needed = 0;
    // Counts up to the last parameter that must be given, so an optional one in front of it counts
    // too: (a, optional b, c) needs 3. For a method with (self, a, optional b) the result is 1,
    // since self is taken off.
    for (size_t i = own; i < function.params.size(); i++)
        if (!function.params[i].optional) needed = i + 1 - own;
    const auto missing = [&](const Function::Param& param) {
        // With module.anyCase, a native function's "compare" that was left out gets 1 in place of
        // its usual default.
        if (module.anyCase && function.native.run && param.name == "compare") return IntSlot(1);
        return param.optional ? param.value : param.type->kind == Kind::Any ? Undefined : Slot{};
    };
    if (count > wanted && !(JavaScript() && !function.native.run)) {
        Fail("'" + function.entry + "' takes " + (wanted ? "only " + std::to_string(wanted) : "no") + " value" +
             (wanted == 1 ? "" : "s"));
    }
    // A JavaScript function of the script may get too few or too many values. Native functions are
    // held to their parameters in every language.
    const bool lenient = JavaScript() && !function.native.run;
    if (count < needed && !lenient)
        Fail("'" + function.entry + "' needs " + std::to_string(needed) + " value" + (needed == 1 ? "" : "s") +
             ", not " + std::to_string(count));

    // Variables that are handed over: a plain one by its address, any other through a register that is written back.
    struct Back {
        Place place;
        uint16_t reg;
        // Null when there is nothing to write back, which is the case for values that were left
        // out and for constants.
        const Type* type;
        bool direct;
    };
    std::vector<Back> variables(function.params.size());
    // References are prepared before the registers of the call are reserved. Their copies lie
    // outside that block and outlive the evaluation of the other values, so they can still be read
    // after the call.
    for (size_t i = own; i < function.params.size(); i++) {
        const Function::Param& param = function.params[i];
        if (!param.reference) continue;
        if (body->function->isGenerator)
            Fail("A generator can't call '" + function.entry + "', which changes its variables");
        // The list can hold null for a value that was left out between others, so the count alone
        // does not tell whether one is there.
        if (i - own >= count || !args[first + i - own]) {  // left out
            if (!param.optional && count > i - own) Fail("'" + function.entry + "' needs '" + param.name + "'");
            variables[i] = {{}, Reg(Literal(param.value, param.type), NewRegister()), nullptr, false};
            continue;
        }
        const Node& node = *args[first + i - own];
        const Symbol* const element =  // Basic's a(1) looks like a call
            module.language == Language::Basic && node.form == Form::Call && node.kids[0]->form == Form::Name
                ? FindExact(node.kids[0]->text)
                : nullptr;
        const bool variable = node.form == Form::Name || node.form == Form::Member || node.form == Form::Index ||
                              (element && !element->function);
        // Only the first of the host's variables must be one: inc_(x, 5)
        const bool follows = function.native.run && i > own && function.params[i - 1].reference;
        if (!variable && !Loose() && !param.implied && !follows) Fail("'" + param.name + "' must be a variable");
        Back& back = variables[i];
        const Symbol* const symbol = node.form == Form::Name ? FindExact(node.text) : nullptr;
        const bool constant = !variable || (param.implied && !Basic()) ||
                              (node.form == Form::Name && (!symbol || symbol->place == Symbol::Constant));
        if (constant) {  // a value in place of a variable: the change is lost
            Value value = Convert(Evaluate(node), param.type);
            // Without the copy, what the routine does to its parameter would show in the record or
            // array that the value was read from.
            if (IsCopied(param.type) && !value.fresh)
                value = Emitted(Op::CopyValue, param.type, -1, value.reg, 0, PointerSlot(param.type));
            back = {{}, Reg(value, NewRegister()), nullptr, false};
            continue;
        }
        back.place = PlaceOf(node);
        back.type = param.type;
        // An address can be handed over only if the variable is stored in the form the routine
        // expects. An Integer variable fits an Integer parameter, but for a parameter of the type
        // Any it has to be converted into another register and stored back afterwards.
        back.direct = back.place.kind == Place::Variable &&
                      (back.place.type == param.type ||
                       (back.place.type->kind == param.type->kind && param.type->kind <= Kind::Text));
        if (!back.direct) {
            const bool open = back.place.type->kind == Kind::Fixed && param.type->kind == Kind::Array;
            if (!Loose() && back.place.type != param.type && back.place.type->kind != Kind::Any && !open &&
                back.place.type->kind != param.type->kind)
                Fail("'" + param.name + "' must be a variable of the type '" + param.type->name + "'");
            Value given = Load(back.place);
            if (JavaScript() && function.native.run) given = OrBeginning(given, param.type);
            back.reg = RegOf(given, param.type, NewRegister());
        }
    }

    // At least one register is reserved even without parameters, because the result comes back in
    // base. Room for the captured variables follows the parameters.
    const uint16_t base = NewRegister(std::max<size_t>(function.params.size(), 1) + function.captured.size());
    if (self) {
        Reg(*self, base);
        // A function that frees its object gets no check, so calling it on nil reaches the
        // function instead of stopping here.
        if (self->type->kind == Kind::Host && !function.frees) Emit(Op::NilCheck, base);
    }
    for (size_t i = own; i < function.params.size(); i++) {
        const Function::Param& param = function.params[i];
        const size_t target = base + i, next = body->next;
        if ((i - own >= count || !args[first + i - own]) && !param.reference) {
            if (!param.optional && count > i - own) Fail("'" + function.entry + "' needs '" + param.name + "'");
            Emit(Op::Const, target, 0, 0, missing(param));
        } else if (param.reference) {
            const Back& back = variables[i];
            // Registers, globals and cells each need their own instruction to form an address. In
            // the remaining places the register already holds one, as when a reference parameter
            // is passed on, so it is simply moved.
            const Symbol& symbol = back.place.symbol;
            if (!back.direct)
                Emit(Op::Address, target, back.reg);
            else if (symbol.place == Symbol::Register)
                Emit(Op::Address, target, symbol.index);
            else if (symbol.place == Symbol::Global)
                Emit(Op::AddressGlobal, target, 0, 0, IntSlot(int64_t(symbol.index)));
            else
                Emit(symbol.place == Symbol::Cell ? Op::AddressCell : Op::Move, target, symbol.index);
        } else {
            Value value = EvaluateFor(param.type, *args[first + i - own], int(target));
            // The type is relabelled only if the array starts at 0 and has the same elements:
            // array[0..4] is passed as it is, while array[1..5] goes through Convert.
            const bool copied = IsCopied(param.type);
            if (param.constant && param.type->kind == Kind::Array && value.type->kind == Kind::Fixed &&
                !value.type->low && value.type->element == param.type->element)
                value.type = param.type;  // only read, so it can be the same one
            value = Convert(value, param.type, int(target));
            // A by-value parameter of a copied type needs its own copy, or the routine could
            // change the caller's. A fresh value has no other owner, and a constant parameter is
            // not changed, so both do without.
            if (copied && !value.fresh && !param.constant)
                Emit(Op::CopyValue, target, value.reg, 0, PointerSlot(param.type));
            else
                Reg(value, int(target));
        }
        // The value now lies in its target, so the registers used for calculating it are released
        // and the next value can use them again.
        body->next = next;
    }
    // The surplus values are dropped, but calls inside them still have to run: in f(1, g()) g is
    // called even if f takes one value.
    for (size_t i = wanted; i < count; i++) Evaluate(*args[first + i]);  // JavaScript: more than are taken
    line = callLine;
    // A variable with a signature can hold a plain routine as well as a method bound to its
    // object, so CallTyped is used for it, and 'function' only describes the expected parameters.
    if (closure && closure->type->signature)
        Emit(Op::CallTyped, base, closure->reg, 0, PointerSlot(&function));
    else if (closure)
        Emit(Op::CallClosure, base, closure->reg, 0, PointerSlot(&function));
    else
        EmitCall(function, base, exact, ofClass);
    // The result lies in base, so the next free register has to be above it.
    body->next = std::max<size_t>(body->next, base + 1u);
    for (const Back& back : variables)
        if (back.type && !back.direct && !back.type->isValue) Store(back.place, {back.type, back.reg, false, {}, true});
    return {function.result, base, false, {}, true};
}

}  // namespace script
