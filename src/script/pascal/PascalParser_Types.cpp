#include <algorithm>

#include "script/pascal/Library_Pascal.h"
#include "script/pascal/PascalParser.h"

namespace script {

Node* PascalParser::Type() {
    const Deeper deeper(*this);
    if (Accept("array")) {
        std::vector<Node*> ranges;
        if (Accept("[")) {
            do ranges.push_back(Range());
            while (Accept(","));
            Expect("]");
        }
        Expect("of");
        Node* type = Accept("const") ? New(Form::NamedType, {}, "variant") : Type();
        if (ranges.empty()) return New(Form::ArrayType, {type});
        for (size_t i = ranges.size(); i--;) type = New(Form::ArrayType, {type, ranges[i]});
        return type;
    }
    Accept("packed");
    if (Accept("record")) {
        Node* const type = New(Form::RecordType);
        Fields(type, "end");
        // One with methods is a class whose objects are copied.
        const auto field = [](const Node* kid) { return kid->form == Form::Param; };
        if (!std::all_of(type->kids.begin(), type->kids.end(), field)) type->form = Form::ClassType, type->number = 1;
        return type;
    }
    if (Accept("class")) return Class();
    if (Is("object") && now[1].text != ";" && now[1].text != ")") return Object();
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
    if (Accept("reference")) Expect("to");
    if (Is("procedure") || Is("function")) {
        Node* const type = RoutineType();
        if (Accept("of")) Expect("object");
        return type;
    }
    if (now->kind == TokenKind::Name && !(now[1].kind == TokenKind::Sign && now[1].text == "..")) {
        Node* const named = New(Form::NamedType, {}, Name());
        if (named->text == "tarray" && Accept("<")) {
            Node* const element = Type();
            Expect(">");
            return New(Form::ArrayType, {element});
        }
        if (named->text == "string" && Accept("[")) {  // its longest length doesn't matter here
            Sum();
            Expect("]");
        }
        return named;
    }
    Node* const range = Range();
    if (range->form != Form::Range) Fail("A type is expected before " + Found());
    return range;
}

// Fields and other members. The parts behind "case" are fields like the others.
void PascalParser::Fields(Node* type, std::string_view end) {
    const Deeper deeper(*this);
    int64_t access = 0;
    while (!Accept(end)) {
        if (!Accept("case")) {
            Member(type, access);
            continue;
        }
        if (now[1].text == ":") {
            type->kids.push_back(New(Form::Param, {}, Name()));
            Next();
            type->kids.back()->type = Type();
        } else {
            Type();
        }
        Expect("of");
        while (!Is(end)) {
            do Range();
            while (Accept(","));
            Expect(":");
            Expect("(");
            Fields(type, ")");
            if (!Is(end)) Expect(";");
        }
    }
}

void PascalParser::Member(Node* type, int64_t& access) {
    const bool strict = Accept("strict");
    if (Accept("private")) {
        access = strict ? Private : Private | Friendly;
    } else if (Accept("protected")) {
        access = strict ? Protected : Protected | Friendly;
    } else if (Accept("public") || Accept("published")) {
        access = 0;
    } else if (Is("type")) {
        Declaration(module.root);  // known everywhere
    } else if (Accept("property")) {
        type->kids.push_back(Property());
        type->kids.back()->number = access;
    } else {
        const size_t first = type->kids.size();
        const int64_t shared = Accept("class") ? Shared : 0;
        if (Accept("const")) {
            do type->kids.push_back(Constant());
            while (now->kind == TokenKind::Name && now[1].text == "=");
        } else if (IsRoutine()) {
            type->kids.push_back(Method());
        } else if (!Accept("var") || !Is("end")) {
            Variables(type, Form::Param, ";");
        }
        for (size_t i = first; i < type->kids.size(); i++) type->kids[i]->number |= access | shared;
    }
}

// Objects are asked for their methods by name, so it doesn't matter what an interface says.
Node* PascalParser::Interface() {
    if (!Is(";")) {
        if (Accept("(")) {
            Name();
            Expect(")");
        }
        if (Accept("[")) {
            Literal();
            Expect("]");
        }
        Fields(New(Form::RecordType), "end");
    }
    return New(Form::NamedType, {}, "variant");
}

Node* PascalParser::Class() {
    if (Accept("of")) return New(Form::ClassVariable, {}, Name());
    Node* const type = New(Form::ClassType);
    if (!Accept("abstract")) Accept("sealed");
    if (Accept("(")) {
        type->text = Name();
        while (Accept(",")) Name();  // interfaces
        Expect(")");
        if (Is(";")) return type;
    }
    type->flag = Is(";");
    if (type->flag) return type;
    Fields(type, "end");
    return type;
}

// The classes of old Pascal: variables are the objects themselves, and a destructor is a method like any other.
Node* PascalParser::Object() {
    Next();
    Node* const type = Class();
    type->number = 1;
    for (Node* const member : type->kids)
        if (member->form == Form::Function && member->number & Destructor)
            member->number = (member->number & ~Destructor) | Virtual;
    return type;
}

Node* PascalParser::Method() {
    const int64_t kind = Is("constructor") ? Constructor : Is("destructor") ? Destructor : 0;
    Node* const method = Function(true);
    method->number = kind;
    if (now[-1].text != ";") Expect(";");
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

Node* PascalParser::Property() {
    Node* const property = New(Form::Property, {}, Name());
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
    property->flag = Accept("default");
    if (property->flag) Expect(";");
    return property;
}

// A routine without a name; the last kid is left for its body.
Node* PascalParser::RoutineType() {
    const bool result = Is("function");
    Node* const type = New(Form::Function, {}, "routine");
    Next();
    Parameters(type);
    if (result) {
        Expect(":");
        type->type = Type();
    }
    type->kids.push_back(nullptr);
    return type;
}

Node* PascalParser::Range() {
    Node* const low = Sum();
    if (Accept("..")) return New(Form::Range, {low, Sum()});
    return low;
}

}  // namespace script
