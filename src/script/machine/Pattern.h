#pragma once
// A regular expression with JavaScript's meaning. Positions are in bytes of UTF-8 and always between two characters.
//
//     const Pattern pattern("(\\d+) (?<unit>ms|s)", "i");
//     std::vector<Pattern::Range> groups;  // the whole match first
//     if (pattern.Find(text, 0, groups, poll)) ...
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace script {

class Pattern {
public:
    struct Range {
        size_t begin, end;
        bool found;
        std::string_view In(std::string_view text) const { return found ? text.substr(begin, end - begin) : ""; }
    };
    struct Name {
        std::string name;
        size_t group;
    };

    Pattern(std::string_view source, std::string_view flags);  // raises Error with what is wrong
    ~Pattern();
    Pattern(const Pattern&) = delete;

    // Text must be valid UTF-8. A search that takes too long raises Error; poll is called now and then and may raise.
    bool Find(std::string_view text, size_t from, std::vector<Range>& groups, const std::function<void()>& poll) const;
    bool Has(char flag) const { return Flags.find(flag) != std::string::npos; }

    static std::string Escaped(std::string_view text);  // finds just this text

    const std::string Source, Flags;
    std::vector<Name> Names;

private:
    struct Code;
    const std::unique_ptr<Code> C;
};

// The text itself when it is valid UTF-8, else a copy in which each wrong byte is a question mark.
std::string_view ValidText(std::string_view text, std::string& copy);

}  // namespace script
