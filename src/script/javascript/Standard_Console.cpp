// How JavaScript's console.log shows what is in an object.
#include <algorithm>

#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string;
using std::string_view;

string Inside(const Task& task, Slot value, int depth);

// "{ a: 1, b: 'x' }", in lines of their own when that gets long.
string Bracketed(string_view open, const std::vector<string>& parts, string_view close, int depth) {
    if (parts.empty()) return string(open) + string(close);
    size_t length = open.size() + size_t(depth) * 2;
    bool lines = false;
    for (const string& part : parts) {
        length += part.size() + 2;
        lines |= part.find('\n') != string::npos;
    }
    lines |= length > 76;
    const string margin = "\n" + string(size_t(depth) * 2, ' ');
    string text(open);
    for (size_t i = 0; i < parts.size(); i++) text += (i ? "," : "") + (lines ? margin + "  " : " ") + parts[i];
    return text + (lines ? margin : " ") + string(close);
}

string Members(const Task& task, Slot value, int depth) {
    const Nested nested(task.machine, ObjectOf(value));
    if (nested.again) return "[Circular *1]";
    std::vector<string> parts;
    const auto* const items = As<Items>(value);
    if (items && items->type->element) {
        if (depth > 2) return "[Array]";
        const size_t count = items->slots.size();
        for (size_t i = 0; i < std::min<size_t>(count, 100); i++)
            parts.push_back(Inside(task, task.machine.GetAnyItem(value, RealSlot(double(i))), depth + 1));
        if (count > 100) parts.push_back("... " + std::to_string(count - 100) + " more items");
        const string name = IsTyped(items->type) ? items->type->name + "(" + std::to_string(count) + ") " : "";
        return Bracketed(name + "[", parts, "]", depth);
    }
    if (const auto* const collection = As<Collection>(value)) {
        for (const Collection::Entry& entry : collection->entries)
            if (!entry.gone && parts.size() < 100)
                parts.push_back(Inside(task, entry.key, depth + 1) +
                                (collection->pairs ? " => " + Inside(task, entry.value, depth + 1) : ""));
        return Bracketed((collection->pairs ? "Map(" : "Set(") + std::to_string(collection->Count()) + ") {", parts,
                         "}", depth);
    }
    const Slot type = task.Get(value, "constructor");
    string name = As<Closure>(type) ? As<Closure>(type)->function->entry : "";
    name = name.empty() || name == "Object" ? "" : name + " ";
    if (depth > 2) return "[" + (name.empty() ? "Object" : name.substr(0, name.size() - 1)) + "]";
    if (const auto* const map = As<Map>(value))
        for (const Map::Entry* const entry : map->Listed()) {
            const string_view key = entry->Name();
            if (key.starts_with('\1')) continue;
            const bool plain =
                std::all_of(key.begin(), key.end(), [](char c) { return IsLatin(c) || IsDigit(c) || c == '_'; });
            parts.push_back((plain ? string(key) : "'" + string(key) + "'") + ": " +
                            (entry->flags & Map::Accessor ? "[Getter/Setter]" : Inside(task, entry->value, depth + 1)));
        }
    return Bracketed(name + "{", parts, "}", depth);
}

string Inside(const Task& task, Slot value, int depth) {
    if (IsText(value)) {
        const string text = script::ToText(value);
        return text.find('\'') == string::npos ? "'" + text + "'" : "\"" + text + "\"";
    }
    if (const auto* const closure = As<Closure>(value)) {
        const string& name = closure->function->entry;
        return closure->function->isClass           ? "[class " + name + "]"
               : name.empty() || name == "function" ? "[Function (anonymous)]"
                                                    : "[Function: " + name + "]";
    }
    const auto* const map = As<Map>(value);
    const bool error = map && const_cast<Map*>(map)->Find("message");
    if (!IsObject(value) || As<Expression>(value) || error) return task.machine.TextOf(value);
    return Members(task, value, depth);
}

// "%s is %d": how many values behind the text were put into it.
size_t Format(const Task& task, string& line) {
    size_t used = 0;
    const string text = task.count > 1 && IsText(task.Arg(0)) ? task.Text(0) : "";
    for (size_t i = 0; i < text.size(); i++) {
        const char kind = text[i] == '%' && i + 1 < text.size() ? text[i + 1] : '\0';
        const bool value = kind && string_view("sdifoOj").find(kind) != string_view::npos && used + 1 < task.count;
        if (!value && kind != '%') {
            line += text[i];
            continue;
        }
        i++;
        if (!value) {
            line += '%';
            continue;
        }
        const Slot given = task.Arg(++used);
        if (kind == 'd' || kind == 'i' || kind == 'f') {
            const double number = ToNumber(given);
            line += ExactNumber(kind == 'i' ? std::trunc(number) : number);
        } else {
            line += kind == 's' ? task.machine.TextOf(given) : Inside(task, given, 0);
        }
    }
    return text.empty() ? 0 : used + 1;
}

Slot Log(Task& task) {
    string line;
    for (size_t i = Format(task, line); i < task.count; i++)
        line += (i ? " " : "") + (IsText(task.Arg(i)) ? task.Text(i) : Inside(task, task.Arg(i), 0));
    const Slot print = task.machine.Global(PrintGlobal);
    if (As<Closure>(print)) task.Ask(print, {task.NewText(line)});
    return Undefined;
}

Slot Alert(Task& task) {
    const Slot message = task.machine.Global(MessageGlobal);
    if (As<Closure>(message)) task.Ask(message, {task.NewText(task.count ? task.Text(0) : "")});
    return Undefined;
}

constexpr Method Global[] = {{"alert", Alert}};
constexpr Method OfConsole[] = {{"debug", Log}, {"error", Log}, {"info", Log}, {"log", Log}, {"warn", Log}};

}  // namespace

std::string Machine::Inspect(Slot value) {
    Slot args[1] = {Undefined};
    return Inside({{args, heap, objects, *this}, 0, *frames.back().function}, value, 0);
}

constinit const Methods ConsoleMethods = OfConsole, ConsoleFunctions = Global;

}  // namespace script
