/*
 * Reads a Pascal script into the tree of a Module: declarations, routines with their bodies, and
 * the hints for wrong input. ParsePascal runs Script over the whole text, then FindVariables,
 * which needs the finished tree; ParseHeader reads a single routine's header. Script hands
 * declarations to Declaration and the rest to Statement, and routines nest through Function and
 * Body. Three members carry state across these calls: the name of the function being read, the
 * variables declared among statements that still wait for their block, and the list of their new
 * names, which Variable looks up.
 */
#include "script/pascal/PascalParser.h"

#include "script/pascal/Library_Pascal.h"

namespace script {

// What is missing in front of the next word belongs to the line before it.
void PascalParser::Expect(std::string_view text) {
    const Token& last = now[-1];
    // The first token has none before it, so the plain message must do there.
    if (Is(text) || now == tokens.data()) return Parser::Expect(text);
    if (Is("elseif") || Is("elsif") || Is("elif")) Fail(Found() + " is written 'else if' in Pascal");
    // "x := 3,14;" stops at the comma where ';' is due, and the message offers 3.14. The commas
    // between arguments don't come here, since ';' isn't what is expected there.
    if (text == ";" && Is(",") && last.kind == TokenKind::Int && now[1].kind == TokenKind::Int)
        Fail("Numbers are written with a point: " + last.text + "." + now[1].text);
    // Here '.' stands where a ';' was due, so an enclosing block goes on and this 'end' closed an
    // inner one.
    if (text == ";" && Is(".") && last.text == "end")
        Fail("'end.' ends the whole script, but a 'begin' is still open: routines and blocks end with 'end;'");
    // With "x := 1" and "y := 2" on two lines, the word that doesn't fit is y, but the error is
    // given the line of the 1.
    if (now->line > last.line) throw Error("'" + std::string(text) + "' is missing at the end of this line", last.line);
    Parser::Expect(text);
}

// The hints are looked up after an error and only for its line, so a script that parses never
// meets them. Without a hint the first error goes on unchanged.
void PascalParser::Run() {
    try {
        Script();
    } catch (const Error& error) {
        if (const std::string hint = ForeignSign(error.line); !hint.empty()) throw Error(hint, error.line);
        throw;
    }
}

// Who knows other languages writes their signs.
std::string PascalParser::ForeignSign(int line) const {
    // The first row that fits wins, so "!=" must stand before the lone "!" and "&&" before the
    // lone "&". An empty second sign fits whatever follows.
    static constexpr struct {
        std::string_view first, second, hint;
    } signs[] = {{"=", "=", "'==' is written '=' in Pascal"},
                 {"!", "=", "'!=' is written '<>' in Pascal"},
                 {"!", "", "'!' is written 'not' in Pascal"},
                 {"&", "&", "'&&' is written 'and' in Pascal"},
                 {"&", "", "Texts are joined with '+' in Pascal"},
                 {":", "=", "':=' is written without a blank"},
                 {"|", "|", "'||' is written 'or' in Pascal"},
                 {"%", "", "'%' is written 'mod' in Pascal"},
                 {"+", "+", "'x++' is written 'Inc(x)' in Pascal"},
                 {"-", "-", "'x--' is written 'Dec(x)' in Pascal"},
                 {"+", "=", "'x += 1' is written 'x := x + 1' in Pascal"},
                 {"-", "=", "'x -= 1' is written 'x := x - 1' in Pascal"},
                 {"*", "=", "'x *= 2' is written 'x := x * 2' in Pascal"},
                 {"/", "=", "'x /= 2' is written 'x := x / 2' in Pascal"}};
    // Two signs count as one when no blank parts them; only ':' and '=' may be apart, as the blank
    // is the very mistake there. The loop stops one short of the last token because it looks at
    // the next one.
    for (size_t i = 0; i + 1 < tokens.size(); i++)
        for (const auto& sign : signs)
            if (tokens[i].line == line && tokens[i].kind == TokenKind::Sign && tokens[i].text == sign.first &&
                (sign.second.empty() ||
                 (tokens[i + 1].text == sign.second && (!tokens[i + 1].apart || sign.first == ":"))))
                return std::string(sign.hint);
    return "";
}

void PascalParser::Script() {
    // The root block collects declarations and main statements in the order of the script.
    Node* const root = module.root = New(Form::Block);
    if (Accept("program") || Accept("unit")) {
        Name();
        if (Accept("(")) Values(")");  // (input, output)
        Expect(";");
    }
    // While this is set, Function returns after the header and doesn't look for a body.
    inInterface = Accept("interface");
    while (now->kind != TokenKind::End && !Is(".")) {
        if (Accept("implementation") || Accept("initialization")) {
            inInterface = false;
            continue;
        }
        if (Accept("uses")) {
            do {
                // Of a dotted name the last part remains: System.SysUtils is stored as its second
                // word.
                std::string unit = Name();
                while (Accept(".")) unit = Name();  // System.SysUtils
                // Variable drops a prefix only if it is in this set, so other units keep theirs
                // and "Name.Member" stays a member there.
                if (IsStandardUnit(unit)) units.insert(unit);
                root->kids.push_back(New(Form::Uses, {}, unit));
                // The file name in "uses A in 'a.pas'" is read and dropped.
                if (Accept("in")) Literal();
            } while (Accept(","));
            Expect(";");
        } else if (Accept("finalization")) {
            // Statements stops in front of 'end', which the next round of the loop takes together
            // with the check for the point.
            module.last = Statements({"end"});
            TakeInline(root);
        } else if (Accept("end")) {
            // The point itself stays unread, as it is what ends the loop.
            if (!Is(".")) Expect(".");
        } else if (Is("begin") || !Declaration(root)) {
            // Statements may stand without an enclosing 'begin', mixed with declarations. Those
            // variables that the statement declared within itself go into the root before it, so
            // that they are declared ahead of their use.
            Node* const statement = Statement();
            TakeInline(root);
            root->kids.push_back(statement);
            if (now->kind != TokenKind::End && !Is(".") && !Is("finalization")) Expect(";");
        }
    }
}

// Returns false with nothing consumed if no declaration begins here, so that callers can try
// something else. One call reads a whole list, such as all the lines under one 'var'.
bool PascalParser::Declaration(Node* block) {
    if (Accept("var")) {
        do Variables(block, Form::Var, ";");
        while (now->kind == TokenKind::Name && !Starts() && (now[1].text == "," || now[1].text == ":"));
        return true;
    }
    if (Accept("const") || Accept("resourcestring")) {
        do block->kids.push_back(Constant());
        while (now->kind == TokenKind::Name && !Starts());
        return true;
    }
    if (Accept("type")) {
        do {
            Node* const type = New(Form::TypeName);
            // The spelling of the script is kept before Name moves on.
            type->entry = now->written;
            type->text = Name();
            Expect("=");
            type->type = Type();
            Expect(";");
            block->kids.push_back(type);
        } while (now->kind == TokenKind::Name && now[1].text == "=");
        return true;
    }
    if (Accept("label")) {
        // The names are skipped; a label enters the tree where Statements finds it in front of a
        // colon.
        do Next();
        while (Accept(","));
        Expect(";");
        return true;
    }
    if (Accept("class")) {
        // 'class' before a routine is dropped, and Function fails if no routine follows.
        block->kids.push_back(Function(false));
        return true;
    }
    if (IsRoutine()) {
        block->kids.push_back(Function(false));
        return true;
    }
    return false;
}

Node* PascalParser::Constant() {
    Node* const constant = New(Form::Const, {}, Name());
    if (Accept(":")) constant->type = Type();
    Expect("=");
    // Without a type Initial gets null and reads a plain expression, so bracketed lists need a
    // typed constant.
    constant->kids = {Initial(constant->type)};
    Expect(";");
    return constant;
}

// A word that ends a list of declarations.
bool PascalParser::Starts() const {
    for (const char* const word : {"var", "const", "type", "class", "label", "resourcestring", "begin",
                                   "implementation", "initialization", "uses", "end"})
        if (Is(word)) return true;
    return IsRoutine();
}

// Reads one line such as "a, b: integer;" into a node of the given form for each name.
void PascalParser::Variables(Node* block, Form form, std::string_view end) {
    std::vector<Node*> names;
    do names.push_back(New(form, {}, Name()));
    while (Accept(","));
    Expect(":");
    Node* const type = Type();
    if (form == Form::Var && Accept("=")) names[0]->kids = {Initial(type)};
    for (Node* const name : names) {
        // The names share one type node, so a change to it would show in all of them.
        name->type = type;
        block->kids.push_back(name);
    }
    // The last entry may go without its separator in front of 'end' or ')', which stay for the
    // caller.
    if (!Is("end") && !Is(")")) Expect(end);
}

// What a variable begins with; arrays may have (1, 2, 3).
Node* PascalParser::Initial(const Node* type) {
    // Lists can nest as deep as the script likes, and each level is a call of its own.
    const Deeper deeper(*this);
    const Token* const start = now;
    if (!type || !Accept("(")) return Expression();
    Node* const list = New(Form::SetOf);
    list->flag = true;
    if (now->kind == TokenKind::Name && now[1].text == ":") {
        // In a record's list, names and values take turns: (X: 1; Y: 2) has the kids X, 1, Y, 2.
        list->form = Form::ObjectOf;
        do {
            list->kids.push_back(New(Form::Text, {}, Name()));
            Expect(":");
            list->kids.push_back(Initial(type));
        } while (Accept(";") && !Is(")"));
    } else {
        do list->kids.push_back(Initial(type));
        while (Accept(","));
    }
    Expect(")");
    // "(1 + 2) * 3" begins like a list with one entry. It is kept as a list if it has more kids,
    // if the type is an array, or if an outer bracket closes right after it; otherwise reading
    // starts again at the bracket.
    if (list->kids.size() > 1 || type->form == Form::ArrayType || Is(")")) return list;
    now = start;  // only an expression that begins with a bracket
    return Expression();
}

// Brackets may be missing altogether, which leaves the function without parameters. Properties and
// the like can pass other brackets.
void PascalParser::Parameters(Node* function, std::string_view open, std::string_view close) {
    if (!Accept(open)) return;
    while (!Is(close)) {
        const bool var = Accept("var") || Accept("out");
        const bool constant = !var && Accept("const");
        // In "a, b: integer = 1" the mode, type and default are known only after the names, so
        // they are filled in from here to the end of the list; a and b share the same type and
        // value nodes.
        const size_t first = function->kids.size();
        do function->kids.push_back(New(Form::Param, {}, Name()));
        while (Accept(","));
        Node* const type = Accept(":") ? Type() : nullptr;
        Node* const value = Accept("=") ? Expression() : nullptr;
        for (size_t i = first; i < function->kids.size(); i++) {
            function->kids[i]->flag = var;
            function->kids[i]->number = constant;
            function->kids[i]->type = type;
            if (value) function->kids[i]->kids = {value};
        }
        if (!Is(close)) Expect(";");
    }
    Expect(close);
}

// Kids: the parameters, then the body, which is missing in a header.
Node* PascalParser::Function(bool header) {
    Node* const function = New(Form::Function);
    const bool result = Is("function"), constructor = Is("constructor");
    if (!IsRoutine()) Fail("A routine begins with 'procedure' or 'function'");
    Next();
    function->entry = now->written;
    function->text = Name();
    if (Accept(".")) {
        // In "TShape.Draw" the word read first turns out to be the owner, and the name proper
        // follows the point.
        function->owner = std::exchange(function->text, "");
        function->entry = now->written;
        function->text = Name();
    }
    Parameters(function);
    if (result) {
        if (!Is(":")) Fail("A function needs the type of its result: 'function " + function->entry + ": integer;'");
        Next();
        function->type = Type();
    }
    function->flag = constructor;
    // The last kid is the place of the body and stays null until Body fills it, so a function
    // without parameters still has one kid.
    function->kids.push_back(nullptr);
    // A header on its own may go without the ';'.
    if (!Accept(";") && !header) Expect(";");
    if (header) return function;
    for (;;) {
        if (Accept("overload")) {
            function->number |= Overload;
            Expect(";");
        } else if (Accept("stdcall") || Accept("cdecl") || Accept("register") || Accept("inline")) {
            // Calling conventions and 'inline' are accepted and leave no trace in the tree.
            Expect(";");
        } else if (Accept("forward")) {
            Expect(";");
            return function;
        } else if (Accept("external")) {
            if (now->kind != TokenKind::Text) Fail("'external' needs the name of a DLL");
            // Until 'name' gives another one, the entry is the routine's name as the script spells
            // it.
            function->library = now->text;
            Next();
            if (Accept("name")) {
                if (now->kind != TokenKind::Text) Fail("'name' needs the routine's name in the DLL");
                function->entry = now->text;
                Next();
            }
            Expect(";");
            return function;
        } else {
            break;
        }
    }
    if (inInterface || (!Is("begin") && !Is("var") && !Is("const") && !Is("type") && !Is("label") && !IsRoutine()))
        return function;  // has its body later, or an error that shows when it is called
    // Nested routines replace the name and put it back afterwards. A procedure sets it empty, so
    // that within it the name of the function around it isn't taken for "result".
    const std::string outer = std::exchange(this->function, result ? function->text : "");
    function->kids.back() = Body();
    this->function = outer;
    Expect(";");
    return function;
}

// Gives the variable a name that a script can't write, such as "i~57" at 57 nodes, so two loops
// over i in one routine don't clash. That holds as long as the count of nodes grows between two
// calls. The declaration waits in the list for TakeInline; what comes back is a use of it.
Node* PascalParser::Inline(Node* type, const std::string& name) {
    const std::string unique = name + "~" + std::to_string(module.nodes.size());
    Node* const variable = New(Form::Var, {}, unique);
    variable->type = type;
    inlined.push_back(variable);
    renamed.emplace_back(name, unique);
    return New(Form::Name, {}, unique);
}

// What is declared in a routine, and its statements.
Node* PascalParser::Body() {
    Node* const body = New(Form::Block);
    while (!Is("begin"))
        if (!Declaration(body)) Fail("'begin' is missing before " + Found());
    // An anonymous routine is read in the middle of another's statements, so the outer one's
    // waiting variables are set aside and mustn't end up in this body.
    const std::vector<Node*> around = std::exchange(inlined, {});
    Node* const statement = Statement();
    // Taken before the statement is added, so that the declarations precede it in the block.
    TakeInline(body);
    inlined = around;
    body->kids.push_back(statement);
    return body;
}

void PascalParser::TakeInline(Node* block) {
    block->kids.insert(block->kids.end(), inlined.begin(), inlined.end());
    inlined.clear();
}

// Constants with a type that the script changes.
void PascalParser::FindVariables() {
    // Goes by name alone across the whole module: an assignment to a local x also marks a typed
    // constant x elsewhere. The views point into the nodes, whose texts must not change meanwhile.
    std::set<std::string_view> changed;
    for (const Node& node : module.nodes) {
        const Node* target = node.form == Form::Assign ? node.kids[0] : nullptr;
        // The first kid of a call is what is called and the second its first argument, hence the
        // check for more than one.
        if (node.form == Form::Call && node.kids.size() > 1 && node.kids[0]->form == Form::Name &&
            (node.kids[0]->text == "inc" || node.kids[0]->text == "dec"))
            target = node.kids[1];
        if (target && target->form == Form::Name) changed.insert(target->text);
    }
    for (Node& node : module.nodes)
        if (node.form == Form::Const && node.type) node.flag = changed.contains(node.text);
}

// Reads a name and settles what it stands for: a unit's prefix falls away, again and again if
// several follow one another, and a variable declared among the statements gets its unique name.
Node* PascalParser::Variable() {
    Node* const node = New(Form::Name, {}, Name());
    if (Is(".") && units.contains(node->text)) {  // "Math.Max"
        Next();
        return Variable();
    }
    // "Result" under its old name: "Sum.X := 1"
    if (node->text == function && (Is(".") || Is("[") || Is("^"))) node->text = "result";
    // From the back, so that the innermost declaration of a name hides the outer ones.
    for (size_t i = renamed.size(); i--;)
        if (renamed[i].first == node->text) {
            node->text = renamed[i].second;
            break;
        }
    return node;
}

// The block returned has only the assignments; the declarations reach the routine's body through
// Inline.
Node* PascalParser::InlineVariables() {
    Node* const block = New(Form::Block);
    std::vector<std::string> names;
    do names.push_back(Name());
    while (Accept(","));
    Node* const type = Accept(":") ? Type() : nullptr;
    // Read before Inline enters the names, so in "var x := x + 1" the x on the right is still the
    // outer one.
    Node* const value = Accept(":=") ? Expression() : nullptr;
    if (!type && !value) Fail("'" + names[0] + "' needs a type");
    for (const std::string& name : names) {
        // Without a type, the variable takes that of its value, which is why one of the two must
        // be there.
        Node* const target = Inline(type ? type : New(Form::ValueType, {value}), name);
        if (value) block->kids.push_back(New(Form::Evaluate, {New(Form::Assign, {target, value}, "=")}));
    }
    return block;
}

void ParsePascal(Module& module, std::string_view source) {
    // FindVariables comes after Run because a constant may be changed far below its declaration.
    PascalParser parser(module, source);
    parser.Run();
    parser.FindVariables();
    CheckDepth(module);
}

void ParseHeader(Module& module, std::string_view header) {
    PascalParser parser(module, header);
    parser.Header();
}

}  // namespace script
