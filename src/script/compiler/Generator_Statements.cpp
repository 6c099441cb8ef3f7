/*
 * Turns the statements of a routine into instructions. Statement wraps each one, keeping its line,
 * its registers and its errors apart from the next, and Perform picks the method for its form.
 * Forward jumps are emitted without a target and landed once the code has reached it; backward
 * jumps go to a position noted before. Loops, labels and "try" blocks stand on stacks in the body
 * while their insides are generated. Loops and labels note how many cleanups were open when they
 * began, so a jump out of nested blocks first runs the cleanups above that depth.
 */
#include "script/compiler/Generator.h"

namespace script {

// Registers taken inside a statement are free again after it. What must live across inner
// statements, like a loop's counter, has to be taken by the statement around them, whose registers
// lie below theirs.
void Generator::Statement(const Node* node) {
    if (!node || node->form == Form::Function) return;
    const size_t next = body->next, start = Here();
    const int above = line;
    line = node->line;
    try {
        Perform(*node);
    } catch (const Error& error) {  // the rest is still worth checking
        // An error ends only this statement, and 50 at most are kept. The error's own line counts
        // if it has one, otherwise the line reached.
        if (errors.size() < 50) errors.push_back({error.what(), module.name, error.line ? error.line : line});
    }
    // With an error handler in the routine, the range of instructions of each statement is
    // recorded. Inner statements end first, so they come before the one around them.
    if (body->onError >= 0) body->function->statements.emplace_back(start, Here());
    body->next = next;
    line = above;
}

// Labels can be reached from the list that they stand in, and from all inside of it.
void Generator::Statements(const std::vector<Node*>& nodes) {
    // All labels of the list are entered before its first statement, so that a goto can jump
    // forward. Only the same list is searched for doubles: an inner list may use an outer name
    // again, and Goto finds the innermost.
    const size_t outside = body->marks.size();
    body->lists++;
    for (const Node* const node : nodes) {
        if (!node || node->form != Form::Label) continue;
        for (size_t i = outside; i < body->marks.size(); i++)
            if (body->marks[i].name == node->text) Fail("The label '" + node->text + "' stands here twice");
        body->marks.push_back({node->text, body->cleanups.size(), body->lists == 1});
    }
    for (const Node* const node : nodes) Statement(node);
    body->marks.resize(outside);
    body->lists--;
}

void Generator::Goto(const Node& node) {
    size_t i = body->marks.size();
    while (i && body->marks[i - 1].name != node.text) i--;
    if (!i) Fail("There is no label '" + node.text + "' that can be reached from here");
    RunCleanups(body->marks[i - 1].cleanups);
    // Taken only now, because the cleanups may hold labels of their own and make the vector grow,
    // which would leave an earlier reference dangling. The index stays good, since each list
    // removes its marks again.
    Mark& mark = body->marks[i - 1];
    // A label already passed has its target. For one further on, the jump waits in the mark until
    // Perform reaches the label and lands it.
    if (mark.placed)
        JumpTo(mark.target);
    else
        mark.jumps.push_back(Emit(Op::Jump));
}

void Generator::Perform(const Node& node) {
    if (Basic()) body->label = node.text;  // "Exit For" looks for a loop of that kind
    switch (node.form) {
        case Form::Block:
            Statements(node.kids);
            break;
        case Form::Label:
            for (Mark& mark : body->marks)
                if (mark.name == node.text && !mark.placed) {
                    mark.placed = true;
                    mark.target = Here();
                    Land(mark.jumps);
                }
            break;
        case Form::Goto:
            node.flag ? GoSub(node) : Goto(node);
            break;
        case Form::Labelled:
            Labelled(node);
            break;
        case Form::Renew:
            Renew(node.text);
            break;
        case Form::Var:
            if (JavaScript() && node.number == 2) Renew(node.text);
            // The first value of a static variable isn't stored here, or it would be set again
            // each time the statement runs.
            if (!node.kids.empty() && node.kids[0] && !IsStatic(node)) {
                Place place;
                place.symbol = Variable(node.text);
                place.type = place.symbol.type;
                const bool direct = !IsCopied(place.type) && IsDirect(place.symbol);
                Store(place, Copied(EvaluateFor(place.type, *node.kids[0], direct ? int(place.symbol.index) : -1)));
            }
            break;
        case Form::Const:
            // Blocks that are done at last are generated more than once, so the constant may be
            // known already.
            if (!FindExact(node.text)) DeclareConstant(node);
            break;
        case Form::Evaluate:
            Evaluate(*node.kids[0]);
            break;
        case Form::If:
            If(node);
            break;
        case Form::While:
            While(node);
            break;
        case Form::Repeat:
            Repeat(node);
            break;
        case Form::Count:
            Count(node);
            break;
        case Form::Loop:
            ForLoop(node);
            break;
        case Form::Each:
            Each(node);
            break;
        case Form::Select:
            Select(node);
            break;
        case Form::Try:
            Try(node);
            break;
        case Form::Break:
        case Form::Continue:
            Leave(node);
            break;
        case Form::Return:
            Return(node);
            break;
        case Form::With:
            With(node);
            break;
        case Form::OnError:
        case Form::Resume:
            OnError(node);
            break;
        case Form::Raise: {
            if (node.kids[0]) {
                Emit(Op::Raise, RegOf(Evaluate(*node.kids[0]), &AnyType));
                break;
            }
            // TryHandlers puts this name into the scope while it generates handlers; its index is
            // the register with the innermost error.
            const Symbol* const last = FindExact("(error)");
            if (!last) Fail("Only a handler can raise its error again");
            Emit(Op::Raise, last->index);
            break;
        }
        default:
            break;
    }
}

void Generator::If(const Node& node) {
    // Condition returns the jump that is taken when the test fails. It lands on the second branch,
    // or behind the statement if there is none.
    const size_t no = Condition(*node.kids[0]);
    Statement(node.kids[1]);
    if (!node.kids[2]) return Land(no);
    const size_t end = Emit(Op::Jump);
    Land(no);
    Statement(node.kids[2]);
    Land(end);
}

void Generator::With(const Node& node) {
    const Node& object = *node.kids[0];
    const Symbol* const known = object.form == Form::Name ? FindExact(object.text) : nullptr;
    Symbol symbol;
    // A variable found by its name is used where it is. Other objects are evaluated once into a
    // register of their own, so the body keeps working on the same object even if it changes what
    // the expression was made of.
    if (known && !known->function) {
        symbol = *known;
    } else {
        const Value value = Evaluate(object);
        symbol = {Symbol::Register, Reg(value, NewRegister()), value.type};
    }
    if (symbol.type->kind != Kind::Record && symbol.type->kind != Kind::Host && symbol.type->kind != Kind::Class &&
        !Basic())
        Fail("'with' needs a record or an object");
    // The object is entered under the statement's own text. UseMembers makes the names in the body
    // point to that entry, and it goes away after the body.
    body->scope[node.text] = symbol;
    if (!Basic()) UseMembers(node.kids[1], symbol.type, node.text);  // there members begin with a point
    Statement(node.kids[1]);
    body->scope.erase(node.text);
}

// Names that the object has become its members; those of an outer "with" give way.
void Generator::UseMembers(Node* node, const Type* type, const std::string& owner) {
    if (!node) return;
    const bool member = node->form == Form::Member && node->kids[0]->form == Form::Name &&
                        (node->kids[0]->text.starts_with("(with ") || node->kids[0]->flag);
    if (node->form == Form::Name || member) {
        bool has = type->kind == Kind::Host && type->host->members.contains(node->text);
        if (type->details) has = type->details->members.contains(node->text) || node->text == "free";
        for (const Type::Field& field : type->fields) has |= field.name == node->text;
        if (!has) return;
        // The tree itself is changed: the name becomes a member whose owner is a new name node.
        // The node is held by address, so module.nodes must not move its elements when it grows.
        module.nodes.push_back({Form::Name, node->line, owner, {}});
        node->form = Form::Member;
        node->kids = {&module.nodes.back()};
        return;
    }
    // The first kid of a handler is the name it gives the error, which is a variable and never a
    // member of the object.
    for (size_t i = node->form == Form::On ? 1 : 0; i < node->kids.size(); i++) UseMembers(node->kids[i], type, owner);
}

// What a loop repeats. Returns the jumps out of it, which the caller lands.
std::vector<size_t> Generator::BodyOf(const Node* node) {
    // The label is taken out of the body here, so that it belongs to this loop alone and not to
    // the next one inside it.
    body->loops.push_back({{}, {}, body->cleanups.size(), false, std::exchange(body->label, {})});
    Statement(node);
    const Loop loop = std::move(body->loops.back());
    body->loops.pop_back();
    // "Continue" lands right behind the body, so whatever the caller emits next, a step, a test or
    // a jump back, is still done in that turn.
    Land(loop.continues);
    return loop.breaks;
}

void Generator::While(const Node& node) {
    // The test is part of what is repeated: the jump back goes before it.
    const size_t start = Here(), end = Condition(*node.kids[0]);
    const std::vector<size_t> breaks = BodyOf(node.kids[1]);
    JumpTo(start);
    Land(end);
    Land(breaks);
}

void Generator::Repeat(const Node& node) {
    const size_t start = Here();
    const std::vector<size_t> breaks = BodyOf(node.kids[0]);
    // The loop goes on while the condition fails. That jump lands on the jump back to the start,
    // while a condition that holds runs into the jump to the end.
    const size_t again = Condition(*node.kids[1]);
    const size_t end = Emit(Op::Jump);
    Land(again);
    JumpTo(start);
    Land(end);
    Land(breaks);
}

void Generator::ForLoop(const Node& node) {
    std::vector<std::string> variables;  // that each turn has for itself
    if (node.kids[0] && node.kids[0]->form == Form::Block)
        for (const Node* const kid : node.kids[0]->kids)
            if (const Symbol* const symbol = kid->form == Form::Var && kid->number ? FindExact(kid->text) : nullptr;
                symbol && symbol->place == Symbol::Cell)
                variables.push_back(kid->text);
    for (const std::string& name : variables) Renew(name);
    Statement(node.kids[0]);
    const size_t start = Here();
    size_t end = 0;
    // Without a condition there is no jump to land, and the loop ends only by being left.
    if (node.kids[1]) end = Condition(*node.kids[1]);
    const std::vector<size_t> breaks = BodyOf(node.kids[3]);
    for (const std::string& name : variables) {
        const size_t cell = FindExact(name)->index;
        // The value is taken out of the old cell and put into a new one before the step runs. In
        // for (let i = 0; i < 2; i++) a function made in the first turn keeps a cell with 0, and
        // the step raises only the new one to 1.
        Emit(Op::GetCell, cell, cell);
        Emit(Op::NewCell, cell);
    }
    Statement(node.kids[2]);
    JumpTo(start);
    if (node.kids[1]) Land(end);
    Land(breaks);
}

// Kids: variable, first, last, step or none, body. The loop has a counter of its own unless the variable can be it.
void Generator::Count(const Node& node) {
    if (Basic()) return CountInBasic(node);
    const Place variable = PlaceOf(*node.kids[0]);
    const Kind kind = variable.type->kind;
    if (variable.kind != Place::Variable) Fail("A loop needs a plain variable");
    if (kind != Kind::Int && kind != Kind::Bool && kind != Kind::Text && kind != Kind::Any)
        Fail("A loop counts with whole numbers");
    const Symbol& symbol = variable.symbol;
    // Only a whole number in a register can count by itself. Otherwise the register with the first
    // value counts, and the variable is set from it at the start of each turn, so changing it in
    // the body doesn't change the number of turns.
    const bool direct = kind == Kind::Int && IsDirect(symbol);
    // The end is found before the variable changes: for i := 0 to i.
    const uint16_t first = RegOf(Ordinal(Evaluate(*node.kids[1])), &IntType, NewRegister());
    const uint16_t last = RegOf(Ordinal(Evaluate(*node.kids[2])), &IntType, NewRegister());
    const uint16_t test = NewRegister();
    Emit(node.flag ? Op::GeI : Op::LeI, test, first, last);
    // The range is tested once before the first turn, so for i := 5 to 4 does nothing and leaves
    // the variable as it was. Later turns are decided by CountUp or CountDown alone, which jump
    // back behind this test.
    const size_t skip = Emit(Op::JumpIfNot, test);
    const uint16_t counter = direct ? uint16_t(symbol.index) : first;
    if (direct) Emit(Op::Move, counter, first);
    const size_t start = Here();
    if (!direct) Store(variable, FromOrdinal({&IntType, counter}, variable.type));
    const std::vector<size_t> breaks = BodyOf(node.kids[4]);
    JumpTo(start, node.flag ? Op::CountDown : Op::CountUp, counter, last);
    Land(skip);
    Land(breaks);
}

void Generator::Each(const Node& node) {
    if (module.language == Language::Pascal && EachTyped(node)) return;
    if (JavaScript() && !node.flag) return EachLive(node);
    // Three neighbouring registers hold the list, the position and the count. The count is read
    // once, before the first turn.
    const uint16_t list = RegOf(Evaluate(*node.kids[1]), &AnyType), items = NewRegister(3);
    const size_t position = items + 1u, count = items + 2u;
    Emit(Op::List, items, list, node.flag);
    Emit(Op::Length, count, items);
    Emit(Op::Const, position, 0, 0, IntSlot(0));
    const size_t start = Here(), end = Emit(Op::JumpLtI, position, count);
    // A variable of the block is renewed before it gets its element, so that each turn has its
    // own.
    if (IsBlockVariable(node.kids[0]->text)) Renew(node.kids[0]->text);
    Store(PlaceOf(*node.kids[0]), Emitted(Op::GetItem, &AnyType, -1, items, uint16_t(position)));
    Emit(Op::AddIK, position, position, 0, IntSlot(1));
    const std::vector<size_t> breaks = BodyOf(node.kids[2]);
    JumpTo(start);
    Land(end);
    Land(breaks);
}

// First finds the branch, then has the branches one after the other; JavaScript's run on into the next one.
void Generator::Select(const Node& node) {
    Value value = Evaluate(*node.kids[0]);
    value.reg = Reg(value, NewRegister());  // a branch may change the variable
    // The tests have to read the register from here on and not treat the value as a constant.
    value.literal = false;
    std::vector<std::vector<size_t>> entries(node.kids.size());
    size_t fallback = 0;
    for (size_t i = 1; i < node.kids.size(); i++) {
        const Node& branch = *node.kids[i];
        // A branch with nothing but its body is the one for all other values; 0 means there is
        // none, as kid 0 is the value itself.
        if (branch.kids.size() == 1) fallback = i;
        for (size_t n = 1; n < branch.kids.size(); n++) {
            const Node& label = *branch.kids[n];
            // The registers of a test are needed no longer than its jump, so each label starts
            // from the same one.
            const size_t next = body->next;
            line = label.line;
            if (label.form == Form::Binary && !label.kids[0]) {  // Case Is > 5
                entries[i].push_back(Emit(Op::JumpIf, Reg(BinaryOf(label.text, value, Evaluate(*label.kids[1]), -1))));
            } else if (label.form == Form::Range) {
                const Value above = BinaryOf(">=", value, Evaluate(*label.kids[0]), -1);
                // Both ends belong to the range. With 1 To 5, a value of 0 fails here and goes on
                // to the next label, while 7 passes this test but not the second and goes on as
                // well.
                const size_t no = Emit(Op::JumpIfNot, Reg(above));
                const Value below = BinaryOf("<=", value, Evaluate(*label.kids[1]), -1);
                entries[i].push_back(Emit(Op::JumpIf, Reg(below)));
                Land(no);
            } else {
                const Value equal = BinaryOf(JavaScript() ? "===" : "==", value, Evaluate(label), -1);
                entries[i].push_back(Emit(Op::JumpIf, Reg(equal)));
            }
            body->next = next;
        }
    }
    // Reached only when no label fits. So the branch for all other values is taken last, even if
    // it stands between the others.
    const size_t otherwise = Emit(Op::Jump);
    const bool left = node.flag || Basic();
    // Entered like a loop, so that "break" finds it; being marked as a switch, it is passed over
    // by "continue".
    if (left) body->loops.push_back({{}, {}, body->cleanups.size(), true, node.text});
    std::vector<size_t> ends;
    for (size_t i = 1; i < node.kids.size(); i++) {
        Land(entries[i]);
        if (i == fallback) Land(otherwise);
        Statement(node.kids[i]->kids[0]);
        if (!node.flag) ends.push_back(Emit(Op::Jump));
    }
    if (!fallback) Land(otherwise);
    Land(ends);
    if (!left) return;
    Land(body->loops.back().breaks);
    body->loops.pop_back();
}

// Kids: what is tried, what is done at last or none, the handlers.
void Generator::Try(const Node& node) {
    if (!node.kids[1]) return TryHandlers(node);
    const uint16_t error = NewRegister();
    const size_t handler = Emit(Op::Try, error);
    // While this stands on the stack, RunCleanups puts a copy of the block before each jump out.
    // It is taken off before the block itself is generated, so a return inside the block doesn't
    // start the block again.
    body->cleanups.push_back({node.kids[1]});
    TryHandlers(node);
    body->cleanups.pop_back();
    // The handler is closed before the block runs, so an error in the block goes outwards and not
    // back into it. The second copy, behind the handler, serves the way with an error and raises
    // that error again at its end.
    Emit(Op::EndTry);
    Statement(node.kids[1]);
    const size_t end = Emit(Op::Jump);
    Land(handler);
    Statement(node.kids[1]);
    Emit(Op::Raise, error);
    Land(end);
}

void Generator::TryHandlers(const Node& node) {
    if (node.kids.size() < 3) return Statement(node.kids[0]);
    const uint16_t error = NewRegister();
    const size_t handler = Emit(Op::Try, error);
    // There is nothing to do at last here, but a jump out must still emit EndTry for this handler.
    body->cleanups.push_back({nullptr});
    Statement(node.kids[0]);
    body->cleanups.pop_back();
    Emit(Op::EndTry);
    std::vector<size_t> ends{Emit(Op::Jump)};
    Land(handler);
    bool all = false;
    Value object;
    // "raise" alone means the innermost error; a handler's name lives only as long as it.
    const Scope before = body->scope;
    body->scope["(error)"] = {Symbol::Register, error, &AnyType};
    // Handlers are tried in their order, and those behind one that takes every error are not
    // generated.
    for (size_t i = 2; i < node.kids.size() && !all; i++) {
        const Node& on = *node.kids[i];
        size_t next = 0;
        all = on.text.empty();
        if (!all) {
            line = on.line;
            const Type* const type = FindType(program, &own, on.text);
            if (!type || !type->details || !type->details->isError) Fail("'" + on.text + "' is no class of exceptions");
            // Converted once, before the first test for a class, as later handlers are reached
            // only through that test.
            if (!object.reg) object = Convert(Value{&AnyType, error}, program.exception);
            all = type == program.exception;
            // The base class of exceptions fits every error, so it needs no test, just like a
            // handler without a class.
            if (!all)
                next = Emit(Op::JumpIfNot,
                            Reg(Emitted(Op::IsClass, &BoolType, -1, RegOf(object, &AnyType), 0, PointerSlot(type))));
            object.type = type;
        }
        if (on.kids[0]) {
            if (JavaScript()) Renew(on.kids[0]->text);
            if (Loose())
                Store(PlaceOf(*on.kids[0]), Value{&AnyType, error});
            else
                body->scope[on.kids[0]->text] = {Symbol::Register, object.reg, object.type};
        }
        // The handler's own class held only for its name; the next test starts from the base class
        // again.
        object.type = program.exception;
        Statement(on.kids[1]);
        ends.push_back(Emit(Op::Jump));
        if (!all) Land(next);
    }
    // No handler fitted, so the error goes on to whoever is outside.
    if (!all) Emit(Op::Raise, error);
    body->scope = before;
    Land(ends);
}

// Leaves the "try" blocks down to this one, doing what they want done at last.
void Generator::RunCleanups(size_t from) {
    // Works from the innermost block outwards and then puts the stack back, because the code
    // behind the jump is still inside these blocks. With three open and from at 1, numbers 2 and 1
    // are left and 0 stays.
    const std::vector<Cleanup> open = body->cleanups;
    for (size_t i = open.size(); i-- > from;) {
        Emit(open[i].loop ? Op::EndLoop : Op::EndTry, open[i].loop);
        // The block is generated as if it stood outside its own "try". Otherwise a return in it
        // would run the same block again without end.
        body->cleanups.resize(i);
        if (open[i].block) {
            // Every way out holds a copy, so blocks in blocks must not multiply without end.
            if (Here() > 2000000) Fail("This routine is too large");
            Statement(open[i].block);
        }
    }
    body->cleanups = open;
}

void Generator::Leave(const Node& node) {
    const bool leaves = node.form == Form::Break;
    size_t i = body->loops.size();
    const bool named = !node.text.empty();
    while (i && ((body->loops[i - 1].isSwitch && !leaves) || (named && body->loops[i - 1].label != node.text))) i--;
    if (!i && named) Fail("There is no loop '" + node.text + "' around this");
    if (!i) Fail(leaves ? "There is no loop to leave" : "There is no loop to continue");
    RunCleanups(body->loops[i - 1].cleanups);
    const size_t jump = Emit(Op::Jump);
    (leaves ? body->loops[i - 1].breaks : body->loops[i - 1].continues).push_back(jump);
}

void Generator::Return(const Node& node) {
    if (!node.kids.empty() && node.kids[0]) {
        if (body->result < 0 && !body->main) Fail("This routine has no result");
        const Value value = EvaluateFor(body->function->result, *node.kids[0]);
        if (!body->main) {
            Place place;
            place.symbol = ResultSymbol();
            place.type = body->function->result;
            // The result is stored before the cleanups run, so they can't change what was
            // computed; a return with a value inside one of them replaces it. The main routine has
            // no result, and there the value is only evaluated.
            Store(place, value);
        }
    }
    RunCleanups(0);
    // In a routine with GoSub, a Return without the flag goes back to the caller inside the
    // routine. The library works out where to, and the jump is collected in body->returns to be
    // landed later. With the flag the routine itself ends.
    if (body->goSub >= 0 && !node.flag) {
        Emit(Op::Move, size_t(body->goSub) + 1, Library("(return)", {{&AnyType, uint16_t(body->goSub)}}).reg);
        body->returns.push_back(Emit(Op::Jump));
        return;
    }
    EmitReturn();
}

}  // namespace script
