#include "script/Parser.h"

namespace script {
namespace {

class BasicParser : Parser {
public:
    using Parser::Parser;

    void Run() {
        module.root = New(Form::Block);
        for (;;) {
            SkipLines();
            if (now->kind == TokenKind::End) return;
            if (Accept("imports") || Accept("uses")) {
                do module.root->kids.push_back(New(Form::Uses, {}, Name()));
                while (Accept(","));
            } else {
                Accept("public");
                Accept("private");
                module.root->kids.push_back(Is("sub") || Is("function") ? Function() : Statement());
            }
            EndLine();
        }
    }

private:
    bool AtEnd() const { return now->kind == TokenKind::Line || now->kind == TokenKind::End || Is(":"); }
    void SkipLines() {
        while (now->kind == TokenKind::Line || Is(":")) Next();
    }
    void EndLine() {
        if (!AtEnd()) Fail("The line should end before " + Found());
    }

    // Statements up to one of the ends, which is left to be read.
    Node* Statements(std::initializer_list<std::string_view> ends) {
        Node* const block = New(Form::Block);
        for (;;) {
            SkipLines();
            for (const std::string_view end : ends)
                if (Is(end)) return block;
            if (now->kind == TokenKind::End)
                Fail("'" + std::string(*ends.begin()) + "' is missing at the end of the script");
            block->kids.push_back(Statement());
            if (!Is("else")) EndLine();
        }
    }
    Node* Until(std::string_view word) {  // ... End Word
        Node* const block = Statements({"end"});
        Next();
        Expect(word);
        return block;
    }

    Node* Type() {
        Node* const type = New(Form::NamedType, {}, Name());
        if (Accept("(")) {
            Expect(")");
            return New(Form::ArrayType, {type});
        }
        return type;
    }

    Node* Function() {
        Node* const function = New(Form::Function);
        const std::string word = Name();
        function->text = Name();
        if (Accept("(")) {
            while (!Accept(")")) {
                const bool reference = Accept("byref");
                Accept("byval");
                Accept("optional");
                Node* const parameter = New(Form::Param, {}, Name());
                parameter->flag = reference;
                if (Accept("(")) Expect(")");
                if (Accept("as")) parameter->type = Type();
                if (Accept("=")) parameter->kids = {Expression()};
                function->kids.push_back(parameter);
                if (!Is(")")) Expect(",");
            }
        }
        if (word == "function") function->type = Accept("as") ? Type() : New(Form::NamedType, {}, "variant");
        const bool around = std::exchange(resumes, false);
        function->kids.push_back(Until(word));
        resumes = around;
        return function;
    }

    // One variable is declared by each; "Dim a(10)" has the elements 0 to 10.
    Node* Variables() {
        Node* const block = New(Form::Block);
        do {
            Node* const variable = New(Form::Var, {nullptr}, Name());
            std::vector<Node*> bounds;
            bool array = false;
            if (Accept("(")) {
                array = true;
                while (!Accept(")")) {
                    bounds.push_back(Expression());
                    if (!Is(")")) Expect(",");
                }
            }
            if (Accept("as")) {
                if (Accept("new")) {
                    variable->kids[0] = New(Form::New, {New(Form::Name, {}, Name())});
                    variable->type = New(Form::NamedType, {}, variable->kids[0]->kids[0]->text);
                    if (Accept("(")) Expect(")");
                } else {
                    variable->type = Type();
                }
            } else if (array) {
                variable->type = New(Form::NamedType, {}, "variant");
            }
            if (Accept("=")) variable->kids[0] = Expression();
            block->kids.push_back(variable);
            if (!array) continue;
            for (size_t i = 0; i < std::max<size_t>(bounds.size(), 1); i++)
                variable->type = New(Form::ArrayType, {variable->type});
            if (!bounds.empty()) block->kids.push_back(Resize(New(Form::Name, {}, variable->text), bounds));
        } while (Accept(","));
        return block;
    }
    Node* Resize(Node* array, const std::vector<Node*>& bounds) {
        std::vector<Node*> kids{New(Form::Name, {}, "setlength"), array};
        for (Node* const bound : bounds) kids.push_back(New(Form::Binary, {bound, Number(1)}, "+"));
        return New(Form::Evaluate, {New(Form::Call, kids)});
    }
    Node* Number(int64_t value) {
        Node* const node = New(Form::Int);
        node->number = value;
        node->real = double(value);
        return node;
    }

    Node* Statement() {
        const bool guarded = resumes;
        Node* const statement = Plain();
        if (!guarded || statement->form == Form::Return || statement->form == Form::Break ||
            statement->form == Form::Continue || statement->form == Form::Const)
            return statement;
        Node* const caught = New(Form::Name, {}, "(caught)");
        Node* const keep = SetErr(1, New(Form::Member, {caught}, "message"));
        return New(Form::Try, {statement, nullptr, New(Form::On, {caught, keep})});
    }

    // "On Error Resume Next" has every statement that follows in the text go on behind its error, which "Err" keeps.
    Node* OnError() {
        Expect("error");
        if (Accept("resume")) {
            Expect("next");
            resumes = true;
        } else {
            Expect("goto");
            if (now->kind != TokenKind::Int || now->number != 0)
                Fail("Only 'On Error Resume Next' and 'On Error GoTo 0' are supported: use 'Try'");
            Next();
            resumes = false;
        }
        return SetErr(0, New(Form::Text));
    }
    Node* SetErr(int64_t number, Node* description) {
        Node* const value = New(Form::ObjectOf, {New(Form::Text, {}, "number"), Number(number),
                                                 New(Form::Text, {}, "description"), description});
        return New(Form::Evaluate, {New(Form::Assign, {New(Form::Name, {}, "err"), value}, "=")});
    }

    Node* Plain() {
        const Deeper deeper(*this);
        Node* const start = New(Form::Nothing);
        const auto put = [&](Form form, std::vector<Node*> kids) {
            start->form = form;
            start->kids = std::move(kids);
            return start;
        };
        if (Accept("dim") || Accept("static")) return Variables();
        if (Accept("const")) {
            Node* const constant = New(Form::Const, {}, Name());
            if (Accept("as")) constant->type = Type();
            Expect("=");
            constant->kids = {Expression()};
            return constant;
        }
        if (Accept("redim")) {
            if (Accept("preserve")) {
            }
            Node* const name = New(Form::Name, {}, Name());
            std::vector<Node*> bounds;
            Expect("(");
            do bounds.push_back(Expression());
            while (Accept(","));
            Expect(")");
            return Resize(name, bounds);
        }
        if (Accept("if")) return If(start);
        if (Accept("while")) {
            Node* const condition = Expression();
            Node* const body = Statements({"wend", "end"});
            if (!Accept("wend")) {
                Next();
                Expect("while");
            }
            return put(Form::While, {condition, body});
        }
        if (Accept("do")) return Do(start);
        if (Accept("for")) return For(start);
        if (Accept("select")) return Select(start);
        if (Accept("try")) {
            put(Form::Try, {Statements({"catch", "finally", "end"}), nullptr});
            if (Accept("catch")) {
                Node* const name = AtEnd() ? nullptr : New(Form::Name, {}, Name());
                if (Accept("as")) Name();
                start->kids.push_back(New(Form::On, {name, Statements({"finally", "end"})}));
            }
            if (Accept("finally")) start->kids[1] = Statements({"end"});
            Expect("end");
            Expect("try");
            return start;
        }
        if (Accept("throw")) return put(Form::Raise, {AtEnd() ? nullptr : Expression()});
        if (Accept("return")) return put(Form::Return, {AtEnd() ? nullptr : Expression()});
        if (Accept("exit") || Is("continue")) {
            const bool leave = !Accept("continue");
            const std::string what = Name();
            if (what == "sub" || what == "function") return put(Form::Return, {});
            if (what != "for" && what != "do" && what != "while") Fail("This is no loop that can be left");
            return put(leave ? Form::Break : Form::Continue, {});
        }
        if (Accept("on")) return OnError();
        if (Is("err") && now[1].text == "." && now[2].text == "clear") {
            now += 3;
            return SetErr(0, New(Form::Text));
        }
        if (Is("goto") || Is("gosub")) Fail("'" + now->text + "' is not supported");
        const bool call = Accept("call");
        if (!call) Accept("set");
        Node* target = Postfix();
        for (const char* const sign : {"=", "+=", "-=", "*=", "/="})
            if (!call && Accept(sign)) return put(Form::Evaluate, {New(Form::Assign, {target, Expression()}, sign)});
        if (!AtEnd() && !Is("else")) {  // Print a, b
            target = New(Form::Call, {target});
            do target->kids.push_back(Expression());
            while (Accept(","));
        }
        return put(Form::Evaluate, {target});
    }

    Node* If(Node* start) {
        start->form = Form::If;
        Node* const condition = Expression();
        Expect("then");
        if (!AtEnd()) {  // all in one line
            const auto branch = [&] {
                Node* const block = New(Form::Block);
                do block->kids.push_back(Statement());
                while (Accept(":"));
                return block;
            };
            Node* const yes = branch();
            start->kids = {condition, yes, Accept("else") ? branch() : nullptr};
            return start;
        }
        start->kids = {condition, Statements({"end", "else", "elseif"}), nullptr};
        if (Accept("elseif")) {
            start->kids[2] = If(New(Form::If));
            return start;
        }
        if (Accept("else")) {
            if (Is("if")) {
                Next();
                start->kids[2] = If(New(Form::If));
                return start;
            }
            start->kids[2] = Statements({"end"});
        }
        Expect("end");
        Expect("if");
        return start;
    }

    Node* Do(Node* start) {
        const auto condition = [&](bool wanted) -> Node* {  // wanted: what ends or continues the loop
            if (Accept(wanted ? "while" : "until")) return Expression();
            if (Accept(wanted ? "until" : "while")) return New(Form::Unary, {Expression()}, "not");
            return nullptr;
        };
        if (Node* const first = condition(true)) {
            start->form = Form::While;
            start->kids = {first, Statements({"loop"})};
            Next();
            return start;
        }
        Node* const body = Statements({"loop"});
        Next();
        Node* last = condition(false);
        if (!last) last = New(Form::Bool);
        start->form = Form::Repeat;
        start->kids = {body, last};
        return start;
    }

    Node* For(Node* start) {
        const bool each = Accept("each");
        Node* const variable = New(Form::Name, {}, Name());
        if (Accept("as")) Type();
        if (each) {
            Expect("in");
            start->form = Form::Each;
            Node* const list = Expression();
            start->kids = {variable, list, Statements({"next"})};
        } else {
            Expect("=");
            start->form = Form::Count;
            Node* const from = Expression();
            Expect("to");
            Node* const to = Expression();
            Node* const step = Accept("step") ? Expression() : nullptr;
            start->kids = {variable, from, to, step, Statements({"next"})};
        }
        Next();
        if (!AtEnd() && Name() != variable->text) Fail("This 'Next' belongs to the loop over '" + variable->text + "'");
        return start;
    }

    Node* Select(Node* start) {
        Expect("case");
        start->form = Form::Select;
        start->kids = {Expression()};
        SkipLines();
        while (!Accept("end")) {
            Expect("case");
            Node* const branch = New(Form::Case, {nullptr});
            if (!Accept("else")) {
                do {
                    Node* const low = Expression();
                    branch->kids.push_back(Accept("to") ? New(Form::Range, {low, Expression()}) : low);
                } while (Accept(","));
            }
            branch->kids[0] = Statements({"case", "end"});
            start->kids.push_back(branch);
        }
        Expect("select");
        return start;
    }

    // ---- Expressions, the loosest first
    Node* Left(std::initializer_list<std::string_view> signs, Node* (BasicParser::*next)()) {
        Node* left = (this->*next)();
        for (;;) {
            std::string_view found;
            for (const std::string_view sign : signs)
                if (Is(sign)) found = sign;
            if (found.empty()) return left;
            Next();
            Node* const right = (this->*next)();
            left = New(Form::Binary, {left, right},
                       std::string(found == "="    ? "=="
                                   : found == "<>" ? "!="
                                   : found == "\\" ? "div"
                                                   : found));
        }
    }
    Node* Expression() {
        const Deeper deeper(*this);
        return Left({"or", "orelse", "xor"}, &BasicParser::And);
    }
    Node* And() { return Left({"and", "andalso"}, &BasicParser::Not); }
    Node* Not() {
        const Deeper deeper(*this);
        return Accept("not") ? New(Form::Unary, {Not()}, "not") : Compared();
    }
    Node* Compared() { return Left({"=", "<>", "<", ">", "<=", ">="}, &BasicParser::Joined); }
    Node* Joined() { return Left({"&"}, &BasicParser::Sum); }
    Node* Sum() { return Left({"+", "-"}, &BasicParser::Rest); }
    Node* Rest() { return Left({"mod"}, &BasicParser::Product); }
    Node* Product() { return Left({"*", "/", "\\"}, &BasicParser::Sign); }
    Node* Sign() {
        const Deeper deeper(*this);
        if (Accept("-")) return New(Form::Unary, {Sign()}, "-");
        if (Accept("+")) return Sign();
        Node* const base = Postfix();
        return Accept("^") ? New(Form::Binary, {base, Sign()}, "**") : base;
    }

    Node* Postfix() {
        Node* node = Literal();
        if (!node) {
            if (Accept("(")) {
                node = Expression();
                Expect(")");
            } else if (Is("true") || Is("false")) {
                node = New(Form::Bool);
                node->number = Is("true");
                Next();
            } else if (Accept("nothing")) {
                node = New(Form::Nil);
            } else if (Accept("new")) {
                node = New(Form::New, {New(Form::Name, {}, Name())});
                if (Accept("(")) Arguments(node);
            } else {
                for (const char* const word : {"then", "to", "step", "else", "next", "loop", "end", "wend"})
                    if (Is(word)) Fail("A value is expected before " + Found());
                if (now->kind != TokenKind::Name) Fail("A value is expected, not " + Found());
                node = New(Form::Name, {}, Name());
            }
        }
        for (;;) {
            if (Accept(".")) {
                node = New(Form::Member, {node}, Name());
            } else if (Accept("(")) {
                node = New(Form::Call, {node});
                Arguments(node);
            } else {
                return node;
            }
        }
    }
    void Arguments(Node* call) {
        while (!Accept(")")) {
            call->kids.push_back(Expression());
            if (!Is(")")) Expect(",");
        }
    }

    bool resumes = false;  // after "On Error Resume Next"
};

}  // namespace

void ParseBasic(Module& module, std::string_view source) {
    BasicParser parser(module, source);
    parser.Run();
    CheckDepth(module);
}

}  // namespace script
