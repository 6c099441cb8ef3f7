// What is only known once the whole script is read.
#include <algorithm>

#include "script/basic/BasicParser.h"

namespace script {

void Walk(const Node* node, const std::function<void(const Node&)>& visit) {
    if (!node) return;
    visit(*node);
    for (const Node* const kid : node->kids) Walk(kid, visit);
}

namespace {

// The variable that a place belongs to: "a" of "a(1).x".
const Node* RootOf(const Node* place) {
    while (place && (place->form == Form::Member || place->form == Form::Call) && !place->kids.empty())
        place = place->kids[0];
    return place && place->form == Form::Name ? place : nullptr;
}

// The records that this one consists of must be known before it.
void PutInOrder(Node* type, std::vector<Node*>& waiting, std::vector<Node*>& done) {
    const auto found = std::find(waiting.begin(), waiting.end(), type);
    if (found == waiting.end()) return;
    waiting.erase(found);
    if (type->type->form == Form::RecordType)
        for (const Node* const field : type->type->kids) {
            const Node* part = field->type;
            while (part && part->form == Form::ArrayType) part = part->kids[0];
            for (Node* const other : std::vector<Node*>(waiting))
                if (part && part->form == Form::NamedType && part->text == other->text)
                    PutInOrder(other, waiting, done);
        }
    done.push_back(type);
}

}  // namespace

void BasicParser::PutTypesInOrder() {
    // Enumerations and the like may stand inside of what uses them.
    std::stable_partition(types.begin(), types.end(),
                          [](const Node* type) { return type->type->form == Form::NamedType; });
    std::vector<Node*> ordered;
    while (!types.empty()) PutInOrder(types[0], types, ordered);
    constants.insert(constants.end(), ordered.begin(), ordered.end());
}

// "Dim dog As New Dog": the type gives way and gets a name of its own. Where no variable hides it, its name still means
// the type.
void BasicParser::SettleTypes() {
    const auto declares = [](const Node* root, const std::string& name) {
        bool found = false;
        const std::function<void(const Node*)> look = [&](const Node* node) {
            if (!node || (node != root && (node->form == Form::Function || node->form == Form::TypeName))) return;
            const bool names = node->form == Form::Var || node->form == Form::Param;
            const bool implies = node->form == Form::Assign || node->form == Form::Count || node->form == Form::Each;
            found |= names && node->text == name;
            found |= implies && node->kids[0]->form == Form::Name && node->kids[0]->text == name;
            for (const Node* const kid : node->kids) look(kid);
        };
        look(root);
        return found;
    };
    for (Node* const type : module.root->kids) {
        if (type->form != Form::TypeName) continue;
        const std::string old = type->text, changed = old + "~1";
        const bool everywhere = declares(module.root, old);
        bool hidden = everywhere;
        for (const Node* const one : routines) hidden |= declares(one, old);
        if (!hidden) continue;
        type->text = changed;
        const std::function<void(Node*, bool)> rename = [&](Node* node, bool hides) {
            if (!node) return;
            if (node->form == Form::Function) hides = everywhere || declares(node, old);
            const bool names = node->form == Form::NamedType || node->form == Form::ClassType ||
                               node->form == Form::On || (node->form == Form::Name && !hides);
            if (names && node->text == old) node->text = changed;
            if ((node->form == Form::New && node->kids[0]->text == old) ||
                (node->form == Form::Binary && (node->text == "is" || node->text == "as") &&
                 node->kids[1]->text == old))
                node->kids[node->form == Form::Binary]->text = changed;
            if (node->type) rename(node->type, hides);
            for (Node* const kid : node->kids) rename(kid, hides);
        };
        rename(module.root, everywhere);
    }
}

// Routines of the same name with other parameters need no word for it.
void BasicParser::SettleOverloads(const std::vector<Node*>& nodes) {
    std::map<std::string, Node*> known;
    for (Node* const node : nodes) {
        if (node->form != Form::Function) continue;
        Node*& first = known[node->text];
        if (first) first->number |= Overload, node->number |= Overload;
        first = node;
    }
}

// What "a()" leaves open: how many dimensions the array has shows where it is used.
void BasicParser::SettleArrays() {
    for (const auto& [variable, scope] : arrays) {
        size_t dimensions = 1;
        Walk(scope ? scope : module.root, [&, variable = variable](const Node& node) {
            const bool sized = node.form == Form::Assign && node.kids[1] && node.kids[1]->form == Form::Resize;
            if (node.form != Form::Call && !sized) return;
            const Node& name = *node.kids[0];
            if ((name.form != Form::Name && name.form != Form::Member) || name.text != variable->text) return;
            dimensions = std::max(dimensions, sized ? node.kids[1]->kids.size() / 2 : node.kids.size() - 1);
        });
        for (; dimensions > 1; dimensions--) variable->type = New(Form::ArrayType, {variable->type});
    }
}

// Classic Basic hands over variables, not their values. That matters only to a parameter that its routine changes, or
// hands on to one that does: all others take values.
void BasicParser::SettleParameters() {
    std::multimap<std::string, const Node*> known;
    for (const Node* const one : routines) known.emplace(one->text, one);
    for (bool changed = true; changed;) {
        changed = false;
        for (const Node* const one : routines) {
            for (size_t i = 0; i + 1 < one->kids.size(); i++) {
                Node& parameter = *one->kids[i];
                if (parameter.flag || !parameter.implied) continue;
                const auto is = [&](const Node* place) {
                    const Node* const root = RootOf(place);
                    return root && root->text == parameter.text;
                };
                Walk(one->kids.back(), [&](const Node& node) {
                    if ((node.form == Form::Assign && node.text != ":=") || node.form == Form::Count ||
                        node.form == Form::Each || node.form == Form::With)
                        parameter.flag |= is(node.kids[0]);
                    if (node.form != Form::Call || !node.kids[0]) return;
                    const auto [first, last] = known.equal_range(node.kids[0]->text);
                    for (auto callee = first; callee != last; ++callee)
                        for (size_t arg = 1; arg < node.kids.size() && arg < callee->second->kids.size(); arg++)
                            parameter.flag |= callee->second->kids[arg - 1]->flag && is(node.kids[arg]);
                });
                changed |= parameter.flag;
            }
        }
    }
}

}  // namespace script
