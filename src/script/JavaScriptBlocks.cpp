/*
 * Gives variables that belong to a block names of their own, so that all variables can belong to
 * whole functions. It walks the finished tree from the module's root and keeps a stack of maps
 * from the name in the source to the name to use. A scope's declarations are collected and pushed
 * before its statements are visited, so a use that stands before its declaration is renamed as
 * well. Nodes are changed in place, and new ones go to module.nodes, which must not move its
 * elements because the tree points to them.
 */
#include <algorithm>
#include <map>

#include "script/Parser.h"

namespace script {
namespace {

// The compiler knows only variables of whole functions. Those of a block become such ones under another name.
class Blocks {
public:
    explicit Blocks(Module& module) : module(module) {}
    void Run() { Function({}, module.root); }

private:
    using Names = std::map<std::string, std::string, std::less<>>;

    // The scopes of the functions around this one stay on the stack, so an inner function finds
    // their renamed variables.
    void Function(const std::vector<Node*>& parameters, const Node* body) {
        Names names;
        for (const Node* const parameter : parameters) names[parameter->text] = parameter->text;
        Variables(body, names);
        // Names at the top of a function stay as they are. A "let" that repeats a parameter or a
        // "var" raises the error, as its name is already in the map.
        Declared(body->kids, names, false);
        scopes.push_back(std::move(names));
        Visit(parameters);
        Visit(body->kids);
        scopes.pop_back();
    }

    // "var" belongs to the function, wherever it stands.
    static void Variables(const Node* node, Names& names) {
        // A nested function collects its own "var" names when it is visited.
        if (!node || node->form == Form::Function) return;
        if (node->form == Form::Var && !node->number) names[node->text] = node->text;
        for (const Node* const kid : node->kids) Variables(kid, names);
    }

    // What these statements declare for themselves.
    void Declared(const std::vector<Node*>& kids, Names& names, bool rename) {
        for (Node* const kid : kids) {
            if (!kid) continue;
            // A flagged block is the list made by "let a, b", not a scope, so its names belong
            // here.
            if (kid->form == Form::Block && kid->flag) Declared(kid->kids, names, rename);
            const bool function = kid->form == Form::Function && !kid->text.empty();
            if (!function && (kid->form != Form::Var || !kid->number)) continue;
            // With count at 0, "let x" becomes "x~1", and the next block's x "x~2". "~" is an
            // operator, so no name in a script can clash.
            const std::string name = rename ? kid->text + "~" + std::to_string(++count) : kid->text;
            if (!names.emplace(kid->text, name).second && !function)
                throw Error("'" + kid->text + "' is declared twice", kid->line);
        }
    }

    void Block(std::vector<Node*>& kids) {
        Names names;
        // This must come before Functions, which takes the names off the function nodes.
        Declared(kids, names, true);
        scopes.push_back(std::move(names));
        Functions(kids);
        Visit(kids);
        scopes.pop_back();
    }

    // Functions of a block become its variables, which have their values from its beginning.
    void Functions(std::vector<Node*>& kids) {
        // The order among the functions is kept, so the later of two with the same name is still
        // the one that remains.
        std::stable_partition(kids.begin(), kids.end(), [](Node* kid) { return kid && kid->form == Form::Function; });
        for (Node*& kid : kids) {
            if (!kid || kid->form != Form::Function) continue;
            module.nodes.push_back({Form::Var, kid->line, std::exchange(kid->text, {}), {kid}});
            kid = &module.nodes.back();
        }
    }

    void Visit(const std::vector<Node*>& kids) {
        for (Node* const kid : kids) Visit(kid);
    }
    void Visit(Node* node) {
        if (!node) return;
        switch (node->form) {
            case Form::Function:
                return Function({node->kids.begin(), node->kids.end() - 1}, node->kids.back());
            case Form::Block:
                return node->flag ? Visit(node->kids) : Block(node->kids);
            case Form::Loop: {
                Names names;
                // The scope covers condition, step and body. A missing first part is null, which
                // Declared skips.
                Declared({node->kids[0]}, names, true);
                scopes.push_back(std::move(names));
                Visit(node->kids);
                scopes.pop_back();
                return;
            }
            case Form::Select: {  // its branches are one block
                Visit(node->kids[0]);
                Names names;
                for (size_t i = 1; i < node->kids.size(); i++) Declared(node->kids[i]->kids[0]->kids, names, true);
                scopes.push_back(std::move(names));
                for (size_t i = 1; i < node->kids.size(); i++) {
                    Node& branch = *node->kids[i];
                    Functions(branch.kids[0]->kids);
                    Visit(branch.kids[0]->kids);
                    for (size_t n = 1; n < branch.kids.size(); n++) Visit(branch.kids[n]);
                }
                scopes.pop_back();
                return;
            }
            case Form::On: {
                Names names;
                if (node->kids[0]) names[node->kids[0]->text] = node->kids[0]->text + "~" + std::to_string(++count);
                scopes.push_back(std::move(names));
                Visit(node->kids);
                scopes.pop_back();
                return;
            }
            case Form::Var:
                // The variable now outlives its block, so without this "let x;" in a loop would
                // still hold the value of the previous round.
                if (node->number && !node->kids[0]) {  // empty again each time
                    module.nodes.push_back({Form::Undefined, node->line, {}, {}});
                    node->kids[0] = &module.nodes.back();
                }
                [[fallthrough]];
            case Form::Name:
                // The innermost scope wins. A name found in none is left unchanged.
                for (size_t i = scopes.size(); i--;)
                    if (const auto found = scopes[i].find(node->text); found != scopes[i].end()) {
                        node->text = found->second;
                        break;
                    }
                [[fallthrough]];
            default:
                Visit(node->kids);
        }
    }

    Module& module;
    std::vector<Names> scopes;
    // Runs on through the whole module, so new names never repeat between functions.
    int count = 0;
};

}  // namespace

void ResolveBlocks(Module& module) {
    Blocks(module).Run();
}

}  // namespace script
