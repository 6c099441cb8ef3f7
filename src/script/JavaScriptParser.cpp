/*
 * Reads JavaScript by recursive descent and builds the tree of nodes under module.root. The
 * methods share one position, now, and each leaves it behind what it has read. Statements call
 * down through Expression, Assignment, Ranked, Prefix, Postfix and Primary, from the loosest
 * binding to the tightest. Afterwards the depth of the tree is checked and ResolveBlocks renames
 * the variables of blocks. That last step depends on the flag and number of the nodes and on the
 * order of their kids as they are set here, so both sides must change together.
 */
#include <algorithm>
#include <array>

#include "script/Parser.h"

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
                                                     {"+", "-"},
                                                     {"*", "/", "%"}};
// One past the last rank: there Ranked hands over to Prefix.
constexpr size_t Tightest = std::size(Ranks);

class JavaScriptParser : Parser {
public:
    using Parser::Parser;

    void Run() {
        module.root = New(Form::Block);
        while (now->kind != TokenKind::End) {
            // Only the top level takes these; inside a block, Statement knows nothing of them.
            if (Accept("import") || Accept("using")) {
                do module.root->kids.push_back(New(Form::Uses, {}, UnitName()));
                while (Accept(","));
                EndStatement();
            } else {
                module.root->kids.push_back(Statement());
            }
        }
        // The loops in Ranked and Postfix can build a deep tree without deep calls here, and
        // ResolveBlocks recurses through it, so the check comes first.
        CheckDepth(module);
        ResolveBlocks(module);
    }

private:
    std::string UnitName() {
        if (now->kind != TokenKind::Text) return Name();
        return std::exchange(now, now + 1)->text;
    }

    // A new line ends a statement as well as a semicolon.
    bool NewLine() const { return now->kind == TokenKind::End || (now > tokens.data() && now[-1].line < now->line); }
    void EndStatement() {
        // The "}" is left for the block that it closes. New lines matter only once the expression
        // can't go on: "a" with "+ b" on the next line is one statement.
        if (!Accept(";") && !Is("}") && !NewLine()) Fail("';' is missing before " + Found());
    }

    Node* Block() {
        Expect("{");
        Node* const block = New(Form::Block);
        while (!Accept("}")) {
            // Without this test Statement would complain about a missing value instead of the
            // missing brace.
            if (now->kind == TokenKind::End) Fail("'}' is missing at the end of the script");
            block->kids.push_back(Statement());
        }
        return block;
    }

    // Leaves the semicolon alone, because a "for" needs it between its parts and Statement ends
    // its own line.
    Node* Variables() {
        const bool constant = Is("const"), inBlock = !Is("var");
        Next();
        Node* const block = New(Form::Block);
        // The flag tells ResolveBlocks that this is a list of declarations and opens no scope.
        block->flag = true;
        do {
            Node* const variable = New(Form::Var, {}, Name());
            variable->flag = constant;
            // Tells "let" and "const", which belong to their block, from "var", which belongs to
            // the function.
            variable->number = inBlock;
            // There is one kid even without a value, as ResolveBlocks looks at kids[0]. The value
            // is an Assignment, so that a comma begins the next variable.
            variable->kids = {Accept("=") ? Assignment() : nullptr};
            block->kids.push_back(variable);
        } while (Accept(","));
        return block;
    }

    Node* Condition() {
        Expect("(");
        Node* const condition = Expression();
        Expect(")");
        return condition;
    }

    Node* Statement() {
        const Deeper deeper(*this);
        Node* const start = New(Form::Nothing);
        // Turns the node made in advance into the form wanted. Left as it is, it stands for the
        // empty statement.
        const auto put = [&](Form form, std::vector<Node*> kids) {
            start->form = form;
            start->kids = std::move(kids);
            return start;
        };
        if (Accept(";")) return start;
        // A brace at the start of a statement opens a block, so an object literal needs
        // parentheses there.
        if (Is("{")) return Block();
        if (Is("var") || Is("let") || Is("const")) {
            Node* const variables = Variables();
            EndStatement();
            return variables;
        }
        if (Accept("function")) return Function(Name());
        if (Accept("if")) {
            Node* const condition = Condition();
            Node* const yes = Statement();
            // An inner "if" has read its statement first, so "else" goes to the nearest one.
            return put(Form::If, {condition, yes, Accept("else") ? Statement() : nullptr});
        }
        if (Accept("while")) {
            Node* const condition = Condition();
            return put(Form::While, {condition, Statement()});
        }
        if (Accept("do")) {
            Node* const body = Statement();
            Expect("while");
            // Repeat ends when its condition is true, whereas "do" goes on while it is: "while (i
            // < 3)" becomes "not (i < 3)".
            put(Form::Repeat, {body, New(Form::Unary, {Condition()}, "not")});
            // The semicolon may be missing here even without a new line, so EndStatement isn't
            // used.
            Accept(";");
            return start;
        }
        if (Accept("for")) return For(put);
        if (Accept("switch")) {
            put(Form::Select, {Condition()});
            start->flag = true;
            Expect("{");
            while (!Accept("}")) {
                // Kid 0 is kept for the body, and the value comes after it: "case 2: f()" gives
                // {body, 2}, "default" just {body}. "case 1: case 2:" gives the first branch an
                // empty body.
                Node* const branch = New(Form::Case, {nullptr});
                if (Accept("case"))
                    branch->kids.push_back(Expression());
                else
                    Expect("default");
                Expect(":");
                Node* const body = branch->kids[0] = New(Form::Block);
                while (!Is("case") && !Is("default") && !Is("}")) {
                    if (now->kind == TokenKind::End) Fail("'}' is missing at the end of the script");
                    body->kids.push_back(Statement());
                }
                start->kids.push_back(branch);
            }
            return start;
        }
        // These forms, and plain expressions, go on to EndStatement below. "return" takes no value
        // if its line ends there: an "x" on the next line is a statement of its own.
        if (Accept("break"))
            put(Form::Break, {});
        else if (Accept("continue"))
            put(Form::Continue, {});
        else if (Accept("return"))
            put(Form::Return, {Is(";") || Is("}") || NewLine() ? nullptr : Expression()});
        else if (Accept("throw"))
            put(Form::Raise, {Expression()});
        else if (Accept("try")) {
            // Kid 1 is the place of "finally" and stays null without one; the "catch" part is
            // added as kid 2.
            put(Form::Try, {Block(), nullptr});
            if (Accept("catch")) {
                Node* name = nullptr;
                if (Accept("(")) {
                    name = New(Form::Name, {}, Name());
                    Expect(")");
                }
                start->kids.push_back(New(Form::On, {name, Block()}));
            } else if (!Is("finally")) {
                Fail("'catch' or 'finally' is missing before " + Found());
            }
            if (Accept("finally")) start->kids[1] = Block();
            return start;
        } else {
            // Such words would otherwise be read as names and fail later with a less helpful
            // message.
            for (const char* const word : {"class", "with", "async", "yield"})
                if (Is(word)) Fail("'" + now->text + "' is not supported");
            put(Form::Evaluate, {Expression()});
        }
        EndStatement();
        return start;
    }

    template <class Put>
    Node* For(const Put& put) {
        Expect("(");
        const bool declared = Is("var") || Is("let") || Is("const");
        // Looks past "var", "let" or "const", if there is one, without moving now. In "for (const
        // x of list)" name is x and name[1] is "of".
        const Token* const name = now + declared;
        if (name->kind == TokenKind::Name && name[1].kind == TokenKind::Name &&
            (name[1].text == "of" || name[1].text == "in")) {
            // Must be asked before now moves past that word.
            const bool inBlock = !Is("var");
            now = name;
            // Copies the name without stepping over it, so that Name() below reads the same token
            // for the loop's variable.
            Node* const declaration = declared ? New(Form::Var, {nullptr}, now->text) : nullptr;
            if (declaration) declaration->number = inBlock;
            Node* const variable = New(Form::Name, {}, Name());
            const bool keys = Is("in");
            Next();
            Node* const list = Expression();
            Expect(")");
            Node* const loop = put(Form::Each, {variable, list, Statement()});
            // True for "in", which goes through the keys, false for "of".
            loop->flag = keys;
            // This block has no flag, so it is a scope: a "let" variable is known in the loop and
            // not after it.
            return declaration ? New(Form::Block, {declaration, loop}) : loop;
        }
        Node *first = nullptr, *condition = nullptr, *step = nullptr;
        if (declared)
            first = Variables();
        else if (!Is(";"))
            first = New(Form::Evaluate, {Expression()});
        // Any of the three parts may be missing and is then null, as in "for (;;)".
        Expect(";");
        if (!Is(";")) condition = Expression();
        Expect(";");
        if (!Is(")")) step = New(Form::Evaluate, {Expression()});
        Expect(")");
        return put(Form::Loop, {first, condition, step, Statement()});
    }

    Node* Function(std::string name) {
        Node* const function = New(Form::Function, {}, std::move(name));
        Expect("(");
        Parameters(function);
        // The body is the last kid, behind all parameters; ResolveBlocks separates them by this
        // order.
        function->kids.push_back(Block());
        return function;
    }
    void Parameters(Node* function) {
        // The caller has taken the "(". A comma before the ")" is allowed.
        while (!Accept(")")) {
            Node* const parameter = New(Form::Param, {}, Name());
            if (Accept("=")) parameter->kids = {Assignment()};
            function->kids.push_back(parameter);
            if (!Is(")")) Expect(",");
        }
    }
    // "a => a + 1", "(a, b) => { ... }": null when there is none.
    Node* Arrow() {
        // Looks ahead with end only; now stays put until "=>" is found, so the caller can read the
        // same tokens as an ordinary expression.
        const Token* end = now;
        if (now->kind == TokenKind::Name) {
            end++;
        } else if (Is("(")) {
            // In "(a, b) => a" open is 1 after the "(" and 0 after the ")", which leaves end at
            // "=>". In "(a + b) * 2" it stops at "*", and there is no arrow. Parentheses inside
            // texts don't count, as those aren't signs.
            int open = 0;
            do {
                if (end->kind == TokenKind::End) return nullptr;
                if (end->kind == TokenKind::Sign) open += end->text == "(" ? 1 : end->text == ")" ? -1 : 0;
                end++;
            } while (open > 0);
        }
        if (end == now || end->kind != TokenKind::Sign || end->text != "=>") return nullptr;
        Node* const function = New(Form::Function);
        if (Accept("("))
            Parameters(function);
        else
            function->kids.push_back(New(Form::Param, {}, Name()));
        Expect("=>");
        if (Is("{")) {
            function->kids.push_back(Block());
        } else {
            Node* const value = Assignment();
            // "a => a + 1" becomes a body with a single "return", so both kinds of arrow have the
            // same shape.
            function->kids.push_back(New(Form::Block, {New(Form::Return, {value})}));
        }
        return function;
    }

    // Takes commas as operators. Where a comma separates things, as in arguments, arrays and
    // variables, Assignment is called instead.
    Node* Expression() {
        Node* node = Assignment();
        while (Accept(",")) node = New(Form::Binary, {node, Assignment()}, ",");
        return node;
    }

    Node* Assignment() {
        const Deeper deeper(*this);
        // Comes first, since "(a, b)" would otherwise be read as an expression in parentheses.
        if (Node* const arrow = Arrow()) return arrow;
        Node* const left = Ranked(0);
        if (Accept("?")) {
            Node* const yes = Assignment();
            Expect(":");
            // The last part is an Assignment too, so "a ? b : c ? d : e" groups as "a ? b : (c ? d
            // : e)".
            return New(Form::Choice, {left, yes, Assignment()});
        }
        for (const char* const sign :
             {"=", "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<=", ">>=", ">>>=", "**="}) {
            if (!Is(sign)) continue;
            if (left->form != Form::Name && left->form != Form::Member && left->form != Form::Index)
                Fail("Nothing can be assigned to this");
            Next();
            // The right side may be an assignment itself: "a = b = 1" is "a = (b = 1)".
            return New(Form::Assign, {left, Assignment()}, sign);
        }
        return left;
    }

    // Operators of one rank group from the left, because the right side is read one rank tighter:
    // in "1 - 2 - 3" it stops at the second "-", and the loop makes "(1 - 2) - 3" of it.
    Node* Ranked(size_t rank) {
        if (rank == Tightest) return Prefix();
        Node* left = Ranked(rank + 1);
        for (;;) {
            // Rows shorter than the longest are filled up with empty texts, which are no
            // operators.
            const auto found = std::find_if(Ranks[rank].begin(), Ranks[rank].end(),
                                            [&](auto sign) { return !sign.empty() && Is(sign); });
            if (found == Ranks[rank].end() || (*found == "in" && now->kind != TokenKind::Name)) return left;
            Next();
            left = New(Form::Binary, {left, Ranked(rank + 1)}, std::string(*found));
        }
    }

    Node* Prefix() {
        const Deeper deeper(*this);
        if (Accept("!")) return New(Form::Unary, {Prefix()}, "not");
        for (const char* const sign : {"-", "+", "~", "typeof", "delete", "void"})
            if (Accept(sign)) return New(Form::Unary, {Prefix()}, sign);
        for (const char* const sign : {"++", "--"})
            if (Accept(sign)) return New(Form::Step, {Postfix()}, sign);
        Node* node = Postfix();
        // A "++" on a new line belongs to what follows it. The flag marks the form behind the
        // value, "x++".
        if ((Is("++") || Is("--")) && !NewLine()) {
            node = New(Form::Step, {node}, now->text);
            node->flag = true;
            Next();
        }
        // The right side goes through Prefix again, so "2 ** 3 ** 2" is "2 ** (3 ** 2)", 512 and
        // not 64, and "2 ** -1" works.
        if (Accept("**")) node = New(Form::Binary, {node, Prefix()}, "**");
        return node;
    }

    Node* Postfix() {
        Node* node = nullptr;
        // Only names joined by dots are read as the class, so the first "(" holds the arguments of
        // "new". In "new a.B(1).c()" the loop below then calls c on the new object.
        if (Accept("new")) {
            node = New(Form::Name, {}, Name());
            while (Accept(".")) node = New(Form::Member, {node}, Name());
            node = New(Form::New, {node});
            if (Accept("(")) Arguments(node);
        } else {
            node = Primary();
        }
        // Each round wraps what there is so far: "a.b[0](x)" is a call of an index of a member.
        // New lines aren't looked at, so a line that begins with "(" or "[" continues the one
        // before.
        for (;;) {
            if (Accept(".")) {
                node = New(Form::Member, {node}, Name());
            } else if (Accept("[")) {
                node = New(Form::Index, {node, Expression()});
                Expect("]");
            } else if (Accept("(")) {
                node = New(Form::Call, {node});
                Arguments(node);
            } else {
                return node;
            }
        }
    }
    // The "(" is already taken. Kid 0 of the call is what is called, and the arguments follow it.
    void Arguments(Node* call) {
        while (!Accept(")")) {
            call->kids.push_back(Assignment());
            if (!Is(")")) Expect(",");
        }
    }

    Node* Primary() {
        if (Node* const literal = Literal()) {
            // JavaScript's plain numbers are all floating: 7 / 2 is 3.5 there.
            if (literal->form == Form::Int) literal->form = Form::Real;
            return literal;
        }
        if (Accept("(")) {
            Node* const node = Expression();
            Expect(")");
            return node;
        }
        if (Accept("[")) {
            Node* const node = New(Form::ArrayOf);
            while (!Accept("]")) {
                node->kids.push_back(Assignment());
                if (!Is("]")) Expect(",");
            }
            return node;
        }
        if (Accept("{")) {
            // Keys and values alternate: "{a: 1, b}" gives the text a, 1, the text b and the name
            // b. As the last is a Name, ResolveBlocks can rename the variable while the key keeps
            // its spelling.
            Node* const node = New(Form::ObjectOf);
            while (!Accept("}")) {
                // Names, numbers and texts can be keys; a sign can't, which rules out "[x]" and
                // "...".
                if (now->kind == TokenKind::Sign || now->kind == TokenKind::End)
                    Fail("A name is expected, not " + Found());
                const std::string name = now->text;
                Next();
                node->kids.push_back(New(Form::Text, {}, name));
                if (Accept(":"))
                    node->kids.push_back(Assignment());
                else if (Is("("))
                    node->kids.push_back(Function(""));
                else
                    node->kids.push_back(New(Form::Name, {}, name));
                if (!Is("}")) Expect(",");
            }
            return node;
        }
        if (Is("true") || Is("false")) {
            Node* const node = New(Form::Bool);
            node->number = Is("true");
            Next();
            return node;
        }
        if (Accept("null")) return New(Form::Nil);
        if (Accept("undefined")) return New(Form::Undefined);
        if (Accept("function")) return Function(now->kind == TokenKind::Name ? Name() : "");
        if (now->kind != TokenKind::Name) Fail("A value is expected, not " + Found());
        return New(Form::Name, {}, Name());
    }
};

}  // namespace

void ParseJavaScript(Module& module, std::string_view source) {
    JavaScriptParser parser(module, source);
    parser.Run();
}

}  // namespace script
