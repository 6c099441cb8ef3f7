/*
 * Reads statements and expressions into nodes by recursive descent. Statements reads a list up to
 * a closing word and Statement a single one, which may hold further lists; both reach Expression,
 * whose levels Sum, Product and Factor bind tighter step by step. Lists leave their closing word
 * unread, so the caller must step over it. A node is mostly made first and given its form and kids
 * by Put once they are read. Names of variables declared on the way are forgotten when their Scope
 * ends, while the variables themselves wait for the routine's body.
 */
#include "script/pascal/PascalParser.h"

namespace script {

// Returns in front of one of the closing words. The first of them is the one that messages call
// missing, so its place in the list matters.
Node* PascalParser::Statements(std::initializer_list<std::string_view> ends) {
    const Scope scope(*this);
    Node* const block = New(Form::Block);
    for (;;) {
        for (const std::string_view end : ends)
            if (Is(end)) return block;
        if (Accept(";")) {
            // An 'else' that belongs to an 'if' was already taken by Statement, so one that
            // follows a ';' here has lost it.
            if (Is("else")) Fail("There must be no ';' in front of 'else'; several statements need 'begin' and 'end'");
            continue;
        }
        if (now->kind == TokenKind::End)
            Fail("'" + std::string(*ends.begin()) + "' is missing at the end of the script");
        // "Again:" or "10:" is a label; it needs no ';' and the statement after it is read in the
        // next round.
        if ((now->kind == TokenKind::Name || now->kind == TokenKind::Int) && now[1].text == ":") {
            block->kids.push_back(New(Form::Label, {}, now->text));
            now += 2;
            continue;
        }
        block->kids.push_back(Statement());
        bool ended = Is(";");
        for (const std::string_view end : ends) ended |= Is(end);
        // A word that closes some other block shows which one is still open: "repeat x := 1 end"
        // is told that 'until' is missing before the 'end', rather than a ';'.
        for (const char* const other : {"end", "until", "except", "finally"})
            if (!ended && Is(other)) Fail("'" + std::string(*ends.begin()) + "' is missing before " + Found());
        if (!ended) Expect(";");
    }
}

Node* PascalParser::Statement() {
    const Deeper deeper(*this);
    if (Accept("begin")) {
        Node* const block = Statements({"end"});
        Next();
        return block;
    }
    // Stays as it is for an empty statement, as in "if a then else b"; otherwise Put turns it into
    // what follows.
    Node* const start = New(Form::Nothing);
    if (Is(";") || Is("end") || Is("else") || Is("until")) return start;
    if (Accept("if")) {
        Node* const condition = Expression();
        Expect("then");
        Node* const yes = Statement();
        // The inner statement is read first and takes an 'else' that follows, so in "if a then if
        // b then c else d" the d belongs to b.
        return Put(start, Form::If, {condition, yes, Accept("else") ? Statement() : nullptr});
    }
    if (Accept("while")) {
        Node* const condition = Expression();
        Expect("do");
        return Put(start, Form::While, {condition, Statement()});
    }
    if (Accept("repeat")) {
        // The scope of the list ends with it, so names declared in the body don't reach the
        // condition after 'until'.
        Node* const body = Statements({"until"});
        Next();
        return Put(start, Form::Repeat, {body, Expression()});
    }
    if (Accept("var")) return InlineVariables();
    if (Accept("for")) {
        // A variable made by "for var" keeps its name up to the end of the loop's statement.
        const Scope scope(*this);
        const std::string made = Accept("var") ? Name() : "";
        Node* variable = made.empty() ? Variable() : nullptr;
        Node* type = !made.empty() && Accept(":") ? Type() : nullptr;
        if (Accept("in")) {
            Node* const list = Expression();
            if (!type) type = New(Form::ValueType, {list});
            // For 'in' the kid of the ValueType is the list that is walked, not a value of the
            // variable. The flag tells this from the counting loop and "var x := ...", which leave
            // it unset.
            type->flag |= type->form == Form::ValueType;
            // Comes after the list is read, so the list can't refer to the new variable.
            if (!variable) variable = Inline(type, made);
            Expect("do");
            return Put(start, Form::Each, {variable, list, Statement()});
        }
        Expect(":=");
        Node* const from = Expression();
        // In "for var i := i to i + 5" the start still reads the outer i, but the end is read
        // after this line and means the new one.
        if (!variable) variable = Inline(type ? type : New(Form::ValueType, {from}), made);
        start->flag = Accept("downto");
        if (!start->flag) Expect("to");
        Node* const to = Expression();
        Expect("do");
        return Put(start, Form::Count, {variable, from, to, nullptr, Statement()});
    }
    if (Accept("case")) {
        Put(start, Form::Select, {Expression()});
        Expect("of");
        while (!Accept("end")) {
            if (Accept("else")) {
                // A branch with a body and no ranges is the 'else'. Its 'end' stays unread and
                // ends the loop around it.
                start->kids.push_back(New(Form::Case, {Statements({"end"})}));
                continue;
            }
            Node* const branch = New(Form::Case);
            do branch->kids.push_back(Range());
            while (Accept(","));
            Expect(":");
            // The body is read last but goes to the front: "1, 3..5: x" has the kids x, 1, 3..5,
            // so the ranges begin at the second kid in any branch.
            branch->kids.insert(branch->kids.begin(), Statement());
            start->kids.push_back(branch);
            if (!Is("else") && !Is("end")) Expect(";");
        }
        return start;
    }
    if (Accept("try")) return Try(start);
    // A bare 'raise' has a null kid.
    if (Accept("raise")) return Put(start, Form::Raise, {Is(";") || Is("end") ? nullptr : Expression()});
    if (Accept("break")) return Put(start, Form::Break, {});
    if (Accept("continue")) return Put(start, Form::Continue, {});
    if (Accept("exit")) {
        Node* value = nullptr;
        if (Accept("(")) {
            value = Expression();
            Expect(")");
        }
        return Put(start, Form::Return, {value});
    }
    if (Accept("with")) return With();
    if (Accept("goto")) {
        start->text = now->text;
        Next();
        return Put(start, Form::Goto, {});
    }
    // Followed by a sign, as in "return := 1", it is taken for a name of the script.
    if (Is("return") && now[1].kind != TokenKind::Sign) Fail("A function gives back its value with 'Result := ...;'");
    // Whether this is a call or the target of an assignment shows only after it. ':=' is no
    // operator of Expression, so reading stops in front of it, while "x = 1" comes back as a
    // comparison and gets its own message.
    Node* const target = Expression();
    // The name in brackets can't be written in a script, so it doesn't clash with a routine there.
    if (target->form == Form::Name && target->text == "randseed" && Accept(":="))  // the same melody each time
        return Put(start, Form::Evaluate, {New(Form::Call, {New(Form::Name, {}, "(seedrandom)"), Expression()})});
    if (Accept(":=")) return Put(start, Form::Evaluate, {New(Form::Assign, {target, Expression()}, "=")});
    if (target->form == Form::Binary)
        Fail(target->text == "==" ? "'=' compares: to change something, write ':='"
                                  : "This calculates, but does nothing");
    return Put(start, Form::Evaluate, {target});
}

// Kids: the object, and what is done with it; the text names the object. "with a, b do" is one in the other.
Node* PascalParser::With() {
    const Deeper deeper(*this);
    // The count of nodes makes the name differ from that of a 'with' inside or around it.
    Node* const with = New(Form::With, {}, "(with " + std::to_string(module.nodes.size()) + ")");
    Node* const object = Expression();
    // Variable turns the function's name into "result" only before '.', '[' or '^'. Here 'do' or
    // ',' follows, so "with Sum do" needs the same step.
    if (object->form == Form::Name && object->text == function) object->text = "result";
    if (!Is(",")) Expect("do");
    with->kids = {object, Accept(",") ? With() : Statement()};
    return with;
}

// Kids: body, finally block, handlers (On: text = class, kids = name, body).
Node* PascalParser::Try(Node* start) {
    Node* const body = Statements({"except", "finally"});
    if (Accept("finally")) {
        Node* const last = Statements({"end"});
        Next();
        return Put(start, Form::Try, {body, last});
    }
    // Steps over 'except', the only other word that Statements can have stopped at.
    Next();
    Put(start, Form::Try, {body, nullptr});
    if (!Is("on")) {
        // Without 'on', the whole part is one handler with neither class nor name.
        start->kids.push_back(New(Form::On, {nullptr, Statements({"end"})}));
        Next();
        return start;
    }
    while (!Accept("end")) {
        if (Accept(";")) continue;
        if (Accept("else")) {
            start->kids.push_back(New(Form::On, {nullptr, Statements({"end"})}));
            continue;
        }
        Expect("on");
        Node* name = New(Form::Name, {}, Name());
        // The first word is the class in "on EMath do" but the variable in "on E: EMath do"; the
        // colon decides, and without it the name is null.
        std::string type = name->text;
        if (Accept(":"))
            type = Name();
        else
            name = nullptr;
        Expect("do");
        const Scope scope(*this);
        // Mapping E to itself hides a variable E declared among the statements outside, which
        // Variable would otherwise find and rename. The scope takes it back after each handler.
        if (name) renamed.emplace_back(name->text, name->text);
        start->kids.push_back(New(Form::On, {name, Statement()}, type));
    }
    return start;
}

Node* PascalParser::Expression() {
    const Deeper deeper(*this);
    Node* left = Sum();
    while (Is("is") || Is("=") || Is("<>") || Is("<") || Is(">") || Is("<=") || Is(">=") || Is("in")) {
        const std::string sign = now->text;
        Next();
        // Equality becomes "==", which keeps it apart from the "=" that assignments carry;
        // Statement's message relies on that.
        left = New(Form::Binary, {left, Sum()}, sign == "=" ? "==" : sign == "<>" ? "!=" : sign);
    }
    return left;
}

// The loop makes the left side grow: 10 - 3 - 2 is read as (10 - 3) - 2, which is 5. A recursion
// on the right would give 9.
Node* PascalParser::Sum() {
    Node* left = Product();
    while (Is("+") || Is("-") || Is("or") || Is("xor")) {
        const std::string sign = now->text;
        Next();
        left = New(Form::Binary, {left, Product()}, sign);
    }
    return left;
}

// 'and' binds like '*', as Pascal has it: "a > 1 and b > 2" reads "1 and b" first, so comparisons
// need brackets of their own.
Node* PascalParser::Product() {
    Node* left = Factor();
    while (Is("*") || Is("/") || Is("div") || Is("mod") || Is("and") || Is("shl") || Is("shr") || Is("as")) {
        const std::string sign = now->text;
        Next();
        left = New(Form::Binary, {left, Factor()}, sign);
    }
    return left;
}

// The opening bracket is already taken, and the closing one is consumed here; "()" gives an empty
// list.
std::vector<Node*> PascalParser::Values(std::string_view end) {
    std::vector<Node*> values;
    while (!Accept(end)) {
        values.push_back(Expression());
        if (Accept(":")) {  // the width, as "Str" takes it
            // "x:8:2" becomes a call with the kids "(wide)", x, 8 and 2; the last is missing if
            // only a width is given.
            values.back() = New(Form::Call, {New(Form::Name, {}, "(wide)"), values.back(), Sum()});
            if (Accept(":")) values.back()->kids.push_back(Sum());
        }
        if (!Is(end)) Expect(",");
    }
    return values;
}

Node* PascalParser::Factor() {
    const Deeper deeper(*this);
    for (const char* const sign : {"-", "+", "not", "@"})
        if (Accept(sign)) return New(Form::Unary, {Factor()}, sign);
    Node* node = Literal();
    if (!node) {
        if (Accept("(")) {
            node = Expression();
            Expect(")");
        } else if (Accept("[")) {
            node = New(Form::SetOf);
            while (!Accept("]")) {
                node->kids.push_back(Range());
                if (!Is("]")) Expect(",");
            }
        } else if (Is("true") || Is("false")) {
            node = New(Form::Bool);
            node->number = Is("true");
            Next();
        } else if (Accept("nil")) {
            node = New(Form::Nil);
        } else if (Is("procedure") || Is("function")) {
            node = RoutineType();
            // An anonymous routine fills the last kid just as Function does. It returns at once,
            // so a bracket or point after its 'end' isn't attached to it.
            node->kids.back() = Body();
            return node;
        } else if (Accept("inherited")) {
            node = New(Form::Inherited);
            // The flag means that 'inherited' stands alone. 'end', 'else' and 'until' are tokens
            // of the kind Name too, so they must be ruled out by their text.
            node->flag = now->kind != TokenKind::Name || Is("end") || Is("else") || Is("until");
            if (!node->flag) node->text = Name();
            if (!node->flag && Accept("(")) node->kids = Values(")");
        } else {
            // These words would pass as names below, and "x := then" would end in a far less clear
            // error.
            for (const char* const word : {"then", "do", "of", "to", "end", "begin", "else", "until"})
                if (Is(word)) Fail("A value is expected before " + Found());
            if (now->kind != TokenKind::Name) Fail("A value is expected before " + Found());
            node = Variable();
        }
    }
    for (;;) {
        if (Accept("^")) {
            node = New(Form::Target, {node});
        } else if (Accept(".")) {
            node = New(Form::Member, {node}, Name());
        } else if (Accept("[")) {
            // "a[i, j]" becomes the same nodes as "a[i][j]".
            do node = New(Form::Index, {node, Expression()});
            while (Accept(","));
            Expect("]");
        } else if (Accept("(")) {
            node = New(Form::Call, {node});
            // The arguments follow what is called, which is the first kid; FindVariables counts on
            // this order.
            for (Node* const value : Values(")")) node->kids.push_back(value);
        } else {
            return node;
        }
    }
}

}  // namespace script
