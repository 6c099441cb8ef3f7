// Classes, their members and properties.
#include <algorithm>

#include "script/basic/BasicParser.h"

namespace script {

// The errors of the other kind of Basic have names of their own.
std::string BasicParser::ClassName(const std::string& name) {
    static constexpr struct {
        std::string_view name, of;
    } errors[] = {{"dividebyzeroexception", "edivbyzero"},
                  {"indexoutofrangeexception", "erangeerror"},
                  {"argumentoutofrangeexception", "erangeerror"},
                  {"argumentexception", "eargumentexception"},
                  {"formatexception", "econverterror"},
                  {"invalidcastexception", "econverterror"},
                  {"nullreferenceexception", "eaccessviolation"},
                  {"invalidoperationexception", "einvalidoperation"},
                  {"applicationexception", "exception"},
                  {"systemexception", "exception"},
                  {"argumentnullexception", "eargumentexception"},
                  {"keynotfoundexception", "erangeerror"},
                  {"notimplementedexception", "einvalidoperation"},
                  {"notsupportedexception", "einvalidoperation"}};
    for (const auto& error : errors)
        if (error.name == name) return std::string(error.of);
    return name;
}

void BasicParser::Class() {
    // The closing word must be the opening one, so "Structure" needs "End Structure". The type
    // goes into the list before its body is read.
    const std::string word = Name();
    Node* const type = New(Form::TypeName, {}, Name());
    type->entry = now[-1].written;
    types.push_back(type);
    Node* const members = type->type = New(Form::ClassType);
    members->number = word == "structure";
    for (;;) {
        SkipLines();
        if (now->kind == TokenKind::End) Fail("'End Class' is missing at the end of the script");
        if (Accept2("end", word)) break;
        if (Accept("inherits")) {
            members->text = ClassName(Name());
        } else if (Accept("implements")) {
            do Type();
            while (Accept(","));
        } else {
            Member(members, ReadModifiers());
        }
        EndLine();
    }
    SettleOverloads(members->kids);
    // The constructor of the base class runs first, whether that is written or not.
    for (Node* const member : members->kids) {
        // A routine keeps its body as the last kid, and null there means that it has none. The
        // form is tested first, since a field without a start value has no kids to look at.
        // Value() turns "MyBase.New" into an Inherited "create"; one anywhere in the body counts,
        // even inside an "If".
        if (member->text != "create" || member->form != Form::Function || !member->kids.back()) continue;
        bool calls = false;
        Walk(member->kids.back(),
             [&](const Node& node) { calls |= node.form == Form::Inherited && node.text == "create"; });
        std::vector<Node*>& steps = member->kids.back()->kids;
        if (!calls) steps.insert(steps.begin(), New(Form::Evaluate, {New(Form::Inherited, {}, "create")}));
    }
}

// Whoever has its methods will do.
void BasicParser::Interface() {
    Next();
    types.push_back(New(Form::TypeName, {}, Name()));
    types.back()->type = New(Form::NamedType, {}, "variant");
    while (!Accept2("end", "interface")) {
        if (now->kind == TokenKind::End) Fail("'End Interface' is missing at the end of the script");
        Next();
    }
}

// Whatever can be called will do.
void BasicParser::Delegate() {
    now += 2;
    types.push_back(New(Form::TypeName, {}, Name()));
    types.back()->type = New(Form::NamedType, {}, "variant");
    while (!AtEnd()) Next();
}

// Routines, properties and fields become kids of the class. Constants, enumerations and inner
// types are read without it, so they don't become members.
void BasicParser::Member(Node* type, const Modifiers& modifiers) {
    const bool named = now[1].kind == TokenKind::Name;
    if (Is("property") && named) return Property(type, modifiers);
    if (Accept("const")) return Constants(nullptr);
    if (Is("enum") && named) return Enumeration();
    if (Is("class") && named) return Class();
    if ((Is("type") || Is("structure")) && named) return Record();
    if ((Is("sub") || Is("function")) && named) {
        type->kids.push_back(Routine(modifiers));
        // Clearing "implied" makes SettleParameters() pass over these, even when the routine
        // changes them. The last kid is the body and may be null, hence the test.
        for (Node* const parameter : type->kids.back()->kids)  // methods may be called for variants, too: with values
            if (parameter && parameter->form == Form::Param) parameter->implied = false;
        return;
    }
    Accept("dim");
    do {
        Node* const field = Variable(Form::Param);
        if (!field->kids[0]) field->kids.clear();
        if (!field->type) field->type = New(Form::NamedType, {}, "variant");
        field->number = modifiers.flags;
        type->kids.push_back(field);
    } while (Accept(","));
}

// "Property Get x" and "Property Let x" one by one, or "Property x" with both inside, or alone: then it is a field.
void BasicParser::Property(Node* type, const Modifiers& modifiers) {
    Next();
    // "Property Get As Integer" declares a property named "Get", so the classic kind needs a name
    // other than "As" behind the word.
    const bool classic = (Is("get") || Is("let") || Is("set")) && now[1].kind == TokenKind::Name && now[1].text != "as";
    const bool reads = Is("get");
    if (classic) Next();
    Node* made = New(Form::Property, {}, Name());
    made->type = TypeName(now[-1].written);
    made->flag = modifiers.isDefault;
    made->number = modifiers.flags & (Private | Protected | Shared);
    Parameters(made);
    if (Accept("as")) made->type = Type();
    if (!made->type) made->type = New(Form::NamedType, {}, "variant");
    if (Accept("implements")) Postfix();
    const auto add = [&](bool get, Node* method) {
        (get ? made->entry : made->library) = method->text;
        type->kids.push_back(method);
    };
    if (!classic) {
        Node* const begins = Accept("=") ? Expression() : nullptr;
        // Looks ahead without moving, so that the line end and the next member are still there if
        // this is only a field.
        const Token* ahead = now;
        while (ahead->kind == TokenKind::Line) ahead++;
        if (ahead->text != "get" && ahead->text != "set") {
            if (modifiers.flags & Abstract) Fail("A property can't be 'MustOverride': use a function");
            made->form = Form::Param;
            made->kids.clear();
            if (begins) made->kids.push_back(begins);
            type->kids.push_back(made);
            return;
        }
        for (;;) {
            SkipLines();
            if (Accept2("end", "property")) break;
            // Modifiers in front of "Get" or "Set" are read and dropped: the accessor takes those
            // of the property.
            ReadModifiers();
            const bool get = Is("get");
            if (!get && !Is("set")) Fail("'Get' or 'Set' is expected, not " + Found());
            Next();
            add(get, Accessor(made->type, modifiers, made->text, get, made));
        }
        type->kids.push_back(made);
        return;
    }
    // A copy of the parameters, taken before the value is removed below. For "Property Let Item(i,
    // v)" the routine keeps i and v, while the property keeps i and takes its type from v. The
    // form Nothing tells Accessor() that the body ends with "End Property".
    Node* const index = New(Form::Nothing, made->kids);
    if (!reads) {
        if (made->kids.empty()) Fail("This property needs a parameter for its new value");
        made->type = made->kids.back()->type ? made->kids.back()->type : New(Form::NamedType, {}, "variant");
        made->kids.pop_back();
    }
    Node* const method = Accessor(made->type, modifiers, made->text, reads, index);
    // The second half joins the property that the first one made, whichever comes first. The type
    // of "Get" wins over that of the setter's value.
    for (Node* const other : type->kids)
        if (other->form == Form::Property && other->text == made->text) {
            if (reads) other->type = made->type;
            made = other;
        }
    if (std::find(type->kids.begin(), type->kids.end(), made) == type->kids.end()) type->kids.push_back(made);
    add(reads, method);
}

// The routine behind one half of a property.
Node* BasicParser::Accessor(Node* type, const Modifiers& modifiers, const std::string& name, bool get,
                            const Node* index) {
    // The parameters of the property are shared as the same nodes, not copied. "(get)" and "(set)"
    // keep the two halves apart from each other and from names in the script.
    Node* const function = New(Form::Function, index->kids, (get ? "(get)" : "(set)") + name);
    function->number = modifiers.flags & ~Abstract;
    function->entry = name;
    const bool inside = index->form == Form::Property;
    if (get) {
        function->type = type;
        if (inside && Accept("(")) Expect(")");
    } else if (inside) {
        if (Is("(")) Parameters(function);
        // No parameter was added, so "Set" stood alone or with empty brackets: the new value is
        // then called "value".
        if (function->kids.size() == index->kids.size()) {
            function->kids.push_back(New(Form::Param, {}, "value"));
            function->kids.back()->type = type;
        }
    }
    for (Node* const parameter : function->kids) parameter->implied = parameter->flag = false;
    // In a getter the name of the property means its result. A setter gets an empty name here, so
    // that the property's name keeps its usual meaning. Both old values are put back below.
    const std::string around = std::exchange(result, get ? name : std::string());
    Node* const outer = std::exchange(routine, function);
    // The null holds the place of the body while it is read, so that the last kid is never taken
    // for a parameter.
    function->kids.push_back(nullptr);
    function->kids.back() = Until(inside ? get ? "get" : "set" : "property");
    routine = outer;
    result = around;
    return function;
}

}  // namespace script
