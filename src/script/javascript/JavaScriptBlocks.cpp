/*
 * Rewrites the finished tree of a script so that variables of a block become variables of the
 * function around it, under names that can't clash. Run first notes which names get a value
 * anywhere, then Function, Block and Visit walk down the tree with a stack of scopes, each a map
 * from the name in the source to the one in the tree. A scope is filled before its statements are
 * visited, so a use in front of the declaration finds it as well. New nodes go to the end of
 * module.nodes, a deque, where pointers to older nodes stay good.
 */
#include <algorithm>
#include <map>
#include <set>

#include "script/compiler/Parser.h"

namespace script {
namespace {

// The compiler knows only variables of whole functions. Those of a block become such ones under another name.
class Blocks {
public:
    explicit Blocks(Module& module) : module(module) {}
    void Run() {
        // This pass must be over before Function starts: Replaced needs the names, and the nodes
        // added later would spoil the iterators of this loop. A "var" counts only if it has a
        // value, as "var f;" leaves a function f as it is.
        for (const Node& node : module.nodes) {
            const bool sets = node.form == Form::Assign || node.form == Form::Step;
            if (sets && node.kids[0]->form == Form::Name) assigned.insert(node.kids[0]->text);
            if (node.form == Form::Var && !node.number && !node.kids.empty() && node.kids[0])
                assigned.insert(node.text);
        }
        Function({}, module.root);
        // What functions only assign to is a variable of the whole script.
        for (Node* const name : unknown) {
            // The name node is the very one in the function's own assignment, so both keep the
            // same text.
            module.nodes.push_back({Form::Assign, name->line, "=", {name, nullptr}});
            module.nodes.push_back({Form::Nothing, name->line, {}, {&module.nodes.back()}});
            module.root->kids.push_back(&module.nodes.back());
        }
    }

private:
    using Names = std::map<std::string, std::string, std::less<>>;

    void Function(const std::vector<Node*>& parameters, Node* body, const std::string& own = {}) {
        // Only loops within this function count for its blocks; the one that the function itself
        // stands in is put back at the end.
        const int loopsAround = std::exchange(loops, 0);
        Names names;
        if (!own.empty()) names[own] = own;
        for (const Node* const parameter : parameters) names[parameter->text] = parameter->text;
        // Replaced comes first, because the Var nodes that it makes have to be found by Variables.
        // Names of this level stay as they are, which is why Declared gets false here: in "let x =
        // 1; { let x = 2; }" the outer one stays "x" and the inner one becomes "x~1".
        Replaced(body->kids);
        Variables(body, names);
        Declared(body->kids, names, false);
        scopes.push_back(std::move(names));
        Visit(parameters);
        // The kids and not the body itself, which is a Block: as such it would get a scope of its
        // own and new names.
        Visit(body->kids);
        scopes.pop_back();
        loops = loopsAround;
    }

    // "var" belongs to the function, wherever it stands.
    static void Variables(const Node* node, Names& names) {
        if (!node || node->form == Form::Function) return;
        if (node->form == Form::Var && !node->number) names[node->text] = node->text;
        for (const Node* const kid : node->kids) Variables(kid, names);
    }

    // What these statements declare for themselves.
    void Declared(const std::vector<Node*>& kids, Names& names, bool rename) {
        for (Node* const kid : kids) {
            if (!kid) continue;
            // A Block with the flag set only groups statements and opens no scope, so its
            // declarations belong to the list around it.
            if (kid->form == Form::Block && kid->flag) Declared(kid->kids, names, rename);
            const bool function = kid->form == Form::Function && !kid->text.empty();
            if (!function && (kid->form != Form::Var || !kid->number)) continue;
            const std::string name = rename ? kid->text + "~" + std::to_string(++count) : kid->text;
            // Two functions of one name are allowed: the first gives the name "f~1", the "f~2" of
            // the second is dropped, and both become assignments to "f~1", of which the later one
            // counts. A "let" whose name is already there raises. No name in a source contains
            // "~", so the new ones are unique.
            if (!names.emplace(kid->text, name).second && !function)
                throw Error("'" + kid->text + "' is declared twice", kid->line);
        }
    }

    void Block(std::vector<Node*>& kids) {
        Names names;
        Declared(kids, names, true);
        scopes.push_back(std::move(names));
        // Must follow Declared, which knows a function by its text; Functions moves that text to a
        // Var whose number is 0, and Declared would pass over it.
        Functions(kids);
        Visit(kids);
        // Last, so that the Renew nodes stand in front of the functions too, which may hold on to
        // these variables.
        Renew(kids, scopes.back());
        scopes.pop_back();
    }

    // Each turn of a loop has variables of its own.
    void Renew(std::vector<Node*>& kids, const Names& names) {
        // Outside of loops a block gets no Renew nodes.
        if (!loops) return;
        for (const auto& [name, renamed] : names) {
            module.nodes.push_back({Form::Renew, LineOf(kids), renamed, {}});
            kids.insert(kids.begin(), &module.nodes.back());
        }
    }
    static int LineOf(const std::vector<Node*>& kids) {
        for (const Node* const kid : kids)
            if (kid) return kid->line;
        return 0;
    }

    // Functions of a block become its variables, which have their values from its beginning.
    void Functions(std::vector<Node*>& kids) {
        // Functions move to the front and keep their order, so that they can be called above the
        // place where they are written and the last of several equal ones wins.
        std::stable_partition(kids.begin(), kids.end(), [](Node* kid) { return kid && kid->form == Form::Function; });
        for (Node*& kid : kids) {
            if (!kid || kid->form != Form::Function) continue;
            kid->entry = kid->text;
            // Entry keeps the name for the inside of the function. The new Var has the number 0
            // like a "var", but Variables has already gone through the function around it, so it
            // stays a variable of the block.
            module.nodes.push_back({Form::Var, kid->line, std::exchange(kid->text, {}), {kid}});
            kid = &module.nodes.back();
        }
    }

    // A function that is declared again, or gets another value, is a variable as well.
    void Replaced(std::vector<Node*>& kids) {
        std::map<std::string, int> times;
        for (const Node* const kid : kids)
            if (kid && kid->form == Form::Function) times[kid->text]++;
        std::vector<Node*> variables;
        for (Node*& kid : kids) {
            // Assigned knows nothing of scopes: one "f = 1" anywhere in the module turns each
            // function f that is declared directly in a function's body into a variable.
            if (!kid || kid->form != Form::Function || (times[kid->text] < 2 && !assigned.contains(kid->text)))
                continue;
            module.nodes.push_back({Form::Var, kid->line, kid->text, {kid}});
            // Unlike in Functions, entry is left alone: the body then finds the name in the scopes
            // around it, and with it the variable and its later values.
            kid->owner = std::exchange(kid->text, {});
            variables.push_back(&module.nodes.back());
            kid = nullptr;
        }
        // Closes the gaps before the new variables go to the front, in the order in which they
        // were written.
        std::erase(kids, nullptr);
        kids.insert(kids.begin(), variables.begin(), variables.end());
    }

    void Visit(const std::vector<Node*>& kids) {
        for (Node* const kid : kids) Visit(kid);
    }
    void Visit(Node* node) {
        if (!node) return;
        switch (node->form) {
            case Form::Function:
                // The last kid is the body, all before it are parameters. Only a plain function
                // passes its entry on as a name known inside.
                return Function({node->kids.begin(), node->kids.end() - 1}, node->kids.back(),
                                node->number == PlainFunction ? node->entry : "");
            case Form::ClassOf: {  // a name of its own inside
                Names names;
                Node* const own = node->kids[1];
                // The Var in kids[1] gets its new name when the kids are visited, through this
                // scope, and so do the uses inside the class.
                if (own && own->form == Form::Var) names[own->text] = own->text + "~" + std::to_string(++count);
                scopes.push_back(std::move(names));
                Visit(node->kids);
                scopes.pop_back();
                return;
            }
            case Form::While:
            case Form::Repeat:
            case Form::Each:
                loops++;
                Visit(node->kids);
                loops--;
                return;
            case Form::Block:
                return node->flag ? Visit(node->kids) : Block(node->kids);
            case Form::Loop: {
                Names names;
                // The variables of the head have a scope around that of the body: in "for (let i =
                // 0; ...) { let i; }" they become "i~1" and "i~2".
                Declared({node->kids[0]}, names, true);
                scopes.push_back(std::move(names));
                loops++;
                Visit(node->kids);
                loops--;
                scopes.pop_back();
                return;
            }
            case Form::Select: {  // its branches are one block
                // Visited before the scope is there, so that the value in the head sees only the
                // names outside.
                Visit(node->kids[0]);
                Names names;
                for (size_t i = 1; i < node->kids.size(); i++) {
                    // All branches are declared before the first is visited: "case 2" may use a
                    // variable that "case 1" declares, and a second "let x" in another branch
                    // raises.
                    Declared(node->kids[i]->kids[0]->kids, names, true);
                    RenewWhenDeclared(node->kids[i]->kids[0]->kids);
                }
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
                // What is caught has a name of its own here and hides an equal one outside.
                if (node->kids[0]) names[node->kids[0]->text] = node->kids[0]->text + "~" + std::to_string(++count);
                scopes.push_back(std::move(names));
                Visit(node->kids);
                scopes.pop_back();
                return;
            }
            case Form::Var:
                // Only for "let" and the like; a "var" without a value keeps what it has.
                if (node->number && !node->kids[0]) {  // empty again each time
                    module.nodes.push_back({Form::Undefined, node->line, {}, {}});
                    node->kids[0] = &module.nodes.back();
                }
                [[fallthrough]];
            case Form::Name:
                Resolve(node);
                return Visit(node->kids);
            case Form::Assign:
                // Resolve has already renamed the name when it returns true. Names that are only
                // read and not found stay as they are and don't get into unknown.
                if (node->kids[0] && node->kids[0]->form == Form::Name && !Resolve(node->kids[0])) {
                    unknown.push_back(node->kids[0]);
                    return Visit(node->kids[1]);
                }
                if (node->kids[0] && node->kids[0]->form != Form::Name) Visit(node->kids[0]);
                return Visit(node->kids[1]);
            default:
                Visit(node->kids);
        }
    }

    // A Renew at the head of one branch would be passed over when another is entered, so the
    // declaration itself is marked. The mark must not be 0, which would make it a "var".
    static void RenewWhenDeclared(const std::vector<Node*>& kids) {
        for (Node* const kid : kids) {
            if (kid && kid->form == Form::Block && kid->flag) RenewWhenDeclared(kid->kids);
            if (kid && kid->form == Form::Var && kid->number) kid->number = 2;
        }
    }

    // Goes from the innermost scope outwards and writes the new name into the node. False: no
    // scope knows it, and the text is unchanged.
    bool Resolve(Node* name) {
        for (size_t i = scopes.size(); i--;)
            if (const auto found = scopes[i].find(name->text); found != scopes[i].end()) {
                name->text = found->second;
                return true;
            }
        return false;
    }

    Module& module;
    std::vector<Names> scopes;
    std::vector<Node*> unknown;
    std::set<std::string, std::less<>> assigned;
    int count = 0, loops = 0;
};

}  // namespace

// To be called once, when the tree is complete and root is set: a second run would rename "x~1"
// again.
void ResolveBlocks(Module& module) {
    Blocks(module).Run();
}

}  // namespace script
