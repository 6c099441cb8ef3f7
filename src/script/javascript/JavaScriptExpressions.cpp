/*
 * Reads JavaScript expressions by recursive descent and builds the common tree from them. Control
 * goes from loose to tight: Expression takes the commas, Assignment what assigns, chooses or
 * yields, Ranked the binary operators by their table, Prefix and Postfix what stands around a
 * value, and Primary the value itself, from where brackets lead back to the top. All share the
 * place in the tokens, and each method steps past what it reads, so the order of calls is the
 * order of the source. The stack of classes serves "super" and private names, and inGenerator
 * decides whether "yield" is more than a name.
 */
#include <algorithm>
#include <array>

#include "script/javascript/JavaScriptParser.h"

namespace script {
namespace {

// Operators by rank, the loosest first.
constexpr std::array<std::string_view, 6> Ranks[] = {{"||", "??"},
                                                     {"&&"},
                                                     {"|"},
                                                     {"^"},
                                                     {"&"},
                                                     {"==", "!=", "===", "!=="},
                                                     {"<", ">", "<=", ">=", "in", "instanceof"},
                                                     {"<<", ">>", ">>>"},
                                                     {"+", "-", "`+`"},
                                                     {"*", "/", "%"}};
// 10, one past the last rank: there Ranked hands over to Prefix.
constexpr size_t Tightest = std::size(Ranks);

}  // namespace

// "a, b, c" becomes ((a, b), c). Lists that use the comma themselves, such as arguments and
// elements, call Assignment instead.
Node* JavaScriptParser::Expression() {
    Node* node = Assignment();
    while (Accept(",")) node = New(Form::Binary, {node, Assignment()}, ",");
    return node;
}

Node* JavaScriptParser::Assignment() {
    const Deeper deeper(*this);
    // Has to be tried first, since "(a, b) => a" begins like an expression in brackets and "a =>
    // a" like a name.
    if (Node* const arrow = Arrow()) return arrow;
    if (inGenerator && Accept("yield")) {
        Node* const yield = New(Form::Yield);
        yield->flag = Accept("*");
        // "yield" may stand alone, as in "yield;", "f(yield, 1)" or at the end of a line. "yield*"
        // always needs a value and reads on.
        const bool empty = Is(")") || Is("]") || Is("}") || Is(",") || Is(";") || Is(":") || NewLine();
        yield->kids = {empty && !yield->flag ? nullptr : Assignment()};
        return yield;
    }
    Node* const left = Ranked(0);
    if (Accept("?")) {
        // Both branches are read by Assignment, so "a ? b : c ? d : e" becomes a ? b : (c ? d :
        // e).
        Node* const yes = Assignment();
        Expect(":");
        return New(Form::Choice, {left, yes, Assignment()});
    }
    for (const char* const sign :
         {"=", "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<=", ">>=", ">>>=", "**=", "&&=", "||=", "?\?="}) {
        if (!Is(sign)) continue;
        // "[a, b] = c" takes a value apart, but "[a, b] += c" means nothing. A Chain isn't allowed
        // on the left either, so "a?.b = 1" raises.
        const bool pattern = (left->form == Form::ArrayOf || left->form == Form::ObjectOf) && Is("=");
        if (left->form != Form::Name && left->form != Form::Member && left->form != Form::Index && !pattern)
            Fail("Nothing can be assigned to this");
        Next();
        // The right side is an Assignment again: "a = b = 1" gives b its value first.
        return New(Form::Assign, {left, Assignment()}, sign);
    }
    return left;
}

// Each rank reads its operands one rank tighter and joins them in a loop. For "1 + 2 * 3" rank 8
// gets 1, sees "+", and rank 9 returns 2 * 3 as the right side; "a - b - c" becomes (a - b) - c.
Node* JavaScriptParser::Ranked(size_t rank) {
    if (rank == Tightest) return Prefix();
    Node* left = Ranked(rank + 1);
    for (;;) {
        // Shorter ranks are filled up with empty texts, which must not be compared with a token.
        const auto found =
            std::find_if(Ranks[rank].begin(), Ranks[rank].end(), [&](auto sign) { return !sign.empty() && Is(sign); });
        if (found == Ranks[rank].end()) return left;
        Next();
        left = New(Form::Binary, {left, Ranked(rank + 1)}, std::string(*found));
    }
}

Node* JavaScriptParser::Prefix() {
    const Deeper deeper(*this);
    if (Accept("!")) return New(Form::Unary, {Prefix()}, "not");
    for (const char* const sign : {"-", "+", "~", "typeof", "delete", "void"})
        if (Accept(sign)) return New(Form::Unary, {Prefix()}, sign);
    for (const char* const sign : {"++", "--"})
        if (Accept(sign)) return New(Form::Step, {Postfix()}, sign);
    Node* node = Postfix();
    // A "++" on the next line belongs to what follows: "a", then "++b".
    if ((Is("++") || Is("--")) && !NewLine()) {
        node = New(Form::Step, {node}, now->text);
        node->flag = true;
        Next();
    }
    // The right side is a Prefix, which takes further "**" itself: "2 ** 3 ** 2" is 2 ** 9, or
    // 512, and "2 ** -1" works too.
    if (Accept("**")) node = New(Form::Binary, {node, Prefix()}, "**");
    return node;
}

Node* JavaScriptParser::Postfix() {
    Node* node = Is("new") ? NewOf() : Primary();
    bool optional = false;  // "?." was there: all that follows is left out when there is nothing in front of it
    for (;;) {
        if (Accept("`tag`")) {
            node = Tagged(node);
            continue;
        }
        // No array or number is called: a semicolon was left out.
        const bool plain = node->form == Form::ArrayOf || node->form == Form::Real || node->form == Form::Text;
        if (plain && Is("(") && NewLine()) return node;
        // Stands in front of all three kinds: "a?.[0]", "a?.(1)" and "a?.b".
        const bool maybe = Accept("?.");
        optional |= maybe;
        if (Accept("[")) {
            node = New(Form::Index, {node, Expression()});
            Expect("]");
        } else if (Accept("(")) {
            node = New(Form::Call, {node});
            Arguments(node);
        } else if (maybe || Accept(".")) {
            if (now->text.starts_with('#')) {
                Node* const name = Private();
                node = MemberOf(node, "");
                // The name read by Private isn't put into the tree. The Member takes its place as
                // the last of the private uses, so that these point to a node which is really
                // there.
                classes.back().privateUses.back() = node;
                node->text = name->text;
            } else {
                node = MemberOf(node, Name());
            }
        } else {
            return optional ? New(Form::Chain, {node}) : node;
        }
        // Marks only the step right behind "?.": in "a?.b.c" the Member b gets 1 and c gets 0, and
        // the Chain around both lets c be left out along with b.
        node->number = maybe;
    }
}

// tag`a${b}c` calls tag(["a", "c"], b); the array also has the texts as they are written.
Node* JavaScriptParser::Tagged(Node* tag) {
    const std::string name = Temporary();
    Node *const texts = New(Form::ArrayOf), *const written = New(Form::ArrayOf);
    // The first argument is built as ((t = texts, t.raw = written), t) with a temporary variable
    // t, so its value is the array. Both arrays are still empty here and are filled below through
    // their pointers.
    Node* all = New(Form::Binary,
                    {New(Form::Assign, {NameOf(name), texts}, "="),
                     New(Form::Assign, {MemberOf(NameOf(name), "raw"), written}, "=")},
                    ",");
    all = New(Form::Binary, {all, NameOf(name)}, ",");
    Node* const call = New(Form::Call, {tag, all});
    Expect("(");
    for (;;) {
        // Must come before Literal, which steps on to the next token. Each round adds one entry to
        // both arrays, so they have the same length, one more than the values between them.
        written->kids.push_back(New(Form::Text, {}, now->written));
        texts->kids.push_back(Literal());
        if (!Accept("`+`")) break;
        Expect("(");
        call->kids.push_back(Expression());
        Expect(")");
        Expect("`+`");
    }
    Expect(")");
    return call;
}

Node* JavaScriptParser::NewOf() {
    // "new new new ..." comes back here without passing Assignment, so it must count its own
    // depth.
    const Deeper deeper(*this);
    Next();
    if (Accept(".")) {  // new.target
        Name();
        // Read as "this?.constructor": the number says that "?." stood there, and the Chain gives
        // nothing when there is no "this".
        Node* const target = MemberOf(NameOf("this"), "constructor");
        target->number = true;
        return New(Form::Chain, {target});
    }
    // The inner "new" takes the first brackets, so "new new A(1)(2)" makes an object with what
    // "new A(1)" returns.
    Node* node = Is("new") ? NewOf() : Primary();
    // No "(" here: the first one holds the values for the constructor. "new a.B(1).c" makes an
    // a.B, and Postfix then reads ".c" from the object.
    for (;;) {
        if (Accept(".")) {
            node = MemberOf(node, Name());
        } else if (Accept("[")) {
            node = New(Form::Index, {node, Expression()});
            Expect("]");
        } else {
            break;
        }
    }
    node = New(Form::New, {node});
    if (Accept("(")) Arguments(node);
    return node;
}

// "super(...)" and "super.member".
Node* JavaScriptParser::Super() {
    if (classes.empty() || classes.back().parent.empty()) Fail("'super' needs a class that extends another one");
    ClassScope& scope = classes.back();
    if (Accept("(")) {
        Node* const call = New(Form::CallFor, {NameOf(scope.parent), NameOf("this")});
        // Runs the constructor of the parent on the object that is already there.
        call->flag = true;
        Arguments(call);
        // Asks for the scope again instead of using the reference, since a class among the
        // arguments can open and close one of its own meanwhile.
        classes.back().superCalls.push_back(call);
        return call;
    }
    // A static method finds the members on the parent class itself, others on its prototype.
    Node* const owner = scope.isStatic ? NameOf(scope.parent) : MemberOf(NameOf(scope.parent), "prototype");
    Node* node = nullptr;
    if (Accept("[")) {
        node = New(Form::Index, {owner, Expression()});
        Expect("]");
    } else {
        Expect(".");
        node = MemberOf(owner, Name());
        node->kids.push_back(NameOf("this"));
    }
    if (!Accept("(")) return node;
    // CallFor and not Call: the function comes from the parent, but its "this" must be the object
    // at hand.
    node = New(Form::CallFor, {node, NameOf("this")});
    Arguments(node);
    return node;
}

// The "(" has been read. Values are added behind what the node already has: the function, and for
// a CallFor also "this".
void JavaScriptParser::Arguments(Node* call) {
    while (!Accept(")")) {
        if (Accept("..."))
            call->kids.push_back(New(Form::Spread, {Assignment()}));
        else
            call->kids.push_back(Assignment());
        Separate(")");
    }
}

Node* JavaScriptParser::Primary() {
    if (Node* const literal = Literal()) {
        // JavaScript has one kind of number, so "7 / 2" must not be taken for a division of
        // integers.
        if (literal->form == Form::Int) literal->form = Form::Real;
        return literal;
    }
    if (Accept("(")) {
        Node* const node = Expression();
        Expect(")");
        // Brackets end what "?." leaves out: in "(a?.b).c" the ".c" is read in any case. The
        // second Chain keeps the brackets visible in the tree.
        return node->form == Form::Chain ? New(Form::Chain, {node}) : node;
    }
    if (Accept("[")) {
        Node* const node = New(Form::ArrayOf);
        while (!Accept("]")) {
            // A comma where an element should be is a hole: "[1,,2]" has the kids 1, null and 2.
            // The comma behind an element is taken by Separate, so "[1,]" has just one.
            if (Accept(",")) {
                node->kids.push_back(nullptr);
                continue;
            }
            node->kids.push_back(Accept("...") ? New(Form::Spread, {Assignment()}) : Assignment());
            Separate("]");
        }
        return node;
    }
    if (Accept("{")) return ObjectLiteral();
    if (Is("true") || Is("false")) {
        Node* const node = New(Form::Bool);
        node->number = Is("true");
        Next();
        return node;
    }
    if (Accept("null")) return New(Form::Nil);
    if (Accept("undefined")) return New(Form::Undefined);
    if (Accept("function")) {
        const bool generator = Accept("*");
        const std::string name = now->kind == TokenKind::Name ? Name() : "";
        Node* const function = Function("", PlainFunction, generator);
        // The name goes into entry and the text stays empty: it is known inside the function but
        // declares nothing around it, see Blocks::Declared.
        function->entry = name;
        return function;
    }
    if (Accept("class")) return Class(false);
    if (Accept("super")) return Super();
    if (now->kind != TokenKind::Name) Fail("A value is expected, not " + Found());
    if (now->text.starts_with('#')) return Private();  // "#name in object"
    return NameOf(Name());
}

// The name of a member: a Text, or what is calculated.
Node* JavaScriptParser::Key() {
    if (Accept("[")) {
        Node* const node = Assignment();
        Expect("]");
        return New(Form::Chain, {node});  // users note things in the number of a name, which "a.b" needs itself
    }
    if (now->kind == TokenKind::Name && now->text.starts_with('#')) return Private();
    if (now->kind == TokenKind::Sign || now->kind == TokenKind::End) Fail("A name is expected, not " + Found());
    const bool number = now->kind == TokenKind::Int || now->kind == TokenKind::Real;
    // Numbers are written out from their value, so "{0x10: a}" has the key "16" and is found by
    // "o[16]".
    Node* const node = New(Form::Text, {}, number ? NumberText(now->real) : now->text);
    Next();
    return node;
}

// 'g' or 's' in front of the name of a getter or setter, which is next then.
char JavaScriptParser::Accessor() {
    if (!Is("get") && !Is("set")) return 0;
    // The token behind decides: "{get: 1}", "{get() {}}" and "{get}" have an ordinary member named
    // "get", while "{get x() {}}" and "{get [k]() {}}" have a getter. There always is such a
    // token, since the current one is a name and not the End.
    const Token& next = now[1];
    if (next.kind == TokenKind::End || (next.kind == TokenKind::Sign && next.text != "[")) return 0;
    return std::exchange(now, now + 1)->text[0];
}

// Kids: names and values in turn; the values of another object have no name. The number of a name says whether it is
// of a getter or a setter.
Node* JavaScriptParser::ObjectLiteral() {
    Node* const node = New(Form::ObjectOf);
    while (!Accept("}")) {
        if (Accept("...")) {
            node->kids.insert(node->kids.end(), {nullptr, Assignment()});
        } else if (const char accessor = Accessor()) {
            Node* const key = Key();
            // The letter itself is the mark, 'g' or 's'; other keys keep 0.
            key->number = accessor;
            node->kids.insert(node->kids.end(), {key, Function("", MethodFunction)});
        } else {
            // Looked up before Key steps on: only a plain name can stand for its own value, so
            // "{a}" means "{a: a}", but "{"a"}" raises.
            const bool generator = Accept("*"), plain = now->kind == TokenKind::Name;
            Node* const key = Key();
            Node* value = nullptr;
            if (Accept(":")) {
                value = Assignment();
            } else if (Is("(")) {
                value = Function("", MethodFunction, generator);
            } else {
                if (!plain) Fail("':' is missing before " + Found());
                value = NameOf(key->text);
                if (Accept("=")) value = New(Form::Assign, {value, Assignment()}, "=");  // of a pattern
            }
            // The function takes over the name of its member. A calculated key is a Chain and has
            // no text yet.
            if (value->form == Form::Function && key->form == Form::Text) value->owner = key->text;
            node->kids.insert(node->kids.end(), {key, value});
        }
        Separate("}");
    }
    return node;
}

}  // namespace script
