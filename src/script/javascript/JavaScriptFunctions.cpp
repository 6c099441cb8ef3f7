// Functions, classes and patterns.
#include "script/javascript/JavaScriptParser.h"

namespace script {

// Kids are the parameters and, at the end, the body; Class relies on this order when it takes
// kids.back(). The caller has read the name, so this starts at "(".
Node* JavaScriptParser::Function(std::string name, FunctionKind kind, bool generator) {
    Node* const function = New(Form::Function, {}, std::move(name));
    function->number = kind;
    function->flag = generator;
    // Set before the parameters, so that their defaults are read with the setting of this function
    // too.
    const bool around = std::exchange(inGenerator, generator);
    std::vector<Node*> first;
    Expect("(");
    Parameters(function, first);
    Node* const body = Block();
    // The steps for the parameters run before the script's own statements and in the order of the
    // parameters: in "f(a = 1, b = a)" a has its default when b needs it.
    body->kids.insert(body->kids.begin(), first.begin(), first.end());
    function->kids.push_back(body);
    inGenerator = around;
    return function;
}

// First: what the function must do at its beginning.
void JavaScriptParser::Parameters(Node* function, std::vector<Node*>& first) {
    while (!Accept(")")) {
        const bool rest = Accept("...");
        // A pattern like "{x, y}" is read as if it were a literal and taken apart later by
        // Declaration. The parameter then gets a name like "(1)", which no script can write.
        Node* const pattern = now->kind == TokenKind::Name ? nullptr : Primary();
        Node* const parameter = New(Form::Param, {}, pattern ? Temporary() : Name());
        if (rest) parameter->entry = "...";
        function->kids.push_back(parameter);
        if (Accept("=")) {
            Node* const value = Assignment();
            // Other languages that call it may leave it out as well.
            parameter->kids = {New(Form::Undefined)};
            // "f(a = 2)" puts a = (a ?= 2) at the beginning of the body.
            Node* const given = New(Form::Binary, {NameOf(parameter->text), value}, "?=");
            first.push_back(New(Form::Evaluate, {New(Form::Assign, {NameOf(parameter->text), given}, "=")}));
        }
        // Must stand behind the default: "f([a] = [1])" first settles (1), then takes a from it.
        if (pattern) first.push_back(Declaration(pattern, NameOf(parameter->text), {true, false, false}));
        Separate(")");
    }
}

// "a => a + 1", "(a, b) => { ... }": null when there is none.
Node* JavaScriptParser::Arrow() {
    // Looks ahead with a pointer of its own. now doesn't move until "=>" is found, so after null
    // the caller can read the same tokens as something else.
    const Token* end = now;
    if (now->kind == TokenKind::Name) {
        end++;
    } else if (Is("(")) {
        // Finds the bracket that belongs to the first: in "(a = (1)) => a" open goes 1, 2, 1, 0,
        // and end is then at "=>".
        int open = 0;
        do {
            if (end->kind == TokenKind::End) return nullptr;
            if (end->kind == TokenKind::Sign) open += end->text == "(" ? 1 : end->text == ")" ? -1 : 0;
            end++;
        } while (open > 0);
    }
    if (end == now || end->kind != TokenKind::Sign || end->text != "=>") return nullptr;
    Node* const function = New(Form::Function);
    function->number = ArrowFunction;
    std::vector<Node*> first;
    if (Accept("("))
        Parameters(function, first);
    else
        function->kids.push_back(New(Form::Param, {}, Name()));
    Expect("=>");
    // Unlike in Function, the parameters were read with the setting of the code around; false
    // holds for the body alone.
    const bool around = std::exchange(inGenerator, false);
    // "a => a + 1" gets the shape of a written body, a block with a return. A "{" begins a block,
    // so an object as the result needs brackets: "() => ({})".
    Node* const body = Is("{") ? Block() : New(Form::Block, {New(Form::Return, {Assignment()})});
    body->kids.insert(body->kids.begin(), first.begin(), first.end());
    function->kids.push_back(body);
    inGenerator = around;
    return function;
}

// ---- Classes

struct ClassParts {
    Node* constructor = nullptr;
    Node* const made;  // the class
    // The statements that set the fields of a new object, in the order of the class. Static fields
    // aren't among them.
    std::vector<Node*> fields;
};

// Kids: the class that it extends or none, the variable that has it while it is made or none, the constructor, and
// members like those of objects. The flag of a name: static. Its number may also be 'i': a function to be called at
// once.
Node* JavaScriptParser::Class(bool declared) {
    const Deeper deeper(*this);
    Node* const made = New(Form::ClassOf);
    // Without this check "class extends A" would take "extends" for its name.
    if (now->kind == TokenKind::Name && !Is("extends")) made->text = Name();
    if (declared && made->text.empty()) Fail("The class needs a name");
    Node* variable = made->text.empty() ? nullptr : NameOf(made->text);
    // In "x = class A {}" the name is declared as a part of the class. A class that is a statement
    // gets its variable at the end instead.
    if (variable && !declared) {
        variable->form = Form::Var;
        variable->number = true;
        variable->kids = {nullptr};
    }
    ClassScope scope;
    Node* parent = nullptr;
    if (Accept("extends")) {
        // The class above is calculated once and kept: "extends make()" gives (1) = make().
        scope.parent = Temporary();
        parent = New(Form::Assign, {NameOf(scope.parent), Postfix()}, "=");
    }
    // Only now, behind the expression after "extends": a private name used in that belongs to the
    // class around this one.
    classes.push_back(scope);
    // Three fixed places, behind which Member adds pairs of key and value. The constructor may
    // come anywhere in the class, so its place is filled at the end.
    made->kids = {parent, variable, nullptr};
    ClassParts parts{nullptr, made, {}};
    Expect("{");
    while (!Accept("}"))
        if (!Accept(";")) Member(parts);
    if (!parts.constructor) {
        parts.constructor = New(Form::Function);
        parts.constructor->number = ClassFunction;
        Node* const body = New(Form::Block);
        if (parent) {
            // Passes on whatever it gets, like constructor(...all) { super(...all); }.
            Node* const all = New(Form::Param, {}, "(all)");
            all->entry = "...";
            parts.constructor->kids = {all};
            Node* const call =
                New(Form::CallFor, {NameOf(scope.parent), NameOf("this"), New(Form::Spread, {NameOf("(all)")})});
            call->flag = true;
            classes.back().superCalls.push_back(call);
            body->kids.push_back(New(Form::Evaluate, {call}));
        }
        parts.constructor->kids.push_back(body);
    }
    parts.constructor->entry = made->text;
    made->kids[2] = parts.constructor;
    Node* const body = parts.constructor->kids.back();
    if (!parts.fields.empty()) {  // a method that no script can name sets them
        const std::string name = "\1" + Temporary();
        Node* const function = New(Form::Function, {New(Form::Block, parts.fields)});
        function->number = MethodFunction;
        made->kids.insert(made->kids.begin() + 3, {New(Form::Text, {}, name), function});
        const auto call = [&] { return New(Form::Call, {MemberOf(NameOf("this"), name)}); };
        // Without a class above, the fields are set first, even before the defaults of parameters
        // that Function has put into the body.
        if (!parent) body->kids.insert(body->kids.begin(), New(Form::Evaluate, {call()}));
        for (Node* const super : classes.back().superCalls) {
            // With a class above, the fields follow the call of its constructor. Others point to
            // that node, so it stays in place and becomes "copy, call", where the copy does the
            // old work. The list in braces is evaluated from left to right, so back() is still the
            // copy when call() adds nodes.
            module.nodes.push_back(*super);
            *super = {Form::Binary, super->line, ",", {&module.nodes.back(), call()}};
        }
    }
    if (parent)
        body->kids.push_back(New(Form::Return, {NameOf("this")}));  // a standard class may have made another one
    const ClassScope done = std::move(classes.back());
    classes.pop_back();
    // Classes now holds just those around this one. A name that isn't declared here may belong to
    // one of them, so its use is handed outwards until a class knows it or none is left.
    for (Node* const use : done.privateUses) {
        // With temporaries at 4, "#x" becomes "\1x~4". The increase below gives the next class
        // another number, so equal names in two classes stay apart.
        if (done.privates.contains(use->text))
            use->text = "\1" + use->text.substr(1) + "~" + std::to_string(temporaries);
        else if (classes.empty())
            throw Error("'" + use->text + "' is no private member of this class", use->line);
        else
            classes.back().privateUses.push_back(use);
    }
    temporaries++;
    if (!declared) return made;
    Node* const declaration = New(Form::Var, {made}, made->text);
    declaration->number = true;
    return declaration;
}

// The constructor and the fields of objects go to parts, since Class has more to do with them. The
// rest goes to the kids of the class at once, in the written order.
void JavaScriptParser::Member(ClassParts& parts) {
    // "static" and "async" are special only in front of something that can begin a member. In
    // "static = 1" or "static() {}" the word is the name.
    const auto named = [&](const Token& token) {
        return token.kind != TokenKind::End &&
               (token.kind != TokenKind::Sign || token.text == "[" || token.text == "{" || token.text == "*");
    };
    const bool isStatic = Is("static") && named(now[1]);
    if (isStatic) Next();
    classes.back().isStatic = isStatic;
    const auto add = [&](Node* key, Node* value, int64_t kind) {
        key->number = kind;
        key->flag = isStatic;
        if (key->form == Form::Text) value->owner = key->text;
        parts.made->kids.insert(parts.made->kids.end(), {key, value});
    };
    const auto atOnce = [&](Node* body) {
        Node* const function = New(Form::Function, {New(Form::Block, {body})});
        function->number = MethodFunction;
        add(New(Form::Text), function, 'i');
    };
    if (isStatic && Is("{")) return atOnce(Block());
    if (Is("async") && named(now[1])) Fail("'async' is not supported");
    for (const char* const word : {"var", "let", "const", "function"})
        if (Is(word) && now[1].kind == TokenKind::Name) Fail("Members of a class have no '" + now->text + "'");
    const bool generator = Accept("*");
    const char accessor = Accessor();
    const bool isPrivate = now->text.starts_with('#');
    // Uses are compared with these names when the class ends, so a method may use a "#x" that is
    // declared below it.
    if (isPrivate && now->kind == TokenKind::Name) classes.back().privates.insert(now->text);
    Node* const key = Key();
    if (Is("(")) {
        const bool constructor = !isStatic && key->form == Form::Text && key->text == "constructor";
        Node* const function = Function("", constructor ? ClassFunction : MethodFunction, generator);
        if (!constructor) return add(key, function, accessor);
        if (parts.constructor) Fail("The class has a constructor already");
        parts.constructor = function;
        return;
    }
    Node* const value = Accept("=") ? Assignment() : New(Form::Undefined);
    EndStatement();
    Node* const self = NameOf("this");
    Node* const place = key->form == Form::Text ? MemberOf(self, key->text) : New(Form::Index, {self, key});
    // place is a new node with the text "#x", so it has to be renamed like the others.
    if (isPrivate) classes.back().privateUses.push_back(place);
    Node* const set = New(Form::Evaluate, {New(Form::Assign, {place, value}, "=")});
    if (isStatic) return atOnce(set);
    parts.fields.push_back(set);
}

// "#name": gets another name when its class is complete, so that classes don't see those of each other.
Node* JavaScriptParser::Private() {
    if (classes.empty()) Fail("'" + now->text + "' is only known inside its class");
    Node* const name = New(Form::Text, {}, Name());
    classes.back().privateUses.push_back(name);
    return name;
}

// ---- Patterns

// "[a, b] = c" as a value. Only now it's sure that none of these are parts of others, where "=" gives defaults.
void JavaScriptParser::AssignPatterns() {
    // Goes backwards, so that an outer assignment is met before those inside its pattern. In "[[a]
    // = [1]] = c" Take sets the inner one to Nothing, as it's a default, and the loop then passes
    // over it. Nodes added meanwhile lie behind i and aren't visited.
    for (size_t i = module.nodes.size(); i--;) {
        Node& node = module.nodes[i];
        if (node.form != Form::Assign || (node.kids[0]->form != Form::ArrayOf && node.kids[0]->form != Form::ObjectOf))
            continue;
        const size_t before = module.nodes.size();
        const std::string name = Temporary();
        // "[a, b] = c" becomes (1) = c, (2) = list of (1), a = (2)[0], b = (2)[1], (1). The last
        // one makes the right side the value of the whole.
        Node* all = New(Form::Assign, {NameOf(name), node.kids[1]}, "=");
        std::vector<Node*> steps;
        Take(node.kids[0], NameOf(name), {false, false, false}, steps);
        // Without variables to declare, Take gives nothing but Evaluate steps, whose first kid is
        // the expression.
        for (Node* const step : steps) all = New(Form::Binary, {all, step->kids[0]}, ",");
        for (size_t made = before; made < module.nodes.size(); made++) module.nodes[made].line = node.line;
        node = {Form::Binary, node.line, ",", {all, NameOf(name)}};
    }
}

void JavaScriptParser::Take(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps) {
    const Deeper deeper(*this);
    // The value is null for "let a;", where the pattern is a plain name.
    if (value && value->form == Form::Function && pattern->form == Form::Name) value->owner = pattern->text;
    switch (pattern->form) {
        case Form::Assign:  // a default
            if (pattern->text != "=") throw Error("This is no pattern", pattern->line);
            pattern->form = Form::Nothing;
            // "[a = 1]" takes (2)[0] ?= 1 instead of (2)[0].
            return Take(pattern->kids[0], New(Form::Binary, {value, pattern->kids[1]}, "?="), how, steps);
        case Form::ArrayOf:
            return TakeList(pattern, value, how, steps);
        case Form::ObjectOf:
            return TakeObject(pattern, value, how, steps);
        case Form::Name:
            if (!how.variables) break;
            pattern->form = Form::Var;
            pattern->flag = how.constant;
            pattern->number = how.inBlock;
            pattern->kids = {value};
            return steps.push_back(pattern);
        case Form::Member:
        case Form::Index:
            // "[a.b, c[0]] = d" is fine, but a declaration can only make names, so there this ends
            // in the error below.
            if (!how.variables) break;
            [[fallthrough]];
        default:
            throw Error("A name is expected in this pattern", pattern->line);
    }
    steps.push_back(New(Form::Evaluate, {New(Form::Assign, {pattern, value}, "=")}));
}

void JavaScriptParser::TakeList(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps) {
    const std::string name = Temporary();
    Node* const list = New(Form::Unary, {value}, "(list)");
    // Counts the places, holes included: 3 for "[a, , b]". With a rest at the end it becomes -1.
    list->number = int64_t(pattern->kids.size());
    if (!pattern->kids.empty() && pattern->kids.back() && pattern->kids.back()->form == Form::Spread) list->number = -1;
    steps.push_back(New(Form::Evaluate, {New(Form::Assign, {NameOf(name), list}, "=")}));
    for (size_t i = 0; i < pattern->kids.size(); i++) {
        Node* const target = pattern->kids[i];
        if (!target) continue;
        Node* const position = New(Form::Real);
        position->real = double(i);
        if (target->form == Form::Spread)
            Take(target->kids[0], New(Form::Call, {MemberOf(NameOf(name), "slice"), position}), how, steps);
        else
            Take(target, New(Form::Index, {NameOf(name), position}), how, steps);
    }
}

void JavaScriptParser::TakeObject(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps) {
    std::string name = value->text;
    // What has a name needs no other one: const {sin, cos} = Math.
    if (value->form != Form::Name || !how.variables) {
        name = Temporary();
        steps.push_back(New(Form::Evaluate, {New(Form::Assign, {NameOf(name), value}, "=")}));
    }
    for (size_t i = 0; i + 1 < pattern->kids.size(); i += 2) {
        Node *const key = pattern->kids[i], *const target = pattern->kids[i + 1];
        if (key) {
            const bool plain = key->form == Form::Text;
            Take(target, plain ? MemberOf(NameOf(name), key->text) : New(Form::Index, {NameOf(name), key}), how, steps);
            continue;
        }
        // "{a, ...b} = c" copies c, deletes a from the copy and gives the copy to b, so c keeps
        // its members.
        const std::string rest = Temporary();  // all but those before
        Node* const copy = New(Form::ObjectOf, {nullptr, NameOf(name)});
        steps.push_back(New(Form::Evaluate, {New(Form::Assign, {NameOf(rest), copy}, "=")}));
        for (size_t taken = 0; taken < i; taken += 2) {
            const Node* const old = pattern->kids[taken];
            if (old->form != Form::Text) Fail("'...' can't follow a calculated name");
            steps.push_back(New(Form::Evaluate, {New(Form::Unary, {MemberOf(NameOf(rest), old->text)}, "delete")}));
        }
        Take(target, NameOf(rest), how, steps);
    }
}

}  // namespace script
