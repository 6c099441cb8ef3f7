#pragma once
// What the readers of the three languages share: tokens, and steps through them.
#include "script/compiler/Syntax.h"
#include "script/machine/Values.h"

namespace script {

enum class TokenKind : uint8_t { End, Name, Int, Real, Text, Sign, Line };

struct Token {
    TokenKind kind;
    std::string text;  // as it is written; names of Pascal and Basic in lower case
    int line;
    int64_t number = 0;
    double real = 0;
    std::string written{};  // a name as it is in the source
    bool apart = false;     // a sign behind a blank
};
std::vector<Token> ReadTokens(std::string_view source, Language language);

// Long sums are deep trees, and who walks through them must not use up the stack: raises Error for one too deep.
void CheckDepth(const Module& module);
// Gives the variables that belong to a block of JavaScript names of their own: "x~1".
void ResolveBlocks(Module& module);

class Parser {
public:
    Parser(Module& module, std::string_view source) : Parser(module, ReadTokens(source, module.language)) {}
    Parser(Module& module, std::vector<Token> read) : module(module), tokens(std::move(read)), now(tokens.data()) {}

protected:
    Node* New(Form form, std::vector<Node*> kids = {}, std::string text = {}) {
        module.nodes.push_back({form, now->line, std::move(text), std::move(kids)});
        return &module.nodes.back();
    }
    bool Is(std::string_view text) const {
        return (now->kind == TokenKind::Name || now->kind == TokenKind::Sign) && now->text == text;
    }
    bool Accept(std::string_view text) {
        if (!Is(text)) return false;
        Next();
        return true;
    }
    void Next() {
        if (now->kind != TokenKind::End) now++;
    }
    void Expect(std::string_view text) {
        if (!Accept(text)) Fail("'" + std::string(text) + "' is missing before " + Found());
    }
    std::string Name() {
        if (now->kind != TokenKind::Name) Fail("A name is expected, not " + Found());
        const std::string& text = std::exchange(now, now + 1)->text;
        return text[0] == '[' ? text.substr(1, text.size() - 2) : text;  // see Lexer::Named
    }
    std::string Found() const {
        if (now->kind == TokenKind::End) return "the end of the script";
        return now->kind == TokenKind::Line ? "the end of the line" : "'" + now->text + "'";
    }
    [[noreturn]] void Fail(const std::string& message) const { throw Error(message, now->line); }
    Node* Literal() {  // of a number or a text; null when there is none
        Node* node = nullptr;
        if (now->kind == TokenKind::Int)
            node = New(Form::Int);
        else if (now->kind == TokenKind::Real)
            node = New(Form::Real);
        else if (now->kind == TokenKind::Text)
            node = New(Form::Text, {}, now->text);
        if (!node) return nullptr;
        node->number = now->number;
        node->real = now->real;
        Next();
        return node;
    }
    struct Deeper {  // nested brackets and blocks must not use up the stack
        explicit Deeper(Parser& parser) : parser(parser) {
            if (++parser.depth > 200) parser.Fail("This is nested too deeply");
        }
        ~Deeper() { parser.depth--; }
        Parser& parser;
    };

    Module& module;
    const std::vector<Token> tokens;
    const Token* now;
    int depth = 0;
};

}  // namespace script
