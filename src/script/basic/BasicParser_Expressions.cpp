/*
 * Turns the tokens of an expression into a tree by recursive descent, with a method for each
 * strength of binding. Expression() starts with the loosest operator, each level asks the next
 * tighter one for its operands, and Value() and Suffix() read literals, names, calls and members
 * at the bottom. Operators of both kinds of Basic get a common spelling on the way. All share the
 * token position, and what a name means also depends on "with" and "result", which must be set
 * before a body is read.
 */
#include "script/basic/BasicParser.h"

namespace script {

Node* BasicParser::Number(int64_t value) {
    Node* const node = New(Form::Int);
    node->number = value;
    node->real = double(value);
    return node;
}

// The loop makes equal operators group to the left: 10 - 4 - 3 is (10 - 4) - 3 = 3. "found" points
// to the text in "signs" and not to the token, so it stays valid after Next().
Node* BasicParser::Left(Ends signs, Node* (BasicParser::*next)()) {
    Node* left = (this->*next)();
    for (;;) {
        std::string_view found;
        for (const std::string_view sign : signs)
            if (Is(sign)) found = sign;
        if (found.empty()) return left;
        Next();
        Node* const right = (this->*next)();
        static constexpr struct {
            std::string_view sign, meant;
        } others[] = {{"=", "=="}, {"<>", "!="}, {"\\", "div"}, {"<<", "shl"}, {">>", "shr"}, {"^", "**"}};
        for (const auto& [sign, meant] : others)
            if (found == sign) found = meant;
        if (found == "is" || found == "isnot" || found == "like") {
            // The brackets in "(is)" and "(like)" keep these calls apart from names in the script,
            // and from the Binary "is" that "TypeOf" makes.
            left = New(Form::Call, {Named("(" + std::string(found == "like" ? found : "is") + ")"), left, right});
            if (found == "isnot") left = New(Form::Unary, {left}, "not");
        } else if (found == "eqv") {
            left = New(Form::Unary, {New(Form::Binary, {left, right}, "xor")}, "not");
        } else if (found == "imp") {
            // "a Imp b" is "Not a Or b": True Imp False gives False, False Imp False gives True.
            left = New(Form::Binary, {New(Form::Unary, {left}, "not"), right}, "or");
        } else {
            left = New(Form::Binary, {left, right}, std::string(found));
        }
    }
}

Node* BasicParser::Expression() {
    const Deeper deeper(*this);
    return Left({"imp"}, &BasicParser::Equal);
}
Node* BasicParser::Equal() {
    return Left({"eqv"}, &BasicParser::Either);
}
Node* BasicParser::Either() {
    return Left({"xor"}, &BasicParser::Or);
}
Node* BasicParser::Or() {
    return Left({"or", "orelse"}, &BasicParser::And);
}
Node* BasicParser::And() {
    return Left({"and", "andalso"}, &BasicParser::Not);
}
// Binds looser than a comparison: "Not a = b" is Not (a = b).
Node* BasicParser::Not() {
    const Deeper deeper(*this);
    return Accept("not") ? New(Form::Unary, {Not()}, "not") : Compared();
}
Node* BasicParser::Compared() {
    return Left({"=", "<>", "<", ">", "<=", ">=", "is", "isnot", "like"}, &BasicParser::Joined);
}
Node* BasicParser::Joined() {
    return Left({"&", "<<", ">>"}, &BasicParser::Sum);
}
Node* BasicParser::Sum() {
    return Left({"+", "-"}, &BasicParser::Rest);
}
// "Mod" binds looser than "\" and "*": 10 Mod 2 * 3 is 10 Mod 6 = 4.
Node* BasicParser::Rest() {
    return Left({"mod"}, &BasicParser::Whole);
}
Node* BasicParser::Whole() {
    return Left({"\\"}, &BasicParser::Product);
}
Node* BasicParser::Product() {
    return Left({"*", "/"}, &BasicParser::Sign);
}
// The power is read below the sign, so -2 ^ 2 is -(2 ^ 2) = -4.
Node* BasicParser::Sign() {
    const Deeper deeper(*this);
    if (Accept("-")) return New(Form::Unary, {Sign()}, "-");
    if (Accept("+")) return Sign();
    return Power();
}
// Groups to the left: 2 ^ 3 ^ 2 is 8 ^ 2 = 64. Left() won't do here, because only the exponent may
// have a minus.
Node* BasicParser::Power() {
    Node* left = Postfix();
    while (Accept("^")) {
        const bool negative = Accept("-");  // 2 ^ -1
        Node* const right = Postfix();
        left = New(Form::Binary, {left, negative ? New(Form::Unary, {right}, "-") : right}, "**");
    }
    return left;
}

Node* BasicParser::Postfix() {
    return Suffix(Value());
}

Node* BasicParser::Suffix(Node* node) {
    for (;;) {
        if (Is(".") && !(now->apart && !with.empty())) {  // "Print .Length" asks the object of "With"
            Next();
            node = New(Form::Member, {node});
            node->entry = now->written;
            node->text = Name();
        } else if (Accept("(")) {
            // A call and an array element are written alike in Basic, so both become a Call.
            node = New(Form::Call, {node});
            Arguments(node, ")");
        } else {
            return node;
        }
    }
}

Node* BasicParser::Value() {
    if (Node* const literal = Literal()) return literal;
    if (Accept("(")) {
        Node* const node = Expression();
        Expect(")");
        return node;
    }
    if (Is("true") || Is("false")) {
        Node* const node = New(Form::Bool);
        node->number = Is("true");
        Next();
        return node;
    }
    if (Accept("nothing") || Accept("null")) return New(Form::Nil);
    if (Accept("empty")) return New(Form::Undefined);
    if (Accept("new")) return Object();
    if (Is("{")) return List();
    if ((Is("ctype") || Is("directcast") || Is("trycast")) && now[1].text == "(") return Cast();
    if (Accept("addressof")) return New(Form::Unary, {Named(Name())}, "@");
    if (Accept("typeof")) {
        // Expression() would take the "Is" for itself, as a comparison of two objects, so only the
        // tightest level is read.
        Node* const object = Postfix();
        Expect("is");
        return New(Form::Binary, {object, Named(Name())}, "is");
    }
    if (Accept("not")) return New(Form::Unary, {Value()}, "not");
    if (Is(".") && !with.empty()) {
        Next();
        return New(Form::Member, {Named(with.back())}, Name());
    }
    for (const char* const word : {"then", "to", "step", "else", "next", "loop", "end", "wend"})
        if (Is(word)) Fail("A value is expected before " + Found());
    if (now->kind != TokenKind::Name) Fail("A value is expected, not " + Found());
    if (Accept("me")) return Named("self");
    if (Accept("mybase")) {
        Expect(".");
        Node* const node = New(Form::Inherited, {}, Name());
        // Class() looks for this "create" to see whether a constructor calls the one of its base
        // class.
        if (node->text == "new") node->text = "create";
        if (node->text == "finalize") node->text = "destroy";
        if (!Accept("(")) return node;
        Arguments(node, ")");
        return node;
    }
    const std::string name = Name();
    knowsErr |= name == "err";
    if (name == "err" && !Is(".")) return New(Form::Member, {Named("err")}, "number");
    // Inside of the function Fact, "Fact" alone is its result so far, while "Fact(n - 1)" calls it
    // again.
    return Named(name == result && !Is("(") ? "(result)" : name);
}

// CType(x, Thing); TryCast gives Nothing when it is no Thing.
Node* BasicParser::Cast() {
    const bool tries = Is("trycast");
    now += 2;
    Node* const value = Expression();
    Expect(",");
    Node* const type = Type();
    Expect(")");
    if (type->form != Form::NamedType) return value;
    Node* const as = New(Form::Binary, {value, Named(type->text)}, "as");
    if (!tries) return as;
    return New(Form::Choice, {New(Form::Binary, {value, Named(type->text)}, "is"), as, New(Form::Nil)});
}

// "New Thing(1, 2)", "New Integer() {1, 2}"
Node* BasicParser::Object() {
    Node* const name = Named(Name());
    while (Accept(".")) name->text = Name();
    // Must be asked before ClassName() replaces the name. The first kid is the class, so
    // ArgumentNullException("n", "bad") loses kid 2 - 1 = 1, the "n", and ArgumentException("bad",
    // "n") loses kid 2, also the "n".
    const bool parameterFirst = name->text == "argumentoutofrangeexception" || name->text == "argumentnullexception";
    name->text = ClassName(name->text);
    Node* const made = New(Form::New, {name});
    while (Accept("(")) Arguments(made, ")");
    // What is wrong with arguments may come with the parameter's name, which isn't kept.
    if (made->kids.size() == 3 && (parameterFirst || name->text == "eargumentexception"))
        if (parameterFirst || made->kids[2]->form == Form::Text)
            made->kids.erase(made->kids.begin() + 2 - parameterFirst);
    if (Is("{")) return List();
    if (!Is("with") || now[1].text != "{") return made;
    // New Thing With {.A = 1, .B = 2}
    now += 2;
    // Builds a chain of commas that ends with the object: t = New Thing, t.A = 1, t.B = 2, t. The
    // node count in the name keeps nested ones apart.
    const std::string object = "(new " + std::to_string(module.nodes.size()) + ")";
    Node* steps = New(Form::Assign, {Named(object), made}, "=");
    while (!Accept("}")) {
        Expect(".");
        Node* const member = New(Form::Member, {Named(object)}, Name());
        Expect("=");
        steps = New(Form::Binary, {steps, New(Form::Assign, {member, Expression()}, "=")}, ",");
        if (!Is("}")) Expect(",");
    }
    return New(Form::Binary, {steps, Named(object)}, ",");
}

Node* BasicParser::List() {
    const Deeper deeper(*this);
    Node* const list = New(Form::ArrayOf);
    Expect("{");
    while (!Accept("}")) {
        list->kids.push_back(Expression());
        if (!Is("}")) Expect(",");
    }
    return list;
}

// Up to the bracket, or to the end of the statement. Left out ones are "Nothing"; "name := value" is an Assign.
void BasicParser::Arguments(Node* call, std::string_view end) {
    // An empty "end" means a call without brackets. There "Else" ends the list too, for an "If" on
    // one line.
    const auto ended = [&] { return end.empty() ? AtEnd() || Is("else") || Is(")") : Is(end); };
    while (!ended()) {
        if (Is(",")) {
            call->kids.push_back(New(Form::Nothing));
        } else if (now->kind == TokenKind::Name && now[1].kind == TokenKind::Sign && now[1].text == ":=") {
            Node* const name = Named(Name());
            Next();
            call->kids.push_back(New(Form::Assign, {name, Expression()}, ":="));
        } else {
            Accept("byval");
            Node* const value = Expression();
            call->kids.push_back(Accept("to") ? New(Form::Range, {value, Expression()}) : value);
        }
        while (end.empty() && Accept(";")) {  // Print a; b
            // "Print a; b; c" becomes (item(a) & item(b)) & item(c). The flag marks the joins made
            // here, so that a "&" of the script, as in "Print a & b; c", is wrapped as one item.
            const auto item = [&](Node* one) { return New(Form::Call, {Named("(item)"), one}); };
            Node* const last = call->kids.back();
            const bool joined = last->form == Form::Binary && last->flag;
            if (ended()) {
                if (!joined) call->kids.back() = item(last);
                return;
            }
            call->kids.back() = New(Form::Binary, {joined ? last : item(last), item(Expression())}, "&");
            call->kids.back()->flag = true;
        }
        if (ended()) break;
        if (!Is(",") && end.empty()) EndLine();
        if (!Is(",")) Expect(end);
        Next();
        // "f(1, )" has two arguments, the second left out. The loop stops at the bracket, so it is
        // added here.
        if (ended() && !end.empty()) call->kids.push_back(New(Form::Nothing));
    }
    if (!end.empty()) Next();
}

}  // namespace script
