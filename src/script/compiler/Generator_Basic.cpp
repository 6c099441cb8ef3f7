// What only Basic has: arrays with bounds, arguments by name, logic on numbers, and "On Error".
#include <algorithm>

#include "script/compiler/Generator.h"

namespace script {

// A routine of the library that the compiler calls itself.
Generator::Value Generator::Library(std::string_view name, std::initializer_list<Value> values) {
    // The name must be one that the host scope holds as a routine, for the lookup isn't checked.
    // Each value is converted to the type of the parameter at its position, so there can't be more
    // values than parameters.
    const Function& function = *program.host.find(name)->second.function;
    // Even a call without values needs one register, because the result comes back in the base,
    // over the first argument. That result is marked as fresh, so Copied leaves it alone.
    const uint16_t base = NewRegister(std::max<size_t>(values.size(), 1));
    int at = base;
    for (const Value& value : values) {
        const Type* const type = function.params[size_t(at - base)].type;
        RegOf(value, type, at++);
    }
    Emit(Op::CallHost, base, 0, 0, PointerSlot(&function));
    return {function.result, base, false, {}, true};
}

// Classic Basic copies arrays when they are assigned.
Generator::Value Generator::Copied(const Value& value) {
    const Kind kind = value.type->kind;
    // A variant is copied as well, since only the running script knows whether it holds an array.
    // Values with a signature are routines and stay as they are.
    if (!Basic() || value.fresh || value.literal ||
        (kind != Kind::Any && kind != Kind::Array && !IsCopied(value.type)) || value.type->signature)
        return value;
    return Emitted(Op::CopyValue, value.type, -1, value.reg, 20, PointerSlot(value.type));
}

// "ReDim", and what "Dim" does with bounds. Without any, the old array is made anew.
Generator::Value Generator::Resized(const Node& node, const Type* type) {
    if (node.type) {
        Node array{Form::ArrayType, node.line, {}, {node.type}};
        // The kids are the old array and then two bounds for each dimension, so each pair after
        // the first wraps the element type once more: 5 kids are 2 dimensions and give an array of
        // arrays.
        for (size_t i = 3; i < node.kids.size(); i += 2) {
            module.nodes.push_back(array);
            array.kids = {&module.nodes.back()};
        }
        const Type* const given = TypeOf(&array);
        // A type that is known already wins; the one written here only helps a variant.
        if (type->kind == Kind::Any) type = given;
    }
    if (type->kind == Kind::Any) type = &AnyArrayType;
    if (type->kind != Kind::Array) Fail("Only an array can get another length");
    const size_t count = node.kids.size() - 1;
    const Type* inner = type;
    // Each further dimension goes one element type deeper. An element that can be anything takes
    // all the dimensions that are left.
    for (size_t i = 2; i < count; i += 2) {
        if (inner->element->kind != Kind::Array && inner->element->kind != Kind::Any)
            Fail("The array has fewer dimensions");
        if (inner->element->kind == Kind::Array) inner = inner->element;
    }
    // The arguments lie in a row: the old array or null, the type, the number of dimensions, then
    // the bounds. Two dimensions have 4 bounds and take 7 registers. The row is reserved before a
    // bound is evaluated, so that temporary registers come behind it.
    const uint16_t base = NewRegister(count + 3);
    if (node.kids[0])
        RegOf(Evaluate(*node.kids[0]), &AnyType, base);
    else
        Emit(Op::Const, base, 0, 0, Null);
    Emit(Op::Const, base + 1u, 0, 0, PointerSlot(type));
    Emit(Op::Const, base + 2u, 0, 0, IntSlot(int64_t(count / 2)));
    for (size_t i = 0; i < count; i++) {
        // What a bound needed while it was worked out is given back at once; its result already
        // lies in the row.
        const size_t next = body->next;
        RegOf(Evaluate(*node.kids[i + 1]), &IntType, int(base + 3 + i));
        body->next = next;
    }
    line = node.line;
    Emit(Op::CallHost, base, 0, 0, PointerSlot(program.host.at("(resize)").function));
    return {type, base, false, {}, true};
}

// Arguments by name, left out ones (null), and those that a last array takes. Empty: they are in order already.
std::vector<Node*> Generator::Arranged(const Function& function, const std::vector<Node*>& args, size_t first,
                                       size_t own) {
    // The first parameters, as many as "own" says, aren't filled from these arguments: argument 0
    // belongs to parameter "own".
    const size_t wanted = function.params.size() - own, count = args.size() - first;
    // A call that ends with a "(rest)" list in the last place has been arranged before. It counts
    // as plain, or the list would be packed into another one.
    bool plain = !function.rest || (count == wanted && args.back() && args.back()->text == "(rest)");
    for (size_t i = first; i < args.size(); i++)
        plain &=
            !args[i] || (args[i]->form != Form::Nothing && (args[i]->form != Form::Assign || args[i]->text != ":="));
    if (plain) return {};
    std::vector<Node*> arranged(wanted);
    Node* rest = nullptr;
    if (function.rest) {
        module.nodes.push_back({Form::ArrayOf, line, "(rest)", {}});
        rest = arranged[wanted - 1] = &module.nodes.back();
    }
    for (size_t i = 0; i < count; i++) {
        Node* const arg = args[first + i];
        if (arg && arg->form == Form::Assign && arg->text == ":=") {
            size_t at = 0;
            while (at < wanted && function.params[at + own].name != arg->kids[0]->text) at++;
            if (at == wanted) Fail("'" + function.entry + "' has no '" + arg->kids[0]->text + "'");
            arranged[at] = arg->kids[1];
        } else if (rest && i + 1 >= wanted) {
            // With 3 places and 5 arguments, the first two keep theirs and the other three go into
            // the list, which is the third.
            rest->kids.push_back(arg);
        } else if (i >= wanted) {
            Fail("'" + function.entry + "' takes only " + std::to_string(wanted) + " values");
        } else if (arg && arg->form != Form::Nothing) {
            // A left out argument leaves its place null, so that those behind it keep their
            // positions. Nulls at the end are cut off below.
            arranged[i] = arg;
        }
    }
    while (!arranged.empty() && !arranged.back()) arranged.pop_back();
    // An empty result would mean that the arguments are in order already, so a single null says
    // that all were left out.
    if (arranged.empty()) return {nullptr};
    return arranged;
}

// "And", "Or", "Xor" and "Not" work on the bits of numbers; what a variant holds shows when the script runs.
Generator::Value Generator::Bits(const std::string& sign, const Value& a, const Value& b) {
    // The sign travels as a number: 0 for "and", 1 for "or", 2 for the others.
    return Library("(bits)", {a, b, Literal(IntSlot(sign == "and" ? 0 : sign == "or" ? 1 : 2), &IntType)});
}

// A routine that takes values and hands variables with them to this one.
const Function& Generator::ByValue(const Function& function) {
    // Each routine gets one such wrapper, however often it is used as a value.
    if (const auto known = byValue.find(&function); known != byValue.end()) return *known->second;
    // The functions are in a deque, so this reference and the pointers in byValue stay valid when
    // more are added.
    Function& made = program.functions.emplace_back();
    byValue[&function] = &made;
    made.name = made.entry = function.entry;
    made.module = function.module;
    made.result = function.result;
    made.defined = true;
    made.params = function.params;
    Body inner{&made, nullptr, {}, {}, 0, -1, {}, {}, false};
    std::vector<Node*> args;
    for (Function::Param& param : made.params) {
        // An implied reference can become a value: the routine then works on the wrapper's
        // register. With an explicit one the change would be lost to the caller, so this is
        // refused.
        if ((param.reference && !param.implied) || function.rest)
            Fail("'" + function.entry + "' changes a variable and can't be used as a value");
        param.reference = param.implied = false;
        // The brackets keep these names apart from those of a script. Name "(0)" is register 0,
        // "(1)" is register 1, and so on; the NewRegister below reserves exactly these, so it must
        // be the first in this body.
        param.name = "(" + std::to_string(args.size()) + ")";
        inner.scope[param.name] = {Symbol::Register, args.size(), param.type};
        // Pointers to these nodes are kept while more are added, so the module's list must not
        // move its elements.
        module.nodes.push_back({Form::Name, line, param.name, {}});
        args.push_back(&module.nodes.back());
    }
    // From here on, code goes into the wrapper. The current body is now a local variable, so the
    // outer one must be set back on each way out, also when something throws.
    Body* const outer = std::exchange(body, &inner);
    try {
        NewRegister(std::max<size_t>(args.size(), 1));
        const Value result = CallStatic(function, args, 0, nullptr);
        Emit(Op::Return, result.type->kind == Kind::Void ? 0 : result.reg);
    } catch (...) {
        body = outer;
        throw;
    }
    body = outer;
    return made;
}

// Does this call a routine of the script?
bool Generator::Calls(const Node* node) const {
    if (!node) return false;
    if (node->form == Form::Name || node->form == Form::Call) {
        // Basic calls a routine by its bare name too, so a name counts even without arguments.
        const Node* const name = node->form == Form::Call ? node->kids[0] : node;
        const Symbol* const symbol = name && name->form == Form::Name ? FindExact(name->text) : nullptr;
        if (symbol && symbol->function) return true;
    }
    for (const Node* const kid : node->kids)
        if (Calls(kid)) return true;
    return false;
}

// A member of a value that says itself what it is: texts and arrays have some, too.
Generator::Value Generator::MemberInBasic(const Value& self, const std::string& name, const std::vector<Node*>& args,
                                          size_t first) {
    const Kind kind = self.type->kind;
    const size_t count = args.size() - first;
    // The length of a known text or array needs no search by name; the last operand tells a text
    // from an array.
    if (name == "length" && !count && (kind == Kind::Text || kind == Kind::Array))
        return Emitted(Op::Length, &IntType, -1, Reg(self), kind == Kind::Text);
    if (count > 250) Fail("These are too many values");
    for (size_t i = first; i < args.size(); i++)
        if (args[i]->form == Form::Assign) Fail("'" + args[i]->kids[0]->text + ":=' needs an object of a known class");
    const uint16_t base = NewRegister(count + 1);
    RegOf(self, &AnyType, base);
    for (size_t i = 0; i < count; i++) {
        // The member is found only when the script runs, so a left out value is passed as Empty to
        // keep the others in position.
        const bool given = args[first + i]->form != Form::Nothing;
        RegOf(given ? Evaluate(*args[first + i]) : Literal(Empty, &AnyType), &AnyType, int(base + i + 1));
    }
    Emit(Op::CallMember, base, count, 0, TextLiteral(name).k);
    return {&AnyType, base, false, {}, true};
}

// What objects can do though their class says nothing about it.
bool Generator::OfEveryObject(const Type* type, const std::string& name) const {
    // A member that the class has itself goes first. The name must come in lower case.
    return Basic() && (name == "tostring" || name == "gettype" || name == "equals") && !FindMember(type, name);
}

// "a.Item(1)" of a variant.
bool Generator::MemberItem(const Node& node, Place& place) {
    if (node.form != Form::Call || node.kids.size() < 2 || node.kids[0]->form != Form::Member) return false;
    const Node& member = *node.kids[0];
    if (Qualified(member) || TypeOfValue(*member.kids[0])->kind != Kind::Any) return false;
    place.kind = Place::MemberItem;
    // The object and the indexes are evaluated once, into registers of their own, so the place can
    // be read and then written without repeating their effects.
    place.container = Reg(Evaluate(*member.kids[0]), NewRegister());
    place.k = TextLiteral(member.text).k;
    for (size_t i = 1; i < node.kids.size(); i++)
        place.indexes.push_back({&AnyType, RegOf(Evaluate(*node.kids[i]), &AnyType, NewRegister())});
    return true;
}

// Calls the member of a place that MemberItem has filled in: without "stored" it reads, with it
// the value goes behind the indexes and the third operand is 1. All is moved to new registers
// because the result overwrites the base; the place itself can be used again.
Generator::Value Generator::CallMember(const Place& place, const Value* stored) {
    std::vector<Value> values = place.indexes;
    if (stored) values.push_back(*stored);
    const uint16_t base = NewRegister(values.size() + 1);
    Emit(Op::Move, base, place.container);
    for (size_t i = 0; i < values.size(); i++) Reg(values[i], int(base + i + 1));
    Emit(Op::CallMember, base, values.size(), stored != nullptr, place.k);
    return {&AnyType, base, false, {}, true};
}

// A routine with "On Error" keeps where its statements begin and end; one with "GoSub" knows where to return to.
void Generator::PrepareJumps(const std::vector<Node*>& nodes) {
    if (!Basic()) return;
    const std::function<void(const Node*)> look = [&](const Node* node) {
        // An inner function has its own body and prepares its own jumps.
        if (!node || node->form == Form::Function) return;
        if (node->form == Form::OnError && body->onError < 0) body->onError = NewRegister(2);
        if (node->form == Form::Goto && node->flag && body->goSub < 0) {
            body->goSub = NewRegister(2);
            // The array is made where this walk happens, so the walk must come before the
            // statements: a "GoSub" relies on these registers.
            Emit(Op::NewArray, size_t(body->goSub), 0, 0, PointerSlot(&AnyArrayType));
            Emit(Op::ToAny, size_t(body->goSub), size_t(body->goSub), 0, PointerSlot(&AnyArrayType));
        }
        for (const Node* const kid : node->kids) look(kid);
    };
    for (const Node* const node : nodes) look(node);
}

// The statements in between use the registers of the loops that are open here, so these are kept.
void Generator::GoSub(const Node& node) {
    if (!body->cleanups.empty()) Fail("'GoSub' can't stand inside of 'Try'");
    const Value places{&AnyType, uint16_t(body->goSub)};
    // Counts the registers in use behind the pair at goSub: with goSub 3 and next 9, these are the
    // 4 from 5 to 8.
    const Value kept = Literal(IntSlot(int64_t(body->next) - body->goSub - 2), &IntType);
    const size_t next = body->next;
    Library("(gosub)", {places, kept, Literal(IntSlot(int64_t(body->landings.size())), &IntType)});
    Goto(node);
    // The number passed above was the size of this list, so it is now the index of this landing,
    // the first instruction behind the jump.
    body->landings.push_back(Here());
    body->next = next;
    Library("(restore)", {places, kept});
}

// "Return" comes here with the number of the place that it goes to.
void Generator::FinishGoSub() {
    if (body->goSub < 0) return;
    // Needs the complete lists of returns and landings, so it comes after all statements of the
    // routine.
    Land(body->returns);
    const size_t test = NewRegister();
    for (size_t i = 0; i < body->landings.size(); i++) {
        // The landings are tried in order: number 1 fails the test for 0 and jumps at the second.
        // A number that fits none leaves the routine.
        Emit(Op::EqIK, test, size_t(body->goSub) + 1, 0, IntSlot(int64_t(i)));
        JumpTo(body->landings[i], Op::JumpIf, test);
    }
    EmitReturn();
}

// Handles both "On Error" and "Resume"; an empty text, "next" or a label select the kind. Both
// work on the registers that PrepareJumps has reserved.
void Generator::OnError(const Node& node) {
    if (!body->cleanups.empty()) Fail("'On Error' and 'Resume' can't stand inside of 'Try'");
    if (node.form == Form::Resume) {
        if (body->onError < 0) Fail("'Resume' needs an 'On Error GoTo' in the same routine");
        const size_t kind = node.text.empty() ? 0 : node.text == "next" ? 1 : 2;
        Emit(Op::Resume, size_t(body->onError), kind);
        if (kind == 2) Goto(node);
        return;
    }
    const size_t kind = node.text.empty() ? 1 : node.text == "next" ? 3 : 2;
    const size_t jump = Emit(Op::OnError, size_t(body->onError), kind, Variable("err").index);
    if (kind != 2) return;
    for (Mark& mark : body->marks) {
        if (!mark.outer || mark.name != node.text) continue;
        // Jumps are relative to their own instruction: a label at 40 and an "On Error" at 55 give
        // -15. If the label comes later, the jump waits in the mark's list.
        if (mark.placed)
            body->function->code[jump].k.i = int64_t(mark.target) - int64_t(jump);
        else
            mark.jumps.push_back(jump);
        return;
    }
    Fail("'On Error' needs the label '" + node.text + "' in its routine, outside of all other statements");
}

// The variable begins even when nothing is counted, ends behind the last number, and the loop's body may change it.
void Generator::CountInBasic(const Node& node) {
    const Place variable = PlaceOf(*node.kids[0]);
    const Kind kind = variable.type->kind;
    if (variable.kind != Place::Variable) Fail("A loop needs a plain variable");
    if (kind != Kind::Int && kind != Kind::Real && kind != Kind::Any) Fail("A loop counts with numbers");
    Value step = node.kids[3] ? Evaluate(*node.kids[3]) : Literal(IntSlot(1), &IntType);
    // Whole numbers are used only when both the variable and the step are whole; a variant counts
    // in reals.
    const Type* const type = kind == Kind::Int && step.type->kind == Kind::Int ? &IntType : &RealType;
    step = Convert(step, type);
    // A step that isn't a literal gets its own register, so the body can't change it through a
    // variable.
    if (!step.literal) step.reg = Reg(step, NewRegister());
    // The end is found before the variable changes: For i = 0 To i.
    const Value first{type, RegOf(Evaluate(*node.kids[1]), type, NewRegister())};
    const Value last{type, RegOf(Evaluate(*node.kids[2]), type, NewRegister())};
    Store(variable, first);
    const Value zero = type == &IntType ? Literal(IntSlot(0), type) : Literal(RealSlot(0), type);
    const bool up = step.literal && (type == &IntType ? step.k.i > 0 : step.k.d > 0);
    if (step.literal && step.k.bits == zero.k.bits) Fail("This loop has a step of zero");
    const size_t start = Here(), next = body->next;
    const Value now = Convert(Load(variable), type);
    // Without a literal step the direction is unknown here, so the sign of a product decides: from
    // 5 to 1 by -2 gives (1 - 5) * -2 = 8 and goes on; at -1 it is (1 + 1) * -2 = -4 and ends.
    const Value goes = step.literal ? BinaryOf(up ? "<=" : ">=", now, last, -1)
                                    : BinaryOf(">=", BinaryOf("*", BinaryOf("-", last, now, -1), step, -1), zero, -1);
    const size_t end = JumpUnless(goes);
    body->next = next;
    const size_t inside = Here();
    const std::vector<size_t> breaks = BodyOf(node.kids[4]);
    const Symbol& symbol = variable.symbol;
    const bool direct = IsDirect(symbol);
    if (direct && type == &IntType && step.literal && step.k.i == 1) {
        // Jumps straight to the body, past the test at the start. When it doesn't jump, the
        // general steps below follow.
        JumpTo(inside, Op::CountUp, symbol.index, last.reg);
    } else if (direct && type == &RealType && kind != Kind::Int) {
        // The body may have put another kind of value into the variant, so it is made a real again
        // before the register is counted.
        if (kind == Kind::Any) Emit(Op::FromAny, symbol.index, symbol.index, 0, PointerSlot(type));
        JumpTo(inside, Op::CountStep, symbol.index, last.reg, Reg(step));
    }
    Store(variable, BinaryOf("+", Convert(Load(variable), type), step, -1));
    JumpTo(start);
    Land(end);
    Land(breaks);
}

}  // namespace script
