#pragma once
// What the three languages have in common once they are read: a tree of statements and expressions.
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace script {

enum class Language { Pascal, JavaScript, Basic };

enum class Form : uint8_t {
    // Expressions
    Int,
    Real,
    Text,
    Bool,
    Nil,
    Undefined,
    Name,
    Member,
    Index,
    Call,
    New,
    Binary,
    Unary,
    Target,  // what a pointer points to
    Choice,
    Inherited,  // text: the member of the base class; kids: the values; flag: "inherited" alone, with the same values
    SetOf,
    ArrayOf,
    ObjectOf,
    Range,
    Resize,  // a new array; kids: the old one, whose elements stay, or null; then the bounds of each dimension
    Assign,
    Step,
    // ... of JavaScript only; the number of a Member, Index or Call that "?." stands in front of is 1
    ClassOf,
    CallFor,  // kids: function, "this", values; flag: as a constructor
    Yield,    // flag: all that is in it
    Chain,    // ends where "?." finds nothing
    Spread,
    // Statements
    Block,
    Labelled,  // text: the name that Break and Continue may have
    Renew,     // the variable of a block begins anew: functions made before keep theirs
    Var,
    Const,
    Evaluate,
    If,
    While,
    Repeat,
    Count,
    Loop,
    Each,
    Select,
    Case,
    Break,
    Continue,
    Return,
    Try,
    On,
    Raise,
    With,
    Label,
    Goto,     // text: the label, which stands in the same list of statements or in one around it
    OnError,  // Basic; text: empty, "next" or a label
    Resume,   // the same
    // Types and declarations
    NamedType,
    ArrayType,
    RecordType,
    SetType,
    PointerType,
    ValueType,      // that of the expression in kids; flag: that of its elements
    ClassVariable,  // text: the class
    EnumType,
    ClassType,
    Property,
    TypeName,
    Function,
    Param,
    Uses,
    Nothing
};

// How a function of JavaScript came to be; the number of its node. The entry of one that is no statement is
// the name that it has inside.
enum FunctionKind : int64_t { PlainFunction, ArrowFunction, MethodFunction, ClassFunction };

// What the number of a class's member says, added up. An Abstract one is also Virtual, a Destructor is named "destroy",
// and what is Shared belongs to the class and not to each object. Private is only known inside the class, Protected
// also in those that inherit from it; Friendly: and to all of the module, as Pascal has it. Overload: others of the
// same name stand beside it.
constexpr int64_t Virtual = 1, Override = 2, Abstract = 4, Constructor = 8, Destructor = 16, Shared = 32, Private = 64,
                  Protected = 128, Friendly = 256, Overload = 512;

// A class is a TypeName whose type is a ClassType. TypeName: text and entry, the name as it is written; ClassType: the
// text names the class that it inherits from, or is empty; flag:
// only announced, the same name follows later; number: its objects are copied like records. Its kids, in any order (all
// names in lower case):
// - Param, a field: text, type; kids: what it begins with, or none.
// - Const, known as all others are.
// - Function, a method: as all functions, with its body or null as the last kid. Pascal has the bodies outside, in
//   Functions with an "owner". The constructor that "New" calls is named "create".
// - Property: text, type; kids: the Params of its index, or none; entry and library: the field or method that reads it,
//   and the one that writes it, or empty; flag: the object itself can be indexed instead ("default").
// Inside methods the object is the Name "self", and the names of members need nothing in front.
//
// Kids holds the parts in the order in which they are written; a missing part is null.
struct Node {
    Form form;
    int line;
    std::string text;  // name or operator
    std::vector<Node*> kids;
    int64_t number = 0;
    double real = 0;
    Node* type = nullptr;
    bool implied = false;  // Param in Basic: takes a variable, but a value will do
    bool rest = false;     // Function: the last parameter takes all further values
    bool flag = false;     // Param: var; Step: the old value counts; Count: downwards; Call in Basic: may be an index
    std::string library{}, entry{};  // of an external routine
    std::string owner{};             // of a method that is written outside of its class
};

struct Module {
    std::string name;
    Language language;
    std::deque<Node> nodes;  // owns the tree
    Node* root = nullptr;    // a Block
    Node* last = nullptr;    // what is done when the script has ended, or null
    bool declared = false;   // Basic: variables must be declared
    bool anyCase = false;    // Basic: capitals don't count in comparisons
    bool unit = false;       // others use it
};

// What is wrong with a script.
struct Message {
    std::string text, module;
    int line;
};

// Raises Error for a text that isn't in the language.
void ParsePascal(Module& module, std::string_view source);
void ParseJavaScript(Module& module, std::string_view source);
void ParseBasic(Module& module, std::string_view source);
// One declaration of a routine, as hosts register them.
void ParseHeader(Module& module, std::string_view header);

}  // namespace script
