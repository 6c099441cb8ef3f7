#include "ScriptRunner.h"

// What JavaScript prints here was compared with another engine's output.
struct JavaScriptObjects : ScriptRunner {
    struct Case {
        const char *source, *printed;
    };
    void Check(std::initializer_list<Case> cases) {
        for (const Case& one : cases) {
            Polls = 50;
            EXPECT_EQ(Run(Language::JavaScript, one.source), one.printed) << one.source;
        }
    }
};

TEST_F(JavaScriptObjects, RegularExpressionsMeanWhatTheyMeanElsewhere) {
    Check({
        {"let m, re = /(\\d+)-(?<unit>[a-z]+)/gi; while (m = re.exec('10-ms, ä 20-Hz'))\n"
         "Print([m[0], m[1], m.groups.unit, m.index, re.lastIndex]);",
         "10-ms,10,ms,0,5\n20-Hz,20,Hz,9,14\n"},
        {"Print('a1b22c'.split(/(\\d+)/)); Print('x=1, y=2'.replace(/(\\w)=(\\d)/g, '$2=$1 [$&$$]'));\n"
         "Print('aXbX'.replace(/x/gi, (m, at) => m + at)); Print('äöc'.search(/c/)); Print('ab'.match(/z/));",
         "a,1,b,22,c\n1=x [x=1$], 2=y [y=2$]\naX1bX3\n2\nnull\n"},
        {"Print([...'k1=v1;k2=v2'.matchAll(/(\\w+)=(\\w+)/g)].map(m => m[2] + m[1])); Print('aaa'.replace(/a*?/g, "
         "'-'));",
         "v1k1,v2k2\n-a-a-a-\n"},
        {"const a = 10, g = 2; Print(a / g / 1); Print([4][0] / 2); Print(/^a.c$/m.test('x\\rabc') + ' ' + /a\\/b/i);",
         "5\n2\ntrue /a\\/b/i\n"},
        {"Print(/[^]\\u00e4\\x41[\\w-]\\v/.test('\\näA-\\v') && /\\s/.test('\\u00a0') && /[ä-ü]/i.test('Ö'));",
         "true\n"},
        {"let re = /foo/y; re.lastIndex = 3; Print(re.test('barfoo') + ' ' + re.lastIndex + ' ' + re.test('barfoo'));",
         "true 6 false\n"},
        {"Print(/^(a+)+$/.test('aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaab'));",
         "1: This regular expression takes too long for this text"},
        {"let s = 'x'.repeat(100000);\nPrint(/x*x*[yz]/.test(s));", "2: stopped"},
        {"Print(1);\nPrint(/(/);", "2: This regular expression is wrong: missing closing parenthesis"},
        {"Print(/(*ACCEPT)/);", "1: This regular expression is wrong: there is nothing to repeat"},
    });
    // A text that isn't UTF-8 can't lead the library astray.
    EXPECT_EQ(Run(Language::JavaScript, "Print('\xC3(\xF0\x9F'.replace(/\\(./, '').length);"), "2\n");
}

TEST_F(JavaScriptObjects, NumbersAreWrittenAndRead) {
    Check({
        {"Print([0.1 + 0.2, 1e21, 1e-7, 0.000001, 123456789012345680000, -0, 5e-300].join(' '));",
         "0.30000000000000004 1e+21 1e-7 0.000001 123456789012345680000 0 5e-300\n"},
        {"Print([(2.5).toFixed(0), (1.005).toFixed(2), (1e-10).toFixed(2), (9.96).toFixed(1), (0).toFixed(2)].join(' "
         "'));",
         "3 1.00 0.00 10.0 0.00\n"},
        {"Print([(255).toString(16), (0).toString(16), (-0.5).toString(2), (0.1).toString(3), "
         "(1e-300).toString(3).length > 600, 123.456.toPrecision(4), (0).toExponential(2),"
         "(1234.5678).toExponential(), (1234567.891).toLocaleString()].join(' '));",
         "ff 0 -0.1 0.0022002200220022002200220022002201 true 123.5 0.00e+0 1.2345678e+3 1,234,567.891\n"},
        {"Print(['12px', '0x1F', '', '1e3', 'inf', '-Infinity', ' +Infinity '].map(s => [+s, parseFloat(s), "
         "parseInt(s)]).join(' '));",
         "NaN,12,12 31,0,31 0,NaN,NaN 1000,1000,1 NaN,NaN,NaN -Infinity,-Infinity,NaN Infinity,Infinity,NaN\n"},
        {"Print([Math.max(), Math.max(1, 5, 3), Math.min(2), Math.hypot(1, 2, 2), Math.round(-2.5), Math.sign(-3)]"
         ".join(' ')); const {sin, PI} = Math; Print(sin(PI / 2)); Print([4, 9].map(Math.sqrt));",
         "-Infinity 5 2 3 -2 -1\n1\n2,3\n"},
    });
}

TEST_F(JavaScriptObjects, ArraysTextsAndObjectsHaveTheirMethods) {
    Check({
        {"const a = [5, 1, undefined, 10]; Print(a.sort()); Print(a.toSorted((x, y) => y - x)); Print(a.at(-2) + "
         "a.flat());",
         "1,10,5,\n10,5,1,\n51,10,5,\n"},
        {"const b = [1, 2, 3, 4]; Print(b.splice(1, 2)); Print(b); Print(b.concat(5, [6]).fill(0, -2)); Print(\n"
         "Array.from({length: 3}, (_, i) => i * 2) + ' ' + [[1, [2, [3]]]].flat(Infinity) + ' ' + [1, "
         "2].entries().next().value);",
         "2,3\n1,4\n1,4,0,0\n0,2,4 1,2,3 0,1\n"},
        {"Array.prototype.sum = function() { return this.reduce((a, b) => a + b, 0); }; Print([1, 2, 3].sum());\n"
         "class Stack extends Array { peek() { return this.at(-1); } }\nconst s = new Stack(); s.push(1, 7);\n"
         "Print(s.peek() + ' ' + s.length + (s instanceof Stack) + (s instanceof Array));",
         "6\n7 2truetrue\n"},
        {"const i = new Int8Array(2), f = new Float32Array([0.1, 1]); i[0] = 200; i[1] = -1.9; i[7] = 1;\n"
         "Print(i + ' ' + f[0] + ' ' + f.map(x => x * 3)[1] + Uint8ClampedArray.of(300, -5, 2.5));\nf.push(1);",
         "-56,-1 0.10000000149011612 3255,0,2\n3: This array can't change its length"},
        {"Print('Größe'.toUpperCase() + 'ÄÉ'.toLowerCase() + '|' + '5'.padStart(3, 'ab') + '|' + "
         "'aXbX'.lastIndexOf('X', 2));\n"
         "Print(['b', 'ä', 'a', 'C'].sort((a, b) => a.localeCompare(b))); Print('héllo'.slice(-4, -1) + 'abc'.at(-1));",
         "GRÖSSEäé|ab5|1\na,ä,b,C\néllc\n"},
        {"const o = {b: 1, 2: 'x', a: [1]}; Print(Object.keys(o) + ' ' + Object.entries({q: 1})); Object.freeze(o).b = "
         "5;\n"
         "Print(o.b + ' ' + Object.is(0, -0) + Object.prototype.toString.call([]) + ('b' in o) + "
         "o.hasOwnProperty('c'));",
         "2,b,a q,1\n1 false[object Array]truefalse\n"},
        {"class P { constructor(n) { this.n = n; } toString() { return 'P' + this.n; } }\nPrint([new P(1), new P(2)] + "
         "`${new P(3)}`);\n"
         "try { throw new RangeError('far'); } catch (e) { Print(e + ' ' + (e instanceof Error) + e.name); }",
         "P1,P2P3\nRangeError: far trueRangeError\n"},
    });
}

TEST_F(JavaScriptObjects, MapsSetsAndWhatIsInThem) {
    Check({
        {"const a = []; a[0] = a; Print('<' + a + '>');", "<>\n"},
        {"let a = []; for (let i = 0; i < 100000; i++) a = [a];\nPrint('' + a);",
         "2: These objects are nested too deeply"},
        {"const m = new Map([['a', 1], [NaN, 2]]), k = {}; m.set(k, 3).set('a', 4);\n"
         "Print([m.size, m.get('a'), m.get(NaN), m.get(k), m.get({}), m.delete('a'), m.has('a'), "
         "m.keys().next().value]);\n"
         "for (const [key, value] of new Map([[1, 2]])) Print(key + value); Print([...new Set('hello')].join(''));\n"
         "const s = new Set([1, 2, 3]); s.forEach(x => { if (x < 4) { s.delete(x); s.add(x + 7); } }); Print([...s]);",
         "3,4,2,3,,true,false,NaN\n3\nhelo\n8,9,10\n"},
        {"console.log('a', 1, [1, 'x'], {k: {z: null}}, new Set([1]));",
         "a 1 [ 1, 'x' ] { k: { z: null } } Set(1) { 1 }\n"},
        {"const it = {from: 1, [Symbol.iterator]() { let n = this.from; return {next: () => ({value: n, done: n++ > "
         "3})}; }};\n"
         "Print([...it]); for (const x of it) Print(x);",
         "1,2,3\n1\n2\n3\n"},
    });
}

// Each method of each class with values that nobody would give it.
TEST_F(JavaScriptObjects, HabitsOfOldAndNewScriptsWork) {
    Check({
        {"if (true) /a/.test('a') && Print((8 + 8) / 2 / 2); while (/(\\d)-(\\d)/.test('1-2')) { Print(RegExp.$2); "
         "break; }",
         "4\n2\n"},
        {"let s = 1; for (let i = 0; i < 3; i++) s = (s * 1103515245 + 12345) & 0x7fffffff; Print([s, 1e20 | 0, -1e10 "
         ">> 1, "
         "1e20 >>> 0, NaN | 0, new Int16Array([1e20, 70000])]);",
         "333417792,1661992960,-705032704,1661992960,0,0,4464\n"},
        {"function A() {} function B() {} A.prototype.f = () => 1; B.prototype.__proto__ = A.prototype;\n"
         "const o = {__proto__: new B(), x: 2}; Print([o.f(), o instanceof A, Object.keys(o)]); o.__proto__ = o;",
         "1,true,x\n2: An object can't be its own prototype"},
        {"Print(new String('a') + 'b' + (new Number(5) + 1) + typeof new Boolean(false));", "ab6boolean\n"},
        {"var n = []; n[60] = 'C'; n[62] = 'D'; for (var i in n) Print(i + n[i]); Print([3 in n, 60 in n, "
         "Object.keys(n).length, n.length]);",
         "60C\n62D\nfalse,true,2,63\n"},
        {"const a = Object.freeze([2, 1]); a[0] = 5; a.length = 0; for (const f of ['push', 'sort', 'reverse', "
         "'pop'])\n"
         "try { a[f](1); Print('changed'); } catch (e) { Print(e.name); } Print([Object.isFrozen(a), ...a]);",
         "TypeError\nTypeError\nTypeError\nTypeError\ntrue,2,1\n"},
        {"const a = {l: [1, {b: 2}], m: new Map([[1, {x: 1}]])}; a.me = a; const c = "
         "structuredClone(a);\n"
         "c.l[1].b = 3; Print([a.l[1].b, c.me === c, c.m.get(1).x]); structuredClone(() => 1);",
         "2,true,1\n2: 'structuredClone' can't copy a function"},
        {"let a = []; a[0] = a; for (let i = 0; i < 300; i++) a = [a]; structuredClone(a);",
         "1: These objects are nested too deeply"},
        {"const k = {n: 'x'}; class A { static *[Symbol.iterator]() { yield 1; } get [k.n]() { return 2; } }\n"
         "Print([...A, new A().x]); console.log('%s: %d%%', 'a', 5, [1]); alert([1, 2]); alert();",
         "1,2\na: 5% [ 1 ]\n[1,2]\n[]\n"},
    });
}

TEST_F(JavaScriptObjects, SlipsAreToldInWordsThatHelp) {
    Check({
        {"var total = 1;\nPrint(totel);", "2: 'totel' is unknown; is 'total' meant?"},
        {"[1].foreach(Print);", "1: There is no method 'foreach' for an array; is 'forEach' meant?"},
        {"function f() {\nif (1) {\n}\nPrint(1);", "4: '}' is missing for the '{' in line 1"},
        {"Print([1, 2);", "1: ']' is missing before ')'"},
        {"function f(a { }", "1: ')' is missing before '{'"},
        {"Print({a: 1 b: 2});", "1: ',' is missing before 'b'"},
        {"Print(1));", "1: ')' closes nothing"},
        {"if (1) Print(1);\n}\nPrint(2);", "2: '}' closes nothing"},
        {"if (1) { };\nelse Print(2);", "2: 'else' has no 'if' in front of it"},
        {"if (1) then Print(2);", "1: JavaScript has no 'then'"},
        {"function* f() {\nyield*;\n}", "2: A value is expected, not ';'"},
        {"class A { let x = 1; }", "1: Members of a class have no 'let'"},
        {"function Gain(v) { this.v = v; }\nGain(1);",
         "1: 'v' of nothing (null) is set; 'this' is nothing: the function was called without 'new' or an object"},
        {"class A { x = 1; f() { return this.x; } }\nconst f = new A().f;\nf();",
         "1: 'x' is asked of nothing (null); 'this' is nothing: the function was called without 'new' or an object"},
        {"let x = [1, 2]\n(x || [3]).forEach(v => Print(v));", "1\n2\n"},
        {"var x\xC2\xA0= 1;\nPrint(\xE2\x80\x9Cx\xE2\x80\x9D);",
         "2: '\xE2\x80\x9Cx\xE2\x80\x9D' has signs of a word processor: write plain ones, like \", ' and -"},
    });
}

TEST_F(JavaScriptObjects, NoMethodHarmsTheHost) {
    const std::string source = R"(
let seed = 7; const random = n => (seed = seed * 16807 % 2147483647) % n, list = [3, 1, 2];
class Odd { toString() { return ["odd", "", "7"][random(3)]; } get y() { return [list.pop()]; } next() { return {value: 1, done: !random(3)}; } }
const make = [() => undefined, () => null, () => -1, () => 1.5, () => NaN, () => 1e9, () => -1e300, () => 3, () => "", () => "äöü 12", () => true,
  () => list, () => [[1, 2], ["k", {}]], () => ({a: 1, length: 3}), () => new Odd(), () => (a, b) => (a > b ? 1 : -1), () => () => { throw 5; },
  () => function () { list.push(this); if (list.length > 20) list.length = 2; return this; }, () => new Map([[1, 2], ["a", [1]]]), () => new Set([1, "x"]),
  () => /(\w)(?<n>\d)?/g, () => new Float32Array([1, 2, 3]), () => Math, () => Array, () => Map.prototype, () => [1, 2].values()];
const value = () => make[random(make.length)](), calls = [];
for (const owner of [Object, Array, String, Number, Map, Set, RegExp, Error, Float32Array, Math])
  for (const o of [owner, owner.prototype, owner.prototype && Object.getPrototypeOf(owner.prototype)].filter(Boolean))
    for (const name of Object.getOwnPropertyNames(o)) if (name !== "constructor") calls.push([o, name]);
let done = 0;
for (let i = 0; i < 20000; i++) {
  const [owner, name] = calls[random(calls.length)];
  try { const result = owner[name].apply(random(3) ? value() : owner, Array.from({length: random(4)}, value)); done++; String(result); }
  catch (e) {}
}
Print(done > 3000 && calls.length > 250);)";
    Polls = 1000000;
    EXPECT_TRUE(Run(Language::JavaScript, source).ends_with("true\n"));
}
