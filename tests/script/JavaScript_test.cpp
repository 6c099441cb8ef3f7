#include "ScriptRunner.h"

struct JavaScript : ScriptRunner {};

TEST_F(JavaScript, JavaScriptDoesWhatItsUsersKnow) {
    EXPECT_EQ(Run(Language::JavaScript, R"(var a = [], s = 0;
for (var i = 1; i <= 10; i++) a.push(i * i);
for (const x of a) s += x;
Print(s + " " + a.length);
function counter() { let c = 0; return function() { c++; return c; }; }
var f = counter(); f(); Print(f())
Print([5, 1, 10, 3].sort((a, b) => a - b).map(x => x * 2).filter(x => x > 2).join(","));
var o = {name: "Ä", list: [1, 2]}; for (var k in o) Print(k + "=" + o[k]);
try { throw new Error("own"); } catch (e) { Print(e.message + e.line); } finally { Print("last"); }
switch (3) { case 1: Print("no"); case 3: Print("three"); case 4: Print("four"); break; default: Print("d"); }
Print("Hello".substring(1, 3) + "1,2".split(",").length + Math.floor(2.7) + (1 / 4) + (3 & 6) + ("1" == 1) + ("1" === 1));
var t = new TSample(); t.Length = 7; Print(t.Length); t.Free();
Print(t.Length);)"),
              "385 10\n2\n6,10,20\nname=Ä\nlist=1,2\nown9\nlast\nthree\nfour\nel220.252truefalse\n7\n"
              "13: This object has been freed already");
}

TEST_F(JavaScript, VariablesOfJavaScriptBelongToTheirBlocks) {
    const struct {
        const char *source, *printed;
    } cases[] = {
        {"let x = 1; { let x = 2; { const x = 3; Print(x); } Print(x); } Print(x);", "3\n2\n1\n"},
        {"let i = 7; for (let i = 0; i < 2; i++) { let n; Print(n); n = i; } Print(i);", "undefined\nundefined\n7\n"},
        {"let k = 7; for (const k of [1, 2]) Print(k); try { throw 5; } catch (k) { Print(k); } Print(k);",
         "1\n2\n5\n7\n"},
        {"function f(x) { if (x) { let x = 2, g = () => x + 1; Print(g()); } return x; } Print(f(1));", "3\n1\n"},
        {"function f() { var x = 1; function g() { var x = 2; } g(); return x; } Print(f());", "1\n"},
        {"if (1) { Print(f(3)); function f(n) { return n ? n + f(n - 1) : 0; } }", "6\n"},
        {"let a = 1; switch (a) { case 1: let a = 5; Print(a); } Print(a); { var v = 2; } Print(v);", "5\n1\n2\n"},
        {"let o = {f(x) { return x ?? 'none'; }}; Print(o.f(0)); Print(o.f(null)); Print(o.f());", "0\nnone\nnone\n"},
        {"{ let x = 1; }\nPrint(x);", "2: 'x' is unknown"},
        {"{ const x = 1;\nx = 2; }", "2: 'x' can't be changed"},
        {"let x = 1;\nlet x = 2;", "2: 'x' is declared twice"},
        {"let a = 2; Print(`a = ${a + 1}, ${`in ${{b: a}.b}`}\n\\${a} {}` + '${a}');", "a = 3, in 2\n${a} {}${a}\n"},
        {"Print(`${1}${2}`.length);\nPrint(`${1", "2: '${' has no closing '}'"},
    };
    for (const auto& one : cases) EXPECT_EQ(Run(Language::JavaScript, one.source), one.printed) << one.source;
}
