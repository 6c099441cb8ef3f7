/*
 * Reads the statements of a JavaScript source and builds the tree of the module from them.
 * Statement chooses by the first words and hands over to the method for that kind, which comes
 * back to Statement, Block or Expression for what is nested. They share the position now, and each
 * goes on where the one before stopped. Patterns in declarations are taken apart at once, but
 * those in plain assignments wait for AssignPatterns, when the whole source is read. CheckDepth
 * and ResolveBlocks follow it, so they get a tree without such patterns.
 */
#include "script/javascript/JavaScriptParser.h"

namespace script {

void JavaScriptParser::Run() {
    module.root = New(Form::Block);
    while (now->kind != TokenKind::End) {
        if (Accept("import") || Accept("using")) {
            // "import A, B;" gives one Uses for each name.
            do module.root->kids.push_back(New(Form::Uses, {}, UnitName()));
            while (Accept(","));
            EndStatement();
        } else {
            Accept("export");  // units show all that they have
            module.root->kids.push_back(Statement());
        }
    }
    AssignPatterns();
    CheckDepth(module);
    ResolveBlocks(module);
}

std::string JavaScriptParser::UnitName() {
    if (Is("{") || Is("*")) Fail("A unit is imported whole: import Name;");
    if (now->kind != TokenKind::Text) return Name();
    // Gives the text of this token and moves on to the next in one step.
    return std::exchange(now, now + 1)->text;
}

// A new line ends a statement as well as a semicolon.
void JavaScriptParser::EndStatement() {
    // A "}" is only looked at, since the block around has to take it. NewLine also holds at the
    // end of the script.
    if (Accept(";") || Is("}") || NewLine()) return;
    if (Is(")") || Is("]")) Fail(Found() + " closes nothing");
    Fail("';' is missing before " + Found());
}

// Behind one of several values in brackets.
void JavaScriptParser::Separate(std::string_view end) {
    if (Is(end) || Accept(",")) return;
    // Guesses what was forgotten: a comma if another value seems to begin, else the closing
    // bracket. "f(a b)" lacks ",", "f(a;" lacks ")". A "{" where ")" is expected looks like the
    // body of a function, so that lacks ")" too.
    const bool another = now->kind != TokenKind::Sign || Is("(") || Is("[") || (Is("{") && end != ")");
    Fail("'" + std::string(another && now->kind != TokenKind::End ? "," : end) + "' is missing before " + Found());
}

Node* JavaScriptParser::Block() {
    Expect("{");
    Node* const block = New(Form::Block);
    // The "{" has just been taken, so now[-1] is its token. The message can then name the line
    // where the block began.
    const int start = now[-1].line;
    while (!Accept("}")) {
        if (now->kind == TokenKind::End) Fail("'}' is missing for the '{' in line " + std::to_string(start));
        block->kids.push_back(Statement());
    }
    return block;
}

// One variable, or those of a pattern.
Node* JavaScriptParser::Declaration(Node* pattern, Node* value, const Declares& how) {
    Node* const block = New(Form::Block);
    // Tells this block from one in braces, for which Block leaves the flag unset.
    block->flag = true;
    Take(pattern, value, how, block->kids);
    return block;
}

Node* JavaScriptParser::Variables() {
    // Must be read before Next, while now is still at the word: "var" gives no constant and no
    // inBlock, "let" just inBlock, "const" both.
    const Declares how{true, Is("const"), !Is("var")};
    Next();
    Node* const block = New(Form::Block);
    block->flag = true;
    do {
        const bool plain = now->kind == TokenKind::Name;
        Node* const target = plain ? NameOf(Name()) : Primary();
        // A pattern needs a value to take apart; a plain name may go without, and its value is
        // then null.
        if (!plain) Expect("=");
        Node* const value = !plain || Accept("=") ? Assignment() : nullptr;
        Take(target, value, how, block->kids);
    } while (Accept(","));
    return block;
}

Node* JavaScriptParser::Condition() {
    Expect("(");
    Node* const condition = Expression();
    Expect(")");
    return condition;
}

Node* JavaScriptParser::Statement() {
    const Deeper deeper(*this);
    // Made before anything is read and filled in later. For ";" alone it stays Nothing.
    Node* const start = New(Form::Nothing);
    const auto put = [&](Form form, std::vector<Node*> kids) {
        start->form = form;
        start->kids = std::move(kids);
        return start;
    };
    if (Accept(";")) return start;
    if (Is("}")) Fail("'}' closes nothing");
    if (Is("else")) Fail("'else' has no 'if' in front of it");
    if ((Is("elseif") || Is("elsif")) && now[1].text == "(") Fail("'else if' are two words");
    if (Is("{")) return Block();
    if (Is("var") || Is("let") || Is("const")) {
        Node* const variables = Variables();
        EndStatement();
        return variables;
    }
    if (Accept("function")) {
        // The "*" stands in front of the name, so it's read in a statement of its own before
        // Name() is called.
        const bool generator = Accept("*");
        return Function(Name(), PlainFunction, generator);
    }
    if (Accept("class")) return Class(true);
    if (Accept("if")) {
        Node* const condition = Condition();
        // A function or variable named then can still begin the statement, as in "then()" or "then
        // = 1".
        if (Is("then") && (now[1].kind == TokenKind::Name || now[1].text == "{")) Fail("JavaScript has no 'then'");
        Node* const yes = Statement();
        // The inner Statement is read first, so an "else" goes to the nearest "if".
        return put(Form::If, {condition, yes, Accept("else") ? Statement() : nullptr});
    }
    if (Accept("while")) {
        Node* const condition = Condition();
        return put(Form::While, {condition, Statement()});
    }
    if (Accept("do")) {
        Node* const body = Statement();
        Expect("while");
        // Repeat ends when its condition holds, and "while" when it doesn't, hence the "not".
        put(Form::Repeat, {body, New(Form::Unary, {Condition()}, "not")});
        Accept(";");
        return start;
    }
    if (Accept("for")) return For(start);
    if (Accept("switch")) return Switch(start);
    if (Accept("try")) return TryOf(start);
    if (now->kind == TokenKind::Name && now[1].kind == TokenKind::Sign && now[1].text == ":") {
        start->text = Name();
        Next();
        return put(Form::Labelled, {Statement()});
    }
    return Plain(start);
}

// What a semicolon ends.
Node* JavaScriptParser::Plain(Node* start) {
    const auto put = [&](Form form, std::vector<Node*> kids) {
        start->form = form;
        start->kids = std::move(kids);
    };
    if (Is("break") || Is("continue")) {
        put(Is("break") ? Form::Break : Form::Continue, {});
        Next();
        // A label must be in the same line. In the next line a name begins a new statement.
        if (now->kind == TokenKind::Name && !NewLine()) start->text = Name();
    } else if (Accept("return")) {
        // A line that ends behind "return" gives nothing back, even if an expression follows
        // below.
        put(Form::Return, {Is(";") || Is("}") || NewLine() ? nullptr : Expression()});
    } else if (Accept("throw")) {
        put(Form::Raise, {Expression()});
    } else {
        for (const char* const word : {"with", "async", "await"})
            if (Is(word) && now[1].kind == TokenKind::Name) Fail("'" + now->text + "' is not supported");
        put(Form::Evaluate, {Expression()});
    }
    EndStatement();
    return start;
}

Node* JavaScriptParser::Switch(Node* start) {
    start->form = Form::Select;
    start->kids = {Condition()};
    start->flag = true;
    Expect("{");
    while (!Accept("}")) {
        // The first kid is the place of the body, the second the value to compare with. "default"
        // has no second one.
        Node* const branch = New(Form::Case, {nullptr});
        if (Accept("case"))
            branch->kids.push_back(Expression());
        else
            Expect("default");
        Expect(":");
        Node* const body = branch->kids[0] = New(Form::Block);
        // The words that end a branch are left for the outer loop, which begins the next branch or
        // ends.
        while (!Is("case") && !Is("default") && !Is("}")) {
            if (now->kind == TokenKind::End) Fail("'}' is missing at the end of the script");
            body->kids.push_back(Statement());
        }
        start->kids.push_back(branch);
    }
    return start;
}

Node* JavaScriptParser::TryOf(Node* start) {
    start->form = Form::Try;
    start->kids = {Block(), nullptr};
    if (Accept("catch")) {
        Node *name = nullptr, *pattern = nullptr;
        if (Accept("(")) {
            if (now->kind != TokenKind::Name) pattern = Primary();
            // A caught pattern first goes to a temporary variable and is taken apart at the
            // beginning of the body. For "catch {" name stays null.
            name = NameOf(pattern ? Temporary() : Name());
            Expect(")");
        }
        Node* const body = Block();
        if (pattern)
            body->kids.insert(body->kids.begin(), Declaration(pattern, NameOf(name->text), {true, false, true}));
        start->kids.push_back(New(Form::On, {name, body}));
    } else if (!Is("finally")) {
        Fail("'catch' or 'finally' is missing before " + Found());
    }
    // Place 1 is kept for "finally", in front of the branch that catches.
    if (Accept("finally")) start->kids[1] = Block();
    return start;
}

Node* JavaScriptParser::For(Node* start) {
    const auto put = [&](Form form, std::vector<Node*> kids) {
        start->form = form;
        start->kids = std::move(kids);
        return start;
    };
    Expect("(");
    // "for ([a, b] of list)" and "for ([a, b] = c; ...)" begin alike, so the pattern is read as a
    // trial. Without "of" behind it the reading starts again from here, with the word "let" or
    // "var" if there is one.
    const Token* const begin = now;
    const bool declared = Is("var") || Is("let") || Is("const"), inBlock = declared && !Is("var");
    if (declared) Next();
    Node* target = nullptr;
    if (now->kind == TokenKind::Name && now[1].kind == TokenKind::Name &&
        (now[1].text == "of" || now[1].text == "in")) {
        target = NameOf(Name());
    } else if (Is("[") || Is("{")) {
        target = Primary();
        if (!Is("of")) target = nullptr;
    }
    if (target) {
        const bool keys = Is("in"), plain = target->form == Form::Name;
        Next();
        Node* const list = Expression();
        Expect(")");
        // The loop can only fill a plain variable. For a pattern that is a temporary one, and the
        // body begins by taking it apart.
        Node* const variable = plain ? target : NameOf(Temporary());
        Node* body = Statement();
        if (!plain)
            body = New(Form::Block, {Declaration(target, NameOf(variable->text), {declared, false, inBlock}), body});
        Node* const loop = put(Form::Each, {variable, list, body});
        loop->flag = keys;
        if (!plain || !declared) return loop;
        // "for (let x of list)" becomes a block with the declaration of x and then the loop. For
        // patterns, Declaration inside the body does this.
        Node* const declaration = New(Form::Var, {nullptr}, variable->text);
        declaration->number = inBlock;
        return New(Form::Block, {declaration, loop});
    }
    now = begin;
    Node *first = nullptr, *condition = nullptr, *step = nullptr;
    if (declared)
        first = Variables();
    else if (!Is(";"))
        first = New(Form::Evaluate, {Expression()});
    Expect(";");
    // Parts that are left out stay null, as in "for (;;)".
    if (!Is(";")) condition = Expression();
    Expect(";");
    if (!Is(")")) step = New(Form::Evaluate, {Expression()});
    Expect(")");
    return put(Form::Loop, {first, condition, step, Statement()});
}

void ParseJavaScript(Module& module, std::string_view source) {
    JavaScriptParser parser(module, source);
    parser.Run();
}

}  // namespace script
