#pragma once
// Reads JavaScript. What the compiler has no form for is written in simpler ones here: patterns like "[a, b] = c"
// become plain assignments, and so do the defaults of parameters and the fields of classes.
#include <set>

#include "script/compiler/Parser.h"

namespace script {

class JavaScriptParser : Parser {
public:
    using Parser::Parser;
    void Run();

private:
    // Statements
    std::string UnitName();
    bool NewLine() const { return now->kind == TokenKind::End || (now > tokens.data() && now[-1].line < now->line); }
    void EndStatement();
    void Separate(std::string_view end);
    Node* Block();
    Node* Variables();
    Node* Condition();
    Node* Statement();
    Node* Plain(Node* start);
    Node* Switch(Node* start);
    Node* TryOf(Node* start);
    Node* For(Node* start);

    // Expressions
    Node* Expression();
    Node* Assignment();
    Node* Ranked(size_t rank);
    Node* Prefix();
    Node* Postfix();
    Node* NewOf();
    Node* Super();
    void Arguments(Node* call);
    Node* Tagged(Node* tag);
    Node* Primary();
    Node* ObjectLiteral();
    Node* Key();

    // Functions and classes
    Node* Function(std::string name, FunctionKind kind = PlainFunction, bool generator = false);
    void Parameters(Node* function, std::vector<Node*>& first);
    Node* Arrow();
    Node* Class(bool declared);
    void Member(struct ClassParts& parts);
    Node* Private();
    char Accessor();

    // Patterns: gives the parts of the value to the variables, in these steps.
    struct Declares {
        bool variables, constant, inBlock;
    };
    void Take(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps);
    void TakeList(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps);
    void TakeObject(Node* pattern, Node* value, const Declares& how, std::vector<Node*>& steps);
    void AssignPatterns();
    Node* Declaration(Node* pattern, Node* value, const Declares& how);
    std::string Temporary() { return "(" + std::to_string(++temporaries) + ")"; }

    Node* NameOf(std::string name) { return New(Form::Name, {}, std::move(name)); }
    Node* MemberOf(Node* object, std::string name) { return New(Form::Member, {object}, std::move(name)); }

    struct ClassScope {
        std::string parent;  // the variable that holds the class which this one extends
        bool isStatic = false;
        std::set<std::string> privates;
        std::vector<Node*> privateUses, superCalls;
    };
    std::vector<ClassScope> classes;
    bool inGenerator = false;
    int temporaries = 0;
};

}  // namespace script
