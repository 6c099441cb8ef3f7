#pragma once
// Reads Basic, the classic kind and the one with classes and "Try", in any mixture. Declarations may stand anywhere:
// types and constants are moved to the front.
#include <functional>
#include <map>
#include <set>

#include "script/compiler/Parser.h"

namespace script {

// Goes through a tree, from the top.
void Walk(const Node* node, const std::function<void(const Node&)>& visit);

class BasicParser : Parser {
public:
    using Parser::Parser;
    void Run();

private:
    using Ends = std::initializer_list<std::string_view>;

    // Lines
    bool AtEnd() const { return now->kind == TokenKind::Line || now->kind == TokenKind::End || Is(":"); }
    void SkipLines() {
        while (now->kind == TokenKind::Line || Is(":")) Next();
    }
    void EndLine() {
        if (!AtEnd()) Fail(Is(";") ? "Lines end without ';' in Basic" : "The line should end before " + Found());
    }
    bool Accept2(std::string_view first, std::string_view second);  // two words

    // Declarations
    struct Modifiers {
        int64_t flags = 0;
        bool any = false, isDefault = false, isStatic = false;
    };
    Modifiers ReadModifiers();
    bool Declaration(Node* block);
    void Options();
    Node* TypeName(std::string written);
    Node* Type();
    Node* ArrayOf(Node* element, size_t dimensions);
    Node* Bounds(Node* old, const Node& call);
    void Constants(Node* block, const std::string& owner = {});
    void Enumeration();
    void Record();
    void Class();
    static std::string ClassName(const std::string& name);
    void Interface();
    void Delegate();
    void Member(Node* type, const Modifiers& modifiers);
    void Property(Node* type, const Modifiers& modifiers);
    Node* Accessor(Node* type, const Modifiers& modifiers, const std::string& name, bool get, const Node* index);
    Node* Routine(const Modifiers& modifiers);
    void Parameters(Node* function);
    void Variables(Node* block, bool isStatic);
    Node* Variable(Form form);
    void PutTypesInOrder();
    void SettleTypes();
    static void SettleOverloads(const std::vector<Node*>& nodes);
    void SettleArrays();
    void SettleParameters();

    // Statements
    Node* Statements(const std::string& close, Ends others = {});
    Node* Until(const std::string& word);  // ... End Word
    void ReadLabel(Node* block);
    void Statement(Node* block);
    Node* Plain(Node* start);
    Node* Simple(Node* start);
    Node* GoTo(Node* start);
    Node* GoToNumbered(Node* start);
    Node* Print(Node* start, Node* value, bool endsLine);
    void FinishLines();
    bool PrintsElsewhere() const;
    Node* Printed(Node* start);
    Node* If(Node* start);
    Node* OneLine();
    Node* Do(Node* start);
    Node* For(Node* start);
    Node* Select(Node* start);
    Node* Try(Node* start);
    Node* With(Node* start);
    Node* Leave(Node* start);
    Node* OnError(Node* start);
    Node* ClearErr(Node* start);
    Node* Resize(bool preserve);
    Node* Erase();
    static Node* Put(Node* node, Form form, std::vector<Node*> kids, std::string text = {});

    // Expressions, the loosest first
    Node* Left(Ends signs, Node* (BasicParser::*next)());
    Node* Expression();
    Node* Equal();
    Node* Either();
    Node* Or();
    Node* And();
    Node* Not();
    Node* Compared();
    Node* Joined();
    Node* Sum();
    Node* Rest();
    Node* Whole();
    Node* Product();
    Node* Sign();
    Node* Power();
    Node* Postfix();
    Node* Suffix(Node* node);
    Node* Value();
    Node* Cast();
    Node* Object();  // behind "New"
    Node* List();    // { ... }
    void Arguments(Node* call, std::string_view end);

    Node* Number(int64_t value);
    Node* Named(std::string name) { return New(Form::Name, {}, std::move(name)); }
    Node* Text(std::string text) { return New(Form::Text, {}, std::move(text)); }

    std::vector<Node*> types, constants;          // what goes to the front
    std::map<std::string, Node*> values;          // of the constants that are plain numbers and texts
    std::set<std::string> sized;                  // arrays that keep their length
    std::vector<std::string> with;                // the objects of the open blocks
    std::vector<std::pair<Node*, Node*>> arrays;  // variables declared as "a()", and where they are used
    std::string result;                           // the name that means the result of the routine being read
    std::string leaveTry;                         // the label behind the open "Try"
    Node* routine = nullptr;                      // the one being read
    std::vector<Node*> routines;
    int64_t base = 0;            // Option Base
    bool knowsErr = false;       // uses "Err"
    bool holdsLine = false;      // some "Print" ends with ";": what it prints waits in "(line)"
    std::vector<Node*> printed;  // the calls that end a line
    bool nextGoesOn = false;     // "Next j, i" ends the outer loop, too
};

}  // namespace script
