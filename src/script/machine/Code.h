#pragma once
// The form that all languages are compiled to: instructions on the registers of a function, whose types were settled
// by the compiler. A called function's registers begin at its first argument; the result takes that one's place.
#include <map>

#include "script/machine/Host.h"

namespace script {

// Comments: a, b, c are registers unless said otherwise, k is the constant beside them.
enum class Op : uint16_t {
    Move,
    Const,  // a = b; a = k
    GetGlobal,
    SetGlobal,  // a = global k; global k = a
    GetRef,
    SetRef,  // a = *b; *a = b
    Address,
    AddressGlobal,
    AddressCell,
    NewCell,
    GetCell,
    SetCell,  // a variable that inner functions share: a = cell with the value a; a = [b]; [a] = b
    // a = b op c, and the same with k in the place of c
    AddI,
    AddIK,
    SubI,
    SubIK,
    MulI,
    MulIK,
    AndI,
    AndIK,
    OrI,
    OrIK,
    XorI,
    XorIK,
    ShlI,
    ShlIK,
    ShrI,
    ShrIK,
    DivI,
    DivIK,
    ModI,
    ModIK,
    AddR,
    AddRK,
    SubR,
    SubRK,
    MulR,
    MulRK,
    DivR,
    DivRK,
    EqI,
    EqIK,
    NeI,
    NeIK,
    LtI,
    LtIK,
    LeI,
    LeIK,
    GtI,
    GtIK,
    GeI,
    GeIK,
    EqR,
    EqRK,
    NeR,
    NeRK,
    LtR,
    LtRK,
    LeR,
    LeRK,
    GtR,
    GtRK,
    GeR,
    GeRK,
    AddA,
    AddAK,
    PlusA,
    PlusAK,  // in Basic, where "3" + 4 is 7
    SubA,
    SubAK,
    MulA,
    MulAK,
    DivA,
    DivAK,
    ModA,
    ModAK,
    LtA,
    LtAK,
    LeA,
    LeAK,
    GtA,
    GtAK,
    GeA,
    GeAK,
    EqA,
    EqAK,
    NeA,
    NeAK,
    SameA,
    SameAK,
    DifferA,
    DifferAK,
    PowR,
    AndA,
    OrA,
    XorA,
    ShlA,
    ShrA,
    UshrA,
    InA,
    NegI,
    NegR,
    NotI,
    NotB,
    NotA,
    TypeOf,
    Join,
    EqT,
    NeT,
    LtT,
    LeT,
    GtT,
    GeT,
    AddSet,
    InSet,
    Union,
    Minus,
    Common,
    EqS,
    NeS,
    LeS,
    GeS,  // AddSet: a gets b..c
    IntToReal,
    RealToInt,  // c: round, else cut off
    ToAny,
    FromAny,
    Number,  // Basic: a = b as a real number, which it must be
    Truth,   // k: the type
    Code,
    Letter,  // a = the number of the character b, and back
    Jump,
    JumpIf,
    JumpIfNot,  // k instructions on, or back, when a
    JumpLtI,
    JumpLeI,
    JumpLtR,
    JumpLeR,
    JumpLtA,
    JumpLeA,  // to k unless a < b
    CountUp,
    CountDown,
    CountStep,  // a steps on to k unless b is reached; c: the step
    New,
    CopyValue,  // of the type k; c: with so many arrays in one another
    OpenArray,  // a = the elements of b as an array of the type k, which counts from 0
    CopyInto,   // a gets what is in b; k: their type
    Length,
    SetLength,  // a = length of b; a gets the length b (type k)
    GetItem,
    SetItem,
    GetField,
    SetField,  // a = b[c], a[b] = c; a = b.k, a.k = c
    GetLetter,
    SetLetter,
    GetAny,
    SetAny,
    GetAnyItem,
    SetAnyItem,
    List,  // a = b.k; a.k = b; a = b[c]; a[b] = c (k: as Basic does it); a = what "for each" visits
    NewMap,
    NewArray,
    Push,
    MakeFunction,
    CallScript,
    CallTyped,  // at a, the function in b; k: what it must look like
    CallClosure,
    CallHost,
    CallLibrary,
    CallAny,
    CallMethod,  // at a; b: closure or count
    CallMember,  // Basic: the same, or reads a member; c: the last value is stored in it
    NewObject,   // a = what "new" hands to the function b
    Delete,
    InstanceOf,  // a = b[c] was deleted; a = b is of the class c, or of the host's class k
    Iterable,    // a = what to go through in b: for a loop, or as an array with at least the first c - 1 elements
    NextItem,    // a = the next one of b, whose position is behind it; jumps to k when there is none
    EndLoop,     // over a
    Yield,       // a; gets the next value there and behind it how to go on: see Paused
    PushAll,
    CopyAll,  // the elements of b join the array a; the entries of b the object a
    Define,   // a gets the member named c with the value b; k: see DefineAs
    Extend,   // the class a gets the class b as its base
    Prefer,   // a = b when that is an object
    Return,
    Try,
    EndTry,
    OnError,  // Basic: a and a + 1 are its own; b: Handler::Kind, c: the variable "Err", k: the label
    Resume,   // b: 0 does the statement again, 1 goes on behind it, 2 only ends the handler
    Raise,
    NilCheck,
    NewInstance,
    NewOfClass,     // a = an object of the class in b
    FreeObject,     // a = an object of the class k; a is freed
    BindMethod,     // a = the method k of the object b, as a value
    CheckObject,    // a is there, and not freed
    CallOfClass,    // the same for what belongs to classes; b: the class
    CallVirtual,    // at a; k: the place in the table of its class
    ClassOfObject,  // a = the class of the object b; c: the one above it
    InheritsFrom,   // a = the class b is the class c, or inherits from it
    ClassName,      // a = the name of the class b
    IsClass,
    AsClass  // a = b is an object of the class k; a = b, which must be one
};

// What CallAny has in k; c is the register of "this". CallMethod has the last one in c.
enum DefineAs : int64_t { PlainMember, Getter = 'g', Setter = 's', HiddenMember = 256 };
enum CallFlags { HasSelf = 1, Creates = 2, Spread = 4 };  // Spread: an array of values stands behind the function

// The standard classes of JavaScript. Their prototypes are global variables with these numbers, made when needed.
enum class Standard : uint8_t {
    None,
    Object,
    Function,
    Array,
    String,
    Number,
    Boolean,
    Error,
    TypeError,
    RangeError,
    SyntaxError,
    ReferenceError,
    Map,
    Set,
    RegExp,
    Iterator,
    Generator,
    Typed,  // what the following share
    Int8Array,
    Uint8Array,
    Uint8ClampedArray,
    Int16Array,
    Uint16Array,
    Int32Array,
    Uint32Array,
    Float32Array,
    Float64Array,
    Count
};
// Behind them stand the host's "Print" and what shows a message, then the classes themselves and JavaScript's other
// standard objects.
constexpr size_t PrintGlobal = size_t(Standard::Count), MessageGlobal = PrintGlobal + 1,
                 FirstFreeGlobal = PrintGlobal + 48;

struct Task;

struct Instruction {
    Op op;
    uint16_t a, b, c;
    Slot k;
};

struct Function {
    struct Param {
        std::string name;
        const Type* type;
        bool reference = false, constant = false, optional = false;
        Slot value{};          // when it is left out
        bool implied = false;  // a reference, but a value will do
    };
    int Needed() const {  // values that can't be left out
        int count = 0;
        while (size_t(count) < params.size() - rest && !params[size_t(count)].optional) count++;
        return count;
    }
    std::string name, module;
    std::vector<Param> params;
    const Type* result = &VoidType;
    std::vector<Instruction> code;
    std::vector<int> lines;
    size_t registers = 1;
    std::vector<uint16_t> captured;  // registers of the function around it
    NativeRoutine native;
    bool frees = false;          // the object that it is called for, when the script has made it
    bool makes = false;          // a constructor of the host, or a routine of no class: its object is the script's
    std::string library, entry;  // entry: the name as it is written, or that in the DLL
    mutable void* address = nullptr;
    bool defined = false;
    std::vector<std::pair<uint32_t, uint32_t>> statements;  // for "On Error": from, to; inner ones first
    bool isJavaScript = false;
    // JavaScript. Functions that need more than their arguments are only called as values: behind what they captured
    // stand "this", the function itself and the array of all arguments, as many of these as "extras" says.
    uint8_t extras = 0;
    bool rest = false;    // the last parameter is an array of all further values
    bool method = false;  // or an arrow function: "new" can't call it
    bool isGenerator = false;
    bool isClass = false;                // only "new" can call it
    Slot (*open)(Task&) = nullptr;       // a native routine that takes any number of values: see Standard.h
    Standard standard = Standard::None;  // the class that this function creates
    size_t global = 0;                   // the variable that keeps it as a value: it has properties
    bool local = false;                  // knows a variable that may be gone when the routine around it has ended
    const Function* next = nullptr;      // the next one of the same name, with other parameters
    const Type* owner = nullptr;         // of a method: its class
    bool self = false;                   // its first parameter is the object
    int slot = -1;                       // of a virtual method: its place in the table of the class
};

// What a class that a script declares has, besides its fields.
struct ClassDetails {
    struct Member {
        enum Kind { Field, Variable, Constant, Method, Property } kind;
        const Type* type = &VoidType;
        const Type* owner = nullptr;  // the class that declares it
        int64_t flags = 0;            // as in compiler/Syntax.h: Virtual, Private
        size_t index = 0;             // of a field, or of the global variable that all objects share
        Slot value{};                 // of a constant
        const Function* method = nullptr;
        const Member *read = nullptr, *write = nullptr;  // of a property
        size_t indexes = 0;
    };
    std::string module;
    const Type* base = nullptr;
    std::map<std::string, Member, std::less<>> members{};  // with those of the base class
    std::vector<const Function*> table{nullptr};           // of the virtual methods; the first is the destructor
    const Member* indexed = nullptr;                       // what object[i] means
    bool isStructure = false;                              // its objects are values
    bool isError = false;                                  // Exception, or a class that inherits from it
    std::vector<const Type*> errors{};                     // of Exception: the classes of the machine's own errors
};
bool Inherits(const Type* type, const Type* base);
// An object of Exception or of one of its classes. What is no such object itself becomes one.
Slot ExceptionOf(Heap& heap, Slot any, const Type* exception);
Items* ExceptionIn(Slot any);  // null when it is none
enum ExceptionField { MessageField, LineField, ModuleField };

}  // namespace script
