// Classes that scripts declare, their objects and members.
#include <algorithm>

#include "script/compiler/Generator.h"

namespace script {

// The root class is entered like a script class, so base lookups and the copying of details need
// no special case. root, the symbol and type->details hold plain addresses, so types and details
// must keep their elements in place when they grow.
Program::Program() : root(&types.emplace_back(Type{Kind::Class, "TObject"})) {
    root->details = &details.emplace_back();
    host["tobject"] = {Symbol::TypeName, 0, root};
}

// ---- Declarations

// Classes may mention each other, so all are known before the first one's members are looked at.
void Generator::AnnounceClass(const Node& node) {
    if (!body->main) Fail("A class can't be declared inside a routine");
    const auto found = own.find(node.text);
    if (found != own.end()) {
        // A second mention is allowed while the class is still in unfinished and at least one of
        // the two nodes is a mere announcement (flag). The full declaration then replaces the
        // announcing node, so "announced, declared" and "declared, announced" both end with the
        // full one.
        const auto open = unfinished.find(found->second.type);
        if (open == unfinished.end() || (!open->second->type->flag && !node.type->flag))
            Fail("'" + node.text + "' is declared twice");
        if (!node.type->flag) open->second = &node;
        return;
    }
    Type& type = program.types.emplace_back(Type{Kind::Class, node.entry.empty() ? node.text : node.entry});
    type.details = &program.details.emplace_back(ClassDetails{module.name});
    own[node.text] = {Symbol::TypeName, 0, &type};
    // This is set before any member is looked at, because HoldsUnfinished recognises a structure
    // that isn't ready by isStructure without isValue.
    type.details->isStructure = node.type->number;
    unfinished[&type] = &node;
}

// Fills in the members of an announced class, after those of its base, and does nothing if that
// has been done or is under way. Other classes may ask for it early, through inheritance or
// through a field that holds a structure.
void Generator::DeclareClass(Type* type) {
    const auto open = unfinished.find(type);
    if (open == unfinished.end()) return;
    const Node& node = *open->second->type;
    // The entry goes before the recursion below, so that a second call for the same class returns
    // at once instead of running in circles. node stays valid, since it refers to the syntax tree
    // and not to the map.
    unfinished.erase(open);
    if (node.flag) Fail("'" + type->name + "' is announced, but never declared");
    const Type* base = program.root;
    if (!node.text.empty()) {
        base = FindType(program, &own, node.text);
        if (!base || base->kind != Kind::Class) Fail("'" + node.text + "' is no class that others can inherit from");
        DeclareClass(const_cast<Type*>(base));
        // A base that still has no base of its own after DeclareClass is itself waiting further up
        // the call stack. With A inheriting B and B inheriting A, declaring A starts B, B asks for
        // A, gets it back without a base, and the error names B.
        if (base == type || (!base->details->base && base != program.root))
            Fail("'" + type->name + "' inherits from itself");
    }
    line = node.line;
    ClassDetails& details = *type->details;
    const bool isStructure = details.isStructure;
    // The whole of the base is copied, with members, virtual table and default property, so
    // lookups need no walk up the chain. Copied members keep their owner, which access checks and
    // duplicate checks rely on. What belongs to this class alone has to be put back afterwards,
    // hence the saved isStructure.
    details = *base->details;
    details.module = module.name;
    details.base = base;
    details.isStructure = isStructure;
    details.errors.clear();
    // Inherited fields come first and keep their indexes, so code compiled for the base also finds
    // them in objects of this class. After a base with two fields, the first new one gets index 2.
    type->fields = base->fields;
    if (module.name.empty() && type->name == "Exception") {
        details.isError = true;
        program.exception = type;
    }
    // isError can only have come with the copy of the base here, so "Exception" has been declared
    // by now and program.exception is set.
    if (module.name.empty() && details.isError && type != program.exception)
        program.exception->details->errors.push_back(type);
    // Declares the members of one form and collects their errors one by one. An error without a
    // line of its own gets that of the member.
    const auto each = [&](Form form, void (Generator::*declare)(Type&, const Node&)) {
        for (const Node* const member : node.kids) {
            if (member->form != form) continue;
            try {
                (this->*declare)(*type, *member);
            } catch (const Error& error) {  // the others are still worth having
                errors.push_back({error.what(), module.name, error.line ? error.line : member->line});
            }
        }
    };
    // Properties come after fields and methods because they look their accessors up among the
    // members. Within the class text the order may therefore be any.
    each(Form::Const, &Generator::DeclareClassConstant);
    each(Form::Param, &Generator::DeclareField);
    each(Form::Function, &Generator::DeclareMethod);
    each(Form::Property, &Generator::DeclareProperty);
    // This appends to node.kids, so it has to stay behind the loops over them. It also needs the
    // inherited members to be in place.
    DeclareBeginnings(*type, node);
    // Set last on purpose: until here, HoldsUnfinished takes a structure for incomplete, which is
    // how a structure that contains itself is noticed.
    type->isValue = details.isStructure;
}

namespace {
// Enters a member under its name and returns the stored entry. A member of the same name from a
// base is replaced in this class's copy alone; a second one of this class is an error unless it is
// an overload.
ClassDetails::Member& AddMember(Type& type, const Node& node, ClassDetails::Member member) {
    ClassDetails::Member& place = type.details->members[node.text];
    if (member.method && place.method && node.number & Overload) {
        // The newest overload becomes the head of the list and the older ones follow through next.
        // Inherited overloads stay reachable this way, too.
        const_cast<Function*>(member.method)->next = place.method;
    } else if (place.owner == &type)
        throw Error("'" + node.text + "' is declared twice", node.line);
    member.owner = &type;
    member.flags = node.number;
    return place = member;
}
}  // namespace

// A structure must be known before another one holds it.
bool Generator::HoldsUnfinished(const Type* type) {
    // Arrays of fixed size and records contain their parts, so the search goes through them. An
    // ordinary class is not followed: a field of its type may well refer back to the class being
    // declared.
    if (type->kind == Kind::Fixed) return HoldsUnfinished(type->element);
    if (type->details && type->details->isStructure && !type->isValue) {
        // If the structure is merely waiting, it is completed now and the answer is no. If it is
        // already being declared, the call returns at once and isValue is still false: with A
        // holding B and B holding A, declaring A starts B, whose field of type A is then refused.
        DeclareClass(const_cast<Type*>(type));
        return !type->isValue;
    }
    return type->kind == Kind::Record && std::any_of(type->fields.begin(), type->fields.end(),
                                                     [&](const auto& field) { return HoldsUnfinished(field.type); });
}

void Generator::DeclareField(Type& type, const Node& node) {
    const Type* const kind = node.type ? TypeOf(node.type) : &AnyType;
    line = node.line;
    if (HoldsUnfinished(kind)) Fail("'" + type.name + "' would contain itself");
    // A shared field is a variable of the module under the name "class.field", such as
    // "tfoo.count". The member keeps just its index there, and objects get no room for it.
    if (node.number & Shared) {
        const std::string name = Lower(type.name) + "." + node.text;
        DeclareVariable(name, kind);
        AddMember(type, node, {.kind = ClassMember::Variable, .type = kind, .index = own.at(name).index});
        return;
    }
    // The index is the number of fields so far, inherited ones included. AddMember comes first
    // because it throws on a duplicate, and then no field must have been added.
    AddMember(type, node, {.kind = ClassMember::Field, .type = kind, .index = type.fields.size()});
    type.fields.push_back({node.text, kind});
}

void Generator::DeclareClassConstant(Type& type, const Node& node) {
    // The work is left to DeclareConstant, on a copy of the node that carries the name
    // "class.constant". If the result is no compile-time constant, the member is treated as a
    // variable and refers to it by index.
    Node constant = node;
    constant.text = Lower(type.name) + "." + node.text;
    DeclareConstant(constant);
    const Symbol& made = own.at(constant.text);
    const bool fixed = made.place == Symbol::Constant;
    AddMember(type, node,
              {.kind = fixed ? ClassMember::Constant : ClassMember::Variable,
               .type = made.type,
               .index = made.index,
               .value = made.value});
}

void Generator::DeclareMethod(Type& type, const Node& node) {
    Function* const function = SignatureOf(node);
    line = node.line;
    function->module = module.name;
    // The last kid is the body. Without one the method is just a heading, which ImplementMethod
    // completes later.
    function->defined = node.kids.back() != nullptr;
    function->owner = &type;
    if (!(node.number & Shared)) {
        function->self = true;
        // The object is parameter 0, so the script's own parameters start at 1. Loops over params
        // here and in Inherited and CallProperty count on that.
        function->params.insert(function->params.begin(), {"self", &type, false, true});
    }
    ClassDetails& details = *type.details;
    const auto above = details.members.find(node.text);
    // These names may be overridden although no class of the script declares them. The first class
    // to do so opens a slot for them; below it the name is found in members and the usual rules
    // for overriding apply.
    const bool ofObjects = above == details.members.end() &&  // every object has these
                           (node.text == "tostring" || node.text == "equals" || node.text == "gethashcode" ||
                            node.text == "afterconstruction" || node.text == "beforedestruction");
    // Old Pascal says "virtual" each time.
    const bool again = details.isStructure && node.number & Virtual && above != details.members.end() &&
                       above->second.method && above->second.method->slot >= 0;
    if (node.number & Destructor) {
        // Slot 0 is kept for the destructor. Free calls through it, and Construct takes an empty
        // entry there to mean that the class has none.
        function->slot = 0;
    } else if (again || (node.number & Override && !ofObjects)) {
        // An override must agree in having a self, in the number, types and passing of parameters,
        // and in the result. The comparison starts behind self, whose type differs from class to
        // class by nature.
        const auto same = [&](const Function* old) {
            bool fits =
                old->self == function->self && old->params.size() == function->params.size() &&
                old->result->kind == function->result->kind &&
                (old->result == function->result || old->result->kind <= Kind::Text || old->result->kind == Kind::Any);
            for (size_t i = function->self; fits && i < old->params.size(); i++) {
                const Function::Param &x = old->params[i], &y = function->params[i];
                fits = x.type == y.type && x.reference == y.reference;
            }
            return fits;
        };
        // The search goes through all overloads above, skipping those without a slot. any
        // remembers whether there was a method of this name at all, to choose the fitting message.
        const Function* old = above == details.members.end() ? nullptr : above->second.method;
        const bool any = old;
        while (old && (old->slot < 0 || !same(old))) old = old->next;
        if (!old)
            Fail("'" + function->entry + "' " +
                 (any ? "has other parameters or another result than what it overrides"
                      : "overrides nothing that is virtual"));
        function->slot = old->slot;
    } else if (node.number & Virtual || (node.number & Override && ofObjects)) {
        // A new virtual method takes the next free slot: with three entries in the table it gets
        // 3. Since derived classes copy the table, the number means the same method in all of
        // them.
        function->slot = int(details.table.size());
        details.table.push_back(nullptr);
    }
    // For an override this replaces the inherited entry, but in this class's own copy of the
    // table, so objects of the base keep calling the old method.
    if (function->slot >= 0) details.table[size_t(function->slot)] = function;
    AddMember(type, node, {.kind = ClassMember::Method, .type = function->result, .method = function});
    functionOf[&node] = function;
}

void Generator::DeclareProperty(Type& type, const Node& node) {
    ClassMember property{.kind = ClassMember::Property, .indexes = node.kids.size()};
    if (node.type) property.type = TypeOf(node.type);
    line = node.line;
    // Finds the field, variable or method behind one side of the property and checks that it fits.
    // The returned pointer leads into a members map and is kept in the property, so those entries
    // must stay where they are.
    const auto accessor = [&](const std::string& name, bool writes) -> const ClassMember* {
        if (name.empty()) return nullptr;
        // A property may have the name of what it reads in the class above.
        const auto& members = (name == node.text ? type.details->base : &type)->details->members;
        const auto found = members.find(name);
        if (found == members.end()) Fail("'" + type.name + "' has no '" + name + "'");
        const ClassMember& member = found->second;
        const bool variable = member.kind == ClassMember::Field || member.kind == ClassMember::Variable;
        bool fits = variable && !property.indexes && member.type == property.type;
        // An accessor method takes self, the indexes and, for writing, the value. For a property
        // with one index that makes two parameters to read and three to write. Of the types, just
        // the kind of the value is compared here; CallProperty converts the arguments.
        if (member.kind == ClassMember::Method)
            fits = member.method->self && member.method->params.size() == 1 + property.indexes + writes &&
                   (writes ? member.method->params.back().type : member.type)->kind == property.type->kind;
        if (!fits) Fail("'" + name + "' doesn't fit the property '" + node.text + "'");
        return &member;
    };
    // The node carries the name of the reader in entry and that of the writer in library. An empty
    // name leaves that side null.
    property.read = accessor(node.entry, false);
    property.write = accessor(node.library, true);
    const ClassMember& made = AddMember(type, node, property);
    if (node.flag) type.details->indexed = &made;
}

// Fields that begin with a value get it from a routine that runs before the constructor.
void Generator::DeclareBeginnings(Type& type, const Node& node) {
    const auto make = [&](Form form, std::vector<Node*> kids, std::string text = {}) {
        module.nodes.push_back({form, node.line, std::move(text), std::move(kids)});
        return &module.nodes.back();
    };
    std::vector<Node*> steps;
    for (const Node* const field : node.kids) {
        if (field->form != Form::Param || field->kids.empty() || !field->kids[0]) continue;
        // Builds "self.field = value" as a syntax tree, so that the assignment is compiled and
        // converted like one that the script wrote.
        Node* const target = make(Form::Member, {make(Form::Name, {}, "self")}, field->text);
        steps.push_back(make(Form::Evaluate, {make(Form::Assign, {target, field->kids[0]}, "=")}));
    }
    // Without values of its own the class keeps the "(begin)" copied from its base, if there is
    // one.
    if (steps.empty()) return;
    // The base's fields are set first, so a value here may use them. This must be asked before
    // DeclareMethod below enters the new routine under the same name.
    if (type.details->members.contains("(begin)")) steps.insert(steps.begin(), make(Form::Inherited, {}, "(begin)"));
    Node* const routine = make(Form::Function, {make(Form::Block, steps)}, "(begin)");
    DeclareMethod(type, *routine);
    const_cast<Node&>(node).kids.push_back(routine);  // to be compiled like the others
}

// "procedure TFoo.Draw;"
void Generator::ImplementMethod(const Node& node) {
    if (!body->main) Fail("'" + node.owner + "." + node.text + "' can't be written inside another routine");
    const auto found = own.find(node.owner);
    if (found == own.end() || found->second.place != Symbol::TypeName || !found->second.type->details)
        Fail("'" + node.owner + "' is no class of this script");
    const Type* const type = found->second.type;
    const auto member = type->details->members.find(node.text);
    // Inherited methods are in members as well, so the owner is compared: a body can be given only
    // in the class that declares the method.
    if (member == type->details->members.end() || member->second.owner != type ||
        member->second.kind != ClassMember::Method)
        Fail("'" + node.owner + "' declares no method '" + node.text + "'");
    // Among overloads, the parameters decide which one the body belongs to. Entering it in
    // functionOf ties this node to the same Function that the class declared.
    Function* const function = Announced(member->second.method, node, type);
    if (!function) {
        if (member->second.method->defined && !member->second.method->next)
            Fail("'" + node.owner + "." + node.text + "' is written twice");
        Fail("'" + node.text + "' has other parameters than its class says");
    }
    function->defined = true;
    functionOf[&node] = function;
}

// ---- Names inside methods

const Type* Generator::CurrentClass() const {
    // A routine nested in a method has no owner itself, so the search goes outward and finds the
    // class of the method around it.
    for (const Body* b = body; b; b = b->outer)
        if (b->function->owner) return b->function->owner;
    return nullptr;
}

// Names of members get the object in front, unless a variable hides them.
void Generator::UseSelf(Node* node, const Function& method, const std::set<std::string, std::less<>>& hidden) {
    // Rewrites the tree in place before it is compiled: in a method of TFoo, "count" becomes
    // "self.count", and in one without an object "tfoo.count". Names in hidden and names that the
    // class doesn't know stay as they are.
    if (!node) return;
    const Type* const type = CurrentClass();
    const bool result = method.result->kind != Kind::Void;
    const auto own = [&](const Node* name) { return result && name->form == Form::Name && name->text == method.name; };
    if (node->form == Form::Name) {
        static constexpr std::string_view all[] = {"classname", "classtype", "classparent", "inheritsfrom", "free"};
        const bool known =
            type->details->members.contains(node->text) ||
            (type->kind == Kind::Class && std::find(std::begin(all), std::end(all), node->text) != std::end(all));
        if (hidden.contains(node->text) || !known) return;
        module.nodes.push_back({Form::Name, node->line, method.self ? "self" : Lower(type->name), {}});
        node->form = Form::Member;
        node->kids = {&module.nodes.back()};
        node->kids[0]->flag = true;  // nobody wrote it
        return;
    }
    // The first kid is left alone in two cases: for New, and for an assignment to the method's own
    // name inside a function, which sets the result and doesn't mean the member.
    size_t first = node->form == Form::New || (node->form == Form::Assign && own(node->kids[0])) ? 1 : 0;
    if (node->form == Form::Function || node->form == Form::On) {
        // Parameters and variables of a nested routine or handler hide members inside it and
        // nowhere else, hence the copy of the set. Just the last kid, the body, is walked.
        std::set<std::string, std::less<>> inner = hidden;
        CollectOwn(node->kids.back(), inner);
        for (const Node* const kid : node->kids)
            if (kid && (kid->form == Form::Param || kid->form == Form::Name)) inner.insert(kid->text);
        UseSelf(node->kids.back(), method, inner);
        return;
    }
    for (; first < node->kids.size(); first++) UseSelf(node->kids[first], method, hidden);
}

// ---- Members

const Generator::ClassMember* Generator::FindMember(const Type* type, const std::string& name) const {
    // An unknown name gives null, but a member that may not be used from here is an error. Callers
    // can thus fall back to built-in names such as "free" without making a private member look
    // absent.
    if (!type->details) return nullptr;
    const auto found = type->details->members.find(Lower(name));
    if (found == type->details->members.end()) return nullptr;
    const ClassMember& member = found->second;
    if (!(member.flags & (Private | Protected))) return &member;
    const Type* const here = CurrentClass();
    // Friendly members are open to the whole module that declares them. Otherwise private asks for
    // the very class that owns the member, while protected is content with one that inherits from
    // it. Outside of classes, here is null and both refuse.
    const bool allowed = (member.flags & Friendly && member.owner->details->module == module.name) ||
                         (member.flags & Private ? here == member.owner : here && Inherits(here, member.owner));
    if (!allowed) Fail("'" + name + "' is only known inside of '" + member.owner->name + "'");
    return &member;
}

const Generator::ClassMember& Generator::ClassMemberOf(const Type* type, const std::string& name) const {
    const ClassMember* const member = FindMember(type, name);
    if (!member) Fail("'" + type->name + "' has no '" + name + "'");
    return *member;
}

// "TFoo.Create(1)", "TFoo.Count"
Generator::Value Generator::OfClass(const Type* type, const Node& node, const std::vector<Node*>& args, size_t first) {
    const std::string name = Lower(node.text);
    const ClassMember* const member = FindMember(type, name);
    // The class is turned into a value and handled there. OfClassValue answers these names itself
    // as long as no member has them, so the two methods don't call each other endlessly.
    if (!member && (name == "classname" || name == "inheritsfrom" || name == "classparent"))
        return OfClassValue(Literal(PointerSlot(type), ClassOf(type)), node, args, first);
    // "create" works even if the class declares no constructor; Construct then accepts no
    // arguments.
    if (name == "create" || (member && member->flags & Constructor)) return Construct(type, name, args, first);
    if (!member) Fail("'" + type->name + "' has no '" + node.text + "'");
    if (member->kind == ClassMember::Constant) return Literal(member->value, member->type);
    if (member->kind == ClassMember::Variable) return ValueOf({Symbol::Global, member->index, member->type});
    if (member->kind != ClassMember::Method || member->method->self)
        Fail("'" + node.text + "' needs an object, not only its class");
    return CallStatic(*member->method, args, first, nullptr);
}

// The same when the class stands in a variable.
Generator::Value Generator::OfClassValue(const Value& given, const Node& node, const std::vector<Node*>& args,
                                         size_t first) {
    const std::string name = Lower(node.text);
    const Value type{given.type, Reg(given)};
    // This is the class known at compile time. It decides which members exist, while the register
    // may hold a class derived from it when the script runs.
    const Type* const known = type.type->element;
    const ClassMember* const member = FindMember(known, name);
    if (!member && name == "classname") return Emitted(Op::ClassName, &TextType, -1, type.reg);
    if (!member && name == "classparent") return Emitted(Op::ClassOfObject, ClassOf(program.root), -1, type.reg, 1);
    if (!member && name == "inheritsfrom") {
        if (args.size() != first + 1) Fail("'InheritsFrom' needs a class");
        return Emitted(Op::InheritsFrom, &BoolType, -1, type.reg, RegOf(Evaluate(*args[first]), ClassOf(program.root)));
    }
    if (name != "create" && !(member && member->flags & Constructor)) {
        // The register is noted for the call that follows, so that a virtual method without self
        // can be chosen by the class in the variable and not by the declared one.
        if (member && member->method && !member->method->self) calledClass = type.reg;
        return OfClass(known, node, args, first);
    }
    // Which class to create is read from the register at run time, unlike in Construct, where it
    // is fixed in the code.
    const Value object = Emitted(Op::NewOfClass, known, -1, type.reg);
    if (member && member->method) CallStatic(*member->method, args, first, &object);
    return object;
}

// "a.b" and "a.b(...)"
Generator::Value Generator::OfObject(const Value& self, const Node& node, const std::vector<Node*>& args,
                                     size_t first) {
    const std::string name = Lower(node.text);
    const ClassMember* const member = FindMember(self.type, name);
    if (!member && (name == "free" || name == "destroy")) return Free(self);
    if (member && member->kind == ClassMember::Constant) return Literal(member->value, member->type);
    if (member && member->kind == ClassMember::Method) {
        if (!member->method->self) {
            // A method without self still needs a class to be chosen by, and the object's actual
            // class is taken for it.
            if (self.type->kind == Kind::Class)
                calledClass = Emitted(Op::ClassOfObject, ClassOf(self.type), -1, Reg(self)).reg;
            return CallStatic(*member->method, args, first, nullptr);
        }
        return CallStatic(*member->method, args, first, &self);
    }
    if (!member && (name == "classtype" || name == "classparent" || name == "inheritsfrom")) {
        const Value type = Emitted(Op::ClassOfObject, ClassOf(self.type), -1, Reg(self));
        return name == "classtype" ? type : OfClassValue(type, node, args, first);
    }
    if (!member && (name == "classname" || name == "tostring"))
        return Convert(Emitted(Op::GetAny, &AnyType, -1, RegOf(self, &AnyType), 0, TextLiteral("classname").k),
                       &TextType);
    Place place;
    if (!MemberPlace(self, name, place)) Fail("'" + self.type->name + "' has no '" + node.text + "'");
    // For a property the arguments are its indexes, so "a.Items(1)" reads one element. For a field
    // they are arguments to the value it holds, which is then called below.
    for (size_t i = first; i < args.size() && place.kind == Place::ClassProperty; i++)
        place.indexes.push_back(Evaluate(*args[i]));
    const Value value = Load(place);
    if (args.size() <= first || place.kind == Place::ClassProperty) return value;
    if (value.type->kind != Kind::Any) Fail("'" + node.text + "' is no method");
    // The null kid stands where the callee would be, because its value has already been loaded.
    // Calling it is possible only for a value whose type is open until run time.
    module.nodes.push_back({Form::Call, node.line, {}, {nullptr}});
    Node& call = module.nodes.back();
    call.kids.insert(call.kids.end(), args.begin() + int64_t(first), args.end());
    return CallAny(call, value);
}

Generator::Value Generator::Construct(const Type* type, const std::string& name, const std::vector<Node*>& args,
                                      size_t first) {
    // The order matters: the object is made, "(begin)" gives the fields their first values, and
    // only then does the constructor run and may change them.
    const Value object = Emitted(Op::NewInstance, type, -1, 0, 0, PointerSlot(type));
    if (const ClassMember* const begin = FindMember(type, "(begin)"))
        CallStatic(*begin->method, {}, 0, &object, nullptr, true);
    const ClassMember* member = FindMember(type, name);
    if (member && (!member->method || !member->method->self)) member = nullptr;  // a field may have this name, too
    if (member && module.language == Language::Pascal && type->details->table[0] && !type->isValue) {
        // What a constructor left half done, the destructor takes away.
        const uint16_t error = NewRegister();
        // If the constructor succeeds, EndTry closes the block and the jump skips the handler. If
        // it fails, the handler frees the object and raises the same error again, so the caller
        // sees the failure and gets no object.
        const size_t handler = Emit(Op::Try, error);
        CallStatic(*member->method, args, first, &object, nullptr, true);
        Emit(Op::EndTry);
        const size_t end = Emit(Op::Jump);
        Land(handler);
        Free(object);
        Emit(Op::Raise, error);
        Land(end);
    } else if (member)
        CallStatic(*member->method, args, first, &object, nullptr, true);
    else if (args.size() > first)
        Fail("'" + type->name + "' has no constructor that takes a value");
    return object;
}

Generator::Value Generator::Free(const Value& given) {
    // The object is copied to two registers: the call uses up base, where a result may land, while
    // object must survive for FreeObject. An empty reference jumps over both steps.
    const uint16_t object = Reg(given, NewRegister()), base = NewRegister();
    const size_t skip = Emit(Op::JumpIfNot, object);
    Emit(Op::Move, base, object);
    Emit(Op::CallVirtual, base, 0, 0, IntSlot(0));
    Emit(Op::FreeObject, object);
    Land(skip);
    return {};
}

// Kids are the values; "inherited" alone hands on those of the method itself.
Generator::Value Generator::Inherited(const Node& node) {
    const Type* const type = CurrentClass();
    const Symbol* const self = FindExact("self");
    if (!type || !type->details->base) Fail("'inherited' belongs into a method");
    const Type* const base = type->details->base;
    const std::string name = node.flag ? body->function->name : Lower(node.text);
    const ClassMember* const member = FindMember(base, name);
    // A bare "inherited" treats an abstract method without a body like one that doesn't exist, and
    // does nothing. Calling such a method by name gets no such exception.
    const bool missing = !member || (member->kind == ClassMember::Method && node.flag && !member->method->defined &&
                                     member->flags & Abstract);
    if (missing) {
        if (node.flag || name == "create" || name == "destroy") return {};  // nothing to do
        Fail("'" + base->name + "' has no '" + node.text + "'");
    }
    const bool shared = member->kind == ClassMember::Method && !member->method->self;
    if (!self && !shared) Fail("'" + node.text + "' needs an object, not only its class");
    Value object = self ? ValueOf(*self) : Value{};
    // From here on the object counts as one of the base, so members are looked up there and not in
    // the current class.
    object.type = base;
    if (member->kind != ClassMember::Method) {
        Place place;
        MemberPlace(object, name, place);
        return Load(place);
    }
    std::vector<Node*> args = node.kids;
    if (node.flag)
        for (size_t i = !shared; i < std::min(body->function->params.size(), member->method->params.size()); i++) {
            module.nodes.push_back({Form::Name, node.line, body->function->params[i].name, {}});
            args.push_back(&module.nodes.back());
        }
    return CallStatic(*member->method, args, 0, shared ? nullptr : &object, nullptr, true);
}

// Kids: the object, and the name of a class.
Generator::Value Generator::IsOrAs(const Node& node, int wanted) {
    const Value object = Evaluate(*node.kids[0]);
    line = node.line;
    const Node& name = *node.kids[1];
    const Type* const type = name.form == Form::Name ? FindType(program, &own, name.text) : nullptr;
    // In Basic "as" and "is" also take types that are no classes: the first becomes a plain
    // conversion, the second a comparison of type names.
    if (Basic() && type && type->kind != Kind::Class && node.text == "as") return Convert(object, type, wanted);
    if (Basic() && type && type->kind != Kind::Class)  // TypeOf x Is Collection
        return BinaryOf("==", Library("lowercase", {Library("basic:typename", {object})}), TextLiteral(name.text),
                        wanted);
    if (!type || type->kind != Kind::Class) Fail("'" + node.text + "' needs the name of a class");
    const bool is = node.text == "is";
    // The class of such a value shows at run time, so Convert does the work. Objects of a known
    // class go on to AsClass, and "is" takes both.
    if (object.type->kind == Kind::Any && !is) return Convert(object, type, wanted);
    if (object.type->kind != Kind::Class && object.type->kind != Kind::Any) Fail("'" + node.text + "' needs an object");
    return Emitted(is ? Op::IsClass : Op::AsClass, is ? &BoolType : type, wanted,
                   RegOf(object, is ? &AnyType : object.type), 0, PointerSlot(type));
}

// ---- Fields and properties as places

bool Generator::MemberPlace(const Value& self, const std::string& name, Place& place) {
    // Methods and constants are refused, since neither is a place to load from or store in. For a
    // variable, place.kind isn't touched, so callers should pass a fresh Place.
    const ClassMember* member = FindMember(self.type, name);
    if (!member || member->kind == ClassMember::Method || member->kind == ClassMember::Constant) return false;
    place.type = member->type;
    place.member = member;
    place.container = Reg(self);
    if (member->kind == ClassMember::Property) {
        place.kind = Place::ClassProperty;
    } else if (member->kind == ClassMember::Variable) {
        place.symbol = {Symbol::Global, member->index, member->type};
    } else {
        place.kind = Place::Field;
        place.k = IntSlot(int64_t(member->index));
    }
    return true;
}

// "a.Items[1]", "a[1]": finds out whether the whole of it is one property.
bool Generator::IndexedProperty(const Node& node, Place& place) {
    // The first entry of details is the root's, so fewer than two mean that there is no other
    // class, and no property to look for.
    if (JavaScript() || program.details.size() < 2) return false;
    const auto indexed = [&](const Form form) {
        return form == Form::Index || (form == Form::Call && module.language == Language::Basic);
    };
    std::vector<const Node*> indexes;
    // Index levels are taken off from the outside. For "a.Items[1][2]" the first round has {2} and
    // tries the default property of "a.Items[1]"; if that doesn't fit, the second has {1, 2} and
    // tries Items with two indexes.
    for (const Node* at = &node; indexed(at->form);) {
        indexes.insert(indexes.begin(), at->kids.begin() + 1, at->kids.end());
        at = at->kids[0];
        const Node* owner = nullptr;
        const ClassMember* member = nullptr;
        if (at->form == Form::Member) {
            const Type* const type = TypeOfValue(*at->kids[0]);
            if (type->details) member = FindMember(type, at->text);
            if (member && (member->kind != ClassMember::Property || !member->indexes)) member = nullptr;
            owner = at->kids[0];
        }
        // If the name in front is no property with indexes, the value itself may have a default
        // property, as in "a[1]".
        if (!member) {
            const Type* const type = TypeOfValue(*at);
            if (type->details) member = type->details->indexed;
            owner = at;
        }
        if (!member || member->indexes != indexes.size()) continue;
        // Code for the owner and the indexes is made only after a match. Until then TypeOfValue
        // has looked at types without leaving code behind.
        place.container = Reg(Evaluate(*owner));
        place.kind = Place::ClassProperty;
        place.type = member->type;
        place.member = member;
        for (const Node* const index : indexes) place.indexes.push_back(Evaluate(*index));
        return true;
    }
    return false;
}

// Reads a property, or stores a value in it.
Generator::Value Generator::CallProperty(const Place& place, const ClassMember& accessor, const Value* stored) {
    const Value self{accessor.owner, place.container};
    // A property that stands directly for a field or variable needs no call. Both k and symbol are
    // filled in, and kind decides which of them counts.
    if (accessor.kind != ClassMember::Method) {
        Place inner;
        inner.type = accessor.type;
        inner.container = place.container;
        inner.kind = accessor.kind == ClassMember::Field ? Place::Field : Place::Variable;
        inner.k = IntSlot(int64_t(accessor.index));
        inner.symbol = {Symbol::Global, accessor.index, accessor.type};
        if (!stored) return Load(inner);
        Store(inner, *stored);
        return {};
    }
    const Function& function = *accessor.method;
    std::vector<Value> values = place.indexes;
    if (stored) values.push_back(*stored);
    if (values.size() + 1 != function.params.size()) Fail("This property needs another number of indexes");
    // The call wants its arguments in a row: self in base, then the indexes, then the value to
    // store. "a[2] = x" puts self, 2 and x in base, base + 1 and base + 2.
    const uint16_t base = NewRegister(function.params.size());
    Emit(Op::Move, base, self.reg);
    for (size_t i = 0; i < values.size(); i++) {
        const Function::Param& param = function.params[i + 1];
        const int target = int(base + i + 1);
        const Value value = Convert(values[i], param.type, target);
        // The accessor gets a copy of its own, or its changes would reach the caller's value. A
        // fresh value has no other holder and a constant parameter isn't changed, so both do
        // without.
        if (IsCopied(param.type) && !value.fresh && !param.constant)
            Emit(Op::CopyValue, size_t(target), value.reg, 0, PointerSlot(param.type));
        else
            Reg(value, target);
    }
    EmitCall(function, base, false);
    // The result lands in base, in place of self.
    return {function.result, base, false, {}, true};
}

// Chooses how a call is made; the arguments must already stand from base on. Virtual methods go
// through the table, by ofClass or by the object. exact goes past it: an inherited call through
// the table would land in the overriding method again.
void Generator::EmitCall(const Function& function, uint16_t base, bool exact, int ofClass) {
    if (function.slot >= 0 && !function.self && ofClass >= 0) {
        Emit(Op::CallOfClass, base, size_t(ofClass), 0, IntSlot(function.slot));
        return;
    }
    if (function.slot >= 0 && function.self && !exact) {
        Emit(Op::CallVirtual, base, 0, 0, IntSlot(function.slot));
        return;
    }
    // A call through the table begins with the object, but a direct one would enter the method
    // without looking at it, so it is checked first.
    if (function.self && !exact) Emit(Op::CheckObject, base);
    Emit(function.native.run        ? Op::CallHost
         : function.library.empty() ? Op::CallScript
                                    : Op::CallLibrary,
         base, 0, 0, PointerSlot(&function));
}

// The type that an expression has, without its code.
const Type* Generator::TypeOfValue(const Node& node) {
    if (node.form == Form::Name) {
        const Symbol* const symbol = FindExact(node.text);
        if (symbol && !symbol->function && symbol->place != Symbol::TypeName) return symbol->type;
    }
    // Results are kept by the address of the node, which saves compiling nested expressions again
    // and again.
    if (const auto known = typeOfValue.find(&node); known != typeOfValue.end()) return known->second;
    // The expression is compiled on trial, then code, line table, registers and current line are
    // set back to what they were. Whatever else Evaluate changes has to bear being done twice.
    const size_t code = Here(), next = body->next;
    const int above = line;
    const Type* type = &VoidType;
    try {
        type = Evaluate(node).type;
    } catch (const Error&) {  // shows again when it is compiled
        // The error may have come between noting a class and the call meant to use it, and the
        // next call must not pick that up. The type stays void.
        calledClass = -1;
    }
    body->function->code.resize(code);
    body->function->lines.resize(code);
    body->next = next;
    line = above;
    return typeOfValue[&node] = type;
}

}  // namespace script
