// JavaScript's JSON, and how console.log shows what is in an object.
#include <algorithm>
#include <charconv>

#include "script/javascript/Standard.h"

namespace script {
namespace {

using std::string;
using std::string_view;

// Of an array all, also of elements that were never set.
Items* NamesIn(const Task& task, Slot value) {
    const auto* const items = As<Items>(value);
    if (!items || !items->type->element) return static_cast<Items*>(task.machine.List(value, true).o);
    Items* const names = task.NewArray();
    // An array of three gives "0", "1" and "2".
    for (size_t i = 0; i < items->slots.size(); i++) task.Add(names, task.NewText(std::to_string(i)));
    return names;
}

// Writer compares its text with this after each value, the inner ones included, so a huge result
// stops while it grows.
constexpr size_t Longest = 1 << 28;

// ---- Reading

class Reader {
public:
    // Keeps only a view, so the text must outlive the reader; Parse holds it in a local variable.
    Reader(const Task& task, string_view text) : task(task), text(text) {}

    Slot Run() {
        const Slot value = Value();
        // Behind the value only white space may follow.
        if (Peek()) Fail();
        return value;
    }

private:
    [[noreturn]] void Fail() const {
        // The message counts letters from 1, while "at" counts bytes from 0. For "[1,x]" it names
        // "x" as character 4.
        const size_t letter = LetterCount(text.substr(0, at));
        if (at >= text.size()) throw Error(Cause::Syntax, "This JSON text ends too early");
        throw Error(Cause::Syntax, "This is no JSON text: '" + string(LetterRange(text.substr(at), 0, 1)) +
                                       "' can't be its character " + std::to_string(letter + 1));
    }
    // Moves "at" over white space even if the caller then takes nothing. The zero at the end is
    // none of the characters that Take is asked for.
    char Peek() {
        while (at < text.size() && string_view(" \t\r\n").find(text[at]) != string_view::npos) at++;
        return at < text.size() ? text[at] : '\0';
    }
    bool Take(char c) {
        if (Peek() != c) return false;
        at++;
        return true;
    }
    Slot Word(string_view word, Slot value) {
        // Only the beginning is compared. In "truex" the word is accepted, and the "x" fails when
        // the caller looks for what comes next.
        if (!text.substr(at).starts_with(word)) Fail();
        at += word.size();
        return value;
    }

    Slot Value() {
        const char c = Peek();
        // Value calls itself through Array and ObjectOf, so this keeps deep texts from using up
        // the stack. The innermost value counts too: 499 arrays around a number are accepted, 500
        // are not.
        if (++depth > 500) throw Error(Cause::Syntax, "This JSON text is nested too deeply");
        const Slot value = c == '{'   ? ObjectOf()
                           : c == '[' ? Array()
                           : c == '"' ? task.NewText(Quoted())
                           : c == 't' ? Word("true", AnyBool(true))
                           : c == 'f' ? Word("false", AnyBool(false))
                           : c == 'n' ? Word("null", Null)
                                      : Number();
        depth--;
        return value;
    }
    // Also gets each character that begins no other value, and fails there, as digits() needs at
    // least one digit. The text is checked by hand, since JSON allows less than ToNumber might.
    Slot Number() {
        const size_t start = at;
        const auto digits = [&] {
            const size_t first = at;
            while (at < text.size() && isdigit(uint8_t(text[at]))) at++;
            if (at == first) Fail();
        };
        if (Peek() == '-') at++;
        // Nothing but one zero is taken, so in "012" the "12" is left over and fails in the
        // caller.
        if (at < text.size() && text[at] == '0')
            at++;
        else
            digits();
        if (at < text.size() && text[at] == '.') at++, digits();
        // Setting bit 32 turns "E" into "e", so one comparison serves both.
        if (at < text.size() && (text[at] | 32) == 'e') {
            at++;
            if (at < text.size() && (text[at] == '+' || text[at] == '-')) at++;
            digits();
        }
        return AnyNumber(ToNumber(task.NewText(text.substr(start, at - start))));
    }
    unsigned Hex() {
        unsigned code = 0;
        const char* const first = text.data() + at;
        // The length is checked first, so that from_chars stays inside the text. It must use up
        // all four characters: "12G4" stops at the third and fails.
        if (at + 4 > text.size() || std::from_chars(first, first + 4, code, 16).ptr != first + 4) Fail();
        at += 4;
        return code;
    }
    string Quoted() {
        string result;
        // Starts on the opening quote and ends behind the closing one. The cast to uint8_t
        // matters: as signed characters, the bytes of letters beyond ASCII would be negative and
        // would count as control characters.
        for (at++;; at++) {
            if (at >= text.size() || uint8_t(text[at]) < ' ') Fail();
            if (text[at] == '"') break;
            if (text[at] != '\\') {
                result += text[at];
                continue;
            }
            // The two tables belong together by position: "n" is at 5 in the first, and the line
            // break is at 5 in the second. A new entry must go into both at the same place.
            static constexpr string_view from = "\"\\/bfnrt", to = "\"\\/\b\f\n\r\t";
            const char c = ++at < text.size() ? text[at] : '\0';
            if (const size_t found = from.find(c); c && found != string_view::npos) {
                result += to[found];
            } else if (c == 'u') {
                at++;
                unsigned code = Hex();
                // Letters beyond 0xFFFF are written as two halves. For D83D and DE00 this is
                // 0x10000 + 0x3D * 0x400 + 0x200 = 0x1F600.
                if (code >= 0xD800 && code < 0xDC00 && text.substr(at, 2) == "\\u") {
                    at += 2;
                    code = 0x10000 + (code - 0xD800) * 0x400 + (Hex() - 0xDC00) % 0x400;
                }
                // Half of a pair without its other half is no letter that UTF-8 can hold, so
                // U+FFFD takes its place.
                result += LetterText(code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
                // Hex already stands behind the last digit, and the loop is about to add one more.
                at--;
            } else {
                Fail();
            }
        }
        at++;
        return result;
    }
    Slot Array() {
        Items* const list = task.NewArray();
        at++;
        // The empty array is handled first, because the loop wants a value after every comma. That
        // also makes "[1,]" fail at its bracket.
        if (Take(']')) return AnyObject(list);
        do task.Add(list, Value());
        while (Take(','));
        if (!Take(']')) Fail();
        return AnyObject(list);
    }
    // Inside this class the name hides the ObjectOf that takes a Slot. As after each comma a
    // quoted name must come, a comma before the closing brace fails.
    Slot ObjectOf() {
        Map* const map = task.heap.NewMap();
        at++;
        if (Take('}')) return AnyObject(map);
        do {
            if (Peek() != '"') Fail();
            const Slot name = task.heap.NewText(Quoted());
            if (!Take(':')) Fail();
            map->Put(task.heap, name, Value());
        } while (Take(','));
        if (!Take('}')) Fail();
        return AnyObject(map);
    }

    const Task& task;
    const string_view text;
    size_t at = 0;
    int depth = 0;
};

// Asks the script's function about every value, the inner ones first.
Slot Revived(const Task& task, Slot holder, Slot name) {
    const Slot value = task.machine.GetAnyItem(holder, name);
    if (IsObject(value) && !IsText(value)) {
        const Nested nested(task.machine, ObjectOf(value));
        const Held keepValue(ObjectOf(value));
        // The names are listed before the function is asked, so members that it adds to this
        // object meanwhile aren't visited.
        auto* const names = NamesIn(task, value);
        const Held keep(names);
        for (const Slot one : names->slots) {
            const Slot changed = Revived(task, value, one);
            // Undefined takes the member away: if the function returns it for "b", {"a":1,"b":2}
            // becomes {"a":1}.
            if (changed.bits == Undefined.bits)
                task.machine.Delete(value, one);
            else
                task.machine.SetAnyItem(value, one, changed);
        }
    }
    // Comes after the loop, so the function sees the value with its members already changed. The
    // holder is its "this".
    return task.Ask(task.Arg(1), {IsText(name) ? name : task.NewText(task.machine.TextOf(name)), value}, holder);
}
Slot Parse(Task& task) {
    const string text = task.Text(0);
    const Slot value = Reader(task, text).Run();
    if (!As<Closure>(task.Arg(1))) return value;
    // The outermost value needs a holder too, since the function is asked about it like any other
    // and may replace it.
    Map* const holder = task.heap.NewMap();
    const Held keep(holder);
    holder->Put(task.heap, "", value);
    return Revived(task, AnyObject(holder), AnyObject(nullptr));
}

// ---- Writing

void Quote(string& to, string_view text) {
    to += '"';
    // The two tables go together by position, as in Reader::Quoted. Bytes from 0x80 on are copied,
    // so letters beyond ASCII stay readable.
    for (const char c : text) {
        static constexpr string_view from = "\"\\\b\f\n\r\t", as = "\"\\bfnrt";
        if (const size_t found = from.find(c); found != string_view::npos) {
            to += '\\';
            to += as[found];
        } else if (uint8_t(c) < ' ') {
            char code[8];
            snprintf(code, sizeof code, "\\u%04x", unsigned(c));
            to += code;
        } else {
            to += c;
        }
    }
    to += '"';
}

// Writes a value and all that is in it: Value decides what a value becomes and calls Inner for
// objects, which calls Value again for each member. Both append to the same "text", and "indent"
// follows the current depth. The constructor reads the second and third argument of the script's
// call, so a writer serves one call of Stringify.
class Writer {
public:
    explicit Writer(const Task& task) : task(task) {
        if (As<Closure>(task.Arg(1))) function = task.Arg(1);
        if (const auto* const names = As<Items>(task.Arg(1)))
            for (const Slot name : names->slots) only.push_back(task.machine.TextOf(name));
        // Kept apart from "only", because an empty list of names lets no member through, while no
        // list lets all of them through.
        limited = As<Items>(task.Arg(1));
        // A number gives at most ten spaces: 15 becomes 10, and -1 becomes none. Of a text, the
        // first ten letters are used.
        if (IsNumber(task.Arg(2))) step = string(size_t(std::clamp(task.Whole(2), 0.0, 10.0)), ' ');
        if (IsText(task.Arg(2))) step = LetterRange(task.Text(2), 0, 10);
    }

    // False: there is nothing to write for this value.
    bool Value(Slot holder, string_view name, Slot value) {
        const Slot key = task.NewText(name);
        const Held keepKey(ObjectOf(key)), keepValue(IsObject(value) ? ObjectOf(value) : nullptr);
        if (IsObject(value) && !IsText(value)) {
            // "toJSON" comes before the script's function, which therefore gets its answer and not
            // the object.
            const Slot method = task.Get(value, "toJSON");
            if (As<Closure>(method)) value = task.Ask(method, {key}, value);
        }
        if (function.bits != Undefined.bits) value = task.Ask(function, {key, value}, holder);
        if (IsNumber(value)) {
            // JSON has no NaN and no infinity.
            text += std::isfinite(value.d) ? ExactNumber(value.d) : "null";
        } else if (IsText(value)) {
            Quote(text, View({.o = ObjectOf(value)}));
        } else if (value.bits == Undefined.bits || As<Closure>(value)) {
            // The caller decides what this means: Inner writes "null" in an array and leaves the
            // member out of an object, and Stringify returns undefined.
            return false;
        } else if (!IsObject(value)) {
            text += Tag(value) == TagHost ? "{}" : script::ToText(value);
        } else {
            const Held keep(ObjectOf(value));
            Inner(value);
        }
        if (text.size() > Longest) throw Error(Cause::Range, "This text gets too long");
        return true;
    }
    string text;

private:
    void Inner(Slot value) {
        const Nested nested(task.machine, ObjectOf(value));
        // Without this, an object that contains itself would be written without end.
        if (nested.again) throw Error(Cause::Conversion, "JSON can't have an object that holds itself");
        const auto* const items = As<Items>(value);
        // Typed arrays are written like objects, with their positions as names.
        const bool list = items && items->type->element && !IsTyped(items->type);
        Items* const names = NamesIn(task, value);
        const Held keep(names);
        bool first = true;
        text += list ? '[' : '{';
        indent += step;
        for (size_t i = 0; i < names->slots.size(); i++) {
            const string name = task.machine.TextOf(names->slots[i]);
            if (!list && limited && std::find(only.begin(), only.end(), name) == only.end()) continue;
            if (!list && !OwnedBy(value, name)) continue;
            // Comma, line break and name are written before it is known whether the value gives
            // anything. For {a: undefined, b: 1} the text is cut back from {"a": to {, and "first"
            // stays true, so that no comma comes before "b".
            const size_t before = text.size();
            if (!first) text += ',';
            if (!step.empty()) text += '\n' + indent;
            if (!list) {
                Quote(text, name);
                text += step.empty() ? ":" : ": ";
            }
            const bool written = Value(value, name, task.machine.GetAnyItem(value, names->slots[i]));
            if (!written && list) text += "null";
            if (!written && !list)
                text.resize(before);
            else
                first = false;
        }
        // Must take off exactly what was added before the loop, or all that follows would be
        // indented wrongly.
        indent.resize(indent.size() - step.size());
        // If no member was written, the brackets stay together, without a line break between them.
        if (!first && !step.empty()) text += '\n' + indent;
        text += list ? ']' : '}';
    }
    // Only for a Map is it checked whether the name is its own; other objects pass with everything
    // that NamesIn lists.
    bool OwnedBy(Slot object, string_view name) const {
        auto* const map = As<Map>(object);
        return !map || map->Find(name);
    }

    const Task& task;
    // Undefined means that the script gave no function.
    Slot function = Undefined;
    std::vector<string> only;
    bool limited;
    // "step" is added for one level; "indent" is what all the open levels add up to.
    string step, indent;
};

Slot Stringify(Task& task) {
    Writer writer(task);
    Map* const holder = task.heap.NewMap();
    const Held keep(holder);
    holder->Put(task.heap, "", task.Arg(0));
    // The value lies in a holder under an empty name, so that the script's function gets a "this"
    // for the outermost value as well.
    return writer.Value(AnyObject(holder), "", task.Arg(0)) ? task.NewText(writer.text) : Undefined;
}

constexpr Method OfJson[] = {{"parse", Parse}, {"stringify", Stringify}};

// ---- console

string Inside(const Task& task, Slot value, int depth);

// "{ a: 1, b: 'x' }", in lines of their own when that gets long.
string Bracketed(string_view open, const std::vector<string>& parts, string_view close, int depth) {
    if (parts.empty()) return string(open) + string(close);
    // Estimates the line: the indent, the opening and each part with two characters for comma and
    // space. "a: 1" and "b: 'x'" at depth 0 make 1 + 6 + 8 = 15, far below 76. A part that already
    // has several lines forces lines for all.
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
    // Ends the recursion for an object that is being shown further out.
    if (nested.again) return "[Circular *1]";
    std::vector<string> parts;
    const auto* const items = As<Items>(value);
    if (items && items->type->element) {
        // Depths 0, 1 and 2 are shown in full; an array further in is only named.
        if (depth > 2) return "[Array]";
        const size_t count = items->slots.size();
        // Of 250 elements the first 100 are shown, followed by "... 150 more items".
        for (size_t i = 0; i < std::min<size_t>(count, 100); i++)
            parts.push_back(Inside(task, task.machine.GetAnyItem(value, RealSlot(double(i))), depth + 1));
        if (count > 100) parts.push_back("... " + std::to_string(count - 100) + " more items");
        const string name = IsTyped(items->type) ? items->type->name + "(" + std::to_string(count) + ") " : "";
        return Bracketed(name + "[", parts, "]", depth);
    }
    if (const auto* const collection = As<Collection>(value)) {
        // Removed entries can still be in the list, only marked as gone, so they are skipped and
        // the heading asks Count().
        for (const Collection::Entry& entry : collection->entries)
            if (!entry.gone && parts.size() < 100)
                parts.push_back(Inside(task, entry.key, depth + 1) +
                                (collection->pairs ? " => " + Inside(task, entry.value, depth + 1) : ""));
        return Bracketed((collection->pairs ? "Map(" : "Set(") + std::to_string(collection->Count()) + ") {", parts,
                         "}", depth);
    }
    // The name is needed for the short form and the long one alike. "Object" is left out, as it
    // tells nothing; others get a space behind them, which the short form cuts off again.
    const Slot type = task.Get(value, "constructor");
    string name = As<Closure>(type) ? As<Closure>(type)->function->entry : "";
    name = name.empty() || name == "Object" ? "" : name + " ";
    if (depth > 2) return "[" + (name.empty() ? "Object" : name.substr(0, name.size() - 1)) + "]";
    if (const auto* const map = As<Map>(value))
        for (const Map::Entry* const entry : map->Listed()) {
            const string_view key = entry->Name();
            if (key.starts_with('\1')) continue;
            // Other names are put in quotes: "a-b" is shown as 'a-b'. The cast is needed because
            // isalnum must not get negative values.
            const bool plain =
                std::all_of(key.begin(), key.end(), [](char c) { return isalnum(uint8_t(c)) || c == '_'; });
            // A getter is only named and not called, so showing an object doesn't run the script's
            // code here.
            parts.push_back((plain ? string(key) : "'" + string(key) + "'") + ": " +
                            (entry->flags & Map::Accessor ? "[Getter/Setter]" : Inside(task, entry->value, depth + 1)));
        }
    return Bracketed(name + "{", parts, "}", depth);
}

string Inside(const Task& task, Slot value, int depth) {
    if (IsText(value)) {
        const string text = script::ToText(value);
        // Double quotes are used only if the text has a single one in it. Nothing inside is
        // escaped.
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
    // These are shown by their own text. All other objects go to Members, which comes back here
    // for each member, one level deeper.
    if (!IsObject(value) || As<Expression>(value) || error) return task.machine.TextOf(value);
    return Members(task, value, depth);
}

// "%s is %d": how many values behind the text were put into it.
size_t Format(const Task& task, string& line) {
    size_t used = 0;
    // Without a text in front, or with nothing behind it, 0 is returned, and Log shows all values
    // in the usual way.
    const string text = task.count > 1 && IsText(task.Arg(0)) ? task.Text(0) : "";
    for (size_t i = 0; i < text.size(); i++) {
        const char kind = text[i] == '%' && i + 1 < text.size() ? text[i + 1] : '\0';
        // A sign without a value left for it stays in the line as it was written, while "%%" gives
        // one "%".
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
        // Counts up first, because value 0 is the text itself.
        const Slot given = task.Arg(++used);
        if (kind == 'd' || kind == 'i' || kind == 'f') {
            const double number = ToNumber(given);
            // "%i" cuts off the fraction: 7.9 gives 7, and -7.9 gives -7.
            line += ExactNumber(kind == 'i' ? std::trunc(number) : number);
        } else {
            line += kind == 's' ? task.machine.TextOf(given) : Inside(task, given, 0);
        }
    }
    // Counts the text too, so Log can go on from there: for "%s is %d", "a", 5, 7 the line is "a
    // is 5", the result is 3, and Log adds " 7".
    return text.empty() ? 0 : used + 1;
}

Slot Log(Task& task) {
    string line;
    // Texts given directly are written without quotes; those inside objects get them from Inside.
    for (size_t i = Format(task, line); i < task.count; i++)
        line += (i ? " " : "") + (IsText(task.Arg(i)) ? task.Text(i) : Inside(task, task.Arg(i), 0));
    // The finished line goes to the function in this global. If there is none, nothing is printed
    // and the script just goes on.
    const Slot print = task.machine.Global(PrintGlobal);
    if (As<Closure>(print)) task.Ask(print, {task.NewText(line)});
    return Undefined;
}
constexpr Method Global[] = {{"alert", Log}};
// All of these share Log, so the line doesn't tell which one was called.
constexpr Method OfConsole[] = {{"debug", Log}, {"error", Log}, {"info", Log}, {"log", Log}, {"warn", Log}};

}  // namespace

std::string Machine::Inspect(Slot value) {
    // Members needs a Task, so one is made by hand with no arguments and the function of the
    // current frame. There must be a frame, as frames.back() is read.
    Slot args[1] = {Undefined};
    return Inside({{args, heap, objects, *this}, 0, *frames.back().function}, value, 0);
}

// With constinit these must be ready before any code runs, so other files can use them even while
// their own globals are being set up.
constinit const Methods JsonMethods = OfJson, ConsoleMethods = OfConsole, ConsoleFunctions = Global;

}  // namespace script
