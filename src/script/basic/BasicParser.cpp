// Declarations: types, classes, routines and variables.
#include "script/basic/BasicParser.h"

#include <algorithm>

namespace script {

// Reads the whole source first and settles it afterwards. Statements, routines and plain variables
// go to the root in the order written; constants and types are collected apart, so that they can
// be used above the place where they are declared.
void BasicParser::Run() {
    Node* const root = module.root = New(Form::Block);
    for (;;) {
        SkipLines();
        if (now->kind == TokenKind::End) break;
        if (Accept("imports") || Accept("uses")) {
            do {
                // Only the first part of a dotted name counts: "Imports System.IO" is read as
                // "system" and then dropped, while the loop below skips the rest.
                Node* const unit = New(Form::Uses, {}, Name());
                if (unit->text != "system" && unit->text != "microsoft") root->kids.push_back(unit);
                while (Accept(".")) Name();
            } while (Accept(","));
        } else if ((Is("module") || Is("namespace")) && now[1].kind == TokenKind::Name) {
            // A module or namespace leaves no node of its own. Its first line and its "End" line
            // are passed over, and what stands between them belongs to the script itself.
            now += 2;
        } else if (Accept2("end", "module") || Accept2("end", "namespace")) {
        } else if (!Declaration(root)) {
            Statement(root);
        }
        EndLine();
    }
    // A script that only declares begins with its "Main".
    const auto main = std::find_if(routines.begin(), routines.end(),
                                   [](const Node* one) { return one->text == "main" && one->kids.size() < 3; });
    // Constants aren't in the root yet at this point, so a script of constants, variables and
    // routines still counts as one that only declares. A single statement outside the routines is
    // enough to keep "Main" from being called.
    const bool acts = std::any_of(root->kids.begin(), root->kids.end(), [](const Node* node) {
        return node->form != Form::Function && node->form != Form::Var && node->form != Form::Uses;
    });
    if (main != routines.end() && !acts && !module.unit) {
        Node* const call = New(Form::Call, {Named("main")});
        // A routine's kids are its parameters and then its body, so two kids mean one parameter,
        // which gets an empty array.
        if ((*main)->kids.size() == 2) call->kids.push_back(New(Form::ArrayOf));  // Main(args)
        root->kids.push_back(New(Form::Evaluate, {call}));
    }
    FinishLines();
    PutTypesInOrder();
    if (knowsErr) {
        Node* const err = New(Form::Var, {Named("(err)")}, "err");
        constants.push_back(err);
    }
    // The constants go in front of everything else, so they have their values before the first
    // statement runs. This has to come before the checks below, which go through the root's kids.
    root->kids.insert(root->kids.begin(), constants.begin(), constants.end());
    CheckDepth(module);
    SettleOverloads(root->kids);
    SettleTypes();
    SettleArrays();
    SettleParameters();
}

// Takes both words or neither, so an "End" that belongs to something else stays for its own
// reader. Looking at now[1] is possible because the first word has matched, which means that this
// isn't the closing End token.
bool BasicParser::Accept2(std::string_view first, std::string_view second) {
    if (!Is(first) || now[1].kind != TokenKind::Name || now[1].text != second) return false;
    now += 2;
    return true;
}

// ---- Declarations

BasicParser::Modifiers BasicParser::ReadModifiers() {
    // Words with the flag 0 are accepted without changing the flags, but they still make the line
    // a declaration.
    static constexpr struct {
        std::string_view word;
        int64_t flag;
    } known[] = {{"public", 0},
                 {"private", Private},
                 {"protected", Protected},
                 {"friend", 0},
                 {"shared", Shared},
                 {"static", Shared},
                 {"overridable", Virtual},
                 {"overrides", Override},
                 {"mustoverride", Virtual | Abstract},
                 {"notoverridable", 0},
                 {"overloads", 0},
                 {"shadows", 0},
                 {"mustinherit", 0},
                 {"notinheritable", 0},
                 {"partial", 0},
                 {"readonly", 0},
                 {"writeonly", 0},
                 {"default", 0}};
    Modifiers modifiers;
    for (;;) {
        const auto* const found =
            std::find_if(std::begin(known), std::end(known), [&](const auto& entry) { return Is(entry.word); });
        // A modifier needs a name behind it. In "default = 3" the word is a variable, and the line
        // is left to be read as a statement.
        if (found == std::end(known) || now[1].kind != TokenKind::Name) return modifiers;
        modifiers.any = true;
        modifiers.isDefault |= Is("default");
        modifiers.isStatic |= Is("static");
        modifiers.flags |= found->flag;
        Next();
    }
}

// Whatever isn't done but known. False: this is a statement.
bool BasicParser::Declaration(Node* block) {
    // Remembered because modifiers are taken before it is clear what follows; if this is a
    // statement after all, reading goes back to here.
    const Token* const start = now;
    const Modifiers modifiers = ReadModifiers();
    // Words such as "type" or "class" begin a declaration only if a name follows, so "type = 1"
    // remains an assignment.
    const bool named = now[1].kind == TokenKind::Name;
    if (Is("option") && named) return Options(), true;
    if (Is("declare") && named) return Next(), block->kids.push_back(Routine(modifiers)), true;
    if ((Is("sub") || Is("function")) && named) return block->kids.push_back(Routine(modifiers)), true;
    if (Is("class") && named) return Class(), true;
    if ((Is("type") || Is("structure")) && named) return Record(), true;
    if (Is("enum") && named) return Enumeration(), true;
    if (Is("interface") && named) return Interface(), true;
    if (Is("delegate") && named) return Delegate(), true;
    if (Accept("const")) return Constants(nullptr), true;
    // Without a modifier only the forms above are declarations, so a plain "Dim" is left to
    // Statement. So is "Static", and going back lets Statement see that word again.
    if (!modifiers.any || modifiers.isStatic) {
        now = start;
        return false;
    }
    Accept("dim");
    Accept("withevents");
    Variables(block, false);
    return true;
}

void BasicParser::Options() {
    Next();
    const std::string option = Name();
    if (option == "base") {
        if (now->kind != TokenKind::Int || now->number < 0 || now->number > 1) Fail("'Option Base' is 0 or 1");
        base = now->number;
        Next();
        return;
    }
    // "Option Explicit" alone means on. Options with other names are read in the same way and have
    // no effect.
    const bool off = Accept("off");
    if (!off) Accept("on");
    if (option == "explicit")
        module.declared = !off;
    else if (option == "compare")
        module.anyCase = Name() == "text";
}

// Takes the type from the last character of the name as written: "total#" is a double and "name$"
// a string. Null means that the name says nothing about its type. The blank stands in for an empty
// name, which has no last character.
Node* BasicParser::TypeName(std::string written) {
    const char last = written.empty() ? ' ' : written.back();
    const char* const name = last == '$'                  ? "string"
                             : last == '%' || last == '&' ? "integer"
                             : last == '#' || last == '!' ? "double"
                                                          : nullptr;
    return name ? New(Form::NamedType, {}, name) : nullptr;
}

// Several dimensions become arrays within arrays: two dimensions of integer give an array of
// arrays of integer. Without an element the type is variant, and with 0 dimensions the element is
// returned unchanged.
Node* BasicParser::ArrayOf(Node* element, size_t dimensions) {
    if (!element) element = New(Form::NamedType, {}, "variant");
    while (dimensions--) element = New(Form::ArrayType, {element});
    return element;
}

// "Integer", "String * 20", "Double()", "A.B"
Node* BasicParser::Type() {
    Accept("new");
    // Each part replaces the one before, so "A.B" ends up as "B" before ClassName looks at it.
    Node* type = New(Form::NamedType, {}, Name());
    while (Accept(".")) type->text = Name();
    type->text = ClassName(type->text);
    // The length in "String * 20" is read to get past it, but it isn't kept in the type.
    if (Accept("*")) Value();
    while (Is("(")) {
        Next();
        // There is one dimension more than there are commas: "(,)" has two. Further brackets, as
        // in "Double()()", wrap the type again.
        size_t dimensions = 1;
        while (Accept(",")) dimensions++;
        type = ArrayOf(type, dimensions);
        Expect(")");
    }
    return type;
}

void BasicParser::Constants(Node* block, const std::string& owner) {
    do {
        Node* const constant = New(Form::Const, {}, Name());
        // now[-1] is the name just read, so this has to come before another token is accepted.
        constant->type = TypeName(now[-1].written);
        if (Accept("as")) constant->type = Type();
        Expect("=");
        constant->kids = {Expression()};
        const Form form = constant->kids[0]->form;
        // Literals are remembered so that Parameters can put them in place of the constant's name.
        // This happens under the bare name, before the owner is added. A negative number is a
        // Unary here and isn't remembered.
        if (form == Form::Int || form == Form::Real || form == Form::Text) values[constant->text] = constant->kids[0];
        if (!owner.empty()) constant->text = owner + "." + constant->text;
        (block ? block->kids : constants).push_back(constant);
    } while (Accept(","));
}

// Its names are known alone and behind that of the enumeration.
void BasicParser::Enumeration() {
    Next();
    Node* const type = New(Form::TypeName, {}, Name());
    type->type = New(Form::NamedType, {}, "integer");
    types.push_back(type);
    if (Accept("as")) Type();
    Node* before = nullptr;
    for (;;) {
        SkipLines();
        if (Accept2("end", "enum")) return;
        const std::string name = Name();
        // A name without a value follows the one before: A, B = 5, C gives 0, 5, 6. If the value
        // before isn't a plain number, the node for "before + 1" is built and worked out later.
        Node* value = Accept("=")                 ? Expression()
                      : !before                   ? Number(0)
                      : before->form == Form::Int ? Number(before->number + 1)
                                                  : New(Form::Binary, {before, Number(1)}, "+");
        // Makes a plain number of "-1", so that the next name can be counted from it and becomes
        // 0.
        if (value->form == Form::Unary && value->text == "-" && value->kids[0]->form == Form::Int)
            value = Number(-value->kids[0]->number);
        before = value;
        if (value->form == Form::Int) values[name] = value;
        // Both constants, and perhaps the sum for the next name, share one value node. Whoever
        // changes that node changes it for all of them.
        constants.push_back(New(Form::Const, {value}, name));
        constants.push_back(New(Form::Const, {value}, type->text + "." + name));
        EndLine();
    }
}

// Type or Structure. One with routines is a class.
void BasicParser::Record() {
    const Token* const start = now;
    const std::string word = Name();
    Node* const type = New(Form::TypeName, {}, Name());
    type->type = New(Form::RecordType);
    for (;;) {
        SkipLines();
        if (Accept2("end", word)) break;
        ReadModifiers();
        if ((Is("sub") || Is("function") || Is("property")) && now[1].kind == TokenKind::Name) {
            // Goes back to the first word and has Class read the whole declaration again. The type
            // is added to the list only at the very end, so the half-read record isn't left behind
            // in it.
            now = start;
            return Class();
        }
        Accept("dim");
        do {
            Node* const field = Variable(Form::Param);
            if (!field->type) field->type = New(Form::NamedType, {}, "variant");
            Node* const size = field->kids[0];
            field->kids.clear();
            if (size && size->form == Form::Resize) {
                // Variable has already wrapped the type once for each dimension, without bounds.
                // Those layers come off first. For two dimensions the Resize has five kids, one
                // and then two pairs, so one layer goes here and one in the loop.
                field->type = field->type->kids[0];  // of a fixed length: the bounds belong to the type
                for (size_t i = 2; i + 1 < size->kids.size(); i += 2) field->type = field->type->kids[0];
                // Wraps from the last pair to the first, which makes the first dimension the
                // outermost array.
                for (size_t i = size->kids.size(); i > 1; i -= 2)
                    field->type =
                        New(Form::ArrayType, {field->type, New(Form::Range, {size->kids[i - 2], size->kids[i - 1]})});
            } else if (size) {
                Fail("The fields of a type can't begin with a value");
            }
            type->type->kids.push_back(field);
        } while (Accept(","));
        EndLine();
    }
    types.push_back(type);
}

// ---- Routines and variables

Node* BasicParser::Routine(const Modifiers& modifiers) {
    Node* const function = New(Form::Function);
    const std::string word = Name();
    // The entry keeps the name as written, so it has to be taken before Name moves on. "Alias"
    // replaces it below.
    function->entry = now->written;
    function->text = Name();
    function->number = modifiers.flags;
    function->type = TypeName(now[-1].written);
    // Constructors and destructors get one name each, whichever way they are written. A
    // constructor loses its other modifiers, while a destructor keeps them and also becomes an
    // Override.
    if (function->text == "new" || function->text == "class_initialize") {
        function->text = "create";
        function->number = Constructor;
    } else if (function->text == "class_terminate" || function->text == "finalize") {
        function->text = "destroy";
        function->number |= Destructor | Override;
    }
    if (Accept("lib")) {
        if (now->kind != TokenKind::Text) Fail("'Lib' needs the name of a DLL");
        function->library = now->text;
        Next();
        if (Accept("alias")) {
            if (now->kind != TokenKind::Text) Fail("'Alias' needs the routine's name in the DLL");
            function->entry = now->text;
            Next();
        }
    }
    // Set before the parameters are read, as Variable notes the current routine for open arrays;
    // the outer one is put back at the end.
    Node* const outer = std::exchange(routine, function);
    Parameters(function);
    if (Accept("as")) function->type = Type();
    // "As" has gone before a suffix, and variant is what remains if neither is given. A Sub has no
    // type, even if its name ends in a suffix.
    if (word == "function" && !function->type) function->type = New(Form::NamedType, {}, "variant");
    if (word == "sub") function->type = nullptr;
    if (Accept("implements")) Postfix();
    // The body's place is always the last kid. It stays null for a routine in a DLL or one that
    // must be overridden, so that the other kids can be counted as parameters.
    function->kids.push_back(nullptr);
    if (function->library.empty() && !(modifiers.flags & Abstract)) {
        routines.push_back(function);
        // While the body is read, result holds the function's name, or nothing in a Sub.
        const std::string around = std::exchange(result, function->type ? function->text : std::string());
        function->kids.back() = Until(word);
        result = around;
    }
    routine = outer;
    return function;
}

void BasicParser::Parameters(Node* function) {
    if (!Accept("(")) return;
    while (!Accept(")")) {
        Node* parameter = New(Form::Param);
        parameter->implied = function->library.empty();
        bool optional = false, rest = false;
        for (;;) {
            if (Accept("byref"))
                parameter->flag = true;
            else if (Accept("byval"))
                parameter->implied = false;
            else if (Accept("optional"))
                optional = true;
            else if (Accept("paramarray"))
                rest = true;
            else
                break;
        }
        // Variable makes a new node, so what was read in front of the name has to be carried over
        // to it.
        const bool reference = parameter->flag, implied = parameter->implied;
        parameter = Variable(Form::Param);
        parameter->flag = reference;
        parameter->implied = implied && !optional && !rest;
        Node* value = parameter->kids[0];
        parameter->kids.clear();
        // A default that names a known literal constant is replaced by the literal.
        if (value && value->form == Form::Name && values.contains(value->text)) value = values[value->text];
        if (value)
            parameter->kids = {value};
        else if (optional)
            parameter->kids = {New(Form::Nothing)};
        // An optional parameter without a default has got a Nothing as its kid by now, which sets
        // it apart from one that is required.
        function->kids.push_back(parameter);
        if (rest) {
            parameter->type = ArrayOf(nullptr, 1);
            function->rest = true;
        }
        if (!Is(")")) Expect(",");
    }
}

// Kids: what it begins with, or null.
Node* BasicParser::Variable(Form form) {
    Node* const variable = New(form, {nullptr}, Name());
    variable->type = TypeName(now[-1].written);
    // The first kid is the name, so one kid after the brackets means that they were empty.
    Node* const bounds = New(Form::Call, {Named(variable->text)});
    size_t dimensions = 0;
    while (Accept("(")) {
        const size_t before = bounds->kids.size();
        Arguments(bounds, ")");
        // Empty brackets still count as one dimension: "a()" has one and "a(3, 4)" has two.
        dimensions += std::max<size_t>(bounds->kids.size() - before, 1);
    }
    const bool open = dimensions == 1 && bounds->kids.size() == 1;
    bool fresh = false;
    if (Accept("as")) {
        if (Accept("new")) {
            // Looks ahead for the last part of "A.B" because Object moves past the name and its
            // arguments.
            const Token* name = now;
            while (name[1].text == ".") name += 2;
            variable->kids[0] = Object();
            variable->type = New(Form::NamedType, {}, ClassName(name->text));
            fresh = true;
        } else {
            variable->type = Type();
        }
    }
    if (dimensions) variable->type = ArrayOf(variable->type, dimensions);
    if (open) arrays.emplace_back(variable, form == Form::Param && !routine ? nullptr : routine);
    // Bounds become a Resize that the variable begins with, so an array with a size is made when
    // its declaration is carried out.
    if (bounds->kids.size() > 1 && bounds->kids[1]->form != Form::Nothing) {
        variable->kids[0] = Bounds(nullptr, *bounds);
        sized.insert(variable->text);
    }
    if (!fresh && Accept("=")) variable->kids[0] = Expression();
    return variable;
}

void BasicParser::Variables(Node* block, bool isStatic) {
    do {
        Node* const variable = Variable(Form::Var);
        variable->number = isStatic;
        block->kids.push_back(variable);
    } while (Accept(","));
}

// The parser lasts only for this call. The nodes belong to the module, so the tree stays valid
// after it.
void ParseBasic(Module& module, std::string_view source) {
    BasicParser parser(module, source);
    parser.Run();
}

}  // namespace script
