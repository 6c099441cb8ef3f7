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
        {"let s; Print((s = typeof 5) + 'a'); if (s = !1) Print(s); Print((1 < 2) > (2 < 1)); Print([7][['0']]);",
         "numbera\ntrue\n7\n"},
        {"throw {code: 3};", "1: The script threw { code: 3 }"},
        {"let f;\nf();", "2: 'f' is no function, but nothing"},
        {"{ let x = 1; }\nPrint(x);", "2: 'x' is unknown"},
        {"{ const x = 1;\nx = 2; }", "2: 'x' can't be changed"},
        {"let x = 1;\nlet x = 2;", "2: 'x' is declared twice"},
        {"let a = 2; Print(`a = ${a + 1}, ${`in ${{b: a}.b}`}\n\\${a} {}` + '${a}');", "a = 3, in 2\n${a} {}${a}\n"},
        {"Print(`${1}${2}`.length);\nPrint(`${1", "2: '${' has no closing '}'"},
    };
    for (const auto& one : cases) EXPECT_EQ(Run(Language::JavaScript, one.source), one.printed) << one.source;
}

TEST_F(JavaScript, ClassesDoWhatTheyDoElsewhere) {
    EXPECT_EQ(Run(Language::JavaScript, R"(class Shape {
  static count = 0; static #names = ["none"]; #id = 7; name = "shape";
  constructor(x, y = 2) { this.x = x; this.y = y; Shape.count++; }
  get id() { return this.#id; }
  set id(v) { this.#id = v * 2; }
  static make(...values) { return new this(...values); }
  static get first() { return Shape.#names[0]; }
  #secret() { return "s" + this.#id; }
  reveal() { return this.#secret(); }
  area() { return 0; }
  toString() { return `${this.name}(${this.x},${this.y}) ${this.area()}`; }
}
class Rect extends Shape {
  name = "rect";
  constructor(x, y, w, h) { super(x, y); this.w = w; this.h = h; }
  area() { return this.w * this.h; }
  get id() { return "R" + super.id; }
  set id(v) { super.id = v + 1; }
  toString() { return "R:" + super.toString(); }
}
class Square extends Rect { constructor(s) { super(0, 0, s, s); } double = () => new Square(this.w * 2); }
class Small extends Square { }
const r = new Rect(1, 2, 3, 4), s = new Small(5), { double } = s;
Print(r); Print("" + double()); Print(Shape.count + Shape.first + r.id + r.reveal()); r.id = 4; Print(r.id);
Print([s instanceof Shape, r instanceof Square, s.constructor === Small, Rect.make(1, 2, 3, 4).area()]);
const Loud = Base => class extends Base { toString() { return super.toString() + "!"; } };
Print(new (Loud(Square))(1));
class Problem extends Error { constructor(m, code) { super(m); this.name = "Problem"; this.code = code; } }
try { throw new Problem("bad", 3); } catch (e) { Print(e.name + e.message + e.code + (e instanceof Problem) + (e instanceof Error)); }
try { Shape(); } catch (e) { Print("new?"); })"),
              R"(R:rect(1,2) 12
R:rect(0,0) 100
3noneR7s7
R10
true,false,true,12
R:rect(0,0) 1!
Problembad3truetrue
new?
)");
    EXPECT_EQ(Run(Language::JavaScript,
                  R"(function Animal(name) { if (!(this instanceof Animal)) return new Animal(name); this.name = name; }
Animal.prototype.speak = function () { return this.name + " speaks"; };
function Dog(name) { Animal.call(this, name); }
Dog.prototype = new Animal(); Dog.prototype.speak = function () { return Animal.prototype.speak.apply(this, []) + " loudly"; };
Print(new Dog("Rex").speak()); Print(Animal("Tom").speak());
const o = { n: 1, get two() { return this.n * 2; }, set two(v) { this.n = v / 2; }, ["a" + 1]: 5, all() { return [1, 2].map(x => x * this.n); } };
o.two = 10; o.two += 2; Print(o.two + " " + o.a1 + " " + o.all()); Print(o.all.bind({ n: 3 })());
Print(delete o.n); Print("n" in o);
function count() { return arguments.length + ":" + arguments[1]; } Print(count(1, 2, 3));
const fact = function me(n) { return n < 2 ? 1 : n * me(n - 1); }; Print(fact(5) + fact.name + count.length);
class Money { constructor(v) { this.v = v; } valueOf() { return this.v; } toString() { return "$" + this.v; } }
Print(`${new Money(2)} ${new Money(1) + new Money(2)} ${new Money(1) < new Money(2)}`);)"),
              R"(Rex speaks loudly
Tom speaks
12 5 6,12
3,6
true
false
3:2
120me0
$2 3 true
)");
}

TEST_F(JavaScript, PatternsAndLoopsGiveEachVariableItsOwnValue) {
    EXPECT_EQ(
        Run(Language::JavaScript,
            R"(const { a, b: { c = 3, ...others } = {}, ["d" + 1]: d1 } = { a: 1, b: { e: 5, f: 6 }, d1: 4 }; Print([a, c, others.e + others.f, d1]);
let x = 1, y = 2, list = [1, 2, 3]; [x, y] = [y, x]; [list[0], , ...list.rest] = list; Print([x, y, list.rest]);
function f({ p = 1, q: [r] = [2] } = {}, s = p + r, ...t) { return [p, r, s, t.length].join(); } Print(f()); Print(f({ q: "xy" }, undefined, 7, ...[8, 9]));
for (const [k, { v }] of [["k", { v: 1 }], ["l", { v: 2 }]]) Print(k + v);
Print([...list, ..."hi"]); const m = { ...{ a: 1, b: 2 }, b: 3, ...null }; Print(m.a + m.b); 
const u = null; Print([u?.x.y.z(), u?.[f()], m?.a, m.no?.(1), m.no?.x].length); let l = null; l ??= 4; l ||= 5; l &&= 6; Print(l);
let head = { v: 0 }, last = head; for (const v of [1, 2]) last = last.next = { v }; Print(head.next.next.v);
Print(2 ** 3 ** 2 + 1_000 + 0b11 + 0o17 + 0xff); Print("3" * "4" + (1, 2)); Print(typeof nothing + void 0);)"),
        R"(1,3,11,4
2,1,3
1,2,3,0
1,x,1x,3
k1
l2
1,2,3,h,i
4
5
6
2
1785
14
undefinedundefined
)");
    EXPECT_EQ(
        Run(Language::JavaScript,
            R"(const fs = []; for (let i = 0; i < 3; i++) { const j = i * 2; fs.push(() => i++ + j); } Print(fs.map(f => f() + f()));
for (const k in { a: 1, b: 2 }) for (const v of [1, 2]) { let n = 0; fs.push(() => k + v + ++n); } fs[3](); Print(fs.slice(3).map(f => f()));
function inner() { const gs = []; let w = 0; while (w < 3) { const z = w++; switch (z) { default: const q = z; gs.push(() => q + z); } } return gs.map(g => g()); } Print(inner());
for (const x of [1, 2]) try { throw x; } catch (e) { fs.push(() => e); } Print(fs.slice(-2).map(f => f()));
outer: for (let i = 0; i < 3; i++) for (let j = 0; j < 3; j++) { if (j == 1) continue outer; if (i == 2) break outer; Print(i + "" + j); }
block: { if (x()) break block; Print("never"); } function x() { return true; }
const queue = [1]; for (const n of queue) if (n < 5) queue.push(n + 1); Print(queue); (function () { created = 42; })(); Print(created);
function tries() { for (const n of [1, 2]) try { if (n == 1) continue; return "r" + n; } finally { Print("f" + n); } } Print(tries());
let p = 1, q
= 2
p
++
q
Print(p + "," + q)
function* count(n) { try { for (let i = 0; i < n; i++) { const got = yield i; if (got) Print("got " + got); } return "end"; } finally { Print("closed"); } }
const it = count(9); it.next(); Print([it.next("x").value, it.return(5).value, it.next().done]);
for (const n of count(Infinity)) if (n > 1) break; const [first, second] = count(Infinity); Print(first + second);
class Tree { constructor(v, ...kids) { this.v = v; this.kids = kids; } *[Symbol.iterator]() { yield this.v; for (const kid of this.kids) yield* kid; } }
Print([...new Tree(1, new Tree(2, new Tree(3)), new Tree(4))]);)"),
        R"(1,7,13
a12,a21,b11,b21
0,2,4
1,2
00
10
1,2,3,4,5
42
f1
f2
r2
1,3
got x
closed
1,5,true
closed
closed
1
1,2,3,4
)");
}
