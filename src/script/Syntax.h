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
    Choice,
    SetOf,
    ArrayOf,
    ObjectOf,
    Range,
    Assign,
    Step,
    // Statements
    Block,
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
    // Types and declarations
    NamedType,
    ArrayType,
    RecordType,
    SetType,
    EnumType,
    TypeName,
    Function,
    Param,
    Uses,
    Nothing
};

// Kids holds the parts in the order in which they are written; a missing part is null.
struct Node {
    Form form;
    int line;
    std::string text;  // name or operator
    std::vector<Node*> kids;
    int64_t number = 0;
    double real = 0;
    Node* type = nullptr;
    bool flag = false;  // Param: var; Step: the old value counts; Count: downwards; Call in Basic: may be an index
    std::string library{}, entry{};  // of an external routine
};

struct Module {
    std::string name;
    Language language;
    std::deque<Node> nodes;  // owns the tree
    Node* root = nullptr;    // a Block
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
