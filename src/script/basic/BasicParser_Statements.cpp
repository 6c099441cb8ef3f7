/*
 * Reads Basic statements from the token list and builds their tree. A block is read line by line
 * up to the words that close it, which are left for the caller. Declarations may add several nodes
 * to the block, other statements fill one node made beforehand, and what begins with no known word
 * is taken as an assignment or a call. The methods share one cursor. Fields carry news from one
 * statement to another: a "Next j, i" that closes further loops, the innermost Try and With, and
 * printed text whose line isn't finished, which is settled after the last statement.
 */
#include "script/basic/BasicParser.h"

namespace script {

// Gives back the same node, so a caller can return it at once. Only these three fields change: a
// flag that was set earlier, as Plain does for GoSub, survives.
Node* BasicParser::Put(Node* node, Form form, std::vector<Node*> kids, std::string text) {
    node->form = form;
    node->kids = std::move(kids);
    node->text = std::move(text);
    return node;
}

namespace {
std::string Titled(std::string words) {  // "end if": "End If"
    for (size_t i = 0; i < words.size(); i++)
        if (!i || words[i - 1] == ' ') words[i] = char(words[i] & ~32);
    return words;
}
}  // namespace

// Up to what closes the block ("end if", "next"), or one of the others. That is left to be read.
Node* BasicParser::Statements(const std::string& close, Ends others) {
    // Kept for the errors below: a missing end is noticed much further down, but the place where
    // the block began helps to find it.
    const int line = now->line;
    Node* const block = New(Form::Block);
    for (;;) {
        SkipLines();
        // Comes before the search for the closing word, so that the number in "100 Next" doesn't
        // hide the "Next".
        ReadLabel(block);
        if (now->kind == TokenKind::End)
            throw Error("'" + Titled(close) + "' is missing: what begins here never ends", line);
        // "End" alone is a statement that ends the program; a name behind it makes it the end of a
        // block. Both words are then compared as one text.
        const bool ends = Is("end") && now[1].kind == TokenKind::Name;
        const std::string found = ends ? "end " + now[1].text : now->kind == TokenKind::Name ? now->text : "";
        if (found == close) return block;
        for (const std::string_view other : others)
            if (found == other) return block;
        // A routine or class that begins inside a block shows that an end was forgotten, and
        // failing here is closer to the mistake than the end of the text. A name must follow, so
        // "property = 3" is still an assignment.
        for (const char* const word : {"sub", "function", "class", "property", "private", "public"})
            if (Is(word) && now[1].kind == TokenKind::Name)
                Fail("'" + Titled(now->text) + "' can't begin in here: something above has no end");
        // Words that close a block, but not this one. Single words count only without a sign
        // behind them, since "next = 5" uses a variable of that name.
        for (const char* const word : {"next", "loop", "wend", "else", "elseif", "case", "catch", "finally"})
            if (ends || (found == word && now[1].kind != TokenKind::Sign))
                Fail("'" + Titled(close) + "' is expected here for line " + std::to_string(line) + ", not '" +
                     Titled(found) + "'");
        Statement(block);
        // The loop just read ended with "Next j, i" and the cursor stands at "i". That closes this
        // block too, with no other "Next" to be found.
        if (nextGoesOn) return block;
        EndLine();
    }
}

Node* BasicParser::Until(const std::string& word) {
    Node* const block = Statements("end " + word);
    now += 2;
    return block;
}

// Labels are names or numbers at the beginning of a line.
void BasicParser::ReadLabel(Node* block) {
    // A number only has to be the first in its line, a name also needs a ":" that touches it. The
    // token before is looked at, so one has to exist.
    if ((now->kind == TokenKind::Int && now[-1].kind == TokenKind::Line) ||
        (now->kind == TokenKind::Name && now[1].kind == TokenKind::Sign && now[1].text == ":" && !now[1].apart &&
         now[-1].kind == TokenKind::Line && !Is("else"))) {  // a label
        block->kids.push_back(New(Form::Label, {}, now->text));
        Next();
    }
}

// Adds to the block instead of returning a node, because "Erase a, b" makes more than one. The
// declaring words count only when a name follows; "const = 3" goes on to Plain as an assignment.
void BasicParser::Statement(Node* block) {
    ReadLabel(block);
    if (AtEnd()) return;
    const bool named = now[1].kind == TokenKind::Name;
    if ((Is("dim") || Is("static")) && named) {
        const bool isStatic = Is("static");
        Next();
        return Variables(block, isStatic);
    }
    if (Is("const") && named) {
        Next();
        return Constants(block);
    }
    if (Is("redim") && named) {
        Next();
        const bool preserve = Accept("preserve");
        do block->kids.push_back(Resize(preserve));
        while (Accept(","));
        return;
    }
    if (Is("erase") && named) {
        Next();
        do block->kids.push_back(Erase());
        while (Accept(","));
        return;
    }
    block->kids.push_back(Plain(New(Form::Nothing)));
}

// Fills the given node according to the first word. For and Try may return a new block around it,
// so callers have to use the result and not the node they passed in.
Node* BasicParser::Plain(Node* start) {
    const Deeper deeper(*this);
    for (const char* const word : {"next", "loop", "wend", "else", "elseif", "case"})
        if (Is(word) && now[1].kind != TokenKind::Sign) Fail(Found() + " ends nothing that is open here");
    if (Is("end") && now[1].kind == TokenKind::Name) Fail("'end " + now[1].text + "' ends nothing that is open here");
    if (Accept("if")) return If(start);
    if (Accept("while")) {
        Node* const condition = Expression();
        Node* const body = Statements("end while", {"wend"});
        now += Is("wend") ? 1 : 2;
        return Put(start, Form::While, {condition, body}, "while");
    }
    if (Accept("do")) return Do(start);
    if (Accept("for")) return For(start);
    if (Accept2("select", "case")) return Select(start);
    if (Is("try") && now[1].kind == TokenKind::Line) return Try(start);
    // "With .Font" has a gap before the point and begins a block; "with.Font" is a member of
    // something called "with".
    if (Is("with") && (now[1].kind != TokenKind::Sign || (now[1].text == "." && now[1].apart))) return With(start);
    if (Is("using") && now[1].kind == TokenKind::Name) {
        Next();
        Put(start, Form::Block, {});
        Variables(start, false);
        start->kids.push_back(Until("using"));
        return start;
    }
    if (Accept("end") || (Is("stop") && now[1].kind == TokenKind::Line && Accept("stop")))
        return Put(start, Form::Evaluate, {New(Form::Call, {Named("(end)")})});
    if (Accept("throw")) return Put(start, Form::Raise, {AtEnd() ? nullptr : Expression()});
    if (Accept("return")) return Put(start, Form::Return, {AtEnd() ? nullptr : Expression()});
    if ((Is("exit") || Is("continue")) && now[1].kind == TokenKind::Name) return Leave(start);
    if (Is("on") && now[1].kind != TokenKind::Sign) return OnError(start);
    if (Is("resume") && now[1].kind != TokenKind::Sign) {
        Next();
        // "Resume" and "Resume 0" both end up with an empty text, "Resume Next" with "next". An
        // "Else" belongs to the If in whose line this stands.
        std::string label = AtEnd() || Is("else") ? "" : now->text;
        if (!label.empty()) Next();
        return Put(start, Form::Resume, {}, label == "0" ? "" : label);
    }
    if ((Is("goto") || Is("gosub")) && now[1].kind != TokenKind::Sign) {
        // Set before GoTo fills the node, which leaves the flag alone. It tells GoSub from GoTo.
        start->flag = Is("gosub");
        Next();
        return GoTo(start);
    }
    if (Accept2("go", "to")) return GoTo(start);
    return Simple(start);
}

Node* BasicParser::GoTo(Node* start) {
    if (now->kind != TokenKind::Name && now->kind != TokenKind::Int) Fail("A label is expected, not " + Found());
    Put(start, Form::Goto, {}, now->text);
    Next();
    return start;
}

// On x GoSub First, Second
Node* BasicParser::GoToNumbered(Node* start) {
    Put(start, Form::Select, {Expression()});
    const bool returns = Accept("gosub");
    if (!returns) Expect("goto");
    do {
        Node* const jump = New(Form::Goto);
        jump->flag = returns;
        // The value is the first child, so the count is 1 when the first label comes and 2 for the
        // second, which are the numbers they are chosen by. A Case holds its body first, then its
        // values.
        start->kids.push_back(New(Form::Case, {GoTo(jump), Number(int64_t(start->kids.size()))}));
    } while (Accept(","));
    return start;
}

bool BasicParser::PrintsElsewhere() const {
    if ((!Is("console") && !Is("debug") && !Is("wscript")) || now[1].text != ".") return false;
    const std::string& how = now[2].text;
    return how == "writeline" || how == "write" || how == "echo";
}

// Console.WriteLine("{0}", a) and its like: goes where the host prints.
Node* BasicParser::Printed(Node* start) {
    const bool endsLine = now[2].text != "write";
    now += 3;
    Node* values = New(Form::Call, {New(Form::Member, {Named("string")}, "format")});
    const bool brackets = Accept("(");
    Arguments(values, brackets ? ")" : "");
    // The first child is the routine. Without arguments an empty text is printed, and a single one
    // is printed as it is, so that braces in it mean nothing. Only from two on does the first
    // serve as a pattern.
    if (values->kids.size() < 3) values = values->kids.size() < 2 ? Text("") : values->kids[1];
    return Print(start, values, endsLine);
}

Node* BasicParser::Print(Node* start, Node* value, bool endsLine) {
    if (!endsLine) {
        // Nothing is printed yet; the text is collected by "(line) = (line) & value".
        holdsLine = true;
        value = New(Form::Binary, {Named("(line)"), value}, "&");
        return Put(start, Form::Evaluate, {New(Form::Assign, {Named("(line)"), value}, "=")});
    }
    // Remembered because a later statement may be the first to leave a line open, and then this
    // call has to be changed as well.
    printed.push_back(New(Form::Call, {Named("print"), value}));
    return Put(start, Form::Evaluate, {printed.back()});
}

// What waits in "(line)" stands in front of what is printed next, or comes last.
void BasicParser::FinishLines() {
    // Must run once, after the last statement: calls made later would miss the waiting text, and a
    // second run would wrap the others twice.
    if (!holdsLine) return;
    constants.push_back(New(Form::Var, {nullptr}, "(line)"));
    constants.back()->type = New(Form::NamedType, {}, "string");
    for (Node* const call : printed)
        call->kids[1] = New(Form::Call, {Named("(whole)"), Named("(line)"), call->kids[1]});
    Node* const rest = New(Form::Evaluate, {New(Form::Call, {Named("print"), Named("(line)")})});
    module.root->kids.push_back(New(Form::If, {New(Form::Binary, {Named("(line)"), Text("")}, "!="), rest, nullptr}));
}

// An assignment or a call.
Node* BasicParser::Simple(Node* start) {
    if (Is("err") && now[1].text == "." && (now[2].text == "clear" || now[2].text == "raise")) {
        knowsErr = true;
        const bool raises = now[2].text == "raise";
        now += 3;
        if (!raises) return ClearErr(start);
        Node* const error = New(Form::Call, {Named("(raise)")});
        const bool brackets = Accept("(");
        Arguments(error, brackets ? ")" : "");
        return Put(start, Form::Raise, {error});
    }
    const bool call = Accept("call");
    if (!call && (Is("set") || Is("let")) && now[1].kind != TokenKind::Sign) Next();
    // "Print (1 + 2) * 3": the bracket belongs to the value when more follows.
    const auto opensValue = [&] {
        if (call || now->kind != TokenKind::Name || now[1].text != "(" || !now[1].apart) return false;
        const Token* close = now + 1;
        // Counts brackets to find the one that closes the first: in "Print (a + (b)) * 2" the
        // count goes 1, 2, 1, 0. It stops at the end of the line, so an unclosed bracket gives
        // false below.
        for (int open = 0; close->kind != TokenKind::End && close->kind != TokenKind::Line; close++) {
            if (close->kind != TokenKind::Sign) continue;
            open += close->text == "(" ? 1 : close->text == ")" ? -1 : 0;
            if (!open) break;
        }
        if (close->kind != TokenKind::Sign || close->text != ")") return false;
        const Token& next = close[1];
        // The "*" in "(1 + 2) * 3", the comma in "f (1), 2" or a word like "Mod" shows that more
        // belongs to the value. A "=" makes it an assignment to an element, as in "a (1) = 2", and
        // ":" or "Else" ends the statement.
        return (next.kind == TokenKind::Sign && next.text != "." && next.text != ":" && !next.text.ends_with("=")) ||
               (next.kind == TokenKind::Name && next.text != "else");
    };
    if (Is("debug") && now[1].text == "." && now[2].text == "print") now += 2;
    if (PrintsElsewhere()) return Printed(start);
    Node* target = opensValue() ? Named(Name()) : Postfix();
    static constexpr struct {
        std::string_view sign, meant;
    } assignments[] = {{"=", "="},   {"+=", "+="},  {"-=", "-="},    {"*=", "*="},    {"/=", "/="},
                       {"&=", "&="}, {"^=", "**="}, {"\\=", "div="}, {"<<=", "shl="}, {">>=", "shr="}};
    if (!call)
        for (const auto& [sign, meant] : assignments) {
            if (!Accept(sign)) continue;
            Node* value = Expression();
            // The statement becomes s = (setmid)(s, "abc", 2, 3). Without a length a huge one is
            // passed, which SetMid cuts down to what fits.
            if (target->form == Form::Call && target->kids[0]->text == "mid" && target->kids.size() > 2) {
                // Mid(s, 2, 3) = "abc"
                value = New(Form::Call, {Named("(setmid)"), target->kids[1], value, target->kids[2],
                                         target->kids.size() > 3 ? target->kids[3] : Number(INT32_MAX)});
                target = target->kids[1];
            }
            return Put(start, Form::Evaluate, {New(Form::Assign, {target, value}, std::string(meant))});
        }
    if (target->text == "msgbox" || (target->form == Form::Call && target->kids[0]->text == "msgbox")) {
        if (target->form == Form::Name) Arguments(target = New(Form::Call, {target}), "");
        Node* const message = target->kids.size() > 1 ? target->kids[1] : Text("");  // without buttons and title
        return Put(start, Form::Evaluate, {New(Form::Call, {Named("(message)"), message})});
    }
    const bool prints = target->form == Form::Name && target->text == "print";
    if (!AtEnd() && !Is("else")) {
        target = New(Form::Call, {target});
        Arguments(target, "");
    }
    if (!prints) return Put(start, Form::Evaluate, {target});
    if (target->kids.size() < 2) return Print(start, Text(""), true);
    Node* value = target->kids[1];
    for (size_t i = 2; i < target->kids.size(); i++)  // Print a, b
        value = New(Form::Binary, {value, New(Form::Binary, {Text("\t"), target->kids[i]}, "&")}, "&");
    if (now[-1].kind == TokenKind::Sign && now[-1].text == ",") value = New(Form::Binary, {value, Text("\t")}, "&");
    // A last ";" or "," keeps the line open. The kind is compared too, because the last token of
    // 'Print ";"' is a text and no sign.
    return Print(start, value, now[-1].kind != TokenKind::Sign || (now[-1].text != ";" && now[-1].text != ","));
}

// What "(5)" or "(1 To n, 3)" makes of an array; old: the one whose elements stay, or null.
Node* BasicParser::Bounds(Node* old, const Node& call) {
    // The children are the old array, then a lower and an upper bound for each dimension. "(1 To
    // n, 3)" gives old, 1, n, base, 3, as a lone number is the upper bound.
    Node* const size = New(Form::Resize, {old});
    for (size_t i = 1; i < call.kids.size(); i++) {
        Node* const bound = call.kids[i];
        const bool both = bound->form == Form::Range;
        size->kids.push_back(both ? bound->kids[0] : Number(base));
        size->kids.push_back(both ? bound->kids[1] : bound);
    }
    return size;
}

// ReDim a(5), b(1 To n, 3)
Node* BasicParser::Resize(bool preserve) {
    Node* const place = Postfix();
    if (place->form != Form::Call || place->kids.size() < 2) Fail("'ReDim' needs the new bounds, as in a(10)");
    Node* const array = place->kids[0];
    Node* const size = Bounds(preserve ? array : nullptr, *place);
    if (Accept("as")) size->type = Type();
    return New(Form::Evaluate, {New(Form::Assign, {array, size}, "=")});
}

// An array that was declared with its length keeps it.
Node* BasicParser::Erase() {
    Node* const array = Postfix();
    // Only a plain name is looked up here; a member or an element becomes Nil.
    Node* const value =
        array->form == Form::Name && sized.contains(array->text) ? New(Form::Resize, {array}) : New(Form::Nil);
    return New(Form::Evaluate, {New(Form::Assign, {array, value}, "=")});
}

Node* BasicParser::If(Node* start) {
    start->form = Form::If;
    Node* const condition = Expression();
    const bool then = Accept("then");
    if (!then && !AtEnd()) Expect("then");
    // Something behind "Then" makes it an If in one line, which has no "End If". A missing "Then"
    // is accepted only at the end of the line.
    if (!AtEnd()) {
        Node* const yes = OneLine();
        start->kids = {condition, yes, Accept("else") ? OneLine() : nullptr};
        return start;
    }
    start->kids = {condition, Statements("end if", {"else", "elseif"}), nullptr};
    // An ElseIf is an If of its own in the third child. It reads on to the one "End If" that they
    // share, so nothing may be skipped here.
    if (Accept("elseif") || Accept2("else", "if")) {
        start->kids[2] = If(New(Form::If));
        return start;
    }
    if (Accept("else")) start->kids[2] = Statements("end if");
    now += 2;
    return start;
}

// What an "If" in one line does.
Node* BasicParser::OneLine() {
    Node* const block = New(Form::Block);
    do {
        // "continue" still tests for the ":", so empty statements are passed over. An "Else" is
        // left for If; of nested ones the innermost gets it.
        if (AtEnd() || Is("else")) continue;
        if (now->kind == TokenKind::Int) {  // If x Then 100
            block->kids.push_back(GoTo(New(Form::Goto)));
        } else {
            Statement(block);
        }
    } while (Accept(":"));
    return block;
}

Node* BasicParser::Do(Node* start) {
    // While goes on as long as its condition holds, so "Do Until x" becomes !x. Repeat ends when
    // its condition holds, so there it is "Loop While x" that is turned round.
    const auto condition = [&](bool wanted) -> Node* {  // wanted: what ends or continues the loop
        if (Accept(wanted ? "while" : "until")) return Expression();
        if (Accept(wanted ? "until" : "while")) return New(Form::Unary, {Expression()}, "!");
        return nullptr;
    };
    Node* const first = condition(true);
    Node* const body = Statements("loop");
    Next();
    if (first) return Put(start, Form::While, {first, body}, "do");
    Node* last = condition(false);
    if (!last) last = New(Form::Bool);
    return Put(start, Form::Repeat, {body, last}, "do");
}

Node* BasicParser::For(Node* start) {
    const bool each = Accept("each");
    Node* const variable = Named(Name());
    Node* declared = nullptr;
    if (Accept("as")) {
        declared = New(Form::Var, {nullptr}, variable->text);
        declared->type = Type();
    }
    if (each) {
        Expect("in");
        Node* const list = New(Form::Call, {Named("(keys)"), Expression()});
        Put(start, Form::Each, {variable, list, Statements("next")}, "for");
    } else {
        Expect("=");
        Node* const from = Expression();
        Expect("to");
        Node* const to = Expression();
        Node* const step = Accept("step") ? Expression() : nullptr;
        Put(start, Form::Count, {variable, from, to, step, Statements("next")}, "for");
    }
    // If the loop inside ended with "Next j, i", no word is left to skip. The flag is cleared
    // here, so that it counts for one loop.
    if (!std::exchange(nextGoesOn, false)) Next();
    // The name may be missing, but a given one must be this loop's. For "Next j, i" the inner loop
    // takes "j" and the comma, the outer one takes "i".
    if (!AtEnd() && !Is("else")) {
        if (Name() != variable->text) Fail("This 'Next' belongs to the loop over '" + variable->text + "'");
        nextGoesOn = Accept(",");
    }
    return declared ? New(Form::Block, {declared, start}) : start;
}

Node* BasicParser::Select(Node* start) {
    Put(start, Form::Select, {Expression()}, "select");
    SkipLines();
    while (!Accept("end")) {
        Expect("case");
        // The first child is reserved for the body, which comes after the values in the text.
        // "Case Else" is a branch without values.
        Node* const branch = New(Form::Case, {nullptr});
        if (!Accept("else")) {
            do {
                // "Is > 5" and "> 5" make the same comparison, whose empty left side stands for
                // the selected value.
                if (Accept("is") || Is("<") || Is(">") || Is("<=") || Is(">=") || Is("<>") || Is("=")) {
                    const std::string sign = now->text;
                    Next();
                    branch->kids.push_back(New(Form::Binary, {nullptr, Joined()},
                                               sign == "="    ? "=="
                                               : sign == "<>" ? "!="
                                                              : sign));
                    continue;
                }
                Node* const low = Expression();
                branch->kids.push_back(Accept("to") ? New(Form::Range, {low, Expression()}) : low);
            } while (Accept(","));
        }
        branch->kids[0] = Statements("end select", {"case"});
        start->kids.push_back(branch);
    }
    Expect("select");
    return start;
}

Node* BasicParser::Try(Node* start) {
    Next();
    const std::string behind = "(try " + std::to_string(module.nodes.size()) + ")";
    // The label of the Try around this one is put back at the end, so that "Exit Try" leaves the
    // innermost.
    const std::string around = std::exchange(leaveTry, behind);
    Put(start, Form::Try, {Statements("end try", {"catch", "finally"}), nullptr});
    while (Accept("catch")) {
        Node* const name = AtEnd() || Is("when") ? nullptr : Named(Name());
        const std::string type = Accept("as") ? Type()->text : "exception";
        Node* const condition = Accept("when") ? Expression() : nullptr;
        Node* body = Statements("end try", {"catch", "finally"});
        // When the condition doesn't hold, the error is handed on by a Raise without a value, the
        // same that a bare "Throw" makes.
        if (condition) body = New(Form::If, {condition, body, New(Form::Raise, {nullptr})});
        start->kids.push_back(New(Form::On, {name, body}, type == "exception" ? "" : type));
    }
    if (Accept("finally")) start->kids[1] = Statements("end try");
    now += 2;
    leaveTry = around;
    return New(Form::Block, {start, New(Form::Label, {}, behind)});
}

Node* BasicParser::With(Node* start) {
    Next();
    Put(start, Form::With, {Expression()}, "(with " + std::to_string(module.nodes.size()) + ")");
    // Only now, after the expression was read: in "With .Font" the point still means the With
    // around this one.
    with.push_back(start->text);
    start->kids.push_back(Until("with"));
    with.pop_back();
    return start;
}

Node* BasicParser::Leave(Node* start) {
    const bool leaves = !Accept("continue");
    if (leaves) Next();
    const std::string what = Name();
    if (leaves && what == "try" && !leaveTry.empty()) return Put(start, Form::Goto, {}, leaveTry);
    if (leaves && (what == "sub" || what == "function" || what == "property")) {
        start->flag = true;  // whatever "GoSub" is open
        return Put(start, Form::Return, {});
    }
    if (what != "for" && what != "do" && what != "while" && (what != "select" || !leaves))
        Fail("This is no loop that can be left");
    // The word is the text that For, Do, While and Select gave their nodes, so "Exit For" inside a
    // Do differs from "Exit Do".
    return Put(start, leaves ? Form::Break : Form::Continue, {}, what);
}

Node* BasicParser::ClearErr(Node* start) {
    return Put(start, Form::Evaluate, {New(Form::Assign, {Named("err"), New(Form::Call, {Named("(err)")})}, "=")});
}

// The text of the statement: "" for none, "next" or a label.
Node* BasicParser::OnError(Node* start) {
    Next();
    if (!Accept("error")) return GoToNumbered(start);
    knowsErr = true;
    Node* const clear = ClearErr(New(Form::Nothing));
    const auto done = [&](const std::string& label) {
        return Put(start, Form::Block, {New(Form::OnError, {}, label), clear});
    };
    if (Accept2("resume", "next")) return done("next");
    if (!Accept2("go", "to")) Expect("goto");
    // "GoTo 0" and "GoTo -1" both give an empty text, which stands for no handling. The label is
    // copied before the cursor moves on.
    const bool negative = Accept("-");
    const std::string label = now->text;
    if (now->kind == TokenKind::Int)
        Next();
    else
        Name();
    return done(negative || label == "0" ? "" : label);
}

}  // namespace script
