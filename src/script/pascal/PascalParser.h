#pragma once
// Reads Pascal: what units and routines declare, types with all that classes have, statements and expressions.
#include <set>

#include "script/compiler/Parser.h"

namespace script {

class PascalParser : Parser {
public:
    using Parser::Parser;
    void Run();
    void FindVariables();
    void Header() { module.root = Function(true); }

private:
    void Script();
    void Expect(std::string_view text);
    std::string ForeignSign(int line) const;

    // Declarations
    bool IsRoutine() const { return Is("procedure") || Is("function") || Is("constructor") || Is("destructor"); }
    bool Starts() const;
    bool Declaration(Node* block);
    Node* Constant();
    void Variables(Node* block, Form form, std::string_view end);
    Node* Initial(const Node* type);
    void Parameters(Node* function, std::string_view open = "(", std::string_view close = ")");
    Node* Function(bool header);
    Node* Body();
    Node* RoutineType();

    // Types
    Node* Type();
    Node* Range();
    void Fields(Node* type, std::string_view end);
    void Member(Node* type, int64_t& access);
    Node* Interface();
    Node* Class();
    Node* Object();
    Node* Method();
    Node* Property();

    // Statements and expressions
    Node* Statements(std::initializer_list<std::string_view> ends);
    Node* Statement();
    Node* With();
    Node* Try(Node* start);
    Node* Expression();
    Node* Sum();
    Node* Product();
    Node* Factor();
    std::vector<Node*> Values(std::string_view end);
    static Node* Put(Node* node, Form form, std::vector<Node*> kids) {
        node->form = form;
        node->kids = std::move(kids);
        return node;
    }

    // Variables among the statements: "var i: integer := 1;". They belong to the routine, under names of their own that
    // only hold up to the end of their statements.
    struct Scope {
        explicit Scope(PascalParser& parser) : parser(parser), size(parser.renamed.size()) {}
        ~Scope() { parser.renamed.resize(size); }
        PascalParser& parser;
        const size_t size;
    };
    Node* InlineVariables();
    Node* Inline(Node* type, const std::string& name);
    void TakeInline(Node* block);
    Node* Variable();  // or anything else with a name

    std::set<std::string> units{"system"};  // of the library, as the script names them
    std::string function;                   // the one that is read
    bool inInterface = false;
    std::vector<Node*> inlined;  // those of the routine that is read
    std::vector<std::pair<std::string, std::string>> renamed;
};

}  // namespace script
