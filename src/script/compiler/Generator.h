#pragma once
// Turns the tree of a module into code: finds out what each name means and which type each value has, and reports what
// doesn't fit with its line.
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>

#include "script/compiler/Syntax.h"
#include "script/machine/Code.h"

namespace script {

struct Symbol {
    enum Place { Register, Global, Reference, Cell, Constant, Routine, TypeName } place = Register;
    size_t index = 0;
    const Type* type = &AnyType;
    Slot value{};                        // of a constant
    const Function* function = nullptr;  // a routine, also one in a register or cell
    bool fixed = false;                  // can't be assigned to
};
using Scope = std::map<std::string, Symbol, std::less<>>;

// All that a script and its units consist of.
struct Program {
    Program();
    Heap heap;
    HostObjects objects;
    std::deque<Type> types;
    std::deque<Function> functions;
    std::deque<HostClass> classes;
    std::deque<ClassDetails> details;
    Type* root;                          // TObject
    const Type* exception = nullptr;     // Exception
    std::vector<const Function*> mains;  // of the units first
    std::vector<const Function*> lasts;  // what they do when all is over
    Scope host, globals;
    size_t globalCount = FirstFreeGlobal;  // the first one takes the results of the main parts
};

// A variable of the host: its register, and where the host keeps it.
struct HostVariable {
    size_t index;
    const Type* type;
    void* address;
};

// The routines of Pascal that need to know the types of their values.
extern const std::span<const std::string_view> TypedRoutines;

class Generator {
public:
    Generator(Program& program, Module& module, std::vector<Message>& errors);
    void Run();

    // The declaration of a routine, as hosts give it. Self: the class that it is a method of.
    static Function* Declare(Program& program, const Node& header, const HostClass* self);

private:
    struct Value {
        const Type* type = &VoidType;
        uint16_t reg = 0;
        bool literal = false;
        Slot k{};
        bool fresh = false;  // nobody else has it: needn't be copied
    };
    struct Place {
        enum Kind {
            Variable,
            Item,
            Field,
            Letter,
            AnyMember,
            AnyItem,
            Property,
            ClassProperty,
            MemberItem,  // Basic: an element of an object's member, both found when the script runs
            Target
        } kind = Variable;
        Symbol symbol;
        const Type* type = &AnyType;
        uint16_t container = 0, index = 0;
        Slot k{};
        const HostClass::Member* property = nullptr;
        const Node* owner = nullptr;  // of a letter
        const ClassDetails::Member* member = nullptr;
        std::vector<Value> indexes{};  // of a class's property
    };
    struct Loop {
        std::vector<size_t> breaks, continues;
        size_t cleanups;  // what was open when the loop began
        bool isSwitch;    // or a labelled statement: can't be continued
        std::string label{};
    };
    struct Mark {  // of a "goto", in the open lists of statements
        std::string name;
        size_t cleanups;
        bool outer;  // stands in no other statement: "On Error" can jump there at any time
        bool placed = false;
        size_t target = 0;
        std::vector<size_t> jumps{};
    };
    struct Cleanup {
        const Node* block;  // of a "finally"; null: only a handler is open
        uint16_t loop = 0;  // or of a loop over the generator in this register
    };
    struct Body {
        Function* function;
        Body* outer;
        Scope scope;
        std::set<std::string, std::less<>> shared;  // names that inner functions use
        size_t next = 0;
        int result = -1;  // the register of the result
        std::vector<Loop> loops;
        std::vector<Cleanup> cleanups;
        bool main = false;
        bool resultShared = false;  // with inner routines
        std::vector<Mark> marks{};
        std::string label{};  // of the next loop
        size_t lists = 0;     // of statements, one in another
        int onError = -1;     // the registers of Basic's "On Error"
        int goSub = -1;       // where "GoSub" keeps the places to return to; behind it the one that "Return" takes
        std::vector<size_t> returns{}, landings{};  // the jumps of "Return", and the places behind each "GoSub"
    };

    // Declarations
    void Declarations(const std::vector<Node*>& nodes);
    void Begin(size_t reg, const Type* type);  // what a variable holds at first
    void DeclareVariable(const std::string& name, const Type* type, bool fixed = false);
    void Hoist(const Node* node);
    void DeclareConstant(const Node& node);
    void DeclareStatic(const Node& node, bool fixed = false);
    void DeclareRoutine(const Node& node);
    void Compile(const Node& node, Function& function);
    Symbol ResultSymbol() const;
    void EmitReturn();
    void CompileBody(const Node& node, Function& function, Body& inner);
    Function* SignatureOf(const Node& node);
    const Type* TypeOf(const Node* node);
    const Type* NamedType(const std::string& name);
    const Type* EnumType(const Node& node);
    const Type* RangeType(const Node& range);
    const Type* ArrayType(const Node& node);
    static const Type* ArrayOf(Program& program, const Type* element);  // the same for all who ask
    std::pair<int64_t, int64_t> BoundsOf(const Type* type) const;
    static const Type* FindType(Program& program, const Scope* locals, const std::string& name);
    static Function* Signature(Program& program, const Node& node, const std::function<const Type*(const Node*)>& type);

    // Classes
    using ClassMember = ClassDetails::Member;
    void AnnounceClass(const Node& node);
    void DeclareClass(Type* type);
    bool HoldsUnfinished(const Type* type);
    void DeclareClassConstant(Type& type, const Node& node);
    void DeclareField(Type& type, const Node& node);
    void DeclareMethod(Type& type, const Node& node);
    void DeclareProperty(Type& type, const Node& node);
    void DeclareBeginnings(Type& type, const Node& node);
    void ImplementMethod(const Node& node);
    void UseSelf(Node* node, const Function& method, const std::set<std::string, std::less<>>& hidden);
    const Type* CurrentClass() const;
    const ClassMember* FindMember(const Type* type, const std::string& name) const;
    const ClassMember& ClassMemberOf(const Type* type, const std::string& name) const;
    Value OfClass(const Type* type, const Node& node, const std::vector<Node*>& args, size_t first);
    Value OfClassValue(const Value& type, const Node& node, const std::vector<Node*>& args, size_t first);
    Value OfObject(const Value& self, const Node& node, const std::vector<Node*>& args, size_t first);
    Value Construct(const Type* type, const std::string& name, const std::vector<Node*>& args, size_t first);
    Value Free(const Value& object);
    Value Inherited(const Node& node);
    Value IsOrAs(const Node& node, int wanted);
    bool IndexedProperty(const Node& node, Place& place);
    bool MemberPlace(const Value& self, const std::string& name, Place& place);
    Value CallProperty(const Place& place, const ClassMember& accessor, const Value* stored);
    const Type* TypeOfValue(const Node& node);
    Function* Announced(const Function* first, const Node& node, const Type* owner);
    const Function& Fitting(const Function& first, const std::vector<Node*>& args, size_t from);
    void EmitCall(const Function& function, uint16_t base, bool exact, int ofClass = -1);
    int calledClass = -1;  // the register of the class whose own method is called next

    void FinishPointers();
    const Type* PointerTo(const Type* target);
    const Type* ClassOf(const Type* type);
    // Pascal's own: pointers, and routines that need to know the types of their values
    Value AddressOf(const Node& node);
    Value Followed(Value value) const;
    Value Ordinal(const Value& value);
    Value FromOrdinal(const Value& number, const Type* type);
    Value Wrapped(Value value, const Type* type);
    void CallOn(const Value& object, const Node& method);
    Value NewObjectAt(const Type* pointer, const Node* constructor);
    void FillWith(const Value& array, const Value& with);
    Value Constructed(const Node& node, const Type* type);
    bool EachTyped(const Node& node);
    void EachOfObject(const Node& node);
    const Type* NamedByValue(const Node& node);
    Value Bound(const Node& node, bool high);
    int64_t SizeOf(const Type* type) const;
    void SetLengths(uint16_t array, const Type* type, const std::vector<uint16_t>& lengths);
    bool PascalRoutine(const Node& node, const std::string& name, Value& result);

    // Statements
    void Statement(const Node* node);
    void Statements(const std::vector<Node*>& nodes);
    void Perform(const Node& node);
    void If(const Node& node);
    void While(const Node& node);
    void Repeat(const Node& node);
    void Count(const Node& node);
    void ForLoop(const Node& node);
    void Each(const Node& node);
    void Select(const Node& node);
    void Try(const Node& node);
    void TryHandlers(const Node& node);
    void Leave(const Node& node);
    void Return(const Node& node);
    void Goto(const Node& node);
    void RunCleanups(size_t from);
    std::vector<size_t> BodyOf(const Node* body);
    void With(const Node& node);
    void UseMembers(Node* node, const Type* type, const std::string& owner);

    // Expressions
    Value Evaluate(const Node& node, int wanted = -1);
    Value EvaluateUncalled(const Node& node, int wanted = -1);  // a variable that holds a routine stays what it is
    Value EvaluateFor(const Type* type, const Node& node, int wanted = -1);  // a routine, when the type wants one
    Value EvaluateName(const Node& node, int wanted);
    Value ValueOf(const Symbol& symbol, int wanted = -1);
    Value FunctionValue(const Function& function);
    void CheckSignature(const Function& given, const Function& expected) const;
    const Symbol* Qualified(const Node& member);  // "Math.PI", "Unit.Name"
    const Function* MethodOfValue(const Type* type, const std::string& name) const;
    Value Member(const Node& node, int wanted);
    Value Binary(const Node& node, int wanted);
    bool HasEffects(const Node* node) const;
    Value BinaryOf(const std::string& sign, Value a, Value b, int wanted);
    Value Logic(const Node& node, int wanted);
    Value Unary(const Node& node, int wanted);
    const HostClass::Member& MemberOf(const Type* type, const std::string& name);
    Value Assign(const Node& node);
    Value Step(const Node& node);
    Value Choice(const Node& node, int wanted);
    Value ListOf(const Node& node, int wanted);
    Value SetValue(const Node& node);
    Value ArrayValue(const Node& node, const Type* type);
    Value New(const Node& node);
    Value CallOf(const Node& node);

    // JavaScript
    void DescribeFunction(const Node& node, Function& function);
    bool IsBlockVariable(const std::string& name) const;
    void BeginStandard();
    void Renew(const std::string& name);
    void Labelled(const Node& node);
    void SkipChain(const Value& value);  // to the end of the "Chain" when this is nothing
    Value Chain(const Node& node);
    Value Yield(const Node& node);
    void EachLive(const Node& node);
    Value CallValue(const Value& callee, const std::vector<Node*>& args, size_t first, const Value* self = nullptr,
                    bool creates = false);
    Value CallFor(const Node& node);
    Value NewObject(const Node& node);
    Value ObjectOf(const Node& node);
    Value ClassOf(const Node& node);
    void DefineMembers(const Node& node, size_t first, uint16_t object, const Value* type);
    void PushArguments(uint16_t list, const std::vector<Node*>& args, size_t first);
    Value AssignLogic(const Node& node);
    static bool HasSpread(const std::vector<Node*>& args, size_t first);
    Value CallAny(const Node& node, const Value& callee);
    Value CallMethod(const Node& node);
    Value CallStatic(const Function& function, const std::vector<Node*>& args, size_t first, const Value* self,
                     const Value* closure = nullptr, bool exact = false);  // exact: no other class's method
    Value OrBeginning(const Value& value, const Type* type);
    Value CallNamed(const Node& node, const std::string& name);
    Value Cast(const Node& node, const Type* type);
    bool Intrinsic(const Node& node, const std::string& name, Value& result);
    size_t Condition(const Node& node);  // emits the jump that is taken when it is false
    size_t JumpUnless(const Value& value);

    // Basic
    bool Basic() const { return module.language == Language::Basic; }
    Value Library(std::string_view name, std::initializer_list<Value> values);
    Value Copied(const Value& value);
    Value Resized(const Node& node, const Type* type);
    std::vector<Node*> Arranged(const Function& function, const std::vector<Node*>& args, size_t first, size_t own);
    Value Bits(const std::string& sign, const Value& a, const Value& b);
    bool Calls(const Node* node) const;
    const Function& ByValue(const Function& function);
    bool IsArrayCall(const Node& node) const;
    Value MemberInBasic(const Value& self, const std::string& name, const std::vector<Node*>& args, size_t first);
    bool OfEveryObject(const Type* type, const std::string& name) const;
    bool MemberItem(const Node& node, Place& place);
    Value CallMember(const Place& place, const Value* stored);
    void PrepareJumps(const std::vector<Node*>& nodes);
    void GoSub(const Node& node);
    void FinishGoSub();
    void OnError(const Node& node);
    void CountInBasic(const Node& node);
    bool IsStatic(const Node& node) const { return Basic() && node.form == Form::Var && node.number && !body->main; }

    // Variables and parts of them
    bool IsDirect(const Symbol& symbol) const {  // lies in a register of this code
        return symbol.place == Symbol::Register || (symbol.place == Symbol::Global && body->main);
    }
    Place PlaceOf(const Node& node);
    Value Load(const Place& place, int wanted = -1);
    void Store(const Place& place, const Value& value);

    // Values
    Value Literal(Slot k, const Type* type) { return {type, 0, true, k, true}; }
    Value TextLiteral(std::string_view text) {
        return Literal(program.heap.Pin(program.heap.NewText(text)), &TextType);
    }
    Value Convert(Value value, const Type* type, int wanted = -1);
    uint16_t Reg(const Value& value, int wanted = -1);
    uint16_t RegOf(const Value& value, const Type* type, int wanted = -1) {
        return Reg(Convert(value, type, wanted), wanted);
    }
    uint16_t Target(int wanted) { return wanted >= 0 ? uint16_t(wanted) : NewRegister(); }
    uint16_t NewRegister(size_t count = 1);
    Value Emitted(Op op, const Type* type, int wanted, uint16_t b = 0, uint16_t c = 0, Slot k = {});
    Value Calculated(Op op, const Type* type, int wanted, const Value& a, const Value& b);

    // Code
    size_t Emit(Op op, size_t a = 0, size_t b = 0, size_t c = 0, Slot k = {});
    size_t Here() const { return body->function->code.size(); }
    void JumpTo(size_t target, Op op = Op::Jump, size_t a = 0, size_t b = 0, size_t c = 0);
    void Land(size_t jump) { body->function->code[jump].k.i = int64_t(Here()) - int64_t(jump); }
    void Land(const std::vector<size_t>& jumps) {
        for (const size_t jump : jumps) Land(jump);
    }

    const Symbol& Variable(const std::string& name);  // a declared one
    const Symbol* Find(const std::string& name);
    const Symbol* FindExact(std::string_view name) const;
    Slot Beginning(const Type* type) const;  // of a variable
    [[noreturn]] void Fail(std::string message) const;
    std::string LanguagePrefix() const;
    [[noreturn]] void FailUnknown(std::string_view name) const;
    bool Loose() const { return module.language != Language::Pascal; }
    bool JavaScript() const { return module.language == Language::JavaScript; }

    Program& program;
    Module& module;
    std::vector<Message>& errors;
    Scope own;  // what the module declares
    Body* body = nullptr;
    int line = 0;
    std::map<const Node*, Function*> functionOf;
    std::map<const Function*, const Function*> byValue;
    std::map<const Type*, const Node*> unfinished;  // classes whose members aren't known yet
    std::map<const Node*, const Type*> typeOfValue;
    std::vector<std::pair<Type*, const Node*>> pointers;  // whose targets are declared later
    std::vector<std::vector<size_t>> chains;              // jumps to the ends of those that are open
};

// The names that a function declares itself: they hide those of the functions around it.
void CollectOwn(const Node* node, std::set<std::string, std::less<>>& names);

}  // namespace script
