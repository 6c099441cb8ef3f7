/*
 * Cuts source text in Basic, Pascal or JavaScript into one flat list of tokens for the parser.
 * ReadTokens makes a Lexer for one call; its Run repeats Step, which skips blanks, line ends and
 * comments and leaves the rest to Next, where the first character and the language choose a
 * reader. The readers share the position, the line number and the token list, and several look
 * back at the last tokens to settle what a sign means, so tokens have to be added in source order.
 * Texts with inserted code and regular expressions are rewritten as ordinary tokens, with Step
 * called again for the code inside them. CheckDepth works later, on the finished tree, and limits
 * how deeply it is nested.
 */
#include <algorithm>
#include <charconv>
#include <cstring>

#include "script/compiler/Parser.h"
#include "script/machine/Pattern.h"

namespace script {
namespace {

// Bytes from 128 up count as letters, so names in UTF-8 stay whole without being decoded. For the
// same reason the wide blank and the byte order mark must be tested before a word can begin, as
// Step does.
bool IsLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || uint8_t(c) >= 128;
}

class Lexer {
public:
    // Only a view of the text is kept, so the caller's buffer must stay alive until Run has
    // returned.
    Lexer(std::string_view source, Language language) : source(source), language(language) {}

    // Moves the token list out and leaves the position at the end, so a Lexer is good for one run.
    std::vector<Token> Run() {
        if (language == Language::Basic) Add(TokenKind::Line, "\n");  // every line begins behind one
        while (at < source.size()) Step();
        if (language == Language::Basic) Add(TokenKind::Line, "\n");
        for (int i = 0; i < 3; i++) Add(TokenKind::End, "");  // readers look ahead
        return std::move(tokens);
    }

private:
    // Takes one blank, line end or comment, or whatever one reader consumes, which may add several
    // tokens or none. It reads source[at] unchecked: callers must make sure that the source has
    // not ended.
    void Step() {
        const char c = source[at];
        if (c == '\n') {
            // The line end counts only in Basic, and not behind "_" or an open sign: "x = 1 +" and
            // "2" on the next line make one statement. Empty lines add further Line tokens.
            if (language == Language::Basic && !continued && !Open()) Add(TokenKind::Line, "\n");
            // One "_" joins one line end, not the following ones.
            continued = false;
            line++, at++;
        } else if (AtWideBlank()) {
            at += 2;
        } else if (c == ' ' || c == '\t' || c == '\r' || source.substr(at, 3) == "\xEF\xBB\xBF") {
            at += uint8_t(c) == 0xEF ? 3 : 1;
        } else if (!Comment()) {
            Next(c);
        }
    }

    // Gives '\0' behind the end, so looking ahead needs no check of its own. Peek(0) is the
    // current character and may be asked at the end, where source[at] may not.
    char Peek(size_t ahead = 1) const { return at + ahead < source.size() ? source[at + ahead] : '\0'; }
    // Here `at` may equal the size of the source but not exceed it: substr shortens its result at
    // the end and throws beyond it.
    bool At(std::string_view text) const { return source.substr(at, text.size()) == text; }
    bool AtWideBlank() const { return source[at] == '\xC2' && Peek() == '\xA0'; }  // copied from a web page
    // The reference holds until the next Add, which may move the list. The token gets the current
    // line, so a text that runs over several lines carries the one where it was added.
    Token& Add(TokenKind kind, std::string text) { return tokens.emplace_back(Token{kind, std::move(text), line}); }

    // Basic: a line that ends like this goes on in the next one.
    bool Open() const {
        // The kind is tested too, so a text that consists of a comma does not keep the line open.
        if (tokens.empty() || tokens.back().kind != TokenKind::Sign) return false;
        static constexpr std::string_view signs[] = {",", "(", "{", "&", "+", "-", "*", "/", "=", "&=", "+="};
        return std::find(std::begin(signs), std::end(signs), tokens.back().text) != std::end(signs);
    }

    // Returns false, with nothing consumed, if no comment begins here. A comment to the end of the
    // line leaves the '\n' in place, so that Step still counts it and ends the Basic statement.
    bool Comment() {
        if (language == Language::Basic ? source[at] == '\'' : At("//")) {
            while (at < source.size() && source[at] != '\n') at++;
            return true;
        }
        std::string_view close;
        // An empty `close` means that no block comment begins here. Otherwise only the matching
        // sign ends it: "*)" does not close a "{".
        if (language == Language::Pascal) close = At("{") ? "}" : At("(*") ? "*)" : "";
        if (language == Language::JavaScript && At("/*")) close = "*/";
        if (close.empty()) return false;
        const int start = line;
        for (at += close.size(); at < source.size() && !At(close); at++) line += source[at] == '\n';
        if (at >= source.size()) throw Error("This comment never ends", start);
        at += close.size();
        return true;
    }

    // The order of the tests matters: words and numbers come first, Basic leaves for its own
    // signs, and what remains is matched against the longer signs before OneSign takes or refuses
    // a single character.
    void Next(char c) {
        if (IsLetter(c) || (c == '$' && language == Language::JavaScript)) return Word();
        if (c == '#' && IsLetter(Peek()) && language == Language::JavaScript) return Word();
        if (IsDigit(c) || (c == '.' && IsDigit(Peek()) && language != Language::Pascal)) return Number();
        if (c == '$' && language == Language::Pascal) return Hex(1);
        // &HFF and &O17, but not "a&Hello"
        if (c == '&' && language == Language::Basic &&
            (at == 0 || !(IsLetter(source[at - 1]) || IsDigit(source[at - 1]) || source[at - 1] == '"'))) {
            // Setting bit 32 turns a capital ASCII letter into the small one, so &HFF and &hff are
            // both found.
            if ((Peek() | 32) == 'h' && isxdigit(uint8_t(Peek(2)))) return Hex(2);
            if ((Peek() | 32) == 'o' && IsDigit(Peek(2))) return Hex(2, 8);
        }
        if (c == '"' || c == '\'' || (c == '`' && language == Language::JavaScript) ||
            (c == '#' && language == Language::Pascal))
            return language == Language::JavaScript ? Escaped(c) : Doubled(c);
        if (language == Language::Basic) return BasicSign();
        // Comments are already gone, since Step tries them first, so this slash either divides or
        // opens a regular expression.
        if (c == '/' && language == Language::JavaScript && !AfterValue()) return Expression();
        // The first match wins, so a sign must stand before any shorter one it begins with:
        // ">>>=", then ">>>", then ">>". The backslash in "?\?=" keeps the compiler from seeing a
        // trigraph.
        static constexpr std::string_view signs[] = {
            ">>>=", "===", "!==", ">>>", "<<=", ">>=", "**=", "...", "&&=", "||=", "?\?=", "?.",
            ":=",   "<=",  ">=",  "<>",  "..",  "==",  "!=",  "??",  "&&",  "||",  "++",   "--",
            "+=",   "-=",  "*=",  "/=",  "%=",  "|=",  "&=",  "^=",  "<<",  ">>",  "**",   "=>"};
        for (const std::string_view sign : signs) {
            // Pascal has few of them: there "a--1" is a sum.
            static constexpr std::string_view pascal[] = {":=", "<=", ">=", "<>", ".."};
            if (!At(sign)) continue;
            if (language == Language::Pascal &&
                std::find(std::begin(pascal), std::end(pascal), sign) == std::end(pascal))
                continue;
            // Skipping "?." here leaves "?" to OneSign and ".5" to Number.
            if (sign == "?." && IsDigit(Peek(2))) continue;  // a ?.5 : 1
            Add(TokenKind::Sign, std::string(sign));
            at += sign.size();
            return;
        }
        OneSign(c);
    }
    void OneSign(char c) {
        if (std::string_view("()[]{};:,.+-*/=<>@^%&|!?~\\").find(c) == std::string_view::npos)
            throw Error(std::string("The character '") + c + "' has no meaning here", line);
        // Must run before the bracket itself is added, because BeforeHead looks at the last token.
        // In "if (f(x)) /a/" the stack gets true, then false; the second ")" takes the true off
        // again, and the slash opens a regular expression. A surplus ")" changes nothing here.
        if (c == '(') heads.push_back(BeforeHead());
        if (c == ')' && !heads.empty()) {
            afterHead = heads.back();
            heads.pop_back();
        }
        Add(TokenKind::Sign, std::string(1, c));
        at++;
    }

    // What people are used to from other languages.
    void RefuseForeign() const {
        static constexpr struct {
            std::string_view sign, message;
        } signs[] = {
            {"==", "Basic compares with '=', not '=='"},  {"!=", "'Not equal' is '<>' in Basic, not '!='"},
            {"&&", "Write 'And' in place of '&&'"},       {"||", "Write 'Or' in place of '||'"},
            {"++", "Write 'x = x + 1' in place of '++'"}, {"//", "Comments begin with ' in Basic, not with //"}};
        for (const auto& [sign, message] : signs)
            if (At(sign)) throw Error(std::string(message), line);
        // Only a bracket directly behind a name, a number or ")" is refused: "a[1]" fails, while
        // "[Next]" behind a blank goes on to Named.
        const char before = at ? source[at - 1] : ' ';
        if (source[at] == '[' && (IsLetter(before) || IsDigit(before) || before == ')'))
            throw Error("The elements of an array stand in round brackets: a(1)", line);
    }

    // [Next]: a name in spite of its meaning, so it keeps its brackets.
    void Named() {
        // Called with '[' at the position and a letter behind it.
        at++;
        const size_t known = tokens.size();
        Word();
        // Word adds no token for "_" or "rem", so the count is compared before the last token is
        // changed.
        if (Peek(0) != ']' || tokens.size() == known) throw Error("']' is missing here", line);
        at++;
        // With the brackets back in its text, "[next]" cannot equal the plain word "next".
        tokens.back().text = "[" + tokens.back().text + "]";
    }

    void BasicSign() {
        RefuseForeign();
        // Noted before the position moves: was there a blank or tab in front of the sign? The
        // answer is stored in the sign's token.
        const bool apart = at > 0 && (source[at - 1] == ' ' || source[at - 1] == '\t');
        if (At("$\"")) {
            // An index and not a reference, since Interpolated adds many tokens and the list may
            // move. The mark lands on the "(" that opens the group.
            const size_t first = tokens.size();
            Interpolated();
            tokens[first].apart = apart;
            return;
        }
        if (source[at] == '[' && IsLetter(Peek())) return Named();
        static constexpr std::string_view signs[] = {
            "<<=", ">>=", ":=", "<=", ">=", "<>", "+=", "-=", "*=", "/=", "&=", "^=", "\\=", "<<", ">>"};
        const auto* const found = std::find_if(std::begin(signs), std::end(signs), [&](auto sign) { return At(sign); });
        // A closing bracket takes back the Line tokens before it, so a call may end with ")" on a
        // line of its own. The very first token is kept.
        if (source[at] == ')' || source[at] == '}')  // may stand in a line of its own
            while (tokens.size() > 1 && tokens.back().kind == TokenKind::Line) tokens.pop_back();
        if (found == std::end(signs)) {
            OneSign(source[at]);
        } else {
            Add(TokenKind::Sign, std::string(*found));
            at += found->size();
        }
        tokens.back().apart = apart;
    }

    // $"a {b,5:0.0} c" is read as ("a " & (shown)(b, 5, "0.0") & " c").
    void Interpolated() {
        const int start = line;
        // Inserted code may hold another such text, which comes back here through Step. The
        // counter limits that recursion to 50 levels.
        if (++insertions > 50) throw Error("This is nested too deeply", line);
        Add(TokenKind::Sign, "(");
        std::string text;
        // Moves on and insists that the text continues in this line. The unchecked source[at] in
        // the loops below relies on it.
        const auto next = [&](size_t length) {
            at += length;
            if (at >= source.size() || source[at] == '\n') throw Error("This text has no closing quote", start);
        };
        // A quote ends the text unless a second one follows. Doubled quotes and braces give one
        // character: "{{" stands for "{".
        for (next(2); source[at] != '"' || Peek() == '"'; next(1)) {
            const bool doubled = Peek() == source[at];
            if (source[at] != '{' || doubled) {
                if (doubled && std::string_view("\"{}").find(source[at]) != std::string_view::npos) at++;
                text += source[at];
                continue;
            }
            // The part before the brace is added even if it is empty, so $"{b}" becomes ("" &
            // (shown)(b) & "").
            Add(TokenKind::Text, std::exchange(text, {}));
            // A one-character string has its final zero at index 1 and is a Sign; "(shown)"
            // becomes a Name, one that Word cannot produce from source text.
            for (const char* const sign : {"&", "(shown)", "("}) Add(sign[1] ? TokenKind::Name : TokenKind::Sign, sign);
            next(1);
            bool wide = false;
            // `open` counts round brackets, so in {f(a, b):0} the comma belongs to the call and is
            // not taken for a width. Step may run up to the end of the line, hence next(0) after
            // it.
            for (int open = 0; source[at] != '}' && (source[at] != ':' || open);) {
                open += source[at] == '(' ? 1 : source[at] == ')' ? -1 : 0;
                wide |= source[at] == ',' && !open;
                Step();
                next(0);
            }
            if (source[at] == ':') {
                Add(TokenKind::Sign, ",");
                // Without a width a 0 fills its place, which keeps the format third: {b:0.0} gives
                // (shown)(b, 0, "0.0").
                if (!wide) {
                    Add(TokenKind::Int, "0");
                    Add(TokenKind::Sign, ",");
                }
                // Without a '}' the end becomes the end of the source, and next reports the
                // missing quote.
                const size_t end = std::min(source.find('}', at), source.size());
                Add(TokenKind::Text, std::string(source.substr(at + 1, end - at - 1)));
                next(end - at);
            }
            for (const char* const sign : {")", "&"}) Add(TokenKind::Sign, sign);
        }
        at++;
        insertions--;
        Add(TokenKind::Text, std::move(text));
        Add(TokenKind::Sign, ")");
    }

    // Reads a word from a first character that the caller has checked. Outside JavaScript its text
    // is made lower case, so that spelling does not matter, while `written` keeps the source's
    // form. For "_" alone and for "rem" no token is added.
    void Word() {
        const size_t start = at++;
        while (at < source.size() && !AtWideBlank() &&
               (IsLetter(source[at]) || IsDigit(source[at]) || (source[at] == '$' && language != Language::Pascal)))
            at++;
        std::string word(source.substr(start, at - start));
        // These two bytes begin curly quotes and long dashes in UTF-8. IsLetter takes them for
        // letters, so they would otherwise vanish into a name.
        if (word.find("\xE2\x80") != std::string::npos)
            throw Error("'" + word + "' has signs of a word processor: write plain ones, like \", ' and -", line);
        if (language != Language::JavaScript) word = Lower(word);
        if (language == Language::Basic && word == "_") {
            continued = true;
            return;
        }
        // Tested on the whole word, so "remark" stays a name. The line end is left for Step.
        if (language == Language::Basic && word == "rem") {
            while (at < source.size() && source[at] != '\n') at++;
            return;
        }
        if (language == Language::Basic) {  // "name$" and "count%" are texts and numbers
            // The "$" was read as part of the word and is cut off; the other signs still lie
            // ahead. They are taken only if no letter or digit follows, and "&" only before a
            // comma, a ")" or a line end, since in "a&b" it joins two values.
            const char next = Peek(0);
            if (word.back() == '$')
                word.pop_back();
            else if (((next == '%' || next == '#' || next == '!') && !IsLetter(Peek()) && !IsDigit(Peek())) ||
                     (next == '&' && std::string_view(",)\r\n").find(Peek()) != std::string_view::npos))
                at++;
        }
        Add(TokenKind::Name, std::move(word)).written = source.substr(start, at - start);
    }

    // `skip` is the length of the prefix, 1 for "$" and 2 for "&H" or "&O". The token's text is
    // just that prefix; the value is in `number` and `real`. Reading stops at the first character
    // that is no digit of the base.
    void Hex(size_t skip, int base = 16) {
        uint64_t value = 0;
        const char* const begin = source.data() + at + skip;
        const auto [end, problem] = std::from_chars(begin, source.data() + source.size(), value, base);
        if (problem != std::errc()) throw Error("This is no hexadecimal number", line);
        Add(TokenKind::Int, std::string(source.substr(at, skip))).number = int64_t(value);
        tokens.back().real = double(value);
        at = size_t(end - source.data());
        if (language == Language::Basic && Peek(0) == '&') at++;  // &HFF&
    }

    // Basic: 10&, 2.5#, 1.5F
    void TypeSign(Token& token) {
        const char c = char(Peek(0) | 32), next = Peek();
        if (IsLetter(next) || IsDigit(next)) return;
        const bool real = c == 'f' || c == 'd' || c == 'r' || Peek(0) == '#' || Peek(0) == '!';
        if (!real && c != 'l' && c != 's' && Peek(0) != '%' &&
            (Peek(0) != '&' || std::string_view(",;:)\r\n").find(next) == std::string_view::npos))
            return;
        if (real) token.kind = TokenKind::Real;
        at++;
    }

    // JavaScript's 0xFF, 0b1010 and 0o17, also as 0b1010_1010.
    void Based() {
        const char kind = char(Peek() | 32);
        const int base = kind == 'x' ? 16 : kind == 'b' ? 2 : 8;
        std::string digits;
        // Collects letters and digits alike, so that a wrong one is noticed below and not left
        // behind as a new token. 0b1010_1010 becomes "10101010", which is 170.
        for (at += 2; at < source.size() && (IsLatin(source[at]) || IsDigit(source[at]) || source[at] == '_'); at++)
            if (source[at] != '_') digits += source[at];
        uint64_t value = 0;
        const auto [end, problem] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
        // Base 8 was also chosen for unknown letters, and strchr refuses those here. It would
        // accept a zero character, but Number calls this only with a letter behind the 0. In
        // "0b12" reading stops at the 2, so `end` falls short.
        if (!std::strchr("xbo", kind) || problem != std::errc() || end != digits.data() + digits.size())
            throw Error("This is no number", line);
        Add(TokenKind::Int, digits).number = int64_t(value);
        tokens.back().real = double(value);
    }

    void Number() {
        const bool script = language == Language::JavaScript;
        if (script && source[at] == '0' && IsLetter(Peek()) && (Peek() | 32) != 'e') return Based();
        const size_t start = at;
        const auto digit = [&] { return IsDigit(Peek(0)) || (script && Peek(0) == '_' && IsDigit(Peek())); };
        bool real = false;
        while (digit()) at++;
        // Outside JavaScript two dots are left alone, so Pascal's "1..5" gives 1, ".." and 5. A
        // dot before a letter is left for a member name.
        if (Peek(0) == '.' && (Peek() != '.' || language == Language::JavaScript) && !IsLetter(Peek())) {
            real = true;
            for (at++; digit();) at++;
        }
        if ((Peek(0) == 'e' || Peek(0) == 'E') &&
            (IsDigit(Peek()) || ((Peek() == '-' || Peek() == '+') && IsDigit(Peek(2))))) {
            real = true;
            // The two characters skipped are the "e" and the sign or digit that was checked just
            // above.
            for (at += 2; IsDigit(Peek(0));) at++;
        }
        std::string digits(source.substr(start, at - start));
        std::erase(digits, '_');
        Token& token = Add(TokenKind::Int, digits);
        // Reads the whole part only and stops at a dot. If it does not fit into `number`, the
        // token becomes a Real below and its value is the one in `real`.
        const auto whole = std::from_chars(digits.data(), digits.data() + digits.size(), token.number);
        ReadNumber(digits, token.real);
        if (std::isinf(token.real) && language != Language::JavaScript) throw Error("This number is too large", line);
        if (real || whole.ec != std::errc()) token.kind = TokenKind::Real;
        if (language == Language::Basic) TypeSign(token);
        // Comes after TypeSign, so that "10L" passes in Basic while "10px" is refused.
        if (IsLetter(Peek(0))) throw Error("A number must be followed by a blank or a sign", line);
    }

    // "if (...)" is no value, unlike other brackets.
    bool BeforeHead() const {
        if (tokens.empty() || tokens.back().kind != TokenKind::Name) return false;
        // Behind a dot the word is a member, as in "a.if(x)", and its brackets hold arguments.
        if (tokens.size() > 1 && tokens.end()[-2].text == ".") return false;
        const std::string& word = tokens.back().text;
        return word == "if" || word == "while" || word == "for";
    }

    // Does a value end here? Then "/" divides it.
    bool AfterValue() const {
        if (tokens.empty()) return false;
        const std::string& text = tokens.back().text;
        // The bracket of "if (...)" closes no value, so a regular expression may follow it.
        if (text == ")" && afterHead) return false;
        if (tokens.back().kind == TokenKind::Sign) return text == ")" || text == "]" || text == "++" || text == "--";
        if (tokens.back().kind != TokenKind::Name) return true;
        for (const char* const word :
             {"return", "typeof", "case", "in", "of", "do", "else", "void", "delete", "throw", "instanceof"})
            if (text == word) return false;
        return true;
    }

    // /a+/g is read as RegExp("a+", "g").
    void Expression() {
        const size_t start = ++at;
        // A slash inside square brackets does not end the expression: /[/]/ has the pattern "[/]".
        // A backslash takes the next character with it, and both stay in the pattern.
        for (bool inClass = false; at < source.size() && (source[at] != '/' || inClass); at++) {
            if (source[at] == '\\') at++;
            if (at >= source.size() || source[at] == '\n') break;
            if (source[at] == '[' || source[at] == ']') inClass = source[at] == '[';
        }
        if (at >= source.size() || source[at] != '/') throw Error("This regular expression has no closing '/'", line);
        // The length is taken before the position steps over the closing slash.
        const std::string pattern(source.substr(start, at++ - start));
        const size_t flags = at;
        while (IsLetter(Peek(0)) || IsDigit(Peek(0))) at++;
        const std::string behind(source.substr(flags, at - flags));
        try {
            // Built only as a check and then dropped, so that a bad pattern is reported with its
            // line.
            Pattern(pattern, behind);
        } catch (const Error& error) {
            throw Error(error.what(), line);
        }
        Add(TokenKind::Name, "RegExp");
        Add(TokenKind::Sign, "(");
        Add(TokenKind::Text, pattern);
        Add(TokenKind::Sign, ",");
        Add(TokenKind::Text, behind);
        Add(TokenKind::Sign, ")");
    }

    // Pascal: 'it''s'#13#10; Basic: "a ""word""".
    void Doubled(char quote) {
        std::string text;
        const int start = line;
        // Each round reads one piece, and adjoining pieces become a single token. The last
        // condition lets a quoted piece follow when the text began with '#', as in #13'abc'.
        while (at < source.size() && (source[at] == quote || (language == Language::Pascal && source[at] == '#') ||
                                      (quote == '#' && source[at] == '\''))) {
            if (source[at] == '#') {
                unsigned code = 0;
                const bool hex = Peek() == '$';
                // `hex` adds 1 to step over the "$": #$41 gives the code 65.
                const char* const digits = source.data() + at + 1 + hex;
                const auto end = std::from_chars(digits, source.data() + source.size(), code, hex ? 16 : 10);
                if (end.ec != std::errc() || code > 0x10FFFF) throw Error("'#' needs the number of a character", line);
                text += LetterText(code);
                at = size_t(end.ptr - source.data());
                continue;
            }
            const char close = source[at++];
            for (;; at++) {
                if (at >= source.size() || source[at] == '\n') throw Error("This text has no closing quote", start);
                // A quote ends the piece unless it is doubled; then one of the two is skipped and
                // the other joins the text.
                if (source[at] == close && Peek() != close) break;
                if (source[at] == close) at++;
                text += source[at];
            }
            at++;
        }
        if (language == Language::Basic && (Peek(0) | 32) == 'c' && !IsLetter(Peek())) at++;  // ","c
        Add(TokenKind::Text, std::move(text));
    }

    // `a${b}c` is read as ("a" + (b) + "c"), with a "+" that only joins texts.
    void Inserted() {
        const int start = line;
        if (++insertions > 50) throw Error("This is nested too deeply", line);
        Add(TokenKind::Sign, "`+`");
        Add(TokenKind::Sign, "(");
        for (int open = 1;;) {
            if (at >= source.size()) throw Error("'${' has no closing '}'", start);
            const size_t before = tokens.size();
            if (source[at] == '}' && open == 1) break;
            Step();
            // Braces count only if this step added exactly one sign. After a blank the last token
            // is an old one, and its brace would be counted twice; a nested text may add a whole
            // group. In `${ {a:1}.a }` the count goes to 2, back to 1, and the next "}" ends the
            // insertion.
            if (tokens.size() != before + 1 || tokens.back().kind != TokenKind::Sign) continue;
            open += tokens.back().text == "{" ? 1 : tokens.back().text == "}" ? -1 : 0;
        }
        Add(TokenKind::Sign, ")");
        Add(TokenKind::Sign, "`+`");
        insertions--;
    }

    void Escaped(char quote) {
        std::string text;
        const int start = line;
        // tag`a${b}`: the parser makes a call of it, which is also told how the texts are written.
        const bool tagged = quote == '`' && AfterValue();
        if (tagged) Add(TokenKind::Sign, "`tag`");
        // Where the group's "(" would stand. If the list still has this length at the end, there
        // was neither tag nor insertion, and a single Text token is enough.
        const size_t first = tokens.size();
        if (tagged) Add(TokenKind::Sign, "(");
        size_t written = at + 1;
        // Adds the text collected so far, with its escapes resolved, and beside it the same
        // stretch as it stands in the source.
        const auto part = [&] {
            Add(TokenKind::Text, std::exchange(text, {})).written = source.substr(written, at - written);
        };
        for (at++;; at++) {
            if (at >= source.size() || (source[at] == '\n' && quote != '`'))
                throw Error("This text has no closing quote", start);
            if (source[at] == quote) break;
            if (quote == '`' && At("${")) {
                // Only the first insertion opens the group; after that the list is longer than
                // `first`.
                if (tokens.size() == first) Add(TokenKind::Sign, "(");
                part();
                at += 2;
                Inserted();
                written = at + 1;
                continue;
            }
            if (source[at] == '\n') line++;
            // Drops the '\r' of a Windows line end, so the text holds just '\n'.
            if (source[at] == '\r' && Peek() == '\n') continue;
            if (source[at] != '\\') {
                text += source[at];
                continue;
            }
            // Steps onto the '\r', so that the next step reaches the '\n': a backslash before
            // either kind of line end adds nothing to the text.
            if (Peek() == '\r' && Peek(2) == '\n') at++;
            if (++at >= source.size()) continue;
            const char c = source[at];
            // The length 7 is needed because the characters include a zero, which would end the
            // string early.
            static constexpr std::string_view from = "nrtb0fv", to("\n\r\t\b\0\f\v", 7);
            if (c == 'u' || c == 'x') {
                unsigned code = 0;
                const bool open = c == 'u' && Peek() == '{';  // \u{1F600}
                const size_t length = open ? std::min(source.find('}', at), source.size()) - at - 2 : c == 'u' ? 4 : 2;
                const std::string_view digits = source.substr(at + 1 + open, length);
                const auto end = std::from_chars(digits.data(), digits.data() + digits.size(), code, 16);
                if (digits.empty() || digits.size() < length || end.ptr != digits.data() + length || code > 0x10FFFF)
                    throw Error("This escape needs hexadecimal digits", line);
                // Ends on the last digit or on the '}', and the loop moves on from there.
                at += length + 2 * open;
                if (c == 'u' && code >= 0xD800 && code < 0xDC00 && source.substr(at + 1, 2) == "\\u") {
                    unsigned low = 0;  // the other half of the character
                    const std::string_view next = source.substr(at + 3, 4);
                    std::from_chars(next.data(), next.data() + next.size(), low, 16);
                    if (low >= 0xDC00 && low < 0xE000) code = 0x10000 + (code - 0xD800) * 0x400 + low - 0xDC00, at += 6;
                }
                text += LetterText(code >= 0xD800 && code < 0xE000 ? 0xFFFD : code);
            } else if (c == '\n') {
                line++;
            } else {
                const size_t found = from.find(c);
                // A character without a special meaning stands for itself, which also covers
                // escaped quotes and backslashes.
                text += found == std::string_view::npos ? c : to[found];
            }
        }
        // Must be asked before the last part is added, since that makes the list longer in any
        // case.
        const bool joined = tokens.size() > first;
        part();
        at++;
        if (joined) Add(TokenKind::Sign, ")");
    }

    std::string_view source;
    const Language language;
    // The first character not yet read; equal to the size of the source at the end.
    size_t at = 0;
    int line = 1, insertions = 0;
    bool continued = false;   // a Basic line goes on
    std::vector<bool> heads;  // of the open brackets: are they those of "if (...)"?
    bool afterHead = false;   // was the last one that was closed?
    std::vector<Token> tokens;
};

}  // namespace

// Walks the tree with a list of its own instead of recursion, so a very deep tree cannot exhaust
// the call stack while it is measured. The root has depth 0 and must exist; depth 1000 still
// passes. Empty places among the kids are skipped.
void CheckDepth(const Module& module) {
    std::vector<std::pair<const Node*, int>> open{{module.root, 0}};
    while (!open.empty()) {
        const auto [node, depth] = open.back();
        open.pop_back();
        if (depth > 1000) throw Error("This expression is too long", node->line);
        for (const Node* const kid : node->kids)
            if (kid) open.emplace_back(kid, depth + 1);
    }
}

// Gives the complete list or throws an Error; a partial list is not returned.
std::vector<Token> ReadTokens(std::string_view source, Language language) {
    return Lexer(source, language).Run();
}

}  // namespace script
