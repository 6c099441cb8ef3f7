/*
 * Turns Pascal source into the tree of nodes of a Module by recursive descent, moving the token
 * pointer now forward as it reads. Run gathers declarations and statements under one root block,
 * while Header reads a single routine without its body. Expressions go from Expression through Sum
 * and Product down to Factor, so the loosest signs are handled first. Variables declared among
 * statements wait in inlined until TakeInline moves them into the block around, which must happen
 * before the statement itself is added there. Their written names are mapped in renamed for as
 * long as a Scope lives.
 */
#include <algorithm>

#include "script/Parser.h"

namespace script {
namespace {

// Inherits privately, so Run and Header are the only ways in. The neighbours now[1] and now[-1]
// are used to look ahead and back by one token.
class PascalParser : Parser {
public:
    using Parser::Parser;

    // Sections may come in any order and number, and plain statements are accepted without
    // "begin". The loop ends at a dot or at the end of the source.
    void Run() {
        Node* const root = module.root = New(Form::Block);
        if (Accept("program") || Accept("unit")) {
            Name();
            if (Accept("(")) Values(")");  // (input, output)
            Expect(";");
        }
        // Routines from here on are headers alone, until "implementation" or "initialization"
        // switches this off.
        inInterface = Accept("interface");
        while (now->kind != TokenKind::End && !Is(".")) {
            if (Accept("implementation") || Accept("initialization")) {
                inInterface = false;
                continue;
            }
            if (Accept("uses")) {
                do {
                    root->kids.push_back(New(Form::Uses, {}, Name()));
                    // The file name behind "in" is read but not kept.
                    if (Accept("in")) Literal();
                } while (Accept(","));
                Expect(";");
            } else if (Accept("finalization")) {
                // Kept apart from the root's kids, in module.last. Statements stops in front of
                // "end", which the loop then takes.
                module.last = Statements({"end"});
                TakeInline(root);
            } else if (Accept("end")) {
                // Requires the dot but leaves it there, because the loop ends on it.
                if (!Is(".")) Expect(".");
            } else if (Is("begin") || !Declaration(root)) {
                Node* const statement = Statement();
                // The variables have to stand in the root before the statement that uses them.
                TakeInline(root);
                root->kids.push_back(statement);
                if (now->kind != TokenKind::End && !Is(".") && !Is("finalization")) Expect(";");
            }
        }
    }

    // The root is then the routine itself, with null in the place of its body.
    void Header() { module.root = Function(true); }

private:
    // Adds what it reads to the block. False means that no declaration begins here and that no
    // token was taken, so the caller can try a statement.
    bool Declaration(Node* block) {
        if (Accept("var")) {
            // One "var" covers several lines. The list goes on while a name follows; words such as
            // "begin" arrive as names too, so Starts has to rule them out.
            do Variables(block, Form::Var, ";");
            while (now->kind == TokenKind::Name && !Starts());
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
                // The spelling of the source, taken before Name moves on to the next token.
                type->entry = now->written;
                type->text = Name();
                Expect("=");
                type->type = Type();
                Expect(";");
                block->kids.push_back(type);
            } while (now->kind == TokenKind::Name && !Starts());
            return true;
        }
        if (Accept("label")) {
            // Declared labels aren't kept: Statements makes the node where the label stands. Next
            // is used because a label may be a number.
            do Next();
            while (Accept(","));
            Expect(";");
            return true;
        }
        // The word before a class's own method is dropped here; a routine has to follow.
        if (Accept("class")) {
            block->kids.push_back(Function(false));
            return true;
        }
        if (IsRoutine()) {
            block->kids.push_back(Function(false));
            return true;
        }
        return false;
    }
    bool IsRoutine() const { return Is("procedure") || Is("function") || Is("constructor") || Is("destructor"); }

    Node* Constant() {
        Node* const constant = New(Form::Const, {}, Name());
        if (Accept(":")) constant->type = Type();
        Expect("=");
        // Without a type, Initial reads a plain expression.
        constant->kids = {Initial(constant->type)};
        Expect(";");
        return constant;
    }

    // A word that ends a list of declarations.
    bool Starts() const {
        for (const char* const word : {"var", "const", "type", "class", "label", "resourcestring", "begin",
                                       "implementation", "initialization", "uses", "end"})
            if (Is(word)) return true;
        return IsRoutine();
    }

    // Makes one node per name, and all of them share one type node. Initial values are for
    // variables; a field with "=" fails at the Expect below.
    void Variables(Node* block, Form form, std::string_view end) {
        std::vector<Node*> names;
        do names.push_back(New(form, {}, Name()));
        while (Accept(","));
        Expect(":");
        Node* const type = Type();
        if (form == Form::Var && Accept("=")) names[0]->kids = {Initial(type)};
        for (Node* const name : names) {
            name->type = type;
            block->kids.push_back(name);
        }
        // The last declaration before "end" or ")" may do without its separator.
        if (!Is("end") && !Is(")")) Expect(end);
    }

    // What a variable begins with; arrays may have (1, 2, 3).
    Node* Initial(const Node* type) {
        const Deeper deeper(*this);
        // A bracket may open a list or just an expression, so the place is kept to start over.
        const Token* const start = now;
        if (!type || !Accept("(")) return Expression();
        Node* const list = New(Form::SetOf);
        list->flag = true;
        // "(x: 1; y: 2)" fills a record: the kids take turns as name and value.
        if (now->kind == TokenKind::Name && now[1].text == ":") {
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
        // Several values make a list, and so does one value for an array. A record with one field
        // passes as well, having two kids. For an integer, "(5 + 1) * 2" is read again as an
        // expression.
        if (list->kids.size() > 1 || type->form == Form::ArrayType || Is(")")) return list;
        now = start;  // only an expression that begins with a bracket
        return Expression();
    }

    Node* Type() {
        const Deeper deeper(*this);
        if (Accept("array")) {
            std::vector<Node*> ranges;
            if (Accept("[")) {
                do ranges.push_back(Range());
                while (Accept(","));
                Expect("]");
            }
            Expect("of");
            // "array of const" means the same here as "array of variant".
            Node* type = Accept("const") ? New(Form::NamedType, {}, "variant") : Type();
            if (ranges.empty()) return New(Form::ArrayType, {type});
            // Wraps from the last range to the first: "array[0..1, 0..2] of T" becomes an array
            // over 0..1 whose items are arrays over 0..2. Without ranges the type has a single
            // kid.
            for (size_t i = ranges.size(); i--;) type = New(Form::ArrayType, {type, ranges[i]});
            return type;
        }
        Accept("packed");
        if (Accept("record")) {
            Node* const type = New(Form::RecordType);
            Fields(type, "end");
            // One with methods is a class whose objects are copied.
            const auto field = [](const Node* kid) { return kid->form == Form::Param; };
            // Properties and constants turn the record into a class just as methods do, since
            // fields alone are of the form Param.
            if (!std::all_of(type->kids.begin(), type->kids.end(), field))
                type->form = Form::ClassType, type->number = 1;
            return type;
        }
        if (Accept("class")) return Class();
        if (Accept("interface")) return Interface();
        if (Accept("^")) return New(Form::PointerType, {Type()});
        if (Accept("set")) {
            Expect("of");
            return New(Form::SetType, {Type()});
        }
        if (Accept("(")) {
            Node* const type = New(Form::EnumType);
            do {
                type->kids.push_back(New(Form::Name, {}, Name()));
                if (Accept("=")) type->kids.back()->kids = {Sum()};
            } while (Accept(","));
            Expect(")");
            return type;
        }
        if (Is("procedure") || Is("function")) {
            const bool result = Is("function");
            Node* const type = New(Form::Function, {}, "routine");
            Next();
            Parameters(type);
            if (result) {
                Expect(":");
                type->type = Type();
            }
            // Null stands where a routine has its body, so the kids have the same layout as those
            // from Function.
            type->kids.push_back(nullptr);
            // "of object" is accepted, but nothing in the node tells it apart.
            if (Accept("of")) Expect("object");
            return type;
        }
        // A name directly before ".." begins a range, such as Low..High, and isn't the name of a
        // type.
        if (now->kind == TokenKind::Name && !(now[1].kind == TokenKind::Sign && now[1].text == "..")) {
            Node* const named = New(Form::NamedType, {}, Name());
            if (named->text == "string" && Accept("[")) {  // its longest length doesn't matter here
                Sum();
                Expect("]");
            }
            return named;
        }
        Node* const range = Range();
        // Range hands back a lone value when there is no "..", and that can't serve as a type.
        if (range->form != Form::Range) Fail("A type is expected before " + Found());
        return range;
    }

    // Fields and other members. The parts behind "case" are fields like the others.
    void Fields(Node* type, std::string_view end) {
        const Deeper deeper(*this);
        // Members are public until a word says otherwise. Member changes this, and it then holds
        // for those that follow.
        int64_t access = 0;
        while (!Accept(end)) {
            if (!Accept("case")) {
                Member(type, access);
                continue;
            }
            // "case Kind: Integer of" declares a field of its own, while "case Integer of" only
            // names a type, which is read and dropped.
            if (now[1].text == ":") {
                type->kids.push_back(New(Form::Param, {}, Name()));
                Next();
                type->kids.back()->type = Type();
            } else {
                Type();
            }
            Expect("of");
            while (!Is(end)) {
                // The values that choose a part are read and dropped.
                do Range();
                while (Accept(","));
                Expect(":");
                Expect("(");
                // Adds to the same type, up to the bracket that closes this part.
                Fields(type, ")");
                if (!Is(end)) Expect(";");
            }
        }
    }

    // Reads either a word that sets the access for what follows, or one declaration. The access is
    // passed by reference so that it lasts from call to call.
    void Member(Node* type, int64_t& access) {
        const bool strict = Accept("strict");
        if (Accept("private")) {
            // Without "strict" the Friendly bit is added to the access.
            access = strict ? Private : Private | Friendly;
        } else if (Accept("protected")) {
            access = strict ? Protected : Protected | Friendly;
        } else if (Accept("public") || Accept("published")) {
            access = 0;
        } else if (Accept("property")) {
            type->kids.push_back(Property());
            type->kids.back()->number = access;
        } else {
            // One declaration can add several kids, as in "a, b: integer", so the loop below marks
            // all of them from here on.
            const size_t first = type->kids.size();
            const int64_t shared = Accept("class") ? Shared : 0;
            if (Accept("const")) {
                do type->kids.push_back(Constant());
                while (now->kind == TokenKind::Name && now[1].text == "=");
            } else if (IsRoutine()) {
                type->kids.push_back(Method());
            } else if (!Accept("var") || !Is("end")) {
                // The word "var" is optional, and after "class var" nothing needs to follow before
                // "end".
                Variables(type, Form::Param, ";");
            }
            // Added with "or", because Method has already put its own bits into number.
            for (size_t i = first; i < type->kids.size(); i++) type->kids[i]->number |= access | shared;
        }
    }

    // Objects are asked for their methods by name, so it doesn't matter what an interface says.
    Node* Interface() {
        // "interface;" only announces the type and has no members to read.
        if (!Is(";")) {
            if (Accept("(")) {
                Name();
                Expect(")");
            }
            if (Accept("[")) {
                Literal();
                Expect("]");
            }
            // The members are read into a record that is not kept, just to get past them.
            Fields(New(Form::RecordType), "end");
        }
        return New(Form::NamedType, {}, "variant");
    }

    Node* Class() {
        // "class of T" is a variable that holds a class, not a class of its own.
        if (Accept("of")) return New(Form::ClassVariable, {}, Name());
        Node* const type = New(Form::ClassType);
        if (!Accept("abstract")) Accept("sealed");
        if (Accept("(")) {
            // The first name in the brackets is the parent; the ones after it are read and
            // dropped.
            type->text = Name();
            while (Accept(",")) Name();  // interfaces
            Expect(")");
            // "class(Exception);" is complete without a body or an "end".
            if (Is(";")) return type;
        }
        // "class;" without a parent is an announcement, and the flag tells it from a class that is
        // really empty.
        type->flag = Is(";");
        if (type->flag) return type;
        Fields(type, "end");
        return type;
    }

    Node* Method() {
        // Looked at before Function takes the word away.
        const int64_t kind = Is("constructor") ? Constructor : Is("destructor") ? Destructor : 0;
        Node* const method = Function(true);
        method->number = kind;
        // Function leaves the semicolon optional for a header, so the token before tells whether
        // it was there.
        if (now[-1].text != ";") Expect(";");
        // Each directive ends with its own semicolon, and the first other word ends the list.
        // "reintroduce", "static" and "stdcall" are accepted without a trace in the node.
        for (;;) {
            if (Accept("virtual") || Accept("dynamic"))
                method->number |= Virtual;
            else if (Accept("override"))
                method->number |= Override;
            else if (Accept("abstract"))
                method->number |= Abstract;
            else if (Accept("overload"))
                method->number |= Overload;
            else if (!Accept("reintroduce") && !Accept("static") && !Accept("stdcall"))
                return method;
            Expect(";");
        }
    }

    // The node's entry holds the name behind "read" and its library the one behind "write"; either
    // stays empty when missing. The values of "stored" and "default" are read and dropped.
    Node* Property() {
        Node* const property = New(Form::Property, {}, Name());
        // The indexes of an array property are parameters in square brackets.
        Parameters(property, "[", "]");
        if (Accept(":")) property->type = Type();
        for (;;) {
            if (Accept("read"))
                property->entry = Name();
            else if (Accept("write"))
                property->library = Name();
            else if (Accept("stored") || Accept("default"))
                Factor();
            else
                break;
        }
        Expect(";");
        // Behind the semicolon, "default" marks the property itself; before it, the word gives a
        // value.
        property->flag = Accept("default");
        if (property->flag) Expect(";");
        return property;
    }

    // Reads "low..high" or a single value, which comes back as it is. This serves case labels,
    // sets and the bounds of arrays.
    Node* Range() {
        Node* const low = Sum();
        if (Accept("..")) return New(Form::Range, {low, Sum()});
        return low;
    }

    // Names that are listed together share one type node and one node for the default value. The
    // type stays null when none is given, and the flag marks "var" and "out".
    void Parameters(Node* function, std::string_view open = "(", std::string_view close = ")") {
        if (!Accept(open)) return;
        while (!Is(close)) {
            const bool var = Accept("var") || Accept("out");
            const bool constant = !var && Accept("const");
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
    Node* Function(bool header) {
        Node* const function = New(Form::Function);
        // Both are read before Next moves past the word.
        const bool result = Is("function"), constructor = Is("constructor");
        if (!IsRoutine()) Fail("A routine begins with 'procedure' or 'function'");
        Next();
        function->entry = now->written;
        function->text = Name();
        // In "TList.Add" the first name turns out to be the class, so it moves to owner and the
        // method's name is read afresh.
        if (Accept(".")) {
            function->owner = std::exchange(function->text, "");
            function->entry = now->written;
            function->text = Name();
        }
        Parameters(function);
        if (result) {
            Expect(":");
            function->type = Type();
        }
        function->flag = constructor;
        // Holds the place of the body, which has to be the last kid; it is filled in at the end if
        // there is one.
        function->kids.push_back(nullptr);
        if (!Accept(";") && !header) Expect(";");
        if (header) return function;
        // "forward" and "external" return at once, since no body follows them. Of the others
        // "overload" alone is noted, and calling conventions are dropped.
        for (;;) {
            if (Accept("overload")) {
                function->number |= Overload;
                Expect(";");
            } else if (Accept("stdcall") || Accept("cdecl") || Accept("register") || Accept("inline")) {
                Expect(";");
            } else if (Accept("forward")) {
                Expect(";");
                return function;
            } else if (Accept("external")) {
                if (now->kind != TokenKind::Text) Fail("'external' needs the name of a DLL");
                // Entry already has the routine's name as written, and that stays the name in the
                // DLL unless "name" gives another.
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
        Node* const body = New(Form::Block);
        while (!Is("begin"))
            if (!Declaration(body)) Fail("'begin' is missing before " + Found());
        // Sets the list aside, so that TakeInline below moves just this routine's variables into
        // its body and none from around it.
        const std::vector<Node*> around = std::exchange(inlined, {});
        Node* const statement = Statement();
        TakeInline(body);
        inlined = around;
        body->kids.push_back(statement);
        Expect(";");
        function->kids.back() = body;
        return function;
    }

    // "var i: integer := 1;" among the statements: the variable is one of the routine, under a name of its own that
    // only holds up to the end of these statements.
    Node* Inline(Node* type, const std::string& name) {
        // The count of nodes makes the name unique, and "~" can't be part of a name in Pascal: a
        // variable i made at 40 nodes becomes "i~40".
        const std::string unique = name + "~" + std::to_string(module.nodes.size());
        Node* const variable = New(Form::Var, {}, unique);
        variable->type = type;
        inlined.push_back(variable);
        // From here on Variable finds the new name, so callers read the initial value first if it
        // is to mean what stands around.
        renamed.emplace_back(name, unique);
        return New(Form::Name, {}, unique);
    }
    void TakeInline(Node* block) {
        // Emptied afterwards, as a variable must not be declared in two blocks.
        block->kids.insert(block->kids.end(), inlined.begin(), inlined.end());
        inlined.clear();
    }
    Node* Variable() {  // or any other name
        Node* const node = New(Form::Name, {}, Name());
        // Searched from the newest, so an inner variable hides an outer one of the same name. A
        // name without an entry stays as written.
        for (size_t i = renamed.size(); i--;)
            if (renamed[i].first == node->text) {
                node->text = renamed[i].second;
                break;
            }
        return node;
    }
    // Forgets the names that were added during its life, also when an error ends the parsing. The
    // variables themselves stay in inlined.
    struct Scope {
        explicit Scope(PascalParser& parser) : parser(parser), size(parser.renamed.size()) {}
        ~Scope() { parser.renamed.resize(size); }
        PascalParser& parser;
        const size_t size;
    };
    Node* InlineVariables() {
        Node* const block = New(Form::Block);
        std::vector<std::string> names;
        do names.push_back(Name());
        while (Accept(","));
        Node* const type = Accept(":") ? Type() : nullptr;
        // Read before the names are added, so "var i := i + 1" takes the i from around.
        Node* const value = Accept(":=") ? Expression() : nullptr;
        if (!type && !value) Fail("'" + names[0] + "' needs a type");
        for (const std::string& name : names) {
            // Without a type the variable takes that of the value, whose node then hangs in the
            // type as well as in the assignment.
            Node* const target = Inline(type ? type : New(Form::ValueType, {value}), name);
            if (value) block->kids.push_back(New(Form::Evaluate, {New(Form::Assign, {target, value}, "=")}));
        }
        return block;
    }

    // Stops in front of the word that ends the block and leaves it to the caller, which may need
    // to know which one it was. Names declared inside are forgotten at the end.
    Node* Statements(std::initializer_list<std::string_view> ends) {
        const Scope scope(*this);
        Node* const block = New(Form::Block);
        for (;;) {
            for (const std::string_view end : ends)
                if (Is(end)) return block;
            if (Accept(";")) continue;
            if (now->kind == TokenKind::End)
                Fail("'" + std::string(*ends.begin()) + "' is missing at the end of the script");
            // A label is a name or a number with a colon behind it; ":=" is a sign of its own and
            // doesn't match.
            if ((now->kind == TokenKind::Name || now->kind == TokenKind::Int) && now[1].text == ":") {
                block->kids.push_back(New(Form::Label, {}, now->text));
                now += 2;
                continue;
            }
            block->kids.push_back(Statement());
            // The last statement needs no semicolon before the closing word.
            bool ended = Is(";");
            for (const std::string_view end : ends) ended |= Is(end);
            // A closing word that belongs to another block shows that this one was never closed,
            // which makes a clearer message than a missing semicolon.
            for (const char* const other : {"end", "until", "except", "finally"})
                if (!ended && Is(other)) Fail("'" + std::string(*ends.begin()) + "' is missing before " + Found());
            if (!ended) Expect(";");
        }
    }

    Node* Statement() {
        const Deeper deeper(*this);
        if (Accept("begin")) {
            Node* const block = Statements({"end"});
            Next();
            return block;
        }
        // Made before the parts are read; Put later turns it into what the statement proves to be.
        // An empty statement stays Nothing.
        Node* const start = New(Form::Nothing);
        if (Is(";") || Is("end") || Is("else") || Is("until")) return start;
        if (Accept("if")) {
            Node* const condition = Expression();
            Expect("then");
            Node* const yes = Statement();
            // Values in braces are evaluated from left to right, so "else" is looked for after the
            // statement. It therefore belongs to the nearest "if".
            return Put(start, Form::If, {condition, yes, Accept("else") ? Statement() : nullptr});
        }
        if (Accept("while")) {
            Node* const condition = Expression();
            Expect("do");
            return Put(start, Form::While, {condition, Statement()});
        }
        if (Accept("repeat")) {
            Node* const body = Statements({"until"});
            Next();
            return Put(start, Form::Repeat, {body, Expression()});
        }
        if (Accept("var")) return InlineVariables();
        if (Accept("for")) {
            const Scope scope(*this);
            // Empty when the loop uses a variable that exists already.
            const std::string made = Accept("var") ? Name() : "";
            Node* variable = made.empty() ? Variable() : nullptr;
            Node* type = !made.empty() && Accept(":") ? Type() : nullptr;
            if (Accept("in")) {
                Node* const list = Expression();
                if (!type) type = New(Form::ValueType, {list});
                // The flag says that the type of the list's items is meant, not that of the list.
                // A type that was written out doesn't get it.
                type->flag |= type->form == Form::ValueType;
                // Declared after the list has been read, so the same name in the list means the
                // variable around.
                if (!variable) variable = Inline(type, made);
                Expect("do");
                return Put(start, Form::Each, {variable, list, Statement()});
            }
            Expect(":=");
            Node* const from = Expression();
            if (!variable) variable = Inline(type ? type : New(Form::ValueType, {from}), made);
            start->flag = Accept("downto");
            if (!start->flag) Expect("to");
            Node* const to = Expression();
            Expect("do");
            // The fourth kid stays empty for Pascal; flag tells whether the loop counts down.
            return Put(start, Form::Count, {variable, from, to, nullptr, Statement()});
        }
        if (Accept("case")) {
            Put(start, Form::Select, {Expression()});
            Expect("of");
            while (!Accept("end")) {
                if (Accept("else")) {
                    // This branch has its body as the only kid, which sets it apart from those
                    // with values.
                    start->kids.push_back(New(Form::Case, {Statements({"end"})}));
                    continue;
                }
                Node* const branch = New(Form::Case);
                do branch->kids.push_back(Range());
                while (Accept(","));
                Expect(":");
                // The body goes in front of the values it belongs to, so it is the first kid in
                // each branch.
                branch->kids.insert(branch->kids.begin(), Statement());
                start->kids.push_back(branch);
                if (!Is("else") && !Is("end")) Expect(";");
            }
            return start;
        }
        if (Accept("try")) return Try(start);
        // A lone "raise" has null instead of a value.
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
        Node* const target = Expression();
        if (Accept(":=")) return Put(start, Form::Evaluate, {New(Form::Assign, {target, Expression()}, "=")});
        // "x = 5;" is read as a comparison and would have no effect, so it is refused with a hint.
        if (target->form == Form::Binary)
            Fail(target->text == "==" ? "'=' compares: to change something, write ':='"
                                      : "This calculates, but does nothing");
        return Put(start, Form::Evaluate, {target});
    }

    // Kids: the object, and what is done with it; the text names the object. "with a, b do" is one in the other.
    Node* With() {
        const Deeper deeper(*this);
        // The brackets and the space keep this name apart from those a script can write, and the
        // count of nodes makes it unique.
        Node* const with = New(Form::With, {}, "(with " + std::to_string(module.nodes.size()) + ")");
        Node* const object = Expression();
        if (!Is(",")) Expect("do");
        // For "with a, b do" the second object and the statement become a With of their own inside
        // this one.
        with->kids = {object, Accept(",") ? With() : Statement()};
        return with;
    }

    // Kids: body, finally block, handlers (On: text = class, kids = name, body).
    Node* Try(Node* start) {
        // Both words can end the body, and the next test finds out which one did.
        Node* const body = Statements({"except", "finally"});
        if (Accept("finally")) {
            Node* const last = Statements({"end"});
            Next();
            return Put(start, Form::Try, {body, last});
        }
        Next();
        Put(start, Form::Try, {body, nullptr});
        // Without "on" the whole part is one handler with neither a class nor a name.
        if (!Is("on")) {
            start->kids.push_back(New(Form::On, {nullptr, Statements({"end"})}));
            Next();
            return start;
        }
        while (!Accept("end")) {
            if (Accept(";")) continue;
            if (Accept("else")) {
                // Statements stops before "end", which the loop's condition then takes.
                start->kids.push_back(New(Form::On, {nullptr, Statements({"end"})}));
                continue;
            }
            Expect("on");
            // In "on E: EError do" the first name is the variable; in "on EError do" it turns out
            // to be the class, and the node is given up.
            Node* name = New(Form::Name, {}, Name());
            std::string type = name->text;
            if (Accept(":"))
                type = Name();
            else
                name = nullptr;
            Expect("do");
            const Scope scope(*this);
            // Maps the name to itself, which hides a variable declared among the statements
            // around. Otherwise E in the handler could still become something like "E~12".
            if (name) renamed.emplace_back(name->text, name->text);
            start->kids.push_back(New(Form::On, {name, Statement()}, type));
        }
        return start;
    }

    // While this is set, Function stops after the directives and looks for no body.
    bool inInterface = false;
    // Variables from among the statements that no block has taken yet.
    std::vector<Node*> inlined;
    // Pairs of the written name and the unique one; later entries win.
    std::vector<std::pair<std::string, std::string>> renamed;

    // Replaces form and kids but keeps the node's text and flag, which some statements set
    // beforehand.
    static Node* Put(Node* node, Form form, std::vector<Node*> kids) {
        node->form = form;
        node->kids = std::move(kids);
        return node;
    }

    // Comparisons bind loosest, as usual in Pascal: "a = 1 and b = 2" is read as "(a = 1 and b) =
    // 2", so conditions need brackets. Equality gets the text "==", since "=" is used for
    // assignments.
    Node* Expression() {
        const Deeper deeper(*this);
        Node* left = Sum();
        while (Is("is") || Is("=") || Is("<>") || Is("<") || Is(">") || Is("<=") || Is(">=") || Is("in")) {
            const std::string sign = now->text;
            Next();
            left = New(Form::Binary, {left, Sum()}, sign == "=" ? "==" : sign == "<>" ? "!=" : sign);
        }
        return left;
    }
    // Builds to the left, so "10 - 3 - 2" is (10 - 3) - 2. The sign has to be copied before Next
    // moves on.
    Node* Sum() {
        Node* left = Product();
        while (Is("+") || Is("-") || Is("or") || Is("xor")) {
            const std::string sign = now->text;
            Next();
            left = New(Form::Binary, {left, Product()}, sign);
        }
        return left;
    }
    // "and" binds as tightly as "*" here, and "or" as "+".
    Node* Product() {
        Node* left = Factor();
        while (Is("*") || Is("/") || Is("div") || Is("mod") || Is("and") || Is("shl") || Is("shr") || Is("as")) {
            const std::string sign = now->text;
            Next();
            left = New(Form::Binary, {left, Factor()}, sign);
        }
        return left;
    }
    // Reads up to and including the end sign, so an empty list works as well.
    std::vector<Node*> Values(std::string_view end) {
        std::vector<Node*> values;
        while (!Accept(end)) {
            values.push_back(Expression());
            if (Accept(":")) {  // the width, as "Str" takes it
                // "x:8:2" becomes a call of "(wide)" with x, 8 and 2, a name that no script can
                // write itself.
                values.back() = New(Form::Call, {New(Form::Name, {}, "(wide)"), values.back(), Sum()});
                if (Accept(":")) values.back()->kids.push_back(Sum());
            }
            if (!Is(end)) Expect(",");
        }
        return values;
    }
    // Reads a value and whatever is attached to it. A sign in front takes another Factor, so "-a *
    // b" is (-a) * b and "-a.b" negates the member.
    Node* Factor() {
        const Deeper deeper(*this);
        for (const char* const sign : {"-", "+", "not", "@"})
            if (Accept(sign)) return New(Form::Unary, {Factor()}, sign);
        // Null when no literal stands here.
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
            } else if (Accept("inherited")) {
                node = New(Form::Inherited);
                // "inherited" without a name gets the flag. The closing words count as names for
                // the scanner and have to be excluded one by one.
                node->flag = now->kind != TokenKind::Name || Is("end") || Is("else") || Is("until");
                if (!node->flag) node->text = Name();
                if (!node->flag && Accept("(")) node->kids = Values(")");
            } else {
                // Without this check the word would be taken for a variable, and the mistake would
                // show up later in a less clear place.
                for (const char* const word : {"then", "do", "of", "to", "end", "begin", "else", "until"})
                    if (Is(word)) Fail("A value is expected before " + Found());
                node = Variable();
            }
        }
        // Each suffix wraps what came before, so "a.b[1](2)" is a call of an item of a member.
        for (;;) {
            if (Accept("^")) {
                node = New(Form::Target, {node});
            } else if (Accept(".")) {
                node = New(Form::Member, {node}, Name());
            } else if (Accept("[")) {
                // "a[1, 2]" becomes the same as "a[1][2]", which fits the nested arrays that Type
                // builds.
                do node = New(Form::Index, {node, Expression()});
                while (Accept(","));
                Expect("]");
            } else if (Accept("(")) {
                node = New(Form::Call, {node});
                // The first kid is what is called, and the arguments follow.
                for (Node* const value : Values(")")) node->kids.push_back(value);
            } else {
                return node;
            }
        }
    }
};

}  // namespace

// The depth is checked once the tree is complete. The loops for suffixes and signs can nest nodes
// deeply without any recursion in the parser.
void ParsePascal(Module& module, std::string_view source) {
    PascalParser parser(module, source);
    parser.Run();
    CheckDepth(module);
}

// A semicolon at the end is optional, and what comes after the header isn't looked at.
void ParseHeader(Module& module, std::string_view header) {
    PascalParser parser(module, header);
    parser.Header();
}

}  // namespace script
